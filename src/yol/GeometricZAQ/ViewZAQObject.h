#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Viewer/ViewportState.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

#include <set>

namespace yol {

struct ViewerObjectInfo;

// One view of the scene: its camera, its coordinate frame and the objects that it shows.
class ViewZAQObject : public ZAQObjectClass<ViewZAQObject, GeometricZAQObject> {
  public:
    ViewZAQObject();

    // "top", "camera", "render": the viewer is told what the view shows, and how.
    void calculate(const std::string& event) override;

    // The paths on its list, also of what can't be seen. Thousands of objects ask for it whenever they are drawn.
    const std::set<std::string>& getListed() const;
    virtual std::set<std::string> getObjectVisibilitySet() const { return getListed(); } // without what it filters out
    // What a legend in this view explains: the plot that it names while the view shows that. A default legend turns to
    // the plot that was shown last when that one is hidden or empty. Null: nothing.
    GeometricZAQObject* findExplainedPlot(const GenericZAQObject& legend) const;
    // Objects that no viewport has shown since they changed have not been drawn: this has them drawn.
    void drawMissingObjects() const;
    // Asked for every graphic that goes to the viewer.
    virtual bool shouldDraw(const ViewerObjectInfo& info, const GraphicObject& graphic) const;

    // Could anything of an object on its list be seen?
    virtual bool mayShow(const GeometricZAQObject&) const { return true; }
    virtual bool showsDomain(const std::string&) const { return true; } // path
    virtual bool owns(const std::string& object) const; // is it a copy that belongs to this figure alone? By path

    CameraState getCamera() const; // as the CAMERA object says

  private:
    struct List {
        std::set<std::string> paths;
        Reads::Stamp stamp;
    };
    mutable List list_;
    bool isNew_ = true;
};

// x, y, z, w of the rotation by three angles, as the "Rotation" of a camera has them.
std::array<float, 4> quaternionFromDegrees(const std::vector<float>& degrees);

} // namespace yol
