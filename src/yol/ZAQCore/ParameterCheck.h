#pragma once

#include "yol/Error/UserMsg.h"

#include <optional>

namespace yol {

class ZAQObject;

// What the type definitions have against a line of a text: the type has no such parameter, or the value is none of its
// choices. It counts all the same.
std::optional<UserMsg> findFault(const ZAQObject& object, const std::string& parameter, const std::string& value);

// The same for a name that may come later in the text, where the program goes on without the named object: a colour map,
// a coordinate frame … Whatever stands on a location or a variable tells by itself that it is missing.
void doubtName(const ZAQObject& object, const std::string& parameter, const std::string& value);

void warnOfMissingCalculation(const std::string& calculation, const std::string& type); // once

} // namespace yol
