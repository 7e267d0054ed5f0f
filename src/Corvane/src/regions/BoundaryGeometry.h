#pragma once

#include "yol/Geometry/Geometry.h"

#include <set>

namespace yol {

// The faces of a boundary or another surface of the mesh in one domain.
class BoundaryGeometry : public Geometry {
  public:
    static void registerType(); // as "BoundaryGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;
    // With values on its faces it has others than the nodes of the mesh where boundaries meet. So has a wall under a
    // film, one with a sharp edge, and what the flow passes.
    bool hasOwnValues() const override;
    const Variable* getOwnVariable(const std::string& name) override; // null for what isn't the solver's

    // Adds "Force" + suffix, and one for each fluid ("Water.Force"), from the momentum flow that the
    // solver wrote for the boundary. Nothing when it wrote none. Suffix: "" or that of a transient statistic.
    void addForcesOnBoundary(const std::string& suffix);

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    std::set<std::string> own_; // variables that have such values
};

} // namespace yol
