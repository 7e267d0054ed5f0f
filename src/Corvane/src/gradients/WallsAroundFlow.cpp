/*
 * Sums up the faces of openings and walls over meshes, then tells from these sums alone which
 * walls enclose a flow, where its middle is and how far off they lie. A mesh goes in through add,
 * openings before walls, since a wall finds its rim by the nodes that openings have marked.
 * findAlong sees what was added up to then, so it belongs after the last mesh.
 */
#include "Corvane/src/gradients/WallsAroundFlow.h"

#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/FacePolygon.h"

#include <algorithm>
#include <cmath>

namespace yol {

void WallsAroundFlow::Faces::add(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices) {
    const auto& [element, side] = face;
    const TripletD middle = FacePolygon(element, side, vertices).centreOfArea(),
                   area(element.getAreaVectorForFace(side, vertices));
    const double length = area.length();
    size += length;
    outwards += area;
    middles += middle * length;
    offsets += middle.dot(area);
    distances += middle.dot(middle) * length;
}

void WallsAroundFlow::Faces::operator+=(const Faces& other) {
    size += other.size;
    outwards += other.outwards;
    middles += other.middles;
    offsets += other.offsets;
    distances += other.distances;
}

// By a quarter at least, as in a model of one quarter of a pipe. Flat walls on one side don't, nor does a body within.
bool WallsAroundFlow::Faces::surround(const TripletD& place) const {
    // The length of the summed area vectors over the sum of their lengths: 1 for a flat wall, 0
    // for a closed ring, and sqrt(2) / (pi / 2) = 0.90 for a quarter.
    constexpr double flat = 0.95; // a quarter of a pipe has 0.9
    // The second part sums (middle - place) * area, which is positive where the walls face away
    // from the place. Without faces 0 < 0 fails, so nothing surrounds.
    return outwards.length() < flat * size && offsets > place.dot(outwards);
}

double WallsAroundFlow::Faces::findDistance(const TripletD& place) const {
    // The root of the mean square, multiplied out. Faces of one size at 1 and 3, seen from 2, give
    // 5 - 2 * 4 + 4 = 1. Rounding may take it just below 0, hence the limit.
    return std::sqrt(std::max(distances / size - 2 * place.dot(findMiddle()) + place.dot(place), 0.));
}

void WallsAroundFlow::add(const DomainGeometry& mesh, const Boundaries& openings, const Boundaries& walls) {
    const TripletYOLVector& vertices = mesh.getVertices();
    // Null for nodes off the openings. The pointers stay valid while rims_ grows, as a map doesn't
    // move its entries.
    std::vector<Rim*> rimsAtNodes(vertices.size());
    for (const auto& [opening, faceSets] : openings)
        forFaces(mesh, faceSets, [&, &rim = rims_[opening]](const auto& face, const std::vector<int>& nodes) {
            rim.opening.add(face, vertices);
            for (const int node : nodes)
                rimsAtNodes[size_t(node)] = &rim;
        });
    for (const auto& [wall, faceSets] : walls)
        forFaces(mesh, faceSets, [&, &all = walls_[wall]](const auto& face, const std::vector<int>& nodes) {
            all.add(face, vertices);
            const auto node = std::ranges::find_if(nodes, [&](int corner) { return rimsAtNodes[size_t(corner)]; });
            if (node == nodes.end())
                return;
            // A face counts for one rim only, that of its first node on an opening.
            Rim& rim = *rimsAtNodes[size_t(*node)];
            rim.walls.insert(wall);
            rim.along.add(face, vertices);
        });
}

std::vector<WallsAroundFlow::Passage> WallsAroundFlow::findAlong(const std::string& wall) const {
    std::vector<Passage> found;
    bool isAny = false, isAtOpening = false;
    for (const auto& [name, rim] : rims_) {
        const bool isBeside = rim.walls.contains(wall), isSurrounded = rim.isSurrounded();
        isAtOpening = isAtOpening || isBeside;
        isAny = isAny || isSurrounded;
        if (const TripletD middle = rim.opening.findMiddle(); isBeside && isSurrounded)
            found.push_back({rim.walls, middle, rim.along.findDistance(middle)});
    }
    const auto all = walls_.find(wall);
    // Walls between openings only matter where some opening is surrounded and this wall touches
    // none.
    if (!isAny || isAtOpening || all == walls_.end())
        return found;
    std::set<std::string> others; // that touch no opening either, with this one
    Faces together;
    for (const auto& [name, faces] : walls_)
        if (std::ranges::none_of(rims_, [&](const auto& rim) { return rim.second.walls.contains(name); })) {
            others.insert(name);
            together += faces;
        }
    // The wall alone comes first; the others only help where it doesn't close around the flow by
    // itself.
    for (const auto& [walls, faces] : {std::pair(std::set{wall}, all->second), {others, together}})
        if (const TripletD middle = faces.findMiddle(); faces.surround(middle))
            return {{walls, middle, faces.findDistance(middle)}};
    return found;
}

bool WallsAroundFlow::Passage::isAlong(const RigidMotion& motion) const {
    return motion.at(middle).length() > motion.getSpin().length() * radius;
}

} // namespace yol
