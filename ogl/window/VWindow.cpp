/*
 * Turns keys, mouse, wheel and 3-D mouse into changes of the view, the objects and the settings of
 * a viewer. A mouse press picks an action from the bindings; moves and the release then carry it
 * through begin, drag and end, or through click when the mouse hardly moved. Drags and zooms are
 * scaled by the area of the viewport, which has to be stored before them. The old view is
 * remembered before a change so that it can be undone, and larger changes glide to their goal.
 * Events can be recorded and are replayed through the same handlers.
 */
#include "ogl/window/VWindow.h"

#include "ogl/core/Graphics.h"
#include "yol/Utilities/InputFile.h"

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <thread>

using namespace std::chrono;

namespace {

constexpr int clickPixels = 20, clickMilliseconds = 300; // less than both is no drag
// A left click this soon after the window became active does no more than activate it: MousePress
// notes that and MouseRelease then drops the click.
constexpr int activationMilliseconds = 100;
constexpr auto glideTime = milliseconds(250);

// The steady clock isn't moved by changes of the system time. Its values serve only for
// differences.
int64_t now() {
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// "picture-2.png" when "picture.png" is there.
std::string findFreeName(const std::filesystem::path& wanted) {
    std::filesystem::path name = wanted;
    // The number is added to the wanted name, not to the last one tried, so "a-2.png" is followed
    // by "a-3.png" and not by "a-2-3.png".
    for (int number = 2; std::filesystem::exists(name); ++number)
        name.replace_filename(wanted.stem().string() + '-' + std::to_string(number) + wanted.extension().string());
    return name.string();
}

// Larger above 0, smaller below it.
float factorOf(float steps) {
    // Steps forth and back cancel each other: 0.25 gives 1.25 and -0.25 gives 0.8. The factor
    // stays above zero however large the step is.
    return steps >= 0 ? 1 + steps : 1 / (1 - steps);
}

bool isRotation(VWindow::Action action) {
    using enum VWindow::Action;
    return action == rotate || action == roll || action == pitch || action == yaw;
}

// The way a view goes to another one: straight, the rotation on the shorter side.
Transform between(const Transform& a, const Transform& b, float share) {
    const auto mix = [share](float x, float y) { return x + (y - x) * share; };
    Transform view = a;
    // The scale grows by equal factors, not equal amounts, so that the zoom looks even: from 1 to
    // 4 it is 2 at half the way. Neither scale may be zero.
    view.scale = a.scale * std::pow(b.scale / a.scale, share);
    for (size_t i = 0; i < 3; ++i) {
        view.pan[i] = mix(a.pan[i], b.pan[i]);
        view.pivot[i] = mix(a.pivot[i], b.pivot[i]);
    }
    const auto &p = a.rotation.values(), &q = b.rotation.values();
    // The quaternions q and -q are the same rotation. A negative cosine tells that q itself would
    // lead the long way round, and then -q is mixed in.
    float cosine = 0;
    for (size_t i = 0; i < 4; ++i)
        cosine += p[i] * q[i];
    std::array<float, 4> r;
    float length = 0;
    for (size_t i = 0; i < 4; ++i) {
        r[i] = mix(p[i], cosine < 0 ? -q[i] : q[i]);
        length += r[i] * r[i];
    }
    // A mix of unit quaternions is shorter than 1 and has to be stretched again. For p and q at a
    // right angle the squared length is 0.5 at half the way. If next to nothing is left, the
    // rotation of `a` stays.
    if (length > 1e-6f) {
        length = std::sqrt(length);
        view.rotation.Set(r[0] / length, r[1] / length, r[2] / length, r[3] / length);
    }
    return view;
}

} // namespace

// --- Keys

struct VWindow::HotKey {
    // Codes below 32 are control characters, so 3 is ctrl-C. Printable keys are their character
    // codes, which tells 'a' from 'A'.
    int key;
    const char* help; // null: not listed
    void (*press)(VWindow&);
    bool (*available)(const jeqViewer&) = nullptr; // null: always
};

const std::vector<VWindow::HotKey>& VWindow::hotKeys() {
    // Apart from escape these equal Qt's codes for the keys, which lie above those of all
    // characters.
    constexpr int escape = 27, home = 0x01000010, leftKey = 0x01000012, up = 0x01000013, rightKey = 0x01000014,
                  down = 0x01000015, pageUp = 0x01000016, pageDown = 0x01000017;
    // In a viewer whose host asks for output names these settings are the host's.
    static const auto ownsOutput = [](const jeqViewer& v) {
        return !v.GetIntParameter(viewerParameter::askOutputName);
    };
    static const auto ownsProcess = [](const jeqViewer& v) {
        return ownsOutput(v) && v.GetIntParameter(viewerParameter::socketDriven) &&
               !v.GetIntParameter(viewerParameter::inputIsSocket);
    };
    // Within another program's window, its dialog chooses what is printed and how.
    static const auto choosesOutput = [](const jeqViewer& v) {
        return ownsOutput(v) && v.GetIntParameter(viewerParameter::socketDriven);
    };
    // Static like the other helpers: the lambdas in the table can then use it without a capture
    // and still turn into plain function pointers.
    static const auto setOutput = [](VWindow& w, unsigned parameter, int value) {
        w.viewer_.SetIntParameter(parameter, value, false);
        w.viewer_.ReportOutputFile();
    };
    // The window of another program has no dialog for it, and the name may be that of the last picture that was saved.
    static const auto writePicture = [](VWindow& w, bool ofScreen) {
        if (w.viewer_.GetIntParameter(viewerParameter::socketDriven)) {
            w.viewer_.WriteOutputFile(true, ofScreen);
            return;
        }
        // The name is changed in the settings themselves, where the writer finds it, and put back
        // afterwards. So pictures in a row become "picture-2.png" and "picture-3.png" rather than
        // "picture-2-3.png". The message needs the changed name and is made before that.
        std::string& name = w.viewer_.output().fileName;
        const std::string usual = name;
        name = findFreeName(usual);
        const bool isWritten = w.viewer_.WriteOutputFile(true, ofScreen);
        w.viewer_.messageText = (isWritten ? "\nImage printed to file: " : "\nFailed to print image: ") + name + '\n';
        name = usual;
    };
    // Each object by itself: the same key brings back how they looked.
    static const auto toggleAll = [](VWindow& w, unsigned attribute) {
        for (const auto& [id, object] : w.viewer_.objects())
            if (!object->IsDecoration())
                object->SetIntAttribute(attribute, !object->GetIntAttribute(attribute));
        w.viewer_.MarkDirty();
        w.viewer_.Redraw();
    };
    // The current viewport decides the new state, and `switched` gets it, so that controls outside
    // the viewer can follow.
    static const auto toggle = [](VWindow& w, unsigned parameter) {
        const Viewport* const viewport = w.viewer_.currentViewport();
        if (!viewport)
            return;
        const bool isOn = !viewport->GetIntParameter(parameter);
        w.viewer_.SetViewportParameter(parameter, isOn, true);
        if (w.switched)
            w.switched(parameter, isOn);
    };
    static const auto arrow = [](VWindow& w, float x, float y) {
        // Up and down come as x, left and right as y. Shift alone turns the light by 5 degrees.
        // Otherwise a step is 15 degrees, or 1 with shift and control together; control alone
        // makes up and down roll the scene.
        if (w.modifiers_ == shift)
            return w.turnLight(-5 * y, -5 * x);
        w.viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
        const float step = w.modifiers_ == (shift | control) ? 1 : 15;
        if (w.modifiers_ == control && x != 0)
            w.rotateBy(0, 0, step * x);
        else
            w.rotateBy(step * x, step * y, 0);
    };
    static const auto zoom = [](VWindow& w, float factor) {
        w.viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
        w.viewer_.ModifyTransform(Transform::zoomTowards, 0, 0, 0, factor);
    };
    namespace vp = viewportParameter;
    namespace oa = objectAttribute;
    static const std::vector<HotKey> keys = {
        {1, nullptr, [](VWindow& w) { toggle(w, vp::autoFit); }},
        {2, nullptr,
         [](VWindow& w) {
             for (const auto& viewport : w.viewer_.viewports())
                 viewport->ToggleParameter(vp::showBoundingBoxes);
             w.viewer_.Redraw();
         }},
        {3, "copy viewer image to clipboard", [](VWindow& w) { w.CopyImage(); }},
        {4, nullptr, [](VWindow& w) { w.saveState("viewer.wqs"); }, ownsOutput},
        {5, nullptr, [](VWindow& w) { w.runTiming(); }, ownsOutput},
        {6, nullptr, [](VWindow& w) { w.viewer_.ToggleFrameRate(); }},
        {7, nullptr,
         [](VWindow& w) {
             // The mode is counted here and not read from the objects, so they all get the same
             // one even if they differed before.
             w.polygonMode_ = (w.polygonMode_ + 1) % 3;
             w.viewer_.SetAllObjectsAttribute(oa::polygonMode, w.polygonMode_, true);
         }},
        {11, nullptr, [](VWindow& w) { w.modifiers_& shift ? w.StopEventRecording() : w.StartEventRecording(); },
         ownsOutput},
        {12, nullptr,
         [](VWindow& w) {
             w.simplifiedFaces_ = !w.simplifiedFaces_;
             w.viewer_.SetAllObjectsAttribute(oa::useSimplifiedFaces, w.simplifiedFaces_, true);
         }},
        {14, nullptr,
         [](VWindow& w) {
             Graphics::NormalsMode& mode = w.viewer_.graphics().normalsMode;
             mode = static_cast<Graphics::NormalsMode>((mode + 1) % 3);
             w.viewer_.MarkDirty();
             w.viewer_.Redraw();
         }},
        {16, "with shift: print on paper",
         [](VWindow& w) {
             if (w.modifiers_ & shift)
                 w.viewer_.WriteOutputFile(false, false);
             else
                 toggle(w, vp::showPivot2);
         }},
        {19, nullptr, [](VWindow& w) { w.viewer_.ToggleParameter(viewerParameter::syncViewports, true); }},
        {20, nullptr, [](VWindow& w) { w.viewer_.ShowBackgroundRotation(); }, ownsOutput},
        {escape, "exit viewer", [](VWindow& w) { w.Quit(); }, ownsProcess},
        {'?', nullptr, [](VWindow& w) { w.viewer_.messageText = w.describeHotKeys(); }},
        {'a', "toggle axis visibility", [](VWindow& w) { toggle(w, vp::axisVisible); }},
        {'A', "toggle print antialias",
         [](VWindow& w) { setOutput(w, viewerParameter::antialias, !w.viewer_.output().antialias); }, choosesOutput},
        {'b', "toggle viewport border visibility", [](VWindow& w) { toggle(w, vp::borderVisible); }},
        {'B', "toggle double buffering",
         [](VWindow& w) { w.viewer_.ToggleParameter(viewerParameter::doubleBuffering, true); }, ownsOutput},
        {'c', "center graphic object in window",
         [](VWindow& w) { w.change([&] { w.viewer_.SetViewportParameter(vp::fitView, 1, false); }); }},
        {'e', "edit objects", [](VWindow& w) { w.EditObjects(); },
         [](const jeqViewer& v) { return v.GetIntParameter(viewerParameter::socketDriven) != 0; }},
        {'f', "toggle face visibility", [](VWindow& w) { toggleAll(w, oa::faces); }},
        {'F', "toggle face transparency", [](VWindow& w) { toggleAll(w, oa::transparent); }},
        {'g', "toggle ruler visibility", [](VWindow& w) { toggle(w, vp::rulerVisible); }},
        {'i', "toggle line visibility", [](VWindow& w) { toggleAll(w, oa::lines); }},
        {'k', "set colour mode of image output file",
         [](VWindow& w) { setOutput(w, viewerParameter::colourMode, w.viewer_.output().colourMode + 1); },
         choosesOutput},
        {'l', "toggle lighting", [](VWindow& w) { toggleAll(w, oa::lighting); }},
        {'L', "toggle specular visibility", [](VWindow& w) { toggleAll(w, oa::specular); }},
        {'m', "toggle smooth shading",
         [](VWindow& w) {
             toggleAll(w, oa::smoothFaces);
             toggleAll(w, oa::smoothLines);
         }},
        {'M', "toggle texture maps", [](VWindow& w) { toggleAll(w, oa::drawTexture); }},
        {'n', "toggle projection between orthographic and perspective",
         [](VWindow& w) { toggle(w, vp::orthographic); }},
        {'N', "toggle shadow", [](VWindow& w) { toggle(w, vp::shadow); }},
        {'o', "toggle overlay visibility", [](VWindow& w) { toggleAll(w, oa::overlay); }},
        {'p', "generate image output file", [](VWindow& w) { writePicture(w, false); }},
        {'P', "generate image output file from screen capture", [](VWindow& w) { writePicture(w, true); }},
        {'Q', "set lossy raster image quality factor",
         [](VWindow& w) {
             // Steps of 5 up to 100, then again from 50. The key does nothing unless the output
             // name ends with ".jpg".
             const int quality = w.viewer_.output().jpegQuality + 5;
             if (w.viewer_.output().fileName.ends_with(".jpg"))
                 setOutput(w, viewerParameter::jpegQuality, quality > 100 ? 50 : quality);
         },
         choosesOutput},
        {'r', "reset view",
         [](VWindow& w) {
             w.lookAlong({{135, -35.26439f, -30}});
         }},
        {'R', "reverse video", [](VWindow& w) { w.viewer_.ToggleParameter(viewerParameter::backGroundColor, true); }},
        {'s', "set normal/sparse/auto-sparse drawing mode",
         [](VWindow& w) {
             const int mode = w.viewer_.GetIntParameter(viewerParameter::outlineMode);
             w.viewer_.SetIntParameter(viewerParameter::outlineMode, (mode + 1) % 3, true);
         }},
        {'S', "set raster image output file scale factor",
         [](VWindow& w) {
             // Doubles from 100 to 200 and 400 percent, then starts again at 100.
             const int percent = 2 * w.viewer_.output().scaleFactor;
             setOutput(w, viewerParameter::scaleFactor, percent > 400 ? 100 : percent);
         },
         choosesOutput},
        {'t', "set type of image output file",
         [](VWindow& w) {
             ViewerOutputSettings& output = w.viewer_.output();
             output.rasterWidth = output.rasterHeight = -1;
             setOutput(w, viewerParameter::outputType, output.type + 1);
         },
         choosesOutput},
        {'u', "undo transformation", [](VWindow& w) { w.viewer_.ModifyTransform(Transform::undoView, 0, 0, 0, 0); }},
        {'U', "redo transformation", [](VWindow& w) { w.viewer_.ModifyTransform(Transform::redoView, 0, 0, 0, 0); }},
        {'v', "toggle vertex visibility", [](VWindow& w) { toggleAll(w, oa::vertices); }},
        {'V', "toggle volume visibility", [](VWindow& w) { toggleAll(w, oa::volume); }},
        {'w', "cycle through viewport layouts",
         [](VWindow& w) { w.arrange(w.viewer_.GetIntParameter(viewerParameter::viewportLayout) % 8 + 1, false); }},
        {'W', "toggle current viewport fullscreen",
         [](VWindow& w) {
             w.arrange(w.viewer_.GetIntParameter(viewerParameter::viewportLayout),
                       !w.viewer_.GetIntParameter(viewerParameter::maximizeViewport));
         }},
        {'x', "set view towards +x axis",
         [](VWindow& w) {
             w.lookAlong({{90, -90, 0}});
         }},
        {'X', "set view towards -x axis",
         [](VWindow& w) {
             w.lookAlong({{90, 90, 0}});
         }},
        {'y', "set view towards +y axis",
         [](VWindow& w) {
             w.lookAlong({{0, 180, 0}});
         }},
        {'Y', "set view towards -y axis", [](VWindow& w) { w.lookAlong({}); }},
        {'z', "set view towards +z axis",
         [](VWindow& w) {
             w.lookAlong({{90, 0, 0}});
         }},
        {'Z', "set view towards -z axis",
         [](VWindow& w) {
             w.lookAlong({{90, 180, 0}});
         }},
        {leftKey, nullptr, [](VWindow& w) { arrow(w, 0, -1); }},
        {rightKey, nullptr, [](VWindow& w) { arrow(w, 0, 1); }},
        {up, nullptr, [](VWindow& w) { arrow(w, -1, 0); }},
        {down, nullptr, [](VWindow& w) { arrow(w, 1, 0); }},
        {home, nullptr,
         [](VWindow& w) {
             const float fromTheEye[2] = {90, 90};
             if (w.modifiers_ == shift || w.modifiers_ == control)
                 w.viewer_.currentViewport()->SetArrayParameter(vp::lightAngles,
                                                                w.modifiers_ == shift ? fromTheEye : nullptr);
             w.viewer_.Redraw();
         }},
        {pageUp, nullptr, [](VWindow& w) { zoom(w, 0.9f); }},
        {pageDown, nullptr, [](VWindow& w) { zoom(w, 1.1f); }},
        {'+', nullptr, [](VWindow& w) { w.viewer_.ModifyTransform(Transform::panBy, 0, 0, 0.01f, 0); }},
        {'-', nullptr, [](VWindow& w) { w.viewer_.ModifyTransform(Transform::panBy, 0, 0, -0.01f, 0); }},
    };
    return keys;
}

void VWindow::arrange(int layout, bool maximized) {
    // Where `arranged` is set, it does all the work and the viewer isn't touched here. Otherwise
    // the layout is set only when it differs, so that maximizing alone doesn't lay out the
    // viewports again.
    if (arranged)
        return arranged(layout, maximized);
    if (layout != viewer_.GetIntParameter(viewerParameter::viewportLayout))
        viewer_.SetLayout(layout);
    viewer_.MaximizeViewport(maximized);
}

std::string VWindow::describeHotKeys() const {
    std::string text = "\n   Hot Key Functions (in effect only when mouse pointer is in viewer window)\n";
    for (const HotKey& key : hotKeys()) {
        // Besides keys that don't apply now, this leaves out the arrow and page keys, whose codes
        // wouldn't fit into the character printed below.
        if (!key.help || (key.available && !key.available(viewer_)))
            continue;
        // Escape has to be tested before the other control characters, or it would be listed as
        // "ctrl-[", since 27 + 64 is the code of '['. In the same way 3 becomes "ctrl-C".
        if (key.key == 27)
            text += "\n   esc - ";
        else if (key.key < 32)
            text += std::string("\nctrl-") + static_cast<char>(key.key + 64) + " - ";
        else
            text += std::string("\n     ") + static_cast<char>(key.key) + " - ";
        text += key.help;
    }
    return text + '\n';
}

void VWindow::KeyPress(int key, int modifiers) {
    // Both are stored before the event is recorded, because record() takes them from the members.
    // Keys that are then ignored are recorded too.
    key_ = key;
    modifiers_ = modifiers;
    record(5, -1);
    // No key works while a button is held, so a drag isn't disturbed. The actions may also rely on
    // a current viewport from here on.
    if (pressedButton_ != noButton || !viewer_.currentViewport())
        return;
    viewer_.SetViewportParameter(viewportParameter::showPivot, 0, false);
    viewer_.messageText.clear();
    const auto found = std::ranges::find_if(hotKeys(), [&](const HotKey& hotKey) { return hotKey.key == key; });
    if (found == hotKeys().end() || (found->available && !found->available(viewer_)))
        return;
    found->press(*this);
    // Actions leave their text in messageText, which was cleared above. It is emptied before it is
    // shown, so that it appears once.
    if (!viewer_.messageText.empty())
        ShowText(std::exchange(viewer_.messageText, {}));
    notifyViewChanged();
}

// --- Mouse

VWindow::VWindow(jeqViewer& viewer) : viewer_(viewer) {
    using enum Action;
    // Each entry has the button, the modifiers, the action of a drag and that of a click. A drag
    // with `rotate` may still become yaw, pitch or roll, depending on where the press was.
    bindings_ = {{left, noModifier, rotate, setPivot},
                 {middle, noModifier, zoom, none},
                 {right, noModifier, translate, none},
                 {left, shift, zoomBox, none},
                 {middle, shift, none, zoomIn},
                 {right, shift, none, zoomOut},
                 {left, control, roll, none},
                 {middle, control, moveLight, none},
                 {right, control, none, setPivot},
                 {left, shift | control, moveObject, none},
                 {right, shift | control, none, Action::select}};
    shownAction_ = rotate;
}

VWindow::~VWindow() = default;

void VWindow::SetMouseAction(int button, int modifiers, Action drag, Action click) {
    // The old entry goes first, so that one combination has one binding; findBinding stops at the
    // first match.
    std::erase_if(bindings_, [&](const Binding& b) { return b.button == button && b.modifiers == modifiers; });
    bindings_.push_back({button, modifiers, drag, click});
}

const VWindow::Binding* VWindow::findBinding(int button, int modifiers) const {
    const auto found = std::ranges::find_if(
        bindings_, [&](const Binding& b) { return b.button == button && b.modifiers == modifiers; });
    // Points into bindings_ and so holds only until SetMouseAction changes them. Null means that
    // nothing is bound.
    return found != bindings_.end() ? &*found : nullptr;
}

void VWindow::rememberArea(const Viewport& viewport) {
    // The rectangle has left, top, width and height as fractions of the window. In a window of 800
    // by 600, {0.5, 0, 0.5, 1} gives an area of 400 by 600 pixels that starts at x = 400, with a
    // scale of 400. Width and height are at least 1, because later steps divide by them.
    const float* area = viewport.GetParameterPointer(viewportParameter::rectangle);
    const auto width = static_cast<float>(viewer_.windowWidth()), height = static_cast<float>(viewer_.windowHeight());
    areaX_ = static_cast<int>(area[0] * width);
    areaY_ = static_cast<int>(area[1] * height);
    areaWidth_ = std::max(static_cast<int>(area[2] * width), 1);
    areaHeight_ = std::max(static_cast<int>(area[3] * height), 1);
    scale_ = std::min(areaWidth_, areaHeight_);
}

// In the middle of the viewport the scene turns freely, at its borders about one axis.
VWindow::Action VWindow::zoneAction() const {
    // Both run from -0.5 to 0.5 across the viewport. The circle of radius 0.5 touches its borders,
    // so only the corners lie outside. There (0.48, 0.3) is yaw, (0.3, 0.48) is pitch, and (0.4,
    // 0.4) with a sum of 0.32 is roll.
    const double x = static_cast<double>(at_.x - areaX_) / areaWidth_ - 0.5;
    const double y = static_cast<double>(at_.y - areaY_) / areaHeight_ - 0.5;
    if (x * x + y * y < 0.25)
        return Action::rotate;
    return std::abs(x) > 0.45 ? Action::yaw : std::abs(y) > 0.45 ? Action::pitch : Action::roll;
}

void VWindow::MousePress(Button button, int x, int y, int modifiers) {
    at_ = {x, y};
    modifiers_ = modifiers;
    // The first button keeps its action until it is released; a second one is neither obeyed nor
    // recorded.
    if (pressedButton_ != noButton)
        return;
    record(0, button);
    Viewport* const pressed = viewer_.ViewportAt(x, y);
    if (!pressed)
        return;
    viewer_.SetViewportParameter(viewportParameter::showPivot, 0, false);
    // Has to be found out before the viewport under the mouse becomes the current one. It stops
    // only a left click; a drag that begins with this press works as usual.
    onlyChooses_ = pressed != viewer_.currentViewport() || now() - activationTime_ <= activationMilliseconds;
    viewer_.SetCurrentViewport(pressed);
    rememberArea(*pressed);
    if (viewer_.pickDoneCallback)
        viewer_.pickDoneCallback(viewer_);
    previous_ = pressed_ = at_;
    pressTime_ = now();
    pressedButton_ = button;
    pressedModifiers_ = modifiers;
    dragging_ = false;
    const Binding* binding = findBinding(button, modifiers);
    // The zone is chosen once, here, so a drag that leaves it keeps its axis. This needs the area
    // stored above.
    dragAction_ = !binding ? Action::none : binding->drag == Action::rotate ? zoneAction() : binding->drag;
    if (selecting_ && button == left && modifiers == noModifier && isPressOnDraggable())
        dragAction_ = Action::moveObject;
    ShowAction(shownAction_ = dragAction_);
}

// The cursor and the triad tell what a press would do.
void VWindow::hover() {
    const Viewport* const viewport = viewer_.ViewportAt(at_.x, at_.y);
    const bool hasButtons = viewport && viewport == viewer_.currentViewport() && !selecting_ &&
                            viewport->GetIntParameter(viewportParameter::axisType) == 0;
    const int triadPart = hasButtons ? viewer_.PickTriad(at_.x, at_.y) : 0;
    highlightTriad(triadPart);
    const Binding* binding = findBinding(left, noModifier);
    Action action = binding ? binding->drag : Action::none;
    if (selecting_ || triadPart != 0) {
        action = Action::select;
    } else if (viewport && action == Action::rotate) {
        // The mouse may be over another viewport than the one last pressed, and zoneAction
        // measures within the stored area.
        rememberArea(*viewport);
        action = zoneAction();
    }
    if (action != shownAction_)
        ShowAction(shownAction_ = action);
}

void VWindow::highlightTriad(int part) {
    // Only a change of the part marks the viewport as dirty, so moving about within one part draws
    // nothing.
    if (std::exchange(viewer_.graphics().highlightedTriadPart, part) != part)
        viewer_.SetViewportParameter(viewportParameter::dirty, 1, true);
}

void VWindow::WindowActivated() {
    activationTime_ = now();
}

void VWindow::MouseMove(int x, int y, int modifiers) {
    at_ = {x, y};
    modifiers_ = modifiers;
    record(3, pressedButton_);
    if (pressedButton_ == noButton)
        return hover();
    // Measured from the press, not from the last move. A shift of (12, 15) gives 369, less than
    // 400, and may still be a click; (15, 15) gives 450 and is a drag. After 300 milliseconds any
    // move is a drag. Where no click is bound, the drag starts at once.
    const int dx = x - pressed_.x, dy = y - pressed_.y;
    const Binding* binding = findBinding(pressedButton_, pressedModifiers_);
    const bool mayBeClick = selecting_ || (binding && binding->click != Action::none);
    if (!dragging_ && mayBeClick && dx * dx + dy * dy < clickPixels * clickPixels &&
        now() - pressTime_ < clickMilliseconds)
        return;
    // On the first step previous_ is still the place of the press, so the way covered while it
    // might have been a click isn't lost.
    if (!std::exchange(dragging_, true)) {
        highlightTriad(0);
        begin(dragAction_);
    }
    drag(dragAction_);
    previous_ = at_;
}

void VWindow::MouseRelease(Button button, int x, int y, int modifiers) {
    at_ = {x, y};
    modifiers_ = modifiers;
    // Also true after a press outside all viewports, which left no button pressed.
    if (button != pressedButton_)
        return;
    record(1, button);
    pressedButton_ = noButton;
    const Binding* binding = findBinding(button, pressedModifiers_);
    if (dragging_) {
        end(dragAction_);
    } else if (selecting_ && button == left) {
        click(Action::select);
    } else if (binding && !(onlyChooses_ && button == left)) {
        click(binding->click);
    }
    dragging_ = false;
    ShowAction(shownAction_ = Action::rotate);
    notifyViewChanged();
}

void VWindow::ReleaseAllBut(int held) {
    // `held` has a bit for each button that is still down. This serves for releases that never
    // arrived: a drag ends properly at the last known place, while a mere press is forgotten
    // without its click.
    if (pressedButton_ == noButton || (held & pressedButton_))
        return;
    if (dragging_)
        MouseRelease(static_cast<Button>(pressedButton_), at_.x, at_.y, modifiers_);
    pressedButton_ = noButton; // it was no click
}

void VWindow::MouseDoubleClick(Button button, int x, int y, int modifiers) {
    // The second press counts like any other, so fast clicks each have their effect. It is
    // recorded as a press, too.
    MousePress(button, x, y, modifiers);
}

void VWindow::WheelTurn(float steps, int x, int y, int modifiers) {
    at_ = {x, y};
    modifiers_ = modifiers;
    // Stored before record(), which writes it from the member.
    wheelSteps_ = steps;
    record(4, -1);
    Viewport* const turned = viewer_.ViewportAt(x, y);
    if (pressedButton_ != noButton || !turned)
        return;
    viewer_.SetCurrentViewport(turned);
    rememberArea(*turned);
    viewer_.SetViewportParameter(viewportParameter::showPivot, 0, false);
    setMoving(true);
    viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    // One step turns by 5 degrees or zooms by 1.025, and a step back by 1 / 1.025, which cancels
    // it. With modifiers other than those below the view stays.
    const float angle = -5 * steps;
    if (modifiers == noModifier)
        viewer_.ModifyTransform(Transform::zoomTowards, 0, 0, 0, factorOf(steps * 0.025f));
    else if (modifiers == shift)
        rotateBy(angle, 0, 0);
    else if (modifiers == (shift | control))
        rotateBy(0, angle, 0);
    else if (modifiers == control)
        rotateBy(0, 0, angle);
    setMoving(false);
    notifyViewChanged();
}

// However many reports came while the last picture was drawn, they make one picture.
void VWindow::SpaceMouseMotion(std::span<const SpaceMotion> motions) {
    constexpr int pauseMilliseconds = 200; // between two movements, which are undone one by one
    const auto isAtRest = [](const SpaceMotion& m) { return m.turn == std::array{0, 0, 0} && m.shift == m.turn; };
    // Also true for an empty batch. Reports of rest are dropped before they can add a view to
    // those that can be undone.
    if (std::ranges::all_of(motions, isAtRest))
        return;
    if (now() - spaceMotionTime_ > pauseMilliseconds)
        viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    for (const SpaceMotion& motion : motions) {
        // A report of 250 turns by 2.5 degrees or shifts by 0.025. Along the third axis the same
        // push zooms by 1 / 1.025.
        const auto turn = [&](size_t axis) { return static_cast<float>(motion.turn[axis]) / 100; };
        const auto push = [&](size_t axis) { return static_cast<float>(motion.shift[axis]) / 10000; };
        viewer_.ModifyTransform(Transform::rotate, turn(0), turn(1), 0, 0, false);
        viewer_.ModifyTransform(Transform::rotate, 0, 0, -turn(2), 0, false); // a flat view allows this one
        viewer_.ModifyTransform(Transform::panBy, push(0), push(1), 0, 0, false);
        viewer_.ModifyTransform(Transform::zoomTowards, 0, 0, 0, factorOf(-push(2)), false);
    }
    viewer_.Redraw();
    // Taken after the picture is drawn, so that slow drawing isn't mistaken for a pause between
    // two movements.
    spaceMotionTime_ = now();
}

// --- Actions

void VWindow::setMoving(bool on) {
    // Whoever switches this on has to switch it off again. Only switching off draws, which gives
    // the final picture.
    viewer_.SetIntParameter(viewerParameter::moving, on, false);
    if (!on)
        viewer_.Redraw();
}

void VWindow::notifyViewChanged() {
    Viewport* const viewport = viewer_.currentViewport();
    if (!viewport || !viewport->GetIntParameter(viewportParameter::viewChanged))
        return;
    // Cleared before the callback, so that a change made within it isn't lost but reported the
    // next time.
    viewport->SetIntParameter(viewportParameter::viewChanged, 0);
    if (viewer_.viewChangedCallback)
        viewer_.viewChangedCallback();
}

bool VWindow::isPressOnDraggable() {
    if (!isDraggable)
        return false;
    const std::vector<PickHit> hits = viewer_.PickAt(pressed_.x, pressed_.y);
    const jeqGraphicObj* const object = hits.empty() ? nullptr : viewer_.GetObjectById(hits.front().objectId);
    return object && isDraggable(*object);
}

void VWindow::beginObjectDrag() {
    const std::vector<PickHit> hits = viewer_.PickAt(pressed_.x, pressed_.y);
    held_ = hits.empty() ? std::nullopt : std::optional(hits.front());
    const jeqGraphicObj* const object = held_ ? viewer_.GetObjectById(held_->objectId) : nullptr;
    // The object is kept by name and looked up again at each step. One that vanishes during the
    // drag is then simply not found.
    heldName_ = object ? object->name() : std::string();
    notifyHeld(true);
}

void VWindow::notifyHeld(bool started) {
    // Without a hit nothing is reported, neither at the start nor at the end of the drag.
    if (held_ && viewer_.objectPickedCallback)
        viewer_.objectPickedCallback(heldName_, started);
}

// In units of half the viewport's smaller side.
void VWindow::dragOverlay(float x, float y) {
    jeqGraphicObj* const object = viewer_.GetObjectByName(heldName_);
    if (!object)
        return;
    const float* shift = object->GetAttributePointer(objectAttribute::offsetTrans);
    // x and y are fractions of the whole smaller side, hence the factor 2: 100 pixels at a scale
    // of 400 are 0.25 and move the overlay by 0.5. Its depth stays.
    const float moved[3] = {shift[0] + 2 * x, shift[1] + 2 * y, shift[2]};
    viewer_.SetObjectArrayAttribute(objectAttribute::offsetTrans, moved, true, object);
}

void VWindow::endObjectDrag() {
    notifyHeld(false);
    const jeqGraphicObj* const object = viewer_.GetObjectByName(heldName_);
    // Only overlays report where they ended; for other objects dragObject has told each step.
    if (!held_ || !held_->isOverlay || !object || !overlayDragged)
        return;
    const QRectF area = viewer_.currentViewport()->OverlayArea(viewer_.graphics().settings, *object);
    overlayDragged(heldName_, area.x(), area.y());
}

// The held point follows the mouse in its own depth, or comes as near to it in the picture as the axis lets it.
void VWindow::dragObject() {
    if (!held_)
        return;
    // A separate Graphics that serves only for its projection, so the one that draws keeps its
    // state.
    Graphics view(viewer_.graphics().settings);
    viewer_.currentViewport()->SetupView(view);
    const auto x = static_cast<float>(at_.x), y = static_cast<float>(at_.y);
    Vec3f window, to, before;
    // The held point gives the depth, and the mouse at this depth gives the place to go to. The
    // mouse at depth 0 gives a nearer point on the same line of sight, from which the direction of
    // view follows. If one of them can't be found, this step is left out.
    if (!view.Project(held_->point, window) || !view.UnProject({x, y, window.z}, to) ||
        !view.UnProject({x, y, 0}, before))
        return;
    // Without the copy's scale: that is about the object's middle, which moves along.
    const auto inCopy = [this](Vec3f direction) { return normalised(held_->copy.transformDirection(direction)); };
    Vec3f step = to - held_->point;
    if (dragAxis) {
        constexpr float leastSeen = 0.1f; // of an axis that points at the user
        const Vec3f axis = inCopy(*dragAxis);
        const float hidden = dot(axis, normalised(to - before));
        // The more the axis points along the line of sight, the shorter it looks and the farther
        // the point must go to keep up with the mouse. With the axis at 60 degrees to it, `hidden`
        // is 0.5 and the way is divided by 0.75. The least divisor of 0.1 prevents a division by
        // zero and huge jumps.
        step = dot(step, axis) / std::max(1 - hidden * hidden, leastSeen) * axis;
    }
    // Moves on even where the object itself isn't moved here, so that the next step is again the
    // difference to the last one.
    held_->point = held_->point + step;
    if (jeqGraphicObj* const object = dragMovesObject ? viewer_.GetObjectByName(heldName_) : nullptr) {
        const float* shift = object->GetAttributePointer(objectAttribute::offsetTrans);
        const float moved[3] = {shift[0] + step.x, shift[1] + step.y, shift[2] + step.z};
        viewer_.SetObjectArrayAttribute(objectAttribute::offsetTrans, moved, true, object);
    }
    // Reported along the axes of the held copy, whereas the object's shift above uses the step as
    // it is.
    if (dragged)
        dragged(heldName_, {dot(step, inCopy({1, 0, 0})), dot(step, inCopy({0, 1, 0})), dot(step, inCopy({0, 0, 1}))});
}

void VWindow::begin(Action action) {
    using enum Action;
    // The view is remembered once for the whole drag, so a single undo takes all of it back.
    if (isRotation(action) || action == zoom || action == translate) {
        setMoving(true);
        viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    } else if (action == moveObject) {
        beginObjectDrag();
    }
}

void VWindow::drag(Action action) {
    using enum Action;
    const auto scale = static_cast<float>(scale_);
    // The way since the last move as a share of the smaller side: 100 pixels at a scale of 400 are
    // 0.25, which turns by 90 degrees. A drag across the whole side is a full turn.
    const float x = static_cast<float>(at_.x - previous_.x) / scale,
                y = static_cast<float>(at_.y - previous_.y) / scale;
    switch (action) {
    case rotate:
        return rotateBy(-360 * y, 360 * x, 0);
    case roll:
        return rotateBy(0, 0, -360 * y);
    case pitch:
        return rotateBy(-360 * y, 0, 0);
    case yaw:
        return rotateBy(0, 360 * x, 0);
    case zoom:
        return viewer_.ModifyTransform(Transform::zoomTowards, 0, 0, 0, factorOf(7 * y));
    case translate:
        return viewer_.ModifyTransform(Transform::panBy, x, y, 0, 0);
    case moveLight:
        return turnLight(-180 * x, 180 * y);
    case zoomBox:
        // One corner stays where the press was; the other can't leave the viewport. With an area
        // of 400 pixels from x = 400 its last column is 799.
        rubberBand_ = {pressed_.x, pressed_.y, std::clamp(at_.x, areaX_, areaX_ + areaWidth_ - 1),
                       std::clamp(at_.y, areaY_, areaY_ + areaHeight_ - 1)};
        return RubberBandChanged();
    case moveObject:
        // Without a hit dragObject is called as well, and returns at once.
        return held_ && held_->isOverlay ? dragOverlay(x, y) : dragObject();
    default:
        return;
    }
}

void VWindow::end(Action action) {
    using enum Action;
    if (isRotation(action) || action == zoom || action == translate)
        setMoving(false);
    else if (action == zoomBox)
        endZoomBox();
    else if (action == moveObject)
        endObjectDrag();
}

void VWindow::click(Action action) {
    using enum Action;
    switch (action) {
    case zoomIn:
        // About the square root of 2, so two clicks double the size. zoomOut has the inverse, and
        // one of each leads back.
        return zoomAtCursor(1.414214f);
    case zoomOut:
        return zoomAtCursor(0.7071065f);
    case setPivot:
        // The triad comes first: a click on one of its parts never sets the pivot, even if there
        // is an object behind.
        if (!clickTriad())
            centrePick();
        return;
    case select:
        if (selected)
            selected(viewer_.PickAt(at_.x, at_.y), modifiers_);
        return;
    default:
        return;
    }
}

void VWindow::rotateBy(float x, float y, float z) {
    viewer_.ModifyTransform(Transform::rotate, x, y, z, 0);
}

void VWindow::turnLight(float x, float y) {
    // Needs a current viewport. Both ways here have one: a drag begins with a press that sets it,
    // and KeyPress returns early without one.
    Viewport* const viewport = viewer_.currentViewport();
    const float* angles = viewport->GetParameterPointer(viewportParameter::lightAngles);
    const float turned[2] = {angles[0] + x, angles[1] + y};
    viewport->SetArrayParameter(viewportParameter::lightAngles, turned);
    viewer_.Redraw();
}

std::array<float, 2> VWindow::fromMiddle() const {
    const auto scale = static_cast<float>(scale_);
    // With an area of 400 by 600 pixels from (400, 0), the point (700, 600) gives 0.25 and 0.75:
    // along the longer side the values go beyond 0.5.
    return {(static_cast<float>(at_.x - areaX_) - static_cast<float>(areaWidth_) / 2) / scale,
            (static_cast<float>(at_.y - areaY_) - static_cast<float>(areaHeight_) / 2) / scale};
}

// The point of the window stays where it is.
void VWindow::zoomAtCursor(float factor) {
    const auto [x, y] = fromMiddle();
    viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    viewer_.ModifyTransform(Transform::zoomAbout, x, y, 0, factor);
}

void VWindow::endZoomBox() {
    // Taken away before the notice, so that whoever draws the frame finds none and removes it.
    const std::optional<Rectangle> box = std::exchange(rubberBand_, std::nullopt);
    RubberBandChanged();
    // A box without width or height gives no zoom, only the frame goes.
    if (!box || box->x0 == box->x1 || box->y0 == box->y1)
        return;
    const auto width = static_cast<float>(std::abs(box->x1 - box->x0) + 1);
    const auto height = static_cast<float>(std::abs(box->y1 - box->y0) + 1);
    // The smaller ratio wins, so that the whole box stays visible. A box of 100 by 100 pixels in
    // an area of 400 by 600 gives 4 and 6, so the view grows by 4. Very small boxes stop at 50.
    const float factor =
        std::min({static_cast<float>(areaWidth_) / width, static_cast<float>(areaHeight_) / height, 50.f});
    // Half the way from the middle of the viewport to that of the box, in units of the view.
    const auto scale = static_cast<float>(scale_);
    // With an area of 400 pixels from x = 400, a box from 500 to 599 gives (1099 - 800 - 400) / 2
    // / 400, about -0.126. Shifting the view by the opposite brings the box to the middle.
    const float x = static_cast<float>(box->x0 + box->x1 - 2 * areaX_ - areaWidth_) / 2 / scale;
    const float y = static_cast<float>(box->y0 + box->y1 - 2 * areaY_ - areaHeight_) / 2 / scale;
    change([&] {
        // The shift was measured in the view before the zoom, so it has to come first. Then the
        // box is in the middle and the zoom can go about that.
        viewer_.ModifyTransform(Transform::panBy, -x, -y, 0, 0, false);
        viewer_.ModifyTransform(Transform::zoomAbout, 0, 0, 0, factor, false);
    });
}

void VWindow::centrePick() {
    // Looks one pixel to each side as well, so thin lines and small points needn't be hit exactly.
    const std::vector<PickHit> hits = viewer_.Pick(at_.x - 1, at_.y - 1, at_.x + 1, at_.y + 1);
    if (selected)
        selected(hits, modifiers_);
    // `selected` has been told of the empty pick by now; the view and the pivot stay as they were.
    if (hits.empty())
        return;
    const Vec3f point = hits.front().point;
    const auto [x, y] = fromMiddle();
    viewer_.SetViewportParameter(viewportParameter::showPivot, 1, false);
    viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    // First the same picture around the new centre, then the centre glides to the middle.
    viewer_.ModifyTransform(Transform::setCentre, point.x, point.y, point.z, 0, false);
    // This goal has the picked point in the middle, and must be copied before the next call shifts
    // the view. After the shift the point is back under the cursor, which is where the glide
    // begins.
    const Transform middle = viewer_.currentViewport()->view();
    viewer_.ModifyTransform(Transform::panBy, x, y, 0, 0, false);
    glide(viewer_.currentViewport()->view(), middle);
}

// The tips of the axis triad are buttons for the views along the axes.
bool VWindow::clickTriad() {
    // The index is the number of the part, from 1 to 7. Each of these keys must be in the table of
    // hot keys, because the search below doesn't check whether it found one.
    constexpr char keys[] = {0, 'x', 'y', 'z', 'X', 'Y', 'Z', 'r'};
    const int part = viewer_.PickTriad(at_.x, at_.y);
    if (part < 1 || part > 7)
        return false;
    highlightTriad(0);
    // With another kind of axis the click has no effect, but it is still used up and sets no
    // pivot.
    if (viewer_.currentViewport()->GetIntParameter(viewportParameter::axisType) == 0)
        std::ranges::find_if(hotKeys(), [&](const HotKey& k) { return k.key == keys[part]; })->press(*this);
    return true;
}

void VWindow::lookAlong(const std::optional<std::array<float, 3>>& angles) {
    change([&] {
        // The order matters: the angles count from the reset view, and what fits into the window
        // depends on the rotation. Without angles the reset view itself is shown.
        viewer_.SetViewportParameter(viewportParameter::resetView, 1, false);
        if (angles)
            viewer_.ModifyTransform(Transform::rotate, (*angles)[0], (*angles)[1], (*angles)[2], 0, false);
        viewer_.SetViewportParameter(viewportParameter::fitView, 1, false);
    });
}

void VWindow::change(const std::function<void()>& modify) {
    viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    // Copied before the change, as the view jumps to its goal within modify(). The glide then goes
    // back to the start and travels the way between the two. There must be a current viewport.
    const Transform from = viewer_.currentViewport()->view();
    modify();
    glide(from, viewer_.currentViewport()->view());
}

// Shows as many pictures on the way as the time allows, and always the last one.
void VWindow::glide(const Transform from, const Transform to) { // copies: the view itself changes on the way
    Viewport* const viewport = viewer_.currentViewport();
    setMoving(true);
    const auto start = steady_clock::now();
    for (auto passed = steady_clock::duration::zero(); passed < glideTime; passed = steady_clock::now() - start) {
        // From 0 towards 1, then bent so that the movement starts and ends gently: a quarter of
        // the time covers about 0.16 of the way, half the time covers half of it.
        const float share = duration<float>(passed) / duration<float>(glideTime);
        viewport->SetView(between(from, to, share * share * (3 - 2 * share)));
        viewer_.SetViewportParameter(viewportParameter::dirty, 1, true, viewport);
        ShowPicture();
        // At most one picture in 10 milliseconds, so no more than about 25 in all. If drawing took
        // longer, this doesn't wait.
        std::this_thread::sleep_until(start + passed + milliseconds(10));
    }
    // The loop ends without reaching the full share, so the exact goal is set here. It is drawn
    // when the movement is switched off.
    viewport->SetView(to);
    viewer_.SyncViewports(viewport);
    setMoving(false);
}

bool VWindow::saveState(const std::string& path) {
    const bool saved = viewer_.SaveState(path);
    // Only stored here; KeyPress shows it once the action is done.
    if (!saved)
        viewer_.messageText = "Could not write file '" + path + "'.\n";
    return saved;
}

void VWindow::runTiming() {
    const char* wanted = std::getenv("RIMBECK_TIMING_SECONDS");
    // 30 seconds if the variable isn't set. A text without a number counts as 0 and is raised to
    // 1, so there is always some time to divide by.
    const int seconds = wanted ? std::max(std::atoi(wanted), 1) : 30;
    // Shown directly, because messageText would wait until the key's action, and with it the
    // timing, is over.
    ShowText("Starting timing with interval of " + std::to_string(seconds) + " seconds.\n");
    setMoving(true);
    viewer_.ModifyTransform(Transform::rememberView, 0, 0, 0, 0, false);
    const int64_t start = now();
    int count = 0;
    for (; now() < start + int64_t{1000} * seconds; ++count) {
        rotateBy(5, 5, 0);
        ShowPicture();
    }
    // Measured again, since the last picture may end after the interval: 605 pictures in 30.25
    // seconds are 20 per second.
    const double passed = static_cast<double>(now() - start) / 1000;
    setMoving(false);
    viewer_.messageText = "Frames per second: " + std::to_string(count / passed) + "\n";
}

// --- Recorded events: type, x, y, modifiers, key, argument and wheel steps

void VWindow::StartEventRecording() {
    // The state is saved along with the events, as they make sense only from the scene they
    // started in. If that fails, or a recording is already running, none is started.
    if (record_.is_open() || !saveState("viewerEvent.dmp"))
        return;
    record_.open("viewerEvent.key");
    // Forgetting the size makes the call below write the window's size as the first line.
    recordedSize_ = {};
    record(6, -1);
}

void VWindow::record(int type, int argument) {
    if (!record_.is_open())
        return;
    const auto write = [&](int kind, Point place) {
        char line[128];
        // ReplayEvents reads the same seven fields in this order, with modifiers and key as
        // hexadecimal numbers, so the two formats have to be changed together.
        std::snprintf(line, sizeof line, "%d %d %d %08x %08x %d %g\n", kind, place.x, place.y,
                      static_cast<unsigned>(modifiers_), static_cast<unsigned>(key_), argument,
                      static_cast<double>(wheelSteps_));
        record_ << line << std::flush;
    };
    const Point size = {viewer_.windowWidth(), viewer_.windowHeight()};
    // Compared at each event, so a new size stands in the file before the first event that belongs
    // to it. Type 6 writes nothing beyond this.
    if (size.x != recordedSize_.x || size.y != recordedSize_.y)
        write(6, recordedSize_ = size);
    if (type != 6)
        write(type, at_);
}

void VWindow::ReplayEvents(const std::string& path) {
    std::ifstream file = yol::openInput(path);
    for (std::string line; std::getline(file, line);) {
        int type, argument;
        unsigned modifiers, key;
        // Place and wheel steps go straight into the members that the handlers and record() use.
        // Lines that don't yield all seven values are skipped.
        if (std::sscanf(line.c_str(), "%d %d %d %8x %8x %d %g", &type, &at_.x, &at_.y, &modifiers, &key, &argument,
                        &wheelSteps_) != 7)
            continue;
        modifiers_ = static_cast<int>(modifiers);
        key_ = static_cast<int>(key);
        replay(type, argument);
    }
}

// Goes through the same handlers as live input. Times aren't recorded, so whether a press is a
// click or a drag is decided anew by the clock during the replay and by the distance.
void VWindow::replay(int type, int argument) {
    const auto [x, y] = at_;
    const auto button = static_cast<Button>(argument);
    switch (type) {
    case 0:
        return MousePress(button, x, y, modifiers_);
    case 1:
        return MouseRelease(button, x, y, modifiers_);
    case 2:
        return MouseDoubleClick(button, x, y, modifiers_);
    case 3:
        return MouseMove(x, y, modifiers_);
    case 4:
        return WheelTurn(wheelSteps_, x, y, modifiers_);
    case 5:
        return KeyPress(key_, modifiers_);
    case 6:
        // For this type the two numbers are the width and height of the window, not a place.
        return ResizeWindow(x, y);
    default:
        return;
    }
}
