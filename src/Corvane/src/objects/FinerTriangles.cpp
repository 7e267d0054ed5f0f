/*
 * Refines the triangles of a surface until their sides fit the mesh elements they pass through.
 * Faces are first cut into triangles; then rounds follow in which new sides are measured against
 * the elements, sides that are too long get a middle, and the triangles are split at these
 * middles. Middles are kept by side, not by triangle, so neighbours split a common side at the
 * same vertex and no gaps open. The same rounds serve both to build a finer surface and, with a
 * limit on the vertices, to tell whether a surface is too coarse.
 */
#include "Corvane/src/objects/FinerTriangles.h"

#include "Corvane/src/objects/WayThrough.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <array>
#include <cfloat>
#include <optional>
#include <unordered_map>

namespace yol {

namespace {

using Triangle = std::array<int, 3>;

// What two boxes have in common.
std::optional<Extents> findCommon(const Extents& a, const Extents& b) {
    // Boxes that just touch have a common box without thickness, which counts. The negated
    // comparison also rejects NaN.
    Extents common;
    for (size_t axis = 0; axis < 3; ++axis) {
        common.min[axis] = std::max(a.min[axis], b.min[axis]);
        common.max[axis] = std::min(a.max[axis], b.max[axis]);
        if (!(common.min[axis] <= common.max[axis]))
            return {};
    }
    return common;
}

// In one of the directions.
bool reachesBeyondBothEnds(const Extents& own, const Extents& box) {
    for (size_t axis = 0; axis < 3; ++axis)
        if (own.min[axis] < box.min[axis] && own.max[axis] > box.max[axis])
            return true;
    return false;
}

// Holds the growing list of vertices and what was decided about each side so far. Vertices are
// only appended during the rounds, so the surface's own keep their indices and triangles of
// earlier rounds stay valid.
class Splitter {
  public:
    // How long sides may be, beside the elements that they pass.
    enum class Longest { asShortest, twiceLongest };

    Splitter(const std::vector<const Geometry*>& meshes, const Geometry& surface, Longest longest, int finerAtRim)
        : meshes_(meshes), places_(surface.getVertices()), longest_(longest), finerAtRim_(finerAtRim) {
        // Each box is that of a mesh, widened by its reach and cut to the surface. Meshes away
        // from the surface add none.
        for (const Geometry* mesh : meshes) {
            const Triplet reach(getReach(*mesh));
            const auto& [min, max] = mesh->getExtents();
            if (const auto common = findCommon({min - reach, max + reach}, surface.getExtents()))
                boxes_.push_back(*common);
        }
        Extents all;
        for (const Extents& box : boxes_)
            all.add(box);
        // Where the boxes together have a diagonal of 10, sides up to 0.01 stay whole, however
        // thin the elements are.
        least_ = boxes_.empty() ? 0 : all.diagonal() / 1000;
        // At coordinates near 1,000,000 the limit is at least 2 × 1.19e-7 × 1,000,000, about 0.24.
        for (size_t axis = 0; axis < 3 && !boxes_.empty(); ++axis) // on a map the middle of a short side is its end
            least_ = std::max(least_, 2.0 * FLT_EPSILON * std::max(std::abs(all.min[axis]), std::abs(all.max[axis])));
    }

    // Goes on until they are as fine as the meshes, or have more corners than this.
    std::vector<Triangle> split(std::vector<Triangle> triangles, size_t most = SIZE_MAX) {
        // A round that adds no vertex ends the work. When the limit is passed, the triangles come
        // back as they were before the round, while the vertices already include its middles; that
        // suits a caller who just counts them.
        while (true) {
            const size_t before = places_.size();
            decideAbout(triangles);
            openThoseAroundMeshes(triangles);
            if (places_.size() == before || places_.size() > most)
                return triangles;
            // Has to come before the parts are made: addParts() looks at the longest side first
            // and would leave a triangle whole if just a shorter one had a middle.
            halveLongestSides(triangles);
            std::vector<Triangle> parts;
            for (const Triangle& triangle : triangles)
                addParts(triangle, parts);
            triangles = std::move(parts);
        }
    }
    const TripletYOLVector& getPlaces() const { return places_; }
    TripletYOLVector takePlaces() { return std::move(places_); }

  private:
    // Both are negative, so a test for a middle below 0 covers either. Real middles are indices of
    // vertices, from 0 on.
    static constexpr int none = -1, outside = -2; // in place of the middle of a side that is whole
    static constexpr size_t many = 50000;         // bodies that lie in the walls of the mesh have a rim everywhere

    // The smaller index goes into the upper half, so the sides 3-7 and 7-3 have one key.
    static uint64_t keyOf(int a, int b) { return uint64_t(std::min(a, b)) << 32 | uint64_t(std::max(a, b)); }

    // Neighbours share their sides, so they agree.
    void decideAbout(const std::vector<Triangle>& triangles) {
        // Only sides not met in an earlier round are listed, so each is measured once.
        std::vector<std::pair<int, int>> sides;
        for (const Triangle& t : triangles)
            for (size_t i = 0; i < 3; ++i)
                if (middles_.try_emplace(keyOf(t[i], t[(i + 1) % 3]), none).second)
                    sides.emplace_back(t[i], t[(i + 1) % 3]);
        const std::vector<double> allowed = findAllowedLengths(sides, triangles.size() < many ? finerAtRim_ : 1);
        for (size_t i = 0; i < sides.size(); ++i) {
            const auto [a, b] = sides[i];
            // No element was met at any of the points tried, so there is no length to compare
            // with.
            if (allowed[i] == DBL_MAX)
                middles_[keyOf(a, b)] = outside;
            else if (findLength(a, b) > 1.01 * std::max(least_, allowed[i]))
                halve(a, b);
        }
    }

    // A mesh may lie in the middle of a triangle, where none of its sides meets it.
    void openThoseAroundMeshes(const std::vector<Triangle>& triangles) {
        for (const Triangle& triangle : triangles) {
            const auto [a, b, c] = beginWithLongestSide(triangle);
            // One side that met an element is enough to leave the triangle to the usual measure.
            if (getMiddle(a, b) != outside || getMiddle(b, c) != outside || getMiddle(c, a) != outside)
                continue;
            const double length = findLength(a, b);
            Extents own{places_[size_t(a)], places_[size_t(a)]};
            for (const int corner : {b, c})
                own.add({places_[size_t(corner)], places_[size_t(corner)]});
            // With a box diagonal of 8, triangles with a side above 2 are opened. The second
            // condition is for thin boxes: for one of 100 by 1 a quarter is about 25, but a
            // triangle with a side of 10 that spans 6 by 8 across it shares just 6 by 1 with it,
            // so it is opened too.
            if (length > least_ && std::ranges::any_of(boxes_, [&](const Extents& box) {
                    const auto common = findCommon(own, box);
                    return common && (length > box.diagonal() / 4 ||
                                      (length > common->diagonal() && reachesBeyondBothEnds(own, box)));
                }))
                halve(a, b);
        }
    }

    // Triangles that are split at a shorter side alone would become ever thinner, without end.
    void halveLongestSides(const std::vector<Triangle>& triangles) {
        // A new middle on a longest side may lie on a shorter side of the neighbour, which then
        // needs its own longest side halved. So passes repeat until one changes nothing. This
        // ends, as every change uses up a side without a middle. Sides marked as outside may get
        // one here, too.
        for (bool isDone = false; !isDone;) {
            isDone = true;
            for (const Triangle& triangle : triangles) {
                const auto [a, b, c] = beginWithLongestSide(triangle);
                if (getMiddle(a, b) >= 0 || (getMiddle(b, c) < 0 && getMiddle(c, a) < 0))
                    continue;
                halve(a, b);
                isDone = false;
            }
        }
    }

    double findLength(int a, int b) const { return (places_[size_t(b)] - places_[size_t(a)]).length(); }
    int getMiddle(int a, int b) const { return middles_.at(keyOf(a, b)); }
    // The index is taken before the vertex is appended. Callers make sure that the side has no
    // middle yet; a second one would leave the first without use.
    void halve(int a, int b) {
        middles_[keyOf(a, b)] = int(places_.size());
        places_.push_back((places_[size_t(a)] + places_[size_t(b)]) * 0.5f);
    }

    Triangle beginWithLongestSide(Triangle t) const {
        // Turning the corners keeps their order and thus the way the triangle faces. Lengths of 3,
        // 5 and 4 turn (a, b, c) into (b, c, a).
        const std::array lengths = {findLength(t[0], t[1]), findLength(t[1], t[2]), findLength(t[2], t[0])};
        std::ranges::rotate(t, t.begin() + (std::ranges::max_element(lengths) - lengths.begin()));
        return t;
    }

    // What lies so little outside has values, too: a drawing of an inlet has its own rounding.
    static float getReach(const Geometry& mesh) {
        // The preference is a percentage: with a diagonal of 20, a tolerance of 1 gives a reach of
        // 0.2.
        return mesh.getExtents().diagonal() * Preferences::instance()->getFloatValue("Interpolation Tolerance") / 100;
    }

    // A part of a side may lie in a hole of the mesh, such as a building.
    std::vector<double> findAllowedLengths(const std::vector<std::pair<int, int>>& sides, int finerAtRim) const {
        // Five points stand for each side, one after another: point 12 belongs to side 12 / 5 = 2
        // and is its middle. A side for which no point meets an element keeps DBL_MAX.
        constexpr std::array parts = {0.f, 0.25f, 0.5f, 0.75f, 1.f};
        std::vector<Triplet> points;
        for (const auto& [a, b] : sides)
            for (const float part : parts)
                points.push_back(places_[size_t(a)] + (places_[size_t(b)] - places_[size_t(a)]) * part);
        std::vector<double> atPoints(points.size(), DBL_MAX), allowed(sides.size(), DBL_MAX);
        const auto take = [&](const Geometry& mesh, size_t i, const Shape& element) {
            const auto [a, b] = sides[i / parts.size()];
            const Triplet way = places_[size_t(b)] - places_[size_t(a)];
            if (!element || !(way.length() > 0))
                return;
            // Measured along the side, so a flat element allows long sides along it and short ones
            // across. Where elements overlap at a point, the shortest way counts.
            const double through = findWayThrough(element, mesh.getVertices(), TripletD(way) / way.length());
            if (through > 0)
                atPoints[i] = std::min(atPoints[i], through);
        };
        // The searches are prepared here, before the parallel part begins to ask the meshes.
        std::vector<float> reaches;
        for (const Geometry* mesh : meshes_) {
            reaches.push_back(getReach(*mesh));
            mesh->prepareSearch();
        }
        // Each call writes to atPoints within its own stretch alone, so no lock is needed.
        parallelFor(points.size(), 1 << 10, [&](size_t begin, size_t end) {
            Extents all; // they are neighbours, so most of many meshes lie elsewhere
            for (size_t i = begin; i < end; ++i)
                all.add({points[i], points[i]});
            for (size_t m = 0; m < meshes_.size(); ++m)
                if (const auto& [min, max] = meshes_[m]->getExtents();
                    findCommon({min - Triplet(reaches[m]), max + Triplet(reaches[m])}, all))
                    meshes_[m]->findElements({points.data() + begin, end - begin},
                                             [&](size_t i, const shapeIndex& element, const std::vector<float>&) {
                                                 // The index counts from the start of the stretch
                                                 // that was passed, hence the added `begin`.
                                                 take(*meshes_[m], begin + i, element.shape);
                                             });
            std::vector<float> weights;
            // Points that no element contains try the nearest one within reach, mesh by mesh until
            // one gives a length. With 50000 sides or more this step is left out.
            for (size_t i = begin; sides.size() < many && i < end; ++i)
                for (size_t m = 0; m < meshes_.size() && atPoints[i] == DBL_MAX; ++m)
                    take(*meshes_[m], i, meshes_[m]->findNearestElement(points[i], reaches[m], weights).shape);
        });
        for (size_t i = 0; i < sides.size(); ++i) {
            const auto first = atPoints.begin() + long(i * parts.size()), end = first + parts.size();
            // If the points give 0.1, 0.2 and 0.4 and two lie outside, asShortest allows 0.1 and
            // twiceLongest 0.8. A finerAtRim of 2 then halves that, since part of the side is
            // outside.
            allowed[i] = *std::min_element(first, end);
            if (longest_ == Longest::twiceLongest)
                for (auto at = first; at != end; ++at)
                    allowed[i] = *at < DBL_MAX ? std::max(allowed[i], 2 * *at) : allowed[i];
            if (allowed[i] < DBL_MAX && std::find(first, end, DBL_MAX) != end)
                allowed[i] /= finerAtRim;
        }
        return allowed;
    }

    // Gives one part without middles, two if just the longest side has one, three with one more
    // and four with all. All parts keep the corner order of the whole.
    void addParts(const Triangle& triangle, std::vector<Triangle>& parts) const {
        const auto [a, b, c] = beginWithLongestSide(triangle);
        const int middle = getMiddle(a, b);
        if (middle < 0) {
            parts.push_back(triangle);
            return;
        }
        for (const auto& [from, to] : {std::pair(b, c), std::pair(c, a)})
            if (const int half = getMiddle(from, to); half < 0)
                parts.push_back({middle, from, to});
            else
                parts.insert(parts.end(), {{middle, from, half}, {middle, half, to}});
    }

    // A reference: the caller's list must outlive the splitter.
    const std::vector<const Geometry*>& meshes_;
    TripletYOLVector places_;
    double least_; // thin layers at walls would take any number of triangles
    const Longest longest_;
    const int finerAtRim_;
    std::vector<Extents> boxes_;                // of the meshes, as far as the surface reaches
    std::unordered_map<uint64_t, int> middles_; // of sides, by their ends
};

// Cuts each face into a fan from its first corner: 0, 1, 2, 3 gives (0, 1, 2) and (0, 2, 3).
std::vector<Triangle> listTriangles(const Geometry& surface) {
    std::vector<Triangle> all;
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const auto corners = set->getVertices(i);
            for (size_t k = 2; k < corners.size(); ++k)
                all.push_back({corners[0], corners[k - 1], corners[k]});
        }
    return all;
}

} // namespace

GeometryAutoPtr makeAsFineAs(const std::vector<const Geometry*>& meshes, const Geometry& surface, int finerAtRim) {
    Splitter splitter(meshes, surface, Splitter::Longest::asShortest, finerAtRim);
    const std::vector<Triangle> all = splitter.split(listTriangles(surface));
    GeometryAutoPtr finer = GeometryAPI::instance()->newGeometry();
    // The vertices are moved out, so this has to follow split(), which still needs them.
    finer->getVertices() = splitter.takePlaces();
    int* corner = finer->addFaceSet("TRI", ShapeType::Triangle, all.size())->vertices();
    for (const Triangle& triangle : all)
        corner = std::ranges::copy(triangle, corner).out;
    return finer;
}

bool isCoarserThan(const std::vector<const Geometry*>& meshes, const Geometry& surface) {
    // A closed surface of triangles with 1,000 corners has about 3,000 sides, so the limit of
    // 2,000 is passed once more than 1,000 middles are added, in one round or several.
    const size_t most = 2 * surface.getVertices().size(); // they become four times as many where all sides are halved
    Splitter splitter(meshes, surface, Splitter::Longest::twiceLongest, 1); // sides of the mesh end at smaller elements
    splitter.split(listTriangles(surface), most);
    return splitter.getPlaces().size() > most;
}

} // namespace yol
