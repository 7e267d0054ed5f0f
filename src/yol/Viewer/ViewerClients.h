#pragma once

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
    virtual std::string getViewName(int viewport) const = 0;
    virtual std::string getFrame(int viewport) const = 0; // "Cartesian", "3D Turbo", "2D Blade-to-blade" ...
    virtual bool shouldDraw(int viewport, const ViewerObjectInfo& info, const GraphicObject& object) const = 0;
};

// Turns Cartesian points, or directions at points, into a turbo frame. Without one only Cartesian views show anything.
class FrameConverterIF {
  public:
    virtual ~FrameConverterIF() = default;
    virtual void convert(const std::string& frame, const std::string& domain, TripletYOLVector& points) const = 0;
};

// Draws everything again, for a viewer that connects late.
class RedrawClientIF {
  public:
    virtual ~RedrawClientIF() = default;
    virtual void redrawAll() = 0;
};

} // namespace yol
