#pragma once

#include "yol/DataInterfaceBase/DIParticleInfo.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// Particle tracks and clouds of a run. Records name their data sets by tag and name: "PT1/V/PARTICLE_TIME".
class ParticleReader {
  public:
    ParticleReader(OpenCase&, bool withTracks);

    const std::map<std::string, trovdi::DIParticleTrackInfo>& tracks() const { return tracks_; }
    const std::map<std::string, trovdi::DIParticleSetInfo>& clouds() const { return clouds_; }

    // Values at the nodes of a domain's tracks, node k at [k].
    std::vector<float> trackValues(const OpenCase::DomainPlace&, const std::string& name, int components) const;
    std::vector<float> cloudPositions(const std::string& cloud) const;
    trovdi::DIFieldData cloudValues(const std::string& cloud, const std::string& variable) const;

  private:
    struct Source {
        std::string tag; // "PT1", "PC1"
        VariableCatalogue variables;
    };
    void readMaterial(OpenCase&, int number, const std::string& name);
    void readCloud(OpenCase&, int number, const std::string& name);
    const Source& cloudSource(const std::string& cloud) const;

    const OpenCase& open_;
    std::map<std::string, trovdi::DIParticleTrackInfo> tracks_;
    std::map<std::string, trovdi::DIParticleSetInfo> clouds_;
    std::map<std::string, Source> trackSources_, cloudSources_; // tracks by tag, clouds by path
};

} // namespace yol
