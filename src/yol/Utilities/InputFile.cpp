/*
 * Opens files by path so that opening a pipe or device doesn't block: openWithoutWaiting opens
 * without blocking, looks at what it got with fstat, and only then goes back to blocking mode.
 * openInput and openStream both pass through it. A refusal travels as errno ESPIPE, which
 * describeFileError puts into words.
 */
#include "yol/Utilities/InputFile.h"

#include "yol/Error/UserMsg.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>

namespace yol {

namespace {

constexpr int isNoFile = ESPIPE;

// errno is set after close, which may change it.
int refuse(int file, int error) {
    close(file);
    errno = error;
    return -1;
}

bool isHandedOver(const std::string& path) {
    return path == "/dev/stdin" || path.starts_with("/dev/fd/") || path.starts_with("/proc/self/fd/");
}

} // namespace

int openWithoutWaiting(const std::string& path, int flags) {
    const int file = open(path.c_str(), flags | O_NONBLOCK | O_CLOEXEC, 0666);
    struct stat status {};
    if (file < 0 || fstat(file, &status) != 0)
        return file;
    const bool isHarmless = S_ISREG(status.st_mode) || S_ISDIR(status.st_mode) || // a folder fails when it is read
                            (S_ISFIFO(status.st_mode) && isHandedOver(path));
    // A pipe opened only for writing needs no check here: with O_NONBLOCK, open itself fails when
    // nobody reads it.
    if ((flags & O_ACCMODE) != O_WRONLY && !isHarmless)
        return refuse(file, isNoFile);
    // Reads from a pipe must wait for its writer again. F_SETFL ignores the access mode and
    // creation bits in flags.
    if (!S_ISREG(status.st_mode) && fcntl(file, F_SETFL, flags & ~O_NONBLOCK) != 0)
        return refuse(file, errno);
    return file;
}

std::ifstream openInput(const std::string& path) {
    std::ifstream stream;
    const int file = openWithoutWaiting(path, O_RDONLY);
    if (file < 0) {
        stream.setstate(std::ios::failbit);
        return stream;
    }
    // An ifstream takes no descriptor, so the path is opened a second time once the check has
    // passed.
    stream.open(path, std::ios::binary);
    close(file);
    return stream;
}

std::FILE* openStream(const std::string& path, int flags) {
    const int file = openWithoutWaiting(path, flags);
    return file < 0 ? nullptr : fdopen(file, (flags & O_ACCMODE) == O_RDONLY ? "rb" : "r+b");
}

std::string describeFileError(int error) {
    return error == isNoFile ? std::string(UserMsg("It is a pipe or a device, not a file"))
                             : std::generic_category().message(error);
}

} // namespace yol
