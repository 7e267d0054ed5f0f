/*
 * Builds, multiplies, applies and inverts 4 by 4 matrices in doubles, and reads rotations back out
 * of them. The element at (row, column) is m[4 * column + row], so the initialiser lists go column
 * by column. normalMatrix rests on invert, and ToAxisAngle on ToQuaternion. MatrixStack multiplies
 * from the right, so the operation called last is the first to act on a point.
 */
#include "ogl/core/Matrix.h"

#include <numbers>

// Maps the box to -1 to 1 on each axis, with z = -n at -1 and z = -f at 1. The two limits of an
// axis must differ; MatrixStack::Ortho tests that before it calls this.
Matrix4 Matrix4::ortho(double l, double r, double b, double t, double n, double f) {
    return {{2 / (r - l), 0, 0, 0, 0, 2 / (t - b), 0, 0, 0, 0, -2 / (f - n), 0, -(r + l) / (r - l), -(t + b) / (t - b),
             -(f + n) / (f - n), 1}};
}

Matrix4 Matrix4::frustum(double l, double r, double b, double t, double n, double f) {
    // The -1 in the third column puts -z into w, so the picture appears only after a division by
    // w, which transformPoint doesn't do.
    return {{2 * n / (r - l), 0, 0, 0, 0, 2 * n / (t - b), 0, 0, (r + l) / (r - l), (t + b) / (t - b),
             -(f + n) / (f - n), -1, 0, 0, -2 * f * n / (f - n), 0}};
}

Matrix4 Matrix4::rotation(double degrees, double x, double y, double z) {
    const double axis = std::sqrt(x * x + y * y + z * z);
    // Without an axis the result is the identity; dividing by its length would give NaN.
    if (axis == 0)
        return {};
    x /= axis, y /= axis, z /= axis;
    const double angle = degrees * std::numbers::pi / 180;
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    // 90 degrees about z take (1, 0, 0) to (0, 1, 0).
    return {{t * x * x + c, t * x * y + s * z, t * x * z - s * y, 0, t * x * y - s * z, t * y * y + c,
             t * y * z + s * x, 0, t * x * z + s * y, t * y * z - s * x, t * z * z + c, 0, 0, 0, 0, 1}};
}

Matrix4 Matrix4::scaling(double x, double y, double z) {
    return {{x, 0, 0, 0, 0, y, 0, 0, 0, 0, z, 0, 0, 0, 0, 1}};
}

Matrix4 Matrix4::translation(double x, double y, double z) {
    return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, x, y, z, 1}};
}

Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
    // Kept apart from the operands, which are still being read when an element is done. In the
    // product b acts first, then a.
    Matrix4 result;
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row) {
            double sum = 0;
            for (int k = 0; k < 4; ++k)
                sum += a.m[4 * k + row] * b.m[4 * column + k];
            result.m[4 * column + row] = sum;
        }
    return result;
}

std::array<double, 4> Matrix4::transform(const std::array<double, 4>& v) const {
    std::array<double, 4> result{};
    for (int row = 0; row < 4; ++row)
        for (int k = 0; k < 4; ++k)
            result[row] += m[4 * k + row] * v[k];
    return result;
}

Vec3f Matrix4::transformPoint(Vec3f p) const {
    const auto v = transform({p.x, p.y, p.z, 1});
    return {static_cast<float>(v[0]), static_cast<float>(v[1]), static_cast<float>(v[2])};
}

Vec3f Matrix4::transformDirection(Vec3f d) const {
    // With w = 0 the translation has no effect.
    const auto v = transform({d.x, d.y, d.z, 0});
    return {static_cast<float>(v[0]), static_cast<float>(v[1]), static_cast<float>(v[2])};
}

bool Matrix4::invert(Matrix4& out) const {
    // Gauss-Jordan with the largest pivot of each column.
    std::array<std::array<double, 8>, 4> rows{};
    for (int row = 0; row < 4; ++row) {
        for (int column = 0; column < 4; ++column)
            rows[row][column] = m[4 * column + row];
        // The right half starts as the identity; the steps that make the left half the identity
        // turn it into the inverse.
        rows[row][4 + row] = 1;
    }
    for (int column = 0; column < 4; ++column) {
        int pivot = column;
        for (int row = column + 1; row < 4; ++row)
            if (std::abs(rows[row][column]) > std::abs(rows[pivot][column]))
                pivot = row;
        // Written so that a NaN fails as well as a column of zeros.
        if (!(std::abs(rows[pivot][column]) > 0))
            return false;
        std::swap(rows[column], rows[pivot]);
        const double factor = 1 / rows[column][column];
        for (double& value : rows[column])
            value *= factor;
        // Clearing the rows above the pivot too saves a substitution afterwards.
        for (int row = 0; row < 4; ++row)
            if (row != column) {
                const double share = rows[row][column];
                for (int k = 0; k < 8; ++k)
                    rows[row][k] -= share * rows[column][k];
            }
    }
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            if (!std::isfinite(rows[row][4 + column]))
                return false;
            out.m[4 * column + row] = rows[row][4 + column];
        }
    return true;
}

bool Matrix4::isMirroring() const {
    // The determinant of the upper 3 by 3 part: scaling by (-1, 1, 1) gives -1 and mirrors, while
    // (-1, -1, 1) gives 1 and only turns.
    return m[0] * (m[5] * m[10] - m[6] * m[9]) - m[4] * (m[1] * m[10] - m[2] * m[9]) +
               m[8] * (m[1] * m[6] - m[2] * m[5]) <
           0;
}

std::array<float, 9> Matrix4::normalMatrix() const {
    Matrix4 inverse;
    std::array<float, 9> normals{1, 0, 0, 0, 1, 0, 0, 0, 1};
    // A singular matrix leaves normals as they are.
    if (!invert(inverse))
        return normals;
    // The transposed inverse. Its size doesn't matter but must not vanish in floats.
    double largest = 0;
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            largest = std::max(largest, std::abs(inverse.m[4 * column + row]));
    // Scaling by 1e50 has an inverse of 1e-50, which would be 0 as a float; divided by the largest
    // element it becomes 1.
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            normals[3 * column + row] = static_cast<float>(inverse.m[4 * row + column] / largest);
    return normals;
}

// From the largest of the four parts the others follow.
std::array<float, 4> Matrix4::ToQuaternion() const {
    const auto row = [this](size_t i) {
        return Vec3f{static_cast<float>(m[i]), static_cast<float>(m[4 + i]), static_cast<float>(m[8 + i])};
    };
    const Vec3f x = row(0), y = row(1), z = row(2);
    if (const float trace = x.x + y.y + z.z; trace > 0) {
        // The trace of a rotation is 4w² - 1, so s is 4w. In the other cases s is four times the
        // largest of x, y and z, which keeps the divisor away from 0 at half turns: 180 degrees
        // about z give s = 4, z = 1 and w = 0.
        const float s = 2 * std::sqrt(trace + 1);
        return {(z.y - y.z) / s, (x.z - z.x) / s, (y.x - x.y) / s, s / 4};
    }
    if (x.x > y.y && x.x > z.z) {
        const float s = 2 * std::sqrt(1 + x.x - y.y - z.z);
        return {s / 4, (x.y + y.x) / s, (x.z + z.x) / s, (z.y - y.z) / s};
    }
    if (y.y > z.z) {
        const float s = 2 * std::sqrt(1 + y.y - x.x - z.z);
        return {(x.y + y.x) / s, s / 4, (y.z + z.y) / s, (x.z - z.x) / s};
    }
    const float s = 2 * std::sqrt(1 + z.z - x.x - y.y);
    return {(x.z + z.x) / s, (y.z + z.y) / s, s / 4, (y.x - x.y) / s};
}

std::pair<Vec3f, float> Matrix4::ToAxisAngle() const {
    const auto [x, y, z, w] = ToQuaternion();
    // A quaternion and its negative are the same rotation; the one with w of 0 or more has an
    // angle of at most pi.
    const Vec3f axis = (w < 0 ? -1.f : 1.f) * Vec3f{x, y, z};
    // Too short an axis has no reliable direction, so the turn counts as none.
    if (!(length(axis) > 1e-7f))
        return {{0, 0, 1}, 0};
    return {normalised(axis), 2 * std::atan2(length(axis), std::abs(w))};
}

void MatrixStack::Ortho(double l, double r, double b, double t, double n, double f) {
    // An empty range would divide by zero; the current matrix then stays as it is.
    if (l != r && b != t && n != f)
        MultMatrix(Matrix4::ortho(l, r, b, t, n, f));
}

void MatrixStack::Frustum(double l, double r, double b, double t, double n, double f) {
    if (l != r && b != t && n != f)
        MultMatrix(Matrix4::frustum(l, r, b, t, n, f));
}

void MatrixStack::Rotate(double degrees, double x, double y, double z) {
    MultMatrix(Matrix4::rotation(degrees, x, y, z));
}

void MatrixStack::PopMatrix() {
    // The other methods use levels_.back(), so one level must remain.
    if (levels_.size() > 1)
        levels_.pop_back();
}
