/*
 * Checks which planes are calculated, in what order and how often, after a change to their
 * parameters, links or children. A test gives text to run(), and takeCalculated() hands over the
 * log of calculation events since it was last called, so a call whose result is dropped just
 * clears the log before the step that matters. The expected totals add up from a simple pattern: a
 * new plane or one with a changed X has top, geometry and render, 3 entries, while one that merely
 * depends on it has geometry and render, 2 entries. Through onCalculate a test can step into a
 * calculation to run texts, read values or throw.
 */
#include "CoreFixture.h"
#include "yol/ZAQCore/ObjectNames.h"

using namespace yol;

using SchedulerTest = CoreFixture;

// A <- B <- D, A <- C <- D
static const char* const diamond = "PLANE: A\nEND\nPLANE: B\nLocation List = A\nEND\nPLANE: C\nLocation List = A\nEND\n"
                                   "PLANE: D\nLocation List = C, B\nEND\n";

TEST_F(SchedulerTest, AnObjectIsCalculatedOnceAfterAllThatItDependsOn) {
    run(diamond);
    EXPECT_EQ(takeCalculated().size(), 12u);
    run("PLANE: A\nX = 1\nEND");
    // D lists C before B, yet B is expected first. D comes once, after both, although the change
    // reaches it by two ways: 3 entries for A and 2 for each of the others make 9.
    EXPECT_EQ(takeCalculated(), (Names{"A top", "A geometry", "A render", "B geometry", "B render", "C geometry",
                                       "C render", "D geometry", "D render"}));
    run("PLANE: A\nColour = 0, 0, 1\nEND");
    EXPECT_EQ(takeCalculated(), Names{"A render"}) << "nobody depends on a colour";
    run("PLANE: A\nX = 1\nEND");
    EXPECT_EQ(takeCalculated(), Names()) << "an equal value changes nothing";
    run("PLANE: B\nX = 1\nEND\nPLANE: C\nX = 1\nEND\nPLANE: D\nX = 1\nEND\n");
    // Each of the three has a changed X of its own, which gives 3 * 3 entries. D must not run a
    // second time because B and C have changed as well.
    EXPECT_EQ(takeCalculated().size(), 9u);
}

TEST_F(SchedulerTest, LinksFollowObjectsThatComeAndGo) {
    // B names A before A exists. The name has to be remembered, so that creating A later, and
    // deleting it again, both reach B.
    run("PLANE: B\nLocation List = /PLANE:A\nEND");
    takeCalculated();
    run("PLANE: A\nEND");
    EXPECT_EQ(takeCalculated(), (Names{"A top", "A geometry", "A render", "B geometry", "B render"}));
    run("> delete A");
    EXPECT_EQ(takeCalculated(), (Names{"B geometry", "B render"}));
    // B now reaches A by way of G, which leaves no entries in the log but must still pass the
    // change on.
    run("PLANE: A\nEND\nGROUP: G\nLocation List = A\nEND\nPLANE: B\nLocation List = G\nEND");
    takeCalculated();
    run("PLANE: A\nX = 7\nEND");
    EXPECT_EQ(takeCalculated().back(), "B render") << "through an object that is not computed itself";
}

TEST_F(SchedulerTest, AnObjectFollowsItsChildren) {
    run("PLANE: A\nITEM: 1\nEND\nEND\nPLANE: B\nLocation List = A\nEND");
    takeCalculated();
    run("PLANE: A\nITEM: 1\nCase = x\nEND\nEND");
    // A change in a child counts for its parent from geometry onwards. There is no "A top",
    // because no parameter of A itself has changed.
    EXPECT_EQ(takeCalculated(), (Names{"A geometry", "A render", "B geometry", "B render"}));
    run("> delete /PLANE:A/ITEM:1");
    EXPECT_EQ(takeCalculated().size(), 4u);
    run("> delete A");
    EXPECT_EQ(takeCalculated(), (Names{"B geometry", "B render"}));
}

TEST_F(SchedulerTest, CirclesAreRefused) {
    run(diamond);
    // The new link would close the circle A, D, C, A. The text is refused as a whole: X = 3 is
    // valid in itself, but must not stay behind either.
    EXPECT_EQ(errorOf("PLANE: A\nX = 3\nLocation List = D\nEND"),
              "'A' cannot use 'D', which depends on it through 'C'.");
    EXPECT_EQ(value("/PLANE:A", "Location List"), "");
    EXPECT_EQ(value("/PLANE:A", "X"), "0 [m]");
    EXPECT_NE(errorOf("PLANE: A\nITEM: 1\nLocation List = A\nEND\nEND"), "") << "a child that uses its parent";
    // A circle can also be closed by creating an object. E already waits for the name F, so an F
    // that uses E is refused and must not exist afterwards, while a plain F is accepted.
    run("PLANE: E\nLocation List = F\nEND");
    EXPECT_NE(errorOf("PLANE: F\nLocation List = E\nEND"), "");
    EXPECT_FALSE(core->hasObject("/PLANE:F"));
    run("PLANE: F\nEND");
}

TEST_F(SchedulerTest, SuspendedObjectsHoldBackWhatDependsOnThem) {
    run(diamond);
    run("> um mode=Suspended, object=/PLANE:B, object=C");
    takeCalculated();
    run("PLANE: A\nX = 1\nEND");
    run("> update");
    // D is not suspended itself, but waits because B and C do. Even an explicit update must not
    // calculate it from their old results.
    EXPECT_EQ(takeCalculated(), (Names{"A top", "A geometry", "A render"}));
    run("> um mode=Automatic, update=false, object=/PLANE:B");
    // B catches up on what it has missed as soon as it is released, in spite of update=false. D
    // still waits for C.
    EXPECT_EQ(takeCalculated(), (Names{"B geometry", "B render"}));
    run("PLANE: E\nLocation List = C\nEND");
    takeCalculated();
    run("PLANE: E\nLocation List =\nEND");
    EXPECT_EQ(takeCalculated(), (Names{"E top", "E geometry", "E render"})) << "it has let go of the suspended one";
    run("> um mode=Suspended, object=/PLANE:B");
    run("PLANE: A\nX = 2\nEND");
    takeCalculated();
    run("> um mode=Automatic");
    // Without an object the command releases whatever is suspended, here B and C, and D with them:
    // 3 * 2 entries. Suspending without an object is refused.
    EXPECT_EQ(takeCalculated().size(), 6u) << "B, C and D";
    EXPECT_NE(errorOf("> um mode=Suspended"), "") << "everything?";
    run("> delete C");
    EXPECT_EQ(takeCalculated(), (Names{"D geometry", "D render"}));
}

TEST_F(SchedulerTest, AFailureDoesNotKeepTheOthersFromTheUpdate) {
    run(diamond);
    takeCalculated();
    EXPECT_EQ(errorOf("PLANE: B\nX = bad\nEND\nPLANE: C\nX = bad\nEND"), "X is bad.");
    EXPECT_EQ(core->getErrorObject(), "/PLANE:B");
    EXPECT_EQ(std::exchange(reported, {}), Names{"C: X is bad."});
    // B and C fail in geometry and therefore have no render. D depends on both and is calculated
    // all the same. The first error is thrown, the second one only reported.
    EXPECT_EQ(takeCalculated(), (Names{"B top", "B geometry", "C top", "C geometry", "D geometry", "D render"}));
    run("PLANE: C\nX = 1\nEND"); // nothing old stands in its way
    takeCalculated();

    run("PLANE: B\nX = 1\nEND\nPLANE: B\nX = bad\nEND\nPLANE: C\nX = 2\nEND", zaqUpdateWholeState);
    // With this mode B is calculated once, with its last value, and its failure is reported
    // instead of thrown: 2 entries for B, 3 for C and 2 for D.
    EXPECT_EQ(takeCalculated().size(), 7u);
    EXPECT_EQ(reported, Names{"B: X is bad."});
}

TEST_F(SchedulerTest, MarkOnlyLeavesTheWorkToTheNextText) {
    run("PLANE: A\nEND", zaqUpdateLater);
    EXPECT_EQ(takeCalculated(), Names());
    run("");
    EXPECT_EQ(takeCalculated().size(), 3u);
}

TEST_F(SchedulerTest, CalculationsMayRunTexts) {
    run(diamond);
    run("PLANE: Victim\nEND\nPLANE: User\nLocation List = Victim\nEND");
    takeCalculated();
    onCalculate = [](Plane& plane, const std::string& event) {
        if (plane.getName() != "B" || event != "geometry")
            return;
        run("> delete Victim\n");
        run("PLANE: Helper\nEND\n");
        // A colour concerns render alone, so B does not ask for the geometry event again that is
        // just running.
        run("PLANE: B\nColour = 0, 1, 0\nEND"); // itself: only the later event
        // B is deleted in the middle of its own calculation. Its render must not follow, and D
        // must drop out of the work still waiting.
        run("> delete D, B");
    };
    run("PLANE: A\nX = 1\nEND");
    // Has to be reset before B is created again below, or the new B would delete itself in its
    // geometry event.
    onCalculate = nullptr;
    EXPECT_EQ(takeCalculated(), (Names{"A top", "A geometry", "A render", "B geometry", "User geometry", "User render",
                                       "Helper top", "Helper geometry", "Helper render", "C geometry", "C render"}));
    EXPECT_FALSE(core->hasObject("/PLANE:B"));
    run("PLANE: B\nEND");
    EXPECT_TRUE(core->hasObject("/PLANE:B"));
}

TEST_F(SchedulerTest, LongChainsInAnyOrderOfCreation) {
    constexpr int length = 20000;
    std::string text;
    // Each plane names the next one, which does not exist yet, so the order of creation is the
    // reverse of the order of calculation. The last one names P20000, which never comes.
    for (int i = 0; i < length; ++i)
        text += "PLANE: P" + std::to_string(i) + "\nLocation List = P" + std::to_string(i + 1) + "\nEND\n";
    run(text);
    EXPECT_EQ(takeCalculated().size(), 3u * length);
    run("PLANE: P" + std::to_string(length - 1) + "\nX = 1\nEND");
    // The changed plane has 3 entries and the 19999 before it 2 each: 3 + 39998 = 40001. For P5
    // below only P4 to P0 follow.
    EXPECT_EQ(takeCalculated().size(), 2u * length + 1);
    run("PLANE: P5\nX = 1\nEND");
    EXPECT_EQ(takeCalculated().size(), 3u + 2 * 5);
}

TEST_F(SchedulerTest, ForceUpdate) {
    run(diamond);
    takeCalculated();
    run("> forceupdate C");
    EXPECT_EQ(takeCalculated(), (Names{"C top", "C geometry", "C render", "D geometry", "D render"}));
    run("> forceupdate PLANE");
    EXPECT_EQ(takeCalculated().size(), 12u);
}

TEST_F(SchedulerTest, WhatACalculationHasReadMakesItRunAgain) {
    onCalculate = [](Plane& plane, const std::string& event) {
        // No parameter links Reader to Read; the dependency arises just from reading the value
        // during the calculation.
        if (plane.getName() == "Reader" && event == "geometry")
            (void)(plane.getValue("X") + findNamedObject("Read")->getValue("X"));
    };
    run("PLANE: Read\nEND\nPLANE: Reader\nEND\nPLANE: Other\nEND");
    takeCalculated();
    run("PLANE: Other\nX = 1\nEND");
    EXPECT_EQ(takeCalculated(), (Names{"Other top", "Other geometry", "Other render"}));
    run("PLANE: Read\nX = 1\nEND");
    const Names again = takeCalculated();
    EXPECT_EQ(std::ranges::count(again, "Reader geometry"), 1);
    EXPECT_EQ(std::ranges::count(again, "Reader top"), 0);
    // The reads of the latest calculation are the ones that count. Reader has to run once more
    // without reading before a change in Read stops reaching it.
    onCalculate = [](Plane&, const std::string&) {};
    run("PLANE: Reader\nX = 2\nEND");
    takeCalculated();
    run("PLANE: Read\nX = 2\nEND");
    EXPECT_EQ(takeCalculated().size(), 3u) << "it no longer reads it";
}

TEST_F(SchedulerTest, WhatTheUserStopsHasNeverHappened) {
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText(diamond);
    user.runUserText("PLANE: A\nX = 1\nEND");
    bool isStopped = false;
    onCalculate = [&](Plane& plane, const std::string& event) {
        // The exchange makes the interruption happen once per stop(), so that the calculations
        // after it, such as those of the update below, run through.
        if (plane.getName() == "C" && event == "geometry" && std::exchange(isStopped, false))
            throw Interrupt();
    };
    const auto stop = [&](const std::string& text, ZAQInterface::Step step = ZAQInterface::Step::begins) {
        isStopped = true;
        EXPECT_THROW(user.runUserText(text, step), Interrupt) << text;
    };
    const std::string before = wholeState();
    for (const char* text : {"PLANE: A\nX = 2\nEND", "PLANE: New\nEND\nPLANE: A\nX = 2\nEND\n> update", "> undo",
                             "> delete D\n> delete A", "> forceupdate", "PLANE: A\nX = 2\nEND\n> undo\n> undo"}) {
        stop(text);
        EXPECT_EQ(wholeState(), before) << text;
        takeCalculated();
        run("> update");
        EXPECT_EQ(takeCalculated(), Names()) << "nothing is left undone of " << text;
    }
    user.runUserText("PLANE: First\nEND");
    // goesOn joins this text to the one before, so stopping it takes back First too. The undo that
    // follows then meets the step that set X = 1, as stopped texts leave no step of their own.
    stop("PLANE: A\nX = 2\nEND", ZAQInterface::Step::goesOn);
    EXPECT_EQ(wholeState(), before) << "the text before it belongs to the same action";
    user.undo();
    EXPECT_EQ(value("/PLANE:A", "X"), "0 [m]");
    user.redo();
    EXPECT_EQ(wholeState(), before);
}

TEST_F(SchedulerTest, AnInterruptionLeavesTheRestForWhoeverNeedsIt) {
    run(diamond);
    takeCalculated();
    onCalculate = [](Plane& plane, const std::string& event) {
        if (plane.getName() == "B" && event == "geometry")
            throw Interrupt();
    };
    EXPECT_THROW(run("PLANE: A\nX = 1\nEND"), Interrupt);
    onCalculate = nullptr;
    takeCalculated();
    run("PLANE: Unrelated\nEND");
    EXPECT_EQ(takeCalculated().size(), 3u) << "the user has stopped the others";
    // The value is equal and would normally cause nothing, but B still has unfinished work from
    // the interruption, and a text that names B brings it up to date.
    run("PLANE: B\nX = 0 [m]\nEND"); // the same once more
    const Names applied = takeCalculated();
    EXPECT_EQ(std::ranges::count(applied, "B geometry"), 1);
    run("> update");
    takeCalculated();
    run("PLANE: A\nX = 2\nEND");
    EXPECT_EQ(takeCalculated().size(), 9u) << "nothing is left undone";
}
