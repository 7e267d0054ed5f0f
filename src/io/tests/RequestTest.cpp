/*
 * Drives the numbered requests of the io library the way a caller does, from opening a file to
 * reading its data back. The fixture wraps iocntc_state and passes the same state_ each time, so a
 * file opened by one request serves the requests after it. Messages pile up in messages_, which
 * many of the checks print when they fail. Data is fetched in two steps: locate gets a data set's
 * offsets, and a read with these offsets gets its contents.
 */
#include "io/Request.h"

#include "testing/TestFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

using namespace solverfile;

namespace {

class RequestTest : public testing::Test {
  protected:
    int request(int code, IO_header& header, IO_data& data) {
        return iocntc_state(
            code, [this](std::string_view message) { messages_ += message; }, &header, &data, state_);
    }
    int request(int code) {
        IO_header header;
        IO_data data;
        return request(code, header, data);
    }
    int openFile(int code, std::string name) {
        IO_header header;
        IO_data data;
        data.chararray = name.data();
        return request(code, header, data);
    }
    int writeIntegers(const char* what, int32_t when, std::vector<int32_t> values) {
        IO_header header(what, "EVERY", when);
        copyText("INTR", header.istrct, typeTextLength);
        *header.nstrct = *header.blockfactor = static_cast<int32_t>(values.size());
        IO_data data;
        data.intrarray = values.data();
        *data.numintr = static_cast<int32_t>(values.size());
        return request(IO_WRITE_DS, header, data);
    }
    // Locates with room for `room` data sets; the counts say how many there are.
    int locate(const char* what, int32_t when, int room, IO_data& data) {
        // A data set takes two offsets and two names but one time, so room for 3 means 6, 6 and 3
        // entries. The arrays belong to the fixture, since data keeps pointers to them after the
        // return; the next locate may move them.
        offsets_.resize(2 * room);
        names_.resize(2 * room);
        whens_.resize(room);
        data.offsetarray = offsets_.data();
        data.stringarray = reinterpret_cast<TextSlot*>(names_.data());
        data.intrarray = whens_.data();
        *data.numoffset = *data.numstring = 2 * room;
        *data.numintr = room;
        IO_header header(what, "EVERY", when);
        return request(IO_LOCATE_DS, header, data);
    }
    std::vector<int32_t> readIntegers(const char* what, int32_t when) {
        IO_data found;
        if (locate(what, when, 1, found))
            return {};
        IO_header header;
        IO_data data;
        data.offsetarray = offsets_.data();
        *data.numoffset = 2;
        // The read is done twice. The first has no array to fill, so it fails with IO_MEMORY_ERR
        // but leaves the needed count in numintr, and the second fills an array of that size.
        EXPECT_EQ(request(IO_READ_DS, header, data), IO_MEMORY_ERR);
        std::vector<int32_t> values(*data.numintr);
        data.intrarray = values.data();
        EXPECT_EQ(request(IO_READ_DS, header, data), IO_OK) << messages_;
        return values;
    }

    const TestFolder folder_;
    IocntState state_;
    std::string messages_;
    std::vector<int64_t> offsets_;
    std::vector<std::array<char, slotLength>> names_;
    std::vector<int32_t> whens_;
};

TEST_F(RequestTest, wrongCallsAreReported) {
    IO_header header;
    IO_data data;
    EXPECT_EQ(iocntc(99, nullptr, &header, &data), IO_NO_CALLBACK);
    EXPECT_EQ(request(99), IO_UNKNOWN_REQUEST);
    EXPECT_EQ(messages_, "iocnt: unknown request\n");
    EXPECT_EQ(request(IO_READ_DS), IO_MEMORY_ERR); // no offsets
    EXPECT_EQ(request(IO_WRITE_DS), IO_NO_OPEN_FILE);
}

TEST_F(RequestTest, dataSetsAreWrittenFoundAndCopied) {
    ASSERT_EQ(openFile(IO_OPEN_PRIMARY, ">" + folder_.file("first.res")), IO_OK);
    for (const int32_t when : {0, 3, 10})
        EXPECT_EQ(writeIntegers("P", when, {when, 2, 3}), IO_OK);
    IO_data data;
    // Time -1 matches all three data sets. With room for one the request fails, yet the counts
    // tell the need: 3 times and 2 * 3 = 6 offsets.
    EXPECT_EQ(locate("P", -1, 1, data), IO_MEMORY_ERR);
    EXPECT_EQ(*data.numintr, 3);
    EXPECT_EQ(*data.numoffset, 6);
    EXPECT_EQ(readIntegers("P", 3), (std::vector<int32_t>{3, 2, 3}));

    // The copy's level 1 is the last time level of the original.
    ASSERT_EQ(openFile(IO_OPEN_SECONDARY, folder_.file("second.res")), IO_OK);
    EXPECT_EQ(request(IO_COPY_DS_COMPRESS_WHEN), IO_OK) << messages_;
    EXPECT_EQ(readIntegers("P", 0), (std::vector<int32_t>{0, 2, 3}));
    EXPECT_EQ(readIntegers("P", 1), (std::vector<int32_t>{10, 2, 3}));
    EXPECT_EQ(request(IO_CLOSE_SECONDARY), IO_OK);
    EXPECT_EQ(readIntegers("P", 10), (std::vector<int32_t>{10, 2, 3})); // the primary again
    EXPECT_EQ(request(IO_CLOSE_ALL), IO_OK);
}

// Header, data tag, values, end tag and lengths by requests of their own.
TEST_F(RequestTest, dataSetInPieces) {
    ASSERT_EQ(openFile(IO_OPEN_PRIMARY, ">" + folder_.file("pieces.res")), IO_OK);
    std::vector<int32_t> values(500, 7);
    IO_header header("Q", "EVERY", 0);
    copyText("INTR", header.istrct, typeTextLength);
    *header.nstrct = 500;
    int64_t positions[2];
    IO_data data;
    data.offsetarray = positions;
    *data.numoffset = 2;
    data.intrarray = values.data();
    *data.numintr = 500;
    IO_data end;
    int64_t location = 0;
    end.offsetarray = &location;
    // The end of data has to be asked for before the first write, because it becomes the data
    // set's location in the index entry.
    ASSERT_EQ(request(IO_GET_END_OF_DATA, header, end), IO_OK);
    for (const int code : {IO_WRITE_HEADER, IO_WRITE_DATATAG, IO_WRITE_DATA, IO_WRITE_END_TAG})
        ASSERT_EQ(request(code, header, data), IO_OK) << messages_;
    int64_t place = 0;
    end.offsetarray = &place;
    request(IO_TELL, header, end);
    // The length counts from positions[1] to just behind the end tag. It is measured before the
    // trailing length is written, which would otherwise be counted in.
    int64_t length = place - positions[1];
    end.offsetarray = &length;
    EXPECT_EQ(request(IO_WRITE_LENGTH, header, end), IO_OK);
    EXPECT_EQ(request(IO_SET_END_OF_DATA, header, end), IO_OK);
    // The leading length stands before the contents and can be written only now that its value is
    // known; positions[0] is its place.
    end.offsetarray = &positions[0];
    EXPECT_EQ(request(IO_SEEK, header, end), IO_OK);
    end.offsetarray = &length;
    EXPECT_EQ(request(IO_WRITE_LENGTH, header, end), IO_OK);
    int64_t entry[2] = {length, location};
    end.offsetarray = entry;
    EXPECT_EQ(request(IO_INSERT_INDEX, header, end), IO_OK);
    EXPECT_EQ(readIntegers("Q", 0), values);
}

TEST_F(RequestTest, environmentChoosesTheFormat) {
    const struct {
        const char* variable;
        const char* chosen;
        char letter;
    } cases[] = {{nullptr, "", 'u'}, {nullptr, "l1", 'l'}, {"F", "l1", 'F'}, {"L5", "", 'l'}, {"text", "l1", 'F'}};
    // With both given, the variable wins, as F does over l1. L5 ends up as the small letter l, and
    // without either the letter is u.
    for (const auto& expected : cases) {
        const std::string name = folder_.file("format.res");
        std::filesystem::remove(name);
        ASSERT_EQ(openFile(IO_OPEN_PRIMARY, ">" + name), IO_OK);
        EXPECT_EQ(openFile(IO_SET_FORMAT, expected.chosen), IO_OK);
        // The variable is set only around the write, which is where it must take effect. It
        // belongs to the whole process, so a value left behind would change the cases after it.
        if (expected.variable)
            setenv("TROV_FORMAT", expected.variable, 1);
        EXPECT_EQ(writeIntegers("P", 0, {1}), IO_OK);
        unsetenv("TROV_FORMAT");
        EXPECT_EQ(request(IO_CLOSE_ALL), IO_OK);
        std::string start(37, ' ');
        std::ifstream(name, std::ios::binary).read(start.data(), 37);
        EXPECT_EQ(start[36], expected.letter);
    }
}

TEST_F(RequestTest, plainTextFile) {
    const std::string name = folder_.file("notes.txt");
    EXPECT_EQ(request(IO_WRITE_TEXT_LINE), IO_MEMORY_ERR);
    ASSERT_EQ(openFile(IO_OPEN_TEXT, name), IO_OK);
    std::string line = "pressures";
    std::vector<int32_t> integers(10, 1234567);
    IO_header header;
    IO_data data;
    data.chararray = line.data();
    *data.numchar = 9;
    data.intrarray = integers.data();
    *data.numintr = 10;
    EXPECT_EQ(request(IO_WRITE_TEXT_LINE, header, data), IO_OK) << messages_;
    EXPECT_EQ(request(IO_WRITE_TEXT_INTR, header, data), IO_OK) << messages_;
    EXPECT_EQ(request(IO_CLOSE_TEXT), IO_OK);
    // The text and its line end take 10 bytes. Ten integers make a line of eight, 8 * 10 + 1 = 81
    // bytes, and one of two, 2 * 10 + 1 = 21.
    EXPECT_EQ(std::filesystem::file_size(name), 10u + 81 + 21);

    ASSERT_EQ(openFile(IO_OPEN_TEXT, name), IO_OK);
    std::vector<int32_t> read(10);
    line.assign(12, 'x');
    data.chararray = line.data();
    *data.numchar = 12;
    data.intrarray = read.data();
    EXPECT_EQ(request(IO_READ_TEXT_LINE, header, data), IO_OK);
    // Nine characters come from the file, one blank follows, and the rest of the buffer keeps its
    // x.
    EXPECT_EQ(line, "pressures xx");
    // The second read goes on behind the third number and crosses into the second line.
    for (const int count : {3, 7}) { // inside a line
        *data.numintr = count;
        EXPECT_EQ(request(IO_READ_TEXT_INTR, header, data), IO_OK);
        data.intrarray += count;
    }
    EXPECT_EQ(read, integers);
}

} // namespace
