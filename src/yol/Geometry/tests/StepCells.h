#pragma once

#include "yol/Geometry/Geometry.h"

#include <algorithm>

namespace yol {

// Each face is a list of the mesh's nodes that turns outwards.
inline void makePolyhedron(WritableShape cell, const std::vector<std::vector<int>>& faces) {
    std::vector<int> nodes;
    cell.setNumFaces(static_cast<int>(faces.size()));
    for (size_t f = 0; f < faces.size(); ++f) {
        std::vector<int> local;
        for (const int v : faces[f]) {
            const auto known = std::find(nodes.begin(), nodes.end(), v);
            local.push_back(static_cast<int>(known - nodes.begin()));
            if (known == nodes.end())
                nodes.push_back(v);
        }
        cell.setFace(static_cast<int>(f), local);
    }
    cell.setNumVertices(static_cast<int>(nodes.size()));
    for (size_t k = 0; k < nodes.size(); ++k)
        cell.setVertex(static_cast<int>(k), nodes[k]);
}

// An upright column over an outline in the plane z = 0, whose nodes are followed by those above them.
inline void makeColumn(WritableShape cell, const std::vector<int>& outline, int nodesOfOutline) {
    std::vector<std::vector<int>> faces = {{outline.rbegin(), outline.rend()}, outline};
    for (int& node : faces[1])
        node += nodesOfOutline;
    for (size_t i = 0; i < outline.size(); ++i) {
        const int a = outline[i], b = outline[(i + 1) % outline.size()];
        faces.push_back({a, b, b + nodesOfOutline, a + nodesOfOutline});
    }
    makePolyhedron(cell, faces);
}

// Three cubes of 1 m^3 around an edge at (1, 1, z), as one L-shaped cell or as three.
inline Geometry makeStep(bool isOneCell) {
    Geometry mesh;
    for (const float z : {0.f, 1.f})
        for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}, {0, 1}})
            mesh.getVertices().push_back(Triplet(float(x), float(y), z));
    ShapeSet& set = *mesh.addElementSet(0, ShapeType::Polyhedron, isOneCell ? 1 : 3);
    if (isOneCell) {
        makeColumn(set[0], {0, 2, 3, 4, 5, 6}, 8);
        return mesh;
    }
    makeColumn(set[0], {0, 1, 4, 7}, 8);
    makeColumn(set[1], {1, 2, 3, 4}, 8);
    makeColumn(set[2], {7, 4, 5, 6}, 8);
    return mesh;
}

} // namespace yol
