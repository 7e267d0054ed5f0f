#include "yol/Utilities/FileContents.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <utility>

namespace yol {

FileReplacement::FileReplacement(std::string path) : path_(std::move(path)), target_(path_) {
    if (char* resolved = realpath(path_.c_str(), nullptr)) {
        target_ = resolved;
        std::free(resolved);
    }
    struct stat before {};
    const bool exists = stat(target_.c_str(), &before) == 0;
    if (exists && !S_ISREG(before.st_mode)) {
        file_ = open(target_.c_str(), O_WRONLY | O_CLOEXEC);
    } else {
        for (int attempt = 0; attempt < 100; ++attempt) {
            beside_ = target_ + "." + std::to_string(getpid()) + "-" + std::to_string(attempt) + ".tmp";
            file_ = open(beside_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
            if (file_ >= 0 || errno != EEXIST)
                break;
        }
        if (file_ >= 0 && exists)
            fchmod(file_, before.st_mode & 0777);
    }
    if (file_ < 0)
        fail();
}

FileReplacement::~FileReplacement() {
    if (file_ >= 0)
        close(file_);
    if (!beside_.empty())
        unlink(beside_.c_str());
}

void FileReplacement::write(std::string_view contents) {
    while (!contents.empty()) {
        const ssize_t written = ::write(file_, contents.data(), contents.size());
        if (written >= 0)
            contents.remove_prefix(std::size_t(written));
        else if (errno != EINTR)
            fail();
    }
}

void FileReplacement::commit() {
    const bool isDevice = beside_.empty();
    if ((!isDevice && fsync(file_) != 0) || close(std::exchange(file_, -1)) != 0)
        fail();
    if (!isDevice && rename(beside_.c_str(), target_.c_str()) != 0)
        fail();
    beside_.clear();
}

void FileReplacement::fail() const {
    const std::string reason = std::generic_category().message(errno);
    throw file::error("FileContents", "replaceFileContents",
                      UserMsg("Cannot write the file '%1': %2.").arg(path_).arg(reason));
}

void replaceFileContents(const std::string& path, std::string_view contents) {
    FileReplacement file(path);
    file.write(contents);
    file.commit();
}

} // namespace yol
