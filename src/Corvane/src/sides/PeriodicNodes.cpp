/*
 * Finds, for nodes on periodic sides, which other nodes lie in the same place once the flow is
 * turned or shifted, and how the mesh goes on there. Joints come from the results or are paired by
 * place, and findTurn checks that a rigid motion takes one side to the other. Search follows links
 * between sides and shared nodes from copy to copy, while Turns gives equal motions the same
 * number. PeriodicNodes::make runs these steps in order, then measures the cells inside and pairs
 * the faces. A later step relies on the lists that earlier ones have sorted.
 */
#include "Corvane/src/sides/PeriodicNodes.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/ThinSector.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/PointNumbers.h"

#include <cfloat>
#include <ranges>

namespace yol {

using NodePairs = std::vector<std::pair<int, int>>;

struct PeriodicJoint {
    uint32_t mesh, otherMesh;
    int faceSet; // of the first
    // The first of each pair is a node of mesh, the second the matching one of otherMesh.
    NodePairs nodes;
    Turn turn{}; // from the first to the other
};

namespace {

using Place = SharedNodes::Place;
using Matrix = YOLMatrix3base<double>;
using Joint = PeriodicJoint;

// Three directions at right angles, as columns, that a list of places tells by the ones that lie farthest apart. They
// are found in the first list, and go through the same positions in others.
struct Corners {
    // Takes the place farthest from the first one, then the place farthest from that, then the one
    // farthest from the line through both. The length of the cross product serves as that last
    // distance, being the distance times a constant length. At least one place is needed, as
    // place(0) is read.
    template <class F>
    Corners(size_t count, F place) {
        const auto findFarthest = [&](auto distance) {
            size_t farthest = 0;
            double most = 0;
            for (size_t i = 0; i < count; ++i)
                if (const double way = distance(place(i)); way > most) {
                    most = way;
                    farthest = i;
                }
            return farthest;
        };
        const TripletD start = place(0);
        first = findFarthest([&](const TripletD& p) { return (p - start).length(); });
        const TripletD from = place(first);
        second = findFarthest([&](const TripletD& p) { return (p - from).length(); });
        const TripletD along = place(second) - from;
        third = findFarthest([&](const TripletD& p) { return along.cross(p - from).length(); });
    }

    // The first axis runs between the two far corners, the last is normal to the plane of all
    // three, and the middle one completes a right-handed system. Called with the places of the
    // other side, it uses the same positions, so both systems correspond.
    template <class F>
    Matrix findAxes(F place) const {
        const TripletD along = place(second) - place(first), across = along.cross(place(third) - place(first));
        const TripletD x = along * (1 / along.length()), z = across * (1 / across.length()), y = z.cross(x);
        Matrix axes;
        for (int row = 0; row < 3; ++row) {
            const auto c = size_t(row);
            axes[row][0] = x[c];
            axes[row][1] = y[c];
            axes[row][2] = z[c];
        }
        return axes;
    }

    size_t first, second, third;
};

// What takes the one side to the other; nothing when they are no copies of each other.
std::optional<Turn> findTurn(const NodePairs& nodes, const DomainGeometry& mesh, const DomainGeometry& otherMesh) {
    constexpr double close = 1e-4, straight = 1e-6;
    const auto own = [&](size_t i) { return TripletD(mesh.getVertices()[size_t(nodes[i].first)]); };
    const auto other = [&](size_t i) { return TripletD(otherMesh.getVertices()[size_t(nodes[i].second)]); };
    const Corners corners(nodes.size(), own);
    const Matrix from = corners.findAxes(own), to = corners.findAxes(other);
    Matrix rotation, unturned;
    double bend = 0;
    for (int row = 0; row < 3; ++row) {
        unturned[row][row] = 1;
        for (int column = 0; column < 3; ++column) {
            // This is the one system times the transpose of the other. As the columns are at right
            // angles and of length one, the transpose is the inverse, and the product takes the
            // axes of the first side to those of the second.
            for (int k = 0; k < 3; ++k)
                rotation[row][column] += to[row][k] * from[column][k];
            bend = std::max(bend, std::abs(rotation[row][column] - unturned[row][column]));
        }
    }
    // A pure shift then has exactly no rotation, and rounding can't add up when it is combined
    // with others.
    if (bend < straight) // but for rounding
        rotation = unturned;
    // The shift is chosen so that the first corner lands on its partner. All other nodes are
    // checked below.
    const Turn turn(rotation, other(corners.first) - rotation * own(corners.first));
    const double size = (own(corners.second) - own(corners.first)).length();
    double way = 0;
    for (size_t i = 0; i < nodes.size(); ++i) {
        // The tolerance grows with the side: with 2 between the far corners, nodes may miss by
        // 0.0002. The negated comparison also turns down a distance that isn't a number.
        if (!((turn.place(own(i)) - other(i)).length() <= close * size))
            return std::nullopt;
        way = std::max(way, (own(i) - other(i)).length());
    }
    // At least one node must have moved by more than the tolerance.
    return way > close * size ? std::optional(turn) : std::nullopt; // else they touch as they are
}

TripletD findArea(const DomainGeometry& mesh, int faceSet) {
    TripletD area;
    forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const std::vector<int>&) {
        area += TripletD(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
    });
    return area;
}

// The mean of the nodes of a side, and these, ascending.
struct Side {
    Side(const DomainGeometry& mesh, int faceSet) {
        forFaces(mesh, {faceSet}, [&](const auto&, const std::vector<int>& ofFace) {
            nodes.insert(nodes.end(), ofFace.begin(), ofFace.end());
        });
        // Neighbouring faces list their common nodes several times. These must go before the mean
        // is taken, or nodes with many faces would count more, and before the sizes of two sides
        // are compared.
        std::ranges::sort(nodes);
        nodes.erase(std::unique(nodes.begin(), nodes.end()), nodes.end());
        for (const int node : nodes)
            middle += TripletD(mesh.getVertices()[size_t(node)]) * (1 / double(nodes.size()));
    }

    std::vector<int> nodes;
    TripletD middle;
};

// None when the sides don't match within that distance.
NodePairs pairWithin(const Triplet& rounding, const DomainGeometry& mesh, const Side& side,
                     const DomainGeometry& otherMesh, const Side& otherSide, const Turn& turn, const TripletD& shift) {
    // The first side's nodes are numbered in their order, so a point's number is also its position
    // in side.nodes. This holds only if no two fall together, which the size tells.
    PointNumbers points(rounding);
    for (const int node : side.nodes)
        points.number(Triplet(turn.place(TripletD(mesh.getVertices()[size_t(node)])) + shift));
    if (points.size() != side.nodes.size())
        return {};
    NodePairs pairs;
    std::vector<bool> isTaken(points.size());
    for (const int other : otherSide.nodes) {
        const uint32_t number = points.number(otherMesh.getVertices()[size_t(other)]);
        // A node of the other side that meets none of these points gets a new number beyond them.
        // One that meets a point already taken shows that the tolerance joins different nodes.
        // Either way the sides don't match.
        if (number >= isTaken.size() || isTaken[number])
            return {};
        isTaken[number] = true;
        pairs.emplace_back(side.nodes[number], other);
    }
    return pairs;
}

// Where the file lists faces. None when the sides don't match.
NodePairs pairByPlaces(const DomainGeometry& mesh, const Side& side, const DomainGeometry& otherMesh,
                       const Side& otherSide, const trovdi::DIDomainInterfaceInfo& info) {
    // With equal sizes, pairing each node of the other side with a different one leaves none over.
    if (side.nodes.empty() || side.nodes.size() != otherSide.nodes.size())
        return {};
    Turn turn;
    if (info.periodicKind == 2) {
        const TripletD from(info.axisFrom[0], info.axisFrom[1], info.axisFrom[2]);
        TripletD axis = TripletD(info.axisTo[0], info.axisTo[1], info.axisTo[2]) - from;
        axis *= 1 / axis.length();
        const TripletD a = side.middle - from, b = otherSide.middle - from;
        // Both products drop the parts along the axis, and leave the sine and cosine times the
        // same lengths. For the axis z with a = (1, 0, 2) and b = (0, 1, 2), they are 1 and 4 - 2
        // * 2 = 0, which is a quarter turn.
        turn = Turn(from, axis, std::atan2(axis.dot(a.cross(b)), a.dot(b) - axis.dot(a) * axis.dot(b)));
    }
    // Without a turn this is the whole way between the sides.
    const TripletD shift = otherSide.middle - turn.place(side.middle); // along the axis, if it turns
    Extents both = mesh.getExtents();
    both.add(otherMesh.getExtents());
    const float most = 8 * PointNumbers::toleranceIn(both);
    const auto pairBy = [&](const Triplet& rounding) {
        return pairWithin(rounding, mesh, side, otherMesh, otherSide, turn, shift);
    };
    // One tolerance for all directions is tried first. If it finds no full match, the second try
    // takes a tolerance of its own for each direction.
    NodePairs pairs = pairBy(Triplet(most, most, most));
    return pairs.empty() ? pairBy(PointNumbers::tolerancesIn(both) * 8) : pairs; // there may be thinner layers
}

// Both sides of each periodic joint.
std::vector<Joint> listJoints(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                              trovdi::DIJoints& joints) {
    std::map<std::string, uint32_t> numbers;
    // The number is the mesh's position in the list as long as the names differ, as a repeated
    // name would add no entry.
    for (const DomainGeometry* mesh : meshes)
        numbers.emplace(mesh->getName(), uint32_t(numbers.size()));
    std::vector<Joint> listed;
    std::set<std::pair<uint32_t, int>> known;
    for (trovdi::DIJoints::Pairs& pairs : joints.pairs)
        if (const auto own = numbers.find(pairs.domain), other = numbers.find(pairs.otherDomain);
            pairs.isPeriodic && own != numbers.end() && other != numbers.end()) {
            // This moves the node lists out of the joints. The caller still uses their solids
            // afterwards, but not their pairs.
            listed.push_back({own->second, other->second, pairs.faceSet, std::move(pairs.vertices)});
            known.emplace(own->second, pairs.faceSet);
        }
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    // Accepts a side only if it is a single boundary with one face set in one mesh. Otherwise it
    // would not be clear which nodes belong to which part of the other side.
    const auto findSide = [&](const std::vector<std::string>& paths) -> std::optional<std::pair<uint32_t, int>> {
        const auto boundary = paths.size() == 1 ? boundaries.find(paths[0]) : boundaries.end();
        if (boundary == boundaries.end() || boundary->second.faceSets.size() != 1)
            return std::nullopt;
        const auto& [domain, faceSets] = *boundary->second.faceSets.begin();
        const auto number = numbers.find(domain);
        return number == numbers.end() || faceSets.size() != 1
                   ? std::nullopt
                   : std::optional(std::pair(number->second, int(*faceSets.begin())));
    };
    for (const trovdi::DIDomainInterfaceInfo& info : results.getPeriodicInfo()) {
        const auto first = findSide(info.side1), second = findSide(info.side2);
        // Sides whose nodes the joints have given already are not paired a second time by place.
        if (!info.isPeriodic || !first || !second || known.contains(*first) || known.contains(*second))
            continue;
        const DomainGeometry &mesh = *meshes[first->first], &otherMesh = *meshes[second->first];
        const NodePairs there =
            pairByPlaces(mesh, Side(mesh, first->second), otherMesh, Side(otherMesh, second->second), info);
        NodePairs back;
        for (const auto& [node, other] : there)
            back.emplace_back(other, node);
        // Both directions are listed, since findJoints keeps a joint only when there is one that
        // leads back.
        if (!there.empty()) {
            listed.push_back({first->first, second->first, first->second, there});
            listed.push_back({second->first, first->first, second->second, back});
        }
    }
    return listed;
}

// Those behind whose sides a copy of the flow lies, and not the flow itself.
std::vector<Joint> findJoints(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    trovdi::DIJoints joints = results.getJoints();
    const auto sectors = ThinSector::find(meshes, results);
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    // Nothing stands for a mesh that isn't listed as a solid. Two such meshes are therefore alike,
    // and one of them differs from any solid.
    const auto findMaterial = [&](uint32_t mesh) {
        const auto solid = joints.solids.find(meshes[mesh]->getName());
        return solid == joints.solids.end() ? std::nullopt : std::optional(solid->second);
    };
    std::vector<Joint> found;
    std::vector<TripletD> areas;
    for (Joint& joint : listJoints(meshes, results, joints)) {
        const uint32_t a = joint.mesh, b = joint.otherMesh;
        // Values can be carried over only between meshes with the same frame and the same
        // material. Thin sectors are left out as well.
        if ((*sectors)[a] || (*sectors)[b] || frames[a] != frames[b] || findMaterial(a) != findMaterial(b))
            continue;
        if (const std::optional<Turn> turn = findTurn(joint.nodes, *meshes[a], *meshes[b])) {
            joint.turn = *turn;
            areas.push_back(findArea(*meshes[a], joint.faceSet));
            found.push_back(std::move(joint));
        }
    }
    std::vector<Joint> outwards;
    for (size_t i = 0; i < found.size(); ++i) {
        // The area of this side, turned to the other one, must point against that side's own area,
        // to within about 26 degrees. Then the flow that leaves through the one comes in through
        // the other. If both pointed the same way, the turned mesh would lie on top of the other
        // instead of beside it.
        const TripletD area = found[i].turn.direction(areas[i]);
        const auto isOtherSide = [&](size_t k) {
            return found[k].mesh == found[i].otherMesh && found[k].otherMesh == found[i].mesh &&
                   area.dot(areas[k]) < -0.9 * area.length() * areas[k].length();
        };
        if (std::ranges::any_of(std::views::iota(size_t{0}, found.size()), isOtherSide))
            outwards.push_back(std::move(found[i]));
    }
    return outwards;
}

// Where a node lies, another one does once it is turned.
struct Link {
    Place node, other;
    // Takes the other node to where this one lies, not the reverse.
    uint32_t turn;
    bool isOnAxis; // of the turn
};

struct Found {
    Place node;
    PeriodicNodes::Copy copy;
};

// Goes from copy to copy around nodes in one place.
class Search {
  public:
    // Numbers each joint's turn and its reverse, and lists links in both directions. Links are
    // sorted by node for the search in goAround. The turns noted for each mesh tell goesAlong
    // later which meshes have a pitch in common.
    Search(const std::vector<const DomainGeometry*>& meshes, const std::vector<Joint>& joints,
           const SharedNodes& shared, Turns& turns)
        : shared_(shared), turns_(turns), turnsOfMeshes_(meshes.size()) {
        for (const auto& [mesh, otherMesh, faceSet, nodes, turn] : joints) {
            const uint32_t on = turns.number(turn), back = turns.number(turn.back());
            for (const uint32_t own : {mesh, otherMesh})
                turnsOfMeshes_[own].insert({on, back});
            const Triplet rounding = PointNumbers::tolerancesIn(meshes[mesh]->getExtents()) * 8;
            for (const auto& [node, otherNode] : nodes) {
                const Place first{mesh, uint32_t(node)}, second{otherMesh, uint32_t(otherNode)};
                const Triplet way =
                    meshes[mesh]->getVertices()[size_t(node)] - meshes[otherMesh]->getVertices()[size_t(otherNode)];
                // When both nodes are in one place already, the turn leaves that place where it
                // is.
                const bool isOnAxis = PointNumbers::isWithin(way, rounding);
                links_.push_back({first, second, back, isOnAxis});
                links_.push_back({second, first, on, isOnAxis});
            }
        }
        const auto orderOf = [](const Link& link) { return std::tuple(link.node, link.other, link.turn); };
        const auto areSame = [&](const Link& a, const Link& b) { return orderOf(a) == orderOf(b); };
        std::ranges::sort(links_, {}, orderOf);
        // A joint that is listed from both sides gives each link twice.
        links_.erase(std::unique(links_.begin(), links_.end(), areSame), links_.end());
        for (const HangingNode& node : shared.getHanging())
            besideJoints_.emplace_back(node.place, node.neighbour);
        std::ranges::sort(besideJoints_);
    }

    std::vector<Found> findAll() {
        std::vector<Found> found;
        std::vector<bool> isDone(shared_.size());
        for (size_t i = 0; i < links_.size(); ++i) {
            const Place& node = links_[i].node;
            // Links of one node are next to each other, and the first of them starts the search
            // for all.
            if (i > 0 && links_[i - 1].node == node)
                continue;
            const int64_t group = shared_.findGroup(node);
            if (group < 0)
                goAround({&node, 1}, found);
            else if (!isDone[size_t(group)]) {
                // The search starts from all nodes of a group at once, so the group is done when
                // any of its nodes has been met.
                isDone[size_t(group)] = true;
                goAround(shared_[size_t(group)], found);
            }
        }
        // make() expects the copies of a node one after the other. The stable sort also keeps them
        // in the order in which they were reached, nearest steps first.
        std::ranges::stable_sort(found, {}, &Found::node);
        return found;
    }

  private:
    // Goes on breadth first: reached_ is both the queue and the result. Each entry has the node
    // from which the search started, besides the copy. The starting nodes have no turn and are
    // dropped at the end.
    void goAround(std::span<const Place> start, std::vector<Found>& found) {
        reached_.clear();
        for (const Place& node : start)
            reached_.push_back({node, {node, Turns::none}});
        const auto add = [&](const Place& from, const Place& node, uint32_t turn) {
            const auto isThere = [&](const Found& each) { return each.copy.node == node && each.copy.turn == turn; };
            if (turn != Turns::none && std::ranges::none_of(reached_, isThere))
                reached_.push_back({from, {node, turn}});
        };
        for (size_t i = 0; i < reached_.size(); ++i) {
            // This has to be a copy, as add() may enlarge reached_ and move its entries while they
            // are still in use.
            const auto [from, at] = reached_[i];
            for (const Link& link : std::ranges::equal_range(links_, at.node, {}, &Link::node)) {
                // The link's turn is applied first and takes the next node to this copy's node.
                // The turn so far then takes it on to the start.
                const uint32_t turn = turns_.combine(at.turn, link.turn);
                // On the axis the links lead round and round through the same place. They are
                // followed only while the angle grows: a pitch of 90 degrees gives 90 and 180 from
                // one side and -90 from the other, and 270 is not reached a second time.
                if (!link.isOnAxis || turns_[turn].angle() > turns_[at.turn].angle()) // half way around from each side
                    add(from, link.other, turn);
            }
            // A copy brings along the nodes of other meshes that are shared with it, under the
            // same turn. For the starting nodes this isn't needed, since their whole group is
            // there from the beginning.
            const int64_t group = at.turn == Turns::none ? -1 : shared_.findGroup(at.node);
            if (group >= 0)
                for (const Place& same : shared_[size_t(group)])
                    if (goesAlong(same.mesh, at.node.mesh, start))
                        add(from, same, at.turn);
        }
        for (const Found& each : reached_)
            if (each.copy.turn != Turns::none)
                found.push_back(each);
    }

    // Components may have other pitches, or none: one that is there already is no copy. Nor is what has its part at a
    // hanging node.
    bool goesAlong(uint32_t mesh, uint32_t with, std::span<const Place> start) const {
        if (std::ranges::any_of(start, [&](const Place& place) {
                return std::ranges::binary_search(besideJoints_, std::pair(place, mesh));
            }))
            return false;
        // A mesh with periodic sides goes along if it has a turn in common with the other. One
        // without such sides does so only if it has no node at the start, where it would be met
        // without a turn.
        const std::set<uint32_t>&own = turnsOfMeshes_[mesh], &other = turnsOfMeshes_[with];
        return own.empty() ? std::ranges::find(start, mesh, &Place::mesh) == start.end()
                           : std::ranges::any_of(own, [&](uint32_t turn) { return other.contains(turn); });
    }

    const SharedNodes& shared_;
    Turns& turns_;
    std::vector<std::set<uint32_t>> turnsOfMeshes_;
    std::vector<Link> links_; // by their nodes
    std::vector<Found> reached_;
    std::vector<std::pair<Place, uint32_t>> besideJoints_; // hanging nodes, each with the mesh on which it lies
};

using NodeUses = std::vector<std::pair<int, size_t>>; // nodes, each with a number for what it is used

// Calls visit(element, volume, node, use) for each element around each of a few nodes.
template <class F>
void forElementsAt(const DomainGeometry& mesh, const NodeUses& nodes, F visit) {
    if (nodes.empty())
        return;
    // Marking the nodes keeps the lists of elements to the few that are asked for. A node may come
    // several times with different uses, and each gets its own visits.
    std::vector<char> isWanted(mesh.getVertices().size());
    for (const auto& [node, use] : nodes)
        isWanted[size_t(node)] = 1;
    const FloatYOLVector& volumes = mesh.getElementVolumes();
    const ElementsAround around(mesh, isWanted);
    for (const auto& [node, use] : nodes)
        for (const uint32_t element : around.at(node))
            visit(around[element], double(volumes[element]), node, use);
}

} // namespace

Turns::Turns(const std::vector<Turn>& overSides, const Extents& box) {
    constexpr double close = 1e-3; // rows may have a hundred blades, and the next one more
    const TripletD middle = (TripletD(box.min) + TripletD(box.max)) * 0.5;
    // Turns are compared by what they do to four places: the middle of the box and one a diagonal
    // away along each axis. As these don't lie in one plane, two motions that agree on all of them
    // are the same.
    places_.fill(middle);
    for (size_t c = 0; c < 3; ++c)
        places_[c + 1][c] += double(box.diagonal());
    close_ = DBL_MAX;
    // The tolerance is a thousandth of the smallest motion: if that moves some place by 5, turns
    // that differ by up to 0.005 are one.
    for (const Turn& turn : overSides)
        close_ = std::min(close_, close * findWay(turn, Turn()));
}

double Turns::findWay(const Turn& one, const Turn& other) const {
    double way = 0;
    for (const TripletD& place : places_)
        way = std::max(way, (one.place(place) - other.place(place)).length());
    return way;
}

// Gives the number of the first turn that is close enough, and otherwise adds this one. Numbers
// stay valid, as turns are only added at the end.
uint32_t Turns::number(const Turn& turn) {
    for (uint32_t i = 0; i < all_.size(); ++i)
        if (findWay(all_[i], turn) <= close_)
            return i;
    all_.push_back(turn);
    return uint32_t(all_.size() - 1);
}

uint32_t Turns::combine(uint32_t second, uint32_t first) {
    // The sum is the number of whichever turn there is, which relies on none being 0.
    if (second == none || first == none)
        return second + first;
    combined_.resize(all_.size());
    std::vector<uint32_t>& row = combined_[second];
    row.resize(std::max(row.size(), all_.size()));
    // Zero marks a combination that hasn't been worked out, so numbers are stored one higher.
    // number() may add a turn here, but the table itself doesn't grow until the next call, so the
    // row stays valid.
    if (row[first] == 0)
        row[first] = number(all_[second].after(all_[first])) + 1;
    return row[first] - 1;
}

// Tells whether repeating a turn leads round an axis without moving along it, as a shift or a
// screw would.
bool Turns::closesCircle(uint32_t number) const {
    constexpr double slight = 1e-3; // what rounding may make of a shift
    const Turn& turn = all_[number];
    const TripletD way = turn.place(places_[0]) - places_[0];
    // A vector turned forwards plus the same turned back is twice the cosine times its part across
    // the axis, plus twice its part along it. Taking away the cosine's share leaves the latter.
    // For a quarter turn about z and a way of (1, 1, 3), the sum is (0, 0, 6), and half of it is
    // (0, 0, 3).
    const double twiceCosine = 2 * std::cos(turn.angle());
    const TripletD alongAxis = // the part that no turn changes
        (turn.direction(way) + turn.back().direction(way) - way * twiceCosine) * (1 / (2 - twiceCosine));
    // Without an angle the division above has no useful result, and the first condition then
    // decides alone.
    return turn.angle() > slight && alongAxis.length() <= close_;
}

std::shared_ptr<const PeriodicNodes> PeriodicNodes::find(const std::vector<const DomainGeometry*>& meshes,
                                                         TROVDIImp& results,
                                                         const std::shared_ptr<const SharedNodes>& shared) {
    using Key = std::pair<std::vector<uint64_t>, std::shared_ptr<const SharedNodes>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const PeriodicNodes>>>(meshes);
    // They are made anew when a mesh has another revision or the shared nodes are others. The key
    // also holds the shared nodes, so their address can't be taken by new ones in the meantime.
    return known.get({getRevisions(meshes), shared}, [&] { return make(meshes, results, *shared); });
}

std::shared_ptr<const PeriodicNodes> PeriodicNodes::make(const std::vector<const DomainGeometry*>& meshes,
                                                         TROVDIImp& results, const SharedNodes& shared) {
    auto made = std::make_shared<PeriodicNodes>();
    // Spares the costly search for joints in the usual case. An object without nodes or faces is a
    // valid answer, which findFace allows for.
    if (std::ranges::none_of(results.getPeriodicInfo(), &trovdi::DIDomainInterfaceInfo::isPeriodic))
        return made;
    const std::vector<Joint> joints = findJoints(meshes, results);
    if (joints.empty())
        return made;
    Extents box;
    std::vector<Turn> turns;
    for (const Joint& joint : joints) {
        box.add(meshes[joint.mesh]->getExtents());
        turns.push_back(joint.turn);
    }
    made->turns_ = Turns(turns, box);
    Search search(meshes, joints, shared, made->turns_);
    // At this point Search has numbered the turns over the sides and their reverses, but no
    // combinations. These are added by findAll, so the count must be taken before it.
    made->overSides_ = made->turns_.size();
    for (const auto& [node, copy] : search.findAll()) {
        if (made->nodes_.empty() || made->nodes_.back() != node) {
            made->nodes_.push_back(node);
            made->firsts_.push_back(made->copies_.size());
        }
        made->copies_.push_back(copy);
        // The last entry moves on with each copy, and ends just behind the last one of its node.
        // The next node then begins there.
        made->firsts_.back() = made->copies_.size();
    }
    made->inside_.assign(made->size(), Inside{unknown});
    for (const Joint& joint : joints)
        made->findNextInside(meshes, joint.mesh, joint.faceSet);
    for (size_t i = 0; i < made->size(); ++i) {
        const auto placeOf = [&](const Place& node) { return meshes[node.mesh]->getVertices()[node.vertex]; };
        const Place& own = (*made)[i];
        const Triplet rounding = PointNumbers::tolerancesIn(meshes[own.mesh]->getExtents()) * 8;
        // A node with a copy in its own place lies on the axis, whatever findNextInside has chosen
        // for it. This must come after that choice and before measureInside, which goes by it.
        if (std::ranges::any_of(made->getCopies(i), [&](const Copy& copy) {
                return PointNumbers::isWithin(placeOf(copy.node) - placeOf(own), rounding);
            }))
            made->inside_[i].next = onAxis;
    }
    for (uint32_t i = 0; i < meshes.size(); ++i)
        made->measureInside(*meshes[i], i, shared);
    made->findFaces(meshes, joints);
    return made;
}

// Looks in the element behind each face for the vertex nearest to a node of the face, leaving out
// those on the face itself. That vertex is the next one inwards. Nodes for which no copy was found
// are passed over.
void PeriodicNodes::findNextInside(const std::vector<const DomainGeometry*>& meshes, size_t mesh, int faceSet) {
    const TripletYOLVector& vertices = meshes[mesh]->getVertices();
    forFaces(*meshes[mesh], {faceSet}, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        for (const int node : nodes) {
            const size_t i = find({uint32_t(mesh), uint32_t(node)});
            float nearest = FLT_MAX;
            for (int k = 0; i < size() && k < face.element.getNumVertices(); ++k) {
                const int other = face.element.getVertex(k);
                const float way = (vertices[size_t(other)] - vertices[size_t(node)]).length();
                if (way < nearest && std::ranges::find(nodes, other) == nodes.end()) {
                    nearest = way;
                    inside_[i].next = other;
                }
            }
        }
    });
}

void PeriodicNodes::measureInside(const DomainGeometry& mesh, uint32_t number, const SharedNodes& shared) {
    // Nodes are sorted by mesh first, so those of one mesh are a single stretch, and inside_ has
    // the same positions.
    const std::span<const Place> own = std::ranges::equal_range(nodes_, number, {}, &Place::mesh);
    if (own.empty())
        return;
    const auto first = size_t(own.data() - nodes_.data());
    const std::span<Inside> inside = std::span(inside_).subspan(first, own.size());
    const TripletYOLVector& vertices = mesh.getVertices();
    std::vector<TripletD> steps(own.size());
    NodeUses nexts; // by the numbers of the nodes on the sides
    for (size_t i = 0; i < own.size(); ++i)
        if (inside[i].next >= 0) {
            // The step from the side to the next node is the unit of length from here on. A step
            // of zero is left out, because it is divided by below.
            steps[i] = TripletD(vertices[size_t(inside[i].next)]) - TripletD(vertices[own[i].vertex]);
            if (steps[i].length() > 0)
                nexts.emplace_back(inside[i].next, i);
        }
    std::vector<double> nearest(own.size(), 1); // to the place straight on, in steps: what lies aside is farther off
    forElementsAt(mesh, nexts, [&](const Shape& element, double, int next, size_t i) {
        for (const int node : element.getSet()->getVertices(element.getIndex())) {
            const TripletD way = TripletD(vertices[size_t(node)]) - TripletD(vertices[size_t(next)]);
            // Compares the way from the next node with one more equal step. With a step of 2, a
            // node 2.5 straight on is off by 0.25. The next node itself would be off by 1, which
            // is also the limit.
            const double aside = (way - steps[i]).length() / steps[i].length();
            const bool isCopy = // two cells away
                std::ranges::find(getCopies(first + i), Place{number, uint32_t(node)}, &Copy::node) !=
                getCopies(first + i).end();
            if (node != next && aside < nearest[i] && !isCopy) {
                nearest[i] = aside;
                inside[i].second = node;
            }
        }
    });
    // The use tells both the node on the side and which of its three places is meant: 7 is the
    // place of the next node for entry 2, as 7 = 3 * 2 + 1.
    NodeUses all; // three for each
    for (const auto& [next, i] : nexts) {
        all.emplace_back(int(own[i].vertex), 3 * i);
        all.emplace_back(next, 3 * i + 1);
        if (inside[i].second >= 0)
            all.emplace_back(inside[i].second, 3 * i + 2);
    }
    // Projects a place on the step, so that the node on the side is at 0 and the next one at 1.
    const auto findSteps = [&](size_t i, const TripletD& place) {
        return (place - TripletD(vertices[own[i].vertex])).dot(steps[i]) / steps[i].dot(steps[i]);
    };
    std::vector<std::pair<double, double>> sums(3 * own.size()); // of places and weights
    forElementsAt(mesh, all, [&](const Shape& element, double volume, int node, size_t use) {
        const TripletD place(vertices[size_t(node)]);
        if (volume > 0) {
            // Centres of small elements count more. Volumes of 1 and 3 with centres at 0.5 and 1.5
            // steps give (0.5 + 0.5) / (1 + 1 / 3) = 0.75.
            sums[use].first += findSteps(use / 3, place + element.findWayToCentreOfVolume(vertices, place)) / volume;
            sums[use].second += 1 / volume;
        }
    });
    for (const auto& [node, use] : all) {
        const bool isOnJoint = use % 3 > 0 && shared.findGroup({number, uint32_t(node)}) >= 0; // others lie behind it
        // At a shared node the elements of this mesh alone would give a place that is too far to
        // one side, so the node's own place is taken. Where no element has a volume, nothing is
        // written, which also avoids dividing by zero.
        if (isOnJoint || sums[use].second > 0)
            inside[use / 3].places[use % 3] = float(isOnJoint ? findSteps(use / 3, TripletD(vertices[size_t(node)]))
                                                              : sums[use].first / sums[use].second);
    }
}

// Works in two passes, because the faces of all sides must be known by their nodes before any can
// be matched with its partner. The faces of each mesh are sorted at the end for findFace.
void PeriodicNodes::findFaces(const std::vector<const DomainGeometry*>& meshes, const std::vector<Joint>& joints) {
    using FaceOfSide = std::pair<OuterFaces::Face, std::vector<int>>; // with its nodes
    std::vector<std::vector<FaceOfSide>> ofJoints(joints.size());
    std::vector<std::map<uint64_t, OuterFaces::Face>> byNodes(meshes.size());
    sides_.resize(meshes.size());
    for (size_t i = 0; i < joints.size(); ++i) {
        const uint32_t mesh = joints[i].mesh;
        const NumberedElements elements(*meshes[mesh]);
        forFaces(*meshes[mesh], {joints[i].faceSet},
                 [&](const DomainGeometry::ElementFace& face, std::vector<int> nodes) {
                     const OuterFaces::Face own{elements.numberOf(face.element), face.side};
                     ofJoints[i].emplace_back(own, nodes);
                     sides_[mesh].push_back(makeFaceKey(nodes));
                     byNodes[mesh].emplace(sides_[mesh].back(), own);
                 });
    }
    for (std::vector<uint64_t>& ofMesh : sides_)
        std::ranges::sort(ofMesh);

    faces_.resize(meshes.size());
    for (size_t i = 0; i < joints.size(); ++i) {
        const Joint& joint = joints[i];
        const std::map<int, int> others(joint.nodes.begin(), joint.nodes.end());
        // Leads from the other mesh back to this side. Search has numbered it already, so the
        // count of turns doesn't change here.
        const uint32_t turn = turns_.number(joint.turn.back());
        for (auto& [face, nodes] : ofJoints[i]) {
            // A face with a node that has no partner can't be matched, and at() below would throw
            // for it.
            if (!std::ranges::all_of(nodes, [&](int node) { return others.contains(node); }))
                continue;
            // Once its nodes are replaced by their partners, the face has the key under which the
            // other mesh lists it.
            for (int& node : nodes)
                node = others.at(node);
            if (const auto other = byNodes[joint.otherMesh].find(makeFaceKey(nodes));
                other != byNodes[joint.otherMesh].end())
                faces_[joint.mesh].push_back({face, joint.otherMesh, other->second, turn});
        }
    }
    for (std::vector<Face>& ofMesh : faces_)
        std::ranges::sort(ofMesh, {}, &Face::own);
}

const PeriodicNodes::Face* PeriodicNodes::findFace(size_t mesh, const OuterFaces::Face& face) const {
    if (faces_.empty())
        return nullptr;
    const auto found = std::ranges::lower_bound(faces_[mesh], face, {}, &Face::own);
    return found == faces_[mesh].end() || found->own != face ? nullptr : &*found;
}

// This also holds for faces without a partner, as sides_ takes in each face of the joints before
// they are matched.
bool PeriodicNodes::isSide(size_t mesh, std::vector<int> faceNodes) const {
    return std::ranges::binary_search(sides_[mesh], makeFaceKey(faceNodes));
}

} // namespace yol
