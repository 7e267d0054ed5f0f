#pragma once

#include <string_view>

namespace yol {

// Whether the contents of a file begin as a picture does and, where its format tells, also reach to its end.
bool isWholePicture(std::string_view contents);

} // namespace yol
