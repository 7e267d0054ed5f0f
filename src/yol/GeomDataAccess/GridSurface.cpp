/*
 * Builds a surface from a grid of points: it collects the vertices row by row, reduces rows that
 * fall together to one vertex, then joins neighbouring rows by triangles and quadrilaterals.
 */
#include "yol/GeomDataAccess/GridSurface.h"

#include "yol/Geometry/Geometry.h"

namespace yol {

GeometryAutoPtr makeGridSurface(int rows, int columns, bool isClosed, const std::function<Triplet(int, int)>& pointAt) {
    GeometryAutoPtr surface = GeometryAPI::instance()->newGeometry();
    TripletYOLVector& vertices = surface->getVertices();
    std::vector<int> firstOfRow(rows);
    std::vector<bool> isPoint(rows);
    for (int row = 0; row < rows; ++row) {
        firstOfRow[row] = static_cast<int>(vertices.size());
        const Triplet first = pointAt(row, 0);
        isPoint[row] = true;
        for (int column = 0; column < columns; ++column) {
            const Triplet point = pointAt(row, column);
            vertices.push_back(point);
            // One point that differs from the first by == keeps the whole row, so pointAt must
            // give equal points at a pole.
            isPoint[row] = isPoint[row] && point == first;
        }
        if (isPoint[row])
            vertices.resize(firstOfRow[row] + 1);
    }
    // In a closed surface of 8 columns, column 8 wraps around to 0, which gives 8 faces between
    // two rows; an open one has 7.
    const auto vertexAt = [&](int row, int column) { return firstOfRow[row] + (isPoint[row] ? 0 : column % columns); };

    std::vector<int> triangles, quads;
    for (int row = 0; row + 1 < rows; ++row)
        for (int column = 0; column < (isClosed ? columns : columns - 1); ++column) {
            const int a = vertexAt(row, column), b = vertexAt(row, column + 1);
            const int c = vertexAt(row + 1, column + 1), d = vertexAt(row + 1, column);
            if (isPoint[row] && isPoint[row + 1])
                continue;
            // Here a and b are the same vertex, in the next case c and d. Leaving one out keeps
            // the direction of rotation of the quadrilaterals.
            if (isPoint[row])
                triangles.insert(triangles.end(), {a, c, d});
            else if (isPoint[row + 1])
                triangles.insert(triangles.end(), {a, b, c});
            else
                quads.insert(quads.end(), {a, b, c, d});
        }
    if (!triangles.empty())
        std::ranges::copy(triangles, surface->addFaceSet("TRI", ShapeType::Triangle, triangles.size() / 3)->vertices());
    if (!quads.empty())
        std::ranges::copy(quads, surface->addFaceSet("QUAD", ShapeType::Quadrilateral, quads.size() / 4)->vertices());
    return surface;
}

} // namespace yol
