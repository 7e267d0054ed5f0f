#include "Corvane/src/compare/ComparedCases.h"

#include "Corvane/src/results/DataReader.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

const ZAQObject* findComparison() {
    return ObjectDB::instance()->getObjectByPath("/DATA READER/CASE COMPARISON");
}

} // namespace

bool isComparisonModeActive() {
    const ZAQObject* comparison = findComparison();
    return comparison && comparison->getBoolValue("Mode Is Active");
}

// With "Case Name 2" set to "b", "Case:2" becomes "b", or the path of "b" with asPath. A leading
// '/' marks a finished path, which stays.
std::string resolveComparisonCaseName(const std::string& caseName, bool asPath) {
    std::string resolved = caseName;
    const bool isSecond = caseName == "Case:2";
    if (isSecond || caseName == "Case:1" || caseName == "Difference") {
        const ZAQObject* comparison = findComparison();
        resolved = comparison ? comparison->getValue(isSecond ? "Case Name 2" : "Case Name 1") : "";
    }
    return !asPath || resolved.empty() || resolved.starts_with('/') ? resolved : DataReader::getCasePath(resolved);
}

} // namespace yol
