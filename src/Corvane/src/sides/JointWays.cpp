/*
 * Finds for the nodes at joints how far the elements of each mesh lie from the joint, and turns
 * this into shares by which their means are weighted. First the nodes are collected and sorted,
 * then findSides() sums up each mesh for itself, and the constructor adds periodic copies and the
 * meshes whose faces match. At last it compares the sides that meet and sets shares to 0 where no
 * way leads across. The lists of nodes, sides and shares run in parallel, and findPosition() gives
 * the place in them.
 */
#include "Corvane/src/sides/JointWays.h"

#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/MeetingShapes.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <tbb/enumerable_thread_specific.h>

#include <limits>

namespace yol {

namespace {

// Stands for the way at a node without a normal. It survives each addition and fails `> 0`, so
// that one such part makes the share of the whole sum 0.
constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Those at a mesh's joints, which are few.
class JointNodes {
  public:
    // Number 0 belongs to the nodes that aren't at a joint. Their common normal stays zero, since
    // findNormals() only touches faces whose nodes all have numbers, and so getNormal() can be
    // asked for any node.
    JointNodes(const DomainGeometry& mesh, const std::vector<int>& nodes)
        : numbers_(mesh.getVertices().size()), normals_(nodes.size() + 1) {
        for (size_t i = 0; i < nodes.size(); ++i)
            numbers_[size_t(nodes[i])] = uint32_t(i + 1);
        findNormals(mesh);
    }

    // Out of the mesh, of length 1 where the joint is about flat, else 0.
    const TripletD& getNormal(int node) const { return normals_[numbers_[size_t(node)]]; }

  private:
    void findNormals(const DomainGeometry& mesh) {
        constexpr double flat = 0.9;
        std::vector<uint32_t> counts(normals_.size());
        for (const auto& [element, side] : mesh.getOuterSides()) {
            const std::span<const LocalNode> face = element.getFace(side);
            const auto numberOf = [&](LocalNode node) { return numbers_[size_t(element.getVertex(node))]; };
            // A face with just an edge or a corner at the joint isn't part of it, and would tilt
            // the normal there.
            if (!std::ranges::all_of(face, [&](LocalNode node) { return numberOf(node) > 0; }))
                continue;
            const FacePolygon polygon(face, element.getVertices(), mesh.getVertices().data());
            const TripletD normal = polygon.normal().value_or(TripletD());
            for (const LocalNode node : face) {
                normals_[numberOf(node)] += normal;
                ++counts[numberOf(node)];
            }
        }
        // The sum of n unit normals is as long as n only if they agree. Two faces at a right angle
        // give 1.41, less than 0.9 * 2, and the normal becomes zero; at 40 degrees they give 1.88
        // and it is kept. Nodes without faces end at zero, too.
        for (size_t i = 0; i < normals_.size(); ++i)
            if (const double length = normals_[i].length(); length > flat * counts[i])
                normals_[i] *= 1 / length;
            else
                normals_[i] = {};
    }

    std::vector<uint32_t> numbers_; // of all nodes; 0 for others
    std::vector<TripletD> normals_; // by these
};

} // namespace

std::shared_ptr<const JointWays> JointWays::find(const std::vector<const DomainGeometry*>& meshes,
                                                 const std::shared_ptr<const SharedNodes>& shared,
                                                 const std::shared_ptr<const SharedNodes>& alike,
                                                 const std::shared_ptr<const SharedNodes>& matching,
                                                 const std::shared_ptr<const PeriodicNodes>& periodic,
                                                 const std::shared_ptr<const MeetingShapes>& shapes) {
    using Key = std::tuple<std::vector<uint64_t>, std::shared_ptr<const SharedNodes>,
                           std::shared_ptr<const SharedNodes>, std::shared_ptr<const SharedNodes>,
                           std::shared_ptr<const PeriodicNodes>, std::shared_ptr<const MeetingShapes>>;
    // The key holds the shared pointers themselves, so that none of these objects can go and leave
    // its address to another while the entry is kept. A single entry is kept, by the first mesh.
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const JointWays>, 1>>(meshes);
    return known.get({getRevisions(meshes), shared, alike, matching, periodic, shapes}, [&] {
        return std::make_shared<const JointWays>(meshes, *shared, *alike, *matching, *periodic, shapes.get());
    });
}

JointWays::JointWays(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                     const SharedNodes& alike, const SharedNodes& matching, const PeriodicNodes& periodic,
                     const MeetingShapes* shapes)
    : nodes_(meshes.size()), shares_(meshes.size()) {
    for (const HangingNode& node : alike.getHanging())
        ofOneMaterial_.insert({{node.place.mesh, node.neighbour}, {node.neighbour, node.place.mesh}});
    shared.forOthersThan(matching, [&](std::span<const SharedNodes::Place> places, bool) {
        for (const auto& [mesh, node] : places)
            nodes_[mesh].push_back(int(node));
    });
    // A node can be in several groups. The order is needed by the binary searches in
    // findPosition() and findSides(), and the lists below are filled in it.
    for (std::vector<int>& nodes : nodes_) {
        std::ranges::sort(nodes);
        nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    }
    std::vector<std::vector<Side>> sides;
    for (size_t mesh = 0; mesh < meshes.size(); ++mesh)
        sides.push_back(findSides(*meshes[mesh], nodes_[mesh], mesh, shapes));
    const auto add = [&](const SharedNodes::Place& place, Side& sum) {
        if (const std::optional<size_t> position = findPosition(place))
            sum += sides[place.mesh][*position];
    };
    // What a mesh has at a node together with what lies beyond its periodic borders. Only `beside`
    // has a direction and must be turned; the other sums are the same in each copy.
    const auto findSide = [&](const SharedNodes::Place& place) {
        Side side;
        add(place, side);
        for (const auto& [node, turn] : periodic.findCopies(place)) {
            Side beyond;
            add(node, beyond);
            beyond.beside = periodic.getTurns()[turn].direction(beyond.beside);
            side += beyond;
        }
        return side;
    };
    std::vector<std::vector<Side>> whole(meshes.size()); // with what other meshes of one material have there
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        for (const int node : nodes_[mesh]) {
            const SharedNodes::Place own{mesh, uint32_t(node)};
            const int64_t group = matching.findGroup(own);
            Side& all = whole[mesh].emplace_back();
            for (const SharedNodes::Place& place : group < 0 ? std::span(&own, 1) : matching[size_t(group)])
                all += findSide(place);
            // The weight of this mesh over the summed way of all on its side. Weight 2 and way 1
            // beside a mesh with weight 2 and way 3 give 2 / 4 for each, and together 1, the
            // inverse of the mean way 4 / 4. NaN fails the comparison and gives 0.
            shares_[mesh].push_back(all.way > 0 ? findSide(own).weight / all.way : 0);
        }
    // A copy to test against, as the loop below sets shares to 0: otherwise the outcome for a node
    // in several groups would depend on their order.
    const std::vector<std::vector<double>> shares = shares_;
    // Only for places that were collected above, since the position isn't checked.
    const auto find = [&](auto& list, const SharedNodes::Place& place) -> auto& {
        return list[place.mesh][*findPosition(place)];
    };
    shared.forOthersThan(matching, [&](std::span<const SharedNodes::Place> places, bool isHanging) {
        const auto isOpposite = [&](const SharedNodes::Place& place) {
            return areOneMaterial(places[0].mesh, place.mesh) || find(whole, places[0]).isOpposite(find(whole, place));
        };
        const std::span<const SharedNodes::Place> others = places.subspan(1);
        // The shares are tested first: a positive one means that there is weight, by which
        // isOpposite() divides. A hanging node needs one fitting partner among the others and is
        // the only one to lose its share; in other groups all have to fit the first, or all lose
        // theirs.
        if (std::ranges::all_of(places, [&](const SharedNodes::Place& place) { return find(shares, place) > 0; }) &&
            (isHanging ? std::ranges::any_of(others, isOpposite) : std::ranges::all_of(others, isOpposite)))
            return;
        for (const SharedNodes::Place& place : places.first(isHanging ? 1 : places.size()))
            find(shares_, place) = 0;
    });
}

// Compares the mean offsets along the joint with the smaller of the two mean squares. Offsets that
// differ by 1, with mean squares 4 and 2, pass: 1 < 0.5625 * 2. Both weights must be positive.
bool JointWays::Side::isOpposite(const Side& other) const {
    constexpr double considerable = 0.75; // of their size
    const TripletD apart = beside * (1 / weight) - other.beside * (1 / other.weight);
    return apart.dot(apart) < considerable * considerable * std::min(size / weight, other.size / other.weight);
}

double JointWays::findShare(const SharedNodes::Place& place) const {
    const std::optional<size_t> position = findPosition(place);
    return position ? shares_[place.mesh][*position] : 0;
}

// `vertexCount` has to exceed the highest node number of this mesh at a joint.
std::vector<bool> JointWays::findNodes(size_t mesh, size_t vertexCount) const {
    std::vector<bool> found(vertexCount);
    for (size_t i = 0; i < nodes_[mesh].size(); ++i)
        found[size_t(nodes_[mesh][i])] = shares_[mesh][i] > 0;
    return found;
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
    const JointNodes atJoint(mesh, nodes);
    // Volumes are numbered through all sets: with sets of 10 and 5 elements this is 0, 10, 15, and
    // element 3 of the second set has volume 13.
    std::vector<size_t> firsts{0}; // element of each set, among all
    for (const ShapeSet* set : mesh.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    const auto add = [&](const Shape& element, size_t set, size_t i, VertexSums<Side>& sums) {
        const double volume = volumes[firsts[set] + i];
        const std::span<const int> corners = element.getSet()->getVertices(i);
        for (const int node : corners) {
            const TripletD& normal = atJoint.getNormal(node);
            // Written this way round, the test also skips a volume that is NaN.
            if (normal == TripletD() || !(volume > 0))
                continue;
            const TripletD place(vertices[size_t(node)]), way = element.findWayToCentreOfVolume(vertices, place);
            double start = 0;
            size_t count = 0;
            // Only corners whose normal is within 60 degrees of this one count as the same joint.
            // The node itself always does, so that `count` is at least 1.
            for (const int corner : corners)
                if (atJoint.getNormal(corner).dot(normal) > alike) {
                    start += (TripletD(vertices[size_t(corner)]) - place).dot(normal);
                    ++count;
                }
            const double weight = (shapes ? shapes->getFactor(number, node, Triplet(way)) : 1) / volume;
            const TripletD beside = way - normal * way.dot(normal);
            // The normal points out of the mesh, so a centre 0.5 below the node has
            // way.dot(normal) = -0.5. If the corners at the joint lie at heights 0 and -0.2, the
            // way is -0.1 + 0.5 = 0.4. Small elements weigh more, by the inverse of their volume.
            sums[node] += {weight, weight * (start / double(count) - way.dot(normal)), beside * weight,
                           weight * beside.dot(beside)};
        }
    };
    std::vector<Side> sides(nodes.size());
    tbb::enumerable_thread_specific<std::vector<Side>> places;
    sumAtVertices<Side>(
        mesh, add,
        [&](size_t begin, size_t end) {
            std::vector<Side>& own = places.local();
            own.resize(std::max(own.size(), end - begin));
            return own.data();
        },
        [&](size_t begin, size_t end, const Side* sums) {
            // The sums are numbered from `begin`. A node without a normal has got none, and plain
            // zeros would vanish among what other meshes add; the unknown way makes the whole
            // share 0 instead.
            for (auto node = std::ranges::lower_bound(nodes, int(begin)); node != nodes.end() && *node < int(end);
                 ++node)
                sides[size_t(node - nodes.begin())] =
                    atJoint.getNormal(*node) == TripletD() ? Side{0, unknown, {}, 0} : sums[size_t(*node) - begin];
        });
    return sides;
}

} // namespace yol
