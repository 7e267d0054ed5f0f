#pragma once

#include <vector>

namespace yol {

class Geometry;

// Where the numbers of contour lines stand: in the middle of each line that is long enough to bear one.
struct ContourLabel {
    int level;  // of the line
    int vertex; // of the lines' geometry
};
std::vector<ContourLabel> placeContourLabels(const Geometry& lines, const std::vector<int>& levelOfSegment,
                                             float smallestLength);

} // namespace yol
