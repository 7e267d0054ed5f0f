/*
 * Keeps the vertices of the zones in one array and turns the node numbers of elements into places
 * in it. addVertices() returns where a zone starts, and cornersOf() adds the start of a volume to
 * its nodes.
 */
#include "meshimport/SourceMesh.h"

#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <stdexcept>

namespace meshimport {

std::array<int, 4> Corners::sorted() const {
    std::array<int, 4> key = vertices;
    std::ranges::sort(key);
    return key;
}

int SourceMesh::addVertices(std::vector<double> xyz, const std::string& source) {
    // NaN fails the comparison as well, so it is refused along with infinity.
    if (xyz.size() % 3 != 0 || !std::ranges::all_of(xyz, [](double value) { return std::abs(value) < 1e30; }))
        throw std::runtime_error(source + " does not hold three finite numbers for each vertex.");
    const size_t first = coordinates.size() / 3;
    // Vertex numbers are int. The check comes before anything is appended, so a refused zone
    // leaves the mesh as it was.
    if (first + xyz.size() / 3 > INT_MAX)
        throw std::runtime_error("With " + source + " the mesh has too many vertices.");
    if (first == 0)
        coordinates = std::move(xyz);
    else
        coordinates.insert(coordinates.end(), xyz.begin(), xyz.end());
    return int(first);
}

Point SourceMesh::position(int vertex) const {
    const double* const xyz = &coordinates[3 * size_t(vertex)];
    return {xyz[0], xyz[1], xyz[2]};
}

Corners SourceMesh::cornersOf(const Face& face) const {
    const Volume& volume = volumes[face.volume];
    const trovdi::DIElementSet& set = volume.sets[face.set];
    const int* const nodes = &set.connectivity[size_t(face.element) * set.stride];
    Corners corners;
    // Nodes count from 1: with firstVertex 8, node 1 is vertex 8. A triangle leaves the fourth
    // corner at -1.
    std::ranges::transform(trovdi::faceNodes(set.shapeType, face.local), corners.vertices.begin(),
                           [&](int node) { return volume.firstVertex + nodes[node] - 1; });
    return corners;
}

} // namespace meshimport
