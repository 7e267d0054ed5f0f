/*
 * Divides the face sets of a domain into planes of symmetry, passed ones and walls, as the results
 * file describes its boundaries. The variant for a task first looks up the joints at which its
 * variable is held up and hands them to the other one, which counts them as walls.
 */
#include "Corvane/src/gradients/SidesOfFlow.h"

#include "Corvane/src/gradients/GradientTask.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace yol {

SidesOfFlow findSidesOfFlow(const DomainGeometry& mesh, TROVDIImp& results, const std::set<int>& shut) {
    SidesOfFlow found;
    std::set<int> others;
    const std::string& domain = mesh.getNameInFile();
    const auto& geometries = results.getBoundaryGeometryInfoMap(false);
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : geometries.at(boundary).faceSets) {
            // A boundary may list face sets of several domains; only those of this one matter.
            if (path != domain)
                continue;
            if (results.getBoundaryInfoMap().at(boundary).isMirror())
                found.closed.insert(found.closed.end(), faceSets.begin(), faceSets.end());
            else
                for (const int faceSet : faceSets) {
                    others.insert(faceSet);
                    found.boundaries.emplace(faceSet, boundary);
                }
        }
    found.passed = findPassedFaceSets(mesh, others, results);
    // Has to come before the walls are worked out, so that shut joints end up among them and keep
    // their boundary. With others 2, 5, 7, passed 5, 7 and shut 7, the walls become 2 and 7.
    std::erase_if(found.passed, [&](int faceSet) { return shut.contains(faceSet); });
    std::ranges::set_difference(others, found.passed, std::back_inserter(found.walls));
    std::erase_if(found.boundaries, [&](const auto& one) { return found.passed.contains(one.first); });
    return found;
}

SidesOfFlow findSidesOfFlow(const GradientTask& task, size_t mesh) {
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    std::set<std::string> behind; // domains
    // The pairs hold indices into `all`, whose order is that of the task's meshes.
    for (const auto& [own, other] : UnlikeFlows::find(all, task.results, task.variable).heldUp)
        if (own == mesh)
            behind.insert(all[other]->getName());
    std::set<int> shut;
    if (!behind.empty()) {
        const trovdi::DIJoints joints = task.results.getJoints();
        // A joint is taken only as seen from this domain, since `faceSet` must be one of its own.
        const auto add = [&](const auto& joint) {
            if (joint.domain == all[mesh]->getName() && behind.contains(joint.otherDomain))
                shut.insert(joint.faceSet);
        };
        std::ranges::for_each(joints.pairs, add);
        std::ranges::for_each(joints.sides, add);
    }
    return findSidesOfFlow(*all[mesh], task.results, shut);
}

} // namespace yol
