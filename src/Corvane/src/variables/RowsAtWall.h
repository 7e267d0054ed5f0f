#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/variables/BodyMotion.h"

#include <functional>
#include <optional>

namespace yol {

class ElementsAround;
struct EndOfRow;

// Cells that lie one behind the other, from places spread over a wall into the flow. How their velocities go on to the
// wall tells whether the flow sticks to it.
class RowsAtWall {
  public:
    // `walls`: the face sets of each.
    static std::vector<RowsAtWall> find(const DomainGeometry& mesh, const std::vector<std::vector<int>>& walls);

    struct Contact {
        bool sticks = false; // to a wall at rest, as far as the cells can tell
        double speed = 0;    // that the flow still seems to have on the wall
        // Of a wall that moves as one body, as a lid, a belt or a shaft does.
        std::optional<MeanMotion> motion{};
    };
    // `velocityIn`: not a number where there is none.
    using VelocityReader = std::function<TripletD(const Shape& cell, const TripletD& place)>;
    Contact findContact(const VelocityReader& velocityIn) const;

    static constexpr size_t longest = 6; // cells in a row

  private:
    struct Cell {
        uint32_t number;
        double depth;
        TripletD place;
        TripletD aside; // of the row: between tetrahedra that leans one way or the other
    };
    struct Row {
        TripletD end, inwards; // the middle of the wall's face, and the way from there, of length 1
        double area = 0;       // of the face
        std::vector<Cell> cells{};
    };
    explicit RowsAtWall(const DomainGeometry& mesh) : elements_(mesh) {}
    TripletD findSpinBeside(const VelocityReader& velocityIn) const;
    Row findRow(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices,
                const ElementsAround& around) const;
    static EndOfRow findNextInwards(const EndOfRow& last, const TripletD& inwards, const TripletYOLVector& vertices,
                                    const ElementsAround& around, const TripletD& start, TripletD& way);

    NumberedElements elements_;
    std::vector<Row> rows_;
};

} // namespace yol
