#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The faces of a boundary or another surface of the mesh in one domain.
class BoundaryGeometry : public Geometry {
  public:
    static void registerType(); // as "BoundaryGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;

    // Adds "Force" + suffix, and one for each fluid ("Water.Force"), from the momentum flow that the
    // solver wrote for the boundary. Nothing when it wrote none. Suffix: "" or that of a transient statistic.
    void addForcesOnBoundary(const std::string& suffix);

    // Appends one entry for each point: the nodes of the domain behind the face that the point lies beside, else an
    // empty one. How near that is tells the layer tolerance of the statistics.
    void makeBoundaryHybridInterpolant(const TripletYOLVector& points, HybridInterpolant& interpolant,
                                       ProjectionStatistics& statistics) const;
};

} // namespace yol
