/*
 * Checks that chart views follow the engine: they redraw when their chart changes, and react when
 * it is deleted. Commands are sent as text or run on the main window, and the visible views are
 * then inspected. One test leaves the window out and hands a chart path straight to a view, to
 * compare a long data file value by value.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/app/AppWindow.h"
#include "Orvo/src/charts/ChartView.h"
#include "yol/GuiPlot/Plot.h"

namespace {

const QString chart = "LINE: Axis\n  Point 1 = 0 [m], 0.5 [m], 0.5 [m]\n  Point 2 = 2 [m], 0.5 [m], 0.5 [m]\nEND\n"
                      "CHART: Rise\n  Default Chart X Variable = X\n  Default Chart Y Variable = Pressure\n"
                      "  CHART SERIES: Series 1\n    Location = Axis\n  END\nEND\n";

TEST(ChartView, FollowsItsChartIsSavedAndClosesWithIt) {
    User user("duct");
    user.send(chart).perform([&] { user.window().run("showChart", "/CHART:Rise/CHART SERIES:Series 1"); });
    ASSERT_EQ(user.visible<ChartView>().size(), 1);
    // This reference points into the plot of the view, so it is used only before the chart is
    // deleted further down.
    const Chart& shown = user.visible<ChartView>().first()->getPlot().chart();
    ASSERT_EQ(shown.lines.size(), 1u);
    EXPECT_NEAR(shown.lines[0].y.front(), 100, 1e-2);
    EXPECT_NEAR(shown.lines[0].y.back(), 120, 1e-2);

    user.perform([&] { user.window().run("print"); });
    user.type("File", "a, b.png").choose("Format", "Windows Bitmap").type("Width", "500").press("OK");
    // The chosen format decides the ending: .png gives way to .bmp. The comma and the space in the
    // name must survive the command that prints.
    EXPECT_EQ(QImage(user.file("a, b.bmp")).size(), QSize(500, 800));

    user.perform([&] { user.window().run("showChartInViewer", "/CHART:Rise"); });
    user.send("CHART: Rise\n  Chart Title = Up\nEND\n");
    ASSERT_EQ(user.visible<ChartView>().size(), 2);
    for (ChartView* view : user.visible<ChartView>())
        EXPECT_EQ(view->getPlot().chart().title, "Up");
    // Of the two views one closes with the chart, while the other stays and says that it has
    // nothing to show.
    EXPECT_EQ(user.send("> delete /CHART:Rise\n").visible<ChartView>().size(), 1);
    EXPECT_TRUE(user.sees("There is no chart to show."));
}

TEST(ChartView, ThePageShowsAChartWhenThereIsOne) {
    User user("duct");
    user.send("CHART: First\nEND\nCHART: Second\nEND\n").tab("Chart Viewer");
    EXPECT_FALSE(user.sees("There is no chart to show."));
    // With Second gone the page must turn to a chart that is left instead of going empty.
    user.send("> delete /CHART:Second\n");
    EXPECT_TRUE(user.sees("First"));
}

TEST(ChartView, ALongLineArrivesWhole) {
    User user;
    QFile points("long.csv");
    ASSERT_TRUE(points.open(QFile::WriteOnly));
    // Kept beside the file for an exact comparison. The numbers are written with six significant
    // digits, which is enough for whole numbers up to 199999, so no rounding gets in the way.
    std::vector<double> x;
    for (int i = 0; i < 200'000; ++i)
        points.write(QByteArray::number(x.emplace_back(i)) + ", 1\n");
    points.close();
    user.send(
        "CHART: Long\n CHART SERIES: S\n Chart Series Type = From File\n Chart Line Filename = long.csv\n END\nEND\n");
    ChartView view;
    view.setChartPath("/CHART:Long");
    EXPECT_TRUE(view.getPlot().chart().lines.at(0).x == x);
}

} // namespace
