#pragma once

#include <memory>
#include <type_traits>
#include <vector>

// For arrays of many million items: resize() leaves new items as the memory has them, and whoever resizes fills them.
template <class T>
struct BigAllocator : std::allocator<T> {
    template <class U>
    struct rebind {
        using other = BigAllocator<U>;
    };
    BigAllocator() = default;
    template <class U>
    BigAllocator(const BigAllocator<U>&) {}

    template <class U>
    void construct(U*) {
        static_assert(std::is_aggregate_v<U> || std::is_scalar_v<U>);
    }
    template <class U, class... Args>
    void construct(U* item, Args&&... args) {
        ::new (static_cast<void*>(item)) U(std::forward<Args>(args)...);
    }
};

template <class T>
using BigVector = std::vector<T, BigAllocator<T>>;
