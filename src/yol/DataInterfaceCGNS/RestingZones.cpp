#include "yol/DataInterfaceCGNS/RestingZones.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace yol {

namespace {

using Range = trovdi::DIVarRanges;
using SideOfJoint = RestingZones::SideOfJoint;

// In kg m^-3. What lies between them may be a liquid, wood or plastic.
constexpr double heaviestGas = CgnsVariables::heaviestGas, heaviestLiquid = 1300;

// From 300 to 1500 K, the viscosity and the conductivity of a gas become three times as high.
constexpr float mostInGas = 4;
const std::set<std::string> conductivities{"ThermalConductivity"};

// Values in the cells, or else at the vertices.
struct Values {
    Values(const CgnsFile& file, const CgnsZone& zone, const std::string& field, size_t step) {
        for (const bool atCells : {true, false})
            if (const auto* solution = zone.findSolution(field, atCells, step); solution && all.empty()) {
                all = zone.readField(file, *solution, *solution->field(field));
                areAtCells = atCells;
            }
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
};

// What a zone has at its joints with others. Its elements are read for the first of them.
class JointsOfZone {
  public:
    JointsOfZone(const CgnsFile& file, const CgnsContents& contents, size_t zone)
        : file_(file), contents_(contents), own_(contents.zones[zone]) {}

    SideOfJoint findSide(size_t other) {
        const CgnsZone& beyond = contents_.zones[other];
        const auto leadsElsewhere = [&](const CgnsZone::Patch& patch) {
            return patch.donorZone != beyond.node->name || own_.base != beyond.base || patch.periodicKind != 0 ||
                   isWallToo(own_, patch);
        };
        SideOfJoint side;
        if (std::ranges::all_of(own_.patches, leadsElsewhere))
            return side;
        CgnsZone zone = own_;
        std::erase_if(zone.patches, leadsElsewhere);
        readElements();
        for (const trovdi::DIFaceSet& faces : findPatchFaces(file_, zone, contents_.zones, elements_)) {
            for (size_t i = 0; i < faces.data.size(); i += 3) {
                const CgnsElementSet& set = sets_[size_t(faces.data[i] - 1)];
                side.cells.push_back(int(set.cellOf(size_t(faces.data[i + 1] - 1))));
            }
            for (const std::vector<int>& corners : listVertices(elements_, faces))
                for (const int corner : corners)
                    side.vertices.push_back(corner - 1);
        }
        return side;
    }

  private:
    // Some solvers list a wall as a joint as well.
    static bool isWallToo(const CgnsZone& zone, const CgnsZone::Patch& joint) {
        return std::ranges::any_of(zone.patches, [&](const CgnsZone::Patch& patch) {
            return patch.isWall() && patch.isRange == joint.isRange && patch.location == joint.location &&
                   patch.points == joint.points;
        });
    }
    void readElements() {
        if (!elements_.empty())
            return;
        sets_ = findElementSets(own_);
        elements_ = readCgnsElements(file_, own_);
    }

    const CgnsFile& file_;
    const CgnsContents& contents_;
    const CgnsZone& own_;
    std::vector<CgnsElementSet> sets_;
    std::vector<trovdi::DIElementSet> elements_;
};

float span(const Range& range) {
    return range.max - range.min;
}
float findHighest(const Range& range) {
    return range.isValid ? std::max(std::abs(range.min), std::abs(range.max)) : 0;
}

// Whether a density is that of a fluid. One that ranges from a gas to a liquid has both, and little between them.
bool isLike(const Range& density, const Range& ofFluid) {
    constexpr float tolerance = 1.1f, mostInFlame = 10;
    const auto isNear = [&](float value) { return density.max < value * tolerance && density.min > value / tolerance; };
    if (!density.isValid || !ofFluid.isValid)
        return false;
    return isNear(ofFluid.min) || isNear(ofFluid.max) ||
           (ofFluid.max < mostInFlame * ofFluid.min && density.min > ofFluid.min && density.max < ofFluid.max);
}

// Liquids and solids keep theirs, unless something else changes it.
bool areTwoConstants(const Range& density, const Range& ofFluid) {
    constexpr float rounding = 1.001f;
    return span(density) == 0 && span(ofFluid) == 0 &&
           std::max(density.min, ofFluid.min) > rounding * std::min(density.min, ofFluid.min);
}

} // namespace

RestingZones::RestingZones(const CgnsFile& file, const CgnsContents& contents, const CgnsVariables& variables)
    : file_(file), contents_(contents), variables_(variables) {}

void RestingZones::judge(const std::vector<size_t>& resting, size_t step, std::vector<Flow>& flows) {
    if (resting.empty())
        return;
    turnTo(step);
    const std::set<size_t> unreadable = readDensities();
    inDoubt_.clear();
    for (const size_t zone : resting)
        if (lacksViscosity(zone) || isMetalByDensity(zone))
            flows[zone] = Flow::None;
        else if (!unreadable.contains(zone))
            inDoubt_.push_back(zone);
    const auto isFluid = [&](size_t zone) { return flows[zone] == Flow::Some; };
    if (std::ranges::find(flows, Flow::Some) == flows.end()) // as where a valve is shut
        for (const size_t zone : inDoubt_)
            if (contents_.zones[zone].hasOpening())
                flows[zone] = Flow::Some;
    bool hasNewFluid = std::ranges::find(flows, Flow::Some) != flows.end();
    std::erase_if(inDoubt_, isFluid);
    while (hasNewFluid) { // which may tell of what lies behind it
        for (const size_t zone : inDoubt_)
            try {
                flows[zone] = weigh(zone, flows);
            } catch (const trovdi::DIFailure&) {
                // Who asks for these values is told; all others can do without them.
            }
        hasNewFluid = std::erase_if(inDoubt_, isFluid) > 0;
    }
}

void RestingZones::judgeMoving(const std::vector<size_t>& moving, size_t step, std::vector<Flow>& flows) {
    if (moving.empty())
        return;
    turnTo(step);
    readDensities();
    inDoubt_ = moving;
    const std::vector<Flow> before = flows;
    for (const size_t zone : moving)
        try {
            flows[zone] = weighMoving(zone, before);
        } catch (const trovdi::DIFailure&) {
            // Who asks for these values is told.
        }
    const auto isPart = [&](size_t zone) {
        try {
            return flows[zone] == Flow::Turns && isPartOfStream(zone, flows);
        } catch (const trovdi::DIFailure&) { // who asks for these values is told
            return false;
        }
    };
    for (auto part = moving.begin(); part != moving.end();)
        if (part = std::ranges::find_if(moving, isPart); part != moving.end())
            flows[*part] = Flow::Some;
}

// Some solvers compute the outer stream without friction. A block of it is known by the next one, or by the flow that
// has its speed up to their joint.
bool RestingZones::isPartOfStream(size_t zone, const std::vector<Flow>& flows) {
    if (!lacksViscosity(zone) || isMetalByDensity(zone))
        return false;
    for (size_t z = 0; z < flows.size(); ++z)
        if (flows[z] == Flow::Some && !sideOf(z, zone).vertices.empty() &&
            (lacksViscosity(z) || (findMaterial(zone, flows) != Material::other && movesAlong(z, zone))))
            return true;
    return false;
}

// Whether a flow that is faster or slower elsewhere has the velocity of the next zone in its cells beside that, and the
// pressure. Along a body it rubs, so that even the finest cells differ by more than rounding. At the vertices of their
// joint it has the velocity of a body, too.
bool RestingZones::movesAlong(size_t flowing, size_t moving) {
    constexpr float rounding = 1e-5f;
    float step = 0, most = 0;
    for (const std::string& part : variables_.velocities()) {
        const Range& own = rangeIn(moving, part);
        if (!own.isValid)
            continue;
        if (!contents_.zones[flowing].findSolution(part, true, step_))
            return false;
        const Range& beside = rangeBeside(moving, flowing, part);
        step = std::max({step, beside.max - own.min, own.max - beside.min});
        most = std::max(most, span(rangeIn(flowing, part)));
    }
    return step < rounding * most && meet(moving, flowing) != Meeting::jumps;
}

RestingZones::Flow RestingZones::weighMoving(size_t zone, const std::vector<Flow>& flows) {
    const bool isAnyFluid = std::ranges::find(flows, Flow::Some) != flows.end();
    if (isMetalByDensity(zone) || (!isAnyFluid && isHeavy(zone)))
        return Flow::Turns;
    if (lacksViscosity(zone))
        return flows[zone] == Flow::Some && isGas(zone) ? Flow::Some : Flow::Turns; // computed without friction
    if (hasOwnViscosity(zone, flows))
        return Flow::Some;
    return lacksPressureOfGas(zone, flows) ? Flow::Turns : flows[zone];
}

void RestingZones::turnTo(size_t step) {
    if (step == step_)
        return;
    step_ = step;
    signs_.clear();
    ranges_.clear();
    meetings_.clear();
    gasConstants_.clear();
}

std::set<size_t> RestingZones::readDensities() {
    std::set<size_t> unreadable;
    haveUnits_ = true;
    densities_.assign(contents_.zones.size(), Range::of({}, 1));
    havePhases_.assign(densities_.size(), 0);
    lackPhases_ = havePhases_;
    for (size_t z = 0; z < densities_.size(); ++z)
        try {
            for (const auto& [field, scale] : variables_.densities())
                if (!densities_[z].isValid && contents_.zones[z].hasField(field)) {
                    Range& density = densities_[z] = rangeIn(z, field);
                    density.min *= float(scale.value_or(1));
                    density.max *= float(scale.value_or(1));
                    haveUnits_ = haveUnits_ && scale.has_value();
                }
            havePhases_[z] = has(Sign::phase, z);
            lackPhases_[z] = !havePhases_[z] && variables_.tellsPhases(contents_.zones[z]);
        } catch (const trovdi::DIFailure&) {
            unreadable.insert(z);
        }
    return unreadable;
}

bool RestingZones::isHeavy(size_t zone) const {
    return haveUnits_ && densities_[zone].isValid && densities_[zone].min > heaviestLiquid;
}

bool RestingZones::isGas(size_t zone) const {
    const Range& density = densities_[zone];
    return haveUnits_ && density.isValid && density.min > 0 && density.max < heaviestGas;
}

bool RestingZones::lacksPressureOfGas(size_t zone, const std::vector<Flow>& flows) {
    const auto isNone = [&](const std::string& field) {
        return !(findHighest(rangeIn(zone, field)) > variables_.leastOf(field));
    };
    if (flows[zone] != Flow::Moves || !densities_[zone].isValid || isGas(zone))
        return false;
    for (size_t z = 0; z < flows.size(); ++z)
        if (flows[z] == Flow::Some && isGas(z) && meet(zone, z) == Meeting::jumps)
            return std::ranges::all_of(variables_.pressures(), isNone);
    return false;
}

bool RestingZones::isMetalByDensity(size_t zone) const {
    const Range& own = densities_[zone];
    if (!own.isValid)
        return lackPhases_[zone] && std::ranges::find(havePhases_, 1) != havePhases_.end();
    const auto isFluids = [&](const Range& other) {
        return other.isValid && other.max > 0 && (!haveUnits_ || other.min < heaviestLiquid);
    };
    return (isHeavy(zone) || !(own.max > 0)) && std::ranges::any_of(densities_, isFluids);
}

// No solid has one. At the vertices of its joints it may have that of the fluid.
bool RestingZones::lacksViscosity(size_t zone) {
    const Range own = viscosityIn(zone);
    if (!own.isValid || own.min > 0)
        return false;
    for (size_t z = 0; z < contents_.zones.size(); ++z)
        if (const Range other = viscosityIn(z); other.isValid && other.max > 0)
            return true;
    return false;
}

// Solvers that don't leave it out of solids give them that of the flow, as a constant or by the formula of a gas.
bool RestingZones::hasOwnViscosity(size_t zone, const std::vector<Flow>& flows) {
    const Range own = viscosityIn(zone);
    bool isAnyTold = false;
    for (size_t z = 0; z < flows.size() && own.isValid && own.min > 0; ++z) {
        const Range other = flows[z] == Flow::Some ? viscosityIn(z) : Range::of({}, 1);
        const bool isTold = other.isValid && other.max > 0,
                   mayBeSame = own.min < mostInGas * other.max && other.min < mostInGas * own.max;
        if (isTold && mayBeSame && !areTwoConstants(own, other))
            return false;
        isAnyTold |= isTold;
    }
    return isAnyTold;
}

// By its density. Some solvers write one into all zones: then a solid may still conduct heat far better than the flow.
RestingZones::Material RestingZones::findMaterial(size_t zone, const std::vector<Flow>& flows) {
    constexpr float mostInSolid = 1.2f; // as it warms up
    const Range& own = densities_[zone];
    bool isAnyTold = false, isOneForAll = false;
    for (size_t z = 0; z < flows.size(); ++z) {
        if (flows[z] != Flow::Some)
            continue;
        isAnyTold |= densities_[z].isValid;
        const bool isAlike =
            isGas(zone) ? isLike(own, densities_[z])
                        : (isLike(own, densities_[z]) && !areTwoConstants(own, densities_[z])) || isOneGas(zone, z);
        if (!isAlike)
            continue;
        if (!isOtherConductor(zone, z))
            return Material::ofFlow;
        isOneForAll = true;
    }
    const bool isSolidOrLiquid = haveUnits_ && isAnyTold && own.isValid && own.max < mostInSolid * own.min;
    return isOneForAll       ? Material::other
           : isGas(zone)     ? Material::gas
           : isSolidOrLiquid ? Material::other
                             : Material::untold;
}

// A gas under high pressure may be as heavy as cork. It has the density that belongs to its pressure and temperature.
bool RestingZones::isOneGas(size_t zone, size_t flowing) {
    constexpr float real = 1.2f; // as steam that is about to condense
    const Range& own = gasConstantIn(zone);
    if (!own.isValid) // as in most solids: the flow needn't be read for them
        return false;
    const Range &ofFlow = gasConstantIn(flowing), &density = densities_[flowing];
    const bool isGasFlow = ofFlow.isValid && 2 * span(ofFlow) / ofFlow.min < span(density) / density.min;
    return isGasFlow && own.max < real * ofFlow.max && own.min * real > ofFlow.min;
}

bool RestingZones::isOtherConductor(size_t zone, size_t flowing) {
    const Range own = readProperty(zone, conductivities), ofFlow = readProperty(flowing, conductivities);
    return own.isValid && ofFlow.isValid && ofFlow.max > 0 &&
           (own.min > mostInGas * ofFlow.max || (!isGas(zone) && areTwoConstants(own, ofFlow)));
}

// Of a fluid. Density and shares are one: where solvers work out the last share, and from all of them the density,
// metal counts as its component. A density that only gases have is as good as two, unless the flow has the same, and so
// is a viscosity. That of the flow is none: solvers may write all its constants into metal.
int RestingZones::countSigns(size_t zone, Material material, const std::vector<Flow>& flows) {
    const Sign share = material == Material::other ? Sign::shareOfPhase : Sign::share;
    const int byMixture = material == Material::gas ? 2 : material == Material::ofFlow || has(share, zone);
    return byMixture + 2 * hasOwnViscosity(zone, flows) + contents_.zones[zone].hasOpening() +
           has(Sign::turbulence, zone);
}

// As behind a valve: with the very density of the flow, which a plastic hardly has. In mixtures metal may have that of
// one of them.
bool RestingZones::mayBeShutOff(size_t zone, const std::vector<Flow>& flows) {
    constexpr float compression = 1.001f; // of a liquid, from one side to the other
    const Range& own = densities_[zone];
    bool hasThatOfFlow = false;
    for (size_t z = 0; z < flows.size(); ++z) {
        if (has(Sign::share, z))
            return false;
        const Range& other = densities_[z];
        hasThatOfFlow |= flows[z] == Flow::Some && own.isValid && other.isValid && own.min * compression > other.min &&
                         own.max < other.max * compression;
    }
    return hasThatOfFlow;
}

// As in a closed bottle. In solids, solvers leave none, that of the flow, or one that they began with.
bool RestingZones::hasOwnPressure(size_t zone, const std::vector<Flow>& flows) {
    constexpr float far = 0.5f;
    for (const std::string& field : variables_.pressures()) {
        const Range own = rangeIn(zone, field);
        float beyond = std::numeric_limits<float>::infinity();
        for (size_t z = 0; z < flows.size(); ++z)
            if (const Range other = flows[z] == Flow::Some ? rangeIn(z, field) : Range::of({}, 1); other.isValid)
                beyond = std::min(beyond, std::max(other.min - own.max, own.min - other.max) /
                                              std::max(findHighest(own), findHighest(other)));
        if (findHighest(own) > variables_.leastOf(field) && std::isfinite(beyond) && beyond > far)
            return true;
    }
    return false;
}

RestingZones::Flow RestingZones::weigh(size_t zone, const std::vector<Flow>& flows) {
    std::set<Meeting> meetings;
    for (size_t z = 0; z < flows.size(); ++z)
        if (flows[z] == Flow::Some) {
            if (!meetings_.contains({zone, z}))
                meetings_[{zone, z}] = meet(zone, z);
            meetings.insert(meetings_.at({zone, z}));
        }
    const Material material = findMaterial(zone, flows);
    const int signs = countSigns(zone, material, flows);
    if (meetings.contains(Meeting::jumps) && signs < 2)
        return mayBeShutOff(zone, flows) ? flows[zone] : Flow::None;
    if (signs == 0 && material == Material::other && !meetings.contains(Meeting::isBalanced) &&
        !hasOwnPressure(zone, flows))
        return Flow::None;
    if (signs < 2 && meetings.contains(Meeting::varies))
        return flows[zone];
    if (signs > 0 || meetings.contains(Meeting::goesOn))
        return Flow::Some;
    return meetings.contains(Meeting::bothRest) ? Flow::Rest : flows[zone];
}

RestingZones::Meeting RestingZones::meet(size_t resting, size_t flowing) {
    constexpr float rounding = 3e-7f, remainder = 0.01f, mostAlongRest = 0.2f;
    if (sideOf(flowing, resting).vertices.empty()) // they don't touch
        return Meeting::unknown;
    for (const std::string& field : variables_.pressures()) {
        const Range &beside = rangeBeside(resting, flowing, field), &own = rangeIn(resting, field),
                    &all = rangeIn(flowing, field);
        if (!own.isValid || !beside.isValid)
            continue;
        const float least = std::max(variables_.leastOf(field), rounding * findHighest(all)), most = span(all);
        if (std::max(beside.min - own.max, own.min - beside.max) > std::max(most, least))
            return Meeting::jumps;
        if (span(beside) > std::max(mostAlongRest * most, least))
            return Meeting::varies;
        if (std::max(beside.max - own.min, own.max - beside.min) > std::max(remainder * most, least))
            return Meeting::unknown;
        if (!has(Sign::velocity, flowing))
            return Meeting::bothRest;
        if (most <= least)
            return Meeting::isBalanced;
        return comesToRest(flowing, resting) ? Meeting::goesOn : Meeting::unknown;
    }
    return Meeting::unknown;
}

bool RestingZones::comesToRest(size_t flowing, size_t resting) {
    constexpr float remainder = 0.01f;
    float fastest = 0, fastestBeside = 0;
    for (const std::string& part : variables_.velocities()) {
        fastestBeside = std::max(fastestBeside, findHighest(rangeBeside(resting, flowing, part)));
        fastest = std::max(fastest, findHighest(rangeIn(flowing, part)));
    }
    return fastestBeside <= remainder * fastest;
}

bool RestingZones::has(Sign sign, size_t zone) {
    if (!signs_.contains({sign, zone}))
        signs_[{sign, zone}] = variables_.has(sign, file_, contents_.zones[zone], step_);
    return signs_.at({sign, zone});
}

RestingZones::Range RestingZones::readProperty(size_t zone, const std::set<std::string>& fields) {
    try {
        for (const std::string& field : fields)
            if (contents_.zones[zone].hasField(field))
                return rangeIn(zone, field);
    } catch (const trovdi::DIFailure&) {
        // Who asks for these values is told.
    }
    return Range::of({}, 1);
}

RestingZones::Range RestingZones::readGasConstant(size_t zone) const {
    const auto read = [&](const auto& fields) {
        const auto field =
            std::ranges::find_if(fields, [&](const std::string& each) { return contents_.zones[zone].hasField(each); });
        return field == fields.end() ? FieldValues() : Values(file_, contents_.zones[zone], *field, step_).all;
    };
    FieldValues constants = read(variables_.pressures());
    const FieldValues densities = read(std::views::keys(variables_.densities())),
                      temperatures = read(variables_.temperatures());
    if (densities.size() != constants.size() || temperatures.size() != constants.size())
        return Range::of({}, 1);
    for (size_t i = 0; i < constants.size(); ++i)
        constants[i] /= densities[i] * temperatures[i];
    const Range found = Range::of(constants, 1);
    return found.isValid && found.min > 0 ? found : Range::of({}, 1);
}

const RestingZones::Range& RestingZones::gasConstantIn(size_t zone) {
    const auto [known, isNew] = gasConstants_.emplace(zone, Range::of({}, 1)); // which stays where that can't be read
    if (isNew)
        known->second = readGasConstant(zone);
    return known->second;
}

const RestingZones::Range& RestingZones::rangeBeside(size_t resting, size_t zone, const std::string& field) {
    if (const auto known = ranges_.find({resting, zone, field}); known != ranges_.end())
        return known->second;
    const Values values(file_, contents_.zones[zone], field, step_);
    if (resting != zone)
        for (const size_t each : inDoubt_)
            ranges_[{each, zone, field}] = values.rangeBeside(sideOf(zone, each));
    ranges_[{zone, zone, field}] = Range::of(values.all, 1);
    return ranges_.at({resting, zone, field});
}

const SideOfJoint& RestingZones::sideOf(size_t zone, size_t resting) {
    if (!sides_.contains({zone, resting})) {
        JointsOfZone joints(file_, contents_, zone);
        for (const size_t each : inDoubt_)
            if (!sides_.contains({zone, each}))
                sides_[{zone, each}] = joints.findSide(each);
    }
    return sides_.at({zone, resting});
}

} // namespace yol
