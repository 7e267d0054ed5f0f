/*
 * Carries out the commands that change which objects a view lists as visible. invoke has
 * parseAction split the tokens into action, view and objects, then calls the method for that
 * action. There the given names become paths of existing objects, a new list is made from the one
 * that the view has, and apply writes it back. Toggling only sorts the objects into two groups and
 * leaves the rest to hiding and showing.
 */
#include "yol/GeometricZAQ/VisibilityExecutor.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

namespace {

ViewZAQObject& findView(const std::string& pathOrName) {
    if (auto* view = dynamic_cast<ViewZAQObject*>(findNamedObject(pathOrName, {"VIEW"})))
        return *view;
    throw zaq::invalid(describeUnknownObject(pathOrName, "VIEW", UserMsg("There is no view '%1'.").arg(pathOrName)));
}

// Only the last part of the name is compared, with the names of the objects that a view can show.
// A name close to one of these counts as a slip.
bool isMisspelt(const std::string& name) {
    Names known;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjects())
        if (isOfKind(*object, "viewer-viewable"))
            known.push_back(object->getName());
    return !findNearestNames(StringUtilities::pathBaseName(name), known).empty();
}

// What isn't there is hidden already, unless another name was meant.
Names findPaths(const Names& objects, bool mustExist) {
    Names paths, unknown;
    for (const std::string& name : objects) {
        if (const GeometricZAQObject* object = GeometricZAQObject::find(name, "viewer-viewable"))
            paths.push_back(object->getPath());
        else
            unknown.push_back(name);
    }
    if (!unknown.empty()) {
        const UserMsg text = UserMsg("Objects that don't exist are not shown or hidden: %1.")
                                 .arg(StringUtilities::vectorToString(unknown, ", "));
        const ErrorMsg warning(describeUnknownLocation(unknown.front(), text), errorType::warning);
        // One misspelt name is enough to send the whole warning to Shortfalls, along with names
        // that are merely absent. Where the objects must exist, the spelling isn't looked at.
        mustExist || std::ranges::any_of(unknown, isMisspelt) ? Shortfalls::report(warning)
                                                              : ErrorReporter::instance().reportError(warning);
    }
    return paths;
}

Names getList(const ViewZAQObject& view) {
    Names list = StringUtilities::stringToVector(view.getValue("Object Visibility List"), ',');
    std::erase(list, "");
    return list;
}

// One text for the view's list and the visibility of the objects that it shows now.
void apply(const ViewZAQObject& view, const Names& list, const Names& shown) {
    ZAQBuilder text(view.getPath());
    if (list != getList(view)) // others write it with other blanks, which would be a step to undo
        text.addParam("Object Visibility List", StringUtilities::vectorToString(list, ", "));
    // Closes the view, so that the objects that follow start from the root and not inside it.
    text.popAll();
    // Each path must belong to an existing object, as those from findPaths do. Objects without the
    // parameter, or with it on already, add nothing to the text.
    for (const std::string& path : shown)
        if (const ZAQObject* object = ZAQCoreAPI::instance()->getObjectByPath(path);
            object->hasParam("Visibility") && !object->getBoolValue("Visibility")) {
            text.pushRoot(path);
            text.addParam("Visibility", "On");
            text.popAll();
        }
    ZAQCoreAPI::instance()->processZAQ(text.getZAQ(), zaqUpdateLater);
}

} // namespace

// Any word but "show" and "hide" toggles. There must be at least one token, the action itself.
void VisibilityExecutor::invoke(const Names& tokens) {
    std::string view;
    Names objects;
    const std::string action = parseAction(tokens, view, objects);
    if (action == "show")
        showObjectInView(view, objects);
    else if (action == "hide")
        hideObjectInView(view, objects);
    else
        toggleVisibility(view, objects);
}

std::string VisibilityExecutor::parseAction(const Names& tokens, std::string& viewPath, Names& objects) const {
    for (size_t i = 1; i < tokens.size(); ++i) {
        const auto [name, value] = StringUtilities::splitNameValue(tokens[i]);
        // Without the '=' a token is the name of an object, even if it reads "view". When the view
        // is given twice the last one counts, and an empty value means viewport 1 again.
        if (tokens[i].find('=') != std::string::npos && StringUtilities::toLowerCase(name) == "view")
            viewPath = value;
        else if (!tokens[i].empty())
            objects.push_back(tokens[i]);
    }
    if (viewPath.empty())
        if (const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject())
            if (const ViewZAQObject* view = manager->getViewObjectInViewport(1))
                viewPath = view->getPath();
    return StringUtilities::toLowerCase(tokens.front());
}

void VisibilityExecutor::showObjectInView(const std::string& viewPath, const Names& objects) const {
    const ViewZAQObject& view = findView(viewPath);
    const Names shown = findPaths(objects, true);
    Names list = getList(view);
    // The set finds duplicates while the list keeps its order: with A, B listed, showing B, C, C
    // gives A, B, C.
    std::set<std::string> listed(list.begin(), list.end());
    for (const std::string& path : shown)
        if (listed.insert(path).second)
            list.push_back(path);
    // All the objects are passed on, not just the new ones, since one that is listed already may
    // still have its own Visibility off.
    apply(view, list, shown);
}

// The objects keep their own Visibility, as other views may list them too: only the list of this
// view gets shorter.
void VisibilityExecutor::hideObjectInView(const std::string& viewPath, const Names& objects) const {
    const ViewZAQObject& view = findView(viewPath);
    Names list = getList(view);
    const Names paths = findPaths(objects, false);
    const std::set<std::string> hidden(paths.begin(), paths.end());
    std::erase_if(list, [&](const std::string& path) { return hidden.contains(path); });
    apply(view, list, {});
}

void VisibilityExecutor::toggleVisibility(const std::string& viewPath, const Names& objects) const {
    // A copy from before any change, so each object is judged by what the view showed at first.
    // One that is named twice lands twice in the same group and is still toggled once.
    const std::set<std::string> shown = findView(viewPath).getObjectVisibilitySet();
    Names hide, show;
    for (const std::string& path : findPaths(objects, true))
        (shown.contains(path) ? hide : show).push_back(path);
    if (!hide.empty())
        hideObjectInView(viewPath, hide);
    if (!show.empty())
        showObjectInView(viewPath, show);
}

} // namespace yol
