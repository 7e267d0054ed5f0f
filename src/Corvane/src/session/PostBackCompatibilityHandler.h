#pragma once

#include "yol/ZAQCore/SessionUpdateStrategy.h"

namespace yol {

// Leads the references of a state or session to the locations as they are loaded now: "/BOUNDARY:Inlet" of the days
// before there were cases, or the inlet of other results, becomes the inlet of the loaded ones. It mends top-level
// blocks, parameters that name locations, and "show" and "hide". What exists, or belongs to results that may yet
// come, is left as written. A location that cannot be found is left out, with a warning. Variables of the results that
// had other names come by those of now.
class PostBackCompatibilityHandler final : public SessionUpdateStrategy {
  public:
    Names updateContents(Names lines) override;
};

} // namespace yol
