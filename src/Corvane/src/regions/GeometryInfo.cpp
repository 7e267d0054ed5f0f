/*
 * Answers questions about variables, domain geometries and wall boundaries from the data storage
 * and the object database. A variable is judged by its object where it has one, and otherwise by
 * its name. The updater at the end works the other way round: when an expression changes, it
 * follows the dependents and deletes what was computed from them, both on the geometries of
 * objects and in the storage.
 */
#include "Corvane/src/regions/GeometryInfo.h"

#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// When this is on, a changed expression still removes the expressions held by geometries, but
// computed variables stay, there and in the storage.
const BoolFromEnvironment keepsComputedVariables("LUMORA_DISABLE_EXPRESSION_CACHE_UPDATE");

DataStorage& store() {
    return *DataStorage::instance();
}

// Variables that the engine makes for itself or finds in results files, never expressions.
bool isPlainName(const std::string& name) {
    return name.ends_with(" - internal") || name.find(".Fourier Coefficient") != std::string::npos ||
           TROVDI::instance()->hasVariable(name, "");
}

bool isExpressionObject(const ZAQObject& object) {
    return object.getValue("Recipe") == "Expression";
}

std::vector<std::string> getExpressions(const ZAQObject& object) {
    // The result has at least one entry, which getUnits relies on when it takes the first. The
    // units of a vector therefore follow from its X expression alone.
    if (object.isA("vector-variable"))
        return {object.getValue("X Expression"), object.getValue("Y Expression"), object.getValue("Z Expression")};
    return {object.getValue("Expression")};
}

std::string getUnits(const std::string& name, const ZAQObject* object) {
    // The units of an expression come from the dimensions of its formula; all else, including a
    // name without an object, is looked up among the variable definitions.
    return object && isExpressionObject(*object)
               ? UnitsConverter::instance().getBaseUnitName(
                     ExpressionEvaluator::getDimensions(getExpressions(*object).front(), ""))
               : VariableDefStoreBase::instance()->getBaseUnits(name, true);
}

float readLimit(const ZAQObject& object, const char* parameter, const std::string& units) {
    // An empty parameter means that no limit is set, which must stay distinct from a limit of 0.
    return object.getValue(parameter).empty() ? UNDEFINED : object.getFloatValue(parameter, units);
}

} // namespace

// --- Variables

void GeometryInfo::getDomainVariables(const std::string& name, std::vector<std::string> domains,
                                      std::vector<Variable*>& variables) const {
    // For a variable that belongs to an object, the caller's list is left as it was, not emptied.
    // Otherwise it gets one entry per domain, in the order of the domains.
    const GenericZAQObject* object = store().getVariableObject(name);
    if (object && !object->getValue("Related Object").empty())
        return; // it belongs to an object, not to domains
    variables.clear();
    for (const std::string& domain : domains)
        variables.push_back(store().getVariable(name, domain));
}

void GeometryInfo::completeRange(const std::string& variable) const {
    if (VariableZAQObject* object = VariableUtilities::findVariableObject(variable))
        object->completeRange();
}

bool GeometryInfo::calculateVariableOnGeometry(const std::string&, Geometry*) const {
    return false; // only turbo coordinates need it
}

std::vector<std::string> GeometryInfo::getFluids(const std::string& domain) {
    return store().getPhases(1, domain);
}

bool GeometryInfo::getVariableInfo(const std::string& name, int& components, bool& isExpression,
                                   std::vector<std::string>& expressions, bool& secondFlag, float& min, float& max,
                                   std::string& units) const {
    secondFlag = false;
    // Without an object only secondFlag and isExpression are set, and the other outputs keep what
    // the caller had in them. With one, expressions is still filled only for the recipe
    // "Expression".
    const GenericZAQObject* object = store().getVariableObject(name);
    isExpression = object ? isExpressionObject(*object) : !isPlainName(name);
    if (!object)
        return false;
    components = object->isA("vector-variable") ? 3 : 1;
    if (isExpression)
        expressions = getExpressions(*object);
    // The units must be known before the limits, which are read in them.
    units = getUnits(name, object);
    min = readLimit(*object, "VarMin", units);
    max = readLimit(*object, "VarMax", units);
    return true;
}

bool GeometryInfo::variableExists(const std::string& name, const std::string& domain) const {
    const GenericZAQObject* object = store().getVariableObject(name);
    // The object alone decides, unless a domain is given and the variable is a component of a
    // vector. Then the vector has to be there.
    if (!object || domain.empty() || object->getValue("Recipe") != "Vector Component")
        return object != nullptr;
    const std::string vector = object->getValue("Variable");
    // The vector counts when the results have it in this domain. One that TROVDI doesn't find
    // without a domain either, but that has an object of its own, counts for whatever domain is
    // asked about.
    return TROVDI::instance()->hasVariable(vector, domain) ||
           (!TROVDI::instance()->hasVariable(vector, "") && store().hasVariableObject(vector));
}

bool GeometryInfo::isExpression(const std::string& name) const {
    // Only a name without an object can be an expression here. A variable whose object has the
    // recipe "Expression" gives false, while getVariableInfo reports it as one.
    return !store().hasVariableObject(name) && !isPlainName(name);
}

bool GeometryInfo::getVariableBaseUnits(const std::string& name, std::string& units) const {
    // The result is true for unknown names too, so it doesn't tell whether the variable exists.
    units = getUnits(name, store().getVariableObject(name));
    return true;
}

Variable* GeometryInfo::getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) {
    return store().getBoundaryFlow(name, geometry, location);
}

// --- Geometry

void GeometryInfo::getDomainGeometries(std::vector<Geometry*>& geometries) const {
    geometries.clear();
    // Keeps one entry per domain, even where the storage returns null, so callers have to check
    // each pointer. The overload below leaves such domains out, and its result can be shorter than
    // the list of domains it was given.
    for (const std::string& domain : ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"))
        geometries.push_back(store().getGeometry(domain));
}

void GeometryInfo::getDomainGeometries(std::vector<std::string> domains, std::vector<Geometry*>& geometries) const {
    geometries.clear();
    for (const std::string& domain : domains)
        if (Geometry* geometry = store().getGeometry(domain))
            geometries.push_back(geometry);
}

std::unique_ptr<ExternalInterpolant> GeometryInfo::makeExternalInterpolant(const TripletYOLVector& points,
                                                                           const std::vector<std::string>& domains,
                                                                           bool projectOutside) {
    return DomainGeometryBase::makeExternalInterpolant(points, domains, projectOutside, true);
}

void GeometryInfo::calculateTransformVariables(Geometry*, const std::string&) const {} // only in turbo coordinates

// Other regions are walls where the boundary is one that they are part of.
bool GeometryInfo::isGeometryWallBoundary(Geometry* geometry) {
    // The name of a geometry serves as the path of its region. A null geometry, or a name that
    // leads to no 2D region, is no wall.
    const ZAQObject* region = geometry ? ObjectDB::instance()->getObjectByPath(geometry->getName()) : nullptr;
    if (!region || !region->isA("region2d"))
        return false;
    // A region that is no boundary itself is judged by the first boundary that lists it, by name
    // or by path. If none does, it is no wall.
    if (region->getType() != "BOUNDARY") {
        const std::vector<ZAQObject*> boundaries = ObjectDB::instance()->getAllObjectsByType("BOUNDARY");
        const auto found = std::find_if(boundaries.begin(), boundaries.end(), [&](const ZAQObject* boundary) {
            const std::string parts = boundary->getValue("Region List");
            return StringUtilities::isInList(parts, region->getName()) ||
                   StringUtilities::isInList(parts, region->getPath());
        });
        if (found == boundaries.end())
            return false;
        region = *found;
    }
    return region->getValue("Boundary Type") == "WALL" && !region->getBoolValue("Is Immersed Object") &&
           !region->getBoolValue("Is Permeable");
}

// --- Expressions that change

void GeometryDependencyUpdater::updateDependentObjects(const std::string& name) {
    // Both containers start from the changed expression: names collects what has to be deleted,
    // and changed is the queue of schedulers whose dependents are still to be visited.
    std::set<std::string> names{name};
    std::vector<const SchedulerObject*> changed;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("EXPRESSIONS"))
        changed.push_back(static_cast<const GenericZAQObject*>(object)->findScheduler(name));
    // The queue grows while it is worked through, so it is walked by index; iterators would become
    // invalid when it reallocates. An entry is null where an EXPRESSIONS object has no scheduler
    // for the name, and then has no dependents.
    for (size_t i = 0; i < changed.size(); ++i)
        for (const SchedulerObject* dependent :
             changed[i] ? changed[i]->getDependents() : std::vector<SchedulerObject*>()) {
            const GenericZAQObject& owner = *dependent->getOwner();
            const bool isExpression = owner.getType() == "EXPRESSIONS";
            // One EXPRESSIONS object owns many expressions, so there the type of the scheduler
            // gives the name, while a variable goes by the name of its object. A name already in
            // the set isn't queued again, which ends the walk even if dependents lead back to the
            // start. Dependents with other owners are passed over.
            if ((isExpression || owner.isA("variable")) &&
                names.insert(isExpression ? dependent->getType() : owner.getName()).second)
                changed.push_back(dependent);
        }

    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("geometry")) {
        const auto* shown = dynamic_cast<GeometricZAQObject*>(object);
        for (Geometry* geometry : shown ? shown->getGeometryInStorage() : std::vector<Geometry*>()) {
            // Expressions go from the geometry altogether, whatever their names, while variables
            // go only when they are among the names collected above.
            geometry->deleteAllExpressions();
            if (!keepsComputedVariables)
                for (const std::string& computed : names)
                    geometry->deleteVariable(computed);
        }
    }
    // The storage keeps its own computed variables, so they are deleted there as well, not just on
    // the geometries.
    if (!keepsComputedVariables)
        for (const std::string& computed : names)
            store().deleteVariable(computed, false);
}

} // namespace yol
