#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// The variable objects of values that only an object has, such as the time along its lines. They list the paths of
// their owners in "Related Object", and go with the last one.

// Makes or updates these, and gives up all others that the object had.
// Throws internal::error when a variable of the name is there as a vector in place of a scalar, or the other way round.
void setRelatedVariables(const ZAQObject& owner, const std::vector<trovdi::DIVariableInfo>& variables);

// A scalar, with values in the base units of what `units` measures.
trovdi::DIVariableInfo describeVariable(const std::string& name, const std::string& group, const std::string& units,
                                        float min = UNDEFINED, float max = UNDEFINED);

} // namespace yol
