#pragma once

#include "yol/Geometry/ElementInterpolant.h"

#include <optional>
#include <set>

namespace yol {

class DomainGeometry;

// Each face of a joint has the value between the elements on both sides of it, which is the same for both. What these
// don't have in common, and faces with none beyond them, have that of the element behind.
class ElementsBesideJoint : public ElementsBehindFaces {
  public:
    // The elements count through all sets of the domain; with the side of each that is the face.
    ElementsBesideJoint(const std::string& domain, std::vector<int> elements, std::vector<int> sides)
        : ElementsBehindFaces(domain, std::move(elements)), sides_(std::move(sides)) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBesideJoint>(*this); }

  private:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;
    void mixWithOthers(const Variable& variable, VarType type, std::vector<float>& values) const;
    // None when it has all faces in these sets.
    std::optional<ElementsBesideJoint> addFaces(const DomainGeometry& mesh, const std::set<int>& faceSets) const;

    std::vector<int> sides_;
};

} // namespace yol
