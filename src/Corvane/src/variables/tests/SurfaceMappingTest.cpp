/*
 * Maps single nodes onto the duct's inlet and checks that each lands on the nearest point of the
 * face, from either side or from beyond its edge, or nowhere if it is too far off. The point is
 * rebuilt from the corner nodes and weights that the mapping's interpolant holds.
 */
#include "Corvane/src/variables/SurfaceMapping.h"

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

using namespace yol;

using Layer = EngineFixture;

// The duct's inlet is the unit square at x = 0; its diagonal is 1.414 m.
TEST_F(Layer, FindsPointsOnBothSidesOfABoundaryAndBesideIt) {
    load("duct.res", resultswriter::writeDuct);
    auto* boundary = dynamic_cast<GeometricZAQObject*>(
        ObjectDB::instance()->getObjectByPath("/DATA READER/CASE:Case duct/BOUNDARY:Inlet"));
    Geometry& inlet = *boundary->getGeometry().front();
    const struct {
        // In percent. A positive one counts from the diagonal of the boundary, a negative one from
        // the size of a face: with -10, 0.04 m is near enough and 0.2 m is not.
        float tolerance;
        Triplet node;
        std::optional<Triplet> place;
    } cases[] = {
        {2, {0.02f, 0.3f, 0.6f}, Triplet(0, 0.3f, 0.6f)}, // within 0.028 m
        {2, {-0.02f, 0.3f, 0.6f}, Triplet(0, 0.3f, 0.6f)},
        {2, {0, -0.01f, 0.6f}, Triplet(0, 0, 0.6f)},
        {2, {0.04f, 0.3f, 0.6f}, std::nullopt},
        {-10, {0.04f, 0.3f, 0.6f}, Triplet(0, 0.3f, 0.6f)}, // of the only face
        {-10, {0.2f, 0.3f, 0.6f}, std::nullopt},
    };
    for (const auto& [tolerance, node, place] : cases) {
        SCOPED_TRACE(testing::Message() << node << " within " << tolerance << " %");
        const SurfaceMapping mapping(TripletYOLVector{node}, {&inlet}, {true, tolerance});
        EXPECT_EQ(mapping.successPercentage, place ? 100 : 0);
        HybridInterpolantData corners;
        mapping.interpolant.getInternalData(0, corners);
        ASSERT_EQ(corners.nodes.empty(), !place);
        TripletD found;
        for (size_t i = 0; i < corners.nodes.size(); ++i)
            found += TripletD(inlet.getVertices()[static_cast<size_t>(corners.nodes[i])]) * corners.weights[i];
        // Without a place both sides are default values, so the misses pass here too; the check of
        // the corners above is what tells them apart.
        EXPECT_LT((Triplet(found) - place.value_or(Triplet())).length(), 1e-5);
    }
}
