/*
 * Finds folders from the environment and from the path of the running program. Failures of the
 * file system don't throw here but lead to the next choice or an empty string.
 */
#include "yol/Exception/ApplicationFolders.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace yol {

std::string applicationStateFolder() {
    fs::path base;
    // A relative path is passed over, as it would change with the working directory.
    if (const char* state = std::getenv("XDG_STATE_HOME"); state && *state == '/')
        base = state;
    else if (const char* home = std::getenv("HOME"); home && *home == '/')
        base = fs::path(home) / ".local/state";
    else
        return {};

    const fs::path folder = base / "lumora";
    std::error_code failure;
    fs::create_directories(base, failure);
    // Made apart from its parents, so that only this last folder gets the private mode.
    mkdir(folder.c_str(), 0700); // fails when it exists, which is fine
    // Also catches a plain file of that name, which makes mkdir fail too.
    return fs::is_directory(folder, failure) ? folder.string() : std::string();
}

std::string applicationDataFolder() {
    if (const char* folder = std::getenv("YOL_GLOBAL_DATA_DIR"); folder && *folder) {
        std::string text = folder;
        // "/data//" becomes "/data", while "/" alone stays.
        while (text.size() > 1 && text.back() == '/')
            text.pop_back();
        return text;
    }
    std::error_code failure;
    fs::path folder = applicationProgramFolder();
    if (const fs::path installed = folder.parent_path() / "share/lumora"; fs::is_directory(installed, failure))
        return installed.string();
    // A program of the build tree lies up to four folders below the project: build/sanitize/bin/engine.
    for (int level = 0; level < 4 && folder.has_relative_path(); ++level) {
        folder = folder.parent_path();
        // Both must be there: a folder named data alone doesn't mark the project.
        if (fs::is_directory(folder / "data", failure) && fs::exists(folder / "README.md", failure))
            return (folder / "data").string();
    }
    return {};
}

std::string applicationProgramFolder() {
    std::error_code ignored;
    return fs::read_symlink("/proc/self/exe", ignored).parent_path().string();
}

} // namespace yol
