#pragma once

#include "yol/GeomDataAccess/FunctionWeights.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

// A geometry's points with the components of the area vectors, of which the areas in `Area` are the lengths.
class WeightedPoints : public PointsOfGeometry {
  public:
    using PointsOfGeometry::PointsOfGeometry;

    bool fetch(const std::string& name) override { return isAreaVector(name) || PointsOfGeometry::fetch(name); }
    bool column(const std::string& name, int component, ExpressionColumn& column) override;

    static bool isAreaVector(const std::string& name) { return name.starts_with("Area Vector "); }
};

// Results that lie on the faces of boundaries, or in the elements behind them, are exact there; what has no values on
// faces is taken at the vertices. A formula has one place, whether it is written out or the name of a variable.
VarLocation chooseLocation(Geometry& geometry, const std::vector<std::string>& values,
                           const std::vector<std::string>& used, FunctionResult result);

} // namespace yol
