#pragma once

#include "io/reader/File.h"
#include "io/reader/Stream.h"

namespace trovfile {

// All elements of a data set, converted to T: int from integers, float and double from both precisions, char from
// characters, strings and logicals.
template <class T>
std::vector<T> readData(const Stream&, const Header&);

} // namespace trovfile
