#pragma once

#include <map>
#include <string>
#include <vector>

namespace yol {

using Names = std::vector<std::string>;
using ParamMap = std::map<std::string, std::string>; // parameter name -> value text
using ObjectMap = std::map<std::string, ParamMap>;   // object path -> its parameters

} // namespace yol
