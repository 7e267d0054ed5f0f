/*
 * Keeps the objects of difference variables in step with the variables they are made from.
 * update() sorts the existing differences into those to keep, delete or remake, and then adds
 * missing ones, while create() makes a single one on request; both leave the making to make().
 * Objects refer to each other by name through their "Variable" parameter and are looked up again
 * each time, so deletions must come before anything is made under the same name. The only state
 * kept here is the set of names already warned about.
 */
#include "Corvane/src/compare/DifferenceVariableObjects.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

using CaseObjects::set;

namespace {

const std::string formulaType = "FORMULA"; // of which a function was asked for the difference

// Tests the variable itself, not whether its difference exists. Components are refused because
// make() creates theirs along with the vector's difference, and a name that
// differenceVariableName() gives back unchanged would clash with its own source.
bool canHaveDifference(const ZAQObject& variable) {
    static const std::set<std::string> ofMeshOrSurfaces = {
        "Connectivity Number", "Edge Length Ratio",  "Element Volume Ratio", "Force", "Length",
        "Mass Flow",           "Maximum Face Angle", "Minimum Face Angle"};
    const std::string& name = variable.getName();
    const std::string recipe = variable.getValue("Recipe");
    if (recipe == "Difference" || recipe == "Vector Component" || !variable.getValue("Related Object").empty() ||
        name == "X" || name == "Y" || name == "Z" || differenceVariableName(name) == name)
        return false;
    std::string base, other;
    std::string fluid, material, first, second, component, more;
    // Only the base name counts for the list above, so a variable is refused whatever other pieces
    // its name has.
    VariableDefStoreBase::instance()->splitVariableName(name, fluid, material, base, first, second, component, more,
                                                        other);
    return !ofMeshOrSurfaces.contains(base);
}

// These variables get their difference with the comparison, the others when a plot or a chart shows it.
bool getsDifferenceUnasked(const ZAQObject& variable) {
    static const BoolFromEnvironment onlyMainOnes("YOL_NOT_ALL_DIFF_VARS");
    if (onlyMainOnes)
        return variable.getName() == "Pressure" || variable.getName() == "Velocity";
    return !DataStorage::isOfMachine(variable) && !variable.getBoolValue("Boundary Only");
}

std::vector<ZAQObject*> getDifferences() {
    std::vector<ZAQObject*> variables = ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable");
    std::ranges::copy(ObjectDB::instance()->getAllObjectsByType(formulaType), std::back_inserter(variables));
    std::erase_if(variables, [](const ZAQObject* variable) { return !isDifferenceVariable(variable->getName()); });
    return variables;
}

// Works on a new object or on one already at this path, whose parameters it then overwrites. The
// source is the original variable for a difference, but the vector's difference for a component.
ZAQObject& makeVariable(const std::string& path, const std::string& recipe, const std::string& source) {
    ZAQObject& object = CaseObjects::getOrCreate(path);
    set(object, "Recipe", recipe);
    set(object, "Variable", source);
    set(object, "User Level", "2");
    set(object, "Can Be Overwritten", "No");
    set(object, "Variable Location", "Vertex");
    return object;
}

// "Velocity u" for its difference of that name. "" for all others.
std::string findOwnNameOfComponent(const std::string& difference) {
    const std::string name = StringUtilities::removeFromEnd(difference, ".Difference");
    // An unchanged name had no such ending. "Pressure.Difference" gives "Pressure", which is no
    // component, and so "" in the end.
    const ZAQObject* variable = name == difference ? nullptr : VariableUtilities::findVariableObject(name);
    return variable && variable->getValue("Recipe") == "Vector Component" ? name : "";
}

void deleteWithComponents(const std::string& name) {
    VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    if (!variable)
        return;
    // The paths are collected before anything is deleted, as the object pointers can't be relied
    // on afterwards.
    Names paths;
    for (const ZAQObject* object : variable->withComponents())
        paths.push_back(object->getPath());
    CaseObjects::deleteObjects(paths);
}

} // namespace

void DifferenceVariableObjects::update() {
    // The loop only collects, since deleting within it would leave later pointers of the list
    // dangling.
    Names orphans, named;
    std::vector<const VariableZAQObject*> changed; // from a vector to a scalar, or the other way
    for (const ZAQObject* difference : getDifferences()) {
        if (difference->getValue("Recipe") != "Difference") {
            // Components such as "Velocity.Difference X" go with their vector and need nothing
            // here. Names such as "Velocity u.Difference" are checked at the end.
            if (difference->getName().ends_with(".Difference"))
                named.push_back(difference->getName());
            continue;
        }
        const VariableZAQObject* source = VariableUtilities::findVariableObject(difference->getValue("Variable"));
        const bool canBe = source && canHaveDifference(*source);
        // A scalar source with a difference of type "VECTOR VARIABLE" compares false with true, so
        // that difference is deleted and made anew.
        if (canBe && source->isVector() == (difference->getType() == "VECTOR VARIABLE"))
            continue;
        orphans.push_back(difference->getName());
        if (canBe)
            changed.push_back(source);
    }
    // This has to precede make(), which leaves out a difference whose name is still taken. The
    // sources in the other list survive it, as canHaveDifference() refuses differences and their
    // components.
    std::ranges::for_each(orphans, deleteWithComponents);
    // Remade even if getsDifferenceUnasked() says no, so that a difference once asked for isn't
    // lost when its source changes.
    for (const VariableZAQObject* source : changed)
        make(*source);
    // Where objects share a name, only the one that the lookup by name returns is used.
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("variable"))
        if (VariableUtilities::findVariableObject(variable->getName()) == variable &&
            findDifferenceVariable(variable->getName()).empty() && getsDifferenceUnasked(*variable) &&
            canHaveDifference(*variable))
            make(dynamic_cast<const VariableZAQObject&>(*variable));
    for (const std::string& name : named) // the component may have become another one
        if (!nameComponent(name))
            deleteWithComponents(name);
}

std::string DifferenceVariableObjects::create(const std::string& name) {
    const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    // A component leads to its vector: for "Velocity u" the difference of "Velocity" is made, and
    // the final lookup by the name asked for finds the matching component.
    if (variable && variable->getValue("Recipe") == "Vector Component")
        variable = VariableUtilities::findVariableObject(variable->getValue("Variable"));
    if (variable && findDifferenceVariable(name).empty() && canHaveDifference(*variable)) {
        make(*variable);
        for (const std::string& made : {variable->getName(), name}) // a chart wants its units at once
            if (const std::string difference = findDifferenceVariable(made); !difference.empty())
                VariableUtilities::findVariableObject(difference)->calculate("top");
    }
    return findDifferenceVariable(name);
}

bool DifferenceVariableObjects::nameComponent(const std::string& name) {
    const std::string component = findOwnNameOfComponent(name);
    const std::string meant = component.empty() ? "" : findDifferenceVariable(component);
    if (meant.empty() || meant == component)
        return false;
    const ZAQObject& difference = *VariableUtilities::findVariableObject(meant);
    // Equal when both take the same component of the same vector difference. Then the existing
    // object stays as it is; otherwise it is rewritten under its old path.
    const auto isLikeIt = [&](const ZAQObject& object) {
        return std::ranges::all_of(std::array{"Variable", "Component Index"}, [&](const char* parameter) {
            return object.getValue(parameter) == difference.getValue(parameter);
        });
    };
    if (const ZAQObject* known = VariableUtilities::findVariableObject(name); known && isLikeIt(*known))
        return true;
    ZAQObject& object = makeVariable("/SCALAR VARIABLE:" + name, "Vector Component", difference.getValue("Variable"));
    set(object, "Component Index", difference.getValue("Component Index"));
    object.calculate("top"); // whoever names it wants its units at once
    return true;
}

// Callers check canHaveDifference() and that no difference exists yet, because any object found
// under the new name counts as a foreign variable here.
void DifferenceVariableObjects::make(const VariableZAQObject& source) {
    const std::string& variable = source.getName();
    const std::string name = differenceVariableName(variable);
    if (VariableUtilities::findVariableObject(name)) {
        const UserMsg text = UserMsg("'%1' is the name of another variable, so the difference of '%2' is left out.")
                                 .arg(name)
                                 .arg(variable);
        // insert() reports true only for a new name, so repeated updates don't repeat the warning.
        if (leftOut_.insert(name).second)
            warn(text);
        return;
    }
    // The formula type is tested first, so the difference of a formula is a formula even if its
    // source is a vector.
    const std::string type = source.getType() == formulaType ? formulaType
                             : source.isVector()             ? "VECTOR VARIABLE"
                                                             : "SCALAR VARIABLE";
    ZAQObject& difference = makeVariable('/' + type + ':' + name, "Difference", variable);
    set(difference, "Variable Description", "Difference of " + variable);
    // The stored index counts from 1: index 0 is written as "1", and computeOn() subtracts 1
    // again. A component name already in use is left alone.
    if (source.isVector())
        for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(name))
            if (!VariableUtilities::findVariableObject(component))
                set(makeVariable("/SCALAR VARIABLE:" + component, "Vector Component", name), "Component Index",
                    std::to_string(index + 1));
}

void DifferenceVariableObjects::deleteAll() {
    CaseObjects::deleteObjects(pathsOf(getDifferences()));
    // This also takes the formulas whose names aren't those of differences, which getDifferences()
    // filters out.
    CaseObjects::deleteObjects(ObjectDB::instance()->getAllObjectPathsByType(formulaType));
    leftOut_.clear();
}

void DifferenceVariableObjects::forgetValues() const {
    for (ZAQObject* difference : getDifferences()) {
        difference->calculate("top"); // at once: whoever steps through timesteps asks for values without an update
        // The cast to a reference throws std::bad_cast if an object is of another class.
        dynamic_cast<GenericZAQObject&>(*difference).setPending();
    }
}

} // namespace yol
