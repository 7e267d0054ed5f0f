#include "Corvane/src/variables/CoupledSettling.h"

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

// One solid knows at once what its slope is off by, the other comes nearer by and by.
TEST(CoupledSettling, AsksNoMoreOfSolidsThatHaveSettled) {
    SideCells sides({}, {}, {}, std::make_shared<PeriodicNodes>());
    sides.domains.resize(2);
    sides.cells = {{0, 0}, {1, 0}, {0, 0}}; // the last one ends them
    sides.balanced = 2;
    const std::vector<Triplet> right = {{3, 0, 0}, {2, 0, 0}};
    std::array<int, 2> asked{};
    const auto findChanges = [&](const std::vector<Triplet>& slopes, const std::vector<char>& areAtRest,
                                 std::vector<Triplet>& changes) {
        changes.assign(2, Triplet::undefined());
        for (size_t i = 0; i < 2; ++i)
            if (!areAtRest[i]) {
                const float off = right[i][0] - slopes[i][0];
                changes[i] = {i == 0 ? off : off * off * off, 0, 0};
                ++asked[i];
            }
    };
    std::vector<Triplet> slopes(2), changes;
    findChanges(slopes, {0, 0}, changes);
    CoupledSettling(sides, {1, 1})
        .settle(
            slopes, changes, [&](const auto& areAtRest, auto& next) { findChanges(slopes, areAtRest, next); }, 1e-6);
    EXPECT_FLOAT_EQ(slopes[0][0], right[0][0]);
    EXPECT_NEAR(slopes[1][0], right[1][0], 0.02);
    EXPECT_LT(2 * asked[0], asked[1]);
}
