#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

namespace yol {

class ZAQObject;

// Tells expressions which locations there are. A location text is
//
//     inlet                   the object of this name, in the active case when several cases have one
//     /PLANE:Plane 1          an object by its path
//     REGION:B1.P3            a region by the name that the results file gives it
//     CASE:C1.inlet           either of them in one case; "1" and "2" are the two cases of a comparison
//     CASE:C1._Entire_Case_   all of that case
class PostWylLocatorsIF : public ExpressionLocatorsInterface {
  public:
    bool isLocator(const std::string& text) override;
    std::vector<std::string> listLocators() override;
    // The objects that locators lead to, in their order: paths for what is found, names as written for the rest.
    std::vector<std::string> fixDependantLocators(const std::vector<std::string>& locators) override;

    // Take the case or type off the front of a locator. False, and an empty text, when it has none.
    static bool parseLocatorForCase(std::string& locator, std::string& caseName);
    static bool parseLocatorForType(std::string& locator, std::string& type);
    // Null when no region has the name. An empty case stands for all.
    static ZAQObject* getRegionByInternalName(const std::string& internalName, const std::string& caseName);
};

} // namespace yol
