#pragma once

#include "Corvane/src/sides/SharedNodes.h"

#include <functional>

namespace yol {

// A node of a plate that lies on an element of another domain, whose nodes are elsewhere.
struct TouchedElement {
    int node;
    size_t domain;
    Shape element;
    TripletD centre;
    std::vector<float> weights; // of the element's nodes at that place
};
// Of all other meshes. `matching`: nodes that need none, ascending.
std::vector<TouchedElement> findTouchedElements(const DomainGeometry& plate, const std::vector<DomainGeometry*>& meshes,
                                                const std::vector<int>& matching);

// A domain with values in its elements.
struct ValuedDomain {
    const DomainGeometry* mesh = nullptr; // null when the domain takes no part
    TripletYOLVector* slopes = nullptr;   // at the nodes
    std::function<float(const Shape&)> valueIn;
    bool isPlate = false; // a single element thick: nothing in it tells the slope across
    std::vector<TouchedElement> touched;
};

// What touches a plate tells the value on its sides, whatever each is made of. Returns which plates have their slopes
// now.
std::vector<char> takeSlopesAcrossPlates(const std::vector<ValuedDomain>& domains, const SharedNodes& shared);

} // namespace yol
