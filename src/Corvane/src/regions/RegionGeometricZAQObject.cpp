/*
 * Keeps a region's geometry in each domain in step with that domain's mesh, building it on demand.
 * builtFor_ holds the mesh revision that each geometry was made for; getGeometry() compares it
 * with the present one and, when they differ, builds anew or copies from the master domain.
 * followMesh() can instead move the stored vertices in place. Boundaries can be built in one
 * batch, which fills the same map, so that a later getGeometry() finds the work done.
 */
#include "Corvane/src/regions/RegionGeometricZAQObject.h"

#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// The interpolant tells which mesh node each vertex of the region came from: if entry 2 is 17,
// vertex 2 takes the position of node 17. Nothing else is renumbered, so the mesh must still count
// its nodes as when the region was made. False means that nothing was changed.
bool takeVertices(Geometry& region, const Geometry& mesh) {
    const auto* nodes = dynamic_cast<const VertexInterpolant*>(region.getInterpolant());
    if (!nodes || nodes->size() != region.getVertices().size())
        return false;
    for (size_t i = 0; i < nodes->size(); ++i)
        region.getVertices()[i] = mesh.getVertices()[static_cast<size_t>(nodes->getInternalData(i))];
    region.clearCache();
    return true;
}

} // namespace

void RegionGeometricZAQObject::calculate(const std::string& event) {
    if (event == "top")
        topSchedulerFired();
    else if (event == "geometry")
        geometrySchedulerFired();
    else if (event == "colour")
        colourSchedulerFired();
    else if (event == "render" || event == "instance") {
        // When the scheduler isn't outdated, renderNeed_ stays as it was, so a need set by
        // followMesh() is kept.
        if (findScheduler(event)->takeOutdated())
            renderNeed_ = everything;
        render();
    }
}

void RegionGeometricZAQObject::render() {
    if (!isAvailable()) {
        purgeFromViewer();
        return;
    }
    // Brings the geometries up to date before the base class draws; a hidden region isn't built
    // for this.
    if (isVisible(true))
        getGeometry();
    GeometricZAQObject::render();
}

// --- Geometry

std::vector<std::string> RegionGeometricZAQObject::getDomainNameList() const {
    std::vector<std::string> domains = GeometricZAQObject::getDomainNameList();
    std::erase_if(domains, [](const std::string& path) {
        const auto* domain = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
        return !domain || !domain->isAvailable();
    });
    return domains;
}

std::string RegionGeometricZAQObject::getCurrentDomainName() const {
    const std::vector<std::string> domains = getDomainNameList();
    return domains.empty() ? "" : domains.front();
}

uint64_t RegionGeometricZAQObject::getSourceRevision(const std::string& domain) {
    const Geometry* mesh = DataStorage::instance()->getGeometry(domain);
    return mesh ? mesh->getRevision() : 0;
}

// A copy of the domain's mesh has a copy of the region.
GeometryAutoPtr RegionGeometricZAQObject::makeCopy(const std::string& domain) {
    // Builds the master's region first if need be. The mesh is used unchecked below, as
    // getGeometry() comes here only for a domain with a nonzero revision, hence with a mesh.
    const Geometry* original =
        getGeometry(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
    const Geometry* mesh = DataStorage::instance()->getGeometry(domain);
    GeometryAutoPtr copy = original ? original->makeMovedPart(*mesh) : nullptr;
    if (copy && mesh->isIndependentSupplementaryGeom())
        takeVertices(*copy, *mesh);
    if (copy)
        RegionBuilder::addSurroundingDomains(*this, *copy);
    return copy;
}

Geometry* RegionGeometricZAQObject::getGeometry(const std::string& domain) {
    const uint64_t source = !domain.empty() && isAvailable(domain) ? getSourceRevision(domain) : 0;
    if (source == 0)
        return nullptr;
    // A new domain enters the map with 0, which source can't be here, so the first request builds.
    // With 5 noted and the mesh at 5, the stored geometry is returned; at 6 it is made again.
    if (uint64_t& builtFor = builtFor_[domain]; builtFor != source) {
        // Noted before the build: if that throws, later calls return what the storage holds until
        // the revision changes.
        builtFor = source;
        setGeometry(domain, nullptr); // first, so that a failure leaves nothing old
        setGeometry(domain, SupplementaryGeometryUtilities::isSupplementaryGeometryPath(domain)
                                ? makeCopy(domain)
                                : buildGeometry(domain));
    }
    return getGeometryInStorage(domain);
}

std::vector<Geometry*> RegionGeometricZAQObject::getGeometry() {
    std::vector<Geometry*> geometries;
    for (const std::string& domain : getDomainList()) // copies that are no longer there
        if (SupplementaryGeometryUtilities::isSupplementaryGeometryPath(domain) &&
            !DataStorage::instance()->getGeometry(domain))
            deleteGeometry(domain);
    for (const std::string& domain :
         SupplementaryGeometryUtilities::getAllDomainGeometryPaths(getDomainNameList(), false))
        if (Geometry* geometry = getGeometry(domain))
            geometries.push_back(geometry);
    return geometries;
}

GeometryAutoPtr RegionGeometricZAQObject::buildGeometry(const std::string& domain) {
    return RegionBuilder::makeRegion(*this, domain);
}

void RegionGeometricZAQObject::deleteGeometry(const std::string& domain) {
    // With the old entry left, an unchanged mesh would match it and getGeometry() wouldn't build
    // again.
    builtFor_.erase(domain);
    GeometricZAQObject::deleteGeometry(domain);
}

void RegionGeometricZAQObject::deleteAllGeometry() {
    builtFor_.clear();
    GeometricZAQObject::deleteAllGeometry();
}

void RegionGeometricZAQObject::followMesh(const Geometry& mesh) {
    if (hasParam("Is Immersed Object") && getBoolValue("Is Immersed Object")) {
        // The slash keeps a parent such as /A/C1 from matching the meshes of /A/C10.
        if (mesh.getName().starts_with(getParentPath() + "/")) {
            deleteAllGeometry(); // it stands among other elements now, whose values it shows
            setPending();
        }
        return;
    }
    Geometry* region = getGeometryInStorage(mesh.getName());
    if (!region || !takeVertices(*region, mesh))
        return; // it is built anew when it is asked for
    // The moved geometry now counts as made for this revision, so getGeometry() doesn't rebuild
    // it.
    builtFor_[mesh.getName()] = mesh.getRevision();
    renderNeed_ = everything;
}

// --- Boundaries

void BoundaryGeometricZAQObject::buildAll(const std::vector<BoundaryGeometricZAQObject*>& boundaries) {
    std::vector<std::pair<const ZAQObject*, std::string>> wanted;
    std::vector<BoundaryGeometricZAQObject*> objects;
    for (BoundaryGeometricZAQObject* boundary : boundaries)
        for (const std::string& domain : boundary->getDomainNameList())
            if (const uint64_t source = boundary->isAvailable() ? getSourceRevision(domain) : 0;
                source != 0 && boundary->builtFor_[domain] != source) {
                // A boundary that is listed twice is also taken once, as its second turn finds the
                // revisions equal.
                boundary->builtFor_[domain] = source; // a failure isn't repeated
                boundary->setGeometry(domain, nullptr);
                wanted.emplace_back(boundary, domain);
                // Runs parallel to wanted, whose pointers are const and can't take the result.
                objects.push_back(boundary);
            }
    std::vector<GeometryAutoPtr> geometries = RegionBuilder::makeRegions(wanted);
    for (size_t i = 0; i < wanted.size(); ++i)
        objects[i]->setGeometry(wanted[i].second, std::move(geometries[i]));
}

void BoundaryGeometricZAQObject::calculate(const std::string& event) {
    if (event == "period")
        RegionUtilities::calculatePeriodicTransforms(getPath());
    else
        RegionGeometricZAQObject::calculate(event);
}

void BoundaryGeometricZAQObject::deleteAllGeometry() {
    // Without its geometries the boundary's periodic info counts as unknown until the flag is set
    // again.
    isPeriodicInfoKnown_ = false;
    RegionGeometricZAQObject::deleteAllGeometry();
}

void BoundaryGeometricZAQObject::paramChanged(const ParamDefinition& parameter) {
    if (parameter.getName() == "Rotation Angle" || parameter.getName() == "Translation Vector")
        isPeriodicInfoKnown_ = false;
    RegionGeometricZAQObject::paramChanged(parameter);
}

} // namespace yol
