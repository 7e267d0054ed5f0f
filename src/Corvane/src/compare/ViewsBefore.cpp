/*
 * Records views, viewports, legends and added objects before a comparison arranges them, and later
 * undoes the arrangement around what the user has changed since. Parameters are held by object
 * path, first as they were, then as pairs of before and after, which travel as one encoded text.
 * `giveBack` compares the present value with the one after arranging: where they agree, the old
 * value returns, and where they differ, the user's choice mostly stands. Viewports come back
 * first, since whether a view is shown decides how thoroughly it and its camera are restored.
 */
#include "Corvane/src/compare/ViewsBefore.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

struct Change {
    std::string before, after;
};
using Changes = std::map<std::string, Change>; // by parameter

// Its value is "there" or, for an object that is missing on one side, empty. So coming and going
// shows up as a changed parameter like the others.
const std::string existence = "-"; // a parameter that every object has that is there
const std::string manager = "/VIEWPORT MANAGER", visibilityList = "Object Visibility List", validCase = "Valid Case";
constexpr const char* comparedViewports[] = {"Viewport 1 View", "Viewport 2 View", "Viewport 3 View"};

ZAQObject* findObject(const std::string& path) {
    return ObjectDB::instance()->getObjectByPath(path);
}

// Replaces what was taken for the same path earlier, so an object has to be taken before it is
// arranged.
void takeWithParts(const ZAQObject& object, ObjectMap& taken) {
    ParamMap& parameters = taken[object.getPath()] = object.getParams();
    parameters[existence] = "there";
    for (const ZAQObject* part : object.getChildObjects())
        takeWithParts(*part, taken);
}

bool isCamera(const std::string& path) {
    return path.ends_with("/CAMERA");
}

// By path. Cameras are there whole, as a viewer moves them later, and so are the viewports. The user may let any view
// show the difference.
std::map<std::string, Changes> compare(const ObjectMap& before, const ObjectMap& after) {
    // A parameter that one side lacks gets an empty text for that side.
    std::map<std::string, Changes> changes;
    for (const auto& [path, parameters] : before)
        for (const auto& [name, value] : parameters)
            changes[path][name].before = value;
    for (const auto& [path, parameters] : after)
        for (const auto& [name, value] : parameters)
            changes[path][name].after = value;
    // Unchanged values stay for cameras, the manager and the valid case, because giving back needs
    // them. An unchanged existence goes even there: giveBackObject takes its presence to mean that
    // the object has come or gone.
    for (auto& [path, parameters] : changes)
        std::erase_if(parameters, [&path](const auto& entry) {
            return entry.second.before == entry.second.after &&
                   (entry.first == existence || (!isCamera(path) && path != manager && entry.first != validCase));
        });
    return changes;
}

// Of a view, its camera or its legend; "" for all else.
std::string getViewOf(const std::string& path) {
    const ZAQPath parts(path);
    if (parts.getType(0) == "VIEW")
        return parts.getName(0);
    // A legend names its view in a parameter, so one that no longer exists belongs to no view
    // here.
    const ZAQObject* legend = parts.getType(0) == "DEFAULT LEGEND" ? findObject(path) : nullptr;
    return legend ? StringUtilities::pathBaseName(legend->getValue("Related Object")) : "";
}

// --- What comes back

bool hasColours(const std::string& path) {
    const auto* plot = dynamic_cast<const GeometricZAQObject*>(findObject(path));
    return plot && plot->isA("has-variable-colour") && !plot->getColourVariableName().empty();
}

// What has come since the views were arranged is added, what has gone since then is left out. The legend that the view
// has got stays if it has something new to explain.
std::string mergeLists(const Change& change, const std::string& now, bool addsNew) {
    // Untouched since the arrangement, so the old list returns exactly as it was.
    if (now == change.after)
        return change.before;
    const std::set<std::string> arranged = StringUtilities::stringToSet(change.after, ','),
                                left = StringUtilities::stringToSet(now, ',');
    // With "A, B" before, "A, C" arranged and "C, D" now, A goes because it was removed since, and
    // B returns. D is new and is added, while C came with the arrangement and stays out: "B, D".
    Names merged = StringUtilities::stringToVector(change.before, ',');
    std::erase_if(merged, [&](const std::string& item) { return arranged.contains(item) && !left.contains(item); });
    if (!addsNew)
        return StringUtilities::vectorToString(merged, ", ");
    Names added = StringUtilities::stringToVector(now, ',');
    // Without this, an item that is in both the old list and the present one would be listed
    // twice.
    std::erase_if(added, [&merged](const std::string& item) { return std::ranges::count(merged, item) > 0; });
    const auto isNew = [&arranged](const std::string& item) { return !arranged.contains(item); };
    const bool keepsLegend =
        std::ranges::any_of(added, [&](const std::string& item) { return isNew(item) && hasColours(item); });
    for (const std::string& item : added)
        if (isNew(item) || (keepsLegend && item.starts_with("/DEFAULT LEGEND:")))
            merged.push_back(item);
    return StringUtilities::vectorToString(merged, ", ");
}

// Figures go on showing the difference.
void showCaseAgain(ZAQObject& view, const std::string& before) {
    // Called for a valid case that the arrangement left alone, so a difference shown now was
    // chosen afterwards.
    if (isDifferenceCaseName(view.getValue(validCase)) && !view.getBoolValue("Is A Figure"))
        view.setValue(validCase, before);
}

// isWhole: whatever the user has done to it.
void giveBackObject(const std::string& path, const Changes& changes, bool isWhole) {
    ZAQObject* object = findObject(path);
    // The object came or went with the arrangement. That is undone only if its existence and, when
    // it is there, its values are still as arranged; otherwise nothing of it is touched.
    if (const auto found = changes.find(existence); found != changes.end()) {
        const bool isAsArranged = std::ranges::all_of(changes, [object](const auto& entry) {
            return entry.first == existence ? (object != nullptr) == !entry.second.after.empty()
                                            : !object || object->getValue(entry.first) == entry.second.after;
        });
        if (!isAsArranged)
            return;
        // Only a part can get here, as describeChanges reads again just the objects that were
        // recorded before.
        if (found->second.before.empty())
            return CaseObjects::deleteObjects({path});
        object = &CaseObjects::getOrCreate(path);
        // A newly made object needn't hold the arranged values, so comparing with them would leave
        // old values out.
        isWhole = true;
    }
    for (const auto& [name, change] : changes) {
        if (!object || name == existence)
            continue;
        // Read before setting, as it tells whether the user has changed the value. The list is
        // merged in either case, and isWhole only keeps new items out of it.
        const std::string now = object->getValue(name);
        if (name == visibilityList)
            object->setValue(name, mergeLists(change, now, !isWhole));
        else if (name == validCase && change.before == change.after)
            showCaseAgain(*object, change.before);
        else if (isWhole || now == change.after)
            object->setValue(name, change.before);
    }
}

bool isOfViewports(const std::string& parameter) {
    return parameter.find("Viewport") != std::string::npos;
}

// Viewports that have been added since stay. What else stands in one of the compared three has only taken its place.
void giveBackViewports(const Changes& changes) {
    Names added = getViewportViews(false);
    // With fewer than three viewports this removes just those there are.
    added.erase(added.begin(), added.begin() + std::min(std::ssize(added), std::ssize(comparedViewports)));
    // `at` needs all three entries, even unchanged ones, which is why compare keeps the manager
    // whole.
    for (const char* viewport : comparedViewports)
        std::erase(added, changes.at(viewport).after);
    for (const auto& [name, change] : changes)
        if (isOfViewports(name))
            findObject(manager)->setValue(name, change.before);
    // Read again after the old values are back, so that a view which has returned with them
    // doesn't get a second viewport.
    const Names shown = getViewportViews(false);
    for (std::string& view : added)
        if (std::ranges::count(shown, view) == 0)
            addViewportForView(view);
}

bool isRearranged(const Changes& ofManager) {
    return std::ranges::any_of(ofManager, [](const auto& entry) {
        return isOfViewports(entry.first) && entry.second.before != entry.second.after;
    });
}

// The first view has led the others while they had one camera.
bool hasLostCamera(const std::string& view, const Changes& ofManager) {
    // Its camera counts as lost only if sharing was off before and on afterwards.
    const Change& isShared = ofManager.at("Synchronize Camera");
    return !StringUtilities::isTrue(isShared.before) && StringUtilities::isTrue(isShared.after) &&
           view != ofManager.at(comparedViewports[0]).after;
}

std::map<std::string, Changes> read(const std::string& text) {
    std::map<std::string, Changes> changes;
    // The name stands last in a line, after path, before and after. Lines without exactly four
    // parts are passed over.
    for (const std::string& line : StringUtilities::stringToVector(StringUtilities::getStringFromSafeZAQ(text), '\n'))
        if (const Names parts = StringUtilities::stringToVector(line, '\t'); parts.size() == 4)
            changes[parts[0]][parts[3]] = {parts[1], parts[2]};
    return changes;
}

} // namespace

ViewsBefore::ViewsBefore() {
    CameraPositionHandler::takeTurned();
    for (const char* type : {"VIEWPORT MANAGER", "VIEW", "DEFAULT LEGEND"})
        for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByType(type))
            add(*object);
}

void ViewsBefore::add(const ZAQObject& object) {
    objects_.push_back(object.getPath());
    takeWithParts(object, before_);
}

std::string ViewsBefore::describeChanges() const {
    ObjectMap after;
    // An object that has gone is left out, and so gets an empty existence afterwards.
    for (const std::string& path : objects_)
        if (const ZAQObject* object = findObject(path))
            takeWithParts(*object, after);
    std::map<std::string, Changes> changed = compare(before_, after);
    // The view that stays in the first viewport leads the others, and keeps its camera.
    if (const Change& first = changed[manager][comparedViewports[0]]; first.before == first.after)
        changed.erase("/VIEW:" + first.after + "/CAMERA");
    std::string text;
    for (const auto& [path, changes] : changed)
        for (const auto& [name, change] : changes)
            text += path + '\t' + change.before + '\t' + change.after + '\t' + name + '\n';
    return StringUtilities::makeStringZAQSafe(text);
}

void ViewsBefore::giveBack(const std::string& text) {
    const std::map<std::string, Changes> changes = read(text);
    // The steps below look up the manager's entries with `at` and set its parameters, so both must
    // be there.
    if (!changes.contains(manager) || !findObject(manager))
        return CameraPositionHandler::keepForUndo();
    CameraPositionHandler::takeTurned();
    CameraPositionHandler::keepForUndo();
    const Changes& ofManager = changes.at(manager);
    if (isRearranged(ofManager))
        giveBackViewports(ofManager);
    // Only now, as the viewports given back above decide which views count as hidden.
    const Names shown = getViewportViews(false);
    for (const auto& [path, ofObject] : changes) {
        const std::string view = getViewOf(path);
        const bool isHidden = !view.empty() && std::ranges::count(shown, view) == 0;
        // A shown view keeps its present camera unless sharing took its own away. Cameras that do
        // come back are set whole, since a viewer may have moved them since. Other objects are
        // always handled, but whole only when their view is hidden.
        if (!isCamera(path) || isHidden || hasLostCamera(view, ofManager))
            giveBackObject(path, ofObject, isHidden || isCamera(path));
        if (isCamera(path) && isHidden) // the viewer still has the shared one for it
            ViewerInterface::instance()->forgetCamera(view);
    }
}

} // namespace yol
