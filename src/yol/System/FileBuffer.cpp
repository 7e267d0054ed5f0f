/*
 * Moves bytes between a standard stream and a file descriptor through one buffer of 64 KiB, used
 * for either reading or writing as the access mode in the flags decides. Small writes gather there
 * until overflow(), sync() or close() hands them to writeAll(); underflow() refills it with a
 * single read. A failed write stays in error_ and stops further writing until open() clears it.
 */
#include "yol/System/FileBuffer.h"

#include "yol/Utilities/InputFile.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

namespace yol {

int FileBuffer::open(const std::string& path, int flags) {
    close();
    error_ = 0;
    descriptor_ = openWithoutWaiting(path, flags);
    if (descriptor_ < 0)
        return error_ = errno;
    writing_ = (flags & O_ACCMODE) != O_RDONLY;
    buffer_.resize(size_t{1} << 16);
    setg(buffer_.data(), buffer_.data(), buffer_.data());
    // For reading the put area is empty, so the first character written goes to overflow(), which
    // refuses it.
    setp(buffer_.data(), buffer_.data() + (writing_ ? buffer_.size() : 0));
    return 0;
}

int FileBuffer::close() {
    if (descriptor_ < 0)
        return error_;
    sync();
    if (::close(descriptor_) != 0 && error_ == 0)
        error_ = errno;
    descriptor_ = -1;
    setg(nullptr, nullptr, nullptr);
    setp(nullptr, nullptr);
    return error_;
}

FileBuffer::int_type FileBuffer::underflow() {
    if (descriptor_ < 0 || writing_)
        return traits_type::eof();
    ssize_t got = 0;
    do
        got = read(descriptor_, buffer_.data(), buffer_.size());
    while (got < 0 && errno == EINTR);
    if (got < 0)
        error_ = errno;
    if (got <= 0)
        return traits_type::eof();
    setg(buffer_.data(), buffer_.data(), buffer_.data() + got);
    return traits_type::to_int_type(*gptr());
}

bool FileBuffer::writeAll(const char* data, size_t size) {
    while (size > 0 && error_ == 0) {
        const ssize_t written = write(descriptor_, data, size);
        if (written >= 0) {
            data += written;
            size -= size_t(written);
        } else if (errno != EINTR) {
            error_ = errno;
        }
    }
    return error_ == 0;
}

int FileBuffer::sync() {
    if (!writing_ || descriptor_ < 0)
        return 0;
    const bool done = writeAll(pbase(), size_t(pptr() - pbase()));
    // The area starts afresh even after a failure: what could not be written is dropped, and
    // error_ keeps the reason.
    setp(buffer_.data(), buffer_.data() + buffer_.size());
    return done ? 0 : -1;
}

FileBuffer::int_type FileBuffer::overflow(int_type c) {
    if (!writing_ || descriptor_ < 0 || sync() != 0)
        return traits_type::eof();
    if (!traits_type::eq_int_type(c, traits_type::eof()))
        sputc(traits_type::to_char_type(c));
    return traits_type::not_eof(c);
}

std::streamsize FileBuffer::xsputn(const char* data, std::streamsize size) {
    if (size < std::streamsize(buffer_.size()))
        return std::streambuf::xsputn(data, size);
    // A block of 65536 bytes or more skips the buffer. What was gathered before must go out first,
    // or the file would get the bytes in the wrong order.
    return writing_ && descriptor_ >= 0 && sync() == 0 && writeAll(data, size_t(size)) ? size : 0;
}

} // namespace yol
