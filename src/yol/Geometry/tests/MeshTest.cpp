/*
 * Checks volumes, areas, outer faces and connectivity of a Geometry against results that can be
 * worked out by hand. The mixed unit cube serves where totals must come to 1 or 6 however its
 * inner nodes are displaced, while small meshes built in place serve where faces or single nodes
 * are counted. Each test makes its own mesh, so they share no state and can run in any order.
 * Tests that ask for outer faces call calculateFaces() first.
 */
#include "MixedBox.h"
#include "yol/Exception/Exceptions.h"

#include <algorithm>
#include <numeric>
#include <random>

using namespace yol;

namespace {

// Adds floats up in double, so that rounding over many values doesn't eat up the tolerances of the
// tests.
double sum(const FloatYOLVector& values) {
    double total = 0;
    for (size_t i = 0; i < values.size(); ++i)
        total += values[i];
    return total;
}

} // namespace

TEST(Mesh, ElementsOfAllTypesFillTheBox) {
    const MixedBox box;
    const Geometry& mesh = box.geometry;
    // With its default n of 5 the box has 50 wedges, 40 hexahedra and 20 polyhedra, so no set
    // passes by being nearly empty.
    for (const ShapeSet* set : mesh.getElementSets()) {
        EXPECT_GT(set->size(), 10u) << static_cast<int>(set->getType());
        std::vector<double> sectors;
        // The vector of sectors is handed on from element to element, so whatever the previous one
        // left in it must not change the result.
        for (size_t i = 0; i < set->size(); ++i) {
            const double volume = (*set)[i].volume(mesh.getVertices());
            EXPECT_GT(volume, 0);
            EXPECT_NEAR((*set)[i].getSectorVolumes(mesh.getVertices(), sectors), volume, 1e-9);
        }
    }
    // Outer nodes stay within the faces of the cube, so the cells fill a volume of 1 although
    // inner nodes are displaced. The vertices share out the same volume.
    EXPECT_NEAR(sum(mesh.getElementVolumes()), 1, 1e-5);
    EXPECT_NEAR(sum(mesh.getVertexVolumes()), 1, 1e-5);
}

// A long row of cubes whose nodes are numbered along it, or at random.
TEST(Mesh, VertexVolumesDontDependOnTheNumbersOfTheVertices) {
    constexpr int cubes = 40'000, nodes = 4 * (cubes + 1);
    for (const bool isAtRandom : {false, true}) {
        std::vector<int> numbers(nodes);
        std::iota(numbers.begin(), numbers.end(), 0);
        if (isAtRandom)
            std::shuffle(numbers.begin(), numbers.end(), std::mt19937(1));
        Geometry mesh;
        mesh.getVertices().resize(nodes);
        // Here i is a place in the row and numbers[i] the vertex that stands there. Place 14 lies
        // at x = 14 / 4 = 3, y = 0 and z = 1.
        for (int i = 0; i < nodes; ++i)
            mesh.getVertices()[static_cast<size_t>(numbers[static_cast<size_t>(i)])] =
                Triplet(float(i / 4), float(i % 2), float(i / 2 % 2));
        ShapeSet& set = *mesh.addElementSet(0, ShapeType::Hexahedron, cubes);
        // Bit 0 of a corner steps along the row, the other two pick one of the four nodes at that
        // x. Corner 5 of cube 2 is place 4 * (2 + 1) + 2 = 14.
        for (int i = 0; i < cubes; ++i)
            for (const int corner : {0, 1, 2, 3, 4, 5, 6, 7}) // counts x first
                set[static_cast<size_t>(i)].setVertex(corner,
                                                      numbers[static_cast<size_t>(4 * (i + corner % 2) + corner / 2)]);
        const FloatYOLVector& volumes = mesh.getVertexVolumes();
        // A cube gives an eighth of its volume to each corner. The four nodes at either end belong
        // to one cube, the others to two, hence 0.125 and 0.25.
        for (int i = 0; i < nodes; ++i)
            ASSERT_NEAR(volumes[static_cast<size_t>(numbers[static_cast<size_t>(i)])],
                        i < 4 || i >= 4 * cubes ? 0.125 : 0.25, 1e-4)
                << i;
    }
}

TEST(Mesh, OuterFacesEncloseTheElements) {
    MixedBox box;
    ASSERT_TRUE(box.geometry.calculateFaces());
    Geometry& mesh = box.geometry;
    EXPECT_EQ(mesh.getFaceSetNames(), (std::vector<std::string>{"TRI", "QUAD", "POLYGON"}));
    // The polyhedra of the box have triangles and quads only, yet the empty set must still exist.
    EXPECT_EQ(mesh.getFaceSet("POLYGON")->size(), 0u);
    EXPECT_NEAR(sum(mesh.getFaceAreas()), 6, 1e-5);
    EXPECT_NEAR(sum(mesh.getVertexAreas()), 6, 1e-5);
    // By the divergence theorem, a closed surface whose area vectors point outward encloses the
    // sum of centre · area / 3. For the unit cube, the sides through the origin give 0 and the
    // other three 1/3 each. A face that is missing or turned inward spoils the sum.
    double volume = 0;
    for (int f = 0; f < mesh.getNumFaces(); ++f)
        volume += mesh.getFaceCenters()[f].dot(mesh.getFaceAreaVectors()[f]) / 3;
    EXPECT_NEAR(volume, 1, 1e-5);
    YOLVector<Edge> free;
    mesh.getFreeEdges(free);
    EXPECT_TRUE(free.empty());
}

TEST(Mesh, OuterFacesAreThoseOfOneElementOnly) {
    for (const int count : {1, 3}) { // tetrahedra on the same triangle
        Geometry mesh;
        mesh.getVertices() = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, 2}, {0, 0, 3}};
        ShapeSet& set = *mesh.addElementSet(0, ShapeType::Tetrahedron, static_cast<size_t>(count));
        // The tetrahedra share nodes 0, 1 and 2 and differ in their tip. A single one shows 4
        // faces; three show 3 * 3 = 9, since the shared triangle belongs to more than one element
        // and drops out.
        for (int i = 0; i < count; ++i)
            for (int node = 0; node < 4; ++node)
                set[static_cast<size_t>(i)].setVertex(node, node < 3 ? node : 3 + i);
        mesh.calculateFaces();
        EXPECT_EQ(mesh.getNumFaces(), count == 1 ? 4 : 9);
    }
}

TEST(Mesh, PolyhedraMayHaveAnyNumberOfFaces) {
    constexpr int sides = 70; // of two columns, one on the other
    Geometry mesh;
    // Coordinates aren't filled in, since only connectivity decides the counts below.
    mesh.getVertices() = TripletYOLVector(3 * sides);
    ShapeSet& set = *mesh.addElementSet(0, ShapeType::Polyhedron, 2);
    std::vector<int> below(sides), above(sides);
    std::iota(below.begin(), below.end(), 0);
    std::iota(above.begin(), above.end(), sides);
    // Column 0 takes vertices 0 to 139 and column 1 takes 70 to 209, so they share the ring from
    // 70 to 139.
    for (int i = 0; i < 2; ++i) {
        WritableShape column = set[static_cast<size_t>(i)];
        column.setNumVertices(2 * sides);
        for (int node = 0; node < 2 * sides; ++node)
            column.setVertex(node, i * sides + node);
        column.setNumFaces(sides + 2);
        // Faces name nodes by their place within the column, not by vertex number. The last side
        // wraps round to {69, 0, 70, 139}.
        for (int side = 0; side < sides; ++side) {
            const int next = (side + 1) % sides;
            column.setFace(side, std::vector<int>{side, next, next + sides, side + sides});
        }
        column.setFace(sides, below);
        column.setFace(sides + 1, above);
    }
    mesh.calculateFaces();
    // All 70 sides of both columns are outside, but of the four end polygons the two on the shared
    // ring cancel out.
    EXPECT_EQ(mesh.getFaceSet("QUAD")->size(), 2u * sides);
    EXPECT_EQ(mesh.getFaceSet("POLYGON")->size(), 2u);
}

TEST(Mesh, RefusesConnectivityBeyondItsNodes) {
    ShapeSet set(ShapeType::Triangle, 0);
    // The arguments after the list are the numbers per element, the number of the first node and
    // the count of nodes, so 1 to 4 are valid here. In turn: 5 is too high, 0 too low, four
    // numbers don't make whole triangles, and two per element are too few for one.
    EXPECT_THROW(set.adopt({1, 2, 5}, 3, 1, 4, "Duct"), data::error);
    EXPECT_THROW(set.adopt({1, 2, 0}, 3, 1, 4, "Duct"), data::error);
    EXPECT_THROW(set.adopt({1, 2, 3, 4}, 3, 1, 4, "Duct"), data::error);
    EXPECT_THROW(set.adopt({1, 2}, 2, 1, 4, "Duct"), data::error);
    // The fourth number of each group is skipped, so the 9 does no harm though no such node
    // exists. The second triangle {4, 3, 2} is stored counted from zero, as 3, 2, 1.
    set.adopt({1, 2, 4, 9, 4, 3, 2, 9}, 4, 1, 4, "Duct"); // one number too many each
    ASSERT_EQ(set.size(), 2u);
    EXPECT_EQ(set[1].getVertex(0), 3);
    EXPECT_EQ(set[1].getVertex(2), 1);
}

TEST(Mesh, PolyhedraKeepTheirFacesWhenOneChanges) {
    const MixedBox box;
    ShapeSet set = *box.geometry.getElementSet(Geometry::getElementSetName(4));
    // Copied out before the change, as the comparison needs the nodes from before setFace().
    const std::vector<LocalNode> second(set[0].getFace(1).begin(), set[0].getFace(1).end());
    // Each edge of a closed polyhedron borders two faces, so the sides of all faces count it
    // twice.
    const auto countEdges = [&] {
        int sides = 0;
        for (int f = 0; f < set[1].getNumFaces(); ++f)
            sides += static_cast<int>(set[1].getFace(f).size());
        return sides / 2;
    };
    const int edges = countEdges();
    // Five nodes replace a face of three or four, so the new face can't just overwrite the old
    // one's nodes in equal space.
    set[0].setFace(0, std::vector<int>{5, 4, 3, 2, 1});
    EXPECT_EQ(set[0].getFace(0).size(), 5u);
    EXPECT_TRUE(std::equal(second.begin(), second.end(), set[0].getFace(1).begin(), set[0].getFace(1).end()));
    EXPECT_EQ(countEdges(), edges);
    // A cell with 8 corners and six quads has 24 / 2 = 12 edges: 8 - 12 + 6 = 2. Splitting a quad
    // adds one edge and one face, which keeps the 2.
    EXPECT_EQ(set[1].getNumVertices() - edges + set[1].getNumFaces(), 2); // Euler
}
