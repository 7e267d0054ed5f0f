/*
 * Finds out which views the viewports show and which cases each view is kept to, and changes both
 * by having ZAQ text processed. No state is kept here between calls: the answers come from the
 * object database each time, so a list read before a run() tells how things were before it. What
 * must outlast a case is held by the caller, as the Viewports for giveBackViewports() or as the
 * function that rememberChosenCases() returns. Camera parameters are set on the objects directly,
 * without such text.
 */
#include "Corvane/src/views/ViewportUtilities.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/views/PostViewZAQObject.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

#include <algorithm>
#include <array>

namespace yol {

namespace {

// The space at the end belongs to the path, since the name of a view is appended: "/DEFAULT
// LEGEND:Default Legend View 1".
const std::string visibilityList = "Object Visibility List", defaultLegend = "/DEFAULT LEGEND:Default Legend ";

std::string getViewportParameter(int viewport) {
    return "Viewport " + std::to_string(viewport) + " View";
}

const ZAQObject* findView(const std::string& name) {
    return ObjectDB::instance()->getObjectByPath("/VIEW:" + name);
}

// Neither views of all cases nor missing ones.
bool isKeptToCase(const std::string& viewName) {
    const ZAQObject* view = findView(viewName);
    return view && !getCasesOfView(view->getValue("Valid Case")).empty();
}

std::string listOtherCases(const std::string& caseName) {
    Names others;
    for (const ZAQObject* each : CaseObjects::getCases())
        if (each->getName() != caseName)
            others.push_back(each->getName());
    return StringUtilities::vectorToString(others, ", ");
}

// Only adds to the text, so that a caller can gather many views and run them at once. A name
// without a view adds nothing.
void addValidCase(ZAQBuilder& text, const std::string& viewName, const std::string& caseName) {
    if (!findView(viewName))
        return;
    text.pushObject("VIEW", viewName);
    text.addParam("Valid Case", caseName);
    text.popObject();
}

void run(const ZAQBuilder& text, zaqUpdateMode mode = zaqUpdateNormal) {
    if (const std::string zaq = text.getZAQ(); !zaq.empty())
        ZAQCoreAPI::instance()->processZAQ(zaq, mode);
}

} // namespace

// Only when figures are not skipped is the place in the result the viewport number less one: a
// view that does not exist then still adds its name. With skipFigures the names close up, but each
// belongs to an existing view, and callers rely on that where they use findView() without a check.
Names getViewportViews(bool skipFigures) {
    Names views;
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport) {
        const std::string name = StringUtilities::pathBaseName(manager->getValue(getViewportParameter(viewport)));
        const ZAQObject* view = findView(name);
        if (!skipFigures || (view && !view->getBoolValue("Is A Figure")))
            views.push_back(name);
    }
    return views;
}

// The order stays, so front() is the lowest free number: with View 1 and View 3 shown it is View
// 2.
Names getUnusedNumberedViews() {
    Names unused = {"View 1", "View 2", "View 3", "View 4"};
    for (const std::string& used : getViewportViews(true))
        std::erase(unused, used);
    return unused;
}

static Names getObjectsVisibleIn(const Names& views) {
    Names paths;
    for (const std::string& name : views)
        if (const ZAQObject* view = findView(name))
            std::ranges::copy(StringUtilities::stringToVector(view->getValue(visibilityList), ','),
                              std::back_inserter(paths));
    std::erase(paths, "");
    return paths;
}

std::set<std::string> getObjectsVisibleInViewports() {
    const Names paths = getObjectsVisibleIn(getViewportViews(false));
    return {paths.begin(), paths.end()};
}

// The whole text is tried as one name before it is split, since a case with a comma in its own
// name would otherwise fall apart.
Names getCasesOfView(const std::string& validCase) {
    if (validCase == "All Cases")
        return {};
    return CaseObjects::findCase(validCase) ? Names{validCase} : StringUtilities::stringToVector(validCase, ',');
}

// Figures of a difference go on being that when no cases are compared.
static bool isLastingFigure(const ZAQObject& view) {
    return view.getBoolValue("Is A Figure") && isDifferenceCaseName(view.getValue("Valid Case"));
}

Names getViewsOfCase(const std::string& caseName) {
    Names views;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (view->getValue("Valid Case") == caseName && !isLastingFigure(*view))
            views.push_back(view->getName());
    return views;
}

bool hasOwnViewport(const std::string& caseName) {
    return std::ranges::any_of(getViewportViews(true), [&](const std::string& view) {
        return findView(view)->getValue("Valid Case") == caseName;
    });
}

// The name of a difference is resolved first, as the original may itself be a copy in a figure.
// With a figure "Figure 1", "Wing Figure 1" keeps 13 - 8 - 1 = 4 characters: "Wing".
std::string getNameOfOriginal(const ZAQObject& object) {
    const std::string name =
        isDifferenceObject(object.getPath()) ? getOriginalName(object.getPath()) : object.getName();
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (view->getBoolValue("Is A Figure") && name.ends_with(" " + view->getName()))
            return name.substr(0, name.size() - view->getName().size() - 1);
    return name;
}

// Starting with "No Split", repeated calls lead through "Horizontal Split" and "Horizontal And
// Right Split" to "Horizontal And Vertical Split", which gives itself. addViewportForView() takes
// an unchanged layout as the sign that there is no room.
std::string getLayoutWithOneMoreViewport(const std::string& layout) {
    if (layout == "No Split")
        return "Horizontal Split";
    if (layout == "Vertical Split")
        return "Vertical And Top Split";
    return layout == "Horizontal Split" ? "Horizontal And Right Split" : "Horizontal And Vertical Split";
}

// The row is the present layout, the column the viewport that goes, counted from 1: "Vertical And
// Top Split" without viewport 3 becomes "Horizontal Split". Layouts of two viewports have no row
// and end as "No Split".
std::string getLayoutWithoutViewport(const std::string& layout, int viewport) {
    static const std::map<std::string, std::array<const char*, 4>> smaller = {
        {"Horizontal And Left Split", {"Horizontal Split", "Vertical Split", "Horizontal Split"}},
        {"Vertical And Top Split", {"Vertical Split", "Vertical Split", "Horizontal Split"}},
        {"Horizontal And Right Split", {"Vertical Split", "Horizontal Split", "Horizontal Split"}},
        {"Vertical And Bottom Split", {"Horizontal Split", "Vertical Split", "Vertical Split"}},
        {"Horizontal And Vertical Split",
         {"Vertical And Bottom Split", "Vertical And Bottom Split", "Vertical And Top Split",
          "Vertical And Top Split"}},
    };
    const auto found = smaller.find(layout);
    const char* result = found == smaller.end() ? nullptr : found->second.at(viewport - 1);
    return result ? result : "No Split";
}

int addViewportForView(std::string& viewName) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    if (!manager)
        return 0;
    const std::string layout = manager->getValue("Viewport Layout");
    const std::string larger = getLayoutWithOneMoreViewport(layout);
    const Names unused = getUnusedNumberedViews();
    if (larger == layout || (viewName.empty() && unused.empty()))
        return 0;
    if (viewName.empty())
        viewName = unused.front();
    // Counted before the text runs, because afterwards the count would include the new viewport.
    // The early returns above leave both the name and the window as they were.
    const int viewport = manager->getNumViewports() + 1;
    ZAQBuilder text("/VIEWPORT MANAGER");
    text.addParam("Viewport Layout", larger);
    text.addParam(getViewportParameter(viewport), viewName);
    run(text);
    return viewport;
}

// The views behind the gap move up: with A, B and C shown, removing viewport 2 leaves A in 1 and C
// in 2. The number must be from 1 to the count of viewports, as it serves as an index.
void removeViewport(int viewport) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    if (!manager || manager->getNumViewports() == 1)
        return;
    Names views = getViewportViews(false);
    views.erase(views.begin() + viewport - 1);
    ZAQBuilder text("/VIEWPORT MANAGER");
    text.addParam("Viewport Layout", getLayoutWithoutViewport(manager->getValue("Viewport Layout"), viewport));
    for (size_t i = 0; i < views.size(); ++i)
        text.addParam(getViewportParameter(static_cast<int>(i) + 1), views[i]);
    run(text);
}

// What no view shows any more. Regions go with their case, and each view has its own legend.
static void showInFirstView(Names objects) {
    const Names views = getViewportViews(true), shown = getObjectsVisibleIn(views);
    const auto isLegend = [](const std::string& path) { return path.starts_with(defaultLegend); };
    // Asked before the legends are erased from the list. A legend is added only along with some
    // other object, and under the name of the first view instead of the one that had it.
    const bool withLegend = std::ranges::any_of(objects, isLegend);
    std::erase_if(objects, [&](const std::string& path) {
        return isLegend(path) || !getPathOfCase(path).empty() || std::ranges::count(shown, path) > 0;
    });
    if (views.empty() || objects.empty())
        return;
    if (withLegend)
        objects.push_back(defaultLegend + views.front());
    std::string list = findView(views.front())->getValue(visibilityList);
    for (const std::string& path : objects)
        StringUtilities::addToList(list, path);
    ZAQBuilder text("/VIEW:" + views.front());
    text.addParam(visibilityList, list);
    text.popAll();
    run(text);
}

Viewports getViewports() {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    if (!manager)
        return {};
    Viewports viewports{manager->getValue("Viewport Layout"), getViewportViews(false), {}};
    for (const std::string& view : viewports.views)
        viewports.objects[view] = getObjectsVisibleIn({view});
    return viewports;
}

void removeViewportsOf(const Names& views) {
    // Must be read before any viewport goes, since views that have lost theirs are not asked
    // afterwards. If the given views fill the whole window, removeViewport() declines the last one
    // and viewport 1 stays.
    const Names visible = getObjectsVisibleIn(getViewportViews(true)), shown = getViewportViews(false);
    for (int viewport = static_cast<int>(shown.size()); viewport > 0; --viewport) // from the end: numbers stay valid
        if (std::ranges::find(views, shown[viewport - 1]) != views.end())
            removeViewport(viewport);
    if (getViewportViews(false).size() < shown.size())
        showInFirstView(visible);
}

void updateViewportViewsForLoad(const Names& replacedCases) {
    Names numbered = getViewportViews(true);
    const Names unused = getUnusedNumberedViews();
    numbered.insert(numbered.end(), unused.begin(), unused.end());
    // For views that are not numbered. None of the cases may still be loaded, and at least one
    // must have been replaced: a figure kept to "A, B" stays as it is when A is replaced but B is
    // still there.
    const auto isReplaced = [&](const std::string& validCase) {
        const Names cases = getCasesOfView(validCase);
        return std::ranges::none_of(cases, [](const auto& name) { return CaseObjects::findCase(name); }) &&
               std::ranges::find_first_of(cases, replacedCases) != cases.end();
    };
    ZAQBuilder text;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW")) {
        const bool isNumbered = std::ranges::find(numbered, view->getName()) != numbered.end();
        const bool hasWaited = !replacedCases.empty() && !view->getValue("Waiting For Case").empty();
        if (hasWaited || (isKeptToCase(view->getName()) && (isNumbered || isReplaced(view->getValue("Valid Case")))))
            addValidCase(text, view->getName(), "");
    }
    run(text);
}

// Changes only figures that show all cases: with A, B and the new C they are kept to "A, B". The
// new case is left out by name, so it may be in the database already or not yet. If there is no
// other case, the list is empty and the figures stay as they are.
void keepFiguresFrom(const std::string& newCase) {
    const std::string shown = listOtherCases(newCase);
    ZAQBuilder text;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (!shown.empty() && view->getBoolValue("Is A Figure") && !isKeptToCase(view->getName()))
            addValidCase(text, view->getName(), shown);
    run(text, zaqUpdateLater);
}

void releaseFiguresFor(const std::string& firstCase) {
    ZAQBuilder text;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW")) {
        const Names cases = getCasesOfView(view->getValue("Valid Case"));
        // One view that names the first case ends it for all: what has been gathered so far is
        // dropped, as nothing runs before the loop is over.
        if (std::ranges::count(cases, firstCase) > 0)
            return;
        if (view->getBoolValue("Is A Figure") && !cases.empty() && !isLastingFigure(*view))
            addValidCase(text, view->getName(), "All Cases");
    }
    run(text, zaqUpdateLater);
}

void releaseViews() {
    std::set<std::string> loaded;
    for (const ZAQObject* each : CaseObjects::getCases())
        loaded.insert(each->getName());
    ZAQBuilder text;
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW")) {
        const Names cases = getCasesOfView(view->getValue("Valid Case"));
        // Compared as sets, so the order of the names does not matter: with A and B loaded, "B, A"
        // is released and "A" is not.
        if (!cases.empty() && std::set(cases.begin(), cases.end()) == loaded)
            addValidCase(text, view->getName(), "All Cases");
    }
    run(text, zaqUpdateLater);
}

// Figures go on naming their cases.
static std::vector<PostViewZAQObject*> getViewsThatWait() {
    std::vector<PostViewZAQObject*> views;
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (auto* view = dynamic_cast<PostViewZAQObject*>(object); view && !view->getBoolValue("Is A Figure"))
            views.push_back(view);
    return views;
}

// Call this while the case is still there, and the returned function once it has gone. That
// function holds its own copies of the choices and of the number of viewports, from which it tells
// which views have lost their cases and whether the window now has fewer viewports.
std::function<void()> rememberChosenCases() {
    ParamMap before; // by view
    for (const PostViewZAQObject* view : getViewsThatWait())
        before[view->getName()] = view->getChosenCases();
    return [before = std::move(before), viewports = getViewportViews(false).size()] {
        const Names shown = getViewportViews(false);
        for (PostViewZAQObject* view : getViewsThatWait()) {
            const auto known = before.find(view->getName());
            const std::string chosen = known == before.end() ? "" : known->second;
            const Names cases = getCasesOfView(chosen);
            // Nothing to wait for: the view showed all cases or a comparison, or it still has what
            // was chosen.
            if (cases.empty() || isComparisonCaseName(chosen) || view->getValue("Valid Case") == chosen)
                continue;
            // It goes on showing all when its viewport has taken the place of others: else nobody saw what comes next.
            const bool isAlone = shown.size() < viewports && std::ranges::count(shown, view->getName()) > 0;
            // A shown view in a window that has lost viewports waits only if one of its own cases
            // is gone. The other views wait in either case.
            if (!isAlone || std::ranges::any_of(cases, [](const auto& name) { return !CaseObjects::findCase(name); }))
                view->waitFor(chosen);
        }
    };
}

void returnViewsToCases() {
    for (PostViewZAQObject* view : getViewsThatWait())
        view->returnToCases();
}

// A single shown view that is already kept to a case stops this for all. Otherwise the shown
// views, and the unused numbered ones that still show all cases, are kept to the list without the
// new case.
void keepNumberedViewsFrom(const std::string& newCase) {
    const Names shown = getViewportViews(true);
    if (!ViewportManagerZAQObject::getViewportManagerObject() || std::ranges::any_of(shown, isKeptToCase))
        return;
    Names views = getUnusedNumberedViews();
    std::erase_if(views, isKeptToCase);
    views.insert(views.begin(), shown.begin(), shown.end());
    ZAQBuilder text;
    for (const std::string& view : views) {
        const ZAQObject* waiting = findView(view); // still for its own cases
        if (!waiting)
            continue;
        text.pushObject("VIEW", view);
        text.addParam("Valid Case", listOtherCases(newCase));
        text.addParam("Waiting For Case", waiting->getValue("Waiting For Case"));
        text.popObject();
    }
    run(text, zaqUpdateLater);
}

// What showInFirstView() has added for them.
static void leaveObjectsTo(const Names& views, const Viewports& before) {
    const Names theirs = getObjectsVisibleIn(views), shown = getViewportViews(true);
    const auto first = shown.empty() ? before.objects.end() : before.objects.find(shown.front());
    if (first == before.objects.end())
        return;
    const auto isLegend = [](const std::string& path) { return path.starts_with(defaultLegend); };
    const bool withLegend = std::ranges::any_of(theirs, isLegend);
    Names objects = getObjectsVisibleIn({first->first});
    std::erase_if(objects, [&](const std::string& path) {
        return std::ranges::count(first->second, path) == 0 &&
               (std::ranges::count(theirs, path) > 0 || (withLegend && isLegend(path)));
    });
    ZAQBuilder text("/VIEW:" + first->first);
    text.addParam(visibilityList, StringUtilities::vectorToString(objects, ", "));
    run(text, zaqUpdateLater);
}

// Divides the earlier views into those of the case that are no longer shown and the rest. Only if
// the rest is just what is shown now, in the same order, is the old layout put back whole: with
// View 1 to View 3 before and View 2 missing, that takes View 1 and View 3 now.
void giveBackViewports(const Viewports& before, const std::string& caseName) {
    const Names shown = getViewportViews(false), ofCase = getViewsOfCase(caseName);
    Names missing, others;
    for (const std::string& view : before.views) {
        const bool isMissing = std::ranges::count(ofCase, view) > 0 && std::ranges::count(shown, view) == 0;
        (isMissing ? missing : others).push_back(view);
    }
    if (missing.empty())
        return;
    // Has to come before the viewports return: once a view of the case is shown again,
    // keepNumberedViewsFrom() finds it kept to a case and does nothing.
    keepNumberedViewsFrom(caseName);
    leaveObjectsTo(missing, before);
    if (others != shown) { // the window has been split otherwise since
        // They go behind the present ones, as far as there is room: in a full window the call
        // changes nothing.
        for (std::string& view : missing)
            addViewportForView(view);
        return;
    }
    ZAQBuilder text("/VIEWPORT MANAGER");
    text.addParam("Viewport Layout", before.layout);
    for (size_t i = 0; i < before.views.size(); ++i)
        text.addParam(getViewportParameter(static_cast<int>(i) + 1), before.views[i]);
    run(text);
}

void updateNumberedViewsValidCase(const std::string& caseName) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    if (!manager)
        return;
    ZAQBuilder text;
    std::string view;
    std::set<int> fitted = ViewerInterface::instance()->findFittedViewports(); // their panes become smaller
    int viewport = addViewportForView(view);
    if (viewport == 0) { // the window is full: the cases take turns
        // Starts again after four: 5 cases give (5 + 3) % 4 + 1 = 1, and 6 give 2.
        viewport = static_cast<int>((CaseObjects::getCases().size() + 3) % 4) + 1;
        view = "View " + std::to_string(viewport);
    }
    addValidCase(text, view, caseName);
    run(text);
    // With synchronized cameras none is centered. Otherwise the new viewport is, along with those
    // that were fitted before the split.
    if (manager->getBoolValue("Synchronize Camera"))
        return;
    fitted.insert(viewport);
    for (const int each : fitted)
        ViewerInterface::instance()->centerView(each);
}

void createDefaultViewportViews(const std::string& firstCase, const std::string& secondCase, bool synchronizeCamera) {
    if (!ViewportManagerZAQObject::getViewportManagerObject())
        return;
    // In the order of the viewports, so that the third one shows the difference.
    const std::array<std::string, 3> cases = {firstCase, secondCase, "Difference"};
    ZAQBuilder text("/VIEWPORT MANAGER");
    text.addParam("Viewport Layout", "Vertical And Top Split");
    for (int viewport = 1; viewport <= 3; ++viewport)
        text.addParam(getViewportParameter(viewport), "View " + std::to_string(viewport));
    if (synchronizeCamera)
        text.addParam("Synchronize Camera", "true");
    text.popAll();
    for (int viewport = 1; viewport <= 3; ++viewport) {
        text.pushObject("VIEW", "View " + std::to_string(viewport));
        text.addParam("Valid Case", cases[viewport - 1]);
        text.addParam("Coord Transform", "Cartesian");
        text.popObject();
    }
    run(text);
}

void renameViewCase(const std::string& caseName, const std::string& newName) {
    ZAQBuilder text;
    for (const std::string& view : getViewsOfCase(caseName))
        addValidCase(text, view, newName);
    run(text);
}

void resetCameras() {
    CameraPositionHandler().updateCameraZAQ(); // what the user has turned in the viewer is a change too
    Names direction;
    for (const float part : getStandardCamera("Isometric"))
        direction.push_back(StringUtilities::toString(part));
    for (int i = 1; i <= 4; ++i) {
        ZAQObject* camera = ObjectDB::instance()->getObjectByPath("/VIEW:View " + std::to_string(i) + "/CAMERA");
        if (!camera)
            continue;
        camera->setValue("Option", "Pivot Point and Quaternion");
        camera->setValue("Rotation Quaternion", StringUtilities::vectorToString(direction, ", "));
        // Back at its default, Scale also tells scaleCameras() to pass over this camera.
        for (const char* placed : {"Pivot Point", "Scale", "Pan"})
            camera->setValue(placed, camera->getParam(placed)->getDefaultValue());
    }
}

// Scale and pan change in opposite ways: with a factor of 1000, a Scale of 2 becomes 0.002 and a
// Pan part of 0.5 becomes 500. The factor must not be 0, as the scale is divided by it. A camera
// that is passed over keeps its Pan as well.
void scaleCameras(double factor) {
    for (ZAQObject* camera : ObjectDB::instance()->getAllObjectsByType("CAMERA")) {
        const float scale = camera->getFloatValue("Scale");
        std::vector<float> pan = camera->getFloatArray("Pan");
        if (camera->getValue("Scale") == camera->getParam("Scale")->getDefaultValue())
            continue; // nobody has placed it
        for (float& part : pan)
            part = static_cast<float>(part * factor);
        camera->setValue("Scale", StringUtilities::toString(scale / factor));
        camera->setValue("Pan", StringUtilities::numbersToString(pan, ", "));
    }
}

// A case that is unloaded may come back.
static bool goesOnNaming(const ZAQObject& view, const std::string& caseName) {
    return isLastingFigure(view) || (view.getBoolValue("Is A Figure") && !isComparisonCaseName(caseName));
}

void clearViewCaseReferences(const std::string& caseName) {
    // Must come first: getViewsOfCase() finds the views by the very name that the loop below takes
    // out of them.
    removeViewportsOf(getViewsOfCase(caseName));
    ZAQBuilder text;
    // Without B, "A, B, C" becomes "A, C". A view that does not name the case adds nothing to the
    // text.
    for (const ZAQObject* view : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (Names cases = getCasesOfView(view->getValue("Valid Case"));
            !goesOnNaming(*view, caseName) && std::erase(cases, caseName) > 0)
            addValidCase(text, view->getName(), StringUtilities::vectorToString(cases, ", "));
    run(text);
}

} // namespace yol
