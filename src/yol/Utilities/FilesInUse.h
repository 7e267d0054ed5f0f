#pragma once

#include <string>

namespace yol {

// Files that the program still reads from, such as loaded results: FileReplacement gives them no new contents.
void protectFiles(bool (*isInUse)(const std::string& path)); // null: there are none
void checkMayChange(const std::string& path);                // throws yol::file::error

} // namespace yol
