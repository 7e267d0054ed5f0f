#include "SharedArray.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>

namespace yol {

std::shared_ptr<void> allocateZeroed(size_t bytes) {
    constexpr size_t hugePage = size_t{2} << 20;
    if (bytes < 4 * hugePage) {
        void* memory = std::calloc(std::max<size_t>(bytes, 1), 1);
        if (!memory)
            throw std::bad_alloc();
        return {memory, std::free};
    }
    // Large pages make random access to big lists (vertices of elements) twice as fast, and the first touch cheaper.
    const size_t mapped = (bytes + 2 * hugePage - 1) / hugePage * hugePage;
    void* start = mmap(nullptr, mapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (start == MAP_FAILED)
        throw std::bad_alloc();
    madvise(start, mapped, MADV_HUGEPAGE);
    const size_t offset = (hugePage - reinterpret_cast<size_t>(start) % hugePage) % hugePage;
    return {static_cast<char*>(start) + offset, [start, mapped](void*) { munmap(start, mapped); }};
}

} // namespace yol
