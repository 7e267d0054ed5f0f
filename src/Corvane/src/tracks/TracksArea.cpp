#include "Corvane/src/tracks/TracksArea.h"

#include "Corvane/src/tracks/ParticleCloudGeometricZAQObject.h"
#include "Corvane/src/tracks/ParticleTrackGeometricZAQObject.h"

namespace yol {

void registerTracks() {
    ParticleTrackGeometricZAQObject::registerBaseType();
    ParticleCloudGeometricZAQObject::registerBaseType();
}

} // namespace yol
