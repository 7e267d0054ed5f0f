#pragma once

#include "Corvane/src/sides/OuterFaces.h"

#include <map>
#include <optional>
#include <set>
#include <span>

namespace yol {

// What the solver was told of a variable at inlets and walls: the cells behind these have it as it has met others
// there.
class GivenValues {
  public:
    GivenValues() = default;
    GivenValues(const Variable& variable, const DomainGeometry& mesh, const std::set<int>& faceSets);

    bool isKnown() const { return !ofFaceSets_.empty(); }
    bool has(int faceSet) const { return ofFaceSets_.contains(faceSet); }
    std::optional<float> findEven(int faceSet) const; // none unless it is one number
    // On one of their faces; UNDEFINED where nothing is given.
    float find(int faceSet, const OuterFaces::Face& face) const;

    struct Cell { // behind a face through which a fluid comes in
        double value;
        double step;   // how steeply that changes in its row
        double weight; // of the face
    };
    // Whether all of an inlet can have what is given, by the cells behind it.
    bool fitsInlet(int faceSet, std::span<const Cell> cells) const;

  private:
    struct Values {
        float ofAll;                             // unless places have their own
        std::map<std::vector<int>, float> there; // by the vertices of a face, ascending, or by a single one

        float find(std::vector<int> nodes) const;
    };
    const DomainGeometry* mesh_ = nullptr;
    std::map<int, Values> ofFaceSets_;
};

} // namespace yol
