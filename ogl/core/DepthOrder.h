#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

// A triangle, line or point in window coordinates: pixels, the depth in the same measure, larger is farther.
struct WindowShape {
    using Point = std::array<double, 3>;
    std::array<Point, 3> points;
    uint32_t corners; // 3, 2 or 1
    uint32_t item;    // what it is part of
};

// Hands on the shapes so that each may be painted over those before it. Triangles and lines that pass through a
// triangle are cut there; lines and points on a triangle come after it.
void paintBackToFront(std::vector<WindowShape> shapes, const std::function<void(const WindowShape&)>& paint);
