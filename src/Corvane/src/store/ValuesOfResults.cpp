/*
 * Answers questions about results from their interface type or from whether their domains need
 * variables scattered, working each answer out anew from the object passed in.
 */
#include "Corvane/src/store/ValuesOfResults.h"

#include "Corvane/src/store/isCgns.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace yol {

bool hasValuesInElements(const TROVDIImp& results) {
    // One such domain is enough; without domains the answer is false.
    return std::ranges::any_of(results.getDomainInfoMap(),
                               [&](const auto& domain) { return results.variableScatteringNeeded(domain.first); });
}

bool hasValuesOnFaces(const TROVDIImp& results) {
    return results.getInterfaceType() == trovdi::DIInterfaceType::drelin;
}

bool maySlopesGoOn(const TROVDIImp& results) {
    return isCgns(results) || hasValuesInElements(results);
}

bool hasWholePressures(const TROVDIImp& results) {
    return results.getInterfaceType() == trovdi::DIInterfaceType::drelin;
}

} // namespace yol
