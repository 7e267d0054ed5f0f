#pragma once

#include "yol/Geometry/FaceUnits.h"

#include <span>
#include <vector>

namespace yol {

// The values of the cells on one side of a surface, or their means on both sides, at its faces. Where the cells lean,
// such a value belongs to a place beside the middle of its face.
class SurfaceMeans {
  public:
    struct Face {
        Face() = default;
        explicit Face(const FacePolygon& polygon);
        Triplet findFoot(const TripletD& place) const { // as seen from the middle, along the face
            const TripletD way = place - middle, upright(normal);
            return Triplet(way - upright * way.dot(upright));
        }

        TripletD middle;
        Triplet normal;
        FaceUnits units;
        Triplet offset;       // along the face, from its middle to where its mean belongs
        Triplet lean;         // from there to the foot of a cell whose values go on along the mesh and not straight up
        int part = 0;         // of the surface: values jump between them
        int block = 0;        // of the mesh: values may jump, as beside a filter, but mostly go on
        bool isPiece = false; // of a face that has the mean: all its pieces together keep that

        // Of quads between the ends of turned prisms. The faces of the row alone tell of a mean that goes along it: in
        // the others a flow that turns with the prisms has other components.
        struct Row {
            int side = -1; // of the face, 0 or 1, that leads along it; -1: there is none
            Triplet direction;
        };
        Row row;
    };
    struct Corner {
        int64_t node;
        uint32_t face;
    };
    // The corners go from face to face, and around each.
    SurfaceMeans(std::vector<Face> faces, std::vector<Corner> corners);

    // Whether any belongs considerably beside the middle.
    static bool areAnyBeside(std::span<const Face> faces);

    // Brings the means to the middles, by their slopes along the surface. Where they jump that makes no new peaks.
    void moveToMiddles(std::span<float> values, size_t components) const;

    // The highest value of each face and those around it. The last faces may have none.
    std::vector<float> findHighestAround(std::span<const float> values) const;

  private:
    struct Slope {
        double getStep(const Face& face, const Triplet& way) const {
            return along[0] * way.dot(face.units[0]) + along[1] * way.dot(face.units[1]);
        }
        double along[2] = {};
    };
    static bool staysInRow(const Face& face);
    std::vector<float> findSteps(std::span<const float> values, size_t components) const;
    bool isAt(uint32_t face, uint32_t corner) const;
    template <class F>
    void forNeighbours(size_t face, F visit) const;
    template <class P, class V>
    Slope findSlope(size_t face, P findPlace, V findValue) const;

    std::vector<Face> faces_;
    std::vector<uint32_t> others_;              // the faces at each node
    std::vector<std::array<uint32_t, 2>> ends_; // of those at the same node, for each corner of each face
    std::vector<uint32_t> firsts_;              // of these, for each face
};

} // namespace yol
