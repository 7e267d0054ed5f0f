#pragma once

#include "Corvane/src/store/DomainGeometry.h"

#include <functional>

namespace yol {

// The outer faces of a mesh. A variable may have a value on each of them, besides those at the vertices: boundaries
// take it, where a mean of vertices would lose what changes from face to face, or at an edge.
class OuterFaces {
  public:
    static constexpr const char* setName = "Outer Faces"; // of the list of such values
    struct Face {
        uint32_t element; // counted through all sets
        int side;
        auto operator<=>(const Face&) const = default;
    };
    struct Slope { // across a part of a face
        Face place;
        double outwards;
        double part;
    };
    static const OuterFaces& of(const DomainGeometry& mesh); // found when first asked for
    static TripletYOLVector findMeans(const DomainGeometry& mesh, const TripletYOLVector& atVertices);

    // What a variable has on some of them, one number for each or x y z. Empty where it has no such list.
    static std::vector<float> readValues(const Variable& variable, size_t count,
                                         const std::function<Face(size_t)>& faceAt);

    static Triplet findArea(const DomainGeometry& mesh, const Shape& element, int side); // outwards

    size_t size() const { return faces_.size(); }
    const Face& operator[](size_t i) const { return faces_[i]; } // ascending
    size_t find(const Face& face) const;                         // the size when it is none of them
    bool has(const Face& face) const { return find(face) < size(); }
    std::vector<int> findFaceSets(const DomainGeometry& mesh) const; // of each, from 1; 0 for none

  private:
    std::vector<Face> faces_;
};

} // namespace yol
