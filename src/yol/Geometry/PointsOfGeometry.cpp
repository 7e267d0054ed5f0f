/*
 * Supplies expressions with the values of variables at the vertices, faces or elements of a
 * geometry. A lookup goes through find, which takes means of the corners first for variables kept
 * there, then what was made before, the geometry's own values, a mean over the vertices, and last
 * a value for each domain. What is worked out here stays in made_, which owns it, so pointers and
 * columns stay valid between lookups. As a lookup may add to made_, two must not run at once on
 * the same object.
 */
#include "yol/Geometry/PointsOfGeometry.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

namespace yol {

namespace {

// Calls set(i, mean of value(vertex)) for each shape; UNDEFINED where a vertex has no value.
template <class Value, class Set>
void average(const std::vector<const ShapeSet*>& shapes, const std::optional<ValueCycle>& cycle, Value value, Set set) {
    // Shapes are numbered through all sets, so each set starts where the one before ended.
    size_t first = 0;
    for (const ShapeSet* part : shapes) {
        parallelFor(part->size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::span<const int> vertices = part->getVertices(i);
                double sum = 0;
                float low = FLT_MAX, high = -FLT_MAX;
                for (const int vertex : vertices) {
                    // One vertex without a value shows up in high, as UNDEFINED is greater than
                    // real values; the mean is then dropped below.
                    low = std::min(low, value(vertex));
                    high = std::max(high, value(vertex));
                }
                // Values more than half a cycle apart are taken as lying on both sides of its
                // joint. In a cycle from 0 to 360, 350 and 10 are 340 apart, so they count as 350
                // and 370; their mean 360 then goes back to 0.
                const bool isAcross = cycle && high - low > cycle->length() / 2;
                for (const int vertex : vertices)
                    sum += isAcross ? cycle->continued(value(vertex)) : value(vertex);
                // Without vertices this is 0 / 0. The test for empty below keeps it out of the
                // result, since high is still defined then.
                double mean = sum / static_cast<double>(vertices.size());
                if (isAcross && mean >= cycle->high)
                    mean -= cycle->length();
                set(first + i, isDefined(high) && !vertices.empty() ? static_cast<float>(mean) : UNDEFINED);
            }
        });
        first += part->size();
    }
}

// Those of all points; none when they lie in one.
std::vector<std::string> findSeveralDomains(const Geometry& geometry) {
    // Each domain is listed once and in a fixed order, on which findOfDomains relies when it
    // matches values to domains by index.
    std::vector<std::string> domains = geometry.getParentDomains();
    for (const Interpolant* way : geometry.getInterpolants())
        if (way != geometry.getInterpolant())
            for (const std::string& domain : way->getDomains())
                if (std::ranges::count(domains, domain) == 0)
                    domains.push_back(domain);
    return domains.size() > 1 ? domains : std::vector<std::string>();
}

} // namespace

PointsOfGeometry::~PointsOfGeometry() = default;

// The size is taken once, so the geometry must keep its number of vertices, faces and elements
// while this is in use.
PointsOfGeometry::PointsOfGeometry(Geometry& geometry, VarLocation location)
    : geometry_(geometry), location_(location),
      size_(location == VarLocation::Face      ? static_cast<size_t>(geometry.getNumFaces())
            : location == VarLocation::Element ? geometry.getNumElements()
                                               : geometry.getVertices().size()),
      keptAtCorners_(location == VarLocation::Face ? findVariablesKeptAtCorners(geometry)
                                                   : std::vector<std::string>()) {}

std::string PointsOfGeometry::findHomeDomain(const Geometry& geometry) {
    if (!geometry.getDomain().empty())
        return geometry.getDomain();
    const std::vector<std::string> sources = geometry.getParentDomains();
    return sources.empty() ? "" : sources.front();
}

std::map<std::string, UnitDimensions>
PointsOfGeometry::findNamesOfDomains(const Geometry& geometry, const std::vector<std::string>& expressions) {
    std::map<std::string, UnitDimensions> names;
    const auto usesOthers = [](const std::string& text) {
        return !ExpressionEvaluator::getExpressionsUsed(text).empty();
    };
    // Looking for domains is costly, so texts that use no other expressions end here.
    if (std::ranges::none_of(expressions, usesOthers)) // as most do, and there may be thousands of domains
        return names;
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    if (const std::vector<std::string> domains = findSeveralDomains(geometry); info && !domains.empty())
        for (const auto& [name, ofDomains] : info->getNamesOfDomains(domains))
            names[name] = ofDomains.dimensions;
    return names;
}

VarLocation PointsOfGeometry::findLocation(const Geometry& geometry, const std::vector<std::string>& expressions) {
    VariableLocationProviderIF* provider = GeometryAPI::instance()->getVariableLocationProvider();
    const VarLocation location =
        provider ? provider->getLocationForExpressions(geometry, expressions) : VarLocation::Vertex;
    // Callers get a real location in any case: Own, like a missing provider, means the vertices.
    return location == VarLocation::Own ? VarLocation::Vertex : location;
}

// A domain may know a variable and have no part in it, as a solid in the velocity.
bool PointsOfGeometry::fetch(const std::string& name) {
    const Variable* variable = find(name);
    // In a geometry without points it is enough that the variable is known, as no size could tell
    // more.
    return variable && (size_ == 0 || variable->getSize(VarType::Current, location_) > 0);
}

bool PointsOfGeometry::column(const std::string& name, int component, ExpressionColumn& column) {
    const Variable* variable = find(name);
    if (!variable)
        return false;
    const Variable::Description which{VarType::Current, location_};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable)) {
        const TripletYOLVector& list = vector->getTripletValues(which);
        // The three components lie next to each other: component 2 starts at float 2 and goes on
        // with 5 and 8. A negative component, for the whole vector, starts at the first. The
        // column points into the variable and copies nothing.
        column = {reinterpret_cast<const float*>(list.data()) + std::max(component, 0), 3, list.size()};
    } else {
        const FloatYOLVector& list = static_cast<const ScalarVariable*>(variable)->getFloatValues(which);
        column = {list.data(), list.stride(), list.size()};
    }
    // A variable with another number of values fails here, though column is already filled, so
    // callers must look at the result first.
    return column.count == size_;
}

const Variable* PointsOfGeometry::find(const std::string& name) {
    // For these the mean goes before the face values that the geometry may have itself. Once made,
    // it is found by findInPlace and not worked out again.
    const bool isKept = std::ranges::count(keptAtCorners_, name) > 0 && !made_.contains(name);
    const Variable* const mean = isKept ? findMean(name) : nullptr;
    return mean ? mean : findInPlace(name);
}

const Variable* PointsOfGeometry::findInPlace(const std::string& name) {
    if (const auto mean = made_.find(name); mean != made_.end())
        return mean->second.get();
    const Variable* own = geometry_.getVariable(name, false, location_);
    const bool isAtVertices = location_ == VarLocation::Vertex;
    // Away from the vertices, values that are all undefined count as none, so that a mean can take
    // their place. If there is no mean either, the variable is still returned, and fetch and
    // column check its size.
    const bool hasValues = own && own->getSize(VarType::Current, location_) == size_ &&
                           (isAtVertices || isDefined(own->getMin(VarType::Current, location_)));
    const Variable* mean = isAtVertices || hasValues ? nullptr : findMean(name);
    return mean ? mean : own ? own : findOfDomains(name);
}

const Variable* PointsOfGeometry::findMean(const std::string& name) {
    const Variable* atVertices = isShareOfPlace(name) ? nullptr : geometry_.getVariable(name);
    // average reads by vertex number, so each vertex needs a value.
    if (!atVertices || atVertices->getSize() != geometry_.getVertices().size())
        return nullptr;
    const std::vector<const ShapeSet*> shapes =
        location_ == VarLocation::Face ? geometry_.getFaceSets() : geometry_.getElementSets();
    // Added only after the checks, as an empty entry would be found as null from then on. Callers
    // look in made_ first: making the same name twice would destroy a variable to which others may
    // still point.
    std::unique_ptr<Variable>& mean = made_[name];
    if (const auto* vector = dynamic_cast<const VectorVariable*>(atVertices)) {
        const TripletYOLVector& list = vector->getTripletValues();
        TripletYOLVector values(size_);
        for (size_t c = 0; c < 3; ++c)
            average(
                shapes, std::nullopt, [&](int vertex) { return list[static_cast<size_t>(vertex)][c]; },
                [&](size_t i, float value) { values[i][c] = value; });
        // The mean of vectors that differ in direction is too short, so it is stretched to the
        // mean length. (3, 4, 0) and (3, -4, 0) average to (3, 0, 0) and become (5, 0, 0). Vectors
        // that cancel out have no direction left and stay 0.
        if (std::ranges::count(keptAtCorners_, name) > 0) // an isosurface has one length of it
            average(
                shapes, std::nullopt, [&](int vertex) { return list[static_cast<size_t>(vertex)].length(); },
                [&](size_t i, float length) {
                    if (const float own = values[i].length(); !values[i].isUndefined() && own > 0)
                        values[i] *= length / own;
                });
        mean = std::make_unique<VectorVariable>(std::move(values), VarType::Expression, location_);
    } else {
        const FloatYOLVector& list = static_cast<const ScalarVariable*>(atVertices)->getFloatValues();
        FloatYOLVectorConcrete values(size_);
        average(
            shapes, findCycle(atVertices), [&](int vertex) { return list[static_cast<size_t>(vertex)]; },
            [&](size_t i, float value) { values[i] = value; });
        mean = std::make_unique<ScalarVariable>(std::move(values), VarType::Expression, location_);
    }
    return mean.get();
}

const Variable* PointsOfGeometry::findOfDomains(const std::string& name) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const std::vector<std::string> domains =
        location_ == VarLocation::Vertex ? findSeveralDomains(geometry_) : std::vector<std::string>();
    if (!info || domains.empty())
        return nullptr;
    // Must be asked with the same list that is indexed below: values[i] belongs to domains[i].
    const auto names = info->getNamesOfDomains(domains);
    const auto found = names.find(name);
    if (found == names.end())
        return nullptr;
    std::map<std::string, float> ofDomains;
    for (size_t i = 0; i < domains.size(); ++i)
        ofDomains[domains[i]] = found->second.values[i];

    FloatYOLVectorConcrete values(size_);
    // UNDEFINED also marks points that are still open. The interpolants take turns, and the first
    // that knows the domain of a point settles it; points in no domain stay undefined.
    std::ranges::fill(values, UNDEFINED);
    for (const Interpolant* way : geometry_.getInterpolants()) {
        std::vector<float> ofWay;
        // Domain numbers count within one interpolant, so each needs its own list of values.
        for (const std::string& domain : way->getDomains())
            ofWay.push_back(ofDomains.at(domain));
        parallelFor(std::min(size_, way->size()), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const int domain = way->getDomainNumber(i); domain >= 0 && !isDefined(values[i]))
                    values[i] = ofWay[static_cast<size_t>(domain)];
        });
    }
    std::unique_ptr<Variable>& made = made_[name];
    made = std::make_unique<ScalarVariable>(std::move(values), VarType::Expression, location_);
    return made.get();
}

} // namespace yol
