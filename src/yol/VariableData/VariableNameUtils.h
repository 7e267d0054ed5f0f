#pragma once

#include <string>

namespace yol {

struct VariableNameUtils {
    // Appends part to name, the separator between them when both hold something.
    static void addSuffix(std::string& name, const std::string& part, const std::string& separator);
};

} // namespace yol
