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
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <map>
#include <set>

namespace yol {

static bool isFirstTime(const std::string& subject) {
    static std::set<std::string> told;
    static constexpr std::size_t enough = 1000; // a strange file must not fill the memory or the log
    return told.size() < enough && told.insert(subject).second;
}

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

// A name that may come later in the text. What stands on a location or a variable tells by itself that it is missing;
// these are done without.
static void doubtName(const ZAQObject& object, const ParameterFacets& facets, const std::string& value) {
    if (facets.name == "Object Visibility List")
        return doubtShownObjects(object, facets.name, value);
    static const std::set<std::string> kinds = {"colourmap", "instance-transformation", "COORDINATE FRAME",
                                                "CLIP PLANE", "has-variable-colour"};
    static const std::set<std::string> nothing = {"", "None", "Off", "Global"};
    if (!kinds.contains(facets.refersTo) || facets.type != "String" || nothing.contains(value) ||
        value == facets.defaultValue)
        return;
    const auto check = [path = object.getPath(), parameter = facets.name, value,
                        kind = facets.refersTo]() -> std::optional<ErrorMsg> {
        const ZAQObject* user = ObjectDB::instance()->getObjectByPath(path);
        if (!user || user->getValue(parameter) != value || findNamedObject(value, {kind}))
            return std::nullopt;
        return ErrorMsg(UserMsg("'%1' of '%2': there is no '%3'.").arg(parameter).arg(path).arg(value),
                        errorType::warning);
    };
    Shortfalls::doubt(object.getPath() + "/" + facets.name, check);
}

void checkParameter(const ZAQObject& object, const std::string& parameter, const std::string& value, bool isCommand) {
    const TypeDefinition* type = object.getDefinition();
    if (!type || type->isOpen)
        return;
    const int index = type->indexOf(parameter);
    const ParameterFacets* facets = index < 0 ? nullptr : type->parameters[static_cast<std::size_t>(index)].get();
    if (facets && isCommand)
        doubtName(object, *facets, value);
    if (facets &&
        (isAllowedValue(*facets, StringUtilities::simplifyWhitespace(value)) || object.getValue(parameter) == value))
        return;
    const bool failsRun = isCommand && Shortfalls::isBatchRun();
    const std::string subject = object.getType() + "/" + parameter + (facets ? "=" + value : "");
    if (!failsRun && !(isCommand ? WarningsOnce::isNew(subject) : isFirstTime(subject)))
        return;
    const ErrorMsg warning(facets ? describeUnknownValue(object, *facets, value)
                                  : describeUnknownParameter(object, parameter),
                           errorType::warning);
    failsRun ? Shortfalls::report(warning) : ErrorReporter::instance().reportError(warning);
}

// The types of the objects within which an object counts; "" is the top level. Others count anywhere.
static const Names& getPlaces(const std::string& type) {
    static const std::map<std::string, Names> places = {
        {"CAMERA", {"VIEW"}},
        {"CASE COMPARISON", {"DATA READER"}},
        {"CHART", {""}},
        {"CHART LINE", {"CHART SERIES"}},
        {"CHART SERIES", {"CHART"}},
        {"COMMENT", {""}},
        {"DATA READER", {""}},
        {"EXPRESSIONS", {"WYL"}},
        {"FILE INFORMATION OPTIONS", {"REPORT"}},
        {"LIBRARY", {""}},
        {"MESH STATISTICS OPTIONS", {"REPORT"}},
        {"PHYSICS SUMMARY OPTIONS", {"REPORT"}},
        {"REPORT", {""}},
        {"SOLUTION SUMMARY OPTIONS", {"REPORT"}},
        {"TABLE", {""}},
        {"TABLE CELLS", {"TABLE", "INTERNAL TABLE"}},
        {"TEXT ITEM", {"TEXT", "INTERNAL TEXT"}},
        {"TITLE PAGE", {""}},
        {"UNIT SYSTEM", {""}},
        {"VIEW", {""}},
        {"VIEWPORT MANAGER", {""}},
        {"WYL", {"LIBRARY"}},
    };
    static const Names anywhere;
    const auto found = places.find(type);
    return found == places.end() ? anywhere : found->second;
}

// Such as "/LIBRARY/WYL".
static std::string describePlace(const std::string& type) {
    const Names& places = getPlaces(type);
    return places.empty() || places.front().empty() ? "" : describePlace(places.front()) + "/" + places.front();
}

// Only a load makes the regions of a case: a text has misspelt one.
static void checkRegion(const ZAQObject& made, const std::string& casePath) {
    Names known;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (object->getType() == made.getType() && object->getParentPath() == casePath)
            known.push_back(object->getName());
    if (known.empty()) // a state may speak of a case that isn't loaded
        return;
    const UserMsg text = UserMsg("'%1' has no %2 '%3'.")
                             .arg(StringUtilities::pathBaseName(casePath))
                             .arg(made.getType())
                             .arg(made.getName());
    Shortfalls::report({withNameHint(text, made.getName(), known), errorType::warning});
}

void checkPlace(const ZAQObject& object) {
    const std::string parent = object.getParentPath(), &type = object.getType();
    if (parent.starts_with("/DATA READER/CASE:") && (type == "DOMAIN" || object.isA("region")))
        checkRegion(object, parent);
    const Names& places = getPlaces(type);
    if (places.empty() || std::ranges::count(places, parent.empty() ? "" : ZAQPath(parent).getLastType()) > 0)
        return;
    const std::string place = describePlace(type);
    const UserMsg text =
        place.empty()
            ? UserMsg("%1 has no effect within '%2': it belongs outside all other objects.").arg(type).arg(parent)
            : UserMsg("%1 has no effect here: it belongs into '%2'.").arg(type).arg(place);
    Shortfalls::report({text, errorType::warning});
}

void warnOfMissingCalculation(const std::string& calculation, const std::string& type) {
    if (isFirstTime(calculation))
        warn(UserMsg("%1 objects are not computed: this program has no '%2'.").arg(type).arg(calculation));
}

} // namespace yol
