#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

// The length of each vector; UNDEFINED for undefined ones.
FloatYOLVectorConcrete getLengths(const TripletYOLVector& vectors);

} // namespace yol
