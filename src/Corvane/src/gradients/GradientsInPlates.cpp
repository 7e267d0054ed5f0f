/*
 * Fills in the gradients across plates, which have a single element from one side to the other,
 * and warns where nothing tells them. One search sorts the meshes into plates, slices and domains
 * thin in parts, and its result is kept with the meshes for all who ask. Plates with values in
 * their elements alone take their slopes from what touches them, round by round. Those with values
 * at their nodes are only warned of here.
 */
#include "Corvane/src/gradients/GradientsInPlates.h"

#include "Corvane/src/gradients/joinMeshesOfFlows.h"
#include "Corvane/src/gradients/Plates.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/Error/UserMsg.h"

namespace yol {

static bool isAtNodesAlone(const std::unique_ptr<GradientSource>& source) {
    return source && source->hasValues && !source->inElements;
}

// Finding them takes as long as a gradient: the last ones are kept while the meshes stay as they are.
static const Plates& getPlates(const GradientTask& task) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    // The flags belong to the key because one variable may lie in elements and the next at nodes
    // of the same meshes. Shared pointers compare by address, so nodes that were found anew count
    // as others.
    auto& known = getKept<LastUsed<std::tuple<Nodes, Nodes, std::vector<char>>, Plates>>(task.meshes);
    const auto touching = SharedNodes::find({task.meshes.begin(), task.meshes.end()}, task.results, task.variable,
                                            SharedNodes::Common::places);
    std::vector<char> mayBePlates;
    for (const auto& source : task.sources)
        mayBePlates.push_back(source && (source->isInElementsAlone() || isAtNodesAlone(source)));
    return known.get({touching, task.joints.getNodes(), mayBePlates}, [&] {
        const std::vector<uint32_t> bodies = joinMeshesOfFlows(task.joints.getNodes().get(), task.meshes.size());
        return findPlates(task.meshes, mayBePlates, task.joints.ofMeshes, bodies, *touching, task.results);
    });
}

// Whether a considerable part of a plate touches no other solid on one side. Nothing tells what flows there.
static bool hasFreeSide(const DomainGeometry& mesh, const Plate& plate, const SharedNodes& shared) {
    // A share of the elements, whatever their size: of 200, 21 free ones are enough and 20 are
    // not. A mesh without elements has no free side, as 0 is not more than 0.
    constexpr double considerable = 0.1;
    std::vector<char> isTouched(mesh.getVertices().size());
    for (const int node : shared.getVertices(plate.mesh))
        isTouched[size_t(node)] = 1;
    for (const TouchedElement& touched : plate.touched)
        isTouched[size_t(touched.node)] = 1;
    size_t count = 0, free = 0;
    // One untouched node makes an element free: if four of its eight nodes are touched, all on one
    // side, the other side is still open.
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); ++i, ++count)
            free += !std::ranges::all_of(set->getVertices(i), [&](int node) { return isTouched[size_t(node)] != 0; });
    return double(free) > considerable * double(count);
}

static std::vector<std::string> findFreePlates(const GradientTask& task, const std::map<std::string, Plate>& plates) {
    const auto shared = SharedNodes::find({task.meshes.begin(), task.meshes.end()}, task.results, task.variable,
                                          SharedNodes::Common::values);
    std::vector<std::string> found;
    for (const auto& [domain, plate] : plates)
        if (hasFreeSide(*task.meshes[plate.mesh], plate, *shared))
            found.push_back(domain);
    return found;
}

void warnOfPlatesAtNodes(const GradientTask& task) {
    // A copy, since the kept plates serve later calls too. Whether the variable is a temperature
    // is not asked here: balanceHeatAtNodes does so before it calls.
    std::map<std::string, Plate> plates = getPlates(task).byName;
    std::erase_if(plates, [&](const auto& plate) { return !isAtNodesAlone(task.sources[plate.second.mesh]); });
    task.warnOf(
        findFreePlates(task, plates),
        UserMsg("What flows through the walls and joints of %2 by the gradient of '%1' may be far off if it makes "
                "heat or warms up: from one side to the other there is a single element. Give it two."));
}

void warnOfFreeWalls(const GradientTask& task, const std::vector<std::string>& domains) {
    task.warnOf(domains,
                UserMsg("What flows through the free walls of %2 by the gradient of '%1' may be far off, above "
                        "all if it makes heat: from one side to the other there is a single cell. Give it two."));
}

const std::map<std::string, std::vector<int>>& findSlices(const GradientTask& task) {
    return getPlates(task).slices;
}

// Of solids with a single element from one free side to the other. Other variables have no balance.
static void warnOfSingleCells(const GradientTask& task, const std::vector<std::string>& domains) {
    task.warnOf(
        domains,
        SharedNodes::isTemperature(task.variable, task.results)
            ? UserMsg("What flows through the free sides of the thin parts of %2 by the gradient of '%1' is at best "
                      "what comes into them, as much through each: from one side to the other there is a single cell. "
                      "Give it two.")
            : UserMsg("The gradient of '%1' is 0 across %2, at least in its thin parts, and so are fluxes by it: from "
                      "one side to the other there is a single cell with one value."));
}

void completePlates(const GradientTask& task, std::vector<TripletYOLVector>& gradients) {
    const auto mayHavePlate = [](const auto& source) { return source && source->isInElementsAlone(); };
    // Leaves before getPlates, whose search is costly.
    if (std::ranges::none_of(task.sources, mayHavePlate))
        return;
    const Plates& found = getPlates(task);
    std::vector<std::string> single;
    std::map<std::string, Plate> plates = found.byName;
    // Plates with values at their nodes drop out. Domains that are thin in parts go straight into
    // the warning.
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (const std::string& domain = task.meshes[i]->getName(); !mayHavePlate(task.sources[i]))
            plates.erase(domain);
        else if (std::ranges::find(found.thinInParts, domain) != found.thinInParts.end())
            single.push_back(domain);
    if (plates.empty())
        return warnOfSingleCells(task, single);
    std::vector<std::string> uncertain;
    // Has to come before the touched elements are moved out of the plates below, because
    // hasFreeSide reads them.
    if (SharedNodes::isTemperature(task.variable, task.results))
        uncertain = findFreePlates(task, plates);
    // Keeps the numbering of the meshes, so that plate.mesh finds its domain. Those without values
    // in elements stay empty, and those that are no plates take part as neighbours.
    std::vector<ValuedDomain> domains(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->inElements && task.sources[i]->hasValues)
            domains[i] = {task.meshes[i],
                          &gradients[i],
                          task.sources[i]->readElements(),
                          plates.contains(task.meshes[i]->getName()),
                          {}};
    for (auto& [domain, plate] : plates)
        domains[plate.mesh].touched = std::move(plate.touched);
    const auto shared = SharedNodes::find({task.meshes.begin(), task.meshes.end()}, task.results, task.variable,
                                          SharedNodes::Common::values);
    // Ends when a round solves no plate or none is left. If three lie in a stack and only the
    // first touches a thick solid, a round may solve that one, which then counts as an ordinary
    // neighbour for the second: 3, 2, 1, 0 are left.
    for (size_t before = 0; before != plates.size() && !plates.empty();) { // one plate may tell the next
        before = plates.size();
        const std::vector<char> isKnown = takeSlopesAcrossPlates(domains, *shared);
        for (size_t i = 0; i < domains.size(); ++i)
            domains[i].isPlate = domains[i].isPlate && !isKnown[i];
        std::erase_if(plates, [&](const auto& plate) { return isKnown[plate.second.mesh] != 0; });
    }
    for (const auto& [domain, plate] : plates)
        single.push_back(domain);
    // Plates still unsolved are in the warning of single cells already; the one of free walls is
    // left for those that got a slope.
    std::erase_if(uncertain, [&](const std::string& domain) { return plates.contains(domain); });
    warnOfSingleCells(task, single);
    warnOfFreeWalls(task, uncertain);
}

} // namespace yol
