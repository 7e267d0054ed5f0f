#pragma once

#include "Corvane/src/gradients/CellFlows.h"

#include <cmath>

namespace yol {

// What flows out through each open face, by its area, from what leaves the whole cell. In an edge it is what goes into
// the solid beyond, or goes on from the cells beside it on each side. Where hardly any is left beside what flows
// through a cell, its outer faces are insulated.
class DividedOutflows {
  public:
    // How it is shared out among the faces of a cell. It follows from the heat that flows there, but changes by leaps:
    // it is held while the slopes settle.
    struct Held {
        std::vector<float> flows;   // outwards, by the area, as they were found
        std::vector<float> weights; // of the faces
    };
    struct Known {
        const std::vector<float>& out; // of each cell; unknown where its balance doesn't tell it
        const std::vector<CellFlows::Gain>& gains;
        const std::vector<float>& intoSolids; // as far as that is known
        const std::vector<float>& expected;   // where nothing else tells it
        const std::vector<float>& made;       // in the joints
    };

    static std::vector<float> find(const SideCells& sides, const Known& known, const Held* held);

  private:
    using Open = SideCells::Open;

    DividedOutflows(const SideCells& sides, const Known& known, const Held* held)
        : sides_(sides), known_(known), held_(held), flows_(known.intoSolids) {}

    size_t numberOf(const Open& open) const { return size_t(&open - sides_.opens.data()); }
    float getMade(size_t open) const { return std::isnan(known_.intoSolids[open]) ? known_.made[open] : 0; }
    // Whether it touches another solid, and the conductivities of both are known: then one tells what heat flows into
    // the other.
    bool isComparable(const Open& open) const;
    bool goesOn(const SideCells::Row& row) const;
    float findTold(const Open& open) const;           // by the solid beyond
    float findFromFaces(const Open& open) const;      // beside it, in a mesh whose faces meet
    float findFromCells(const Open& open) const;      // else
    float findBesideOrBeyond(const Open& open) const; // unknown until these know it
    void divide(size_t cell, int step, std::span<float> own) const;
    void shareRest(size_t cell, std::span<float> own) const;

    const SideCells& sides_;
    const Known& known_;
    const Held* held_;
    std::vector<float> flows_; // as far as they have been found
};

} // namespace yol
