/*
 * Finds the dimensions of a variable in one case by trying several sources in turn. What the
 * results file tells or implies comes first, then the generators for names with a dot, then the
 * recipe of the variable's object. Sources and vectors are looked up by the same search under
 * their own names.
 */
#include "Corvane/src/formulas/DimensionsInCase.h"

#include "Corvane/src/formulas/PostDomainVariableProvider.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/VariableData/DerivedDimensions.h"
#include "yol/ZAQCore/GenericZAQObject.h"

#include <set>

namespace yol {

std::optional<UnitDimensions> findDimensionsInFile(const TROVDIImp& results, const std::string& variable) {
    // Coordinates are answered before the table is read. Without length units X gets LENGTH 0,
    // which is a known answer and not the same as nothing.
    const FindDimensions find = [&](const std::string& name) -> std::optional<UnitDimensions> {
        if (name == "X" || name == "Y" || name == "Z") {
            UnitDimensions length;
            length.setValue(UnitDimensions::LENGTH, results.hasLengthUnits() ? 1 : 0);
            return length;
        }
        const auto known = results.getVariableInfoMap().find(name);
        return known == results.getVariableInfoMap().end() ? std::nullopt
                                                           : std::optional(UnitDimensions(known->second.dimensions));
    };
    const std::optional<UnitDimensions> told = find(variable);
    return told ? told : deriveDimensions(variable, find);
}

std::optional<UnitDimensions> findDimensionsInCase(const std::string& caseName, const std::string& variable) {
    static std::set<std::string> asked; // a variable that is made of itself has none
    const TROVDIImp* results = OpenCases::getDI("", caseName);
    if (!results)
        return {};
    if (const auto dimensions = findDimensionsInFile(*results, variable))
        return dimensions;
    // For a.b.c the source is a.b, which may have a source of its own. X has an answer in every
    // file, so its result can be dereferenced. If no generator answers, the search goes on below.
    if (const size_t point = variable.rfind('.'); point != std::string::npos)
        if (const auto ofSource = findDimensionsInCase(caseName, variable.substr(0, point))) {
            const auto dimensions =
                PostDomainVariableProvider::findDimensions(variable, *ofSource, *findDimensionsInFile(*results, "X"));
            if (dimensions)
                return dimensions;
        }
    const GenericZAQObject* object =
        DataStorage::instance()->getVariableObjectIn(OpenCases::getCasePath(caseName), variable);
    const std::string recipe = object ? object->getValue("Recipe") : "";
    if (recipe == "Vector Component")
        return findDimensionsInCase(caseName, object->getValue("Variable"));
    // The recipe is tested first, so that a name enters the set only if Asking will take it out
    // again.
    if ((recipe != "Expression" && recipe != "Gradient") || !asked.insert(variable).second)
        return {};
    const struct Asking { // the user may stop it
        const std::string& name;
        ~Asking() { asked.erase(name); }
    } asking{variable};
    std::optional<UnitDimensions> dimensions;
    try {
        const ExpressionScope scope(OpenCases::getCasePath(caseName) + "/");
        // One component is enough for a vector, as all three share their dimensions.
        const char* formula = recipe == "Gradient"             ? "Variable to Gradient"
                              : object->isA("vector-variable") ? "X Expression"
                                                               : "Expression";
        dimensions = ExpressionEvaluator::getDimensions(object->getValue(formula), variable);
        // A gradient is per length: a velocity with LENGTH 1 gives LENGTH 0.
        if (recipe == "Gradient")
            dimensions = multiply(*dimensions, ExpressionEvaluator::getDimensions("X", ""), -1);
    } catch (const expressions::error&) { // the case lacks what it is made of
    }
    return dimensions;
}

} // namespace yol
