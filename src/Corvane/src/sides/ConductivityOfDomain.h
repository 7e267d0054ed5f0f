#pragma once

#include "Corvane/src/store/ElementValues.h"

#include <functional>

namespace yol {

// How well a domain conducts heat, as its file tells it in the elements: alike in all directions, by one
// ThermalConductivity, or by one along each axis, as of boards, windings and battery cells.
class ConductivityOfDomain {
  public:
    ConductivityOfDomain() = default; // of which nothing is known
    explicit ConductivityOfDomain(const DomainGeometry& mesh);

    // Of the variables that any of the domains has.
    static std::vector<std::string> findNames(const TROVDIImp& results);
    // In the order X, Y, Z; all the same one, or null where the file has none.
    static std::array<const Variable*, 3> findVariables(const std::string& domain);
    static std::array<const FloatYOLVector*, 3> findAtNodes(const std::string& domain); // the same there

    // Along each axis; empty where the results don't tell it in the elements.
    static std::function<Triplet(const Shape&)> readAlongAxes(const DomainGeometry& mesh);

    bool isKnown() const { return !alongAxes_.empty(); }
    bool isAlike() const { return alongAxes_.size() == 1; } // in all directions
    bool has(const Shape& element) const {
        return std::ranges::all_of(alongAxes_, [&](const ElementValues& values) { return values.has(element); });
    }
    Triplet getAlongAxes(const Shape& element) const {
        return isAlike() ? Triplet(1, 1, 1) * alongAxes_[0][element].x()
                         : Triplet(alongAxes_[0][element].x(), alongAxes_[1][element].x(), alongAxes_[2][element].x());
    }
    // Through a face with a normal of this direction.
    float findAcross(const Shape& element, const Triplet& normal) const {
        return isAlike() ? alongAxes_[0][element].x() : findAcross(getAlongAxes(element), normal);
    }
    static float findAcross(const Triplet& alongAxes, const Triplet& normal) {
        return Triplet(alongAxes[0] * normal[0], alongAxes[1] * normal[1], alongAxes[2] * normal[2]).dot(normal) /
               normal.dot(normal);
    }

  private:
    std::vector<ElementValues> alongAxes_; // one, or three
};

} // namespace yol
