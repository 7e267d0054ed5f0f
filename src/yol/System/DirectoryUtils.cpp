/*
 * Tidies and classifies paths by their text alone, without looking at the disk, and tells where
 * the program's folders are. cleanDirPath turns Windows paths to slashes first, so that the rest
 * handles one kind of separator.
 */
#include "yol/System/DirectoryUtils.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <cstdlib>
#include <filesystem>

namespace yol {

namespace {

// True for "C:" and "C:/x", not for "C:x"; | 32 makes a letter small.
bool hasDrive(const std::string& path) {
    return path.size() >= 2 && path[1] == ':' && ((path[0] | 32) >= 'a' && (path[0] | 32) <= 'z') &&
           (path.size() == 2 || path[2] == '/' || path[2] == '\\');
}

bool isWindowsPath(const std::string& path) {
    // Without a drive or two leading backslashes, a backslash counts as a separator only if no
    // slash is there; otherwise it belongs to a Unix name.
    return hasDrive(path) || path.starts_with("\\\\") ||
           (path.find('\\') != std::string::npos && path.find('/') == std::string::npos);
}

} // namespace

std::string DirectoryUtils::cleanDirPath(const std::string& path) {
    const std::string text = isWindowsPath(path) ? YOLFile::convertToUnixSlashes(path) : path;
    if (text.empty())
        return text;
    const std::string root = text[0] == '/' ? "/" : "";
    std::vector<std::string_view> names;
    for (size_t begin = 0; begin <= text.size();) {
        const size_t end = std::min(text.find('/', begin), text.size());
        const std::string_view name = std::string_view(text).substr(begin, end - begin);
        begin = end + 1;
        if (name.empty() || name == ".")
            continue;
        // A ".." takes away the name before it, but not a drive or another "..": "a/../../b" gives
        // "../b". Directly below "/" it is dropped, so "/../b" gives "/b".
        const bool canGoUp = !names.empty() && names.back() != ".." && !(names.size() == 1 && hasDrive(text));
        if (name != ".." || (!canGoUp && root.empty()))
            names.push_back(name);
        else if (canGoUp)
            names.pop_back();
    }
    std::string result = root;
    for (const std::string_view name : names) {
        if (result.size() > root.size())
            result += '/';
        result += name;
    }
    // "a/.." leaves no names and gives ".".
    return result.empty() ? "." : result;
}

bool DirectoryUtils::isRelativePath(const std::string& path) {
    return !path.starts_with('/') && !path.starts_with("\\\\") && !hasDrive(path);
}

std::string DirectoryUtils::getCurrentWorkingDirectory() {
    std::error_code failure;
    // On failure this gives an empty string instead of an exception.
    return std::filesystem::current_path(failure).string();
}

std::string DirectoryUtils::getDataDirectory() {
    return applicationDataFolder();
}

std::string DirectoryUtils::getIconsDirectory() {
    const char* folder = std::getenv("YOL_PIXMAP_DIR");
    return folder && *folder ? cleanDirPath(folder) : getDataDirectory() + "/icons";
}

} // namespace yol
