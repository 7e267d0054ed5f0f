/*
 * Chooses points on other locations and joins them into one geometry for each domain.
 * buildPointCloud starts sampleLocations, which takes the points from getSamples; that sorts the
 * places of each locator by case and leaves the choice to samplePoints. There the wanted number is
 * shared out by weight within each case before each location is sampled. Results are matched to
 * their origin by position alone, so the lists must keep their order and length, with null
 * standing for a part without points.
 */
#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"

#include "Corvane/src/objects/LocationBuilders.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"

#include <numeric>

namespace yol {

namespace {

using Method = SamplePointsGeometry::Method;

// Pairs the text of the option with the method. samplePoints searches this table and throws for a
// name that is not in it.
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
double getWeight(const PointCloudGeometricZAQObject::Parts& parts) {
    // Both sums run over all parts of a location, and vertices count only if the whole area is
    // zero.
    double area = 0, vertices = 0;
    for (const Geometry* part : parts) {
        const FloatYOLVector& areas = part->getFaceAreas();
        for (size_t i = 0; i < areas.size(); ++i)
            area += areas[i];
        vertices += part->getNumVertices();
    }
    return area > 0 ? area : vertices;
}

double getSum(const std::vector<double>& weights) {
    return std::accumulate(weights.begin(), weights.end(), 0.0);
}

// Parts with more weight get more of the points. Few points among many parts go to the largest.
std::vector<int> shareOut(const std::vector<double>& weights, int count) {
    // Each share is rounded by itself, so their sum may miss the count: weights 1, 1, 1 and a
    // count of 10 give 3, 3, 3. Eight equal weights and a count of 3 give 0.375 each, which all
    // round to 0; then the first of the largest gets all 3. If no part has weight, all shares stay
    // 0, and there is no division by zero.
    const double total = getSum(weights);
    std::vector<int> shares;
    for (const double weight : weights)
        shares.push_back(total > 0 ? static_cast<int>(weight / total * count + 0.5) : 0);
    if (total > 0 && count > 0 && std::ranges::all_of(shares, [](int share) { return share == 0; }))
        shares[static_cast<size_t>(std::ranges::max_element(weights) - weights.begin())] = count;
    return shares;
}

// Needs at least one part, and takes the first to speak for all of them. Its first domain gives
// the case, or its own name when it knows no domain.
std::string getCasePath(const PointCloudGeometricZAQObject::Parts& parts) {
    const Interpolant* places = parts.front()->getInterpolant();
    const bool isInDomain = places && !places->getDomains().empty();
    return ZAQPath(isInDomain ? places->getDomains().front() : parts.front()->getName()).getParentPath();
}

// Another case that is loaded takes no points away.
std::vector<int> shareOutInEachCase(const std::vector<PointCloudGeometricZAQObject::Parts>& locations, int count) {
    // Two locations of equal weight in one case get 50 points each of 100; in two cases, each gets
    // 100. The indices kept in the map bring the shares back into the order of the locations.
    std::map<std::string, std::vector<size_t>> cases;
    for (size_t i = 0; i < locations.size(); ++i)
        cases[getCasePath(locations[i])].push_back(i);
    std::vector<int> shares(locations.size());
    for (const auto& [path, members] : cases) {
        std::vector<double> weights;
        for (const size_t member : members)
            weights.push_back(getWeight(locations[member]));
        const std::vector<int> ofCase = shareOut(weights, count);
        for (size_t i = 0; i < members.size(); ++i)
            shares[members[i]] = ofCase[i];
    }
    return shares;
}

// Between two points of a location that was looked up in several domains may lie another one, or none. Those that flat
// faces cut off a round side have values, as the location itself does: there may be a gap between two domains.
void lookUpAgain(SamplePointsGeometry& samples, const Geometry& location) {
    // Points on locations with another kind of interpolant, or none, keep what sampling gave them.
    const auto* places = dynamic_cast<const ExternalInterpolant*>(location.getInterpolant());
    if (!places)
        return;
    std::unique_ptr<HybridInterpolant> found = DomainGeometryBase::makeExternalInterpolant(
        samples.getVertices(), places->getDomains(), ExternalInterpolant::Outside::AtCurvedSides);
    // Nothing was found for any point: blank entries still give the interpolant one for each
    // vertex.
    if (!found) {
        found = std::make_unique<HybridInterpolant>();
        for (int i = 0; i < samples.getNumVertices(); ++i)
            found->pushVertex({}, "");
    }
    samples.setInterpolant(std::move(found));
}

} // namespace

bool PointCloudGeometricZAQObject::usePointsReduction(const std::string& method) const {
    const std::string used = method.empty() ? getValue("Locator Sampling Method") : method;
    return used == "Vertex" || used == "Face Center" || used == "Free Edge";
}

std::vector<PointCloudGeometricZAQObject::Points>
PointCloudGeometricZAQObject::samplePoints(const std::vector<Parts>& locations, const std::string& method) const {
    // All settings are checked before any point is chosen, so a wrong one throws without a partial
    // result.
    const int wanted = getIntValue("Number of Samples");
    if (wanted < 1)
        throw data::invalid(UserMsg("%1: 'Number of Samples' must be greater than 0.").arg(getName()));
    const std::string name = method.empty() ? getValue("Locator Sampling Method") : method;
    const auto* known = std::ranges::find_if(methods, [&](const MethodName& m) { return m.name == name; });
    if (known == std::end(methods))
        throw data::invalid(UserMsg("%1: points cannot be chosen by '%2'.").arg(getName()).arg(name));

    SamplePointsGeometry::Options options;
    options.method = known->method;
    options.spacing = getFloatValue("Sample Spacing");
    options.aspectRatio = getFloatValue("Sampling Aspect Ratio");
    options.gridAngle = getFloatValue("Sampling Grid Angle", "radian");
    // A negative seed wraps round in the unsigned type: -1 becomes 1 here.
    options.seed = static_cast<uint64_t>(getIntValue("Random Seed")) + 2;
    options.withNormals = true;
    // Written as a negation so that a spacing that is not a number is refused as well. The bounds
    // 0 and 1 themselves are refused too.
    if (options.method == Method::RectangularGrid && !(options.spacing > 0 && options.spacing < 1))
        throw data::invalid(UserMsg("Cannot create sample points for '%1'.\nSpacing value '%2' out of bounds 0-1.")
                                .arg(getName())
                                .arg(options.spacing));
    if (usePointsReduction(name)) {
        options.reduction.setReductionOrMaxNum(getValue("Reduction or Max Number") == "Max Number");
        options.reduction.setReductionFactor(getFloatValue("Reduction Factor"));
        options.reduction.setMaxNumber(getIntValue("Maximum Number of Items"));
    }
    const std::vector<int> shares = shareOutInEachCase(locations, wanted);
    std::vector<Points> points;
    for (size_t i = 0; i < locations.size(); ++i) {
        // The options are reused, and the count alone changes from one location to the next. A
        // share of 0 is passed on as well, so that points[i] still belongs to locations[i].
        options.count = shares[i];
        points.push_back(SamplePointsGeometry::sampleParts(locations[i], options));
        for (size_t part = 0; part < locations[i].size(); ++part)
            if (points[i][part])
                lookUpAgain(*points[i][part], *locations[i][part]);
    }
    return points;
}

std::vector<std::vector<PointCloudGeometricZAQObject::Samples>>
PointCloudGeometricZAQObject::getSamples(const std::vector<GeometricZAQObject*>& locators) const {
    // Locator 0 in cases A and B and locator 1 in A give the entries (0, A), (0, B), (1, A). Each
    // is a location of its own for samplePoints, so the points are shared out among those of one
    // case.
    std::vector<std::pair<size_t, std::vector<Place>>> places; // of each locator in each case
    for (size_t i = 0; i < locators.size(); ++i) {
        std::map<std::string, std::vector<Place>> ofCases;
        for (const Place& place : getPlaces(*locators[i], *this))
            ofCases[ZAQPath(place.domain).getParentPath()].push_back(place);
        for (auto& [path, ofCase] : ofCases)
            places.emplace_back(i, std::move(ofCase));
    }
    std::vector<Parts> parts;
    // parts[i][k] is the geometry of places[i].second[k]; the loop below relies on this to give
    // points back their domain and locator.
    for (const auto& [locator, ofCase] : places)
        std::ranges::transform(ofCase, std::back_inserter(parts.emplace_back()), &Place::geometry);
    std::vector<Points> points = samplePoints(parts);
    // Sized by locators, so one without points keeps its position with an empty list.
    std::vector<std::vector<Samples>> samples(locators.size());
    for (size_t i = 0; i < places.size(); ++i)
        for (size_t k = 0; k < points[i].size(); ++k)
            if (points[i][k])
                samples[places[i].first].push_back({places[i].second[k].domain, std::move(points[i][k])});
    return samples;
}

void PointCloudGeometricZAQObject::sampleLocations() {
    // The old geometry goes first: if samplePoints throws, the cloud is left with none.
    deleteAllGeometry();
    std::map<std::string, std::vector<GeometryAutoPtr>> samples; // by domain
    const std::vector<GeometricZAQObject*> locations = getGivenLocations(*this);
    const AvailableDomains available(*this);
    for (std::vector<Samples>& ofLocation : getSamples(locations))
        for (auto& [domain, points] : ofLocation)
            if (domain.empty() || available.contains(domain))
                samples[domain].push_back(std::move(points));

    // No list is empty here, since a domain enters the map together with its first points. Points
    // of a single location are used as they are; those of several become one group, as setGeometry
    // is called once for each domain.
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
        whole->setDomain(getOnlyDomain(domain));
        setGeometry(domain, std::move(whole));
    }
    explainIfEmpty(*this, locations,
                   UserMsg("'%1' finds no points on its locations.").arg(getValue("Locator Sampling Method")));
}

void buildPointCloud(GeometricZAQObject& cloud) {
    // An object of another class makes this cast throw std::bad_cast.
    dynamic_cast<PointCloudGeometricZAQObject&>(cloud).sampleLocations();
}

} // namespace yol
