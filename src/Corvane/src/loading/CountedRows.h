#pragma once

#include <map>
#include <string>

namespace yol {

class ZAQObject;

// "24 * massFlow()@Inlet", of the user or of a macro, goes on counting 24 passages when a machine with 21 has taken the
// place, and "Torque * 1450 [rev min^-1]" that speed. So he is told which formulas do.

// What formulas count of a blade row; 0 where none does.
struct CountedRow {
    int passages = 0; // that go round the axis
    float speed = 0;  // radian s^-1
};
using CountedRows = std::map<std::string, CountedRow>; // by the paths of domains

CountedRows findCountedRows();
void warnOfCountedRows(const CountedRows& before);

// A table may multiply by the number of passages what the data instances of a domain count already.
void warnOfRowsCountedTwice(const ZAQObject& table);

float readSpeed(const std::string& text); // of "-100 [radian s^-1]", whichever way it turns; 0 for all else

} // namespace yol
