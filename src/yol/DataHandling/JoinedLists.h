#pragma once

#include <cstddef>
#include <span>
#include <vector>

namespace yol {

// Many short lists, one behind the other in a single one.
template <class T>
class JoinedLists {
  public:
    void push(std::span<const T> list) {
        all_.insert(all_.end(), list.begin(), list.end());
        ends_.push_back(all_.size());
    }
    void append(const JoinedLists& others) {
        const size_t before = all_.size();
        for (size_t i = 1; i < others.ends_.size(); ++i)
            ends_.push_back(before + others.ends_[i]);
        all_.insert(all_.end(), others.all_.begin(), others.all_.end());
    }
    std::span<const T> operator[](size_t list) const {
        return std::span(all_).subspan(ends_[list], ends_[list + 1] - ends_[list]);
    }

  private:
    std::vector<T> all_;
    std::vector<size_t> ends_{0}; // of the lists, after a first one
};

} // namespace yol
