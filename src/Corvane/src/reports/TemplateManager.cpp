/*
 * Holds the report templates and their conditions, and picks the template that suits the objects
 * now in the engine. initializeTemplates() fills both maps, and setTemplateName() must then give
 * each file its name, because a template without one can't be chosen. getMatchingReport()
 * evaluates the conditions anew at each call through isSatisfied(), which calls itself for groups.
 * Blocks are checked when they are inserted, so that the evaluation can rely on the required
 * parameters.
 */
#include "Corvane/src/reports/TemplateManager.h"

#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <iostream>

namespace yol {

namespace {

// The only object of its type stands for any name.
ZAQObject* findCandidate(const ZAQPath& path) {
    const ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const std::string type = path.getLastType(), parent = path.getParentPath();
    // A path without a parent is looked for in the whole tree, else only among the children of
    // that parent.
    const auto objects = parent.empty() ? core.getAllObjectsByType(type) : core.getChildObjectsByType(parent, type);
    // An object fits if it is the only one, if the path's last name is just the type, or if the
    // names agree. In the second case the first object is taken.
    for (ZAQObject* object : objects)
        if (objects.size() == 1 || path.getLastName() == type || path.getLastName() == object->getName())
            return object;
    return nullptr;
}

template <class Number>
std::vector<Number> readNumbers(const std::string& list) {
    std::vector<Number> numbers;
    // Each item adds an element that starts at zero and is then read in place, so the result has
    // as many numbers as the list has items.
    for (const std::string& item : StringUtilities::stringToVector(list, ','))
        StringUtilities::toNumber(item, numbers.emplace_back());
    return numbers;
}

bool hasValue(const ParamDefinition& parameter, const std::string& expected) {
    const std::string& type = parameter.getType();
    // Letter case doesn't count for a string, so "html" matches "HTML". The items of a string list
    // are compared as they are.
    if (type == "String")
        return StringUtilities::toLowerCase(parameter.getText()) == StringUtilities::toLowerCase(expected);
    if (type == "String List")
        return StringUtilities::splitValue(parameter.getText()) == StringUtilities::splitValue(expected);
    if (type == "Logical")
        return parameter.getBoolValue() == StringUtilities::isTrue(expected);
    // A numeric parameter without a value matches nothing, whatever is expected.
    if (parameter.getText().empty())
        return false;
    if (type.starts_with("Integer"))
        return parameter.getIntArray() == readNumbers<int>(expected);
    // The numbers must agree exactly, in count as well as in value. Types that aren't named in
    // this function don't match.
    return type.starts_with("Real") && parameter.getFloatArray() == readNumbers<float>(expected);
}

} // namespace

void TemplateManager::initializeTemplates(const ObjectMap& list) {
    conditions_.clear();
    templates_.clear();
    for (const auto& [text, parameters] : list) {
        const ZAQPath path(text);
        if (path.getType(0) == "CONDITION")
            insertCondition(path.getName(0), parameters);
        else if (path.getType(0) == "TEMPLATE")
            insertTemplate(path.getName(0), parameters);
    }
}

void TemplateManager::insertCondition(const std::string& name, const ParamMap& parameters) {
    static const std::map<std::string, Names> required{
        {"Object Parameter", {"Object Path", "Parameter Name", "Expected Value"}},
        {"Object Count", {"Object Type", "Expected Value"}},
        {"Condition Group", {"Condition List"}}};
    const auto isGiven = [&](const std::string& parameter) { return parameters.contains(parameter); };
    // The kind is looked up only if "Type" is given; otherwise end() stands for an unknown kind.
    // The check for it below must come before kind is used.
    const auto kind = isGiven("Type") ? required.find(parameters.at("Type")) : required.end();
    if (kind != required.end() && std::ranges::all_of(kind->second, isGiven))
        conditions_.emplace(name, parameters);
    else
        std::cerr << "Error - invalid condition: " << name << "\n";
}

// Takes a copy, because the operator [] adds an empty entry for each parameter that isn't given.
void TemplateManager::insertTemplate(const std::string& key, ParamMap parameters) {
    if (parameters["File"].empty()) {
        std::cerr << "ERROR in TROVReportTemplatesInit.zaq file!\n"
                  << "      Filename must be specified for template: " << key << "\n";
        return;
    }
    // The name stays empty until setTemplateName() brings it.
    templates_.emplace(key, TemplateEntry{"", parameters["File"],
                                          StringUtilities::stringToSet(parameters["Autoload Conditions"], ','),
                                          StringUtilities::isTrue(parameters["Default"])});
}

std::set<std::string> TemplateManager::getTemplateFileList() const {
    std::set<std::string> files;
    for (const auto& [key, entry] : templates_)
        files.insert(entry.file);
    return files;
}

// Several templates may share a file, and then all of them get the name.
void TemplateManager::setTemplateName(const std::string& file, const std::string& name) {
    for (auto& [key, entry] : templates_)
        if (entry.file == file)
            entry.name = name;
}

// The name must be in conditions_, or at() throws; both callers check this first.
bool TemplateManager::isSatisfied(const std::string& name, std::set<std::string>& groups) const {
    const ParamMap& condition = conditions_.at(name);
    // An expected count that isn't a number is read as 0.
    if (condition.at("Type") == "Object Count")
        return std::ssize(ZAQCoreAPI::instance()->getAllObjectsByType(condition.at("Object Type"))) ==
               std::atoi(condition.at("Expected Value").c_str());
    if (condition.at("Type") == "Object Parameter") {
        ZAQObject* object = findCandidate(ZAQPath(condition.at("Object Path")));
        const ParamDefinition* parameter = object ? object->getParam(condition.at("Parameter Name")) : nullptr;
        // If the object or the parameter isn't there, the condition fails.
        return parameter && hasValue(*parameter, condition.at("Expected Value"));
    }
    // A group that is already being evaluated contains itself. Counting it as failed ends the
    // recursion: "Ring" with the list "Html, Ring" is false.
    if (!groups.insert(name).second)
        return false;
    // Members that aren't known are skipped, so "Html, Unknown" depends on Html alone.
    const bool holds = std::ranges::all_of(
        StringUtilities::splitValue(condition.at("Condition List")),
        [&](const std::string& member) { return !conditions_.contains(member) || isSatisfied(member, groups); });
    // Only groups still in progress may stay in the set, or a group that two others share would
    // fail the second time.
    groups.erase(name);
    return holds;
}

std::string TemplateManager::getMatchingReport() const {
    std::string fallback;
    std::set<std::string> groups;
    // Unlike inside a group, an unknown condition counts as failed here, as it would otherwise
    // choose the template by itself.
    const auto holds = [&](const std::string& name) { return conditions_.contains(name) && isSatisfied(name, groups); };
    // Goes by the order of the keys: the first template with a condition that holds wins, and the
    // first default with a name is kept for the case that none does.
    for (const auto& [key, entry] : templates_) {
        if (entry.isDefault && fallback.empty())
            fallback = entry.name;
        if (!entry.isDefault && !entry.name.empty() && std::ranges::any_of(entry.conditions, holds))
            return entry.name;
    }
    return fallback;
}

// Gives the name as it is stored, not as it was typed: "Special" in quotes finds "Special Report".
std::string TemplateManager::validateReport(const std::string& name) const {
    const std::string wanted = StringUtilities::removeWhitespace(StringUtilities::replaceSubstring(name, "\"", ""));
    for (const auto& [key, entry] : templates_)
        if (entry.name == wanted || entry.name == wanted + " Report")
            return entry.name;
    return "";
}

} // namespace yol
