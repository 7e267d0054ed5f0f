/*
 * Compares what a text sets or makes with the type definitions and the loaded results, and tells
 * the user what doesn't fit. checkParameter judges a value, checkPlace the position of an object,
 * while isUnknownPart and isToldByResults also return an answer for the caller to act on. Findings
 * go to Shortfalls::report, or to ErrorReporter where they shouldn't fail a batch run. Names that
 * may still appear go to Shortfalls::doubt, with a check that looks again. The set in isFirstTime
 * lasts as long as the program, so what passes through it is told once.
 */
#include "yol/ZAQCore/ParameterCheck.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQAPI/TypePlaces.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <map>
#include <set>

namespace yol {

static bool isFirstTime(const std::string& subject) {
    static std::set<std::string> told;
    static constexpr std::size_t enough = 1000; // a strange file must not fill the memory or the log
    // Once 1000 subjects are stored this returns false for new ones too, so nothing further is
    // told through it.
    return told.size() < enough && told.insert(subject).second;
}

// The object must have a definition, which checkParameter has made sure of. Internal parameters
// are kept out of the hints, so none is suggested to the user.
static UserMsg describeUnknownParameter(const ZAQObject& object, const std::string& parameter) {
    Names known;
    for (const auto& facets : object.getDefinition()->parameters)
        if (facets->internal != ParameterFacets::Internal::yes)
            known.push_back(facets->name);
    const UserMsg text = UserMsg("'%1' is not a parameter of %2 objects ('%3').")
                             .arg(parameter)
                             .arg(object.getType())
                             .arg(object.getPath());
    return withNameHint(text, parameter, known);
}

static UserMsg describeUnknownValue(const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    return UserMsg("'%1' of '%2': '%3' is none of the known values%4.")
        .arg(facets.name)
        .arg(object.getPath())
        .arg(value)
        .arg(facets.allowedValues.empty() ? ""
                                          : " (" + StringUtilities::vectorToString(facets.allowedValues, ", ") + ")");
}

static void doubtShownObjects(const ZAQObject& view, const std::string& parameter, const std::string& value) {
    // Holds copies of path and text instead of the object, which may be gone by the time the check
    // runs. If the object has vanished or its parameter has another value by then, the doubt has
    // lost its ground and nothing is told.
    const auto check = [path = view.getPath(), parameter, value]() -> std::optional<ErrorMsg> {
        const ZAQObject* user = ObjectDB::instance()->getObjectByPath(path);
        if (user && user->getValue(parameter) == value)
            for (const std::string& name : splitListValue(value))
                if (!ObjectDB::instance()->getObjectByPath(name))
                    return ErrorMsg(UserMsg("'%1' can't show '%2': there is no object with that path.")
                                        .arg(user->getName())
                                        .arg(name),
                                    errorType::warning);
        return std::nullopt;
    };
    Shortfalls::doubt(view.getPath() + "/" + parameter, check);
}

// The viewport shows another one meanwhile. A view that is there now may go with the same text.
static void doubtView(const ZAQObject& viewports, const std::string& parameter, const std::string& name) {
    const auto isThere = [name] { return findNamedObject(name, {"VIEW"}) != nullptr; };
    // wasThere is settled now, isThere() is asked again when the check runs. A view that exists at
    // either time is enough: one that the text makes later, or one that it deletes after this
    // line.
    const auto check = [name, isThere, wasThere = isThere()]() -> std::optional<ErrorMsg> {
        if (wasThere || isThere())
            return std::nullopt;
        return ErrorMsg(UserMsg("There is no view '%1'.").arg(name), errorType::warning);
    };
    Shortfalls::doubt(viewports.getPath() + "/" + parameter, check);
}

// A name that may come later in the text. What stands on a location or a variable tells by itself that it is missing;
// these are done without.
static void doubtName(const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    if (facets.name == "Object Visibility List")
        return doubtShownObjects(object, facets.name, value);
    if (facets.defaultValue.starts_with("/VIEW:"))
        return doubtView(object, facets.name, value);
    static const std::set<std::string> kinds = {"colourmap", "instance-transformation", "COORDINATE FRAME",
                                                "CLIP PLANE", "has-variable-colour"};
    static const std::set<std::string> nothing = {"", "None", "Off", "Global"};
    // refersTo must be exactly one of these kinds. Words that stand for "no object" and the
    // parameter's default are left alone, as they needn't name anything that exists.
    if (!kinds.contains(facets.refersTo) || facets.type != "String" || nothing.contains(value) ||
        value == facets.defaultValue)
        return;
    const auto check = [path = object.getPath(), parameter = facets.name, value,
                        kind = facets.refersTo]() -> std::optional<ErrorMsg> {
        const ZAQObject* user = ObjectDB::instance()->getObjectByPath(path);
        // Silent if the object has gone, if its value has changed since, or if the name can be
        // found by now.
        if (!user || user->getValue(parameter) != value || findNamedObject(value, {kind}))
            return std::nullopt;
        return ErrorMsg(UserMsg("'%1' of '%2': there is no '%3'.").arg(parameter).arg(path).arg(value),
                        errorType::warning);
    };
    Shortfalls::doubt(object.getPath() + "/" + facets.name, check);
}

// Must run before the value is stored: a known parameter that already holds the value is accepted
// below, so afterwards every value would pass. Open types and objects without a definition aren't
// checked.
void checkParameter(const ZAQObject& object, const std::string& parameter, const std::string& value, bool isCommand) {
    const TypeDefinition* type = object.getDefinition();
    if (!type || type->isOpen)
        return;
    const int index = type->indexOf(parameter);
    if (index < 0 && value.empty() && object.hasParam(parameter))
        return; // it goes again
    const ParameterFacets* facets = index < 0 ? nullptr : type->parameters[static_cast<std::size_t>(index)].get();
    // Comes before the test of allowed values, which returns early: a text can be acceptable as a
    // value and still name an object that doesn't exist. Lines of states and results raise no such
    // doubts.
    if (facets && isCommand)
        doubtName(object, *facets, value);
    // Extra blanks don't count against a value. One that the object already has is no news, even
    // if it is none of the choices.
    if (facets &&
        (isAllowedValue(*facets, StringUtilities::simplifyWhitespace(value)) || object.getValue(parameter) == value))
        return;
    const bool failsRun = isCommand && Shortfalls::isBatchRun();
    // An unknown parameter is one subject whatever its value, such as "PLANE/Colr". For a known
    // one each bad value is a subject of its own, such as "PLANE/Option=Foo", and is told
    // separately.
    const std::string subject = object.getType() + "/" + parameter + (facets ? "=" + value : "");
    // In a batch run each fault of a command is reported, repeated or not. The test comes first so
    // that neither record of told subjects is touched then.
    if (!failsRun && !(isCommand ? WarningsOnce::isNew(subject) : isFirstTime(subject)))
        return;
    const ErrorMsg warning(facets ? describeUnknownValue(object, *facets, value)
                                  : describeUnknownParameter(object, parameter),
                           errorType::warning);
    failsRun ? Shortfalls::report(warning) : ErrorReporter::instance().reportError(warning);
}

// As a set, so that order and repetition don't matter: "A, B" equals "B, A, A".
static std::set<std::string> getBaseNames(const std::string& list) {
    std::set<std::string> names;
    for (const std::string& name : splitListValue(list))
        names.insert(StringUtilities::pathBaseName(name));
    return names;
}

bool isToldByResults(const ZAQObject& object, const std::string& parameter, const std::string& value) {
    // Only regions that have a case are fixed by results; for others the text's value counts.
    if (parameter != "Domain List" || !object.isA("region") || object.getValue("Case Name").empty())
        return false;
    const std::set<std::string> wanted = getBaseNames(value);
    // The same domains in another order, or "All Domains" in the list, pass without a word. The
    // answer is true all the same, so the caller leaves the stored list alone in each of these
    // cases.
    if (!wanted.contains("All Domains") && wanted != getBaseNames(object.getValue(parameter)))
        Shortfalls::report(
            {UserMsg("The results tell in which domains '%1' lies, so its 'Domain List' stays as it is.%2")
                 .arg(object.getName())
                 .arg(object.isA("surface") ? " Make a SURFACE GROUP of it for some of them." : ""),
             errorType::warning});
    return true;
}

static bool standsIn(const TypePlace& place, const std::string& parentPath) {
    // An empty path is the top level, and a place without parents belongs there. If just one of
    // the two is empty, the object stands wrong.
    if (parentPath.empty() || place.parents.empty())
        return parentPath.empty() && place.parents.empty();
    const std::string type = ZAQPath(parentPath).getLastType();
    const auto definition = TypeDefinitions::instance().find(type);
    return std::ranges::any_of(place.parents, [&](const std::string& parent) {
        // A parent may be given as a type word or as a category that the actual parent's type
        // belongs to.
        return parent == type || (definition && definition->isA(parent));
    });
}

// Such as "/LIBRARY/WYL"; empty for the top level.
static std::string describePlace(const std::string& type) {
    const TypePlace* place = findTypePlace(type);
    // Climbs by the first parent of each type until one has none or has no known place. For a type
    // that belongs into WYL, itself within LIBRARY, this gives "/LIBRARY/WYL"; the type itself
    // isn't part of the result.
    return !place || place->parents.empty() ? "" : describePlace(place->parents[0]) + "/" + place->parents[0];
}

static UserMsg describeWrongPlace(const std::string& type, const TypePlace& place, const std::string& parent) {
    if (place.parents.empty())
        return UserMsg("%1 has no effect within '%2': it belongs outside all other objects.").arg(type).arg(parent);
    return UserMsg(place.parents.size() == 1 ? "%1 has no effect here: it belongs into '%2'."
                                             : "%1 has no effect here: it belongs into an object such as '%2'.")
        .arg(type)
        .arg(describePlace(type));
}

// For a part that isn't in the ObjectDB yet: if it were, it would count as one of its case's own
// objects and isFirst could not hold. The name isn't compared with those of the case, so callers
// should ask only about a part that they haven't found.
bool isUnknownPart(const ZAQObject& named) {
    const std::string casePath = named.getParentPath(), caseName = StringUtilities::pathBaseName(casePath);
    if (!casePath.starts_with("/DATA READER/CASE:") || !(named.getType() == "DOMAIN" || named.isA("res-dependent")))
        return false;
    bool isLoaded = false, isFirst = true;
    Names known, otherCases;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
        // A domain with a "Case Name" is the sign that its case has been loaded; one that a text
        // made beforehand has none.
        const bool isLoadedDomain = object->getType() == "DOMAIN" && !object->getValue("Case Name").empty();
        if (object->getParentPath() != casePath) {
            if (isLoadedDomain)
                otherCases.push_back(StringUtilities::pathBaseName(object->getParentPath()));
            continue;
        }
        isFirst = false;
        isLoaded |= isLoadedDomain;
        if (object->getType() == named.getType())
            known.push_back(object->getName());
    }
    if (!isLoaded) { // a text may name parts before the load, which tells the domains their case
        // Told only for the first part named in the case, and only if another case is loaded, as
        // then the case name is probably misspelt. The answer stays false, so the part can be made
        // in advance.
        if (isFirst && !otherCases.empty())
            Shortfalls::report({withNameHint(UserMsg("Case '%1' is not loaded.").arg(caseName), caseName, otherCases),
                                errorType::warning});
        return false;
    }
    const UserMsg text = UserMsg("'%1' has no %2 '%3'.").arg(caseName).arg(named.getType()).arg(named.getName());
    Shortfalls::report({withNameHint(text, named.getName(), known), errorType::warning});
    return true;
}

// Results describe their variables. One that they don't have may come later, with turbo coordinates or the next load,
// and keeps what was chosen for it: only a misspelt name deserves a word.
static void checkVariable(const ZAQObject& made) {
    const auto hasMeaning = [](const ZAQObject& variable) {
        return variable.getValue("Recipe") != "Standard" || !variable.getValue("Variable Dimensions").empty();
    };
    Names known;
    // The made variable may be among these already. That does no harm: it is listed only if it has
    // a meaning, and then the function returns below without using the list.
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable"))
        if (hasMeaning(*variable) && variable->getValue("Related Object").empty()) // else it is a streamline's own
            known.push_back(variable->getName());
    // A name that resembles none of the known ones is taken for a variable still to come and
    // passes silently.
    if (hasMeaning(made) || findNearestNames(made.getName(), known).empty())
        return;
    const UserMsg text = UserMsg("The loaded results have no variable '%1'.").arg(made.getName());
    // Goes to ErrorReporter and not to Shortfalls, as checkParameter does with what is not to fail
    // a batch run.
    ErrorReporter::instance().reportError({withNameHint(text, made.getName(), known), errorType::warning});
}

void checkPlace(const ZAQObject& object) {
    const std::string parent = object.getParentPath(), &type = object.getType();
    // Independent of the place: a variable's name is checked even if its type has no known place.
    if (object.isA("fundamental-variable"))
        checkVariable(object);
    const TypePlace* place = findTypePlace(type);
    if (!place)
        return;
    // A wrong place is told first and alone; a needless name is mentioned only where the object
    // stands right.
    if (!standsIn(*place, parent))
        Shortfalls::report({describeWrongPlace(type, *place, parent), errorType::warning});
    else if (!place->hasName && !ZAQPath(object.getPath()).isSingleton())
        Shortfalls::report(
            {UserMsg("%1 has no effect with a name: write '%1:' in place of '%1: %2'.").arg(type).arg(object.getName()),
             errorType::warning});
}

void warnOfMissingCalculation(const std::string& calculation, const std::string& type) {
    // Told once for each calculation, naming the type of the first call. The record and its limit
    // of 1000 are shared with checkParameter's subjects for lines that are not commands.
    if (isFirstTime(calculation))
        warn(UserMsg("%1 objects are not computed: this program has no '%2'.").arg(type).arg(calculation));
}

} // namespace yol
