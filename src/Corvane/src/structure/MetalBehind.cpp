/*
 * Finds the values a structural solver needs at the vertices of a wall, where the better ones may
 * stand on the opposite side, in metal behind a fluid or in fluid before metal. Temperatures start
 * as the wall's own, then given ones and those of facing metal replace them. For heat it goes the
 * other way: a solid takes from the fluid what it lacks itself. The search across goes by
 * geometry, within a fraction of the size of a face, since the two meshes need not match. Metal
 * whose results hold temperatures in cells alone has them extended to its surface first.
 */
#include "Corvane/src/structure/MetalBehind.h"

#include "Corvane/src/sides/BoundaryValues.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <unordered_map>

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
    // Without a mesh, open results or a field with element sets there is nothing to look through.
    // The values then count as known and are taken as they stand, without an extension.
    if (!field || field->getElementSetNames().empty())
        return true;
    std::set<std::string> known;
    for (const BoundaryFaces& faces : BoundaryFaces::find(*mesh, *results))
        if (SetValues(*field, VarLocation::Face, faces.getName()).size() > 0)
            known.insert(faces.getBoundary());
    // A wall of several boundaries needs face values on all of them: with two out of three the
    // answer is false, and callers treat the whole wall as unknown.
    return std::ranges::all_of(findBoundariesUnder(wall),
                               [&](const Geometry* part) { return known.contains(part->getName()); });
}

// At the vertices of a wall of metal. The results may have no more than the cells behind it, from which the temperature
// goes on to the surface by conduction.
FloatYOLVectorConcrete takeFromSurface(Geometry& wall) {
    FloatYOLVectorConcrete temperatures = takeOwn(wall);
    // An empty vector means that nothing is to change, so the loop below does not run. Vertices
    // that the extension leaves undefined keep their own value.
    const std::vector<float> extended = isKnownAt(wall) ? std::vector<float>() : extendToWall(wall, "Temperature");
    for (size_t i = 0; i < extended.size(); ++i)
        if (isDefined(extended[i]))
            temperatures[i] = extended[i];
    return temperatures;
}

// The boundaries of the solids in the case of a fluid, or of the fluids in that of a solid.
std::vector<Geometry*> findOthers(const std::string& domain) {
    std::vector<Geometry*> parts;
    const ObjectDB& objects = *ObjectDB::instance();
    const ZAQObject* own = objects.getObjectByPath(domain);
    if (!own)
        return parts;
    const bool isSolid = PostGeometryVariableProvider::isSolid(domain);
    // Only boundaries under the parent of this domain are looked at. One boundary may belong to
    // several domains, and gives a part for each that is of the opposite kind.
    for (ZAQObject* object : objects.getObjectsByType(own->getParentPath(), "BOUNDARY")) {
        auto& boundary = dynamic_cast<GeometricZAQObject&>(*object);
        for (const std::string& other : boundary.getDomainNameList())
            if (PostGeometryVariableProvider::isSolid(other) != isSolid)
                if (Geometry* part = boundary.getGeometry(other))
                    parts.push_back(part);
    }
    return parts;
}

constexpr double reach = 0.25; // of the size of a face: two meshes may divide a bent wall differently

// The vertices of those faces of a wall that have their middle on the other side. Where that ends, others have none
// behind.
std::vector<char> findVerticesOn(const Geometry& other, const Geometry& wall) {
    std::vector<char> areOnOther(wall.getVertices().size());
    const TripletYOLVector& normals = wall.getFaceNormals();
    // The normals run on through the face sets, so this counts the faces of the sets before the
    // present one.
    size_t first = 0;
    for (const ShapeSet* faces : wall.getFaceSets()) {
        // Chars rather than vector<bool>, whose packed bits threads could not write side by side.
        // The vertices are marked after the threads are done, because neighbouring faces share
        // them.
        std::vector<char> isOnOther(faces->size());
        parallelFor(faces->size(), 512, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                const Triplet middle = (*faces)[i].calcCentroid(wall.getVertices()), &outwards = normals[first + i];
                const double size = (*faces)[i].lengthScale(wall.getVertices());
                Triplet place;
                if (!other.findNearestFaceAgainst(outwards, reach * size, middle, place, weights).isValid())
                    continue;
                const Triplet way = place - middle;
                const double gap = std::abs(outwards.dot(way));
                // The nearest point may lie aside of the middle by half the gap and a hundredth of
                // the size. For a size of 4 and a gap of 0.4 that is 0.2 + 0.04 = 0.24. A point
                // 0.5 aside means that the other side ends before the middle, so the face does not
                // count.
                isOnOther[i] = (way - outwards * outwards.dot(way)).length() <= 0.5 * gap + 0.01 * size;
            }
        });
        // One such face is enough for a vertex, so those on the rim of the overlap are included.
        for (size_t i = 0; i < isOnOther.size(); ++i)
            for (const int vertex : faces->getVertices(i))
                areOnOther[size_t(vertex)] |= isOnOther[i];
        first += faces->size();
    }
    return areOnOther;
}

// One undefined corner makes the result undefined, whatever its weight, as the sum of the others
// would come out too small.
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

// Gives the vertices of a wall what the nearest of these parts have against it. take(part) gives that.
template <class F>
void takeFromOthers(Geometry& wall, const std::vector<Geometry*>& others, F take, FloatYOLVectorConcrete& values) {
    const TripletYOLVector &places = wall.getVertices(), &normals = wall.getVertexNormals();
    const FloatYOLVector& areas = wall.getVertexAreas();
    std::vector<double> distances(places.size()); // from the nearest one
    // The search starts from a quarter of the vertex's own length: an area of 4 gives 0.25 * 2 =
    // 0.5. A part found at 0.3 lowers the limit to 0.3, so a later one has to be no farther away
    // to replace its value.
    for (size_t i = 0; i < distances.size(); ++i)
        distances[i] = reach * std::sqrt(double(areas[i]));
    for (Geometry* part : others) {
        part->getFaceTree(); // made before several threads search it
        const std::vector<char> areOnPart = findVerticesOn(*part, wall);
        // A part that no face of the wall lies on has nothing to give, so take is not called for
        // it.
        if (std::ranges::count(areOnPart, 0) == std::ssize(areOnPart))
            continue;
        const FloatYOLVectorConcrete ofPart = take(*part);
        parallelFor(places.size(), 512, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                Triplet place;
                const Shape face =
                    areOnPart[i]
                        ? part->findNearestFaceAgainst(normals[i], distances[i], places[i], place, weights).shape
                        : Shape();
                // The limit shrinks only along with a defined value. A near part without one
                // therefore does not keep a farther part from giving its own, and a vertex that
                // finds nothing keeps what the caller put there.
                if (const float value = face ? interpolate(face, weights, ofPart) : UNDEFINED; isDefined(value)) {
                    values[i] = value;
                    distances[i] = (place - places[i]).length();
                }
            }
        });
    }
}

float findGivenTemperature(Geometry& boundary) {
    const TROVDIImp* results = OpenCases::getDI(boundary.getDomain(), "");
    const std::string given = results ? results->getSetting("Temperature at " + boundary.getName()) : "";
    // The setting counts only where the results lack the temperature at the boundary itself;
    // values on its faces come before it.
    return given.empty() || isKnownAt(boundary) ? UNDEFINED : std::stof(given);
}

} // namespace

FloatYOLVectorConcrete takeGivenTemperatures(Geometry& wall) {
    std::vector<float> given;
    for (Geometry* part : findPartsOfGroup(wall)) // their vertices follow each other
        std::ranges::copy(takeGivenTemperatures(*part), std::back_inserter(given));
    // A group is put together from its parts by recursion. For a wall without parts the vector is
    // still empty here, and its boundaries are asked instead.
    if (!given.empty())
        return given;
    const std::vector<Geometry*> boundaries = findBoundariesUnder(wall);
    const auto* const nodes = dynamic_cast<const VertexInterpolant*>(wall.getInterpolant());
    if (boundaries.size() == 1 || !nodes)
        return FloatYOLVectorConcrete(wall.getVertices().size(), findGivenTemperature(*boundaries.front()));
    std::unordered_map<int, float> atNodes; // where boundaries meet, either may tell it
    // Boundaries with nothing given are passed over, so they cannot claim a shared node before a
    // neighbour that has a temperature. emplace keeps the first: with 300 on one boundary and 400
    // on the next, their common nodes get 300.
    for (Geometry* boundary : boundaries)
        if (const float temperature = findGivenTemperature(*boundary); isDefined(temperature))
            for (const int node : boundary->getInterpolant()->getNodesOf(0))
                atNodes.emplace(node, temperature);
    for (const int node : nodes->getNodes()) {
        const auto known = atNodes.find(node);
        given.push_back(known == atNodes.end() ? UNDEFINED : known->second);
    }
    return given;
}

bool isToldByCells(Geometry& wall) {
    constexpr double clearly = 0.03; // of all differences in the fluid
    if (PostGeometryVariableProvider::isSolid(wall.getDomain()) || isKnownAt(wall))
        return false;
    // takeTemperaturesOfMetal starts from these same own values. So an exactly equal number at a
    // vertex tells the loop below that neither a given temperature nor one of metal has come in
    // its place.
    const FloatYOLVectorConcrete inCells = takeOwn(wall), ofMetal = takeTemperaturesOfMetal(wall);
    ScalarVariable inJoint(FloatYOLVectorConcrete(inCells.size(), UNDEFINED), VarType::Hybrid);
    inJoint.setName("Temperature");
    takeWallTemperatures(wall, inJoint); // its own are these there
    const std::vector<float> atWall = extendToWall(wall, "Temperature");
    const Variable* field = DataStorage::instance()->getVariable("Temperature", wall.getDomain());
    const FloatYOLVector& areas = wall.getVertexAreas();
    double area = 0, apart = 0;
    // Only vertices without a better source count: those that inJoint has a value for are left out
    // too.
    for (size_t i = 0; i < atWall.size(); ++i)
        if (isDefined(atWall[i]) && isDefined(inCells[i]) && inCells[i] == ofMetal[i] &&
            !isDefined(inJoint.getFloatValues()[i])) {
            area += areas[i];
            apart += areas[i] * std::abs(atWall[i] - inCells[i]);
        }
    // The area stands on both sides in place of a division, so the answer is false when no vertex
    // counted. With a field from 300 to 800 the limit is 0.03 * 500 = 15, and a mean difference of
    // 20 gives true.
    return apart > clearly * area * (field->getMax() - field->getMin());
}

FloatYOLVectorConcrete takeTemperaturesOfMetal(Geometry& wall) {
    if (PostGeometryVariableProvider::isSolid(wall.getDomain()))
        return takeFromSurface(wall);
    FloatYOLVectorConcrete temperatures = takeOwn(wall);
    // Each source overrides the one before where it has a value. Own 900, given 700 and metal 650
    // end as 650, or as 700 where no metal lies against the vertex.
    const FloatYOLVectorConcrete given = takeGivenTemperatures(wall);
    for (size_t i = 0; i < given.size(); ++i)
        temperatures[i] = isDefined(given[i]) ? given[i] : temperatures[i];
    std::vector<Geometry*> metal = findOthers(wall.getDomain());
    // A fluid with temperatures at the wall gives way only to metal that has them there too.
    // Otherwise an estimate extended from cells would replace values from the results.
    if (!metal.empty() && isKnownAt(wall))
        std::erase_if(metal, [](Geometry* part) { return !isKnownAt(*part); });
    takeFromOthers(wall, metal, takeFromSurface, temperatures);
    return temperatures;
}

FloatYOLVectorConcrete takeTemperaturesUnderFilm(Geometry& wall) {
    return isKnownAt(wall) ? takeOwn(wall) : takeTemperaturesOfMetal(wall);
}

FloatYOLVectorConcrete takeFromFluid(Geometry& wall, const WallValues& take) {
    if (!PostGeometryVariableProvider::isSolid(wall.getDomain()))
        return take(wall);
    std::exception_ptr failure;
    const auto takeIfThere = [&](Geometry& part) {
        // The failure is kept for later instead of ending the search. takeFromOthers calls this
        // outside its parallel loops, so no two threads write it at once.
        try {
            return take(part);
        } catch (const data::invalid&) { // the other side may have them
            failure = std::current_exception();
            return FloatYOLVectorConcrete(part.getVertices().size(), UNDEFINED);
        }
    };
    const auto isNothing = [](float value) { return !isDefined(value) || value == 0; };
    FloatYOLVectorConcrete values = takeIfThere(wall), inFluid(values.size(), UNDEFINED);
    // The other side is searched only if something is missing here. A 0 stays where the fluid has
    // no value for its vertex.
    if (std::ranges::any_of(values, isNothing))
        takeFromOthers(wall, findOthers(wall.getDomain()), takeIfThere, inFluid);
    for (size_t i = 0; i < values.size(); ++i)
        if (isNothing(values[i]) && isDefined(inFluid[i]))
            values[i] = inFluid[i];
    // The error comes back only when no vertex has a value from either side. Zeros are defined, so
    // a wall of zeros is returned and not refused.
    if (failure && std::ranges::none_of(values, isDefined))
        std::rethrow_exception(failure);
    return values;
}

} // namespace yol
