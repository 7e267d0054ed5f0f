#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

#include <array>

namespace yol {

class ViewZAQObject;

// The singleton VIEWPORT MANAGER: how the viewer window is divided, which views it shows, and the look that they share.
class ViewportManagerZAQObject : public ZAQObjectClass<ViewportManagerZAQObject> {
  public:
    void calculate(const std::string& event) override;
    std::string setValue(const std::string& name, const std::string& value) override;
    void paramChanged(const ParamDefinition& parameter) override;

    static ViewportManagerZAQObject* getViewportManagerObject(); // null when there is none
    int getNumViewports() const;                                 // of the present layout
    ViewZAQObject* getViewObjectInViewport(int viewport) const;  // from 1; null when empty
    // A figure that is seen alone, as each is while a report is made, if cases have been loaded since it was made. Its
    // plots have the colours from then.
    static const ViewZAQObject* getShownFigure();
    static bool isDefaultView(const std::string& viewName); // "View 1" to "View 4"

    // Views go, and texts may name one before they make it, or never make it: meanwhile its viewport shows the numbered
    // view that it had before, or a free one.
    void replaceMissingViews();

    void applyToViewer() const; // layout, cameras, colours, ruler

  private:
    const ViewZAQObject* findFreeView(int viewport) const;
    void noteShownFigure() const;

    struct Shown {
        std::string view;   // at the last look
        std::string chosen; // by a text, which may make it later; empty once it has gone
        std::uint64_t text = 0;
        std::string numbered; // the last of "View 1" to "View 4"
    };
    std::array<Shown, 4> shown_;
};

} // namespace yol
