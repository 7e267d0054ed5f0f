#include "Corvane/src/streamlines/StreamSeeds.h"

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/Geometry.h"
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
    explicit SeedList(const std::string& direction)
        : isForward_(direction != "Backward"), isBackward_(direction != "Forward") {}

    void startSet() { number_ = 0; }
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
    std::ranges::stable_sort(seeds, {}, &SeedOfLocation::number);
    list.startSet();
    for (const SeedOfLocation& seed : seeds)
        list.add(seed.position, seed.domain);
}

// A sample between the corners of a warped face may lie outside of the mesh; made of the nodes, it lies on the face.
void findPlaces(const SamplePointsGeometry& samples, std::span<const StreamDomainInfo> domains,
                std::vector<SeedOfLocation>& seeds) {
    const Interpolant* interpolant = samples.getInterpolant();
    HybridInterpolantData mixture;
    std::string path;
    for (size_t i = 0; interpolant && i < interpolant->size(); ++i) {
        interpolant->getInternalData(i, mixture, path);
        const auto domain = std::ranges::find(domains, path, &StreamDomainInfo::path);
        if (domain == domains.end() || mixture.nodes.empty())
            continue;
        const TripletD place = mixPlaces(mixture.nodes, mixture.weights.data(), domain->mesh->getVertices().data());
        seeds.push_back({samples.getNumbers()[i], Triplet(place), static_cast<size_t>(domain - domains.begin())});
    }
}

std::string getSamplingMethod(const std::string& seedType) {
    static const std::map<std::string, std::string> methods = {{"Equally Spaced Samples", "Equally Spaced"},
                                                               {"Random Samples", "Random"},
                                                               {"Rectangular Grid", "Rectangular Grid"},
                                                               {"Face Centers", "Face Center"},
                                                               {"Free Edges", "Free Edge"},
                                                               {"Vertices", "Vertex"}};
    const auto found = methods.find(seedType);
    if (found == methods.end())
        throw data::invalid(UserMsg("Invalid Seed Point Type."));
    return found->second;
}

// The surfaces of one case, which are parts of one.
struct SurfacesOfCase {
    std::vector<size_t> numbers;
    std::vector<const Geometry*> parts;
};

// The vertices of locations in a case or across all domains, those on a joint once.
TripletYOLVector getPointsOfLocations(const GeometricZAQObject& object,
                                      const std::vector<GeometricZAQObject*>& locators, const std::string& casePath) {
    TripletYOLVector all;
    for (GeometricZAQObject* locator : locators) {
        std::vector<const Geometry*> parts;
        for (const Geometry* part : locator->getGeometry())
            if (part->getDomain().empty() || ZAQPath(part->getDomain()).getParentPath() == casePath)
                parts.push_back(part);
        for (const auto& points :
             SamplePointsGeometry::sampleParts(parts, {.method = SamplePointsGeometry::Method::Vertex}))
            for (const Triplet& point : points ? points->getVertices() : TripletYOLVector())
                all.push_back(point);
    }
    ReductionUtility reduction(object.getValue("Reduction or Max Number") == "Max Number",
                               object.getFloatValue("Reduction Factor"), object.getIntValue("Maximum Number of Items"));
    reduction.initialize(static_cast<int>(all.size()));
    TripletYOLVector kept;
    for (const Triplet& point : all)
        if (reduction.useThisItem())
            kept.push_back(point);
    return kept;
}

size_t findNearest(const std::vector<const Geometry*>& parts, const Triplet& point) {
    size_t nearest = 0;
    double least = FLT_MAX;
    Triplet place;
    std::vector<float> weights;
    for (size_t i = 0; parts.size() > 1 && i < parts.size(); ++i) {
        const Extents& box = parts[i]->getExtents();
        TripletD away;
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
        if (found.empty())
            std::ranges::copy(findDomainsOfGroup(name), std::back_inserter(found));
        std::ranges::copy_if(found, std::back_inserter(named), [&](ZAQObject* object) {
            return std::ranges::find(named, object) == named.end(); // one that is named twice counts once
        });
        if (found.empty())
            unknown.push_back(name);
    }
    const std::string entries = StringUtilities::vectorToString(unknown, ',');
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
        std::vector<SeedOfLocation> seeds;
        for (const auto& [domain, samples] : ofLocation)
            findPlaces(*samples, domains, seeds);
        addInOrder(std::move(seeds), list);
    }
    return std::move(list.seeds);
}

std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object, std::span<const StreamSurface> surfaces) {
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
    auto ofCase = cases.begin();
    for (size_t i = 0; i < points.size(); ++i, ++ofCase) {
        std::vector<SeedOfLocation> seeds;
        for (size_t k = 0; k < points[i].size(); ++k)
            for (int v = 0; points[i][k] && v < points[i][k]->getNumVertices(); ++v)
                seeds.push_back({points[i][k]->getNumbers()[size_t(v)], points[i][k]->getVertices()[size_t(v)],
                                 ofCase->second.numbers[k]});
        addInOrder(std::move(seeds), list);
    }
    return std::move(list.seeds);
}

} // namespace yol
