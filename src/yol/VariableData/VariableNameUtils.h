#pragma once

#include "yol/Error/UserMsg.h"

#include <string>

namespace yol {

struct VariableNameUtils {
    // Appends part to name, the separator between them when both hold something.
    static void addSuffix(std::string& name, const std::string& part, const std::string& separator);
    // What to tell the user when there is no variable of this name: `otherwise`, unless the name belongs to the
    // coordinates of a turbomachine, which exist once its components are known.
    static UserMsg describeMissing(const std::string& name, const UserMsg& otherwise);
};

} // namespace yol
