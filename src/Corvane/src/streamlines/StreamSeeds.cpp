#include "Corvane/src/streamlines/StreamSeeds.h"

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/ReductionUtility.h"
#include "yol/Utilities/StringUtilities.h"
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

// A sample between the corners of a warped face may lie outside of the mesh; made of the nodes, it lies on the face.
void addSeeds(const Geometry& samples, std::span<const StreamDomainInfo> domains, SeedList& list) {
    const Interpolant* interpolant = samples.getInterpolant();
    HybridInterpolantData mixture;
    std::string path;
    list.startSet();
    for (size_t i = 0; interpolant && i < interpolant->size(); ++i) {
        interpolant->getInternalData(i, mixture, path);
        const auto domain = std::ranges::find(domains, path, &StreamDomainInfo::path);
        if (domain == domains.end() || mixture.nodes.empty())
            continue;
        const Triplet* const vertices = domain->mesh->getVertices().data();
        const TripletD origin(vertices[mixture.nodes[0]]);
        TripletD position = origin;
        for (size_t n = 1; n < mixture.nodes.size(); ++n)
            position += (TripletD(vertices[mixture.nodes[n]]) - origin) * mixture.weights[n];
        list.add(Triplet(position), static_cast<size_t>(domain - domains.begin()));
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

double getArea(const StreamSurface& surface) {
    return surface.getGeometry().getFaceAreas().getSum();
}

// In the surface's domain, or else in the first one of its case, or across all domains.
const Geometry* findSeedGeometry(GeometricZAQObject& locator, const std::string& domain) {
    locator.getGeometry();
    if (const Geometry* own = locator.getGeometryInStorage(domain))
        return own;
    const std::string casePath = StringUtilities::splitPathName(domain).first + "/";
    for (const std::string& other : locator.getDomainList())
        if (other.starts_with(casePath) || other.empty())
            return locator.getGeometryInStorage(other);
    return nullptr;
}

TripletYOLVector getPointsOfLocations(const GeometricZAQObject& object,
                                      const std::vector<GeometricZAQObject*>& locators, const std::string& domain) {
    std::vector<Triplet> all;
    for (GeometricZAQObject* locator : locators)
        if (const Geometry* points = findSeedGeometry(*locator, domain))
            all.insert(all.end(), points->getVertices().begin(), points->getVertices().end());
    ReductionUtility reduction(object.getValue("Reduction or Max Number") == "Max Number",
                               object.getFloatValue("Reduction Factor"), object.getIntValue("Maximum Number of Items"));
    reduction.initialize(static_cast<int>(all.size()));
    TripletYOLVector kept;
    for (const Triplet& point : all)
        if (reduction.useThisItem())
            kept.push_back(point);
    return kept;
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
    for (const auto& [domain, samples] : object.getSamples(getLocatorObjects(object, "Location List")))
        addSeeds(*samples, domains, list);
    return std::move(list.seeds);
}

std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object, std::span<const StreamSurface> surfaces) {
    const std::string type = object.getValue("Seed Point Type");
    const std::vector<GeometricZAQObject*> locators =
        type == "Locations" ? getLocatorObjects(object, "Seed Location List") : std::vector<GeometricZAQObject*>();
    double area = 0;
    for (const StreamSurface& surface : surfaces)
        area += getArea(surface);

    SeedList list(object.getValue("Surface Streamline Direction"));
    for (size_t s = 0; s < surfaces.size(); ++s) {
        const Geometry& surface = surfaces[s].getGeometry();
        const double share = area > 0 ? getArea(surfaces[s]) / area : 0;
        const auto count = static_cast<int>(std::lround(share * object.getIntValue("Number of Samples")));
        TripletYOLVector points;
        if (type == "Locations")
            points = getPointsOfLocations(object, locators, surface.getDomain());
        else if (const GeometryAutoPtr samples =
                     object.getLocatorSampleGeometry(surface, count, getSamplingMethod(type)))
            points = samples->getVertices();
        list.startSet();
        for (const Triplet& point : points)
            list.add(point, s);
    }
    return std::move(list.seeds);
}

} // namespace yol
