#pragma once

#include "gtm_common/mesh/FaceMesh.h"

// Pairs the vertices and faces of two face meshes that are the same surface, or that a periodic shift or turn takes
// onto each other.
namespace gtm {

using FaceMeshPair = std::array<FaceMesh*, 2>;

struct Match {
    // For each face of side 0 the vertices of side 1 that lie on its corners: as FaceMesh::faces() numbers them.
    Array<Face> partnerVertices() const;

    FaceMeshPair sides;
    Array<int> vertexMap; // for each vertex in the layout of side 0 that of side 1
    Array<int> faceMap;   // likewise for faces
};

// Finds the faces that belong to a map of vertices, and mends the map where some are mixed up.
std::optional<Match> calculateFaceMap(const FaceMeshPair& sides, Array<int> vertexMap);

// By position, after side 0 is transformed. The tolerance is a fraction of the length of the edges.
std::optional<Match> matchFaceMeshes(const FaceMeshPair& sides, const AffineTransform& transform, double tolerance);

// For each entry of one list the place of the same number in the other; none unless they hold the same numbers.
std::optional<Array<int>> findArrayPermutation(std::span<const int> from, std::span<const int> to);

struct Periodicity {
    enum Kind { none, translation, rotation } kind = none;
    std::array<Point, 2> axis{}; // in metres
};

// What takes the face meshes of one side of a periodic interface onto as many of the other.
AffineTransform findPeriodicTransformation(const Periodicity& periodicity,
                                           const std::array<std::vector<FaceMesh*>, 2>& sides);

} // namespace gtm
