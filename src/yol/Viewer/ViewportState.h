#pragma once

#include "yol/Utilities/ColourMap.h"

#include <array>
#include <string>
#include <vector>

namespace yol {

// How a view looks at the scene: a point p appears at scale * (pan + rotation * (p - pivot)).
struct CameraState {
    float scale = 1;
    float defscale = 1; // of the fitted view
    std::array<float, 3> pivot{};
    std::array<float, 2> pan{};
    std::array<float, 4> quaternion{0, 0, 0, 1}; // x, y, z, w
    bool operator==(const CameraState&) const = default;

    // Nobody has placed the camera yet: the view is fitted to its objects.
    bool isUnset() const { return scale == 1 && pivot == std::array<float, 3>{} && pan == std::array<float, 2>{}; }
};

// One viewport and the view in it. The words are those of the command language.
struct ViewportState {
    std::string view;
    std::string frame = "Cartesian"; // "Coord Transform"
    float angularShift = 0;          // radian; where a turbo frame is cut open
    CameraState camera;
    bool orthographic = true;
    bool autoCentre = false;
    std::string clipPlane = "OFF"; // or points P, P+u, P+v: what lies on the side of u x v stays
    std::array<float, 2> light{63.434948f, 114.09484f};
};

// Everything about the viewer that is not a graphic object.
struct ViewerLayout {
    std::string layout = "No Split"; // "Viewport Layout"
    int maximizedViewport = -1;      // from 1; -1 none
    int synchronizedWith = 0;        // the viewport whose camera all follow; 0 none
    std::vector<ViewportState> viewports = {{}};

    enum Background { solid = 0, topToBottom = 1, leftToRight = 2, diagonal = 3 };
    int background = solid;
    Colour backgroundColour{0, 0, 0, 1}, backgroundColour2{0, 0, 0, 1};
    std::string backgroundImage; // a file; empty: the colours
    bool sphericalImage = false; // around the scene in place of behind it

    bool axisVisible = true;
    bool rulerVisible = true;
    double rulerFactor = 1; // from base units to the units shown
    std::string rulerUnits = "m";
};

// The direction from which a named camera looks: "+X" ... "-Z", "Isometric", "Isometric X" ... Throws data::notFound.
std::array<float, 4> getStandardCamera(const std::string& name);

} // namespace yol
