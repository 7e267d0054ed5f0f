#pragma once

#include "Corvane/src/sides/RowsBehindFaces.h"

namespace yol {

class Variable;

// What makes up a flow, in one element of each row.
struct FlowFactors {
    std::vector<float> density, velocity, fraction{}; // the last may be empty: 1
    double getDensity(size_t i) const { return valueAt(density, i, 1)[0]; }
    TripletD getVelocity(size_t i) const { return valueAt(velocity, i, 3); }
    double getFraction(size_t i) const { return fraction.empty() ? 1 : valueAt(fraction, i, 1)[0]; }
};

// How steep a density is in its row, in parts of itself.
double findStepOfDensity(const TripletD& own, const RowsBehindFaces::Change& density);

// A flow that goes on as one quantity to the faces of an opening.
struct FlowBehindFaces {
    const RowsBehindFaces& rows;
    FlowFactors own;
    std::vector<FlowFactors> tellers;
    QuantityKind densityKind, fractionKind;
    std::vector<QuantityKind> velocityKinds; // of the faces

    // How much more flows on a face than its factors there make. `share`: of the phase that goes out as its rows tell
    // it; the rest does with all that flows, as the cell has it.
    TripletD compare(size_t i, double share) const;

  private:
    using Change = RowsBehindFaces::Change;

    template <class F>
    TripletD compareFlow(size_t i, double densityOnFace, const F& getDensity) const;
    template <class F>
    Change findChange(size_t i, const QuantityKind& kind, const F& getValue) const;
};

} // namespace yol
