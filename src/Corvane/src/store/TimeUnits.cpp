#include "Corvane/src/store/TimeUnits.h"

#include "Corvane/src/store/CaseObjects.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::string getTimeUnits(const std::string& caseName) {
    const ZAQObject* object = CaseObjects::findCase(caseName);
    const std::string units = object ? object->getValue("File Time Units") : "";
    return units.empty() ? "s" : units;
}

} // namespace yol
