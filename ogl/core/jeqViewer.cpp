/*
 * Keeps the viewer's objects, viewports, saved views and settings, and turns changes to them into
 * frames, pictures and picks. A typical change goes through a setter that stores the value, flags
 * the viewports with MarkDirty() and calls Redraw(), which leads to drawFrame(), where the
 * viewports that need it are drawn. The drawing goes to graphics_, normally the window's back end,
 * for which DrawWith() and ProjectedArea() put in another one for a while and then restore it.
 * Calls that name no object or viewport act on currentObject_ or currentViewport_. Where several
 * changes belong together, a Hold keeps the Redraw() calls among them from drawing halfway.
 */
#include "ogl/core/jeqViewer.h"

#include "ogl/core/GraphicsPick.h"
#include "ogl/core/GraphicsZeltRaster.h"
#include "ogl/core/ImageFiles.h"
#include "ogl/core/KeyLines.h"
#include "ogl/core/Limited.h"
#include "ogl/proto/ViewerIFSocket.h"

#include <chrono>
#include <cstdlib>
#include <numbers>

namespace {

constexpr int numberOfViewports = 4;
constexpr size_t framesMeasured = 6;
// Also the key by which frameRateText() finds the object, so creating, hiding and deleting it must
// use this same name.
const std::string frameRateName = "\tframe rate"; // decorations begin with a TAB

// Sides that a pane shares with others.
enum Side { right = 1, left = 2, bottom = 4, top = 8 };

// What a setting becomes that is given this value. Some values change nothing.
float fitted(unsigned id, float value, float before) {
    using namespace viewerParameter;
    // The fraction is dropped before wrapping, so a mode number is brought into the range of the
    // known modes rather than refused.
    const auto choice = [&](int count) { return static_cast<float>(wrapped(static_cast<int>(value), count)); };
    switch (id) {
    case outlineMode:
    case colourMode:
        return choice(3);
    case outputType:
        return choice(10);
    case pickTolerance:
        return std::abs(value);
    // An unfit value leaves the setting as it was, but the caller isn't told: with a jpegQuality
    // of 90, setting 150 keeps 90 and SetFloatParameter() still returns true.
    case oversampling:
        return value >= 0 ? value : before;
    case jpegQuality:
        return value >= 0 && value <= 100 ? value : before;
    case scaleFactor:
        return value >= 1 ? value : before;
    case xSplit:
    case ySplit:
        return limited(value, 0.f, 1.f);
    default:
        return value;
    }
}

} // namespace

// Ties a parameter's number to the field that holds it, its key in files, and the value that
// Reset() gives it. A row needs a key just where it is to be found by text. Several rows, such as
// viewportLayout and stereoMode, serve for reading and for Reset() alone, because carryOut() takes
// their numbers first when they are set.
const jeqViewer::Setting jeqViewer::settings[] = {
    {viewerParameter::viewportLayout, "viewportLayout", &jeqViewer::layout_, -1},
    {viewerParameter::logoState, "LogoState", &jeqViewer::logoState_, 0},
    {viewerParameter::outlineMode, "outlineMode", &jeqViewer::outlineMode_, 2},
    {viewerParameter::xSplit, "xSplit", &jeqViewer::xSplit_, 0.5f},
    {viewerParameter::ySplit, "ySplit", &jeqViewer::ySplit_, 0.5f},
    {viewerParameter::maximizeViewport, "", &jeqViewer::maximized_, 0},
    {viewerParameter::syncViewports, "", &jeqViewer::syncViewports_, 0},
    {viewerParameter::stereoMode, "", &jeqViewer::stereoMode_, 0},
    {viewerParameter::eyeDistance, "", &jeqViewer::eyeDistance_, -5},
    {viewerParameter::eyeSeparation, "", &jeqViewer::eyeSeparation_, 0.05f},
    {viewerParameter::outlineFrameRate, "", &jeqViewer::outlineFrameRate_, 10},
    {viewerParameter::lodError, "", &jeqViewer::lodError_, 0.1f},
    {viewerParameter::pickTolerance, "", &jeqViewer::pickTolerance_, 0.1f},
    {viewerParameter::moving, "", &jeqViewer::moving_, 0},
    {viewerParameter::respondAfterUpdate, "", &jeqViewer::respondAfterUpdate_, 0},
    {viewerParameter::limitZoom, "", &jeqViewer::limitZoom_},
    {viewerParameter::holdDrawing, "", &jeqViewer::holdDrawing_},
    {viewerParameter::doubleBuffering, "", &jeqViewer::doubleBuffering_},
    {viewerParameter::antialias, "", &ViewerOutputSettings::antialias},
    {viewerParameter::colourMode, "", &ViewerOutputSettings::colourMode},
    {viewerParameter::jpegQuality, "", &ViewerOutputSettings::jpegQuality},
    {viewerParameter::outputType, "", &ViewerOutputSettings::type},
    {viewerParameter::oversampling, "", &ViewerOutputSettings::oversampling},
    {viewerParameter::printScreen, "", &ViewerOutputSettings::printScreen},
    {viewerParameter::reverseVideo, "", &ViewerOutputSettings::reverseVideo},
    {viewerParameter::scaleFactor, "", &ViewerOutputSettings::scaleFactor},
};

// The result points into the static table, so it stays valid for as long as the program runs; null
// means that no row has this number.
const jeqViewer::Setting* jeqViewer::findSetting(unsigned id) {
    const auto found = std::ranges::find(settings, id, &Setting::id);
    return found == std::end(settings) ? nullptr : found;
}

const jeqViewer::Setting* jeqViewer::findSetting(std::string_view key) {
    const auto found = std::ranges::find(settings, key, &Setting::key);
    // Many rows have an empty key. Without the test for it, an empty key would find the first of
    // them, maximizeViewport.
    return found == std::end(settings) || key.empty() ? nullptr : found;
}

// Passes the field itself to use(), by reference, so that one function serves both reading and
// writing. With a const viewer the field is const too.
auto jeqViewer::Setting::visit(auto& viewer, const auto& use) const {
    return std::visit(
        [&](auto field) {
            // Decided at compile time for each kind of member pointer: one that doesn't belong to
            // jeqViewer must belong to output_. A new field type has to be added to the variant,
            // not here.
            if constexpr (requires { viewer.*field; })
                return use(viewer.*field);
            else
                return use(viewer.output_.*field);
        },
        member);
}

float jeqViewer::Setting::of(const jeqViewer& viewer) const {
    return visit(viewer, [](auto value) { return static_cast<float>(value); });
}

void jeqViewer::Setting::set(jeqViewer& viewer, float value) const {
    visit(viewer, [value](auto& place) {
        // A switch is on for any value but 0. Integer fields drop the fraction, so 2.9 is stored
        // as 2.
        if constexpr (std::is_same_v<decltype(place), bool&>)
            place = value != 0;
        else
            place = static_cast<std::remove_reference_t<decltype(place)>>(value);
    });
}

jeqViewer::jeqViewer(ViewerHost* host, const ViewerOptions& options)
    : host_(host), options_(options), socket_(std::make_unique<ViewerIFSocket>(ViewerIFSocket::viewer)) {
    if (host_)
        screen_ = host_->MakeScreenGraphics(*this);
    // With no host, or with one that makes no back end, a plain Graphics stands in, so that
    // graphics_ can be used everywhere without a test for null.
    if (!screen_)
        screen_ = std::make_unique<Graphics>(); // keeps settings and matrices, shows nothing
    // Must come before Reset(), which sets the background through graphics_. The pointer only
    // borrows; screen_ is the owner.
    graphics_ = screen_.get();
    Reset();
    // Comes after Reset() and stays on without a host: Redraw() then does nothing but carry out
    // orders for pictures.
    holdDrawing_ = !host_;
}

jeqViewer::~jeqViewer() {
    // Waits first, since a picture still being written may need the objects that Clear() destroys.
    AwaitWriting();
    holdDrawing_ = true;
    Clear();
}

void jeqViewer::Clear() {
    const Hold hold(*this);
    simplifyNext_.clear();
    simplifying_ = -1;
    // The plain pointers are emptied before their targets go. Viewports hand out pointers to
    // objects, so they are destroyed ahead of objects_, the owner; objectNames_ and logos_ merely
    // borrow from it as well.
    currentViewport_ = ordered_ = nullptr;
    viewports_.clear();
    currentObject_ = nullptr;
    objectNames_.clear();
    objects_.clear();
    savedViews_.clear();
    logos_ = {};
}

void jeqViewer::Reset() {
    {
        // Lives until the inner block ends. SetLayout() and others below call Redraw(), which
        // would otherwise draw a viewer that is half set up; the Redraw() after the block is the
        // one that counts.
        const Hold hold(*this);
        Clear();
        output_ = {};
        printPending_ = false;
        // Rows without a first value are passed over. Those of output_ were renewed as a whole
        // just above and limitZoom_ follows below, while holdDrawing_ and doubleBuffering_ keep
        // what they had.
        for (const Setting& setting : settings)
            if (setting.first)
                setting.set(*this, *setting.first);
        // The presence of the variable decides, not its value: even when set to 0 it lifts the
        // limit.
        limitZoom_ = std::getenv("VIEWER_NOLIMIT_MAXZOOM") == nullptr;
        cameraName_.clear();
        messageText.clear();
        std::array<float, 3> eye{}; // distance, separation, stereo mode
        const char* eyePoint = std::getenv("VIEWER_EYE_POINT");
        // Three numbers or the first two will do. The separation is given from eye to eye but kept
        // as the shift of one eye from the middle: -5 and 0.1 give a distance of -5 and a
        // separation of 0.05, and the stereo mode stays 0.
        if (eyePoint && (parseFloats(eyePoint, eye) || parseFloats(eyePoint, std::span(eye).first(2))))
            eyeDistance_ = eye[0], eyeSeparation_ = eye[1] / 2;
        if (const char* text = std::getenv("VIEWER_AUTO_SPARSE"))
            outlineFrameRate_ = parseFloat(text, outlineFrameRate_);
        // Written straight to the field, so the sign is removed here as fitted() would do it. An
        // unreadable text leaves the value from the table.
        if (const char* text = std::getenv("VIEWER_PICK_TOLERANCE"))
            pickTolerance_ = std::abs(parseFloat(text, pickTolerance_));
        SetBackground(0, {0, 0, 0}, {1, 1, 1});

        // Place n of a layout shows the viewport whose number stands at index n. The list has to
        // be filled before SetLayout(), as setPane() reads it.
        viewportOrder_.clear();
        for (int n = 1; n <= numberOfViewports; ++n) {
            viewports_.push_back(std::make_unique<Viewport>(*this, "Viewport" + std::to_string(n)));
            viewportOrder_.push_back(n);
            Viewport& viewport = *viewports_.back();
            // Uses eyeDistance_, which is why the table and the environment are read before the
            // viewports are made.
            viewport.SetArrayParameter(viewportParameter::eyePoint, std::array{0.f, 0.f, eyeDistance_}.data());
            viewport.ModifyTransform(Transform::rotate, 135, -35.26439f, -30, 0); // isometric
        }
        currentViewport_ = viewports_.front().get();
        SetLayout(1);
        // Goes through carryOut(), so that modes 3 and 4 also choose the layout with two panes. It
        // has to follow SetLayout(1), which would be refused once a stereo mode from 1 to 4 is on.
        SetFloatParameter(viewerParameter::stereoMode, eye[2]);
        loadLogos();
        ReadViewsFile("SavedCameras");
    }
    MarkDirty();
    Redraw();
}

// --- Settings ---

int jeqViewer::GetIntParameter(unsigned id) const {
    // Cuts towards zero, so a fraction is lost: a pickTolerance of 0.1 reads as 0 here and needs
    // GetFloatParameter().
    return static_cast<int>(GetFloatParameter(id));
}

float jeqViewer::GetFloatParameter(unsigned id) const {
    using namespace viewerParameter;
    // The cases are answers that no setting holds, and have no row in the table. A number that is
    // neither here nor there gives 0.
    switch (id) {
    case askOutputName:
        return options_.askOutputName;
    case inputIsSocket:
        return socket_->IsReadSocketConnected();
    case socketDriven:
        return options_.socketDriven;
    case numViewports:
        return static_cast<float>(viewports_.size());
    default:
        const Setting* setting = findSetting(id);
        return setting ? setting->of(*this) : 0;
    }
}

bool jeqViewer::SetIntParameter(unsigned id, int value, bool redraw) {
    // Integers travel as float, which is exact up to 16777216; 16777217 would arrive as 16777216.
    return SetFloatParameter(id, static_cast<float>(value), redraw);
}

bool jeqViewer::SetFloatParameter(unsigned id, float value, bool redraw) {
    // The limits lie within the range of int, and NaN becomes 0, because converting anything
    // beyond that range to int in the next step would be undefined.
    value = std::isnan(value) ? 0 : std::clamp(value, -2e9f, 2e9f);
    // Orders come first: for a number that has a row as well, such as stereoMode, storing the
    // value alone would leave the layout unchanged.
    if (!carryOut(id, static_cast<int>(value))) {
        const Setting* setting = findSetting(id);
        if (!setting)
            return false;
        // The former value goes along because fitted() falls back on it when the new one is out of
        // range.
        setting->set(*this, fitted(id, value, setting->of(*this)));
        settingChanged(id);
    }
    if (redraw)
        Redraw();
    return true;
}

// Parameters that are an order rather than a value to be kept. False: it is none.
bool jeqViewer::carryOut(unsigned id, int value) {
    using namespace viewerParameter;
    switch (id) {
    case printPending:
        // Merely remembers the order, whatever the value. The picture is made by the next
        // Redraw(), even if drawing is held.
        printPending_ = true;
        return true;
    case printTolerance: // the software renderer sorts exactly
        return true;
    case backGroundType:
        SetBackground(wrapped(value, 4), graphics_->settings.background1, graphics_->settings.background2);
        return true;
    case stereoMode:
        // The mode is set to 0 for a moment because SetLayout() refuses to work in modes 1 to 4.
        // Modes 3 and 4 need layout 3, whose two panes lie side by side for the two eyes; the
        // others get a single pane. The new mode is stored last, limited to 0 to 5, so that 7
        // becomes 5.
        if (value != stereoMode_) {
            stereoMode_ = 0;
            SetLayout(value == 3 || value == 4 ? 3 : 1);
            stereoMode_ = std::clamp(value, 0, 5);
        }
        return true;
    case viewportLayout:
        SetLayout(value);
        return true;
    case maximizeViewport:
        MaximizeViewport(value != 0);
        return true;
    case logoState:
        SetLogo(value);
        return true;
    case viewerParameter::currentViewport:
        SetCurrentViewportByNumber(value);
        return true;
    // 0 ends the sharing, and the call after it then does nothing. A positive number names the
    // viewport whose view the others take; with a negative one the current viewport leads. A
    // number without a viewport turns sharing on but copies no view yet.
    case syncSource:
        syncViewports_ = value != 0;
        SyncViewports(value > 0 ? GetViewportByNumber(value) : currentViewport_);
        return true;
    default:
        return false;
    }
}

void jeqViewer::settingChanged(unsigned id) {
    using namespace viewerParameter;
    switch (id) {
    case outputType:
        SetOutputFileName(output_.fileName);
        break;
    case moving:
        // Matters when the movement ends: drawFrame() may have set the current viewport to sparse,
        // so that is taken back and the viewports are marked, which lets the next Redraw() show
        // the scene in full.
        if (moving_)
            break;
        if (currentViewport_)
            currentViewport_->SetIntParameter(viewportParameter::sparse, 0);
        MarkDirty();
        break;
    case syncViewports:
        // Switching on brings the others to the current view at once. Switching off ends in
        // SyncViewports() without effect, as sharesView() is false by then.
        SyncViewports(currentViewport_);
        break;
    case eyeDistance:
        // Viewports keep an eye point of their own, so a new distance has to be handed to them;
        // hidden ones get it too.
        for (const auto& viewport : viewports_)
            viewport->SetArrayParameter(viewportParameter::eyePoint, std::array{0.f, 0.f, eyeDistance_}.data());
        break;
    case xSplit:
    case ySplit:
        layOut();
        break;
    default:
        break;
    }
}

bool jeqViewer::ToggleParameter(unsigned id, bool redraw) {
    using namespace viewerParameter;
    if (id == backGroundColor) {
        // Takes each channel from 1, so {1, 0.2, 0} becomes {0, 0.8, 1}, and a second toggle leads
        // back. reverseVideo turns over together with the colours.
        const auto inverse = [](Vec3f c) { return Vec3f{1 - c.x, 1 - c.y, 1 - c.z}; };
        const GraphicsSettings& s = graphics_->settings;
        output_.reverseVideo = !output_.reverseVideo;
        SetBackground(s.backgroundGradient, inverse(s.background1), inverse(s.background2), redraw);
        return true;
    }
    // Just these three switches can be toggled; for other numbers nothing happens and the answer
    // is false.
    return (id == doubleBuffering || id == maximizeViewport || id == syncViewports) &&
           SetIntParameter(id, !GetIntParameter(id), redraw);
}

void jeqViewer::SetBackground(int type, Vec3f colour1, Vec3f colour2, bool redraw) {
    graphics_->SetBackground(type, colour1, colour2);
    MarkDirty();
    if (redraw)
        Redraw();
}

void jeqViewer::SetWindowSize(int width, int height) {
    // No window is larger; a false size must not ask for gigabytes.
    constexpr int most = 32768;
    if (width < 1 || height < 1 || width > most || height > most)
        return;
    windowWidth_ = width;
    windowHeight_ = height;
    graphics_->SetSize(width, height);
    // Panes are kept as fractions that were rounded to whole pixels of the old size, so they have
    // to be worked out anew.
    layOut();
    MarkDirty();
    Redraw();
}

// --- Graphic objects ---

bool jeqViewer::CreateObject(const std::string& name) {
    // A name stays unique in the viewer. If it is taken, the object that has it is left alone and
    // doesn't become current.
    if (objectNames_.contains(name))
        return false;
    auto object = std::make_unique<jeqGraphicObj>(*this, name);
    currentObject_ = objectNames_[name] = object.get();
    // objects_ becomes the owner, while the name table and currentObject_ hold plain pointers.
    // std::move() is just a cast, so objectId() is still read from a full pointer; the assignment
    // empties it afterwards.
    objects_[object->objectId()] = std::move(object);
    if (currentViewport_)
        currentViewport_->AddObject(name);
    return true;
}

void jeqViewer::DeleteObject(const std::string& name) {
    const auto named = objectNames_.find(name);
    if (named == objectNames_.end())
        return;
    jeqGraphicObj* object = named->second;
    // The viewports, the name table and the logos must let go before the object is destroyed. The
    // name isn't read after that, so a caller may pass the object's own name().
    for (const auto& viewport : viewports_)
        viewport->RemoveObject(name);
    objectNames_.erase(named);
    std::ranges::replace(logos_, object, nullptr);
    // Compared while the object still exists. If it was the current one, the first that is left in
    // objects_ takes its place, or null if none is.
    const bool wasCurrent = object == currentObject_;
    objects_.erase(object->objectId());
    if (wasCurrent)
        currentObject_ = objects_.empty() ? nullptr : objects_.begin()->second.get();
    MarkDirty();
    Redraw();
}

bool jeqViewer::SelectObject(const std::string& name) {
    // An unknown name leaves no object current, rather than the former one.
    return (currentObject_ = GetObjectByName(name)) != nullptr;
}

jeqGraphicObj* jeqViewer::GetObjectByName(const std::string& name) const {
    const auto named = objectNames_.find(name);
    return named == objectNames_.end() ? nullptr : named->second;
}

jeqGraphicObj* jeqViewer::GetObjectById(int id) const {
    const auto at = objects_.find(id);
    return at == objects_.end() ? nullptr : at->second.get();
}

// The common path of the object setters: null stands for the current object, and if the change is
// refused nothing is marked or drawn and the answer is false.
bool jeqViewer::changeObjects(jeqGraphicObj* object, bool redraw, const std::function<bool(jeqGraphicObj&)>& change) {
    if (!object)
        object = currentObject_;
    if (!object || !change(*object))
        return false;
    MarkDirty();
    if (redraw)
        Redraw();
    return true;
}

bool jeqViewer::SetObjectAttribute(unsigned id, int value, bool redraw, jeqGraphicObj* object) {
    return changeObjects(object, redraw, [&](jeqGraphicObj& o) { return o.SetIntAttribute(id, value); });
}

bool jeqViewer::SetObjectFloatAttribute(unsigned id, float value, bool redraw, jeqGraphicObj* object) {
    return changeObjects(object, redraw, [&](jeqGraphicObj& o) { return o.SetFloatAttribute(id, value); });
}

bool jeqViewer::SetObjectArrayAttribute(unsigned id, const float* values, bool redraw, jeqGraphicObj* object) {
    return changeObjects(object, redraw, [&](jeqGraphicObj& o) {
        const bool changed = o.SetArrayAttribute(id, values);
        // The callback runs before the viewports are marked and redrawn: the object already has
        // its new shift, but the window still shows the old one. A null for values counts as a
        // change of the shift as well.
        if (id == objectAttribute::offsetTrans && objectChangedCallback)
            objectChangedCallback(o.name());
        return changed;
    });
}

void jeqViewer::SetAllObjectsAttribute(unsigned id, int value, bool redraw) {
    // Decorations are included: logos and the frame rate text take the value like other objects.
    // An object that doesn't serve the number is passed over silently.
    for (const auto& [number, object] : objects_)
        object->SetIntAttribute(id, value);
    MarkDirty();
    if (redraw)
        Redraw();
}

// --- Viewports ---

void jeqViewer::SetCurrentViewport(Viewport* viewport) {
    if (!viewport || viewport == currentViewport_)
        return;
    currentViewport_ = viewport;
    // The engine's commands then act on the chosen viewport's content: the last object in it that
    // is no decoration becomes current, or none if there is no such object.
    if (options_.socketDriven) {
        currentObject_ = nullptr;
        for (jeqGraphicObj* object : viewport->objects())
            if (!object->IsDecoration())
                currentObject_ = object;
    }
    if (host_)
        host_->CurrentViewportChanged();
}

void jeqViewer::SetCurrentViewportByNumber(int n) {
    SetCurrentViewport(GetViewportByNumber(n));
}

Viewport* jeqViewer::GetViewportByNumber(int n) const {
    // Numbers begin at 1. layOut() relies on 0 giving null, since maximized_ is 0 when no viewport
    // is maximized.
    return n < 1 || n > static_cast<int>(viewports_.size()) ? nullptr : viewports_[static_cast<size_t>(n - 1)].get();
}

Viewport* jeqViewer::ViewportAt(int x, int y) const {
    for (const auto& viewport : viewports_) {
        // The bounds reach one pixel past x1 and y1. If two panes both claim a point there, the
        // earlier viewport gets it.
        const auto area = viewport->GetPixelRect();
        if (viewport->GetIntParameter(viewportParameter::visible) && x >= area.x0 && x <= area.x1 + 1 && y >= area.y0 &&
            y <= area.y1 + 1)
            return viewport.get();
    }
    return nullptr;
}

void jeqViewer::SetViewportOrder(const std::array<int, 4>& order) {
    viewportOrder_.assign(order.begin(), order.end());
    layOut();
    Redraw();
}

void jeqViewer::SetLayout(int layout) {
    // The two eyes depend on the panes of their layout, so it can't be changed while a stereo mode
    // from 1 to 4 is on.
    if (viewports_.empty() || (stereoMode_ >= 1 && stereoMode_ <= 4))
        return;
    layout_ = layout < 1 || layout > 8 ? 1 : layout;
    maximized_ = 0;
    layOut();
    // The size of the logo depends on layout_ and maximized_, so it is chosen anew after both are
    // settled.
    SetLogo(logoState_);
    Redraw();
}

void jeqViewer::setPane(int place, float x, float y, float width, float height, int sharedSides) {
    // place counts the panes of the layout from 0. A number in the order that no viewport has
    // falls back to the current viewport.
    Viewport* viewport = GetViewportByNumber(viewportOrder_[static_cast<size_t>(place)]);
    if (!viewport)
        viewport = currentViewport_;
    // In a window 1000 pixels wide, split at 0.5 with a gap of 4, the left pane ends at 500 - 2 =
    // 498 and the right one begins at 502. Each pane also gives up topBand_ pixels at its upper
    // edge. Before the window has a size, the plain fractions are used.
    if (windowWidth_ > 0 && windowHeight_ > 0) {
        const auto w = static_cast<float>(windowWidth_), h = static_cast<float>(windowHeight_);
        const float gap = static_cast<float>(paneGap_) / 2;
        // Whole pixels: between two panes there is just the room that was asked for.
        const float x0 = std::round(x * w) + (sharedSides & left ? gap : 0),
                    x1 = std::round((x + width) * w) - (sharedSides & right ? gap : 0),
                    y0 = std::round(y * h) + (sharedSides & bottom ? gap : 0),
                    y1 = std::round((y + height) * h) - (sharedSides & top ? gap : 0) - static_cast<float>(topBand_);
        x = x0 / w;
        y = y0 / h;
        width = (x1 - x0) / w;
        height = (y1 - y0) / h;
    }
    viewport->SetArrayParameter(viewportParameter::rectangle, std::array{x, y, width, height}.data());
    viewport->SetIntParameter(viewportParameter::visible, 1);
}

void jeqViewer::layOut() {
    if (viewports_.empty())
        return;
    // A layout shows just the viewports that it places, so those left over from a former one have
    // to be hidden first.
    for (const auto& viewport : viewports_)
        viewport->SetIntParameter(viewportParameter::visible, 0);
    const float x = xSplit_, y = ySplit_;
    // The maximized viewport takes the window without gaps, except for the band at the top: with
    // 40 of 800 pixels its height is 0.95. layout_ is kept, so the panes return when maximized_
    // goes back to 0.
    if (Viewport* const only = GetViewportByNumber(maximized_)) {
        const float height =
            windowHeight_ > 0 ? 1 - static_cast<float>(topBand_) / static_cast<float>(windowHeight_) : 1;
        only->SetArrayParameter(viewportParameter::rectangle, std::array{0.f, 0.f, 1.f, height}.data());
        only->SetIntParameter(viewportParameter::visible, 1);
        return;
    }
    // y runs upwards, so a pane that begins at ySplit is an upper one. In layout 4, place 0 is at
    // the upper left, place 1 fills the right side and place 2 is at the lower left; layout 8 goes
    // clockwise from the upper left. The sides passed must match the neighbours, or the gap is cut
    // from the wrong edge.
    switch (layout_) {
    default:
        setPane(0, 0, 0, 1, 1, 0);
        break;
    case 2:
        setPane(0, 0, y, 1, 1 - y, bottom);
        setPane(1, 0, 0, 1, y, top);
        break;
    case 3:
        setPane(0, 0, 0, x, 1, right);
        setPane(1, x, 0, 1 - x, 1, left);
        break;
    case 4:
        setPane(0, 0, y, x, 1 - y, right | bottom);
        setPane(1, x, 0, 1 - x, 1, left);
        setPane(2, 0, 0, x, y, right | top);
        break;
    case 5:
        setPane(0, 0, y, x, 1 - y, right | bottom);
        setPane(1, x, y, 1 - x, 1 - y, left | bottom);
        setPane(2, 0, 0, 1, y, top);
        break;
    case 6:
        setPane(0, 0, 0, x, 1, right);
        setPane(1, x, y, 1 - x, 1 - y, left | bottom);
        setPane(2, x, 0, 1 - x, y, left | top);
        break;
    case 7:
        setPane(0, 0, y, 1, 1 - y, bottom);
        setPane(1, x, 0, 1 - x, y, left | top);
        setPane(2, 0, 0, x, y, right | top);
        break;
    case 8:
        setPane(0, 0, y, x, 1 - y, right | bottom);
        setPane(1, x, y, 1 - x, 1 - y, left | bottom);
        setPane(2, x, 0, 1 - x, y, left | top);
        setPane(3, 0, 0, x, y, right | top);
    }
}

void jeqViewer::MaximizeViewport(bool on) {
    const auto current =
        std::ranges::find(viewports_, currentViewport_, [](const auto& viewport) { return viewport.get(); });
    // Turning it on while another viewport is maximized changes over to the current one. 0 stands
    // for off, and for having no current viewport.
    const int number = on && current != viewports_.end() ? static_cast<int>(current - viewports_.begin()) + 1 : 0;
    if ((stereoMode_ >= 1 && stereoMode_ <= 4) || number == maximized_)
        return;
    maximized_ = number;
    layOut();
    SetLogo(logoState_);
    Redraw();
}

void jeqViewer::SetMargins(int topBand, int paneGap) {
    topBand_ = std::max(topBand, 0);
    paneGap_ = std::max(paneGap, 0);
    layOut();
    MarkDirty();
    Redraw();
}

bool jeqViewer::SetViewportParameter(unsigned id, int value, bool redraw, Viewport* viewport) {
    if (!viewport)
        viewport = currentViewport_;
    if (!viewport || !viewport->SetIntParameter(id, value))
        return false;
    // These two change the view itself, so viewports that share it must follow; other parameters
    // stay with the one viewport.
    if (id == viewportParameter::fitView || id == viewportParameter::resetView)
        SyncViewports(viewport);
    if (redraw)
        Redraw();
    return true;
}

void jeqViewer::MarkDirty() {
    // drawFrame() returns at once if no viewport needs drawing, so a change that isn't marked may
    // not appear after Redraw().
    for (const auto& viewport : viewports_)
        viewport->SetIntParameter(viewportParameter::dirty, 1);
}

// Pictures in the upper right corner, from a folder that the program's surroundings name.
void jeqViewer::loadLogos() {
    // The order is a rule that SetLogo() builds on: state n shows entry n - 1, the first four are
    // for a single pane, the last four for several, and an even state is the counterpart of the
    // odd one before it.
    static constexpr const char* files[] = {
        "VORYN_wht_lrg.png", "VORYN_blk_lrg.png", "academic_large_white.png", "academic_large_black.png",
        "VORYN_wht_sml.png", "VORYN_blk_sml.png", "academic_small_white.png", "academic_small_black.png"};
    const char* folder = std::getenv("VORYN_COMMON_IMAGES_DIR");
    if (!folder || std::getenv("TROV_NO_TROVLOGO"))
        return;
    for (size_t i = 0; i < logos_.size(); ++i) {
        const QImage picture(QString::fromLocal8Bit(folder) + '/' + files[i]);
        const std::string name = std::string("\t") + files[i]; // decorations begin with a TAB
        // A picture that can't be read, or whose name is taken, leaves null in its place, which is
        // why logos_ is tested wherever it is used.
        if (picture.isNull() || !CreateObject(name))
            continue;
        logos_[i] = GetObjectByName(name);
        logos_[i]->SetImage2D(picture, 10);
        // They start hidden, and SetLogo() then shows at most one.
        logos_[i]->SetIntAttribute(objectAttribute::visibility, 0);
        for (const auto& viewport : viewports_)
            viewport->AddObject(name);
    }
    // CreateObject() made the logos current one after another; without this, commands for the
    // current object would change a logo.
    currentObject_ = nullptr;
    SetLogo(logos_[0] ? 1 : 0);
}

void jeqViewer::SetLogo(int state, bool reverse) {
    state = state > 8 ? 1 : std::max(state, 0);
    if (state > 0) {
        const bool small = layout_ > 1 && !maximized_;
        // Finds the place within a group of four, then adds the group. State 3 becomes 2 % 4 + 1 +
        // 4 = 7 with several panes, and 7 becomes 6 % 4 + 1 = 3 again with one. With reverse, an
        // odd state moves on to its counterpart, 3 to 4 or 7 to 8.
        state = (state - 1) % 4 + 1 + (small ? 4 : 0);
        if (reverse && state % 2 == 1)
            ++state;
    }
    logoState_ = state;
    for (size_t i = 0; i < logos_.size(); ++i)
        if (logos_[i])
            logos_[i]->SetIntAttribute(objectAttribute::visibility, static_cast<int>(i) + 1 == state);
    MarkDirty();
}

// --- Views ---

Transform* jeqViewer::FindSavedView(const std::string& name) const {
    const auto at = std::ranges::find_if(savedViews_, [&](const auto& view) { return view->name == name; });
    return at == savedViews_.end() ? nullptr : at->get();
}

void jeqViewer::AddSavedView(const Transform& view) {
    // Names are unique here. A present view is overwritten in place, so pointers that
    // FindSavedView() gave out stay valid and show the new values.
    if (Transform* present = FindSavedView(view.name))
        *present = view;
    else
        savedViews_.push_back(std::make_unique<Transform>(view));
}

void jeqViewer::StoreCurrentView(const std::string& name) {
    if (!currentViewport_)
        return;
    // A copy, so that the name goes to the saved view and not to the viewport's own.
    Transform view = currentViewport_->view();
    view.name = name;
    AddSavedView(view);
}

void jeqViewer::ApplySavedView(const std::string& name) {
    const Transform* view = FindSavedView(name);
    if (!view || !currentViewport_)
        return;
    currentViewport_->SetView(*view);
    SyncViewports(currentViewport_);
    Redraw();
}

// A viewport that isn't part of the layout leads no other one. Those that a maximized one hides are.
bool jeqViewer::sharesView(const Viewport& viewport) const {
    return syncViewports_ && (maximized_ > 0 || viewport.GetIntParameter(viewportParameter::visible));
}

std::vector<const Viewport*> jeqViewer::GetShownTogether(const Viewport& viewport) const {
    if (!sharesView(viewport))
        return {&viewport};
    // While one viewport is maximized, the others count as hidden, so it alone is listed.
    std::vector<const Viewport*> shown;
    for (const auto& each : viewports_)
        if (each->GetIntParameter(viewportParameter::visible))
            shown.push_back(each.get());
    return shown;
}

void jeqViewer::SyncViewports(const Viewport* source) {
    if (!source || !sharesView(*source))
        return;
    // Hidden viewports take the view too, so they already agree when a layout brings them back.
    for (const auto& viewport : viewports_)
        if (viewport.get() != source)
            viewport->SetView(source->view());
}

void jeqViewer::ModifyTransform(int operation, float a, float b, float c, float d, bool redraw) {
    if (!currentViewport_)
        return;
    currentViewport_->ModifyTransform(operation, a, b, c, d);
    // The other operations are passed on; rememberView concerns just the viewport that it is
    // applied to.
    if (operation != Transform::rememberView)
        SyncViewports(currentViewport_);
    if (redraw)
        Redraw();
}

void jeqViewer::LookAt(Vec3f eye, Vec3f pivot, Vec3f up, float scale) {
    if (!currentViewport_)
        return;
    // The rotation whose rows are the directions to the right, up and back towards the eye.
    Vec3f back = normalised(eye - pivot);
    const float distance = length(eye - pivot);
    // Eye and pivot coincide, so there is no direction to look in; the view along the z axis is
    // taken.
    if (back == Vec3f{})
        back = {0, 0, 1};
    Vec3f across = cross(normalised(up), back);
    // If up is parallel to the direction of view, the cross product vanishes and gives no right
    // side. Up is then tilted along each axis in turn and the longest result is used: with up and
    // back both {0, 0, 1}, the tilt along x gives {0, -1, 0}, and the picture's upper side points
    // to +x.
    if (length(across) < 1e-6f)
        for (const Vec3f nudge : {Vec3f{1, 0, 0}, Vec3f{0, 1, 0}, Vec3f{0, 0, 1}})
            if (const Vec3f other = cross(normalised(up) + nudge, back); length(other) > length(across))
                across = other;
    const Vec3f x = normalised(across), y = cross(back, x), z = back;
    // The sixteen numbers are given column by column, so that x, y and z end up as the rows.
    const auto q = Matrix4{{x.x, y.x, z.x, 0, x.y, y.y, z.y, 0, x.z, y.z, z.z, 0, 0, 0, 0, 1}}.ToQuaternion();
    {
        const Hold hold(*this);
        Transform view = currentViewport_->view();
        view.pan = {};
        view.pivot = {pivot.x, pivot.y, pivot.z};
        // Set before the pan, which is worked out from it. With an eyeDistance_ of -5 and a scale
        // of 0.5, a distance of 10 needs no pan, (-5 + 5) / 2 = 0, while 20 gives (-10 + 5) / 2 =
        // -2.5.
        view.scale = scale > 0 ? scale : 1;
        view.rotation.Set(q[0], q[1], q[2], q[3]);
        // The eye itself stands at a fixed distance: the scene comes nearer instead.
        view.ModifyValues(Transform::panBy, 0, 0, (-distance * view.scale - eyeDistance_) / 2, 0, false, true);
        currentViewport_->SetView(view);
        SyncViewports(currentViewport_);
    }
    Redraw();
}

// --- Drawing ---

bool jeqViewer::Redraw() {
    // The order is cleared before the picture is made, so a Redraw() reached on the way can't
    // start it a second time. It stands before the test of holdDrawing_ because a viewer without a
    // window holds drawing all the time and still has to make pictures.
    if (std::exchange(printPending_, false)) {
        if (orderPicture())
            return true;
        const bool written = WriteOutputFile(true, output_.printScreen);
        afterDrawing();
        return written;
    }
    if (holdDrawing_)
        return true;
    const bool drawn = !host_ || drawFrame(); // without a window only outputs are drawn
    afterDrawing();
    return drawn;
}

bool jeqViewer::drawFrame() {
    // Having nothing to draw on is no failure, nor is having no viewport that needs drawing.
    if (!currentViewport_ || graphics_->settings.width < 1 || graphics_->settings.height < 1)
        return true;
    const auto needsDrawing = [](const auto& viewport) { return viewport->NeedsDrawing(); };
    if (std::ranges::none_of(viewports_, needsDrawing))
        return true;
    if (!graphics_->BeginFrame())
        return false;
    const auto start = std::chrono::steady_clock::now();
    // Mode 1 draws the simplified scene throughout a movement, mode 2 only if the full one is too
    // slow for the wanted rate. At 10 frames a second, a full frame of 120 ms gives 1200 and goes
    // sparse, one of 80 ms gives 800 and stays full.
    if (moving_ && (outlineMode_ == 1 || (outlineMode_ == 2 && frameMilliseconds_ * outlineFrameRate_ > 1000)))
        currentViewport_->SetIntParameter(viewportParameter::sparse, 1);
    // Views are made in the window; a picture may have other proportions.
    const float proportions = graphics_ == screen_.get() || windowWidth_ < 1 || windowHeight_ < 1
                                  ? 0
                                  : static_cast<float>(windowWidth_) / static_cast<float>(windowHeight_);
    graphics_->settings.viewProportions = proportions;
    bool good = true;
    if (stereoMode_ >= 1 && stereoMode_ <= 4) {
        good = drawStereo();
    } else {
        const std::set<const Viewport*> fitted = fitDueViews();
        for (const auto& viewport : viewports_) {
            if (!viewport->NeedsDrawing())
                continue;
            // A view that was fitted just now wasn't made in the window, so the window's
            // proportions don't apply to it.
            graphics_->settings.viewProportions = fitted.contains(viewport.get()) ? 0 : proportions;
            // Draw() comes first in the expression: after one viewport has failed, the rest are
            // still drawn.
            good = viewport->Draw(*graphics_) && good;
        }
    }
    graphics_->EndFrame();
    const float took = std::chrono::duration<float, std::milli>(std::chrono::steady_clock::now() - start).count();
    // A sparse frame tells nothing about the time that the full scene takes, which is what the
    // choice above needs.
    if (!currentViewport_->GetIntParameter(viewportParameter::sparse))
        frameMilliseconds_ = took;
    // Pictures for files take other times and would spoil the rate shown in the window.
    if (graphics_ == screen_.get())
        noteFrameTime(took);
    return good && graphics_->IsDrawing();
}

bool jeqViewer::fitIfDue(Viewport& viewport) {
    // Due when the viewport fits itself constantly or was never centred. It goes through
    // SetViewportParameter() so that viewports sharing the view follow, and without a redraw, as a
    // frame is already under way.
    return (viewport.GetIntParameter(viewportParameter::autoFit) ||
            !viewport.GetIntParameter(viewportParameter::centred)) &&
           SetViewportParameter(viewportParameter::fitView, 1, false, &viewport);
}

// Before any of them is drawn: viewports that share a view change together. Returns those that it changed.
std::set<const Viewport*> jeqViewer::fitDueViews() {
    std::set<const Viewport*> fitted;
    for (const auto& viewport : viewports_)
        if (viewport->NeedsDrawing() && fitIfDue(*viewport))
            for (const Viewport* changed : GetShownTogether(*viewport))
                fitted.insert(changed);
    return fitted;
}

void jeqViewer::ShowBackgroundRotation() {
    if (!currentViewport_)
        return;
    const auto [axis, angle] = currentViewport_->view().rotation.ToMatrix().ToAxisAngle();
    // Axis and angle are both negated, which describes the same rotation: 30 degrees about z is
    // written as -30 degrees about -z.
    const float degrees = angle * 180 / std::numbers::pi_v<float>;
    messageText =
        "\nTROV_BACKGROUND_ROTATE=\"" + formatFloats(std::array{-axis.x, -axis.y, -axis.z, -degrees}) + "\"\n\n";
}

jeqGraphicObj* jeqViewer::frameRateText() const {
    // Looked up by name each time instead of being kept, so nothing dangles after DeleteObject()
    // or Clear().
    return GetObjectByName(frameRateName);
}

void jeqViewer::ToggleFrameRate() {
    // Creating and deleting both move currentObject_, and showing the rate shouldn't change what
    // the user works on.
    jeqGraphicObj* const current = currentObject_;
    if (frameRateText()) {
        DeleteObject(frameRateName);
    } else if (currentViewport_ && CreateObject(frameRateName)) {
        currentViewport_->AddObject(frameRateName);
        // 0 adds no measurement but writes the text at once from the times gathered so far.
        noteFrameTime(0);
    }
    currentObject_ = current;
    MarkDirty();
    Redraw();
}

// The text shows with the next frame.
void jeqViewer::noteFrameTime(float milliseconds) {
    if (milliseconds > 0)
        frameTimes_.push_back(milliseconds);
    if (frameTimes_.size() > framesMeasured)
        frameTimes_.pop_front();
    jeqGraphicObj* const object = frameRateText();
    if (!object || frameTimes_.empty())
        return;
    // The mean over the last frames, at most framesMeasured of them: six of 20 ms give 1000 * 6 /
    // 120 = 50.0. The sum can't be 0, because only positive times are stored.
    float sum = 0;
    for (const float time : frameTimes_)
        sum += time;
    char text[16];
    // The limit of 999.9 keeps the text at six characters, well within the buffer.
    std::snprintf(text, sizeof text, "%6.1f", std::min(1000 * static_cast<float>(frameTimes_.size()) / sum, 999.9f));
    object->SetText2D(0.02f, 0.95f, 0.05f, text);
}

// The scene for the left or right eye (1, 2), or for both side by side (3, 4 with the eyes exchanged).
bool jeqViewer::drawStereo() {
    // The first viewport draws the scene for both eyes; the second just lends its rectangle, and
    // its own view and objects play no part.
    Viewport* first = GetViewportByNumber(viewportOrder_[0]);
    const Viewport* second = GetViewportByNumber(viewportOrder_[1]);
    if (!first)
        return true;
    fitIfDue(*first);
    // The eye moves sideways by eyeSeparation_, to the left for -1 and to the right for 1, so the
    // two stand twice that far apart.
    const auto drawFor = [&](float side) {
        first->SetArrayParameter(viewportParameter::eyePoint,
                                 std::array{side * eyeSeparation_, 0.f, eyeDistance_}.data());
        return first->Draw(*graphics_);
    };
    std::array<float, 4> own;
    // Copied out, since the rectangle is about to be replaced and the original must be put back.
    std::copy_n(first->GetParameterPointer(viewportParameter::rectangle), 4, own.begin());
    bool good = drawFor(stereoMode_ == 1 || stereoMode_ == 3 ? -1.f : 1.f);
    if (stereoMode_ >= 3 && second) {
        first->SetArrayParameter(viewportParameter::rectangle,
                                 second->GetParameterPointer(viewportParameter::rectangle));
        good = drawFor(stereoMode_ == 3 ? 1.f : -1.f) && good;
        first->SetArrayParameter(viewportParameter::rectangle, own.data());
    }
    // The eye returns to the middle for whatever uses this viewport next. It is marked dirty
    // because its last drawing was for one eye only, possibly in the other pane.
    first->SetArrayParameter(viewportParameter::eyePoint, std::array{0.f, 0.f, eyeDistance_}.data());
    first->SetIntParameter(viewportParameter::dirty, 1);
    return good;
}

void jeqViewer::afterDrawing() {
    if (currentViewport_ && currentViewport_->GetIntParameter(viewportParameter::viewChanged)) {
        if (viewChangedCallback)
            viewChangedCallback();
        // Cleared after the callback, so a change of view that the callback itself makes doesn't
        // lead to another call.
        currentViewport_->SetIntParameter(viewportParameter::viewChanged, 0);
    }
    // One answer for each request. The flag falls before the command is sent, and stays up as long
    // as there is no socket to write to.
    if (respondAfterUpdate_ && socket_->HasWriteSocket()) {
        respondAfterUpdate_ = false;
        socket_->SendCommand(ViewerCommand::UPDATE_DONE);
    }
}

bool jeqViewer::DrawWith(Graphics& other) {
    Graphics* before = std::exchange(graphics_, &other);
    const bool held = std::exchange(holdDrawing_, false);
    // Keeps drawFrame() from choosing the simplified scene for a picture that is ordered during a
    // movement.
    const bool wasMoving = std::exchange(moving_, false);
    const int logo = logoState_;
    // Besides choosing the logo for the background, this marks the viewports dirty. Without that,
    // drawFrame() would find nothing to do right after the window was drawn.
    SetLogo(logo, other.settings.whiteToBlack);
    const auto showFrameRate = [this](bool on) {
        if (jeqGraphicObj* text = frameRateText())
            text->SetIntAttribute(objectAttribute::visibility, on);
    };
    showFrameRate(false);
    bool drawn = false;
    // Large pictures can exhaust the memory. Catching that here lets the window's back end, the
    // flags and the logo be restored below, and the caller gets false.
    try {
        drawn = drawFrame();
    } catch (const std::bad_alloc&) {
        other.Abort();
        Report(ViewerHost::Message::error, "Viewer Out of Memory\n");
    }
    moving_ = wasMoving;
    holdDrawing_ = held;
    graphics_ = before;
    showFrameRate(true);
    // Marks the viewports again, so that the next Redraw() brings the window up to date.
    SetLogo(logo);
    return drawn;
}

std::vector<PickHit> jeqViewer::Pick(int x0, int y0, int x1, int y1, bool faces) {
    if (!currentViewport_)
        return {};
    // The corners may come in any order. The objects are drawn as usual, but into a back end that
    // gathers hits within the rectangle instead of making pixels.
    GraphicsPick pick(graphics_->settings, {std::min(x0, x1), std::min(y0, y1), std::max(x0, x1), std::max(y0, y1)},
                      faces);
    currentViewport_->DrawObjects(pick);
    currentViewport_->SetupView(pick); // hits are told in the scene's coordinates
    return pick.hits();
}

std::vector<PickHit> jeqViewer::PickAt(int x, int y) {
    Viewport* const pointed = ViewportAt(x, y);
    if (!pointed)
        return {};
    // Labels and the like lie over the scene, so they are asked first and hide what is behind
    // them.
    if (const jeqGraphicObj* overlay = pointed->OverlayAt(graphics_->settings, x, y))
        return {{0, overlay->objectId(), -1, {}, true}};
    // Exchanged directly, not through SetCurrentViewport(), so the host hears nothing and the
    // current object stays.
    Viewport* const current = std::exchange(currentViewport_, pointed);
    std::vector<PickHit> hits = Pick(x - 1, y - 1, x + 1, y + 1);
    // The first try covers 3 by 3 pixels, so an exact hit wins over its neighbours. Only if that
    // finds nothing does the search widen, to 4 pixels each way at a pixelScale of 1.
    if (const auto reach = static_cast<int>(4 * graphics_->settings.pixelScale); hits.empty())
        hits = Pick(x - reach, y - reach, x + reach, y + reach);
    currentViewport_ = current;
    return hits;
}

int jeqViewer::PickTriad(int x, int y) {
    if (!currentViewport_ || !currentViewport_->GetIntParameter(viewportParameter::axisVisible))
        return 0;
    GraphicsPick pick(graphics_->settings, {x - 1, y - 1, x + 1, y + 1}, false);
    // The view must be set up before the triad is drawn, since it turns with the scene. The result
    // is 0 if the triad is hidden or missed.
    currentViewport_->SetupView(pick);
    currentViewport_->DrawTriad(pick);
    const auto hits = pick.hits();
    return hits.empty() ? 0 : hits.front().element;
}

namespace {

// Objects that look black and solid, whatever they are like, for as long as this lives.
class BlackObjects {
  public:
    BlackObjects() = default;
    // A copy would put the old values back a second time, perhaps over later changes.
    BlackObjects(const BlackObjects&) = delete;
    ~BlackObjects() {
        for (const Kept& kept : kept_) {
            for (size_t i = 0; i < changes.size(); ++i)
                kept.object->SetIntAttribute(changes[i].first, kept.values[i]);
            kept.object->SetArrayAttribute(objectAttribute::faceColour, kept.colour.data());
        }
    }
    void add(jeqGraphicObj& object) {
        // An object must be added once only. A second time its black look would be noted as its
        // own, and the destructor, which goes through the list in order, would leave it black.
        Kept& kept = kept_.emplace_back(&object);
        kept.colour = object.attributes().faceColour;
        for (size_t i = 0; i < changes.size(); ++i) {
            // The old value is read before it is replaced, and kept at the same index as its entry
            // in changes, which the destructor relies on.
            kept.values[i] = object.GetIntAttribute(changes[i].first);
            object.SetIntAttribute(changes[i].first, changes[i].second);
        }
        object.SetArrayAttribute(objectAttribute::faceColour, std::array{0.f, 0.f, 0.f}.data());
    }

  private:
    static constexpr std::array<std::pair<unsigned, int>, 5> changes{{{objectAttribute::transparent, 0},
                                                                      {objectAttribute::lighting, 0},
                                                                      {objectAttribute::faces, 1},
                                                                      {objectAttribute::visibility, 1},
                                                                      {objectAttribute::lines, 0}}};
    struct Kept {
        jeqGraphicObj* object;
        std::array<int, changes.size()> values{};
        std::array<float, 3> colour{};
    };
    std::vector<Kept> kept_;
};

double countBlackPixels(const QImage& picture) {
    double sum = 0;
    for (int y = 0; y < picture.height(); ++y)
        for (const Rgba c :
             std::span(reinterpret_cast<const Rgba*>(picture.constScanLine(y)), static_cast<size_t>(picture.width())))
            sum += 255 - c.r;
    return sum / 255;
}

} // namespace

float jeqViewer::ProjectedArea(Vec3f direction, const std::vector<std::string>& names) {
    if (!currentViewport_)
        return 0;
    // Declared before black and therefore destroyed after it: the objects have their own look back
    // before drawing is allowed again.
    const Hold hold(*this);
    // A viewport of its own leaves the user's views alone.
    Viewport probe(*this, "");
    probe.SetArrayParameter(viewportParameter::rectangle, std::array{0.f, 0.f, 1.f, 1.f}.data());
    for (const unsigned furniture : {viewportParameter::axisVisible, viewportParameter::rulerVisible})
        probe.SetIntParameter(furniture, 0);
    BlackObjects black;
    const auto add = [&](jeqGraphicObj* object) {
        black.add(*object);
        probe.AddObject(object->name());
    };
    // No names means what the current viewport shows, without decorations. Named objects are taken
    // even if their visibility is off, since BlackObjects switches it on.
    if (names.empty()) {
        for (jeqGraphicObj* object : currentViewport_->objects())
            if (object->IsShown() && !object->IsDecoration())
                add(object);
    } else {
        // Contains() guards against names given twice, which BlackObjects couldn't undo.
        for (const std::string& name : names)
            if (jeqGraphicObj* object = GetObjectByName(name); object && !probe.Contains(name))
                add(object);
    }

    float area = 0;
    GraphicsSettings settings;
    settings.width = settings.height = 1000;
    settings.background1 = settings.background2 = {1, 1, 1};
    GraphicsZeltRaster raster(settings);
    // LookAt() works on the current viewport, so the probe takes that role for a time. Both
    // pointers must be put back before the probe and the raster go out of scope.
    Viewport* viewportBefore = std::exchange(currentViewport_, &probe);
    Graphics* graphicsBefore = std::exchange(graphics_, &raster);
    // Looking from the origin to the point direction gives the direction of view; where the eye
    // stands doesn't matter, as the view is fitted afterwards. A zero vector keeps the probe's
    // initial view.
    if (direction != Vec3f{})
        LookAt({0, 0, 0}, direction, {0, 0, 1}, 1);
    // Fitting comes before the drawing and settles the scale that the area is worked out from. If
    // there is nothing to fit, the area stays 0.
    if (probe.FitToObjects() && raster.BeginFrame() && probe.Draw(raster)) {
        // Two units of the view lie across the picture.
        const double unitsPerPixel = 2.0 / raster.GetImage().width() / probe.view().scale;
        // At a scale of 0.5 a pixel is 2 / 1000 / 0.5 = 0.004 units wide, so 250000 black pixels
        // make an area of 4.
        area = static_cast<float>(countBlackPixels(raster.GetImage()) * unitsPerPixel * unitsPerPixel);
    }
    currentViewport_ = viewportBefore;
    graphics_ = graphicsBefore;
    MarkDirty();
    return area;
}

void jeqViewer::PollLevelOfDetail() {
    if (IsWriting() || (host_ && holdDrawing_)) // what a burst of changes brings may go with it
        return;
    // At most one object is simplified at a time. Its id is kept rather than a pointer, so one
    // that was deleted meanwhile is simply not found and the next may start.
    if (const jeqGraphicObj* busy = GetObjectById(simplifying_);
        busy && busy->geometry() && busy->geometry()->IsSimplifying())
        return;
    simplifying_ = -1;
    // Objects that are gone, have no data or don't start drop out of the queue, and the search
    // goes on until one starts or the queue is empty.
    while (!simplifyNext_.empty() && simplifying_ < 0) {
        const int id = simplifyNext_.front();
        simplifyNext_.pop_front();
        if (jeqGraphicObj* object = GetObjectById(id);
            object && object->geometry() && object->geometry()->StartSimplifying(lodError_))
            simplifying_ = id;
    }
}

// --- Messages ---

void jeqViewer::Report(ViewerHost::Message kind, const std::string& text) {
    if (messages_.size() < 20) // a damaged stream would bring thousands
        messages_.emplace_back(kind, text);
    // While a command is read or a picture is written, messages wait in the list, and somebody has
    // to call showMessages() later.
    if (!readingCommand_ && !IsWriting())
        showMessages();
}

void jeqViewer::showMessages() {
    // The list is emptied before the first message is shown, so one that is reported meanwhile
    // goes into a fresh list and doesn't disturb this loop. Without a host the text goes to stderr
    // as an argument, not as the format, so percent signs in it do no harm.
    for (const auto& [kind, text] : std::exchange(messages_, {}))
        if (host_)
            host_->ShowMessage(kind, text);
        else
            std::fprintf(stderr, text.ends_with('\n') ? "%s" : "%s\n", text.c_str());
}
