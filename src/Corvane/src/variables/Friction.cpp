#include "Corvane/src/variables/Friction.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"

namespace yol {

std::vector<std::string> findFrictions(const std::string& domain) {
    // The CGNS standard has another name than the engine, and solvers have their own.
    static constexpr const char* plainNames[] = {"skinfriction", "wallshearstress", "wallshear", "wss", "wallfriction"};
    std::vector<std::string> frictions = {"Wall Shear"};
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!results)
        return frictions;
    for (const char* const plain : plainNames)
        for (const auto& [name, info] : results->getVariableInfoMap())
            if (name != frictions[0] && NameParseUtilities::toPlainLetters(info.solverName) == plain)
                frictions.push_back(name);
    return frictions;
}

} // namespace yol
