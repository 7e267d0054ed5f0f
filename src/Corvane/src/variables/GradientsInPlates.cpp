/*
 * Fills in the gradient across plates, domains one cell thick whose values sit in elements alone,
 * from the domains that touch them. The search for plates is kept between calls, while the slopes
 * are worked out anew in passes that write through pointers into the caller's gradients. What no
 * pass can settle ends in a warning.
 */
#include "Corvane/src/variables/GradientsInPlates.h"

#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/variables/Plates.h"
#include "yol/Error/UserMsg.h"

namespace yol {

// Finding them takes as long as a gradient: the last ones are kept while the meshes stay as they are.
static const Plates& getPlates(const GradientTask& task) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    auto& known = getKept<LastUsed<std::tuple<Nodes, Nodes, std::vector<char>>, Plates>>(task.meshes);
    const auto touching = SharedNodes::find({task.meshes.begin(), task.meshes.end()}, task.results, task.variable,
                                            SharedNodes::Common::places);
    // One entry for each mesh, 0 where the source is null, so that positions match those in
    // task.meshes.
    std::vector<char> mayBePlates;
    for (const auto& source : task.sources)
        mayBePlates.push_back(source && source->isInElementsAlone());
    return known.get({touching, task.joints.getNodes(), mayBePlates}, [&] {
        return findPlates(task.meshes, mayBePlates, task.joints.ofMeshes, *touching, task.results);
    });
}

void completePlates(const GradientTask& task, std::vector<TripletYOLVector>& gradients) {
    const auto mayHavePlate = [](const auto& source) { return source && source->isInElementsAlone(); };
    if (!GradientJoints::mayTouch(task.results) || std::ranges::none_of(task.sources, mayHavePlate))
        return;
    const Plates& found = getPlates(task);
    task.warnOf(found.thinInParts,
                UserMsg("The gradient of '%1' is 0 across the thin parts of %2, and so are fluxes by it: from "
                        "one side to the other there is a single cell with one value."));
    // A copy, as the loops below move from its plates and erase them, while the kept result must
    // stay whole for later calls.
    std::map<std::string, Plate> plates = found.byName;
    if (plates.empty())
        return;
    // Domains without values in elements keep an empty entry, since plate.mesh and isKnown count
    // by position in task.meshes.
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
    // Ends when a pass settles nothing or no plate is left. If three plates shrink to two, then to
    // one that stays unknown, the third pass finds 1 before and after and stops.
    for (size_t before = 0; before != plates.size() && !plates.empty();) { // one plate may tell the next
        before = plates.size();
        const std::vector<char> isKnown = takeSlopesAcrossPlates(domains, *shared);
        // A settled plate counts as an ordinary domain from the next pass on.
        for (size_t i = 0; i < domains.size(); ++i)
            domains[i].isPlate = domains[i].isPlate && !isKnown[i];
        std::erase_if(plates, [&](const auto& plate) { return isKnown[plate.second.mesh] != 0; });
    }
    std::vector<std::string> left;
    for (const auto& [domain, plate] : plates)
        left.push_back(domain);
    task.warnOf(left, UserMsg("The gradient of '%1' is 0 across %2, and so are fluxes by it: from one side to the "
                              "other there is a single cell with one value."));
}

} // namespace yol
