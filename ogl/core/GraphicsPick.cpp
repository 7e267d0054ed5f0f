#include "ogl/core/GraphicsPick.h"

#include "yol/Utilities/parallelFor.h"

#include <cmath>

bool GraphicsPick::meets(std::vector<Vec3f> polygon, Vec3f& nearest) const {
    const auto cut = [&](const auto& distance) {
        std::vector<Vec3f> kept;
        const size_t n = polygon.size();
        for (size_t i = 0; i < n; ++i) {
            const Vec3f a = polygon[i], b = polygon[(i + 1) % n];
            const float da = distance(a), db = distance(b);
            if (da >= 0)
                kept.push_back(a);
            if ((da < 0) != (db < 0))
                kept.push_back(a + da / (da - db) * (b - a));
        }
        polygon = std::move(kept);
    };
    const auto x0 = static_cast<float>(region_.x0), x1 = static_cast<float>(region_.x1) + 1;
    const auto y0 = static_cast<float>(region_.y0), y1 = static_cast<float>(region_.y1) + 1;
    cut([&](Vec3f p) { return p.x - x0; });
    cut([&](Vec3f p) { return x1 - p.x; });
    cut([&](Vec3f p) { return p.y - y0; });
    cut([&](Vec3f p) { return y1 - p.y; });
    cut([&](Vec3f p) { return p.z; });
    cut([&](Vec3f p) { return 1 - p.z; });
    if (polygon.empty())
        return false;
    nearest = *std::ranges::min_element(polygon, {}, &Vec3f::z);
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
        if (before &&
            (window.max.x < static_cast<float>(region_.x0) || window.min.x > static_cast<float>(region_.x1) + 1 ||
             window.max.y < static_cast<float>(region_.y0) || window.min.y > static_cast<float>(region_.y1) + 1))
            return;
    }
    constexpr size_t grain = 16384;
    std::vector<std::vector<Found>> found((count + grain - 1) / grain);
    const Matrix4 modelView = matrices.GetMatrix(MatrixStack::modelView);
    const auto isCutAway = [&](Vec3f p) {
        const auto eye = modelView.transform({p.x, p.y, p.z, 1});
        return std::ranges::any_of(clipPlanes(), [&](const auto& plane) {
            return plane && (*plane)[0] * eye[0] + (*plane)[1] * eye[1] + (*plane)[2] * eye[2] + (*plane)[3] < 0;
        });
    };
    yol::parallelFor(count, grain, [&](size_t begin, size_t end) {
        std::vector<Vec3f> polygon, inModel;
        for (size_t item = begin; item < end; ++item) {
            polygon.clear();
            inModel.clear();
            bool visible = false, before = true;
            for (size_t i = 0; i < corners; ++i) {
                const Vec3f p = mesh.positions[cornerOf(corners * item + i)];
                Vec3f window;
                before = Project(p, window) && before;
                visible = visible || !isCutAway(p);
                polygon.push_back(window);
                inModel.push_back(p);
            }
            if (Vec3f nearest; before && visible && meets(polygon, nearest))
                found[begin / grain].push_back({nearest, elementOf(item), inModel});
        }
    });
    for (const auto& block : found)
        add(style, block);
}

void GraphicsPick::add(const SurfaceStyle& style, const std::vector<Found>& found) {
    for (const Found& f : found) {
        const Nearest here{f.window, f.corners, matrices.GetMatrix(MatrixStack::modelView)};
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

// Where the line of sight meets a face. The depth in the window is too coarse to tell.
std::optional<Vec3f> GraphicsPick::pointOn(const Nearest& nearest) const {
    if (nearest.corners.size() == 1)
        return nearest.corners[0];
    Matrix4 fromClip;
    if (nearest.corners.size() != 3 ||
        !(matrices.GetMatrix(MatrixStack::projection) * nearest.modelView).invert(fromClip))
        return std::nullopt;
    using Point = std::array<double, 3>;
    const auto inner = [](const Point& a, const Point& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    const auto minus = [](const Point& a, const Point& b) { return Point{a[0] - b[0], a[1] - b[1], a[2] - b[2]}; };
    const auto at = [&](double depth) {
        const auto p = fromClip.transform({(nearest.window.x - viewport().x) * 2. / viewport().width - 1,
                                           (nearest.window.y - viewport().y) * 2. / viewport().height - 1, depth, 1});
        return Point{p[0] / p[3], p[1] / p[3], p[2] / p[3]};
    };
    const auto corner = [&](size_t i) {
        return Point{nearest.corners[i].x, nearest.corners[i].y, nearest.corners[i].z};
    };
    const Point a = corner(0), u = minus(corner(1), a), v = minus(corner(2), a);
    const Point normal{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    const Point from = at(-1), way = minus(at(1), from);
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
        UnProject(nearest.window, hit.point);
        hit.copy = toScene * nearest.modelView;
        if (const std::optional<Vec3f> exact = pointOn(nearest))
            hit.point = hit.copy.transformPoint(*exact);
        result.push_back(hit);
    }
    std::ranges::stable_sort(result, {}, &PickHit::depth);
    return result;
}
