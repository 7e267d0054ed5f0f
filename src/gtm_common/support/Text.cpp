/*
 * Formats text, splits and joins lines, reads whole files and converts lists of region names; the
 * functions share no state.
 */
#include "gtm_common/support/Text.h"

#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/Utf8.h"

#include <cstdarg>
#include <cstdio>
#include <filesystem>

namespace gtm {

using yol::StringUtilities;

std::string detail::print(const char* format, ...) {
    va_list arguments, again;
    va_start(arguments, format);
    va_copy(again, arguments);
    // The first pass only measures and uses up its argument list, hence the copy for the second. A
    // formatting error gives a negative count and so an empty text.
    std::string text(std::max(0, std::vsnprintf(nullptr, 0, format, arguments)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    return text;
}

bool isBlank(std::string_view text) {
    return StringUtilities::trimmed(text).empty();
}

Names splitLines(std::string_view text) {
    Names lines;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size());
        // For "a\r\nb" the feed is at 2 and the return before it is dropped, leaving "a"; the next
        // turn finds no feed and takes "b" whole.
        lines.emplace_back(text.substr(0, end - (end > 0 && text[end - 1] == '\r')));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return lines;
}

std::string joinLines(const Names& lines) {
    std::string text;
    for (const std::string& line : lines)
        text.append(line).push_back('\n');
    return text;
}

std::optional<std::string> readTextFile(const std::string& path) {
    std::ifstream file = yol::openInput(path);
    std::error_code ignored;
    // Some platforms open a directory as a stream without complaint, so it is ruled out
    // separately.
    if (!file || std::filesystem::is_directory(path, ignored))
        return {};
    std::string text(std::istreambuf_iterator<char>(file), {});
    return file.bad() ? std::nullopt : std::optional<std::string>(yol::withoutMark(text));
}

Names parseLocation(std::string_view location) {
    Names names = StringUtilities::stringToVector(location, ',');
    // Empty names, as between two commas in a row, are dropped.
    std::erase(names, "");
    return names;
}

std::string buildLocation(const Names& names) {
    return StringUtilities::vectorToString(names, ", ");
}

} // namespace gtm
