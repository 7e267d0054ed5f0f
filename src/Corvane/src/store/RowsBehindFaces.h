#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementWeights.h"
#include "yol/Geometry/goOnInRow.h"

#include <tuple>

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

    // The elements that tell how a value changes on the last way, on the same way before it, and before that; none
    // where nothing does.
    static constexpr size_t steps = std::tuple_size_v<RowChanges>;
    const std::array<ElementWeights, steps>& getTellers() const { return tellers_; }

    struct Change {
        float further = 0; // from the element to the face; a front on the way doesn't go on
        float error = 0;   // that this may have
    };
    // getValue(step, place) gives the values of the elements above.
    template <class F>
    Change findChange(size_t face, float own, const QuantityKind& kind, F getValue) const {
        RowChanges changes{};
        size_t known = 0;
        for (size_t step = 0; step < steps && isDefined(own); ++step) {
            const auto& [firsts, elements, weights] = tellers_[step];
            bool isKnown = firsts[face] < firsts[face + 1];
            for (size_t i = firsts[face]; i < firsts[face + 1]; ++i) {
                const float value = getValue(step, i);
                isKnown &= isDefined(value);
                changes[step] += double(value - own) * double(weights[i]);
            }
            if (isKnown)
                ++known;
            else
                changes[step] = step > 0 ? changes[step - 1] : 0;
        }
        return {float(goOnInRow(double(own), changes, kind)), float(findErrorInRow(changes, known))};
    }

  private:
    std::array<ElementWeights, steps> tellers_; // of the faces
};

} // namespace yol
