#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementWeights.h"

#include <array>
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

    // The elements that tell how a value changes on the last way, on the same way before it, and before that; none
    // where nothing does.
    static constexpr size_t steps = 3;
    const std::array<ElementWeights, steps>& getTellers() const { return tellers_; }

    struct Change {
        float further = 0; // from the element to the face; a front on the way doesn't go on
        float error = 0;   // that this may have
    };
    // getValue(step, place) gives the values of the elements above. A flow may get faster from one cell to the next, as
    // at the beginning of a nozzle: what else does so only there is a front.
    template <class F>
    Change findChange(size_t face, float own, bool isOfFlow, F getValue) const {
        std::array<float, steps> changes{};
        float lowest = own, highest = own; // of those next to the face
        for (size_t step = 0; step < steps && isDefined(own); ++step) {
            const auto& [firsts, elements, weights] = tellers_[step];
            bool isKnown = firsts[face] < firsts[face + 1];
            for (size_t i = firsts[face]; i < firsts[face + 1]; ++i) {
                const float value = getValue(step, i);
                isKnown &= isDefined(value);
                changes[step] += (value - own) * weights[i];
                if (step == 0 && isDefined(value)) {
                    lowest = std::min(lowest, value);
                    highest = std::max(highest, value);
                }
            }
            if (!isKnown)
                changes[step] = step > 0 ? changes[step - 1] : 0;
        }
        float further = goOn(own, changes, isOfFlow);
        if (!isOfFlow && ((lowest >= 0 && own + further < 0) || (highest <= 0 && own + further > 0)))
            further = 0;             // no density lies below 0: it is a front, too
        constexpr float part = 0.1f; // of an even change
        return {further, std::abs(changes[0] - changes[1]) + part * std::abs(changes[0])};
    }

  private:
    static float goOn(float own, const std::array<float, steps>& changes, bool isOfFlow);

    std::array<ElementWeights, steps> tellers_; // of the faces
};

} // namespace yol
