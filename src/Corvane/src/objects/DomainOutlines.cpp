/*
 * Makes the outline of each domain from the edges of its surfaces. A Domain collects these from
 * boundaries, from faces that no boundary names and, where the mesh has no elements, from result
 * surfaces. Faces are then taken away at seams and at joints between the domains of a body, the
 * edges of what is left are found, and edges of surfaces that belong together in a body are
 * matched. The order of these steps matters, because each works on the faces or edges that the one
 * before has left. Steps within a domain run in parallel, those across domains don't.
 */
#include "Corvane/src/objects/DomainOutlines.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/objects/SurfaceEdges.h"
#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <optional>

namespace yol {

namespace {

using Names = std::vector<std::string>;
using Boundaries = std::map<std::string, std::vector<BoundaryGeometricZAQObject*>>; // by domain

Boundaries buildBoundaries() {
    Boundaries boundaries;
    std::vector<BoundaryGeometricZAQObject*> all;
    for (ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
        if (auto* boundary = dynamic_cast<BoundaryGeometricZAQObject*>(each); boundary && boundary->isAvailable()) {
            all.push_back(boundary);
            for (const std::string& domain : boundary->getDomainNameList())
                boundaries[domain].push_back(boundary);
        }
    // Done for all boundaries at once, before the constructor of Domain fetches their geometry one
    // by one.
    BoundaryGeometricZAQObject::buildAll(all);
    return boundaries;
}

// A surface with edges, or the part of it that one domain has.
struct Surface {
    const Geometry* faces;     // may be null
    std::string boundary = {}; // "" for faces of which the results say nothing
    bool mayBeJoint = false, isListedJoint = false;
    GeometryAutoPtr rest = {}; // that is left of the faces
    std::optional<SurfaceEdges> edges = {};
};

struct Domain {
    Domain(const std::string& path, const DomainGeometry& mesh, Boundaries& boundaries);
    void openSeams(const Seams& seams);
    void findEdges(double cosine);
    GeometryAutoPtr joinEdges() const;

    std::string path;
    const DomainGeometry* mesh;
    std::optional<size_t> body; // when others belong to it, too
    GeometryAutoPtr unnamed;    // faces of no boundary
    std::vector<Surface> surfaces;
    bool hasSeam = false;
};

// Without results, or without an entry in them, the faces keep the path of their boundary and
// don't count as a possible joint.
Surface makePart(BoundaryGeometricZAQObject& boundary, const std::string& domain, const DomainGeometry& mesh) {
    Surface part{mesh.getMasterGeom() ? boundary.getGeometry(domain) : boundary.getGeometryInStorage(domain),
                 boundary.getPath()};
    const TROVDIImp* const results = OpenCases::getDI(domain, "");
    if (!results)
        return part;
    const auto info = results->getBoundaryInfoMap().find(part.boundary);
    if (info == results->getBoundaryInfoMap().end())
        return part;
    part.isListedJoint = info->second.type == "INTERFACE";
    part.mayBeJoint = part.isListedJoint || info->second.isUnknown;
    // With its name cleared, such a surface is treated like the unnamed faces, and joinSurfaces
    // gives both the same key within a body.
    if (info->second.isUnknown)
        part.boundary.clear();
    return part;
}

Domain::Domain(const std::string& ownPath, const DomainGeometry& ownMesh, Boundaries& boundaries)
    : path(ownPath), mesh(&ownMesh) {
    // Collects the boundaries that are known, so that makeUnnamedFaces can be told which faces are
    // already spoken for. They are listed under the master's path, which a copy has to use as
    // well.
    Names regions;
    for (BoundaryGeometricZAQObject* boundary :
         boundaries[SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path)]) {
        regions.push_back(boundary->getPath());
        surfaces.push_back(makePart(*boundary, path, *mesh));
    }
    unnamed = RegionBuilder::makeUnnamedFaces(path, regions);
    // Added even if there are no such faces; later steps test for null. The pointer stays good
    // when the Domain is moved, as unnamed keeps owning the geometry.
    surfaces.push_back({.faces = unnamed.get(), .mayBeJoint = true});
    if (mesh->getNumElements() == 0) // the results consist of surfaces
        for (ZAQObject* each : ObjectDB::instance()->getObjectsByType(ZAQPath(path).getParentPath(), "RES SURFACE"))
            for (const Geometry* surface : dynamic_cast<GeometricZAQObject&>(*each).getGeometry())
                surfaces.push_back({surface, each->getPath()});
}

// Null means that nothing was taken away, and the surface keeps its faces. Otherwise an earlier
// rest is replaced and may be freed, so pointers to the former faces must not be used afterwards.
void take(GeometryAutoPtr rest, Surface& surface) {
    if (!rest)
        return;
    surface.rest = std::move(rest);
    surface.faces = surface.rest.get();
}

void Domain::openSeams(const Seams& seams) {
    // Null faces are passed on, too, so that the results have the same indices as the surfaces.
    std::vector<const Geometry*> faces;
    for (const Surface& surface : surfaces)
        faces.push_back(surface.faces);
    std::vector<GeometryAutoPtr> opened = seams.open(mesh->getOriginal(), faces);
    for (size_t i = 0; i < opened.size(); ++i) {
        // Kept for findEdges, which hands it to the SurfaceEdges of all surfaces of the domain,
        // not just of those that were opened.
        hasSeam |= opened[i] != nullptr;
        take(std::move(opened[i]), surfaces[i]);
    }
}

void openJointsWithin(std::vector<Domain>& domains) {
    // The two lists run in parallel: opened[i] belongs to ofSides[i]. The faces are read after
    // openSeams, so they are what the seams have left. Domains without a body are passed over,
    // having no others to share a joint with.
    std::vector<SideOfDomain> sides;
    std::vector<Surface*> ofSides;
    for (Domain& domain : domains)
        for (Surface& surface : domain.surfaces)
            if (domain.body && surface.mayBeJoint && surface.faces) {
                sides.push_back({surface.faces, domain.mesh, *domain.body, surface.isListedJoint});
                ofSides.push_back(&surface);
            }
    std::vector<GeometryAutoPtr> opened = openBodies(sides);
    for (size_t i = 0; i < opened.size(); ++i)
        take(std::move(opened[i]), *ofSides[i]);
}

void Domain::findEdges(double cosine) {
    // Surfaces without faces get no edges, which joinSurfaces and joinEdges take as a sign to skip
    // them.
    for (Surface& surface : surfaces)
        if (surface.faces && surface.faces->getNumFaces() > 0)
            surface.edges.emplace(*surface.faces, cosine, hasSeam);
}

// To which a boundary belongs: one for each zone may make up a wall.
std::map<std::string, std::string> findFamiliesOfBoundaries(TROVDIImp& results) {
    // First maps face sets to families, then looks up those of the boundaries. Where several
    // families match, the first one found stays, as try_emplace doesn't overwrite. Boundaries
    // without a family have no entry.
    std::map<std::pair<std::string, int>, std::string> ofFaces; // by domain and face set
    for (const auto& [path, family] : results.getCompositeInfoMap())
        if (family.dimensions.contains(2))
            for (const auto& [domain, faceSets] : family.faceLists)
                for (const int faceSet : faceSets)
                    ofFaces.try_emplace({domain, faceSet}, path);
    std::map<std::string, std::string> families;
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [domain, faceSets] : boundary.faceSets)
            for (const int faceSet : faceSets)
                if (const auto family = ofFaces.find({domain, faceSet}); family != ofFaces.end())
                    families.try_emplace(path, family->second);
    return families;
}

void joinSurfaces(std::vector<Domain>& domains, double cosine) {
    std::map<TROVDIImp*, std::map<std::string, std::string>> families;
    // Surfaces of a body with an equal key get the same number, counted from 0. If two walls of
    // body 0 belong to one family, both have number 0, and an inlet without a family gets 1 under
    // its own path. The same path in another body has a number of its own.
    std::map<std::pair<size_t, std::string>, size_t> numbers; // of the surfaces in each body
    std::vector<SurfaceEdges::Part> parts;
    for (size_t i = 0; i < domains.size(); ++i) {
        if (!domains[i].body)
            continue;
        TROVDIImp* const results = OpenCases::getDI(domains[i].path, "");
        const auto [ofCase, isNew] = families.try_emplace(results);
        if (isNew)
            ofCase->second = findFamiliesOfBoundaries(*results);
        for (Surface& surface : domains[i].surfaces) {
            if (!surface.edges)
                continue;
            const auto family = ofCase->second.find(surface.boundary);
            const std::pair key(*domains[i].body, family == ofCase->second.end() ? surface.boundary : family->second);
            // Points into the domains, whose vectors must not change before joinParts is done.
            parts.push_back({&*surface.edges, numbers.try_emplace(key, numbers.size()).first->second, i});
        }
    }
    SurfaceEdges::joinParts(parts, cosine);
}

GeometryAutoPtr Domain::joinEdges() const {
    // Made when the first lines turn up, so a domain without any returns null instead of an empty
    // geometry.
    std::unique_ptr<SurfaceGroupGeometry> whole;
    for (const Surface& surface : surfaces)
        if (surface.edges && surface.edges->getLines().getNumVertices() > 0) {
            if (!whole)
                whole = std::make_unique<SurfaceGroupGeometry>();
            whole->addPart(surface.edges->getLines());
        }
    if (!whole)
        return nullptr;
    whole->finish();
    whole->setName(mesh->getName());
    whole->setDomain(mesh->getName());
    return whole;
}

} // namespace

// The bodies must be sorted, as findBodies leaves them. Domains without a mesh and dependent
// supplementary ones are missing from the result, while a domain without edges is there with null.
std::map<std::string, GeometryAutoPtr> makeOutlines(const Names& domainPaths, const std::vector<Names>& bodies,
                                                    double cosine) {
    Boundaries boundaries = buildBoundaries();
    std::vector<Domain> domains;
    std::map<std::string, Seams> seams; // by case
    const auto caseOf = [](const std::string& domain) { return StringUtilities::splitPathName(domain).first; };
    for (const std::string& path : domainPaths)
        if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(path);
            mesh && !mesh->isDependentSupplementaryGeom()) {
            domains.emplace_back(path, *mesh, boundaries);
            // One Seams for each case, made from the first of its domains. All are there before
            // the threads start, which then look them up with at and insert nothing.
            seams.try_emplace(caseOf(path), path);
        }
    for (size_t body = 0; body < bodies.size(); ++body)
        for (Domain& domain : domains)
            if (std::ranges::binary_search(bodies[body], domain.path))
                domain.body = body;

    // A task changes nothing but its own domain. openJointsWithin and joinSurfaces handle several
    // domains at once and so stand between the parallel loops.
    parallelFor(domains.size(), 1, [&](size_t i, size_t) { domains[i].openSeams(seams.at(caseOf(domains[i].path))); });
    openJointsWithin(domains);
    parallelFor(domains.size(), 1, [&](size_t i, size_t) { domains[i].findEdges(cosine); });
    joinSurfaces(domains, cosine);
    // The entries are made beforehand, since inserting into the map from several threads would be
    // a race; the tasks just assign to their own entry.
    std::map<std::string, GeometryAutoPtr> outlines;
    for (const Domain& domain : domains)
        outlines[domain.path] = nullptr;
    parallelFor(domains.size(), 1, [&](size_t i, size_t) { outlines.at(domains[i].path) = domains[i].joinEdges(); });
    return outlines;
}

} // namespace yol
