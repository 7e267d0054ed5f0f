#pragma once

#include "ogl/core/ObjectGeometry.h"

// Shapes that the viewer makes itself: symbols, tubes and ribbons, pulses along streak lines. All throw
// std::length_error when the result would be too large to index.

// A symbol in its own frame: along +z, of length 1. While RIMBECK_OBJ_FILE names a file, every symbol has the shape in
// it; std::runtime_error when that is damaged.
Shapes symbolShape(const SymbolRecord&);
// One copy of the symbol for every instance that isn't hidden.
Shapes placeSymbols(const SymbolInstancesRecord&);
// The matrix that puts a symbol to a point, along a direction, its y axis towards `up`.
struct SymbolFrame {
    Vec3f side, up, direction;
    SymbolFrame(Vec3f direction, Vec3f up);
    Vec3f place(Vec3f p) const { return p.x * side + p.y * up + p.z * direction; }
};

// The profile swept along every path.
Shapes sweepProfile(const ExtrusionRecord&);

// Which part of a streak line is drawn: all of it (front below 0), from its start to the front, or pulses of a length
// that follow one another at an interval.
struct PulseTimes {
    float front = -1, interval = -1, length = -1;
};
// Lines, ribbons or tubes for the pulses; `symbol`, when given, goes to the front of each instead.
Shapes makePulses(const Shapes& loaded, const StreakLines&, const PulseTimes&);
Shapes placeStreakSymbols(const Shapes& loaded, const StreakLines&, const PulseTimes&, const SymbolRecord&,
                          bool sizeByDimension);

// An arrow from -offset to 1 - offset along z.
Shapes arrowShape(int resolution, float offset, float headRadius, float headLength, float shaftRatio);
// A sphere of diameter 1 around the origin.
Shapes sphereShape(int resolution);
