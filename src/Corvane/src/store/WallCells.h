#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataHandling/WeightedSum.h"

#include <optional>
#include <span>

namespace yol {

class TROVDIImp;
class Variable;

// Solvers write what belongs to a wall, such as its heat flux, into the cells behind its faces, and 0 into all others.
// A node on a wall has the mean of the former alone, whichever others touch it. So it does at an edge with a wall that
// has none, as an insulated one or one without friction.
class WallCells {
  public:
    // None for other variables, and where one of the same name fills the domain.
    static std::optional<WallCells> find(const DomainGeometry& mesh, const Variable& variable, TROVDIImp& results);

    // Whether cells without a value show that it belongs to walls. Where each cell lies at one, as in a narrow gap, a
    // variable that fills the domain looks the same.
    bool areCertain() const { return areCertain_; }
    // Whether cells at a wall tell what it has there.
    bool isOnWall(size_t node) const { return !isOnWall_.empty() && isOnWall_[node]; }
    // Gives the nodes that other cells touch, too, the mean at the wall, for the weight of its cells. Where all cells
    // lie at the wall, as in prisms and hexahedra, the nodes keep theirs.
    void correct(const DomainGeometry& mesh, const Variable& variable, SharedArray<WeightedMean>& means);

  private:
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

    std::vector<bool> isOnWall_; // each node; empty for none
    std::vector<Corner> corners_;
    bool areCertain_ = false;
};

} // namespace yol
