/*
 * Gathers the faces around a node into sides by their direction, then changes a given slope so
 * that across these sides it fits the means found there.
 */
#include "Corvane/src/variables/SlopesAcrossSides.h"

#include "Corvane/src/store/LinearFit.h"
#include "Corvane/src/variables/SideCells.h"

#include <algorithm>

namespace yol {

void SlopesAcrossSides::add(const Triplet& area, float slope) {
    auto side = std::ranges::find_if(
        sides_, [&](const Side& one) { return SideCells::cosine(Triplet(one.area), area) > SideCells::sameSide; });
    if (side == sides_.end())
        side = sides_.insert(side, Side());
    // Larger faces count for more: slopes 2 and 5 on areas 1 and 3 give 17 / 4 = 4.25.
    const double weight = double(area.length());
    side->area += TripletD(area);
    side->slope += double(slope) * weight;
    side->weight += weight;
}

void SlopesAcrossSides::writeTo(Triplet& slope) const {
    if (sides_.empty() || slope.isUndefined())
        return;
    LinearFit fit;
    for (const Side& side : sides_) {
        const TripletD normal = side.area / side.area.length();
        // Only what the slope lacks is fitted, so one that already matches gets no change.
        fit.add(normal, side.slope / side.weight - normal.dot(TripletD(slope)));
    }
    fit.hold(1e-6); // they say nothing of how it runs along them
    if (TripletD change; fit.solve(change, 0))
        slope = Triplet(TripletD(slope) + change);
}

} // namespace yol
