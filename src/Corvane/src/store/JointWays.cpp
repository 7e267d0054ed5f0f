/*
 * Works out a share for nodes at joints: the weight of the elements on a node's own side, divided
 * by the weighted distances from the joint to the element middles, summed over all sides that meet
 * there. findSides gathers both sums from the elements around the nodes, along the normals of
 * findNormals. The constructor then adds the sides of periodic copies and of the node's group in
 * `alike`. `nodes_` and `shares_` run in parallel for each mesh, so a position that findPosition
 * gets from the sorted nodes is valid in both.
 */
#include "Corvane/src/store/JointWays.h"

#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/MeetingShapes.h"
#include "Corvane/src/store/PeriodicNodes.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <limits>

namespace yol {

namespace {

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Out of the mesh, of length 1 at nodes where the joint is about flat, else 0.
std::vector<TripletD> findNormals(const DomainGeometry& mesh, const std::vector<int>& nodes) {
    constexpr double flat = 0.9;
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<bool> isAtJoint(vertices.size());
    for (const int node : nodes)
        isAtJoint[size_t(node)] = true;
    std::vector<TripletD> normals(vertices.size());
    std::vector<uint32_t> counts(vertices.size());
    for (const auto& [element, side] : mesh.findOuterFaces()) {
        const std::span<const LocalNode> face = element.getFace(side);
        // A face at the rim of the joint may have some nodes on it and still belong to another
        // boundary. It would tilt the normal, so all of its nodes have to be at the joint.
        if (!std::ranges::all_of(face, [&](LocalNode node) { return isAtJoint[size_t(element.getVertex(node))]; }))
            continue;
        const FacePolygon polygon(face, element.getVertices(), vertices.data());
        for (const LocalNode node : face) {
            normals[size_t(element.getVertex(node))] += polygon.normal().value_or(TripletD());
            ++counts[size_t(element.getVertex(node))];
        }
    }
    for (size_t i = 0; i < normals.size(); ++i)
        if (counts[i] > 0) {
            // The sum of unit normals is as long as their count if they agree, and shorter the
            // more they differ. Two faces at a right angle give 1.41, less than 0.9 * 2, so the
            // normal becomes 0; at 20 degrees they give 1.97 and it is kept.
            const double length = normals[i].length();
            normals[i] *= length > flat * counts[i] ? 1 / length : 0;
        }
    return normals;
}

} // namespace

std::shared_ptr<const JointWays> JointWays::find(const std::vector<const DomainGeometry*>& meshes,
                                                 const std::shared_ptr<const SharedNodes>& shared,
                                                 const std::shared_ptr<const SharedNodes>& alike,
                                                 const std::shared_ptr<const PeriodicNodes>& periodic,
                                                 const std::shared_ptr<const MeetingShapes>& shapes) {
    using Key =
        std::tuple<std::vector<uint64_t>, std::shared_ptr<const SharedNodes>, std::shared_ptr<const SharedNodes>,
                   std::shared_ptr<const PeriodicNodes>, std::shared_ptr<const MeetingShapes>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const JointWays>, 1>>(meshes);
    // The key owns its pointers, so their addresses can't pass to other objects while the entry is
    // kept. `shapes` may be null; the other three are dereferenced.
    return known.get({getRevisions(meshes), shared, alike, periodic, shapes}, [&] {
        return std::make_shared<const JointWays>(meshes, *shared, *alike, *periodic, shapes.get());
    });
}

JointWays::JointWays(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                     const SharedNodes& alike, const PeriodicNodes& periodic, const MeetingShapes* shapes)
    : nodes_(meshes.size()), shares_(meshes.size()) {
    shared.forOthersThan(alike, [&](std::span<const SharedNodes::Place> places) {
        for (const auto& [mesh, node] : places)
            nodes_[mesh].push_back(int(node));
    });
    // A node may be handed over more than once. Sorting makes the repeats adjacent for unique, and
    // findPosition needs the order.
    for (std::vector<int>& nodes : nodes_) {
        std::ranges::sort(nodes);
        nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    }
    std::vector<std::vector<Side>> sides;
    for (size_t mesh = 0; mesh < meshes.size(); ++mesh)
        sides.push_back(findSides(*meshes[mesh], nodes_[mesh], mesh, shapes));
    // A place that isn't among the nodes of its mesh adds nothing.
    const auto add = [&](const SharedNodes::Place& place, Side& sum) {
        if (const std::optional<size_t> position = findPosition(place))
            sum += sides[place.mesh][*position];
    };
    // Elements at the periodic copies of a node count as if they lay around the node itself.
    const auto findSide = [&](const SharedNodes::Place& place) {
        Side side;
        add(place, side);
        for (const PeriodicNodes::Copy& copy : periodic.findCopies(place))
            add(copy.node, side);
        return side;
    };
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        for (const int node : nodes_[mesh]) {
            const SharedNodes::Place own{mesh, uint32_t(node)};
            const int64_t group = alike.findGroup(own);
            // A node without a group stands for itself. Otherwise the sides of all places in the
            // group add up: two with a weight of 1 each and distances of 0.5 and 1.5 make a way of
            // 2, and each gets a share of 1 / 2.
            Side whole;
            for (const SharedNodes::Place& place : group < 0 ? std::span(&own, 1) : alike[size_t(group)])
                whole += findSide(place);
            // Where one of the sides has no usable normal the way is NaN. The comparison is then
            // false, and the share becomes 0 for the whole group.
            shares_[mesh].push_back(whole.way > 0 ? findSide(own).weight / whole.way : 0);
        }
}

double JointWays::findShare(const SharedNodes::Place& place) const {
    const std::optional<size_t> position = findPosition(place);
    return position ? shares_[place.mesh][*position] : 0;
}

std::optional<size_t> JointWays::findPosition(const SharedNodes::Place& place) const {
    const std::vector<int>& nodes = nodes_[place.mesh];
    const auto found = std::ranges::lower_bound(nodes, int(place.vertex));
    return found != nodes.end() && *found == int(place.vertex) ? std::optional(size_t(found - nodes.begin()))
                                                               : std::nullopt;
}

// Along a curved joint an element's way starts between its own nodes there: beside them the joint lies higher or lower.
std::vector<JointWays::Side> JointWays::findSides(const DomainGeometry& mesh, const std::vector<int>& nodes,
                                                  size_t number, const MeetingShapes* shapes) {
    constexpr double alike = 0.5;
    if (nodes.empty())
        return {};
    const TripletYOLVector& vertices = mesh.getVertices();
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const std::vector<TripletD> normals = findNormals(mesh, nodes);
    // The volumes run through all element sets in turn: with sets of 10 and 5 elements this
    // becomes 0, 10, 15, and element 3 of the second set has volume 13.
    std::vector<size_t> firsts{0}; // element of each set, among all
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    const auto add = [&](const Shape& element, size_t set, size_t i, VertexSums<Side>& sums) {
        const double volume = volumes[firsts[set] + i];
        const std::span<const int> corners = element.getSet()->getVertices(i);
        for (const int node : corners) {
            const TripletD& normal = normals[size_t(node)];
            // The negated comparison also skips a volume that is NaN, before it is divided by.
            if (normal == TripletD() || !(volume > 0))
                continue;
            const TripletD place(vertices[size_t(node)]), way = element.findWayToCentreOfVolume(vertices, place);
            double start = 0;
            size_t count = 0;
            // Averages how high the element's corners at the joint lie above this node, along its
            // normal. Corners whose normals differ by 60 degrees or more belong to another part of
            // the surface, and those with a normal of 0 don't count either. The node itself does,
            // so `count` is at least 1.
            for (const int corner : corners)
                if (normals[size_t(corner)].dot(normal) > alike) {
                    start += (TripletD(vertices[size_t(corner)]) - place).dot(normal);
                    ++count;
                }
            const double weight = (shapes ? shapes->getFactor(number, node, Triplet(way)) : 1) / volume;
            // The normal points out of the mesh and the way into the element, so their product is
            // negative and the distance positive. With -0.6 for the product and corners that lie
            // 0.1 lower on average, it is -0.1 + 0.6 = 0.5.
            sums[node] += {weight, weight * (start / double(count) - way.dot(normal))};
        }
    };
    const SharedArray<Side> sums = sumAtVertices<Side>(mesh, add);
    std::vector<Side> sides;
    // Keeps the order of `nodes`, as the constructor looks the sides up by position. NaN instead
    // of 0 marks nodes without a normal, because it survives being added to other sides.
    for (const int node : nodes)
        sides.push_back(normals[size_t(node)] == TripletD() ? Side{0, unknown} : sums[size_t(node)]);
    return sides;
}

} // namespace yol
