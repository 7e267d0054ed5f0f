#pragma once

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/OuterFaces.h"

#include <functional>

namespace yol {

// The slopes of a temperature at the sides of a mesh, from the balances of the cells there. What heat a cell takes in
// from others, and what is made in it, leaves through its open faces; how much is made goes on from the cells farther
// inside. This holds in corners and beside hot spots, too, where the values around tell little of how the field bends,
// and it is exact for what a solver has balanced. In a fluid more goes on than that, and from one tetrahedron to the
// next heat flows aslant: there only the faces beside the edges of bodies have their slopes from it.
class CellBalances {
  public:
    struct Domain {
        const DomainGeometry* mesh = nullptr; // null when the domain takes no part
        bool isSolid = false;
        std::vector<int> closed{}; // face sets through which no heat flows, as those of symmetry
        bool operator==(const Domain&) const = default;
    };
    struct Field { // in one domain
        std::function<float(const Shape&)> valueIn;
        std::function<float(const Shape&)> conductivityIn; // empty when it isn't known
        TripletYOLVector* slopes = nullptr;                // at the nodes
    };

    // Cells of one material go on beyond the contacts.
    CellBalances(const std::vector<Domain>& domains, const JointFaces& contacts);

    // Corrects the slopes at the nodes on sides, and gives those on the outer faces of each domain, or none where
    // nothing is corrected. In a solid whose conductivity isn't known the balances must tell that heat only flows
    // through.
    std::vector<TripletYOLVector> extend(const std::vector<Field>& fields) const;

  private:
    struct Cell {
        uint32_t mesh, element;
        float volume = 0;     // 0 unless all of its faces are known
        uint32_t links = 0;   // the first of them; those of the next cell follow
        bool isSlice = false; // outer on opposite sides, so that it tells no slope between them
        bool isTetrahedron = false;
        float sag = 0; // of its layer within it, beside its height
    };
    struct Link {         // through a face
        uint32_t cell;    // the own one where the face is closed: what lies beyond is as in a mirror
        Triplet way;      // to the other cell
        Triplet area;     // outwards
        Triplet toMiddle; // of the face
        float inOwn;      // the part of the way in the own cell
    };
    struct Open { // an outer face through which heat may flow
        uint32_t cell, face;
        uint32_t facing;   // another one, of the solid that it touches
        bool isBesideEdge; // of a body, or of a hole
        Triplet area;
        Triplet toFace; // from the middle of the cell
    };
    struct Corner { // of an open face, or of a closed one: these are counted on
        uint32_t mesh, node, open;
        auto place() const { return std::pair(mesh, node); }
    };
    struct Teller {            // of what is made in a cell at a side
        uint32_t cell, before; // the latter farther inside
        float ratio;           // of the ways
    };
    struct Inside { // the cells
        std::vector<float> values, conductivities;
        std::vector<Triplet> slopes;
        bool isToMiddle = false; // whether the heat through a face is that in its middle, not where the way meets it
    };
    struct Flow { // into a cell, through a face
        float heat = 0;
        float toFace = 0; // how the value changes on the way there
    };
    struct Gain {
        float net = 0; // what comes into a cell
        float all = 0; // what flows through its faces, in or out
    };
    struct Told {
        std::vector<float> slopes;      // outwards, at the open faces
        std::vector<double> unevenness; // of what is made inside each domain
    };
    class Builder;

    std::span<const Link> linksOf(size_t cell) const {
        return {links_.data() + cells_[cell].links, links_.data() + cells_[cell + 1].links};
    }
    std::span<const Open> opensOf(size_t cell) const;
    bool isKnown(size_t cell) const { return cells_[cell].volume > 0; }
    // Whether it touches another solid, and the conductivities of both are known: then one tells what heat flows into
    // the other.
    bool isComparable(const Open& open, const std::vector<Field>& fields) const;
    // The next cell in the direction of a link; none at the end of the row.
    const Link* findNext(const Link& link) const;

    std::vector<Triplet> findNormals(size_t cell) const;
    void findTellers();
    void findBent();
    std::vector<double> takeEven(const std::vector<Field>& fields, const std::vector<Gain>& gains,
                                 std::vector<float>& made) const;
    Inside readInside(const std::vector<Field>& fields) const;
    static Triplet findWayToFace(const Inside& inside, const Link& link) {
        return inside.isToMiddle ? link.toMiddle : link.way * link.inOwn;
    }
    static Flow findFlow(const Inside& inside, size_t cell, const Link& link);
    std::vector<Gain> findGains(const Inside& inside) const;
    void fitInside(Inside& inside, const std::vector<float>& slopes) const;
    std::vector<char> findBalanced(const std::vector<Gain>& gains) const; // for each domain
    void goOnInside(std::vector<float>& made) const;
    std::vector<float> findExpected(const std::vector<Field>& fields, const std::vector<float>& conductivities) const;
    std::vector<float> divide(const std::vector<float>& out, const std::vector<float>& expected,
                              const std::vector<Field>& fields) const;
    static void share(double out, std::span<const Open> opens, std::span<float> flows, const auto& isTold);
    bool learnFromFacing(const std::vector<float>& flows, const std::vector<Gain>& gains,
                         const std::vector<Field>& fields, std::vector<float>& made) const;
    std::vector<float> findSlopes(const std::vector<Field>& fields) const;
    Told findSlopes(const std::vector<Field>& fields, const Inside& inside, const std::vector<float>& expected) const;
    void correctNodes(const std::vector<Field>& fields, const std::vector<float>& slopes) const;

    std::vector<Domain> domains_;
    std::vector<Cell> cells_; // those with open faces come first, one more ends them
    std::vector<Link> links_;
    std::vector<Open> opens_;     // by cell
    std::vector<Teller> tellers_; // by cell
    std::vector<size_t> firstTellers_;
    std::vector<Triplet> closed_;       // the areas of the faces through which nothing flows
    std::vector<Corner> corners_;       // by node
    size_t atSides_ = 0, balanced_ = 0; // cells with open faces, and with links
    bool isAslant_ = false;             // whether some cells don't face each other squarely
};

} // namespace yol
