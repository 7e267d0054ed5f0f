#pragma once

#include "Corvane/src/variables/SurfaceMapping.h"

#include <algorithm>
#include <array>

namespace yol {

class Geometry;

// Which faces of a flow boundary lie under each element of a structural surface, and with how much of their area.
// Elements may reach beyond the boundary, and be finer or coarser than its faces.
class ElementAreas {
  public:
    ElementAreas() = default;
    ElementAreas(const Geometry& surface, const std::vector<Geometry*>& parts, const SurfaceMapping::Search& search);

    struct Face {
        int part = 0;
        std::array<int, 3> corners{}; // the first
        Triplet normal;
        size_t end = 0; // of its vertices
    };
    // The area that a vertex of the boundary stands for, shared by the corners of the element as levers are: so forces
    // keep their moments.
    using Shares = std::array<float, 4>;

    // Calls visit(face, vertex, shares) for all that lies under an element, unless that is fine.
    template <class F>
    void forVertices(size_t element, F visit) const {
        for (size_t f = firstFaces_[element]; f < firstFaces_[element + 1]; ++f)
            for (size_t v = f == 0 ? 0 : faces_[f - 1].end; v < faces_[f].end; ++v)
                visit(faces_[f], vertices_[v], shares_[v]);
    }
    // From 0 to 1: which part of the element lies on the boundary.
    float getCover(size_t element) const { return covers_[element]; }
    // The middle of that part.
    const Triplet& getMiddle(size_t element) const { return middles_[element]; }
    // Whether it doesn't reach beyond the boundary, but for rounding.
    bool isWhole(size_t element) const { return covers_[element] > wholeCover; }
    bool areAllWhole() const {
        return std::ranges::all_of(covers_, [](float cover) { return cover > wholeCover; });
    }
    // Whether that is all of it, with faces that aren't smaller: then what its corners have tells all.
    bool isFine(size_t element) const { return areFine_[element]; }
    // Whether some elements lie between two sides of the boundary, or on the back of a solid, so that normals decide.
    bool hasTwoSides() const { return hasTwoSides_; }

  private:
    static constexpr float wholeCover = 0.996f;

    std::vector<float> covers_;
    std::vector<Triplet> middles_;
    std::vector<char> areFine_;
    std::vector<size_t> firstFaces_{0}; // of each element, and the end
    std::vector<Face> faces_;
    std::vector<int> vertices_;
    std::vector<Shares> shares_;
    bool hasTwoSides_ = false;
};

} // namespace yol
