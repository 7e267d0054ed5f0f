#pragma once

#include "Corvane/src/objects/SeenSides.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// Contours: beside its surface, which is what others stand on and compute with, it keeps the coloured bands and the
// lines between them.
class ContourZAQObject : public ZAQObjectClass<ContourZAQObject, GeometricZAQObject> {
  public:
    // The values of the lines, ascending. Band n lies between the lines n - 1 and n.
    std::vector<float> getLevels() override;
    bool hasBands() const override { return getBoolValue("Fringe Fill"); }
    std::pair<float, float> getColourVariableRange() override;

    struct Contours {
        GeometryAutoPtr bands; // the surface, cut along the lines
        std::vector<int> bandOfFace;
        GeometryAutoPtr lines;
        std::vector<int> levelOfSegment;
        std::optional<std::vector<SeenSide>> sides; // that its own surfaces tell, once asked: see ContourSides.h
        GeometryAutoPtr withoutValues;              // faces that are only shown, in the colour of undefined values
    };
    std::map<std::string, Contours> contours; // by domain; belongs to the geometry there, if there is any

    void deleteAllGeometry() override;
    std::string getColourVariableName() const override { return getValue("Colour Variable"); }
};

} // namespace yol
