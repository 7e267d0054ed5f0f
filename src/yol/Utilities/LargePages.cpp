/*
 * Hands out runs of 4 KiB pages from chunks that are mapped in multiples of 64 MiB. take looks for
 * a free run in bins sorted by length, maps a new chunk if it finds none, and puts the unused rest
 * back; giveBack joins a block with its free neighbours. Run lengths are in the table at the start
 * of the chunk, so a block has no header, and its address alone leads to the chunk through the
 * global array. One mutex guards the heap; only isOwner looks up a chunk without it.
 */
#include "yol/Utilities/LargePages.h"

#include <pthread.h>
#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstdint>
#include <cstring>
#include <mutex>
#include <new>

namespace yol::LargePages {

namespace {

constexpr size_t page = size_t{4} << 10, largePage = size_t{2} << 20;
constexpr size_t chunkStep = size_t{64} << 20; // chunks begin and end at multiples of this

// A list within the free memory itself.
struct FreeRun {
    FreeRun *next, *previous;
};

// What the system has given at once, divided into runs of pages that are in use or free. It begins with this table.
struct Chunk {
    static constexpr uint32_t isFree = uint32_t{1} << 31;

    size_t pages;     // with those of the table
    size_t tableSize; // in pages
    size_t untouched; // from this page on no one has written yet
    uint32_t runs[1]; // at the first and last page of each run: how many it has, and whether it is free

    char* at(size_t number) { return reinterpret_cast<char*>(this) + number * page; }
    size_t numberOf(const void* place) const {
        return static_cast<size_t>(static_cast<const char*>(place) - reinterpret_cast<const char*>(this)) / page;
    }
    // Only both ends are written, so that a neighbour on either side can read the length: 5 free
    // pages from page 20 set entries 20 and 24 to 5 with the top bit. Entries in between may hold
    // old values and mean nothing.
    void mark(size_t first, size_t count, uint32_t state) {
        runs[first] = runs[first + count - 1] = static_cast<uint32_t>(count) | state;
    }
};

constexpr size_t addressBits = 47;
// One slot for each 64 MiB of a 47-bit address space, 2097152 in all. A chunk of several steps
// fills several slots.
constinit std::array<Chunk*, (size_t{1} << addressBits) / chunkStep> chunks{}; // by address

Chunk* chunkOf(const void* place) {
    const size_t number = reinterpret_cast<uintptr_t>(place) / chunkStep;
    // Atomic because isOwner may read a slot while another thread, holding the mutex, maps or
    // unmaps a chunk.
    return number < chunks.size() ? std::atomic_ref(chunks[number]).load(std::memory_order_relaxed) : nullptr;
}

class Heap {
  public:
    void* take(size_t bytes, bool isZeroed) {
        // 2^30 pages, or 4 TiB. This leaves the top bit of a table entry to the flag, and the
        // rounding below can't overflow.
        constexpr size_t most = Chunk::isFree / 2 * page;
        if (bytes > most)
            throw std::bad_alloc();
        const size_t count = (bytes + page - 1) / page;
        std::unique_lock lock(mutex_);
        FreeRun* run = find(count);
        if (!run)
            run = addChunk(count);
        Chunk& chunk = *chunkOf(run);
        const size_t first = chunk.numberOf(run), length = chunk.runs[first] & ~Chunk::isFree;
        remove(run, length);
        chunk.mark(first, count, 0);
        if (length > count)
            insert(chunk, first + count, length - count);
        // Counts the pages of the run that lie below untouched. With untouched at 100, a run of 20
        // pages from page 90 has 10 of them, and untouched then moves to 110.
        const size_t touched = std::clamp(chunk.untouched, first, first + count) - first;
        chunk.untouched = std::max(chunk.untouched, first + count);
        // Pages used for the first time were never added to spare_, so only touched ones are
        // subtracted. The minimum keeps it from wrapping below zero, as releaseAll sets it to 0
        // while free runs remain.
        spare_ -= std::min(spare_, touched * page);
        // The run is in no list any more and belongs to the caller, so the memset below needn't
        // hold up other threads.
        lock.unlock();
        if (isZeroed)
            std::memset(static_cast<void*>(run), 0, std::max(touched * page, sizeof(FreeRun)));
        return run;
    }

    // The block must be one that take returned: its length is read from the table entry of its
    // first page.
    void giveBack(void* block) {
        const std::lock_guard lock(mutex_);
        Chunk& chunk = *chunkOf(block);
        size_t first = chunk.numberOf(block), length = chunk.runs[first];
        spare_ += length * page;
        // Joining at once keeps two free runs from ever touching. A block of 5 pages at 40, with
        // 10 free pages before it and 3 after, becomes one run of 18 pages at 30. Each neighbour
        // leaves its list before the whole is inserted, since its length decides its bin.
        const auto joinFree = [&](size_t neighbour, bool isBefore) {
            const uint32_t state = chunk.runs[neighbour];
            if (!(state & Chunk::isFree))
                return;
            const size_t count = state & ~Chunk::isFree;
            first -= isBefore ? count : 0;
            remove(reinterpret_cast<FreeRun*>(chunk.at(isBefore ? first : neighbour)), count);
            length += count;
        };
        // The last run of a chunk has no entry after it to look at.
        if (first + length < chunk.pages)
            joinFree(first + length, false);
        joinFree(first - 1, true); // the table is never free
        insert(chunk, first, length);
        if (spare_ > mostSpare)
            releaseAll();
    }

    void release() {
        const std::lock_guard lock(mutex_);
        releaseAll();
    }

    void lock() { mutex_.lock(); }
    void unlock() { mutex_.unlock(); }

  private:
    static constexpr size_t mostSpare = size_t{512} << 20;

    // Bin n holds runs of 2^(n-1) to 2^n - 1 pages: those of 4 to 7 pages are in bin 3.
    static size_t binOf(size_t count) { return static_cast<size_t>(std::bit_width(count)); }

    void insert(Chunk& chunk, size_t first, size_t count) {
        chunk.mark(first, count, Chunk::isFree);
        FreeRun*& head = bins_[binOf(count)];
        auto* run = new (chunk.at(first)) FreeRun{head, nullptr};
        if (head)
            head->previous = run;
        head = run;
    }

    // The count must be the length that the run was inserted with, as it tells which bin's head to
    // move when the run is the first of its list.
    void remove(FreeRun* run, size_t count) {
        (run->previous ? run->previous->next : bins_[binOf(count)]) = run->next;
        if (run->next)
            run->next->previous = run->previous;
    }

    // Of those that may be too short only some are tried.
    FreeRun* find(size_t count) {
        int triesLeft = 32;
        for (FreeRun* run = bins_[binOf(count)]; run && triesLeft > 0; run = run->next, --triesLeft)
            if (const Chunk& chunk = *chunkOf(run); (chunk.runs[chunk.numberOf(run)] & ~Chunk::isFree) >= count)
                return run;
        // Any run from a higher bin is long enough: for 5 pages, bin 4 begins at 8.
        const auto longer = std::find_if(bins_.begin() + static_cast<std::ptrdiff_t>(binOf(count)) + 1, bins_.end(),
                                         [](const FreeRun* run) { return run; });
        return longer == bins_.end() ? nullptr : *longer;
    }

    FreeRun* addChunk(size_t count) {
        const size_t table = (sizeof(Chunk) + (count + chunkStep / page) * sizeof(uint32_t)) / page + 1;
        // A request for one page has a table of 17 pages and still maps 64 MiB, or 16384 pages, of
        // which 16367 become the free run.
        const size_t bytes = ((count + table) * page + chunkStep - 1) / chunkStep * chunkStep;
        void* const mapped =
            mmap(nullptr, bytes + chunkStep, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (mapped == MAP_FAILED)
            throw std::bad_alloc();
        char* const begin = static_cast<char*>(mapped);
        // mmap aligns only to small pages. One chunkStep more than needed was mapped, so an
        // aligned part of full size lies within; what sticks out before and after it is unmapped.
        const size_t before = (chunkStep - reinterpret_cast<uintptr_t>(begin) % chunkStep) % chunkStep;
        if (before > 0)
            munmap(begin, before);
        munmap(begin + before + bytes, chunkStep - before);
        madvise(begin + before, bytes, MADV_HUGEPAGE); // a wish: a system that refuses it loses nothing but time
        auto* chunk = reinterpret_cast<Chunk*>(begin + before);
        chunk->pages = bytes / page;
        chunk->tableSize = chunk->untouched = table;
        chunk->mark(0, table, 0);
        // Must come before the run is used, as take finds the chunk of a run through these slots.
        setOwner(*chunk, chunk);
        insert(*chunk, table, chunk->pages - table);
        return reinterpret_cast<FreeRun*>(chunk->at(table));
    }

    static void setOwner(const Chunk& chunk, Chunk* owner) {
        const size_t first = reinterpret_cast<uintptr_t>(&chunk) / chunkStep;
        for (size_t i = 0; i < chunk.pages * page / chunkStep; ++i)
            std::atomic_ref(chunks[first + i]).store(owner, std::memory_order_relaxed);
    }

    void releaseAll() {
        spare_ = 0;
        for (FreeRun* head : bins_)
            for (FreeRun *run = head, *next = nullptr; run; run = next) {
                // Read first, because the run may be unmapped below.
                next = run->next;
                Chunk& chunk = *chunkOf(run);
                const size_t first = chunk.numberOf(run), count = chunk.runs[first] & ~Chunk::isFree;
                // Free neighbours are always joined, so a chunk without used blocks has exactly
                // one run, which fills all but the table. Its slots are cleared before munmap,
                // while its page count can still be read.
                if (count + chunk.tableSize == chunk.pages) {
                    remove(run, count);
                    setOwner(chunk, nullptr);
                    munmap(&chunk, chunk.pages * page);
                    continue;
                }
                // The links of the run stay.
                const uintptr_t begin = (reinterpret_cast<uintptr_t>(run) + largePage) / largePage * largePage;
                // Only whole large pages inside the run go back: of a run from 3 MiB to 9 MiB,
                // those from 4 to 8 MiB.
                const uintptr_t end = reinterpret_cast<uintptr_t>(chunk.at(first + count)) / largePage * largePage;
                if (begin < end)
                    madvise(reinterpret_cast<void*>(begin), end - begin, MADV_DONTNEED);
            }
    }

    std::mutex mutex_;
    std::array<FreeRun*, 33> bins_{}; // by length
    size_t spare_ = 0;                // about how much is free and still held, in bytes
};

constinit Heap heap; // needs no destructor: lists may go after everything else

// A copy of the process must not find the heap locked by a thread that it doesn't have.
[[maybe_unused]] const int isSafeToFork =
    pthread_atfork([] { heap.lock(); }, [] { heap.unlock(); }, [] { heap.unlock(); });

} // namespace

void* take(size_t bytes) {
    return heap.take(bytes, false);
}

void* takeZeroed(size_t bytes) {
    return heap.take(bytes, true);
}

void giveBack(void* block) noexcept {
    heap.giveBack(block);
}

bool isOwner(const void* block) noexcept {
    // Blocks begin at page boundaries, so other addresses are ruled out without a lookup. Any page
    // boundary within a chunk gives true, whether or not a block begins there.
    return reinterpret_cast<uintptr_t>(block) % page == 0 && chunkOf(block);
}

void release() noexcept {
    heap.release();
}

} // namespace yol::LargePages
