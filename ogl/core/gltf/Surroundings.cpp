/*
 * Finds the directions from which a point can be seen, by sending rays against the triangles of
 * the given shapes. The constructor cuts the faces into triangles and lays two levels of balls
 * around them, which stay unchanged afterwards. For each of 256 directions findViews asks
 * isHidden, which goes from groups to balls to triangles and stops at the first hit. The levels
 * are tied together by index alone, so the order of the triangles must not change once the balls
 * are made.
 */
#include "ogl/core/gltf/Surroundings.h"

#include "ogl/core/FaceList.h"

namespace GraphicsGLTF {

namespace {

constexpr size_t inBall = 64; // triangles in a ball, and balls in a group

// How far along the direction the triangle is met; not a number where it isn't.
float meet(const std::array<Vec3f, 3>& triangle, Vec3f point, Vec3f direction) {
    const Vec3f a = triangle[1] - triangle[0], b = triangle[2] - triangle[0], from = point - triangle[0];
    const Vec3f across = cross(direction, b), along = cross(from, a);
    const float volume = dot(a, across), u = dot(from, across) / volume, v = dot(direction, along) / volume;
    return u >= 0 && v >= 0 && u + v <= 1 ? dot(b, along) / volume : NAN;
}

// Needs a direction of length one: the squared distance from centre to ray is then |away|² -
// along². The last test drops balls wholly behind the point but keeps one that the point is in.
bool isPassed(const auto& ball, Vec3f point, Vec3f direction) {
    const Vec3f away = ball.centre - point;
    const float along = dot(away, direction), reach = ball.radius * ball.radius;
    return dot(away, away) - along * along <= reach && along >= -ball.radius;
}

// Takes the middle of a cell. Cell (8, 8) gives x = y = 0.0625 and z = 0.875, close to +z; cell
// (0, 0) gives -0.9375 twice, z = -0.875, and is folded over to x = y = -0.0625, close to -z.
Vec3f directionAt(size_t column, size_t row) {
    const auto place = [](size_t i) { return (2 * static_cast<float>(i) + 1) / Surroundings::side - 1; };
    const float x = place(column), y = place(row), z = 1 - std::abs(x) - std::abs(y);
    return normalised(z >= 0 ? Vec3f{x, y, z}
                             : Vec3f{std::copysign(1 - std::abs(y), x), std::copysign(1 - std::abs(x), y), z});
}

} // namespace

Surroundings::Surroundings(std::span<const Shapes* const> all) {
    for (const Shapes* shapes : all) {
        const auto positions = asPoints(std::span(shapes->vertices));
        const FaceList faces(shapes->numFaces, shapes->faces);
        for (size_t face = 0; face < faces.size(); ++face) {
            const auto corners = faces[face];
            const auto at = [&](size_t i) { return positions[static_cast<size_t>(corners[i])]; };
            for (size_t i = 2; i < corners.size(); ++i)
                triangles_.push_back({at(0), at(i - 1), at(i)});
        }
    }
    std::vector<Box> boxes, groups;
    for (size_t i = 0; i < triangles_.size(); ++i) {
        if (i % inBall == 0)
            boxes.emplace_back();
        for (const Vec3f corner : triangles_[i])
            boxes.back().add(corner);
    }
    for (size_t i = 0; i < boxes.size(); ++i) {
        if (i % inBall == 0)
            groups.emplace_back();
        groups.back().add(boxes[i]);
    }
    const auto around = [](const Box& box) { return Ball{box.centre(), length(box.max - box.min) / 2}; };
    std::ranges::transform(boxes, std::back_inserter(balls_), around);
    std::ranges::transform(groups, std::back_inserter(groups_), around);
    Box whole;
    for (const Box& group : groups)
        whole.add(group);
    // In a scene 2 wide, hits up to 0.0002 away don't count, or a face would hide the text that
    // lies on it.
    touching_ = 1e-4f * whole.largestExtent();
}

bool Surroundings::isHidden(Vec3f point, Vec3f direction) const {
    // Calls visit(i) for those of a group's members that lie on the way, until one says that it hides the point.
    const auto anyIn = [](size_t group, size_t count, const auto& hides) {
        for (size_t i = group * inBall; i < std::min((group + 1) * inBall, count); ++i)
            if (hides(i))
                return true;
        return false;
    };
    const auto triangleHides = [&](size_t i) { return meet(triangles_[i], point, direction) > touching_; };
    const auto ballHides = [&](size_t i) {
        return isPassed(balls_[i], point, direction) && anyIn(i, triangles_.size(), triangleHides);
    };
    for (size_t i = 0; i < groups_.size(); ++i)
        if (isPassed(groups_[i], point, direction) && anyIn(i, balls_.size(), ballHides))
            return true;
    return false;
}

// Tries the point and four others at the distance reach, across the direction; one free ray is
// enough. The helper axis changes where the direction nears x, since the cross product would
// shrink towards zero there.
std::array<uint8_t, Surroundings::side * Surroundings::side> Surroundings::findViews(Vec3f point, float reach) const {
    std::array<uint8_t, side * side> views;
    for (size_t i = 0; i < views.size(); ++i) {
        const Vec3f direction = directionAt(i % side, i / side);
        const Vec3f right =
            normalised(cross(direction, std::abs(direction.x) < 0.7f ? Vec3f{1, 0, 0} : Vec3f{0, 1, 0}));
        const Vec3f up = cross(direction, right);
        const std::array beside{Vec3f{}, right, -right, up, -up};
        const auto isSeen = [&](Vec3f step) { return !isHidden(point + reach * step, direction); };
        views[i] = std::ranges::any_of(beside, isSeen) ? 255 : 0;
    }
    return views;
}

} // namespace GraphicsGLTF
