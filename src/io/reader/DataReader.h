#pragma once

#include "io/reader/File.h"
#include "io/reader/Stream.h"

namespace trovfile {

// `elements` elements of a data set from `first` on, as a std::vector of int from integers, float and double from both
// precisions, char from characters, strings and logicals; or as yol::FieldValues.
template <class List>
List readData(const Stream&, const Header&, size_t first, size_t elements);

} // namespace trovfile
