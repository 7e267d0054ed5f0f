/*
 * Builds the names of a flow's Fourier parts: odd indices give A, even ones B, so 5 ends in A2 and
 * 6 in B2.
 */
#include "yol/DataInterfaceBase/TROV5Utils.h"

namespace yol {

std::string TROV5Utils::getFlowDataUsrNameFromFC(const std::string& name, int index) {
    if (index < 1)
        return name;
    return name + ".Fourier Coefficient " + (index % 2 == 1 ? "A" : "B") + std::to_string((index - 1) / 2);
}

} // namespace yol
