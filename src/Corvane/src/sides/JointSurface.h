#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/GeomDataAccess/Passages.h"
#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/FacePolygon.h"

#include <array>
#include <optional>

namespace yol {

// One side of a joint, on which the faces of the other side may lie otherwise.
class JointSurface {
  public:
    JointSurface(const DomainGeometry& mesh, const std::vector<int>& faceSets);

    struct Place {
        DomainGeometry::ElementFace face;
        float area;   // of the face
        double apart; // how far the point lies from it, squared, in parts of this area
        std::array<uint32_t, 3> nodes;
        std::array<double, 3> weights;
    };
    // The nearest place; none where this side doesn't reach. Where both sides belong to it, the one that faces the
    // other way than `outwards` counts. Good for many threads.
    std::optional<Place> find(const Triplet& point, const Triplet& outwards = {}) const;
    // The same on this side or on the copy of it that is nearest. `stretch` leads there from the point.
    struct PlaceInCopy {
        Place place;
        double moved; // from this side to the copy: see Passage
    };
    std::optional<PlaceInCopy> findInCopies(const Triplet& point, const Triplet& outwards, const Passage& passage,
                                            double stretch = 0) const;

    // A face of this side, and how much of it lies upon a polygon.
    struct Overlap {
        DomainGeometry::ElementFace face;
        double area;
        TripletD middle; // of this part, on the polygon
    };
    // `outwards` as above. Good for many threads.
    std::vector<Overlap> findOverlaps(const FacePolygon& polygon, const Triplet& outwards = {}) const;

    // Points outwards.
    static Triplet getArea(const DomainGeometry& mesh, const DomainGeometry::ElementFace& face) {
        return face.element.getAreaVectorForFace(face.side, mesh.getVertices());
    }

  private:
    struct Face {
        DomainGeometry::ElementFace face;
        Triplet area;
    };

    const TripletYOLVector& vertices_;
    ShapeSet triangles_;
    std::vector<Face> faces_;                // of which these are parts
    static constexpr double farthest = 0.25; // of the largest face's size: rounded joints gape where the faces differ
    float largestArea_ = 0;
    std::optional<BoxTree> tree_;
};

} // namespace yol
