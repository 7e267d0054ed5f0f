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

double getSum(const std::vector<double>& weights) {
    return std::accumulate(weights.begin(), weights.end(), 0.0);
}

// Parts with more weight get more of the points. Few points among many parts go to the largest.
std::vector<int> shareOut(const std::vector<double>& weights, int count) {
    const double total = getSum(weights);
    std::vector<int> shares;
    for (const double weight : weights)
        shares.push_back(total > 0 ? static_cast<int>(weight / total * count + 0.5) : 0);
    if (total > 0 && count > 0 && std::ranges::all_of(shares, [](int share) { return share == 0; }))
        shares[static_cast<size_t>(std::ranges::max_element(weights) - weights.begin())] = count;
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

std::vector<PointCloudGeometricZAQObject::Samples>
PointCloudGeometricZAQObject::getSamples(const std::vector<GeometricZAQObject*>& locators) const {
    const int wanted = getIntValue("Number of Samples");
    if (wanted < 1)
        throw data::invalid(UserMsg("%1: 'Number of Samples' must be greater than 0.").arg(getName()));
    struct Parts {
        std::vector<Place> places;
        std::vector<double> weights;
    };
    std::vector<Parts> ofLocators;
    std::vector<double> weights;
    for (GeometricZAQObject* locator : locators) {
        Parts& parts = ofLocators.emplace_back(getPlaces(*locator));
        for (const Place& place : parts.places)
            parts.weights.push_back(getWeight(*place.geometry));
        weights.push_back(getSum(parts.weights));
    }
    const std::vector<int> counts = shareOut(weights, wanted);
    std::vector<Samples> samples;
    for (size_t i = 0; i < ofLocators.size(); ++i) {
        const auto& [places, sizes] = ofLocators[i];
        const std::vector<int> shares = shareOut(sizes, counts[i]);
        for (size_t k = 0; k < places.size(); ++k)
            if (GeometryAutoPtr points = getLocatorSampleGeometry(*places[k].geometry, shares[k]))
                samples.push_back({places[k].domain, std::move(points)});
    }
    return samples;
}

void PointCloudGeometricZAQObject::sampleLocations() {
    deleteAllGeometry();
    std::map<std::string, std::vector<GeometryAutoPtr>> samples; // by domain
    const std::vector<GeometricZAQObject*> locations = getGivenLocations(*this);
    for (auto& [domain, points] : getSamples(locations))
        if (domain.empty() || isAvailable(domain))
            samples[domain].push_back(std::move(points));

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
    explainIfEmpty(*this, locations,
                   UserMsg("'%1' finds no points on its locations.").arg(getValue("Locator Sampling Method")));
}

void buildPointCloud(GeometricZAQObject& cloud) {
    dynamic_cast<PointCloudGeometricZAQObject&>(cloud).sampleLocations();
}

} // namespace yol
