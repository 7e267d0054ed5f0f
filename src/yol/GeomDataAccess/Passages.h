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
    double period = 0;                 // the same for the domain alone
    bool turns = false;
    Triplet from{}, along{}; // the axis, or the way to the next place

    // Moves by an angle or a length. The ways lead one period on and back, then two …
    GeomTransformer moveBy(double length) const;
    double getLength(size_t way) const { return (way % 2 == 0 ? 1 : -1) * double(way / 2 + 1) * period; }
    double findLength(const Triplet& start, const Triplet& end) const; // from one place to that abreast of the other

    bool isWiderThan(const Passage& other) const { return width > 1.01 * other.width; }
    bool operator==(const Passage&) const = default;
};

// Of domains or copies of them, as their periodic sides tell. What is joined to a passage, vertex to vertex, belongs to
// it.
std::vector<Passage> findPassages(const std::vector<std::string>& domains);

} // namespace yol
