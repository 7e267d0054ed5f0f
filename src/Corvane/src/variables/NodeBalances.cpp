#include "Corvane/src/variables/NodeBalances.h"

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/LinearFit.h"
#include "Corvane/src/store/OuterFaces.h"
#include "Corvane/src/variables/RelativeConductivities.h"
#include "Corvane/src/variables/SideCells.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"
#include "yol/Geometry/ShapeTables.h"
#include "yol/Geometry/VertexSums.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <optional>
#include <utility>

namespace yol {

namespace {

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

double valueAt(const FloatYOLVector& values, int node) {
    return size_t(node) < values.size() && isDefined(values[size_t(node)]) ? double(values[size_t(node)]) : unknown;
}

// Along each axis.
TripletD findConductivity(const TemperatureAtNodes& solid, int node) {
    const auto& [x, y, z] = solid.conductivities;
    return x ? TripletD(valueAt(*x, node), valueAt(*y, node), valueAt(*z, node)) : TripletD(1, 1, 1);
}

TripletD findFlow(const TripletD& slope, const TripletD& conductivity) {
    return {slope[0] * conductivity[0], slope[1] * conductivity[1], slope[2] * conductivity[2]};
}

// How steep it is outwards where that much flows in. How it runs along the side stays as it is.
double findSlopeAcross(const TripletD& normal, double flow, const TripletD& slope, const TripletD& conductivity) {
    return slope.dot(normal) +
           (flow - findFlow(slope, conductivity).dot(normal)) / findFlow(normal, conductivity).dot(normal);
}

// --- What the elements around a node take from it

struct Balance { // of a node
    double heat = 0, volume = 0;
    void operator+=(const Balance& other) {
        heat += other.heat;
        volume += other.volume;
    }
};

// The corners of an element as those of a hexahedron, of which several may be one. None for polyhedra.
std::optional<std::array<LocalNode, 8>> findCorners(ShapeType type) {
    switch (type) {
    case ShapeType::Tetrahedron:
        return {{0, 1, 2, 2, 3, 3, 3, 3}};
    case ShapeType::Wedge:
        return {{0, 1, 2, 2, 3, 4, 5, 5}};
    case ShapeType::Pyramid:
        return {{0, 1, 3, 2, 4, 4, 4, 4}};
    case ShapeType::Hexahedron:
        return {{0, 1, 2, 3, 4, 5, 6, 7}};
    default:
        return std::nullopt;
    }
}

// One of the eight points at which finite elements are summed up: what each corner counts there, and how that changes
// from side to side.
struct PointInCube {
    std::array<double, 8> weights;
    std::array<TripletD, 8> changes;
};

std::array<PointInCube, 8> findPointsInCube() {
    const double inner = 0.5 / std::sqrt(3.);
    std::array<PointInCube, 8> points;
    for (size_t p = 0; p < 8; ++p)
        for (size_t corner = 0; corner < 8; ++corner) {
            double share[3], change[3];
            for (size_t axis = 0; axis < 3; ++axis) {
                const double place = 0.5 + (p >> axis & 1 ? inner : -inner);
                const bool isBeyond = corner >> axis & 1;
                share[axis] = isBeyond ? place : 1 - place;
                change[axis] = isBeyond ? 1 : -1;
            }
            points[p].weights[corner] = share[0] * share[1] * share[2];
            points[p].changes[corner] = {change[0] * share[1] * share[2], share[0] * change[1] * share[2],
                                         share[0] * share[1] * change[2]};
        }
    return points;
}

// Calls add(node, balance) for the corners of an element.
void balanceElement(const Shape& element, const TemperatureAtNodes& solid, auto add) {
    static const std::array<PointInCube, 8> points = findPointsInCube();
    const std::span<const int> nodes = nodesOf(element);
    const auto corners = findCorners(element.getType());
    TripletD conductivity;
    for (const int node : nodes)
        conductivity += findConductivity(solid, node) * (1 / double(nodes.size()));
    if (!corners || !(conductivity[0] > 0 && conductivity[1] > 0 && conductivity[2] > 0)) {
        for (const int node : nodes)
            add(node, Balance{unknown, 0});
        return;
    }
    std::array<TripletD, 8> places;
    std::array<double, 8> values;
    std::array<Balance, 8> balances{};
    const TripletD first(solid.mesh->getVertices()[size_t(nodes[0])]);
    for (size_t i = 0; i < 8; ++i) {
        const int node = nodes[(*corners)[i]];
        places[i] = TripletD(solid.mesh->getVertices()[size_t(node)]) - first;
        values[i] = valueAt(*solid.values, node) - valueAt(*solid.values, nodes[0]);
    }
    for (const PointInCube& point : points) {
        std::array<TripletD, 3> ways;
        TripletD change;
        for (size_t i = 0; i < 8; ++i) {
            for (size_t axis = 0; axis < 3; ++axis)
                ways[axis] += places[i] * point.changes[i][axis];
            change += point.changes[i] * values[i];
        }
        const std::array<TripletD, 3> areas{ways[1].cross(ways[2]), ways[2].cross(ways[0]), ways[0].cross(ways[1])};
        const double volume = ways[0].dot(areas[0]);
        if (!(volume > 0))
            continue;
        const TripletD slope = (areas[0] * change[0] + areas[1] * change[1] + areas[2] * change[2]) * (1 / volume),
                       passing = findFlow(slope, conductivity) * (1 / double(points.size())),
                       flow(areas[0].dot(passing), areas[1].dot(passing), areas[2].dot(passing));
        for (size_t i = 0; i < 8; ++i)
            balances[i] += {flow.dot(point.changes[i]), volume * point.weights[i] / double(points.size())};
    }
    for (size_t i = 0; i < 8; ++i)
        add(nodes[(*corners)[i]], balances[i]);
}

SharedArray<Balance> findBalances(const TemperatureAtNodes& solid, const ScratchList<char>& areWanted) {
    const auto isWanted = [&](int node) { return areWanted[size_t(node)] != 0; };
    return sumAtVertices<Balance>(*solid.mesh, [&](const Shape& element, size_t, size_t, VertexSums<Balance>& sums) {
        if (std::ranges::any_of(nodesOf(element), isWanted))
            balanceElement(element, solid, [&](int node, const Balance& balance) { sums[node] += balance; });
    });
}

// Gives nodes of which it isn't known what is made there the mean of those that share an element with them.
void goOnToNext(const Geometry& mesh, const SharedArray<Balance>& balances, std::vector<double>& made) {
    const SharedArray<Balance> beside =
        sumAtVertices<Balance>(mesh, [&](const Shape& element, size_t, size_t, VertexSums<Balance>& sums) {
            Balance known;
            for (const int node : nodesOf(element))
                if (const auto i = size_t(node); !std::isnan(made[i]))
                    known += {made[i] * balances[i].volume, balances[i].volume};
            if (known.volume > 0)
                for (const int node : nodesOf(element))
                    sums[node] += known;
        });
    parallelFor(made.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (std::isnan(made[i]) && beside[i].volume > 0)
                made[i] = beside[i].heat / beside[i].volume;
    });
}

// Whether as much is made at all nodes beside those on sides. Else heat is made unevenly, or the solid conducts better
// in some directions: then its nodes tell little of how it conducts beside others. `heats`: through the sides.
bool isMadeEvenly(const SharedArray<Balance>& balances, const ScratchList<char>& areNear,
                  const std::vector<char>& isOnSide, const std::vector<double>& heats) {
    constexpr double small = 0.03; // beside what passes the sides
    Balance all;
    double passing = 0, uneven = 0;
    const auto forNodesBeside = [&](auto visit) {
        for (size_t i = 0; i < isOnSide.size(); ++i)
            if (areNear[i] && !isOnSide[i] && !std::isnan(balances[i].heat))
                visit(balances[i]);
    };
    forNodesBeside([&](const Balance& one) { all += one; });
    forNodesBeside([&](const Balance& one) { uneven += std::abs(one.heat - all.heat / all.volume * one.volume); });
    for (const double heat : heats)
        passing += std::isnan(heat) ? 0 : std::abs(heat);
    return uneven <= small * passing;
}

struct HeatsOfSolid {
    std::vector<double> atNodes;
    bool areMadeEvenly = true;
};

// What comes in through the sides at each node that lies on them. What is made there, or warms it up, is as much by
// volume as at the next nodes inside; nothing where there are none.
HeatsOfSolid findHeats(const TemperatureAtNodes& solid, const std::vector<char>& isOnSide) {
    constexpr int steps = 3; // in corners the next ones lie on sides, too
    const ScratchList<char> areNear = addNeighbours(*solid.mesh, isOnSide);
    const SharedArray<Balance> balances = findBalances(solid, areNear);
    std::vector<double> made(isOnSide.size(), unknown), heats(isOnSide.size());
    for (size_t i = 0; i < made.size(); ++i)
        if (areNear[i] && !isOnSide[i])
            made[i] = balances[i].heat / balances[i].volume;
    for (int step = 0; step < steps; ++step)
        goOnToNext(*solid.mesh, balances, made);
    for (size_t i = 0; i < heats.size(); ++i)
        if (isOnSide[i])
            heats[i] = balances[i].heat - (std::isnan(made[i]) ? 0 : made[i] * balances[i].volume);
    const bool isEven = isMadeEvenly(balances, areNear, isOnSide, heats);
    return {std::move(heats), isEven};
}

// --- Through which sides it has come

struct Face {
    uint32_t solid, number; // among the outer faces
    uint32_t firstCorner;
    int faceSet;
    int touched; // another solid that takes part; -1 for none
    Triplet area, middle;
    bool isBesideEdge = false; // where heat flows unevenly
    bool isWithin = false;     // a solid whose other block goes on there, and a single element leads to the next side
    bool isJoint() const { return touched >= 0; }
};

struct Corner { // of a face
    uint32_t node, face;
    uint32_t side = 0;
};

struct Side { // around a node: the faces of one boundary that look nearly the same way
    uint32_t firstFace;
    double area = 0;       // the node's part of them
    Triplet outwards = {}; // as long as that, where they are flat
    double flow = unknown; // what comes in, by area
    double made = unknown; // in a joint, by area: friction or a current heats both solids
    bool isThin = false;   // a single element leads to the opposite side
    bool isCoat = false;   // and that lies on another solid
};

struct Node {
    SharedNodes::Place place, meeting; // the latter: of the first of all nodes that lie there
    uint32_t firstSide, lastSide;
    double heat = 0; // that comes in
};

class SidesOfSolids {
  public:
    SidesOfSolids(const std::vector<TemperatureAtNodes>& solids, const SharedNodes& shared, const JointFaces& contacts)
        : solids_(solids), closed_(solids.size()), closedFaces_(solids.size()), areAtEdges_(solids.size()),
          relative_(solids.size(), 1) {
        for (uint32_t s = 0; s < solids.size(); ++s)
            if (solids[s].mesh)
                addSolid(s, shared, contacts);
        std::ranges::stable_sort(nodes_, {}, &Node::meeting);
        markBesideEdges();
    }

    void findHeatsAtNodes() {
        std::vector<std::vector<char>> areOnSides(solids_.size());
        for (const Node& node : nodes_) {
            std::vector<char>& ofSolid = areOnSides[node.place.mesh];
            ofSolid.resize(solids_[node.place.mesh].mesh->getVertices().size());
            ofSolid[node.place.vertex] = 1;
        }
        std::vector<HeatsOfSolid> heats(solids_.size());
        for (size_t s = 0; s < solids_.size(); ++s)
            if (!areOnSides[s].empty())
                heats[s] = findHeats(solids_[s], areOnSides[s]);
        for (Node& node : nodes_)
            node.heat = heats[node.place.mesh].atNodes[node.place.vertex];
        areMadeEvenly_ = std::ranges::all_of(heats, &HeatsOfSolid::areMadeEvenly);
    }

    // By these heats, which are as if all conducted alike. False when they don't tell it.
    bool findConductivities() {
        if (!areMadeEvenly_)
            return false;
        RelativeConductivities relative(solids_.size());
        forMeetings([&](std::span<const Node> meeting) {
            const Node &one = meeting.front(), &other = meeting.back();
            const auto isWithinJoint = [&](const Node& node) {
                for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                    if (!isJoint(side))
                        return false;
                return true;
            };
            if (meeting.size() == 2 && isWithinJoint(one) && isWithinJoint(other))
                relative.compare(one.place.mesh, other.place.mesh, one.heat, other.heat);
            else
                for (const Node& node : meeting)
                    if (node.place.mesh != one.place.mesh)
                        relative.compare(one.place.mesh, node.place.mesh);
        });
        relative_ = relative.find();
        for (Node& node : nodes_)
            if (!relative_.empty())
                node.heat *= relative_[node.place.mesh];
        return !relative_.empty();
    }

    // Nodes within a side tell what flows there, those beside them how it goes on to edges, and these to corners. No
    // node lies within the rim of a sheet: what the faces leave over flows there, at the corners last. Bars have two
    // such sides beside each other.
    void findFlows() {
        findMadeInJoints();
        for (const size_t mostUntold : {0, 0, 0, 1, 1, 2, 1, 1, 9}) {
            if (std::ranges::none_of(sides_, [](const Side& side) { return std::isnan(side.flow); }))
                return;
            std::vector<Flow> beside = findBeside(&Side::flow);
            if (mostUntold > 0)
                takeSlopesAtCoats(beside);
            forMeetings([&](std::span<const Node> meeting) { findFlowsAt(meeting, beside, mostUntold); });
        }
    }

    bool hasEdges() const { return std::ranges::any_of(faces_, &Face::isBesideEdge); }

    // On the faces beside edges; those at the nodes there are corrected, too.
    std::vector<TripletYOLVector> findSlopes() const {
        std::vector<TripletYOLVector> slopes(solids_.size());
        for (const Face& face : faces_) {
            if (!face.isBesideEdge || face.isWithin) // the elements on both sides tell the latter together
                continue;
            if (slopes[face.solid].empty())
                slopes[face.solid] = OuterFaces::findMeans(*solids_[face.solid].mesh, *solids_[face.solid].slopes);
            const std::span<const Corner> corners = cornersOf(face);
            double flow = 0;
            TripletD conductivity;
            for (const Corner& corner : corners) {
                flow += sides_[corner.side].flow / double(corners.size());
                conductivity += findConductivity({face.solid, corner.node}) * (1 / double(corners.size()));
            }
            Triplet& slope = slopes[face.solid][face.number];
            const Triplet normal = face.area / face.area.length();
            if (const double outwards = findSlopeAcross(TripletD(normal), flow, TripletD(slope), conductivity);
                std::isfinite(outwards) && !slope.isUndefined())
                slope += normal * float(outwards - double(slope.dot(normal)));
        }
        for (size_t s = 0; s < solids_.size(); ++s)
            if (!slopes[s].empty())
                closeSides(s, slopes[s]);
        correctNodes();
        return slopes;
    }

  private:
    struct Flow { // by area
        double sum = 0, weight = 0;
        double mean() const { return sum / weight; } // unknown without any
    };

    std::span<const Corner> cornersOf(const Face& face) const {
        const size_t next = size_t(&face - faces_.data()) + 1;
        return {corners_.data() + face.firstCorner,
                corners_.data() + (next < faces_.size() ? faces_[next].firstCorner : corners_.size())};
    }

    TripletD findConductivity(const SharedNodes::Place& node) const {
        return yol::findConductivity(solids_[node.mesh], int(node.vertex)) * relative_[node.mesh];
    }

    // Nothing flows through them.
    void closeSides(size_t solid, TripletYOLVector& onFaces) const {
        const DomainGeometry& mesh = *solids_[solid].mesh;
        const OuterFaces& outer = OuterFaces::of(mesh);
        const NumberedElements elements(mesh);
        const std::vector<Triplet>& closed = closed_[solid];
        const auto close = [](Triplet& slope, const Triplet& area) {
            if (const float square = area.dot(area); square > 0 && !slope.isUndefined())
                slope -= area * (slope.dot(area) / square);
        };
        for (size_t i = 0; i < closed.size(); ++i)
            close((*solids_[solid].slopes)[i], closed[i]);
        for (const uint32_t i : closedFaces_[solid])
            close(onFaces[i], elements[outer[i].element].getAreaVectorForFace(outer[i].side, mesh.getVertices()));
    }

    void correctNodes() const {
        SlopesAcrossSides across;
        for (const Node& node : nodes_) {
            if (!areAtEdges_[node.place.mesh][node.place.vertex])
                continue;
            across.clear();
            Triplet& slope = (*solids_[node.place.mesh].slopes)[node.place.vertex];
            for (uint32_t i = node.firstSide; i < node.lastSide; ++i) {
                const Side& side = sides_[i];
                const double outwards = findSlopeAcross(TripletD(side.outwards / side.outwards.length()), side.flow,
                                                        TripletD(slope), findConductivity(node.place));
                if (std::isfinite(outwards) && !goesOnBeyond(i, node))
                    across.add(side.outwards, float(outwards));
            }
            across.writeTo(slope);
        }
    }

    // Calls visit(nodes) for those that lie in one place.
    void forMeetings(auto visit) const {
        for (size_t first = 0, last = 0; first < nodes_.size(); first = last) {
            while (last < nodes_.size() && nodes_[last].meeting == nodes_[first].meeting)
                ++last;
            visit(std::span(nodes_).subspan(first, last - first));
        }
    }

    struct HeatOfJoint {
        double made = 0, passing = 0, area = 0;
        bool isOfLayer = false; // that has another solid on its other side, too
    };
    HeatOfJoint& jointOf(const Side& side) {
        const Face& face = faces_[side.firstFace];
        return joints_[{face.solid, face.faceSet}];
    }

    // At its ends a joint makes as much as at the next nodes. Little beside what passes is left out: solvers that
    // balance volumes around the nodes seem to make some.
    void findMadeInJoints() {
        constexpr double little = 0.1;
        constexpr int steps = 2; // to corners
        forMeetings([&](std::span<const Node> meeting) { findMadeBetween(meeting); });
        for (int step = 0; step < steps; ++step) {
            const std::vector<Flow> beside = findBeside(&Side::made);
            for (size_t i = 0; i < sides_.size(); ++i)
                if (std::isnan(sides_[i].made) && isJoint(uint32_t(i)))
                    sides_[i].made = beside[i].mean();
        }
        for (Side& side : sides_)
            if (const HeatOfJoint& joint = jointOf(side);
                std::isnan(side.made) || std::abs(joint.made) < little * joint.passing)
                side.made = 0;
        findMadeInLayers();
    }

    // All nodes of a single layer lie on its sides. Where as much seems to be made in the joints on both of them, the
    // layer makes it, as a chip or a heater does.
    void findMadeInLayers() {
        constexpr double alike = 0.5;
        struct Layer {
            int joints = 0;
            double least = std::numeric_limits<double>::max(), most = -least; // made in these, by area
            bool makesHeat() const { return joints > 1 && (least > alike * most || most < alike * least); }
        };
        std::vector<Layer> layers(solids_.size());
        for (const auto& [joint, heat] : joints_)
            if (heat.isOfLayer) {
                Layer& layer = layers[joint.first];
                ++layer.joints;
                layer.least = std::min(layer.least, heat.made / heat.area);
                layer.most = std::max(layer.most, heat.made / heat.area);
            }
        forMeetings([&](std::span<const Node> meeting) {
            const auto isInLayer = [&](const Node& node) { return layers[node.place.mesh].makesHeat(); };
            const auto count = std::ranges::count_if(meeting, isInLayer);
            double heat = 0;
            for (const Node& node : count > 0 ? meeting : std::span<const Node>())
                for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                    heat += std::exchange(sides_[side].made, 0) * sides_[side].area / 2;
            for (const Node& node : meeting)
                if (isInLayer(node))
                    nodes_[size_t(&node - nodes_.data())].heat -= heat / double(count);
        });
    }

    // What solids take in where they have no outer sides is made between them.
    void findMadeBetween(std::span<const Node> meeting) {
        double heat = 0, area = 0;
        for (const Node& node : meeting) {
            heat += node.heat;
            for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                area += isJoint(side) ? sides_[side].area / 2 : unknown;
        }
        if (meeting.size() == 1 || std::isnan(heat / area))
            return;
        for (const Node& node : meeting)
            for (Side& side : std::span(sides_).subspan(node.firstSide, node.lastSide - node.firstSide)) {
                side.made = heat / area;
                HeatOfJoint& joint = jointOf(side);
                joint.made += heat;
                joint.passing += std::abs(node.heat);
                joint.area += area;
                joint.isOfLayer |= side.isCoat;
            }
    }

    void addSolid(uint32_t solid, const SharedNodes& shared, const JointFaces& contacts) {
        const size_t firstCorner = corners_.size(), firstFace = faces_.size(), firstNode = nodes_.size();
        addFaces(solid, contacts);
        std::vector<Corner*> byNode;
        for (size_t i = firstCorner; i < corners_.size(); ++i)
            byNode.push_back(&corners_[i]);
        tbb::parallel_sort(byNode, [](const Corner* a, const Corner* b) {
            return std::pair(a->node, a->face) < std::pair(b->node, b->face);
        });
        std::vector<char>& areAtEdges = areAtEdges_[solid];
        areAtEdges.resize(solids_[solid].mesh->getVertices().size());
        for (size_t i = 0; i < byNode.size(); ++i) {
            const uint32_t node = byNode[i]->node;
            if (i == 0 || byNode[i - 1]->node != node)
                nodes_.push_back({{solid, node}, findMeeting({solid, node}, shared), uint32_t(sides_.size()), 0});
            addToSide(*byNode[i], nodes_.back());
            for (size_t k = i; k > 0 && byNode[k - 1]->node == node; --k)
                if (isUneven(faces_[byNode[i]->face], faces_[byNode[k - 1]->face]))
                    areAtEdges[node] = 1;
        }
        markSingleLayers(std::span(faces_).subspan(firstFace), std::span(nodes_).subspan(firstNode));
    }

    // Where one element reaches from side to side, the slopes at its nodes tell half of what leaves them. So it is
    // where it reaches to a plane of symmetry: that lies within a sheet.
    void markSingleLayers(std::span<Face> faces, std::span<const Node> nodes) {
        if (faces.empty())
            return;
        const uint32_t solid = faces[0].solid;
        const DomainGeometry& mesh = *solids_[solid].mesh;
        const OuterFaces& outer = OuterFaces::of(mesh);
        const NumberedElements elements(mesh);
        const std::vector<Triplet>& closed = closed_[solid];
        std::vector<const Node*> onSides(mesh.getVertices().size());
        for (const Node& node : nodes)
            onSides[node.place.vertex] = &node;
        for (Face& face : faces) {
            const std::span<const Corner> corners = cornersOf(face);
            const bool goesOn = goesOnBeyond(corners[0].side, *onSides[corners[0].node]);
            bool isThin = false, isCoat = false;
            for (const int vertex : nodesOf(elements[outer[face.number].element])) {
                isThin |= !closed.empty() && !goesOn &&
                          SideCells::cosine(closed[size_t(vertex)], face.area) < -SideCells::sameSide;
                if (const Node* const node = onSides[size_t(vertex)])
                    for (uint32_t side = node->firstSide; side < node->lastSide; ++side)
                        if (SideCells::cosine(sides_[side].outwards, face.area) < -SideCells::sameSide) {
                            face.isWithin |= goesOn;
                            const bool endsThere = !goesOn && !goesOnBeyond(side, *node);
                            isThin |= endsThere;
                            isCoat |= endsThere && isJoint(side);
                        }
            }
            for (const Corner& corner : corners) {
                areAtEdges_[solid][corner.node] |= char(isThin);
                sides_[corner.side].isThin |= isThin;
                sides_[corner.side].isCoat |= isCoat;
            }
        }
    }

    void addFaces(uint32_t solid, const JointFaces& contacts) {
        const DomainGeometry& mesh = *solids_[solid].mesh;
        const OuterFaces& outer = OuterFaces::of(mesh);
        const std::vector<int> faceSets = outer.findFaceSets(mesh);
        const NumberedElements elements(mesh);
        const auto findTouched = [&](const OuterFaces::Face& face) {
            for (const JointFaces::Contact& contact : contacts.getContacts(solid, face.element, face.side))
                if (solids_[contact.otherMesh].mesh)
                    return int(contact.otherMesh);
            return -1;
        };
        std::vector<Triplet>& closed = closed_[solid];
        const auto isClosed = [&](uint32_t i) {
            const auto isOf = [&](const std::vector<int>& some) {
                return std::ranges::find(some, faceSets[i]) != some.end();
            };
            return isOf(solids_[solid].closed) ||
                   (isOf(solids_[solid].endsOfSlice) &&
                    isOnSingleElement(elements[outer[i].element], outer[i], outer, mesh));
        };
        for (uint32_t i = 0; i < outer.size(); ++i) {
            const auto& [number, side] = outer[i];
            const Shape element = elements[number];
            if (isClosed(i)) {
                closedFaces_[solid].push_back(i);
                closed.resize(mesh.getVertices().size());
                for (const LocalNode corner : element.getFace(side))
                    closed[size_t(element.getVertex(corner))] += element.getAreaVectorForFace(side, mesh.getVertices());
                continue;
            }
            Face face{solid,
                      i,
                      uint32_t(corners_.size()),
                      faceSets[i],
                      findTouched(outer[i]),
                      element.getAreaVectorForFace(side, mesh.getVertices()),
                      {}};
            const std::span<const LocalNode> corners = element.getFace(side);
            for (const LocalNode corner : corners) {
                const int node = element.getVertex(corner);
                corners_.push_back({uint32_t(node), uint32_t(faces_.size())});
                face.middle += mesh.getVertices()[size_t(node)] / float(corners.size());
            }
            faces_.push_back(face);
        }
    }

    // Whether the element behind an outer face has another one on its opposite side.
    static bool isOnSingleElement(const Shape& element, const OuterFaces::Face& face, const OuterFaces& outer,
                                  const DomainGeometry& mesh) {
        const Triplet area = element.getAreaVectorForFace(face.side, mesh.getVertices());
        for (int side = 0; side < element.getNumFaces(); ++side)
            if (outer.find({face.element, side}) < outer.size() &&
                SideCells::cosine(element.getAreaVectorForFace(side, mesh.getVertices()), area) < -SideCells::sameSide)
                return true;
        return false;
    }

    static bool areOfOneBoundary(const Face& one, const Face& other) {
        return one.faceSet == other.faceSet && one.isJoint() == other.isJoint();
    }

    // Whether heat flows through two faces beside each other that don't go on in one another: around an inner edge, at
    // the end of a heater or of what touches the solid.
    static bool isUneven(const Face& one, const Face& other) {
        constexpr float inwards = 0.1f;
        if (SideCells::cosine(one.area, other.area) > SideCells::sameSide || one.isJoint() != other.isJoint())
            return !areOfOneBoundary(one, other);
        return SideCells::cosine(other.middle - one.middle, one.area) > inwards;
    }

    // What flows unevenly around the edge of one solid comes out of those that it touches there, or goes into them.
    void markBesideEdges() {
        forMeetings([&](std::span<const Node> meeting) {
            const auto isAtEdge = [&](const Node& node) -> char& {
                return areAtEdges_[node.place.mesh][node.place.vertex];
            };
            if (std::ranges::any_of(meeting, isAtEdge))
                for (const Node& node : meeting)
                    isAtEdge(node) = 1;
        });
        for (uint32_t s = 0; s < solids_.size(); ++s) {
            const auto ofSolid = std::ranges::equal_range(faces_, s, {}, &Face::solid);
            markRowsBeside({ofSolid.begin(), ofSolid.end()}, areAtEdges_[s]);
        }
    }

    // A few rows: the slopes at the nodes there are made of what lies around the edge, too.
    void markRowsBeside(std::span<Face> faces, std::vector<char>& areBeside) const {
        constexpr int rows = 4;
        for (int row = 0; row < rows; ++row) {
            for (Face& face : faces)
                face.isBesideEdge = std::ranges::any_of(
                    cornersOf(face), [&](const Corner& corner) { return areBeside[corner.node] != 0; });
            for (const Face& face : faces)
                for (const Corner& corner : cornersOf(face))
                    areBeside[corner.node] |= char(face.isBesideEdge);
        }
    }

    SharedNodes::Place findMeeting(const SharedNodes::Place& node, const SharedNodes& shared) const {
        const int64_t group = shared.findGroup(node);
        if (group < 0)
            return node;
        return *std::ranges::find_if(shared[size_t(group)],
                                     [&](const SharedNodes::Place& other) { return solids_[other.mesh].mesh; });
    }

    void addToSide(Corner& corner, Node& node) {
        const Face& face = faces_[corner.face];
        const auto isOfSide = [&](const Side& side) {
            const Face& first = faces_[side.firstFace];
            return areOfOneBoundary(first, face) && SideCells::cosine(first.area, face.area) > SideCells::sameSide;
        };
        const auto side = std::find_if(sides_.begin() + node.firstSide, sides_.end(), isOfSide);
        corner.side = uint32_t(side - sides_.begin());
        if (side == sides_.end())
            sides_.push_back({corner.face});
        const Triplet part = face.area / float(cornersOf(face).size());
        sides_[corner.side].area += double(part.length());
        sides_[corner.side].outwards += part;
        node.lastSide = uint32_t(sides_.size());
    }

    bool isKnown(uint32_t side) const { return !std::isnan(sides_[side].flow); }
    bool isJoint(uint32_t side) const { return faces_[sides_[side].firstFace].isJoint(); }
    // Whether the solid has another block of its material there.
    bool goesOnBeyond(uint32_t side, const Node& node) const {
        return isJoint(side) && std::ranges::binary_search(solids_[node.place.mesh].joined, int(node.place.vertex));
    }

    // Calls visit(other, way) for the corners of a face beside one of them, with the way there.
    void forBeside(const Face& face, const Corner& own, auto visit) const {
        const TripletYOLVector& vertices = solids_[face.solid].mesh->getVertices();
        for (const Corner& other : cornersOf(face))
            if (&other != &own)
                visit(other, TripletD(vertices[other.node]) - TripletD(vertices[own.node]));
    }

    // On sides of which it isn't known, as it goes on from the other corners of their faces: it changes as it does
    // there, but doesn't turn round.
    std::vector<Flow> findBeside(double Side::*value) const {
        constexpr double faint = 1e-3;
        const auto isTold = [&](const Corner& corner) { return !std::isnan(sides_[corner.side].*value); };
        std::vector<uint32_t> numbers(sides_.size()); // of the fits, from 1
        std::vector<LinearFit> fits;
        std::vector<const Face*> ends; // of what is told
        for (const Face& face : faces_) {
            const auto told = std::ranges::count_if(cornersOf(face), isTold);
            if (told == 0 || told == std::ssize(cornersOf(face)))
                continue;
            ends.push_back(&face);
            for (const Corner& corner : cornersOf(face))
                if (isTold(corner) && numbers[corner.side] == 0) {
                    fits.emplace_back();
                    numbers[corner.side] = uint32_t(fits.size());
                }
        }
        for (const Face& face : faces_)
            for (const Corner& own : cornersOf(face))
                if (const uint32_t number = numbers[own.side]; number > 0)
                    forBeside(face, own, [&](const Corner& other, const TripletD& way) {
                        if (isTold(other))
                            fits[number - 1].add(way, sides_[other.side].*value - sides_[own.side].*value);
                    });
        std::vector<TripletD> changes(fits.size());
        for (size_t i = 0; i < fits.size(); ++i) {
            fits[i].hold(faint);
            fits[i].solve(changes[i], 0);
        }
        std::vector<Flow> beside(sides_.size());
        for (const Face* const face : ends)
            for (const Corner& own : cornersOf(*face))
                if (const double told = sides_[own.side].*value; !std::isnan(told))
                    forBeside(*face, own, [&](const Corner& other, const TripletD& way) {
                        if (isTold(other))
                            return;
                        const double weight = 1 / way.dot(way), change = changes[numbers[own.side] - 1].dot(way);
                        beside[other.side].sum += (told + std::clamp(change, -std::abs(told), std::abs(told))) * weight;
                        beside[other.side].weight += weight;
                    });
        return beside;
    }

    // So much passes a thin layer on another solid that what it leaves over is no measure for its rim: the slopes along
    // the layer are.
    void takeSlopesAtCoats(std::vector<Flow>& beside) const {
        for (const Node& node : nodes_) {
            const std::span<const Side> sides =
                std::span(sides_).subspan(node.firstSide, node.lastSide - node.firstSide);
            const Triplet& slope = (*solids_[node.place.mesh].slopes)[node.place.vertex];
            const auto isAtJoint = [&](const Side& side) { return side.isCoat || faces_[side.firstFace].isJoint(); };
            if (slope.isUndefined() || std::ranges::none_of(sides, isAtJoint))
                continue;
            for (size_t i = 0; i < sides.size(); ++i)
                if (Flow& flow = beside[node.firstSide + i];
                    flow.weight == 0 && !sides[i].isThin && !isAtJoint(sides[i]) && sides[i].area > 0)
                    flow = {findFlow(TripletD(slope), findConductivity(node.place))
                                .dot(TripletD(sides[i].outwards / sides[i].outwards.length())),
                            1};
        }
    }

    // What several solids take in where they meet comes through their outer sides, and each has the rest from the
    // others.
    void findFlowsAt(std::span<const Node> meeting, const std::vector<Flow>& beside, size_t mostUntold) {
        const bool isAnyBeyond = meeting.size() > 1;
        double heat = 0;
        std::vector<uint32_t>& sides = chosen_;
        sides.clear();
        for (const Node& node : meeting) {
            heat += node.heat;
            for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                if (!isAnyBeyond || !isJoint(side))
                    sides.push_back(side);
                else
                    heat -= sides_[side].made * sides_[side].area / 2; // the other solid has this side, too
        }
        if (!divide(heat, sides, beside, mostUntold) || !isAnyBeyond)
            return;
        findFlowsBetween(meeting, beside, mostUntold);
    }

    // What comes in through a joint leaves the solid beyond. First come solids with a single side of which it isn't
    // known, as they have nothing to share out, then the best conductors: beside the edges of thin layers poor ones
    // have far too large elements.
    void findFlowsBetween(std::span<const Node> meeting, const std::vector<Flow>& beside, size_t mostUntold) {
        std::vector<uint32_t>& sides = chosen_;
        const auto findUnknown = [&](const Node& node) {
            sides.clear();
            for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                if (!isKnown(side))
                    sides.push_back(side);
        };
        const auto orderOf = [&](const Node* node) {
            findUnknown(*node);
            return std::pair(sides.size() > 1, -std::fmax(findConductivity(node->place).dot({1, 1, 1}), 0.));
        };
        left_.clear();
        for (const Node& node : meeting)
            left_.push_back(&node);
        while (!left_.empty()) {
            const auto next = std::ranges::min_element(left_, {}, orderOf);
            const Node& node = **next;
            left_.erase(next);
            double heat = node.heat;
            for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                heat -= isKnown(side) ? sides_[side].flow * sides_[side].area : 0;
            findUnknown(node);
            if (sides.empty())
                takeRest(heat, node);
            else if (!divide(heat, sides, beside, mostUntold))
                return;
            for (const uint32_t side : sides)
                tellBeyond(side, meeting);
        }
    }

    // Other solids have told what flows on each side. The joint may make heat, too, as by friction.
    void takeRest(double heat, const Node& node) {
        Side* largest = nullptr;
        const auto sizeOf = [](const Side& side) { return std::abs(side.flow) * side.area; };
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            if (isJoint(side) && (!largest || sizeOf(sides_[side]) > sizeOf(*largest)))
                largest = &sides_[side];
        if (largest)
            largest->flow += heat / largest->area;
    }

    void tellBeyond(uint32_t side, std::span<const Node> meeting) {
        const Face& face = faces_[sides_[side].firstFace];
        for (const Node& node : meeting)
            for (uint32_t other = node.firstSide; other < node.lastSide; ++other)
                if (const Face& beyond = faces_[sides_[other].firstFace];
                    !isKnown(other) && beyond.solid == uint32_t(face.touched) && beyond.touched == int(face.solid) &&
                    SideCells::cosine(beyond.area, face.area) < -SideCells::sameSide)
                    sides_[other].flow =
                        (sides_[side].made - sides_[side].flow) * sides_[side].area / sides_[other].area;
    }

    // Shares out what comes in through some sides. On each it is as beside the node, and what that is off by belongs
    // most to those through which most comes. False when that must wait for others.
    bool divide(double heat, std::span<const uint32_t> sides, const std::vector<Flow>& beside, size_t mostUntold) {
        constexpr double least = 0.01; // that a side may be off by, beside what all are
        if (std::ranges::all_of(sides, [&](uint32_t side) { return isKnown(side); }))
            return true;
        double left = heat, area = 0, areaOfOthers = 0; // of which nothing is known beside the node
        size_t untold = 0;
        for (const uint32_t side : sides) {
            const bool isTold = beside[side].weight > 0;
            (isTold ? area : areaOfOthers) += sides_[side].area;
            left -= isTold ? beside[side].mean() * sides_[side].area : 0;
            untold += !isTold;
        }
        if (sides.size() > 1 && untold > mostUntold)
            return false;
        const auto findWeight = [&](uint32_t side) {
            if (areaOfOthers > 0)
                return beside[side].weight > 0 ? 0 : sides_[side].area;
            const double flow = std::abs(beside[side].mean()) + least * std::abs(left) / area;
            return std::pow(flow * sides_[side].area, 2);
        };
        double weight = 0;
        for (const uint32_t side : sides)
            weight += findWeight(side);
        for (const uint32_t side : sides)
            sides_[side].flow = (beside[side].weight > 0 ? beside[side].mean() : 0) +
                                (weight > 0 ? left * findWeight(side) / weight / sides_[side].area : 0);
        return true;
    }

    const std::vector<TemperatureAtNodes>& solids_;
    std::vector<Face> faces_;
    std::vector<Corner> corners_;              // by face
    std::vector<Side> sides_;                  // by node
    std::vector<Node> nodes_;                  // by meeting
    std::vector<std::vector<Triplet>> closed_; // areas at the nodes of each solid, outwards; none where all is open
    std::vector<std::vector<uint32_t>> closedFaces_;
    std::vector<std::vector<char>> areAtEdges_;              // the nodes of each solid
    bool areMadeEvenly_ = true;                              // the heats that come in, within each solid
    std::vector<double> relative_;                           // conductivities of the solids, where the file has none
    std::map<std::pair<uint32_t, int>, HeatOfJoint> joints_; // by solid and face set
    std::vector<uint32_t> chosen_;
    std::vector<const Node*> left_;
};

} // namespace

std::optional<std::vector<TripletYOLVector>> findSlopesOnSides(const std::vector<TemperatureAtNodes>& solids,
                                                               const SharedNodes& shared, const JointFaces& contacts,
                                                               Conduction conduction) {
    SidesOfSolids sides(solids, shared, contacts);
    if (sides.hasEdges()) {
        sides.findHeatsAtNodes();
        if (conduction == Conduction::unknown && !sides.findConductivities())
            return std::nullopt;
        sides.findFlows();
    }
    return sides.findSlopes();
}

} // namespace yol
