#pragma once

#include "yol/GeomDataAccess/SidesOfEdges.h"

namespace yol {

class DomainGeometry;
class TROVDIImp;
class Variable;

// Around an edge that sticks out into the flow, as between two facades, the nodes have the mean of both sides, though a
// pressure may jump there: the flow separates.

// Finds them in all meshes of a case, unless they are known of these. That comes when walls are built, before many
// threads ask.
void findSharpEdges(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results);

// Whether a wall has vertices at such edges. Where it goes round them itself, each side has its own ones.
bool reachesSharpEdge(const Geometry& wall);
EdgesOfWalls findEdgesOfWalls(const std::string& domain);
std::vector<Geometry*> findWallsOfFluid(const std::string& domain); // all; none of what may be a solid
// Gives its vertices there what its own faces have, as far as that goes on to them. Returns its variable: making that
// on the faces may replace it. Null where nothing has changed.
Variable* takeOwnSideOfEdges(Geometry& wall, Variable& atVertices);

} // namespace yol
