#pragma once

#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;

// What the user is told of objects that hold nothing.

std::string describeValue(const std::string& variable, float value); // in the units that the user prefers
// The reason for an object that has a place of its own: it misses its domains, which reach from here to there.
void explainMiss(GeometricZAQObject& object);

// As an isosurface, which may be empty at one timestep and not at the next.
bool isShapedByValues(const GeometricZAQObject& object);
// Of an object without geometry in these cases, given by their paths: nothing there belongs to it. False where they
// lack what it is made of.
bool isKnownToBeEmpty(GeometricZAQObject& object, const std::vector<std::string>& cases);

// It belongs to other cases than these, or is made of what they alone have.
bool isOfOtherCases(const GeometricZAQObject& object, const std::vector<std::string>& cases);

} // namespace yol
