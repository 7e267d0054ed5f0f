/*
 * Loads small sample results, makes locations by commands, exports them and checks the outcome.
 * Some tests look at the text or columns of the file, others import it again and compare areas,
 * lengths and averages with known values. In the straight duct the pressure is 100 + 10 x in Pa
 * and the velocity is 2 m/s along x, and many expected numbers rest on that. Settings stay in the
 * object EXPORT from one write to the next within a test, so the order of the writes matters. The
 * last tests make exports fail and check that the old file survives.
 */
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/tests/ExportFixture.h"
#include "Corvane/src/loading/tests/CgnsWriters.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/Error/Shortfalls.h"

#include <numeric>

using namespace yol;
using namespace resultswriter;

class Export : public ExportFixture {
  protected:
    // The normal lies along no axis, so x varies over the cut and a mix-up of coordinates shows in
    // the pressure.
    static void makeObliquePlane() {
        run("PLANE:Cut\n  Option = Point and Normal\n  Point = 1, 0.5, 0.5\n  Normal = 1, 3, 0.2\nEND\n");
    }
};

TEST_F(Export, RowsHoldTheFieldInEveryUnitSystemAndFrame) {
    load("duct.res", writeDuct, "", 200);
    makeObliquePlane();
    // SI must stay last: the export in the turned frame below sets no unit system, and its numbers
    // are in m and Pa.
    const struct {
        const char* system;
        double metres, pascals; // in one unit of the file
    } systems[] = {{"CGS", 0.01, 0.1}, {"US Customary", 0.0254, 6894.757}, {"SI", 1, 1}};
    for (const auto& [system, metres, pascals] : systems) {
        const auto columns = writeBlocks("Location List = Cut\nVariable List = Pressure\nExport Node Numbers = Off\n"
                                         "Export Units System = " +
                                         std::string(system))
                                 .at(0)
                                 .columns;
        // Keeps the loop from passing on an empty or tiny table.
        ASSERT_GT(columns.at(0).values.size(), 20u);
        // Column 0 is x and column 3 the pressure. At x = 1 m a CGS file has 100 cm and 1100 units
        // of 0.1 Pa, so both sides come to 110.
        for (size_t i = 0; i < columns[0].values.size(); ++i)
            ASSERT_NEAR(columns.at(3).values[i] * pascals, 100 + 10 * columns[0].values[i] * metres, 1e-3) << system;
    }

    // Its third axis is the global x.
    run("COORDINATE FRAME:Turned\n  Origin Point = 1, 0, 0\n  Axis 3 Point = 2, 0, 0\n  Plane 13 Point = 1, 1, "
        "0\nEND\n");
    const auto columns = writeBlocks("Export Coord Frame = Turned\nExport Variable Type = Conservative\nPrecision = 5\n"
                                     "Variable List = Pressure, Velocity w, Velocity")
                             .at(0)
                             .columns;
    // The frame starts at x = 1 and its third coordinate is x - 1, so 100 + 10 x becomes 110 + 10
    // times column 2.
    for (size_t i = 0; i < columns[0].values.size(); ++i)
        ASSERT_NEAR(columns[3].values[i], 110 + 10 * columns[2].values[i], 1e-2);
    EXPECT_CONTAINS(read(), "[Reference CoordFrame]\nTurned\n");
    // The velocity of 2 along the global x appears as the third component, both in the scalar
    // column and in the vector.
    EXPECT_CONTAINS(read(), ", 2.00000e+00, (0.00000e+00, 0.00000e+00, 2.00000e+00)\n");
}

TEST_F(Export, TellsWhichBoundaryValuesAVariableOfTheUserHas) {
    load("duct.res", writeDuct, "", 64);
    // Twice is built on Velocity, which shows hybrid values, so an export of hybrid values agrees
    // with what the user sees and a conservative one does not.
    run("VECTOR VARIABLE:Velocity\n  Boundary Values = Hybrid\nEND\n"
        "USER SCALAR VARIABLE:Twice\n  Expression = 2 * Velocity\nEND\n");
    const std::string settings = "Location List = Walls\nVariable List = Twice\nExport Variable Type = ";
    for (const auto& [type, isOther] : {std::pair("Current", false), {"Hybrid", false}, {"Conservative", true}}) {
        warnings.clear();
        write(settings + type);
        EXPECT_EQ(wasWarned("'Twice' is written with the values that 'Velocity' shows at boundaries"), isOther) << type;
    }
}

TEST_F(Export, SurfacesOverTwoDomainsAndLinesComeBackByImport) {
    load("duct.res", writeDuctVariant, "", 200);
    makeObliquePlane();
    run("LINE:Path\n  Point 1 = 0.1, 0.2, 0.2\n  Point 2 = 0.4, 0.6, 0.2\nEND\n");
    write("Location List = Path, Cut\nVariable List = Pressure\nExport Units System = CGS");
    run("> import filename=" + folder + "out\n");
    EXPECT_NEAR(evaluate("area()@out Cut"), evaluate("area()@Cut"), 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Pressure on out Cut)@out Cut"), evaluate("areaAve(Pressure)@Cut"), 1e-2);
    EXPECT_NEAR(evaluate("length()@out Path"), 0.5, 1e-5);

    // A difference of temperatures is no temperature, there and back.
    run("USER SCALAR VARIABLE:Rise\n  Expression = X * 10 [K m^-1]\nEND\n");
    // R has no offset from K, so a rise of 10 K is written as 18 and read back as 10 K.
    write("Location List = Cut\nVariable List = Rise\nExport Units System = US Customary");
    EXPECT_CONTAINS(read(), "Rise [ R ]");
    run("> import filename=" + folder + "out\n");
    EXPECT_NEAR(evaluate("maxVal(Rise on out Cut)@out Cut"), evaluate("maxVal(Rise)@Cut"), 1e-3);
    EXPECT_EQ(value("/SCALAR VARIABLE:Rise on out Cut", "May Be Temperature Difference"), "True");
}

TEST_F(Export, ProfilesAndShapesComeBackWhateverTheSeparator) {
    load("duct.res", writeDuct, "", 200);
    for (const std::string type : {"BC Profile", "Geometry Only"}) {
        write("Location List = Inlet\nSeparator = \"; \"\nExport Type = " + type);
        EXPECT_EQ(read().find(';'), std::string::npos) << type;
        run("> import filename=" + folder + "out\n");
    }
    EXPECT_NEAR(evaluate("area()@out"), 1, 1e-5);
    write("Location List = Inlet\nExport Type = BC Profile\nBC Profile Type = Custom");
    EXPECT_TRUE(wasWarned("No variables were selected"));
}

TEST_F(Export, TablesComeBackWithTheirVectorsWhateverTheSeparator) {
    load("duct.res", writeDuct, "", 200);
    run("LINE:Middle\n  Point 1 = 0, 0.5, 0.5\n  Point 2 = 2, 0.5, 0.5\nEND\nPLANE:Cut\n  X = 1\nEND\n");
    // Separators are quoted, apart from the word TAB; a bare one is refused, as the test of
    // failures shows.
    for (const char* separator : {"\", \"", "\" \"", "\",\"", "TAB", "\"; \""}) {
        write("Location List = Middle, Cut\nVariable List = Pressure, Velocity\nSeparator = " + std::string(separator));
        run("> import filename=" + folder + "out, object name=Back\n");
        EXPECT_NEAR(evaluate("length()@Back Middle"), 2, 1e-5) << separator;
        EXPECT_NEAR(evaluate("area()@Back Cut"), 1, 1e-5) << separator;
        for (const std::string place : {"Back Middle", "Back Cut"}) {
            // The pressure is 110 at x = 1, and the line from 0 to 2 has its mean there too.
            EXPECT_NEAR(evaluate("ave(Pressure on " + place + ")@" + place), 110, 1e-3) << separator;
            EXPECT_NEAR(evaluate("maxVal(Velocity on " + place + ")@" + place), 2, 1e-5) << separator;
        }
        // Each round must find nothing left of the round before, or it could measure an old
        // import.
        run("> delete Back Middle, Back Cut\n");
    }
    // The duct ends at x = 2, so the second half of the line has no values and gets the null
    // token.
    run("LINE:Beyond\n  Line Type = Sample\n  Point 1 = 1, 0.5, 0.5\n  Point 2 = 3, 0.5, 0.5\nEND\n");
    for (const char* token : {"<null>", "null", "nil", "n/a", "<>", "-", "~"}) { // those that the window offers
        write("Location List = Beyond\nVariable List = Pressure, Velocity\nNull Token = " + std::string(token));
        run("> import filename=" + folder + "out, object name=Back\n");
        // The full length shows that points without values are kept, and the maximum below that
        // their token is not read as a number.
        EXPECT_NEAR(evaluate("length()@Back"), 2, 1e-5) << token;
        EXPECT_NEAR(evaluate("maxVal(Velocity on Back)@Back"), 2, 1e-5) << token;
        run("> delete Back\n");
    }
}

TEST_F(Export, ARefusedOptionDoesNotStayForTheNextExport) {
    load("duct.res", writeDuct);
    const std::string before = write("Location List = Inlet\nVariable List = Pressure\nInclude File Information = Off");
    // The last one holds a good option before the unknown one; the good one must not stay either.
    for (const std::string wrong : {"precision=400", "vector=(", "precision=2, colour=red"})
        EXPECT_NE(failureOf([&] { run("> export overwrite=on, " + wrong + "\n"); }), "") << wrong;
    run("> export overwrite=on\n");
    EXPECT_EQ(read(), before);
}

TEST_F(Export, WhatWasWrittenInAFrameComesBackToItsPlace) {
    load("duct.res", writeDuct, "", 200);
    makeObliquePlane();
    // Half of the largest x at the outlet is 1. The origin is given by an expression and in cm, so
    // both have to be worked out before points can be turned back.
    run("COORDINATE FRAME:Turned\n  Origin Point = 0.5*maxVal(X)@Outlet, 30 [cm], 0\n  Axis 3 Point = 2, 0, 0\n"
        "  Plane 13 Point = 1, 1, 0\nEND\n");
    write("Location List = Cut\nVariable List = Velocity u, Velocity v, Velocity w, X\nExport Coord Frame = Turned\n"
          "Export Units System = CGS");
    run("USER SURFACE:Back\n  Option = From File\n  Input File = " + folder + "out\nEND\n");
    for (const std::string average : {"areaAve(X)", "areaAve(Y)", "areaAve(Z)", "areaAve(Pressure)"})
        EXPECT_NEAR(evaluate(average + "@Back"), evaluate(average + "@Cut"), 1e-4) << average;
    // In the file this velocity was the third component of the turned frame; it is u again after
    // the import.
    EXPECT_NEAR(evaluate("areaAve(Velocity u on Back)@Back"), 2, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Velocity v on Back)@Back"), 0, 1e-5);
}

TEST_F(Export, PhasesWithTemperaturesOfTheirOwnGiveThatOfTheMixture) {
    load("phases.res", [](const std::string& file, int64_t) {
        // One unit cell with all of its surface on the wall, so its 8 corners are the rows of the
        // export.
        BlockMesh cube;
        cube.cells = {1, 1, 1};
        cube.position = [](double x, double y, double z) { return Position{x, y, z}; };
        cube.surface = [](BlockMesh::Side, int, int, int) { return "skin"; };
        Model model;
        model.phases = {{"Water"}, {"Air"}};
        model.zones = {cube.makeZone("Tank", {"cells"})};
        model.zones[0].phases = {1, 2};
        model.boundaries = {{"Wall", "Tank", "WALL", {"skin"}}};
        ResultsWriter results(file, std::move(model));
        results.addTimestep({1});
        for (const auto& [phase, share, kelvin] : {std::tuple{"Water.", 0.75f, 300.f}, {"Air.", 0.25f, 400.f}}) {
            resultswriter::Variable temperature = variables::temperature;
            temperature.name = phase + temperature.name;
            results.writeConstant(temperature, 0, 1, {kelvin});
            results.writeConstant({{std::string(phase) + "Volume Fraction", 1, "Volume Fraction", {}}}, 0, 1, {share});
        }
        results.close();
        return std::string();
    });
    for (const char* settings : {"Location List = Wall\nVariable List = Temperature", "Export Null Data = Off"}) {
        const auto column = writeBlocks(settings).at(0).columns.back();
        EXPECT_EQ(column.name, "Bulk Temperature");
        // 0.75 * 300 + 0.25 * 400 = 325 at each of the 8 corners.
        EXPECT_EQ(std::ranges::count(column.values, 325), 8) << settings;
    }
}

TEST_F(Export, PhasesHaveColumnsAndSolidsNullTokens) {
    load("exchanger.res", writeExchanger, "", 100);
    // The plane also crosses places without water, where Water.Velocity u has no value, hence the
    // null tokens.
    run("PLANE:Cut\n  Option = XY Plane\n  Z = 3 [mm]\nEND\n");
    const std::string all =
        write("Location List = Cut\nVariable List = Temperature, Water.Velocity u\nNull Token = n/a");
    EXPECT_CONTAINS(all, "Bulk Temperature [ K ], Water.Velocity u [ m s^-1 ]\n");
    EXPECT_CONTAINS(all, ", n/a\n");
    EXPECT_EQ(write("Export Null Data = Off\nExport Connectivity = Off").find("n/a"), std::string::npos);

    const auto heat = writeBlocks("Location List = Tube Side\nVariable List = Heat Flow").at(0).columns.back().values;
    // Heat Flow is shared out among the nodes, so their sum is the flow of the whole side: -500
    // times an area of 0.1 by 0.02, which is -1.
    EXPECT_NEAR(std::accumulate(heat.begin(), heat.end(), 0.0), -500 * 0.1 * 0.02, 1e-4);

    const std::string profile = write("Export Type = BC Profile\nLocation List = Inlet");
    EXPECT_CONTAINS(profile, "[Spatial Fields]\nx, y, z\n\n[Data]\nx [ m ], y [ m ], z [ m ], ");
    EXPECT_CONTAINS(profile, "Air.Velocity w [ m s^-1 ]");
    EXPECT_CONTAINS(profile, "Water.Velocity u [ m s^-1 ]");
}

TEST_F(Export, InletProfileHasTotalValuesAndDirections) {
    load("plate.res", writeHeatedPlate);
    const std::string profile =
        write("Export Type = BC Profile\nBC Profile Type = Inlet Total Pressure\nLocation List = Inlet\nPrecision = 3");
    EXPECT_CONTAINS(profile,
                    "Total Pressure [ Pa ], Total Temperature [ K ], Velocity Direction u, Velocity Direction v");
    // Directions form a unit vector: 0.8 and 0.6 have squares that add up to 1.
    EXPECT_CONTAINS(profile, "3.125e+02, 3.810e+02, 8.000e-01, 6.000e-01, 0.000e+00\n");
}

TEST_F(Export, TwoCasesKeepTheirOwnBoundaries) {
    load("duct.res", writeDuct);
    // The name has characters that XML must escape, and append keeps the first case open.
    load("p&l<ate.res", writeHeatedPlate, ", multifile=append");
    run("LINE:Path\n  Point 1 = 0.01, 0.01, 0.01\n  Point 2 = 0.1, 0.01, 0.01\nEND\n");
    const auto blocks = writeBlocks("Location List = Inlet, Path\nVariable List = Pressure");
    // Two locations in each of two cases; the blocks run case by case.
    ASSERT_EQ(blocks.size(), 4u);
    EXPECT_EQ(blocks[0].name, "Inlet in Case duct");
    EXPECT_EQ(blocks[1].name, "Path in Case duct");
    EXPECT_FLOAT_EQ(blocks[0].columns.back().values.at(0), 100);
    EXPECT_FLOAT_EQ(blocks[2].columns.back().values.at(0), 300);
    // Aliases pair with Location List by position, so Weg is Path and Ein is Inlet. The blocks
    // still start with the inlet. In the case name, the & has turned into a blank.
    const auto renamed = writeBlocks("Location List = Path, Inlet\nExport Location Aliases = Weg, Ein");
    EXPECT_EQ(renamed[0].name, "Ein in Case duct");
    EXPECT_EQ(renamed[3].name, "Weg in Case p l<ate");

    const std::string summary = write("Export Type = Case Summary");
    EXPECT_CONTAINS(summary, "p&amp;l&lt;ate.res\">\n  <DOMAIN name=\"Channel\">\n    <BOUNDARY name=\"Inlet\">\n"
                             "      <AREA units=\"m^2\">0.002</AREA>");
    EXPECT_CONTAINS(summary, "<BOUNDARY name=\"Inlet\">\n      <AREA units=\"m^2\">1</AREA>");
    EXPECT_CONTAINS(summary, "  <TIMESTEP>\n  </TIMESTEP>");
    EXPECT_CONTAINS(summary, "<TIME units=\"s\" timestep=\"2\">1</TIME>");
}

TEST_F(Export, EachDomainHasItsOwnShareOfABoundary) {
    // Points 1 to 3 in two directions make 2 by 2 unit faces, an area of 4. The cube has one unit
    // face under the same boundary name.
    const Node low = conditions({condition("Wall", "Vertex", {1, 1, 1, 1, 3, 3})});
    const Node face = section("Face", quad4, {2, 2}, {connectivity({1, 2, 4, 3})});
    const Node front = conditions({condition("Wall", "FaceCenter", {2, 2})});
    writeFile(folder + "two.cgns",
              {base("Base", 3, {with(block("Block", 5), {low}), cube({hexahedron(), face, front})})});
    run("> load filename=" + folder + "two.cgns\n");
    const std::string summary = write("Export Type = Case Summary");
    // A sum over both domains would give 5 for each.
    for (const auto& [domain, area] : {std::pair("Block", "4"), {"Cube", "1"}})
        EXPECT_CONTAINS(summary, std::string("<DOMAIN name=\"") + domain +
                                     "\">\n    <BOUNDARY name=\"Wall\">\n      <AREA units=\"m^2\">" + area +
                                     "</AREA>");
}

TEST_F(Export, StlHasAllFacesOfTheFirstLocation) {
    load("duct.res", writeDuct, "", 200);
    run("SURFACE GROUP:All Around\n  Location List = Inlet, Outlet, Walls\nEND\n");
    // Inlet is listed first, yet the group is written and Inlet is the one reported as left out.
    EXPECT_CONTAINS(write("Export Type = STL\nLocation List = Inlet, All Around\nExport Units System = CGS"),
                    "endfacet\nendsolid All_Around\n");
    EXPECT_TRUE(wasWarned("Inlet"));
    // STL carries no unit here, so the import is told the cm that CGS wrote.
    run("> import type=STL, file units=cm, filename=" + folder + "out\n");
    // Inlet and outlet have 1 each, the four walls 2 each.
    EXPECT_NEAR(evaluate("area()@out"), 10, 1e-4);
}

TEST_F(Export, StlKeepsToAFaceThatBends) {
    // The stream is a temporary that closes at the end of the statement, so the file is complete
    // before the import.
    std::ofstream(folder + "bent.csv")
        << "[Data]\nX [ m ], Y [ m ], Z [ m ]\n0, 0, 1\n1, 0, 0\n2, 0, 1\n2, 1, 1\n1, 1, 0\n0, 1, 1\n\n[Faces]\n"
           "0, 1, 2, 3, 4, 5\n";
    run("> import type=Generic, filename=" + folder + "bent.csv\n");
    write("Export Type = STL\nLocation List = bent");
    run("> import type=STL, file units=m, filename=" + folder + "out\n");
    // The hexagon is folded along the line from corner 1 to corner 4 into two rectangles of 1 by
    // the root of 2. Triangles that cross the fold would give another area.
    EXPECT_NEAR(evaluate("area()@out"), 2 * std::sqrt(2), 1e-5);
}

TEST_F(Export, TellsThatASolidHoldsTheFacesOfTwoCases) {
    load("duct.res", writeDuct, "", 64);
    makeObliquePlane();
    const std::string settings = "Export Type = STL\nLocation List = Cut";
    write(settings);
    EXPECT_EQ(warnings, Names());
    load("other.res", writeDuct, ", multifile=append", 64);
    write(settings);
    EXPECT_TRUE(wasWarned("one solid: Case duct, Case other"));
}

TEST_F(Export, ExternalDataAreThermalValuesInSI) {
    load("plate.res", writeHeatedPlate);
    EXPECT_TRUE(isExternalExportOptionAvailable("HTC and Wall Adjacent Temperature"));
    // Heat Flow is asked for twice, and units other than SI; the export goes ahead with one column
    // and SI, and warns of both.
    const std::string text = write("Export Type = External Data\nLocation = Plate\nExport Units System = US Customary\n"
                                   "External Export Data = HTC and Wall Adjacent Temperature, Heat Flow\n"
                                   "Additional Variable List = Heat Flow, Pressure");
    // Starting at 8 skips the line end after [Data], so the text covers two lines, the second
    // being the column names.
    EXPECT_EQ(text.substr(0, text.find('\n', 8)),
              "[Data]\nX [ m ] (X Coordinate), Y [ m ] (Y Coordinate), Z [ m ] (Z Coordinate), Wall Heat Transfer "
              "Coefficient [ W m^-2 K^-1 ] (Heat Transfer Coefficient), Wall Adjacent Temperature [ K ] (Temperature), "
              "Heat Flow [ W ] (Heat Rate), Pressure [ Pa ]");
    EXPECT_CONTAINS(text, ", -5.0000"); // of the 25 W, at a corner with 1000 W/m^2, counted into the wall
    EXPECT_TRUE(wasWarned("Additional Variable Heat Flow"));
    EXPECT_TRUE(wasWarned("US Customary"));
}

TEST_F(Export, FailuresAreExplainedAndLeaveTheOldFile) {
    load("exchanger.res", writeExchanger, "", 100);
    EXPECT_FALSE(isExternalExportOptionAvailable("HTC and Wall Adjacent Temperature"));
    const std::string external = "Export Type = External Data\nLocation = ";
    const std::pair<std::string, std::string> wrongs[] = {
        {"Location List = Nowhere", "Nowhere"},
        {"Location List = Pressure", "wrong type"},
        {"Variable List = Happiness", "'Happiness' does not exist"},
        {"Separator = ;", "quotations"},
        {"Vector Brackets = (", "Vector Brackets"},
        {"Precision = 400", "Precision"},
        {"Export Units System = Furlongs", "Furlongs"},
        {"Export Type = BC Profile\nBC Profile Type = wall", "'wall'"},
        {"Export Type = Case Summary\nCase Summary Format = Text", "'Text'"},
        {"Export Type = VORYN\nVORYN Export Locator = Inlet", "not an VORYN"},
        {"Export Type = VORYN\nVORYN Export Data = Element Joy", "'Element Joy'"},
        {external + "Nowhere", "does not exit"},
        {external + "Tube", "region2d"},
        {external + "Inlet\nAdditional Variable List = Water.Velocity", "scalar-variable"},
        {external + "Wall Side\nExternal Export Data = HTC and Wall Adjacent Temperature", "'Wall Side' instead"}};
    YOLFile::replaceContents(folder + "out", "old");
    for (const auto& [settings, message] : wrongs) {
        // A fresh EXPORT with a good location keeps one wrong setting from causing the next
        // failure.
        ObjectDB::instance()->deleteObject("/EXPORT");
        run("EXPORT:\n  Location List = Inlet\nEND\n");
        EXPECT_CONTAINS(failureOf([&] { write(settings); }), message);
        EXPECT_EQ(read(), "old") << settings;
    }
    run("EXPORT:\n  Export Type = Generic\nEND\n");
    EXPECT_CONTAINS(failureOf([] { run("> export\n"); }), "Overwrite not allowed");
    // Writing to /dev/full fails for lack of space, which tests an error that comes after the
    // settings were accepted.
    EXPECT_CONTAINS(failureOf([] { run("> export overwrite=on, filename=/dev/full\n"); }), "'/dev/full'");
    // No file with this prefix may be left behind by the failures.
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        EXPECT_FALSE(entry.path().filename().string().starts_with(".lumora-"));
}

// The window asks the user about what is missing.
TEST_F(Export, ABatchRunKeepsTheOldFileWhenSomethingIsMissing) {
    load("exchanger.res", writeExchanger, "", 100);
    const std::string profile = "Location List = Inlet\nExport Type = BC Profile\nBC Profile Type = Custom\n"
                                "Variable List = Pressure";
    const std::string old = write(profile);
    Shortfalls::setBatchRun(true);
    EXPECT_CONTAINS(failureOf([&] { write(profile + ", Happiness"); }), "'Happiness' does not exist");
    // The switch is not tied to the fixture and would carry over to later tests.
    Shortfalls::setBatchRun(false);
    EXPECT_EQ(read(), old);
}

TEST_F(Export, AnInterruptLeavesTheOldFile) {
    load("exchanger.res", writeExchanger, "", 100);
    const std::string old = write("Location List = Inlet");
    for (const std::string type : {"Generic", "STL"}) {
        // Makes the export stop with an Interrupt while it lives, and is gone at the end of the
        // round.
        const StoppingUser user;
        // With another precision or type the text would differ, so the comparison below would show
        // a file that was replaced.
        EXPECT_THROW(write("Export Type = " + type + "\nPrecision = 3"), Interrupt) << type;
    }
    EXPECT_EQ(read(), old);
}
