/*
 * Hands out memory in whole units of 2 MiB, aligned to 2 MiB, and recycles it. A request is
 * rounded up, looked for among at most eight spare blocks of exactly that size, and mapped anew
 * only when none fits. Both functions work out the rounded size from the byte count, so a block
 * must come back with the count it was taken with.
 */
#include "yol/Utilities/FieldValues.h"

#include <sys/mman.h>

#include <array>
#include <cstdint>
#include <mutex>
#include <new>

namespace yol {

namespace {

constexpr size_t largePage = size_t{2} << 20;

size_t toWholePages(size_t bytes) {
    // Near the top of size_t the sum wraps round and the result is smaller than bytes;
    // takeLargeBlock() tests for that.
    return (bytes + largePage - 1) / largePage * largePage;
}

// Blocks that wait for their next use. The oldest go when there are too many or they are too large together.
class SpareBlocks {
  public:
    void* take(size_t bytes) {
        const std::lock_guard lock(mutex_);
        for (Block& block : blocks_)
            if (block.memory && block.bytes == bytes) {
                total_ -= bytes;
                return std::exchange(block, {}).memory;
            }
        return nullptr;
    }

    void keep(void* memory, size_t bytes) {
        constexpr size_t mostBytes = size_t{512} << 20;
        const std::lock_guard lock(mutex_);
        dropOldest();
        // dropOldest() has moved oldest_ on, so the slot it emptied is now the newest place.
        blocks_[(oldest_ + blocks_.size() - 1) % blocks_.size()] = {memory, bytes};
        total_ += bytes;
        // A block above the limit drops all others and then itself.
        while (total_ > mostBytes)
            dropOldest();
    }

  private:
    struct Block {
        void* memory = nullptr;
        size_t bytes = 0;
    };

    void dropOldest() {
        const Block block = std::exchange(blocks_[oldest_], {});
        oldest_ = (oldest_ + 1) % blocks_.size();
        total_ -= block.bytes;
        if (block.memory)
            munmap(block.memory, block.bytes);
    }

    std::mutex mutex_;
    std::array<Block, 8> blocks_;
    size_t oldest_ = 0;
    size_t total_ = 0;
};

constinit SpareBlocks spareBlocks; // needs no destructor: lists may go after everything else

} // namespace

void* takeLargeBlock(size_t bytes) {
    const size_t whole = toWholePages(bytes);
    if (whole < bytes || whole > PTRDIFF_MAX - largePage)
        throw std::bad_alloc();
    if (void* spare = spareBlocks.take(whole))
        return spare;
    // One large page more than needed, so that an aligned start lies within reach wherever the
    // mapping begins.
    void* mapped = mmap(nullptr, whole + largePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED)
        throw std::bad_alloc();
    char* const start = static_cast<char*>(mapped);
    const size_t before = toWholePages(reinterpret_cast<uintptr_t>(start)) - reinterpret_cast<uintptr_t>(start);
    if (before > 0)
        munmap(start, before);
    munmap(start + before + whole, largePage - before);
    madvise(start + before, whole, MADV_HUGEPAGE);
    return start + before;
}

void giveLargeBlockBack(void* block, size_t bytes) noexcept {
    const size_t whole = toWholePages(bytes);
    // This must come before keep(): afterwards another thread may own the block, or it may be
    // unmapped.
    madvise(block, whole, MADV_FREE); // the system may take the pages when others need them
    spareBlocks.keep(block, whole);
}

} // namespace yol
