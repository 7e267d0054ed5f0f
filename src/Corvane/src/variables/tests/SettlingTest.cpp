#include "Corvane/src/variables/Settling.h"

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
