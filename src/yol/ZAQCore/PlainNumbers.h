#pragma once

#include "yol/ZAQAPI/TypeDefinitions.h"

#include <functional>
#include <string>

namespace yol {

class ZAQObject;
struct ObjectBlock;

// Numbers that the user has typed without units. They count in the engine's, which follow the results that were loaded
// first; but angles always count in radian, and temperatures in K or R.
namespace PlainNumbers {

// The engine's units for a parameter; empty where numbers have none. getValue: of the same object.
std::string findUnits(const TypeDefinition& type, const ParameterFacets& parameter,
                      const std::function<std::string(const std::string&)>& getValue);

// Warns, once for each parameter, of new values that count in other units than the user may think of.
void check(const ZAQObject& object, const ObjectBlock& changes);

} // namespace PlainNumbers

} // namespace yol
