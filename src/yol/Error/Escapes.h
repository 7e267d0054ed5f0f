#pragma once

#include <string>
#include <string_view>

namespace yol {

// Any text as one field of a line in which tabs stand between the fields, and back: a backslash is doubled, and tabs
// and line breaks are written as in C.
std::string withEscapes(std::string_view text);
std::string withoutEscapes(std::string_view field);

} // namespace yol
