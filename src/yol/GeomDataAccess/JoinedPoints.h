#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/Expressions/ExpressionProgram.h"
#include "yol/Geometry/SharedVertices.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// The vertices that domains of a case have in common where they touch.
struct JoinedDomains {
    std::map<std::string, uint32_t> domains; // their paths, with their numbers among the meshes
    std::shared_ptr<const SharedVertices> vertices;
};
// The engine knows those of the case that a domain belongs to.
void setJoinedDomainsFinder(JoinedDomains (*find)(const std::string& domain));

// The points that parts of one surface have in common there.
SharedVertices findJoinedPoints(const std::vector<const Geometry*>& parts);

// A part of a location, of which an expression, the value, has been added up over all vertices.
struct AddedPart {
    Geometry* geometry;
    ExpressionProgram program;
    std::shared_ptr<ExpressionDataIF> points;
};

// Where domains touch, each has the vertices of the joint. Here they count once: with the value that the domains have
// there, and with all that the elements on each side add to an area, a volume or a flow. So sums, means and counts are
// those of the same mesh in one piece. Vertices that only lie in the same place, as on the two sides of a thin wall,
// stay apart.
void countJoinedPointsOnce(const std::vector<AddedPart>& parts, const std::string& value, ExpressionTotals& totals);

} // namespace yol
