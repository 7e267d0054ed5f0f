#pragma once

#include "yol/Utilities/Observer.h"

namespace yol {

// A text may write the timestep of a loaded case into its object: the case then shows it, as "> load timestep=" does.
// Or it chooses other phases of a blade row: then the case has other timesteps, and shows the one nearest to before.
class WrittenTimesteps : public Observer {
  public:
    WrittenTimesteps();
    ~WrittenTimesteps() override;
    void update(NotifyType type) override;
};

} // namespace yol
