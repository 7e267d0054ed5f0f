/*
 * Cuts, clips, selects and joins surfaces and lines, and measures the results mainly by total
 * length or area, which gaps make too small and doubled pieces too large. Fields go in as one
 * float per node, made by valuesOf() from a function of place. Geometries derived from the box are
 * also checked for an interpolant that still gives the box's x. Many cases put nodes or sides
 * exactly on the level, the line or the other surface, where rounding could decide which face a
 * piece belongs to.
 */
#include "yol/Geometry/SurfaceOps.h"

#include "MixedBox.h"
#include "yol/Geometry/GeometryIntersector.h"

#include <numeric>
#include <random>

using namespace yol;

namespace {

double totalArea(const Geometry& surface) {
    double area = 0;
    for (size_t i = 0; i < surface.getFaceAreas().size(); ++i)
        area += surface.getFaceAreas()[i];
    return area;
}

// Lines are pairs of node indices: segment i has entries 2 * i and 2 * i + 1, and a node shared by
// two segments is listed twice.
double totalLength(const Geometry& geometry) {
    double length = 0;
    for (size_t i = 0; i + 1 < geometry.getLines().size(); i += 2)
        length += (geometry.getVertices()[geometry.getLines()[i]] - geometry.getVertices()[geometry.getLines()[i + 1]])
                      .length();
    return length;
}

FloatYOLVectorConcrete valuesOf(const Geometry& geometry, const std::function<double(const Triplet&)>& function) {
    FloatYOLVectorConcrete values;
    for (const Triplet& p : geometry.getVertices())
        values.push_back(static_cast<float>(function(p)));
    return values;
}

// The domain's x on a derived geometry must be its x.
void expectValuesFromDomain(const Geometry& derived, const Geometry& domain) {
    ASSERT_TRUE(derived.getInterpolant());
    const ScalarVariable x(domain.getVertices(), 0);
    FloatYOLVectorConcrete values;
    derived.getInterpolant()->interpolate({&x}, VarType::Current, values);
    ASSERT_EQ(values.size(), derived.getVertices().size());
    for (size_t i = 0; i < values.size(); ++i)
        ASSERT_NEAR(values[i], derived.getVertices()[i].x(), 2e-6);
}

} // namespace

class SurfaceOpsTest : public testing::Test {
  protected:
    SurfaceOpsTest() {
        GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, {0, 0, 1}, 0.43);
    }
    const MixedBox box;
    Geometry plane; // the unit square at z = 0.43
};

TEST_F(SurfaceOpsTest, ClipsAtALimitOnBothSides) {
    const auto values = valuesOf(plane, [](const Triplet& p) { return p.x() + p.y(); });
    // x + y = 0.5 cuts off a corner with legs of 0.5. Its area is 0.5 * 0.5 / 2 = 0.125, which
    // leaves 0.875, and the cut is sqrt(0.25 + 0.25) long.
    const auto above = SurfaceOps::clip(plane, values, 0.5f, SurfaceOps::Side::AtLeast);
    const auto below = SurfaceOps::clip(plane, values, 0.5f, SurfaceOps::Side::AtMost);
    const auto line = SurfaceOps::clip(plane, values, 0.5f, SurfaceOps::Side::Equal);
    EXPECT_NEAR(totalArea(*below), 0.125, 1e-5);
    EXPECT_NEAR(totalArea(*above), 0.875, 1e-5);
    EXPECT_NEAR(totalLength(*line), std::sqrt(0.5), 1e-5);
    for (const auto& part : {above.get(), below.get(), line.get()})
        expectValuesFromDomain(*part, box.geometry);

    // Once more on the result: several limiters in turn.
    const auto x = valuesOf(*above, [](const Triplet& p) { return p.x(); });
    // The half at x <= 0.5 has lost the whole corner, so 0.5 - 0.125 = 0.375 remains. Its
    // interpolant must still lead to the box, not to the surface that was clipped.
    const auto corner = SurfaceOps::clip(*above, x, 0.5f, SurfaceOps::Side::AtMost);
    EXPECT_NEAR(totalArea(*corner), 0.375, 1e-5);
    expectValuesFromDomain(*corner, box.geometry);
}

TEST_F(SurfaceOpsTest, ClipsLines) {
    const auto line = SurfaceOps::intersectLine(box.geometry, {0, 0.5f, 0.5f}, {1, 0.5f, 0.5f});
    const auto values = valuesOf(*line, [](const Triplet& p) { return p.x(); });
    EXPECT_NEAR(totalLength(*SurfaceOps::clip(*line, values, 0.3f, SurfaceOps::Side::AtMost)), 0.3, 1e-6);
}

// A field with many peaks: bands and lines must fit, and leave no face out or take one twice.
TEST_F(SurfaceOpsTest, BandsCoverTheSurfaceOnce) {
    const auto values = valuesOf(plane, [](const Triplet& p) { return std::sin(40 * p.x()) * std::cos(31 * p.y()); });
    const std::vector<float> levels{-0.6f, -0.1f, 0, 0.4f, 0.9f};
    // Five levels make six bands: 0 lies below the first level and 5 above the last. Each face of
    // the result has its band, and each segment its level.
    std::vector<int> bandOfFace, levelOfSegment;
    const auto bands = SurfaceOps::bands(plane, values, levels, bandOfFace);
    ASSERT_EQ(bandOfFace.size(), size_t(bands->getNumFaces()));
    EXPECT_NEAR(totalArea(*bands), totalArea(plane), 1e-5);
    EXPECT_EQ(std::set<int>(bandOfFace.begin(), bandOfFace.end()), (std::set<int>{0, 1, 2, 3, 4, 5}));
    expectValuesFromDomain(*bands, box.geometry);
    const auto lines = SurfaceOps::levelLines(plane, values, levels, levelOfSegment);
    EXPECT_EQ(levelOfSegment.size() * 2, lines->getLines().size());
    EXPECT_GT(totalLength(*lines), 5);
}

// The planes pass through nodes of the mesh, so that sides of faces lie on the level.
TEST(LevelLines, AreWholeWhereTheyMeetTheMesh) {
    const MixedBox box(4, 0);
    struct Case {
        const char* name;
        double (*value)(float x); // 0 in the middle only
    };
    // Each function reaches 0 at x = 0.5 in its own way: by a change of sign, by touching it from
    // above or below, or by staying on it over half the plane, where just the border of that half
    // counts as the line.
    const Case cases[] = {
        {"slope", [](float x) { return x - 0.5; }},
        {"valley", [](float x) { return std::fabs(x - 0.5); }},
        {"ridge", [](float x) { return x < 0.9f ? -std::fabs(x - 0.5) : 1; }}, // once more beyond it
        {"floor", [](float x) { return std::max(x - 0.5, 0.0); }},
        {"ceiling", [](float x) { return std::min(x - 0.5, 0.0); }},
    };
    // The distance is the product of normal and place, with the normal not scaled: (1, 1, 1) with
    // 1.5 passes through the middle of the box. At x = 0.5 that leaves y + z = 1, a diagonal of
    // length sqrt(2).
    for (const auto& [normal, distance, length] : {std::tuple(Triplet(1, 1, 1), 1.5, std::sqrt(2)),
                                                   {Triplet(0, 1, 1), 1.0, std::sqrt(2)},
                                                   {{0, 0, 1}, 0.5, 1}}) {
        Geometry plane;
        GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, normal, distance);
        for (const Case& c : cases) {
            const auto values = valuesOf(plane, [&](const Triplet& p) { return c.value(p.x()); });
            const auto line = SurfaceOps::clip(plane, values, 0, SurfaceOps::Side::Equal);
            // The ridge jumps to 1 at x = 0.9 and so crosses 0 a second time. Taking segments
            // whose first node has x < 0.6 leaves that crossing out.
            const auto isInMiddle = [&](size_t i) { return line->getVertices()[line->getLines()[2 * i]].x() < 0.6f; };
            EXPECT_NEAR(totalLength(*SurfaceOps::select(*line, nullptr, isInMiddle)), length, 1e-5)
                << c.name << " on " << normal;
        }
    }
}

TEST(LevelLines, CountOnceAlongFacesOfTwoSizes) {
    Geometry surface; // a large face at x < 2, two small ones behind it
    surface.getVertices() = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {3, 0, 0}, {3, 1, 0}, {2, 1, 0}, {3, 2, 0}};
    surface.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)
        ->adopt({0, 1, 2, 3, 1, 4, 5, 6, 6, 5, 7, 2}, 4, 0, 8, "surface");
    // Node 6 lies in the middle of the large face's side at x = 2, where the sides of both small
    // faces meet it. The line there must be 2 long, not 4. Level 1.5 cuts through the large face,
    // and 3 runs along the outer border.
    for (const float level : {2.f, 1.5f, 3.f}) {
        const auto values = valuesOf(surface, [](const Triplet& p) { return p.x(); });
        EXPECT_NEAR(totalLength(*SurfaceOps::clip(surface, values, level, SurfaceOps::Side::Equal)), 2, 1e-5) << level;
    }
}

TEST(LevelLines, AreNoneOfRoundingButThoseOfSmallSlopes) {
    const MixedBox box(20, 0);
    Geometry plane;
    GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, {0, 0, 1}, 0.52);
    std::mt19937 random(3);
    // random() / 2^31 - 1 lies between -1 and 1, so a value of 300 moves by up to 3e-5, about one
    // step between neighbouring floats there.
    const auto rounded = [&](double value) { return value * (1 + (random() / 2147483648.0 - 1) * 1e-7); };
    struct Case {
        const char* name;
        std::function<double(float)> value;
        double level, shortest, longest; // the lines go round rounded values
    };
    // Even values must give no line although they scatter around the level. The slow air differs
    // by 0.2 over the box while floats near 101325 are 1/128 apart, which makes about 25 steps.
    // Its real crossing at x = 0.47 must survive, and 1.5 leaves room for detours.
    const Case cases[] = {
        {"even", [&](float) { return rounded(300); }, 300, 0, 0},
        {"even beside a slope", [&](float x) { return x < 0.81f ? rounded(300) : 300 + x; }, 300, 0, 1.5},
        {"slow air", [](float x) { return 101325 + 0.2 * (x - 0.47); }, 101325, 1, 1.5},
    };
    for (const Case& c : cases) {
        const auto values = valuesOf(plane, [&](const Triplet& p) { return c.value(p.x()); });
        const auto line = SurfaceOps::clip(plane, values, float(c.level), SurfaceOps::Side::Equal);
        EXPECT_GE(totalLength(*line), c.shortest) << c.name;
        EXPECT_LE(totalLength(*line), c.longest) << c.name;
    }
}

// Vapour alone has a volume fraction of 1, where the colours of the legend end.
TEST_F(SurfaceOpsTest, AFaceOnALevelBelongsToTheBandAboveButForTheLast) {
    // The value 1 is the second of the levels 0, 1, 2, so the faces go to band 2 above it. In 0,
    // 0.5, 1 it is the last level, and they stay in band 2 below it instead of going to 3. A level
    // that stands alone is treated differently: the faces go to band 1, above it.
    const auto flat = valuesOf(plane, [](const Triplet&) { return 1; });
    for (const auto& [levels, band] : {std::pair(std::vector<float>{0, 1, 2}, 2), {{0, 0.5f, 1}, 2}, {{1}, 1}}) {
        std::vector<int> bandOfFace;
        const auto bands = SurfaceOps::bands(plane, flat, levels, bandOfFace);
        EXPECT_EQ(std::set<int>(bandOfFace.begin(), bandOfFace.end()), std::set<int>{band}) << levels.back();
        EXPECT_NEAR(totalArea(*bands), totalArea(plane), 1e-5) << levels.back();
    }
}

// The even flow before a shock, the water around a sheet of vapour: it is chance where such values begin to differ.
TEST(LevelLines, OfContoursRunWhereTheBandsChange) {
    const MixedBox box(8, 0);
    Geometry plane;
    GeometryIntersector::intersectWithGeometry(&plane, box.geometry.getName(), &box.geometry, {0, 0, 1}, 0.52);
    struct Case {
        const char* name;
        double (*value)(float x);
        std::vector<float> levels;
        double length; // of all lines
    };
    // 0 up to the middle, then falling to -0.5. When 0 is the last level, the even half shares the
    // band just below it, so -0.4 and -0.25 alone have lines. With 0.25 as a further level the
    // even half moves to the band above, and 0 gets a line too.
    const auto before = [](float x) { return std::min(0.5 - x, 0.0); };
    // The even half at 0 and the slope above it lie in one band, so 0.25 alone has a line.
    const auto around = [](float x) { return std::max(x - 0.5, 0.0); };
    // Rises to 0 at x = 0.25, stays there up to 0.625 and rises again. The even part belongs to
    // the band above 0, so the lines lie at x = 0.15, 0.25 and 0.725.
    const auto between = [](float x) { return x < 0.25f ? x - 0.25 : std::max(x - 0.625, 0.0); };
    const auto slope = [](float x) { return x - 0.5; };
    // Touches 0 at x = 0.5 and passes 0.25 at x = 0.25 and 0.75. That makes three lines, although
    // the band is the same on both sides of the first.
    const auto valley = [](float x) { return std::fabs(x - 0.5); };
    const Case cases[] = {
        {"before a shock", before, {-0.4f, -0.25f, 0}, 2},
        {"before a shock, with more levels", before, {-0.25f, 0, 0.25f}, 2}, // the colour changes there
        {"of two materials", [](float x) { return x < 0.5f ? 1. : 2.; }, {1, 2, 3}, 1},
        {"around a sheet", around, {0, 0.25f}, 1},
        {"around a sheet, with more levels", around, {-1, 0, 0.25f}, 1},
        {"between less and more", between, {-0.1f, 0, 0.1f}, 3},
        {"slope", slope, {-0.25f, 0, 0.25f}, 3},
        {"slope up to the last level", slope, {-0.5f, 0, 0.5f}, 3},
        {"valley", valley, {0, 0.25f}, 3},
    };
    for (const Case& c : cases) {
        const auto values = valuesOf(plane, [&](const Triplet& p) { return c.value(p.x()); });
        std::vector<int> levelOfSegment;
        const auto lines = SurfaceOps::levelLines(plane, values, c.levels, levelOfSegment);
        EXPECT_NEAR(totalLength(*lines), c.length, 1e-4) << c.name;
    }
}

TEST_F(SurfaceOpsTest, FeatureEdgesAreThoseOfTheBox) {
    Geometry hull(box.geometry);
    hull.calculateFaces();
    // A cube has twelve edges of length 1, while the cut square has its border of 4.
    EXPECT_NEAR(totalLength(*SurfaceOps::featureEdges(hull, 0.866, false)), 12, 1e-5);
    EXPECT_GT(totalLength(*SurfaceOps::featureEdges(hull, 0.866, true)), 60);
    EXPECT_NEAR(totalLength(*SurfaceOps::featureEdges(plane, 0.866, false)), 4, 1e-5);
}

TEST_F(SurfaceOpsTest, NeighboursHaveTheEdgesOfTheirJointOnce) {
    Geometry hull(box.geometry), neighbour(box.geometry);
    // Mirrored at x = 1, so the nodes of the joint stay where they are and coincide with those of
    // the other box.
    for (Triplet& vertex : neighbour.getVertices())
        vertex[0] = 2 - vertex[0];
    hull.calculateFaces();
    neighbour.calculateFaces();
    const auto one = SurfaceOps::featureEdges(hull, 0.866, false);
    const auto other = SurfaceOps::featureEdges(neighbour, 0.866, false);
    const auto joined = SurfaceOps::joinLines({one.get(), other.get()});
    // Two boxes have 24 edges, of which 4 at the joint coincide with 4 others. Twenty segments
    // with two indices each also mean that the pieces along an edge were merged into one.
    EXPECT_NEAR(totalLength(*joined), 20, 1e-5);
    EXPECT_EQ(joined->getLines().size(), 2 * 20); // whatever the cells between two corners
}

TEST_F(SurfaceOpsTest, ALineIsCutWhereItPassesFromElementToElement) {
    // The start lies outside, so the line begins at x = 0. Its nodes have to come in order from
    // there to 0.7.
    const auto line = SurfaceOps::intersectLine(box.geometry, {-1, 0.45f, 0.33f}, {0.7f, 0.45f, 0.33f});
    EXPECT_NEAR(totalLength(*line), 0.7, 1e-5);
    EXPECT_GT(line->getNumVertices(), 4);
    for (int i = 0; i + 1 < line->getNumVertices(); ++i)
        EXPECT_LT(line->getVertices()[i].x(), line->getVertices()[i + 1].x());
    expectValuesFromDomain(*line, box.geometry);
}

// Its nodes stand there twice, each with the value of its side. A line that starts or ends there has one side alone. It
// may run exactly between two rows, and the mesh may have only one of them on either side, as a part of a larger one.
TEST(Lines, HaveBothValuesAtAWallWithoutThickness) {
    struct Cube {
        int side, row; // along x and y
    };
    for (const std::vector<Cube>& cubes : {std::vector<Cube>{{0, 0}, {0, 1}, {1, 0}, {1, 1}},
                                           {{0, 0}, {0, 1}, {1, 1}},
                                           {{0, 0}, {1, 0}, {1, 1}},
                                           {{0, 0}, {1, 1}}}) {
        Geometry mesh;
        mesh.setName("mesh");
        TripletYOLVector sides;
        // Numbers run fastest in x, then in y, z and side. Side 0 spans x = 0 to 1 and side 1
        // spans 1 to 2, so the wall at x = 1 has its nodes twice: 1 and 12 both lie at (1, 0, 0),
        // with the values 0 and 1.
        for (int i = 0; i < 24; ++i) {
            mesh.getVertices().push_back({float(i / 12 + i % 2), float(i / 2 % 3), float(i / 6 % 2)});
            sides.push_back({float(i / 12), 0, 0});
        }
        IntYOLVector nodes;
        // The corners listed are those of the cube in row 0 of side 0. The next row is 2 nodes on
        // and the other side 12, so the last cube has nodes from 14 to 23.
        for (const auto& [side, row] : cubes)
            for (const int corner : {0, 1, 2, 3, 6, 7, 8, 9})
                nodes.push_back(12 * side + 2 * row + corner);
        mesh.addElementSet(0, ShapeType::Hexahedron, 0)->adopt(std::move(nodes), 8, 0, 24, "mesh");
        for (const float slope : {0.f, 0.4f}) {
            // Passes through the wall at y = 1, where the rows meet. With slope 0 it stays on
            // their common border. With 0.4 it goes from row 0 of side 0 to row 1 of side 1, and
            // each mesh listed has both of these cubes.
            const auto at = [&](float x) { return Triplet(x, 1 + slope * (x - 1), 0.5f); };
            for (const auto& [start, end, expected] : {std::tuple{-1.f, 3.f, std::vector<float>{0, 0, 1, 1}},
                                                       {1.f, 3.f, std::vector<float>{1, 1}},
                                                       {-1.f, 1.f, std::vector<float>{0, 0}}}) {
                const auto line = SurfaceOps::intersectLine(mesh, at(start), at(end));
                EXPECT_NEAR(totalLength(*line), std::hypot(1, slope) * double(expected.size()) / 2, 1e-6);
                const ScalarVariable side(sides, 0);
                FloatYOLVectorConcrete values;
                line->getInterpolant()->interpolate({&side}, VarType::Current, values);
                EXPECT_EQ(std::vector<float>(values.begin(), values.end()), expected)
                    << cubes.size() << " cubes, from " << start << " to " << end << " with slope " << slope;
                // There is one segment on each side, so as many indices as nodes. No segment may
                // join the two nodes at the wall.
                EXPECT_EQ(line->getLines().size(), expected.size());
            }
        }
    }
}

// Prisms in such layers have faces that run nearly along the line, with tips much sharper than it is beside them.
TEST(Lines, HaveAllNodesOfThinLayersThatTheyRunBeside) {
    const std::vector<float> xs{0, 6e-7f, 1.2e-5f, 2.5e-4f, 2}, ys{0, 1.2e-4f, 2.5e-3f, 0.05f, 1},
        zs{0, 2.5e-3f, 0.05f, 1};
    Geometry mesh;
    mesh.setName("mesh");
    for (const float x : xs)
        for (const float y : ys)
            for (const float z : zs)
                mesh.getVertices().push_back({x, y, z});
    IntYOLVector nodes;
    const auto addPrism = [&](int corner, const std::array<int, 3>& triangle) {
        for (const int up : {0, 1})
            for (const int at : triangle)
                nodes.push_back(corner + at + up);
    };
    // Numbers run fastest in z, so a step in y skips 4 nodes and a step in x 5 * 4 = 20. Each
    // block is split along a diagonal into two prisms.
    constexpr int alongY = 4, alongX = 20;
    for (int x = 0; x < 4; ++x)
        for (int y = 0; y < 4; ++y)
            for (int z = 0; z < 3; ++z) {
                addPrism(alongX * x + alongY * y + z, {0, alongX, alongX + alongY});
                addPrism(alongX * x + alongY * y + z, {0, alongX + alongY, alongY});
            }
    const size_t count = mesh.getVertices().size();
    mesh.addElementSet(0, ShapeType::Wedge, 0)->adopt(std::move(nodes), 6, 0, count, "mesh");
    const ScalarVariable height(mesh.getVertices(), 2);
    // The lines run along the border x = 0 or just outside it. An offset of 3.4e-6 is more than
    // five times the thickness of the first layer, and still the line must be found, with its
    // nodes exactly at the places in ys.
    for (const float x : {-3.4e-6f, -1e-6f, 0.f}) {
        const auto line = SurfaceOps::intersectLine(mesh, {x, 0, zs[1]}, {x, 1, zs[1]});
        std::vector<float> places;
        for (const Triplet& vertex : line->getVertices())
            places.push_back(vertex.y());
        EXPECT_EQ(places, ys) << x;
        FloatYOLVectorConcrete values;
        line->getInterpolant()->interpolate({&height}, VarType::Current, values);
        for (const float value : values)
            EXPECT_NEAR(value, zs[1], 1e-6) << x;
    }
}

// Rounding decides then on which side of a face the line runs. Far from the origin it may run through one near an end.
TEST_F(SurfaceOpsTest, ALineFromNodeToNodeIsWhole) {
    for (const double away : {0, 100, 400, 1600}) {
        // A rotation, as the rows divided by 3 have length 1 and are perpendicular, and then a
        // shift. Lengths stay the same, but nodes leave their round coordinates, and floats get
        // coarser as the shift grows.
        const auto turned = [&](double x, double y, double z) {
            return Triplet(TripletD(2 * x - y + 2 * z, 2 * x + 2 * y - z, 2 * y + 2 * z - x) * (1.0 / 3) +
                           TripletD(away, away, 0));
        };
        MixedBox regular(4, 0);
        for (Triplet& vertex : regular.geometry.getVertices())
            vertex = turned(vertex.x(), vertex.y(), vertex.z());
        // The vertices were moved in place, so what was cached for their old places has to go
        // before the mesh is searched.
        regular.geometry.clearCache();
        const auto expectWhole = [&](const Triplet& start, const Triplet& end) {
            const auto line = SurfaceOps::intersectLine(regular.geometry, start, end);
            EXPECT_NEAR(totalLength(*line), (end - start).length(), 1e-5 + 1e-6 * away) << start << " to " << end;
        };
        // These are 25 nodes on the side x = 0, numbered by rows: 7 stands for y = 0.25, z = 0.5.
        // Each is joined with the 25 on the opposite side.
        for (int from = 0; from < 25; ++from) {
            const double y = from / 5 * 0.25, z = from % 5 * 0.25;
            for (int to = 0; to < 25; ++to)
                expectWhole(turned(0, y, z), turned(1, to / 5 * 0.25, to % 5 * 0.25));
            // At z = 0 the offset would lead out of the box; abs() turns -0.003 into 0.003 and
            // keeps the line inside.
            for (const double beside : {0.001, 0.003, 0.006, 0.01}) // in a layer of faces, near their edges
                expectWhole(turned(0, y, std::abs(z - beside)), turned(1, y, std::abs(z - beside)));
        }
    }
}

TEST_F(SurfaceOpsTest, SurfacesMeetInOneClosedLine) {
    Geometry hull(box.geometry);
    hull.calculateFaces();
    Geometry large;
    large.getVertices() = {{-1, -1, 0.43f}, {2, -1, 0.43f}, {2, 2, 0.43f}, {-1, 2, 0.43f}};
    large.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)->adopt({0, 1, 2, 3}, 4, 0, 4, "plane");
    const auto outline = SurfaceOps::intersectSurfaces(hull, large);
    EXPECT_NEAR(totalLength(*outline), 4, 1e-5);
    // Along a closed line each node belongs to two segments, so an open end or a branch shows as
    // another count.
    std::map<int, int> uses;
    for (const int vertex : outline->getLines())
        ++uses[vertex];
    for (const auto& [vertex, count] : uses)
        EXPECT_EQ(count, 2);
    expectValuesFromDomain(*outline, box.geometry);
}

// It has ended at the round wall for which the flat faces of the hull stand. A flat one ends where it does.
TEST_F(SurfaceOpsTest, ABentSurfaceMeetsTheHullBesideWhichItEnds) {
    Geometry hull(box.geometry);
    hull.calculateFaces();
    for (const float bend : {0.f, 0.05f}) {
        Geometry sheet;
        sheet.getVertices() = {{0.5f, 0.2f, 0.4f},         {0.99f, 0.2f, 0.4f}, {0.5f, 0.5f, 0.4f + bend},
                               {0.99f, 0.5f, 0.4f + bend}, {0.5f, 0.8f, 0.4f},  {0.99f, 0.8f, 0.4f}};
        sheet.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)->adopt({0, 1, 3, 2, 2, 3, 5, 4}, 4, 0, 6, "sheet");
        // The sheet stops at x = 0.99, just short of the hull. Bent, it must still give two
        // segments that each run 0.3 in y and 0.05 in z. Flat, it must give none.
        const double expected = bend > 0 ? 2 * std::hypot(0.3, 0.05) : 0;
        EXPECT_NEAR(totalLength(*SurfaceOps::intersectSurfaces(hull, sheet)), expected, 1e-3);
    }
}

TEST_F(SurfaceOpsTest, ASurfaceMeetsTheHullOnWhichItEnds) {
    Geometry hull(box.geometry);
    hull.calculateFaces();
    EXPECT_NEAR(totalLength(*SurfaceOps::intersectSurfaces(hull, plane)), 4, 1e-4);
    EXPECT_NEAR(totalLength(*SurfaceOps::intersectSurfaces(plane, hull)), 4, 1e-4);
    for (const float height : {0.5f, 0.37f}) { // through nodes of the hull, and between them
        Geometry half;                         // ends in two corners of the hull
        // Two sides of length 1 lie on the hull, at y = 0 and x = 1. The third runs through the
        // inside and adds nothing.
        half.getVertices() = {{0, 0, height}, {1, 0, height}, {1, 1, height}};
        half.addFaceSet("TRI", ShapeType::Triangle, 0)->adopt({0, 1, 2}, 3, 0, 3, "half");
        EXPECT_NEAR(totalLength(*SurfaceOps::intersectSurfaces(hull, half)), 2, 1e-4) << height;
    }
}

TEST_F(SurfaceOpsTest, ASurfaceStandsOnAnotherInALine) {
    Geometry wall;
    wall.getVertices() = {{0.2f, 0.3f, 0.43f}, {0.7f, 0.3f, 0.43f}, {0.7f, 0.3f, 1}, {0.2f, 0.3f, 1}};
    wall.addFaceSet("QUAD", ShapeType::Quadrilateral, 0)->adopt({0, 1, 2, 3}, 4, 0, 4, "wall");
    // The foot of the wall runs from x = 0.2 to 0.7 in the plane. The order of the arguments must
    // not change its length.
    const auto line = SurfaceOps::findTouchingSides(plane, wall);
    EXPECT_NEAR(totalLength(*line), 0.5, 1e-5);
    expectValuesFromDomain(*line, box.geometry);
    EXPECT_NEAR(totalLength(*SurfaceOps::findTouchingSides(wall, plane)), 0.5, 1e-5);
}

TEST_F(SurfaceOpsTest, SelectedElementsKeepTheirShapes) {
    const TripletYOLVector centres = box.geometry.getElementCenters();
    // Centres and volumes are listed one set after the other. For sets of 10 and 4 elements firsts
    // would be 0, 10, 14, and element 2 of set 1 would be entry 12.
    std::vector<size_t> firsts{0};
    for (const ShapeSet* set : box.geometry.getElementSets())
        firsts.push_back(firsts.back() + set->size());
    const auto chosen = [&](int set, int element) { return centres[firsts[set] + element].x() < 0.5f; };
    const auto part = SurfaceOps::selectElements(box.geometry, chosen);
    double volume = 0, expected = 0;
    for (size_t i = 0; i < part->getElementVolumes().size(); ++i)
        volume += part->getElementVolumes()[i];
    for (size_t i = 0; i < centres.size(); ++i)
        expected += centres[i].x() < 0.5f ? box.geometry.getElementVolumes()[i] : 0;
    EXPECT_NEAR(volume, expected, 1e-6);
    EXPECT_TRUE(part->calculateFaces());
    expectValuesFromDomain(*part, box.geometry);
}
