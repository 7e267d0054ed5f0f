#include "EndsAtWalls.h"

#include "CurvedWalls.h"
#include "DerivedGeometry.h"
#include "FacePolygon.h"
#include "SurfaceOps.h"
#include "SurfaceRims.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

class LinesOfRim {
  public:
    LinesOfRim(const Geometry& faces, const Geometry& surface, const Geometry& mesh)
        : faces_(faces), surface_(surface), bends_(findBends(surface)), walls_(mesh, surface.getExtents()),
          lines_(faces) {}

    std::unique_ptr<Geometry> find() {
        for (const Side& side : findRim(surface_, findFreeSides(surface_)))
            if (const auto [from, to] = findPartAtFaces(side); from < to) {
                const int first = addPlace(side, from);
                lines_.addLine(first, addPlace(side, to), findNormal(side));
            }
        return lines_.finish();
    }

  private:
    const Triplet& getPoint(int vertex) const { return surface_.getVertices()[size_t(vertex)]; }

    // The way on which the surface would go on.
    Triplet findWayOut(const Side& side) const {
        const Triplet along = getPoint(side.second) - getPoint(side.first);
        Triplet out = (getPoint(side.first) + getPoint(side.second)) * 0.5f;
        for (int i = 0; i < side.face.getNumVertices(); ++i)
            out -= getPoint(side.face.getVertex(i)) * (1.f / float(side.face.getNumVertices()));
        out -= along * (out.dot(along) / along.dot(along));
        out.normalize();
        return out;
    }

    struct Place {
        Triplet point;
        Bend bend;
    };
    Place getPlace(const Side& side, float share) const {
        const Bend &first = bends_[size_t(side.first)], &second = bends_[size_t(side.second)];
        const Triplet along = getPoint(side.second) - getPoint(side.first);
        Place place{getPoint(side.first) + along * share, share < 0.5f ? first : second};
        place.bend.normal = first.normal * (1 - share) + second.normal * share;
        place.bend.normal.normalize();
        place.point += place.bend.normal * (4 * share * (1 - share) * place.bend.getDepthAt(along * 0.5f));
        return place;
    }

    // From which share of a side to which one the surface ends at the faces. In a corner, or where the faces end, that
    // is a part of it.
    std::pair<float, float> findPartAtFaces(const Side& side) const {
        const Triplet out = findWayOut(side);
        if (!(out.length() > 0))
            return {};
        const auto isAtFaces = [&](float share) {
            const Place place = getPlace(side, share);
            const std::optional<Triplet> end = walls_.findEnd(place.point, place.bend, out);
            return end && isOnFaces(*end);
        };
        constexpr float first = 0.02f, last = 1 - first; // corners belong to both sides
        const bool startsThere = isAtFaces(first), endsThere = isAtFaces(last);
        if (startsThere == endsThere)
            return {0.f, startsThere ? 1.f : 0.f};
        float at = startsThere ? first : last, beside = startsThere ? last : first;
        for (int i = 0; i < 6; ++i)
            (isAtFaces((at + beside) / 2) ? at : beside) = (at + beside) / 2;
        return startsThere ? std::pair(0.f, at) : std::pair(at, 1.f);
    }

    bool isOnFaces(const Triplet& place) const {
        constexpr float accuracy = 1e-3f; // of a face
        Triplet nearest, low, high;
        std::vector<float> weights;
        const shapeIndex face = faces_.findNearestFace(place, nearest, weights);
        if (!face.isValid())
            return false;
        face.shape.calcExtents(faces_.getVertices(), low, high);
        return (nearest - place).length() <= accuracy * (high - low).length();
    }

    // On the plane of the nearest face, straight below or above the surface.
    Triplet findPlaceBelow(const Place& place) const {
        constexpr float steepest = 0.7f;
        Triplet nearest;
        std::vector<float> weights;
        const Shape face = faces_.findNearestFace(place.point, nearest, weights).shape;
        const Triplet normal = getNormal(face.getSet()->getVertices(face.getIndex()), faces_.getVertices());
        const float slope = normal.dot(place.bend.normal);
        return std::abs(slope) > steepest
                   ? place.point - place.bend.normal * ((place.point - nearest).dot(normal) / slope)
                   : place.point;
    }

    int addPlace(const Side& side, float share) {
        const int vertex = share == 0 ? side.first : share == 1 ? side.second : -1;
        if (const auto place = known_.find(vertex); place != known_.end())
            return place->second;
        Triplet nearest;
        std::vector<float> weights;
        const Shape face = faces_.findNearestFace(findPlaceBelow(getPlace(side, share)), nearest, weights).shape;
        const std::span<const int> corners = face.getSet()->getVertices(face.getIndex());
        const int place = lines_.addMixture({corners.begin(), corners.end()}, {weights.begin(), weights.end()});
        if (vertex >= 0)
            known_[vertex] = place;
        return place;
    }

    Triplet findNormal(const Side& side) const {
        Triplet nearest;
        std::vector<float> weights;
        const Triplet middle = (getPoint(side.first) + getPoint(side.second)) * 0.5f;
        const Shape face = faces_.findNearestFace(middle, nearest, weights).shape;
        return getNormal(face.getSet()->getVertices(face.getIndex()), faces_.getVertices());
    }

    const Geometry &faces_, &surface_;
    const std::vector<Bend> bends_;
    const CurvedWalls walls_;
    DerivedGeometry lines_;
    std::unordered_map<int, int> known_; // places of the surface's vertices on the faces
};

} // namespace

std::unique_ptr<Geometry> selectWithin(const Geometry& faces, const Geometry& mesh) {
    std::vector<char> isWithin(size_t(faces.getNumFaces()));
    mesh.prepareSearch();
    size_t first = 0;
    for (const ShapeSet* set : faces.getFaceSets()) {
        parallelFor(set->size(), 1 << 8, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                const FacePolygon face((*set)[i], faces.getVertices());
                const TripletD area = face.areaVector();
                const TripletD aside = area * (1e-2 / std::sqrt(area.length()));
                const auto isInMesh = [&](const TripletD& point) {
                    return mesh.findElement(Triplet(point), weights, {}).isValid();
                };
                isWithin[first + i] = isInMesh(face.mean() + aside) && isInMesh(face.mean() - aside);
            }
        });
        first += set->size();
    }
    if (std::ranges::none_of(isWithin, [](char is) { return is; }))
        return nullptr;
    return SurfaceOps::select(
        faces, [&](size_t face, std::span<const int>) { return isWithin[face]; }, nullptr);
}

std::unique_ptr<Geometry> findEndsAtWalls(const Geometry& faces, const Geometry& surface, const Geometry& mesh) {
    return LinesOfRim(faces, surface, mesh).find();
}

} // namespace yol
