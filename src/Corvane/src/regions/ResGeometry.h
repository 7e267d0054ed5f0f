#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryData.h"

namespace trovdi {
struct DIParticleTrackInfo;
struct DIVariableInfo;
} // namespace trovdi

namespace yol {

// Particle tracks that came with the results, in one domain. The track object fills in lines, vertices and which nodes
// of which tracks they are. Variables of the particles are read from the results, all others come from the flow around
// them.
class ResGeometry : public Geometry, public GeometryData {
  public:
    static void registerType(); // as "ResGeometry"
    std::unique_ptr<Geometry> newGeometry() const override;
    Variable* getVariable(const std::string& name, bool isExpression = false,
                          VarLocation location = VarLocation::Vertex) override;
    bool buildInterpolants() override;

  private:
    Variable* readVariable(const std::string& name);
    // One value for each component at each drawn node.
    std::vector<float> collectValues(const trovdi::DIParticleTrackInfo& tracks, size_t domain,
                                     const trovdi::DIVariableInfo& variable, const std::vector<float>& ofNodes) const;
};

} // namespace yol
