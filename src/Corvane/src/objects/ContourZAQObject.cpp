/*
 * Works out the values at which a contour plot has lines, and the range of its colours. With a
 * value list the range comes from the levels; otherwise the levels come from the range. The two
 * methods call each other, but on opposite settings of "Contour Range", so the calls end.
 */
#include "Corvane/src/objects/ContourZAQObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

namespace yol {

namespace {

// Values that were given for another variable mean nothing for this one.
void checkUnits(const std::string& list, const std::string& variable) {
    // Items without units pass, and so does the whole list when the variable has no base units.
    const std::string base = EngineUnitSystemHandler::instance()->getBaseUnitsForVariable(variable);
    for (const std::string& item : StringUtilities::stringToVector(list, ','))
        if (const std::string units = Quantity(item).getUnits();
            !units.empty() && !base.empty() && !UnitsConverter::instance().canConvert(units, base))
            throw data::invalid(
                UserMsg("'%1 = %2' doesn't have the units of '%3'.").arg("Value List").arg(list).arg(variable));
}

} // namespace

void ContourZAQObject::deleteAllGeometry() {
    GeometricZAQObject::deleteAllGeometry();
    contours.clear();
}

std::pair<float, float> ContourZAQObject::getColourVariableRange() {
    if (getValue("Contour Range") != "Value List")
        return GeometricZAQObject::getColourVariableRange();
    const std::vector<float> levels = getLevels();
    return {levels.front(), levels.back()};
}

std::vector<float> ContourZAQObject::getLevels() {
    const bool isLogarithmic = getValue("Colour Scale") == "Logarithmic";
    if (getValue("Contour Range") == "Value List") {
        checkUnits(getValue("Value List"), getColourVariableName());
        std::vector<float> levels = getFloatArray("Value List");
        if (levels.empty())
            throw data::invalid(UserMsg("%1: no values are given.").arg(getName()));
        // Once sorted, the ends of the list are the range, and testing the lowest value covers
        // all. Equal values would leave a band without width.
        std::sort(levels.begin(), levels.end());
        levels.erase(std::unique(levels.begin(), levels.end()), levels.end());
        if (isLogarithmic && levels.front() <= 0)
            throw data::invalid(UserMsg("%1: a logarithmic scale needs values above 0.").arg(getName()));
        return levels;
    }
    const auto [min, max] = getColourVariableRange();
    const int count = getIntValue("Number of Contours");
    // Written this way round, the test also catches NaN. A count of 1 would divide by zero below.
    if (!(max > min) || count < 2)
        return {min};
    std::vector<float> levels(count);
    for (int i = 0; i < count; ++i) {
        // From 0 to 10 with 5 contours this gives 0, 2.5, 5, 7.5 and 10; logarithmic from 1 to
        // 1000 with 4, it gives 1, 10, 100 and 1000.
        const double part = double(i) / (count - 1);
        levels[i] = static_cast<float>(isLogarithmic ? min * std::pow(double(max) / min, part)
                                                     : min + part * (double(max) - min));
    }
    // Rounding could miss the end of the range.
    levels.back() = max;
    return levels;
}

} // namespace yol
