/*
 * Makes right-handed frames of unit axes from three points, finds them by texts such as "Frame
 * 1_Z", and draws each as three coloured arrows. Nothing is stored between events: each call of
 * getFrame computes the axes from the present parameters. So the "top" event makes a frame only to
 * have bad points refused early, and "render" makes it again to draw it.
 */
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"
#include "yol/Utilities/Colour.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// As those of the small axes in the corner of a view.
const Colour axisColours[] = {{0.85f, 0.1f, 0.1f}, {0.1f, 0.65f, 0.1f}, {0.1f, 0.2f, 0.9f}};
// An axis stands out among the arrows of a vector plot.
constexpr float axisLength = 3;

} // namespace

void CoordinateFrameZAQObject::calculate(const std::string& event) {
    if (event == "top")
        getFrame(); // a frame that can't be is refused now, not by those who use it
    else if (event == "render")
        drawAxes();
}

CoordinateFrameZAQObject::Frame CoordinateFrameZAQObject::getFrame() const {
    return Frame::make(getName(), getTriplet("Origin Point"), getTriplet("Axis 3 Point"), getTriplet("Plane 13 Point"));
}

CoordinateFrameZAQObject::Frame CoordinateFrameZAQObject::Frame::make(const std::string& name, const Triplet& origin,
                                                                      const Triplet& onAxis3,
                                                                      const Triplet& inPlane13) {
    const Triplet third = onAxis3 - origin, inPlane = inPlane13 - origin;
    // The third point needn't lie at right angles to axis 3. With third = (0,0,2) and inPlane =
    // (3,0,1) the product is (0,6,0), which gives the second axis (0,1,0); its product with
    // (0,0,1) is the first axis, (1,0,0).
    const Triplet second = third.cross(inPlane);
    // Compared with the product of both lengths, this tests the sine of the angle and not the size
    // of the model. Coinciding points give 0 > 0 and are refused as well, as is NaN thanks to the
    // negation, so the divisions below don't meet a length of zero.
    if (!(second.length() > 1e-6f * third.length() * inPlane.length()))
        throw data::invalid(UserMsg("%1: the three points lie on one line.").arg(name));
    Frame frame;
    frame.origin = origin;
    frame.axes[2] = third * (1 / third.length());
    frame.axes[1] = second * (1 / second.length());
    frame.axes[0] = frame.axes[1].cross(frame.axes[2]);
    return frame;
}

bool CoordinateFrameZAQObject::parseCFString(const std::string& frameAndAxis, Triplet& origin, Triplet& direction) {
    const size_t split = frameAndAxis.rfind('_'); // names may hold one, too
    // Exactly one character may follow the last underscore: "My_Frame_X" splits into "My_Frame"
    // and X, while "Frame_XY" is refused.
    if (split == std::string::npos || split + 2 != frameAndAxis.size())
        return false;
    const size_t axis = std::string("XYZ").find(frameAndAxis.back());
    if (axis == std::string::npos)
        return false;
    const std::string name = frameAndAxis.substr(0, split);
    const auto* object =
        dynamic_cast<const CoordinateFrameZAQObject*>(GeometricZAQObject::find(name, "COORDINATE FRAME"));
    // An object that is itself called Global comes first; only without one does the name stand for
    // the default Frame, with its origin at zero and the coordinate axes.
    if (!object && name != "Global")
        return false;
    const Frame frame = object ? object->getFrame() : Frame();
    origin = frame.origin;
    direction = frame.axes[axis];
    return true;
}

void CoordinateFrameZAQObject::drawAxes() {
    // Comes before the test of visibility, so that a frame that has been hidden loses the arrows
    // drawn earlier.
    purgeFromViewer();
    if (!isVisible(true))
        return;
    const Frame frame = getFrame();
    for (int axis = 0; axis < 3; ++axis) {
        SymbolInstancing arrow;
        arrow.setSymbol("Arrow3D");
        arrow.setLocations(TripletYOLVector(1, frame.origin));
        arrow.setDirections(TripletYOLVector(1, frame.axes[axis]));
        arrow.setScaleFactor(axisLength * getFloatValue("Symbol Size") * SymbolGeometricZAQObject::getSymbolFactor());

        // Each axis gets a graphic of its own with a single arrow, because the colour is set for
        // the whole graphic; the axis number tells the three apart under one path.
        GraphicObject graphic;
        graphic.setPath(getPath());
        graphic.setSubObj(axis);
        graphic.setColourIndex(graphic.getColourMap().addCustomColour(axisColours[axis]));
        graphic.setFacesOn(true);
        graphic.setLighting(true);
        graphic.setSymbolInstancing(arrow);
        draw(&graphic);
    }
}

} // namespace yol
