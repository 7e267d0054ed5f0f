/*
 * Keeps the reader's list of particle track materials in step with the track objects that exist,
 * and registers the object types for tracks and clouds. The observer builds the list anew whenever
 * results are read or gone.
 */
#include "Corvane/src/tracks/TracksArea.h"

#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/tracks/ParticleCloudGeometricZAQObject.h"
#include "Corvane/src/tracks/ParticleTrackGeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

void listMaterials() {
    // The set drops the duplicates of materials that several track objects share.
    std::set<std::string> materials;
    for (const ZAQObject* tracks : ObjectDB::instance()->getAllObjectsByType("RES PARTICLE TRACK"))
        materials.insert(tracks->getValue("Material"));
    // Without a reader there is nowhere to put the list, and nothing happens.
    if (ZAQObject* reader = CaseObjects::findReader())
        CaseObjects::set(*reader, "Particle Track Material List", StringUtilities::setToString(materials, ','));
}

class TracksObserver : public CaseObserver {
    void resultsRead(const std::string&) override { listMaterials(); }
    void gone(const std::string&) override { listMaterials(); }
};

} // namespace

std::unique_ptr<CaseObserver> makeTracksObserver() {
    return std::make_unique<TracksObserver>();
}

void registerTracks() {
    ParticleTrackGeometricZAQObject::registerBaseType();
    ParticleCloudGeometricZAQObject::registerBaseType();
}

} // namespace yol
