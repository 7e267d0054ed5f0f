#pragma once

#include "yol/GeometricZAQ/OverlayZAQObject.h"

#include <set>

namespace yol {

// A text over the scene, at a place of the view or at a point of the model.
class TextZAQObject : public OverlayZAQObject {
  public:
    void calculate(const std::string& event) override;

    // A text may tell different things in different views: each version is a sub-object of its own.
    virtual std::set<int> getVersions() const = 0;
    // The lines, each ended by "\n", and how many they are.
    virtual std::string determineOverlayString(int version, int& lineCount) = 0;

  private:
    void drawVersion(int version);
};

} // namespace yol
