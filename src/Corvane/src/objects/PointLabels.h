#pragma once

#include "yol/Viewer/GraphicObject.h"

namespace yol {

class GeometricZAQObject;

struct PointLabel {
    std::string text;
    Triplet place;
};

// Texts at points of the scene, in the object's "Font", "Text Height" and text colour.
void drawPointLabels(GeometricZAQObject& object, const std::string& domain, int subObject,
                     const std::vector<PointLabel>& labels, bool isCentred);

} // namespace yol
