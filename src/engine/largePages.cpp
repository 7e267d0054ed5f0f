// The engine's memory comes in large pages. Small ones, each fetched from the system when it is first touched, cost a
// third of the time from a file to a picture.

#if defined(__linux__) && !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <new>

namespace {

constexpr uintptr_t largePage = 2 << 20;

// Longer lists have a mapping of their own, and go back to the system at once; the heap grows in wide steps.
[[maybe_unused]] const bool isTuned = mallopt(M_MMAP_THRESHOLD, 4 * largePage) && mallopt(M_TOP_PAD, 8 * largePage) &&
                                      mallopt(M_TRIM_THRESHOLD, 16 * largePage);

// A wish: a system that refuses it loses nothing but time.
void wishLargePages(uintptr_t begin, uintptr_t end) {
    static const auto page = static_cast<uintptr_t>(getpagesize());
    begin -= begin % page;
    madvise(reinterpret_cast<void*>(begin), end - begin, MADV_HUGEPAGE);
}

void followHeap() {
    static std::atomic<uintptr_t> knownEnd = 0;
    const auto end = reinterpret_cast<uintptr_t>(sbrk(0));
    if (end == knownEnd.load(std::memory_order_relaxed))
        return;
    if (const uintptr_t before = knownEnd.exchange(end); before > 0 && before < end)
        wishLargePages(before, end);
}

} // namespace

void* operator new(size_t size) {
    void* block = nullptr;
    while (!(block = malloc(size))) {
        const std::new_handler makeRoom = std::get_new_handler();
        makeRoom ? makeRoom() : throw std::bad_alloc();
    }
    if (const auto begin = reinterpret_cast<uintptr_t>(block); size >= largePage)
        wishLargePages(begin, begin + size);
    followHeap();
    return block;
}

void operator delete(void* block) noexcept {
    free(block);
}

void operator delete(void* block, size_t) noexcept {
    free(block);
}

#endif
