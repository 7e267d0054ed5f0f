/*
 * Cuts the mesh of each domain where a variable has the wanted value, and fails if the variable
 * turns up in none of them.
 */
#include "Corvane/src/objects/IsosurfaceCalcFunc.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

void IsosurfaceCalcFunc::build(GeometricZAQObject& object) {
    const std::string name = object.getValue("Variable");
    const VarType type = Variable::getVarType(object.getValue("Variable Boundary Values"));
    const float value = object.getFloatValue("Value");

    std::string lastWithout;
    // Geometry from before counts as proof that the variable exists, so a domain without it raises
    // no error then.
    bool isAnywhere = object.hasGeometry();
    buildForEachDomain(object, [&](Geometry& result, const std::string& path, Geometry& mesh) {
        const Variable* variable = DataStorageBase::instance()->getVariable(name, path);
        if (!variable) {
            lastWithout = path;
            return;
        }
        isAnywhere = true;
        // Both ends belong to the range: with values from 2 to 8, 8 is cut, while 9 leaves the
        // result untouched.
        if (value >= variable->getMin(type) && value <= variable->getMax(type))
            GeometryIntersector::intersectWithGeometry(&result, path, &mesh, variable, type, value);
    });
    // If no domain was visited, lastWithout is empty and nothing is thrown.
    if (!isAnywhere && !lastWithout.empty())
        throw data::notFound("IsosurfaceCalcFunc", "build",
                             UserMsg("Variable '%1' is not valid in domain '%2'.")
                                 .arg(name)
                                 .arg(StringUtilities::pathBaseName(lastWithout)));
}

} // namespace yol
