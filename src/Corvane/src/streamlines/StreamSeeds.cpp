/*
 * Finds the points where streamlines start, each with its domain or surface, its number and its
 * sense. For volumes, the samples of each location are placed on the meshes, those in solids are
 * moved to a flow beside them where there is one, and the rest is put in the order of the samples.
 * For surfaces, the points come from other objects or from sampling the surfaces, case by case.
 * Both ways end in a SeedList, which numbers the positions of each set from 0, so numbers repeat
 * between locations or cases.
 */
#include "Corvane/src/streamlines/StreamSeeds.h"

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/streamlines/FlowProbe.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/ReductionUtility.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"

namespace yol {

namespace {

class SeedList {
  public:
    // Any value other than these two means both directions.
    explicit SeedList(const std::string& direction)
        : isForward_(direction != "Backward"), isBackward_(direction != "Forward") {}

    void startSet() { number_ = 0; }
    // Both directions of a position share its number: two positions traced both ways give 0, 0, 1,
    // 1.
    void add(const Triplet& position, size_t domain) {
        if (isForward_)
            seeds.push_back({position, domain, number_, true});
        if (isBackward_)
            seeds.push_back({position, domain, number_, false});
        ++number_;
    }

    std::vector<StreamSeed> seeds;

  private:
    bool isForward_, isBackward_;
    int number_ = 0;
};

// In the order of a location's points, whichever domains they lie in.
struct SeedOfLocation {
    int number;
    Triplet position;
    size_t domain;
};

void addInOrder(std::vector<SeedOfLocation> seeds, SeedList& list) {
    // Samples arrive domain by domain, and points from solids come last; sorting by number brings
    // back the order of the location.
    std::ranges::stable_sort(seeds, {}, &SeedOfLocation::number);
    list.startSet();
    for (const SeedOfLocation& seed : seeds)
        list.add(seed.position, seed.domain);
}

// The points of one location.
class PlacesOfLocation {
  public:
    explicit PlacesOfLocation(std::span<const StreamDomainInfo> domains) : domains_(domains) {
        // One valid velocity other than 0 makes a domain a flow. Without one, its points are
        // treated like those in a solid.
        for (const StreamDomainInfo& domain : domains)
            haveFlow_.push_back(std::ranges::any_of(domain.velocity, [](const Triplet& velocity) {
                return !velocity.hasInvalidComponent() && velocity != Triplet();
            }));
    }

    // A sample between the corners of a warped face may lie outside of the mesh; made of the nodes, it lies on it.
    void add(const SamplePointsGeometry& samples) {
        const Interpolant* interpolant = samples.getInterpolant();
        HybridInterpolantData mixture;
        std::string path;
        for (size_t i = 0; interpolant && i < interpolant->size(); ++i) {
            interpolant->getInternalData(i, mixture, path);
            // Equals the number of domains when the path is none of theirs; finish relies on that
            // to drop such points.
            const auto number =
                static_cast<size_t>(std::ranges::find(domains_, path, &StreamDomainInfo::path) - domains_.begin());
            const bool isKnown = number < domains_.size();
            const Geometry* mesh = isKnown ? domains_[number].mesh : DataStorage::instance()->getGeometry(path);
            if (!mesh || mixture.nodes.empty())
                continue;
            const Triplet place(mixPlaces(mixture.nodes, mixture.weights.data(), mesh->getVertices().data()));
            const SeedOfLocation seed{samples.getNumbers()[i], place, number};
            // Points without a flow wait until finish, as by then all flow points of the location
            // are known.
            if (isKnown && haveFlow_[number])
                seeds_.push_back(seed);
            else
                inSolids_.push_back({seed, path, mesh});
        }
    }

    // Where a solid ends at a flow, the line starts in that, unless another one does so there.
    std::vector<SeedOfLocation> finish() {
        // Hands over the seeds, so it can be called only once.
        if (inSolids_.empty())
            return std::move(seeds_);
        Extents box;
        for (const StreamDomainInfo& domain : domains_) {
            domain.mesh->prepareSearch();
            box.add(domain.mesh->getExtents());
        }
        std::map<std::string, PointNumbers> places; // of each case: several may have the same mesh
        // Asks and records in one step: a place not seen before gets the next free number. With 5
        // places known, a new one gets 5 and a known one less.
        const auto isNew = [&](const SeedOfLocation& seed) {
            PointNumbers& ofCase =
                places.try_emplace(domains_[seed.domain].casePath, PointNumbers::toleranceIn(box)).first->second;
            const size_t known = ofCase.size();
            return ofCase.number(seed.position) == known;
        };
        // The answer is ignored on purpose: points in a flow all stay, but their places must be
        // known before those from solids are tested.
        for (const SeedOfLocation& seed : seeds_)
            isNew(seed);
        for (const PointInSolid& point : inSolids_) {
            // With no flow beside it, a point keeps its own domain if that is one of ours, even
            // though nothing moves there. A point from any other mesh is dropped.
            const SeedOfLocation seed = findFlowBeside(point).value_or(point.seed);
            if (seed.domain < domains_.size() && isNew(seed))
                seeds_.push_back(seed);
        }
        return std::move(seeds_);
    }

  private:
    struct PointInSolid {
        SeedOfLocation seed; // in no domain where the solid has no velocity, not even 0
        std::string domain;
        const Geometry* mesh;
    };

    std::optional<SeedOfLocation> findFlowBeside(const PointInSolid& point) const {
        constexpr double rounding = 1e-6; // as a part of the solid's size
        constexpr double farthest = 0.1;  // of a face's length: two meshes follow a curve in different steps
        const Triplet& position = point.seed.position;
        const TripletYOLVector& vertices = point.mesh->getVertices();
        double length = 0;
        // Takes the greatest distance from the first corner of a touching side to its others.
        // Inside a solid no side is found, the length stays 0 and no flow is looked for.
        for (const std::vector<int>& side :
             point.mesh->findSidesAt(position, rounding * point.mesh->getExtents().diagonal()))
            for (const int corner : side)
                length = std::max(length, double((vertices[size_t(corner)] - vertices[size_t(side[0])]).length()));
        std::optional<SeedOfLocation> found;
        // Starts as the farthest gap allowed, 0.002 for a length of 0.02, and shrinks to each
        // better distance, so later domains are searched only within that.
        double nearest = farthest * length;
        for (size_t i = 0; i < domains_.size() && length > 0; ++i) {
            FlowProbe probe(domains_[i]);
            // Only flows of the same case count, as meshes of other cases may lie at the same
            // place. The velocity is asked for after the probe has been moved, since it belongs to
            // the place found.
            if (!haveFlow_[i] || domains_[i].casePath != getPathOfCase(point.domain) ||
                !probe.moveNear(TripletD(position), nearest) || !probe.getVelocity())
                continue;
            const Triplet place(probe.getPlace());
            if (const double distance = (place - position).length(); !found || distance < nearest) {
                nearest = distance;
                found = {point.seed.number, place, i};
            }
        }
        return found;
    }

    std::span<const StreamDomainInfo> domains_;
    std::vector<char> haveFlow_; // a solid may have a velocity of 0
    std::vector<SeedOfLocation> seeds_;
    std::vector<PointInSolid> inSolids_;
};

std::string getSamplingMethod(const std::string& seedType) {
    static const std::map<std::string, std::string> methods = {{"Equally Spaced Samples", "Equally Spaced"},
                                                               {"Random Samples", "Random"},
                                                               {"Rectangular Grid", "Rectangular Grid"},
                                                               {"Face Centers", "Face Center"},
                                                               {"Free Edges", "Free Edge"},
                                                               {"Vertices", "Vertex"}};
    const auto found = methods.find(seedType);
    // "Locations" is missing from the table because findSeeds deals with it before it gets here.
    if (found == methods.end())
        throw data::invalid(UserMsg("Invalid Seed Point Type."));
    return found->second;
}

// The surfaces of one case, which are parts of one.
struct SurfacesOfCase {
    // Both lists run in step: the part at k is the surface with the number at k.
    std::vector<size_t> numbers;
    std::vector<const Geometry*> parts;
};

// The vertices of locations in a case or across all domains, those on a joint once.
TripletYOLVector getPointsOfLocations(const GeometricZAQObject& object,
                                      const std::vector<GeometricZAQObject*>& locators, const std::string& casePath) {
    TripletYOLVector all;
    for (GeometricZAQObject* locator : locators) {
        std::vector<const Geometry*> parts;
        // Geometry without a domain belongs to no case and so counts in each of them.
        for (const Geometry* part : locator->getGeometry())
            if (part->getDomain().empty() || ZAQPath(part->getDomain()).getParentPath() == casePath)
                parts.push_back(part);
        for (const auto& points :
             SamplePointsGeometry::sampleParts(parts, {.method = SamplePointsGeometry::Method::Vertex}))
            for (const Triplet& point : points ? points->getVertices() : TripletYOLVector())
                all.push_back(point);
    }
    // Reduces the points of all locators together, so a maximum number holds for the whole case
    // and not for each locator.
    ReductionUtility reduction(object.getValue("Reduction or Max Number") == "Max Number",
                               object.getFloatValue("Reduction Factor"), object.getIntValue("Maximum Number of Items"));
    reduction.initialize(static_cast<int>(all.size()));
    TripletYOLVector kept;
    for (const Triplet& point : all)
        if (reduction.useThisItem())
            kept.push_back(point);
    return kept;
}

// Gives 0 without a search when there is only one part, and also when no part has a face to offer.
// The list must not be empty, as the caller uses the result as an index.
size_t findNearest(const std::vector<const Geometry*>& parts, const Triplet& point) {
    size_t nearest = 0;
    double least = FLT_MAX;
    Triplet place;
    std::vector<float> weights;
    for (size_t i = 0; parts.size() > 1 && i < parts.size(); ++i) {
        const Extents& box = parts[i]->getExtents();
        TripletD away;
        // The distance to the box is never more than that to a face inside it, so a part whose box
        // is no nearer than the best face can be skipped. For a box from 0 to 1 in x and a point
        // at 3 it is 2; inside the box it is 0.
        for (size_t c = 0; c < 3; ++c)
            away[c] = std::max({box.min[c] - point[c], point[c] - box.max[c], 0.f});
        if (away.length() >= least || !parts[i]->findNearestFace(point, place, weights).shape)
            continue;
        if (const double distance = (place - point).length(); distance < least) {
            least = distance;
            nearest = i;
        }
    }
    return nearest;
}

} // namespace

std::vector<GeometricZAQObject*> getLocatorObjects(const GeometricZAQObject& object, const std::string& parameter,
                                                   const std::string& kind) {
    Names unknown;
    std::vector<ZAQObject*> named;
    for (const std::string& name : ParamDefinition::splitValue(object.getValue(parameter))) {
        std::vector<ZAQObject*> found = findNamedInEachCase(name, kind);
        // A name that is no object may still be a group, which then stands for its domains.
        if (found.empty())
            std::ranges::copy(findDomainsOfGroup(name), std::back_inserter(found));
        // The list grows while the test reads it, so repeats within one entry are caught as well
        // as those from earlier entries.
        std::ranges::copy_if(found, std::back_inserter(named), [&](ZAQObject* object) {
            return std::ranges::find(named, object) == named.end(); // one that is named twice counts once
        });
        // Looks at what was found and not at what was added, so a repeated name isn't taken for an
        // unknown one.
        if (found.empty())
            unknown.push_back(name);
    }
    const std::string entries = StringUtilities::vectorToString(unknown, ',');
    // Throws only when no entry leads anywhere; if some do, the others are merely reported and the
    // work goes on.
    if (named.empty()) {
        const UserMsg text = UserMsg("No locators provided in location parameter '%1'.").arg(parameter);
        throw data::invalid(
            unknown.empty()
                ? text
                : describeUnknownLocation(unknown.front(), UserMsg("%1 '%2' is no location.").arg(text).arg(entries)));
    }
    if (!unknown.empty())
        Shortfalls::report(
            {describeUnknownLocation(unknown.front(),
                                     UserMsg("Unable to resolve some entries in locator parameter '%1'.").arg(entries)),
             errorType::warning});
    std::vector<GeometricZAQObject*> locators;
    // The object can't be its own locator. Entries that don't fit are reported and left out, so
    // the result may be empty without an exception.
    for (ZAQObject* entry : named)
        if (auto* locator = dynamic_cast<GeometricZAQObject*>(entry);
            locator && locator != &object && locator->isA("geometry"))
            locators.push_back(locator);
        else
            ErrorReporter::instance().reportError(
                data::notFound(UserMsg("Object '%1' cannot be used as a locator.").arg(entry->getName())));
    return locators;
}

std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object,
                                  std::span<const StreamDomainInfo> domains) {
    SeedList list(object.getValue("Streamline Direction"));
    for (const auto& ofLocation : object.getSamples(getLocatorObjects(object, "Location List"))) {
        // Made anew for each location, so places are compared only within one: two locations that
        // share a point both start a line there.
        PlacesOfLocation places(domains);
        for (const auto& [domain, samples] : ofLocation)
            places.add(*samples);
        addInOrder(places.finish(), list);
    }
    return std::move(list.seeds);
}

std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object, std::span<const StreamSurface> surfaces) {
    // Sorted by path, and the steps below depend on that order staying the same.
    std::map<std::string, SurfacesOfCase> cases;
    for (size_t s = 0; s < surfaces.size(); ++s) {
        SurfacesOfCase& ofCase = cases[ZAQPath(surfaces[s].mesh->getDomain()).getParentPath()];
        ofCase.numbers.push_back(s);
        ofCase.parts.push_back(surfaces[s].mesh);
    }
    SeedList list(object.getValue("Surface Streamline Direction"));
    const std::string type = object.getValue("Seed Point Type");
    if (type == "Locations") {
        const std::vector<GeometricZAQObject*> locators = getLocatorObjects(object, "Seed Location List");
        for (const auto& [path, ofCase] : cases) {
            list.startSet();
            // Each case gets its own set of points, and each point goes to the nearest surface of
            // that case. The position itself is passed on as it is and not moved to the surface.
            for (const Triplet& point : getPointsOfLocations(object, locators, path))
                list.add(point, ofCase.numbers[findNearest(ofCase.parts, point)]);
        }
        return std::move(list.seeds);
    }
    std::vector<PointCloudGeometricZAQObject::Parts> parts;
    for (const auto& [path, ofCase] : cases)
        parts.push_back(ofCase.parts);
    const std::vector<PointCloudGeometricZAQObject::Points> points =
        object.samplePoints(parts, getSamplingMethod(type));
    // Walks along with the points, which are taken to come in the order in which the parts were
    // handed over, one entry for each case.
    auto ofCase = cases.begin();
    for (size_t i = 0; i < points.size(); ++i, ++ofCase) {
        std::vector<SeedOfLocation> seeds;
        // The samples at k belong to part k of the case, which gives the number of their surface.
        // An entry may be null and then adds nothing.
        for (size_t k = 0; k < points[i].size(); ++k)
            for (int v = 0; points[i][k] && v < points[i][k]->getNumVertices(); ++v)
                seeds.push_back({points[i][k]->getNumbers()[size_t(v)], points[i][k]->getVertices()[size_t(v)],
                                 ofCase->second.numbers[k]});
        addInOrder(std::move(seeds), list);
    }
    return std::move(list.seeds);
}

} // namespace yol
