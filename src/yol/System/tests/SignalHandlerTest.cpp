/*
 * Checks that handlers run for a signal the process survives and for one that kills it.
 */
#include "yol/System/SignalHandler.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <thread>

namespace {

std::atomic<int> received{0};

void save(int signal) {
    std::fputs(("saved after " + yol::SignalHandler::g_signalName.at(signal) + "\n").c_str(), stderr);
}

} // namespace

TEST(SignalHandler, RunsOrdinaryCodeOutsideTheSignal) {
    yol::SignalHandler::addSignalHandler({SIGUSR1}, [](int signal) { received = signal; });
    raise(SIGUSR1);
    // The handler may run after raise has returned, hence the wait of up to five seconds and the
    // atomic.
    for (int i = 0; received == 0 && i < 500; ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(received, SIGUSR1);
}

TEST(SignalHandlerDeathTest, SavesBeforeTheProcessDies) {
    // This style starts the test program afresh for the child instead of only forking it.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(
        {
            yol::SignalHandler::addDefaultSignalHandler();
            yol::SignalHandler::addSignalHandler({SIGABRT}, save);
            std::abort();
        },
        testing::KilledBySignal(SIGABRT), "saved after SIGABRT");
}
