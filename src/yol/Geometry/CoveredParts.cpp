/*
 * Takes out of a surface the faces and lines that other surfaces already have at the same place,
 * and builds a new geometry from what is left. First uncoverFaces makes the search trees, then
 * cuts the marked faces in parallel along the sides of nearby faces, and keeps the remains under
 * each face's running number. Lines follow one by one, as intervals from 0 to 1 that lose what
 * lies beside a piece of another line. leaveOutCovered joins both in a DerivedGeometry, where new
 * corners are mixtures of old vertices. Remains thinner than getLeastWidth are dropped on the way,
 * so that cuts leave no slivers.
 */
#include "BoxTree.h"
#include "Bulge.h"
#include "ConvexParts.h"
#include "FacePolygon.h"
#include "LineNormals.h"
#include "OnSurface.h"
#include "SurfaceOps.h"
#include "yol/Utilities/parallelFor.h"

#include <deque>

namespace yol {

namespace {

// How far apart two faces or two pieces of a line may lie at the same place, in parts of their size: two meshes follow
// a curve in different steps. Coarse faces lie further from fine ones, but not the round surfaces for which they stand.
constexpr double flat = 0.05;

// What is thinner than this counts as nothing. Far from the origin that must not be whole faces.
double getLeastWidth(double size, const TripletD& place) {
    const double away = place.length();
    // A face of size 1 at a distance of 1000 gets 0.0001 + 0.002 = 0.0021. One of size 0.01 there
    // would lose a fifth of its size to the 0.002, so the second bound holds: 0.0005 + 0.00012,
    // which makes 0.000621 in all.
    return 1e-4 * size + std::min(2e-6 * away, 0.05 * size + 1.2e-7 * away);
}

// Goes by boxes alone, in a cube that reaches equally far along each axis. So fn also gets items
// that lie farther away than that and must measure for itself; it ends the search by returning
// true.
template <class F>
void visitNear(const BoxTree& tree, const TripletD& middle, double reach, F fn) {
    float low[3], high[3];
    for (size_t c = 0; c < 3; ++c) {
        low[c] = static_cast<float>(middle[c] - reach);
        high[c] = static_cast<float>(middle[c] + reach);
    }
    tree.visit([&](const Boxes& boxes) { return boxes.overlapping(low, high); }, fn);
}

// ------------------------------------------------------------------------------------------------------------- Faces

TripletD placeOf(const Corner& corner) {
    return corner.point;
}
TripletD placeOf(const Triplet& point) {
    return TripletD(point);
}

// A fan of triangles from the first point, which must exist. The length of the sum is the area and
// its direction the normal; where the outline turns inwards, triangles count negative and the sum
// stays right. Offsets from the first point keep the numbers small far from the origin.
template <class Points>
TripletD areaOf(const Points& points) {
    TripletD area;
    const TripletD first = placeOf(points[0]);
    for (size_t i = 2; i < points.size(); ++i)
        area += (placeOf(points[i - 1]) - first).cross(placeOf(points[i]) - first) * 0.5;
    return area;
}

bool isNothing(const Corners& part, double width) {
    if (part.size() < 3)
        return true;
    double around = 0;
    for (size_t i = 0; i < part.size(); ++i)
        around += (part[(i + 1) % part.size()].point - part[i].point).length();
    // For a long strip, half the way around is about its length, so this compares its breadth with
    // the width: 10 by 0.001 has an area of 0.01, which is no more than 0.001 * 10.001, and counts
    // as nothing.
    return areaOf(part).length() <= width * around / 2;
}

// The corners of a face without those that are the same place: cuts through nodes of a mesh have them.
std::vector<Triplet> getCorners(const TripletYOLVector& vertices, std::span<const int> face, double width) {
    std::vector<Triplet> corners;
    const auto isApart = [&](const Triplet& a, const Triplet& b) { return (a - b).length() > width; };
    // The first corner is compared too because the outline closes there. Fewer than three corners
    // may be left, which uncover has to expect.
    for (const int v : face)
        if (corners.empty() || (isApart(vertices[v], corners.back()) && isApart(vertices[v], corners.front())))
            corners.push_back(vertices[v]);
    return corners;
}

// The polygon itself, or triangles around its middle.
std::vector<std::vector<Triplet>> splitIntoConvex(const std::vector<Triplet>& polygon, double width) {
    const std::vector<Border> sides = makeSides(polygon);
    // Convex means that no corner lies outside the line of any side. The width allows for corners
    // that rounding has moved a little.
    if (std::ranges::all_of(sides, [&](const Border& side) {
            return std::ranges::all_of(
                polygon, [&](const Triplet& corner) { return side.distance(TripletD(corner)) >= -width; });
        }))
        return {polygon};
    Triplet middle;
    for (const Triplet& corner : polygon)
        middle += corner * (1.0 / static_cast<double>(polygon.size()));
    std::vector<std::vector<Triplet>> triangles;
    for (size_t i = 0; i < polygon.size(); ++i)
        triangles.push_back({middle, polygon[i], polygon[(i + 1) % polygon.size()]});
    return triangles;
}

// Takes a convex polygon away from parts of a face; false when they lie beside it.
bool takeAway(const std::vector<Triplet>& polygon, double width, std::vector<Corners>& parts) {
    const std::vector<Border> sides = makeSides(polygon);
    std::vector<Corners> left;
    bool isCovered = false;
    for (Corners& part : parts) {
        // Each side cuts off what lies beyond it, and the next one cuts only what remains, so the
        // pieces don't overlap. If the polygon is the left half of a square part, one side cuts
        // off the right half, the others only slivers, and the right half is what stays.
        std::vector<Corners> outside;
        Corners rest = part, inner, outer;
        for (size_t i = 0; i < sides.size() && !isNothing(rest, width); ++i) {
            split(rest, sides[i], 0, inner, outer);
            if (!isNothing(outer, width))
                outside.push_back(outer);
            // The swap hands over the inner piece without a copy. split empties its two results
            // before it reads the face, so the rest must never be one of them.
            std::swap(rest, inner);
        }
        // Nothing of the part is inside the polygon. The part goes on whole, without the cuts
        // tried on its copy, or each neighbour would break it into more pieces.
        if (isNothing(rest, width)) {
            left.push_back(std::move(part));
            continue;
        }
        isCovered = true;
        std::ranges::move(outside, std::back_inserter(left));
    }
    parts = std::move(left);
    return isCovered;
}

// What the others leave of a face, and whether they cover any of it.
struct Rest {
    std::vector<Corners> parts;
    bool isCovered = false;
};

// Whether one of the others has a face with the same corners, as most do in a joint.
bool isTwin(const TripletYOLVector& vertices, std::span<const int> corners, const TripletD& middle, double width,
            const std::vector<const Geometry*>& others) {
    const float place[] = {static_cast<float>(middle.x()), static_cast<float>(middle.y()),
                           static_cast<float>(middle.z())};
    // The order of the corners doesn't matter, so a face that runs the other way round is a twin
    // as well. The equal count keeps a triangle from matching a quad that has its three corners.
    const auto isSameFace = [&](const TripletYOLVector& points, std::span<const int> face) {
        return face.size() == corners.size() && std::ranges::all_of(corners, [&](int v) {
                   return std::ranges::any_of(
                       face, [&](int other) { return (points[other] - vertices[v]).length() <= width; });
               });
    };
    return std::ranges::any_of(others, [&](const Geometry* other) {
        const BoxTree& tree = other->getFaceTree();
        bool isFound = false;
        tree.visit([&](const Boxes& boxes) { return boxes.holding(place); },
                   [&](const BoxTree::Item& item) {
                       return isFound = isSameFace(other->getVertices(), tree.getNodes(item.number));
                   });
        return isFound;
    });
}

// Each corner starts as one vertex with the full weight. Only a cut adds more of them, and by this
// leaveOutCovered later tells old corners from new ones.
Corners makeCorners(const TripletYOLVector& vertices, std::span<const int> face) {
    Corners corners;
    for (const int v : face)
        corners.push_back({TripletD(vertices[v]), {v}, {1.0}});
    return corners;
}

TripletD findMiddle(const TripletYOLVector& vertices, std::span<const int> face) {
    TripletD middle;
    for (const int v : face)
        middle += TripletD(vertices[v]) * (1.0 / static_cast<double>(face.size()));
    return middle;
}

// The radius of a ball around the middle that holds all corners, not the length of a side.
double findSize(const TripletYOLVector& vertices, std::span<const int> face, const TripletD& middle) {
    double size = 0;
    for (const int v : face)
        size = std::max(size, (TripletD(vertices[v]) - middle).length());
    return size;
}

// Of a face's middle from the plane of another one, if they don't stand across each other.
double findDistance(const std::vector<Triplet>& polygon, const TripletD& middle, const TripletD& normal) {
    // The limit of 0.9 is a cosine, about 26 degrees, and either direction of the normal will do.
    // A polygon without area fails the strict comparison, 0 > 0, so there is no division by zero.
    const TripletD area = areaOf(polygon);
    return std::fabs(area.dot(normal)) > 0.9 * area.length() * normal.length()
               ? std::fabs((TripletD(polygon[0]) - middle).dot(area)) / area.length()
               : DBL_MAX;
}

// For which flat faces stand, over the middle of one of them.
class RoundSurface {
  public:
    RoundSurface(const Geometry& surface, const TripletD& middle, const TripletD& normal)
        : surface_(surface), middle_(middle), normal_(normal) {}

    // Whether the one for which another face stands lies there, too.
    bool isNear(const Geometry& other, std::span<const int> face, double farthest) {
        // The fit is costly and many faces never need it, so it is made at the first question and
        // kept for the next ones.
        if (!height_)
            height_ = findHeight(surface_, TripletD(middle_));
        return std::fabs(findHeight(other, findMiddle(other.getVertices(), face)) - *height_) <= farthest;
    }

  private:
    // The surface is fitted around the given place but measured over the middle of the first face,
    // along its normal. Only so can the heights of two surfaces be subtracted. findBulge needs a
    // normal of length 1, which the caller must provide.
    double findHeight(const Geometry& geometry, const TripletD& place) const {
        return findBulge({&geometry}, Triplet(place), normal_)(middle_).height;
    }

    const Geometry& surface_;
    const Triplet middle_, normal_;
    std::optional<double> height_;
};

Rest uncover(const Geometry& surface, std::span<const int> corners, const std::vector<const Geometry*>& others,
             double slack) {
    const TripletYOLVector& vertices = surface.getVertices();
    const TripletD middle = findMiddle(vertices, corners);
    const double size = findSize(vertices, corners, middle);
    const double width = getLeastWidth(size, middle);
    if (isTwin(vertices, corners, middle, width, others))
        return {{}, true};
    Corners face = makeCorners(vertices, corners);
    const TripletD normal = areaOf(face);
    // Without an area there is no normal to compare with. Such a face stays as it is and doesn't
    // count as covered; the negated test catches NaN, too.
    if (!(normal.length() > 0)) // cuts leave such along edges
        return {{std::move(face)}};
    const double farthest = flat * size + slack;
    RoundSurface round(surface, middle, normal / normal.length());
    Rest rest{{std::move(face)}};
    for (const Geometry* other : others) {
        const BoxTree& tree = other->getFaceTree();
        visitNear(tree, middle, size + slack, [&](const BoxTree::Item& item) {
            const std::span<const int> nodes = tree.getNodes(item.number);
            const std::vector<Triplet> polygon = getCorners(other->getVertices(), nodes, width);
            const double apart = polygon.size() >= 3 ? findDistance(polygon, middle, normal) : DBL_MAX;
            // Three ranges: with two faces of size 1, up to 0.05 plus the slack the other one
            // simply covers. Up to 0.24 it may do so if both stand for the same round surface.
            // Beyond that it is skipped, as are polygons with fewer than three corners or at a
            // steep angle, whose distance is DBL_MAX.
            if (apart > farthest &&
                apart > 2 * mostBulge * std::max(size, findSize(other->getVertices(), nodes, middle)))
                return false;
            // Only a cut in the doubtful range may be taken back, so only then is a copy made.
            const std::vector<Corners> before = apart > farthest ? rest.parts : std::vector<Corners>();
            bool isCovered = false;
            for (const std::vector<Triplet>& part : splitIntoConvex(polygon, width))
                isCovered |= takeAway(part, width, rest.parts);
            // The round surfaces are compared after the cut, since most of that work is spared
            // when the faces don't even overlap.
            if (isCovered && apart > farthest && !round.isNear(*other, nodes, farthest))
                rest.parts = before;
            else
                rest.isCovered |= isCovered;
            // With nothing left, further faces can't change the result. The mark that something
            // was covered stays set for the remaining surfaces.
            return rest.parts.empty();
        });
    }
    return rest;
}

// An empty list means that everything is to be examined. One marked vertex is enough for a face or
// line.
bool isAnyMarked(const std::vector<uint8_t>& marked, std::span<const int> vertices) {
    return marked.empty() || std::ranges::any_of(vertices, [&](int v) { return marked[static_cast<size_t>(v)] != 0; });
}

std::vector<Rest> uncoverFaces(const Geometry& surface, const std::vector<const Geometry*>& others,
                               const std::vector<uint8_t>& marked) {
    std::vector<Rest> rests(static_cast<size_t>(surface.getNumFaces()));
    const double slack = getSlack(surface.getExtents());
    surface.getFaceTree(); // made before many threads search it
    // The threads search these trees, and findBulge also asks for the extents, so both are
    // requested here before the threads start.
    for (const Geometry* other : others) {
        other->getFaceTree();
        other->getExtents();
    }
    size_t first = 0;
    for (const ShapeSet* set : surface.getFaceSets()) {
        parallelFor(set->size(), 1 << 8, [&](size_t begin, size_t end) {
            // Each face has its own place in the list, by the size of the sets before it plus its
            // number in the set. Threads therefore never write to the same one and need no lock.
            for (size_t i = begin; i < end; ++i)
                rests[first + i] = isAnyMarked(marked, set->getVertices(i))
                                       ? uncover(surface, set->getVertices(i), others, slack)
                                       : Rest{{makeCorners(surface.getVertices(), set->getVertices(i))}};
        });
        first += set->size();
    }
    return rests;
}

// ------------------------------------------------------------------------------------------------------------- Lines

// The pieces of lines, to be searched.
struct LineTree {
    explicit LineTree(const Geometry& geometry)
        : vertices(geometry.getVertices()), normals(getLineNormals(geometry)), pieces(ShapeType::Edge, 0) {
        pieces.resize(geometry.getLines().size() / 2);
        std::ranges::copy(geometry.getLines(), pieces.vertices());
        // The tree keeps a pointer to the pieces, so they must be filled before it is made and
        // must not move afterwards.
        tree = std::make_unique<BoxTree>(std::vector<const ShapeSet*>{&pieces}, vertices);
    }

    // These refer to the geometry, which must outlive the tree.
    const TripletYOLVector& vertices;
    const TripletYOLVector& normals;
    ShapeSet pieces;
    std::unique_ptr<BoxTree> tree;
};

using Interval = std::pair<double, double>; // from 0 to 1 along a piece

void takeAway(const Interval& covered, double least, std::vector<Interval>& parts) {
    std::vector<Interval> left;
    for (const auto& [from, to] : parts) {
        // Taking 0.3 to 0.6 from 0 to 1 leaves 0 to 0.3 and 0.6 to 1. If the covered stretch lies
        // beside a part, one of the two is the whole part and the other has a negative length,
        // which drops out.
        const std::pair below(from, std::min(to, covered.first)), above(std::max(from, covered.second), to);
        for (const Interval& part : {below, above})
            if (part.second - part.first > least)
                left.push_back(part);
    }
    parts = std::move(left);
}

std::vector<Interval> uncover(const TripletD& from, const TripletD& to, const Triplet& normal,
                              const std::deque<LineTree>& others, double slack) {
    constexpr double parallel = 0.8; // the cosine of an angle
    const TripletD along = to - from, middle = (from + to) * 0.5;
    // The least width becomes a share of the piece, as the intervals are. For a piece without
    // length this is no usable number, but the function returns before it is needed.
    const double length = along.length(), least = getLeastWidth(length, middle) / length;
    std::vector<Interval> parts{{0, 1}};
    if (!(length > 0))
        return parts;
    // Projects a point onto the line of this piece: 0 at its start, 1 at its end, and beyond these
    // for points past them.
    const auto shareAt = [&](const TripletD& point) { return (point - from).dot(along) / along.dot(along); };
    for (const LineTree& other : others)
        visitNear(*other.tree, middle, length / 2 + slack, [&](const BoxTree::Item& item) {
            if (!areOnSameSide(normal, getLineNormal(other.normals, item.element)))
                return false;
            const std::span<const int> ends = other.pieces.getVertices(item.element);
            const TripletD a(other.vertices[ends[0]]), b(other.vertices[ends[1]]);
            if (std::abs((b - a).dot(along)) < parallel * (b - a).length() * length) // it crosses this one
                return false;
            const double atA = shareAt(a), atB = shareAt(b);
            // The stretch beside both pieces. If this one runs from 0 to 2 and the other from 1 to
            // 5 on the same line, the shares are 0.5 and 2.5, and 0.5 to 1 is common. If they
            // don't meet, the second number is below the first.
            const Interval common(std::max(0.0, std::min(atA, atB)), std::min(1.0, std::max(atA, atB)));
            const auto isBeside = [&](double share) { // the place on the other piece
                const TripletD place = a + (b - a) * ((share - atA) / (atB - atA));
                return (place - from - along * share).length() > flat * length + slack;
            };
            // The length must be tested first: a piece without length has equal shares at both
            // ends, and isBeside would divide by zero. The two ends are enough, since between
            // straight pieces the distance is greatest at one of them.
            if (common.second - common.first > least && !isBeside(common.first) && !isBeside(common.second))
                takeAway(common, least, parts);
            return parts.empty();
        });
    return parts;
}

} // namespace

std::unique_ptr<Geometry> SurfaceOps::leaveOutCovered(const Geometry& surface,
                                                      const std::vector<const Geometry*>& others,
                                                      const std::vector<uint8_t>& marked) {
    const std::vector<Rest> faces = uncoverFaces(surface, others, marked);
    // A deque leaves its elements in place as it grows. In a vector they would move, and each tree
    // would point to pieces that are gone.
    std::deque<LineTree> lines;
    for (const Geometry* other : others)
        if (!surface.getLines().empty() && !other->getLines().empty())
            lines.emplace_back(*other);
    const double slack = getSlack(surface.getExtents());
    bool isCovered = std::ranges::any_of(faces, &Rest::isCovered);
    DerivedGeometry result(surface);
    const auto addCorner = [&](const Corner& corner) {
        return corner.vertices.size() == 1 ? result.addVertex(corner.vertices[0])
                                           : result.addMixture(corner.vertices, corner.weights);
    };
    // Counts through all sets in the same order as uncoverFaces. It goes up at the start of the
    // inner loop, so also for faces of which no part is left; otherwise all later faces would get
    // the wrong remains.
    int number = -1;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            for (++number; const Corners& part : faces[static_cast<size_t>(number)].parts) {
                std::vector<int> corners;
                std::ranges::transform(part, std::back_inserter(corners), addCorner);
                result.addFace(std::move(corners), number, set->getNum(i));
            }
    const TripletYOLVector &vertices = surface.getVertices(), &normals = getLineNormals(surface);
    for (size_t i = 0; i + 1 < surface.getLines().size(); i += 2) {
        const int from = surface.getLines()[i], to = surface.getLines()[i + 1];
        std::vector<Interval> parts{{0, 1}};
        if (isAnyMarked(marked, std::array{from, to}))
            parts =
                uncover(TripletD(vertices[from]), TripletD(vertices[to]), getLineNormal(normals, i / 2), lines, slack);
        // An exact comparison will do: ends that no cut has touched are still precisely 0 and 1.
        // For the same reason addPlace can recognise the old vertices by them.
        isCovered |= parts != std::vector<Interval>{{0, 1}};
        const auto addPlace = [&](double share) {
            return share == 0   ? result.addVertex(from)
                   : share == 1 ? result.addVertex(to)
                                : result.addMixture({from, to}, {1 - share, share});
        };
        for (const auto& [begin, end] : parts) {
            // A separate step, because the order in which a call's arguments are worked out isn't
            // fixed, and with it the order of the new vertices would vary.
            const int first = addPlace(begin);
            result.addPartOfLine(i / 2, first, addPlace(end));
        }
    }
    // Null means that nothing was covered and the surface can be used as it is; the copy built so
    // far is discarded.
    return isCovered ? result.finish() : nullptr;
}

} // namespace yol
