#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementWeights.h"

#include <cmath>

namespace yol {

// What lies behind the faces of an opening. A flow that gets faster or warmer on its way does so in its last cell, too,
// and comes into the first as it was before that: so its values go on from the cells to the faces, along the rows that
// end there, or as the cells around tell where there are no rows, as between tetrahedra.
class RowsBehindFaces {
  public:
    struct Face {
        uint32_t element; // behind it, counted through all sets
        int side = -1;    // of the element; -1: its value stays as it is
        Triplet way;      // from the middle of the element to where the value belongs
    };
    RowsBehindFaces(const DomainGeometry& mesh, const std::vector<Face>& faces);

    // The elements that tell how a value changes on the last way, and on the same way before it; none where nothing does.
    const ElementWeights& getNext() const { return next_; }
    const ElementWeights& getBefore() const { return before_; }

    struct Change {
        float further = 0;   // from the element to the face; a front on the way doesn't go on
        float steepness = 0; // how much it changes on such a way there, also in a front
    };
    // The functions give the values of the elements above, by their places there.
    template <class F, class G>
    Change findChange(size_t face, float own, F next, G before) const {
        if (!isDefined(own))
            return {};
        float change = 0, changeBefore = 0;
        bool isOneSign = true, isKnownBefore = before_.firsts[face] < before_.firsts[face + 1];
        for (size_t i = next_.firsts[face]; i < next_.firsts[face + 1]; ++i)
            if (const float value = next(i); isDefined(value)) {
                change += (value - own) * next_.weights[i];
                isOneSign &= value * own >= 0;
            }
        for (size_t i = before_.firsts[face]; i < before_.firsts[face + 1]; ++i) {
            const float value = before(i);
            isKnownBefore &= isDefined(value);
            changeBefore += (value - own) * before_.weights[i];
        }
        if (!isKnownBefore)
            changeBefore = change;
        return {limit(own, change, changeBefore, isOneSign), std::max(std::abs(change), std::abs(changeBefore))};
    }

  private:
    static float limit(float own, float change, float before, bool isOneSign);

    ElementWeights next_, before_; // of the faces
};

} // namespace yol
