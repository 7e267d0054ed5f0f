#pragma once

#include "ogl/core/jeqGraphicObj.h"
#include "ogl/core/ViewerHost.h"
#include "ogl/core/Viewport.h"

#include <atomic>
#include <deque>
#include <functional>
#include <future>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <variant>
#include <vector>

class ViewerIFSocket;

// The numbers of the viewer's parameters.
namespace viewerParameter {
enum Id : unsigned {
    askOutputName = 0,
    printPending = 1,
    outlineFrameRate = 2,
    backGroundColor = 3, // six floats: two colours
    backGroundType = 4,  // 0 solid, 1 top to bottom, 2 left to right, 3 diagonal
    eyeSeparation = 5,
    eyeDistance = 6,
    inputIsSocket = 7,
    doubleBuffering = 8,
    stereoMode = 12,
    cameraName = 14,
    viewportLayout = 15, // 1 to 8
    maximizeViewport = 16,
    limitZoom = 17,
    lodError = 18,
    logoState = 19,
    outlineMode = 20,   // 0 never, 1 while moving, 2 when drawing is slow
    pickTolerance = 22, // kept for those who ask; picking is exact
    antialias = 23,
    colourMode = 24,
    outputFileName = 25,
    outputType = 26, // PNG, WQS, JPG, BMP, PPM, PS, EPS, VRML, GLTF, QZV
    oversampling = 27,
    jpegQuality = 28,
    printScreen = 29,
    printRasterSize = 30,
    scaleFactor = 31,
    printTolerance = 32,
    reverseVideo = 33,
    respondAfterUpdate = 34,
    moving = 35,
    windowSize = 36,
    socketDriven = 37,
    holdDrawing = 38,
    currentViewport = 39,
    numViewports = 40,
    viewportOrder = 41,
    syncViewports = 42,
    syncSource = 43,
    xSplit = 44,
    ySplit = 45
};
}

struct ViewerOptions {
    bool socketDriven = false; // the viewer owns its process and leaves it when the engine goes
    bool askOutputName = false;
    bool stereo = false;
    bool noScreenCapture = false;
};

struct ViewerOutputSettings {
    std::string fileName = "viewerOutput.png";
    int type = 0;       // PNG, WQS, JPG, BMP, PPM, PS, EPS, VRML, GLTF, QZV
    int colourMode = 0; // colour, black and white, grey
    int jpegQuality = 90;
    int scaleFactor = 100;                   // percent of the window's size
    int rasterWidth = -1, rasterHeight = -1; // wanted size, instead of the window's
    int oversampling = 1;
    bool antialias = true;
    bool reverseVideo = false; // on white, with white lines and texts in black
    bool printScreen = false;  // what the screen shows
};

// Something under the pointer.
struct PickHit {
    float depth; // 0 near to 1 far
    int objectId;
    int element;            // face, or instance of the object; -1 for neither
    Vec3f point;            // in model coordinates
    bool isOverlay = false; // a legend or text over the scene, which has no such point
    bool isText = false;    // in the scene: the point is its anchor, and may lie beside it
    Matrix4 copy = {};      // takes the object's data to the copy that was hit, which may be mirrored or turned
};

// A viewer: its graphic objects, viewports, named views and settings. The engine drives it through the socket
// interface, the window through the operations below; every change ends in one Redraw.
class jeqViewer {
  public:
    // Without a host the viewer is headless: it draws only when an output is asked for.
    explicit jeqViewer(ViewerHost* host = nullptr, const ViewerOptions& options = {});
    ~jeqViewer();

    // --- Host callbacks, each called when set ---
    std::function<void(const std::string& name, bool started)> objectPickedCallback;
    std::function<void(const std::string& name)> objectChangedCallback;
    std::function<void()> afterCommandCallback;
    std::function<void()> engineGoneCallback; // the engine has ended or asks the viewer to end
    std::function<void()> viewChangedCallback;
    std::function<void(const std::string& name)> viewComingCallback; // the engine puts it into the current viewport
    std::function<void(const std::string& viewport, const float angles[2])> lightChangedCallback;
    std::function<void(jeqViewer&)> pickDoneCallback;

    // --- The engine ---
    ViewerIFSocket& socket() { return *socket_; }
    // Reads and carries out commands while there are any; waits up to so many seconds for the first. With a window it
    // returns now and then although more have come, so that the user gets an answer: then true, and the host calls
    // again.
    bool CheckForCommand(int waitSeconds);

    // Pictures that the engine orders may be drawn on another thread, so that the window goes on living: its host sets
    // this callback, which comes from that thread when the file is there, and calls BeginWriting whenever commands have
    // been read and it is done with the viewer for a while. Until then nobody else may use the viewer, but for asking
    // whether it IsWriting, or waiting. CheckForCommand goes on after the picture.
    std::function<void()> writtenCallback;
    void BeginWriting();
    bool IsWriting() const { return isWriting_; }
    bool HasWritten() const { return writing_.valid() && !isWriting_; } // and the engine is to be told
    void AwaitWriting() const;

    // --- Settings ---
    int GetIntParameter(unsigned id) const;
    float GetFloatParameter(unsigned id) const;
    bool SetIntParameter(unsigned id, int value, bool redraw = false);
    bool SetFloatParameter(unsigned id, float value, bool redraw = false);
    bool ToggleParameter(unsigned id, bool redraw = false);
    void SetBackground(int type, Vec3f colour1, Vec3f colour2, bool redraw = false);
    void SetWindowSize(int width, int height); // pixels
    ViewerOutputSettings& output() { return output_; }
    void SetOutputFileName(const std::string& name); // with the output type's extension
    int layout() const { return layout_; }
    int windowWidth() const { return windowWidth_; }
    int windowHeight() const { return windowHeight_; }

    // --- Graphic objects ---
    bool CreateObject(const std::string& name); // false when the name is taken
    void DeleteObject(const std::string& name);
    bool SelectObject(const std::string& name); // an unknown name leaves no object current
    jeqGraphicObj* GetObjectByName(const std::string& name) const;
    jeqGraphicObj* GetObjectById(int id) const;
    jeqGraphicObj* currentObject() const { return currentObject_; }
    const std::map<int, std::unique_ptr<jeqGraphicObj>>& objects() const { return objects_; }
    // On the given object, else on the current one.
    bool SetObjectAttribute(unsigned id, int value, bool redraw, jeqGraphicObj* = nullptr);
    bool SetObjectFloatAttribute(unsigned id, float value, bool redraw, jeqGraphicObj* = nullptr);
    bool SetObjectArrayAttribute(unsigned id, const float* values, bool redraw, jeqGraphicObj* = nullptr);
    void SetAllObjectsAttribute(unsigned id, int value, bool redraw);

    // --- Viewports ---
    const std::vector<std::unique_ptr<Viewport>>& viewports() const { return viewports_; }
    Viewport* currentViewport() const { return currentViewport_; }
    void SetCurrentViewport(Viewport*);
    void SetCurrentViewportByNumber(int n);
    void SetViewportOrder(const std::array<int, 4>&);
    Viewport* GetViewportByNumber(int n) const; // from 1; null when there is none
    Viewport* ViewportAt(int x, int y) const;   // window pixels from the lower left; null outside the layout
    const std::vector<int>& viewportOrder() const { return viewportOrder_; }
    void SetLayout(int layout);
    void MaximizeViewport(bool on); // the current one
    // A band above each pane and a gap between panes that the host uses, in pixels.
    void SetMargins(int topBand, int paneGap);
    // One of the logos 1 to 8, 0 for none. Small ones are taken for several panes, black ones when reversed: on paper.
    void SetLogo(int state, bool reverse = false);
    // On the given viewport, else on the current one.
    bool SetViewportParameter(unsigned id, int value, bool redraw, Viewport* = nullptr);
    void MarkDirty(); // every viewport

    // --- Views ---
    Transform* FindSavedView(const std::string& name) const;
    void AddSavedView(const Transform&); // replaces one of the same name
    void StoreCurrentView(const std::string& name);
    void ApplySavedView(const std::string& name);
    void SyncViewports(const Viewport*); // the other viewports follow this one, when they are synchronised
    // Those that are seen and have one view with this one; without synchronisation itself alone.
    std::vector<const Viewport*> GetShownTogether(const Viewport&) const;
    void ModifyTransform(int operation, float a, float b, float c, float d, bool redraw = true);
    void LookAt(Vec3f eye, Vec3f pivot, Vec3f up, float scale);

    // --- Drawing ---
    // Draws what changed, or writes the output file when one is due. False when the back end refused.
    bool Redraw();
    Graphics& graphics() const { return *graphics_; } // the back end that draws now
    Graphics& screen() const { return *screen_; }
    // Lets another back end draw the whole scene once, at its size, and puts everything back.
    bool DrawWith(Graphics&);
    // What lies under a rectangle of the current viewport (window pixels from the lower left), nearest first.
    std::vector<PickHit> Pick(int x0, int y0, int x1, int y1, bool faces = false);
    // What the user means who points at this pixel, in any viewport: what lies right there, else what is close by.
    std::vector<PickHit> PickAt(int x, int y);
    int PickTriad(int x, int y); // part 1 to 7, 0 for none
    // Area that the named objects (none: all shown) cover, seen along a direction; in model units squared.
    float ProjectedArea(Vec3f direction, const std::vector<std::string>& names);

    // --- Files ---
    // Without `toFile` on paper. The size is the window's unless given.
    bool WriteOutputFile(bool toFile, bool screenCapture, int width = -1, int height = -1);
    void ReportOutputFile(); // what that would write, as messageText
    // How an output of this size is drawn: as the screen, but for what was chosen for it.
    GraphicsSettings outputSettings(int width, int height) const;
    // The same for files of the scene itself: they hold no picture behind it, only its colour.
    GraphicsSettings sceneFileSettings(int width, int height) const;
    // Holds the objects that are shown; all of them while VIEWER_DEBUG is set, or with "debug" in the path.
    bool SaveState(const std::string& path);
    bool LoadStateFile(const std::string& path);
    bool ReadViewsFile(const std::string& path);
    void DumpState(const std::string& path);
    bool DumpViewer(const std::string& path); // a description to be read, data included
    // The rest of a state file: its objects and settings are added to the scene.
    bool StateRestore(int file);
    // The scene, drawn without display or graphics card. Null when that failed.
    QImage DrawPicture(int width, int height);

    // As messageText: the setting that turns a panorama to where it is seen now.
    void ShowBackgroundRotation();

    // Frames a second in the upper left corner of the current viewport, a mean of the last ones. Not in pictures.
    void ToggleFrameRate();

    // Makes simplified copies of large surfaces, one at a time; to be called now and then, as from a timer.
    void PollLevelOfDetail();

    // Shown once no command is being read any more.
    void Report(ViewerHost::Message, const std::string& text);
    std::string messageText; // for the user, shown by the window after a key

    void Clear();
    void Reset();

  private:
    // What is one number, and can be read and set from outside.
    struct Setting {
        unsigned id;
        std::string_view key; // in state files; the others aren't kept there
        std::variant<bool jeqViewer::*, int jeqViewer::*, float jeqViewer::*, bool ViewerOutputSettings::*,
                     int ViewerOutputSettings::*>
            member;
        std::optional<float> first{}; // that Reset gives it, unless it has its own way

        float of(const jeqViewer&) const;
        void set(jeqViewer&, float value) const;
        auto visit(auto& viewer, const auto& use) const; // the member's value
    };
    static const Setting settings[];
    static const Setting* findSetting(unsigned id);
    static const Setting* findSetting(std::string_view key);
    bool carryOut(unsigned id, int value);
    void settingChanged(unsigned id);

    // Holds drawing for its life.
    class Hold {
      public:
        explicit Hold(jeqViewer& viewer) : viewer_(viewer), before_(std::exchange(viewer.holdDrawing_, true)) {}
        ~Hold() { viewer_.holdDrawing_ = before_; }
        Hold(const Hold&) = delete;

      private:
        jeqViewer& viewer_;
        bool before_;
    };

    bool isReplaying() const; // commands come from a file, not from an engine
    // Objects of these names are logos of the program that sent or saved them; this viewer has its own.
    static bool isProgramLogo(const std::string& name);
    QSize pictureSize(int width = -1, int height = -1) const;
    QImage drawPicture(const GraphicsSettings&);
    bool orderPicture();
    void finishWriting();
    bool writeFile(const QImage& ofScreen, int width, int height);
    bool drawWithoutMargins(const std::function<bool()>& draw);
    bool canBeDrawnAsAreas() const;
    bool writeVRML();
    bool writePicture(QImage ofScreen, int width, int height);
    bool writeObjects(int file, bool hiddenToo);
    void WriteViewerSection(int file) const;
    bool RestoreViewerSection(int file);
    bool readStateHeader(int file, int& objectCount);
    bool restoreObject(int file);
    void carryOut(ViewerCommand);
    bool readParameters();
    bool applyNumber(ViewerToken, int value);
    void applyText(ViewerToken, const std::string& text);
    bool readCamera(ViewerToken);
    bool loadObjectData(ViewerToken);
    void sendCamera(const std::string& name);
    void inputEnded();
    void showMessages();
    void layOut();
    void loadLogos();
    void setPane(int place, float x, float y, float width, float height, int sharedSides);
    bool changeObjects(jeqGraphicObj*, bool redraw, const std::function<bool(jeqGraphicObj&)>& change);
    bool drawFrame();
    void noteFrameTime(float milliseconds);
    jeqGraphicObj* frameRateText() const;
    void afterDrawing();
    bool drawStereo();
    bool fitIfDue(Viewport&);
    std::set<const Viewport*> fitDueViews();
    bool sharesView(const Viewport&) const;

    ViewerHost* host_;
    ViewerOptions options_;
    std::unique_ptr<ViewerIFSocket> socket_;
    std::unique_ptr<Graphics> screen_;
    Graphics* graphics_ = nullptr;

    std::map<int, std::unique_ptr<jeqGraphicObj>> objects_;
    std::map<std::string, jeqGraphicObj*, std::less<>> objectNames_;
    jeqGraphicObj* currentObject_ = nullptr;
    std::vector<std::unique_ptr<Viewport>> viewports_;
    Viewport* currentViewport_ = nullptr;
    std::vector<int> viewportOrder_;
    std::vector<std::unique_ptr<Transform>> savedViews_;
    std::array<jeqGraphicObj*, 8> logos_{}; // null where the picture is missing
    std::deque<int> simplifyNext_;
    int simplifying_ = -1;

    int windowWidth_ = -1, windowHeight_ = -1;
    int topBand_ = 0, paneGap_ = 0;
    ViewerOutputSettings output_;
    bool printPending_ = false;
    bool holdDrawing_ = false, limitZoom_ = true, doubleBuffering_ = true;
    // Their first values stand in the table of settings.
    bool respondAfterUpdate_{}, moving_{}, syncViewports_{};
    int maximized_{}; // number of the viewport that has the window to itself; 0: none
    int layout_{}, stereoMode_{}, logoState_{}, outlineMode_{};
    float xSplit_{}, ySplit_{}, eyeDistance_{}, eyeSeparation_{}, outlineFrameRate_{}, lodError_{}, pickTolerance_{};
    float frameMilliseconds_ = 0;
    std::deque<float> frameTimes_; // the last ones, newest last
    std::string cameraName_;

    bool readingCommand_ = false;
    Viewport* ordered_ = nullptr; // current when the picture was ordered that is to be written next
    std::future<void> writing_;
    std::atomic<bool> isWriting_ = false;
    std::vector<std::pair<ViewerHost::Message, std::string>> messages_; // to be shown afterwards
};
