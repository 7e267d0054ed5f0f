/*
 * Lists the pairs of touching fluid meshes between which the flow breaks off, and keeps the list
 * for as long as neither the meshes nor the time step change. Frames, porosity and unlike
 * velocities are compared first; leaps in the values are looked for where these tell nothing.
 */
#include "Corvane/src/sides/FlowsApart.h"

#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/SidesOfJoints.h"
#include "Corvane/src/sides/UnlikeFlows.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

using Pairs = std::vector<std::pair<uint32_t, uint32_t>>;

static Pairs makeFlowsApart(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    const Pairs unlike = UnlikeFlows::find(meshes, results, "Velocity").touching;
    SidesOfJoints sides(meshes, results);
    const auto& domains = results.getDomainInfoMap();
    const auto isPorous = [&](uint32_t mesh) {
        const auto domain = domains.find(meshes[mesh]->getNameInFile());
        return domain != domains.end() && domain->second.isPorous;
    };
    // A mesh that the domain map lacks counts as not porous. The binary search needs `unlike`
    // ascending, with its pairs in the same order as those of listTouching.
    Pairs apart;
    for (const auto& [a, b] : sides.listTouching()) {
        const auto leaps = [&](const char* variable) { return sides.leaps(variable, a, b); };
        if (!results.isSolid(meshes[a]->getNameInFile()) && !results.isSolid(meshes[b]->getNameInFile()) &&
            (frames[a] != frames[b] || isPorous(a) != isPorous(b) ||
             std::ranges::binary_search(unlike, std::pair(a, b)) ||
             std::ranges::any_of(std::array{"Velocity", "Pressure", "Temperature"}, leaps)))
            apart.insert(apart.end(), {{a, b}, {b, a}});
    }
    // Both orders of a pair were added side by side, which leaves the list unsorted.
    std::ranges::sort(apart);
    return apart;
}

Pairs findFlowsApart(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    // The time step belongs to the key because leaps and unlike flows depend on the current
    // values.
    auto& known = getKept<LastUsed<std::pair<std::vector<uint64_t>, int>, Pairs>>(meshes);
    return known.get({getRevisions(meshes), results.getCurrentTimestep()},
                     [&] { return makeFlowsApart(meshes, results); });
}

} // namespace yol
