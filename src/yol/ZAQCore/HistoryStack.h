#pragma once

#include <deque>
#include <optional>
#include <string>

namespace yol {

// Texts that can be taken back, the newest last. The oldest go when they fill too much memory.
class HistoryStack {
  public:
    struct Entry {
        std::string text;     // what the user did
        std::string undoText; // what takes it back
    };

    void push(Entry entry);
    std::optional<Entry> pop(); // the newest; nothing when empty
    void clear();
    bool empty() const { return entries_.empty(); }

  private:
    static constexpr std::size_t maximumBytes = 64 << 20;

    std::deque<Entry> entries_;
    std::size_t bytes_ = 0;
};

} // namespace yol
