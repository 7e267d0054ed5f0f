#include "Corvane/src/compare/TwinFaces.h"

#include "Corvane/src/compare/SubtractedValues.h"
#include "yol/Geometry/PartsOfFaces.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t grain = 1 << 9;

// A face of one of several surfaces.
struct FaceOfSeveral {
    int surface = -1; // none
    int face = -1;
};

// Finds the faces that look the same way as a point beside them. Where blocks meet, their surfaces go on in each other.
class FacesBeside {
  public:
    explicit FacesBeside(std::span<Geometry* const> surfaces) : surfaces_(surfaces.begin(), surfaces.end()) {
        for (const Geometry* surface : surfaces) {
            std::vector<int>& firsts = firstFaces_.emplace_back(1);
            for (const ShapeSet* set : surface->getFaceSets())
                firsts.push_back(firsts.back() + int(set->size()));
            surface->getFaceTree(); // before many threads search
        }
    }
    // The nearest, no more than `beside` off along the normal, and `along` across it.
    FaceOfSeveral find(const Triplet& point, const Triplet& normal, double beside, double along) const {
        FaceOfSeveral found;
        Triplet place;
        std::vector<float> weights;
        double reach = std::hypot(beside, along);
        for (size_t i = 0; i < surfaces_.size(); ++i) {
            const shapeIndex there =
                surfaces_[i]->findNearestFaceAgainst(-normal, float(reach), point, place, weights);
            const Triplet way = place - point;
            const float height = way.dot(normal);
            if (!there.isValid() || std::abs(height) > beside || (way - normal * height).length() > along ||
                (found.surface >= 0 && way.length() >= reach))
                continue;
            found = {int(i), firstFaces_[i][size_t(there.first)] + there.second};
            reach = way.length();
            if (reach == 0)
                break;
        }
        return found;
    }

  private:
    std::vector<const Geometry*> surfaces_;
    std::vector<std::vector<int>> firstFaces_; // of each set
};

// Calls find(i) for each in parallel.
template <class F>
std::vector<FaceOfSeveral> findEach(size_t count, F find) {
    std::vector<FaceOfSeveral> found(count);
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

size_t takeValuesOfFaces(Geometry& twin, const Geometry& part, std::span<Geometry* const> shown, double beside) {
    constexpr double rounding = 0.05; // of a face's size
    const std::vector<std::span<const int>> faces = listFaces(twin);
    const FacesBeside there(shown);
    TripletYOLVector middles(faces.size());
    const std::vector<FaceOfSeveral> places = findEach(faces.size(), [&](size_t i) {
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
            return FaceOfSeveral();
        const FacePolygon face(faces[i].size(), [&](size_t k) { // the others lie beyond the end of the wall there
            const Triplet place = placeOf(faces[i][k]);
            return place.isUndefined() ? pointOf(faces[i][k]) + moved * (1.f / float(count)) : place;
        });
        const std::optional<TripletD> normal = face.normal();
        middles[i] = Triplet(face.centreOfArea());
        const double size = std::sqrt(face.areaVector().length());
        const double along = size_t(count) == faces[i].size() ? std::max(beside, rounding) : rounding;
        return normal ? there.find(middles[i], Triplet(*normal), beside * size, along * size) : FaceOfSeveral();
    });
    size_t found = 0;
    for (size_t s = 0; s < shown.size(); ++s) {
        std::vector<int> onThis(places.size(), -1);
        std::ranges::transform(places, onThis.begin(),
                               [&](const FaceOfSeveral& place) { return place.surface == int(s) ? place.face : -1; });
        const size_t count = onThis.size() - size_t(std::ranges::count(onThis, -1));
        found += count;
        if (const std::vector<Interpolant*> toFaces = shown[s]->getFaceInterpolants(); count > 0 && !toFaces.empty())
            twin.addInterpolant(PartsOfFaces::makeAt(*toFaces.front(), *shown[s], onThis, middles));
    }
    return found;
}

// Some points that lie beside faces of a surface, as its values go on to these.
static void bringFrom(Geometry& surface, const std::vector<int>& faces, const std::vector<size_t>& points,
                      const TripletYOLVector& places, const std::string& variable, std::vector<float>& out) {
    const std::vector<std::span<const int>> nodes = listFaces(surface);
    const SlopesOnFaces slopes({std::make_shared<const TripletYOLVector>(surface.getVertices()), nodes}, faces);
    const Variable::Description onFaces{VarType::Current, VarLocation::Face};
    const Variable* const values = surface.getVariable(variable, false, VarLocation::Face);
    const QuantityKind kind = findQuantityKind(variable, values->isVector());
    const size_t components = values->isVector() ? 3 : 1;
    const auto bring = [&](const float* first, size_t step) {
        parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto face = size_t(faces[i]);
                const FacePolygon polygon(nodes[face].size(),
                                          [&](size_t k) { return surface.getVertices()[size_t(nodes[face][k])]; });
                const SlopesOnFaces::Along way =
                    slopes.measure(i, Triplet(TripletD(places[points[i]]) - polygon.centreOfArea()));
                for (size_t c = 0; c < components; ++c) {
                    const SlopesOnFaces::Along slope = slopes.find(i, first + c, step, kind);
                    const float own = first[face * step + c];
                    out[points[i] * components + c] =
                        isDefined(own) ? float(own + slope[0] * way[0] + slope[1] * way[1]) : UNDEFINED;
                }
            }
        });
    };
    if (const auto* vector = dynamic_cast<const VectorVariable*>(values))
        return bring(reinterpret_cast<const float*>(vector->getTripletValues(onFaces).data()), 3);
    const FloatYOLVector& scalars = static_cast<const ScalarVariable*>(values)->getFloatValues(onFaces);
    bring(scalars.data(), scalars.stride());
}

// The values of the faces beside the points, as they go on to these. Null where there are none.
static std::unique_ptr<Variable> bringToPoints(const std::string& variable, std::span<Geometry* const> shown,
                                               const TripletYOLVector& points, const TripletYOLVector& normals) {
    if (shown.empty() || !std::ranges::all_of(shown, [&](Geometry* part) { return isOnFaces(variable, *part); }))
        return nullptr;
    Extents all;
    for (const Geometry* part : shown)
        all.add(part->getExtents());
    const double size = all.diagonal();
    const FacesBeside there(shown);
    const std::vector<FaceOfSeveral> places = findEach(points.size(), [&](size_t i) {
        constexpr double beside = 0.02; // flat faces of round walls
        return points[i].isUndefined() || normals[i].isUndefined()
                   ? FaceOfSeveral()
                   : there.find(points[i], normals[i], beside * size, beside * size);
    });
    if (std::ranges::count(places, -1, &FaceOfSeveral::surface) > 0)
        return nullptr;
    const bool isVector = shown.front()->getVariable(variable, false, VarLocation::Face)->isVector();
    std::vector<float> brought(points.size() * (isVector ? 3 : 1));
    for (size_t s = 0; s < shown.size(); ++s) {
        std::vector<int> faces;
        std::vector<size_t> onThis;
        for (size_t i = 0; i < places.size(); ++i)
            if (places[i].surface == int(s)) {
                faces.push_back(places[i].face);
                onThis.push_back(i);
            }
        if (!onThis.empty())
            bringFrom(*shown[s], faces, onThis, points, variable, brought);
    }
    if (!isVector)
        return std::make_unique<ScalarVariable>(std::move(brought), VarType::Expression);
    TripletYOLVector vectors(points.size());
    std::ranges::copy(brought, reinterpret_cast<float*>(vectors.data()));
    return std::make_unique<VectorVariable>(std::move(vectors), VarType::Expression);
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
                                             const TripletYOLVector& places, std::span<Geometry* const> shown,
                                             bool isOwnFirst) {
    if (part.hasFaceData() || std::ranges::any_of(shown, &Geometry::hasFaceData) || isOnFaces(variable, part))
        return nullptr;
    const std::unique_ptr<Variable> theirs = bringToPoints(variable, shown, places, part.getVertexNormals());
    const Variable* const own = theirs ? part.getVariable(variable) : nullptr;
    return own ? subtractAt(VarLocation::Vertex, *copyCurrent(*own, VarLocation::Vertex, VarType::Expression), *theirs,
                            isOwnFirst)
               : nullptr;
}

} // namespace yol
