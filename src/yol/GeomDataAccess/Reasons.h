#pragma once

#include <string>

namespace yol {

class GeometricZAQObject;

// What the user is told of objects that hold nothing.

std::string describeValue(const std::string& variable, float value); // in the units that the user prefers
// The reason for an object that has a place of its own: it misses its domains, which reach from here to there.
void explainMiss(GeometricZAQObject& object);

} // namespace yol
