#include "yol/System/Directory.h"

#include "yol/Exception/ApplicationFolders.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace yol {

std::vector<std::string> Directory::listing() const {
    std::error_code failure;
    std::vector<std::string> names;
    for (fs::directory_iterator item(path_, failure), end; !failure && item != end; item.increment(failure))
        names.push_back(item->path().filename().string());
    if (YOLFile::isDirectory(path_))
        names.insert(names.end(), {".", ".."});
    std::sort(names.begin(), names.end());
    return names;
}

std::vector<std::string> Directory::listing(const std::string& extension) const {
    std::vector<std::string> names = listing();
    std::erase_if(names, [&](const std::string& name) { return !name.ends_with("." + extension); });
    return names;
}

bool Directory::remove(const std::string& path) {
    const std::string clean = DirectoryUtils::cleanDirPath(path);
    if (clean.empty() || clean == "/" || clean == "." || clean == "..")
        return false;
    std::error_code failure;
    return fs::remove_all(clean, failure) > 0 && !failure;
}

std::string Directory::TROVPostDirectory() {
    return applicationStateFolder();
}

} // namespace yol
