#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/NumberedElements.h"

#include <functional>
#include <optional>

namespace yol {

class ElementsAround;
struct EndOfRow;

// Cells that lie one behind the other, from places spread over a wall into the flow. How their velocities go on to the
// wall tells whether the flow sticks to it.
class RowsAtWall {
  public:
    RowsAtWall(const DomainGeometry& mesh, const std::vector<DomainGeometry::ElementFace>& faces);

    // How fast the flow seems to be on the wall. Nothing unless it sticks to most of that, as far as the cells can tell.
    // `velocityIn`: as seen from the wall; not a number: there is none.
    using VelocityReader = std::function<TripletD(const Shape& cell, const TripletD& place)>;
    std::optional<double> findSlip(const VelocityReader& velocityIn) const;

  private:
    static constexpr size_t longest = 6;
    struct Cell {
        uint32_t number;
        double depth;
        TripletD place;
    };
    struct Row {
        double area = 0; // of the face at its end
        std::vector<Cell> cells{};
    };
    Row findRow(const DomainGeometry::ElementFace& face, const TripletYOLVector& vertices,
                const ElementsAround& around) const;
    static EndOfRow findNextInwards(const EndOfRow& last, const TripletD& inwards, const TripletYOLVector& vertices,
                                    const ElementsAround& around, const TripletD& start, TripletD& way);

    NumberedElements elements_;
    std::vector<Row> rows_;
};

} // namespace yol
