#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataHandling/WeightedSum.h"

#include <optional>
#include <span>

namespace yol {

class ScalarVariable;
class TROVDIImp;
class Variable;

// What solvers write where a wall's quantity has no value: 0, what rounding leaves of it, or -1.
class NoValue {
  public:
    explicit NoValue(const std::string& variable);
    void add(const Triplet& value, bool isInside); // all that the domain has; -1 counts if it stands inside, too
    bool is(const Triplet& value) const { return value.length() <= least_ || (isMarked_ && isMark(value)); }
    // As that of a wall. 0 K tells that the solver had no temperature for it; other quantities are 0 where it has none.
    Triplet read(const Triplet& value) const {
        return !is(value) ? value : isTemperature_ ? Triplet::undefined() : Triplet();
    }
    static bool isMark(const Triplet& value) { return value == Triplet(-1, 0, 0) || value == Triplet(-1, -1, -1); }

  private:
    float least_ = 0;
    bool isMarked_ = false, isTemperature_;
};

// Solvers write what belongs to a wall, such as its heat flux, into the cells behind its faces, and 0 into all others.
// A node on a wall has the mean of the former alone, whichever others touch it. So it does at an edge with a wall that
// has none, as an insulated one or one without friction.
//
// Some names tell what belongs to walls. Of all others the values do, where cells beside walls have some and no other
// cell does: what flows with the fluid is found farther inside, too, after the first moments.
class WallCells {
  public:
    // None for other variables, and where one of such a name fills the domain.
    static std::optional<WallCells> find(const DomainGeometry& mesh, const Variable& variable, TROVDIImp& results);

    // Whether cells without a value show that it belongs to walls. Where each cell lies at one, as in a narrow gap, a
    // variable that fills the domain, or the gap alone, looks the same.
    bool areCertain() const { return areCertain_; }
    const std::vector<int>& getWalls() const { return walls_; } // face sets that have values
    const NoValue& getNoValue() const { return noValue_; }
    // Whether cells at a wall tell what it has there.
    bool isOnWall(size_t node) const { return !isOnWall_.empty() && isOnWall_[node]; }
    // Gives the nodes that other cells touch, too, the mean at the wall, for the weight of its cells. Where all cells
    // lie at the wall, as in prisms and hexahedra, the nodes keep theirs.
    void correct(const DomainGeometry& mesh, const Variable& variable, SharedArray<WeightedMean>& means);

  private:
    explicit WallCells(const NoValue& noValue) : noValue_(noValue) {}

    struct Corner { // of a wall's face
        uint32_t node, element;
        Triplet value, area; // of the element and of the face
        float share;         // of the element among all around the node
        bool isOfBareWall;   // most of which has no value
    };

    template <class F>
    void forNodes(F visit) const; // with their corners, once these are in order
    static bool isBareBeside(const Corner& corner, std::span<const Corner> ofNode);
    void leaveOutWholeNodes(const SharedArray<uint32_t>& elementsAround);

    NoValue noValue_;
    std::vector<int> walls_;
    std::vector<bool> isOnWall_; // each node; empty for none
    std::vector<Corner> corners_;
    bool areCertain_ = false;
};

// The same for a scalar at the vertices.
struct WallNodes {
    std::vector<int> walls; // face sets that have values
    NoValue noValue;

    // None when it belongs to no walls.
    static std::optional<WallNodes> find(const DomainGeometry& mesh, const ScalarVariable& variable,
                                         TROVDIImp& results);
};

} // namespace yol
