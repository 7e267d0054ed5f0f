#pragma once

#include <sys/mman.h>

#include <cstdlib>
#include <memory>
#include <new>
#include <vector>

// For arrays of many million items. They lie in large pages where the system has them, which saves most of the time
// that fresh memory costs, and resize() leaves new items as the memory has them: whoever resizes fills them.
template <class T>
struct BigAllocator {
    using value_type = T;
    static constexpr size_t pageSize = size_t{2} << 20;

    BigAllocator() = default;
    template <class U>
    BigAllocator(const BigAllocator<U>&) {}

    T* allocate(size_t n) {
        const size_t bytes = n * sizeof(T);
        if (bytes < 2 * pageSize)
            return static_cast<T*>(::operator new(bytes));
        const size_t whole = (bytes + pageSize - 1) / pageSize * pageSize;
        void* memory = std::aligned_alloc(pageSize, whole);
        if (!memory)
            throw std::bad_alloc();
        madvise(memory, whole, MADV_HUGEPAGE); // a wish, no matter whether it is granted
        return static_cast<T*>(memory);
    }
    void deallocate(T* memory, size_t n) {
        if (n * sizeof(T) < 2 * pageSize)
            ::operator delete(memory);
        else
            std::free(memory);
    }
    template <class U>
    void construct(U*) {
        static_assert(std::is_aggregate_v<U> || std::is_scalar_v<U>);
    }
    template <class U, class... Args>
    void construct(U* item, Args&&... args) {
        ::new (static_cast<void*>(item)) U(std::forward<Args>(args)...);
    }
    friend bool operator==(BigAllocator, BigAllocator) { return true; }
};

template <class T>
using BigVector = std::vector<T, BigAllocator<T>>;
