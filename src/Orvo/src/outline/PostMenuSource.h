#pragma once

#include "Orvo/src/outline/OutlineActions.h"

namespace yol {

// The outline's context menu with its sub-menus "Insert" and "Location", and its tool bar.
// A selection of several types gets the entries of the type that is first in the alphabet.
class PostMenuSource : public MenuSource {
  public:
    explicit PostMenuSource(const OutlineActions& actions) : actions_(actions) {}
    void buildMenu(MenuBuilder&, const std::string& menu, const Selection&) override;

  private:
    const OutlineActions& actions_;
};

} // namespace yol
