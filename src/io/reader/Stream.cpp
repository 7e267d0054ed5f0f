/*
 * Reads bytes at given positions of a regular file. The constructor notes size and stamp; read
 * checks each range against that size, and text and textUpTo fetch their bytes through it. No read
 * may run between closeWhileIdle and open, as the handle is then -1.
 */
#include "io/reader/Stream.h"

#include "io/reader/File.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

namespace trovfile {

namespace {

std::string systemText() {
    return std::generic_category().message(errno);
}

} // namespace

Stream::Stream(const std::string& path) : path_(path) {
    open();
    struct stat state = {};
    // The destructor doesn't run when the constructor throws, so the handle is closed here.
    if (fstat(handle_, &state) != 0 || !S_ISREG(state.st_mode)) {
        close(handle_);
        throw Error(Error::couldNotOpen, path + " is not a file.");
    }
    size_ = state.st_size;
    stamp_ = yol::FileStamp(state);
}

Stream::~Stream() {
    closeWhileIdle();
}

void Stream::open() {
    if (handle_ >= 0)
        return;
    // Not blocking: a pipe in place of a file must not hold the program.
    handle_ = ::open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (handle_ < 0)
        throw Error(Error::couldNotOpen, "Can't open " + path_ + ": " + systemText());
}

void Stream::closeWhileIdle() {
    if (handle_ >= 0)
        close(handle_);
    handle_ = -1;
}

bool Stream::hasChanged() const {
    return yol::FileStamp(path_) != stamp_;
}

void Stream::read(void* to, int64_t position, int64_t count) const {
    // Subtracting avoids the overflow that position + count could have with damaged numbers.
    if (position < 0 || count < 0 || position > size_ || count > size_ - position)
        throw Error(Error::corrupt, path_ + " is damaged: data lie beyond its end.");
    auto* at = static_cast<char*>(to);
    while (count > 0) {
        // pread moves no shared position, so threads don't disturb each other; it may give less
        // than asked, hence the loop.
        const ssize_t got = pread(handle_, at, size_t(std::min<int64_t>(count, 1 << 30)), position);
        if (got < 0 && errno == EINTR)
            continue;
        if (got < 0)
            throw Error(Error::readFailed, "Can't read " + path_ + ": " + systemText());
        if (got == 0)
            throw Error(Error::fileChanged, path_ + " was cut while it was read.");
        at += got;
        position += got;
        count -= got;
    }
}

std::string Stream::text(int64_t position, int64_t count) const {
    // Tested before the string is made, so that a damaged length can't claim more memory than the
    // file is long.
    if (count < 0 || count > size_)
        throw Error(Error::corrupt, path_ + " is damaged: data lie beyond its end.");
    std::string text(size_t(count), '\0');
    read(text.data(), position, count);
    return text;
}

std::string Stream::textUpTo(int64_t position, int64_t count) const {
    return position >= size_ ? "" : text(position, std::min(count, size_ - position));
}

} // namespace trovfile
