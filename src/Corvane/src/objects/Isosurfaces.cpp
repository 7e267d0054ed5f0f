// Surfaces on which a variable has one value: ISOSURFACE and VORTEX CORE REGION.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

std::string toText(const std::string& variable, float value) {
    std::string units;
    EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
    return StringUtilities::toString(value, "%.6g") + (units.empty() ? "" : " [" + units + "]");
}

void cutByValue(GeometricZAQObject& object, const std::string& name, VarType type, float value) {
    std::string lastWithout;
    bool isAnywhere = object.hasGeometry();
    float min = FLT_MAX, max = -FLT_MAX;
    const std::optional<Triplet> axis = findAxis(name);
    buildDomainsAtOnce(object, [&](const std::string& path, Geometry& mesh) -> DomainCut {
        const Variable* variable = mesh.getVariable(name); // may be an expression of the user
        if (!variable) {
            lastWithout = path;
            return nullptr;
        }
        isAnywhere = true;
        if (!isDefined(variable->getMin(type)))
            return nullptr;
        min = std::min(min, variable->getMin(type));
        max = std::max(max, variable->getMax(type));
        if (!axis && !findCycle(variable) && !mayReach(variable->getMin(type), variable->getMax(type), value))
            return nullptr;
        return [&, variable](GeometryAutoPtr& result) {
            if (axis ? GeometryIntersector::intersectWithGeometry(result.get(), path, &mesh, *axis, value)
                     : GeometryIntersector::intersectWithGeometry(result.get(), path, &mesh, variable, type, value))
                result = std::make_unique<CutPart>(std::move(*result), true);
        };
    });
    if (!isAnywhere && !lastWithout.empty())
        throw data::notFound(describeUnknownVariable(name, UserMsg("Variable '%1' is not valid in domain '%2'.")
                                                               .arg(name)
                                                               .arg(StringUtilities::pathBaseName(lastWithout))));
    if (min <= max && (value < min || value > max) && !object.hasGeometry() &&
        WarningsOnce::isNew(object.getPath() + " is nowhere " + std::to_string(value)))
        ErrorReporter::instance().reportError(
            ErrorMsg(UserMsg("%1 is empty: '%2' is nowhere %3; it lies between %4 and %5.")
                         .arg(object.getName())
                         .arg(name)
                         .arg(toText(name, value))
                         .arg(toText(name, min))
                         .arg(toText(name, max)),
                     errorType::warning));
}

// Without a method, the swirling strength of the first fluid. The name of any variable will do as a method too.
std::string findVortexVariable(const ZAQObject& region) {
    const std::string method = region.getValue("Method Name");
    for (const ZAQObject* variable : ZAQCoreAPI::instance()->getObjectsByCategory("variable"))
        if (const std::string own = variable->getValue("Method Name");
            method.empty() ? own.ends_with("Swirling Strength") : own == method)
            return variable->getName();
    if (method.empty())
        throw data::invalid(UserMsg("%1: no 'Method Name' is given.").arg(region.getName()));
    return method;
}

} // namespace

bool waitsForVariable(const GeometricZAQObject& object) {
    return object.getType() == "INTERNAL ISOSURFACE" &&
           !DataStorageBase::instance()->hasVariableObject(object.getValue("Variable"));
}

void buildIsosurface(GeometricZAQObject& isosurface) {
    if (waitsForVariable(isosurface))
        return isosurface.deleteAllGeometry();
    cutByValue(isosurface, isosurface.getValue("Variable"),
               Variable::getVarType(isosurface.getValue("Variable Boundary Values")),
               GeometricZAQObject::getFloatValueOf(isosurface.getValue("Variable"), isosurface, "Value"));
}

void buildVortexCoreRegion(GeometricZAQObject& region) {
    const std::string variable = findVortexVariable(region);
    region.setValueWithoutPending("Variable", variable);
    const float fraction = region.getFloatValue("Fractional Value");
    if (!(fraction >= 0 && fraction <= 1))
        throw data::invalid(UserMsg("%1: 'Fractional Value' must be from 0 to 1.").arg(region.getName()));
    VariableZAQObject* object = VariableUtilities::findVariableObject(variable);
    const VariableZAQObject::Range range = object ? object->getRange(false) : VariableZAQObject::Range();
    const float value = range.isKnown() ? range.min + fraction * (range.max - range.min) : 0;
    region.setValueWithoutPending("Actual Isosurface Value", toText(variable, value));
    region.deleteAllGeometry(); // it may have been cut by another variable or value
    cutByValue(region, variable, VarType::Current, value);
}

} // namespace yol
