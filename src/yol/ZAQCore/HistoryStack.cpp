/*
 * Keeps text steps under a byte budget: push drops the oldest until the sum fits, and extend
 * rejoins its text with the newest step.
 */
#include "yol/ZAQCore/HistoryStack.h"

namespace yol {

void HistoryStack::push(std::string step) {
    step += std::exchange(first_, {});
    bytes_ += step.size();
    steps_.push_back(std::move(step));
    while (bytes_ > maximumBytes) {
        bytes_ -= steps_.front().size();
        steps_.pop_front();
    }
}

void HistoryStack::extend(const std::string& step) {
    // With no steps, later text goes in front: extending by "a", then "b", then pushing "c" stores
    // "cba".
    if (steps_.empty())
        first_.insert(0, step);
    else
        push(step + *pop());
}

std::optional<std::string> HistoryStack::pop() {
    if (steps_.empty())
        return first_.empty() ? std::nullopt : std::optional(std::exchange(first_, {}));
    std::string newest = std::move(steps_.back());
    steps_.pop_back();
    bytes_ -= newest.size();
    return newest;
}

void HistoryStack::clear() {
    steps_.clear();
    first_.clear();
    bytes_ = 0;
}

} // namespace yol
