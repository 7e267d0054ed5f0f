#include "Corvane/src/loading/CaseSettings.h"

#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

std::string partOfCase(const std::string& caseName) {
    return DataReader::getCasePath(caseName) + "/";
}

// Whatever the load writes about a region fires no event, but for the domains that it lies in.
bool isChosenByUser(const ZAQObject& object, const ParameterFacets& facets) {
    if (object.isA("fundamental-variable"))
        return facets.name == "User Units" || facets.name == "Boundary Values";
    return facets.internal != ParameterFacets::Internal::yes && facets.event != "none" && facets.name != "Domain List";
}

bool isMadeByLoad(const ZAQObject& object) {
    return object.isA("res-dependent") || object.getType() == "DOMAIN" || object.isA("fundamental-variable");
}

ParamMap getChoices(const ZAQObject& object) {
    ParamMap choices;
    object.visitParameters([&](const ParameterFacets& facets, const std::string& value) {
        if (isChosenByUser(object, facets) && value != facets.defaultValue)
            choices[facets.name] = value;
    });
    return choices;
}

constexpr const char* visibilityList = "Object Visibility List";

} // namespace

void CaseSettings::take() {
    objects_.clear();
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (isMadeByLoad(*object))
            if (ParamMap choices = getChoices(*object); !choices.empty())
                objects_[object->getPath()] = std::move(choices);
}

void CaseSettings::takeUnloaded(const std::string& caseName) {
    take();
    shown_.clear();
    unloaded_ = caseName;
    const std::string part = partOfCase(caseName);
    if (CaseObjects::getCases().size() > 1) // the others keep their objects, and the variables
        std::erase_if(objects_, [&](const auto& entry) { return !entry.first.starts_with(part); });
    for (const ZAQObject* child : CaseObjects::findCase(caseName)->getChildObjects())
        if (CaseObjects::isOwnSetting(*child))
            objects_[child->getPath()] = getChoices(*child);
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        for (const std::string& path : StringUtilities::stringToVector(view->getValue(visibilityList), ','))
            if (path.starts_with(part))
                shown_[view->getPath()].push_back(path);
}

void CaseSettings::giveBackOptions(const std::string& newCase) const {
    const std::string before = partOfCase(unloaded_), after = partOfCase(newCase);
    for (const auto& [path, parameters] : objects_)
        if (path.starts_with(before + "TBR OPTIONS") || path.starts_with(before + "OBJECT VIEW TRANSFORM"))
            for (const auto& [name, value] : parameters)
                CaseObjects::getOrCreate(after + path.substr(before.size())).setValue(name, value);
}

void CaseSettings::giveBackUnloaded(const std::string& newCase) const {
    giveBack(unloaded_, newCase);
    const std::string before = partOfCase(unloaded_), after = partOfCase(newCase);
    for (const auto& [viewPath, paths] : shown_) {
        ZAQObject* view = ObjectDB::instance()->getObjectByPath(viewPath);
        Names list = view ? StringUtilities::stringToVector(view->getValue(visibilityList), ',') : Names();
        for (const std::string& path : paths)
            if (const std::string now = after + path.substr(before.size()); ObjectDB::instance()->getObjectByPath(now))
                list.push_back(now);
        if (view)
            view->setValue(visibilityList, StringUtilities::vectorToString(list, ","));
    }
}

void CaseSettings::giveBack(const std::string& oldCase, const std::string& newCase) const {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    for (const auto& [oldPath, parameters] : objects_) {
        const std::string path = oldPath.starts_with(before) ? after + oldPath.substr(before.size()) : oldPath;
        ZAQObject* object = ObjectDB::instance()->getObjectByPath(path);
        if (!object)
            continue;
        ParamMap untouched;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            const auto kept = parameters.find(facets.name);
            if (kept != parameters.end() && value == facets.defaultValue)
                untouched.insert(*kept);
        });
        for (const auto& [name, value] : untouched)
            try {
                object->setValue(name, StringUtilities::replaceSubstring(value, before, after));
            } catch (const Error& error) { // it named something that the new results don't have
                ErrorReporter::instance().reportError({error, errorType::warning});
            }
    }
}

void CaseSettings::renameReferences(const std::string& oldCase, const std::string& newCase) {
    const std::string before = partOfCase(oldCase), after = partOfCase(newCase);
    if (oldCase.empty() || newCase.empty() || oldCase == newCase)
        return;
    FrozenCopies::rename(before, after); // they are what new results on the same mesh are compared with
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects()) {
        if (object->getPath().starts_with("/DATA READER"))
            continue;
        ParamMap changed;
        object->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (value.find(before) != std::string::npos)
                changed[facets.name] = StringUtilities::replaceSubstring(value, before, after);
        });
        for (const auto& [name, value] : changed)
            object->setValue(name, value);
    }
}

} // namespace yol
