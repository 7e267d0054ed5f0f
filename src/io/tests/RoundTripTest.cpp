/*
 * Writes result files in binary and formatted kinds and reads them back, comparing for exact
 * equality. The ii_ functions and trovfile::File read the same files, so a slip shared by the
 * writer and one reader still shows in the other. handmadeFile goes further and puts a file
 * together byte by byte, without the writer, in both byte orders and word sizes. Other tests cover
 * the counts and error codes that a caller relies on and the parsing of data types.
 */
#include "io/DataSet.h"
#include "io/LocatedRead.h"
#include "io/reader/File.h"
#include "io/Structure.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <fstream>
#include <numeric>

using namespace solverfile;

namespace {

std::unique_ptr<IifHandle> open(const std::string& name, const char* access) {
    std::unique_ptr<IifHandle> file;
    EXPECT_EQ(ii_open_file(file, name, access), IO_OK);
    return file;
}

// The two member pointers pick the array and the count in IO_data that belong to T. The number of
// records is passed apart from the values because a record may hold several: 125000 of
// STRC{INTR:2} take 250000 integers.
template <class T>
void write(IifHandle& file, Format format, const char* what, const char* type, int32_t records, std::vector<T> values,
           T* IO_data::*array, int32_t* IO_data::*count) {
    IO_header header(what, "EVERY", 0);
    copyText(type, header.istrct, typeTextLength);
    *header.nstrct = records;
    IO_data data;
    data.*array = values.data();
    *(data.*count) = static_cast<int32_t>(values.size());
    EXPECT_EQ(write_dataset(format, header, data, file), IO_OK) << what << " in " << format.letter << format.level;
}

// Takes over an array that the reader allocated: copies it and frees the original. The caller's
// pointer is dangling afterwards, so it must not be used or freed again.
template <class T>
std::vector<T> taken(T* array, int32_t count) {
    std::vector<T> values(array, array + count);
    std::free(array);
    return values;
}

// Arrays of every type, short and long enough for several compressed units, in every format; both readers agree.
TEST(RoundTripTest, everyFormatKeepsEveryType) {
    std::vector<int32_t> integers(250000);
    std::iota(integers.begin(), integers.end(), -100);
    integers[0] = INT32_MIN; // fill their fields in a formatted line
    integers[1] = INT32_MAX;
    integers[2] = 1234567890;
    std::vector<float> reals(90000);
    std::vector<double> doubles(150);
    for (size_t i = 0; i < reals.size(); ++i)
        reals[i] = std::sin(static_cast<float>(i)) * 1e-20f;
    // Multiples of 1/8 are exact in float as well as in double (149 gives 18.625), so reading them
    // as reals loses nothing.
    for (size_t i = 0; i < doubles.size(); ++i)
        doubles[i] = 0.125 * static_cast<double>(i);
    const std::string text = "one line of characters";

    for (const char* const name : {"F", "u", "l", "u5", "l5", "l1", "l0", "U9", "L"}) {
        SCOPED_TRACE(name);
        const TestFolder folder;
        const std::string fileName = folder.file("types.res");
        const Format format{std::string_view(name)};
        auto file = open(fileName, "w");
        write(*file, format, "INTR", "INTR", 250000, integers, &IO_data::intrarray, &IO_data::numintr);
        write(*file, format, "PAIRS", "STRC{INTR:2}", 125000, integers, &IO_data::intrarray, &IO_data::numintr);
        write(*file, format, "REAL", "STRC{REAL:3}", 30000, reals, &IO_data::realarray, &IO_data::numreal);
        write(*file, format, "DBLE", "DBLE", 150, doubles, &IO_data::dblearray, &IO_data::numdble);
        write(*file, format, "CHAR", "CHAR", static_cast<int32_t>(text.size()),
              std::vector<char>(text.begin(), text.end()), &IO_data::chararray, &IO_data::numchar);
        EXPECT_EQ(ii_close_file(file), IO_OK);

        file = open(fileName, "r");
        int32_t count = 0;
        int32_t* readIntegers = nullptr;
        float* readReals = nullptr;
        double* readDoubles = nullptr;
        char* readCharacters = nullptr;
        ASSERT_EQ(ii_read_single_intr(*file, "INTR", "EVERY", 0, &readIntegers, count), IO_OK);
        EXPECT_EQ(taken(readIntegers, count), integers);
        IO_data data;
        ASSERT_EQ(ii_read_single_dataset(*file, "PAIRS", "EVERY", 0, nullptr, data), IO_OK);
        // The same data serves two reads. Exchanging the pointer for null leaves no freed array
        // behind, and a null array is what makes the reader allocate a new one.
        EXPECT_EQ(taken(std::exchange(data.intrarray, nullptr), *data.numintr), integers);
        ASSERT_EQ(ii_read_single_dataset(*file, "REAL", "EVERY", 0, nullptr, data), IO_OK);
        EXPECT_EQ(taken(std::exchange(data.realarray, nullptr), *data.numreal), reals);
        ASSERT_EQ(ii_read_single_dble(*file, "DBLE", "EVERY", 0, &readDoubles, count), IO_OK);
        EXPECT_EQ(taken(readDoubles, count), doubles);
        ASSERT_EQ(ii_read_single_real(*file, "DBLE", "EVERY", 0, &readReals, count), IO_OK); // converted
        EXPECT_EQ(taken(readReals, count), std::vector<float>(doubles.begin(), doubles.end()));
        ASSERT_EQ(ii_read_single_char(*file, "CHAR", "EVERY", 0, &readCharacters, count), IO_OK);
        EXPECT_EQ(taken(readCharacters, count), std::vector<char>(text.begin(), text.end()));

        const trovfile::File fast(fileName);
        EXPECT_EQ(fast.integers(*fast.find("INTR", "EVERY", 0)), integers);
        EXPECT_EQ(fast.floats(*fast.find("REAL", "EVERY", 0)), reals);
        EXPECT_EQ(fast.doubles(*fast.find("DBLE", "EVERY", 0)), doubles);
    }
}

TEST(RoundTripTest, recordsOfSeveralItemsKeepEmptyTexts) {
    constexpr int records = 40;
    TextSlot names[records] = {};
    int32_t pairs[2 * records];
    double values[records];
    for (int i = 0; i < records; ++i) {
        // Records 0, 3, 6 and so on have an empty name, 14 of the 40. If the reader dropped them,
        // the names after them would move up.
        copyText(i % 3 ? "name " + std::to_string(i) : "", names[i], slotLength);
        pairs[2 * i] = i;
        pairs[2 * i + 1] = -i;
        values[i] = i / 8.0;
    }
    for (const char* const name : {"F", "l", "u5"}) {
        SCOPED_TRACE(name);
        const TestFolder folder;
        auto file = open(folder.file("records.res"), "w");
        IO_header header("TABLE", "EVERY", 3);
        copyText("STRC{INTR:2 STRI:20 DBLE:1}", header.istrct, typeTextLength);
        *header.nstrct = records;
        IO_data data;
        data.stringarray = names;
        data.intrarray = pairs;
        data.dblearray = values;
        *data.numstring = *data.numdble = records;
        *data.numintr = 2 * records;
        ASSERT_EQ(write_dataset(Format(std::string_view(name)), header, data, *file), IO_OK);

        IO_data read;
        // Reads through the handle that is still open for writing, so the data set has to be found
        // before the file is closed.
        ASSERT_EQ(ii_read_single_dataset(*file, "TABLE", "EVERY", 3, nullptr, read), IO_OK);
        for (int i = 0; i < records; ++i) {
            EXPECT_STREQ(read.stringarray[i], names[i]);
            EXPECT_EQ(read.intrarray[2 * i + 1], -i);
            EXPECT_EQ(read.dblearray[i], values[i]);
        }
        iodata_free_arrays(read);
    }
}

TEST(RoundTripTest, needsAreToldBeforeReading) {
    const TestFolder folder;
    auto file = open(folder.file("counts.res"), "w");
    file->callback = nullptr;
    write<int32_t>(*file, 'u', "FIVE", "INTR", 5, {1, 2, 3, 4, 5}, &IO_data::intrarray, &IO_data::numintr);
    write<float>(*file, 'u', "REAL", "REAL", 2, {1, 2}, &IO_data::realarray, &IO_data::numreal);
    int32_t count = 0;
    EXPECT_EQ(ii_read_single_intr(*file, "FIVE", "EVERY", 0, nullptr, count), IO_OK);
    EXPECT_EQ(count, 5);
    // With an array of the caller's, count goes in as its room and comes back as the need: 3
    // becomes 5.
    int32_t small[3];
    int32_t* array = small;
    count = 3;
    EXPECT_EQ(ii_read_single_intr(*file, "FIVE", "EVERY", 0, &array, count), IO_MEMORY_ERR);
    EXPECT_EQ(count, 5);
    // A pointer to a null array asks for a new one. Each of these calls fails: reals aren't turned
    // into integers, * matches both data sets, and SIX matches none.
    int32_t* none = nullptr;
    EXPECT_EQ(ii_read_single_intr(*file, "REAL", "EVERY", 0, &none, count), IO_CONVERSION_ERR);
    EXPECT_EQ(ii_read_single_intr(*file, "*", "EVERY", 0, &none, count), IO_NOT_UNIQUE);
    EXPECT_EQ(ii_read_single_intr(*file, "SIX", "EVERY", 0, &none, count), IO_NOT_FOUND);
}

// ---- a file put together from the description of the format, not by the writer

void appendNumber(std::string& bytes, int64_t value, int size, bool bigEndian) {
    // Takes one byte per step, the highest first for big-endian. The value 258 in 4 bytes becomes
    // 0 0 1 2, or 2 1 0 0 for little-endian.
    for (int i = 0; i < size; ++i)
        bytes += static_cast<char>(value >> 8 * (bigEndian ? size - 1 - i : i));
}

// The result has width + 1 bytes whatever the value, so handmadeFile can work out positions before
// it knows the offsets. The number must not have more digits than width, as the unsigned
// difference would wrap around.
std::string offsetLine(size_t value, size_t width) {
    const std::string digits = std::to_string(value);
    return std::string(width - digits.size(), ' ') + digits + "\n";
}

// Builds the data set first, then the index that points to it, and last the leading block, which
// holds the size of the whole file.
std::string handmadeFile(char letter, bool compressed, size_t offsetWidth, const std::vector<int32_t>& values) {
    const auto offset = [&](size_t value) { return offsetLine(value, offsetWidth); };
    const bool bigEndian = letter == 'U' || letter == 'L';
    const int wordSize = letter == 'L' || letter == 'l' ? 8 : 4;
    std::string body = "*DATASET";
    const auto record = [&](const std::string& text) {
        appendNumber(body, static_cast<int64_t>(text.size()), 4, bigEndian);
        body += text;
    };
    record("*HEADER");
    record("WHAT\x1bG/VALUES");
    record("WHERE\x1bZN1");
    // The digit is written as \x37 because a hex escape takes in all the hex digits that follow,
    // and \x1b7 would be read as one character.
    record("WHEN\x1b\x37");
    record("NUMATTRB\x1b\x31");
    record("KEY=value");
    record("DATATYPE\x1bINTR");
    record("NUMBER\x1b" + std::to_string(values.size()));
    if (compressed)
        record("BLOCKFACTOR\x1b\x31\x30\x30");
    record("*DATA");
    std::string data;
    for (const int32_t value : values)
        appendNumber(data, value, 4, bigEndian);
    // Cuts 400 bytes at a time, which are the 100 integers of the BLOCKFACTOR. 250 values give
    // 1000 bytes: two compressed units of 400 and a rest of 200, which is stored plain.
    // Uncompressed data goes out whole in the first round.
    for (size_t begin = 0; begin < data.size(); begin += 400) {
        const std::string unit = data.substr(begin, compressed ? 400 : data.size());
        if (!compressed || unit.size() < 400) {
            body += unit;
            if (!compressed)
                break;
            continue;
        }
        uLongf size = compressBound(unit.size());
        std::string stream(size, '\0');
        compress(reinterpret_cast<Bytef*>(stream.data()), &size, reinterpret_cast<const Bytef*>(unit.data()),
                 unit.size());
        // Pads the stream to a multiple of 4, so 13 bytes become 16, and the length word in front
        // counts the padding.
        stream.resize((size + 3) / 4 * 4);
        appendNumber(body, static_cast<int64_t>(stream.size()), wordSize, bigEndian);
        body += stream;
    }
    body += "*ENDDATASET";

    // The list of characters keeps the zero byte that stands for no compression; a plain string
    // literal would end there.
    std::string set = {letter, compressed ? '5' : '\0', '\n'};
    appendNumber(set, static_cast<int64_t>(body.size()), wordSize, bigEndian);
    set += body;
    appendNumber(set, static_cast<int64_t>(body.size()), wordSize, bigEndian);

    // *INFO and *ENDINFO with their line ends take 6 + 9 bytes and the offset line width + 1, so a
    // width of 20 gives 36. That is also where the data set begins, which the index entry repeats.
    const size_t informationSize = 16 + offsetWidth;
    const std::string entry = "Y\x1bG/VALUES\x1bZN1\x1b\x37\x1b" + std::to_string(body.size()) + "\x1b" +
                              std::to_string(informationSize) + "\n";
    const std::string index = "*INDEX\n" + offset(1) + entry + "*ENDINDEX\n";
    // The index is stored like a formatted data set, with its length before and after. The last
    // line tells where this tail begins.
    const std::string tail = std::string("F\0\n", 3) + offset(index.size()) + index + offset(index.size()) +
                             offset(informationSize + set.size());
    return "*INFO\n" + offset(informationSize + set.size() + tail.size()) + "*ENDINFO\n" + set + tail;
}

TEST(RoundTripTest, filesOfEveryByteOrderAreRead) {
    std::vector<int32_t> values(250);
    std::iota(values.begin(), values.end(), -7);
    for (const char letter : {'U', 'u', 'L', 'l'})
        for (const bool compressed : {false, true}) {
            // The extra parentheses keep the preprocessor from splitting the macro's argument at
            // the comma.
            SCOPED_TRACE((std::string{letter, compressed ? '5' : ' '}));
            const TestFolder folder;
            const std::string name = folder.file("handmade.res");
            const size_t offsetWidth = letter == 'u' ? 10 : 20; // older files have the narrow one
            std::ofstream(name, std::ios::binary) << handmadeFile(letter, compressed, offsetWidth, values);

            auto file = open(name, "r");
            ASSERT_TRUE(file);
            EXPECT_FALSE(file->indexIsStale); // the stored index served
            int32_t* array = nullptr;
            int32_t count = 0;
            ASSERT_EQ(ii_read_single_intr(*file, "G/VALUES", "ZN1", 7, &array, count), IO_OK);
            EXPECT_EQ(taken(array, count), values);
            IO_header header;
            IiLocation location;
            ii_locate_single_dataset(*file, location, "G/VALUES", "ZN1", -1);
            EXPECT_EQ(ii_read_located_header(*file, location, header), IO_OK);
            EXPECT_STREQ(header.attrbs[0], "KEY=value");

            const trovfile::File fast(name);
            EXPECT_EQ(fast.integers(*fast.find("G/VALUES", "ZN1", 7)), values);
        }
}

TEST(RoundTripTest, dataTypes) {
    // The expected sizes work out as 1 * 4 + 2 * 4 + 80 * 80 = 6412 for the mixed record and 2 *
    // 40 * 80 = 6400 for STRI:2:40. A bare STRI comes to the same size as STRI:80 does inside the
    // record.
    const struct {
        const char* type;
        int code;
        size_t items;
        int64_t binarySize;
    } cases[] = {
        {"INTR", IO_OK, 1, 4},
        {"STRI", IO_OK, 1, 6400},
        {"STRI:32", IO_OK, 1, 2560},
        {"STRC{INTR:2}", IO_OK, 1, 8},
        {"STRC{INTR:1 REAL:2 STRI:80}", IO_OK, 3, 6412},
        {"STRC{STRI:2:40}", IO_OK, 1, 6400},
        {"INTR:3", IO_PARSE_ERR, 0, 0},
        {"STRI:81", IO_PARSE_ERR, 0, 0}, // wouldn't fit its slot
        {"STRC{INTR:-1}", IO_PARSE_ERR, 0, 0},
        {"STRC INTR:1}", IO_PARSE_ERR, 0, 0},
        {"STRC{INTR:1", IO_PARSE_ERR, 0, 0},
        {"STRC{}", IO_PARSE_ERR, 0, 0},
        {"WORD", IO_PARSE_ERR, 0, 0},
    };
    for (const auto& expected : cases) {
        Structure structure;
        EXPECT_EQ(parseStructure({}, expected.type, structure), expected.code) << expected.type;
        if (expected.code == IO_OK) {
            EXPECT_EQ(structure.items.size(), expected.items) << expected.type;
            EXPECT_EQ(structure_sizes(structure, 'l'), expected.binarySize) << expected.type;
        }
    }
}

} // namespace
