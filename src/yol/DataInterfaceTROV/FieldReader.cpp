/*
 * Reads one data set of a field, converts it to base units and makes sure that it has the length
 * that the caller expects. readField looks up the set for a variable, place and timestep and
 * leaves the reading to readValues; without a set it returns no values. Limits come from the set's
 * header where they are valid, which spares a pass over the values.
 */
#include "yol/DataInterfaceTROV/FieldReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Utilities/stoppableFor.h"

namespace yol {

FieldValues readValues(const OpenCase::Field& field, size_t count, int components,
                       const FileUnits::Conversion& conversion) {
    FieldValues values = field.file->file().fieldValues(*field.set);
    conversion.apply(values);
    const size_t wanted = count * size_t(components);
    // With 3 components and a count of 1000, 3 stored numbers become 3000. With a count of 1 there
    // is nothing to repeat.
    if (values.size() == size_t(components) && wanted != values.size()) {
        // A single record stands for the same value everywhere.
        const FieldValues record = values;
        values = FieldValues(wanted);
        stoppableFor(count, 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                std::ranges::copy(record, values.begin() + static_cast<long>(i * record.size()));
        });
    }
    if (values.size() != wanted)
        throw trovdi::DIFailure(trovdi::errorCode::corrupt,
                                field.file->path() + " is damaged: " + field.file->file().name(field.set->what) +
                                    " at " + field.file->file().name(field.set->where) + " has a wrong length.");
    return values;
}

FieldValues readField(const OpenCase& open, const VariableCatalogue::Entry& variable, const std::string& where,
                      size_t count, int timestep, trovdi::DIVarRanges* ranges) {
    const OpenCase::Field field = open.field(variable.field(), where, timestep);
    if (!field.set)
        return {};
    const FileUnits::Conversion conversion = open.units().toBase(variable.dimensions);
    FieldValues values = readValues(field, count, variable.components, conversion);
    if (ranges) {
        // The header's limits are still in the file's units and need the conversion, while
        // `values` have had it.
        std::array<float, 24> stored = unknownRanges();
        widenBy(stored, field.file->file().header(*field.set), 1);
        *ranges = toRecord(stored, conversion, variable.components);
        if (!ranges->isValid)
            *ranges = trovdi::DIVarRanges::of(values, variable.components);
    }
    return values;
}

} // namespace yol
