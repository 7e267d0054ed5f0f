#pragma once

#include <array>
#include <cstdint>
#include <span>

namespace yol {

// Nodes and faces of one type of element as the solver numbers them, from 0. Faces run around, outward by the
// right-hand rule. Whoever reads a mesh or computes on it asks here.
struct ElementTable {
    int nodes = 0;
    int faces = 0;
    std::array<uint8_t, 6> faceSizes{};
    std::array<std::array<uint16_t, 4>, 6> faceNodes{};

    std::span<const uint16_t> face(int f) const { return {faceNodes[f].data(), faceSizes[f]}; }
};

inline constexpr ElementTable elementTables[] = {
    // Tetrahedron
    {4, 4, {3, 3, 3, 3}, {{{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}}},
    // Wedge
    {6, 5, {4, 4, 4, 3, 3}, {{{2, 0, 3, 5}, {0, 1, 4, 3}, {1, 2, 5, 4}, {0, 2, 1}, {3, 4, 5}}}},
    // Hexahedron
    {8, 6, {4, 4, 4, 4, 4, 4}, {{{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {3, 2, 6, 7}, {0, 2, 3, 1}, {4, 5, 7, 6}}}},
    // Pyramid
    {5, 5, {3, 3, 3, 3, 4}, {{{3, 0, 4}, {1, 2, 4}, {0, 1, 4}, {2, 3, 4}, {0, 3, 2, 1}}}},
};

} // namespace yol
