#include "yol/DataInterfaceCGNS/CgnsFlows.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsPatches.h"
#include "yol/DataInterfaceCGNS/FieldNames.h"
#include "yol/DataInterfaceCGNS/RestingZones.h"
#include "yol/DataInterfaceCGNS/RimFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/task_arena.h>

#include <algorithm>
#include <atomic>
#include <functional>

namespace yol {

CgnsFlows::CgnsFlows(const CgnsFile& file, const CgnsContents& contents, const CgnsVariables& variables)
    : file_(file), contents_(contents), variables_(variables) {}

CgnsFlows::Flow CgnsFlows::in(const CgnsZone& zone) const {
    const std::vector<CgnsZone>& zones = contents_.zones;
    if (std::less()(&zone, zones.data()) || !std::less()(&zone, zones.data() + zones.size()))
        return Flow::Some; // a surface
    // Domains are read side by side. A thread that waits for parts of this look would begin another domain, which waits
    // for the look.
    std::call_once(areKnown_, [&] { tbb::this_task_arena::isolate([&] { flows_ = find(); }); });
    return flows_[size_t(&zone - zones.data())];
}

bool CgnsFlows::isSolid(const CgnsZone& zone) const {
    return in(zone) == Flow::None || in(zone) == Flow::Turns;
}

// Where a solid meets a fluid, both sides may have the fluid's values at their vertices.
bool CgnsFlows::isLeftOver(const std::vector<std::string>& fields, const FieldValues& values, bool atCells,
                           const CgnsZone& zone) const {
    const std::string& first = CgnsVariables::Entry::firstOf(fields);
    const bool isOfFlow = variables_.tellsFlow(first);
    if (!isOfFlow && !variables_.isOfFluid(first) && FieldNames::mayBeZeroInSolid(first))
        return false;
    if (variables_.isSpecies(first) && isSolid(zone) && isFilledWithAir(zone))
        return true;
    bool isNothing = variables_.tellsNothing(first, values);
    const bool mayBeInside =
        std::ranges::find(values, 0.f) != values.end() || std::ranges::adjacent_find(values) != values.end();
    if (!isNothing && !atCells && mayBeInside && isSolid(zone))
        isNothing = variables_.tellsNothing(fields, values, findJointVertices(zone));
    if (isNothing && variables_.isOfPhase(first) && lacksPhases(zone))
        return true;
    return isNothing && (isOfFlow || areInFluidsAlone(fields)) && isSolid(zone);
}

static bool hasValuesAtVertices(const CgnsZone& zone) {
    return !std::ranges::all_of(zone.solutions, &CgnsZone::Solution::isAtCells);
}

// From 0. None where these are all that the zone has.
std::vector<int> CgnsFlows::findJointVertices(const CgnsZone& zone) const {
    CgnsZone joints = zone;
    std::erase_if(joints.patches, [](const CgnsZone::Patch& patch) { return patch.donorZone.empty(); });
    if (joints.patches.empty() || !hasValuesAtVertices(zone))
        return {};
    const std::vector<trovdi::DIElementSet> elements = readCgnsElements(file_, zone);
    std::set<int> vertices;
    for (const trovdi::DIFaceSet& faces : findPatchFaces(file_, joints, contents_.zones, elements))
        for (const std::vector<int>& corners : listVertices(elements, faces))
            for (const int corner : corners)
                if (corner <= zone.vertices()) // a layer has more of them behind
                    vertices.insert(corner - 1);
    return vertices.size() < size_t(zone.vertices()) ? std::vector<int>(vertices.begin(), vertices.end())
                                                     : std::vector<int>();
}

bool CgnsFlows::areInFluidsAlone(const std::vector<std::string>& fields) const {
    const std::lock_guard guard(mutex_);
    const auto [known, isNew] = areInFluidsAlone_.emplace(fields, false);
    if (isNew) // apart from other work, as above
        tbb::this_task_arena::isolate([&] { known->second = findWhetherInFluidsAlone(fields); });
    return known->second;
}

// In the end: a wall may take up moisture by and by, and a tracer isn't anywhere before it flows in.
bool CgnsFlows::findWhetherInFluidsAlone(const std::vector<std::string>& fields) const {
    const size_t lastStep = std::max<size_t>(contents_.steps.size(), 1) - 1;
    const std::string& first = CgnsVariables::Entry::firstOf(fields);
    return areLeftOverInSolids(fields, lastStep) &&
           (variables_.isUnclear(first) ? areSharesOfFluids(fields, lastStep) : areSomeInFluids(fields, lastStep));
}

// Calls visit(zone) for the solids, or for all others, until it returns false. Who asks for values that can't be read
// is told.
template <class F>
bool CgnsFlows::holdsForAll(bool solids, F visit) const {
    return std::ranges::all_of(contents_.zones, [&](const CgnsZone& zone) {
        try {
            return isSolid(zone) != solids || visit(zone);
        } catch (const trovdi::DIFailure&) {
            return true;
        }
    });
}

// Zeros in all of them, or what the other shares leave. Two electrodes may have 0 and 1 volt.
bool CgnsFlows::areLeftOverInSolids(const std::vector<std::string>& fields, size_t step) const {
    const auto areBareOrFull = [&](bool full) {
        return holdsForAll(true, [&](const CgnsZone& solid) {
            const auto isSo = [&](const std::vector<int>& except) {
                return full ? variables_.isRemainder(fields, file_, solid, step, except)
                            : variables_.areZeros(fields, file_, solid, step, except);
            };
            return isSo({}) || isSo(findJointVertices(solid));
        });
    };
    return areBareOrFull(false) || areBareOrFull(true);
}

bool CgnsFlows::areSomeInFluids(const std::vector<std::string>& fields, size_t step) const {
    const bool isOfFluid = variables_.isOfFluid(CgnsVariables::Entry::firstOf(fields));
    return !holdsForAll(false, [&](const CgnsZone& fluid) {
        return variables_.areWholeNumbers(fields, file_, fluid, step) &&
               (!isOfFluid || variables_.areZeros(fields, file_, fluid, step, {}));
    });
}

// What a name doesn't tell: the shares of a mixture lie between 0 and 1, and differ from place to place. Fields, fluxes
// and sources of heat are seldom that small.
bool CgnsFlows::areSharesOfFluids(const std::vector<std::string>& fields, size_t step) const {
    return fields.size() == 1 &&
           holdsForAll(false,
                       [&](const CgnsZone& fluid) { return variables_.mayBeShares(fields[0], file_, fluid, step); }) &&
           !holdsForAll(false,
                        [&](const CgnsZone& fluid) { return !variables_.varies(fields[0], file_, fluid, step); });
}

// Solvers leave in solids what they began with. No solid is made of air; but without densities this may be air at rest.
bool CgnsFlows::isFilledWithAir(const CgnsZone& solid) const {
    if (variables_.densities().empty())
        return false;
    const std::lock_guard guard(mutex_);
    const auto [known, isNew] = areFilledWithAir_.emplace(&solid, false);
    if (isNew)
        tbb::this_task_arena::isolate([&] {
            const size_t lastStep = std::max<size_t>(contents_.steps.size(), 1) - 1;
            try {
                known->second = variables_.isEvenAir(file_, solid, lastStep, {}) ||
                                variables_.isEvenAir(file_, solid, lastStep, findJointVertices(solid));
            } catch (const trovdi::DIFailure&) {
                // Who asks for these values is told.
            }
        });
    return known->second;
}

// As cooling water around a column of bubbles, whose fields the file has there as well: without the density of any.
bool CgnsFlows::lacksPhases(const CgnsZone& zone) const {
    const size_t lastStep = std::max<size_t>(contents_.steps.size(), 1) - 1;
    try {
        return variables_.tellsPhases(zone) && !variables_.has(CgnsVariables::Sign::phase, file_, zone, lastStep);
    } catch (const trovdi::DIFailure&) { // who asks for these values is told
        return false;
    }
}

template <class Look>
static void forReadable(const std::vector<CgnsZone>& zones, Look look) {
    parallelFor(zones.size(), 1, [&](size_t z, size_t) {
        try {
            look(z);
        } catch (const trovdi::DIFailure&) {
            // Who asks for these values is told; all others can do without them.
        }
    });
}

static bool isSome(CgnsVariables::Flow flow) {
    return flow == CgnsVariables::Flow::Some;
}

// Some for what lacks no field of a flow.
std::vector<CgnsFlows::Flow> CgnsFlows::findByFields(size_t step) const {
    std::vector<Flow> flows;
    for (const CgnsZone& zone : contents_.zones)
        flows.push_back(variables_.isSolid(zone) ? Flow::None : Flow::Some);
    forReadable(contents_.zones, [&](size_t z) {
        if (!isSome(flows[z]) && variables_.isGasAtRest(file_, contents_.zones[z], step))
            flows[z] = Flow::Some;
        if (isSome(flows[z]) && flows.size() > 1 && variables_.isStrained(file_, contents_.zones[z], step))
            flows[z] = Flow::None;
    });
    return flows;
}

// But for the pressure that what rests has in common with a flow, at the vertices of their joint.
CgnsFlows::Flow CgnsFlows::findFlowInside(const CgnsZone& zone, size_t step) const {
    const Flow flow = variables_.findFlow(file_, zone, step);
    if (!isSome(flow) || !hasValuesAtVertices(zone) || variables_.has(CgnsVariables::Sign::velocity, file_, zone, step))
        return flow;
    const std::vector<int> vertices = findJointVertices(zone);
    return vertices.empty() ? flow : variables_.findFlow(file_, zone, step, vertices);
}

std::vector<CgnsFlows::Flow> CgnsFlows::findAt(size_t step, const std::vector<Flow>& byFields,
                                               RestingZones& resting) const {
    const std::vector<CgnsZone>& zones = contents_.zones;
    std::vector<Flow> flows = byFields;
    std::vector<char> areDisplaced(zones.size());
    forReadable(zones, [&](size_t z) { // what lies alone may still be a solid that conducts heat
        if (isSome(flows[z]) && (zones.size() > 1 || variables_.hasTemperature(zones[z]))) {
            flows[z] = findFlowInside(zones[z], step);
            areDisplaced[z] = variables_.isDisplaced(file_, zones[z], step);
        }
    });
    std::vector<size_t> moving;
    for (size_t z = 0; z < zones.size(); ++z)
        if (flows[z] == Flow::Glides || flows[z] == Flow::Moves || (isSome(flows[z]) && areDisplaced[z]))
            moving.push_back(z);
    resting.judgeMoving(moving, step, flows);
    std::ranges::replace(flows, Flow::Moves, Flow::Some);
    std::atomic<bool> isTurbulent = false;
    if (std::ranges::find(flows, Flow::Glides) != flows.end())
        forReadable(zones, [&](size_t z) {
            if (isSome(flows[z]) && !isTurbulent &&
                variables_.has(CgnsVariables::Sign::turbulence, file_, zones[z], step))
                isTurbulent = true;
        });
    std::ranges::replace(flows, Flow::Glides, isTurbulent ? Flow::Turns : Flow::Some);
    std::vector<char> mayRest;
    for (size_t z = 0; z < flows.size(); ++z)
        mayRest.push_back(isSome(byFields[z]) && (flows[z] == Flow::None || flows[z] == Flow::Rest));
    judge(findStill(step, mayRest), step, resting, flows);
    if (std::ranges::none_of(flows, isSome)) { // in still air the metal may go on for a while
        const bool isInStillAir = std::ranges::find(flows, Flow::None) != flows.end();
        std::ranges::replace(flows, Flow::Turns, isInStillAir ? Flow::None : Flow::Rest);
    }
    return flows;
}

// By number: those in which nothing moves at a step, of the ones in question.
std::vector<size_t> CgnsFlows::findStill(size_t step, const std::vector<char>& areInQuestion) const {
    std::vector<char> areStill(areInQuestion.size());
    forReadable(contents_.zones, [&](size_t z) {
        areStill[z] =
            areInQuestion[z] && !variables_.has(CgnsVariables::Sign::velocity, file_, contents_.zones[z], step);
    });
    std::vector<size_t> still;
    for (size_t z = 0; z < areStill.size(); ++z)
        if (areStill[z])
            still.push_back(z);
    return still;
}

void CgnsFlows::judge(const std::vector<size_t>& still, size_t step, RestingZones& resting,
                      std::vector<Flow>& flows) const {
    std::vector<Flow> judged = flows;
    resting.judge(still, step, judged);
    if (std::ranges::any_of(judged, isSome)) // else each may be metal
        flows = std::move(judged);
}

// What rests at a step may have moved before: a disc that has stopped, or a fluid.
void CgnsFlows::lookEarlier(size_t step, const std::vector<Flow>& byFields, RestingZones& resting,
                            std::vector<Flow>& flows) const {
    const std::vector<CgnsZone>& zones = contents_.zones;
    for (const size_t earlier : std::set<size_t>{0, step / 4, step / 2, step - step / 4}) {
        if (earlier >= step)
            continue;
        const bool isGuess = earlier == 0; // with which the solver began
        forReadable(zones, [&](size_t z) {
            if (isSome(flows[z]) || !isSome(byFields[z]))
                return;
            const Flow then = variables_.findFlow(file_, zones[z], earlier);
            if (flows[z] == Flow::Rest && then == Flow::Turns)
                flows[z] = Flow::Turns;
            else if (!isGuess && (isSome(then) || then == Flow::Moves) &&
                     variables_.streams(file_, zones[z], earlier, findJointVertices(zones[z])))
                flows[z] = Flow::Some;
        });
        std::vector<char> areInDoubt;
        for (const Flow flow : flows)
            areInDoubt.push_back(!isGuess && flow == Flow::Rest);
        judge(findStill(earlier, areInDoubt), earlier, resting, flows);
    }
}

std::vector<CgnsFlows::Flow> CgnsFlows::find() const {
    const size_t lastStep = std::max<size_t>(contents_.steps.size(), 1) - 1;
    const std::vector<Flow> byFields = findByFields(lastStep);
    std::vector<Flow> flows = byFields;
    RestingZones resting(file_, contents_, variables_);
    // In the end the fans may stand still.
    for (const size_t step : std::set<size_t, std::greater<>>{lastStep, lastStep / 2}) {
        const std::vector<Flow> now = findAt(step, byFields, resting);
        if (std::ranges::all_of(now, [](Flow flow) { return flow == Flow::None; }))
            continue;
        flows = now;
        if (std::ranges::none_of(now, isSome))
            continue;
        lookEarlier(step, byFields, resting, flows);
        return flows;
    }
    nothingFlows_ = true;
    std::ranges::replace(flows, Flow::Rest, Flow::Some); // a fluid may be at rest as well
    return flows;
}

} // namespace yol
