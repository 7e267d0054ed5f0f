#pragma once

#include <string>
#include <string_view>

namespace yol {

// Writes a whole file so that a crash or a full disk leaves the old one: a new file takes its place at the end. A link
// keeps pointing to its file, and a device is written to. Throws yol::file::error.
void replaceFileContents(const std::string& path, std::string_view contents);

} // namespace yol
