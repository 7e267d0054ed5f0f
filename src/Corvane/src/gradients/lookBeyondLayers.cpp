/*
 * Gives hanging nodes of thin blocks a sample of the neighbouring block, interpolated between the
 * corners around them there. It first marks the wanted nodes and drops those with more cells
 * behind them, then gathers the corners needed from each neighbour, has their sums collected in
 * one go, and at last adds one sample for each node to the joints of its mesh.
 */
#include "Corvane/src/gradients/lookBeyondLayers.h"

#include "Corvane/src/gradients/GradientTask.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

namespace {

using Marks = std::vector<char>; // of the nodes of a mesh

// Of those at its joints the ones around which no element has another behind it.
Marks findThin(const DomainGeometry& mesh, const Marks& areAtJoints) {
    const auto isMarked = [](const Marks& marks) { return [&](int node) { return marks[size_t(node)] != 0; }; };
    const auto forElements = [&](auto visit) {
        for (const ShapeSet* set : mesh.getElementSets())
            for (size_t i = 0; i < set->size(); ++i) {
                const std::span<const int> nodes = set->getVertices(i);
                visit(nodes, std::ranges::any_of(nodes, isMarked(areAtJoints)));
            }
    };
    // Nodes of elements away from the joints are deep. An element at a joint that shares one of
    // them has something behind it, so none of its nodes is thin. All deep nodes must be known
    // before the second pass, whatever the order of the elements.
    Marks areDeep(areAtJoints.size()), areThin = areAtJoints;
    forElements([&](std::span<const int> nodes, bool isAtJoint) {
        for (const int node : isAtJoint ? std::span<const int>() : nodes)
            areDeep[size_t(node)] = 1;
    });
    forElements([&](std::span<const int> nodes, bool isAtJoint) {
        if (isAtJoint && std::ranges::any_of(nodes, isMarked(areDeep)))
            for (const int node : nodes)
                areThin[size_t(node)] = 0;
    });
    return areThin;
}

// Between three nodes of the neighbour; of weight 0 where it has nothing.
Sample findBeyond(const HangingNode& node, const JointSums& beyond, const TripletYOLVector& theirPlaces,
                  const Triplet& place) {
    Sample sum;
    for (size_t i = 0; i < node.nodes.size(); ++i) {
        const size_t corner = node.nodes[i];
        // The samples have the order of the sorted corners, so a position in one is valid in the
        // other.
        const auto position = size_t(std::ranges::lower_bound(beyond.nodes, int(corner)) - beyond.nodes.begin());
        if (node.weights[i] == 0 || position >= beyond.samples.size())
            continue;
        const auto& [offset, value, weight] = beyond.samples[position];
        // Sums become means, and the offset, counted from the corner, is made to count from the
        // hanging node. Values of 10 and 20 with weights 0.25 and 0.75 give 17.5. A corner without
        // samples adds no weight either, so value over weight remains a mean of the others.
        if (weight > 0)
            sum += {(offset * (1 / weight) + TripletD(theirPlaces[corner]) - TripletD(place)) * double(node.weights[i]),
                    value / weight * double(node.weights[i]), double(node.weights[i])};
    }
    return sum;
}

} // namespace

void lookBeyondLayers(GradientTask& task) {
    const std::shared_ptr<const SharedNodes>& shared = task.joints.getNodes();
    if (!shared || shared->getHanging().empty())
        return;
    const std::vector<DomainGeometry*>& meshes = task.meshes;
    const auto isWanted = [&](const HangingNode& node) {
        const uint32_t mesh = node.place.mesh;
        return node.moved == 0 && task.sources[mesh] && task.sources[mesh]->inElements &&
               task.sources[node.neighbour] && !task.results.mayBeSolid(meshes[mesh]->getName());
    };
    // Meshes without wanted nodes keep an empty vector, so isWanted has to be asked before marks
    // are read below.
    std::vector<Marks> areThin(meshes.size());
    for (const HangingNode& node : shared->getHanging())
        if (isWanted(node)) {
            areThin[node.place.mesh].resize(meshes[node.place.mesh]->getVertices().size());
            areThin[node.place.mesh][node.place.vertex] = 1;
        }
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        if (!areThin[mesh].empty())
            areThin[mesh] = findThin(*meshes[mesh], areThin[mesh]);
    std::vector<const HangingNode*> nodes;
    std::vector<JointSums> beyond(meshes.size());
    for (const HangingNode& node : shared->getHanging())
        if (isWanted(node) && areThin[node.place.mesh][node.place.vertex] != 0) {
            nodes.push_back(&node);
            beyond[node.neighbour].nodes.insert(beyond[node.neighbour].nodes.end(), node.nodes.begin(),
                                                node.nodes.end());
        }
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh) {
        std::vector<int>& corners = beyond[mesh].nodes;
        // Hanging nodes beside each other share corners. Each must be there once and in order, as
        // findBeyond looks them up by halving.
        std::ranges::sort(corners);
        corners.erase(std::ranges::unique(corners).begin(), corners.end());
        if (!corners.empty())
            task.sources[mesh]->collectSamples(task.results, beyond[mesh]);
    }
    for (const HangingNode* node : nodes) {
        const auto& [mesh, vertex] = node->place;
        const Sample there = findBeyond(*node, beyond[node->neighbour], meshes[node->neighbour]->getVertices(),
                                        meshes[mesh]->getVertices()[vertex]);
        if (there.weight > 0)
            task.joints.ofMeshes[mesh].beyond.emplace_back(int(vertex), there);
    }
}

} // namespace yol
