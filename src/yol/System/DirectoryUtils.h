#pragma once

#include <string>

namespace yol {

struct DirectoryUtils {
    // The shortest form of a path, by its text alone: one slash between names, no "." or inner "..", no slash at the
    // end. Windows paths, as stored files may hold them, get slashes.
    static std::string cleanDirPath(const std::string& path);

    static bool isRelativePath(const std::string& path);
    static std::string getCurrentWorkingDirectory();

    // Folders of the files that come with Lumora; see ApplicationFolders.h. Icons: YOL_PIXMAP_DIR, else data/icons.
    static std::string getDataDirectory();
    static std::string getIconsDirectory();
};

} // namespace yol
