/*
 * Ties state files to this program for one user by writing two small files below that user's data
 * folder: one gives *.wqs a MIME type, the other is a desktop entry that opens this type with the
 * program. Registering starts by unregistering, and both end by having the desktop's databases
 * rebuilt from what is then in the folders.
 */
#include "ogl/Pallix/FileAssociation.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <QProcess>

namespace fs = std::filesystem;

namespace {

// Where the desktop keeps what belongs to this user.
fs::path userData() {
    // An empty XDG_DATA_HOME counts as unset, and the standard folder below the home is taken.
    if (const char* data = std::getenv("XDG_DATA_HOME"); data && *data)
        return data;
    const char* home = std::getenv("HOME");
    return home ? fs::path(home) / ".local/share" : fs::path();
}
fs::path mimeFile() {
    return userData() / "mime/packages/lumora-viewer.xml";
}
fs::path desktopFile() {
    return userData() / "applications/lumora-pallix.desktop";
}

bool write(const fs::path& path, const std::string& text) {
    std::error_code failed;
    fs::create_directories(path.parent_path(), failed);
    std::ofstream file(path);
    // Flushing here makes a full disk show in the result; in the destructor the failure would pass
    // unnoticed. A folder that couldn't be created shows as well, since the file then doesn't
    // open.
    return (file << text) && file.flush();
}

// Desktops without these programs read the files by themselves.
void refresh() {
    for (const auto& [program, folder] :
         {std::pair{"update-mime-database", "mime"}, {"update-desktop-database", "applications"}})
        if (fs::exists(userData() / folder))
            QProcess::execute(program, {QString::fromStdString((userData() / folder).string())});
}

} // namespace

bool registerFileType() {
    unregisterFileType();
    std::error_code failed;
    // The link holds the absolute path of the running program, so the entry doesn't depend on the
    // working directory or on how the program was called.
    const std::string program = fs::read_symlink("/proc/self/exe", failed).string();
    const bool written =
        write(mimeFile(), "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                          "<mime-info xmlns=\"http://www.freedesktop.org/standards/shared-mime-info\">\n"
                          "  <mime-type type=\"model/wqs\">\n"
                          "    <comment>Scopel State</comment>\n"
                          "    <glob pattern=\"*.wqs\"/>\n"
                          "  </mime-type>\n"
                          "</mime-info>\n") &&
        write(desktopFile(), "[Desktop Entry]\n"
                             "Type=Application\n"
                             "Name=Pallix\n"
                             "Comment=Shows saved 3-D scenes\n"
                             "Exec=\"" +
                                 program +
                                 "\" %f\n"
                                 "MimeType=model/wqs;\n"
                                 "Categories=Science;Viewer;\n");
    refresh();
    return written;
}

bool unregisterFileType() {
    // Removing a file that isn't there sets no error, so unregistering twice succeeds. With one
    // shared code, the second removal would wipe out a failure of the first.
    std::error_code mimeFailed, desktopFailed;
    fs::remove(mimeFile(), mimeFailed);
    fs::remove(desktopFile(), desktopFailed);
    refresh();
    return !mimeFailed && !desktopFailed;
}
