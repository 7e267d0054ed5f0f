/*
 * Checks saving, reading, recording, replaying and undoing, with text commands that work on real
 * files in a temporary folder. The fixture registers the executors behind savestate, readstate and
 * readsession, so the tests reach them by the same commands a session file would hold. Text goes
 * in by two ways: runUserText() acts as the user, whose texts a running recording picks up and
 * undo takes back, while run() prepares the scene and starts or stops recordings without appearing
 * in them. Results are then read from the files, the parameters and the presence of objects. The
 * tests at the end cover expressions and what depends on them.
 */
#include "CoreFixture.h"
#include "testing/TestFolder.h"
#include "yol/Error/Shortfalls.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ReadSessionExecutor.h"
#include "yol/ZAQCore/ReadStateExecutor.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SessionRecorder.h"
#include "yol/ZAQCore/WriteStateExecutor.h"
#include "yol/ZAQCore/YOLMPStream.h"

#include <filesystem>

using namespace yol;

class StateFile : public CoreFixture {
  protected:
    // Objects of type ANIMATION are not to be saved, and the visibility list of a VIEW is filtered
    // when it is written. The round trip test relies on both settings.
    StateFile() {
        ZAQInterface::instance()->getZAQAPI().loadExtensionData();
        ExpressionsZAQObject::registerBaseType();
        for (const char* className : {"PlaneZAQObject", "PostViewZAQObject", "GeometricZAQObject", "PostTextZAQObject"})
            ZAQObject::registerBaseTypeWithFactory(new GenericZAQObject, className);
        auto* writer = new WriteStateExecutor;
        writer->addObjectTypeToPurge("ANIMATION");
        writer->addParameterToFilter("VIEW", "Object Visibility List");
        ActionRegistry::instance()->registerExecutor("savestate", writer);
        ActionRegistry::instance()->registerExecutor("readstate", new ReadStateExecutor);
        ActionRegistry::instance()->registerExecutor("readsession", new ReadSessionExecutor);
    }

    // Returns the full path, so that a call can stand inside the text of a command. The name is
    // appended to folder as it is, with no separator put in between.
    std::string write(const std::string& name, const std::string& text) const {
        YOLFile::replaceContents(folder + name, text);
        return folder + name;
    }
    static void runUserText(const std::string& text) { ZAQInterface::instance()->runUserText(text); }
    // Without the comment that holds the date.
    static std::string contents(const std::string& file) {
        // If there is a '#' but no line end, find() gives npos, npos + 1 is 0, and the text comes
        // back whole.
        const std::string text = YOLStream(file).getFileAsString();
        return text.starts_with('#') ? text.substr(text.find('\n') + 1) : text;
    }
    // Must stay before folder, which is initialised from it; members are initialised in the order
    // of their declaration.
    const TestFolder temporary;
    const std::string folder = temporary.path();
};

// Holds what is easily damaged on the way to a file and back: a long list, names with blanks,
// brackets and dots, an expression that uses a later one, escaped characters and double blanks.
// The visibility list names a type that is not saved and a plane that does not exist.
static const char* const model = R"(
PLANE: Plane [1].a b
  X = 0.25 [m]
  Domain List = Rotor with a long name, Stator with a long name, Another domain with a name, And one more
END
LIBRARY:
  WYL:
    EXPRESSIONS:
      Head = 0.5 * Speed^2
      Speed = 3 [m s^-1]
    END
  END
END
TEXT: Text 1
  TEXT ITEM: Text Item 1
    Text String = \# 5, "two  blanks" and a \, comma
  END
END
VIEW: View 1
  Object Visibility List = /PLANE:Plane [1].a b,/ANIMATION,/TEXT:Text 1,/PLANE:Not there
END
ANIMATION:
END
)";

TEST_F(StateFile, WhatIsSavedComesBackTheSame) {
    run(model, zaqUpdateWholeState);
    run("> savestate filename=" + folder + "a, mode=overwrite");
    // The command gave the name without an extension; .cst is added to it.
    const std::string saved = contents(folder + "a.cst");
    EXPECT_TRUE(saved.starts_with("COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n"));
    // Covers the object itself and its entry in the visibility list. The entry for the missing
    // plane stays, as the value read back below shows.
    EXPECT_EQ(saved.find("ANIMATION"), std::string::npos);
    EXPECT_NE(saved.find("Text String = \\# 5, \"two  blanks\" and a \\, comma\n"), std::string::npos);

    run("PLANE: Other\nEND");
    run("> readstate filename=" + folder + "a.cst, mode=overwrite");
    EXPECT_FALSE(core->hasObject("/PLANE:Other"));
    EXPECT_TRUE(core->hasObject("/ANIMATION")) << "only what the user may delete is deleted";
    EXPECT_EQ(value("/PLANE:Plane [1].a b", "X"), "0.25 [m]");
    EXPECT_EQ(value("/VIEW:View 1", "Object Visibility List"), "/PLANE:Plane [1].a b,/TEXT:Text 1,/PLANE:Not there");
    run("> savestate filename=" + folder + "b.cst");
    // Objects that were not deleted keep their place, the others follow them.
    const auto sorted = [](const std::string& text) {
        Names lines = StringUtilities::stringToVector(text, '\n');
        std::sort(lines.begin(), lines.end());
        return lines;
    };
    EXPECT_EQ(sorted(contents(folder + "b.cst")), sorted(saved));

    // With an empty database nothing keeps an earlier place, so this time the files must agree
    // line by line, without sorting.
    ObjectDB::instance()->clear();
    run("> readstate filename=" + folder + "a.cst");
    run("> savestate filename=" + folder + "c.cst");
    EXPECT_EQ(contents(folder + "c.cst"), saved);
}

TEST_F(StateFile, OnlyTheNamedObjectsAreSaved) {
    run(model, zaqUpdateWholeState);
    run("> savestate filename=" + folder + "a.cst, object=/LIBRARY/WYL, /VIEW:View 1");
    const std::string saved = contents(folder + "a.cst");
    // A named child is written inside the blocks of its parents, as it could not be read back
    // without them.
    EXPECT_NE(saved.find("LIBRARY:\n  WYL:\n    EXPRESSIONS:"), std::string::npos);
    EXPECT_EQ(saved.find("PLANE:Plane"), std::string::npos);
    EXPECT_NE(errorOf("> savestate filename=" + folder + "b.cst, object=Nobody"), "");
    // The unknown name has to be noticed before the file is created.
    EXPECT_FALSE(YOLFile::exists(folder + "b.cst"));
}

TEST_F(StateFile, AFailureLeavesEverythingAsItWas) {
    run("PLANE: P\nX = 1\nEND");
    const std::string good = write("good.cst", "PLANE: Q\nEND\n");
    EXPECT_NE(errorOf("> savestate filename=" + good), "") << "no overwriting unasked";
    EXPECT_EQ(contents(good), "PLANE: Q\nEND\n");
    // /dev/full is a device and not a folder, so no file can be created below it.
    EXPECT_NE(errorOf("> savestate filename=/dev/full/x.cst, mode=overwrite"), "");
    EXPECT_NE(errorOf("> savestate filename=" + folder + "new.cst, mode=foo"), "");

    const std::string cut = write("cut.cst", "PLANE: Q\nEND\nPLANE: R\nX = 5\n");
    // The missing END is noticed at the last line, the fourth. By then nothing may have been
    // touched: P is not yet deleted in spite of mode=overwrite, and Q, though complete, is not
    // created.
    EXPECT_EQ(errorOf("> readstate filename=" + cut + ", mode=overwrite"),
              cut + ", line 4: END is missing for 'PLANE:R'.");
    EXPECT_TRUE(core->hasObject("/PLANE:P"));
    EXPECT_FALSE(core->hasObject("/PLANE:Q"));
    // None of these holds an object. Overwriting with them would amount to deleting everything, so
    // they are refused and P survives.
    for (const char* nothing : {"", "# cut off", "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\n"})
        EXPECT_NE(errorOf("> readstate mode=overwrite, filename=" + write("empty.cst", nothing)), "") << nothing;
    EXPECT_NE(errorOf("> readstate filename=" + folder + "missing.cst, mode=overwrite"), "");
    // The misspelt parameter is reported, and not that the file x is missing.
    EXPECT_EQ(errorOf("> readstate filename=x, mod=append"),
              "Invalid parameter in readstate action: 'mod=append'. Did you mean 'mode='?");
    EXPECT_TRUE(core->hasObject("/PLANE:P"));
}

TEST_F(StateFile, OneObjectThatIsRefusedDoesNotCostTheOthers) {
    const std::string file = write("a.cst", "PLANE: A\nEND\nFUTURE THING: X\nEND\nPLANE: B\nEND\n");
    run("> readstate filename=" + file);
    EXPECT_TRUE(core->hasObject("/PLANE:B"));
    // In contrast to a session, a state goes on after a block that is refused. The type that does
    // not exist is reported once, and the planes on both sides of it are created.
    ASSERT_EQ(reported.size(), 1u);
    EXPECT_TRUE(reported[0].starts_with("FUTURE THING:X was left out. There is no object type 'FUTURE THING'."));
}

TEST_F(StateFile, ASessionEndsAtItsFirstErrorWithFileAndLine) {
    const std::string inner =
        write("inner.cse", "# comment\nPLANE: A\nEND\n\nPLANE: B\n  X = 1\n  nonsense\nEND\nPLANE: C\nEND\n");
    const std::string outer = write("outer.cse", "\n> readsession filename=" + inner + "\nPLANE: D\nEND\n");
    EXPECT_EQ(errorOf("> readsession filename=" + outer),
              outer + ", line 2: " + inner + ", line 7: Syntax error near 'nonsense'.");
    EXPECT_TRUE(core->hasObject("/PLANE:A"));
    // B is missing although its X = 1 came before the error, since a block counts as a whole. C
    // and D come after the error and are not reached.
    for (const char* path : {"/PLANE:B", "/PLANE:C", "/PLANE:D"})
        EXPECT_FALSE(core->hasObject(path)) << path;
    // Reading has set these while it was busy. They must be cleared on the way out of a failure
    // too, or later names would be looked up beside the wrong file.
    EXPECT_EQ(value("/FILE PROCESSING", "Processing Mode"), "");
    EXPECT_EQ(value("/FILE PROCESSING", "Path Stack"), "");
}

TEST_F(StateFile, NamesInFilesAreLookedUpBesideThem) {
    std::filesystem::create_directory(folder + "data");
    write("data/table.csv", "1,2");
    struct Reader : ActionExecutor {
        // The stream is given the name just as it stands in the session. That it finds the file
        // shows that the folder of the session is searched, not just the current one.
        void invoke(const Names& tokens) override { text = YOLMPStream(tokens.at(1)).getFileAsString(); }
        std::string text;
    }* reader = new Reader;
    ActionRegistry::instance()->registerExecutor("import", reader);
    run("> readsession filename=" + write("a.cse", "> import data/table.csv\n"));
    EXPECT_EQ(reader->text, "1,2");
}

TEST_F(StateFile, ARecordedSessionRepeatsWhatTheUserDid) {
    const std::string file = folder + "rec.cse";
    run("> session start, filename=" + file);
    runUserText("PLANE: P\n  X = 2\nEND");
    runUserText("> delete Q\n");
    run("> session stop");
    // Appending must begin on a new line of its own; otherwise the next command would be joined to
    // "> delete Q".
    std::filesystem::resize_file(file, std::filesystem::file_size(file) - 1); // the end of the last line
    run("> session start, filename=" + file + ", mode=append");
    // The recording stops in the middle of this text: update is still recorded, the stop itself
    // and the deletion after it are not.
    runUserText("> update\n>session stop\n> delete P\n");
    const std::string text = contents(file);
    EXPECT_EQ(text.substr(text.find("COMMAND FILE:")),
              "COMMAND FILE:\n  TROV Post Version = 18.2\nEND\nPLANE: P\n  X = 2\nEND\n> delete Q\n> update\n");
    EXPECT_NE(errorOf("> session start, filename=" + file), "");
    run("> readsession filename=" + file);
    EXPECT_EQ(value("/PLANE:P", "X"), "2");
}

// Each text as a user gives it, and whether it fails for him.
TEST_F(StateFile, ARecordedSessionGoesOnWhereTheUserDid) {
    const std::string file = folder + "rec.cse";
    run("> session start, filename=" + file);
    // Mixes texts that succeed with ones that fail in different ways: in a calculation, at an
    // unknown command, by a missing END, and by reading the very file that is being recorded. In
    // the second text P fails, but R is created all the same and has to be there after the replay.
    const Names texts = {"PLANE: P\n  X = 1\nEND",
                         "PLANE: P\n  X = bad\nEND\nPLANE: Q\n  X = 2\nEND\n> delete Q\nPLANE: R\nEND",
                         "PLANE: R\nEND\n> unknown\nPLANE: Never\nEND",
                         "PLANE: broken",
                         "> readsession filename=" + file,
                         "> delete Nobody",
                         "PLANE: P\n  Colour = 0, 0, 1\nEND"};
    for (const std::string& text : texts) {
        try {
            runUserText(text);
        } catch (const Error&) {
            // Tells the recorder that the text has just failed for the user, so that a replay goes
            // on past the same failure instead of ending there.
            SessionRecorder::instance()->markFailure();
        }
    }
    run("> session stop");
    // Compares the state from P onwards. If P is missing, find() gives npos and substr() throws,
    // so the test cannot pass by comparing nothing.
    const auto getPlanes = [] { return wholeState().substr(wholeState().find("PLANE:P\n")); };
    const std::string planes = getPlanes();
    EXPECT_TRUE(core->hasObject("/PLANE:R"));

    const std::string copy = write("outer.cse", "> readsession filename=" + file + "\nPLANE: Last\nEND\n");
    // The planes have to go first, or the comparison below would hold without the replay having
    // done anything.
    run("> delete P, Q, R");
    const unsigned errors = ErrorReporter::instance().getErrorCount();
    EXPECT_EQ(errorOf("> readsession filename=" + copy), "");
    EXPECT_TRUE(core->hasObject("/PLANE:Last"));
    run("> delete Last");
    EXPECT_EQ(getPlanes(), planes);
    EXPECT_EQ(ErrorReporter::instance().getErrorCount(), errors) << "all were told as warnings";
}

// A doubt about a command is looked into when that has run. What this changes is not left to the next command.
TEST_F(StateFile, WhatChangesBetweenTheCommandsOfASessionIsThereForTheNext) {
    struct Doubt : ActionExecutor {
        void invoke(const Names&) override {
            // The check is only put on record here and runs after the command. It reports no
            // doubt, but changes P, and that leaves work for the scheduler.
            Shortfalls::doubt("P", [] {
                core->getObjectByPath("/PLANE:P")->setValue("X", "2");
                return std::optional<ErrorMsg>();
            });
        }
    };
    struct Look : ActionExecutor {
        // Notes whether work was waiting at the moment the second command began; asking after the
        // session would be too late to tell.
        void invoke(const Names&) override { isAllDone = Scheduler::instance().isUpToDate(); }
        bool isAllDone = false;
    }* look = new Look;
    ActionRegistry::instance()->registerExecutor("doubt", new Doubt);
    ActionRegistry::instance()->registerExecutor("look", look);
    run("PLANE: P\nEND");
    run("> readsession filename=" + write("a.cse", "> doubt\n> look\n"));
    EXPECT_TRUE(look->isAllDone);
}

TEST_F(StateFile, UndoLeavesAloneWhatActionsWereLastAskedFor) {
    ZAQInterface& user = *ZAQInterface::instance();
    runUserText("PLANE: A\nEND");
    runUserText("EXPORT:\n  Precision = 3\nEND");
    // One undo reaches back to the creation of A although EXPORT was set later: settings of an
    // action form no step of their own and keep their value.
    user.undo();
    EXPECT_FALSE(core->hasObject("/PLANE:A"));
    EXPECT_EQ(value("/EXPORT", "Precision"), "3");
    const std::string key = "KEYFRAME: K\nEND\n", list = "ANIMATION:\n  Keyframe List = K\nEND\n";
    const auto expectUndone = [&](const char* way) { // the list belongs to the same step
        EXPECT_FALSE(core->hasObject("/KEYFRAME:K")) << way;
        EXPECT_NE(value("/ANIMATION", "Keyframe List"), "K") << way;
    };
    runUserText(key + list);
    user.undo();
    expectUndone("one text");
    // The undo stands in the same text as the blocks and must take both of them back, not just the
    // latter.
    runUserText(key + list + "> undo\n");
    expectUndone("one text with its undo");
    runUserText(key);
    user.runUserText(list, ZAQInterface::Step::goesOn);
    user.undo();
    expectUndone("two texts");
}

TEST_F(StateFile, ASessionThatWasUndoneIsNotBeingReadAnyMore) {
    ZAQInterface& user = *ZAQInterface::instance();
    // The clearundo lies inside the session, so the state that undo returns to dates from while
    // the file was being read. Its folder must not come back along with that state.
    user.runUserText("> readsession filename=" + write("a.cse", "> clearundo\nPLANE: A\nEND\n"));
    user.runUserText("> undo");
    EXPECT_FALSE(core->hasObject("/PLANE:A"));
    EXPECT_TRUE(PathStackEntry::getFolders().empty());
}

TEST_F(StateFile, ARecordingThatBeginsInASessionHasTheRestOfIt) {
    const std::string file = folder + "rec.cse", part = write("part.cse", "PLANE: Part\nEND\n");
    const std::string session = write("a.cse", "PLANE: Before\nEND\n> session start, filename=" + file +
                                                   "\nPLANE: P\nEND\n> readsession filename=" + part + "\n");
    runUserText("> readsession filename=" + session);
    runUserText("> readsession filename=" + part);
    runUserText("PLANE: Q\nEND");
    run("> session stop");
    const std::string text = contents(file), again = "> readsession filename=" + part + "\n";
    // What the session still runs after the start is recorded command by command, so "again"
    // appears twice: once from the session and once from the user. Before came too early to be
    // included.
    EXPECT_EQ(text.substr(text.find("PLANE:")), "PLANE: P\nEND\n" + again + again + "PLANE: Q\nEND\n");
}

// What nothing takes back stays, and so does what has led to it.
TEST_F(StateFile, ARecordingKeepsWhatRemainsOfAStoppedText) {
    struct Stop : ActionExecutor {
        void invoke(const Names&) override { throw Interrupt(); }
    };
    ActionRegistry::instance()->registerExecutor("stop", new Stop);
    const std::string a = "PLANE: A\nEND\n", b = "PLANE: B\nEND\n", load = "> clearundo\n", stop = "> stop\n";
    const std::string inner = write("inner.cse", b + load + b);
    const std::string outer = write("outer.cse", a + "> readsession filename=" + inner + "\n" + stop);
    const struct {
        std::string text, recorded;
    } cases[] = {
        {a + stop + b, ""},
        {a + load + b + stop, a + load},
        {a + load + b + load + b + stop, a + load + b + load},
        {a + "> readsession filename=" + inner + "\n" + stop, a + b + load},
        {"> readsession filename=" + outer, a + b + load},
    };
    for (const auto& sample : cases) {
        const std::string file = folder + "rec.cse";
        run("> session start, mode=overwrite, filename=" + file);
        EXPECT_THROW(runUserText(sample.text), Interrupt);
        runUserText("PLANE: Next\nEND\n");
        run("> session stop\n> delete A, B, Next");
        const std::string text = contents(file);
        // The 9 is the length of "18.2\nEND\n", so the comparison begins just after the heading.
        // Next shows that the recording has gone on after the interruption.
        EXPECT_EQ(text.substr(text.find("18.2\nEND\n") + 9), sample.recorded + "PLANE: Next\nEND\n") << sample.text;
    }
}

// In one text an object may name another that comes later.
TEST_F(StateFile, BlocksThatWereGivenTogetherArePlayedTogether) {
    onCalculate = [](const Plane& plane, const std::string&) {
        // Makes a calculation fail if it comes too early, that is, while the object named in the
        // list does not exist yet.
        if (const std::string other = plane.getValue("Location List"); !other.empty() && !core->hasObject(other))
            throw data::invalid("There is no " + other);
    };
    const std::string file = folder + "rec.cse", again = folder + "again.cse";
    const auto expectPlays = [](const std::string& session) {
        // Planes left from before would satisfy the names in the lists and hide a calculation that
        // comes too early.
        run("> delete A, B, C, D");
        EXPECT_EQ(errorOf("> readsession filename=" + session), "");
        EXPECT_TRUE(core->hasObject("/PLANE:D"));
    };
    run("> session start, filename=" + file);
    // A names B across the um command, and C names D across another block. Neither may be
    // calculated before the later one exists, but by the time of the update B is there.
    runUserText("PLANE: A\n  Location List = B\nEND\n> um mode=Automatic\nPLANE: B\nEND\n> update\n"
                "PLANE: C\n  Location List = D\nEND\nPLANE: B\n  X = 1\nEND\nPLANE: D\nEND");
    run("> session stop\n> session start, filename=" + again);
    runUserText("> readsession filename=" + file);
    run("> session stop");
    expectPlays(file);
    expectPlays(again);
}

TEST_F(StateFile, AFileDoesNotPlayItself) {
    EXPECT_NE(errorOf("> readsession filename=" + write("empty.cse", "# nothing\n")).find("no commands"),
              std::string::npos);
    const std::string one = folder + "one.cse", two = folder + "two.cst";
    write("one.cse", "PLANE: A\nEND\n> readstate filename=" + two + "\n");
    // The way back is spelt with "./" and leads through a state file; the circle must be
    // recognised regardless of both.
    write("two.cst", "PLANE: B\nEND\n> readsession filename=" + folder + "./one.cse\n");
    EXPECT_NE(errorOf("> readsession filename=" + one).find("would never end"), std::string::npos);
    // The same message a second time shows that the failure has not upset the record of the files
    // being read.
    EXPECT_NE(errorOf("> readsession filename=" + one).find("would never end"), std::string::npos) << "and again";
    run("> session start, filename=" + folder + "rec.cse");
    EXPECT_NE(errorOf("> readsession filename=" + folder + "rec.cse").find("is being recorded"), std::string::npos);
    run("> session stop");
    run("> readsession filename=" + folder + "rec.cse");
}

TEST_F(StateFile, ACopyHoldsChildrenToo) {
    run(model, zaqUpdateWholeState);
    run("> copy from=/TEXT:Text 1, to=/TEXT:Text 2");
    EXPECT_EQ(value("/TEXT:Text 2/TEXT ITEM:Text Item 1", "Text String"),
              value("/TEXT:Text 1/TEXT ITEM:Text Item 1", "Text String"));
    // A copy placed inside its own source is refused.
    EXPECT_NE(errorOf("> copy from=/TEXT:Text 1, to=/TEXT:Text 1/TEXT:Text 3"), "");
}

class ExpressionLibrary : public StateFile {
  protected:
    // Takes just the definitions and puts the three enclosing blocks around them. The last line
    // needs no line end, as one is added.
    static void define(const std::string& lines) { run("LIBRARY:\nWYL:\nEXPRESSIONS:\n" + lines + "\nEND\nEND\nEND"); }
};

TEST_F(ExpressionLibrary, WhatUsesAnExpressionFollowsIt) {
    // PROBE is made up for this test: a type of class Plane with Z as its one parameter. A change
    // in what Z refers to is expected to cause top alone.
    TypeDefinitions::instance().load({{"test", "RULES:\nOBJECT: PROBE\nClass = Plane\nParameters = Z\nEND\nEND"}});
    run("PROBE: P\nZ = 2 * Height\nEND");
    takeCalculated();
    // Z has named Height since before it was defined, and Height now names Half, which is still
    // missing. Each definition that arrives must reach P.
    define("Height = Half + 1 [m]");
    EXPECT_EQ(takeCalculated(), Names{"P top"});
    define("Half = 3 [m]");
    EXPECT_EQ(takeCalculated(), Names{"P top"}) << "through another expression";
    define("Half = 3 [m]");
    EXPECT_EQ(takeCalculated(), Names{"P top"}) << "the same text again counts as a change";
    define("Other = 3 [m]");
    EXPECT_EQ(takeCalculated(), Names());
    // An empty value removes the definition, which is a change for P as well.
    define("Half = ");
    EXPECT_EQ(takeCalculated(), Names{"P top"});
    EXPECT_FALSE(core->hasObjectGotParam("/LIBRARY/WYL/EXPRESSIONS", "Half"));
}

TEST_F(ExpressionLibrary, BadDefinitionsAreRefused) {
    define("A = 1\nB = A + 1");
    run("PLANE: P\nX = Later\nEND");
    // P has named Later before it existed. Defining it by the volume of P would close a circle,
    // although no other expression takes part.
    EXPECT_THROW(define("Later = volume()@P"), Error) << "through an object that has waited for it";
    // Two of these are incomplete and two are circles: A = B because B is A + 1, and A = A
    // directly. The old value of A must survive each of them, and New must not be left behind.
    for (const char* bad : {"A = (1", "A = B", "A = A", "New = 1 +"}) {
        EXPECT_THROW(define(bad), Error) << bad;
        EXPECT_EQ(value("/LIBRARY/WYL/EXPRESSIONS", "A"), "1") << bad;
    }
    EXPECT_FALSE(core->hasObjectGotParam("/LIBRARY/WYL/EXPRESSIONS", "New"));
}
