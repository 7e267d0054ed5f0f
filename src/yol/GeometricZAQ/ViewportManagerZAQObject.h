#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

class ViewZAQObject;

// The singleton VIEWPORT MANAGER: how the viewer window is divided, which views it shows, and the look that they share.
class ViewportManagerZAQObject : public ZAQObjectClass<ViewportManagerZAQObject> {
  public:
    void calculate(const std::string& event) override;
    void paramChanged(const ParamDefinition& parameter) override;

    static ViewportManagerZAQObject* getViewportManagerObject(); // null when there is none
    int getNumViewports() const;                                 // of the present layout
    ViewZAQObject* getViewObjectInViewport(int viewport) const;  // from 1; null when empty
    static bool isDefaultView(const std::string& viewName);      // "View 1" to "View 4"

    void applyToViewer() const; // layout, cameras, colours, ruler
};

} // namespace yol
