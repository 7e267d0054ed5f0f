#pragma once

#include <cstddef>
#include <memory>
#include <utility>
#include <vector>

namespace yol {

// Memory in large pages. The blocks that were given back last are kept for the next that ask for the same size, because
// fresh pages cost more than reading a variable; the system may take them at any time.
void* takeLargeBlock(size_t bytes);
void giveLargeBlockBack(void* block, size_t bytes) noexcept;

// For vectors that are filled right after they were made: new numbers have no value yet, and long lists lie in large
// blocks.
template <class T>
struct UnfilledAllocator {
    using value_type = T;
    static constexpr size_t longList = (8 << 20) / sizeof(T);

    UnfilledAllocator() = default;
    template <class U>
    UnfilledAllocator(const UnfilledAllocator<U>&) {}

    T* allocate(size_t n) {
        return n < longList ? std::allocator<T>().allocate(n) : static_cast<T*>(takeLargeBlock(n * sizeof(T)));
    }
    void deallocate(T* list, size_t n) noexcept {
        if (n < longList)
            std::allocator<T>().deallocate(list, n);
        else
            giveLargeBlockBack(list, n * sizeof(T));
    }
    template <class U>
    void construct(U* at) noexcept {
        ::new (static_cast<void*>(at)) U;
    }
    template <class U, class... Values>
    void construct(U* at, Values&&... values) {
        ::new (static_cast<void*>(at)) U(std::forward<Values>(values)...);
    }
    bool operator==(const UnfilledAllocator&) const { return true; }
};

// The values of a variable as they are read. FieldValues(n) has room for n values, but none yet.
using FieldValues = std::vector<float, UnfilledAllocator<float>>;

} // namespace yol
