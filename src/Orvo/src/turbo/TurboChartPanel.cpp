/*
 * Edits one of four kinds of turbo chart in a form and writes it as a macro. readState gathers the
 * line, the options for two lines and the axes in a collection keyed by path, with the line under
 * the empty key. execute gives the collection to a ChartWriter, which checks it, removes the
 * former objects and writes lines, comparison, chart and series in that order. The averaging of an
 * axis is kept only in the names of the series' variables, so the names that ChartWriter builds
 * and those that readAxes takes apart must stay in step.
 */
#include "Orvo/src/turbo/TurboChartPanel.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/charts/ChartDialogs.h"
#include "Orvo/src/turbo/TurboComponent.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"

using namespace QStringUtils;

namespace {

// Besides naming the kinds, these texts go into the paths of charts and lines and into the
// "Option" of a turbo line, so a changed text no longer finds existing objects.
const QString hubToShroud = "Hub to Shroud", inletToOutlet = "Inlet to Outlet", bladeLoading = "Blade Loading",
              circumferential = "Circumferential";

struct AxisDefaults {
    const char *variable, *averaging;
};
// What an axis shows until a chart exists. The first entry is X and the second Y, as in
// axisLetters, and each kind needs its pair because readAxes looks it up with at().
const std::map<QString, std::array<AxisDefaults, 2>> axisDefaults = {
    {hubToShroud, {{{"Pressure", "Area"}, {"Span Normalized", "None"}}}},
    {inletToOutlet, {{{"Streamwise Location", "None"}, {"Pressure", "Area"}}}},
    {bladeLoading, {{{"Streamwise (0-1)", "None"}, {"Pressure", "None"}}}},
    {circumferential, {{{"Theta", "None"}, {"Pressure", "None"}}}}};
// The order of chartOnlyVariables counts: X offers the first, and for blade loading both. They are
// not looked up in the engine and have no averaging.
const QStringList axisLetters = {"X", "Y"}, chartOnlyVariables = {"Chart Count", "Streamwise (0-1)"};

const QString loadingSurface = "/INTERNAL ISOSURFACE:Blade Loading Surface";
// Keeps how many lines there are and how they are compared, which the lines themselves do not
// hold.
const QString twoLinesState = "/TURBO PLOTS:Hub to Shroud Chart State";
// The form keeps these among the values of the line; ChartWriter takes them out again before the
// line is written.
const QString lineCount = "Turbo HS Chart Plot Type", display = "Turbo HS Chart Display Option",
              comparedAxis = "Turbo HS Chart Compare Axis Option", secondPlace = "Streamwise Location 2";

// " 1" and " 2" stand behind the names of two lines; a single one has the number 0 and nothing behind its name.
QString numbered(const QString& name, int number) {
    return number == 0 ? name : name + ' ' + QString::number(number);
}

QString linePath(const QString& kind, int number = 0) {
    return typeNameToPath(kind == bladeLoading ? "INTERNAL POLYLINE" : "INTERNAL TURBO LINE",
                          numbered(kind + " Line", number));
}

QString seriesPath(const QString& kind, int number) {
    return TurboChartPanel::chartPath(kind) + numbered("/CHART SERIES:Series", number);
}

// Keys of the states. An axis that compares two lines has an averaging of its own, for it cannot do without.
QString axisKey(const QString& letter, bool isCompared = false) {
    return "/INTERNAL TURBO LINE:" + letter + (isCompared ? " Comparison" : " Axis");
}

// In "Pressure ACA Ratio on Hub to Shroud Line 1".
const QRegularExpression& comparisonMark() {
    static const QRegularExpression mark(" (Difference|Ratio)(?= on Hub to Shroud Line 1$)");
    return mark;
}

// All blocks that make up the blade row of a domain.
QString findRow(const QString& domain) {
    // Both lists have the same order, so a place in one serves for the other. The domain must be
    // among the names, or else paths.at throws.
    const QStringVector names = engine().getObjectsByType("DOMAIN"), paths = engine().getObjectPathsByType("DOMAIN");
    const auto own = static_cast<size_t>(std::ranges::find(names, domain) - names.begin());
    const QStringVector blocks = splitValue(engine().sendQuery("domains of blade row, " + paths.at(own)));
    QStringVector row;
    // The domain itself is taken even if the answer leaves it out, and the row comes in the
    // engine's order, not in that of the answer.
    for (size_t i = 0; i < paths.size(); ++i)
        if (i == own || std::ranges::find(blocks, paths[i]) != blocks.end())
            row.push_back(names[i]);
    return qStringVectorToQString(row);
}

// Those that the chart was applied to, or else the first row with a blade: they may have been another machine's.
QString findLoadedDomains() {
    const QString applied = engine().getObjectParamValueByPath(loadingSurface, "Domain List");
    if (!DomainListExpander().expandDomains(applied).empty())
        return applied;
    const QStringVector domains = engine().getObjectsByType("DOMAIN");
    const auto hasBlade = [](const QString& domain) { return !getBladePaths(domain).empty(); };
    const auto found = std::ranges::find_if(domains, hasBlade);
    // Without a blade anywhere the first domain has to do; without domains the applied list goes
    // back as it is, even if empty.
    return found != domains.end() ? findRow(*found) : domains.empty() ? applied : domains.front();
}

// The surface and the line cut from it must name the same domains, so followMachine and
// writeBladeSection both take them from here.
ParamCollection describeBladeSection(const QString& domains) {
    return {{loadingSurface, {{"Domain List", domains}}},
            {linePath(bladeLoading),
             {{"Domain List", domains}, {"Boundary List", toLocationList(getBladePaths(domains))}}}};
}

// ---- Rows

void addStreamwise(const Row& row) {
    row.slider(rangeOf("Streamwise Location"));
}

void addEndPoints(const Rows& rows) {
    // "AR" asks for two points of two coordinates each, hence the hidden third field; the other
    // two types ask for a streamwise position at hub and shroud instead.
    const Condition arePoints = is("Point Type", "AR");
    rows.row("Point Type").choices({"AR", "Blade Aligned Linear", "Streamwise Location"});
    for (const char* name : {"Point 1", "Point 2"}) {
        auto& point = rows.row(name).shownIf(arePoints).as<Float3ParamWgt>();
        point.showZ(false);
        point.setPickable(false);
    }
    addStreamwise(rows.row("Position 1", "Hub Point").shownIf(!arePoints));
    addStreamwise(rows.row("Position 2", "Shroud Point").shownIf(!arePoints));
}

void addHubToShroudRows(const Rows& rows) {
    const QString mode = "Turbo Line Mode", distribution = "Point Distribution Method";
    const Condition areTwo = is(lineCount, "Two Lines"), hasEnds = is(mode, "Two Points Linear"),
                    followsMesh = is(distribution, "Mesh Density Based");
    rows.radio(lineCount, "", {"Single Line", "Two Lines"}).bare();
    rows.add<ComboParamWgt>(display, "Display")
        .choices({"Separate Lines", {"Difference", "Difference (s2-s1)"}, {"Ratio", "Ratio (s2/s1)"}})
        .shownIf(areTwo);
    const Row modes = rows.row(mode, "Mode");
    // Two lines differ only in their streamwise location, which a line between two free points
    // does not have. If that mode is chosen when "Two Lines" is switched on, the value changes to
    // "Streamwise Location" before the list without the old mode is set, so that the combo box
    // never holds a value it does not offer.
    modes.rule([areTwo, hasEnds, &combo = modes.as<ComboParamWgt>()](const Values& values) {
        Choices offered = {"Blade Aligned Linear", "Blade Aligned", "Streamwise Location"};
        if (!areTwo.holds(values))
            offered.emplace_back("Two Points Linear");
        else if (hasEnds.holds(values))
            combo.setValue("Streamwise Location");
        combo.setChoices(offered);
    });
    addEndPoints(rows.section().shownIf(hasEnds));
    rows.row(distribution, "Distribution");
    // With a distribution that follows the mesh the number of samples is not asked for; the rows
    // for the reduction take its place.
    rows.row("Span Points", "Samples").range(2, 320).shownIf(!followsMesh);
    rows.row("Include Boundary Points").shownIf(isOneOf(distribution, {"Equal Mass Flow", "Equal Area"}));
    addReduction(rows.section().shownIf(followsMesh));
    addStreamwise(rows.row("Streamwise Location", "Streamwise").labelIf(areTwo, "Streamwise 1").shownIf(!hasEnds));
    // This place belongs to the second line alone; mode, distribution and samples hold for both.
    addStreamwise(rows.add<FloatParamWgt>(secondPlace, "Streamwise 2").shownIf(areTwo));
}

// ---- The commands

// Writes a chart from the values of its form.
class ChartWriter {
  public:
    // The state is a copy, so it may be taken apart here. Moving the options for two lines out of
    // line_ matters because writeTurboLine copies all that is left there into the line.
    ChartWriter(const QString& kind, ParamCollection state) : kind_(kind), line_(state[QString()]) {
        for (const QString& name : {lineCount, display, comparedAxis, secondPlace})
            if (auto taken = line_.extract(name))
                twoLines_[name] = taken.mapped();
        if (twoLines_.value(lineCount) == "Two Lines")
            lineNumbers_ = {1, 2};
        // Stays empty for a single line and for separate ones; the rest of the class takes an
        // empty letter to mean that nothing is compared.
        if (lineNumbers_.size() == 2 && twoLines_[display] != "Separate Lines")
            compared_ = twoLines_[comparedAxis];
        for (const QString& letter : axisLetters) {
            const QString variable = state[axisKey(letter)]["Variable"];
            // The compared axis reads the averaging from its comparison rows, the other from its
            // usual ones. A chart-only variable gets "None" whatever the form says.
            const ParamMap& averaging = state[axisKey(letter, letter == compared_)];
            axes_[letter] = {variable,
                             chartOnlyVariables.contains(variable) ? "None" : averaging.value(averagingMode, "None"),
                             averaging.value(averagingSamples)};
        }
    }

    // Has to be asked before run, which begins by removing the existing chart. A comparison needs
    // a variable that can be evaluated on both lines, which rules out the chart-only ones.
    QString findProblem() const {
        for (const auto& [letter, axis] : axes_) {
            if (!chartOnlyVariables.contains(axis.variable) && !engine().doesObjectExistByName(axis.variable))
                return QUserMsg("Variable '%1' does not exist.").arg(axis.variable);
            if (letter == compared_ && chartOnlyVariables.contains(axis.variable))
                return QUserMsg("Two lines cannot be compared by '%1'.").arg(axis.variable);
        }
        return {};
    }

    // Later steps use names that earlier ones create: the comparison refers to both lines, the
    // series to lines and comparison. The steps gather in text_ and run together at the end.
    bool run() {
        removeFormerObjects();
        for (const int number : lineNumbers_)
            kind_ == bladeLoading ? writeBladeSection() : writeTurboLine(number);
        if (!compared_.isEmpty())
            writeComparison();
        writeChart();
        if (kind_ == hubToShroud) {
            // The second line keeps this value as its own "Streamwise Location", where readState
            // looks for it. After a chart with a single line there is no second line, and the form
            // starts at 0.9 again.
            twoLines_.erase(secondPlace);
            text_.set(twoLinesState, twoLines_);
        }
        return text_.run();
    }

  private:
    struct Axis {
        QString variable, averaging, samples;
    };

    QString lineName(int number) const { return getNameFromPath(linePath(kind_, number)); }

    // The name holds variable, averaging and line together, so the same variable has another name
    // on each of two lines.
    QString variableOn(const QString& letter, int number) const {
        return getCAVariableName(axes_.at(letter).variable, lineName(number), axes_.at(letter).averaging);
    }

    QString comparisonName() const {
        const QString ending = " on " + lineName(1), first = variableOn(compared_, 1);
        return (first.endsWith(ending) ? first.chopped(ending.size()) : first) + ' ' + twoLines_.at(display) + ending;
    }

    // The chart comes first in the list, then the comparison variables, then the lines that both
    // build on.
    void removeFormerObjects() {
        QStringList paths = {TurboChartPanel::chartPath(kind_)};
        // Found by the pattern and not by the present name, since the last chart may have compared
        // another variable or shown a difference instead of a ratio.
        for (const QString& variable : engine().getObjectPathsByType("USER SCALAR VARIABLE"))
            if (kind_ == hubToShroud && variable.contains(comparisonMark()))
                paths << variable;
        // All three names are listed because the last chart may have had another number of lines.
        paths << linePath(kind_) << linePath(kind_, 1) << linePath(kind_, 2);
        if (kind_ == bladeLoading)
            paths << loadingSurface;
        text_.remove(paths);
    }

    // The surface lies at one normalized span, and the line is where it meets the blades. The
    // surface is set first, as the line refers to it by name.
    void writeBladeSection() {
        ParamCollection section = describeBladeSection(line_["Domain List"]);
        section[loadingSurface].merge(ParamMap{{"Variable", "Span Normalized"}, {"Value", line_["Span"]}});
        section[linePath(kind_)].merge(ParamMap{
            {"Option", "Boundary Intersection"}, {"Location", getNameFromPath(loadingSurface)}, {"Line Width", "2"}});
        text_.set(loadingSurface, section[loadingSurface]);
        text_.set(linePath(kind_), section[linePath(kind_)]);
    }

    // It is coloured by what the chart shows along it.
    void writeTurboLine(int number) {
        // With "Chart Count" on X there is nothing to colour by, so the variable on Y is taken.
        const Axis& colour = axes_.at(chartOnlyVariables.contains(axes_.at("X").variable) ? "Y" : "X");
        ParamMap line = {{"Option", kind_},
                         {"Colour Mode", "Variable"},
                         {"Colour Variable", colour.variable},
                         {averagingMode, colour.averaging},
                         {"Line Width", "2"}};
        // A line has one number of samples for both axes, so the larger one wins: 20 for X and 50
        // for Y give 50. An axis without averaging by length has no say, and a number not yet set
        // counts as 0.
        for (const auto& [letter, axis] : axes_)
            if (axis.averaging == "Length" && axis.samples.toInt() > line.value(averagingSamples).toInt())
                line[averagingSamples] = axis.samples;
        if (number == 2)
            line["Streamwise Location"] = twoLines_[secondPlace];
        // insert leaves keys alone that are already there. The second line thus keeps the place
        // set just above, while the first takes "Streamwise Location" from the form.
        line.insert(line_.begin(), line_.end());
        text_.set(linePath(kind_, number), line);
    }

    void writeComparison() {
        const QString expression =
            variableOn(compared_, 2) + (twoLines_[display] == "Ratio" ? " / " : " - ") + variableOn(compared_, 1);
        text_.addAction(yol::QStringActionBuilder("turbo")
                            .addParam("createvarname", comparisonName())
                            .addParam("expression", expression)
                            .getZAQ());
    }

    void writeChart() {
        const QString chart = TurboChartPanel::chartPath(kind_);
        ParamMap values = {{"Chart Type", "XY"}, {"Chart Title", getNameFromPath(chart)}};
        // An averaged axis reads "Pressure (Area Average)", one without averaging just "Pressure".
        for (const auto& [letter, axis] : axes_)
            values["Chart " + letter + " Axis Label"] =
                axis.variable + (axis.averaging == "None" ? "" : " (" + axis.averaging + " Average)");
        text_.set(chart, values);
        for (const int number : compared_.isEmpty() ? lineNumbers_ : std::vector{1})
            writeSeries(number);
    }

    void writeSeries(int number) {
        // A single line has the number 0 but still writes "Series 1", so that readAxes finds the
        // first series under the same path in both cases. Its shown name stays without a number.
        const QString path = seriesPath(kind_, std::max(number, 1)), name = numbered(kind_ + " Chart Line", number);
        ParamMap series = {
            {"Chart Line Custom Data Selection", "True"}, {"Series Name", name}, {"Location", lineName(number)}};
        for (const QString& letter : axisLetters)
            series["Chart " + letter + " Variable"] =
                letter == compared_ ? comparisonName() : variableOn(letter, number);
        text_.set(path, series);

        const QStringVector loaded = loadedCaseNames();
        // Cases being compared go before loaded ones. With a single case the list holds one empty
        // name, which still gives one chart line but no "Case Name".
        const QStringList cases = isCaseComparisonActive() ? caseComparisonLabels()
                                  : loaded.size() > 1      ? QStringList(loaded.begin(), loaded.end())
                                                           : QStringList{""};
        for (int i = 0; i < cases.size(); ++i) {
            ParamMap line = lookOfLine();
            line["Line Name"] = name;
            if (!cases[i].isEmpty()) {
                line["Line Name"] += " for " + getCaseDisplayName(cases[i], true, false);
                line["Case Name"] = cases[i];
            }
            text_.set(path + numbered("/CHART LINE:Chart Line", i + 1), line);
            // Counts on across all series, so two lines for two cases get four different colours.
            ++chartLines_;
        }
    }

    // Six colours and five symbols run side by side, so the seventh line is blue again but with a
    // rectangle, and a pair comes back only after 30 lines. Blade loading and inlet to outlet show
    // symbols without a connecting line.
    ParamMap lookOfLine() const {
        static const QStringList colours = {"0, 0, 1", "0, 1, 0", "1, 0, 0", "1, 1, 0", "0, 1, 1", "1, 0, 1"},
                                 symbols = {"Ellipse", "Rectangle", "Diamond", "Triangle", "Cross"};
        const QString& colour = colours[chartLines_ % colours.size()];
        return {{"Chart Line Style", kind_ == bladeLoading || kind_ == inletToOutlet ? "None" : "Solid"},
                {"Auto Chart Line Colour", "false"},
                {"Chart Line Colour", colour},
                {"Chart Symbol Colour", colour},
                {"Chart Symbol Style", symbols[chartLines_ % symbols.size()]}};
    }

    QString kind_;
    ParamMap line_, twoLines_;
    std::map<QString, Axis> axes_; // by their letters
    // 0 stands for a single line; two lines have 1 and 2.
    std::vector<int> lineNumbers_ = {0};
    QString compared_; // the letter of the axis that shows a difference or ratio
    int chartLines_ = 0;
    TurboMacroText text_{"Turbo Chart", "execute"};
};

} // namespace

QStringList TurboChartPanel::kinds() {
    return {hubToShroud, inletToOutlet, bladeLoading, circumferential};
}

QString TurboChartPanel::chartPath(const QString& kind) {
    return "/CHART:" + kind + " Chart";
}

// Six paths: the two numbered lines of hub to shroud and the unnumbered one of each kind, whether
// they exist or not.
QStringList TurboChartPanel::linePaths() {
    QStringList paths = {linePath(hubToShroud, 1), linePath(hubToShroud, 2)};
    for (const QString& kind : kinds())
        paths << linePath(kind);
    return paths;
}

TurboChartPanel::TurboChartPanel(QWidget* parent, const QString& kind)
    : TurboPlotPanel(parent, "Turbo Chart - " + kind, "/INTERNAL TURBO LINE:" + kind + " Line"), kind_(kind) {
    addLineRows();
    addAxes();
    getExtraButton()->setText(QUserMsg("Export"));
    getExtraButton()->show();
    // The export needs an existing chart, so one that was never applied is applied first.
    connect(getExtraButton(), &QPushButton::clicked, this, [this] {
        if (ensureChart())
            exportChart(this, getNameFromPath(chartPath(kind_)));
    });
}

// Acts only if a blade loading line exists and its domains are no longer those to use. As long as
// the applied domains can be found, findLoadedDomains returns them and nothing is set.
void TurboChartPanel::followMachine() {
    const QString domains = findLoadedDomains();
    if (engine().doesObjectExist(linePath(bladeLoading)) &&
        domains != engine().getObjectParamValueByPath(loadingSurface, "Domain List"))
        engine().setParameters(describeBladeSection(domains));
}

void TurboChartPanel::addLineRows() {
    if (kind_ == hubToShroud)
        return addHubToShroudRows(rows());
    if (kind_ == inletToOutlet) {
        addDomains(rows(), "Turbo Domain List");
        rows().row("Streamwise Points", "Samples/Comp.").range(2, 10000);
        return;
    }
    if (kind_ == bladeLoading)
        rows().add<LocatorParamWgt>(
            "Domain List", "Domain",
            LocatorOptions{.types = {"DOMAIN"}, .multiple = true, .dialogTitle = "Domain Selector"});
    rows().row("Span").range(0, 1).slider(0, 1);
    if (kind_ == circumferential) {
        addStreamwise(rows().row("Streamwise Location", "Streamwise"));
        rows().row("Theta Points", "Samples").range(2, 10000);
    }
}

void TurboChartPanel::addAxes() {
    const Condition isComparing = is(lineCount, "Two Lines") && !is(display, "Separate Lines");
    if (kind_ == hubToShroud)
        rows().radio(comparedAxis, "Compare", {{"X", "X Values"}, {"Y", "Y Values"}}).shownIf(isComparing);
    for (const QString& letter : axisLetters) {
        const Rows group = rows().group(letter + " Axis"), axis = group.ofChild(axisKey(letter));
        auto& variable = addVariable(axis, "Variable").as<VariableParamWgt>();
        // "Streamwise (0-1)" is offered for blade loading alone, "Chart Count" for every kind.
        if (letter == "X")
            variable.setAdditionList(chartOnlyVariables.first(kind_ == bladeLoading ? 2 : 1));
        const Condition isCompared = isComparing && is(comparedAxis, letter);
        if (kind_ == hubToShroud || kind_ == inletToOutlet)
            addAveraging(axis.section().shownIf(!isCompared));
        // These rows take the place of the usual averaging while the axis is compared. They write
        // to a key of their own and leave out "None", so switching back finds the usual choice
        // unchanged.
        if (kind_ == hubToShroud)
            addAveraging(group.ofChild(axisKey(letter, true)).section().shownIf(isCompared),
                         {"Length", "Area", "Mass"});
    }
}

void TurboChartPanel::showPlot() {
    mainWindow().run("showChart", chartPath(kind_));
}

bool TurboChartPanel::ensureChart() {
    if (!engine().doesObjectExist(chartPath(kind_)))
        apply();
    // Asked again because apply may end without a chart, for instance when execute finds a missing
    // variable.
    return engine().doesObjectExist(chartPath(kind_));
}

ParamCollection TurboChartPanel::readState() {
    ParamMap twoLines = kind_ == hubToShroud ? engine().getObjectParamsByPath(twoLinesState) : ParamMap();
    // merge adds only what is missing, so stored options stay and these values serve before the
    // first chart.
    twoLines.merge(ParamMap{{lineCount, "Single Line"}, {display, "Separate Lines"}, {comparedAxis, "X"}});
    // Of two lines the first one fills the form; from the second only its place is read.
    const QString path = linePath(kind_, twoLines[lineCount] == "Two Lines" ? 1 : 0);
    ParamCollection state = {{"", readObject(path)}};
    ParamMap& line = state[QString()];
    line.merge(twoLines);
    if (kind_ == circumferential && !engine().doesObjectExist(path))
        line["Theta Points"] = "360"; // several in each passage, however many blades a wheel has
    line[secondPlace] = engine().getObjectParamsByPath(linePath(kind_, 2)).value("Streamwise Location", "0.9");
    if (kind_ == bladeLoading) {
        const ParamMap surface = engine().getObjectParamsByPath(loadingSurface);
        // Replaces all that was gathered above: this form has only domains and span, and the
        // polyline's own values must not get into the state.
        line = {{"Domain List", findLoadedDomains()}, {"Span", surface.value("Value", "0.5")}};
    }
    // Comes last because the number of samples is taken from the finished line, or is 20 if that
    // has none.
    readAxes(state, path);
    return state;
}

// The names of the series' variables tell how they are averaged.
void TurboChartPanel::readAxes(ParamCollection& state, const QString& line) const {
    const QString samples = state[QString()].value(averagingSamples, "20");
    for (int i = 0; i < 2; ++i) {
        const QString& letter = axisLetters[i];
        const AxisDefaults& usual = axisDefaults.at(kind_)[i];
        ParamMap& axis = state[axisKey(letter)];
        // The usual values go in first and stay if there is no series yet to read from.
        axis = {{"Variable", usual.variable}, {averagingMode, usual.averaging}, {averagingSamples, samples}};
        state[axisKey(letter, true)] = {{averagingMode, "Area"}, {averagingSamples, samples}};
        QString shown = engine().getObjectParamValueByPath(seriesPath(kind_, 1), "Chart " + letter + " Variable");
        if (shown.isEmpty())
            continue;
        // Has to be found out before the next statement cuts the mark from the name. With the
        // mark, the averaging goes to the comparison key and the usual one keeps its default;
        // without it, the other way round.
        const bool isCompared = shown.contains(comparisonMark());
        std::tie(axis["Variable"], state[axisKey(letter, isCompared)][averagingMode]) =
            splitAveragedVariable(shown.remove(comparisonMark()), getNameFromPath(line));
    }
}

bool TurboChartPanel::execute(ParamCollection state) {
    ChartWriter writer(kind_, state);
    if (const QString problem = writer.findProblem(); !problem.isEmpty()) {
        MessageHandler::displayMessage(problem, QMessageBox::Information, QUserMsg("Error"));
        return false;
    }
    // The panel may be gone once the macro has run, so the signal is sent only if it still exists.
    // It is sent whether or not the run succeeded; the result tells that.
    const QPointer<TurboChartPanel> self(this);
    const bool isDone = writer.run();
    if (self)
        Q_EMIT lineForChartCreated();
    return isDone;
}
