#pragma once

#include <new>
#include <vector>

namespace gtm {

struct OutOfMemory : std::bad_alloc {
    OutOfMemory(const char* routine, size_t bytes) : routine(routine), bytes(bytes) {}
    const char* routine;
    size_t bytes;
};

// Memory that the memory log (GTM_MEMORY_LOG) knows of. Throws OutOfMemory.
void* allocateMemory(size_t bytes);
void freeMemory(void* block, size_t bytes);

template <class T>
struct Allocator {
    using value_type = T;
    Allocator() = default;
    template <class U>
    Allocator(const Allocator<U>&) {}

    T* allocate(size_t count) { return static_cast<T*>(allocateMemory(count * sizeof(T))); }
    void deallocate(T* block, size_t count) { freeMemory(block, count * sizeof(T)); }
    template <class U>
    void construct(U* place) {
        ::new (static_cast<void*>(place)) U;
    }
    bool operator==(const Allocator&) const = default;
};

// A list that grows with the mesh. Array<int>(n) leaves its numbers unset: the loop that fills them touches them first.
template <class T>
using Array = std::vector<T, Allocator<T>>;

// Items that one core takes at a time.
constexpr size_t grain = 1 << 16;

} // namespace gtm
