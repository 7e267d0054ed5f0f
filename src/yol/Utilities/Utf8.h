#pragma once

#include <string>
#include <string_view>

namespace yol {

bool isUtf8(std::string_view text);

// Files of older programs, and those of spreadsheets, often hold Latin letters of one byte each. Their texts become
// UTF-8; what is that already stays as it is, but for the mark that some put in front.
std::string toUtf8(std::string text);

} // namespace yol
