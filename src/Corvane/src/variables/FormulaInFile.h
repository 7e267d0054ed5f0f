#pragma once

#include "Corvane/src/store/RunRanges.h"

namespace yol {

// A user's formula as a field of the results: its values at any timestep, without showing that. Only for formulas of
// what the file holds, and of other such formulas. Nothing for those that need more: numbers on locations, the time,
// places, gradients.
std::optional<RunRanges::Field> findFormulaInFile(const std::string& variable, TROVDIImp& results);

} // namespace yol
