#pragma once

#include <string>
#include <string_view>

namespace yol {

bool isUtf8(std::string_view text);

// Editors on Windows put a mark in front of UTF-8.
std::string_view withoutMark(std::string_view text);

// Files of older programs, and those of spreadsheets, often hold Latin letters of one byte each. Their texts become
// UTF-8; what is that already only loses its mark.
std::string toUtf8(std::string text);

// Windows writes "Unicode" texts in UTF-16, which begin with a mark of two bytes.
bool isUtf16(std::string_view contents);
std::string utf16ToUtf8(std::string_view contents);

} // namespace yol
