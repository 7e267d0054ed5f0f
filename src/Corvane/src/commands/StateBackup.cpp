/*
 * Collects objects by kind flags, copies their stored parameters, and later turns the copies into
 * command text that makes the objects again. Collecting goes through a table of kinds, then leaves
 * out suspended objects and those of the excluded kinds. Both parameter maps are keyed by object
 * path, so storing a path again replaces the earlier copy. Restoring processes the text first and
 * sets internal parameters afterwards, on objects that exist by then.
 */
#include "Corvane/src/commands/StateBackup.h"

#include "yol/Error/ErrorReporter.h"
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
    // Without a viewport manager neither figures nor their legends are collected.
    if (!ViewportManagerZAQObject::getViewportManagerObject())
        return;
    ZAQObjects figures = core().getTopObjectsByType("VIEW");
    // Default views are not figures of the user; the views kind takes them along with all others.
    std::erase_if(figures,
                  [](const ZAQObject* view) { return ViewportManagerZAQObject::isDefaultView(view->getName()); });
    append(objects, figures);
    for (ZAQObject* legend : core().getTopObjectsByType("DEFAULT LEGEND"))
        if (std::any_of(figures.begin(), figures.end(), [&](const ZAQObject* view) {
                // Legends are tied to figures by name only: the legend's name must contain that of
                // a collected figure.
                return legend->getName().find(view->getName()) != std::string::npos;
            }))
            objects.push_back(legend);
}

void appendFrozenCopies(ZAQObjects& objects) {
    for (ZAQObject* variable : core().getTopObjectsByCategory("user-variable"))
        if (variable->getValue("Recipe") == "Frozen Copy")
            objects.push_back(variable);
}

// The order of this table, not of the flags, sets the order of the collected objects: 2 + 4 = 6
// gives user objects first, then readers and cases. Kinds may overlap, as views and
// defaultTransforms do, so an object can be listed twice; storing by path makes that harmless.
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
    {StateBackup::settings,
     [](ZAQObjects& o) {
         appendTypes(o, {"UNIT SYSTEM", "SYMBOL CONTROL", "MASS FLOW CALC OPTION ON PHYSICAL SURFACES", "CALCULATOR",
                         "MESH CALCULATOR", "EXPRESSION EVALUATOR", "EXPRESSION PREVIEW", "EXPORT"});
     }},
    {StateBackup::frozenCopies, appendFrozenCopies},
    {StateBackup::instanceTransforms, [](ZAQObjects& o) { appendTypes(o, {"INSTANCE TRANSFORM"}); }},
};

ZAQObjects collectKinds(int kinds) {
    ZAQObjects objects;
    // This flag outweighs the others, which could add nothing to the full list.
    if (kinds & StateBackup::everything)
        objects = ObjectDB::instance()->getAllObjects();
    else
        for (const auto& [kind, appendKind] : kindsInOrder)
            if (kinds & kind)
                appendKind(objects);
    // Only a GenericZAQObject has an update mode to ask for, so objects of other classes stay in.
    std::erase_if(objects, [](const ZAQObject* object) {
        const auto* computed = dynamic_cast<const GenericZAQObject*>(object);
        return computed && object->isA("suspendable") && computed->getUpdateMode() == GenericZAQObject::suspended;
    });
    return objects;
}

} // namespace

std::vector<ZAQObject*> StateBackup::collectObjects(int kinds, int excluded) {
    ZAQObjects objects = collectKinds(kinds);
    // As a bit mask, -1 has all bits set and would exclude everything. The test for a positive
    // number makes it mean no exclusion, as 0 does.
    if (excluded > 0) {
        const ZAQObjects out = collectKinds(excluded);
        const std::set<ZAQObject*> left(out.begin(), out.end());
        std::erase_if(objects, [&](ZAQObject* object) { return left.contains(object); });
    }
    return objects;
}

void StateBackup::storeObjects(const ZAQObjects& objects, bool withInternals, bool withChildren) {
    for (const ZAQObject* object : objects) {
        const ObjectContextRuleFilter activeOnes(object);
        ParamMap external, internal;
        if (withInternals)
            object->getExternalAndInternalParams(external, internal, STORED, &activeOnes);
        else
            external = object->getParams(STORED, &activeOnes);
        // The text made from this copy thus doesn't set the domain list of an object that depends
        // on results.
        if (object->isA("res-dependent"))
            external.erase("Domain List");
        // Both maps get an entry for each object, though the internal one is empty when internals
        // weren't asked for; restore skips such entries.
        parameters_[object->getPath()] = std::move(external);
        internalParameters_[object->getPath()] = std::move(internal);
        if (withChildren)
            storeObjects(object->getChildObjects(), withInternals, true);
    }
}

void StateBackup::backupObjects(int kinds, int excluded, bool withInternals) {
    // Children are left out only if cases is the sole flag. With 4 + 2 = 6 the children of the
    // cases are stored too.
    storeObjects(collectObjects(kinds, excluded), withInternals, kinds != cases);
}

// Holds the external parameters only, under their old paths; internal ones are set by restore
// alone.
std::string StateBackup::getText() const {
    std::string text;
    StringMapMapToZAQ::convert(parameters_, text);
    return text;
}

void StateBackup::restore(const std::string& newCaseName) const {
    // The colon and slash enclose the whole name: renaming a to b turns ":a/" into ":b/" but
    // leaves ":ab/" alone.
    const auto throughCase = [](const std::string& name) { return ":" + name + "/"; };
    // Renaming needs both names; if either is empty, paths stay as they were stored.
    const bool isRenamed = !caseName_.empty() && !newCaseName.empty() && caseName_ != newCaseName;
    const auto rename = [&](const std::string& text) {
        return isRenamed ? StringUtilities::replaceSubstring(text, throughCase(caseName_), throughCase(newCaseName))
                         : text;
    };
    // Whole blocks can't hold the token in their opening lines, so paths are renamed before the text is made.
    ObjectMap renamed;
    for (const auto& [path, parameters] : parameters_) {
        ParamMap& target = renamed[rename(path)];
        // Values are renamed like the paths, since they may name objects in the case.
        for (const auto& [name, value] : parameters)
            target[name] = rename(value);
    }
    std::string text;
    StringMapMapToZAQ::convert(renamed, text);
    if (text.empty())
        return;
    // This must come before the loop below, which looks the objects up and skips those that the
    // text didn't bring into being.
    core().processZAQ(text, zaqUpdateWholeState);
    for (const auto& [path, parameters] : internalParameters_) {
        ZAQObject* object = parameters.empty() ? nullptr : ObjectDB::instance()->getObjectByPath(rename(path));
        if (!object)
            continue;
        for (const auto& [name, value] : parameters)
            object->setValue(name, value);
        // One update follows after all values are set, rather than one for each.
        object->update();
    }
}

} // namespace yol
