#pragma once

#include "yol/Geometry/Geometry.h"

namespace yol {

// The geometry of a surface of the results. Variables come from the surface itself; those that the solver didn't write
// for it, from the domains around it.
class ResultsSurfaceGeometry : public Geometry {
  public:
    static void registerType(); // as "ResultsSurfaceGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;
    Variable* getVariable(const std::string& name, bool isExpression = false,
                          VarLocation location = VarLocation::Vertex) override;
    bool buildInterpolants() override;

  private:
    Variable* makeComponent(const std::string& name);
    Variable* readVariable(const std::string& name);
    Variable* makeUndefinedVariable(const std::string& name);
};

} // namespace yol
