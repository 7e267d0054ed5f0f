#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// The action "turbo". Names are joined by ":"; without names and cases, all are meant.
//
//     > turbo init=Rotor:Stator, case=Case stage     span and streamwise coordinates; uninit takes them away
//     > turbo more_vars                              the components of velocities
//     > turbo setup_cyl                              "Radius" and "Theta" for results that tell of no machine
//     > turbo update_theta                           theta begins at 0 again; cyl_vars does both
//     > turbo createvarname=Loss, expression=...     a variable of the user, listed with locations and plots
class TurboExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol
