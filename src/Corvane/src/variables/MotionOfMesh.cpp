#include "Corvane/src/variables/MotionOfMesh.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/readVerticesAt.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Units/Quantity.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

struct Instant {
    int timestep;
    double time; // after that of the timestep that is shown, in s
};

// Those next to the one that is shown, and that itself. A wall that swings may do so within ten timesteps: five tell
// its speed to half a per cent then, and three to a tenth.
std::vector<Instant> findInstants(const TROVDIImp& results) {
    constexpr size_t most = 5;
    const auto& timesteps = results.getTransientInfoMap();
    const auto shown = timesteps.find(results.getCurrentTimestep());
    if (shown == timesteps.end())
        return {};
    std::vector<Instant> instants;
    const std::string units = getTimeUnits(results.getCaseName());
    for (const auto& [number, step] : timesteps)
        instants.push_back({number, Quantity(step.time - shown->second.time, units).convertTo("s").getVal()});
    const auto position = size_t(std::distance(timesteps.begin(), shown));
    const size_t count = std::min(instants.size(), most),
                 first = std::min(position - std::min(position, most / 2), instants.size() - count);
    return {instants.begin() + long(first), instants.begin() + long(first + count)};
}

// The share of an instant's values in the slope over time, at the one that is shown, of the curve through all.
double findShare(const std::vector<Instant>& instants, size_t which) {
    double share = 0;
    for (size_t left = 0; left < instants.size(); ++left) {
        if (left == which)
            continue;
        double product = 1 / (instants[which].time - instants[left].time);
        for (size_t i = 0; i < instants.size(); ++i)
            if (i != which && i != left)
                product *= -instants[i].time / (instants[which].time - instants[i].time);
        share += product;
    }
    return share;
}

} // namespace

MotionOfMesh::MotionOfMesh(const DomainGeometry& mesh, TROVDIImp& results) : mesh_(mesh) {
    const std::vector<Instant> instants =
        results.hasMovingVertices(mesh.getNameInFile()) ? findInstants(results) : std::vector<Instant>();
    const auto isAtOnce = [](const Instant& one, const Instant& next) { return !(next.time > one.time); };
    if (instants.size() < 2 || std::ranges::adjacent_find(instants, isAtOnce) != instants.end())
        return;
    TripletYOLVector sums(mesh.getVertices().size());
    const std::vector<float> first = readVerticesAt(mesh, results, instants[0].timestep);
    for (size_t i = 1; i < instants.size(); ++i) {
        const std::vector<float> xyz = readVerticesAt(mesh, results, instants[i].timestep);
        if (first.empty() || xyz.empty())
            return;
        const auto share = float(findShare(instants, i));
        for (size_t k = 0; k < xyz.size(); ++k) // the ways between them are much shorter than those to the origin
            sums[k / 3][k % 3] += (xyz[k] - first[k]) * share;
    }
    DataStorage::instance()->transformVectorDirections(mesh.getName(), sums);
    velocities_ = std::move(sums);
}

std::optional<MeanMotion> MotionOfMesh::of(const std::vector<int>& faceSets) const {
    std::vector<MovingPoint> points;
    bool isMoving = false;
    if (!velocities_.empty())
        forFaces(mesh_, faceSets, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(),
                                      mesh_.getVertices().data());
            TripletD velocity;
            for (const int node : nodes)
                velocity += TripletD(velocities_[size_t(node)]) / double(nodes.size());
            points.push_back({polygon.centreOfArea(), polygon.areaVector(), velocity});
            isMoving |= velocity.length() > 0;
        });
    return isMoving && moveAsOne(points) ? std::optional(MeanMotion(points)) : std::nullopt;
}

} // namespace yol
