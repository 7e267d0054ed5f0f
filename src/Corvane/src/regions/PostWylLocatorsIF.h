#pragma once

#include "yol/Expressions/ExpressionInterfaces.h"

namespace yol {

class ZAQObject;

// Tells expressions which locations there are. A location text is
//
//     inlet, PLANE:Plane 1    a name or path, as everywhere (ObjectNames.h)
//     REGION:B1.P3            a region by the name that the results file gives it
//     CASE:C1.inlet           either of them in one case; "1" and "2" are the two cases of a comparison
//     CASE:C1._Entire_Case_   all of that case
class PostWylLocatorsIF : public ExpressionLocatorsInterface {
  public:
    bool isLocator(const std::string& text) override;
    std::vector<std::string> listLocators() override;
    std::optional<UserMsg> describeMissingInCase(const std::string& text) override;
    // The objects that locators lead to, in their order: paths for what is found, names as written for the rest.
    std::vector<std::string> fixDependantLocators(const std::vector<std::string>& locators) override;

    // What a locator without a case means in one; an empty case stands for the active one. Null for what isn't there.
    static ZAQObject* findLocation(const std::string& locator, const std::string& caseName,
                                   const std::string& kind = "geometry");
    // Takes the case off the front of a locator. False, and an empty text, when it has none.
    static bool parseLocatorForCase(std::string& locator, std::string& caseName);
    // Null when no region has the name. An empty case stands for all, the active one first.
    static ZAQObject* getRegionByInternalName(const std::string& internalName, const std::string& caseName);
};

} // namespace yol
