#include "CurvedWalls.h"

#include "Bulge.h"
#include "ShapeWeights.h"
#include "yol/DataHandling/OuterFaces.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace yol {

namespace {

constexpr float steepest = 0.7f;      // what crosses a wall more than that ends close enough to its faces
constexpr float reachOfFaces = 0.05f; // of the surface: those beside it tell how its end bends

Triplet takeAlong(const Triplet& direction, const Triplet& normal) {
    Triplet along = direction - normal * direction.dot(normal);
    along.normalize();
    return along;
}

} // namespace

CurvedWalls::CurvedWalls(const Geometry& mesh, const Extents& surface) : mesh_(mesh) {
    const Extents& extents = mesh.getExtents();
    if (extents.min.isUndefined() || surface.min.isUndefined())
        return;
    const Triplet margin(reachOfFaces * surface.diagonal());
    const Box near{surface.min - margin, surface.max + margin};
    if (!near.touches({extents.min, extents.max}))
        return;
    takeFaces(near);
    around_ = {extents.min - Triplet(reach_), extents.max + Triplet(reach_)};
    findFacesOfVertices();
    faces_.getFaceNormals(); // before many threads ask
    faces_.getFaceTree();
}

void CurvedWalls::takeFaces(const Box& near) {
    const std::vector<const ShapeSet*> sets = mesh_.getElementSets();
    const TripletYOLVector& vertices = mesh_.getVertices();
    std::vector<int> numbers(vertices.size(), -1), nodes;
    std::vector<size_t> ends;
    for (const ElementFace& outer : mesh_.getOuterFaces()) {
        const Shape element = (*sets[outer.set])[outer.element];
        const std::span<const LocalNode> face = element.getFace(outer.face);
        Box box;
        for (const LocalNode node : face)
            box.add(vertices[size_t(element.getVertex(node))]);
        if (!near.touches(box))
            continue;
        reach_ = std::max(reach_, mostBulge * (box.max - box.min).length());
        for (const LocalNode node : face) {
            const auto vertex = size_t(element.getVertex(node));
            if (numbers[vertex] < 0) {
                numbers[vertex] = faces_.getNumVertices();
                faces_.getVertices().push_back(vertices[vertex]);
            }
            nodes.push_back(numbers[vertex]);
        }
        ends.push_back(nodes.size());
    }
    ShapeSet& set = *faces_.addFaceSet("POLYGON", ShapeType::Polygon, ends.size());
    corners_ = &set;
    for (size_t f = 0, node = 0; f < ends.size(); ++f) {
        WritableShape face = set[f];
        face.setNumVertices(int(ends[f] - node));
        for (int corner = 0; node < ends[f]; ++node)
            face.setVertex(corner++, nodes[node]);
    }
}

void CurvedWalls::findFacesOfVertices() {
    const ShapeSet& set = *corners_;
    firsts_.resize(faces_.getVertices().size() + 1);
    for (size_t i = 0; i < set.getNumVertexEntries(); ++i)
        ++firsts_[size_t(set.vertices()[i]) + 1];
    std::partial_sum(firsts_.begin(), firsts_.end(), firsts_.begin());
    facesOfVertices_.resize(firsts_.back());
    std::vector<uint32_t> next = firsts_;
    for (size_t f = 0; f < set.size(); ++f)
        for (const int vertex : set.getVertices(f))
            facesOfVertices_[next[size_t(vertex)]++] = uint32_t(f);
}

// From where to where a face reaches on a way.
std::pair<float, float> CurvedWalls::findRange(size_t face, const Triplet& way) const {
    std::pair range(FLT_MAX, -FLT_MAX);
    for (const int vertex : corners_->getVertices(face)) {
        const float place = way.dot(faces_.getVertices()[size_t(vertex)]);
        range = {std::min(range.first, place), std::max(range.second, place)};
    }
    return range;
}

// What the faces beside one tell, on a way of the surface and seen along its normal. On the border of flat and curved
// the side counts that is more like the surface. So does the surface itself where the wall has only one face on that
// way, as in a thin sector of a round pipe.
float CurvedWalls::findCurvature(size_t face, const Triplet& way, const Triplet& aside, float ofSurface) const {
    constexpr float sharpest = 0.64f; // what turns by more than 50 degrees is an edge
    const TripletYOLVector& normals = faces_.getFaceNormals();
    const Triplet along = takeAlong(way, normals[face]);
    const float leaving = normals[face].dot(aside), slant = std::sqrt(1 - leaving * leaving);
    const float side = std::copysign(1.f, normals[face].dot(way.cross(aside)));
    const auto [from, to] = findRange(face, along);
    float found = 0, difference = FLT_MAX;
    for (const int vertex : corners_->getVertices(face))
        for (uint32_t i = firsts_[size_t(vertex)]; i < firsts_[size_t(vertex) + 1]; ++i) {
            const uint32_t neighbour = facesOfVertices_[i];
            const auto [first, last] = findRange(neighbour, along);
            const float away = (first + last - from - to) / 2;
            if (std::abs(away) < 0.25f * (to - from) || normals[neighbour].dot(normals[face]) < sharpest)
                continue;
            const float curvature = side * normals[neighbour].dot(along) / (away * slant);
            if (std::abs(curvature - ofSurface) < difference) {
                difference = std::abs(curvature - ofSurface);
                found = curvature;
            }
        }
    // Flat faces tell it roughly. The surface knows it, unless it crosses the wall.
    const bool isAlike = slant > 0.98f && difference < 0.3f * std::abs(ofSurface);
    return isAlike || difference == FLT_MAX ? ofSurface : found;
}

Bend CurvedWalls::findBendOfWall(size_t face, const Bend& surface) const {
    const Triplet aside = surface.normal.cross(surface.tangent);
    Bend wall = surface;
    wall.curvature = findCurvature(face, surface.tangent, aside, surface.curvature);
    wall.across = findCurvature(face, aside, -surface.tangent, surface.across);
    return wall;
}

bool CurvedWalls::isInMesh(const Triplet& point) const {
    std::vector<float> weights;
    return mesh_.findElement(point, weights, {}).isValid();
}

// The nearest face that looks against a direction along the surface's normal. Those across the surface, at the end of a
// wall, tell nothing of it.
std::optional<CurvedWalls::Wall> CurvedWalls::findWall(const Triplet& point, const Bend& surface,
                                                       const Triplet& against) const {
    Triplet place;
    std::vector<float> weights;
    const shapeIndex found = faces_.findNearestFaceAgainst(against, reach_, point, place, weights);
    if (!found.isValid())
        return std::nullopt;
    Wall wall{found.shape, place, -against};
    const Triplet normal = faces_.getFaceNormals()[size_t(found.second)];
    if (normal.dot(wall.outwards) < steepest)
        return std::nullopt;
    wall.height = (point - place).dot(normal) / normal.dot(wall.outwards);
    Triplet below = point - wall.outwards * wall.height;
    // A twisted face bends between its corners, as the elements behind it do.
    for (int step = 0; step < 4; ++step) {
        found.shape.constructWeights(below, faces_.getVertices(), weights);
        const TripletD onFace =
            mixPlaces({found.shape.getVertices(), weights.size()}, weights.data(), faces_.getVertices().data());
        const double nearer = (TripletD(below) - onFace).dot(TripletD(normal)) / normal.dot(wall.outwards);
        if (std::abs(nearer) <= 1e-6 * std::abs(wall.height) + 1e-7 * below.length())
            break;
        wall.height += nearer;
        below = point - wall.outwards * wall.height;
    }
    const Bend bend = findBendOfWall(size_t(found.second), surface);
    const float side = std::copysign(1.f, surface.normal.dot(wall.outwards));
    const auto corner = [&](int i) { return faces_.getVertices()[size_t(found.shape.getVertex(i))]; };
    Triplet beside = -below;
    for (int i = 0; i < found.shape.getNumVertices(); ++i) {
        wall.bulge += side * weights[size_t(i)] * bend.getDepthAt(corner(i) - point);
        wall.size = std::max(wall.size, (corner(i) - corner(0)).length());
        beside += corner(i) * weights[size_t(i)];
    }
    wall.isBelow = beside.length() < 0.02f * wall.size;
    if (std::abs(wall.bulge) > mostBulge * wall.size || std::abs(wall.height) > mostBulge * wall.size)
        return std::nullopt;
    return wall;
}

bool CurvedWalls::hold(const Triplet& point, const Bend& surface, bool isInMesh, double depthBeyond) const {
    if (!around_.touches({point, point}))
        return isInMesh;
    bool isHeld = isInMesh;
    for (const Triplet& against : {surface.normal, -surface.normal}) {
        const std::optional<Wall> wall = findWall(point, surface, against);
        if (!wall)
            continue;
        const bool isWithin = wall->isWithin() || isOnWall(*wall, point, surface, depthBeyond);
        if (wall->isOver() && isWithin) // beside the end of a wall there is no mesh
            isHeld |= this->isInMesh(point - wall->outwards * (wall->height + 1e-4 * wall->size));
        else if (wall->isBelow && !isWithin && (!wall->isOver() || !this->isInMesh(point)))
            return false; // in the mesh or a hair beside it, but also in a shaft
    }
    return isHeld;
}

std::optional<Triplet> CurvedWalls::findEnd(const Triplet& point, const Bend& surface, const Triplet& out) const {
    if (!around_.touches({point, point}))
        return std::nullopt;
    const auto moveInwards = [&](const Triplet& place, const Shape& face) { // from edges that others have, too
        return place + (face.calcCentroid(faces_.getVertices()) - place) * 0.02f;
    };
    std::optional<Wall> along;
    for (const Triplet& against : {surface.normal, -surface.normal})
        if (const std::optional<Wall> wall = findWall(point, surface, against);
            wall && (!along || std::abs(wall->getBeyond()) < std::abs(along->getBeyond())))
            along = wall;
    constexpr float onlyAcross = 0.43f; // the shorter the direction, the more must a face look along it
    Triplet place;
    std::vector<float> weights;
    if (const shapeIndex across = faces_.findNearestFaceAgainst(-out * onlyAcross, reach_, point, place, weights);
        across.isValid()) {
        constexpr float hair = 1e-4f; // what runs in a wall ends at the one across
        const float distance = std::abs((point - place).dot(faces_.getFaceNormals()[size_t(across.second)]));
        if (along ? distance <= std::abs(along->getBeyond()) + hair * along->size : distance < 0.01f * reach_)
            return moveInwards(place, across.shape);
    }
    if (!along)
        return std::nullopt;
    constexpr float step = 0.1f; // of a face: so much further a surface that ends at the wall has left it
    const Triplet way = out * (step * along->size), next = point + way - surface.normal * surface.getDepthAt(way);
    constexpr double anyDepth = 4300;
    if (hold(next, surface, isInMesh(next), anyDepth))
        return std::nullopt;
    return moveInwards(along->place, along->face);
}

// But for the digits of its radius. One that leaves the wall is further from it at the wall's end.
bool CurvedWalls::isOnWall(const Wall& wall, const Triplet& point, const Bend& surface, double depthBeyond) const {
    const auto isMeshBelow = [&](double depth) { return isInMesh(point - wall.outwards * (wall.bulge + depth)); };
    const double depth = depthBeyond * std::max(wall.getBeyond(), findDrift(wall.face, point, surface));
    return isMeshBelow(depth / 2) && isMeshBelow(depth);
}

// How much the distance between a surface and a wall changes along the wall, as one of its faces has it.
double CurvedWalls::findDrift(const Shape& face, const Triplet& point, const Bend& surface) const {
    constexpr double accuracy = 0.01; // a cone bends less further on
    const double rounding = 4 * FLT_EPSILON * point.length();
    const Triplet size = around_.max - around_.min;
    const int corners = face.getNumVertices();
    const auto getOffset = [&](int i) { return faces_.getVertices()[size_t(face.getVertex(i % corners))] - point; };
    double drift = 0;
    for (int i = 0; i < corners; ++i) {
        const Triplet from = getOffset(i), to = getOffset(i + 1), side = to - from;
        const double length = side.length(), first = surface.getDepthAt(from), last = surface.getDepthAt(to);
        const double doubt = rounding + accuracy * std::max(std::abs(first), std::abs(last));
        const double change = std::abs(side.dot(surface.normal) + last - first) - doubt;
        const double wall =
            std::abs(side.x()) * size.x() + std::abs(side.y()) * size.y() + std::abs(side.z()) * size.z();
        if (length > 0)
            drift = std::max(drift, change * wall / (length * length));
    }
    return drift;
}

} // namespace yol
