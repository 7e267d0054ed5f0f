/*
 * Builds small meshes by hand and compares the edge map made of them with edges counted on paper.
 * The tests cover the numbering from 1 in ascending order, the lookup of absent edges, and a
 * vertex with very many neighbours.
 */
#include "yol/DataInterfaceBase/EdgeMap.h"

#include "yol/DataInterfaceBase/DIGeometry.h"

namespace {

// Two unit cubes side by side: 12 vertices, numbered with x fastest, then y, then z.
trovdi::DIDomainGeometry twoCubes() {
    trovdi::DIDomainGeometry mesh;
    mesh.vertexCount = 12;
    trovdi::DIElementSet hexahedra;
    hexahedra.shapeType = 6;
    hexahedra.count = 2;
    hexahedra.stride = 8;
    hexahedra.connectivity = {1, 2, 4, 5, 7, 8, 10, 11, 2, 3, 5, 6, 8, 9, 11, 12};
    mesh.elementSets.push_back(hexahedra);
    return mesh;
}

TEST(EdgeMap, ListsEachSharedEdgeOnceInOrder) {
    const trovdi::EdgeMap edges(twoCubes());
    // Each cube has 12 edges and the common face has 4 of them, so 12 + 12 - 4 = 20. Vertex 1
    // takes numbers 1 to 3 with its neighbours 2, 4 and 7, which makes {2, 3} the fourth.
    ASSERT_EQ(edges.size(), 20u);
    EXPECT_EQ(edges.find({1, 2})->second, 1);
    EXPECT_EQ(edges.find({2, 3})->second, 4);
    EXPECT_TRUE(edges.find({1, 5}) == edges.end()); // a diagonal
    EXPECT_TRUE(edges.find({99, 100}) == edges.end());

    int index = 0;
    trovdi::DIEdge last;
    for (const auto& [edge, number] : edges) {
        EXPECT_EQ(number, ++index);
        EXPECT_TRUE(last < edge);
        EXPECT_EQ(edges.find(edge)->second, number);
        last = edge;
    }
    EXPECT_EQ(index, 20);
}

// More than a vertex usually has: the hub of a wheel.
TEST(EdgeMap, HasRoomForManyEdgesAtOneVertex) {
    constexpr int spokes = 100;
    trovdi::DIDomainGeometry mesh;
    mesh.vertexCount = spokes + 1;
    trovdi::DIElementSet triangles;
    triangles.shapeType = 2;
    triangles.count = spokes;
    triangles.stride = 3;
    // Triangles run from the last rim vertex down to 2, so the ascending numbers expected below
    // can't stem from the input order. The modulo closes the rim: i = 100 joins vertices 101 and
    // 2.
    for (int i = spokes; i > 0; --i)
        triangles.connectivity.insert(triangles.connectivity.end(), {i + 1, i % spokes + 2, 1});
    mesh.elementSets.push_back(triangles);
    const trovdi::EdgeMap edges(mesh);
    ASSERT_EQ(edges.size(), 2u * spokes);
    for (int i = 1; i <= spokes; ++i)
        EXPECT_EQ(edges.find({1, i + 1})->second, i);
}

} // namespace
