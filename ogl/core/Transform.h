#pragma once

#include "ogl/core/Graphics.h"

#include <array>
#include <string>

// A rotation that grows by turns about the fixed axes.
class Quaternion {
  public:
    void Reset() { q_ = {0, 0, 0, 1}; }
    void Set(float x, float y, float z, float w) { q_ = {x, y, z, w}; }
    // axis 0 = x, 1 = y, 2 = z; the turn comes after the rotation so far.
    void RotateAboutAxis(float degrees, int axis);
    Matrix4 ToMatrix() const;
    const std::array<float, 4>& values() const { return q_; } // x, y, z, w

  private:
    std::array<float, 4> q_{0, 0, 0, 1};
};

// A view of the scene: it maps a model point p to scale * (pan + R (p - pivot)).
class Transform {
  public:
    // What ModifyValues changes; the viewport adds remembering, undoing and redoing a view.
    enum Operation {
        rotate = 0,      // by a about x, then b about y, then c about z (degrees)
        panBy = 1,       // by a movement (a, b, c) in the window
        setCentre = 2,   // pivot (a, b, c), pan 0
        zoomTowards = 3, // by the factor d, moving by (a, b, c)
        zoomAbout = 4,   // by the factor d, the window point (a, b, c) staying where it is
        setRotation = 5, // quaternion (a, b, c, d)
        setPan = 6,
        setPivot = 7,
        setScale = 8,    // d
        setDefScale = 9, // d
        nothing = 10,
        rememberView = 11,
        undoView = 12,
        redoView = 13
    };

    explicit Transform(std::string name = {}) : name(std::move(name)) { Reset(); }

    std::string name;
    std::array<float, 3> pan{};
    std::array<float, 3> pivot{};
    Quaternion rotation;
    float scale = 1;
    float defscale = 1; // the scale of the fitted view, which zooming is limited by

    // The model's z axis points up, seen from -y.
    void Reset();
    // All but the name.
    void CopyView(const Transform& other, bool withRotation);
    // Sets the model-view matrix; the mask picks 1 translation, 2 rotation, 4 scale.
    void Apply(MatrixStack&, int mask = 7) const;
    // False for an operation that isn't a view's own.
    bool ModifyValues(int operation, float a, float b, float c, float d, bool limitZoom, bool orthographic);
    // Centres the box and lets it fill the viewport of the back end but for a margin; false when that has no area.
    bool FitView(Graphics&, bool orthographic, const Box&);

    // One key of a stored view ("scale", "pan", "pivot point", "rotation quaternion" ...) with its value as text;
    // false when the value doesn't suit the key. Unknown keys are accepted.
    bool SetValue(std::string_view key, std::string_view value);
    void WriteBlock(int file) const;
    void Dump(std::FILE* file, int indent) const;
};
