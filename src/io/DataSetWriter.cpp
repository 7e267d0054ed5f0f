/*
 * Turns arrays and texts into data sets of one file, and failures into exceptions. The write
 * functions choose an element type and pass on to writeArray, which fills the header, picks a
 * format and calls write_dataset. attributes_ waits for the next data set and is emptied there;
 * messages_ gathers what the callback receives and goes into the exception text. The file is
 * opened by the constructor, and close has to be called for a failure in closing to be thrown.
 */
#include "io/DataSetWriter.h"

#include "io/DataSet.h"
#include "io/FileIndex.h"
#include "yol/Exception/Exceptions.h"

#include <climits>
#include <cstdlib>

namespace solverfile {

namespace {

// Also stands in when bytes must not be written as text, so it has to remain a binary format.
constexpr Format smallArrays{'u', '5'};

} // namespace

DataSetWriter::DataSetWriter(const std::string& fileName, Format largeArrays)
    : fileName_(fileName), largeArrays_(largeArrays) {
    // Captures this, so the writer must stay at its address while the file can report. Messages
    // add up over the calls.
    const auto collect = [this](std::string_view message) { messages_ += message; };
    if (ii_open_file(file_, fileName, "w", collect))
        fail("opened");
}

DataSetWriter::~DataSetWriter() = default;

void DataSetWriter::write(const DataSetName& name, std::span<const int32_t> values, int recordLength) {
    writeArray(name, ElementType::INTR, values.data(), values.size(), recordLength);
}

void DataSetWriter::write(const DataSetName& name, std::span<const float> values, int recordLength) {
    writeArray(name, ElementType::REAL, values.data(), values.size(), recordLength);
}

void DataSetWriter::write(const DataSetName& name, std::span<const double> values, int recordLength) {
    writeArray(name, ElementType::DBLE, values.data(), values.size(), recordLength);
}

void DataSetWriter::writeCharacters(const DataSetName& name, std::string_view text) {
    writeArray(name, ElementType::CHAR, text.data(), text.size(), 0);
}

void DataSetWriter::writeBytes(const DataSetName& name, std::string_view bytes) {
    // A formatted text ends at its first zero byte, so these are always binary.
    writeArray(name, ElementType::CHAR, bytes.data(), bytes.size(), 0, Encoding::binary);
}

void DataSetWriter::writeStrings(const DataSetName& name, const std::vector<std::string>& texts) {
    std::string packed;
    for (const std::string& text : texts)
        packed.append(text).push_back('\0');
    // Must precede writeBytes, which uses up the attributes. The texts "a" and "bc" make 5 packed
    // bytes, each text closed by a zero.
    attributes_.push_back("t=s");
    writeBytes(name, packed);
}

void DataSetWriter::writeSlots(const DataSetName& name, const std::vector<std::string>& texts) {
    std::vector<std::array<char, slotLength>> slots(texts.size());
    for (size_t i = 0; i < texts.size(); ++i) {
        if (texts[i].size() >= slotLength)
            throw yol::file::error("\"" + texts[i] + "\" is too long: names may have 79 characters.");
        copyText(texts[i], slots[i].data(), slotLength);
    }
    writeArray(name, ElementType::STRI, slots.data(), slots.size(), 0);
}

void DataSetWriter::writeArray(const DataSetName& name, ElementType type, const void* values, size_t count,
                               int recordLength, Encoding encoding) {
    // In the order of ElementType, whose value is the index.
    constexpr const char* typeNames[elementTypes] = {"STRI", "CHAR", "INTR", "REAL", "DBLE", "LOGL"};
    constexpr size_t largeBytes = 100000;
    const std::string typeName = typeNames[static_cast<int>(type)];
    // With a recordLength of 3, 12 REAL values give 4 records of type STRC{REAL:3}, while the data
    // count stays 12. A length of 0 makes each value its own record.
    const size_t records = recordLength > 0 ? count / recordLength : count;
    // The counts are stored in 32 bits, so this comes before the casts below.
    if (count > INT_MAX)
        fail("extended by " + name.what + " (too many values for one data set)");

    IO_header header(name.what, name.where, name.when);
    copyText(recordLength > 0 ? "STRC{" + typeName + ":" + std::to_string(recordLength) + "}" : typeName, header.istrct,
             typeTextLength);
    *header.nstrct = static_cast<int32_t>(records);
    *header.nattrb = static_cast<int32_t>(attributes_.size());
    for (size_t i = 0; i < attributes_.size(); ++i)
        copyText(attributes_[i], header.attrbs[i], slotLength);
    attributes_.clear();

    IO_data data;
    data.setArray(type, static_cast<char*>(const_cast<void*>(values))); // only read from
    *data.count(type) = static_cast<int32_t>(count);

    // The limit counts bytes, not values: 12500 doubles reach 100000 and get the format for large
    // arrays, 12499 don't.
    Format format = count * elementSize(type) >= largeBytes ? largeArrays_ : smallArrays;
    format = Format::fromEnvironment().value_or(format);
    // Comes after the environment's choice, which may be a text format and would otherwise win.
    if (encoding == Encoding::binary && format.isText())
        format = smallArrays;
    if (write_dataset(format, header, data, *file_))
        fail("extended by " + name.what + " at " + name.where);
}

void DataSetWriter::copyFrom(const std::string& source, const std::function<bool(const DataSetName&)>& isWanted) {
    std::unique_ptr<IifHandle> from;
    // Sharing the callback puts messages about the source into this writer's exceptions too.
    if (ii_open_file(from, source, "r", file_->callback))
        fail("extended by the data sets of " + source);
    from->index.invalidateSuperseded();
    // The order of the conditions matters: isWanted sees valid entries alone, and the seek sets
    // the position from which copy_dataset reads. Data sets copied before a failure are not
    // removed here.
    for (const DatasetLocation& entry : from->index.entries())
        if (entry.isValid && isWanted({entry.what, entry.where, entry.when}) &&
            (!seekTo(from->stream, entry.location) || copy_dataset(entry.what, entry.where, entry.when, *file_, *from)))
            fail("extended by " + entry.what + " at " + entry.where + " of " + source);
}

// A name that isn't in the index is no error.
void DataSetWriter::erase(const DataSetName& name) {
    if (file_->index.find(name.what, name.where, name.when).empty())
        return;
    if (delete_ds(IO_header(name.what, name.where, name.when), *file_))
        fail("freed of " + name.what + " at " + name.where);
}

void DataSetWriter::close() {
    if (ii_close_file(file_))
        fail("closed");
}

// Always throws, so callers need no return behind it. The action completes the sentence, as in
// "could not be opened".
void DataSetWriter::fail(const std::string& action, const yol::CodePlace& place) {
    throw yol::file::error("The file " + fileName_ + " could not be " + action + ".\n" + messages_, place);
}

} // namespace solverfile
