#include "Corvane/src/variables/StandInGenerator.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

bool StandInGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    // A supplementary geometry is looked up by the path of its master.
    const TROVDIImp* const results =
        OpenCases::getDI(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain), "");
    return results && !results->getVariableInfoMap().contains(name) && VariableUtilities::findStandIn(name);
}

Variable* StandInGenerator::getVariable(const std::string& name, const std::string& domain) const {
    Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
    if (!mesh)
        return nullptr;
    const ExpressionProgram program =
        ExpressionEvaluator::compile({VariableUtilities::findStandIn(name)->getValue("Expression")}, name);
    PointsOfGeometry points(*mesh, VarLocation::Vertex);
    // One value for each point, in the order in which the evaluator fills them.
    FloatYOLVectorConcrete values(points.size());
    ExpressionEvaluator::evaluate(program, points, values.data());
    return VariableUtilities::storeGenerated(name, domain,
                                             std::make_unique<ScalarVariable>(std::move(values), VarType::System));
}

} // namespace yol
