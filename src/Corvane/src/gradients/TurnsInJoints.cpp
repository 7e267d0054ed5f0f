#include "Corvane/src/gradients/TurnsInJoints.h"

#include "Corvane/src/gradients/GradientSource.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/LinearFit.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <cfloat>
#include <map>

namespace yol {

// The variable in one mesh. What lies behind the joint has no part in its slopes.
class TurnsInJoints::Field {
  public:
    using Room = std::vector<std::pair<TripletD, double>>; // for places and values

    Field(const GradientSource& source, const Surroundings& near)
        : places_(source.mesh->getVertices()), around_(near.around), centres_(near.centres) {
        if (source.inElements)
            inElements_.emplace(source.readElements());
        else
            atVertices_ = &source.getOffWalls();
    }

    // Near ones count more, so that thin layers tell how it changes across them. Nothing where no values lie behind
    // each other on the way inwards, as in a single layer of hexahedra.
    std::optional<TripletD> findSlope(int node, const TripletD& inwards, Room& room) const {
        constexpr double nothing = 1e-4, little = 1e-2; // of what all tell
        LinearFit fit;
        double all = 0, behind = 0;
        const auto add = [&](const TripletD& way, double change) {
            if (const double length = way.length(); length > 0) {
                fit.add(way * (1 / length), change / length);
                behind += std::pow(way.dot(inwards) / length, 2);
                ++all;
            }
        };
        if (inElements_)
            addElements(node, room, add);
        else
            addVertices(node, add);
        fit.hold(nothing);
        TripletD slope;
        return behind > little * all && fit.solve(slope) ? std::optional(slope) : std::nullopt;
    }

  private:
    template <class F>
    void addElements(int node, Room& known, F add) const {
        const TripletD place(places_[size_t(node)]);
        known.clear();
        for (const uint32_t number : around_.at(node)) {
            const float value = (*inElements_)(around_[number]);
            if (!isDefined(value))
                continue;
            const TripletD way = centres_.wayTo(number, place);
            for (const auto& [other, otherValue] : known)
                add(way - other, double(value) - otherValue);
            known.emplace_back(way, value);
        }
    }
    template <class F>
    void addVertices(int node, F add) const {
        const float own = (*atVertices_)[size_t(node)];
        for (const uint32_t element : around_.at(node))
            for (const int other : nodesOf(around_[element]))
                if (const float value = (*atVertices_)[size_t(other)]; isDefined(value) && isDefined(own))
                    add(TripletD(places_[size_t(other)]) - TripletD(places_[size_t(node)]),
                        double(value) - double(own));
    }

    const TripletYOLVector& places_;
    const ElementsAround& around_;
    const KeptCentres& centres_;
    std::optional<ValueInElement> inElements_;
    const FloatYOLVector* atVertices_ = nullptr;
};

// On the way along a column to the joint.
struct TurnsInJoints::Slopes {
    Slopes(const Column& column, const Field& field, Field::Room& room) : column(column) {
        for (; count < column.count; ++count)
            if (const auto slope = field.findSlope(column.nodes[count], TripletD(column.inwards), room))
                at[count] = *slope;
            else
                break;
    }
    TripletD bend(size_t i) const { // by the way, between a node and the next one behind it
        return (at[i] - at[i + 1]) * (1 / double(column.depths[i + 1] - column.depths[i]));
    }

    const Column& column;
    std::array<TripletD, 3> at;
    size_t count = 0;
};

// The straightest way from a node into the mesh; -1 for none.
static int findBehind(int node, const TripletD& inwards, const std::vector<int>& joint, const TripletYOLVector& places,
                      const ElementsAround& around) {
    constexpr double straight = 0.5; // cosine
    int found = -1;
    double best = straight;
    for (const uint32_t element : around.at(node))
        for (const int other : nodesOf(around[element])) {
            const TripletD way = TripletD(places[size_t(other)]) - TripletD(places[size_t(node)]);
            const double along = way.dot(inwards) / std::max(way.length(), DBL_MIN);
            if (along > best && !std::ranges::binary_search(joint, other)) {
                best = along;
                found = other;
            }
        }
    return found;
}

void TurnsInJoints::addColumns(Joint& joint, size_t side, const DomainGeometry& mesh) const {
    std::vector<int> nodes;
    for (const Meeting& meeting : joint.meetings)
        nodes.push_back(int(meeting.nodes[side]));
    std::ranges::sort(nodes);
    nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
    const auto isInJoint = [&](int node) { return std::ranges::binary_search(nodes, node); };
    const auto findPosition = [&](int node) { return size_t(std::ranges::lower_bound(nodes, node) - nodes.begin()); };
    std::vector<TripletD> areas(nodes.size()); // look out of the mesh
    for (const auto& [element, face] : mesh.getOuterSides()) {
        const std::span<const LocalNode> corners = element.getFace(face);
        if (std::ranges::all_of(corners, [&](LocalNode corner) { return isInJoint(element.getVertex(corner)); }))
            for (const LocalNode corner : corners)
                areas[findPosition(element.getVertex(corner))] +=
                    TripletD(element.getAreaVectorForFace(face, mesh.getVertices())) / double(corners.size());
    }
    const TripletYOLVector& places = mesh.getVertices();
    const ElementsAround& around = near_[joint.meshes[side]].around;
    parallelFor(joint.meetings.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            Meeting& meeting = joint.meetings[i];
            const int first = int(meeting.nodes[side]);
            const TripletD& area = areas[findPosition(first)];
            meeting.area += area.length() / 2;
            const TripletD inwards = area * (-1 / std::max(area.length(), DBL_MIN));
            Column& column = meeting.columns[side];
            column.inwards = Triplet(inwards);
            for (int node = first; column.count < column.nodes.size(); ++column.count) {
                node = findBehind(node, inwards, nodes, places, around);
                if (node < 0)
                    break;
                column.nodes[column.count] = node;
                column.depths[column.count] =
                    float((TripletD(places[size_t(node)]) - TripletD(places[size_t(first)])).dot(inwards));
            }
        }
    });
}

TurnsInJoints::TurnsInJoints(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                             const TROVDIImp& results)
    : near_(meshes.size()) {
    std::vector<char> flows;
    for (const DomainGeometry* mesh : meshes)
        flows.push_back(!results.mayBeSolid(mesh->getNameInFile()));
    std::map<std::array<uint32_t, 2>, std::vector<Meeting>> joints;
    for (size_t group = 0; group < shared.size(); ++group)
        for (const SharedNodes::Place& one : shared[group])
            for (const SharedNodes::Place& other : shared[group])
                if (one.mesh < other.mesh && flows[one.mesh] && flows[other.mesh])
                    joints[{one.mesh, other.mesh}].push_back({{one.vertex, other.vertex}, {}});
    for (auto& [pair, meetings] : joints)
        joints_.push_back({pair, std::move(meetings)});

    forMeshes(meshes, [&](size_t i) {
        constexpr size_t rows = std::tuple_size_v<decltype(Column::nodes)>;
        std::vector<char> nodes(meshes[i]->getVertices().size());
        const auto forSides = [&](auto visit) {
            for (Joint& joint : joints_)
                for (size_t side = 0; side < 2; ++side)
                    if (joint.meshes[side] == i)
                        visit(joint, side);
        };
        forSides([&](const Joint& joint, size_t side) {
            for (const Meeting& meeting : joint.meetings)
                nodes[meeting.nodes[side]] = 1;
        });
        if (std::ranges::find(nodes, 1) == nodes.end())
            return;
        const ScratchList<char> inColumns = addNeighbours(*meshes[i], nodes, rows);
        near_[i] = {ElementsAround(*meshes[i], inColumns), KeptCentres(*meshes[i], inColumns)};
        forSides([&](Joint& joint, size_t side) { addColumns(joint, side, *meshes[i]); });
    });
    for (Joint& joint : joints_)
        if (std::ranges::all_of(joint.meetings, [](const Meeting& meeting) { return meeting.area == 0; }))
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

static TripletD findNearestBetween(const TripletD& place, const TripletD& a, const TripletD& b) {
    const TripletD way = b - a;
    const double length = way.dot(way);
    return length > 0 ? a + way * std::clamp((place - a).dot(way) / length, 0., 1.) : a;
}

// Whether they do by far more than what lies before and behind the joint lets expect.
bool TurnsInJoints::turns(const Joint& joint, const Field& ownField, const Field& otherField) {
    constexpr double farMore = 1.5; // waves of six cells reach 1
    constexpr double slight = 0.02; // of the slopes themselves
    struct Squares {
        double unexpected = 0, usual = 0;
    };
    constexpr size_t grain = 1 << 8;
    std::vector<Squares> sums((joint.meetings.size() + grain - 1) / grain);
    parallelFor(joint.meetings.size(), grain, [&](size_t begin, size_t end) {
        Squares& sum = sums[begin / grain];
        Field::Room room;
        for (const auto& [nodes, columns, area] : std::span(joint.meetings).subspan(begin, end - begin)) {
            const Slopes own(columns[0], ownField, room), other(columns[1], otherField, room);
            if (own.count == 0 || other.count == 0 || std::max(own.count, other.count) < 3)
                continue;
            const double way = double(columns[0].depths[0]) + double(columns[1].depths[0]);
            const TripletD turn = (other.at[0] - own.at[0]) * (1 / way),
                           before = own.count > 1 ? own.bend(0) : -other.bend(0),
                           behind = other.count > 1 ? -other.bend(0) : before,
                           rest = turn - findNearestBetween(turn, before, behind);
            double change = slight * (own.at[0].length() + other.at[0].length()) / way; // of the bends
            for (const Slopes* slopes : {&own, &other})
                if (slopes->count > 2)
                    change = std::max(change, (slopes->bend(0) - slopes->bend(1)).length());
            if (own.count > 1 && other.count > 1) // narrow wakes, and shocks beside the joint
                change += 2 * std::min(before.length(), behind.length());
            sum.unexpected += area * rest.dot(rest);
            sum.usual += area * change * change;
        }
    });
    Squares all;
    for (const auto& [unexpected, usual] : sums) {
        all.unexpected += unexpected;
        all.usual += usual;
    }
    return all.unexpected > farMore * farMore * all.usual;
}

SharedNodes::Apart TurnsInJoints::list(const std::vector<const GradientSource*>& sources) const {
    std::vector<std::optional<Field>> fields(sources.size());
    for (size_t i = 0; i < sources.size(); ++i)
        if (sources[i] && sources[i]->hasValues && !near_[i].around.empty())
            fields[i].emplace(*sources[i], near_[i]);
    std::vector<char> areTurning(joints_.size());
    parallelFor(joints_.size(), 1, [&](size_t i, size_t) {
        const auto& [one, other] = joints_[i].meshes;
        areTurning[i] = fields[one] && fields[other] && turns(joints_[i], *fields[one], *fields[other]);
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
