#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <map>
#include <string>

namespace yol {

class ContourZAQObject;

// By domain: for each vertex of a contour's lines the direction from which it is seen, as long as the way from the face
// that hides it from the other side. Zero: it is seen from both; undefined: from none.
using SidesOfLines = std::map<std::string, TripletYOLVector>;

// A wall without thickness may show the plot on both sides, or another one on the other side.
SidesOfLines findSidesOfLines(ContourZAQObject& object);

} // namespace yol
