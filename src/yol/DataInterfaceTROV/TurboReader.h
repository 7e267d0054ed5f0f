#pragma once

#include "yol/DataInterfaceBase/DITurboInfo.h"
#include "yol/DataInterfaceTROV/ExpressionList.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// The components of a turbomachine, by name. Without any, what the file says about the motion and the reference
// pressure of each domain.
std::map<std::string, trovdi::DITurboComponentInfo> readTurboComponents(const OpenCase&, const ExpressionList&);

// Makes one component of each domain that the file splits into several.
void joinSplitDomains(std::map<std::string, trovdi::DITurboComponentInfo>& components);

// By domain: how the variables of blade rows are made of their Fourier coefficients.
std::map<std::string, trovdi::DITBRInfo> readBladeRows(const OpenCase&);

// Times of a blade-row run.
struct BladeRowTimes {
    explicit BladeRowTimes(const OpenCase&);

    trovdi::DITBRTimeInfo info;
    float meshPhase = 0; // at which the stored vertices stand

    // Timesteps at these phases of the period. One of them stands for the final state: that with the reference number,
    // else the one nearest to the reference time.
    std::map<int, trovdi::DITransientInfo> timesteps(const std::vector<float>& phases) const;
    float phaseOf(const trovdi::DITransientInfo&) const;
};

} // namespace yol
