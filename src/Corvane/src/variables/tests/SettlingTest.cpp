#include "Corvane/src/gradients/CoupledSettling.h"

#include <gtest/gtest.h>

using namespace yol;

// Each cell asks for what its own slope is off by, and for much more of what the next one is: as in flat cells of a hot
// solid, where plain steps run away.
TEST(Settling, FindsSlopesThatPlainStepsRunAwayFrom) {
    constexpr float leverage = 8;
    const std::vector<Triplet> right = {{2e6f, -1e5f, 3e4f}, {-1e6f, 4e6f, 0}, {5e5f, 1e6f, -2e6f}, {3e6f, 0, 1e6f}};
    const std::vector<float> scales = {1, 1, 0.1f, 0.1f};
    std::vector<Triplet> slopes(right.size());
    Settling settling({0, 1, 2, 3}, scales, 1e-5);
    for (int step = 0; step < 60 && !settling.isSettled(); ++step) {
        std::vector<Triplet> changes(right.size());
        for (size_t i = 0; i < right.size(); ++i)
            changes[i] = right[i] - slopes[i];
        for (size_t i = 0; i + 1 < right.size(); ++i)
            changes[i] += (right[i + 1] - slopes[i + 1]) * double(leverage);
        settling.goOn(slopes, changes);
    }
    settling.takeBest(slopes);
    for (size_t i = 0; i < right.size(); ++i)
        EXPECT_LT((slopes[i] - right[i]).length(), 0.01 * right[i].length()) << i;
}

// One solid tells at once what its slope is off by, in the other each cell tells another part of it.
TEST(CoupledSettling, AsksNoMoreOfSolidsThatHaveSettled) {
    const std::vector<float> parts = {1, 0.2f, 0.9f, 0.4f, 0.6f}; // by cell
    SideCells sides({}, {}, {}, std::make_shared<PeriodicNodes>());
    sides.domains.resize(2);
    sides.cells = {{0, 0}, {1, 0}, {1, 1}, {1, 2}, {1, 3}, {0, 0}}; // the last one ends them
    sides.balanced = parts.size();
    std::vector<Triplet> slopes(parts.size()), changes;
    std::array<int, 2> asked{};
    const auto findChanges = [&](const std::vector<char>& areAtRest, std::vector<Triplet>& found) {
        found.assign(parts.size(), Triplet::undefined());
        for (size_t i = 0; i < parts.size(); ++i)
            if (!areAtRest[sides.cells[i].mesh])
                found[i] = {parts[i] * (3 - slopes[i][0]), 0, 0};
        for (size_t m = 0; m < 2; ++m)
            asked[m] += !areAtRest[m];
    };
    findChanges({0, 0}, changes);
    const CoupledSettling settling(sides, std::vector<float>(parts.size(), 1));
    settling.settle(slopes, changes, findChanges, 1e-5, {0, 0});
    for (const Triplet& slope : slopes)
        EXPECT_NEAR(slope[0], 3, 1e-3);
    EXPECT_LT(asked[0], asked[1]);

    slopes.assign(parts.size(), {}); // one that is at rest from the start stays as it is
    asked = {};
    findChanges({1, 0}, changes);
    settling.settle(slopes, changes, findChanges, 1e-5, {1, 0});
    EXPECT_EQ(asked[0], 0);
    EXPECT_EQ(slopes[0][0], 0);
    EXPECT_NEAR(slopes[1][0], 3, 1e-3);
}
