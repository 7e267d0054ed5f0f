/*
 * Runs the engine with small result files whose fields follow known formulas, and checks the
 * numbers, labels, warnings and exported files of its charts against these. A test loads a case,
 * describes locations and a chart as state text, and reads the chart back through a query, as a
 * message of named entries. Histories over time need a refresh command before they have numbers,
 * while charts along locations follow changes by themselves. The tests of subtractLines, the
 * statistics and the bins work on data built by hand, without a case. Warnings gather in the
 * fixture, and a test must take out those that it expects, as what is left over fails it at the
 * end.
 */
#include "Corvane/src/charts/ChartZAQObject.h"
#include "Corvane/src/charts/HistogramData.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/SmallRun.h"
#include "io/DataSetWriter.h"
#include "io/samples/HalfDuct.h"
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/System/ExternalProcess.h"
#include "yol/System/YOLStream.h"

#include <fstream>
#include <numbers>
#include <numeric>

namespace yol {

namespace {

using Numbers = std::vector<double>;
using resultswriter::writeDuct;
using resultswriter::writePump;

class ChartsTest : public EngineFixture {
  protected:
    // Lines of parameters have ";" between them.
    static std::string block(const std::string& head, const std::string& parameters, const std::string& children = "") {
        // Builds one object of the state text. For the head 'POINT: P' and the parameters 'A = 1;
        // B = 2' it gives the head, the two parameters on lines of their own, the children and
        // END. A value can't contain a semicolon, since it would be cut in two there; the children
        // are added afterwards and keep theirs.
        std::string text = parameters;
        std::ranges::replace(text, ';', '\n');
        return head + "\n" + text + "\n" + children + "END\n";
    }
    // Creates the chart or changes the one that is there: parameters that aren't named keep their
    // values. Many tests rest on this when they pass an empty text for the chart or the series and
    // expect the settings of an earlier call to go on counting.
    static void chart(const std::string& parameters, const std::string& series, const std::string& name = "C") {
        run(block("CHART: " + name, parameters, block("CHART SERIES: S", series)));
    }
    static std::string ask(const std::string& query) { return IQHCorvane().answerQuery(query); }
    // Asks anew at each call, so two calls on either side of a command show its effect. Keep the
    // numbers in a variable when the state before a change is needed.
    static ChartMessage shown(const std::string& name = "C") {
        return ChartMessage(ask("chart view data, /CHART:" + name));
    }
    static Numbers numbers(const std::string& entry, int line = 1, const std::string& name = "C") {
        return shown(name).getNumbers("S Chart Line " + std::to_string(line) + " " + entry);
    }
    static std::string ofLine(const std::string& parameter, int line = 1) {
        return value("/CHART:C/CHART SERIES:S/CHART LINE:Chart Line " + std::to_string(line), parameter);
    }
    static double sum(const Numbers& values) { return std::accumulate(values.begin(), values.end(), 0.); }
    // Breaks arrive as NaN through getNumbers, but as 3.4028235e+38 in the text of the message.
    // Whoever compares whole lists must know which of the two it reads, as NaN is unequal even to
    // itself.
    static size_t countBreaks(const Numbers& values) {
        return size_t(std::ranges::count_if(values, [](double each) { return std::isnan(each); }));
    }

    // Compares every defined point with the formula of its x. The two ASSERTs keep a missing line,
    // or one of a single point, from passing as a match; they leave this helper alone, and the
    // calling test goes on after them.
    static void expectFormula(const std::function<double(double)>& formula, double tolerance, int line = 1) {
        const Numbers x = numbers("Line X Data", line), y = numbers("Line Y Data", line);
        ASSERT_EQ(x.size(), y.size());
        ASSERT_GT(x.size(), 1u);
        for (size_t i = 0; i < x.size(); ++i) {
            if (!std::isnan(x[i])) {
                EXPECT_NEAR(y[i], formula(x[i]), tolerance) << "at " << x[i];
            }
        }
    }
    // Writes the chart 'C' and returns the whole file. Overwriting is on, so a test can export
    // repeatedly and see the latest state. Warnings that the export gives land in the same list as
    // the others.
    std::string exported() {
        run("> export chart, chart name=C, overwrite=on, filename=" + folder + "chart.csv\n");
        return YOLStream(folder + "chart.csv").getFileAsString();
    }
    // Takes the matching warnings out of the list while it looks for them. A second call with the
    // same text is therefore false unless the warning came again, and a warning that nobody asks
    // for stays until TearDown finds it.
    bool wasWarned(const std::string& text) {
        return std::erase_if(warnings, [&](const std::string& each) { return each.find(text) != std::string::npos; }) >
               0;
    }
    void loadFineDuct() { // with monitors
        load("duct.res", writeDuct, "", 1000);
    }
    // Makes silence part of each test: an error or warning that wasn't expected fails it, even
    // when its numbers were right. Tests that can't name the warnings in advance clear the list
    // themselves.
    void TearDown() override {
        EXPECT_EQ(errors, Names());
        EXPECT_EQ(warnings, Names());
    }

    // In the duct the pressure is 100 + 10 x, in Pa and m, so a chart with these settings has a
    // straight line from 100 to 120 over its 2 m.
    const std::string pressureAlongX = "Default Chart X Variable = X; Default Chart Y Variable = Pressure";
    const std::string history = "Chart Type = Time; Default Time Chart Variable = Pressure";
    // In the pump the pressure is 100 + 10 t + x, so at this point it runs from 100.25 to 110.25
    // Pa between 0 and 1 s.
    const std::string probe = block("POINT: Probe", "Point = 0.25 [m], 0.5 [m], 0.5 [m]");
    // Nine samples over 2 m lie 0.25 m apart, with one on each end. Tests that count points or
    // compute x from an index rest on this spacing.
    const std::string centre =
        block("LINE: Centre", "Point 1 = 0 [m], 0.4 [m], 0.4 [m]; Point 2 = 2 [m], 0.4 [m], 0.4 [m]; "
                              "Line Type = Sample; Line Samples = 9");
};

// --- Along locations

TEST_F(ChartsTest, LinesAcrossDomainsRunInOrder) {
    // The line runs against x and begins and ends outside of the two domains. It must come out as
    // one curve from its first point to its second, and not domain by domain or in the order of
    // the mesh.
    load("half.res", resultswriter::writeHalfDuct, "", 200);
    const std::string backwards = "Point 1 = 2.5 [m], 0.3 [m], 0.4 [m]; Point 2 = -0.5 [m], 0.3 [m], 0.4 [m];";
    run(block("LINE: Sampled", backwards + "Line Type = Sample; Line Samples = 20") +
        block("LINE: Cut", backwards + "Line Type = Cut"));
    for (const std::string location : {"Sampled", "Cut"}) {
        chart("Default Chart X Variable = X; Default Chart Y Variable = 100 [Pa] + X * 10 [Pa m^-1] + 0 * Pressure",
              "Location = " + location);
        expectFormula([](double x) { return 100 + 10 * x; }, 1e-3);
        Numbers x = numbers("Line X Data");
        // Twenty samples from 2.5 to -0.5 m lie 3/19 m apart, so four at each end fall outside of
        // 0 to 2 m and make eight breaks. The twelve others span 11 * 3/19 = 1.737 m, hence the
        // 1.7 below. A cut has no points outside, and one break between its two pieces.
        EXPECT_EQ(countBreaks(x), location == "Cut" ? 1u : 8u);
        // NaN compares as false with everything, so a test of the order would pass over a break
        // without seeing a jump beside it. With the breaks removed, the points on both sides are
        // compared directly.
        std::erase_if(x, [](double each) { return std::isnan(each); });
        EXPECT_TRUE(std::ranges::is_sorted(x, std::greater())) << location;
        EXPECT_GT(x.front() - x.back(), 1.7);
    }
    // The chart still shows the cut, the last location of the loop. Its break between the pieces
    // isn't written at first, so the file has one unbroken table; with the option on, the same
    // break becomes a row of its own.
    EXPECT_EQ(exported().find("undef"), std::string::npos);
    run("EXPORT:\nSplit Cut Lines = On\nEND\n");
    EXPECT_NE(exported().find("\nundef, undef\n"), std::string::npos);
}

// The rim comes from several boundaries in two domains, and its segments have to be joined into
// one closed walk. The second half does the opposite: two separate lines in a file must stay
// apart.
TEST_F(ChartsTest, PolylinesAreWalkedFromEndToEnd) {
    load("half.res", resultswriter::writeHalfDuct, "", 200);
    Names boundaries;
    for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY")) {
        // Interfaces lie inside, where the two domains meet. With them the intersection would have
        // a chord through the middle, and the length would no longer be that of the outline.
        if (boundary->getValue("Boundary Type") != "INTERFACE")
            boundaries.push_back(boundary->getName());
    }
    // Joins the names with commas. The first name is the start value, and the sum begins at the
    // second, so there is no leading comma; the list must have at least one name.
    const std::string list = std::accumulate(boundaries.begin() + 1, boundaries.end(), boundaries[0],
                                             [](const std::string& a, const std::string& b) { return a + "," + b; });
    run(block("PLANE: Level", "Option = XY Plane; Z = 0.45 [m]") +
        block("POLYLINE: Rim", "Option = Boundary Intersection; Location = Level; Boundary List = " + list));
    chart("Default Chart X Variable = X; Default Chart Y Variable = Y", "Location = Rim");
    const Numbers x = numbers("Line X Data"), y = numbers("Line Y Data");
    double length = 0;
    // Adds up the steps between neighbours, which is the outline, twice the length and twice the
    // width, only if the points are walked in order. A jump across the duct would make it longer,
    // and a break would make the whole sum NaN, so either fails the comparison.
    for (size_t i = 1; i < x.size(); ++i)
        length += std::hypot(x[i] - x[i - 1], y[i] - y[i - 1]);
    EXPECT_NEAR(length, 2 * (2 + std::ranges::max(y)), 1e-4);

    // Four points on one straight line, of which the second and third aren't connected. The gap
    // from 1 to 1.5 must show as a break, although the points would fit one line.
    const std::string file =
        write("two.csv", "[Data]\nX,Y,Z\n0,.2,.2\n1,.2,.2\n1.5,.2,.2\n2,.2,.2\n[Lines]\n0,1\n2,3\n");
    run(block("POLYLINE: Two", "Option = From File; Input File = " + file));
    chart("Default Chart X Variable = Chart Count; Default Chart Y Variable = X", "Location = Two");
    // The break takes no number: the count goes on with 2 after it. The text of the entry is
    // compared, since there the break is a plain number, while a list with NaN would be unequal to
    // itself.
    EXPECT_EQ(shown().get("S Chart Line 1 Line X Data"), "0; 1; 3.4028235e+38; 2; 3");
}

// Past 360 degrees the angle begins anew, but the line doesn't run back.
TEST_F(ChartsTest, ALineAroundAnAxisEndsWithTheCircle) {
    load("duct.res", writeDuct);
    // The axis goes through y = 0.4, z = 0.5, off the middle of the section, so the angle grows
    // unevenly along the walls. The ring around the section still goes round once.
    run("DATA READER:\n CASE:Case duct\n  DOMAIN:Duct\n   Axis From File = Custom\n"
        "   Rotation Axis Type = Rotation Axis\n   Rotation Axis From = 0, 0.4, 0.5\n   Rotation Axis To = 1, 0.4, "
        "0.5\n"
        "  END\n END\nEND\n> turbo cyl_vars\n" +
        block("PLANE: Across", "X = 1 [m]") +
        block("POLYLINE: Ring", "Option = Boundary Intersection; Location = Across; Boundary List = Walls"));
    for (const std::string units : {"radian", "degree"}) {
        const double circle = units == "radian" ? 2 * std::numbers::pi : 360;
        run(block("UNIT SYSTEM:", "Preferred Units System = Custom; Custom Units Setting = Angle," + units));
        chart("Default Chart X Variable = Theta; Default Chart Y Variable = X", "Location = Ring");
        const Numbers theta = numbers("Line X Data");
        double way = 0;
        // Steps beside a break are left out. What remains must be one full circle: had the line
        // run back when the angle began anew, the sum would be nearly two circles, and without the
        // closing point the step over the seam would be lacking.
        for (size_t i = 1; i < theta.size(); ++i)
            if (!std::isnan(theta[i]) && !std::isnan(theta[i - 1]))
                way += std::abs(theta[i] - theta[i - 1]);
        EXPECT_NEAR(way, circle, 1e-3) << units;
    }
    run(block("UNIT SYSTEM:", "Preferred Units System = SI"));
}

// One chart is followed through changes of its line, the units, the cases and the timestep, and
// none of these steps touches the chart itself. The numbers have to be right at the next question.
TEST_F(ChartsTest, ChartsFollowLocationsUnitsAndCases) {
    load("duct.res", writeDuct);
    run(centre);
    chart(pressureAlongX, "Location = Centre; Series Name = Cost in $");
    expectFormula([](double x) { return 100 + 10 * x; }, 1e-4);
    // The highest pressure lies at the far end of the line: 100 + 10 * 2 = 120 Pa at x = 2 m. The
    // text gives the place before the value, padded on the left.
    EXPECT_EQ(ofLine("Statistics Max"), "           2 [m],         120 [Pa]");
    // Five samples over 2 m lie 0.5 m apart, which CGS shows as 50 cm. Both changes are made in
    // one run, so the chart has to take in the new points and the new units together.
    run("LINE: Centre\nLine Samples = 5\nEND\nUNIT SYSTEM:\nPreferred Units System = CGS\nEND\n");
    EXPECT_EQ(numbers("Line X Data"), (Numbers{0, 50, 100, 150, 200}));
    EXPECT_EQ(shown().get("X Label"), "X [ cm ]");
    run("UNIT SYSTEM:\nPreferred Units System = SI\nEND\n");

    load("pump.res", writePump, ", multifile=append");
    // With a second case the lines need names that tell them apart, so the name of the case is
    // added to that of the series. The $ in the name must come through unchanged.
    EXPECT_EQ(shown().get("S Chart Line 2 User Line Name"), "Cost in $ for pump");
    expectFormula([](double x) { return 100 + 10 * x; }, 1e-4);
    // At its last timestep, 10, the pump has 110 + x. At timestep 3 it has 103 + x, one Pa less
    // for each step of 0.1 s.
    expectFormula([](double x) { return 110 + x; }, 1e-4, 2);
    reader.changeTimestepByCase(3, "Case pump", false);
    expectFormula([](double x) { return 103 + x; }, 1e-4, 2);
    run(block("CHART: C", "",
              block("CHART SERIES: S", "",
                    block("CHART LINE: Chart Line 2", "Line Name = Pump; Use Automatic Line Naming = Off"))));
    // Without the duct the pump moves from the second line to the first. The name that the user
    // gave to its line has to move along, as must the timestep that was chosen for it.
    reader.unloadCase("Case duct", false);
    ZAQCoreAPI::instance()->updateNow();
    EXPECT_EQ(shown().getList("Chart Line Names"), Names{"S Chart Line 1"});
    EXPECT_EQ(shown().get("S Chart Line 1 User Line Name"), "Pump") << "what the user says of a case stays with it";
    expectFormula([](double x) { return 103 + x; }, 1e-4);
}

// The chart names a variable, the variable an expression, and only that expression is changed. The
// change must reach the chart through both levels, and with it the units, which turn from those of
// a pressure into a length.
TEST_F(ChartsTest, ChartsFollowTheVariablesOfTheUser) {
    load("duct.res", writeDuct);
    // Writes the expression in its library; calling it again replaces the definition under the
    // same name.
    const auto define = [](const std::string& text) {
        run(block("LIBRARY:", "", block("WYL:", "", block("EXPRESSIONS:", "Scaled = " + text))));
    };
    define("2 * Pressure");
    run(centre + block("USER SCALAR VARIABLE: Own", "Recipe = Expression; Expression = Scaled"));
    chart("Default Chart X Variable = X; Default Chart Y Variable = Own", "Location = Centre");
    expectFormula([](double x) { return 200 + 20 * x; }, 1e-3);
    define("3 * X");
    expectFormula([](double x) { return 3 * x; }, 1e-5);
    EXPECT_EQ(shown().get("Y Label"), "Own [ m ]");
    EXPECT_TRUE(shown().isOn("Y Label Has Names"));
}

// What a variable says of its values counts, also after the chart was made.
TEST_F(ChartsTest, ChartsShowTheValuesThatTheirVariableHasNow) {
    load("duct.res", writeDuct, "", 64);
    run(block("PLANE: Middle", "Z = 0.5 [m]") +
        block("POLYLINE: Edge", "Option = Boundary Intersection; Boundary List = Walls; Location = Middle"));
    chart("Default Chart X Variable = X; Default Chart Y Variable = Velocity", "Location = Edge");
    // The walls carry two sets of values for the velocity: 2 m/s in the one that counts at first
    // and 0 in the hybrid one. Units and set are changed at the variable, so 2, 200 and 0 show
    // whether the chart has noticed.
    expectFormula([](double) { return 2; }, 1e-5);
    run(block("VECTOR VARIABLE: Velocity", "User Units = cm s^-1"));
    expectFormula([](double) { return 200; }, 1e-3);
    run(block("VECTOR VARIABLE: Velocity", "Boundary Values = Hybrid"));
    expectFormula([](double) { return 0; }, 1e-5);

    // Now the same for a history, which changes when it is refreshed. The duct has one time, so
    // there is one point, and the hybrid value at the walls is 0.
    chart(history, "Time Chart Type = Expression; Time Chart Expression = ave(Velocity)@Walls");
    run("> chart refresh=all\n");
    EXPECT_EQ(numbers("Line Y Data"), Numbers{0});
    writeDuct(folder + "later.res", 64);
    // The added file has the same time as the first one. The history then has two points at one x
    // and says so in a warning; both must follow the set that was switched back. Once the timestep
    // is removed, one point is left.
    run(block("VECTOR VARIABLE: Velocity", "Boundary Values = Conservative") + "> addtimestep filename=" + folder +
        "later.res\n> chart refresh=all\n");
    EXPECT_EQ(numbers("Line Y Data"), (Numbers{2, 2}));
    EXPECT_TRUE(wasWarned("have the same time"));
    run("> removetimestep timestep=101\n> chart refresh=all\n");
    EXPECT_EQ(numbers("Line Y Data"), Numbers{2});
}

// A day after the start, with steps of 0.1 ms.
TEST_F(ChartsTest, DifferencesLateInARunAreThoseAtEqualTimes) {
    // The two runs overlap in five of their ten steps. At step k the values are k and 100 k, so
    // the difference is -99 k, for k from 5 to 9. In single precision numbers near 86400 are
    // 0.0078 apart, and all these times would fall together.
    XYData first, later;
    for (int i = 0; i < 10; ++i) {
        first.add(86400 + 1e-4 * i, i);
        later.add(86400 + 1e-4 * (i + 5), 100 * (i + 5));
    }
    const XYData difference = subtractLines(first, later, false);
    ASSERT_EQ(difference.size(), 5u);
    for (size_t i = 0; i < 5; ++i)
        EXPECT_NEAR(difference.y.values[i], -99 * (double(i) + 5), 1e-2);
    // The range is widened for rounding, but by less than a tenth of a step. Otherwise the next
    // time, 86400.0006, would slip into a range that ends at 86400.0005.
    EXPECT_LT(withRounding({86400.0002, 86400.0005}, first.x.values).second, 86400.00051) << "no step more";
}

// Checks the rules of subtractLines on small lists: where a point arises, where a gap stays, and
// which of several values at one x belong together.
TEST_F(ChartsTest, DifferencesExistWhereBothLinesDo) {
    XYData a, b;
    // The first line is 10 x with a break between 4 and 6, the second is x from 7 down to 1. They
    // share 1 to 7: at x = 1 the first is interpolated, 10 - 1 = 9, and at 7 it gives 70 - 7 = 63.
    // The 5 of the second line lies in the break, so it gives no point.
    for (const float x : {0.f, 2.f, 4.f, UNDEFINED, 6.f, 8.f})
        a.add(x, 10 * x);
    for (const float x : {7.f, 5.f, 1.f})
        b.add(x, x);
    const XYData difference = subtractLines(a, b, false);
    EXPECT_EQ(difference.x.values, (ChartNumbers{1, 2, 4, UNDEFINED, 6, 7}));
    EXPECT_EQ(difference.y.values, (ChartNumbers{9, 18, 36, UNDEFINED, 54, 63}));

    XYData loop, other; // there and back again, as round a blade
    // Both lines have two values at x = 1, on the way there and on the way back. As the second is
    // twice the first, right pairs give -y: -5 and 3. A pair across the two ways would give 5 + 6
    // = 11.
    for (const auto& [x, y] : {std::pair{0.f, 1.f}, {1.f, 5.f}, {2.f, 1.f}, {UNDEFINED, 0.f}, {1.f, -3.f}}) {
        loop.add(x, y);
        other.add(x, 2 * y);
    }
    EXPECT_EQ(subtractLines(loop, other, false).y.values, (ChartNumbers{-1, -5, -1, UNDEFINED, 3}));
}

// Lines have two points where materials meet, one in each. The value may jump there.
TEST_F(ChartsTest, DifferencesKeepTheSidesOfAJoint) {
    // Builds a line with y = x in its first material and x + jump in its second. The places matter
    // as much as the numbers, as they are pushed for breaks too and stay as long as the values.
    const auto walk = [](const std::vector<double>& inFirst, const std::vector<double>& inSecond, double jump) {
        XYData line;
        const auto add = [&](double x, double y) {
            line.add(x, y);
            line.places.emplace_back(float(x), 0.f, 0.f);
        };
        for (const double x : inFirst)
            add(x, x);
        // A line that continues at the x where it ended has a joint: two points at x = 4 with a
        // break between them. The test for an empty list comes first, as front() needs an element.
        if (!inSecond.empty() && inSecond.front() == inFirst.back())
            add(UNDEFINED, UNDEFINED);
        for (const double x : inSecond)
            add(x, x + jump);
        return line;
    };
    // The jump is 10 in coarse and 13 in fine, so their difference is 0 before the joint and 10 -
    // 13 = -3 after it. The backwards line starts at 8 and is x down to 4, then x - 13; against
    // coarse that gives 0 + 13 = 13 below 4, and 10 above.
    const XYData coarse = walk({0, 2, 4}, {4, 8}, 10), fine = walk({0, 1, 2, 3, 4}, {4, 5, 6, 7, 8}, 13),
                 backwards = walk({8, 6, 4}, {4, 3, 0}, -13), plain = walk({0, 3, 8}, {}, 0),
                 withPoint = walk({0, 4, 8}, {}, 0);
    // The cases change which line comes first, whether both have the joint, and whether the one
    // without it has a point just there. In no case may a value from one side be mixed with that
    // of the other.
    struct {
        const XYData &first, &second;
        double before, after;
    } const cases[] = {{coarse, fine, 0, -3},      {fine, coarse, 0, 3},        {coarse, plain, 0, 10},
                       {plain, coarse, 0, -10},    {withPoint, coarse, 0, -10}, {coarse, withPoint, 0, 10},
                       {coarse, backwards, 13, 10}};
    for (const auto& [first, second, before, after] : cases) {
        const XYData difference = subtractLines(first, second, false);
        SCOPED_TRACE(testing::Message() << before << " and " << after);
        std::vector<double> atJoint;
        for (size_t i = 0; i < difference.size(); ++i) {
            const double x = difference.x.values[i], value = difference.y.values[i];
            // The points at the joint are gathered apart, as two values are right there. The first
            // must be that of the side before and the last that of the side after, so both sides
            // have to be present.
            if (difference.hasPoint(i) && x == 4)
                atJoint.push_back(value);
            else if (difference.hasPoint(i)) {
                EXPECT_NEAR(value, x < 4 ? before : after, 1e-5) << "at " << x;
            }
        }
        ASSERT_GE(atJoint.size(), 2u);
        EXPECT_NEAR(atJoint.front(), before, 1e-5);
        EXPECT_NEAR(atJoint.back(), after, 1e-5);
    }
}

// A plate that is thicker in one of two designs, in meshes that have their points elsewhere.
TEST_F(ChartsTest, DifferencesLeaveOutWhereAPartTakesThePlaceOfAir) {
    // The solid reaches from 0 to the joint and the fluid from there to 12, with a constant value
    // in each. Constant values make the outcome a small set, however the points of the two meshes
    // fall between each other.
    const auto walk = [](double joint, double step, double solid, double fluid, float aside) {
        XYData line;
        const auto add = [&](double x, double y, Matter in) {
            line.add(x, y, in);
            line.places.emplace_back(float(x), aside, 0.f);
        };
        for (double x = 0; x <= joint; x += step)
            add(x, solid, Matter::Solid);
        add(UNDEFINED, UNDEFINED, Matter::Unknown);
        for (double x = joint; x <= 12; x += step)
            add(x, fluid, Matter::Fluid);
        return line;
    };
    // The plate ends at 4 in one design and at 6 in the other. Between these the first has fluid
    // at 300 and the second solid at 340, so -40 would arise there; this must become a gap.
    const XYData thin = walk(4, 1, 350, 300, 0), thick = walk(6, 2, 340, 295, 0), elsewhere = walk(6, 2, 340, 295, 5);
    struct {
        // In the solid 350 - 340 = 10 and in the fluid 300 - 295 = 5. The line 'elsewhere' has the
        // same numbers but lies 5 to the side, so no part takes the place of air there, and the
        // -40 counts as a difference like the others.
        const XYData &first, &second;
        std::set<double> differences;
    } const cases[] = {{thin, thick, {10, 5}}, {thick, thin, {-10, -5}}, {thin, elsewhere, {10, -40, 5}}};
    for (const auto& [first, second, differences] : cases) {
        const XYData difference = subtractLines(first, second, false);
        std::set<double> found;
        for (size_t i = 0; i < difference.size(); ++i)
            if (difference.hasPoint(i))
                found.insert(difference.y.values[i]);
        // Sets are compared, so one value that was interpolated across the joint would show as an
        // extra element. The ends are tested too: leaving out the middle must not shorten the
        // line.
        EXPECT_EQ(found, differences);
        EXPECT_EQ(difference.x.values.front(), 0);
        EXPECT_EQ(difference.x.values.back(), 12);
    }
}

// Point number 3 of a coarse mesh lies elsewhere than point number 3 of a fine one. Subtracting at
// equal counts would compare different places, so the difference line must come from the
// difference variable, which calcLine reads at the points of the first case.
TEST_F(ChartsTest, DifferencesOverTheCountOfPointsAreThoseOfEqualPlaces) {
    load("coarse.res", writeDuct, "", 64);
    load("fine.res", writeDuct, ", multifile=append", 500);
    run(block("LINE: Along", "Line Type = Cut; Point 1 = 0 [m], 0.4 [m], 0.4 [m]; Point 2 = 2 [m], 0.4 [m], 0.4 [m]") +
        block("DATA READER:", "",
              block("CASE COMPARISON:", "Case Name 1 = Case coarse; Case Name 2 = Case fine; Mode Is Active = On")));
    chart("Chart Type = XY; Default Chart X Variable = Chart Count; Default Chart Y Variable = Pressure",
          "Location = Along");
    // As many points as the first case has, and not as many as the second, show whose points are
    // used. Both files follow the same formula, so at equal places nothing remains, while a
    // difference at equal counts would not be zero.
    const Numbers difference = numbers("Line Y Data", 3);
    EXPECT_EQ(difference.size(), numbers("Line Y Data", 1).size());
    EXPECT_NE(difference.size(), numbers("Line Y Data", 2).size());
    for (const double value : difference)
        EXPECT_NEAR(value, 0, 1e-4);
}

// Each mesh begins somewhere else round the blade, and the blades may be apart by more than their thickness.
TEST_F(ChartsTest, DifferencesAreThoseOfTheSameSideOfABlade) {
    // Walks once round an ellipse from a given start, with x from -1 to 1 and a thickness of 0.2.
    // Since steps and i stand in one quotient, a negative number of steps turns the angle the
    // other way. The last point repeats the first, so the curve is closed.
    const auto walkRound = [](int steps, double start, double lift, double factor) {
        XYData line;
        for (int i = 0; i <= std::abs(steps); ++i) { // negative: the other way round
            const double angle = start + 2 * std::numbers::pi * i / steps, x = std::cos(angle), side = std::sin(angle);
            line.add(float(x), float(factor * (x + 5 * side)));
            line.places.emplace_back(float(x), float(lift + side / 10), 0.f);
        }
        return line;
    };
    // With the lift of 0.5 the second blade lies wholly above the first, so its lower side is
    // nearer to the upper side of the other. Taking the nearest point alone would then pair the
    // wrong sides.
    for (const double lift : {0., 0.5}) {
        const XYData difference = subtractLines(walkRound(200, 1, 0, 3), walkRound(-330, 4, lift, 1), false);
        size_t above = 0, below = 0, breaks = 0;
        for (size_t i = 0; i < difference.size(); ++i) {
            breaks += !difference.hasPoint(i);
            if (const float x = difference.x.values[i]; difference.hasPoint(i) && std::abs(x) < 0.95) {
                // Right pairs leave (3 - 1) (x + 5 side), from which this finds the side again,
                // and that must be the sine belonging to x. A wrong pair would give 3 (x + 5 side)
                // - (x - 5 side) = 2 x + 20 side, and so twice the side. Near the two edges, where
                // the sides meet, nothing is tested.
                const double side = (difference.y.values[i] / 2 - x) / 5;
                ASSERT_NEAR(std::abs(side), std::sqrt(1 - x * x), 2e-3) << lift << " at " << x;
                ++(side > 0 ? above : below);
            }
        }
        // Both sides must be there with many points each; a difference that kept one side would
        // have passed the comparison above.
        EXPECT_GT(above, 200u);
        EXPECT_GT(below, 200u);
        EXPECT_LE(breaks, 2u) << "at the two edges";
    }
}

// Here the places are on y and the values on x, so the difference belongs on x, at unchanged
// spans. Subtracting along y would compare spans at equal pressures instead.
TEST_F(ChartsTest, ProfilesFromHubToShroudDifferAtEqualSpans) {
    load("first.res", resultswriter::writeAnnulus);
    load("second.res", resultswriter::writeCompressorAnnulus, ", multifile=append");
    run("> turbo init\n" + block("TURBO LINE: Across", "Option = Hub to Shroud; Span Points = 3") +
        block("DATA READER:", "",
              block("CASE COMPARISON:", "Case Name 1 = Case first; Case Name 2 = Case second; Mode Is Active = On")));
    chart("Chart Type = XY; Default Chart X Variable = Pressure ACA on Across; "
          "Default Chart Y Variable = Span Normalized",
          "Location = Across");
    std::map<std::string, Numbers> pressures; // by case
    for (const int line : {1, 2, 3}) {
        EXPECT_EQ(numbers("Line Y Data", line), (Numbers{0, 0.5, 1})) << line;
        // Stored by the name of the case, so the last loop needn't know which line belongs to
        // which case. In a comparison the lines report 'Case:1', 'Case:2' and 'Difference' there.
        pressures[ofLine("Case Name", line)] = numbers("Line X Data", line);
    }
    for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(pressures["Difference"].at(i), pressures["Case:1"].at(i) - pressures["Case:2"].at(i), 0.01);
}

// The same profile is drawn with the place on either axis and under several forms: as X itself, as
// variables built on it, as a component of a vector and as a formula. The difference must be found
// in all of them.
TEST_F(ChartsTest, ProfilesDifferAtEqualPlacesWhicheverAxisTheseAreOn) {
    load("duct.res", writeDuct);
    load("pump.res", writePump, ", multifile=append");
    const auto variable = [](const std::string& name, const std::string& formula) {
        return block("USER SCALAR VARIABLE: " + name, "Recipe = Expression; Expression = " + formula);
    };
    run(centre + variable("Share", "X/2 [m]") + variable("Percent", "100*Share") + variable("Load", "Share*Pressure") +
        block("USER VECTOR VARIABLE: Way",
              "Recipe = Expression; X Expression = 2*X; Y Expression = Y; Z Expression = Z") +
        block("DATA READER:", "",
              block("CASE COMPARISON:", "Case Name 1 = Case duct; Case Name 2 = Case pump; Mode Is Active = On; "
                                        "Absolute Value of Difference = Off")));
    const auto show = [](const std::string& x, const std::string& y) {
        chart("Chart Type = XY; Default Chart X Variable = " + x + "; Default Chart Y Variable = " + y,
              "Location = Centre");
    };
    const struct {
        // The flag tells that the place is on y. Share is X by its length, Percent rests on Share
        // and thus on X at one remove, and X/3 is a formula in the chart itself.
        const char *x, *y;
        bool isUpright;
    } charts[] = {{"X", "Pressure", false},    {"Share", "Pressure", false},  {"Pressure", "X", true},
                  {"Pressure", "Share", true}, {"Pressure", "Percent", true}, {"Pressure", "Way X", true},
                  {"Pressure", "X/3", true}};
    for (const auto& [x, y, isUpright] : charts) {
        SCOPED_TRACE(std::string(y) + " over " + x);
        show(x, y);
        Numbers places = numbers(isUpright ? "Line Y Data" : "Line X Data");
        // Of the nine samples of the duct, the first five lie within the pump, from 0 to 1 m. The
        // difference has points at these alone.
        places.resize(5); // the pump ends in the middle of the duct
        EXPECT_EQ(numbers(isUpright ? "Line Y Data" : "Line X Data", 3), places);
        const Numbers differences = numbers(isUpright ? "Line X Data" : "Line Y Data", 3);
        ASSERT_EQ(differences.size(), places.size());
        // The duct has 100 + 10 x and the pump 110 + x, which leaves 9 x - 10, and sample i lies
        // at x = 0.25 i. The values don't depend on the form in which the place is written, as x
        // is taken from the index here.
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_NEAR(differences[i], 9 * 0.25 * double(i) - 10, 1e-3);
    }
    show("X", "Share"); // of one place over another both cases have the same
    EXPECT_EQ(numbers("Line Y Data", 3), Numbers(9, 0));
    // Load contains a pressure, so it is no place, and the difference is formed over the axis x as
    // usual. The lines have common pressures from 110 Pa upwards, where the pump begins; points
    // below that would come from the duct alone.
    show("Pressure", "Load"); // which is no place: what both have at equal pressures
    EXPECT_GT(numbers("Line X Data", 3).size(), 1u);
    for (const double pressure : numbers("Line X Data", 3))
        EXPECT_NEAR(pressure, 111, 1.001);
}

// Follows the third line through switching a comparison on, swapping its cases and switching it
// off, with names of the user on the lines of the cases.
TEST_F(ChartsTest, ComparedCasesGetALineForTheirDifference) {
    load("duct.res", writeDuct);
    run(centre);
    chart(pressureAlongX, "Location = Centre");
    load("pump.res", writePump, ", multifile=append");
    const auto compare = [](const std::string& settings) {
        run(block("DATA READER:", "", block("CASE COMPARISON:", settings)));
    };
    // The difference is taken with its sign, 100 + 10 x less 110 + x. With absolute values the
    // line would fold up where it crosses zero, at x = 10/9, and the formula would fail beyond
    // that.
    compare(
        "Case Name 1 = Case duct; Case Name 2 = Case pump; Mode Is Active = On; Absolute Value of Difference = Off");
    EXPECT_EQ(ofLine("Line Name", 2), "Series 1 for Case 2 (pump)");
    EXPECT_EQ(ofLine("Case Name", 3), "Difference");
    expectFormula([](double x) { return 9 * x - 10; }, 1e-4, 3);
    compare("Mode Is Active = Off");
    EXPECT_EQ(shown().getList("Chart Line Names").size(), 2u);
    expectFormula([](double x) { return 100 + 10 * x; }, 1e-4);

    const auto name = [](int line, const char* text) {
        return block("CHART LINE: Chart Line " + std::to_string(line),
                     std::string("Use Automatic Line Naming = Off; Line Name = ") + text);
    };
    run(block("CHART: C", "", block("CHART SERIES: S", "", name(1, "Duct") + name(2, "Pump"))));
    for (const char* settings :
         {"Mode Is Active = On", "Case Name 1 = Case pump; Case Name 2 = Case duct", "Mode Is Active = Off"}) {
        compare(settings);
        EXPECT_EQ(ofLine("Line Name"), "Duct") << settings;
        expectFormula([](double x) { return 100 + 10 * x; }, 1e-4);
        EXPECT_EQ(ofLine("Line Name", 2), "Pump") << settings;
    }
    // While the comparison runs the line bears a name of the comparison for its case. It has to go
    // back to the real one even though the chart can't be computed meanwhile, its location being
    // missing.
    compare("Mode Is Active = On");
    chart("", "Location = Nowhere");
    compare("Mode Is Active = Off");
    EXPECT_EQ(ofLine("Case Name"), "Case duct") << "no alias without a comparison, also where it has no values";
    warnings.clear();
    // The chart is made anew with the name of its line in the same text, before a line was
    // computed. The name must not be overwritten when the line gets its first values.
    run("> delete /CHART:C\n");
    run(block("CHART: C", "Default Chart X Variable = X; Default Chart Y Variable = Pressure",
              block("CHART SERIES: S", "Location = Centre", name(1, "Duct"))));
    EXPECT_EQ(ofLine("Line Name"), "Duct") << "given before it was first computed";
}

// Three samples are the starting points of three curves, which makes two breaks, also where a
// curve passes from one domain into the other.
TEST_F(ChartsTest, StreamlinesAreCurvesOfTheirOwn) {
    load("half.res", resultswriter::writeHalfDuct, "", 200);
    run(block("LINE: Rake", "Point 1 = 0.1 [m], 0.1 [m], 0.2 [m]; Point 2 = 0.1 [m], 0.1 [m], 0.8 [m]; Line Type = "
                            "Sample; Line Samples = 3") +
        block("STREAMLINE: Paths", "Location List = Rake; Locator Sampling Method = Vertex"));
    chart(pressureAlongX, "Location = Paths");
    const Numbers x = numbers("Line X Data");
    EXPECT_EQ(countBreaks(x), 2u);
    // Looks for a step backwards by more than rounding. Comparisons with a NaN are false, so the
    // start of the next curve after a break isn't taken for one. The end beyond 1.9 m shows that
    // the curves go on through the second domain.
    EXPECT_EQ(std::ranges::adjacent_find(x, [](double a, double b) { return b < a - 1e-4; }), x.end());
    EXPECT_GT(x.back(), 1.9);
}

// The order is a flat list of pairs, the series and then its line. Deleting a series has to take
// its pair out, and a state that was saved before must bring back the complete message, compared
// as text.
TEST_F(ChartsTest, StatesAndDeletionsKeepTheLinesInOrder) {
    load("duct.res", writeDuct);
    run(centre + block("CHART: C", pressureAlongX,
                       block("CHART SERIES: S", "Location = Centre") + block("CHART SERIES: T", "Location = Centre")));
    run("CHART: C\nChart Lines Order = T,Chart Line 2,S,Chart Line 1\nEND\n> savestate filename=" + folder +
        "chart.cst\n");
    const std::string before = ask("chart view data, /CHART:C");
    // Both series would have the title 'Series 1', so a number is added to tell them apart.
    EXPECT_EQ(shown().get("S Chart Line 1 User Line Name"), "Series 1 <1>");
    run("> delete /CHART:C/CHART SERIES:T\n");
    EXPECT_EQ(value("/CHART:C", "Chart Lines Order"), "S,Chart Line 1");
    reader.clearAndReset();
    run("> readstate filename=" + folder + "chart.cst, load=true\n");
    EXPECT_EQ(ask("chart view data, /CHART:C"), before);
}

// The pressures are positive, so a logarithmic y axis loses nothing. The line begins at x = 0,
// which has no logarithm, so the x axis must tell of it. The last refresh changes a title alone,
// and a second warning would fail the test in TearDown.
TEST_F(ChartsTest, ALogarithmicAxisTellsOnceThatItLeavesPointsOut) {
    load("duct.res", writeDuct);
    run(centre);
    chart(pressureAlongX + "; Y Axis Logarithmic Scaling = On", "Location = Centre");
    EXPECT_FALSE(wasWarned("leaves out points"));
    run("CHART: C\n X Axis Logarithmic Scaling = On\nEND\n> chart refresh=C\n");
    EXPECT_TRUE(wasWarned("logarithmic X axis"));
    run("CHART: C\n Chart Title = Pressure\nEND\n> chart refresh=C\n");
}

// The warning depends on what stands beside the curve. Alone, the column without units raises no
// question; beside a pressure in Pa it is unclear what 110 means, and the warning names the units
// in which it is shown.
TEST_F(ChartsTest, AMeasuredCurveWithoutUnitsIsToldOfOnAnAxisThatHasSome) {
    load("duct.res", writeDuct);
    write("rig.csv", "X [m],Pressure\n0,110\n2,130\n");
    run(centre);
    const std::string rig = "Chart Series Type = From File; Chart Line Filename = " + folder + "rig.csv";
    chart("", rig);
    EXPECT_FALSE(wasWarned("has no units")) << "alone it has an axis without units";
    run(block("CHART: C", pressureAlongX, block("CHART SERIES: T", "Location = Centre")) + "> chart refresh=C\n");
    EXPECT_TRUE(wasWarned("count in [Pa]"));
    // Nothing changes that concerns the units, so this refresh must be silent; a repeated warning
    // about Pa would be left over at the end. With mbar on the axis the same numbers mean
    // something else, and it is told again.
    run("CHART: C\n Chart Title = Pressure\nEND\n> chart refresh=C\n");
    run("UNIT SYSTEM:\n Preferred Units System = Custom\n Custom Units Setting = Pressure, mbar\nEND\n"
        "> chart refresh=C\n");
    EXPECT_TRUE(wasWarned("count in [mbar]"));
}

// The chart is there before its location, and the second line arises when the location does.
// Undoing the location has to remove that line and its entry in the order, and redoing it must
// restore both as they were.
TEST_F(ChartsTest, AnUndoneLocationTakesTheLinesThatItBrought) {
    load("duct.res", writeDuct);
    chart(pressureAlongX, "Location = Centre");
    load("pump.res", writePump, ", multifile=append");
    const std::string before = value("/CHART:C", "Chart Lines Order");
    ZAQInterface& user = *ZAQInterface::instance();
    // Goes through the interface of the user, which records a step for undo. The cases and the
    // chart above were made beforehand, so one undo concerns the location alone.
    user.runUserText(centre);
    const std::string both = value("/CHART:C", "Chart Lines Order");
    EXPECT_TRUE(exists("/CHART:C/CHART SERIES:S/CHART LINE:Chart Line 2"));
    user.undo();
    EXPECT_FALSE(exists("/CHART:C/CHART SERIES:S/CHART LINE:Chart Line 2"));
    EXPECT_EQ(value("/CHART:C", "Chart Lines Order"), before);
    user.redo();
    EXPECT_EQ(value("/CHART:C", "Chart Lines Order"), both);
    warnings.clear(); // that there was no such location
}

// Comparing a case with itself is refused with a warning. A line for the difference that was
// already made must go again; the second attempt shows that the first has left nothing behind.
// Taking the warnings with exchange also empties the list.
TEST_F(ChartsTest, ARefusedComparisonLeavesNoLine) {
    load("duct.res", writeDuct);
    run(centre);
    chart(pressureAlongX, "Location = Centre");
    const std::string before = value("/CHART:C", "Chart Lines Order");
    for (int i = 0; i < 2; ++i)
        run("DATA READER:\nCASE COMPARISON:\nCase Name 1 = Case duct\nCase Name 2 = Case duct\nMode Is Active = On\n"
            "END\nEND\n");
    EXPECT_EQ(std::exchange(warnings, {}).size(), 2u);
    EXPECT_EQ(value("/CHART:C", "Chart Lines Order"), before);
}

// A line that vanishes and comes back must be shown again, whether it went by undo, by the end of
// the comparison or from an order that didn't contain it.
TEST_F(ChartsTest, LinesThatComeBackAreShownAgain) {
    load("duct.res", writeDuct);
    load("pump.res", writePump, ", multifile=append");
    // The variable needs an average over a plane, so it takes a calculation of its own in each
    // case, also while the comparison is being taken back.
    run(centre + block("PLANE: P", "X = 0.5 [m]") +
        block("USER SCALAR VARIABLE: U", "Expression = Pressure - areaAve(Pressure)@P"));
    chart("Default Chart X Variable = X; Default Chart Y Variable = U", "Location = Centre");
    const auto compare = [](const std::string& mode) {
        ZAQInterface::instance()->runUserText(block(
            "DATA READER:", "",
            block("CASE COMPARISON:", "Case Name 1 = Case duct; Case Name 2 = Case pump; Mode Is Active = " + mode)));
    };
    compare("On");
    EXPECT_EQ(shown().getList("Chart Line Names").size(), 3u);
    ZAQInterface::instance()->undo();
    EXPECT_FALSE(exists("/CHART:C/CHART SERIES:S/CHART LINE:Chart Line 3")) << "calculated half way back";
    compare("On");
    compare("Off");
    // The order is set while the third line is absent, as a window would write it. When the
    // comparison returns, the line must be added to the list although the user's order doesn't
    // mention it.
    run("CHART: C\nChart Lines Order = S,Chart Line 2,S,Chart Line 1\nEND\n"); // all that the window lists
    compare("On");
    EXPECT_EQ(shown().getList("Chart Line Names").size(), 3u);
}

// Whichever cases were shown in between.
TEST_F(ChartsTest, LinesHaveTheOrderOfTheirCases) {
    load("duct.res", writeDuct);
    load("pump.res", writePump, ", multifile=append");
    run(centre);
    chart(pressureAlongX, "Location = Centre");
    run("CHART: C\nCHART SERIES: S\nCHART LINE: Chart Line 2\nUse Automatic Line Naming = Off\nLine Name = Mine\n"
        "END\nEND\nEND\n");
    // 'Piston' is in the pump alone, so its line is then the first and only one, and has the
    // user's name 'Mine'. At 'Centre' both cases have a line again: the duct must come first and
    // 'Mine' second, though the pump was shown last.
    for (const auto& [location, first, second] :
         {std::tuple("Piston", "Mine", ""), {"Centre", "Series 1 for duct", "Mine"}}) {
        chart("", std::string("Location = ") + location);
        const Names names = shown().getList("Chart Line Names");
        EXPECT_EQ(names.size(), *second ? 2u : 1u);
        EXPECT_EQ(ofLine("Line Name"), first);
        EXPECT_TRUE(!*second || ofLine("Line Name", 2) == second);
    }
}

// --- Over time

TEST_F(ChartsTest, HistoriesMatchTheFormulasAndLeaveTheTimestep) {
    // The case is shown at timestep 4, and reading the history goes through all eleven. The test
    // checks the values, that the case stands at 4 afterwards, and which changes make the history
    // out of date.
    load("pump.res", writePump, ", timestep=4", 27);
    run(probe + block("PLANE: Cut", "Option = YZ Plane; X = 0.3 [m]"));
    chart(history, "Time Chart Location = Probe");
    chart(history, "Time Chart Type = Expression; Time Chart Expression = area()@Cut", "Area");
    // A history isn't computed on demand, since that would read every timestep. Before the first
    // refresh the answer is empty.
    EXPECT_EQ(ask("chart view data, /CHART:C"), "");
    run("> chart refresh=all\n");
    expectFormula([](double t) { return 100.25 + 10 * t; }, 1e-4);
    const Numbers areas = numbers("Line Y Data", 1, "Area");
    ASSERT_EQ(areas.size(), 11u);
    // The plane cuts a section that pulsates by 20 percent and completes one period in the ten
    // steps. A history that measured the same geometry at each time would be a constant.
    for (size_t step = 0; step < areas.size(); ++step)
        EXPECT_NEAR(areas[step], 1 + 0.2 * std::sin(0.2 * std::numbers::pi * double(step)), 1e-5);
    EXPECT_EQ(shown("Area").get("Y Label"), "area()@Cut [ m^2 ]");
    EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "4");

    // Neither the shown timestep nor a title or line style affects the values of a history, so no
    // refresh may be asked for. Moving the probe does affect them, and then the old statistics
    // must vanish instead of standing beside a changed point.
    reader.changeTimestepByCase(7, "Case pump", false);
    run(block("CHART: C", "Chart Title = Other",
              block("CHART SERIES: S", "", block("CHART LINE: Chart Line 1", "Chart Line Style = Dash"))));
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "No");
    ZAQInterface& user = *ZAQInterface::instance();
    EXPECT_NE(ofLine("Statistics Max"), "");
    user.runUserText("POINT: Probe\nPoint = 0.5 [m], 0.5 [m], 0.5 [m]\nEND\n");
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "Yes");
    EXPECT_EQ(ofLine("Statistics Max"), "") << "what the line was before";
    user.runUserText("> chart refresh=all\n");
    // One undo has to reach the change of the point. Had the refresh recorded its way through the
    // timesteps, the undo would take back one of these instead.
    user.undo(); // that of the point: the way through the timesteps is no step
    EXPECT_NE(value("/POINT:Probe", "Point"), "0.5 [m], 0.5 [m], 0.5 [m]");
    user.redo();
    // The limits are given in s and in ms and leave the times 0.1, 0.2 and 0.3 s in the file. The
    // probe is at x = 0.5 m by now, hence 101.5 Pa at 0.1 s. The view gets one more point, at 0.4
    // s.
    chart("X Axis Automatic Range = Off; Min X = 0.1; Max X = 300 [ms]", "");
    EXPECT_EQ(exported(),
              "[Name]\nSeries 1 at Probe\n\n[Data]\nTime [ s ],Pressure [ Pa ]\n1.00000000e-01, 1.01500000e+02\n"
              "2.00000000e-01, 1.02500000e+02\n3.00000000e-01, 1.03500000e+02\n\n\n");
    EXPECT_NEAR(numbers("Line X Data").back(), 0.4, 1e-6) << "the line ends within the chart";
}

TEST_F(ChartsTest, AHistoryHasGapsWhereItHasNoValue) {
    load("pump.res", writePump, "", 27); // from 0 to 1 s
    run(probe);
    // A range that cuts off both ends must not move the gap or change its length, so the same
    // tests count for it.
    for (const std::string range :
         {"X Axis Automatic Range = On", "X Axis Automatic Range = Off; Min X = 0.15; Max X = 0.85"}) {
        chart("Chart Type = Time; " + range,
              "Time Chart Type = Expression; Time Chart Expression = sqrt((t - 0.35 [s]) * (t - 0.65 [s]))");
        run("> chart refresh=all\n");
        EXPECT_TRUE(wasWarned("has no value for at least one timestep"));
        EXPECT_EQ(countBreaks(numbers("Line Y Data")), 3u);
        const std::string file = exported();
        // The file must have the gap at its place in time, after the row of 0.3 s and before that
        // of 0.7 s, and not gathered at the end or dropped.
        const size_t gap = file.find("\nundef, undef\n");
        EXPECT_LT(file.find("\n3.00000000e-01, "), gap);
        EXPECT_LT(gap, file.find("\n7.00000000e-01, "));
    }
}

// The file has three solutions without times, so over time they would lie on top of each other.
// The chart warns of it, and over the accumulated timestep the points come apart, at 100, 200 and
// 300.
TEST_F(ChartsTest, AHistorySaysThatItsRunHasNoTimes) {
    writeSmallRun(folder + "steady.cgns", {}, {100, 200, 300});
    run("> load filename=" + folder + "steady.cgns\n");
    chart("Chart Type = Time", "Time Chart Type = Expression; Time Chart Expression = ave(Pressure)@Cube");
    run("> chart refresh=C\n");
    EXPECT_TRUE(wasWarned("All timesteps of 'Case steady' have the same time"));
    run(block("CHART: C", "Default Time Chart X Expression = Accumulated Time Step") + "> chart refresh=C\n");
    EXPECT_EQ(numbers("Line X Data"), Numbers({100, 200, 300}));
}

TEST_F(ChartsTest, AHistorySaysThatItsLocationIsMissing) {
    load("pump.res", writePump, "", 27);
    chart(history, "Time Chart Location = Nowhere");
    run("> chart refresh=C\n");
    EXPECT_TRUE(wasWarned("The location 'Nowhere' of the series 'S' does not exist."));
}

// Series are named within their chart, and both charts have one called 'S'. The change to the
// other chart must not be taken for one to this history.
TEST_F(ChartsTest, AHistoryStaysWhenAnotherChartHasASeriesOfItsName) {
    load("pump.res", writePump, "", 27);
    run(probe);
    chart(history, "Time Chart Location = Probe");
    run("> chart refresh=C\n");
    chart("Chart Type = XY", "", "Other");
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "No");
}

// The difference has to compare the two runs at equal times while the history goes through them,
// whatever timesteps are shown at the moment.
TEST_F(ChartsTest, ADifferenceOverTimeComparesWhatLiesAtTheSameTime) {
    load("pump.res", writePump, "", 27);
    writePump(folder + "second.res", 27);
    writeDuct(folder + "duct.res", 2);
    run(probe);
    chart("Chart Type = Time; Default Time Chart Variable = Pressure.Difference", "Time Chart Location = Probe");
    // 'second' has the same numbers as the pump, so at equal times nothing changes, and a span
    // above 1 Pa would mean that one run stood still. The duct is steady, so against it the 10 Pa
    // by which the pump rises must remain.
    for (const std::string other : {"second", "duct"}) {
        run("> load filename=" + folder + other + ".res, multifile=append\n" +
            block("DATA READER:", "",
                  block("CASE COMPARISON:", "Case Name 1 = Case pump; Mode Is Active = On; "
                                            "Absolute Value of Difference = Off; Case Name 2 = Case " +
                                                other)));
        // The second case stays where it is while the pump is moved to timestep 10 and then 3. The
        // history must come out the same for both.
        for (const int shown : {10, 3}) {
            reader.changeTimestepByCase(shown, "Case pump", false);
            run("> chart refresh=all\n");
            const Numbers ofPump = numbers("Line Y Data");
            ASSERT_EQ(ofPump.size(), 11u);
            EXPECT_EQ(std::ranges::max(ofPump) - std::ranges::min(ofPump) > 1, other == "duct") << shown;
            EXPECT_EQ(ofLine("Case Name", 3), "Difference");
            // The variable is a difference already. The third line therefore repeats the first,
            // instead of subtracting once more, which would give zero.
            EXPECT_EQ(numbers("Line Y Data", 3), ofPump) << "not a difference of differences";
        }
        chart("Chart Type = Time",
              "Time Chart Type = Expression; Time Chart Expression = probe(Pressure)@CASE:Difference.Probe", "Formula");
        run("> chart refresh=all\n");
        for (const int line : {1, 3})
            EXPECT_EQ(numbers("Line Y Data", line, "Formula"), numbers("Line Y Data")) << line;
        run("> delete Formula\n> unload case=Case " + other + "\n");
        // After the pump was moved to timestep 3 the two runs are shown at unlike times, which the
        // views warn of. With the duct, which has a single time, there is nothing to warn of.
        EXPECT_EQ(wasWarned("different times"), other == "second") << "which the views show, but not the chart";
    }
    chart(history, "");
}

// A case with one time has no history to subtract. Its single value must count at all eleven times
// of the run, whichever of the two is the first in the comparison.
TEST_F(ChartsTest, ASteadyCaseCountsForEachTimeOfARun) {
    load("pump.res", writePump, "", 27);
    load("duct.res", writeDuct, ", multifile=append", 2);
    run(probe);
    for (const std::string first : {"pump", "duct"}) {
        run(block("DATA READER:", "",
                  block("CASE COMPARISON:", "Case Name 1 = Case " + first + "; Case Name 2 = Case " +
                                                (first == "pump" ? "duct" : "pump") +
                                                "; Mode Is Active = On; Absolute Value of Difference = Off")));
        chart(history, "Time Chart Location = Probe");
        run("> chart refresh=all\n");
        const Numbers ofRun = numbers("Line Y Data", 1), steady = numbers("Line Y Data", 2);
        ASSERT_EQ(ofRun.size(), 11u);
        ASSERT_EQ(steady.size(), 1u);
        EXPECT_EQ(numbers("Line X Data", 3), numbers("Line X Data", 1)) << first;
        Numbers differences;
        // The sign depends on which case comes first, so the expected values turn round with the
        // order, while the times stay those of the run.
        for (const double value : ofRun)
            differences.push_back(first == "pump" ? value - steady[0] : steady[0] - value);
        const Numbers shown = numbers("Line Y Data", 3);
        ASSERT_EQ(shown.size(), differences.size());
        for (size_t i = 0; i < shown.size(); ++i)
            EXPECT_NEAR(shown[i], differences[i], 1e-3) << first << i;

        chart("Chart Type = Time; Default Time Chart Variable = Pressure.Difference", "Time Chart Location = Probe");
        // The way in which cases are kept in step must not matter here, even 'Same Value', which
        // would find the steady case at one of the times at best. The difference variable gives
        // the same numbers as the subtracted lines, compared exactly.
        for (const std::string mode : {"Off", "By Time Value", "By Index"}) {
            run(block("DATA READER:", "Timevalue Match Criterion = Same Value; Timestep Sync Mode = " + mode) +
                "> chart refresh=all\n");
            EXPECT_EQ(numbers("Line Y Data", 3).size(), 11u) << mode;
            EXPECT_EQ(numbers("Line Y Data", 3), numbers("Line Y Data", 1)) << "in the line of the run";
        }
    }
}

// The pump has times every 0.1 s up to 1 s, the other run has 0, 1 and 2 s. The chart takes the
// nearest time and says so, tells where the probe has no value, and the views tell that the times
// they show differ.
TEST_F(ChartsTest, ADifferenceOverTimeTellsWhereTheRunsHaveOtherTimes) {
    load("pump.res", writePump, "", 27);
    load("body.res", resultswriter::writeImmersedBody, ", multifile=append", 64); // at 0, 1 and 2 s
    run(probe +
        block("DATA READER:", "",
              block("CASE COMPARISON:", "Case Name 1 = Case pump; Case Name 2 = Case body; Mode Is Active = On")));
    chart("Chart Type = Time; Default Time Chart Variable = Pressure.Difference", "Time Chart Location = Probe");
    run("> chart refresh=all\n");
    EXPECT_TRUE(wasWarned("nearest"));
    EXPECT_TRUE(wasWarned("No value"));        // while the body is there
    EXPECT_TRUE(wasWarned("different times")); // in the views: 1 s and 2 s
}

TEST_F(ChartsTest, AHistoryCountsEachPointForTheTimeAroundIt) {
    // The steps are 1, 1 and 8 s long. A point counts for half of the step before it and half of
    // that after it: 0.5, 1, 4.5 and 4 s, together 10 s. The mean is (60 + 200) / 10 = 26, where
    // counting points would give 20.
    XYData history;
    for (const auto& [time, value] : {std::pair{0.f, 10.f}, {1.f, 10.f}, {2.f, 10.f}, {10.f, 50.f}})
        history.add(time, value);
    EXPECT_DOUBLE_EQ(getStatisticsOverTime(history).mean, (10 * (0.5 + 1 + 4.5) + 50 * 4) / 10);
    // With equal steps the plain mean is expected, 80 / 4 = 20. Halving the weights at both ends
    // would give (5 + 10 + 10 + 25) / 3 = 16.7, and two statistics of the same values would then
    // disagree.
    history.x.values = {0, 1, 2, 3};
    EXPECT_DOUBLE_EQ(getStatisticsOverTime(history).mean, 20);
    EXPECT_DOUBLE_EQ(getStatisticsOverTime(history).variance, getStatistics(history.y.values).variance);

    // The break splits the history into pieces of 3 s and 2 s. The first adds 10 + 10 + 30, the
    // middle values of its steps, and the second 2 * 100. The 7 s between them appear neither in
    // the sum nor in the divisor, which is 5.
    history.addBreak();
    history.add(10, 100);
    history.add(12, 100);
    EXPECT_DOUBLE_EQ(getStatisticsOverTime(history).mean, (10 + 10 + 30 + 200) / 5.) << "a gap counts for nothing";
}

// As the window makes it, with a look of its own.
TEST_F(ChartsTest, ATurboChartGetsALineForEachMachine) {
    // The line has a colour and a symbol of its own, chosen while there was one machine. When the
    // second is loaded, its line must take over the symbol but get another colour, or the two
    // couldn't be told apart.
    load("annulus.res", resultswriter::writeAnnulus, "", 500);
    run("> turbo init\n" + block("INTERNAL TURBO LINE: Way", "Option = Inlet to Outlet; Streamwise Points = 5"));
    const std::string name = "Inlet to Outlet Chart",
                      lines = "/CHART:" + name + "/CHART SERIES:S/CHART LINE:Chart Line ";
    run(block("CHART: " + name, "",
              block("CHART SERIES: S",
                    "Location = Way; Chart Line Custom Data Selection = True; Chart X Variable = Streamwise Location; "
                    "Chart Y Variable = Pressure ACA on Way",
                    block("CHART LINE: Chart Line 1", "Auto Chart Line Colour = Off; Chart Line Colour = 0, 0, 1; "
                                                      "Chart Line Style = None; Chart Symbol Style = Diamond"))));
    const Numbers before = numbers("Line Y Data", 1, name);
    load("fan.res", resultswriter::writeCompressorAnnulus, ", multifile=append", 500);
    run("> turbo init\n");
    // The first line must stay the same, digit for digit, both when the second machine comes and
    // when it goes again.
    EXPECT_EQ(numbers("Line Y Data", 1, name), before);
    EXPECT_EQ(numbers("Line Y Data", 2, name).size(), before.size());
    EXPECT_EQ(value(lines + "2", "Case Name"), "Case fan");
    EXPECT_EQ(value(lines + "2", "Chart Symbol Style"), "Diamond");
    EXPECT_NE(value(lines + "2", "Chart Line Colour"), value(lines + "1", "Chart Line Colour"));
    run("> unload case=Case fan\n");
    EXPECT_EQ(numbers("Line Y Data", 1, name), before);
}

// A chart remembers the cases for which it was made. Publishing it must give the text from before
// the other design was loaded, while the live chart shows both, and publishing must leave the live
// chart as it is.
TEST_F(ChartsTest, WhatIsPublishedOfADesignStaysAsItIsBesideAnother) {
    load("pump.res", writePump, "", 27);
    run(centre + probe + "> chart refresh=all\n");
    const std::map<std::string, std::pair<std::string, std::string>> kinds = {
        {"Profile", {pressureAlongX, "Location = Centre"}},
        {"Histogram", {"Chart Type = Histogram; Default Chart X Variable = Pressure", "Location = Centre"}},
        {"History", {history, "Time Chart Location = Probe"}}};
    // Inside of showOwnCases the chart is limited to its own cases, is updated, and is read there.
    // The text has to be taken within that call, as the chart returns to all cases after it.
    const auto publish = [](const std::string& name) {
        std::string text;
        ChartUpdater& updater = ChartZAQObject::find(name).getChartUpdater();
        updater.showOwnCases([&] {
            updater.updateChart(true);
            text = ask("chart view data, /CHART:" + name);
        });
        return text;
    };
    std::map<std::string, std::string> published;
    for (const auto& [name, settings] : kinds) {
        chart(settings.first, settings.second, name);
        published[name] = publish(name);
        EXPECT_EQ(ChartMessage(published[name]).getList("Chart Line Names").size(), 1u);
    }
    load("duct.res", writeDuct, ", multifile=append", 27);
    // A comparison brings a further line and other names for the cases. The published text must be
    // unaffected when it is switched on, and also when it is switched off again.
    for (const char* mode : {"Off", "On", "Off"}) {
        run(block("DATA READER:", "",
                  block("CASE COMPARISON:",
                        "Case Name 1 = Case pump; Case Name 2 = Case duct; Mode Is Active = " + std::string(mode))));
        run("> chart refresh=all\n");
        for (const auto& [name, text] : published) {
            const std::string live = ask("chart view data, /CHART:" + name);
            EXPECT_GE(ChartMessage(live).getList("Chart Line Names").size(), 2u) << name;
            EXPECT_EQ(publish(name), text) << name;
            // Asked before and after publishing. A difference would mean that the user's window
            // loses lines as a side effect.
            EXPECT_EQ(ask("chart view data, /CHART:" + name), live) << name << " goes on showing all";
        }
    }
    // Without the remembered case the chart no longer belongs to one design, so the published text
    // has the lines of both.
    run("CHART: Profile\n  Default Case Name =\nEND\n");
    EXPECT_EQ(ChartMessage(publish("Profile")).getList("Chart Line Names").size(), 2u) << "as the user wants it now";
}

// A history that names another case can take it along in step or leave it where it is shown. Which
// of the two holds depends on the synchronisation, and so does whether the history is out of date
// when that case is moved.
TEST_F(ChartsTest, CasesThatAHistoryNamesKeepStepOrStandWhereTheyAreShown) {
    load("pump.res", writePump, "", 27);
    std::filesystem::copy_file(folder + "pump.res", folder + "second.res");
    // Synchronised by index, the copy goes along with the first case, so the difference of two
    // equal runs is zero throughout. Showing another timestep moves both and changes nothing in
    // the history.
    run("> load filename=" + folder + "second.res, multifile=append\n" +
        block("DATA READER:", "Timestep Sync Mode = By Index") + "> load timestep=3\n");
    chart("Chart Type = Time", "Time Chart Type = Expression; Time Chart Expression = "
                               "maxVal(Pressure)@CASE:pump.Chamber - maxVal(Pressure)@CASE:second.Chamber");
    run("> chart refresh=all\n");
    for (const int line : {1, 2})
        expectFormula([](double) { return 0; }, 1e-4, line);
    run("> load timestep=5\n");
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "No");
    EXPECT_EQ(value("/DATA READER/CASE:Case second", "Current Timestep"), "5");

    // Without synchronisation the second case stands still during the history. The existing
    // numbers were made under the other rule, so the refresh must be required at once and not at
    // the next change of a timestep.
    run(block("DATA READER:", "Timestep Sync Mode = Off"));
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "Yes") << "at once";
    for (const int shown : {5, 2}) {
        reader.changeTimestepByCase(shown, "Case second", false);
        run("CHART: C\nEND\n");
        EXPECT_EQ(value("/CHART:C", "Refresh Required"), "Yes");
        run("> chart refresh=all\n");
        // The running case rises by 10 Pa per second and the standing one has the value of its
        // timestep, 1 Pa per step. Their difference is thus 10 t less the number of the shown
        // step: -5 at the start for timestep 5.
        expectFormula([&](double t) { return 10 * t - shown; }, 1e-3);
        EXPECT_TRUE(wasWarned("don't keep step"));
    }
    chart("Default Time Chart X Expression = volume()@CASE:pump.Chamber",
          "Time Chart Expression = maxVal(Pressure)@Chamber");
    run("> chart refresh=all\n");
    EXPECT_TRUE(wasWarned("'volume()@CASE:pump.Chamber' names cases")) << "along x";
}

// Which lines a history gets follows from the cases that its formula names. One that names a
// single case has one line, while a formula that depends on the case for which it is calculated
// has one for each case and one for the difference.
TEST_F(ChartsTest, AHistoryThatNamesItsCasesIsOfTheseAloneWhileTheyAreCompared) {
    load("pump.res", writePump, "", 27);
    std::filesystem::copy_file(folder + "pump.res", folder + "second.res");
    run("> load filename=" + folder + "second.res, multifile=append\n" +
        block("DATA READER:", "Timestep Sync Mode = By Index",
              block("CASE COMPARISON:", "Case Name 1 = Case pump; Case Name 2 = Case second; Mode Is Active = On")));
    // The number is that of the expected lines. Two named cases give two lines, also under the
    // names 1 and 2 of the comparison. In the last formula one term is without a case, and that is
    // enough for all three lines.
    const std::pair<std::string, size_t> lines[] = {
        {"maxVal(Pressure)@CASE:second.Chamber", 1},
        {"maxVal(Pressure)@CASE:1.Chamber", 1},
        {"maxVal(Pressure)@Chamber", 3},
        {"maxVal(Pressure)@CASE:Difference.Chamber", 3},
        {"maxVal(Pressure.Difference)@CASE:1.Chamber", 3},
        {"maxVal(Pressure)@CASE:pump.Chamber - maxVal(Pressure)@CASE:second.Chamber", 2},
        {"maxVal(Pressure)@CASE:1.Chamber - maxVal(Pressure)@CASE:2.Chamber", 2},
        {"maxVal(Pressure)@CASE:1.Chamber - maxVal(Pressure)@Chamber", 3},
    };
    for (const auto& [formula, count] : lines) {
        chart("Chart Type = Time", "Time Chart Type = Expression; Time Chart Expression = " + formula);
        run("> chart refresh=all\n");
        EXPECT_EQ(shown().getList("Chart Line Names").size(), count) << formula;
    }
}

// The warning about cases that don't keep step must be found through variables, expressions and
// the positions of planes, and must stay away where another case plays no part in the number.
TEST_F(ChartsTest, HistoriesTellOfRunsAtRestHoweverDeepTheyReadThem) {
    load("pump.res", writePump, "", 27);
    std::filesystem::copy_file(folder + "pump.res", folder + "second.res");
    // 'Then' reads the second case, 'Rise' uses it, and 'Twice' uses that, three levels deep.
    // 'Carried' and 'Led' depend on a named case by a term that is multiplied by zero, so the
    // position is the same but the dependence is there.
    run("> load filename=" + folder + "second.res, multifile=append\n" + probe +
        block("USER SCALAR VARIABLE: Rise", "Expression = Pressure - Then") +
        block("USER SCALAR VARIABLE: Twice", "Expression = 2 * Rise") +
        block("USER SCALAR VARIABLE: Kept", "Recipe = Frozen Copy; Variable to Copy = Rise") +
        block("PLANE: Carried", "X = 0.5 [m] + 0 [m Pa^-1] * maxVal(Pressure)@CASE:second.Chamber") +
        block("PLANE: Led", "X = 0.5 [m] + 0 [m Pa^-1] * maxVal(Pressure)@CASE:pump.Chamber") +
        block("PLANE: Still", "X = 0.5 * maxVal(X)@Chamber") +
        block("PLANE: Coloured", "X = 0.5 [m]; Colour Mode = Variable; Colour Variable = Rise") +
        block("LIBRARY:", "", block("WYL:", "", block("EXPRESSIONS:", "Then = probe(Pressure)@CASE:second.Probe"))));
    // Takes the warning out without asserting it, as it belongs to the definition of the plane and
    // not to what is tested here.
    wasWarned("means the active one"); // for 'Still'
    const std::string formula = "Time Chart Type = Expression; Time Chart Expression = ",
                      variable = "Default Time Chart Variable = ";
    const struct {
        std::string settings, series;
        // False for the frozen copy, which keeps its numbers, for the plane placed by a formula
        // without a case, and for the one that merely has its colour from 'Rise': the colour has
        // no influence on an average.
        bool isMixed;
    } cases[] = {{variable + "Twice", "Time Chart Type = Point; Time Chart Location = Probe", true},
                 {variable + "Kept", "Time Chart Type = Point; Time Chart Location = Probe", false},
                 {"", formula + "ave(Pressure)@Chamber - Then", true},
                 {"", formula + "areaAve(Pressure)@Carried", true},
                 {"", formula + "areaAve(Pressure)@Led", true},
                 {"", formula + "areaAve(Pressure)@Still", false},
                 {"", formula + "areaAve(Pressure)@Coloured", false}};
    for (const char* mode : {"Off", "On"}) {
        run(block("DATA READER:", "",
                  block("CASE COMPARISON:",
                        "Case Name 1 = Case pump; Case Name 2 = Case second; Mode Is Active = " + std::string(mode))));
        for (const auto& each : cases) {
            chart("Chart Type = Time; " + each.settings, each.series);
            run("> chart refresh=all\n");
            EXPECT_EQ(wasWarned("don't keep step"), each.isMixed) << mode << each.settings << each.series;
        }
    }
    run(block("DATA READER:", "Timestep Sync Mode = By Time Value"));
    chart("", formula + "ave(Pressure)@Chamber - Then");
    run("> chart refresh=all\n");
    EXPECT_FALSE(wasWarned("don't keep step"));
    // The capture is evaluated once, before the comparison, so all points are held against the
    // first one. In step, both pressures rise alike and their difference stays constant; if one
    // stood still it would grow by 10 Pa.
    expectFormula([&, first = numbers("Line Y Data").front()](double) { return first; }, 1e-3);
}

// Two cases with unlike numbers of timesteps have their histories in one chart. The way through
// them changes the timesteps and the active case, and everything has to be put back, above all
// when the user stops it half way.
TEST_F(ChartsTest, EachCaseHasItsHistoryAndIsPutBackAfterAnInterrupt) {
    load("tones.res", resultswriter::writeTones, ", timestep=9");
    load("pump.res", writePump, ", multifile=append, timestep=2", 27);
    const auto expectOldState = [] {
        EXPECT_EQ(value("/DATA READER/CASE:Case tones", "Current Timestep"), "9");
        EXPECT_EQ(value("/DATA READER/CASE:Case pump", "Current Timestep"), "2");
        EXPECT_EQ(value("/DATA READER", "Active Case Name"), "Case pump");
        EXPECT_EQ(value("/CHART:C", "Default Case Name"), "") << "nobody has looked at another case";
    };
    run(probe);
    chart(history, "Time Chart Type = Expression; Time Chart Expression = probe(Pressure)@Probe");

    {
        // Stops as soon as the first case has left its timestep 9, so the interrupt surely falls
        // into the way through its timesteps. Stopping earlier would have nothing to put back.
        const StoppingUser user([] { return value("/DATA READER/CASE:Case tones", "Current Timestep") != "9"; });
        EXPECT_THROW(run("> chart refresh=/CHART:C\n"), Interrupt);
    }
    expectOldState();
    // The chart hasn't got its values, so it must go on asking for a refresh.
    EXPECT_EQ(value("/CHART:C", "Refresh Required"), "Yes");

    run("> chart refresh=/CHART:C\n");
    expectOldState();
    EXPECT_EQ(numbers("Line Y Data").size(), 256u);
    expectFormula([](double t) { return 100.25 + 10 * t; }, 1e-4, 2);

    // The value at the shown timestep 9, at which this case stands while the history of the other
    // one is read.
    const double shown = evaluate("probe(Pressure)@CASE:tones.Probe");
    chart("", "Time Chart Expression = probe(Pressure)@CASE:tones.Probe");
    run("> chart refresh=/CHART:C\n");
    EXPECT_EQ(ChartMessage(ask("chart view data, /CHART:C")).getList("Chart Line Names").size(), 1u)
        << "the other run has other times";
    // The added term is zero but names no case, so there is a line for each case again. In that of
    // the pump the tones stand still, and the line is constant.
    chart("", "Time Chart Expression = probe(Pressure)@CASE:tones.Probe + 0 * probe(Pressure)@Probe");
    run("> chart refresh=/CHART:C\n");
    expectFormula([&](double) { return shown; }, 1e-4, 2);

    // An undone plane waits for its redo. Neither the changed point nor the refresh may drop it
    // from the list, or the redo at the end would do nothing.
    ZAQInterface& history = *ZAQInterface::instance();
    history.runUserText("PLANE: P\nEND\n");
    history.undo();
    run("POINT: Probe\nPoint = 0.4 [m], 0.5 [m], 0.5 [m]\nEND\n");
    history.runUserText("> chart refresh=/CHART:C\n");
    history.redo();
    EXPECT_TRUE(exists("/PLANE:P")) << "the way through the timesteps has undone nothing";
    EXPECT_TRUE(wasWarned("don't keep step"));
}

// An interrupt at whatever moment must leave the old history complete and still valid. Two
// commands are stopped: one that moves the probe and refreshes, and one that loads another file in
// place of the case.
TEST_F(ChartsTest, KeepsItsHistoryWhenWhatFollowsIsStopped) {
    load("tones.res", resultswriter::writeTones);
    writePump(folder + "pump.res", 27);
    run(probe);
    chart(history, "Time Chart Type = Expression; Time Chart Expression = probe(Pressure)@Probe");
    run("> chart refresh=/CHART:C\n");
    for (const std::string& next : Names{"POINT: Probe\nPoint = 0.4 [m], 0.5 [m], 0.5 [m]\nEND\n> chart refresh=all\n",
                                         "> load filename=" + folder + "pump.res\n"}) {
        const Numbers before = numbers("Line Y Data");
        int looks = 0;
        // The user stops after a growing number of looks, 0, 1, 2, 3, 4, 6, 8 and so on, until the
        // command gets through. Thus early moments are tested one by one and late ones in wider
        // steps, which keeps the test short.
        for (bool isDone = false; !isDone; looks += 1 + looks / 4) {
            const StoppingUser user(looks);
            try {
                ZAQInterface::instance()->runUserText(next);
                isDone = true;
            } catch (const Interrupt&) {
                ASSERT_EQ(numbers("Line Y Data"), before) << next << looks;
                ASSERT_EQ(value("/CHART:C", "Refresh Required"), "No") << next << looks;
            }
        }
        // More than 2 means that the command was stopped at least twice. If it ran through at
        // once, the loop would have tested nothing.
        EXPECT_GT(looks, 2) << next;
    }
}

// A histogram follows the shown timestep by itself, so loading another one recalculates it. When
// that is stopped, the divisions and the contents of the bins must both be those of the old
// timestep, and not one of each.
TEST_F(ChartsTest, AHistogramReturnsToTheTimestepThatIsShownWhenAnotherIsStopped) {
    load("pump.res", writePump, ", timestep=4", 27);
    chart("Chart Type = Histogram; Default Chart X Variable = Pressure", "Location = Chamber");
    // Joins the edges and the totals into one text, so a mixture of old and new can't pass.
    const auto getNumbers = [] {
        return shown().get("Histogram Divisions") + shown().get("S Chart Line 1 Category Values");
    };
    const std::string before = getNumbers();
    int looks = 0;
    for (bool isDone = false; !isDone; looks += 1 + looks / 4) {
        const StoppingUser user(looks);
        try {
            ZAQInterface::instance()->runUserText("> load timestep=10\n");
            isDone = true;
        } catch (const Interrupt&) {
            ASSERT_EQ(getNumbers(), before) << looks;
        }
    }
    EXPECT_GT(looks, 2);
    // The finished command must have changed the numbers; otherwise equality after the interrupts
    // would prove nothing.
    EXPECT_NE(getNumbers(), before);
}

// The signal has two tones. The spectrum has a value every 10 Hz, so index 9 is 90 Hz, with the
// magnitude 1.414 Pa, and index 40 the weaker tone of 0.25 Pa.
TEST_F(ChartsTest, SpectraShowTheTonesInTheUsersUnits) {
    load("tones.res", resultswriter::writeTones);
    run(probe);
    chart(history + "; Is FFT Chart = On; FFT Window Type = None; FFT Y Function = Magnitude",
          "Time Chart Location = Probe");
    run("> chart refresh=all\n");
    EXPECT_NEAR(numbers("Line X Data").at(9), 90, 1e-4);
    EXPECT_NEAR(numbers("Line Y Data").at(9), std::sqrt(2), 1e-5);
    EXPECT_NEAR(numbers("Line Y Data").at(40), 0.25, 1e-5);
    EXPECT_TRUE(ofLine("FFT Peaks").starts_with("     1.41421 [Pa],          90 [Hz]")) << ofLine("FFT Peaks");
    chart("FFT X Function = One Third Full; FFT Y Function = Sound Pressure Level", "");
    // A magnitude of the square root of 2 is an effective pressure of 1 Pa, and 20 log10(1 Pa / 20
    // µPa) = 93.98 dB. The tone of 90 Hz falls into the one-third octave band around 100 Hz.
    EXPECT_NEAR(std::ranges::max(numbers("Line Y Data")), 93.98, 0.005);
    const std::string table = exported(); // a row for each band, where the curve has its two edges
    EXPECT_NE(table.find("\n1.00000000e+02, 9.39"), std::string::npos) << table;
    // The first and last places where the number occurs are the same, so the band has one row,
    // although its curve is drawn with two points.
    EXPECT_EQ(table.find("9.39"), table.rfind("9.39")) << table;

    run("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Temperature,C\nEND\n");
    chart("Default Time Chart Variable = Temperature", "");
    run("> chart refresh=all\n");
    // A sound pressure level has no meaning for a temperature, so the line is refused with a
    // reason. As a magnitude it is allowed again, and its size of 2 must not be shifted by the
    // zero of the Celsius scale.
    EXPECT_TRUE(wasWarned("must have units of pressure"));
    EXPECT_EQ(shown().get("Chart Line Names"), "");
    chart("FFT X Function = Frequency; FFT Y Function = Magnitude", "");
    EXPECT_EQ(shown().get("Y Label"), "Magnitude [ C ]");
    EXPECT_NEAR(numbers("Line Y Data").at(9), 2, 1e-4);
}

// A temperature of 380 K reads 106.85 in C, with its zero moved by 273.15. A rise of 20 K has no
// zero to move: converted like a temperature it would read -253.15. So the units of the difference
// stay K, whatever the user prefers.
TEST_F(ChartsTest, TemperatureDifferencesKeepTheirZero) {
    load("plate.res", resultswriter::writeHeatedPlate);
    run("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Temperature,C\nEND\n");
    const std::string low = "minVal(Temperature)@Plate", rise = "maxVal(Temperature)@Plate - " + low;
    for (const auto& [expression, units, last] : {std::tuple(low, "C", 106.85), {rise, "K", 20}}) {
        chart("Chart Type = Time", "Time Chart Type = Expression; Time Chart Expression = " + expression);
        run("> chart refresh=all\n");
        EXPECT_TRUE(shown().get("Y Label").ends_with(std::string("[ ") + units + " ]")) << shown().get("Y Label");
        ASSERT_FALSE(numbers("Line Y Data").empty());
        EXPECT_NEAR(numbers("Line Y Data").back(), last, 1e-2) << expression;
    }
}

// --- Ranges

TEST_F(ChartsTest, NumbersKeepTheUnitsInWhichTheyWereGiven) {
    load("duct.res", writeDuct);
    run(centre);
    // One limit is given as a bare number in the units of that moment, the other in kPa. In CGS 1
    // Pa is 10 dyn/cm^2, so 105 and 115 Pa must become 1050 and 1150, and not stay 105.
    chart(pressureAlongX + "; Y Axis Automatic Range = Off; Min Y = 105; Max Y = 0.115 [kPa]", "Location = Centre");
    chart("Chart Type = Histogram; Default Chart X Variable = Pressure; Histogram Automatic Divisions = User Defined; "
          "Histogram Divisions = 100, 0.11 [kPa], 120",
          "Location = Centre", "H");
    const Numbers counts = shown("H").getNumbers("S Chart Line 1 Category Values");
    run("UNIT SYSTEM:\nPreferred Units System = CGS\nEND\n");
    EXPECT_NEAR(shown().getNumber("Min Y"), 1050, 1e-2);
    EXPECT_NEAR(shown().getNumber("Max Y"), 1150, 1e-2);
    // The divisions must move along with the units of the values. If they stayed at 100 to 120
    // while the pressures became ten times as large, the bins would be empty; the sum rules out
    // that both lists were empty from the start.
    EXPECT_EQ(shown("H").getNumbers("S Chart Line 1 Category Values"), counts);
    EXPECT_GT(sum(counts), 0);

    // Limits in units of pressure can't be converted for a velocity. The chart says so and goes
    // back to an automatic range.
    chart("Default Chart Y Variable = Velocity", "");
    EXPECT_TRUE(wasWarned("range of the Y axis"));
    EXPECT_TRUE(shown().isOn("Y Axis Automatic Range"));
}

// --- Histograms

TEST_F(ChartsTest, HistogramsSumToTheWhole) {
    loadFineDuct();
    // Read from the domain itself, so the expected count follows the mesh that was written.
    const double nodes =
        std::stod(ObjectDB::instance()->getAllObjectsByType("DOMAIN").at(0)->getValue("Number of Nodes"));
    const struct {
        std::string location, weighting, measure;
        double sum;
        std::string label;
    } cases[] = {{"All Domains", "None", "Count", nodes, "Count"},
                 {"All Domains", "Geometrical", "Count", 2, "Volume [ m^3 ]"},
                 {"Walls", "Geometrical", "Count", 8, "Area [ m^2 ]"},
                 {"Inlet", "Mass Flow", "Count", 2, "Mass Flow [ kg s^-1 ]"},
                 {"Walls", "None", "Percentage", 100, "Percentage of Count"}};
    for (const auto& each : cases) {
        chart("Chart Type = Histogram; Default Chart X Variable = Pressure; Default Histogram Y Axis Weighting = " +
                  each.weighting + "; Histogram Y Axis Value = " + each.measure,
              "Location = " + each.location);
        EXPECT_NEAR(sum(numbers("Category Values")), each.sum, 1e-4) << each.label;
        EXPECT_EQ(shown().get("Y Label"), each.label);
    }
    chart("X Axis Automatic Range = Off; Min X = 100; Max X = 0.11 [kPa]; Histogram Divisions Count = 2", "");
    // The range from 100 to 110 Pa is widened by a trace at both ends, so that values which lie
    // beside a limit by rounding still count. The middle division is unaffected.
    EXPECT_EQ(value("/CHART:C", "Histogram Divisions"), "99.99995,105,110.00005");
    // The settings of the last case in the table still count, so these are percentages. The shown
    // range is half of the pressures from 100 to 120 Pa; as the sum stays well below 100, the
    // percentages refer to all values and not to the shown ones.
    EXPECT_LT(sum(numbers("Category Values")), 70);
    EXPECT_THROW(chart("Histogram Divisions Count = 0", ""), data::invalid);
    // The divisions must ascend, as they are the edges of neighbouring bins.
    EXPECT_THROW(chart("Histogram Automatic Divisions = User Defined; Histogram Divisions = 1, 3, 2", ""),
                 data::invalid);
}

// Automatic divisions replace the user's list of two bins by ten. Undo must bring the list back as
// it was written, units included, and with it the same totals.
TEST_F(ChartsTest, AutomaticDivisionsAreTakenBackToTheUsersOwn) {
    load("duct.res", writeDuct);
    run(centre);
    chart("Chart Type = Histogram; Default Chart X Variable = Pressure; Histogram Automatic Divisions = User Defined; "
          "Histogram Divisions = 100 [Pa], 110 [Pa], 130 [Pa]",
          "Location = Centre");
    const Numbers counts = numbers("Category Values");
    ZAQInterface& user = *ZAQInterface::instance();
    user.runUserText("CHART: C\nHistogram Automatic Divisions = Automatic\nEND\n");
    EXPECT_EQ(numbers("Category Values").size(), 10u);
    user.undo();
    EXPECT_EQ(value("/CHART:C", "Histogram Divisions"), "100 [Pa], 110 [Pa], 130 [Pa]");
    EXPECT_EQ(numbers("Category Values"), counts);
}

// The bins are 0.1 to 0.2, 0.2 to 0.25 and 0.25 to 0.3. A value on an edge belongs to the bin
// above it, except at the upper end, which the last bin holds. In single precision 0.3 is a little
// more than 0.3 and must count all the same.
TEST_F(ChartsTest, BinsHoldTheirLowerEdgeAndSkipWhatIsUndefined) {
    XYData rows;
    for (const float x : {0.1f, 0.2f, 0.3f, UNDEFINED, 7.f})
        rows.add(x, 1);
    const HistogramData bins({0.1, 0.2, 0.25, 0.3});
    // Four values are defined, so each is 25 percent of all; the 7 lies in no bin but is part of
    // the whole. Of the three that are shown each makes a third. The undefined one counts in
    // neither.
    EXPECT_EQ(bins.getTotals(rows, HistogramData::Measure::percentOfAll), (Numbers{25, 25, 25}));
    EXPECT_NEAR(bins.getTotals(rows, HistogramData::Measure::percentOfShown)[0], 100. / 3, 1e-9);
}

// --- Files

TEST_F(ChartsTest, AnExportedChartReadsBackAsTheSame) {
    loadFineDuct();
    // Moves the start of the line out of the duct. Its nine samples are then 0.3125 m apart, and
    // the first two, at -0.5 and -0.1875 m, have no value.
    run(centre + block("LINE: Centre", "Point 1 = -0.5 [m], 0.4 [m], 0.4 [m]"));
    const std::string fromFile = "Chart Series Type = From File; Chart Line Filename = " + folder + "chart.csv";
    chart("Default Chart X Variable = X; Default Chart Y Variable = max(101325 [Pa], 7 [Pa]) + Pressure / 100",
          "Location = Centre");
    // The formula contains a comma, which would split the heading into two columns, so it is
    // written in quotes.
    EXPECT_NE(exported().find("\nX [ m ],\"max(101325 [Pa], 7 [Pa]) + "), std::string::npos);
    chart("", fromFile, "Read");
    for (const char* entry : {"X Label", "Y Label"})
        EXPECT_EQ(shown("Read").get(entry), shown().get(entry));
    // The file keeps one break for the two undefined samples at the start, so the line that is
    // read back is shorter by one. Hence the comparison from the end, and the single break below.
    EXPECT_TRUE(shown().get("S Chart Line 1 Line Y Data").ends_with(shown("Read").get("S Chart Line 1 Line Y Data")));
    EXPECT_EQ(countBreaks(numbers("Line Y Data", 1, "Read")), 1u);

    // The file of a histogram has bins and their totals in place of single values. Read back, it
    // must give the same totals and keep the label of the weighting.
    chart("Chart Type = Histogram; Default Histogram Y Axis Weighting = Geometrical", "Location = Walls");
    exported();
    chart("Chart Type = Histogram", fromFile, "Read");
    EXPECT_EQ(shown("Read").get("Y Label"), "Area [ m^2 ]");
    const Numbers totals = numbers("Category Values"), read = numbers("Category Values", 1, "Read");
    ASSERT_EQ(read.size(), totals.size());
    for (size_t bin = 0; bin < totals.size(); ++bin)
        EXPECT_NEAR(read[bin], totals[bin], 1e-6);
}

// The first time the chart is made; the second time the file alone has changed, and the refresh
// must read it again instead of using what it has in memory.
TEST_F(ChartsTest, ARefreshReadsFilesThatHaveChanged) {
    for (const double last : {5., 7.}) {
        write("force.csv", "0, 3\n1, " + std::to_string(last) + "\n");
        last == 5 ? chart("", "Chart Series Type = From File; Chart Line Filename = " + folder + "force.csv")
                  : run("> chart refresh=all\n");
        EXPECT_EQ(numbers("Line Y Data"), Numbers({3, last}));
    }
}

// A test rig, an hour after its start.
TEST_F(ChartsTest, LateTimesKeepTheirDigits) {
    std::string rows = "Time [s], p [Pa]\n";
    // The times are 0.0001 s apart. In single precision neighbouring numbers near 3600 differ by
    // 0.00024, so several rows would get the same time. The file that is written needs nine digits
    // to keep them apart.
    for (int i = 0; i < 5; ++i)
        rows += "3600.000" + std::to_string(i) + ", 1\n";
    write("rig.csv", rows);
    chart("", "Chart Series Type = From File; Chart Line Filename = " + folder + "rig.csv");
    EXPECT_EQ(numbers("Line X Data"), Numbers({3600, 3600.0001, 3600.0002, 3600.0003, 3600.0004}));
    EXPECT_NE(exported().find("\n3.60000010e+03, "), std::string::npos);
}

// A run of 0.1 ms a step, an hour after its start.
TEST_F(ChartsTest, LateTimestepsAreToldApart) {
    writePump(folder + "late.res", 27);
    Numbers times(11);
    for (size_t i = 0; i < times.size(); ++i)
        times[i] = 3600 + 1e-4 * double(i);
    // Replaces the times in the finished file, so the fields of the run remain and just its clock
    // starts an hour later.
    solverfile::DataSetWriter(folder + "late.res").write({"R/STEP/TIME"}, times);
    run("> load filename=" + folder + "late.res, timestep=4\n");
    EXPECT_EQ(evaluate("Time"), times[4]);
    // Subtracting the start shows the last digits: a time that went through single precision
    // anywhere would be off by up to 1e-4, far more than the 1e-12 allowed here.
    chart(history, "Time Chart Type = Expression; Time Chart Expression = Time - 3600 [s]");
    run("> chart refresh=all\n");
    EXPECT_EQ(numbers("Line X Data"), times);
    expectFormula([](double t) { return t - 3600; }, 1e-12);
}

TEST_F(ChartsTest, TablesOfOtherProgramsAreUnderstood) {
    for (const char* text : {"t [ms];T, inside [°C]\n0;20,5\n1;21\n", "t [ms]\tT [deg C]\n0\t20.5\n1\t21\n",
                             "0;20,5\n1;21\n", "t, T\n0 [ms], 20.5 [C]\n1 [ms], 294.15 [K]\n"}) {
        write("other.csv", text);
        run("UNIT SYSTEM:\nPreferred Units System = Custom\nCustom Units Setting = Time,ms,Temperature,C\nEND\n");
        chart("", "Chart Series Type = From File; Chart Line Filename = " + folder + "other.csv");
        EXPECT_EQ(numbers("Line X Data"), Numbers({0, 1})) << text;
        EXPECT_EQ(numbers("Line Y Data"), Numbers({20.5, 21})) << text;
    }
    // The text behind the test is made only when it fails, and then the list has a first element.
    EXPECT_TRUE(warnings.empty()) << warnings[0];
    // An unknown unit doesn't stop the reading. The numbers are kept unconverted, and the warning
    // names the column.
    write("other.csv", "t [s], p [Pascals]\n0, 1\n1, 2\n");
    run("> chart refresh=all\n");
    EXPECT_TRUE(wasWarned("The numbers of 'p' are shown as they are: 'Pascals' is not a unit."));
}

// The expression 'Reference Pressure' is there, but the active case hasn't got it.
TEST_F(ChartsTest, MeasuredPressuresComeInBesideEachPairOfResults) {
    load("duct.res", writeDuct);
    write("rig.csv", "[Data]\nX,Y,Z,M [kPa(a)]\n0,0,0,42\n1,0,0,42\n[Lines]\n0,1\n");
    const std::string line = "Option = From File; Input File = " + folder + "rig.csv";
    // The same file is read before and after a second run without this reference pressure becomes
    // the active one. Both lines must come in whole, and the absolute pressure is told of once, at
    // the first reading.
    run(block("POLYLINE:Before", line));
    EXPECT_TRUE(wasWarned("'M' counts from zero, and pressures of results from 1.013 bar"));
    writeSmallRun(folder + "small.cgns", {0});
    run("> load filename=" + folder + "small.cgns, multifile=append\n" + block("POLYLINE:After", line));
    chart("", "Chart Series Type = From File; File Data Y Variable = M; Chart Line Filename = " + folder + "rig.csv");
    // 42 kPa make 42000 Pa, unshifted, although the heading marks the pressure as absolute.
    EXPECT_EQ(numbers("Line Y Data"), Numbers({42000, 42000}));
    EXPECT_EQ(evaluate("length()@Before"), 1);
    EXPECT_EQ(evaluate("length()@After"), 1);
}

// A number of a file is the same in a chart as at points that were made of it.
TEST_F(ChartsTest, HeadingsOfTestRigsMeanTheSameEverywhere) {
    // The file has the number 42 under changing headings, and inBase is what must come of it in
    // base units: 42 per minute is 42 / 60 = 0.7 per second, and 42 °C is 315.15 K. An unknown
    // unit leaves 42 and gives a warning.
    struct Heading {
        std::string units;
        double inBase; // of 42
        std::string told{};
    };
    const std::string gauge = "from the pressure of the air", unknown = "is not a unit";
    for (const auto& [units, inBase, told] : {Heading{"%", 0.42},
                                              {"Vol.-%", 0.42},
                                              {"ppm", 4.2e-5},
                                              {"-", 42},
                                              {"bar(g)", 4.2e6, gauge},
                                              {"barg", 4.2e6, gauge},
                                              {"kPa(a)", 42e3},
                                              {"psia", 42 * 6894.757},
                                              {"mmWS", 42 * 9.80638},
                                              {"°C", 315.15},
                                              {"1/min", 0.7},
                                              {"Nm3/h", 42, unknown},
                                              {"dB", 42},
                                              {"bottles", 42, unknown}}) {
        write("rig.csv", "[Data]\nX,Y,Z,M [" + units + "]\n0,0,0,42\n1,0,0,42\n[Lines]\n0,1\n");
        run(block("POLYLINE:Rig", "Option = From File; Input File = " + folder + "rig.csv"));
        // The number is read once as a variable on the points of a polyline and once as a curve of
        // a chart. These are two ways into the program, and both must give the same number and the
        // same warning.
        EXPECT_NEAR(evaluate("ave(M on Rig)@Rig"), inBase, 1e-5 * inBase) << units;
        EXPECT_EQ(wasWarned(told), !told.empty()) << units;
        chart("",
              "Chart Series Type = From File; File Data Y Variable = M; Chart Line Filename = " + folder + "rig.csv");
        EXPECT_NEAR(numbers("Line Y Data")[0], inBase, 1e-5 * inBase) << units;
        EXPECT_EQ(wasWarned(told), !told.empty()) << units;
        run("> delete Rig\n> delete C\n");
    }
    write("rig.csv", "t (s),T (°C),T (inlet)\n0,20,20\n1,21,20\n");
    // Units in round brackets aren't taken as such but get a hint about square ones. 'T (inlet)'
    // looks the same, yet the word in its brackets is no unit, so there must be no hint.
    for (const std::string name : {"T (°C)", "T (inlet)"}) {
        chart("", "Chart Series Type = From File; File Data Y Variable = " + name +
                      "; Chart Line Filename = " + folder + "rig.csv");
        run("> chart refresh=all\n");
        EXPECT_EQ(wasWarned("square brackets: 'T [°C]'"), name == "T (°C)");
    }
}

// This file has its results in the cells, not at the nodes. The histogram has to count as many
// values as count() finds in the domain, and not the number of nodes.
TEST_F(ChartsTest, AHistogramCountsCellsWhereTheResultsAreInCells) {
    load("duct.res", resultswriter::writeElementDuct, "", 1000);
    chart("Chart Type = Histogram; Default Chart X Variable = Pressure", "Location = Duct");
    const Numbers totals = numbers("Category Values");
    EXPECT_EQ(sum(totals), evaluate("count()@Duct"));
}

TEST_F(ChartsTest, LinesOfOneTitleLoseNoColumn) {
    load("duct.res", writeDuct);
    run(centre);
    // The text names 'Chart Y Variable' again for three of the series; the later value is the one
    // that counts, so the common beginning can be reused.
    const std::string own =
        "Location = Centre; Chart Line Custom Data Selection = On; Chart Y Variable = Pressure; Chart X Variable = X";
    // The four lines have one title but different columns. The file may join them into one table
    // as long as no column is lost; E has the headings of D with absolute values, so it can't
    // share the column and gets a table of its own.
    run(block("CHART: C", pressureAlongX,
              block("CHART SERIES: A", "Location = Centre") + block("CHART SERIES: B", own + "; Chart Y Variable = Y") +
                  block("CHART SERIES: D", own + "; Chart X Variable = Z; Chart Y Variable = Y - 1 [m]") +
                  block("CHART SERIES: E",
                        own + "; Chart X Variable = Z; Chart Y Variable = Y - 1 [m]; Y Variable Absolute Value = On")));
    const std::string text = exported();
    EXPECT_NE(text.find("\nX [ m ],Z [ m ],Pressure [ Pa ],Y - 1 [m] [ m ],Y [ m ]\n"), std::string::npos) << text;
    EXPECT_NE(text.find("Series 1 at Centre <1>\n\n[Data]\nZ [ m ],Y - 1 [m] [ m ]\n"), std::string::npos);
    // The file is there from the export before, and without permission to overwrite it the command
    // must fail.
    EXPECT_THROW(run("> export chart, overwrite=off\n"), file::error);
}

// Monitors are read once from the results and once from the text file that a running solver
// writes. The second way is tested with a row that is added while the chart exists.
TEST_F(ChartsTest, MonitorsComeFromCasesAndFromFilesThatGrow) {
    loadFineDuct();
    const std::string monitors =
        "Chart Series Type = From Monitor Data; Monitor Data X Variable = ACCUMULATED TIMESTEP; "
        "Monitor Data Y Variable = FLOW,BOUNDARY,P-Mass,Outlet,Fluid,,Momentum and Mass;";
    chart("", monitors + "Monitor Data Source = Case; Monitor Data Y Variable Absolute Value = On");
    // The flow through the outlet is negative, and the chart takes its absolute value: it begins
    // at 1 and approaches 2 as the steps go on.
    expectFormula([](double step) { return 2 - std::pow(10, -step / 20); }, 1e-6);
    EXPECT_EQ(shown().get("Y Label"), "P-Mass Outlet");
    EXPECT_TRUE(ask("available monitor variables," + folder + "duct.res")
                    .starts_with("ACCUMULATED TIMESTEP,Accumulated Time Step,"));

    chart("", "Monitor Data Source = File; Monitor Data Filename = " + folder + "duct.mon");
    const size_t before = numbers("Line Y Data").size();
    // Appends one row for the next step, as a running calculation would. The refresh must find it,
    // so the line gets exactly one point more.
    std::ofstream(folder + "duct.mon", std::ios::app) << before + 1 << "\t0\t0\t0\t5\t0\t0\t0\n";
    run("> chart refresh=/CHART:C\n");
    EXPECT_EQ(numbers("Line Y Data").size(), before + 1);
}

TEST_F(ChartsTest, WhatIsMissingIsToldAndTheNextChartWorks) {
    load("duct.res", writeDuct);
    run(centre);
    // The series names a variable of its own without switching its own choice on, so that variable
    // doesn't count, and the chart has none for y. The warning on export must say which setting is
    // lacking.
    chart("Default Chart X Variable = X", "Location = Centre; Chart Y Variable = Pressure");
    exported();
    EXPECT_TRUE(wasWarned("has not been exported"));
    EXPECT_TRUE(wasWarned("Its own 'Chart Y Variable' counts with 'Chart Line Custom Data Selection = On'."));
    const std::string table = write("table.xy", "Time [ ms ] Force\n1 2\n3 4\n"),
                      file = "Chart Series Type = From File; Chart Line Filename = ";
    // Each series lacks one thing, and the warning has to name it: the location, the variable, the
    // file, the line of the file or the column. The chart is reused throughout, so a failure must
    // not spoil the attempt after it.
    const std::pair<std::string, std::string> cases[] = {
        {"Location = Nowhere", "'Nowhere'"},
        {"Location = Centre; Chart Line Custom Data Selection = On; Chart X Variable = X; Chart Y Variable = Nothing",
         "'Nothing'"},
        {"Chart X Variable = Streamwise (0-1); Chart Y Variable = X", "Streamwise"},
        {file + folder + "missing.csv", "missing.csv"},
        {file + write("bad.csv", "1, 2\n3, 4, 5\n"), "line 2"},
        {file + write("letter.csv", "1, 2\n3, 4O\n"), "line 2: '4O' is no number"},
        {file + table + "; File Data Y Variable = Torque", "'Torque'"}};
    for (const auto& [series, message] : cases) {
        chart(pressureAlongX, series);
        EXPECT_TRUE(wasWarned(message)) << message;
    }
    // The last table had everything but the column 'Torque'. With an existing column the same
    // chart works: 1 and 3 ms become 0.001 and 0.003 s.
    chart(pressureAlongX, "File Data Y Variable = Force");
    EXPECT_EQ(numbers("Line X Data"), (Numbers{0.001, 0.003}));
    EXPECT_EQ(ask("available csv variables," + table), "\nResult Fields=\"Time\",\"Force\"");
    chart(pressureAlongX, "Location = Centre", "Two");
    // A series without values in the same chart must not take the label from the axis, which still
    // comes from the series that has some.
    run(block("CHART: Two", "", block("CHART SERIES: Empty", "Location = Nowhere")));
    EXPECT_TRUE(wasWarned("'Nowhere'"));
    EXPECT_EQ(shown("Two").get("Y Label"), "Pressure [ Pa ]");
    EXPECT_THROW(run("CHART: Time\nEND\n"), Error);
    EXPECT_THROW(run("> chart print, chart name=Centre\n"), zaq::invalid);
}

// Every chart has one failing series and one sound series. The failure must become a warning that
// names the chart, the line and the reason, and the sound line must still be there to be exported.
TEST_F(ChartsTest, ALineThatFailsLeavesTheOthers) {
    load("duct.res", writeDuct);
    load("pump.res", writePump, ", multifile=append", 27);
    run(centre);
    const std::tuple<std::string, std::string, std::string, std::string> charts[] = {
        {"Chart Type = Histogram; Default Chart X Variable = Pressure; Default Histogram Y Axis Weighting = Mass Flow",
         "Location = Inlet", "Location = Centre", "'LINE'"},
        {history, "Time Chart Type = Expression; Time Chart Expression = maxVal(Pressure)@Inlet",
         "Time Chart Type = Expression; Time Chart Expression = maxVal(Nothing)@Inlet", "'Nothing'"},
        // in one of the cases
        {history, "Time Chart Type = Expression; Time Chart Expression = maxVal(Pressure)@Inlet",
         "Time Chart Type = Expression; Time Chart Expression = maxVal(Pressure)@Chamber", "'Chamber'"}};
    for (const auto& [settings, sound, failing, reason] : charts) {
        run(block("CHART: C", settings,
                  block("CHART SERIES: A", failing + "; Series Name = Bad") + block("CHART SERIES: S", sound)) +
            "> chart refresh=C\n");
        EXPECT_TRUE(std::ranges::any_of(warnings, [&](const std::string& each) {
            return each.starts_with("The chart 'C' lacks the line 'Bad") && each.find(reason) != std::string::npos;
        })) << reason;
        EXPECT_NE(exported().find("[Data]"), std::string::npos) << reason;
        warnings.clear(); // of the export
        run("> delete C\n");
    }
}

// --- The programs together

TEST_F(ChartsTest, ABatchRunPrintsWithoutADisplayAndFailsWhenItCannot) {
    writeDuct(folder + "duct.res", 2);
    // Starts the engine as a process of its own, in batch mode and with an empty DISPLAY, and
    // gives back whether it ended with success. Three pictures are printed in a row, so a setting
    // of one that leaked into the next would show.
    const auto runEngine = [&](const std::string& file) {
        write("run.cse", "> load filename=duct.res\n" + centre +
                             block("CHART: C", pressureAlongX, block("CHART SERIES: S", "Location = Centre")) +
                             "> chart print, x size=300, y size=200, format=bmp, filename=" + file +
                             "\n> chart print, filename=chart.JPG\n> chart print, filename=plain\n");
        ExternalProcess engine;
        engine.start({LUMORA_BIN "/engine", "-b", "run.cse"},
                     {folder, {"DISPLAY=", "XDG_STATE_HOME=" + folder}, ExternalProcess::Options::silent, true});
        return engine.waitForEnd().isSuccess();
    };
    // The comma in the name has a backslash before it, since commas separate the settings of a
    // command; the file itself must have the plain comma. The other letters test that the name
    // survives outside of ASCII.
    EXPECT_TRUE(runEngine("größe\\, α"));
    const std::string picture = YOLStream(folder + "größe, α.bmp").getFileAsString();
    EXPECT_NE(picture.find({"\xb2\x72\x00", 3}), std::string::npos); // the colour of the first line
    // The format follows from the ending, also in capitals: a JPEG file begins with the bytes FF
    // D8.
    EXPECT_TRUE(YOLStream(folder + "chart.JPG").getFileAsString().starts_with("\xff\xd8"));
    // Without an ending the picture is a PNG, although the first command had asked for BMP; the
    // format isn't carried over.
    EXPECT_TRUE(YOLStream(folder + "plain.png").getFileAsString().starts_with("\x89PNG")) << "not as the one before";
    // A folder that doesn't exist and an ending that can't be printed must both reach the caller
    // as a failed run, as a script has nothing else to go by. The second name carries a further
    // command, so the failure comes after a picture that worked.
    EXPECT_FALSE(runEngine("missing/chart.bmp"));
    EXPECT_FALSE(runEngine("chart.bmp\n> chart print, filename=chart.svg"));
}

} // namespace

} // namespace yol
