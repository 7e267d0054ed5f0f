/*
 * Deletes files and folders by their cleaned path, and names the folder for saved state.
 */
#include "yol/System/Directory.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace yol {

bool Directory::remove(const std::string& path) {
    const std::string clean = DirectoryUtils::cleanDirPath(path);
    if (clean.empty() || clean == "/" || clean == "." || clean == "..")
        return false;
    std::error_code failure;
    // remove_all gives 0 when nothing was there, so that is false too.
    return fs::remove_all(clean, failure) > 0 && !failure;
}

std::string Directory::TROVPostDirectory() {
    return applicationStateFolder();
}

} // namespace yol
