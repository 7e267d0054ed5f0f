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
        std::shared_ptr<void> value;      // null: it was changed, and must be made anew
        std::vector<std::uint64_t> facts; // that it was made from; see Reads
    };

    static void begin(); // of an action
    static void end();
    static void forget(); // something has changed that no text can put back

    static bool areWanted(const std::string& object) { return stage_ == Stage::kept && isNew(object); }
    static void keep(const std::string& object, Result result);
    static void spoil(const std::string& object) { keep(object, {}); } // it changes in its place

    static void beginTakingBack();
    static bool areTakenBack() { return stage_ == Stage::takenBack; }
    // Once for each object: the result of this event that is right again. Null value: that in its place is. Nothing:
    // there is none.
    static std::unique_ptr<Result> takeBack(const SchedulerObject& event);

  private:
    enum class Stage { none, kept, takenBack };
    static bool isNew(const std::string& object);
    static inline Stage stage_ = Stage::none;
};

} // namespace yol
