#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <string>

namespace yol {

class Geometry;

// The names of what makes up a flow. The last may be empty.
struct FlowVariables {
    std::string density, velocity, volumeFraction;
};

// Solvers conserve the flow at their nodes or in their elements. Between these it is the mean of their flows, not the
// product of a mean density and a mean velocity: in a shock, where both change at once, that is up to a quarter too
// much.
//
// Returns how much more flows at each point of a cut than that product, in kg/(m^2 s) along each axis. It is 0 where
// density and volume fraction are constant. Empty for points that aren't made of a mesh's nodes.
TripletYOLVector getFlowBetweenNodes(const Geometry& cut, const FlowVariables& names);

// The same for faces with values of their own. Those of a boundary that is a joint have the means of the elements on
// both sides, those of a plane the values of elements, brought to their places. Empty where both are the same.
TripletYOLVector getFlowThroughFaces(const Geometry& surface, const FlowVariables& names);

} // namespace yol
