// The data store's meshes follow the timestep: moving vertices, rotors turned to their place.

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/results/DomainGeometry.h"
#include "Corvane/src/results/ResGeometricZAQObject.h"
#include "Corvane/src/turbo/DomainTransformer.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// The vertices that a file gives for the present timestep, in its own frame. False: they don't move.
bool readVertices(TROVDIImp& results, const std::string& domain, size_t count, TripletYOLVector& vertices) {
    std::vector<float> coordinates;
    bool hasData = false;
    // A read that fails is treated like a file without moving vertices, so it raises no error.
    if (results.readVertexCoordinates(domain, coordinates, hasData) != 0 || !hasData)
        return false;
    // The coordinates come as x, y, z for each vertex, so 1000 vertices need 3000 numbers. Another
    // count can't belong to the mesh that is loaded.
    if (coordinates.size() != 3 * count)
        throw data::invalid("DataStorage", "updateDomainVertices",
                            SystemMsg("Number of Vertices in TRN file (%1) does not match expected (%2).")
                                .arg(coordinates.size())
                                .arg(3 * count));
    vertices.redefine(std::move(coordinates));
    return true;
}

// Regions hold geometry that depends on the mesh, so this must run after the vertices have
// changed. Other objects of the category are passed over.
void moveRegions(const Geometry& mesh) {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("domain-geometry-dependent"))
        if (auto* region = dynamic_cast<RegionGeometricZAQObject*>(object))
            region->followMesh(mesh);
}

} // namespace

// An empty set of domains means all of the case. A domain that gets a new placement is reported in
// moved, one with only new vertices from the file in reread, and an unchanged one in neither.
void DataStorage::updateDomainVertices(const std::string& caseName, const std::set<std::string>& domains,
                                       std::set<std::string>& moved, std::set<std::string>& reread) {
    TROVDIImp* results = DataReader::getDI("", caseName);
    if (!results)
        return;
    for (const auto& [domain, info] : results->getDomainInfoMap()) {
        // A mesh that isn't in the store yet isn't built here: it gets its placement when it is
        // built.
        auto* mesh = ResGeometricZAQObject::findReady(domain) && (domains.empty() || domains.contains(domain))
                         ? dynamic_cast<DomainGeometry*>(getGeometryInStorage(domain))
                         : nullptr;
        if (!mesh)
            continue;
        TripletYOLVector& shown = mesh->getVertices();
        DomainTransformer& transformer = *getDomainTransformer();
        const DomainTransformData before = transformer.getTransform(domain);
        // Compares the transform last stored for the domain with the one that holds now. It must
        // be known before transformPointList() is called below.
        const bool isPlacedAnew = !(before.transformer == transformer.getCurrentTransformer(domain).transformer);
        TripletYOLVector vertices;
        const bool isRead = readVertices(*results, domain, shown.size(), vertices);
        if (!isRead && !isPlacedAnew)
            continue;
        // Vertices from a file are in its own frame, but the shown ones have been placed already.
        // They pass through the stored transform first, and only then through the current one.
        if (!isRead) {
            vertices = shown;
            transformer.applyStoredTransform(domain, vertices);
        }
        transformer.transformPointList(domain, vertices);
        if (!isPlacedAnew && std::equal(vertices.begin(), vertices.end(), shown.begin(), shown.end()))
            continue; // a file may repeat them at every timestep
        // shown refers to the vertices inside the mesh, so the swap changes the mesh itself. What
        // it has cached from the old positions must then be cleared, before regions and copies use
        // it.
        shown.swap(vertices);
        transformer.applyPendingTransforms({domain});
        mesh->clearCache();
        (isPlacedAnew ? moved : reread).insert(domain);
        moveRegions(*mesh);
        // The copies take their vertices from the master, so they come after it.
        for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(domain, false))
            if (Geometry* copy = path == domain ? nullptr : getGeometryInStorage(path)) {
                copy->recomputeVerticesFromMasterGeometry();
                moveRegions(*copy);
            }
    }
}

} // namespace yol
