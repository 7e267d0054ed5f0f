// Lines and surfaces from files in the duct (pressure 100 + 10 x).
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <cstring>
#include <filesystem>
#include <fstream>

using namespace yol;

namespace {

// Starts each test with the duct loaded. The static helpers look objects up by path and cast by
// reference, so an object or variable of another type ends the test with an exception instead of a
// wrong number.
class ObjectFilesTest : public EngineFixture {
  protected:
    ObjectFilesTest() { load("duct.res", resultswriter::writeDuct); }

    // The only geometry of an object.
    static Geometry& geometryOf(const std::string& path) {
        return *dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(path)).getGeometry("");
    }
    // Copies the values, one per vertex, into a plain vector that can be compared as a whole.
    static std::vector<float> valuesOf(const std::string& path, const std::string& variable) {
        const auto& values = dynamic_cast<ScalarVariable&>(*geometryOf(path).getVariable(variable)).getFloatValues();
        std::vector<float> list;
        for (size_t i = 0; i < values.size(); ++i)
            list.push_back(values[i]);
        return list;
    }
    // Adds up the stored areas of the faces, without going through the expression functions that
    // evaluate uses.
    static float areaOf(const std::string& path) {
        float area = 0;
        for (size_t i = 0; i < geometryOf(path).getFaceAreas().size(); ++i)
            area += geometryOf(path).getFaceAreas()[i];
        return area;
    }
};

const char* const exported = "##\n## Lumora Generic Export\n##\n\n[Name]\nPlane 1 in Case duct\n\n"
                             "[Data]\nX [ cm ], Y [ cm ], Z [ cm ], Load [ kPa ]\n"
                             "50, 0, 0, 1\n50, 100, 0, 2\n50, 100, 100, null\n50, 0, 100, 4\n";

} // namespace

TEST_F(ObjectFilesTest, ExportedSurfacesComeBackWithTheirValues) {
    write("surface.csv", std::string(exported) + "\n[Faces]\n0, 1, 2, 3\n");
    run("USER SURFACE:Read\n  Input File = " + folder + "surface.csv\nEND\n");
    EXPECT_NEAR(areaOf("/USER SURFACE:Read"), 1, 1e-6);
    // Values arrive in Pa, so 1 kPa becomes 1000, and null becomes UNDEFINED instead of 0. The
    // variable is named after its column and the object.
    EXPECT_EQ(valuesOf("/USER SURFACE:Read", "Load on Read"), (std::vector<float>{1000, 2000, UNDEFINED, 4000}));
    // Variables of the mesh are there too: 100 + 10 * 0.5 = 105.
    EXPECT_NEAR(valuesOf("/USER SURFACE:Read", "Pressure").front(), 105, 1e-4);
    EXPECT_EQ(value("/SCALAR VARIABLE:Load on Read", "Related Object"), "/USER SURFACE:Read");
    // The missing value must not enter the range, or the maximum would not be 4000.
    EXPECT_EQ(Quantity(value("/SCALAR VARIABLE:Load on Read", "VarMax")).getVal(), 4000);

    std::string whole = std::string(exported) + "\n[Faces]\n0, 1, 2, 3\n";
    // With a value at every corner, the bands have to cover the whole square. The find must hit,
    // as replace throws when it is given npos.
    write("whole.csv", whole.replace(whole.find("null"), 4, "3"));
    run("USER SURFACE:Read\n  Input File = " + folder +
        "whole.csv\nEND\n"
        "CONTOUR:Bands\n  Location List = Read\n  Colour Variable = Load on Read\nEND\n");
    EXPECT_NEAR(areaOf("/CONTOUR:Bands"), 1, 1e-6);
}

TEST_F(ObjectFilesTest, VariablesOfAFileGoWithIt) {
    const auto hasObject = [](const char* path) { return ZAQCoreAPI::instance()->hasObject(path); };
    std::string whole = std::string(exported) + "\n[Faces]\n0, 1, 2, 3\n";
    write("surface.csv", whole);
    // The replacement changes the string itself, so surface.csv has to be written before it.
    write("other.csv", whole.replace(whole.find("Load"), 4, "Wear"));
    run("USER SURFACE:Read\n  Input File = " + folder + "surface.csv\nEND\n");
    run("USER SURFACE:Read\n  Input File = " + folder + "other.csv\nEND\n");
    // A new file for the same object takes the variables of the old one away, and deleting the
    // object takes those of the new one.
    EXPECT_FALSE(hasObject("/SCALAR VARIABLE:Load on Read"));
    EXPECT_TRUE(hasObject("/SCALAR VARIABLE:Wear on Read"));
    run("> delete Read\n");
    EXPECT_FALSE(hasObject("/SCALAR VARIABLE:Wear on Read"));
}

TEST_F(ObjectFilesTest, FunctionsTellWhatAFileHasNoValuesFor) {
    write("surface.csv", std::string(exported) + "\n[Faces]\n0, 1, 2, 3\n");
    // Reaches from Z = 0 to 5, beyond the duct, but has a Load at each of its points. Only
    // Pressure is missing for part of it, and that is no fault of the file.
    write("beside.csv", "X, Y, Z, Load [ Pa ]\n0.5, 0, 0, 1\n0.5, 1, 0, 2\n0.5, 1, 5, 3\n0.5, 0, 5, 4\n"
                        "\n[Faces]\n0, 1, 2, 3\n");
    for (const char* name : {"surface", "beside"})
        run("USER SURFACE:" + std::string(name) + "\n  Input File = " + folder + name + ".csv\nEND\n");
    // A variable that is computed from the incomplete one lacks a value at the same point, so it
    // must cause the same warning.
    run("USER SCALAR VARIABLE:Off\n  Expression = Load on surface - Pressure\nEND\n");
    warnings.clear();
    // Covers the variable itself, a variable derived from it and an expression in the call, each
    // under another function. One of four points without a value makes the 25% of the message.
    for (const char* expression : {"areaAve(Load on surface)", "areaInt(Off)", "ave(2 * Load on surface)"}) {
        evaluate(std::string(expression) + "@surface");
        ASSERT_EQ(warnings.size(), 1u) << expression;
        EXPECT_NE(warnings[0].find("has no value at 25% of the points of 'surface'"), std::string::npos) << warnings[0];
        warnings.clear();
    }
    // Neither a maximum nor a variable with values at all points of the surface is expected to
    // warn.
    evaluate("maxVal(Load on surface)@surface + areaAve(Pressure)@surface");
    evaluate("areaAve(Load on beside)@beside");
    evaluate("areaAve(Pressure)@beside"); // half of it lies outside the duct
    // The text after the check is evaluated only if that fails, so the first warning is not asked
    // for when there is none.
    EXPECT_TRUE(warnings.empty()) << warnings[0];
}

// Also when nobody names it again. What is gone from the disk stays in the scene.
TEST_F(ObjectFilesTest, AReplacedFileIsReadWithTheNextCommand) {
    write("surface.csv", std::string(exported) + "\n[Faces]\n0, 1, 2, 3\n");
    run("USER SURFACE:Read\n  Input File = " + folder + "surface.csv\nEND\n");
    // One triangle is left of the square, so an area of 0.5 shows that the new content was read.
    write("surface.csv", std::string(exported) + "\n[Faces]\n0, 1, 2\n");
    // This command has nothing to do with Read. It only gives the program an occasion to notice
    // the changed file.
    run("PLANE:Other\nEND\n");
    EXPECT_NEAR(areaOf("/USER SURFACE:Read"), 0.5, 1e-6);
    // The next command notices nothing to read, and the triangle must stay.
    std::filesystem::remove(folder + "surface.csv");
    run("PLANE:Other\n  X = 1\nEND\n");
    EXPECT_NEAR(areaOf("/USER SURFACE:Read"), 0.5, 1e-6);
}

// Nothing but the file has them: neither another timestep nor another case takes them away.
TEST_F(ObjectFilesTest, ValuesOfAFileStayWhateverIsShown) {
    // Takes the place of the duct, as the test needs a case with several timesteps.
    load("plate.res", resultswriter::writeHeatedPlate);
    write("surface.csv", "X, Y, Z, Load [ Pa ]\n0.1, 0, 0, 1\n0.1, 1, 0, 2\n0.1, 1, 1, 3\n0.1, 0, 1, 4\n"
                         "\n[Faces]\n0, 1, 2, 3\n");
    // Sets up what depends on the values of a file in different ways: a clip of the surface, a
    // variable computed from them, and a model whose node numbers come from its own file.
    run("USER SURFACE:Read\n  Input File = " + folder +
        "surface.csv\nEND\nISO CLIP:Part\n  Location List = Read\n  ISO CLIP LIMITER:A\n    Variable = Z\n"
        "    Value = 0.5 [m]\n  END\nEND\nUSER SCALAR VARIABLE:Twice\n  Expression = 2 * Load on Read\nEND\n"
        "USER SURFACE:Model\n  Option = VORYN\n  Input File = " +
        folder + "plate.cdb\nEND\n");
    // Taken before anything changes. The checks below compare with these two numbers exactly, so
    // values that are merely similar after a reload would fail.
    const double onPart = evaluate("maxVal(Load on Read)@Part");
    const double firstNode = evaluate("minVal(Node Number on Model)@Model");
    // Mean of 1, 2, 3 and 4 is 2.5, and Twice gives 5. The model is addressed through its case, so
    // the name still fits when a second case is loaded.
    const auto expectValues = [&] {
        EXPECT_NEAR(evaluate("ave(Load on Read)@Read"), 2.5, 1e-6);
        EXPECT_NEAR(evaluate("ave(Twice)@Read"), 5, 1e-6);
        EXPECT_EQ(evaluate("maxVal(Load on Read)@Part"), onPart);
        EXPECT_EQ(evaluate("minVal(Node Number on Model)@CASE:plate.Model"), firstNode);
    };
    expectValues();
    run("> load timestep=0\n");
    expectValues();
    load("other.res", resultswriter::writeDuct, ", multifile=append");
    // By now another timestep has been shown and another case stands beside the first, and the
    // numbers must still be the same.
    expectValues();
    EXPECT_TRUE(errors.empty()) << errors.front();
}

TEST_F(ObjectFilesTest, AFileThatIsNamedOnceMoreIsReadOnceMore) {
    const std::string line = "POLYLINE:Read\n  Input File = " + folder + "line.csv\nEND\n";
    double length = 1;
    // The file is rewritten before each command with a line of 1.25, 1.5 and then 1.75 m. A length
    // left over from the step before is off by 0.25 and cannot pass. The definition is repeated
    // word for word, so nothing but the content of the file has changed.
    for (const std::string& command : {line, line, std::string("> update\n")}) {
        length += 0.25;
        write("line.csv", "x, y, z\n0, 0.5, 0.5\n" + std::to_string(length) + ", 0.5, 0.5\n");
        run(command);
        EXPECT_NEAR(evaluate("length()@Read"), length, 1e-5) << command;
    }
}

TEST_F(ObjectFilesTest, PointsOfATableMakeALine) {
    write("line.csv",
          "x, y, z, Wind\n0, 0.5, 0.5, (3, 4, 0)\n1, 0.5, 0.5, (null, null, null)\n2, 0.5, 0.5, (0, 0, 1)\n");
    run("POLYLINE:Read\n  Input File = " + folder + "line.csv\nEND\n");
    // Without a list of lines, the points are joined in their order: 0 to 1 and 1 to 2.
    EXPECT_EQ(geometryOf("/POLYLINE:Read").getLines(), (IntYOLVector{0, 1, 1, 2}));
    EXPECT_NEAR(valuesOf("/POLYLINE:Read", "Pressure")[1], 110, 1e-4);
    // A column of vectors gives its magnitudes, hypot(3, 4) = 5 for the first, and a vector of
    // nulls has no value.
    EXPECT_EQ(valuesOf("/POLYLINE:Read", "Wind on Read"), (std::vector<float>{5, UNDEFINED, 1}));
}

// Each case damages one place of a good file and looks for a part of the message that names it.
// Faces and points count from 0, so with four points the index 4 is one too many, and point 1 is
// the second row. Some numbers have the letter O in place of a zero, which must not be read as a
// shorter number.
TEST_F(ObjectFilesTest, DamagedFilesAreRefusedByNameAndLine) {
    const struct {
        std::string_view part;
        const char *damaged, *message;
    } damages[] = {{"0, 1, 2", "0, 1, 4", "line 16: '0, 1, 4'"},
                   {"0, 1, 2", "0, 1, 1", "less than three"},
                   {"[Faces]\n0, 1, 2\n", "", "no faces"},
                   {"100, 0, 2", "1O0, 0, 2", "line 11: '1O0' is no number"},
                   {", 4\n", ", 4.O\n", "line 13: '4.O' is no number"},
                   {"100, 0, 2", "(), 0, 2", "line 11: '()' is no number"},
                   {"100, 0, 2", ", 0, 2", "a coordinate of point 1 is missing"},
                   {"X [ cm ]", "X [ kg ]", "X is no length"}};
    for (const auto& [part, damaged, message] : damages) {
        std::string text = exported + std::string("\n[Faces]\n0, 1, 2\n");
        write("bad.csv", text.replace(text.find(part), part.size(), damaged));
        try {
            run("USER SURFACE:Bad\n  Input File = " + folder + "bad.csv\nEND\n> forceupdate /USER SURFACE:Bad\n");
            // Reached only if the damaged file was accepted.
            ADD_FAILURE() << message;
        } catch (const Error& error) {
            EXPECT_NE(error.getMessage().find(message), std::string::npos) << error.getMessage();
        }
    }
}

// The wall of the mesh has chords in place of the curve, so most corners of the drawing lie outside.
TEST_F(ObjectFilesTest, ADrawingOfACurvedWallHasItsValues) {
    load("rotor.res", resultswriter::writeTurningAnnulus, ", timestep=0", 2000);
    constexpr int columns = 40;
    std::string text = "solid\n";
    // Adds a triangle whose corners are given by column and height. The columns span the middle
    // 80% of a passage of 30 degrees at a radius of 2 m, so the drawing stays away from its sides.
    const auto add = [&](const std::vector<std::pair<int, double>>& corners) {
        text += "facet normal 0 0 0\nouter loop\n";
        for (const auto& [column, z] : corners) {
            const double angle = M_PI / 6 * (0.1 + 0.8 * column / columns);
            text += "vertex " + std::to_string(2 * std::cos(angle)) + " " + std::to_string(2 * std::sin(angle)) + " " +
                    std::to_string(z) + "\n";
        }
        text += "endloop\nendfacet\n";
    };
    // Two triangles with a common diagonal fill each column.
    for (int i = 0; i < columns; ++i) {
        add({{i, 0.1}, {i + 1, 0.1}, {i + 1, 0.9}});
        add({{i, 0.1}, {i + 1, 0.9}, {i, 0.9}});
    }
    write("shroud.stl", text + "endsolid\n");
    run("USER SURFACE:Shroud\n  Option = From STL File\n  File Units = m\n  Input File = " + folder +
        "shroud.stl\nEND\n");
    // Arc times height: the arc is 2 * pi / 6 * 0.8 = 0.838 m, the height 0.8 m, which makes 0.670
    // m^2.
    const double area = 2 * M_PI / 6 * 0.8 * 0.8;
    EXPECT_NEAR(areaOf("/USER SURFACE:Shroud"), area, 0.001 * area);
    // The quotient is 1 wherever Pressure has a value, so the integral reaches the area only if
    // the corners outside the mesh have one too.
    EXPECT_NEAR(evaluate("areaInt(Pressure / Pressure)@Shroud"), area, 0.005 * area);
}

// The same square of 1 m^2 is written both ways, in mm, as two triangles that share a diagonal.
// Damaged versions come first, then the good ones, then their values on a finer mesh and triangles
// that reach beyond the duct.
TEST_F(ObjectFilesTest, StlFilesMayBeTextOrBinary) {
    const float corners[2][3][3] = {{{500, 0, 0}, {500, 1000, 0}, {500, 1000, 1000}},
                                    {{500, 0, 0}, {500, 1000, 1000}, {500, 0, 1000}}};
    std::string text = "solid square\n", binary(80, ' ');
    const uint32_t count = 2;
    // The binary form has 80 bytes of header and 4 of the count, then 50 for each triangle: 12 for
    // the normal, 3 * 12 for the corners and 2 at the end.
    binary.append(reinterpret_cast<const char*>(&count), 4);
    for (const auto& triangle : corners) {
        text += "facet normal 1 0 0\nouter loop\n";
        binary.append(12, '\0');
        for (const auto& corner : triangle) {
            text += "vertex " + std::to_string(corner[0]) + " " + std::to_string(corner[1]) + " " +
                    std::to_string(corner[2]) + "\n";
            binary.append(reinterpret_cast<const char*>(corner), 12);
        }
        text += "endloop\nendfacet\n";
        binary.append(2, '\0');
    }
    // Without its endsolid the text counts as cut off and has to be refused.
    write("cut.stl", text);
    std::string damaged = binary;
    // Byte 84 is where the first triangle begins, and 12 bytes on, behind its normal, is the X of
    // its first corner. Four bytes of 0xff are a float that is NaN.
    std::fill_n(&damaged[84 + 12], 4, '\xff'); // a corner that is no number
    write("damaged.stl", damaged);
    for (const std::string name : {"cut", "damaged"})
        EXPECT_THROW(run("USER SURFACE:Cut\n  Option = From STL File\n  Input File = " + folder + name +
                         ".stl\nEND\n> forceupdate /USER SURFACE:Cut\n"),
                     Error);
    write("text.stl", text + "endsolid\n");
    write("binary.stl", binary);
    for (const char* name : {"text", "binary"}) {
        const std::string path = "USER SURFACE:" + std::string(name);
        run(path + "\n  Option = From STL File\n  File Units = mm\n  Input File = " + folder + name + ".stl\nEND\n");
        EXPECT_NEAR(areaOf("/" + path), 1, 1e-6);
        // Six corners are written, of which two pairs coincide. They must be merged into four
        // vertices.
        EXPECT_EQ(geometryOf("/" + path).getNumVertices(), 4);
    }

    // The surfaces read above stay in the scene and now lie in a finer mesh.
    load("fine.res", resultswriter::writeDuct, "", 1000);
    run("USER SCALAR VARIABLE:Hump\n  Expression = (Y / 1 [m] - 0.5)^2\nEND\n");
    EXPECT_NEAR(areaOf("/USER SURFACE:text"), 1, 1e-5);
    // The mean of (y - 0.5)^2 from 0 to 1 is 1 / 12, but at each corner of the square it is 0.25.
    // Only values taken between the corners give the right one.
    EXPECT_NEAR(evaluate("areaAve(Hump)@text"), 1 / 12., 0.005) << "not that of the corners";

    // The sides of the first triangle run round the duct; the second one leaves it in a corner.
    const auto add = [&](const std::string& name, const std::string& corners) {
        write(name + ".stl", "solid a\nfacet normal 0 0 0\nouter loop\n" + corners + "endloop\nendfacet\nendsolid\n");
        run("USER SURFACE:" + name + "\n  Option = From STL File\n  Input File = " + folder + name + ".stl\nEND\n");
    };
    add("Large", "vertex 0.7 -5 -4\nvertex 0.7 6 -4\nvertex 0.7 0 8\n");
    // The triangle is much larger than the section of the duct, so the part inside is the whole
    // section of 1 m^2.
    EXPECT_NEAR(areaOf("/USER SURFACE:Large"), 1, 0.01);
    EXPECT_NEAR(std::abs(evaluate("massFlow()@Large")), 2, 0.02);
    add("Corner", "vertex 0.8 0.6 0.6\nvertex 1.3 1.3 -0.4\nvertex -0.7 1.3 0.1\n");
    EXPECT_NEAR(areaOf("/USER SURFACE:Corner"), 0.3691, 0.01);
    // Lies 0.00001 in front of the inlet at X = 0 and must still get its values. For this triangle
    // the mean is 1 / 12 as well, as what the narrowing side lacks is balanced by the wide one.
    add("Rounded", "vertex -0.00001 0 0\nvertex -0.00001 1 0\nvertex -0.00001 0 1\n");
    EXPECT_NEAR(evaluate("areaAve(Hump)@Rounded"), 1 / 12., 0.005) << "an inlet with the rounding of its drawing";

    write("coarse.csv", "[Data]\nX [ m ], Y [ m ], Z [ m ]\n0.5, 0, 0\n0.5, 1, 0\n0.5, 1, 1\n0.5, 0, 1\n\n"
                        "[Faces]\n0, 1, 2, 3\n");
    warnings.clear();
    run("USER SURFACE:Coarse\n  Option = From File\n  Input File = " + folder + "coarse.csv\nEND\n");
    // A table keeps its own four points, so the mean is that of the corners, 0.25, far from 1 /
    // 12. The one warning says that this surface is too coarse for the mesh.
    EXPECT_NEAR(evaluate("areaAve(Hump)@Coarse"), 0.25, 1e-5);
    EXPECT_EQ(warnings.size(), 1u) << "its points are those of the file";
}

// As others write them, their values are those at their own points.
TEST_F(ObjectFilesTest, TellSurfacesThatAreCoarserThanTheMesh) {
    // Reads both exported files into surfaces named after the mesh, so that a second call makes
    // new ones, and returns how many warnings that gave.
    const auto countWarnings = [&](const std::string& mesh) {
        warnings.clear();
        for (const std::string name : {"Hub", "Cut"})
            run("USER SURFACE:" + name + " in " + mesh + "\n  Input File = " + folder + name + ".csv\nEND\n");
        return warnings.size();
    };
    load("machine.res", resultswriter::writeAnnulus, "", 5000);
    run("PLANE:Cut\n  Option = XY Plane\n  Z = 0.4 [m]\nEND\n");
    // Each pair has the name of the file and the location that is exported to it. These files are
    // written once, from the first mesh, and read again in the second.
    for (const auto& [name, place] : {std::pair<std::string, std::string>{"Hub", "Rotor Hub"}, {"Cut", "Cut"}})
        run("EXPORT:\n  Location List = " + place + "\n  Variable List = X\nEND\n> export filename=" + folder + name +
            ".csv\n");
    // Points that come from the mesh itself are as fine as it is.
    EXPECT_EQ(countWarnings("Own"), 0u) << warnings.front();
    load("finer.res", resultswriter::writeAnnulus, "", 100000);
    // The same points are too few for the finer mesh, once for each of the two surfaces.
    EXPECT_EQ(countWarnings("Finer"), 2u);
}
