/*
 * Keeps computed temperatures free of the offset of C and F: the first method tells whether that
 * is needed, the second returns the quantity in a scale that starts at absolute zero.
 */
#include "yol/Units/UnitsUtilities.h"

#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemHandler.h"

namespace yol {

namespace {

// Compares all dimensions, so "W/K" is none. Texts that are no units count as no temperature.
bool isTemperature(const std::string& units) {
    UnitDimensions temperature;
    temperature.setValue(UnitDimensions::TEMPERATURE, 1);
    try {
        return UnitsConverter::instance().dimsFromUnits(units) == temperature;
    } catch (const data::invalid&) {
        return false;
    }
}

} // namespace

bool UnitsUtilities::requiresAbsoluteTemperatureConversion(const UnitSystemHandler& handler, const Quantity& quantity) {
    const std::string preferred = handler.getPreferredUnitFor("Temperature");
    return (preferred == "C" || preferred == "F") && isTemperature(quantity.getUnits());
}

Quantity UnitsUtilities::convertToAbsoluteTemperatureUserUnits(const UnitSystemHandler& handler,
                                                               const Quantity& quantity) {
    Quantity result = quantity;
    // One R is as large as one F, so a difference of 10 K reads 18 R.
    return result.convertTo(handler.getPreferredUnitFor("Temperature") == "F" ? "R" : "K");
}

} // namespace yol
