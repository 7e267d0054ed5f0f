/*
 * Expresses a point as a mixture of a shape's nodes and measures how far outside the shape it
 * lies. fetch first moves the nodes so that the point becomes the origin, which the solvers all
 * rely on. Tetrahedra and triangles are solved directly from ratios of volumes or areas, while the
 * other fixed shapes need an iteration for their local coordinates. Where an iteration fails, the
 * shape is split into simple parts around its centre, and the part that the point is least outside
 * of supplies the weights. Weights may come out negative; limitWeights is the separate step that
 * brings them onto the border.
 */
#include "ShapeWeights.h"

#include "FacePolygon.h"
#include "ShapeSet.h"

#include <limits>

namespace yol {
namespace {

// Infinity loses each `<` against a finite result, so a useless part never replaces a usable one,
// and callers can detect it with std::isfinite.
constexpr double useless = std::numeric_limits<double>::infinity();

double det(const TripletD& a, const TripletD& b, const TripletD& c) {
    return a.dot(b.cross(c));
}

// The origin as a mixture of four points. Returns how far outside it lies.
double tetrahedronWeights(const TripletD& a, const TripletD& b, const TripletD& c, const TripletD& d, double* w) {
    // Each weight is the volume with the origin put in place of that node, divided by the whole
    // volume. The orientation of the nodes cancels out in the division. For the corner tetrahedron
    // of a unit cube and the point (0.25,0.25,0.25), all four weights are 0.25 and the result is
    // -0.25.
    const double volume = det(b - a, c - a, d - a);
    if (volume == 0)
        return useless;
    w[0] = det(b, c, d) / volume;
    w[1] = -det(a, c, d) / volume;
    w[2] = det(a, b, d) / volume;
    // Taken from the others, so that the sum is 1 whatever the rounding.
    w[3] = 1 - w[0] - w[1] - w[2];
    return -std::min(std::min(w[0], w[1]), std::min(w[2], w[3]));
}

// Where an element's own coordinates (r, s, t) reach the origin, by Newton's method from the centre. `at` gives the
// place and its three derivatives; `outside` how far coordinates leave the element. False when the method fails.
struct Place {
    TripletD x, dr, ds, dt;
};
// `rst` holds the start on entry and the last iterate on return, also after a failure. An element
// with parallel sides is reached in the first step, and the second one merely confirms it.
template <class At, class Outside>
bool findLocalCoordinates(At at, Outside outside, double* rst) {
    for (int step = 0; step < 12; ++step) {
        const Place p = at(rst[0], rst[1], rst[2]);
        const double volume = det(p.dr, p.ds, p.dt);
        if (volume == 0)
            return false;
        // Cramer's rule for the step d with dr * d[0] + ds * d[1] + dt * d[2] = x. Subtracting it
        // moves the linearised place to the origin.
        const double d[3] = {det(p.x, p.ds, p.dt) / volume, det(p.dr, p.x, p.dt) / volume,
                             det(p.dr, p.ds, p.x) / volume};
        for (int i = 0; i < 3; ++i)
            rst[i] -= d[i];
        // Steps are in local coordinates, so the limit is relative to the element and independent
        // of the unit of length.
        if (std::max({std::fabs(d[0]), std::fabs(d[1]), std::fabs(d[2])}) < 1e-6)
            return true;
        // The coordinates have not converged here, but callers apply the same `outside` to them
        // and so report more than 3, which is enough to rule the element out.
        if (outside(rst) > 3)
            return true; // far away
    }
    return false;
}

// The largest overshoot over the six sides: (0.5, 1.2, 0.3) gives 0.2, and the centre gives -0.5.
double outsideOfUnitCube(const double* rst) {
    return std::max({-rst[0], rst[0] - 1, -rst[1], rst[1] - 1, -rst[2], rst[2] - 1});
}

double hexahedronWeights(const TripletD* p, double* w) {
    // Bit 0 of a node's index stands for r, bit 1 for s and bit 2 for t, so node 5 sits at r = 1,
    // s = 0, t = 1. The vectors rs, rt, st and rst measure the departure from a parallelepiped and
    // vanish for one.
    const TripletD r0 = p[1] - p[0], s0 = p[2] - p[0], t0 = p[4] - p[0];
    const TripletD rs = p[3] - p[2] - r0, rt = p[5] - p[4] - r0, st = p[6] - p[4] - s0;
    const TripletD rst = p[7] - p[6] - (p[5] - p[4]) - rs;
    const auto at = [&](double r, double s, double t) {
        const TripletD dr = r0 + rs * s + (rt + rst * s) * t;
        const TripletD ds = s0 + rs * r + (st + rst * r) * t;
        const TripletD dt = t0 + rt * r + (st + rst * r) * s;
        // The place is linear in r, and dr already gathers everything that r multiplies, so dr * r
        // adds all those terms at once.
        return Place{p[0] + s0 * s + (t0 + st * s) * t + dr * r, dr, ds, dt};
    };
    double c[3] = {0.5, 0.5, 0.5};
    if (!findLocalCoordinates(at, outsideOfUnitCube, c))
        return useless;
    // Follows the same bits: at c = (0.25, 0.5, 0.5), node 5 gets 0.25 * 0.5 * 0.5 = 0.0625.
    for (int i = 0; i < 8; ++i)
        w[i] = (i & 1 ? c[0] : 1 - c[0]) * (i & 2 ? c[1] : 1 - c[1]) * (i & 4 ? c[2] : 1 - c[2]);
    return outsideOfUnitCube(c);
}

double wedgeWeights(const TripletD* p, double* w) {
    // Nodes 0 to 2 form one triangle and 3 to 5 the opposite one in the same order. Here r and s
    // run within the triangle, t from one to the other.
    const TripletD r0 = p[1] - p[0], s0 = p[2] - p[0], t0 = p[3] - p[0];
    const TripletD rt = p[4] - p[3] - r0, st = p[5] - p[3] - s0;
    const auto at = [&](double r, double s, double t) {
        const TripletD dr = r0 + rt * t, ds = s0 + st * t, dt = t0 + rt * r + st * s;
        return Place{p[0] + t0 * t + dr * r + ds * s, dr, ds, dt};
    };
    // The slanted side of the triangle is r + s = 1, so (0.7, 0.5, 0.5) lies 0.2 outside although
    // each coordinate is below 1.
    const auto outside = [](const double* c) { return std::max({-c[0], -c[1], c[0] + c[1] - 1, -c[2], c[2] - 1}); };
    double c[3] = {1 / 3., 1 / 3., 0.5};
    if (!findLocalCoordinates(at, outside, c))
        return useless;
    const double corner[3] = {1 - c[0] - c[1], c[0], c[1]};
    for (int i = 0; i < 3; ++i) {
        w[i] = corner[i] * (1 - c[2]);
        w[i + 3] = corner[i] * c[2];
    }
    return outside(c);
}

// A hexahedron whose top nodes coincide. Each cut along its base is the base made smaller: `size` times as large.
// Beside the apex, where there is no cut, the place within it would grow beyond all bounds, but not its share of the
// base.
double pyramidWeights(const TripletD* p, double* w) {
    // Base nodes run around the base, so s leads to node 3 and node 2 is opposite node 0, unlike
    // the order in a hexahedron.
    const TripletD r0 = p[1] - p[0], s0 = p[3] - p[0], rs = p[2] - p[3] - r0, down = p[0] - p[4];
    // Nodes are relative to the point, so the length of p[4] is the distance to the apex. There
    // `size` is 0 and r and s are undefined; returning 0 counts the point as on the border.
    if (p[4].length() <= 1e-8 * (r0.length() + s0.length())) { // in the apex
        std::fill_n(w, 4, 0.0);
        w[4] = 1;
        return 0;
    }
    double r = 0.5, s = 0.5, ofR = 0, ofS = 0, size = 0; // ofR = r * size
    bool isFound = false;
    for (int step = 0; step < 12 && !isFound; ++step) {
        // The place is p[4] + down * size + r0 * ofR + s0 * ofS + rs * (ofR * ofS / size). This is
        // of first degree in the three unknowns taken together, so a Newton step yields their new
        // values directly and needs only r and s from the step before.
        const TripletD dr = r0 + rs * s, ds = s0 + rs * r, dSize = down - rs * (r * s);
        const double volume = det(dr, ds, dSize);
        if (volume == 0)
            return useless;
        ofR = -det(p[4], ds, dSize) / volume;
        ofS = -det(dr, p[4], dSize) / volume;
        size = -det(dr, ds, p[4]) / volume;
        // Close to the apex the quotients can become huge; the clamp keeps the next step's
        // derivatives usable.
        const auto limited = [&](double share) { return size > 0 ? std::clamp(share / size, -2.0, 3.0) : 0.5; };
        // With a parallelogram as base the equations are linear and the first solution is exact.
        // Beyond the apex, accuracy is not needed: with size = -0.4, either -ofR or ofR - size is
        // at least 0.2, so the point counts as outside. The comparison needs the old r and s and
        // must precede their update.
        isFound = rs == TripletD() || size <= 0 || // beyond the apex
                  std::max(std::fabs(limited(ofR) - r), std::fabs(limited(ofS) - s)) < 1e-6;
        r = limited(ofR);
        s = limited(ofS);
    }
    if (!isFound)
        return useless;
    // The bilinear share of node 2. It is added and subtracted equally among the base weights, so
    // that all five sum to 1.
    const double opposite = r * s * size;
    w[0] = size - ofR - ofS + opposite;
    w[1] = ofR - opposite;
    w[2] = opposite;
    w[3] = ofS - opposite;
    w[4] = 1 - size;
    // Compares ofR and ofS with `size` instead of r and s with 1, which stays bounded near the
    // apex: size 0.5 and ofR 0.6 give 0.1.
    return std::max({-ofR, ofR - size, -ofS, ofS - size, size - 1});
}

// Any element as one part for each face: a tetrahedron or pyramid with its tip in the element's centre, or tetrahedra
// around the middle of the face. The centres are means of the nodes.
double decomposedWeights(const Shape& element, const TripletD* p, double* w) {
    const int count = element.getNumVertices();
    TripletD centre;
    for (int i = 0; i < count; ++i)
        centre += p[i];
    centre *= 1.0 / count;
    double best = useless;
    // The tip's weight goes to all nodes; the corners have theirs from the part.
    const auto take = [&](double outside, double ofTip, auto corners, const double* ofCorners) {
        // Written as a negation so that NaN is turned away as well. On a tie the earlier part
        // stays.
        if (!(outside < best))
            return false;
        best = outside;
        // Overwrites what an earlier part left behind. With 8 nodes, a tip weight of 0.4 gives
        // each 0.05 before the corners are added.
        std::fill_n(w, count, ofTip / count);
        for (size_t i = 0; i < corners.size(); ++i)
            w[corners[i]] += ofCorners[i];
        return true;
    };
    for (int f = 0; f < element.getNumFaces(); ++f) {
        const auto face = element.getFace(f);
        double part[5];
        if (face.size() == 3) {
            const double outside = tetrahedronWeights(centre, p[face[0]], p[face[1]], p[face[2]], part);
            take(outside, part[0], face, part + 1);
        } else if (face.size() == 4) {
            // pyramidWeights expects the tip last, so the centre's weight is part[4] here but
            // part[0] for the tetrahedra.
            const TripletD pyramid[] = {p[face[0]], p[face[1]], p[face[2]], p[face[3]], centre};
            const double outside = pyramidWeights(pyramid, part);
            take(outside, part[4], face, part);
        } else {
            TripletD middle;
            for (const LocalNode node : face)
                middle += p[node];
            middle *= 1.0 / static_cast<double>(face.size());
            for (size_t i = 0; i < face.size(); ++i) {
                const std::array corners{face[i], face[i + 1 < face.size() ? i + 1 : 0]};
                const double outside = tetrahedronWeights(centre, middle, p[corners[0]], p[corners[1]], part);
                // The middle's weight part[1] is spread over the face only if the part was taken:
                // otherwise w still belongs to a better part. With five corners, 0.5 adds 0.1 to
                // each.
                if (take(outside, part[0], corners, part + 2))
                    for (const LocalNode node : face)
                        w[node] += part[1] / static_cast<double>(face.size());
            }
        }
    }
    return best;
}

// The origin as a mixture of three points of a plane, which has the given unit normal.
double triangleWeights(const TripletD& a, const TripletD& b, const TripletD& c, const TripletD& normal, double* w) {
    // Twice the signed area as seen along the normal. The weights are ratios of such areas, so
    // reversing the normal changes nothing.
    const double area = normal.dot((b - a).cross(c - a));
    if (area == 0)
        return useless;
    w[0] = normal.dot(b.cross(c)) / area;
    w[1] = normal.dot(c.cross(a)) / area;
    w[2] = 1 - w[0] - w[1];
    return -std::min({w[0], w[1], w[2]});
}

double quadrilateralWeights(const TripletD* p, const TripletD& normal, double* w) {
    // The corners run around the face: node 1 lies along r, node 3 along s and node 2 opposite
    // node 0.
    const TripletD r0 = p[1] - p[0], s0 = p[3] - p[0], rs = p[2] - p[3] - r0;
    // The third coordinate leaves the plane.
    const auto at = [&](double r, double s, double t) {
        const TripletD dr = r0 + rs * s, ds = s0 + rs * r;
        return Place{p[0] + dr * r + s0 * s + normal * t, dr, ds, normal};
    };
    // Leaves out the third coordinate, which exists only to give the solver three independent
    // directions.
    const auto outside = [](const double* c) { return std::max({-c[0], c[0] - 1, -c[1], c[1] - 1}); };
    double c[3] = {0.5, 0.5, 0};
    if (!findLocalCoordinates(at, outside, c))
        return useless;
    w[0] = (1 - c[0]) * (1 - c[1]);
    w[1] = c[0] * (1 - c[1]);
    w[2] = c[0] * c[1];
    w[3] = (1 - c[0]) * c[1];
    return outside(c);
}

double polygonWeights(const std::vector<TripletD>& p, const TripletD& normal, double* w) {
    TripletD middle;
    for (const TripletD& corner : p)
        middle += corner;
    const double share = 1.0 / static_cast<double>(p.size());
    middle *= share;
    double best = useless;
    // Goes through the triangles between the middle and each side, and keeps the one that the
    // point is least outside of. The middle is the mean of the corners, so its weight is shared
    // out equally.
    for (size_t i = 0; i < p.size(); ++i) {
        const size_t next = i + 1 < p.size() ? i + 1 : 0;
        double part[3];
        const double outside = triangleWeights(middle, p[i], p[next], normal, part);
        if (!(outside < best))
            continue;
        best = outside;
        std::fill_n(w, p.size(), part[0] * share);
        w[i] += part[1];
        w[next] += part[2];
    }
    return best;
}

// The nodes relative to the point.
template <class List>
bool fetch(const Shape& shape, const TripletD& point, const Triplet* vertices, List& p) {
    // The node numbers are used as indices without a test, so they must have passed
    // ShapeSet::check or be known to exist.
    const int* const nodes = shape.getVertices();
    const int count = shape.getNumVertices();
    for (int i = 0; i < count; ++i) {
        const Triplet& vertex = vertices[nodes[i]];
        if (vertex.hasInvalidComponent())
            return false;
        // Converted before subtracting, so that the difference of two nearby places is formed in
        // double.
        p[static_cast<size_t>(i)] = TripletD(vertex) - point;
    }
    return true;
}

} // namespace

double findElementWeights(const Shape& element, const TripletD& point, const Triplet* vertices, double* w) {
    const ShapeType type = element.getType();
    if (type == ShapeType::Polyhedron) {
        std::vector<TripletD> p(static_cast<size_t>(element.getNumVertices()));
        return fetch(element, point, vertices, p) ? decomposedWeights(element, p.data(), w) : useless;
    }
    // Eight is the largest node count among the fixed types; a type with more would need more room
    // here.
    TripletD p[8];
    if (!fetch(element, point, vertices, p))
        return useless;
    double outside = useless;
    switch (type) {
    // Returns without the fallback below: the parts of a flat tetrahedron are flat too.
    case ShapeType::Tetrahedron:
        return tetrahedronWeights(p[0], p[1], p[2], p[3], w);
    case ShapeType::Hexahedron:
        outside = hexahedronWeights(p, w);
        break;
    case ShapeType::Wedge:
        outside = wedgeWeights(p, w);
        break;
    case ShapeType::Pyramid:
        outside = pyramidWeights(p, w);
        break;
    default:
        return useless;
    }
    // Folded and collapsed elements have no coordinates of their own.
    return outside < useless ? outside : decomposedWeights(element, p, w);
}

double findFaceWeights(const Shape& face, const TripletD& point, const Triplet* vertices, double* w, double& height) {
    std::vector<TripletD> p(static_cast<size_t>(face.getNumVertices()));
    if (!fetch(face, point, vertices, p))
        return useless;
    TripletD middle, normal;
    for (const TripletD& corner : p)
        middle += corner;
    middle *= 1.0 / static_cast<double>(p.size());
    // Sums the cross products of the triangles around the middle, which gives a warped face an
    // average normal. Its length is twice the area for a flat convex face.
    for (size_t i = 0; i < p.size(); ++i)
        normal += (p[i] - middle).cross(p[i + 1 < p.size() ? i + 1 : 0] - middle);
    const double length = normal.length();
    // Also catches NaN. `height` is not written on this path, so callers must look at the result
    // first.
    if (!(length > 0))
        return useless;
    normal *= 1 / length;
    // The point is the origin, so this is its signed distance, positive on the side the normal
    // points to: a middle at (0,0,-2) with normal (0,0,1) gives 2.
    height = -normal.dot(middle);
    // Flattens the corners into the plane through the point, which removes both the height and the
    // warp before the solvers for plane shapes run.
    for (TripletD& corner : p)
        corner -= normal * normal.dot(corner);
    if (p.size() == 3)
        return triangleWeights(p[0], p[1], p[2], normal, w);
    const double outside = p.size() == 4 ? quadrilateralWeights(p.data(), normal, w) : useless;
    return outside < useless ? outside : polygonWeights(p, normal, w);
}

// Sets negative weights to zero and rescales the rest to sum 1: (0.75, -0.25, 0.5) has the sum
// 1.25 left and becomes (0.6, 0, 0.4). If no weight is positive, all end as zero and nothing is
// divided.
void limitWeights(double* weights, int count) {
    double sum = 0;
    for (int i = 0; i < count; ++i)
        sum += weights[i] = std::max(weights[i], 0.0);
    if (sum > 0)
        for (int i = 0; i < count; ++i)
            weights[i] /= sum;
}

} // namespace yol
