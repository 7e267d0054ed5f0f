#pragma once

#include "yol/Viewer/GraphicObject.h"

namespace yol {

class GeometricZAQObject;

struct PointLabel {
    std::string text;
    size_t vertex;
    Triplet side = {}; // from which it is seen, see GraphicObject::setSeenSides
};

// Texts at vertices of a geometry, in the object's "Font", "Text Height" and text colour.
void drawPointLabels(GeometricZAQObject& object, const std::string& domain, int subObject, Geometry& geometry,
                     const std::vector<PointLabel>& labels, bool isCentred);

} // namespace yol
