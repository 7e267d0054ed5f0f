#include "Corvane/src/objects/RoundWall.h"

#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/SurfaceRims.h"

#include <algorithm>

namespace yol {

RoundWall::RoundWall(const Geometry& faces, const std::vector<char>& isNear) : faces_(faces), normals_(isNear.size()) {
    const TripletYOLVector& vertices = faces.getVertices();
    const auto forFaces = [&](auto visit) {
        for (const ShapeSet* set : faces.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f)
                if (const std::span<const int> corners = set->getVertices(f);
                    std::ranges::any_of(corners, [&](int vertex) { return isNear[size_t(vertex)]; }))
                    visit(corners);
    };
    forFaces([&](std::span<const int> corners) { // short sides tell more than long ones
        for (size_t i = 0, last = corners.size() - 1; i < corners.size(); last = i++) {
            const Triplet& corner = vertices[size_t(corners[i])];
            const TripletD there(vertices[size_t(corners[i + 1 < corners.size() ? i + 1 : 0])] - corner),
                back(vertices[size_t(corners[last])] - corner);
            if (const double squares = there.dot(there) * back.dot(back); squares > 0)
                normals_[size_t(corners[i])] += Triplet(there.cross(back) * (1 / squares));
        }
    });
    for (Triplet& normal : normals_)
        normal.normalize();
    isAtRim_.resize(normals_.size());
    forFaces([&](std::span<const int> corners) {
        constexpr double smooth = 0.9; // so far do faces lean that span 50 degrees
        const Triplet normal = getNormal(corners, vertices);
        for (const int vertex : corners)
            if (!normal.isUndefined() && normal.dot(normals_[size_t(vertex)]) < smooth)
                isAtRim_[size_t(vertex)] = true;
    });
    for (size_t i = 0; i < normals_.size(); ++i)
        if (isAtRim_[i])
            normals_[i] = {};
    for (const Side& side : findFreeSides(faces))
        isAtRim_[size_t(side.first)] = isAtRim_[size_t(side.second)] = true;
}

RoundWall::Mixture RoundWall::mix(const Parts& parts) {
    Mixture mixture;
    for (const auto& [part, weight] : parts)
        for (const auto& [vertex, share] : *part) {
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
    for (size_t i = 0; i < onFace.size(); ++i)
        for (size_t k = 0; k < i; ++k)
            place += getBulge(onFace[i].first, onFace[k].first) * (4 * onFace[i].second * onFace[k].second);
    return place;
}

TripletD RoundWall::getBulge(int from, int to) const {
    constexpr double steepest = 0.45, even = 0.1;
    const TripletD first(normals_[size_t(from)]), second(normals_[size_t(to)]);
    const TripletD way = TripletD(faces_.getVertices()[size_t(to)]) - TripletD(faces_.getVertices()[size_t(from)]);
    const double length = way.length();
    if (!(length > 0))
        return {};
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
    return outwards * (length / 2 * slope / (1 + std::sqrt(1 - slope * slope)) / size);
}

} // namespace yol
