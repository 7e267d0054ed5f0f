#include "SurfaceBends.h"

#include "Geometry.h"
#include "SurfaceRims.h"

#include <Eigen/Dense>

namespace yol {
namespace {

// Calls take(vertex, next, last) for each corner of each face, with the vertices beside it.
template <class Take>
void forCorners(const Geometry& surface, Take take) {
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f) {
            const std::span<const int> corners = set->getVertices(f);
            for (size_t i = 0, last = corners.size() - 1; i < corners.size(); last = i++)
                take(size_t(corners[i]), size_t(corners[i + 1 < corners.size() ? i + 1 : 0]), size_t(corners[last]));
        }
}

// The ways from a vertex to those around it, seen in its tangent plane, and how the normal turns on them.
struct Ways {
    Triplet x, y;
    Eigen::Matrix2d ways = Eigen::Matrix2d::Zero(), turns = Eigen::Matrix2d::Zero(); // each times the way

    void setNormal(const Triplet& normal) {
        x = normal.cross(std::abs(normal.x()) < 0.7f ? Triplet(1, 0, 0) : Triplet(0, 1, 0));
        x.normalize();
        y = normal.cross(x);
    }
    void add(const Triplet& way, const Triplet& normalThere) {
        const Eigen::Vector2d along(way.dot(x), way.dot(y)), turn(normalThere.dot(x), normalThere.dot(y));
        ways += along * along.transpose();
        turns += turn * along.transpose();
    }
    bool isAnywhere() const { // and not on a line alone
        constexpr double line = 1e-9;
        return ways.determinant() > line * ways.trace() * ways.trace();
    }
    void describe(Bend& bend) const {
        if (!isAnywhere())
            return;
        const Eigen::Matrix2d turnOnWay = turns * ways.inverse();
        Eigen::SelfAdjointEigenSolver<Eigen::Matrix2d> axes;
        axes.computeDirect((turnOnWay + turnOnWay.transpose()) / 2);
        const Eigen::Vector2d tangent = axes.eigenvectors().col(1);
        bend.tangent = x * tangent.x() + y * tangent.y();
        bend.curvature = float(axes.eigenvalues()[1]);
        bend.across = float(axes.eigenvalues()[0]);
    }
};

// The same surface a little further on.
Bend follow(const Bend& bend, const Triplet& offset) {
    const Triplet aside = bend.normal.cross(bend.tangent);
    const float turn = bend.curvature * offset.dot(bend.tangent), turnAside = bend.across * offset.dot(aside);
    Bend there = bend;
    there.normal = bend.normal * std::sqrt(std::max(0.f, 1 - turn * turn - turnAside * turnAside)) +
                   bend.tangent * turn + aside * turnAside;
    there.normal.normalize();
    there.tangent -= there.normal * there.tangent.dot(there.normal);
    there.tangent.normalize();
    return there;
}

std::vector<char> markRim(const Geometry& surface) {
    std::vector<char> isAtRim(surface.getVertices().size());
    for (const Side& side : findFreeSides(surface))
        isAtRim[size_t(side.first)] = isAtRim[size_t(side.second)] = true;
    return isAtRim;
}

// What bends smoothly goes on to its rim as it does beside it.
void followToRim(const Geometry& surface, const std::vector<char>& isAtRim, std::vector<Bend>& bends) {
    constexpr float smooth = 0.9f; // else it is an edge
    std::vector<int> nearest(bends.size(), -1);
    const auto getWay = [&](size_t to, size_t from) { return surface.getVertices()[to] - surface.getVertices()[from]; };
    const auto offer = [&](size_t vertex, size_t other) {
        if (isAtRim[vertex] && !isAtRim[other] && bends[vertex].normal.dot(bends[other].normal) > smooth &&
            (nearest[vertex] < 0 || getWay(vertex, other).length() < getWay(vertex, size_t(nearest[vertex])).length()))
            nearest[vertex] = int(other);
    };
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f)
            for (const int vertex : set->getVertices(f))
                for (const int other : set->getVertices(f)) // at a corner of the surface, the one across the face
                    offer(size_t(vertex), size_t(other));
    for (size_t i = 0; i < bends.size(); ++i)
        if (nearest[i] >= 0)
            bends[i] = follow(bends[size_t(nearest[i])], getWay(i, size_t(nearest[i])));
}

} // namespace

bool isFlat(const Geometry& surface) {
    constexpr float sliver = 1e-4f; // of the largest face, and all together of the whole: rounding turns them anywhere
    const TripletYOLVector& areas = surface.getFaceAreaVectors();
    const auto largest = std::ranges::max_element(areas, {}, &Triplet::length);
    double whole = 0, bent = 0;
    for (const Triplet& area : areas) {
        const float size = area.length();
        whole += size;
        if (area.dot(*largest) >= 0.9999f * size * largest->length())
            continue;
        if (size > sliver * largest->length())
            return false;
        bent += size;
    }
    return bent <= sliver * whole;
}

std::vector<Bend> findBends(const Geometry& surface) {
    const TripletYOLVector& vertices = surface.getVertices();
    std::vector<Bend> bends(vertices.size());
    // Short sides tell more than long ones, and whole faces the same as when they are split into triangles.
    forCorners(surface, [&](size_t vertex, size_t next, size_t last) {
        const TripletD there(vertices[next] - vertices[vertex]), back(vertices[last] - vertices[vertex]);
        if (const double squares = there.dot(there) * back.dot(back); squares > 0)
            bends[vertex].normal += Triplet(there.cross(back) * (1 / squares));
    });
    std::vector<Ways> ways(vertices.size());
    for (size_t i = 0; i < bends.size(); ++i) {
        bends[i].normal.normalize();
        ways[i].setNormal(bends[i].normal);
    }
    // At the rim the faces lie on one side alone, and may be slivers: normals there count where there are no others.
    const std::vector<char> isAtRim = markRim(surface);
    std::vector<char> needsRim(vertices.size());
    for (const bool ofRim : {false, true}) {
        forCorners(surface, [&](size_t vertex, size_t next, size_t last) {
            for (const size_t other : {next, last})
                if (bool(isAtRim[other]) == ofRim && (!ofRim || needsRim[vertex]))
                    ways[vertex].add(vertices[other] - vertices[vertex], bends[other].normal);
        });
        for (size_t i = 0; i < ways.size(); ++i)
            needsRim[i] = !ways[i].isAnywhere();
    }
    for (size_t i = 0; i < bends.size(); ++i)
        ways[i].describe(bends[i]);
    followToRim(surface, isAtRim, bends);
    return bends;
}

} // namespace yol
