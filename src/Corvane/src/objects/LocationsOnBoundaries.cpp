// Lines and surfaces on boundaries.
#include "Corvane/src/objects/FlatDrawing.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/PartInMeshes.h"
#include "Corvane/src/objects/RevolvedShape.h"
#include "Corvane/src/objects/UserLocations.h"
#include "Corvane/src/objects/WidthAcross.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/EndsAtWalls.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <optional>
#include <ranges>

namespace yol {

namespace {

// Whether it consists of points that were looked up in the meshes, or is a part of such surfaces. Cuts end at the flat
// faces of a round wall, these where the wall is.
bool isSampled(GeometricZAQObject& surface) {
    // A clip or group is judged by its sources, down through nested ones, and one source of
    // another kind makes it false. The test for an empty list is needed because all_of is true for
    // nothing.
    if (surface.getType() == "ISO CLIP" || surface.getType() == "SURFACE GROUP") {
        const std::vector<GeometricZAQObject*> sources = getLocations(surface, "Location List");
        return !sources.empty() && std::ranges::all_of(sources, [](auto* source) { return isSampled(*source); });
    }
    // Flat parts are left out, as findMeetingLines cuts them by their drawing or their faces.
    const std::vector<Geometry*> parts = surface.getGeometry();
    return !parts.empty() && std::ranges::all_of(parts, [](const Geometry* part) {
        return dynamic_cast<const ExternalInterpolant*>(part->getInterpolant()) && !isFlat(*part);
    });
}

// Where it is a flat drawing that knows a domain.
const FlatDrawing* findFlatDrawing(const Geometry& surface, const std::string& domain) {
    // Null also when the surface has no interpolant or is no FlatDrawing; findMeetingLines then
    // intersects the faces.
    const Interpolant* const places = surface.getInterpolant();
    return places && std::ranges::find(places->getDomains(), domain) != places->getDomains().end()
               ? dynamic_cast<const FlatDrawing*>(&surface)
               : nullptr;
}

// Calls add(lines) for those in which boundaries of a domain meet a bent surface of points.
template <class Add>
void forEndsOfSampled(const Geometry& part, const std::string& domain, const Geometry& surface, Add add) {
    const Interpolant* const places = surface.getInterpolant();
    const Geometry* const mesh = DataStorageBase::instance()->getGeometry(domain);
    if (!places || !mesh)
        return;
    // The mesh of the domain itself comes first and is left out of the loop, so it isn't there
    // twice. Domains without a mesh are skipped.
    std::vector<const Geometry*> meshes{mesh};
    for (const std::string& other : places->getDomains())
        if (const Geometry* behind = other == domain ? nullptr : DataStorageBase::instance()->getGeometry(other))
            meshes.push_back(behind);
    const auto points = std::views::iota(size_t(0), surface.getVertices().size());
    // A negative number marks a point outside the meshes. If there is none, the surface can be
    // used as it is; a single one among 500 means that the part within the meshes has to be found
    // first.
    const bool isCut = std::ranges::all_of(points, [&](size_t i) { return places->getDomainNumber(i) >= 0; });
    const Geometry* const within = isCut ? &surface : findPartInMeshes(surface, places->getDomains());
    if (!within)
        return;
    // The lines come in up to two portions, from the ends at walls and from faces of the part
    // within the meshes. Where these overlap, LinesOnce keeps the first.
    add(findEndsAtWalls(part, *within, *mesh));
    if (const GeometryAutoPtr inner = selectWithin(part, meshes))
        add(SurfaceOps::intersectSurfaces(*inner, *within));
}

// Lines of several surfaces on one wall. What they have in common is there once.
class LinesOnce {
  public:
    void add(GeometryAutoPtr lines) {
        // The first lines are taken whole, later ones just where nothing before covers them, so
        // the order of calls decides whose lines stay. If leaveOutCovered returns null, the lines
        // are added unchanged.
        if (GeometryAutoPtr rest = all_.empty() || !lines ? nullptr : SurfaceOps::leaveOutCovered(*lines, all_)) {
            const bool onlyTouch = onlyTouches(*lines);
            lines = std::make_unique<CutPart>(std::move(*rest), onlyTouch);
        }
        if (!lines || lines->getLines().empty())
            return;
        // Points to what found_ owns. Moving a unique_ptr leaves the geometry where it is, so the
        // pointer stays valid, but it has to be taken before the move.
        all_.push_back(lines.get());
        found_.push_back(std::move(lines));
    }
    GeometryAutoPtr join() { // null when there are none
        // A single entry is handed out itself, which leaves found_ with a null, so this is to be
        // called once, after the last add.
        if (found_.size() < 2)
            return found_.empty() ? nullptr : std::move(found_.front());
        // Joining makes new geometry without the mark, so one entry that only touches marks the
        // whole.
        const bool onlyTouch = std::ranges::any_of(all_, [](const Geometry* lines) { return onlyTouches(*lines); });
        return std::make_unique<CutPart>(std::move(*joinParts(all_)), onlyTouch);
    }

  private:
    std::vector<GeometryAutoPtr> found_;
    std::vector<const Geometry*> all_;
};

// Whether the parameters of a surface tell where it meets a wall. They tell more than its faces, which end there.
bool isKnownExactly(const GeometricZAQObject& surface) {
    // One member that isn't known exactly makes a clip or group inexact, and intersectBoundaries
    // then cuts by faces for all of it.
    const bool isClip = surface.getType() == "ISO CLIP";
    if (!isClip && surface.getType() != "SURFACE GROUP")
        return surface.isA("edge-based") || surface.getType() == "SURFACE OF REVOLUTION";
    const auto isLine = [](const ZAQObject* limiter) { return limiter->getValue("Limiter Operation") == "Equal To"; };
    // Such a clip consists of lines, so its members would tell of a surface that it doesn't have.
    if (isClip && (surface.getValue("Iso Clip Geometry") == "Lines Only" ||
                   std::ranges::any_of(surface.getChildObjectsByType("ISO CLIP LIMITER"), isLine)))
        return false;
    const std::vector<GeometricZAQObject*> members = getLocations(surface, "Location List");
    return !members.empty() && std::ranges::all_of(members, [](const auto* member) { return isKnownExactly(*member); });
}

// Of lines on a wall, those that lie at the domains of a surface: it may be known on the other side of the wall alone.
GeometryAutoPtr keepBesideDomainsOf(const GeometricZAQObject& surface, const Geometry& whole) {
    constexpr float mostBulge = 0.12f; // between two meshes that follow a curve in different steps
    const IntYOLVector& lines = whole.getLines();
    // Line k has its ends at 2k and 2k + 1 of the list.
    const auto getEnd = [&](size_t i) { return whole.getVertices()[size_t(lines[i])]; };
    float longest = 0;
    for (size_t i = 0; i + 1 < lines.size(); i += 2)
        longest = std::max(longest, (getEnd(i + 1) - getEnd(i)).length());
    std::vector<const Geometry*> meshes = findMeshes(surface);
    // Meshes of other cases may fill the same space and would keep lines that don't belong here.
    // Without a case in the domain, all meshes count.
    if (const std::string itsCase = getPathOfCase(whole.getDomain()); !itsCase.empty())
        std::erase_if(meshes, [&](const Geometry* mesh) { return getPathOfCase(mesh->getName()) != itsCase; });
    return std::make_unique<CutPart>(
        std::move(
            *SurfaceOps::select(whole, nullptr,
                                [&](size_t line) {
                                    // A line is judged by its middle: it stays if that lies in an
                                    // element or near enough to one. With a longest line of 0.05
                                    // the gap may be 0.006.
                                    const Triplet middle = (getEnd(2 * line) + getEnd(2 * line + 1)) * 0.5f;
                                    std::vector<float> weights;
                                    return std::ranges::any_of(meshes, [&](const Geometry* mesh) {
                                        return mesh->findElement(middle, weights, {}).isValid() ||
                                               mesh->findNearestElement(middle, mostBulge * longest, weights).isValid();
                                    });
                                })),
        onlyTouches(whole));
}

using RevolvedShapes = std::map<const GeometricZAQObject*, std::optional<RevolvedShape>>; // each is read once

// Each surface of a group tells how it stands on the wall.
GeometryAutoPtr cutExactly(GeometricZAQObject& surface, Geometry& part, const std::string& domain,
                           RevolvedShapes& shapes) {
    // Expects a surface for which isKnownExactly is true: what is neither edge-based nor of
    // revolution is taken for a clip or group, whose members are cut by this same function.
    if (surface.isA("edge-based")) {
        GeometryAutoPtr lines = cutFaces(surface, part);
        if (lines)
            measureAcross(surface, *lines);
        return lines;
    }
    if (surface.getType() == "SURFACE OF REVOLUTION") {
        // A reference into the map, so the shape read for the first domain serves the later ones.
        // References into a std::map stay valid when the recursion adds other surfaces.
        std::optional<RevolvedShape>& shape = shapes[&surface];
        if (!shape)
            shape = RevolvedShape::read(surface);
        GeometryAutoPtr lines = cutFacesByRevolved(*shape, part);
        // In a domain that isn't one of the surface's own, the shape alone would give lines
        // wherever it passes through the wall, even far from where the surface is.
        return !lines || AvailableDomains(surface).contains(domain) ? std::move(lines)
                                                                    : keepBesideDomainsOf(surface, *lines);
    }
    LinesOnce lines;
    for (GeometricZAQObject* member : getLocations(surface, "Location List"))
        lines.add(cutExactly(*member, part, domain, shapes));
    GeometryAutoPtr joined = lines.join();
    if (!joined || surface.getType() != "ISO CLIP")
        return joined;
    // The limits make new geometry, so the mark is read before them and put back at the end.
    const bool onlyTouch = onlyTouches(*joined);
    joined->setDomain(part.getDomain());
    Parts within;
    within[domain] = std::move(joined);
    // The limits cut the lines here, not the faces of the members. A nested clip has had its own
    // applied in the recursion. A wall may lack the variable, so that is no error.
    keepWithinLimits(surface, within, false);
    return std::make_unique<CutPart>(std::move(*within[domain]), onlyTouch);
}

// The lines in which one part of the boundaries meets surfaces, of its own domain and of others in its case. What they
// find twice is there once.
GeometryAutoPtr findMeetingLines(const Geometry& part, const std::string& domain, const std::vector<Place>& surfaces,
                                 bool areSampled) {
    LinesOnce found;
    const auto add = [&](GeometryAutoPtr lines) { found.add(std::move(lines)); };
    const std::string itsCase = getPathOfCase(domain);
    const auto isInItsCase = [&](const Place& surface) { return getPathOfCase(surface.domain) == itsCase; };
    // Of one case, a surface part in the same domain, without a domain or across domains is cut.
    // One in a neighbouring domain can just touch the wall and is left to the second loop; those
    // of other cases are skipped.
    const auto isOwn = [&](const Place& surface) {
        return surface.domain == domain || surface.domain.empty() ||
               (isAcrossDomains(surface.domain) && isInItsCase(surface));
    };
    // This loop has to come first, because LinesOnce prefers what it was given earlier: sides that
    // touch then add just what the cuts didn't find.
    for (const Place& surface : surfaces)
        if (isOwn(surface) && areSampled)
            forEndsOfSampled(part, domain, *surface.geometry, add);
        else if (const FlatDrawing* drawing = isOwn(surface) ? findFlatDrawing(*surface.geometry, domain) : nullptr)
            add(drawing->cutFaces(part));
        else if (isOwn(surface))
            add(SurfaceOps::intersectSurfaces(part, *surface.geometry));
    for (const Place& surface : surfaces)
        if (!isOwn(surface) && isInItsCase(surface))
            add(SurfaceOps::findTouchingSides(part, *surface.geometry));
    GeometryAutoPtr lines = found.join();
    if (!lines)
        return nullptr;
    return std::make_unique<CutPart>(std::move(*lines), true); // boundaries of two domains may end in the same line
}

// An assembly of surfaces and volumes has the faces of the surfaces only. The hulls of the volumes belong to it, too.
void addPlacesWithHulls(GeometricZAQObject& location, std::vector<Place>& all) {
    std::vector<Place> places = getPlaces(location);
    const std::vector<std::string> dimensions = StringUtilities::stringToVector(location.getValue("Dimensions"), ',');
    // Hulls are added for more than one dimension, as in "2,3"; otherwise the count is 0. It is
    // fixed before the loop because places grows within it, and the new hulls must not be visited.
    for (size_t i = 0, count = dimensions.size() > 1 ? places.size() : 0; i < count; ++i)
        if (places[i].geometry->getNumElements() > 0) {
            std::shared_ptr<Geometry> hull =
                SurfaceOps::selectElements(*places[i].geometry, [](int, int) { return true; });
            hull->calculateFaces();
            // The place holds the pointer and also the owner, so the hull lives on after this
            // function.
            places.push_back({places[i].domain, hull.get(), hull});
        }
    std::ranges::move(places, std::back_inserter(all));
}

} // namespace

void intersectBoundaries(GeometricZAQObject& line) {
    // The first one stands for the others: it decides whether the cut is exact or sampled, and
    // gives the name in the message.
    const std::vector<GeometricZAQObject*> cuts = getLocationInEachCase(line, "Location");
    GeometricZAQObject& cut = *cuts.front();
    if (waitsForMachine(cut))
        return line.deleteAllGeometry();
    const std::vector<GeometricZAQObject*> boundaries = getLocationsLeft(line, "Boundary List");
    const CommonRounding rounding(getExtentsOfDomains(line));
    Parts parts = mergeLocations(line, boundaries);
    const bool isExact = isKnownExactly(cut);
    std::vector<Place> surfaces;
    // An exact cut goes by parameters, so the list is empty then and no places are collected.
    for (GeometricZAQObject* ofCase : isExact ? std::vector<GeometricZAQObject*>() : cuts)
        addPlacesWithHulls(*ofCase, surfaces);
    const bool areSampled = !isExact && isSampled(cut);
    RevolvedShapes shapes;
    for (auto& [domain, part] : parts) {
        part = isExact ? cutExactly(cut, *part, domain, shapes) : findMeetingLines(*part, domain, surfaces, areSampled);
        const auto ofCase = std::ranges::find_if(cuts, [&](const GeometricZAQObject* each) {
            return getPathOfCase(each->getPath()) == getPathOfCase(domain);
        });
        // cutExactly measures edge-based surfaces itself. Here the surface of the domain's own
        // case is used, or the first where no case matches. A domain without lines has null and is
        // passed over.
        if (part && !isExact)
            measureAcross(ofCase == cuts.end() ? cut : **ofCase, *part);
    }
    setDomainGeometry(line, std::move(parts));
    explainIfEmpty(line, boundaries, UserMsg("'%1' doesn't meet its boundaries.").arg(cut.getName()));
}

// Works on the merged boundaries of each domain and keeps what is in front of the location, so the
// result consists of faces of the boundaries, not of the location.
void clipBoundaries(GeometricZAQObject& surface) {
    const GeometricZAQObject& cut = getLocation(surface, "Location");
    const std::vector<GeometricZAQObject*> boundaries = getLocationsLeft(surface, "Boundary List");
    const CommonRounding rounding(getExtentsOfDomains(surface));
    Parts parts = mergeLocations(surface, boundaries);
    for (auto& [domain, part] : parts) {
        // A location of a variable may have a jump in its values, and a face across it would be
        // cut as if they ran through. This comes before getSides, whose values belong to the
        // vertices of the opened part.
        if (GeometryAutoPtr opened = cut.hasParam("Variable") ? cutAtJump(*part, cut.getValue("Variable")) : nullptr)
            part = std::move(opened);
        // 0 is on the location itself and counts as in front. A face with vertices at 3 and -2 is
        // cut, and the side of the 3 stays.
        part = SurfaceOps::clip(*part, getSides(cut, *part).inFront, 0, SurfaceOps::Side::AtLeast);
    }
    setDomainGeometry(surface, std::move(parts));
    explainIfEmpty(surface, boundaries, UserMsg("nothing of its boundaries lies in front of '%1'.").arg(cut.getName()));
}

} // namespace yol
