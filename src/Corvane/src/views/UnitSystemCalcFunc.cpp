#include "Corvane/src/views/UnitSystemCalcFunc.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

// "Length,mm,Pressure,kPa"
static void checkCustomUnits(const std::string& setting) {
    const Names items = StringUtilities::stringToVector(setting, ',');
    for (size_t i = 0; i < items.size(); i += 2) {
        const std::string type = StringUtilities::removeWhitespace(items[i]);
        const std::string units = i + 1 < items.size() ? StringUtilities::removeWhitespace(items[i + 1]) : "";
        const int index = UnitSystemTypes::quantityIndex(type);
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
