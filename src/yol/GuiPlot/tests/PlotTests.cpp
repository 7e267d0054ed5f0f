/*
 * Checks axis scales, chart layout, painted pixels and the reading of chart messages, without
 * showing a window. Many tests build a small chart with redLine(), then ask AxisScale or
 * ChartPainter for numbers, or print the chart and look at single pixels. A ChartPainter built for
 * the same chart and size as the picture tells where a value lies in it. The fixture sets up the
 * application object before its first test, and the tests share nothing else.
 */
#include "yol/ChartChannel/ChartMessage.h"
#include "yol/GuiPlot/ChartPainter.h"
#include "yol/GuiPlot/LinePainter.h"
#include "yol/GuiPlot/Plot.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <QApplication>

namespace {

class PlotTest : public testing::Test {
  protected:
    static void SetUpTestSuite() {
        // QApplication keeps references to the count and the arguments for its whole life, so they
        // are static and not local to the call.
        static int count = 1;
        static char name[] = "PlotTests";
        static char* arguments[] = {name, nullptr};
        // Qt allows one application object per process, so one that exists already is used.
        if (!qApp)
            new QApplication(count, arguments);
    }

    // Is the chart's picture red at these values?
    static bool isRedAt(const Chart& chart, double x, double y) {
        // Image and layout have the same size, so nothing is enlarged and the positions from
        // ChartPainter below are pixels of this picture.
        const QImage image = Plot::print(chart, {600, 400}, {600, 400});
        const ChartPainter layout(chart, image.size(), &image);
        const PlotArea area{layout.plotArea(), layout.xScale(), layout.yScale()};
        const QColor colour = image.pixelColor(int(area.xOf(x)), int(area.yOf(y)));
        // White paper fails on green and black ink on red. The margins leave room for the blended
        // pixels at the edge of a line.
        return colour.red() > 200 && colour.green() < 100;
    }

    static Chart redLine(std::vector<double> x, std::vector<double> y) {
        Chart chart;
        chart.lineWidth = 4;
        chart.lines.push_back({"Line", std::move(x), std::move(y), {.colour = Qt::red}});
        return chart;
    }
};

// A tick without a label still adds its separating blank, so a lost label shows up in the
// comparison as well.
std::string labelsOf(const AxisScale& scale) {
    QStringList labels;
    for (const AxisScale::Tick& tick : scale.majorTicks())
        labels << tick.label;
    return labels.join(' ').toStdString();
}

// The cases cover data that need rounding outwards (0.3 to 9.2 becomes 0 to 10), floats that widen
// to slightly more than 0.4 and must not bring another tick, ranges without extent (0 to 0 becomes
// -1 to 1), and logarithmic ranges within one decade or over twelve, where just every third decade
// gets a label.
TEST_F(PlotTest, TicksAreRoundAndToldApart) {
    const struct {
        Chart::Range data;
        bool isLogarithmic;
        const char* labels;
    } cases[] = {{{0.3, 9.2}, false, "0 2 4 6 8 10"},
                 {{-0.1f, 0.4f}, false, "-0.1 0.0 0.1 0.2 0.3 0.4"},
                 {{101324.9, 101325.1}, false, "101324.90 101324.95 101325.00 101325.05 101325.10"},
                 {{0, 4e-6}, false, "0 1e-6 2e-6 3e-6 4e-6"},
                 {{0, 0}, false, "-1.0 -0.5 0.0 0.5 1.0"},
                 {{5, 5}, false, "4.4 4.6 4.8 5.0 5.2 5.4 5.6"},
                 {{0.03, 700}, true, "0.1 1 10 100 1000"},
                 {{1.5, 9}, true, "1 2 5 10"},
                 {{1e-12, 1}, true, "1e-12 1e-9 1e-6 1e-3 1e0"}};
    for (const auto& [data, isLogarithmic, labels] : cases) {
        Chart::Axis axis;
        axis.isLogarithmic = isLogarithmic;
        // The 5 is a number of intervals to aim at, not a promise: 5 to 5 comes out with six
        // intervals, and 101324.9 to 101325.1 with four.
        EXPECT_EQ(labelsOf(AxisScale(axis, data, 5)), labels);
    }
}

// However little room there is, one number alone gives no scale.
TEST_F(PlotTest, EveryScaleHasTwoLabels) {
    // Hard cases for decades: 0.3 to 0.9 and 12 to 95 contain no power of ten, and 3 to 40
    // contains just one.
    const Chart::Range ranges[] = {{0.3, 0.9}, {0.3, 1.3}, {-7, 95}, {3, 40}, {12, 95}, {10, 10000}, {1e-9, 3e5}};
    for (const Chart::Range& range : ranges)
        for (const bool isLogarithmic : {false, true})
            for (const bool isChosen : {false, true}) {
                // A logarithmic scale has no place for zero or less, which here skips -7 to 95.
                if (isLogarithmic && range.min <= 0)
                    continue;
                Chart::Axis axis;
                axis.isLogarithmic = isLogarithmic;
                // A chosen range is not widened to round values, so both labels have to be found
                // inside it.
                if (isChosen)
                    axis.range = range;
                for (const int intervals : {0, 1, 2, 3})
                    EXPECT_GE(AxisScale(axis, range, intervals).majorTicks().size(), 2u)
                        << range.min << " to " << range.max << (isLogarithmic ? " in decades" : "") << intervals;

                Chart chart = redLine({range.min, range.max}, {range.min, range.max});
                chart.x = chart.y = axis;
                chart.title = "Pressure along the duct";
                chart.x.label = chart.y.label = "Pressure [Pa]";
                for (const auto& [size, fonts] : {std::pair{QSize(420, 300), 2.}, {QSize(200, 150), 0.5}}) {
                    chart.scaleFonts(fonts);
                    const QImage image(size, QImage::Format_RGB32);
                    const ChartPainter layout(chart, size, &image);
                    // The painter decides by the room it has, so ticks are counted by their text:
                    // those with an empty label don't help the reader.
                    for (const AxisScale* scale : {&layout.xScale(), &layout.yScale()})
                        EXPECT_GE(
                            std::ranges::count_if(scale->majorTicks(),
                                                  [](const AxisScale::Tick& tick) { return !tick.label.isEmpty(); }),
                            2)
                            << labelsOf(*scale) << size.width();
                }
            }
}

TEST_F(PlotTest, LargeTextsLeaveTheMostOfASmallChartToThePlot) {
    Chart chart = redLine({0, 2}, {100, 120});
    chart.title = "Pressure along the duct";
    chart.x.label = "X [m]";
    chart.y.label = "Pressure [Pa]";
    // First the numbers at the axes alone are large, then the titles and the legend too.
    for (const bool isAll : {false, true}) {
        chart.axesFont.setPointSizeF(24);
        if (isAll)
            chart.titleFont = chart.axesTitlesFont = chart.legendFont = chart.axesFont;
        for (const QSize size : {QSize(300, 200), QSize(400, 300), QSize(800, 600)}) {
            const QImage image(size, QImage::Format_RGB32);
            // For 300 by 200 pixels, the plot has to stay wider than 120 and higher than 70.
            const QRectF area = ChartPainter(chart, size, &image).plotArea();
            EXPECT_GT(area.width(), 0.4 * size.width()) << size.width() << isAll;
            EXPECT_GT(area.height(), 0.35 * size.height()) << size.width() << isAll;
        }
    }
}

// As when a chart shows the species of a flame.
TEST_F(PlotTest, NamesOfManyVariablesStayBesideTheAxis) {
    Chart chart = redLine({0, 2}, {0, 1});
    const auto countInkAtEnds = [&] { // of the strip to the left of the axis
        const QImage image = Plot::print(chart, {600, 400}, {600, 400});
        // The strip ends just before the axis, whose own line would count as ink.
        const int right = int(ChartPainter(chart, image.size(), &image).plotArea().left()) - 1;
        int count = 0;
        // These are the top and bottom three rows of a picture 400 pixels high. Dark pixels there
        // mean that the names run up to the border or are cut off by it.
        for (int x = 0; x < right; ++x)
            for (const int y : {0, 1, 2, 397, 398, 399})
                count += image.pixelColor(x, y).lightness() < 128;
        return count;
    };
    // One name, a few, and far more than fit beside an axis of this height. The plot must keep
    // over 450 of the 600 pixels of width in each case.
    for (const int variables : {1, 6, 100}) {
        QStringList names;
        for (int i = 0; i < variables; ++i)
            names << "MassFractionC" + QString::number(i) + "H" + QString::number(2 * i + 2);
        chart.y.label = names.join(';');
        chart.y.hasNames = true;
        EXPECT_EQ(countInkAtEnds(), 0) << variables;
        const QImage image(600, 400, QImage::Format_RGB32);
        EXPECT_GT(ChartPainter(chart, image.size(), &image).plotArea().width(), 450) << variables;
    }
}

// Without hasNames a semicolon is plain text. If it split the title into rows as it does for
// names, the title would need another height than with a colon, and the plot area would differ.
TEST_F(PlotTest, OwnTitlesOfAxesStayWhole) {
    Chart chart = redLine({0, 2}, {0, 1});
    const auto getPlotArea = [&](const QString& mark) {
        chart.x.label = ("Pressure at the wall" + mark + " as measured on the second day").repeated(4);
        const QImage image(600, 400, QImage::Format_RGB32);
        return ChartPainter(chart, image.size(), &image).plotArea();
    };
    EXPECT_EQ(getPlotArea(";"), getPlotArea(":")) << "as many rows";
}

// The line is y = 10 x with points at 0 and 10 only, both outside the x range. The y range must
// hold the values where the line crosses the borders, 45 and 89, and yet not grow to the 0 and 100
// of the points.
TEST_F(PlotTest, TheAutomaticRangeHoldsALineUpToTheBordersOfTheOtherOne) {
    Chart chart = redLine({0, 10}, {0, 100});
    chart.x.range = {4.5, 8.9};
    // Builds a new layout at each call, so the changes to the chart below take effect.
    const auto range = [&] {
        const QImage image(600, 400, QImage::Format_RGB32);
        return ChartPainter(chart, image.size(), &image).yScale().range();
    };
    EXPECT_LE(range().min, 45);
    EXPECT_GE(range().max, 89);
    EXPECT_GE(range().min, 35);
    // Between 6 and 10 the line rises from 60 to 100, so at the border 8.9 it has reached 60 + 40
    // * 2.9 / 4 = 89.
    chart.lines[0] = {"Line", {0, 5, 6, 10}, {0, 50, 60, 100}, {}};
    EXPECT_GE(range().max, 89);
    // As steps, the line stays at 60 until x = 10, so nothing above 60 is in view.
    chart.lines[0].properties.type = Chart::LineType::steps;
    EXPECT_LE(range().max, 70);
}

TEST_F(PlotTest, RangesOfTheUserStayUnlessTheyAreUnusable) {
    Chart::Axis axis;
    axis.range = {0.25, 1.3};
    // The format pads to ten characters, and the labels expected below come without the padding.
    axis.numberFormat = "%10.2e";
    EXPECT_EQ(AxisScale(axis, {}, 3).range(), (Chart::Range{0.25, 1.3}));
    EXPECT_EQ(labelsOf(AxisScale(axis, {}, 3)), "5.00e-01 1.00e+00");
    // Only the -1 is unusable in decades. It gives way to the 1 of the data while 100 stays, so 10
    // lies halfway, and the inversion puts the minimum at fraction 1.
    axis.range = {-1, 100};
    axis.isLogarithmic = axis.isInverted = true;
    const AxisScale scale(axis, Chart::Range{1, 5}, 5);
    EXPECT_DOUBLE_EQ(scale.fraction(1), 1);
    EXPECT_DOUBLE_EQ(scale.fraction(10), 0.5);
}

// Joined across the NaN, the line would pass through (2, 2), as both neighbours have y = 2.
TEST_F(PlotTest, BreaksLeaveGapsAndNoMarkOnTheRange) {
    const Chart chart = redLine({0, 1, NAN, 3, 4}, {1, 2, NAN, 2, 3});
    EXPECT_TRUE(isRedAt(chart, 0.5, 1.5));
    EXPECT_FALSE(isRedAt(chart, 2, 2));
    EXPECT_TRUE(isRedAt(chart, 3.5, 2.5));

    Plot plot;
    plot.resize(600, 400);
    // FLT_MAX breaks the line and must not stretch the range. The 99 has no y, so it must not
    // count either.
    plot.addLine("Line", {0, FLT_MAX, 10, 99}, {0, FLT_MAX, 20});
    EXPECT_EQ(plot.getXAxisRanges(), std::pair(0., 10.));
    EXPECT_EQ(plot.getYAxisRanges(), std::pair(0., 20.));
}

// Over 160 points share each column of pixels here. Drawing just some of them would lose the
// spike.
TEST_F(PlotTest, OneSpikeAmongManyPointsIsSeen) {
    std::vector<double> x, y;
    for (int i = 0; i <= 100000; ++i) {
        x.push_back(i);
        y.push_back(i == 43210 ? 1 : 0);
    }
    // A little below the tip, so that the stem of the spike is tested.
    EXPECT_TRUE(isRedAt(redLine(x, y), 43210, 0.9));
}

// Sends a chart through the text form of a message and back. Only the third line survives: the
// first is hidden and the second has no numbers. Its index remains 2, its place among the names
// sent.
TEST_F(PlotTest, MessagesBecomeCharts) {
    yol::ChartMessage sent;
    sent.set("Chart Title", "Cost in $; α = 5°, \\o/");
    sent.set("Title Font", "Sans, 14, True, False");
    sent.setList("Chart Line Names", {"Hidden", "No Data", "a;b$c=d"});
    for (const std::string line : {"Hidden", "a;b$c=d"}) {
        sent.setNumbers(line + " Line X Data", std::vector<float>{0, FLT_MAX, 2});
        // Near 101325 neighbouring floats are 1/128 apart, so the text needs enough digits to
        // bring back the same float.
        sent.setNumbers(line + " Line Y Data", std::vector<float>{101325.01f, FLT_MAX, 101325.02f});
        sent.set(line + " Line Colour", "0.5;0;1");
    }
    sent.set("Hidden Is Visible", "False");

    const Chart chart = Chart::from(yol::ChartMessage(sent.getText()));
    EXPECT_EQ(chart.title, "Cost in $; α = 5°, \\o/");
    EXPECT_EQ(chart.titleFont.weight(), QFont::Bold);
    ASSERT_EQ(chart.lines.size(), 1u);
    const Chart::Line& line = chart.lines[0];
    EXPECT_EQ(line.properties.index, 2);
    // Half of 255 is 127.5, and the fraction is cut off.
    EXPECT_EQ(line.properties.colour, QColor(127, 0, 255));
    EXPECT_EQ(float(line.y[0]), 101325.01f);
    EXPECT_TRUE(std::isnan(line.y[1]));
}

} // namespace
