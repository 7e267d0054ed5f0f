/*
 * Reads and writes one file through a single buffer that an input and an output stream share. Both
 * ways of opening go through openWith, and reading then alternates hasInput with a fetch until the
 * data stops. The streams cannot tell a failed read from a plain end, so the error kept in the
 * buffer decides. Errors in writing come out at close.
 */
#include "yol/System/YOLStream.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/Utf8.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <sstream>

namespace yol {

YOLStream::YOLStream() : input_(&buffer_), output_(&buffer_) {
    // The classic locale keeps the decimal point even where the global locale has a comma.
    output_.imbue(std::locale::classic());
    input_.imbue(std::locale::classic());
}

YOLStream::YOLStream(const std::string& path, int mode, bool) : YOLStream() {
    YOLStream::open(path, mode, false);
}

void YOLStream::fail(const std::string& text, int error, const CodePlace& place) const {
    throw file::error(UserMsg(text).arg(path_).arg(describeFileError(error)), place);
}

void YOLStream::openWith(const std::string& path, int flags) {
    // Set before opening, because fail puts path_ into its message.
    path_ = path;
    if (const int error = buffer_.open(path, flags))
        fail("Cannot open the file '%1': %2.", error);
    // Drops the end and fail marks of a file read before; with them the reopened streams would
    // refuse to work.
    input_.clear();
    output_.clear();
}

void YOLStream::open(const std::string& path, int mode, bool) {
    // Mode 18 is write and truncate, 16 alone writes too, and 1 shares no bit with them and reads.
    openWith(path, mode & (write | truncate) ? O_WRONLY | O_CREAT | O_TRUNC : O_RDONLY);
    if (mode == read)
        hasInput(); // a folder opens, but cannot be read
}

void YOLStream::openToAppend(const std::string& path) {
    openWith(path, O_WRONLY | O_CREAT | O_APPEND);
}

void YOLStream::close() {
    if (!buffer_.isOpen())
        return;
    if (const int error = buffer_.close())
        fail("The file '%1' is incomplete: %2.", error);
}

void YOLStream::checkReading() const {
    if (buffer_.error())
        fail("Cannot read the file '%1': %2.", buffer_.error());
}

bool YOLStream::hasInput() {
    const bool more = input_.good() && input_.peek() != std::istream::traits_type::eof();
    if (!more)
        checkReading();
    return more;
}

std::string YOLStream::getNextLine() {
    std::string line;
    std::getline(input_, line);
    checkReading();
    if (line.ends_with('\r'))
        line.pop_back();
    return toUtf8(std::move(line));
}

std::vector<std::string> YOLStream::getFileAsVector() {
    std::vector<std::string> lines;
    std::array<char, 2> start{};
    // pread leaves the read position alone, so the whole text is still there for either way of
    // reading.
    if (pread(buffer_.descriptor(), start.data(), start.size(), 0) == 2 && isUtf16({start.data(), start.size()})) {
        std::istringstream text(utf16ToUtf8(getFileAsString()));
        for (std::string line; std::getline(text, line); lines.push_back(line))
            if (line.ends_with('\r'))
                line.pop_back();
        return lines;
    }
    while (hasInput())
        lines.push_back(getNextLine());
    return lines;
}

std::string YOLStream::getFileAsString() {
    std::string text;
    struct stat status {};
    if (fstat(buffer_.descriptor(), &status) == 0 && S_ISREG(status.st_mode))
        text.reserve(size_t(status.st_size));
    while (hasInput()) {
        // The peek in hasInput has loaded the buffer, so each round takes just what is there.
        const size_t begin = text.size();
        text.resize(begin + size_t(buffer_.in_avail()));
        input_.read(text.data() + begin, std::streamsize(text.size() - begin));
    }
    return text;
}

bool YOLStream::isASCII() {
    std::array<char, 4096> start{};
    const ssize_t got = pread(buffer_.descriptor(), start.data(), start.size(), 0);
    // Bytes from 128 up pass, and so does an empty or unreadable start.
    return std::none_of(start.begin(), start.begin() + std::max<ssize_t>(got, 0), [](char c) {
        const auto code = static_cast<unsigned char>(c);
        return code < 9 || (code > 13 && code < 32 && code != 26 && code != 27);
    });
}

} // namespace yol
