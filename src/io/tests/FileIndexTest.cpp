/*
 * Exercises the data file as writer and as reader, with most weight on what survives when things
 * go wrong. A file starts with a fixed block, data sets follow, and closing puts an index at the
 * end. The tests cut, overwrite or abandon such files and then reopen them, expecting finished
 * data sets to be found again and damaged input to be refused with a code and a message. The
 * fixture keeps one file name per test, and its open() records the code and messages of the latest
 * attempt.
 */
#include "io/FileIndex.h"

#include "io/DataSet.h"
#include "io/LocatedRead.h"
#include "io/reader/File.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <random>

using namespace solverfile;

namespace {

using Names = std::vector<std::string>;

// Writes a data set with a single integer. The data point at the parameter, which lives until the
// function returns. A failed assertion leaves only this helper, and the calling test goes on.
void writeOne(IifHandle& file, const char* what, const char* where, int32_t when, int32_t value, Format format = 'u') {
    IO_header header(what, where, when);
    copyText("INTR", header.istrct, typeTextLength);
    *header.nstrct = 1;
    IO_data data;
    data.intrarray = &value;
    *data.numintr = 1;
    ASSERT_EQ(write_dataset(format, header, data, file), IO_OK);
}

// Reads into a local variable by passing its address and room for one value. Failure comes back as
// -1, so the tests write positive numbers to keep the two apart.
int32_t readOne(IifHandle& file, const char* what, const char* where = "EVERY", int32_t when = 0) {
    int32_t value = -1;
    int32_t* array = &value;
    int32_t count = 1;
    return ii_read_single_intr(file, what, where, when, &array, count) ? -1 : value;
}

// Keeps the order in which the search returns the sets, because the tests compare that order too.
Names find(IifHandle& file, const char* what, const char* where, int32_t when) {
    IiLocationList found;
    ii_locate_dataset(file, found, what, where, when);
    Names names;
    for (const IiLocation& set : found)
        names.push_back(set.what + ":" + set.where + ":" + std::to_string(set.when));
    return names;
}

class FileIndexTest : public testing::Test {
  protected:
    // Returns null when opening fails; code_ and messages_ then tell why. Access "w" keeps the
    // data sets of an existing file. The callback holds on to the fixture, so messages from a
    // later read or close arrive in messages_ as well.
    std::unique_ptr<IifHandle> open(const char* access = "w") {
        std::unique_ptr<IifHandle> file;
        messages_.clear();
        code_ = ii_open_file(file, name_, access, [this](std::string_view message) { messages_ += message; });
        return file;
    }

    // The folder has to be declared before the name, since members are initialized in this order
    // and the name is made from the folder.
    const TestFolder folder_;
    const std::string name_ = folder_.file("case.res");
    std::string messages_;
    int code_ = 0;
};

TEST_F(FileIndexTest, searches) {
    auto file = open();
    for (const auto& [what, where, when] : {std::tuple{"P", "ZN1", 0},
                                            {"P", "ZN1", 7},
                                            {"P", "ZN1", 10},
                                            {"P", "ZN2", 7},
                                            {"Q", "ZN1", 7},
                                            {"Q[1]", "EVERY", 0}})
        writeOne(*file, what, where, when, 1);
    // Patterns know *, ?, sets such as [1-3] and [^P], and a backslash that makes the next
    // character literal. They must match the whole name, case included, so "p" and "ZN" find
    // nothing. With everyTimeLevel the latest step comes first: 10, 7, 0.
    const struct {
        const char* what;
        const char* where;
        int32_t when;
        Names found;
    } cases[] = {
        {"P", "ZN1", 7, {"P:ZN1:7"}},
        {"P", "ZN1", everyTimeLevel, {"P:ZN1:10", "P:ZN1:7", "P:ZN1:0"}},
        {"P", "*", 7, {"P:ZN1:7", "P:ZN2:7"}},
        {"?", "ZN1", 7, {"P:ZN1:7", "Q:ZN1:7"}},
        {"[^P]", "ZN[1-3]", 7, {"Q:ZN1:7"}},
        {"Q\\[*", "*", 0, {"Q[1]:EVERY:0"}},
        {"*1*", "EVERY", 0, {"Q[1]:EVERY:0"}},
        {"p", "ZN1", 7, {}},
        {"P", "ZN", 7, {}},
    };
    for (const auto& expected : cases)
        EXPECT_EQ(find(*file, expected.what, expected.where, expected.when), expected.found)
            << expected.what << " " << expected.where;
}

TEST_F(FileIndexTest, lastWrittenDataSetCounts) {
    auto file = open();
    writeOne(*file, "A", "EVERY", 0, 1);
    writeOne(*file, "B", "EVERY", 0, 2);
    writeOne(*file, "A", "EVERY", 0, 3);
    EXPECT_EQ(ii_close_file(file), IO_OK);

    file = open();
    EXPECT_EQ(readOne(*file, "A"), 3);
    // The first data set starts at byte 36, right behind the opening block, and its first three
    // bytes are this mark and the format letter.
    EXPECT_EQ(contentsOf(name_).substr(36, 3), "Du\n"); // the first one is marked as deleted
    writeOne(*file, "C", "EVERY", 0, 4, {'u', '5'});
    EXPECT_EQ(delete_ds(IO_header("[BC]", "*", everyTimeLevel), *file), IO_OK);
    EXPECT_EQ(ii_close_file(file), IO_OK);

    for (const bool rebuilt : {false, true}) { // the deleted ones stay away when the index is made anew
        // Without its last byte the index can't be used, so the second round has to find the data
        // sets by going through the file itself.
        if (rebuilt)
            std::filesystem::resize_file(name_, std::filesystem::file_size(name_) - 1);
        file = open("r");
        ASSERT_TRUE(file) << messages_;
        EXPECT_EQ(find(*file, "*", "*", everyTimeLevel), Names{"A:EVERY:0"});
        EXPECT_EQ(readOne(*file, "A"), 3);
        ii_close_file(file);
    }
}

// A program may die at any moment. Whatever part of its last data set is in the file by then, all earlier ones are
// readable, and the next writer goes on behind them.
TEST_F(FileIndexTest, everythingWrittenBeforeACrashIsReadable) {
    for (const Format format : {Format('F'), Format('u'), Format('l', '5')}) {
        std::filesystem::remove(name_);
        auto file = open();
        writeOne(*file, "A", "EVERY", 0, 1, format);
        ii_close_file(file);
        file = open(); // the index that was there goes with the next data set
        writeOne(*file, "B", "EVERY", 0, 2, format);
        // C will start here. The contents are taken before the file is closed, so they end with C
        // and have no index behind it, just as a dying program would leave them.
        const auto end = static_cast<size_t>(file->endOfData);
        writeOne(*file, "C", "EVERY", 0, 3, format);
        std::string contents = contentsOf(name_);
        ii_close_file(file);

        // The length stands three bytes behind the start of a data set and takes 21 characters in
        // text form, otherwise 8 or 4 bytes. It is set back to zero here; as text that is 19
        // blanks, a 0 and a newline. Even with all its other bytes present, C then counts as
        // unfinished.
        const size_t lengthField = format.isText() ? 21 : format.hasWideLengths() ? 8 : 4;
        std::string unfinished = contents; // the length is written last
        unfinished.replace(end + 3, lengthField, lengthField, format.isText() ? ' ' : '\0');
        if (format.isText())
            unfinished.replace(end + 3 + 19, 2, "0\n");
        // Each length is tried within 60 bytes of either end of C, where the layout changes, and
        // each 17th in between to save time. As 17 is less than 60, the loop can't jump over the
        // full length.
        const auto isNearBorder = [&](size_t size) { return size < end + 60 || size + 60 > contents.size(); };
        for (size_t size = end; size <= contents.size(); size += isNearBorder(size) ? 1 : 17) {
            std::ofstream(name_, std::ios::binary) << unfinished.substr(0, size);
            file = open();
            ASSERT_TRUE(file) << size - end << " bytes behind the end, format " << format.letter << ": " << messages_;
            ASSERT_EQ(find(*file, "*", "*", 0), (Names{"A:EVERY:0", "B:EVERY:0"})) << size - end;
            // A sample of the lengths also checks that a writer can add a data set behind the
            // leftovers and leave a valid index.
            if (size % 7 == 0) {
                writeOne(*file, "D", "EVERY", 0, 4);
                ii_close_file(file);
                file = open("r");
                EXPECT_FALSE(file->indexIsStale); // closed properly this time
                EXPECT_EQ(readOne(*file, "D"), 4);
            }
            EXPECT_EQ(readOne(*file, "B"), 2);
            ii_close_file(file);
        }
    }
}

// A copy may stop anywhere in the index at the end: all data are there, and the next writer closes the file properly.
TEST_F(FileIndexTest, lostPieceOfTheIndexLosesNoData) {
    auto file = open();
    writeOne(*file, "A", "EVERY", 0, 1);
    writeOne(*file, "B", "EVERY", 0, 2);
    const auto end = static_cast<size_t>(file->endOfData);
    ii_close_file(file);
    const std::string whole = contentsOf(name_);
    // Starts with no index at all and ends with one that lacks its last byte. The whole file is
    // left out, as nothing is lost there.
    for (size_t size = end; size < whole.size(); ++size) {
        SCOPED_TRACE(whole.size() - size);
        std::ofstream(name_, std::ios::binary) << whole.substr(0, size);
        EXPECT_EQ(trovfile::File(name_).sets().size(), 2u);
        file = open();
        ASSERT_TRUE(file) << messages_;
        EXPECT_EQ(readOne(*file, "B"), 2);
        writeOne(*file, "C", "EVERY", 0, 3);
        ii_close_file(file);
        file = open("r");
        ASSERT_TRUE(file) << messages_;
        EXPECT_FALSE(file->indexIsStale);
        EXPECT_EQ(find(*file, "*", "*", 0), (Names{"A:EVERY:0", "B:EVERY:0", "C:EVERY:0"}));
        ii_close_file(file);
    }
}

// The same with a real program that is killed while it writes, again and again into one file.
TEST_F(FileIndexTest, killedWriterLosesNothing) {
    constexpr int32_t values = 20000;
    const char* const rounds = std::getenv("LUMORA_KILLS"); // more for a long trial
    // The counter has to be shared memory: after fork the writer would otherwise increase a
    // private copy, and its progress would be lost with it.
    auto* const written = static_cast<std::atomic<int32_t>*>(
        mmap(nullptr, sizeof(std::atomic<int32_t>), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    ASSERT_NE(written, MAP_FAILED);
    std::mt19937 random(1);
    std::uniform_int_distribution<int> moment(0, 20000);
    for (int kill = 0; kill < (rounds ? std::atoi(rounds) : 20); ++kill) {
        const pid_t writer = fork();
        if (writer == 0) {
            std::vector<int32_t> data(values);
            auto file = open();
            // Data set numbers equal the count of those finished, so a new writer goes on where
            // the last one was stopped.
            for (int32_t number = *written; file; ++number) {
                std::fill(data.begin(), data.end(), number);
                IO_header header("N", "EVERY", number);
                copyText("INTR", header.istrct, typeTextLength);
                *header.nstrct = values;
                IO_data set;
                set.intrarray = data.data();
                *set.numintr = values;
                constexpr Format formats[] = {{'u'}, {'l', '1'}, {'F'}};
                if (write_dataset(formats[number % 3], header, set, *file))
                    break;
                *written = number + 1;
                // Closing after every tenth data set lets the kill also strike while the index or
                // the lock file is being written or removed.
                if (number % 10 == 9) {
                    ii_close_file(file);
                    file = open();
                }
            }
            // Leaves without running destructors or the rest of the tests, which belong to the
            // parent; the temporary folder must stay. Getting here means that opening or writing
            // failed, and the check for a signal in the parent then reports it.
            _exit(1);
        }
        // The delay is at most 20 milliseconds. The global kill needs its :: because the loop
        // counter has the same name.
        usleep(moment(random));
        ::kill(writer, SIGKILL);
        int status = 0;
        waitpid(writer, &status, 0);
        ASSERT_TRUE(WIFSIGNALED(status));

        std::error_code none;
        const auto lockSize = std::filesystem::file_size(name_ + ".lck", none);
        const bool isLocked = !none && lockSize > 0; // else it died before it had the lock
        if (isLocked) {
            EXPECT_FALSE(open());
            EXPECT_EQ(code_, IO_LOCKED);
            EXPECT_NE(messages_.find(name_ + ".lck is bad"), std::string::npos) << messages_;
        }
        // The dead writer can't release its lock, and the guard beside it may have been left as
        // well. Either could keep the next open from succeeding.
        std::filesystem::remove(name_ + ".lck"); // as the message says
        std::filesystem::remove(name_ + ".lck.lck");
        auto file = open();
        ASSERT_TRUE(file) << "kill " << kill << ": " << messages_;
        std::vector<int32_t> data(values);
        // Reads the last five finished data sets in full. Each is filled with its own number, so a
        // mixed or shortened one shows up in the count.
        for (int32_t number = std::max(0, *written - 5); number < *written; ++number) {
            int32_t* array = data.data();
            int32_t count = values;
            ASSERT_EQ(ii_read_single_intr(*file, "N", "EVERY", number, &array, count), IO_OK) << messages_;
            ASSERT_EQ(std::count(data.begin(), data.end(), number), values);
        }
        IiLocationList all;
        ii_locate_dataset(*file, all, "N", "EVERY", everyTimeLevel);
        // The writer may die between finishing a data set and counting it. With a count of 7 and
        // data sets 0 to 7 in the file, the counter becomes 8; otherwise the next writer would
        // write number 7 a second time.
        ASSERT_GE(all.size(), static_cast<size_t>(*written));
        *written = static_cast<int32_t>(all.size()); // one may have been complete already
    }
    munmap(written, sizeof(std::atomic<int32_t>));
}

TEST_F(FileIndexTest, filesThatAreNotDataFilesAreRefused) {
    auto file = open();
    writeOne(*file, "A", "EVERY", 0, 1);
    ii_close_file(file);
    const std::string good = contentsOf(name_);
    std::string windows = good;
    // Steps over both characters just put in; a smaller step would find the same newline again and
    // never end.
    for (size_t i = 0; (i = windows.find('\n', i)) != std::string::npos; i += 2)
        windows.replace(i, 1, "\r\n");
    // The last case differs from a crash: the length of the data set is already written but
    // reaches beyond the end of the file, so the file is refused instead of being read up to
    // there.
    const struct {
        std::string contents;
        int code;
        const char* message;
    } cases[] = {
        {windows, IO_BAD_FILE, "Windows-style CR-LF line endings"},
        {"*INFO!!" + good, IO_BAD_FILE, "trailing garbage after start tag"},
        {"something else", IO_BAD_FILE, "not in TROV-5.x format"},
        {"*IN", IO_READ_ERR, "can't read the first seven characters"},
        {good.substr(0, 80), IO_FORMAT_ERR, "bad dataset length"}, // cut in a complete data set
    };
    for (const auto& expected : cases) {
        std::ofstream(name_, std::ios::binary) << expected.contents;
        EXPECT_FALSE(open("r"));
        EXPECT_EQ(code_, expected.code) << expected.message;
        EXPECT_NE(messages_.find(expected.message), std::string::npos) << messages_;
        EXPECT_FALSE(std::filesystem::exists(name_ + ".lck"));
    }
}

// Single numbers of a good file replaced by others: an error with its message, never a crash or a huge allocation.
TEST_F(FileIndexTest, hostileNumbersAreRefused) {
    auto file = open();
    for (const Format format : {Format('F'), Format('l', '5')}) {
        IO_header header("V", format.isText() ? "TEXT" : "BINARY", 0);
        copyText("STRC{REAL:3}", header.istrct, typeTextLength);
        *header.nstrct = 1000;
        std::vector<float> values(3000, 1);
        IO_data data;
        data.realarray = values.data();
        *data.numreal = 3000;
        ASSERT_EQ(write_dataset(format, header, data, *file), IO_OK);
    }
    ii_close_file(file);
    const std::string good = contentsOf(name_);
    const struct {
        const char* where;
        std::string original;
        std::string replacement;
        int code;
    } cases[] = {
        {"TEXT", "NUMBER\x1b\x31\x30\x30\x30      ", "NUMBER\x1b\x32\x30\x30\x30\x30\x30\x30\x30\x30\x30", IO_BAD_FILE},
        {"TEXT", "NUMBER\x1b\x31\x30\x30\x30", "NUMBER\x1b\x31\x30\x31\x30", IO_READ_ERR},
        {"TEXT", "NUMATTRB\x1b\x30  ", "NUMATTRB\x1b\x39\x39\x39", IO_READ_ERR},
        {"TEXT", "REAL:3}   ", "STRI:3000}", IO_PARSE_ERR},
        {"TEXT", "REAL:3}          ", "REAL:2147483647} ", IO_BAD_FILE},
        {"BINARY", "NUMBER\x1b\x31\x30\x30\x30", "NUMBER\x1b\x39\x39\x39\x39", IO_COMPRESSION_ERR},
        {"BINARY", "REAL:3}", "REAL:0}", IO_PARSE_ERR},
        {"BINARY", "BLOCKFACTOR\x1b\x31\x30\x30\x30\x30\x30", "BLOCKFACTOR\x1b\x30\x30\x30\x30\x30\x30", IO_READ_ERR},
        {"BINARY", "BLOCKFACTOR\x1b\x31", "BLOCKFACTOR\x1b-", IO_READ_ERR},
    };
    for (const auto& damage : cases) {
        std::string contents = good;
        // Both data sets are called V, so the search begins at the WHERE entry of the one to be
        // damaged.
        const size_t set = contents.find(std::string("WHERE\x1b") + damage.where);
        const size_t place = contents.find(damage.original, set);
        ASSERT_NE(place, std::string::npos) << damage.original;
        // Equal sizes keep everything behind the damage in place, so that the changed number is
        // the only thing wrong.
        ASSERT_EQ(damage.original.size(), damage.replacement.size());
        std::ofstream(name_, std::ios::binary) << contents.replace(place, damage.original.size(), damage.replacement);
        // Opening still succeeds, because these numbers are not checked until the data set itself
        // is read.
        file = open("r");
        ASSERT_TRUE(file) << messages_;
        IO_data data;
        EXPECT_EQ(ii_read_single_dataset(*file, "V", damage.where, 0, nullptr, data), damage.code)
            << damage.replacement << "\n"
            << messages_;
        EXPECT_FALSE(messages_.empty());
        // The good data are 3000 floats, about 12 kB. The limit shows that a false count was not
        // turned into memory, and whatever was allocated is released even after an error.
        EXPECT_LT(iodata_size(data), 10'000'000);
        iodata_free_arrays(data);
        ii_close_file(file);
    }
}

TEST_F(FileIndexTest, emptyFileHasInformationAndIndex) {
    auto file = open();
    // The opening block is there before anything is written. After closing, the 20 characters from
    // position 6 give the file size, and the number at the very end is 36, the size of that block,
    // since no data lie between it and the index.
    EXPECT_EQ(std::filesystem::file_size(name_), 36u);
    EXPECT_EQ(ii_close_file(file), IO_OK);
    const std::string contents = contentsOf(name_);
    EXPECT_EQ(std::stoul(contents.substr(6, 20)), contents.size());
    EXPECT_EQ(std::stoul(contents.substr(contents.size() - 21)), 36u);
}

} // namespace
