#pragma once

#include "Corvane/src/tracks/ParticleTrackSegmentEvaluator.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

// What results or a file hold for each node of their tracks, or each particle of a cloud. Nodes count from 0.
struct NodeValues {
    std::vector<float> values; // none: there is no such variable
    int components = 1;        // or 3
};

// Tracks or a cloud of particles. Variables of the particles are read when they are asked for; all others come from the
// flow around them.
class ParticleGeometry : public Geometry {
  public:
    using ReadValues = std::function<NodeValues(const std::string& variable)>;

    // `positions` has three numbers for each node. `domains` are those around the particles. Here and for variables,
    // too few values throw data::invalid.
    ParticleGeometry(TrackLines tracks, const std::vector<float>& positions, ReadValues read,
                     std::vector<std::string> domains);

    const std::vector<TrackLines::Start>& getStartLocations() const { return starts_; }
    void setStartLocations(std::vector<TrackLines::Start> starts) { starts_ = std::move(starts); }
    bool buildInterpolants() override;
    bool hasOwnValues() const override { return true; }
    const Variable* getOwnVariable(const std::string& name) override;

  protected:
    std::unique_ptr<Variable> makeFundamentalVariable(const std::string& name, VarLocation location) override;

  private:
    std::vector<float> getValuesAtPoints(const std::vector<float>& ofNodes, size_t components,
                                         const std::string& name) const;

    std::vector<TrackPoint> points_;
    std::vector<TrackLines::Start> starts_;
    ReadValues read_;
    std::vector<std::string> domains_;
};

} // namespace yol
