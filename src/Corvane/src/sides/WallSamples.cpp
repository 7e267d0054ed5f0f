/*
 * Pairs nodes on the surfaces of solids with nodes of other meshes that lie almost in the same
 * place. findSamples thins out the surface nodes of the solids to candidates and sorts these by
 * one coordinate along a slanting line. The surface nodes of the meshes then look for candidates
 * close to them by binary search, and a candidate keeps the nearest one. Those without a partner
 * are dropped at the end. findWallSamples puts a store in front of this, with the revisions of the
 * meshes as its key.
 */
#include "Corvane/src/sides/WallSamples.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <numeric>

namespace yol {

namespace {

// Each once, ascending.
std::vector<uint32_t> findSurfaceNodes(const DomainGeometry& mesh) {
    std::vector<int> faceSets(mesh.getDIFaceSetVec().size());
    std::iota(faceSets.begin(), faceSets.end(), 1);
    std::vector<char> isOnSurface(mesh.getVertices().size());
    forFaces(mesh, faceSets, [&](const auto&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            isOnSurface[size_t(node)] = 1;
    });
    std::vector<uint32_t> found;
    for (size_t node = 0; node < isOnSurface.size(); ++node)
        if (isOnSurface[node])
            found.push_back(uint32_t(node));
    return found;
}

// Along a line that hardly any wall is normal to: few points of a wall have the same.
double placeAlong(const Triplet& point) {
    // The factors make a vector of almost unit length (0.2809 + 0.3721 + 0.3481 = 1.0011), so two
    // points are hardly further apart along the line than in space. A window of the reach to
    // either side is therefore enough to look in.
    return 0.53 * point[0] + 0.61 * point[1] + 0.59 * point[2];
}

struct Candidate {
    double along;
    Triplet point;
    WallSample sample;
    float distance; // from the nearest node of another mesh
};

std::vector<WallSample> findSamples(const std::vector<const DomainGeometry*>& meshes, const TROVDIImp& results) {
    constexpr size_t perSolid = 1000;
    constexpr float tolerance = 1e-3f;     // of the size of a solid
    constexpr float betweenSolids = 1e-5f; // two may lie closely side by side
    std::vector<std::vector<uint32_t>> onSurfaces(meshes.size());
    std::vector<char> areSolid(meshes.size());
    std::ranges::transform(meshes, areSolid.begin(),
                           [&](const DomainGeometry* mesh) { return results.mayBeSolid(mesh->getName()); });
    if (meshes.size() < 2 || std::ranges::find(areSolid, 1) == areSolid.end())
        return {};
    parallelFor(meshes.size(), 1, [&](size_t mesh, size_t) { onSurfaces[mesh] = findSurfaceNodes(*meshes[mesh]); });

    std::vector<Candidate> candidates;
    float farthest = 0;
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh) {
        if (!areSolid[mesh])
            continue;
        const float reach = tolerance * meshes[mesh]->getExtents().diagonal();
        farthest = std::max(farthest, reach);
        const std::vector<uint32_t>& nodes = onSurfaces[mesh];
        // The step keeps fewer than 1000 of a solid: 999 nodes go in steps of 1, and 2500 in steps
        // of 2500 / 1000 + 1 = 3, which leaves 834.
        for (size_t i = 0; i < nodes.size(); i += nodes.size() / perSolid + 1) {
            const Triplet& point = meshes[mesh]->getVertices()[nodes[i]];
            const SharedVertices::Place place{mesh, nodes[i]};
            // Its own place on both sides marks a candidate that has no partner yet; the last loop
            // goes by that.
            candidates.push_back({placeAlong(point), point, {place, place}, reach});
        }
    }
    std::ranges::sort(candidates, {}, &Candidate::along);
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        for (const uint32_t node : onSurfaces[mesh]) {
            const Triplet& point = meshes[mesh]->getVertices()[node];
            const double along = placeAlong(point);
            // Another solid has to be a hundred times closer than a fluid: where the largest solid
            // has a diagonal of 2, `farthest` is 0.002 and this becomes 0.00002.
            const float reach = areSolid[mesh] ? farthest * betweenSolids / tolerance : farthest;
            for (auto near = std::ranges::lower_bound(candidates, along - reach, {}, &Candidate::along);
                 near != candidates.end() && near->along <= along + reach; ++near)
                if (const float distance = (near->point - point).length();
                    distance <= std::min(near->distance, reach) &&
                    (!areSolid[mesh] || mesh < near->sample.solid.mesh)) { // once for both
                    // This narrows what later nodes must keep to, so the nearest one stays.
                    near->distance = distance;
                    near->sample.other = {mesh, node};
                }
        }
    std::vector<WallSample> samples;
    for (const Candidate& candidate : candidates)
        if (candidate.sample.other.mesh != candidate.sample.solid.mesh)
            samples.push_back(candidate.sample);
    return samples;
}

} // namespace

const std::vector<WallSample>& findWallSamples(const std::vector<const DomainGeometry*>& meshes,
                                               const TROVDIImp& results) {
    auto& known = getKept<LastUsed<std::vector<uint64_t>, std::vector<WallSample>>>(meshes);
    return known.get(getRevisions(meshes), [&] { return findSamples(meshes, results); });
}

} // namespace yol
