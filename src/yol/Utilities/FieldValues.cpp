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
    return (bytes + largePage - 1) / largePage * largePage;
}

// Blocks that wait for their next use, the oldest at `next`.
struct SpareBlocks {
    struct Block {
        void* memory = nullptr;
        size_t bytes = 0;
    };
    std::mutex mutex;
    std::array<Block, 8> blocks;
    size_t next = 0;

    void* take(size_t bytes) {
        const std::lock_guard lock(mutex);
        for (Block& block : blocks)
            if (block.memory && block.bytes == bytes)
                return std::exchange(block, {}).memory;
        return nullptr;
    }

    Block exchangeOldest(Block block) {
        const std::lock_guard lock(mutex);
        return std::exchange(blocks[next++ % blocks.size()], block);
    }
};

constinit SpareBlocks spareBlocks; // needs no destructor: lists may go after everything else

} // namespace

void* takeLargeBlock(size_t bytes) {
    const size_t whole = toWholePages(bytes);
    if (whole < bytes || whole > PTRDIFF_MAX - largePage)
        throw std::bad_alloc();
    if (void* spare = spareBlocks.take(whole))
        return spare;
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
    madvise(block, whole, MADV_FREE);
    if (const SpareBlocks::Block oldest = spareBlocks.exchangeOldest({block, whole}); oldest.memory)
        munmap(oldest.memory, oldest.bytes);
}

} // namespace yol
