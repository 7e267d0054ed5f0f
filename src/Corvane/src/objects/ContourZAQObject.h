#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

// Contours: beside the coloured bands, its geometry, it keeps the lines between them.
class ContourZAQObject : public GeometricZAQObject {
  public:
    static void registerBaseType(); // as "ContourZAQObject"
    ZAQObject* clone() const override;

    // The values of the lines, ascending. Band n lies between the lines n - 1 and n.
    std::vector<float> getLevels() override;
    std::pair<float, float> getColourVariableRange() override;

    struct Contours {
        std::vector<int> bandOfFace;
        GeometryAutoPtr lines;
        std::vector<int> levelOfSegment;
        GeometryAutoPtr withoutValues; // faces that are only shown, in the colour of undefined values
    };
    std::map<std::string, Contours> contours; // by domain; belongs to the geometry there, if there is any

    void deleteAllGeometry() override;
    std::string getColourVariableName() const override { return getValue("Colour Variable"); }
};

} // namespace yol
