#pragma once

#include "Corvane/src/loading/CountingFormulas.h"

#include <map>
#include <string>

namespace yol {

class ZAQObject;

// "24 * massFlow()@Inlet", of the user or of a macro, goes on counting 24 passages when a machine with 21 has taken the
// place, and "Torque * 1450 [rev min^-1]" that speed. So he is told which formulas do.

// How many passages go round the axis, by the paths of domains: as far as formulas count so many.
using CountedRows = std::map<std::string, int>;

CountedRows findCountedRows(const CountingFormulas& formulas = readCountingFormulas());
// What is there now has taken the place of these rows, or formulas that were made for them have come to it.
void warnOfCountedRows(const CountedRows& before, const CountingFormulas& formulas = readCountingFormulas());

// What a table counts, as that of a macro that has just run.
void warnOfRowsInTable(const ZAQObject& table);
// A table may multiply by the number of passages what the data instances of a domain count already.
void warnOfRowsCountedTwice(const ZAQObject& table);

} // namespace yol
