/*
 * Checks single shapes, their exits, weights, volumes, centres and slopes, against numbers that
 * can be worked out by hand. The slope tests give the corners a linear field and solve for its
 * gradient from sums over the faces, so the right answer is known whatever the shape. Code for a
 * type fixed at compile time and general code run on the same elements and have to agree.
 */
#include "MixedBox.h"
#include "yol/Geometry/ElementSlopes.h"
#include "yol/Geometry/ShapeWeights.h"

using namespace yol;

// A unit square whose faces run from node to node.
class SquareTest : public testing::Test {
  protected:
    SquareTest() { set[0].setVertex(0, 0), set[0].setVertex(1, 1), set[0].setVertex(2, 2), set[0].setVertex(3, 3); }
    const TripletYOLVector vertices{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    ShapeSet set{ShapeType::Quadrilateral, 1};
    // This is initialised before the constructor's body sets the nodes, so the tests rely on it
    // reading them from the set, which must be declared before it.
    const Shape face = std::as_const(set)[0];
};

TEST_F(SquareTest, ALineLeavesOverTheSideAhead) {
    struct Case {
        Triplet entry, velocity;
        Edge exclude;
        bool leaves;
        Edge exit;
        Triplet point;
        double time;
    };
    // In the first case the speed of 9 at right angles to the square doesn't count: x = 1 is
    // reached after 1 / 2 = 0.5. The second case meets x = 1 at 0.5 and would need 1 to reach y =
    // 1; its excluded side is named against the order of the nodes.
    for (const Case& c : {Case{{0, 0.5f, 0}, {2, 0, 9}, {0, 3}, true, {1, 2}, {1, 0.5f, 0}, 0.5},
                          Case{{0.5f, 0, 0}, {1, 1, 0}, {1, 0}, true, {1, 2}, {1, 0.5f, 0}, 0.5},
                          Case{{0, 0.5f, 0}, {-1, 0, 0}, {0, 3}, false, {}, {}, 0}, // back to where it came from
                          Case{{0.5f, 0.5f, 0}, {0, 0, 1}, {}, false, {}, {}, 0}}) {
        Edge exit;
        Triplet point;
        double time = 0;
        ASSERT_EQ(face.findExit(c.entry, c.velocity, vertices, c.exclude, exit, point, time), c.leaves);
        if (!c.leaves)
            continue;
        EXPECT_TRUE(exit == c.exit);
        EXPECT_EQ(point, c.point);
        EXPECT_NEAR(time, c.time, 1e-9);
    }
}

TEST_F(SquareTest, PointsAndWeightsOnAFace) {
    std::vector<float> weights;
    ASSERT_TRUE(face.constructWeights({0.25f, 0.5f, 0.1f}, vertices, weights));
    // Bilinear weights at x = 0.25, y = 0.5, with the 0.1 off the plane ignored: node 0 has 0.75 *
    // 0.5 = 0.375, node 1 has 0.25 * 0.5 = 0.125.
    EXPECT_EQ(weights, (std::vector<float>{0.375f, 0.125f, 0.125f, 0.375f}));
    EXPECT_TRUE(face.containsPoint({0.25f, 1, 0}, vertices));
    EXPECT_FALSE(face.containsPoint({0.25f, 1.01f, 0}, vertices));
    EXPECT_FALSE(face.containsPoint({0.25f, 0.5f, 0.3f}, vertices));
    Triplet normal;
    ASSERT_TRUE(face.getNormal(vertices, normal));
    EXPECT_EQ(normal, Triplet(0, 0, 1));
    EXPECT_FALSE(face.getNormal(TripletYOLVector(4), normal));
}

// What the compiler laid out for each type is what the faces say.
TEST(Shape, FixedElementsKnowTheirVolumeAndTheSlopesInThem) {
    const MixedBox box;
    const TripletYOLVector& vertices = box.geometry.getVertices();
    const TripletD slope(1, 2, 3);
    // The field x + 2y + 3z has the gradient (1, 2, 3) everywhere. Both ways to sum, by the
    // template's type and by the shape given at run time, must return it.
    const auto check = [&]<ShapeType type>(const Shape& shape) {
        std::vector<ValuedCorner<1>> corners;
        const FixedElement<type> element(shape.getVertices(), vertices.data());
        double volume = 0;
        for (size_t node = 0; node < element.size; ++node) {
            volume += element.weight(node);
            const TripletD place(vertices[size_t(shape.getVertex(int(node)))]);
            corners.push_back({place, {slope.dot(place)}});
        }
        EXPECT_NEAR(volume, shape.volume(vertices), 1e-6);
        for (const ElementSlopes<1>& sums : {sumFaces<type, 1>(corners.data()), sumFaces<1>(shape, corners)}) {
            TripletD found[1];
            EXPECT_NEAR(sums.volume(), shape.volume(vertices), 1e-6);
            EXPECT_TRUE(sums.solve(found));
            EXPECT_NEAR((found[0] - slope).length(), 0, 1e-5);
        }
        return true;
    };
    for (const ShapeSet* set : box.geometry.getElementSets())
        for (size_t i = 0; i < set->size(); ++i)
            visitFixedType(set->getType(), [&]<ShapeType type>() { return check.operator()<type>((*set)[i]); });
}

// Between samples of values, the corner that some faces leave out needn't lie on their edge.
TEST(Shape, SlopesOfLinearFieldsAreExactInAPolyhedronWithGaps) {
    Geometry mesh;
    mesh.getVertices() = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},         {0, 0, 1},
                          {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {0.5f, 0.1f, 1.2f}};
    ShapeSet& set = *mesh.addElementSet(0, ShapeType::Polyhedron, 1);
    // The last two faces go round node 8, but {0, 1, 5, 4} runs straight from 5 to 4, which leaves
    // the triangle 4, 5, 8 open.
    makePolyhedron(set[0],
                   {{0, 3, 2, 1}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}, {4, 8, 7}, {8, 5, 6, 7}});
    const TripletD slope(1, 2, 3);
    std::vector<ValuedCorner<1>> corners;
    // The constant 300 is large beside the slope, so a surface that isn't closed would distort the
    // result clearly if the sums didn't allow for it.
    for (const int node : set.getVertices(0))
        corners.push_back({TripletD(mesh.getVertices()[size_t(node)]),
                           {300 + slope.dot(TripletD(mesh.getVertices()[size_t(node)]))}});
    TripletD found[1];
    ASSERT_TRUE(sumFaces<1>(std::as_const(set)[0], corners).solve(found));
    EXPECT_NEAR((found[0] - slope).length(), 0, 1e-5);
}

TEST(Shape, ValuesBelongToTheCentreOfVolumeOrArea) {
    const TripletYOLVector tapered{{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, // half as wide above
                                   {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}, {1, 0, 0}};
    // The heights come from integrating over the taper. The hexahedron has sections of (2 - z)^2,
    // a volume of 7/3 and a moment of 11/12, which gives 11/28, where the mean of its nodes would
    // be 1/2. The pentagon is the quadrilateral with one more node on its base, so its centre is
    // the same.
    const std::tuple<ShapeType, std::vector<int>, double> shapes[] = {
        {ShapeType::Hexahedron, {0, 1, 3, 2, 4, 5, 7, 6}, 11 / 28.},
        {ShapeType::Wedge, {0, 1, 3, 4, 5, 7}, 11 / 28.},
        {ShapeType::Pyramid, {0, 1, 2, 3, 4}, 1 / 4.},
        {ShapeType::Tetrahedron, {0, 1, 3, 4}, 1 / 4.},
        {ShapeType::Triangle, {0, 1, 4}, 1 / 3.},
        {ShapeType::Quadrilateral, {0, 1, 5, 4}, 4 / 9.},
        {ShapeType::Pentagon, {0, 8, 1, 5, 4}, 4 / 9.}};
    for (const auto& [type, nodes, height] : shapes) {
        Geometry geometry;
        geometry.getVertices() = tapered;
        // Relies on the order of the enum: of the types listed, the solids lie from Tetrahedron to
        // Pyramid, and Pentagon comes after them.
        const bool isFace = type < ShapeType::Tetrahedron || type > ShapeType::Pyramid;
        ShapeSet& set = isFace ? *geometry.addFaceSet("face", type, 0) : *geometry.addElementSet(0, type, 0);
        set.adopt(std::vector(nodes), int(nodes.size()), 0, tapered.size(), "shape");
        EXPECT_NEAR((isFace ? geometry.getFaceCenters() : geometry.getElementCenters())[0].z(), height, 1e-6)
            << int(type);
    }
}

TEST(Shape, APyramidKnowsWhatLiesBesideItsApexAndWhereItsMiddleIs) {
    Geometry pyramid;
    pyramid.getVertices() = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0.5f, 0.5f, 1}};
    pyramid.addElementSet(0, ShapeType::Pyramid, 0)->adopt({0, 1, 2, 3, 4}, 5, 0, 5, "pyramid");
    const Shape element = pyramid.getElement(0, 0);
    double weights[5];
    // At height 1 the pyramid's section shrinks to a point. The place is 0.4 beside the apex in x,
    // so the result must stay clearly positive just below, at and just above it.
    for (const double height : {1 - 1e-6, 1 - 1e-9, 1.0, 1 + 1e-9, 1 + 1e-6})
        EXPECT_GT(findElementWeights(element, {0.9, 0.6, height}, pyramid.getVertices().data(), weights), 0.3);
    // The volume is 1/3 and the apex's share of it is the mean height, 1/4, which makes 1/12.
    EXPECT_NEAR(pyramid.getVertexVolumes()[4], 1 / 12., 1e-6) << "a quarter: the mean height is exact";
}

TEST(Shape, ElementsBeyondTheLastAreNone) {
    Geometry cube;
    cube.getVertices() = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
    cube.addElementSet(0, ShapeType::Hexahedron, 0)->adopt({0, 1, 2, 3, 4, 5, 6, 7}, 8, 0, 8, "cube");
    // There is one set with one element, so an index one too high must give an empty shape, for
    // the element as for the set.
    EXPECT_TRUE(cube.getElement(0, 0));
    EXPECT_FALSE(cube.getElement(0, 1));
    EXPECT_FALSE(cube.getElement(1, 0));
}
