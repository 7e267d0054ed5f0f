#pragma once

#include "yol/DataHandling/Triplet.h"

#include <vector>

namespace yol {

class Geometry;

// What a contour plot has of lines in one domain.
struct ContourLines {
    const Geometry* lines;
    const std::vector<int>* levelOfSegment;
};

struct ContourLabel {
    size_t part;   // the lines on which it stands
    size_t vertex; // of them
    int level;
    Triplet place;
};
// Where the numbers of contour lines stand: one on each level, as far as there is room, then more on its other long
// lines. The height of a number is given as a part of the plot's size. Places that numbers of other cases have taken
// are left free where the line has room elsewhere.
std::vector<ContourLabel> placeContourLabels(const std::vector<ContourLines>& parts, float textHeight,
                                             const std::vector<Triplet>& taken = {});

} // namespace yol
