/*
 * Filters a range of numbers in two passes. Blocks of 32768 numbers are tested in parallel, each
 * into a list of its own, so no lock is needed; joining the lists in block order then makes the
 * result ascending.
 */
#pragma once

#include "yol/Utilities/stoppableFor.h"

#include <vector>

namespace yol {

// The numbers below `count` for which isWanted(number) is true, ascending. Many threads ask.
template <class F>
std::vector<size_t> listWhere(size_t count, const F& isWanted) {
    constexpr size_t grain = 1 << 15;
    // Rounded up: 32769 numbers make 2 blocks.
    std::vector<std::vector<size_t>> blocks((count + grain - 1) / grain);
    stoppableFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (isWanted(i))
                blocks[begin / grain].push_back(i);
    });
    size_t size = 0;
    for (const std::vector<size_t>& block : blocks)
        size += block.size();
    std::vector<size_t> all;
    all.reserve(size);
    for (const std::vector<size_t>& block : blocks)
        all.insert(all.end(), block.begin(), block.end());
    return all;
}

} // namespace yol
