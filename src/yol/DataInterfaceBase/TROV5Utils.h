#pragma once

#include <string>

namespace yol {

struct TROV5Utils {

    // The name of a flow's Fourier part: -1 gives the name itself, 1 "Mass Flow.Fourier Coefficient A0" (the mean),
    // 3 "… A1", 4 "… B1".
    static std::string getFlowDataUsrNameFromFC(const std::string& name, int index);
};

} // namespace yol
