#pragma once

#include "ogl/core/ColorMap.h"

#include <array>

// Beyond 1 stand single colours, such as that of undefined values. They don't mix with those of the scale.
inline bool isSingleColour(float value) {
    return value > 1;
}

// Turns the values of one drawing into colours: through the maps of its object, with one colour instead of them, and
// with the object's own transparency.
struct ColourSource {
    const ColorMap* colours = nullptr;
    const TransparencyMap* transparencies = nullptr;
    std::array<float, 3> fixedColour{-1, -1, -1}; // used when red isn't below 0
    float transparency = 0;
    Rgba otherwise{}; // for things without a value

    bool hasFixedColour() const { return fixedColour[0] >= 0; }

    Rgba at(float value, float transparencyValue = unsetValue) const {
        std::array<float, 3> c = fixedColour;
        if (!hasFixedColour()) {
            if (value != unsetValue && colours && !colours->isEmpty())
                c = colours->at(value);
            else
                c = {static_cast<float>(otherwise.r) / 255, static_cast<float>(otherwise.g) / 255,
                     static_cast<float>(otherwise.b) / 255};
        }
        float alpha = 1 - transparency;
        if (transparencyValue != unsetValue && transparencies && !transparencies->isEmpty())
            alpha *= 1 - transparencies->at(transparencyValue)[0];
        return {byte(c[0]), byte(c[1]), byte(c[2]), byte(alpha)};
    }

    friend bool operator==(const ColourSource&, const ColourSource&) = default;

  private:
    static uint8_t byte(float fraction) {
        return fraction > 0 ? static_cast<uint8_t>(std::min(fraction, 1.f) * 255 + 0.5f) : uint8_t{0};
    }
};
