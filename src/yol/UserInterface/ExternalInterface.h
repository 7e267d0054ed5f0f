#pragma once

#include "yol/UserInterface/GUIInterface.h"

namespace yol {

// The engine as a component of a hosting platform, which sends texts over its own port. They may come from an older
// release and are converted before they run.
class ExternalInterface : public GUIInterface {
  public:
    using GUIInterface::GUIInterface;

  protected:
    Result runText(const std::string& zaq, ZAQInterface::Step step) override;
};

} // namespace yol
