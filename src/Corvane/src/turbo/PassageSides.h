#pragma once

#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/Geometry/GeometryAPI.h"

namespace yol {

// Where a circle round the axis enters a mesh or leaves it.
struct PassageCrossing {
    double theta;
    bool isEntry; // the mesh lies at greater angles
};

// The outer faces of a mesh that circles round the axis pass: blades, periodic sides. Between their corners the axial
// distance, the radius and the angle are even, so a circle along a round wall meets none.
class PassageSides {
  public:
    PassageSides(const Geometry& mesh, const CTransformImp_XYZ2ART& axis);

    // Appends those of the circle through a point. Where faces meet there are several at one angle.
    void findCrossings(const MeridionalPoint& point, std::vector<PassageCrossing>& crossings) const;

  private:
    struct Face {
        std::array<double, 3> thetas; // of its corners
        bool isEntry;
    };
    bool findAt(const Triplet& point, std::vector<PassageCrossing>& crossings) const;

    GeometryAutoPtr triangles_; // in the meridional plane: axial, radial, 0
    std::vector<Face> faces_;
    float reach_ = 0; // how far beside a face its border still counts, for rounding
};

} // namespace yol
