#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>
#include <string>

namespace yol {

// A state says all of an object. What the user's objects of its names have besides, such as a further limiter, line of
// text or cell, is no part of them.
namespace StateParts {

std::set<std::string> findObjectsWithOthers(const ObjectMap& state); // at top level
void deleteOthers(const ObjectMap& state);

} // namespace StateParts

} // namespace yol
