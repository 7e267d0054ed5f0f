/*
 * Looks a variable up among the known objects, the user's own and the cases that have or lack it.
 */
#include "Corvane/src/variables/FreeNames.h"

#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"

namespace yol {

bool isFreeForFormula(const std::string& name) {
    // An unknown name is refused, as is a vector.
    const VariableZAQObject* const known = VariableUtilities::findVariableObject(name);
    return known && !known->isA("vector-variable") && !VariableUtilities::findOfUser(name) &&
           !VariableUtilities::findCasesWith(name).empty() && !VariableUtilities::findCasesWith(name, false).empty();
}

} // namespace yol
