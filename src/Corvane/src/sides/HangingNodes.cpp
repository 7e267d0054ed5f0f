/*
 * Finds nodes on joints between meshes that have no partner on the other side, and the place
 * beyond the joint that each of them faces. Face sets are gathered by pairs of domains, those that
 * match are dropped, and the open nodes of the rest are projected onto the neighbour's surface. At
 * the end shareNeighbours settles which neighbours count where several blocks meet at a node. The
 * node pairs and the passages have to be known beforehand.
 */
#include "Corvane/src/sides/HangingNodes.h"

#include "Corvane/src/sides/forFaces.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Side = trovdi::DIJoints::Side;

struct OpenNode {
    int node;
    float area; // the mean of the faces around it
    Triplet outwards;
};

// `isPaired` tells which nodes to pass over. The others get the mean area of their faces, so that
// faces of 2 and 4 give 3, and the sum of the unit normals, in which large and small faces count
// alike.
template <class F>
std::vector<OpenNode> findOpenNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets, F isPaired) {
    struct Faces {
        float area = 0;
        int count = 0;
        Triplet outwards;
    };
    std::map<int, Faces> facesAt;
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace& face, std::vector<int>& nodes) {
        std::erase_if(nodes, isPaired);
        if (nodes.empty())
            return;
        const Triplet area = JointSurface::getArea(mesh, face);
        for (const int node : nodes) {
            Faces& faces = facesAt[node];
            faces.area += area.length();
            ++faces.count;
            faces.outwards += area * (1 / std::max(area.length(), FLT_MIN));
        }
    });
    std::vector<OpenNode> nodes;
    // A node whose faces have no area is dropped, since addPlacesBeyond divides by it.
    for (const auto& [node, faces] : facesAt)
        if (faces.area > 0)
            nodes.push_back({node, faces.area / float(faces.count), faces.outwards});
    return nodes;
}

using FaceSets = std::map<std::pair<uint32_t, uint32_t>, std::vector<int>>; // by the domains on both sides
using Nodes = std::vector<std::vector<bool>>;                               // of each mesh

// Those of joints whose nodes are all paired, as most are, and of such as the results tell from one side alone.
void eraseMatching(FaceSets& faceSets, const std::vector<const DomainGeometry*>& meshes, const Nodes& isPaired) {
    // A copy to go through, as faceSets is read by the threads and must not lose entries until
    // they are done.
    const std::vector<FaceSets::value_type> all(faceSets.begin(), faceSets.end());
    std::vector<char> matches(all.size());
    parallelFor(all.size(), 1, [&](size_t i, size_t) {
        const auto [domain, neighbour] = all[i].first;
        const auto isClosed = [&own = isPaired[domain]](int node) { return own[size_t(node)]; };
        matches[i] =
            !faceSets.contains({neighbour, domain}) || findOpenNodes(*meshes[domain], all[i].second, isClosed).empty();
    });
    for (size_t i = 0; i < all.size(); ++i)
        if (matches[i])
            faceSets.erase(all[i].first);
}

struct Found {
    HangingNode node;
    double apart;       // how far the neighbour is from it
    bool isOneMaterial; // on both sides
};

// What lies beyond a joint counts once for all blocks that meet at a node, and once however many blocks meet there.
std::vector<HangingNode> shareNeighbours(std::vector<Found> found, const SharedVertices& blocks) {
    using Place = SharedVertices::Place;
    constexpr double close = 1e-3; // in parts of the area of a face
    // A place in no group stands for itself: the span then points at the argument, which has to
    // outlive it.
    const auto findPlaces = [&](const Place& place) {
        const int64_t group = blocks.findGroup(place);
        return group < 0 ? std::span(&place, 1) : blocks[size_t(group)];
    };
    // Brings together what was found for one group of blocks, the nearest first, so that the loop
    // below can start anew whenever the group changes.
    const auto orderOf = [&](const Found& each) { return std::tuple(findPlaces(each.node.place)[0], each.apart); };
    std::ranges::stable_sort(found, {}, orderOf);
    std::vector<HangingNode> hanging;
    std::vector<uint32_t> neighbours; // so far
    double nearest = 1;               // of one material
    for (size_t i = 0; i < found.size(); ++i) {
        HangingNode node = found[i].node;
        const std::span<const Place> places = findPlaces(found[i].node.place);
        if (i == 0 || findPlaces(found[i - 1].node.place)[0] != places[0]) {
            neighbours.clear();
            nearest = 1;
        }
        // Whether a block that has already been counted also has this corner of the face beyond.
        const auto isKnown = [&](uint32_t corner) {
            const Place there{node.neighbour, corner};
            return std::ranges::any_of(findPlaces(there), [&](const Place& place) {
                return std::ranges::find(neighbours, place.mesh) != neighbours.end();
            });
        };
        // Within one material a neighbour must be about as near as the nearest. After one at
        // 0.002, another at 0.0025 still counts, since the limit is 0.003, but one at 0.01
        // doesn't. Starting `nearest` at 1 also rules out places farther than 1.001. Neighbours of
        // another material skip these tests.
        if (found[i].isOneMaterial) {
            nearest = std::min(nearest, found[i].apart);
            if (found[i].apart > nearest + close || std::ranges::any_of(node.nodes, isKnown))
                continue;
        }
        neighbours.push_back(node.neighbour);
        // Each block at the node gets its own entry for the neighbour.
        for (const Place& place : places) {
            node.place = place;
            hanging.push_back(node);
        }
    }
    return hanging;
}

// Of all joints that the results tell.
FaceSets listFaceSets(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers) {
    // A joint told from both sides has two entries, with the domains swapped. Sides that name a
    // domain without a number are left out.
    FaceSets faceSets;
    for (const Side& side : joints.sides)
        if (const auto own = numbers.find(side.domain), other = numbers.find(side.otherDomain);
            own != numbers.end() && other != numbers.end())
            faceSets[{own->second, other->second}].push_back(side.faceSet);
    return faceSets;
}

// A joint, as its open nodes on one side see it.
struct Joint {
    uint32_t domain, neighbour;
    bool isOneMaterial;
    JointSurface surface; // of the neighbour
};

void addPlacesBeyond(const Joint& joint, const std::vector<OpenNode>& nodes, const DomainGeometry& mesh,
                     const JointPassages& passages, std::vector<Found>& all) {
    // Each thread writes to the slots of its own nodes; they are joined afterwards, so the order
    // doesn't depend on the threads.
    std::vector<std::optional<Found>> found(nodes.size());
    parallelFor(nodes.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto& [node, area, outwards] = nodes[i];
            const auto there = passages.findBeyond(mesh.getVertices()[size_t(node)], outwards, joint.domain,
                                                   joint.neighbour, joint.surface);
            if (!there)
                continue;
            const JointSurface::Place& place = there->place;
            found[i] = {{{joint.domain, uint32_t(node)}, joint.neighbour, place.nodes, {}, float(there->moved)},
                        place.apart,
                        joint.isOneMaterial};
            // Scaled by how large the face beyond is beside those around the node: with 2 against
            // 4, weights of 0.5, 0.25 and 0.25 become 0.25, 0.125 and 0.125.
            for (size_t corner = 0; corner < 3; ++corner)
                found[i]->node.weights[corner] = float(place.weights[corner] * double(place.area) / double(area));
        }
    });
    for (const std::optional<Found>& each : found)
        if (each)
            all.push_back(*each);
}

} // namespace

std::vector<HangingNode>
findHangingNodes(const trovdi::DIJoints& joints, const std::map<std::string, uint32_t>& numbers,
                 const std::vector<const DomainGeometry*>& meshes, const std::vector<SharedVertices::Pair>& pairs,
                 const std::function<const SharedVertices&()>& findBlocks,
                 const std::function<bool(uint32_t, uint32_t)>& areAlike, const JointPassages& passages) {
    // Kept whole, because a side that is erased below may still be needed as the surface of a
    // neighbour.
    const FaceSets sides = listFaceSets(joints, numbers);
    FaceSets faceSets = sides;
    if (faceSets.empty())
        return {};
    const auto findPaired = [&](auto counts) {
        Nodes paired(meshes.size());
        for (size_t m = 0; m < meshes.size(); ++m)
            paired[m].resize(meshes[m]->getVertices().size());
        // Pairs across a stretched passage don't close a node.
        for (const auto& [a, b] : pairs)
            if (!passages.areStretched(a.mesh, b.mesh) && counts(a, b))
                paired[a.mesh][a.vertex] = paired[b.mesh][b.vertex] = true;
        return paired;
    };
    const Nodes isPaired = findPaired([](const auto&, const auto&) { return true; });
    eraseMatching(faceSets, meshes, isPaired);
    if (faceSets.empty())
        return {};

    // Asked for after the early returns, so that joints that match throughout don't need the
    // blocks.
    const SharedVertices& blocks = findBlocks();
    // Leaves out pairs within one group of blocks, which the test below judges by group instead.
    const Nodes isApart = findPaired([&](const auto& a, const auto& b) {
        const int64_t group = blocks.findGroup(a);
        return group < 0 || group != blocks.findGroup(b);
    });
    std::vector<Found> all;
    for (const auto& [domains, own] : faceSets) {
        const auto [domain, neighbour] = domains;
        const bool isOneMaterial = areAlike(domain, neighbour);
        const auto nodes = findOpenNodes(*meshes[domain], own, [&](int node) {
            const int64_t group = blocks.findGroup({domain, uint32_t(node)});
            const auto isBeyond = [&](const SharedVertices::Place& place) { return place.mesh == neighbour; };
            // A node in a group stays open towards a neighbour of the same material if no vertex
            // of that neighbour belongs to the group. Between different materials, belonging to a
            // group is enough to pass it over.
            return isApart[domain][size_t(node)] ||
                   (group >= 0 && (!isOneMaterial || std::ranges::any_of(blocks[size_t(group)], isBeyond)));
        });
        // at() finds the opposite side because eraseMatching has removed the joints told from one
        // side alone.
        const Joint joint{domain, neighbour, isOneMaterial,
                          JointSurface(*meshes[neighbour], sides.at({neighbour, domain}))};
        addPlacesBeyond(joint, nodes, *meshes[domain], passages, all);
    }
    return shareNeighbours(std::move(all), blocks);
}

} // namespace yol
