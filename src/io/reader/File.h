#pragma once

#include "yol/Utilities/FieldValues.h"

#include <climits>
#include <cstdint>
#include <memory>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

// Fast reading of the solver's data files: containers of named data sets with an index at the end.
namespace trovfile {

// Why a file or data set can't be read. Up to 31 the codes are those of the solver file library.
struct Error : std::runtime_error {
    enum Code {
        couldNotOpen = 1,
        readFailed = 10,
        badHeader = 12,
        notFound = 13,
        badFormat = 15,
        corrupt = 20,
        locked = 21,
        badCompression = 23,
        notConvertible = 27,
        outOfMemory = 28,
        fileChanged = 45
    };
    Error(int code, const std::string& message) : std::runtime_error(message), code(code) {}
    int code;
};

// One line of the index: data set WHAT at location WHERE and time level WHEN.
struct DataSet {
    uint32_t what = 0, where = 0; // ids: File::name
    int when = 0;
    int64_t location = 0; // byte position
    int64_t length = 0;
};

enum class Element : uint8_t { string, character, integer, real, real64, logical, mixed };

// What a data set says about its data.
struct Header {
    std::string what, where;
    int when = 0;
    std::vector<std::string> attributes; // "KEY=value"
    std::string dataType;
    Element element = Element::mixed; // mixed: records of several types, which can't be read here
    int64_t count = 0;                // elements in a record; characters of a string
    int64_t records = 0;

    char format = 0; // F text; u, l little-endian; U, L big-endian
    char level = 0;  // the digit of compressible data sets
    int64_t blockFactor = 1;
    int64_t dataBegin = 0, dataEnd = 0; // byte positions

    size_t size() const { return size_t(records) * size_t(count); }
    // The text behind "key="; empty when there is none.
    std::string_view attribute(std::string_view key) const;
};

// An open data file.
//
//     trovfile::File file("duct.res");
//     if (const trovfile::DataSet* set = file.find("V/PRESSURE", "ZN1/VX", 100))
//         yol::FieldValues pressure = file.fieldValues(*set);
//
// Opening reads the index alone, in one piece; a missing or outdated index is made anew in memory by a walk over the
// data sets. A read takes one data set, in parallel, straight into the result, and checks all it relies on: no file can
// make it crash, hang or take more memory than its data need. Holds no lock file. All failures throw Error.
class File {
  public:
    explicit File(const std::string& path);
    ~File();
    File(File&&) noexcept;
    File& operator=(File&&) noexcept;

    const std::string& path() const;
    // The index was made anew: the file was not closed properly.
    bool isRecovered() const;
    // Size or modification time differ from those at opening. Reads then fail with fileChanged.
    bool hasChanged() const;
    // Gives the file handle back; the next read takes a new one.
    void closeWhileIdle();

    // All data sets, those of one WHAT together, then those of one WHERE, by ascending WHEN.
    std::span<const DataSet> sets() const;
    std::span<const DataSet> sets(std::string_view what) const;
    std::span<const DataSet> sets(std::string_view what, std::string_view where) const;
    // Null when there is none.
    const DataSet* find(std::string_view what, std::string_view where, int when) const;
    // The one with the greatest WHEN not above `when`.
    const DataSet* latest(std::string_view what, std::string_view where, int when = INT_MAX) const;
    const std::string& name(uint32_t id) const;

    Header header(const DataSet&) const;

    // The data as one list, record after record.
    std::vector<int> integers(const Header&) const;
    std::vector<float> floats(const Header&) const;    // of single or double precision
    yol::FieldValues fieldValues(const Header&) const; // the same, faster for many values
    std::vector<double> doubles(const Header&) const;
    std::vector<char> characters(const Header&) const;
    // Texts ended by zero bytes in character data, or fixed-width strings without trailing blanks.
    std::vector<std::string> strings(const Header&) const;

    // Does another file's data set hold the same? Compressed data are compared as they are.
    bool isEqual(const DataSet&, const File& other, const DataSet& theirs) const;

    // Some of the elements; of compressed data, the blocks that hold them are read.
    std::vector<int> integers(const Header&, size_t first, size_t count) const;

    std::vector<int> integers(const DataSet& set) const { return integers(header(set)); }
    std::vector<float> floats(const DataSet& set) const { return floats(header(set)); }
    yol::FieldValues fieldValues(const DataSet& set) const { return fieldValues(header(set)); }
    std::vector<double> doubles(const DataSet& set) const { return doubles(header(set)); }
    std::vector<char> characters(const DataSet& set) const { return characters(header(set)); }
    std::vector<std::string> strings(const DataSet& set) const { return strings(header(set)); }

  private:
    struct Contents;
    std::unique_ptr<Contents> contents_;
};

} // namespace trovfile
