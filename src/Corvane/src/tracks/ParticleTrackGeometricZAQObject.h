#pragma once

#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"

namespace yol {

// PARTICLE TRACK and RES PARTICLE TRACK: the ways of particles, from the results or from a track file. The object tells
// in its parameters which tracks there are ("Number of Tracks") and which it shows ("Tracks Displayed").
class ParticleTrackGeometricZAQObject : public SymbolGeometricZAQObject {
  public:
    static void registerBaseType(); // as "ParticleTrackGeometricZAQObject", with its calculation
    ~ParticleTrackGeometricZAQObject() override;
    ZAQObject* clone() const override;

    void calcParticleTracks();
    void render() override; // in ParticleTrackDrawing.cpp

  private:
    std::string findInputFile(); // a missing one may lie beside the results
};

} // namespace yol
