/*
 * Pairs up the nodes on the surfaces of several meshes that lie in one place, within a tolerance
 * taken from the extents of all. The joints already listed supply the passages and what is joined,
 * and the result is kept until they change.
 */
#include "Corvane/src/sides/findNodesAtWalls.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/Geometry/PointNumbers.h"

#include <numeric>
#include <utility>

namespace yol {

std::shared_ptr<const SharedNodes> findNodesAtWalls(const std::vector<const DomainGeometry*>& meshes,
                                                    const std::string& variable, TROVDIImp& results) {
    const auto listed = SharedNodes::find(meshes, results, variable, SharedNodes::Common::places);
    // A type of its own, so that what is kept here can't be mistaken for another list of shared
    // nodes kept for the same meshes.
    struct AtWalls {
        std::shared_ptr<const SharedNodes> nodes;
    };
    const auto find = [&] {
        Extents whole;
        for (const DomainGeometry* mesh : meshes)
            whole.add(mesh->getExtents());
        PointNumbers points(PointNumbers::tolerancesIn(whole));
        std::vector<SharedNodes::Place> firsts; // at each point
        SharedNodes::Found found{{}, {}, listed->getJoined()};
        for (uint32_t m = 0; m < meshes.size(); ++m) {
            std::vector<int> faceSets(meshes[m]->getDIFaceSetVec().size());
            std::iota(faceSets.begin(), faceSets.end(), 1);
            std::vector<char> isKnown(meshes[m]->getVertices().size());
            forFaces(*meshes[m], faceSets, [&](const auto&, const std::vector<int>& nodes) {
                for (const int node : nodes) {
                    // Neighbouring faces share nodes; without this a node would be paired with
                    // itself.
                    if (std::exchange(isKnown[size_t(node)], 1))
                        continue;
                    const uint32_t point = points.number(meshes[m]->getVertices()[size_t(node)]);
                    // A number equal to the count so far is a new place. Later nodes are paired
                    // with the first one there: a, b and c give a-b and a-c.
                    if (point == firsts.size())
                        firsts.push_back({m, uint32_t(node)});
                    else
                        found.pairs.push_back({firsts[point], {m, uint32_t(node)}});
                }
            });
        }
        return AtWalls{std::make_shared<const SharedNodes>(found, meshes.size(), listed->getPassages(), nullptr)};
    };
    return getKept<LastUsed<std::shared_ptr<const SharedNodes>, AtWalls>>(meshes).get(listed, find).nodes;
}

} // namespace yol
