#include "MixedBox.h"
#include "yol/Geometry/FixedElement.h"

using namespace yol;

// A unit square whose faces run from node to node.
class SquareTest : public testing::Test {
  protected:
    SquareTest() { set[0].setVertex(0, 0), set[0].setVertex(1, 1), set[0].setVertex(2, 2), set[0].setVertex(3, 3); }
    const TripletYOLVector vertices{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
    ShapeSet set{ShapeType::Quadrilateral, 1};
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
TEST(Shape, FixedElementsShareVolumeAndGradientAmongTheirNodes) {
    const MixedBox box;
    const TripletYOLVector& vertices = box.geometry.getVertices();
    const auto valueAt = [&](size_t, int v) { return TripletD(1, 2, 3).dot(TripletD(vertices[v])); };
    const auto check = [&]<ShapeType type>(const Shape& shape) {
        const FixedElement<type, 1> element(shape.getVertices(), vertices.data(), valueAt);
        std::vector<double> volumes;
        shape.getSectorVolumes(vertices, volumes);
        TripletD sum;
        for (size_t node = 0; node < element.size; ++node) {
            EXPECT_NEAR(element.volume(node), volumes[node], 1e-7);
            sum += element.sum(0, node);
        }
        for (int f = 0; f < shape.getNumFaces(); ++f)
            for (const LocalNode node : shape.getFace(f))
                sum -= TripletD(shape.getAreaVectorForFace(f, vertices)) *
                       (valueAt(0, shape.getVertex(node)) / static_cast<double>(shape.getFace(f).size()));
        EXPECT_NEAR(sum.length(), 0, 1e-6);
        return true;
    };
    for (const ShapeSet* set : box.geometry.getElementSets())
        for (size_t i = 0; i < set->size(); ++i)
            visitFixedType(set->getType(), [&]<ShapeType type>() { return check.operator()<type>((*set)[i]); });
}

TEST(Shape, ElementsBeyondTheLastAreNone) {
    Geometry cube;
    cube.getVertices() = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}};
    cube.addElementSet(0, ShapeType::Hexahedron, 0)->adopt({0, 1, 2, 3, 4, 5, 6, 7}, 8, 0, 8, "cube");
    EXPECT_TRUE(cube.getElement(0, 0));
    EXPECT_FALSE(cube.getElement(0, 1));
    EXPECT_FALSE(cube.getElement(1, 0));
}

// A layer of one wedge above a triangle, and a rim beyond one of its sides.
TEST(VirtualLayer, PointsBesideASurfaceTakeTheFaceTheyBelongTo) {
    class Layer : public VirtualLayerBase {
      public:
        bool needsVirtualLayerUpdate(const GeometrySearchInfo&) const override { return !hasVirtualLayer(); }
        bool createVirtualLayer(Geometry& geometry, const GeometrySearchInfo&) override {
            getVertices() = {{0, 0, 0},    {1, 0, 0},     {0, 1, 0},     {0, 0, 0.1f},     {1, 0, 0.1f},
                             {0, 1, 0.1f}, {0, -0.1f, 0}, {1, -0.1f, 0}, {0, -0.1f, 0.1f}, {1, -0.1f, 0.1f}};
            const Shape face = (*std::as_const(geometry).getFaceSet("TRI"))[0];
            const auto add = [&](int index, ShapeType type, std::vector<int> nodes) {
                auto set = std::make_unique<ShapeSet>(type, 0);
                set->adopt(std::move(nodes), ShapeSet::getNumVertices(type), 0, 10, "layer");
                ShapeSet& added = *set;
                getElementSetMap()[Geometry::getElementSetName(index)] = std::move(set);
                return added[0];
            };
            add(0, ShapeType::Wedge, {0, 1, 2, 3, 4, 5}).setInterpolationProxy(face);
            add(1, ShapeType::Hexahedron, {6, 7, 0, 1, 8, 9, 3, 4}).setInterpolationProxy(face, {0, 1});
            return true;
        }
    };
    Geometry surface;
    surface.getVertices() = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}};
    surface.addFaceSet("TRI", ShapeType::Triangle, 0)->adopt({0, 1, 2}, 3, 0, 3, "surface");
    surface.registerVirtualLayer(std::make_unique<Layer>());

    std::vector<float> weights;
    GeometrySearchInfo info;
    EXPECT_FALSE(surface.findElement({0.2f, 0.3f, 0.05f}, weights, info).isValid());
    info.setOctreeLayerTolerance(10);
    const shapeIndex above = surface.findElement({0.2f, 0.3f, 0.05f}, weights, info);
    ASSERT_TRUE(above.isValid());
    EXPECT_EQ(above.shape.getType(), ShapeType::Triangle);
    EXPECT_NEAR(weights[1], 0.2, 1e-6);
    EXPECT_NEAR(weights[2], 0.3, 1e-6);
    ASSERT_TRUE(surface.findElement({0.25f, -0.05f, 0.02f}, weights, info).isValid());
    EXPECT_NEAR(weights[0], 0.75, 1e-6);
    EXPECT_EQ(weights[2], 0);
}
