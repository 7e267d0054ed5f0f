#include "Corvane/src/structure/MetalBehind.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

FloatYOLVectorConcrete takeOwn(Geometry& wall) {
    return takeFromWall("Temperature", wall, VarType::Hybrid);
}

// Whether the results have the temperature of the wall itself, not only of the cells beside it.
bool isKnownAt(Geometry& wall) {
    DataStorage& store = *DataStorage::instance();
    const DomainGeometry* mesh = store.getDomainGeometry(wall.getDomain());
    TROVDIImp* results = OpenCases::getDI(wall.getDomain(), "");
    const Variable* field = mesh && results ? store.getGeometry(wall.getDomain())->getVariable("Temperature") : nullptr;
    if (!field || field->getElementSetNames().empty())
        return true;
    std::set<std::string> known;
    for (const BoundaryFaces& faces : BoundaryFaces::find(*mesh, *results))
        if (SetValues(*field, VarLocation::Face, faces.getName()).size() > 0)
            known.insert(faces.getBoundary());
    return std::ranges::all_of(findBoundariesUnder(wall),
                               [&](const Geometry* part) { return known.contains(part->getName()); });
}

// The boundaries of the solids in the case of a fluid.
std::vector<Geometry*> findMetal(const std::string& fluid) {
    std::vector<Geometry*> parts;
    const ObjectDB& objects = *ObjectDB::instance();
    const ZAQObject* domain = objects.getObjectByPath(fluid);
    if (!domain || PostGeometryVariableProvider::isSolid(fluid))
        return parts;
    for (ZAQObject* object : objects.getObjectsByType(domain->getParentPath(), "BOUNDARY")) {
        auto& boundary = dynamic_cast<GeometricZAQObject&>(*object);
        for (const std::string& other : boundary.getDomainNameList())
            if (Geometry* part = PostGeometryVariableProvider::isSolid(other) ? boundary.getGeometry(other) : nullptr)
                parts.push_back(part);
    }
    return parts;
}

constexpr double reach = 0.25; // of the size of a face: two meshes may divide a bent wall differently

// The vertices of those faces of a wall that have their middle on the metal. Where that ends, others have none behind.
std::vector<char> findVerticesOn(const Geometry& metal, const Geometry& wall) {
    std::vector<char> areOnMetal(wall.getVertices().size());
    const TripletYOLVector& normals = wall.getFaceNormals();
    size_t first = 0;
    for (const ShapeSet* faces : wall.getFaceSets()) {
        std::vector<char> isOnMetal(faces->size());
        parallelFor(faces->size(), 512, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                const Triplet middle = (*faces)[i].calcCentroid(wall.getVertices()), &outwards = normals[first + i];
                const double size = (*faces)[i].lengthScale(wall.getVertices());
                Triplet place;
                if (!metal.findNearestFaceAgainst(outwards, reach * size, middle, place, weights).isValid())
                    continue;
                const Triplet way = place - middle;
                const double gap = std::abs(outwards.dot(way));
                isOnMetal[i] = (way - outwards * outwards.dot(way)).length() <= 0.5 * gap + 0.01 * size;
            }
        });
        for (size_t i = 0; i < isOnMetal.size(); ++i)
            for (const int vertex : faces->getVertices(i))
                areOnMetal[size_t(vertex)] |= isOnMetal[i];
        first += faces->size();
    }
    return areOnMetal;
}

float interpolate(const Shape& face, const std::vector<float>& weights, const FloatYOLVector& values) {
    double sum = 0;
    for (int k = 0; k < face.getNumVertices(); ++k) {
        const float value = values[size_t(face.getVertex(k))];
        if (!isDefined(value))
            return UNDEFINED;
        sum += double(weights[size_t(k)]) * value;
    }
    return float(sum);
}

} // namespace

FloatYOLVectorConcrete takeTemperaturesOfMetal(Geometry& wall) {
    FloatYOLVectorConcrete temperatures = takeOwn(wall);
    std::vector<Geometry*> metal = findMetal(wall.getDomain());
    if (!metal.empty() && isKnownAt(wall))
        std::erase_if(metal, [](Geometry* part) { return !isKnownAt(*part); });
    if (metal.empty())
        return temperatures;
    const TripletYOLVector &places = wall.getVertices(), &normals = wall.getVertexNormals();
    const FloatYOLVector& areas = wall.getVertexAreas();
    std::vector<double> distances(places.size()); // from the nearest metal
    for (size_t i = 0; i < distances.size(); ++i)
        distances[i] = reach * std::sqrt(double(areas[i]));
    for (Geometry* part : metal) {
        part->getFaceTree(); // made before several threads search it
        const std::vector<char> areOnMetal = findVerticesOn(*part, wall);
        if (std::ranges::count(areOnMetal, 0) == std::ssize(areOnMetal))
            continue;
        const FloatYOLVectorConcrete values = takeOwn(*part);
        parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                Triplet place;
                const Shape face =
                    areOnMetal[i]
                        ? part->findNearestFaceAgainst(normals[i], distances[i], places[i], place, weights).shape
                        : Shape();
                if (const float value = face ? interpolate(face, weights, values) : UNDEFINED; isDefined(value)) {
                    temperatures[i] = value;
                    distances[i] = (place - places[i]).length();
                }
            }
        });
    }
    return temperatures;
}

FloatYOLVectorConcrete takeTemperaturesUnderFilm(Geometry& wall) {
    return isKnownAt(wall) ? takeOwn(wall) : takeTemperaturesOfMetal(wall);
}

} // namespace yol
