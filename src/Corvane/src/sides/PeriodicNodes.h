#pragma once

#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/Turn.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/Geometry/TurnedVectors.h"

#include <cfloat>

namespace yol {

// The turns between the copies of a periodic flow, each once.
class Turns {
  public:
    static constexpr uint32_t none = 0; // of the flow itself

    Turns() = default;
    // Those that lead over the sides, and what makes up the size of the flow.
    Turns(const std::vector<Turn>& overSides, const Extents& box);

    size_t size() const { return all_.size(); }
    const Turn& operator[](uint32_t number) const { return all_[number]; }
    uint32_t number(const Turn& turn); // that of one like it
    uint32_t combine(uint32_t second, uint32_t first);
    // Whether copy after copy leads round an axis and back, rather than along a line or a screw.
    bool closesCircle(uint32_t number) const;

  private:
    double findWay(const Turn& one, const Turn& other) const; // between what they make of the flow

    std::vector<Turn> all_{Turn()};
    std::vector<std::vector<uint32_t>> combined_; // from 1
    std::array<TripletD, 4> places_;
    double close_ = 0;
};

struct PeriodicJoint;

// The nodes on periodic sides, of which each lies in one place with those at the other end once the flow there is
// turned or shifted. All copies of a sector meet at its axis.
class PeriodicNodes {
  public:
    struct Copy {
        SharedNodes::Place node;
        uint32_t turn; // that takes it there
    };

    // None of thin sectors, nor where the sides don't fit together node by node. Nodes in one place get each copy once
    // among them. The last ones are kept while these meshes stay as they are.
    static std::shared_ptr<const PeriodicNodes> find(const std::vector<const DomainGeometry*>& meshes,
                                                     TROVDIImp& results,
                                                     const std::shared_ptr<const SharedNodes>& shared);

    size_t size() const { return nodes_.size(); }
    const SharedNodes::Place& operator[](size_t i) const { return nodes_[i]; } // ascending
    std::span<const Copy> getCopies(size_t i) const {
        return std::span(copies_).subspan(firsts_[i], firsts_[i + 1] - firsts_[i]);
    }
    bool isOnAxis(size_t i) const { return inside_[i].next == onAxis; }
    // A node beside it, within the same mesh; nothing where no face of a side has it, or the sides meet.
    std::optional<SharedNodes::Place> findNextInside(const SharedNodes::Place& node) const {
        const Inside* inside = findInside(node);
        return inside ? std::optional(SharedNodes::Place{node.mesh, uint32_t(inside->next)}) : std::nullopt;
    }
    // That node, and the one straight on from there: -1 where the mesh ends before.
    struct Inside {
        int next, second = -1;
        // Where the means of the elements around the three nodes belong, in steps from the side to the next node.
        std::array<float, 3> places = {0.5f, 1, 2};
    };
    const Inside* findInside(const SharedNodes::Place& node) const { // null as for the next node
        const size_t i = find(node);
        return i == size() || inside_[i].next < 0 ? nullptr : &inside_[i];
    }
    std::span<const Copy> findCopies(const SharedNodes::Place& node) const { // none of others
        const size_t i = find(node);
        return i == size() ? std::span<const Copy>() : getCopies(i);
    }
    const Turns& getTurns() const { return turns_; }
    // Others lead around corners, or on around an axis.
    bool leadsOverSide(uint32_t turn) const { return turn < overSides_; }
    // Whether a variable is the same in all copies, once vectors are turned: an angle isn't, nor is what rises from one
    // to the next. Takes a scalar's values in the meshes that have sides: these tell their size, and has(node).
    template <class Values>
    bool areSame(const Variable& variable, const std::vector<Values>& atNodes) const {
        if (variable.isVector() || isAlongAxes(variable.getName()))
            return variable.isVector() && !isSpread(variable.getName());
        constexpr double small = 0.1; // in parts of the whole range: coarse meshes don't tell the ends more exactly
        constexpr double rounding = 1e-5;
        double steps = 0, sizes = 0, count = 0;
        for (size_t i = 0; i < size(); ++i)
            for (const auto& [node, turn] : getCopies(i)) {
                const Values &own = atNodes[nodes_[i].mesh], &other = atNodes[node.mesh];
                if (!leadsOverSide(turn) || !own.has(nodes_[i].vertex) || !other.has(node.vertex))
                    continue;
                const double value = own[nodes_[i].vertex][0];
                steps += std::abs(value - other[node.vertex][0]);
                sizes += std::abs(value);
                ++count;
            }
        float least = FLT_MAX, most = -FLT_MAX;
        for (const Values& values : atNodes)
            for (size_t node = 0; node < values.size(); ++node)
                if (values.has(node)) {
                    least = std::min(least, values[node][0]);
                    most = std::max(most, values[node][0]);
                }
        return count == 0 || steps <= small * count * (double(most) - least) + rounding * sizes;
    }
    bool hasSides(size_t mesh) const { return !sides_.empty() && !sides_[mesh].empty(); }
    bool isSide(size_t mesh, std::vector<int> faceNodes) const; // a face with a copy of the flow behind it

    struct Face { // the same as another one, once that is turned
        OuterFaces::Face own;
        uint32_t otherMesh;
        OuterFaces::Face other;
        uint32_t turn;
    };
    const Face* findFace(size_t mesh, const OuterFaces::Face& face) const; // null for others

  private:
    static std::shared_ptr<const PeriodicNodes> make(const std::vector<const DomainGeometry*>& meshes,
                                                     TROVDIImp& results, const SharedNodes& shared);

    size_t find(const SharedNodes::Place& node) const { // the number of nodes for others
        const auto found = std::ranges::lower_bound(nodes_, node);
        return found == nodes_.end() || *found != node ? size() : size_t(found - nodes_.begin());
    }
    void findNextInside(const std::vector<const DomainGeometry*>& meshes, size_t mesh, int faceSet);
    void measureInside(const DomainGeometry& mesh, uint32_t number, const SharedNodes& shared);
    void findFaces(const std::vector<const DomainGeometry*>& meshes, const std::vector<PeriodicJoint>& joints);

    static constexpr int unknown = -1, onAxis = -2;
    std::vector<SharedNodes::Place> nodes_;
    std::vector<Inside> inside_;
    std::vector<size_t> firsts_{0};
    std::vector<Copy> copies_;
    Turns turns_;
    size_t overSides_ = 0;
    std::vector<std::vector<uint64_t>> sides_; // the keys of the faces of each mesh, ascending
    std::vector<std::vector<Face>> faces_;     // of each mesh, ascending
};

} // namespace yol
