/*
 * Gets the velocities of the vertices as a sum of their positions at a few timesteps, each times
 * its share. From these it tells what a side sweeps as it moves, and whether face sets move as one
 * body. The constructor fills the velocities completely or leaves them empty, which findFlow() and
 * of() take as unknown. find() keeps the result with the mesh.
 */
#include "Corvane/src/sides/MotionOfMesh.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/readVerticesAt.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/InstantsAround.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

#include <limits>

namespace yol {

MotionOfMesh::MotionOfMesh(const DomainGeometry& mesh, TROVDIImp& results) : mesh_(mesh) {
    // A wall that swings may do so within ten timesteps: five tell its speed to half a per cent then, and three to a
    // tenth.
    constexpr size_t most = 5;
    const std::vector<Instant> instants =
        results.hasMovingVertices(mesh.getNameInFile()) ? findInstantsAround(results, most) : std::vector<Instant>();
    if (instants.empty())
        return;
    TripletYOLVector sums(mesh.getVertices().size());
    const std::vector<float> first = readVerticesAt(mesh, results, instants[0].timestep);
    // The first instant needs no turn, as its own way is 0. Taking its positions off the others
    // changes nothing as long as the shares add up to 0.
    for (size_t i = 1; i < instants.size(); ++i) {
        const std::vector<float> xyz = readVerticesAt(mesh, results, instants[i].timestep);
        // Leaves velocities_ empty rather than with a part of the sum.
        if (first.empty() || xyz.empty())
            return;
        const auto share = float(instants[i].share);
        for (size_t k = 0; k < xyz.size(); ++k) // the ways between them are much shorter than those to the origin
            sums[k / 3][k % 3] += (xyz[k] - first[k]) * share;
    }
    DataStorage::instance()->transformVectorDirections(mesh.getName(), sums);
    velocities_ = std::move(sums);
}

const MotionOfMesh& MotionOfMesh::find(const DomainGeometry& mesh, TROVDIImp& results) {
    // The number of timesteps belongs to the key, as further ones can change which lie around the
    // current one.
    const std::pair moment(results.getCurrentTimestep(), results.getTransientInfoMap().size());
    auto& known = mesh.getKept<LastUsed<std::pair<int, size_t>, std::shared_ptr<const MotionOfMesh>, 1>>();
    return *known.get(moment, [&] { return std::make_shared<const MotionOfMesh>(mesh, results); });
}

double MotionOfMesh::findFlow(const Shape& element, int side) const {
    if (velocities_.empty())
        return std::numeric_limits<double>::quiet_NaN();
    const std::span<const LocalNode> nodes = element.getFace(side);
    TripletD sum;
    for (const LocalNode node : nodes)
        sum += TripletD(velocities_[size_t(element.getVertex(node))]);
    // The mean over the nodes, across the side: four nodes that move at 2 along an area of 0.5
    // give 8 * 0.5 / 4 = 1.
    return sum.dot(TripletD(element.getAreaVectorForFace(side, mesh_.getVertices()))) / double(nodes.size());
}

std::optional<RigidMotion> MotionOfMesh::of(const std::vector<int>& faceSets) const {
    std::vector<MovingPoint> points;
    bool isMoving = false;
    if (!velocities_.empty())
        forFaces(mesh_, faceSets, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            const FacePolygon polygon(face.element, face.side, mesh_.getVertices());
            TripletD velocity;
            for (const int node : nodes)
                velocity += TripletD(velocities_[size_t(node)]) / double(nodes.size());
            points.push_back({polygon.centreOfArea(), polygon.areaVector(), velocity});
            isMoving |= velocity.length() > 0;
        });
    // Faces that stand still end here, and so does an empty list, before moveAsOne() or
    // RigidMotion get them.
    return isMoving && moveAsOne(points) ? std::optional(RigidMotion(points)) : std::nullopt;
}

} // namespace yol
