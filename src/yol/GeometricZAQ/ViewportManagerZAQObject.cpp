/*
 * Works out how the window is split, which view stands in each viewport and what lies behind them,
 * and hands this to the viewer as one layout. calculate first puts views in the place of those
 * that can't be found; the later steps look views up by the names this has set, so the order
 * matters. What was chosen and last seen in each viewport is remembered in shown_, which setValue
 * and replaceMissingViews both write. A path kept for the whole program tells which figure is
 * shown.
 */
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"

#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/GeometricZAQ/PictureFile.h"
#include "yol/GeometricZAQ/PlaneZAQObject.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQAPI/TypeDefinitions.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// A layout that isn't listed here counts as one of three viewports, see getNumViewports.
constexpr std::pair<const char*, int> layouts[] = {
    {"No Split", 1},
    {"Vertical Split", 2},
    {"Horizontal Split", 2},
    {"Horizontal And Vertical Split", 4},
};

constexpr std::pair<const char*, int> backgrounds[] = {
    {"Solid", ViewerLayout::solid},
    {"Top-Bottom Gradient", ViewerLayout::topToBottom},
    {"Left-Right Gradient", ViewerLayout::leftToRight},
    {"Diagonal Gradient", ViewerLayout::diagonal},
};

std::string getParameterOf(int viewport) {
    return "Viewport " + std::to_string(viewport) + " View";
}

ViewZAQObject* findView(const std::string& name) {
    return dynamic_cast<ViewZAQObject*>(findNamedObject(name, {"VIEW"}));
}

bool isLayout(const std::string& name) {
    const auto definition = TypeDefinitions::instance().find("VIEWPORT MANAGER");
    // Without the definition or the parameter the index is -1 and no name passes, so setValue then
    // refuses every layout.
    const int index = definition ? definition->indexOf("Viewport Layout") : -1;
    return !name.empty() && index >= 0 && isAllowedValue(*definition->parameters[static_cast<size_t>(index)], name);
}

Colour readColour(const ZAQObject& object, const char* parameter, Colour standard) {
    if (!object.hasParam(parameter))
        return standard;
    const std::vector<float> parts = object.getFloatArray(parameter);
    return parts.size() >= 3 ? Colour(parts[0], parts[1], parts[2]) : standard;
}

std::string describeClipPlane(const ViewZAQObject& view) {
    const auto* plane = view.getBoolValue("Clip Scene")
                            ? dynamic_cast<const PlaneZAQObject*>(view.getValueAsObject("Clip Plane"))
                            : nullptr;
    Triplet points[3];
    // On success the plane is described by three points, as nine numbers with blanks between them.
    if (!plane || !plane->processParameters(points[0], points[1], points[2]))
        return "OFF";
    Names numbers;
    for (const Triplet& point : points)
        for (int i = 0; i < 3; ++i)
            numbers.push_back(StringUtilities::toString(point[i]));
    return StringUtilities::vectorToString(numbers, ' ');
}

ViewportState describeView(const ViewZAQObject& view) {
    ViewportState state;
    state.view = view.getName();
    if (view.hasParam("Coord Transform"))
        state.frame = view.getValue("Coord Transform");
    // The shift turns about an axis, so it is read only for frames that have one.
    if (state.frame != "Cartesian")
        state.angularShift = view.getFloatValue("Angular Coord Shift", "radian");
    state.camera = view.getCamera();
    // Perspective must be asked for; a view without the parameter is orthographic.
    state.orthographic = !view.hasParam("Projection") || view.getValue("Projection") != "Perspective";
    state.autoCentre = view.hasParam("Auto Center") && view.getBoolValue("Auto Center");
    state.clipPlane = describeClipPlane(view);
    return state;
}

// Of the pictures that come with the program, the mountains surround the scene and the earth stands in black space.
void chooseBackgroundImage(const ZAQObject& manager, ViewerLayout& layout) {
    if (manager.getValue("Background Image Type") == "Custom") {
        layout.backgroundImage = findPicture(manager, "Background Image File",
                                             UserMsg("The background has no picture: there is no file '%1'."));
        layout.sphericalImage = manager.getValue("Background Image Mapping") == "Spherical";
        return;
    }
    const std::string name = manager.getValue("Background Image");
    layout.backgroundImage = DirectoryUtils::getDataDirectory() + "/backgrounds/" + name + ".jpg";
    layout.sphericalImage = name == "Mountains";
    layout.backgroundColour = layout.backgroundColour2 = {0, 0, 0, 1};
}

// Edges that would vanish in the background are black or white, as the viewer makes its texts.
Colour makeReadable(const Colour& colour, const ViewerLayout& layout) {
    const Colour& behind = layout.backgroundColour;
    // A gradient between two equal colours counts as plain too. On a real gradient the edges keep
    // their colour, as no single background could be compared.
    const bool isPlain = layout.background == ViewerLayout::solid || behind == layout.backgroundColour2;
    // All three parts must be near. Grey 0.5 on grey 0.6 differs by 0.1 and is replaced; a
    // difference of 0.15 or more in one part is enough to keep the colour.
    const auto isNear = [](float a, float b) { return std::abs(a - b) < 0.15f; };
    if (!isPlain || !isNear(colour.red, behind.red) || !isNear(colour.green, behind.green) ||
        !isNear(colour.blue, behind.blue))
        return colour;
    // Weighs the parts by how bright they look: pure green gives 0.587 and so black edges, pure
    // blue 0.114 and so white ones.
    const bool isBright = 0.299f * behind.red + 0.587f * behind.green + 0.114f * behind.blue > 0.5f;
    return isBright ? Colour(0, 0, 0) : Colour(1, 1, 1);
}

} // namespace

void ViewportManagerZAQObject::calculate(const std::string&) {
    replaceMissingViews();
    applyToViewer();
    for (int viewport = 1; viewport <= getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = getViewObjectInViewport(viewport))
            view->drawMissingObjects();
}

void ViewportManagerZAQObject::paramChanged(const ParamDefinition& parameter) {
    ZAQObjectClass::paramChanged(parameter);
    if (parameter.getFacets().name == "Synchronize Camera")
        CameraPositionHandler::keepForUndo(); // all but one view lose theirs
}

ViewportManagerZAQObject* ViewportManagerZAQObject::getViewportManagerObject() {
    return dynamic_cast<ViewportManagerZAQObject*>(ObjectDB::instance()->getObjectByPath("/VIEWPORT MANAGER"));
}

int ViewportManagerZAQObject::getNumViewports() const {
    const std::string layout = getValue("Viewport Layout");
    for (const auto& [name, count] : layouts)
        if (layout == name)
            return count;
    return 3;
}

ViewZAQObject* ViewportManagerZAQObject::getViewObjectInViewport(int viewport) const {
    return findView(getValue(getParameterOf(viewport)));
}

bool ViewportManagerZAQObject::isDefaultView(const std::string& viewName) {
    // Exactly "View 1" to "View 4". The length is tested first, which makes index 5 valid and
    // rules out "View 12".
    return viewName.size() == 6 && viewName.starts_with("View ") && viewName[5] >= '1' && viewName[5] <= '4';
}

const ViewZAQObject* ViewportManagerZAQObject::findFreeView(int viewport) const {
    std::set<const ViewZAQObject*> others;
    // Only viewports of the present layout count, so a view that waits in a hidden one is still
    // free.
    for (int other = 1; other <= getNumViewports(); ++other)
        if (other != viewport)
            others.insert(getViewObjectInViewport(other));
    // In order of preference: the numbered view that stood here last, the one with the number of
    // the viewport, then any. If viewport 1 shows "View 2", viewport 2 passes over it and gets
    // "View 1", unless another was here before.
    for (const std::string& name : Names{shown_[viewport - 1].numbered, "View " + std::to_string(viewport), "View 1",
                                         "View 2", "View 3", "View 4"})
        if (const ViewZAQObject* view = findView(name); view && !others.contains(view))
            return view;
    return nullptr;
}

// Who writes what stands there already has chosen it all the same.
std::string ViewportManagerZAQObject::setValue(const std::string& name, const std::string& value) {
    if (name == "Viewport Layout" && !isLayout(value)) // nothing could be shown in it
        return getValue(name);
    const std::string result = ZAQObjectClass::setValue(name, value);
    for (int viewport = 1; viewport <= 4; ++viewport)
        if (name == getParameterOf(viewport))
            shown_[viewport - 1].chosen = getValue(name);
    return result;
}

void ViewportManagerZAQObject::replaceMissingViews() {
    const std::uint64_t text = ZAQCoreAPI::instance()->getTextNumber();
    // All four, also those that the present layout hides, so that they have a view when the layout
    // changes.
    for (int viewport = 1; viewport <= 4; ++viewport) {
        Shown& last = shown_[viewport - 1];
        const std::string parameter = getParameterOf(viewport), name = getValue(parameter);
        const ViewZAQObject* const named = findView(name);
        // A name other than the one left here last time was set by someone since, and is a new
        // choice. Otherwise the old choice lapses once its text is over or the view shown has
        // gone. Example: "Figure 1" is chosen before it exists and "View 1" steps in; if the
        // figure is created within the same text, the next call puts it in, but a later text
        // leaves "View 1".
        if (name != last.view) {
            last.chosen = name;
            last.text = text;
        } else if (!named || last.text != text) {
            last.chosen.clear();
        }
        const ViewZAQObject* view = findView(last.chosen);
        if (!view)
            view = named ? named : findFreeView(viewport);
        // `view` isn't null here: it is so only when `named` is null too, and then they are equal.
        // The setValue of the base class is used because our own would record the substitute as
        // chosen.
        if (view != named)
            ZAQObjectClass::setValue(parameter, view->getName());
        if (view && isDefaultView(view->getName()))
            last.numbered = view->getName();
        // Taken after any replacement, so that the next call doesn't mistake that for a change
        // from outside.
        last.view = getValue(parameter);
    }
}

static std::string shownFigure; // its path

static Reads::Fact whichFigureIsShown() {
    return Reads::named("view", "shown figure");
}

const ViewZAQObject* ViewportManagerZAQObject::getShownFigure() {
    // Noted before the result is known: who gets null must also be told when a figure appears.
    Reads::note(whichFigureIsShown());
    return shownFigure.empty() ? nullptr
                               : dynamic_cast<const ViewZAQObject*>(ObjectDB::instance()->getObjectByPath(shownFigure));
}

void ViewportManagerZAQObject::noteShownFigure() const {
    const ViewZAQObject* view = getNumViewports() == 1 ? getViewObjectInViewport(1) : nullptr;
    // A figure counts only if it fills the single viewport and cases are found for it.
    const bool isFigure = view && view->getBoolValue("Is A Figure") && !Reads::findCasesOf(*view).empty();
    // exchange stores the new path and returns the old one. Readers are notified only when the two
    // differ; otherwise each layout sent to the viewer would make them calculate again.
    if (const std::string now = isFigure ? view->getPath() : ""; std::exchange(shownFigure, now) != now)
        Reads::changed(whichFigureIsShown());
}

void ViewportManagerZAQObject::applyToViewer() const {
    noteShownFigure();
    ViewerLayout layout;
    layout.layout = getValue("Viewport Layout");
    if (hasParam("Maximized Viewport"))
        layout.maximizedViewport = getIntValue("Maximized Viewport");
    layout.synchronizedWith = getBoolValue("Synchronize Camera") ? 1 : 0;
    layout.viewports.clear();
    for (int viewport = 1; viewport <= getNumViewports(); ++viewport) {
        const ViewZAQObject* view = getViewObjectInViewport(viewport);
        // A viewport without a view gets an empty state, which keeps the positions in the list in
        // step with the viewport numbers.
        layout.viewports.push_back(view ? describeView(*view) : ViewportState());
    }

    for (const auto& [name, number] : backgrounds)
        if (getValue("Background Colour Type") == name)
            layout.background = number;
    layout.backgroundColour = readColour(*this, "Background Colour", layout.backgroundColour);
    layout.backgroundColour2 = readColour(*this, "Background Colour 2", layout.backgroundColour2);
    // After the colours are read, because a supplied picture sets both to black and this must
    // last.
    if (getValue("Background Type") == "Image")
        chooseBackgroundImage(*this, layout);
    layout.axisVisible = !hasParam("Axis Visibility") || getBoolValue("Axis Visibility");
    layout.rulerVisible = !hasParam("Ruler Visibility") || getBoolValue("Ruler Visibility");

    const std::string base = VariableDefStoreBase::instance()->getBaseUnits("X", true); // none of dimensionless results
    layout.rulerUnits = base.empty() ? "" : EngineUnitSystemHandler::instance()->getPreferredUnitFor("Length");
    // The factor is what one base unit comes to: with m as the base and mm preferred, 1000.
    layout.rulerFactor = UnitsConverter::instance().convertUnits(base, layout.rulerUnits, 1);

    ViewerInterface* viewer = ViewerInterface::instance();
    viewer->applyLayout(layout);
    // Compared with the finished layout, so edges over a supplied picture are judged against
    // black. Without the parameter the viewer's present colour is the starting point.
    const Colour edges = makeReadable(readColour(*this, "Global Edge Colour", viewer->getOutlineColour()), layout);
    // Saves drawing all objects again when the edges stay as they are.
    if (edges == viewer->getOutlineColour())
        return;
    viewer->setOutlineColour(edges);
    ViewerClient().redraw(viewer->getObjectPaths(false)); // they have brought their old colour along
}

} // namespace yol
