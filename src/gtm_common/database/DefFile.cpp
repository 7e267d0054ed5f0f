/*
 * Reads solver data files with checks on what they hold, and writes new ones that take their final
 * name only on commit. Each typed reader goes through one private template, which turns a missing
 * data set or a library error into a failure that names the data set. Checks of count, range and
 * order build on these readers, so that lists can be cut out of an array without further tests. A
 * new file grows under an unfinished path, and its writer is closed before the file is read back
 * or put in place.
 */
#include "gtm_common/database/DefFile.h"

#include "gtm_common/support/Program.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

#include <filesystem>

namespace gtm {

namespace fs = std::filesystem;

namespace {

constexpr solverfile::Format largeArrays{'l', '1'}; // a third of the time of the usual level, for a tenth more room

// The lock file is looked at before the library opens the path, so a file that is being written
// fails as locked whatever the library would say. A lock file that can't be read counts as empty
// text, which has no minus sign, and leaves the decision to the library.
trovfile::File openFile(const std::string& path) {
    // A writer's lock file holds -1, that of readers their number.
    if (readTextFile(path + ".lck").value_or("").find('-') != std::string::npos)
        failToOpen(path, true, "");
    try {
        return trovfile::File(path);
    } catch (const trovfile::Error& error) {
        failToOpen(path, error.code == trovfile::Error::locked, error.what());
    }
}

std::string describe(const std::string& problem, const DataSetName& name, const std::string& path) {
    return format("A problem was encountered with a Trov data file.\n\n%s\n\nWhat  = %s\nWhere = %s\nWhen  = %d\n\n"
                  "Primary file   = %s [open]\n",
                  problem, name.what, name.where, name.when, path);
}

} // namespace

DefFile::DefFile(const std::string& path) : file_(openFile(path)) {}

std::vector<DataSetName> DefFile::names() const {
    std::vector<DataSetName> names;
    for (const trovfile::DataSet& set : file_.sets())
        names.push_back({file_.name(set.what), file_.name(set.where), set.when});
    return names;
}

// Only WHEN is replaced. A name for which the file has no data set comes back as it was given.
DataSetName DefFile::latest(DataSetName name) const {
    if (const trovfile::DataSet* const set = file_.latest(name.what, name.where))
        name.when = set->when;
    return name;
}

// The callers pass the library call as `read`. A missing data set leaves the try block with the
// first reason and a library error replaces that reason, so both end in the same failure. `kind`
// is empty or ends in a blank, as it stands directly before "data set" in the message.
template <class Read>
auto DefFile::read(const DataSetName& name, const char* kind, Read read) const {
    std::string reason = "The file has no such data set.";
    try {
        if (const trovfile::DataSet* const set = file_.find(name.what, name.where, name.when))
            return read(*set);
    } catch (const trovfile::Error& error) {
        reason = error.what();
    }
    fail(GTM_U_UNABLE_TO_READ_DATASET, "DefFile_createError", "%s  IO library reported:\n\n%s\n",
         describe(format("Unable to read the requested %sdata set.", kind), name, path()), reason);
}

trovfile::Header DefFile::readHeader(const DataSetName& name) const {
    return read(name, "", [&](const auto& set) { return file_.header(set); });
}

std::vector<int> DefFile::readInts(const DataSetName& name, size_t count) const {
    std::vector<int> values = read(name, "int array ", [&](const auto& set) { return file_.integers(set); });
    checkCount(name, values.size(), count);
    return values;
}

std::vector<float> DefFile::readFloats(const DataSetName& name) const {
    return read(name, "float array ", [&](const auto& set) { return file_.floats(set); });
}

std::vector<double> DefFile::readDoubles(const DataSetName& name, size_t count) const {
    std::vector<double> values = read(name, "double array ", [&](const auto& set) { return file_.doubles(set); });
    checkCount(name, values.size(), count);
    return values;
}

std::vector<char> DefFile::readChars(const DataSetName& name) const {
    return read(name, "char array ", [&](const auto& set) { return file_.characters(set); });
}

Names DefFile::readStrings(const DataSetName& name, size_t count) const {
    Names texts = read(name, "string array ", [&](const auto& set) { return file_.strings(set); });
    checkCount(name, texts.size(), count);
    return texts;
}

// Gives an empty text also for a data set without any texts. One that exists but can't be read as
// strings still fails.
std::string DefFile::findString(const DataSetName& name) const {
    const Names texts = has(name) ? readStrings(name) : Names();
    return texts.empty() ? "" : yol::StringUtilities::removeWhitespace(texts[0]);
}

// Both ends belong to the range. The count is checked first, so a caller that asks for 1 value can
// take element 0 without a test.
std::vector<int> DefFile::readNumbers(const DataSetName& name, int low, int high, size_t count) const {
    std::vector<int> numbers = readInts(name, count);
    for (const int number : numbers)
        if (number < low || number > high)
            refuse(name, format("The number %d is not in the range [%d, %d].", number, low, high));
    return numbers;
}

// A damaged count is caught before anything loops by it: in a file with 40 data sets only 0 to 40
// pass.
int DefFile::readCountOfParts(const DataSetName& name) const {
    return readNumbers(name, 0, static_cast<int>(file_.sets().size()), 1)[0];
}

// There is one offset more than owners, since each list ends where the next begins. With base 1, 3
// owners and 5 values, the offsets 1, 3, 3, 6 lie in the range [1, 6] and become 0, 2, 2, 5: lists
// of 2, 0 and 3 entries. anyCount is passed on as it is, because SIZE_MAX + 1 would wrap to 0.
std::vector<int> DefFile::readOffsets(const DataSetName& name, size_t owners, int base, size_t values) const {
    std::vector<int> offsets =
        readNumbers(name, base, base + static_cast<int>(values), owners == anyCount ? anyCount : owners + 1);
    // Equal neighbours pass, as they stand for an owner without entries. A descending pair would
    // make a list end before it begins.
    if (offsets.empty() || !std::ranges::is_sorted(offsets))
        refuse(name, "The offsets are not in ascending order.");
    for (int& offset : offsets)
        offset -= base;
    return offsets;
}

Lists DefFile::readLists(const DataSetName& values, const DataSetName& offsets, size_t owners, int base,
                         int items) const {
    // With 4 items and base 1 the numbers 1 to 4 pass and become 0 to 3, so they can serve as
    // indices. Without items the range is [1, 0], which refuses any number.
    std::vector<int> numbers = readNumbers(values, base, items - 1 + base);
    for (int& number : numbers)
        number -= base;
    const std::vector<int> starts = readOffsets(offsets, owners, base, numbers.size());
    Lists lists;
    // The offsets were checked against the size of `numbers`, so these iterators stay inside it.
    // `starts` has at least one entry and yields one list fewer than it has entries.
    for (size_t i = 0; i + 1 < starts.size(); ++i)
        lists.emplace_back(numbers.begin() + starts[i], numbers.begin() + starts[i + 1]);
    return lists;
}

// The environment variable comes before the file and must give at least two numbers, while one is
// enough for the release stored in the file. An invalid variable is reported and then passed over.
std::optional<std::array<int, 3>> DefFile::getVersion() const {
    std::array<int, 3> version{};
    // Returns how many numbers were found. Parts that the text lacks stay 0, so "7.2" gives 7, 2,
    // 0. The width of 9 digits keeps each number within an int.
    const auto scan = [&](const std::string& text) {
        version = {};
        return std::sscanf(text.c_str(), "%9d.%9d.%9d", &version[0], &version[1], &version[2]);
    };
    if (const std::optional<std::string> given = Program::readEnvironmentVariable("GTM_DEFFILE_VERSION")) {
        if (scan(*given) >= 2)
            return version;
        publish(
            GTM_W_INVALID_INPUT_IGNORED, "DefFile_getVersion",
            "The value of the environment variable GTM_DEFFILE_VERSION is invalid\nand has been ignored.\n\nIt "
            "should consist of the major, minor and point release numbers\nseparated by full stops, e.g. "
            "\"major.minor.point\". The point\nrelease number is optional and defaults to zero if it is omitted.\n");
    }
    if (has({"G/CRELNO"}))
        return scan(findString({"G/CRELNO"})) >= 1 ? std::optional(version) : std::nullopt;
    // Without a stored release, a count of 2 or more here stands for 5.5.0. Otherwise the version
    // is unknown.
    if (has({"G/NZN"}) && readCount({"G/NZN"}) >= 2)
        return {{5, 5, 0}};
    return {};
}

// Comes after the read, as the size is known only then.
void DefFile::checkCount(const DataSetName& name, size_t found, size_t expected) const {
    if (expected != anyCount && found != expected)
        refuse(name, format("The data set holds %d values where %d are expected.", found, expected));
}

void DefFile::refuse(const DataSetName& name, const std::string& problem) const {
    fail(GTM_U_INVALID_INPUT, "DefFile_createError", "%s", describe(problem, name, path()));
}

NewDefFile::NewDefFile(const std::string& path) : path_(path) {
    if (std::error_code error; fileExists(path_) && !fs::is_regular_file(path_, error))
        failToOpen(path, false, "It is not a regular file.");
    try {
        replacement_.emplace(path);
        unfinished_ = replacement_->getUnfinishedPath();
        // The names are registered before the writer makes its files, so that a signal finds them
        // at any point from then on. The folder needs rmdir, which the signal handler calls once
        // it has unlinked the files.
        removers_[0].emplace(unfinished_);
        removers_[1].emplace(unfinished_ + ".lck");
        removers_[2].emplace(fs::path(unfinished_).parent_path());
        fs::remove(unfinished_); // the writer makes it
        writer_.emplace(unfinished_, largeArrays);
    } catch (const yol::Error& error) {
        failToOpen(path, false, error.getMessage());
    }
}

// The name is recorded only after the write has succeeded, and copyDatasets() relies on that
// record. Steps that concern the whole file pass "*" for WHAT and WHERE, since the message needs a
// name. It shows the final path, not the unfinished one.
void NewDefFile::guarded(const DataSetName& name, const char* kind, const std::function<void()>& write) {
    try {
        write();
    } catch (const yol::Error& error) {
        fail(GTM_U_UNABLE_TO_WRITE_DATASET, "DefFile_createError", "%s  IO library reported:\n\n%s\n",
             describe(format("Unable to write the requested %sdata set.", kind), name, path_), error.getMessage());
    }
    written_.emplace(name.what, name.where, name.when);
}

void NewDefFile::write(const DataSetName& name, std::span<const int> values, int recordLength) {
    guarded(name, "int array ", [&] { writer_->write(name, values, recordLength); });
}

void NewDefFile::write(const DataSetName& name, std::span<const float> values, int recordLength) {
    guarded(name, "float array ", [&] { writer_->write(name, values, recordLength); });
}

void NewDefFile::write(const DataSetName& name, std::span<const double> values, int recordLength) {
    guarded(name, "double array ", [&] { writer_->write(name, values, recordLength); });
}

void NewDefFile::writeChars(const DataSetName& name, std::string_view characters) {
    guarded(name, "char array ", [&] { writer_->writeBytes(name, characters); });
}

void NewDefFile::writeStrings(const DataSetName& name, const Names& texts) {
    guarded(name, "string array ", [&] { writer_->writeStrings(name, texts); });
}

void NewDefFile::writeIoStrings(const DataSetName& name, const Names& texts) {
    guarded(name, "IO string array ", [&] { writer_->writeSlots(name, texts); });
}

// What was written before the copy wins over a data set of the source with the same WHAT, WHERE
// and WHEN, so replacements have to be written first. isWanted isn't asked about those.
void NewDefFile::copyDatasets(const std::string& source, const std::function<bool(const DataSetName&)>& isWanted) {
    guarded({"*", "*"}, "", [&] {
        writer_->copyFrom(source, [&](const DataSetName& name) {
            return !written_.contains({name.what, name.where, name.when}) && isWanted(name);
        });
    });
}

// The writer has to be closed first, as openFile() refuses a file whose lock file shows a writer.
// The DefFile lives only until the callback returns, so that it is gone when the writer opens the
// file again; the callback must not keep a reference to it.
void NewDefFile::readBack(const std::function<void(const DefFile&)>& read) {
    guarded({"*", "*"}, "", [&] { writer_->close(); });
    read(DefFile(unfinished_));
    guarded({"*", "*"}, "", [&] { writer_.emplace(unfinished_, largeArrays); });
}

// A failure to close ends the commit before the replacement is touched, so an incomplete file
// never takes the final name.
void NewDefFile::commit() {
    guarded({"*", "*"}, "", [&] { writer_->close(); });
    try {
        replacement_->commit();
    } catch (const yol::Error& error) {
        fail(GTM_U_INVALID_INPUT, "DefFile_close", "%s\n", error.getMessage());
    }
}

} // namespace gtm
