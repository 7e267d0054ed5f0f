/*
 * Reads a message of named texts and numbers into a plain Chart. Chart::from() goes through the
 * title, axes, lines, legend, fonts and widths, with one small reader for each kind of value.
 * Words are looked up in tables, and an unknown word gives a default instead of an error. Sizes
 * are held within limits before they are converted or given to a font.
 */
#include "yol/GuiPlot/Chart.h"

#include "yol/ChartChannel/ChartMessage.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <QStringList>

using yol::ChartMessage;

namespace {

using Symbol = Chart::Symbol;

// Optional, so that an unknown word leaves the style open, while "None" asks for no line at all.
const std::map<std::string, std::optional<Qt::PenStyle>> lineStyles{
    {"None", Qt::NoPen},  {"Solid", Qt::SolidLine},      {"Dash", Qt::DashLine},
    {"Dot", Qt::DotLine}, {"Dash Dot", Qt::DashDotLine}, {"Dash Dot Dot", Qt::DashDotDotLine}};
const std::map<std::string, Chart::LineType> lineTypes{{"Bars", Chart::LineType::bars},
                                                       {"Steps", Chart::LineType::steps}};
const std::map<std::string, Symbol> symbols{
    {"Ellipse", Symbol::ellipse},   {"Rectangle", Symbol::rectangle}, {"Diamond", Symbol::diamond},
    {"Triangle", Symbol::triangle}, {"Cross", Symbol::cross},         {"XCross", Symbol::xCross},
    {"HLine", Symbol::hLine},       {"VLine", Symbol::vLine},         {"Star1", Symbol::star1},
    {"Star2", Symbol::star2},       {"Hexagon", Symbol::hexagon}};
// The bottom has no entry: readLegend() gives it as the answer to all other words.
const std::map<std::string, Qt::Edge> sides{{"Left", Qt::LeftEdge}, {"Right", Qt::RightEdge}, {"Top", Qt::TopEdge}};
const std::map<std::string, double> placesAlongSide{{"TopOrLeft", 0}, {"BottomOrRight", 1}};
const std::map<std::string, Qt::Alignment> xAlignments{
    {"Left", Qt::AlignLeft}, {"Center", Qt::AlignHCenter}, {"Right", Qt::AlignRight}};
const std::map<std::string, Qt::Alignment> yAlignments{
    {"Top", Qt::AlignTop}, {"Center", Qt::AlignVCenter}, {"Bottom", Qt::AlignBottom}};

// Without a third argument an unknown word gives the empty value: no style, no alignment, or the
// first enumerator, which is LineType::lines or Symbol::none.
template <class Value>
Value lookUp(const std::map<std::string, Value>& table, const std::string& word, Value otherwise = {}) {
    const auto found = table.find(word);
    return found == table.end() ? otherwise : found->second;
}

QString textOf(const ChartMessage& message, const std::string& name) {
    return QString::fromStdString(message.get(name));
}

// Limited before the conversion, since a number too large for an int has no defined result.
int pixelsOf(const ChartMessage& message, const std::string& name) {
    return int(std::clamp(message.getNumber(name), 0., 1000.));
}

// Expects red, green and blue from 0 to 1; any other count of numbers gives red.
QColor colourOf(const ChartMessage& message, const std::string& name) {
    const std::vector<double> parts = message.getNumbers(name);
    if (parts.size() != 3)
        return Qt::red;
    // Written as "part > 0" so that NaN becomes 0 too. Fractions are cut off: 0.5 gives 127.
    const auto channel = [](double part) { return part > 0 ? int(std::min(part, 1.) * 255) : 0; };
    return {channel(parts[0]), channel(parts[1]), channel(parts[2])};
}

// The grid has its own name because the lines that belong to the x axis are the vertical ones. The
// minor grid has one switch for both axes.
Chart::Axis readAxis(const ChartMessage& message, const std::string& letter, const std::string& grid) {
    Chart::Axis axis;
    axis.label = textOf(message, letter + " Label");
    axis.hasNames = message.isOn(letter + " Label Has Names");
    // The range stays empty while the axis is automatic; AxisScale takes that as leave to round
    // the ends.
    if (!message.isOn(letter + " Axis Automatic Range"))
        axis.range = {message.getNumber("Min " + letter), message.getNumber("Max " + letter)};
    axis.isLogarithmic = message.isOn(letter + " Axis Logarithmic Scaling");
    axis.isInverted = message.isOn("Invert " + letter + " Axis");
    axis.hasMajorGrid = message.isOn(grid);
    axis.hasMinorGrid = message.isOn("Minor Grid");
    if (!message.isOn(letter + " Axis Automatic Number Formatting"))
        axis.numberFormat = textOf(message, letter + " Axis Number Format");
    return axis;
}

Chart::Legend readLegend(const ChartMessage& message) {
    // Unknown words for the x or y justification add no alignment flag, and then ChartPainter
    // places the legend by the box in that direction.
    return {.isShown = message.isOn("Show Legend"),
            .isInside = message.get("Legend Inside") == "Inside Chart",
            .side = lookUp(sides, message.get("Legend Position"), Qt::BottomEdge),
            .along = lookUp(placesAlongSide, message.get("Legend Justification"), 0.5),
            .alignment = lookUp(xAlignments, message.get("Legend X Justification")) |
                         lookUp(yAlignments, message.get("Legend Y Justification")),
            .box = {message.getNumber("Legend X Position"), message.getNumber("Legend Y Position"),
                    message.getNumber("Legend Width"), message.getNumber("Legend Height")}};
}

// A line without a visibility entry counts as visible. X and Y data must both be there, even for a
// histogram, whose values are read from elsewhere.
bool isDrawn(const ChartMessage& message, const std::string& line) {
    const bool isHidden = message.has(line + " Is Visible") && !message.isOn(line + " Is Visible");
    return !isHidden && message.has(line + " Line X Data") && message.has(line + " Line Y Data");
}

Chart::LineProperties readProperties(const ChartMessage& message, const std::string& line, int index) {
    Chart::LineProperties properties{.index = index,
                                     .style = lookUp(lineStyles, message.get(line + " Line Style")),
                                     .type = lookUp(lineTypes, message.get(line + " Line Type")),
                                     .isFilled = message.isOn(line + " Fill Area"),
                                     .symbol = lookUp(symbols, message.get(line + " Symbol Style")),
                                     .symbolColour = colourOf(message, line + " Symbol Colour")};
    // Without a colour of its own the line gets one by its index.
    if (!message.isOn(line + " Line Auto Colour"))
        properties.colour = colourOf(message, line + " Line Colour");
    return properties;
}

std::vector<Chart::Line> readLines(const ChartMessage& message, bool isHistogram) {
    std::vector<Chart::Line> lines;
    const std::vector<std::string> keys = message.getList("Chart Line Names");
    for (size_t i = 0; i < keys.size(); ++i) {
        // The index counts the skipped lines too: when the second of three is hidden, the third
        // keeps index 2.
        if (isDrawn(message, keys[i]))
            lines.push_back({textOf(message, keys[i] + " User Line Name"), message.getNumbers(keys[i] + " Line X Data"),
                             message.getNumbers(keys[i] + (isHistogram ? " Category Values" : " Line Y Data")),
                             readProperties(message, keys[i], int(i))});
    }
    return lines;
}

// Holds sizes within 1 to 1000 points, as a font needs one above 0. NaN fails the comparison and
// ends at 1, as does a text that is no number, which is read as 0.
double usablePointSize(double points) {
    return points > 1 ? std::min(points, 1000.) : 1;
}

} // namespace

Chart Chart::from(const ChartMessage& message) {
    Chart chart;
    // An empty switch leaves the title on; it takes a value that isn't on to hide it.
    if (message.get("Show Title").empty() || message.isOn("Show Title"))
        chart.title = textOf(message, "Chart Title");
    chart.x = readAxis(message, "X", "Vertical Grid");
    chart.y = readAxis(message, "Y", "Horizontal Grid");
    const bool isHistogram = message.get("Chart Type") == "Histogram";
    chart.lines = readLines(message, isHistogram);
    // Edges are set for histograms alone, because ChartPainter tells a histogram by their
    // presence.
    if (isHistogram)
        chart.binEdges = message.getNumbers("Histogram Divisions");
    chart.legend = readLegend(message);

    chart.titleFont = fontFromText(textOf(message, "Title Font"));
    chart.axesFont = fontFromText(textOf(message, "Axes Font"));
    chart.axesTitlesFont = fontFromText(textOf(message, "Axes Titles Font"));
    chart.legendFont = fontFromText(textOf(message, "Legend Font"));
    chart.lineWidth = pixelsOf(message, "Line Width");
    chart.symbolSize = pixelsOf(message, "Symbol Size");
    chart.majorGridWidth = pixelsOf(message, "Major Grid Line Width");
    chart.minorGridWidth = pixelsOf(message, "Minor Grid Line Width");
    return chart;
}

QFont Chart::fontFromText(const QString& text) {
    const QStringList fields = text.split(',');
    QFont font;
    // Five fields are refused as well: underlined and struck out come together or not at all.
    if (fields.size() != 4 && fields.size() != 6)
        return font;
    // value() gives an empty text for a field beyond the end, so the last two may be asked for
    // when there are four.
    const auto isOn = [&](int field) {
        return yol::StringUtilities::isTrue(fields.value(field).trimmed().toStdString());
    };
    font.setFamilies({fields[0].trimmed()});
    font.setPointSizeF(usablePointSize(fields[1].toDouble()));
    font.setBold(isOn(2));
    font.setItalic(isOn(3));
    font.setUnderline(isOn(4));
    font.setStrikeOut(isOn(5));
    return font;
}

// Works on the present sizes, so calls multiply: 0.5 twice leaves a quarter. The limits can't be
// undone: 12 points times 0.05 become 1, and times 20 after that 20.
void Chart::scaleFonts(double factor) {
    for (QFont* font : {&titleFont, &axesFont, &axesTitlesFont, &legendFont})
        font->setPointSizeF(usablePointSize(font->pointSizeF() * factor));
}
