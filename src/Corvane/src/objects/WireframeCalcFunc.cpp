#include "Corvane/src/objects/WireframeCalcFunc.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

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
    BoundaryGeometricZAQObject::buildAll(all);
    return boundaries;
}

// A domain, and the surfaces that have edges.
struct Domain {
    Domain(const std::string& path, const DomainGeometry& mesh, Boundaries& boundaries);

    std::string path;
    const DomainGeometry* mesh;
    GeometryAutoPtr unnamed; // faces of no boundary
    std::vector<const Geometry*> surfaces;
};

Domain::Domain(const std::string& ownPath, const DomainGeometry& ownMesh, Boundaries& boundaries)
    : path(ownPath), mesh(&ownMesh) {
    Names regions;
    for (BoundaryGeometricZAQObject* boundary :
         boundaries[SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path)]) {
        regions.push_back(boundary->getPath());
        surfaces.push_back(mesh->getMasterGeom() ? boundary->getGeometry(path) : boundary->getGeometryInStorage(path));
    }
    unnamed = RegionBuilder::makeUnnamedFaces(path, regions);
    surfaces.push_back(unnamed.get());
    if (mesh->getNumElements() == 0) // the results consist of surfaces
        for (ZAQObject* each : ObjectDB::instance()->getObjectsByType(ZAQPath(path).getParentPath(), "RES SURFACE"))
            for (const Geometry* surface : dynamic_cast<GeometricZAQObject&>(*each).getGeometry())
                surfaces.push_back(surface);
}

GeometryAutoPtr makeOutline(const Domain& domain, const Seams& seams, double cosine) {
    std::vector<const Geometry*> surfaces = domain.surfaces;
    const auto* const original = dynamic_cast<const DomainGeometry*>(domain.mesh->getMasterGeom());
    const std::vector<GeometryAutoPtr> opened = seams.open(original ? *original : *domain.mesh, surfaces);
    bool hasSeam = false;
    for (size_t i = 0; i < surfaces.size(); ++i)
        if (opened[i]) {
            surfaces[i] = opened[i].get();
            hasSeam = true;
        }
    return domain.mesh->makeWireFrame(surfaces, cosine, hasSeam);
}

} // namespace

bool WireframeCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(true);
}

void WireframeCalcFunc::build(GeometricZAQObject& object) {
    const double cosine =
        object.getBoolValue("Show Surface Mesh") ? 1.0 : std::cos(object.getFloatValue("Edge Angle", "radian"));
    Boundaries boundaries = buildBoundaries();
    object.deleteRedundantGeometries();
    std::vector<Domain> domains;
    for (const std::string& path :
         SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false))
        if (const DomainGeometry* mesh =
                object.getGeometryInStorage(path) ? nullptr : DataStorage::instance()->getDomainGeometry(path);
            mesh && !mesh->isDependentSupplementaryGeom())
            domains.emplace_back(path, *mesh, boundaries);
    std::map<std::string, GeometryAutoPtr> edges;
    std::map<std::string, Seams> seams; // by case
    const auto caseOf = [](const std::string& domain) { return StringUtilities::splitPathName(domain).first; };
    for (const Domain& domain : domains) {
        edges[domain.path] = nullptr;
        seams.try_emplace(caseOf(domain.path), domain.path);
    }
    parallelFor(domains.size(), 1, [&](size_t i, size_t) {
        edges.at(domains[i].path) = makeOutline(domains[i], seams.at(caseOf(domains[i].path)), cosine);
    });
    buildForEachDomain(object, [&](GeometryAutoPtr& result, const std::string& path, Geometry& mesh) {
        if (const auto made = edges.find(path); made != edges.end()) {
            result = std::move(made->second);
            return;
        }
        const Geometry* original = object.getGeometryInStorage(mesh.getMasterGeom()->getName());
        if (original) { // a moved copy of the domain: it has the same edges elsewhere
            result = std::make_unique<Geometry>(*original);
            result->setUpGeometryTransformer(mesh.getTransformer(), true);
        } else if (const auto* domain = dynamic_cast<const DomainGeometry*>(&mesh))
            result = makeOutline(Domain(path, *domain, boundaries), seams.try_emplace(caseOf(path), path).first->second,
                                 cosine);
    });
}

namespace {

// Domains whose outlines the viewer gets as one graphic: thousands of blocks then cost it no more than one.
struct Group {
    GraphicObject graphic; // named after the first of them
    std::vector<Geometry*> outlines;

    // Views choose by the case.
    bool takes(const GraphicObject& other) const {
        return StringUtilities::splitPathName(graphic.getDomain()).first ==
                   StringUtilities::splitPathName(other.getDomain()).first &&
               graphic.isMovedLike(other);
    }
};

// Turbo coordinates are those of a domain's own machine part.
bool areAllViewsCartesian() {
    const ViewerClient views;
    for (int viewport = 1; viewport <= views.getNumViewports(); ++viewport)
        if (views.getFrame(viewport) != "Cartesian")
            return false;
    return true;
}

} // namespace

void WireframeCalcFunc::draw(GeometricZAQObject& object) {
    object.purgeFromViewer();
    if (!object.isVisible(true))
        return;
    object.getGeometry();
    const bool isOwnColour = object.getValue("Line Colour Mode") == "User Specified";
    const Colour colour = isOwnColour ? object.getColour("Colour") : ViewerInterface::instance()->getOutlineColour();
    const std::string lineWidth = std::to_string(object.getIntValue("Line Width"));
    const bool canJoin = areAllViewsCartesian();
    std::vector<Group> groups;
    for (const std::string& domain : object.getDomainList()) {
        GraphicObject graphic;
        graphic.setPath(object.getPath());
        graphic.setDomain(domain);
        graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(colour));
        graphic.setLinesOn(true);
        graphic.setLineWidth(lineWidth);
        Geometry* const outline = object.getGeometry(domain);
        if (!outline)
            continue;
        graphic.setGeometry(outline);
        addMovement(object, graphic);
        if (!canJoin || graphic.isDeformed() || groups.empty() || !groups.back().takes(graphic))
            groups.push_back({std::move(graphic), {}});
        groups.back().outlines.push_back(outline);
    }
    const ViewerUpdateSentry hold;
    for (Group& group : groups) {
        const bool isAlone = group.outlines.size() == 1;
        const GeometryAutoPtr joined = isAlone ? nullptr : SurfaceOps::joinLines(group.outlines);
        group.graphic.setGeometry(isAlone ? group.outlines.front() : joined.get());
        ViewerInterface::instance()->draw(group.graphic);
    }
}

} // namespace yol
