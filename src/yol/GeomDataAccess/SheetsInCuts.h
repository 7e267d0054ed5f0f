#pragma once

#include <string>
#include <vector>

namespace yol {

class GeometricZAQObject;
class Geometry;

// Where a cut lies exactly in a wall without thickness it has the values of one side, whichever that is. Tells the
// user.
void warnOfSheets(const GeometricZAQObject& cut);
void
    setWallsFinder(std::vector<Geometry*> (*find)(const std::string& domain)); // those of fluids: the engine knows them

} // namespace yol
