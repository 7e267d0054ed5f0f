/*
 * Builds one mesh from the elements around the places where joints run up to open sides, merging
 * the nodes that domains share. Step counts that start from the rim nodes choose the elements, the
 * elements choose the nodes, and the position of a node in nodes_ becomes its number in the new
 * mesh. The constructor does this in that order, as each stage reads the result of the one before.
 * collect() later follows the same order of nodes to bring values of the domains over to this
 * mesh.
 */
#include "Corvane/src/gradients/JointRims.h"

#include "yol/Utilities/parallelFor.h"

#include <tbb/enumerable_thread_specific.h>
#include <tbb/parallel_sort.h>

#include <algorithm>

namespace yol {

namespace {

using Place = SharedNodes::Place;

// Joints are the faces whose nodes are all shared.
bool findRims(const DomainGeometry& mesh, const std::vector<int>& shared, std::vector<unsigned char>& steps) {
    // One flag per node makes the test at each corner a plain lookup. They are chars, not bits,
    // and the threads below only read them.
    std::vector<char> isShared(mesh.getVertices().size());
    for (const int node : shared)
        isShared[size_t(node)] = 1;
    const std::vector<DomainGeometry::ElementFace>& faces = mesh.getOuterSides();
    std::atomic<bool> isAny = false;
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape& element = faces[i].element;
            const std::span<const LocalNode> corners = element.getFace(faces[i].side);
            const auto isAtJoint = [&](LocalNode corner) { return isShared[size_t(element.getVertex(corner))] != 0; };
            const auto count = std::ranges::count_if(corners, isAtJoint);
            // Without shared corners a face is plain outside, and with nothing but shared ones it
            // is the joint itself. A mix, such as two shared corners out of four, is a side that
            // ends at a joint.
            if (count == 0 || count == int64_t(corners.size()))
                continue;
            isAny = true;
            // Only the shared corners start the count at 0, the others of the face keep what they
            // have. Faces in different chunks can have a corner in common, so several threads may
            // get to the same step.
            for (const LocalNode corner : corners)
                if (isAtJoint(corner))
                    lower(steps[size_t(element.getVertex(corner))], 0);
        }
    });
    return isAny;
}

// Empty when no joint reaches a side.
NodeSteps countSteps(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared) {
    NodeSteps steps(meshes.size());
    bool isAny = false;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i]) {
            // Domains that are null keep an empty list here, which the constructor relies on when
            // it sizes its numbers.
            steps[i].assign(meshes[i]->getVertices().size(), farAway);
            // With |= the right side is evaluated for each mesh, even once a rim was found. A
            // short-circuiting || in its place would leave the rims of later meshes unmarked.
            isAny |= !shared.getVertices(i).empty() && findRims(*meshes[i], shared.getVertices(i), steps[i]);
        }
    if (!isAny)
        return {};
    countOn(meshes, shared, steps);
    return steps;
}

// By their types.
std::vector<JointRims::Element> findElements(const std::vector<const DomainGeometry*>& meshes,
                                             const NumberedShapes& shapes, NodeSteps& steps) {
    // Each thread collects into its own list, so that the visits need no lock.
    tbb::enumerable_thread_specific<std::vector<JointRims::Element>> found;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i])
            forElementsNear(*meshes[i], steps[i], farthest, [&](uint32_t number, std::span<const int>) {
                found.local().push_back({uint32_t(i), number});
            });
    std::vector<JointRims::Element> elements;
    for (const std::vector<JointRims::Element>& some : found)
        elements.insert(elements.end(), some.begin(), some.end());
    // The lists come in an order that depends on the threads. Type, then domain, then number gives
    // a total order, so the mesh comes out the same in each run.
    const auto orderOf = [&](const JointRims::Element& element) {
        return std::pair(shapes(element.domain, element.number).getType(), element);
    };
    tbb::parallel_sort(elements, [&](const auto& a, const auto& b) { return orderOf(a) < orderOf(b); });
    return elements;
}

// Of those that are shared, the first. In the order of the domains, as nodes of equal distance are chosen by that.
std::vector<Place> findNodes(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                             const NumberedShapes& shapes, const std::vector<JointRims::Element>& elements) {
    const auto isThere = [&](const Place& place) { return meshes[place.mesh] != nullptr; };
    std::vector<Place> nodes;
    for (const JointRims::Element& element : elements)
        for (const int node : nodesOf(shapes(element.domain, element.number))) {
            const Place place{element.domain, uint32_t(node)};
            const int64_t group = shared.findGroup(place);
            // A group may begin with a place in a domain that is null. If domains 0, 1 and 2 share
            // a node and 0 is null, elements of both 1 and 2 name the place in 1, and the
            // duplicates fall together below.
            nodes.push_back(group < 0 ? place : *std::ranges::find_if(shared[size_t(group)], isThere));
        }
    tbb::parallel_sort(nodes);
    // unique() removes only neighbours that are equal, so the sort has to come first.
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
    return nodes;
}

} // namespace

JointRims::JointRims(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared) {
    NodeSteps steps = countSteps(meshes, shared);
    // Without rims elements_ stays empty, and empty() tells so.
    if (steps.empty())
        return;
    const NumberedShapes shapes(meshes);
    elements_ = findElements(meshes, shapes, steps);
    nodes_ = findNodes(meshes, shared, shapes, elements_);
    mesh_ = std::make_unique<DomainGeometry>();
    mesh_->setName(meshes[nodes_[0].mesh]->getName() + " and others"); // told from those of other cases

    // Nodes that no chosen element uses keep a 0 here, which is also the number of a real node. So
    // this may be looked up only for nodes of elements_, all of which the loop below fills in.
    std::vector<std::vector<int>> numbers; // of the domains' nodes in this mesh
    for (const std::vector<unsigned char>& ofMesh : steps)
        numbers.emplace_back(ofMesh.size());
    for (int i = 0; i < int(nodes_.size()); ++i) {
        const Place& node = nodes_[size_t(i)];
        mesh_->getVertices().push_back(meshes[node.mesh]->getVertices()[node.vertex]);
        // The steps of the chosen place stand for its whole group.
        const unsigned char ownSteps = steps[node.mesh][node.vertex];
        if (ownSteps == farthest)
            openNodes_.push_back(i);
        const int64_t group = shared.findGroup(node);
        // A node outside of any group is treated as a group of one. All places of a group get the
        // same number, and that is what joins the domains in this mesh.
        for (const Place& same : group < 0 ? std::span(&node, 1) : shared[size_t(group)])
            if (meshes[same.mesh]) {
                numbers[same.mesh][same.vertex] = i;
                if (ownSteps <= nearest)
                    near_.push_back({same, i});
            }
    }
    const auto getShape = [&](size_t i) { return shapes(elements_[i].domain, elements_[i].number); };
    // Elements are numbered as in elements_, and their nodes go from the number in their own
    // domain to that in this mesh.
    addElements(elements_.size(), getShape,
                [&](size_t i, int node) { return numbers[elements_[i].domain][size_t(node)]; });
}

TripletYOLVector JointRims::collect(const std::vector<TripletYOLVector>& ofDomains) const {
    // Values are read from the chosen place alone, also where domains differ at a node they share.
    // A list is needed just for domains that have a place in nodes_.
    TripletYOLVector values(nodes_.size());
    for (size_t i = 0; i < nodes_.size(); ++i)
        values[i] = ofDomains[nodes_[i].mesh][nodes_[i].vertex];
    return values;
}

} // namespace yol
