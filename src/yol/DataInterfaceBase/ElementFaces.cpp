/*
 * Looks up the nodes and faces of an element shape. Types 0 to 3 come from a small table here,
 * later ones from yol::elementTables, and a type outside both gets the empty entry.
 */
#include "yol/DataInterfaceBase/ElementFaces.h"

#include "yol/DataHandling/ElementTables.h"

namespace trovdi {

namespace {

// No shape, bar, triangle, quadrilateral.
constexpr yol::ElementTable flatShapes[] = {{}, {2}, {3, 1, {3}, {{{0, 1, 2}}}}, {4, 1, {4}, {{{0, 1, 2, 3}}}}};
// With four flat shapes, type 4 is entry 0 of yol::elementTables.
constexpr int firstSolid = int(std::size(flatShapes)), end = firstSolid + int(std::size(yol::elementTables));

const yol::ElementTable& tableOf(int type) {
    if (type < 0 || type >= end)
        return flatShapes[0];
    return type < firstSolid ? flatShapes[type] : yol::elementTables[type - firstSolid];
}

} // namespace

int nodeCount(int shapeType) {
    return tableOf(shapeType).nodes;
}

int faceCount(int shapeType) {
    return tableOf(shapeType).faces;
}

std::span<const uint16_t> faceNodes(int shapeType, int face) {
    const yol::ElementTable& table = tableOf(shapeType);
    // Faces count from 1 outside and from 0 in the table; others give an empty span.
    return face < 1 || face > table.faces ? std::span<const uint16_t>() : table.face(face - 1);
}

} // namespace trovdi
