#include "Orvo/src/widgets/ColourMapSelectorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ZAQObjectEditor.h"

namespace {

// The variable that gives the colours in the current mode.
VariableSource colouringVariable(const VariableSource& plot) {
    const auto name = [plot](const Values& values) {
        const QString mode = values["Colour Mode"], object = QStringUtils::getNameFromPath(values.objectPath());
        if (mode == "Time" || mode == "Unique") // the engine makes these two for each streamline
            return (mode == "Time" ? "Time on " : "Streamline Number on ") + object;
        return mode == "Use Plot Variable" ? plot.name(values) : values["Colour Variable"];
    };
    const auto boundaryValues = [plot](const Values& values) {
        const QString mode = values["Colour Mode"];
        if (mode == "Use Plot Variable")
            return plot.boundaryValues(values);
        return mode == "Variable" ? values["Colour Variable Boundary Values"] : QString("Conservative");
    };
    return {name, boundaryValues};
}

void addAveraging(const Rows& rows, const Reader<Choices>& averagings) {
    const Rows section =
        rows.section().shownIf({[averagings](const Values& values) { return !averagings(values).empty(); }});
    section.row("Circumferential Average Mode", "Circ Average").choices(averagings);
    section.row("Maximum Number of Sampling Points", "Max Samples")
        .range(2, 100)
        .slider()
        .shownIf(is("Circumferential Average Mode", "Length"));
}

} // namespace

void addColourScaleAndMap(const Rows& rows) {
    rows.row("Colour Scale", "Color Scale");
    rows.add<ColourMapSelectorParamWgt>("Colour Map");
}

void addColourTab(const FormBuilder& form, const ColourTabOptions& options) {
    const Condition isConstant = is("Colour Mode", "Constant"), byOwnVariable = is("Colour Mode", "Variable"),
                    byPlot = is("Colour Mode", "Use Plot Variable");
    const VariableSource variable = colouringVariable(options.plot);
    const Rows tab = form.tab("Color", "Colour");
    tab.row("Colour Mode", "Mode").choices(options.modes);

    const Rows group = tab.group({}).shownIf(!isConstant);
    addVariable(group, "Colour Variable").shownIf(byOwnVariable);
    group.display("Variable", variable.name).shownIf(byPlot);
    addVariableRange(options.plotRange ? group.section().shownIf(!byPlot) : group, {.variable = variable});
    if (options.plotRange)
        group.display("Range", valueOf(options.plotRange->type))
            .shownIf(byPlot)
            .rule([byPlot, plot = *options.plotRange](const Values& values) {
                if (!values.isEdit() || !byPlot.holds(values))
                    return;
                values.set("Range", values[plot.type]);
                values.set("Min", values[plot.min]);
                values.set("Max", values[plot.max]);
            });
    addBoundaryValues(group, "Colour Variable Boundary Values", variable.name).shownIf(byOwnVariable);
    addColourScaleAndMap(group);
    if (options.averagings)
        addAveraging(group, options.averagings);

    tab.row("Colour", "Color").labelIf(!isConstant, "Undef. Color").shownIf(isConstant || byOwnVariable || byPlot);
}
