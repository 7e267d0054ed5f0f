/*
 * Answers questions about files and takes paths apart. The tests, size and time each ask the
 * system afresh, so an answer can be outdated by the next call. The name functions work on the
 * text alone and build on getFilename(), without looking whether the file exists.
 */
#include "yol/System/YOLFile.h"

#include "yol/Exception/Exceptions.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/Utilities/FileContents.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

namespace yol {

namespace {

bool getStatus(const std::string& path, struct stat& status) {
    // Follows symbolic links, so a link that leads nowhere counts as missing, as does a path that
    // may not be searched.
    return stat(path.c_str(), &status) == 0;
}

} // namespace

bool YOLFile::exists(const std::string& path) {
    struct stat status {};
    return getStatus(path, status);
}

bool YOLFile::isDirectory(const std::string& path) {
    struct stat status {};
    return getStatus(path, status) && S_ISDIR(status.st_mode);
}

bool YOLFile::isRegularFile(const std::string& path) {
    struct stat status {};
    return getStatus(path, status) && S_ISREG(status.st_mode);
}

std::string YOLFile::getFilename(const std::string& path) {
    // Without a slash rfind() gives npos, and adding 1 wraps to 0: the whole path is the name.
    // After a final slash the name is empty.
    return path.substr(path.rfind('/') + 1);
}

std::string YOLFile::getBasename(const std::string& path) {
    const std::string name = getFilename(path);
    // Only the last ending goes: "a.tar.gz" gives "a.tar", and ".profile" gives "". A name without
    // a point stays whole.
    return name.substr(0, name.rfind('.'));
}

std::string YOLFile::getExtension(const std::string& path) {
    const std::string name = getFilename(path);
    const size_t point = name.rfind('.');
    return point == std::string::npos ? "" : name.substr(point + 1);
}

std::string YOLFile::getPath(const std::string& path) {
    const size_t slash = path.rfind('/');
    // The slash is kept so that "/etc" leads to "/" and not to an empty path.
    return slash == std::string::npos ? "." : DirectoryUtils::cleanDirPath(path.substr(0, slash + 1));
}

std::string YOLFile::getFilePath(const std::string& path) {
    return DirectoryUtils::cleanDirPath(
        DirectoryUtils::isRelativePath(path) ? DirectoryUtils::getCurrentWorkingDirectory() + "/" + path : path);
}

std::uint64_t YOLFile::getSize(const std::string& path) {
    struct stat status {};
    // A missing file gives 0 just like an empty one; exists() tells them apart.
    return getStatus(path, status) ? std::uint64_t(status.st_size) : 0;
}

std::time_t YOLFile::getTime(const std::string& path) {
    struct stat status {};
    return getStatus(path, status) ? status.st_mtime : 0;
}

bool YOLFile::isWriteable(const std::string& path) {
    if (exists(path))
        return !isDirectory(path) && access(path.c_str(), W_OK) == 0;
    const std::string folder = getPath(path);
    // A file still to be made needs a name and a folder that allows both writing and searching.
    // For "new.txt" that folder is ".".
    return !getFilename(path).empty() && isDirectory(folder) && access(folder.c_str(), W_OK | X_OK) == 0;
}

std::string YOLFile::convertToUnixSlashes(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

void YOLFile::replaceContents(const std::string& path, std::string_view contents) {
    replaceFileContents(path, contents);
}

} // namespace yol
