/*
 * Checks that messages are formatted, ended with a newline and handed to the callback while the
 * code is returned. Unknown conversions such as %x stay as they are, and the system variant
 * appends the text for errno.
 */
#include "io/ErrorReporting.h"

#include <gtest/gtest.h>

using namespace solverfile;

namespace {

TEST(ErrorReportingTest, messages) {
    std::string heard;
    const ErrorCallback callback = [&](std::string_view message) { heard = message; };
    EXPECT_EQ(report(callback, IO_READ_ERR, "%s: %d of %I64d, 100%% %c %x", "read", 3, int64_t{1} << 40, 'u'), 10);
    EXPECT_EQ(heard, "read: 3 of 1099511627776, 100% u %x\n");
    errno = ENOENT;
    trovsystemErr(callback, IO_OPEN_ERR, "can't open %s", "a.res");
    EXPECT_EQ(heard, "can't open a.res: No such file or directory\n");
    EXPECT_STREQ(ioCodeText(21), "File is locked.  Remove the lock (lck) file if this shouldn't be the case.");
    EXPECT_STREQ(ioCodeText(99), "An unknown error has occurred.");
}

} // namespace
