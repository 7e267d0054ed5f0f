/*
 * Cuts meshes with planes, isosurfaces and lines, and compares the result with areas, lengths and
 * values known from geometry. The meshes are boxes of mixed elements, often moved, turned or
 * rounded, and a few cells built by hand. Most tests cut by GeometryIntersector and then add up
 * areas: the vector sum shows direction and gaps, the sum of the sizes shows faces that occur
 * twice. Where values matter, a linear function is sampled at the nodes and interpolated to the
 * cut, which must give the same function there.
 */
#include "MixedBox.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Geometry/SurfaceOps.h"

#include <tbb/global_control.h>

using namespace yol;

namespace {

const std::string domain = "/DOMAIN:Box";

// The area vector of a surface, and whether its free edges all lie on the border of the box.
TripletD totalArea(const Geometry& surface) {
    // Faces that point opposite ways cancel here, so this alone does not tell a doubled face from
    // a missing one.
    TripletD sum;
    for (const Triplet& area : surface.getFaceAreaVectors())
        sum += TripletD(area);
    return sum;
}

// One coordinate at 0 or 1 is enough, so this holds for the unit box in its own place and not for
// one that was moved.
bool isOnBorder(const Triplet& p) {
    for (size_t c = 0; c < 3; ++c)
        if (std::fabs(p[c]) < 1e-6 || std::fabs(p[c] - 1) < 1e-6)
            return true;
    return false;
}

// An edge with a face on one side only is the end of the surface. Inside the box it would be a gap
// between the faces of two elements.
void expectClosedInside(const Geometry& surface) {
    YOLVector<Edge> free;
    surface.getFreeEdges(free);
    for (const Edge& edge : free) {
        const Triplet &a = surface.getVertices()[edge.firstVertex()], &b = surface.getVertices()[edge.secondVertex()];
        EXPECT_TRUE(isOnBorder(a) && isOnBorder(b)) << a << b;
    }
}

// One value for each vertex, in their order, so that the variable fits the mesh it was sampled
// from.
std::unique_ptr<ScalarVariable> sample(const Geometry& mesh, double (*function)(const Triplet&)) {
    FloatYOLVectorConcrete values;
    for (const Triplet& p : mesh.getVertices())
        values.push_back(static_cast<float>(function(p)));
    return std::make_unique<ScalarVariable>(std::move(values), VarType::Conservative);
}

// Interpolation along an edge gives such a function exactly, so what differs at a cut is rounding
// or a wrong place.
double linear(const Triplet& p) {
    return 2 * p.x() - 3 * p.y() + p.z() + 5;
}

} // namespace

TEST(Cut, APlaneIsExactThroughElementsOfAllTypes) {
    const MixedBox box;
    struct Case {
        Triplet normal;
        double d;
        double area;
    };
    const float third = std::sqrt(1 / 3.0f);
    // The plane is normal · p = d with a normal of any length: (0, 3, 0) with 1.2 is y = 0.4. The
    // fourth one, x + y + z = 1.5, cuts the cube in a regular hexagon with sides of √0.5 and an
    // area of 0.75 √3.
    for (const Case& c : {Case{{0, 0, 1}, 0.37, 1}, Case{{0, 3, 0}, 1.2, 1}, Case{{1, 1, 0}, 1, std::sqrt(2.0)},
                          Case{{third, third, third}, 1.5 * third, 0.75 * std::sqrt(3.0)},
                          // through all nodes of the lower and of the upper end
                          Case{{1, 0, 0}, 0, 1}, Case{{1, 0, 0}, 1, 1}}) {
        Geometry plane;
        GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, c.normal, c.d);
        TripletD normal(c.normal);
        normal.normalize();
        // The part along the normal and the whole length are both the area only if the surface is
        // not tilted and points along the normal.
        EXPECT_NEAR(totalArea(plane).dot(normal), c.area, 1e-5) << c.normal << c.d;
        EXPECT_NEAR(totalArea(plane).length(), c.area, 1e-5);
        expectClosedInside(plane);

        const auto* edges = dynamic_cast<const EdgeInterpolant*>(plane.getInterpolant());
        ASSERT_TRUE(edges);
        // Each vertex of the cut has one entry, an edge of the mesh, so index i means the same in
        // both.
        ASSERT_EQ(edges->size(), plane.getVertices().size());
        const auto variable = sample(box.geometry, linear);
        FloatYOLVectorConcrete values;
        edges->interpolate({variable.get()}, VarType::Conservative, values);
        for (size_t i = 0; i < edges->size(); ++i) {
            const Triplet& p = plane.getVertices()[i];
            // d has to be divided by the length of the normal to be a distance: 1.2 / 3 = 0.4.
            EXPECT_NEAR(normal.dot(TripletD(p)), c.d / TripletD(c.normal).length(), 1e-6);
            EXPECT_NEAR(values[i], linear(p), 1e-5);
            // The first node of an edge lies behind the plane or in it, which fixes the order of
            // the two.
            const Triplet& behind = box.geometry.getVertices()[edges->getInternalData(i).first];
            EXPECT_LE(c.normal.dot(behind), c.d + 1e-6);
        }
        // Faces carry the number of an element, counted from 1.
        for (const ShapeSet* set : plane.getFaceSets())
            for (size_t i = 0; i < set->size(); ++i)
                EXPECT_TRUE(set->getNum(i) >= 1 && set->getNum(i) <= int(box.geometry.getNumElements()));
    }
}

// With nodes where they belong, the plane x = 0.4 is a layer of faces and every crossing a node.
TEST(Cut, APlaneThroughNodesGivesEachFaceOnce) {
    const MixedBox box(5, 0);
    Geometry plane;
    // Divides as float and widens afterwards, so the plane lies at the float next to 0.4 and not
    // at the double.
    GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, {1, 0, 0}, double(2 / 5.0f));
    EXPECT_NEAR(totalArea(plane).x(), 1, 1e-5);
    // If the elements on both sides gave the same face, the sizes would add up to 2, even where
    // the vectors cancel.
    double area = 0;
    for (size_t i = 0; i < plane.getFaceAreas().size(); ++i)
        area += plane.getFaceAreas()[i];
    EXPECT_NEAR(area, 1, 1e-5);
}

// The meshes of a joint need not match, nor cover each other.
TEST(Cut, APlaceBelongsToOneOfSeveralSurfaces) {
    const MixedBox box(5), finer(8);
    Geometry plane, other;
    GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, {0, 0, 1}, 0.4);
    GeometryIntersector::intersectWithGeometry(&other, domain, &finer.geometry, {0, 0, 1}, 0.4);
    struct Case {
        Triplet moved;
        double left;
    };
    // The neighbour covers what remains of the unit square after the move: by (0.5, 0.25) that is
    // 0.5 * 0.75 = 0.375, which leaves 0.625.
    for (const auto& [moved, left] :
         {Case{{0, 0, 0}, 0}, Case{{0.5f, 0.25f, 0}, 1 - 0.5 * 0.75}, Case{{0.33f, -0.9f, 0}, 1 - 0.67 * 0.1}}) {
        Geometry neighbour(other);
        for (Triplet& vertex : neighbour.getVertices())
            vertex += moved;
        const auto rest = SurfaceOps::leaveOutCovered(plane, {&neighbour});
        // A surface that is covered completely still comes back, without an area. Null means that
        // nothing had to be left out, as in the two checks at the end.
        ASSERT_TRUE(rest);
        EXPECT_NEAR(totalArea(*rest).z(), left, 1e-4) << moved;
        const auto variable = sample(box.geometry, linear);
        FloatYOLVectorConcrete values;
        // Without a rest the values stay empty, and the loop below has nothing to compare.
        if (left > 0)
            rest->getInterpolant()->interpolate({variable.get()}, VarType::Conservative, values);
        for (size_t i = 0; i < values.size(); ++i)
            EXPECT_NEAR(values[i], linear(rest->getVertices()[i]), 1e-5);
    }
    // Moved by its whole width, it shares just an edge with the plane.
    for (Triplet& vertex : other.getVertices())
        vertex += Triplet(1, 0, 0); // beside it
    EXPECT_FALSE(SurfaceOps::leaveOutCovered(plane, {&other}));

    Geometry line; // cuts along an edge leave faces without an area
    // The three corners lie on one line, within what the plane covers.
    line.getVertices() = {Triplet(0.1f, 0.1f, 0.4f), Triplet(0.2f, 0.2f, 0.4f), Triplet(0.3f, 0.3f, 0.4f)};
    line.addFaceSet("TRIANGLE", ShapeType::Triangle, 0)->adopt({0, 1, 2}, 3, 0, 3, "line");
    EXPECT_FALSE(SurfaceOps::leaveOutCovered(line, {&plane}));
}

namespace {

// A unit cube of hexahedra, in two pieces that meet at z = 0.5 without a common node.
Geometry makeTwoPieces(int n) {
    Geometry mesh;
    std::vector<int> nodes;
    for (const double bottom : {0.0, 0.5}) {
        // Each piece brings its own nodes, so those at z = 0.5 occur twice, at the same places.
        const int first = mesh.getNumVertices(), side = n + 1;
        for (int i = 0; i < side * side * side; ++i)
            mesh.getVertices().push_back(Triplet(TripletD(i % side, i / side % side, i / side / side * 0.5) / n) +
                                         Triplet(0, 0, float(bottom)));
        // The bits of `corner` are the steps in x, y and z, so x runs fastest and the corners do
        // not go around a face. With n = 4, corner 7 of the first cell is 1 + 5 + 25 = 31.
        for (int cell = 0; cell < n * n * n; ++cell)
            for (int corner = 0; corner < 8; ++corner)
                nodes.push_back(first + cell % n + (corner & 1) + (cell / n % n + (corner >> 1 & 1)) * side +
                                (cell / n / n + (corner >> 2)) * side * side);
    }
    mesh.addElementSet(0, ShapeType::Hexahedron, 0)->adopt(std::move(nodes), 8, 0, mesh.getVertices().size(), "pieces");
    return mesh;
}

// The cube without the elements whose centre lies beyond x = 0.6, and below or above z = 0.6.
std::unique_ptr<Geometry> makeStepped(const Geometry& cube, bool isOpenBelow) {
    const std::vector<const ShapeSet*> sets = cube.getElementSets();
    // Open below, the part beyond x = 0.6 keeps the cells over z = 0.6. So that plane is half a
    // border and half inside, and the cells on one side of it still cover all of it.
    return SurfaceOps::selectElements(cube, [&](int set, int element) {
        const Triplet centre = (*sets[size_t(set)])[size_t(element)].calcCentroid(cube.getVertices());
        return centre.x() < 0.6f || (centre.z() > 0.6f) == isOpenBelow;
    });
}

} // namespace

// Places are computed, typed with few digits or rounded by whoever made the mesh.
TEST(Cut, APlaneInASideHasAllOfIt) {
    const MixedBox box(5, 0);
    struct Case {
        std::string name;
        Geometry mesh;
        double z;
    };
    const Case cases[] = {{"lower side", box.geometry, 0},
                          {"upper side", box.geometry, 1},
                          {"side under a step", *makeStepped(box.geometry, true), 0.6},
                          {"side over a step", *makeStepped(box.geometry, false), 0.6},
                          {"two pieces", makeTwoPieces(4), 0.5}};
    for (const auto& [name, mesh, z] : cases)
        for (const double noise : {0.0, 1e-7})
            for (const double beside : {0.0, 5.6e-17, 1e-9, 1e-7, 1e-6, 3e-6, 1e-5}) {
                // A new copy for each distance, so that the noise does not add up.
                Geometry rounded(mesh);
                // The fixed seed gives the same noise in each run.
                std::mt19937 random(3);
                // The generator gives 32 bits, so this is a number from -1 up to 1, times the
                // noise.
                for (Triplet& vertex : rounded.getVertices())
                    vertex += Triplet(0, 0, float((random() / 2147483648.0 - 1) * noise));
                for (const double d : {z + beside, z - beside}) {
                    Geometry plane;
                    // The plane is tilted a little: it passes z = d at x = 0 and comes back to the
                    // side itself at x = 1.
                    const bool isInBorder = GeometryIntersector::intersectWithGeometry(
                        &plane, domain, &rounded, {float(d - z), 0, 1}, d); // only its end may touch the side
                    EXPECT_TRUE(isInBorder) << name;
                    EXPECT_NEAR(totalArea(plane).z(), 1, 1e-4) << name << ", noise " << noise << ", " << d - z;
                    double area = 0;
                    for (size_t i = 0; i < plane.getFaceAreas().size(); ++i)
                        area += plane.getFaceAreas()[i];
                    EXPECT_NEAR(area, 1, 1e-4) << name << ", noise " << noise << ", " << d - z;
                }
            }
}

// The flow through it may be a small difference of what enters along two axes.
TEST(Cut, APlaneKeepsItsDirectionWhereItPassesBesideNodes) {
    MixedBox box(5, 0);
    // Floats near 1000 are 6e-5 apart, so the nodes no longer lie exactly in the plane.
    const Triplet corner(1000, 500, -300);
    for (Triplet& vertex : box.geometry.getVertices())
        vertex += corner;
    // Through the corner this is the diagonal plane of the box along x, which passes through
    // layers of nodes and has an area of √2.
    const TripletD normal(0, -std::sqrt(0.5), std::sqrt(0.5));
    for (const double beside : {-0.0014, -1e-5, 0.0, 0.0014}) {
        Geometry plane;
        GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, Triplet(normal),
                                                   normal.dot(TripletD(corner)) + beside);
        const TripletD area(totalArea(plane));
        EXPECT_NEAR(area.length(), std::sqrt(2), 0.01) << beside;
        // The cross product is the area times the sine of the tilt, so this allows about 7e-5 in
        // angle.
        EXPECT_LT(area.cross(normal).length(), 1e-4) << beside;
    }
}

// As a town in the coordinates of a map: what lies beside the mesh is no side of it, however far away the origin is.
TEST(Cut, APlaneBesideAMeshFarFromTheOriginIsEmpty) {
    MixedBox box(5, 0);
    // Near 5932000 floats are 0.5 apart, near 566000 they are 0.06 apart, and z starts at 0. That
    // is why 0.5 beside the mesh still counts as its side along y, while 0.2 along z does not.
    const Triplet corner(566000, 5932000, 0);
    for (Triplet& vertex : box.geometry.getVertices())
        vertex = vertex * 100 + corner;
    struct Case {
        Triplet normal;
        double beside; // the corner
        double area;
    };
    for (const auto& [normal, beside, area] :
         {Case{{0, 0, 1}, -50, 0}, Case{{0, 0, 1}, -0.2, 0}, Case{{0, 0, 1}, -0.001, 1e4}, Case{{0, 0, 1}, 50, 1e4},
          Case{{0, 1, 0}, -20, 0}, Case{{0, 1, 0}, -3, 0}, Case{{0, 1, 0}, -0.5, 1e4}, Case{{1, 0, 0}, -5, 0},
          Case{{1, 0, 0}, 0, 1e4}}) {
        Geometry plane;
        // Computed in double, so that the small distance is not lost in the large coordinate.
        const double d = TripletD(normal).dot(TripletD(corner)) + beside;
        GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, normal, d);
        EXPECT_NEAR(totalArea(plane).length(), area, 1) << normal << beside;
    }
    const auto line =
        SurfaceOps::intersectLine(box.geometry, corner + Triplet(0, -3, 50), corner + Triplet(100, -3, 50));
    EXPECT_TRUE(line->getLines().empty());
}

// Rounding tilts the faces in which such a line runs, and would have it leave the mesh through them.
TEST(Cut, ALineInALayerOfNodesReachesBothSidesOfASmallMeshFarOut) {
    const MixedBox box(8, 0);
    for (const double angle : {0.3, 0.7, 1.1, 1.9}) {
        const double c = std::cos(angle), s = std::sin(angle);
        // Squeezes x to an eighth, turns by the angle about z and then about x, and moves the
        // result far out. The line uses the same function, so it runs where the layer of nodes
        // does.
        const auto place = [&](double x, double y, double z) {
            const double u = c * x / 8 - s * y, v = s * x / 8 + c * y; // cells are thin
            return Triplet(static_cast<float>(u + 118), static_cast<float>(c * v - s * z - 46),
                           static_cast<float>(s * v + c * z - 1250));
        };
        Geometry mesh(box.geometry);
        for (Triplet& p : mesh.getVertices())
            p = place(p.x(), p.y(), p.z());
        // The layers 0 and 8 are sides of the box and are left out.
        for (int layer = 1; layer < 8; ++layer) {
            const double y = layer / 8.;
            const auto line = SurfaceOps::intersectLine(mesh, place(-1, y, 0.5), place(2, y, 0.5));
            double length = 0;
            // The indices come in pairs, one for each piece. Adding them up allows the line to be
            // split, but a part that is missing shows. Across the squeezed box it is 1 / 8 = 0.125
            // long.
            for (size_t i = 0; i + 1 < line->getLines().size(); i += 2)
                length += (line->getVertices()[size_t(line->getLines()[i + 1])] -
                           line->getVertices()[size_t(line->getLines()[i])])
                              .length();
            EXPECT_NEAR(length, 0.125, 4e-4) << angle << " " << y;
        }
    }
}

// Such values carry the rounding of the places that they were computed from, which may be large numbers.
TEST(Cut, AnIsosurfaceOfAWayAlongASlopeHasAllOfASide) {
    const MixedBox box(5, 0);
    for (const float away : {0.f, 500.f})
        for (const float start : {0.f, 1.f, 0.6f}) {
            Geometry mesh(box.geometry);
            FloatYOLVectorConcrete way;
            for (Triplet& p : mesh.getVertices()) {
                // Turns the box with 0.6 and 0.8. The next line turns back and so finds the old x,
                // less `start`, but from the rounded place: the order matters, as the values are
                // meant to carry that rounding.
                p = Triplet(0.6f * p.x() - 0.8f * p.y() + away, 0.8f * p.x() + 0.6f * p.y(), p.z());
                way.push_back(0.6f * (p.x() - away) + 0.8f * p.y() - start);
            }
            const ScalarVariable variable(std::move(way), VarType::System);
            // Both sides of the box, and places that lie 1e-7 outside of them.
            for (const float side : {0.f, 1.f, -1e-7f, 1 + 1e-7f}) {
                Geometry surface;
                GeometryIntersector::intersectWithGeometry(&surface, domain, &mesh, &variable, VarType::Current,
                                                           side - start);
                EXPECT_NEAR(totalArea(surface).length(), 1, 1e-3) << away << " " << start << " " << side;
            }
        }
}

TEST(Cut, AnIsosurfaceIsClosedAndPointsToHigherValues) {
    const MixedBox box(12);
    const auto distance =
        sample(box.geometry, [](const Triplet& p) { return double((p - Triplet(0.5f, 0.5f, 0.5f)).length()); });
    Geometry sphere;
    GeometryIntersector::intersectWithGeometry(&sphere, domain, &box.geometry, distance.get(), VarType::Conservative,
                                               0.35);
    YOLVector<Edge> free;
    sphere.getFreeEdges(free);
    EXPECT_TRUE(free.empty());
    double volume = 0;
    // Cones from the centre to each face add up to the volume, here 0.18. Faces that pointed
    // inwards, to lower values, would make it negative.
    for (int f = 0; f < sphere.getNumFaces(); ++f)
        volume += (sphere.getFaceCenters()[f] - Triplet(0.5f, 0.5f, 0.5f)).dot(sphere.getFaceAreaVectors()[f]) / 3;
    EXPECT_NEAR(volume, 4 / 3.0 * M_PI * std::pow(0.35, 3), 0.01);
    EXPECT_NEAR(totalArea(sphere).length(), 0, 1e-5);
}

TEST(Cut, LeavesOutElementsWithoutAValue) {
    MixedBox box;
    const auto variable = sample(box.geometry, linear);
    // Steps of 1, 6 and 36 for x, y and z lead to the node 3, 2, 3, inside the box: 108 + 12 + 3 =
    // 123.
    const int middle = 3 * 36 + 2 * 6 + 3;
    variable->editFloatValues()[middle] = UNDEFINED;
    Geometry surface;
    GeometryIntersector::intersectWithGeometry(&surface, domain, &box.geometry, variable.get(), VarType::Current, 5);
    ASSERT_GT(surface.getNumFaces(), 10);
    // An edge that ends at this node has no value to interpolate from, so no vertex may lie on
    // one.
    for (const auto& entry : dynamic_cast<const EdgeInterpolant&>(*surface.getInterpolant()).getEntries())
        EXPECT_TRUE(entry.first != middle && entry.second != middle);

    box.geometry.getVertices()[middle] = Triplet::undefined();
    // The node has changed since the first cut, so what the mesh keeps from before must go.
    box.geometry.clearCache();
    Geometry plane;
    GeometryIntersector::intersectWithGeometry(&plane, domain, &box.geometry, {0, 0, 1}, 0.55);
    ASSERT_GT(plane.getNumFaces(), 10);
    // A comparison with NaN is false, so this also fails for a vertex that is not a number.
    for (const Triplet& p : plane.getVertices())
        EXPECT_TRUE(std::fabs(p.x()) <= 1 && std::fabs(p.y()) <= 1 && std::fabs(p.z()) <= 1) << p;
}

TEST(Cut, IsTheSameWithAnyNumberOfThreads) {
    const MixedBox box(30);
    const auto cut = [&](size_t threads) {
        // The limit holds as long as this object lives, which is for one cut.
        const tbb::global_control control(tbb::global_control::max_allowed_parallelism, threads);
        auto plane = std::make_unique<Geometry>();
        GeometryIntersector::intersectWithGeometry(plane.get(), domain, &box.geometry, {0.3f, 0.5f, 0.7f}, 0.8);
        return plane;
    };
    const auto alone = cut(1), together = cut(8);
    ASSERT_EQ(alone->getNumVertices(), together->getNumVertices());
    // Compares bytes: the order of the vertices and their last digits must not depend on how the
    // work was shared.
    EXPECT_EQ(0, std::memcmp(alone->getVertices().data(), together->getVertices().data(),
                             alone->getVertices().size() * sizeof(Triplet)));
    for (const std::string& name : alone->getFaceSetNames()) {
        const ShapeSet &a = *alone->getFaceSet(name), &b = *together->getFaceSet(name);
        ASSERT_EQ(a.size(), b.size());
        EXPECT_TRUE(std::equal(a.vertices(), a.vertices() + a.getNumVertexEntries(), b.vertices()));
    }
}

// Planes through the middle of a mesh, in many directions.
static void expectSameAreas(const Geometry& mesh, const Geometry& other, const Triplet& middle) {
    for (int number = 0; number < 500; ++number) {
        // Goes through many directions by the remainders of the number. The 0.1 and 0.2 keep x and
        // y away from 0, so the normal has a length even where z is 0.
        const Triplet normal(float(number % 9 - 4) + 0.1f, float(number / 9 % 9 - 4) + 0.2f, float(number % 5 - 2));
        // Shifts the plane by up to 0.9 to both sides, measured in d and not as a distance.
        const double d = normal.dot(middle) + (number % 7 - 3) * 0.3;
        double areas[2] = {};
        for (int i = 0; i < 2; ++i) {
            Geometry plane;
            GeometryIntersector::intersectWithGeometry(&plane, domain, i == 0 ? &mesh : &other, normal, d);
            for (size_t face = 0; face < plane.getFaceAreas().size(); ++face)
                areas[i] += plane.getFaceAreas()[face];
        }
        EXPECT_NEAR(areas[0], areas[1], 1e-4) << normal << d;
    }
}

TEST(Cut, ACellAroundAStepIsCutLikeItsParts) {
    expectSameAreas(makeStep(true), makeStep(false), Triplet(0.7f, 0.9f, 0.4f));
}

// Sides of the cell have the faces of smaller neighbours. Others leave out the nodes between them.
TEST(Cut, ACellBesideSmallerOnesIsCutAsAWhole) {
    // A node in a grid of 5 by 5 by 5, such as 14 for (4, 2, 0). The grid is scaled by 0.5 further
    // down, so the cube is 2 wide.
    const auto at = [](int x, int y, int z) { return x + 5 * y + 25 * z; };
    using Faces = std::vector<std::vector<int>>;
    // A square on the side x = 4. The corners go along y first and then along z, so that the face
    // points outwards; the other sides are listed outwards, too.
    const auto right = [&](int y, int z, int size) {
        return std::vector{at(4, y, z), at(4, y + size, z), at(4, y + size, z + size), at(4, y, z + size)};
    };
    const auto above = [&](int x, int y, int size) {
        return std::vector{at(x, y, 4), at(x + size, y, 4), at(x + size, y + size, 4), at(x, y + size, 4)};
    };
    const std::vector<int> below{at(0, 0, 0), at(0, 4, 0), at(4, 4, 0), at(4, 0, 0)};
    const Faces halves{right(0, 0, 2), right(2, 0, 2), right(0, 2, 2), right(2, 2, 2)};
    // The second case has a node in the middle of an edge of the lower face, while the upper face
    // leaves out the one at the same place.
    const std::pair<const char*, Faces> cases[] = {
        {"on two sides", {below, above(0, 0, 2), above(2, 0, 2), above(0, 2, 2), above(2, 2, 2)}},
        {"one face has the nodes", {{at(0, 0, 0), at(0, 4, 0), at(4, 4, 0), at(4, 2, 0), at(4, 0, 0)}, above(0, 0, 4)}},
        {"of two sizes", {below, above(0, 0, 4), right(0, 0, 1), right(1, 0, 1), right(0, 1, 1), right(1, 1, 1)}},
    };
    for (const auto& [name, some] : cases) {
        SCOPED_TRACE(name);
        Faces faces(some);
        // The sides at x = 0, y = 0 and y = 4, which are whole in all cases.
        faces.push_back({at(0, 0, 0), at(0, 0, 4), at(0, 4, 4), at(0, 4, 0)});
        faces.push_back({at(0, 0, 0), at(4, 0, 0), at(4, 0, 4), at(0, 0, 4)});
        faces.push_back({at(0, 4, 0), at(0, 4, 4), at(4, 4, 4), at(4, 4, 0)});
        const bool isPartSmaller = std::ranges::find(some, right(0, 0, 1)) != some.end();
        // Where the first quarter of the right side is already there as four smaller faces, it is
        // skipped here. Twice the same area would not make a closed cell.
        faces.insert(faces.end(), halves.begin() + isPartSmaller, halves.end());
        Geometry cell, whole;
        for (int i = 0; i < 125; ++i)
            cell.getVertices().push_back(Triplet(float(i % 5), float(i / 5 % 5), float(i / 25)) * 0.5f);
        whole.getVertices() = cell.getVertices();
        makePolyhedron((*cell.addElementSet(0, ShapeType::Polyhedron, 1))[0], faces);
        // The same cube by its eight corners alone, with x running fastest. Both meshes have equal
        // vertices, so the areas can differ just by the way the cells are cut.
        whole.addElementSet(0, ShapeType::Hexahedron, 0)->adopt({0, 4, 20, 24, 100, 104, 120, 124}, 8, 0, 125, "cell");
        expectSameAreas(cell, whole, Triplet(0.9f, 1.1f, 0.8f));
        const Triplet centre = (*cell.getElementSets()[0])[0].calcCentreOfVolume(cell.getVertices());
        // The mean of the nodes would be drawn to the sides that have more of them.
        EXPECT_LT((centre - Triplet(1, 1, 1)).length(), 1e-6f) << "whatever sides its nodes lie on";
    }
}

// Between smaller neighbours it has nodes within its sides.
TEST(Cut, AnIsosurfaceBendsWithinACell) {
    Geometry cell;
    FloatYOLVectorConcrete heights;
    for (const float z : {0.f, 1.f})
        for (const auto& [x, y] : {std::pair(0, 0), {1, 0}, {2, 0}, {3, 0}, {3, 1}, {2, 1}, {1, 1}, {0, 1}}) {
            cell.getVertices().push_back(Triplet(float(x), float(y), z));
            // The value is 0 at z = 0.25 on both ends, and at z = 0.75 for x = 1 and 2.
            heights.push_back(z - (x % 3 == 0 ? 0.25f : 0.75f));
        }
    // Each node of the upper layer comes 8 after the one below it.
    makeColumn((*cell.addElementSet(0, ShapeType::Polyhedron, 1))[0], {0, 1, 2, 3, 4, 5, 6, 7}, 8);
    const ScalarVariable variable(std::move(heights), VarType::System);
    Geometry surface;
    GeometryIntersector::intersectWithGeometry(&surface, domain, &cell, &variable, VarType::Current, 0);
    double area = 0;
    for (size_t face = 0; face < surface.getFaceAreas().size(); ++face)
        area += surface.getFaceAreas()[face];
    // A flat middle of 1 by 1, and on each side a slope that rises by 0.5 over 1 and is √1.25
    // long: about 3.24 in all. A surface that ignored the nodes within the sides would stay flat,
    // with an area of 3.
    EXPECT_NEAR(area, 1 + 2 * std::sqrt(1.25), 1e-5);
}
