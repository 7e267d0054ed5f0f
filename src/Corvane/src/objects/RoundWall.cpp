/*
 * Moves a place on a flat face onto the curved wall that the faces approximate. The constructor
 * gathers normals at the corners of the near faces, finds the rims and sharp edges, and then fits
 * arcs along these. getPlace adds a bulge to the flat place for each pair of corners: that of the
 * edge if the pair is one, else one that follows from the two normals.
 */
#include "Corvane/src/objects/RoundWall.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <optional>
#include <unordered_map>

namespace yol {

namespace {

// For a side that stands for an arc: how far the middle of that lies beside it, where the slope at its ends is the sine
// of an angle.
double getHeight(double length, double slope) {
    // Half the chord times the tangent of half the angle at the ends, written with the sine alone:
    // length 2 and slope 0.6 give 0.6 / 1.8 = 0.33. The sign passes through, so a hollow gets a
    // negative height. The max keeps the root defined if rounding lifts a sine above 1.
    return length / 2 * slope / (1 + std::sqrt(std::max(0.0, 1 - slope * slope)));
}

constexpr double smooth = 0.64; // so far do faces and sides turn that span 50 degrees

} // namespace

RoundWall::RoundWall(const Geometry& faces, const std::vector<char>& isNear) : faces_(faces), normals_(isNear.size()) {
    std::vector<std::span<const int>> near;
    for (const ShapeSet* set : faces.getFaceSets())
        for (size_t f = 0; f < set->size(); ++f)
            if (const std::span<const int> corners = set->getVertices(f);
                std::ranges::any_of(corners, [&](int vertex) { return isNear[size_t(vertex)]; }))
                near.push_back(corners);
    // One marked corner is enough to take a face, so a marked vertex has all its faces here.
    // Normals come first because findEdges wipes those at sharp edges.
    findNormals(near);
    followEdges(findEdges(near));
}

// Short sides tell more than long ones.
void RoundWall::findNormals(const std::vector<std::span<const int>>& near) {
    const TripletYOLVector& vertices = faces_.getVertices();
    for (const std::span<const int> corners : near)
        for (size_t i = 0, last = corners.size() - 1; i < corners.size(); last = i++) {
            const Triplet& corner = vertices[size_t(corners[i])];
            const TripletD there(vertices[size_t(corners[i + 1 < corners.size() ? i + 1 : 0])] - corner),
                back(vertices[size_t(corners[last])] - corner);
            // This weighs a corner by its sine over the product of both lengths: a right angle
            // between sides of 1 and 2 counts 0.5, between two sides of 1 it counts 1. A side
            // without length would divide by zero.
            if (const double squares = there.dot(there) * back.dot(back); squares > 0)
                normals_[size_t(corners[i])] += Triplet(there.cross(back) * (1 / squares));
        }
    for (Triplet& normal : normals_)
        normal.normalize();
}

std::vector<RoundWall::Ends> RoundWall::findEdges(const std::vector<std::span<const int>>& near) {
    std::vector<std::pair<Ends, uint32_t>> sides; // with the face
    for (size_t face = 0; face < near.size(); ++face)
        for (size_t i = 0, last = near[face].size() - 1; i < near[face].size(); last = i++)
            sides.emplace_back(std::minmax(near[face][last], near[face][i]), uint32_t(face));
    tbb::parallel_sort(sides.begin(), sides.end());
    std::vector<Ends> edges;
    for (size_t i = 0; i < sides.size(); ++i) {
        const Ends ends = sides[i].first;
        if (i + 1 == sides.size() || sides[i + 1].first != ends) {
            edges.push_back(ends);
            continue;
        }
        // The index moves on to the second face, which would otherwise pass for a rim in the next
        // round.
        const Triplet normal = getNormal(near[sides[i].second], faces_.getVertices()),
                      other = getNormal(near[sides[++i].second], faces_.getVertices());
        if (normal.isUndefined() || other.isUndefined() || normal.dot(other) >= smooth)
            continue;
        edges.push_back(ends);
        // Without a normal here, a side that leads away from the edge bends as its other end
        // tells. A mean over both faces would round the edge off.
        normals_[size_t(ends.first)] = normals_[size_t(ends.second)] = {};
    }
    return edges;
}

// A flat side of a round body ends in a circle, for which its last sides stand.
void RoundWall::followEdges(const std::vector<Ends>& edges) {
    std::unordered_map<int, std::vector<int>> beside;
    for (const auto& [first, second] : edges) {
        beside[first].push_back(second);
        beside[second].push_back(first);
    }
    const auto getWay = [&](int from, int to) {
        return TripletD(faces_.getVertices()[size_t(to)]) - TripletD(faces_.getVertices()[size_t(from)]);
    };
    // On which an edge passes a vertex, coming from another one; none in a corner.
    const auto findTangent = [&](int from, int vertex) -> std::optional<TripletD> {
        const std::vector<int>& others = beside[vertex];
        if (others.size() != 2)
            return std::nullopt;
        const TripletD before = getWay(from, vertex), behind = getWay(vertex, others[others[0] == from]);
        const double squares = before.dot(before), squaresBehind = behind.dot(behind);
        if (!(before.dot(behind) > smooth * std::sqrt(squares * squaresBehind)))
            return std::nullopt;
        // The tangent of the circle through the three points: divided by their squares, both ways
        // deviate from it equally, to opposite sides.
        const TripletD tangent = before / squares + behind / squaresBehind;
        return tangent / tangent.length();
    };
    for (const auto& [first, second] : edges) {
        const std::optional<TripletD> there = findTangent(first, second), back = findTangent(second, first);
        const TripletD way = getWay(first, second);
        const double length = way.length();
        TripletD slope;
        // Both tangents lean inwards at their ends, hence the minus; a single one counts in full.
        // In an octagon with sides of 1 they lean by 22.5 degrees: sine 0.383, height 0.5 * 0.383
        // / 1.924 = 0.0995. A hexagon turns by 60 degrees at its corners and stays straight.
        for (const std::optional<TripletD>& tangent : {there, back})
            if (tangent)
                slope -= (*tangent - way * (tangent->dot(way) / (length * length))) * (there && back ? 0.5 : 1);
        const double sine = slope.length();
        // A zero is stored as well, so that getBulge does not bend a straight edge by its normals.
        ofEdges_[{first, second}] = sine > 0 ? slope * (getHeight(length, sine) / sine) : TripletD();
    }
}

RoundWall::Mixture RoundWall::mix(const Parts& parts) {
    Mixture mixture;
    for (const auto& [part, weight] : parts)
        for (const auto& [vertex, share] : *part) {
            // A vertex may occur in several parts and must end up with one entry, since getPlace
            // goes through pairs of different corners.
            const auto known = std::ranges::find(mixture, vertex, &std::pair<int, double>::first);
            if (known != mixture.end())
                known->second += weight * share;
            else if (weight * share != 0)
                mixture.emplace_back(vertex, weight * share);
        }
    return mixture;
}

TripletD RoundWall::getPlace(const Mixture& onFace) const {
    TripletD place;
    for (const auto& [vertex, share] : onFace)
        place += TripletD(faces_.getVertices()[size_t(vertex)]) * share;
    // The factor is 1 in the middle of a side, 4 * 0.25 * 0.75 = 0.75 at a quarter and 0 at its
    // ends. On a side the other corners have no share, so faces that share it meet there without a
    // gap.
    for (size_t i = 0; i < onFace.size(); ++i)
        for (size_t k = 0; k < i; ++k)
            place += getBulge(onFace[i].first, onFace[k].first) * (4 * onFace[i].second * onFace[k].second);
    return place;
}

TripletD RoundWall::getBulge(int from, int to) const {
    if (const auto ofEdge = ofEdges_.find(std::minmax(from, to)); ofEdge != ofEdges_.end())
        return ofEdge->second;
    constexpr double steepest = 0.45, even = 0.1;
    const TripletD first(normals_[size_t(from)]), second(normals_[size_t(to)]);
    const TripletD way = TripletD(faces_.getVertices()[size_t(to)]) - TripletD(faces_.getVertices()[size_t(from)]);
    const double length = way.length();
    if (!(length > 0))
        return {};
    // Sines of the angles between side and wall at both ends, positive where it bulges along the
    // normals. With 0.02 and 0.3, the first is below a tenth of the second, and both become 0.3.
    double rise = -way.dot(first) / length, fall = way.dot(second) / length;
    // At the rim, as at an edge, a normal is that of the last face alone. The wall bends there as at the other end.
    if (std::abs(rise) < even * std::abs(fall))
        rise = fall;
    else if (std::abs(fall) < even * std::abs(rise))
        fall = rise;
    const double slope = (rise + fall) / 2;
    TripletD outwards = first + second;
    outwards -= way * (outwards.dot(way) / (length * length));
    const double size = outwards.length();
    if (std::abs(slope) > steepest || !(size > 0))
        return {};
    return outwards * (getHeight(length, slope) / size);
}

} // namespace yol
