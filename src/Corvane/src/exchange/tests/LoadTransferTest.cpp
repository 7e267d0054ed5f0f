/*
 * Checks that loads from flow results reach the elements and nodes of a structural model with the
 * right size, direction and place. A test loads or writes results, imports a model as the user
 * surface 'Model' on a boundary, and reads the loads back in two ways: as the commands that an
 * export writes, and as expressions evaluated on the model. The wanted numbers come from closed
 * forms or from the same quantity on the wall itself. The objects 'Model' and 'EXPORT' outlive a
 * single call, so settings given to one write() still hold in the next, and importModel() has to
 * come before an export.
 */
#include "Corvane/src/exchange/tests/ExportFixture.h"
#include "Corvane/src/loading/tests/HotWall.h"
#include "Corvane/src/structure/ModelFiles.h"
#include "io/samples/BlockMesh.h"
#include "io/samples/HalfDuct.h"
#include "io/samples/Variables.h"
#include "yol/DataInterfaceCGNS/tests/CgnsBlockGrid.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/XMLDocument.h"

using namespace yol;

// The model has 5 x 2 cells of 40 mm x 50 mm; the first of each row is two triangles.
class LoadTransfer : public ExportFixture {
  protected:
    // The tests below rest on these fields of the plate, which is 0.2 m by 0.1 m: at the third
    // timestep, which is shown after loading, the pressure is 3 * (100 + 500 x) Pa, the shear 2 +
    // 10 y Pa, the heat flux 1000 + 5000 y W/m^2 and the wall temperature 380 + 100 x K. Hence the
    // numbers that come back so often: 450 Pa * 0.02 m^2 = 9 N, and 1250 W/m^2 * 0.02 m^2 = 25 W.
    LoadTransfer() { load("plate.res", resultswriter::writeHeatedPlate, "", 32); }

    void importModel(const std::string& file, const std::string& options = ", boundary=Plate",
                     const std::string& units = "mm") const {
        // The model of an earlier round goes first, so that an import does not start from settings
        // which that round has left in the object.
        ObjectDB::instance()->deleteObject("/USER SURFACE:Model");
        run("> import type=Voryn, object name=Model, file units=" + units + ", midsidenodes=On, filename=" + folder +
            file + options + "\n");
        // Later calls of write() name no model; they rely on the locator that is set here.
        run("EXPORT:\n  Export Type = VORYN\n  VORYN Export Locator = Model\nEND\n");
    }
    // Gives one list of fields for each line that is not empty. Tests pick fields by position:
    // field 1 is the element or node, field 3 the value of a nodal temperature, field 5 the value
    // of an element's load.
    std::vector<Names> writeCommands(const std::string& settings) const {
        std::vector<Names> commands;
        for (const std::string& line : StringUtilities::stringToVector(write(settings), '\n'))
            if (!line.empty())
                commands.push_back(StringUtilities::stringToVector(line, ','));
        return commands;
    }
    // Elements count from 1 with six to a row: two triangles that share the first cell, then four
    // quadrilaterals. Element 9 has row 1 and place 2, so its middle lies 1.5 cells along x and
    // 1.5 rows along y, at (0.06, 0.075) m. The triangles have their centroids at (2/3, 1/3) and
    // (1/3, 2/3) of the first cell.
    static std::array<double, 2> middleOf(const std::string& element) {
        const int row = (std::stoi(element) - 1) / 6, place = (std::stoi(element) - 1) % 6;
        const double x = place < 2 ? (2 - place) / 3.0 : place - 0.5, y = place < 2 ? (1 + place) / 3.0 : 0.5;
        return {0.04 * x, 0.05 * (row + y)};
    }
    // Each call starts again from plate.cdb and overwrites changed.cdb, so the changes of two
    // calls do not add up.
    void writeChanged(const std::string& from, const std::string& to) const {
        YOLFile::replaceContents(folder + "changed.cdb",
                                 StringUtilities::replaceSubstring(read("plate.cdb"), from, to));
    }
};

TEST_F(LoadTransfer, AllLoadsMatchTheClosedFormsFromBothModelFiles) {
    for (const char* file : {"plate.cdb", "plate.xml"}) {
        importModel(file);
        EXPECT_EQ(value("/USER SURFACE:Model", "VORYN Mapping Success Status"), "100 %");
        for (const auto& [kind, shear, pressure] : {std::tuple{"Pressure", 0, 1}, {"Shear", 1, 0}, {"Stress", 1, 1}}) {
            const auto commands = writeCommands("VORYN Export Data = Element " + std::string(kind));
            // Ten cells, of which two are split into triangles, make twelve elements.
            ASSERT_EQ(commands.size(), 12u);
            for (const Names& command : commands) {
                const auto [x, y] = middleOf(command[1]);
                // Field 5 is the size of the load and fields 6 to 8 are its direction, so the
                // products are components in Pa. The middle of element 1 is at x = 0.0267 m, where
                // a pressure of 3 * 113.33 = 340 Pa has to point along -z.
                const double size = std::stod(command.at(5));
                EXPECT_NEAR(size * std::stod(command.at(6)), shear * (2 + 10 * y), 1e-3) << kind;
                EXPECT_NEAR(size * std::stod(command.at(8)), pressure * -3 * (100 + 500 * x), 1e-2) << kind;
            }
        }
        const auto convection = writeCommands("VORYN Export Data = Element Convection");
        // Two commands describe the film of each element: field 4 is 1 for the coefficient and 2
        // for the temperature of the fluid. The fluid is 50 K colder than the wall everywhere, and
        // 50 * (20 + 100 y) is again the heat flux of 1000 + 5000 y.
        ASSERT_EQ(convection.size(), 24u);
        for (const Names& command : convection) {
            const auto [x, y] = middleOf(command[1]);
            EXPECT_NEAR(std::stod(command[5]), command[4] == "1" ? 20 + 100 * y : 330 + 100 * x, 1e-3);
        }
        const auto fluxes = writeCommands("VORYN Export Data = Element Heat Flux");
        ASSERT_EQ(fluxes.size(), 12u);
        for (const Names& command : fluxes)
            EXPECT_NEAR(std::stod(command[5]), 1000 + 5000 * middleOf(command[1])[1], 1e-2);
        const auto temperatures = writeCommands("VORYN Export Data = Node Temperature");
        // The corners are 6 * 3 = 18 nodes, the middles of the horizontal edges 5 * 3 = 15, those
        // of the vertical edges 6 * 2 = 12, and the two diagonals of the split cells add 2.
        // Numbers run in rows of 11, half a cell or 20 mm apart, so the temperature rises by 2 K
        // from one to the next.
        ASSERT_EQ(temperatures.size(), 47u);
        for (const Names& command : temperatures)
            EXPECT_NEAR(std::stod(command[3]), 380 + 2 * ((std::stoi(command[1]) - 20000001) % 11), 1e-3);
        EXPECT_NEAR(evaluate("force_z()@Model"), -9, 9e-3);
        EXPECT_NEAR(evaluate("force_x()@Model"), evaluate("force_x()@Plate"), 5e-5);
    }
    EXPECT_EQ(errors, Names());
}

TEST_F(LoadTransfer, AModelBesideTheBoundaryIsToldOf) {
    importModel("plate.cdb");
    EXPECT_FALSE(wasWarned("its nodes lie on"));
    // The same numbers read as metres make a model of 200 m by 100 m, nearly all of which lies off
    // the plate.
    run("USER SURFACE: Model\n  File Units = m\nEND\n");
    // The warning is looked for after a value of the model has been asked for, since the new unit
    // has to be applied first.
    evaluate("area()@Model");
    EXPECT_TRUE(wasWarned("of its nodes lie on 'Plate', so its loads mean nothing."));
}

TEST_F(LoadTransfer, TimestepsGiveLabelledSetsAndTheCaseStays) {
    importModel("plate.cdb");
    // The case is put on timestep 2, which is neither of the exported ones, so that the force at
    // the end shows whether the export has moved it.
    reader.changeTimestepByCase(2, "Case plate", false);
    write("VORYN Export Data = Element Pressure\nVORYN File Format = Simulation\nVORYN Export Units = kPa\n"
          "TROV Timestep List = 3, 1\nVORYN Timestep List = 30, 10\nPrecision = 4");
    XMLDocument document;
    document.setFile(folder + "out");
    // Looks a load up by its time, so each check covers the label together with the values under
    // it.
    const auto valuesAt = [&](const char* time) {
        return document.getElement(
            {"ExternalLoad", "LoadVariationData", "Load", {"LoadData", {{"time", time}}}, "Data"});
    };
    // Timestep 3 goes under the label 30 and timestep 1 under 10, in the order of the two lists.
    // The first two elements bear 340 and 320 Pa at timestep 3, a third of that at timestep 1, and
    // the unit asked for is kPa.
    EXPECT_TRUE(valuesAt("30").starts_with("0.34 0.32 ")) << valuesAt("30");
    EXPECT_TRUE(valuesAt("10").starts_with("0.1133 0.1067 ")) << valuesAt("10");
    // Twice 150 Pa on 0.02 m^2: the case is still at timestep 2.
    EXPECT_NEAR(evaluate("force_z()@Model"), -6, 6e-3);
    // An empty list takes the labels away, and the other settings stay. The load of timestep 3
    // then has to stand under the time of the flow, 1.5.
    write("VORYN Timestep List =");
    // The export has written the file anew, so the document must be read again.
    document.setFile(folder + "out");
    EXPECT_TRUE(valuesAt("1.5").starts_with("0.34 0.32 ")) << "the flow's time";

    warnings.clear();
    write("VORYN File Format = VORYN");
    // The next line reads the first warning, so there has to be one.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_CONTAINS(warnings[0], "take the place of those before");
    EXPECT_CONTAINS(failureOf([&] { write("VORYN Export Data = Node Temperature\nTROV Timestep List = 7"); }),
                    "Timestep");
    // The pattern takes in the line break, so it meets a zero that ends a line, which in a node's
    // line is z. In millimetres, 900 puts the node 0.9 m above the plate.
    writeChanged("0.0000000000000E+00\n", "9.0000000000000E+02\n"); // far above the plate
    importModel("changed.cdb");
    EXPECT_CONTAINS(failureOf([&] { write("TROV Timestep List = 3, 1"); }), "'Model'");
    // The export failed between two timesteps of its list, and even then the case has to be back
    // where it was.
    EXPECT_EQ(value("/DATA READER/CASE:Case plate", "Current Timestep"), "2");
}

TEST_F(LoadTransfer, TheModelStaysWithItsCaseWhenAnotherIsLoaded) {
    importModel("plate.cdb");
    // The same results are loaded a second time as a case of their own. Each of the two is then
    // set to another timestep, so the force tells which one the model follows: 6 N belong to
    // timestep 2, 3 N would belong to timestep 1.
    run("> load filename=" + folder + "plate.res, multifile=append\n");
    reader.changeTimestepByCase(2, "Case plate", false);
    const std::string other = DataReader::getCurrentCaseList().at(1);
    reader.changeTimestepByCase(1, other, false);
    EXPECT_NEAR(evaluate("force_z()@Model"), -6, 6e-3);
    // The model exists in its own case alone, so asking for it in the other one gives no value.
    EXPECT_EQ(evaluate("force_z()@CASE:" + other + ".Model"), UNDEFINED);
}

// Its pressures grow with the number of the timestep, its temperatures by 10 K.
TEST_F(LoadTransfer, LoadsAreThoseOfTheModelsCaseWhateverIsOpenBesideIt) {
    std::filesystem::copy_file(folder + "plate.res", folder + "another.res");
    run("SURFACE GROUP:Top\n  Location List = Plate\nEND\n");
    // A nodal temperature has its value in field 3, an element's load in field 5. The first
    // command is enough, as the loads of all elements change by the same factor and those of all
    // nodes by the same 10 K.
    const auto getLoad = [&](const std::string& kind) {
        return std::stod(writeCommands("VORYN Export Data = " + kind).front().at(kind == "Node Temperature" ? 3 : 5));
    };
    // The model lies on the boundary itself, on a group of it, or on none. Without a boundary
    // there are no faces to take a pressure from, so that round looks at nodal temperatures
    // instead.
    for (const std::string boundary : {"Plate", "Top", "<<NONE>>"}) {
        SCOPED_TRACE(boundary);
        run("> load timestep=2, case=Case plate\n");
        importModel("plate.cdb", ", boundary=" + boundary);
        const std::string kind = boundary == "<<NONE>>" ? "Node Temperature" : "Element Pressure";
        // Its own case is at timestep 2 and the other at 3. Pressures go with the number of the
        // timestep, so the other case gives 3 / 2 of them; temperatures are 10 K higher.
        const double own = getLoad(kind), ofAnother = kind == "Node Temperature" ? own + 10 : 1.5 * own;
        run("> load filename=" + folder + "another.res, timestep=3, multifile=append\n");
        EXPECT_NEAR(getLoad(kind), own, 1e-5 * own);
        warnings.clear();
        // With its own case gone, the model takes the loads of the one that is left, and says so.
        // When its case comes back, the model has to return to it without a new import.
        run("> unload case=Case plate\n");
        EXPECT_NEAR(getLoad(kind), ofAnother, 1e-5 * own);
        EXPECT_TRUE(wasWarned("'Model' was made for 'Case plate', which is not loaded"));
        run("> load filename=" + folder + "plate.res, timestep=2, multifile=append\n");
        EXPECT_NEAR(getLoad(kind), own, 1e-5 * own);
        // The next round starts again with the model's own case as the only one.
        run("> unload case=Case another\n");
    }
    run("> load filename=" + folder + "another.res, timestep=3, multifile=append\n");
    // A boundary may name its case. Both cases are loaded here, at timesteps 3 and 2, so the two
    // loads must have the ratio 1.5.
    const auto getLoadIn = [&](const std::string& caseName) {
        importModel("plate.cdb", ", boundary=CASE:" + caseName + ".Plate");
        return getLoad("Element Pressure");
    };
    EXPECT_NEAR(getLoadIn("another") / getLoadIn("plate"), 1.5, 1e-5);
    EXPECT_THROW(getLoadIn("third"), data::notFound);
}

// Water and air, each with its own force.
TEST_F(LoadTransfer, LoadsOfOneFluidStayBesideResultsWithSeveral) {
    using namespace resultswriter;
    importModel("plate.cdb");
    // The export is kept as text from before the second case comes, so that the comparison at the
    // end covers each digit.
    const Names alone = StringUtilities::stringToVector(write("VORYN Export Data = Element Stress"), '\n');
    Model model;
    BlockMesh cube;
    cube.position = [](double x, double y, double z) { return Position{x, y, z}; };
    cube.surface = [](BlockMesh::Side, int, int, int) { return "sides"; };
    model.phases = {{"Water"}, {"Air"}};
    model.zones = {cube.makeZone("Tank", {"body"})};
    model.zones[0].phases = {1, 2};
    model.boundaries = {{"Walls", "Tank", "WALL", {"sides"}}};
    // The writer takes the model by move; what the file shall hold has to be set before this line.
    ResultsWriter results(folder + "tank.res", std::move(model));
    results.addTimestep({1});
    results.writeConstant(variables::pressure, 0, 1, {100});
    // The fields of a fluid carry its name as a prefix. Both fluids rest and fill half of the tank
    // each.
    for (const std::string fluid : {"Water.", "Air."}) {
        results.writeConstant({{fluid + "Velocity", 3, "Velocity", {0, 1, -1}}}, 0, 1, {0, 0, 0});
        results.writeConstant({{fluid + "Density", 1, "Density", {1, -3}}}, 0, 1, {1});
        results.writeConstant({{fluid + "Volume Fraction", 1, "Volume Fraction", {}}}, 0, 1, {0.5});
    }
    results.close();
    run("> load filename=" + folder + "tank.res, multifile=append\n");
    // Without this variable the results would not be of the kind meant here, and the comparison
    // below would prove nothing.
    ASSERT_TRUE(DataStorage::instance()->hasVariableObject("Water.Force"));
    EXPECT_EQ(StringUtilities::stringToVector(write("VORYN Export Data = Element Stress"), '\n'), alone);
}

TEST_F(LoadTransfer, ConservativeHeatFlowReachesEvenATinyModel) {
    // Read as microns, the model has 2e-4 m by 1e-4 m, that is 2e-8 m^2 instead of 0.02 m^2. To
    // bring the whole 25 W in, its mean flux has to rise to 1.25e9 W/m^2.
    importModel("plate.cdb", ", boundary=Plate, conserve=On", "micron");
    EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), 25, 0.025);
}

TEST_F(LoadTransfer, ReferenceTemperatureKeepsTheHeatFlux) {
    // The wall has 380 K to 400 K, so the reference of 391 K lies within its range. Where the wall
    // is warmer, a positive coefficient can carry the heat with 391 K. Where it is colder, the
    // coefficient would be negative; there the supplemental 100 W m^-2 K^-1 is written, with
    // another temperature. For 1125 W/m^2 at 386 K this would be 386 - 11.25 = 374.75 K.
    importModel("plate.xml");
    write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = On\n"
          "VORYN Reference Temperature = 391 [K]\nVORYN Supplemental HTC = 100 [W m^-2 K^-1]");
    EXPECT_CONTAINS(read(), ",conv,1,100\n"); // where the wall is colder
    EXPECT_CONTAINS(read(), ",conv,2,391\n");
    EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), 25, 0.025);
    double heat = 0, coefficient = 0; // of the wall, which has 380 K + 100 K/m x, to the fluid
    // Works only as long as the coefficient of an element comes before its temperature: the first
    // is kept until the second arrives, and then both give the heat.
    for (const Names& command : writeCommands("VORYN Export Data = Element Convection")) {
        // A cell of 40 mm by 50 mm has 0.002 m^2, and each triangle half of it.
        const bool isTriangle = (std::stoi(command[1]) - 1) % 6 < 2;
        if (command[4] == "1")
            coefficient = std::stod(command[5]);
        else
            heat += coefficient * (380 + 100 * middleOf(command[1])[0] - std::stod(command[5])) *
                    (isTriangle ? 0.001 : 0.002);
    }
    EXPECT_NEAR(heat, 25, 0.025);
}

TEST_F(LoadTransfer, PlotsShowTheLoads) {
    importModel("plate.cdb");
    run("SURFACE GROUP:Group\n  Location List = Model\nEND\n");
    // The mean of 3 * (100 + 500 x) over the plate is 450 Pa. The group has no loads of its own
    // and must get them from the model in it.
    EXPECT_NEAR(evaluate("areaAve(Pressure)@Group"), 450, 0.1);
    EXPECT_NEAR(evaluate("areaAve(Heat Flux on Model)@Group"), 1250, 0.1);
    EXPECT_NEAR(evaluate("areaAve(Normal Stress on Model Z)@Model"), -450, 0.1);
    // The shear 2 + 10 y is greatest at the edge y = 0.1 m.
    EXPECT_NEAR(evaluate("maxVal(Shear Stress on Model)@Model"), 3, 1e-3);
    run("POINT CLOUD:Dots\n  Location List = Model\nEND\nVECTOR:Arrows\n  Location List = Plate\nEND\n");
    // Normals have the length 1. They are asked for on an object on the plate itself, before and
    // after the timestep changes, as the loads of the model must not disturb them.
    EXPECT_NEAR(evaluate("ave(Normal)@Arrows"), 1, 1e-5);
    reader.changeTimestepByCase(1, "Case plate", false);
    // A third of -450 Pa at the first timestep. The points are scattered over the model, so their
    // mean comes near the mean over the area without meeting it.
    EXPECT_NEAR(evaluate("ave(Stress on Model Z)@Dots"), -150, 10);
    EXPECT_NEAR(evaluate("ave(Normal)@Arrows"), 1, 1e-5);

    // Some of these points lie near the model, though no corner of the plane does: each looks for itself.
    run("PLANE:Across\n  Option = YZ Plane\n  X = 0.1 [m]\nEND\nPOINT CLOUD:Near\n  Location List = Across\nEND\n");
    // The value is taken before the plane itself is asked. After the plane has been, and the
    // points have been made anew, the result has to be exactly the same.
    const double before = evaluate("ave(Node Number on Model)@Near");
    evaluate("ave(Node Number on Model)@Across");
    run("> forceupdate Near\n");
    EXPECT_EQ(evaluate("ave(Node Number on Model)@Near"), before);
}

TEST_F(LoadTransfer, DiagnosticsCollectWholeRecordsOfBothSides) {
    // The name holds an ampersand, which must be escaped in XML. Otherwise the records that name
    // this file could not be parsed below.
    std::filesystem::copy(folder + "plate.xml", folder + "a&b.xml");
    importModel("a&b.xml");
    run("USER SURFACE:Model\n  VORYN Diagnostics File = " + folder + "records.xml\nEND\n");
    // Two exports follow each other, and the records of the first have to be there still after the
    // second.
    write("VORYN Export Data = Element Convection");
    write("VORYN Export Data = Node Temperature");
    XMLDocument document;
    document.setFile(folder + "records.xml");
    for (const char* side : {"TROV-RESULTS", "VORYN-LOAD"}) {
        // The import and the export leave a record each, and each has one part for the flow and
        // one for the model. The mean coefficient is 20 + 100 * 0.05 = 25, and the mean
        // temperature of the plate 380 + 100 * 0.1 = 390 K.
        EXPECT_EQ(document.getElement({"TROV2VORYN", "IMPORT-DIAGNOSTICS", side, {"FORCE", {{"component", "Z"}}}}),
                  "-9");
        EXPECT_EQ(document.getElement({"TROV2VORYN", "EXPORT-DIAGNOSTICS", side, "CONVECTIONFILMCOEFF"}), "25");
    }
    EXPECT_CONTAINS(read("records.xml"), "<TEMPAVERAGE units=\"K\">390</TEMPAVERAGE>");
}

// Whoever opens one from somebody else expects that his files stay as they are.
TEST_F(LoadTransfer, StatesAndAnimationsWriteNoRecords) {
    const std::string records = folder + "records.xml", names = "  VORYN Diagnostics File = " + records + "\n";
    // This model names a file for its records itself, so even a plain import command in a state
    // leads to one.
    YOLFile::replaceContents(folder + "named.xml",
                             StringUtilities::replaceSubstring(read("plate.xml"), "<Target>",
                                                               "<Target><Diagnostic>records.xml</Diagnostic>"));
    importModel("plate.cdb");
    // The state and the animation are saved while the model names its file, so both carry that
    // name with them.
    run("USER SURFACE:Model\n" + names + "END\n> savestate filename=" + folder + "a.cst, mode=overwrite\n" +
        "> animate new=\n> animate new=\n> animate save, filename=" + folder + "a.can\n");
    // A state that is written by hand: it holds an import command in place of a saved object.
    YOLFile::replaceContents(folder + "b.cst", "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n> import type=Voryn, "
                                               "object name=Model, boundary=Plate, filename=" +
                                                   folder + "named.xml\n");
    // Three ways by which a stranger's file brings the name in: a state that replaces everything,
    // an animation that is loaded and played, and a state that is added to what is there.
    for (const std::string& scene :
         {"> readstate mode=overwrite, load=true, filename=" + folder + "a.cst\n",
          "> animate load, filename=" + folder + "a.can\n> animate goto=5\n> animate goto=12\n",
          "> delete Model\n> readstate mode=append, load=false, filename=" + folder + "b.cst\n"}) {
        SCOPED_TRACE(scene);
        // Setting the name above may have written the file. It has to be gone before the scene, or
        // its absence afterwards could not be checked.
        std::filesystem::remove(records);
        warnings.clear();
        run(scene);
        EXPECT_NEAR(evaluate("force_z()@Model"), -9, 9e-3);
        EXPECT_FALSE(YOLFile::exists(records));
        EXPECT_TRUE(wasWarned("records.xml"));
    }
    // A file that is there and holds something else must survive being named by mistake. Once it
    // is away, an update asked for by the user writes the records.
    YOLFile::replaceContents(records, "the user's own\n");
    run("USER SURFACE:Model\n" + names + "END\n"); // a slip of his
    EXPECT_EQ(read("records.xml"), "the user's own\n");
    EXPECT_TRUE(wasWarned("stays as it is"));
    std::filesystem::remove(records);
    run("> forceupdate Model\n");
    EXPECT_CONTAINS(read("records.xml"), "IMPORT-DIAGNOSTICS");
}

TEST_F(LoadTransfer, NodesOfABodyTakeTemperaturesFromTheDomains) {
    // The other element type makes a body of the model, whose nodes are looked up in the volume
    // and not on a wall.
    writeChanged("ET,1,154", "et, 1, 185");
    importModel("changed.cdb", ", boundary=<<NONE>>");
    const auto commands = writeCommands("VORYN Export Data = Node Temperature\nPrecision = 5");
    // Five rows of eleven are all nodes of the file; on the plate above, eight of them belonged to
    // no element's corner or edge.
    ASSERT_EQ(commands.size(), 55u);
    // Node 20000013 is the second of the second row, so x = 0.02 m and the temperature is 380 + 2
    // = 382 K.
    EXPECT_EQ(commands[12], (Names{"bf", "20000013", "temp", "382"}));
    // Without a boundary there are no faces whose stress could be taken, and the message has to
    // name the missing quantity.
    EXPECT_CONTAINS(failureOf([&] { write("VORYN Export Data = Element Stress"); }), "Stress on Model");
}

TEST_F(LoadTransfer, NodesOverTwoDomainsTakeTheNearestFace) {
    load("duct.res", resultswriter::writeDuctVariant, "", 200);
    run("SURFACE GROUP:Around\n  Location List = Upstream Walls, Downstream Walls\nEND\n");
    // The plate ends at 200 mm, and its last nodes move to 1400 mm. The pressure there is 90 + 25
    // * 1.4 = 125 Pa, while the nodes at x = 0 stay at 90 Pa.
    writeChanged("2.0000000000000E+02", "1.4000000000000E+03"); // its last nodes reach into the second domain
    importModel("changed.cdb", ", boundary=Around");
    EXPECT_NEAR(evaluate("minVal(Pressure)@Model"), 90, 1e-3);
    EXPECT_NEAR(evaluate("maxVal(Pressure)@Model"), 90 + 25 * 1.4, 1e-3);
}

// Models of rows of quadrilaterals: place(i, j) gives the nodes.
class LoadsOnOwnSides : public ExportFixture {
  protected:
    using Place = std::array<double, 3>;
    void importModel(const std::string& boundary, int columns, int rows, const std::function<Place(int, int)>& place) {
        // Each import writes model.cdb anew and, unlike the other fixture, keeps an object 'Model'
        // that is there already. Tests that need a new one delete it first. No unit is given, and
        // the places are meant in metres.
        std::string text = "ET,1,154\nNBLOCK,6,SOLID\n(3i9,6e21.13e3)\n";
        // The longest line has 15 numbers of 9 characters, 136 with its line break, so the 200 are
        // enough.
        const auto add = [&](const char* format, auto... values) {
            std::array<char, 200> line{};
            std::snprintf(line.data(), line.size(), format, values...);
            text += line.data();
        };
        for (int j = 0; j <= rows; ++j)
            for (int i = 0; i <= columns; ++i) {
                // Nodes run along i first, with one more to a row than there are elements. With
                // four columns, node 7 is i = 1, j = 1.
                const auto [x, y, z] = place(i, j);
                add("%9d%9d%9d%21.13E%21.13E%21.13E\n", 1 + i + j * (columns + 1), 0, 0, x, y, z);
            }
        text += "N,R5.3,LOC,       -1,\nEBLOCK,19,SOLID\n(19i9)\n";
        for (int j = 0; j < rows; ++j)
            for (int i = 0; i < columns; ++i) {
                const int first = 1 + i + j * (columns + 1);
                // The ninth number is the count of corners and the eleventh that of the element.
                // The corners go from i to i + 1 and then to j + 1, so an element looks along the
                // cross product of the directions of i and j. Tests turn it round by swapping or
                // mirroring these. With four columns, element 6 has the nodes 7, 8, 13 and 12.
                add("%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d%9d\n", 1, 1, 1, 1, 0, 0, 0, 0, 4, 0,
                    1 + i + j * columns, first, first + 1, first + columns + 2, first + columns + 1);
            }
        std::ofstream(folder + "model.cdb") << text << "       -1\n";
        run("> import type=Voryn, object name=Model, filename=" + folder + "model.cdb, boundary=" + boundary + "\n");
        run("EXPORT:\n  Export Type = VORYN\n  VORYN Export Locator = Model\nEND\n");
    }
    // Has a temperature in its cells, and water a pressure, too. `rise`: on each metre downwards.
    static cgnsNodes::Node makeBox(const std::string& name, cgnsNodes::BlockGrid::Index cells, double height,
                                   double kelvin, double rise = 0) {
        cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}, .cells = cells};
        // The highest plane has the given temperature, and it grows downwards by `rise` per metre.
        // With 350 K and 10 K/m, the middle of the first cell is half a metre lower and has 355 K.
        grid.pressure = [=](double, double, double z) { return kelvin + rise * (cells[2] - z); };
        grid.lift = [=](double, double) { return height; };
        cgnsNodes::Node box = grid.makeZones().front();
        box.name = name;
        for (cgnsNodes::Node& part : box.children)
            for (size_t i = 0; i < part.children.size(); ++i)
                if (part.children[i].name == "Pressure") {
                    // The pressure marks a fluid: a box of another name is left with a temperature
                    // alone and counts as metal. The copy comes before the renaming, so it keeps
                    // the name 'Pressure'.
                    if (name == "Water")
                        part.children.push_back(part.children[i]);
                    part.children[i].name = "Temperature";
                    // The copy stands at the end of the same list under the old name. Going on
                    // would find it, copy it again, and for water never come to an end.
                    break;
                }
        return box;
    }
    // A mesh that stands higher at its second timestep, or turned by half a turn about z, with twice the pressures in
    // its cells.
    void writeMovingBox(double way, bool isTurned = false) const {
        using namespace cgnsNodes;
        // At the first timestep the pressure in the cells is 100 + 10 x + 100 z. On the lowest
        // layer of cells this is 170 Pa in the mean, which gives 2720 N on the 16 m^2 of 'Low Z'.
        BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, 4, 4}};
        grid.pressure = [](double x, double, double z) { return 100 + 10 * x + 100 * z; };
        grid.steps = 2;
        Node zone = grid.makeZones()[0];
        // The zone is made again with the lift, and only its coordinates are taken over. The first
        // mesh has been made before, so it stays at its place.
        grid.lift = [=](double, double) { return way; };
        Node later = grid.makeZones()[0].children[1];
        later.name = "Later";
        // Changing the sign of x and of y is the same as half a turn about z.
        for (const size_t axis : {0u, 1u})
            for (double& place : std::get<Reals>(later.children[axis].data))
                place *= isTurned ? -1 : 1;
        zone.children.push_back(later);
        // Names in such a list have 32 characters each, without a separator: 15 + 17 and 5 + 27.
        // The list says which coordinates belong to which timestep.
        for (Node& part : zone.children)
            if (part.label == "ZoneIterativeData_t")
                part.children.push_back(array("GridCoordinatesPointers", "GridCoordinates" + std::string(17, ' ') +
                                                                             "Later" + std::string(27, ' ')));
        const Node times{"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{1, 2})}};
        writeFile(folder + "moving.cgns", {base("Base", 3, {times, zone})});
    }
    // The size of the load on each element.
    std::map<int, double> writeLoads(const std::string& kind) const {
        // An element without a load has no command and is missing from the map, so the size of the
        // map is the number of elements that bear something. It does not suit films, where the
        // second command of an element would overwrite the first.
        std::map<int, double> loads;
        for (const std::string& line : StringUtilities::stringToVector(write("VORYN Export Data = " + kind), '\n'))
            if (const Names fields = StringUtilities::stringToVector(line, ','); fields.size() > 5)
                loads[std::stoi(fields[1])] = std::stod(fields[5]);
        return loads;
    }
};

// The pressure in the duct is 100 Pa + 10 Pa/m x, whether the file has it at vertices or in elements. The model goes
// around an edge of its walls, and on behind the outlet.
TEST_F(LoadsOnOwnSides, PressureIsWholeUpToTheEdgesOfAWallAndEndsThere) {
    for (const auto& [write, cells] :
         {std::pair{&resultswriter::writeDuct, 2}, {&resultswriter::writeElementDuct, 1000}}) {
        load("duct.res", write, "", cells);
        // The duct is 2 m long and the model 3 m, so the last two of the six columns stand free.
        // Across, the rows go along the top z = 1 to the edge y = 1 and then down the side: two
        // rows lie on each wall.
        importModel("Walls", 6, 4, [](int i, int j) {
            return Place{0.5 * i, std::min(1.0, 0.5 * j), std::min(1.0, 2 - 0.5 * j)};
        });
        const std::map<int, double> pressures = writeLoads("Element Pressure"), shears = writeLoads("Element Shear");
        ASSERT_EQ(pressures.size(), 16u);
        // The middle of column 0 is at x = 0.25 m, where the pressure is 102.5 Pa, and each column
        // adds 5 Pa. The value must not fall off in the rows at the edge, nor in the last column
        // before the outlet.
        for (const auto& [element, pressure] : pressures) {
            const int column = (element - 1) % 6;
            EXPECT_LT(column, 4);
            EXPECT_NEAR(pressure, 102.5 + 5 * column, 0.01);
            EXPECT_NEAR(shears.at(element), 0, 1e-3);
        }
        // Each wall has 2 m by 1 m under the model and a mean pressure of 110 Pa. Of the 24
        // elements, 8 lie behind the outlet, which is the third in the warning.
        EXPECT_NEAR(evaluate("force_y()@Model"), 220, 0.01);
        EXPECT_NEAR(evaluate("force_z()@Model"), 220, 0.01);
        EXPECT_TRUE(wasWarned("33.3333 % of the surface elements"));
    }
}

// The model is folded twice over the wall: one of its sheets lies there, and the last one looks the same way beyond.
TEST_F(LoadsOnOwnSides, SheetsBehindTheOneOnTheWallBearNothing) {
    cgnsNodes::writeFile(
        folder + "box.cgns",
        {cgnsNodes::base("Base", 3, cgnsNodes::BlockGrid{.blocks = {1, 1, 1}, .cells = {4, 4, 2}}.makeZones())});
    run("> load filename=" + folder + "box.cgns\n");
    // The rows alternate between sheets and the strips that join them. Sheets lie at z = 2, 2.1
    // and 2.2; the middle one runs back from y = 4 to 0 and so looks down, the others look up. The
    // direction alone cannot tell the first from the last. Only row 0, with the elements 1 to 4,
    // is on the wall.
    importModel("High Z", 4, 5, [](int i, int j) {
        return Place{double(i), j % 4 == 0 || j == 3 ? 0.0 : 4.0, 2 + 0.1 * (j / 2)};
    });
    const std::map<int, double> pressures = writeLoads("Element Pressure");
    for (const auto& [element, pressure] : pressures)
        EXPECT_LE(element, 4);
    EXPECT_EQ(pressures.size(), 4u);
}

// A curved wall, and results with no more than a pressure.
TEST_F(LoadsOnOwnSides, AModelOfTheSameFacesBearsTheSameForceHoweverTheMeshIsCut) {
    const auto lift = [](double x, double y) { return 0.2 * x * x - 0.1 * x * y; };
    std::vector<std::map<int, double>> loads;
    // The cells are the same both times, 4 by 4 by 2, but once in one block and once in four.
    // Borders between blocks must not show in the loads.
    for (const int blocks : {1, 2}) {
        cgnsNodes::BlockGrid grid{.blocks = {blocks, blocks, 1}, .cells = {4 / blocks, 4 / blocks, 2}, .lift = lift};
        cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
        run("> load filename=" + folder + "box.cgns\n");
        importModel("High Z", 4, 4, [&](int i, int j) { return Place{double(i), double(j), 2 + lift(i, j)}; });
        // Torques would show a load that has the right sum but sits on the wrong element.
        for (const std::string quantity : {"force_x()", "force_y()", "force_z()", "torque_x()", "torque_y()"})
            EXPECT_NEAR(evaluate(quantity + "@Model"), evaluate(quantity + "@High Z"), 0.01) << quantity;
        loads.push_back(writeLoads("Element Pressure"));
        ASSERT_EQ(loads.back().size(), 16u);
    }
    for (const auto& [element, pressure] : loads[0])
        EXPECT_NEAR(pressure, loads[1].at(element), 1e-3);
    EXPECT_EQ(errors, Names());
}

// A wall of that name has a fluid below, and metal above.
TEST_F(LoadsOnOwnSides, MetalBesideTheFluidBearsNoPressure) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 2}, .pressure = [](double, double, double) { return 300; }};
    cgnsNodes::Nodes zones = grid.makeZones();
    // The upper block has a temperature and no pressure, which makes it metal. The boundary 'Low
    // X' spans both blocks under one name.
    for (cgnsNodes::Node& part : zones[1].children)
        for (cgnsNodes::Node& field : part.children)
            if (field.name == "Pressure")
                field.name = "Temperature";
    cgnsNodes::writeFile(folder + "metal.cgns", {cgnsNodes::base("Base", 3, zones)});
    run("> load filename=" + folder + "metal.cgns\n");
    // The model is 2 m wide and 4 m high, and the fluid ends at 2 m. So the lower four of its
    // eight elements bear the pressure.
    importModel("Low X", 2, 4, [](int i, int j) { return Place{0, double(i), double(j)}; });
    const std::map<int, double> loads = writeLoads("Element Pressure");
    EXPECT_EQ(loads.size(), 4u);
    EXPECT_NEAR(loads.at(1), 300, 1e-3);
    EXPECT_TRUE(wasWarned("50 % of the surface elements"));
    // The group narrows the wall to its metal part, where a stress has no meaning. The message has
    // to say so, and not that nothing was found.
    run("SURFACE GROUP:Metal\n  Location List = Low X\n  Domain List = Block 2\nEND\n"
        "USER SURFACE:Model\n  Associated Boundary = Metal\nEND\n");
    EXPECT_CONTAINS(failureOf([&] { writeLoads("Element Stress"); }), "'Metal' belongs to a solid");
    // In kilometres the model lies far off any wall, so the message has to point at the unit.
    run("USER SURFACE:Model\n  File Units = km\nEND\n");
    EXPECT_CONTAINS(failureOf([&] { writeLoads("Element Stress"); }), "'File Units'");
    run("USER SURFACE:Model\n  File Units = m\n  Associated Boundary = Low X\nEND\n");
    // With an odd number of rows the middle one straddles the end of the fluid. With three, it
    // goes from 1.33 m to 2.67 m and must bear half. The force stays 300 Pa on 2 m by 2 m, or 1200
    // N.
    for (const int rows : {1, 3, 5, 21}) {
        importModel("Low X", 2, rows, [&](int i, int j) { return Place{0, double(i), 4.0 * j / rows}; });
        EXPECT_NEAR(std::abs(evaluate("force_x()@Model")), 300 * 4, 6) << rows;
        EXPECT_NEAR(evaluate("maxVal(Temperature)@Model"), 300, 1e-3) << rows;
    }
}

// The file knows no heat flux, but the user has told the film: 500 K and 20 W m^-2 K^-1.
TEST_F(LoadsOnOwnSides, AFilmTellsTheHeatForAnyReferenceTemperature) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}};
    cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "box.cgns\n");
    const auto define = [](const std::string& name, const std::string& value) {
        run("USER SCALAR VARIABLE:" + name + "\n  Expression = " + value + "\nEND\n");
    };
    define("Temperature", "350 [K]");
    define("Wall Adjacent Temperature", "500 [K]");
    importModel("Low X", 2, 2, [](int i, int j) { return Place{0, double(i), double(j)}; });
    // A fluid temperature without a coefficient does not give the heat, so no film for another
    // reference can be made yet, and the message names what is missing.
    EXPECT_CONTAINS(failureOf([&] {
                        write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = On\n"
                              "VORYN Reference Temperature = 400 [K]");
                    }),
                    "'Heat Flux'");
    define("Wall Heat Transfer Coefficient", "20 [W m^-2 K^-1]");
    run("USER SURFACE:Model\n  VORYN Diagnostics File = " + folder + "records.xml\n" +
        "  Maintain Conservative Values = On\nEND\n");
    const Names fields = StringUtilities::stringToVector(write("VORYN Export Data = Element Convection"), ',');
    // The heat is 20 * (350 - 500) = -3000 W/m^2. Against 400 K the difference is -50 K and no
    // longer -150 K, so the coefficient becomes 60.
    EXPECT_NEAR(std::stod(fields.at(5)), 60, 1e-3); // as much heat, by a third of the difference
    // On the 4 m^2 of the model this is -12000 W, negative as the heat goes from the fluid into
    // the wall.
    EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), 20 * (350 - 500) * 4, 0.1);
    EXPECT_CONTAINS(read("records.xml"), "CONVECTIONFILMCOEFF");
    EXPECT_FALSE(wasWarned("cannot be made conservative"));
}

// 20 kW/m^2 flow out of metal of 350 K into water. Its cells have 335 K, and the metal lies under half of its floor.
TEST_F(LoadsOnOwnSides, CoefficientsBelongToTheTemperatureOfTheMetal) {
    // The water covers x from 0 to 4 m and the metal x from 0 to 2 m below it. So the first two
    // columns of the model are on the joint, and the other two on bare floor with no neighbour.
    cgnsNodes::writeFile(
        folder + "joint.cgns",
        {cgnsNodes::base("Base", 3, {makeBox("Water", {4, 2, 2}, 0, 335), makeBox("Metal", {2, 2, 2}, -2, 350)})});
    run("> load filename=" + folder + "joint.cgns\n");
    const auto define = [](const std::string& name, const std::string& value) {
        run("USER SCALAR VARIABLE:" + name + "\n  Expression = " + value + "\nEND\n");
    };
    // Both boxes have walls of the same names, so a group with a domain list picks the one that is
    // meant.
    const auto choose = [&](const std::string& wall, const std::string& domain, double height) {
        run("SURFACE GROUP:Side\n  Location List = " + wall + "\n  Domain List = " + domain + "\nEND\n");
        importModel("Side", 4, 2, [=](int i, int j) { return Place{double(i), double(j), height}; });
    };
    // `reference` may bring a further line of settings with it. A plain "On" relies on the 330 K
    // that an earlier export has set. Passing 0 for `beside` says that those elements have no film
    // at all, and then four commands are wanted instead of eight.
    const auto expect = [&](const std::string& reference, double onMetal, double beside) {
        SCOPED_TRACE(reference);
        const std::string film =
            write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = " + reference);
        size_t count = 0;
        for (const std::string& line : StringUtilities::stringToVector(film, '\n'))
            if (const Names fields = StringUtilities::stringToVector(line, ',');
                fields.size() > 5 && fields[4] == "1") {
                const bool isOnMetal = (std::stoi(fields[1]) - 1) % 4 < 2;
                EXPECT_NEAR(std::stod(fields[5]), isOnMetal ? onMetal : beside, 0.1) << fields[1];
                ++count;
            }
        EXPECT_EQ(count, beside > 0 ? 8u : 4u);
    };
    define("HeatFlux", "20000 [W m^-2]");
    choose("Low Z", "Water", 0);
    // On the joint the wall has the 350 K of the metal: 20000 / 20 = 1000. Beside it there is
    // nothing better than the 335 K of the cells: 20000 / 5 = 4000.
    expect("On\nVORYN Reference Temperature = 330 [K]", 1000, 4000);
    EXPECT_NEAR(evaluate("maxVal(Wall Heat Transfer Coefficient on Model)@Model"), 4000, 0.1);
    EXPECT_NEAR(evaluate("minVal(Wall Heat Transfer Coefficient on Model)@Model"), 1000, 0.1);
    // The lid of the water touches no metal, so all its elements use 335 K.
    choose("High Z", "Water", 2);
    expect("On", 4000, 4000);
    // Seen from the metal, the joint must give the same 1000. The other half of the model has no
    // metal under it and bears nothing.
    choose("High Z", "Metal", 0);
    expect("On", 1000, 0);

    // The same heat by a film of the results, which knows no more of the wall.
    run("> delete HeatFlux\n");
    define("Wall Heat Transfer Coefficient", "1000 [W m^-2 K^-1]");
    define("Wall Adjacent Temperature", "330 [K]");
    choose("Low Z", "Water", 0);
    expect("Off", 1000, 1000);
    // The film gives 1000 * (350 - 330) = 20000 W/m^2 on the joint and 1000 * (335 - 330) = 5000
    // beside it. Divided by the distances to 300 K, 50 K and 35 K, these are 400 and about 143.
    expect("On\nVORYN Reference Temperature = 300 [K]", 20000 / 50.0, 5000 / 35.0);
    const std::map<int, double> fluxes = writeLoads("Element Heat Flux");
    // Element 2 is the last on the joint, and element 3 the first beside it.
    EXPECT_NEAR(fluxes.at(2), 20000, 1);
    EXPECT_NEAR(fluxes.at(3), 5000, 1);

    // A formula for the coefficient tells the heat together with the temperature in it.
    define("Wall Heat Transfer Coefficient", "20000 [W m^-2] / (Temperature - Wall Adjacent Temperature)");
    expect("On\nVORYN Reference Temperature = 330 [K]", 1000, 4000);
    EXPECT_NEAR(writeLoads("Element Heat Flux").at(2), 20000, 1);
}

// 20 kW/m^2 flow out of metal into water. The metal has 350 K on its surface and 355 K in its first cells.
TEST_F(LoadsOnOwnSides, HeatIsThatOfTheFluidOnBothSidesOfAJoint) {
    // The solution gets one value for each of the 2 * 2 * 2 cells.
    const auto addFlux = [](cgnsNodes::Node& box, double flux) {
        for (cgnsNodes::Node& part : box.children)
            if (part.label == "FlowSolution_t")
                part.children.push_back(cgnsNodes::array("HeatFlux", cgnsNodes::Reals(8, flux)));
    };
    // Some results write no heat flux for the metal, others write zeros. Neither may hide the heat
    // that the water's side has.
    for (const bool hasMetalZeros : {false, true}) {
        SCOPED_TRACE(hasMetalZeros);
        cgnsNodes::Nodes boxes{makeBox("Water", {2, 2, 2}, 0, 335), makeBox("Metal", {2, 2, 2}, -2, 350, 10)};
        addFlux(boxes[0], 20000);
        if (hasMetalZeros)
            addFlux(boxes[1], 0);
        cgnsNodes::writeFile(folder + "joint.cgns", {cgnsNodes::base("Base", 3, boxes)});
        run("> load filename=" + folder + "joint.cgns\n");
        // Both walls lie in the same plane z = 0, one as the floor of the water and the other as
        // the top of the metal. The answer has to be the same from either side.
        for (const auto& [wall, domain] : {std::pair("Low Z", "Water"), {"High Z", "Metal"}}) {
            run("SURFACE GROUP:Side\n  Location List = " + std::string(wall) + "\n  Domain List = " + domain +
                "\nEND\n");
            importModel("Side", 2, 2, [](int i, int j) { return Place{double(i), double(j), 0}; });
            const Names fields = StringUtilities::stringToVector(
                write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = On\n"
                      "VORYN Reference Temperature = 330 [K]"),
                ',');
            // 20000 / (350 - 330) = 1000. With the 355 K of the metal's first cells it would be
            // 800, and with the 335 K of the water 4000.
            EXPECT_NEAR(std::stod(fields.at(5)), 1000, 0.1) << domain;
            EXPECT_NEAR(evaluate("areaAve(Heat Flux on Model)@Model"), 20000, 1) << domain;
        }
    }
}

// 20 kW/m^2 flow into water from half of the metal below it. Their wall has one name, and results may count the metal's
// heat the other way round.
TEST_F(LoadsOnOwnSides, AWallWithOneNameOnBothSidesBearsTheHeatOfTheFluid) {
    // The side named by `wall` is renamed in both boxes, so that one boundary 'Wall' has faces of
    // the water and of the metal.
    const auto makeSide = [](const std::string& name, int columns, double height, const std::string& wall) {
        cgnsNodes::Node box = makeBox(name, {columns, 2, 2}, height, 350);
        for (cgnsNodes::Node& part : box.children)
            for (cgnsNodes::Node& boundary : part.children)
                if (boundary.name == wall)
                    boundary.name = "Wall";
        return box;
    };
    const auto addFlux = [](cgnsNodes::Node& box, size_t cells, double flux) {
        for (cgnsNodes::Node& part : box.children)
            if (part.label == "FlowSolution_t")
                part.children.push_back(cgnsNodes::array("HeatFlux", cgnsNodes::Reals(cells, flux)));
    };
    const auto importAt = [&](const std::string& boundary, double height) {
        importModel(boundary, 4, 2, [=](int i, int j) { return Place{double(i), double(j), height}; });
        // An object that is imported again may keep its former boundary, so it is set once more by
        // its own option.
        run("USER SURFACE:Model\n  Associated Boundary = " + boundary + "\nEND\n"); // it may be there already
    };
    // Water lies above the first two of the four columns, so the elements 1 and 2 of the first row
    // and 5 and 6 of the second get heat.
    const std::map<int, double> wanted{{1, 20000}, {2, 20000}, {5, 20000}, {6, 20000}};
    // The metal has no heat flux, has zeros, or has the same heat counted the other way. In the
    // last case adding up the sides would cancel it. The order of the zones in the file must not
    // matter either, so both are tried.
    for (const std::optional<double> ofMetal : {std::optional<double>(), {0}, {-20000}})
        for (const bool isMetalFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << ofMetal.value_or(1) << (isMetalFirst ? " metal first" : ""));
            cgnsNodes::Nodes boxes{makeSide("Water", 2, 0, "Low Z"), makeSide("Metal", 4, -2, "High Z")};
            addFlux(boxes[0], 8, 20000);
            if (ofMetal)
                addFlux(boxes[1], 16, *ofMetal);
            if (isMetalFirst)
                std::swap(boxes[0], boxes[1]);
            cgnsNodes::writeFile(folder + "joint.cgns", {cgnsNodes::base("Base", 3, boxes)});
            run("> load filename=" + folder + "joint.cgns\n");
            importAt("Wall", 0);
            EXPECT_EQ(writeLoads("Element Heat Flux"), wanted);
            // One element of 4 m by 2 m covers the whole top of the metal. Half of it is under
            // water, so its mean is half of 20000.
            importModel("Wall", 1, 1, [](int i, int j) { return Place{4.0 * i, 2.0 * j, 0}; });
            EXPECT_NEAR(writeLoads("Element Heat Flux").at(1), 10000, 1) << "half of it under water";
            if (ofMetal == -20000)
                continue; // a film describes the metal's own heat, too
            const std::string film =
                write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature "
                      "= On\nVORYN Reference Temperature = 250 [K]");
            // 20000 / (350 - 250) = 200 on the wet half, and 100 as the mean over the element.
            EXPECT_NEAR(std::stod(StringUtilities::stringToVector(film, ',').at(5)), 100, 2);
        }
    // The metal's 'High Z' was renamed above, so of the two domains only the water still has a
    // wall of that name. The domain without it must do no harm.
    run("SURFACE GROUP:Top\n  Location List = High Z\n  Domain List = Water, Metal\nEND\n"); // only the water has it
    importAt("Top", 2);
    EXPECT_EQ(writeLoads("Element Heat Flux"), wanted);
    // A group of the metal's faces alone leaves out the fluid's, although both lie at the same
    // place. The message tells where the heat has to be taken from.
    run("SURFACE GROUP:Metal Side\n  Location List = Wall\n  Domain List = Metal\nEND\n");
    importAt("Metal Side", 0);
    EXPECT_CONTAINS(failureOf([&] { writeLoads("Element Heat Flux"); }), "from the fluid side");
}

// Under a fluid of 400 K the wall has 350 K, so no coefficient tells the heat that flows into the fluid. Both ways
// together it may be nothing.
TEST_F(LoadsOnOwnSides, HeatFlowsInAndOut) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}};
    cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "box.cgns\nUSER SCALAR VARIABLE:Temperature\n  Expression = 350 [K]\nEND\n");
    for (const double middle : {0.75, 1.0}) {
        // The flux changes its sign at y = `middle`. With 0.75 the two elements have -10 and 30
        // W/m^2, and on 2 m^2 each the sum is 40 W. With 1.0 they have -20 and 20, and the sum is
        // nothing.
        run("USER SCALAR VARIABLE:HeatFlux\n  Expression = 40 [W m^-3] * (Y - " + std::to_string(middle) +
            " [m])\nEND\n");
        importModel("Low X", 1, 2, [](int i, int j) { return Place{0, double(j), 2.0 * i}; });
        // Conserving by a common factor would divide by that sum. So the loads have to stay as
        // they are with and without it, also when the sum is 0.
        for (const std::string settings : {"Off", "On\nVORYN Reference Temperature = 400 [K]"})
            for (const char* conserves : {"Off", "On"}) {
                run(std::string("USER SURFACE:Model\n  Maintain Conservative Values = ") + conserves + "\nEND\n");
                const std::map<int, double> loads =
                    writeLoads("Element Heat Flux\nVORYN Specify Reference Temperature = " + settings);
                EXPECT_NEAR(loads.at(1), 40 * (0.5 - middle), 1e-3) << settings << conserves;
                EXPECT_NEAR(loads.at(2), 40 * (1.5 - middle), 1e-3) << settings << conserves;
                EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), 160 * (1 - middle), 1e-3);
            }
        warnings.clear();
        write("VORYN Export Data = Element Convection");
        // The export still has the reference of 400 K from the last round, which is 50 K above the
        // wall. The element with heat out of the wall cannot have a positive coefficient: 30 of 10
        // + 30 is 75 %, and 20 of 20 + 20 is 50 %.
        EXPECT_TRUE(wasWarned(middle < 1 ? "leave out 75 %" : "leave out 50 %"));
        warnings.clear();
        // With a supplemental coefficient the temperature can be moved to carry that heat, so
        // nothing is left out.
        write("VORYN Supplemental HTC = 5 [W m^-2 K^-1]");
        EXPECT_FALSE(wasWarned("leave out"));
        // Settings stay in the export. Without this the next round would start with the
        // supplement, and its first warning would not come.
        run("EXPORT:\n  VORYN Supplemental HTC = 0 [W m^-2 K^-1]\nEND\n");
    }
}

// The normals in a formula are those of the wall, whichever way the elements look.
TEST_F(LoadsOnOwnSides, FormulasForHeatTakeTheNormalsOfTheWall) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}};
    cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    // The fluid lies at x > 0, so the wall's normal is -x. The formulas then give -100 W/m^2 and
    // 350 K. With the normal turned round they would give 100 and 370.
    run("> load filename=" + folder +
        "box.cgns\n"
        "USER SCALAR VARIABLE:HeatFlux\n  Expression = 100 [W m^-2] * Normal X\nEND\n"
        "USER SCALAR VARIABLE:Temperature\n  Expression = 360 [K] + 10 [K] * Normal X\nEND\n");
    for (const double size : {1.0, 1.25}) // also beyond the wall
        for (const bool looksOut : {true, false}) {
            SCOPED_TRACE(testing::Message() << size << looksOut);
            importModel("Low X", 2, 2, [&](int i, int j) {
                // Swapping y and z turns the elements round: with i along z and j along y they
                // look along -x, otherwise along x.
                return looksOut ? Place{0, size * j, size * i} : Place{0, size * i, size * j};
            });
            EXPECT_NEAR(evaluate("ave(Normal X)@Model"), looksOut ? -1 : 1, 1e-6);
            const Names film = StringUtilities::stringToVector(
                write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = On\n"
                      "VORYN Reference Temperature = 400 [K]"),
                ',');
            // -100 / (350 - 400) = 2, for both ways of looking.
            EXPECT_NEAR(std::stod(film.at(5)), 2, 1e-3);
            EXPECT_NEAR(writeLoads("Element Heat Flux").at(1), -100, 1e-3);
            // The flux acts on the 2 m by 2 m of the wall. The larger model has 6.25 m^2, but what
            // reaches beyond the wall adds nothing.
            EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), -400, 0.1);
            EXPECT_NEAR(evaluate("minVal(Wall Heat Transfer Coefficient on Model)@Model"), 2, 1e-3);
            EXPECT_CONTAINS(write("VORYN Export Data = Node Temperature"), ",1,temp,350");
        }
}

// Under a pressure ten thousand times as high, on faces whose corners lie in no plane: the wall is twisted, from the
// second timestep on the other way.
TEST_F(LoadsOnOwnSides, ShearHoldsNoPressure) {
    using namespace cgnsNodes;
    // The normal changes from place to place. At 100000 Pa, a normal that is wrong by a thousandth
    // of a radian would put 100 Pa into the shear, ten times the shear that is there.
    const auto twist = [](double x, double y) { return 0.02 * x * y; };
    for (const bool isInCells : {false, true}) {
        BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, 4, 2}, .pressure = [](double, double, double) { return 1e5; }};
        grid.steps = 2;
        // With this the solution lies at the vertices, and otherwise in the cells. That is why the
        // fields below have 5 * 5 * 3 = 75 or 4 * 4 * 2 = 32 values.
        if (!isInCells)
            grid.finished = {1};
        grid.lift = [=](double x, double y) { return -twist(x, y); };
        // The mesh of the second timestep comes from the same grid with the opposite lift. The
        // lift is then set back before the zone itself is made, so the order of these steps
        // decides which mesh belongs to which timestep.
        Node later = grid.makeZones()[0].children[1];
        later.name = "Later";
        grid.lift = twist;
        Node zone = grid.makeZones()[0];
        for (Node& part : zone.children)
            if (part.label == "FlowSolution_t")
                for (const char axis : std::string("XYZ"))
                    part.children.push_back(
                        array(std::string("SkinFriction") + axis, Reals(isInCells ? 32 : 75, axis == 'X' ? 10 : 0)));
            else if (part.label == "ZoneIterativeData_t")
                part.children.push_back(array("GridCoordinatesPointers", "GridCoordinates" + std::string(17, ' ') +
                                                                             "Later" + std::string(27, ' ')));
        zone.children.push_back(later);
        const Node times{"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{1, 2})}};
        writeFile(folder + "twisted.cgns", {base("Base", 3, {times, zone})});
        run("> load filename=" + folder + "twisted.cgns, timestep=1\n");
        // Elements that are coarser than the cells, as large, and finer. Coarse ones lie across
        // faces with different normals.
        for (const int columns : {2, 4, 12}) {
            SCOPED_TRACE(testing::Message() << columns << (isInCells ? " in cells" : " at vertices"));
            const double size = 4.0 / columns;
            importModel("High Z", columns, columns, [&](int i, int j) {
                return Place{i * size, j * size, 2 + twist(i * size, j * size)};
            });
            for (const std::string timestep : {"1", "2"}) {
                // Both timesteps are exported while the first is shown, so the faces of the second
                // mesh have to be used for its loads.
                const std::map<int, double> shears = writeLoads("Element Shear\nTROV Timestep List = " + timestep);
                ASSERT_EQ(shears.size(), size_t(columns * columns));
                for (const auto& [element, shear] : shears)
                    EXPECT_NEAR(shear, 10, 0.1) << element << " at " << timestep;
            }
            // The force on 16 m^2 is 1.6 MN, so 50 N is a part in thirty thousand.
            for (const std::string force : {"force_x()", "force_y()", "force_z()"})
                EXPECT_NEAR(evaluate(force + "@Model"), evaluate(force + "@High Z"), 50) << force; // of 1.6 MN
        }
    }
}

// Programs write a block for each part, and leave out zeros at the ends of lines.
TEST_F(LoadTransfer, AllBlocksOfAModelAreRead) {
    const std::string whole = read("plate.cdb");
    // `first` is the beginning of the first element, after the line that opens the block and the
    // line with its format.
    const size_t block = whole.find("EBLOCK"), first = whole.find('\n', whole.find('\n', block) + 1) + 1;
    // Half of the way to the end mark falls anywhere in a line; going on to the next line break
    // keeps the elements whole.
    const size_t middle = whole.find('\n', first + (whole.rfind("-1") - first) / 2) + 1;
    // The first half is closed by an end mark of its own, then the two opening lines are repeated
    // before the second half.
    std::string parts =
        whole.substr(0, middle) + "       -1\n" + whole.substr(block, first - block) + whole.substr(middle);
    // Each round takes one zero off the ends of lines. Three are needed for the node at the
    // origin, whose coordinates are all zero, and a line that ends in another number is left
    // alone.
    for (const char* zeros : {"  0.0000000000000E+00\n", "  0.0000000000000E+00\n", "  0.0000000000000E+00\n"})
        parts = StringUtilities::replaceSubstring(parts, zeros, "\n");
    std::ofstream(folder + "parts.cdb") << parts;
    const StructuralModel one = readVorynFile(folder + "plate.cdb", "mm", true),
                          two = readVorynFile(folder + "parts.cdb", "mm", true);
    EXPECT_EQ(one.quadrilaterals.elementNumbers, two.quadrilaterals.elementNumbers);
    EXPECT_EQ(one.triangles.elementNumbers, two.triangles.elementNumbers);
    EXPECT_TRUE(std::ranges::equal(one.vertices, two.vertices));
}

TEST_F(LoadTransfer, DamagedModelFilesAreNamed) {
    const auto failureToRead = [&](const std::string& name) {
        return failureOf([&] { readVorynFile(folder + name, "mm", true); });
    };
    for (const std::string ending : {".cdb", ".xml"}) {
        const std::string whole = read("plate" + ending);
        // Cuts the file every 37 characters, and near its end at each one, where the end marks and
        // closing tags stand. The longest piece lacks two characters, so a file that misses no
        // more than its last line break is not among them.
        for (size_t size = 0; size + 1 < whole.size(); size += size + 40 < whole.size() ? 37 : 1) {
            std::ofstream(folder + "cut" + ending) << whole.substr(0, size);
            EXPECT_CONTAINS(failureToRead("cut" + ending), "cut" + ending) << size;
        }
    }
    // The node is renumbered where it is defined, and the elements still ask for the old number.
    writeChanged("\n 20000003        0", "\n 30000003        0");
    EXPECT_CONTAINS(failureToRead("changed.cdb"), "node 20000003");
    // An element type without its number. The line is named, since the text gives nothing else to
    // point at.
    writeChanged("ET,1,154", "ET,1");
    EXPECT_CONTAINS(failureToRead("changed.cdb"), "Line 2");
    // Two corners of the first triangle fall together, which leaves it no area. It is dropped with
    // a warning, and the others keep their numbers: 2 from the first row, 7 and 8 from the second.
    writeChanged("20000001 20000003 20000025", "20000001 20000025 20000025");
    EXPECT_EQ(readVorynFile(folder + "changed.cdb", "mm", false).triangles.elementNumbers, (std::vector{2, 7, 8}));
    EXPECT_TRUE(wasWarned("element 1."));
}

// However the elements lie on the plate: they may be few or many, and reach beyond it on some sides.
TEST_F(LoadsOnOwnSides, AModelBearsWhatItsWallBears) {
    load("plate.res", resultswriter::writeHeatedPlate, "", 32);
    // The first model fits the size of the plate with few elements, the second is a single one,
    // and the third is finer with uneven numbers. The last two begin before the plate, and the
    // last reaches over it on all four sides.
    const struct {
        int columns, rows;
        std::array<double, 2> from, to;
    } models[] = {{8, 4, {0, 0}, {0.2, 0.1}},
                  {1, 1, {0, 0}, {0.2, 0.1}},
                  {37, 19, {0, 0}, {0.2, 0.1}},
                  {9, 5, {-0.025, 0}, {0.2, 0.1}},
                  {7, 6, {-0.013, -0.03}, {0.241, 0.121}}};
    for (const auto& [columns, rows, from, to] : models) {
        SCOPED_TRACE(testing::Message() << columns << " x " << rows << " from " << from[0]);
        const double width = (to[0] - from[0]) / columns, height = (to[1] - from[1]) / rows;
        importModel("Plate", columns, rows, [&](int i, int j) {
            return Place{from[0] + i * width, from[1] + j * height, 0};
        });
        for (const std::string quantity : {"force_x()", "force_z()", "torque_x()", "torque_y()", "torque_z()"}) {
            const double wanted = evaluate(quantity + "@Plate");
            EXPECT_NEAR(evaluate(quantity + "@Model"), wanted, 0.01 * std::abs(wanted)) << quantity;
        }
        // Means go over the part that lies on the wall: 25 W on the 0.02 m^2 of the plate are 1250
        // W/m^2. Spread over the 0.0225 m^2 of the fourth model they would be 1111. The area
        // itself stays that of the whole model.
        for (const auto& [quantity, wanted] : {std::pair{"areaInt(Heat Flux on Model)@Model", 25.0},
                                               {"areaAve(Heat Flux on Model)@Model", 1250},
                                               {"sum(Heat Flux on Model * Area)@Model", 25},
                                               {"areaInt(Normal Stress on Model Z)@Model", -9},
                                               {"areaAve(Pressure)@Model", 450},
                                               {"abs(areaInt_z(Pressure)@Model)", 9},
                                               {"area()@Model", (to[0] - from[0]) * (to[1] - from[1])}})
            EXPECT_NEAR(evaluate(quantity), wanted, 0.005 * std::abs(wanted)) << quantity;
        // In the group, model and plate bear 9 N each. The clip cuts at half of the length, and as
        // the heat flux changes with y alone, half of the 25 W is left on either side.
        run("SURFACE GROUP:Both\n  Location List = Model, Plate\nEND\nISO CLIP:Half\n  Location List = Model\n"
            "  ISO CLIP LIMITER:A\n    Variable = X\n    Value = 0.1 [m]\n  END\nEND\n");
        EXPECT_NEAR(evaluate("areaInt(Pressure)@Both"), 18, 0.5);
        EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Half"), 12.5, 0.5);
        for (const auto& [kind, wanted] : {std::pair{"Element Pressure", 9.0}, {"Element Heat Flux", 25.0}}) {
            double sum = 0;
            // The exported numbers go to a program that multiplies them with the whole area of
            // each element. So an element that lies partly off the wall must have a load that is
            // smaller in proportion.
            for (const auto& [element, load] : writeLoads(kind))
                sum += load * width * height;
            EXPECT_NEAR(sum, wanted, 0.005 * wanted) << kind;
        }
    }
}

// The pressure on a facade falls with its height. The rows of elements may be lower or higher than those of the cells,
// which are 1 m high, and begin anywhere.
TEST_F(LoadsOnOwnSides, EachRowOfElementsBearsThePressureAtItsHeight) {
    constexpr int height = 12;
    const auto pressureAt = [](double y) { return 480 - 30 * y; };
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, height, 1}};
    grid.pressure = [=](double, double y, double) { return pressureAt(y); };
    cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "box.cgns\n");
    // Sizes below, at and above the 1 m of the cells. With 2.7 m an element covers nearly three of
    // them, and the start at 0.3 m shifts the borders against each other.
    for (const double size : {0.5, 1.0, 1.3, 2.7})
        for (const double start : {0.0, 0.3}) {
            SCOPED_TRACE(testing::Message() << size << " m from " << start);
            // Rounding down keeps the whole model on the wall, so that all elements bear a load.
            const int columns = int(4 / size), rows = int((height - start) / size);
            importModel("High Z", columns, rows, [&](int i, int j) { return Place{i * size, start + j * size, 1}; });
            const std::map<int, double> loads = writeLoads("Element Pressure");
            ASSERT_EQ(loads.size(), size_t(columns * rows));
            for (const auto& [element, load] : loads) {
                // The pressure is linear, so the mean of an element is the value at its middle.
                // With 1.3 m from 0.3 m there are three columns, and element 4 begins the second
                // row: its middle is at 2.25 m, where the pressure is 412.5 Pa.
                const double wanted = pressureAt(start + ((element - 1) / columns + 0.5) * size);
                EXPECT_NEAR(load, wanted, 0.02 * wanted) << element;
            }
        }
}

// Only the first of eight columns of cells, each 1 m wide, is under pressure.
TEST_F(LoadsOnOwnSides, AnElementBearsWhatItCoversOfEachCell) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}, .cells = {8, 2, 1}};
    // Takes the place of a cell's middle, so the first column, at 0.5 m, is the one below 1.
    grid.pressure = [](double x, double, double) { return x < 1 ? 100.0 : 0.0; };
    cgnsNodes::writeFile(folder + "box.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "box.cgns\n");
    for (const int columns : {7, 8, 9, 11, 15, 18}) {
        SCOPED_TRACE(columns);
        const double width = 8.0 / columns;
        importModel("High Z", columns, 2, [&](int i, int j) { return Place{i * width, double(j), 1}; });
        for (const auto& [element, pressure] : writeLoads("Element Pressure")) {
            // The share of the element that lies before x = 1 m. With 11 columns of 0.727 m the
            // first lies there wholly, the second for 0.273 m, which gives 37.5 Pa. A value picked
            // at the middle of the element would be 0 there.
            const double from = (element - 1) % columns * width;
            EXPECT_NEAR(pressure, 100 * std::clamp((1 - from) / width, 0.0, 1.0), 4) << element;
        }
    }
}

// The plate is the top of a solid, whose model goes on around an edge and along the bottom.
TEST_F(LoadsOnOwnSides, TheBackOfASolidBearsNothing) {
    load("plate.res", resultswriter::writeHeatedPlate, "", 32);
    constexpr int columns = 5, rows = 3;
    // The thinnest solid has its bottom 0.2 mm from the wall, far less than an element is wide, so
    // nearness alone must be judged finely.
    for (const double thickness : {0.0002, 0.004, 0.05})
        for (const bool looksUp : {true, false}) {
            SCOPED_TRACE(testing::Message() << thickness << (looksUp ? " up" : " down"));
            // The rows go over the top from y = 0 to 0.1, down the edge as one row, and back along
            // the bottom. Mirrored in x, the top looks down and the bottom up, and still the top
            // has to bear the loads.
            importModel("Plate", columns, 2 * rows + 1, [&](int i, int j) {
                const double x = 0.2 / columns * (looksUp ? i : columns - i);
                return Place{x, 0.1 / rows * std::min(j, 2 * rows + 1 - j), j > rows ? -thickness : 0};
            });
            for (const std::string quantity : {"force_x()", "force_z()", "torque_x()", "torque_y()"}) {
                const double wanted = evaluate(quantity + "@Plate");
                EXPECT_NEAR(evaluate(quantity + "@Model"), wanted, 0.01 * std::abs(wanted)) << quantity;
            }
            // Three rows of five lie on top. The edge and the bottom must have no command at all,
            // not even one of zero.
            EXPECT_EQ(writeLoads("Element Pressure").size(), size_t(columns * rows));
            EXPECT_NEAR(evaluate("areaInt(Heat Flux on Model)@Model"), 25, 0.25);
            EXPECT_NEAR(evaluate("areaAve(Pressure)@Model"), 450, 4.5);
        }
}

// A wing of an elliptic section, in a pressure that rises by 300 Pa/m along x and 2000 Pa/m along z. In the model, a
// single element may be its nose, and it may have a cavity, which bears nothing.
TEST_F(LoadsOnOwnSides, ACoarseModelOfAWingBearsItsNoseToo) {
    using namespace cgnsNodes;
    constexpr int around = 64, layers = 4;
    constexpr double halfThickness = 0.06, pi = std::numbers::pi;
    Nodes places = lattice(around + 1, layers, 2);
    Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data),
          &z = std::get<Reals>(places[2].data), pressure;
    // The lattice gives whole numbers: x counts around the wing, y the layers away from it and z
    // the span. `angle` and `away` are read first and z moves into y before it is replaced, as the
    // coordinates are overwritten in place.
    for (size_t i = 0; i < x.size(); ++i) {
        const double angle = 2 * pi * x[i] / around, away = y[i];
        y[i] = z[i];
        x[i] = (1 + away) * std::cos(angle);
        z[i] = (halfThickness + away) * std::sin(angle);
        pressure.push_back(1000 + 300 * x[i] + 2000 * z[i]);
    }
    const Node wing{"Wing", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, around + 1, 1, 2}}}};
    writeFile(folder + "wing.cgns",
              {base("Base", 3,
                    {with(zone("Air", {around + 1, layers, 2, around, layers - 1, 1, 0, 0, 0}, places),
                          {solution("Values", {array("Pressure", pressure)}), {"ZoneBC", "ZoneBC_t", {}, {wing}}})})});
    run("> load filename=" + folder + "wing.cgns\n");
    for (const int columns : {13, 20, 64})
        for (const int way : {1, -1}) {
            SCOPED_TRACE(columns * way);
            // The section of the model is a polygon with its corners on the ellipse, and its area
            // is n / 2 * sin(2 pi / n) * 1 * 0.06. The span is 1 m, so this is the volume too.
            // With 64 columns it is 0.188 m^3. In a pressure that rises evenly, the force is the
            // rise times the volume, against it: -300 * 0.188 = -56 N along x.
            const double volume = 0.5 * columns * std::sin(2 * pi / columns) * halfThickness;
            const auto expectForce = [&] {
                EXPECT_NEAR(evaluate("force_x()@Model"), -300 * volume, 1);
                EXPECT_NEAR(evaluate("force_z()@Model"), -2000 * volume, 0.05 * 2000 * volume);
            };
            const auto importWing = [&](int rows, double wall) {
                importModel("Wing", columns, rows, [&](int i, int j) {
                    // Rows up to j = 2 are the outer skin, and those beyond it go back along the
                    // inner one. `way` runs around the other way and so turns all elements round.
                    const double angle = way * 2 * pi * i / columns, inwards = j > 2 ? wall : 0;
                    return Place{(1 - inwards) * std::cos(angle), 0.5 * std::min(j, 5 - j),
                                 (halfThickness - inwards) * std::sin(angle)};
                });
            };
            importWing(2, 0);
            expectForce();
            // The parts of the pressure that rise with x and z cancel out around the wing, and
            // leave 1000 Pa on the whole area. It would be less if the elements at the nose were
            // left bare.
            EXPECT_NEAR(evaluate("areaInt(Pressure)@Model"), 1000 * evaluate("area()@Model"), 20) << "whole";
            for (const double wall : {0.005, 0.04}) {
                SCOPED_TRACE(testing::Message() << "hollow, with a wall of " << wall);
                importWing(5, wall);
                expectForce();
            }
        }
}

// Air in front of a disc and below its rim, which meet at a right angle, as one surface. The model is the disc's face;
// it is rounder than the mesh, and may lie before the wall.
TEST_F(LoadsOnOwnSides, InACornerAModelTakesItsOwnWall) {
    using namespace cgnsNodes;
    constexpr double degree = std::numbers::pi / 180;
    const auto turn = [](double angle, double radius, double z) {
        return Place{radius * std::cos(angle * degree), radius * std::sin(angle * degree), z};
    };
    Nodes places = lattice(5, 7, 4);
    Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data),
          &z = std::get<Reals>(places[2].data), pressure, temperature;
    // The lattice becomes a sector of 24 degrees between the radii 0.1 m and 0.25 m, 0.03 m deep.
    // `radius` and `place` are worked out before the coordinates are overwritten.
    for (size_t i = 0; i < x.size(); ++i) {
        const double radius = 0.1 + 0.025 * y[i];
        const Place place = turn(6 * x[i], radius, 0.01 * z[i]);
        x[i] = place[0], y[i] = place[1], z[i] = place[2];
        pressure.push_back(1e5 * (1 + radius));
        temperature.push_back(500 + 1000 * radius);
    }
    // A range goes from its first corner to (5, 7, 4). From row 1 and layer 4 it is the flat face
    // at z = 0.03, and from row 7 and layer 1 the outer rim at the radius 0.25.
    const auto wall = [](const char* name, int row, int layer) {
        return Node{name, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, row, layer, 5, 7, 4}}}};
    };
    const Node walls{"ZoneBC", "ZoneBC_t", {}, {wall("Disc", 1, 4), wall("Rim", 7, 1)}};
    writeFile(
        folder + "disc.cgns",
        {base("Base", 3,
              {with(zone("Air", {5, 7, 4, 4, 6, 3, 0, 0, 0}, places),
                    {solution("Values", {array("Pressure", pressure), array("Temperature", temperature)}), walls})})});
    run("> load filename=" + folder + "disc.cgns\nSURFACE GROUP:Walls\n  Location List = Disc, Rim\nEND\n");
    constexpr int columns = 20, rows = 6;
    for (const double gap : {0.0, 0.0005}) {
        SCOPED_TRACE(gap);
        // Takes half rows as well, so it gives both the nodes and the middles of the elements. The
        // first row has its middle at 0.1125 m, where the pressure is 111250 Pa.
        const auto radiusOf = [](double row) { return 0.1 + 0.15 * row / rows; };
        importModel("Walls", columns, rows,
                    [&](int i, int j) { return turn(24.0 * i / columns, radiusOf(j), 0.03 - gap); });
        const std::map<int, double> loads = writeLoads("Element Pressure");
        ASSERT_EQ(loads.size(), size_t(columns * rows));
        // The wide tolerance still tells the walls apart where it matters: between two rows the
        // pressure differs by 2500 Pa.
        for (const auto& [element, load] : loads) // less where the wall ends in front of a round edge
            EXPECT_NEAR(load, 1e5 * (1 + radiusOf((element - 1) / columns + 0.5)), 2000) << element;
        const Names lines = StringUtilities::stringToVector(write("VORYN Export Data = Node Temperature"), '\n');
        size_t nodes = 0;
        for (const std::string& line : lines)
            if (const Names fields = StringUtilities::stringToVector(line, ','); fields.size() > 3) {
                // A row has 21 nodes, one more than elements, so nodes are divided by another
                // number than elements above.
                const double radius = radiusOf((std::stoi(fields[1]) - 1) / (columns + 1));
                EXPECT_NEAR(std::stod(fields[3]), 500 + 1000 * radius, 2) << line;
                ++nodes;
            }
        EXPECT_EQ(nodes, size_t((columns + 1) * (rows + 1)));
        EXPECT_FALSE(wasWarned("have a temperature"));
    }
}

// The gap opens by 17 degrees between two walls, as one surface. A thin solid below it, with its back, is the model.
TEST_F(LoadsOnOwnSides, TheBackOfASolidBesideAGapBearsNothing) {
    using namespace cgnsNodes;
    constexpr double gap = 0.0005, thickness = 0.0001, length = 0.1;
    Nodes places = lattice(9, 9, 2);
    Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data),
          &z = std::get<Reals>(places[2].data);
    // x has to be scaled before z uses it. The upper wall then lies 0.5 mm above the lower one at
    // x = 0 and 30.5 mm above it at x = 0.1.
    for (size_t i = 0; i < x.size(); ++i) {
        x[i] *= length / 8, y[i] *= length / 8;
        z[i] *= gap + 0.3 * x[i];
    }
    const auto wall = [](const char* name, int layer) {
        return Node{name, "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, layer, 9, 9, layer}}}};
    };
    const Node walls{"ZoneBC", "ZoneBC_t", {}, {wall("Low", 1), wall("High", 2)}};
    writeFile(folder + "gap.cgns",
              {base("Base", 3,
                    {with(zone("Gap", {9, 9, 2, 8, 8, 1, 0, 0, 0}, places),
                          {solution("Values", {array("Pressure", Reals(x.size(), 1000))}), walls})})});
    run("> load filename=" + folder + "gap.cgns\nSURFACE GROUP:Walls\n  Location List = Low, High\nEND\n");
    constexpr int columns = 10, rows = 10;
    // Ten rows on the lower wall, one for the edge, and ten on the back, which is only 0.1 mm
    // further down. At the narrow end the upper wall is 0.5 mm away, so the back may not take that
    // one for its own either.
    importModel("Walls", columns, 2 * rows + 1, [](int i, int j) {
        return Place{length / columns * i, length / rows * std::min(j, 2 * rows + 1 - j), j > rows ? -thickness : 0};
    });
    EXPECT_EQ(writeLoads("Element Pressure").size(), size_t(columns * rows));
    // 1000 Pa on 0.01 m^2. A load on the back, from either of the walls, would change this.
    EXPECT_NEAR(evaluate("force_z()@Model"), -1000 * length * length, 0.01);
}

// A sheet of 1 mm with 100 Pa above and 300 Pa below, flat or bent; both sides are one boundary. Its model has no
// thickness, and may be coarse.
TEST_F(LoadsOnOwnSides, AShellTakesTheSideThatItLooksAt) {
    using namespace cgnsNodes;
    // The bent sheet rises to 0.2 m in the middle, with coarse and with fine cells; the third is
    // flat.
    for (const auto& [bend, cells] : {std::pair{0.05, 8}, {0.05, 32}, {0.0, 8}}) {
        const auto lift = [&](double x) { return bend * x * (4 - x); };
        const int ends = cells + 1;
        Nodes sides;
        for (const bool isAbove : {false, true}) {
            Nodes places = lattice(ends, 3, 2);
            Reals &x = std::get<Reals>(places[0].data), &z = std::get<Reals>(places[2].data);
            // x is scaled first, as the lift needs the true place. On the right, z is still the
            // number of the layer: layer 0 lies half a millimetre from the middle of the sheet,
            // and layer 1 a metre further out.
            for (size_t i = 0; i < x.size(); ++i) {
                x[i] *= 4.0 / cells;
                z[i] = lift(x[i]) + (isAbove ? 0.0005 + z[i] : -0.0005 - z[i]);
            }
            const Node sheet{"Sheet", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, ends, 3, 1}}}};
            sides.push_back(with(zone(isAbove ? "Above" : "Below", {ends, 3, 2, cells, 2, 1, 0, 0, 0}, places),
                                 {solution("Values", {array("Pressure", Reals(x.size(), isAbove ? 100 : 300))}),
                                  {"ZoneBC", "ZoneBC_t", {}, {sheet}}}));
        }
        writeFile(folder + "sheet.cgns", {base("Base", 3, sides)});
        run("> load filename=" + folder + "sheet.cgns\n");
        // An element of width w sags by 0.1 * w^2 / 8 below the curve. For 20 columns this is 0.5
        // mm, and for 4 columns 12.5 mm, which is many times the thickness. The nearer side is
        // thus often the wrong one, and the way that the element looks has to decide.
        for (const int columns : {2, 4, 16, 20}) // the elements of the last sag by half the thickness
            for (const bool looksUp : {true, false}) {
                importModel("Sheet", columns, 4, [&](int i, int j) {
                    const double x = 4.0 / columns * (looksUp ? i : columns - i);
                    return Place{x, 0.5 * j, lift(x)};
                });
                const std::map<int, double> loads = writeLoads("Element Pressure");
                ASSERT_EQ(loads.size(), 4u * size_t(columns));
                for (const auto& [element, pressure] : loads)
                    EXPECT_NEAR(pressure, looksUp ? 100 : 300, 0.1) << element << " of " << columns;
                // The sheet covers 4 m by 2 m seen from above, so 100 Pa press down with 800 N and
                // 300 Pa push up with 2400 N, however it is bent.
                EXPECT_NEAR(evaluate("force_z()@Model"), looksUp ? -800 : 2400, 1);
                EXPECT_NEAR(evaluate("ave(Pressure)@Model"), looksUp ? 100 : 300, 1e-3);
                EXPECT_FALSE(wasWarned("look both ways"));
            }
    }
    importModel("Sheet", 4, 4, [](int i, int j) { return Place{1.0 * i, 0.5 * j, 0}; });
    // The first element gets its corners in reverse order and so looks down, among others that
    // look up. It then bears the 300 Pa from below, and the mixture is worth a warning.
    YOLFile::replaceContents(folder + "model.cdb", StringUtilities::replaceSubstring(
                                                       read("model.cdb"), "        1        2        7        6",
                                                       "        1        6        7        2"));
    run("USER SURFACE: Model\n  Input File = " + folder + "model.cdb\nEND\n> forceupdate Model\n");
    EXPECT_NEAR(writeLoads("Element Pressure").at(1), 300, 1e-3);
    EXPECT_TRUE(wasWarned("look both ways"));
}

// Meshes meet at a wall that stands aslant, so that its places are as far apart as numbers are rounded. With a fluid on
// one side only, that counts wherever the model looks; between two fluids, also with metal in between, it takes the
// side that it looks at.
TEST_F(LoadsOnOwnSides, RoundingDecidesNothingBetweenTheSidesOfAWall) {
    using namespace cgnsNodes;
    // Turned by 0.7 radians about two axes and moved off the origin, so that hardly a coordinate
    // is a round number. Points that should coincide then differ in their last digits.
    const auto turn = [](double x, double y, double z) {
        const double c = std::cos(0.7), s = std::sin(0.7), along = c * x - s * z, up = s * x + c * z;
        return Place{7 + c * along - s * y, -4 + s * along + c * y, 2 + up};
    };
    struct Layer { // with the wall at its beginning
        double begin, end;
        int cells;
        double pressure; // 0: metal
    };
    // In the first case there is a fluid above and metal below, so both ways of looking must give
    // the upper pressure. In the second two fluids meet. In the third they are 4 mm apart, with
    // two pieces of metal that meet in between at z = 0. The numbers of cells differ, so the faces
    // of two layers do not match.
    const struct {
        std::vector<Layer> layers;
        double above, below;
    } walls[] = {{{{0, 1, 8, 100}, {0, -1, 6, 0}}, 100, 100},
                 {{{0, 1, 8, 100}, {0, -1, 6, 300}}, 100, 300},
                 {{{0.002, 1, 8, 100}, {0.002, 0, 6, 0}, {-0.002, 0, 5, 0}, {-0.002, -1, 7, 300}}, 100, 300}};
    for (const auto& [layers, above, below] : walls) {
        Nodes zones;
        for (const auto& [begin, end, cells, pressure] : layers) {
            Nodes places = lattice(cells + 1, cells + 1, 2);
            Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data),
                  &z = std::get<Reals>(places[2].data);
            for (size_t i = 0; i < x.size(); ++i) {
                // The place is worked out from the old numbers before they are replaced. The first
                // layer of points lies at `begin`, and the range of the wall below takes just
                // these.
                const Place place = turn(x[i] / cells, y[i] / cells, begin + z[i] * (end - begin));
                x[i] = place[0], y[i] = place[1], z[i] = place[2];
            }
            const Node wall{
                "Wall", "BC_t", "BCWall", {{"PointRange", "IndexRange_t", Ints{1, 1, 1, cells + 1, cells + 1, 1}}}};
            // The 1 is added for both kinds, so metal has a temperature of 1 and not of zero. The
            // wanted pressures below are higher by the same 1.
            const Node values = array(pressure > 0 ? "Pressure" : "Temperature", Reals(x.size(), pressure + 1));
            zones.push_back(with(zone("Layer " + std::to_string(zones.size()),
                                      {cells + 1, cells + 1, 2, cells, cells, 1, 0, 0, 0}, places),
                                 {solution("Values", {values}), {"ZoneBC", "ZoneBC_t", {}, {wall}}}));
        }
        writeFile(folder + "wall.cgns", {base("Base", 3, zones)});
        run("> load filename=" + folder + "wall.cgns\n");
        for (const int columns : {1, 5, 8, 20})
            for (const bool looksUp : {true, false}) {
                SCOPED_TRACE(testing::Message() << layers.size() << " layers, " << below << " Pa below, " << columns
                                                << (looksUp ? " up" : " down"));
                // The model lies at z = 0, which in the third case is the middle of the metal:
                // both fluids are 2 mm away. Mirroring the columns turns the elements round.
                importModel("Wall", columns, 8, [&](int i, int j) {
                    return turn(double(looksUp ? i : columns - i) / columns, j / 8.0, 0);
                });
                const double wanted = (looksUp ? above : below) + 1;
                const std::map<int, double> loads = writeLoads("Element Pressure");
                EXPECT_EQ(loads.size(), 8u * size_t(columns));
                for (const auto& [element, pressure] : loads)
                    EXPECT_NEAR(pressure, wanted, 0.1) << element;
                EXPECT_NEAR(evaluate("ave(Pressure)@Model"), wanted, 1e-3);
            }
    }
}

// Water in a pipe of metal, whose outer skin is bare or lies in air. The flat faces of the meshes are farther from the
// round walls than the metal is thick, and the model fits none of them. Elements look either way.
TEST_F(LoadsOnOwnSides, EachSkinOfAPipeBearsItsOwnPressure) {
    using namespace cgnsNodes;
    // With n flat faces, the middle of a face lies radius * (1 - cos(pi / n)) inside the circle.
    // For the 18 of the metal this is 0.015 m, more than the thinner wall of 0.01 m. So a face of
    // its outer skin can lie further in than the water's wall.
    struct Ring {
        const char* name;
        double inner, outer;
        int columns;
        double pressure; // 0: metal
    };
    const auto makeRing = [](const Ring& ring) {
        const int around = ring.columns + 1;
        Nodes places = lattice(around, 2, 2);
        Reals &x = std::get<Reals>(places[0].data), &y = std::get<Reals>(places[1].data);
        for (size_t i = 0; i < x.size(); ++i) {
            // Angle and radius are read before x and y are overwritten. The last point of a ring
            // falls on the first and closes it.
            const double angle = 2 * std::numbers::pi * x[i] / ring.columns,
                         radius = y[i] == 0 ? ring.inner : ring.outer;
            x[i] = radius * std::cos(angle), y[i] = radius * std::sin(angle);
        }
        const auto wall = [&](const char* side, int row) {
            return Node{ring.name + std::string(side),
                        "BC_t",
                        "BCWall",
                        {{"PointRange", "IndexRange_t", Ints{1, row, 1, around, row, 2}}}};
        };
        // As 1 is added, the water has 1000 Pa and the air 300 Pa; the metal gets a temperature
        // alone.
        const Node values = array(ring.pressure > 0 ? "Pressure" : "Temperature", Reals(x.size(), ring.pressure + 1));
        return with(zone(ring.name, {around, 2, 2, ring.columns, 1, 1, 0, 0, 0}, places),
                    {solution("Values", {values}), {"ZoneBC", "ZoneBC_t", {}, {wall(" In", 1), wall(" Out", 2)}}});
    };
    for (const double thickness : {0.1, 0.01})
        for (const bool hasAir : {false, true}) {
            const double skin = 1 + thickness;
            Nodes rings{makeRing({"Water", 0.5, 1, 40, 999}), makeRing({"Metal", 1, skin, 18, 0})};
            if (hasAir)
                rings.push_back(makeRing({"Air", skin, 2, 24, 299}));
            writeFile(folder + "pipe.cgns", {base("Base", 3, rings)});
            run("> load filename=" + folder +
                "pipe.cgns\nSURFACE GROUP:Walls\n  Location List = Water Out, Metal In, "
                "Metal Out" +
                std::string(hasAir ? ", Air In" : "") + "\nEND\n");
            // The model lies on the inner skin or just within it, or on the outer skin or just
            // outside. The 36 columns match none of the 40, 18 and 24 of the rings, and both ways
            // round are tried, so neither fitting faces nor the way of looking can help.
            for (const double radius : {1.0, 0.999, skin, skin + 0.001})
                for (const int way : {1, -1}) {
                    SCOPED_TRACE(testing::Message() << "metal of " << thickness << (hasAir ? " in air" : "")
                                                    << ", model at " << radius << " looks " << way);
                    constexpr int columns = 36;
                    importModel("Walls", columns, 2, [&](int i, int j) {
                        const double angle = way * 2 * std::numbers::pi * i / columns;
                        return Place{radius * std::cos(angle), radius * std::sin(angle), 0.5 * j};
                    });
                    // The outer skin is bare metal here. The water is as near as the wall is thin,
                    // but its pressure must not reach through, so no element has a load and the
                    // export has to say that.
                    if (radius >= skin && !hasAir) {
                        EXPECT_CONTAINS(failureOf([&] { writeLoads("Element Pressure"); }), "No element");
                        continue;
                    }
                    const std::map<int, double> loads = writeLoads("Element Pressure");
                    EXPECT_EQ(loads.size(), 2u * columns);
                    for (const auto& [element, pressure] : loads)
                        EXPECT_NEAR(pressure, radius < skin ? 1000 : 300, 0.1) << element;
                }
        }
}

// The rotor turns by a radian from step to step. Its loads turn with it, the model stays where it was read.
TEST_F(LoadsOnOwnSides, ARotorsModelHasItsLoadsAtEachTimestep) {
    load("rotor.res", resultswriter::writeTurningAnnulus, ", timestep=0", 2000);
    // The model keeps off the borders of the sector of 30 degrees: it goes from 10 % to 90 % of
    // it, and likewise along z.
    importModel("Rotor Shroud", 4, 4, [](int i, int j) {
        const double angle = M_PI / 6 * (0.1 + 0.2 * i);
        return Place{2 * std::cos(angle), 2 * std::sin(angle), 0.1 + 0.2 * j};
    });
    // Takes the size and the three parts of the direction, four numbers for each element. So the
    // comparison also shows a load that has the right size but has turned with the rotor, while
    // the elements stay where they were.
    const auto writeAt = [&](const std::string& timestep) {
        std::vector<double> numbers;
        for (const std::string& line : StringUtilities::stringToVector(
                 write("VORYN Export Data = Element Stress\nTROV Timestep List = " + timestep), '\n'))
            if (const Names fields = StringUtilities::stringToVector(line, ','); fields.size() > 8)
                for (size_t i = 5; i < 9; ++i)
                    numbers.push_back(std::stod(fields[i]));
        return numbers;
    };
    const std::vector<double> still = writeAt("0");
    ASSERT_EQ(still.size(), 16u * 4);
    EXPECT_NEAR(still[0], 2000, 20);
    for (const std::string timestep : {"1", "3"}) {
        const std::vector<double> turned = writeAt(timestep);
        ASSERT_EQ(turned.size(), still.size()) << timestep;
        for (size_t i = 0; i < still.size(); ++i)
            EXPECT_NEAR(turned[i], still[i], 0.01) << timestep;
    }
}

// As many faces in another order, where the solver has made the mesh anew.
TEST_F(LoadsOnOwnSides, AModelFindsItsWallOnTheMeshOfEachTimestep) {
    using namespace cgnsNodes;
    Nodes parts = {{"Times", "BaseIterativeData_t", Ints{2}, {array("TimeValues", Reals{1, 2})}}};
    std::string names;
    // Both meshes have 8 faces at the top, once 4 by 2 and once 2 by 4. A list of faces kept from
    // one mesh would fit the other in length and still mean other places, so counting faces does
    // not reveal the change.
    for (const int columns : {4, 2}) {
        parts.push_back(BlockGrid{.blocks = {1, 1, 1}, .cells = {columns, 8 / columns, 2}}.makeZones()[0]);
        parts.back().name = "Zone " + std::to_string(columns);
        // The names have 32 characters each, 6 and 26 blanks, and the list gives one zone for each
        // timestep.
        names += parts.back().name + std::string(26, ' ');
    }
    parts[0].children.push_back(array("ZonePointers", names));
    writeFile(folder + "remeshed.cgns", {base("Base", 3, parts)});
    run("> load filename=" + folder + "remeshed.cgns, timestep=2\n");
    importModel("High Z", 2, 2, [](int i, int j) { return Place{double(i), double(j), 2}; });
    const std::map<int, double> shown = writeLoads("Element Pressure");
    ASSERT_EQ(shown.size(), 4u);
    // The loads of timestep 2 are asked for while the mesh of timestep 1 is shown. They have to
    // equal those that were taken when the second mesh was the shown one.
    run("> load timestep=1\n");
    EXPECT_EQ(writeLoads("Element Pressure\nTROV Timestep List = 2"), shown);
}

// The mesh moves upwards by 0.8 m, and all pressures grow. A part that moves with its wall takes its loads along, also
// when its model comes while the mesh stands elsewhere; one that the mesh slides along has those at its place.
TEST_F(LoadsOnOwnSides, AModelGoesWithAWallThatLeavesIt) {
    constexpr double way = 0.8;
    writeMovingBox(way);
    // The model is imported at z = 0 in both rounds. In the second, the mesh already stands at 0.8
    // m, so the place of the model has to be compared with the wall at another timestep than the
    // shown one.
    for (const int shown : {1, 2}) {
        SCOPED_TRACE(shown);
        run("> load filename=" + folder + "moving.cgns, timestep=" + std::to_string(shown) + "\n");
        warnings.clear();
        importModel("Low Z", 4, 4, [](int i, int j) { return Place{double(i), double(j), 0}; });
        // The way back to the first timestep is tried too, as what was found at the second must
        // not stick.
        for (const int timestep : {1, 2, 1}) {
            run("> load timestep=" + std::to_string(timestep) + "\n");
            EXPECT_NEAR(evaluate("force_z()@Model"), evaluate("force_z()@Low Z"), 1) << timestep;
            const std::map<int, double> loads = writeLoads("Element Pressure");
            ASSERT_EQ(loads.size(), 16u) << timestep;
            // The elements 1 and 4 are 3 m apart along x, where the pressure rises by 10 Pa/m, and
            // it doubles at the second timestep.
            EXPECT_NEAR(loads.at(4) - loads.at(1), timestep * 30, 1) << timestep;
        }
        run("> load timestep=2\n> savestate filename=" + folder +
            "moved.cst, mode=overwrite\n> readstate filename=" + folder + "moved.cst, load=true, mode=overwrite\n");
        EXPECT_NEAR(evaluate("force_z()@Model"), evaluate("force_z()@Low Z"), 1) << "at once";
        EXPECT_EQ(warnings, Names());
        ObjectDB::instance()->deleteObject("/USER SURFACE:Model");
        // This wall contains the direction of the movement, so it slides past the model and does
        // not leave it. Element 9 begins the third row, at z from 2 m to 3 m. The mesh below it
        // has moved up by 0.8 m, so it sees a place with 80 Pa less, and all doubled.
        importModel("Low X", 4, 4, [](int i, int j) { return Place{0, double(i), double(j)}; });
        run("> load timestep=1\n");
        const double before = writeLoads("Element Pressure").at(9);
        run("> load timestep=2\n");
        EXPECT_NEAR(writeLoads("Element Pressure").at(9), 2 * (before - 100 * way), 5);
        // The next round has to import the model while another timestep is shown, and must not
        // find what this one knows.
        ObjectDB::instance()->deleteObject("/USER SURFACE:Model");
    }
}

// Cases that come, are shown and go beside its own, and a group of the user's, which is made anew at each timestep.
TEST_F(LoadsOnOwnSides, AModelGoesWithItsWallWhateverChangesAroundIt) {
    writeMovingBox(3);
    std::filesystem::copy_file(folder + "moving.cgns", folder + "other.cgns");
    for (const std::string boundary : {"Low Z", "Bottom"}) {
        SCOPED_TRACE(boundary);
        run("> load filename=" + folder +
            "moving.cgns, timestep=2\nSURFACE GROUP:Bottom\n  Location List = Low Z\nEND\n");
        importModel(boundary, 4, 4, [](int i, int j) { return Place{double(i), double(j), 0}; });
        // The lowest cells have 170 Pa in the mean, which on 16 m^2 is 2720 N, and twice as much
        // at the second timestep.
        const auto expectLoads = [&](int timestep) { EXPECT_NEAR(evaluate("force_z()@Model"), -2720 * timestep, 1); };
        expectLoads(2);
        // The second number is the timestep of the model's own case after the command. What
        // happens to 'Case other' must leave it unchanged: loading it, changing its timestep and
        // unloading it.
        for (const auto& [command, timestep] : {std::pair<std::string, int>{"load timestep=1", 1},
                                                {"load timestep=2", 2},
                                                {"load multifile=append, filename=" + folder + "other.cgns", 2},
                                                {"load timestep=1, case=Case other", 2},
                                                {"load timestep=1, case=Case moving", 1},
                                                {"load timestep=2, case=Case moving", 2},
                                                {"unload case=Case other", 2}}) {
            SCOPED_TRACE(command);
            run("> " + command + "\n");
            expectLoads(timestep);
        }
        ObjectDB::instance()->deleteObject("/USER SURFACE:Model");
    }
    EXPECT_EQ(warnings, Names());
}

// Of a passage that has turned far, the blade lies in the plane of its model again, on the other side of the axis.
TEST_F(LoadsOnOwnSides, AModelGoesWithABladeOnTheOtherSideOfItsAxis) {
    writeMovingBox(0, true);
    run("> load filename=" + folder + "moving.cgns, timestep=2\n");
    // After half a turn the wall is still in the plane y = 0, but on the other side of x = 0. The
    // plane alone would suggest that the model has nothing to follow.
    importModel("Low Y", 4, 4, [](int i, int j) { return Place{double(i), 0, double(j)}; });
    // The wall's force has turned round with it. The model stays as it was read, so its force has
    // the opposite sign.
    EXPECT_NEAR(evaluate("force_y()@Model"), -evaluate("force_y()@Low Y"), 1) << "in the model's own directions";
    EXPECT_EQ(warnings, Names());
}

// A run that blows up leaves such values.
TEST_F(LoadsOnOwnSides, ValuesThatAreNoNumberStayOutOfLoads) {
    using namespace cgnsNodes;
    for (const double broken : {std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()})
        for (const bool isInCells : {true, false}) {
            BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, 4, 2}};
            // Just one value is broken. Of the middles of the cells, 1.5 lies between 0.9 and 1.9,
            // and of the vertices 1.0, both in the lowest layer.
            grid.pressure = [=](double x, double y, double z) {
                return z < 1 && std::abs(x - 1.4) < 0.5 && std::abs(y - 1.4) < 0.5 ? broken : 100;
            };
            if (!isInCells)
                grid.finished = {1};
            writeFile(folder + "broken.cgns", {base("Base", 3, grid.makeZones())});
            run("> load filename=" + folder + "broken.cgns\n");
            importModel("Low Z", 8, 8, [](int i, int j) { return Place{i / 2.0, j / 2.0, 0}; });
            warnings.clear();
            const std::map<int, double> loads = writeLoads("Element Stress");
            // A broken cell of 1 m covers four elements of 0.5 m, and a broken vertex spoils the
            // four around it. Either way 4 of 64 are missing, which are the 6.25 % of the warning,
            // and the others must be as good as before.
            EXPECT_EQ(loads.size(), 60u) << isInCells;
            for (const auto& [element, load] : loads)
                EXPECT_NEAR(load, 100, 0.01) << element;
            EXPECT_TRUE(wasWarned("6.25 % of the surface elements"));
        }
}

// The results hold one of several passages that repeat along x, the model two.
TEST_F(LoadsOnOwnSides, AModelBeyondAPassageNeedsTheNextOne) {
    cgnsNodes::BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, 2, 2}};
    grid.isPeriodic = true;
    cgnsNodes::writeFile(folder + "passage.cgns", {cgnsNodes::base("Base", 3, grid.makeZones())});
    run("> load filename=" + folder + "passage.cgns\n");
    // The passage is 4 m long and the model 8 m, so without a second instance half of the 16
    // elements have no wall.
    importModel("Low Z", 8, 2, [](int i, int j) { return Place{double(i), double(j), 0}; });
    const std::string advice = "raise 'Number of Data Instances' of domain 'Block 1'";
    EXPECT_EQ(writeLoads("Element Pressure").size(), 8u);
    EXPECT_TRUE(wasWarned(advice));
    warnings.clear();
    run("DATA READER:\n  CASE:Case passage\n    DOMAIN:Block 1\n      Number of Data Instances = 2\n    END\n  "
        "END\nEND\n");
    EXPECT_EQ(writeLoads("Element Pressure").size(), 16u);
    EXPECT_FALSE(wasWarned(advice));
}

// A sixth of a wheel, and a model that reaches into the one before it.
TEST_F(LoadsOnOwnSides, AModelBeforeAPassageNeedsTheWholeWheel) {
    using namespace cgnsNodes;
    constexpr double pitch = std::numbers::pi / 3;
    // Bends the 4 m of the passage into 60 degrees, with y as the distance beyond a radius of 2 m.
    const auto bend = [](double x, double y) {
        return std::pair{(2 + y) * std::cos(x * pitch / 4), (2 + y) * std::sin(x * pitch / 4)};
    };
    BlockGrid grid{.blocks = {1, 1, 1}, .cells = {4, 2, 2}};
    grid.isPeriodic = true;
    Nodes zones = grid.makeZones();
    // Goes through all nodes of the zone. Besides the coordinates, the periodic joints must change
    // from a shift along x to a turn about z, or they would not fit the bent mesh.
    const std::function<void(Node&)> turn = [&](Node& node) {
        if (node.label == "GridCoordinates_t") {
            Reals &xs = std::get<Reals>(node.children[0].data), &ys = std::get<Reals>(node.children[1].data);
            // Both new values are ready before either is stored, so y is still worked out from the
            // old x.
            for (size_t i = 0; i < xs.size(); ++i)
                std::tie(xs[i], ys[i]) = bend(xs[i], ys[i]);
        } else if (node.name == "RotationAngle")
            node.data = Reals{0, 0, pitch};
        else if (node.name == "Translation")
            node.data = Reals(3, 0);
        std::ranges::for_each(node.children, turn);
    };
    turn(zones[0]);
    writeFile(folder + "wheel.cgns", {base("Base", 3, zones)});
    run("> load filename=" + folder + "wheel.cgns\n");
    // Starting at -4, the model covers 60 degrees before the passage and then the passage itself.
    importModel("Low Z", 8, 2, [&](int i, int j) {
        const auto [x, y] = bend(i - 4, j);
        return Place{x, y, 0};
    });
    // A second instance is added after the first, on the side where the model is not, so it still
    // bears 8 loads. Only the six of the whole wheel reach the place before the passage. The
    // advice has to offer both numbers, as long as elements are bare.
    for (const auto& [instances, loads] : {std::pair{1, 8u}, {2, 8u}, {6, 16u}}) {
        run("DATA READER:\n  CASE:Case wheel\n    DOMAIN:Block 1\n      Number of Data Instances = " +
            std::to_string(instances) + "\n    END\n  END\nEND\n");
        warnings.clear();
        EXPECT_EQ(writeLoads("Element Pressure").size(), loads) << instances;
        EXPECT_EQ(wasWarned("of domain 'Block 1' to 2, or to 6"), loads < 16) << instances;
    }
}

// Water of 320 K in cells of 1 m under a wall that the solver held at 340 K takes 20 kW/m^2 from it.
TEST_F(LoadsOnOwnSides, AWallHasTheTemperatureThatTheSolverWasTold) {
    using namespace cgnsNodes;
    for (const bool isTold : {true, false}) {
        SCOPED_TRACE(isTold);
        // The temperature rises by 20 K per metre upwards and would be 330 K at the top. The
        // middle of the uppermost cell is half a metre below, so it has 320 K.
        Node water = makeBox("Water", {2, 2, 4}, 0, 330, -20);
        for (Node& part : water.children)
            if (part.label == "ZoneBC_t" && isTold)
                for (Node& wall : part.children)
                    wall.children.push_back({"Given",
                                             "BCDataSet_t",
                                             "BCWallViscousIsothermal",
                                             {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{340})}}}});
        writeFile(folder + "water.cgns", {base("Base", 3, {water})});
        run("> load filename=" + folder +
            "water.cgns\nUSER SCALAR VARIABLE:HeatFlux\n  Expression = 20000 [W m^-2]\nEND\n");
        importModel("High Z", 2, 2, [](int i, int j) { return Place{double(i), double(j), 4}; });
        warnings.clear();
        const Names film = StringUtilities::stringToVector(
            write("VORYN Export Data = Element Convection\nVORYN Specify Reference Temperature = On\n"
                  "VORYN Reference Temperature = 300 [K]"),
            ',');
        // Against the reference of 300 K, the wall's own 340 K give 20000 / 40 = 500, while the
        // 320 K of the cell give 20000 / 20 = 1000. Without the condition nothing better than the
        // cell is known, so the second comes with a warning.
        EXPECT_NEAR(std::stod(film.at(5)), isTold ? 500 : 1000, 0.1);
        EXPECT_EQ(wasWarned("don't fit the bulk temperature"), !isTold);
        const std::string temperatures = write("VORYN Export Data = Node Temperature");
        EXPECT_CONTAINS(temperatures, isTold ? ",1,temp,340" : ",1,temp,320");
        EXPECT_EQ(wasWarned("The nodes get the temperatures of the first cells"), !isTold);
    }
}

// Turbulent water of 500 K and more warms metal that has 350 K on its surface. Their joint has no condition, but tells
// that, and so nobody needs to look for it.
TEST_F(LoadsOnOwnSides, AJointHasTheTemperatureOfTheMetal) {
    using namespace cgnsNodes;
    // The joint is at x = 3. The first cells have their middles half a metre from it: the water
    // 550 K, the metal 345 K. In the metal, 380 - 10 x leads to 350 K at the joint itself.
    Nodes zones = BlockGrid{
        .blocks = {2, 1, 1}, .cells = {3, 2, 2}, .pressure = [](double x, double, double) {
            return x < 3 ? 500 + 20 * x : 380 - 10 * x;
        }}.makeZones();
    for (const size_t side : {0u, 1u})
        for (Node& part : zones[side].children)
            if (part.label == "FlowSolution_t") {
                // The field is renamed before `add` brings in a new 'Pressure'. The water alone
                // gets that one, so the other block counts as metal.
                std::ranges::find(part.children, "Pressure", &Node::name)->name = "Temperature";
                const auto add = [&](const char* field, double value) {
                    part.children.push_back(array(field, Reals(12, value)));
                };
                add("ThermalConductivity", side == 0 ? 0.6 : 10);
                if (side == 0) {
                    add("Pressure", 5);
                    add("TurbulentEnergyKinetic", 4);
                    add("TurbulentDissipation", 6.4);
                }
            }
    writeFile(folder + "joint.cgns", {base("Base", 3, zones)});
    run("> load filename=" + folder + "joint.cgns\n");
    importModel("Block 1 to Block 2", 2, 2, [](int i, int j) { return Place{3, double(i), double(j)}; });
    EXPECT_CONTAINS(write("VORYN Export Data = Node Temperature"), ",1,temp,350");
    EXPECT_FALSE(wasWarned("The nodes get the temperatures of the first cells"));
}

// Its first timestep tells on which faces it lies.
TEST_F(LoadsOnOwnSides, AModelOfAStateHasItsLoadsAtOnceAtALaterTimestep) {
    writeMovingBox(3);
    run("> load filename=" + folder + "moving.cgns, timestep=1\n");
    importModel("Low Z", 4, 4, [](int i, int j) { return Place{double(i), double(j), 0}; });
    // The state is saved at timestep 2, with the wall 3 m away from the model. Reading it starts
    // there, so the model's faces have to be found by the first timestep before its loads can be
    // right.
    run("> load timestep=2\n> savestate filename=" + folder +
        "later.cst\n> readstate mode=overwrite, load=true, filename=" + folder + "later.cst\n");
    // 16 m^2 with 170 Pa in the mean, doubled at the second timestep.
    EXPECT_NEAR(evaluate("force_z()@Model"), -16 * 2 * 170, 1);
    EXPECT_EQ(warnings, Names());
}

// Two walls of one box, in a group and in a family: the solver told each its own temperature, or only the upper one.
TEST_F(LoadsOnOwnSides, EachWallOfAGroupHasTheTemperatureThatTheSolverWasTold) {
    using namespace cgnsNodes;
    const auto tell = [](Node& wall, double kelvin) {
        wall.children.push_back({"Given",
                                 "BCDataSet_t",
                                 "BCWallViscousIsothermal",
                                 {{"DirichletData", "BCData_t", {}, {array("Temperature", Reals{kelvin})}}}});
    };
    for (const bool isLowTold : {true, false}) {
        Node water = makeBox("Water", {2, 2, 4}, 0, 320);
        // Both walls join the family 'Skin', which gives a second way to name them together. The
        // upper one is told 340 K in both rounds, the lower one 360 K in the first round alone.
        for (Node& part : water.children)
            for (Node& wall : part.children)
                if (const bool isHigh = wall.name == "High Z"; isHigh || wall.name == "Low Z") {
                    wall.children.push_back({"FamilyName", "FamilyName_t", "Skin"});
                    if (isHigh || isLowTold)
                        tell(wall, isHigh ? 340 : 360);
                }
        writeFile(folder + "water.cgns", {base("Base", 3, {water})});
        run("> load filename=" + folder + "water.cgns\nSURFACE GROUP:Both\n  Location List = Low Z, High Z\nEND\n");
        for (const char* walls : {"Both", "Skin"})
            for (const auto& [height, kelvin] : {std::pair{4, "340"}, {0, isLowTold ? "360" : "320"}}) {
                importModel(walls, 2, 2, [&](int i, int j) { return Place{double(i), double(j), double(height)}; });
                for (const std::string& line :
                     StringUtilities::stringToVector(write("VORYN Export Data = Node Temperature"), '\n'))
                    EXPECT_TRUE(line.empty() || line.ends_with(kelvin)) << walls << ", " << isLowTold << ": " << line;
            }
    }
}

// The roof of a tower that stands on the ground, in a file of surfaces alone. Wind presses it down.
TEST_F(LoadsOnOwnSides, AFacadeIsPressedFromOutsideWhicheverWayItsFacesLook) {
    using namespace cgnsNodes;
    for (const bool looksOut : {true, false}) {
        // Reversing the whole list also reverses the corners within each face, so all faces then
        // look inwards. The order of the faces changes too, which does no harm as they have the
        // same pressure.
        const auto makeSkin = [&](const char* name, Longs corners) {
            if (!looksOut)
                std::ranges::reverse(corners);
            const auto count = int64_t(corners.size() / 4);
            return with(zone(name, {8, count, 0}, lattice(2, 2, 2)),
                        {section("Faces", 7, {1, count}, {array("ElementConnectivity", corners)}),
                         solution("Values", {location("CellCenter"), array("Pressure", Reals(size_t(count), 100))})});
        };
        writeFile(folder + "tower.cgns", {base("Skin", 2,
                                               {makeSkin("Sides", {1, 2, 6, 5, 2, 4, 8, 6, 4, 3, 7, 8, 3, 1, 5, 7}),
                                                makeSkin("Roof", {5, 6, 8, 7})})});
        run("> load filename=" + folder + "tower.cgns\n");
        warnings.clear();
        importModel("Roof", 2, 2, [](int i, int j) { return Place{i / 2.0, j / 2.0, 1}; });
        // 100 Pa on 1 m^2, downwards in both cases. A file of surfaces alone has no cells that
        // could show on which side the air is.
        EXPECT_NEAR(evaluate("force_z()@Model"), -100, 0.01) << looksOut;
        EXPECT_EQ(wasWarned("no volume beside 'Roof'"), looksOut);
    }
}

// A square bar of 1 m in eight cells, with 100, 200, 300 and 400 Pa on its sides, ten times as much heat, and as many
// kelvin. The results have them in the cells, or on the faces of the bar itself. The model is one side, or goes around
// an edge to the next.
TEST_F(LoadsOnOwnSides, AnEdgeHasTheLoadsOfBothSides) {
    using namespace cgnsNodes;
    // Numbers the 4 by 4 by 2 points from 1, with x fastest, as the lattice has them.
    const auto node = [](int i, int j, int k) { return int64_t(1 + i + 4 * j + 16 * k); };
    const auto makeValues = [](const Reals& pressures) {
        Reals heat;
        for (const double pressure : pressures)
            heat.push_back(10 * pressure);
        return solution("Values", {location("CellCenter"), array("Pressure", pressures),
                                   array("Temperature", pressures), array("HeatFlux", heat)});
    };
    Longs cells, sides;
    // The bar takes the place of the middle one of 3 by 3 columns, so cell 4 is left out and eight
    // remain.
    for (int cell = 0; cell < 9; ++cell)
        if (const int i = cell % 3, j = cell / 3; cell != 4)
            for (const int k : {0, 1})
                for (const auto& [x, y] : {std::pair{i, j}, {i + 1, j}, {i + 1, j + 1}, {i, j + 1}})
                    cells.push_back(node(x, y, k));
    // Each pair gives the two ends of a side of the bar. The order is the one of the values for
    // the faces: 100, 200, 300 and 400 Pa.
    for (const auto& [from, to] : {std::pair{std::pair{1, 1}, std::pair{2, 1}},
                                   {{1, 2}, {1, 1}},
                                   {{2, 1}, {2, 2}},
                                   {{2, 2}, {1, 2}}}) // below, left, right, above
        for (const auto& [end, k] : {std::pair{from, 0}, {from, 1}, {to, 1}, {to, 0}})
            sides.push_back(node(end.first, end.second, k));
    const Node bar = section("Bar", 7, {9, 12}, {array("ElementConnectivity", sides)});
    const Node wall = {"Bar", "BC_t", "BCWall", {location("FaceCenter"), {"PointRange", "IndexRange_t", Ints{9, 12}}}};
    // The cells count row by row without the middle one, so those that touch the sides of the bar
    // are the second, fourth, fifth and seventh. The corner cells have 0; taking anything from
    // them would lower the loads near the edges.
    const Node air = with(zone("Air", {32, 8, 0}, lattice(4, 4, 2)),
                          {section("Cells", 17, {1, 8}, {array("ElementConnectivity", cells)}), bar,
                           Node{"ZoneBC", "ZoneBC_t", {}, {wall}}, makeValues({0, 100, 0, 200, 300, 0, 400, 0})});
    const Node skin =
        with(zone("Bar", {32, 4, 0}, lattice(4, 4, 2)),
             {section("Faces", 7, {1, 4}, {array("ElementConnectivity", sides)}), makeValues({100, 200, 300, 400})});
    // The same bar, once as the wall of a volume and once as a file of nothing but its faces.
    for (const Node& results : {base("Flow", 3, {air}), base("Skin", 2, {skin})}) {
        writeFile(folder + "bar.cgns", {results});
        run("> load filename=" + folder + "bar.cgns\n");
        // The upper side alone. Its rows next to the edges must have the full 400 Pa, and not a
        // mean with the neighbouring sides.
        importModel("Bar", 2, 3, [](int i, int j) { return Place{1 + j / 3.0, 2, i / 2.0}; });
        for (const auto& [kind, each] : {std::pair{"Element Pressure", 400}, {"Element Heat Flux", 4000}}) {
            const std::map<int, double> loads = writeLoads(kind);
            EXPECT_EQ(loads.size(), 6u);
            for (const auto& [element, load] : loads)
                EXPECT_NEAR(load, each, 0.01) << results.name << ": " << kind;
        }
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Model"), 400, 0.01) << results.name;

        // Two rows go along the top to the edge at (2, 2), and two go down the right side. Each
        // side has 1 m^2, so the forces are 300 N and 400 N, and the mean temperature is (400 +
        // 300) / 2 = 350 K.
        importModel("Bar", 2, 4, [](int i, int j) {
            return Place{std::min(2.0, 1 + j / 2.0), 2 - std::max(0.0, j / 2.0 - 1), i / 2.0};
        });
        EXPECT_NEAR(std::abs(evaluate("force_x()@Model")), 300, 0.01) << results.name;
        EXPECT_NEAR(std::abs(evaluate("force_y()@Model")), 400, 0.01) << results.name;
        EXPECT_NEAR(evaluate("areaAve(Temperature)@Model"), 350, 0.01) << results.name;
    }
}

// Not the mean of half a cell beside it, which is shown, unless the user asks for that. 1 kW/m^2 flow into air of 300
// K.
TEST_F(LoadsOnOwnSides, AreThoseOfTheWallItself) {
    writeHotWall(folder + "wall.res");
    run("> load filename=" + folder + "wall.res\n" +
        "USER SCALAR VARIABLE: Wall Adjacent Temperature\n  Expression = 300 [K]\nEND\n"
        "USER SCALAR VARIABLE: Wall Heat Transfer Coefficient\n"
        "  Expression = 1000 [W m^-2] / (Temperature - Wall Adjacent Temperature)\nEND\n");
    importModel("Low X", 2, 2, [](int i, int j) { return Place{0, double(i), double(j)}; });
    EXPECT_CONTAINS(write("VORYN Export Data = Node Temperature"), ",1,temp,400");
    // The conservative value is the mean over the half cell at the wall, 387.5 K, while the wall
    // itself has 400 K. The setting stays in the export.
    EXPECT_CONTAINS(write("Export Variable Type = Conservative"), ",1,temp,387.5");
    // Goes back to the values of the wall before the heat is looked at. With them the coefficient
    // is 1000 / (400 - 300) = 10; with 387.5 K it would be 11.4.
    run("EXPORT:\n  Export Variable Type = Current\nEND\n");
    EXPECT_NEAR(writeLoads("Element Heat Flux").at(1), 1000, 0.1);
    EXPECT_CONTAINS(write("VORYN Export Data = Element Convection"), "sfe,1,1,conv,1,10\n");
    // The other kind of export goes through the same formula, and has to give the same 400 K, 10 W
    // m^-2 K^-1 and 300 K.
    EXPECT_CONTAINS(write("Export Type = External Data\nLocation = Low X\nPrecision = 2\n"
                          "External Export Data = Temperature, HTC and Wall Adjacent Temperature"),
                    ", 4.00e+02, 1.00e+01, 3.00e+02\n");
}
