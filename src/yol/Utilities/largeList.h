#pragma once

#include "yol/Utilities/parallelFor.h"

#include <cstdint>
#include <vector>

#ifdef __linux__
#include <sys/mman.h>
#endif

namespace yol {

// A list of n zeros. Fresh memory costs many times more than filling it: long lists take it in large pages, on all
// cores.
template <class T>
std::vector<T> largeList(size_t n) {
    std::vector<T> list;
    list.reserve(n);
#ifdef MADV_POPULATE_WRITE
    constexpr size_t largePage = 2 << 20, part = 8 << 20;
    const auto address = reinterpret_cast<uintptr_t>(list.data());
    const uintptr_t begin = (address + largePage - 1) / largePage * largePage;
    const uintptr_t end = (address + n * sizeof(T)) / largePage * largePage;
    if (begin < end) {
        madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
        parallelFor(end - begin, part, [&](size_t from, size_t to) {
            madvise(reinterpret_cast<void*>(begin + from), to - from, MADV_POPULATE_WRITE);
        });
    }
#endif
    list.resize(n);
    return list;
}

} // namespace yol
