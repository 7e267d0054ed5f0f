#pragma once

#include "yol/ZAQCore/SchedulerObject.h"

#include <cstddef>
#include <span>
#include <unordered_map>
#include <utility>

namespace yol {

class GenericZAQObject;

// The queue of pending events. An event becomes pending together with everything that depends on it, so an update only
// ever looks at what changed.
class Scheduler {
  public:
    static Scheduler& instance();

    void mark(SchedulerObject& event);         // its object has changed
    void follow(SchedulerObject& event);       // others have: when it fails as it did before, that is no news
    void markOutdated(SchedulerObject& event); // something of them that it has read
    void takeUp(GenericZAQObject& object);     // what an interruption left undone of it is pending again
    void takeUpAll();                          // the same for all objects

    // Runs what became pending since the queue had this length, parents first, each event once.
    std::size_t queueLength() const { return queue_.size(); }
    void updateSince(std::size_t length);
    // Runs those of the events that are pending, after what they depend on.
    void update(std::span<SchedulerObject* const> events);
    // The events with everything that depends on them, directly or through others.
    std::vector<SchedulerObject*> withDependents(std::span<SchedulerObject* const> events);
    // Does the event wait for the other one, directly or through others?
    bool dependsOn(SchedulerObject& event, SchedulerObject& other);

    bool isCalculating() const { return calculations_ > 0; }
    bool isCalculatingFor() const { return calculations_ > 1; } // for another calculation, which needs the result
    bool isUpToDate();                                          // nothing is pending
    void resume() { mayResume_ = true; }                        // an object was released: look again at what waits
    void forget(SchedulerObject& event);                        // it is about to be destroyed
    void enqueue(SchedulerObject& event);

    bool hasFailed(const GenericZAQObject& object) const; // an event of it, when that ran last
    // Gives the object that another one shows in its own way, or null. Both fail for the same reason, which is told
    // once.
    using OriginalFinder = const GenericZAQObject* (*)(const GenericZAQObject& object);
    void setOriginalFinder(OriginalFinder finder) { findOriginal_ = finder; }
    // The object whose calculation threw last, if that was not asked for yet.
    std::string takeFailedObject() { return std::exchange(failedObject_, {}); }
    // "P: " for a message that doesn't say itself which object it is about.
    static std::string getErrorPrefix(const std::string& objectPath, const std::string& message);
    bool setCatchExceptions(bool on) { return std::exchange(catchExceptions_, on); }
    // While it lives, an object that fails is reported and stops nothing.
    class Catching {
      public:
        Catching() : before_(instance().setCatchExceptions(true)) {}
        ~Catching() { instance().setCatchExceptions(before_); }
        Catching(const Catching&) = delete;
        Catching& operator=(const Catching&) = delete;

      private:
        bool before_;
    };

  private:
    struct Visit {
        SchedulerObject* event = nullptr; // null once destroyed
        std::size_t nextParent = 0;
        bool lookedTwice = false;
        bool isEntered = false;
    };

    static SchedulerObject* firstEventToMark(SchedulerObject& event);
    class Failures;
    void begin();
    void dequeue(SchedulerObject& event);
    void putOff(std::size_t length);
    bool runsForEver(SchedulerObject& event);
    void requeueWaiting();
    void runWithParents(std::span<SchedulerObject* const> events);
    static bool isReady(const SchedulerObject& event);
    static SchedulerObject* nextPendingParent(Visit& visit);
    static bool mustWait(const SchedulerObject& event);
    bool wasTold(const GenericZAQObject& owner, const std::string& failure) const;
    void run(SchedulerObject& event);
    void skipLaterEvents(SchedulerObject& event);

    std::vector<SchedulerObject*> queue_; // null: done
    std::vector<SchedulerObject*> waiting_;
    std::vector<SchedulerObject*> putOff_; // by interruptions; some have run since
    std::vector<Visit> visits_;            // from the event that was asked for down to the one that runs
    OriginalFinder findOriginal_ = nullptr;
    std::string failedObject_;
    // When they ran last: what those say that failed, and what the others told.
    std::unordered_map<const SchedulerObject*, std::string> failures_;
    std::unordered_map<const SchedulerObject*, std::set<std::string>> troubles_;
    int calculations_ = 0; // under way, one inside the other
    std::uint64_t updates_ = 0;
    unsigned lastVisit_ = 0;
    bool catchExceptions_ = false;
    bool mayResume_ = false;
};

} // namespace yol
