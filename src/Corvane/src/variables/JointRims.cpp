/*
 * Cuts out the parts of the domains' meshes around the places where a joint reaches a side, and
 * joins them into one mesh in which the copies of a shared node are one. Steps are counted from
 * those places, element by element and through the joints; the elements within reach are then
 * sorted, their nodes numbered and their shapes copied. Later, collect() brings values of the
 * domains into the order of the joined nodes, and spread() puts results back, but only near the
 * rims.
 */
#include "Corvane/src/variables/JointRims.h"

#include "Corvane/src/variables/ElementsAround.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/enumerable_thread_specific.h>
#include <tbb/parallel_sort.h>

#include <algorithm>
#include <atomic>

namespace yol {

namespace {

using Place = SharedNodes::Place;

// How many elements lie between a node and the next place where a joint reaches a side, for each node of each domain.
using Steps = std::vector<std::vector<unsigned char>>;

constexpr unsigned char far = 255;
constexpr unsigned char nearest = 4; // so far a slope at a side depends on what is around it
// Values go back to nodes up to 4 steps away, and a slope there depends on 4 more, so 8 steps are
// cut out.
constexpr unsigned char farthest = 2 * nearest;

// The test and the store aren't one atomic step. That does no harm because all threads of a pass
// write the same number: 0 in findRims(), `next` in countSteps().
void lower(unsigned char& steps, unsigned char to) {
    if (const std::atomic_ref known(steps); known.load(std::memory_order_relaxed) > to)
        known.store(to, std::memory_order_relaxed);
}

// Joints are the faces whose nodes are all shared.
bool findRims(const DomainGeometry& mesh, const std::vector<int>& shared, std::vector<unsigned char>& steps) {
    std::vector<char> isShared(mesh.getVertices().size());
    for (const int node : shared)
        isShared[size_t(node)] = 1;
    const std::vector<DomainGeometry::ElementFace> faces = mesh.findOuterFaces();
    std::atomic<bool> isAny = false;
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape& element = faces[i].element;
            const std::span<const LocalNode> corners = element.getFace(faces[i].side);
            const auto isAtJoint = [&](LocalNode corner) { return isShared[size_t(element.getVertex(corner))] != 0; };
            const auto count = std::ranges::count_if(corners, isAtJoint);
            // A face with 2 of its 4 corners shared is a side that ends at a joint, and these 2
            // get 0 steps. With none it lies away from joints, with all it is one.
            if (count == 0 || count == int64_t(corners.size()))
                continue;
            isAny = true;
            for (const LocalNode corner : corners)
                if (isAtJoint(corner))
                    lower(steps[size_t(element.getVertex(corner))], 0);
        }
    });
    return isAny;
}

// Gives the copies of a shared node the least count among them, so that steps go on through a
// joint. Domains without a mesh have empty steps.
void passOn(const SharedNodes& shared, Steps& steps) {
    parallelFor(shared.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group) {
            unsigned char least = far;
            for (const auto& [mesh, node] : shared[group])
                if (!steps[mesh].empty())
                    least = std::min(least, steps[mesh][node]);
            for (const auto& [mesh, node] : shared[group])
                if (!steps[mesh].empty())
                    steps[mesh][node] = least;
        }
    });
}

// Calls use(number, nodes) for the elements that have a node with fewer steps.
template <class F>
void forElementsNear(const DomainGeometry& mesh, std::vector<unsigned char>& steps, unsigned char below, F use) {
    // Numbers run through all sets: after a set of 10, the element at index 2 of the next is 12.
    uint32_t first = 0;
    for (const ShapeSet* set : mesh.getElementSets()) {
        parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
            const auto isNear = [&](int node) {
                // Atomic, as `use` may lower counts in other threads. Nodes that it sets to
                // `below` don't count as near, so a pass goes just one element far.
                return std::atomic_ref(steps[size_t(node)]).load(std::memory_order_relaxed) < below;
            };
            for (size_t i = begin; i < end; ++i)
                if (const std::span<const int> nodes = set->getVertices(i); std::ranges::any_of(nodes, isNear))
                    use(first + uint32_t(i), nodes);
        });
        first += uint32_t(set->size());
    }
}

// Empty when no joint reaches a side.
Steps countSteps(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared) {
    Steps steps(meshes.size());
    bool isAny = false;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i]) {
            steps[i].assign(meshes[i]->getVertices().size(), far);
            // With |= findRims() is reached for later meshes too; || would leave their rims
            // unmarked once one is found.
            isAny |= !shared.getVertices(i).empty() && findRims(*meshes[i], shared.getVertices(i), steps[i]);
        }
    if (!isAny)
        return {};
    for (unsigned char next = 1; next <= farthest; ++next) {
        // Counts cross the joints before they grow, so that the domain on the other side grows in
        // the same pass.
        passOn(shared, steps);
        for (size_t i = 0; i < meshes.size(); ++i)
            if (meshes[i])
                forElementsNear(*meshes[i], steps[i], next, [&](uint32_t, std::span<const int> nodes) {
                    for (const int node : nodes)
                        lower(steps[i][size_t(node)], next);
                });
    }
    // The last pass reached some copies of shared nodes only; the others need the 8 as well.
    passOn(shared, steps);
    return steps;
}

// Faces of a polyhedron name nodes by their place in the element, which stays, so only the
// vertices get new numbers.
void copyElement(const Shape& element, const std::vector<int>& numbers, WritableShape copy) {
    if (element.getType() == ShapeType::Polyhedron) {
        copy.setNumFaces(element.getNumFaces());
        for (int f = 0; f < element.getNumFaces(); ++f) {
            const std::span<const LocalNode> face = element.getFace(f);
            copy.setFace(f, std::vector<int>(face.begin(), face.end()));
        }
    }
    copy.setNumVertices(element.getNumVertices());
    for (int i = 0; i < element.getNumVertices(); ++i)
        copy.setVertex(i, numbers[size_t(element.getVertex(i))]);
}

} // namespace

JointRims::JointRims(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared) {
    Steps steps = countSteps(meshes, shared);
    // Without rims nodes_ and near_ stay empty, so collect() gives no values and spread() changes
    // nothing.
    if (steps.empty())
        return;
    tbb::enumerable_thread_specific<std::vector<Element>> found;
    std::vector<NumberedElements> all(meshes.size());
    std::vector<std::vector<int>> numbers(meshes.size()); // of the nodes in this mesh
    for (size_t i = 0; i < meshes.size(); ++i)
        if (meshes[i]) {
            all[i] = NumberedElements(*meshes[i]);
            numbers[i].assign(steps[i].size(), -1);
            forElementsNear(*meshes[i], steps[i], farthest, [&](uint32_t number, std::span<const int>) {
                found.local().push_back({uint32_t(i), number});
            });
        }
    for (const std::vector<Element>& some : found)
        elements_.insert(elements_.end(), some.begin(), some.end());
    const auto shapeOf = [&](const Element& element) { return all[element.domain][element.number]; };
    const auto typeOf = [&](const Element& element) { return shapeOf(element).getType(); };
    // Threads find elements in varying order. Sorting brings each type into one run, which becomes
    // one set below.
    tbb::parallel_sort(elements_, [&](const Element& a, const Element& b) {
        return std::pair(typeOf(a), a) < std::pair(typeOf(b), b);
    });

    mesh_ = std::make_unique<DomainGeometry>();
    mesh_->setName(meshes[elements_[0].domain]->getName() + " and others"); // told from those of other cases
    // Numbers a node when it is first met, and its copies in other domains with it, which is what
    // joins the meshes.
    const auto addNode = [&](const Place& place) {
        if (numbers[place.mesh][place.vertex] >= 0)
            return;
        const int64_t group = shared.findGroup(place);
        const auto number = int(nodes_.size());
        nodes_.push_back(place);
        mesh_->getVertices().push_back(meshes[place.mesh]->getVertices()[place.vertex]);
        const unsigned char ownSteps = steps[place.mesh][place.vertex];
        // Elements beyond these nodes may be left out, while nodes with fewer steps have all of
        // theirs here.
        if (ownSteps == farthest)
            openNodes_.push_back(number);
        for (const Place& same : group < 0 ? std::span(&place, 1) : shared[size_t(group)])
            if (meshes[same.mesh]) {
                numbers[same.mesh][same.vertex] = number;
                if (ownSteps <= nearest)
                    near_.push_back({same, number});
            }
    };
    // All nodes must have their numbers before copyElement() looks them up.
    for (const Element& element : elements_)
        for (const int node : nodesOf(shapeOf(element)))
            addNode({element.domain, uint32_t(node)});
    for (size_t first = 0, last = 0; first < elements_.size(); first = last) {
        const ShapeType type = typeOf(elements_[first]);
        while (last < elements_.size() && typeOf(elements_[last]) == type)
            ++last;
        ShapeSet& set = *mesh_->addElementSet(int(mesh_->getElementSets().size()), type, last - first);
        for (size_t i = first; i < last; ++i)
            copyElement(shapeOf(elements_[i]), numbers[elements_[i].domain], set[i - first]);
    }
    mesh_->clearCache();
}

// A joined node is read from the domain it was first met in; the values of its copies are ignored.
TripletYOLVector JointRims::collect(const std::vector<TripletYOLVector>& ofDomains) const {
    TripletYOLVector values(nodes_.size());
    for (size_t i = 0; i < nodes_.size(); ++i)
        values[i] = ofDomains[nodes_[i].mesh][nodes_[i].vertex];
    return values;
}

// Nodes 5 to 8 steps away only served to be read, and keep what the domains have.
void JointRims::spread(const TripletYOLVector& values, std::vector<TripletYOLVector>& ofDomains) const {
    for (const auto& [place, node] : near_)
        ofDomains[place.mesh][place.vertex] = values[size_t(node)];
}

} // namespace yol
