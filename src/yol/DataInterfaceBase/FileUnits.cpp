/*
 * Keeps the unit names of a file and works out scale and offset from them to other units. A
 * quantity's dimensions are composed to a unit string from the file's names, and UnitsConverter
 * gives the factors between that and the wanted string.
 */
#include "yol/DataInterfaceBase/FileUnits.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"

#include <cmath>

namespace yol {

FileUnits::FileUnits() {
    std::copy(std::begin(standard), std::end(standard), names_.begin());
}

void FileUnits::set(const std::vector<std::string>& names) {
    // A shorter list leaves the remaining quantities as they are; surplus names are ignored.
    for (size_t i = 0; i < std::min(names.size(), names_.size()); ++i)
        if (!names[i].empty())
            names_[i] = names[i];
}

float FileUnits::Conversion::operator()(float value) const {
    // The mark for a missing value has to stay exactly as it is, or it would pass for a number.
    return value == trovdi::undefined ? value : float(value * scale + offset);
}

void FileUnits::Conversion::apply(std::span<float> values) const {
    if (isNeeded())
        convertArray(values.data(), values.size(), scale, offset);
}

static FileUnits::Conversion convert(const std::string& from, const std::string& to) {
    FileUnits::Conversion conversion;
    try {
        UnitsConverter::instance().getConversionFactors(from, to, conversion.scale, conversion.offset);
    } catch (const data::invalid&) {
        return {}; // units that nothing knows stay as they are
    }
    // Rounding in the product of factors must not cost a pass over the values.
    if (std::abs(conversion.scale - 1) < 1e-12)
        conversion.scale = 1;
    return conversion;
}

FileUnits::Conversion FileUnits::toBase(const UnitDimensions& dimensions) const {
    return convert(dimensions.composeUnits(names_), UnitsConverter::instance().getBaseUnitName(dimensions));
}

FileUnits::Conversion FileUnits::toStandard(const UnitDimensions& dimensions) const {
    // A fresh FileUnits holds the standard names, whatever `set` has changed in this one.
    return convert(dimensions.composeUnits(names_), dimensions.composeUnits(FileUnits().names_));
}

FileUnits::Conversion FileUnits::lengths() const {
    UnitDimensions length;
    length.setValue(UnitDimensions::LENGTH, 1);
    return toBase(length);
}

} // namespace yol
