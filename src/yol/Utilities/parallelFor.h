#pragma once

#include <tbb/parallel_for.h>

#include <atomic>
#include <cstddef>
#include <exception>

namespace yol {

// Calls fn(begin, end) for blocks of `grain` items out of n on all cores and returns when all are done; the first
// exception of a block is thrown again here. Block borders follow from n and grain alone, so sums kept per block
// (number begin / grain) and added in block order are the same with any number of threads.
// A block must not touch the object database, call back into the engine or report progress.
template <class F>
void parallelFor(size_t n, size_t grain, F fn) {
    const size_t blocks = (n + grain - 1) / grain;
    if (blocks <= 1) {
        if (n > 0)
            fn(size_t{0}, n);
        return;
    }
    // With an exception TBB would also end the loops within other blocks, which then go on with half of a result.
    std::atomic<bool> hasFailed{false};
    std::exception_ptr failure;
    tbb::parallel_for(size_t{0}, blocks, [&](size_t block) {
        if (hasFailed.load(std::memory_order_relaxed))
            return;
        const size_t begin = block * grain;
        try {
            fn(begin, begin + grain < n ? begin + grain : n);
        } catch (...) {
            if (!hasFailed.exchange(true))
                failure = std::current_exception();
        }
    });
    if (failure)
        std::rethrow_exception(failure);
}

} // namespace yol
