#include "yol/ZAQCore/ReplacedResults.h"

#include "yol/ZAQCore/Scheduler.h"

#include <unordered_map>

namespace yol {

static std::unordered_map<std::string, ReplacedResults::Result>& results() {
    static auto& all = *new std::unordered_map<std::string, ReplacedResults::Result>; // outlives every object
    return all;
}

// What waits for its update holds results of something older.
void ReplacedResults::begin() {
    stage_ = Scheduler::instance().isUpToDate() ? Stage::kept : Stage::none;
    data_ = findData();
}

void ReplacedResults::end() {
    stage_ = Stage::none;
    results().clear();
}

void ReplacedResults::forget() {
    end();
}

ReplacedResults::Result* ReplacedResults::find(const SchedulerObject& event) {
    if (stage_ != Stage::kept)
        return nullptr;
    const auto [result, isFirst] = results().try_emplace(event.getPath());
    if (isFirst)
        result->second.facts = event.getFacts();
    return &result->second;
}

void ReplacedResults::beginTakingBack() {
    if (stage_ != Stage::kept)
        return;
    if (findData() == data_)
        stage_ = Stage::takenBack;
    else
        forget();
}

ReplacedResults::Result* ReplacedResults::takeBack(const SchedulerObject& event) {
    if (!areTakenBack())
        return nullptr;
    const auto [result, isInPlace] = results().try_emplace(event.getPath());
    if (isInPlace)
        result->second.facts = event.getFacts();
    return result->second.isLost ? nullptr : &result->second;
}

} // namespace yol
