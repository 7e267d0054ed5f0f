#pragma once

#include "yol/Geometry/Geometry.h"

#include <algorithm>
#include <array>
#include <functional>

namespace yol {

// A place on a face of a surface, and the element in which it lies. Together those of a face stand for it: a small one
// has its middle alone.
struct PlaceOnFace {
    size_t face;
    float share = 1;                   // of the face
    std::array<float, 4> corners = {}; // how much they count at the place; all 0 for the middle
    Triplet point{};
    int domain = -1;  // among those of the surface's interpolant; negative: it lies in none
    int element = -1; // counted through all sets of the domain
    Shape shape{};
    int side = -1;           // of the element, in which it lies; negative: in none
    bool isOuter = false;    // that is one of the mesh
    bool isOverSide = false; // the surface bends through the corners of the side, which is flat
    bool isOnWall = false;   // beside all such sides: there the nodes of the element tell what is, and not the element

    bool isMiddle() const { return std::ranges::all_of(corners, std::logical_not()); }
};

// A domain in which a surface has points.
struct MeshOfPoints {
    const Geometry* mesh; // null when it is gone
    bool isFluid;         // it may have round walls within
};

// Looks them up for a surface whose points are known in some domains, each in those that hold the face's corners, in
// the order of the faces. A face all of whose corners are known has a place in a domain, also where it reaches from one
// to the next or lies a little beside them. `meshes` are the domains of the surface's interpolant in their order.
std::vector<PlaceOnFace> findPlacesOnFaces(const Geometry& surface, const std::vector<MeshOfPoints>& meshes);

// The nodes of its faces, in the order of the face sets.
std::vector<std::span<const int>> listFaces(const Geometry& surface);

} // namespace yol
