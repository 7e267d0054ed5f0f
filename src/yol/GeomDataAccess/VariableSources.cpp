#include "yol/GeomDataAccess/VariableSources.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/Geometry.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <set>

namespace yol {

Names findVariableSources(const Names& variables, const std::string& domain) {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    Names sources, open = variables;
    std::set<std::string> seen(open.begin(), open.end());
    while (!open.empty()) {
        const std::string variable = std::move(open.back());
        open.pop_back();
        const bool isDifference = variable.find(differenceMark) != std::string::npos;
        const Names texts = info && !isDifference ? info->getVariableExpressions(variable, domain) : Names();
        for (const std::string& source : ExpressionEvaluator::getVariablesUsed(texts, false, variable))
            if (seen.insert(source).second)
                open.push_back(source);
        if (texts.empty())
            sources.push_back(variable);
    }
    return sources;
}

} // namespace yol
