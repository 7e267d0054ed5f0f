/*
 * Compares how fast faces go with the mesh and how fast the fluid beside them flows.
 * findIntervals() picks pairs of successive timesteps, find() gets the faces and velocities at
 * both ends and keeps them, and findSpeeds() sums up squares of speeds, of which goWithFluid() and
 * travel() compare two each. Faces of parts whose mesh stands still don't enter the sums.
 */
#include "Corvane/src/sides/MovingFaces.h"

#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/Quantity.h"

namespace yol {

const std::vector<PlacedFace>& MovingFaces::placeFaces(size_t part, int timestep, const MeshField* velocity) {
    return moves(part) ? find(part, timestep, velocity).faces : parts_[part].getFaces();
}

bool MovingFaces::goWithFluid(const std::vector<Place>& faces, const std::set<int>& timesteps) {
    constexpr double mostUnlike = 0.1; // the timesteps may lie far apart
    const Speeds speeds = findSpeeds(faces, timesteps);
    // Both are sums of squares, so 0.1 allows about 0.32 of the speed: for a face at 1, fluid at
    // 1.2 across it gives 0.04 and passes, at 1.4 it gives 0.16 and fails. With no speeds at all,
    // 0 < 0 is false.
    return speeds.apart < mostUnlike * speeds.ofFaces;
}

bool MovingFaces::travel(const std::vector<Place>& faces, const std::set<int>& timesteps) {
    constexpr double considerable = 0.02 * 0.02;
    const Speeds speeds = findSpeeds(faces, timesteps);
    return speeds.ofFaces > considerable * speeds.whole;
}

bool MovingFaces::moves(size_t part) const {
    return results_.hasMovingVertices(parts_[part].getMesh().getName());
}

const MovingFaces::Instant& MovingFaces::find(size_t part, int timestep, const MeshField* velocity) {
    // The entry is made before anything is read. So an unknown velocity leaves empty lists that
    // are kept as well, and findSpeeds() passes over them.
    const auto [instant, isNew] = instants_.try_emplace({part, timestep});
    if (!isNew)
        return instant->second;
    std::optional<MeshField> read;
    if (!velocity)
        velocity = &read.emplace(parts_[part].readVelocity(results_, timestep));
    if (velocity->isKnown())
        instant->second = {parts_[part].placeFaces(velocity->getVertices()),
                           parts_[part].find(*velocity, MeshField::velocityAtRest).onFaces};
    return instant->second;
}

MovingFaces::Speeds MovingFaces::findSpeeds(std::vector<Place> faces, const std::set<int>& timesteps) {
    std::erase_if(faces, [&](const Place& face) { return !moves(face.part); });
    Speeds speeds;
    for (const auto& [from, to, seconds] : faces.empty() ? std::vector<Interval>() : findIntervals(timesteps))
        for (const auto& [part, number] : faces) {
            // Entries of a map stay where they are, so the first reference holds while the second
            // call adds one.
            const Instant &before = find(part, from), &after = find(part, to);
            if (before.faces.empty() || after.faces.empty())
                continue;
            const PlacedFace &first = before.faces[number], &last = after.faces[number];
            const TripletD area = (first.area + last.area) * 0.5, ofFace = (last.middle - first.middle) / seconds,
                           ofFlow = (before.velocities[number] + after.velocities[number]) * 0.5;
            const double size = area.length(), across = ofFace.dot(area) / size,
                         apart = ofFlow.dot(area) / size - across;
            // A face without area comes here as 0 / 0.
            if (std::isnan(apart))
                continue;
            speeds.ofFaces += across * across * size;
            speeds.apart += apart * apart * size;
            speeds.whole += (ofFace.dot(ofFace) + ofFlow.dot(ofFlow)) * size;
        }
    return speeds;
}

std::vector<MovingFaces::Interval> MovingFaces::findIntervals(const std::set<int>& timesteps) const {
    const std::string units = getTimeUnits(results_.getCaseName());
    std::vector<Interval> intervals;
    const trovdi::DITransientInfo* before = nullptr;
    for (const auto& [timestep, info] : results_.getTransientInfoMap()) {
        // Either end may be wanted: of timesteps 1 to 4, {2} gives 1 to 2 and 2 to 3. Pairs with
        // no time between them are left out, as the speeds are divided by it.
        if (before && (timesteps.contains(before->timestep) || timesteps.contains(timestep)))
            if (const double way = Quantity(info.time - before->time, units).convertTo("s").getVal(); way > 0)
                intervals.push_back({before->timestep, timestep, way});
        before = &info;
    }
    return intervals;
}

} // namespace yol
