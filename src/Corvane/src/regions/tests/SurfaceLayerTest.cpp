/*
 * Checks how far a point may lie from a domain or a boundary and still be found in it. The tests
 * set a tolerance, search a point and rebuild its place from the weights, which shows where on the
 * geometry it was put. Tolerances are percentages of a diagonal, so the same number reaches
 * further in a larger geometry.
 */
#include "Corvane/src/regions/SurfaceLayer.h"

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

using namespace yol;

namespace {

// The duct reaches from (0, 0, 0) to (2, 1, 1); its diagonal is 2.449 m, that of the inlet at x = 0 is 1.414 m.
class Layer : public EngineFixture {
  protected:
    Layer() { load("duct.res", resultswriter::writeDuct); }

    // The x, y and z that the weights give back; undefined when the point isn't found.
    static Triplet find(const Geometry& geometry, const Triplet& point, const GeometrySearchInfo& info) {
        // Filled by the search, with one weight for each vertex of the shape that was found.
        std::vector<float> weights;
        const shapeIndex found = geometry.findElement(point, weights, info);
        if (!found.isValid())
            return Triplet::undefined();
        TripletD sum;
        for (size_t i = 0; i < weights.size(); ++i)
            sum += TripletD(geometry.getVertices()[static_cast<size_t>(found.shape.getVertex(static_cast<int>(i)))]) *
                   weights[i];
        return Triplet(sum);
    }
    static void expectNear(const Triplet& found, const Triplet& expected) {
        EXPECT_LT((found - expected).length(), 1e-5) << found;
    }
};

} // namespace

TEST_F(Layer, FindsPointsJustOutsideOfADomain) {
    const Geometry& duct = *store.getGeometry("/DATA READER/CASE:Case duct/DOMAIN:Duct");
    GeometrySearchInfo info;
    EXPECT_TRUE(find(duct, {1.2f, 1.02f, 0.4f}, info).isUndefined());
    // The point lies 0.02 m above the duct. 0.5 % of 2.449 m is 0.012 m, too little; 1 % is 0.024
    // m and reaches it, and the point is moved down to y = 1.
    info.setInterpolationTolerance(0.5f);
    EXPECT_TRUE(find(duct, {1.2f, 1.02f, 0.4f}, info).isUndefined());
    info.setInterpolationTolerance(1);
    expectNear(find(duct, {1.2f, 1.02f, 0.4f}, info), {1.2f, 1, 0.4f});
}

TEST_F(Layer, FindsPointsOnBothSidesOfABoundaryAndBesideIt) {
    auto* inlet = dynamic_cast<GeometricZAQObject*>(
        ObjectDB::instance()->getObjectByPath("/DATA READER/CASE:Case duct/BOUNDARY:Inlet"));
    const Geometry& face = *inlet->getGeometry().front();
    GeometrySearchInfo info;
    info.setOctreeLayerTolerance(2); // 0.028 m
    expectNear(find(face, {0.02f, 0.3f, 0.6f}, info), {0, 0.3f, 0.6f});
    expectNear(find(face, {-0.02f, 0.3f, 0.6f}, info), {0, 0.3f, 0.6f});
    expectNear(find(face, {0, -0.01f, 0.6f}, info), {0, 0, 0.6f});
    // 0.04 m is beyond the 0.028 m.
    EXPECT_TRUE(find(face, {0.04f, 0.3f, 0.6f}, info).isUndefined());
    // A negative number is measured by the face that is tried: 10 % of 1.414 m is 0.14 m.
    info.setOctreeLayerTolerance(-10); // of the only face
    expectNear(find(face, {0.04f, 0.3f, 0.6f}, info), {0, 0.3f, 0.6f});
}
