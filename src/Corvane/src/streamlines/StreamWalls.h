#pragma once

#include "yol/Geometry/BoxTree.h"

#include <optional>

namespace yol {

class Geometry;

// The boundaries of one domain through which no line passes. A step may be longer than a wall is thick: a fence, a
// sail, a thin roof. Both of its ends then lie in the flow, but no way leads from one to the other. Many lines may ask
// at once.
class StreamWalls {
  public:
    explicit StreamWalls(std::vector<const Geometry*> walls); // they must outlive this, and face out of the flow
    StreamWalls(const StreamWalls&) = delete;
    StreamWalls& operator=(const StreamWalls&) = delete;

    // Whether the straight way enters a wall and leaves it on the other side. As chords do, it may cut off a bend of a
    // wall, and so much of a corner as the slack. It may also end on a wall, but not on a sheet without thickness: from
    // there, both sides are open.
    bool areBetween(const TripletD& from, const TripletD& to, double slack) const;

  private:
    std::vector<const Geometry*> walls_;
    std::vector<double> reaches_; // how far from its faces each of them may be touched
    TripletYOLVector corners_;    // two for each of them
    ShapeSet boxes_;              // between these
    std::optional<BoxTree> tree_;
};

} // namespace yol
