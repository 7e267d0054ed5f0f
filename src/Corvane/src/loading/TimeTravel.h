#pragma once

#include "Corvane/src/commands/SuspendUpdatesGuard.h"
#include "yol/Viewer/ViewerUpdateSentry.h"

#include <functional>
#include <map>
#include <optional>

namespace yol {

// The timesteps that the cases show now, and which of them is active.
class ShownTimesteps {
  public:
    ShownTimesteps();
    // Loads them again where they have changed. False when one cannot be loaded, which has been reported.
    bool restore() const;

    void loadAgain() const; // all of them: the user wants the domains placed otherwise

  private:
    std::string activeCase_;
    std::function<void()> giveBackOwnCases_;
    std::map<std::string, int> timesteps_;
    std::map<std::string, std::string> previous_; // before these
};

// While it lives, cases may be taken to other timesteps. At its end they are where they were.
class TimeTravel {
  public:
    // Nothing follows the timesteps but these objects (paths), when they are asked to. None: all follow at once.
    explicit TimeTravel(const Names& followers);
    ~TimeTravel() { goBack(); }

    // False when a timestep cannot be loaded, which has been reported.
    bool goTo(const std::string& caseName, int timestep);
    bool goBack() noexcept; // ends the journey before its time

  private:
    ViewerUpdateSentry oneChange_;
    std::optional<SuspendUpdatesGuard> suspended_;
    bool updatesEverything_;
    ShownTimesteps before_;
};

} // namespace yol
