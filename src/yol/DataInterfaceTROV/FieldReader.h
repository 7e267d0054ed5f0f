#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceTROV/OpenCase.h"

namespace yol {

// Values of a variable at one place ("ZN1/VX") and timestep in base units: `count` records, or none when the file has
// none there. `ranges`, when given, receives their smallest and largest values.
FieldValues readField(const OpenCase&, const VariableCatalogue::Entry&, const std::string& where, size_t count,
                      int timestep, trovdi::DIVarRanges* ranges = nullptr);

// One data set with the same rules, whatever holds it.
FieldValues readValues(const OpenCase::Field&, size_t count, int components, const FileUnits::Conversion&);

} // namespace yol
