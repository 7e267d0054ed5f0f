#include "yol/ZAQCore/HistoryStack.h"

namespace yol {

static std::size_t sizeOf(const HistoryStack::Entry& entry) {
    return entry.text.size() + entry.undoText.size();
}

void HistoryStack::push(Entry entry) {
    bytes_ += sizeOf(entry);
    entries_.push_back(std::move(entry));
    while (bytes_ > maximumBytes) {
        bytes_ -= sizeOf(entries_.front());
        entries_.pop_front();
    }
}

std::optional<HistoryStack::Entry> HistoryStack::pop() {
    if (entries_.empty())
        return std::nullopt;
    Entry newest = std::move(entries_.back());
    entries_.pop_back();
    bytes_ -= sizeOf(newest);
    return newest;
}

void HistoryStack::clear() {
    entries_.clear();
    bytes_ = 0;
}

} // namespace yol
