#include "yol/Utilities/FileContents.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

namespace yol {

namespace {

// The results are 0 or the error number of the system.
int writeAll(int file, std::string_view contents) {
    while (!contents.empty()) {
        const ssize_t written = write(file, contents.data(), contents.size());
        if (written >= 0)
            contents.remove_prefix(std::size_t(written));
        else if (errno != EINTR)
            return errno;
    }
    return 0;
}

int writeInPlace(const std::string& device, std::string_view contents) {
    const int file = open(device.c_str(), O_WRONLY | O_CLOEXEC);
    if (file < 0)
        return errno;
    const int error = writeAll(file, contents);
    return close(file) == 0 || error != 0 ? error : errno;
}

int replaceFile(const std::string& target, const struct stat* before, std::string_view contents) {
    int file = -1;
    std::string beside;
    for (int attempt = 0; file < 0 && attempt < 100; ++attempt) {
        beside = target + "." + std::to_string(getpid()) + "-" + std::to_string(attempt) + ".tmp";
        file = open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0666);
        if (file < 0 && errno != EEXIST)
            return errno;
    }
    if (file < 0)
        return EEXIST;
    if (before)
        fchmod(file, before->st_mode & 0777);
    int error = writeAll(file, contents);
    if (error == 0 && fsync(file) != 0)
        error = errno;
    if (close(file) != 0 && error == 0)
        error = errno;
    if (error == 0 && rename(beside.c_str(), target.c_str()) != 0)
        error = errno;
    if (error != 0)
        unlink(beside.c_str());
    return error;
}

} // namespace

void replaceFileContents(const std::string& path, std::string_view contents) {
    std::string target = path;
    if (char* resolved = realpath(path.c_str(), nullptr)) {
        target = resolved;
        std::free(resolved);
    }
    struct stat status {};
    const bool exists = stat(target.c_str(), &status) == 0;
    const int error = exists && !S_ISREG(status.st_mode) ? writeInPlace(target, contents)
                                                         : replaceFile(target, exists ? &status : nullptr, contents);
    if (error != 0)
        throw file::error(
            "FileContents", "replaceFileContents",
            UserMsg("Cannot write the file '%1': %2.").arg(path).arg(std::generic_category().message(error)));
}

} // namespace yol
