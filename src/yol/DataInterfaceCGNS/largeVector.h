#pragma once

#include <cstddef>
#include <vector>

namespace yol {

// Has the system make the pages of a fresh block, large ones and in parallel.
void preparePages(void* block, size_t bytes);

// Zeros. One thread that touches the small pages of a long list one by one takes longer than reading it from a file.
template <class T>
std::vector<T> largeVector(size_t count) {
    std::vector<T> values;
    values.reserve(count);
    preparePages(values.data(), count * sizeof(T));
    values.resize(count);
    return values;
}

} // namespace yol
