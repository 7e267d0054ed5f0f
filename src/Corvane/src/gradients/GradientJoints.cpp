/*
 * Joins what several domains add up for a gradient at the nodes they share, so that they get their
 * slopes from common sums. The constructor gives each mesh its list of shared vertices, leaving
 * apart the pairs that findApart or the caller names. Once `sums` and `surfaces` are filled for
 * these, writeTo adds them up across the domains and replaces the gradients there.
 */
#include "Corvane/src/gradients/GradientJoints.h"

#include "Corvane/src/sides/FlowsApart.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

using Meshes = std::vector<const DomainGeometry*>;

// Lists each pair in both orders, sorted: flows 0 and 2 beside a solid 1 give (0, 2) and (2, 0).
static SharedNodes::Apart listPairsOfFlows(const Meshes& meshes, const TROVDIImp& results) {
    SharedNodes::Apart pairs;
    const auto isFlow = [&](size_t i) { return !results.isSolid(meshes[i]->getNameInFile()); };
    for (uint32_t a = 0; a < meshes.size(); ++a)
        for (uint32_t b = 0; b < meshes.size(); ++b)
            if (a != b && isFlow(a) && isFlow(b))
                pairs.emplace_back(a, b);
    return pairs;
}

static SharedNodes::Apart findApart(const Meshes& meshes, TROVDIImp& results) {
    if (isCgns(results)) // their blocks have slopes in common but for what UnlikeFlows tells
        return {};
    return maySlopesGoOn(results) ? findFlowsApart(meshes, results) : listPairsOfFlows(meshes, results);
}

std::shared_ptr<const SharedNodes> GradientJoints::findNodes(const std::vector<DomainGeometry*>& meshes,
                                                             TROVDIImp& results, const std::string& variable,
                                                             const SharedNodes::Apart& turning) {
    const Meshes all(meshes.begin(), meshes.end());
    SharedNodes::Apart apart;
    // set_union needs both lists in the same sorted order, so `turning` has to come sorted. A pair
    // that is in both is taken once.
    std::ranges::set_union(findApart(all, results), turning, std::back_inserter(apart));
    return SharedNodes::find(all, results, variable, SharedNodes::Common::slopes, apart);
}

GradientJoints::GradientJoints(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results,
                               const std::string& source, bool areSourcesAlike, const SharedNodes::Apart& turning)
    : ofMeshes(meshes.size()) {
    // Otherwise shared_ stays null, the lists of nodes stay empty and addUp does nothing.
    if (areSourcesAlike)
        shared_ = findNodes(meshes, results, source, turning);
    for (size_t i = 0; shared_ && i < meshes.size(); ++i)
        ofMeshes[i].nodes = shared_->getVertices(i);
}

void GradientJoints::writeTo(std::vector<TripletYOLVector>& gradients) {
    addUp(&JointSums::sums);
    addUp(&JointSums::surfaces);
    // Both sums must be complete before findSlope reads them. A domain with empty `sums` keeps its
    // gradients, and undefined ones stay undefined.
    for (size_t i = 0; i < ofMeshes.size(); ++i)
        for (size_t k = 0; k < ofMeshes[i].sums.size(); ++k)
            if (Triplet& gradient = gradients[i][size_t(ofMeshes[i].nodes[k])]; !gradient.isUndefined())
                gradient = ofMeshes[i].findSlope(k);
}

} // namespace yol
