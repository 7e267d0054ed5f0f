#include "Corvane/src/compare/TwinFaces.h"

#include "Corvane/src/compare/SubtractedValues.h"
#include "yol/Geometry/PartsOfFaces.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t grain = 1 << 9;

// Finds the faces of a surface that look the same way as a point beside them.
class FacesBeside {
  public:
    explicit FacesBeside(const Geometry& surface) : surface_(surface) {
        for (const ShapeSet* set : surface.getFaceSets())
            firstFaces_.push_back(firstFaces_.back() + int(set->size()));
        surface.getFaceTree(); // before many threads search
    }
    // No more than `beside` off along the normal, and `along` across it; -1: none.
    int find(const Triplet& point, const Triplet& normal, double beside, double along) const {
        Triplet place;
        std::vector<float> weights;
        const shapeIndex there =
            surface_.findNearestFaceAgainst(-normal, float(std::hypot(beside, along)), point, place, weights);
        const Triplet way = place - point;
        const float height = way.dot(normal);
        return there.isValid() && std::abs(height) <= beside && (way - normal * height).length() <= along
                   ? firstFaces_[size_t(there.first)] + there.second
                   : -1;
    }

  private:
    const Geometry& surface_;
    std::vector<int> firstFaces_{0};
};

// Calls find(i) for each in parallel.
template <class F>
std::vector<int> findEach(size_t count, F find) {
    std::vector<int> found(count);
    parallelFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = find(i);
    });
    return found;
}

bool isOnFaces(const std::string& variable, Geometry& geometry) { // a formula would take the means of its corners
    const Variable* const values = geometry.hasFaceData() || hasValuesOfFacesOrElements(geometry)
                                       ? geometry.getVariable(variable, false, VarLocation::Face)
                                       : nullptr;
    return values && isDefined(values->getMin(VarType::Current, VarLocation::Face));
}

} // namespace

size_t takeValuesOfFaces(Geometry& twin, const Geometry& part, const Geometry& shown, double beside) {
    constexpr double rounding = 0.05; // of a face's size
    const std::vector<std::span<const int>> faces = listFaces(twin);
    const FacesBeside there(shown);
    TripletYOLVector middles(faces.size());
    const std::vector<int> places = findEach(faces.size(), [&](size_t i) {
        const auto placeOf = [&](int vertex) { return twin.getVertices()[size_t(vertex)]; };
        const auto pointOf = [&](int vertex) { return part.getVertices()[size_t(vertex)]; };
        Triplet moved;
        int count = 0;
        for (const int vertex : faces[i])
            if (!placeOf(vertex).isUndefined()) {
                moved += placeOf(vertex) - pointOf(vertex);
                ++count;
            }
        if (count == 0)
            return -1;
        const FacePolygon face(faces[i].size(), [&](size_t k) { // the others lie beyond the end of the wall there
            const Triplet place = placeOf(faces[i][k]);
            return place.isUndefined() ? pointOf(faces[i][k]) + moved * (1.f / float(count)) : place;
        });
        const std::optional<TripletD> normal = face.normal();
        middles[i] = Triplet(face.centreOfArea());
        const double size = std::sqrt(face.areaVector().length());
        const double along = size_t(count) == faces[i].size() ? std::max(beside, rounding) : rounding;
        return normal ? there.find(middles[i], Triplet(*normal), beside * size, along * size) : -1;
    });
    const size_t found = places.size() - size_t(std::ranges::count(places, -1));
    if (const std::vector<Interpolant*> toFaces = shown.getFaceInterpolants(); found > 0 && !toFaces.empty())
        twin.addInterpolant(PartsOfFaces::makeAt(*toFaces.front(), shown, places, middles));
    return found;
}

// The values of the faces beside the points, as they go on to these. Null where there are none.
static std::unique_ptr<Variable> bringToPoints(const std::string& variable, Geometry& shown,
                                               const TripletYOLVector& points, const TripletYOLVector& normals) {
    if (!isOnFaces(variable, shown))
        return nullptr;
    const double size = shown.getExtents().diagonal();
    const FacesBeside there(shown);
    const std::vector<int> places = findEach(points.size(), [&](size_t i) {
        constexpr double beside = 0.02; // flat faces of round walls
        return points[i].isUndefined() || normals[i].isUndefined()
                   ? -1
                   : there.find(points[i], normals[i], beside * size, beside * size);
    });
    if (std::ranges::count(places, -1) > 0)
        return nullptr;
    const std::vector<std::span<const int>> faces = listFaces(shown);
    const SlopesOnFaces slopes({std::make_shared<const TripletYOLVector>(shown.getVertices()), faces}, places);
    const Variable::Description onFaces{VarType::Current, VarLocation::Face};
    const Variable* const values = shown.getVariable(variable, false, VarLocation::Face);
    const QuantityKind kind = findQuantityKind(variable, values->isVector());
    const auto bring = [&](size_t i, const float* first, size_t step) {
        const auto face = size_t(places[i]);
        const FacePolygon polygon(faces[face].size(),
                                  [&](size_t k) { return shown.getVertices()[size_t(faces[face][k])]; });
        const SlopesOnFaces::Along way = slopes.measure(i, Triplet(TripletD(points[i]) - polygon.centreOfArea())),
                                   slope = slopes.find(i, first, step, kind);
        const float own = first[face * step];
        return isDefined(own) ? float(own + slope[0] * way[0] + slope[1] * way[1]) : UNDEFINED;
    };
    if (const auto* vector = dynamic_cast<const VectorVariable*>(values)) {
        const auto* const first = reinterpret_cast<const float*>(vector->getTripletValues(onFaces).data());
        TripletYOLVector brought(points.size());
        Triplet* const out = brought.data();
        parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                out[i] = Triplet(bring(i, first, 3), bring(i, first + 1, 3), bring(i, first + 2, 3));
        });
        return std::make_unique<VectorVariable>(std::move(brought), VarType::Expression);
    }
    const FloatYOLVector& scalars = static_cast<const ScalarVariable*>(values)->getFloatValues(onFaces);
    FloatYOLVectorConcrete brought(points.size());
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            brought[i] = bring(i, scalars.data(), scalars.stride());
    });
    return std::make_unique<ScalarVariable>(std::move(brought), VarType::Expression);
}

// As one kind of values, wherever they come from.
static std::unique_ptr<Variable> copyCurrent(const Variable& values, VarLocation location, VarType type) {
    const Variable::Description current{VarType::Current, location};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&values))
        return std::make_unique<VectorVariable>(TripletYOLVector(vector->getTripletValues(current)), type, location);
    return std::make_unique<ScalarVariable>(
        FloatYOLVectorConcrete(static_cast<const ScalarVariable&>(values).getFloatValues(current)), type, location);
}

std::unique_ptr<Variable> subtractOnFaces(const std::string& variable, Geometry& part, Geometry& twin,
                                          bool isOwnFirst) {
    if (!isOnFaces(variable, part) && !isOnFaces(variable, twin))
        return nullptr;
    PointsOfGeometry here(part, VarLocation::Face), there(twin, VarLocation::Face);
    const Variable *const own = here.find(variable), *const theirs = there.find(variable);
    const auto copy = [](const Variable& values) { return copyCurrent(values, VarLocation::Face, VarType::Local); };
    return own && theirs ? subtractAt(VarLocation::Face, *copy(*own), *copy(*theirs), isOwnFirst) : nullptr;
}

std::unique_ptr<Variable> subtractAtVertices(const std::string& variable, Geometry& part,
                                             const TripletYOLVector& places, Geometry& shown, bool isOwnFirst) {
    if (part.hasFaceData() || shown.hasFaceData() || isOnFaces(variable, part))
        return nullptr;
    const std::unique_ptr<Variable> theirs = bringToPoints(variable, shown, places, part.getVertexNormals());
    const Variable* const own = theirs ? part.getVariable(variable) : nullptr;
    return own ? subtractAt(VarLocation::Vertex, *copyCurrent(*own, VarLocation::Vertex, VarType::Expression), *theirs,
                            isOwnFirst)
               : nullptr;
}

} // namespace yol
