#pragma once

#include "yol/Geometry/Geometry.h"

#include <functional>

namespace yol {

class VorynGeometry;

// The part of a structural surface that lies on its boundary, for sums and means over areas. Each element is as large
// as what is covered of it, and has the mean of the boundary's values there: so the sums are those of the boundary.
class LoadedPart : public Geometry {
  public:
    explicit LoadedPart(VorynGeometry& surface);

    // Whether a variable comes from the boundary, directly or through formulas.
    static bool isFromBoundary(const std::string& variable);

    // The values at the nodes of the surface that belong to the part: those that are known there, or else the means of
    // its elements.
    std::unique_ptr<Variable> bringToNodes(const Variable& onElements, const Variable* known) const;

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    std::unique_ptr<Variable> takeFromBoundary(const std::string& name);
    std::unique_ptr<Variable> spread(const Variable& onElements) const;

    VorynGeometry& surface_;
    std::vector<size_t> elements_, nodes_; // of the surface, for each vertex
};

} // namespace yol
