#pragma once

#include "DerivedGeometry.h"

// Faces cut along the sides of convex polygons.
namespace yol {

// A side of the polygon, and how far points lie on its inner side.
struct Border {
    TripletD point, inward;
    double distance(const TripletD& p) const { return inward.dot(p - point); }
};

inline std::vector<Border> makeSides(const std::vector<Triplet>& polygon) {
    TripletD middle;
    for (const Triplet& corner : polygon)
        middle += TripletD(corner) * (1.0 / static_cast<double>(polygon.size()));
    std::vector<Border> sides;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const TripletD corner(polygon[i]), along = TripletD(polygon[(i + 1) % polygon.size()]) - corner;
        TripletD inward = middle - corner;
        inward -= along * (inward.dot(along) / along.dot(along));
        inward.normalize();
        sides.push_back({corner, inward});
    }
    return sides;
}

// A corner of a cut face, as a mixture of vertices of the surface.
struct Corner {
    TripletD point;
    std::vector<int> vertices;
    std::vector<double> weights;
    int side = 0; // of the polygon, that it lies on

    static Corner between(const Corner& a, const Corner& b, double share, int side) {
        Corner c{a.point + (b.point - a.point) * share, a.vertices, a.weights, side};
        for (double& weight : c.weights)
            weight *= 1 - share;
        for (size_t i = 0; i < b.vertices.size(); ++i) {
            const auto known = std::find(c.vertices.begin(), c.vertices.end(), b.vertices[i]);
            if (known != c.vertices.end())
                c.weights[static_cast<size_t>(known - c.vertices.begin())] += share * b.weights[i];
            else {
                c.vertices.push_back(b.vertices[i]);
                c.weights.push_back(share * b.weights[i]);
            }
        }
        return c;
    }
    int addTo(DerivedGeometry& geometry) const {
        if (vertices.size() == 1)
            return geometry.addVertex(vertices[0]);
        if (vertices.size() == 2)
            return geometry.addOnEdge(vertices[0], vertices[1], weights[1], side);
        return geometry.addMixture(vertices, weights);
    }
};
using Corners = std::vector<Corner>;

// Cuts a face along the line of one side.
inline void split(const Corners& face, const Border& side, int number, Corners& inner, Corners& outer) {
    inner.clear();
    outer.clear();
    for (size_t i = 0; i < face.size(); ++i) {
        const Corner &a = face[i], &b = face[(i + 1) % face.size()];
        const double da = side.distance(a.point), db = side.distance(b.point);
        if (da >= 0)
            inner.push_back(a);
        if (da <= 0)
            outer.push_back(a);
        if ((da > 0 && db < 0) || (da < 0 && db > 0)) {
            inner.push_back(Corner::between(a, b, da / (da - db), number));
            outer.push_back(inner.back());
        }
    }
}

} // namespace yol
