/*
 * Tells the user that a variable shown at one timestep has its values from another, and how to
 * switch that off.
 */
#include "yol/DataInterfaceBase/warnOfStandIn.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"

namespace yol {

void warnOfStandIn(const TROVDIImp& results, const std::string& variable, int timestep, int nearestFull) {
    // The caller's -1 is replaced by the case's current number, so that the message names an
    // actual timestep.
    warn(UserMsg("'%1' has no values at timestep %2 of case '%3'. Those of timestep %4 are shown, the nearest one "
                 "with all variables, and likewise wherever they are missing. The option \"Load missing variables "
                 "from nearest FULL timestep\" switches this off.")
             .arg(variable)
             .arg(timestep == -1 ? results.getCurrentTimestep() : timestep)
             .arg(results.getCaseName())
             .arg(nearestFull));
}

} // namespace yol
