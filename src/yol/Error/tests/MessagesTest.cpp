/*
 * Tests how messages are filled, how ErrorReporter passes them on and how an error names the
 * function it came from. The helpers are shaped for this: a sink that breaks at its first message,
 * and functions whose full names hold templates, lambdas and an unnamed namespace.
 */
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"

#include <gtest/gtest.h>

using yol::SystemMsg;
using yol::UserMsg;

TEST(Messages, ArgumentsAreNotFilledAgain) {
    // Filling the text again and again would also replace the %2 that came in with the first
    // argument and give "%1 of a%1b, a%1b".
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
        // Recorded before the throw, so the test sees the first message as well as those after it.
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
    reporter.reportError(data::error(UserMsg("No %1.").arg("data"), errorType::warning));
    reporter.reportError(Interrupt());
    reporter.reportError({data::error("Lost."), errorType::severe});
    // The reporter outlives this test, so it must let go of the local sink.
    reporter.setSink(nullptr);
    EXPECT_EQ(sink.lines,
              (std::vector<std::string>{"WARNING No data.", "INFORMATION Operation interrupted.", "SEVERE Lost."}));
    // Of the three only the severe one counts. The reporter is shared by the whole process, hence
    // the comparison with the count before.
    EXPECT_EQ(reporter.getErrorCount(), before + 1);
}

namespace {

template <class T>
struct Reader {
    explicit Reader(bool fails = false) {
        if (fails)
            throw yol::data::error("");
    }
    std::vector<T> read(const std::function<void(int)>& step) {
        step(1);
        return {};
    }
    std::vector<std::string> readAll() {
        // Throws inside a lambda that a library function calls; the place must still be readAll.
        std::for_each_n("a", 1, [](char) { throw yol::Interrupt(); });
        return {};
    }
};

// The default argument is evaluated at the call, so the place is that of the caller, refuseFile,
// and not of this function.
[[noreturn]] void refuse(const yol::CodePlace& place = yol::CodePlace::current()) {
    throw yol::file::error("", place);
}

void refuseFile(int) {
    refuse();
}

} // namespace

TEST(ErrorMsg, NamesTheFunctionThatFailed) {
    const std::pair<std::string, std::function<void()>> cases[] = {
        {"Reader::Reader", [] { Reader<int>(true); }},
        {"Reader::readAll", [] { Reader<std::vector<float>>().readAll(); }},
        {"MessagesTest::refuseFile", [] { Reader<int>().read(refuseFile); }},
    };
    for (const auto& [place, fail] : cases)
        try {
            fail();
            ADD_FAILURE() << place;
        } catch (const yol::Error& error) {
            EXPECT_EQ(yol::ErrorMsg(error, yol::errorType::warning).getPlaceName(), place);
        } catch (const yol::Interrupt& interrupt) {
            EXPECT_EQ(yol::ErrorMsg(interrupt).getPlaceName(), place);
        }
}
