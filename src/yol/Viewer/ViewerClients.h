#pragma once

#include <set>
#include <string>

namespace yol {

class GraphicObject;
class TripletYOLVector;
struct ViewerObjectInfo;

// What the viewer interface asks of the layers above it. Each is handed over once at start-up and not owned.

// The viewports and what their views show.
class ViewportClientIF {
  public:
    virtual ~ViewportClientIF() = default;
    virtual int getNumViewports() const = 0;
    // Viewports count from 1.
    virtual std::string getFrame(int viewport) const = 0; // "Cartesian", "3D Turbo", "2D Blade-to-blade" ...
    virtual bool shouldDraw(int viewport, const ViewerObjectInfo& info, const GraphicObject& object) const = 0;
};

// Turns Cartesian points into a turbo frame. Without one only Cartesian views show anything.
class FrameConverterIF {
  public:
    virtual ~FrameConverterIF() = default;
    virtual void convert(const std::string& frame, const std::string& domain, TripletYOLVector& points) const = 0;
};

// Calls ViewerInterface::draw again for what the viewer doesn't have: everything, for one that connects late, or the
// objects of these paths, which no viewport has shown before.
class RedrawClientIF {
  public:
    virtual ~RedrawClientIF() = default;
    virtual void redrawAll() = 0;
    virtual void redraw(const std::set<std::string>& /*objectPaths*/) { redrawAll(); }
    // A picture is about to be printed: what was asked for must have been drawn on return.
    virtual void finishDrawing() {}
};

} // namespace yol
