// Points in, on and around single shapes.

#include "Edge.h"
#include "FacePolygon.h"
#include "ShapeSet.h"
#include "ShapeTables.h"
#include "ShapeWeights.h"

namespace yol {

// Drops the point onto the line through both vertices and clamps the result to the edge. With ends
// (0,0,0) and (4,0,0), the point (1,2,0) has share 4/16 = 0.25 and weights 0.75 and 0.25. At x = 6
// the share 1.5 becomes 1, and the result is still true.
bool Edge::constructWeights(const Triplet& point, const TripletYOLVector& vertices, std::vector<float>& weights) const {
    weights.assign(2, 0);
    if (first_ < 0 || second_ < 0)
        return false;
    const TripletD a(vertices[static_cast<size_t>(first_)]), b(vertices[static_cast<size_t>(second_)]);
    const double square = (b - a).dot(b - a);
    const double share = square > 0 ? std::clamp((TripletD(point) - a).dot(b - a) / square, 0.0, 1.0) : 0.5;
    weights[0] = static_cast<float>(1 - share);
    weights[1] = static_cast<float>(share);
    return square > 0;
}

// True means that the shape yields usable weights, not that the point lies in it: limitWeights
// moves points from outside onto the border. Use containsPoint to ask whether a point is inside.
bool Shape::constructWeights(const Triplet& point, const TripletYOLVector& vertices,
                             std::vector<float>& weights) const {
    if (getType() == ShapeType::Edge)
        return Edge(getVertex(0), getVertex(1)).constructWeights(point, vertices, weights);
    const int count = getNumVertices();
    std::vector<double> found(static_cast<size_t>(count));
    double height = 0;
    const double outside = isElement(getType())
                               ? findElementWeights(*this, TripletD(point), vertices.data(), found.data())
                               : findFaceWeights(*this, TripletD(point), vertices.data(), found.data(), height);
    // Cleared before the test, so that a failure leaves one zero per node and no half-computed
    // values.
    weights.assign(found.size(), 0);
    if (!std::isfinite(outside))
        return false;
    limitWeights(found.data(), count);
    std::transform(found.begin(), found.end(), weights.begin(), [](double w) { return static_cast<float>(w); });
    return true;
}

bool Shape::containsPoint(const Triplet& point, const TripletYOLVector& vertices) const {
    std::vector<double> weights(static_cast<size_t>(getNumVertices()));
    if (isElement(getType()))
        return findElementWeights(*this, TripletD(point), vertices.data(), weights.data()) <= borderTolerance;
    double height = 0;
    const double outside = findFaceWeights(*this, TripletD(point), vertices.data(), weights.data(), height);
    // Points of a warped face lie off its plane; those that came from single precision lie off its sides.
    return outside <= 1e-4 && std::fabs(height) <= 0.05 * lengthScale(vertices);
}

// Removes the part of the vector along the normal: with normal (0,0,1), (1,2,3) becomes (1,2,0).
// On failure the vector keeps its value.
bool Shape::projectIntoPlane(Triplet& vector, const TripletYOLVector& vertices) const {
    const auto normal = FacePolygon(*this, vertices).normal();
    if (!normal || vector.hasInvalidComponent())
        return false;
    const TripletD v(vector);
    vector = Triplet(v - *normal * normal->dot(v));
    return true;
}

// Treats each side as a line and takes the one that the flattened velocity reaches first. From
// (0.25,0.5) in a unit square with velocity (0.5,0), the side x = 1 is reached at time 0.75/0.5 =
// 1.5.
bool Shape::findExit(const Triplet& entry, const Triplet& velocity, const TripletYOLVector& vertices,
                     const Edge& exclude, Edge& exitEdge, Triplet& exitPoint, double& time) const {
    const FacePolygon face(*this, vertices);
    const auto normal = face.normal();
    if (!normal || velocity.hasInvalidComponent() || entry.hasInvalidComponent())
        return false;
    const TripletD v = TripletD(velocity) - *normal * normal->dot(TripletD(velocity));
    const double speed = v.length();
    if (!(speed > 0))
        return false;

    const int count = getNumVertices();
    int exit = -1;
    for (int i = 0; i < count; ++i) {
        const int next = i + 1 < count ? i + 1 : 0;
        const TripletD side = face[static_cast<size_t>(next)] - face[static_cast<size_t>(i)];
        const TripletD outward = side.cross(*normal);
        const double leaving = v.dot(outward);
        // Skips sides that the motion enters through or runs along. The limit scales with speed
        // and side length, so it bounds the angle and keeps the division below away from tiny
        // divisors.
        if (!(leaving > 1e-6 * speed * side.length()))
            continue;
        const Edge edge(getVertex(i), getVertex(next));
        if (edge == exclude)
            continue;
        // A start on a corner or, by rounding, beyond a side leaves at once.
        const double t = std::max(0.0, (face[static_cast<size_t>(i)] - TripletD(entry)).dot(outward) / leaving);
        // `time` is the caller's and means nothing until a side is found, so `exit < 0` must be
        // tested first. When two sides tie at a corner, the first one stays.
        if (exit < 0 || t < time) {
            exit = i;
            time = t;
            exitEdge = edge;
        }
    }
    if (exit < 0)
        return false;
    exitPoint = Triplet(TripletD(entry) + v * time);
    return true;
}

} // namespace yol
