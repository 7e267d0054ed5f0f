#include "Corvane/src/gradients/WallsAroundFlow.h"

#include "Corvane/src/sides/forFaces.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/ScratchList.h"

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

void WallsAroundFlow::add(const DomainGeometry& mesh, const Boundaries& openings, const Boundaries& walls) {
    const TripletYOLVector& vertices = mesh.getVertices();
    ScratchList<Rim*> rimsAtNodes = makeScratchList(vertices.size(), static_cast<Rim*>(nullptr));
    for (const auto& [opening, faceSets] : openings)
        forFaces(mesh, faceSets, [&, &rim = rims_[opening]](const auto& face, const std::vector<int>& nodes) {
            rim.opening.add(face, vertices);
            for (const int node : nodes)
                rimsAtNodes[size_t(node)] = &rim;
        });
    for (const auto& [wall, faceSets] : walls)
        forFaces(mesh, faceSets, [&](const auto& face, const std::vector<int>& nodes) {
            const auto node = std::ranges::find_if(nodes, [&](int corner) { return rimsAtNodes[size_t(corner)]; });
            if (node == nodes.end())
                return;
            Rim& rim = *rimsAtNodes[size_t(*node)];
            rim.walls.insert(wall);
            rim.along.add(face, vertices);
        });
}

// By a quarter at least, as in a model of one quarter of a pipe. Flat walls on one side don't, nor does a body within.
bool WallsAroundFlow::Rim::isSurrounded() const {
    constexpr double flat = 0.95; // a quarter of a pipe has 0.9
    return opening.size > 0 && along.outwards.length() < flat * along.size &&
           along.offsets > opening.findMiddle().dot(along.outwards);
}

double WallsAroundFlow::Rim::findRadius() const {
    const TripletD middle = opening.findMiddle();
    return std::sqrt(along.distances / along.size - 2 * middle.dot(along.findMiddle()) + middle.dot(middle));
}

std::vector<WallsAroundFlow::Opening> WallsAroundFlow::findAt(const std::string& wall) const {
    std::vector<Opening> found;
    for (const auto& [name, rim] : rims_)
        if (rim.walls.contains(wall) && rim.isSurrounded())
            found.push_back({rim.walls, rim.opening.findMiddle(),
                             rim.opening.outwards * (1 / rim.opening.outwards.length()), rim.findRadius()});
    return found;
}

bool WallsAroundFlow::Opening::isPassedBy(const RigidMotion& motion) const {
    const TripletD speed = motion.at(middle);
    const double through = speed.dot(way);
    return std::abs(through) > std::hypot((speed - way * through).length(), motion.getSpin().length() * radius);
}

} // namespace yol
