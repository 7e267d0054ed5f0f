#include "yol/DataInterfaceCGNS/RestingZones.h"

#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

using Range = trovdi::DIVarRanges;
using SideOfJoint = RestingZones::SideOfJoint;

// In kg m^-3. What lies between them may be a liquid, wood or plastic.
constexpr double heaviestGas = 10, heaviestLiquid = 1300;

// Values in the cells, or else at the vertices.
struct Values {
    Values(const CgnsFile& file, const CgnsZone& zone, const std::string& field, size_t step) {
        for (const bool atCells : {true, false})
            if (const auto* solution = zone.findSolution(field, atCells, step); solution && all.empty()) {
                all = zone.readField(file, *solution, *solution->field(field));
                areAtCells = atCells;
            }
        range = Range::of(all, 1);
    }
    Range rangeBeside(const SideOfJoint& side) const {
        FieldValues beside;
        for (const int place : areAtCells ? side.cells : side.vertices)
            if (size_t(place) < all.size())
                beside.push_back(all[size_t(place)]);
        return Range::of(beside, 1);
    }
    FieldValues all;
    bool areAtCells = false;
    Range range;
};

float span(const Range& range) {
    return range.max - range.min;
}
float findHighest(const Range& range) {
    return range.isValid ? std::max(std::abs(range.min), std::abs(range.max)) : 0;
}

// Some solvers list a wall as a joint as well.
bool isWallToo(const CgnsZone& zone, const CgnsZone::Patch& joint) {
    return std::ranges::any_of(zone.patches, [&](const CgnsZone::Patch& patch) {
        return patch.isWall() && patch.isRange == joint.isRange && patch.location == joint.location &&
               patch.points == joint.points;
    });
}

// Whether a density is that of a fluid. One that ranges from a gas to a liquid has both, and little between them.
bool isLike(const Range& density, const Range& ofFluid) {
    constexpr float tolerance = 1.1f, mostInGas = 10;
    const auto isNear = [&](float value) { return density.max < value * tolerance && density.min > value / tolerance; };
    if (!density.isValid || !ofFluid.isValid)
        return false;
    return isNear(ofFluid.min) || isNear(ofFluid.max) ||
           (ofFluid.max < mostInGas * ofFluid.min && density.min > ofFluid.min && density.max < ofFluid.max);
}

} // namespace

RestingZones::RestingZones(const CgnsFile& file, const CgnsContents& contents, const CgnsVariables& variables)
    : file_(file), contents_(contents), variables_(variables) {}

void RestingZones::judge(const std::vector<size_t>& resting, size_t step, std::vector<Flow>& flows) {
    if (resting.empty())
        return;
    readDensities(step);
    meetings_.clear();
    std::vector<size_t> inDoubt;
    for (const size_t zone : resting)
        if (isMetalByDensity(zone))
            flows[zone] = Flow::None;
        else
            inDoubt.push_back(zone);
    const auto isFluid = [&](size_t zone) { return flows[zone] == Flow::Some; };
    if (std::ranges::find(flows, Flow::Some) == flows.end()) // as where a valve is shut
        for (const size_t zone : inDoubt)
            if (contents_.zones[zone].hasOpening())
                flows[zone] = Flow::Some;
    bool hasNewFluid = std::ranges::find(flows, Flow::Some) != flows.end();
    std::erase_if(inDoubt, isFluid);
    while (hasNewFluid) { // which may tell of what lies behind it
        for (const size_t zone : inDoubt)
            flows[zone] = weigh(zone, step, flows);
        hasNewFluid = std::erase_if(inDoubt, isFluid) > 0;
    }
}

void RestingZones::readDensities(size_t step) {
    densities_.clear();
    haveUnits_ = true;
    for (const CgnsZone& zone : contents_.zones) {
        Range& density = densities_.emplace_back();
        density.isValid = false;
        for (const auto& [field, scale] : variables_.densities())
            if (!density.isValid && zone.hasField(field)) {
                density = Values(file_, zone, field, step).range;
                density.min *= float(scale.value_or(1));
                density.max *= float(scale.value_or(1));
                haveUnits_ = haveUnits_ && scale.has_value();
            }
    }
}

bool RestingZones::isMetalByDensity(size_t zone) const {
    const Range& own = densities_[zone];
    if (!own.isValid)
        return false;
    const auto isFluids = [&](const Range& other) {
        return other.isValid && other.max > 0 && (!haveUnits_ || other.min < heaviestLiquid);
    };
    const bool isHeavy = haveUnits_ && own.min > heaviestLiquid;
    return (isHeavy || !(own.max > 0)) && std::ranges::any_of(densities_, isFluids);
}

// Of a fluid. Density and shares are one: where solvers work out the last share, and from all of them the density,
// metal counts as its component. A density that only gases have is as good as two, unless the flow has the same.
int RestingZones::countSigns(size_t zone, size_t step, const std::vector<Flow>& flows) const {
    const CgnsZone& own = contents_.zones[zone];
    const Range& density = densities_[zone];
    bool isLikeFlow = false;
    for (size_t z = 0; z < flows.size(); ++z)
        isLikeFlow |= flows[z] == Flow::Some && isLike(density, densities_[z]);
    const bool isGas = haveUnits_ && density.isValid && density.min > 0 && density.max < heaviestGas;
    const int byMixture = isGas && !isLikeFlow ? 2 : isLikeFlow || variables_.hasShares(file_, own, step);
    return byMixture + own.hasOpening() + variables_.isTurbulent(file_, own, step);
}

RestingZones::Flow RestingZones::weigh(size_t zone, size_t step, const std::vector<Flow>& flows) {
    std::set<Meeting> meetings;
    for (size_t z = 0; z < flows.size(); ++z)
        if (flows[z] == Flow::Some) {
            const auto [known, isNew] = meetings_.try_emplace({zone, z});
            if (isNew)
                known->second = meet(zone, z, step);
            meetings.insert(known->second);
        }
    const int signs = countSigns(zone, step, flows);
    if (meetings.contains(Meeting::jumps) && signs < 2)
        return Flow::None;
    if (meetings.contains(Meeting::varies) && signs < 2)
        return flows[zone];
    if (signs > 0 || meetings.contains(Meeting::goesOn))
        return Flow::Some;
    return meetings.contains(Meeting::bothRest) ? Flow::Rest : flows[zone];
}

RestingZones::Meeting RestingZones::meet(size_t resting, size_t flowing, size_t step) {
    constexpr float rounding = 3e-7f, remainder = 0.01f, mostAlongRest = 0.2f;
    const CgnsZone &zone = contents_.zones[resting], &other = contents_.zones[flowing];
    const SideOfJoint& side = sideOf(flowing, resting);
    if (side.vertices.empty()) // they don't touch
        return Meeting::unknown;
    for (const std::string& field : variables_.pressures()) {
        const Values pressure(file_, other, field, step);
        const Range own = Values(file_, zone, field, step).range, beside = pressure.rangeBeside(side);
        if (!own.isValid || !beside.isValid)
            continue;
        const float least = std::max(variables_.leastOf(field), rounding * findHighest(pressure.range)),
                    most = span(pressure.range);
        if (std::max(beside.min - own.max, own.min - beside.max) > std::max(most, least))
            return Meeting::jumps;
        if (span(beside) > std::max(mostAlongRest * most, least))
            return Meeting::varies;
        if (std::max(beside.max - own.min, own.max - beside.min) > std::max(remainder * most, least))
            return Meeting::unknown;
        if (variables_.isStill(file_, other, step))
            return Meeting::bothRest;
        return most > least && comesToRest(flowing, side, step) ? Meeting::goesOn : Meeting::unknown;
    }
    return Meeting::unknown;
}

bool RestingZones::comesToRest(size_t zone, const SideOfJoint& side, size_t step) const {
    constexpr float remainder = 0.01f;
    float fastest = 0, fastestBeside = 0;
    for (const std::string& part : variables_.velocities()) {
        const Values velocity(file_, contents_.zones[zone], part, step);
        fastest = std::max(fastest, findHighest(velocity.range));
        fastestBeside = std::max(fastestBeside, findHighest(velocity.rangeBeside(side)));
    }
    return fastestBeside <= remainder * fastest;
}

const SideOfJoint& RestingZones::sideOf(size_t number, size_t other) {
    const auto [known, isNew] = sides_.try_emplace({number, other});
    SideOfJoint& side = known->second;
    if (!isNew)
        return side;
    const CgnsZone &own = contents_.zones[number], &beyond = contents_.zones[other];
    const auto leadsElsewhere = [&](const CgnsZone::Patch& patch) {
        return patch.donorZone != beyond.node->name || own.base != beyond.base || patch.periodicKind != 0 ||
               isWallToo(own, patch);
    };
    if (std::ranges::all_of(own.patches, leadsElsewhere))
        return side;
    CgnsZone zone = own;
    std::erase_if(zone.patches, leadsElsewhere);
    const std::vector<CgnsElementSet> sets = findElementSets(zone);
    const std::vector<trovdi::DIElementSet> elements =
        readCgnsElements(file_, zone, sets, zone.isLayer() ? zone.readVertices<float>(file_, 0) : std::vector<float>());
    for (const trovdi::DIFaceSet& faces : findPatchFaces(file_, zone, contents_.zones, elements)) {
        for (size_t i = 0; i < faces.data.size(); i += 3) {
            const CgnsElementSet& set = sets[size_t(faces.data[i] - 1)];
            const int element = faces.data[i + 1] - 1;
            side.cells.push_back(set.cells.empty() ? int(set.firstCell) + element : set.cells[size_t(element)]);
        }
        for (const std::vector<int>& corners : listVertices(elements, faces))
            for (const int corner : corners)
                side.vertices.push_back(corner - 1);
    }
    return side;
}

} // namespace yol
