/*
 * Cuts a stream of bytes into frames. feed collects bytes; next reads a header once, remembers it
 * in hasHeader_ and length_, and waits until the payload is there. After a bad header broken_
 * stays set and both refuse to go on.
 */
#include "yol/System/ChannelCodec.h"

#include <charconv>
#include <utility>

namespace yol {

namespace {

constexpr std::size_t longestHeader = 64;
constexpr std::size_t largePayload = std::size_t{1} << 20, longestPayload = std::size_t{1} << 28;

template <class T>
bool readNumber(std::string_view text, T& value) {
    // The whole text must be a number: "", "12x" and values too large for T fail.
    const auto [rest, failure] = std::from_chars(text.data(), text.data() + text.size(), value);
    return failure == std::errc() && rest == text.data() + text.size();
}

} // namespace

std::string ChannelCodec::encode(const ChannelFrame& frame) {
    std::string bytes = frame.kind + " " + std::to_string(frame.id) + " " + std::to_string(frame.payload.size()) + "\n";
    return bytes += frame.payload;
}

void ChannelCodec::feed(const char* data, std::size_t size) {
    if (broken_)
        return;
    // Used bytes are dropped only once they fill more than half, so small frames do not move the
    // rest each time.
    if (begin_ > bytes_.size() / 2) {
        bytes_.erase(0, begin_);
        begin_ = 0;
    }
    bytes_.append(data, size);
}

bool ChannelCodec::readHeader() {
    const std::string_view rest = std::string_view(bytes_).substr(begin_);
    const std::size_t end = rest.find('\n');
    // Up to 64 bytes without a line feed may still become a header; more cannot.
    if (end == std::string_view::npos || end > longestHeader) {
        broken_ = rest.size() > longestHeader;
        return false;
    }
    const std::string_view header = rest.substr(0, end);
    const std::size_t first = std::min(header.find(' '), header.size());
    const std::size_t second = std::min(header.find(' ', first + 1), header.size());
    frame_.kind = header.substr(0, first);
    const bool isKind =
        !frame_.kind.empty() && frame_.kind.size() <= 12 &&
        std::all_of(frame_.kind.begin(), frame_.kind.end(), [](char c) { return c >= 'A' && c <= 'Z'; });
    // The test of second comes before the numbers are read: with a space missing, substr could
    // start past the end and throw.
    hasHeader_ = isKind && second < header.size() &&
                 readNumber(header.substr(first + 1, second - first - 1), frame_.id) &&
                 readNumber(header.substr(second + 1), length_) && length_ <= longestPayload;
    broken_ = !hasHeader_;
    begin_ += end + 1;
    if (hasHeader_ && length_ > largePayload)
        bytes_.reserve(begin_ + length_);
    return hasHeader_;
}

bool ChannelCodec::next(ChannelFrame& frame) {
    if (broken_ || (!hasHeader_ && !readHeader()) || bytes_.size() - begin_ < length_)
        return false;
    if (length_ > largePayload && bytes_.size() - begin_ == length_) { // handed over, not copied
        // Works only as nothing follows the payload; clear then gives the moved-from string a
        // known state.
        frame_.payload = std::move(bytes_.erase(0, std::exchange(begin_, 0)));
        bytes_.clear();
    } else {
        frame_.payload.assign(bytes_, begin_, length_);
        begin_ += length_;
    }
    hasHeader_ = false;
    frame = std::move(frame_);
    return true;
}

} // namespace yol
