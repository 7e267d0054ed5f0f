/*
 * Hands the yol library its geometry helper, expression server and function calculator; the first
 * two are function-local statics, so their addresses stay valid after the call returns.
 */
#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/regions/GeometryInfo.h"
#include "yol/GeomDataAccess/ExpressionServer.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

void connectLibraries() {
    static GeometryInfo geometryInfo;
    static ExpressionServer expressionServer;
    Geometry::setGeometryInfo(&geometryInfo);
    expressionServer.registerWithEvaluator();
    FunctionCalculator::instance();
}

} // namespace yol
