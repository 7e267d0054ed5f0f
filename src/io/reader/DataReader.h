#pragma once

#include "io/reader/File.h"
#include "io/reader/Stream.h"

namespace trovfile {

// `elements` elements of a data set from `first` on, converted to T: int from integers, float and double from both
// precisions, char from characters, strings and logicals.
template <class T>
std::vector<T> readData(const Stream&, const Header&, size_t first, size_t elements);

} // namespace trovfile
