// Surfaces on which a variable has one value: ISOSURFACE and VORTEX CORE REGION.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// The variable, and what it is a formula of: where a formula of one variable has one value, so has that.
std::vector<std::string> findThoseOfOneValue(const std::string& variable, const std::string& domain) {
    // A formula of p alone gives p and the formula. One of p and T gives just the formula, because
    // p and T can both vary while the result stays the same.
    std::vector<std::string> found = findVariableSources({variable}, domain);
    if (found.size() > 1)
        found.clear();
    found.push_back(variable);
    return found;
}

// The work has two steps. The function given to buildDomainsAtOnce looks at a mesh, gathers the
// range and the last domain without the variable, and returns null or a second function. That one
// does the cutting and writes to none of the gathered values, which serve the messages at the end.
void cutByValue(GeometricZAQObject& object, const std::string& name, VarType type, float value) {
    PostExpressionServer::makeNamedVariable(name); // such as the difference of a component
    std::string lastWithout;
    bool isAnywhere = object.hasGeometry();
    // These start the wrong way round, so min > max at the end means that no domain had values.
    float min = FLT_MAX, max = -FLT_MAX;
    const std::optional<Triplet> axis = findAxis(name);
    buildDomainsAtOnce(object, [&](const std::string& path, Geometry& mesh) -> DomainCut {
        const Variable* variable = mesh.getVariable(name); // may be an expression of the user
        if (!variable) {
            lastWithout = path;
            return nullptr;
        }
        isAnywhere = true;
        // Here the variable exists but has no values. The domain counts for isAnywhere, yet must
        // not enter the range.
        if (!isDefined(variable->getMin(type)))
            return nullptr;
        // Taken before the test of reach, so that the range in the message covers domains that the
        // value misses, too.
        min = std::min(min, variable->getMin(type));
        max = std::max(max, variable->getMax(type));
        const auto* angle = dynamic_cast<const CyclicVariable*>(variable);
        // An axis or an angle is cut by a plane or half-plane and not by values at vertices, so
        // the range of those values doesn't rule a domain out.
        if (!axis && !angle && !mayReach(variable->getMin(type), variable->getMax(type), value))
            return nullptr;
        // The variable and the angle are copied because they are locals of this call. The path,
        // the mesh and the locals of cutByValue are held by reference and must outlive the
        // returned function.
        return [&, variable, angle, ofOneValue = findThoseOfOneValue(name, path)](GeometryAutoPtr& result) {
            const bool isInBorder =
                angle  ? GeometryIntersector::intersectWithHalfPlane(result, path, mesh, angle->getIsosurface(value))
                : axis ? GeometryIntersector::intersectWithGeometry(result.get(), path, &mesh, *axis, value,
                                                                    GeometryIntersector::End::atSides)
                       : GeometryIntersector::intersectWithGeometry(result.get(), path, &mesh, variable, type, value);
            if (!angle && !axis)
                for (Interpolant* toFaces : result->getFaceInterpolants())
                    if (auto* elements = dynamic_cast<ElementsInCut*>(toFaces))
                        elements->keepAtCorners(ofOneValue);
            // A cut in the border may be found from the neighbouring domain too. The mark in
            // CutPart tells later steps so.
            if (isInBorder)
                result = std::make_unique<CutPart>(std::move(*result), true);
        };
    });
    if (!isAnywhere && !lastWithout.empty())
        throw data::notFound(describeUnknownVariable(name, UserMsg("Variable '%1' is not valid in domain '%2'.")
                                                               .arg(name)
                                                               .arg(StringUtilities::pathBaseName(lastWithout))));
    // A reason is needed just for an empty result, and makes sense only once the variable was
    // found somewhere.
    if (object.hasGeometry() || !isAnywhere)
        return;
    // With values from 100000 to 100000.5 the difference 0.5 is below the tolerance of 1, so the
    // variable counts as the same everywhere. With values from 10 to 20 and a wanted 25, the last
    // message names all three.
    if (min > max)
        object.setReasonIfEmpty(UserMsg("'%1' has no values there.").arg(name));
    else if (max - min <= 1e-5f * std::max(std::abs(min), std::abs(max))) // but for rounding
        object.setReasonIfEmpty(UserMsg("'%1' is %2 everywhere.").arg(name).arg(describeValue(name, min)));
    else
        object.setReasonIfEmpty(UserMsg("'%1' is nowhere %2; it lies between %3 and %4.")
                                    .arg(name)
                                    .arg(describeValue(name, value))
                                    .arg(describeValue(name, min))
                                    .arg(describeValue(name, max)));
}

// Without a method, the swirling strength of the first fluid. The name of any variable will do as a method too.
std::string findVortexVariable(const ZAQObject& region) {
    const std::string method = region.getValue("Method Name");
    // The first match wins. A variable without a method of its own can't match by accident,
    // because an empty method is compared by its ending instead.
    for (const ZAQObject* variable : ZAQCoreAPI::instance()->getObjectsByCategory("variable"))
        if (const std::string own = variable->getValue("Method Name");
            method.empty() ? own.ends_with("Swirling Strength") : own == method)
            return variable->getName();
    if (method.empty())
        throw data::invalid(UserMsg("%1: no 'Method Name' is given.").arg(region.getName()));
    // No variable has this method, so it is taken for the name of one. If that is unknown too,
    // cutByValue throws.
    return method;
}

// Those in which the region may lie; "" where there are no others.
std::string findCases(const GeometricZAQObject& region) {
    const std::vector<std::string> domains = region.getAvailableDomainNameList();
    Names names;
    // getPathOfCase is applied to the domains, so a case counts if at least one domain of the
    // region lies in it. With three cases and domains in two of them, the result names those two.
    for (const ZAQObject* object : CaseObjects::getCases())
        if (std::ranges::count(domains, object->getPath(), getPathOfCase) > 0)
            names.push_back(object->getName());
    return names.size() == CaseObjects::getCases().size() ? "" : StringUtilities::vectorToString(names, ", ");
}

// Vortices lie on one side of 0, which the index of the method tells. Any other variable may have them anywhere.
float findVortexLevel(const GeometricZAQObject& region, const std::string& variable) {
    const float fraction = region.getFloatValue("Fractional Value");
    // Written as a negation so that a value that is not a number is refused as well.
    if (!(fraction >= 0 && fraction <= 1))
        throw data::invalid(UserMsg("%1: 'Fractional Value' must be from 0 to 1.").arg(region.getName()));
    VariableZAQObject* const object = VariableUtilities::findVariableObject(variable);
    const VariableZAQObject::Range range =
        object ? object->getRange(false, findCases(region)) : VariableZAQObject::Range();
    // This also catches a variable without an object, whose range is a default one, so object can
    // be used below.
    if (!range.isKnown())
        return 0;
    const float side = object->getValue("Iso Level Index").empty() ? 0 : object->getFloatValue("Iso Level Index");
    // With a range from -5 to 20 and a fraction of 0.1, index 1 gives 2, index -1 gives -0.5 and
    // index 0 gives -2.5. The clamp matters when 0 is outside: from 3 to 20, index 1 starts at 3
    // and gives 4.7.
    const float from = side == 0 ? range.min : std::clamp(0.f, range.min, range.max);
    return from + fraction * ((side < 0 ? range.min : range.max) - from);
}

} // namespace

// For other types this is false, whatever they lack. intersectBoundaries asks it too, so that a
// line on such a surface stays empty as well.
bool waitsForMachine(const GeometricZAQObject& object) {
    return object.getType() == "INTERNAL ISOSURFACE" &&
           (!DataStorageBase::instance()->hasVariableObject(object.getValue("Variable")) ||
            !object.getMissingDomains().empty());
}

void buildIsosurface(GeometricZAQObject& isosurface) {
    if (waitsForMachine(isosurface))
        return isosurface.deleteAllGeometry();
    cutByValue(isosurface, isosurface.getValue("Variable"),
               Variable::getVarType(isosurface.getValue("Variable Boundary Values")),
               GeometricZAQObject::getFloatValueOf(isosurface.getValue("Variable"), isosurface, "Value"));
}

// The variable is stored because getSidesOfVortexCoreRegion reads it back. The level is stored
// just as text for the user; the cut takes the number.
void buildVortexCoreRegion(GeometricZAQObject& region) {
    const std::string variable = findVortexVariable(region);
    region.setValueWithoutPending("Variable", variable);
    const float value = findVortexLevel(region, variable);
    region.setValueWithoutPending("Actual Isosurface Value", describeValue(variable, value));
    region.deleteAllGeometry(); // it may have been cut by another variable or value
    cutByValue(region, variable, VarType::Current, value);
}

// Needs the "Variable" that the build has set. The level is worked out again from the range, not
// read from the stored text, which may be rounded.
SidesOfSurface getSidesOfVortexCoreRegion(const GeometricZAQObject& region, Geometry& geometry) {
    return getSidesOfIsosurface(region, geometry, findVortexLevel(region, region.getValue("Variable")));
}

} // namespace yol
