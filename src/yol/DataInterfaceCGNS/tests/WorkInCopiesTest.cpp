/*
 * Checks that a crash in one copy costs only that copy's answer, and that answers of a mebibyte
 * come back whole and in order.
 */
#include "yol/DataInterfaceCGNS/workInCopies.h"

#include <gtest/gtest.h>

#include <csignal>

TEST(WorkInCopies, GivesAllAnswersButThoseOfCrashes) {
    const auto answers = yol::workInCopies(3, [](size_t number) {
        if (number == 1)
            std::raise(SIGSEGV);
        return std::string(1 << 20, char('a' + number));
    });
    ASSERT_EQ(answers.size(), 3u);
    EXPECT_EQ(answers[0], std::string(1 << 20, 'a'));
    EXPECT_FALSE(answers[1]);
    EXPECT_EQ(answers[2], std::string(1 << 20, 'c'));
}
