#pragma once

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// PARTICLE CLOUD: a symbol for each particle of a set that the results hold at the current timestep. "Variable" gives
// their sizes, unless "Normalized" is on. The whole cloud stands under its first domain.
class ParticleCloudGeometricZAQObject
    : public ZAQObjectClass<ParticleCloudGeometricZAQObject, RegionGeometricZAQObject> {
  public:
    ~ParticleCloudGeometricZAQObject() override;
    void calculate(const std::string& event) override;
    void render() override;

  protected:
    GeometryAutoPtr buildGeometry(const std::string& domain) override;

  private:
    void describeVariables();
    void drawParticles(const std::string& domain, Geometry& particles);
};

} // namespace yol
