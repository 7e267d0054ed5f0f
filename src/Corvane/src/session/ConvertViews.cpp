// Before release 11 a viewer and three viewports named cameras that stood by themselves, and each object said whether
// it was visible. Now four views hold their cameras and list what they show.

#include "Corvane/src/session/Converters.h"
#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"

#include <array>
#include <optional>

namespace yol {

using namespace EditableText;

namespace {

// Each row ties an old viewport to the view that replaces it and to its two default camera names.
// A view name must end in a one-digit number, because viewportNumber and convertManager take its
// last character alone: "View 10" would count as 0.
struct OldViewport {
    std::string name, view;
    std::array<std::string, 2> defaultCameras;
};
const OldViewport oldViewports[] = {{"VIEWER", "View 1", {"Camera 1", "Default TROV Camera"}},
                                    {"Viewport 1", "View 2", {"Camera 2", "Default TROV Camera VP1"}},
                                    {"Viewport 2", "View 3", {"Camera 3", "Default TROV Camera VP2"}},
                                    {"Viewport 3", "View 4", {"Camera 4", "Default TROV Camera VP3"}}};

// Objects of these types were visible unless they said otherwise.
const std::set<std::string> graphicTypes = {"PLANE",
                                            "STREAMLINE",
                                            "TEXT",
                                            "TURBO SURFACE",
                                            "TURBO LINE",
                                            "POINT",
                                            "POINT CLOUD",
                                            "POLYLINE",
                                            "PARTICLE TRACK",
                                            "VECTOR",
                                            "ISOSURFACE",
                                            "USER SURFACE",
                                            "VOLUME",
                                            "LINE",
                                            "CONTOUR",
                                            "SURFACE GROUP",
                                            "SURFACE OF REVOLUTION",
                                            "LEGEND",
                                            "COORDINATE FRAME"};

const std::set<std::string> standardViews = {"+X", "+Y",        "+Z",          "-X",          "-Y",
                                             "-Z", "Isometric", "Isometric X", "Isometric Y", "Isometric Z"};

// The view that took the place of an old viewport; empty for any other name.
std::string findViewOfViewport(const std::string& name) {
    const auto found = std::ranges::find(oldViewports, name, &OldViewport::name);
    return found == std::end(oldViewports) ? "" : found->view;
}

// Both names of a row match: "Camera 3" and "Default TROV Camera VP2" give "View 3". An empty
// result marks a camera that the user has named.
std::string findViewOfDefaultCamera(const std::string& name) {
    for (const OldViewport& viewport : oldViewports)
        if (name == viewport.defaultCameras[0] || name == viewport.defaultCameras[1])
            return viewport.view;
    return "";
}

std::string orFirstView(const std::string& view) {
    return view.empty() ? "View 1" : view;
}

// The number of a viewport that is named as before release 11, or counted as now.
std::string viewportNumber(const std::string& name) {
    // The name may be a bare number or a longer text that ends in an old or a new name. "Viewport
    // 1", "View 2" and "2" all give "2", and a name without a match gives "1".
    for (const OldViewport& viewport : oldViewports)
        if (const std::string number(1, viewport.view.back());
            name == number || name.ends_with(viewport.name) || name.ends_with(viewport.view))
            return number;
    return "1";
}

// Today's names, such as "Horizontal Split", are not in this set, so a layout already converted is
// left alone. The set must match the keys of ofThree in makeLayout, where at() throws for any
// other name.
bool isOldViewportLayout(const Statement& statement) {
    static const std::set<std::string> layouts = {"Horizontal", "Vertical", "Horizontal Left Split",
                                                  "Vertical Top Split"};
    return statement.isParameter("Viewport Layout") && layouts.contains(statement.value);
}

// Gives the layout of today for one of before release 11. viewports: the list of those beside the viewer.
std::string makeLayout(const std::string& old, const std::string& viewports) {
    static const std::map<std::string, std::string> ofThree = {{"Horizontal", "Horizontal And Right Split"},
                                                               {"Vertical", "Vertical And Bottom Split"},
                                                               {"Horizontal Left Split", "Horizontal And Left Split"},
                                                               {"Vertical Top Split", "Vertical And Top Split"}};
    // The viewer is not in the list, so one entry means two views in all. "Horizontal Left Split"
    // with "Viewport 1,Viewport 2" gives "Horizontal And Left Split", but with "Viewport 1" alone
    // it gives "Horizontal Split".
    switch (StringUtilities::stringToVector(viewports, ',').size()) {
    case 1:
        return old.starts_with("Horizontal") ? "Horizontal Split" : "Vertical Split";
    case 2:
        return ofThree.at(old);
    case 3:
        return "Horizontal And Vertical Split";
    default:
        return "No Split";
    }
}

Statement makeView(const std::string& name, Statement camera, int line) {
    return Statement::object("VIEW", name, {Statement::parameter("Camera Mode", "User Specified"), std::move(camera)},
                             line);
}

struct VisibilityAction {
    std::string word, objects, view;

    Statement make() const { return Statement::action(word, objects + (view.empty() ? "" : ", view=/VIEW:" + view)); }
};

// Converts one text in passes that share the members below. The first looks ahead, since an object
// may name a camera that is defined further down. The second goes through the text in order, keeps
// cameras_ at the state reached so far, and notes new views and visibility. The layout, the show
// and hide actions and the top-level cameras depend on these notes and so come later. An object
// serves for one run, as nothing resets the notes.
class ViewConversion {
  public:
    explicit ViewConversion(OldText& text) : text_(text), statements_(text.statements) {}

    void run(bool isOld) {
        lookAhead();
        rewrite(statements_, [this](Statement& each, Statements& result) { convertTopLevel(each, result); });
        if (!isOld && !isChanged_)
            return; // written by hand in today's words: it shows what it wants to show
        forEachObject(statements_, "VIEWPORT MANAGER", [this](Statement& manager) { convertManager(manager); });
        addVisibilityActions();
        // Cameras turn into views only after the visibility actions are in place. Done earlier, a
        // camera placed in "View 2" could pass for a converted viewport in addVisibilityActions
        // and bring a second show of that view's legend.
        rewrite(statements_, [this](Statement& each, Statements& result) { placeCamera(each, result); });
        addFigureViews();
    }

  private:
    void lookAhead();
    void convertTopLevel(Statement& statement, Statements& result);
    void convertObject(Statement& object, ZAQPath path, std::vector<VisibilityAction>& actions);
    void convertViewport(Statement& viewport);
    void takeVisibility(Statement& object, const ZAQPath& path, std::vector<VisibilityAction>& actions);
    bool convertSetCamera(Statement& action);
    void convertForceUpdate(Statement& action);
    std::optional<Statement> useCamera(const std::string& name, const std::string& view);
    void convertManager(Statement& manager);
    void addVisibilityActions();
    void addGathered(const std::vector<VisibilityAction>& actions);
    void placeCamera(Statement& statement, Statements& result) const;
    void addFigureViews();

    OldText& text_;
    Statements& statements_;
    bool isChanged_ = false;

    std::map<std::string, Statements> cameras_;       // as defined so far
    std::map<std::string, Statements> lastCameras_;   // as the text leaves them
    Names cameraNames_;                               // in the order of the text
    std::map<std::string, std::string> viewOfCamera_; // the first that uses it
    std::set<std::string> createdViews_;
    std::string viewportList_;

    bool hasVisibilityLists_ = false; // then its views know already what they show
    bool isAnythingVisible_ = false;
    // Line numbers serve as keys because the statements themselves are moved from list to list
    // between the passes.
    std::map<int, std::vector<VisibilityAction>> visibility_; // by the line of the top-level object
};

void ViewConversion::lookAhead() {
    for (const Statement& each : statements_) {
        if (each.isObject("CAMERA")) {
            // A camera defined several times is listed once, at its first place, while the
            // definition kept is the last.
            if (!lastCameras_.contains(each.value))
                cameraNames_.push_back(each.value);
            lastCameras_[each.value] = each.inside;
        }
        if (each.isObject("VIEWPORT MANAGER") && viewportList_.empty())
            viewportList_ = each.get("Viewport List");
        hasVisibilityLists_ |= each.isObject("VIEW") && each.has("Object Visibility List");
    }
}

void ViewConversion::convertTopLevel(Statement& statement, Statements& result) {
    // Only the contents are copied here. The camera itself stays in the list, since placeCamera
    // still has to turn it into a view.
    if (statement.isObject("CAMERA")) {
        cameras_[statement.value] = statement.inside;
        isChanged_ = true;
    } else if (statement.isObject()) {
        std::vector<VisibilityAction> actions;
        convertObject(statement, ZAQPath(), actions);
        if (!actions.empty())
            visibility_[statement.line] = std::move(actions);
    } else if (statement.isAction("forceupdate")) {
        convertForceUpdate(statement);
    } else if (statement.isAction("setcamera") && !convertSetCamera(statement)) {
        return;
    }
    result.push_back(std::move(statement));
}

// The path is passed by value, so what an object adds reaches the objects inside it but not its
// neighbours. A legend must be renamed before it enters the path, or its action would carry the
// old name.
void ViewConversion::convertObject(Statement& object, ZAQPath path, std::vector<VisibilityAction>& actions) {
    if (object.name == "DEFAULT LEGEND" && object.value.empty()) {
        object.setValue("Default Legend View 1");
        isChanged_ = true;
    }
    path.push_back(object.name, object.value);
    takeVisibility(object, path, actions);
    if (object.name == "VIEWER" || object.name == "VIEWPORT")
        convertViewport(object);
    if (object.name == "VIEWPORT MANAGER")
        isChanged_ |= object.has("Viewport Order") || object.has("Viewport List");
    for (Statement& each : object.inside) {
        // The fraction is cut off, not rounded: "2.7" becomes "2". A width that toNumber rejects
        // stays as it is.
        if (double width = 0; each.isParameter("Line Width") && StringUtilities::toNumber(each.value, width)) {
            each.setValue(std::to_string(std::atoi(each.value.c_str())));
            isChanged_ = true;
        }
        if (each.isObject())
            convertObject(each, path, actions);
    }
}

// --- Viewports and cameras

void ViewConversion::convertViewport(Statement& viewport) {
    const std::string view = orFirstView(viewport.name == "VIEWER" ? "" : findViewOfViewport(viewport.value));
    viewport.change("VIEW", view);
    createdViews_.insert(view);
    isChanged_ = true;
    viewport.remove({"Draw All Objects", "Object Name List", "Object Name Exclusion List", "Object Type List",
                     "Object Type Exclusion List", "Maximize Viewport", "Background Colour"});
    // The CAMERA object takes the place of the "User Camera" parameter. If the camera is
    // undefined, useCamera leaves a note for the user and the parameter disappears.
    rewrite(viewport.inside, [&](Statement& each, Statements& result) {
        if (!each.isParameter("User Camera"))
            result.push_back(std::move(each));
        else if (std::optional<Statement> camera = useCamera(each.value, view))
            result.push_back(std::move(*camera));
    });
}

// Gives a view its camera: as the text has defined it so far, or else as it defines it further down.
std::optional<Statement> ViewConversion::useCamera(const std::string& name, const std::string& view) {
    const bool isDefined = cameras_.contains(name);
    if (!isDefined && !lastCameras_.contains(name)) {
        text_.note(UserMsg("Backwards compatibility conversion error:\nExpected camera '%1' is undefined in this "
                           "file!\nIf camera is defined in a separate file, see documentation for instructions.")
                       .arg(name));
        return std::nullopt;
    }
    // A default camera defined before its use is not entered, so placeCamera sends it to the view
    // it belongs to by name. If "Viewport 2" uses "Camera 2" before it is defined, the definition
    // goes to "View 3" instead.
    if (!isDefined || findViewOfDefaultCamera(name).empty())
        viewOfCamera_.emplace(name, view);
    return Statement::object("CAMERA", "", (isDefined ? cameras_ : lastCameras_).at(name));
}

// Turns the action into one for a view. False when nothing is left of it.
bool ViewConversion::convertSetCamera(Statement& action) {
    // Without a viewport the action means the viewer, and without a camera it is left untouched.
    std::string viewport = "VIEWER", camera;
    for (const std::string& token : StringUtilities::stringToVector(action.value, ',')) {
        const auto [name, value] = StringUtilities::splitNameValue(token);
        if (StringUtilities::toLowerCase(name) == "viewport")
            viewport = value;
        else if (StringUtilities::toLowerCase(name) == "camera")
            camera = value;
    }
    if (camera.empty())
        return true;
    isChanged_ = true;
    // A standard view needs no CAMERA object, so the action stays an action: "viewport=Viewport 1,
    // camera=+X" becomes "viewport=2, camera=+X".
    if (standardViews.contains(camera)) {
        action.change("setcamera", "viewport=" + viewportNumber(viewport) + ", camera=" + camera);
        return true;
    }
    // With a named camera the action becomes a VIEW object that holds a copy of the camera. It
    // keeps the line number, so the new lines can still be traced to their source.
    const std::string view = orFirstView(findViewOfViewport(viewport));
    std::optional<Statement> named = useCamera(camera, view);
    if (named)
        action = makeView(view, std::move(*named), action.line);
    return named.has_value();
}

// "VIEWER,Viewport 1" becomes "View 1,View 2"; names that are not old viewports stay in the list
// as they are.
void ViewConversion::convertForceUpdate(Statement& action) {
    Names objects = StringUtilities::stringToVector(action.value, ',');
    for (std::string& object : objects)
        if (const std::string view = findViewOfViewport(object); !view.empty()) {
            object = view;
            action.setValue(StringUtilities::vectorToString(objects, ','));
            isChanged_ = true;
        }
}

void ViewConversion::convertManager(Statement& manager) {
    // A manager's own list overrides the one from lookAhead, and it must be read before remove
    // takes it away.
    if (manager.has("Viewport List"))
        viewportList_ = manager.get("Viewport List");
    manager.remove({"Viewport Order", "Viewport List"});
    for (Statement& each : manager.inside) {
        if (!isOldViewportLayout(each))
            continue;
        // Without a list, a view or a camera the text gives no hint of its viewports, so the
        // conversion stops here rather than pick a layout.
        if (viewportList_.empty() && createdViews_.empty() && lastCameras_.empty())
            throw zaq::error(UserMsg("Backwards compatibility conversion error:\nViewport Layout conversion failed!"));
        each.setValue(makeLayout(each.value, viewportList_));
    }
    for (const std::string& view : createdViews_)
        manager.add("Viewport " + std::string(1, view.back()) + " View", view);
}

// Turns a change of a camera into one of the view that looks through it.
void ViewConversion::placeCamera(Statement& statement, Statements& result) const {
    if (!statement.isObject("CAMERA"))
        return result.push_back(std::move(statement));
    // The camera leaves the text here. Views that use it took their copy in useCamera, and a
    // camera named by the user returns in addFigureViews.
    if (!text_.showsAtOnce)
        return;
    // The first user decides, then the default name, then "View 1": an unused "Default TROV Camera
    // VP1" goes to "View 2", an unused "Inlet" to "View 1".
    const auto user = viewOfCamera_.find(statement.value);
    const std::string view =
        user == viewOfCamera_.end() ? orFirstView(findViewOfDefaultCamera(statement.value)) : user->second;
    const int line = statement.line;
    statement.setValue("");
    result.push_back(makeView(view, std::move(statement), line));
}

// Cameras that the user has named stay at hand as views of their own.
void ViewConversion::addFigureViews() {
    for (const std::string& name : cameraNames_) {
        if (!findViewOfDefaultCamera(name).empty())
            continue;
        Statement view = makeView(name + " View", Statement::object("CAMERA", "", lastCameras_.at(name)), 0);
        view.add("Object Visibility List", "/WIREFRAME:Wireframe");
        view.add("Is A Figure", "false");
        statements_.push_back(std::move(view));
    }
}

// --- Visibility

void ViewConversion::takeVisibility(Statement& object, const ZAQPath& path, std::vector<VisibilityAction>& actions) {
    // If the text has visibility lists, a false setting is removed, a true one stays, and no
    // action is made. Otherwise the parameter goes and actions take over. A CHART LINE keeps its
    // setting.
    if (object.name == "CHART LINE" || !object.has("Visibility"))
        return;
    const bool isVisible = StringUtilities::isTrue(object.get("Visibility"));
    isAnythingVisible_ |= isVisible;
    isChanged_ = true;
    if (!isVisible || !hasVisibilityLists_) // a region is not drawn by a list alone
        object.remove({"Visibility"});
    if (hasVisibilityLists_)
        return;
    // A default legend belongs to one view. Only that of "View 1" gets its show here; those of the
    // other views come from addVisibilityActions.
    if (!isVisible || object.name != "DEFAULT LEGEND")
        actions.push_back({isVisible ? "show" : "hide", path.getFullPath(), ""});
    else if (object.value == "Default Legend View 1")
        actions.push_back({"show", path.getFullPath(), "View 1"});
}

void ViewConversion::addVisibilityActions() {
    std::set<std::string> decided; // objects that have said it
    std::vector<VisibilityAction> gathered;
    rewrite(statements_, [&](Statement& each, Statements& result) {
        std::vector<VisibilityAction> actions;
        // The entry is taken out of the map, so a second statement with the same line number
        // cannot repeat its actions. After that, an object of this name, whatever its type, gets
        // no show by default.
        if (auto own = visibility_.extract(each.line)) {
            actions = std::move(own.mapped());
            decided.insert(each.value);
        } else if (each.isObject() && graphicTypes.contains(each.name) && !decided.contains(each.value) &&
                   !hasVisibilityLists_ && text_.showsAtOnce) {
            actions.push_back({"show", "/" + each.name + ":" + each.value, ""});
        }
        if (each.isObject("VIEW") && each.value != "View 1" && createdViews_.contains(each.value) && isAnythingVisible_)
            actions.push_back({"show", "/DEFAULT LEGEND:Default Legend " + each.value, each.value});
        result.push_back(std::move(each));
        if (!text_.showsAtOnce) {
            std::ranges::move(actions, std::back_inserter(gathered));
        } else if (!actions.empty()) {
            result.push_back(Statement::action("update"));
            std::ranges::transform(actions, std::back_inserter(result), &VisibilityAction::make);
        }
    });
    if (!gathered.empty() && !hasVisibilityLists_)
        addGathered(gathered);
}

// Adds one action for each view that shows something, then one for each that hides something.
void ViewConversion::addGathered(const std::vector<VisibilityAction>& actions) {
    statements_.push_back(Statement::action("update"));
    for (const char* word : {"show", "hide"}) {
        // Objects with the same word and view share one action. The map sorts by view, so the
        // action without a view comes first.
        std::map<std::string, std::string> objectsOfViews;
        for (const VisibilityAction& action : actions)
            if (action.word == word)
                StringUtilities::addToList(objectsOfViews[action.view], action.objects);
        for (const auto& [view, objects] : objectsOfViews)
            statements_.push_back(VisibilityAction{word, objects, view}.make());
    }
}

} // namespace

// The passes work on the caller's own statements, so when convertManager throws, the text is
// already partly rewritten.
void updateViewObjects(OldText& text, bool isOld) {
    ViewConversion(text).run(isOld);
}

} // namespace yol
