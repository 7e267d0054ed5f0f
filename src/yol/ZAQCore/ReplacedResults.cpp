/*
 * Holds results by path while data are replaced, so that events can have them back if the data
 * prove to be the same. begin opens the stage in which find hands out places to keep them,
 * beginTakingBack compares the data, takeBack returns what was kept, and end clears everything.
 * What events had read before is kept beside it and linked again at the end, if results were taken
 * back.
 */
#include "yol/ZAQCore/ReplacedResults.h"

#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/Scheduler.h"

#include <unordered_map>

namespace yol {

static std::unordered_map<std::string, ReplacedResults::Result>& results() {
    static auto& all = *new std::unordered_map<std::string, ReplacedResults::Result>; // outlives every object
    return all;
}

using Event = std::pair<std::string, std::string>; // its object may go and come again

static std::map<Event, std::vector<std::uint64_t>>& lostReads() {
    static auto& all = *new std::map<Event, std::vector<std::uint64_t>>;
    return all;
}

// What waits for its update holds results of something older.
void ReplacedResults::begin() {
    stage_ = Scheduler::instance().isUpToDate() ? Stage::kept : Stage::none;
    data_ = findData();
}

void ReplacedResults::end() {
    // The stage is reset before the reads are given back, so that keepReads adds nothing to the
    // map while it is walked through.
    if (std::exchange(stage_, Stage::none) == Stage::takenBack)
        giveReadsBack();
    lostReads().clear();
    results().clear();
}

void ReplacedResults::forget() {
    end();
}

ReplacedResults::Result* ReplacedResults::find(const SchedulerObject& event) {
    if (stage_ != Stage::kept)
        return nullptr;
    // Makes the entry if there is none. The pointer stays good while others are added, until end
    // clears the map.
    return &results()[event.getPath()];
}

void ReplacedResults::beginTakingBack() {
    if (stage_ != Stage::kept)
        return;
    // With other data the stage is still "kept" when end runs, so the reads are dropped and not
    // given back.
    if (findData() == data_)
        stage_ = Stage::takenBack;
    else
        forget();
}

ReplacedResults::Result* ReplacedResults::takeBack(const SchedulerObject& event) {
    if (!areTakenBack())
        return nullptr;
    Result& result = results()[event.getPath()];
    return result.isLost ? nullptr : &result;
}

// The first loss alone is from before: until then it has only read more.
void ReplacedResults::keepReads(const SchedulerObject& event) {
    // try_emplace leaves an entry that is there alone, so a second loss does not replace the
    // first.
    if (stage_ != Stage::none && !event.getPath().empty())
        lostReads().try_emplace({event.getPath(), event.getType()}, event.getFacts());
}

void ReplacedResults::giveReadsBack() {
    for (const auto& [event, facts] : lostReads()) {
        const auto* object = dynamic_cast<GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(event.first));
        // An object that has not come again, or has no such event now, is passed over.
        if (SchedulerObject* const reader = object ? object->findScheduler(event.second) : nullptr)
            Reads::add(*reader, facts);
    }
}

} // namespace yol
