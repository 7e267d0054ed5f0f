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
}

void ReplacedResults::end() {
    stage_ = Stage::none;
    results().clear();
}

void ReplacedResults::forget() {
    end();
}

bool ReplacedResults::isNew(const std::string& object) {
    return !results().contains(object);
}

void ReplacedResults::keep(const std::string& object, Result result) {
    if (stage_ == Stage::kept)
        results().try_emplace(object, std::move(result));
}

void ReplacedResults::beginTakingBack() {
    if (stage_ == Stage::kept)
        stage_ = Stage::takenBack;
}

std::unique_ptr<ReplacedResults::Result> ReplacedResults::takeBack(const SchedulerObject& event) {
    if (!areTakenBack())
        return nullptr;
    const auto [known, isInPlace] = results().try_emplace(event.getPath());
    if (isInPlace)
        return std::make_unique<Result>(nullptr, event.getFacts());
    if (!known->second.value)
        return nullptr;
    return std::make_unique<Result>(std::exchange(known->second, {}));
}

} // namespace yol
