/*
 * Tests the record routines, the result files built on them and the text helpers through the
 * exported functions alone. Most tests write a file, inspect or alter its words on disk, and read
 * it back; writeSmallFile and readSmallFile are the common pair for this, and Answers condenses
 * what the reader got into one comparable value. The routines keep program-wide state, so tests
 * that fill slots by hand start with BININI, and the fixture ends a reader that is still open.
 */
#include "resultfiles/Rundak.h"
#include "testing/TestFolder.h"

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <unistd.h>
#include <zlib.h>

#include <csignal>
#include <filesystem>
#include <fstream>

namespace {
constexpr Int unit = 11, messages = 6, pageLength = 16384;

class ResultFile : public ::testing::Test {
  protected:
    // The order of these members matters: folder is made from temporary, and name from folder.
    const TestFolder temporary;
    std::filesystem::path folder = temporary.path();
    std::string name = folder / "results.rst";

    // Also ends the reading when an ASSERT left the test early, or when the test has no RESRDEND
    // of its own, as in ShortFilesAreRead. Otherwise the open file would reach into the next test.
    void TearDown() override { RESRDEND(); }

    // The index of a word here equals its position in the file. Words are taken in the machine's
    // byte order, so big-endian files show swapped values.
    std::vector<Int> wordsOnDisk() const {
        std::vector<Int> words(std::filesystem::file_size(name) / 4);
        std::ifstream(name, std::ios::binary).read(reinterpret_cast<char*>(words.data()), words.size() * 4);
        return words;
    }
    // Opening for output empties the file first, so storing fewer words leaves a shorter file; the
    // cut cases rely on this.
    void store(const std::vector<Int>& words) const {
        std::ofstream(name, std::ios::binary).write(reinterpret_cast<const char*>(words.data()), words.size() * 4);
    }
    // The work array holds two buffers of one page each. The slot keeps its pages there, so the
    // vector must stay alive and unresized until BINCLO.
    Int open(Int slot, Int status, std::vector<Int>& work, Int length = 64) const {
        work.resize(2 * length);
        return BINSET(slot, unit, status, 1, length, 2, name.c_str(), nullptr, nullptr, work.data(), name.size());
    }
};

Int swapped(std::uint32_t word) {
    return static_cast<Int>(__builtin_bswap32(word));
}

// A record is its length in words, a word of flags, the data, and the length again; the length
// leaves out these three extra words. Two doubles thus have length 4 and take 7 words.
// Little-endian files put the low word of a double first (0, 0x3ff00000 for 1.0), big-endian files
// the high word.
TEST_F(ResultFile, RecordsStandInTheFileAsTheirFormatSays) {
    const std::vector<Int> integers{7, 9};
    const std::vector<double> doubles{1.0, -2.5};
    // Values above INT32_MAX need this cast, because a braced list of Int refuses narrowing.
    const auto flag = [](std::uint32_t value) { return static_cast<Int>(value); };
    struct {
        const char* what;
        Int mode, single, kind;
        std::vector<Int> stored;
    } cases[] = {
        {"integers", 3, 0, 1, {2, flag(0x80000000), 7, 9, 2}},
        {"integers, big-endian", 0, 0, 1, {swapped(2), swapped(0x80000000), swapped(7), swapped(9), swapped(2)}},
        {"doubles", 3, 0, 0, {4, 0, 0, 0x3ff00000, 0, flag(0xc0040000), 4}},
        {"doubles, big-endian", 0, 0, 0, {swapped(4), 0, swapped(0x3ff00000), 0, swapped(0xc0040000), 0, swapped(4)}},
        {"single precision", 3, 1, 0, {2, 0x40000000, 0x3f800000, flag(0xc0200000), 2}},
        {"single precision, big-endian",
         0,
         1,
         0,
         {swapped(2), swapped(0x40000000), swapped(0x3f800000), swapped(0xc0200000), swapped(2)}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        std::filesystem::remove(name);
        std::vector<Int> work;
        BININI(messages);
        ASSERT_EQ(open(1, 2, work), 0);
        // Both settings come before BINHED8, so that the header is already written in the chosen
        // form.
        BININF(1, 16, test.mode);
        BININF(1, 17, test.single);
        Long position = 0;
        BINHED8(1, unit, position, work.data());
        // The header is itself a record from word 0: 100 words of data and 3 around them, so the
        // next record starts at 103.
        ASSERT_EQ(position, 103);
        const void* data = test.kind ? static_cast<const void*>(integers.data()) : doubles.data();
        BINWRT8(1, position, test.kind ? 2 : 4, data, test.kind, work.data());
        EXPECT_EQ(position, 103 + static_cast<Long>(test.stored.size()));
        Int slot = 1;
        ASSERT_EQ(BINCLO(slot, "KEEP", work.data(), 4), 0);

        const auto words = wordsOnDisk();
        EXPECT_EQ(std::vector<Int>(&words[103], &words[103] + test.stored.size()), test.stored);

        ASSERT_EQ(open(1, 1, work), 0);
        // Nothing tells the slot the byte order this time; it has to be recognised from the file.
        EXPECT_EQ(BINIQR(1, 16), test.mode);
        std::array<double, 2> read{};
        position = 103;
        Int count = 4, kind = -1;
        BINRD8(1, position, count, read.data(), kind, work.data());
        // Single precision comes back as doubles: 2 stored words deliver 4. 1.0 and -2.5 are exact
        // in both forms, so the bytes can be compared.
        EXPECT_EQ(count, test.kind ? 2 : 4);
        EXPECT_EQ(std::memcmp(read.data(), data, count * 4), 0);
    }
}

TEST_F(ResultFile, AFileInTheOldFormatIsReadAndKeepsItsTitlesWhenExtended) {
    std::vector<Int> words(128);
    // The old format counts bytes and includes the word of the kind: 101 words make 404. Likewise
    // the record below has 12 for its kind and two values.
    words[0] = words[101 + 1] = 404;
    words[1] = 1;
    // Datum 26 of the header is the length of the file in words: 103 for the header and 5 for the
    // record. After 100 more values in 103 words it must be 211.
    words[2 + 26] = 108;
    INEXC4("Old file", &words[2 + 40], 2);
    const Int record[] = {12, 1, 7, 9, 12};
    std::copy_n(record, 5, &words[103]);
    store(words);
    std::vector<Int> work;
    BININI(messages);
    ASSERT_EQ(open(1, 0, work), 0);
    Long position = 103;
    Int count = 2, kind = 0, values[2]{};
    BINRD8(1, position, count, values, kind, work.data());
    EXPECT_EQ(count, 2);
    EXPECT_EQ(values[1], 9);
    EXPECT_EQ(position, 108);
    const std::vector<Int> more(100, 5); // reaches behind the last page
    BINWRT8(1, position, 100, more.data(), 1, work.data());
    Int slot = 1;
    EXPECT_EQ(BINCLO(slot, "KEEP", work.data(), 4), 0);
    words = wordsOnDisk();
    EXPECT_EQ(words[2 + 26], 211);
    // The added record starts at 108, so its data run from 110 to 209; this is the last value,
    // which lies behind the original 128 words.
    EXPECT_EQ(words[209], 5);
    char title[8];
    EXINC4(&words[2 + 40], title, 2);
    EXPECT_EQ(std::string(title, 8), "Old file");
}

TEST_F(ResultFile, CompressedRecordsNeverExceedTheBuffer) {
    std::vector<Int> work;
    BININI(messages);
    ASSERT_EQ(open(1, 2, work), 0);
    Long position = 0;
    BINHED8(1, unit, position, work.data());
    const std::vector<Int> zeros(100000);
    std::vector<Int> record(1000);
    Int bytes = 3900;
    // On entry bytes is the room in the record, on return the compressed length. It is rounded up
    // to whole words below: 401 bytes would take 101 words.
    ASSERT_EQ(ZLIB_COMPRESS2(&record[2], bytes, zeros.data(), 400000, 9), Z_OK);
    const Int stored = (bytes + 3) / 4;
    record[0] = record[2 + stored] = stored;
    // This flag marks compressed data. BINOUT then writes the words as they are, so the lengths at
    // both ends have to be set by hand.
    record[1] = 0x20000000;
    ASSERT_EQ(BINOUT(1, position, stored + 3, record.data(), work.data()), 0);
    const auto read = [&](Int room) {
        // One word more than the room is given; the 77 in it must survive every read, whatever
        // length the record claims.
        std::vector<Int> buffer(std::max(0, room) + 1, 77);
        Long at = position;
        Int words = room, kind = 0;
        BINRD8(1, at, words, buffer.data(), kind, work.data());
        EXPECT_EQ(buffer.back(), 77);
        EXPECT_TRUE(words <= 0 || room <= 0 || buffer.front() == 0);
        // The position has to move exactly when a count is returned. That includes the question
        // for the length with room 0, which delivers no data.
        EXPECT_EQ(at > position, words > 0);
        return words;
    };
    EXPECT_EQ(read(0), 100000) << "the length that the buffer must have";
    EXPECT_EQ(read(100000), 100000);
    EXPECT_EQ(read(99999), 0);
    EXPECT_EQ(read(0), 100000);
    // Changes bits in the middle of the compressed stream, while the lengths around it stay right;
    // only unpacking can notice.
    record[10] ^= 0x5a5a5a;
    ASSERT_EQ(BINOUT(1, position, stored + 3, record.data(), work.data()), 0);
    EXPECT_EQ(read(100000), 0) << "damaged";
}

// Two nodes, a line between them, and one set of results with one degree of freedom.
Long writeSmallFile(const std::string& name) {
    const std::string titles(400, ' ');
    const Int dofs[] = {1}, nodes[] = {10, 20}, attributes[10]{};
    const double values[] = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(RESWRBEGIN(unit, messages, name.c_str(), static_cast<Int>(name.size()), titles.c_str(), "small   ", 0, 1,
                         dofs, 0, 20, 2, 1, 1, 1, name.size(), 80, 8),
              0);
    RESWRGEOMBEGIN(0, nullptr, 0, nullptr, 0, nullptr);
    RESWRNODEBEGIN();
    // Node numbers have gaps: 2 nodes with 20 as the largest. Number and place in the list
    // therefore differ, and the reader must translate between them.
    RESWRNODE(10, values);
    RESWRNODE(20, values);
    RESWRNODEEND();
    RESWRELEMBEGIN();
    RESWRELEM(1, 2, nodes, attributes);
    RESWRELEMEND();
    RESWRGEOMEND();
    RESWRSOLBEGIN(1, 1, 1, 1.0, titles.c_str(), "TEMP", 80, 4);
    RESWRDISPBEGIN();
    RESWRDISP(20, values);
    RESWRDISPEND();
    RESWRERESBEGIN();
    RESWRESTRBEGIN(1);
    RESWRESTR(1, 2, values);
    RESWRESTREND();
    RESWRERESEND();
    RESWRSOLEND();
    // The results of the calls in between are not looked at; whether the data reached the disk is
    // told by this last status.
    return RESWREND();
}

// What a reader is told about the small file, in the order of its calls.
struct Answers {
    // The defaults are what remains when the file is refused at opening, with 1 for "no such set".
    // So refused{-1} in the table below describes all five fields.
    Int open = -1;
    Int elementNodes = 0;
    Int set = 1;
    Int dofs = 0;
    Int elementValues = 0;
    bool operator==(const Answers&) const = default;
};

// GoogleTest prints both sides of a failed comparison through this operator.
std::ostream& operator<<(std::ostream& out, const Answers& answers) {
    return out << answers.open << " " << answers.elementNodes << " " << answers.set << " " << answers.dofs << " "
               << answers.elementValues;
}

Answers readSmallFile(const std::string& name) {
    Answers answers;
    char titles[400], title[32], labels[128];
    Int n[12], dofs[32], nodes[20], attributes[10];
    double values[8], time = 0;
    answers.open = RESRDBEGIN(unit, messages, name.c_str(), static_cast<Int>(name.size()), titles, title, n[0], n[1],
                              dofs, n[2], n[3], n[4], n[5], n[6], n[7], n[8], name.size(), 80, 32);
    // Only a refused file ends the reading here. After a bad element or set the calls go on, so
    // that a case shows which answers the damage spoils and which it leaves alone.
    if (answers.open != 0)
        return answers;
    RESRDGEOMBEGIN(n[0], n[1], n[2], n[3]);
    RESRDELEMBEGIN();
    answers.elementNodes = RESRDELEM(1, nodes, attributes);
    n[0] = 1;
    answers.set = RESRDSOLBEGIN(0, n[0], n[1], n[2], 0, time, titles, labels, 80, 4);
    RESRDDISPBEGIN();
    answers.dofs = RESRDDISP(20, values);
    RESRDERESBEGIN();
    // Values are asked for only when the element has results; otherwise the count stays 0.
    if (RESRDESTRBEGIN(1) == 0)
        answers.elementValues = RESRDESTR(1, values);
    RESRDEND();
    return answers;
}

TEST_F(ResultFile, CutAndHostileFilesEndInTheirCodes) {
    ASSERT_EQ(writeSmallFile(name), 0);
    const auto whole = wordsOnDisk();
    constexpr Int header = 105; // where the file's counts begin
    // Adding 2 steps over a record's length and flags to its first datum. The header's counts
    // start at 105 for the same reason: 103 + 2.
    const Int geometry = whole[header + 15] + 2;
    const Int set = whole[whole[header + 10] + 2] + 2;
    // Entries of the element table count from the start of that table, so its position is added.
    // The sum is the element's length word, which one case sets to 31: 10 attributes and 21 nodes,
    // one more than callers have room for.
    const Int element = whole[geometry + 10] + whole[whole[geometry + 10] + 2];
    // Positions within a set count from the start of its record, 2 words before its data; hence
    // set - 2.
    const Int elementResults = set - 2 + whole[set + 11];
    const Int items = elementResults + whole[elementResults + 2] + 2;
    const Answers complete{0, 2, 0, 1, 2}, refused{-1};
    struct {
        const char* what;
        // Word 0 already holds 100, the length of the header record. Cases with 0 and 100
        // therefore change nothing, or only the length of the file.
        Int word, value;
        Answers expected;
        std::size_t length = pageLength; // of the file in words
    } cases[] = {
        {"whole", 0, 100, complete},
        {"empty", 0, 0, refused, 0},
        {"cut in the file's header", 0, 100, refused, 60},
        {"cut behind the counts", 0, 100, refused, 190},
        {"cut in the geometry", 0, 100, {0, 0, 1, 0, 0}, static_cast<std::size_t>(geometry + 90)},
        {"cut in the set", 0, 100, {0, 2, 1, 0, 0}, static_cast<std::size_t>(set + 90)},
        {"another kind of file", 0, 999, refused},
        {"more nodes than the file can hold", header + 2, INT32_MAX, refused},
        {"a negative number of nodes", header + 2, -2, refused},
        {"more degrees of freedom than callers have room for", header + 4, 1000, refused},
        {"more elements than listed", header + 6, 2, refused},
        {"more sets than the tables hold", header + 8, 2, refused},
        {"nodes listed behind the end", header + 14, INT32_MAX, refused},
        {"an element longer than callers have room for", element, 31, {0, 0, 0, 1, 2}},
        {"an element before the file", geometry + 29, -1, {0, 0, 0, 1, 2}},
        {"a set behind the end", whole[header + 10] + 2, INT32_MAX, {0, 2, 1, 0, 0}},
        {"a set at an impossible place", whole[header + 10] + 3, INT32_MAX, {0, 2, 1, 0, 0}},
        {"values behind the end", set + 105, INT32_MAX, {0, 2, 0, 0, 2}},
        {"element results behind the end", set + 118, INT32_MAX, {0, 2, 0, 1, 0}},
        {"more zeros than any element has", items, INT32_MIN, {0, 2, 0, 1, 0}},
        {"values of an element behind the end", items, INT32_MAX, {0, 2, 0, 1, 0}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        auto words = whole;
        words[test.word] = test.value;
        // Cutting comes after the change, since an empty file has no word 0 to set.
        words.resize(test.length);
        store(words);
        EXPECT_EQ(readSmallFile(name), test.expected);
    }
}

// Older solvers write short files: positions of one word from the set's start, values of some nodes only, and nodes and
// degrees of freedom of constraints in one list.
TEST_F(ResultFile, ShortFilesAreRead) {
    using Words = std::vector<Int>;
    using Doubles = std::vector<double>;
    std::vector<Int> work;
    BININI(messages);
    ASSERT_EQ(open(1, 2, work, pageLength), 0);
    Long position = 0;
    BINHED(1, unit, position, work.data());
    // Writes a record behind the last one and returns where it starts, for use as a pointer in
    // other records. Vectors of Int go in as integers, vectors of double as kind 0 with two words
    // a value.
    const auto put = [&](const auto& values) {
        const Long at = position;
        const Int words = static_cast<Int>(values.size() * sizeof(values[0]) / 4);
        BINWRT8(1, position, words, values.data(), sizeof(values[0]) == 4 ? words : 0, work.data());
        return static_cast<Int>(at);
    };
    // Works on its own copy of the position, so the place for the next put stays at the end of the
    // file.
    const auto rewrite = [&](Long at, const Words& words) {
        BINWRT8(1, at, static_cast<Int>(words.size()), words.data(), 1, work.data());
    };

    // These records are first written as placeholders of their final size, since the positions
    // they hold are known only after the later records are written. rewrite then fills them in
    // place.
    Words header(80), geometry(39), solution(100), constraints(40), items(25);
    const Int headerAt = put(header);
    put(Words{1, 2}); // degrees of freedom
    header[1] = 9, header[2] = 3, header[3] = 1, header[4] = 2, header[5] = 4, header[6] = 1, header[8] = 1;
    header[14] = put(Words{5, 7, 9}); // nodes
    header[13] = put(Words{4});       // elements
    header[10] = put(Words{0});       // where sets start, without high words
    header[11] = put(Doubles{2.5});
    header[12] = put(Words{1, 1, 1});
    geometry[3] = 3, geometry[4] = 1;
    // Seven doubles for each node: its number and six values.
    geometry[8] = put(Doubles{5, 0, 0, 0, 0, 0, 0, 7, 1, 0, 0, 0, 0, 0, 9, 2, 0, 0, 0, 0, 0});
    // The inner put runs first, so the table receives the position of the finished element record:
    // 10 attributes, then the nodes 5, 7 and 9.
    geometry[10] = put(Words{put(Words{1, 1, 1, 1, 0, 0, 0, 0, 4, 0, 5, 7, 9})});
    header[15] = put(geometry);
    rewrite(headerAt, header);

    const Int set = put(solution);
    rewrite(header[10], {set});
    // Turns a position in the file into one counted from the start of the set.
    const auto putInSet = [&](const auto& values) { return put(values) - set; };
    put(Doubles{2.5});
    put(Words(200));
    solution[7] = 1;
    // Two values each for the first and third node. The list of these nodes has no pointer and
    // must follow directly, as the value -8 must follow its list below.
    solution[10] = putInSet(Doubles{10, 11, 30, 31});
    put(Words{1, 3});                  // the nodes that have these values
    // Counted through all nodes: (2 - 1) * 2 degrees of freedom + 2 = 4.
    solution[12] = putInSet(Words{4}); // the second node's second degree of freedom
    put(Doubles{-8});
    constraints[0] = 1;
    // Node and degree of freedom share one word: 7 * 32 + 2 = 226. Here 7 is the node's number,
    // not its place in the list.
    constraints[1] = putInSet(Words{7 * 32 + 2});
    constraints[2] = putInSet(Doubles{1, 2, 3, 4});
    solution[14] = putInSet(constraints);
    // Items are numbered from 1, so index 3 is read back as item 4.
    items[3] = putInSet(Doubles{6, 7, 8});
    solution[11] = putInSet(Words{putInSet(items)});
    rewrite(set, solution);
    Int slot = 1;
    ASSERT_EQ(BINCLO(slot, "KEEP", work.data(), 4), 0);

    char titles[400], title[32], labels[128];
    Int n[12], dofs[32], nodes[20], attributes[10];
    double values[8], time = 0;
    ASSERT_EQ(RESRDBEGIN(unit, messages, name.c_str(), static_cast<Int>(name.size()), titles, title, n[0], n[1], dofs,
                         n[2], n[3], n[4], n[5], n[6], n[7], n[8], name.size(), 80, 32),
              0);
    RESRDGEOMBEGIN(n[0], n[1], n[2], n[3]);
    RESRDNODEBEGIN();
    EXPECT_EQ(RESRDNODE(3, values), 9);
    EXPECT_EQ(values[0], 2);
    RESRDELEMBEGIN();
    EXPECT_EQ(RESRDELEM(4, nodes, attributes), 3);
    EXPECT_EQ(nodes[2], 9);
    n[0] = n[1] = 1;
    ASSERT_EQ(RESRDSOLBEGIN(1, n[0], n[1], n[2], 0, time, titles, labels, 80, 4), 0);
    EXPECT_EQ(time, 2.5);
    RESRDDISPBEGIN();
    const double expected[][2] = {{10, 11}, {0x1p100, 0x1p100}, {30, 31}};
    for (Int i = 0; i < 3; ++i) {
        // Asks for nodes 5, 7 and 9. Node 7 is not among those with values and must give 2**100
        // for both degrees of freedom.
        EXPECT_EQ(RESRDDISP(5 + 2 * i, values), 2);
        EXPECT_EQ(values[0], expected[i][0]);
        EXPECT_EQ(values[1], expected[i][1]);
    }
    RESRDRFORBEGIN(n[0]);
    EXPECT_EQ(RESRDRFOR(7, 2, values[0]), 1);
    EXPECT_EQ(values[0], -8);
    RESRDBCBEGIN(constraints.data());
    RESRDFIXBEGIN(constraints.data(), n[0]);
    EXPECT_EQ(RESRDFIXOLD(7, 2, values), 4);
    EXPECT_EQ(values[3], 4);
    // Node 7 is constrained only in its second degree of freedom, so the first must yield no
    // values.
    EXPECT_EQ(RESRDFIXOLD(7, 1, values), 0);
    RESRDERESBEGIN();
    ASSERT_EQ(RESRDESTRBEGIN(4), 0);
    EXPECT_EQ(RESRDESTR(4, values), 3);
    EXPECT_EQ(values[2], 8);
    RESRDNSTRBEGIN(n[0]);
    EXPECT_EQ(n[0], 0) << "only long files have averaged values";
}

TEST_F(ResultFile, OpeningSaysWhatWentWrong) {
    constexpr Int notFound = 29, existsAlready = 10, cannotOpen = 30;
    EXPECT_EQ(readSmallFile(name).open, notFound);
    // A folder exists but cannot be opened as a file, which falls under the code for anything
    // else.
    EXPECT_EQ(readSmallFile(folder).open, cannotOpen);
    ASSERT_EQ(writeSmallFile(name), 0);
    std::vector<Int> work;
    EXPECT_EQ(open(2, 2, work), existsAlready);
    EXPECT_EQ(readSmallFile(name).open, 0) << "the file in the way is as it was";
}

TEST_F(ResultFile, AFileThatCannotBeWrittenWholeIsReported) {
    rlimit normal;
    getrlimit(RLIMIT_FSIZE, &normal);
    // Beyond the limit the system sends SIGXFSZ, which would end the test program; ignored, it
    // lets the write fail with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit of 1000 bytes is lowered. The hard one stays, so that the normal limit
    // can be set again.
    const rlimit tight{1000, normal.rlim_max};
    setrlimit(RLIMIT_FSIZE, &tight);
    const Long status = writeSmallFile(name);
    // Limit and handler are restored before the check, so that a failure can be reported and later
    // tests can write their files.
    setrlimit(RLIMIT_FSIZE, &normal);
    std::signal(SIGXFSZ, handler);
    EXPECT_EQ(status, 1);
}

TEST(Rundak, TextsAndNumbers) {
    Int word = 0;
    INEXC4("WIND", &word, 1);
    // The first character goes into the highest byte: 'W' is 0x57.
    EXPECT_EQ(word, 0x57494E44);
    // The low word counts as unsigned, so -1 stands for 0xFFFFFFFF and does not make the result
    // negative.
    EXPECT_EQ(LARGEINTGET(-1, 0), 4294967295);
    EXPECT_EQ(LENSTR("  \0 ", 4), 0);
    struct {
        const char* name;
        // 1 and 100 lie just outside the range that gets digits; a blank name gets none either and
        // reports 259.
        Int number;
        const char* expected;
        Int length;
    } names[] = {{"model", 1, "model", 5}, {"model", 2, "model02", 7}, {"model", 100, "model", 5}, {"", 2, "", 259}};
    for (const auto& test : names) {
        // The room is 260 characters; the '#' behind it must still be there afterwards.
        std::string name = test.name, numbered(261, '#'), expected = test.expected;
        name.resize(260, ' ');
        expected.resize(260, ' ');
        Int length = 0;
        NEW11(name.data(), test.number, numbered.data(), length, 260, 260);
        EXPECT_EQ(numbered, expected + "#");
        EXPECT_EQ(length, test.length);
    }
}
} // namespace
