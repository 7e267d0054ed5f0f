#include "Corvane/src/compare/TwinPlaces.h"

#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

std::vector<Geometry*> findParts(const std::string& path) {
    GeometricZAQObject* const object = path.empty() ? nullptr : GeometricZAQObject::find(path);
    return object && object->isA("region2d") ? object->getGeometry() : std::vector<Geometry*>();
}

std::vector<Geometry*> findPartsOfTwin(const Geometry& part) {
    return findParts(mapPathToOtherComparedCase(part.getName()));
}

bool haveSameNodes(const Geometry& one, const Geometry& other) {
    const auto* const nodes = dynamic_cast<const VertexInterpolant*>(one.getInterpolant());
    const auto* const others = dynamic_cast<const VertexInterpolant*>(other.getInterpolant());
    const std::string mode = findComparison()->getValue("Same Mesh Detection Mode");
    return nodes && others && std::ranges::equal(nodes->getNodes(), others->getNodes()) &&
           (mode == "Same Mesh" ||
            (mode == "Auto Detect" && std::ranges::equal(one.getVertices(), other.getVertices())));
}

bool haveSameFaces(const Geometry& one, const Geometry& other) {
    return std::ranges::equal(one.getFaceSets(), other.getFaceSets(), [](const ShapeSet* a, const ShapeSet* b) {
        return a->getType() == b->getType() && a->size() == b->size() &&
               a->getNumVertexEntries() == b->getNumVertexEntries() &&
               std::equal(a->vertices(), a->vertices() + a->getNumVertexEntries(), b->vertices());
    });
}

constexpr double ofOtherShape = 0.02; // of the area: a wall that has so much more is another one

double getArea(const std::vector<Geometry*>& parts) {
    double area = 0;
    for (const Geometry* part : parts)
        area += part->getFaceAreas().getSum();
    return area;
}

// Nearly: one that has a fin more is another shape, wherever the fin's sides may find a place.
bool isSameArea(double one, double other) {
    return one > 0 && std::abs(other - one) <= ofOtherShape * std::max(one, other);
}

struct PartInDomain {
    std::string domain;
    const Geometry* surface;
    const VertexInterpolant* toDomain;

    HybridInterpolantData getNodes(const Shape& face, const std::vector<float>& weights) const {
        HybridInterpolantData data{{}, weights};
        for (int k = 0; k < face.getNumVertices(); ++k)
            data.nodes.push_back(toDomain->getInternalData(size_t(face.getVertex(k))));
        return data;
    }
};

// In the order of the domains.
std::vector<PartInDomain> findPartsIn(const Names& domains, const std::vector<Geometry*>& parts) {
    std::vector<PartInDomain> found;
    for (const std::string& domain : domains)
        if (const auto part = std::ranges::find(parts, domain, &Geometry::getDomain); part != parts.end())
            if (const auto* nodes = dynamic_cast<const VertexInterpolant*>((*part)->getInterpolant()))
                found.push_back({domain, *part, nodes});
    return found;
}

// Where a surface looks at its points. No face looks the mean way of those at a sharp edge: there it is that of one.
TripletYOLVector findLooks(const Geometry& surface) {
    constexpr float sharp = 0.5f;
    TripletYOLVector looks = surface.getVertexNormals();
    std::vector<std::pair<float, Triplet>> nearest(looks.size(), {-1.f, Triplet()});
    size_t face = 0;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++face)
            for (const int vertex : set->getVertices(i)) {
                const Triplet& normal = surface.getFaceNormals()[face];
                const float along = normal.dot(looks[size_t(vertex)]);
                if (along > nearest[size_t(vertex)].first)
                    nearest[size_t(vertex)] = {along, normal};
            }
    for (size_t i = 0; i < nearest.size(); ++i)
        if (nearest[i].first < sharp)
            looks[i] = nearest[i].second;
    return looks;
}

// A place on a surface. The sides of the faces at a round end are straight, and cut off a little of it.
bool isBesideEnd(const Geometry& surface, const Shape& face, const Triplet& way, const Triplet& normal) {
    constexpr float cutOff = 0.05f, rounding = 1e-5f; // of a side that spans 20 degrees, and of the surface
    const Triplet corner = surface.getVertices()[size_t(face.getVertex(0))];
    float length = 0;
    for (int k = 1; k < face.getNumVertices(); ++k)
        length = std::max(length, (surface.getVertices()[size_t(face.getVertex(k))] - corner).length());
    return way.length() > std::max(rounding * surface.getExtents().diagonal(), cutOff * length) &&
           std::abs(way.dot(normal)) < 0.7f * way.length();
}

// Where boundaries meet, each has its own values.
std::unique_ptr<ValueOwners> findOwnersAt(const Geometry& part) {
    const std::vector<Geometry*> others = findPartsOfTwin(part);
    if (std::ranges::none_of(others, &Geometry::hasOwnValues))
        return nullptr;
    const SurfaceMapping mapping(part.getVertices(), others, {.usesLayer = true, .layerTolerance = -25});
    auto owners = std::make_unique<ValueOwners>();
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        mapping.interpolant.getInternalData(i, data, domain);
        const auto owner = std::ranges::find(others, domain, &Geometry::getDomain);
        if (owner == others.end()) {
            owners->addOwnerless(1);
            continue;
        }
        const size_t offsets[] = {0, data.nodes.size()};
        owners->add(**owner, offsets, data.nodes, std::vector<double>(data.weights.begin(), data.weights.end()));
    }
    return owners;
}

// From a place in a face to the round wall for which it stands: half the way to the planes that touch this one at the
// corners. At an edge the wall goes on as it does beside it.
Triplet findBulge(const Geometry& surface, const Shape& face, const Triplet& place, std::span<const float> weights,
                  const std::vector<Bend>& bends) {
    constexpr float smooth = 0.9f;
    const int count = face.getNumVertices();
    const auto vertexAt = [&](int corner) { return size_t(face.getVertex(corner % count)); };
    const auto pointAt = [&](int corner) { return surface.getVertices()[vertexAt(corner)]; };
    Triplet outwards = (pointAt(count / 2) - pointAt(0)).cross(pointAt(count - 1) - pointAt(1));
    outwards.normalize();
    const auto isSmooth = [&](int corner) { return bends[vertexAt(corner)].normal.dot(outwards) > smooth; };
    Triplet bulge;
    for (int k = 0; k < count; ++k)
        for (const int like : {k, k + 1, k + count - 1})
            if (isSmooth(like)) {
                const Triplet& normal = bends[vertexAt(like)].normal;
                bulge += normal * (weights[size_t(k)] / 2 * normal.dot(pointAt(k) - place));
                break;
            }
    return bulge;
}

constexpr const char* ofShape[] = {"Normal", "Length", "Area", "Volume"};

bool isOfShape(const std::string& variable) {
    return std::ranges::count(ofShape, variable) > 0 || (variable.size() == 8 && variable.starts_with("Normal "));
}

} // namespace

bool isFormula(const std::string& variable) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    return info && !info->getVariableExpressions(variable).empty();
}

Geometry* findTwinPart(const Geometry& part) {
    const std::string domain = mapPathToOtherComparedCase(part.getDomain());
    for (Geometry* twin : findPartsOfTwin(part))
        if (twin->getDomain() == domain && haveSameNodes(part, *twin) && haveSameFaces(part, *twin))
            return twin;
    return nullptr;
}

std::unique_ptr<Geometry> makeTwinOfPart(const Geometry& part, const Interpolant::Rename& rename) {
    auto twin = std::make_unique<Geometry>(part);
    twin->setName(""); // no object answers for it
    twin->setDomain(rename(part.getDomain()));
    std::vector<Interpolant*> ways = twin->getInterpolants();
    std::ranges::copy(twin->getFaceInterpolants(), std::back_inserter(ways));
    if (Interpolant* toElements = twin->getInterpolant(ElementInterpolant::name))
        ways.push_back(toElements);
    for (Interpolant* way : ways)
        way->changeMeshes(rename);
    if (const ValueOwners* owners = twin->getValueOwners()) {
        auto others = std::make_unique<ValueOwners>(*owners);
        others->exchange(findTwinPart);
        twin->setValueOwners(std::move(others));
    }
    return twin;
}

std::unique_ptr<Geometry> makeTwinOfPoints(const Geometry& part, std::unique_ptr<Interpolant> toOthers) {
    auto twin = std::make_unique<Geometry>(part);
    twin->setName("");
    twin->setDomain(toOthers->getDomains().size() == 1 ? toOthers->getDomains().front() : "");
    twin->setInterpolant(std::move(toOthers));
    twin->setValueOwners(findOwnersAt(part));
    return twin;
}

MovedBoundary findOnMovedBoundary(const Geometry& part, const Names& domains) {
    constexpr double farthest = 0.02; // of the boundary
    constexpr float nearer = 0.99f;   // where two domains meet, each keeps its own end
    const std::vector<Geometry*> others = findPartsOfTwin(part);
    const std::vector<PartInDomain> walls = findPartsIn(domains, others);
    if (walls.empty() || walls.front().domain != domains.front())
        return {};
    const Geometry& own = *walls.front().surface;
    const double area = part.getFaceAreas().getSum();
    if (!isSameArea(area, own.getFaceAreas().getSum()) &&
        !isSameArea(getArea(findParts(part.getName())), getArea(others))) // the domains may meet elsewhere
        return {};
    for (const PartInDomain& wall : walls)
        wall.surface->getFaceTree(); // before many threads ask
    const std::vector<Bend> bends = isFlat(own) ? std::vector<Bend>() : findBends(own);
    const TripletYOLVector &points = part.getVertices(), looks = findLooks(part);
    const double limit = farthest * part.getExtents().diagonal();
    MovedBoundary found;
    found.places = TripletYOLVector(points.size());
    std::ranges::fill(found.places, Triplet::undefined());
    Triplet* const onWall = found.places.data();
    std::vector<HybridInterpolantData> places(points.size());
    std::vector<const PartInDomain*> wallOf(points.size());
    parallelFor(points.size(), 512, [&](size_t begin, size_t end) {
        Triplet place;
        std::vector<float> weights;
        for (size_t i = begin; i < end; ++i) {
            double reach = limit;
            for (const PartInDomain& wall : walls) {
                const Shape face =
                    wall.surface->findNearestFaceAgainst(-looks[i], reach, points[i], place, weights).shape;
                if (!face)
                    continue;
                wallOf[i] = &wall;
                places[i] = wall.getNodes(face, weights);
                const bool isRound = wall.surface == &own && !bends.empty();
                onWall[i] = place + (isRound ? findBulge(own, face, place, weights, bends) : Triplet());
                const Triplet way = place - points[i];
                if (!isBesideEnd(*wall.surface, face, way, looks[i]))
                    break;
                reach = nearer * way.length();
            }
        }
    });
    double missing = 0;
    for (size_t i = 0; i < points.size(); ++i)
        missing += wallOf[i] ? 0 : part.getVertexAreas()[i];
    if (missing > ofOtherShape * area)
        return {};
    found.way = std::make_unique<HybridInterpolant>();
    for (size_t i = 0; i < points.size(); ++i)
        found.way->pushVertex(places[i], wallOf[i] ? wallOf[i]->domain : "");
    return found;
}

std::unique_ptr<Geometry> makeTwinOfMoved(const Geometry& part, const MovedBoundary& there) {
    std::unique_ptr<Geometry> twin = makeTwinOfPoints(part, there.way->clone());
    twin->getVertices() = there.places;
    twin->clearCache();
    return twin;
}

std::unique_ptr<Geometry> makeTwinOfNodes(const Geometry& mesh, std::unique_ptr<Interpolant> toOthers) {
    auto twin = std::make_unique<Geometry>();
    twin->getVertices() = mesh.getVertices();
    twin->setDomain(toOthers->getDomains().size() == 1 ? toOthers->getDomains().front() : "");
    twin->setInterpolant(std::move(toOthers));
    return twin;
}

void takeShape(Geometry& place, Geometry& twin, const std::string& formula) {
    if (!PointsOfGeometry::isMadeOf(formula, isOfShape))
        return;
    for (const char* name : ofShape)
        if (const Variable* own = place.getVariable(name))
            twin.addVariable(own->clone(), VarLocation::Vertex);
}

void turnNormals(Geometry& part, Geometry& twin, const std::string& formula) {
    constexpr float least = 0.5f; // of its area: beyond the other one's end nothing is left of a face
    const VectorVariable* const own = isOfShape(formula) || PointsOfGeometry::isMadeOf(formula, isOfShape)
                                          ? part.getVectorVariable("Normal")
                                          : nullptr;
    if (!own)
        return;
    TripletYOLVector normals = own->getTripletValues();
    for (size_t i = 0; i < normals.size(); ++i)
        if (twin.getVertexAreas()[i] > least * part.getVertexAreas()[i])
            normals[i] += twin.getVertexNormals()[i] - part.getVertexNormals()[i];
    twin.makeSystemVariable("Normal", std::move(normals), VarLocation::Vertex);
}

} // namespace yol
