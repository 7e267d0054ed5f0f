/*
 * Holds a view of the scene as pan, pivot, rotation and scale, and turns it into the model-view
 * matrix. Interactive changes, fitting to a box and stored keys all write the same fields, which
 * Apply then reads. Pan is added before scaling, so movements given in the window are divided by
 * the scale first. The scale found by fitting is also kept as the reference for the zoom limits.
 */
#include "ogl/core/Transform.h"

#include "ogl/core/KeyLines.h"

#include <cstdio>
#include <numbers>

namespace {
constexpr double degree = std::numbers::pi / 180;
// Keeps scales representable, whatever the zoom limit says.
constexpr float largestScale = 3.4028236e19f, smallestScale = 1.1754943e-19f;
} // namespace

// Makes a unit quaternion for the turn from half the angle and multiplies it onto the rotation
// from the left, which is why it acts after the earlier turns. The axis must be 0 to 2, as 3 would
// overwrite the cosine.
void Quaternion::RotateAboutAxis(float degrees, int axis) {
    const double half = degrees * 0.5 * degree;
    std::array<double, 4> p{0, 0, 0, std::cos(half)};
    p[static_cast<size_t>(axis)] = std::sin(half);
    // These are copies, so q_ can be overwritten below.
    const auto [x, y, z, w] = q_;
    const std::array<double, 4> turned{
        p[3] * x + w * p[0] + p[1] * z - p[2] * y, p[3] * y + w * p[1] + p[2] * x - p[0] * z,
        p[3] * z + w * p[2] + p[0] * y - p[1] * x, p[3] * w - p[0] * x - p[1] * y - p[2] * z};
    for (size_t i = 0; i < 4; ++i)
        q_[i] = static_cast<float>(turned[i]);
}

Matrix4 Quaternion::ToMatrix() const {
    // Normalises a copy, so that rounding after many turns, or a stored quaternion of another
    // length, doesn't stretch the scene. Zero length and infinite values are caught before the
    // division.
    double x = q_[0], y = q_[1], z = q_[2], w = q_[3];
    const double length = std::sqrt(x * x + y * y + z * z + w * w);
    if (!(length > 0) || !std::isfinite(length))
        return {};
    x /= length, y /= length, z /= length, w /= length;
    // Listed column by column: the second number belongs to row 1, column 0.
    return {{1 - 2 * (y * y + z * z), 2 * (x * y + w * z), 2 * (x * z - w * y), 0, 2 * (x * y - w * z),
             1 - 2 * (x * x + z * z), 2 * (y * z + w * x), 0, 2 * (x * z + w * y), 2 * (y * z - w * x),
             1 - 2 * (x * x + y * y), 0, 0, 0, 0, 1}};
}

// The turn by -90 degrees takes the model's z to the window's y. The rotation has to be reset
// first because turns add up.
void Transform::Reset() {
    pan = {};
    pivot = {};
    scale = defscale = 1;
    rotation.Reset();
    rotation.RotateAboutAxis(-90, 0);
}

void Transform::CopyView(const Transform& other, bool withRotation) {
    pan = other.pan;
    pivot = other.pivot;
    scale = other.scale;
    defscale = other.defscale;
    if (withRotation)
        rotation = other.rotation;
}

// The call made last acts on a point first: pivot off, rotate, pan, scale. Bit 1 governs pan and
// pivot together, so mask 2 leaves the bare rotation.
void Transform::Apply(MatrixStack& matrices, int mask) const {
    matrices.LoadIdentity();
    if (mask & 4)
        matrices.Scale(scale, scale, scale);
    if (mask & 1)
        matrices.Translate(pan[0], pan[1], pan[2]);
    if (mask & 2)
        matrices.MultMatrix(rotation.ToMatrix());
    if (mask & 1)
        matrices.Translate(-pivot[0], -pivot[1], -pivot[2]);
}

bool Transform::ModifyValues(int operation, float a, float b, float c, float d, bool limitZoom, bool orthographic) {
    const auto limited = [&](float wanted) {
        // With a fitted scale of 0.1, zooming stays between 0.005 and 5000.
        if (limitZoom)
            wanted = std::clamp(wanted, defscale / 20, defscale * 50000);
        return std::clamp(wanted, smallestScale, largestScale);
    };
    switch (operation) {
    case rotate:
        rotation.RotateAboutAxis(a, 0);
        rotation.RotateAboutAxis(b, 1);
        rotation.RotateAboutAxis(c, 2);
        return true;
    case panBy:
        // At scale 0.1 a movement of 0.5 adds 10 to the pan, which the matrix scales back to 1.
        pan = {pan[0] + 2 * a / scale, pan[1] + 2 * b / scale, pan[2] + 2 * c / scale};
        return true;
    case setCentre:
        pan = {};
        pivot = {a, b, c};
        return true;
    case zoomTowards:
        // Without a sideways part this is a plain zoom, and c is ignored.
        if (a != 0 || b != 0) {
            pan = {pan[0] - a / scale, pan[1] - b / scale, pan[2] - c / scale};
            if (!orthographic) {
                // The perspective view also turns by the angle whose tangent is a fifth of the
                // movement: 1 gives about 11.3 degrees.
                rotation.RotateAboutAxis(static_cast<float>(std::atan(b / -5) / degree), 0);
                rotation.RotateAboutAxis(static_cast<float>(std::atan(a / 5) / degree), 1);
            }
        }
        // Comes after the pan, which needs the old scale.
        scale = limited(scale * d);
        return true;
    case zoomAbout: {
        // The factor is worked out after limiting, so that the pan doesn't drift once the limit is
        // reached. Example: scale 1, a = 0.5 and factor 2 give a shift of -0.5 and a pan change of
        // -0.5; what was drawn at 1 is now at 2 * (1 - 0.5) = 1.
        const float factor = limited(scale * d) / scale, shift = 1 / factor - 1;
        pan = {pan[0] + 2 * a * shift / scale, pan[1] + 2 * b * shift / scale, pan[2] + 2 * c * shift / scale};
        scale *= factor;
        return true;
    }
    case setRotation:
        rotation.Set(a, b, c, d);
        return true;
    case setPan:
        pan = {a, b, c};
        return true;
    case setPivot:
        pivot = {a, b, c};
        return true;
    case setScale:
        scale = d;
        return true;
    case setDefScale:
        defscale = d;
        return true;
    case nothing:
        return true;
    default:
        return false;
    }
}

// Rotation is kept and decides which corners reach furthest. Without a viewport area the pivot and
// a scale of 1 / size are set all the same.
bool Transform::FitView(Graphics& g, bool orthographic, const Box& box) {
    pan = {};
    pivot = {};
    scale = defscale = 1;
    if (box.isEmpty())
        return true;
    const Vec3f centre = box.centre();
    pivot = {centre.x, centre.y, centre.z};
    const float size = box.largestExtent();
    scale = defscale = size > 0 ? 1 / size : 1;
    const auto& viewport = g.viewport();
    if (viewport.width < 1 || viewport.height < 1)
        return false;

    // The larger the scene is drawn the nearer its corners come to the eye, so that a perspective view needs a few
    // rounds until they touch the frame, which leaves a margin of a tenth.
    const double halfWidth = std::max(1.0, static_cast<double>(viewport.width) / viewport.height);
    // The shorter side counts as 1: a viewport of 800 by 400 has half extents 2 and 1.
    const double halfHeight = std::max(1.0, static_cast<double>(viewport.height) / viewport.width);
    const double eye = -g.settings.viewOffset.z;
    const Matrix4 turn = rotation.ToMatrix();
    double wanted = scale;
    // Without perspective a corner's place grows in step with the scale, so one round is exact.
    for (int round = 0; round < (orthographic ? 1 : 20); ++round) {
        double most = 0;
        for (int i = 0; i < 8; ++i) {
            const Vec3f p = turn.transformDirection(box.corner(i) - centre);
            // A corner 1 nearer to an eye at distance 5 is divided by 0.8, so it appears 1.25
            // times as far out. The cap of 0.9 keeps the divisor at 0.1 or more for corners near
            // or behind the eye.
            const double nearer = orthographic || eye <= 0 ? 1 : 1 - std::min(wanted * p.z / eye, 0.9);
            most = std::max(
                {most, std::abs(p.x) * wanted / halfWidth / nearer, std::abs(p.y) * wanted / halfHeight / nearer});
        }
        // A box that is a single point has no extent to fit and keeps its scale of 1.
        if (!(most > 0))
            break;
        wanted /= 1.1 * most;
    }
    scale = defscale = std::clamp(static_cast<float>(wanted), smallestScale, largestScale);
    return true;
}

bool Transform::SetValue(std::string_view key, std::string_view value) {
    if (key == "name") {
        name = value;
    } else if (key == "pivot point") {
        return parseFloats(value, pivot);
    } else if (key == "scale") {
        scale = std::clamp(parseFloat(value), smallestScale, largestScale);
    } else if (key == "defscale") {
        defscale = parseFloat(value);
        // Zero would make both zoom limits zero; the negation also catches a value that isn't a
        // number.
        if (!(defscale > 0))
            defscale = 1;
    } else if (key == "pan") {
        // A stored pan may have three numbers or two; the third is cleared for the shorter form.
        pan[2] = 0;
        return parseFloats(value, pan) || parseFloats(value, std::span(pan).first(2));
    } else if (key == "rotation xyz") {
        std::array<float, 3> angles;
        // Parsed before the reset, so that an unreadable value leaves the rotation as it was.
        if (!parseFloats(value, angles))
            return false;
        rotation.Reset();
        for (int axis = 0; axis < 3; ++axis)
            rotation.RotateAboutAxis(angles[static_cast<size_t>(axis)], axis);
    } else if (key == "rotation quaternion") {
        std::array<float, 4> q;
        if (!parseFloats(value, q))
            return false;
        // Any length will do, as ToMatrix normalises.
        rotation.Set(q[0], q[1], q[2], q[3]);
    }
    return true;
}

// Writes keys that SetValue understands; the rotation goes out as a quaternion, which needs no
// order of axes.
void Transform::WriteBlock(int file) const {
    WriteTextLine(file, "#");
    WriteTextLine(file, "NEW_VIEW {");
    KeyWriteText(file, "name", name);
    KeyWriteFloats(file, "pivot point", pivot);
    KeyWriteFloats(file, "scale", {&scale, 1});
    KeyWriteFloats(file, "defscale", {&defscale, 1});
    KeyWriteFloats(file, "pan", pan);
    KeyWriteFloats(file, "rotation quaternion", rotation.values());
    WriteTextLine(file, "}");
}

void Transform::Dump(std::FILE* file, int indent) const {
    const auto line = [&](const char* key, const std::string& value) {
        // The blank is padded to the given width: indent 2 puts keys after 6 blanks.
        std::fprintf(file, "%*c%s: %s\n", indent + 4, ' ', key, value.c_str());
    };
    std::fprintf(file, "%*cTransform:\n", indent, ' ');
    line("name", name);
    line("pivot point", formatFloats(pivot));
    line("scale", formatFloat(scale));
    line("defscale", formatFloat(defscale));
    line("pan", formatFloats(pan));
    line("rotation quaternion", formatFloats(rotation.values()));
}
