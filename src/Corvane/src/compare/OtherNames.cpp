/*
 * Tells whether a place in one compared case lies in something else in the other, and finds the
 * domains of the other case that fit into given ones. For the first, liesInOthers takes sample
 * points from the place, gathers what the case of the twins has besides these twins, and counts
 * the points that lie on such walls or in such domains. The second goes by extents alone. Both
 * draw their candidates from findDomainsOfCase.
 */
#include "Corvane/src/compare/OtherNames.h"

#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/PointsOfGeometry.h"

#include <set>

namespace yol {

namespace {

constexpr float rounding = 1e-3f; // of the size of a place

Names findDomainsOfCase(const std::string& alias, const std::string& oneKind) {
    Names domains = getAvailableDomains(alias);
    std::erase_if(domains, [&](const std::string& path) {
        // Paths without a mesh go here, so callers use what getGeometry returns for the others
        // without a check.
        return !DataStorage::instance()->getGeometry(path) || !areOfOneKind(oneKind, path);
    });
    return domains;
}

struct Middles {
    TripletYOLVector places;
    // Stays empty for elements. countOn reads it by the index of the place, so it needs parts
    // without elements.
    std::vector<Triplet> normals{}; // of faces
};

// Of its elements, or else of its faces. Of a large place, some from all over it tell.
Middles findMiddles(const std::vector<Geometry*>& place) {
    constexpr size_t enough = 1 << 12;
    std::vector<Triplet> middles, normals;
    for (const Geometry* part : place) {
        const bool hasElements = part->getNumElements() > 0;
        const size_t count = hasElements ? part->getNumElements() : size_t(part->getNumFaces());
        // Shares the samples among the parts: two parts of 10000 elements each get a step of 1 +
        // 20000 / 4096 = 5, about 2000 samples from each. Each set starts at its first shape, so
        // small ones count too.
        const size_t step = 1 + count * place.size() / enough;
        const TripletYOLVector& vertices = part->getVertices();
        for (const ShapeSet* set : hasElements ? part->getElementSets() : part->getFaceSets())
            for (size_t i = 0; i < set->size(); i += step) {
                const Shape shape = (*set)[i];
                middles.push_back(shape.calcCentroid(vertices));
                // A face without a normal gets a zero vector, which keeps the normals in step with
                // the middles.
                if (!hasElements)
                    normals.emplace_back(FacePolygon(shape, vertices).normal().value_or(TripletD()));
            }
    }
    TripletYOLVector places(middles.size());
    std::ranges::copy(middles, places.begin());
    return {std::move(places), std::move(normals)};
}

std::set<std::string> findBoundaries(const std::vector<Geometry*>& place) {
    std::set<std::string> paths;
    for (Geometry* part : place)
        for (const Geometry* boundary : findBoundariesUnder(*part))
            if (boundary->getNumElements() == 0 && !comparedCaseAliasOfPath(boundary->getName()).empty())
                paths.insert(boundary->getName());
    return paths;
}

size_t countIn(const Names& domains, const TripletYOLVector& points) {
    // No domains means no interpolant, and the loop below then counts nothing.
    const std::unique_ptr<ExternalInterpolant> way =
        domains.empty() ? nullptr : DomainGeometryBase::makeExternalInterpolant(points, domains);
    size_t count = 0;
    for (size_t i = 0; way && i < points.size(); ++i)
        count += way->getDomainNumber(i) >= 0;
    return count;
}

// Where two walls meet at an edge, neither lies on the other.
size_t countOn(const std::vector<const Geometry*>& boundaries, const Middles& middles) {
    // For middles spread over a diagonal of 2, a wall counts up to 0.002 away.
    const double near = rounding * getExtents(middles.places).diagonal();
    Triplet place;
    std::vector<float> weights;
    size_t count = 0;
    for (size_t i = 0; i < middles.places.size(); ++i)
        count += std::ranges::any_of(boundaries, [&](const Geometry* boundary) {
            return bool(
                boundary->findNearestFaceAgainst(-middles.normals[i], near, middles.places[i], place, weights).shape);
        });
    return count;
}

// Whether some of a place lies in the case of its twins in something else.
bool liesInOthers(const std::vector<Geometry*>& place, const std::vector<Geometry*>& twins) {
    constexpr double some = 0.01;
    const std::string home = PointsOfGeometry::findHomeDomain(*twins.front());
    Names domains = findDomainsOfCase(comparedCaseAliasOfPath(home), home);
    const Middles middles = findMiddles(place);
    // Of 4000 samples more than 40 must lie elsewhere, so a few strays at a border don't tell.
    // Without samples the answer is no.
    const auto isSome = [&](size_t count) { return double(count) > some * double(middles.places.size()); };
    // Twins with boundaries are compared by walls. The domains stay complete here, as another wall
    // of the twins' own domain is something else, too.
    if (const std::set<std::string> own = findBoundaries(twins); !own.empty()) {
        std::vector<const Geometry*> others;
        for (const std::string& domain : domains)
            std::ranges::copy_if(DataStorage::instance()->getDomainBoundaryGeometries(domain),
                                 std::back_inserter(others),
                                 [&](const Geometry* boundary) { return !own.contains(boundary->getName()); });
        return isSome(countOn(others, middles));
    }
    // The twins' own domains must go first, or a place that lies just where its twin does would
    // count as elsewhere.
    for (const Geometry* twin : twins)
        std::erase(domains, PointsOfGeometry::findHomeDomain(*twin));
    return isSome(countIn(domains, middles.places));
}

} // namespace

// Asked both ways, as a small place may lie wholly in a large one of which it fills hardly
// anything. Neither list may be empty: the first twin tells the case to search.
bool isCalledOtherwise(const std::vector<Geometry*>& inFirst, const std::vector<Geometry*>& inSecond) {
    return liesInOthers(inFirst, inSecond) || liesInOthers(inSecond, inFirst);
}

std::vector<Geometry*> findDomainsInPlace(const std::vector<Geometry*>& domains) {
    if (domains.empty())
        return {};
    Extents place;
    for (const Geometry* domain : domains)
        place.add(domain->getExtents());
    // With a diagonal of 10, a mesh may stick out by 0.01 at each side.
    const float slack = rounding * place.diagonal();
    const std::string home = domains.front()->getDomain();
    std::vector<Geometry*> found;
    for (const std::string& path : findDomainsOfCase(getOtherAlias(home), home)) {
        Geometry* const mesh = DataStorage::instance()->getGeometry(path);
        const Extents& extents = mesh->getExtents();
        const auto isWithin = [&](size_t axis) {
            return extents.min[axis] >= place.min[axis] - slack && extents.max[axis] <= place.max[axis] + slack;
        };
        // Only the box around all the domains counts, so a mesh in a gap between them is found as
        // well.
        if (isWithin(0) && isWithin(1) && isWithin(2))
            found.push_back(mesh);
    }
    return found;
}

} // namespace yol
