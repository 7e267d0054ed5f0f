#pragma once

#include <deque>
#include <optional>
#include <string>

namespace yol {

// Steps that can be taken, the newest last: each is the text that takes it. The oldest go when they fill too much
// memory.
class HistoryStack {
  public:
    void push(std::string step);
    void extend(const std::string& step); // taken with the newest, before it; or with the next, when there is none
    std::optional<std::string> pop();     // the newest; nothing when empty
    void clear();
    bool empty() const { return steps_.empty(); }

  private:
    static constexpr std::size_t maximumBytes = 64 << 20;

    std::deque<std::string> steps_;
    std::string first_; // what extends no step yet
    std::size_t bytes_ = 0;
};

} // namespace yol
