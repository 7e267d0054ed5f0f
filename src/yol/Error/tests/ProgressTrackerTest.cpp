/*
 * Tests the percentages and texts that trackers report, and when they throw yol::Interrupt. A fake
 * user records each report and answers whether to stop. It is created before the trackers and so
 * outlives them, which lets it receive what they report at their end; two tests close the
 * trackers' scope early to check that last report.
 */
#include "yol/Error/ProgressTracker.h"

#include "yol/Error/ProgressReporting.h"
#include "yol/Exception/Exceptions.h"

#include <gtest/gtest.h>

#include <thread>

using yol::ProgressTracker;

namespace {

struct User : yol::ProgressReporting, yol::ProgressAbortMode {
    std::vector<int> percents;
    std::vector<std::string> texts;
    bool abort = false;

    User() { ProgressTracker::setUser(this, this); }
    ~User() override { ProgressTracker::setUser(nullptr, nullptr); }
    void reportProgress(int percent, const std::string& text) override {
        percents.push_back(percent);
        texts.push_back(text);
    }
    bool isAbortRequested() override { return abort; }
};

} // namespace

TEST(ProgressTracker, NestedWorkFillsItsStepAndNeverGoesBack) {
    User user;
    {
        ProgressTracker frames("Animation", true);
        frames.add("Frame 1", 1, 0);
        // With weights 1 and 3 the first frame fills 0 to 25 percent, the second 25 to 100. The
        // single step inside fills its whole frame whatever its weight, so one of two increments
        // in frame 1 gives 12.5, shown as 12.
        frames.add("Frame 2", 3, 0);
        for (const char* frame : {"Frame 1", "Frame 2"}) {
            frames.start(frame);
            ProgressTracker plane("Plane", false);
            plane.add("Cut", 0.05f, 2);
            plane.start("Cut");
            for (int i = 0; i < 5; ++i) { // more than announced
                // Gives the tracker time to report between increments.
                std::this_thread::sleep_for(std::chrono::milliseconds(110));
                plane++;
            }
        }
    }
    EXPECT_TRUE(std::is_sorted(user.percents.begin(), user.percents.end()));
    EXPECT_NE(std::find(user.percents.begin(), user.percents.end(), 12), user.percents.end()) << "half of frame 1";
    EXPECT_EQ(user.percents.back(), 100);
    EXPECT_EQ(std::count(user.texts.begin(), user.texts.end(), "Plane"), 0) << "the frame's name stays";
}

TEST(ProgressTracker, WorkWithoutStepsHasNoPercentage) {
    User user;
    {
        // The outer tracker has no steps, so the percentage is unknown although the inner one
        // knows its 2 increments. Only the end gives 100.
        ProgressTracker endless("Animation", false);
        ProgressTracker plane("Plane", false);
        plane.start("Cut", 2);
        std::this_thread::sleep_for(std::chrono::milliseconds(110));
        plane++;
    }
    ASSERT_GE(user.percents.size(), 2u);
    EXPECT_EQ(user.percents.front(), yol::ProgressReporting::unknown);
    EXPECT_EQ(user.percents.back(), 100);
}

TEST(ProgressTracker, AnInterruptionLeavesLoopsThatGoOnAfterErrors) {
    User user;
    ProgressTracker tracker("Work", false);
    tracker.add("All", 1, 1000);
    tracker.start("All");
    const auto loop = [&] {
        for (int i = 0; i < 1000; ++i)
            try {
                tracker.increment();
            } catch (const yol::Error&) {
            } catch (const std::exception&) {
            }
    };
    user.abort = true;
    {
        // The request to stop is already there and stays; only the life of this object holds it
        // back, so the same loop throws after the block.
        const yol::UninterruptedWork backToBefore;
        EXPECT_NO_THROW(loop());
    }
    EXPECT_THROW(loop(), yol::Interrupt);
}

TEST(ProgressTracker, ASlowItemBehindQuickOnesCanBeStopped) {
    User user;
    ProgressTracker tracker("Report", false);
    tracker.start("Items", 40);
    for (int i = 0; i < 20; ++i)
        tracker.increment();
    user.abort = true;
    // The very next increment must notice the request. If the 20 quick ones had moved nextLook_
    // further ahead, the stop would have to wait for later items.
    EXPECT_THROW(tracker.increment(), yol::Interrupt);
}
