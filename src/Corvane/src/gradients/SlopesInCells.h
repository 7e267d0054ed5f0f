#pragma once

#include "Corvane/src/store/DomainGeometry.h"

#include <functional>

namespace yol {

// A temperature in the cells of a solid, and what is known of its slopes.
struct TemperatureInSolid {
    const DomainGeometry& mesh;
    const std::function<float(const Shape&)>& valueIn;
    // Along each axis; empty when it isn't known: then it's the same in all.
    const std::function<Triplet(const Shape&)>& conductivityIn;
    Triplet learned;                           // what it is to be multiplied with
    const TripletYOLVector &atNodes, &onFaces; // the slopes; on outer faces, or none
};

// The mean slope in each cell, by the heat that flows through its faces. So a plane through a layer of cells has what
// the layer passes on: means of the slopes at the nodes reach across several layers, and smear what spreads sideways.
// Cells of which a face tells nothing have these means, and so have tetrahedra of several materials.
TripletYOLVector findSlopesInCells(const TemperatureInSolid& temperature);

} // namespace yol
