// The engine's memory comes in large pages. Small ones, each fetched from the system when it is first touched, cost a
// third of the time from a file to a picture.

#include "yol/Utilities/LargePages.h"

#if defined(__linux__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

#include <malloc.h>

#include <cstdlib>
#include <new>

namespace {

// What is left for the usual allocator are small blocks, and those that don't belong to C++.
[[maybe_unused]] const bool isTuned = mallopt(M_TOP_PAD, 16 << 20) && mallopt(M_TRIM_THRESHOLD, 32 << 20);

void* tryToTake(size_t size) {
    if (size < yol::LargePages::smallest)
        return std::malloc(size);
    try {
        return yol::LargePages::take(size);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

} // namespace

void* operator new(size_t size) {
    void* block = nullptr;
    while (!(block = tryToTake(size))) {
        const std::new_handler makeRoom = std::get_new_handler();
        makeRoom ? makeRoom() : throw std::bad_alloc();
    }
    return block;
}

void operator delete(void* block) noexcept {
    if (yol::LargePages::isOwner(block))
        yol::LargePages::giveBack(block);
    else
        std::free(block);
}

void operator delete(void* block, size_t) noexcept {
    operator delete(block);
}

#endif
