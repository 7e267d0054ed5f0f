#pragma once

#include "yol/DataHandling/ElementTables.h"
#include "yol/Geometry/Shape.h"

namespace yol {

// Has a fixed number of nodes, and a shapeTable.
constexpr bool isFixedElement(ShapeType type) {
    return type >= ShapeType::Tetrahedron && type <= ShapeType::Pyramid;
}

constexpr bool isElement(ShapeType type) {
    return isFixedElement(type) || type == ShapeType::Polyhedron;
}

constexpr const ElementTable& shapeTable(ShapeType type) {
    return elementTables[static_cast<int>(type) - static_cast<int>(ShapeType::Tetrahedron)];
}

} // namespace yol
