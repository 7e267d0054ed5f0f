/*
 * Paints shapes in window coordinates from the farthest to the nearest, where a greater z is
 * farther away. It picks the plane of one triangle, divides the shapes into those behind, within
 * and before it, cutting where needed, and treats the two outer groups in the same way. Sorting
 * alone can't order triangles that pierce or overlap each other in a circle; cutting can. Where
 * there is no plane to use, or there are too many shapes, the mean depth decides.
 */
#include "ogl/core/DepthOrder.h"

#include <algorithm>
#include <cmath>

namespace {

using Point = WindowShape::Point;

constexpr double tolerance = 0.25;      // pixels that a point may lie beside a plane and still belong to it
constexpr size_t candidates = 12;       // triangles that are tried for the next cut
constexpr size_t mostShapesCut = 20000; // more are only sorted by their distance

struct Plane {
    Point normal{};
    double d = 0;

    double distance(const Point& p) const { return normal[0] * p[0] + normal[1] * p[1] + normal[2] * p[2] + d; }
    // A zero normal stands for no plane, which is what a default Plane has.
    bool exists() const { return normal != Point{}; }
};

// The viewer is on its positive side.
Plane planeOf(const WindowShape& shape) {
    if (shape.corners != 3)
        return {};
    const auto& [a, b, c] = shape.points;
    const Point u{b[0] - a[0], b[1] - a[1], b[2] - a[2]}, v{c[0] - a[0], c[1] - a[1], c[2] - a[2]};
    Point n{u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    // Twice the triangle's area, with a sign that turns the normal's z negative, towards the
    // viewer. A normal of (0, 0, 2) gives -2 and becomes (0, 0, -1).
    const double size = std::hypot(n[0], n[1], n[2]) * (n[2] > 0 ? -1 : 1);
    // Triangles with hardly any area have no usable direction. The negated comparison also catches
    // a size that is not a number.
    if (!(std::abs(size) > 1e-6))
        return {};
    for (double& part : n)
        part /= size;
    return {n, -(n[0] * a[0] + n[1] * a[1] + n[2] * a[2])};
}

Point between(const Point& a, const Point& b, double f) {
    return {a[0] + f * (b[0] - a[0]), a[1] + f * (b[1] - a[1]), a[2] + f * (b[2] - a[2])};
}

class Sorter {
  public:
    explicit Sorter(const std::function<void(const WindowShape&)>& paint) : paint_(paint) {}

    void paint(std::vector<WindowShape> shapes) const {
        const Plane plane = shapes.size() > 1 && shapes.size() <= mostShapesCut ? bestPlane(shapes) : Plane();
        if (!plane.exists())
            return paintByDistance(shapes);
        // The triangle that gave the plane ends up in the list within, so it is painted at this
        // level and not passed on, which lets the recursion come to an end.
        std::vector<WindowShape> behind, within, before;
        for (const WindowShape& shape : shapes)
            divide(shape, plane, behind, within, before);
        shapes = {};
        paint(std::move(behind));
        for (const WindowShape& shape : within)
            paint_(shape);
        paint(std::move(before));
    }

  private:
    static std::array<double, 3> distances(const WindowShape& shape, const Plane& plane) {
        // Distances within the tolerance become exactly 0, so the callers can compare with 0 and
        // don't cut off slivers. Corners that a line or point lacks stay 0 too, which counts for
        // neither side.
        std::array<double, 3> result{};
        for (size_t i = 0; i < shape.corners; ++i)
            if (const double d = plane.distance(shape.points[i]); std::abs(d) > tolerance)
                result[i] = d;
        return result;
    }

    // Of some triangles the one whose plane cuts the fewest others.
    static Plane bestPlane(const std::vector<WindowShape>& shapes) {
        Plane best;
        size_t fewest = shapes.size() + 1;
        // With 100 shapes the step is 8, so shapes 0, 8, 16 and so on are tried. The outer loop
        // moves on to their neighbours only while no plane has been found; a plane that cuts
        // nothing ends the search.
        const size_t step = std::max<size_t>(shapes.size() / candidates, 1);
        for (size_t start = 0; start < step && !best.exists(); ++start)
            for (size_t i = start; i < shapes.size() && fewest > 0; i += step) {
                const Plane plane = planeOf(shapes[i]);
                if (!plane.exists())
                    continue;
                const auto cuts = static_cast<size_t>(std::ranges::count_if(shapes, [&](const WindowShape& shape) {
                    const auto [low, high] = std::ranges::minmax(distances(shape, plane));
                    return low < 0 && high > 0;
                }));
                if (cuts < fewest)
                    fewest = cuts, best = plane;
            }
        return best;
    }

    static void divide(const WindowShape& shape, const Plane& plane, std::vector<WindowShape>& behind,
                       std::vector<WindowShape>& within, std::vector<WindowShape>& before) {
        const auto d = distances(shape, plane);
        const auto [low, high] = std::ranges::minmax(d);
        // Lines and points in the plane go before it, so that they are painted over the triangles
        // they lie on.
        if (low == 0 && high == 0)
            return (shape.corners == 3 ? within : before).push_back(shape);
        if (low >= 0)
            return before.push_back(shape);
        if (high <= 0)
            return behind.push_back(shape);
        // Collects the outline on each side: corners on that side or in the plane, and the points
        // where edges cross. Distances 4, -2, -2 cross the first edge at 4 / 6 of its length;
        // three points lie before and four behind.
        for (const double side : {-1., 1.}) {
            std::vector<Point> part;
            for (size_t i = 0; i < shape.corners; ++i) {
                const size_t next = (i + 1) % shape.corners;
                if (d[i] * side >= 0)
                    part.push_back(shape.points[i]);
                // A line has one edge, which the loop would meet again from its other end.
                if (d[i] * d[next] < 0 && (shape.corners == 3 || i == 0))
                    part.push_back(between(shape.points[i], shape.points[next], d[i] / (d[i] - d[next])));
            }
            auto& list = side < 0 ? behind : before;
            if (shape.corners == 2 && part.size() == 2)
                list.push_back({{part[0], part[1]}, 2, shape.item});
            // A fan from the first point: three points give one triangle, four give two. The
            // pieces keep the item of the whole shape.
            for (size_t i = 2; shape.corners == 3 && i < part.size(); ++i)
                list.push_back({{part[0], part[i - 1], part[i]}, 3, shape.item});
        }
    }

    void paintByDistance(std::vector<WindowShape>& shapes) const {
        // The greatest mean z comes first, and shapes of equal depth keep the order in which they
        // were given.
        std::ranges::stable_sort(shapes, std::greater(), [](const WindowShape& shape) {
            double sum = 0;
            for (size_t i = 0; i < shape.corners; ++i)
                sum += shape.points[i][2];
            return sum / shape.corners;
        });
        std::ranges::for_each(shapes, paint_);
    }

    // Only a reference, so the function must outlive the sorter.
    const std::function<void(const WindowShape&)>& paint_;
};

} // namespace

void paintBackToFront(std::vector<WindowShape> shapes, const std::function<void(const WindowShape&)>& paint) {
    Sorter(paint).paint(std::move(shapes));
}
