#pragma once

#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/ElementWeights.h"
#include "Corvane/src/sides/OuterFaces.h"

namespace yol {

// How the temperature of a solid goes on from its cells to a wall. What a solid makes in its last cell, or what comes
// there from the cells beside it, passes the wall as well: so more or less flows through that than comes from the cell
// before. Solvers take all of it to flow on the last half cell.
class ConductionToWall {
  public:
    using Face = OuterFaces::Face;
    ConductionToWall(const DomainGeometry& mesh, const std::vector<Face>& faces);

    // How much more the temperature in the middle of a face is than by its slope in the cell, which leads to the one
    // before. `face`: its number among those above. 0 where fewer than three layers of cells lie behind it, and where
    // cells in no rows conduct differently.
    double findBend(size_t face, const ElementValues& temperatures, const ConductivityOfDomain& conductivities,
                    const Triplet& slope) const;
    bool tellsBend(size_t face) const; // by enough layers

  private:
    struct Beside { // a cell on the same side of another one's row
        uint32_t element = 0;
        Triplet opening; // through which heat comes, by the way: for a conductivity along each axis
    };
    struct Besides {
        std::array<Beside, 4> cells{};
        size_t count = 0;
    };
    struct Cell { // in a row behind a face
        uint32_t element = 0;
        Triplet way;                   // to its middle, from the face
        float toWall = 0, inwards = 0; // from its middle to both of its sides in the row
        float area = 0;                // of the one towards the wall
        float volume = 0;
    };
    struct Row {
        uint32_t element;                 // the first
        Triplet way, outwards;            // to its middle; the latter of length 1
        std::array<Cell, 3> cells{};      // from the face on
        std::array<Besides, 2> besides{}; // the first of these
        size_t count = 0;
        bool isWhole() const { return count == cells.size(); }
    };

    static Row findRow(const DomainGeometry& mesh, const ElementsAround& around, const Face& face);
    static Besides findBesides(const DomainGeometry& mesh, const ElementsAround& around, const EndOfRow& end,
                               int behind);
    static void addWeights(const DomainGeometry& mesh, const ElementsAround& around, const Face& face,
                           ElementWeights& weights);
    double findHeatFromBesides(const Row& row, size_t cell, const ElementValues& temperatures,
                               const ConductivityOfDomain& conductivities) const;
    double findBendInRow(const Row& row, const ElementValues& temperatures, const ConductivityOfDomain& conductivities,
                         const Triplet& slope) const;
    double findBendAround(size_t face, const ElementValues& temperatures, const ConductivityOfDomain& conductivities,
                          const Triplet& slope) const;

    NumberedElements elements_;
    std::vector<Row> rows_; // of the faces
    ElementWeights around_; // of the change from the element to the face where there is no whole row
};

} // namespace yol
