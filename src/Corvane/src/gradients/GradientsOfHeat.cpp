/*
 * Corrects gradients near the sides of domains by balances of heat, or of species that spread like
 * it in solids. Domains with values in elements alone are balanced cell by cell, solids with
 * values at nodes around these, and flows that touch without passing into each other are joined
 * last. All steps write into one Gradients, whose vectors are numbered like the meshes of the
 * task. The balance of cells replaces the corrected slopes as a whole, while the later steps fill
 * in single entries, so it has to run first. The warning of untold heat reads what both balances
 * have left there.
 */
#include "Corvane/src/gradients/GradientsOfHeat.h"

#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/GradientsInPlates.h"
#include "Corvane/src/gradients/NodeBalances.h"
#include "Corvane/src/gradients/openWalls.h"
#include "Corvane/src/gradients/SlopesBetweenFlows.h"
#include "Corvane/src/gradients/SlopesInCells.h"
#include "Corvane/src/gradients/StoredHeat.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/TimeUnits.h"
#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"

namespace yol {

// The face sets of each domain through which nothing flows.
static std::map<std::string, std::vector<int>> findSymmetry(TROVDIImp& results) {
    // A domain may lie at several mirrors, so their face sets are appended: 3 and 5 of one and 8
    // of another give 3, 5, 8. Mirrors without geometry are passed over.
    std::map<std::string, std::vector<int>> found;
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    for (const auto& [path, info] : results.getBoundaryInfoMap())
        if (const auto boundary = boundaries.find(path); info.isMirror() && boundary != boundaries.end())
            for (const auto& [domain, faceSets] : boundary->second.faceSets)
                found[domain].insert(found[domain].end(), faceSets.begin(), faceSets.end());
    return found;
}

static TemperatureInCells::Storage readStorage(const DomainGeometry& mesh, bool isConductivityKnown,
                                               const GradientTask& task) {
    // Three answers: nothing for results that show no instant, the first flag alone where there
    // are fewer than two times to take a change from, and otherwise the stored heat itself.
    if (!showsInstant(task.results.getCaseName()))
        return {};
    if (task.results.getTransientInfoMap().size() < 2)
        return {true, false, false, {}};
    // The function returned below shares ownership, so the stored heat lives as long as any copy
    // of it. A capacity counts only along with a conductivity, and a steady state only with both.
    const auto stored = std::make_shared<StoredHeat>(mesh, task.variable, task.results);
    const bool isCapacityKnown = isConductivityKnown && stored->isCapacityKnown();
    return {true, isCapacityKnown, isCapacityKnown && stored->isSteady(),
            [stored](const Shape& element) { return (*stored)(element); }};
}

// Names the domains whose flag is false. It goes by the length of corrected, so there are no names
// before a balance has filled it.
static std::vector<std::string> findNamesWithout(const GradientTask& task, const Gradients& gradients,
                                                 bool CellBalances::Slopes::*property) {
    std::vector<std::string> names;
    for (size_t i = 0; i < gradients.corrected.size(); ++i)
        if (!(gradients.corrected[i].*property))
            names.push_back(task.meshes[i]->getName());
    return names;
}

// Moisture and other species spread in solids as heat does, with a conductivity that no file tells. What else has no
// dimension needn't: those of the file beside a temperature are the likely ones.
static bool spreadsIn(const std::string& domain, const GradientTask& task) {
    return task.results.mayBeSolid(domain) && task.results.hasVariable("Temperature", domain) &&
           task.results.getVariableInfoMap().contains(task.variable) && maySpread(task.variable, task.results);
}

// Solids that are heated make the same in most cells, and thin ones tell nothing of that. But where they make nothing
// in one shape, though the other would take much of it, that is no chance.
static bool fitBetter(const CellBalances::Made& made, const CellBalances::Made& inFirst) {
    // One of the two measures is enough, even if the other speaks for the shape found before. So
    // the order in which the shapes are tried can decide.
    return Revolution::isBetter(made.uneven, inFirst.uneven) || Revolution::isBetter(made.all, inFirst.all);
}

// In the shape of the meshes that most of their cells fit.
static std::shared_ptr<const CellBalances> findBalances(const GradientTask& task,
                                                        std::vector<CellBalances::Domain> domains,
                                                        const std::vector<CellBalances::Field>& fields) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    using Key = std::tuple<Nodes, std::shared_ptr<const PeriodicNodes>, std::vector<CellBalances::Domain>>;
    using Known = LastUsed<Key, std::shared_ptr<const CellBalances>>;
    const auto periodic = findPeriodicNodes(task);
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    // Captures the domains by reference and so builds with the shape that was set last. The loop
    // below has to set it before it calls get.
    const auto make = [&] {
        const auto solids = SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::values);
        return std::make_shared<const CellBalances>(domains,
                                                    *JointFaces::find(all, task.joints.getNodes(), task.results),
                                                    *JointFaces::find(all, solids, task.results), periodic);
    };
    const std::vector<Revolution> possible = Revolution::findPossible(all);
    std::shared_ptr<const CellBalances> best;
    CellBalances::Made madeInBest;
    for (const Revolution& shape : possible) {
        for (CellBalances::Domain& domain : domains)
            domain.shape = shape;
        // Each direction has a store of its own, so that trying one shape does not push out the
        // balances kept for another. The domains in the key carry the shape too.
        const auto& inShape = getKept<std::map<int, Known>>(task.meshes)[shape.outwards].get(
            {task.joints.getNodes(), periodic, domains}, make);
        // What the cells make serves only to compare shapes, so with a single one it isn't worked
        // out.
        const CellBalances::Made made = possible.size() > 1 ? inShape->findMade(fields) : CellBalances::Made();
        // The first shape is taken in any case; the result is null only if none is possible.
        if (!best || fitBetter(made, madeInBest)) {
            best = inShape;
            madeInBest = made;
        }
    }
    return best;
}

void balanceHeat(const GradientTask& task, Gradients& gradients) {
    if (!task.joints.getNodes())
        return;
    const bool isTemperature = SharedNodes::isTemperature(task.variable, task.results);
    const trovdi::DIJoints known = task.results.getJoints();
    std::map<std::string, std::vector<int>> walls; // and joints
    for (const auto& [domain, faceSet] : known.walls)
        walls[domain].push_back(faceSet);
    for (const trovdi::DIJoints::Side& side : known.sides)
        walls[side.domain].push_back(side.faceSet);
    for (const trovdi::DIJoints::Pairs& pairs : known.pairs)
        walls[pairs.domain].push_back(pairs.faceSet);
    std::map<std::string, std::vector<int>> symmetry = findSymmetry(task.results);
    // Numbered like the meshes. Domains that are passed over below keep a null mesh, by which they
    // are told from the others.
    std::vector<CellBalances::Domain> domains(task.meshes.size());
    std::vector<CellBalances::Field> fields(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        const std::string& domain = task.meshes[i]->getName();
        if (!task.sources[i] || !task.sources[i]->isInElementsAlone() || !(isTemperature || spreadsIn(domain, task)))
            continue;
        // The face sets are moved out, here and for the walls, so each name has to belong to one
        // mesh. A domain without any gets an empty list from the map.
        domains[i] = {task.meshes[i], known.solids.contains(domain), std::move(symmetry[domain])};
        // Points into atVertices, which must keep its length until the balances have been
        // extended.
        fields[i] = {task.sources[i]->readElements(), {}, &gradients.atVertices[i]};
        // Fluids get neither conductivity nor storage. Species in solids get no conductivity, and
        // so readStorage counts their capacity as unknown too.
        if (domains[i].isSolid) {
            if (isTemperature)
                fields[i].conductivityIn = ConductivityOfDomain::readAlongAxes(*task.meshes[i]);
            fields[i].stored = readStorage(*task.meshes[i], fields[i].conductivityIn != nullptr, task);
        }
        // Told to the domain as well because the domains are part of the key in findBalances and
        // the fields are not: kept balances serve other values, but not a domain that has gained
        // or lost its conductivity.
        domains[i].hasConductivity = fields[i].conductivityIn != nullptr;
        domains[i].isSlice = findSlices(task).contains(domain);
        domains[i].walls = std::move(walls[domain]);
    }
    // When no domain was taken, corrected and inCells stay as they were.
    if (std::ranges::count(domains, nullptr, &CellBalances::Domain::mesh) == int64_t(domains.size()))
        return;
    gradients.corrected = findBalances(task, domains, fields)->extend(fields);
    gradients.inCells.resize(task.meshes.size());
    // Replaces what the mesh kept for this variable before. It is moved, so corrected no longer
    // holds it afterwards.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        task.meshes[i]->getKept<GuessedHeatByVariable>()[task.variable] = std::move(gradients.corrected[i].guessed);
    // Needs the slopes on the faces and what was learned, so it follows extend. Fluids keep an
    // empty entry.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (domains[i].isSolid)
            gradients.inCells[i] = findSlopesInCells({*task.meshes[i], fields[i].valueIn, fields[i].conductivityIn,
                                                      gradients.corrected[i].learned, gradients.atVertices[i],
                                                      gradients.corrected[i].onFaces});
    // Species end here, as the warnings speak of heat.
    if (!isTemperature)
        return;
    // Each warning goes by a flag of its own, so a domain can be named in more than one. Untold
    // heat is left to warnOfUntoldHeat, since balanceHeatAtNodes may still set that flag for other
    // solids.
    task.warnOf(findNamesWithout(task, gradients, &CellBalances::Slopes::areJointsTold),
                UserMsg("What flows through the joints of %2 by the gradient of '%1' may be far off: it is one or "
                        "two cells thick, and the solids beside it contradict each other. Take it from the other side "
                        "of the joints, give it three cells, or write ThermalConductivityX, Y and Z into the file."));
    warnOfFreeWalls(task, findNamesWithout(task, gradients, &CellBalances::Slopes::areFreeWallsTold));
    task.warnOf(findNamesWithout(task, gradients, &CellBalances::Slopes::areKnown),
                UserMsg("What flows through the walls of %2 by the gradient of '%1' may be far off: the values in its "
                        "cells fit no balance of heat. Give it more layers of cells, or less flat ones."));
}

// One message for both kinds of solids, those balanced by cells and those balanced at nodes, which
// is why it waits for both.
void warnOfUntoldHeat(const GradientTask& task, const Gradients& gradients) {
    if (!SharedNodes::isTemperature(task.variable, task.results))
        return;
    task.warnOf(
        findNamesWithout(task, gradients, &CellBalances::Slopes::isHeatTold),
        UserMsg("What flows through the walls and joints of %2 by the gradient of '%1' may be far off: it is too "
                "thin to tell how much heat it makes, or takes as it warms up. Give it three cells from one side "
                "to the other, or two with temperatures at the nodes."));
}

void balanceHeatAtNodes(const GradientTask& task, Gradients& gradients) {
    if (!SharedNodes::isTemperature(task.variable, task.results))
        return;
    std::vector<TemperatureAtNodes> solids(task.meshes.size());
    std::map<std::string, std::vector<int>> closed = findSymmetry(task.results);
    bool areAllKnown = true;
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        const std::unique_ptr<GradientSource>& source = task.sources[i];
        const std::string& domain = task.meshes[i]->getName();
        if (!source || !source->hasValues || source->inElements || !task.results.mayBeSolid(domain))
            continue;
        const std::array<const FloatYOLVector*, 3> conductivities = ConductivityOfDomain::findAtNodes(domain);
        // The first axis stands for all three. Domains passed over above have no say in this.
        areAllKnown &= conductivities[0] != nullptr;
        solids[i] = {task.meshes[i],
                     &source->getAtVertices(),
                     conductivities,
                     &gradients.atVertices[i],
                     std::move(closed[domain]),
                     {},
                     task.joints.ofMeshes[i].nodes,
                     showsInstant(task.results.getCaseName())
                         ? StoredAtNodes::find(*task.meshes[i], task.variable, task.results)
                         : StoredAtNodes()};
    }
    if (std::ranges::count(solids, nullptr, &TemperatureAtNodes::mesh) == std::ssize(solids))
        return;
    // Slices are found by name among all domains. One that isn't balanced here matches no solid,
    // as its mesh is null.
    for (const auto& [domain, faceSets] : findSlices(task))
        for (TemperatureAtNodes& solid : solids)
            if (solid.mesh && solid.mesh->getName() == domain)
                solid.endsOfSlice = faceSets;
    warnOfPlatesAtNodes(task);
    // A single solid without conductivities takes them from all: if two of three have them, all
    // three go on without, so that known and unknown ones are not mixed in one balance. This has
    // to happen before find runs, which reads the solids by reference.
    if (!areAllKnown)
        for (TemperatureAtNodes& solid : solids)
            solid.conductivities = {};
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    // The same shared nodes serve to open the walls and to find the faces of the joints, so both
    // go by one notion of what the solids have in common.
    const auto find = [&](SharedNodes::Common common, Conduction conduction) {
        const auto shared = SharedNodes::find(all, task.results, task.variable, common);
        return findSlopesOnSides(solids, *openWalls(solids, shared, all, task.variable, task.results),
                                 *JointFaces::find(all, shared, task.results), conduction);
    };
    auto onSides = find(SharedNodes::Common::values, areAllKnown ? Conduction::known : Conduction::unknown);
    if (!onSides) // those that share their slopes are of one material
        onSides = find(SharedNodes::Common::slopes, Conduction::alike);
    // Entries that balanceHeat has filled stay, since a vector that has this length already is
    // left alone.
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    // Only for the solids balanced here, or the guesses that balanceHeat has kept with other
    // meshes would be overwritten.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (solids[i].mesh)
            solids[i].mesh->getKept<GuessedHeatByVariable>()[task.variable] = std::move((*onSides)[i].guessed);
    // A solid without slopes on its faces leaves its entry untouched, the flag of its heat
    // included.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (SlopesOnSides& ofSolid = (*onSides)[i]; !ofSolid.onFaces.empty()) {
            gradients.corrected[i].onFaces = std::move(ofSolid.onFaces);
            gradients.corrected[i].isHeatTold = ofSolid.isHeatTold;
        }
}

void joinFlows(const GradientTask& task, Gradients& gradients) {
    if (!task.joints.getNodes() || !SharedNodes::isTemperature(task.variable, task.results))
        return;
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    const UnlikeFlows unlike = UnlikeFlows::find(all, task.results, task.variable);
    UnlikeFlows::Pairs pairs;
    // Leaves the pairs that touch but don't pass into each other; both lists have to be sorted for
    // this. If 0-1, 0-2 and 1-2 touch and 0-1 passes, 0-2 and 1-2 are left.
    std::ranges::set_difference(unlike.touching, unlike.passed, std::back_inserter(pairs));
    // Where nothing flows in the whole file, solids with fields of a flow look like fluids that touch. Each has been
    // balanced for itself, and a joint may make heat.
    std::erase_if(pairs, [solids = task.results.getJoints().solids, &all](const auto& pair) {
        return solids.contains(all[pair.first]->getName()) && solids.contains(all[pair.second]->getName());
    });
    std::vector<TemperatureInFlow> flows(task.meshes.size());
    // Has to come before the loop, which takes addresses of entries in corrected: a later resize
    // could move them.
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    // A domain may stand first in several pairs, but is read once, as its mesh is set by then.
    // Without values in elements or a conductivity its flow stays empty.
    for (const auto& [i, other] : pairs)
        if (task.sources[i] && task.sources[i]->hasValues && task.sources[i]->inElements && !flows[i].mesh)
            if (const auto alongAxes = ConductivityOfDomain::readAlongAxes(*task.meshes[i])) // the same in a fluid
                flows[i] = {task.meshes[i],
                            task.sources[i]->readElements(),
                            [alongAxes](const Shape& cell) { return alongAxes(cell)[0]; },
                            &gradients.atVertices[i],
                            &gradients.corrected[i].onFaces,
                            &task.meshes[i]->getKept<SpreadInFlow>()[task.variable]};
    // Without pairs the search for shared nodes and faces is spared.
    if (!pairs.empty())
        joinSlopes(flows, pairs,
                   *JointFaces::find(all,
                                     SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::values),
                                     task.results),
                   task.results);
}

} // namespace yol
