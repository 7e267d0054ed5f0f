#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace yol {

// Of a face, from its corners in ascending order, one after the other.
constexpr uint64_t addToKey(uint64_t key, uint64_t corner) {
    return (key ^ corner) * 0x9e3779b97f4a7c15u ^ key >> 32;
}

// The same from its corners in any order. They are sorted.
template <class Number>
uint64_t makeFaceKey(std::vector<Number>& corners) {
    std::ranges::sort(corners);
    uint64_t key = 0;
    for (const Number corner : corners)
        key = addToKey(key, uint64_t(corner));
    return key;
}

} // namespace yol
