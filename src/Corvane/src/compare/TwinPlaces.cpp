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

#include <atomic>

namespace yol {

namespace {

std::vector<Geometry*> findPartsOfTwin(const Geometry& part) {
    const std::string path = mapPathToOtherComparedCase(part.getName());
    GeometricZAQObject* const twin = path.empty() ? nullptr : GeometricZAQObject::find(path);
    return twin && twin->isA("region2d") ? twin->getGeometry() : std::vector<Geometry*>();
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

// Nearly: one that has a fin more is another shape, wherever the fin's sides may find a place.
bool haveSameArea(const Geometry& one, const Geometry& other) {
    constexpr double mostBetween = 0.02;
    const double area = one.getFaceAreas().getSum();
    return area > 0 && std::abs(other.getFaceAreas().getSum() - area) <= mostBetween * area;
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

MovedBoundary findOnMovedBoundary(const Geometry& part, const std::string& domain, bool mayGoOn) {
    constexpr double farthest = 0.02, rounding = 1e-5; // of the boundary
    const std::vector<Geometry*> others = findPartsOfTwin(part);
    const auto other = std::ranges::find(others, domain, &Geometry::getDomain);
    const auto* const nodes =
        other == others.end() ? nullptr : dynamic_cast<const VertexInterpolant*>((*other)->getInterpolant());
    if (!nodes || !haveSameArea(part, **other))
        return {};
    const TripletYOLVector &points = part.getVertices(), &outwards = part.getVertexNormals();
    const double size = part.getExtents().diagonal();
    // The sides of the faces at a round end are straight, and cut off a little of it.
    const auto isBesideEnd = [&](const Shape& face, const Triplet& way, const Triplet& normal) {
        constexpr float cutOff = 0.05f; // of a side that spans 20 degrees
        const Triplet corner = (*other)->getVertices()[size_t(face.getVertex(0))];
        float length = 0;
        for (int k = 1; k < face.getNumVertices(); ++k)
            length = std::max(length, ((*other)->getVertices()[size_t(face.getVertex(k))] - corner).length());
        return way.length() > std::max(rounding * size, double(cutOff * length)) &&
               std::abs(way.dot(normal)) < 0.7f * way.length();
    };
    (*other)->getFaceTree(); // before many threads ask
    const std::vector<Bend> bends = isFlat(**other) ? std::vector<Bend>() : findBends(**other);
    MovedBoundary found;
    found.places = TripletYOLVector(points.size());
    Triplet* const onWall = found.places.data();
    std::vector<HybridInterpolantData> places(points.size());
    std::atomic<bool> isEachThere = true;
    parallelFor(points.size(), 512, [&](size_t begin, size_t end) {
        Triplet place;
        for (size_t i = begin; i < end && isEachThere; ++i) {
            const Shape face =
                (*other)
                    ->findNearestFaceAgainst(-outwards[i], farthest * size, points[i], place, places[i].weights)
                    .shape;
            if (!face || (mayGoOn && isBesideEnd(face, place - points[i], outwards[i])))
                isEachThere = false;
            for (int k = 0; face && k < face.getNumVertices(); ++k)
                places[i].nodes.push_back(nodes->getInternalData(size_t(face.getVertex(k))));
            if (face)
                onWall[i] =
                    place + (bends.empty() ? Triplet() : findBulge(**other, face, place, places[i].weights, bends));
        }
    });
    if (!isEachThere)
        return {};
    found.way = std::make_unique<HybridInterpolant>();
    for (const HybridInterpolantData& place : places)
        found.way->pushVertex(place, domain);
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
