/*
 * Looks points up in the box mesh and checks that the elements and weights found give the points
 * back. The helper mix() turns a result into a place again, so the check holds whichever element
 * was chosen where several meet. Other tests follow a line or a circle to the faces, or look for
 * the nearest one, after calculateFaces() has run.
 */
#include "MixedBox.h"

using namespace yol;

namespace {

Triplet mix(const shapeIndex& found, const std::vector<float>& weights, const TripletYOLVector& vertices) {
    TripletD sum;
    for (size_t i = 0; i < weights.size(); ++i)
        sum += TripletD(vertices[found.shape.getVertex(int(i))]) * weights[i];
    return Triplet(sum);
}

} // namespace

TEST(Search, FindsEveryPointOfTheBox) {
    const MixedBox box;
    const Geometry& mesh = box.geometry;
    std::mt19937 random(3);
    const auto next = [&] { return float(random() / 4294967296.0); };
    const GeometrySearchInfo remembering;
    // Mesh nodes come first: several elements meet there, and the different ways to search must
    // still choose the same one.
    std::vector<Triplet> points(mesh.getVertices().begin(), mesh.getVertices().end());
    for (int i = 0; i < 20000; ++i)
        points.emplace_back(next(), next(), next());
    for (const ShapeSet* set : mesh.getElementSets()) // places on common faces
        for (size_t i = 0; i < set->size(); i += 7)
            for (int f = 0; f < (*set)[i].getNumFaces(); ++f) {
                TripletD middle;
                for (const LocalNode node : (*set)[i].getFace(f))
                    middle += TripletD(mesh.getVertices()[(*set)[i].getVertex(node)]);
                points.emplace_back(middle / double((*set)[i].getFace(f).size()));
            }
    std::vector<std::pair<Shape, std::vector<float>>> together(points.size());
    // Each call stores under the index of its point, so the order of calls doesn't matter. A point
    // that is never reported keeps an empty entry, which fails the comparison below.
    mesh.findElements(points, [&](size_t i, const shapeIndex& found, const std::vector<float>& weights) {
        together[i] = {found.shape, weights};
    });
    for (size_t i = 0; i < points.size(); ++i) {
        const Triplet& p = points[i];
        std::vector<float> weights, again;
        const shapeIndex found = mesh.findElement(p, weights, {});
        ASSERT_TRUE(found.isValid()) << p;
        EXPECT_LT((mix(found, weights, mesh.getVertices()) - p).length(), 2e-6) << p << int(found.shape.getType());
        // A search object kept from point to point must lead to exactly the element and weights
        // that a new one gives.
        const shapeIndex same = mesh.findElement(p, again, remembering);
        EXPECT_TRUE(same.shape == found.shape) << p;
        EXPECT_EQ(again, weights);
        EXPECT_TRUE(together[i] == std::pair(found.shape, weights)) << p;
    }
    std::vector<float> weights;
    EXPECT_FALSE(mesh.findElement({1.001f, 0.5f, 0.5f}, weights, {}).isValid());
    EXPECT_FALSE(mesh.findElement(Triplet::undefined(), weights, {}).isValid());
}

TEST(Search, FindsTheMiddleOfEachElement) {
    const MixedBox box(4, 0);
    for (const ShapeSet* set : box.geometry.getElementSets())
        for (size_t i = 0; i < set->size(); ++i) {
            std::vector<float> weights;
            const Triplet middle = (*set)[i].calcCentroid(box.geometry.getVertices());
            const shapeIndex found = box.geometry.findElement(middle, weights, {});
            ASSERT_TRUE(found.isValid()) << middle;
            EXPECT_LT((mix(found, weights, box.geometry.getVertices()) - middle).length(), 1e-6);
        }
}

TEST(Search, NearElementsBeginWithTheOneThatHoldsThePoint) {
    const MixedBox box;
    const Triplet node = box.geometry.getVertices()[36 * 2 + 6 * 2 + 2];
    const std::vector<shapeIndex> near = box.geometry.findAllElementsNear(node);
    ASSERT_GT(near.size(), 8u);
    EXPECT_TRUE(near[0].shape.containsPoint(node, box.geometry.getVertices()));
}

TEST(Search, MeetsFacesAlongLinesAndCircles) {
    MixedBox box;
    box.geometry.calculateFaces();
    Triplet way;
    // The result is the way from the start, not the place: from x = 0.2 to the face x = 0 it is
    // -0.2, although the direction has length 3.
    ASSERT_TRUE(box.geometry.intersectFacesWithLine({0.2f, 0.3f, 0.4f}, {-3, 0, 0}, way));
    EXPECT_NEAR(way.x(), -0.2, 1e-6);
    ASSERT_TRUE(box.geometry.intersectFacesWithLine({0, 0.3f, 0.4f}, {1, 0, 0}, way)); // not where it stands
    EXPECT_NEAR(way.x(), 1, 1e-6);
    EXPECT_FALSE(box.geometry.intersectFacesWithLine({0.5f, 2, 0.5f}, {1, 0, 0}, way));

    double angle = 0; // around the edge x = y = 0 from inside to the face y = 0
    // The angle is in radians and has a sign. The start stands at atan2(0.2, 0.5) = 0.38, so
    // turning back by that meets y = 0, sooner than 1.19 forwards to x = 0.
    ASSERT_TRUE(box.geometry.intersectFacesWithCircle({0.5f, 0.2f, 0.3f}, {0, 0, 0}, {0, 0, 5}, angle));
    EXPECT_NEAR(angle, -std::atan2(0.2, 0.5), 1e-6);
}

TEST(Search, NearestFaceOfASurface) {
    MixedBox box;
    box.geometry.calculateFaces();
    Triplet place;
    std::vector<float> weights;
    // The weights belong to the nodes of the face, so mix() must give the nearest place, not the
    // point that was asked for.
    const shapeIndex face = box.geometry.findNearestFace({0.4f, 1.5f, 0.7f}, place, weights);
    ASSERT_TRUE(face.isValid());
    EXPECT_LT((place - Triplet(0.4f, 1, 0.7f)).length(), 1e-6);
    EXPECT_LT((mix(face, weights, box.geometry.getVertices()) - place).length(), 1e-6);
}
