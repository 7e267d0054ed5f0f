/*
 * Builds small flow meshes of simple shape, loads them into the engine, places planes,
 * isosurfaces, lines, surfaces of revolution and other objects in them by command text, and checks
 * their size and values. A writer function and a number that picks its variant go to load(), run()
 * then defines objects, and evaluate() asks for a result such as an area. The first suite takes
 * its cases from a table and reads the geometry straight from the object. Expected numbers come
 * from formulas or from another location in the same mesh. An input file has to be complete before
 * the command that reads it, and an object is defined before another one names it.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/objects/tests/OneBlock.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <fstream>
#include <iomanip>
#include <numbers>

using namespace yol;

namespace {

constexpr double pi = std::numbers::pi;

// What an object in the duct (2 m x 1 m x 1 m along x, pressure 100 + 10 x) consists of.
struct Measures {
    // Sums over the parts of an object. They stay 0 where it has no faces, lines or cells, and the
    // table relies on that: a point has to have no area, and a plane no length.
    double area = 0, length = 0, volume = 0;
    // Vertices are counted part by part, so one that two parts have in common counts twice.
    int points = 0;
    double worstPressure = 0; // difference from the formula
};

// Adds up what the geometry parts of the object at this path hold. The cast to a reference throws
// std::bad_cast for an object of another kind, so a wrong path can't pass as an object without any
// size.
Measures measure(const std::string& path) {
    Measures sum;
    auto& object = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path));
    for (Geometry* part : object.getGeometry()) {
        for (size_t i = 0; i < part->getFaceAreas().size(); ++i)
            sum.area += part->getFaceAreas()[i];
        for (size_t i = 0; i < part->getElementVolumes().size(); ++i)
            sum.volume += part->getElementVolumes()[i];
        const TripletYOLVector& vertices = part->getVertices();
        // Line indices come in pairs, the two ends of a piece, hence the step of 2. Writing i + 1
        // < size rather than i < size - 1 matters for an empty list, where the unsigned size - 1
        // would wrap round to a huge number.
        for (size_t i = 0; i + 1 < part->getLines().size(); i += 2)
            sum.length += (vertices[part->getLines()[i]] - vertices[part->getLines()[i + 1]]).length();
        sum.points += part->getNumVertices();
        // A part whose pressure is absent or isn't a scalar gives a null pointer here. The
        // difference is then marked as undefined, and the loop below is skipped for this part.
        const auto* pressure = dynamic_cast<const ScalarVariable*>(part->getVariable("Pressure"));
        if (!pressure)
            sum.worstPressure = UNDEFINED;
        // The field is linear in x, so interpolating between nodes adds no error of its own
        // wherever a vertex lies: at x = 0.7 it has to have 107. A larger difference means that a
        // vertex got its value from a wrong place.
        for (size_t i = 0; pressure && i < vertices.size(); ++i)
            sum.worstPressure = std::max<double>(
                sum.worstPressure, std::abs(pressure->getFloatValues()[i] - (100 + 10 * vertices[i].x())));
    }
    return sum;
}

// One row of the table. The type and the parameters are put together to a definition of an object
// named Test, so the parameters are whole lines that end with a line break and leave out the
// closing END.
struct Case {
    const char* name;
    const char* type;
    const char* parameters;
    // A size that a row leaves out is 0, and that is a demand, not a gap: the object must have
    // nothing of it.
    double area, length = 0, volume = 0;
    int points = -1; // any
    // Relative to the expected size. Round surfaces need more than the default because they
    // consist of flat pieces: 40 chords around a circle are about 0.1 % shorter than the circle.
    double tolerance = 1e-4;
};

// GoogleTest finds this function through the namespace of Case and prints the name of the row with
// it. Without it a failure would show the bytes of the struct.
void PrintTo(const Case& c, std::ostream* out) {
    *out << c.name;
}

// GoogleTest makes a new fixture object for each row, so a row that fails doesn't keep the others
// from running.
class LocationTest : public EngineFixture, public testing::WithParamInterface<Case> {};

// A macro, since the compiler joins string literals only if they stand side by side, which a
// constant of type const char* can't do. The axis runs along x through the middle of the duct's
// cross-section, so a radius of up to 0.5 m stays inside.
#define AXIS                                                                                                           \
    "  Rotation Axis Type = Rotation Axis\n  Rotation Axis From = 0, 0.5, 0.5\n  Rotation Axis To = 1, 0.5, 0.5\n"
// With 41 points along the profile and 40 around the axis a whole cylinder has 41 * 40 vertices.
// At a point on the axis the ring shrinks to one vertex: a cone has 1 + 40 * 40 and a sphere 2 +
// 39 * 40.
#define ARC "  Theta Points = 40\n  Meridional Points = 41\n"

// Sizes follow from the box and from the pressure. The clip from 105 to 112 Pa reaches from x =
// 0.5 to 1.2 and is 1 m high, so it has 0.7 m². Six contour levels from 100 to 120 Pa are 4 Pa
// apart, so a band is 0.4 m wide. A cylinder takes its radius from the first point alone: 2 pi *
// 0.25 over 1 m is pi / 2, whatever radius the second one has. Volumes count with their whole
// skin: a cube of 1 m³ has 6 m².
const Case cases[] = {
    {"PlaneAcross", "PLANE", "  X = 1 [m]\n", 1},
    {"PlaneAlong", "PLANE", "  Option = ZX Plane\n  Y = 50 [cm]\n", 2},
    {"PlaneByNormal", "PLANE", "  Option = Point and Normal\n  Point = 1, 0.5, 0.5\n  Normal = 1, 1, 0\n",
     std::sqrt(2)},
    {"PlaneByPoints", "PLANE",
     "  Option = Three Points\n  Point 1 = 1, 0, 0\n  Point 2 = 1, 1, 0\n  Point 3 = 1, 0, 1\n", 1},
    {"Circle", "PLANE", "  X = 0.7\n  Plane Bound = Circular\n  Bound Radius = 0.25\n", pi / 16},
    {"OutsideOfCircle", "PLANE",
     "  X = 0.7\n  Plane Bound = Circular\n  Bound Radius = 0.25\n  Invert Plane Bound = On\n", 1 - pi / 16},
    {"Rectangle", "PLANE",
     "  Option = ZX Plane\n  Y = 0.3\n  Plane Bound = Rectangular\n  Direction 1 Bound = 1.5\n  Direction 2 Bound = "
     "0.2\n",
     0.3},
    {"TurnedRectangle", "PLANE",
     "  Option = ZX Plane\n  Y = 0.3\n  Plane Bound = Rectangular\n  Direction 1 Bound = 1.5\n  Direction 2 Bound = "
     "0.2\n"
     "  Direction 1 Orientation = 90 [degree]\n  Invert Plane Bound = On\n",
     1.8},
    // Slices a tenth of a metre apart across each axis, or across the directions that are asked for.
    {"Cloud", "VOLUME RENDERING", "  Volume Resolution = 20\n", 21 * 1 + 11 * 2 + 11 * 2, 0, 0, 21 * 11 * 11},
    {"CloudInOneDirection", "VOLUME RENDERING", "  Volume Resolution = 20\n  Volume Rendering Normals = 0, 0, 2\n",
     11 * 2, 0, 0, 21 * 11 * 11},
    {"SampledPlane", "PLANE", "  X = 1\n  Plane Type = Sample\n", 1, 0, 0, 100},
    {"SampledCircle", "PLANE",
     "  X = 1\n  Plane Type = Sample\n  Plane Bound = Circular\n  Bound Radius = 0.4\n  Direction 2 Points = 100\n",
     pi * 0.16, 0, 0, 901, 1e-3},
    {"SampledCircleThatReachesBeyondTheDuct", "PLANE",
     "  X = 1\n  Plane Type = Sample\n  Plane Bound = Circular\n  Bound Radius = 0.8\n  Direction 2 Points = 100\n", 1,
     0, 0, -1, 3e-3},
    {"Isosurface", "ISOSURFACE", "  Value = 107 [Pa]\n", 1},
    {"VortexCoreOfTheUsersVariable", "VORTEX CORE REGION", "  Method Name = Twice\n  Fractional Value = 0.35\n", 1},
    {"IsoClip", "ISO CLIP",
     "  Location List = Cut\n"
     "  ISO CLIP LIMITER: Low\n    Value = 105 [Pa]\n  END\n"
     "  ISO CLIP LIMITER: High\n    Value = 112 [Pa]\n    Limiter Operation = Less Or Equal To\n  END\n",
     0.7},
    {"Isoline", "ISO CLIP",
     "  Location List = Cut\n  ISO CLIP LIMITER: A\n    Value = 105 [Pa]\n    Limiter Operation = Equal To\n  END\n", 0,
     1},
    {"Cylinder", "SURFACE OF REVOLUTION",
     AXIS ARC "  Meridional Point 1 = 0.5, 0.25\n  Meridional Point 2 = 1.5, 0.1\n", pi / 2, 0, 0, 41 * 40, 3e-3},
    {"CylinderThatIsLongerThanTheDuct", "SURFACE OF REVOLUTION",
     AXIS ARC "  Meridional Point 1 = -0.7, 0.25\n  Meridional Point 2 = 5, 0.1\n", pi, 0, 0, -1, 3e-3},
    {"CylinderThatStepsOverTheDuct", "SURFACE OF REVOLUTION",
     AXIS ARC "  Meridional Point 1 = -60, 0.25\n  Meridional Point 2 = 60, 0.25\n", pi, 0, 0, -1, 3e-3},
    {"CylinderThatLeavesTheDuctAtItsSides", "SURFACE OF REVOLUTION",
     AXIS "  Meridional Point 1 = 0, 0.505\n  Meridional Point 2 = 2, 0.505\n  Theta Points = 200\n",
     2 * 0.505 * (2 * pi - 8 * std::acos(0.5 / 0.505)), 0, 0, -1, 3e-3},
    {"DrumWhoseCornersMissTheDuct", "SURFACE OF REVOLUTION",
     "  Rotation Axis Type = Rotation Axis\n  Rotation Axis From = 1, 0, -9.5\n  Rotation Axis To = 1, 1, -9.5\n"
     "  Theta Points = 7\n  Meridional Point 1 = -1, 10\n  Meridional Point 2 = 3, 10\n",
     20 * std::asin(0.1), 0, 0, -1, 1e-3},
    {"Cone", "SURFACE OF REVOLUTION",
     AXIS ARC "  Option = Cone\n  Meridional Point 1 = 0.5, 0\n  Meridional Point 2 = 0.8, 0.4\n", pi * 0.4 * 0.5, 0, 0,
     1 + 40 * 40, 3e-3},
    {"HalfDisc", "SURFACE OF REVOLUTION",
     AXIS ARC
     "  Option = Disc\n  Meridional Point 1 = 0.5, 0.1\n  Meridional Point 2 = 1, 0.3\n  Use Angle Range = On\n"
     "  Theta Max = 180 [degree]\n",
     pi * 0.04, 0, 0, 41 * 40, 2e-3},
    {"Sphere", "SURFACE OF REVOLUTION", AXIS ARC "  Option = Sphere\n  Meridional Point 1 = 1, 0.3\n", 4 * pi * 0.09, 0,
     0, 2 + 39 * 40, 1e-2},
    {"TurnedLine", "SURFACE OF REVOLUTION", AXIS ARC "  Option = From Line\n  Location List = Along\n", pi / 2, 0, 0,
     -1, 5e-3},
    {"TurnedLines", "SURFACE OF REVOLUTION", AXIS ARC "  Option = From Line\n  Location List = Along, Below\n",
     pi * 0.7, 0, 0, -1, 5e-3},
    {"Point", "POINT", "  Point = 0.3, 0.4, 0.5\n", 0, 0, 0, 1},
    {"PointAtNode", "POINT", "  Option = Node Number\n  Node Number = 7\n", 0, 0, 0, 1},
    {"PointOfHighestPressure", "POINT", "  Option = Variable Maximum\n  Location = Cut\n", 0, 0, 0, 1},
    {"PointCloud", "POINT CLOUD", "  Location List = Cut\n  Number of Samples = 60\n", 0, 0, 0, 60},
    {"PointsOnAPlaceNamedTwice", "POINT CLOUD", "  Location List = Cut, PLANE:Cut\n  Number of Samples = 60\n", 0, 0, 0,
     60},
    {"SampledLine", "LINE", "  Point 1 = 0, 0.5, 0.5\n  Point 2 = 2, 0.5, 0.5\n", 0, 2, 0, 10},
    {"CutLine", "LINE", "  Point 1 = -1, 0.4, 0.55\n  Point 2 = 3, 0.4, 0.55\n  Line Type = Cut\n", 0, 2},
    {"OutlineOfPlane", "POLYLINE", "  Option = Boundary Intersection\n  Boundary List = Walls\n  Location = Cut\n", 0,
     4},
    {"OutlineOfIsosurface", "POLYLINE", "  Option = Boundary Intersection\n  Boundary List = Walls\n  Location = Iso\n",
     0, 4},
    {"LineOfContour", "POLYLINE", "  Option = From Contour\n  Contour Name = Bands\n  Contour Level = 3\n", 0, 1},
    {"BandOfContour", "USER SURFACE", "  Option = From Contour\n  Contour Name = Bands\n  Contour Level = 3\n", 0.4},
    {"LastBandWithARegionAtItsEnd", "USER SURFACE",
     "  Option = From Contour\n  Contour Name = Coolant\n  Contour Level = 8\n", 1.4, 0, 0, -1, 1e-3},
    {"WallsBehindIsosurface", "USER SURFACE",
     "  Option = Boundary Intersection\n  Boundary List = Walls\n  Location = Iso\n", 4 * 1.3},
    {"MovedSurface", "USER SURFACE",
     "  Option = Transformed Surface\n  Surface Name = Cut\n  Apply Scale = On\n  Scale Factor = 0.5\n"
     "  Apply Translation = On\n  Translation Vector = 0.2, 0.2, 0.2\n  Apply Rotation = On\n  Principal Axis = X\n"
     "  Rotation Angle = 45 [degree]\n",
     0.5},
    {"OffsetSurface", "USER SURFACE",
     "  Option = Offset From Surface\n  Surface Name = Iso\n  Offset Distance = 10 [cm]\n", 1},
    {"SurfaceGroup", "SURFACE GROUP", "  Location List = Inlet, Outlet, Cut\n", 4},
    {"SurfacesNamedTwice", "SURFACE GROUP", "  Location List = Inlet, Inner, Cut, Inlet, Inner\n", 4},
    {"Contour", "CONTOUR", "  Location List = Cut\n", 2},
    {"ContourOfSurfacesThatShareFaces", "CONTOUR", "  Location List = Inlet, Inner\n", 2},
    {"ClippedContour", "CONTOUR",
     "  Location List = Cut\n  Contour Range = User Specified\n  Min = 104 [Pa]\n  Max = 110 [Pa]\n  Clip Contour = "
     "On\n",
     0.6},
    {"VolumeBelow", "VOLUME",
     "  Option = Isovolume\n  Isovolume Intersection Mode = Below Value\n  Value 1 = 110 [Pa]\n  Inclusive = Off\n", 6,
     0, 1},
    {"VolumeBetween", "VOLUME",
     "  Option = Isovolume\n  Isovolume Intersection Mode = Between Values\n  Value 1 = 105 [Pa]\n  Value 2 = 115 "
     "[Pa]\n",
     6, 0, 1},
    {"VolumeBehindPlane", "VOLUME",
     "  Option = From Surface\n  Volume Intersection Mode = Above Intersection\n  Location List = Middle\n  Inclusive "
     "= Off\n",
     6, 0, 1},
};

} // namespace

TEST_P(LocationTest, HasTheGeometryThatItsRuleGives) {
    load("duct.res", resultswriter::writeDuct, "", 2000);
    // These are what the rows refer to by name. Cut has 2 m², and Iso lies at x = 0.7. Along and
    // Below run for 1 m at 0.25 and 0.1 m from the axis, so turning them gives 0.5 pi and 0.2 pi,
    // together 0.7 pi. Share rises to 0.7 at x = 0.7 and stays there. Its 8 levels are 0.1 apart,
    // so the last band has 0.1 m of the rise and the 1.3 m behind it, which makes 1.4 m² on Cut.
    run("PLANE:Cut\n  Option = ZX Plane\n  Y = 0.5 [m]\n  Visibility = Off\nEND\n"
        "PLANE:Middle\n  X = 1 [m]\n  Visibility = Off\nEND\n"
        "ISOSURFACE:Iso\n  Value = 107 [Pa]\n  Visibility = Off\nEND\n"
        "LINE:Along\n  Point 1 = 0.5, 0.5, 0.75\n  Point 2 = 1.5, 0.5, 0.75\n  Visibility = Off\nEND\n"
        "LINE:Below\n  Point 1 = 0.5, 0.5, 0.4\n  Point 2 = 1.5, 0.5, 0.4\n  Visibility = Off\nEND\n"
        "SURFACE GROUP:Inner\n  Location List = Outlet, Inlet\n  Visibility = Off\nEND\n"
        "CONTOUR:Bands\n  Location List = Cut\n  Number of Contours = 6\n  Visibility = Off\nEND\n"
        "USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
        "USER SCALAR VARIABLE:Share\n  Expression = min(X / 1 [m], 0.7)\nEND\n"
        "CONTOUR:Coolant\n  Location List = Cut\n  Colour Variable = Share\n  Number of Contours = 8\nEND\n");
    const Case& c = GetParam();
    // Comes after the definitions above because the parameters of many rows name those objects.
    run(std::string(c.type) + ":Test\n" + c.parameters + "END\n");
    const Measures found = measure("/" + std::string(c.type) + ":Test");
    // The allowed difference shrinks with the expected size. For an expected 0 it is 0 as well, so
    // a single stray face on a line or a point makes the row fail.
    const auto near = [&](double value, double expected) {
        return std::abs(value - expected) <= c.tolerance * expected;
    };
    EXPECT_PRED2(near, found.area, c.area);
    EXPECT_PRED2(near, found.length, c.length);
    EXPECT_PRED2(near, found.volume, c.volume);
    // A row with -1 compares the number with itself and passes. The next check still asks for at
    // least one point, so an object without geometry fails in such a row too.
    EXPECT_EQ(found.points, c.points < 0 ? found.points : c.points);
    EXPECT_GT(found.points, 0);
    EXPECT_LT(found.worstPressure, 1e-3);
    // GoogleTest evaluates what follows << only after a failure, so front() isn't called on an
    // empty list.
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_TRUE(warnings.empty()) << warnings.front();
}
// The names of the rows become parts of the test names. GoogleTest therefore wants them to be
// unique and to consist of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Duct, LocationTest, testing::ValuesIn(cases),
                         [](const auto& info) { return info.param.name; });

using Sector = EngineFixture;

// A cylinder in the shroud lies a little outside of its chords, but doesn't reach beyond their ends.
TEST_F(Sector, HoldsItsPartOfACylinder) {
    load("rotor.res", resultswriter::writeTurningAnnulus, ", timestep=0", 2000);
    for (const double radius : {1.3, 2.0}) {
        // The second point lies far beyond the model. Its radius of 2 plays no part in the result:
        // the expected area uses the radius of the first point in both rounds.
        run("SURFACE OF REVOLUTION:Drum\n  Meridional Point 1 = -2, " + std::to_string(radius) +
            "\n  Meridional Point 2 = 40, 2\nEND\n");
        const double area = 2 * radius * pi / 6; // the stator is as long
        EXPECT_NEAR(evaluate("area()@Drum"), area, 0.003 * area) << radius;
        // The quotient is 1 wherever there is a pressure. Its integral equals the area only if the
        // surface has values all over, also where it lies between a chord and the round shroud.
        EXPECT_NEAR(evaluate("areaInt(Pressure / Pressure)@Drum"), area, 0.003 * area) << radius;
    }
}

// Writes a mesh as a model of one zone with a pressure of 1 everywhere, so an integral of the
// pressure gives the area that has values. It replaces the surface names of the mesh: every side
// becomes part of one boundary called skin.
std::string writeAtRest(const std::string& fileName, resultswriter::BlockMesh mesh, const char* zone) {
    using namespace resultswriter;
    mesh.surface = [](BlockMesh::Side, int, int, int) { return "skin"; };
    Model model;
    model.zones = {mesh.makeZone(zone, {"body"})};
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1, 0, 1});
    results.write(variables::pressure, 0, 1, [](const Position&) { return 1.f; });
    results.close();
    return "";
}

// A row gives a diffuser and a cylinder in it. The walls are cones whose radii change evenly along
// the axis.
struct DrumInDiffuser {
    int around;
    double shaft, casing; // how much their radii of 0.5 and 1 m grow on the length of 1 m
    // The cylinder is inside the diffuser between these two places on the axis. They depend on the
    // walls and have to be changed together with them.
    double radius, from, to;
};
// A casing that grows by 0.13 m has a radius of 1 + 0.13 * 0.3 = 1.039 at 0.3 m, so a cylinder of
// that radius is inside from there to the end. In a shaft that grows likewise, 0.539 is inside
// only up to 0.3 m. The last two casings grow by 2 and 1 mm, less than the 3.1 and 8.6 mm by which
// their flat faces with 40 and 24 sides stand inside the circle.
constexpr DrumInDiffuser drums[] = {
    {12, 0, 0, 0.5, 0, 1},           {12, 0, 0, 0.999, 0, 1},        {12, 0, 0, 1, 0, 1},
    {12, 0, 0.13, 1.039, 0.3, 1},    {12, 0.13, 0, 0.539, 0, 0.3},   {40, 0, 0.0175, 1.0105, 0.6, 1},
    {40, 0.0175, 0, 0.5105, 0, 0.6}, {40, 0, 0.002, 1.0008, 0.4, 1}, {24, 0, 0.001, 1.0004, 0.4, 1},
};

// The number is an index into the table of drums, not a size.
std::string writeDiffuser(const std::string& fileName, int64_t drum) {
    using namespace resultswriter;
    const DrumInDiffuser& walls = drums[drum];
    BlockMesh mesh;
    mesh.cells = {12, 4, walls.around};
    mesh.position = [&](double x, double y, double z) {
        // The three arguments run from 0 to 1: along the axis, from the shaft to the casing and
        // once around. The axis of the finished mesh is Z. At z = 0 and z = 1 the nodes fall on
        // the same places, which makes the seam.
        const double radius = std::lerp(0.5 + walls.shaft * x, 1 + walls.casing * x, y), angle = 2 * pi * z;
        return Position{radius * std::cos(angle), radius * std::sin(angle), x};
    };
    return writeAtRest(fileName, std::move(mesh), "Air");
}

using Diffuser = EngineFixture;

// Its flat faces lie up to 3.4 % of the radius beside the round walls. A cylinder that leaves these at a small angle
// stays within that for much of the diffuser's length.
TEST_F(Diffuser, EndsACylinderAtItsRoundWalls) {
    for (size_t i = 0; i < std::size(drums); ++i) {
        load("diffuser.res", writeDiffuser, "", int64_t(i));
        const auto& [around, shaft, casing, radius, from, to] = drums[i];
        // Gives a point of the profile, the place on the axis and then the radius, both divided by
        // the scale.
        const auto place = [&](double scale, double x) {
            return std::to_string(x / scale) + ", " + std::to_string(radius / scale) + "\n";
        };
        // Both surfaces reach 1 m beyond either end. Model is a fifth of the size and thus lies
        // within the hollow of the shaft, outside the mesh: a radius of 1 becomes 0.2, and the
        // shaft begins at 0.5. Enlarged brings it back to the place of Drum, so it must end at the
        // walls just as Drum does, though it was made in another way.
        run("SURFACE OF REVOLUTION:Drum\n  Theta Points = 100\n  Meridional Point 1 = " + place(1, -1) +
            "  Meridional Point 2 = " + place(1, 2) +
            "END\n"
            "SURFACE OF REVOLUTION:Model\n  Theta Points = 100\n  Meridional Point 1 = " +
            place(5, -1) + "  Meridional Point 2 = " + place(5, 2) +
            "END\n"
            "USER SURFACE:Enlarged\n  Option = Transformed Surface\n  Surface Name = Model\n  Apply Scale = On\n"
            "  Scale Factor = 5\nEND\n");
        const double area = 2 * pi * radius * (to - from);
        for (const std::string drum : {"Drum", "Enlarged"}) {
            SCOPED_TRACE(drum + " of " + std::to_string(radius) + " with " + std::to_string(around) +
                         ", walls grow by " + std::to_string(shaft) + " and " + std::to_string(casing));
            // Since the pressure is 1, this fails both for a surface that ends at a wrong place
            // and for one that has parts without values.
            EXPECT_NEAR(evaluate("areaInt(Pressure)@" + drum), area, 0.01 * area);
            // Comparing for equality works because these rows have exactly 0 and 1.
            if (to - from == 1) // in the wall, or beside it
                continue;
            // Drum and Enlarged take turns as the location, so the same polyline is defined anew
            // in each round.
            run("POLYLINE:Ends\n  Option = Boundary Intersection\n  Boundary List = skin\n  Location = " + drum +
                "\nEND\n");
            const double length = 4 * pi * radius + 2 * (to - from); // the mesh has a seam, with a side of its own each
            // Two circles and both sides of the seam: for a radius of 1.039 from 0.3 to 1 that is
            // 13.06 + 1.4 = 14.46 m.
            EXPECT_NEAR(evaluate("length()@Ends"), length, 0.015 * length);
            // The length hardly tells where the circles are. Their mean place does: one lies at
            // each end, and the seam is spread evenly between them.
            EXPECT_NEAR(evaluate("lengthAve(Z)@Ends"), (from + to) / 2, 0.01);
        }
    }
}

constexpr int barrelSides = 40, barrelLayers = 16;
// The wall has a radius of 1 m at both ends and of 1.1 m in the middle. The writer and the tests
// share this function, so the lines they draw follow the wall of the mesh.
double getRadiusOfBarrel(double x) {
    return 1 + 0.1 * std::sin(pi * x);
}

// Air of 300 K, alone or beside steel of 400 K.
std::string writeAirAndSteel(const std::string& fileName, resultswriter::Zone air,
                             std::optional<resultswriter::Zone> steel) {
    using namespace resultswriter;
    Model model;
    model.zones = {std::move(air)};
    // A second zone makes the first one need its phase named too: zone 0 gets the gas and zone 1
    // the metal. Without steel the model keeps its defaults.
    if (steel) {
        model.zones.push_back(std::move(*steel));
        model.zones.back().type = "Solid";
        model.phases = {{"Gas"}, {"Metal", Phase::Kind::solid}};
        model.zones[0].phases = {1};
        model.zones[1].phases = {2};
    }
    // Has to be read before the model is moved into the writer, since its zones can't be relied on
    // afterwards.
    const size_t count = model.zones.size();
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1, 0, 1});
    for (size_t zone = 0; zone < count; ++zone)
        results.write(variables::temperature, zone, 1, [=](const Position&) { return zone ? 400.f : 300.f; });
    results.close();
    return "";
}

// Goes to the writer as a plain number. A test that passes false or true gets noSteel or ofShaft,
// so the order of these names matters.
enum Steel { noSteel, ofShaft, ofCasing };

// The air around a shaft, alone or with its steel, or within a casing.
std::string writeBarrel(const std::string& fileName, int64_t steel) {
    using namespace resultswriter;
    // A radius that lies on the far side of the wall stands for the wall itself. It is between 1
    // and 1.1 m, so an inner radius of 2 is cut down to it and an outer radius of 0 raised to it:
    // (2, 1.6) fills the space from the wall to 1.6 m, and (0.5, 0) that from 0.5 m to the wall.
    const auto makeZone = [](const char* name, double inner, double outer) {
        BlockMesh mesh;
        mesh.cells = {barrelLayers, 4, barrelSides};
        mesh.position = [=](double x, double y, double z) {
            const double wall = getRadiusOfBarrel(x), angle = 2 * pi * z;
            const double around = std::lerp(std::min(inner, wall), std::max(outer, wall), y);
            return Position{around * std::cos(angle), around * std::sin(angle), x};
        };
        // The side where y is 0 is the barrel's wall only in zones that begin there, such as the
        // air around a shaft. In the zone from 0.5 m outwards it is the inner side.
        mesh.surface = [=](BlockMesh::Side side, int, int, int) {
            return name + std::string(side == BlockMesh::jLow ? " wall" : " rest");
        };
        return mesh.makeZone(name, {std::string(name) + " body"});
    };
    if (steel == ofCasing)
        return writeAirAndSteel(fileName, makeZone("Air", 0.5, 0), makeZone("Steel", 2, 1.6));
    return writeAirAndSteel(fileName, makeZone("Air", 2, 1.6),
                            steel == ofShaft ? std::optional(makeZone("Steel", 0.5, 0)) : std::nullopt);
}

using Barrel = EngineFixture;

// Between two corners the flat faces of a shaft lie below its round wall. A line from there turns into a surface that
// follows the wall: in the air if there is nothing else, and in the steel if there is.
TEST_F(Barrel, KeepsALineFromItsFlatFacesAsItTurns) {
    // How far the middle of a flat face lies inside the circle, as a share of the radius: 1 -
    // cos(4.5 degrees), about 0.0031.
    const double bulge = 1 - std::cos(pi / barrelSides);
    for (const bool hasSteel : {false, true}) {
        // The bool chooses between the air alone and the air around a steel shaft.
        load("barrel.res", writeBarrel, "", hasSteel);
        // Depth is counted in bulges: 0 is the round wall, 1 the middle of a flat face, and a
        // negative depth is out in the air. At 0.95 the line is just short of the flat face, and
        // at 1.5 it is below it.
        for (const double depth : {-0.5, 0.0, 0.3, 0.95, 1.5}) {
            std::ofstream file(folder + "line.csv");
            file << "x, y, z\n";
            double area = 0;
            for (int i = 0; i <= barrelLayers; ++i) {
                const auto getRadius = [&](double x) { return getRadiusOfBarrel(x) * (1 - depth * bulge); };
                const double x = double(i) / barrelLayers, step = 1.0 / barrelLayers;
                const double radius = getRadius(x), next = getRadius(x + step);
                file << radius << ", 0, " << x << "\n";
                // Adds the side of a truncated cone for each piece of the line, pi times both
                // radii times the slant length. There are 17 points but 16 pieces, so the last
                // point adds nothing.
                area += i < barrelLayers ? pi * (radius + next) * std::hypot(next - radius, step) : 0;
            }
            // Without closing the file, its end could still wait in the buffer when the engine
            // reads it.
            file.close();
            run("POLYLINE:Line\n  Input File = " + folder +
                "line.csv\nEND\n"
                "SURFACE OF REVOLUTION:Turned\n  Option = From Line\n  Location List = Line\n  Theta Points = "
                "90\nEND\n");
            EXPECT_NEAR(evaluate("area()@Turned"), area, 0.005 * area) << depth << hasSteel;
            // Air and steel are 100 K apart, so a tolerance of 1 K allows no more than 1 % of the
            // area to have its value from the wrong side.
            EXPECT_NEAR(evaluate("areaAve(Temperature)@Turned"), hasSteel && depth > 0 ? 400 : 300, 1)
                << depth << hasSteel;
            // The commands are the same in each round and only the content of the file differs.
            // Deleting both objects makes the next round build them from the new file.
            run("> delete SURFACE OF REVOLUTION:Turned, POLYLINE:Line\n");
        }
    }
}

// A drawn line has its own points, with straight pieces between them, and few digits. What it turns into is never a
// mixture of what lies on both sides, unless it passes through the wall.
TEST_F(Barrel, HasTheAirAllOverALineThatIsDrawnAlongIt) {
    struct Line {
        // Digits are significant ones. With 4 of them a radius just above 1 m is rounded to whole
        // millimetres and may lie 0.5 mm on either side of the wall.
        int points, digits;
        double start;       // the way along the wall on which it begins
        double first, last; // how deep in the steel it begins and ends, in m
        double temperature;
    };
    // A line on the wall counts as air. At 1.5 mm in the steel, half the depth of a flat face, it
    // has to be steel throughout. The last one goes from 1 mm outside to 1 mm inside and passes
    // the wall halfway, so 300 and 400 K average to 350.
    const Line lines[] = {{50, 8, 0, 0, 0, 300},           {50, 4, 0, 0, 0, 300},
                          {200, 8, 0, 0, 0, 300},          {40, 8, 0.3, 0, 0, 300},
                          {50, 8, 0, 0.0015, 0.0015, 400}, {50, 8, 0, -0.0015, -0.0015, 300},
                          {200, 8, 0, -0.001, 0.001, 350}};
    for (const Steel steel : {ofShaft, ofCasing}) {
        load("barrel.res", writeBarrel, "", steel);
        for (const auto& [points, digits, start, first, last, temperature] : lines) {
            std::ofstream file(folder + "line.csv");
            file << std::setprecision(digits) << "x, y, z\n";
            for (int i = 0; i < points; ++i) {
                // Dividing by points - 1 puts the last point exactly on the end at x = 1. It needs
                // at least two points.
                const double x = std::lerp(start, 1, double(i) / (points - 1)), depth = std::lerp(first, last, x);
                // Deeper in the steel means further out for a casing and further in for a shaft,
                // hence the two signs.
                file << getRadiusOfBarrel(x) + (steel == ofCasing ? depth : -depth) << ", 0, " << x << "\n";
            }
            file.close();
            run("POLYLINE:Line\n  Input File = " + folder +
                "line.csv\nEND\nSURFACE OF REVOLUTION:Turned\n  Option = From Line\n  Location List = Line\n"
                "  Theta Points = 90\nEND\n");
            EXPECT_NEAR(evaluate("areaAve(Temperature)@Turned"), temperature, 2)
                << points << " points of " << digits << " digits on " << start << ", from " << first << " to " << last
                << " in " << steel;
            run("> delete SURFACE OF REVOLUTION:Turned, POLYLINE:Line\n");
        }
    }
}

// Between its nodes the section lies on flat faces, and the surface on the bent wall.
TEST_F(Barrel, TurnsTheSectionOfItsWallIntoAllOfIt) {
    load("barrel.res", writeBarrel, "", 0);
    // The normals turn the plane by 0, 2.9 and 4.46 degrees about the barrel's axis. A side of the
    // barrel spans 9 degrees, so the section goes from its corners to almost the middle of its
    // flat faces.
    for (const char* normal : {"0, 1, 0", "-0.05, 1, 0", "-0.078, 1, 0"})
        for (const char* points : {"20", "90", "200"}) {
            run("PLANE:Along Axis\n  Option = Point and Normal\n  Normal = " + std::string(normal) +
                "\nEND\nPOLYLINE:Section\n  Option = Boundary Intersection\n  Boundary List = Air wall\n"
                "  Location = Along Axis\nEND\n"
                "SURFACE OF REVOLUTION:Turned\n  Option = From Line\n  Location List = Section\n  Theta Points = " +
                std::string(points) + "\nEND\n");
            const double area = evaluate("area()@Air wall");
            // The reference is the area of the flat faces in the mesh. With 20 points around, the
            // turned surface has chords that are 0.4 % shorter than the circle, which the
            // tolerance of 1 % has to cover.
            EXPECT_NEAR(evaluate("area()@Turned"), area, 0.01 * area) << normal << " with " << points;
        }
}

// A sector of 10 degrees over a hub with waves along the axis. The corners of its cells stand up to a quarter of
// a cell beside their place on the wall.
std::string writeWavyHub(const std::string& fileName, int64_t) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {40, 2, 20};
    mesh.position = [](double x, double y, double z) {
        // Corners on the rim stay in place, so the sector keeps its straight ends and sides and
        // just its inner cells become uneven.
        if (x > 0 && x < 1 && z > 0 && z < 1) {
            // A repeatable substitute for random numbers: the remainder lies between -1 and 1, so
            // the shift is at most a quarter of a cell, and the mesh is the same in every run.
            const auto shift = [&](double seed) { return 0.25 * std::remainder(1e4 * std::sin(seed), 2); };
            // Numbers the corners with 21 to a row: x = 0.5 and z = 0.25 give 20 * 21 + 5 = 425.
            // The height y isn't part of it, so nodes above each other move together. The largest
            // number is 860, so adding 1000 for the shift in z doesn't reuse a seed.
            const double corner = std::round(40 * x) * 21 + std::round(20 * z);
            x += shift(corner) / 40;
            z += shift(corner + 1000) / 20;
        }
        const double along = 0.1 * x - 0.045, angle = pi / 18 * z;
        // Calculated from the shifted place along the axis. The moved corners therefore still lie
        // on the wave, and only the flat faces between them leave it.
        const double radius = std::lerp(0.3 + 0.003 * std::sin(along / 0.02), 0.34, y);
        return Position{radius * std::cos(angle), radius * std::sin(angle), along};
    };
    mesh.surface = [](BlockMesh::Side side, int, int, int) { return side == BlockMesh::jLow ? "hub" : "rest"; };
    return writeAirAndSteel(fileName, mesh.makeZone("Air", {"cells"}), std::nullopt);
}

// The surface goes in and out of the wall by a hair.
TEST_F(Barrel, TurnsTheSectionOfAnUnevenMeshIntoAllOfItsWall) {
    load("hub.res", writeWavyHub, "", 0);
    // The planes stand at 3.3 and 5 degrees in the sector of 10 degrees, whose cells are half a
    // degree wide.
    for (const char* normal : {"-0.0576, 1, 0", "-0.0875, 1, 0"}) {
        run("PLANE:Along Axis\n  Option = Point and Normal\n  Normal = " + std::string(normal) +
            "\nEND\nPOLYLINE:Section\n  Option = Boundary Intersection\n  Boundary List = hub\n"
            "  Location = Along Axis\nEND\n"
            "SURFACE OF REVOLUTION:Turned\n  Option = From Line\n  Location List = Section\n  Theta Points = "
            "180\nEND\n");
        const double area = evaluate("area()@hub");
        EXPECT_NEAR(evaluate("area()@Turned"), area, 0.002 * area) << normal;
    }
}

// The air in a pipe of 2 m with a radius of 2 m, and a jacket of 50 mm on it from a place on.
std::string writeJacket(const std::string& fileName, int64_t from) {
    using namespace resultswriter;
    const auto makeZone = [](const char* name, double inner, double outer, double first) {
        BlockMesh mesh;
        mesh.cells = {4, 2, 24};
        mesh.position = [=](double x, double y, double z) {
            const double radius = std::lerp(inner, outer, y), angle = 2 * pi * z;
            // The zone reaches from the given start to the end of the pipe at 2 m.
            return Position{radius * std::cos(angle), radius * std::sin(angle), std::lerp(first, 2, x)};
        };
        mesh.surface = [=](BlockMesh::Side, int, int, int) { return name; };
        return mesh.makeZone(name, {std::string(name) + " body"});
    };
    // A jacket that starts at 2 m would have no length, so that number means a pipe without one.
    return writeAirAndSteel(fileName, makeZone("Air", 0.5, 2, 0),
                            from < 2 ? std::optional(makeZone("Steel", 2, 2.05, double(from))) : std::nullopt);
}

// What one piece of a surface does at a wall says nothing of another one behind it, nor does steel on half of a pipe of
// the other half.
TEST_F(Barrel, KeepsEachPieceOfASurfaceWhereItBelongs) {
    struct Case {
        int64_t jacketFrom;
        std::vector<double> radii;
        double length, temperature; // of all that is left, at a radius of about 2 m
    };
    // Without a jacket the line at 2.05 m lies outside and only 2 m of air remain. With a full one
    // both lines count, weighted by their radii: (1.999 * 300 + 2.05 * 400) / 4.049 = 350.6. In
    // the third row half of the line lies at the jacket and half at the bare pipe, which gives
    // 350.
    for (const auto& [from, radii, length, temperature] :
         {Case{2, {1.999, 2.05}, 2, 300}, {0, {1.999, 2.05}, 4, 350.6}, {1, {2.0006}, 2, 350}}) {
        load("jacket.res", writeJacket, "", from);
        std::string names;
        for (const double radius : radii) {
            // Only has to differ between the lines of one round, as both are named in the same
            // list.
            const std::string name = "Line " + std::to_string(int(1000 * radius));
            run("LINE:" + name + "\n  Line Type = Sample\n  Point 1 = " + std::to_string(radius) +
                ", 0, 0\n  Point 2 = " + std::to_string(radius) + ", 0, 2\nEND\n");
            names += (names.empty() ? "" : ", ") + name;
        }
        run("SURFACE OF REVOLUTION:Turned\n  Option = From Line\n  Theta Points = 90\n  Location List = " + names +
            "\nEND\n");
        // Where both lines count, their mean radius (1.999 + 2.05) / 2 = 2.0245 stands for the
        // two.
        const double area = 2 * pi * length * (length > 2 ? 2.0245 : radii[0]);
        EXPECT_NEAR(evaluate("area()@Turned"), area, 0.005 * area) << from;
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Turned"), temperature, 1) << from;
        run("> delete SURFACE OF REVOLUTION:Turned\n");
    }
}

// The air in a pipe of 1 m with a radius of 1 m, alone or with a slot of 0.2 m in its wall.
std::string writeSlottedPipe(const std::string& fileName, int64_t hasSlot) {
    using namespace resultswriter;
    const auto makeZone = [](const char* name, double inner, double outer, double first, double last) {
        BlockMesh mesh;
        mesh.cells = {20, 4, 48};
        mesh.position = [=](double x, double y, double z) {
            const double radius = std::lerp(inner, outer, y), angle = 2 * pi * z;
            return Position{radius * std::cos(angle), radius * std::sin(angle), std::lerp(first, last, x)};
        };
        mesh.surface = [=](BlockMesh::Side, int, int, int) { return name; };
        return mesh.makeZone(name, {std::string(name) + " body"});
    };
    Model model;
    model.zones = {makeZone("Pipe", 0.05, 1, 0, 1)};
    // The slot begins where the pipe ends, at a radius of 1 m, and goes all the way round between
    // 0.6 and 0.8 m.
    if (hasSlot)
        model.zones.push_back(makeZone("Slot", 1, 1.5, 0.6, 0.8));
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1});
    results.close();
    return "";
}

// A radius of three digits may lie half of the last one outside the pipe, and is meant to be on its wall. That isn't so
// when the cylinder passes through a slot, unless it lies still closer to the wall.
TEST_F(Barrel, TellsACylinderInASlotFromOneOnTheWall) {
    struct Case {
        bool hasSlot;
        double radius, length;
    };
    // With three digits a radius of 1 m may be off by 0.005. So 1.004 counts as on the wall and
    // 1.01 doesn't. With the slot, 1.004 keeps only the 0.2 m inside it, while 1.0002 is close
    // enough to keep the whole length.
    for (const auto& [hasSlot, radius, length] :
         {Case{false, 1.0002, 1}, {false, 1.004, 1}, {false, 1.01, 0}, {true, 1.0002, 1}, {true, 1.004, 0.2}}) {
        load("pipe.res", writeSlottedPipe, "", hasSlot);
        run("SURFACE OF REVOLUTION:Drum\n  Meridional Points = 50\n  Theta Points = 90\n  Meridional Point 1 = 0, " +
            std::to_string(radius) + "\n  Meridional Point 2 = 1, 1\nEND\n");
        // The tolerance is absolute because one of the expected areas is 0.
        EXPECT_NEAR(evaluate("area()@Drum"), 2 * pi * radius * length, 0.01) << radius << hasSlot;
    }
}

// Its ends cross the pipe, and say nothing of the side that runs along the wall.
TEST_F(Barrel, HasTheSideOfAVesselThatEndsInThePipe) {
    load("pipe.res", writeSlottedPipe, "", false);
    std::ofstream file(folder + "line.csv");
    file << "x, y, z\n";
    // Draws an end, the side and the other end. Up to i = 25 the radius grows from 0.5 at z = 0.2,
    // then z moves to 0.8 at a radius of 1.004, and from i = 75 on the radius shrinks again.
    for (int i = 0; i <= 100; ++i)
        file << std::min({1.004, 0.5 + 0.02 * i, 0.5 + 0.02 * (100 - i)}) << ", 0, "
             << std::clamp(0.2 + 0.012 * (i - 25), 0.2, 0.8) << "\n";
    file.close();
    run("POLYLINE:Line\n  Input File = " + folder +
        "line.csv\nEND\nSURFACE OF REVOLUTION:Vessel\n  Option = From Line\n  Location List = Line\n"
        "  Theta Points = 90\nEND\n");
    // The side has 2 pi * 1.004 * 0.6, and the two rings at the ends have pi * (1.004² - 0.5²)
    // each. The side is over 40 % of the sum, so losing it can't hide in the tolerance of 10 %.
    const double area = 2 * pi * (1.004 * 0.6 + 1.004 * 1.004 - 0.5 * 0.5);
    EXPECT_NEAR(evaluate("area()@Vessel"), area, 0.1 * area);
}

// Unlike a cylinder it ends at their flat faces.
TEST_F(Diffuser, IsMetByHalfASlice) {
    load("diffuser.res", writeDiffuser, "", 5);
    run("PLANE:Slice\n  Option = XY Plane\n  Z = 0.5\nEND\n"
        "ISO CLIP:Half\n  Location List = Slice\n  ISO CLIP LIMITER:A\n    Variable = X\n    Value = 0\n  END\nEND\n"
        "POLYLINE:Ends\n  Option = Boundary Intersection\n  Boundary List = skin\n  Location = Half\nEND\n");
    // At half the length the casing has grown by half of 0.0175 m, to 1.00875. The half circles
    // give pi * 1.50875, and the seam counts twice because each side of it has an edge. The cut
    // through the middle of the slice isn't a boundary and adds nothing.
    const double shaft = 0.5, casing = 1 + drums[5].casing / 2, seam = 2 * (casing - shaft);
    EXPECT_NEAR(evaluate("length()@Ends"), pi * (shaft + casing) + seam, 0.02);
}

// The oil around a shaft with a radius of 1 m, which lies beside the middle of its bearing.
std::string writeBearing(const std::string& fileName, int64_t around) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {2, 2, int(around)};
    mesh.position = [](double i, double j, double k) {
        // The gap is 17 mm at an angle of 0 and 3 mm opposite, with a mean of 10 mm.
        const double angle = 2 * pi * k, radius = 1 + 0.01 * j * (1 + 0.7 * std::cos(angle));
        return Position{radius * std::cos(angle), radius * std::sin(angle), i};
    };
    mesh.surface = [](BlockMesh::Side, int, int, int) { return "skin"; };
    Model model;
    model.zones = {mesh.makeZone("Oil", {"body"})};
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1, 0, 1});
    results.write(variables::pressure, 0, 1, [](const Position& p) { return float(p[2]); });
    results.close();
    return "";
}

using Film = EngineFixture;

// The flat faces of the coarser mesh lie further beside the curve than the film is thick.
TEST_F(Film, LeavesOutACylinderWhereItIsTooThin) {
    struct Drum {
        int around;
        double height; // in mean gaps, of which the narrowest place has 0.3
    };
    for (const auto& [around, height] : {Drum{24, 0}, {24, 0.2}, {90, 0}, {90, 0.2}, {90, 0.8}, {90, 1.2}}) {
        load("bearing.res", writeBearing, "", around);
        // The drum is in the oil where 1 + 0.7 cos(angle) exceeds its height, so the angle whose
        // cosine is (height - 1) / 0.7 is where it leaves the oil on either side. For 0.8 that is
        // 1.86 rad and an area of 2 * 1.86 * 1.008 = 3.75. Below 0.3 it is in the oil all round:
        // the cosine would be under -1, and the clamp turns it into pi.
        const double radius = 1 + 0.01 * height, widest = std::acos(std::clamp((height - 1) / 0.7, -1.0, 1.0));
        run("SURFACE OF REVOLUTION:Drum\n  Meridional Point 1 = -2, " + std::to_string(radius) +
            "\n  Meridional Point 2 = 2, 2\nEND\n");
        EXPECT_NEAR(evaluate("area()@Drum"), 2 * widest * radius, 0.1) << height << " with " << around;
    }
}

// Air 1 m deep beside a disc with a radius of 1 m, which drags a layer of 0.01 m along. A tenth of the circle has a
// pocket behind the disc.
std::string writeCavity(const std::string& fileName, int64_t pocket) {
    using namespace resultswriter;
    const auto makeBlock = [](const std::string& name, double round, bool isBehind) {
        BlockMesh mesh;
        // The number of cells shrinks with the share of the circle, so the 9 cells of the pocket
        // are 4 degrees wide like those of the air and meet them node to node.
        mesh.cells = {4, int(90 * round), 40};
        mesh.position = [=](double i, double j, double k) {
            const double radius = 0.5 + i / 2, angle = 2 * pi * round * j;
            // Packs the cells close to the disc: the first of 40 is about 0.07 mm thick and the
            // last about 180 mm. Behind the disc k is turned round and the depth is negative, so z
            // grows with k in both blocks and the pocket isn't inside out.
            const double depth = std::expm1(8 * (isBehind ? 1 - k : k)) / std::expm1(8);
            return Position{radius * std::cos(angle), radius * std::sin(angle), isBehind ? -depth : depth};
        };
        mesh.surface = [=](BlockMesh::Side, int, int, int) { return name + " skin"; };
        return mesh.makeZone(name, {name + " body"});
    };
    Model model;
    model.zones = {makeBlock("Air", 1, false)};
    if (pocket)
        model.zones.push_back(makeBlock("Pocket", 0.1, true));
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1});
    for (size_t zone = 0; zone < (pocket ? 2 : 1); ++zone)
        results.write(variables::pressure, zone, 1,
                      [](const Position& p) { return float(std::exp(-std::abs(p[2]) / 0.01)); });
    results.close();
    return "";
}

using Cavity = EngineFixture;

// The profile doesn't ask for a number of points, while the pressure falls to a third within 10 mm
// of the disc. Values taken at the profile's points alone would miss that layer.
TEST_F(Cavity, HasItsThinLayersOnACylinderWithFewPoints) {
    struct Drum {
        int pocket;
        double from, to;
    };
    for (const auto& [pocket, from, to] : {Drum{0, 0, 1}, {0, 0, 0.9}, {0, -1, 2}, {1, -1, 1}, {1, -3, 3}}) {
        load("cavity.res", writeCavity, "", pocket);
        run("SURFACE OF REVOLUTION:Drum\n  Theta Points = 90\n  Meridional Point 1 = " + std::to_string(from) +
            ", 0.8\n  Meridional Point 2 = " + std::to_string(to) + ", 0.8\nEND\n");
        // Across the layer the integral of exp(-z / 0.01) is 0.01, whether the drum ends at 0.9 m
        // or beyond the air. Times the circumference that is 0.0503, and the pocket adds its tenth
        // of the circle.
        const double right = 2 * pi * 0.8 * 0.01 * (1 + 0.1 * pocket);
        EXPECT_NEAR(evaluate("areaInt(Pressure)@Drum"), right, 0.02 * right) << pocket << " from " << from;
    }
}

// The air between two discs with a radius of 1 m that are 1 mm apart.
std::string writeClearance(const std::string& fileName, int64_t) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {4, 90, 8};
    mesh.position = [](double i, double j, double k) {
        const double radius = 0.5 + i / 2, angle = 2 * pi * j;
        return Position{radius * std::cos(angle), radius * std::sin(angle), 1e-3 * k};
    };
    return writeAtRest(fileName, mesh, "Air");
}

using Clearance = EngineFixture;

TEST_F(Clearance, EndsACylinderHoweverNearItsPointsLie) {
    load("clearance.res", writeClearance, "", 0);
    // The points go from far apart to very close. Ten of them over 41 mm lie 4.6 mm apart and can
    // step right over the gap of 1 mm, while 500 over 1.04 mm lie 2 micrometres apart.
    for (const double beyond : {2e-5, 2.5e-4, 1e-3, 0.02})
        for (const int points : {10, 200, 500}) {
            // std::to_string writes six decimals, so the smallest overhang, 0.00002, still comes
            // through. One below half a micrometre would become 0.
            run("SURFACE OF REVOLUTION:Drum\n  Theta Points = 90\n  Meridional Points = " + std::to_string(points) +
                "\n  Meridional Point 1 = " + std::to_string(-beyond) +
                ", 0.8\n  Meridional Point 2 = " + std::to_string(1e-3 + beyond) + ", 0.8\nEND\n");
            // The overhang isn't part of it: what remains is the 1 mm between the discs.
            const double right = 2 * pi * 0.8 * 1e-3;
            EXPECT_NEAR(evaluate("area()@Drum"), right, 0.005 * right) << beyond << " with " << points;
        }
}

// Oil between two plates of 30 by 30 mm. It is 0.2 mm thick, and half of that at the far end.
std::string writeWedge(const std::string& fileName, int64_t) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {30, 12, 10};
    mesh.position = [](double x, double y, double z) {
        return Position{0.12 + 0.03 * x, 0.03 + 2e-4 * (1 - x / 2) * y, 0.03 * z - 0.08};
    };
    return writeAtRest(fileName, std::move(mesh), "Oil");
}

// They would run on beside the upper plate, which is only 3 mm/m steeper. The height passes through nodes in its side.
TEST_F(Film, EndsCutsWhereItsSidesAre) {
    load("wedge.res", writeWedge, "", 0);
    // Adding zero times the pressure leaves X as it is but ties it to the pressure, so a sample
    // outside the oil has no value and the maximum is the last one inside.
    run("USER SCALAR VARIABLE:Way In Oil\n  Expression = X + 0 [m Pa^-1] * Pressure\nEND\n");
    // Declared as double so that the division by 100 below isn't one of integers: 183 has to give
    // 1.83.
    for (const double micrometres : {120, 150, 183}) {
        // The upper plate is at 200 * (1 - x / 2) micrometres, so it comes down to the given
        // height at x = 2 - height / 100. For 150 that is half of the 30 mm, a length of 0.015 m.
        const double length = 0.03 * (2 - micrometres / 100);
        const std::string height = std::to_string(30 + micrometres / 1000) + " [mm]";
        run("PLANE:Cut\n  Option = ZX Plane\n  Y = " + height +
            "\nEND\n"
            "ISOSURFACE:Level\n  Variable = Y\n  Value = " +
            height +
            "\nEND\n"
            "LINE:Line\n  Line Type = Cut\n  Point 1 = 0 [m], " +
            height + ", -70 [mm]\n  Point 2 = 1 [m], " + height +
            ", -70 [mm]\nEND\n"
            "LINE:Samples\n  Line Samples = 900\n  Point 1 = 0.11 [m], " +
            height + ", -70 [mm]\n  Point 2 = 0.16 [m], " + height + ", -70 [mm]\nEND\n");
        EXPECT_NEAR(evaluate("area()@Cut"), 0.03 * length, 3e-4 * length) << micrometres;
        EXPECT_NEAR(evaluate("area()@Level"), 0.03 * length, 3e-4 * length) << micrometres;
        EXPECT_NEAR(evaluate("length()@Line"), length, 0.01 * length) << micrometres;
        // The 900 samples over 50 mm are 0.06 mm apart, well within the tolerance.
        EXPECT_NEAR(evaluate("maxVal(Way In Oil)@Samples"), 0.12 + length, 7e-4) << micrometres;
    }
}

using Assembly = EngineFixture;

// Faces that lay in both would carry the water into the wall.
TEST_F(Assembly, HasItsFlowInTheFluidAlone) {
    load("exchanger.res", resultswriter::writeExchanger, "", 500);
    run("PLANE:Slice\n Option = YZ Plane\n X = 30 [mm]\nEND\n"
        "PLANE:Sample\n Option = YZ Plane\n X = 30 [mm]\n Plane Type = Sample\nEND\n"
        "SURFACE OF REVOLUTION:Disc\n Option = Disc\n Rotation Axis Type = Rotation Axis\n"
        " Rotation Axis From = 0, 18, 10\n Rotation Axis To = 1, 18, 10\n"
        " Meridional Point 1 = 30, 0\n Meridional Point 2 = 30, 50\n Theta Points = 60\nEND\n");
    for (const char* function : {"area()", "Water.massFlow()"}) {
        // The slice through the cells is the reference for the two surfaces that have points of
        // their own. Absolute values are compared because the sign of a mass flow depends on which
        // way a surface faces.
        const double whole = std::abs(evaluate(std::string(function) + "@Slice"));
        for (const char* surface : {"Sample", "Disc"})
            EXPECT_NEAR(std::abs(evaluate(std::string(function) + "@" + surface)), whole, 0.02 * whole) << surface;
    }
}

// Around the second half of the tube, and along the first half of the side that it holds as a surface.
TEST_F(Assembly, MeetsBoundariesWithItsVolumesToo) {
    load("exchanger.res", resultswriter::writeExchanger, "", 500);
    run("POLYLINE:Rim\n Option = Boundary Intersection\n Boundary List = Tube Casing\n Location = Hot Parts\nEND\n");
    EXPECT_NEAR(evaluate("length()@Rim"), 60 + 60 + 4 * 50, 1e-3) << "mm";
}

// Its flat faces cut off up to 3 mm of the casing, whose radius is 2 m. The pressure is 1000 Pa/m times the radius.
TEST_F(Assembly, HasValuesAllOverACurvedWall) {
    load("annulus.res", resultswriter::writeAnnulus, "", 2000);
    // Puts the one point Tap at a place given by radius and angle and returns the pressure there.
    // A further call moves the same point.
    const auto probe = [](double radius, double degrees) {
        std::ostringstream place;
        place << radius * std::cos(degrees * pi / 180) << ", " << radius * std::sin(degrees * pi / 180) << ", 0.3";
        run("POINT:Tap\n Point = " + place.str() + "\nEND\n");
        return evaluate("probe(Pressure)@Tap");
    };
    for (const double degrees : {1, 5, 11, 14})
        EXPECT_NEAR(probe(2, degrees), 2000, 0.5) << degrees;
    // At 50 mm outside the casing the point is far beyond the 3 mm that the flat faces cut off, so
    // no value may be carried out to it.
    EXPECT_FALSE(isDefined(float(probe(2.05, 5))));
}

using Halves = EngineFixture;

// The duct's front ends at 1 m, where its back begins. The locations have points in both.
TEST_F(Halves, AreToldApartByObjectsOnWhatLiesAcross) {
    // A location that crosses the joint at x = 1, with the stretch of the duct that it covers and
    // its size per metre.
    struct Location {
        const char* name;
        double from, to;
        const char* measure;
        double perMetre; // of that, along the duct
    };
    // A radius of 0.25 m gives a circumference of pi / 2, the grid is as wide as the duct, and the
    // drawn rectangle has a width of 0.5 m. Moved would reach from 0.4 to 2.4 m, but the duct ends
    // at 2.
    const Location locations[] = {
        {"Turned", 0.5, 1.7, "area()", pi / 2},
        {"Grid", 0, 2, "area()", 1},
        {"Drawn", 0.2, 1.6, "area()", 0.5},
        {"Moved", 0.4, 2, "area()", 1},
        {"Clip of Turned", 0.6, 1.7, "area()", pi / 2},
        {"Probes", 0.3, 1.9, "length()", 1},
        {"Turned Probes", 0.3, 1.9, "area()", pi / 2},
    };
    struct Object {
        std::string text;
        bool hasSize, onLines; // else it consists of points, or needs faces
    };
    const Object objects[] = {
        {"ISO CLIP: Test\n", true, true},
        {"SURFACE GROUP: Test\n", true, false},
        {"CONTOUR: Test\n  Colour Variable = Pressure\n", true, false},
        {"VECTOR: Test\n  Locator Sampling Method = Vertex\n", false, true},
        {"POINT CLOUD: Test\n  Locator Sampling Method = Vertex\n", false, true},
    };
    // Checks that the object covers exactly this stretch. One that consists of points has no size
    // to ask for, so the expected size stands in and only the two ends are tested.
    const auto check = [](const std::string& test, const Object& object, const Location& location, double from,
                          double to) {
        SCOPED_TRACE(object.text + "on " + location.name + " from " + std::to_string(from));
        EXPECT_NEAR(evaluate("minVal(X)@" + test), from, 1e-4);
        EXPECT_NEAR(evaluate("maxVal(X)@" + test), to, 1e-4);
        const double size = (to - from) * location.perMetre;
        const double found = object.hasSize ? evaluate(location.measure + ("@" + test)) : size;
        EXPECT_NEAR(found, size, 0.003 * size);
    };
    // Puts each kind of object on each location, first in the front and then in the back. The name
    // is given because a second loaded case has to be part of it.
    const auto checkAll = [&](const std::string& test) {
        for (const Location& location : locations) {
            const std::string on = std::string(location.name) + "\n  Domain List = ";
            for (const Object& object : objects) {
                // Comparing with a std::string compares the text. Two char pointers would be
                // compared by address.
                if (!object.onLines && location.measure == std::string("length()"))
                    continue;
                run(object.text + "  Location List = " + on + "Front\nEND\n");
                check(test, object, location, location.from, 1);
                // Names only the domain, so the existing object keeps its location and has to move
                // from the front to the back.
                run(object.text + "  Domain List = Back\nEND\n");
                check(test, object, location, 1, location.to);
                run("> delete Test\n");
            }
            // X is largest at the joint, so a point that looked at the back as well would land
            // further on.
            run("POINT: Test\n  Option = Variable Maximum\n  Variable = X\n  Location = " + on + "Front\nEND\n");
            EXPECT_NEAR(evaluate("probe(X)@" + test), 1, 1e-4) << location.name;
            run("> delete Test\n");
        }
    };

    // The stream is a temporary, so the file is closed at the end of this statement and is
    // complete when it is read below. Two triangles make up the rectangle.
    std::ofstream(folder + "drawn.stl") << "solid a\nfacet normal 0 0 1\nouter loop\nvertex 0.2 0.2 0.5\n"
                                           "vertex 1.6 0.2 0.5\nvertex 1.6 0.7 0.5\nendloop\nendfacet\n"
                                           "facet normal 0 0 1\nouter loop\nvertex 0.2 0.2 0.5\n"
                                           "vertex 1.6 0.7 0.5\nvertex 0.2 0.7 0.5\nendloop\nendfacet\nendsolid\n";
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64);
    run("SURFACE OF REVOLUTION: Turned\n" AXIS ARC
        "  Meridional Point 1 = 0.5, 0.25\n  Meridional Point 2 = 1.7, 0.25\nEND\n"
        "PLANE: Grid\n  Option = XY Plane\n  Z = 0.4\n  Plane Type = Sample\nEND\n"
        "USER SURFACE: Drawn\n  Option = From STL File\n  Input File = " +
        folder +
        "drawn.stl\nEND\n"
        "USER SURFACE: Moved\n  Option = Transformed Surface\n  Surface Name = Grid\n  Apply Translation = On\n"
        "  Translation Vector = 0.4, 0, 0\nEND\n"
        "LINE: Probes\n  Point 1 = 0.3, 0.5, 0.75\n  Point 2 = 1.9, 0.5, 0.75\n  Line Samples = 7\nEND\n"
        "SURFACE OF REVOLUTION: Turned Probes\n" AXIS ARC "  Option = From Line\n  Location List = Probes\nEND\n"
        "ISO CLIP: Clip of Turned\n  Location List = Turned\n"
        "  ISO CLIP LIMITER: A\n    Variable = X\n    Value = 0.6\n  END\nEND\n");
    // The same checks run twice, with one case loaded and again with a second one of the same
    // shape beside it.
    checkAll("Test");
    load("twin.res", resultswriter::writeHalfDuct, ", multifile=append", 64);
    checkAll("CASE:twin.Test");
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_TRUE(warnings.empty()) << warnings.front();

    run("CONTOUR: Bands\n  Location List = Grid\n  Colour Variable = Y\n  Number of Contours = 3\nEND\n"
        "USER SURFACE: Band\n  Option = From Contour\n  Contour Name = Bands\n  Contour Level = 2\n"
        "  Domain List = Back\nEND\n");
    // Three levels of Y lie at 0, 0.5 and 1, so a band is 0.5 m wide, and the back is 1 m long.
    EXPECT_NEAR(evaluate("area()@CASE:twin.Band"), 0.5, 1e-3);
    EXPECT_NEAR(evaluate("minVal(X)@CASE:twin.Band"), 1, 1e-4);

    // The clip ends in the joint, which belongs to the back, too.
    run("SURFACE OF REVOLUTION: Turned\n  Domain List = Front\nEND\n"
        "CONTOUR: Test\n  Location List = Clip of Turned\n  Domain List = Back\nEND\n");
    // ASSERT ends the test here if there is no warning, so front() below isn't called on an empty
    // list.
    ASSERT_FALSE(warnings.empty());
    EXPECT_EQ(warnings.front(), "Test is empty: its domains hold nothing of 'Clip of Turned'; choose 'Front'.");
}

// Each has the numbers that it has when its case is the only one.
TEST_F(Halves, KeepToTheirCaseOnWhatLiesAcross) {
    // Defines the same three objects in the given domains and returns twelve numbers, four for
    // each. The order is fixed, so two results can be compared as whole lists.
    const auto measure = [](const std::string& domains, const std::string& caseName) {
        const std::string list = "\n  Domain List = " + domains + "\nEND\n";
        run("PLANE: Grid\n  Option = YZ Plane\n  X = 0.6\n  Plane Type = Sample" + list +
            "USER SURFACE: Moved\n  Option = Offset From Surface\n  Surface Name = Grid\n  Offset Type = "
            "Translational\n"
            "  Offset Direction = 0, 0, 1\n  Offset Distance = 0.3" +
            list + "SURFACE GROUP: Group\n  Location List = Inlet, Grid" + list);
        std::vector<double> numbers;
        // A function that already has an argument is followed by @ alone, and a bare name also
        // needs its empty brackets.
        for (const char* location : {"Grid", "Moved", "Group"})
            for (const char* function : {"area", "massFlow", "force_x", "areaAve(Pressure)"})
                numbers.push_back(evaluate(std::string(function) +
                                           (std::string(function).ends_with(')') ? "@" : "()@") + caseName + location));
        return numbers;
    };
    // The numbers of each case are taken while it is loaded alone. The short one is then added
    // beside the half duct, and both have to give the same numbers again.
    load("short.res", resultswriter::writeDuctVariant, "", 64);
    const std::vector<double> ofShort = measure("Upstream", "");
    load("half.res", resultswriter::writeHalfDuct, "", 64);
    const std::vector<double> ofHalf = measure("Front", "");
    load("short.res", resultswriter::writeDuctVariant, ", multifile=append", 64);
    // Compared without a tolerance: a second case must not change even the last digit.
    EXPECT_EQ(measure("Front, Upstream", "CASE:half."), ofHalf);
    EXPECT_EQ(measure("Front, Upstream", "CASE:short."), ofShort);
    EXPECT_EQ(measure("Front", ""), ofHalf) << "though the other case is the active one";
}

using FarField = EngineFixture;

// Half the air around a ball of 10 mm, but for its poles, as far as 1 km.
TEST_F(FarField, LeavesASmallBodyItsShape) {
    load("ball.res", [](const std::string& file, int64_t) {
        return writeAir(file, {100, 20, 30}, [](double x, double y, double z) {
            // The radius grows from 10 mm to 1 km in 100 cells, each 12 % larger than the one
            // before, so the first is about 1 mm thick. The polar angle runs from 20 to 160
            // degrees and leaves out the poles.
            const double r = 0.01 * std::pow(1e5, x), theta = (20 + 140 * y) * pi / 180, phi = z * pi;
            return resultswriter::Position{r * std::sin(theta) * std::cos(phi), r * std::sin(theta) * std::sin(phi),
                                           r * std::cos(theta)};
        });
    });
    run("PLANE:Cut\n Option = Point and Normal\n Point = 0, 0, 0.004\n Normal = 0, 0, 1\n Plane Bound = Circular\n"
        " Bound Radius = 0.05\nEND\n"
        "LINE:Through\n Line Type = Cut\n Point 1 = -0.05, 0.001, 0.001\n Point 2 = 0.05, 0.001, 0.001\nEND\n"
        "SURFACE OF REVOLUTION:Around\n Option = Sphere\n Meridional Point 1 = 0, 0.02\n Meridional Points = 60\n"
        " Theta Points = 100\nEND\n");
    const auto expectNear = [](const std::string& question, double answer) {
        EXPECT_NEAR(evaluate(question), answer, 0.01 * answer) << question;
    };
    // At a height of 4 mm the ball has a section with a squared radius of 0.01² - 0.004², which is
    // missing from the half disc. The cone left out at the pole is narrower than this section and
    // takes nothing more.
    expectNear("area()@Cut", pi / 2 * (0.05 * 0.05 - 0.01 * 0.01 + 0.004 * 0.004));
    // The line runs 1 mm beside the centre in both y and z, so it meets the ball at x = 9.9 mm on
    // either side.
    expectNear("length()@Through", 2 * (0.05 - std::sqrt(0.01 * 0.01 - 2 * 0.001 * 0.001)));
    // A sphere between two parallel planes has 2 pi r times their distance, here 2 r cos(20
    // degrees). Half of it lies in the air.
    expectNear("area()@Around", 2 * pi * 0.02 * 0.02 * std::cos(20 * pi / 180));
}

// Its middle has a radius of 1.5 m where x is 1.5 m.
std::string writeConicalGap(const std::string& fileName, int64_t slope) {
    return writeAir(fileName, {12, 4, 60}, [&](double x, double y, double z) {
        const double radius = 1 + y, angle = 2 * pi * z;
        // Along the axis the gap is 0.1 m wide at any radius. The slope shifts it as a whole, by
        // as much as the radius differs from 1.5 m, or by three times that.
        return resultswriter::Position{1.45 + 0.1 * x + double(slope) * (radius - 1.5), radius * std::cos(angle),
                                       radius * std::sin(angle)};
    });
}

using ConicalGap = EngineFixture;

// Thin cells between two cones, with a hump across them. Along the axis one cell reaches further than the gap is wide.
TEST_F(ConicalGap, ShowsItsLayersToSurfacesWithPointsOfTheirOwn) {
    // The square reaches 3 m to each side and covers the gap, whose largest radius is 2 m. The
    // file is complete after this statement because the stream is a temporary.
    std::ofstream(folder + "square.stl") << "solid a\n"
                                            "facet normal 1 0 0\nouter loop\n"
                                            "vertex 1.5 -3 -3\nvertex 1.5 3 -3\nvertex 1.5 3 3\nendloop\nendfacet\n"
                                            "facet normal 1 0 0\nouter loop\n"
                                            "vertex 1.5 -3 -3\nvertex 1.5 3 3\nvertex 1.5 -3 3\nendloop\nendfacet\n"
                                            "endsolid\n";
    for (const int slope : {1, 3}) {
        load("cavity.res", writeConicalGap, "", slope);
        // Way is the distance from one wall of the gap along the axis, from 0 to 0.1 m. Hump is 0
        // at both walls and largest halfway, so its integral goes wrong if a surface takes its
        // values from the wrong layers even when its area is right.
        run("USER SCALAR VARIABLE:Distance\n Expression = sqrt(Y^2 + Z^2)\nEND\n"
            "USER SCALAR VARIABLE:Way\n Expression = X - 1.45 [m] - " +
            std::to_string(slope) +
            " * (Distance - 1.5 [m])\nEND\n"
            "USER SCALAR VARIABLE:Hump\n Expression = Way * (0.1 [m] - Way)\nEND\n"
            "ISOSURFACE:Ring\n Variable = Distance\n Value = 1.5 [m]\nEND\n"
            "SURFACE OF REVOLUTION:Drum\n Principal Axis = X\n Meridional Point 1 = -1, 1.5\n"
            " Meridional Point 2 = 4, 1.5\n Theta Points = 60\nEND\n"
            "PLANE:Plane\n X = 1.5 [m]\nEND\n"
            "USER SURFACE:Square\n Option = From STL File\n Input File = " +
            folder + "square.stl\nEND\n");
        // Drum and Square bring their own points, while Ring and Plane lie in the same places but
        // are cut from the cells. The cut gives the expected value.
        for (const auto& [surface, cut] : {std::pair("Drum", "Ring"), {"Square", "Plane"}})
            for (const std::string function : {"area()", "areaInt(Hump)"}) {
                const double whole = evaluate(function + "@" + cut);
                EXPECT_NEAR(evaluate(function + "@" + surface), whole, 0.015 * whole)
                    << function << " of " << surface << " at " << slope;
            }
        run("> delete Drum, Square\n");
    }
}

// A block 1 m long that widens from its end on, and is as high as that end is wide.
std::string writeWideningBlock(const std::string& fileName, int64_t width) {
    using namespace resultswriter;
    BlockMesh mesh;
    mesh.cells = {6, 6, 6};
    mesh.position = [&](double x, double y, double z) {
        // The width grows to twice its value over the length, while the height stays as it is at
        // the end.
        return Position{x, (y - 0.5) * double(width) * (1 + x), z * double(width)};
    };
    mesh.surface = [](BlockMesh::Side side, int, int, int) { return side == BlockMesh::iLow ? "End" : "Skin"; };
    Model model;
    model.zones = {mesh.makeZone("Air", {"body"})};
    ResultsWriter results(fileName, std::move(model));
    results.addTimestep({1, 0, 1});
    results.close();
    return "";
}

using TwoShapes = EngineFixture;

TEST_F(TwoShapes, HaveTheSameObjectsTogetherAsAlone) {
    struct Object {
        const char *name, *text, *value;
    };
    const Object objects[] = {
        {"Slice", "PLANE: Slice\n Option = XY Plane\n Z = 0.4\n", "area()"},
        {"High", "ISOSURFACE: High\n Variable = Z\n Value = 1.5\n", "area()"}, // above the narrow block
        {"Rim", "POLYLINE: Rim\n Option = Boundary Intersection\n Boundary List = Skin\n Location = End\n", "length()"},
        {"Outline", "POLYLINE: Outline\n Option = Boundary Intersection\n Boundary List = Skin\n Location = Slice\n",
         "length()"},
        {"Turned", "SURFACE OF REVOLUTION: Turned\n Option = From Line\n Location List = Rim\n Principal Axis = X\n",
         "area()"},
        {"Copy", "USER SURFACE: Copy\n Option = Transformed Surface\n Surface Name = End\n", "area()"},
        {"Scaled",
         "USER SURFACE: Scaled\n Option = Transformed Surface\n Surface Name = Skin\n Apply Scale = On\n"
         " Scale Factor = 0.9\n",
         "area()"},
        {"Inside",
         "USER SURFACE: Inside\n Option = Offset From Surface\n Surface Name = End\n Offset Distance = -0.1\n",
         "areaInt(Y^2)"},
        {"Further",
         "USER SURFACE: Further\n Option = Offset From Surface\n Surface Name = Inside\n Offset Distance = -0.1\n",
         "areaInt(Y^2)"},
        {"Beside",
         "USER SURFACE: Beside\n Option = Offset From Surface\n Surface Name = Slice\n Offset Distance = 0.1\n",
         "area()"},
        {"Above", "USER SURFACE: Above\n Option = Offset From Surface\n Surface Name = High\n Offset Distance = 0.1\n",
         "area()"},
    };
    const auto measure = [&](const std::string& ofCase) {
        std::vector<double> values;
        for (const Object& object : objects)
            values.push_back(evaluate(object.value + ("@" + ofCase) + object.name));
        return values;
    };
    // The objects are defined once, with the narrow block. The wide one then replaces it and they
    // have to follow, and last the narrow one comes back beside the wide one.
    load("narrow.res", writeWideningBlock, "", 1);
    for (const Object& object : objects)
        run(object.text + std::string("END\n"));
    const std::vector<double> narrow = measure("");
    load("wide.res", writeWideningBlock, ", multifile=overwrite", 2);
    const std::vector<double> wide = measure("");
    load("narrow.res", writeWideningBlock, ", multifile=append", 1);
    const std::vector<double> narrowBesideWide = measure("CASE:narrow."), wideBesideNarrow = measure("CASE:wide.");
    for (size_t i = 0; i < std::size(objects); ++i) {
        // An absolute tolerance, because an object may be empty: High lies above the narrow block
        // and has no area there.
        EXPECT_NEAR(narrowBesideWide[i], narrow[i], 1e-5) << objects[i].name;
        EXPECT_NEAR(wideBesideNarrow[i], wide[i], 1e-5) << objects[i].name;
        // Makes sure that the two blocks give clearly different numbers. Otherwise an object that
        // took its shape from the wrong case could pass the checks above. The slice, for example,
        // has 1.5 m² in one and 3 m² in the other.
        EXPECT_GT(wide[i], 1.2 * narrow[i]) << objects[i].name;
    }
}

using ColourRange = EngineFixture;

TEST_F(ColourRange, OfALogarithmBeginsAtTheSmallestValueAboveZero) {
    load("duct.res", resultswriter::writeDuct, "", 1000);
    // Shifted runs from -0.5 to 1.5 along the duct and X from 0 to 2, so both have values that a
    // logarithm can't take. Negative has no others.
    run("USER SCALAR VARIABLE:Shifted\n Expression = X - 0.5 [m]\nEND\n"
        "USER SCALAR VARIABLE:Negative\n Expression = -1 [m] - X\nEND\n"
        "PLANE:Plot\n Option = XY Plane\n Z = 0.5 [m]\n Colour Mode = Variable\n Colour Scale = Logarithmic\nEND\n"
        "CONTOUR:Plot\n Location List = /PLANE:Plot\n Colour Scale = Logarithmic\nEND\n");
    for (const std::string path : {"/PLANE:Plot", "/CONTOUR:Plot"}) {
        auto& plot = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path));
        // The first pair is written out so that the compiler knows the type of the one in braces.
        for (const auto& [variable, largest] : {std::pair("X", 2.f), {"Shifted", 1.5f}}) {
            // Leaves out the leading slash, since a definition starts with the type. Naming one
            // parameter changes the existing plot.
            run(path.substr(1) + "\n Colour Variable = " + variable + "\nEND\n");
            const auto [min, max] = plot.getColourVariableRange();
            // The smallest positive value depends on where the points lie, so a span is tested
            // here and the exact value only for the maximum.
            EXPECT_TRUE(min > 0 && min < 0.3) << path << ' ' << variable << ' ' << min;
            EXPECT_NEAR(max, largest, 1e-5) << path << ' ' << variable;
        }
    }
    auto& plane = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath("/PLANE:Plot"));
    run("PLANE:Plot\n Colour Variable = Shifted\nEND\n"
        "PLANE:Far\n Option = YZ Plane\n X = 2 [m]\n Colour Mode = Variable\n Colour Scale = Logarithmic\n"
        " Colour Variable = Shifted\nEND\n");
    // Shifted is 1.5 all over Far, yet its range has to be that of the long plane: it comes from
    // the variable and not from the values on the object.
    EXPECT_EQ(GeometricZAQObject::find("/PLANE:Far")->getColourVariableRange(), plane.getColourVariableRange())
        << "one legend explains both";
    // Kept as a number before the variable changes. After its expression is doubled the range has
    // to double too, which an old stored range wouldn't.
    const float smallest = plane.getColourVariableRange().first;
    run("USER SCALAR VARIABLE:Shifted\n Expression = 2 * (X - 0.5 [m])\nEND\n");
    EXPECT_NEAR(plane.getColourVariableRange().first, 2 * smallest, 1e-5);
    run("PLANE:Plot\n Colour Variable = Negative\nEND\n");
    // With no value above zero there is nowhere for a logarithmic scale to begin, so the range is
    // refused with an exception.
    EXPECT_THROW(plane.getColourVariableRange(), data::invalid);
}
