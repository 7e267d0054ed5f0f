#pragma once

#include "yol/ZAQAPI/TypeDefinitions.h"

namespace yol {

class ZAQObject;

// Results of the engine that read like parameters: they are found when somebody asks, so they are never older than what
// they are made from. Nobody can set them, and no state or copy holds them; a text that sets one, as files of earlier
// releases do, changes nothing. Their definition says "Internal = Yes".
//
//     ResultParameters::define("VarMin", findSmallestValue);
namespace ResultParameters {

using Find = std::string (*)(const ZAQObject& object, const std::string& name);

void define(const std::string& name, Find find);
Find get(const ParameterFacets& facets); // null for an ordinary parameter

} // namespace ResultParameters

} // namespace yol
