#pragma once

#include "Corvane/src/store/ElementsBesideBoundary.h"

#include <optional>
#include <set>

namespace yol {

// Each face of a joint has the value between the elements on both sides of it, which is the same for both. What these
// don't have in common, and faces with none beyond them, are like those of other boundaries.
class ElementsBesideJoint : public ElementsBesideBoundary {
  public:
    using ElementsBesideBoundary::ElementsBesideBoundary;
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBesideJoint>(*this); }

  private:
    class Mixture;

    void bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const override;
    // None when it has all faces in these sets.
    std::optional<ElementsBesideJoint> addFaces(const DomainGeometry& mesh, const std::set<int>& faceSets) const;
};

} // namespace yol
