/*
 * Collects what lies within region_ instead of drawing it. Faces, lines and points go through
 * search, which projects each element and cuts it to the region with meets; texts are tested by
 * their rectangle. Both hand their finds to add, which keeps the nearest for each key in nearest_,
 * with the model view it was drawn under. hits turns these into points of the scene, sorted from
 * near to far. When it is called, the scene's own model view has to be set, with the projection
 * and viewport of the drawing.
 */
#include "ogl/core/GraphicsPick.h"

#include "ogl/core/TextPainter.h"
#include "yol/Utilities/parallelFor.h"

#include <cmath>
#include <QTransform>

// Cuts the polygon by one side of a box after another: the region's four edges, then depths 0 and
// 1. Pixels x1 and y1 belong to the region, hence the added 1. Points and segments pass as
// polygons of one and two corners.
bool GraphicsPick::meets(const Item& inWindow, Vec3f& nearest) const {
    const auto x0 = static_cast<float>(region_.x0), x1 = static_cast<float>(region_.x1) + 1;
    const auto y0 = static_cast<float>(region_.y0), y1 = static_cast<float>(region_.y1) + 1;
    const auto distance = [&](Vec3f p, int side) {
        const std::array distances{p.x - x0, x1 - p.x, p.y - y0, y1 - p.y, p.z, 1 - p.z};
        return distances[static_cast<size_t>(side)];
    };
    constexpr int sides = 6;
    std::array<Vec3f, 3 + sides> polygon, kept; // each side adds a corner at most
    size_t size = std::ranges::copy(inWindow.corners(), polygon.begin()).out - polygon.begin();
    for (int side = 0; side < sides; ++side) {
        size_t count = 0;
        for (size_t i = 0; i < size; ++i) {
            const Vec3f a = polygon[i], b = polygon[(i + 1) % size];
            const float da = distance(a, side), db = distance(b, side);
            if (da >= 0)
                kept[count++] = a;
            // The edge crosses this side. With da = 3 and db = -1 the new corner lies 3/4 of the
            // way to b. One distance is negative and the other isn't, so the divisor can't be 0.
            if ((da < 0) != (db < 0))
                kept[count++] = a + da / (da - db) * (b - a);
        }
        if (count == 0)
            return false;
        std::swap(polygon, kept);
        size = count;
    }
    // Depth is linear across the polygon, so its smallest value is found in a corner.
    nearest = *std::ranges::min_element(std::span(polygon).first(size), {}, &Vec3f::z);
    return true;
}

template <class Corners>
void GraphicsPick::search(const Mesh& mesh, const SurfaceStyle& style, size_t count, size_t corners,
                          const Corners& cornerOf, const std::function<int(size_t)>& elementOf) {
    // Boxes, the pivot and the shadow are no objects.
    if (!style.pickable || style.objectId == -1 || mesh.positions.empty())
        return;
    // Most objects lie elsewhere, which their boxes tell.
    if (!mesh.bounds.isEmpty()) {
        Box window;
        bool before = true;
        for (int i = 0; i < 8; ++i) {
            Vec3f p;
            before = Project(mesh.bounds.corner(i), p) && before;
            window.add(p);
        }
        // A corner behind the eye has no useful position, so the box rules a mesh out only when
        // all eight lie before it.
        if (before &&
            (window.max.x < static_cast<float>(region_.x0) || window.min.x > static_cast<float>(region_.x1) + 1 ||
             window.max.y < static_cast<float>(region_.y0) || window.min.y > static_cast<float>(region_.y1) + 1))
            return;
    }
    constexpr size_t grain = 16384;
    // Each block fills a list of its own, so the threads need no lock as long as blocks start at
    // multiples of grain. Joined in order, the lists give the same result however the work was
    // shared out. 40000 elements make 3 lists.
    std::vector<std::vector<Found>> found((count + grain - 1) / grain);
    yol::parallelFor(count, grain, [&](size_t begin, size_t end) {
        for (size_t item = begin; item < end; ++item) {
            Item inModel{{}, corners}, inWindow{{}, corners};
            bool visible = false, before = true;
            for (size_t i = 0; i < corners; ++i) {
                const Vec3f p = mesh.positions[cornerOf(corners * item + i)];
                before = Project(p, inWindow.points[i]) && before;
                visible = visible || IsWithinClipPlanes(p);
                inModel.points[i] = p;
            }
            if (Vec3f nearest; before && visible && meets(inWindow, nearest))
                found[begin / grain].push_back({nearest, elementOf(item), inModel});
        }
    });
    for (const auto& block : found)
        add(style, block);
}

void GraphicsPick::add(const SurfaceStyle& style, const std::vector<Found>& found) {
    for (const Found& f : found) {
        const Nearest here{f.window, f.item, matrices.GetMatrix(MatrixStack::modelView), f.isText};
        // An entry that exists is left alone here and replaced only by a find that is nearer; at
        // equal depth the first stays.
        const auto [at, isNew] = nearest_.try_emplace({style.objectId, faces_ ? f.element : style.instance}, here);
        if (!isNew && f.window.z < at->second.window.z)
            at->second = here;
    }
}

void GraphicsPick::DrawFaces(const FaceMesh& mesh, const SurfaceStyle& style) {
    search(
        mesh, style, mesh.triangles.size() / 3, 3, [&](size_t i) { return mesh.triangles[i]; },
        [&](size_t triangle) { return static_cast<int>(mesh.faceOf(triangle)); });
}

void GraphicsPick::DrawLines(const LineMesh& mesh, const SurfaceStyle& style) {
    search(
        mesh, style, mesh.segments.size() / 2, 2, [&](size_t i) { return mesh.segments[i]; },
        [](size_t) { return -1; });
}

void GraphicsPick::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    search(
        mesh, style, mesh.positions.size(), 1, [](size_t i) { return i; }, [](size_t) { return -1; });
}

bool GraphicsPick::DrawText3D(const std::string& text, Vec3f anchor, const TextStyle& style,
                              const SurfaceStyle& object) {
    Vec3f window;
    if (!object.pickable || !Project(anchor, window))
        return true;
    const QRectF region(QPointF(region_.x0, region_.y0), QPointF(region_.x1 + 1, region_.y1 + 1));
    // For height 12 and three characters this is 60 pixels around the anchor.
    const double farthest = style.height * static_cast<double>(text.size() + 2); // spares measuring most texts
    if (!region.adjusted(-farthest, -farthest, farthest, farthest).contains(window.x, window.y))
        return true;
    const QSizeF size = measureText(text, style);
    // Justification 0 starts the text at the anchor, 1 centres it, 2 ends it there. As y grows
    // upwards here, further lines extend below the anchor.
    const QRectF upright(QPointF(-size.width() * style.justification / 2, style.height / 2. - size.height()), size);
    if (QTransform().rotate(style.angle).mapRect(upright).translated(window.x, window.y).intersects(region)) {
        window.z = std::max(window.z - 2 * PixelDepth(), 0.f); // before the surface that it stands on
        add(object, {{window, -1, {{anchor}, 1}, true}});
    }
    return true;
}

// Where the line of sight meets a face. The depth in the window is too coarse to tell.
std::optional<Vec3f> GraphicsPick::pointOn(const Nearest& nearest) const {
    const std::span<const Vec3f> corners = nearest.item.corners();
    if (corners.size() == 1)
        return corners[0];
    Matrix4 fromClip;
    if (corners.size() != 3 || !(matrices.GetMatrix(MatrixStack::projection) * nearest.modelView).invert(fromClip))
        return std::nullopt;
    using Point = std::array<double, 3>;
    const auto inner = [](const Point& a, const Point& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    const auto minus = [](const Point& a, const Point& b) { return Point{a[0] - b[0], a[1] - b[1], a[2] - b[2]}; };
    const auto at = [&](double depth) {
        const auto p = fromClip.transform({(nearest.window.x - viewport().x) * 2. / viewport().width - 1,
                                           (nearest.window.y - viewport().y) * 2. / viewport().height - 1, depth, 1});
        return Point{p[0] / p[3], p[1] / p[3], p[2] / p[3]};
    };
    const auto corner = [&](size_t i) { return Point{corners[i].x, corners[i].y, corners[i].z}; };
    const Point a = corner(0), u = minus(corner(1), a), v = minus(corner(2), a);
    const Point normal{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    const Point from = at(-1), way = minus(at(1), from);
    // The share of the way from the near to the far plane: from z = 5 to -5, a face at z = 0 is
    // met at 0.5. The divisor may be 0, also for a triangle without area; the test below then
    // drops the result.
    const double share = inner(minus(a, from), normal) / inner(way, normal);
    // A face seen from its edge meets the line anywhere.
    if (!(std::abs(inner(way, normal)) > 1e-4 * std::sqrt(inner(way, way) * inner(normal, normal))))
        return std::nullopt;
    return Vec3f{static_cast<float>(from[0] + share * way[0]), static_cast<float>(from[1] + share * way[1]),
                 static_cast<float>(from[2] + share * way[2])};
}

std::vector<PickHit> GraphicsPick::hits() const {
    std::vector<PickHit> result;
    Matrix4 toScene;
    matrices.GetMatrix(MatrixStack::modelView).invert(toScene);
    for (const auto& [key, nearest] : nearest_) {
        PickHit hit{nearest.window.z, key.first, key.second, {}};
        hit.isText = nearest.isText;
        UnProject(nearest.window, hit.point);
        // Leads from the object's own coordinates to those of the scene. pointOn answers in the
        // former and needs it, UnProject already answers in the latter.
        hit.copy = toScene * nearest.modelView;
        if (const std::optional<Vec3f> exact = pointOn(nearest))
            hit.point = hit.copy.transformPoint(*exact);
        result.push_back(hit);
    }
    std::ranges::stable_sort(result, {}, &PickHit::depth);
    return result;
}
