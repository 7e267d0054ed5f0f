#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

namespace gtm {

using Names = std::vector<std::string>;

namespace detail {
std::string print(const char* format, ...);

template <class T>
auto printable(const T& value) {
    if constexpr (std::is_same_v<T, std::string>)
        return value.c_str();
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>)
        return static_cast<int>(value);
    else
        return value;
}
} // namespace detail

// As printf; "%s" also takes a std::string, and "%d" every whole number.
template <class... Args>
std::string format(const char* text, const Args&... arguments) {
    return detail::print(text, detail::printable(arguments)...);
}

bool isBlank(std::string_view text);

// A last line feed starts no further line; a carriage return belongs to the line's end.
Names splitLines(std::string_view text);
std::string joinLines(const Names& lines);

// All that a file holds; none when it can't be read.
std::optional<std::string> readTextFile(const std::string& path);

// A location is a list of region names with commas between them.
Names parseLocation(std::string_view location);
std::string buildLocation(const Names& names);

} // namespace gtm
