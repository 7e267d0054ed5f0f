#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/FaceUnits.h"
#include "yol/VariableData/QuantityKind.h"

#include <memory>
#include <span>
#include <vector>

namespace yol {

// The faces of a surface, each with the nodes of its corners.
struct FacesOfSurface {
    FacesOfSurface(std::shared_ptr<const TripletYOLVector> itsVertices, const std::vector<std::span<const int>>& faces);
    size_t size() const { return firsts.size() - 1; }
    std::span<const int> operator[](size_t face) const {
        return {nodes.data() + firsts[face], firsts[face + 1] - firsts[face]};
    }

    std::shared_ptr<const TripletYOLVector> vertices;
    std::vector<int> nodes;
    std::vector<size_t> firsts{0};
};

// How a quantity changes along some faces of a surface, as those around them tell. On each face it changes evenly, so
// that the mean of the whole face stays what it is.
class SlopesOnFaces {
  public:
    using Along = std::array<double, 2>; // in parts of the face's size

    SlopesOnFaces(const FacesOfSurface& surface, std::vector<int> faces);
    size_t size() const { return faces_.size(); }
    int getFace(size_t i) const { return faces_[i]; }
    Along measure(size_t i, const Triplet& way) const;

    // By the values of all faces of the surface, `step` numbers apart. It goes no further than the faces on that side
    // do, and where there are none, to nothing that can't be.
    Along find(size_t i, const float* values, size_t step, const QuantityKind& kind) const;
    // What the faces have at their corners, one after the other, by `components` numbers for each face of the surface.
    std::vector<float> findAtCorners(const std::vector<float>& values, size_t components,
                                     const QuantityKind& kind) const;

  private:
    struct Around { // a face with a common corner, and the face itself
        int face;
        std::array<float, 2> way; // from middle to middle
    };
    std::span<const Around> getThoseAround(size_t i) const {
        return {around_.data() + firsts_[i], firsts_[i + 1] - firsts_[i]};
    }

    std::vector<int> faces_;
    std::vector<FaceUnits> units_;
    std::vector<size_t> firsts_{0};
    std::vector<Around> around_;
    std::vector<size_t> firstCorners_{0};
    std::vector<Along> corners_; // from the middle
};

} // namespace yol
