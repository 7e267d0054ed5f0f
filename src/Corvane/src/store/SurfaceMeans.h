#pragma once

#include "yol/DataHandling/Triplet.h"

#include <span>
#include <vector>

namespace yol {

class FacePolygon;

// Means of the values on both sides of a surface, at its faces. Where the cells lean, such a mean belongs to a place
// beside the middle of its face.
class SurfaceMeans {
  public:
    struct Face {
        Face() = default;
        explicit Face(const FacePolygon& polygon);
        TripletD findFoot(const TripletD& place) const { // as seen from the middle, along the face
            const TripletD way = place - middle;
            return way - normal * way.dot(normal);
        }

        TripletD middle, normal;
        TripletD units[2]; // the products with these tell a way along the face in parts of its size
        TripletD offset;   // along the face, from its middle to where its mean belongs
        int64_t part = -1; // of the surface: values jump between them. -1: the face keeps its value
    };
    struct Corner {
        int node;
        uint32_t face;
    };
    SurfaceMeans(std::vector<Face> faces, std::vector<Corner> corners);

    // Whether any belongs considerably beside the middle.
    static bool areAnyBeside(std::span<const Face> faces);

    // Brings the means to the middles, by their slopes along the surface. Where they jump that makes no new peaks.
    void moveToMiddles(std::span<float> values, size_t components) const;

  private:
    struct Slope {
        double along[2] = {};
    };
    template <class F>
    void forNeighbours(size_t face, F visit) const;
    Slope findSlope(size_t face, std::span<const float> values, size_t components, size_t component) const;

    std::vector<Face> faces_;
    std::vector<Corner> corners_;               // by node
    std::vector<std::array<uint32_t, 2>> ends_; // of the corners at the same node, for each corner of each face
    std::vector<size_t> firsts_;                // of these, for each face
};

} // namespace yol
