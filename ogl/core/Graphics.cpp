/*
 * Keeps what all back ends share and works out pixels, depths and colours from it. SetViewport
 * turns fractions into a pixel rectangle, and SetProjection shapes its volume after that
 * rectangle, so it has to come later. Project, UnProject and PixelDepth read the matrices and the
 * viewport as they are at the call. Clip planes differ: SetClipPlane converts them to eye
 * coordinates with the model view of that moment, and later changes of the matrix leave them where
 * they are.
 */
#include "ogl/core/Graphics.h"

#include "ogl/core/Limited.h"

#include <cfloat>
#include <numbers>
#include <numeric>

static float luminance(Vec3f c) {
    return 0.299f * c.x + 0.587f * c.y + 0.114f * c.z;
}

void GraphicsSettings::makeBackgroundGrey() {
    for (Vec3f* background : {&background1, &background2}) {
        const float level = luminance(*background);
        *background = {level, level, level};
    }
}

namespace {

Vec3f clampedColour(Vec3f c) {
    return {limited(c.x, 0.f, 1.f), limited(c.y, 0.f, 1.f), limited(c.z, 0.f, 1.f)};
}

// In double precision, as scenes may lie far from the origin.
struct Plane {
    std::array<double, 3> normal{}; // none when the points lie on a line
    double distance = 0;

    // The normal is (b - a) x (c - a) brought to length 1, the distance its product with the first
    // point. (0,0,2), (1,0,2), (0,1,2) give (0,0,1) and 2. For points on a line the product is
    // zero and stays undivided.
    explicit Plane(const float points[9]) {
        const auto edge = [&](int axis, int point) { return double(points[3 * point + axis]) - points[axis]; };
        for (int axis = 0; axis < 3; ++axis) {
            const int next = (axis + 1) % 3, last = (axis + 2) % 3;
            normal[axis] = edge(next, 1) * edge(last, 2) - edge(last, 1) * edge(next, 2);
        }
        const double length = std::hypot(normal[0], normal[1], normal[2]);
        for (int axis = 0; axis < 3 && length > 0; ++axis) {
            normal[axis] /= length;
            distance += normal[axis] * points[axis];
        }
    }
    bool exists() const { return normal != std::array<double, 3>{}; }
};

// Planes are equations: they follow the transposed inverse of the matrix that the points follow.
std::optional<std::array<double, 4>> planeInEyeSpace(const Plane& model, const Matrix4& modelView) {
    Matrix4 inverse;
    if (!model.exists() || !modelView.invert(inverse))
        return std::nullopt;
    // The plane as a row times the inverse gives the same value for an eye point as the plane
    // gives for the model point. Under a shift by -5 along z, z >= 2 becomes (0, 0, 1, 3), so eye
    // z >= -3. The result isn't normalised: a scale in the matrix changes the length of its
    // normal.
    const std::array<double, 4> plane{model.normal[0], model.normal[1], model.normal[2], -model.distance};
    std::array<double, 4> result{};
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            result[column] += plane[row] * inverse.m[4 * column + row];
    return result;
}

} // namespace

void Graphics::SetBackground(int gradient, Vec3f colour1, Vec3f colour2) {
    settings.backgroundGradient = gradient;
    settings.background1 = clampedColour(colour1);
    settings.background2 = clampedColour(colour2);
}

void Graphics::SetViewport(float x, float y, float width, float height) {
    const auto pixels = [](float fraction, int size, int most) {
        return std::clamp(static_cast<int>(fraction * static_cast<float>(size) + 0.5f), 0, std::max(most, 0));
    };
    const int w = settings.width, h = settings.height;
    viewport_.x = pixels(x, w, w - 1);
    viewport_.y = pixels(y, h, h - 1);
    // The size is limited to what the rounded corner leaves. Of 101 pixels, a right half starts at
    // 51 and would be 51 wide, but gets 50.
    viewport_.width = pixels(width, w, w - viewport_.x);
    viewport_.height = pixels(height, h, h - viewport_.y);
}

double Graphics::Widening() const {
    if (!(settings.viewProportions > 0) || viewport_.width < 1 || viewport_.height < 1)
        return 1;
    // Half the size of the volume, here and in the view's own window.
    const double aspect = static_cast<double>(viewport_.width) / viewport_.height;
    // The aspect of the same viewport in the view's own window. In a square output with
    // viewProportions 2, a full viewport has 1 here and 2 there, so the volume is widened by 2.
    const double there = aspect * settings.viewProportions * settings.height / settings.width;
    return std::max(
        {1.0, std::max(there, 1.0) / std::max(aspect, 1.0), std::max(1 / there, 1.0) / std::max(1 / aspect, 1.0)});
}

void Graphics::SetProjection(Projection projection, double reach) {
    // An empty viewport has no aspect, so the projection set before stays.
    if (viewport_.width < 1 || viewport_.height < 1)
        return;
    matrices.MatrixMode(MatrixStack::projection);
    matrices.LoadIdentity();
    if (projection == overlay) {
        // The near end lies at z = 1000 and the shift takes z = 0 to 998, so overlays may come
        // forward by 2 units before they are cut off.
        matrices.Ortho(-1, 1, -1, 1, -farthestReach, farthestReach);
        matrices.Translate(0, 0, farthestReach - 2); // before everything in the scene
    } else {
        const double aspect = static_cast<double>(viewport_.width) / viewport_.height;
        const double widening = Widening();
        double right = widening * std::max(aspect, 1.0), top = widening * std::max(1 / aspect, 1.0), left = -right,
               bottom = -top;
        const auto [ex, ey, ez] = settings.viewOffset;
        if (projection == perspective) {
            // The window lies in the plane z = 0; seen from the eye its edges meet the near plane closer together.
            const double near = 0.1, k = ez != 0 ? (ez + near) / ez : -near;
            // Moves each edge towards the eye's position by the share k. With ez = -5, k is 0.98:
            // an edge at -1 comes to -0.02 on the near plane at 0.1, which is -1 again at distance
            // 5.
            left += (ex - left) * k, right += (ex - right) * k;
            bottom += (ey - bottom) * k, top += (ey - top) * k;
            matrices.Frustum(left - ex, right - ex, bottom - ey, top - ey, near, 100000);
        } else {
            matrices.Ortho(left - ex, right - ex, bottom - ey, top - ey, -reach, reach);
        }
        matrices.Translate(-ex, -ey, ez);
    }
    matrices.MatrixMode(MatrixStack::modelView);
}

bool Graphics::Project(Vec3f model, Vec3f& window) const {
    const auto eye = matrices.GetMatrix(MatrixStack::modelView).transform({model.x, model.y, model.z, 1});
    const auto clip = matrices.GetMatrix(MatrixStack::projection).transform(eye);
    // At or behind the eye a tiny positive w keeps the division defined, but the position then
    // means nothing, which the result false tells.
    const double w = clip[3] > 0 ? clip[3] : 1e-6;
    window = {static_cast<float>((clip[0] / w + 1) * 0.5 * viewport_.width + viewport_.x),
              static_cast<float>((clip[1] / w + 1) * 0.5 * viewport_.height + viewport_.y),
              static_cast<float>((clip[2] / w + 1) * 0.5)};
    return clip[3] > 0;
}

bool Graphics::UnProject(Vec3f window, Vec3f& model) const {
    Matrix4 inverse;
    if (viewport_.width < 1 || viewport_.height < 1 ||
        !(matrices.GetMatrix(MatrixStack::projection) * matrices.GetMatrix(MatrixStack::modelView)).invert(inverse))
        return false;
    const auto p = inverse.transform({(window.x - viewport_.x) * 2.0 / viewport_.width - 1,
                                      (window.y - viewport_.y) * 2.0 / viewport_.height - 1, 2.0 * window.z - 1, 1});
    if (p[3] == 0)
        return false;
    model = {static_cast<float>(p[0] / p[3]), static_cast<float>(p[1] / p[3]), static_cast<float>(p[2] / p[3])};
    return true;
}

float Graphics::PixelDepth() const {
    const auto& m = matrices.GetMatrix(MatrixStack::projection).m;
    const auto depthAt = [&](double z) { return 0.5 * (m[10] * z + m[14]) / (m[11] * z + m[15]); };
    // With 500 pixels on the shorter side this is 0.004 units; an orthographic reach of 1000 then
    // gives a depth of 0.5 * 0.004 / 1000 = 2e-6.
    const double pixel = 2.0 / std::max(1, std::min(viewport_.width, viewport_.height));
    // The projection holds the eye's distance already.
    return static_cast<float>(depthAt(-pixel) - depthAt(0));
}

float Graphics::pixelsPerUnit() const {
    const Vec3f across = matrices.GetMatrix(MatrixStack::modelView).transformDirection({1, 0, 0});
    return std::sqrt(dot(across, across)) * static_cast<float>(std::min(viewport_.width, viewport_.height)) / 2;
}

Graphics::StepBack Graphics::StepInPlace(const FaceMesh& mesh, const SurfaceStyle& style, bool isBack) const {
    constexpr float roundedDepth = 1.f / (1 << 22), mostBent = 0.25f;
    // A unit of polygonOffset makes two steps, which leaves one in between for the side turned
    // away. Offset 2 gives 0 and 1, offset 1 gives -2 and -1, so both sides of the latter stay in
    // front.
    const float steps = 2 * (style.polygonOffset - 2) + (IsTurnedAway(style, isBack) ? 1.f : 0.f);
    // What is cut out of a bent face lies in other triangles.
    const float bend = 2 * std::max(style.polygonOffset - 1, 0.f) * std::min(mesh.bend * pixelsPerUnit(), mostBent);
    return {steps * finestStep_ + bend, steps * (finestStep_ + roundedDepth / PixelDepth()) + bend};
}

Graphics::StepBack Graphics::StepFromOtherParts(const FaceMesh& mesh) const {
    constexpr float most = 0.125f;
    const float pixels = std::min(mesh.arc * pixelsPerUnit(), most);
    return {pixels, pixels};
}

void Graphics::ApplyObjectTransform(float angle, const float axis[6], const float shift[3], const Vec3f* centre,
                                    const float* scale) {
    if (angle != 0 && axis) {
        // Each call multiplies from the right, so the last one acts on a point first. Axis and
        // centre therefore apply to points that are shifted already.
        matrices.Translate(axis[0], axis[1], axis[2]);
        matrices.Rotate(angle, axis[3] - axis[0], axis[4] - axis[1], axis[5] - axis[2]);
        matrices.Translate(-axis[0], -axis[1], -axis[2]);
    }
    if (centre && scale) {
        matrices.Translate(centre->x, centre->y, centre->z);
        matrices.Scale(scale[0], scale[1], scale[2]);
        matrices.Translate(-centre->x, -centre->y, -centre->z);
    }
    if (shift)
        matrices.Translate(shift[0], shift[1], shift[2]);
}

bool Graphics::ReflectInPlane(const float points[9]) {
    const Plane plane(points);
    if (!plane.exists())
        return false;
    // p - 2 n (n . p - distance)
    const auto [x, y, z] = plane.normal;
    const double d = 2 * plane.distance;
    // Column by column, the identity less 2 n n^T, then the shift by 2 distance n. In the plane z
    // = 2, a point at z = 5 goes to -5 + 4 = -1.
    matrices.MultMatrix({{1 - 2 * x * x, -2 * x * y, -2 * x * z, 0, -2 * x * y, 1 - 2 * y * y, -2 * y * z, 0,
                          -2 * x * z, -2 * y * z, 1 - 2 * z * z, 0, d * x, d * y, d * z, 1}});
    return true;
}

void Graphics::SetClipPlane(int index, const float points[9], const Box& scene) {
    Plane plane(points);
    // Adds up the sizes of the terms, since rounding errors grow with these even where the terms
    // cancel out.
    const auto lengthAcross = [&, &n = plane.normal](Vec3f p) {
        return std::abs(n[0] * p.x) + std::abs(n[1] * p.y) + std::abs(n[2] * p.z);
    };
    double away = lengthAcross({points[0], points[1], points[2]}); // from the origin
    if (!scene.isEmpty())
        away = std::max({away, lengthAcross(scene.min), lengthAcross(scene.max)});
    // A slice in the plane is seen whole, though all numbers are rounded, and who computes it counts nodes near by as
    // lying in it. On a map, the size of the scene tells what is near.
    const double size = scene.largestExtent();
    // Moves the plane back against its normal, so that points in it pass. For size 10 and away 5
    // this is about 0.00015; for away 100000 the second term stops at 0.02 and the last adds about
    // 0.024.
    plane.distance -= 1e-5 * size + std::min(1e-5 * away, 2e-3 * size) + 2 * FLT_EPSILON * away;
    clipPlanes_[index] = planeInEyeSpace(plane, matrices.GetMatrix(MatrixStack::modelView));
}

bool Graphics::IsWithinClipPlanes(Vec3f model) const {
    const auto p = matrices.GetMatrix(MatrixStack::modelView).transform({model.x, model.y, model.z, 1});
    return std::ranges::all_of(clipPlanes_, [&](const auto& plane) {
        // The start value has to be a double: the sum takes its type, and an int would cut every
        // step to a whole number.
        return !plane || std::inner_product(p.begin(), p.end(), plane->begin(), 0.) >= 0;
    });
}

std::array<float, 2> Graphics::LineSlack(const SurfaceStyle& line) const {
    if (line.hasFaces)
        return {};
    SurfaceStyle slice;
    slice.polygonOffset = 2;
    const StepBack room = LineRoom(slice);
    constexpr float inPlace = 0.25f; // more than it steps back from others in its place
    // Right for any slope of the slice, and where a driver goes twice as far back.
    const float pixels =
        std::hypot((room.slopes + inPlace) * std::numbers::sqrt2_v<float> + PixelWidth(line.lineWidth) / 2,
                   2 * (room.pixels + inPlace));
    // Eye units per pixel where w is 1. The length of the plane's normal below turns them into the
    // units of its equation.
    const double pixel = 2 / (matrices.GetMatrix(MatrixStack::projection).m[5] * std::max(viewport_.height, 1));
    std::array<float, 2> slack{};
    for (size_t i = 0; i < slack.size(); ++i)
        if (const auto& plane = clipPlanes_[i])
            slack[i] = static_cast<float>(pixels * pixel * std::hypot((*plane)[0], (*plane)[1], (*plane)[2]));
    return slack;
}

Vec3f Graphics::LightDirection() const {
    constexpr float radians = std::numbers::pi_v<float> / 180;
    // The second angle becomes a height of -90 to 90 degrees over the plane of x and z. The
    // default angles give about (0.41, 0.41, 0.82).
    const float a = settings.lightAngles[0] * radians, e = (settings.lightAngles[1] - 90) * radians;
    return {std::cos(a) * std::cos(e), std::sin(e), std::sin(a) * std::cos(e)};
}

Rgba Graphics::ConvertColor(Rgba c) const {
    const bool whitePaper = luminance(settings.lastBackground()) > 0.998f;
    if (settings.whiteToBlack && whitePaper && c.r == 255 && c.g == 255 && c.b == 255)
        return {0, 0, 0, c.a};
    if (settings.colourMode == GraphicsSettings::colour)
        return c;
    uint8_t level = static_cast<uint8_t>(0.299f * c.r + 0.587f * c.g + 0.114f * c.b + 0.5f);
    // On white paper everything turns black. Elsewhere any level above 0 turns white: (10, 0, 0)
    // has level 3, while (1, 0, 0) rounds to 0 and is black.
    if (settings.colourMode == GraphicsSettings::blackAndWhite)
        level = level > 0 && !whitePaper ? 255 : 0;
    return {level, level, level, c.a};
}

Rgba Graphics::FurnitureColour() const {
    return luminance(settings.background1) + luminance(settings.lastBackground()) > 1 ? Rgba{0, 0, 0, 255} : Rgba{};
}

Rgba Graphics::ReadableColour(Rgba colour) const {
    const Vec3f b = settings.background1;
    const auto isNear = [](uint8_t part, float behind) {
        // The limit is about 38 of 255, and the colour vanishes only when all three parts are this
        // near.
        return std::abs(static_cast<float>(part) / 255 - behind) < 0.15f;
    };
    const bool vanishes = settings.backgroundGradient == GraphicsSettings::solid && isNear(colour.r, b.x) &&
                          isNear(colour.g, b.y) && isNear(colour.b, b.z);
    return vanishes ? FurnitureColour() : colour;
}
