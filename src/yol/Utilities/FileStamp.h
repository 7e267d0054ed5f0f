#pragma once

#include <compare>
#include <cstdint>
#include <string>

struct stat;

namespace yol {

// Tells whether a file is still the one that was read: another one once it is written anew, even with its old size and
// time, or once another file takes its place.
struct FileStamp {
    FileStamp() = default;                       // that of no file
    explicit FileStamp(const std::string& path); // the same when there is none
    explicit FileStamp(const struct stat&);
    auto operator<=>(const FileStamp&) const = default;

    int64_t device = 0, node = 0, size = 0, seconds = 0, nanoseconds = 0;
};

} // namespace yol
