#include "Corvane/src/compare/DifferenceGradients.h"

#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Geometry/Variable.h"

namespace yol {

namespace {

std::string findDifference(const std::string& gradient) {
    const ZAQObject* const object = VariableUtilities::findVariableObject(gradient);
    const std::string source =
        object && object->getValue("Recipe") == "Gradient" ? object->getValue("Variable to Gradient") : "";
    return isDifferenceVariable(source) ? source : "";
}

// "" where the difference itself tells its gradient.
std::string findVariableOfBoth(const std::string& difference) {
    const VariableZAQObject& object = *VariableUtilities::findVariableObject(difference);
    const std::string variable = object.getValue("Recipe") == "Difference" ? object.getValue("Variable") : "";
    return findComparison()->getBoolValue("Absolute Value of Difference") || StationaryFrame::isSeenFromDomain(variable)
               ? ""
               : variable;
}

} // namespace

bool DifferenceGradients::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    return !findDifference(name).empty();
}

Variable* DifferenceGradients::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    ComparisonZAQObject* const comparison = getComparisonObject();
    const std::string variable = comparison ? findVariableOfBoth(findDifference(name)) : "";
    if (variable.empty() || !comparison->getVariables().findWayFromOthers(domain))
        return GradientGenerator().getVariable(name, domain);
    GradientGenerator::Slopes others;
    for (const auto& [path, own] : GradientGenerator::makeSlopes(variable, domain)) {
        const CurvedInterpolant* const way = comparison->getVariables().findWayFromOthers(path);
        if (!way || (path != domain && store.hasVariable(name, path)))
            continue;
        std::vector<const Variable*> sources;
        for (const std::string& other : way->getDomains()) {
            if (!others.contains(other))
                others.merge(GradientGenerator::makeSlopes(variable, other));
            sources.push_back(others[other].get());
        }
        VariableUtilities::storeGenerated(name, path,
                                          subtractInDomain(*own, way->interpolate(sources).get(),
                                                           comparedCaseAliasOfPath(path) == "Case:1", own->getSize()));
    }
    return store.hasVariable(name, domain) ? store.getVariable(name, domain) : nullptr;
}

} // namespace yol
