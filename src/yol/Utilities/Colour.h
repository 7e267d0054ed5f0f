/*
 * A plain colour value, opaque black by default; its parts are stored as given and compared
 * exactly.
 */
#pragma once

namespace yol {

// Each part from 0 to 1.
struct Colour {
    float red = 0;
    float green = 0;
    float blue = 0;
    float opacity = 1;

    constexpr Colour() = default;
    constexpr Colour(float r, float g, float b, float o = 1) : red(r), green(g), blue(b), opacity(o) {}
    bool operator==(const Colour&) const = default;
};

} // namespace yol
