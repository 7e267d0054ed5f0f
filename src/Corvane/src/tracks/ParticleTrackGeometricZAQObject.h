#pragma once

#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"
#include "yol/GeometricZAQ/ThinnedOut.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// PARTICLE TRACK and RES PARTICLE TRACK: the ways of particles, from the results or from a track file. The object tells
// in its parameters which tracks there are ("Number of Tracks") and which it shows ("Tracks Displayed").
class ParticleTrackGeometricZAQObject
    : public ZAQObjectClass<ParticleTrackGeometricZAQObject, SymbolGeometricZAQObject>,
      public ThinnedOut {
  public:
    static void registerBaseType(); // as "ParticleTrackGeometricZAQObject", with its calculation
    ~ParticleTrackGeometricZAQObject() override;

    void calcParticleTracks();
    void render() override; // in ParticleTrackDrawing.cpp
    std::optional<UserMsg> describeLeftOut() const override;

  private:
    std::string findInputFile(); // a missing one may lie beside the results

    size_t shownCount_ = 0, leftOutCount_ = 0; // of the tracks that pass the filters
};

} // namespace yol
