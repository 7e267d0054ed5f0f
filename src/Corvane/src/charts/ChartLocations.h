#pragma once

#include "Corvane/src/charts/XYData.h"
#include "yol/Geometry/GeometryTypes.h"

#include <optional>

namespace yol {

class GeometricZAQObject;
class Geometry;

// What a location has in one domain, or across the domains of one case.
struct LocationPart {
    GeometricZAQObject* object;
    std::string domain;
    Geometry* geometry; // valid until the object's next event

    // At each vertex, in the user's units. None when the variable has no values here.
    std::optional<ChartValues> getValues(const std::string& variable, const std::string& boundaryValues,
                                         bool isAbsolute) const;
    // The same in the elements or on the faces.
    std::optional<ChartValues> getValuesIn(VarLocation cells, const std::string& variable, bool isAbsolute) const;
    // At each vertex. It is known of what the user has put at a place in space.
    std::vector<Matter> getMatter() const;
};

// locations: names or paths of graphic objects and domain groups, with commas between. No case name: of all cases.
// kind: what a name means first (ObjectNames.h).
std::vector<LocationPart> getLocationParts(const std::string& locations, const std::string& caseName,
                                           const std::string& kind = "geometry");
bool existsAsLocation(const std::string& nameOrPath);

// Vertices of one part that follow each other without a gap.
struct LocationPiece {
    size_t part;
    std::vector<int> vertices;
    bool followsBreak = true; // false: it goes on where the piece before ends
};
// In their order along the location. A part without lines is one piece of all its vertices.
std::vector<LocationPiece> getPiecesInOrder(const std::vector<LocationPart>&);

// The units in which the user reads a variable or an expression; "" for plain numbers and for what is unknown.
std::string getPreferredUnits(const std::string& variableOrExpression);

} // namespace yol
