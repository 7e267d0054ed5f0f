#pragma once

#include "yol/Error/UserMsg.h"

// Messages about a name that means nothing: the text, and the names that may have been meant.
namespace yol {

bool isUnknownVariable(const std::string& name); // nor is it an expression
UserMsg describeUnknownVariable(const std::string& name, const UserMsg& text);
UserMsg describeUnknownLocation(const std::string& location, const UserMsg& text); // also with "CASE:" before it
UserMsg describeUnknownLocation(const std::string& location, const UserMsg& text,
                                const std::vector<std::string>& known);                         // what would do there
UserMsg describeUnknownLocation(const std::string& location, const std::string& caseName = ""); // that is asked for
UserMsg describeUnknownFunction(const std::string& name);

} // namespace yol
