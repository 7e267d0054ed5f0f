/*
 * Drives the chart editor through menus, tabs, fields and message boxes, then checks what reached
 * the engine, a freshly built chart or an exported file. Within a test the steps build on one
 * another: the open tab, the selected series and the applied objects left by one step are what the
 * next one works on. The expected numbers belong to the results that are opened by name, so
 * another data set would need other numbers.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/charts/ChartDialogs.h"
#include "Orvo/src/charts/ChartView.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QLineEdit>
#include <QTextBrowser>

namespace {

// The view lives only for this call, so the result comes from the state of the engine and not from
// what the open editor displays. The chart is returned by value and outlives the view.
Chart chartOf(const QString& path) {
    ChartView view;
    view.setChartPath(path);
    return view.getPlot().chart();
}

TEST(ChartEditor, MakesChangesAndDeletesSeries) {
    User user("duct");
    user.send("LINE: Axis\n  Point 1 = 0 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 2 [m], 0.5 [m], 0.5 [m]\nEND\n");
    user.menu("Insert", "Chart").name("Rise").press("Apply");
    // A new chart has a series but no location yet, so the first Apply must end in this message.
    // Edit leads back to the field.
    EXPECT_TRUE(user.box().contains("The data series location is missing."));
    user.press("Edit").choose("Location", "Axis").tab("X Axis").choose("Variable", "X").press("Apply");
    ASSERT_EQ(chartOf("/CHART:Rise").lines.size(), 1u);
    // The line ends at x = 2 [m], so the last value is the one at that end.
    EXPECT_NEAR(chartOf("/CHART:Rise").lines[0].y.back(), 120, 1e-2);

    user.tab("Y Axis").check("Determine ranges automatically", false);
    // Switching the automatic range off must leave the range found so far in the two fields, as a
    // start for editing.
    EXPECT_EQ(user.read("Min") + " to " + user.read("Max"), "100 to 120") << "as shown";
    user.press("Reset").tab("Data Series").press("Statistics");
    // The value rises evenly from 100 to 120, so its mean is 110. The pattern takes it as 110 or
    // in exponent form, such as 1.10e+02.
    EXPECT_TRUE(
        user.visible<QTextBrowser>().first()->toPlainText().contains(QRegularExpression("Mean\\s+(110|1\\.10*e)")));
    user.key(Qt::Key_Escape).press("Export").chooseFile("rise.csv");
    EXPECT_TRUE(QFileInfo::exists(user.file("rise.csv")));

    // The exported file comes back as a second series, so its last value must again be 120: export
    // and import agree.
    user.press("New").type("Name", "Measured").choose("Data Source", "File");
    user.type("File", user.file("rise.csv")).key(Qt::Key_Tab).press("Apply");
    ASSERT_EQ(chartOf("/CHART:Rise").lines.size(), 2u);
    EXPECT_NEAR(chartOf("/CHART:Rise").lines[1].y.back(), 120, 1e-2);
    user.tab("Line Display").choose("Line Style", "Dash").press("Apply");
    EXPECT_EQ(user.value("/CHART:Rise/CHART SERIES:Series 2/CHART LINE:Chart Line 1", "Chart Line Style"), "Dash");

    // A deletion outlasts the undoing of a later step.
    user.tab("Data Series").select("Series 1 (Axis)").press("Delete").press("New").menu("Edit", "Undo").press("Apply");
    // Series 2 alone proves both halves: Series 1 stayed deleted, and the series made by New was
    // taken back by the undo.
    EXPECT_EQ(engine().getObjectsByTypeAndPath("CHART SERIES", "/CHART:Rise"), QStringVector{"Series 2"});
    // Divisions are ordered by length and not by number: 5 [mm] is 0.005 [m], 2 [cm] is 0.02 [m].
    EXPECT_EQ(sortDivisions({"2 [cm]", "5 [mm]", "1 [m]"}), (QStringList{"5 [mm]", "2 [cm]", "1 [m]"}));
}

TEST(ChartEditor, AsksOnceAboutMissingData) {
    User user("duct");
    user.menu("Insert", "Chart").name("Rise").press("Apply").key(Qt::Key_Escape);
    EXPECT_EQ(user.box(), "");
    EXPECT_FALSE(engine().doesObjectExist("/CHART:Rise")) << "Escape applies nothing";
    // The title is a pending edit, so opening another object first asks about the changes.
    // Applying them from there raises the question about missing data, and a second Apply must
    // close it for good.
    user.type("Title", "Along").doubleClick("Inlet");
    EXPECT_TRUE(user.box().startsWith("Changes Not Applied"));
    EXPECT_TRUE(user.press("Apply").box().startsWith("Data Is Missing"));
    EXPECT_EQ(user.press("Apply").box(), "");
    EXPECT_TRUE(engine().doesObjectExist("/CHART:Rise"));
}

TEST(ChartEditor, KeepsWhatItKnowsOfAFontThatIsNotInstalled) {
    User user("duct");
    user.send("CHART: F\n Chart Title Font = Frutiger, 12, True, False, False, False\nEND\n");
    user.perform([] { mainWindow().editObject("/CHART:F"); }).tab("Chart Display");
    user.press("Frutiger 12 B").press("OK");
    EXPECT_TRUE(user.sees("Frutiger 12 B"));
    // Only the size is picked anew. The name and the flags must come through unchanged, although
    // the font dialog cannot find the font.
    user.press("Frutiger 12 B").select("20").press("OK").press("Apply").press("Apply"); // though it has no series
    EXPECT_EQ(user.value("/CHART:F", "Chart Title Font"), "Frutiger, 20, True, False, False, False");
}

TEST(ChartEditor, OpensOnASeriesAndOffersTheVariablesOfItsLine) {
    User user("duct");
    QFile points("own.csv");
    ASSERT_TRUE(points.open(QFile::WriteOnly));
    // Two points at x = 0 and 2 with Own = 1 and 4, joined by one line. The last value of a series
    // on it is therefore 4.
    points.write("[Name]\nP\n[Data]\nX [m],Y [m],Z [m],Own [K]\n0,.5,.5,1\n2,.5,.5,4\n[Lines]\n0,1\n");
    // Closing writes out what is still buffered, before the engine reads the file.
    points.close();
    user.send(
        "POLYLINE: Poly\n Option = From File\n Input File = own.csv\nEND\nCHART: C\n Default Chart X Variable = X\n"
        " Default Chart Y Variable = Y\n CHART SERIES: A\n Location = Poly\n END\n"
        " CHART SERIES: B\n Series Name = Second\n Location = Poly\n END\nEND\n");
    user.perform([] { mainWindow().editObject("/CHART:C/CHART SERIES:B"); });
    EXPECT_TRUE(
        std::ranges::any_of(user.visible<QLineEdit>(), [](QLineEdit* name) { return name->text() == "Second"; }));
    // The editor was opened on B, but the Y variable belongs to the chart, so the check on the
    // first line, that of A, sees the change too.
    user.tab("Y Axis").choose("Variable", "Own on Poly").press("Apply");
    EXPECT_NEAR(chartOf("/CHART:C").lines.at(0).y.back(), 4, 1e-5);
}

TEST(ChartEditor, OffersOnlyWhatTheChosenSeriesCanUse) {
    User user("duct");
    user.menu("Insert", "Chart").name("Run").tab("Data Series").choose("Data Source", "Monitor Data");
    EXPECT_FALSE(user.sees("To create new series"));
    // The variables on offer depend on the selected series: with monitor data there is no
    // Pressure. Once that series is deleted, the general list returns.
    EXPECT_FALSE(user.tab("Y Axis").sees("Pressure"));
    EXPECT_TRUE(user.tab("Data Series").press("Delete").sees("To create new series"));
    EXPECT_TRUE(user.tab("Y Axis").sees("Pressure"));
}

TEST(ChartEditor, TurnsAHistoryIntoAHistogram) {
    User user("pump");
    user.send("POINT: Spot\n  Point = 0.5 [m], 0.5 [m], 0.5 [m]\nEND\n").menu("Insert", "Chart").name("Run");
    user.choose("Type", "XY - Transient or Sequence").tab("Data Series").choose("Location", "Spot").press("Apply");
    ASSERT_EQ(chartOf("/CHART:Run").lines.size(), 1u);
    // A history has one value for each step, 11 here, where a line would have one for each of its
    // points.
    EXPECT_EQ(chartOf("/CHART:Run").lines[0].y.size(), 11u);

    EXPECT_TRUE(user.sees("Refresh") && !user.sees("press Refresh"));
    // Moving the point outside the editor makes the chart out of date, which the hint must tell.
    // The value below is that of the new place.
    user.send("POINT: Spot\n  Point = 0.25 [m], 0.5 [m], 0.5 [m]\nEND\n");
    EXPECT_TRUE(user.sees("press Refresh"));
    user.press("Refresh");
    EXPECT_NEAR(chartOf("/CHART:Run").lines.at(0).y.back(), 110.25, 1e-3);

    user.tab("General").check("Fast Fourier Transform");
    user.press("Reference Values").type("Length", "2").press("OK");
    // The reference length is stored at the data reader and not in the chart. Only the start is
    // compared, as a unit may follow.
    EXPECT_TRUE(user.value("/DATA READER", "Reference Length").startsWith("2"));

    user.choose("Type", "Histogram").tab("X Axis").choose("Variable", "X").press("User Defined");
    // The values are given unsorted and in mixed units. Sort must yield 0, 0.5 and 2 [m], with 50
    // [cm] turned into 0.5 [m].
    user.type("Division Values", "50 [cm], 0 [m], 2 [m]").press("Edit the divisions").press("OK").press("Sort");
    EXPECT_EQ(user.press("Apply").value("/CHART:Run", "Histogram Divisions").remove(' '), "0[m],0.5[m],2[m]");
    EXPECT_EQ(chartOf("/CHART:Run").lines.size(), 1u);
}

} // namespace
