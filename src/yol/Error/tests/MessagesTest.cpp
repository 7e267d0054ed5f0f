#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"

#include <gtest/gtest.h>

using yol::SystemMsg;
using yol::UserMsg;

TEST(Messages, ArgumentsAreNotFilledAgain) {
    EXPECT_EQ(UserMsg("%2 of %1, %1").arg("a%2b").arg("%1").str(), "%1 of a%2b, a%2b");
    EXPECT_EQ(SystemMsg("%1 %2 %3").arg(-3).arg(1.5f).arg(size_t{7}).str(), "-3 1.5 7");
}

TEST(Messages, TellWhenATokenIsMissing) {
    testing::internal::CaptureStderr();
    EXPECT_EQ(SystemMsg("Object '%1'.").arg("a").arg("b").str(), "Object 'a'.");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Warning: token %2 was not used in the message: \"b\"");
}

namespace {

struct Sink : yol::ErrorSinkIF {
    std::vector<std::string> lines;
    void reportError(const yol::ErrorMsg& message) override {
        lines.push_back(message.getKeyword() + " " + message.getMessage());
        if (lines.size() == 1)
            throw std::runtime_error("a broken sink");
    }
};

} // namespace

TEST(ErrorReporter, ShowsEachErrorByItsKindAndNeverThrows) {
    using namespace yol;
    Sink sink;
    ErrorReporter& reporter = ErrorReporter::instance();
    const unsigned before = reporter.getErrorCount();
    reporter.setSink(&sink);
    reporter.reportError(data::error("Class", "method", UserMsg("No %1.").arg("data"), errorType::warning));
    reporter.reportError(Interrupt("Class", "method"));
    reporter.reportError({data::error("Class", "method", "Lost."), errorType::severe});
    reporter.setSink(nullptr);
    EXPECT_EQ(sink.lines,
              (std::vector<std::string>{"WARNING No data.", "INFORMATION Operation interrupted.", "SEVERE Lost."}));
    EXPECT_EQ(reporter.getErrorCount(), before + 1);
}
