/*
 * Saves the state of a post-processing session, reads it back under changed conditions and checks
 * which objects, cases, values and warnings result. Most tests write and load sample results, make
 * objects with command text, save, then move files, unload cases or load other results before
 * reading again. What they expect depends on the options: overwrite replaces the scene, append
 * adds to it, and load tells whether the state opens its own results. They share the fixture's
 * folder, its reader and its lists of errors and warnings, so a test that counts the warnings of
 * one step empties the list first. The last two tests turn to undo and to recorded sessions, where
 * a text must run as one unit.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/commands/StateBackup.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/SmallRun.h"
#include "io/samples/HalfDuct.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/ZAQInterface.h"

using namespace yol;

namespace {

// Each TEST_F below gets a fresh object of this class. File names are joined to folder without a
// separator, so folder has to end with one, and a name such as "then/a.cst" reaches into a
// subfolder that the test must have created.
class State : public EngineFixture {
  protected:
    // The overwrite mode lets a test save under one name several times, as those do that write
    // b.cst or a.cst in a loop.
    void save(const std::string& name) const { run("> savestate filename=" + folder + name + ", mode=overwrite\n"); }
    // The options follow the name directly, so they have to begin with a comma. When they are left
    // out, the command's own defaults decide; tests such as AppendedSaysAllOfItsObjects rely on
    // these keeping the objects that the state doesn't have.
    void read(const std::string& name, const std::string& options = "") const {
        run("> readstate filename=" + folder + name + options + "\n");
    }
    // Gives the message of an Error, or an empty string when the reading succeeds. A test that
    // searches the result for a reason therefore also fails when no error came. Exceptions of
    // other types pass through.
    std::string errorOfReading(const std::string& name, const std::string& options = "") const {
        try {
            read(name, options);
        } catch (const Error& error) {
            return error.getMessage();
        }
        return "";
    }
    // Without the comment that holds the date.
    std::string contents(const std::string& name) const {
        const std::string text = YOLStream(folder + name).getFileAsString();
        // The cut is made before the first line break, so the text starts with '\n', and a search
        // for a line by "\n" and its beginning also finds the second line of the file. A file
        // without a line break makes substr throw, as npos lies beyond its end.
        return text.substr(text.find('\n'));
    }
    // For states whose objects may stand in another order. Repeated lines are kept, so their
    // number counts, but a line that has moved from one object to another goes unnoticed; where
    // order matters, compare contents instead.
    Names getSortedLines(const std::string& name) const {
        Names lines = StringUtilities::stringToVector(contents(name), '\n');
        std::ranges::sort(lines);
        return lines;
    }
    // Replaces the scene and opens the results that the state names. The leading comma is needed
    // because read puts the options right behind the file name.
    static constexpr const char* whole = ", mode=overwrite, load=true";
    // Cases are named after their files, duct.res giving Case duct, so this path exists just while
    // a case of that name is open. It serves as a place for a user's setting, mostly a colour,
    // that has to survive.
    static constexpr const char* inlet = "/DATA READER/CASE:Case duct/BOUNDARY:Inlet";
};

} // namespace

// A full round trip through an emptied program. The two texts are compared as they are, so the
// order of the objects counts here as well as their values.
TEST_F(State, SavedAgainIsTheSameText) {
    run("PLANE: Made before the results\n  X = 1 [m]\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append");
    // The sample mixes what is easily lost on the way: a variable's value with a unit, a domain of
    // the second case, names that reach the command text as Cut \#1 and Cut \#2, a colour by
    // variable, a setting of a boundary and an expression with a unit.
    run("ISOSURFACE: Iso\n  Variable = Pressure\n  Value = 105 [Pa]\nEND\n"
        "PLANE: Z\n  Option = XY Plane\n  Domain List = /DATA READER/CASE:Case pump/DOMAIN:Chamber\nEND\n"
        "PLANE: Cut \\#1\nEND\nPLANE: Cut \\#2\nEND\n"
        "PLANE: A\n  Colour Mode = Variable\n  Colour Variable = Pressure\nEND\n"
        "DATA READER:\n  CASE: Case duct\n    BOUNDARY: Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n"
        "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Head = Pressure / 9.81 [m s^-2]\n    END\n  END\nEND\n");
    save("a.cst");
    reader.clearAndReset();
    // Without this check, objects left over from before the reset could make the texts agree
    // although the state had brought nothing.
    ASSERT_FALSE(exists("/PLANE:A"));

    read("a.cst", whole);
    save("b.cst");
    EXPECT_EQ(contents("b.cst"), contents("a.cst"));
    EXPECT_EQ(value(inlet, "Colour"), "1, 0, 0");
    // A volume needs the mesh, so this shows that the results themselves were opened, and not
    // merely that the case is named in the text.
    EXPECT_FLOAT_EQ(volume("/DATA READER/CASE:Case duct/DOMAIN:Duct"), 2);
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// Command text may speak of a case that isn't open. Its settings must not get into a saved state,
// yet the session holds them until results are loaded under that name, and then applies them.
TEST_F(State, KnowsNoCaseThatWasOnlyNamed) {
    load("duct.res", resultswriter::writeDuct);
    run("DATA READER:\n  CASE: Case later\n    BOUNDARY: Outlet\n    END\n"
        "    BOUNDARY: Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n");
    load("pump.res", resultswriter::writePump, ", multifile=append");
    run("> load timestep=3\n");
    save("a.cst");
    EXPECT_EQ(contents("a.cst").find("Case later"), std::string::npos);

    load("later.res", resultswriter::writeDuct, ", multifile=append, case=Case later");
    EXPECT_EQ(value("/DATA READER/CASE:Case later/BOUNDARY:Inlet", "Colour"), "1, 0, 0");
    EXPECT_TRUE(errors.empty()) << errors.front();
}

// Here the state file is run by readsession instead of readstate. It then brings its plane, but
// neither opens its own results nor puts their file name or their case in place of those of the
// pump.
TEST_F(State, OneThatIsPlayedLeavesOtherResultsTheirNames) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE: P\nEND\n");
    save("a.cst");
    run("> close\n");
    load("pump.res", resultswriter::writePump);
    run("> readsession filename=" + folder + "a.cst\n");
    EXPECT_TRUE(exists("/PLANE:P"));
    EXPECT_EQ(value("/DATA READER", "Current Results File"), folder + "pump.res");
    EXPECT_FALSE(exists("/DATA READER/CASE:Case duct"));
    EXPECT_TRUE(warnings.empty()) << warnings.front();
}

TEST_F(State, AddedBesideOtherResultsSpeaksOfItsOwn) {
    load("duct.res", resultswriter::writeDuct);
    // The place depends on the case that the expression is evaluated in. The outlet of the duct
    // lies at X = 2, which gives 0.25 * 2 = 0.5; that of the variant lies at 1.5, which gives
    // 0.375.
    run("PLANE: P\n  Option = YZ Plane\n  X = 0.25 * maxVal(X)@Outlet\nEND\n");
    save("a.cst");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("> delete P\n");
    // The variant was loaded last and is the active case now. The plane was made for the duct,
    // which is still open, so its expression has to be evaluated there.
    read("a.cst", ", mode=append, load=false");
    EXPECT_NEAR(evaluate("maxVal(X)@P"), 0.5, 1e-5) << "not 0.375, as in the active case";
    // With the duct gone, the variant is the one case left, and the same state now has to use it.
    run("> unload case=Case duct\n");
    read("a.cst", ", mode=overwrite, load=false");
    EXPECT_NEAR(evaluate("maxVal(X)@P"), 0.375, 1e-5) << "in the place of its results";
}

// They count in the units of the results that were loaded first, here millimetres, also when those are gone.
TEST_F(State, NumbersWithoutUnitsMeanWhatTheyMeant) {
    load("exchanger.res", resultswriter::writeExchanger);
    load("duct.res", resultswriter::writeDuct, ", multifile=append");
    // The exchanger set the units and is unloaded before the objects are made. P has a bare
    // number, Q gets its place from an expression without a unit, 1000 / 2 = 500, and R from a
    // value calculated on Q, so a number can go wrong in three ways.
    run("> unload case=Case exchanger\nPLANE: P\n  Option = YZ Plane\n  X = 500\nEND\n"
        "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Whole = 1000\n    END\n  END\nEND\n"
        "PLANE: Q\n  Option = YZ Plane\n  X = Whole / 2\nEND\n"
        "PLANE: R\n  Option = YZ Plane\n  X = ave(X)@Q\nEND\n"
        "ISOSURFACE: I\n  Variable = Pressure\n  Value = 0.105\nEND\n");
    // The pressure on P is 105 Pa. As 1 Pa is 1 kg/(m s^2), this is 0.105 kg/(mm s^2) when lengths
    // count in millimetres.
    const auto check = [] {
        EXPECT_NEAR(evaluate("ave(X)@P"), 500, 1e-2);
        EXPECT_NEAR(evaluate("ave(X)@Q"), 500, 1e-2);
        EXPECT_NEAR(evaluate("ave(Pressure)@P"), 0.105, 1e-5); // kg/(mm s^2)
    };
    // The same check runs before saving and after reading, so a failure here means that the scene
    // was wrong from the start and not that the state has changed it.
    check();
    save("a.cst");
    read("a.cst", whole);
    check();

    reader.clearAndReset();
    // The session now counts in metres, while the state was written in millimetres. Added to it,
    // 500 has to become 0.5 and the isosurface's 0.105 has to become 105, so that the objects stay
    // at the same place in the duct.
    run("> load filename=" + folder + "duct.res\n"); // in metres
    read("a.cst", ", mode=append");
    for (const char* plane : {"P", "Q", "R"})
        EXPECT_NEAR(evaluate("ave(X)@" + std::string(plane)), 0.5, 1e-5) << plane;
    EXPECT_NEAR(evaluate("ave(Pressure)@I"), 105, 1e-2);
    // Even when the state may load its own results, the units of a session that is already open
    // stay as they were.
    read("a.cst", ", mode=append, load=true");
    EXPECT_EQ(value("/DATA READER", "File Length Units"), "m");
}

TEST_F(State, FindsResultsThatHaveMovedWithIt) {
    const std::string then = folder + "then/", now = folder + "now/";
    std::filesystem::create_directories(then + "new/");
    load("then/duct.res", resultswriter::writeDuct);
    // Both cases have a file called duct.res, in different folders. A search by name alone would
    // give them the same file, so their place relative to the state has to be kept too.
    load("then/new/duct.res", resultswriter::writeDuct, ", multifile=append, case=Case new");
    // This file is written without being loaded, as it becomes a further timestep of Case duct and
    // not a case of its own.
    resultswriter::writeDuct(then + "later.res", 2);
    run("> addtimestep case=Case duct, filename=" + then + "later.res\n");
    save("then/a.cst");
    // From here on none of the paths in the state exists. Renaming the folder keeps the files in
    // the same places relative to the state.
    std::filesystem::rename(then, now);
    read("now/a.cst", whole);
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Current Results File"), now + "duct.res");
    EXPECT_EQ(value("/DATA READER/CASE:Case new", "Current Results File"), now + "new/duct.res");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Additional Timestep Files"), now + "later.res");
    // One warning for each file that was found elsewhere: the two results and the added timestep.
    // It is an ASSERT because the next line uses the first element.
    ASSERT_EQ(warnings.size(), 3u);
    EXPECT_NE(warnings[0].find("Local results file with the same name was loaded instead"), std::string::npos);
}

// A project with a folder for each kind of file, which is renamed twice.
TEST_F(State, FindsWhatLiesBesideItsFolder) {
    for (const char* part : {"post", "results", "measured"})
        std::filesystem::create_directories(folder + "first/" + part);
    load("first/results/run.res", resultswriter::writeDuct);
    // This one lies a level above the folder of the state, whereas run.res and line.csv lie in
    // folders beside it.
    load("first/above.res", resultswriter::writeDuct, ", multifile=append");
    write("first/measured/line.csv", "[Data]\nX [ m ], Y [ m ], Z [ m ]\n0, 0, 0\n0, 0, 2\n");
    run("POLYLINE: L\n  Option = From File\n  Input File = " + folder + "first/measured/line.csv\nEND\n");
    save("first/post/a.cst");
    // It bears the name of the wanted results and lies right next to the state. The case was
    // opened from the results folder, so that file has to be preferred to the nearer one.
    resultswriter::writeDuct(folder + "first/post/run.res", 2); // is another run
    // Each call renames the project and reads the state at its new place, so calls have to follow
    // each other as a chain: first to second, then second to third. The state isn't saved in
    // between and still holds the paths of the first folder.
    const auto readIn = [&](const std::string& before, const std::string& project) {
        std::filesystem::rename(folder + before, folder + project);
        read(project + "/post/a.cst", whole);
        EXPECT_EQ(value("/DATA READER/CASE:Case run", "Current Results File"), folder + project + "/results/run.res");
        EXPECT_EQ(value("/POLYLINE:L", "Input File"), folder + project + "/measured/line.csv");
    };
    readIn("first", "second");
    EXPECT_EQ(value("/DATA READER/CASE:Case above", "Current Results File"), folder + "second/above.res");

    // With the other run gone, the one in the results folder is the single run.res that is left to
    // be found.
    std::filesystem::remove(folder + "second/post/run.res");
    const std::string text = contents("second/post/a.cst"); // an older state doesn't tell where it was
    // Drops what stands before the line COMMAND FILE. The + 1 skips the line break that was part
    // of the search, so the file begins with that line.
    write("second/post/a.cst", text.substr(text.find("\nCOMMAND FILE") + 1));
    // The folders beside the state are still searched, so readIn expects the same two files as
    // before.
    readIn("second", "third");
    EXPECT_FALSE(exists("/DATA READER/CASE:Case above")); // any file above a state may have that name
}

TEST_F(State, KeepsACaseThatHasNoTimestepToShow) {
    // Gives -999 when the pump has no timestep for the time that is shown, which is the situation
    // this test needs.
    const auto shown = [] { return value("/DATA READER/CASE:Case pump", "Current Timestep"); };
    load("pump.res", resultswriter::writePump, "", 8);
    load("plate.res", resultswriter::writeHeatedPlate,
         ", multifile=append"); // its last time is beyond those of the pump
    // Cases are matched by equal time, and step 3 of the plate has a time that the pump lacks. The
    // order matters: the criterion has to be set before the step is loaded, so that the pump
    // follows it.
    run("DATA READER:\n  Timestep Sync Mode = By Time Value\n  Timevalue Match Criterion = Same Value\nEND\n"
        "> load timestep=3\n");
    // An ASSERT, since the rest would prove nothing if the pump had found a step after all.
    ASSERT_EQ(shown(), "-999");
    save("a.cst");
    read("a.cst", whole);
    EXPECT_EQ(shown(), "-999");
    // The time of step 2 exists in the pump, where that step has the number 10. So the case was
    // kept in working order, and can show results again as soon as a time fits.
    run("> load timestep=2\n");
    EXPECT_EQ(shown(), "10");
    EXPECT_EQ(errors, Names());
}

// The solver has run again, and written its results at other intervals.
TEST_F(State, OpensARunAtTheTimeThatItShowed) {
    // One way in which the run may have been written anew, with the step that has to be shown
    // after reading and the number of warnings expected. A run may lack times or iterations; the
    // list is then empty.
    struct Again {
        cgnsNodes::Reals times;
        cgnsNodes::Ints iterations;
        std::string expected;
        size_t warnings = 0;
    };
    // Opens the run that is in the folder at the given step, saves it, and then reads this one
    // state against each new version of the file. The caller has to write the first version before
    // the call, because the loop replaces it.
    const auto check = [this](const std::string& step, const std::vector<Again>& runs) {
        run("> load filename=" + folder + "run.cgns, timestep=" + step + ", multifile=overwrite\n");
        save("a.cst");
        // The fourth name differs from that of the member, since a binding called warnings would
        // hide the fixture's list, which is used below.
        for (const auto& [times, iterations, expected, count] : runs)
            for (const std::string mode : {"overwrite", "append"}) {
                // The file is written before the reset and the load, so that in append mode the
                // open case already shows the new run.
                writeSmallRun(folder + "run.cgns", times, iterations);
                reader.clearAndReset();
                if (mode == "append") // to results that are open
                    run("> load filename=" + folder + "run.cgns\n");
                // Loading the file may have warned as well, and only what the reading itself says
                // is counted.
                warnings.clear();
                read("a.cst", ", load=true, mode=" + mode);
                EXPECT_EQ(value("/DATA READER/CASE:Case run", "Current Timestep"), expected)
                    << mode << " " << testing::PrintToString(times) << testing::PrintToString(iterations);
                EXPECT_EQ(warnings.size(), count) << mode << " " << testing::PrintToString(warnings);
            }
    };
    writeSmallRun(folder + "run.cgns", {0, 1, 2, 3, 4});
    // Steps count from 1, so step 3 showed the time 2. Among 0, 0.5, 1, 1.5, 2, 2.5 this time is
    // the fifth, in 2, 3, 4 it is the first, and with iterations 0, 10, 20, 30 its step is called
    // 20. Among 0, 1.5, 3, 4.5 it is missing, so the nearest, 1.5, is taken as step 2 with a
    // warning. The last run has no times, and the number 3 itself is looked for.
    check("3", {{{0, 1, 2, 3, 4, 5, 6}, {}, "3"},
                {{0, 0.5, 1, 1.5, 2, 2.5}, {}, "5"},
                {{2, 3, 4}, {}, "1"},
                {{0, 1, 2, 3}, {0, 10, 20, 30}, "20"},
                {{0, 1.5, 3, 4.5}, {}, "2", 1},
                {{}, {1, 2, 3, 4}, "3"}});
    writeSmallRun(folder + "run.cgns", {0, 1, 2, 3, 4});
    // A step asked for as -1 is kept as -1 and not tied to the time that it showed, also when the
    // run has grown from five times to seven.
    check("-1", {{{0, 1, 2, 3, 4, 5, 6}, {}, "-1"}});
    writeSmallRun(folder + "run.cgns", {}, {100, 200, 300});
    // Without times in the saved run, the iteration identifies the step, even if the new run has
    // times. When 200 is missing, 100 and 300 are equally far away; the earlier one is taken, with
    // a warning.
    check("200", {{{}, {100, 200, 300, 400}, "200"}, {{0, 1, 2}, {100, 200, 300}, "200"}, {{}, {100, 300}, "100", 1}});
}

// The solver has run again, and written another model under the same name.
TEST_F(State, FindsTheFilesOfItsObjectsFromElsewhere) {
    load("duct.res", resultswriter::writeDuct);
    std::filesystem::create_directory(folder + "moved");
    // The stream is a temporary object, so the file is closed at the end of this statement and
    // complete when the polyline reads it.
    std::ofstream(folder + "line.csv") << "[Data]\nX [ m ], Y [ m ], Z [ m ]\n0, 0, 0\n0, 0, 2\n";
    // A path relative to the current directory, as a user might type it. The session keeps it as
    // typed, but the state has to hold the full path, since it may be read from another directory.
    const std::string typed = std::filesystem::relative(folder + "line.csv");
    run("POLYLINE: L\n  Option = From File\n  Input File = " + typed + "\nEND\n");
    EXPECT_EQ(value("/POLYLINE:L", "Input File"), typed);
    save("a.cst");
    EXPECT_NE(contents("a.cst").find("Input File = " + folder + "line.csv\n"), std::string::npos) << contents("a.cst");

    // The points and the state move together, so the full path in the state leads nowhere and the
    // file has to be found beside the state.
    std::filesystem::rename(folder + "line.csv", folder + "moved/line.csv");
    std::filesystem::rename(folder + "a.cst", folder + "moved/a.cst");
    read("moved/a.cst", whole);
    EXPECT_EQ(value("/POLYLINE:L", "Input File"), folder + "moved/line.csv");
    // The line runs from 0, 0, 0 to 0, 0, 2, so the length 2 shows that the points were read and
    // not merely that the path was corrected.
    EXPECT_EQ(evaluate("length()@L"), 2);
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(State, TellsOfNewResultsWhatTheySayThemselves) {
    const std::string plane = "PLANE: Cut\n  Option = XY Plane\nEND\n";
    load("run.res", resultswriter::writeDuct);
    run(plane);
    save("old.cst");
    // The same file name now holds another model. The old state still describes the duct, and none
    // of that may stay in a state saved after it was read with the pump.
    load("run.res", resultswriter::writePump, "", 8);
    read("old.cst", whole);
    save("reopened.cst");
    run("> close\n");
    // The second half repeats the work from an empty program, to get the text of a session that
    // has never seen the duct. Without the reset, leftovers could appear in both texts and go
    // unnoticed.
    reader.clearAndReset();
    load("run.res", resultswriter::writePump, "", 8);
    run(plane);
    save("fresh.cst");
    // The objects were made in a different sequence in the two sessions, so just the lines are
    // compared and not their order.
    EXPECT_EQ(getSortedLines("reopened.cst"), getSortedLines("fresh.cst"));
}

TEST_F(State, KnowsAMachineByTheNumbersOfItsResultsNotOfTheUser) {
    const std::string rotor = "/DATA READER/CASE:Case run/DOMAIN:Rotor";
    load("run.res", resultswriter::writeAnnulus);
    // The 32 is the trap here. If the state knew its machine by the number that the user has
    // entered, it would take the other one for the same, and the 3 copies would go to it as well.
    run("DATA READER:\n  CASE: Case run\n    DOMAIN: Rotor\n      Number of Copies = 3\n"
        "      Number of Passages in 360 = 32\n    END\n  END\nEND\n"); // as many as the other machine has
    save("machine.cst");
    // With the results that the state was saved with, both entries of the user have to come back.
    read("machine.cst", whole);
    EXPECT_EQ(value(rotor, "Number of Copies"), "3");
    EXPECT_EQ(value(rotor, "Number of Passages in 360"), "32");
    run("> close\n");
    load("run.res", resultswriter::writePassage, "", 2000);
    // The results in run.res are those of the other machine now, and load=false keeps them open.
    // The copies stay at 1, although the case and the domain have the same names as in the state.
    read("machine.cst", ", mode=overwrite, load=false");
    EXPECT_EQ(value(rotor, "Number of Copies"), "1");
}

// Those that need only an axis stay when the machine's components are switched off.
TEST_F(State, HasTheTurboVariablesOfItsMachineOnly) {
    const Names variables = {"Velocity Axial", "Velocity Streamwise", "Span"};
    load("run.res", resultswriter::writeAnnulus);
    run("> turbo init\n> turbo more_vars\n");
    // The unit serves as a mark: where it is found after reading, the state has brought the
    // variable's setting.
    for (const std::string& name : variables)
        run("SCALAR VARIABLE: " + name + "\n  User Units = km\nEND\n");
    save("machine.cst");
    // Switching the components off takes Velocity Streamwise away but leaves Velocity Axial, so
    // the two states differ in what they may bring back.
    run("> turbo uninit\n");
    save("axis.cst");
    // The whole machine is read first, so Velocity Streamwise exists when axis.cst is read, and
    // the second round also shows that overwriting removes it again.
    for (const auto& [state, isWhole] : {std::pair{"machine.cst", true}, {"axis.cst", false}}) {
        read(state, whole);
        EXPECT_EQ(value("/SCALAR VARIABLE:Velocity Axial", "User Units"), "km") << state;
        EXPECT_EQ(value("/SCALAR VARIABLE:Velocity Streamwise", "User Units"), isWhole ? "km" : "no object");
    }
    run("> close\n");
    // The duct has no machine, and load=false keeps the state from opening its own. None of the
    // three variables may come along, even though the state holds settings for them.
    load("duct.res", resultswriter::writeDuct);
    read("machine.cst", ", mode=overwrite, load=false");
    for (const std::string& name : variables)
        EXPECT_FALSE(exists("/SCALAR VARIABLE:" + name)) << name;
}

// It lists the legend before the domains, whose axis gives the plot its values.
TEST_F(State, WithALegendOfADistanceFromTheAxisReadsWithoutErrors) {
    reader.setInitialState([] { run(makeInitialObjects()); });
    reader.clearAndReset();
    load("duct.res", resultswriter::writeDuct);
    run("> turbo setup_cyl\nPLANE: P\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\n"
        "CONTOUR: C\n  Location List = P\n  Colour Variable = Radius\n  Contour Range = Local\nEND\n"
        "> show C\n> autolegend plot=/CONTOUR:C\n");
    // Measured before saving, as the measure for the value after reading. The variable depends on
    // the axis that the turbo command has set up, so a lost axis would show here.
    const double radius = evaluate("areaAve(Radius)@P");
    save("radius.cst");
    reader.clearAndReset();
    read("radius.cst", whole);
    EXPECT_EQ(errors, Names());
    EXPECT_NEAR(evaluate("areaAve(Radius)@P"), radius, 1e-6);
    // Keeps the comparison above from passing with two zeros.
    EXPECT_GT(radius, 0.5);
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "File Is Turbo"), "true") << "as after 'turbo setup_cyl'";
}

TEST_F(State, KeepsWhatTheUserHasMadeOfAnExpressionOfTheResults) {
    load("duct.res", resultswriter::writeDuct);
    // The duct defines this expression itself, with the value 2. Doubled it would give 4, while
    // the user's 7 gives 14, so the checks tell whose definition is in use.
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Inlet Speed = 7 [m s^-1]\n    END\n  END\nEND\n");
    EXPECT_FLOAT_EQ(evaluate("2 * Inlet Speed"), 14);
    save("a.cst");
    reader.clearAndReset();
    read("a.cst", whole);
    EXPECT_FLOAT_EQ(evaluate("2 * Inlet Speed"), 14);
    // Reading the file again brings its own definition along once more, and this must not replace
    // the user's.
    run("> load filename=" + folder + "duct.res, force_reload=true\n");
    EXPECT_FLOAT_EQ(evaluate("2 * Inlet Speed"), 14);
}

TEST_F(State, BringsNoExpressionOfItsResultsToOthers) {
    load("duct.res", resultswriter::writeDuct); // defines Inlet Speed
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Own = 3 [m]\n    END\n  END\nEND\n");
    // At this point Inlet Speed is still as the duct defined it, so a.cst must treat it as part of
    // the results. In edited.cst it is the user's own and has to go wherever the state goes.
    save("a.cst");
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Inlet Speed = 7 [m s^-1]\n    END\n  END\nEND\n");
    save("edited.cst");
    reader.clearAndReset();
    load("variant.res", resultswriter::writeDuctVariant);
    read("a.cst", ", mode=append, load=false");
    EXPECT_FLOAT_EQ(evaluate("Own"), 3);
    // The variant defines no such expression, so an Error shows that a.cst has left it behind.
    EXPECT_THROW(evaluate("Inlet Speed"), Error);
    read("edited.cst", ", mode=append, load=false");
    // The same expression does come with the other state, because the user had changed it.
    EXPECT_FLOAT_EQ(evaluate("Inlet Speed"), 7);
}

// Three levels are at work: the user's value 9, the duct's definition 2 that covers it while the
// case is open, and the 9 that has to reappear when the case goes. The state and a second state
// read on top of it have to carry the covered value along.
TEST_F(State, GivesBackTheUsersExpressionWhenResultsThatReplacedItGo) {
    load("pump.res", resultswriter::writePump);
    save("pump.cst");
    reader.clearAndReset();
    run("LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Inlet Speed = 9 [m s^-1]\n    END\n  END\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    EXPECT_FLOAT_EQ(evaluate("Inlet Speed"), 2);
    EXPECT_EQ(warnings.size(), 1u);
    // Saved while the duct's 2 is in force, so the state has to hold the user's 9 as well, or the
    // end of the test could not get it back.
    save("a.cst");
    run("> unload case=Case duct\n");
    EXPECT_FLOAT_EQ(evaluate("Inlet Speed"), 9);
    reader.clearAndReset();
    read("a.cst", whole);
    EXPECT_FLOAT_EQ(evaluate("Inlet Speed"), 2);
    EXPECT_EQ(warnings.size(), 1u) << "the user knows";
    // The state of the pump knows nothing of the expression. Adding it between the reading and the
    // unloading must not lose the value that is waiting.
    read("pump.cst", ", mode=append, load=true");
    run("> unload case=Case duct\n");
    EXPECT_FLOAT_EQ(evaluate("Inlet Speed"), 9);
}

TEST_F(State, GivesTheCasesOfAPlatformTheirTimesteps) {
    load("pump.res", resultswriter::writePump, ", timestep=3, platformid=A1");
    save("a.cst");
    // No file of this name exists, so reading the state can succeed just when it leaves the
    // results alone and uses the case that is already open.
    write("a.cst", StringUtilities::replaceSubstring(contents("a.cst"), "pump.res", "not to be loaded.res"));
    // Moves away from step 3, so that the 3 at the end has to come from the state.
    run("> load timestep=7\n");
    read("a.cst", ", mode=append, load=true, loadnotovalin=true");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "3");
}

TEST_F(State, ThatCannotBeReadCostsNothing) {
    load("duct.res", resultswriter::writeDuct);
    save("a.cst");
    // The header is put in front so that the text holds a version known to the test, which the
    // change below can replace.
    const std::string text = "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n" + contents("a.cst");
    // Replaces the first occurrence. The text has to be there, since std::string::replace throws
    // when find has given npos. For "END\n" the first occurrence is the end of the header, so the
    // senseless line comes right after it.
    const auto change = [&](const std::string& what, const std::string& with) {
        std::string changed = text;
        changed.replace(changed.find(what), what.size(), with);
        return changed;
    };
    write("damaged.res", "not results");
    // Made after saving, so the state doesn't have it. If it exists after a failed reading, the
    // old scene was kept or given back.
    run("PLANE: Mine\nEND\n");
    // Each entry makes the reading fail at another point: results that don't exist, results that
    // can't be opened, a conversion of an older text, and the syntax. The reason is a part of the
    // message that has to reach the user.
    const struct {
        const char* name;
        std::string text;
        const char* reason;
    } states[] = {
        {"missing results", StringUtilities::replaceSubstring(text, "duct.res", "gone.res"), "gone.res"},
        {"damaged results", StringUtilities::replaceSubstring(text, "duct.res", "damaged.res"), "could not be loaded"},
        {"no conversion",
         change("18.2\nEND", "10.0\nEND\nVIEWPORT MANAGER:\nViewport Order = 1\nViewport Layout = Vertical\nEND"),
         "conversion failed"},
        {"a syntax error", change("END\n", "END\nwhat is this\n"), "line"},
    };
    // A description of the whole scene, taken before the first failure and compared after the last
    // one, so that changes which the single checks don't look at are noticed too.
    const std::string scene = IQHCorvane().answerQuery("scene");
    for (const auto& state : states) {
        write("bad.cst", state.text);
        EXPECT_NE(errorOfReading("bad.cst", whole).find(state.reason), std::string::npos) << state.name;
        EXPECT_TRUE(exists("/PLANE:Mine")) << state.name;
        EXPECT_TRUE(exists(inlet)) << state.name;
    }
    run("PLANE: Theirs\nEND\n");
    save("theirs.cst");
    // The stop below waits for this plane, so it must be absent before the state brings it.
    run("> delete Theirs\n");
    const std::string reading = "> readstate filename=" + folder + "theirs.cst";
    for (const std::string& stopped : Names{reading + whole, reading + ", mode=overwrite"}) {
        // Interrupts as soon as the plane of the state exists, which is in the middle of the
        // reading. At this moment the old scene is already being replaced, and it has to come back
        // whole, with and without loading results.
        const StoppingUser user([] { return exists("/PLANE:Theirs"); });
        EXPECT_THROW(ZAQInterface::instance()->runUserText(stopped), Interrupt) << stopped;
        EXPECT_FALSE(exists("/PLANE:Theirs")) << stopped;
    }
    EXPECT_EQ(IQHCorvane().answerQuery("scene"), scene) << "the work is still the same";
}

TEST_F(State, LoadedResultsAreNeverWrittenOver) {
    load("duct.res", resultswriter::writeDuct);
    // The link has the extension of a state and another name, but leads to the loaded file. A
    // comparison of names would not notice this.
    std::filesystem::create_symlink(folder + "duct.res", folder + "link.cst");
    const std::string before = contentsOf(folder + "duct.res");
    // Two commands, two names and two modes, so eight attempts in all. Appending would damage the
    // results just as overwriting would.
    for (const char* command : {"> savestate filename=", "> session start, filename="})
        for (const char* file : {"duct.res", "link.cst"})
            for (const char* mode : {"overwrite", "append"})
                EXPECT_THROW(run(command + folder + file + ", mode=" + mode + "\n"), Error) << command << file << mode;
    // Compared inside EXPECT_TRUE, because EXPECT_EQ would print the contents of both files when
    // it fails.
    EXPECT_TRUE(contentsOf(folder + "duct.res") == before);
    // Once the case is unloaded, the file may be replaced. The command has to pass without an
    // Error, which would end the test as a failure.
    run("> unload case=duct\n> savestate filename=" + folder + "duct.res, mode=overwrite\n");
}

TEST_F(State, SettingsOfTheOneCaseGoToTheOtherThatIsLoaded) {
    load("duct.res", resultswriter::writeDuct);
    run("DATA READER:\n  CASE: Case duct\n    BOUNDARY: Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n"
        "PLANE: Cut\n  Domain List = /DATA READER/CASE:Case duct/DOMAIN:Duct\nEND\n");
    save("a.cst");
    // The results get a new name, so the state's Case duct can't be opened. As both the state and
    // the session have one case, the settings and the paths in them go over to Case next.
    std::filesystem::rename(folder + "duct.res", folder + "next.res");
    run("> close\n> load filename=" + folder + "next.res\nISOSURFACE: Cut\nEND\n");

    read("a.cst");
    EXPECT_EQ(value("/DATA READER/CASE:Case next/BOUNDARY:Inlet", "Colour"), "1, 0, 0");
    EXPECT_EQ(value("/PLANE:Cut", "Domain List"), "/DATA READER/CASE:Case next/DOMAIN:Duct");
    EXPECT_FALSE(exists("/ISOSURFACE:Cut")) << "the state needs the name";
    EXPECT_FALSE(exists(inlet));
}

// The next comparison is about other designs, and often one of them was the new one of the last.
TEST_F(State, CasesOfAPairGoToThoseOfTheNext) {
    run("VIEW: View 1\nEND\nVIEW: View 2\nEND\n");
    // The first gets the geometry of the duct and the second that of the variant, and both loads
    // follow a close, so each comparison starts without the cases of the last one.
    const auto loadBoth = [&](const std::string& first, const std::string& second) {
        run("> close\n");
        load(first + ".res", resultswriter::writeDuct);
        load(second + ".res", resultswriter::writeDuctVariant, ", multifile=append");
    };
    // Joins the three places that name a case, the two views and the cell of the table, so that
    // one comparison covers them.
    const auto shown = [] {
        return value("/VIEW:View 1", "Valid Case") + "|" + value("/VIEW:View 2", "Valid Case") + "|" +
               value("/TABLE:T/TABLE CELLS", "A1");
    };
    loadBoth("old", "new");
    run("VIEW: View 1\n  Valid Case = Case old\nEND\nVIEW: View 2\n  Valid Case = Case new\nEND\n"
        "TABLE: T\n  TABLE CELLS:\n    A1 = \"=area()@CASE:new.Inlet\"\n  END\nEND\n");
    // Read back after it was set, so that the expected text is built from the cell as the program
    // holds it and not as it was typed.
    const std::string cell = value("/TABLE:T/TABLE CELLS", "A1");
    save("a.cst");
    const std::string asTemplate =
                          "> report settemplate=" + folder + "a.cst\n> report generatemode=overwrite, loadtemplate=a\n",
                      asState = "> readstate filename=" + folder + "a.cst, mode=overwrite, load=false\n";
    const auto expected = [&](const std::string& first, const std::string& second) {
        return "Case " + first + "|Case " + second + "|" +
               StringUtilities::replaceSubstring(cell, ":new", ":" + second);
    };
    // The first view belongs to old and the second to new. With a b and c open, neither name is
    // known, and order decides. With new and newer open, a state lets new keep its name, so old
    // goes to newer; a template goes by order, and old becomes new. With new and old open, both
    // names are known and decide in either way, although the order is reversed.
    const struct {
        std::string first, second, action, firstShown, secondShown;
    } pairs[] = {{"a b", "c", asTemplate, "a b", "c"},         {"a b", "c", asState, "a b", "c"},
                 {"new", "newer", asTemplate, "new", "newer"}, {"new", "newer", asState, "newer", "new"},
                 {"new", "old", asTemplate, "old", "new"},     {"new", "old", asState, "old", "new"}};
    for (const auto& pair : pairs) {
        loadBoth(pair.first, pair.second);
        run(pair.action);
        EXPECT_EQ(shown(), expected(pair.firstShown, pair.secondShown)) << pair.first << " " << pair.action;
    }
}

// Whichever is the active one when the state is read, or comes later.
TEST_F(State, NumbersKeepTheCaseThatTheyWereMadeFor) {
    const auto loadAll = [&](const Names& names) {
        run("> close\n");
        for (const std::string& name : names)
            load(name + ".res", name.starts_with("duct") ? resultswriter::writeDuct : resultswriter::writeDuctVariant,
                 ", multifile=append");
    };
    // As in AddedBesideOtherResultsSpeaksOfItsOwn, this gives 0.5 in the duct and 0.375 in the
    // variant, so the place of a plane tells in which case its expression was evaluated.
    const std::string atQuarter = "\n  Option = YZ Plane\n  X = 0.25 * maxVal(X)@Outlet\nEND\n";
    loadAll({"duct"});
    // Made while the duct is the single case, whereas the next plane is made after the variant has
    // become the active one. Nothing in their texts tells them apart, so the case has to be
    // remembered with the object.
    run("PLANE: In duct" + atQuarter);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("PLANE: In variant" + atQuarter + "CHART: Of all\n  Max Y = 2 * areaAve(Pressure)@Inlet\nEND\n");
    save("a.cst");
    run("> savestate filename=" + folder + "planes.cst, mode=overwrite, object=/PLANE:In duct, /PLANE:In variant\n");
    const std::string own = "Default Case Name =", ofActive = own + " Case variant, Case duct";
    // Without this text the replacement below would change nothing, earlier.cst would equal a.cst,
    // and its row would test nothing new.
    ASSERT_NE(contents("a.cst").find(ofActive), std::string::npos);
    write("earlier.cst", StringUtilities::replaceSubstring(contents("a.cst"), ofActive, own)); // as they were once

    const std::string asTemplate = "> report settemplate=" + folder + "a.cst\n> report loadtemplate=a\n";
    const auto readAs = [&](const std::string& name) {
        return "> readstate filename=" + folder + name + ".cst, mode=append, load=false\n";
    };
    // Each row names the cases open at the reading, the command, and the cases loaded later. The
    // last two rows have cases that the state doesn't know, and a template then goes by order.
    // With duct 2 first, the duct's plane gets the duct's geometry; with variant 2 first it gets
    // the variant's, so the two values change places, which areOthers tells.
    const struct {
        Names before;
        std::string action;
        Names later;
        bool areOthers = false;
    } ways[] = {{{"variant", "duct"}, readAs("a"), {}},      {{"variant", "duct"}, readAs("earlier"), {}},
                {{"variant", "duct"}, readAs("planes"), {}}, {{"variant", "duct"}, asTemplate, {}},
                {{"duct"}, readAs("a"), {"variant"}},        {{"variant"}, readAs("a"), {"duct"}},
                {{}, readAs("a"), {"duct", "variant"}},      {{}, readAs("a"), {"variant", "duct"}},
                {{"duct 2", "variant 2"}, asTemplate, {}},   {{"variant 2", "duct 2"}, asTemplate, {}, true}};
    for (const auto& [before, action, later, areOthers] : ways) {
        SCOPED_TRACE(StringUtilities::vectorToString(before, ',') + " " + action);
        loadAll(before);
        run(action);
        for (const std::string& name : later)
            load(name + ".res", name == "duct" ? resultswriter::writeDuct : resultswriter::writeDuctVariant,
                 ", multifile=append");
        EXPECT_NEAR(evaluate("maxVal(X)@In duct"), areOthers ? 0.375 : 0.5, 1e-5);
        EXPECT_NEAR(evaluate("maxVal(X)@In variant"), areOthers ? 0.5 : 0.375, 1e-5);
    }
    // The state knows two of these three cases. They keep the order that they were saved in, and
    // the third is put at the end of the list.
    loadAll({"variant", "duct", "duct 3"});
    run(readAs("a"));
    EXPECT_EQ(value("/CHART:Of all", "Default Case Name"), "Case variant, Case duct, Case duct 3");
}

// They were unloaded when it was saved, or are missing when it is read.
TEST_F(State, WaitsForResultsThatMayYetCome) {
    const std::string both = "Case duct, Case variant";
    const auto loadAll = [&] {
        load("duct.res", resultswriter::writeDuct, ", multifile=append");
        load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    };
    // The active case may stand first in such a list, and which one is active differs between the
    // rows below. Sorting makes the comparison independent of this.
    const auto getCases = [](const char* picture, const char* parameter) {
        Names cases = StringUtilities::stringToVector(value(picture, parameter), ',');
        std::ranges::sort(cases);
        return StringUtilities::vectorToString(cases, ", ");
    };
    const std::string alone = ", load=false"; // as there are no results
    // Each row tells which case is unloaded before saving and which files are deleted before
    // reading. In the last three rows none of the results can be opened, as each is either
    // unloaded or deleted, so the state is read with load=false.
    const struct {
        std::string unloaded, missing, reading;
    } ways[] = {{"duct", "", whole},       {"variant", "", whole},      {"", "duct", whole},
                {"", "variant", whole},    {"", "duct variant", alone}, {"duct", "variant", alone},
                {"variant", "duct", alone}};
    for (const auto& [unloaded, missing, reading] : ways) {
        SCOPED_TRACE("without " + unloaded + ", and later " + missing);
        run("> close\n");
        loadAll();
        run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
            "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
            "VIEW: Figure 2\n  Is A Figure = On\n  Valid Case = Case duct\nEND\nCHART: Of both\nEND\n"
            "VIEW: View 1\n  Valid Case = Case duct\nEND\n"
            "DATA READER:\n  CASE: Case duct\n    BOUNDARY: Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n"
            "SURFACE GROUP: Ends\n  Location List = " +
            std::string(inlet) + ", /DATA READER/CASE:Case variant/BOUNDARY:Outlet\nEND\n");
        // Taken while both cases are open. The group names a boundary of each, so it loses a part
        // of its places whichever case is away.
        const std::string ends = value("/SURFACE GROUP:Ends", "Location List");
        if (!unloaded.empty())
            run("> unload case=" + unloaded + "\n");
        save("a.cst");
        run("> close\n");
        // A search for the name is enough, as neither name is contained in the other.
        for (const std::string name : {"duct", "variant"})
            if (missing.find(name) != std::string::npos)
                std::filesystem::remove(folder + name + ".res");
        read("a.cst", reading);
        // When no file is missing, a second save has to repeat the first, including what it holds
        // for the case that was unloaded.
        if (missing.empty()) {
            save("b.cst");
            EXPECT_EQ(contents("b.cst"), contents("a.cst"));
        }

        // Writes both files anew and opens them, so that whatever was waiting for either case
        // finds it now.
        loadAll();
        EXPECT_EQ(getCases("/VIEW:Figure 1", "Valid Case"), both);
        EXPECT_EQ(getCases("/VIEW:Figure 1", "Default Case Name"), both);
        EXPECT_EQ(getCases("/CHART:Of both", "Default Case Name"), both);
        EXPECT_EQ(value("/VIEW:Figure 2", "Valid Case"), "Case duct");
        EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "Case duct");
        EXPECT_EQ(value("/SURFACE GROUP:Ends", "Location List"), ends);
        EXPECT_EQ(value(inlet, "Colour"), "1, 0, 0");
    }
    run("> close\n");
    // The last state is read again without results. This time others come, and the figure that
    // showed just the duct gives up waiting and shows all cases.
    read("a.cst", alone);
    load("next.res", resultswriter::writeDuct);
    EXPECT_EQ(value("/VIEW:Figure 2", "Valid Case"), "All Cases") << "others have taken their place";
}

// Two cases show one file. What the user has made of the one that is gone doesn't go with what the other shows next.
TEST_F(State, RemembersAnUnloadedCaseWhileAnotherShowsItsFile) {
    load("duct.res", resultswriter::writeDuct);
    const std::string again = "> load filename=" + folder + "duct.res, multifile=append\n";
    // The file is opened a second time, the colour is given to the first case, and that case is
    // unloaded. The step change and the forced reload then act on the remaining case, which shows
    // the same file, and must neither use up nor drop the colour that is kept for Case duct.
    run(again +
        "DATA READER:\n  CASE: Case duct\n    BOUNDARY: Inlet\n      Colour = 1, 0, 0\n    END\n  END\nEND\n"
        "> unload case=Case duct\n> load timestep=-1\n> load filename=" +
        folder + "duct.res, force_reload=true, multifile=append\n");
    save("a.cst");
    // The first round loads the file again in the same session, the second after reading the
    // state, so the kept setting has to be in the state as well.
    for (const std::string& way : {std::string(), "> readstate filename=" + folder + "a.cst" + whole + "\n"}) {
        run(way + again);
        EXPECT_EQ(value(inlet, "Colour"), "1, 0, 0") << way;
    }
}

TEST_F(State, SavedWithoutAMissingFileLoadsItOnceItIsBack) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    save("a.cst");
    std::filesystem::rename(folder + "variant.res", folder + "away.res");
    // The reading goes on with the one file that is there. ThatCannotBeReadCostsNothing shows the
    // other side: it fails when the single file is missing.
    read("a.cst", whole);
    // Saved while the variant is away, this state must still name it, or b.cst could not open it
    // later.
    save("b.cst");
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct");
    std::filesystem::rename(folder + "away.res", folder + "variant.res");
    read("b.cst", whole);
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct,Case variant");
    // Loading others in overwrite mode ends the waiting, so the missing file is no longer written
    // into a state.
    load("next.res", resultswriter::writeDuct, ", multifile=overwrite");
    save("c.cst");
    EXPECT_EQ(contents("c.cst").find("variant.res"), std::string::npos) << "others have taken their place";
}

TEST_F(State, FromSomebodyElseChangesTheSceneAndNoFile) {
    load("duct.res", resultswriter::writeDuct);
    const std::string file = folder + "written", header = "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n",
                      table = "TABLE: T\n  TABLE CELLS:\n    A1 = \"1\"\n  END\n",
                      save = "> table save=" + file + ", name=T, format=TEXT\n";
    write("written.cse", header + save);
    // Tells whether one of the files was written and removes it at once, so that the next action
    // starts without it. The second name is there for a command that adds the extension of a
    // state.
    const auto writes = [&] { return std::filesystem::remove(file) || std::filesystem::remove(file + ".cst"); };
    // The same saving of a table appears in another spelling and through a session file too, so a
    // comparison with one fixed text would not stop them all.
    for (const std::string& action :
         {save, "> savestate filename=" + file + "\n", "> session start, filename=" + file + "\n",
          "> TABLE  save = " + file + ", name=T, format=TEXT\n", "> readsession filename=" + folder + "written.cse\n",
          "> export filename=" + file + "\n"}) {
        // The action stands between the making of a plane and its deletion. That the plane is gone
        // afterwards shows that the reading went on behind the command that it left out.
        write("a.cst", header + table + "END\nPLANE: Gone\nEND\n" + action + "> delete Gone\n");
        read("a.cst");
        EXPECT_FALSE(writes()) << action;
        EXPECT_FALSE(exists("/PLANE:Gone")) << "this one is about the scene";
        // The exchange empties the list for the next round. The four characters after "> " are the
        // beginning of the command, such as "save" or "expo", which the last warning has to
        // mention.
        EXPECT_NE(std::exchange(warnings, {}).back().find(action.substr(2, 4)), std::string::npos) << action;
    }
    write("a.cst", header + table + save + "END\n");
    run("> table load=" + folder + "a.cst\n");
    EXPECT_FALSE(writes());
    // Both files hold the same table and the same command, and differ in their kind. The first
    // letter of the name is also the name of the template, and it tells which of them may write.
    for (const char* name : {"a.cst", "b.cse"}) {
        write(name, header + table + "END\n" + save);
        run("> report settemplate=" + folder + name + "\n> report loadtemplate=" + name[0] + "\n");
        EXPECT_EQ(writes(), name[0] == 'b') << "sessions alone are programs, also as templates";
    }
}

TEST_F(State, OfACopiedFolderTellsOfTheResultsThere) {
    std::filesystem::create_directories(folder + "run 1/results");
    std::filesystem::create_directory(folder + "run 1/states");
    load("run 1/results/duct.res", resultswriter::writeDuct);
    save("run 1/results/a.cst");
    save("run 1/states/a.cst");
    std::filesystem::copy(folder + "run 1", folder + "run 2", std::filesystem::copy_options::recursive);
    // Writes other results into the copied folder. The states copied with it still hold the path
    // into run 1, where the original exists and can be opened, so nothing would tell the user that
    // a different file lies in the copy.
    load("run 2/results/duct.res", resultswriter::writeDuctVariant, ", multifile=append");
    save("run 2/results/both.cst");
    const auto warningOf = [&](const std::string& state) {
        warnings.clear();
        read(state, whole);
        return StringUtilities::vectorToString(warnings, '\n');
    };
    // These two were copied, so the warning has to name the file that lies in their own folder
    // tree.
    for (const char* state : {"run 2/results/a.cst", "run 2/states/a.cst"})
        EXPECT_NE(warningOf(state).find(folder + "run 2/results/duct.res"), std::string::npos) << state;
    // The first two lie where they were saved. The third was saved in the copy with both files
    // open, so it means both, and there is nothing to warn of.
    for (const char* state : {"run 1/results/a.cst", "run 1/states/a.cst", "run 2/results/both.cst"})
        EXPECT_EQ(warningOf(state), "") << state;
}

TEST_F(State, AddedToOwnWorkLeavesItsUnitsSplitAndTimesteps) {
    reader.setInitialState([] { run(makeInitialObjects()); });
    reader.clearAndReset();
    load("pump.res", resultswriter::writePump, "", 8);
    // Sets the three things that the test follows. The user has chosen them for the whole session,
    // unlike the objects, which a state may add.
    const auto set = [](const std::string& units, const std::string& split, const std::string& step) {
        run("UNIT SYSTEM:\n  Preferred Units System = " + units +
            "\nEND\nVIEWPORT MANAGER:\n  Viewport Layout = " + split + "\nEND\n> load timestep=" + step + "\n");
    };
    const auto now = [] {
        return value("/UNIT SYSTEM", "Preferred Units System") + "|" + value("/VIEWPORT MANAGER", "Viewport Layout") +
               "|" + value("/DATA READER/CASE:Case pump", "Current Timestep");
    };
    set("US Customary", "Vertical Split", "1");
    run("PLANE: Theirs\n  X = 1 [m]\nEND\n");
    save("theirs.cst");
    const std::string theirs = now();
    run("> delete Theirs\n");
    set("SI", "No Split", "2");
    // No object of the user is left, so units and split come from the state. The step stays at 2,
    // because the results were opened by the user.
    read("theirs.cst", ", mode=append, load=false");
    EXPECT_EQ(now(), "US Customary|Vertical Split|2") << "results alone are no work";
    // One plane is enough to count as own work. From now on a state that is added leaves all three
    // settings as they are.
    run("> delete Theirs\nPLANE: Mine\nEND\n");
    set("SI", "No Split", "2");
    const std::string mine = now();
    for (const char* load : {"true", "false"}) {
        read("theirs.cst", std::string(", mode=append, load=") + load);
        EXPECT_EQ(now(), mine) << load;
        EXPECT_TRUE(exists("/PLANE:Theirs"));
    }
    // Overwriting is the counterpart: units, split and timestep all come from the state, whatever
    // the user had.
    read("theirs.cst", whole);
    EXPECT_EQ(now(), theirs);
}

TEST_F(State, AddedLeavesOpenCasesAsTheyWereOpened) {
    writeSmallRun(folder + "run.cgns", {1, 2, 3, 4});
    resultswriter::writeHalfDuct(folder + "half.res", 2);
    resultswriter::writeBladeRowAnnulus(folder + "rows.res", 200);
    // The list of domains is set after run.cgns has been opened, so it acts on the two files that
    // follow. With "Front" the half duct is opened without its Back.
    const auto open = [this](const std::string& options, const std::string& domains) {
        run("> load multifile=overwrite, filename=" + folder + "run.cgns" + options +
            "\nDATA READER:\n  Domains to Load = " + domains + "\nEND\n> load multifile=append, filename=" + folder +
            "half.res\n> load multifile=append, filename=" + folder + "rows.res\n");
    };
    // The number of phases decides how long the timestep list of the rows is: two give 100, 101
    // and three give 100, 101, 102.
    const auto choose = [](const std::string& mode, const std::string& phases) {
        run("DATA READER:\n  Timestep Sync Mode = " + mode +
            "\n  CASE:Case rows\n    TBR OPTIONS:\n      Timestep Sampling = Uniform\n      Number of Timesteps = " +
            phases + "\n    END\n  END\nEND\n");
    };
    const auto now = [] {
        const std::string run = "/DATA READER/CASE:Design", half = "/DATA READER/CASE:Case half/DOMAIN:";
        return value(run, "File Time Units") + "|" + value(run, "File Length Units") + "|" +
               (exists(half + "Front") ? "Front" : "") + (exists(half + "Back") ? "Back" : "") + "|" +
               value(run, "Current Timestep") + "|" + value("/DATA READER", "Timestep Sync Mode") + "|" +
               value("/DATA READER/CASE:Case rows", "Timestep List");
    };
    const auto phase = [] { return value("/DATA READER/CASE:Case rows", "Current Timestep"); };
    open(", timestep=1", "");
    choose("By Index", "2");
    // The state gets a plane, step 2 for the run and step 101 for the rows, all different from
    // what is open when it is added.
    run("PLANE: Theirs\nEND\n> load case=Case run, timestep=2\n> load case=Case rows, timestep=101\n");
    save("theirs.cst");

    // One phase is fewer than the state has, and three are more, so the list has to be adapted in
    // both directions before step 101 can be shown.
    for (const char* phases : {"1", "3"}) {
        run("> close\n");
        // The same file is opened here under the name Design, while the state calls it Case run.
        // Its settings have to find it by the file.
        open(", case=Design, timeUnit=ms, lengthUnit=mm, timestep=4", "Front");
        choose("Off", phases);
        read("theirs.cst", ", mode=append, load=true");
        // What was chosen at opening stays: the units ms and mm and the single domain. The step,
        // the sync mode and the phases are taken from the state, as there is no work of the user
        // yet.
        EXPECT_EQ(now(), "ms|mm|Front|2|By Index|100, 101") << "results alone are no work";
        EXPECT_EQ(phase(), "101");
        EXPECT_EQ(warnings, Names()) << phases;
    }
    // The plane from the last reading is in the scene now and counts as work. So the changed mode,
    // step and number of phases have to stay, whether the state may load results or not.
    choose("Off", "3");
    run("> load case=Design, timestep=4\n");
    for (const char* load : {"true", "false"}) {
        read("theirs.cst", std::string(", mode=append, load=") + load);
        EXPECT_EQ(now(), "ms|mm|Front|4|Off|100, 101, 102") << load;
    }
    EXPECT_EQ(warnings, Names());
}

TEST_F(State, AppendedTellsWhatItReplaces) {
    const auto set = [](const std::string& z, const std::string& head) {
        run("PLANE: Cut\n  Z = " + z + " [m]\nEND\nLIBRARY:\n WYL:\n  EXPRESSIONS:\n   Head = " + head +
            " [m]\n  END\n END\nEND\n");
    };
    set("1", "1");
    run("PLANE: Same\nEND\n");
    save("a.cst");
    // What the state brings equals what is there, so nothing is replaced and there is nothing to
    // tell.
    read("a.cst");
    EXPECT_EQ(warnings, Names());
    set("2", "2");
    // Given as a text of the user, so that the undo below takes back the whole reading.
    ZAQInterface::instance()->runUserText("> readstate filename=" + folder + "a.cst\n");
    EXPECT_EQ(value("/PLANE:Cut", "Z"), "1 [m]");
    ASSERT_EQ(warnings.size(), 1u);
    // The plane Same is in the state too, but it hasn't changed. The full stop after 'Head' makes
    // sure that the list ends there.
    EXPECT_NE(warnings[0].find("take their place: '/PLANE:Cut', 'Head'."), std::string::npos) << warnings[0];
    ZAQInterface::instance()->runUserText("> undo\n");
    EXPECT_EQ(value("/PLANE:Cut", "Z"), "2 [m]");
}

TEST_F(State, HoldsNoMisspeltParameterThatWasUndone) {
    run("PLANE: P\nEND\n");
    // The parameter doesn't exist for a plane and brings one warning. The undo must remove it
    // without warning again, and the object must not keep an empty entry for it.
    ZAQInterface::instance()->runUserText("PLANE: P\n  Way = 2\nEND\n");
    ASSERT_EQ(std::exchange(warnings, {}).size(), 1u);
    ZAQInterface::instance()->runUserText("> undo\n");
    EXPECT_EQ(warnings, Names());
    EXPECT_FALSE(ObjectDB::instance()->getObjectByPath("/PLANE:P")->hasParam("Way"));
    // A misspelt name has to be told of even when no value is given.
    ZAQInterface::instance()->runUserText("PLANE: P\n  Wey =\nEND\n");
    EXPECT_EQ(warnings.size(), 1u);
}

TEST_F(State, ThatIsAddedLeavesEachDesignInItsOwnView) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE: Cut\nEND\nVIEW: View 1\nEND\nVIEW: View 2\nEND\n");
    // The state is saved with one case, before the views are divided between two designs. Adding
    // it later must bring the plane without undoing this division.
    save("a.cst");
    run("> delete Cut\n");
    load("other.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("VIEW: View 1\n  Valid Case = Case duct\nEND\nVIEW: View 2\n  Valid Case = Case other\nEND\n");
    read("a.cst", ", mode=append, load=false");
    EXPECT_TRUE(exists("/PLANE:Cut"));
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "Case duct");
    EXPECT_EQ(value("/VIEW:View 2", "Valid Case"), "Case other");
}

// Files of one name in two folders are two cases.
TEST_F(State, AppendedMeansTheFilesThatItWasSavedWith) {
    std::filesystem::create_directory(folder + "b");
    // The state is saved with the variant in folder b as Case duct. Below, another file takes that
    // name, and the case of the state has to become Case duct 1.
    load("b/duct.res", resultswriter::writeDuctVariant);
    run("PLANE: Cut\n  Domain List = All duct Domains\nEND\n"
        "TABLE: T\n  TABLE CELLS:\n    A1 = \"=areaAve(Pressure)@CASE:duct.Inlet\"\n  END\nEND\n"
        "VIEW: View 1\n  Valid Case = Case duct\nEND\n");
    save("a.cst");
    run("> close\n");
    load("duct.res", resultswriter::writeDuct);
    run("VIEW: View 1\nEND\n");

    read("a.cst", ", mode=append, load=true");
    // The open case keeps its name. What the state says about its own case has to be changed in
    // each place where the name occurs: the list of domains, the cell of the table and the view.
    EXPECT_EQ(value("/DATA READER/CASE:Case duct", "Current Results File"), folder + "duct.res");
    EXPECT_EQ(value("/DATA READER/CASE:Case duct 1", "Current Results File"), folder + "b/duct.res");
    EXPECT_FLOAT_EQ(static_cast<float>(evaluate("areaAve(Pressure)@CASE:duct.Inlet")), 100);
    EXPECT_EQ(value("/PLANE:Cut", "Domain List"), "All duct 1 Domains");
    EXPECT_NE(value("/TABLE:T/TABLE CELLS", "A1").find("@CASE:duct 1.Inlet"), std::string::npos);
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "Case duct 1, Case duct");

    // Reading once more must recognise the two open files by their paths. Otherwise the file in b
    // would be opened a third time, or the plane would go to the case that merely has the right
    // name.
    run("VIEW: View 1\n  Valid Case = All Cases\nEND\n> delete Cut\n");
    read("a.cst", ", mode=append, load=true");
    EXPECT_EQ(value("/DATA READER", "Current Case List"), "Case duct,Case duct 1") << "both are open already";
    read("a.cst", ", mode=append, load=false");
    EXPECT_EQ(value("/PLANE:Cut", "Domain List"), "All duct 1 Domains");
}

TEST_F(State, AppendedSaysAllOfItsObjects) {
    // Gives three objects one more part each: a limiter, a line of text and a cell. Called a
    // second time with another number, it extends the objects that the first call has made.
    const auto add = [](const std::string& number) {
        run("ISO CLIP: Clip\n  ISO CLIP LIMITER: L" + number + "\n  END\nEND\nTEXT: Note\n  TEXT ITEM: Line " + number +
            "\n  END\nEND\nTABLE: T\n  TABLE CELLS:\n    A" + number + " = \"1\"\n  END\nEND\n");
    };
    add("1");
    save("a.cst");
    add("2");
    run("TABLE: Other\n  TABLE CELLS:\n    A1 = \"1\"\n  END\nEND\n");
    // Objects of the state are taken as a whole and not merged, so the parts added after saving
    // vanish: of L1 and L2 just L1 is left. The table Other isn't in the state and stays.
    read("a.cst");
    for (const std::string path : {"/ISO CLIP:Clip/ISO CLIP LIMITER:L", "/TEXT:Note/TEXT ITEM:Line "}) {
        EXPECT_TRUE(exists(path + "1"));
        EXPECT_FALSE(exists(path + "2"));
    }
    EXPECT_NE(value("/TABLE:T/TABLE CELLS", "A1"), "");
    EXPECT_EQ(value("/TABLE:T/TABLE CELLS", "A2"), "");
    EXPECT_NE(value("/TABLE:Other/TABLE CELLS", "A1"), "");
    EXPECT_NE(StringUtilities::vectorToString(warnings, '\n').find("take their place: '/ISO CLIP:Clip', "),
              std::string::npos);
}

TEST_F(State, AppendedLeavesWhatTheUserShowsAndLeavesOut) {
    const std::string shown = "Object Visibility List", leftOut = "Excluded Report Items";
    // Makes a plane that the view shows and a table that the report leaves out. Both settings are
    // lists in objects that exist once, where replacing the value would lose the user's choice.
    const auto choose = [&](const std::string& name) {
        run("PLANE: " + name + "\nEND\nTABLE: T" + name + "\nEND\nVIEW: View 1\n  " + shown + " = /PLANE:" + name +
            "\nEND\nREPORT:\n  " + leftOut + " = /TABLE:T" + name + "\nEND\n");
    };
    choose("A");
    save("a.cst");
    run("> delete A, TA\n");
    choose("B");
    read("a.cst");
    // Unlike the objects in AppendedSaysAllOfItsObjects, these lists are joined, with the entries
    // of the state first. Overwriting, below, leaves those of the state alone.
    EXPECT_EQ(value("/VIEW:View 1", shown), "/PLANE:A,/PLANE:B");
    EXPECT_EQ(value("/REPORT", leftOut), "/TABLE:TA,/TABLE:TB");
    read("a.cst", ", mode=overwrite, load=false");
    EXPECT_EQ(value("/VIEW:View 1", shown), "/PLANE:A");
}

TEST_F(State, ThatReplacesAnotherLeavesNothingOfIt) {
    load("duct.res", resultswriter::writeDuct); // defines Inlet Speed
    run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\nEND\nPLANE: Kept\nEND\n");
    save("a.cst");
    for (const char* options : {whole, ", mode=overwrite, load=false"}) {
        // Adds objects of several kinds that the state doesn't have, and puts a figure into the
        // viewport, so that the reading has to remove them and give the viewport its old view
        // back.
        run("PLANE: P\nEND\nCOLOUR MAP: M\nEND\nTABLE: T\nEND\n"
            "LIBRARY:\n  WYL:\n    EXPRESSIONS:\n      Own = 3 [m]\n    END\n  END\nEND\n"
            "> show P\n> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
            "VIEWPORT MANAGER:\n  Viewport 1 View = Figure 1\nEND\n");
        read("a.cst", options);
        save("b.cst");
        // The comparison covers the whole text, so any remainder shows up, even of a kind that the
        // test doesn't name. Just the order of the lines is left open.
        EXPECT_EQ(getSortedLines("b.cst"), getSortedLines("a.cst")) << options;
    }
}

TEST_F(State, BackupGivesObjectsBackUnderAnotherCase) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE: Cut\n  Domain List = /DATA READER/CASE:Case duct/DOMAIN:Duct\nEND\n"
        "ISOSURFACE: Suspended\nEND\n> um mode=Suspended, object=/ISOSURFACE:Suspended\n");
    // The backup works without a file. It is given the name of the case that its objects speak of,
    // so that restore can put another in its place.
    StateBackup backup("Case duct");
    backup.backupObjects(StateBackup::user, StateBackup::instanceTransforms, false);
    // The list is collected once, before the first object is deleted. The suspended isosurface
    // isn't in it, which the check below confirms.
    for (const ZAQObject* object : StateBackup::collectObjects(StateBackup::user, StateBackup::instanceTransforms))
        run("> delete " + object->getPath() + "\n");
    EXPECT_FALSE(exists("/PLANE:Cut"));
    EXPECT_TRUE(exists("/ISOSURFACE:Suspended"));

    std::filesystem::rename(folder + "duct.res", folder + "next.res");
    run("> load filename=" + folder + "next.res\n");
    // The path in the plane's list of domains contains the case, so it has to be rewritten from
    // Case duct to Case next for the plane to find its domain.
    backup.restore("Case next");
    EXPECT_EQ(value("/PLANE:Cut", "Domain List"), "/DATA READER/CASE:Case next/DOMAIN:Duct");
}

TEST_F(State, WhatACommandCalculatesIsNotTakenBackWithTheNextOne) {
    load("duct.res", resultswriter::writeDuct);
    // The state holds the plane before Z is set, so reading it changes the plane, and the undo has
    // something to give back.
    run("PLANE: P\nEND\n> savestate mode=overwrite, filename=" + folder + "a.cst\n");
    // Three commands in one text, and the undo takes back just the reading. The quantity type of U
    // is worked out by the program from its expression X. It belongs to the command that made U
    // and has to stay, as does Z = 0.4.
    ZAQInterface::instance()->runUserText("PLANE: P\n Z = 0.4 [m]\nEND\nUSER SCALAR VARIABLE: U\n Expression = X\nEND\n"
                                          "> readstate mode=append, load=false, filename=" +
                                          folder + "a.cst\n> undo\n");
    EXPECT_EQ(value("/PLANE:P", "Z"), "0.4 [m]");
    EXPECT_EQ(value("/USER SCALAR VARIABLE:U", "Quantity Type"), "Length");
}

// Each runs as a whole, as it did then, also that of an undo: nothing follows its single statements.
TEST_F(State, ASessionRepeatsTheTextsOfTheUser) {
    // The recording and the replay have to start from the same scene, or equal answers would say
    // nothing about the session file.
    const auto startAnew = [this] {
        reader.clearAndReset();
        load("duct.res", resultswriter::writeDuct);
        load("pump.res", resultswriter::writePump, ", multifile=append");
    };
    const std::string undo = "> undo\n", redo = "> redo\n";
    // In the first sample the last undo takes the comparison back, but not the colour variable set
    // before it. In the second, F was copied while U was the pressure itself, whose mean is 110;
    // after the undo of its deletion it must not be 330, from the later 3 * Pressure. Rounding
    // makes this a comparison of whole numbers. In the third, a plane is deleted and made again
    // within one text.
    const struct {
        std::vector<std::string> actions;
        std::function<std::string()> ask;
        std::string answer;
    } cases[] = {
        {{"DATA READER:\n CASE: Case duct\n  BOUNDARY: Inlet\n   Colour Variable = Density\n  END\n END\nEND\n",
          std::string("DATA READER:\n CASE COMPARISON:\n  Case Name 1 = Case duct\n  Case Name 2 = Case pump\n") +
              "  Mode Is Active = On\n END\nEND\n",
          undo, redo, undo},
         [] { return value(inlet, "Colour Variable"); },
         "Density"},
        {{"USER SCALAR VARIABLE: U\n Expression = Pressure\nEND\n",
          "USER SCALAR VARIABLE: F\n Recipe = Frozen Copy\n Variable to Copy = U\nEND\n",
          "USER SCALAR VARIABLE: U\n Expression = 3 * Pressure\nEND\n", "> delete F\n", undo},
         [] { return std::to_string(std::lround(evaluate("volumeAve(F)@Duct"))); },
         "110"},
        {{"PLANE: P\n Option = YZ Plane\nEND\nCONTOUR: C\n Location List = P\nEND\n",
          "> delete P\nPLANE: P\n Option = YZ Plane\n X = 1.5\nEND\n"},
         [] { return value("/PLANE:P", "X"); },
         "1.5"},
    };
    for (const auto& sample : cases) {
        startAnew();
        run("> session start, mode=overwrite, filename=" + folder + "a.cse\n");
        // Each action is run as one text of the user, so that an undo takes back all of its
        // statements together, and the session has to record it as such a unit.
        for (const std::string& action : sample.actions)
            ZAQInterface::instance()->runUserText(action);
        run("> session stop\n");
        // Asked before the replay as well, so that a wrong answer of the actions themselves can be
        // told from a wrong recording.
        EXPECT_EQ(sample.ask(), sample.answer);
        startAnew();
        run("> readsession filename=" + folder + "a.cse\n");
        EXPECT_EQ(sample.ask(), sample.answer);
        EXPECT_TRUE(warnings.empty()) << warnings.front();
    }
}
