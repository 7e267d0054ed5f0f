#include "yol/Utilities/FileContents.h"

#include "yol/Archive/TemporaryFolder.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/FilesInUse.h"
#include "yol/Utilities/InputFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <filesystem>
#include <system_error>
#include <utility>

namespace yol {

namespace fs = std::filesystem;

static bool (*isInUse)(const std::string& path) = nullptr;

void protectFiles(bool (*check)(const std::string& path)) {
    isInUse = check;
}

void checkMayChange(const std::string& path) {
    std::error_code unseen; // opening it tells why
    if (isInUse && fs::exists(path, unseen) && isInUse(path))
        throw file::error(UserMsg("'%1' can't be replaced: its results are loaded. Choose another name.").arg(path));
}

FileReplacement::FileReplacement(std::string path) : path_(std::move(path)), target_(path_) {
    if (char* resolved = realpath(path_.c_str(), nullptr)) {
        target_ = resolved;
        std::free(resolved);
    }
    checkMayChange(target_);
    struct stat before {};
    const bool exists = stat(target_.c_str(), &before) == 0;
    if (exists && (S_ISDIR(before.st_mode) || access(target_.c_str(), W_OK) != 0))
        fail(S_ISDIR(before.st_mode) ? EISDIR : errno);
    if (exists && !S_ISREG(before.st_mode)) {
        file_ = openWithoutWaiting(target_, O_WRONLY);
    } else {
        try {
            beside_ = std::make_unique<TemporaryFolder>(target_.substr(0, target_.rfind('/') + 1));
        } catch (const std::system_error& error) {
            fail(error.code().value());
        }
        file_ = open(getUnfinishedPath().c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        rights_ = exists ? before.st_mode & 0777 : 0;
    }
    if (file_ < 0)
        fail(errno);
}

FileReplacement::~FileReplacement() {
    if (file_ >= 0)
        close(file_);
}

std::string FileReplacement::getUnfinishedPath() const {
    return beside_ ? beside_->path() + target_.substr(target_.rfind('/') + 1) : target_;
}

void FileReplacement::write(std::string_view contents) {
    while (!contents.empty()) {
        const ssize_t written = ::write(file_, contents.data(), contents.size());
        if (written >= 0)
            contents.remove_prefix(std::size_t(written));
        else if (errno != EINTR)
            fail(errno);
    }
}

void FileReplacement::flush() {
    if (beside_ && fsync(file_) != 0)
        fail(errno);
}

void FileReplacement::commit() {
    flush();
    if (close(std::exchange(file_, -1)) != 0)
        fail(errno);
    const std::string made = getUnfinishedPath();
    if (beside_ && ((rights_ != 0 && chmod(made.c_str(), rights_) != 0) || rename(made.c_str(), target_.c_str()) != 0))
        fail(errno);
    beside_.reset();
}

void FileReplacement::commitAll() {
    std::error_code error;
    std::vector<fs::path> companions;
    if (beside_)
        companions.assign(fs::directory_iterator(beside_->path(), error), {});
    std::erase(companions, getUnfinishedPath());
    const auto placeOf = [this](const fs::path& file) { return fs::path(path_).replace_filename(file.filename()); };
    for (const fs::path& file : companions) // "view1.wrl" is no part of a "view.wrl" that didn't exist
        if (rights_ == 0 && file.extension() == fs::path(path_).extension() && fs::exists(placeOf(file)))
            throw file::error(
                UserMsg("'%1' isn't written: with it comes '%2', which exists already. Choose another name.")
                    .arg(path_)
                    .arg(placeOf(file).string()));
    for (const fs::path& file : companions) {
        if (error)
            break;
        const fs::path place = placeOf(file); // where readers look for them
        fs::rename(file, place, error);
        if (error == std::errc::cross_device_link) // behind a link
            fs::copy_file(file, place, fs::copy_options::overwrite_existing, error);
    }
    if (error)
        fail(error.value());
    commit();
}

void FileReplacement::fail(int reason, const CodePlace& place) const {
    throw file::error(
        UserMsg("Cannot write the file '%1': %2.").arg(path_).arg(std::generic_category().message(reason)), place);
}

void replaceFileContents(const std::string& path, std::string_view contents) {
    FileReplacement file(path);
    file.write(contents);
    file.commit();
}

} // namespace yol
