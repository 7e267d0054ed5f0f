#pragma once

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/Revolution.h"

namespace yol {

// The cells at the sides of meshes and some rows inwards, and the faces through which heat flows: from one cell to the
// next, also beyond contacts and periodic sides, and out of them.
class SideCells {
  public:
    static constexpr uint32_t none = UINT32_MAX;

    struct Domain {
        const DomainGeometry* mesh = nullptr; // null when the domain takes no part
        bool isSolid = false;
        std::vector<int> closed{};    // face sets through which no heat flows, as those of symmetry
        bool hasConductivity = false; // in its cells
        bool isSlice = false;         // a single layer of cells, through the ends of which nothing flows
        std::vector<int> walls{};     // face sets that the results call so, or joints
        Revolution shape{};           // for which areas and volumes count
        bool operator==(const Domain&) const = default;
    };
    struct Cell {
        uint32_t mesh, element;
        float volume = 0;     // 0 unless all of its faces are known
        uint32_t links = 0;   // the first of them; those of the next cell follow
        bool isSlice = false; // outer on opposite sides, so that it tells no slope between them
        bool isTetrahedron = false;
        bool isSplit = false; // not a hexahedron: several of them take the place of one
        bool isBent = false;  // by much of its height, or very flat: its nodes tell its slope best
    };
    struct Link {                    // through a face
        uint32_t cell;               // the own one where the face is closed: what lies beyond is as in a mirror
        Triplet way;                 // to the other cell
        Triplet area;                // outwards
        Triplet toMiddle;            // of the face
        float inOwn;                 // the part of the way in the own cell
        uint32_t turn = Turns::none; // that takes the other cell there
        bool isThrough() const { return inOwn > 0 && inOwn < 1; } // whether the face lies between the cells
        // Whether the way runs nearly along the face.
        bool isGrazing() const { return cosine(way, area) < 0.3f; }
        bool runsAslant() const { return cosine(way, area) < 0.999f; }

        // Without the number of the cell. `part`: of the face.
        static Link make(const TripletD& way, const TripletD& toFace, const TripletD& area, double part) {
            return {none, Triplet(way), Triplet(area * part), Triplet(toFace), float(toFace.dot(area) / way.dot(area))};
        }
    };
    struct Sideways {
        uint32_t cell; // which the link leaves
        Link link;
    };
    struct Open { // an outer face through which heat may flow
        uint32_t cell, face;
        uint32_t facing;   // another one, of the solid that it touches
        int faceSet;       // what flows through a side may change from one to the next
        bool isBesideEdge; // of a body, or of a hole
        Triplet area;
        Triplet toMiddle;
        float size;              // of the area, beside that in the mesh: see Revolution
        uint32_t intoSolids = 0; // the first of those links; those of the next one follow
        uint32_t joint = none;   // where it has such links: the same on both sides
        uint32_t beyond = none;  // `facing`, or the next one behind layers of a single cell, which have none themselves
        uint32_t sideways = 0;   // the first of the links in these layers; those of the next one follow
    };
    // The free outer faces of cells that reach from one side of a solid to the other: nothing inside tells the slope
    // between these sides. By their numbers, ascending.
    struct SingleCells {
        std::vector<uint32_t> ofFins;  // both sides; these and the next ones aren't open
        std::vector<uint32_t> ofCoats; // the side opposite to another solid
        std::vector<uint32_t> ofRims;  // beside two others
        bool empty() const { return ofFins.empty() && ofCoats.empty() && ofRims.empty(); }
    };
    struct Corner { // of an open face, or of a closed one: these are counted on
        uint32_t mesh, node, open;
        auto place() const { return std::pair(mesh, node); }
    };
    struct Row {                // of open faces along one side
        uint32_t first, second; // the next two beyond one that isn't told; the latter may be missing
        float way, wayOn;       // between the cells: to the first of them, and on to the second
    };
    struct Teller {            // of what is made in a cell at a side
        uint32_t cell, before; // the latter farther inside, or the same
        float ratio;           // of the ways
    };

    // `contacts`: of one material. `solids`: also of others. `periodic`: where the field goes on as at the other end.
    SideCells(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
              std::shared_ptr<const PeriodicNodes> periodic);

    std::span<const Link> linksOf(size_t cell) const {
        return {links.data() + cells[cell].links, links.data() + cells[cell + 1].links};
    }
    std::span<const Open> opensOf(size_t cell) const {
        if (cell >= atSides)
            return {};
        return {opens.data() + firstOpens[cell], opens.data() + firstOpens[cell + 1]};
    }
    // Whether an open face lies on another, and the cells behind both have no further ones: then each balance tells
    // what flows there.
    bool isToldOnBothSides(const Open& open) const {
        return open.facing != none && opensOf(open.cell).size() == 1 && opensOf(opens[open.facing].cell).size() == 1;
    }
    // Through an open face into the solids that it touches; none unless all conductivities are known.
    std::span<const Link> linksIntoSolids(size_t open) const {
        const size_t end = open + 1 < opens.size() ? opens[open + 1].intoSolids : intoSolids.size();
        return {intoSolids.data() + opens[open].intoSolids, intoSolids.data() + end};
    }
    // From the cells of the layers between an open face and the next one, to those beside them.
    std::span<const Sideways> sidewaysBehind(size_t open) const {
        const size_t end = open + 1 < opens.size() ? opens[open + 1].sideways : sideways.size();
        return {sideways.data() + opens[open].sideways, sideways.data() + end};
    }
    // Those around an open face on the same side, when its cell lies in an edge and is split: few of the next cells
    // have a face there.
    std::span<const uint32_t> besidesOf(const Open& open) const {
        const size_t i = size_t(&open - opens.data());
        return {besides.data() + firstBesides[i], besides.data() + firstBesides[i + 1]};
    }
    // From an open face into the next cells, when its own one has others; none where there are any of the above.
    std::span<const Row> rowsFrom(const Open& open) const {
        const size_t i = size_t(&open - opens.data());
        return {rows.data() + firstRows[i], rows.data() + firstRows[i + 1]};
    }
    std::span<const Teller> tellersOf(size_t cell) const {
        return {tellers.data() + firstTellers[cell], tellers.data() + firstTellers[cell + 1]};
    }
    bool isKnown(size_t cell) const { return cells[cell].volume > 0; }
    // The next cell in the direction of a link; none at the end of the row.
    const Link* findNext(const Link& link) const;
    // A direction here, as the cell at the end of a link has it, and one there as it is here.
    Triplet turnInto(const Link& link, const Triplet& here) const {
        return link.turn == Turns::none ? here : periodic->getTurns()[link.turn].back().value(here);
    }
    TripletD turnFrom(const Link& link, const TripletD& there) const {
        return link.turn == Turns::none ? there : periodic->getTurns()[link.turn].direction(there);
    }

    static constexpr float sameSide = 0.7f, alike = 0.9f; // cosines of directions
    static float cosine(const Triplet& a, const Triplet& b);
    // How deep a layer that is bent from one cell to the next lies within its chord there. `bend`: the cosine.
    static float findSag(float way, float bend);
    static constexpr float flat = 0.25f; // the sag of a layer beside its height
    // For slopes that are fitted to the values in the next cells: flat prisms tell those across them by ways that run
    // nearly along them.
    static constexpr double flattest = 1e-10;

    std::shared_ptr<const PeriodicNodes> periodic;
    std::vector<Domain> domains;
    std::vector<Cell> cells; // those with open faces come first, one more ends them
    std::vector<Link> links;
    std::vector<Open> opens;          // by cell
    std::vector<Link> intoSolids;     // by open face
    std::vector<Sideways> sideways;   // by open face
    std::vector<char> areMatched;     // by the number of a joint: whether its faces meet one to one
    std::vector<Triplet> closed;      // the areas of the faces through which nothing flows
    std::vector<SingleCells> singles; // by domain
    std::vector<Corner> corners;      // by node
    std::vector<uint32_t> inEdges;    // the cells with several open faces
    // By domain, the same number for all blocks of a body; none where each of them has cells inside.
    std::vector<uint32_t> bodies;
    size_t atSides = 0, balanced = 0; // cells with open faces, and with links
    bool isAslant = false;            // whether some cells don't face each other squarely

  private:
    class Builder;

    std::vector<Triplet> findNormals(size_t cell) const; // outwards, as long as the areas
    bool standsAlike(size_t cell, const std::vector<Triplet>& normals) const;
    std::vector<Teller> findTellersOf(size_t cell, bool isThin) const;
    void findTellers();
    void findBodies();
    void findBesides();
    uint32_t findBeside(const Open& open, uint32_t cell, const Triplet& area) const;
    std::vector<Row> findRowsFrom(const Open& open) const;
    void findRows();
    void findBent();

    std::vector<uint32_t> firstOpens; // by cell
    std::vector<Teller> tellers;      // by cell
    std::vector<size_t> firstTellers;
    std::vector<uint32_t> besides; // by open face
    std::vector<size_t> firstBesides;
    std::vector<Row> rows; // by open face
    std::vector<size_t> firstRows;
};

} // namespace yol
