/*
 * Checks the custom units that the user has set and reports those that can't be used, then redraws
 * as the base class does. A bad entry gives a warning and stops neither the other entries nor the
 * redrawing.
 */
#include "Corvane/src/views/UnitSystemCalcFunc.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemHandler.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/NameHints.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

static void checkCustomUnits(const std::string& setting) {
    for (const auto& [type, units] : UnitSystemHandler::readSetting(setting)) {
        const int index = UnitSystemTypes::quantityIndex(type);
        // A negative index means that the quantity is unknown; the names of all known ones are
        // gathered so that the message can hint at a similar one.
        if (index < 0) {
            Names types;
            for (const auto& known : UnitSystemTypes::all())
                types.push_back(known.name);
            Shortfalls::report({withNameHint(UserMsg("'%1' is no quantity that has units.").arg(type), type, types),
                                errorType::warning});
        } else if (!UnitsConverter::instance().canConvert(UnitSystemTypes::siUnits(index), units)) {
            Shortfalls::report({UserMsg("'%1' can't be shown in '%2'.").arg(type).arg(units), errorType::warning});
        }
    }
}

void UnitSystemCalcFunc::operator()(ZAQObject* object, const std::string& event) {
    checkCustomUnits(object->getValue("Custom Units Setting"));
    RedrawCalcFunc::operator()(object, event);
}

} // namespace yol
