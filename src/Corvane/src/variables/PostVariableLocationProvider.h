#pragma once

#include "yol/Geometry/GeometryInterfaces.h"

#include <set>

namespace yol {

// Decides whether an expression is evaluated at the vertices of a geometry, on its faces or in its elements: where all
// variables of the results have values that it is made from.
class PostVariableLocationProvider : public VariableLocationProviderIF {
  public:
    VarLocation getLocationForExpressions(const Geometry& geometry,
                                          const std::vector<std::string>& expressions) override;

  private:
    VarLocation getLocationForVariables(const Geometry& geometry, const std::set<std::string>& names) const;
};

} // namespace yol
