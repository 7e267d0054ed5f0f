#pragma once

#include "yol/Utilities/FieldValues.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

// What a calculation notes of each node or element of a mesh, for a while: a long one lies in large pages, often those
// of the last, which are there sooner than fresh ones.
template <class T>
using ScratchList = std::vector<T, UnfilledAllocator<T>>;

// Filled on all cores.
template <class T>
ScratchList<T> makeScratchList(size_t size, T value) {
    ScratchList<T> list(size);
    parallelFor(size, (1 << 20) / sizeof(T),
                [&](size_t begin, size_t end) { std::fill(list.data() + begin, list.data() + end, value); });
    return list;
}

} // namespace yol
