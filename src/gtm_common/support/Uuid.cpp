/*
 * Builds 128-bit identifiers and writes them as 22 characters of base64. The first call of
 * generate() sets up one Generator for the whole process, which settles its node and perhaps a
 * clock sequence. From then on next() packs these with a time that grows from call to call, and
 * toBase64 turns the bytes into text. isText looks at length and alphabet only, not at the version
 * or variant bits.
 */
#include "gtm_common/support/Uuid.h"

#include "gtm_common/support/Text.h"

#include <sys/random.h>

#include <chrono>
#include <random>

namespace gtm::Uuid {

namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// In units of 100 ns since 15 October 1582.
uint64_t systemTime() {
    using Ticks = std::chrono::duration<uint64_t, std::ratio<1, 10'000'000>>;
    return std::chrono::duration_cast<Ticks>(std::chrono::system_clock::now().time_since_epoch()).count() +
           122'192'928'000'000'000;
}

uint64_t randomBits() {
    uint64_t bits = 0;
    return getrandom(&bits, sizeof bits, 0) == sizeof bits ? bits : systemTime();
}

// The files "nodeid" and "state" of the current directory may give the node and the clock sequence; both are random
// otherwise.
class Generator {
  public:
    Generator() : random_(randomBits()) {
        const uint64_t bits = randomBits() | 0x80;
        const std::string given = readTextFile("nodeid").value_or("");
        std::memcpy(node_, given.size() >= sizeof node_ ? static_cast<const void*>(given.data()) : &bits, sizeof node_);

        const std::string state = readTextFile("state").value_or("");
        // The state holds a time in bytes 0 to 7, the node in 8 to 13 and the sequence in 14 and
        // 15. One that is too short or belongs to another node leaves sequence_ empty, and next()
        // then draws a random sequence for each identifier.
        if (state.size() < 16 || std::memcmp(&state[8], node_, sizeof node_) != 0)
            return;
        uint64_t savedTime = 0;
        uint16_t savedSequence = 0;
        std::memcpy(&savedTime, &state[0], sizeof savedTime);
        std::memcpy(&savedSequence, &state[14], sizeof savedSequence);
        // With the clock behind the saved time, earlier times could come again, so the sequence
        // moves on by one.
        sequence_ = savedSequence + (systemTime() < savedTime);
    }

    std::array<uint8_t, 16> next() {
        // Two calls within one tick, or a clock that was set back, still get different times.
        time_ = std::max(time_ + 1, systemTime());
        const uint16_t sequence = sequence_.value_or(random_());
        const uint64_t timeAndVersion = (time_ & 0x0FFF'FFFF'FFFF'FFFF) | 0x1000'0000'0000'0000;
        std::array<uint8_t, 16> bytes{};
        for (int i = 0; i < 8; ++i)
            bytes[i] = static_cast<uint8_t>(timeAndVersion >> (8 * i));
        bytes[8] = 0x80 | (sequence >> 8 & 0x3F);
        bytes[9] = sequence & 0xFF;
        std::memcpy(&bytes[10], node_, sizeof node_);
        return bytes;
    }

  private:
    std::mt19937_64 random_;
    uint8_t node_[6] = {};
    std::optional<uint16_t> sequence_;
    uint64_t time_ = 0;
};

} // namespace

std::string generate() {
    static Generator generator;
    return toBase64(generator.next());
}

std::string toBase64(const std::array<uint8_t, 16>& bytes) {
    constexpr int order[] = {0, 1, 2, 3, 6, 7, 4, 5, 11, 10, 9, 8, 15, 14, 13, 12};
    std::string text;
    unsigned bits = 0;
    int count = 0;
    for (const int index : order) {
        bits = bits << 8 | bytes[index];
        for (count += 8; count >= 6; count -= 6)
            text += alphabet[bits >> (count - 6) & 63];
    }
    // 128 bits fill 21 characters and leave 2 bits, which are shifted left by 4 to make the 22nd.
    return text + alphabet[bits << (6 - count) & 63];
}

bool isText(std::string_view text) {
    return text.size() == textLength && text.find_first_not_of(alphabet) == std::string_view::npos;
}

} // namespace gtm::Uuid
