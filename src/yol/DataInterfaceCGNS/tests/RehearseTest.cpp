/*
 * Checks that rehearse returns false for work that crashes and true for work that throws.
 */
#include "yol/DataInterfaceCGNS/rehearse.h"

#include <gtest/gtest.h>

#include <csignal>

TEST(Rehearsal, TellsCrashesFromRefusals) {
    EXPECT_FALSE(yol::rehearse([] { std::raise(SIGSEGV); }));
    EXPECT_TRUE(yol::rehearse([] { throw std::runtime_error("no such file"); }));
}
