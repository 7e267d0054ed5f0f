#include "Corvane/src/sides/UnlikeFlows.h"

#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/SidesOfJoints.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <numeric>
#include <set>

namespace yol {

namespace {

using Pairs = UnlikeFlows::Pairs;
using Meshes = std::vector<const DomainGeometry*>;

const std::string density = "Density", velocity = "Velocity", temperature = "Temperature",
                  viscosity = "Dynamic Viscosity";

enum class Kind { velocity, pressure, temperature, other };

Kind findKind(const std::string& variable, const TROVDIImp& results) {
    for (const char* ofFluid : {"Total", "Stagnation", "Dynamic", "Sound"}) // they hold a density, or a compressibility
        if (variable.find(ofFluid) != std::string::npos)
            return Kind::other;
    const auto info = results.getVariableInfoMap().find(variable);
    const bool isInFile = info != results.getVariableInfoMap().end();
    const GenericZAQObject* object = isInFile ? nullptr : DataStorage::instance()->getVariableObject(variable);
    const auto dimensionsOf = [](const std::string& units) { return UnitsConverter::instance().dimsFromUnits(units); };
    const UnitDimensions dimensions = isInFile ? UnitDimensions(info->second.dimensions)
                                      : object ? dimensionsOf(object->getValue("Base Units"))
                                               : UnitDimensions();
    for (const auto& [kind, name, units] : {std::tuple(Kind::velocity, "elocity", "m s^-1"),
                                            {Kind::pressure, "ressure", "Pa"},
                                            {Kind::temperature, "emperature", "K"}})
        if (dimensions.isDimensionless() ? variable.find(name) != std::string::npos : dimensions == dimensionsOf(units))
            return kind;
    return Kind::other;
}

trovdi::DIVarRanges readDensities(const std::string& domain, TROVDIImp& results) {
    trovdi::DIVarRanges range;
    range.isValid = false;
    if (results.isSolid(domain) || !results.hasVariable(density, domain))
        return range;
    try {
        const trovdi::DISetValues read = results.readElementVariable(density, domain);
        for (const auto& [set, values] : read.sets)
            range.merge(trovdi::DIVarRanges::of(values, read.components));
    } catch (const trovdi::DIFailure&) { // who asks for the density itself is told
        range.isValid = false;
    }
    return range;
}

void add(uint32_t a, uint32_t b, Pairs& pairs) {
    pairs.insert(pairs.end(), {{a, b}, {b, a}});
}

Pairs unite(Pairs pairs, const Pairs& others) {
    pairs.insert(pairs.end(), others.begin(), others.end());
    std::ranges::sort(pairs);
    pairs.erase(std::ranges::unique(pairs).begin(), pairs.end());
    return pairs;
}

// One of them is a liquid and the other a gas: within a gas neither shocks nor flames reach that.
Pairs findFarDensities(const Meshes& meshes, TROVDIImp& results) {
    constexpr float leastRatio = 25;
    std::vector<trovdi::DIVarRanges> ranges;
    for (const DomainGeometry* mesh : meshes)
        ranges.push_back(readDensities(mesh->getName(), results));
    const auto isFarBelow = [&](const trovdi::DIVarRanges& one, const trovdi::DIVarRanges& other) {
        return one.isValid && other.isValid && one.min > 0 && one.max * leastRatio < other.min;
    };
    Pairs pairs;
    for (uint32_t a = 0; a < meshes.size(); ++a)
        for (uint32_t b = 0; b < a; ++b)
            if (isFarBelow(ranges[a], ranges[b]) || isFarBelow(ranges[b], ranges[a]))
                add(a, b, pairs);
    return pairs;
}

// Others that touch and see the flow from one frame.
Pairs findTouching(const Meshes& meshes, TROVDIImp& results, const Pairs& farApart, const SidesOfJoints& sides) {
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    std::vector<char> flows;
    for (const DomainGeometry* mesh : meshes)
        flows.push_back(!results.mayBeSolid(mesh->getName()));
    Pairs pairs;
    for (const auto& [a, b] : sides.listTouching())
        if (flows[a] && flows[b] && frames[a] == frames[b] &&
            std::ranges::find(farApart, std::pair(a, b)) == farApart.end())
            pairs.emplace_back(a, b);
    return pairs;
}

// Nothing jumps within one flow but in a shock, in a flame, and between streams that mix or have just met.
// `unlike`: the conductivity, if it jumps.
bool isWithinFlow(SidesOfJoints& sides, uint32_t a, uint32_t b, bool isHeavier, const std::string& unlike) {
    return (isHeavier && sides.isOneFlow(a, b)) ||
           ((!isHeavier || sides.isMixed(density, a, b)) && (unlike.empty() || sides.isMixed(unlike, a, b)));
}

struct Compared {
    Pairs flows;      // all that touch
    Pairs fluids;     // of unlike densities
    Pairs conductors; // others that conduct unlike
    Pairs passed;     // of the conductors
    Pairs others;
    Pairs solids;                       // of one family, though not of one material
    Pairs pieces;                       // the others of one family, or of none
    Pairs untold;                       // others that are alike, as far as anything tells that
    Pairs thin;                         // the same, as they are too thin to tell more
    Pairs slight;                       // of the untold, those with slopes that differ a little
    std::map<std::string, Pairs> jumps; // of variables between all but the first, once they are asked for
    std::map<std::string, Pairs> turns; // the same between the others
    std::map<std::string, Pairs> ends;  // of variables that one of the others lacks, once they are asked for
    std::optional<Pairs> atRest;        // the flows with a wall or membrane in the joint, once one is asked for
    std::map<std::string, Pairs> held;  // of variables between these
    std::map<std::string, Pairs> parts; // of the pieces: where heat or a current is held up, by what tells it
    std::optional<Pairs> viscous;       // of the others, between which the viscosity jumps, once that is asked for
    std::optional<Pairs> metals;        // of the pieces that conduct something else than heat unlike, in the same way
};

// Whether the heat goes on from one solid to another with another slope. What has one conductivity in the file may
// still conduct unlike, as windings whose wires run other ways; but the corners of a cut through one body turn the
// slopes a little, too.
enum class Turn { none, slight, clear, tooThin, hardlyTouching };

Turn findTurn(SidesOfJoints& sides, uint32_t a, uint32_t b) {
    constexpr double clear = 0.4;
    if (sides.touchHardly(a, b))
        return Turn::hardlyTouching;
    const std::optional<double> turn = sides.findTurn(temperature, a, b);
    if (!turn)
        return Turn::tooThin;
    return *turn >= clear ? Turn::clear : *turn > 0 && !sides.areTornApart(a, b) ? Turn::slight : Turn::none;
}

// Those of one family are one piece if nothing contradicts that. Others must have the same density and conductivity,
// and enough elements behind each other to show that no resistance or heater lies between the two.
void compareSolids(const Meshes& meshes, TROVDIImp& results, SidesOfJoints& sides, Compared& compared) {
    const std::map<std::string, std::string> families = results.getJoints().solids;
    const std::vector<std::string> conductivities = ConductivityOfDomain::findNames(results);
    for (const auto& [a, b] : sides.listTouching()) {
        const auto one = families.find(meshes[a]->getName()), other = families.find(meshes[b]->getName());
        if (one == families.end() || other == families.end() || one->second != other->second)
            continue;
        const auto jumps = [&](const std::string& each) { return sides.jumps(each, a, b); };
        const auto isInOne = [&](const std::string& each) {
            return results.hasVariable(each, one->first) != results.hasVariable(each, other->first);
        };
        const Turn turn = findTurn(sides, a, b);
        if (turn == Turn::clear || std::ranges::any_of(conductivities, jumps)) {
            if (!one->second.empty())
                add(a, b, compared.solids);
            continue;
        }
        if (turn == Turn::slight)
            add(a, b, compared.slight);
        const bool isTold = turn == Turn::none || (turn == Turn::tooThin && !one->second.empty());
        if (!one->second.empty())
            add(a, b, isTold ? compared.pieces : compared.untold);
        else if (std::ranges::none_of(conductivities, isInOne) && !isInOne(density) && !jumps(density))
            add(a, b, isTold ? compared.pieces : turn == Turn::tooThin ? compared.thin : compared.untold);
    }
}

// Zones of which nothing tells it belong to one body if others join them. A thin one that touches a single body, which
// is divided, is a piece of that, too, if the file tells materials.
Pairs addWithinBodies(Pairs pieces, const Pairs& untold, const Pairs& thin, bool isMaterialTold, size_t meshCount) {
    std::vector<uint32_t> bodies(meshCount);
    std::iota(bodies.begin(), bodies.end(), 0);
    std::vector<char> areInBodies(meshCount);
    for (const auto& [a, b] : pieces) {
        areInBodies[a] = areInBodies[b] = true;
        if (const auto [first, last] = std::minmax({bodies[a], bodies[b]}); first != last)
            std::ranges::replace(bodies, last, first);
    }
    std::map<uint32_t, std::set<uint32_t>> touched; // bodies, by thin zones
    for (const auto& [a, b] : isMaterialTold ? thin : Pairs())
        if (!areInBodies[a] && areInBodies[b])
            touched[a].insert(bodies[b]);
    for (const auto& [zone, others] : touched)
        if (others.size() == 1)
            bodies[zone] = *others.begin();
    Pairs within;
    std::ranges::copy_if(unite(untold, thin), std::back_inserter(within),
                         [&](const auto& pair) { return bodies[pair.first] == bodies[pair.second]; });
    return unite(std::move(pieces), within);
}

std::shared_ptr<Compared> compare(const Meshes& meshes, TROVDIImp& results) {
    SidesOfJoints sides(meshes, results);
    const std::vector<std::string> conductivities = ConductivityOfDomain::findNames(results);
    const std::string ofFluids = conductivities.empty() ? "" : conductivities[0]; // alike in all directions
    auto compared = std::make_shared<Compared>();
    const Pairs farApart = findFarDensities(meshes, results);
    for (const auto& [a, b] : farApart)
        if (a > b && !sides.isOneFlow(a, b) && !sides.isOneMixture(a, b))
            add(a, b, compared->fluids);
    const Pairs touching = findTouching(meshes, results, farApart, sides);
    compared->flows = unite(touching, compared->fluids);
    for (const auto& [a, b] : touching) {
        const bool isHeavier = sides.jumps(density, a, b), conducts = !ofFluids.empty() && sides.jumps(ofFluids, a, b);
        if ((isHeavier || conducts) &&
            (isWithinFlow(sides, a, b, isHeavier, conducts ? ofFluids : "") || sides.isOneMixture(a, b)))
            continue;
        if (isHeavier && sides.isPassed(a, b) == false)
            add(a, b, compared->fluids);
        else if (conducts)
            add(a, b, compared->conductors);
        if (conducts && sides.isPassed(a, b) == true)
            add(a, b, compared->passed);
        else if (!isHeavier)
            add(a, b, compared->others);
    }
    compareSolids(meshes, results, sides, *compared);
    return compared;
}

const Pairs& findJumps(const std::string& variable, Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    const auto [known, isNew] = compared.jumps.try_emplace(variable);
    const bool isTold = variable == velocity || results.getVariableInfoMap().contains(variable); // also of each phase
    if (!isNew || variable == density || !isTold)
        return known->second;
    // Where the velocity doesn't jump either, all else goes on.
    const Pairs others = variable == velocity ? compared.others : findJumps(velocity, compared, meshes, results),
                unlike = unite(compared.conductors, others);
    if (unlike.empty())
        return known->second;
    SidesOfJoints sides(meshes, results);
    for (const auto& [a, b] : unlike)
        if (a > b && sides.jumps(variable, a, b))
            add(a, b, known->second);
    std::ranges::sort(known->second);
    return known->second;
}

// A membrane without a mesh of its own lets a substance through, but holds it up. Both flows come to rest there.
const Pairs& findHeldUp(const std::string& variable, Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    const auto [known, isNew] = compared.held.try_emplace(variable);
    if (!isNew || compared.flows.empty() || !results.getVariableInfoMap().contains(variable))
        return known->second;
    std::optional<SidesOfJoints> sides;
    if (!compared.atRest || !compared.atRest->empty())
        sides.emplace(meshes, results);
    if (!compared.atRest) {
        compared.atRest.emplace();
        std::ranges::copy_if(compared.flows, std::back_inserter(*compared.atRest), [&](const auto& pair) {
            return pair.first > pair.second && sides->isAtRest(pair.first, pair.second);
        });
    }
    for (const auto& [a, b] : *compared.atRest)
        if (sides->jumps(variable, a, b) || sides->isHeldUp(variable, a, b))
            add(a, b, known->second);
    return known->second;
}

// Where the file has no conductivities, a substance or the heat may tell of another medium, such as a porous layer
// beside a channel.
const Pairs& findTurns(const std::string& variable, Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    const auto [known, isNew] = compared.turns.try_emplace(variable);
    if (!isNew || compared.others.empty() || variable == density || !results.getVariableInfoMap().contains(variable) ||
        !ConductivityOfDomain::findNames(results).empty())
        return known->second;
    SidesOfJoints sides(meshes, results);
    for (const auto& [a, b] : compared.others)
        if (a > b && sides.turnsAtRest(variable, a, b))
            add(a, b, known->second);
    return known->second;
}

// Where one of two flows has no such field. Solvers that write all variables in all zones leave zeros there, as for the
// potential in a channel of gas beside a layer that conducts a current; others needn't be read for this.
const Pairs& findEnds(const std::string& variable, Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    const auto [known, isNew] = compared.ends.try_emplace(variable);
    if (!isNew || compared.others.empty() || !results.getVariableInfoMap().contains(variable))
        return known->second;
    std::optional<SidesOfJoints> sides;
    if (variable.find("otential") != std::string::npos)
        sides.emplace(meshes, results);
    const auto has = [&](uint32_t mesh) { return results.hasVariable(variable, meshes[mesh]->getName()); };
    for (const auto& [a, b] : compared.others)
        if (a > b && (has(a) != has(b) || (sides && sides->ends(variable, a, b))))
            add(a, b, known->second);
    return known->second;
}

// Melts and oils of one density may be unlike all the same. The shear stress goes on from one to the other, so that the
// velocity has another slope in each, unless eddies carry the momentum. One melt may be far thinner beside its walls:
// its viscosity doesn't stay the same up to the joint.
const Pairs& findViscous(Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    if (compared.viscous)
        return *compared.viscous;
    Pairs& found = compared.viscous.emplace();
    const auto& variables = results.getVariableInfoMap();
    if (compared.others.empty() || !variables.contains(viscosity) || variables.contains("Eddy Viscosity"))
        return found;
    SidesOfJoints sides(meshes, results);
    for (const auto& [a, b] : compared.others)
        if (a > b && sides.isPassed(a, b) == false && sides.jumps(viscosity, a, b) && !sides.isMixed(viscosity, a, b))
            add(a, b, found);
    return found;
}

// What conducts heat alike may conduct a current unlike, or the file tells the latter alone.
const Pairs& findMetals(Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    if (compared.metals)
        return *compared.metals;
    Pairs& found = compared.metals.emplace();
    if (compared.pieces.empty())
        return found;
    const std::vector<std::string> ofHeat = ConductivityOfDomain::findNames(results);
    std::optional<SidesOfJoints> sides;
    for (const auto& [name, info] : results.getVariableInfoMap()) {
        if (name.find("onductivity") == std::string::npos || std::ranges::find(ofHeat, name) != ofHeat.end())
            continue;
        if (!sides)
            sides.emplace(meshes, results);
        for (const auto& [a, b] : compared.pieces)
            if (a > b && sides->jumps(name, a, b))
                add(a, b, found);
    }
    return found;
}

// Two pieces of one metal may only touch, so that each has its own slopes. Heat and currents spread through solids; all
// else that a file has there, or that is made of it, changes with those.
Pairs findParts(const std::string& variable, Compared& compared, const Meshes& meshes, TROVDIImp& results) {
    const auto spreads = [&](const std::string& name) {
        return name.find("otential") != std::string::npos || findKind(name, results) == Kind::temperature;
    };
    Pairs found;
    if (compared.pieces.empty())
        return found;
    const auto& variables = results.getVariableInfoMap();
    const bool isTold = variables.contains(variable) && spreads(variable);
    for (const auto& [name, info] : variables) {
        if (isTold ? name != variable : !spreads(name))
            continue;
        const auto [known, isNew] = compared.parts.try_emplace(name);
        if (isNew) {
            SidesOfJoints sides(meshes, results);
            for (const auto& [a, b] : unite(unite(compared.pieces, compared.untold), compared.thin))
                if (a > b && !sides.touchHardly(a, b) && sides.isHeldUp(name, a, b))
                    add(a, b, known->second);
        }
        found = unite(std::move(found), known->second);
    }
    return found;
}

} // namespace

UnlikeFlows UnlikeFlows::find(const Meshes& meshes, TROVDIImp& results, const std::string& variable) {
    const auto isKnown = [&](const std::string& name) {
        return std::ranges::any_of(results.getVariableInfoMap(), [&](const auto& info) {
            return info.first == name || info.first.ends_with("." + name);
        });
    };
    const Kind kind = findKind(variable, results);
    const std::string ofGradient = findGradientSource(variable), // which turns where that does, and may tell it alone
        source = ofGradient.empty() ? variable : ofGradient;
    if (!maySlopesGoOn(results) || meshes.size() < 2 || kind == Kind::pressure ||
        (ConductivityOfDomain::findNames(results).empty() &&
         std::ranges::none_of(std::array{density, velocity, temperature, source}, isKnown)))
        return {};
    auto& known = getKept<LastUsed<std::pair<std::vector<uint64_t>, int>, std::shared_ptr<Compared>>>(meshes);
    const std::shared_ptr<Compared> compared =
        known.get({getRevisions(meshes), results.getCurrentTimestep()}, [&] { return compare(meshes, results); });
    UnlikeFlows unlike{
        {}, {}, unite(compared->fluids, compared->conductors), unite(compared->passed, {}), unite(compared->solids, {}),
        {}};
    unlike.solids = unite(std::move(unlike.solids), findParts(source, *compared, meshes, results));
    if (findKind(source, results) != Kind::temperature)
        unlike.solids = unite(std::move(unlike.solids), findMetals(*compared, meshes, results));
    if (findKind(source, results) == Kind::temperature) {
        const auto keepThoseNotHeldUp = [&](const Pairs& pairs) {
            Pairs kept;
            std::ranges::set_difference(unite(pairs, {}), unlike.solids, std::back_inserter(kept));
            return kept;
        };
        unlike.pieces = addWithinBodies(keepThoseNotHeldUp(compared->pieces), keepThoseNotHeldUp(compared->untold),
                                        keepThoseNotHeldUp(compared->thin),
                                        !ConductivityOfDomain::findNames(results).empty(), meshes.size());
    }
    Pairs slight;
    std::ranges::set_difference(unite(compared->slight, {}), unlike.pieces, std::back_inserter(slight));
    unlike.solids = unite(std::move(unlike.solids), slight);
    if (kind == Kind::velocity) // others are made of it
        unlike.withJump = findJumps(velocity, *compared, meshes, results);
    else if (kind == Kind::other)
        unlike.withJump = unite(compared->fluids, findJumps(variable, *compared, meshes, results));
    if (kind != Kind::velocity)
        unlike.touching = unite(std::move(unlike.touching), findTurns(source, *compared, meshes, results));
    if (kind != Kind::velocity)
        unlike.heldUp = unite(findHeldUp(source, *compared, meshes, results), {});
    unlike.withJump = unite(std::move(unlike.withJump), unlike.heldUp);
    if (findKind(source, results) == Kind::other)
        unlike.withJump = unite(std::move(unlike.withJump), findEnds(source, *compared, meshes, results));
    if (variable == viscosity)
        unlike.withJump = unite(std::move(unlike.withJump), findViscous(*compared, meshes, results));
    if (variable == viscosity || findKind(source, results) == Kind::velocity)
        unlike.touching = unite(std::move(unlike.touching), findViscous(*compared, meshes, results));
    return unlike;
}

} // namespace yol
