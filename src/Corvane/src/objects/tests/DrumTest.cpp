/*
 * Writes a hollow drum of two blocks, loads it through EngineFixture and turns lines round its
 * axis into a surface named Turned. The areas it gets are compared with those of cones, cylinders
 * and a torus, for lines that cross the axis, wind round it or retrace themselves. The fixture's
 * warnings tell whether an overlap was noticed. The last tests look at a surface outside the mesh
 * and at colours of the angle where it jumps.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/ResultsWriter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <fstream>
#include <numbers>

using namespace yol;

namespace {

using std::numbers::pi;

// The air between a shaft and a casing, with radii of 0.2 and 1 m, in two blocks with other cells. 45 faces lie round
// them, so that each has a corner of the others across the axis. Between 0.6 and 0.8 m the casing has a hole on one
// side.
std::string writeDrum(const std::string& file, int64_t) {
    using namespace resultswriter;
    // Makes one block between two places on the axis. The two blocks differ in the thickness of
    // their layers: 0.2 / 3 m in front and 0.1 m in the rear.
    const auto makeBlock = [](const std::string& name, int cells, double from, double to) {
        BlockMesh mesh;
        mesh.cells = {4, 45, cells};
        // The three arguments go from 0 to 1. At j = 1 the angle is a full turn more than at j =
        // 0, so the block closes on itself. The start at 0.05 keeps the corners of the mesh off
        // the plane Y = 0.
        mesh.position = [=](double i, double j, double k) {
            const double radius = std::lerp(0.2, 1, i), angle = 0.05 + 2 * pi * j;
            return Position{radius * std::cos(angle), radius * std::sin(angle), std::lerp(from, to, k)};
        };
        mesh.surface = [=](BlockMesh::Side side, int, int j, int k) -> std::string {
            if (side != BlockMesh::iHigh)
                return name + " rest";
            // The middle of the face decides. In the rear block the layers k = 4 and 5 have theirs
            // at 0.65 and 0.75 m and belong to the hole, with 8 of the 45 faces round the axis, 4
            // on either side of j = 0.
            const double z = std::lerp(from, to, (k + 0.5) / cells);
            return name + (z > 0.6 && z < 0.8 && (j < 4 || j > 40) ? " hole" : " casing");
        };
        return mesh.makeZone(name, {name + " cells"});
    };
    Model model;
    model.zones = {makeBlock("front", 3, 0, 0.2), makeBlock("rear", 8, 0.2, 1)};
    ResultsWriter results(file, std::move(model));
    results.addTimestep({1});
    results.close();
    return std::string();
}

class Drum : public EngineFixture {
  protected:
    // Defines Turned or changes it if it is there. The lines in more must each end with a line
    // break, as END follows directly. What a later call leaves out keeps its value, which the
    // angle ranges below rely on.
    void turn(const std::string& line, const std::string& more) {
        run("SURFACE OF REVOLUTION: Turned\n  Option = From Line\n  Theta Points = 100\n  Location List = " + line +
            "\n" + more + "END\n");
    }
};

} // namespace

// The shift leads from end to end, over the joint of the blocks and the hole.
TEST_F(Drum, HasOneSurfaceOfALineThatIsTurnedAndShifted) {
    load("drum.res", writeDrum, "", 0);
    run("PLANE: Through Axis\n  Option = ZX Plane\n  Y = 0\nEND\n"
        "POLYLINE: Casing\n  Option = Boundary Intersection\n  Location = Through Axis\n"
        "  Boundary List = front casing, rear casing\nEND\n"
        "LINE: Cut\n  Line Type = Cut\n  Point 1 = 0.9, 0, 0\n  Point 2 = 0.9, 0, 1\nEND\n"
        "LINE: Slanted\n  Line Type = Cut\n  Point 1 = 0, 0.3, 0\n  Point 2 = 0, 0.9, 1\nEND\n"
        "LINE: Across\n  Line Type = Cut\n  Point 1 = -0.9, 0, 0.5\n  Point 2 = 0.9, 0, 0.5\nEND\n");
    // The plane meets the casing on two sides over 1 m each, and the hole takes 0.2 m from one of
    // them: 2 - 0.2 = 1.8.
    EXPECT_NEAR(evaluate("length()@Casing"), 1.8, 1e-3);
    struct Case {
        const char *line, *shifts;
        double first, last, length; // radii, and along the axis
    };
    // The radii are those of the line plus the shift at either end: Slanted goes from 0.3 + 0.4 =
    // 0.7 to 0.9 + 0 = 0.9. Across ends at 0.2, where the shaft interrupts it.
    for (const auto& [line, shifts, first, last, length] :
         {Case{"Casing", "  Starting Radial Shift = -0.1\n  Ending Radial Shift = -0.1\n", 0.9, 0.9, 1},
          {"Casing", "  Starting Radial Shift = -0.1\n  Ending Radial Shift = -0.4\n", 0.9, 0.6, 1},
          {"Cut", "  Starting Radial Shift = 0\n  Ending Radial Shift = -0.4\n", 0.9, 0.5, 1},
          {"Slanted", "  Starting Radial Shift = 0.4\n  Ending Radial Shift = 0\n", 0.7, 0.9, 1},
          {"Across", "  Starting Radial Shift = 0\n  Ending Radial Shift = 0\n", 0.9, 0.2, 0},
          {"Across", "  Starting Axial Shift = 0.1\n  Ending Axial Shift = -0.2\n", 0.9, 0.2, 0.3}}) {
        // Without this, the shifts and the angle range of the case before would still hold.
        run("> delete SURFACE OF REVOLUTION:Turned\n");
        turn(line, shifts);
        // The side of a truncated cone and its projection along the axis. For Cut with radii of
        // 0.9 and 0.5 these are pi * 1.4 * hypot(1, 0.4) = 4.74 and pi * (0.81 - 0.25) = 1.76.
        const double area = pi * (first + last) * std::hypot(length, last - first),
                     across = pi * std::abs(first * first - last * last);
        EXPECT_NEAR(evaluate("area()@Turned"), area, 0.01 * area) << line << shifts;
        // The sign depends on the side to which the faces look, so only the amount is compared.
        EXPECT_NEAR(std::abs(evaluate("areaInt_z(1)@Turned")), across, 0.01) << line << shifts;
        if (line == std::string("Casing")) // where the hole is, one half has a gap
            continue;
        // In a full turn both halves of Across sweep the same ring, which counts once. In a
        // quarter turn each sweeps a quarter of its own, so the area is twice that of one half.
        const double parts = line == std::string("Across") ? 2 : 1;
        turn(line, "  Use Angle Range = On\n  Theta Min = 20 [degree]\n  Theta Max = 110 [degree]\n");
        EXPECT_NEAR(evaluate("area()@Turned"), parts * area / 4, 0.01 * area) << line << shifts;
        EXPECT_NEAR(std::abs(evaluate("areaInt_z(1)@Turned")), parts * across / 4, 0.01) << line << shifts;
    }
}

TEST_F(Drum, TellsThatTurnedLinesOverlap) {
    load("drum.res", writeDrum, "", 0);
    run("LINE: Across\n  Line Type = Cut\n  Point 1 = -0.9, 0, 0.5\n  Point 2 = 0.9, 0, 0.5\nEND\n");
    // The halves of Across lie opposite each other: up to 180 degrees they sweep separate parts,
    // at 200 they share 20 degrees. Projected to a plane, the same range is expected to raise no
    // warning.
    for (const auto& [range, count] :
         {std::pair("180 [degree]", 0u), {"200 [degree]", 1u}, {"200 [degree]\n  Project to AR Plane = On", 0u}}) {
        // Only warnings of this range may count, not those of the one before.
        warnings.clear();
        turn("Across", "  Use Angle Range = On\n  Theta Max = " + std::string(range) + "\n");
        evaluate("area()@Turned");
        EXPECT_EQ(warnings.size(), count) << range;
    }
}

TEST_F(Drum, HasTheAreaOfATurnedLineHoweverOftenThatGoesRound) {
    load("drum.res", writeDrum, "", 0);
    std::ofstream file(folder + "helix.csv");
    file << "[Data]\nX [ m ], Y [ m ], Z [ m ]\n";
    // 300 steps of 0.15 rad are 45 rad, a little over seven rounds at a radius of 0.5 m, while Z
    // goes from 0.1 to 0.9 m.
    const int count = 300;
    for (int i = 0; i <= count; ++i)
        file << 0.5 * std::cos(0.15 * i) << ", " << 0.5 * std::sin(0.15 * i) << ", " << 0.1 + 0.8 * i / count << "\n";
    file << "\n[Lines]\n";
    for (int i = 0; i < count; ++i)
        file << i << ", " << i + 1 << "\n";
    file.close();
    run("POLYLINE: Helix\n  Option = From File\n  Input File = " + folder + "helix.csv\nEND\n");
    turn("Helix", "  Theta Points = 20\n");
    // The cylinder counts once in spite of the rounds: 2 * pi * 0.5 * 0.8 = 0.8 * pi. The
    // tolerance of 3% leaves room for the chords of few theta points.
    EXPECT_NEAR(evaluate("area()@Turned"), 0.8 * pi, 0.03 * 0.8 * pi);
    turn("Helix", "  Use Angle Range = On\n  Theta Min = 10 [degree]\n  Theta Max = 280 [degree]\n");
    // From 10 to 280 degrees is three quarters of a turn, hence 0.6 * pi.
    EXPECT_NEAR(evaluate("area()@Turned"), 0.6 * pi, 0.03 * 0.6 * pi);
}

// As a streamline in a vortex does.
TEST_F(Drum, HasOneSurfaceOfALineThatComesBackToItsStart) {
    load("drum.res", writeDrum, "", 0);
    // One round has 60 points. With 2.4 rounds the line covers part of the ring three times and
    // the rest twice, yet the surface is to count once.
    for (const double rounds : {1.0, 2.4, 3.7, 100.3}) {
        std::ofstream file(folder + "ring.csv");
        file << "X [m], Y [m], Z [m]\n";
        for (int i = 0; i <= int(rounds * 60); ++i)
            file << 0.6 + 0.1 * std::cos(pi * i / 30) << ", 0, " << 0.5 + 0.1 * std::sin(pi * i / 30) << "\n";
        file.close();
        run("POLYLINE: Ring\n  Option = From File\n  Input File = " + folder + "ring.csv\nEND\n");
        turn("Ring", "");
        // The area of a torus whose tube of radius 0.1 m lies 0.6 m from the axis, about 2.37.
        EXPECT_NEAR(evaluate("area()@Turned"), 4 * pi * pi * 0.6 * 0.1, 0.02) << rounds;
        // The next round count starts from new objects under the same names.
        run("> delete SURFACE OF REVOLUTION:Turned, POLYLINE:Ring\n");
    }
}

TEST_F(Drum, HasNothingOfASurfaceBesideItUntilThatIsMoved) {
    load("drum.res", writeDrum, "", 0);
    // The drum ends at Z = 1, so this line lies wholly outside the mesh.
    run("LINE: Beside\n  Point 1 = 0.5, 0, 2\n  Point 2 = 0.5, 0, 2.5\nEND\n");
    turn("Beside", "");
    EXPECT_EQ(evaluate("area()@Turned"), 0);
    // The shape must have survived although its area was 0: moved by -1.8 it reaches from Z = 0.2
    // to 0.7 m, with a mean of 0.45, inside the drum.
    run("USER SURFACE: Moved\n  Option = Transformed Surface\n  Surface Name = Turned\n  Apply Translation = On\n"
        "  Translation Vector = 0, 0, -1.8\nEND\n");
    EXPECT_NEAR(evaluate("areaAve(Z)@Moved"), 0.45, 0.001);
}

// Faces of the casing lie across it.
TEST_F(Drum, HasColoursOfTheAngleUpToItsJump) {
    load("drum.res", writeDrum, "", 0);
    run("> turbo setup_cyl\n"
        "CONTOUR: Angles\n  Location List = rear casing\n  Colour Variable = Theta\n  Contour Range = Local\n"
        "  Number of Contours = 5\nEND\n"
        "POLYLINE: Half Way\n  Option = From Contour\n  Contour Name = Angles\n  Contour Level = 3\nEND\n");
    // The third of five levels is the middle of the range. It must lie pi from both ends, so the
    // range has to span the full turn and not stop at the last corners before the jump.
    const double halfWay = evaluate("ave(Theta)@Half Way");
    const auto [first, last] = GeometricZAQObject::find("/CONTOUR:Angles")->getColourVariableRange();
    EXPECT_NEAR(halfWay - first, pi, 0.001);
    EXPECT_NEAR(last - halfWay, pi, 0.001);
}
