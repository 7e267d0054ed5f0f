/*
 * Feeds the engine command texts that load, replace, append, stop and unload result files, then
 * checks which objects, values, warnings, errors and undo steps remain. A test first writes its
 * result files into the fixture's folder with a sample writer, loads them through load() or run(),
 * and reads back through value(), scalar(), evaluate() or the store. Many tests compare two texts
 * from getAllObjects(), one from before an action and one from after it, to show that the action
 * left nothing behind. The tests of interruption repeat an action under a StoppingUser with a
 * growing count until it gets through. Warnings and errors pile up in the fixture, so a test
 * clears them before the step whose messages it counts.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/commands/StateBackup.h"
#include "Corvane/src/loading/CaseUpdates.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/SmallRun.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "io/DataSetWriter.h"
#include "io/reader/File.h"
#include "io/samples/HalfDuct.h"
#include "yol/ApplicationSupport/Preferences.h"
#include "yol/Error/Shortfalls.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/GeometryIntersector.h"
#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"

#include <fstream>

using namespace yol;

namespace {

// Adds to the fixture the paths of the two domains that the tests ask for most often, a snapshot
// of the object state, and two ways to prepare files. Both file helpers write into the fixture's
// folder, and copyDamaged() needs a duct.res that a test has put there before.
class Load : public EngineFixture {
  protected:
    // The case in a path is named after the file: duct.res becomes "Case duct". A test that stores
    // the same sample under another name, such as run.res or steps.res, therefore has to build its
    // own path and can't use these constants.
    static constexpr const char* duct = "/DATA READER/CASE:Case duct/DOMAIN:Duct";
    static constexpr const char* chamber = "/DATA READER/CASE:Case pump/DOMAIN:Chamber";

    static std::string expression(const std::string& name) { return value("/LIBRARY/WYL/EXPRESSIONS", name); }
    // Gives the object state as one text, so that a single string comparison covers settings that
    // a test doesn't name. It holds no field values, which is why some tests append evaluated
    // numbers to it or measure the plots separately.
    static std::string getAllObjects() {
        StateBackup all;
        all.backupObjects(StateBackup::everything, -1, false);
        return all.getText();
    }
    // A case whose timesteps from 100 on have a file each.
    void loadSteps(const std::vector<std::string>& files) {
        // Writes a small file that holds no mesh of its own, just the names of the result files.
        // They are relative names, and the files lie in the same folder.
        solverfile::DataSetWriter steps(folder + "steps.mres");
        steps.write({"R/FORMAT"}, 1);
        steps.writeStrings({"R/SETTINGS"}, {"Run Type = Transient"});
        steps.writeStrings({"R/CONF/NAME"}, files);
        // The same list serves as names and as files, so entry i is both called and read from
        // files[i]. With two files the case gets timesteps 100 and 101, in the order of the list.
        steps.writeStrings({"R/CONF/FILE"}, files);
        // The writer has to finish before the command below opens the file by its name.
        steps.close();
        // The option has to stand before the load, since it decides whether the listed files
        // become timesteps of one case or a case each. The case is called "Case steps" after the
        // file.
        run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n> load filename=" + folder +
            "steps.mres\n");
    }
    // Cuts a copy of duct.res down to its first bytes, so its beginning is genuine and its end is
    // gone. The size has to be below that of duct.res, because resize_file() would otherwise
    // lengthen the copy with zeros. copy_file() throws if the name is taken already.
    void copyDamaged(const std::string& name, size_t size) {
        std::filesystem::copy_file(folder + "duct.res", folder + name);
        std::filesystem::resize_file(folder + name, size);
    }
};

} // namespace

TEST_F(Load, ATimestepThatIsWrittenIntoACaseIsShown) {
    load("pump.res", resultswriter::writePump);
    // Sets the timestep as a property of the case, not with a load command, and returns what the
    // property holds afterwards. A refused number thus shows up as the earlier value: after "10",
    // writing "777" gives "10".
    const auto write = [](const std::string& timestep) {
        run("DATA READER:\n  CASE: Case pump\n    Current Timestep = " + timestep + "\n  END\nEND\n");
        return value("/DATA READER/CASE:Case pump", "Current Timestep");
    };
    EXPECT_EQ(write("0"), "0");
    const std::vector<float> first = scalar("Pressure", chamber);
    EXPECT_EQ(write("10"), "10");
    // The property alone could change without new results, so the values are compared too, and
    // again after the way back to 0.
    EXPECT_NE(scalar("Pressure", chamber), first);
    EXPECT_EQ(write("777"), "10") << "there is no such timestep";
    EXPECT_EQ(write("0"), "0");
    EXPECT_EQ(scalar("Pressure", chamber), first);

    // The value -1 stays as it is written and isn't turned into the number of the last timestep.
    EXPECT_EQ(write("-1"), "-1");
    ZAQInterface& user = *ZAQInterface::instance();
    // runUserText() records undo steps, which is what counts here. If the second text, which asks
    // for what is shown already, made a step of its own, undo() would take back that one and the
    // plane would still be there.
    user.runUserText("PLANE:Cut\nEND\n");
    user.runUserText("DATA READER:\n  CASE: Case pump\n    Current Timestep = -1\n  END\nEND\n");
    user.undo();
    EXPECT_FALSE(exists("/PLANE:Cut")) << "the last one is shown already: nothing was loaded";
}

TEST_F(Load, GivesTheMeshAndValuesOnDemand) {
    load("duct.res", resultswriter::writeDuct);
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_EQ(value("/DATA READER", "Active Case Name"), "Case duct");
    EXPECT_EQ(value("/DOMAIN GROUP:All Domains", "Member List"), duct);
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Timestep List"), "100");
    EXPECT_EQ(expression("Current Time Step"), "100");

    // Loading reads no values. The first request below brings in Pressure, and the count goes from
    // 0 to 1.
    EXPECT_EQ(store.getNumVars(), 0u);
    const std::vector<float> pressure = scalar("Pressure", duct);
    // The duct at its smallest has 3 x 2 x 2 = 12 vertices. The assertion also keeps the loop
    // below from running over a list of another length than expected.
    ASSERT_EQ(pressure.size(), 12u);
    const Geometry* mesh = store.getGeometry(duct);
    // The sample's pressure is 100 + 10 x, and x runs from 0 to 2, so the values lie between 100
    // at the inlet and 120 at the outlet. Other tests rely on these two limits.
    for (size_t i = 0; i < pressure.size(); ++i)
        EXPECT_FLOAT_EQ(pressure[i], 100 + 10 * mesh->getVertices()[i].x());
    EXPECT_EQ(store.getNumVars(), 1u);
    // An unknown name gives a null pointer here and doesn't throw.
    EXPECT_EQ(store.getVariable("No Such Variable", duct), nullptr);
    // The duct measures 2 x 1 x 1, hence a volume of 2.
    EXPECT_FLOAT_EQ(volume(duct), 2);
}

TEST_F(Load, LeavesTheMeshInTheFileUntilItIsNeeded) {
    load("duct.res", resultswriter::writeDuct, ", delay_volume=true");
    // This has to be asked before volume(), because calculating the volume is what brings the mesh
    // in.
    EXPECT_FALSE(store.isGeometryStored(duct));
    EXPECT_FLOAT_EQ(volume(duct), 2);
}

TEST_F(Load, TakesTheDomainsThatTheUserChooses) {
    load("exchanger.res", resultswriter::writeExchanger, "", 100);
    const std::string inCase = "/DATA READER/CASE:Case exchanger/";
    // What the user writes as a choice, and which of two domains must be there after the load. The
    // second choice mixes a full path with a bare name; the third contains a name that the file
    // doesn't have.
    struct {
        const char* choice;
        bool hasTube, hasWall;
    } const choices[] = {{"Tube", true, false},
                         {"/DATA READER/CASE:Case exchanger/DOMAIN:Wall, Tube", true, true},
                         {"Wall, Attic", true, true}};
    for (const auto& chosen : choices) {
        // The choice is set on the case itself and the case is loaded again by its name, so
        // domains that an earlier choice had left out must be able to come back.
        run("DATA READER:\n  CASE: Case exchanger\n    Domains to Load = " + std::string(chosen.choice) +
            "\n  END\nEND\n> load case=Case exchanger\n");
        EXPECT_EQ(exists(inCase + "DOMAIN:Tube"), chosen.hasTube) << chosen.choice;
        EXPECT_EQ(exists(inCase + "BOUNDARY:Wall Outside"), chosen.hasWall) << chosen.choice;
        // Probe tells a list of two domains from a load of everything. It appears for "Wall,
        // Attic" alone: one unknown name in the list makes the whole file come in, Tube included.
        EXPECT_EQ(exists(inCase + "DOMAIN:Probe"), std::string(chosen.choice) == "Wall, Attic");
    }

    // For one load of the file, not for the next.
    for (const auto& [choice, hasWall] : {std::pair("Tube", false), {"", true}, {"All Domains", true}}) {
        // Here the choice is set on the reader and not on a case. The order of the choices
        // matters: "Tube" comes first, and the empty choice after it must bring Wall back.
        warnings.clear();
        run("DATA READER:\n  Domains to Load = " + std::string(choice) + "\nEND\n> load filename=" + folder +
            "exchanger.res\n");
        EXPECT_EQ(exists(inCase + "DOMAIN:Wall"), hasWall) << choice;
        EXPECT_EQ(warnings, Names()) << choice;
        // The wireframe names the immersed solids as a second group when Wall is loaded, and
        // leaves that group out when there is Tube alone.
        EXPECT_EQ(value("/WIREFRAME:Wireframe", "Domain List"),
                  hasWall ? "All Domains,All Immersed Solids" : "All Domains");
    }
    warnings.clear();
    // A mistyped name gives one warning with the nearest name. The assertion on the count comes
    // first, since the next line reads warnings[0].
    run("DATA READER:\n  Domains to Load = Tueb\nEND\n> load filename=" + folder + "exchanger.res\n");
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("Did you mean 'Tube'?"), std::string::npos);
}

TEST_F(Load, ReplacesACaseAndKeepsWhatTheUserHasMade) {
    load("duct.res", resultswriter::writeDuct);
    // Two things of the user's: an expression, which names no case, and a surface whose domain
    // list holds the full path of the case that is about to go.
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Head = Pressure / 9.81 [m s^-2]\n    END\n  END\nEND\n"
        "ISOSURFACE:Surface\n  Domain List = /DATA READER/CASE:Case duct/DOMAIN:Duct\nEND\n");
    // A new file name gives the next case a new name too, so the path in the surface's list would
    // point to nothing unless the load rewrites it from "Case duct" to "Case next".
    std::filesystem::rename(folder + "duct.res", folder + "next.res");
    run("> load filename=" + folder + "next.res, multifile=new\n");

    EXPECT_FALSE(exists("/DATA READER/CASE:Case duct"));
    EXPECT_EQ(value("/ISOSURFACE:Surface", "Domain List"), "/DATA READER/CASE:Case next/DOMAIN:Duct");
    EXPECT_EQ(expression("Head"), "Pressure / 9.81 [m s^-2]");
    // The mesh of the replaced case has to leave the store as well, not just its objects.
    EXPECT_EQ(store.getGeometry(duct), nullptr);
}

// Exchanger is in millimetres.
TEST_F(Load, NumbersWithoutUnitsKeepTheirMeaningWithOtherResults) {
    // This file is written now but loaded later. The numbers without units below are thus entered
    // while the duct, which is in metres, is loaded.
    resultswriter::writeExchanger(folder + "exchanger.res", 64);
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Cut\n  X = 0.05\nEND\nISOSURFACE:Iso\n  Variable = X\n  Value = 0.04\nEND\n"
        "POINT:Point 1\n  Point = 0.03, 0.005, 5 [mm]\nEND\n");
    // Dividing by 1 [m] gives a plain number in metres whatever units the file has. The plane's
    // 0.05 has to remain 0.05 m, that is 50 mm, and must not become 0.05 mm when a file in
    // millimetres takes over.
    const auto check = [] {
        EXPECT_NEAR(evaluate("ave(X)@Cut / 1 [m]"), 0.05, 1e-6);
        EXPECT_NEAR(evaluate("ave(X)@Iso / 1 [m]"), 0.04, 1e-6);
        EXPECT_NEAR(evaluate("ave(X)@Point 1 / 1 [m]"), 0.03, 1e-6);
    };
    run("> load filename=" + folder + "exchanger.res, multifile=overwrite\n");
    EXPECT_EQ(value("/DATA READER", "File Length Units"), "mm");
    check();
    // The other direction, with a formula in place of a number. 20 + 30 is entered after the
    // exchanger has been unloaded but still counts in its millimetres, so in the duct the plane
    // stands at 50 mm = 0.05 m.
    run("> unload case=Case exchanger\nPLANE:Cut\n  X = 20 + 30\nEND\n> load filename=" + folder + "duct.res\n");
    EXPECT_NEAR(evaluate("ave(X)@Cut"), 0.05, 1e-6);
}

TEST_F(Load, TellsWhereNumbersWithoutUnitsCountInOthersThanThoseOfTheFile) {
    load("exchanger.res", resultswriter::writeExchanger, "", 64);
    // Sets a unit of the file, then makes a surface and returns the first warning about it, or an
    // empty text. The warnings are cleared in between so that those about the unit itself don't
    // count, and the surface is deleted so that the next call starts without its settings.
    const auto warningOf = [&](const std::string& fileUnits, const std::string& parameters) {
        run("DATA READER:\n  CASE:Case exchanger\n    " + fileUnits + "\n  END\nEND\n");
        warnings.clear();
        run("ISOSURFACE:I\n  Variable = Temperature\n  " + parameters + "\nEND\n> delete I\n");
        return warnings.empty() ? "" : warnings.front();
    };
    // The unit settings stay on the case from call to call. A later line therefore also works with
    // what an earlier one has set, and the order of the expectations matters.
    const std::string kelvin = "File Temperature Units = K", celsius = "File Temperature Units = C";
    EXPECT_EQ(warningOf(kelvin, "Value = 300"), "");
    EXPECT_NE(warningOf(celsius, "Value = 300").find("counts in [K], not in [C]"), std::string::npos);
    // A number with a unit of its own leaves no doubt, so nothing is told although the file is in
    // Celsius.
    EXPECT_EQ(warningOf(celsius, "Value = 27 [C]"), "");
    EXPECT_EQ(warningOf(kelvin, "Texture Angle = 1.5"), "");
    // Zero is the same angle in degrees and radians, so there is nothing to warn of. This call
    // also switches the file to degrees, and the next line, which just sets the temperature unit
    // again, depends on that.
    EXPECT_EQ(warningOf("File Angle Units = degree", "Texture Angle = 0"), "");
    EXPECT_NE(warningOf(kelvin, "Texture Angle = 90").find("counts in [radian], not in [degree]"), std::string::npos);
    EXPECT_NE(warningOf("File Angle Units = degree", "Texture Angle = 5").find("not in [degree]"), std::string::npos);
}

TEST_F(Load, KeepsTheCaseWhenTheNextFileIsNoGood) {
    load("duct.res", resultswriter::writeDuct);
    std::ofstream(folder + "notes.txt") << "no results";
    // The first 9000 bytes of the duct, so this one begins like a real result file, unlike
    // notes.txt, which is plain text.
    copyDamaged("cut.res", 9000);
    for (const std::string name : {"notes.txt", "cut.res", "model.cdb"}) {
        if (name == "model.cdb")
            std::ofstream(folder + name) << "mesh";
        // Cleared on each turn so that front() is the message about the file in question.
        errors.clear();
        run("> load filename=" + folder + name + "\n");
        ASSERT_FALSE(errors.empty()) << name;
        EXPECT_NE(errors.front().find(name), std::string::npos) << errors.front();
        // Asks for the values and not just for the name of the case, because a failed load could
        // leave the case in the list without its data.
        EXPECT_EQ(scalar("Pressure", duct).size(), 12u) << name;
        EXPECT_EQ(value("/DATA READER", "Active Case Name"), "Case duct");
        EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct");
    }
    // These two end in an exception that comes out of run(): a file that isn't there, and a case
    // name that nobody has loaded. The three above are reported in the list of errors while run()
    // returns normally.
    EXPECT_THROW(run("> load filename=" + folder + "missing.res\n"), data::error);
    EXPECT_THROW(run("> load timestep=1, case=Case foo\n"), data::notFound);
}

// Whatever has been set before: the mirror of a half ship would show the next one twice.
TEST_F(Load, WithoutTheUserStateIsTheFirstOneOfASession) {
    // The initial state is given before the reset and before the first load, so that the snapshot
    // below already contains the objects that a session starts with.
    reader.setInitialState([] { run(makeInitialObjects()); });
    reader.clearAndReset();
    load("duct.res", resultswriter::writeDuct);
    const std::string fresh = getAllObjects();
    // One turn goes from the duct to the duct again and one from a half model, since settings
    // could be carried over in different ways when the case name stays the same and when it
    // changes.
    for (const char* before : {"duct.res", "half.res"}) {
        resultswriter::writeHalfDuct(folder + "half.res", 2);
        run("> load filename=" + folder + before + "\n");
        // The name is asked for because it differs between the turns, and the text below has to
        // reach into the case that is loaded.
        const std::string caseName = value("/DATA READER", "Active Case Name");
        // Changes something in many places at once: transforms, a boundary's colour, the
        // wireframe, a legend, the viewports, units, export and the title page, and adds a plane.
        // A single setting that survives makes the comparison below fail.
        run("DEFAULT INSTANCE TRANSFORM:Default Transform\n  Instancing Info From Domain = Off\n"
            "  Apply Reflection = On\nEND\nDATA READER:\n  CASE:" +
            caseName +
            "\n    OBJECT VIEW TRANSFORM:\n      Apply Reflection = On\n    END\n    BOUNDARY:Inlet\n"
            "      Colour = 1, 0, 0\n    END\n  END\nEND\n"
            "WIREFRAME:Wireframe\n  Line Width = 5\nEND\nDEFAULT LEGEND:Default Legend View 1\n  Text Height = 0.05\n"
            "END\nVIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\nEND\nUNIT SYSTEM:\n"
            "  Preferred Units System = CGS\nEND\nEXPORT:\n  Precision = 3\nEND\nPLANE:Mine\nEND\n> show Mine\n"
            "TITLE PAGE:\n  Report Title = The last ship\nEND\n");
        // Clear All Objects is set in the same text, ahead of the load command that it applies to.
        run("DATA READER:\n  Clear All Objects = true\nEND\n> load filename=" + folder + "duct.res\n");
        EXPECT_EQ(getAllObjects(), fresh) << before;
    }
}

// The meshes of these files turn out to be damaged when most of the load is done.
TEST_F(Load, UndoesALoadThatFailsLate) {
    // One call leaves two files: damaged.res, and beside it damaged-vertex.res, which is the one
    // that fails to load.
    resultswriter::writeDamaged(folder + "damaged.res", 2);
    // First with no results loaded before. The plane must stay, and the reader must not keep a
    // data interface to the file that failed.
    run("PLANE:Before\nEND\n> load filename=" + folder + "damaged-vertex.res\n");
    EXPECT_TRUE(exists("/PLANE:Before"));
    EXPECT_EQ(DataReader::getDI(), nullptr);

    load("pump.res", resultswriter::writePump, "", 8);
    // Two cases are loaded so that there is something to put back both in the case that was
    // changed and in the one beside it.
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    // Gives the load much to lose: a timestep other than the one at first, a plane on one case's
    // domains, a chart on the plane called Before, an expression, and a colour and a transform
    // inside the case.
    run("> load case=Case pump, timestep=4\nPLANE:Cut\n  Domain List = All pump Domains\nEND\n"
        "CHART:Chart\n  CHART SERIES:Series\n    Location = Before\n  END\nEND\n"
        "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Head = Pressure / 9.81 [m s^-2]\n    END\n  END\nEND\n"
        "DATA READER:\n  CASE:Case pump\n    BOUNDARY:Piston\n      Colour = 1, 0, 0\n    END\n"
        "    OBJECT VIEW TRANSFORM:\n      Apply Translation = On\n    END\n  END\nEND\n");
    const std::string before = getAllObjects();
    // The three ways of loading are combined with both values of Clear All Objects, six failing
    // loads in a row. The same snapshot serves for all of them, so a change left by one load would
    // also show in those after it.
    for (const char* options : {"append", "new", "new, force_reload=true"})
        for (const char* clear : {"false", "true"}) {
            errors.clear();
            run("DATA READER:\n  Clear All Objects = " + std::string(clear) + "\nEND\n> load filename=" + folder +
                "damaged-vertex.res, multifile=" + options + "\n");
            // One load gives one message, and not a second one for the work of putting things
            // back.
            ASSERT_EQ(errors.size(), 1u);
            EXPECT_NE(errors.front().find("damaged-vertex.res"), std::string::npos) << errors.front();
            EXPECT_EQ(getAllObjects(), before) << options << ", clear: " << clear;
        }
    // Here the failing file is meant to take the place of a named case. The chart line must still
    // name that case afterwards.
    run("> load filename=" + folder + "damaged-vertex.res, case=Case pump\n");
    EXPECT_EQ(value("/CHART:Chart/CHART SERIES:Series/CHART LINE:Chart Line 1", "Case Name"), "Case pump");
}

// The user reads what is wrong, not just that something is.
TEST_F(Load, TellsWhatIsDamaged) {
    // One kind of damage and the words that it must lead to. The table is worked through by the
    // loop below, so a new kind of damage needs a new entry and no new code, as long as its
    // question has one of the three forms.
    struct Fault {
        // The sample that is written whole before the damage. The arguments are the path and the
        // size.
        std::string (*write)(const std::string&, int64_t);
        std::function<void(solverfile::DataSetWriter&)> damage;
        // An empty text means that the load itself must tell. A text that begins with '/' is the
        // path of an object inside the case, whose geometry is then asked for. Other text is the
        // name of a variable, which is asked for in DOMAIN:Duct, so such an entry needs a duct
        // sample.
        const char* question; // after the load
        const char* reason;
    };
    using File = solverfile::DataSetWriter;
    const Fault faults[] = {
        {resultswriter::writeDuct, [&](File& file) { file.write({"R/STEP/TIME"}, std::vector<double>(3)); }, "",
         "its list of timesteps is wrong"},
        {resultswriter::writeDuct, [&](File& file) { file.write({"R/VAR/ATTR"}, 1); }, "",
         "its list of variables is wrong"},
        {resultswriter::writeDuct, [&](File& file) { file.writeStrings({"R/STEP/FILE"}, {"../other.res"}); }, "",
         "names the file ../other.res"},
        {resultswriter::writeDuct,
         [&](File& file) {
             // Five values for a mesh with more vertices than that. Values are read on demand, so
             // the load passes, and the entry needs the question "Pressure" to bring the fault to
             // light.
             file.write({"V/PRESSURE", "ZN1/VX", 100}, std::vector<float>(5));
         },
         "Pressure", "V/PRESSURE at ZN1/VX has a wrong length"},
        {resultswriter::writeTurningAnnulus,
         [&](File& file) {
             file.write({"R/TRANSFORM", "ZN2"}, std::vector<double>(2));
         },
         "", "The transformation of ZN2 is damaged"},
        {resultswriter::writePump,
         [&](File& file) {
             // The sizes are taken out at both of these timesteps, so that the reader can't find
             // the faces of the surface at the other one.
             for (const int step : {0, 5})
                 file.erase({"R/SURF/SIZE", "SF1", step});
         },
         "/RES SURFACE:Valve", "There are no faces in the file"},
    };
    for (const Fault& fault : faults) {
        SCOPED_TRACE(fault.reason);
        errors.clear();
        warnings.clear();
        // The case of the turn before has to go first, because its file is about to be removed and
        // written anew under the same name.
        run("> close\n");
        std::filesystem::remove(folder + "damaged.res"); // a writer adds to what is there
        fault.write(folder + "damaged.res", 60);
        {
            // Opens the finished sample a second time and adds the damaged entry to it. The file
            // is closed before the load reads it.
            File file(folder + "damaged.res");
            fault.damage(file);
            file.close();
        }
        run("> load filename=" + folder + "damaged.res\n");
        const std::string inCase = "/DATA READER/CASE:Case damaged";
        // Damage that is found on demand may arrive as an exception, while damage found by the
        // load lands in the lists. Adding the message to the errors lets one check below serve for
        // both.
        try {
            // Works out the form of the question from its first character. The cast to a reference
            // throws std::bad_cast for an object without geometry, which is not an Error and would
            // end the test, so a path in the table must name a geometric object.
            if (*fault.question == '/')
                dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(inCase + fault.question))
                    .getGeometry();
            else if (*fault.question)
                store.getVariable(fault.question, inCase + "/DOMAIN:Duct");
        } catch (const Error& error) {
            errors.push_back(error.getMessage());
        }
        // The reason counts whether it was told as an error or as a warning. Both lists are joined
        // with '|' and searched as one text.
        const std::string told =
            StringUtilities::vectorToString(errors, '|') + StringUtilities::vectorToString(warnings, '|');
        EXPECT_NE(told.find(fault.reason), std::string::npos) << told;
    }
}

TEST_F(Load, KeepsTheTimestepWhenAnotherCantBeRead) {
    resultswriter::writeDamaged(folder + "damaged.res", 2);
    // The damaged file stands first and so gets number 100, the one that is asked for below. The
    // readable one is 101.
    loadSteps({"damaged-vertex.res", "damaged.res"});
    // A colour set by the user shows that the settings of the case come through the failed change,
    // too.
    run("DATA READER:\n  CASE:Case steps\n    BOUNDARY:Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n");
    const std::string before = getAllObjects();
    run("> load timestep=100\n");
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_EQ(getAllObjects(), before);
}

TEST_F(Load, WhatIsRefusedLeavesTheHistoryAlone) {
    // This writer stores timesteps in files of their own, run_5.trn for timestep 5, so single ones
    // can be spoilt while the case is open.
    load("run.res", resultswriter::writePumpFiles, ", timestep=4");
    // A frozen copy keeps the values of the moment when it was made, here those of timestep 4. A
    // refused action that calculated it again would show in its average on the inlet.
    run("USER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n");
    const double old = evaluate("ave(Old)@Inlet");
    run("> load timestep=3\n");
    // Three ways for a timestep to fail: the file of 7 is gone, that of 5 is cut short, and 99
    // doesn't exist at all.
    std::filesystem::remove(folder + "run_7.trn");
    std::filesystem::resize_file(folder + "run_5.trn", 900);
    resultswriter::writeDamaged(folder + "damaged.res", 2);
    // A state file that is fine itself but names results that can't be loaded. The stream is a
    // temporary, so it is flushed and closed at the end of the statement, before the command reads
    // the file.
    std::ofstream(folder + "bad.cst") << "DATA READER:\n  CASE:Case damaged\n    Current Results File = " << folder
                                      << "damaged-vertex.res\n  END\nEND\n";
    const std::string step = "Current Timestep", damaged = "> load filename=" + folder + "damaged-vertex.res",
                      state = "> readstate filename=" + folder + "bad.cst, load=true, mode=overwrite";
    ZAQInterface& user = *ZAQInterface::instance();
    // Two steps for the history, 0.2 m and then 0.3 m. What undo() leads to will tell whether a
    // refused action has put a step of its own on top or thrown these away.
    for (const char* place : {"0.2", "0.3"})
        user.runUserText("PLANE:Cut\n  Z = " + std::string(place) + " [m]\nEND\n");
    for (const std::string& refused : Names{"> load timestep=99", "> load timestep=7", "> load timestep=5",
                                            "DATA READER:\nCASE:Case run\n" + step + " = 99\nEND\nEND", damaged,
                                            damaged + ", multifile=append", state, "> load timestep=3"}) {
        // Some of these texts throw and others just report. Both ways end in the lists, so that
        // the next check can treat them alike.
        try {
            user.runUserText(refused);
        } catch (const Error& error) {
            errors.push_back(error.getMessage());
        }
        // The last text asks for the timestep that is shown already. It isn't refused, so it has
        // nothing to tell, but like the others it must leave the history alone.
        EXPECT_EQ(errors.empty() && warnings.empty(), refused == "> load timestep=3") << refused; // it changes nothing
        errors.clear();
        warnings.clear();
        EXPECT_EQ(value("/DATA READER/CASE:Case run", step), "3") << refused;
        EXPECT_EQ(value("/PLANE:Cut", "Z"), "0.3 [m]") << refused;
        EXPECT_NEAR(evaluate("ave(Old)@Inlet"), old, 1e-4) << refused;
        // One undo has to lead from 0.3 m to 0.2 m. If the refused text had made a step, the plane
        // would still be at 0.3 m here. The redo() that follows restores the position for the next
        // turn.
        user.undo();
        EXPECT_EQ(value("/PLANE:Cut", "Z"), "0.2 [m]") << refused;
        user.redo();
    }
    // In contrast, a change of timestep that succeeds empties the undo stack.
    user.runUserText("> load timestep=4");
    EXPECT_TRUE(user.undoStack().empty());
}

// Stopped wherever it can be, a load leaves no trace.
TEST_F(Load, UndoesALoadThatTheUserStops) {
    resultswriter::writeDuct(folder + "duct.res", 2);
    resultswriter::writeBladeRowAnnulus(folder + "rows.res", 200);
    resultswriter::writeExchanger(folder + "exchanger.res", 100); // in other units, with other kinds of domain
    // The file that is open, a boundary of it that gets a colour, and the file and options of the
    // load that is stopped. The three rows cover adding a case, replacing one, and replacing one
    // by results in other units.
    const struct {
        const char *before, *region, *next;
    } loads[] = {{"duct", "Inlet", "rows.res, multifile=append"},
                 {"duct", "Inlet", "rows.res, multifile=new"},
                 {"rows", "Rotor Hub", "exchanger.res, multifile=new"}};
    for (const auto& [first, region, next] : loads) {
        reader.clearAndReset();
        // The update at the end finishes what is still pending. Otherwise the snapshot could
        // differ from later ones just because something was calculated in the meantime.
        run("> load filename=" + folder + first + ".res\nPLANE:Cut\nEND\nDATA READER:\n  CASE:Case " + first +
            "\n    BOUNDARY:" + region +
            "\n      Colour = 1, 0, 0\n    END\n  END\nEND\n"
            "SCALAR VARIABLE:Pressure\n  User Units = bar\nEND\n> forceupdate\n");
        const std::string before = getAllObjects();
        // Counts the attempts. In turn n the load is stopped after n looks, beginning with 0, so
        // the stop moves through the load one place at a time until an attempt gets through.
        int looks = 0;
        for (bool isLoaded = false; !isLoaded; ++looks) {
            const StoppingUser user(looks);
            try {
                run("> load filename=" + folder + next + "\n");
                isLoaded = true;
            } catch (const Interrupt&) {
                // An assertion and not an expectation, because the next attempt starts from this
                // state and would have nothing sound to be compared with.
                ASSERT_EQ(getAllObjects(), before) << first << ", then " << next << " after " << looks;
            }
        }
        // The counter is raised after the successful attempt, too. A load that can't be stopped at
        // all would end with 1, so more than 1 proves that at least one stop took place.
        EXPECT_GT(looks, 1) << next;
    }
}

// What stands on the one that goes follows to the one that stays, which keeps what is its own.
TEST_F(Load, OneOfTwoCasesThatIsLoadedAloneStaysAsItWas) {
    // Two files with the same content, so that differences between the cases come from the
    // timesteps and settings and not from the results.
    resultswriter::writePump(folder + "a.res", 8);
    std::filesystem::copy_file(folder + "a.res", folder + "b.res");
    const auto onInlet = [](const std::string& name) { return "/DATA READER/CASE:Case " + name + "/BOUNDARY:Inlet"; };
    // The object text holds no values, so the averages of the frozen variable are added for both
    // cases. A stop that loses or recalculates its values then shows as well.
    const auto getAll = [&] {
        return getAllObjects() + std::to_string(evaluate("ave(Old)@CASE:a.Inlet")) + " " +
               std::to_string(evaluate("ave(Old)@CASE:b.Inlet"));
    };
    // Both directions, since the case that goes may be the one loaded first or the one appended
    // later. In the code the first of the pair is the case loaded first and the second the one
    // appended.
    for (const auto& [stays, goes] : {std::pair<std::string, std::string>{"a", "b"}, {"b", "a"}}) {
        reader.clearAndReset();
        // The two cases differ on purpose: one is at timestep 0 and the other at 8, and the
        // contour and the red colour belong to the case that goes.
        run("> load filename=" + folder + stays + ".res, timestep=0\n> load filename=" + folder + goes +
            ".res, timestep=8, multifile=append\nCONTOUR:On Inlet\n  Location List = " + onInlet(goes) +
            "\nEND\nUSER SCALAR VARIABLE:Old\n  Recipe = Frozen Copy\n  Variable to Copy = Pressure\nEND\n" +
            "DATA READER:\n  CASE:Case " + goes +
            "\n    BOUNDARY:Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n");
        const double old = evaluate("ave(Old)@CASE:" + stays + ".Inlet");
        const std::string colour = value(onInlet(stays), "Colour"), before = getAll();
        // Runs until the boundary of the case that goes has vanished, which happens when an
        // attempt is no longer stopped. Up to then both cases have to be as they were.
        for (int looks = 0; exists(onInlet(goes)); ++looks) {
            const StoppingUser user(looks);
            try {
                run("> load filename=" + folder + stays + ".res, timestep=0, multifile=overwrite\n");
            } catch (const Interrupt&) {
                ASSERT_EQ(getAll(), before) << "stopped after " << looks;
            }
        }
        // The contour stood on the inlet of the other case and must be moved to the same boundary
        // of this one, whereas the colour set on that other inlet must not come along.
        EXPECT_EQ(value("/CONTOUR:On Inlet", "Location List"), onInlet(stays));
        EXPECT_EQ(value(onInlet(stays), "Colour"), colour);
        // With one case left, the plain name "Inlet" is enough. The frozen values must be those
        // that this case had before, and not those copied at timestep 8 in the other.
        EXPECT_NEAR(evaluate("ave(Old)@Inlet"), old, 1e-4);
    }
}

// Nobody waits twice for the same streamlines.
TEST_F(Load, PlotsComeBackAsTheyWereWhenTheNextOneIsStopped) {
    load("pump.res", resultswriter::writePump, ", timestep=2", 1000);
    resultswriter::writeDuct(folder + "duct.res", 200);
    // A chain of dependences: the streamlines start on the plane, and the variable contains an
    // average over the plane. Moving the plane therefore makes both out of date.
    run("PLANE:Cut\nEND\nSTREAMLINE:Lines\n  Location List = Cut\n  Number of Samples = 50\nEND\n"
        "USER SCALAR VARIABLE:Squared\n  Expression = Pressure * areaAve(Pressure)@Cut\nEND\n");
    // Collects the revision number of each geometry part of the two plots. Equal numbers mean that
    // the plots are the same ones as before and were not calculated again with the same outcome.
    const auto getRevisions = [] {
        std::vector<uint64_t> revisions;
        for (const char* plot : {"/PLANE:Cut", "/STREAMLINE:Lines"})
            for (const Geometry* part : GeometricZAQObject::find(plot)->getGeometry())
                revisions.push_back(part->getRevision());
        return revisions;
    };
    const std::vector<uint64_t> before = getRevisions();
    // One part for each plot, so index 0 is the plane and index 1 the streamlines. The comparison
    // of moved[1] further down relies on that.
    ASSERT_EQ(before.size(), 2u);
    const double length = evaluate("length()@Lines");
    // Is 1 as long as the variable and the plane fit together. If the average on the plane is 105,
    // Squared is 105 times Pressure, and its average over that of Pressure, divided by 105, gives
    // 1. An average left over from another position of the plane gives something else.
    const auto getRatio = [] { return evaluate("ave(Squared)@Lines / ave(Pressure)@Lines / areaAve(Pressure)@Cut"); };
    EXPECT_NEAR(getRatio(), 1, 1e-5);
    run("> savestate filename=" + folder + "a.cst, mode=overwrite\n");
    for (const std::string& action : Names{"load timestep=5", "load filename=" + folder + "duct.res, multifile=append",
                                           "load filename=" + folder + "duct.res",
                                           "readstate filename=" + folder + "a.cst, load=true, mode=overwrite"})
        for (const int looks : {5, 20}) {
            // Two moments to stop, an early one and a later one. No attempt may get through here,
            // since the next line demands the interruption for each action.
            const StoppingUser user(looks);
            EXPECT_THROW(ZAQInterface::instance()->runUserText("> " + action + "\n"), Interrupt) << action;
            EXPECT_EQ(getRevisions(), before) << action << " after " << looks;
        }
    // Compared exactly and not within a tolerance, because the length must come from the very same
    // lines.
    EXPECT_EQ(evaluate("length()@Lines"), length);

    const double place = evaluate("maxVal(X)@Cut");
    // A finished change of the plane, whose effect is confirmed before the second text is sent.
    ZAQInterface::instance()->runUserText("PLANE:Cut\n  Option = YZ Plane\n  X = 0.3 [m]\nEND\n");
    EXPECT_NE(evaluate("maxVal(X)@Cut"), place);
    {
        const StoppingUser user;
        // With Step::goesOn the load continues the action that the text above began. A stop must
        // therefore undo the move of the plane as well, and the check below expects the position
        // from before both.
        EXPECT_THROW(ZAQInterface::instance()->runUserText("> load timestep=5\n", ZAQInterface::Step::goesOn),
                     Interrupt);
    }
    EXPECT_EQ(evaluate("maxVal(X)@Cut"), place) << "both texts belong to the action that was stopped";
    EXPECT_EQ(evaluate("length()@Lines"), length);
    // After the stops the dependences must still work: moving the plane has to renew the
    // streamlines and the average inside Squared.
    run("PLANE:Cut\n  Option = YZ Plane\n  X = 0.2 [m]\nEND\n"); // which the others follow as ever
    EXPECT_NEAR(getRatio(), 1, 1e-5);
    const std::vector<uint64_t> moved = getRevisions();
    EXPECT_NE(moved[1], before[1]);
    run("> load timestep=5\n");
    EXPECT_NE(getRevisions(), moved);
}

// All objects go on to follow the results, also where nobody has asked for the values since that they are made from.
TEST_F(Load, WhatComesAfterAStoppedActionIsAsWithoutIt) {
    resultswriter::writePump(folder + "pump.res", 1000);
    resultswriter::writeDuct(folder + "duct.res", 200);
    const std::string file = "load filename=" + folder;
    // Builds the whole scene from nothing, so that what one stopped action leaves behind can't
    // help or harm the next attempt.
    const auto begin = [&] {
        reader.clearAndReset();
        run("> " + file + "pump.res, timestep=2\n");
        // One plot of each kind that depends on values: directly on Pressure, through the user's
        // variable Half, or through the plane. The value 51.2 of Half belongs to a Pressure of
        // 102.4, so Iso Half isn't the same surface as Iso at 102.5.
        run("USER SCALAR VARIABLE:Half\n  Expression = Pressure / 2\nEND\n"
            "PLANE:Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
            "ISOSURFACE:Iso\n  Variable = Pressure\n  Value = 102.5 [Pa]\nEND\n"
            "ISOSURFACE:Iso Half\n  Variable = Half\n  Value = 51.2 [Pa]\nEND\n"
            "VOLUME:Part\n  Option = Isovolume\n  Isovolume Intersection Mode = Below Value\n  Variable = Pressure\n"
            "  Value 1 = 102.5 [Pa]\nEND\n"
            "ISO CLIP:Clip\n  Location List = Cut\n  ISO CLIP LIMITER:A\n    Variable = Pressure\n"
            "    Value = 102.5 [Pa]\n  END\nEND\n"
            "STREAMLINE:Lines\n  Location List = Cut\n  Number of Samples = 5\n  Colour Mode = Constant\nEND\n");
    };
    // Adds up the vertices of each plot as a short mark of where it lies. A plot that has moved or
    // has other points gets another sum, and a plot without vertices gets no entry.
    const auto getPlaces = [] {
        std::map<std::string, Triplet> sums;
        for (const char* name : {"Cut", "Iso", "Iso Half", "Part", "Clip", "Lines"})
            for (const Geometry* part : GeometricZAQObject::find(name)->getGeometry())
                for (size_t i = 0; i < part->getVertices().size(); ++i)
                    sums[name] += part->getVertices()[i];
        return sums;
    };
    // Tells whether the action was interrupted. An Error counts as finished: deleting Cut, for
    // example, leaves the streamlines without a start, and that is the outcome of the action and
    // not a stop.
    const auto isStopped = [](const std::string& action, int looks) {
        const StoppingUser isStopping(looks);
        try {
            ZAQInterface::instance()->runUserText(action);
        } catch (const Interrupt&) {
            return true;
        } catch (const Error&) { // what it leaves has nothing to stand on
        }
        return false;
    };
    // The course without a stop: from timestep 2 straight to 3. Its places are what each stopped
    // course has to arrive at.
    begin();
    run("> load timestep=3\n");
    std::map<std::string, Triplet> expected = getPlaces();
    for (const std::string& action :
         Names{"> load timestep=5\n", "> " + file + "duct.res, multifile=append\n", "> " + file + "duct.res\n",
               "USER SCALAR VARIABLE:Half\n  Expression = Pressure / 3\nEND\n", "> delete Cut, Half\n"})
        for (int looks = 0;; looks += 1 + looks) {
            // The count goes 0, 1, 3, 7, 15 and so on, doubling each time. Every attempt builds
            // the scene anew on a large mesh, so trying each moment one by one would take far
            // longer.
            begin();
            // An action that got through has changed the scene for good, so there is nothing to
            // compare, and the next action follows.
            if (!isStopped(action, looks))
                break;
            EXPECT_FALSE(store.hasVariable("Maximum Face Angle", chamber)) << "its range is nobody's wish";
            // The step to 3 comes straight after the stop, with no request for values between
            // them. Plots that were marked as current by the stopped action would stay at their
            // old places here.
            ZAQInterface::instance()->runUserText("> load timestep=3\n");
            for (auto& [name, place] : getPlaces())
                EXPECT_LT((place - expected[name]).length(), 1e-3) << name << " after " << action << looks;
        }
}

// In a mesh of some size each loop can be stopped, and what it fills is thrown away.
TEST_F(Load, ALargeMeshIsAsBeforeAfterAStopAtAnyMoment) {
    // The size is chosen large so that the loops over the mesh last long enough to be stopped in
    // the middle.
    load("duct.res", resultswriter::writeDuct, "", 100'000);
    run("VOLUME:Half\n  Option = Isovolume\n  Isovolume Intersection Mode = Above Value\n  Variable = Pressure\n"
        "  Value 1 = 110 [Pa]\nEND\n"
        "VOLUME:Ball\n  Option = Sphere\n  Radius = 0.3 [m]\n  Point = 0.5 [m], 0.5 [m], 0.5 [m]\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\n"
        "STREAMLINE:Lines\n  Location List = Cut\n  Number of Samples = 5\nEND\n");
    // One number for each plot and a few that need values or derivatives on it. Asking for them
    // also makes the plots current, so nothing is pending when the next action begins.
    const auto measure = [] {
        std::vector<double> numbers;
        for (const char* formula : {"volume()@Half", "volumeAve(Pressure)@Half", "volume()@Ball", "volume()@Duct",
                                    "areaAve(Pressure)@Cut", "areaAve(Velocity.Curl X)@Cut", "length()@Lines"})
            numbers.push_back(evaluate(formula));
        return numbers;
    };
    ZAQInterface& user = *ZAQInterface::instance();
    const std::vector<double> before = measure();
    for (const char* action : {"VOLUME:Half\n  Value 1 = 105 [Pa]\nEND\n", "VOLUME:Ball\n  Radius = 0.4 [m]\nEND\n",
                               "PLANE:Cut\n  X = 0.7 [m]\nEND\n", "STREAMLINE:Lines\n  Number of Samples = 9\nEND\n"}) {
        // Runs the action once without a stop to learn the numbers it leads to, then takes it
        // back. The attempts below thus begin at the state in "before".
        user.runUserText(action);
        const std::vector<double> after = measure();
        user.undo();
        int stops = 0;
        // The steps grow with the count: 0, 1, 2, 4, 7, 11, 17 and so on. Early moments are tried
        // closely and later ones more sparsely, which keeps the number of attempts small.
        for (int looks = 0;; looks += 1 + looks / 2) {
            const StoppingUser isStopping(looks);
            try {
                user.runUserText(action);
                // Reached when the action was not interrupted. The loop has no other end, so it
                // relies on the count growing past the number of looks that the action takes.
                break;
            } catch (const Interrupt&) {
                ++stops;
            }
            // The stopping user is still in scope here. Without taking it out, the calculation in
            // measure() could be interrupted itself.
            ProgressTracker::setUser(nullptr, nullptr);
            ASSERT_EQ(measure(), before) << action << looks;
        }
        // More than three stops show that the action was really caught at several moments and
        // didn't just pass at the first attempt.
        EXPECT_GT(stops, 3) << action;
        // After the stops the action must still lead to exactly the numbers of the undisturbed
        // run, and one undo must lead back again.
        EXPECT_EQ(measure(), after) << action;
        user.undo();
        EXPECT_EQ(measure(), before) << action;
    }
}

// Also when its results are there, and only the plots of them are still to come.
TEST_F(Load, NothingIsLeftOfWhatTheUserStops) {
    resultswriter::writePump(folder + "pump.res", 64);
    resultswriter::writeDuct(folder + "duct.res", 11);
    const std::string file = "load filename=" + folder;
    // A new timestep, a file that is added, a file that replaces the others, and a case that is
    // closed. The duct is loaded a second time under the name Other, so a stop has to tell two
    // cases of one file apart.
    for (const std::string& action : Names{"load timestep=5", file + "duct.res, case=Other, multifile=append",
                                           file + "duct.res, case=Other", "unload case=Case duct"}) {
        reader.clearAndReset();
        run("> " + file + "duct.res\n> " + file + "pump.res, timestep=2, multifile=append\n" +
            "PLANE:Cut\nEND\nSTREAMLINE:Lines\n  Location List = Cut\n  Number of Samples = 5\nEND\n");
        // The update finishes the plots before the snapshot, so that a difference can come from
        // the stopped action alone.
        run("SCALAR VARIABLE:Time on Lines\n  User Units = ms\nEND\n> forceupdate\n");
        const std::string before = getAllObjects();
        const Names domains = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN");
        ZAQInterface& user = *ZAQInterface::instance();
        // A change that is taken back at once, to have something on the redo stack. New actions
        // clear that stack, so it shows whether a stopped one was counted as an action.
        user.runUserText("PLANE:Cut\n  X = 0.3 [m]\nEND\n");
        user.undo();
        int stops = 0;
        for (int looks = 0;; looks += 1 + looks / 2) {
            const StoppingUser isStopping(looks);
            try {
                user.runUserText("> " + action + "\n");
                break;
            } catch (const Interrupt&) {
                ASSERT_EQ(getAllObjects(), before) << action << " after " << looks;
                // The list of domains is compared on its own as well, since it comes from the
                // object database and not from the saved text.
                ASSERT_EQ(ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"), domains) << action;
                ++stops;
            }
            // What was undone before must still be there to redo after an action that came to
            // nothing.
            ASSERT_FALSE(user.redoStack().empty()) << action << " after " << looks;
        }
        EXPECT_GT(stops, 5) << action;
    }
}

TEST_F(Load, ShowsAMovingMeshAtEachTimestep) {
    load("pump.res", resultswriter::writePump, "", 27);
    // The steps go forwards, back and forwards again, so that a mesh that was merely moved on from
    // the last one shown would end at the wrong place.
    for (const int step : {3, 10, 0, 7}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        // The timesteps of the sample are 0.1 s apart.
        const float time = 0.1f * static_cast<float>(step);
        // The piston changes the volume with the sine of the time. At step 3 the time is 0.3 s and
        // the volume 1 + 0.2 * sin(0.6 pi) = 1.190; at step 7 it is 0.810; at 0 and 10 it is 1.
        EXPECT_NEAR(volume(chamber), 1 + 0.2 * std::sin(2 * M_PI * time), 1e-4) << step;
        const std::vector<float> pressure = scalar("Pressure", chamber);
        ASSERT_FALSE(pressure.empty());
        // Taking away the vertex's x leaves the part of the pressure that depends on time, 100 +
        // 10 * 0.3 = 103 at step 3. This shows that values and mesh belong to the same timestep.
        EXPECT_NEAR(pressure.front() - store.getGeometry(chamber)->getVertices()[0].x(), 100 + 10 * time, 1e-4);
        EXPECT_EQ(expression("Sequence Step"), std::to_string(step));
        EXPECT_NEAR(Quantity(expression("Time")).getVal(), time, 1e-5);
    }
    EXPECT_TRUE(scalar("Total Mesh Displacement", chamber).empty()); // a vector, and undefined at this timestep
    EXPECT_TRUE(errors.empty()) << errors.front();

    // The full timesteps have displacements of rounding errors only.
    EXPECT_EQ(std::atof(value("/DEFORMATION INFO", "Deformation Auto Scale").c_str()), 1);

    warnings.clear();
    // A number that the file doesn't have gives one warning, and the case stays at 7, the last
    // step of the loop above.
    run("> load timestep=99\n");
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "7");
}

TEST_F(Load, TellsOfValuesThatComeFromAnotherTimestep) {
    Preferences& preferences = *Preferences::instance();
    // Preferences are shared by the whole program, so the setting is switched off again right
    // after the load. The case must have taken it up by then, since the values are asked for
    // later.
    preferences.setPrefValue("Load Vars From Nearest Timestep", "On");
    load("pump.res", resultswriter::writePump, ", timestep=3", 27);
    preferences.setPrefValue("Load Vars From Nearest Timestep", "Off");
    warnings.clear();
    // The height at timestep 3, 0.2 * sin(0.6 pi) = 0.190.
    const double lift = 0.2 * std::sin(2 * M_PI * 0.3); // of the piston
    EXPECT_NEAR(evaluate("maxVal(Total Mesh Displacement)@Piston"), lift, 1e-5);
    EXPECT_EQ(warnings, Names()) << "the mesh tells it";
    // The derivative of the lift is 0.4 pi * cos(2 pi t), which is -0.4 pi at t = 0.5. So the
    // velocity comes from timestep 5, the nearest one to 3 that has it, while the mesh is that of
    // timestep 3.
    EXPECT_NEAR(evaluate("minVal(Velocity w)@Piston"), -0.4 * M_PI, 1e-4);
    run("> load timestep=7\n");
    EXPECT_NEAR(evaluate("minVal(Velocity w)@Piston"), -0.4 * M_PI, 1e-4);
    // Velocity is borrowed from timestep 5 for timestep 7 too, but the warning is given once, for
    // the first timestep where it happened.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("'Velocity' has no values at timestep 3"), std::string::npos) << warnings[0];
}

TEST_F(Load, TakesAFileAnewThatASolverHasWrittenAgain) {
    load("run.res", resultswriter::writeDuct);
    // The old file is removed first because the writers add to a file that exists.
    std::filesystem::remove(folder + "run.res");
    load("run.res", resultswriter::writeDuct, "", 500);
    EXPECT_TRUE(errors.empty()) << errors.front();
    // The small duct has 12 vertices, so more than 100 values can't come from the file read
    // before.
    EXPECT_GT(scalar("Pressure", "/DATA READER/CASE:Case run/DOMAIN:Duct").size(), 100u);
}

// Whatever makes variables anew, what was read from the old file stays until the user loads the new one.
TEST_F(Load, KeepsTheValuesOfAFileThatIsWrittenAgain) {
    load("run.res", resultswriter::writeDuct);
    run("PLANE:P\n  X = 0.5 [m]\nEND\n");
    // The plane is at x = 0.5, where the pressure is 100 + 10 * 0.5 = 105.
    EXPECT_FLOAT_EQ(evaluate("areaAve(Pressure)@P"), 105);
    // The file is replaced under the open case by a variant with another pressure, 90 at the inlet
    // in place of 100. The two numbers tell which of the files a value comes from.
    resultswriter::writeDuctVariant(folder + "run.res", 2);
    resultswriter::writeDuct(folder + "other.res", 2);
    // Three different reasons to make variables again: an explicit update, other units, and a
    // second case. After each of them the inlet must still show 100.
    for (const std::string& change :
         {std::string("> forceupdate\n"), std::string("SCALAR VARIABLE:Pressure\n  User Units = kPa\nEND\n"),
          "> load filename=" + folder + "other.res, multifile=append\n"}) {
        run(change);
        EXPECT_FLOAT_EQ(evaluate("areaAve(Pressure)@CASE:Case run.Inlet"), 100) << change;
    }
    EXPECT_EQ(errors, Names());
    ASSERT_FALSE(warnings.empty());
    EXPECT_NE(warnings[0].find("'Case run' have changed on disk"), std::string::npos) << warnings[0];
    // The warning has to contain a command that works. The same text is therefore looked for in
    // the warning and then run, after which the new value 90 appears.
    const std::string toldWay = "load case=Case run, force_reload=true";
    EXPECT_NE(warnings[0].find(toldWay), std::string::npos) << warnings[0];
    run("> " + toldWay + "\n");
    EXPECT_FLOAT_EQ(evaluate("areaAve(Pressure)@CASE:Case run.Inlet"), 90);
}

// Who closes a case doesn't want to know what has become of its file.
TEST_F(Load, ResultsThatGoTellNoNewsOfTheirFile) {
    // Three ways for a case to end: unloading it, closing everything, and having another file take
    // its place.
    for (const std::string& end : {std::string("> unload case=Case run\n"), std::string("> close\n"),
                                   "> load filename=" + folder + "other.res, multifile=new\n"}) {
        load("run.res", resultswriter::writeDuct);
        EXPECT_FLOAT_EQ(evaluate("areaAve(Pressure)@Inlet"), 100);
        resultswriter::writeDuct(folder + "other.res", 2);
        // The file vanishes while the case is open. A check of the file during the closing would
        // find that and give a warning that is of no use any more.
        std::filesystem::remove(folder + "run.res");
        run(end);
        EXPECT_EQ(warnings, Names()) << end;
        reader.clearAndReset();
    }
}

// The others may be as they were.
TEST_F(Load, TakesATimestepAnewWhoseFileIsWrittenAgain) {
    load("steps.res", resultswriter::writePumpFiles, "", 27);
    run("> load timestep=5\n");
    const std::string domain = "/DATA READER/CASE:Case steps/DOMAIN:Chamber";
    const std::vector<float> before = scalar("Pressure", domain);
    // Just the time of the file changes and its content stays, so the values must come out equal
    // although the file counts as written again.
    std::filesystem::last_write_time(folder + "steps_5.trn", std::filesystem::file_time_type::clock::now());
    warnings.clear();
    // Goes to another timestep and back, because the file of timestep 5 is looked at again when
    // the case returns to it.
    run("> load timestep=4\n> load timestep=5\n");
    EXPECT_EQ(scalar("Pressure", domain), before);
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("has been written again"), std::string::npos) << warnings[0];
    EXPECT_EQ(errors, Names());
}

TEST_F(Load, TakesFurtherTimestepsIntoTheActiveCase) {
    const std::string ductCase = "/DATA READER/CASE:Case duct", later = folder + "later.res";
    load("duct.res", resultswriter::writeDuct);
    resultswriter::writeDuct(later, 2);
    // Makes a second file with a pressure 50 Pa higher: the expression is set, writevariable
    // stores the result in the file that is loaded, and then the first file is opened again. The
    // pressure there runs from 150 to 170.
    run("> load filename=" + later +
        "\nSCALAR VARIABLE:Pressure\n  Expression = Pressure + 50 [Pa]\nEND\n"
        "> writevariable variable=Pressure\n> load filename=" +
        folder + "duct.res\n");
    // Reads the upper end of the variable's range, which covers the timesteps of the case: 120 for
    // the first file alone, and 170 once the second belongs to it.
    const auto largest = [] { return Quantity(value("/SCALAR VARIABLE:Pressure", "VarMax")).getVal(); };
    EXPECT_NEAR(largest(), 120, 1e-3);
    run("> addtimestep filename=" + later + "\n");
    EXPECT_EQ(value(ductCase, "Additional Timestep Files"), later);
    EXPECT_NEAR(largest(), 170, 1e-3);
    // Both files call their timestep 100. The added one is therefore listed as 101, and that is
    // the number to remove it by.
    run("> removetimestep timestep=101\n");
    EXPECT_EQ(value(ductCase, "Additional Timestep Files"), "");
    EXPECT_NEAR(largest(), 120, 1e-3);

    // The added file is deleted before a forced reload. The case has to open without it and name
    // it in one warning.
    run("> addtimestep filename=" + later + "\n");
    std::filesystem::remove(later);
    run("> load filename=" + folder + "duct.res, force_reload=true\n");
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings.front().find(later), std::string::npos);
}

// Such as the results at several operating points, which all end at the same iteration.
TEST_F(Load, AddedTimestepsOfTheSameNumberFollowEachOther) {
    const std::string comparison = "/DATA READER/CASE COMPARISON", one = folder + "one.res",
                      other = folder + "other.res";
    const auto listed = [] { return value("/DATA READER/CASE:Case duct", "Timestep List"); };
    load("duct.res", resultswriter::writeDuct);
    resultswriter::writeDuct(one, 2);
    resultswriter::writeDuct(other, 2);
    // All three files contain a timestep 100, so the added ones move on to the next free numbers,
    // 101 and 102.
    run("> addtimestep filename=" + one + "\n> addtimestep filename=" + other + "\n");
    EXPECT_EQ(listed(), "100, 101, 102");
    EXPECT_TRUE(exists(comparison)) << "there are timesteps to compare";
    run("> addtimestep filename=" + one + "\n");
    EXPECT_EQ(listed(), "100, 101, 102") << "a file that is there already is taken anew";
    // After 101 is gone, a forced reload must not close the gap. If the files were simply numbered
    // again, 102 would become 101, and what the user has set for it would mean another file.
    run("> removetimestep timestep=101\n> load filename=" + folder + "duct.res, force_reload=true\n");
    EXPECT_EQ(listed(), "100, 102") << "the other one keeps its number";
    run("> removetimestep timestep=102\n");
    // With a single timestep left there is nothing to compare, and the object for comparisons
    // goes.
    EXPECT_FALSE(exists(comparison));
}

TEST_F(Load, BladeRowsKeepTheirFinalStateAndAddedTimesteps) {
    const std::string rows = "/DATA READER/CASE:Case rows", later = folder + "later.res";
    load("rows.res", resultswriter::writeBladeRowAnnulus, "", 200);
    // The timesteps that the file offers by itself, and the one shown right after the load, which
    // is the final state.
    const std::string own = value(rows, "Timestep List"), final = expression("Current Time Step");
    std::filesystem::copy_file(folder + "rows.res", later);
    // Visits another timestep and then asks for -1. That must give the final state again, and not
    // the last entry of the list, which here would be the added file.
    run("> addtimestep filename=" + later + "\n> load timestep=105\n> load timestep=-1\n");
    EXPECT_EQ(expression("Current Time Step"), final) << "not the last of the period";
    const auto sample = [&](int count) {
        run("DATA READER:\n  CASE:Case rows\n    TBR OPTIONS:\n      Timestep Sampling = Uniform\n"
            "      Number of Timesteps = " +
            std::to_string(count) + "\n    END\n  END\nEND\n");
    };
    sample(3);
    // Three samples take the numbers 100 to 102, and the added file keeps the 120 that it had.
    EXPECT_EQ(value(rows, "Timestep List"), "100, 101, 102, 120");
    sample(21);
    // Now 21 samples need 120 for themselves, so the added file moves to 121.
    EXPECT_EQ(value(rows, "Timestep List"), own + ", 120, 121") << "behind the others";
    EXPECT_EQ(value(rows, "Additional Timestep Files"), later);
}

// As an object it would be a part of the results for all that works on them.
TEST_F(Load, AMisspeltPartIsNoPart) {
    load("duct.res", resultswriter::writeDuct);
    for (const std::string part : {"DOMAIN:Dukt", "BOUNDARY:Inlt", "PARTICLE CLOUD:Drops"}) {
        warnings.clear();
        // Setting a property in a block for a part that the results don't have would normally
        // create the object. It must end in one warning and no object.
        run("DATA READER:\n  CASE:Case duct\n    " + part + "\n      Visibility = On\n    END\n  END\nEND\n");
        EXPECT_EQ(warnings.size(), 1u) << part;
        EXPECT_FALSE(exists("/DATA READER/CASE:Case duct/" + part));
    }
}

TEST_F(Load, TurnsTheRotorOnly) {
    load("annulus.res", resultswriter::writeTurningAnnulus, "", 500);
    const std::string rotor = "/DATA READER/CASE:Case annulus/DOMAIN:Rotor";
    const std::string stator = "/DATA READER/CASE:Case annulus/DOMAIN:Stator";
    run("> load timestep=0\n");
    // One vertex stands for each domain. The position at timestep 0 is the reference for the
    // angles below.
    const Triplet before = store.getGeometry(rotor)->getVertices()[5],
                  still = store.getGeometry(stator)->getVertices()[5];
    for (const int step : {1, 4, 2}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        const Triplet after = store.getGeometry(rotor)->getVertices()[5];
        // The angle around the z axis between the vertex now and at timestep 0.
        const double turned = std::atan2(after.y(), after.x()) - std::atan2(before.y(), before.x());
        // The rotor turns by one radian per timestep. At step 4 the difference of two atan2()
        // values may be 4 or 4 - 2 pi, so the angles are compared by cosine and sine, which are
        // the same for both.
        EXPECT_NEAR(std::cos(turned), std::cos(step), 1e-4) << step;
        EXPECT_NEAR(std::sin(turned), std::sin(step), 1e-4) << step;
        EXPECT_EQ(store.getGeometry(stator)->getVertices()[5], still);
    }
    // The case is still at timestep 2. With the preference off, the vertex must go back to its
    // place at timestep 0 without a new load, and with it on again it must turn.
    run("> preferences Domain Rotation Behaviour=Never Rotate\n");
    EXPECT_NEAR(store.getGeometry(rotor)->getVertices()[5].x(), before.x(), 1e-6);
    run("> preferences Domain Rotation Behaviour=Automatic\n");
    EXPECT_GT(std::abs(store.getGeometry(rotor)->getVertices()[5].x() - before.x()), 0.01);
}

TEST_F(Load, AppendsACaseAndUnloadsItWithoutATrace) {
    load("duct.res", resultswriter::writeDuct);
    // Append Results is set and the update done before the snapshot, so that neither counts as a
    // trace of the case that comes and goes.
    run("DATA READER:\n  Append Results = true\nEND\n> forceupdate\n");
    const std::string before = getAllObjects(), range = value("/SCALAR VARIABLE:Pressure", "VarMax");
    load("pump.res", resultswriter::writePump, ", multifile=append", 27);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct,Case pump");
    EXPECT_FLOAT_EQ(volume(duct), 2);
    EXPECT_EQ(value("/DOMAIN GROUP:All Domains", "Member List"), std::string(duct) + "," + chamber);
    // Reads the values of the second case into the store, so that the unloading has something to
    // remove. The checks on the chamber below depend on it.
    scalar("Pressure", chamber);

    run("> unload case=Case pump\n");
    EXPECT_EQ(getAllObjects(), before);
    // Three samples with other units, domains and variables than the duct. The range of Pressure
    // must return to that of the duct alone, although the others have their own values.
    for (const auto write :
         {resultswriter::writeExchanger, resultswriter::writeAnnulus, resultswriter::writeBladeRowAnnulus}) {
        std::filesystem::remove(folder + "other.res");
        load("other.res", write, ", multifile=append", 100);
        EXPECT_TRUE(exists("/DATA READER/CASE:Case other"));
        run("> unload case=Case other\n");
        EXPECT_EQ(getAllObjects(), before) << "with the variables of the case that stays";
        EXPECT_EQ(value("/SCALAR VARIABLE:Pressure", "VarMax"), range);
    }
    EXPECT_EQ(value("/DATA READER", "Active Case Name"), "Case duct");
    EXPECT_TRUE(store.getVariablesInDomain(chamber).empty());
    EXPECT_FALSE(store.isGeometryStored(chamber));
    EXPECT_EQ(scalar("Pressure", duct).size(), 12u);

    // Unloads by file name this time, and it is the last case. The reader object, the time
    // expression and the data interface must then go, too.
    run("> unload file=" + folder + "duct.res\n");
    EXPECT_FALSE(exists("/DATA READER"));
    EXPECT_EQ(expression("Time"), "");
    EXPECT_EQ(DataReader::getDI(), nullptr);
}

// Whichever way it went, and though the other results have no such part.
TEST_F(Load, ACaseThatComesBackLooksAsItWasLeft) {
    const std::string piston = "/DATA READER/CASE:Case pump/BOUNDARY:Piston";
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump);
    // Settings at three places: on a boundary, on a domain, and in a view that lists the boundary
    // by its full path.
    run("DATA READER:\n CASE:Case pump\n  BOUNDARY:Piston\n   Transparency = 0.5\n  END\n  DOMAIN:Chamber\n"
        "   Number of Copies = 3\n  END\n END\nEND\nVIEW:View 1\n Object Visibility List = " +
        piston + "\nEND\n");
    // The empty option stands at both ends of the list, so that unloading is tried before and
    // after the other ways. It makes the case leave by an unload first; with the others it is
    // replaced by the load itself.
    for (const char* options : {"", ", multifile=overwrite", ", case=Case pump", ""}) {
        if (!*options)
            run("> unload case=Case pump\n");
        // The duct comes in between and has no Piston. With "case=Case pump" it even takes the
        // same case name, so the settings must outlast results that have no place for them.
        for (const char* file : {"duct.res", "pump.res"})
            run("> load filename=" + folder + file + options + "\n");
        EXPECT_EQ(value(piston, "Transparency"), "0.5") << options;
        EXPECT_EQ(value(chamber, "Number of Copies"), "3") << options;
        const Names shown = StringUtilities::stringToVector(value("/VIEW:View 1", "Object Visibility List"), ',');
        // Exactly one: with 0 the view would have lost the boundary, and with 2 it would have been
        // entered again when the case came back.
        EXPECT_EQ(std::ranges::count(shown, piston), 1) << options;
    }
}

TEST_F(Load, ASettingThatIsRefusedDoesntKeepTheResultsAway) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump);
    // The text is refused, but its first setting, three instances, stays on the domain, as the
    // checks below show. When the case is loaded again, the same combination must not stop the
    // load.
    EXPECT_THROW(run("DATA READER:\n CASE:Case pump\n  DOMAIN:Chamber\n   Number of Data Instances = 3\n"
                     "   Apply Rotation = Off\n  END\n END\nEND\n"),
                 Error);
    for (const std::string& gone : {std::string("unload case=Case pump"), "load filename=" + folder + "duct.res"}) {
        run("> " + gone + "\n> load filename=" + folder + "pump.res\n");
        EXPECT_EQ(value(chamber, "Number of Data Instances"), "3") << gone;
    }
}

TEST_F(Load, AMachineTellsItsSpeedAlsoWhenItIsLoadedAgain) {
    load("annulus.res", resultswriter::writeAnnulus, "", 500);
    const std::string names = value("/DATA READER/CASE:Case annulus", "Expression List");
    EXPECT_NE(names.find("Angular Velocity"), std::string::npos);
    // The same case is loaded over itself, and its list of expressions must come out equal, with
    // the speed still in it.
    load("annulus.res", resultswriter::writeAnnulus, ", force_reload=true, multifile=append", 500);
    EXPECT_EQ(value("/DATA READER/CASE:Case annulus", "Expression List"), names);
}

TEST_F(Load, ANumberIsNeverMadeOfAnotherCasesSpeed) {
    load("annulus.res", resultswriter::writeAnnulus, "", 500);
    // The height depends on the machine's speed: 0.005 m * 100 / 1 = 0.5 m. It is used at the end
    // to see which speed the plane was made with.
    run("PLANE:P\n  Option = XY Plane\n  Z = 0.005 [m] * omega / 1 [radian s^-1]\nEND\n");
    // The appended duct becomes the active case, and it has no speed. From here on "omega" without
    // a place in the annulus must fail and not quietly take the 100 of the other case.
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    for (const char* power : {"omega", "torque_z()@Outlet * Angular Velocity"})
        EXPECT_THROW(evaluate(power), Error) << power;
    // The location names the annulus, so its speed applies. The constant factor comes out of the
    // average, and the ratio is the speed itself, 100.
    EXPECT_NEAR(evaluate("ave(omega * Z)@CASE:annulus.Rotor Outlet / ave(Z)@CASE:annulus.Rotor Outlet"), 100, 1e-3);
    EXPECT_NEAR(evaluate("area()@CASE:annulus.Rotor Blade * omega / area()@CASE:annulus.Rotor Blade"), 100, 1e-4);
    // Loading a timestep of the annulus makes it the active case, and the bare "omega" is known
    // again.
    run("> load timestep=100, case=Case annulus\n");
    EXPECT_NEAR(evaluate("omega"), 100, 1e-4);
    // The torque is the duct's and the speed the annulus's. Their product would be a number with
    // the right units but no meaning, so it has to be refused in either order.
    for (const char* power : {"omega * torque_z()@CASE:duct.Outlet", "torque_z()@CASE:duct.Outlet * Angular Velocity"})
        EXPECT_THROW(evaluate(power), Error) << power;
    EXPECT_NEAR(evaluate("maxVal(Z)@P"), 0.5, 1e-4) << "made anew";
}

TEST_F(Load, KeepsTheSettingsOfAMachineForNewerResultsOfItOnly) {
    load("first.res", resultswriter::writeCompressorAnnulus, "", 500);
    // Changes what the file said about the machine, both the number of instances and the speed,
    // and saves it all in a state file for the last check.
    run("DATA READER:\n  CASE: Case first\n    DOMAIN: Rotor\n      Number of Data Instances = 12\n    END\n  "
        "END\nEND\n"
        "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Angular Velocity = 50 [s^-1]\n    END\n  END\nEND\n"
        "> savestate filename=" +
        folder + "first.cst\n");
    const auto expectRotor = [](const std::string& caseName, const char* instances, const char* passages) {
        const std::string rotor = "/DATA READER/CASE:Case " + caseName + "/DOMAIN:Rotor";
        EXPECT_EQ(value(rotor, "Number of Data Instances"), instances) << caseName;
        EXPECT_EQ(value(rotor, "Number of Passages in 360"), passages) << caseName;
    };
    // The same machine on a finer mesh. It counts as newer results of the first one, so the user's
    // 12 instances and the speed of 50 are kept.
    load("newer.res", resultswriter::writeCompressorAnnulus, ", multifile=new", 700);
    expectRotor("newer", "12", "12");
    EXPECT_EQ(expression("Angular Velocity"), "50 [s^-1]");

    // Another machine with 32 passages. Its own values have to apply: one instance and a speed of
    // 100.
    load("other.res", resultswriter::writePassage, ", multifile=new", 2000);
    expectRotor("other", "1", "32");
    EXPECT_NEAR(evaluate("Angular Velocity"), 100, 1e-4);
    // Settings that are dropped must be told, with their values, so that the user can enter them
    // again.
    const std::string told = StringUtilities::vectorToString(warnings, '\n');
    for (const char* gone : {"50 [s^-1]", "'Number of Data Instances = 12'"})
        EXPECT_NE(told.find(gone), std::string::npos) << told;
    // With load=false the state is applied to the results that are open. Its settings belong to
    // the first machine and must not reach this one.
    run("> readstate filename=" + folder + "first.cst, load=false\n");
    expectRotor("other", "1", "32");
}

TEST_F(Load, WhatIsMadeFromResultsWaitsForTheNextOnes) {
    load("duct.res", resultswriter::writeDuct);
    // The plane's position is calculated from the outlet, 0.25 * 2 = 0.5, and the contour stands
    // on it. Neither can be made while there are no results.
    run("PLANE:P\n  Option = YZ Plane\n  X = 0.25 * maxVal(X)@Outlet\nEND\n"
        "CONTOUR:C\n  Location List = Outlet\n  Colour Variable = Pressure\nEND\n");
    // Having nothing to stand on for the moment is not a mistake, so neither the unloading nor an
    // update may throw.
    EXPECT_NO_THROW(run("> unload case=Case duct\n"));
    EXPECT_NO_THROW(run("> forceupdate\n"));
    load("other.res", resultswriter::writeDuct);
    EXPECT_TRUE(errors.empty()) << errors.front();
    // The formula must have been kept, and not the last number or an empty setting.
    EXPECT_FLOAT_EQ(evaluate("ave(X)@P"), 0.5);
    // With results loaded, a name that doesn't exist is still a mistake and is refused.
    EXPECT_THROW(run("PLANE:P\n  X = nonsense\nEND\n"), Error);
}

TEST_F(Load, ABatchRunGoesOnWithoutThePlacesOfACaseThatItHasClosed) {
    load("duct.res", resultswriter::writeDuct);
    load("other.res", resultswriter::writeDuct, ", multifile=append");
    // One contour on the outlets of both cases, so that closing one of them takes away half of its
    // places and not the whole.
    run("CONTOUR:C\n  Location List = /DATA READER/CASE:Case duct/BOUNDARY:Outlet, "
        "/DATA READER/CASE:Case other/BOUNDARY:Outlet\nEND\n");
    // The flag is static and holds for the whole program, so it is set just around the unloading
    // and cleared before the test ends.
    Shortfalls::setBatchRun(true);
    run("> unload case=Case other\n");
    // Throws if the batch run has noted something that it must not pass over. What the user closed
    // on purpose isn't such a thing, but a warning still says what the contour leaves out.
    EXPECT_NO_THROW(Shortfalls::requireNone());
    Shortfalls::setBatchRun(false);
    EXPECT_NE(StringUtilities::vectorToString(warnings, '\n').find("C leaves out"), std::string::npos);
}

TEST_F(Load, GivesAnAppendedCaseAViewOfItsOwn) {
    // Creates the views and the viewport manager by hand, because the layout is read and changed
    // through these objects.
    run("VIEW:View 1\nEND\nVIEW:View 2\nEND\nVIEWPORT MANAGER:\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    EXPECT_EQ(value("/VIEW:View 2", "Object Visibility List"), "/WIREFRAME:Wireframe");
    run("DATA READER:\n  Open in New View = true\nEND\n");
    // With Open in New View on, the appended case gets the second view, and the layout splits so
    // that both can be seen. Each view then holds one case.
    load("pump.res", resultswriter::writePump, ", multifile=append", 27);
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "Horizontal Split");
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "Case duct");
    EXPECT_EQ(value("/VIEW:View 2", "Valid Case"), "Case pump");
    EXPECT_TRUE(ViewerInterface::instance()->getObjectPaths().contains("/WIREFRAME:Wireframe"));

    // The first view loses its case. The one viewport that remains must show View 2, where the
    // case that is left can be seen.
    run("> unload case=Case duct\n");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split");
    EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport 1 View"), "View 2");
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "");
    run("DATA READER:\n  Open in New View = false\nEND\n");
    // The option is off now, yet the views already belong to single cases. The duct returns to the
    // free View 1, and the pump stays in View 2.
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    EXPECT_EQ(getViewportViews(false), (Names{"View 1", "View 2"})) << "as before";
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "Case duct");
    EXPECT_EQ(value("/VIEW:View 2", "Valid Case"), "Case pump");
    run("DATA READER:\n  Open in New View = true\nEND\n");

    // The file that replaces both is in turn the first of them, the second, or a new one. In each
    // case one view is left.
    for (const char* next : {"duct.res", "pump.res", "next.res"}) { // in place of both
        load("duct.res", resultswriter::writeDuct, ", multifile=overwrite");
        load("pump.res", resultswriter::writePump, ", multifile=append", 27);
        EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "Horizontal Split") << next;
        load(next, resultswriter::writeDuct, ", multifile=overwrite");
        EXPECT_EQ(value("/VIEWPORT MANAGER", "Viewport Layout"), "No Split") << next;
    }
}

TEST_F(Load, KeepsSeveralCasesInStep) {
    load("pump.res", resultswriter::writePump, "", 8);
    std::filesystem::copy_file(folder + "pump.res", folder + "second.res");
    run("> load filename=" + folder + "second.res, multifile=append\n");
    const auto steps = [] {
        return value("/DATA READER/CASE:Case pump", "Current Timestep") + " " +
               value("/DATA READER/CASE:Case second", "Current Timestep");
    };
    run("DATA READER:\n  Timestep Sync Mode = By Time Value\nEND\n");
    // The timestep is changed for the pump's file, and the second case follows since both are kept
    // at the same time.
    reader.changeTimestep(4, folder + "pump.res", true, false);
    EXPECT_EQ(steps(), "4 4");
    const std::string before = getAllObjects();
    // Stops the change at later and later moments until it gets through. A stop between the two
    // cases must not leave one at 5 and the other at 4.
    for (int looks = 0; steps() == "4 4"; ++looks) {
        const StoppingUser user(looks);
        try {
            run("> load timestep=5\n");
        } catch (const Interrupt&) {
            ASSERT_EQ(getAllObjects(), before) << "stopped after " << looks;
        }
    }
    EXPECT_EQ(steps(), "5 5");
    EXPECT_EQ(value("/DATA READER", "Current Results File"), folder + "pump.res") << "that of the master case";
    run("DATA READER:\n  Timestep Sync Mode = Off\nEND\n");
    // Without synchronization the named case moves alone, so the two differ: 6 and 5.
    reader.changeTimestepByCase(6, "Case pump", false);
    EXPECT_EQ(steps(), "6 5");
    // The numbers in the second file now count as milliseconds, so its last one, timestep 10, is
    // at 1 ms. The pump's timestep 4 is at 0.4 s = 400 ms, and the nearest that the second case
    // has is its last.
    run("DATA READER:\n  Timestep Sync Mode = By Time Value\n  CASE:Case second\n    File Time Units = ms\n  "
        "END\nEND\n");
    reader.changeTimestep(4, folder + "pump.res", true, false);
    EXPECT_EQ(steps(), "4 10") << "0.4 s are long after its last ms";
}

TEST_F(Load, ARunJoinsOthersThatKeepStep) {
    // Four runs with different clocks: whole seconds, half seconds, milliseconds, and one with
    // step numbers but no times. Timesteps count from 1, so timestep 2 of a.cgns is at 1 s.
    writeSmallRun(folder + "a.cgns", {0, 1, 2, 3, 4, 5});
    writeSmallRun(folder + "b.cgns", {0, 0.5, 1, 1.5, 2, 2.5});
    writeSmallRun(folder + "ms.cgns", {0, 500, 1000, 1500});
    writeSmallRun(folder + "steady.cgns", {}, {100, 200, 300});
    // Loads one run, sets the mode, appends the other and returns the timestep at which the
    // appended one appears. -1 means that it was not matched to the first. The reset at the end
    // makes the calls independent of each other.
    const auto show = [this](const std::string& mode, const std::string& first, const std::string& next) {
        run("> load filename=" + folder + first + "\nDATA READER:\n  Timestep Sync Mode = " + mode +
            "\nEND\n> load filename=" + folder + next + ", multifile=append\n");
        // The appended case is the last one in the list of cases.
        const std::string shown =
            value("/DATA READER/CASE:" + DataReader::getCurrentCaseList().back(), "Current Timestep");
        reader.clearAndReset();
        return shown;
    };
    EXPECT_EQ(show("Off", "a.cgns, timestep=2", "b.cgns"), "-1");
    // Timestep 2 of the first run is at 1 s. The second has 0, 0.5 and 1, so its third timestep
    // fits.
    EXPECT_EQ(show("By Time Value", "a.cgns, timestep=2", "b.cgns"), "3");
    // The same moment in milliseconds: 1000 is the third entry.
    EXPECT_EQ(show("By Time Value", "a.cgns, timestep=2", "ms.cgns, timeUnit=ms"), "3");
    EXPECT_EQ(show("By Time Value", "a.cgns, timestep=2", "b.cgns, timestep=2"), "2") << "which the user names";
    // By index the times don't count, and timestep 2 goes with timestep 2.
    EXPECT_EQ(show("By Index", "a.cgns, timestep=2", "b.cgns"), "2");
    EXPECT_EQ(show("By Index", "b.cgns, timestep=6", "a.cgns"), "6");
    // A run without times has nothing that could be matched, in either order, and the appended one
    // opens as it would alone.
    EXPECT_EQ(show("By Time Value", "steady.cgns", "b.cgns"), "-1");
    EXPECT_EQ(show("By Index", "a.cgns, timestep=2", "steady.cgns"), "-1");
}

TEST_F(Load, ShowsNothingOfACaseWithoutAMatchingTimestep) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append", 8);
    run("PLANE:Cut\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\n"
        "DATA READER:\n  Timestep Sync Mode = By Index\nEND\n> load timestep=2\n");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Current Timestep"), "100") << "a steady case goes with each";
    // By Time Step with Same Step accepts equal numbers and no nearest one. The duct has just 100,
    // so for timestep 2 of the pump it has no match and is given -999.
    run("DATA READER:\n  Timestep Sync Mode = By Time Step\n  Timestep Match Criterion = Same Step\nEND\n"
        "> load timestep=2\n");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Current Timestep"), "-999");
    EXPECT_TRUE(scalar("Pressure", duct).empty());
    // A plane through both cases would reach x = 2 in the duct. The maximum of 1 shows that the
    // chamber alone is cut.
    EXPECT_FLOAT_EQ(FunctionCalculator::instance()->evaluate("maxVal", "Cut", "X", "", "").getVal(), 1);
    // First loads the case again in the state without a match, then asks for a real timestep. The
    // duct has to come back with its values and with its range of X up to 2.
    run("> load filename=" + folder +
        "duct.res, case=Case duct, timestep=-999, force_reload=true\n"
        "> load case=Case duct, timestep=100\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_EQ(scalar("Pressure", duct).size(), 12u);
    EXPECT_FLOAT_EQ(Quantity(value("/SCALAR VARIABLE:X", "VarMax")).getVal(), 2);
}

TEST_F(Load, TellsWhichFileAnotherOneReplacesUnderItsName) {
    load("duct.res", resultswriter::writeDuct, ", case=Design");
    load("variant.res", resultswriter::writeDuctVariant, ", case=Variant, multifile=append");
    EXPECT_EQ(warnings, Names());
    // Asks to append, but the name is in use, so the case of that name is replaced and the count
    // of cases stays at two. The warning must name the file that went.
    load("other.res", resultswriter::writeDuct, ", case=Design, multifile=append");
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Design,Variant");
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_NE(warnings[0].find("duct.res"), std::string::npos) << warnings[0];
}

TEST_F(Load, SamplesThePeriodOfBladeRows) {
    load("rows.res", resultswriter::writeBladeRowAnnulus, "", 200);
    const std::string rows = "/DATA READER/CASE:Case rows";
    // Sets the sampling options of the blade rows and returns the timesteps that the case then
    // has. Options from earlier calls stay set unless the text names them again.
    const auto sample = [&](const std::string& options) {
        run("DATA READER:\n  CASE:Case rows\n    TBR OPTIONS:\n" + options + "    END\n  END\nEND\n");
        return value(rows, "Timestep List");
    };
    const std::string own = value(rows, "Timestep List"), rotor = rows + "/DOMAIN:Rotor";
    // The length is that of the text and not the number of timesteps. "100, 101" has 8 characters,
    // so more than 10 means at least three timesteps.
    EXPECT_GT(own.size(), 10u);
    run("> load timestep=107\n"); // which the next sampling doesn't have
    const std::vector<float> before = scalar("Pressure", rotor);
    // Samples are numbered from 100 whatever their phase: 100 is now the phase 0.25 and 101 is
    // 0.5. The same number can thus mean other values than before, which is why the values are
    // compared next.
    EXPECT_EQ(sample("      Timestep Sampling = Value List\n      Phase Positions = 0.25, 0.5\n"), "100, 101");
    EXPECT_NE(scalar("Pressure", rotor), before);
    // Timestep 107 was 7 of 20 steps into the period, a phase of 0.35. That is nearer to 0.25 than
    // to 0.5, so the first sample is shown.
    EXPECT_EQ(value(rows, "Current Timestep"), "100") << "the nearest";
    EXPECT_EQ(warnings.size(), 0u);
    EXPECT_EQ(sample("      Timestep Sampling = Uniform\n      Number of Timesteps = 3\n"), "100, 101, 102");
    // A smallest phase of 2 lies beyond the period. The case goes back to the timesteps of the
    // file and gives one warning.
    EXPECT_EQ(sample("      Specify Phase Range = On\n      Minimum Phase = 2\n"), own);
    EXPECT_EQ(warnings.size(), 1u);

    std::filesystem::copy_file(folder + "rows.res", folder + "second.res");
    run("> load filename=" + folder +
        "second.res, multifile=append\n"
        "DATA READER:\n  Timestep Sync Mode = By Time Value\n  Master Results File = " +
        folder +
        "rows.res\n"
        "  CASE:Case rows\n    TBR OPTIONS:\n      Timestep Sampling = Value List\n"
        "      Phase Positions = 0.5, 0.75\n    END\n  END\nEND\n> load timestep=101\n");
    // In the first case 101 is now the second of the listed phases, 0.75. In the second, which has
    // its own 20 steps, that moment is 0.75 * 20 = 15 steps after 100.
    EXPECT_EQ(value("/DATA READER/CASE:Case second", "Current Timestep"), "115") << "three quarters of 20 steps";
    // The impossible range is set a second time. The count goes from 1 to 2 although two cases are
    // open and take part in the update.
    sample("      Timestep Sampling = Uniform\n      Specify Phase Range = On\n      Minimum Phase = 2\n");
    EXPECT_EQ(warnings.size(), 2u) << "said once";

    EXPECT_NE(expression("Phase"), "");
    // A variable of the user's that is built on the statistics of the blade rows. It must outlive
    // them.
    run("USER SCALAR VARIABLE:Swing\n  Expression = Force X.Trnsdv\nEND\n");
    // The duct comes, goes and comes again before the blade rows leave, so the variables are put
    // together from different sets of cases several times.
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    run("> unload case=Case duct\n");
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    run("> unload case=Case rows\n> unload case=Case second\n");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Force X.Trnsdv")) << "the duct has forces, but no statistics of them";
    EXPECT_TRUE(exists("/USER SCALAR VARIABLE:Swing")) << "it is the user's";
    load("duct.res", resultswriter::writeDuct, ", multifile=new");
    // The phase comes from the blade rows. Once a case without a period has replaced what was
    // there, the expression must be empty and not keep its last value.
    EXPECT_EQ(expression("Phase"), "") << "of a case that is gone";
}

TEST_F(Load, APhaseAndStatisticsBelongToTheirCase) {
    load("rows.res", resultswriter::writeBladeRowAnnulus, "", 500);
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    const std::string before = expression("Phase");
    // Changes the timestep of the blade rows and then makes the duct active. The phase must follow
    // the case that has a period, whichever one is active.
    reader.changeTimestepByCase(105, "Case rows", true);
    CaseUpdates::activateCase("Case duct");
    EXPECT_NE(expression("Phase"), before);
    // Timestep 105 is 5 of 20 steps after the start at 100, hence 0.25.
    EXPECT_NEAR(std::stod(expression("Phase")), 0.25, 1e-6);

    load("shaking.res", resultswriter::writeVibratingAnnulus, ", multifile=append", 500);
    // Uses a variable that the shaking case alone brings. When that case goes, the variable has to
    // go although the user's expression still names it.
    run("USER SCALAR VARIABLE:Swing\n  Expression = Total Mesh Displacement.Trnsdv\nEND\n");
    run("> unload case=Case shaking\n");
    EXPECT_FALSE(exists("/SCALAR VARIABLE:Total Mesh Displacement.Trnsdv"));
    // Statistics that the blade rows have too must stay, as their case is still loaded.
    EXPECT_TRUE(exists("/SCALAR VARIABLE:Pressure.Trnsdv"));
}

TEST_F(Load, MakesACaseOfEachConfiguration) {
    // Set before the load, because it decides how the configurations in the file are turned into
    // cases. The names are put together from the file and the configuration.
    run("DATA READER:\n  Multi Configuration File Load Option = Separate Cases\nEND\n");
    load("runs.res", resultswriter::writeConfigurations);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case runs_duct,Case runs_pump");
    EXPECT_EQ(value("/DATA READER", "Multi Configuration File Load Option"), "Separate Cases");
}

TEST_F(Load, CountsNoDomainThatIsMissingAtTheTimestep) {
    run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n");
    load("runs.res", resultswriter::writeConfigurations);
    run("> load timestep=103\n");
    // The volume of all domains that the case shows at 103, taken before timestep 100 has ever
    // been shown. At that moment nothing of the other configuration can be in the sum.
    const double alone = evaluate("volume()@CASE:Case runs.");
    // Now the domain of timestep 100 has been read as well. On the way back it must not be
    // counted, or the volume would be larger than before.
    run("> load timestep=100\n> load timestep=103\n");
    EXPECT_DOUBLE_EQ(evaluate("volume()@CASE:Case runs."), alone);
}

TEST_F(Load, HasTheExpressionsOfTheConfigurationThatIsShown) {
    run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n");
    load("runs.res", resultswriter::writeConfigurations);
    // The second turn checks the way back: an expression that was taken away at 103 has to return
    // at 100.
    for (int i = 0; i < 2; ++i) {
        run("> load timestep=100\n");
        EXPECT_NEAR(evaluate("Inlet Speed"), 2, 1e-6);
        run("> load timestep=103\n");
        EXPECT_THROW(evaluate("Inlet Speed"), Error);
    }
}

// A state names the surface and what the user has set there, whichever timestep it was saved at.
TEST_F(Load, HasTheSurfacesOfConfigurationsThatAreNotShown) {
    run("DATA READER:\n  Multi Configuration File Load Option = Single Case\nEND\n");
    load("runs.res", resultswriter::writeConfigurations, ", timestep=100");
    const std::string valve = "RES SURFACE:Valve\n  Transparency = 0.4\nEND\n";
    // At timestep 100 the surface isn't there to see, but its name must be accepted, both as a
    // member of a group and as an object with a setting.
    run("SURFACE GROUP:Group\n  Location List = Valve\nEND\nDATA READER:\nCASE:Case runs\n" + valve + "END\nEND\n");
    run("> load timestep=103\n");
    // When the configuration with the surface is shown, the setting made beforehand must apply,
    // and the group must find its member.
    EXPECT_EQ(value("/DATA READER/CASE:Case runs/RES SURFACE:Valve", "Transparency"), "0.4");
    EXPECT_EQ(evaluate("area()@Group"), evaluate("area()@Valve"));
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// Each of these timesteps has a mesh of its own: the same, the same with twice the size, and another.
TEST_F(Load, ReadsAMeshAgainOnlyWhenItsElementsChange) {
    resultswriter::writeDuct(folder + "first.res", 2);
    std::filesystem::copy(folder + "first.res", folder + "same.res");
    std::filesystem::copy(folder + "first.res", folder + "large.res");
    std::vector<double> vertices;
    // Lays out 3 x 2 x 2 points in the order of the duct's vertices, with doubled coordinates.
    // Vertex 5 is at (4, 2, 0), and the last one, 11, at (4, 2, 2).
    for (int i = 0; i < 12; ++i)
        vertices.insert(vertices.end(), {2.0 * (i % 3), 2.0 * (i / 3 % 2), 2.0 * (i / 6)});
    solverfile::DataSetWriter large(folder + "large.res");
    // Replaces the coordinates alone. The elements remain those of first.res, which is what makes
    // this file "the same mesh, moved".
    large.write({"G/CRDVX", "ZN1/VX"}, vertices, 3);
    large.close();
    resultswriter::writeDuct(folder + "fine.res", 64);
    // The files become the timesteps 100 to 103 in this order.
    loadSteps({"first.res", "same.res", "large.res", "fine.res"});

    const std::string domain = "/DATA READER/CASE:Case steps/DOMAIN:Duct";
    run("> load timestep=100\n");
    const Geometry* const mesh = store.getGeometry(domain);
    EXPECT_EQ(mesh->getNumVertices(), 12);
    // Twice the size in three directions gives 8 times the volume, 2 * 8 = 16. The last step
    // returns to 100, so the small coordinates must be read again.
    for (const auto& [step, size] : {std::pair(101, 2.f), std::pair(102, 16.f), std::pair(100, 2.f)}) {
        run("> load timestep=" + std::to_string(step) + "\n");
        // The same address means that the geometry was kept and just its vertices were moved. The
        // volume beside it proves that they really were.
        EXPECT_EQ(store.getGeometry(domain), mesh) << step;
        EXPECT_FLOAT_EQ(volume(domain), size) << step;
    }
    // This mesh has other elements, so it must be read whole. The volume is again 2, as it is the
    // same duct, but there are more vertices.
    run("> load timestep=103\n");
    EXPECT_GT(store.getGeometry(domain)->getNumVertices(), 12);
    EXPECT_FLOAT_EQ(volume(domain), 2);
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// A run that diverged for a while may leave such ranges in its file. Those of the values count then.
TEST_F(Load, FindsTheRangesThatTheFileGivesAsInfiniteOrNoNumber) {
    resultswriter::writeDuct(folder + "good.res", 64);
    const trovfile::File file(folder + "good.res");
    // A reference into what the file object holds, so the file has to stay open as long as the
    // ranges are read from it.
    const trovfile::DataSet& set = *file.find("R/VAR/RANGE", "EVERY", 0);
    for (const float limit : {INFINITY, -INFINITY, NAN}) {
        // Each turn starts from the good file again, so that a turn contains a single kind of bad
        // limit.
        std::filesystem::copy(folder + "good.res", folder + "duct.res",
                              std::filesystem::copy_options::overwrite_existing);
        std::vector<float> ranges = file.floats(set);
        // The ranges are stored as pairs, and the loop replaces the second number of each pair:
        // indices 1, 3, 5 and so on. The lower limits stay as they were.
        for (size_t i = 1; i < ranges.size(); i += 2)
            ranges[i] = limit;
        // The writer is a temporary and is gone at the end of the statement, so the file is
        // complete when the load below opens it.
        solverfile::DataSetWriter(folder + "duct.res").write({"R/VAR/RANGE"}, ranges, 24);
        run("> load filename=" + folder +
            "duct.res, multifile=new\nISOSURFACE:Surface\n  Variable = Pressure\n  Value = 110 "
            "[Pa]\n  Colour Mode = Variable\n  Colour Variable = Velocity\n  Range = Global\nEND\n");
        EXPECT_NEAR(evaluate("areaAve(Pressure)@Surface"), 110, 1e-3) << limit;
        // The limits have to be found from the values themselves, 100 at x = 0 and 120 at x = 2,
        // and without a warning, since nothing is wrong with the results.
        EXPECT_EQ(std::stod(value("/SCALAR VARIABLE:Pressure", "VarMin")), 100) << limit;
        EXPECT_EQ(std::stod(value("/SCALAR VARIABLE:Pressure", "VarMax")), 120) << limit;
        EXPECT_EQ(errors, Names()) << limit;
        EXPECT_EQ(warnings, Names()) << limit;
    }
}

TEST_F(Load, ColoursACutWithTheValuesOfItsDomain) {
    load("duct.res", resultswriter::writeDuct);
    const GeometryAutoPtr plane = GeometryAPI::instance()->newGeometry();
    // Cuts the mesh directly, without a plane object. The normal points along x and the distance
    // is 0.7, so the pressure on the cut is 100 + 10 * 0.7 = 107 everywhere.
    GeometryIntersector::intersectWithGeometry(plane.get(), duct, store.getGeometry(duct), {1, 0, 0}, 0.7f);
    const auto* pressure = dynamic_cast<ScalarVariable*>(plane->getVariable("Pressure"));
    ASSERT_TRUE(pressure);
    EXPECT_NEAR(pressure->getMin(), 107, 1e-4);
    EXPECT_NEAR(pressure->getMax(), 107, 1e-4);

    FloatYOLVectorConcrete flow;
    store.getMassFlow(flow, plane->getInterpolant(), "");
    // The sign depends on which way the cut faces, so the amount alone is compared.
    EXPECT_NEAR(std::fabs(flow.getSum()), 2, 1e-4);
}

TEST_F(Load, LoadsTheCasesThatAStateNames) {
    resultswriter::writeDuct(folder + "duct.res", 2);
    resultswriter::writePump(folder + "pump.res", 8);
    // Makes the block that a state file would have for one case. The file is named after the case,
    // so "gone" points to a file that has not been written.
    const auto caseBlock = [&](const std::string& name, const std::string& rest) {
        return "  CASE:Case " + name + "\n    Current Results File = " + folder + name + ".res\n" + rest + "  END\n";
    };
    // The load command has no file name. It has to take the files from the blocks, with the
    // timestep that a block gives.
    run("DATA READER:\n  Append Results = true\n  Current Results File = " + folder + "duct.res\n" +
        caseBlock("duct", "") + caseBlock("gone", "") + caseBlock("pump", "    Current Timestep = 4\n") +
        "END\n> load\n");
    EXPECT_FLOAT_EQ(volume(duct), 2);
    // Timestep 4 is at 0.4 s, so the volume is 1 + 0.2 * sin(0.8 pi) = 1.118. With the timestep of
    // the block ignored, it would be another one.
    EXPECT_NEAR(volume(chamber), 1 + 0.2 * std::sin(0.8 * M_PI), 1e-4);
    // One file that can't be found costs one error and its own case. The pump, which comes after
    // it in the text, is still loaded.
    ASSERT_EQ(errors.size(), 1u);
    EXPECT_NE(errors.front().find("gone.res"), std::string::npos);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct,Case pump");
}

TEST_F(Load, AnotherTimestepCostsNoOtherCaseWhateverTheNextLoadShallDo) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append");
    for (const char* action : {"timestep=3, case=Case pump", "timestep=2", "timestep=100, case=Case duct"}) {
        // Append Results is switched off before each command. That setting is meant for files, and
        // a change of timestep must not take it as a reason to drop the other case.
        run(std::string("DATA READER:\n  Append Results = false\nEND\n> load ") + action + "\n");
        EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct,Case pump") << action;
    }
    // A real load of a file does follow the setting and leaves one case.
    load("duct.res", resultswriter::writeDuct);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct");
}

TEST_F(Load, NamesNoTimestepOrMasterFileThatItDoesNotShow) {
    load("pump.res", resultswriter::writePump, ", timestep=77");
    EXPECT_EQ(warnings.size(), 1u);
    // The case doesn't keep the 77 that was asked for. It says -1, as for a load that names no
    // timestep.
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "-1");

    // The master file is the pump's, and the pump goes with the next load. The name must be
    // cleared, because no open case could answer to it.
    run("DATA READER:\n  Master Results File = " + folder + "pump.res\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    EXPECT_EQ(value("/DATA READER", "Master Results File"), "");
}
