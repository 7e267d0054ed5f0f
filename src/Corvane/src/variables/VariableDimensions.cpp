/*
 * Translates between the units that variables' objects tell and exponents of dimensions, by way of
 * the UnitsConverter.
 */
#include "Corvane/src/variables/VariableDimensions.h"

#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/VariableData/DerivedDimensions.h"

namespace yol {

void setDimensions(trovdi::DIVariableInfo& info, const UnitDimensions& dimensions) {
    for (int i = 0; i < UnitDimensions::count; ++i)
        info.dimensions[i] = dimensions.getValue(i);
    // A quantity type whose base units have other dimensions would bring wrong units, so it is
    // cleared rather than kept beside them.
    const UnitsConverter& converter = UnitsConverter::instance();
    if (!(converter.dimsFromUnits(converter.getBaseUnitsFromQuant(info.quantityType)) == dimensions))
        info.quantityType.clear();
}

UnitDimensions getDimensions(const std::string& variable) {
    const VariableZAQObject* object = VariableUtilities::findVariableObject(variable);
    return UnitsConverter::instance().dimsFromUnits(object ? object->getValue("Base Units") : "");
}

UnitDimensions getLengthDimensions() {
    return findLengthDimensions([](const std::string& name) -> std::optional<UnitDimensions> {
        // Asks for the object first, as getDimensions answers for unknown names too and wouldn't
        // tell them from variables without dimensions.
        return VariableUtilities::findVariableObject(name) ? std::optional(getDimensions(name)) : std::nullopt;
    });
}

UnitDimensions getGradientDimensions(const std::string& scalar) {
    // The -1 is the exponent of the length: a temperature gives temperature per length.
    return multiply(getDimensions(scalar), getLengthDimensions(), -1);
}

} // namespace yol
