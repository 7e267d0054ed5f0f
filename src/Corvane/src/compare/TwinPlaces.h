#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <memory>
#include <string>

namespace yol {

class BoundaryInterpolant;
class Geometry;

// A place as it is in the other of the two compared cases. It has that case's variables, and makes formulas of them
// itself: the mean of a product isn't the product of the means, and a domain knows nothing of a wall's normals.

// The user may have a formula for the results that lack a variable, so it may be one in a single case.
bool isFormula(const std::string& variable);
Names getFormulas(const std::string& variable); // the texts in both cases
// Whether the domains of either case see it from their own frames.
bool dependsOnFrame(const std::string& variable);

// The boundary or region of the same name there, when it has the same nodes and faces in the same order. Else null.
Geometry* findTwinPart(const Geometry& part);
// What the boundary of the same name has in some domains there, or the same plane, in their order.
std::vector<Geometry*> findShownTwins(const Geometry& part, const Names& domains);
// The boundaries of some domains there that may lie in the place of this one, whatever they are called.
std::vector<Geometry*> findBoundariesAt(const Geometry& part, const Names& domains);
// The same points, faces and elements of other meshes that number their nodes as these do.
std::unique_ptr<Geometry> makeTwinOfPart(const Geometry& part, const Interpolant::Rename& rename);
// The same points and faces in other meshes. `toOthers` tells how the points take their values from there.
std::unique_ptr<Geometry> makeTwinOfPoints(const Geometry& part, std::unique_ptr<Interpolant> toOthers);
// For points at an edge of a surface, halfway to the middles of the faces around them: on the side where these lie. The
// others as they are.
TripletYOLVector findPointsInside(const Geometry& surface);
// Where the points of a boundary are in the other case, in which it may have moved a little.
struct MovedBoundary {
    std::shared_ptr<const BoundaryInterpolant> way; // null when it is compared at the same place in space
    // On the wall, which may be round where its faces are flat. Undefined for the points that have none there.
    TripletYOLVector places{};
    std::vector<char> hasStayed{}; // by point: the wall goes through it there, too, as far as flat faces can tell
};
// Each point takes the nearest place that looks the same way, as a thin plate has two sides. The first of the domains
// is the twin, which may have left the wall to that of the same name, as thin layers do that move with it. Beyond its
// end the boundary may go on in the others. A wall may have another shape there. Then only the points of what both have
// take a place, and those on a wall of another name. `points`: the vertices, or what stands for them there. Those that
// `haveMoved` with their piece of the wall lie on it there.
MovedBoundary findOnMovedBoundary(const Geometry& part, const Names& domains, const TripletYOLVector& points,
                                  const std::vector<char>& haveMoved = {});
// Moves the points of a wall to where the piece of it that they belong to stands there, if that is the same piece in
// another place. Returns which have moved; empty for none.
std::vector<char> moveWithPieces(const Geometry& part, TripletYOLVector& points);
// Whether both have as many of what a wall is made of, as fins or vanes. Else the nearest one may be another one, which
// hasn't moved here.
bool hasAsManyInOtherCase(const Geometry& wall);
// The same as findOnMovedBoundary on all their boundaries, for points that haven't moved: each takes the first that
// goes through it.
MovedBoundary findOnOtherBoundaries(const Geometry& part, const Names& domains);
// The same for a wall of a flow that no boundary of its name stands for there. Where the flow goes on behind it,
// nothing does unless a boundary of another name goes through it. No way when it ends there everywhere: its place in
// space tells then.
MovedBoundary findWallOfOneCase(const Geometry& wall, const Names& domains);
// The boundary as it stands there. It has areas and normals of its own.
std::unique_ptr<Geometry> makeTwinOfMoved(const Geometry& part, const MovedBoundary& there);
// The twin of a domain, for its nodes alone.
std::unique_ptr<Geometry> makeTwinOfNodes(const Geometry& mesh, std::unique_ptr<Interpolant> toOthers);
// What the formula takes from the shape of the place is the same for both.
void takeShape(Geometry& place, Geometry& twin, const std::string& formula);
// What a boundary that has moved takes from its shape: its normals have turned with its faces.
void turnNormals(Geometry& part, Geometry& twin, const std::string& formula);

} // namespace yol
