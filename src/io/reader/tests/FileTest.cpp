/*
 * Writes small files with FileBuilder, opens them with File and compares what comes back. The
 * cases cover binary and text formats, a file without an index, damaged files, and files that are
 * locked or change while open. Failures are checked by the code of the Error, which errorCodeOf
 * turns into a plain number.
 */
#include "io/reader/File.h"

#include "FileBuilder.h"

#include <filesystem>
#include <numeric>

namespace {

using trovfile::Error;
using trovfile::File;

// Gives 0 if the work throws nothing; exceptions other than Error pass through and fail the test.
int errorCodeOf(const std::function<void()>& work) {
    try {
        work();
    } catch (const Error& error) {
        return error.code;
    }
    return 0;
}

// Starts at -3, so that negative numbers and zero are covered too: 5 gives -3, -2, -1, 0, 1.
std::vector<int> countTo(int n) {
    std::vector<int> numbers(n);
    std::iota(numbers.begin(), numbers.end(), -3);
    return numbers;
}

class BinaryFile : public testing::TestWithParam<const char*> {};

TEST_P(BinaryFile, GivesBackWhatWasWritten) {
    const std::vector<int> few = countTo(5), many = countTo(2500);
    std::vector<double> doubles(many.begin(), many.end());
    // Quarters of small whole numbers are exact in float and double alike, so the results can be
    // compared with ==.
    for (double& value : doubles)
        value *= 0.25;
    const std::vector<float> floats(doubles.begin(), doubles.end());

    FileBuilder builder(GetParam());
    builder.add("I", "EVERY", 0, "INTR", 5, builder.binary(few), 4);
    // Three blocks of 1000, 1000 and 500 elements, which are compressed if the format has a level.
    builder.add("I", "EVERY", 7, "INTR", 2500, builder.binary(many), 4, 1000);
    // Blocks of 300 records hold 600 floats; the last has 50 records, and its 100 floats just
    // suffice to be compressed.
    builder.add("R", "ZN1/VX", 0, "STRC{REAL:2}", 1250, builder.binary(floats), 4, 300);
    // The last block has only 10 elements and stays uncompressed behind a compressed one.
    builder.add("D", "ZN1/VX", 0, "DBLE", 2500, builder.binary(doubles), 8, 2490);
    builder.add("C", "EVERY", 0, "CHAR", 8, std::string("one\0two\0", 8), 1);
    // One string is filled up with blanks and the other with zeros; both must come back without
    // the filling.
    builder.add("S", "EVERY", 0, "STRI:6", 2, std::string("ab    cde\0\0\0", 12));
    builder.add("EMPTY", "EVERY", 0, "INTR", 0, "");
    builder.addIndex();
    const File file(builder.save("binary.res"));

    EXPECT_FALSE(file.isRecovered());
    EXPECT_EQ(file.sets().size(), 7u);
    EXPECT_EQ(file.integers(*file.find("I", "EVERY", 0)), few);
    EXPECT_EQ(file.integers(*file.latest("I", "EVERY")), many);
    // Records 998 to 2002 touch all three blocks: the end of the first, the whole second and the
    // start of the third.
    EXPECT_EQ(file.integers(file.header(*file.find("I", "EVERY", 7)), 998, 1005),
              std::vector<int>(many.begin() + 998, many.begin() + 2003));
    // With a limit of 6, latest goes back to the set of time 0, while find wants the exact time.
    EXPECT_EQ(file.latest("I", "EVERY", 6)->when, 0);
    EXPECT_EQ(file.find("I", "EVERY", 6), nullptr);
    EXPECT_EQ(file.floats(*file.find("R", "ZN1/VX", 0)), floats);
    EXPECT_EQ(file.doubles(*file.find("R", "ZN1/VX", 0)), doubles);
    EXPECT_EQ(file.floats(*file.find("D", "ZN1/VX", 0)), floats);
    EXPECT_EQ(file.strings(*file.find("C", "EVERY", 0)), (std::vector<std::string>{"one", "two"}));
    EXPECT_EQ(file.strings(*file.find("S", "EVERY", 0)), (std::vector<std::string>{"ab", "cde"}));
    EXPECT_TRUE(file.integers(*file.find("EMPTY", "EVERY", 0)).empty());
    EXPECT_EQ(file.header(*file.find("R", "ZN1/VX", 0)).attribute("KEY"), "value");
    EXPECT_EQ(errorCodeOf([&] { file.integers(*file.find("R", "ZN1/VX", 0)); }), Error::notConvertible);
}

// A format without a digit is uncompressed, so each letter is tested both ways.
INSTANTIATE_TEST_SUITE_P(Formats, BinaryFile, testing::Values("u", "u5", "U", "U1", "l", "l9", "L", "L5"));

TEST(TextFile, GivesBackWhatWasWritten) {
    FileBuilder builder("F");
    // INT_MIN follows -2 without a blank, so the numbers can't be told apart by blanks alone.
    builder.add("I", "EVERY", 0, "INTR", 4, "         1        -2-2147483648         4\n");
    builder.add("R", "EVERY", 0, "REAL", 2, "   1.50000000000E+00  -2.00000000000E-01\n");
    builder.add("S", "EVERY", 0, "STRI:6", 2, "ab    \ncde   \n");
    builder.addIndex();
    const File file(builder.save("text.res"));
    EXPECT_EQ(file.integers(*file.find("I", "EVERY", 0)), (std::vector<int>{1, -2, INT_MIN, 4}));
    EXPECT_EQ(file.floats(*file.find("R", "EVERY", 0)), (std::vector<float>{1.5f, -0.2f}));
    EXPECT_EQ(file.strings(*file.find("S", "EVERY", 0)), (std::vector<std::string>{"ab", "cde"}));
}

// A file whose writer was stopped: all finished data sets are there, and of a name written again the later one.
TEST(UnclosedFile, KeepsItsFinishedDataSets) {
    FileBuilder builder("u5");
    builder.add("I", "EVERY", 0, "INTR", 1, builder.binary(std::vector<int>{1}), 4);
    // The next data set starts here with its format tag, whose two characters are changed below to
    // mark it as deleted.
    const size_t deleted = builder.bytes.size();
    builder.add("X", "EVERY", 0, "INTR", 1, builder.binary(std::vector<int>{9}), 4);
    builder.bytes[deleted] = 'D';
    builder.bytes[deleted + 1] = char('5' + 128);
    builder.add("I", "EVERY", 0, "INTR", 1, builder.binary(std::vector<int>{2}), 4);
    builder.addCrashTag();
    const File file(builder.save("unclosed.res"));
    EXPECT_TRUE(file.isRecovered());
    ASSERT_EQ(file.sets().size(), 1u);
    EXPECT_EQ(file.integers(file.sets()[0]), std::vector<int>{2});
}

TEST(DamagedFile, EndsInAnError) {
    FileBuilder builder("l5");
    builder.add("I", "EVERY", 0, "INTR", 1000, builder.binary(countTo(1000)), 4);
    builder.addIndex();
    const std::string good = builder.bytes;
    // Starts from the good bytes each time, so that damages don't add up. The new text must be as
    // long as the old, or lengths and positions would no longer fit and another error might come
    // first.
    const auto codeWith = [&](const std::string& from, const std::string& to) {
        builder.bytes = good;
        builder.bytes.replace(good.find(from), from.size(), to);
        const std::string path = builder.save("damaged.res");
        // The error may come from opening the file or from reading the set; both count.
        return errorCodeOf([&] { File(path).integers(File(path).sets()[0]); });
    };
    EXPECT_EQ(codeWith("*INFO\n", "*INFO\r"), Error::corrupt);
    EXPECT_EQ(codeWith("*INFO", "<HTML"), Error::corrupt);
    EXPECT_EQ(codeWith("NUMBER\x1b"
                       "1000",
                       "NUMBER\x1b"
                       "9999"),
              Error::badCompression);
    // The factor 100000 becomes 000000, a block size of zero.
    EXPECT_EQ(codeWith("BLOCKFACTOR\x1b"
                       "1",
                       "BLOCKFACTOR\x1b"
                       "0"),
              Error::badHeader);
    EXPECT_EQ(codeWith("*ENDDATASET", "*ENDDATABAD"), Error::badHeader);
    EXPECT_EQ(codeWith("INTR", "INTS"), Error::badHeader);
    builder.bytes = good.substr(0, good.size() / 2);
    EXPECT_EQ(errorCodeOf([&] { File(builder.save("cut.res")); }), Error::corrupt);
    EXPECT_EQ(errorCodeOf([&] { File("/no/such/file"); }), Error::couldNotOpen);
}

TEST(File, WaitsForWritersAndNoticesChanges) {
    FileBuilder builder("l");
    builder.add("I", "EVERY", 0, "INTR", 1, builder.binary(std::vector<int>{1}), 4);
    builder.addIndex();
    const std::string path = builder.save("busy.res");
    // A lock file beside the data file means that a writer is at work.
    std::ofstream(path + ".lck") << "        -1\n";
    EXPECT_EQ(errorCodeOf([&] { const File file(path); }), Error::locked);
    std::filesystem::remove(path + ".lck");

    File file(path);
    file.closeWhileIdle();
    // Reading must open the file again by itself.
    EXPECT_EQ(file.integers(file.sets()[0]), std::vector<int>{1});
    // Longer by four bytes, the file no longer matches what was noted when it was opened.
    std::ofstream(path, std::ios::app) << "more";
    EXPECT_EQ(errorCodeOf([&] { file.integers(file.sets()[0]); }), Error::fileChanged);
}

} // namespace
