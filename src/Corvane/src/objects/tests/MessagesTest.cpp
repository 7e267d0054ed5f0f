// What a user is told of names that mean nothing and of counts that are too large.
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"

using namespace yol;

namespace {

// Runs command texts and object definitions against an engine that has the duct results loaded,
// and compares the messages that come back. The messages gather in the inherited lists errors and
// warnings, which every test body shares with the engine. Tables of cases go through check and
// answerTo, which empty both lists as they read them; tests that count messages use run and must
// mind what is still in the lists. Objects made by one case stay for the later cases of the same
// test, so the order of cases matters. The next test gets a new fixture.
class Messages : public EngineFixture {
  protected:
    Messages() { load("duct.res", resultswriter::writeDuct); }

    // All that is said of a text; ";" stands for the end of a line.
    std::string answerTo(std::string text) {
        // Works on the by-value copy, so callers keep their text for failure output. A semicolon
        // can't be part of a name or value in a case, since every one becomes a line end.
        std::ranges::replace(text, ';', '\n');
        std::string answer;
        // A refused text throws, while other complaints only land in the lists; both ways end up
        // in one answer, so a case needn't know which applies. Messages gathered before the throw
        // are still added below.
        try {
            run(text);
        } catch (const Error& error) {
            answer = error.getMessage();
        }
        // Pointers, because an initializer list can't hold references. Exchanging each list with
        // an empty one keeps a message from being counted again in the next answer. Errors come
        // before warnings, joined without a separator.
        for (std::vector<std::string>* list : {&errors, &warnings})
            for (const std::string& message : std::exchange(*list, {}))
                answer += message;
        return answer;
    }
    // Looks for the part anywhere in the answer, so further messages beside it don't fail a case.
    // An empty part would match any answer; silence has to be tested by comparing answerTo with
    // "".
    void check(std::initializer_list<std::pair<std::string, std::string>> cases) {
        for (const auto& [text, part] : cases) {
            const std::string answer = answerTo(text);
            EXPECT_NE(answer.find(part), std::string::npos) << text << "\n" << answer;
        }
    }
};

// Sets up the calculator and then starts it, as one text for answerTo. It begins with a block of
// its own, so a definition ending in "END;" can be put in front, as the test of the component
// index does.
std::string calculation(const std::string& function, const std::string& expression, const std::string& location) {
    return "CALCULATOR:;Function = " + function + ";Expression = " + expression + ";Location = " + location +
           ";END;> calculate";
}

// The lines come without a closing semicolon: "A = 1;B = 2" becomes two lines inside EXPRESSIONS.
// The three ENDs close EXPRESSIONS, WYL and LIBRARY in turn.
std::string library(const std::string& lines) {
    return "LIBRARY:;WYL:;EXPRESSIONS:;" + lines + ";END;END;END";
}

} // namespace

TEST_F(Messages, NameWhatWasMeant) {
    // A near miss gets a suggestion, and a word like "xyzzy", which resembles nothing, gets the
    // list of what exists. In the last case P needs Q, Q needs R and R needs S, so S = P closes
    // the circle; the message names S, which closes it, and the steps between, Q and R.
    check({{"> lod", "Did you mean 'load'?"},
           {"> xyzzy", "There are: addtimestep, animate, "},
           {"PLANE: A;Xyzzy = 1;END", " more."},
           {"quit", "Actions begin with '>': '> quit'."},
           {"load filename=a.res", "Actions begin with '>'"},
           {"> load stage.res", "Did you mean 'filename=stage.res'?"},
           {"> export overwirte=on", "Did you mean 'overwrite'?"},
           {"> report svae=all.html", "Did you mean 'save'?"},
           {"> animate timestepanimat", "Did you mean 'timestepAnimate'"},
           {"> animate gotoo=3", "Did you mean 'goto='?"},
           {"> turbo more_var", "Did you mean 'more_vars'?"},
           {"> chart print, xsize=300", "Did you mean 'x size'?"},
           {"> highlight region=Inlet", "Did you mean 'regionlist'?"},
           {"> solmon dir=run", "Did you mean 'directory'?"},
           {"> load fielname=stage.res", "Did you mean 'filename='?"},
           {"> unload everything", "There are: case=, cleanreferences=, file=."},
           {"PLAIN: A;END", "Did you mean 'PLANE'?"},
           {"PLANE: A;Plane Tipe = Slice;END", "Did you mean 'Plane Type'?"},
           {"PLANE: B;Domain List = Duckt;END", "Did you mean 'Duct'?"},
           {"ISOSURFACE: C;Variable = Pressure;Value = 1 [kpa];END", "Did you mean 'kPa'?"},
           {"ISOSURFACE: D;Variable = Presure;END", "Did you mean 'Pressure'?"},
           {"CONTOUR: E;Location List = Inlt;END", "Did you mean 'Inlet' or 'inlet'?"},
           {"STREAMLINE: F;Location List = Inlet;Domain List = Duckt;END", "Did you mean 'Duct'?"},
           {"SCALAR VARIABLE: Densty;Boundary Values = Hybrid;END", "Did you mean 'Density'?"},
           {"USER VECTOR VARIABLE: G;Recipe = Gradient;Variable to Gradient = Presure;END", "Did you mean 'Pressure'?"},
           {"USER SCALAR VARIABLE: H;Recipe = Vector Component;Variable = Velocty;END", "Did you mean 'Velocity'?"},
           {calculation("massflow", "", "Inlet"), "Did you mean 'massFlow'?"},
           {calculation("ave", "2 * Inlet Sped", "Inlet"), "Did you mean 'Inlet Speed'?"},
           {calculation("ave", "sqr(2)", "Inlet"), "Did you mean 'sqrt'?"},
           {calculation("ave", "1", "CASE:duct.Outlte"), "Did you mean 'Outlet'"},
           {"SURFACE OF REVOLUTION: F;Rotation Axis Type = Coordinate Frame;END", "(Principal Axis, Rotation Axis)"},
           {"PLANE: G@1;X = 1;END;USER SURFACE: H;Option = Offset From Surface;Surface Name = G@1;"
            "Offset Mode = Variable;Offset Variable = Pressure;END",
            "is no length. Each [Pa] moves the surface by 1 [m]."},
           {library("A = B;B = A + 1"), "'B' cannot use 'A', which depends on it."},
           {library("P = Q;Q = R;R = S;S = P"), "'S' cannot use 'P', which depends on it through 'Q', 'R'."}});
    // A contour can't be its own location, so it must not be offered in the list of possible ones.
    const std::string answer = answerTo("CONTOUR: Itself;Location List = qqq;END");
    EXPECT_NE(answer.find("There are: "), std::string::npos) << answer;
    // The search starts at the list because the object's name may well stand earlier in the
    // message. Without a list both searches would give npos and this check would pass, hence the
    // check before it.
    EXPECT_EQ(answer.find("Itself", answer.find("There are: ")), std::string::npos) << answer;
}

TEST_F(Messages, NameTheExpressionThatIsLeftOutWhileTheOthersOfItsBlockAreMade) {
    // Only the faulty line is dropped, and the lines on both sides of it take effect: 2 [m] + 5
    // [m] gives 7.
    check({{library("First = 2 [m];Ratio = ln(3);Last = 5 [m]"), "Ratio was left out. Function 'ln' does not exist."}});
    EXPECT_EQ(evaluate("First + Last"), 7);
    // A faulty new definition of an existing expression leaves the old one in force, so Last is
    // still 5.
    check({{library("Last = ln(3)"), "Function 'ln' does not exist."}});
    EXPECT_EQ(evaluate("Last"), 5);
}

TEST_F(Messages, AreNotGivenForPlacesWithOperatorsInTheirNames) {
    EXPECT_EQ(answerTo("PLANE: A@1;X = 1 [m];END;PLANE: B+C@2;X = 0.5 [m];END"), "");
    // The names contain "@" and "+", which are operators too, so the reader must find where a name
    // ends. The plane at X = 1 cuts the duct in 1 by 1 metres, and X averages 0.5 on the other
    // plane: 1 + 0.5 * 1 = 1.5. Dividing by 1 [m] turns the second term back into an area, so that
    // the two can be added.
    EXPECT_NEAR(evaluate("area()@A@1 + areaAve(X)@B+C@2 * area()@Inlet / 1 [m]"), 1.5, 1e-5);
}

TEST_F(Messages, AreNotGivenForVariablesThatHaveAMeaning) {
    // "Time on B" has a meaning only once streamline B exists, so both stand in one text, with the
    // streamline first.
    for (const std::string text : {"SCALAR VARIABLE: Doubled;Recipe = Expression;Expression = 2 * Pressure;END",
                                   "SCALAR VARIABLE: Temperature;User Units = C;END", // of the next results
                                   "STREAMLINE: A;Location List = Inlet;END",
                                   "STREAMLINE: B;Location List = Inlet;END;"
                                   "SCALAR VARIABLE: Time on B;User Units = ms;END"})
        EXPECT_EQ(answerTo(text), "") << text;
}

TEST_F(Messages, RefuseCountsOutOfRange) {
    // The limits hold for the evaluated value and not only for a plain number: 2000 * 1000000 is
    // refused as well, and so is 1e30, which no integer type of the usual sizes could hold. The
    // colour map has eight numbers, which is one colour of five and three left over. Components
    // count from 1, so index 0 is refused.
    check({{"CONTOUR: A;Location List = Walls;Colour Variable = Pressure;Number of Contours = 2000000000;END",
            "'Number of Contours' must be from 1 to 10000, not 2000000000."},
           {"LINE: B;Line Type = Sample;Line Samples = 2000 * 1000000;END", "'Line Samples' must be from 2 to"},
           {"POINT CLOUD: C;Location List = Walls;Number of Samples = 1e30;END", "'Number of Samples' must be from"},
           {"PLANE: D;Colour Mode = Variable;END;LEGEND: E;Legend Plot = D;Legend Ticks = 100000000;END;"
            "VIEW: V;Object Visibility List = /PLANE:D, /LEGEND:E;END;VIEWPORT MANAGER:;Viewport 1 View = V;END",
            "'Legend Ticks' must be from"},
           {"COLOUR MAP: M;Colour Map Colours = 0, 1, 0, 0, 1, 0, 0, 1;END", "M: each colour takes five numbers"},
           {"SCALAR VARIABLE: Velocity u;Component Index = 0;END;" + calculation("ave", "Velocity u", "Inlet"),
            "'Component Index' must be from 1 to 3, not 0."}});
}

TEST_F(Messages, TellWhichOfSeveralLocationsIsUsed) {
    const std::string end = " alone: '";
    // The two lists name the same places in opposite order, and in both the first one written is
    // used. So the choice follows the user's order and not the alphabet.
    check({{"USER SURFACE: U;Option = Transformed Surface;Surface Name = Inlet, Outlet;END", "U uses 'Inlet'" + end},
           {"POLYLINE: L;Option = Boundary Intersection;Boundary List = Walls;Location = Outlet, Inlet;END",
            "L uses 'Outlet'" + end}});
}

// Whatever has nothing to show says so, and why.
TEST_F(Messages, TellWhyAnObjectIsEmpty) {
    // The extent of the duct. The positions below, such as Z = 3 or the point 7, 7, 7, are chosen
    // to lie outside it.
    const std::string box = "reach from 0 [m], 0 [m], 0 [m] to 2 [m], 1 [m], 1 [m]";
    // P and Q must come first: the contour, the point cloud, the surface group and the transformed
    // surface further down use them as locations that exist but are empty. The isovolume asks for
    // 300, beyond the highest pressure of 120 [Pa].
    check(
        {{"PLANE: P;Option = XY Plane;Z = 3;END", "P is empty: it misses its domains, which " + box},
         {"PLANE: Q;Option = XY Plane;Z = 3;Plane Type = Sample;END", "Q is empty: it misses its domains"},
         {"LINE: L;Line Type = Cut;Point 1 = 7, 7, 7;Point 2 = 8, 8, 8;END", "L is empty: it misses its domains"},
         {"POINT: O;Point = 7, 7, 7;END", "O has no values: it misses its domains, which " + box},
         {"SURFACE OF REVOLUTION: R;Meridional Point 1 = 9, 9;Meridional Point 2 = 10, 9;END", "R has no values: "},
         {"VOLUME: V;Point = 5, 5, 5;END", "V is empty: its sphere finds no element by 'Intersection'"},
         {"VOLUME: W;Option = Isovolume;Variable = Pressure;Value 1 = 300;END",
          "W is empty: no element has such values of 'Pressure', which lies between 100 [Pa] and 120 [Pa]"},
         {"VOLUME: N;Option = Surrounding Node;Node Number = 100000;END", "N is empty: no element has the node 100000"},
         {"VORTEX CORE REGION: C;END", "C is empty: "},
         {"CONTOUR: K;Location List = P;END", "K is empty: there is nothing of 'P'"},
         {"POINT CLOUD: D;Location List = P;END", "D is empty: there is nothing of 'P'"},
         {"SURFACE GROUP: G;Location List = P, Q;END", "G is empty: there is nothing of 'P, Q'"},
         {"USER SURFACE: U;Option = Transformed Surface;Surface Name = P;END", "U is empty: there is nothing of 'P'"},
         {"USER SURFACE: S;Option = Offset From Surface;Surface Name = Outlet;Offset Type = Translational;"
          "Offset Direction = 0, 1, 1;Offset Distance = 0.7;END",
          "S lies mostly beside the flow"}});
    // Only the words "is empty" are barred; the contour without locations may say something else.
    EXPECT_EQ(answerTo("CONTOUR: Without;END").find("is empty"), std::string::npos); // which has said it by itself
}

TEST_F(Messages, AreNotGivenForAnEmptyLocationAmongOthers) {
    // X = 9 [m] is beyond the duct's end at 2 [m], so this plane warns about itself. That warning
    // is cleared, or the next answer would contain it.
    run("PLANE: Outside\n  X = 9 [m]\nEND\n");
    warnings.clear();
    EXPECT_EQ(answerTo("POINT CLOUD: Cloud;Location List = Outside, Inlet, Walls;Locator Sampling Method = "
                       "Random;Number of Samples = 1;END"),
              "");
    // The number of samples is a total over all locations, not a number for each: one point for
    // three places.
    EXPECT_EQ(evaluate("count()@Cloud"), 1);
    EXPECT_EQ(answerTo("INTERNAL SURFACE GROUP: Of the Window;Location List = Inlet, Blades of before;END"), "");
}

TEST_F(Messages, AWarningComesOncePerCommand) {
    const std::string text = "> delete Nothing\n> delete Nothing\n> delete Other\n";
    // The warnings aren't cleared between rounds. The first round tells of Nothing once and of
    // Other, which makes 2; the second does so again, which makes 4.
    for (const size_t told : {2, 4}) {
        // Lives for one round of the loop. Repeats are held back only during its life, so a new
        // one lets the same warnings through again.
        const WarningsOnce command;
        run(text);
        EXPECT_EQ(warnings.size(), told);
    }
}

TEST_F(Messages, OfAnEmptyIsosurfaceDontFollowEachTimestep) {
    load("pump.res", resultswriter::writePump); // its pressure rises with time
    // Spans both runs, so they count as one command. Later is still empty after both timestep
    // changes but warns once; Other has a different name and adds the second warning.
    const WarningsOnce command;
    run("ISOSURFACE: Later\n  Value = 500 [Pa]\nEND\n> load timestep=1\n> load timestep=2\n");
    run("ISOSURFACE: Other\n  Value = 500 [Pa]\nEND\n");
    EXPECT_EQ(warnings.size(), 2u);
}

// New units and charts over time have all objects computed anew.
TEST_F(Messages, OfAnEmptyIsosurfaceComeWhenItBecomesEmpty) {
    load("pump.res", resultswriter::writePump);
    // Clears the list and starts a new command with each call, so a repeat isn't held back as part
    // of the same command. What keeps Level silent must then be that it was empty before. Warnings
    // about other things are ignored.
    const auto tellsOf = [this](const std::string& text) {
        warnings.clear();
        const WarningsOnce command;
        run(text);
        return std::ranges::any_of(warnings,
                                   [](const std::string& each) { return each.starts_with("Level is empty"); });
    };
    // Left open on purpose: each use adds the value and the three ENDs.
    const std::string expression = "LIBRARY:\n WYL:\n  EXPRESSIONS:\n   Wanted = ";
    run("> load timestep=3\n" + expression + "1000 [Pa]\n  END\n END\nEND\nPOINT:Probe\nEND\n");
    EXPECT_TRUE(tellsOf("ISOSURFACE:Level\n  Variable = Pressure\n  Value = Wanted\nEND\n"));
    EXPECT_FALSE(tellsOf("UNIT SYSTEM:\n  Preferred Units System = US Customary\nEND\n"));
    EXPECT_FALSE(tellsOf(
        "CHART:Run\n  Chart Type = Time\n  Default Time Chart Variable = Pressure\n"
        "  CHART SERIES:One\n    Time Chart Location = Probe\n  END\nEND\n> export chart, chart name=Run, filename=" +
        folder + "run.csv\n"));
    // At this value the isosurface has something to show, which makes the next step a change from
    // filled to empty, and so one to tell of again.
    EXPECT_FALSE(tellsOf(expression + "103.5 [Pa]\n  END\n END\nEND\n"));
    EXPECT_TRUE(tellsOf(expression + "1000 [Pa]\n  END\n END\nEND\n"));
}

// The user goes from one timestep to the next.
TEST_F(Messages, OfAnObjectComeOnceWhileOnlyTheTimestepChanges) {
    load("pump.res", resultswriter::writePump);
    // Each call is one command with its own WarningsOnce, as when the user acts step by step.
    // Silence between calls therefore can't come from the filter of a single command.
    const auto runCommand = [](const std::string& text) {
        const WarningsOnce command;
        run(text);
    };
    // The answer is dropped, but reading it empties the lists. The faulty variable and plane stay
    // in the engine and could complain at later timesteps.
    answerTo("USER SCALAR VARIABLE: Faulty;Expression = ave(Pressure)@Nowhere;END");
    answerTo("PLANE: Faulty Too;X = maxVal(X)@Nowhere;END");
    runCommand("ISOSURFACE: Later\n  Value = 1 [MPa]\nEND\n"
               "ISO CLIP: Nothing\n  Location List = Inlet\n  ISO CLIP LIMITER: Limit\n    Variable = X\n"
               "    Limiter Operation = Greater Or Equal To\n    Value = 9 [m]\n  END\nEND\n"
               "STREAMLINE: Lines\n  Location List = Later\nEND\n");
    runCommand("> load timestep=1\n"); // where it also tells of missing variables
    // Copies, to compare with once more timesteps have passed. The lists go on growing, so
    // equality later means that nothing was added.
    const Names told = warnings, failed = errors;
    // Makes sure there was something to repeat; otherwise the comparisons below could hold merely
    // because nothing was ever told.
    EXPECT_GE(told.size() + failed.size(), 3u);
    for (const char* timestep : {"2", "3"})
        runCommand("PLANE: New " + std::string(timestep) + "\nEND\n> load timestep=" + timestep + "\n");
    EXPECT_EQ(warnings, told);
    EXPECT_EQ(errors, failed);
    // Changing the object itself makes it tell again, although it is still empty.
    runCommand("ISOSURFACE: Later\n  Value = 2 [MPa]\nEND\n");
    EXPECT_GT(warnings.size(), told.size());
}

// One faulty object must not open an error box at each step that concerns others.
TEST_F(Messages, OfAFaultyObjectComeAgainOnlyWhenItIsTouched) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:P\n  Option = XY Plane\nEND\n");
    // Counts a thrown error and an entry in the list alike, and leaves warnings out of account.
    const auto tellsOf = [this](const std::string& text) {
        errors.clear();
        try {
            ZAQInterface::instance()->runUserText(text);
        } catch (const Error&) {
            return true;
        }
        return !errors.empty();
    };
    // Except for the gradient without a variable, these objects refer to P, so moving P gives them
    // a reason to be computed anew.
    for (const std::string object :
         {"USER SCALAR VARIABLE:F\n  Recipe = Gradient\n", "USER SCALAR VARIABLE:F\n  Expression = maxVal(Nothing)@P\n",
          "STREAMLINE:F\n  Location List = P\n  Variable = Nothing\n",
          "CONTOUR:F\n  Location List = P\n  Colour Variable = Nothing\n",
          "PLANE:F\n  Option = XY Plane\n  Z = maxVal(Nothing)@P\n"}) {
        EXPECT_TRUE(tellsOf(object + "END\n")) << object;
        // Moves P, takes it back, repeats it and takes it back again, so F is still there and P is
        // where it began.
        for (const char* step : {"PLANE:P\n  Z = 0.3\nEND\n", "> undo\n", "> redo\n", "> undo\n"})
            EXPECT_FALSE(tellsOf(step)) << object << step;
        EXPECT_TRUE(tellsOf("> forceupdate F\n")) << object;
        // The next object is called F too. Without this, the second variable would be laid over
        // the first and keep its Recipe = Gradient.
        tellsOf("> delete F\n");
    }
}

TEST_F(Messages, AreNotGivenForAWholeCase) {
    // Appending keeps the duct open beside the pump, so its case can still be named.
    load("pump.res", resultswriter::writePump, ", multifile=append");
    // The duct measures 2 by 1 by 1 metres, hence 2. The next line uses the longer form of the
    // case name amid other operators: 3 * 2 / 2 = 3.
    EXPECT_NEAR(evaluate("volume()@CASE:duct."), 2, 1e-5);
    EXPECT_NEAR(evaluate("3 * volume()@CASE:Case duct. / 2"), 3, 1e-5);
}

TEST_F(Messages, TellOfAnExpressionThatIsNamedLikeABoundary) {
    // Shows that loading the duct left no warning, so the one counted below comes from the second
    // load.
    EXPECT_EQ(warnings, Names());
    load("clash.res", resultswriter::writeNameClash);
    // Stops the test on a mismatch, since the next line reads the first entry.
    ASSERT_EQ(warnings.size(), 1u);
    EXPECT_TRUE(warnings[0].ends_with(" Outlet")) << warnings[0];
    // The expression keeps its value under the new name, while "Outlet" is left to the boundary.
    EXPECT_EQ(evaluate("Outlet RENAMED"), 2);
}

TEST_F(Messages, AnUnknownParameterChangesNothingElse) {
    run("CONTOUR: K\n  Location List = Inlet\n  Colour Mode = Variable\nEND\n");
    // The contour's colour mode can't be set this way, though a plane's can. The user gets one
    // warning, and the contour is made all the same with its mode unchanged.
    ASSERT_EQ(warnings.size(), 1u);
    const auto& contour = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath("/CONTOUR:K"));
    EXPECT_EQ(contour.getColourMode(), "Constant");
}
