#pragma once

namespace yol {

// How faces look away from each other where a body has a sharp edge: cosines between their normals.
struct FacesAtEdge {
    static constexpr double sharp = 0.7;  // at most between the two: a cylinder of eight sides has no such edges
    static constexpr double smooth = 0.9; // of the two, one looks further away than that from any third
};

} // namespace yol
