/*
 * Checks timers whose callbacks run on a pool of two threads, the choice of items by a reduction
 * and the formatting of times. In the timer tests a Service runs the context, a Callback counts
 * its calls and notes overlaps, and waitUntil polls these atomics from the test's thread. The
 * other tests use one thread and exact expected values.
 */
#include "yol/Utilities/cTime.h"
#include "yol/Utilities/ReductionUtility.h"
#include "yol/Utilities/YOLCallbackTimer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <boost/asio/executor_work_guard.hpp>
#include <boost/asio/io_context.hpp>
#include <thread>

using namespace yol;

namespace {

// A service that two threads run, as the solution monitor has it.
struct Service {
    // The order of the members matters: the context must exist before the guard and the threads
    // use it. The guard keeps run() from returning while no timer is pending.
    boost::asio::io_context context;
    boost::asio::executor_work_guard<boost::asio::io_context::executor_type> work{context.get_executor()};
    std::thread first{[&] { context.run(); }};
    std::thread second{[&] { context.run(); }};
    ~Service() {
        // Without the guard, run() returns once the pending work is done; joining before it is
        // released would wait forever.
        work.reset();
        first.join();
        second.join();
    }
};

struct Callback : YOLTimerCallbackIF {
    std::function<bool()> action;
    std::atomic<int> calls{0};
    std::atomic<bool> overlapped{false};
    std::atomic<bool> running{false};

    explicit Callback(std::function<bool()> what) : action(std::move(what)) {}
    bool onTimer() override {
        // exchange() returns true if another thread is still within a call. Once set, the overlap
        // stays noted.
        overlapped = overlapped || running.exchange(true);
        ++calls;
        const bool result = action();
        running = false;
        return result;
    }
};

// Gives up after about 5 seconds, so a condition that never comes true fails the test instead of
// hanging it.
void waitUntil(const std::function<bool()>& condition) {
    for (int i = 0; i < 1000 && !condition(); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_TRUE(condition());
}

} // namespace

TEST(YOLCallbackTimer, IsStoppedFromItsOwnAndFromAnotherCallback) {
    Service service;
    YOLCallbackTimer update(service.context);
    YOLCallbackTimer watcher(service.context);
    // A call takes 3 ms, so restarts about 1 ms apart can hit it while it runs.
    const auto updateStep = std::make_shared<Callback>([] {
        std::this_thread::sleep_for(std::chrono::milliseconds(3));
        return true;
    });
    const auto watchStep = std::make_shared<Callback>([&] {
        if (updateStep->calls < 5)
            return true;
        // Stops the other timer and then the one whose callback this is. Both callbacks go on
        // returning true, so the stop must outweigh their wish to continue.
        update.stop();
        watcher.stop();
        return true;
    });
    update.interval = watcher.interval = 1;
    update.setCallback(updateStep);
    watcher.setCallback(watchStep);
    update.start();
    watcher.start();
    for (int i = 0; i < 20; ++i) { // a restart during a call must not lead to a second one beside it
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
        // Restarts end well before the fifth call, after which the watcher stops the timer; a
        // later start would undo that.
        if (updateStep->calls < 3)
            update.start();
    }
    waitUntil([&] { return updateStep->calls >= 5 && !watchStep->running && !updateStep->running; });
    // Lets a call that was already due finish; after that the count must stand still.
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    const int calls = updateStep->calls;
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    EXPECT_EQ(updateStep->calls, calls);
    EXPECT_FALSE(updateStep->overlapped);
}

TEST(YOLCallbackTimer, EndsByItsCallbackAndStartsAgain) {
    Service service;
    YOLCallbackTimer timer(service.context);
    const auto step = std::make_shared<Callback>([]() -> bool { throw std::runtime_error("expected by the test"); });
    timer.interval = 1;
    timer.setCallback(step);
    // The second round shows that an exception in the callback leaves the timer and the threads
    // usable.
    for (int run = 1; run <= 2; ++run) {
        timer.start();
        waitUntil([&] { return step->calls == run; });
    }
}

TEST(ReductionUtility, ChoosesTheSameItemsInEachPass) {
    const auto chosen = [](ReductionUtility reduction, int count) {
        std::vector<int> items;
        reduction.initialize(count);
        for (int i = 0; i < count; ++i)
            if (reduction.useThisItem())
                items.push_back(i);
        return items;
    };
    EXPECT_EQ(chosen({false, 2, 0}, 7), (std::vector<int>{0, 2, 4, 6}));
    EXPECT_EQ(chosen({false, 0.5f, 0}, 3), (std::vector<int>{0, 1, 2}));
    // The multiples of 2.5 are rounded up: 0, 2.5, 5, 7.5 and 10 choose 0, 3, 5, 8 and 10. A
    // factor below 1, as above, chooses each item.
    EXPECT_EQ(chosen({false, 2.5f, 0}, 11), (std::vector<int>{0, 3, 5, 8, 10}));
    for (const int maximum : {0, 1, 7, 99, 100, 101})
        EXPECT_EQ(chosen({true, 1, maximum}, 100).size(), size_t(std::min(maximum, 100)));
    EXPECT_EQ(chosen({}, 5).size(), 5u);

    // Products of such counts exceed 32 bits. The chosen items must be spread evenly: of the first
    // 2100, 2100 * 2000000000 / 2100000000 = 2000 are used.
    ReductionUtility reduction(true, 1, 2000000000);
    reduction.initialize(2100000000);
    int used = 0;
    for (int i = 0; i < 2100; ++i)
        used += reduction.useThisItem();
    EXPECT_EQ(used, 2000);
}

TEST(cTime, WritesAnyFormat) {
    // The expected text depends on the time zone; 86400 seconds are one day after the start of
    // 1970.
    setenv("TZ", "UTC", 1);
    cTime time(std::time_t{86400});
    time.forceASCII(true);
    EXPECT_EQ(time.output(), "Fri Jan 02 00:00:00 1970");
    time.format("");
    EXPECT_EQ(time.output(), "");
    // The result has 204 characters and must not be cut.
    time.format(std::string(200, 'x') + "%Y");
    EXPECT_EQ(time.output(), std::string(200, 'x') + "1970");
}
