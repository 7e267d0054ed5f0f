#pragma once

#include "io/ErrorReporting.h"

#include <cstdint>

namespace solverfile {

constexpr int slotLength = 80;        // characters of a text slot, its closing zero included
constexpr int maximumAttributes = 20; // of one data set
constexpr int typeTextLength = 256;

using TextSlot = char[slotLength];

enum class ElementType : int { STRI, CHAR, INTR, REAL, DBLE, LOGL };
constexpr int elementTypes = 6;

// The contents of data sets in memory: one array and one count for each element type. The arrays belong to the caller,
// who may also point the counts at integers of his own; an array or count that is null isn't supplied.
struct IO_data {
    int64_t* offsetarray = nullptr; // positions and lengths of located data sets
    int32_t* numoffset = &counts_[elementTypes];
    TextSlot* stringarray = nullptr;
    int32_t* numstring = &counts_[0];
    char* chararray = nullptr;
    int32_t* numchar = &counts_[1];
    int32_t* intrarray = nullptr;
    int32_t* numintr = &counts_[2];
    float* realarray = nullptr;
    int32_t* numreal = &counts_[3];
    double* dblearray = nullptr;
    int32_t* numdble = &counts_[4];
    char* loglarray = nullptr;
    int32_t* numlogl = &counts_[5];

    IO_data() = default;
    IO_data(const IO_data&) = delete;
    IO_data& operator=(const IO_data&) = delete;

    char* array(ElementType type) const;
    void setArray(ElementType type, char* array);
    int32_t* count(ElementType type) const;

  private:
    int32_t counts_[elementTypes + 1] = {};
};

constexpr int elementSize(ElementType type) {
    constexpr int sizes[elementTypes] = {slotLength, 1, 4, 4, 8, 1};
    return sizes[static_cast<int>(type)];
}

// A data set's name and description. The pointers show into the record's own storage; callers may point them elsewhere,
// at arrays of the same size.
struct IO_header {
    char* what = what_;
    char* where = where_;
    int32_t* when = &when_;
    int32_t* nattrb = &nattrb_; // number of attributes
    TextSlot* attrbs = attrbs_;
    int32_t* nstrct = &nstrct_;           // number of records
    char* istrct = istrct_;               // data type of one record, such as "INTR" or "STRC{REAL:3}"
    int32_t* blockfactor = &blockfactor_; // records in each compressed unit

    IO_header() = default;
    IO_header(std::string_view what, std::string_view where, int32_t when);
    IO_header(const IO_header&) = delete;
    IO_header& operator=(const IO_header&) = delete;

    void setName(std::string_view what, std::string_view where, int32_t when);

  private:
    TextSlot what_ = {};
    TextSlot where_ = {};
    int32_t when_ = 0;
    int32_t nattrb_ = 0;
    TextSlot attrbs_[maximumAttributes] = {};
    int32_t nstrct_ = 0;
    char istrct_[typeTextLength] = {};
    int32_t blockfactor_ = 1;
};

// Copies a text into a field of `size` characters, cut to fit and closed by a zero.
void copyText(std::string_view text, char* field, size_t size);

// Arrays from malloc, for callers that don't know the size before the library has told it. iodata_alloc_arrays makes
// each array as long as its count says and frees those whose count is 0.
int iodata_alloc_arrays(const ErrorCallback& callback, IO_data& data);
void iodata_free_arrays(IO_data& data);
int iodata_set_chars(const ErrorCallback& callback, IO_data& data, std::string_view text);

// Bytes of all arrays present.
int64_t iodata_size(const IO_data& data);
void iodata_print(const ErrorCallback& callback, const IO_data& data);
// Makes a record that shows the same arrays with counts of its own.
void iodata_view(IO_data& view, const IO_data& source);

} // namespace solverfile
