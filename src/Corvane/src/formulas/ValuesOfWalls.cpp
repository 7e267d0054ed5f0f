/*
 * Works out a formula at the vertices from the walls' own values, and tells whether a variable has
 * such values beside the shown ones. Both functions go back to what the variable is made of. The
 * evaluation copies these sources, with their Hybrid values, into a geometry of its own and asks
 * that one for the formula, so the caller's geometry needn't switch what it shows.
 */
#include "Corvane/src/formulas/ValuesOfWalls.h"

#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"

#include <algorithm>

namespace yol {

bool hasOthersOnWalls(const std::string& variable, Geometry& geometry) {
    const std::string domain = PointsOfGeometry::findHomeDomain(geometry);
    const ExpressionScope scope(domain);
    const auto* const component = dynamic_cast<const ScalarVariable*>(geometry.getVariable(variable));
    // A component is looked up by its vector, whose values are the ones that may have others on
    // walls.
    const std::string whole = component && component->isComponent() ? component->getVectorName() : variable;
    return std::ranges::any_of(findVariableSources({whole}, domain), [&](const std::string& source) {
        const Variable* const values = geometry.getVariable(source);
        // A source whose global type is Hybrid already shows the walls' own values, so it doesn't
        // count.
        return values && values->getGlobalType() != VarType::Hybrid &&
               values->getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid);
    });
}

std::unique_ptr<Variable> evaluateWithWalls(const std::string& variable, Geometry& geometry) {
    const std::string domain = PointsOfGeometry::findHomeDomain(geometry);
    if (Geometry::getGeometryInfo()->getVariableExpressions(variable, domain).empty() ||
        !hasOthersOnWalls(variable, geometry))
        return nullptr;
    const ExpressionScope scope(domain);
    const Variable::Description ofWalls{VarType::Hybrid};
    Geometry points;
    points.setDomain(domain);
    points.getVertices() = geometry.getVertices();
    for (const std::string& source : findVariableSources({variable}, domain)) {
        const Variable* const values = geometry.getVariable(source);
        if (const auto* vector = dynamic_cast<const VectorVariable*>(values))
            points.makeSystemVariable(source, TripletYOLVector(vector->getTripletValues(ofWalls)), VarLocation::Vertex);
        else if (const auto* scalar = dynamic_cast<const ScalarVariable*>(values))
            points.makeSystemVariable(source, FloatYOLVectorConcrete(scalar->getFloatValues(ofWalls)),
                                      VarLocation::Vertex);
    }
    const Variable* const made = points.getVariable(variable);
    // The clone outlives points, which ends with this function.
    return made ? made->clone() : nullptr;
}

} // namespace yol
