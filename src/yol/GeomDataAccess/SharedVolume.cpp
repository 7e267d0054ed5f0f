/*
 * Forms the change of a mean or an integral between two cases from the elements that both have. A
 * function set from outside does the comparing; its sums become a quantity with units here, with a
 * warning where too much is missing.
 */
#include "yol/GeomDataAccess/SharedVolume.h"

#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeomDataAccess/GapsInValues.h"

namespace yol {

static ElementComparer compareElements = nullptr;

void setElementComparer(ElementComparer comparer) {
    compareElements = comparer;
}

std::optional<Quantity> subtractSharedElements(const LocatorCall& call, const std::string& variable,
                                               const std::vector<Geometry*>& domains) {
    const std::optional<SharedVolume> shared = compareElements(variable, domains);
    if (!shared || shared->volume == 0)
        return std::nullopt;
    // With a volume of 9 and 1 missing the gap is 0.1, which would be told as 10 percent.
    if (const double gap = shared->missing / (shared->volume + shared->missing); gap > fewAtRim)
        warnOfGaps(call, 100 * gap);
    const bool isMean = findResult(call.function) == FunctionResult::weightedMean;
    return Quantity(isMean ? shared->difference / shared->volume : shared->difference,
                    FunctionCalculator::evaluateOn(domains, call).getUnits())
        .setMayBeTemperatureDifference(true);
}

} // namespace yol
