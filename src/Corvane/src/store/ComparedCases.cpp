#include "Corvane/src/store/ComparedCases.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

ZAQObject* findComparison() {
    return ObjectDB::instance()->getObjectByPath(comparisonPath);
}

bool isComparisonModeActive() {
    const ZAQObject* comparison = findComparison();
    return comparison && comparison->getBoolValue("Mode Is Active");
}

std::string resolveComparisonCaseName(const std::string& caseName, bool asPath) {
    std::string resolved = caseName;
    const bool isSecond = caseName == "Case:2";
    if (isSecond || caseName == "Case:1" || caseName == "Difference") {
        const ZAQObject* comparison = findComparison();
        resolved = comparison ? comparison->getValue(isSecond ? "Case Name 2" : "Case Name 1") : "";
    }
    return !asPath || resolved.empty() || resolved.starts_with('/') ? resolved : OpenCases::getCasePath(resolved);
}

} // namespace yol
