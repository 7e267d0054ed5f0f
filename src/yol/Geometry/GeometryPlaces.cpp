// Points and curves looked up in the elements and faces of a geometry.

#include "ElementSearch.h"
#include "FacePolygon.h"
#include "Geometry.h"
#include "GeometryCache.h"
#include "ShapeWeights.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <limits>
#include <numbers>

namespace yol {
namespace {

// No limit, and after a search also the mark for nothing found. Being finite, it can replace the
// square of a large distance that overflowed to infinity.
constexpr double anyDistance = std::numeric_limits<double>::max();

// The point of a triangle that is nearest to the origin.
TripletD nearestOnTriangle(const TripletD& a, const TripletD& b, const TripletD& c) {
    // The origin is dropped onto the plane of the triangle and written as a + u ab + v ac. With a
    // = (-1, -1, 2), b = (3, -1, 2) and c = (-1, 3, 2) both u and v are 64 / 256 = 0.25, which
    // gives (0, 0, 2). Callers subtract their point from the corners first, so the result is an
    // offset from that point.
    const TripletD ab = b - a, ac = c - a, normal = ab.cross(ac);
    const double area = normal.dot(normal);
    if (area > 0) {
        const double u = -a.cross(ac).dot(normal) / area, v = -ab.cross(a).dot(normal) / area;
        if (u >= 0 && v >= 0 && u + v <= 1)
            return a + ab * u + ac * v;
    }
    // The foot of the perpendicular lies outside, or the triangle has no area and so no plane: the
    // nearest place is then on one of the three sides.
    TripletD best;
    double shortest = anyDistance;
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, c), std::pair(c, a)}) {
        const TripletD place = findNearestOnSide(from, to - from, {});
        if (const double d = place.dot(place); d < shortest) {
            shortest = d;
            best = place;
        }
    }
    return best;
}

// A face as triangles; those with more than three corners around their mean. fn(a, b, c) returns true to end.
template <class F>
void forTriangles(const FacePolygon& face, F fn) {
    if (!face.isDefined() || face.size() < 3)
        return;
    if (face.size() == 3) {
        fn(face[0], face[1], face[2]);
        return;
    }
    // A fan with one triangle for each side, the last one closing the ring: four corners give
    // (mean, 0, 1), (mean, 1, 2), (mean, 2, 3) and (mean, 3, 0).
    for (size_t i = 0; i < face.size(); ++i)
        fn(face.mean(), face[i], face[i + 1 < face.size() ? i + 1 : 0]);
}

bool isInTriangle(const TripletD& p, const TripletD& a, const TripletD& b, const TripletD& c) {
    // Expects p in the plane of the triangle; the distance from the plane is not tested. The three
    // products add up to area, so the tolerance is a millionth of the whole: a line through the
    // edge between two triangles is not lost to rounding in both. A triangle without area holds no
    // point.
    const TripletD normal = (b - a).cross(c - a);
    const double area = normal.dot(normal), tolerance = -1e-6 * area;
    return area > 0 && (b - a).cross(p - a).dot(normal) >= tolerance && (c - b).cross(p - b).dot(normal) >= tolerance &&
           (a - c).cross(p - c).dot(normal) >= tolerance;
}

shapeIndex toIndex(const BoxTree& tree, const BoxTree::Item& item) {
    return {item.set, static_cast<int>(item.element), tree.getShape(item)};
}

} // namespace

// Built at the first call and kept in the cache, which a const method may fill. prepareSearch does
// this ahead of the first search.
const BoxTree& Geometry::getElementTree() const {
    auto& tree = cache().elementTree;
    if (!tree)
        tree = std::make_unique<BoxTree>(getElementSets(), vertices_);
    return *tree;
}

const BoxTree& Geometry::getFaceTree() const {
    auto& tree = cache().faceTree;
    if (!tree)
        tree = std::make_unique<BoxTree>(getFaceSets(), vertices_);
    return *tree;
}

// Builds the tree of the elements but not that of the faces. A moved copy passes the call on,
// because its element searches run in the master's tree.
void Geometry::prepareSearch() const {
    if (isDependentSupplementaryGeom())
        master_->prepareSearch();
    else
        getElementTree();
}

shapeIndex Geometry::findElement(const Triplet& point, std::vector<float>& weights,
                                 const GeometrySearchInfo& info) const {
    if (isDependentSupplementaryGeom()) // the same elements elsewhere: the point goes there
        return master_->findElement(transformer_.reverseVertex(point), weights, info);
    const BoxTree& tree = getElementTree();
    std::optional<BoxTree::Item> hint;
    // The hint may come from another geometry, so it counts only when its set is the very object
    // in this tree and its number is in range. A number of -1 turns into a huge size_t and fails
    // the last test.
    if (const shapeIndex& last = info.getHint(); last.isValid() && last.first < getNumElementSets() &&
                                                 last.shape.getSet() == &tree.getSet(last.first) &&
                                                 static_cast<size_t>(last.second) < tree.getSet(last.first).size())
        hint = tree.makeItem(last.first, static_cast<uint32_t>(last.second));
    if (const auto found = findElementAt(tree, point, vertices_.data(), hint, weights)) {
        info.setHint(toIndex(tree, *found));
        return info.getHint();
    }
    return {};
}

void Geometry::findElements(
    std::span<const Triplet> points,
    const std::function<void(size_t, const shapeIndex&, const std::vector<float>&)>& take) const {
    if (isDependentSupplementaryGeom()) {
        std::vector<Triplet> there(points.size());
        std::transform(points.begin(), points.end(), there.begin(),
                       [this](const Triplet& point) { return transformer_.reverseVertex(point); });
        return master_->findElements(there, take);
    }
    const BoxTree& tree = getElementTree();
    findElementsAt(tree, points, vertices_.data(),
                   [&](size_t point, const BoxTree::Item& element, const std::vector<float>& weights) {
                       take(point, toIndex(tree, element), weights);
                   });
}

std::vector<shapeIndex> Geometry::findAllElementsNear(const Triplet& point) const {
    if (isDependentSupplementaryGeom())
        return master_->findAllElementsNear(transformer_.reverseVertex(point));
    if (point.hasInvalidComponent())
        return {};
    constexpr size_t wanted = 32; // more than meet at a node of a sound mesh of hexahedra
    const BoxTree& tree = getElementTree();
    const TripletD p(point);
    // Kept sorted and cut to 32 entries: by distance of the box, then of the centre, then by
    // number. Elements whose boxes hold the point all have distance 0, so among them the nearest
    // centre comes first.
    std::vector<std::tuple<double, double, uint32_t>> near; // distances of box and centre, number
    tree.visitNearest(
        anyDistance, [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
        [&](const BoxTree::Item& item) {
            Triplet min, max;
            tree.getShape(item).calcExtents(vertices_, min, max);
            if (!min.isUndefined()) {
                double toBox = 0;
                for (size_t c = 0; c < 3; ++c)
                    toBox += std::pow(std::max({min[c] - p[c], p[c] - max[c], 0.0}), 2);
                const TripletD toCentre = TripletD(tree.getShape(item).calcCentroid(vertices_)) - p;
                const std::tuple entry(toBox, toCentre.dot(toCentre), item.number);
                near.insert(std::upper_bound(near.begin(), near.end(), entry), entry);
                if (near.size() > wanted)
                    near.pop_back();
            }
            // With fewer than 32 entries there is no limit yet. Afterwards the last entry sets it,
            // raised by the smallest step, so that a box equally far can still win by its centre.
            return near.size() < wanted ? anyDistance : std::nextafter(std::get<0>(near.back()), anyDistance);
        });
    std::vector<shapeIndex> elements;
    for (const auto& entry : near)
        elements.push_back(toIndex(tree, tree.getItem(std::get<2>(entry))));
    return elements;
}

// Whether all of an element is, as its extents tell.
static bool isFarther(const Shape& element, const TripletYOLVector& vertices, const TripletD& point, double squared) {
    // No part of an element is nearer than its box, so true rules the element out, while false
    // only means that its faces must be measured.
    Triplet low, high;
    element.calcExtents(vertices, low, high);
    double toBox = 0;
    for (size_t c = 0; c < 3; ++c) {
        const double away = std::max({low[c] - point[c], point[c] - high[c], 0.0});
        toBox += away * away;
    }
    return toBox > squared;
}

shapeIndex Geometry::findNearestElement(const Triplet& point, double distance, std::vector<float>& weights) const {
    Triplet place;
    return findNearestElement(point, distance, place, weights);
}

// Measures the faces of the elements, so a point inside an element gets a place on its surface and
// not itself. A place exactly at the given distance is too far. Read place and weights only when
// the returned index is valid.
shapeIndex Geometry::findNearestElement(const Triplet& point, double distance, Triplet& place,
                                        std::vector<float>& weights) const {
    if (isDependentSupplementaryGeom()) {
        const shapeIndex found =
            master_->findNearestElement(transformer_.reverseVertex(point), distance, place, weights);
        place = transformer_.transformVertex(place);
        return found;
    }
    if (point.hasInvalidComponent())
        return {};
    const BoxTree& tree = getElementTree();
    const TripletD p(point);
    double shortest = std::min(distance * distance, anyDistance);
    TripletD nearest;
    std::optional<BoxTree::Item> found;
    tree.visitNearest(
        shortest, [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
        [&](const BoxTree::Item& item) {
            const Shape element = tree.getShape(item);
            if (isFarther(element, vertices_, p, shortest)) // faces take longer
                return shortest;
            for (int f = 0; f < element.getNumFaces(); ++f)
                forTriangles(FacePolygon(element, f, vertices_),
                             [&](const TripletD& a, const TripletD& b, const TripletD& c) {
                                 const TripletD offset = nearestOnTriangle(a - p, b - p, c - p);
                                 if (const double d = offset.dot(offset); d < shortest) {
                                     shortest = d;
                                     nearest = p + offset;
                                     found = item;
                                 }
                             });
            return shortest;
        });
    if (!found)
        return {};
    place = Triplet(nearest);
    tree.getShape(*found).constructWeights(place, vertices_, weights);
    return toIndex(tree, *found);
}

static bool isWithin(const FacePolygon& face, const TripletD& place, double distance) {
    bool isNear = false;
    forTriangles(face, [&](const TripletD& a, const TripletD& b, const TripletD& c) {
        isNear = isNear || nearestOnTriangle(a - place, b - place, c - place).length() <= distance;
    });
    return isNear;
}

std::vector<std::vector<int>> Geometry::findSidesAt(const Triplet& place, double distance) const {
    if (isDependentSupplementaryGeom())
        return master_->findSidesAt(transformer_.reverseVertex(place), distance);
    const bool hasElements = !elementSets_.empty();
    const BoxTree& tree = hasElements ? getElementTree() : getFaceTree();
    const TripletD p(place);
    // The conversion to float may round down, so the box grows by one step; otherwise a side right
    // at the distance could be missed. isWithin then measures in double.
    const Triplet reach(std::nextafter(float(distance), FLT_MAX));
    Triplet low = place - reach, high = place + reach;
    const auto isNear = [&](const Boxes& boxes) { return boxes.overlapping(&low[0], &high[0]); };
    std::vector<std::vector<int>> sides;
    tree.visit(isNear, [&](const BoxTree::Item& item) {
        const Shape shape = tree.getShape(item);
        if (isFarther(shape, vertices_, p, distance * distance))
            return false;
        for (int f = 0; f < shape.getNumFaces(); ++f) {
            const std::span<const LocalNode> corners = shape.getFace(f);
            if (!isWithin(FacePolygon(corners, shape.getVertices(), vertices_.data()), p, distance))
                continue;
            std::vector<int> nodes;
            for (const LocalNode corner : corners)
                nodes.push_back(shape.getVertex(corner));
            // Both elements of an inner face are near it.
            const auto twin = std::ranges::find_if(
                sides, [&](const std::vector<int>& other) { return std::ranges::is_permutation(other, nodes); });
            // A second element with the same nodes, such as 4 5 9 8 and 8 9 5 4, cancels the side,
            // so inner faces drop out and outer ones remain. Without elements the faces themselves
            // were searched, and nothing cancels.
            if (hasElements && twin != sides.end())
                sides.erase(twin);
            else
                sides.push_back(std::move(nodes));
        }
        return false;
    });
    return sides;
}

// The nearest of the faces that count, with the nearest place on it.
template <class Counts>
static std::optional<BoxTree::Item> findNearest(const BoxTree& tree, const TripletYOLVector& vertices,
                                                const TripletD& p, double squaredLimit, Counts counts,
                                                TripletD& nearest) {
    constexpr double rounding = 1 + 1e-9; // of equally near faces the first one counts
    double shortest = squaredLimit;
    std::optional<BoxTree::Item> found;
    tree.visitNearest(
        std::nextafter(shortest, anyDistance), [&](const Boxes& boxes, int k) { return boxes.squaredDistance(k, p); },
        [&](const BoxTree::Item& item) {
            const Shape shape = tree.getShape(item);
            if (isFarther(shape, vertices, p, shortest * rounding)) // its triangles take longer
                return std::nextafter(shortest, anyDistance);
            const FacePolygon face(shape, vertices);
            if (counts(face, item.number))
                forTriangles(face, [&](const TripletD& a, const TripletD& b, const TripletD& c) {
                    const TripletD offset = nearestOnTriangle(a - p, b - p, c - p);
                    const double d = offset.dot(offset);
                    // Two faces that share the nearest edge are equally far. The lower number wins
                    // whichever is visited first: 3 replaces 7, and 7 does not replace 3. While
                    // nothing is found, a face exactly at the limit does not count.
                    if (d < shortest || (d == shortest && found && item.number < found->number)) {
                        shortest = d;
                        nearest = p + offset;
                        found = item;
                    }
                });
            return std::nextafter(shortest, anyDistance);
        });
    return found;
}

shapeIndex Geometry::findNearestFace(const Triplet& point, Triplet& place, std::vector<float>& weights) const {
    return findNearestFaceAgainst({}, anyDistance, point, place, weights);
}

// Works in the surface's own tree and vertices, also for a moved copy, so the point needs no
// transformation here.
template <class Counts>
static shapeIndex findNearestFaceThat(Counts counts, const Geometry& surface, double distance, const Triplet& point,
                                      Triplet& place, std::vector<float>& weights) {
    if (point.hasInvalidComponent())
        return {};
    const BoxTree& tree = surface.getFaceTree();
    const TripletYOLVector& vertices = surface.getVertices();
    TripletD nearest;
    const std::optional<BoxTree::Item> found = findNearest(
        tree, vertices, TripletD(point), distance < anyDistance ? distance * distance : anyDistance, counts, nearest);
    if (!found)
        return {};
    place = Triplet(nearest);
    const Shape face = tree.getShape(*found);
    face.constructWeights(place, vertices, weights);
    return toIndex(tree, *found);
}

// Counts faces whose normal points against direction, or all faces when direction is the default
// Triplet. A unit vector is expected, since its length enters the comparison: the angle between
// the two must then exceed about 107 degrees. For (0, 0, 1) an area vector of (0, 0, -2) counts,
// as -2 < -0.6, and (2, 0, 0) does not, as 0 is not below -0.6.
shapeIndex Geometry::findNearestFaceAgainst(const Triplet& direction, double distance, const Triplet& point,
                                            Triplet& place, std::vector<float>& weights) const {
    const TripletD against(direction);
    const bool isAnySide = direction == Triplet();
    const auto counts = [&](const FacePolygon& face, uint32_t) {
        constexpr double across = 0.3;
        const TripletD area = isAnySide ? TripletD() : face.areaVector();
        return isAnySide || area.dot(against) < -across * area.length();
    };
    return findNearestFaceThat(counts, *this, distance, point, place, weights);
}

// heights is read by the number a face has in the tree, so it must hold a value for each of them.
// Faces with a height of 0 are passed over.
shapeIndex RoundSides::findNearest(double distance, const Triplet& point, Triplet& place,
                                   std::vector<float>& weights) const {
    const auto isRound = [&](const FacePolygon&, uint32_t number) { return heights[number] > 0; };
    return findNearestFaceThat(isRound, *faces, distance, point, place, weights);
}

// Looks both ways along the line and takes the hit with the smallest absolute t. translation leads
// from the point to that hit and is left alone when the result is false.
bool Geometry::intersectFacesWithLine(const Triplet& point, const Triplet& direction, Triplet& translation) const {
    TripletD along(direction);
    if (point.hasInvalidComponent() || direction.hasInvalidComponent() || !(along.length() > 0))
        return false;
    along.normalize();
    const TripletD from(point);
    // Hits closer than this are taken for the place of the point itself and do not count.
    const double nearby = 1e-6 * getExtents().diagonal();
    double best = anyDistance;
    const BoxTree& tree = getFaceTree();
    const auto meets = [&](const Boxes& boxes) {
        return boxes.meeting(from, along, -std::fabs(best), std::fabs(best));
    };
    tree.visit(meets, [&](const BoxTree::Item& item) {
        forTriangles(
            FacePolygon(tree.getShape(item), vertices_), [&](const TripletD& a, const TripletD& b, const TripletD& c) {
                const TripletD normal = (b - a).cross(c - a);
                const double slope = normal.dot(along);
                if (slope == 0)
                    return;
                // along has length 1, so t is a length with a sign. From z = 2 along (0, 0, -1) to
                // a triangle at z = 5 it is -3, and along * t is (0, 0, 3).
                const double t = normal.dot(a - from) / slope;
                if (std::fabs(t) > nearby && std::fabs(t) < std::fabs(best) && isInTriangle(from + along * t, a, b, c))
                    best = t;
            });
        return false;
    });
    if (best == anyDistance)
        return false;
    translation = Triplet(along * best);
    return true;
}

// Finds the smallest turn about the axis, in radians, that brings the point onto a face. Positive
// angles are right-handed about the direction from axisFrom to axisTo; angle is left alone when
// the result is false.
bool Geometry::intersectFacesWithCircle(const Triplet& point, const Triplet& axisFrom, const Triplet& axisTo,
                                        double& angle) const {
    const TripletD from(axisFrom);
    TripletD axis = TripletD(axisTo) - from;
    if (point.hasInvalidComponent() || axisFrom.hasInvalidComponent() || !(axis.length() > 0))
        return false;
    axis.normalize();
    const TripletD offset = TripletD(point) - from;
    const double height = offset.dot(axis);
    // u and v are at right angles and equally long, because the axis has length 1. So centre + u
    // cos t + v sin t runs round the circle and starts at the point for t = 0.
    const TripletD centre = from + axis * height, u = TripletD(point) - centre, v = axis.cross(u);
    const double radius = u.length();
    if (!(radius > 0))
        return false;

    const BoxTree& tree = getFaceTree();
    const auto meets = [&](const Boxes& boxes) {
        unsigned bits = 0;
        for (int k = 0; k < 8; ++k) {
            if (!(boxes.min[0][k] <= boxes.max[0][k]))
                continue;
            const TripletD low(boxes.min[0][k], boxes.min[1][k], boxes.min[2][k]);
            const TripletD high(boxes.max[0][k], boxes.max[1][k], boxes.max[2][k]);
            const TripletD half = (high - low) * 0.5, middle = low + half - from;
            const double reach = half.length(), along = middle.dot(axis);
            const double out = (middle - axis * along).length();
            // The ball around the box passes when neither its height nor its distance from the
            // axis differs from the circle's by more than its radius. At radius 5, a ball of 1.5
            // at 7 from the axis is out, as 2 > 1.5. Some boxes that miss the circle pass, too;
            // the triangles decide.
            bits |= unsigned{std::fabs(along - height) <= reach && std::fabs(out - radius) <= reach} << k;
        }
        return bits;
    };
    const double nearby = 1e-6 * getExtents().diagonal() / radius;
    double best = anyDistance;
    tree.visit(meets, [&](const BoxTree::Item& item) {
        forTriangles(FacePolygon(tree.getShape(item), vertices_),
                     [&](const TripletD& a, const TripletD& b, const TripletD& c) {
                         // The circle u cos + v sin meets the triangle's plane where its normal says so.
                         const TripletD normal = (b - a).cross(c - a);
                         const double x = normal.dot(u), y = normal.dot(v), z = normal.dot(a - centre);
                         const double size = std::hypot(x, y);
                         if (size == 0 || std::fabs(z) > size)
                             return;
                         // x cos t + y sin t = z is the same as size cos(t - middle) = z, which
                         // has two solutions. For x = 0, y = 2 and z = 1 they are 90 - 60 = 30 and
                         // 90 + 60 = 150 degrees.
                         const double middle = std::atan2(y, x), spread = std::acos(z / size);
                         for (double t : {middle - spread, middle + spread}) {
                             // Brings the angle to between -pi and pi, so that 270 degrees is
                             // compared as -90, the shorter way.
                             t = std::remainder(t, 2 * std::numbers::pi);
                             if (std::fabs(t) > nearby && std::fabs(t) < std::fabs(best) &&
                                 isInTriangle(centre + u * std::cos(t) + v * std::sin(t), a, b, c))
                                 best = t;
                         }
                     });
        return false;
    });
    if (best == anyDistance)
        return false;
    angle = best;
    return true;
}

} // namespace yol
