#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

#include <functional>
#include <string>

namespace yol {

class VectorVariable;

// "Velocity.Trnsdv" and "Velocity.Trnrms" tell how far values spread along each axis. They have no direction.
bool isSpread(const std::string& variable);

// Whether a scalar is a part of a tensor, a spread, or a part of a vector whose others aren't there, such as
// "ReynoldsStressXY" or "tau_xy": turned with its mesh it is another one.
bool isAlongAxes(const std::string& scalar);
// To turn such a scalar takes the others of its tensor. Where `turn` changes the axes that it belongs to, this warns of
// copies that have the same values all the same.
void warnOfUnturned(const std::string& scalar, const std::function<void(TripletYOLVector&)>& turn);

// Turns the values of a vector variable with their mesh; `turn` does that to directions. Spreads along the old axes add
// up to those along the new ones as independent ones do, which is exact for quarter turns and mirror images.
void turnVectors(const std::string& variable, TripletYOLVector& values,
                 const std::function<void(TripletYOLVector&)>& turn);
void turnVectors(const std::string& variable, VectorVariable& allLists,
                 const std::function<void(TripletYOLVector&)>& turn);

} // namespace yol
