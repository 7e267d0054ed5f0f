/*
 * Lays out the rows in which a chart and its lines are edited. The functions add rows to the Rows
 * they are given and keep no state of their own. Conditions show or enable rows, while rules and
 * edit handlers change other values. These find values by parameter name, so a name has to be
 * spelled alike where its row is made and where it is tested. addXAxisRows and addYAxisRows share
 * addDataRows for the choice of variable and addAxisLook for the appearance of the axis.
 */
#include "Orvo/src/charts/ChartForms.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/charts/ChartDialogs.h"
#include "Orvo/src/charts/ChartView.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiWidgets/TextWidgets.h"
#include "yol/Utilities/FloatFormatUtilities.h"

namespace {

// Free text that may be empty but holds no dollar sign.
const StringOptions caption{.freeText = true, .pattern = "[^\\$]*"};

// Two numbers that count unless a switch is on, and a button that fetches them. The user who turns the switch off
// begins with them as well.
void addRange(const Rows& group, const Row& automatic, const QString& min, const QString& max, const QString& fetchText,
              const Reader<QStringList>& fetch) {
    // Copied into the lambdas below, like the other arguments, because these run after this call
    // has returned.
    const QString name = automatic->getName();
    const Rows rows = group.section().enabledIf(!isOn(name));
    rows.row(min, "Min");
    rows.row(max, "Max").notBelow(min);
    const Rule take = [=](const Values& values) {
        // Anything but two entries, such as an empty list, leaves the fields untouched.
        if (const QStringList ends = fetch(values); ends.size() == 2) {
            values.set(min, ends[0]);
            values.set(max, ends[1]);
        }
    };
    rows.button(fetchText, [take, values = rows.values()] { take(values); });
    // Turning the switch on leaves the numbers in place; the section above merely disables them.
    automatic.onEdit([take, name](const Values& values) {
        if (!values.isOn(name))
            take(values);
    });
}

// As large as the user sees it, for the round numbers at its ends depend on the size.
QStringList shownRange(const QString& chart, const QString& axis) {
    // Stands in when no visible view shows the chart. It is given the path below in that case
    // alone, so a chart on screen is not set up a second time.
    ChartView own;
    ChartView* view = &own;
    // Runs through the whole list, so of several visible views of this chart the last one counts.
    for (ChartView* const shown : mainWindow().findChildren<ChartView*>())
        if (shown->isVisible() && shown->getChartPath() == chart)
            view = shown;
    if (view == &own)
        own.setChartPath(chart);
    const Plot& plot = view->getPlot();
    const auto [min, max] = axis == "X" ? plot.getXAxisRanges() : plot.getYAxisRanges();
    const auto write = [distance = max - min](double end) {
        // The format g counts significant digits: 0.0123456 written with three of them is 0.0123.
        // How many are needed depends on the distance, since ends such as 1000.1 and 1000.2 look
        // alike when cut to four.
        return QString::number(end, 'g', yol::FloatFormatUtilities::countDigits(end, distance));
    };
    return {write(min), write(max)};
}

// The names are patterns with the axis for %1, so that both axes share these rows: "Min %1"
// becomes "Min X" or "Min Y". A parameter that exists for one axis alone doesn't fit in here
// without a condition.
void addAxisLook(const Rows& tab, const QString& axis) {
    const auto of = [&](const char* name) { return QString(name).arg(axis); };
    const Rows range = tab.group("Axis Range");
    const Row whole = range.row(of("%1 Axis Automatic Range"), "Determine ranges automatically");
    addRange(range, whole, of("Min %1"), of("Max %1"), of("Get %1 range from existing chart."),
             [axis](const Values& values) { return shownRange(values.objectPath(), axis); });
    const Rows toggles = range.sideBySide();
    // The X axis offers this for each type of chart, the Y axis for all but histograms.
    toggles.row(of("%1 Axis Logarithmic Scaling"), "Logarithmic scale")
        .shownIf(axis == "X" ? always() : !isHistogram());
    toggles.row(of("%1 Axis Inverted"), "Invert axis");

    const Rows numbers = tab.group("Axis Number Formatting");
    const QString automatic = of("Chart %1 Axis Automatic Number Formatting");
    numbers.row(automatic, "Determine the number format automatically");
    numbers.add<FloatFormatParamWgt>(of("Chart %1 Axis Number Format"), "Precision").enabledIf(!isOn(automatic));

    const Rows labels = tab.group("Axis Labels");
    labels.row(of("Use Data For %1 Axis Labels"), "Use data for axis labels");
    labels.add<StringParamWgt>(of("Chart %1 Axis Label"), "Custom Label", caption)
        .enabledIf(!isOn(of("Use Data For %1 Axis Labels")));
}

// Sound needs a pressure, and its weightings need bands.
Choices listYFunctions(const Values& values) {
    // No variable gives an empty quantity, which is treated like a pressure below. So a
    // temperature gets two functions, a pressure over "Frequency" four, and a pressure over
    // "Octave Band Full" seven.
    const QString variable = values["Default Time Chart Variable"];
    const QString quantity =
        variable.isEmpty() ? QString() : yol::GuiUnitSystemHandler::instance()->getQuantityTypeForVariable(variable);
    Choices functions = {Choice("Power Spectral Density"), Choice("Magnitude")};
    if (!quantity.isEmpty() && quantity != "Pressure")
        return functions;
    functions.insert(functions.end(), {Choice("Sound Amplitude"), Choice("Sound Pressure Level")});
    // These names must match the "FFT X Function" choices in addXAxisRows. A choice that is not
    // listed here counts as bands and brings the weightings.
    if (!isOneOf("FFT X Function", {"Frequency", "Fourier Mode", "Strouhal Number"}).holds(values))
        functions.insert(functions.end(), {"A Weighted", "B Weighted", "C Weighted"});
    return functions;
}

// Replaces a Y function that is no longer offered: when the X function goes from "Octave Band
// Full" to "Frequency", "A Weighted" gives way to the first entry, "Power Spectral Density". It
// acts on edits alone, so that merely showing a chart doesn't change it.
void keepYFunctionPossible(const Values& values) {
    if (!values.isEdit() || !isSpectrum().holds(values))
        return;
    const Choices functions = listYFunctions(values);
    // The list has at least two entries, so front() is valid.
    if (std::ranges::find(functions, values["FFT Y Function"], &Choice::value) == functions.end())
        values.set("FFT Y Function", functions.front().value);
}

void addLegend(const Rows& legend) {
    const Condition inside = is("Chart Legend Inside", "Inside Chart");
    legend.radio("Chart Legend Inside", "", {Choice("Outside Chart"), Choice("Inside Chart")}).bare();
    // One condition and its negation drive the two sections, so exactly one of them shows.
    const Rows outer = legend.section().shownIf(!inside), inner = legend.section().shownIf(inside);
    outer.add<ComboParamWgt>("Chart Legend Position", "Location")
        .choices({"Right", "Left", {"Bottom", "Below"}, {"Top", "Above"}});
    // The stored values stay the same while their labels turn with the position: "TopOrLeft" reads
    // "Left" for a legend above or below the chart and "Top" for one beside it.
    outer.add<ComboParamWgt>("Chart Legend Justification", "Justification").choices([](const Values& values) {
        const bool isAcross = isOneOf("Chart Legend Position", {"Top", "Bottom"}).holds(values);
        return Choices{
            {"TopOrLeft", isAcross ? "Left" : "Top"}, "Center", {"BottomOrRight", isAcross ? "Right" : "Bottom"}};
    });
    inner.add<ComboParamWgt>("Chart Legend X Justification", "X Justification")
        .choices({"Left", "Center", "Right", "None"});
    inner.add<ComboParamWgt>("Chart Legend Y Justification", "Y Justification")
        .choices({"Top", "Center", "Bottom", "None"});
    // One "None" is enough: "Center" for X with "None" for Y enables the position.
    inner.row("Chart Legend XY Position", "Position")
        .range(0, 1)
        .enabledIf(is("Chart Legend X Justification", "None") || is("Chart Legend Y Justification", "None"));
    inner.row("Chart Legend Width Height", "Width/Height").range(0, 1);
}

} // namespace

// Where hasVariable fails, the variable and its boundary values are hidden, while the absolute
// value stays.
void addDataRows(const Rows& rows, const QString& prefix, const QString& data, const Condition& hasVariable) {
    // The word order differs: after "Default ", Time gives "Default Time Chart Variable" but X
    // gives "Default Chart X Variable". ChartEditor looks the rows up by these names.
    const QString name = prefix + (data == "Time" ? "Time Chart Variable" : "Chart " + data + " Variable");
    const Rows choice = rows.section().shownIf(hasVariable);
    const Row variable = addVariable(choice, name);
    addBoundaryValues(choice, prefix + data + " Variable Boundary Values", valueOf(name));
    rows.row(prefix + data + " Variable Absolute Value", "Take absolute value of data points");
    if (data != "X")
        return;
    // "Chart Count" is offered for XY charts. When an edit leads away from XY, it is taken out of
    // the row, as it is no longer among the additions.
    variable.rule([variable](const Values& values) {
        QStringList additions;
        if (values["Chart Type"] == "XY")
            additions << "Chart Count";
        else if (values.isEdit() && variable->getValue() == "Chart Count")
            variable->setValue({});
        // The additions are empty unless the chart is XY, so this test keeps the streamwise entry
        // to that type as well.
        if (!additions.isEmpty() && engine().doesObjectExistByName("Streamwise Location"))
            additions << "Streamwise (0-1)";
        // Passed on even when empty, to replace what was offered before the type changed.
        variable.as<VariableParamWgt>().setAdditionList(additions);
    });
}

void addGeneralRows(const Rows& tab) {
    tab.add<ComboParamWgt>("Chart Type", "Type")
        .choices({"XY", {"Time", "XY - Transient or Sequence"}, "Histogram"})
        .onEdit([](const Values& values) {
            // The FFT group is enabled for time charts alone, so a switch left on could not be
            // turned off by the user.
            if (!isTimeChart().holds(values))
                values.set("Is FFT Chart", "Off");
            // Counterpart of the rule in addDataRows: going from XY to Histogram empties "Chart
            // Count", and coming back fills it in again. A variable chosen in between stays.
            if (values["Chart Type"] == "XY" && values["Default Chart X Variable"].isEmpty())
                values.set("Default Chart X Variable", "Chart Count");
        });
    tab.checkGroup("Chart Title Visibility", "Display Title").add<StringParamWgt>("Chart Title", "Title", caption);
    // The caption is a value of a child object, not of the chart itself.
    tab.group("Report")
        .ofChild("/OBJECT REPORT OPTIONS")
        .add<StringParamWgt>("Report Caption", "Caption", StringOptions{.freeText = true});

    const Rows fft = tab.checkGroup("Is FFT Chart", "Fast Fourier Transform").enabledIf(isTimeChart());
    fft.row("FFT Window Type", "Modify Input Signal Filter");
    fft.row("FFT Subtract Mean", "Subtract mean");
    const Row whole = fft.row("FFT Full Input Range", "Full range of input data");
    // The ends come from the engine, not from the form, so unapplied edits have no part in them.
    addRange(fft, whole, "FFT Min", "FFT Max", "Get range from FFT output.", [](const Values& values) {
        return QStringUtils::qStringToQStringList(
            engine().getObjectParamValueByPath(values.objectPath(), "FFT X Original Min Max"));
    });
    fft.button("Reference Values...", [parent = &tab.container()] { editReferences(parent); });
}

void addXAxisRows(const Rows& tab, const Condition& isMonitored) {
    const Rows data = tab.group("Data Selection");
    data.add<ExpressionParamWgt>("Default Time Chart X Expression", "Expression")
        .shownIf(isTimeChart() && !isMonitored);
    // Two conditions are nested: the section hides the whole block for time charts, the last
    // argument just the variable for monitor data.
    addDataRows(data.section().shownIf(!isTimeChart()), "Default ", "X", !isMonitored);
    data.row("FFT X Function", "X Function")
        .choices({"Frequency", "Fourier Mode", "Octave Band Full", "One Third Full", "Strouhal Number"})
        .shownIf(isSpectrum());

    const Rows divisions = tab.group("Category Divisions").shownIf(isHistogram());
    // ChartEditor::areDivisionsReady makes the same distinction before it checks the order of the
    // typed values.
    const Condition automatic = is("Histogram Automatic Divisions", "Automatic");
    divisions.radio("Histogram Automatic Divisions", "").bare();
    divisions.row("Histogram Divisions Count", "Number of Divisions").range(2, 10000).shownIf(automatic);
    const Row list = divisions.add<StringParamWgt>("Histogram Divisions", "Division Values").shownIf(!automatic);
    auto* edit = new QToolButton;
    edit->setText("...");
    edit->setToolTip(translated("Edit the divisions"));
    list.as<FullParamWgt>().setExtension(edit);
    // The button is also the context of the connection, so the handler ends with it. The variable
    // is read at the click and is thus the one chosen by then.
    QObject::connect(edit, &QToolButton::clicked, edit, [list, values = tab.values()] {
        editHistogramValues(list.as<ParamWgt>(), values["Default Chart X Variable"]);
    });
    addAxisLook(tab, "X");
}

void addYAxisRows(const Rows& tab, const Condition& isMonitored) {
    const Rows data = tab.group("Data Selection");
    const Rows histogram = data.section().shownIf(isHistogram()), xy = data.section().shownIf(is("Chart Type", "XY"));
    histogram.row("Histogram Y Axis Value", "Value").shownIf(!isMonitored);
    histogram.row("Default Histogram Y Axis Weighting", "Weighting");
    addDataRows(xy, "Default ", "Y", !isMonitored);
    xy.add<ComboParamWgt>("Default Difference Line Calculation", "Diff. Line")
        .choices(Choices{Choice("From Points", "From Chart Line Points"),
                         Choice("From Variable", "From Difference Variable (Beta)")})
        .shownIf(Condition{[](const Values&) {
                     // Rests on a preference and on the state of the comparison, not on values of
                     // the form, and is therefore a function that is asked again rather than a
                     // fixed answer.
                     return preferences().getBoolValue("Enable Beta Features") && isCaseComparisonActive();
                 }} &&
                 !isMonitored);
    addDataRows(data.section().shownIf(isTimeChart()), "Default ", "Time", !isMonitored);
    // The choices and the rule use the same list, so a function that drops out of the choices is
    // dropped as a value too.
    data.row("FFT Y Function", "Y Function").choices(listYFunctions).rule(keepYFunctionPossible).shownIf(isSpectrum());
    addAxisLook(tab, "Y");
}

void addChartDisplayRows(const Rows& tab) {
    addLegend(tab.checkGroup("Chart Legend", "Display Legend"));
    const Rows sizes = tab.group("Sizes");
    sizes.row("Chart Line Width", "Line").range(1, 25);
    // Agrees with addLineRows, where a histogram has no symbol rows.
    sizes.row("Chart Symbol Size", "Symbol").range(2, 40).enabledIf(!isHistogram());

    const Rows fonts = tab.group("Fonts");
    // The text is both the label and part of the parameter name, as in "Chart Axes Titles Font",
    // so a label can't be reworded here alone.
    for (const QString text : {"Title", "Axes Titles", "Axes", "Legend"})
        fonts.add<FontParamWgt>("Chart " + text + " Font", text);

    const Rows grid = tab.group("Grid"), toggles = grid.sideBySide();
    const Condition hasGrid = isOn("Chart Horizontal Grid") || isOn("Chart Vertical Grid");
    toggles.row("Chart Horizontal Grid", "Horizontal");
    toggles.row("Chart Vertical Grid", "Vertical");
    // The minor grid needs a major one. Disabling the switch would leave it on, so an edit that
    // turns off the last of the two major grids also sets it to "Off"; while one of them remains,
    // it is kept.
    toggles.row("Chart Minor Grid", "Minor").enabledIf(hasGrid).rule([hasGrid](const Values& values) {
        if (values.isEdit() && !hasGrid.holds(values))
            values.set("Chart Minor Grid", "Off");
    });
    grid.row("Chart Grid Line Width", "Major Width").range(1, 25);
    grid.row("Chart Minor Grid Line Width", "Minor Width").range(1, 25);
}

void addLineRows(const Rows& rows) {
    // "Automatic" counts as drawn; "None" is the one style that takes away color and type.
    const Condition isDrawn = !is("Chart Line Style", "None");
    const Choices types = {"Lines", "Bars", "Steps"};
    const Rows look = rows.group("Line Display");
    look.row("Use Automatic Line Naming", "Use series name for legend name");
    // Stricter than a caption, as number signs are barred along with dollar signs.
    look.add<StringParamWgt>("Line Name", "Legend Name", StringOptions{.pattern = "[^#\\$]*"})
        .shownIf(!isOn("Use Automatic Line Naming"));
    look.add<ComboParamWgt>("Chart Line Style", "Line Style")
        .choices({"None", "Automatic", "Solid", "Dash", "Dot", "Dash Dot", "Dash Dot Dot"});
    look.row("Auto Chart Line Colour", "Automatically generate Line Color").shownIf(isDrawn);
    look.row("Chart Line Colour", "Line Color").shownIf(isDrawn && !isOn("Auto Chart Line Colour"));
    // The type is held in two parameters, one for spectra and one for XY and plain time charts, so
    // choosing one doesn't overwrite the other. At most one of the two rows shows, and a histogram
    // has neither.
    look.add<ComboParamWgt>("Chart Line Type", "Line Type")
        .choices(types)
        .shownIf(isDrawn && !isSpectrum() && !isHistogram());
    look.add<ComboParamWgt>("Chart FFT Line Type", "FFT Line Type").choices(types).shownIf(isDrawn && isSpectrum());

    const Rows symbols = look.section().shownIf(!isHistogram());
    symbols.separator();
    symbols.add<ComboParamWgt>("Chart Symbol Style", "Symbols")
        .choices({"None",
                  "Ellipse",
                  "Rectangle",
                  "Diamond",
                  "Triangle",
                  "Cross",
                  {"XCross", "X Cross"},
                  {"HLine", "Horizontal Line"},
                  {"VLine", "Vertical Line"},
                  {"Star1", "Star 1"},
                  {"Star2", "Star 2"},
                  "Hexagon"});
    symbols.row("Chart Symbol Colour", "Symbol Color").shownIf(!is("Chart Symbol Style", "None"));

    // Bars rule out the fill, and the parameter that tells of them depends on the chart. A
    // spectrum goes by "Chart FFT Line Type" and must also be drawn, so "Steps" with the style
    // "None" hides the group; other charts go by "Chart Line Type".
    rows.checkGroup("Fill Area")
        .shownIf((isSpectrum() && isDrawn && !is("Chart FFT Line Type", "Bars")) ||
                 (!isSpectrum() && !is("Chart Line Type", "Bars")))
        .radio("Fill Area Options", "", {Choice("Automatic"), Choice("Always On")})
        .bare();
}
