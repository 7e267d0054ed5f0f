#pragma once

#include "yol/Geometry/GeomTransformer.h"

#include <string>
#include <vector>

namespace yol {

// How a domain repeats that stands for one passage of a machine, or a few. In the joint with another row, which may
// stand turned against it, the flow beside the one is the flow beside the other, a few passages further on.
struct Passage {
    std::vector<GeomTransformer> ways; // from there to places with the same flow; none where a domain is all there is
    double width = 0;                  // of all its copies: an angle in radians, or a length

    bool isWiderThan(const Passage& other) const { return width > 1.01 * other.width; }
    bool operator==(const Passage&) const = default;
};

// Of domains or copies of them, as their periodic sides tell. What is joined to a passage, vertex to vertex, belongs to
// it.
std::vector<Passage> findPassages(const std::vector<std::string>& domains);

} // namespace yol
