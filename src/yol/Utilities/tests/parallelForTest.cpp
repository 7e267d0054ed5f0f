/*
 * Checks that parallelFor visits each item once, passes on an exception of a block and leaves
 * loops nested in other blocks whole when one fails.
 */
#include "yol/Utilities/parallelFor.h"

#include <gtest/gtest.h>

#include <atomic>
#include <numeric>
#include <stdexcept>

using yol::parallelFor;

TEST(ParallelFor, CoversEachItemOnceWhateverTheGrain) {
    for (const size_t n : {0u, 1u, 7u, 1000u})
        for (const size_t grain : {1u, 3u, 1000u, 5000u}) {
            // Needs no atomics, as an item belongs to one block: 7 items by 3 give 0-3, 3-6 and
            // 6-7.
            std::vector<int> seen(n, 0);
            parallelFor(n, grain, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    ++seen[i];
            });
            EXPECT_EQ(std::accumulate(seen.begin(), seen.end(), size_t{0}), n) << n << " by " << grain;
            EXPECT_TRUE(std::all_of(seen.begin(), seen.end(), [](int count) { return count == 1; }));
        }
}

TEST(ParallelFor, PassesOnTheExceptionOfABlock) {
    EXPECT_THROW(parallelFor(100, 1,
                             [](size_t begin, size_t) {
                                 // With a grain of 1, begin is also the number of the block.
                                 if (begin == 50)
                                     throw std::runtime_error("block");
                             }),
                 std::runtime_error);
}

// What a block makes by loops of its own is whole, or the block doesn't get that far.
TEST(ParallelFor, LoopsWithinOtherBlocksGoOnWhenOneFails) {
    std::atomic<int> incomplete = 0;
    // Whether other blocks are within their inner loops when block 7 fails is a matter of timing,
    // hence the many rounds.
    for (int round = 0; round < 200; ++round)
        EXPECT_THROW(parallelFor(16, 1,
                                 [&](size_t block, size_t) {
                                     if (block == 7)
                                         throw std::runtime_error("block");
                                     std::atomic<size_t> done = 0;
                                     parallelFor(500, 1, [&](size_t, size_t) { ++done; });
                                     // Reached if the inner loop returns normally; it must then
                                     // have counted to 500.
                                     incomplete += done != 500;
                                 }),
                     std::runtime_error);
    EXPECT_EQ(incomplete, 0);
}
