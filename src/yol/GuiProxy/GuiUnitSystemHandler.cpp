/*
 * Answers the GUI's questions about units and converts values for display, from settings that the
 * engine holds. updateUnitsSettings() copies the chosen unit system into a snapshot shared by the
 * whole file and passes the units of the data files to the converter; until it has run, the system
 * is SI. Questions about systems and quantities are answered from that snapshot, while those about
 * a variable ask the engine at each call. Conversions build on both: they find the units wanted
 * for a variable, then let the converter change the number.
 */
#include "yol/GuiProxy/GuiUnitSystemHandler.h"

#include "yol/Exception/Exceptions.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemHandler.h"

namespace yol {

namespace {

// What the engine's object "UNIT SYSTEM" said at the last update.
struct ChosenUnits : UnitSystemHandler {
    // The lookups called on this object are inherited; these two overrides supply the choice that
    // they work from.
    std::string getCurrentSystem() const override { return system; }
    std::string getCustomSetting() const override { return custom; }
    std::string system = "SI", custom;
} chosen;

// The loop returns in its first pass, so the first match decides when a name fits several objects.
// An unknown variable gives an empty text.
QString variableParameter(const QString& variable, const QString& parameter) {
    for (const QStringList& record : engine().getRecords({"pathof", variable, "", "variable"}))
        return engine().getObjectParamValueByPath(record.value(0), parameter);
    return {};
}

// The units change only when the converter reports success. An empty target means that no units
// are wanted, and leaves both as they are.
void convert(float& value, QString& units, const QString& to) {
    if (!to.isEmpty() && UnitsConverter::instance().convertUnits(units.toStdString(), to.toStdString(), value, value))
        units = to;
}

QString toText(float value, const QString& units) {
    return MakeQString(Quantity(value, units.toStdString()).getValUnitsString());
}

} // namespace

GuiUnitSystemHandler* GuiUnitSystemHandler::instance() {
    static GuiUnitSystemHandler handler;
    return &handler;
}

void GuiUnitSystemHandler::updateUnitsSettings() {
    const ParamMap system = engine().getObjectParamsByPath("/UNIT SYSTEM");
    const QString name = system.value("Preferred Units System");
    chosen.system = name.isEmpty() ? "SI" : name.toStdString();
    chosen.custom = system.value("Custom Units Setting").toStdString();

    // Lives across calls and holds the units last passed on for each quantity, so that an update
    // touches the converter only where something changed.
    static std::array<QString, UnitDimensions::count> taken;
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity) {
        const QString parameter = "File " + MakeQString(UnitDimensions::getQuantityFor(quantity)) + " Units";
        const QString units = engine().getObjectParamValueByPath("/DATA READER", parameter);
        // The exchange stores the new units and yields the old. Going from "m" to "mm" it yields
        // "m" and the converter is told; at the next update it yields "mm" and the quantity is
        // skipped. As the units are stored before they are tried, refused ones are reported once
        // and not at every update.
        if (units.isEmpty() || std::exchange(taken[quantity], units) == units)
            continue;
        try {
            UnitsConverter::instance().setBaseUnitFor(quantity, units.toStdString());
        } catch (const data::invalid& error) {
            reportToUser(MakeQString(error.getMessage()), errorType::warning);
        }
    }
}

QStringList GuiUnitSystemHandler::getUnitSystemNames() const {
    QStringList names;
    for (const std::string& name : chosen.getUnitSystemNames())
        names << MakeQString(name);
    return names;
}

QString GuiUnitSystemHandler::getCurrentSystem() const {
    return MakeQString(chosen.system);
}
QString GuiUnitSystemHandler::getUnitsFor(const QString& system, const QString& quantity) const {
    return MakeQString(chosen.getUnitsFor(system.toStdString(), quantity.toStdString()));
}
QString GuiUnitSystemHandler::getPreferredUnitFor(const QString& quantity) const {
    return MakeQString(chosen.getPreferredUnitFor(quantity.toStdString()));
}
QString GuiUnitSystemHandler::getMasterUnitsFor(const QString& quantity) const {
    return MakeQString(chosen.getMasterUnitsFor(quantity.toStdString()));
}
// Comes from the converter and not from the snapshot, so it reflects the file units that
// updateUnitsSettings() has set there.
QString GuiUnitSystemHandler::getBaseUnitsFromQuantity(const QString& quantity) const {
    return MakeQString(UnitsConverter::instance().getBaseUnitsFromQuant(quantity.toStdString()));
}
QString GuiUnitSystemHandler::getQuantityTypeForVariable(const QString& variable) const {
    return variableParameter(variable, "Quantity Type");
}

// Units set on the variable itself win. Otherwise the preferred ones are derived from its base
// units and quantity type; with neither, the text to work on is empty.
QString GuiUnitSystemHandler::getUserUnitsForVariable(const QString& variable) const {
    std::string units = variableParameter(variable, "User Units").toStdString();
    if (const std::string base = variableParameter(variable, "Base Units").toStdString();
        units.empty() && !base.empty())
        units = chosen.getPreferredUnitsFromUnits(base, getQuantityTypeForVariable(variable).toStdString());
    // Differences need units of their own because a temperature scale's offset must not be applied
    // to them: 10 K of difference is 10 degrees Celsius, not -263.15.
    const bool mayBeDifference = isTemperatureDifference(variable) ||
                                 QStringUtils::isTrue(variableParameter(variable, "May Be Temperature Difference"));
    return MakeQString(mayBeDifference ? UnitSystemHandler::getDifferenceUnits(units) : units);
}

bool GuiUnitSystemHandler::isTemperatureDifference(const QString& variable) const {
    return QStringUtils::isTrue(variableParameter(variable, "Is Temperature Difference"));
}

// A number without units is taken to be in the variable's base units. With base units m and user
// units mm, 0.5 without units becomes 500 mm.
void GuiUnitSystemHandler::convertToPreferredUnits(const QString& variable, float& value, QString& units) const {
    if (units.isEmpty())
        units = variableParameter(variable, "Base Units");
    convert(value, units, getUserUnitsForVariable(variable));
}

// A number without units is taken to be in the wanted ones already: for "mm", the text "5" gives 5
// and "5 [m]" gives 5000. False means that the text could not be read.
bool GuiUnitSystemHandler::convertValue(const QString& text, const QString& units, float& value) const {
    QString given;
    if (!convertToValueAndUnits(text, value, given))
        return false;
    if (!given.isEmpty())
        convert(value, given, units);
    return true;
}

bool GuiUnitSystemHandler::convertToValueAndUnits(const QString& text, float& value, QString& units) {
    double number = 0;
    std::string given;
    // On failure value and units keep what the caller had in them.
    if (!Quantity::parse(text.toStdString(), number, given))
        return false;
    value = static_cast<float>(number);
    units = MakeQString(given).trimmed();
    return true;
}

bool ValueUnitsUtilFunctions::validateRangeAndGetQuantitiesInPreferredUnits(const QString& variable,
                                                                            const QStringPair& range, QString& min,
                                                                            QString& max) {
    const auto read = [&variable](const QString& text, QString& result) {
        float value = 0;
        QString units;
        // The number is checked again here because it was parsed as a double and has since been
        // narrowed to float.
        if (!GuiUnitSystemHandler::convertToValueAndUnits(text, value, units) || !Quantity(value, "").isValid())
            return false;
        GuiUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
        result = toText(value, units);
        return true;
    };
    // The minimum is read first, so it may already be replaced when the maximum fails; callers
    // should use neither text after false.
    return read(range.first, min) && read(range.second, max);
}

} // namespace yol
