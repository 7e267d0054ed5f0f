#pragma once

#include "yol/Geometry/Shape.h"

#include <array>

namespace yol {

// Faces and edges of the element types with a fixed number of nodes: Tetrahedron to Pyramid.
struct ShapeTable {
    int nodes;
    int faces;
    std::array<uint8_t, 6> faceSizes;
    std::array<std::array<LocalNode, 4>, 6> faceNodes;
    int edges;
    std::array<std::array<uint8_t, 2>, 12> edgeNodes;

    std::span<const LocalNode> face(int f) const { return {faceNodes[f].data(), faceSizes[f]}; }
};

inline constexpr ShapeTable shapeTables[] = {
    // Tetrahedron
    {4,
     4,
     {3, 3, 3, 3},
     {{{0, 2, 1}, {0, 1, 3}, {1, 2, 3}, {2, 0, 3}}},
     6,
     {{{0, 1}, {1, 2}, {0, 2}, {0, 3}, {1, 3}, {2, 3}}}},
    // Wedge
    {6,
     5,
     {4, 4, 4, 3, 3},
     {{{2, 0, 3, 5}, {0, 1, 4, 3}, {1, 2, 5, 4}, {0, 2, 1}, {3, 4, 5}}},
     9,
     {{{0, 1}, {1, 2}, {0, 2}, {0, 3}, {1, 4}, {2, 5}, {3, 4}, {4, 5}, {3, 5}}}},
    // Hexahedron
    {8,
     6,
     {4, 4, 4, 4, 4, 4},
     {{{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {3, 2, 6, 7}, {0, 2, 3, 1}, {4, 5, 7, 6}}},
     12,
     {{{0, 1}, {1, 3}, {2, 3}, {0, 2}, {0, 4}, {1, 5}, {3, 7}, {2, 6}, {4, 5}, {5, 7}, {6, 7}, {4, 6}}}},
    // Pyramid
    {5,
     5,
     {3, 3, 3, 3, 4},
     {{{3, 0, 4}, {1, 2, 4}, {0, 1, 4}, {2, 3, 4}, {0, 3, 2, 1}}},
     8,
     {{{0, 1}, {1, 2}, {2, 3}, {0, 3}, {0, 4}, {1, 4}, {2, 4}, {3, 4}}}},
};

constexpr bool isFixedElement(ShapeType type) {
    return type >= ShapeType::Tetrahedron && type <= ShapeType::Pyramid;
}

constexpr bool isElement(ShapeType type) {
    return isFixedElement(type) || type == ShapeType::Polyhedron;
}

constexpr const ShapeTable& shapeTable(ShapeType type) {
    return shapeTables[static_cast<int>(type) - static_cast<int>(ShapeType::Tetrahedron)];
}

} // namespace yol
