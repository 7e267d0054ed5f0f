/*
 * Cuts meshes exactly at, or a hair beside, the places where domains or turned copies meet, and
 * measures the result. Most tests hand short descriptions with an expected size to expectSizes,
 * which makes each object, evaluates its length, area or volume and deletes it again. A face that
 * is taken from both sides doubles the size and one that is taken from neither loses it, so the
 * size shows both mistakes. Other tests check the values at such places, the precision far from
 * the origin and a domain without results.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/objects/tests/OneBlock.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/ResultsWriter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"

#include <numbers>

using namespace yol;

namespace {

// Cuts that lie in the joint of domains, or of copies of one, beside it, in the mesh and at its ends: each face and
// each line counts once.
class Joints : public EngineFixture {
  protected:
    // The description needs at least one semicolon, as the name is put in before the first. The
    // size should not be 0, because the tolerance is a fraction of it.
    struct Case {
        std::string object; // "TYPE; parameter; parameter"
        double size;        // m^3 of elements, m^2 of faces, m of lines
    };
    // Turns "PLANE; Option = YZ Plane" into a command that defines "PLANE: Cut", with a line for
    // each parameter. The END of a nested limiter is part of the description, while that of the
    // object is added here.
    void expectSizes(const std::vector<Case>& cases) {
        for (const Case& c : cases) {
            std::string text = c.object;
            text.insert(text.find(';'), ": Cut");
            for (size_t at = 0; (at = text.find(';', at)) != std::string::npos;)
                text[at] = '\n';
            run(text + "\nEND\n");
            const auto is = [&](const char* type) { return c.object.starts_with(type); };
            // An ISO CLIP counts as a line, as the ones in these tests keep only where a variable
            // equals a value on a plane.
            const std::string measure = is("LINE") || is("POLYLINE") || is("ISO CLIP") ? "length"
                                        : is("VOLUME")                                 ? "volume"
                                                                                       : "area";
            EXPECT_NEAR(evaluate(measure + "()@Cut"), c.size, 1e-3 * c.size) << c.object;
            // Each object is called Cut, so the last one has to go before the next, maybe of
            // another type, takes the name.
            run("> delete " + c.object.substr(0, c.object.find(';')) + ":Cut\n");
        }
        EXPECT_TRUE(errors.empty()) << errors.front();
    }
};

} // namespace

TEST_F(Joints, OfDomainsCountOnce) {
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64);
    const std::string plane = "PLANE; Option = YZ Plane; ", line = "LINE; Line Type = Cut; ";
    // Slope crosses the joint at an angle. Valley is 0 in the joint and greater on both sides, and
    // Ridge has its maximum of 2 there, so both touch their value without crossing it. A search
    // for a change of sign alone would not find them.
    run("USER SCALAR VARIABLE: Slope\n  Expression = X - Y\nEND\n"
        "USER SCALAR VARIABLE: Valley\n  Expression = (X - 1 [m])^2\nEND\n"
        "USER SCALAR VARIABLE: Ridge\n  Expression = 2 [m^2] - Valley\nEND\n"
        "PLANE: XY\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
        "PLANE: In Joint\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "SURFACE GROUP: Its Faces\n  Location List = In Joint\nEND\n");
    const std::string clip = "ISO CLIP; Location List = XY; ISO CLIP LIMITER: Limit; Limiter Operation = Equal To; ";
    // The section is 1 m by 1 m, Front ends at X = 1 and Back begins there. Asked for by domain,
    // either has the full face in the joint, and together they still have one. The walls take
    // three sides of the section, hence 3 m and not 6 for both domains. Slope equals 1 from X = 1,
    // Y = 0 to X = 2, Y = 1, which gives sqrt(2).
    expectSizes({
        {clip + "Variable = X; Value = 1 [m]; END", 1},
        {clip + "Variable = X; Value = 1 [m]; END; Iso Clip Geometry = Lines Only", 1},
        {clip + "Variable = Valley; Value = 0 [m^2]; END", 1},
        {clip + "Variable = Ridge; Value = 2 [m^2]; END", 1},
        {plane + "X = 0 [m]", 1},
        {plane + "X = 0.5 [m]", 1},
        {plane + "X = 1 [m]", 1},
        {plane + "X = 1.001 [m]", 1},
        {plane + "X = 2 [m]", 1},
        {plane + "X = 1 [m]; Domain List = Back", 1},
        {plane + "X = 1 [m]; Domain List = Front", 1},
        {"SURFACE GROUP; Location List = In Joint; Domain List = Back", 1},
        {"SURFACE GROUP; Location List = In Joint; Domain List = Front", 1},
        {"SURFACE GROUP; Location List = In Joint", 1},
        {plane + "X = 1 [m]; Plane Bound = Rectangular; Direction 1 Bound = 0.3; Direction 2 Bound = 0.3", 0.09},
        {"ISOSURFACE; Variable = X; Value = 1 [m]", 1},
        {"ISOSURFACE; Variable = Slope; Value = 1 [m]", std::sqrt(2)}, // Front has an edge of it only
        {"POLYLINE; Option = Boundary Intersection; Boundary List = Front Walls; Location = Its Faces", 3},
        {"POLYLINE; Option = Boundary Intersection; Boundary List = Back Walls, Front Walls; Location = Its Faces", 3},
        {line + "Point 1 = 1, 0, 0.5; Point 2 = 1, 0.5, 0.5", 0.5},
        {line + "Point 1 = 0.2, 0.3, 0.3; Point 2 = 1, 0.3, 0.3", 0.8},
        {line + "Point 1 = 0, 0, 0; Point 2 = 2, 0, 0", 2},
    });

    run("VOLUME: Whole\n  Option = Isovolume\n  Variable = X\n  Isovolume Intersection Mode = Above Value\n"
        "  Value 1 = -1 [m]\nEND\n");
    // The outside of a block of 2 x 1 x 1 m: two ends of 1 m^2 and four sides of 2 m^2. Faces in
    // the joint, if they were counted, would add to the 10.
    EXPECT_NEAR(evaluate("sum(Area)@Whole"), 10, 1e-3);

    // A second case in the same place takes nothing away.
    load("twin.res", resultswriter::writeHalfDuct, ", multifile=append", 64);
    // Both cases have the same domains in the same place, so a rule that drops double faces must
    // work within a case only.
    for (const char* domain : {"Back", "Front"}) {
        run(std::string("SURFACE GROUP: Side\n  Location List = In Joint\n  Domain List = ") + domain + "\nEND\n");
        for (const char* name : {"half-duct", "twin"})
            EXPECT_NEAR(evaluate(std::string("area()@CASE:") + name + ".Side"), 1, 1e-3) << domain << " of " << name;
    }
}

// Places in a side or a joint of the mesh are computed, typed with six digits or taken from a picture.
TEST_F(Joints, AreCutOnceByWhatLiesBesideThem) {
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64);
    // 17 digits bring a double back unchanged. With fewer, the smallest shifts would be lost
    // before the cut is made.
    const auto text = [](double place) { return StringUtilities::toString(place, "%.17g"); };
    // The two ends and the joint, each met exactly and missed by rounding of different sizes.
    // 5.6e-17 makes a difference at 0 only, as 1 + 5.6e-17 is 1 again in a double.
    for (const double side : {0.0, 1.0, 2.0})
        for (const double beside : {0.0, 5.6e-17, 1e-9, -1e-9, 3e-7, -3e-7, 5e-6, -5e-6}) {
            SCOPED_TRACE(text(side) + " + " + text(beside));
            // The line is moved by the amount of the shift without its sign, so that it does not
            // leave the duct across Y = 0.
            const std::string x = text(side + beside), inside = text(std::abs(beside));
            run("PLANE: YZ\n  Option = YZ Plane\n  X = " + x +
                "\nEND\nPOLYLINE: Around\n"
                "  Option = Boundary Intersection\n  Boundary List = Front Walls, Back Walls\n  Location = YZ\nEND\n");
            // The plane through three points starts at a height of beside on Z and falls to 0 at X
            // = width. It leaves the side of the mesh at a tiny angle, and still has to give the
            // full 2 m by 1 m.
            const double width = side == 2 ? 1 : 2 - side; // of a plane that leaves the side by and by
            expectSizes({
                {"PLANE; Option = YZ Plane; X = " + x, 1},
                {"PLANE; Option = YZ Plane; Plane Bound = Circular; Bound Radius = 0.2; X = " + x,
                 0.04 * std::numbers::pi},
                {"PLANE; Option = Three Points; Point 1 = 0, 0, " + text(beside) + "; Point 2 = 0, 1, " + text(beside) +
                     "; Point 3 = " + text(width) + ", 0, 0",
                 2},
                {"ISOSURFACE; Variable = X; Value = " + x, 1},
                {"LINE; Line Type = Cut; Point 1 = " + x + ", " + inside + ", 0; Point 2 = " + x + ", " + inside +
                     ", 1",
                 1},
            });
            EXPECT_NEAR(evaluate("areaAve(Pressure)@YZ"), 100 + 10 * side, 2); // its values lie in the cells
            EXPECT_NEAR(evaluate("length()@Around"), 3, 1e-3);
            // The walls run along X, so they have no force that way. Two of the three face each
            // other and cancel out. The third leaves its pressure times 1 m in Y, as nothing lies
            // across from it.
            EXPECT_NEAR(evaluate("forceNorm_x()@Around"), 0, 1e-3);
            EXPECT_NEAR(evaluate("forceNorm_y()@Around"), 100 + 10 * side, 2);
            // At side 0 nothing lies below the value. Of the shifts, only -5e-6 is left out: -3e-7
            // still counts as the side itself.
            if (side > 0 && beside > -1e-6) // else the last cells reach beyond
                expectSizes({{"VOLUME; Option = Isovolume; Isovolume Intersection Mode = Below Value; Inclusive = Off; "
                              "Variable = X; Value 1 = " +
                                  x,
                              side}});
        }
}

// Also at the corners where the plane of symmetry begins, on whose faces the solver wrote nothing.
TEST_F(Joints, LieOnWallsAsOnTheMesh) {
    load("half-duct.res", resultswriter::writeHalfDuct, "", 64);
    // Counts the corners that were checked, so that the test cannot pass because none was found at
    // X = 1.
    int count = 0;
    for (const char* walls : {"Front Walls", "Back Walls"})
        for (Geometry* part : GeometricZAQObject::find(walls)->getGeometry()) {
            const auto& pressure = dynamic_cast<const ScalarVariable&>(*part->getVariable("Pressure"));
            const FloatYOLVectorConcrete values(pressure.getFloatValues({VarType::Current}));
            // Corners in the joint belong to walls of both domains. Each copy must have the
            // pressure of the mesh there, 100 + 10 * 1 = 110.
            for (size_t i = 0; i < values.size(); ++i)
                if (const Triplet place = part->getVertices()[i]; std::abs(place.x() - 1) < 1e-5f) {
                    EXPECT_NEAR(values[i], 110, 1e-3) << walls << " at " << place.y() << ", " << place.z();
                    ++count;
                }
        }
    EXPECT_GT(count, 10);
}

// The whole machine out of turned passages of 30 degrees: its radius goes from 1 to 2 m, its axis from -1 to 1 m, and
// the rotor meets the stator at 0.
TEST_F(Joints, OfTurnedCopiesCountOnce) {
    load("wheel.res", resultswriter::writeAnnulus, "", 2000);
    // The solver lists no common vertices for this interface.
    EXPECT_EQ(evaluate("count()@CASE:wheel."), evaluate("count()@Rotor + count()@Stator - count()@Stator Inlet"));
    // Twelve passages of 30 degrees close the circle, so the last copy meets the first.
    run("DATA READER:\n  CASE: Case wheel\n    DOMAIN: Rotor\n      Number of Data Instances = 12\n    END\n"
        "    DOMAIN: Stator\n      Number of Data Instances = 12\n    END\n  END\nEND\n> turbo init\n");
    // The sizes to expect are measured on the mesh, because its walls are chords: the exact ring
    // of 3 * pi would be a little too large.
    const double ring = evaluate("area()@Rotor Inlet"), hub = evaluate("area()@Rotor Hub + area()@Stator Hub"),
                 shroud = evaluate("area()@Rotor Shroud + area()@Stator Shroud");
    // Away is the distance from the axis. Its values 1 and 2 lie in hub and shroud themselves,
    // where rounding may put a corner on either side.
    run("USER SCALAR VARIABLE: Away\n  Expression = sqrt(X^2 + Y^2)\nEND\n"
        "PLANE: XY\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
        "CONTOUR: Rings\n  Location List = XY\n  Colour Variable = Away\n  Contour Range = Value List\n"
        "  Value List = 1 [m], 1.5 [m], 2 [m]\nEND\n");
    const std::string clip = "ISO CLIP; Location List = XY; ISO CLIP LIMITER: Limit; Limiter Operation = Equal To; ",
                      volume = "VOLUME; Option = Isovolume; Isovolume Intersection Mode = Above Value; ";
    // A plane through the axis cuts the ring twice, each time 1 m by 2 m, which makes 4. The
    // shroud is 2 m long, so a circle on it has half its area as length. Half the ring over 2 m
    // has a volume equal to the area of the ring.
    std::vector<Case> cases = {
        {"PLANE; Option = XY Plane; Z = 0 [m]", ring},
        {"PLANE; Option = XY Plane; Z = 0.01 [m]", ring},
        {"PLANE; Option = ZX Plane; Y = 0 [m]", 4},
        {"ISOSURFACE; Variable = Y; Value = 0 [m]", 4},
        {"ISOSURFACE; Variable = Away; Value = 1 [m]", hub}, // its values are rounded
        {"ISOSURFACE; Variable = Away; Value = 2 [m]", shroud},
        {clip + "Variable = Y; Value = 0 [m]; END", 2},
        {clip + "Variable = Away; Value = 2 [m]; END", shroud / 2},
        {"POLYLINE; Option = From Contour; Contour Name = Rings; Contour Level = 3", shroud / 2},
        {volume + "Variable = Y; Value 1 = 0 [m]; Inclusive = Off", ring}, // half of it, 2 m long
        {volume + "Variable = Y; Value 1 = 0 [m]; Inclusive = On", ring},
        {"POLYLINE; Option = Boundary Intersection; Boundary List = Rotor Hub; Location = ZX", 2},
        {"LINE; Line Type = Cut; Point 1 = 1, 0, 0; Point 2 = 2, 0, 0", 1}};
    // The cases are only text until expectSizes runs them, so this plane, which one of them names,
    // is still in time.
    run("PLANE: ZX\nOption = ZX Plane\nY = 0 [m]\nEND\n");
    // Steps of half a passage. A plane goes through the axis and has both sides, 4 m^2, while a
    // surface of constant Theta has one, 2 m^2. The line starts on the axis but is in the mesh
    // only from a radius of 1 to 2 m.
    for (int angle = 0; angle < 360; angle += 15) {
        const double radian = angle * std::numbers::pi / 180;
        const std::string x = std::to_string(2 * std::cos(radian)), y = std::to_string(2 * std::sin(radian));
        cases.push_back({"PLANE; Option = Point and Normal; Point = 0, 0, 0; Normal = -" + y + ", " + x + ", 0", 4});
        cases.push_back({"LINE; Line Type = Cut; Point 1 = 0, 0, 0.3; Point 2 = " + x + ", " + y + ", 0.3", 1});
        cases.push_back({"ISOSURFACE; Variable = Theta; Value = " + std::to_string(angle) + " [degree]", 2});
        if (angle < 180)
            cases.push_back(
                {"TURBO SURFACE; Option = Constant Theta; Theta = " + std::to_string(angle) + " [degree]", 2});
    }
    // From 270 degrees on, a quarter of the ring is left over 2 m: ring / 4 * 2.
    cases.push_back({volume + "Variable = Theta; Value 1 = 270 [degree]; Inclusive = Off", ring / 2});
    cases.push_back({clip + "Variable = Theta; Value = 95 [degree]; END", 1});
    expectSizes(cases);
    // The mean of an angle that goes from 0 to 2 * pi, which needs the angle of each copy and not
    // that of the first passage.
    EXPECT_NEAR(evaluate("volumeAve(Theta)@Rotor"), std::numbers::pi, 1e-3);
}

// The file's pitch is rounded: twelve of them miss the full circle.
TEST_F(Joints, OfTheLastCopyAndTheFirstCountOnce) {
    load("swirl.res", resultswriter::writeSwirl);
    run("DATA READER:\n  CASE: Case swirl\n    DOMAIN: Passage\n      Number of Data Instances = 12\n    END\n  "
        "END\nEND\n");
    // The second plane is the one at 60 degrees, two pitches on from the first, so both lie alike
    // to the copies.
    expectSizes({{"PLANE; Option = ZX Plane; Y = 0 [m]", 2},
                 {"PLANE; Option = Point and Normal; Point = 0, 0, 0; Normal = -0.866025403784, 0.5, 0", 2}});
}

// Far from the origin, what rounding may do is more than a whole cell there.
TEST_F(Joints, ThinLayersAreCutWhereTheSurfaceLies) {
    // 20 layers in 1 mm, each 0.00005 m thick. At 4000 a float has steps of about 0.00024, more
    // than four layers, so a tolerance taken from the size of X would swallow cells in Z.
    load("plate.res", [](const std::string& file, int64_t) {
        return writeAir(file, {4, 4, 20}, [](double x, double y, double z) {
            return resultswriter::Position{4000 + x, y, 0.001 * z};
        });
    });
    run("PLANE: P\n  Option = XY Plane\n  Z = 0.00032\nEND\nISOSURFACE: I\n  Variable = Z\n  Value = 0.00032\nEND\n"
        "PLANE: N\n  Option = Point and Normal\n  Point = 4000.5, 0.5, 0.00032\n  Normal = 0, 0, 1\nEND\n"
        "VOLUME: V\n  Option = Isovolume\n  Variable = Z\n  Isovolume Intersection Mode = Below Value\n  Value 1 = "
        "0.00032\nEND\n");
    // 0.00032 lies inside the layer from 0.0003 to 0.00035. A cut that snapped to a corner of the
    // mesh would miss it by at least 0.00002.
    for (const std::string cut : {"P", "I", "N"})
        EXPECT_NEAR(evaluate("areaAve(Z)@" + cut), 0.00032, 1e-9) << cut;
    // The layer that is cut belongs to the volume as a whole, up to its upper side.
    EXPECT_NEAR(evaluate("maxVal(Z)@V"), 0.00035, 1e-9); // with the cells that it crosses

    // The plane keeps its direction.
    run("PLANE: N\n  Normal = 1, 1, 0\nEND\n");
    // The normal is brought to length 1: 1 / sqrt(2) in X.
    EXPECT_NEAR(evaluate("ave(Normal X)@N"), std::sqrt(0.5), 1e-5);

    // Through edges of the mesh, from either side.
    for (const std::string normal : {"1, -1, 0", "-1, 1, 0"}) {
        run("PLANE: N\n  Point = 4000, 0, 0\n  Normal = " + normal + "\nEND\n");
        // The diagonal of 4 by 4 cells meets 5 upright edges with 21 points each. More points
        // would mean that rounding has cut cells beside the edges, or that shared corners were not
        // merged.
        EXPECT_EQ(evaluate("count()@N"), 5 * 21) << normal;
    }
}

TEST_F(Joints, WithADomainThatHasNoValuesKeepThoseOfTheOther) {
    // The sums are equal only if points where both domains meet keep the pressure of Tank and
    // count once.
    load("tank.res", resultswriter::writeImmersedBody);
    EXPECT_EQ(evaluate("sum(Pressure)@CASE:tank."), evaluate("sum(Pressure)@Tank"));
}
