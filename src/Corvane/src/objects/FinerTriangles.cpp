#include "Corvane/src/objects/FinerTriangles.h"

#include "yol/Geometry/Geometry.h"

#include <array>
#include <cfloat>
#include <unordered_map>

namespace yol {

namespace {

using Triangle = std::array<int, 3>;

// How far a line in this direction stays in the element, if that were a box.
double findWayThrough(const Shape& element, const TripletYOLVector& vertices, const Triplet& direction) {
    Triplet min, max;
    element.calcExtents(vertices, min, max);
    double way = DBL_MAX;
    for (size_t axis = 0; axis < 3 && !min.isUndefined(); ++axis)
        if (direction[axis] != 0)
            way = std::min(way, std::abs(double(max[axis] - min[axis]) / direction[axis]));
    return way;
}

class Splitter {
  public:
    Splitter(const std::vector<const Geometry*>& meshes, const Geometry& surface)
        : meshes_(meshes), places_(surface.getVertices()), least_(surface.getExtents().diagonal() / 1000) {
    } // thin layers at walls would take any number

    std::vector<Triangle> split(std::vector<Triangle> triangles) {
        std::vector<Triangle> done;
        while (!triangles.empty()) {
            decideAbout(triangles);
            std::vector<Triangle> parts;
            for (const Triangle& triangle : triangles)
                if (!addParts(triangle, parts))
                    done.push_back(triangle);
            triangles = std::move(parts);
        }
        return done;
    }
    TripletYOLVector takePlaces() { return std::move(places_); }

  private:
    static constexpr int none = -1;

    static uint64_t keyOf(int a, int b) { return uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b)); }

    // Neighbours share their sides, so they agree.
    void decideAbout(const std::vector<Triangle>& triangles) {
        std::vector<std::pair<int, int>> sides;
        for (const Triangle& t : triangles)
            for (size_t i = 0; i < 3; ++i)
                if (middles_.try_emplace(keyOf(t[i], t[(i + 1) % 3]), none).second)
                    sides.emplace_back(t[i], t[(i + 1) % 3]);
        const std::vector<double> allowed = findAllowedLengths(sides);
        for (size_t i = 0; i < sides.size(); ++i) {
            const auto [a, b] = sides[i];
            const Triplet from = places_[size_t(a)], to = places_[size_t(b)];
            if ((to - from).length() <= 1.01 * std::max(least_, allowed[i]))
                continue;
            middles_[keyOf(a, b)] = int(places_.size());
            places_.push_back((from + to) * 0.5f);
        }
    }

    // A part of a side may lie in a hole of the mesh, such as a building.
    std::vector<double> findAllowedLengths(const std::vector<std::pair<int, int>>& sides) const {
        constexpr std::array parts = {0.f, 0.25f, 0.5f, 0.75f, 1.f};
        std::vector<Triplet> points;
        for (const auto& [a, b] : sides)
            for (const float part : parts)
                points.push_back(places_[size_t(a)] + (places_[size_t(b)] - places_[size_t(a)]) * part);
        std::vector<double> atPoints(points.size(), DBL_MAX), allowed(sides.size(), DBL_MAX);
        for (const Geometry* mesh : meshes_)
            mesh->findElements(points, [&](size_t i, const shapeIndex& element, const std::vector<float>&) {
                const auto [a, b] = sides[i / parts.size()];
                const Triplet way = places_[size_t(b)] - places_[size_t(a)];
                if (element.shape && way.length() > 0)
                    atPoints[i] = std::min(
                        atPoints[i], findWayThrough(element.shape, mesh->getVertices(), way * (1 / way.length())));
            });
        for (size_t i = 0; i < points.size(); ++i)
            allowed[i / parts.size()] = std::min(allowed[i / parts.size()], atPoints[i]);
        return allowed;
    }

    // False when no side is split.
    bool addParts(Triangle t, std::vector<Triangle>& parts) const {
        const auto middle = [&](size_t side) { return middles_.at(keyOf(t[side], t[(side + 1) % 3])); };
        const auto count = (middle(0) != none) + (middle(1) != none) + (middle(2) != none);
        if (count == 0)
            return false;
        while (middle(0) == none || (count == 2 && middle(1) == none))
            std::ranges::rotate(t, t.begin() + 1);
        const auto [a, b, c] = t;
        const int ab = middle(0), bc = middle(1), ca = middle(2);
        if (count == 1)
            parts.insert(parts.end(), {{a, ab, c}, {ab, b, c}});
        else if (count == 2)
            parts.insert(parts.end(), {{ab, b, bc}, {a, ab, bc}, {a, bc, c}});
        else
            parts.insert(parts.end(), {{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}});
        return true;
    }

    const std::vector<const Geometry*>& meshes_;
    TripletYOLVector places_;
    const double least_;
    std::unordered_map<uint64_t, int> middles_; // of sides, by their ends
};

} // namespace

GeometryAutoPtr makeAsFineAs(const std::vector<const Geometry*>& meshes, const Geometry& surface) {
    std::vector<Triangle> all;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const auto corners = set->getVertices(i);
            for (size_t k = 2; k < corners.size(); ++k)
                all.push_back({corners[0], corners[k - 1], corners[k]});
        }
    Splitter splitter(meshes, surface);
    all = splitter.split(std::move(all));
    GeometryAutoPtr finer = GeometryAPI::instance()->newGeometry();
    finer->getVertices() = splitter.takePlaces();
    int* corner = finer->addFaceSet("TRI", ShapeType::Triangle, all.size())->vertices();
    for (const Triangle& triangle : all)
        corner = std::ranges::copy(triangle, corner).out;
    return finer;
}

} // namespace yol
