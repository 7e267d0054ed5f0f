#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Viewer/ViewportState.h"

#include <set>

namespace yol {

struct ViewerObjectInfo;

// One view of the scene: its camera, its coordinate frame and the objects that it shows.
class ViewZAQObject : public GeometricZAQObject {
  public:
    ViewZAQObject();
    static void registerBaseType(); // as "ViewZAQObject"
    ZAQObject* clone() const override;

    // "top", "camera", "render". Objects that enter or leave the view are drawn again.
    void calculate(const std::string& event) override;

    virtual std::set<std::string> getObjectVisibilitySet() const; // paths
    // Asked for every graphic that goes to the viewer.
    virtual bool shouldDraw(const ViewerObjectInfo& info, const GraphicObject& graphic) const;

    CameraState getCamera() const; // as the CAMERA object says

  private:
    std::set<std::string> shown_; // at the last render
};

// The camera of a view, a child of it: a change is the view's "camera" event.
class CameraZAQObject : public GenericZAQObject {
  public:
    static void registerBaseType(); // as "CameraZAQObject"
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;
};

} // namespace yol
