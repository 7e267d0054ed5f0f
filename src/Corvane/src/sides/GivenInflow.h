#pragma once

#include "Corvane/src/sides/OpeningNodes.h"
#include "Corvane/src/sides/RowsBehindFaces.h"

#include <map>

namespace yol {

// With what a fluid comes in, where the solver was told that: the cells behind have it as it has met others there.
class GivenInflow {
  public:
    // `faceSets`: those to which the openings of a boundary belong.
    GivenInflow(const Variable& variable, const DomainGeometry& mesh, const std::set<int>& faceSets);
    bool isKnown() const { return !ofFaceSets_.empty(); }

    struct Inlet {
        const OpeningFaces& faces;
        const std::vector<int>& faceSets; // of each
        const std::vector<char>& leaves;  // whether the flow does
    };
    // For each of the openings, undefined where nothing is given. `behind` and `changes`: the variable in the cells
    // behind all faces of the boundary, and how it changes there.
    std::vector<float> findValues(const Inlet& inlet, const std::vector<float>& behind,
                                  const std::vector<RowsBehindFaces::Change>& changes) const;

  private:
    // What is told for the faces of one face set.
    struct Values {
        float ofAll;                             // unless places have their own
        std::map<std::vector<int>, float> there; // by the vertices of a face, ascending, or by a single one

        float find(std::vector<int> nodes) const;
    };
    const DomainGeometry& mesh_;
    std::map<int, Values> ofFaceSets_;
};

} // namespace yol
