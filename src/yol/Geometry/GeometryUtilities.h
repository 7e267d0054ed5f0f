#pragma once

#include "yol/DataHandling/SetNames.h"
#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

struct GeometryUtilities {
    // The full name of the faces of one type on a boundary.
    static std::string getFaceSetName(const std::string& boundary, const std::string& plainName) {
        return faceSetName(boundary, plainName);
    }
    // The centre of area of a polygon; the mean of its corners when it has no area.
    static Triplet areaWeighedFaceCentroid(const TripletYOLVector& polygon);
};

} // namespace yol
