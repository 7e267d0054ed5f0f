/*
 * Follows the lock file next to a data file through opening, upgrading and closing. It holds the
 * number of readers, or -1 for a writer, and disappears with the last user. Refused attempts must
 * report IO_LOCKED and leave it unchanged. The fixture keeps the code and message of the latest
 * open for these checks.
 */
#include "io/IifHandle.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace solverfile;

namespace {

class LockTest : public testing::Test {
  protected:
    // Creates the file first, so that the tests can open it for reading.
    LockTest() {
        auto file = open("w");
        ii_close_file(file);
    }

    std::unique_ptr<IifHandle> open(const char* access) {
        std::unique_ptr<IifHandle> file;
        message_.clear();
        code_ = ii_open_file(file, name_, access, [this](std::string_view message) { message_ += message; });
        return file;
    }

    // What the lock file says; 0 when there is none.
    int lock() const {
        int level = 0;
        std::ifstream(name_ + ".lck") >> level;
        return level;
    }

    const TestFolder folder_;
    const std::string name_ = folder_.file("case.res");
    std::string message_;
    int code_ = 0;
};

TEST_F(LockTest, manyReadOrOneWrites) {
    auto first = open("r");
    EXPECT_EQ(lock(), 1);
    auto second = open("d");
    EXPECT_EQ(lock(), 2);
    EXPECT_FALSE(open("w"));
    EXPECT_EQ(code_, IO_LOCKED);
    EXPECT_NE(message_.find("locked for reading at level 2"), std::string::npos) << message_;
    EXPECT_NE(message_.find(name_ + ".lck is bad"), std::string::npos) << message_;
    ii_close_file(first);
    EXPECT_EQ(lock(), 1);
    ii_close_file(second);
    EXPECT_FALSE(std::filesystem::exists(name_ + ".lck"));

    auto writer = open("w");
    EXPECT_EQ(lock(), -1);
    for (const char* const access : {"r", "d", "w"}) {
        EXPECT_FALSE(open(access));
        EXPECT_EQ(code_, IO_LOCKED);
        EXPECT_NE(message_.find(name_ + ".lck is bad"), std::string::npos) << message_;
    }
    // Three refused attempts later the writer still holds its lock.
    EXPECT_EQ(lock(), -1);
    ii_close_file(writer);
    EXPECT_FALSE(std::filesystem::exists(name_ + ".lck"));
}

TEST_F(LockTest, onlyReaderBecomesWriter) {
    auto file = open("d");
    auto later = open("r");
    // Access "d" counts as a reader until this call asks for the write lock, which is granted only
    // while the count is 1.
    EXPECT_EQ(setfilebusyflag(*file), IO_LOCKED); // the other came after this one
    EXPECT_EQ(lock(), 2);
    ii_close_file(later);
    EXPECT_EQ(setfilebusyflag(*file), IO_OK);
    EXPECT_EQ(lock(), -1);
    EXPECT_FALSE(open("r"));
    ii_close_file(file);
    EXPECT_FALSE(std::filesystem::exists(name_ + ".lck"));
}

// A reader whose lock file somebody removed must not take away the lock of the writer that came then.
TEST_F(LockTest, lockOfAnotherProgramStays) {
    auto reader = open("r");
    std::filesystem::remove(name_ + ".lck");
    auto writer = open("w");
    ii_close_file(reader);
    // The reader's close finds -1 instead of its own count and has to leave it alone.
    EXPECT_EQ(lock(), -1);
}

TEST_F(LockTest, guardOfADeadProgramIsTakenOver) {
    const std::string guard = name_ + ".lck.lck";
    std::ofstream(guard).flush();
    // The guard is made two minutes old, so that it counts as abandoned; open must replace it and
    // remove it afterwards.
    std::filesystem::last_write_time(guard, std::filesystem::file_time_type::clock::now() - std::chrono::minutes(2));
    auto file = open("w");
    EXPECT_TRUE(file);
    EXPECT_FALSE(std::filesystem::exists(guard));
}

} // namespace
