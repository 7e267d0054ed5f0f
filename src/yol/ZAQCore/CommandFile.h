#pragma once

#include <string>
#include <string_view>

namespace yol {

// The block that begins every state and session file and tells the release that wrote it.
inline std::string commandFileHeader() {
    return "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n";
}

// How a session file begins.
inline std::string sessionFilePreamble() {
    return "# To avoid unnecessary file pre-processing and modifications, include\n"
           "# COMMAND FILE at the top of your session file.\n"
           "# If it is not included, the file is assumed to be older and will be\n"
           "# modified for backward compatibility.\n" +
           commandFileHeader();
}

// Stands in the comments that begin a state or animation. Where a project has moved, its files lie as they lay from
// there.
inline constexpr std::string_view savedIn = "saved in ";
inline std::string describeFolder(const std::string& folder) {
    return folder.find('\n') == folder.npos ? std::string(savedIn) + folder : "";
}

// Around a text that failed when it was recorded. Played, it fails again, changes what it changed then, and the session
// goes on.
inline constexpr std::string_view failedTextBegins = "# This failed when it was recorded, and the session went on:";
inline constexpr std::string_view failedTextEnds = "# The end of what failed";

// Around blocks that were given in one text. They are calculated once all are there: one may name another that comes
// later.
inline constexpr std::string_view togetherBegins = "# These were given together:";
inline constexpr std::string_view togetherEnds = "# Until here";

// Around the text of an undo or redo. It says all that becomes different, so that nothing has to follow it.
inline constexpr std::string_view stepBegins = "# This was an undo or redo when it was recorded:";
inline constexpr std::string_view stepEnds = "# The end of it";

} // namespace yol
