#pragma once

#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

// > preferences Viewer Ruler Visibility = Off, Viewer Background Colour = 1&1&1
//
// The user has changed preferences: they hold for this engine from now on. Items of lists are joined by "&".
class PreferencesExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

// > deleteQZParam Speed
//
// Deletes the parameter of that name that a hosting platform varies.
class DeleteParameterExecutor : public ActionExecutor {
  public:
    void invoke(const Names& tokens) override;
};

} // namespace yol
