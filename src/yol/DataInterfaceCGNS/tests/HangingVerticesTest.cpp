/*
 * Builds small meshes of cubes on a lattice of 5 by 5 by 5 vertices, lets closePolyhedra change
 * them in place, and checks that the faces of each cell then meet edge to edge. Cells start as
 * lists of outward faces; makeMesh turns them into the tables of an element set, where neighbours
 * share one record of a face. The checks walk from slot to record to vertices.
 */
#include "yol/DataInterfaceCGNS/HangingVertices.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>

using namespace yol;

namespace {

using Faces = std::vector<std::vector<int>>;

// Vertices count from 1: (2, 0, 2) gives 1 + 2 + 5 * 10 = 53 and (4, 4, 4) the last one, 125. An x
// of 5 would run into the next row.
int vertexAt(int x, int y, int z) {
    return 1 + x + 5 * (y + 5 * z);
}

// The sides of a cube from a corner, but for the one above.
Faces makeCube(int x, int y, int z, int size) {
    const auto at = [&](int i, int j, int k) { return vertexAt(x + i * size, y + j * size, z + k * size); };
    // Each side runs counterclockwise seen from outside, so that two sides pass their common edge
    // in opposite directions. After the one below come those at low y, high x, high y and low x.
    return {{at(0, 0, 0), at(0, 1, 0), at(1, 1, 0), at(1, 0, 0)},
            {at(0, 0, 0), at(1, 0, 0), at(1, 0, 1), at(0, 0, 1)},
            {at(1, 0, 0), at(1, 1, 0), at(1, 1, 1), at(1, 0, 1)},
            {at(0, 1, 0), at(0, 1, 1), at(1, 1, 1), at(1, 1, 0)},
            {at(0, 0, 0), at(0, 0, 1), at(0, 1, 1), at(0, 1, 0)}};
}

// A square that looks up.
std::vector<int> squareAt(int x, int y, int z, int size) {
    return {vertexAt(x, y, z), vertexAt(x + size, y, z), vertexAt(x + size, y + size, z), vertexAt(x, y + size, z)};
}

// Neighbours have a face in common.
trovdi::DIDomainGeometry makeMesh(const std::vector<Faces>& cells) {
    trovdi::DIDomainGeometry mesh;
    for (int v = 0; v < 125; ++v)
        for (const int place : {v % 5, v / 5 % 5, v / 25})
            mesh.coordinates.push_back(float(place));
    trovdi::DIElementSet& set = mesh.elementSets.emplace_back();
    set.shapeType = 11;
    set.count = int(cells.size());
    std::map<std::vector<int>, int> records;
    for (const Faces& faces : cells) {
        set.elementFaces.emplace_back(int(faces.size()), int(set.faceSlots.size()));
        for (const std::vector<int>& face : faces) {
            std::vector<int> sorted(face);
            std::ranges::sort(sorted);
            // The key is sorted because neighbours list the same face from opposite sides. The
            // size is taken before the insertion, so a new face gets the index at which its record
            // is appended below.
            const auto [record, isNew] = records.emplace(sorted, int(records.size()));
            if (isNew) {
                set.faceRecords.emplace_back(int(face.size()), int(set.vertexSlots.size()));
                set.vertexSlots.insert(set.vertexSlots.end(), face.begin(), face.end());
            }
            set.faceSlots.push_back(record->second);
            // The stored order suits the cell that named the face first; its neighbour sees the
            // face from behind.
            set.reversed.push_back(!isNew);
        }
    }
    return mesh;
}

std::vector<int> verticesOf(const trovdi::DIElementSet& set, int slot) {
    const auto [size, first] = set.faceRecords[size_t(set.faceSlots[size_t(slot)])];
    return {set.vertexSlots.begin() + first, set.vertexSlots.begin() + first + size};
}

// How many edges of a cell don't belong to two faces, one in each direction.
size_t countOpenEdges(const trovdi::DIElementSet& set, size_t cell) {
    std::map<std::pair<int, int>, int> edges;
    const auto [count, first] = set.elementFaces[cell];
    for (int slot = first; slot < first + count; ++slot) {
        const std::vector<int> face = verticesOf(set, slot);
        for (size_t i = 0; i < face.size(); ++i) {
            const int from = face[i], to = face[(i + 1) % face.size()], way = set.reversed[size_t(slot)] ? -1 : 1;
            // A face adds 1 to an edge that it passes towards the higher vertex and takes 1 off
            // otherwise, so two faces in opposite directions leave 0. If the front of the large
            // cell goes from 105 to 101 but the squares above go from 101 to 103 to 105, three
            // edges stay open.
            edges[std::minmax(from, to)] += from < to ? way : -way;
        }
    }
    return size_t(std::ranges::count_if(edges, [](const auto& edge) { return edge.second != 0; }));
}

} // namespace

// In thin layers the vertices hang farther off an edge than the next layer is.
static void rollUp(trovdi::DIDomainGeometry& mesh) {
    // At x = 1 a vertex lies 1 - cos(0.1) = 0.005 off the chord from x = 0 to x = 2, while the
    // cell is just 0.0002 thick.
    for (size_t v = 0; v < mesh.coordinates.size(); v += 3) {
        const float angle = 0.1f * mesh.coordinates[v], radius = 1 - 1e-4f * mesh.coordinates[v + 2];
        mesh.coordinates[v] = radius * std::sin(angle);
        mesh.coordinates[v + 2] = radius * std::cos(angle);
    }
}

TEST(HangingVertices, CloseCellsBesideSmallerOnes) {
    const Faces halves{squareAt(0, 0, 2, 1), squareAt(1, 0, 2, 1), squareAt(0, 1, 2, 1), squareAt(1, 1, 2, 1)};
    Faces low = makeCube(0, 0, 0, 2), beside = makeCube(2, 0, 0, 2), large = makeCube(0, 0, 0, 4);
    low.insert(low.end(), halves.begin(), halves.end());
    beside.push_back(squareAt(2, 0, 2, 2)); // knows nothing of the small ones at its edge
    // The quarter at (2, 2) is left to the four squares of size 1. So the front gains one vertex,
    // at x = 2, and the side at high y two, at x = 2 and 3.
    for (const int x : {0, 2})
        for (const int y : {0, 2})
            if (x + y < 4)
                large.push_back(squareAt(x, y, 4, 2));
    for (const int x : {2, 3})
        for (const int y : {2, 3})
            large.push_back(squareAt(x, y, 4, 1));
    Faces inLayer = makeCube(0, 0, 0, 2); // with four in place of the face in front
    inLayer.erase(inLayer.begin() + 1);
    inLayer.push_back(squareAt(0, 0, 2, 2));
    for (const int x : {0, 1})
        for (const int z : {0, 1})
            inLayer.push_back(
                {vertexAt(x, 0, z), vertexAt(x + 1, 0, z), vertexAt(x + 1, 0, z + 1), vertexAt(x, 0, z + 1)});
    struct Case {
        const char* name;
        std::vector<Faces> cells;
        std::vector<size_t> corners; // of the first cell's sides, from the one below
    };
    for (const auto& [c, isThin] : {std::pair(Case{"of one size", {low, beside}, {4, 5, 5, 5, 5}}, false),
                                    {{"in a thin layer", {inLayer}, {5, 5, 4, 5}}, true},
                                    {{"of two sizes", {large}, {4, 5, 6, 6, 5}}, false},
                                    {{"none", {beside}, {4, 4, 4, 4, 4}}, false}}) {
        SCOPED_TRACE(c.name);
        trovdi::DIDomainGeometry mesh = makeMesh(c.cells);
        if (isThin)
            rollUp(mesh);
        closePolyhedra(mesh);
        const trovdi::DIElementSet& set = mesh.elementSets[0];
        for (size_t cell = 0; cell < c.cells.size(); ++cell)
            EXPECT_EQ(countOpenEdges(set, cell), 0u) << "cell " << cell;
        for (size_t side = 0; side < c.corners.size(); ++side)
            EXPECT_EQ(verticesOf(set, int(side)).size(), c.corners[side]) << "side " << side;
    }
}

TEST(HangingVertices, AreNotMadeUpWhereAFaceIsMissing) {
    // Without the side above, its four edges have one face each. Unused vertices such as 103 lie
    // on them, yet the five sides must keep their 5 * 4 = 20 slots.
    trovdi::DIDomainGeometry mesh = makeMesh({makeCube(0, 0, 0, 4)});
    closePolyhedra(mesh);
    EXPECT_EQ(mesh.elementSets[0].vertexSlots.size(), 20u);
}
