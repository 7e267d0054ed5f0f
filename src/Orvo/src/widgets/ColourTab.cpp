/*
 * Builds the tab that sets how a plot is coloured. Rows are declared once with conditions on
 * "Colour Mode", which decide what is shown or enabled as the mode changes. Where the plot has a
 * range of its own, the colours either follow it, shown as plain text and copied by a rule, or use
 * a range edited here.
 */
#include "Orvo/src/widgets/ColourMapSelectorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

namespace {

// The variable that gives the colours in the current mode.
VariableSource colouringVariable(const VariableSource& plot) {
    // The plot is captured by value because the readers are kept and called after this function
    // has returned.
    const auto name = [plot](const Values& values) {
        const QString mode = values["Colour Mode"], object = QStringUtils::getNameFromPath(values.objectPath());
        // For an object named Streamline 1 this gives "Time on Streamline 1" or "Streamline Number
        // on Streamline 1".
        if (mode == "Time" || mode == "Unique") // the engine makes these two for each streamline
            return (mode == "Time" ? "Time on " : "Streamline Number on ") + object;
        return mode == "Use Plot Variable" ? plot.name(values) : values["Colour Variable"];
    };
    const auto boundaryValues = [plot](const Values& values) {
        const QString mode = values["Colour Mode"];
        if (mode == "Use Plot Variable")
            return plot.boundaryValues(values);
        // Modes without a variable chosen by the user, such as "Time", fall back to
        // "Conservative".
        return mode == "Variable" ? values["Colour Variable Boundary Values"] : QString("Conservative");
    };
    return {name, boundaryValues};
}

void addAveraging(const Rows& rows, const Reader<Choices>& averagings) {
    // The choices are read from the current values, so the section disappears whenever the plot
    // offers no averaging.
    const Rows section =
        rows.section().shownIf({[averagings](const Values& values) { return !averagings(values).empty(); }});
    section.row("Circumferential Average Mode", "Circ Average").choices(averagings);
    section.row("Maximum Number of Sampling Points", "Max Samples")
        .range(2, 100)
        .slider()
        .shownIf(is("Circumferential Average Mode", "Length"));
}

// Shows the range of the plot's own variable, and gives it to the colours while they follow the plot.
void addPlotRange(const Rows& rows, const RangeRows& plot, const Condition& byPlot) {
    rows.display("Range", [plot](const Values& values) { return translated(values[plot.type]); });
    for (const bool isMax : {false, true})
        rows.display(isMax ? "Max" : "Min", describeRangeEnd(plot, isMax));
    // The copy is made on edits alone, so merely loading values changes nothing, and only while
    // the colours follow the plot. The colours' own Range, Min and Max thus match the plot's and
    // are the starting point when the user switches to another mode.
    rows.rule([byPlot, plot](const Values& values) {
        if (!values.isEdit() || !byPlot.holds(values))
            return;
        values.set("Range", values[plot.type]);
        values.set("Min", values[plot.min]);
        values.set("Max", values[plot.max]);
    });
}

} // namespace

void addColourScaleAndMap(const Rows& rows, const Condition& isScaleFree) {
    // The condition locks the scale alone; the map below stays free to choose even while the
    // colours follow the plot.
    rows.row("Colour Scale", "Color Scale").enabledIf(isScaleFree);
    rows.add<ColourMapSelectorParamWgt>("Colour Map");
}

void addColourTab(const FormBuilder& form, const ColourTabOptions& options) {
    const Condition isConstant = is("Colour Mode", "Constant"), byOwnVariable = is("Colour Mode", "Variable"),
                    byPlot = is("Colour Mode", "Use Plot Variable");
    // Without a plot range there is nothing to follow, so the range stays editable in "Use Plot
    // Variable" too.
    const Condition hasOwnRange = options.plotRange ? !byPlot : always();
    const VariableSource variable = colouringVariable(options.plot);
    const Rows tab = form.tab("Color", "Colour");
    tab.row("Colour Mode", "Mode").choices(options.modes);

    const Rows group = tab.group({}).shownIf(!isConstant);
    addVariable(group, "Colour Variable").shownIf(byOwnVariable);
    group.display("Variable", variable.name).shownIf(byPlot);
    // Shown and hidden as a section of its own, in turn with the plot's range below: when both
    // exist, exactly one is visible.
    addVariableRange(group.section().shownIf(hasOwnRange), {.variable = variable});
    if (options.plotRange)
        addPlotRange(group.section().shownIf(byPlot), *options.plotRange, byPlot);
    addBoundaryValues(group, "Colour Variable Boundary Values", variable.name).shownIf(byOwnVariable);
    addColourScaleAndMap(group, hasOwnRange);
    if (options.averagings)
        addAveraging(group, options.averagings);

    // One parameter with two uses: the colour itself in "Constant" mode, and the one for undefined
    // values when a variable gives the colours. It is hidden in "Time" and "Unique", and locked
    // while the colours follow a plot that has its own range.
    tab.row("Colour", "Color")
        .labelIf(!isConstant, "Undef. Color")
        .shownIf(isConstant || byOwnVariable || byPlot)
        .enabledIf(hasOwnRange);
}
