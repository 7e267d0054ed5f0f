/*
 * Keeps the series and lines of a chart as a map from path to parameter values, and edits one
 * series and one line at a time on two form pages. setState() fills the map, and getState() hands
 * it back with the paths to delete from the engine. An edit in a form goes through store() into
 * the map, after which showItems() fills both lists and both pages from it again. isShowing_ is
 * true during that filling, so that signals set off by it aren't taken for edits. Undo and redo
 * work on copies of the whole map.
 */
#include "Orvo/src/charts/ChartSeriesPanel.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/charts/ChartDialogs.h"
#include "Orvo/src/charts/ChartForms.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "yol/GuiApplication/BrowserDialog.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ListParamWgt.h"

#include <QCollator>
#include <QScopedValueRollback>
#include <QTreeWidget>

using namespace QStringUtils;

namespace {

const QString seriesPrefix = "/CHART SERIES:", linePrefix = "/CHART LINE:", orderParameter = "Chart Lines Order";
// Values of the chart, not of a series or line. show() copies them into the item's form, because
// conditions there, such as the one on "Chart Type", look them up by name.
const QStringList chartFacts = {"Chart Type", "Is FFT Chart"};

QString seriesOf(const QString& path) {
    return path.section('/', 0, 1);
}

} // namespace

ChartSeriesPanel::ChartSeriesPanel(QWidget* parent, const QString& name, const Values& chart)
    : ParamWgt(parent, name), chart_(chart), linePage_(new QWidget(parent)),
      noSeries_(new QLabel(
          translated("To create new series, use New button in toolbar next to list, or right-click on list."))) {
    addSeriesRows(buildPage(series_, this, "CHART SERIES", "Specify data series for locations, files or expressions"));
    noSeries_->setWordWrap(true);
    // The layout exists by now because buildPage() has installed it on this widget, which is the
    // page of the series. The label therefore comes below the rows.
    layout()->addWidget(noSeries_);
    series_.list->addButton("new", "New", [this] { addSeries(); });
    series_.list->addButton(
        "trash", "Delete", [this] { deleteSeries(); }, true);
    series_.list->addButton(
        "statistics", "Statistics", [this] { showStatistics(); }, true);
    connect(series_.list, &ParamWgt::stateChanged, this, [this](const QString& path) { selectSeries(path); });

    addLineRows(buildPage(line_, linePage_, "CHART LINE", "Specify the properties of each line"));
    line_.list->setColumns({translated("Name"), translated("Data Series")});
    line_.list->addButton(
        "up", "Move Up", [this] { moveLine(-1); }, true);
    line_.list->addButton(
        "down", "Move Down", [this] { moveLine(1); }, true);
    connect(line_.list, &ParamWgt::stateChanged, this, &ChartSeriesPanel::selectLine);
    QTreeWidget* lines = line_.list->getListView();
    // Reacts to the check box of a line. listLines() sets texts and check states itself, which
    // emits the same signal, hence the test of isShowing_. The row number is the index into
    // getLinePaths(), so the list must have been filled in that order.
    connect(lines, &QTreeWidget::itemChanged, this, [this, lines](QTreeWidgetItem* item) {
        if (isShowing_)
            return;
        objects_[getLinePaths().value(lines->indexOfTopLevelItem(item))]["Chart Line Visibility"] =
            stringFromBool(item->checkState(0) == Qt::Checked);
        Q_EMIT stateChanged({});
    });
}

// Builds list and rows for one Item and wires them to it. The handlers keep a reference to the
// item, so it has to stay where it is as long as the page lives, as the members series_ and line_
// do.
Rows ChartSeriesPanel::buildPage(Item& item, QWidget* page, const QString& type, const QString& hint) {
    item.list = new ListParamWgt(page, {});
    item.list->setVisibleRows(5);
    item.rows = new ParamWgtContainer(page);
    auto* label = new QLabel(translated(hint));
    label->setWordWrap(true);
    auto* layout = new QVBoxLayout(page);
    layout->setContentsMargins({});
    layout->addWidget(label);
    layout->addWidget(item.list);
    layout->addWidget(item.rows);
    item.form.addPanel(item.rows);
    // This signal just stores the values, whereas the form's edited signal below also renews the
    // lists and tells the outside.
    connect(item.rows, &ParamWgt::changed, this, [this, &item] {
        if (!isShowing_)
            store(item);
    });
    connect(&item.form, &Form::edited, this, [this, &item] {
        store(item);
        showItems();
        Q_EMIT stateChanged({});
    });
    // One key serves whichever series or line is in sight. show() and selectSeries() look up the
    // rows under this path, not under the path of the object itself.
    item.rows->setParentPath('/' + type);
    const Rows rows(item.form, *item.rows, type, item.rows->getParentPath());
    for (const QString& name : chartFacts)
        rows.hidden(name).local({});
    return rows;
}

// ---- The values

void ChartSeriesPanel::setState(const ParamCollection& state) {
    // exchange() returns the former path, and the comparison then reads the new one. The history
    // is dropped for another chart, since its snapshots hold the series of the former one.
    if (std::exchange(chartPath_, chart_.objectPath()) != chartPath_)
        clearHistory();
    objects_ = state;
    // What is left out are objects other than series and lines, such as the chart itself.
    std::erase_if(objects_, [](const auto& object) { return !object.first.startsWith(seriesPrefix); });
}

// Reports as deleted what the engine has under a series that is no longer held. A line that the
// engine alone has isn't reported while its series is held, so lines that the engine adds by
// itself survive.
void ChartSeriesPanel::getState(ParamCollection& state, QStringList& deletedPaths) const {
    state.insert(objects_.begin(), objects_.end());
    for (const auto& [path, values] : engine().getParameters(chartPath_, EngineInterface::storedUnits, true))
        if (const QString child = path.mid(chartPath_.size());
            child.startsWith(seriesPrefix) && !objects_.contains(seriesOf(child)))
            deletedPaths.prepend(child); // lines before their series
}

ParamMap ChartSeriesPanel::valuesOf(const QString& path) const {
    ParamMap values = objects_.value(path);
    // merge() keeps the values that are already there, so the defaults of the type just fill the
    // gaps.
    values.merge(engine().getParamsForObjectType(getTypeFromPath(path)));
    return values;
}

void ChartSeriesPanel::store(Item& item) {
    // Without this test, the operator[] below would create an object for an empty or deleted path.
    if (!objects_.contains(item.path))
        return;
    const ParamMap before = valuesOf(item.path);
    ParamMap shown;
    item.rows->getState(shown);
    // Only what differs from the value in force is written. A default that is merely shown thus
    // stays a default and doesn't become a value of the object.
    for (const auto& [name, value] : shown)
        if (value != before.value(name))
            objects_[item.path][name] = value;
}

QStringList ChartSeriesPanel::getSeriesPaths() const {
    QStringList paths;
    for (const auto& [path, values] : objects_)
        if (path == seriesOf(path))
            paths << path;
    QCollator order(QLocale::English);
    // Numbers within names are compared as numbers, so "Series 2" comes before "Series 10".
    order.setNumericMode(true);
    std::ranges::sort(paths, order);
    return paths;
}

QStringList ChartSeriesPanel::getLinePaths() const {
    QStringList paths;
    const QStringList order = qStringToQStringList(chart_[orderParameter]);
    for (qsizetype entry = 0; entry + 1 < order.size(); entry += 2)
        paths << seriesPrefix + order[entry] + linePrefix + order[entry + 1];
    for (const auto& [path, values] : objects_)
        if (path.contains(linePrefix))
            paths << path;
    paths.removeDuplicates();
    paths.removeIf([this](const QString& path) { return !isTrue(objects_.value(path).value("Is Valid")); });
    return paths;
}

QStringList ChartSeriesPanel::getLocations() const {
    QStringList paths;
    for (const QString& path : getSeriesPaths())
        paths +=
            getLocationPaths(valuesOf(path).value(isTimeChart().holds(chart_) ? "Time Chart Location" : "Location"));
    return paths;
}

bool ChartSeriesPanel::isMonitorSeriesChosen() const {
    return objects_.value(series_.path).value("Chart Series Type") == "From Monitor Data";
}

// Two lines count as namesakes if they belong to one series and are described alike. The path
// returned is that of a line without automatic naming, so two automatic names that agree aren't
// reported.
QString ChartSeriesPanel::findNamesakeLine() const {
    const QStringList lines = getLinePaths();
    for (const QString& path : lines)
        for (const QString& other : lines)
            if (other != path && seriesOf(other) == seriesOf(path) && describeLine(other) == describeLine(path) &&
                !isTrue(valuesOf(path).value("Use Automatic Line Naming")))
                return path;
    return {};
}

// ---- Showing

QString ChartSeriesPanel::describeSeries(const QString& path) const {
    const ParamMap values = valuesOf(path);
    const QString type = values.value("Chart Series Type"), name = values.value("Series Name");
    QStringList sources;
    if (type == "From File")
        sources << values.value("Chart Line Filename");
    else if (type == "From Monitor Data")
        sources << (values.value("Monitor Data Source") == "File" ? values.value("Monitor Data Filename") : QString());
    else if (isTimeChart().holds(chart_) && values.value("Time Chart Type") == "Expression")
        sources << values.value("Time Chart Expression");
    else
        for (const QString& location :
             qStringToQStringList(values.value(isTimeChart().holds(chart_) ? "Time Chart Location" : "Location")))
            sources << location.section(':', -1);
    const QString source = sources.join(',');
    return (name.isEmpty() ? getNameFromPath(path) : name) + (source.isEmpty() ? QString() : " (" + source + ')');
}

// An automatic name is that of the series, and the case is added only when there are several cases
// to tell apart.
QString ChartSeriesPanel::describeLine(const QString& path) const {
    const ParamMap values = valuesOf(path);
    if (!isTrue(values.value("Use Automatic Line Naming")))
        return values.value("Line Name");
    const QString caseName = values.value("Case Name"), series = valuesOf(seriesOf(path)).value("Series Name");
    const QString name = series.isEmpty() ? getNameFromPath(seriesOf(path)) : series;
    if (caseName.isEmpty() || !hasMultipleCases())
        return name;
    return name + " for " + getCaseDisplayName(caseName, isCaseComparisonActive(), false);
}

void ChartSeriesPanel::showItems() {
    if (isShowing_)
        return;
    const QScopedValueRollback showing(isShowing_, true);
    const QStringList series = getSeriesPaths(), lines = getLinePaths();
    // A choice that is gone, as after deleting or undoing, falls back to the first series, or to
    // an empty path if there is none.
    if (!series.contains(series_.path))
        series_.path = series.value(0);
    // The line in sight has to belong to the series in sight. Since linePrefix ends the filter
    // text, "Series 1" doesn't also match the lines of "Series 10".
    if (!lines.contains(line_.path) || seriesOf(line_.path) != series_.path)
        line_.path = lines.filter(series_.path + linePrefix).value(0);
    Choices choices;
    for (const QString& path : series)
        choices.push_back(Choice::named(path, describeSeries(path)));
    series_.list->setChoices(choices);
    noSeries_->setVisible(series.isEmpty());
    listLines(lines);
    show(series_);
    show(line_);
}

// Fills the second column and the check boxes by row number after setting the choices, so row and
// index in paths must agree.
void ChartSeriesPanel::listLines(const QStringList& paths) {
    Choices choices;
    for (const QString& path : paths)
        choices.push_back(Choice::named(path, describeLine(path)));
    line_.list->setChoices(choices);
    for (int row = 0; row < paths.size(); ++row) {
        QTreeWidgetItem* item = line_.list->getListView()->topLevelItem(row);
        item->setText(1, describeSeries(seriesOf(paths[row])));
        item->setCheckState(0,
                            isTrue(valuesOf(paths[row]).value("Chart Line Visibility")) ? Qt::Checked : Qt::Unchecked);
    }
}

void ChartSeriesPanel::show(Item& item) {
    item.list->setValue(item.path);
    item.rows->setShown(!item.path.isEmpty());
    if (item.path.isEmpty())
        return;
    ParamMap values = valuesOf(item.path);
    const QString key = item.rows->getParentPath();
    // Parameters that have neither a value nor a default get their null value, so that nothing of
    // the item shown before remains in the rows.
    values.merge(item.form.getNullState().value(key));
    // The facts go in before the state, so that conditions on the chart type are right when the
    // state is set.
    for (const QString& name : chartFacts)
        item.form.find(name, key)->setValue(chart_[name]);
    item.form.setState({{key, values}});
    store(item); // its rules may have chosen the variables of a file
}

// The focus is set after showItems(), because the rows may have been hidden until then, as with
// the first series of a chart.
void ChartSeriesPanel::selectSeries(const QString& path, const QString& parameterToFocus) {
    series_.path = path;
    showItems();
    if (!parameterToFocus.isEmpty())
        series_.form.find(parameterToFocus, series_.rows->getParentPath())->setFocus();
}

void ChartSeriesPanel::selectLine(const QString& path) {
    // Set before the series is selected: showItems() keeps this line if it belongs to the series,
    // and would otherwise put the first line of the series in its place.
    line_.path = path;
    selectSeries(seriesOf(path));
}

void ChartSeriesPanel::showStatistics() const {
    QString page = "<html><body>";
    for (const QString& path : getLinePaths().filter(series_.path + linePrefix))
        page += describeLineStatistics(describeLine(path), chartPath_ + path,
                                       isSpectrum().holds(chart_)
                                           ? QStringList{chart_["FFT X Function"], chart_["FFT Y Function"]}
                                           : QStringList());
    BrowserDialog::viewText(page + "</body></html>", translated("Statistics"));
}

// ---- Changing

void ChartSeriesPanel::addSeries() {
    // The snapshot has to be taken before the change. Redo steps are dropped because they led on
    // from a state that is now left behind.
    undo_.push_back(objects_);
    redo_.clear();
    QString name;
    // Counting starts after the present number of series and goes on to a free name: with "Series
    // 1" and "Series 3", the count of 2 leads to "Series 3", which is taken, and then to "Series
    // 4". The engine is asked too, since it may still have a series that was deleted here. Reusing
    // that name would keep getState() from reporting the old one.
    qsizetype number = getSeriesPaths().size();
    do
        name = QString("Series %1").arg(++number);
    while (objects_.contains(seriesPrefix + name) || engine().doesObjectExist(chartPath_ + seriesPrefix + name));
    const QString path = seriesPrefix + name;
    objects_[path] = {{"Series Name", name}};
    if (isHistogram().holds(chart_))
        objects_[path]["Location"] = "All Domains";
    // getLinePaths() passes over lines that aren't valid, so the new line needs this value to be
    // listed.
    objects_[path + linePrefix + "Chart Line 1"] = {{"Is Valid", "True"}}; // the engine adds those of further cases
    selectSeries(path, "Series Name");
    Q_EMIT stateChanged({});
}

void ChartSeriesPanel::deleteSeries() {
    undo_.push_back(objects_);
    redo_.clear();
    // The lines go with their series, as seriesOf() gives the same path for both.
    std::erase_if(objects_, [this](const auto& object) { return seriesOf(object.first) == series_.path; });
    showItems();
    Q_EMIT stateChanged({});
}

// Adapts the locations to a new chart type: a histogram without one gets "All Domains", and an XY
// chart loses one that isn't a line. It changes just the map, so showItems() has to follow for the
// change to be seen.
void ChartSeriesPanel::followChartType() {
    for (const QString& path : getSeriesPaths()) {
        const QString location = objects_[path].value("Location");
        if (isHistogram().holds(chart_) && location.isEmpty())
            objects_[path]["Location"] = "All Domains";
        else if (chart_["Chart Type"] == "XY" && !location.isEmpty() && !engine().isObjectInCategory(location, "line"))
            objects_[path]["Location"].clear();
    }
}

// Swaps the line with its neighbour in the whole legend, which may belong to another series, and
// writes all lines as the name pairs that getLinePaths() reads. The order is a value of the chart,
// so stepHistory() doesn't touch it.
void ChartSeriesPanel::moveLine(int direction) {
    QStringList paths = getLinePaths(), order;
    const qsizetype from = paths.indexOf(line_.path), to = from + direction;
    if (from < 0 || to < 0 || to >= paths.size())
        return;
    paths.swapItemsAt(from, to);
    for (const QString& path : paths)
        order << getNameFromPath(seriesOf(path)) << getNameFromPath(path);
    chart_.set(orderParameter, order.join(','));
}

bool ChartSeriesPanel::stepHistory(bool isUndo) {
    auto &from = isUndo ? undo_ : redo_, &to = isUndo ? redo_ : undo_;
    if (from.empty())
        return false;
    // The present state goes onto the other stack and the snapshot takes its place. As a snapshot
    // is the whole map, values edited since then go back as well, and return with the opposite
    // step. No signal is emitted; the caller learns from the result that something changed.
    to.push_back(std::exchange(objects_, from.back()));
    from.pop_back();
    showItems();
    return true;
}

void ChartSeriesPanel::clearHistory() {
    undo_.clear();
    redo_.clear();
}
