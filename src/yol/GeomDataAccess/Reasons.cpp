/*
 * Finds out why an object holds no geometry, and whether that is a settled result for given cases.
 * explainMiss puts the reason into words for the user. isOfOtherCases and isKnownToBeEmpty compare
 * the case paths of domains with those given, and call themselves for the objects that the
 * parameters from getSourceParameters name, so an answer may come from far up a chain of sources.
 */
#include "yol/GeomDataAccess/Reasons.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"

namespace yol {

std::string describeValue(const std::string& variable, float value) {
    std::string units;
    // Changes both the value and the units in place, so it must come before the formatting. A
    // value without units gets no brackets: 1234.5 stays "1234.5", and in metres becomes "1234.5
    // [m]".
    EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
    return StringUtilities::toString(value, "%.7g") + (units.empty() ? "" : " [" + units + "]");
}

void explainMiss(GeometricZAQObject& object) {
    Extents box;
    const std::vector<const Geometry*> meshes = findMeshes(object);
    for (const Geometry* mesh : meshes)
        box.add(mesh->getExtents());
    // Without meshes there is no range to tell, so the object keeps whatever reason it has.
    if (box.min.isUndefined() || !object.isA("deletable"))
        return;
    // Comes before the general message, since with no volume elements at all the place of the
    // object is not to blame.
    if (std::ranges::none_of(meshes, [](const Geometry* mesh) { return mesh->getNumElements() > 0; }))
        return object.setReasonIfEmpty(UserMsg("its results have surfaces alone, and no volume in which it could lie. "
                                               "An iso clip shows a part of a surface."));
    const auto describe = [](const Triplet& corner) {
        return describeValue("X", corner.x()) + ", " + describeValue("Y", corner.y()) + ", " +
               describeValue("Z", corner.z());
    };
    object.setReasonIfEmpty(
        UserMsg("it misses its domains, which reach from %1 to %2.").arg(describe(box.min)).arg(describe(box.max)));
}

// Do all of these have values in a domain? Those of the user are worked out for it.
static bool haveValues(const std::vector<std::string>& variables, const std::string& domain) {
    Geometry* const mesh = DataStorageBase::instance()->getGeometry(domain);
    // An empty list of variables is satisfied by any domain that has a geometry. isKnownToBeEmpty
    // relies on this for shapes that depend on no values.
    return mesh && std::ranges::all_of(variables, [&](const std::string& name) {
               const Variable* variable = mesh->getVariable(name);
               return variable && isDefined(variable->getMin());
           });
}

static std::vector<std::string> getVariablesOfShape(const GeometricZAQObject& object) {
    std::vector<std::string> variables;
    // An object that offers options may have a variable that does not shape it, so there it counts
    // for an isovolume alone. Limiters add theirs whatever the option.
    if (object.hasParam("Variable") && (!object.hasParam("Option") || object.getValue("Option") == "Isovolume"))
        variables.push_back(object.getValue("Variable"));
    for (const ZAQObject* limiter : object.getChildObjectsByType("ISO CLIP LIMITER"))
        variables.push_back(limiter->getValue("Variable"));
    return variables;
}

bool isShapedByValues(const GeometricZAQObject& object) {
    return !getVariablesOfShape(object).empty();
}

// The parameters that name what an object is made of.
static std::vector<std::string> getSourceParameters(const GeometricZAQObject& object) {
    const std::string option = object.hasParam("Option") ? object.getValue("Option") : "";
    if (option == "Boundary Intersection")
        return {"Boundary List", "Location"};
    if (option == "From Contour")
        return {"Contour Name"};
    if (option == "Transformed Surface" || option == "Offset From Surface")
        return {"Surface Name"};
    // An empty list means that no other object is named as a source. The loops of the callers then
    // find nothing to object to, and the domains decide.
    return object.hasParam("Location List") ? std::vector<std::string>{"Location List"} : std::vector<std::string>();
}

bool isOfOtherCases(const GeometricZAQObject& object, const std::vector<std::string>& cases) {
    const auto isInCases = [&](const std::string& path) { return std::ranges::count(cases, getPathOfCase(path)) > 0; };
    // A case in the object's own path settles the matter, and neither domains nor sources are
    // asked.
    if (!getPathOfCase(object.getPath()).empty())
        return !isInCases(object.getPath());
    // Also true for an object without available domains.
    if (std::ranges::none_of(object.getAvailableDomainNameList(), isInCases))
        return true;
    std::vector<std::string> unusable;
    return std::ranges::any_of(getSourceParameters(object), [&](const std::string& parameter) {
        const auto sources = findLocations(object, parameter, unusable);
        // One parameter suffices if all that it names belongs to other cases: an intersection
        // whose boundaries are in these cases but whose locations are all elsewhere cannot exist
        // here. A parameter that leads to no objects says nothing.
        return !sources.empty() && std::ranges::all_of(sources, [&](const GeometricZAQObject* source) {
            return isOfOtherCases(*source, cases);
        });
    });
}

bool isKnownToBeEmpty(GeometricZAQObject& object, const std::vector<std::string>& cases) {
    const bool isStructuralModel = object.hasParam("Option") && object.getValue("Option") == "VORYN";
    if (!object.isA("deletable") || Scheduler::instance().hasFailed(object) || isStructuralModel)
        return false; // such a model is there in all cases, and bears the loads of one
    const auto isInCases = [&](const std::string& domain) {
        return std::ranges::count(cases, getPathOfCase(domain)) > 0;
    };
    // A source is settled if it has a domain in these cases or is itself known to be empty there.
    // Each parameter that leads to objects needs at least one such source, or the emptiness may
    // merely come from what is lacking.
    const auto isKnown = [&](GeometricZAQObject* source) {
        return std::ranges::any_of(source->getDomainList(), isInCases) || isKnownToBeEmpty(*source, cases);
    };
    std::vector<std::string> unusable;
    for (const std::string& parameter : getSourceParameters(object))
        if (const auto sources = findLocations(object, parameter, unusable);
            !sources.empty() && std::ranges::none_of(sources, isKnown))
            return false;
    std::vector<std::string> variables = getVariablesOfShape(object);
    if (object.getType().starts_with("TURBO ")) // its place is only known in a machine
        variables.emplace_back("Streamwise Location");
    // Lastly one domain of these cases must hold all the variables at once. Two domains with half
    // of them each do not count.
    return std::ranges::any_of(object.getAvailableDomainNameList(), [&](const std::string& domain) {
        return isInCases(domain) && haveValues(variables, domain);
    });
}

} // namespace yol
