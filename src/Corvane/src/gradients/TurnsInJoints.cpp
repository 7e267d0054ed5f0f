#include "Corvane/src/gradients/TurnsInJoints.h"

#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/LastUsed.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <cfloat>
#include <map>

namespace yol {

// The straightest way from a node into the mesh; -1 for none.
static int findBehind(int node, const TripletD& inwards, const TripletYOLVector& places, const ElementsAround& around) {
    constexpr double straight = 0.5; // cosine
    int found = -1;
    double best = straight;
    for (const uint32_t element : around.at(node))
        for (const int other : nodesOf(around[element])) {
            const TripletD way = TripletD(places[size_t(other)]) - TripletD(places[size_t(node)]);
            const double along = way.dot(inwards) / std::max(way.length(), DBL_MIN);
            if (along > best) {
                best = along;
                found = other;
            }
        }
    return found;
}

void TurnsInJoints::addColumns(Joint& joint, size_t side, const std::vector<int>& nodes, const DomainGeometry& mesh,
                               const std::vector<char>& inJoints, const ElementsAround& around) {
    const auto isHere = [&](int node) { return inJoints[size_t(node)] && std::ranges::binary_search(nodes, node); };
    const auto findPosition = [&](int node) { return size_t(std::ranges::lower_bound(nodes, node) - nodes.begin()); };
    std::vector<TripletD> areas(nodes.size()); // look out of the mesh
    for (const auto& [element, face] : mesh.getOuterSides()) {
        const std::span<const LocalNode> corners = element.getFace(face);
        if (std::ranges::all_of(corners, [&](LocalNode corner) { return isHere(element.getVertex(corner)); }))
            for (const LocalNode corner : corners)
                areas[findPosition(element.getVertex(corner))] +=
                    TripletD(element.getAreaVectorForFace(face, mesh.getVertices())) / double(corners.size());
    }
    const TripletYOLVector& places = mesh.getVertices();
    parallelFor(joint.meetings.size(), 1 << 6, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const int first = int(joint.meetings[i].nodes[side]);
            const TripletD& area = areas[findPosition(first)];
            const TripletD inwards = area * (-1 / std::max(area.length(), DBL_MIN));
            Column& column = joint.meetings[i].columns[side];
            column.area = area.length();
            column.inwards = Triplet(inwards);
            int node = findBehind(first, inwards, places, around);
            while (node >= 0 && !inJoints[size_t(node)] && column.count < column.nodes.size()) {
                const int next = findBehind(node, inwards, places, around);
                if (next < 0) // on the far side of the mesh it has the slope of those before it
                    break;
                column.nodes[column.count] = node;
                column.depths[column.count++] =
                    float((TripletD(places[size_t(node)]) - TripletD(places[size_t(first)])).dot(inwards));
                node = next;
            }
        }
    });
}

TurnsInJoints::TurnsInJoints(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                             const TROVDIImp& results) {
    std::vector<char> flows;
    for (const DomainGeometry* mesh : meshes)
        flows.push_back(!results.mayBeSolid(mesh->getNameInFile()));
    using Nodes = std::array<uint32_t, 2>; // in one place
    std::map<std::array<uint32_t, 2>, std::vector<Nodes>> joints;
    for (size_t group = 0; group < shared.size(); ++group)
        for (const SharedNodes::Place& one : shared[group])
            for (const SharedNodes::Place& other : shared[group])
                if (one.mesh < other.mesh && flows[one.mesh] && flows[other.mesh])
                    joints[{one.mesh, other.mesh}].push_back({one.vertex, other.vertex});
    for (const auto& [pair, places] : joints) {
        constexpr size_t enough = 300; // places tell how slopes go on all over a joint
        joints_.push_back({pair, {}});
        for (size_t i = 0; i < places.size(); i += 1 + places.size() / enough)
            joints_.back().meetings.push_back({places[i], {}});
    }

    forMeshes(meshes, [&](size_t i) {
        std::vector<char> inJoints(meshes[i]->getVertices().size());
        for (const int node : shared.getVertices(i))
            inJoints[size_t(node)] = 1;
        std::optional<ElementsAround> around;
        for (Joint& joint : joints_)
            for (size_t side = 0; side < 2; ++side)
                if (joint.meshes[side] == i) {
                    constexpr size_t rows = std::tuple_size_v<decltype(Column::nodes)>;
                    if (!around)
                        around.emplace(*meshes[i], addNeighbours(*meshes[i], inJoints, rows));
                    std::vector<int> nodes;
                    for (const Nodes& place : joints.at(joint.meshes))
                        nodes.push_back(int(place[side]));
                    std::ranges::sort(nodes);
                    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
                    addColumns(joint, side, nodes, *meshes[i], inJoints, *around);
                }
    });
    for (Joint& joint : joints_)
        if (std::ranges::all_of(joint.meetings, [](const Meeting& meeting) {
                return meeting.columns[0].area + meeting.columns[1].area == 0;
            }))
            joint.meetings.clear();
}

std::shared_ptr<const TurnsInJoints> TurnsInJoints::find(const std::vector<DomainGeometry*>& meshes,
                                                         const std::shared_ptr<const SharedNodes>& shared,
                                                         const TROVDIImp& results) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    return getKept<LastUsed<Nodes, std::shared_ptr<const TurnsInJoints>>>(meshes).get(shared, [&] {
        return std::make_shared<const TurnsInJoints>(std::vector<const DomainGeometry*>(meshes.begin(), meshes.end()),
                                                     *shared, results);
    });
}

// How a slope goes on along a column to the joint.
struct TurnsInJoints::Ending {
    Ending(const Column& column, const TripletYOLVector& gradients, const Triplet& direction) : way(column.depths[0]) {
        for (; count < column.count; ++count) {
            const Triplet& gradient = gradients[size_t(column.nodes[count])];
            if (gradient.isUndefined())
                break;
            slopes[count] = double(gradient.dot(direction));
            size = std::max(size, double(gradient.length()));
        }
        const auto bendBehind = [&](size_t i) {
            return (slopes[i] - slopes[i + 1]) / double(column.depths[i + 1] - column.depths[i]);
        };
        if (count > 1)
            bend = bendBehind(0);
        if (count > 2)
            change = std::max(std::abs(bend), std::abs(bendBehind(1))) * way;
    }
    double findInJoint() const { return slopes[0] + bend * way; }

    double way;
    std::array<double, 3> slopes{};
    size_t count = 0;
    double size = 0;             // of the gradients
    double bend = 0, change = 0; // the latter is the most from one node to the next
};

// Whether both sides lead to other slopes, by far more than these change from layer to layer behind it. Towards a
// narrow jet or wake in the joint both rise or fall alike; a slope that has gone again a few layers behind it is that
// of a shock or a flame. These belong to the flow.
bool TurnsInJoints::turns(const Joint& joint, const TripletYOLVector& own, const TripletYOLVector& other) {
    constexpr double farMore = 2;
    constexpr double slight = 0.02; // of the slopes themselves
    constexpr double ofPeak = 1.5;  // 1 where one side is even, 2 in the middle of a jet
    constexpr double ofFront = 0.3; // what is left of the slope in the third layer
    const auto square = [](double value) { return value * value; };
    double turn = 0, change = 0, size = 0; // squares, as all sums here
    std::array<double, 2> inJoint{}, behind{};
    for (const auto& [nodes, columns] : joint.meetings) {
        const double area = columns[0].area;
        const Triplet& direction = columns[0].inwards;
        std::array<Ending, 2> ends{Ending(columns[0], own, direction), Ending(columns[1], other, direction)};
        if (ends[0].count == 0 || ends[1].count == 0 || std::max(ends[0].count, ends[1].count) < 3)
            continue;
        for (const size_t side : {0, 1}) {
            if (ends[side].count == 1) // it may bend as the other does
                ends[side].bend = -ends[1 - side].bend;
            inJoint[side] += area * square(ends[side].findInJoint());
            behind[side] += area * square(ends[side].slopes[ends[side].count - 1]);
        }
        turn += area * square(ends[0].findInJoint() - ends[1].findInJoint());
        change += area * square(std::max(ends[0].change, ends[1].change));
        size += area * square(std::max(ends[0].size, ends[1].size));
    }
    const size_t steeper = inJoint[0] > inJoint[1] ? 0 : 1;
    return turn > std::max(square(farMore) * change, square(slight) * size) &&
           turn < ofPeak * (inJoint[0] + inJoint[1]) && behind[steeper] > square(ofFront) * inJoint[steeper];
}

SharedNodes::Apart TurnsInJoints::list(const std::vector<const TripletYOLVector*>& gradients) const {
    const auto isKnown = [&](uint32_t mesh) { return !gradients[mesh]->empty(); };
    std::vector<char> areTurning(joints_.size());
    parallelFor(joints_.size(), 1, [&](size_t i, size_t) {
        const auto& [one, other] = joints_[i].meshes;
        areTurning[i] = isKnown(one) && isKnown(other) && turns(joints_[i], *gradients[one], *gradients[other]);
    });
    SharedNodes::Apart pairs;
    if (std::ranges::count(areTurning, 0) == int64_t(areTurning.size()))
        return pairs;
    for (size_t i = 0; i < joints_.size(); ++i) // in edges others lie between both, which have in common what there is
        if (const auto& [one, other] = joints_[i].meshes; areTurning[i] || joints_[i].meetings.empty())
            pairs.insert(pairs.end(), {{one, other}, {other, one}});
    std::ranges::sort(pairs);
    return pairs;
}

} // namespace yol
