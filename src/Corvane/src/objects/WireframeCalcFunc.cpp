/*
 * Makes and draws the edge lines of domains. Building first drops the stored outlines that a
 * changed body has made stale, then makes only those that the object's storage lacks, and gives a
 * moved copy of a domain the lines of the original, with another transformer. Drawing clears the
 * viewer, prepares a graphic for each outline, and joins neighbours in the domain list that have
 * the same case and movement before it hands them over. The GeometricZAQObject carries the
 * outlines from the one step to the other.
 */
#include "Corvane/src/objects/WireframeCalcFunc.h"

#include "Corvane/src/objects/DomainBodies.h"
#include "Corvane/src/objects/DomainOutlines.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerUpdateSentry.h"

namespace yol {

using Names = std::vector<std::string>;

bool WireframeCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(true);
}

static std::string caseOf(const std::string& domain) {
    return StringUtilities::splitPathName(domain).first;
}

// The outline of a domain depends on the others of its body: when one of them comes, goes or moves, all are made anew.
static void deleteOutdated(GeometricZAQObject& object, const Names& paths, const std::vector<Names>& bodies) {
    const std::set<std::string> wanted(paths.begin(), paths.end());
    std::set<std::string> changedCases;
    // This has to come before the redundant geometries are deleted, because a domain that is gone
    // shows only while the object still lists it. Its case is noted rather than its body, since
    // the bodies passed in are made of the present domains.
    for (const std::string& path : object.getDomainList())
        if (!wanted.contains(path))
            changedCases.insert(caseOf(path));
    object.deleteRedundantGeometries();
    std::set<std::string> outdated;
    // One domain without a stored outline condemns its whole body: with A and B stored and C new
    // beside them, all three are made again. A body must not be empty, as its first path tells the
    // case.
    for (const Names& body : bodies)
        if (changedCases.contains(caseOf(body.front())) ||
            !std::ranges::all_of(body, [&](const std::string& path) { return object.getGeometryInStorage(path); }))
            outdated.insert(body.begin(), body.end());
    // Copies are listed under paths of their own, so each is traced to its master and goes with
    // it.
    for (const std::string& path : object.getDomainList())
        if (outdated.contains(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path)))
            object.deleteGeometry(path);
}

void WireframeCalcFunc::build(GeometricZAQObject& object) {
    // A cosine of 1 is that of an angle of 0, while an edge angle of 60 degrees gives 0.5.
    const double cosine =
        object.getBoolValue("Show Surface Mesh") ? 1.0 : std::cos(object.getFloatValue("Edge Angle", "radian"));
    Names missing =
        SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false);
    const std::vector<Names> bodies = findBodies(missing);
    deleteOutdated(object, missing, bodies);
    // Until here the list held all available domains, which the search for bodies needs. Erasing
    // before deleteOutdated() would overlook the outlines that it has just removed.
    std::erase_if(missing, [&](const std::string& path) { return object.getGeometryInStorage(path); });
    std::map<std::string, GeometryAutoPtr> outlines = makeOutlines(missing, bodies, cosine);
    buildForEachDomain(object, [&](GeometryAutoPtr& result, const std::string& path, Geometry& mesh) {
        if (const auto made = outlines.find(path); made != outlines.end())
            result = std::move(made->second);
        else if (const Geometry* original = object.getGeometryInStorage(mesh.getMasterGeom()->getName())) {
            result = std::make_unique<Geometry>(*original); // a moved copy of the domain has the same edges elsewhere
            result->setUpGeometryTransformer(mesh.getTransformer(), true);
        }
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
    // Comes before the test of visibility, so that an object just hidden leaves the viewer too.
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
        // Only the last group is tried, so the order of domains counts: cases a, a, b, a without
        // movement give three groups, not two. The graphic is moved away here and must not be used
        // below.
        if (!canJoin || graphic.isDeformed() || groups.empty() || !groups.back().takes(graphic))
            groups.push_back({std::move(graphic), {}});
        groups.back().outlines.push_back(outline);
    }
    const ViewerUpdateSentry hold;
    for (Group& group : groups) {
        const bool isAlone = group.outlines.size() == 1;
        // The joined lines live to the end of this round, which is after draw() has returned. A
        // lone outline is passed on without joining.
        const GeometryAutoPtr joined = isAlone ? nullptr : SurfaceOps::joinLines(group.outlines);
        group.graphic.setGeometry(isAlone ? group.outlines.front() : joined.get());
        ViewerInterface::instance()->draw(group.graphic);
    }
}

} // namespace yol
