#pragma once

#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/Revolution.h"
#include "Corvane/src/store/DomainGeometry.h"

#include <functional>
#include <span>

namespace yol {

// What passes outer faces, as far as the cells behind them tell: whatever comes into these through their other sides
// leaves there. Beside a sharp edge, or where an even flow enters between walls, the velocity changes within the first
// cells, and doesn't tell by itself how it goes on to the faces.
class CellsBehindFaces {
  public:
    using Face = OuterFaces::Face;
    using IsClosed = std::function<bool(const Face&)>;
    // `depth`: of the rows behind the faces. `isClosed`: tells of outer sides that nothing passes; none: of no side.
    // `shape`: for which all areas count.
    CellsBehindFaces(const Geometry& mesh, const std::vector<Face>& faces, size_t depth = 1,
                     const IsClosed& isClosed = nullptr, const Revolution& shape = {});

    // The closed sides of the row behind a face.
    std::span<const Face> getWalls(size_t face) const {
        return std::span(walls_).subspan(rows_[face].firstWall, rows_[face + 1].firstWall - rows_[face].firstWall);
    }
    // Those whose velocities tell, for all faces.
    const std::vector<int>& getElements() const { return elements_; }
    struct Flow {
        double through;  // the face, outwards, while all walls stand still
        double sideways; // out of the row behind it
    };
    // By the velocities in the elements above. Not numbers where there is no such row, or where more than this part of
    // the flow may pass further outer sides of the cells.
    Flow findFlow(size_t face, std::span<const TripletD> velocities, double mostElsewhere) const;

  private:
    struct Row {
        size_t firstElement, firstOpen, firstWall; // their ends are the next row's
        size_t firstAhead = 0;                     // of the elements: those at the side where the row goes on
        TripletD area{};                           // of the face
    };
    struct Open {
        size_t element; // position in the list
        TripletD area;
    };

    void addSide(const EndOfRow& side, size_t own, const Geometry& mesh, const ElementsAround& around,
                 const IsClosed& isClosed, bool isAhead, const Revolution& shape);

    std::vector<Row> rows_; // and an end
    std::vector<int> elements_;
    std::vector<TripletD> areas_; // of the sides between cells, outwards, as far as the velocity of each element counts
    std::vector<Open> opens_;
    std::vector<Face> walls_;
};

// Whether the outside of the mesh goes on beside some outer faces as they lie themselves, and nothing passes it there:
// so it is in the wall of a vessel, but not at the end of a duct.
bool lieInWall(const Geometry& mesh, const std::vector<CellsBehindFaces::Face>& faces,
               const std::function<bool(const CellsBehindFaces::Face&)>& isPassed);

} // namespace yol
