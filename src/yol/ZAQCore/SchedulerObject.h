#pragma once

#include <cstdint>
#include <set>
#include <string>
#include <vector>

namespace yol {

class GenericZAQObject;

// One event of one object: knows whether it is pending, which events it waits for and which wait for it.
// A pending event runs once, after all pending events that it depends on. Events of a suspended object stay pending,
// and those that depend on them wait too. An event that is running is passed over, which cuts circles.
class SchedulerObject {
  public:
    SchedulerObject(GenericZAQObject* owner, std::string type);
    ~SchedulerObject();
    SchedulerObject(const SchedulerObject&) = delete;
    SchedulerObject& operator=(const SchedulerObject&) = delete;

    const std::string& getPath() const;                  // the owner's
    const std::string& getType() const { return type_; } // the event; for an expression its name
    GenericZAQObject* getOwner() const { return owner_; }
    std::uint64_t getNumber() const { return number_; }                   // its own for as long as the program runs
    const std::vector<std::uint64_t>& getFacts() const { return facts_; } // what it has read; see Reads
    // Links between objects; the order of events within an object is not among them.
    std::vector<SchedulerObject*> getDependents() const { return {dependents_.begin(), dependents_.end()}; }
    const std::vector<SchedulerObject*>& getParents() const { return parents_; }

    void setPending(); // with the later events of the object, and everything that depends on them
    bool isPending() const { return pending_; }
    bool isBusy() const { return busy_; }
    // Has its own object changed since it ran last? Otherwise the same fault once more is no news.
    bool isTouched() const { return isTouched_; }
    // An interruption left it undone: it waits until its object is changed, shown or read.
    bool isPutOff() const;
    // For its calculation. Has something changed that it read before? Then nothing that it made is worth keeping. Else
    // it may go on with that, and depends on what that was made from.
    bool takeOutdated();
    void beginAnew() { isOutdated_ = true; } // what it made is gone
    // Runs this event if it is pending, after those that it depends on; then, unless told otherwise, what depends on
    // it.
    void update(bool dependentsToo = true);

  private:
    friend class Scheduler;
    friend class DependencyLinks;
    friend class GenericZAQObject;
    friend class Reads;

    struct Older {
        bool operator()(const SchedulerObject* a, const SchedulerObject* b) const { return a->number_ < b->number_; }
    };

    GenericZAQObject* owner_;
    std::string type_;
    std::vector<SchedulerObject*> parents_;
    std::set<SchedulerObject*, Older> dependents_; // thousands may follow a colour map
    std::uint64_t number_;                         // in order of creation
    SchedulerObject* previous_ = nullptr;          // events of the same object, in their order
    SchedulerObject* next_ = nullptr;
    std::size_t queueSlot_ = 0; // place in the queue of pending events, from 1; 0: not in it
    unsigned visit_ = 0;        // the last search that came by
    bool pending_ = false;
    bool waiting_ = false; // held back by a suspended object
    bool visited_ = false; // it waits for the event that is looked at now
    bool busy_ = false;
    bool isOutdated_ = false;
    bool isTouched_ = false;
    std::vector<std::uint64_t> facts_; // what it has read, sorted; see Reads
    int runs_ = 0;                     // in the update that counts them
    std::uint64_t countedIn_ = 0;
};

} // namespace yol
