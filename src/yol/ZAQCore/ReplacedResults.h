#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class SchedulerObject;

// What calculations throw away while an action of the user runs. If he stops it, all is put back as it was, and with it
// these results: nobody wants to wait for them once more.
//
// Only the first result that an object loses is from before the action. What is still in its place is from before too.
class ReplacedResults {
  public:
    struct Result {
        std::shared_ptr<void> value; // in the form of its owner, who may add what is lost later
        bool isLost = false;         // it could not be put back, and is made anew
    };

    static void begin(); // of an action
    static void end();
    static void forget(); // something has changed that no text can put back
    // Names the data behind all results: these are right again only where it says the same as when the action began.
    static void setDataFinder(std::string (*find)()) { findData_ = find; }

    // Where to keep what the event has made and is about to lose. Null: nobody wants it.
    static Result* find(const SchedulerObject& event);

    static bool willBeTakenBack() { return stage_ != Stage::none; } // once the action has been stopped
    static void beginTakingBack();
    static bool areTakenBack() { return stage_ == Stage::takenBack; }
    // The result of this event that is right again. Whoever takes the value leaves null, which means that what is in
    // its place is right, also when the event runs once more: all will be as it was. Null: there is none.
    static Result* takeBack(const SchedulerObject& event);

    // The event is about to depend no longer on all that it has read. It will again once the action is taken back: what
    // is put back was made from that, also by others. A cut follows its variable, whose own values are read once more
    // only when somebody asks for them.
    static void keepReads(const SchedulerObject& event);

  private:
    enum class Stage { none, kept, takenBack };
    static std::string findData() { return findData_ ? findData_() : ""; }
    static void giveReadsBack();

    static inline Stage stage_ = Stage::none;
    static inline std::string (*findData_)() = nullptr;
    static inline std::string data_; // when the action began
};

} // namespace yol
