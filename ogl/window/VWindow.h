#pragma once

#include "ogl/core/jeqViewer.h"

#include <array>
#include <fstream>
#include <functional>
#include <optional>
#include <string>

// What mouse, wheel and keys do to the viewer. It knows nothing of the window system: the window passes on what
// happened, in pixels from its lower left corner, and shows the cursor and the rubber band.
class VWindow {
  public:
    // The numbers are those of recorded events.
    enum Button { noButton = 0, left = 1, right = 2, middle = 4 };
    enum Modifier { noModifier = 0, shift = 0x02000000, control = 0x04000000, alt = 0x08000000 };

    // What a button does while it drags, and what a short click does.
    enum class Action {
        none,
        rotate, // freely; near the border of the viewport about one axis
        roll,
        pitch,
        yaw,
        zoom,
        translate,
        zoomBox,
        zoomIn,
        zoomOut,
        moveLight,
        setPivot, // the point under the mouse becomes the centre of rotation and moves to the middle
        moveObject,
        select
    };

    explicit VWindow(jeqViewer& viewer);
    virtual ~VWindow();

    void MousePress(Button button, int x, int y, int modifiers);
    void MouseMove(int x, int y, int modifiers);
    void MouseLeave() { highlightTriad(0); }
    void MouseRelease(Button button, int x, int y, int modifiers);
    void MouseDoubleClick(Button button, int x, int y, int modifiers);
    void WheelTurn(float steps, int x, int y, int modifiers);
    // A printable character, ctrl-letters as 1 to 26, or a key code of Qt.
    void KeyPress(int key, int modifiers);

    // What a 3-D mouse reports, in its own units: about 350 where it is pushed all the way. z points into the screen.
    struct SpaceMotion {
        std::array<int, 3> turn, shift;
    };
    void SpaceMouseMotion(std::span<const SpaceMotion>);
    // The click that brings the window to the front leaves the view alone.
    void WindowActivated();
    // Ends a drag whose release went elsewhere. `held` is the sum of the buttons that are still down.
    void ReleaseAllBut(int held);

    void SetMouseAction(int button, int modifiers, Action drag, Action click = Action::none);
    // While selecting, a click reports what it hit and moves nothing.
    void SetSelecting(bool on) { selecting_ = on; }

    // What lay under a click, nearest first; maybe nothing.
    std::function<void(const std::vector<PickHit>& hits, int modifiers)> selected;

    // An object is dragged by one step, in model units. With an axis it moves along that only; the host decides
    // whether the viewer moves it at once. The drag goes on when the engine takes the graphic of that name away.
    // Step and axis are those of the object's data, also when a mirrored or turned copy is held.
    std::function<void(const std::string& name, Vec3f step)> dragged;
    std::optional<Vec3f> dragAxis;
    bool dragMovesObject = true;
    // A legend or text has been dragged: where its lower left corner lies now, in fractions of the viewport.
    std::function<void(const std::string& name, double x, double y)> overlayDragged;
    // While selecting, the left button drags an object for which this holds, instead of the scene.
    std::function<bool(const jeqGraphicObj& object)> isDraggable;

    // By key the user has chosen a layout, or to see one viewport alone. Unset: the viewer takes it by itself.
    std::function<void(int layout, bool maximized)> arranged;
    // By key the user has switched a parameter of the current viewport: for a host that keeps it.
    std::function<void(unsigned parameter, bool isOn)> switched;

    struct Rectangle {
        int x0, y0, x1, y1;
    };
    const std::optional<Rectangle>& rubberBand() const { return rubberBand_; }

    // Every event goes into "viewerEvent.key", beginning with the scene of that moment in "viewerEvent.dmp".
    void StartEventRecording();
    void StopEventRecording() { record_.close(); }
    void ReplayEvents(const std::string& path);

  protected:
    virtual void ShowAction(Action) {}           // another cursor
    virtual void RubberBandChanged() {}          // it must be painted
    virtual void ResizeWindow(int, int) {}       // a replayed event
    virtual void ShowText(const std::string&) {} // the answer to a key
    virtual void ShowPicture() {}                // at once, within a movement
    virtual void CopyImage() {}                  // to the clipboard
    virtual void EditObjects() {}
    virtual void Quit() {} // Esc

  private:
    struct Point {
        int x = 0, y = 0;
    };
    struct Binding {
        int button, modifiers;
        Action drag, click;
    };
    struct HotKey;
    static const std::vector<HotKey>& hotKeys();

    void record(int type, int argument);
    void replay(int type, int argument);
    const Binding* findBinding(int button, int modifiers) const;
    Action zoneAction() const;
    void rememberArea(const Viewport&);
    void hover();
    void highlightTriad(int part);

    void begin(Action action);
    void drag(Action action);
    void end(Action action);
    void click(Action action);

    void rotateBy(float x, float y, float z);
    void turnLight(float x, float y);
    std::array<float, 2> fromMiddle() const; // of the viewport to the mouse, in parts of its smaller side
    void zoomAtCursor(float factor);
    void endZoomBox();
    void centrePick();
    bool clickTriad();
    void arrange(int layout, bool maximized);
    void lookAlong(const std::optional<std::array<float, 3>>& angles);
    void glide(Transform from, Transform to);
    void change(const std::function<void()>& modify); // glides to what `modify` makes of the view
    void setMoving(bool on);
    void notifyViewChanged();
    bool isPressOnDraggable();
    void beginObjectDrag();
    void notifyHeld(bool started);
    void dragObject();
    void dragOverlay(float x, float y);
    void endObjectDrag();
    bool saveState(const std::string& path);
    void runTiming();
    std::string describeHotKeys() const;

    jeqViewer& viewer_;
    std::vector<Binding> bindings_;
    bool selecting_ = false;

    Point at_, previous_, pressed_;
    int modifiers_ = 0;
    int key_ = 0;
    float wheelSteps_ = 0;
    int pressedButton_ = noButton, pressedModifiers_ = 0;
    bool dragging_ = false, onlyChooses_ = false; // the viewport, or the window
    int64_t pressTime_ = 0, activationTime_ = 0, spaceMotionTime_ = 0;
    Action dragAction_ = Action::none, shownAction_ = Action::none;
    std::optional<Rectangle> rubberBand_;
    std::optional<PickHit> held_; // the object being dragged, and by which point
    std::string heldName_;
    int areaX_ = 0, areaY_ = 0, areaWidth_ = 1, areaHeight_ = 1, scale_ = 1; // pixels of the viewport

    bool simplifiedFaces_ = false;
    int polygonMode_ = 0;
    std::ofstream record_;
    Point recordedSize_;
};
