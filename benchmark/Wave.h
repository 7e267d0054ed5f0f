/*
 * Makes a square sheet with ripples around its middle, as plain arrays: three coordinates and a
 * value from 0 to 1 per node, and for each triangle the number 3 and its three node indices.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <vector>

// A round wave of two triangles per cell.
struct Wave {
    std::vector<float> vertices, values;
    std::vector<int32_t> faces;
    int triangles;
    static constexpr std::array colourMap{0.f, 0.f, 0.f, 1.f, .5f, 0.f, 1.f, 0.f, 1.f, 1.f, 0.f, 0.f};

    explicit Wave(int millions) {
        // One million gives n = 707 and 999,698 triangles.
        const int n = static_cast<int>(std::sqrt(millions * 0.5e6));
        triangles = 2 * n * n;
        for (int j = 0; j <= n; ++j)
            for (int i = 0; i <= n; ++i) {
                const float x = static_cast<float>(i) / static_cast<float>(n),
                            y = static_cast<float>(j) / static_cast<float>(n);
                const float r = std::hypot(x - 0.5f, y - 0.5f), z = 0.12f * std::cos(18 * r) * std::exp(-2 * r);
                vertices.insert(vertices.end(), {x, y, z});
                // The crest of 0.12 gives 1, but the deepest trough, with z near -0.085, would
                // fall just below 0 without the clamp.
                values.push_back(std::clamp((z + 0.08f) / 0.2f, 0.f, 1.f));
            }
        faces.reserve(4 * static_cast<size_t>(triangles));
        for (int j = 0; j < n; ++j)
            for (int i = 0; i < n; ++i) {
                // With n = 2, the cell i = 1, j = 1 has a = 4 and b = 7, hence the triangles 4, 5,
                // 8 and 4, 8, 7.
                const int a = j * (n + 1) + i, b = a + n + 1;
                faces.insert(faces.end(), {3, a, a + 1, b + 1, 3, a, b + 1, b});
            }
    }
};
