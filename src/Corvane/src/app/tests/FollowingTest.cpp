/*
 * Runs command texts against loaded sample results and checks that what the engine answers follows
 * from its present state alone. The fixture takes two pictures of that state, the numbers that
 * functions give and the lines of a saved state, and the session test compares them before and
 * after a forced update and a reload. Other tests ask a question, change one thing and ask again,
 * so that a value kept from before would show. The rest unload cases, undo actions or provoke
 * errors and then look at what remains. Case names in the commands come from the file names:
 * pump.res becomes Case pump.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "io/samples/HalfDuct.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQInterface.h"

#include <fstream>

using namespace yol;

// What has been shown, asked or computed before changes no answer: computing everything anew gives the same.
class Following : public EngineFixture {
  protected:
    // What functions tell of all locations.
    static std::map<std::string, double> measure() {
        // Keys are whole questions such as volume()@/PLANE:P. A function that throws for a
        // location gets no entry, so the size of the map also tells which questions have an
        // answer.
        std::map<std::string, double> answers;
        for (const std::string& path : ObjectDB::instance()->getAllObjectPathsByCategory("geometry"))
            for (const char* function : {"count()", "length()", "area()", "volume()", "ave(X)", "ave(Pressure)"})
                try {
                    // The right side of an assignment is evaluated first, so an evaluate that
                    // throws leaves no entry with a zero behind.
                    answers[function + ("@" + path)] = evaluate(function + ("@" + path));
                } catch (const Error&) { // it means nothing there
                }
        return answers;
    }
    // Two results are equal when they hold the same lines equally often. Because of the sorting,
    // an index into them is no line number of the file. Each call overwrites the same state.cst.
    Names save() const {
        run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
        std::ifstream file(folder + "state.cst");
        Names lines;
        for (std::string line; std::getline(file, line);)
            if (!line.starts_with("# ") && line.find("Previous Timestep") == std::string::npos) // they tell of before
                lines.push_back(line);
        std::ranges::sort(lines); // objects that the engine makes by itself may come earlier or later
        return lines;
    }
    static void expectEqual(const std::map<std::string, double>& answers, const std::map<std::string, double>& afresh) {
        // The tolerance is relative above 1 and absolute below it: an answer of 50000 may differ
        // by 5, one of 0.02 by 0.0001.
        for (const auto& [question, answer] : answers)
            if (const auto other = afresh.find(question); other == afresh.end())
                ADD_FAILURE() << question << " has no answer any more";
            else
                EXPECT_NEAR(answer, other->second, 1e-4 * std::max(1.0, std::abs(answer))) << question;
        // The loop looks only for questions that have lost their answer; the sizes also reveal
        // those that have gained one.
        EXPECT_EQ(answers.size(), afresh.size());
    }
};

// A few sessions of the kind that found faults. Between blank lines stands what the user does at once.
TEST_F(Following, NothingIsLeftToMakeUpForAfterASession) {
    // One results file to load: the function that writes it and the number of cells handed to that
    // function. A function pointer carries no default arguments, so the number has to be given for
    // each file.
    struct Results {
        std::string (*write)(const std::string&, int64_t);
        int64_t cells;
    };
    // The steps are cut at blank lines and each piece is run by itself, so a blank line within an
    // object would tear it into two texts. Files are appended in the order of results.
    const struct {
        const char* what;
        std::vector<Results> results;
        const char* steps;
    } sessions[] = {
        {"objects on objects while the mesh moves", {{resultswriter::writePump, 8}}, R"(
PLANE:P
  Option = YZ Plane
  X = 0.5 * maxVal(X)@Casing
END

USER SCALAR VARIABLE:V
  Expression = Pressure * atstep + ave(Pressure)@P
END

ISOSURFACE:I
  Variable = V * 2
  Value = maxVal(V)@P + minVal(V)@P
END

> load timestep=0

PLANE:P
  X = 0.3 * maxVal(X)@Casing
END

> load timestep=10
)"},
        {"a turning machine", {{resultswriter::writeTurningAnnulus, 300}}, R"(
> turbo init

TURBO LINE:L
  Option = Hub to Shroud
  Colour Mode = Variable
  Circumferential Average Mode = Area
END

> load timestep=3

PLANE:P
  Option = ZX Plane
  Y = 0.5 * maxVal(Y)@Rotor
  Colour Mode = Variable
  Colour Variable = Theta
END

> load timestep=0

> turbo update_theta
)"},
        {"values of another timestep", {{resultswriter::writePump, 8}, {resultswriter::writeTurningAnnulus, 300}}, R"(
USER SCALAR VARIABLE:V
  Expression = Pressure * atstep
END

PLANE:P
  Option = YZ Plane
  X = 0.3 [m]
  Colour Mode = Variable
  Colour Variable = V
END

LIBRARY:
  WYL:
    EXPRESSIONS:
      Amount = areaAve(Pressure * 2)@P
      Again = Amount * atstep
    END
  END
END

ISOSURFACE:I
  Variable = Pressure * Again
  Value = 0.5 * Again * (maxVal(Pressure)@Casing + minVal(Pressure)@Casing)
END

USER SCALAR VARIABLE:Then
  Recipe = Frozen Copy
  Variable to Copy = V
END

> load case=Case 3, timestep=5

USER SCALAR VARIABLE:V
  Expression = Pressure + Amount
END

> copy from=/USER SCALAR VARIABLE:Then, to=/USER SCALAR VARIABLE:Still Then

> load case=Case 4, timestep=3
)"},
        {"cases that come and go", {{resultswriter::writeDuct, 4}, {resultswriter::writePump, 8}}, R"(
PLANE:P
  Option = YZ Plane
  X = 0.5 * maxVal(X)@Walls
END

VOLUME:V
  Option = From Surface
  Location List = P
END

PLANE:P
  X = 0.1 [m]
END

> unload case=Case 5

> load timestep=0
)"},
    };
    // This counts on through all sessions and gives the files their names. The third session
    // therefore has Case 3 and Case 4 and the fourth begins with Case 5, as their steps say; a
    // session or file put in earlier shifts these names.
    int number = 0;
    for (const auto& session : sessions) {
        SCOPED_TRACE(session.what);
        // The files below are loaded with append, so the cases of the session before have to go
        // first.
        reader.clearAndReset();
        for (const Results& each : session.results) {
            load(std::to_string(++number) + ".res", each.write, ", multifile=append", each.cells);
        }
        for (std::string rest = session.steps; !rest.empty();) {
            // For the last step end is npos: substr then takes all that is left, and rest becomes
            // empty, which ends the loop.
            const size_t end = rest.find("\n\n");
            try {
                run(rest.substr(0, end) + "\n");
            } catch (const Error& error) {
                // A step that throws is reported with its text, and the following steps are still
                // run.
                ADD_FAILURE() << rest.substr(0, end) << ": " << error.getMessage();
            }
            rest = end == std::string::npos ? "" : rest.substr(end + 2);
        }
        // These are the answers as the session left them, taken before anything is computed anew.
        // Both later measurements are compared with them and not with each other, so that small
        // differences can't add up.
        const std::map<std::string, double> answers = measure();
        // Two empty maps would be equal too, so there must be enough answers to compare.
        ASSERT_GT(answers.size(), 10);
        run("> forceupdate\n");
        expectEqual(answers, measure());
        // This save also writes the file that the next command reads. It has to come before
        // readstate, and the second save may overwrite the file only after that.
        const Names state = save();
        run("> readstate filename=" + folder + "state.cst, mode=overwrite, load=true\n");
        expectEqual(answers, measure());
        const Names again = save();
        // Runs to the end of the longer list, with "" for a line that one side lacks. It stops at
        // the first difference, since one additional line shifts all that follow.
        for (size_t i = 0; i < std::max(state.size(), again.size()); ++i)
            ASSERT_EQ(i < again.size() ? again[i] : "", i < state.size() ? state[i] : "") << "line " << i;
    }
}

TEST_F(Following, AnswersAreThoseOfWhatIsShownNow) {
    // Each entry is a sample, a text that sets up the scene, a change and a question. For the
    // isosurface, V * 2 = 220 means a pressure of 110 before the change and 105 after V has become
    // Pressure + 5, which moves it to X = 0.5. The frozen copies must not follow: F was taken
    // while U was Pressure and stays at 110, where 5 * Pressure would give 550.
    const struct {
        const char* what;
        std::string (*sample)(const std::string&, int64_t);
        const char* before;
        const char* change;
        const char* question;
        // What is expected after the change, within 1e-4. The question about the rotor multiplies
        // by 1e6 for this reason: Y itself then has to be within 1e-10 of 0.
        double answer;
    } changes[] = {
        {"particles of a timestep", resultswriter::writePump, "> load timestep=10\n", "> load timestep=0\n",
         "maxVal(Z)@Spray", 0},
        {"a volume whose surface moves", resultswriter::writeDuct,
         "PLANE:P\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\nVOLUME:V\n  Option = From Surface\n  Location List = P\n"
         "  Volume Intersection Mode = Below Intersection\nEND\n",
         "PLANE:P\n  X = 1.5 [m]\nEND\n", "volume()@V", 2},
        {"a volume whose surface changed before without moving", resultswriter::writeDuct,
         "PLANE:P\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\nVOLUME:V\n  Option = From Surface\n  Location List = P\n"
         "  Volume Intersection Mode = Below Intersection\nEND\n> update\nPLANE:P\n  Y = 0.5 [m]\nEND\n",
         "PLANE:P\n  X = 1.5 [m]\nEND\n", "volume()@V", 2},
        {"a force along an axis that turns", resultswriter::writeDuct,
         "COORDINATE FRAME:Fr\n  Axis 3 Point = 0 [m], 0 [m], 1 [m]\n  Plane 13 Point = 1 [m], 0 [m], 0 [m]\nEND\n"
         "USER SCALAR VARIABLE:F\n  Expression = force_x_Fr()@Inlet\nEND\n",
         "COORDINATE FRAME:Fr\n  Plane 13 Point = 0 [m], 1 [m], 0 [m]\nEND\n", "ave(F)@Outlet", 0},
        {"an expression of a variable that changes", resultswriter::writeDuct,
         "USER SCALAR VARIABLE:V\n  Expression = Pressure\nEND\n"
         "ISOSURFACE:I\n  Variable = V * 2\n  Value = 220 [Pa]\nEND\n",
         "USER SCALAR VARIABLE:V\n  Expression = Pressure + 5 [Pa]\nEND\n", "ave(X)@I", 0.5},
        {"a frozen copy in a text that goes on", resultswriter::writeDuct,
         "USER SCALAR VARIABLE:U\n  Expression = Pressure\nEND\n"
         "USER SCALAR VARIABLE:F\n  Recipe = Frozen Copy\n  Variable to Copy = U\nEND\n"
         "USER SCALAR VARIABLE:U\n  Expression = 3 * Pressure\nEND\n",
         "USER SCALAR VARIABLE:U\n  Expression = 5 * Pressure\nEND\n", "volumeAve(F)@Duct", 110},
        {"a frozen copy that stands before what it is made from", resultswriter::writeDuct,
         "USER SCALAR VARIABLE:G\n  Recipe = Frozen Copy\n  Variable to Copy = Double\nEND\nPLANE:P\nEND\n"
         "USER SCALAR VARIABLE:Double\n  Expression = 2 * Single\nEND\nPLANE:P\n  X = 1 [m]\nEND\n"
         "USER SCALAR VARIABLE:Single\n  Expression = Pressure\nEND\n",
         "USER SCALAR VARIABLE:Single\n  Expression = 5 * Pressure\nEND\n", "volumeAve(G)@Duct", 220},
        {"a contour on a suspended plane", resultswriter::writeDuct,
         "PLANE:Still\n  Option = XY Plane\n  Z = 0.5 [m]\nEND\nCONTOUR:C\n  Location List = Still, Inlet\nEND\n",
         "> um mode=Suspended, object=/PLANE:Still\n> forceupdate\n", "area()@C", 3},
        {"where theta begins", resultswriter::writeTurningAnnulus, "> load timestep=3\n", "> load timestep=0\n",
         "minVal(Theta)@Stator", 0},
        {"the exact place of a rotor that has turned on and back", resultswriter::writeTurningAnnulus,
         "> load timestep=3\n> load timestep=7\n", "> load timestep=0\n", "minVal(Y)@Rotor * 1e6", 0},
        {"how far from the mesh points find their values", resultswriter::writeDuct,
         "PLANE:P\n  Option = ZX Plane\n  Y = 0.5 [m]\nEND\nUSER SURFACE:S\n  Option = Offset From Surface\n"
         "  Surface Name = P\n  Offset Type = Translational\n  Offset Direction = 1, 0, 0\n"
         "  Offset Distance = 0.05 [m]\nEND\n",
         "> preferences Interpolation Tolerance=5\n", "maxVal(Pressure)@S", 120},
    };
    int number = 0;
    for (const auto& each : changes) {
        SCOPED_TRACE(each.what);
        load("sample " + std::to_string(++number) + ".res", each.sample, ", multifile=new", 8);
        run(each.before);
        // The answer is not needed, but asking makes the engine compute it for the old state.
        // Without this the next question could be the first one, and nothing kept from before
        // could show.
        evaluate(each.question);
        run(each.change);
        EXPECT_NEAR(evaluate(each.question), each.answer, 1e-4);
        // The same answer is due after everything has been computed anew, which tells a stale
        // value from a wrong expectation.
        run("> forceupdate\n");
        EXPECT_NEAR(evaluate(each.question), each.answer, 1e-4);
    }
    // The last entry has set this to 5; it is put back so that nothing later runs with it.
    run("> preferences Interpolation Tolerance=0.01\n");
}

TEST_F(Following, AFrozenCopyKeepsItsValuesWhateverChanges) {
    load("pump.res", resultswriter::writePump, "", 8);
    // The variables build on each other: Middle lies where Twice has a certain value, Above takes
    // an average on Middle, and Three and Slope use these in turn. A change of Twice or of the
    // timestep thus reaches all of them.
    run("> load timestep=0\n"
        "USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
        "ISOSURFACE:Middle\n  Variable = Twice\n  Value = 0.5 * (maxVal(Twice)@Casing + minVal(Twice)@Casing)\nEND\n"
        "USER SCALAR VARIABLE:Above\n  Expression = Twice - ave(Pressure)@Middle\nEND\n"
        "USER VECTOR VARIABLE:Three\n  X Expression = Pressure\n  Y Expression = Twice\n  Z Expression = Above\nEND\n"
        "USER SCALAR VARIABLE:Slope\n  Recipe = Gradient\n  Variable to Gradient = Twice\nEND\n");
    const auto freeze = [](const std::string& type, const std::string& name, const std::string& source) {
        run(type + ":" + name + "\n  Recipe = Frozen Copy\n  Variable to Copy = " + source + "\nEND\n");
    };
    // Maps the name of each frozen copy to its average on the casing at the time of copying.
    // expectThen holds it by reference and so also checks the copies added further down.
    std::map<std::string, double> then;
    const auto expectThen = [&](const char* what) {
        SCOPED_TRACE(what);
        // The added 1e-6 leaves some room where the average is zero or nearly so and the relative
        // part vanishes.
        for (const auto& [name, answer] : then)
            EXPECT_NEAR(evaluate("ave(" + name + ")@Casing"), answer, 1e-4 * std::abs(answer) + 1e-6) << name;
    };
    for (const char* source : {"Pressure", "Twice", "Above", "Three Z", "Slope X", "X"}) {
        const std::string copy = "Old " + std::string(source);
        freeze("USER SCALAR VARIABLE", copy, source);
        // The expected value is asked of the source and not of the copy, so a copy that is wrong
        // from the start is found as well.
        then[copy] = evaluate("ave(" + std::string(source) + ")@Casing");
    }
    freeze("USER VECTOR VARIABLE", "Vector", "Three");
    // Y of Three is Twice, so the component of the copied vector must agree with the scalar copy
    // of Twice.
    then["Vector Y"] = then["Old Twice"];
    freeze("USER SCALAR VARIABLE", "Older", "Old Above");
    then["Older"] = then["Old Above"];

    run("USER SCALAR VARIABLE:Twice\n  Expression = 5 * Pressure\nEND\n");
    expectThen("another expression");
    run("> load timestep=10\n");
    // Makes sure that the new timestep really has other pressures; otherwise the check after it
    // would pass for copies that follow along.
    ASSERT_GT(std::abs(evaluate("ave(Pressure)@Casing") - then["Old Pressure"]), 1);
    expectThen("another timestep");
    // By now Above gives other values, so the duplicate can only be right if it takes over the
    // frozen values instead of copying its source again.
    run("> copy from=/USER SCALAR VARIABLE:Old Above, to=/USER SCALAR VARIABLE:Duplicate\n");
    then["Duplicate"] = then["Old Above"];
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("> delete Old Twice, Vector\n");
    user.runUserText("> load timestep=10\n"); // which is shown, so that it ends no history
    // Has to bring back both deleted copies with their old values, though Twice is 5 * Pressure
    // now and timestep 10 is shown.
    user.undo();
    expectThen("undo");
    // Naming another source makes a new copy of the present values. Undoing that must restore the
    // old values and also the units, which for X are those of a length.
    user.runUserText("USER SCALAR VARIABLE:Old Twice\n  Variable to Copy = X\nEND\n");
    EXPECT_NEAR(evaluate("ave(Old Twice)@Casing"), evaluate("ave(X)@Casing"), 1e-5) << "another copy is one of now";
    user.undo();
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Old Twice", "Base Units"),
              value("/USER SCALAR VARIABLE:Twice", "Base Units"));
    expectThen("undo of another copy");
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n> readstate filename=" + folder +
        "state.cst, mode=overwrite, load=true\n");
    expectThen("a state");
    // The message is only built when the check fails, so front() is not called on an empty list.
    EXPECT_TRUE(errors.empty()) << errors.front();
    EXPECT_TRUE(warnings.empty()) << warnings.front();
}

// What only the first case says for all comes from the next one when it goes.
TEST_F(Following, ACaseThatGoesHandsOnWhatItSaidForAll) {
    load("duct.res", resultswriter::writeDuct);
    load("first.res", resultswriter::writeTurningAnnulus, ", multifile=append", 300);
    load("second.res", resultswriter::writeTurningAnnulus, ", multifile=append", 300);
    // A speed clearly different from zero is needed, or a lost value that reads as 0 would pass
    // the comparison below.
    const double speed = evaluate("omega");
    ASSERT_GT(std::abs(speed), 1);
    // After this only the second case is left to give omega and the reference pressure. It comes
    // from the same writer as the first, so the numbers must stay the same.
    run("> unload case=Case duct\n> unload case=Case first\n");
    EXPECT_NEAR(evaluate("omega"), speed, 1e-4);
    EXPECT_NEAR(evaluate("Reference Pressure"), 101325, 1);
    load("third.res", resultswriter::writeTurningAnnulus, ", multifile=append", 300);
    // What the user has set takes precedence: the case that goes must not take the 5 Pa with it,
    // nor may the third case put its own value there.
    run("LIBRARY:\n WYL:\n EXPRESSIONS:\n Reference Pressure = 5 [Pa]\n END\n END\nEND\n> unload case=Case second\n");
    EXPECT_NEAR(evaluate("Reference Pressure"), 5, 1e-3) << "that of the user";
    run("> unload case=Case third\n");
    // With the last case gone nothing states a speed any more, so the entry must be empty.
    EXPECT_EQ(value("/LIBRARY/WYL/EXPRESSIONS", "Angular Velocity"), "");
}

TEST_F(Following, NumbersKeepTheirCaseWhenAnotherOneGoes) {
    load("duct.res", resultswriter::writeDuct);
    load("pump.res", resultswriter::writePump, ", multifile=append");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    // Asked while all three cases are loaded. The first of them goes next, and the answer must
    // still come from the same case.
    const double pressure = evaluate("areaAve(Pressure)@Inlet");
    run("> unload case=Case duct\n");
    EXPECT_EQ(value("/DATA READER", "Active Case Name"), "Case variant");
    // Compared exactly, because the same data have to give the same number.
    EXPECT_EQ(evaluate("areaAve(Pressure)@Inlet"), pressure);
}

TEST_F(Following, AFileThatIsLoadedTwiceIsReadAgainForBothCases) {
    load("pump.res", resultswriter::writePump, "", 8);
    // Loading the same file again makes a second case, named Case pump 1. Both are set to timestep
    // 3 to see whether the reload keeps it.
    run("> load filename=" + folder + "pump.res, multifile=append\n");
    for (const char* name : {"Case pump", "Case pump 1"})
        run("> load case=" + std::string(name) + ", timestep=3\n");
    // The file is written again under its old name with 64 in place of 8, so the numbers of
    // vertices tell whether both cases have the new mesh.
    resultswriter::writePump(folder + "pump.res", 64);
    run("> load filename=" + folder + "pump.res, multifile=append, force_reload=true\n");
    EXPECT_TRUE(errors.empty()) << errors.front();
    for (const char* name : {"Case pump", "Case pump 1"}) {
        EXPECT_EQ(value("/DATA READER/CASE:" + std::string(name), "Current Timestep"), "3");
        EXPECT_GT(store.getGeometry("/DATA READER/CASE:" + std::string(name) + "/DOMAIN:Chamber")->getNumVertices(),
                  50);
    }
}

TEST_F(Following, AskingForARangeChangesNoPicture) {
    load("duct.res", resultswriter::writeDuct);
    run("USER SCALAR VARIABLE:Twice\n  Expression = 2 * Pressure\nEND\n"
        "PLANE:P\n  Option = YZ Plane\n  X = 1 [m]\n  Colour Mode = Variable\n  Colour Variable = Twice\n"
        "  Range = Global\nEND\n");
    // The reference is used to the end of the test, so no text in between may delete the plane.
    // The cast throws if the object is of another type.
    auto& plane = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath("/PLANE:P"));
    const auto before = plane.getColourVariableRange();
    auto& variable = *VariableUtilities::findVariableObject("Twice");
    // The pressure goes up to 120, hence 240 for Twice. Asking for it must neither write VarMax
    // into the object nor change the colours of the plane, although its Range is Global.
    EXPECT_NEAR(variable.getRange(false).max, 240, 1e-3);
    EXPECT_EQ(value("/USER SCALAR VARIABLE:Twice", "VarMax"), "") << "the user doesn't want it for this one";
    EXPECT_EQ(plane.getColourVariableRange(), before);
    // Only now does the plane take over the global range.
    run("USER SCALAR VARIABLE:Twice\n  Calculate Global Range = On\nEND\n");
    EXPECT_NEAR(plane.getColourVariableRange().second, 240, 1e-3);
    run("USER SCALAR VARIABLE:Twice\n  Expression = Velocity u\nEND\n"); // other units
    EXPECT_TRUE(errors.empty()) << errors.front();
    // The range has to follow the new expression; 240 was a pressure and means nothing for a
    // velocity.
    EXPECT_NEAR(plane.getColourVariableRange().second, variable.getRange(false).max, 1e-3);
}

TEST_F(Following, FaultyObjectsCostNoOtherAction) {
    load("duct.res", resultswriter::writeDuct);
    for (const char* name : {"A", "B", "C"})
        EXPECT_THROW(run("PLANE:" + std::string(name) + "\n  X = unknown\nEND\n"), Error);
    // Throws again because the three planes are still there with their unknown expression. Saving
    // the state must work nevertheless.
    EXPECT_THROW(run("> forceupdate\n"), Error);
    run("> savestate filename=" + folder + "state.cst, mode=overwrite\n");
    EXPECT_TRUE(std::filesystem::exists(folder + "state.cst"));
}

TEST_F(Following, TheActionAfterAPlotHasFailedIsDone) {
    load("pump.res", resultswriter::writePump, "", 8);
    // Min of the coloured plane depends on Q, so deleting Q leaves an expression that can't be
    // evaluated. Timestep 10 is loaded first so that going to 0 afterwards is a real change.
    run(makeInitialObjects() +
        "> load timestep=10\nPLANE:Q\n  X = 0.1 [m]\nEND\n"
        "PLANE:Coloured\n  Colour Mode = Variable\n  Range = User Specified\n  Min = minVal(Pressure)@Q\n"
        "  Max = 700 [Pa]\nEND\n> show Coloured\n");
    EXPECT_THROW(run("> delete Q\n"), Error);
    // The error belongs to the deletion; this command must neither throw it again nor be skipped.
    run("> load timestep=0\n");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "0");
}
