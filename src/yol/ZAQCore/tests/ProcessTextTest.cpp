/*
 * Runs command text against the fixture's small types and checks what becomes of objects, errors,
 * undo steps and observers. Most tests use run, which goes straight to the core; those about undo
 * use runUserText of ZAQInterface, which keeps the steps. Models are compared through wholeState,
 * so values that are internal need a check of their own. Tables of cases share one database within
 * a test, and each row has to leave it fit for the next.
 */
#include "CoreFixture.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/ZAQCore/Scheduler.h"

using namespace yol;

using ProcessText = CoreFixture;

TEST_F(ProcessText, MakesAndChangesObjects) {
    run("PLANE: Plane 1\n X = 2 [mm]\nEND\nDATA READER:\n CASE: A\n Case = x\n END\nEND");
    EXPECT_EQ(value("/PLANE:Plane 1", "X"), "2 [mm]");
    // The stored text keeps its units, but a getter without units converts to base units: 2 [mm]
    // is 0.002 [m].
    EXPECT_FLOAT_EQ(core->getObjectByPath("/PLANE:Plane 1")->getFloatValue("X"), 0.002f);
    EXPECT_EQ(value("/PLANE:Plane 1", "Option"), "YZ Plane");
    EXPECT_EQ(value("/DATA READER/CASE:A", "Case"), "x");

    // A singleton may also be written with its type word as name, and must then be the same object
    // as under "DATA READER:" above.
    run("DATA READER:DATA READER\nCASE: A\nEND\nEND\nPLANE: Plane 1\nOption=XY Plane\nEND");
    EXPECT_EQ(value("/DATA READER/CASE:A", "Case"), "x") << "what a text does not mention stays";
    EXPECT_EQ(value("/PLANE:Plane 1", "Option"), "XY Plane");
    EXPECT_EQ(value("/PLANE:Plane 1", "X"), "2 [mm]");
    EXPECT_EQ(core->getObjectsByType("CASE").size(), 1u);
    // CASE:A lies inside the data reader, so a search by type finds it but the list of top objects
    // does not.
    EXPECT_TRUE(core->getTopObjectsByType("CASE").empty());
}

TEST_F(ProcessText, AFailedBlockChangesNothingAndNamesItsLine) {
    run("PLANE: Old\nX = 1\nEND");
    struct Case {
        const char* block;
        int line;
        const char* message;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"PLANE: Old\nX = 2\nnonsense\nEND", 6, "Syntax error near 'nonsense'."},
             {"PLANE: Old\nX = 2\n", 5, "END is missing for 'PLANE:Old'."},
             {"PLANE: Old\nX = 2\nPLAIN: B\nEND\nEND", 6, "There is no object type 'PLAIN'. Did you mean 'PLANE'?"},
             {"PLANE: Old\nX = 2\nPLANE: a,b\nEND\nEND", 6,
              "'a,b' cannot be a name: it must not hold / : , = or control characters."},
             {"PLANE: New\nLocation List = New\nEND", 4, "'New' cannot use 'New', which depends on it."},
             {"&replace PLANE: Old\nEND", 4, "Lines that begin with '&' are not supported: '&replace PLANE: Old'."},
             {"END", 4, "Syntax error near 'END'."},
             {"X = 5", 4, "Syntax error near 'X = 5'."},
             {"> dlete Old", 4, "Action 'dlete' is not known. Did you mean 'delete'?"},
         }) {
        EXPECT_EQ(errorOf(std::string("PLANE: First\nX = 1\nEND\n") + c.block), c.message);
        EXPECT_EQ(core->getErrorLine(), c.line) << c.block;
        // Several blocks set X of Old to 2 before they go wrong; 1 shows that nothing of such a
        // block was applied.
        EXPECT_EQ(value("/PLANE:Old", "X"), "1") << c.block;
        EXPECT_EQ(value("/PLANE:First", "X"), "1") << "earlier blocks stay";
        EXPECT_TRUE(Scheduler::instance().isUpToDate()) << "and are computed: " << c.block;
        // The two are Old and First, so neither New nor another half-made plane is left behind.
        EXPECT_EQ(core->getObjectsByType("PLANE").size(), 2u) << c.block;
        // Old serves all rows, but First has to go so that the next row makes it anew.
        run("> delete First");
    }
}

TEST_F(ProcessText, ActionsAreCutIntoTokens) {
    struct Case {
        const char* line;
        Names tokens;
    };
    // The first word ends at a space, the rest is cut at commas. A comma after a backslash or
    // within quotes doesn't cut; the backslash is dropped and the quotes stay. Blanks around a
    // token go, while an empty token between two commas is kept.
    for (const Case& c : std::initializer_list<Case>{
             {"load filename=/a\\,b.res,  force = true ", {"load", "filename=/a,b.res", "force = true"}},
             {"text \"a, b\", c", {"text", "\"a, b\"", "c"}},
             {"animate play = forward", {"animate", "play = forward"}},
             {"copy object =", {"copy", "object ="}},
             {"update ", {"update"}},
             {"x a,,b", {"x", "a", "", "b"}},
         })
        EXPECT_EQ(ActionExecutor::splitAction(c.line), c.tokens) << c.line;
}

TEST_F(ProcessText, UnusualValuesAreAcceptedWithOneWarningInEachCommand) {
    for (int i = 0; i < 2; ++i) {
        // Lives for one round, so the second round must warn again. Within a round three settings
        // are unusual, yet two warnings come: one for Option and one for Brand New, whose second
        // use in Q is silent.
        const WarningsOnce command;
        run("PLANE: P\nOption = Sideways\nBrand New = 5\nEND\nPLANE: Q\nBrand New = 6\nEND");
        EXPECT_EQ(value("/PLANE:P", "Brand New"), "5");
        EXPECT_EQ(value("/PLANE:P", "Option"), "Sideways");
        EXPECT_EQ(std::exchange(reported, {}).size(), 2u);
        run("> delete P, Q");
    }
}

TEST_F(ProcessText, MissingNumbersAreErrorsNotZero) {
    // The empty text replaces the default 0 [m], so X is there but gives no number, whereas
    // Nothing isn't a parameter at all. Both must throw when read as a number.
    run("PLANE: P\nX = \nEND");
    const ZAQObject& plane = *core->getObjectByPath("/PLANE:P");
    EXPECT_THROW(plane.getFloatValue("X"), data::invalid);
    EXPECT_THROW(plane.getFloatValue("Nothing"), data::invalid);
    EXPECT_EQ(plane.getValue("Nothing"), "");
    EXPECT_FALSE(plane.getBoolValue("Nothing"));
    EXPECT_EQ(plane.getFloatArray("Colour"), (std::vector<float>{1, 0, 0}));
}

TEST_F(ProcessText, StateMakesTheSameObjectsAgain) {
    // In the command text the # has a backslash before it. The value is stored without the
    // backslash, and getState puts it back.
    run("PLANE: P [1].2\nX = 3 [m]\nCASE: inner\nCase = a \\# b\nEND\nEND\nDATA READER:\nEND");
    core->getObjectByPath("/PLANE:P [1].2")->setValue("Area", "5");
    const std::string state = wholeState();
    EXPECT_EQ(state.find("Area"), std::string::npos) << "computed values are not part of it";
    ObjectDB::instance()->clear();
    run(state, zaqUpdateWholeState);
    EXPECT_EQ(wholeState(), state);
    EXPECT_EQ(value("/PLANE:P [1].2/CASE:inner", "Case"), "a # b");
    // The parent's lines only lead to the child. X of the plane isn't written, so running this
    // text elsewhere wouldn't set it.
    EXPECT_EQ(core->getObjectByPath("/PLANE:P [1].2/CASE:inner")->getState(1),
              "PLANE:P [1].2\n  CASE:inner\n    Case = a \\# b\n  END\nEND\n");
}

TEST_F(ProcessText, NamesMayHoldWhatTheLanguageUsesItself) {
    const std::string name = "Run \\#1 5\" > [a] & b";
    run("PLANE: " + name + "\nCASE: in\nEND\nEND");
    const std::string path = "/PLANE:Run #1 5\" > [a] & b";
    ASSERT_TRUE(core->hasObject(path + "/CASE:in"));
    // Taken while the object exists, since it is used below to make parent and child again after
    // the delete.
    const std::string state = core->getObjectByPath(path + "/CASE:in")->getState(1);
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("PLANE: " + name + "\nX = 7\nEND\nPLANE: New " + name + "\nEND");
    user.undo();
    EXPECT_EQ(value(path, "X"), "0 [m]");
    EXPECT_EQ(core->getObjectsByType("PLANE").size(), 1u);
    // In an action the quote needs a backslash as well, because quotes group tokens there; the
    // opening line of a block takes it as it is.
    run("> delete /PLANE:Run \\#1 5\\\" > [a] & b");
    EXPECT_FALSE(core->hasObject(path));
    run(state);
    EXPECT_TRUE(core->hasObject(path + "/CASE:in"));
}

TEST_F(ProcessText, UndoAndRedo) {
    ZAQInterface& user = *ZAQInterface::instance();
    // B uses A and has a child, so undoing its deletion has to bring back the reference and the
    // child too.
    run("PLANE: A\nX = 1\nEND\nPLANE: B\nLocation List = A\nCASE: child\nCase = c\nEND\nEND");
    // Area is internal and does not show in wholeState, hence the separate look at it after the
    // undo.
    core->getObjectByPath("/PLANE:B")->setValue("Area", "5");
    const std::string before = wholeState();
    // Four commands in one text make one step, including the object that is made and then changed.
    // A single undo takes them all back.
    user.runUserText("PLANE: A\nX = 2\nEND\nPLANE: New\nX = 1\nEND\nPLANE: New\nX = 5\nEND\n> delete B\n");
    const std::string after = wholeState();
    ASSERT_NE(before, after);
    user.runUserText("> undo");
    EXPECT_EQ(wholeState(), before);
    EXPECT_EQ(value("/PLANE:B", "Area"), "5") << "what the engine knows of an object comes back with it";
    user.runUserText("> redo");
    EXPECT_EQ(wholeState(), after);
    user.runUserText("> undo");
    // The first of these two undoes the step again; the second finds the stack empty, which is
    // reported and not thrown, and leaves the model alone.
    user.runUserText("> undo");
    EXPECT_TRUE(reported.back().starts_with("There is nothing to undo."));
    EXPECT_EQ(wholeState(), before);
    user.runUserText("PLANE: A\nX = 9\nEND");
    EXPECT_TRUE(user.redoStack().empty()) << "a new text ends the chain";
    user.runUserText("> clearundo");
    EXPECT_TRUE(user.undoStack().empty());
}

TEST_F(ProcessText, AStepThatReportsAnErrorCanStillBeTakenBack) {
    ZAQInterface& user = *ZAQInterface::instance();
    run("PLANE: A\nEND");
    const std::string before = wholeState();
    // The delete succeeds before the unknown action throws, so the text has changed the model and
    // must leave a step.
    const std::string text = "> delete A\n> nonsense\n";
    EXPECT_THROW(user.runUserText(text), Error);
    EXPECT_NO_THROW(user.runUserText("> undo"));
    EXPECT_EQ(wholeState(), before);
    // Has to reach the state after the delete without throwing the error of the second line again,
    // as an exception here would fail the test.
    user.runUserText("> redo");
    EXPECT_FALSE(core->hasObject("/PLANE:A"));
    user.runUserText("> undo");
    EXPECT_EQ(wholeState(), before);
}

TEST_F(ProcessText, ABlockWithoutAChangeTellsAgainWhyItsObjectFails) {
    const std::string bad = "PLANE: P\nX = bad\nEND\n";
    EXPECT_NE(errorOf(bad), "");
    // Colour belongs to the render event, so the geometry that fails on X isn't what this block is
    // about.
    EXPECT_EQ(errorOf("PLANE: P\nColour = 0, 0, 1\nEND"), "") << "that is another matter";
    // An empty block changes nothing, but still throws while the object it names is in error.
    EXPECT_NE(errorOf("PLANE: P\nEND"), "");
    run("PLANE: P\nX = 1\nEND");
    // Empties the log, so that the check below sees only what the empty block sets off.
    takeCalculated();
    run("PLANE: P\nEND");
    EXPECT_EQ(takeCalculated(), Names()) << "all is well";
}

// However the commands come and whatever they do, undoing all of them gives what was there before, and redoing them
// what was there after.
TEST_F(ProcessText, StepsLeadToTheSameStatesBothWays) {
    ZAQInterface& user = *ZAQInterface::instance();
    // C uses B and B uses A, while D stands alone. The rows can so delete, reorder and relink
    // objects with and without dependants.
    const std::string start = "PLANE: A\nEND\nPLANE: B\nLocation List = A\nITEM: child\nCase = c\nEND\nEND\n"
                              "GROUP: C\nLocation List = B\nEND\nPLANE: D\nEND";
    struct Case {
        const char* what;
        Names texts;
        // Number of undo steps the texts leave. Where it isn't 0 it must equal the number of
        // texts, because states is indexed by step below.
        int steps;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"deleted objects return to their places", {"> delete B", "> delete A, C"}, 2},
             {"also in one text", {"> delete B\n> delete A, D\n> delete C"}, 1},
             {"in any order", {"> delete B, A, C", "> delete D"}, 2},
             {"also the last ones", {"> delete C\n> delete D"}, 1},
             {"and when they were made again", {"> delete B\nPLANE: B\nX = 3\nEND\nPLANE: N\nEND"}, 1},
             {"objects that move", {"> order D, A", "> order C, B", "> order B, A\n> delete C"}, 3},
             {"and change", {"> order D, A\nPLANE: D\nX = 2\nEND\n> order A, C\n> order C, B"}, 1},
             {"parts of objects", {"> delete /PLANE:B/ITEM:child", "PLANE: B\nITEM: other\nEND\nEND"}, 2},
             {"dependencies turn round", {"GROUP: C\nLocation List =\nEND\nPLANE: A\nLocation List = C\nEND"}, 1},
             {"deleted ones too", {"> delete C\nPLANE: A\nLocation List = D\nEND\nPLANE: D\nX = 2\nEND"}, 1},
             {"what changes nothing is no step",
              {"PLANE: A\nX = 2\nEND\nPLANE: A\nX = 0 [m]\nEND", "> forceupdate", "PLANE: N\nEND\n> delete N",
               "> order A, B", "> order B, A\n> order A, B"},
              0},
             {"a circle is refused", {"PLANE: A\nX = 1\nEND\nPLANE: A\nLocation List = C\nEND"}, 1},
         }) {
        run(start);
        user.clearUndoStacks();
        // Colour is external and so part of the compared text: X = 2 gives 0, 1, 0 and other
        // values give 1, 0, 0. A Colour left over from an undone X would show.
        onCalculate = [](Plane& plane, const std::string& event) { // a calculation is no step, and comes by itself
            if (event == "geometry")
                plane.setValue("Colour", plane.getValue("X") == "2" ? "0, 1, 0" : "1, 0, 0");
        };
        // Entry 0 is the model before the texts, entry n the one after the n-th text.
        Names states{wholeState()};
        for (const std::string& text : c.texts) {
            // In the last row the second block is refused, since C depends on A through B. The
            // first block stays and makes the step, so the error is dropped and the state
            // recorded.
            try {
                user.runUserText(text);
            } catch (const Error&) {
            }
            states.push_back(wholeState());
        }
        EXPECT_EQ(user.undoStack().empty(), c.steps == 0) << c.what;
        // The second round undoes steps that came from a redo, which shows that a redo leaves a
        // full step behind.
        for (int round = 0; round < 2 && c.steps > 0; ++round) {
            // With three steps the body sees 2, 1, 0, the states after each undo; the redo loop
            // below sees 1, 2, 3.
            for (int step = c.steps; step-- > 0;) {
                user.runUserText("> undo");
                EXPECT_EQ(wholeState(), states[static_cast<std::size_t>(step)]) << c.what;
            }
            EXPECT_TRUE(user.undoStack().empty()) << c.what;
            for (int step = 0; step++ < c.steps;) {
                user.runUserText("> redo");
                EXPECT_EQ(wholeState(), states[static_cast<std::size_t>(step)]) << c.what;
            }
            EXPECT_TRUE(user.redoStack().empty()) << c.what;
        }
        ObjectDB::instance()->clear();
    }
}

TEST_F(ProcessText, UndoInATextTakesBackTheCommandBeforeIt) {
    using Step = ZAQInterface::Step;
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("PLANE: Old\nEND");
    // The undo takes back just B, the command before it, though the text isn't finished. What
    // remains, A and C, counts as one step.
    user.runUserText("PLANE: A\nEND\nPLANE: B\nEND\n> undo\nPLANE: C\nEND");
    EXPECT_EQ(core->getObjectPathsByType("PLANE"), (Names{"/PLANE:Old", "/PLANE:A", "/PLANE:C"}));
    user.runUserText("PLANE: C\nX = 2\nEND", Step::goesOn); // the window adds to what the user did
    user.runUserText("PLANE: A\nX = 2\nEND", Step::none);
    // One undo removes A and C together with the goesOn change, which joined their step; the
    // change run with Step::none is no step of its own to undo first.
    user.runUserText("> undo");
    EXPECT_EQ(core->getObjectPathsByType("PLANE"), (Names{"/PLANE:Old"}));
    // The redo brings A and C back, two undos remove them and then Old, and the last one has
    // nothing left to take.
    user.runUserText("> redo\n> undo\n> undo\n> undo");
    EXPECT_TRUE(core->getObjectPathsByType("PLANE").empty());
    user.runUserText("> redo\n> redo");
    EXPECT_EQ(core->getObjectPathsByType("PLANE"), (Names{"/PLANE:Old", "/PLANE:A", "/PLANE:C"}));
    // X = 2 was set by the goesOn text, so it must come back with the step it joined.
    EXPECT_EQ(value("/PLANE:C", "X"), "2");
}

namespace {
struct Recorder : Observer {
    explicit Recorder(std::vector<int> types) {
        for (const int type : types)
            ZAQCoreAPI::instance()->attach(this, type);
    }
    // The core outlives this local object and must not keep a pointer to it.
    ~Recorder() override { ZAQCoreAPI::instance()->detach(this); }
    void update(NotifyType type) override {
        told.push_back(type);
        // Copied at once, because the update info is gone when the text is done. Each notice
        // overwrites the copy, so a test sees the records of the last one.
        records = ZAQCoreAPI::instance()->getUpdateInfo()->getRecords();
    }
    std::vector<int> told;
    std::vector<ZAQUpdateInfo::Record> records;
};
} // namespace

TEST_F(ProcessText, ObserversHearOfEachTextOnce) {
    Recorder recorder({3, 5, 18});
    onCalculate = [](Plane& plane, const std::string& event) {
        if (event == "geometry")
            plane.setValue("Area", "4");
    };
    run("PLANE: A\nX = 1\nEND\nPLANE: A\nX = 2\nEND");
    // Two blocks change A, but each type is told once for the whole text, and 5 not at all until
    // the delete below.
    EXPECT_EQ(recorder.told, (std::vector<int>{3, 18}));
    // The two blocks share one record for A, which holds the last value of X. What the calculation
    // wrote to Area has a record of its own.
    ASSERT_EQ(recorder.records.size(), 2u);
    EXPECT_EQ(recorder.records[0].kind, 1);
    EXPECT_EQ(recorder.records[0].path, "/PLANE:A");
    EXPECT_EQ(recorder.records[0].parameters.at("X").value, "2");
    EXPECT_EQ(recorder.records[1].kind, 3);
    EXPECT_TRUE(recorder.records[1].parameters.at("Area").internal);
    EXPECT_EQ(core->getUpdateInfo(), nullptr);

    recorder.told.clear();
    run("> delete A");
    EXPECT_EQ(recorder.told, (std::vector<int>{5, 18}));
    EXPECT_EQ(recorder.records.at(0).kind, 2);
}
