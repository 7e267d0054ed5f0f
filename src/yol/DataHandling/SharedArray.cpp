/*
 * Gets zeroed blocks from calloc and asks the kernel for 2 MiB pages under large blocks.
 */
#include "SharedArray.h"

#include "yol/Utilities/parallelFor.h"

#include <sys/mman.h>

#include <cstdlib>
#include <new>

namespace yol {

namespace {

constexpr size_t hugePage = size_t{2} << 20;

size_t toNextHugePage(const void* memory) {
    // The outer remainder turns a full page into 0 for memory already on a boundary.
    return (hugePage - reinterpret_cast<size_t>(memory) % hugePage) % hugePage;
}

} // namespace

std::shared_ptr<void> allocateZeroed(size_t bytes) {
    // calloc may return null for 0 bytes, which would pass for a failure.
    void* memory = std::calloc(std::max<size_t>(bytes, 1), 1);
    if (!memory)
        throw std::bad_alloc();
    return {memory, std::free};
}

void useLargePages(void* memory, size_t bytes) {
    constexpr int collapse = 25; // MADV_COLLAPSE, since Linux 6.1; older systems refuse it, and nothing is lost
    const size_t offset = toNextHugePage(memory);
    // Below 16 whole pages (32 MiB) after the first boundary nothing happens.
    if (bytes < offset + 16 * hugePage)
        return;
    const size_t whole = (bytes - offset) / hugePage;
    char* const start = static_cast<char*>(memory) + offset;
    madvise(start, whole * hugePage, MADV_HUGEPAGE);
    parallelFor(whole, 8, [&](size_t begin, size_t end) {
        madvise(start + begin * hugePage, (end - begin) * hugePage, collapse);
    });
}

} // namespace yol
