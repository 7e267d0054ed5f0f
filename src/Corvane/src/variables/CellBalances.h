#pragma once

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/OuterFaces.h"

#include <functional>

namespace yol {

// The slopes of a temperature at the sides of solids, from the balances of the cells there. What heat a cell takes in
// from others, and what is made in it, leaves through its open sides; how much is made goes on from the cells farther
// inside. This holds in corners and beside hot spots, too, where the values around tell little of how the field bends,
// and it is exact for what a solver has balanced.
class CellBalances {
  public:
    struct Solid {
        std::function<float(const Shape&)> valueIn;
        std::function<float(const Shape&)> conductivityIn; // empty when it isn't known
        TripletYOLVector* slopes = nullptr;                // at the nodes
    };

    // `solids`: null for other domains. Cells of one material go on beyond the contacts.
    CellBalances(const std::vector<const DomainGeometry*>& solids, const JointFaces& contacts);

    // Corrects the slopes at the nodes on sides, and gives those on the outer faces of each solid. None where the field
    // isn't one of heat in balance, unless the conductivity is known.
    std::vector<TripletYOLVector> extend(const std::vector<Solid>& solids) const;

  private:
    struct Cell {
        uint32_t mesh, element;
        float volume = 0;     // 0 unless all of its faces are known
        uint32_t links = 0;   // the first of them; those of the next cell follow
        bool isSlice = false; // outer on opposite sides, so that it tells no slope between them
    };
    struct Link { // through a face
        uint32_t cell;
        int side;     // of the own element
        Triplet way;  // to the other cell
        Triplet area; // outwards
        float inOwn;  // the part of the way in the own cell
    };
    struct Open { // an outer face through which heat may flow
        uint32_t cell, face;
        Triplet area;
    };
    struct Corner { // of an open face
        uint32_t mesh, node, open;
        auto place() const { return std::pair(mesh, node); }
    };
    struct Gain {
        float net = 0;     // what comes into a cell
        float all = 0;     // what flows through its faces, in or out
        float byNodes = 0; // the part of it that comes from slopes at nodes
    };
    class Builder;

    std::span<const Link> linksOf(size_t cell) const {
        return {links_.data() + cells_[cell].links, links_.data() + cells_[cell + 1].links};
    }
    std::span<const Open> opensOf(size_t cell) const;
    bool isKnown(size_t cell) const { return cells_[cell].volume > 0; }
    // The next cell in the direction of a link; none at the end of the row.
    const Link* findNext(const Link& link) const;

    std::vector<Gain> findGains(const std::vector<Solid>& solids, std::vector<float>& conductivities) const;
    std::vector<char> findBalanced(const std::vector<Gain>& gains) const; // for each mesh
    void goOnInside(std::vector<float>& made) const;
    std::vector<float> findExpected(const std::vector<Solid>& solids, const std::vector<float>& conductivities) const;
    std::vector<float> divide(const std::vector<float>& out, const std::vector<float>& expected) const;
    static void share(double out, std::span<const Open> opens, std::span<float> flows);
    void correctNodes(const std::vector<Solid>& solids, const std::vector<float>& slopes) const;

    std::vector<const DomainGeometry*> meshes_;
    std::vector<Cell> cells_; // those with open faces come first, one more ends them
    std::vector<Link> links_;
    std::vector<Open> opens_;           // by cell
    std::vector<Corner> corners_;       // by node
    size_t atSides_ = 0, balanced_ = 0; // cells with open faces, and with links
};

} // namespace yol
