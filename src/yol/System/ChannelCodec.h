#pragma once

#include <cstdint>
#include <string>

namespace yol {

// One message of the command channel between GUI and engine.
struct ChannelFrame {
    std::string kind; // 1 to 12 capital letters
    std::uint64_t id = 0;
    std::string payload; // UTF-8

    bool operator==(const ChannelFrame&) const = default;
};

// What the user wants to stop: the payload of an INTERRUPT, as a number.
enum class InterruptCode {
    stopKeyframeAnimation,
    stopWork,
    stopQuickAnimation,
    stopTimestepAnimation,
    stopEverything, // the work, and charts that go through the timesteps
    count
};

// Turns frames into bytes and back: "KIND ID LENGTH", a line feed, then LENGTH bytes. Knows no sockets.
class ChannelCodec {
  public:
    static std::string encode(const ChannelFrame&);

    void feed(const char* data, std::size_t size);
    bool next(ChannelFrame&); // false while no whole frame is there
    // The bytes are no frames: close the connection.
    bool broken() const { return broken_; }

  private:
    bool readHeader();

    std::string bytes_;
    std::size_t begin_ = 0; // of what is not used yet
    bool hasHeader_ = false;
    std::size_t length_ = 0; // of the payload that the last header announced
    ChannelFrame frame_;
    bool broken_ = false;
};

} // namespace yol
