#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// An object that is shown as a symbol at each of its points.
class SymbolGeometricZAQObject : public ZAQObjectClass<SymbolGeometricZAQObject, GeometricZAQObject> {
  public:
    void render() override { renderSymbol(); }
    // False when there was nothing to draw.
    virtual bool renderSymbol();

    // How large a symbol of size 1 is in the scene; "Point2D" is measured in pixels.
    static float getSymbolFactor(const std::string& symbol = "");
};

} // namespace yol
