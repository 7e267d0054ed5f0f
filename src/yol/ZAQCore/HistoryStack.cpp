#include "yol/ZAQCore/HistoryStack.h"

namespace yol {

void HistoryStack::push(std::string step) {
    bytes_ += step.size();
    steps_.push_back(std::move(step));
    while (bytes_ > maximumBytes) {
        bytes_ -= steps_.front().size();
        steps_.pop_front();
    }
}

void HistoryStack::extend(const std::string& step) {
    push(step + pop().value_or(""));
}

std::optional<std::string> HistoryStack::pop() {
    if (steps_.empty())
        return std::nullopt;
    std::string newest = std::move(steps_.back());
    steps_.pop_back();
    bytes_ -= newest.size();
    return newest;
}

void HistoryStack::clear() {
    steps_.clear();
    bytes_ = 0;
}

} // namespace yol
