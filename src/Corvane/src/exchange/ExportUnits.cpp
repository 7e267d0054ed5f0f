/*
 * Works out the scale and offset that turn values in the engine's base units into those of an
 * exported file. The unit system is settled once, in the constructor, and the later requests for a
 * quantity, a variable or the coordinates look their units up in it. The two functions at the end
 * read from the same settings which kind of values is wanted.
 */
#include "Corvane/src/exchange/ExportUnits.h"

#include "Corvane/src/exchange/ExportKinds.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/TemperatureKinds.h"

namespace yol {

ExportConversion ExportConversion::between(const std::string& from, const std::string& to) {
    ExportConversion conversion{to};
    UnitsConverter::instance().getConversionFactors(from, to, conversion.scale, conversion.offset);
    return conversion;
}

ExportUnits::ExportUnits(const ZAQObject& settings) : system_(settings.getValue("Export Units System")) {
    const EngineUnitSystemHandler& systems = *EngineUnitSystemHandler::instance();
    // An empty setting counts as "Current". The name is replaced before the check below, which
    // would otherwise refuse it.
    if (system_ == "Current" || system_.empty())
        system_ = systems.getCurrentSystem();
    if (const Names known = systems.getUnitSystemNames(); std::ranges::count(known, system_) == 0)
        refuseValue("Export Units System", system_, known);
    static const std::set<std::string> ownOnly = {"British Technical", "Custom", "English Engineering", "US Customary"};
    if (settings.getValue("Export Type") == "External Data" && ownOnly.contains(system_))
        reportMissingInExport(
            UserMsg("Selected unit system (%1) is not supported in External Data format.\nData will be "
                    "exported in SI unit system instead.")
                .arg(std::exchange(system_, "SI")));
}

ExportConversion ExportUnits::ofQuantity(const std::string& quantityType) const {
    return ExportConversion::between(UnitsConverter::instance().getBaseUnitsFromQuant(quantityType),
                                     EngineUnitSystemHandler::instance()->getUnitsFor(system_, quantityType));
}

ExportConversion ExportUnits::ofCoordinates() const {
    // Without base units for X the default conversion applies: scale 1, offset 0 and no unit name.
    const bool haveUnits = !VariableDefStoreBase::instance()->getBaseUnits("X", true).empty();
    return haveUnits ? ofQuantity("Length") : ExportConversion();
}

ExportConversion ExportUnits::ofVariable(const ZAQObject& variable) const {
    const std::string base = Geometry::getGeometryInfo()->getVariableBaseUnits(variable.getName());
    if (base.empty())
        return {};
    const EngineUnitSystemHandler& systems = *EngineUnitSystemHandler::instance();
    const UnitsConverter& converter = UnitsConverter::instance();
    std::string units = systems.getUnitsFor(system_, variable.getValue("Quantity Type"));
    // The units of the quantity type count only if they measure the same as the variable's base
    // units, or the factors would make no sense.
    if (units.empty() || !(converter.dimsFromUnits(units) == converter.dimsFromUnits(base)))
        units = systems.getUnitsFromSystemAndUnits(system_, base);
    // This comes before the factors are looked up, since a difference must get no offset: 10 K of
    // difference are 10 C, not -263.15 C.
    if (mayBeTemperatureDifference(variable.getPath()))
        units = UnitSystemHandler::getDifferenceUnits(units);
    return ExportConversion::between(base, units);
}

VarType getExportVariableType(const ZAQObject& settings) {
    return Variable::getVarType(settings.getValue("Export Variable Type"));
}

VarType getTypeOfLoads(const ZAQObject& settings) {
    const VarType chosen = getExportVariableType(settings);
    return chosen == VarType::Current ? VarType::Hybrid : chosen;
}

} // namespace yol
