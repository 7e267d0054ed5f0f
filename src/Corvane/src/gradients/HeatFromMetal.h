#pragma once

#include "Corvane/src/gradients/GradientsOfHeat.h"

#include <map>

namespace yol {

// What metal tells of the heat that a flow takes from it through a face.
enum class HeatFromMetal : char {
    none,    // there is no metal
    unknown, // nothing tells how much it conducts
    same,    // the flow's cells agree with what it tells
    unsure,  // it conducts less than the flow would at rest: there is a coat, or heat made at the wall
    carried, // it conducts more, and eddies of the flow carry that
    other    // it conducts more, and nothing tells of eddies: the rest may be radiation
};
// By the variable of which a gradient has been made, on the outer faces of a mesh, which keeps it.
using HeatFromMetalByVariable = std::map<std::string, std::vector<HeatFromMetal>>;

// Whether a gradient in a flow needs that in the metal beside it.
bool mayTakeHeatFromMetal(const std::string& variable, const TROVDIImp& results);

// Corrects the slopes of a temperature where flows touch metal, once those in the metal are known: a flow takes what
// heat the metal conducts to it, or gives that.
void takeHeatFromMetal(const GradientTask& task, Gradients& gradients);

} // namespace yol
