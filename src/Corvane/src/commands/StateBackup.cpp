#include "Corvane/src/commands/StateBackup.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQStateFilterBase.h"
#include "yol/ZAQParseUtilities/StringMapMapToZAQ.h"

namespace yol {

namespace {

using ZAQObjects = std::vector<ZAQObject*>;

ZAQCoreAPI& core() {
    return *ZAQCoreAPI::instance();
}

void append(ZAQObjects& objects, const ZAQObjects& more) {
    objects.insert(objects.end(), more.begin(), more.end());
}

void appendTypes(ZAQObjects& objects, std::initializer_list<const char*> topTypes) {
    for (const char* type : topTypes)
        append(objects, core().getTopObjectsByType(type));
}

void appendUserObjects(ZAQObjects& objects) {
    append(objects, core().getTopObjectsByCategory("deletable"));
    for (ZAQObject* map : core().getTopObjectsByType("COLOUR MAP"))
        if (map->getValue("Colour Map Storage Type") == "State")
            objects.push_back(map);
    if (!ViewportManagerZAQObject::getViewportManagerObject())
        return;
    ZAQObjects figures = core().getTopObjectsByType("VIEW");
    std::erase_if(figures,
                  [](const ZAQObject* view) { return ViewportManagerZAQObject::isDefaultView(view->getName()); });
    append(objects, figures);
    for (ZAQObject* legend : core().getTopObjectsByType("DEFAULT LEGEND"))
        if (std::any_of(figures.begin(), figures.end(), [&](const ZAQObject* view) {
                return legend->getName().find(view->getName()) != std::string::npos;
            }))
            objects.push_back(legend);
}

void appendFrozenCopies(ZAQObjects& objects) {
    for (ZAQObject* variable : core().getTopObjectsByCategory("user-variable"))
        if (variable->getValue("Recipe") == "Frozen Copy")
            objects.push_back(variable);
}

const std::pair<int, void (*)(ZAQObjects&)> kindsInOrder[] = {
    {StateBackup::defaultTransforms, [](ZAQObjects& o) { appendTypes(o, {"DEFAULT INSTANCE TRANSFORM"}); }},
    {StateBackup::wireframes, [](ZAQObjects& o) { appendTypes(o, {"WIREFRAME"}); }},
    {StateBackup::results,
     [](ZAQObjects& o) {
         append(o, core().getObjectsByCategory("res-dependent"));
         for (const char* type : {"DOMAIN", "SCALAR VARIABLE", "VECTOR VARIABLE"})
             append(o, core().getAllObjectsByType(type));
     }},
    {StateBackup::user, appendUserObjects},
    {StateBackup::cases,
     [](ZAQObjects& o) {
         appendTypes(o, {"DATA READER"});
         append(o, core().getAllObjectsByType("CASE"));
     }},
    {StateBackup::views,
     [](ZAQObjects& o) {
         appendTypes(o, {"VIEW", "VIEWPORT MANAGER", "DEFAULT LEGEND", "DEFAULT INSTANCE TRANSFORM"});
     }},
    {StateBackup::reports,
     [](ZAQObjects& o) {
         appendTypes(o, {"REPORT", "TITLE PAGE"});
     }},
    {StateBackup::frozenCopies, appendFrozenCopies},
    {StateBackup::instanceTransforms, [](ZAQObjects& o) { appendTypes(o, {"INSTANCE TRANSFORM"}); }},
};

ZAQObjects collectKinds(int kinds) {
    ZAQObjects objects;
    if (kinds & StateBackup::everything)
        objects = ObjectDB::instance()->getAllObjects();
    else
        for (const auto& [kind, appendKind] : kindsInOrder)
            if (kinds & kind)
                appendKind(objects);
    std::erase_if(objects, [](const ZAQObject* object) {
        const auto* computed = dynamic_cast<const GenericZAQObject*>(object);
        return computed && object->isA("suspendable") && computed->getUpdateMode() == GenericZAQObject::suspended;
    });
    return objects;
}

void deleteList(const ZAQObjects& objects) {
    Names paths;
    for (const ZAQObject* object : objects)
        paths.push_back(object->getPath());
    if (!paths.empty())
        core().processZAQ("> delete " + StringUtilities::vectorToString(paths, ",") + "\n", zaqUpdateNormal);
}

// What a domain is in a machine outlives a load; the rest comes with the results.
bool isKeptForOtherPlace(const ZAQObject* object, const std::string& parameter) {
    static const std::set<std::string> ofDomains = {"Create Additional Turbo Variables", "Components to Ignore",
                                                    "Components to Initialize", "Domain Type"};
    if (!object)
        return true;
    if (object->getType() == "DOMAIN")
        return ofDomains.contains(parameter);
    return !object->isA("res-dependent") || (parameter != "Domain List" && parameter != "Track Material");
}

} // namespace

std::vector<ZAQObject*> StateBackup::collectObjects(int kinds, int excluded) {
    ZAQObjects objects = collectKinds(kinds);
    if (excluded > 0) {
        const ZAQObjects out = collectKinds(excluded);
        const std::set<ZAQObject*> left(out.begin(), out.end());
        std::erase_if(objects, [&](ZAQObject* object) { return left.contains(object); });
    }
    return objects;
}

void StateBackup::deleteObjects(int kinds, int excluded) {
    deleteList(collectObjects(kinds, excluded));
}

void StateBackup::storeObjects(const ZAQObjects& objects, bool withInternals, bool withChildren) {
    for (const ZAQObject* object : objects) {
        const ObjectContextRuleFilter activeOnes(object);
        ParamMap external, internal;
        if (withInternals)
            object->getExternalAndInternalParams(external, internal, 2, false, &activeOnes);
        else
            external = object->getParams(2, false, &activeOnes);
        if (object->isA("res-dependent"))
            external.erase("Domain List");
        parameters_[object->getPath()] = std::move(external);
        internalParameters_[object->getPath()] = std::move(internal);
        if (withChildren)
            storeObjects(object->getChildObjects(), withInternals, true);
    }
}

void StateBackup::backupObjects(int kinds, int excluded, bool withInternals) {
    storeObjects(collectObjects(kinds, excluded), withInternals, kinds != cases);
}

void StateBackup::backupAndDeleteObjects(int kinds, int excluded, bool withInternals) {
    const ZAQObjects objects = collectObjects(kinds, excluded);
    storeObjects(objects, withInternals, true);
    deleteList(objects);
}

void StateBackup::refreshObjects(int kinds, int excluded) {
    for (const ZAQObject* object : collectObjects(kinds, excluded)) {
        const std::string& path = object->getPath();
        for (ObjectMap* stored : {&parameters_, &internalParameters_})
            if (kinds == cases)
                stored->erase(path);
            else
                std::erase_if(*stored, [&](const auto& each) { return each.first.starts_with(path); });
    }
}

void StateBackup::merge(const StateBackup& other) {
    for (const auto& [mine, theirs] :
         {std::pair{&parameters_, &other.parameters_}, std::pair{&internalParameters_, &other.internalParameters_}})
        for (const auto& [path, parameters] : *theirs)
            for (const auto& [name, value] : parameters)
                (*mine)[path][name] = value;
}

void StateBackup::clear() {
    parameters_.clear();
    internalParameters_.clear();
}

void StateBackup::updateForLoad(const StateBackup& current) {
    if (current.parameters_.empty())
        clear();
    Names missing;
    for (const auto& [path, parameters] : parameters_)
        if (!current.parameters_.contains(path))
            missing.push_back(path);
    std::map<std::string, std::string> renames;
    for (const std::string& path : missing) {
        const ZAQPath old(path);
        const auto found = std::find_if(current.parameters_.begin(), current.parameters_.end(), [&](const auto& each) {
            const ZAQPath other(each.first);
            return other.depth() == old.depth() && other.getLastName() == old.getLastName() &&
                   other.getLastType() == old.getLastType() && !parameters_.contains(each.first);
        });
        if (found != current.parameters_.end()) {
            renames[path] = found->first;
            const ZAQObject* object = ObjectDB::instance()->getObjectByPath(found->first);
            ParamMap& moved = parameters_[found->first];
            for (const auto& [name, value] : parameters_[path])
                if (isKeptForOtherPlace(object, name))
                    moved[name] = value;
        }
        parameters_.erase(path);
        internalParameters_.erase(path);
    }
    for (const std::string& view : core().getTopObjectPathsByType("VIEW")) {
        const auto stored = parameters_.find(view);
        if (renames.empty() || stored == parameters_.end() || !stored->second.contains("Object Visibility List"))
            continue;
        std::string& list = stored->second["Object Visibility List"];
        Names shown = StringUtilities::stringToVector(list, ',');
        for (const auto& [before, after] : renames)
            std::replace(shown.begin(), shown.end(), before, after);
        list = StringUtilities::vectorToString(shown, ',');
    }
}

void StateBackup::removeExistingVariableObjects() {
    Names names;
    std::erase_if(parameters_, [&](const auto& each) {
        const std::string name = ZAQPath(each.first).getLastName();
        const ZAQObject* object = name.empty() ? nullptr : ObjectDB::instance()->getObjectByName(name);
        if (!object || !object->isA("variable"))
            return false;
        names.push_back(name);
        internalParameters_.erase(each.first);
        return true;
    });
    if (!names.empty())
        ErrorReporter::instance().reportError(
            {"StateBackup", "removeExistingVariableObjects",
             UserMsg("User variables '%1' are already available in the current state and will be deleted to avoid "
                     "ambiguity in variable name.")
                 .arg(StringUtilities::vectorToString(names, ',')),
             errorType::warning});
}

std::string StateBackup::getText() const {
    std::string text;
    StringMapMapToZAQ::convert(parameters_, text);
    return text;
}

void StateBackup::restore(const std::string& newCaseName) const {
    const auto throughCase = [](const std::string& name) { return ":" + name + "/"; };
    const bool isRenamed = !caseName_.empty() && !newCaseName.empty() && caseName_ != newCaseName;
    const auto rename = [&](const std::string& text) {
        return isRenamed ? StringUtilities::replaceSubstring(text, throughCase(caseName_), throughCase(newCaseName))
                         : text;
    };
    // Whole blocks can't hold the token in their opening lines, so paths are renamed before the text is made.
    ObjectMap renamed;
    for (const auto& [path, parameters] : parameters_) {
        ParamMap& target = renamed[rename(path)];
        for (const auto& [name, value] : parameters)
            target[name] = rename(value);
    }
    std::string text;
    StringMapMapToZAQ::convert(renamed, text);
    if (text.empty())
        return;
    core().processZAQ(text, zaqUpdateWholeState);
    for (const auto& [path, parameters] : internalParameters_) {
        ZAQObject* object = parameters.empty() ? nullptr : ObjectDB::instance()->getObjectByPath(rename(path));
        if (!object)
            continue;
        for (const auto& [name, value] : parameters)
            object->setValue(name, value);
        object->update();
    }
}

} // namespace yol
