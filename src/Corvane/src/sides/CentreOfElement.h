#pragma once

#include "yol/Geometry/Shape.h"

namespace yol {

// Where the value of an element belongs.
class CentreOfElement {
  public:
    CentreOfElement() = default;
    CentreOfElement(const Shape& element, const TripletYOLVector& vertices);

    // For the same element. From a place nearby nothing is lost to rounding.
    TripletD wayFrom(const TripletD& place, const Shape& element, const TripletYOLVector& vertices) const;

  private:
    TripletD ofVolume_;   // of an element that has a fixed number of nodes, and isn't a tetrahedron
    TripletD inLayer_;    // between both sides of the thin layer that it lies in
    double thinness_ = 0; // of that; 0 where there is none
};

inline TripletD wayToCentre(const Shape& element, const TripletYOLVector& vertices, const TripletD& from) {
    return CentreOfElement(element, vertices).wayFrom(from, element, vertices);
}

} // namespace yol
