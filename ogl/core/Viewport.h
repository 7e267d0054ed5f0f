#pragma once

#include "ogl/core/Transform.h"

#include <array>
#include <deque>
#include <QImage>
#include <QRectF>
#include <string>
#include <vector>

class Overlays;
class jeqGraphicObj;
class jeqViewer;

// The numbers of a viewport's parameters.
namespace viewportParameter {
enum Id : unsigned {
    autoFit = 0,
    axisVisible = 1,
    axisType = 2, // 0 X Y Z, 1 A theta R, 2 theta M' S
    borderVisible = 3,
    showBoundingBoxes = 4,
    eyePoint = 5,
    fitView = 6, // action
    cuttingPlaneVisible = 7,
    cuttingPlane = 8, // three points
    dirty = 9,
    hasLabels = 10, // query, as the next four
    needsTransparency = 11,
    hasTexts = 12,
    hasTextures = 13,
    hasVolumes = 14,
    lightAngles = 15, // two, in degrees
    name = 16,
    orthographic = 17,
    showPivot = 18,
    showPivot2 = 19,
    resetView = 20, // action
    rotationEnabled = 21,
    rulerVisible = 22,
    rulerScale = 23,
    rulerUnits = 24,
    shadow = 25,
    sparse = 26,
    view = 27,
    viewChanged = 28,
    rectangle = 29, // left, bottom, width, height in fractions of the window
    visible = 30,   // part of the layout
    centred = 31
};
}

// One pane of the viewer's window: the objects it shows and the view it shows them in.
class Viewport {
  public:
    Viewport(jeqViewer& viewer, std::string name);

    int GetIntParameter(unsigned id) const;
    const float* GetParameterPointer(unsigned id) const; // of floats
    bool SetIntParameter(unsigned id, int value);
    bool SetArrayParameter(unsigned id, const float* values); // null resets
    bool ToggleParameter(unsigned id);

    const std::string& name() const { return name_; }
    const std::string& rulerUnits() const { return rulerUnits_; }
    float rulerScale() const { return rulerScale_; }
    void SetRulerUnits(float scale, std::string units);

    const Transform& view() const { return view_; }
    // Its rotation is taken only while rotating is enabled.
    void SetView(const Transform&);

    // Shown objects, sorted by name. Adding an unknown name and removing one that isn't listed do nothing.
    const std::vector<jeqGraphicObj*>& objects() const { return objects_; }
    void AddObject(const std::string& name);
    void RemoveObject(const std::string& name);
    int CountObjects(bool excludeDecorations) const;
    bool Contains(const std::string& name) const;
    Box GetSceneBounds(bool litOnly = false) const;

    // Puts viewport, projection and view into the back end.
    void SetupView(Graphics&) const;
    bool FitToObjects();
    // Transform::Operation, with remembering, undoing and redoing among the last 50 views.
    void ModifyTransform(int operation, float a, float b, float c, float d);

    struct PixelRect {
        int x0, y0, x1, y1; // both ends belong to it
    };
    PixelRect GetPixelRect() const;

    bool NeedsDrawing() const;
    // False when the back end refused.
    bool Draw(Graphics&);
    // Objects only, for picking; or the axis triad only.
    void DrawObjects(Graphics&);
    void DrawTriad(Graphics&);
    // The legend or text that lies over a pixel of the window; null for none.
    const jeqGraphicObj* OverlayAt(const GraphicsSettings&, int x, int y) const;
    // Which part of the viewport a legend or text covers: fractions, y from the lower border.
    QRectF OverlayArea(const GraphicsSettings&, const jeqGraphicObj&) const;

    void Save(int file) const;
    bool Restore(int file);
    void Dump(std::FILE* file, int indent) const;

  private:
    struct Setting;
    static const Setting settings[]; // each with its number, its name in files and its member
    static const Setting* findSetting(unsigned id);
    double findReach() const;
    void makeRoom(Overlays&, const Graphics&) const;
    void draw2D(Graphics&);
    void drawBoxes(Graphics&) const;
    void drawPivot(Graphics&) const;
    void drawShadow(Graphics&) const;
    void changed();

    jeqViewer& viewer_;
    std::string name_;
    Transform view_{"main"};
    std::vector<jeqGraphicObj*> objects_;

    bool autoFit_ = false, axisVisible_ = true, borderVisible_ = false, showBoundingBoxes_ = false;
    bool cuttingPlaneVisible_ = false, orthographic_ = true, showPivot_ = false, showPivot2_ = false;
    bool rotationEnabled_ = true, rulerVisible_ = true, shadow_ = false, sparse_ = false, viewChanged_ = false;
    bool visible_ = false, centred_ = false, dirty_ = true;
    int axisType_ = 0;
    std::array<float, 3> eyePoint_{0, 0, -5};
    std::array<float, 9> cuttingPlane_{};
    std::array<float, 2> lightAngles_{63.434948f, 114.09484f};
    std::array<float, 4> rectangle_{};
    float rulerScale_ = 1;
    std::string rulerUnits_ = "m";
    QImage gradient_; // the background, and what it was made of
    std::array<float, 9> gradientOf_{};
    std::array<Vec3f, 3> triadLetters_; // where the axes end, in the window

    std::deque<Transform> remembered_; // views before changes, for undoing
    size_t rememberedAt_ = 0;          // the view shown now; the end when it isn't among them
};
