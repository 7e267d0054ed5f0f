/*
 * Places sample points on a cut plane, on lines and in a volume, and checks where they land and
 * which values they take over. The fixture cuts its box at x = 0.43 before each test, and sample()
 * keeps each result alive for the rest of it. Where points stem from the box, the field
 * interpolated at them is compared with their own coordinates. Two tests build an
 * ExternalInterpolant directly to see how points inside and outside a domain are looked up.
 */
#include "MixedBox.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/SamplePointsGeometry.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"

using namespace yol;

namespace {

// The domain's z coordinate serves as the field, so the right value at a sample is its own z,
// whichever element it lies in. A wrong element or wrong weights show as a difference.
void expectValuesFromDomain(const Geometry& samples, const Geometry& domain) {
    const ScalarVariable z(domain.getVertices(), 2);
    FloatYOLVectorConcrete values;
    samples.getInterpolant()->interpolate({&z}, VarType::Current, values);
    for (size_t i = 0; i < values.size(); ++i)
        ASSERT_NEAR(values[i], samples.getVertices()[i].z(), 2e-6);
}

} // namespace

class SamplingTest : public testing::Test {
  protected:
    SamplingTest() {
        GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, {1, 0, 0}, 0.43);
    }
    SamplePointsGeometry& sample(const Geometry& source, const SamplePointsGeometry::Options& options) {
        const Geometry* const parts[] = {&source};
        // The vector holds pointers, so references handed out earlier stay valid when it grows;
        // ASeedGivesTheSamePoints holds three at once.
        taken.push_back(std::move(SamplePointsGeometry::sampleParts(parts, options).front()));
        return *taken.back();
    }
    const MixedBox box;
    Geometry plane;
    std::vector<std::unique_ptr<SamplePointsGeometry>> taken;
    using Method = SamplePointsGeometry::Method;
};

TEST_F(SamplingTest, EquallySpacedPointsKeepTheirDistance) {
    SamplePointsGeometry& samples = sample(plane, {.method = Method::EquallySpaced, .count = 100, .withNormals = true});
    ASSERT_EQ(samples.getNumVertices(), 100);
    expectValuesFromDomain(samples, box.geometry);
    // A hundred points on a unit square have an area of 0.01 each, as in a square grid of pitch
    // 0.1. The limit of 0.06 allows for irregular placing but not for clusters.
    for (int i = 0; i < 100; ++i)
        for (int k = 0; k < i; ++k)
            EXPECT_GT((samples.getVertices()[i] - samples.getVertices()[k]).length(), 0.06);
    EXPECT_NEAR(samples.getVectorVariable("Normal")->getTripletValues()[42].x(), 1, 1e-6);
}

TEST_F(SamplingTest, TheEndOfAClosedLineIsItsBeginning) {
    for (const int squares : {1, 2}) {
        Geometry lines;
        for (int i = 0; i < squares; ++i) {
            for (const auto& [x, y] : {std::pair{0.f, 0.f}, {1.f, 0.f}, {1.f, 1.f}, {0.f, 1.f}})
                lines.getVertices().push_back({x, y, 2.f * float(i)});
            // Pairs of nodes, the last one leading back to corner 0. The second square lies at z =
            // 2, so it shares no place with the first.
            for (const int corner : {0, 1, 1, 2, 2, 3, 3, 0})
                lines.getLines().push_back(4 * i + corner);
        }
        // The outline is 4 long, so four samples stand 1 apart. If both ends of the loop were
        // taken, two samples would share a place and the set would be smaller than the count.
        const SamplePointsGeometry& samples = sample(lines, {.method = Method::EquallySpaced, .count = 4 * squares});
        std::set<std::array<long, 3>> places;
        for (const Triplet& p : samples.getVertices())
            places.insert({std::lround(p.x()), std::lround(p.y()), std::lround(p.z())});
        EXPECT_EQ(places.size(), 4u * size_t(squares));
    }
}

TEST_F(SamplingTest, ASeedGivesTheSamePoints) {
    const SamplePointsGeometry& a = sample(plane, {.method = Method::Random, .count = 20, .seed = 5});
    const SamplePointsGeometry& b = sample(plane, {.method = Method::Random, .count = 20, .seed = 5});
    const SamplePointsGeometry& c = sample(plane, {.method = Method::Random, .count = 20, .seed = 6});
    EXPECT_TRUE(std::equal(a.getVertices().begin(), a.getVertices().end(), b.getVertices().begin()));
    EXPECT_FALSE(std::equal(a.getVertices().begin(), a.getVertices().end(), c.getVertices().begin()));
}

TEST_F(SamplingTest, AGridMeetsEachFaceOnce) {
    SamplePointsGeometry& samples =
        sample(plane, {.method = Method::RectangularGrid, .spacing = 0.25, .aspectRatio = 0.5});
    // A grid point on a side shared by two faces could be reported by both. Rounding to
    // thousandths makes such twins equal, and the set then has fewer entries than there are
    // samples.
    std::set<std::pair<int, int>> places;
    for (const Triplet& p : samples.getVertices())
        places.insert({int(std::lround(p.y() * 1000)), int(std::lround(p.z() * 1000))});
    EXPECT_EQ(places.size(), size_t(samples.getNumVertices()));
    // Spacing 0.25 gives 5 lines across the unit square, and 0.25 * 0.5 = 0.125 gives 9. Without
    // one border line each way 4 * 8 = 32 remain, 13 fewer.
    EXPECT_NEAR(samples.getNumVertices(), 5 * 9, 14); // border lines may fall to either side
    expectValuesFromDomain(samples, box.geometry);
}

TEST_F(SamplingTest, VolumesAreSampledInside) {
    SamplePointsGeometry& samples = sample(box.geometry, {.method = Method::EquallySpaced, .count = 200});
    ASSERT_EQ(samples.getNumVertices(), 200);
    TripletD mean;
    for (const Triplet& p : samples.getVertices())
        mean += TripletD(p) / 200;
    EXPECT_NEAR((mean - TripletD(0.5, 0.5, 0.5)).length(), 0, 0.05);
    expectValuesFromDomain(samples, box.geometry);
}

TEST_F(SamplingTest, PointsAreLookedUpInTheirDomain) {
    TripletYOLVector points{{0.5f, 0.5f, 0.25f}, {2, 2, 2}, {1.0005f, 0.3f, 0.9f}};
    Geometry samples;
    samples.getVertices() = points;
    const auto strict = ExternalInterpolant::make(points, {&box.geometry});
    ASSERT_TRUE(strict);
    EXPECT_EQ(strict->getDomainNumber(0), 0);
    EXPECT_LT(strict->getDomainNumber(1), 0);
    EXPECT_LT(strict->getDomainNumber(2), 0);
    // Domain numbers count the null entry, so the box is number 1 here. The third point lies
    // 0.0005 beyond x = 1, near enough with this tolerance.
    const auto tolerant =
        ExternalInterpolant::make(points, {nullptr, &box.geometry}, ExternalInterpolant::Outside::Undefined, 0.1f);
    EXPECT_LT(tolerant->getDomainNumber(1), 0);
    EXPECT_EQ(tolerant->getDomainNumber(2), 1);
    // Points outside now take the value at the nearest place on the boundary: (2, 2, 2) gets that
    // of the corner, z = 1.
    samples.setInterpolant(
        ExternalInterpolant::make(points, {&box.geometry}, ExternalInterpolant::Outside::NearestBoundary));
    const ScalarVariable z(box.geometry.getVertices(), 2);
    FloatYOLVectorConcrete values;
    samples.getInterpolant()->interpolate({&z}, VarType::Current, values);
    EXPECT_NEAR(values[0], 0.25, 1e-6);
    EXPECT_NEAR(values[1], 1, 1e-6);
    EXPECT_NEAR(values[2], 0.9, 1e-5);
    EXPECT_FALSE(ExternalInterpolant::make({{5, 5, 5}}, {&box.geometry}));
}

TEST_F(SamplingTest, MillionsOfPointsAreLookedUpAsFewAre) {
    Geometry samples;
    TripletYOLVector& points = samples.getVertices();
    points.resize(2'200'000);
    for (size_t i = 0; i < points.size(); ++i)
        points[i] = {0.3f, 0.6f, float(i % 1009) / 1008};
    for (const size_t outside : {size_t(0), size_t(2'099'999)})
        points[outside] = {2, 2, 2};
    std::unique_ptr<ExternalInterpolant> way = ExternalInterpolant::make(points, {&box.geometry});
    // The lookup used the old places. Now z becomes UNDEFINED, because that is the value expected
    // below where no element was found.
    for (const size_t outside : {size_t(0), size_t(2'099'999)}) {
        EXPECT_LT(way->getDomainNumber(outside), 0);
        points[outside] = {2, 2, UNDEFINED};
    }
    samples.setInterpolant(std::move(way));
    expectValuesFromDomain(samples, box.geometry);
}

TEST_F(SamplingTest, AGroupOfSurfacesHasTheirValuesAndAreas) {
    Geometry other;
    GeometryIntersector::intersectWithGeometry(&other, box.geometry.getName(), &box.geometry, {0, 0, 1}, 0.7);
    SurfaceGroupGeometry group;
    group.addPart(plane);
    group.addPart(other);
    group.finish();
    EXPECT_EQ(group.getNumVertices(), plane.getNumVertices() + other.getNumVertices());
    expectValuesFromDomain(group, box.geometry);

    // Both squares have area 1, with mean heights of 0.5 and 0.7, so weighting by vertex areas
    // gives 0.6 however many nodes each part has.
    double area = 0, height = 0;
    for (int v = 0; v < group.getNumVertices(); ++v) {
        area += group.getVertexAreas()[v];
        height += group.getVertexAreas()[v] * group.getVertices()[v].z();
    }
    EXPECT_NEAR(height / area, (0.5 + 0.7) / 2, 1e-3);
}
