#pragma once

#include "Corvane/src/gradients/CellFlows.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/UnlikeFlows.h"

#include <functional>

namespace yol {

// A temperature in the cells of a flow, and what is known of its slopes.
struct TemperatureInFlow {
    const DomainGeometry* mesh = nullptr; // null when nothing tells what heat flows there
    std::function<float(const Shape&)> valueIn, conductivityIn;
    TripletYOLVector *atNodes = nullptr, *onFaces = nullptr; // the slopes; the latter on outer faces, or none yet
    // What the next cells conduct into the one behind each outer face; none where nothing tells it.
    const std::vector<CellFlows::Gain>* gains = nullptr;
};

// The layers in which the temperature changes where flows touch, such as water and oil, are often thinner than the
// cells. So the slopes across the joint lead from the middles of its cells to the temperature there, with which as much
// heat leaves the one flow as enters the other. Where their own cells tell more than that, as in a liquid whose surface
// evaporates, is heated by flames or lies under turbulent air, the liquid keeps the slopes of its own cells. The gas
// conducts to a surface as warm as these tell, or its eddies carry on the liquid's heat. `pairs`: of these flows.
void joinSlopes(const std::vector<TemperatureInFlow>& flows, const UnlikeFlows::Pairs& pairs,
                const JointFaces& contacts, const TROVDIImp& results);

} // namespace yol
