/*
 * Finds the nodes on joints that have no partner in the neighbouring domain and ties them to three
 * nodes of the neighbour's surface there. The face sets of the joints are first grouped by the two
 * domains they lie between, and nodes in pairs that aren't stretched are marked. Then
 * findOpenNodes lists what is left on one side, and a JointSurface made of the opposite side is
 * searched through JointPassages, in parallel. Hits are gathered afterwards in a plain loop, so
 * their order doesn't depend on the threads.
 */
#include "Corvane/src/store/HangingNodes.h"

#include "Corvane/src/store/forFaces.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Side = trovdi::DIJoints::Side;

struct OpenNode {
    int node;
    float area; // the mean of the faces around it
    Triplet outwards;
};

// The map keeps the nodes unique and ascending, however many faces meet there. Nodes whose faces
// have no size are dropped at the end, since the caller divides by the mean area.
std::vector<OpenNode> findOpenNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets,
                                    const std::vector<bool>& isPaired) {
    struct Faces {
        float area = 0;
        int count = 0;
        Triplet outwards;
    };
    std::map<int, Faces> facesAt;
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace& face, std::vector<int>& nodes) {
        // A node that stays gets the area of the whole face, even if the others of that face are
        // paired.
        std::erase_if(nodes, [&](int node) { return isPaired[size_t(node)]; });
        if (nodes.empty())
            return;
        const Triplet area = JointSurface::getArea(mesh, face);
        for (const int node : nodes) {
            Faces& faces = facesAt[node];
            faces.area += area.length();
            ++faces.count;
            faces.outwards += area;
        }
    });
    std::vector<OpenNode> nodes;
    for (const auto& [node, faces] : facesAt)
        if (faces.area > 0)
            nodes.push_back({node, faces.area / float(faces.count), faces.outwards});
    return nodes;
}

} // namespace

std::vector<HangingNode> findHangingNodes(const trovdi::DIJoints& joints,
                                          const std::map<std::string, uint32_t>& numbers,
                                          const std::vector<const DomainGeometry*>& meshes,
                                          const std::vector<SharedVertices::Pair>& pairs,
                                          const JointPassages& passages) {
    std::map<std::pair<uint32_t, uint32_t>, std::vector<int>> faceSets; // by the domains on both sides
    // A side is of use if both of its domains are among the meshes, as the numbers index these
    // below.
    for (const Side& side : joints.sides)
        if (const auto own = numbers.find(side.domain), other = numbers.find(side.otherDomain);
            own != numbers.end() && other != numbers.end())
            faceSets[{own->second, other->second}].push_back(side.faceSet);
    std::vector<HangingNode> hanging;
    if (faceSets.empty())
        return hanging;
    std::vector<std::vector<bool>> isPaired(meshes.size());
    for (size_t m = 0; m < meshes.size(); ++m)
        isPaired[m].resize(meshes[m]->getVertices().size());
    for (const auto& [a, b] : pairs)
        if (!passages.areStretched(a.mesh, b.mesh))
            isPaired[a.mesh][a.vertex] = isPaired[b.mesh][b.vertex] = true;

    for (const auto& [domains, own] : faceSets) {
        const auto [domain, neighbour] = domains;
        // Without faces that look back from the neighbour there is nothing to search. The reversed
        // pair has its own turn in this loop, which finds the open nodes of the neighbour.
        const auto beyond = faceSets.find({neighbour, domain});
        if (beyond == faceSets.end())
            continue;
        const auto nodes = findOpenNodes(*meshes[domain], own, isPaired[domain]);
        if (nodes.empty())
            continue;
        const JointSurface surface(*meshes[neighbour], beyond->second);
        std::vector<HangingNode> found(nodes.size());
        // Not std::vector<bool>: that packs its bits, so threads that write adjacent ones would
        // race.
        std::vector<char> isFound(nodes.size());
        parallelFor(nodes.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto& [node, area, outwards] = nodes[i];
                const auto there = passages.findBeyond(meshes[domain]->getVertices()[size_t(node)], outwards, domain,
                                                       neighbour, surface);
                isFound[i] = there.has_value();
                if (!there)
                    continue;
                const JointSurface::Place& place = there->place;
                found[i] = {{domain, uint32_t(node)}, neighbour, place.nodes, {}, float(there->moved)};
                // With a neighbour's face of 2 and a mean of 8 here, corner weights of 0.5, 0.25
                // and 0.25 become 0.125, 0.0625 and 0.0625, which add up to 2 / 8.
                for (size_t corner = 0; corner < 3; ++corner)
                    found[i].weights[corner] = float(place.weights[corner] * double(place.area) / double(area));
            }
        });
        for (size_t i = 0; i < found.size(); ++i)
            if (isFound[i])
                hanging.push_back(found[i]);
    }
    return hanging;
}

} // namespace yol
