/*
 * Resolves the names in an object's location parameters to other objects, and these to places: a
 * domain name paired with the geometry to use there. Such geometry is cut, copied or thinned out
 * until it suits the domains that the asking object knows; Place::ownRegion then owns the result,
 * while a null ownRegion means that the geometry belongs to storage. On top of this, surfaces are
 * merged by domain, values are read at vertices, faces are cut where a surface divides them, and
 * results are stored with a reason if they are empty. The face turner and the table of dividing
 * surfaces are shared by all callers, and have an effect only once they are set.
 */
#include "yol/GeomDataAccess/Locations.h"

#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/PlaneCalcFunc.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/RepeatedFaces.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/SidesOfEdges.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/goOnToRim.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <functional>
#include <numeric>
#include <optional>
#include <set>

namespace yol {

// Members that are not found, or are no geometric objects, are skipped silently. So an empty
// result can mean that there is no such group or that nothing in it is usable; findLocations
// treats both alike.
std::vector<GeometricZAQObject*> findDomainsOfGroup(const std::string& nameOrPath) {
    const ZAQObject* group = findNamedObject(nameOrPath, {"DOMAIN GROUP"});
    std::vector<GeometricZAQObject*> domains;
    if (group && group->getType() == "DOMAIN GROUP")
        for (const std::string& member : StringUtilities::stringToVector(group->getValue("Member List"), ','))
            if (auto* domain = dynamic_cast<GeometricZAQObject*>(findNamedObject(member, {"DOMAIN"})))
                domains.push_back(domain);
    return domains;
}

// Paths without a geometry in storage are skipped, so the result can be shorter than the list of
// domains and must not be matched with it by index.
std::vector<const Geometry*> findMeshes(const GeometricZAQObject& object) {
    std::vector<const Geometry*> meshes;
    for (const std::string& path :
         SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false))
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(path))
            meshes.push_back(mesh);
    return meshes;
}

// Doesn't throw for names it cannot use but appends them to `unusable`, and leaves it to the
// caller whether that is an error, as in getLocations, or a warning, as in getLocationsLeft.
std::vector<GeometricZAQObject*> findLocations(const GeometricZAQObject& object, const std::string& parameter,
                                               std::vector<std::string>& unusable) {
    const std::string kind = getKindOf(object, parameter);
    std::vector<GeometricZAQObject*> locations;
    const auto add = [&](ZAQObject& named) {
        auto* location = dynamic_cast<GeometricZAQObject*>(&named);
        // An object cannot be its own location, which would make it depend on itself. Where the
        // parameter prescribes no kind, whatever counts as "geometry" will do.
        if (!location || location == &object || !isOfKind(*location, kind.empty() ? "geometry" : kind))
            unusable.push_back(named.getPath());
        else if (std::ranges::find(locations, location) == locations.end()) // one that is named twice counts once
            locations.push_back(location);
    };
    std::vector<std::string> unknown;
    for (ZAQObject* named : object.getValueAsObjects(parameter, unknown))
        add(*named);
    // What was not found as an object may still name a group of domains. These are added after all
    // objects found directly, so the result need not follow the order of the list: an unresolved
    // group that stands before a plane has its domains behind that plane.
    for (const std::string& name : unknown) {
        const std::vector<GeometricZAQObject*> domains = findDomainsOfGroup(name);
        for (GeometricZAQObject* domain : domains)
            add(*domain);
        if (domains.empty())
            unusable.push_back(name);
    }
    return locations;
}

// Names that would do in place of an unusable one.
static std::vector<std::string> listUsable(const GeometricZAQObject& object, const std::string& parameter) {
    const std::string kind = getKindOf(object, parameter);
    std::vector<std::string> names;
    for (const ZAQObject* each : ObjectDB::instance()->getAllObjects())
        if (each != &object && dynamic_cast<const GeometricZAQObject*>(each) &&
            isOfKind(*each, kind.empty() ? "geometry" : kind))
            names.push_back(each->getName());
    return names;
}

// All or nothing: one unusable name throws, even if the others were found. The message lists each
// unusable name, but the search for a similar name to suggest goes by the first alone.
std::vector<GeometricZAQObject*> getLocations(const GeometricZAQObject& object, const std::string& parameter) {
    std::vector<std::string> unusable;
    const std::vector<GeometricZAQObject*> locations = findLocations(object, parameter, unusable);
    if (unusable.empty())
        return locations;
    const UserMsg text = UserMsg("%1 cannot use the location '%2'.")
                             .arg(object.getName())
                             .arg(StringUtilities::vectorToString(unusable, ", "));
    throw data::notFound(describeUnknownLocation(unusable.front(), text, listUsable(object, parameter)));
}

// Needs at least one name, as the first one serves to find a suggestion.
void reportMissingLocations(const GeometricZAQObject& object, const std::string& parameter,
                            const std::vector<std::string>& names) {
    const UserMsg text = UserMsg("%1 leaves out '%2', which is not there.")
                             .arg(object.getName())
                             .arg(StringUtilities::vectorToString(names, ", "));
    Shortfalls::report(
        {describeUnknownLocation(names.front(), text, listUsable(object, parameter)), errorType::warning});
}

// Forgives names of what is gone, but not the wrong choice of something that exists. With 'Plane
// 1, Plane 2' and no Plane 2 left, the result is Plane 1 and a warning; if Plane 2 exists but is
// of an unsuitable kind, this throws.
std::vector<GeometricZAQObject*> getLocationsLeft(const GeometricZAQObject& object, const std::string& parameter) {
    std::vector<std::string> unusable;
    const std::vector<GeometricZAQObject*> locations = findLocations(object, parameter, unusable);
    if (unusable.empty())
        return locations;
    const auto isThere = [](const std::string& name) { return ObjectDB::instance()->hasObject(name); };
    // Repeats the search in getLocations, which finds the same unusable names and throws with the
    // full message.
    if (locations.empty() || std::ranges::any_of(unusable, isThere))
        return getLocations(object, parameter);
    reportMissingLocations(object, parameter, unusable);
    return locations;
}

// Only a warning: a plot without locations stays valid and merely draws nothing.
void reportNoLocations(const GeometricZAQObject& plot) {
    Shortfalls::report(
        {UserMsg("%1 shows nothing: no 'Location List' is given.").arg(plot.getName()), errorType::warning});
}

// The result is empty only if the list has no unusable names either, since getLocationsLeft throws
// when names are given and none of them can be used.
std::vector<GeometricZAQObject*> getGivenLocations(const GeometricZAQObject& plot) {
    std::vector<GeometricZAQObject*> locations = getLocationsLeft(plot, "Location List");
    if (locations.empty())
        reportNoLocations(plot);
    return locations;
}

// The result has at least one element, so callers such as getLocation may take the front without a
// check.
std::vector<GeometricZAQObject*> requireLocations(const GeometricZAQObject& object, const std::string& parameter) {
    std::vector<GeometricZAQObject*> locations = getLocations(object, parameter);
    if (locations.empty())
        throw data::invalid(UserMsg("%1: no '%2' is given.").arg(object.getName()).arg(parameter));
    return locations;
}

GeometricZAQObject& getLocation(const GeometricZAQObject& object, const std::string& parameter) {
    const std::vector<GeometricZAQObject*> locations = requireLocations(object, parameter);
    GeometricZAQObject& first = *locations.front();
    // Compared by name and not by pointer: objects of the same name in several cases count as one
    // choice and give no warning.
    const auto isOther = [&](const GeometricZAQObject* each) { return each->getName() != first.getName(); };
    if (std::ranges::any_of(locations, isOther))
        Shortfalls::report({UserMsg("%1 uses '%2' alone: '%3' takes one location, not '%4'.")
                                .arg(object.getName())
                                .arg(first.getName())
                                .arg(parameter)
                                .arg(object.getValue(parameter)),
                            errorType::warning});
    return first;
}

// Where getLocation settles for a single object, this also returns its namesakes in the other
// cases, at most one for each case. The first in the list still decides which name counts.
std::vector<GeometricZAQObject*> getLocationInEachCase(const GeometricZAQObject& object, const std::string& parameter) {
    GeometricZAQObject& first = getLocation(object, parameter);
    // What belongs to no case has no counterparts in others.
    if (getPathOfCase(first.getPath()).empty())
        return {&first};
    std::vector<GeometricZAQObject*> locations = getLocations(object, parameter);
    std::set<std::string> cases;
    // The test also records the case of each location that it keeps, so the first of a case stays
    // and a second one goes. The name is checked before the insertion; otherwise a location with
    // another name would use up its case.
    std::erase_if(locations, [&](const GeometricZAQObject* each) { // others of a list, of which the first counts
        return each->getName() != first.getName() || !cases.insert(getPathOfCase(each->getPath())).second;
    });
    return locations;
}

// Its elements, which it shares with the domain, and their outer faces.
static std::shared_ptr<Geometry> makeRegionOfAll(Geometry& mesh) {
    auto region = std::make_shared<Geometry>();
    region->setName(mesh.getName());
    region->setDomain(mesh.getDomain());
    region->setMasterGeom(&mesh, false);
    region->setMasterGeom(nullptr, false);
    region->calculateFaces();
    // Vertex i of the region is vertex i of the mesh, so the list simply counts up: 0, 1, 2, 3 for
    // four vertices. It must be as long as the mesh has vertices.
    IntYOLVector nodes(mesh.getVertices().size());
    std::iota(nodes.begin(), nodes.end(), 0);
    auto interpolant = std::make_unique<VertexInterpolant>(mesh.getName());
    interpolant->swapInternalData(nodes);
    region->addInterpolant(std::move(interpolant));
    return region;
}

// Gives what the location has in storage, without regard to who asks. The overload with an object
// fits it to that object's domains.
std::vector<Place> getPlaces(GeometricZAQObject& location) {
    location.getGeometry(); // builds a hidden one
    std::vector<Place> places;
    for (const std::string& domain : location.getDomainList()) {
        Geometry* const geometry = location.getGeometryInStorage(domain);
        // Elements without faces mark the mesh of a domain itself. It gets a region with outer
        // faces, as those who use places may need a surface; anything else is passed on as it is
        // stored.
        const bool isMesh = geometry->getNumElements() > 0 && geometry->getNumFaces() == 0;
        const std::shared_ptr<Geometry> region = isMesh ? makeRegionOfAll(*geometry) : nullptr;
        // The plain pointer is the one to work with, and the shared one keeps a region made here
        // alive as long as the place. It is null for a geometry that storage owns.
        places.push_back({domain, region ? region.get() : geometry, region});
    }
    return places;
}

// With fewer than two cases, all parts come under one empty key, so callers need not tell a single
// case from none. The list of locations must not be empty, since the first one is asked about
// cases without parts.
std::map<std::string, std::vector<Geometry*>> getPartsByCase(const std::vector<GeometricZAQObject*>& location,
                                                             const GeometricZAQObject& object) {
    std::vector<Geometry*> parts;
    for (GeometricZAQObject* ofCase : location)
        std::ranges::copy(ofCase->getGeometry(), std::back_inserter(parts));
    std::map<std::string, std::vector<Geometry*>> cases;
    // Only creates the keys for now. The parts follow at the end, when it is settled which cases
    // remain.
    for (const Geometry* part : parts)
        if (const std::string path = getPathOfCase(PointsOfGeometry::findHomeDomain(*part)); !path.empty())
            cases[path];
    // A case in which the location is known to be empty gets an entry, too, so that it appears
    // with nothing in it instead of vanishing from a comparison.
    for (const ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("CASE"))
        if (!cases.contains(each->getPath()) && isKnownToBeEmpty(*location.front(), {each->getPath()}))
            cases[each->getPath()];
    if (cases.size() < 2)
        return {{"", parts}};
    std::set<std::string> known;
    for (const std::string& domain : object.getAvailableDomainNameList())
        known.insert(getPathOfCase(domain));
    const auto isKnown = [&](const auto& ofCase) { return known.contains(ofCase.first); };
    // Narrowed to the cases that the object knows, but only if it knows one of them; otherwise all
    // stay, as the result would be empty.
    if (std::ranges::any_of(cases, isKnown))
        std::erase_if(cases, std::not_fn(isKnown));
    // A part that belongs to no case counts in each of them. With A in case 1, B in case 2 and C
    // in none, case 1 gets A and C, and case 2 gets B and C.
    for (auto& [path, ofCase] : cases)
        std::ranges::copy_if(parts, std::back_inserter(ofCase), [&](const Geometry* part) {
            const std::string own = getPathOfCase(PointsOfGeometry::findHomeDomain(*part));
            return own.empty() || own == path;
        });
    return cases;
}

static void leaveOutCovered(Place& place, const std::vector<const Geometry*>& others) {
    // Null leaves the place as it was. Otherwise the plain pointer is set first, because `rest` is
    // empty once it has been moved.
    if (std::shared_ptr<Geometry> rest = SurfaceOps::leaveOutCovered(*place.geometry, others)) {
        place.geometry = rest.get();
        place.ownRegion = std::move(rest);
    }
}

// The domains that hold its points.
static Names findDomainsOfPoints(const Geometry& geometry) {
    const Interpolant* const ways = geometry.getInterpolant();
    if (!ways)
        return {};
    // Marked first and collected afterwards, so a domain comes once however many points it holds,
    // in the order of the interpolant. A negative number means that a point lies in no domain.
    std::vector<char> isUsed(ways->getDomains().size());
    for (size_t i = 0; i < geometry.getVertices().size(); ++i)
        if (const int domain = ways->getDomainNumber(i); domain >= 0)
            isUsed[size_t(domain)] = true;
    Names domains;
    for (size_t i = 0; i < isUsed.size(); ++i)
        if (isUsed[i])
            domains.push_back(ways->getDomains()[i]);
    return domains;
}

// Whether its points were looked up in several domains.
static bool liesAcrossDomains(const std::string& ownDomain, const Geometry& geometry) {
    const auto* ways = dynamic_cast<const HybridInterpolant*>(geometry.getInterpolant());
    // Domains are compared by their masters, so a supplementary copy of the own domain doesn't
    // count as another one.
    constexpr auto getMaster = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath;
    return ways &&
           (isAcrossDomains(ownDomain) || std::ranges::any_of(ways->getDomains(), [&](const std::string& domain) {
                return getMaster(domain) != getMaster(ownDomain);
            }));
}

// Those in which it may lie: what consists of other locations stays in theirs, too.
static Names findDomainsOf(const GeometricZAQObject& location, std::set<const GeometricZAQObject*> passed = {}) {
    Names domains = location.getAvailableDomainNameList();
    // Without available domains, those for which it has geometry have to do.
    if (domains.empty())
        domains = location.getDomainList();
    // `passed` ends the recursion where locations contain each other in a circle. It is handed on
    // by value, so it holds only the way down to this location, and a member that is reached by
    // two ways is followed on both.
    if (location.hasParam("Option") || !location.hasParam("Location List") || !passed.insert(&location).second)
        return domains;
    std::set<std::string> ofMembers;
    Names unusable;
    for (const GeometricZAQObject* member : findLocations(location, "Location List", unusable))
        std::ranges::copy(findDomainsOf(*member, passed), std::inserter(ofMembers, ofMembers.end()));
    // What remains is the overlap of its own domains with those of all members together: of own
    // domains 1, 2 and 3, with one member in 1 and another in 2 and 4, it keeps 1 and 2.
    std::erase_if(domains, [&](const std::string& domain) { return !ofMembers.contains(domain); });
    return domains;
}

// Cuts what lies across the domains of a location to those that an object knows, by which `domain` may name it then.
// Null when it stays whole; where nothing is left, the result is empty.
static GeometryAutoPtr cutToAvailable(const Geometry& whole, std::string& domain, const GeometricZAQObject& location,
                                      const AvailableDomains& available) {
    if (!liesAcrossDomains(domain, whole))
        return nullptr;
    Names domains = findDomainsOf(location);
    // A piece that belongs to a case is measured only against the domains of that case. Otherwise
    // unavailable domains of another case would have it cut for nothing.
    std::erase_if(domains, [&](const std::string& each) {
        return !domain.empty() && getPathOfCase(each) != getPathOfCase(domain);
    });
    const auto isAvailable = [&](const std::string& each) { return available.contains(each); };
    // Nothing to cut if the object knows all these domains, or if no point lies in a domain by
    // which to cut.
    if (std::ranges::all_of(domains, isAvailable) || findDomainsOfPoints(whole).empty()) // beside all of them
        return nullptr;
    std::erase_if(domains, std::not_fn(isAvailable));
    // The name must be one that the object knows, or later tests against its domains would drop
    // the part. So it is made anew from the first domain left, and stays unchanged if there is
    // none.
    if (!domain.empty() && !domains.empty())
        domain = nameAcrossDomains(domains.front());
    GeometryAutoPtr part =
        takePartInDomains(whole, SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false));
    // Null already tells the caller to keep the whole, so a part of which nothing is left has to
    // be an empty geometry.
    if (!part)
        part = std::make_unique<Geometry>();
    part->setDomain(getOnlyDomain(domain));
    return part;
}

static std::vector<Place> findPlacesInDomains(GeometricZAQObject& location, const AvailableDomains& available) {
    std::vector<Place> places = getPlaces(location);
    // The test also replaces the geometry of a place by its cut part. A place goes only if a cut
    // leaves it without vertices; one in a domain that the object doesn't know stays here.
    std::erase_if(places, [&](Place& place) {
        std::shared_ptr<Geometry> part = cutToAvailable(*place.geometry, place.domain, location, available);
        if (!part)
            return false;
        place.geometry = part.get();
        place.ownRegion = std::move(part);
        return place.geometry->getNumVertices() == 0;
    });
    const auto isKnown = [&](const std::string& domain) { return domain.empty() || available.contains(domain); };
    // The whole parts are needed only if some place is in a domain that the object doesn't know,
    // and so might lack what a neighbour holds for it.
    if (location.getWholeParts().empty() || std::ranges::all_of(places, isKnown, &Place::domain))
        return places;
    for (const auto& [domain, part] : location.getWholeParts()) {
        if (!isKnown(domain))
            continue;
        // The copy belongs to this place, so that variables added to it later don't end up in the
        // location's own part.
        const auto copy = std::make_shared<Geometry>(*part); // with variables of its own
        Place own{domain, copy.get(), copy};
        std::vector<const Geometry*> known;
        // Decides who keeps faces that both cover. Places unknown to the object give way to the
        // whole part, and the whole part gives way to the known places, which are collected first
        // and taken off in one go. So a face shows once, in a domain that the object knows where
        // there is one.
        for (Place& place : places)
            if (!mayShareJoint(*copy, *place.geometry))
                continue;
            else if (isKnown(place.domain))
                known.push_back(place.geometry);
            else
                leaveOutCovered(place, {copy.get()});
        leaveOutCovered(own, known);
        places.push_back(std::move(own));
    }
    // Some places may have been covered entirely by then.
    std::erase_if(places, [](const Place& place) { return place.geometry->getNumVertices() == 0; });
    return places;
}

// Places in domains that the object doesn't know can still be in the result, so callers have to
// filter by domain, as mergeLocations does.
std::vector<Place> getPlaces(GeometricZAQObject& location, const GeometricZAQObject& object) {
    const AvailableDomains available(object);
    std::vector<Place> places = findPlacesInDomains(location, available);
    // Null means that the geometry already suits these domains and stays as it is.
    for (Place& place : places)
        if (std::shared_ptr<Geometry> part =
                seeFromThese(*place.geometry, [&](const std::string& domain) { return available.contains(domain); })) {
            place.geometry = part.get();
            place.ownRegion = std::move(part);
        }
    return places;
}

// The order counts: first all parts, then finish(), then the variables. These come from the same
// list in the same order in which the parts were added.
static std::unique_ptr<SurfaceGroupGeometry> joinToGroup(const std::vector<const Geometry*>& parts) {
    auto group = std::make_unique<SurfaceGroupGeometry>();
    for (const Geometry* part : parts)
        group->addPart(*part);
    group->finish();
    group->carryOwnVariables(parts);
    return group;
}

// A plain union: repeated faces stay in and none are turned, both of which mergeLocations takes
// care of.
GeometryAutoPtr joinParts(const std::vector<const Geometry*>& parts) {
    return joinToGroup(parts);
}

// Null until setFaceTurner is called; merged surfaces then keep the directions of their parts.
static void (*turnFaces)(SurfaceGroupGeometry& merged) = nullptr;

// There is one turner for the whole program: a later call replaces the earlier one, and null
// switches turning off.
void setFaceTurner(void (*turner)(SurfaceGroupGeometry& merged)) {
    turnFaces = turner;
}

// Gives one surface for each domain that the object knows. Domains without any surface get no
// entry, so callers have to look a domain up rather than count on it.
std::map<std::string, GeometryAutoPtr> mergeLocations(const GeometricZAQObject& object,
                                                      const std::vector<GeometricZAQObject*>& locations) {
    // Has to outlive `parts`, whose plain pointers lead to geometry that these places may own.
    std::vector<Place> places;
    for (GeometricZAQObject* location : locations)
        std::ranges::move(getPlaces(*location, object), std::back_inserter(places));
    std::map<std::string, std::vector<const Geometry*>> parts;
    std::map<std::string, std::string> across; // of each case, one name for what lies across its domains
    const AvailableDomains available(object);
    for (Place& place : places) {
        // Surfaces beside the domains have no values there, so they don't take part in a merged
        // one.
        if ((!place.domain.empty() && !available.contains(place.domain)) || liesBesideDomains(*place.geometry))
            continue;
        // Pieces across the domains of one case can carry different names. The first name met is
        // used for the later ones as well, so that they end up in one surface and not in several.
        if (isAcrossDomains(place.domain))
            place.domain = across.try_emplace(getPathOfCase(place.domain), place.domain).first->second;
        // Selecting all faces gives a geometry of the surface alone; the nodes that only elements
        // use are dropped.
        if (place.geometry->getNumElements() > 0) { // without the nodes inside
            place.ownRegion = SurfaceOps::select(
                *place.geometry, [](size_t, std::span<const int>) { return true; }, [](size_t) { return true; });
            place.geometry = place.ownRegion.get();
        }
        parts[place.domain].push_back(place.geometry);
    }
    std::map<std::string, GeometryAutoPtr> merged;
    for (auto& [domain, surfaces] : parts) {
        // Owns the surfaces that are left after repeated faces are taken out. The list may point
        // to them, so they must live until the group has been joined.
        std::vector<GeometryAutoPtr> remainders;
        if (surfaces.size() > 1)
            remainders = leaveOutRepeatedFaces(surfaces);
        std::unique_ptr<SurfaceGroupGeometry> group = joinToGroup(surfaces);
        group->setName(object.getPath());
        group->setDomain(getOnlyDomain(domain));
        // A single surface has no neighbours to agree with, so it keeps its direction.
        if (turnFaces && surfaces.size() > 1)
            turnFaces(*group);
        merged[domain] = std::move(group);
    }
    return merged;
}

// Null when there is no such variable.
static std::optional<FloatYOLVectorConcrete> findVertexValues(Geometry& geometry, const std::string& name,
                                                              VarType type) {
    const Variable* variable = geometry.getVariable(name);
    if (!variable)
        return std::nullopt;
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable))
        return FloatYOLVectorConcrete(scalar->getFloatValues({type}));
    // A vector counts by its length, so callers get one number for each vertex in either case. The
    // cast is to a reference, so a variable that is neither scalar nor vector throws.
    return getLengths(dynamic_cast<const VectorVariable&>(*variable).getTripletValues({type}));
}

[[noreturn]] static void failWithout(const std::string& variable) {
    // Tells a variable that exists but has no values at this place from a name that is unknown;
    // only the latter gets suggestions for a similar name.
    if (DataStorageBase* store = DataStorageBase::instance(); store && store->hasVariableObject(variable))
        throw data::notFound(UserMsg("'%1' has no values there.").arg(variable));
    throw data::notFound(describeUnknownVariable(variable, UserMsg("Cannot find variable '%1'.").arg(variable)));
}

// For callers that cannot go on without the variable: it throws where VertexValues::at fills in
// undefined values.
FloatYOLVectorConcrete getVertexValues(Geometry& geometry, const std::string& name, VarType type) {
    std::optional<FloatYOLVectorConcrete> values = findVertexValues(geometry, name, type);
    if (!values)
        failWithout(name);
    return std::move(*values);
}

// Also a formula of such. One of places is known at the nodes.
static bool isInElements(const std::string& variable, const Geometry& part) {
    const Names sources = findVariableSources({variable}, PointsOfGeometry::findHomeDomain(part));
    // A formula counts as soon as one of its sources has values in elements. Entries found may be
    // null and are passed over.
    return std::ranges::any_of(sources, [&](const std::string& source) {
        std::vector<Variable*> found;
        Geometry::getGeometryInfo()->getDomainVariables(source, part.getParentDomains(), found);
        return std::ranges::any_of(found,
                                   [](const Variable* one) { return one && !one->getElementSetNames().empty(); });
    });
}

static void goOnToRim(Geometry& part, const std::string& name, VarType type, FloatYOLVectorConcrete& values) {
    // Only values that really come from faces or elements are carried on to the rim. Cyclic
    // variables are left out, and in all these cases the vertex values stay as they are.
    const Variable* const variable =
        hasValuesOfFacesOrElements(part) && isInElements(name, part) && !findCycle(part.getVariable(name))
            ? part.getVariable(name, false, VarLocation::Face)
            : nullptr;
    const Variable::Description onFaces{type, VarLocation::Face};
    // Without exactly one value for each face, they could not be matched with the faces by number.
    if (!variable || variable->getSize(type, VarLocation::Face) != size_t(part.getNumFaces()))
        return;
    const auto* const vector = dynamic_cast<const VectorVariable*>(variable);
    goOnToRim(part,
              vector ? getLengths(vector->getTripletValues(onFaces))
                     : FloatYOLVectorConcrete(static_cast<const ScalarVariable*>(variable)->getFloatValues(onFaces)),
              findQuantityKind(name, false), values);
}

// Gives one value for each vertex, all undefined if this part lacks the variable, so that one part
// without it doesn't stop the others. Which of the two happened is noted across calls, for
// requireSome to judge at the end.
FloatYOLVectorConcrete VertexValues::at(Geometry& part) {
    std::optional<FloatYOLVectorConcrete> values = findVertexValues(part, variable_, type_);
    if (values && rim_ == Rim::OfFaces)
        goOnToRim(part, variable_, type_, *values);
    (values ? isAnywhere_ : isLacking_) = true;
    return values ? std::move(*values) : FloatYOLVectorConcrete(part.getVertices().size(), UNDEFINED);
}

FloatYOLVectorConcrete VertexValues::at(Geometry& part, const std::vector<float>& levels) {
    FloatYOLVectorConcrete values = at(part);
    // A node that lies on a level but for rounding gets exactly that level, so a later cut there
    // finds a distance of 0 and doesn't split off a sliver. With level 100, a node at 99.99999
    // becomes 100 if that is within the rounding. Distances are taken as double, and undefined
    // values count as NaN.
    for (const float level : levels) {
        const auto distance = [&](size_t i) { return isDefined(values[i]) ? double{values[i]} - level : std::nan(""); };
        const std::vector<uint8_t> on =
            findNodesOnSurface(part, values.size(), distance, getRounding(part, values, level));
        for (size_t i = 0; i < on.size(); ++i)
            if (on[i])
                values[i] = level;
    }
    return values;
}

double VertexValues::getRounding(const Geometry& part, const FloatYOLVector& values, float level) const {
    // For a coordinate, the rounding follows from the size of the part, not from the values. The
    // qualified name is needed, as this method hides the free function.
    if (findAxis(variable_))
        return yol::getRounding(part.getExtents());
    const auto value = [&](size_t i) { return isDefined(values[i]) ? double{values[i]} : std::nan(""); };
    return findRounding(part, values.size(), value, level);
}

// To be called after at() has run for all parts. It throws only if the variable was missing in
// each of them; if no part was asked, it does nothing.
void VertexValues::requireSome() const {
    if (isLacking_ && !isAnywhere_)
        failWithout(variable_);
}

static std::string getCaseOf(const Geometry& geometry) {
    return getPathOfCase(PointsOfGeometry::findHomeDomain(geometry));
}

static std::map<std::string, SidesOfSurface (*)(const GeometricZAQObject&, Geometry&)> dividingSurfaces; // by type

// Lets other kinds of surfaces take part in getSides without being known here. A second function
// for the same type replaces the first.
void addDividingSurface(const std::string& type,
                        SidesOfSurface (*getSides)(const GeometricZAQObject& surface, Geometry& geometry)) {
    dividingSurfaces[type] = getSides;
}

SidesOfSurface getSides(const GeometricZAQObject& surface, Geometry& geometry) {
    // Needs a name to last until the end of the function; a temporary would be gone before the
    // parameters of the surface are read.
    const InCase inCase(surface, getCaseOf(geometry));
    // Planes come first, so a function added for their type would not be reached. Added types come
    // before the general case, which takes the "Value" of an edge-based surface.
    if (const auto* plane = dynamic_cast<const PlaneZAQObject*>(&surface))
        return PlaneCalcFunc::getSides(*plane, geometry);
    if (const auto added = dividingSurfaces.find(surface.getType()); added != dividingSurfaces.end())
        return added->second(surface, geometry);
    if (!surface.isA("edge-based") || !surface.hasParam("Value"))
        throw data::invalid(UserMsg("'%1' doesn't divide its domains; choose a plane, an isosurface or a surface of a "
                                    "machine.")
                                .arg(surface.getName()));
    return getSidesOfIsosurface(surface, geometry, surface.getFloatValue("Value"));
}

// Gives for each vertex how far its value is above the level: with level 300, values of 310, 295
// and 300 give 10, -5 and 0.
SidesOfSurface getSidesOfIsosurface(const GeometricZAQObject& surface, Geometry& geometry, float value) {
    VertexValues values(surface.getValue("Variable"),
                        Variable::getVarType(surface.getValue("Variable Boundary Values")));
    SidesOfSurface sides{values.at(geometry, {value})};
    // Has to come before the level is subtracted, as it compares the values themselves with the
    // level.
    sides.rounding = values.getRounding(geometry, sides.inFront, value);
    // Undefined values are skipped, since subtracting would turn the marker into an ordinary
    // number.
    for (size_t i = 0; i < sides.inFront.size(); ++i)
        if (float& distance = sides.inFront[i]; isDefined(distance))
            distance -= value;
    return sides;
}

// Gives the lines in which the surface meets the faces, or null if there are none.
GeometryAutoPtr cutFaces(const GeometricZAQObject& surface, Geometry& whole) {
    const InCase inCase(surface, getCaseOf(whole));
    // A variable that jumps gets the faces opened there first, so that no line is drawn through
    // the jump. Null means that there was nothing to open; otherwise `opened` must live as long as
    // `faces` refers to it.
    const GeometryAutoPtr opened =
        surface.hasParam("Variable") ? cutAtJump(whole, surface.getValue("Variable")) : nullptr;
    Geometry& faces = opened ? *opened : whole;
    GeometryAutoPtr lines = SurfaceOps::clip(faces, getSides(surface, faces).inFront, 0, SurfaceOps::Side::Equal);
    // The sides are asked for again, now at the vertices of the lines, because `beyond` has one
    // value for each vertex of the geometry it was made for. Where it is given, only what has at
    // most 0 is kept; an empty one sets no limit.
    if (lines->getNumVertices() > 0)
        if (const FloatYOLVectorConcrete beyond = getSides(surface, *lines).beyond; !beyond.empty())
            lines = std::make_unique<CutPart>(std::move(*SurfaceOps::clip(*lines, beyond, 0, SurfaceOps::Side::AtMost)),
                                              onlyTouches(*lines));
    // Vertices found by interpolation can be off the plane by rounding, so they are put on it once
    // all clipping is done.
    if (const auto* plane = dynamic_cast<const PlaneZAQObject*>(&surface))
        PlaneCalcFunc::moveOnto(*plane, lines->getVertices());
    return lines->getLines().empty() ? nullptr : std::move(lines); // where it only touches them
}

// Those that "All Domains" leaves out go by their group, which the user can choose instead.
static std::string nameInLists(const std::string& domain) {
    const auto has = [&](const ZAQObject& group) {
        const std::vector<std::string> members = StringUtilities::stringToVector(group.getValue("Member List"), ',');
        return std::ranges::find(members, domain) != members.end();
    };
    const ZAQObject* const common = findNamedObject("All Domains", {"DOMAIN GROUP"});
    // If "All Domains" is missing or contains the domain, or no group has it, the domain goes by
    // its own short name. Of several groups that have it, the first one found is named.
    if (common && !has(*common))
        for (const ZAQObject* group : ObjectDB::instance()->getAllObjectsByType("DOMAIN GROUP"))
            if (has(*group))
                return group->getName();
    return StringUtilities::pathBaseName(domain);
}

// Works out why nothing came out, in this order: the locations themselves are empty, they lie
// outside the object's domains, or they lie inside and the caller's reason applies. Does nothing
// if there is geometry.
void explainIfEmpty(GeometricZAQObject& object, const std::vector<GeometricZAQObject*>& locations,
                    const UserMsg& reason) {
    const Names missing = object.getMissingDomains();
    const bool lacksItsDomains = !missing.empty() && missing.size() == object.getDomainNameList().size();
    if (object.hasGeometry() || lacksItsDomains) // which is told by itself
        return;
    Names all, filled;
    std::set<std::string> places;
    bool isInDomains = false;
    const AvailableDomains available(object);
    for (const GeometricZAQObject* location : locations) {
        all.push_back(location->getName());
        const Names domains = location->getDomainList();
        if (!domains.empty())
            filled.push_back(location->getName());
        for (const std::string& domain : domains) {
            const Geometry& whole = *location->getGeometryInStorage(domain);
            // Something across domains is listed under each domain that holds points of it, as its
            // own name is none that a user could choose.
            for (const std::string& each :
                 liesAcrossDomains(domain, whole) ? findDomainsOfPoints(whole) : Names{domain})
                places.insert(nameInLists(
                    SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(each)));
            // One piece inside is enough for the verdict, but the loop goes on to collect the
            // names of the remaining places.
            if (isInDomains)
                continue;
            std::string place = domain;
            const GeometryAutoPtr part = cutToAvailable(whole, place, *location, available);
            // Null means that the piece stays whole, and then its domain decides. A cut piece
            // counts as inside if anything of it is left.
            isInDomains = part ? part->getNumVertices() > 0 : place.empty() || available.contains(place);
        }
    }
    if (filled.empty()) { // those that need no locations say so elsewhere
        if (object.isA("deletable") && !object.getAvailableDomainNameList().empty())
            object.setReasonIfEmpty(
                all.empty() ? UserMsg("")
                            : UserMsg("there is nothing of '%1'.").arg(StringUtilities::vectorToString(all, ", ")));
        return;
    }
    const UserMsg outside = UserMsg("its domains hold nothing of '%1'; choose '%2'.")
                                .arg(StringUtilities::vectorToString(filled, ", "))
                                .arg(StringUtilities::vectorToString({places.begin(), places.end()}, ", "));
    // The advice to choose other domains would mislead if part of a location is inside, so the
    // caller's reason is used then.
    object.setReasonIfEmpty(isInDomains ? reason : outside);
}

void keepInDomainsOf(const GeometricZAQObject& object, const GeometricZAQObject& location,
                     std::map<std::string, GeometryAutoPtr>& parts) {
    const AvailableDomains available(object);
    // The map is emptied first and filled again while the old content is walked through, because a
    // cut can change the name under which a part belongs.
    for (auto& [domain, part] : std::exchange(parts, {})) {
        std::string place = domain;
        GeometryAutoPtr rest = part ? cutToAvailable(*part, place, location, available) : nullptr;
        if (place.empty() || available.contains(place))
            parts[place] = rest ? std::move(rest) : std::move(part);
    }
}

// Replaces all geometry of the object. The old one is deleted first, so the parts must not depend
// on it; if all of them are null or empty, the object ends up without any.
void setDomainGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> parts) {
    object.deleteAllGeometry();
    for (auto& [domain, part] : parts) {
        if (!part || part->getNumVertices() == 0)
            continue;
        part->setName(object.getPath());
        part->setDomain(getOnlyDomain(domain));
        object.setGeometry(domain, std::move(part));
    }
    // Comes last, when all domains have their geometry, since joints lie between them.
    shareJoints(object);
}

namespace {

// Of a surface that ends where its domains do, and lies in none of them.
class PlacesBesideDomains : public HybridInterpolant {
  public:
    using HybridInterpolant::HybridInterpolant;
    // Has to be overridden: liesBesideDomains goes by the type alone, and a clone of the base
    // class would no longer be recognised.
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<PlacesBesideDomains>(*this); }
};

} // namespace

// False also for a geometry without an interpolant, as the cast of null gives null.
bool liesBesideDomains(const Geometry& geometry) {
    return dynamic_cast<const PlacesBesideDomains*>(geometry.getInterpolant());
}

// Null when nothing of it is left.
static GeometryAutoPtr lookUp(GeometryAutoPtr geometry, const std::vector<std::string>& domains, Beyond beyond,
                              const Geometry* drawing) {
    geometry->setHasFaceData(false); // its values come from the places of its vertices
    // If the geometry may not go beyond the domains with undefined values, the part inside is
    // taken. With nothing inside, CutOff gives null, while other choices go on below and get an
    // interpolant that marks the whole as beside the domains.
    if (beyond != Beyond::Undefined)
        if (GeometryAutoPtr part = keepInDomains(*geometry, domains); part || beyond == Beyond::CutOff) {
            if (part)
                addValuesOfElements(*part);
            return part;
        }
    std::unique_ptr<ExternalInterpolant> places;
    // Its own faces serve as the drawing if none is given. The pointer stays valid, as the
    // geometry is handed back only at the end.
    if (!drawing && geometry->getNumFaces() > 0)
        drawing = geometry.get();
    if (beyond == Beyond::Undefined) // a curved wall's flat faces cut points off
        places = DomainGeometryBase::makeExternalInterpolant(geometry->getVertices(), domains,
                                                             geometry->getLines().empty()
                                                                 ? ExternalInterpolant::Outside::AtMovedSides
                                                                 : ExternalInterpolant::Outside::AtCurvedSides,
                                                             drawing);
    if (places) {
        geometry->addInterpolant(std::move(places));
        addValuesOfElements(*geometry);
    } else if (!domains.empty()) {
        auto nowhere = beyond == Beyond::Undefined ? std::make_unique<HybridInterpolant>(domains.front())
                                                   : std::make_unique<PlacesBesideDomains>(domains.front());
        // Each vertex gets an entry without a domain, so that a lookup by vertex number works and
        // tells that it lies in none.
        for (int i = 0; i < geometry->getNumVertices(); ++i)
            nowhere->pushVertex({}, "");
        geometry->addInterpolant(std::move(nowhere));
    }
    return geometry->getNumVertices() > 0 ? std::move(geometry) : nullptr;
}

// One geometry for all cases: under the empty key it serves each case that has no entry of its
// own.
void setSampledGeometry(GeometricZAQObject& object, GeometryAutoPtr geometry, Beyond beyond, const Geometry* drawing) {
    std::map<std::string, GeometryAutoPtr> ofAllCases;
    ofAllCases[""] = std::move(geometry);
    setSampledGeometry(object, std::move(ofAllCases), beyond, drawing);
}

// An entry with null means that its case shows nothing, while a missing entry means that the case
// uses the first geometry there is. With A given, B null and C missing, A and C get copies of A's
// geometry and B gets none.
void setSampledGeometry(GeometricZAQObject& object, std::map<std::string, GeometryAutoPtr> ofCases, Beyond beyond,
                        const Geometry* drawing) {
    std::map<std::string, std::vector<std::string>> cases; // their domains
    for (const std::string& domain : object.getAvailableDomainNameList())
        cases[ZAQPath(domain).getParentPath()].push_back(domain);
    // Without domains there is still one round, so that the geometry is stored, though without
    // values from any domain.
    if (cases.empty())
        cases[""];
    object.deleteAllGeometry();
    const auto first = std::ranges::find_if(ofCases, [](const auto& ofCase) { return ofCase.second != nullptr; });
    // True if some case has to borrow the first geometry. Then none may be moved away, as a later
    // case could still need it.
    const bool isShared = std::ranges::any_of(cases, [&](const auto& each) { return !ofCases.contains(each.first); });
    for (const auto& [path, domains] : cases) {
        const auto own = ofCases.find(path);
        if (first == ofCases.end() || (own != ofCases.end() && !own->second))
            continue;
        GeometryAutoPtr& source = (own == ofCases.end() ? first : own)->second;
        // Moved if there is one case or each has its own, which spares a copy of a large surface;
        // copied otherwise.
        GeometryAutoPtr geometry =
            cases.size() == 1 || !isShared ? std::move(source) : std::make_unique<Geometry>(*source);
        geometry->setName(object.getPath());
        const auto withCopies = SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false);
        GeometryAutoPtr part = lookUp(std::move(geometry), withCopies, beyond, drawing);
        if (part) {
            seeFromFrameOfJoint(*part, domains);
            takeSidesOfEdges(*part);
        }
        // A single case is stored under the empty name; with several, each needs a name of its
        // own. The front exists then, as each case was entered along with a domain.
        object.setGeometry(cases.size() == 1 ? "" : nameAcrossDomains(domains.front()), std::move(part));
    }
    // A geometry without an interpolant doesn't count as outside, because nothing was looked up
    // for it. One vertex in a domain is enough to be inside.
    const auto isOutside = [](const Geometry* part) {
        const Interpolant* places = part->getInterpolant();
        for (int i = 0; places && i < part->getNumVertices(); ++i)
            if (places->getDomainNumber(static_cast<size_t>(i)) >= 0)
                return false;
        return places != nullptr;
    };
    // Also holds if nothing was stored at all, so an empty result is explained as well.
    if (std::ranges::all_of(object.getGeometryInStorage(), isOutside))
        explainMiss(object);
}

} // namespace yol
