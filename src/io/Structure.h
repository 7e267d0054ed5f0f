#pragma once

#include "io/Format.h"
#include "io/IoData.h"

#include <vector>

namespace solverfile {

constexpr int IO_MAXENT = 40; // items of one record

// What one record of a data set holds, read from its data-type text: "REAL" is one value, "STRC{INTR:2 REAL:3}" two
// integers and three floats. Texts count their characters.
struct Structure {
    struct Item {
        ElementType type;
        int32_t count;
    };
    std::vector<Item> items;

    bool isSingle() const { return items.size() == 1; }
    // Array elements that one record takes; a text takes one slot whatever its length.
    int64_t perRecord(ElementType type) const;
};

int parseStructure(const ErrorCallback& callback, std::string_view text, Structure& structure);

// Bytes of one record of several items: its room in a binary block, or the longest line of text.
int64_t structure_sizes(const Structure& structure, Format format);

// Checks that the arrays have room for the records. When one hasn't, the result is IO_MEMORY_ERR; the counts always
// say what is needed afterwards, so callers can ask with empty arrays, allocate and call again.
int check_memory(const ErrorCallback& callback, int64_t records, std::string_view type, IO_data& data);

// Copies records of one type into arrays of another: the same items, but floats of either precision. `converts` tells
// whether the types differ; when they don't, nothing is copied. With 0 records the types are only compared.
int convert_data(const ErrorCallback& callback, int64_t records, std::string_view storedType,
                 std::string_view wantedType, bool* converts, const IO_data& source, IO_data& destination);

// Moves the arrays of a view on by some records.
void move_datapoints(IO_data& view, const Structure& structure, int64_t records);

// Where an element of a record lies in the arrays.
struct ElementPosition {
    ElementType type;
    int64_t index;
};
ElementPosition ii_strct_position(const Structure& structure, int64_t record, int64_t element);

} // namespace solverfile
