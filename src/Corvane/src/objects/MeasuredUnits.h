#pragma once

#include "yol/GeomDataAccess/CSVParser.h"

namespace yol {

// For all who show a column of a file, so that its numbers are the same everywhere. Percentages and other parts become
// plain numbers, as they are in expressions. Messages tell of units that nobody knows, and of pressures that count from
// elsewhere than those of the results. False: the numbers stay as they are, whatever their units.
bool settleUnits(CSVParser::Column&);

} // namespace yol
