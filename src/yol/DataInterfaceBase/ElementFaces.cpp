#include "yol/DataInterfaceBase/ElementFaces.h"

namespace trovdi {

namespace {

struct Face {
    int count;
    int nodes[4];
};
struct Shape {
    int nodes, faces;
    Face face[6];
};

constexpr Shape shapes[] = {
    {0, 0, {}},
    {2, 0, {}},
    {3, 1, {{3, {0, 1, 2}}}},
    {4, 1, {{4, {0, 1, 2, 3}}}},
    {4, 4, {{3, {0, 2, 1}}, {3, {0, 1, 3}}, {3, {1, 2, 3}}, {3, {2, 0, 3}}}},
    {6, 5, {{4, {2, 0, 3, 5}}, {4, {0, 1, 4, 3}}, {4, {1, 2, 5, 4}}, {3, {0, 2, 1}}, {3, {3, 4, 5}}}},
    {8,
     6,
     {{4, {0, 4, 6, 2}},
      {4, {1, 3, 7, 5}},
      {4, {0, 1, 5, 4}},
      {4, {3, 2, 6, 7}},
      {4, {0, 2, 3, 1}},
      {4, {4, 5, 7, 6}}}},
    {5, 5, {{3, {3, 0, 4}}, {3, {1, 2, 4}}, {3, {0, 1, 4}}, {3, {2, 3, 4}}, {4, {0, 3, 2, 1}}}},
};

const Shape& shapeOf(int type) {
    return type >= 0 && type < int(std::size(shapes)) ? shapes[type] : shapes[0];
}

} // namespace

int nodeCount(int shapeType) {
    return shapeOf(shapeType).nodes;
}

int faceCount(int shapeType) {
    return shapeOf(shapeType).faces;
}

std::span<const int> faceNodes(int shapeType, int face) {
    const Shape& shape = shapeOf(shapeType);
    if (face < 1 || face > shape.faces)
        return {};
    return {shape.face[face - 1].nodes, size_t(shape.face[face - 1].count)};
}

} // namespace trovdi
