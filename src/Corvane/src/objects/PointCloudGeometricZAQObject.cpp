#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"

#include "Corvane/src/objects/LocationBuilders.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Geometry/SamplePointsGeometry.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectFactory.h"

#include <numeric>

namespace yol {

namespace {

using Method = SamplePointsGeometry::Method;

struct MethodName {
    const char* name;
    Method method;
};
constexpr MethodName methods[] = {
    {"Equally Spaced", Method::EquallySpaced},
    {"Rectangular Grid", Method::RectangularGrid},
    {"Vertex", Method::Vertex},
    {"Face Center", Method::FaceCentre},
    {"Free Edge", Method::FreeEdge},
    {"Random", Method::Random},
};

// What counts when points are shared out: the area, and for lines and points the number of vertices.
double getWeight(const Geometry& geometry) {
    const FloatYOLVector& areas = geometry.getFaceAreas();
    double area = 0;
    for (size_t i = 0; i < areas.size(); ++i)
        area += areas[i];
    return area > 0 ? area : geometry.getNumVertices();
}

std::map<std::string, int> shareOut(const std::map<std::string, double>& weights, int count) {
    const double total = std::accumulate(weights.begin(), weights.end(), 0.0,
                                         [](double sum, const auto& entry) { return sum + entry.second; });
    std::map<std::string, int> shares;
    for (const auto& [path, weight] : weights)
        shares[path] = total > 0 ? static_cast<int>(weight / total * count + 0.5) : 0;
    return shares;
}

} // namespace

void PointCloudGeometricZAQObject::registerBaseType() {
    ObjectFactory::instance()->registerBaseType("PointCloudGeometricZAQObject", new PointCloudGeometricZAQObject);
}

ZAQObject* PointCloudGeometricZAQObject::clone() const {
    return fillClone(new PointCloudGeometricZAQObject);
}

bool PointCloudGeometricZAQObject::usePointsAllocation(const std::string& method) const {
    const std::string used = method.empty() ? getValue("Locator Sampling Method") : method;
    return used == "Equally Spaced" || used == "Random";
}

bool PointCloudGeometricZAQObject::usePointsReduction(const std::string& method) const {
    const std::string used = method.empty() ? getValue("Locator Sampling Method") : method;
    return used == "Vertex" || used == "Face Center" || used == "Free Edge";
}

PointCloudGeometricZAQObject::PointAllocation
PointCloudGeometricZAQObject::getLocatorPointAllocationMap(const std::vector<GeometricZAQObject*>& locators,
                                                           int count) const {
    if (count <= 0 || locators.empty())
        return {};
    if (locators.size() == 1)
        return {{locators.front()->getPath(), count}};
    std::map<std::string, double> weights;
    for (GeometricZAQObject* locator : locators)
        for (const Geometry* geometry : locator->getGeometry())
            weights[locator->getPath()] += getWeight(*geometry);
    return shareOut(weights, count);
}

PointCloudGeometricZAQObject::PointAllocation
PointCloudGeometricZAQObject::getDomainPointAllocationMap(GeometricZAQObject& locator, int count) const {
    std::map<std::string, double> weights;
    for (const std::string& domain : locator.getDomainList())
        weights[domain] = getWeight(*locator.getGeometryInStorage(domain));
    return shareOut(weights, count > 0 ? count : getIntValue("Number of Samples"));
}

GeometryAutoPtr PointCloudGeometricZAQObject::getLocatorSampleGeometry(const Geometry& location, int count,
                                                                       const std::string& method) const {
    const std::string name = method.empty() ? getValue("Locator Sampling Method") : method;
    const auto* known = std::ranges::find_if(methods, [&](const MethodName& m) { return m.name == name; });
    if (known == std::end(methods))
        throw data::invalid(UserMsg("%1: points cannot be chosen by '%2'.").arg(getName()).arg(name));
    if (count == 0 && usePointsAllocation(name))
        return nullptr;

    SamplePointsGeometry::Options options;
    options.method = known->method;
    options.count = count < 0 ? getIntValue("Number of Samples") : count;
    options.spacing = getFloatValue("Sample Spacing");
    options.aspectRatio = getFloatValue("Sampling Aspect Ratio");
    options.gridAngle = getFloatValue("Sampling Grid Angle", "radian");
    options.seed = static_cast<uint64_t>(getIntValue("Random Seed")) + 2;
    options.withNormals = true;
    if (options.method == Method::RectangularGrid && !(options.spacing > 0 && options.spacing < 1))
        throw data::invalid(UserMsg("Cannot create sample points for '%1'.\nSpacing value '%2' out of bounds 0-1.")
                                .arg(getName())
                                .arg(options.spacing));
    if (usePointsReduction(name)) {
        options.reduction.setReductionOrMaxNum(getValue("Reduction or Max Number") == "Max Number");
        options.reduction.setReductionFactor(getFloatValue("Reduction Factor"));
        options.reduction.setMaxNumber(getIntValue("Maximum Number of Items"));
    }
    auto samples = std::make_unique<SamplePointsGeometry>();
    samples->doSampling(location, options);
    return samples->getNumVertices() > 0 ? std::move(samples) : nullptr;
}

void PointCloudGeometricZAQObject::sampleLocations() {
    deleteAllGeometry();
    const std::vector<GeometricZAQObject*> locators = getLocations(*this, "Location List");
    const int wanted = getIntValue("Number of Samples");
    if (wanted < 1)
        throw data::invalid(UserMsg("%1: 'Number of Samples' must be greater than 0.").arg(getName()));
    PointAllocation counts = getLocatorPointAllocationMap(locators, wanted);

    std::map<std::string, std::vector<GeometryAutoPtr>> samples; // by domain
    for (GeometricZAQObject* locator : locators) {
        locator->getGeometry();                       // builds a hidden one
        const int share = counts[locator->getPath()]; // none for an empty location, or a very small one
        if (share == 0 && usePointsAllocation())
            continue;
        for (const auto& [domain, count] : getDomainPointAllocationMap(*locator, share))
            if (!domain.empty() && !isAvailable(domain))
                continue;
            else if (GeometryAutoPtr points = getLocatorSampleGeometry(*locator->getGeometryInStorage(domain), count))
                samples[domain].push_back(std::move(points));
    }

    for (auto& [domain, parts] : samples) {
        GeometryAutoPtr whole = std::move(parts.front());
        if (parts.size() > 1) {
            auto group = std::make_unique<SurfaceGroupGeometry>();
            group->addPart(*whole);
            for (size_t i = 1; i < parts.size(); ++i)
                group->addPart(*parts[i]);
            group->finish();
            whole = std::move(group);
        }
        whole->setName(getPath());
        whole->setDomain(domain);
        setGeometry(domain, std::move(whole));
    }
}

void buildPointCloud(GeometricZAQObject& cloud) {
    dynamic_cast<PointCloudGeometricZAQObject&>(cloud).sampleLocations();
}

} // namespace yol
