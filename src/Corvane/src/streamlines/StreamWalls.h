#pragma once

#include "yol/Geometry/BoxTree.h"

#include <optional>

namespace yol {

class Geometry;

// The walls of one domain. A step of a line may be longer than a wall is thick: a fence, a sail, a thin roof. Both of
// its ends then lie in the flow, but no way leads from one to the other. Many lines may ask at once.
class StreamWalls {
  public:
    explicit StreamWalls(std::vector<const Geometry*> walls); // they must outlive this
    StreamWalls(const StreamWalls&) = delete;
    StreamWalls& operator=(const StreamWalls&) = delete;

    // Whether the straight way enters a wall and leaves it on the other side. It may cut off a corner or a bend of one,
    // as chords do. isFromWall: where it begins is no matter.
    bool areBetween(const TripletD& from, const TripletD& to, bool isFromWall) const;

  private:
    std::vector<const Geometry*> walls_;
    TripletYOLVector corners_; // two for each of them
    ShapeSet boxes_;           // between these
    std::optional<BoxTree> tree_;
};

} // namespace yol
