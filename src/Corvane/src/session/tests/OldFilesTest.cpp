/*
 * Checks that files in the words of earlier releases still work: sessions and states are played
 * against small results files, and the state, values, warnings and errors that come of them are
 * compared with what today's words give. Some tests go through the whole engine by way of play()
 * or stateAfter(), others hand lines straight to the functor that converts them. The tests work
 * inside the fixture's folder as current directory, so file names can stay relative.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "yol/DataInterfaceCGNS/tests/CgnsNodes.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/CommandFile.h"

using namespace yol;
namespace fs = std::filesystem;

namespace {

class OldFiles : public EngineFixture {
  protected:
    // The directory changes first, because the commands that follow name files without a path. The
    // initial state is set before the reset, which is to begin with it.
    OldFiles() {
        fs::current_path(folder);
        reader.setInitialState([] { run(makeInitialObjects()); });
        reader.clearAndReset();
    }
    ~OldFiles() override { fs::current_path(directoryBefore); }

    // Cuts off what stands before "COMMAND FILE:", so that two saved states can be compared as
    // strings. Were these words missing, substr() would throw and the test fail.
    static std::string savedState() {
        run("> savestate filename=saved.cst, mode=overwrite\n");
        const std::string text = YOLStream("saved.cst").getFileAsString();
        return text.substr(text.find("COMMAND FILE:"));
    }
    // Resets first, so that nothing from the file before gets into the comparison. The ending
    // decides the command: a .cst is read as a state, others are played as sessions.
    std::string stateAfter(const std::string& file) {
        reader.clearAndReset();
        run(file.ends_with(".cst") ? "> readstate mode=overwrite, load=true, filename=" + file
                                   : "> readsession filename=" + file);
        return savedState();
    }
    // The error that ends it, if any.
    static std::string play(const std::string& session) {
        // The same file is replaced each time, so a test can play many texts in a row. An empty
        // return means that the session ran to its end, although it may have warned.
        YOLFile::replaceContents("a.cse", session);
        try {
            run("> readsession filename=a.cse\n");
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "";
    }
    // Lines are joined by ";".
    static std::string convert(const std::string& text, bool flag = true) {
        // As ";" ends a line here, a backslash before it makes a line that is continued on the
        // next.
        Names lines = StringUtilities::stringToVector(text, ';');
        PostBackCompatibilityFunctor()(lines, flag);
        return StringUtilities::vectorToString(lines, ';');
    }
    bool hasWarned(const std::string& text) const {
        return std::ranges::any_of(warnings, [&](const std::string& each) { return each.find(text) != each.npos; });
    }

    // Initialised before the constructor's body changes the directory, so it holds the one to
    // which the destructor returns.
    const fs::path directoryBefore = fs::current_path();
    const std::string inlet = "/DATA READER/CASE:Case duct/BOUNDARY:Inlet";
};

} // namespace

// Each old file has a twin with ".today" before its ending, written in current words: stem() takes
// off the last ending only, so "5.7.cse" belongs to "5.7.today.cse" and "11.cst" to
// "11.today.cst". Both must leave the same saved state.
TEST_F(OldFiles, LeaveTheStateOfTheirEqualsInTodaysWords) {
    fs::copy(LUMORA_TEST_DATA "/releases", folder);
    resultswriter::writeDuct("duct.res", 2);
    resultswriter::writePump("pump.res", 8);
    resultswriter::writeSwirl("swirl.res", 100);
    for (const fs::path file : {"5.7.cse", "10.cse", "11.cst", "12.cse", "14.cse", "16.cse", "17.0.cse", "18.0.cse"}) {
        SCOPED_TRACE(file);
        const std::string old = stateAfter(file);
        // The comparison works both ways: 12.cse has to give this warning and the other files must
        // not. It comes before the twin is played, whose warnings would mix with these.
        EXPECT_EQ(hasWarned("deprecated 'Diameter' option"), file == "12.cse");
        EXPECT_FALSE(hasWarned("is not a parameter") || hasWarned("none of the known values") || hasWarned("left out"))
            << testing::PrintToString(warnings);
        EXPECT_EQ(old, stateAfter(file.stem().string() + ".today" + file.extension().string()));
        // Takes the errors out while comparing them, so that those of one file are not blamed on
        // the next.
        EXPECT_EQ(std::exchange(errors, {}), Names());
        warnings.clear();
    }
}

TEST_F(OldFiles, KeepWhatNoRuleIsAbout) {
    // Two lines of Perl. The first ends in a backslash, but the second has its own "!", so they
    // stay apart, and neither the ">" nor the "<" is taken for a command.
    const std::string perl = "! for ($i = 0, $i < 3, $i++) { print \"a > b\", \\;! }";
    const std::string series = "CHART:C;CHART SERIES:S;CHART LINE:L;Chart Line Type = Bars;Chart FFT Line Type = Bars;"
                               "END;END;END";
    // A text and what becomes of it; an empty second string means that it stays as it is. The
    // cases sit close to rules without falling under them, or mix both: "Viewport 1" turns into 2
    // while a plain 3 stays 3, and the continued "Turbo Principal Axis" becomes one line that
    // keeps its comment.
    const std::pair<std::string, std::string> texts[] = {
        {"", ""},
        {"PLANE: P;X = \\;1 [m];END;END;PLANE: Open", ""},
        {"TROV Post Version = 18.2;COORD FRAME: F;END", ""},
        {"Generate 3D Viewer Files = On;TROV Post Version = 11.0;EXPORT:;END", ""},
        {"Colour Variable = Radiation Temerature;A:;Variable = Mean Radiation Temerature;END", ""},
        {series, series + ";>update"},
        {"# why;" + perl +
             ";POINT: P;# inside;Line Width = $width;Turbo Principal Axis = \\;X # axis;END;> print a>b.png",
         "# why;" + perl +
             ";POINT: P;# inside;Line Width = $width;Principal Axis = X # axis;END;>update;>show /POINT:P;> print "
             "a>b.png"},
        {"> setcamera viewport=Viewport 1, camera=+X;> setcamera camera=-Y, viewport=3",
         ">setcamera viewport=2, camera=+X;>setcamera viewport=3, camera=-Y"},
        {"TURBO LINE: L;Turbo Line Mode = Linear;Point Coord System = Cartesian;Visibility = Off;END",
         "TURBO LINE: L;Turbo Line Mode = Two Points Linear;Point Type = XYZ;END;>update;>hide /TURBO LINE:L"},
        {"SCALAR VARIABLE: Wall Shear;END;VIEW: V;Coord Transform = Meridional;Variable = RMS Velocity Y;END",
         "VECTOR VARIABLE:Wall Shear;END;VIEW: V;Coord Transform = 3D Meridional;Variable = RMS Velocity v;END"},
    };
    for (const auto& [text, converted] : texts)
        EXPECT_EQ(convert(text), converted.empty() ? text : converted);
    // Visibility leaves the objects and is gathered behind them: a and c were on and share one
    // show, b was off and gets a hide. Both follow the update, when the objects are there.
    EXPECT_EQ(
        convert("CAMERA: Camera 2;END;A: a;Visibility = On;END;B: b;Visibility = Off;END;C: c;Visibility = On;END",
                false),
        "A: a;END;B: b;END;C: c;END;>update;>show /A:a,/C:c;>hide /B:b");
}

TEST_F(OldFiles, ErrorsNameTheLineOfTheUsersFile) {
    load("duct.res", resultswriter::writeDuct);
    const std::string before =
        "TEXT: T\n  Text String = a \\\n  b\nEND\n# five\nBOUNDARY: Inlet\n  Visibility = On\nEND\n";
    // The second ending has its bad line fifth, hence 9 + 4 = 13; the last begins with an empty
    // line, hence 10.
    const std::pair<const char*, const char*> endings[] = {
        {"> nonsense\n", "line 9:"},
        {"EXPRESSIONS:\nEND\nPLANE: P\n  Tube Diameter = 1\n  what is this\nEND\n", "line 13:"},
        {"CHART LINE: a/b\nEND\nCHART: C\n  Chart Line List = a/b\nEND\n", "line 9:"},
        {"\n! print 1;\n", "line 10:"}};
    for (const auto& [ending, place] : endings) {
        const std::string error = play(before + ending);
        EXPECT_NE(error.find(place), std::string::npos) << error;
    }
    // A camera that does not exist is worth a warning but does not end the session.
    EXPECT_EQ(play("VIEWER:\n  User Camera = Elsewhere\nEND\n"), "");
    EXPECT_TRUE(hasWarned("Expected camera 'Elsewhere' is undefined"));
}

TEST_F(OldFiles, LocationsAreFoundWhereTheyAreNow) {
    load("duct.res", resultswriter::writeDuct);
    // Written at top level, the boundary is still the one inside the case, as its path shows in
    // the next line.
    run("BOUNDARY: Inlet\n  Colour = 1, 0, 0\nEND\n");
    EXPECT_EQ(value(inlet, "Colour"), "1, 0, 0");
    // The same mistake is an error in text that is run directly, but only a warning in the session
    // played after it.
    EXPECT_THROW(run("BOUNDARY: Nowhere\nEND\n"), Error);
    EXPECT_EQ(play("BOUNDARY: Gone\nEND\n> show /BOUNDARY:Lost\n"), "");
    EXPECT_TRUE(hasWarned("Gone") && hasWarned("Lost"));
    // Names that were not found must not leave new boundaries behind at top level.
    EXPECT_EQ(ObjectDB::instance()->getObjectsByType("", "BOUNDARY").size(), 0u);

    load("pump.res", resultswriter::writePump, ", multifile=append");
    const std::string ofPump = "/DATA READER/CASE:Case pump/BOUNDARY:";
    // With two cases loaded, a name may need its path. The first list is already right and stays.
    // In the second, Inlet gets the path of the duct, Piston needs none, and Missing is dropped.
    // In the third the case does not exist, so Piston is found in the pump, which has no Outlet.
    const std::pair<std::string, std::string> lists[] = {
        {"Piston, " + ofPump + "Inlet", "Piston, " + ofPump + "Inlet"},
        {"/BOUNDARY:Inlet, /BOUNDARY:Piston, /BOUNDARY:Missing", inlet + ",Piston"},
        {"/DATA READER/CASE:Case other/BOUNDARY:Piston, " + ofPump + "Outlet", ofPump + "Piston"}};
    for (const auto& [written, found] : lists) {
        EXPECT_EQ(play(commandFileHeader() + "SURFACE GROUP: G\n  Location List = " + written + "\nEND\n"), "");
        EXPECT_EQ(value("/SURFACE GROUP:G", "Location List"), found);
    }
    EXPECT_TRUE(hasWarned("left out: Missing") && hasWarned("left out: Outlet"));

    // A state in today's words has to survive saving and reading unchanged.
    run("SURFACE GROUP: G\n  Location List = Piston, " + ofPump + "Inlet, " + ofPump + "Casing\nEND\n");
    const std::string current = savedState();
    EXPECT_EQ(stateAfter("saved.cst"), current);
    // Without load=true the pump is not there, so its Casing cannot be found yet. It has to stay
    // in the list all the same, or it would be lost when the results are loaded.
    reader.clearAndReset();
    run("> readstate filename=saved.cst\n");
    EXPECT_NE(value("/SURFACE GROUP:G", "Location List").find("Casing"), std::string::npos) << "until results come";
}

// Parts of tensors, and what tells how far values spread, were parts of vectors once.
TEST_F(OldFiles, VariablesAreFoundByTheirNamesOfToday) {
    using namespace cgnsNodes;
    // Each field is constant over the eight points of the cube, with its position in the list as
    // value: VelocityRMSY is the eighth name and so holds 7, which tells below which variable an
    // expression has really read.
    Nodes fields;
    for (const char* const name :
         {"ReynoldsStressXX", "ReynoldsStressXY", "ReynoldsStressXZ", "ReynoldsStressYY", "ReynoldsStressYZ",
          "ReynoldsStressZZ", "VelocityRMSX", "VelocityRMSY", "VelocityRMSZ", "TracerRMSX", "TracerRMSY", "TracerRMSZ"})
        fields.push_back(array(name, Reals(8, double(fields.size()))));
    writeFile(
        "stress.cgns",
        {base("Base", 3,
              {with(zone("Cube", {2, 2, 2, 1, 1, 1, 0, 0, 0}, lattice(2, 2, 2)), {solution("Values", fields)})})});
    run("> load filename=stress.cgns\n");
    // The old names stand where a variable is meant and also where they are mere text: a caption
    // and a table cell without "=" must keep them, while the formula in the cell beside it is
    // converted.
    EXPECT_EQ(
        play(commandFileHeader() +
             "PLANE:P\n  Colour Variable = ReynoldsStressX Y\nEND\n"
             "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      spread = maxVal(VelocityRMS v)@Cube\n    END\n  END\nEND\n"
             "TABLE:T\n  TABLE CELLS:\n    A1 = \"VelocityRMS v\"\n    B1 = \"=maxVal(VelocityRMS v)@Cube\"\n  "
             "END\nEND\n"
             "TEXT:Caption\n  TEXT ITEM:1\n    Text String = VelocityRMS v\n  END\nEND\n"
             "USER VECTOR VARIABLE:TracerRMS\n  X Expression = 1\n  Y Expression = 2\n  Z Expression = 3\nEND\n"
             "POINT:Q\n  Colour Variable = TracerRMS Y\nEND\n"),
        "");
    EXPECT_EQ(value("/PLANE:P", "Colour Variable"), "ReynoldsStressXY");
    EXPECT_EQ(evaluate("spread"), 7);
    EXPECT_TRUE(value("/TABLE:T/TABLE CELLS", "A1").starts_with("\"VelocityRMS v\"")) << "names no variable";
    EXPECT_TRUE(value("/TABLE:T/TABLE CELLS", "B1").starts_with("\"=maxVal(VelocityRMSY)@Cube\""));
    EXPECT_EQ(value("/TEXT:Caption/TEXT ITEM:1", "Text String"), "VelocityRMS v");
    // The file has a TracerRMSY that the old name would otherwise fit, but the session defines a
    // vector TracerRMS, and its component goes first.
    EXPECT_EQ(value("/POINT:Q", "Colour Variable"), "TracerRMS Y") << "of the user's own vector";
}

// Once the vector had the name of the number beside it.
TEST_F(OldFiles, VectorsBesideANumberOfTheirNameAreFound) {
    using namespace cgnsNodes;
    Nodes fields;
    for (const char* const name : {"HeatFlux", "HeatFluxX", "HeatFluxY", "HeatFluxZ"})
        fields.push_back(array(name, Reals(8, double(fields.size()))));
    writeFile(
        "flux.cgns",
        {base("Base", 3,
              {with(zone("Cube", {2, 2, 2, 1, 1, 1, 0, 0, 0}, lattice(2, 2, 2)), {solution("Values", fields)})})});
    run("> load filename=flux.cgns\n");
    // In the old words "HeatFlux" was the vector and "HeatFlux 2" the number. Today the number has
    // the plain name and the vector ends in XYZ, so the same word must be read by what the
    // parameter takes.
    EXPECT_EQ(play(commandFileHeader() + "PLANE:P\n  Colour Variable = HeatFlux 2\nEND\n"
                                         "VECTOR:V\n  Variable = HeatFlux\n  Colour Variable = HeatFlux Y\n"
                                         "  Location List = P\nEND\n"),
              "");
    EXPECT_EQ(value("/PLANE:P", "Colour Variable"), "HeatFlux");
    EXPECT_EQ(value("/VECTOR:V", "Variable"), "HeatFlux XYZ");
    EXPECT_EQ(value("/VECTOR:V", "Colour Variable"), "HeatFlux Y");
}

TEST_F(OldFiles, TextsOfAHostingPlatformAreConvertedToo) {
    // Asks for conversion of the text that is processed next, which has no file or header to tell
    // its age. The expressions move from top level into the library.
    ZAQInterface::instance()->setBWCForNextProcessZAQ(true);
    run("EXPRESSIONS:\n  Two = 2\nEND\n");
    EXPECT_EQ(value("/LIBRARY/WYL/EXPRESSIONS", "Two"), "2");
}
