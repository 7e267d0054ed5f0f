/*
 * Keeps the settings of variables in step with what they are made from, and decides what happens
 * when a user's variable and one of the results share a name. The event "top" leads through
 * calculate, which drops old ranges and values, to recalculate, where the recipe selects how units
 * and other settings are found. Location and components follow last, because they build on those
 * settings. The event "bndValues" switches between kinds of values already stored. A user's
 * variable hidden by results is either put aside or still computed for results that lack it, and
 * ofResults_ remembers which cases the user was told about.
 */
#include "Corvane/src/variables/VariableZAQObject.h"

#include "Corvane/src/formulas/ElementExpressions.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/isSystemVariable.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/variables/FreeNames.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/Temperatures.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectFactory.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/TextRun.h"

namespace yol {

namespace {

// The place is a default argument because those are evaluated at the call. Asked for in the body,
// it would be that of this helper and not of the code that refuses.
template <class E>
E refusal(const MessageText& text, const CodePlace& place = CodePlace::current()) {
    return E(text, place);
}

// The turbo surface or line on which a variable is an average round the axis; null for other variables.
const GenericZAQObject* findTurboOwner(const std::string& relatedObject) {
    // Null comes back for an empty path, an unknown object and one outside the category
    // "turbo-object", so callers can use the result as a test.
    const ZAQObject* owner = relatedObject.empty() ? nullptr : ObjectDB::instance()->getObjectByPath(relatedObject);
    return owner && owner->isA("turbo-object") ? dynamic_cast<const GenericZAQObject*>(owner) : nullptr;
}

// The variable that another one is made of.
VariableZAQObject& getSource(const VariableZAQObject& variable, const std::string& parameter) {
    // Never gives null: an unset parameter throws data::invalid, and a name that no variable has
    // throws data::notFound with the text of describeUnknownVariable.
    const std::string source = variable.getValue(parameter);
    if (source.empty())
        throw refusal<data::invalid>(
            UserMsg("Variable '%1' cannot be computed: it has no '%2'.").arg(variable.getName()).arg(parameter));
    if (VariableZAQObject* found = VariableUtilities::findVariableObject(source))
        return *found;
    throw refusal<data::notFound>(describeUnknownVariable(
        source,
        UserMsg("Variable '%1' cannot be computed: there is no variable '%2'.").arg(variable.getName()).arg(source)));
}

// Its turn comes later, yet what it tells is needed now.
void follow(SchedulerObject& event) {
    // Noted even when the event is up to date, so the reading is known in both cases; the update
    // runs just for a pending one.
    Reads::noteResult(event);
    if (event.isPending())
        event.update(false);
}

// Each surface and line has values of its own, of which its domain knows nothing. Flows may be in the domains too.
bool isOfPlaces(const std::string& name, bool withFlows, std::set<std::string> onTheWay = {}) {
    // Searches the sources of a formula, and theirs in turn, until one belongs to surfaces. An
    // unknown name has no sources and gives false unless isOfSurfaces knows it.
    const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
    if (isOfSurfaces(name) || (withFlows && VariableUtilities::hasFaceValues(name)))
        return true;
    // With a = b + 1 and b = a * 2, the search goes from a to b and back to a, which is in the set
    // already, and ends there. The set is passed by value, so each branch has its own path.
    if (!onTheWay.insert(name).second)
        return false; // formulas may be made of each other
    return variable && std::ranges::any_of(DataStorage::getSources(*variable), [&](const std::string& source) {
               return isOfPlaces(source, withFlows, onTheWay);
           });
}

// What copyFrozen stores beside the copied values and describeFrozen puts back. "User Units" and
// "Variable Group" are absent: copyFrozen sets them once, and a later change to them is not
// undone.
constexpr const char* ofCopiedValues[] = {
    "Has Hybrid Values",         "Variable Dimensions",           "Base Units",     "Boundary Only",    "Quantity Type",
    "Is Temperature Difference", "May Be Temperature Difference", "Related Object", "Variable Location"};

// The location is not taken over here, because recalculate calls updateLocation afterwards.
void describeComponent(VariableZAQObject& component) {
    const VariableZAQObject& vector = getSource(component, "Variable");
    if (!vector.isVector())
        throw refusal<data::invalid>(UserMsg("Variable '%1' cannot be computed: '%2' is no vector.")
                                         .arg(component.getName())
                                         .arg(vector.getName()));
    for (const char* parameter :
         {"Has Hybrid Values", "Variable Dimensions", "Base Units", "Quantity Type", "Is Temperature Difference",
          "May Be Temperature Difference", "Related Object", "Boundary Only"})
        component.setValue(parameter, vector.getValue(parameter));
}

} // namespace

VariableZAQObject::~VariableZAQObject() {
    if (getPath().empty())
        return; // a prototype, or a name that was refused
    // A user's variable takes its components along. When one of results goes, the user's variable
    // of that name is computed again instead, as it may have been put aside until now.
    if (isA("user-variable"))
        deleteComponents();
    else if (VariableZAQObject* const ofUser = VariableUtilities::findOfUser(getName()))
        ofUser->setPending(); // it counts everywhere again
    forgetValues();
}

// Counts components instead of asking for the category "vector-variable", so the two answers need
// not agree. copyFrozen uses both.
bool VariableZAQObject::isVector() const {
    return PostExpressionServer::countComponents(*this) > 1;
}

// A component name may belong to something else by now, so just those objects go that are the
// user's and name this variable as their source.
void VariableZAQObject::deleteComponents() const {
    for (const auto& [index, name] : VariableUtilities::getVectorComponentNames(getName()))
        if (const VariableZAQObject* component = VariableUtilities::findOfUser(name);
            component && component->getValue("Variable") == getName())
            ObjectDB::instance()->deleteObject(component->getPath());
}

void VariableZAQObject::initialize(const std::string& parentPath, const std::string& name) {
    // Checked before the base class initializes the object, so a refused one has no path yet and
    // its destructor leaves the variable that owns the name alone.
    if (isA("user-variable")) {
        if (isSystemVariable(name))
            throw data::error(UserMsg("The name '%1' is a system variable name and cannot be used for a User Defined "
                                      "Variable.")
                                  .arg(name));
        // Where results lack what others bring, his formula counts. What was there before comes back beside them, too.
        VariableZAQObject* const known = VariableUtilities::findVariableObject(name);
        const bool mayCount = !isA("vector-variable") && isFreeForFormula(name);
        // A second variable of the user is refused in any case. Beside one of results, a scalar
        // with a free name is accepted, and so is whatever a text run brings back.
        if (VariableUtilities::findOfUser(name) || (known && !mayCount && !TextRun::bringsBack()))
            throw data::error(UserMsg("The variable '%1' already exists.").arg(name));
        // The known variable is not used again once makeWayForUsers returns true. Otherwise it is
        // computed anew, and calculate then follows the new variable of the user.
        if (known && !VariableUtilities::makeWayForUsers(*known))
            known->setPending();
    }
    GenericZAQObject::initialize(parentPath, name);
}

// These two parameters matter for one recipe each; the base class decides about the others.
bool VariableZAQObject::isParameterActive(const std::string& name) const {
    if (name == "Variable to Gradient")
        return getValue("Recipe") == "Gradient";
    if (name == "Variable to Copy")
        return getValue("Recipe") == "Frozen Copy";
    return GenericZAQObject::isParameterActive(name);
}

// An average changes with the turbo line that it lies on, also where it is used on another one.
void VariableZAQObject::findDependencies(const ParameterFacets& facets, const std::string& value,
                                         std::vector<Dependency>& found, std::set<std::string>& mentioned) const {
    GenericZAQObject::findDependencies(facets, value, found, mentioned);
    // The name is tested first, so that values of other parameters are not looked up as paths of
    // objects.
    if (const GenericZAQObject* owner = facets.name == "Related Object" ? findTurboOwner(value) : nullptr)
        found.push_back({findScheduler("top"), owner->findScheduler("geometry")});
}

void VariableZAQObject::calculate(const std::string& event) {
    // Local variables that are not the user's end here for each event: their ranges go, but
    // forgetValues and the boundary values below are not reached.
    if (!isA("user-variable") && getBoolValue("Is Local Variable")) {
        forgetRanges();
        // A variable of the user knows its units only once it is calculated, and gets others with another expression.
        if (event == "top" && findTurboOwner(getValue("Related Object")))
            if (const ZAQObject* source = VariableUtilities::findVariableObject(getValue("Variable")))
                takeUnitsOf(*source);
        return;
    }
    if (event == "bndValues")
        applyBoundaryValues();
    if (event != "top")
        return;
    forgetRanges();
    // A shared name is no error: the user is warned and the calculation goes on.
    for (const ZAQObject* expressions : ObjectDB::instance()->getAllObjectsByType("EXPRESSIONS"))
        if (expressions->hasParam(getName()))
            warn(UserMsg("There is already an expression called '%1', which will be hidden now that you have created a "
                         "variable with the same name. You should probably delete one or the other to avoid confusion.")
                     .arg(getName()));
    // Must come before recalculate, which may ask for the range and would otherwise get it from
    // values of the former definition.
    forgetValues();
    // The user's variable of the same name is brought up to date first, since this one may be
    // asked about it.
    if (const VariableZAQObject* const ofUser = VariableUtilities::findOfUser(getName()); ofUser && ofUser != this)
        follow(*ofUser->findScheduler("top"));
    // The name decides before the category does. Other variables of results need nothing further
    // here.
    if (isDifferenceVariable(getName()))
        describeDifference();
    else if (isA("user-variable"))
        recalculate();
}

// Both members go together, so that neither tells of values that are gone.
void VariableZAQObject::forgetRanges() {
    ranges_.clear();
    aboveZero_.clear();
}

// A difference is like its variable, and its components are like it. Ranges come when somebody asks for them.
void VariableZAQObject::describeDifference() {
    // Without its source the difference keeps the settings it has, and no error is raised.
    const VariableZAQObject* source = VariableUtilities::findVariableObject(getValue("Variable"));
    if (!source)
        return;
    for (const char* parameter :
         {"Variable Dimensions", "Base Units", "Quantity Type", "Has Hybrid Values", "Boundary Only"})
        setValueWithoutPending(parameter, source->getValue(parameter));
    // The source of a component is the difference vector, whose group already has the prefix.
    // Group "A" becomes "Difference/A" for the vector, and its components take that over; adding
    // it again would give "Difference/Difference/A".
    const bool isComponent = getValue("Recipe") == "Vector Component";
    setValueWithoutPending("Variable Group", (isComponent ? "" : "Difference/") + source->getValue("Variable Group"));
    // Relies on the quantity type set above. It matters for conversion: 10 °C as a temperature is
    // 283.15 K, but as a difference it is 10 K.
    setValueWithoutPending("Is Temperature Difference", getValue("Quantity Type") == "Temperature" ? "True" : "False");
}

// What objects and domains hold of this variable was computed before it changed.
void VariableZAQObject::forgetValues() {
    // A step of its own, because applyBoundaryValues needs it without the second one: there the
    // domains keep their values.
    forgetOnObjects();
    DataStorage::instance()->forgetVariable(getName());
}

void VariableZAQObject::forgetOnObjects() const {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("geometry"))
        if (auto* shown = dynamic_cast<GeometricZAQObject*>(object))
            shown->deleteVariable(getName());
}

// --- User variables

std::vector<std::string> VariableZAQObject::getExpressionParameters() const {
    // One name or three, in the order x, y, z. Expressions, values in the file and backups are all
    // matched to it by position.
    if (isA("vector-variable"))
        return {"X Expression", "Y Expression", "Z Expression"};
    return {"Expression"};
}

std::vector<std::string> VariableZAQObject::getExpressions() const {
    std::vector<std::string> expressions;
    for (const std::string& parameter : getExpressionParameters())
        expressions.push_back(getValue(parameter));
    return expressions;
}

// Another variable of its name is meant, such as that of results.
bool VariableZAQObject::isHidden() const {
    // Compares objects, not names. If the search finds nothing, the variable counts as hidden too.
    return VariableUtilities::findVariableObject(getName()) != this;
}

// Like the variable that is meant.
bool VariableZAQObject::isFormulaOfScalar() const {
    // Both must be scalars: a formula for one number cannot stand in where the results have a
    // vector of that name. The name must be known, since the result of the search is used
    // unchecked.
    const VariableZAQObject& meant = *VariableUtilities::findVariableObject(getName());
    return !isA("vector-variable") && !meant.isA("vector-variable") && getValue("Recipe") == "Expression";
}

// While results have another one. It stays for later, unless it is a formula that other results may need.
bool VariableZAQObject::isPutAside() const {
    // A component also waits when the name of its vector now means a vector of results, even if
    // nothing hides the component itself.
    if (getValue("Recipe") == "Vector Component") {
        const VariableZAQObject* const vector = VariableUtilities::findVariableObject(getValue("Variable"));
        return isHidden() || (vector && !vector->isA("user-variable"));
    }
    // With two cases of which one has its own variable, the hidden formula is still computed for
    // the other. If both have one, it is put aside.
    return isHidden() && !(isFormulaOfScalar() && !VariableUtilities::findCasesWith(getName(), false).empty());
}

// Goes from the strongest obstacle to the weakest: no scalar formula at all, then a formula not
// chosen for the other results, then one that counts but differs in dimensions from the variable
// of these results.
VariableZAQObject::Beside VariableZAQObject::findPlaceBesideResults() const {
    if (!isFormulaOfScalar())
        return Beside::waits;
    const std::string dimensions = getValue("Variable Dimensions"); // empty before somebody needs its values
    if (!dimensions.empty() && DataStorage::instance()->getFormulaForOthers(getName()) != this)
        return Beside::waitsForItsUnits;
    const VariableZAQObject& meant = *VariableUtilities::findVariableObject(getName());
    return dimensions.empty() || dimensions == meant.getValue("Variable Dimensions") ? Beside::counts
                                                                                     : Beside::countsWithoutUnits;
}

static UserMsg describe(VariableZAQObject::Beside place) {
    // The texts leave %1 for the variable and %2 for the cases; tellOfResults fills them in that
    // order, so a new text needs both.
    switch (place) {
    case VariableZAQObject::Beside::counts:
        return UserMsg("These results have a variable '%1' of their own: '%2'. Your formula of that name counts for "
                       "results without one.");
    case VariableZAQObject::Beside::countsWithoutUnits:
        return UserMsg("These results have a variable '%1' of their own: '%2'. Your formula of that name counts for "
                       "results without one. Only one of the two has units: plots, charts and exports show both with "
                       "those of the results.");
    case VariableZAQObject::Beside::waitsForItsUnits:
        return UserMsg("These results have a variable '%1' of their own, in other units: '%2'. Yours is kept, and has "
                       "values again when they are unloaded.");
    default:
        return UserMsg("These results have a variable '%1' of their own: '%2'. Yours is kept, and has values again "
                       "when they are unloaded.");
    }
}

// A case is reported once for each place the formula takes. If case A was told "counts", the same
// again stays silent, while a change to "waitsForItsUnits" is told.
void VariableZAQObject::tellOfResults() {
    const Beside place = findPlaceBesideResults();
    std::set<std::pair<std::string, Beside>> all;
    Names untold;
    for (const std::string& name : VariableUtilities::findCasesWith(getName()))
        if (all.emplace(name, place); !ofResults_.contains({name, place}))
            untold.push_back(name);
    // Replaced and not merged, so a case that was unloaded and comes back is reported again.
    // Stored before the warning is given.
    ofResults_ = std::move(all);
    if (!untold.empty())
        warn(describe(place).arg(getName()).arg(StringUtilities::vectorToString(untold, "', '")));
}

void VariableZAQObject::recalculate() {
    // Once nothing hides the variable, what was told is out of date, and the next results with
    // that name are reported anew.
    if (!isHidden())
        ofResults_.clear();
    // Its settings stay as they are until it is needed. Components keep quiet, since their vector
    // reports for them.
    if (isPutAside()) {
        if (getValue("Recipe") != "Vector Component")
            tellOfResults();
        return;
    }
    const std::string recipe = getValue("Recipe");
    bool isSound = true;
    // Copying happens when it is due, but the description is applied each time, because another
    // recipe may have changed the settings in between.
    if (recipe == "Frozen Copy") {
        if (FrozenCopies::isDue(*this))
            copyFrozen(); // else it is there, whatever has become of the other
        describeFrozen();
    } else if (recipe == "Gradient")
        describeGradient();
    else if (recipe == "Expression")
        isSound = describeExpression();
    else if (recipe == "Vector Component")
        describeComponent(*this);
    // Hidden but still computed. It comes after the describing, because findPlaceBesideResults
    // compares the dimensions that were just set.
    if (isHidden())
        tellOfResults();
    // A frozen copy has its location from describeFrozen, and the present sources must not change
    // it.
    if (recipe != "Frozen Copy")
        updateLocation();
    if (recipe == "Expression" && isSound && getBoolValue("Calculate Global Range"))
        getRange(false); // tells now what is wrong with the values
    // Last, since the components copy the settings found above. The other branch clears up after a
    // change of recipe: a scalar that was a gradient has components that must go.
    if (getType() == "USER VECTOR VARIABLE" || recipe == "Gradient")
        updateComponents();
    else
        deleteComponents();
}

void VariableZAQObject::copyFrozen() {
    const std::string source = getValue("Variable to Copy");
    const VariableZAQObject* original = &getSource(*this, "Variable to Copy");
    // Both checks come before anything is frozen, so a refused copy leaves the former key and
    // settings untouched.
    if (original->isA("vector-variable") && !isA("vector-variable"))
        throw refusal<data::invalid>(
            UserMsg("Variable '%1' cannot be a copy of the vector '%2', because it is a scalar.")
                .arg(getName())
                .arg(source));
    if (!original->isVector() && isA("vector-variable"))
        throw refusal<data::invalid>(
            UserMsg("Variable '%1' cannot be a copy of the scalar '%2', because it is a vector.")
                .arg(getName())
                .arg(source));
    std::string key = DataStorage::instance()->freezeVariable(source, evaluateInElements);
    const bool isFormula = original->isA("user-variable") && original->getValue("Recipe") == "Expression";
    // A formula that got values has them for boundaries. If it also depends on surfaces, the
    // values are kept and the warning names the limit.
    const bool isOnBoundaries = isFormula && !FrozenCopies::isEmpty(key);
    if (isOnBoundaries && isOfPlaces(source, false))
        warn(UserMsg("'%1' has the values of '%2' on boundaries and their iso clips alone. Other surfaces and lines "
                     "have none.")
                 .arg(getName())
                 .arg(source));
    else if (!DataStorage::instance()->getLoadedDomains().empty() && isOfPlaces(source, FrozenCopies::isEmpty(key))) {
        // Nothing is said while no domain is loaded. Face values count as a reason just when
        // freezing gave nothing; if it gave values, they are kept.
        warn(UserMsg("'%1' is a copy without values: each surface and line gets its own '%2' when it is asked.")
                 .arg(getName())
                 .arg(source));
        // The new key stands for a copy without values, so that values taken from the domains do
        // not pass for those of a surface.
        key = FrozenCopies::add(source, {});
    }
    // Must be set before describeFrozen runs, which finds the description by this key.
    setValue("Copied Values", key);
    setValue("User Units", original->getValue("User Units"));
    setValue("Variable Group", "User Defined");
    // Stored as they are at the time of copying, so later changes to the original do not reach the
    // copy.
    for (const char* parameter : ofCopiedValues)
        FrozenCopies::getDescription(key)[parameter] = original->getValue(parameter);
}

// The variable may have been something else meanwhile.
void VariableZAQObject::describeFrozen() {
    ParamMap& description = FrozenCopies::getDescription(getValue("Copied Values"));
    // Asked once before the loop: its first assignment fills the map, and a test inside would then
    // take the remaining settings from a map that lacks them. An empty description is filled from
    // this object; otherwise the object follows the description.
    const bool isFromState = description.empty();
    for (const char* parameter : ofCopiedValues)
        isFromState ? description[parameter] = getValue(parameter) : setValue(parameter, description[parameter]);
}

void VariableZAQObject::describeGradient() {
    const std::string source = getValue("Variable to Gradient");
    if (source.empty())
        throw refusal<internal::badParam>(
            UserMsg("Variable '%1' cannot be computed. \nThe parameter Variable to Gradient is unset in %2.")
                .arg(getName())
                .arg(getPath()));
    // A gradient needs values around each point, which a variable of boundaries lacks, and a
    // vector would give nine components instead of three.
    const VariableZAQObject* original = &getSource(*this, "Variable to Gradient");
    if (original->getBoolValue("Boundary Only"))
        throw refusal<internal::badParam>(UserMsg("Gradient won't apply to boundary only variable '%1'.").arg(source));
    if (original->isVector())
        throw refusal<internal::badParam>(UserMsg("Gradient won't apply to vector variable '%1' ").arg(source));

    // A gradient is a change per length: for a temperature in K it is in K/m. Such a value has no
    // zero point to convert, hence "false" for both temperature settings below.
    const UnitDimensions dimensions = getGradientDimensions(source);
    setValue("Has Hybrid Values", original->getValue("Has Hybrid Values"));
    setValue("Base Units", UnitsConverter::instance().getBaseUnitName(dimensions));
    setValue("Variable Dimensions", dimensions.commaString());
    setValue("Variable Group", "User Defined");
    setValue("Related Object", original->getValue("Related Object"));
    setValue("Boundary Only", original->getValue("Boundary Only"));
    setValue("Is Temperature Difference", "false");
    setValue("May Be Temperature Difference", "false");
    // Reads "Base Units", so it must follow the line that sets them.
    setQuantityTypeByBaseUnits();
}

// False when the expression has a fault, which is reported.
bool VariableZAQObject::describeExpression() {
    // Reset first, because a former recipe, such as a gradient or a copy, may have left other
    // values.
    setValue("Has Hybrid Values", "Off");
    setValue("Boundary Only", "false");
    setValue("Related Object", "");
    if (getValue("Variable Group") != "User Locations and Plots") // where "> turbo createvarname" has put it
        setValue("Variable Group", "User Defined");
    std::vector<UnitDimensions> dimensions;
    // One expression is enough for a possible difference or a torque, but all must be differences
    // for the variable to be one. That is why isDifference starts as true: true, true, false gives
    // false.
    bool mayBeDifference = false, isDifference = true, isTorque = false;
    try {
        // Compiled one by one, so that each component has dimensions of its own to compare.
        for (const std::string& expression : getExpressions()) {
            const ExpressionProgram program = ExpressionEvaluator::compile({expression}, getName());
            dimensions.push_back(program.dimensions());
            mayBeDifference |= program.mayBeTemperatureDifference();
            isDifference &= expressions::isTemperatureDifference(program);
            isTorque |= program.isTorque();
        }
    } catch (const expressions::error& error) { // it may become right when its variables are there
        // Without results, the variables of a formula may simply not be loaded yet, so nothing is
        // reported.
        if (CaseObjects::getCases().empty())
            return false;
        const std::string fault = withoutNameHint(error.getEnglishMessage());
        // exchange stores the new fault and returns the former one. The same fault twice is
        // reported once, unless the event was touched. The name hint is cut off before, so a
        // different hint alone does not make a new fault.
        const bool isKnown = std::exchange(fault_, fault) == fault;
        if (!isKnown || findScheduler("top")->isTouched()) {
            const std::string name = Scheduler::getErrorPrefix(getPath(), error.getMessage());
            ErrorReporter::instance().reportError(
                {MessageText(name + error.getEnglishMessage(), name + error.getMessage()), error.getErrorType()});
        }
        return false;
    }
    // Once the expression is right, the same fault is news again if it comes back.
    fault_.clear();
    const UnitsConverter& converter = UnitsConverter::instance();
    // Comparing y and z with x is enough for all three to agree, so the first dimensions stand for
    // the whole vector below.
    if (dimensions.size() == 3 && !(dimensions[0] == dimensions[1] && dimensions[0] == dimensions[2]))
        throw data::invalid(UserMsg("Inconsistent units in vector variable '%1':\n x = [%2], y = [%3], z = [%4]")
                                .arg(getName())
                                .arg(converter.getBaseUnitName(dimensions[0]))
                                .arg(converter.getBaseUnitName(dimensions[1]))
                                .arg(converter.getBaseUnitName(dimensions[2])));
    setValue("Variable Dimensions", dimensions.front().commaString());
    setValue("Base Units", converter.getBaseUnitName(dimensions.front()));
    setQuantityTypeByBaseUnits();
    // Overrides what the units suggested: torque and energy share theirs, as N m equals J, so
    // units alone cannot tell them apart.
    if (isTorque)
        setValue("Quantity Type", "Torque");
    setValue("Is Temperature Difference", StringUtilities::boolToString(isDifference));
    setValue("May Be Temperature Difference", StringUtilities::boolToString(mayBeDifference));
    return true;
}

void VariableZAQObject::setQuantityTypeByBaseUnits() {
    const std::string units = getValue("Base Units");
    // Empty units and units without a known quantity both end as -1, which gives an empty quantity
    // type and keeps the index below in range.
    const int quantity = units.empty() ? -1 : UnitSystemTypes::quantityIndexFromUnits(units);
    setValue("Quantity Type", quantity < 0 ? "" : UnitSystemTypes::all()[static_cast<size_t>(quantity)].name);
}

// It has values wherever all variables have some that it is made from.
void VariableZAQObject::updateLocation() {
    const std::string recipe = getValue("Recipe");
    // Starts with all locations and strikes out what a source lacks: "Element,Vertex" and "Vertex"
    // leave "Vertex". A formula without sources, such as a constant, keeps all three, and sources
    // that are not found strike out nothing.
    std::set<std::string> locations{"Element", "Face", "Vertex"};
    for (const std::string& name : DataStorage::getSources(*this))
        if (const VariableZAQObject* source = VariableUtilities::findVariableObject(name)) {
            const std::string own = source->getValue("Variable Location");
            std::erase_if(locations,
                          [&](const std::string& location) { return !StringUtilities::isInList(own, location); });
        }
    setValue("Variable Location", recipe == "Gradient" ? "Vertex" : StringUtilities::setToString(locations, ','));
}

void VariableZAQObject::updateComponents() {
    for (const auto& [index, name] : VariableUtilities::getVectorComponentNames(getName())) {
        VariableZAQObject* component = VariableUtilities::findVariableObject(name);
        if (component && component->getValue("Variable") != getName())
            continue; // results have another variable of that name
        // The recipe, the vector and the index are set before the object is added, so the database
        // receives a finished component. The index is stored counting from 1: index 0 becomes "1".
        if (!component) {
            std::unique_ptr<ZAQObject> made(ObjectFactory::instance()->createObject("USER SCALAR VARIABLE", name));
            made->setValue("Recipe", "Vector Component");
            made->setValue("Variable", getName());
            made->setValue("Component Index", std::to_string(index + 1));
            ObjectDB::instance()->addObject(made.get());
            // Ownership passes on after addObject has returned; until then made would delete the
            // component if something throws.
            component = dynamic_cast<VariableZAQObject*>(made.release());
        }
        for (const char* parameter :
             {"Variable Location", "Related Object", "Boundary Only", "Base Units", "Is Temperature Difference",
              "May Be Temperature Difference", "Boundary Values", "Calculate Global Range", "Has Hybrid Values",
              "Variable Dimensions", "Variable Group"})
            component->setValue(parameter, getValue(parameter));
        // Set even if no setting changed, since the values of the vector may have.
        component->setPending();
    }
}

// --- Boundary values

// Variables without values of that kind keep the one they have.
void VariableZAQObject::applyBoundaryValues() {
    VarType kind = Variable::getVarType(getValue("Boundary Values"));
    // Falls back for this run; the parameter keeps the kind that was asked for.
    if (kind == VarType::Hybrid && !getBoolValue("Has Hybrid Values")) {
        warn(UserMsg("Hybrid values for variable '%1' do not exist. Conservative values will be used.").arg(getName()));
        kind = VarType::Conservative;
    }
    DataStorage& store = *DataStorage::instance();
    bool isChanged = false;
    for (const std::string& domain : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(
             ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"), false))
        if (Variable* variable = store.hasVariable(getName(), domain) ? store.getVariable(getName(), domain) : nullptr;
            variable && variable->getGlobalType() != kind &&
            variable->getAllTypes(VarLocation::Vertex).contains(kind)) {
            variable->setGlobalType(kind);
            isChanged = true;
        }
    if (!isChanged)
        return; // values that are read later come with the right kind
    // Objects hold values made from the former kind, while the domains have both and were just
    // switched. The dependents are set pending and not "top" itself, which would throw away the
    // values of the domains.
    forgetOnObjects();
    const std::vector<SchedulerObject*> dependents = findScheduler("top")->getDependents(); // a copy: the links change
    for (SchedulerObject* dependent : dependents)
        dependent->setPending();
}

// --- Questions

std::vector<VariableZAQObject*> VariableZAQObject::getComponentObjects() const {
    // Names without a variable are left out, so a vector may give fewer objects than it has
    // component names. Other variables give an empty list.
    std::vector<VariableZAQObject*> components;
    if (isA("vector-variable"))
        for (const auto& [index, name] : VariableUtilities::getVectorComponentNames(getName()))
            if (VariableZAQObject* component = VariableUtilities::findVariableObject(name))
                components.push_back(component);
    return components;
}

std::vector<VariableZAQObject*> VariableZAQObject::withComponents() {
    std::vector<VariableZAQObject*> objects = getComponentObjects();
    // The variable itself comes first, before its components.
    objects.insert(objects.begin(), this);
    return objects;
}

void VariableZAQObject::takeUnitsOf(const ZAQObject& source) {
    // Set without making the variable pending, since calculate calls this while it is at work.
    for (const char* parameter : {"Base Units", "User Units", "Variable Dimensions", "Quantity Type",
                                  "Is Temperature Difference", "May Be Temperature Difference"})
        setValueWithoutPending(parameter, source.getValue(parameter));
}

bool VariableZAQObject::isSurfaceOnlyVariable() const {
    // "Face,Vertex" counts as surface only, "Element,Face" does not, and neither does "Vertex"
    // alone, unless "Boundary Only" is set.
    const std::string locations = getValue("Variable Location");
    return getBoolValue("Boundary Only") ||
           (StringUtilities::isInList(locations, "Face") && !StringUtilities::isInList(locations, "Element"));
}

} // namespace yol
