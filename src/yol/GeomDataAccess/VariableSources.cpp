/*
 * Traces variables through the formulas behind them in a domain. One walk gathers all names that
 * the formulas lead to and, apart from them, those where it ends; the public functions ask for the
 * ends, for a wanted name on the way, or for a formula that may leap.
 */
#include "yol/GeomDataAccess/VariableSources.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/Geometry.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <algorithm>

namespace yol {

// These variables first, and then all that formulas lead to. `last` gets those that no formula makes.
static Names followFormulas(Names variables, const std::string& domain, Names& last) {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    // The list grows while it is walked, hence the index and the copy of the name. With A = B + C
    // and B = 2 * C, {A} becomes {A, B, C} and `last` gets C. Names already listed are not added
    // again, so formulas that lead back to each other come to an end.
    for (size_t i = 0; i < variables.size(); ++i) { // formulas may be made of each other
        const std::string variable = variables[i];
        const bool isDifference = variable.find(differenceMark) != std::string::npos;
        const Names texts = info && !isDifference ? info->getVariableExpressions(variable, domain) : Names();
        for (const std::string& source : ExpressionEvaluator::getVariablesUsed(texts, false, variable))
            if (std::ranges::count(variables, source) == 0)
                variables.push_back(source);
        if (texts.empty())
            last.push_back(variable);
    }
    return variables;
}

Names findVariableSources(const Names& variables, const std::string& domain) {
    Names sources;
    followFormulas(variables, domain, sources);
    return sources;
}

bool mayLeap(const std::string& formula, const std::string& domain) {
    const ExpressionProgram program = ExpressionEvaluator::compile({formula}, "");
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    Names last;
    return program.mayLeap() ||
           std::ranges::any_of(followFormulas(program.variables(), domain, last), [&](const std::string& variable) {
               const Names texts = info ? info->getVariableExpressions(variable, domain) : Names();
               return !texts.empty() && ExpressionEvaluator::compile(texts, variable).mayLeap();
           });
}

bool isMadeOf(const std::string& variable, const std::string& domain, bool (*isWanted)(const std::string& name)) {
    Names last;
    const Names all = followFormulas({variable}, domain, last);
    // The first entry is the variable itself, which doesn't count as something it is made of.
    return std::any_of(all.begin() + 1, all.end(), isWanted);
}

} // namespace yol
