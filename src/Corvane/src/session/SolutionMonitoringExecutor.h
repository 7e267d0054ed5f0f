#pragma once

#include "Corvane/src/session/SolutionMonitor.h"
#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > solmon directory=pump.dir   follows the solver that runs there; goes together with any one of the others
// > solmon stop
// > solmon update=true          looks once for new results; true also shows their timestep
// > solmon autoupdate=on
// > solmon gui_wait             until the run has ended and its final results are loaded
class SolutionMonitoringExecutor : public ActionExecutor {
  public:
    explicit SolutionMonitoringExecutor(DataReader& reader) : monitor_(reader) {}

    void invoke(const Names& tokens) override;
    void stopMonitoring() { monitor_.stopMonitoring(); }

  private:
    void guiWaitForFinalResFile();

    SolutionMonitor monitor_;
};

} // namespace yol
