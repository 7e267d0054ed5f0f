#pragma once

#include "yol/ZAQCore/BackCompatibilityFunctor.h"

namespace yol {

// Brings texts of older releases to the current language, one step of the releases after the other. A text says its
// release in "TROV Post Version"; one that doesn't is as old as its words allow. What no step touches stays as it was
// written. yol::zaq::error leaves the lines alone.
//
// The flag: do old visibility settings act where they stand? Else they are gathered at the end.
class PostBackCompatibilityFunctor : public BackCompatibilityFunctor {
  public:
    enum class Notes { reported, dropped }; // of what cannot be carried over
    explicit PostBackCompatibilityFunctor(Notes notes = Notes::reported) : notes_(notes) {}

    // For each converted line, where it stood in the last text, from 1. Empty when that was a current one.
    const std::vector<int>& getSourceLines() const { return sourceLines_; }

  protected:
    void componentBackCompatibilityChanges(Names& lines, bool flag) override;

  private:
    Notes notes_;
    std::vector<int> sourceLines_;
};

} // namespace yol
