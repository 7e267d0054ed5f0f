#pragma once

#include "yol/Utilities/ScratchList.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <numeric>
#include <utility>

namespace yol {

// Which of some things hang together, by their numbers. Many threads may join and find some at once.
class JoinedNumbers {
  public:
    explicit JoinedNumbers(size_t count) : next_(count) {
        parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
            std::iota(next_.data() + begin, next_.data() + end, uint32_t(begin));
        });
    }

    void join(size_t one, size_t other) {
        for (;;) {
            uint32_t high = findFirst(one), low = findFirst(other);
            if (high == low)
                return;
            if (high < low)
                std::swap(high, low);
            uint32_t expected = high;
            if (std::atomic_ref(next_[high]).compare_exchange_strong(expected, low))
                return;
        }
    }
    // The lowest number of all that hang together.
    uint32_t findFirst(size_t number) {
        for (;;) {
            const uint32_t next = read(number), afterNext = read(next);
            if (next == afterNext)
                return next;
            std::atomic_ref(next_[number]).store(afterNext, std::memory_order_relaxed); // a shorter way for others
            number = afterNext;
        }
    }

  private:
    uint32_t read(size_t number) { return std::atomic_ref(next_[number]).load(std::memory_order_relaxed); }

    ScratchList<uint32_t> next_; // on the way to the first one, which leads to itself
};

} // namespace yol
