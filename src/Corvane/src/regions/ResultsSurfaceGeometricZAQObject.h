#pragma once

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// A surface that the solver wrote with the results (type RES SURFACE). It brings vertices, faces and values of its own,
// which may be others at each timestep.
class ResultsSurfaceGeometricZAQObject
    : public ZAQObjectClass<ResultsSurfaceGeometricZAQObject, RegionGeometricZAQObject> {
  public:
    // To be told of each new surface: its faces may look different ways in the file.
    static void setFaceTurner(void (*turnFaces)(Geometry& surface));
    void calculate(const std::string& event) override;

  protected:
    // One that lies in several domains belongs to the first of them.
    GeometryAutoPtr buildGeometry(const std::string& domain) override;
    GeometryAutoPtr makeCopy(const std::string& domain) override;
};

} // namespace yol
