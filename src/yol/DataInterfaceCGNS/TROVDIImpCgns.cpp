/*
 * Turns what was read of a CGNS file, its zones, patches, steps and solutions, into domains,
 * boundaries, composites, surfaces, meshes and values in base units. The constructor fills tables
 * from paths to these; later queries look paths up there and read numbers when asked. Indexes are
 * shared: zone z has its path in domainPaths_, its sets in elementSets_ and its patches' paths in
 * patchPaths_. getDomainGeometry() also records which patches are sheets and which vertices it
 * doubled for them, and vertex values, joints and rinds follow that record, so it comes first.
 * mutex_ guards these records.
 */
#include "yol/DataInterfaceCGNS/TROVDIImpCgns.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/DataInterfaceBase/BoundaryNames.h"
#include "yol/DataInterfaceBase/DIAxes.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/warnOfStandIn.h"
#include "yol/DataInterfaceCGNS/CgnsJoints.h"
#include "yol/DataInterfaceCGNS/CgnsModule.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/DataInterfaceCGNS/CgnsRind.h"
#include "yol/DataInterfaceCGNS/HangingVertices.h"
#include "yol/DataInterfaceCGNS/HolesInZone.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <fstream>
#include <new>

namespace yol {

using trovdi::DIFailure;
using trovdi::errorCode::notFound;

namespace {

// Bits that getVariableLocationFlags() joins: a variable kept both at vertices and in cells gives
// 1 | 8 = 9, an unknown one 0.
constexpr int vertexBit = 1, elementBit = 8;

FileUnits unitsOf(const CgnsContents& contents) {
    FileUnits units;
    units.set(contents.units);
    return units;
}

UnitDimensions angle() {
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::ANGLE, 1);
    return dimensions;
}

UnitDimensions angularVelocity() {
    UnitDimensions dimensions = angle();
    dimensions.setValue(UnitDimensions::TIME, -1);
    return dimensions;
}

UnitDimensions temperature() {
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::TEMPERATURE, 1);
    return dimensions;
}

// Force per area: mass times length over time squared, divided by length squared, leaves the
// exponents 1, -1 and -2.
UnitDimensions pressure() {
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::MASS, 1);
    dimensions.setValue(UnitDimensions::LENGTH, -1);
    dimensions.setValue(UnitDimensions::TIME, -2);
    return dimensions;
}

UnitDimensions velocity() {
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::LENGTH, 1);
    dimensions.setValue(UnitDimensions::TIME, -1);
    return dimensions;
}

UnitDimensions heatCapacity() { // per mass
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::LENGTH, 2);
    dimensions.setValue(UnitDimensions::TIME, -2);
    dimensions.setValue(UnitDimensions::TEMPERATURE, -1);
    return dimensions;
}

// Compares with the last entry only, so calls for one domain have to follow each other. The
// callers go zone by zone, which keeps to that. Face sets count from 1: patch 0 becomes face set
// 1.
void addFaceSet(trovdi::DIDomainLists& lists, const std::string& domain, size_t patch) {
    if (lists.empty() || lists.back().first != domain)
        lists.emplace_back(domain, std::vector<int>());
    lists.back().second.push_back(int(patch + 1));
}

// Connectivity is a row of records, each a number of corners and then the corners. The numbers are
// copied as they are, the corners move up by the vertices already there: after 4 vertices, the
// triangle 3 0 1 2 becomes 3 4 5 6. That offset has to be taken before the new coordinates are
// added.
void append(const trovdi::DISurfaceGeometry& part, const std::vector<float>& xyz, trovdi::DISurfaceGeometry& whole) {
    const int first = int(whole.coordinates.size() / 3);
    whole.coordinates.insert(whole.coordinates.end(), xyz.begin(), xyz.end());
    whole.faceCount += part.faceCount;
    for (auto number = part.connectivity.begin(); number != part.connectivity.end();) {
        whole.connectivity.push_back(*number);
        for (int left = *number++; left > 0; --left)
            whole.connectivity.push_back(first + *number++);
    }
}

// Each vertex gets the mean of the faces around it.
FieldValues averageAtVertices(const FieldValues& onFaces, size_t components, const trovdi::DISurfaceGeometry& surface,
                              size_t vertices) {
    FieldValues sums(vertices * components, 0.f);
    std::vector<int> counts(vertices);
    const int* corner = surface.connectivity.data();
    // Stops at the end of the faces or of the values, whichever is first. The corner pointer runs
    // on through the connectivity, past the leading number of each face.
    for (size_t face = 0; face < std::min(size_t(surface.faceCount), onFaces.size() / components); ++face)
        for (int left = *corner++; left > 0; --left, ++corner) {
            ++counts[size_t(*corner)];
            for (size_t c = 0; c < components; ++c)
                sums[size_t(*corner) * components + c] += onFaces[face * components + c];
        }
    // i / components is the vertex of a value: with 3 components, values 6 to 8 belong to vertex
    // 2. A vertex that no face touches has a count of 0 and becomes undefined instead of being
    // divided by it.
    for (size_t i = 0; i < sums.size(); ++i)
        sums[i] = counts[i / components] > 0 ? sums[i] / float(counts[i / components]) : trovdi::undefined;
    return sums;
}

// Runs the work; whatever fails in it has the one type that callers know.
template <class F>
auto withFailures(F work) {
    // Running out of memory is what gets translated here; a DIFailure from the work passes through
    // as it is.
    try {
        return work();
    } catch (const std::bad_alloc&) {
        throw DIFailure(trovdi::errorCode::outOfMemory, "Not enough memory.");
    }
}

} // namespace

// The file and contents come from what source_ opened, and units, variables and flows are built on
// those, so source_ has to be initialised before them. Of the options only the generator is moved
// away; the others can still be read in the body.
TROVDIImpCgns::TROVDIImpCgns(DIOpenOptions options)
    : caseName_(options.caseName),
      source_(CgnsSource::open(options.file, {nullptr, options.lastConfigurationOnly, options.configuration})),
      file_(*source_->file), contents_(source_->contents), names_(std::move(options.generator)),
      units_(unitsOf(contents_)), variables_(file_, contents_, units_, options.translateNames,
                                             Preferences::instance()->getBoolValue("Define CGNS Vectors")),
      flows_(std::in_place, file_, contents_, variables_),
      takesFromNearestFullStep_(options.takeVariablesFromNearestFullTimestep) {
    // The table is ordered by step number, while the final state is the last step in the order of
    // the contents. A step without a time counts as time 0.
    for (const CgnsStep& step : contents_.steps) {
        trovdi::DITransientInfo& info = timesteps_[step.number];
        info.timestep = step.number;
        info.time = step.time.value_or(0);
        info.isFull = step.isFull;
        info.configurationName = contents_.chosenCase;
        info.isFinalState = step.number == contents_.steps.back().number;
        info.fileName = file_.path();
    }
    currentTimestep_ = getTimestepOfFinalState();
    // One entry for each zone, in the order of the zones: elementSetsOf() finds it by the zone's
    // place in that vector.
    for (const CgnsZone& zone : contents_.zones)
        elementSets_.push_back(findElementSets(zone));
    const auto keep = [&](const std::string& name) { names_.keep(name); };
    for (const CgnsZone* zone : contents_.zonesAndSurfaces()) {
        keep(zone->name);
        std::ranges::for_each(zone->families, keep);
        for (const CgnsZone::Patch& patch : zone->patches) {
            keep(patch.name);
            std::ranges::for_each(patch.families, keep);
        }
    }
    // The order of these calls matters. The domain paths are used by all that follow;
    // describeInterfaces() needs the patch paths from describeBoundaries(), and
    // describeRotations() looks at the interfaces to find axes of zones at rest. Without regions
    // there are no composites and no primitives, but the rest is still described.
    describeDomains();
    const bool hasRegions = !Preferences::instance()->getBoolValue("Disable Region Load");
    if (hasRegions)
        describeFamilies(); // first: theirs are the names that users know
    describeBoundaries();
    if (hasRegions)
        describeSections();
    describeSurfaces();
    describeInterfaces();
    describeRotations();
    if (options.precalculateRanges)
        calculateRanges();
}

// A steady run may have a time as well: zero, or the number of its last iteration.
bool TROVDIImpCgns::isLoneInstant() const {
    if (contents_.steps.size() != 1 || !contents_.steps[0].time)
        return false;
    const double time = *contents_.steps[0].time, iteration = contents_.steps[0].iteration.value_or(0);
    // What the file says about time accuracy decides. Where it says nothing, a time of 0 or one
    // equal to the iteration is no instant: time 500 at iteration 500 is steady, time 0.02 at
    // iteration 500 is not.
    return contents_.isTimeAccurate.value_or(time != 0 && time != iteration);
}

// Some names carry an argument at their end, such as a boundary after "Pressure at " or a domain
// after "May Overlap ". Renamed variables and doubtful speeds are gathered in lines and returned
// by the test for "Omissions" further down. A name that nothing here answers gives an empty
// string.
std::string TROVDIImpCgns::getSetting(const std::string& name) const {
    constexpr size_t mostNames = 8;
    std::string lines;
    if (name == "Run Type")
        return isTransientCase() || isLoneInstant() ? "Transient" : "Steady State";
    if (name == "Renamed Variables")
        for (const auto& [inFile, here] : variables_.renamed())
            lines += "\n  " + inFile + ": " + here;
    if (name == "Layer Thickness" && contents_.isTwoDimensional()) {
        const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
        return StringUtilities::toString(findLayerThickness()) + (contents_.hasLengthUnits ? " " + units : "");
    }
    if (name == "Speeds in Doubt")
        for (const CgnsZone& zone : contents_.zones)
            if (zone.mayTurnInRadians)
                lines += (lines.empty() ? "" : ", ") + zone.name;
    // Nine significant digits are enough to get the same float back from the text. Where
    // readGiven() has no single value for the boundary, the search goes on and ends with an empty
    // answer.
    for (const std::string quantity : {"Temperature", "Pressure", "VelocityX", "VelocityY", "VelocityZ"})
        if (const std::string start = quantity + " at "; name.starts_with(start))
            if (const std::optional<float> given = readGiven(quantity, name.substr(start.size())))
                return StringUtilities::toString(*given, "%.9g");
    if (constexpr std::string_view start = "May Overlap "; name.starts_with(start))
        if (const CgnsZone* zone = zoneOf(name.substr(start.size())); zone && zone->isOverset)
            return "true";
    if (name != "Omissions")
        return lines;
    for (const auto& [what, names] : contents_.omissions) {
        lines += "\n  " + what + ": ";
        // After the loop, count is the number of names written, at most 8. Of 11 names the first
        // eight are listed, followed by "and 3 more".
        size_t count = 0;
        for (auto each = names.begin(); each != names.end() && count < mostNames; ++each)
            lines += (count++ > 0 ? ", " : "") + *each;
        if (names.size() > count)
            lines += " and " + std::to_string(names.size() - count) + " more";
    }
    return lines;
}

// --- Regions

void TROVDIImpCgns::describeDomains() {
    // The path is appended before the solver name is made, so the numbers start at 1: the first
    // domain is ZN1.
    const auto add = [&](const std::string& name) {
        const std::string& path = domainPaths_.emplace_back(names_.path(name, domainName));
        domains_[path].path = path;
        domains_[path].solverName = "ZN" + std::to_string(domainPaths_.size());
        domains_[path].resultsFile = file_.path();
        return path;
    };
    for (const CgnsZone& zone : contents_.zones) {
        const std::string path = add(zone.name);
        zones_[path] = &zone;
        // Joints name their donor by the node's name within the same base, so donorOf() needs this
        // key and couldn't work with the path.
        zoneNumbers_[{zone.base, zone.node->name}] = domainPaths_.size() - 1;
        domains_[path].timesteps = timestepsOf(zone);
    }
    if (!contents_.zones.empty())
        return;
    // These have their names first: nobody asks for a domain without a mesh.
    for (const CgnsZone& surface : contents_.surfaces) {
        names_.path(surface.name, resultsSurfaceName);
        for (const std::string& family : surface.families)
            names_.path(family, resultsSurfaceName);
    }
    // All surfaces of a file without zones share this one domain. It stands at index 0, where
    // isDomainOfSurfaces() looks for it. At least one surface has to be there.
    add(contents_.surfaces[0].base->name);
}

// The zone is an index, common to the zones and their domain paths. With several zones its name
// goes in front, as in "Rotor All Cells", since sections in different zones may have the same
// names; a lone zone needs no such prefix.
std::string TROVDIImpCgns::addPrimitive(size_t zone, const std::string& name) {
    const std::string& path =
        names_.path(contents_.zones.size() > 1 ? contents_.zones[zone].name + " " + name : name, primitive3DName);
    trovdi::DIPrimitiveInfo& primitive = primitives_[path];
    primitive.path = path;
    primitive.internalName = name;
    primitive.domain = domainPaths_[zone];
    primitive.domains = {primitive.domain};
    primitive.dimension = 3;
    return path;
}

void TROVDIImpCgns::describeFamilies() {
    // A family whose conditions all bear its name is there already, as a boundary.
    std::set<std::string> ofFaces;
    // A family gets in as soon as one patch in it has another name. A patch "inlet" in the family
    // "inlet" adds nothing; a patch "inlet-2" in the same family adds "inlet", which then becomes
    // a composite.
    for (const CgnsZone& zone : contents_.zones)
        for (const CgnsZone::Patch& patch : zone.patches)
            std::ranges::remove_copy(patch.families, std::inserter(ofFaces, ofFaces.end()), patch.name);
    // A family may hold faces and zones alike. That of the zones then has " Zones" added to its
    // name, so that one composite doesn't have to stand for both dimensions. Domains are inserted,
    // not assigned, because a family may come up in several zones.
    const auto add = [&](const std::string& family, int dimension, size_t zone) -> trovdi::DICompositeInfo& {
        const bool isTaken = dimension == 3 && ofFaces.contains(family);
        const std::string& path = names_.path(isTaken ? family + " Zones" : family, compositeName);
        trovdi::DICompositeInfo& composite = composites_[path];
        composite.path = path;
        composite.internalName = family;
        composite.dimensions = {dimension};
        composite.domains.insert(domainPaths_[zone]);
        composite.allDomains.insert(domainPaths_[zone]);
        return composite;
    };
    for (size_t z = 0; z < contents_.zones.size(); ++z) {
        const CgnsZone& zone = contents_.zones[z];
        for (size_t p = 0; p < zone.patches.size(); ++p)
            for (const std::string& family : zone.patches[p].families)
                if (ofFaces.contains(family)) {
                    trovdi::DICompositeInfo& composite = add(family, 2, z);
                    composite.type = trovdi::DIRegionType::domainBoundary;
                    addFaceSet(composite.faceLists, domainPaths_[z], p);
                }
        for (const std::string& family : zone.families) {
            trovdi::DICompositeInfo& composite = add(family, 3, z);
            composite.hasPrimitives = true;
            // A zone belongs to its family as a whole, so the primitive takes all its element
            // sets: three sets give the numbers 1, 2 and 3.
            trovdi::DIPrimitiveInfo& all = primitives_[composite.primitives.emplace_back(addPrimitive(z, "All Cells"))];
            all.createObject = false;
            for (size_t set = 0; set < elementSets_[z].size(); ++set)
                all.setNumbers.insert(int(set + 1));
        }
    }
}

// True for what the file gives as a condition on certain faces: neither a joint, which has a
// donor, nor the faces that are left over, which have another source.
static bool isNamed(const CgnsZone::Patch& patch) {
    return patch.source == CgnsZone::Patch::Source::points && patch.donorZone.empty();
}

// Joints and the faces that are left have no conditions.
static bool callsAllWalls(const std::vector<CgnsZone>& zones) {
    // Also true if there is no condition at all. A file that calls each of its conditions a wall
    // tells nothing about them, so describeBoundaries() then counts them among the untold ones.
    return std::ranges::all_of(zones, [](const CgnsZone& zone) {
        return std::ranges::all_of(zone.patches, [](const CgnsZone::Patch& patch) {
            return !patch.donorZone.empty() || patch.name.empty() || patch.isWall();
        });
    });
}

namespace {

// What boundaries are made of: patches of one owner are one boundary. In this order they choose their names, so that
// those that a file has for its conditions stay as they are.
struct Owner {
    // Compared first, and false comes before true: in a map conditions stand before joints and so
    // choose their names earlier. Next comes the zone, where the empty one of a condition through
    // several zones is the least.
    bool isJoint;
    std::string zone; // none for a condition that goes on through several
    std::string name;
    auto operator<=>(const Owner&) const = default;
};

// By zone and patch. A condition may go on through several zones, if it is the same in all; a joint is one side of two.
std::vector<std::vector<Owner>> findOwners(const std::vector<CgnsZone>& zones) {
    // The first patch of a name is the measure for the later ones. Another type or other families
    // make the name ambiguous, and its patches then belong to their zones. So "Wall" of the same
    // type in two zones is one owner, but two if the types differ. A listed joint makes its name
    // ambiguous even alone, as the first patch is compared with itself too.
    std::map<std::string, const CgnsZone::Patch*> firstOfName;
    std::set<std::string> ambiguous;
    for (const CgnsZone& zone : zones)
        for (const CgnsZone::Patch& patch : zone.patches)
            if (const CgnsZone::Patch* first = firstOfName.emplace(patch.name, &patch).first->second;
                first->type != patch.type || first->families != patch.families ||
                (!patch.donorZone.empty() && !patch.isSection))
                ambiguous.insert(patch.name);
    std::vector<std::vector<Owner>> owners;
    for (const CgnsZone& zone : zones) {
        owners.emplace_back();
        for (const CgnsZone::Patch& patch : zone.patches)
            owners.back().push_back(
                {!patch.donorZone.empty(), ambiguous.contains(patch.name) ? zone.name : "", patch.name});
    }
    return owners;
}

// Solvers often write a wall between two zones, or a mixing plane, as a condition and as a joint of the same name.
// These may have other faces, and tell other things.
std::map<Owner, std::string> nameOwners(const std::vector<std::vector<Owner>>& owners) {
    std::map<Owner, std::string> names;
    for (const std::vector<Owner>& ofZone : owners)
        for (const Owner& owner : ofZone)
            names.emplace(owner, owner.zone.empty() ? owner.name : owner.zone + " " + owner.name);
    std::set<std::string> taken;
    // Goes through the owners in their order, so the earlier one keeps its name. If zone A has a
    // condition and a joint "wall", both ask for "A wall": the condition gets it and the joint
    // becomes "A wall Joint". The ending is added again for as long as the result is taken.
    for (auto& [owner, name] : names)
        while (!taken.insert(name).second)
            name += owner.isJoint ? " Joint" : " 2";
    return names;
}

} // namespace

void TROVDIImpCgns::describeBoundaries() {
    areAllCalledWalls_ = callsAllWalls(contents_.zones);
    const std::vector<std::vector<Owner>> owners = findOwners(contents_.zones);
    const std::map<Owner, std::string> names = nameOwners(owners);
    for (size_t z = 0; z < contents_.zones.size(); ++z) {
        const CgnsZone& zone = contents_.zones[z];
        // There is one slot for each patch, also for those without a name, whose path stays empty.
        // getJoints() and readGiven() look paths up by the same two indexes, so no slot may be
        // left out.
        patchPaths_.emplace_back(zone.patches.size());
        for (size_t p = 0; p < zone.patches.size(); ++p) {
            const CgnsZone::Patch& patch = zone.patches[p];
            if (patch.name.empty()) // a face set of no boundary
                continue;
            const std::string& path = names_.path(names.at(owners[z][p]), boundaryName);
            patchPaths_.back()[p] = path;
            // A condition that goes on through several zones comes by here once for each of its
            // patches. Its type is the same in all of them, as findOwners() split it up otherwise,
            // so writing that again changes nothing. Domains and face sets add up.
            trovdi::DIBoundaryInfo& boundary = boundaries_[path];
            boundary.path = path;
            boundary.solverName = patch.name;
            boundary.type = patch.type;
            boundary.isFrictionless = patch.isFrictionless;
            boundary.isUnknown = patch.source == CgnsZone::Patch::Source::remainingFaces;
            // The kind of these boundaries is open: the condition has no type, or the type says
            // nothing because all conditions are called walls. Joints and remaining faces don't
            // count here, as isNamed() leaves them out.
            if (isNamed(patch) && (patch.type.empty() || areAllCalledWalls_))
                untold_.insert(path);
            if (const std::optional<size_t> donor = donorOf(zone, patch))
                boundary.domainsBeyond = {domainPaths_[*donor]};
            trovdi::DIBoundaryGeometryInfo& geometry = boundaryGeometries_[path];
            geometry.name = path;
            geometry.domains.insert(domainPaths_[z]);
            domains_[domainPaths_[z]].boundaries.insert(path);
            addFaceSet(geometry.faceSets, domainPaths_[z], p);
        }
    }
}

void TROVDIImpCgns::describeSections() {
    // A negative section marks a set that comes from none, and gets no primitive. Sets of one
    // section meet in one primitive: if sets 0 and 2 belong to it, its numbers are 1 and 3.
    for (size_t z = 0; z < contents_.zones.size(); ++z)
        for (size_t set = 0; set < elementSets_[z].size(); ++set)
            if (const int section = elementSets_[z][set].section; section >= 0)
                primitives_[addPrimitive(z, contents_.zones[z].sections[size_t(section)].name)].setNumbers.insert(
                    int(set + 1));
}

void TROVDIImpCgns::describeSurfaces() {
    const auto add = [&](const std::string& name, const CgnsZone& zone) {
        const std::string& path = names_.path(name, resultsSurfaceName);
        zonesOfSurfaces_[path].push_back(&zone);
        trovdi::DIResultsSurfaceInfo& surface = surfaces_[path];
        surface.path = path;
        surface.internalName = name;
        surface.domains = surface.allDomains = {domainPaths_.begin(), domainPaths_.end()};
        // Several surfaces may share a family, so timesteps are united and one moving part makes
        // the whole vary in time.
        surface.timesteps.merge(timestepsOf(zone));
        surface.isTimeVarying |= !zone.gridOfStep.empty();
        surface.updatesGlobalRange = true;
    };
    for (const CgnsZone& zone : contents_.surfaces) {
        add(zone.name, zone);
        // A family of the same name as its surface is left out, since the zone would be listed
        // twice under that path, and its faces and values would come twice, too.
        for (const std::string& family : zone.families)
            if (family != zone.name)
                add(family, zone);
    }
}

// An axis points the way that users give one, along a coordinate. What turns the other way has a negative speed.
static float findSignOfAxis(std::span<const float, 3> rotation) {
    // Takes the sign of the component that is greatest in size: (0.1, 0, -3) gives -1. The result
    // is 1 or -1 even without any rotation, so the callers can multiply by it freely.
    return std::copysign(1.f, *std::ranges::max_element(rotation, {}, [](float part) { return std::abs(part); }));
}

void TROVDIImpCgns::describeInterfaces() {
    for (const auto& [first, second] : contents_.joints) {
        const CgnsZone::Patch& patch = contents_.zones[first.zone].patches[first.patch];
        trovdi::DIDomainInterfaceInfo& interface = interfaces_.emplace_back();
        interface.side1 = {patchPaths_[first.zone][first.patch]};
        // Where a joint has no second side in the file, side2 stays empty.
        if (second)
            interface.side2 = {patchPaths_[second->zone][second->patch]};
        interface.isPeriodic = patch.periodicKind > 0;
        interface.periodicKind = patch.periodicKind;
        // Angle and axis change their signs together, so the turn stays the same: a rotation of
        // (0, 0, -30) becomes the angle -30 about an axis along +z. Here all is still in the units
        // of the file, and axisTo holds a direction; getPeriodicInfo() makes a point of it.
        const float sign = findSignOfAxis(patch.rotation);
        interface.angle = sign * std::hypot(patch.rotation[0], patch.rotation[1], patch.rotation[2]);
        for (int c = 0; c < 3; ++c) {
            interface.axisFrom[c] = patch.centre[c];
            interface.axisTo[c] = sign * patch.rotation[c];
        }
    }
}

static void setSecondPoint(const float (&from)[3], const float (&direction)[3], float (&to)[3]) {
    // The point is worked out before anything is written, so the direction and the result may be
    // the same array, as they are in getPeriodicInfo().
    const Triplet point = findSecondPoint({from[0], from[1], from[2]}, {direction[0], direction[1], direction[2]});
    for (size_t c = 0; c < 3; ++c)
        to[c] = point[c];
}

std::vector<trovdi::DIDomainInterfaceInfo> TROVDIImpCgns::getPeriodicInfo() const {
    // Converts a copy and leaves the stored interfaces in the units of the file. After a change of
    // units the next call is right without any update, and no value is converted twice.
    std::vector<trovdi::DIDomainInterfaceInfo> interfaces = interfaces_;
    for (trovdi::DIDomainInterfaceInfo& interface : interfaces) {
        interface.angle = units_.toBase(angle())(interface.angle);
        for (float& part : interface.axisFrom)
            part = lengths()(part);
        setSecondPoint(interface.axisFrom, interface.axisTo, interface.axisTo);
    }
    return interfaces;
}

std::optional<float> TROVDIImpCgns::readGiven(const std::string& quantity, const std::string& boundary) const {
    const auto known = boundaries_.find(boundary);
    const std::string type = known == boundaries_.end() ? "" : known->second.type;
    // That may change over time, and the file tells it once.
    const bool isKept =
        ((type == "INLET" && quantity == "Temperature") || (type == "OUTLET" && quantity == "Pressure")) &&
        !isTransientCase();
    // Walls pass with a temperature or a velocity, in transient cases as well, but not with a
    // pressure. Inlets and outlets pass with just the one quantity above, and in a case without
    // timesteps. An unknown boundary has an empty type and ends here.
    if (!isKept && (type != "WALL" || quantity == "Pressure"))
        return std::nullopt;
    const UnitDimensions dimensions = quantity == "Temperature" ? temperature()
                                      : quantity == "Pressure"  ? pressure()
                                                                : velocity();
    // Equal values of several zones or data sets fall together: 300 and 300 give 300, while 300
    // and 310 leave two entries and so no answer. They are compared in base units, because zones
    // may have units of their own. Arrays with more than one number are profiles and not taken.
    std::set<float> given;
    const auto take = [&](const CgnsZone& zone, const CgnsNode& condition) {
        for (const CgnsNode* set : condition.all("BCDataSet_t"))
            if (const CgnsNode* data = set->named("DirichletData"))
                if (const CgnsNode* array = data->named(quantity); array && array->count() == 1)
                    given.insert(units_.toBase(dimensions)(
                        zone.toUnitsOfCase(file_, *data, *array, dimensions)(file_.read<float>(array)[0])));
    };
    for (size_t z = 0; z < contents_.zones.size(); ++z)
        for (size_t p = 0; p < contents_.zones[z].patches.size(); ++p)
            if (const CgnsZone::Patch& patch = contents_.zones[z].patches[p];
                patch.node && patchPaths_[z][p] == boundary)
                take(contents_.zones[z], *patch.node);
    return given.size() == 1 ? std::optional(*given.begin()) : std::nullopt;
}

trovdi::DIFrameMotion TROVDIImpCgns::getFrameMotion(const std::string& domain) const {
    trovdi::DIFrameMotion motion;
    const CgnsZone* zone = zoneOf(domain);
    if (!zone || !zone->rotation)
        return motion;
    const auto& [node, centre, rate] = *zone->rotation;
    // The sign goes into the speed, and dividing by that speed gives a unit vector along the
    // coordinate: a rate of (0, 0, -100) has the speed -100 and the axis (0, 0, 1). The axis has
    // no units, so only the speed and the origin are converted.
    const float speed = findSignOfAxis(rate) * std::hypot(rate[0], rate[1], rate[2]);
    for (size_t c = 0; c < 3; ++c) {
        motion.origin[c] = lengths()(centre[c]);
        motion.axis[c] = rate[c] / speed;
    }
    motion.angularVelocity = units_.toBase(angularVelocity())(speed);
    return motion;
}

// Returns 0 where the ratio can't be told. The gas constant given has to be in base units, since
// it is added to and subtracted from heat capacities that are converted to them.
double TROVDIImpCgns::getHeatCapacityRatio(const std::string& domain, double gasConstant) const {
    const CgnsZone* zone = zoneOf(domain);
    const CgnsNode* gas = zone ? zone->findGasModel() : nullptr;
    if (!gas)
        return 0;
    const auto read = [&](const char* name, const UnitDimensions& dimensions) {
        const CgnsNode* array = gas->named(name);
        const std::vector<float> values = file_.read<float>(array);
        return values.empty()
                   ? 0
                   : units_.toBase(dimensions)(zone->toUnitsOfCase(file_, *gas, *array, dimensions)(values[0]));
    };
    // A ratio in the file goes before one from the heat capacities, and the gas's own constant
    // before that of the caller.
    if (const float ratio = read("SpecificHeatRatio", {}); ratio > 0)
        return ratio;
    const float own = read("IdealGasConstant", heatCapacity());
    const double constant = own > 0 ? own : gasConstant; // the difference of the two
    double atPressure = read("SpecificHeatPressure", heatCapacity()),
           atVolume = read("SpecificHeatVolume", heatCapacity());
    // One capacity follows from the other by the gas constant. With 718 at constant volume and a
    // constant of 287, that at constant pressure is 1005 and the ratio about 1.4. With neither
    // given, the two steps yield 287 and then 0, and the last line returns 0.
    if (atPressure == 0)
        atPressure = atVolume + constant;
    if (atVolume == 0)
        atVolume = atPressure - constant;
    return atVolume > 0 && atPressure > atVolume ? atPressure / atVolume : 0; // a single one tells nothing
}

void TROVDIImpCgns::describeRotations() {
    // The records hold converted speeds and places, so they are made anew after each change of
    // units.
    rotations_.clear();
    if (!contents_.hasRotor())
        return;
    for (const auto& [path, zone] : zones_) {
        trovdi::DITurboComponentInfo& record = rotations_[zone->name];
        record.locationName = path;
        // Zones at rest have a record as well, but no axis yet; describeAxesAtRest() may give them
        // one.
        if (!zone->rotation)
            continue;
        const trovdi::DIFrameMotion motion = getFrameMotion(path);
        record.isRotating = true;
        record.angularVelocity.value = motion.angularVelocity;
        record.angularVelocity.units = UnitsConverter::instance().getBaseUnitName(angularVelocity());
        record.axis.hasAxis = true;
        record.axis.angularVelocity = motion.angularVelocity;
        std::ranges::copy(motion.origin, record.axis.from);
        setSecondPoint(motion.origin, motion.axis, record.axis.to);
    }
    describeAxesAtRest();
}

// Where the file names several axes, zones at rest have that of their periodic sides, else that of what they touch.
void TROVDIImpCgns::describeAxesAtRest() {
    // Entries are added by emplace, which keeps what is there: the axis of a zone's own rotation
    // goes before that of its periodic sides, and of several periodic sides the first one counts.
    std::map<std::string, trovdi::DIRotationAxis> axes;
    for (const auto& [name, record] : rotations_)
        if (record.axis.hasAxis)
            axes.emplace(record.locationName, record.axis);
    for (const trovdi::DIDomainInterfaceInfo& interface : getPeriodicInfo())
        if (interface.periodicKind == 2 && interface.angle != 0)
            for (const auto* side : {&interface.side1, &interface.side2})
                for (const std::string& boundary : *side)
                    for (const std::string& domain : boundaryGeometries_.at(boundary).domains) {
                        trovdi::DIRotationAxis axis{.hasAxis = true};
                        std::ranges::copy(interface.axisFrom, axis.from);
                        std::ranges::copy(interface.axisTo, axis.to);
                        axes.emplace(domain, axis);
                    }
    // Reads the first entry, so there has to be one; describeRotations() comes here only for a
    // case with a rotor. If all axes lie on one line there is nothing to tell apart, and the zones
    // at rest keep their records without an axis.
    const trovdi::DIRotationAxis first = axes.begin()->second;
    if (std::ranges::all_of(axes, [&](const auto& entry) { return areOneLine(first, entry.second); }))
        return;
    // Neighbours are noted in both directions, because a joint may be listed from one side alone
    // and an axis has to find its way across from either.
    std::map<std::string, std::set<std::string>> joined;
    for (const auto& [path, boundary] : boundaries_)
        for (const std::string& one : boundaryGeometries_.at(path).domains)
            for (const std::string& other : boundary.domainsBeyond) {
                joined[one].insert(other);
                joined[other].insert(one);
            }
    spreadAxes(axes, joined);
    for (auto& [name, record] : rotations_)
        if (const auto found = axes.find(record.locationName); found != axes.end())
            record.axis = found->second;
}

// Reads each variable at all timesteps in all zones and surfaces, both at vertices and in cells.
// That may be most of the file, so the constructor does it only on request.
void TROVDIImpCgns::calculateRanges() {
    for (const auto& [name, entry] : variables_.entries()) {
        // Rotating zones may have a velocity in the other frame only. A range from the remaining
        // zones would then miss them, so such a variable gets none here.
        const auto lacksIt = [&](const CgnsZone& zone) {
            return zone.rotation && !zone.hasField(entry.firstOf(entry.fields));
        };
        if (!entry.inOtherFrame.empty() && std::ranges::any_of(contents_.zones, lacksIt))
            continue; // the engine works it out
        trovdi::DIVarRanges all;
        all.isValid = false;
        for (const auto& [step, info] : timesteps_)
            for (const CgnsZone* zone : contents_.zonesAndSurfaces())
                for (const bool atCells : {false, true})
                    all.merge(
                        trovdi::DIVarRanges::of(readValues(entry, atCells, *zone, step), int(entry.fields.size())));
        variables_.setRanges(name, all);
    }
}

// --- Timesteps and units

bool TROVDIImpCgns::setCurrentTimestep(int timestep) {
    // Here -1 means the final state, whereas in the queries it means the timestep set here. The
    // final state of a case without timesteps may itself be no listed number, hence the two
    // exceptions below. An unknown number returns false and leaves the current timestep as it was.
    if (timestep == -1)
        timestep = getTimestepOfFinalState();
    if (timestep != noTimestep && timestep != -1 && !timesteps_.count(timestep))
        return false;
    currentTimestep_ = timestep;
    return true;
}

std::set<int> TROVDIImpCgns::timestepsOf(const CgnsZone& zone) const {
    std::set<int> numbers;
    for (const size_t step : zone.steps)
        numbers.insert(contents_.steps[step].number);
    return numbers;
}

// Tells whether the mesh shown now differs from that of the given timestep in its zones or in its
// holes, not in the positions of its vertices.
bool TROVDIImpCgns::configurationChangedSince(int timestep) const {
    const auto hasOtherHoles = [&](const CgnsZone& zone) {
        const ElementSets before = elementSetsInMesh(zone, timestep), now = elementSetsInMesh(zone, -1);
        // The pointers are compared first: zones without marks of holes give the same one both
        // times, which saves going through the cells.
        return before != now && !std::ranges::equal(*before, *now, {}, &CgnsElementSet::cells, &CgnsElementSet::cells);
    };
    // Comes first because stepIndex() returns 0 even when there are no steps, and that index would
    // then lead nowhere.
    return !contents_.steps.empty() &&
           (contents_.steps[stepIndex(timestep)].zones != contents_.steps[stepIndex(-1)].zones ||
            std::ranges::any_of(contents_.zones, hasOtherHoles));
}

// Translates a step number to its place in the list, with -1 for the current one. A number that
// the case lacks ends at 0: among the steps 10, 20 and 30, 20 gives 1 and 25 gives 0. Callers that
// index the steps with it have to know that there are some.
size_t TROVDIImpCgns::stepIndex(int timestep) const {
    const int number = timestep == -1 ? currentTimestep_ : timestep;
    const auto step = std::find_if(contents_.steps.begin(), contents_.steps.end(),
                                   [&](const CgnsStep& s) { return s.number == number; });
    return step == contents_.steps.end() ? 0 : size_t(step - contents_.steps.begin());
}

void TROVDIImpCgns::setBaseUnitNames(const std::vector<std::string>& tenNames) {
    const auto before = units_.names();
    // The names of the file are set after those given, so that they have the last word.
    units_.set(tenNames);
    units_.set(contents_.units);
    // Flows are built anew only if a name has changed. The update at the end runs in either case,
    // as the base units of the system may have changed without that.
    if (units_.names() != before) {
        variables_.takeUnitsOfFile(units_);
        flows_.emplace(file_, contents_, variables_); // densities tell metal from fluids
    }
    systemBaseUnitsChanged();
}

std::map<int, std::string> TROVDIImpCgns::getFileUnits() const {
    std::map<int, std::string> units;
    for (size_t q = 0; q < contents_.units.size(); ++q)
        if (!contents_.units[q].empty())
            units[int(q)] = contents_.units[q];
    return units;
}

void TROVDIImpCgns::systemBaseUnitsChanged() {
    variables_.updateUnits();
    describeRotations();
}

// --- Mesh

const CgnsZone* TROVDIImpCgns::zoneOf(const std::string& path) const {
    const auto zone = zones_.find(path);
    return zone == zones_.end() ? nullptr : zone->second;
}

// The zone has to be an element of the vector of zones itself, as its index is worked out from its
// address. A surface or a copy, like the one in findWalls(), can't be passed here.
const std::vector<CgnsElementSet>& TROVDIImpCgns::elementSetsOf(const CgnsZone& zone) const {
    return elementSets_.at(size_t(&zone - contents_.zones.data()));
}

TROVDIImpCgns::ElementSets TROVDIImpCgns::elementSetsInMesh(const CgnsZone& zone, int timestep) const {
    const std::vector<CgnsElementSet>& all = elementSetsOf(zone);
    const CgnsZone::Solution* const solution = zone.findMarksOfHoles(stepIndex(timestep));
    // Without marks of holes, the pointer leads to the sets kept for the case and owns nothing. It
    // is the same at all such timesteps, so comparing pointers is enough to see that nothing
    // differs.
    if (!solution)
        return {ElementSets(), &all}; // they stay as long as the case
    // One result is kept for each zone, together with the solution it was made from; another
    // solution means that it doesn't fit. The lock is held for the look alone, not while cells are
    // read, so two threads may do the same work and the later result stays.
    const auto getKnown = [&]() -> ElementSets {
        const std::lock_guard guard(mutex_);
        const auto& [ofKnown, known] = aroundHoles_[&zone];
        return ofKnown == solution ? known : nullptr;
    };
    if (ElementSets known = getKnown())
        return known;
    auto left = std::make_shared<const std::vector<CgnsElementSet>>(leaveOutHoles(file_, zone, *solution, all));
    // Only the sets of the current timestep are kept. Otherwise a single question about another
    // timestep would push out those that are needed again and again.
    if (solution == zone.findMarksOfHoles(stepIndex(-1))) { // others are asked for once
        const std::lock_guard guard(mutex_);
        aroundHoles_[&zone] = {solution, left};
    }
    return left;
}

bool TROVDIImpCgns::isDomainOfSurfaces(const std::string& domain) const {
    return contents_.zones.empty() && domain == domainPaths_[0];
}

FileUnits::Conversion TROVDIImpCgns::lengths() const {
    return contents_.hasLengthUnits ? units_.lengths() : FileUnits::Conversion();
}

// Programs write sin(pi) where they mean 0. Left as it is, it puts nodes of an axis or a seam on its two sides.
static void clearRemainders(std::vector<float>& xyz) {
    constexpr size_t grain = 1 << 16;
    // Rounds up to whole blocks: 70000 numbers need 2 places. Each block writes its own greatest
    // number at begin / grain, so the threads need no lock; this relies on blocks that begin at
    // multiples of the grain.
    std::vector<float> greatest((xyz.size() + grain - 1) / grain);
    parallelFor(xyz.size(), grain, [&](size_t begin, size_t end) {
        float most = 0;
        for (size_t i = begin; i < end; ++i)
            most = std::max(most, std::abs(xyz[i]));
        greatest[begin / grain] = most;
    });
    // The limit goes with the size of the mesh. If the greatest coordinate is 10, it is 1e-12: a
    // remainder of 1.2e-15 from a sine of pi in double precision becomes 0, while real distances
    // stay. In a mesh of zeros the limit is 0 and changes nothing.
    const float least = greatest.empty() ? 0 : 1e-13f * *std::ranges::max_element(greatest);
    parallelFor(xyz.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            xyz[i] = std::abs(xyz[i]) < least ? 0 : xyz[i];
    });
}

// Plane flows are told per metre of width. Beside what is much smaller, a metre would hide the flow and swallow its
// smallest cells: that gets a sheet of a millimetre, or less.
float TROVDIImpCgns::findLayerThickness() const {
    constexpr double most = 10; // longest sides
    double metre = 1, offset = 0;
    if (contents_.hasLengthUnits)
        UnitsConverter::instance().getConversionFactors("m", UnitsConverter::instance().getBaseUnitsFromQuant("Length"),
                                                        metre, offset);
    // The small factor keeps rounding from deciding where ten times the size just equals the
    // thickness.
    const double size = contents_.layerSize * lengths().scale * (1 + FLT_EPSILON);
    double thickness = metre;
    // In metres, a size of 0.2 allows up to 2, so the metre stays; a size of 0.05 allows 0.5, and
    // one step leads to 0.001. Tinier flows take further steps of a thousand. The second condition
    // ends the loop when the size is 0.
    while (thickness > most * size && thickness > 1e-30)
        thickness /= 1000;
    return float(thickness);
}

std::vector<float> TROVDIImpCgns::readVertices(const CgnsZone& zone, int timestep) const {
    std::vector<float> xyz =
        zone.readVertices<float>(file_, stepIndex(timestep), units_.names()[UnitDimensions::ANGLE]);
    lengths().apply(xyz);
    if (zone.isLayer()) {
        const float thickness = findLayerThickness();
        // The coordinates hold both layers, the second in the latter half, and just the one along
        // the layer's axis is set here. With 4 vertices in the file there are 24 numbers: for axis
        // 2, the z of vertex 0 is at 2 and that of its twin at 14.
        for (size_t i = size_t(zone.layerAxis), second = xyz.size() / 2; i < second; i += 3)
            xyz[second + i] = xyz[i] + thickness;
    }
    clearRemainders(xyz);
    return xyz;
}

namespace {

// x y z of each vertex or cell. Where the mesh moves, that is halfway between the last two timesteps, and the vertices
// have velocities, too.
struct LastFlow {
    // Motion stays empty where the mesh rests, and isAlongFlow() then takes the faces as still.
    std::vector<float> places, motion;
    FieldValues velocity;
};

template <class Floats>
void moveHalfway(Floats& values, const Floats& to) {
    for (size_t i = 0; i < std::min(values.size(), to.size()); ++i)
        values[i] = (values[i] + to[i]) / 2;
}

} // namespace

// By the squares of the velocities beside the faces: at the vertices, or in the cells of these sets. A flap that moves
// takes the flow along.
static bool isAlongFlow(const std::vector<trovdi::DIElementSet>& elements, const trovdi::DIFaceSet& faces,
                        const LastFlow& flow, const std::vector<CgnsElementSet>* cells) {
    // Let a flow of 100 pass a face of area 1. With a part of 5 across the face, through is 25 and
    // the limit 0.005 * 10000 = 50, so it runs along; with a part of 10, through is 100 and the
    // faces are no sheet. A face that moves at 10 along its normal raises the limit by 0.1 * 100 =
    // 10.
    constexpr double remainder = 0.005, mostUnlikeMotion = 0.1;
    const auto vectorAt = [](const auto& values, size_t i) {
        return TripletD(values[3 * i], values[3 * i + 1], values[3 * i + 2]);
    };
    const std::vector<std::vector<int>> corners = listVertices(elements, faces);
    double through = 0, whole = 0, moved = 0;
    for (size_t i = 0; i < corners.size(); ++i) {
        const std::vector<int>& face = corners[i];
        // The area vector is the sum over a fan of triangles from the first corner, and so twice
        // the area of the face. That factor is in all three sums alike and cancels in the
        // comparison.
        TripletD area, speed, ofFace;
        const TripletD first = vectorAt(flow.places, size_t(face[0] - 1));
        for (size_t k = 2; k < face.size(); ++k)
            area += (vectorAt(flow.places, size_t(face[k - 1] - 1)) - first)
                        .cross(vectorAt(flow.places, size_t(face[k] - 1)) - first);
        // The data have three numbers for each face, of which the first two are its set and its
        // element, both from 1. The values lie by the cells of the file, so the set has to
        // translate the element.
        if (cells) {
            const CgnsElementSet& set = (*cells)[size_t(faces.data[3 * i] - 1)];
            speed = vectorAt(flow.velocity, set.cellOf(size_t(faces.data[3 * i + 1] - 1)));
        } else {
            for (const int corner : face)
                speed += vectorAt(flow.velocity, size_t(corner - 1)) * (1. / double(face.size()));
        }
        for (size_t k = 0; k < face.size() && !flow.motion.empty(); ++k)
            ofFace += vectorAt(flow.motion, size_t(face[k] - 1)) * (1. / double(face.size()));
        const double size = area.length();
        // Faces without an area have no normal and would divide by zero. If no face has one, the
        // three sums stay 0 and the test at the end is passed.
        if (size > 0) {
            through += std::pow((speed - ofFace).dot(area), 2) / size;
            whole += speed.dot(speed) * size;
            moved += std::pow(ofFace.dot(area), 2) / size;
        }
    }
    return through <= remainder * whole + mostUnlikeMotion * moved;
}

std::vector<size_t> TROVDIImpCgns::findSheets(const CgnsZone& zone, const trovdi::DIDomainGeometry& mesh) const {
    // Candidates are conditions without a type that lie between cells and whose names don't speak
    // against a wall. Whether the flow respects them is tested afterwards, since an inner face set
    // may as well be a plane for evaluation that the flow passes through.
    const auto mayBeSheet = [&](const CgnsZone::Patch& patch, const trovdi::DIFaceSet& faces) {
        return isNamed(patch) && !patch.isSection && patch.type.empty() && !trovdi::namesNoWall(patch.name) &&
               (faces.hasSheets || faces.kind == trovdi::DIFaceSet::hasInnerFaces);
    };
    std::vector<size_t> sheets;
    for (size_t p = 0; p < zone.patches.size(); ++p)
        if (mayBeSheet(zone.patches[p], mesh.faceSets[p]))
            sheets.push_back(p);
    // The test needs the whole velocity vector. Without it no patch is taken as a sheet.
    const CgnsVariables::Entry* entry = sheets.empty() ? nullptr : variables_.find("Velocity");
    if (!entry || entry->fields.size() != 3)
        return {};
    const int last = getTimestepOfFinalState();
    int before = last;
    LastFlow flow;
    try {
        flow.places = zone.gridOfStep.empty() ? mesh.coordinates : readVertices(zone, last); // another may be shown
        if (!zone.gridOfStep.empty() && timesteps_.size() > 1) {
            // The step before the last one. A vertex at 0 and then at 0.2, with 0.1 seconds
            // between, moves at 2, and that belongs to the middle of the interval. So places and
            // velocities are taken halfway as well, here at 0.1.
            before = std::next(timesteps_.rbegin())->first;
            const double seconds = timesteps_.at(last).time - timesteps_.at(before).time;
            const std::vector<float> earlier = readVertices(zone, before);
            for (size_t i = 0; i < earlier.size() && seconds > 0; ++i)
                flow.motion.push_back(float((flow.places[i] - earlier[i]) / seconds));
            moveHalfway(flow.places, earlier);
        }
        // Cells come first, vertices only if the cells have nothing. Values that are absent count
        // like a velocity of zero throughout, because the test is true for an empty list too:
        // neither says anything about sheets.
        for (const bool atCells : {true, false}) {
            flow.velocity = readValues(*entry, atCells, zone, last);
            if (std::ranges::all_of(flow.velocity, [](float part) { return part == 0; }))
                continue;
            if (before != last)
                moveHalfway(flow.velocity, readValues(*entry, atCells, zone, before));
            std::erase_if(sheets, [&](size_t p) {
                return !isAlongFlow(mesh.elementSets, mesh.faceSets[p], flow, atCells ? &elementSetsOf(zone) : nullptr);
            });
            return sheets;
        }
    } catch (const DIFailure&) {
        // Who asks for these values is told; the mesh can do without them.
    }
    return {};
}

std::vector<char> TROVDIImpCgns::findWalls(const std::string& domain, const CgnsZone& zone,
                                           trovdi::DIDomainGeometry& mesh) {
    // partSheets() makes the entry for a domain after the first search, also when there are no
    // sheets, so its presence means that the domain has been judged. The lasting answer keeps the
    // vertices of the mesh the same from one timestep to the next.
    const auto getKnown = [&]() -> std::optional<std::vector<size_t>> { // the same at all timesteps
        const std::lock_guard guard(mutex_);
        if (!sheetVertices_.contains(domain))
            return std::nullopt;
        std::vector<size_t> known;
        for (const auto& [path, patch] : sheets_)
            if (path == domain)
                known.push_back(patch);
        return known;
    };
    const std::optional<std::vector<size_t>> known = getKnown();
    const std::vector<size_t> sheets = known ? *known : findSheets(zone, mesh);
    std::vector<char> areWalls;
    for (const CgnsZone::Patch& patch : zone.patches)
        areWalls.push_back(patch.isWall());
    if (!sheets.empty()) {
        // Works on a copy, as the contents stay what the file says. With the type of a wall the
        // faces of the patches are found anew, and their total has to be summed again.
        CgnsZone withWalls = zone;
        for (const size_t patch : sheets) {
            withWalls.patches[patch].type = "WALL";
            areWalls[patch] = true;
        }
        mesh.faceSets = findPatchFaces(file_, withWalls, contents_.zones, mesh.elementSets);
        mesh.faceCount = 0;
        for (const trovdi::DIFaceSet& faces : mesh.faceSets)
            mesh.faceCount += faces.count;
    }
    const std::lock_guard guard(mutex_);
    // Noted for getJoints(), which lists these patches among the walls although the file gives
    // them no type.
    for (const size_t patch : sheets)
        sheets_.emplace(domain, patch);
    return areWalls;
}

void TROVDIImpCgns::partSheets(const std::string& domain, const std::vector<char>& areWalls,
                               trovdi::DIDomainGeometry& mesh) {
    // The work on the mesh is done without the lock, which covers the exchange of the pointer
    // alone. Readers that hold the former vertices keep them until they are done.
    auto vertices = std::make_shared<const SheetVertices>(mesh, areWalls);
    const std::lock_guard guard(mutex_);
    sheetVertices_[domain] = std::move(vertices);
}

std::shared_ptr<const SheetVertices> TROVDIImpCgns::sheetVerticesOf(const std::string& domain) const {
    // Domains without a record share one empty object, so callers can use the result without a
    // test; adding copies then adds nothing.
    static const auto none = std::make_shared<const SheetVertices>();
    const std::lock_guard guard(mutex_);
    const auto known = sheetVertices_.find(domain);
    return known == sheetVertices_.end() ? none : known->second;
}

trovdi::DIDomainGeometry TROVDIImpCgns::getDomainGeometry(const std::string& domain, int timestep) {
    return withFailures([&] {
        if (!domains_.contains(domain))
            throw DIFailure(notFound, "There is no domain " + domain + ".");
        trovdi::DIDomainGeometry mesh;
        if (const CgnsZone* zone = zoneOf(domain)) {
            // The order of these steps matters. findWalls() judges the face sets of the whole mesh
            // and may replace them, and its flags tell partSheets() where to part. cutHoles()
            // comes last: corners at sheets are noted by the numbers that elements have before any
            // are left out, and readRind() asks for them by those numbers.
            mesh = readCgnsMesh(file_, *zone, contents_.zones, elementSetsOf(*zone), readVertices(*zone, timestep));
            const std::vector<char> areWalls = findWalls(domain, *zone, mesh);
            closePolyhedra(mesh);
            partSheets(domain, areWalls, mesh);
            // The holes are those of the current timestep, whereas the positions belong to the one
            // asked for. readElementVariable() arranges its values by the same sets.
            cutHoles(elementSetsOf(*zone), *elementSetsInMesh(*zone, -1), mesh);
        } else {
            // A domain of surfaces has vertices only. They stand in the order of the surfaces,
            // which readVertexVariable() follows with its values.
            for (const CgnsZone& surface : contents_.surfaces)
                std::ranges::copy(readVertices(surface, timestep), std::back_inserter(mesh.coordinates));
            mesh.vertexCount = int(mesh.coordinates.size() / 3);
        }
        mesh.name = domain;
        return mesh;
    });
}

trovdi::DIMeshSize TROVDIImpCgns::getDomainMeshInfo(const std::string& domain) const {
    if (!domains_.contains(domain))
        throw DIFailure(notFound, "There is no domain " + domain + ".");
    trovdi::DIMeshSize size;
    const CgnsZone* zone = zoneOf(domain);
    if (!zone) {
        for (const CgnsZone& surface : contents_.surfaces)
            size.vertices += int(surface.vertices());
        return size;
    }
    size.vertices = int(zone->meshVertices());
    // Counts what the zone has in the file, with the cells in holes and without the vertices added
    // at sheets, so no mesh has to be read.
    for (const CgnsElementSet& set : elementSetsOf(*zone)) {
        size.elements += set.count;
        // The size is taken before the insertion, so the numbers run 1, 2, 3.
        size.elementSets.insert(int(size.elementSets.size() + 1));
    }
    return size;
}

bool TROVDIImpCgns::hasMovingVertices(const std::string& domain) {
    const CgnsZone* zone = zoneOf(domain);
    return zone && !zone->gridOfStep.empty();
}

std::optional<std::vector<float>> TROVDIImpCgns::readVertexCoordinates(const std::string& domain) {
    if (!hasMovingVertices(domain))
        return std::nullopt;
    return withFailures([&] {
        std::vector<float> xyz = readVertices(*zoneOf(domain), -1);
        // The positions of the added vertices follow those of the file, in the order that the mesh
        // has from getDomainGeometry(). Without them, the parted vertices would have no new
        // positions when the mesh moves. No result at all means that the positions stay as they
        // are.
        sheetVerticesOf(domain)->addCopies(xyz, 3);
        return xyz;
    });
}

// --- Surfaces

trovdi::DISurfaceGeometry TROVDIImpCgns::getSurfaceGeometry(const std::string& surface, int timestep) {
    return withFailures([&] {
        if (!surfaces_.contains(surface))
            throw DIFailure(notFound, "There is no surface " + surface + ".");
        trovdi::DISurfaceGeometry faces;
        // The zones come in the same order as in joinValues(), which is what makes the values fit
        // the vertices and faces.
        for (const CgnsZone* zone : zonesOfSurfaces_.at(surface))
            append(readCgnsSurface(file_, *zone), readVertices(*zone, timestep), faces);
        faces.name = surface;
        return faces;
    });
}

// Values at vertices are taken as they are; only where there are none are those on the faces
// averaged. An empty result means that the surface has neither.
FieldValues TROVDIImpCgns::readSurfaceValues(const CgnsVariables::Entry& entry, const CgnsZone& zone,
                                             int timestep) const {
    if (FieldValues values = readValues(entry, false, zone, timestep); !values.empty())
        return values;
    const FieldValues onFaces = readValues(entry, true, zone, timestep);
    if (onFaces.empty())
        return {};
    return averageAtVertices(onFaces, entry.fields.size(), readCgnsSurface(file_, zone), size_t(zone.vertices()));
}

FieldValues TROVDIImpCgns::joinValues(const CgnsVariables::Entry& entry, bool onFaces, const Zones& surfaces,
                                      int timestep) const {
    FieldValues all;
    bool hasAny = false;
    for (const CgnsZone* surface : surfaces) {
        FieldValues values =
            onFaces ? readValues(entry, true, *surface, timestep) : readSurfaceValues(entry, *surface, timestep);
        hasAny |= !values.empty();
        // A surface without the values still takes its place, filled with undefined, or the values
        // after it would shift to wrong vertices. If of two surfaces with 4 and 6 vertices only
        // the second has values, 4 undefined ones stand before its 6.
        values.resize(size_t(onFaces ? surface->cells() : surface->vertices()) * entry.fields.size(),
                      trovdi::undefined);
        all.insert(all.end(), values.begin(), values.end());
    }
    // With nothing from any surface, the list of undefined values is emptied, so that callers can
    // tell by empty() that there are none.
    if (!hasAny)
        all.clear();
    return all;
}

trovdi::DIFieldData TROVDIImpCgns::getSurfaceVariable(const std::string& variable, const std::string& surface,
                                                      int timestep) {
    return withFailures([&] {
        trovdi::DIFieldData read;
        if (const CgnsVariables::Entry* entry = variables_.find(variable); entry && surfaces_.contains(surface)) {
            read.values = joinValues(*entry, false, zonesOfSurfaces_.at(surface), timestep);
            read.components = int(entry->fields.size());
        }
        read.undefined = read.values.empty();
        return read;
    });
}

// --- Variables

const std::map<std::string, trovdi::DIVariableInfo>& TROVDIImpCgns::getVariableInfoMap() const {
    return variables_.infos();
}

bool TROVDIImpCgns::hasVariable(const std::string& name, const std::string& domain) const {
    const CgnsVariables::Entry* entry = variables_.find(name);
    // Without a domain, or with that of the surfaces, it is enough that the file knows the
    // variable. A zone has to hold a field for it.
    if (!entry || domain.empty() || isDomainOfSurfaces(domain))
        return entry;
    const CgnsZone* zone = zoneOf(domain);
    return zone && zone->hasField(entry->firstOf(entry->fieldsIn(*zone)));
}

int TROVDIImpCgns::getVariableLocationFlags(const std::string& name) const {
    const CgnsVariables::Entry* entry = variables_.find(name);
    return !entry ? 0 : (entry->isAtVertices ? vertexBit : 0) | (entry->isAtCells ? elementBit : 0);
}

std::optional<int> TROVDIImpCgns::findStandIn(const CgnsVariables::Entry& entry, const CgnsZone& zone,
                                              int timestep) const {
    const std::vector<CgnsStep>& steps = contents_.steps;
    const size_t own = stepIndex(timestep);
    const auto isThere = [&](const CgnsZone::Solution& solution) { return solution.steps.contains(own); };
    // Looks for another timestep only if that is wanted, the own one is not full, and the zone has
    // some solution at it.
    if (!takesFromNearestFullStep_ || steps.empty() || steps[own].isFull ||
        std::ranges::none_of(zone.solutions, isThere)) // a zone without any is no partial one
        return std::nullopt;
    // A quotient needs the fields of its divisor as well; if one of them is missing, both have to
    // come from the other timestep. Empty names stand for components that the file lacks and don't
    // count as missing.
    std::vector<std::string> fields = entry.fieldsIn(zone);
    if (!entry.divisor.empty())
        std::ranges::copy(variables_.find(entry.divisor)->fieldsIn(zone), std::back_inserter(fields));
    const auto has = [&](size_t step) {
        return std::ranges::all_of(fields, [&](const std::string& field) {
            return field.empty() || zone.findSolution(field, true, step) || zone.findSolution(field, false, step);
        });
    };
    if (has(own))
        return std::nullopt;
    // The distance in time, or in step numbers where a step has no time.
    const auto findWay = [&](const CgnsStep& step) {
        return std::abs(step.time.value_or(step.number) - steps[own].time.value_or(steps[own].number));
    };
    std::optional<size_t> nearest;
    // Only full steps with the same zones come into question. Of two at the same distance the
    // earlier in the list stays, as the comparison is strict: between full steps at 0 and 10, the
    // one at 5 takes 0. If the nearest lacks a field, no farther one is tried.
    for (size_t step = 0; step < steps.size(); ++step)
        if (steps[step].isFull && steps[step].zones == steps[own].zones &&
            (!nearest || findWay(steps[step]) < findWay(steps[*nearest])))
            nearest = step;
    return nearest && has(*nearest) ? std::optional(steps[*nearest].number) : std::nullopt;
}

// Once for each variable: an animation shows many such timesteps.
void TROVDIImpCgns::tellOfStandIn(const std::string& name, const CgnsZone& zone, int timestep) const {
    // The callers have looked the name up before, so it is known here.
    const std::optional<int> other = findStandIn(*variables_.find(name), zone, timestep);
    const std::lock_guard guard(mutex_);
    if (other && withStandIn_.insert(name).second)
        warnOfStandIn(*this, name, timestep, *other);
}

FieldValues TROVDIImpCgns::readValues(const CgnsVariables::Entry& entry, bool atCells, const CgnsZone& zone,
                                      int timestep) const {
    // This goes one level deep: the other timestep is a full one, for which findStandIn() returns
    // nothing.
    if (const std::optional<int> other = findStandIn(entry, zone, timestep))
        return readValues(entry, atCells, zone, *other);
    if (!entry.divisor.empty())
        return readQuotient(entry, atCells, zone, timestep);
    const std::vector<std::string>& fields = entry.fieldsIn(zone);
    const size_t count = size_t(atCells ? zone.cells() : zone.vertices()), components = fields.size();
    FieldValues values;
    for (size_t c = 0; c < components; ++c) {
        FieldValues component;
        // Units are converted twice: here from those of the field or its zone to those of the
        // case, and after the loop from these to base units. One component that is missing makes
        // the whole variable missing, but an empty name, as for the third direction in two
        // dimensions, gives zeros.
        if (const auto* solution = zone.findSolution(fields[c], atCells, stepIndex(timestep))) {
            const CgnsNode& field = *solution->field(fields[c]);
            component = zone.readField(file_, *solution, field);
            entry.convertBy(zone.toUnitsOfCase(file_, *solution, field, entry.dimensions)).apply(component);
        } else if (fields[c].empty())
            component.assign(count, 0.f);
        else
            return {};
        // A scalar is moved over in one piece. Components of a vector are interleaved instead: of
        // three, the second one of place 2 goes to 2 * 3 + 1 = 7.
        if (components == 1) {
            values = std::move(component);
            break;
        }
        values.resize(count * components);
        parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                values[i * components + c] = component[i];
        });
    }
    // A body that rests in the end may have turned before, and turns as seen from a rotor.
    const auto movesAsBody = [&] {
        return flows_->in(zone) == Flow::Turns ||
               (flows_->in(zone) == Flow::None && variables_.findFlow(file_, zone, stepIndex(timestep)) != Flow::Some);
    };
    const std::string& first = CgnsVariables::Entry::firstOf(fields);
    if (flows_->isLeftOver(fields, values, atCells, zone) || (variables_.tellsVelocity(first) && movesAsBody()))
        return {}; // they would count in means and ranges, and lines of the flow would go on there
    entry.convertBy(units_.toBase(entry.dimensions)).apply(values);
    // The file has one layer of vertices and the mesh two, so the second gets the same values.
    // Cells are not doubled, as there is a single layer of them between the two. The list grows
    // first, since the copy goes into its new half.
    if (zone.isLayer() && !atCells) {
        values.resize(2 * count * components);
        std::copy_n(values.data(), count * components, values.data() + count * components);
    }
    return values;
}

FieldValues TROVDIImpCgns::readQuotient(const CgnsVariables::Entry& entry, bool atCells, const CgnsZone& zone,
                                        int timestep) const {
    const CgnsVariables::Entry& divisor = *variables_.find(entry.divisor);
    // The product is an entry like the quotient, but without the divisor, or readValues() would
    // lead back here. Its dimensions are the sum of the two: a velocity, length 1 and time -1, by
    // a density, mass 1 and length -3, comes from a field with mass 1, length -2 and time -1.
    CgnsVariables::Entry product = entry;
    product.divisor.clear();
    for (int q = 0; q < UnitDimensions::count; ++q)
        product.dimensions.setValue(q, entry.dimensions.getValue(q) + divisor.dimensions.getValue(q));
    FieldValues values = readValues(product, atCells, zone, timestep);
    const FieldValues parts = readValues(divisor, atCells, zone, timestep);
    const size_t components = entry.fields.size();
    // There is one divisor for all components of a place. The sizes also differ if one of the two
    // is missing, and then there is no quotient.
    if (values.size() != parts.size() * components)
        return {};
    // A divisor of zero gives undefined rather than infinity, and an undefined part on either side
    // makes the result undefined instead of an ordinary number.
    parallelFor(parts.size(), 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (size_t c = i * components; c < (i + 1) * components; ++c)
                values[c] = parts[i] == 0 || parts[i] == trovdi::undefined || values[c] == trovdi::undefined
                                ? trovdi::undefined
                                : values[c] / parts[i];
    });
    return values;
}

trovdi::DIFieldData TROVDIImpCgns::readVertexVariable(const std::string& name, const std::string& domain,
                                                      int timestep) {
    return withFailures([&] {
        const CgnsVariables::Entry* entry = variables_.find(name);
        const CgnsZone* zone = zoneOf(domain);
        if (!entry || !domains_.contains(domain) || !entry->isAtVertices)
            throw DIFailure(notFound, "There are no vertex values of " + name + " in the file.");
        if (zone)
            tellOfStandIn(name, *zone, timestep);
        trovdi::DIFieldData read;
        read.components = int(entry->fields.size());
        // Without a zone the domain is that of the surfaces, whose values are joined in the order
        // of its vertices.
        read.values = zone ? readValues(*entry, false, *zone, timestep)
                           : joinValues(*entry, false, contents_.zonesAndSurfaces(), timestep);
        read.undefined = read.values.empty();
        // A variable that this zone lacks gives a single undefined value and the flag, not a
        // failure. Otherwise the vertices parted at sheets need values, too, or there would be
        // fewer of them than vertices in the mesh.
        if (read.undefined)
            read.values = {trovdi::undefined};
        else
            sheetVerticesOf(domain)->addCopies(read.values, size_t(read.components));
        return read;
    });
}

trovdi::DISetValues TROVDIImpCgns::readElementVariable(const std::string& name, const std::string& domain,
                                                       int timestep) {
    return withFailures([&] {
        const CgnsVariables::Entry* entry = variables_.find(name);
        trovdi::DISetValues read;
        if (entry)
            read.components = int(entry->fields.size());
        // The domain may also be the path of a surface. Its faces then take the place of elements,
        // in one set under that path.
        if (entry && surfaces_.contains(domain)) {
            read.sets[domain] = joinValues(*entry, true, zonesOfSurfaces_.at(domain), timestep);
            return read;
        }
        const CgnsZone* zone = zoneOf(domain);
        if (!entry || !zone || !entry->isAtCells)
            throw DIFailure(notFound, "There are no element values of " + name + " in the file.");
        tellOfStandIn(name, *zone, timestep);
        const FieldValues cells = readValues(*entry, true, *zone, timestep);
        const size_t size = entry->fields.size();
        // Another timestep may have had its holes elsewhere.
        const ElementSets shown = elementSetsInMesh(*zone, -1), own = elementSetsInMesh(*zone, timestep);
        for (size_t s = 0; s < shown->size() && !cells.empty(); ++s) {
            const CgnsElementSet& set = (*shown)[s];
            // One more than the greatest cell that the set needs: cells 100 to 149 give 150, a
            // list of 3, 7 and 9 gives 10. Checked before the threads start, which then read
            // without tests of their own.
            const size_t end =
                set.cells.empty() ? size_t(set.firstCell + set.count) : size_t(set.cells.back()) + 1; // they ascend
            if (end * size > cells.size())
                throw DIFailure(trovdi::errorCode::corrupt, "There are fewer values of " + name + " than cells.");
            FieldValues elements(size_t(set.count) * size);
            // The result follows the elements shown now. If the asked timestep has the same sets,
            // the equal pointers save the search; otherwise a cell that lay in a hole then has no
            // value there and becomes undefined.
            parallelFor(size_t(set.count), 1 << 16, [&](size_t from, size_t to) {
                for (size_t e = from; e < to; ++e)
                    if (const size_t cell = set.cellOf(e); own == shown || (*own)[s].find(cell) >= 0)
                        std::copy_n(&cells[cell * size], size, &elements[e * size]);
                    else
                        std::fill_n(&elements[e * size], size, trovdi::undefined);
            });
            read.sets[trovdi::getDIElementSetName(int(s + 1))] = std::move(elements);
        }
        return read;
    });
}

bool TROVDIImpCgns::variableScatteringNeeded(const std::string& domain) const {
    const CgnsZone* zone = zoneOf(domain);
    return zone && std::ranges::any_of(zone->solutions, &CgnsZone::Solution::isAtCells);
}

// Nothing comes back for a patch that is no joint, or whose donor isn't among the zones read.
// Names of zones count within their base alone.
std::optional<size_t> TROVDIImpCgns::donorOf(const CgnsZone& zone, const CgnsZone::Patch& joint) const {
    const auto donor = zoneNumbers_.find({zone.base, joint.donorZone});
    return donor == zoneNumbers_.end() ? std::optional<size_t>() : donor->second;
}

// Whether the mesh may go on behind faces of which the file doesn't tell that. A wall has a condition, if any part of
// the surface has one. Where none has, other zones still touch where no section is, and so does a block itself, as in a
// mesh around a wing. Two sides of another zone in one place may then be those of a thin wall, and so may those that
// are left where the file lists joints of the zone.
static bool mayBeJoint(const CgnsZone& zone, const CgnsZone::Patch& patch, bool isAlone) {
    using Patch = CgnsZone::Patch;
    if (patch.isSection)
        return std::ranges::any_of(zone.patches, [](const Patch& each) { return isNamed(each) && !each.isSection; });
    const auto isListedJoint = [](const Patch& each) { return !each.donorZone.empty() && each.periodicKind == 0; };
    // So among several zones the remaining faces may be a joint in any case. A lone zone needs a
    // named condition elsewhere, or has to be structured without a listed joint; a lone
    // unstructured one with no conditions gets false. Periodic joints don't count as listed.
    return patch.source == Patch::Source::remainingFaces &&
           (!isAlone || std::ranges::any_of(zone.patches, isNamed) ||
            (zone.isStructured && std::ranges::none_of(zone.patches, isListedJoint)));
}

// Where a joint is listed for one zone alone, the other one has its faces among those without a name.
static std::optional<int> findUnlistedSide(const CgnsZone& zone, const CgnsZone& donor) {
    // The remaining faces stand last among the patches, so their number, which counts from 1,
    // equals that of the patches: the last of 5 is face set 5. If the donor lists a joint back to
    // this zone, its side is known already and nothing is returned.
    const auto leadsBack = [&](const CgnsZone::Patch& patch) { return patch.donorZone == zone.node->name; };
    const std::vector<CgnsZone::Patch>& patches = donor.patches;
    return patches.empty() || std::ranges::any_of(patches, leadsBack) ||
                   patches.back().source != CgnsZone::Patch::Source::remainingFaces
               ? std::nullopt
               : std::optional(int(patches.size()));
}

trovdi::DIJoints TROVDIImpCgns::getJoints() const {
    const std::vector<CgnsZone>& zones = contents_.zones;
    // Each zone writes to its own entry, so the threads need no lock, and the entries are joined
    // in the order of the zones at the end. The result doesn't depend on which thread is first.
    std::vector<trovdi::DIJoints> ofZones(zones.size());
    // A copy made under the lock, as the threads read it while another mesh may add to the
    // original.
    const auto sheets = [&] {
        const std::lock_guard guard(mutex_);
        return sheets_;
    }();
    parallelFor(zones.size(), 1, [&](size_t z, size_t) {
        const CgnsZone& zone = zones[z];
        for (size_t p = 0; p < zone.patches.size(); ++p) {
            const CgnsZone::Patch& patch = zone.patches[p];
            // This type may differ from that of the patch: a condition without a type in the file
            // may have become an interface since.
            const std::string type = patchPaths_[z][p].empty() ? "" : boundaries_.at(patchPaths_[z][p]).type;
            const bool isFoundJoint = isNamed(patch) && patch.type.empty() && type == "INTERFACE";
            if (type == "WALL" || patch.isMixingPlane || sheets.contains({domainPaths_[z], p}))
                ofZones[z].walls.emplace_back(domainPaths_[z], int(p + 1));
            const std::optional<size_t> donor = donorOf(zone, patch);
            std::vector<std::pair<int, int>> vertices;
            if (donor)
                vertices = findSharedVertices(zone, patch, zones[*donor]);
            // The pairs are found in the one layer of the file and repeated for the second, moved
            // up by the vertices of each side: with 100 and 80 vertices, the pair (5, 7) adds
            // (105, 87). The number of pairs is taken beforehand, since the list grows in the
            // loop.
            for (size_t i = 0, own = vertices.size(); i < own && zone.isLayer(); ++i)
                vertices.emplace_back(vertices[i].first + int(zone.vertices()),
                                      vertices[i].second + int(zones[*donor].vertices()));
            // Comes after the second layer, because the vertices at sheets are noted by their
            // numbers in the mesh, which has both.
            if (!vertices.empty())
                SheetVertices::part(vertices, *sheetVerticesOf(domainPaths_[z]),
                                    *sheetVerticesOf(domainPaths_[*donor]));
            const bool isPeriodic = patch.periodicKind != 0, arePaired = !vertices.empty();
            if (arePaired)
                ofZones[z].pairs.push_back(
                    {domainPaths_[z], domainPaths_[*donor], std::move(vertices), int(p + 1), isPeriodic});
            // Periodic sides lie apart in space. Their pairs are all there is to tell; they are no
            // face sets or sides that touch.
            if (isPeriodic)
                continue;
            if (!arePaired && (!patch.donorZone.empty() || isFoundJoint || mayBeJoint(zone, patch, zones.size() == 1)))
                ofZones[z].faceSets.emplace_back(domainPaths_[z], int(p + 1));
            if (donor) // they may share some vertices only
                ofZones[z].sides.push_back({domainPaths_[z], int(p + 1), domainPaths_[*donor]});
            if (const std::optional<int> back = donor ? findUnlistedSide(zone, zones[*donor]) : std::nullopt)
                ofZones[z].sides.push_back({domainPaths_[*donor], *back, domainPaths_[z]});
        }
    });
    trovdi::DIJoints joints;
    for (size_t z = 0; z < zones.size(); ++z)
        if (flows_->mayBeOtherMaterial(zones[z]))
            joints.solids.emplace(domainPaths_[z], zones[z].families.empty() ? "" : zones[z].families[0]);
    for (size_t z = 0; z < zones.size(); ++z)
        if (zones[z].isStructured) {
            CgnsZone::Size size = zones[z].vertexSize;
            // The file gives a plane block two directions, but its mesh has two layers of vertices
            // in the third.
            if (zones[z].isLayer())
                size[2] = 2;
            joints.blocks.emplace_back(domainPaths_[z], size);
            if (std::ranges::none_of(zones[z].patches, isNamed))
                joints.unnamed.insert(domainPaths_[z]);
        }
    for (trovdi::DIJoints& own : ofZones) {
        std::ranges::move(own.pairs, std::back_inserter(joints.pairs));
        std::ranges::move(own.faceSets, std::back_inserter(joints.faceSets));
        std::ranges::move(own.sides, std::back_inserter(joints.sides));
        std::ranges::move(own.walls, std::back_inserter(joints.walls));
    }
    return joints;
}

// Across a periodic joint the rind holds the neighbour's values turned as they belong here.
trovdi::DIRindValues TROVDIImpCgns::readRind(const std::string& variable, const std::string& domain,
                                             const std::set<std::string>& neighbours) const {
    return withFailures([&]() -> trovdi::DIRindValues {
        const CgnsVariables::Entry* entry = variables_.find(variable);
        const CgnsZone* zone = zoneOf(domain);
        const bool mayBeSolid = zone && flows_->mayBeSolid(*zone);
        std::vector<const CgnsZone::Patch*> open;
        // Collects the joints behind which the mesh given by the neighbours doesn't go on:
        // periodic ones, and those whose donor is absent or not in that list. Sides between a
        // solid and a fluid are left out, as values of the one don't continue the other.
        for (size_t p = 0; zone && p < zone->patches.size(); ++p) {
            const CgnsZone::Patch& patch = zone->patches[p];
            const std::optional<size_t> donor = donorOf(*zone, patch);
            const bool isSideOfSolid = donor && mayBeSolid != flows_->mayBeSolid(contents_.zones[*donor]);
            if (!patch.donorZone.empty() && !isSideOfSolid &&
                (patch.periodicKind != 0 || !donor || !neighbours.contains(domainPaths_[*donor])))
                open.push_back(&patch);
        }
        // Quotients aren't put together from the rind, so they give nothing, as do a domain
        // without open joints and an unknown variable.
        if (!entry || open.empty() || !entry->divisor.empty())
            return {};
        const CgnsRind cells(*zone, open);
        const std::vector<std::string>& fields = entry->fieldsIn(*zone);
        const size_t step = stepIndex(findStandIn(*entry, *zone, -1).value_or(-1));
        trovdi::DIRindValues read;
        read.components = int(fields.size());
        read.values.resize(cells.places.size() * fields.size());
        for (size_t c = 0; c < fields.size(); ++c) {
            if (fields[c].empty()) // the third in two dimensions
                continue;
            const CgnsZone::Solution* solution = zone->findSolution(fields[c], true, step);
            std::vector<float> component =
                solution ? cells.read(file_, *zone, *solution, *solution->field(fields[c])) : std::vector<float>();
            // A vector with a part missing is of no use, so the whole result is empty.
            if (component.empty())
                return {};
            entry->convertBy(zone->toUnitsOfCase(file_, *solution, *solution->field(fields[c]), entry->dimensions))
                .apply(component);
            for (size_t i = 0; i < component.size(); ++i)
                read.values[i * fields.size() + c] = component[i];
        }
        entry->convertBy(units_.toBase(entry->dimensions)).apply(read.values);
        const std::shared_ptr<const SheetVertices> sheetVertices = sheetVerticesOf(domain);
        const ElementSets sets = elementSetsInMesh(*zone, -1);
        for (const CgnsRind::Place& place : cells.places) {
            // Open joints are those of one element set, hence front() and set 1. The vertex is
            // asked for by the cell's number in the full zone, while the element is its place
            // among those left around the holes.
            const int cell = zone->cellAt(place.cell), element = sets->front().find(size_t(cell));
            // The number of elements so far is the index of this place, since it is added only
            // below. A place in a hole keeps its entry, with element 0 and undefined values, so
            // that vertices, elements and values stay in step.
            if (element < 0) // in a hole
                std::fill_n(&read.values[read.elements.size() * fields.size()], fields.size(), trovdi::undefined);
            read.vertices.push_back(sheetVertices->find(place.vertex, 1, cell + 1));
            read.elements.push_back(std::max(element, 0));
        }
        return read;
    });
}

std::vector<std::string> TROVDIImpCgns::getConfigurationNames() const {
    // A single case is no choice, so no names are given for it.
    return contents_.cases.size() > 1 ? contents_.cases : std::vector<std::string>();
}

std::vector<std::string> TROVDIImpCgns::getPhases(int kind, const std::string& domain) const {
    constexpr int fluids = 1, solids = 2;
    const CgnsZone* zone = zoneOf(domain);
    // Kind is a set of bits, and 3 asks for both. A domain is of one phase, which is returned if
    // its bit is set: a solid asked for fluids gives an empty list. Without a known zone the
    // answer is that of a fluid.
    if (!(kind & (fluids | solids)))
        return {};
    const bool isInSolid = zone && flows_->isSolid(*zone);
    return kind & (isInSolid ? solids : fluids) ? std::vector<std::string>{isInSolid ? "Solid" : "Fluid"}
                                                : std::vector<std::string>();
}

bool TROVDIImpCgns::isSolid(const std::string& domain) const {
    const CgnsZone* zone = zoneOf(domain);
    return zone && flows_->isSolid(*zone);
}

bool TROVDIImpCgns::mayBeSolid(const std::string& domain) const {
    const CgnsZone* zone = zoneOf(domain);
    return zone && flows_->mayBeSolid(*zone);
}

// --- The module

// Without the library, which loses track of a file that is open while it is asked about it.
std::string CgnsModule::recognise(const std::string& file) const {
    std::string start(1 << 16, '\0');
    std::ifstream stream = openInput(file);
    stream.read(start.data(), std::streamsize(start.size()));
    start.resize(size_t(stream.gcount()));
    // The signature of HDF5 is at the very start, the mark of the older ADF within the first 32
    // bytes. Either shows a database, but not yet what it is for.
    const bool isDatabase =
        start.starts_with("\x89HDF\r\n") || start.substr(0, 32).find("ADF Data") != std::string::npos;
    const bool isNamedSo = file.ends_with(".cgns") || file.ends_with(".cgs");
    // HDF5 holds many other things, so a file with another ending has to have the library's
    // version node within the first 64 KiB read here.
    if (isDatabase)
        return isNamedSo || start.find("CGNSLibraryVersion") != std::string::npos ? "CGNS" : "";
    // A file with the right ending that is no database is "Bad", which callers can tell from an
    // unknown kind. An empty one gets no answer.
    return isNamedSo && !start.empty() ? "Bad" : "";
}

std::unique_ptr<TROVDIImp> CgnsModule::open(DIOpenOptions options) const {
    // The constructor reads the file outside withFailures(), so lack of memory has to be
    // translated here as well.
    try {
        return std::make_unique<TROVDIImpCgns>(std::move(options));
    } catch (const std::bad_alloc&) {
        throw DIFailure(trovdi::errorCode::outOfMemory, "Not enough memory.");
    }
}

} // namespace yol
