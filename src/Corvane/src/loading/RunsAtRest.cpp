/*
 * Tells whether values of two cases still belong to one time when only one case goes through its
 * timesteps. mixesTimes takes the formulas behind a formula, gets the loaded cases named in them
 * from findNamedCases and tests these with standsStill. That rests on lastsBeside, where a single
 * result set counts for all times of another. Nothing is kept between calls: the answers follow
 * from the results open at that moment.
 */
#include "Corvane/src/loading/RunsAtRest.h"

#include "Corvane/src/commands/ZAQObjectDependencyUtilities.h"
#include "Corvane/src/regions/PostWylLocatorsIF.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

bool lastsBeside(const std::string& other, const std::string& caseName) {
    const TROVDIImp *results = OpenCases::getDI("", caseName), *others = OpenCases::getDI("", other);
    if (!results || results->isTransientCase())
        return false;
    const size_t count = results->getTransientInfoMap().size();
    // With no timesteps at all the answer is false. Several iterations last only beside a
    // transient case, so two steady cases with 3 iterations each don't last beside one another.
    return count == 1 || (count > 1 && others && others->isTransientCase());
}

bool standsStill(const std::string& other, const std::string& caseName) {
    // The arguments change places here: the question is whether the results of "other" count for
    // all times of caseName.
    return other != caseName && OpenCases::hasSeveralTimesteps(other) && OpenCases::hasSeveralTimesteps(caseName) &&
           !lastsBeside(caseName, other);
}

bool hasOwnTimes(const std::string& caseName, const std::string& other) {
    const TROVDIImp* results = OpenCases::getDI("", caseName);
    const bool isRun = results && results->isTransientCase() && OpenCases::hasSeveralTimesteps(caseName);
    return isRun || standsStill(other, caseName);
}

std::set<std::string> findNamedCases(const std::set<std::string>& formulas) {
    std::set<std::string> found;
    for (const std::string& formula : formulas)
        for (const ExpressionEvaluator::Reference& place : ExpressionEvaluator::getReferences(formula).locators) {
            // A case in the path of the location goes first; only without one is the locator
            // itself parsed for a case.
            std::string location = place.text, caseName = ZAQPath(getPathOfCase(location)).getLastName();
            if ((!caseName.empty() || PostWylLocatorsIF::parseLocatorForCase(location, caseName)) &&
                !isDifferenceCaseName(caseName))
                if (const ZAQObject* object = CaseObjects::findCase(resolveComparisonCaseName(caseName, false)))
                    found.insert(object->getName());
        }
    return found;
}

bool mixesTimes(const std::string& formula, const std::string& caseName) {
    const std::set<std::string> formulas = ZAQObjectDependencyUtilities::getFormulasBehind(formula);
    const std::set<std::string> named = findNamedCases(formulas);
    const auto takesAnyCase = [](const std::string& each) {
        return std::ranges::any_of(ExpressionEvaluator::getLocatorsUsed(each, ""), [](const std::string& place) {
            return getPathOfCase(place).empty() && splitCaseLocator(place).first.empty();
        });
    };
    // The case itself must take part, by its name or through a location that names no case.
    // Otherwise the formula has only values that stay, and nothing mixes.
    return (named.contains(caseName) || std::ranges::any_of(formulas, takesAnyCase)) &&
           std::ranges::any_of(named, [&](const std::string& other) { return standsStill(other, caseName); });
}

} // namespace yol
