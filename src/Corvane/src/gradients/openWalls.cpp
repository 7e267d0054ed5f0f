/*
 * Turns walls between two solids into joints. openWalls takes the nodes and faces in contact
 * there, has findPairs match each face's corners with nodes of the mesh beyond, and notes that
 * mesh in the solid's `beyondWalls`. The pairs then go into a new SharedNodes together with the
 * groups of the old one. `solids` and `meshes` run in parallel: an index means the same domain in
 * both.
 */
#include "Corvane/src/gradients/openWalls.h"

#include "Corvane/src/sides/findNodesAtWalls.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"

#include <algorithm>

namespace yol {

// The nodes of a face with those of the mesh beyond it; none where the faces don't match.
static std::vector<SharedNodes::Pair> findPairs(const DomainGeometry& mesh, uint32_t own,
                                                const JointFaces::Contact& contact, const SharedNodes& places) {
    std::vector<SharedNodes::Pair> pairs;
    const Shape element = NumberedElements(mesh)[contact.element];
    for (const LocalNode corner : element.getFace(contact.side)) {
        const SharedNodes::Place node{own, uint32_t(element.getVertex(corner))};
        const int64_t group = places.findGroup(node);
        const std::span<const SharedNodes::Place> there =
            group < 0 ? std::span<const SharedNodes::Place>() : places[size_t(group)];
        const auto other = std::ranges::find(there, contact.otherMesh, &SharedNodes::Place::mesh);
        // One corner without a partner also drops the pairs found before it, so a face is joined
        // whole or not at all.
        if (other == there.end())
            return {};
        pairs.emplace_back(node, *other);
    }
    return pairs;
}

std::shared_ptr<const SharedNodes> openWalls(std::vector<TemperatureAtNodes>& solids,
                                             const std::shared_ptr<const SharedNodes>& shared,
                                             const std::vector<const DomainGeometry*>& meshes,
                                             const std::string& temperature, TROVDIImp& results) {
    const auto places = findNodesAtWalls(meshes, temperature, results);
    const auto walls = JointFaces::find(meshes, places, results, JointFaces::Kind::wall);
    std::vector<SharedNodes::Pair> nodes;
    for (uint32_t own = 0; own < solids.size(); ++own)
        for (const JointFaces::Contact& contact : walls->getContacts(own)) {
            if (contact.otherMesh == own || !solids[own].mesh || !solids[contact.otherMesh].mesh)
                continue;
            const std::vector<SharedNodes::Pair> pairs = findPairs(*meshes[own], own, contact, *places);
            if (pairs.empty())
                continue;
            const size_t face = OuterFaces::of(*meshes[own]).find({contact.element, contact.side});
            solids[own].beyondWalls.emplace(uint32_t(face), contact.otherMesh);
            nodes.insert(nodes.end(), pairs.begin(), pairs.end());
        }
    // No wall was opened, so `solids` is unchanged too, and the caller gets back the object it
    // gave.
    if (nodes.empty())
        return shared;
    // Ties each place to the first of its group, which keeps the group together: a, b, c give the
    // pairs a-a, a-b, a-c.
    for (size_t group = 0; group < shared->size(); ++group)
        for (const SharedNodes::Place& place : (*shared)[group])
            nodes.emplace_back((*shared)[group][0], place);
    // The last pointer points at the blocks but shares ownership of `shared`, so the old object
    // lives as long as they are in use.
    return std::make_shared<const SharedNodes>(
        SharedNodes::Found{nodes, shared->getHanging(), shared->getJoined()}, meshes.size(), shared->getPassages(),
        shared->getHanging().empty() ? nullptr : std::shared_ptr<const SharedVertices>(shared, &shared->getBlocks()));
}

} // namespace yol
