#pragma once

#include "yol/GeomDataAccess/FunctionWeights.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

// A geometry's points with the components of the area vectors, of which the areas in `Area` are the lengths.
class WeightedPoints : public PointsOfGeometry {
  public:
    WeightedPoints(Geometry& geometry, VarLocation location, const StandIns& standIns)
        : PointsOfGeometry(geometry, location), standIns_(standIns) {}

    bool fetch(const std::string& name) override { return isAreaVector(name) || PointsOfGeometry::fetch(toRead(name)); }
    bool column(const std::string& name, int component, ExpressionColumn& column) override;

    static bool isAreaVector(const std::string& name) { return name.starts_with("Area Vector "); }

  private:
    const std::string& toRead(const std::string& name) const {
        const auto found = standIns_.find(name);
        return found == standIns_.end() ? name : found->second;
    }

    const StandIns& standIns_;
};

// Results that lie on the faces of boundaries, or in the elements behind them, are exact there; what has no values on
// faces is taken at the vertices. A formula has one place, whether it is written out or the name of a variable.
VarLocation chooseLocation(Geometry& geometry, const std::vector<std::string>& values,
                           const std::vector<std::string>& used, FunctionResult result);
// Differences lie in the elements where both cases have values there, else at the vertices.
VarLocation findLocationOfDifferences(const StandIns& differences, Geometry& geometry,
                                      std::vector<std::string> variables, FunctionResult result);

} // namespace yol
