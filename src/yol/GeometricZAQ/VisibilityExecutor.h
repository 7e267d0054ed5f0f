#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > show /PLANE:Plane 1, Contour 1, view=/VIEW:View 1
//
// "show", "hide" and "toggle" change which objects a view shows; without "view=" it is the view of viewport 1.
// Showing an object also switches its own "Visibility" on.
class VisibilityExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
    bool onlyEdits() const override { return true; }

  protected:
    // Returns the action word in lower case.
    std::string parseAction(const Names& tokens, std::string& viewPath, Names& objects) const;

    // Objects are given by path or top-level name; what doesn't exist is left out with a warning.
    void showObjectInView(const std::string& viewPath, const Names& objects) const;
    void hideObjectInView(const std::string& viewPath, const Names& objects) const;
    void toggleVisibility(const std::string& viewPath, const Names& objects) const;
};

} // namespace yol
