/*
 * Holds the executors for deleting, updating and ordering objects and for undo and redo, and
 * registers them under their words. Each gets its line already cut: tokens[0] is the word, the
 * others are the arguments. Those that take objects first look up all names and keep the unknown
 * ones aside for warnOfUnknownObjects, so that one misspelt name doesn't keep the others from
 * being handled. registerCoreExecutors has to run before the registry can find these words.
 */
#include "yol/ZAQCore/CoreExecutors.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/DependencyLinks.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQCopyImpl.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQInterface.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// The first unknown name decides the comparison for all: one that begins with "/" is compared with
// paths, any other with names. The hint is made for that first name only, while the message lists
// them all.
void warnOfUnknownObjects(const std::string& action, const Names& unknown) {
    if (unknown.empty())
        return;
    const UserMsg text = UserMsg("Action '%1': there is no object '%2'.")
                             .arg(action)
                             .arg(StringUtilities::vectorToString(unknown, "', '"));
    Names known;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        known.push_back(unknown.front().starts_with('/') ? object->getPath() : object->getName());
    const ErrorMsg warning(withNameHint(text, unknown.front(), known, {}), errorType::warning);
    const auto isMisspelt = [&](const std::string& name) { return !findNearestNames(name, known).empty(); };
    // Deleting what isn't there is only reported, as long as no name comes near a known one. A
    // near miss suggests that another object was meant, and then it counts as a shortfall, as for
    // the other actions.
    if (action == "delete" && std::ranges::none_of(unknown, isMisspelt)) // it is as the user wants it
        ErrorReporter::instance().reportError(warning);
    else
        Shortfalls::report(warning);
}

Names arguments(const Names& tokens) {
    return Names(tokens.begin() + 1, tokens.end());
}

// Looks at the first argument only: "delete" alone and "delete , A" are both refused.
void requireArguments(const Names& tokens) {
    if (tokens.size() < 2 || tokens[1].empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
}

// Of the program's own objects these are not there from the start. They come with the first text that speaks of them,
// and a recorded session takes them back where the user has undone that.
bool comesWithTexts(const ZAQObject& object) {
    return object.getPath() == "/HARDCOPY" || object.getPath() == "/ANIMATION";
}

// Or a new object of that name would be shown at once, and have its place in the report.
void forgetInLists(const Names& paths) {
    const std::set<std::string> gone(paths.begin(), paths.end());
    for (const char* list : {"Object Visibility List", "Report Items", "Excluded Report Items"})
        for (ZAQObject* owner : ObjectDB::instance()->getObjectsWithParameter(list)) {
            Names named = StringUtilities::stringToVector(owner->getValue(list), ',');
            // A list is written back only if a path was taken out, so that the others aren't set
            // without need.
            if (std::erase_if(named, [&](const std::string& path) { return gone.contains(path); }) > 0)
                owner->setValue(list, StringUtilities::vectorToString(named, ','));
        }
}

} // namespace

// Works in two passes. All names are turned into paths before anything is deleted, so that no
// lookup depends on an earlier deletion. Objects that may not go are told in a warning, while the
// others are deleted all the same.
void DeleteExecutor::invoke(const Names& tokens) {
    requireArguments(tokens);
    Names paths, kept, unknown;
    for (const std::string& name : arguments(tokens)) {
        const ZAQObject* object = findNamedObject(name);
        if (!object)
            unknown.push_back(name);
        else // undoing takes back whatever a text has made
            (isUsersOwn(object->getPath()) || comesWithTexts(*object) || ZAQInterface::instance()->isTakingStep()
                 ? paths
                 : kept)
                .push_back(object->getPath());
    }
    {
        const DependencyLinks::Many together; // a group may name them all
        for (const std::string& path : paths)
            ObjectDB::instance()->deleteObject(path);
    }
    // Comes after the deletions and takes the paths, since the objects are no longer there to be
    // asked.
    forgetInLists(paths);
    if (!kept.empty())
        warn(UserMsg("Parts of the results and of the program cannot be deleted: '%1'.")
                 .arg(StringUtilities::vectorToString(kept, "', '")));
    // Comes last, so the hint is drawn from the objects that are left.
    warnOfUnknownObjects(tokens[0], unknown);
}

// Files are looked at again before the objects are taken up, and updateNow comes last, when all of
// them are waiting.
void UpdateExecutor::invoke(const Names&) {
    FilesRead::lookAgain();
    for (ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (auto* computed = dynamic_cast<GenericZAQObject*>(object))
            Scheduler::instance().takeUp(*computed);
    ZAQCoreAPI::instance()->updateNow();
}

// An argument is tried as a type first and then as an object. So the name of a type stands for all
// its objects, even if an object has the same name.
void ForceUpdateExecutor::invoke(const Names& tokens) {
    const ObjectDB& objects = *ObjectDB::instance();
    Names paths, unknown;
    for (const std::string& name : arguments(tokens)) {
        const Names ofType = objects.getAllObjectPathsByType(name);
        if (!ofType.empty())
            paths.insert(paths.end(), ofType.begin(), ofType.end());
        else if (const ZAQObject* object = findNamedObject(name))
            paths.push_back(object->getPath());
        else if (!TypeDefinitions::instance().find(name)) // a type without objects is up to date
            unknown.push_back(name);
    }
    // The number of tokens decides, not whether paths is empty: if the only name given is
    // misspelt, this must not turn into an update of everything.
    ZAQCoreAPI::instance()->forceUpdate(tokens.size() == 1 ? objects.getAllObjectPaths() : paths);
    warnOfUnknownObjects(tokens[0], unknown);
}

// Several objects are given by repeating the option, "object=A, object=B", as it isn't passed as a
// list. Without objects, Automatic applies to all of them.
void UpdateModeExecutor::invoke(const Names& tokens) {
    const ActionOptions options(tokens, {"mode", "update", "object"});
    static const std::map<std::string, int> modes = {{"Automatic", GenericZAQObject::automatic},
                                                     {"Suspended", GenericZAQObject::suspended}};
    // The mode must be written exactly as in the table, since ActionOptions lowers names but not
    // values. A missing mode gives "" and is refused as well.
    const auto mode = modes.find(options.get("mode"));
    if (mode == modes.end())
        throw zaq::invalid(
            UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg("mode=" + options.get("mode")));
    const Names names = options.getAll("object");
    if (names.empty() && mode->second == GenericZAQObject::suspended)
        throw zaq::invalid(
            UserMsg("Action '%1' needs the objects to hold back: 'object=/PLANE:Plane 1'.").arg(tokens[0]));
    std::vector<ZAQObject*> objects = names.empty() ? ObjectDB::instance()->getAllObjects() : std::vector<ZAQObject*>();
    Names unknown;
    for (const std::string& name : names)
        if (ZAQObject* object = findNamedObject(name))
            objects.push_back(object);
        else
            unknown.push_back(name);
    // Objects that are not computed have no update mode and are passed over.
    for (ZAQObject* object : objects)
        if (auto* computed = dynamic_cast<GenericZAQObject*>(object))
            computed->setUpdateMode(mode->second);
    // Only after all modes are set, so that this update already follows them.
    if (options.getBool("update"))
        ZAQCoreAPI::instance()->updateNow();
    warnOfUnknownObjects(tokens[0], unknown);
}

// What comes back from a deletion stands at the end until then.
void OrderExecutor::invoke(const Names& tokens) {
    requireArguments(tokens);
    Names paths, unknown;
    for (const std::string& name : arguments(tokens))
        if (const ZAQObject* object = findNamedObject(name))
            paths.push_back(object->getPath());
        else
            unknown.push_back(name);
    warnOfUnknownObjects(tokens[0], unknown);
    // It takes one object to move and one to put it before.
    if (paths.size() < 2)
        return;
    // The last object named stays where it is; the others go right before it, in the order given.
    const std::string next = paths.back();
    paths.pop_back();
    ObjectDB& objects = *ObjectDB::instance();
    const Names before = objects.getAllObjectPaths();
    const std::set<std::string> moved(paths.begin(), paths.end());
    Names after = before;
    std::erase_if(after, [&](const std::string& path) { return moved.contains(path); });
    after.insert(std::find(after.begin(), after.end(), next), paths.begin(), paths.end());
    // Trims what is equal at both ends, so that only the stretch that differs is put in order.
    // With A B C D E, "order C, B" gives A C B D E: the front differs from C on, the back up to B,
    // and C, B is passed on. If nothing moves, first lies at the end and last at the beginning,
    // and the call is left out.
    const auto [first, firstBefore] = std::mismatch(after.begin(), after.end(), before.begin());
    const auto last = std::mismatch(after.rbegin(), after.rend(), before.rbegin()).first.base();
    if (first < last)
        objects.putInOrder(Names(first, last));
}

void UndoExecutor::invoke(const Names&) {
    ZAQInterface::instance()->undo();
}
void RedoExecutor::invoke(const Names&) {
    ZAQInterface::instance()->redo();
}
void ClearUndoStacksExecutor::invoke(const Names&) {
    ZAQInterface::instance()->clearUndoStacks();
}

// The registry owns the executors made here. Calling this again replaces them with new ones.
void registerCoreExecutors() {
    ActionRegistry& registry = *ActionRegistry::instance();
    registry.registerExecutor("delete", new DeleteExecutor);
    registry.registerExecutor("update", new UpdateExecutor);
    registry.registerExecutor("forceupdate", new ForceUpdateExecutor);
    registry.registerExecutor("um", new UpdateModeExecutor);
    registry.registerExecutor("copy", new CopyExecutor);
    registry.registerExecutor("session", new RecordSessionExecutor);
    registry.registerExecutor("order", new OrderExecutor);
    registry.registerExecutor("undo", new UndoExecutor);
    registry.registerExecutor("redo", new RedoExecutor);
    registry.registerExecutor("clearundo", new ClearUndoStacksExecutor);
}

} // namespace yol
