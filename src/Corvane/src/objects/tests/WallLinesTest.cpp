/*
 * Checks the lines in which surfaces cut the walls of a mesh, and the surfaces that arise when
 * such lines turn about an axis. Small block meshes are written with walls of known shape, loaded,
 * and cut by objects defined in command text; the lengths and areas are compared with formulas for
 * the round or flat wall. The fixture's helpers create and delete the cutters for a table of cases
 * and draw flat STL surfaces. Objects persist between commands, so later commands with the same
 * name change them, and lines that depend on them must follow.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"

#include <fstream>
#include <numbers>

using namespace yol;

namespace {

using resultswriter::BlockMesh;
using resultswriter::Position;

// Each side of the block is a region of its own.
std::string writeBlock(const std::string& file, BlockMesh mesh) {
    // The value of the side is the index into the names, so their order must match the
    // enumeration.
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        return std::array{"inner", "outer", "first", "last", "floor", "top"}[side];
    };
    resultswriter::Model model;
    model.zones = {mesh.makeZone("Air", {"cells"})};
    resultswriter::ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    results.close();
    return std::string();
}

// The platform covers 30 degrees. Its five cells around make flat faces of 6 degrees each.
constexpr double sector = std::numbers::pi / 6;

// The air over a conical platform, whose radius grows from 1 to 1.2 m on a metre.
std::string writePlatform(const std::string& file, int64_t cut) {
    BlockMesh mesh;
    mesh.cells = {6, 5, 10};
    mesh.position = [](double i, double j, double k) {
        // At i = 0 this is the wall, 1 + 0.2 * k, so the radius at a height of 0.37 is 1.074; at i
        // = 1 it is 1.5 at every height. Many expected lengths below use these numbers.
        const double radius = std::lerp(1 + 0.2 * k, 1.5, i), angle = sector * j;
        return Position{radius * std::cos(angle), radius * std::sin(angle), k};
    };
    mesh.cut = [cut](int) { return BlockMesh::Cut(cut); };
    return writeBlock(file, std::move(mesh));
}

// The same with all cells numbered the other way.
std::string writeTurnedPlatform(const std::string& file, int64_t) {
    BlockMesh mesh;
    mesh.cells = {6, 5, 10};
    mesh.position = [](double i, double j, double k) {
        // Both j and k run backwards: k = 0 lies at z = 1, where the wall has a radius of 1.2.
        // Reversing two directions keeps the cells right-handed, while reversing one would turn
        // them inside out.
        const double radius = std::lerp(1.2 - 0.2 * k, 1.5, i), angle = sector * (1 - j);
        return Position{radius * std::cos(angle), radius * std::sin(angle), 1 - k};
    };
    return writeBlock(file, std::move(mesh));
}

// A room on a floor of 3 x 3 m, with one face for each square metre.
std::string writeRoom(const std::string& file, int64_t) {
    BlockMesh mesh;
    mesh.cells = {3, 3, 2};
    // The z axis meets the floor in the centre of the middle face, which reaches from -0.5 to 0.5
    // in x and y.
    mesh.position = [](double i, double j, double k) { return Position{3 * i - 1.5, 3 * j - 1.5, k}; };
    return writeBlock(file, std::move(mesh));
}

class WallLines : public EngineFixture {
  protected:
    // The surface text goes straight before END, so it must finish with a line break. The walls
    // are a list of region names separated by commas, and the length is in metres.
    struct Case {
        const char *surface, *walls;
        double length;
    };
    void expectLengths(std::initializer_list<Case> cases, double accuracy) {
        for (const auto& [surface, walls, length] : cases) {
            run("SURFACE OF REVOLUTION: Cutter\n" + std::string(surface) +
                "END\nPOLYLINE: Line\n  Option = Boundary Intersection\n  Location = Cutter\n  Boundary List = " +
                walls + "\nEND\n");
            // The accuracy is relative: 0.003 on a length of 0.56 m allows 1.7 mm.
            EXPECT_NEAR(evaluate("length()@Line"), length, accuracy * length) << surface << walls;
            run("> delete POLYLINE:Line, SURFACE OF REVOLUTION:Cutter\n");
        }
    }
    // Makes a rectangle at height z, from left to right in x and from -3 to 3 in y, and a polyline
    // "On <name>" where it cuts the inner wall.
    void draw(const std::string& name, double left, double right, double z) {
        std::ofstream file(folder + name + ".stl");
        file << "solid\n";
        const auto addTriangle = [&](std::initializer_list<std::pair<double, double>> corners) {
            file << "facet normal 0 0 1\nouter loop\n";
            for (const auto& [x, y] : corners)
                file << "vertex " << x << " " << y << " " << z << "\n";
            file << "endloop\nendfacet\n";
        };
        // Both triangles run counter-clockwise seen from above, in agreement with the normal
        // written for them, and share the diagonal.
        addTriangle({{left, -3}, {right, -3}, {right, 3}});
        addTriangle({{left, -3}, {right, 3}, {left, 3}});
        file << "endsolid\n";
        // Closing writes out what is still buffered; the command below reads the file at once.
        file.close();
        run("USER SURFACE: " + name + "\n  Option = From STL File\n  File Units = m\n  Input File = " + folder + name +
            ".stl\nEND\nPOLYLINE: On " + name +
            "\n  Option = Boundary Intersection\n  Boundary List = inner\n  Location = " + name + "\nEND\n");
    }
};

} // namespace

// The surfaces have few points, and the faces of the wall lie up to 0.3 % below it.
TEST_F(WallLines, AreWholeOnARoundWall) {
    // The number reaches the mesh as its way of cutting cells, so the same lengths are demanded of
    // two different divisions of the wall.
    for (const int64_t cut : {0, 2}) {
        load("platform.res", writePlatform, "", cut);
        // Points are given as height and radius. The second disc begins exactly at the round wall,
        // 1.074, although the flat faces lie slightly inside it, and still has to give the whole
        // line. The cylinder of 1.13 meets the wall at a height of 0.65, where 1 + 0.2 * 0.65 =
        // 1.13.
        expectLengths(
            {
                {"Option = Disc\nMeridional Point 1 = 0.37, 0.5\nMeridional Point 2 = 0.37, 2\n", "inner",
                 1.074 * sector},
                {"Option = Disc\nMeridional Point 1 = 0.37, 1.074\nMeridional Point 2 = 0.37, 1.5\n", "inner",
                 1.074 * sector},
                {"Option = Disc\nMeridional Point 1 = 0.37, 1.074\nMeridional Point 2 = 0.37, 1.5\n", "outer",
                 1.5 * sector},
                {"Option = Cylinder\nMeridional Point 1 = -1, 1.13\nMeridional Point 2 = 2, 1.13\n", "inner",
                 1.13 * sector},
                {"Option = Cylinder\nMeridional Point 1 = -1, 1.23\nMeridional Point 2 = 2, 1.23\n", "floor",
                 1.23 * sector},
                {"Option = Cylinder\nMeridional Point 1 = -1, 1.23\nMeridional Point 2 = 2, 1.23\n"
                 "Use Angle Range = On\nTheta Min = 10 [degree]\nTheta Max = 17 [degree]\n",
                 "floor", 1.23 * sector * 7 / 30},
                // In the wall itself, which it leaves at the rim.
                {"Option = Cone\nMeridional Point 1 = -1, 0.8\nMeridional Point 2 = 2, 1.4\n", "inner, floor", sector},
            },
            0.003);
    }
}

TEST_F(WallLines, AreRoundWithinTheFacesOfAFlatWall) {
    load("room.res", writeRoom, "", 0);
    const double circle = 2 * std::numbers::pi;
    // At the floor, z = 0, the cone has a radius of 0.5, halfway between 0.2 and 0.8. The sphere
    // about a height of 0.3 has sqrt(0.25 - 0.09) = 0.4. The disc about X stands upright and meets
    // the floor in two pieces of 0.1, one on each side of its axis.
    expectLengths(
        {
            {"Option = Cylinder\nMeridional Point 1 = -1, 0.3\nMeridional Point 2 = 2, 0.3\n", "floor", 0.3 * circle},
            {"Option = Cone\nMeridional Point 1 = -1, 0.2\nMeridional Point 2 = 1, 0.8\n", "floor", 0.5 * circle},
            {"Option = Sphere\nMeridional Point 1 = 0.3, 0.5\n", "floor", 0.4 * circle},
            {"Option = Disc\nPrincipal Axis = X\nMeridional Point 1 = 0.1, 0.2\nMeridional Point 2 = 0.1, 0.3\n",
             "floor", 0.2},
        },
        0.002);
    run("SURFACE OF REVOLUTION: Pipe\n  Meridional Point 1 = -1, 0.3\n  Meridional Point 2 = 2, 0.3\nEND\n"
        "PLANE: Cut\n  Option = YZ Plane\n  X = 0.1\nEND\n"
        "SURFACE GROUP: Both\n  Location List = Pipe, Cut\nEND\n"
        "POLYLINE: Line\n  Option = Boundary Intersection\n  Location = Both\n  Boundary List = floor\nEND\n");
    // The circle of the pipe, 1.885, and the 3 m of the plane across the whole floor.
    EXPECT_NEAR(evaluate("length()@Line"), 0.3 * circle + 3, 0.005);
    // The line now takes its place from the clip, which halves the circle at x = 0.
    run("ISO CLIP: Half\n  Location List = Pipe\n  ISO CLIP LIMITER: A\n    Variable = X\n    Value = 0\n  END\nEND\n"
        "POLYLINE: Line\n  Location = Half\nEND\n");
    EXPECT_NEAR(evaluate("length()@Line"), 0.15 * circle, 0.001);
    // Only the pipe changes; the clip and the line must follow. The expected half circle, 0.35 *
    // circle, has the radius of point 1 throughout, although point 2 keeps 0.3.
    run("SURFACE OF REVOLUTION: Pipe\n  Meridional Point 1 = -1, 0.7\nEND\n");
    EXPECT_NEAR(evaluate("length()@Line"), 0.35 * circle, 0.002);
}

TEST_F(WallLines, EndWhereAFlatDrawingDoes) {
    load("platform.res", writePlatform, "", 0);
    draw("Whole", -3, 3, 0.37);
    draw("Part", 1.074 * std::cos(0.4 * sector), 3, 0.37); // from the end of the second face
    draw("Strip", 1, 1.02, 0.37);                          // within the fourth face, which is flat
    // "Part" keeps the wall below 12 degrees, which is two of the five faces or 0.4 of the arc.
    // "Strip" lies between about 18.2 and 21.4 degrees, within the face from 18 to 24. That face
    // is square to the direction at 21 degrees, 0.7 of the sector, so a width of 0.02 in x gives a
    // length of 0.02 / sin(21 degrees) = 0.056.
    EXPECT_NEAR(evaluate("length()@On Whole"), 1.074 * sector, 0.001);
    EXPECT_NEAR(evaluate("length()@On Part"), 0.4 * 1.074 * sector, 0.001);
    EXPECT_NEAR(evaluate("length()@On Strip"), 0.02 / std::sin(0.7 * sector), 0.0001);
}

// A plane cuts the floor on both sides of the axis, through it or beside it.
TEST_F(WallLines, MakeOneSurfaceHoweverOftenTheyTurnIntoIt) {
    load("room.res", writeRoom, "", 0);
    const double circle = std::numbers::pi * 1.5 * 1.5;
    // Both halves of the line sweep the disc, but a full turn must cover it once. In a quarter
    // turn each half sweeps its own quarter, which makes half a circle. Beside the axis the radii
    // run from 0.1 to sqrt(2.26), and pi * (2.26 - 0.01) is the same area.
    for (const auto& [y, range, area] : {std::tuple("0", "Use Angle Range = Off", circle),
                                         {"0.1", "Use Angle Range = Off", circle},
                                         {"0", "Use Angle Range = On\n  Theta Max = 90 [degree]", circle / 2},
                                         {"0.1", "Use Angle Range = On\n  Theta Max = 90 [degree]", circle / 2}}) {
        run("PLANE: Through Axis\n  Option = ZX Plane\n  Y = " + std::string(y) +
            "\nEND\nPOLYLINE: Line\n  Option = Boundary Intersection\n  Location = Through Axis\n"
            "  Boundary List = floor\nEND\nSURFACE OF REVOLUTION: Disc\n  Option = From Line\n  Location List = Line\n"
            "  Theta Points = 100\n  Starting Axial Shift = 0.4\n  Ending Axial Shift = 0.4\n  " +
            range + "\nEND\n");
        EXPECT_NEAR(evaluate("area()@Disc"), area, 0.02) << y << range;
        // The plain area is blind to direction. The integral along z reaches the same amount only
        // if all faces look the same way, as opposite ones would cancel.
        EXPECT_NEAR(std::abs(evaluate("areaInt_z(1)@Disc")), area, 0.02) << y << range;
    }
}

TEST_F(WallLines, TurnIntoOneSurfaceHoweverTheirMeshIsNumbered) {
    for (const auto write : {writePlatform, writeTurnedPlatform}) {
        load("platform.res", write, "", 0);
        // The normal puts the plane at a slope of 0.2, or 11.3 degrees, inside the sector. The
        // shifts differ at the two ends, so it matters which one starts: 1 + 0.05 and 1.2 + 0.25
        // make the cone, while swapped ends would give 1.25 at both, a cylinder.
        run("PLANE: Along Axis\n  Option = Point and Normal\n  Normal = -0.2, 1, 0\nEND\n"
            "POLYLINE: Line\n  Option = Boundary Intersection\n  Location = Along Axis\n  Boundary List = inner\nEND\n"
            "SURFACE OF REVOLUTION: Cone\n  Option = From Line\n  Location List = Line\n  Theta Points = 200\n"
            "  Starting Radial Shift = 0.05\n  Ending Radial Shift = 0.25\nEND\n");
        // Between radii of 1.05 and 1.45 m, in a twelfth of the circle.
        EXPECT_NEAR(evaluate("area()@Cone"), sector * 1.25 * std::hypot(1, 0.4), 0.005);
        // The sign counts here: the faces must look the same way for both numberings. The amount
        // is the ring seen from above, mean radius times the growth of 0.4.
        EXPECT_NEAR(evaluate("areaInt_z(1)@Cone"), -sector * 1.25 * 0.4, 0.005);
        // The wall itself, from a line in the middle of its flat faces.
        run("SURFACE OF REVOLUTION: Cone\n  Theta Points = 20\n  Starting Radial Shift = 0\n  Ending Radial Shift = 0\n"
            "END\n");
        // The mean radius of 1 and 1.2, times the slant height of the wall.
        EXPECT_NEAR(evaluate("area()@Cone"), sector * 1.1 * std::hypot(1, 0.2), 0.003);
        reader.clearAndReset();
    }
}

// The section of a can crosses the axis twice, wherever it begins.
TEST_F(WallLines, OfAClosedVesselMakeItWhole) {
    load("room.res", writeRoom, "", 0);
    // Half of these points mirror the others across the axis. The can has a radius of 1 and
    // reaches from 0.2 to 0.8 in height.
    std::vector<std::pair<double, double>> section{{0, 0.2}, {0.5, 0.2},  {1, 0.2},  {1, 0.5},  {1, 0.8},  {0.5, 0.8},
                                                   {0, 0.8}, {-0.5, 0.8}, {-1, 0.8}, {-1, 0.5}, {-1, 0.2}, {-0.5, 0.2}};
    // Two ends of pi each and a side of 2 * pi * 0.6 make 3.2 * pi.
    const double area = 3.2 * std::numbers::pi, volume = 0.6 * std::numbers::pi;
    // The line begins on the axis, at a corner, in the middle of the side, within the top, and on
    // the mirrored half.
    for (const int start : {0, 2, 3, 5, 7}) {
        std::ofstream file(folder + "can.csv");
        file << "X [m], Y [m], Z [m]\n";
        // One step more than there are points: the remainder leads back to the first one, which
        // closes the line.
        for (size_t i = 0; i <= section.size(); ++i) {
            const auto& [x, z] = section[(size_t(start) + i) % section.size()];
            file << x << ", 0, " << z << "\n";
        }
        file.close();
        run("POLYLINE: Section\n  Option = From File\n  Input File = " + folder + "can.csv\nEND\n");
        // Each half of the section sweeps half the can in 180 degrees, so both ranges give the
        // same body.
        for (const char* range : {"Off", "On\n  Theta Max = 180 [degree]"}) {
            run("SURFACE OF REVOLUTION: Can\n  Option = From Line\n  Location List = Section\n  Theta Points = 100\n"
                "  Use Angle Range = " +
                std::string(range) + "\nEND\n");
            EXPECT_NEAR(evaluate("area()@Can"), area, 0.01 * area) << start << range;
            // The ends alone count along z: 0.8 * pi - 0.2 * pi is the volume. If one end looked
            // inwards, the sum would be pi instead.
            EXPECT_NEAR(std::abs(evaluate("areaInt_z(Z)@Can")), volume, 0.01 * volume) << start << range;
        }
        run("> delete SURFACE OF REVOLUTION:Can, POLYLINE:Section\n");
    }
}
