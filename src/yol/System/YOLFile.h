#pragma once

#include <cstdint>
#include <ctime>
#include <string>
#include <string_view>

namespace yol {

// Questions about a file by its name. None of them throws.
class YOLFile {
  public:
    static bool exists(const std::string& path);
    static bool isDirectory(const std::string& path);
    static bool isRegularFile(const std::string& path);

    static std::string getFilename(const std::string& path);  // "b.tar.gz" of "/a/b.tar.gz"
    static std::string getBasename(const std::string& path);  // "b.tar"
    static std::string getExtension(const std::string& path); // "gz"; empty without "."
    static std::string getPath(const std::string& path);      // "/a"; "." for a name without folder
    static std::string getFilePath(const std::string& path);  // full path from the root

    static std::uint64_t getSize(const std::string& path);     // 0 when there is no such file
    static std::time_t getTime(const std::string& path);       // of the last change, 0 when there is no such file
    static bool isWriteable(const std::string& path);          // can it be written, or made in its folder?
    static std::string convertToUnixSlashes(std::string path); // "\" becomes "/"

    // Writes a whole file so that a crash or a full disk leaves the old one: a new file takes its place at the end.
    // Throws yol::file::error.
    static void replaceContents(const std::string& path, std::string_view contents);
};

} // namespace yol
