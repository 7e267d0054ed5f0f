/*
 * Tells for the vertices of a contour's lines from which side they are seen, given the object's
 * own surfaces and those of other contours on boundaries. Backs finds what depends on geometry
 * alone, case by case, and the result for the object's own surfaces is kept in its contours.
 * Culling is weighed afterwards in findShownSide, so the kept sides hold when it changes. The
 * answers are merged in order, own surfaces first, and an earlier answer is kept.
 */
#include "Corvane/src/objects/ContourSides.h"

#include "Corvane/src/objects/ContourZAQObject.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

namespace {

using Surfaces = std::vector<const Geometry*>;
using SurfacesOfCases = std::map<std::string, Surfaces>; // by the path of the case

SurfacesOfCases getSurfaces(ContourZAQObject& object) {
    // Comes before the storage is read, and before findSidesOfLines walks over the contours that
    // belong to the same geometry.
    SurfacesOfCases surfaces;
    (void)object.getGeometry(); // brings it up to date
    for (const std::string& domain : object.getDomainList())
        if (const Geometry* surface = object.getGeometryInStorage(domain); surface && surface->getNumFaces() > 0)
            surfaces[getPathOfCase(domain)].push_back(surface);
    return surfaces;
}

// Planes that move would have all others drawn anew.
bool liesOnBoundaries(const GeometricZAQObject& object) {
    // A location may itself stand on locations, so the test goes down the lists until it meets a
    // region2d. An object without a list ends the descent with false.
    if (object.isA("region2d") || !object.hasParam("Location List"))
        return object.isA("region2d");
    std::vector<std::string> unusable;
    return std::ranges::any_of(findLocations(object, "Location List", unusable),
                               [](const GeometricZAQObject* location) { return liesOnBoundaries(*location); });
}

std::vector<ContourZAQObject*> findOthersOnBoundaries(const ContourZAQObject& object) {
    std::vector<ContourZAQObject*> others;
    if (!liesOnBoundaries(object))
        return others;
    for (const char* type : {"CONTOUR", "INTERNAL CONTOUR"}) {
        Reads::note(Reads::named("objects of type", type));
        for (ZAQObject* each : ObjectDB::instance()->getAllObjectsByType(type))
            if (auto* other = dynamic_cast<ContourZAQObject*>(each);
                other && other != &object && other->getBoolValue("Visibility") && liesOnBoundaries(*other))
                others.push_back(other);
    }
    return others;
}

bool areShownTogether(const ZAQObject& one, const ZAQObject& other) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    // Without a manager the answer is false. Both paths must be in the list of the same view;
    // being shown in two different ones isn't enough.
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport)) {
            const std::string shown = view->getValue("Object Visibility List");
            if (StringUtilities::isInList(shown, one.getPath()) && StringUtilities::isInList(shown, other.getPath()))
                return true;
        }
    return false;
}

bool isNear(const Geometry& lines, const Surfaces& surfaces) {
    const Extents& extents = lines.getExtents();
    return std::ranges::any_of(surfaces,
                               [&](const Geometry* surface) { return overlap(extents, surface->getExtents()); });
}

// What the surfaces of one object tell of the lines on another, or on its own.
class Backs {
  public:
    Backs(const SurfacesOfCases& surfaces, const SurfacesOfCases& underLines)
        : surfaces_(surfaces), underLines_(underLines) {}

    std::vector<SeenSide> find(const std::string& domain, const Geometry* lines) {
        const std::string path = getPathOfCase(domain);
        const auto surfaces = surfaces_.find(path), underLines = underLines_.find(path);
        // An empty result means that nothing hides the lines. The extents are compared before any
        // SeenSides are built, which are then shared by the domains of the case.
        if (!lines || surfaces == surfaces_.end() || underLines == underLines_.end() ||
            !isNear(*lines, surfaces->second))
            return {};
        return ofCases_.try_emplace(path, surfaces->second, underLines->second).first->second.find(*lines);
    }

  private:
    // Both maps must outlive this object.
    const SurfacesOfCases &surfaces_, &underLines_;
    std::map<std::string, SeenSides> ofCases_;
};

// Those that culling leaves.
struct DrawnFaces {
    bool fronts, backs;

    explicit DrawnFaces(const ContourZAQObject& object)
        : fronts(object.getValue("Culling Mode") != "Front Faces"),
          backs(object.getValue("Culling Mode") != "Back Faces") {}
    bool include(bool isFront) const { return isFront ? fronts : backs; }
};

// A line is hidden where the other face is seen instead of its own.
Triplet findShownSide(const SeenSide& side, const DrawnFaces& own, const DrawnFaces& others) {
    // Take isFront as true. If both objects draw all faces, only the first flag holds and the
    // result is way. If both cull their front faces, only the second holds and the result is -way.
    // If just the own fronts are culled, both hold and the line is seen from nowhere.
    const bool isHiddenBehind = others.include(side.isFront),
               isHiddenBefore = !own.include(side.isFront) && others.include(!side.isFront);
    if (side.way == Triplet() || !(isHiddenBehind || isHiddenBefore))
        return {};
    return !isHiddenBefore ? side.way : isHiddenBehind ? Triplet::undefined() : -side.way;
}

void add(const std::vector<SeenSide>& more, const DrawnFaces& own, const DrawnFaces& others, TripletYOLVector& sides) {
    // Grows but never shrinks, so that sides found earlier aren't cut off by a shorter or empty
    // list.
    sides.resize(std::max(sides.size(), more.size()));
    for (size_t i = 0; i < more.size(); ++i)
        if (sides[i] == Triplet())
            sides[i] = findShownSide(more[i], own, others);
}

} // namespace

SidesOfLines findSidesOfLines(ContourZAQObject& object) {
    const SurfacesOfCases own = getSurfaces(object);
    const DrawnFaces drawn(object);
    SidesOfLines sides;
    Backs ownBacks(own, own);
    for (auto& [domain, contours] : object.contours) {
        // An empty result is kept as well, so the search isn't repeated until the contours are
        // cleared with the geometry.
        if (!contours.sides)
            contours.sides = ownBacks.find(domain, contours.lines.get());
        add(*contours.sides, drawn, drawn, sides[domain]);
    }
    for (ContourZAQObject* other : findOthersOnBoundaries(object)) {
        if (object.hasBands() && !other->hasBands())
            continue; // its lines hide none
        const SurfacesOfCases surfaces = getSurfaces(*other);
        // Here the other object's surfaces may hide, while those under the lines are still the
        // object's own.
        Backs backs(surfaces, own);
        for (const auto& [domain, contours] : object.contours)
            if (const std::vector<SeenSide> more = backs.find(domain, contours.lines.get());
                !more.empty() && areShownTogether(object, *other))
                add(more, drawn, DrawnFaces(*other), sides[domain]);
    }
    return sides;
}

} // namespace yol
