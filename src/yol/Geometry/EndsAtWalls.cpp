/*
 * Finds the lines along which the free rim of a surface meets given faces, such as walls, and
 * picks out the faces that lie inside meshes. For the lines, each side of the rim is first tested
 * for the share of it that reaches the faces. Sides that reach them whole are then linked into a
 * smoothed rim, and only after that are their ends placed on the faces and joined by lines.
 * selectWithin works apart from this and tests each face by a point on either side of it.
 */
#include "EndsAtWalls.h"

#include "CurvedWalls.h"
#include "DerivedGeometry.h"
#include "FacePolygon.h"
#include "SurfaceOps.h"
#include "SurfaceRims.h"
#include "yol/Utilities/parallelFor.h"

#include <unordered_map>
#include <unordered_set>

namespace yol {
namespace {

// Drawings are made of flat pieces, with which their rim goes back and forth on a wall that they leave at a small
// angle. Here it runs straight on.
class SmoothRim {
  public:
    SmoothRim(const TripletYOLVector& points) : points_(points) {}

    // Each vertex keeps up to two neighbours. A third turns the second entry into the branch mark
    // for good, so both ends and branches have a negative second entry and stay unsmoothed.
    void add(int from, int to) {
        for (const auto& [end, other] : {std::pair(from, to), std::pair(to, from)})
            if (auto& [first, second] = beside_.try_emplace(end, -1, -1).first->second; first < 0)
                first = other;
            else
                second = second == -1 ? other : branch;
    }

    // The mean over a reach to both sides; less near an end, and the point itself at one and in a corner.
    Triplet getPoint(int vertex, double reach) const {
        const Triplet& point = points_[size_t(vertex)];
        const auto beside = beside_.find(vertex);
        if (beside == beside_.end() || beside->second.second < 0)
            return point;
        const auto [first, second] = beside->second;
        // Both ways are cut to the shorter one, since unequal ways would pull the mean along the
        // rim towards the longer. With a reach of 2 and an end after 1 on one side, both go 1 far.
        const double common = std::min(walk(vertex, first, reach).length, walk(vertex, second, reach).length);
        const Way ahead = walk(vertex, first, common), back = walk(vertex, second, common);
        constexpr double straight = -0.8;
        const TripletD there = ahead.end - TripletD(point), behind = back.end - TripletD(point);
        // The two directions must be nearly opposite: a cosine above -0.8 counts as a corner,
        // which keeps its point. A common length of zero also ends here, before the division by
        // it.
        if (!(common > 0) || there.dot(behind) > straight * there.length() * behind.length())
            return point;
        // The sums are weighted by length, so dividing by the whole length gives the mean place.
        // Where the reach is just one side each way, a vertex 0.1 beside the line through its
        // neighbours moves to 0.05.
        return Triplet((ahead.sum + back.sum) * (1 / (2 * common)));
    }

  private:
    static constexpr int branch = -2;

    struct Way {
        double length = 0;
        TripletD end, sum; // of all places on it, times their length
    };
    // Follows the rim from a vertex through the given neighbour. It stops at the asked length, an
    // end, a branch, or back at the start of a closed rim, so the length it returns may be shorter
    // than asked.
    Way walk(int vertex, int next, double farthest) const {
        Way way{0, TripletD(points_[size_t(vertex)]), {}};
        for (const int start = vertex; next >= 0 && next != start && way.length < farthest;) {
            const TripletD side = TripletD(points_[size_t(next)]) - way.end;
            const double length = side.length(), part = std::min(length, farthest - way.length);
            if (length > 0) {
                const TripletD end = way.end + side * (part / length);
                way.sum += (way.end + end) * (part / 2);
                way.end = end;
                way.length += part;
            }
            // The next vertex is the neighbour that we didn't come from. It is worked out from the
            // old value of vertex, before the exchange moves both on.
            const auto [first, second] = beside_.at(next);
            vertex = std::exchange(next, second == branch ? branch : first == vertex ? second : first);
        }
        return way;
    }

    const TripletYOLVector& points_;
    std::unordered_map<int, std::pair<int, int>> beside_; // -1: none
};

class LinesOfRim {
  public:
    LinesOfRim(const Geometry& faces, const Geometry& surface, const Geometry& mesh)
        : faces_(faces), surface_(surface), bends_(findBends(surface)), walls_(mesh, surface, bends_),
          rim_(surface.getVertices()), lines_(faces) {}

    // Three passes, as each needs the one before complete: the ends of all whole sides must be
    // known to close gaps, and the whole rim must be linked before addPlace smooths along it. Only
    // gaps of a single side are closed, because the vertex between two missing sides is in no
    // whole one.
    std::unique_ptr<Geometry> find() {
        const std::vector<Side> sides = findRim(surface_, findFreeSides(surface_));
        constexpr std::pair whole(0.f, 1.f);
        std::vector<std::pair<float, float>> parts;
        std::unordered_set<int> ends;
        for (const Side& side : sides)
            if (parts.push_back(findPartAtFaces(side)); parts.back() == whole)
                ends.insert({side.first, side.second});
        for (size_t i = 0; i < sides.size(); ++i) {
            if (ends.contains(sides[i].first) && ends.contains(sides[i].second)) // no gaps, as at an edge of a drawing
                parts[i] = whole;
            if (parts[i] == whole)
                rim_.add(sides[i].first, sides[i].second);
        }
        for (size_t i = 0; i < sides.size(); ++i)
            if (const auto [from, to] = parts[i]; from < to) {
                const int first = addPlace(sides[i], from);
                lines_.addLine(first, addPlace(sides[i], to), findNormal(sides[i]));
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
        // Leaves only what is square to the side, so a lopsided face doesn't tilt the way out
        // along its rim.
        out -= along * (out.dot(along) / along.dot(along));
        out.normalize();
        return out;
    }

    struct Place {
        Triplet point;
        Bend bend;
    };
    // A place on the bent surface instead of on the straight side. The shift along the blended
    // normal is a parabola: none at the ends, the full depth at the middle, and three quarters of
    // it at a share of 0.25.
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
        // Written as a negation so that a not-a-number is turned away too.
        if (!(out.length() > 0))
            return {};
        const auto isAtFaces = [&](float share) {
            const Place place = getPlace(side, share);
            const std::optional<Triplet> end = walls_.findEnd(place.point, place.bend, out);
            return end && isOnFaces(*end);
        };
        constexpr float first = 0.02f, last = 1 - first; // corners belong to both sides
        const bool startsThere = isAtFaces(first), endsThere = isAtFaces(last);
        // Only the two ends are compared, so a side counts as whole or as none whatever happens
        // between them.
        if (startsThere == endsThere)
            return {0.f, startsThere ? 1.f : 0.f};
        float at = startsThere ? first : last, beside = startsThere ? last : first;
        // Halves the range, with "at" always on the reaching end. If the faces stop at 0.3 of a
        // side that starts there, the tries 0.5, 0.26, 0.38, 0.32, 0.29 and 0.305 give 0 to 0.29.
        // Six steps leave about 0.015 of the side.
        for (int i = 0; i < 6; ++i)
            (isAtFaces((at + beside) / 2) ? at : beside) = (at + beside) / 2;
        return startsThere ? std::pair(0.f, at) : std::pair(at, 1.f);
    }

    struct Foot { // the nearest place on the faces; without a face when there are none
        Shape face;
        Triplet place;
        std::vector<float> weights;
        std::span<const int> getCorners() const { return face.getSet()->getVertices(face.getIndex()); }
    };
    Foot findFoot(const Triplet& point) const {
        Foot foot;
        foot.face = faces_.findNearestFace(point, foot.place, foot.weights).shape;
        return foot;
    }
    float getSize(const Shape& face) const {
        Triplet low, high;
        face.calcExtents(faces_.getVertices(), low, high);
        return (high - low).length();
    }

    // The tolerance grows with the diagonal of the nearest face's extents, so it doesn't depend on
    // the scale of the model. False when there are no faces.
    bool isOnFaces(const Triplet& place) const {
        constexpr float accuracy = 1e-3f; // of a face
        const Foot foot = findFoot(place);
        return foot.face.getSet() && (foot.place - place).length() <= accuracy * getSize(foot.face);
    }

    // Needs at least one face, which holds because find comes here only if some side has passed
    // isOnFaces. Vertices of the surface are placed once and reused, so the lines of adjoining
    // sides share a point. Places within a side have the number -1, which is never stored.
    int addPlace(const Side& side, float share) {
        const int vertex = share == 0 ? side.first : share == 1 ? side.second : -1;
        if (const auto place = known_.find(vertex); place != known_.end())
            return place->second;
        constexpr float steepest = 0.7f, reach = 0.4f; // of a face
        auto [point, bend] = getPlace(side, share);
        Foot foot = findFoot(point);
        const Triplet normal = getNormal(foot.getCorners(), faces_.getVertices());
        // Above 0.7, at less than about 45 degrees between the normals, surface and faces run
        // nearly alongside. Otherwise the nearest place is taken as it is, without smoothing.
        if (const float slope = normal.dot(bend.normal); std::abs(slope) > steepest) {
            if (vertex >= 0)
                point = rim_.getPoint(vertex, reach * getSize(foot.face));
            // Straight below or above the surface: the nearest place would lie further on.
            foot = findFoot(point - bend.normal * ((point - foot.place).dot(normal) / slope));
        }
        const std::span<const int> corners = foot.getCorners();
        const int place =
            lines_.addMixture({corners.begin(), corners.end()}, {foot.weights.begin(), foot.weights.end()});
        if (vertex >= 0)
            known_[vertex] = place;
        return place;
    }

    Triplet findNormal(const Side& side) const {
        return getNormal(findFoot((getPoint(side.first) + getPoint(side.second)) * 0.5f).getCorners(),
                         faces_.getVertices());
    }

    const Geometry &faces_, &surface_;
    // Must stay declared before walls_, which is built from it: members are initialised in the
    // order of their declaration.
    const std::vector<Bend> bends_;
    const CurvedWalls walls_;
    SmoothRim rim_;
    DerivedGeometry lines_;
    std::unordered_map<int, int> known_; // places of the surface's vertices on the faces
};

} // namespace

// Keeps the faces that have mesh on both sides, where each side may lie in a different mesh. A
// face on the outer boundary has one side outside and is dropped. Null if none is left.
std::unique_ptr<Geometry> selectWithin(const Geometry& faces, const std::vector<const Geometry*>& meshes) {
    // Not a vector of bool: that packs its entries into shared bits, which threads can't write
    // independently.
    std::vector<char> isWithin(size_t(faces.getNumFaces()));
    for (const Geometry* mesh : meshes)
        mesh->prepareSearch();
    size_t first = 0;
    for (const ShapeSet* set : faces.getFaceSets()) {
        parallelFor(set->size(), 1 << 8, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                const FacePolygon face((*set)[i], faces.getVertices());
                const TripletD area = face.areaVector();
                // Its length is a hundredth of the root of the area, so 0.02 for a face with an
                // area of 4.
                const TripletD aside = area * (1e-2 / std::sqrt(area.length()));
                const auto isInMesh = [&](const TripletD& point) {
                    return std::ranges::any_of(meshes, [&](const Geometry* mesh) {
                        return mesh->findElement(Triplet(point), weights, {}).isValid();
                    });
                };
                isWithin[first + i] = isInMesh(face.mean() + aside) && isInMesh(face.mean() - aside);
            }
        });
        // Faces are numbered through all sets, and the selection below asks by that number.
        first += set->size();
    }
    if (std::ranges::none_of(isWithin, [](char is) { return is; }))
        return nullptr;
    return SurfaceOps::select(
        faces, [&](size_t face, std::span<const int>) { return isWithin[face]; }, nullptr);
}

// The finder refers to all three geometries without owning them, and is used up by this one call.
std::unique_ptr<Geometry> findEndsAtWalls(const Geometry& faces, const Geometry& surface, const Geometry& mesh) {
    return LinesOfRim(faces, surface, mesh).find();
}

} // namespace yol
