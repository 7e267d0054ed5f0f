#pragma once

#include "Corvane/src/store/SharedNodes.h"

#include <functional>

namespace yol {

// A domain with values in its elements.
struct ValuedDomain {
    const DomainGeometry* mesh = nullptr; // null when the domain takes no part
    TripletYOLVector* slopes = nullptr;   // at the nodes
    std::function<float(const Shape&)> valueIn;
    bool isPlate = false; // a single element thick: nothing in it tells the slope across
};

// What touches a plate tells the value on its sides, whatever each is made of. Returns which plates have their slopes
// now.
std::vector<char> takeSlopesAcrossPlates(const std::vector<ValuedDomain>& domains, const SharedNodes& shared);

} // namespace yol
