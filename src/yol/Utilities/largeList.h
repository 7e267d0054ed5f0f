#pragma once

#include "yol/Utilities/stoppableFor.h"

#include <cstring>
#include <vector>

namespace yol {

// A list of n zeros. Fresh memory costs more than what comes into it: all cores touch that of a long list first.
template <class T>
std::vector<T> largeList(size_t n) {
    std::vector<T> list;
    list.reserve(n);
    constexpr size_t part = (8 << 20) / sizeof(T);
    if (n > part)
        stoppableFor(n, part, [&](size_t begin, size_t end) {
            std::memset(static_cast<void*>(list.data() + begin), 0, (end - begin) * sizeof(T));
        });
    list.resize(n);
    return list;
}

} // namespace yol
