#pragma once

#include "Corvane/src/regions/RegionGeometricZAQObject.h"

namespace yol {

// A surface that the solver wrote with the results (type RES SURFACE). It brings vertices, faces and values of its own,
// which may be others at each timestep.
class ResultsSurfaceGeometricZAQObject : public RegionGeometricZAQObject {
  public:
    static void registerBaseType();
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;

  protected:
    // One that lies in several domains belongs to the first of them.
    GeometryAutoPtr buildGeometry(const std::string& domain) override;
    GeometryAutoPtr makeCopy(const std::string& domain) override;
};

} // namespace yol
