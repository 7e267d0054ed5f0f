#include "yol/VariableData/VariableNameUtils.h"

namespace yol {

void VariableNameUtils::addSuffix(std::string& name, const std::string& part, const std::string& separator) {
    if (!name.empty() && !part.empty())
        name += separator;
    name += part;
}

} // namespace yol
