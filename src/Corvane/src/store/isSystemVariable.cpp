/*
 * Compares a name with the program's list, whole or after a dot: "Total Area" isn't taken for
 * "Area".
 */
#include "Corvane/src/store/isSystemVariable.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace yol {

bool isSystemVariable(const std::string& name) {
    return std::ranges::any_of(TROVDIImp::getSystemVarNameList(), [&](const std::string& system) {
        return name == system || name.ends_with("." + system);
    });
}

} // namespace yol
