/*
 * Finds which faces and vertices of two surface meshes belong together, and the transformation
 * between periodic sides. Vertices are matched first, by position or by the caller; the faces then
 * follow from the vertex map, which is repaired where it doesn't fit and checked once more. Both
 * maps go by positions in the layouts of the two meshes, not by numbers of the element mesh.
 * partnerVertices() turns a finished match back into element mesh numbers, with split vertices.
 */
#include "gtm_common/mesh/Matching.h"

#include "gtm_common/mesh/PointMatching.h"
#include "gtm_common/support/Debug.h"
#include "yol/Utilities/parallelFor.h"

#include <numeric>

namespace gtm {

namespace {

constexpr int none = -1;

std::span<const int> corners(const Face& face) {
    return std::span(face).first(cornerCount(face));
}

// Gives the first place if a collapsed face has the vertex twice.
int placeOf(int vertex, const Face& face) {
    const auto found = std::ranges::find(face, vertex);
    return found == face.end() ? none : static_cast<int>(found - face.begin());
}

// From whichever corner, in either direction.
bool areTheSameRing(const Face& a, const Face& b) {
    const int count = cornerCount(a);
    // A step of count - 1 goes backwards, modulo count. For (1, 2, 3) and (3, 2, 1), start 2 with
    // step 2 visits the places 2, 1, 0 and finds the same ring. A triangle and a quadrilateral
    // never match, as the loop doesn't start.
    for (int start = 0; start < count && count == cornerCount(b); ++start)
        for (const int step : {1, count - 1}) {
            int k = 0;
            while (k < count && a[k] == b[(start + k * step) % count])
                ++k;
            if (k == count)
                return true;
        }
    return false;
}

// The faces at each vertex of a layout.
class FacesAtVertices {
  public:
    // Counts are stored two places on, so that after summing, starts_[vertex + 1] is where the
    // faces of the vertex begin. Filling moves that entry to their end, which is the beginning for
    // the next vertex. With one face at vertex 0 and two at vertex 1, the sums 0, 0, 1, 3 become
    // 0, 1, 3, 3.
    explicit FacesAtVertices(const FaceMesh::Layout& layout) : starts_(layout.vertices.size() + 2, 0) {
        for (const Face& face : layout.faces)
            for (const int vertex : corners(face))
                ++starts_[vertex + 2];
        std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
        faces_.resize(starts_.back());
        for (size_t face = 0; face < layout.faces.size(); ++face)
            for (const int vertex : corners(layout.faces[face]))
                faces_[starts_[vertex + 1]++] = static_cast<int>(face);
    }

    std::span<const int> operator[](int vertex) const {
        return {faces_.data() + starts_[vertex], faces_.data() + starts_[vertex + 1]};
    }

  private:
    Array<int> starts_;
    Array<int> faces_;
};

// Works directly on the maps of the match that it is given. It refers to the layouts held by the
// two meshes, so their face sets must not change while it exists. matchExactly() has to come
// first, as it sets up the face map and the marks that the other steps read.
class FaceMatcher {
  public:
    explicit FaceMatcher(Match& match)
        : match_(match), from_(match.sides[0]->layout()), to_(match.sides[1]->layout()), targets_(to_) {}

    // Pairs the faces whose vertices are each other's; returns how many are left.
    int matchExactly() {
        // Starts from nothing each time, so a second call judges all faces by the vertex map as it
        // is by then.
        match_.faceMap.assign(from_.faces.size(), none);
        isTaken_.assign(to_.faces.size(), false);
        int left = 0;
        for (size_t face = 0; face < from_.faces.size(); ++face) {
            Face image = from_.faces[face];
            for (int& vertex : std::span(image).first(cornerCount(image)))
                vertex = match_.vertexMap[vertex];
            // A face with the same ring must have this corner, so only the faces at that vertex
            // need a look.
            const std::span<const int> candidates = targets_[image[0]];
            const auto found = std::ranges::find_if(candidates, [&](int candidate) {
                // A face that is taken is passed over, so two faces with the same corners get
                // different partners.
                return !isTaken_[candidate] && areTheSameRing(image, to_.faces[candidate]);
            });
            if (found == candidates.end())
                ++left;
            else
                pair(face, *found);
        }
        return left;
    }

    // Goes on from the paired faces across their edges, on both sides alike.
    void spreadAcrossEdges() {
        // Breadth first from all paired faces at once. Without a single pair there is nothing to
        // start from, and the maps stay as they are.
        const FacesAtVertices neighbours(from_);
        std::vector<int> waiting;
        for (int face = 0; face < std::ssize(from_.faces); ++face)
            if (match_.faceMap[face] != none)
                waiting.push_back(face);
        // The list grows during the loop, hence the index instead of iterators.
        for (size_t next = 0; next < waiting.size(); ++next) {
            const std::span<const int> ring = corners(from_.faces[waiting[next]]);
            for (size_t k = 0; k < ring.size(); ++k)
                for (const int face : neighbours[ring[k]])
                    if (match_.faceMap[face] == none && pairAtEdge(face, ring[k], ring[(k + 1) % ring.size()]))
                        waiting.push_back(face);
        }
    }

    // Pairs the faces that are left by their centres, and then their vertices.
    void matchByPosition(const AffineTransform& transform) {
        // Only the first side is transformed; from here on, both are compared in the place of the
        // second.
        std::array<Array<Point>, 2> points = {match_.sides[0]->points(), match_.sides[1]->points()};
        std::ranges::transform(points[0], points[0].begin(), transform);
        std::array<std::vector<Polygon>, 2> left;
        std::array<std::vector<Point>, 2> centres;
        double radius = 0;
        // One face count serves both sides, which relies on the check by haveEqualSizes() before.
        for (int side = 0; side < 2; ++side)
            for (int face = 0; face < std::ssize(from_.faces); ++face) {
                if (side == 0 ? match_.faceMap[face] != none : isTaken_[face])
                    continue;
                const Polygon& polygon =
                    left[side].emplace_back(face, (side == 0 ? from_ : to_).faces[face], points[side]);
                centres[side].push_back(polygon.centre);
                // One radius has to do for all centres, so it is that of the face with the largest
                // tolerance.
                radius = std::max(radius, polygon.tolerance);
            }
        // Without a complete match the list is empty and the vertex map stays as it is.
        const Array<int> partners = matchVertices(centres[0], centres[1], radius).value_or(Array<int>());
        for (size_t i = 0; i < partners.size(); ++i) {
            // The partners are places in the lists of faces that are left; the polygons know their
            // face numbers.
            const Polygon &own = left[0][i], &other = left[1][partners[i]];
            // Corners are compared with the tolerance of this face alone. Only vertices are mapped
            // here; the faces are paired by the next matchExactly().
            const Array<int> places = matchVertices(own.points, other.points, own.tolerance).value_or(Array<int>());
            for (size_t k = 0; k < places.size(); ++k)
                match_.vertexMap[from_.faces[own.face][k]] = to_.faces[other.face][places[k]];
        }
    }

  private:
    struct Polygon {
        Polygon(int face, const Face& vertices, const Array<Point>& all) : face(face) {
            const int count = cornerCount(vertices);
            for (int k = 0; k < count; ++k) {
                points.push_back(all[vertices[k]]);
                centre = centre + points.back() * (1.0 / count);
                // Adds up to 1.05 % of the mean edge length: 0.0105 for a square with sides of 1.
                tolerance += 0.0105 * length(points.back() - all[vertices[(k + 1) % count]]) / count;
            }
        }
        int face;
        std::vector<Point> points;
        Point centre{};
        double tolerance = 0;
    };

    void pair(size_t face, int partner) {
        match_.faceMap[face] = partner;
        isTaken_[partner] = true;
    }

    // From a to b around a face: 1, or count - 1 for a step back; 0 when that is none of its edges.
    static int stepAlong(const Face& face, int a, int b) {
        const int count = cornerCount(face), first = placeOf(a, face), second = placeOf(b, face);
        // In the face (5, 6, 7, 8), going from 8 to 5 gives (0 - 3 + 4) % 4 = 1, from 6 to 5 gives
        // 3, and from 5 to 7 gives 2, which is a diagonal and no edge. The places may be none
        // here, which the next line rules out.
        const int step = (second - first + count) % count;
        return first != none && second != none && (step == 1 || step == count - 1) ? step : 0;
    }

    // Looks for a free face with as many corners at the image of the edge, and takes the first.
    // The two ends must already be mapped correctly; the other corners get new images, whatever
    // the map had for them.
    bool pairAtEdge(int face, int a, int b) {
        const Face& own = from_.faces[face];
        const int count = cornerCount(own), ownStep = stepAlong(own, a, b);
        const int imageA = match_.vertexMap[a], imageB = match_.vertexMap[b];
        for (const int candidate : targets_[imageA]) {
            const Face& other = to_.faces[candidate];
            const int otherStep = stepAlong(other, imageA, imageB);
            if (ownStep == 0 || otherStep == 0 || isTaken_[candidate] || cornerCount(other) != count)
                continue;
            // Walks on from a past b, on each side in its own direction. If a is at place 0 with
            // step 1, and its image at place 1 with step 3, then the corners 2 and 3 go to the
            // places 3 and 2.
            for (int k = 2; k < count; ++k)
                match_.vertexMap[own[(placeOf(a, own) + k * ownStep) % count]] =
                    other[(placeOf(imageA, other) + k * otherStep) % count];
            pair(face, candidate);
            return true;
        }
        return false;
    }

    Match& match_;
    const FaceMesh::Layout& from_;
    const FaceMesh::Layout& to_;
    const FacesAtVertices targets_;
    Array<char> isTaken_;
};

// A mapping one to one needs as many faces and as many vertices on both sides; the code below uses
// the counts of one side for the other.
bool haveEqualSizes(const FaceMeshPair& sides) {
    return sides[0]->size() == sides[1]->size() &&
           sides[0]->layout().vertices.size() == sides[1]->layout().vertices.size();
}

std::optional<Match> matchFaces(const FaceMeshPair& sides, Array<int> vertexMap, const AffineTransform& transform) {
    const Routine routine("MA_calculateFaceMap", "Calculate the mapping between faces across an interface.");
    // The matcher keeps a reference to this and changes it, so it has to be declared before the
    // matcher.
    Match match{sides, std::move(vertexMap), {}};
    FaceMatcher matcher(match);
    if (const int left = matcher.matchExactly()) {
        routine.trace("Unmatched faces: %d\n", left);
        // Neighbours come first because they need no tolerance; positions serve for what can't be
        // reached across edges.
        matcher.spreadAcrossEdges();
        matcher.matchByPosition(transform);
        // The repairs may have changed vertices of faces that were paired before, so all faces are
        // checked again, and one that is left makes the whole match fail.
        if (matcher.matchExactly() > 0)
            return {};
    }
    return match;
}

// A quick test before the vertices are compared one by one. The limit is 1 % of the larger
// diagonal but at least a millimetre: 5 mm for diagonals of 0.5 m and 0.4 m, and 1 mm for 0.05 m.
bool centroidsMatch(const FaceMeshPair& sides, const AffineTransform& transform) {
    const FaceMesh::Extent &a = sides[0]->extent(), &b = sides[1]->extent();
    return length(transform(a.centroid) - b.centroid) <= std::max(0.01 * std::max(a.diagonal, b.diagonal), 1e-3);
}

// The largest mean length of the edges at a vertex.
double largestLengthScale(const FaceMesh::Layout& layout, const Array<Point>& points) {
    // An edge counts once for each face that has it, so one between two faces weighs double in the
    // mean. In a layout each vertex belongs to some face, so no count is left at 0.
    Array<double> sums(points.size(), 0.0);
    Array<int> counts(points.size(), 0);
    for (const Face& face : layout.faces)
        for (int k = 0, count = cornerCount(face); k < count; ++k) {
            const std::array ends = {face[k], face[(k + 1) % count]};
            const double edge = length(points[ends[0]] - points[ends[1]]);
            for (const int vertex : ends) {
                sums[vertex] += edge;
                ++counts[vertex];
            }
        }
    double largest = 0;
    for (size_t vertex = 0; vertex < points.size(); ++vertex)
        largest = std::max(largest, sums[vertex] / counts[vertex]);
    return largest;
}

// Each mesh weighs the same, whatever its size. There must be at least one.
Point meanCentroid(const std::vector<FaceMesh*>& meshes) {
    Point sum{};
    for (const FaceMesh* const mesh : meshes)
        sum = sum + mesh->extent().centroid;
    return sum * (1.0 / meshes.size());
}

} // namespace

Array<Face> Match::partnerVertices() const {
    // layout().faces and faces() list the same faces with the same corners in the same places, so
    // a place found in one is good for the other. Asking for the layouts here also means that they
    // are computed before the threads start.
    const Array<Face>&own = sides[0]->layout().faces, &other = sides[1]->layout().faces;
    const Array<Face> otherWithSplits = sides[1]->faces();
    Array<Face> partners = own;
    // Needs a complete match, as faceMap is used as an index without a check. The fourth place of
    // a triangle keeps noVertex from the copy.
    yol::parallelFor(own.size(), grain, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face)
            for (int& vertex : std::span(partners[face]).first(cornerCount(own[face])))
                vertex = otherWithSplits[faceMap[face]][placeOf(vertexMap[vertex], other[faceMap[face]])];
    });
    return partners;
}

// For a vertex map that is known already, with one entry for each vertex in the first side's
// layout. The transformation is a default one, used only if some faces don't fit the map.
std::optional<Match> calculateFaceMap(const FaceMeshPair& sides, Array<int> vertexMap) {
    return haveEqualSizes(sides) ? matchFaces(sides, std::move(vertexMap), {}) : std::nullopt;
}

std::optional<Match> matchFaceMeshes(const FaceMeshPair& sides, const AffineTransform& transform, double tolerance) {
    // Goes from the cheapest test to the dearest. A mesh is never matched with itself.
    if (sides[0] == sides[1] || !haveEqualSizes(sides) || !centroidsMatch(sides, transform))
        return {};
    Array<Point> points = sides[0]->points();
    // The tolerance is a fraction of the largest length scale: 0.1 with a scale of 2 mm gives a
    // radius of 0.21 mm. The scale is taken before the points are transformed.
    const double radius = 1.05 * tolerance * largestLengthScale(sides[0]->layout(), points);
    std::ranges::transform(points, points.begin(), transform);
    std::optional<Array<int>> vertexMap = matchVertices(points, sides[1]->points(), radius);
    return vertexMap ? matchFaces(sides, std::move(*vertexMap), transform) : std::nullopt;
}

// Gives the permutation for which from[i] == to[permutation[i]]. Equal numbers are paired in the
// order in which they appear: {5, 3, 5} and {3, 5, 5} give {1, 0, 2}.
std::optional<Array<int>> findArrayPermutation(std::span<const int> from, std::span<const int> to) {
    if (from.size() != to.size())
        return {};
    const auto sorted = [](std::span<const int> numbers) {
        Array<std::pair<int, int>> places(numbers.size());
        for (size_t i = 0; i < numbers.size(); ++i)
            places[i] = {numbers[i], static_cast<int>(i)};
        std::ranges::sort(places);
        return places;
    };
    const auto sources = sorted(from), targets = sorted(to);
    Array<int> permutation(from.size());
    for (size_t i = 0; i < from.size(); ++i) {
        // Once sorted, the same numbers stand side by side, so the first difference shows that one
        // list has a number more often than the other.
        if (sources[i].first != targets[i].first)
            return {};
        permutation[sources[i].second] = targets[i].second;
    }
    return permutation;
}

// Compares only the mean centroids of the two sides, so it yields a candidate; whether the faces
// fit is for the matching to show. Without a usable pair of sides or axis the result is a default
// transformation.
AffineTransform findPeriodicTransformation(const Periodicity& periodicity,
                                           const std::array<std::vector<FaceMesh*>, 2>& sides) {
    const Routine routine("MA_findPeriodicTransformation", "Determine a periodic transformation.");
    if (periodicity.kind == Periodicity::none || sides[0].empty() || sides[0].size() != sides[1].size())
        return {};
    const Point from = meanCentroid(sides[0]), to = meanCentroid(sides[1]);
    if (periodicity.kind == Periodicity::translation) {
        const Point shift = to - from;
        routine.trace("Periodic translation: Displacement  = (%le, %le, %le)\n", shift[0], shift[1], shift[2]);
        return {.shift = shift};
    }
    // The axis is given by two points, so the direction is their difference.
    const Point origin = periodicity.axis[0], direction = periodicity.axis[1] - origin;
    // Two equal points have no direction; this also turns away lengths that are infinite or not a
    // number.
    if (!std::isnormal(length(direction)))
        return {};
    const Point u = direction * (1 / length(direction)), a = from - origin, b = to - origin;
    // Both arguments have the distances of a and b from the axis as a common factor, which cancels
    // out, and shares along the axis drop out. With u along z, a = (1, 0, 0) and b = (0, 1, 5),
    // they are 1 and 0, a quarter turn. The angle lies between -pi and pi, positive for a
    // right-handed turn about u.
    const double angle = std::atan2(dot(u, cross(a, b)), dot(a, b) - dot(a, u) * dot(b, u));
    routine.trace("Periodic rotation: Axis  = (%le, %le, %le)\n                   Angle = %le\n", u[0], u[1], u[2],
                  angle);
    return AffineTransform::rotation(origin, u, angle);
}

} // namespace gtm
