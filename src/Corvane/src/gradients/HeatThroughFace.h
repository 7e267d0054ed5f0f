#pragma once

#include "yol/DataHandling/Triplet.h"

namespace yol {

// How a solid conducts heat through a face.
struct HeatThroughFace {
    HeatThroughFace(double conductivity, const TripletD& way) : conductivity(conductivity), way(way) {}
    // `normal`: of length 1.
    HeatThroughFace(const Triplet& alongAxes, const TripletD& normal)
        : way(double(alongAxes[0]) * normal[0], double(alongAxes[1]) * normal[1], double(alongAxes[2]) * normal[2]) {
        conductivity = way.dot(normal);
        way *= 1 / conductivity;
    }

    double conductivity;
    // What flows there follows from the slope along this way, which is of length 1 straight through the face. It leans
    // where the face does and the solid conducts better along an axis.
    TripletD way;
};

} // namespace yol
