#pragma once

#include "yol/DataHandling/Triplet.h"

#include <optional>
#include <string>

namespace yol {

struct AxisLine {
    TripletD point, direction; // of length 1
};

// The results of a vane row, seal or platter may name no axis. Then its walls tell which line they run round: a
// coordinate axis, or another line if they run all round it. None when they don't, as in a box, or when they run round
// several lines, as a pipe with a bend.
std::optional<AxisLine> findAxisByShape(const std::string& casePath);

} // namespace yol
