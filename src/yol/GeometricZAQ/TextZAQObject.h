#pragma once

#include "yol/GeometricZAQ/OverlayZAQObject.h"

namespace yol {

// A text over the scene, at a place of the view or at a point of the model.
class TextZAQObject : public OverlayZAQObject {
  public:
    void calculate(const std::string& event) override;

    // The lines, each ended by "\n", and how many they are.
    virtual std::string determineOverlayString(const OverlayZAQObject& overlay, int& lineCount) = 0;

  private:
    void drawText();
};

} // namespace yol
