#pragma once

#include "ogl/core/Vector.h"

#include <array>
#include <vector>

// A 4 by 4 matrix as OpenGL lays it out: column after column, so that the translation is m[12] to m[14].
struct Matrix4 {
    std::array<double, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

    static Matrix4 ortho(double left, double right, double bottom, double top, double near, double far);
    static Matrix4 frustum(double left, double right, double bottom, double top, double near, double far);
    static Matrix4 rotation(double degrees, double x, double y, double z);
    static Matrix4 scaling(double x, double y, double z);
    static Matrix4 translation(double x, double y, double z);

    friend Matrix4 operator*(const Matrix4& a, const Matrix4& b);
    std::array<double, 4> transform(const std::array<double, 4>& v) const;
    Vec3f transformPoint(Vec3f p) const;     // w is dropped
    Vec3f transformDirection(Vec3f d) const; // by the upper 3 by 3 part
    // False, and `out` unchanged, for a singular matrix.
    bool invert(Matrix4& out) const;
    // Whether what it moves is seen as in a mirror, where the front of a face turns its corners the other way.
    bool isMirroring() const;
    // Takes normals where the matrix takes points, column after column. Their length is lost.
    std::array<float, 9> normalMatrix() const;
    // Of a rotation: x, y, z and w; and its unit axis with the angle in radians, 0 to pi.
    std::array<float, 4> ToQuaternion() const;
    std::pair<Vec3f, float> ToAxisAngle() const;
};

// The matrices of a drawing in OpenGL's manner: every operation multiplies the current matrix from the right, and
// push and pop save all of them together.
class MatrixStack {
  public:
    enum Mode { projection = 0, modelView = 1 };

    void MatrixMode(Mode mode) { mode_ = mode; }
    void LoadIdentity() { current() = {}; }
    void MultMatrix(const Matrix4& m) { current() = current() * m; }
    void Ortho(double left, double right, double bottom, double top, double near, double far);
    void Frustum(double left, double right, double bottom, double top, double near, double far);
    void Rotate(double degrees, double x, double y, double z);
    void Scale(double x, double y, double z) { MultMatrix(Matrix4::scaling(x, y, z)); }
    void Translate(double x, double y, double z) { MultMatrix(Matrix4::translation(x, y, z)); }

    void PushMatrix() { levels_.push_back(levels_.back()); }
    // The last level stays.
    void PopMatrix();

    const Matrix4& GetMatrix(Mode mode) const { return levels_.back()[mode]; }

  private:
    Matrix4& current() { return levels_.back()[mode_]; }

    std::vector<std::array<Matrix4, 2>> levels_{{}};
    Mode mode_ = modelView;
};
