// What has changed in charts since release 11.

#include "Corvane/src/session/Converters.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

using namespace EditableText;

// --- Release 12: a chart holds series, and each of them a line. What the first line plots is the chart's default

namespace {

using ChartDefaults = std::map<std::string, std::string>;

// What a line plots. The first line that isn't read from a file gives these values to its chart as
// defaults; later lines are compared with them.
const std::set<std::string> dataSelection = {
    "Chart X Variable",       "X Variable Absolute Value",     "X Variable Boundary Values",
    "Chart Y Variable",       "Y Variable Absolute Value",     "Y Variable Boundary Values",
    "Time Chart Variable",    "Time Variable Boundary Values", "Time Variable Absolute Value",
    "Time Chart X Expression"};
// These stay in the line. Its other parameters move up to the series or become defaults of the
// chart.
const std::set<std::string> ofLineItself = {
    "Line Name",          "Chart Line Visibility", "Chart Line Style", "Auto Chart Line Colour", "Chart Line Colour",
    "Chart Symbol Style", "Chart Symbol Colour",   "Fill Area",        "Fill Area Options"};

Statement makeSeries(Statement line, ChartDefaults& defaults) {
    const std::string name = "Series " + line.value;
    Statement series = Statement::object("CHART SERIES", name, {}, line.line);
    series.add("Series Name", name);
    series.add("Time Chart X Expression", "Time");
    // Must be read before the rewrite, which moves this parameter to the series under another
    // name.
    const bool isFromFile = line.get("Chart Line Type") == "From File";
    // Fixed before the loop. The map is no longer empty after the first entry, and the line's
    // second parameter would otherwise be compared instead of recorded.
    const bool setsDefaults = defaults.empty();
    // What goes into ownOfLine stays in the line, and the rest goes to the series. A parameter
    // recorded as a default goes to neither, since convertChart() writes it to the chart.
    rewrite(line.inside, [&](Statement& each, Statements& ownOfLine) {
        if (!each.isParameter() || ofLineItself.contains(each.name))
            return ownOfLine.push_back(std::move(each));
        if (each.name == "Chart Line Type")
            each.change("Chart Series Type", each.value);
        if (dataSelection.contains(each.name) && !isFromFile) {
            if (setsDefaults) {
                defaults[each.name] = each.value;
                return;
            }
            // A value that differs from the default marks the series as custom. If the default Y
            // variable is Pressure, a line with Temperature gets the mark. An equal value is still
            // written to the series, but without it.
            if (!defaults.contains(each.name) || defaults.at(each.name) != each.value)
                series.addIfMissing("Chart Line Custom Data Selection", "True");
        }
        series.inside.push_back(std::move(each));
    });
    if (line.has("Line Name"))
        line.add("Use Automatic Line Naming", "False");
    series.inside.push_back(std::move(line));
    return series;
}

void convertChart(Statement& chart, ChartDefaults& defaults) {
    // Asked before the lines are converted, because they may fill the map. Only the block in which
    // the defaults were found writes them, so a later block of the same chart doesn't repeat them.
    const bool hadDefaults = !defaults.empty();
    rewrite(chart.inside, [&](Statement& each, Statements& result) {
        if (each.isParameter("Use Data For Axis Labels")) {
            each.change("Use Data For X Axis Labels", each.value);
            result.push_back(Statement::parameter("Use Data For Y Axis Labels", each.value, each.line));
        }
        result.push_back(each.isObject("CHART LINE") ? makeSeries(std::move(each), defaults) : std::move(each));
    });
    if (!hadDefaults)
        for (const auto& [name, value] : defaults)
            chart.add("Default " + name, value);
}

} // namespace

void convert11To12(OldText& text) {
    std::map<std::string, ChartDefaults> defaults; // a chart may stand in several blocks
    rewrite(text.statements, [&](Statement& each, Statements& result) {
        // Kept in a variable because each has been moved away by the time of the second test.
        const bool isChart = each.isObject("CHART");
        if (isChart)
            convertChart(each, defaults[each.value]);
        if (each.isObject("SURFACE GROUP") || each.isObject("INTERNAL SURFACE GROUP"))
            each.remove({"Object State"});
        result.push_back(std::move(each));
        if (isChart)
            result.push_back(Statement::action("update"));
    });
}

// --- Release 13: a legend inside the chart is placed by its justification

void convert12To13(OldText& text) {
    forEachObject(text.statements, "CHART", [](Statement& chart) {
        const std::string position = chart.get("Chart Legend Position");
        if (position.empty() || chart.get("Chart Legend Inside") != "Inside Chart" ||
            !chart.get("Chart Legend X Justification").empty() || !chart.get("Chart Legend Y Justification").empty())
            return;
        // The side named by the position goes to one axis and the other is centred: "Left" gives X
        // Left and Y Center, "Top" gives X Center and Y Top. A legend that isn't at a side also
        // gets a size if it has none.
        const bool isAtSide = position == "Left" || position == "Right";
        chart.add("Chart Legend X Justification", isAtSide ? position : "Center");
        chart.add("Chart Legend Y Justification", isAtSide ? "Center" : position);
        if (!isAtSide && chart.get("Chart Legend Width Height").empty())
            chart.add("Chart Legend Width Height", "0.4 , 0.2");
    });
}

// --- Release 17.1: lines have types. Those that exist already keep theirs

namespace {

// The chart, series or line that "> delete" names, with all that lies in it.
void forgetLines(std::set<std::string>& lines, const std::string& item) {
    // A name without a slash is taken as a chart: "Chart 1" becomes "/CHART:Chart 1".
    const std::string path = ZAQPath(item.find('/') == std::string::npos ? "/CHART:" + item : item).getFullPath();
    lines.erase(path);
    // '/' + 1 is the next character, '0', so this range holds exactly the paths that begin with
    // path + '/'. Deleting "Chart 1" therefore takes its series and lines, but leaves those of
    // "Chart 10".
    lines.erase(lines.lower_bound(path + '/'), lines.lower_bound(path + char('/' + 1)));
}

// insert() succeeds just the first time a path is seen. A line that is already known, or comes
// again in a later block, is therefore left as it is.
void giveLineTypes(Statement& chart, std::set<std::string>& known) {
    for (Statement& series : chart.inside)
        for (Statement& line : series.inside)
            if (line.isObject("CHART LINE") &&
                known.insert("/CHART:" + chart.value + "/CHART SERIES:" + series.value + "/CHART LINE:" + line.value)
                    .second) {
                line.addIfMissing("Chart Line Type", "Lines");
                line.addIfMissing("Chart FFT Line Type", "Lines");
            }
}

} // namespace

void convert170To171(OldText& text) {
    const Names existing = ObjectDB::instance()->getAllObjectPathsByType("CHART LINE");
    std::set<std::string> known(existing.begin(), existing.end());
    // Follows the text in order, so known is right at each statement. A line that is made again
    // after a close or a delete counts as new and gets its types.
    forEach(text.statements, [&](Statement& each) {
        if (each.isObject("CHART"))
            giveLineTypes(each, known);
        else if (each.isAction("close"))
            known.clear();
        else if (each.isAction("delete"))
            for (const std::string& item : StringUtilities::stringToSet(each.value, ','))
                forgetLines(known, item);
    });
}

} // namespace yol
