#pragma once

#include <functional>
#include <string>
#include <vector>

namespace yol {

class Geometry;

// Around a sharp edge of a body the pressure may jump from one wall to the next, and the nodes there have the mean of
// both. What lies straight before one of these walls, up to a cell away, takes what that wall has at the edge instead.
// Surfaces stay as they are: they have the values of their cells.
void takeSidesOfEdges(Geometry& pointsOrLines);

// The walls of a domain that reach such an edge, and which of its nodes lie at one.
struct EdgesOfWalls {
    std::vector<Geometry*> walls;
    const std::vector<bool>* isAtEdge = nullptr;
};
void setEdgesFinder(EdgesOfWalls (*find)(const std::string& domain)); // the engine knows them

} // namespace yol
