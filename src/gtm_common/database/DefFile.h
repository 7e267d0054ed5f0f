#pragma once

#include "gtm_common/database/Files.h"
#include "gtm_common/support/Errors.h"
#include "io/DataSetWriter.h"
#include "io/reader/File.h"
#include "yol/Utilities/FileContents.h"

#include <set>

namespace gtm {

using solverfile::DataSetName;
using Lists = std::vector<std::vector<int>>;

// A solver data file to read from. A data set that is missing, damaged or not as expected fails with its name.
class DefFile {
  public:
    static constexpr size_t anyCount = SIZE_MAX;

    explicit DefFile(const std::string& path);

    const std::string& path() const { return file_.path(); }
    std::vector<DataSetName> names() const;
    bool has(const DataSetName& name) const { return file_.find(name.what, name.where, name.when); }
    // The name with the greatest WHEN that the file has.
    DataSetName latest(DataSetName name) const;

    trovfile::Header readHeader(const DataSetName& name) const;
    std::vector<int> readInts(const DataSetName& name, size_t count = anyCount) const;
    std::vector<float> readFloats(const DataSetName& name) const;
    std::vector<double> readDoubles(const DataSetName& name, size_t count = anyCount) const;
    std::vector<char> readChars(const DataSetName& name) const;
    Names readStrings(const DataSetName& name, size_t count = anyCount) const;
    // The first text, without white space around it; empty when the data set is missing.
    std::string findString(const DataSetName& name) const;

    // Numbers from `low` to `high`.
    std::vector<int> readNumbers(const DataSetName& name, int low, int high, size_t count = anyCount) const;
    int readCount(const DataSetName& name) const { return readNumbers(name, 0, INT_MAX, 1)[0]; }
    // Of things that have data sets of their own, so that there can't be more of them than of those.
    int readCountOfParts(const DataSetName& name) const;
    // Where the lists of the owners begin among `values` entries, and where the last one ends. The file counts from
    // `base`, the result from 0.
    std::vector<int> readOffsets(const DataSetName& name, size_t owners, int base, size_t values) const;
    // For each owner its numbers of `items` things, also from 0.
    Lists readLists(const DataSetName& values, const DataSetName& offsets, size_t owners, int base, int items) const;

    // Major, minor and point release of the program that wrote the file, or what GTM_DEFFILE_VERSION says.
    std::optional<std::array<int, 3>> getVersion() const;

    [[noreturn]] void refuse(const DataSetName& name, const std::string& problem) const;

  private:
    template <class Read>
    auto read(const DataSetName& name, const char* kind, Read read) const;
    void checkCount(const DataSetName& name, size_t found, size_t expected) const;

    trovfile::File file_;
};

// A solver data file to write. It takes the place of any file of its name only when it is complete.
class NewDefFile {
  public:
    explicit NewDefFile(const std::string& path);

    // Attributes ("KEY=value") of the next data set.
    void setAttributes(Names attributes) { writer_->setAttributes(std::move(attributes)); }

    void write(const DataSetName& name, int value) { write(name, std::span<const int>(&value, 1)); }
    void write(const DataSetName& name, std::span<const int> values, int recordLength = 0);
    void write(const DataSetName& name, std::span<const float> values, int recordLength = 0);
    void write(const DataSetName& name, std::span<const double> values, int recordLength = 0);
    void writeChars(const DataSetName& name, std::string_view characters);
    void writeStrings(const DataSetName& name, const Names& texts);
    void writeIoStrings(const DataSetName& name, const Names& texts); // of at most 79 characters

    // Adds the wanted data sets of another file, but none that has been written.
    void copyDatasets(const std::string& source, const std::function<bool(const DataSetName&)>& isWanted);

    // Shows what has been written so far.
    void readBack(const std::function<void(const DefFile&)>& read);

    void commit();

  private:
    void guarded(const DataSetName& name, const char* kind, const std::function<void()>& write);

    const std::string path_;
    std::optional<yol::FileReplacement> replacement_;
    std::string unfinished_;
    std::optional<FileRemover> removers_[3]; // of the unfinished file, its lock file and their folder
    std::optional<solverfile::DataSetWriter> writer_;
    std::set<std::tuple<std::string, std::string, int>> written_;
};

} // namespace gtm
