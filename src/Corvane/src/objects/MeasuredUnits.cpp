/*
 * Sorts a column by its units and acts on that. Without units, at most a hint follows, when the
 * name has some in round brackets. With dimensions, the numbers stay and the zero of pressures is
 * checked. Without dimensions, the values are scaled to plain numbers and the units emptied. The
 * two helpers just warn, and only settleUnits() changes the column.
 */
#include "Corvane/src/objects/MeasuredUnits.h"

#include "Corvane/src/store/FlowingGas.h"
#include "yol/DataHandling/Triplet.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

// A gauge shows what a solver does whose pressures are relative to that of the air.
static void warnOfPressureScale(const CSVParser::Column& column) {
    if (column.pressureScale == PressureScale::unknown)
        return;
    const UnitsConverter& converter = UnitsConverter::instance();
    const double bar = converter.convertUnits("bar", converter.getBaseUnitsFromQuant("Pressure"), 1),
                 reference = FlowingGas::readReferencePressure("") / bar;
    // For gauge pressures, a reference of 1.013 bar is fine and 0 brings the message; for absolute
    // ones it is the other way round.
    const bool isGauge = column.pressureScale == PressureScale::gauge, isAirs = reference > 0.5 && reference < 1.1;
    if (isGauge ? isAirs : reference == 0)
        return;
    const UserMsg origin = isGauge ? UserMsg("the pressure of the air around") : UserMsg("zero");
    warn(UserMsg("'%1' counts from %2, and pressures of results from %3 bar, their '%4'. Add the difference before you "
                 "compare them.")
             .arg(column.name)
             .arg(origin)
             .arg(StringUtilities::toString(reference, "%.4g"))
             .arg(FlowingGas::referenceName));
}

// "T (°C)" may tell its units, though "Pressure (inlet)" doesn't, and such names are kept in states.
static void warnOfRoundBrackets(const std::string& name) {
    const size_t open = name.rfind('(');
    if (open == name.npos || !name.ends_with(')'))
        return;
    // "p (bar)" has open = 2 and 7 characters, so 7 - 2 - 2 = 3 of them are taken: "bar".
    const std::string written = name.substr(open + 1, name.size() - open - 2), meant = findMeantUnits(written);
    if (written.size() < 2 && written != "%") // "Sensor (A)"
        return;
    try {
        // Called for its exception alone: text that is no unit ends the check without a message.
        UnitsConverter::instance().dimsFromUnits(meant.empty() ? written : meant);
    } catch (const data::invalid&) {
        return;
    }
    warn(UserMsg("'%1' comes in without units, which stand in square brackets: '%2 [%3]'.")
             .arg(name)
             .arg(StringUtilities::trimmed(std::string_view(name).substr(0, open)))
             .arg(written));
}

bool settleUnits(CSVParser::Column& column) {
    const UnitsConverter& converter = UnitsConverter::instance();
    if (!column.hasUnits()) {
        warnOfRoundBrackets(column.name);
        return false;
    }
    try {
        if (!converter.dimsFromUnits(column.units).isDimensionless()) {
            warnOfPressureScale(column);
            return true;
        }
        if (!converter.canConvert(column.units, "")) // a sound level
            return false;
        double scale = 1, offset = 0;
        converter.getConversionFactors(column.units, "", scale, offset);
        // The calls that may throw are over, so a column is converted as a whole or not at all. 45
        // % becomes 0.45. Undefined values are passed over, since scaling could make numbers of
        // them.
        for (double& value : column.values)
            value = isDefined(value) ? value * scale : value;
        column.units.clear();
    } catch (const data::invalid& error) {
        warn(UserMsg("The numbers of '%1' are shown as they are: %2").arg(column.name).arg(error.getText()));
    }
    return false;
}

} // namespace yol
