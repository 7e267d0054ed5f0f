#pragma once

#include "ogl/core/ObjectGeometry.h"
#include "ogl/core/StrokeFont.h"

#include <optional>

// Texts as geometry, for files whose readers have no letters of their own, or none beyond English.

// The letters of texts that share a colour, as lines or as faces, whichever the font has.
struct Lettering {
    std::optional<Rgba> colour; // none: that of the texts
    Shapes shapes;
};

// Adds a text that begins, is centred or ends (0, 1, 2) at the origin, turned by an angle; a line of it is `height`
// high.
void writeLetters(const std::string& text, int justification, double degrees, StrokeFont&, double height, Vec3f origin,
                  std::vector<Lettering>&);
