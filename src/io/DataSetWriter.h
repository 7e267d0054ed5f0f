#pragma once

#include "io/IifHandle.h"
#include "io/IoData.h"
#include "yol/Exception/Exceptions.h"

#include <memory>
#include <span>
#include <string>
#include <vector>

namespace solverfile {

// Names one data set of a file: WHAT is stored, WHERE it belongs ("EVERY" the whole file, "ZN1/VX" the vertices of zone
// 1), and WHEN (0 for what doesn't change).
struct DataSetName {
    std::string what;
    std::string where = "EVERY";
    int32_t when = 0;
};

// Writes data sets to a solver file from ordinary arrays and texts:
//
//     DataSetWriter file("case.res");
//     file.write({"G/NVX", "ZN1"}, 12);
//     file.write({"G/CRDVX", "ZN1/VX"}, coordinates, 3); // records of three doubles
//     file.close();
//
// TROV_FORMAT in the environment overrides the formats. Failures throw yol::file::error with the library's messages.
class DataSetWriter {
  public:
    // Adds to the file, or makes it. Arrays of at least a block are written in the format given, shorter ones in "u5".
    explicit DataSetWriter(const std::string& fileName, Format largeArrays = {'l', '5'});
    ~DataSetWriter();

    // Attributes ("KEY=value") that the next data set carries.
    void setAttributes(std::vector<std::string> attributes) { attributes_ = std::move(attributes); }

    void write(const DataSetName& name, int32_t value) { write(name, std::span(&value, 1)); }
    void write(const DataSetName& name, std::span<const int32_t> values, int recordLength = 0);
    void write(const DataSetName& name, std::span<const float> values, int recordLength = 0);
    void write(const DataSetName& name, std::span<const double> values, int recordLength = 0);

    void writeCharacters(const DataSetName& name, std::string_view text);
    // Characters among which there may be zeros.
    void writeBytes(const DataSetName& name, std::string_view bytes);
    // Texts of any length.
    void writeStrings(const DataSetName& name, const std::vector<std::string>& texts);
    // Texts of fewer than 80 characters, in slots of that size.
    void writeSlots(const DataSetName& name, const std::vector<std::string>& texts);

    // Adds the wanted data sets of another file, as they are stored there.
    void copyFrom(const std::string& source, const std::function<bool(const DataSetName&)>& isWanted);

    // Removes a data set; nothing happens when there is none.
    void erase(const DataSetName& name);

    // Writes the index. The destructor does it too, but can't tell of a failure.
    void close();

  private:
    enum class Encoding { asChosen, binary };
    void writeArray(const DataSetName& name, ElementType type, const void* values, size_t count, int recordLength,
                    Encoding encoding = Encoding::asChosen);
    [[noreturn]] void fail(const std::string& action, const yol::CodePlace& place = yol::CodePlace::current());

    std::string fileName_;
    std::string messages_;
    std::unique_ptr<IifHandle> file_;
    Format largeArrays_;
    std::vector<std::string> attributes_;
};

} // namespace solverfile
