/*
 * Checks the coordinates that are derived from an axis of rotation and from the walls of a
 * machine: angle, radius, span, streamwise location and the velocities along them. The plain tests
 * build small meshes in memory and call the geometry classes directly. The fixture tests write a
 * result file, load it, drive the program by command text and compare evaluated expressions with
 * closed formulas. Loading comes first, then "turbo init" for span and streamwise location, then
 * "turbo more_vars" for velocities and directions. Settings, timesteps and warnings carry over
 * from one command to the next within a test, so the order of its lines matters.
 */
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "Corvane/src/turbo/MeridionalOutlines.h"
#include "Corvane/src/turbo/PassageSides.h"
#include "Corvane/src/turbo/tests/TurboFixture.h"
#include "Corvane/src/turbo/TurboInfo.h"
#include "Corvane/src/turbo/TurboViews.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "io/DataSetWriter.h"
#include "io/reader/File.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Expressions/ExpressionEvaluator.h"

#include <fstream>
#include <numbers>

namespace yol {
namespace {

using TurboCoordinates = TurboFixture;

// The answer is plain text such as "true" or "false", so a test can join two answers and compare
// them in one go.
std::string ask(const std::string& query) {
    return IQHCorvane().answerQuery(query);
}

// The general choice is Hybrid, and the streamwise velocity alone gets Conservative. On the hub
// the first gives 0 and the second 5, so the two values show which choice each variable follows.
TEST_F(TurboCoordinates, AndVelocitiesShowTheBoundaryValuesThatWereChosenBefore) {
    loadMachine("turning", resultswriter::writeTurningAnnulus, 500);
    run("> variables Boundary Values = Hybrid\n> turbo init\n> turbo more_vars\n"
        "SCALAR VARIABLE: Water.Velocity Streamwise\n  Boundary Values = Conservative\n  User Units = km s^-1\nEND\n");
    // The reload at the end of the body prepares the second pass, which repeats the same checks on
    // the case as it came back.
    for (const char* moment : {"made", "loaded again"}) {
        for (const auto& [variable, speed] : {std::pair{"Axial", 0.f}, {"Streamwise", 5.f}}) // it sticks to the hub
            EXPECT_NEAR(evaluate("ave(Water.Velocity " + std::string(variable) + ")@Rotor Hub"), speed, 1e-3) << moment;
        EXPECT_EQ(value("/SCALAR VARIABLE:Water.Velocity Streamwise", "User Units"), "km s^-1") << moment;
        // No init and no more_vars follow this reload: the variables have to return by themselves,
        // with their boundary values and units.
        run("> unload case=Case turning\n");
        loadMachine("turning", resultswriter::writeTurningAnnulus, 500);
    }
}

// A slice of cake between -10 and 30 degrees: of its corners on the axis only the others tell the angle.
TEST(PassageSides, AreWhereCirclesEnterAndLeave) {
    // Each z gives three corners in a row: the one on the axis, the one at -10 degrees, the one at
    // 30. Vertices 0 to 2 are thus the triangle at z = 0 and 3 to 5 the same triangle at z = 1,
    // which is the order of a wedge, so vertex k is simply corner k.
    Geometry cake;
    for (const float z : {0.f, 1.f}) {
        cake.getVertices().push_back({0, 0, z});
        for (const double angle : {-pi / 18, pi / 6})
            cake.getVertices().push_back(Triplet(TripletD(std::cos(angle), std::sin(angle), z)));
    }
    ShapeSet& elements = *cake.addElementSet(0, ShapeType::Wedge, 1);
    for (int k = 0; k < 6; ++k)
        elements[0].setVertex(k, k);
    const PassageSides sides(cake, CTransformImp_XYZ2ART({0, 0, 0}, {0, 0, 1}));
    // The outer face is flat and midway only cos(20 degrees) = 0.94 from the axis. The circle of
    // radius 0.9 therefore stays inside between the two sides, while the one of radius 1 at the
    // end face meets the cell in its outer corners only and must find both sides all the same.
    for (const MeridionalPoint point : {MeridionalPoint{0.5, 0.1}, {0.2, 0.9}, {0, 1}}) {
        std::vector<PassageCrossing> crossings;
        sides.findCrossings(point, crossings);
        // One side may be reported more than once, so the kinds are gathered in a set: what counts
        // is that there is an entry as well as an exit.
        std::set<bool> kinds;
        for (const auto& [theta, isEntry] : crossings) {
            // Whole turns don't matter: the remainder folds the difference into -pi to pi, so that
            // 350 degrees is as good as -10.
            EXPECT_NEAR(std::remainder(theta - (isEntry ? -pi / 18 : pi / 6), fullTurn), 0, 1e-6) << point.radial;
            kinds.insert(isEntry);
        }
        EXPECT_EQ(kinds.size(), 2) << point.radial;
    }
}

// A hub 400 long with a tooth whose tip is 0.4 wide and has cells of 0.02.
TEST(MeridionalOutlines, KeepTheEdgesOfTeethWithFineCells) {
    // Points are axial position, then radius. The long pieces get cells of about 10 (199.5 / 20)
    // and the tip those of 0.02 (0.4 / 20), so a tolerance fit for the one would wipe out the
    // other.
    const MeridionalCurve profile{{0, 100}, {199.5, 100}, {199.8, 103}, {200.2, 103}, {200.5, 100}, {400, 100}};
    constexpr int cellsOfPiece = 20;
    Geometry hub;
    const CTransformImp_XYZ2ART axis({0, 0, 0}, {0, 0, 1});
    // The first point of a piece is the last one of the piece before, so later pieces start at
    // cell 1. Otherwise the corners would have double vertices and cells of no length between
    // them.
    for (size_t piece = 0; piece + 1 < profile.size(); ++piece)
        for (int cell = piece == 0 ? 0 : 1; cell <= cellsOfPiece; ++cell)
            for (const double theta : {0.0, 0.1})
                hub.getVertices().push_back(axis.toCartesian(
                    profile[piece] + (profile[piece + 1] - profile[piece]) * (double(cell) / cellsOfPiece), theta));
    // Every point of the profile has two vertices, at theta 0 and 0.1. Five pieces of 20 cells
    // give 101 points, hence 202 vertices and 202 / 2 - 1 = 100 cells.
    const int cells = hub.getNumVertices() / 2 - 1;
    ShapeSet& faces = *hub.addFaceSet("Hub", ShapeType::Quadrilateral, size_t(cells));
    // Vertices are numbered in pairs, so the corners have to be taken as 0, 1, 3, 2 to go round
    // the cell. In plain order the quadrilateral would cross itself.
    for (int cell = 0; cell < cells; ++cell)
        for (const int corner : {0, 1, 2, 3})
            faces[size_t(cell)].setVertex(corner, 2 * cell + std::array{0, 1, 3, 2}[size_t(corner)]);
    const Outline outline(makeOutlineOfRegions({&hub}, {}, axis));
    // The bound is a twentieth of a cell of the tip, so a corner that was rounded off or left out
    // by even one such cell would show.
    for (const MeridionalPoint& corner : profile)
        EXPECT_LT((outline.at(outline.nearest(corner)) - corner).length(), 1e-3) << corner.axial;
}

// A cylinder that ends at a disc. Its vertices lie up to a fifth of a cell before or behind their rows.
TEST(MeridionalOutlines, RunStraightOnWhereTheMeshIsUneven) {
    constexpr int rows = 40, columns = 6;
    // The profile is 200 + 200 = 400 long and has 40 rows, so a row is 10 long and row 20 falls on
    // this corner.
    const MeridionalPoint corner{200, 100};
    const Outline profile({{0, 100}, corner, {200, 300}});
    const CTransformImp_XYZ2ART axis({0, 0, 0}, {0, 0, 1});
    Geometry hub;
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            // The rows at both ends and at the corner keep their place, otherwise the mesh itself
            // would miss the points that are checked below. The sine is only a scatter that is the
            // same in every run, at most 0.2 of a row.
            const double shift = row % (rows / 2) == 0 ? 0 : 0.2 * std::sin(5 * row + 2 * column * column);
            hub.getVertices().push_back(
                axis.toCartesian(profile.at(profile.length() * (row + shift) / rows), 0.05 * column));
        }
    ShapeSet& faces = *hub.addFaceSet("Hub", ShapeType::Quadrilateral, size_t(rows * columns));
    for (int face = 0; face < rows * columns; ++face) {
        // A row has one vertex more than it has faces. Face 13, for example, is in row 2 and
        // column 1, so it begins at vertex 2 * 7 + 1 = 15 and has the corners 15, 16, 23 and 22.
        const int first = face / columns * (columns + 1) + face % columns;
        for (const int k : {0, 1, 2, 3})
            faces[size_t(face)].setVertex(k, first + std::array{0, 1, columns + 2, columns + 1}[size_t(k)]);
    }
    const Outline outline(makeOutlineOfRegions({&hub}, {}, axis));
    // The scatter runs along the profile and leaves each vertex on it. An outline that went to and
    // fro between uneven vertices would come out too long, and one that cut the corner too short.
    EXPECT_NEAR(outline.length(), profile.length(), 1e-3);
    EXPECT_LT((outline.at(outline.nearest(corner)) - corner).length(), 1e-3);
}

// Between a hub at 1 m and a shroud at 2 m. Air that enters through a slot in the hub, or far below it, is none of the
// row's inlet, whichever comes first; what enters above and below a splitter is.
TEST(MeridionalOutlines, OfInletsLeadFromHubToShroud) {
    const CTransformImp_XYZ2ART axis({0, 0, 0}, {0, 0, 1});
    const std::vector<Outline> walls{Outline({{0, 1}, {3, 1}}), Outline({{0, 2}, {3, 2}})};
    using Line = std::pair<MeridionalPoint, MeridionalPoint>;
    // The slot lies on the hub itself and the well wholly below it. The lines below and above
    // leave a gap from 1.4 to 1.5, which is where the splitter is.
    const Line whole{{0, 1}, {0, 2}}, below{{0, 1}, {0, 1.4}}, above{{0, 1.5}, {0, 2}}, slot{{1, 1}, {1.5, 1}},
        well{{2, 0.5}, {2, 0.8}};
    for (const std::vector<Line>& lines : {std::vector{whole},
                                           {slot, whole},
                                           {whole, slot},
                                           {well, whole},
                                           {below, above},
                                           {slot, above, well, below}}) {
        // All regions are made at once because their addresses are collected below. If the vector
        // grew in the loop, the earlier pointers would dangle.
        std::vector<Geometry> regions(lines.size());
        std::vector<const Geometry*> pointers;
        for (size_t i = 0; i < lines.size(); ++i) {
            // The first end of the line gives vertices 0 and 1, the second 2 and 3, so here, too,
            // the corners are taken as 0, 1, 3, 2.
            for (const MeridionalPoint& end : {lines[i].first, lines[i].second})
                for (const double theta : {0.0, 0.1})
                    regions[i].getVertices().push_back(axis.toCartesian(end, theta));
            ShapeSet& faces = *regions[i].addFaceSet("Inlet", ShapeType::Quadrilateral, 1);
            for (const int corner : {0, 1, 2, 3})
                faces[0].setVertex(corner, std::array{0, 1, 3, 2}[size_t(corner)]);
            pointers.push_back(&regions[i]);
        }
        const Outline outline(makeOutlineOfRegions(pointers, {}, axis, walls));
        // For the split inlet this is 0.4 + 0.1 + 0.5 = 1, with the gap bridged. With the slot,
        // which is 0.5 long, or the well taken in, the length would be another.
        EXPECT_NEAR(outline.length(), 1, 1e-3) << lines.size();
        // This radius is in the middle of the gap between the lines below and above, so the
        // outline must run through there and not end at the splitter.
        EXPECT_LT((outline.at(outline.nearest({0, 1.45})) - MeridionalPoint{0, 1.45}).length(), 1e-3) << lines.size();
    }
}

// Goes through the stages in turn. Loading gives the cylindrical coordinates alone, init adds span
// and streamwise location, more_vars the velocities. Before each stage a refused variable must
// tell the user what is still to be done, so the order of these lines is part of the test.
TEST_F(TurboCoordinates, OfTheAnnulusAreTheirFormulas) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Span"));
    EXPECT_EQ(ask("is cylindrical initialized") + ask("is turbo initialized"), "truefalse");
    expectEqual("Rotor", "Theta", "atan2(Y, X) * 1 [rad]", 1e-5);
    // The failure is recorded only when the evaluation returns, since an error leaves the try
    // block before that line. The reason need only be a part of the message.
    const auto expectRefusal = [](const char* variable, const char* reason) {
        try {
            ExpressionEvaluator::evalSingleValue("ave(" + std::string(variable) + ")@Rotor", "");
            ADD_FAILURE() << variable << " is there.";
        } catch (const Error& error) {
            EXPECT_NE(error.getMessage().find(reason), std::string::npos) << error.getMessage();
        }
    };
    expectRefusal("Span", "Turbo mode may not be initialized properly");
    run("> turbo init\n");
    expectRefusal("Velocity Axial", "made by '> turbo more_vars'");
    run("> turbo more_vars\n");
    // The name is misspelt on purpose, as the message is to suggest the right one.
    expectRefusal("Velocty Axial", "Did you mean 'Velocity Axial'?");
    EXPECT_EQ(ask("is turbo initialized, Rotor"), "true");

    // The annulus reaches from radius 1 to 2 and the rotor begins at Z = 0, where the streamwise
    // location is 1. A loop further down takes "M Prime" as formulas[7], so whoever inserts a row
    // before it must change that index, too.
    const std::pair<const char*, const char*> formulas[] = {
        {"Radius", "sqrt(X^2 + Y^2)"},
        {"Axial Distance", "Z"},
        {"Span", "Radius - 1 [m]"},
        {"Span Normalized", "Radius / 1 [m] - 1"},
        {"Streamwise Location", "Z / 1 [m] + 1"},
        {"M Length Normalized", "Z / 1 [m] + 1"},
        {"M Length", "Z / 1 [m] + 1"},
        {"M Prime", "(Z + 1 [m]) / Radius"},
        {"Velocity Streamwise", "10 [m s^-1]"},
        {"Velocity Spanwise", "0 [m s^-1]"},
        {"Velocity Meridional", "10 [m s^-1]"},
        {"Velocity Flow Angle", "90 [deg]"},
    };
    for (const auto& [variable, formula] : formulas)
        for (const char* location : {"Stator", "Rotor", "Rotor Blade"})
            expectEqual(location, variable, formula, 1e-3);
    // The local coordinate begins anew at the inlet of each component, so the 1 [m] of the stator
    // before it is missing here.
    expectEqual("Rotor", "M Prime Local", "Z / Radius", 1e-3);
    // Reducing the spacing moves the rotor by 0.002 [m] / Radius, which is 0.002 at the hub and
    // 0.001 at the shroud. The tolerance of 2e-4 is small enough to tell the two settings apart.
    // As "false" comes last, the checks that follow run with it.
    for (const auto& [isReduced, formula] :
         {std::pair{"true", "(Z + 0.998 [m]) / Radius"}, {"false", formulas[7].second}}) {
        run("> preferences Reduce Component Spacing in Blade to Blade View=" + std::string(isReduced) + "\n");
        expectEqual("Rotor", "M Prime", formula, 2e-4);
    }
    expectEqual("Rotor", "Velocity in Stn Frame Circumferential", "100 [s^-1] * Radius", 1e-3);
    // The flow is 10 m/s along the axis and the turning adds 100 / s * Radius around it, so the
    // tangent of the angle is 10 / (100 * Radius) = 0.1 [m] / Radius.
    expectEqual("Rotor", "Velocity in Stn Frame Flow Angle", "atan(0.1 [m] / Radius) * 1 [rad]", 1e-4);
    // Turning about the axis changes nothing along it, so the axial component has no second
    // variable for the stationary frame.
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Velocity in Stn Frame Axial"));
}

TEST_F(TurboCoordinates, HaveTheUnitsThatWereChosenBeforeTheyWereThere) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    // The object exists here before there is a variable of that name. The init below has to fill
    // it and keep its units instead of putting a new one in its place.
    make("SCALAR VARIABLE:Span", "User Units = mm");
    run("> turbo init\n");
    expectEqual("Rotor", "Span", "Radius - 1 [m]", 1e-4);
    EXPECT_EQ(value("/SCALAR VARIABLE:Span", "User Units"), "mm");
}

TEST_F(TurboCoordinates, AreTheSameWhicheverTimestepWasAskedFirst) {
    std::vector<float> theta[2];
    for (const bool asksBefore : {false, true}) {
        // Two names make two separate cases, so the second pass can't simply find what the first
        // one computed.
        loadMachine(asksBefore ? "again" : "machine", resultswriter::writeTurningAnnulus, 500);
        // Asking for theta before the change of timestep makes it be computed at the first one.
        // The origin of the angle must not depend on that.
        if (asksBefore)
            evaluate("minVal(Theta)@Rotor");
        run("> load timestep=1\n");
        theta[asksBefore] = along(domain("Stator"), "Theta");
    }
    // Two empty lists would be equal as well, so the comparison below would prove nothing without
    // this.
    ASSERT_FALSE(theta[0].empty());
    EXPECT_EQ(theta[0], theta[1]); // without rounding
}

// For figures of one machine beside another.
TEST_F(TurboCoordinates, KnowTheRangeOfEachMachine) {
    loadMachine("annulus", resultswriter::writeAnnulus, 500);
    load("passage.res", resultswriter::writePassage, ", multifile=append", 2000);
    run("> turbo init\n");
    VariableZAQObject* const theta = VariableUtilities::findVariableObject("Theta");
    const auto getWidth = [&](const std::string& cases) {
        const VariableZAQObject::Range range = theta->getRange(false, cases);
        return range.max - range.min;
    };
    // The annulus is 30 degrees wide, which is 0.524. A width of more than 0.6 can't come from
    // this case alone.
    EXPECT_NEAR(getWidth("Case annulus"), std::numbers::pi / 6, 1e-4);
    EXPECT_GT(getWidth(""), 0.6);
}

// A passage of 30 degrees whose hub is the axis itself, which may lie anywhere: vertices on it have a chance angle.
TEST(ThetaSectors, HeedNoPointOnATiltedAxis) {
    // None of these directions is a coordinate axis, so points meant to lie on the axis are
    // rounded to places slightly beside it, each with an angle of its own.
    const Triplet directions[] = {{1, 2, 3}, {0.3f, -0.7f, 0.1f}, {-1, 0.01f, 5}, {0.1f, 0.1f, 0.1f}, {0, 0.6f, 0.8f}};
    const Triplet origins[] = {{}, {0.1f, 0.2f, 0.3f}, {-100, 37.7f, 12.3f}};
    for (const Triplet& origin : origins)
        for (const Triplet& direction : directions) {
            const CTransformImp_XYZ2ART axis(origin, origin + direction);
            SCOPED_TRACE(origin.toString() + " to " + direction.toString());
            TripletYOLVector points;
            // The innermost points, with out = 0, are those on the axis. All others span theta
            // from 2 to 2 + 6 * 5 degrees.
            for (int along = 0; along <= 40; ++along)
                for (int out = 0; out <= 5; ++out)
                    for (int round = 0; round <= 6; ++round)
                        points.push_back(axis.toCartesian({0.37 * along, 0.1 * out}, 2 + round * pi / 36));
            const ThetaSectors sectors(axis, points);
            EXPECT_NEAR(sectors.getArc().min, 2, 1e-3);
            EXPECT_NEAR(sectors.getArc().max, 2 + pi / 6, 1e-3);
            // The start may be absent, so this has to stop the test before the next line
            // dereferences it.
            ASSERT_TRUE(sectors.getStartOfArc());
            // The smallest radius off the axis is 0.1, so anything above 0.09 means that the arc
            // starts at a real corner of the passage and not at a point on the axis.
            EXPECT_GT(axis.toMeridional(*sectors.getStartOfArc()).radial, 0.09);
            // The first point has along = 0 and out = 0 and so lies on the axis, where the angle
            // is 0 by agreement and not by rounding.
            EXPECT_EQ(axis.getTheta(points[0]), 0);
        }
}

// With coarse cells the vertices alone can't tell a gap from a cell. For 4 cells of 5 there are
// still vertices every 72 degrees all the way round, and only the cells show that the arc ends
// after 288.
TEST(ThetaSectors, EndWhereCoarseCellsDo) {
    const CTransformImp_XYZ2ART axis({0, 0, 0}, {0, 0, 1});
    for (const auto& [around, count] : {std::pair(5, 5), {5, 4}, {12, 12}, {12, 11}, {32, 32}, {40, 40}}) {
        Geometry ring;
        // Each angle has four vertices: i % 2 gives the axial position 0 or 1, the next bit the
        // radius 1 or 2.
        for (int i = 0; i < 4 * around; ++i)
            ring.getVertices().push_back(
                axis.toCartesian({double(i % 2), 1. + i / 2 % 2}, 0.1 + 2 * pi * (i / 4) / around));
        ShapeSet& cells = *ring.addElementSet(0, ShapeType::Hexahedron, size_t(count));
        // A cell takes the four vertices of its angle and the four of the next one. The remainder
        // closes the ring: of 5 cells the last would want vertices 20 to 23 and gets 0 to 3.
        for (int i = 0; i < 8 * count; ++i)
            cells[size_t(i / 8)].setVertex(i % 8, (i / 8 * 4 + i % 8) % (4 * around));
        const ThetaRange arc = ThetaSectors(axis, ring.getVertices(), ring).getArc();
        EXPECT_NEAR(arc.max - arc.min, 2 * pi * count / around, 1e-5) << count << " of " << around;
    }
}

// Takes the mesh of a passage out of its file, shrinks it until the hub touches the axis, tilts it
// together with that axis and writes it back. The loaded machine must then still have one narrow
// range of theta.
TEST_F(TurboCoordinates, AreThereForAMachineThatTouchesItsTiltedAxis) {
    const std::string path = folder + "tilted.res";
    for (const Triplet& direction : {Triplet(1, 2, 3), Triplet(-0.3f, 0.7f, 0.1f), Triplet(0.2f, 5, -1)}) {
        SCOPED_TRACE(direction.toString());
        // Each direction starts from a freshly written passage, not from the mesh that the pass
        // before has already moved.
        std::filesystem::remove(path);
        resultswriter::writePassage(path, 2000);
        TripletD axis(direction);
        axis.normalize();
        // Any direction at right angles to the axis will do. The product with x would vanish only
        // for an axis along x, and none of the three is.
        TripletD across = axis.cross(TripletD(1, 0, 0));
        across.normalize();
        const trovfile::File file(path);
        std::vector<std::pair<std::string, std::vector<double>>> meshes;
        // The smallest radius of both zones together. It has to be known before the first vertex
        // is moved, hence a loop of its own over the zones.
        double hub = 1e9;
        for (const std::string zone : {"ZN1", "ZN2"}) {
            meshes.emplace_back(zone, file.doubles(*file.latest("G/CRDVX", zone + "/VX")));
            const std::vector<double>& xyz = meshes.back().second;
            for (size_t i = 0; i < xyz.size(); i += 3)
                hub = std::min(hub, std::hypot(xyz[i], xyz[i + 1]));
        }
        std::vector<std::vector<std::string>> settings;
        for (auto& [zone, xyz] : meshes) {
            for (size_t i = 0; i < xyz.size(); i += 3) {
                // Takes the hub radius off every radius and leaves the angle alone: with a hub of
                // 1 a vertex at 1.5 gets the factor 1/3 and comes to 0.5, and one at the hub comes
                // to 0.
                const double shrunk = 1 - hub / std::hypot(xyz[i], xyz[i + 1]);
                // The three directions form a right-handed frame, so the passage is turned but not
                // mirrored and theta still grows the same way. It is also moved 20 along the axis.
                const TripletD moved =
                    across * (xyz[i] * shrunk) + axis.cross(across) * (xyz[i + 1] * shrunk) + axis * (xyz[i + 2] + 20);
                for (size_t k = 0; k < 3; ++k)
                    xyz[i + k] = moved[k];
            }
            settings.push_back(file.strings(*file.latest("R/ZONE", zone)));
            // The axis in the settings must turn with the mesh. Nine digits keep it close enough
            // that the vertices on the hub still count as lying on it.
            for (std::string& line : settings.back())
                if (line.starts_with("Rotation Axis ="))
                    line = "Rotation Axis = 0 0 0 " + StringUtilities::toString(axis.x(), "%.9g ") +
                           StringUtilities::toString(axis.y(), "%.9g ") + StringUtilities::toString(axis.z(), "%.9g");
        }
        solverfile::DataSetWriter writer(path);
        for (size_t i = 0; i < meshes.size(); ++i) {
            writer.write({"G/CRDVX", meshes[i].first + "/VX"}, meshes[i].second, 3);
            writer.writeStrings({"R/ZONE", meshes[i].first}, settings[i]);
        }
        writer.close();
        run("> load filename=" + path + ", multifile=new\n");
        // A chance angle at a single vertex on the axis could stretch this range to almost a whole
        // turn.
        EXPECT_LT(evaluate("maxVal(Theta)@Rotor - minVal(Theta)@Rotor"), 1);
        EXPECT_GT(evaluate("maxVal(Theta)@Rotor - minVal(Theta)@Rotor"), 0.1);
        EXPECT_NEAR(evaluate("minVal(Radius)@Rotor"), 0, 1e-4);
        EXPECT_GT(evaluate("minVal(Theta)@Rotor"), 0.1); // vertices on the axis have it from their neighbours
    }
}

// One domain holds an impeller that bends from axial to radial and a diffuser behind it. The
// lengths must run on across the gap between them, while the local ones begin again.
TEST_F(TurboCoordinates, OfASplitDomainRunOnThroughItsComponents) {
    loadMachine("impeller", resultswriter::writeImpeller, 20000);
    run("> turbo init\n");
    // The names are in alphabetical order and not in that of the flow, which enters the impeller
    // first.
    EXPECT_EQ(value(domain("Machine"), "Initialized Components"), "Diffuser,Impeller");
    // Up to radius 0.5 the walls are quarter circles about the point Z = 0, Radius = 0.5, beyond
    // it they are planes of constant Z. In both parts this is the distance that is 0.4 at the hub
    // and 0.25 at the shroud, so the span goes from 0 to 1 over 0.15.
    const std::string bend = "if(Radius < 0.5 [m], sqrt(Z^2 + (Radius - 0.5 [m])^2), Z)";
    expectEqual("Machine", "Span Normalized", "(0.4 [m] - " + bend + ") / 0.15 [m]", 2e-3);
    expectEqual("Entry", "Streamwise Location", "0", 1e-4);
    // A quarter circle of radius Z, then 0.3 straight outwards. At the hub, with Z = 0.4, that is
    // 0.628 + 0.3 = 0.928.
    expectEqual("Exit", "M Length", "(pi / 2 * Z + 0.3 [m]) / 1 [m]", 1e-3);
    for (const char* side : {"Gap Side 1", "Gap Side 2"})
        expectEqual(side, "M Length", "pi / 2 * Z / 1 [m]", 1e-3);
    // Both sides of the gap are at the same place, but the first ends the impeller and has its
    // whole length behind it, while the second begins the diffuser at 0.
    expectEqual("Gap Side 1", "M Length Local", "pi / 2 * Z", 1e-3);
    expectEqual("Gap Side 2", "M Length Local", "0 [m]", 1e-4);

    // The diffuser is then the only component, so its exit is at 1, and the entry, which belongs
    // to the impeller, has no span any more.
    run("> turbo uninit=Impeller\n");
    expectEqual("Exit", "Streamwise Location", "1", 1e-4);
    EXPECT_FALSE(isDefined(along("Entry", "Span").front()));
}

TEST_F(TurboCoordinates, OfADomainThatTheUserKeepsWholeAreThoseOfOneComponent) {
    // The setting belongs to the one shared instance and would stay for later tests, so it is put
    // back as soon as the load is over. The domain keeps what was decided for it.
    Preferences::instance()->setPrefValue("Disable Autosplit Multicomponent Domains", "On");
    loadMachine("impeller", resultswriter::writeImpeller, 20000);
    Preferences::instance()->setPrefValue("Disable Autosplit Multicomponent Domains", "Off");
    setDomain("Machine", "Inlet Region = Entry; Outlet Region = Exit");
    run("> turbo init\n");
    EXPECT_EQ(value(domain("Machine"), "Initialized Components"), "Machine");
    expectEqual("Exit", "Streamwise Location", "1", 1e-4);
}

TEST_F(TurboCoordinates, ComeFromRingsAndFromLines) {
    loadMachine("stage", resultswriter::writeStage, 60000);
    run("> turbo init\n");
    expectEqual("Rotor", "Span", "Radius - 1 [m]", 1e-4);
    expectEqual("Rotor", "Streamwise Location", "1 + Z / 0.5 [m]", 1e-3);

    // The line is parallel to the axis at radius 1.2 and runs past both ends of the rotor, which
    // lies between Z = 0 and 0.5.
    make("LINE:Half Way", "Point 1 = 1.2 [m], 0 [m], 0.6 [m]; Point 2 = 1.2 [m], 0 [m], -0.1 [m]; Line Type = Sample");
    setDomain("Rotor", "Shroud Curve Mode = From Line; Shroud Line Object = Half Way");
    // What lies beyond the new shroud is held at 1: radius 1.1 gives 0.5, radius 1.4 gives min(1,
    // 2) = 1.
    expectEqual("Rotor", "Span Normalized", "min(1, (Radius - 1 [m]) / 0.2 [m])", 1e-3);
    // Only the line is changed here and not the domain, so the coordinates must notice by
    // themselves that their shroud has moved.
    make("LINE:Half Way", "Point 1 = 1.3 [m], 0 [m], 0.6 [m]; Point 2 = 1.3 [m], 0 [m], -0.1 [m]");
    expectEqual("Rotor", "Span Normalized", "min(1, (Radius - 1 [m]) / 0.3 [m])", 1e-3);
}

// The last elements of a ring lie between the largest values of theta and the smallest.
TEST_F(TurboCoordinates, GoRoundWithoutAJump) {
    loadMachine("stage", resultswriter::writeStage, 60000);
    run("> turbo init\n");
    make("PLANE:Across", "Option = XY Plane; Z = 0.3 [m]");
    make("TURBO SURFACE:Half Plane", "Option = Constant Theta; Theta = 95 [degree]");
    make("ISOSURFACE:Iso", "Variable = Theta; Value = 95 [degree]");
    // A cell across the seam has nodes just below 360 degrees and just above 0. Interpolated
    // plainly it would contain 95 degrees, too, and the isosurface would get a second sheet there.
    // The turbo surface serves as the measure of the right area.
    EXPECT_NEAR(evaluate("area()@Iso"), evaluate("area()@Half Plane"), 0.005);
    for (const std::string cut : {"Iso", "Half Plane"})
        make("POLYLINE:On " + cut, "Option = Boundary Intersection; Boundary List = Rotor Hub; Location = " + cut);
    EXPECT_NEAR(evaluate("length()@On Iso"), evaluate("length()@On Half Plane"), 0.002);
    for (const std::string side : {"Below", "Above"})
        make("VOLUME:" + side, "Option = Isovolume; Variable = Theta; Value 1 = 95 [degree]; Inclusive = Off;"
                               "Isovolume Intersection Mode = " +
                                   side + " Value");
    const double volume = evaluate("volume()@Rotor + volume()@Stator");
    // The ring is full, so the part below 95 degrees is 95 / 360 of the volume and the part above
    // it 265 / 360. Cells at the seam that fell to the wrong part would shift both.
    EXPECT_NEAR(evaluate("volume()@Below"), volume * 95 / 360, 0.02 * volume);
    EXPECT_NEAR(evaluate("volume()@Above"), volume * 265 / 360, 0.02 * volume);

    const std::string clip = "ISO CLIP:Clip\n  Location List = Across\n  ISO CLIP LIMITER:Limit\n    Variable = Theta\n"
                             "    Value = 95 [degree]\n    Limiter Operation = ";
    const double area = evaluate("area()@Across");
    // The same clip is defined anew each time with another operation, so each evaluation must
    // follow the limiter as it is now.
    run(clip + "Less Or Equal To\n  END\nEND\n");
    EXPECT_NEAR(evaluate("area()@Clip"), area * 95 / 360, 0.005 * area);
    run(clip + "Greater Or Equal To\n  END\nEND\n");
    EXPECT_NEAR(evaluate("area()@Clip"), area * 265 / 360, 0.005 * area);
    run(clip + "Equal To\n  END\nEND\n");
    // The plane cut at a single angle leaves a line from hub to shroud, which is 0.4 long.
    EXPECT_NEAR(evaluate("length()@Clip"), 0.4, 0.001);
}

TEST_F(TurboCoordinates, FollowATurningRotorAndItsCopies) {
    loadMachine("turning", resultswriter::writeTurningAnnulus);
    // Updating theta twice in a row must not turn it twice.
    run("> turbo init\n> turbo more_vars\n> turbo update_theta\n> turbo update_theta\n");
    // Two instances of the 30 degrees of the rotor make 60, hence the pi / 3 below.
    setDomain("Rotor", "Number of Data Instances = 2");
    make("TURBO SURFACE:Middle", "Turbo Domain List = Rotor");
    make("TURBO LINE:Round", "Option = Circumferential; Turbo Domain List = Rotor; Streamwise Location = 1.5");
    // The steps go forwards, backwards and past a whole turn, so that nothing can rest on the step
    // before.
    for (const int step : {0, 1, 7, 3, 6}) { // at the last one it lies across the seam
        run("> load timestep=" + std::to_string(step) + "\n");
        EXPECT_NEAR(evaluate("length()@Round"), 1.5 * pi / 3, 0.01) << step;
        EXPECT_EQ(std::ranges::count_if(along("Round", "Pressure"), isDefined), 20) << step;
        for (const std::string location : {"Rotor", "Rotor Hub", "Middle"}) {
            // The rotor turns by 1 radian per step, so step 7 begins at 7 - 2 * pi = 0.717. At
            // step 6 theta goes on from 6 to 7.05, beyond 2 * pi = 6.283, instead of jumping back
            // to 0.
            EXPECT_NEAR(evaluate("minVal(Theta)@" + location), std::fmod(step, 2 * pi), 1e-4) << location;
            EXPECT_NEAR(evaluate("maxVal(Theta)@" + location), std::fmod(step, 2 * pi) + pi / 3, 1e-4) << location;
            expectEqual(location, "Span", "Radius - 1 [m]", 1e-3);
            expectEqual(location, "Velocity in Stn Frame Circumferential", "100 [s^-1] * Radius", 1e-2);
            expectEqual(location, "Radial Direction X", "X / Radius", 1e-4);
        }
    }
}

TEST_F(TurboCoordinates, AreTheSameWhicheverTimestepWasShownFirst) {
    // Starts from an empty reader, initialises at the given step and then goes to step 5. Only the
    // step of the initialisation differs between the two calls, and the values must agree to the
    // last bit.
    const auto getAll = [&](const std::string& first) {
        reader.clearAndReset();
        loadMachine("turning", resultswriter::writeTurningAnnulus);
        run("> load timestep=" + first + "\n> turbo init\n> turbo more_vars\n> load timestep=5\n");
        std::vector<float> all;
        for (const char* variable : {"Streamwise Direction X", "Streamwise Direction Z", "Span Direction Y", "Span",
                                     "Streamwise Location", "M Length", "Theta"})
            std::ranges::copy(along("Rotor", variable), std::back_inserter(all));
        return all;
    };
    const std::vector<float> fromStart = getAll("0");
    EXPECT_FALSE(fromStart.empty());
    EXPECT_EQ(fromStart, getAll("7"));
}

TEST_F(TurboCoordinates, FollowAnAxisBesideTheOrigin) {
    loadMachine("duct", resultswriter::writeDuct);
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Radius"));
    // The axis is parallel to x at Y = -2 and starts at X = 1, so axial distances count from there
    // and theta turns from y towards z.
    setDomain("Duct", "Rotation Axis Type = Rotation Axis; Rotation Axis From = 1 [m], -2 [m], 0 [m];"
                      "Rotation Axis To = 3 [m], -2 [m], 0 [m]");
    run("> turbo cyl_vars\n> turbo more_vars\n");
    expectEqual("Duct", "Axial Distance", "X - 1 [m]", 1e-5);
    expectEqual("Duct", "Radial Direction Y", "(Y + 2 [m]) / Radius", 1e-5);
    expectEqual("Duct", "Theta", "atan2(Z, Y + 2 [m]) * 1 [rad]", 1e-5);
    expectEqual("Duct", "Velocity Axial", "Velocity u", 1e-5);
    // With an axis alone there is no hub or shroud to give a spanwise direction, so only the
    // axial, radial and circumferential parts can be made.
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Velocity Spanwise"));
}

// Nobody has set an axis and no cylindrical variables were asked for. The command has to settle on
// an axis by itself, and the axial velocity being w shows that it is z.
TEST_F(TurboCoordinates, GetAnAxisForTheComponentsOfVelocities) {
    loadMachine("duct", resultswriter::writeDuct);
    run("> turbo more_vars\n");
    warnings.clear(); // of the axis that is taken
    expectEqual("Duct", "Velocity Axial", "Velocity w", 1e-5);
}

// Around such an axis the nodes of a cell lie in all directions.
TEST_F(TurboCoordinates, HaveWholeIsosurfacesWhereAnAxisRunsThroughCells) {
    loadMachine("duct", resultswriter::writeDuct, 1000);
    // The second axis lies off the middle, so its distance to the walls changes with the angle.
    for (const std::string axis : {"0.5 [m], 0.5 [m]", "0.43 [m], 0.52 [m]"}) {
        setDomain("Duct", "Rotation Axis Type = Rotation Axis; Rotation Axis From = 0 [m], " + axis +
                              "; Rotation Axis To = 2 [m], " + axis);
        run("> turbo cyl_vars\n");
        for (const char* theta : {"0", "40", "90", "200", "359"}) {
            SCOPED_TRACE(axis + " at " + theta);
            make("ISOSURFACE:Half Plane", "Variable = Theta; Value = " + std::string(theta) + " [degree]");
            EXPECT_GE(evaluate("maxVal(Radius)@Half Plane"), 0.42);
            // The half plane is a rectangle from the axis to a wall, as long as the duct, so area
            // by width is the length of 2 whatever the angle. A missing cell or a second sheet
            // would change the ratio.
            EXPECT_NEAR(evaluate("area()@Half Plane / maxVal(Radius)@Half Plane"), 2, 1e-4);
            EXPECT_NEAR(evaluate("minVal(Radius)@Half Plane"), 0, 1e-5);
        }
    }
}

TEST_F(TurboCoordinates, PassOverADomainThatOnlyAStateNames) {
    initAnnulus();
    run("DATA READER:\n  CASE:Case gone\n    DOMAIN:Rotor\n    END\n  END\nEND\n");
    // The exchange empties the list as it looks at it, so the expected warning doesn't count
    // against what follows.
    EXPECT_FALSE(std::exchange(warnings, {}).empty()) << "it isn't loaded";
    EXPECT_NO_THROW(run("> turbo init\n"));
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Span Normalized"));
}

TEST_F(TurboCoordinates, FollowAnAxisThatIsReversedAndAnOriginOfTheUsers) {
    initAnnulus();
    run("> turbo more_vars\n");
    // The axis points from Z = 3 to Z = 1, against the flow. Axial distance, axial velocity and
    // the sense of theta turn round with it, but the streamwise location does not, as it goes from
    // inlet to outlet.
    const std::string axis = "Axis From File = Custom; Rotation Axis From = 0 [m], 0 [m], 3 [m];"
                             "Rotation Axis To = 0 [m], 0 [m], 1 [m]";
    for (const std::string name : {"Stator", "Rotor"}) // the second leads the first
        setDomain(name, axis);
    for (const std::string name : {"Stator", "Rotor"}) {
        expectEqual(name, "Axial Distance", "3 [m] - Z", 1e-5);
        expectEqual(name, "Velocity Axial", "-10 [m s^-1]", 1e-4);
        // The passage covers 0 to 30 degrees. Counted the other way, its last side becomes the
        // origin: a point at 30 degrees gets 0 and one at 0 gets 30.
        expectEqual(name, "Theta", "30 [degree] - atan2(Y, X) * 1 [rad]", 1e-5);
        expectEqual(name, "Streamwise Location", "1 + Z / 1 [m]", 1e-3);
    }

    // The point is set on the stator, but the rotor is asked: both share one origin of theta.
    setDomain("Stator", "Zero Theta Point = 0 [m], 1 [m], 0 [m]");
    expectEqual("Rotor", "Theta", "90 [degree] - atan2(Y, X) * 1 [rad]", 1e-5);
    setDomain("Stator", "Zero Theta Point = 0 [m], 0 [m], 1 [m]");
    EXPECT_FALSE(std::exchange(warnings, {}).empty()) << "no angle begins on the axis";
    expectEqual("Rotor", "Theta", "30 [degree] - atan2(Y, X) * 1 [rad]", 1e-5);
}

TEST_F(TurboCoordinates, ComeBackWithAStateAndGoWithTheirCase) {
    loadMachine("turning", resultswriter::writeTurningAnnulus);
    run("> turbo init\n> turbo more_vars\n> load timestep=2\n");
    make("SCALAR VARIABLE:Span", "User Units = mm");
    make("TURBO LINE:Line", "Option = Hub to Shroud; Colour Mode = Variable; Circumferential Average Mode = Area");
    make("ISOSURFACE:Iso", "Variable = Span Normalized; Value = 0.5");
    // One number that depends on a line, an isosurface and averages over a domain. As it contains
    // theta of a turning rotor, a state that came back at another timestep than 2 would show as
    // well.
    const std::string sum = "ave(Pressure ACA on Line)@Line / 1 [Pa] + area()@Iso / 1 [m^2] + "
                            "ave(Theta / 1 [rad] + Velocity Axial / 1 [m s^-1])@Rotor";
    const double before = evaluate(sum);
    run("> savestate filename=" + folder + "a.cst\n");
    reader.clearAndReset();
    run("> readstate filename=" + folder + "a.cst, mode=overwrite, load=true\n");
    EXPECT_NEAR(evaluate(sum), before, 1e-3);
    EXPECT_EQ(value("/SCALAR VARIABLE:Span", "User Units"), "mm");

    // The isosurface loses its variable, which is reported as an error, but only after the work is
    // done: the checks below find the coordinates gone.
    EXPECT_THROW(run("> turbo uninit\n"), Error); // of the isosurface
    for (const std::string name : {"Span", "Velocity Flow Angle", "Span Direction X"})
        EXPECT_FALSE(exists("/SCALAR VARIABLE:" + name) || store.hasVariable(name, domain("Rotor"))) << name;
    // The line object itself stays, without geometry, so that the next init can fill it again. The
    // axial velocity stays, too, as it needs only the axis.
    EXPECT_FALSE(GeometricZAQObject::find("Line")->hasGeometry());
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Velocity Axial"));
    run("> turbo init\n");
    EXPECT_NEAR(evaluate(sum), before, 1e-3);
    reader.unloadCase(caseName, true);
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Theta"));
    EXPECT_EQ(ask("is cylindrical initialized"), "false");
}

// The machine is unloaded and another one loaded without a new init. That it was initialised has
// to outlast its case.
TEST_F(TurboCoordinates, GoOnInTheNextResultsOfTheMachine) {
    initAnnulus();
    reader.unloadCase(caseName, true);
    loadMachine("compressor", resultswriter::writeCompressorAnnulus);
    EXPECT_EQ(ask("is turbo initialized"), "true");
    expectEqual("Rotor", "Span", "Radius - 1 [m]", 1e-4);
}

TEST_F(TurboCoordinates, ComeBackWithDomainsThatALoadHasLeftOut) {
    initAnnulus();
    const auto loadDomains = [&](const std::string& names) {
        run("DATA READER:\n  Domains to Load = " + names + "\nEND\n> load filename=" + folder + "annulus.res\n");
    };
    const auto isComponent = [&](const char* name) { return value(domain(name), "Initialized Components") == name; };
    // This is the user's wish about the rotor, and it must survive the loads below, the first of
    // which leaves the rotor out.
    run("> turbo uninit=Rotor\n");
    for (const char* names : {"Stator", "Rotor", "Rotor", ""}) { // one after the other
        loadDomains(names);
        EXPECT_EQ(exists(domain("Rotor")), std::string(names) != "Stator");
    }
    // The stator was left out of two loads in a row and must be a component again once it is back.
    EXPECT_TRUE(isComponent("Stator"));
    EXPECT_FALSE(isComponent("Rotor")) << "as the user wants it";
    EXPECT_EQ(evaluate("maxVal(Span Normalized)@Stator"), 1);
}

TEST_F(TurboCoordinates, FindTheOriginOfThetaAnewInOtherResults) {
    initAnnulus();
    loadMachine("passage", resultswriter::writePassage, 10000);
    // Which of the two domains begins at the lower angle doesn't matter, so the smaller minimum is
    // taken. An origin kept from the annulus would not give 0 here.
    EXPECT_NEAR(std::min(evaluate("minVal(Theta)@Stator"), evaluate("minVal(Theta)@Rotor")), 0, 1e-5);
    EXPECT_LT(std::max(evaluate("maxVal(Theta)@Stator"), evaluate("maxVal(Theta)@Rotor")), 1);
    expectEqual("Rotor", "Span", "Radius - 1 [m]", 1e-4);
}

TEST_F(TurboCoordinates, OfTheOtherComponentsOutliveAFault) {
    initAnnulus();
    // Each entry is a setting that breaks the stator, a part of the message it causes, and the
    // setting that mends it.
    const std::tuple<const char*, const char*, const char*> faults[] = {
        {"Hub Region =", "Hub region is not defined for component 'Stator'", "Hub Region = Stator Hub"},
        {"Inlet Region = Nowhere", "Cannot find ZAQ object for region 'Nowhere'", "Inlet Region = Stator Inlet"},
        {"Axis From File = Custom; Rotation Axis To = 0 [m], 0 [m], 0 [m]", "Invalid specification of axis of rotation",
         "Axis From File = From File"},
    };
    for (const auto& [fault, message, cure] : faults) {
        setDomain("Stator", fault);
        EXPECT_TRUE(wasTold(message));
        EXPECT_EQ(value(domain("Stator"), "Failed Components"), "Stator");
        EXPECT_EQ(value(domain("Stator"), "Initialized Components"), "");
        // The rotor still begins at 1, so the failed stator keeps its place in the count of the
        // streamwise location.
        expectEqual("Rotor", "Streamwise Location", "Z / 1 [m] + 1", 1e-4);
        setDomain("Stator", cure);
        EXPECT_EQ(value(domain("Stator"), "Failed Components"), "");
        expectEqual("Stator", "Streamwise Location", "Z / 1 [m] + 1", 1e-4);
    }
    // An unknown component and an unknown command are different errors, and the case of letters
    // counts in the command.
    EXPECT_THROW(run("> turbo init=Roto\n"), data::notFound);
    EXPECT_THROW(run("> turbo init, init=Roto\n"), data::notFound);
    EXPECT_THROW(run("> turbo INIT\n"), zaq::invalid);
}

TEST_F(TurboCoordinates, OfAMendedAxisComeWithoutTheFaultsOfTheOldOne) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    const auto define = [](const std::string& axis) {
        run("> turbo setup_cyl\nDOMAIN:Rotor\n" + axis + "\nEND\n> turbo update_theta\n");
    };
    define("Axis From File = Custom\nRotation Axis To = 0 [m], 0 [m], 0 [m]");
    EXPECT_TRUE(wasTold("Invalid specification of axis of rotation"));
    define("Axis From File = From File");
    EXPECT_EQ(warnings, Names());
    expectEqual("Rotor", "Radius", "sqrt(X^2 + Y^2)", 1e-4);
}

TEST_F(TurboCoordinates, ThatCantBeMadeLeaveTheDomainAsItWas) {
    load("duct.res", resultswriter::writeDuct);
    caseName = "Case duct";
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("PLANE:Cut\nEND\n");
    user.runUserText("> turbo init\n");
    EXPECT_TRUE(wasTold("Hub region is not defined for component 'Duct'"));
    EXPECT_EQ(value(domain("Duct"), "Failed Components"), "Duct");
    EXPECT_EQ(value(domain("Duct"), "Domain Type"), "Normal");
    EXPECT_EQ(value(domain("Duct"), "Components to Initialize"), "");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Theta"));
    // The plane was made before the failed init. That one step back removes it shows that the
    // failure left no step of its own to undo.
    user.undo();
    EXPECT_FALSE(exists("/PLANE:Cut"));
    run("> load filename=" + folder + "duct.res, force_reload=true\n"); // without another word about it
}

// As a fan and the duct of the room. A row is one by its walls, too, where its file doesn't call it a component.
TEST_F(TurboCoordinates, LeaveOutADuctBesideTheMachine) {
    resultswriter::writeDuct(folder + "duct.res", 2000);
    resultswriter::writeAnnulus(folder + "annulus.res", 2000);
    caseName = "Case annulus";
    // Both orders of loading are tried, each with the rows called components and not, which makes
    // four passes. Each starts by closing everything.
    for (const auto& [first, second] : {std::pair{"duct", "annulus"}, {"annulus", "duct"}})
        for (const char* isNamed : {"On", "Off"}) {
            SCOPED_TRACE(std::string(first) + isNamed);
            run("> close\n> load filename=" + folder + first + ".res\n> load multifile=append, filename=" + folder +
                second + ".res\n");
            for (const char* row : {"Rotor", "Stator"})
                setDomain(row, std::string("Is Turbo Config Domain = ") + isNamed);
            run("> turbo init\n");
            EXPECT_EQ(errors, Names());
            EXPECT_TRUE(wasTold("no components of the machine: 'Duct'"));
            // Two rows end at 2. If the duct were counted as a component, the rotor could end
            // elsewhere.
            EXPECT_EQ(evaluate("maxVal(Streamwise Location)@Rotor"), 2);
            run("> turbo init=Duct\n");
            EXPECT_TRUE(wasTold("Hub region is not defined for component 'Duct'")) << "the user insists";
        }
}

// Stopped wherever it can be, the initialisation leaves the coordinates from before.
TEST_F(TurboCoordinates, StayWhenTheUserStopsTheirSuccessors) {
    loadMachine("annulus", resultswriter::writeAnnulus);
    ZAQInterface& user = *ZAQInterface::instance();
    // Runs the text again and again with a user who lets one look more pass each time before
    // stopping, until it gets through. After every stop the domain must tell the same as expected.
    // Returns how often it was stopped.
    const auto countStops = [&](const std::string& text, const std::string& expected) {
        const auto tell = [&] {
            return value(domain("Rotor"), "Domain Type") + value(domain("Rotor"), "Initialized Components") +
                   ask("is turbo initialized");
        };
        for (int looks = 0;; ++looks) {
            const StoppingUser impatient(looks);
            try {
                user.runUserText(text);
                return looks;
            } catch (const Interrupt&) {
                EXPECT_EQ(tell(), expected) << text << " after " << looks;
            }
        }
    };
    // The expected text joins the domain type "Normal", no initialised components and "false".
    // More than one stop is asked for, so that the check can't pass on a run that hardly looks at
    // the user.
    EXPECT_GT(countStops("> turbo init", "Normalfalse"), 1);
    // Here the rotor is already a component, and a new mesh density makes it be initialised again.
    // A stop must leave the earlier result in place, not an ordinary domain.
    EXPECT_GT(countStops("DATA READER:\nCASE:Case annulus\nDOMAIN:Rotor\nBackground Mesh Density = 300\nEND\nEND\nEND",
                         "Turbo ComponentRotortrue"),
              1);
    expectEqual("Rotor", "Span", "Radius - 1 [m]", 1e-4);
}

TEST_F(TurboCoordinates, UnrollAPassageInOnePieceAndGiveBackPickedPoints) {
    loadMachine("turning", resultswriter::writeTurningAnnulus);
    run("> turbo init\n> load timestep=6\n"); // the rotor lies across the seam
    const TripletYOLVector& vertices = store.getGeometry(domain("Rotor"))->getVertices();
    // The conversion changes the points in place, so it works on a copy. The originals are needed
    // to compare with the picked point.
    TripletYOLVector unrolled = vertices;
    TurboFrameConverter().convert("3D Turbo", domain("Rotor"), unrolled);
    // At step 6 the rotor reaches from 6 to 6.52 and so across 2 * pi. Cut at the seam, its two
    // parts would lie almost a whole turn apart in x.
    EXPECT_NEAR(getExtents(unrolled).max.x() - getExtents(unrolled).min.x(), pi / 6, 1e-4);

    const size_t some = vertices.size() / 3;
    // In the unrolled frame x is the angle, while the query wants the angle second, so the first
    // two numbers change places.
    const Triplet picked(unrolled[some].y(), unrolled[some].x(), unrolled[some].z());
    const std::string answer = ask("convert mts to xyz, " + picked.toString() + "," + domain("Rotor"));
    EXPECT_LT((Triplet(StringUtilities::stringToVector(answer, ',')) - vertices[some]).length(), 1e-4);
    EXPECT_EQ(ask("convert mts to xyz, 7, 0, 0.5,"), "");
}

// A flat view can't be turned, so it must not keep the direction of the frame before.
TEST_F(TurboCoordinates, AViewThatChangesItsFrameLooksLikeANewOne) {
    resultswriter::writeAnnulus(folder + "annulus.res", 300);
    const auto picture = [](const std::string& frame, const std::string& name) {
        return "VIEW: View 1\n  Coord Transform = " + frame + "\nEND\n> print " + name +
               ".ppm, Width=200, Height=150\n";
    };
    // Every session is a process of its own that loads and initialises the machine afresh, so
    // pictures from different sessions share no view. The exit status tells whether it went
    // through.
    const auto session = [&](const std::string& text) {
        std::ofstream(folder + "session.cse") << "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n"
                                              << "> load filename=annulus.res\n> turbo init\n"
                                              << text;
        return shell(LUMORA_BIN "/engine -b session.cse");
    };
    ASSERT_EQ(session(picture("2D Meridional", "new")), 0);
    // All three pictures come from one session, so the later ones carry whatever the changes of
    // frame leave behind in the view.
    ASSERT_EQ(
        session(picture("Cartesian", "first") + picture("2D Meridional", "changed") + picture("Cartesian", "back")), 0);
    ASSERT_EQ(session("> setcamera viewport=1, camera=Isometric X\n" + picture("2D Meridional", "turned")), 0);
    // The comparison prints a line for each byte that differs. A few are let pass, but a view from
    // another direction would differ in far more than 500.
    for (const std::string pair : {"new.ppm changed.ppm", "new.ppm turned.ppm", "first.ppm back.ppm"})
        EXPECT_EQ(shell("test $(cmp -l " + pair + " | wc -l) -lt 500"), 0) << pair;
}

TEST_F(TurboCoordinates, AreToldToProgramsInC) {
    initAnnulus();
    TurboSystemInfo machine{};
    TurboComponentInfo rotor{};
    // The functions return 0 for success and 1 for a case or component they can't find.
    EXPECT_EQ(TurboSystemInfo_getInfo(&machine, ""), 1);
    EXPECT_EQ(TurboComponentInfo_getInfo(&rotor, "Case annulus", "Roto"), 1);
    ASSERT_EQ(TurboSystemInfo_getInfo(&machine, "Case annulus"), 0);
    ASSERT_EQ(TurboComponentInfo_getInfo(&rotor, "Case annulus", "Rotor"), 0);
    EXPECT_STREQ(TurboSystemInfo_component_list(&machine), "Rotor,Stator");
    EXPECT_STREQ(TurboSystemInfo_rotation_axis_to(&machine), "0, 0, 1");
    EXPECT_STREQ(TurboComponentInfo_domain_motion(&rotor), "Rotating");
    // The passage of the rotor covers 30 degrees, and 360 / 30 = 12.
    EXPECT_EQ(TurboComponentInfo_num_of_components_in_360(&rotor), 12);
}

TEST_F(TurboCoordinates, BladeRowsHeedTheirListOfCoefficients) {
    loadMachine("row", resultswriter::writeBladeRowAnnulus);
    make("SCALAR VARIABLE:Pressure", "Fourier Coefficient List = Pressure.Fourier Coefficient A1");
    expectEqual("Rotor", "Pressure", "1000 [Pa m^-1] * Radius", 0.01); // half a harmonic is none
}

TEST_F(TurboCoordinates, BladeRowsTurnByTheUsersAngleAtOnceAndInAState) {
    loadMachine("row", resultswriter::writeBladeRowAnnulus);
    make("PLANE:Across", "Option = XY Plane; Z = 0.5 [m]");
    // The lowest Y is at the hub, with radius 1, on the side where the passage begins, so it is
    // the sine of the angle: 0.174 for 10 degrees. The velocity must use the turned Y, too, and
    // the plane must follow as well as the domain and its boundary.
    const auto expectTurnedBy = [&](double angle) {
        for (const std::string location : {"Rotor", "Rotor Hub", "Across"}) {
            EXPECT_NEAR(evaluate("minVal(Y)@" + location), std::sin(angle), 1e-5) << location;
            EXPECT_NEAR(evaluate("minVal(Theta)@" + location), angle, 1e-5) << location;
            expectEqual(location, "Velocity in Stn Frame u", "-100 [s^-1] * Y", 1e-3);
        }
    };
    // Without a correction the passage begins at 0, which gives the turned one something to differ
    // from.
    expectTurnedBy(0);
    // Nothing is reloaded or updated after this setting; the next evaluation must already see the
    // rotor turned.
    setDomain("Rotor", "TBR User Theta Correction = 10 [degree]");
    expectTurnedBy(pi / 18);
    run("> savestate filename=" + folder + "a.cst\n");
    reader.clearAndReset();
    run("> readstate filename=" + folder + "a.cst, mode=overwrite, load=true\n");
    expectTurnedBy(pi / 18);
}

} // namespace
} // namespace yol
