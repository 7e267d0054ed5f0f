#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

bool touch(const Extents& one, const Extents& other);

// The outer faces of a mesh's elements that touch a box with their own, as polygons with vertices of their own.
std::unique_ptr<Geometry> selectOuterFaces(const Geometry& mesh, const Extents& near);

// The outer faces of a mesh's elements that bend on into others, and don't only end at an edge, with those around them.
struct RoundSides {
    explicit RoundSides(const Geometry& mesh);
    // The nearest one within a distance that bends itself, the place on it and the weights there. A point on a pin may
    // also lie in the plane in which that ends.
    shapeIndex findNearest(double distance, const Triplet& point, Triplet& place, std::vector<float>& weights) const;

    std::unique_ptr<const Geometry> faces{}; // as above, ready for a search; none where all is flat
    std::vector<float> heights{};            // how far the round side may lie off each of them
};

// The length of the longest face, across its extents.
float findLongest(const Geometry& faces);

} // namespace yol
