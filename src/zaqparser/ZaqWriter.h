#pragma once

#include "zaqparser/ZaqHandle.h"

// Writes the tree of a handle as lines of command text, which parse back into the same tree.
namespace zaqapilt {

// One object as it is held, with its header and END; of "/" all that it contains.
Error getObjectZAQH(const zaqHandle& handle, std::string_view path, Texts& lines, bool includeLibrary);

// What an object contains, for people: parameters first, then objects by the "Output Ordering Priority" of their type
// below /RULES and by name, without libraries. Lines longer than the width are continued; 0: never.
Error getFormattedZAQ(const zaqHandle& handle, std::string_view path, std::size_t width, Texts& lines);

Error zaqWrapLine(std::string_view line, std::size_t width, Texts& lines); // appends

} // namespace zaqapilt
