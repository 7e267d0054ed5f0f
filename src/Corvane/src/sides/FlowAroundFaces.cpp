#include "Corvane/src/sides/FlowAroundFaces.h"

#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/RigidMotion.h"
#include "Corvane/src/sides/WaysOutOfFlow.h"

namespace yol {

static const std::string &velocity = MeshField::velocity, &velocityAtRest = MeshField::velocityAtRest;

const MeshField* FlowAroundFaces::getField(const std::string& name, size_t mesh) {
    const std::string& read = name == velocityAtRest ? velocity : name;
    const auto [field, isNew] = fields_.try_emplace({read, mesh}, read, *meshes_[mesh], results_, timestep_);
    return field->second.isKnown() ? &field->second : nullptr;
}

const std::optional<PartOfSurface::Values>& FlowAroundFaces::getValues(const std::string& name, size_t part) {
    const auto [values, isNew] = values_.try_emplace({name, part});
    if (isNew)
        if (const MeshField* field = getField(name, parts_[part].getNumber()))
            values->second = parts_[part].find(*field, name);
    return values->second;
}

// From some of its faces.
std::vector<WayOut> FlowAroundFaces::findWaysOut(const std::vector<Place>& places) const {
    constexpr size_t samples = 32;
    std::vector<WayOut> ways;
    for (size_t i = 0; i < places.size(); i += places.size() / samples + 1) {
        const auto& [part, number] = places[i];
        const PlacedFace& face = parts_[part].getFaces()[number];
        const double area = face.area.length();
        ways.push_back({face.middle, face.area / area, area, parts_[part].getNumber(), face.element});
    }
    findEnds(ways, meshes_);
    return ways;
}

TripletD FlowAroundFaces::findValue(const std::string& name, size_t mesh, uint32_t element) {
    const MeshField* const field = getField(name, mesh);
    return field ? field->at({element}, name)[0] : TripletD(std::numeric_limits<double>::quiet_NaN());
}

double FlowAroundFaces::findSpeed(size_t mesh, uint32_t element, const TripletD& direction) {
    return findValue(velocityAtRest, mesh, element).dot(direction);
}

// The mean in the half of the flow that is further away, from some elements all over it.
TripletD FlowAroundFaces::findValueFarFrom(const TripletD& place, const std::string& name) {
    constexpr size_t enough = 100'000;
    forMeshes(meshes_, [this](size_t mesh) { meshes_[mesh]->getElementCenters(); }); // which takes long at first
    size_t count = 0;
    for (const DomainGeometry* mesh : meshes_)
        count += mesh->getElementCenters().size();
    const size_t step = count / enough + 1;
    std::vector<std::pair<double, TripletD>> values; // by distance
    for (size_t m = 0; m < meshes_.size(); ++m) {
        const MeshField* const field = getField(name, m);
        if (!field)
            continue;
        const TripletYOLVector& centres = meshes_[m]->getElementCenters();
        std::vector<uint32_t> elements;
        for (size_t i = 0; i < centres.size(); i += step)
            if (!centres[i].isUndefined())
                elements.push_back(uint32_t(i));
        const std::vector<TripletD> own = field->at(elements, name);
        for (size_t i = 0; i < elements.size(); ++i)
            if (!std::isnan(own[i].length()))
                values.emplace_back((TripletD(centres[elements[i]]) - place).length(), own[i]);
    }
    double furthest = 0;
    for (const auto& [distance, value] : values)
        furthest = std::max(furthest, distance);
    TripletD sum;
    size_t far = 0;
    for (const auto& [distance, value] : values)
        if (distance > furthest / 2) {
            sum += value;
            ++far;
        }
    return far > 0 ? sum / double(far) : TripletD();
}

// From the middle of each way to the flanks of the body that it leads through.
static std::vector<WayOut> findWaysToFlanks(const std::vector<WayOut>& ways) {
    std::vector<WayOut> toFlanks;
    for (const WayOut& way : ways) {
        TripletD across =
            way.direction.cross(std::abs(way.direction.x()) < 0.7 ? TripletD(1, 0, 0) : TripletD(0, 1, 0));
        across.normalize();
        const TripletD other = way.direction.cross(across);
        for (const TripletD& direction : {across, -across, other, -other})
            toFlanks.push_back({way.from + way.direction * (way.length / 2), direction, 0, way.mesh, way.element});
    }
    return toFlanks;
}

// Whether the flanks of a body drag the fluid along as fast as its ends push it. The casing of a fan stands still.
bool FlowAroundFaces::dragsAlong(const std::vector<WayOut>& ways) {
    constexpr double dragged = 0.25; // the first cells beside a wall are slower than that
    std::vector<WayOut> toFlanks = findWaysToFlanks(ways);
    findEnds(toFlanks, meshes_);
    const TripletD velocityFarAway = findValueFarFrom(ways[0].from, velocityAtRest);
    double ofEnds = 0, ofFlanks = 0;
    for (size_t i = 0; i < toFlanks.size(); ++i) {
        const WayOut &way = ways[i / 4], &toFlank = toFlanks[i];
        if (!toFlank.entersFlow)
            continue;
        const double there = findSpeed(toFlank.endMesh, toFlank.endElement, way.direction),
                     speed = findSpeed(way.mesh, way.element, way.direction), far = velocityFarAway.dot(way.direction);
        if (std::isnan(there))
            continue;
        ofEnds += std::abs(speed - far);
        ofFlanks += speed > far ? there - far : far - there;
    }
    return ofFlanks > dragged * ofEnds;
}

FlowAroundFaces::Pressures FlowAroundFaces::findPressures(const std::vector<WayOut>& ways) {
    const std::string name = "Pressure";
    const double farAway = findValueFarFrom(ways[0].from, name).x();
    double before = 0, behind = 0, dynamic = 0;
    for (const WayOut& way : ways) {
        const double speed = findSpeed(way.mesh, way.element, way.direction),
                     own = findValue(name, way.mesh, way.element).x() - farAway,
                     other = findValue(name, way.endMesh, way.endElement).x() - farAway;
        before += (speed < 0 ? own : other) * way.area;
        behind += (speed < 0 ? other : own) * way.area;
        dynamic += findValue("Density", way.mesh, way.element).x() * speed * speed / 2 * way.area;
    }
    return {before / dynamic, behind / dynamic};
}

// As around a radiator in the wind.
bool FlowAroundFaces::isFlowFarFrom(const std::vector<WayOut>& ways) {
    constexpr double atRest = 0.5;
    const TripletD velocityFarAway = findValueFarFrom(ways[0].from, velocityAtRest);
    double speeds = 0, farAway = 0;
    for (const WayOut& way : ways) {
        speeds += std::abs(findSpeed(way.mesh, way.element, way.direction)) * way.area;
        farAway += std::abs(velocityFarAway.dot(way.direction)) * way.area;
    }
    return farAway >= atRest * speeds;
}

// A body dams up the fluid before it, also where this slips along its flanks, as in coarse meshes. A fan draws it in
// from its rest, which takes a suction as high as the dynamic pressure.
bool FlowAroundFaces::leadThroughMovingBody(const std::vector<WayOut>& ways) {
    constexpr double dammedUp = 0.3, rounding = 0.2;
    const auto [before, behind] = findPressures(ways);
    if (std::abs(behind + 1) < rounding)
        return false;
    return (before > dammedUp && behind > rounding - 1) || dragsAlong(ways);
}

// One boundary may have all of a body that moves through a fluid at rest, such as a car or a paddle. Then the fluid is
// everywhere as fast across the faces as these are. What surrounds the flow has its faces on the other side, and an
// inlet beside an outlet has no body between them.
FlowAroundFaces::Behind FlowAroundFaces::lookForWholeBody(const std::vector<Place>& places) {
    constexpr double mostUnlike = 0.15, mostOneWay = 0.3, leastThickness = 0.01, atRest = 0.5;
    constexpr double alongFaces = 0; // there the fluid may slip
    std::vector<MovingPoint> faces;
    for (const auto& [part, number] : places)
        if (const std::optional<PartOfSurface::Values>& velocities = getValues(velocityAtRest, part)) {
            const PlacedFace& face = parts_[part].getFaces()[number];
            faces.push_back({face.middle, face.area, velocities->onFaces[number]});
        }
    const RigidMotion motion(faces, alongFaces);
    if (motion.getUnlike() > mostUnlike)
        return Behind::other;
    const TripletD farAway = findValueFarFrom(motion.getCentre(), velocityAtRest);
    double flow = 0, amount = 0, thickness = 0, size = 0, squares = 0, withFlow = 0;
    for (const auto& [middle, area, velocity] : faces) {
        const TripletD arm = middle - motion.getCentre(), own = motion.at(middle);
        const double across = own.dot(area);
        flow += across;
        amount += std::abs(across);
        thickness -= arm.dot(area);
        size += arm.length() * area.length();
        squares += std::abs(across) * own.dot(own);
        withFlow += std::abs(across) * own.dot(farAway);
    }
    if (std::abs(flow) > mostOneWay * amount || thickness < leastThickness * size || withFlow > atRest * squares)
        return Behind::other;
    return isFan(places, motion) ? Behind::fan : Behind::body;
}

// A fan that is cut out of the mesh looks like a moving box if its ends are as wide as its casing. It draws the fluid
// in from its rest, which takes a suction as high as the dynamic pressure, and dams up none.
bool FlowAroundFaces::isFan(const std::vector<Place>& places, const RigidMotion& motion) {
    constexpr double dammedUp = 0.3, rounding = 0.2, flank = 0.2, end = 0.9, mostSlanted = 0.1;
    struct End {
        double pressure = 0, dynamic = 0;
    } before, behind;
    double slanted = 0, whole = 0;
    const double farAway = findValueFarFrom(motion.getCentre(), "Pressure").x();
    for (const auto& [part, number] : places) {
        const std::optional<PartOfSurface::Values>&pressure = getValues("Pressure", part),
              &density = getValues("Density", part);
        if (!pressure || !density)
            return false;
        const PlacedFace& face = parts_[part].getFaces()[number];
        const TripletD movement = motion.at(face.middle), velocity = getValues(velocityAtRest, part)->inCells[number];
        const double across = movement.dot(face.area) / movement.length(), area = std::abs(across),
                     share = area / face.area.length();
        if (!(area > 0))
            continue; // at rest, or along the movement
        whole += area;
        slanted += share > flank && share < end ? area : 0;
        End& own = across < 0 ? before : behind;
        own.pressure += (pressure->inCells[number].x() - farAway) * area;
        own.dynamic += density->inCells[number].x() * velocity.dot(velocity) / 2 * area;
    }
    return slanted < mostSlanted * whole && before.pressure < dammedUp * before.dynamic &&
           std::abs(behind.pressure + behind.dynamic) < rounding * behind.dynamic;
}

// A body that moves through a fluid at rest pushes the flow before it, and as much follows behind. An opening has
// something else there: no flow, or that of another passage. As much flows through a fan that is cut out of the mesh,
// too, which doesn't move itself.
FlowAroundFaces::Behind FlowAroundFaces::lookBehind(const std::vector<Place>& places) {
    constexpr double alike = 0.5;
    constexpr double nearlyAll = 0.9;                             // where a boundary ends, something else may touch it
    double whole = 0, inNextZone = 0, behind = 0, difference = 0; // by what flows towards the faces
    if (const Behind wholeBody = lookForWholeBody(places); wholeBody != Behind::other)
        return wholeBody;
    std::vector<WayOut> through;
    for (const WayOut& way : findWaysOut(places)) {
        const double speed = findSpeed(way.mesh, way.element, way.direction),
                     flow = std::isnan(speed) ? 0 : std::abs(speed) * way.area;
        whole += flow;
        const double after = flow > 0 && way.entersFlow ? findSpeed(way.endMesh, way.endElement, way.direction)
                                                        : std::numeric_limits<double>::quiet_NaN();
        if (std::isnan(after))
            continue;
        if (way.endsInNextZone()) {
            inNextZone += flow;
            continue;
        }
        behind += flow;
        difference += std::abs(speed - after) * way.area;
        through.push_back(way);
    }
    if (inNextZone > nearlyAll * whole)
        return Behind::nextZone;
    const bool goesOn = behind > nearlyAll * whole && difference < alike * behind;
    if (!goesOn || through.empty() || isFlowFarFrom(through))
        return Behind::other;
    return leadThroughMovingBody(through) ? Behind::body : Behind::fan;
}

} // namespace yol
