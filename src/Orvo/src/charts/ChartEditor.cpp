/*
 * Puts together the tabs in which a user edits a chart, and decides whether the edits may be
 * applied. The chart's own values are rows of the form, while series and lines live in one
 * ChartSeriesPanel, which the tabs, the undo actions and the checks share through series_.
 * isReadyToApply chains the checks; these ask the user, jump to the tab concerned and may refuse.
 * applyState adjusts the state that is handed on, and updateAction drops the undo history and
 * composes the action that refreshes time charts.
 */
#include "Orvo/src/charts/ChartEditor.h"

#include "Orvo/src/charts/ChartDialogs.h"
#include "Orvo/src/charts/ChartForms.h"
#include "Orvo/src/charts/ChartSeriesPanel.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/VariableParamWgt.h"

namespace {

// The order is that of the form.tab calls in the constructor, since these values serve as tab
// indices. A tab inserted there needs its place here too.
enum Tab { generalTab, seriesTab, xAxisTab, yAxisTab, lineTab };

// Names the parameter that tells a series where its data come from. A null problem means that
// nothing has to be filled in.
struct Source {
    QString parameter;
    const char* problem = nullptr; // when it is empty
};

// Goes by the type of the series first, then by the kind of chart. Monitor data need a file name
// only if their source is "File"; a time chart needs its expression or "Time Chart Location",
// another chart "Location".
Source neededSource(const ParamMap& series, bool overTime) {
    const QString type = series.value("Chart Series Type");
    if (type == "From File")
        return {"Chart Line Filename", "The data series filename is missing."};
    if (type == "From Monitor Data")
        return series.value("Monitor Data Source") == "File"
                   ? Source{"Monitor Data Filename", "The data series filename is missing."}
                   : Source();
    if (overTime && series.value("Time Chart Type") == "Expression")
        return {"Time Chart Expression", "The data series expression is missing."};
    return {overTime ? "Time Chart Location" : "Location", "The data series location is missing."};
}

// Positions of the buttons in askToMend, so the two orders must stay the same.
enum Answer { mends, applies, cancels };

int askToMend(const char* problem, const char* question, const char* mend) {
    return MessageHandler::ask(translated("Data Is Missing"), translated(problem) + "\n\n" + translated(question),
                               {translated(mend), translated("&Apply"), translated("Cancel")});
}

} // namespace

ChartEditor::ChartEditor(QWidget* parent, const QString& name)
    : ZAQObjectEditor(parent, name,
                      {.type = "CHART",
                       .initial = {{"Default Chart X Variable", "Chart Count"},
                                   {"Default Chart Y Variable", "Pressure"},
                                   {"Default Time Chart Variable", "Pressure"}}}) {
    const FormBuilder form(*this, "Chart Editor");
    addGeneralRows(form.tab("General"));
    const Row series = form.tab("Data Series", "Series").add<ChartSeriesPanel>({}, {}, getValues());
    // Has to be set before a rule or condition below runs, since these reach the panel through
    // series_.
    series_ = &series.as<ChartSeriesPanel>();
    series.rule([this](const Values&) { series_->showItems(); });
    connect(series_, &ParamWgt::stateChanged, this, [this] { setTouched(true); });
    connect(getForm().find("Chart Type"), &ParamWgt::stateChanged, series_, &ChartSeriesPanel::followChartType);
    // Asks the panel at each evaluation, so the axis rows follow the series that is chosen then.
    const Condition isMonitored{[this](const Values&) { return series_->isMonitorSeriesChosen(); }};
    addXAxisRows(form.tab("X Axis"), isMonitored);
    addYAxisRows(form.tab("Y Axis"), isMonitored);
    connect(getTabs(), &QTabWidget::currentChanged, &getForm(), &Form::update); // series are no rows of this form
    const Rows lines = form.tab("Line Display");
    lines.container().addWidgetToLayout(series_->getLinePage());
    lines.hidden("Chart Lines Order");
    addChartDisplayRows(form.tab("Chart Display", "Appearance"));
    addRefreshRow();
    // Some lines have variables of their own.
    for (const char* name : {"Default Chart X Variable", "Default Chart Y Variable", "Default Time Chart Variable"})
        static_cast<VariableParamWgt*>(getForm().find(name))->setRelatedObjects([this] {
            return series_->getLocations();
        });

    getExtraButton()->setText(translated("Export"));
    getExtraButton()->setToolTip(translated("Export the current Chart"));
    getExtraButton()->show();
    connect(getExtraButton(), &QPushButton::clicked, this, [this] { exportChart(this, getName()); });
    connect(getResetButton(), &QPushButton::clicked, series_, &ChartSeriesPanel::clearHistory);
}

void ChartEditor::addRefreshRow() {
    auto* row = new QWidget(this);
    (new QVBoxLayout(row))->setContentsMargins({});
    row->layout()->addWidget(refreshThis_ = new QCheckBox(translated("Refresh chart on Apply")));
    row->layout()->addWidget(refreshAll_ = new QCheckBox(translated("Refresh all charts on Apply")));
    refreshThis_->setChecked(true);
    // The disabled box keeps its tick, which counts again once the other one is cleared.
    connect(refreshAll_, &QCheckBox::toggled, refreshThis_, &QWidget::setDisabled);
    static_cast<QBoxLayout*>(layout())->insertWidget(2, row);
    // Hiding the row leaves the ticks as they are, which is why updateAction tests for a time
    // chart again.
    getForm().addRule([this, row] { row->setVisible(isTimeChart().holds(getValues())); });
}

// A hidden editor returns false, so that no step is taken back where the user can't see it. An
// action other than undo counts as redo.
bool ChartEditor::handleAction(Action action) {
    return isVisible() && series_->stepHistory(action == undo);
}

// Cuts the chart's own path off the front, so the path must begin with it: after a chart path of
// 14 characters the part starts at index 14. The panel finds series and lines by this remainder;
// an empty one means the chart itself.
void ChartEditor::setSubObjSelected(const QString& path) {
    const QString part = path.mid(getPath().size());
    const bool isLine = QStringUtils::getTypeFromPath(path) == "CHART LINE";
    if (part.isEmpty())
        return getTabs()->setCurrentIndex(generalTab);
    getTabs()->setCurrentIndex(isLine ? lineTab : seriesTab);
    isLine ? series_->selectLine(part) : series_->selectSeries(part);
}

// Gives a chart without series its first one. The history is cleared afterwards, so that Undo
// can't take this series away.
void ChartEditor::setDefaultGuiState() {
    if (series_->getSeriesPaths().isEmpty())
        series_->addSeries();
    series_->clearHistory();
}

// Evaluation stops at the first refusal, so the user deals with one problem at a time.
bool ChartEditor::isReadyToApply() {
    return ZAQObjectEditor::isReadyToApply() && areNamesDistinct() && areSeriesReady() && areDivisionsReady();
}

// Compares the names of the series, then those of the lines. Unnamed series are passed over, and
// without unapplied edits a duplicate is let through. With the names A, B, A the third insertion
// fails and the third series is selected.
bool ChartEditor::areNamesDistinct() {
    QStringSet names;
    for (const QString& path : series_->getSeriesPaths())
        if (const QString name = series_->valuesOf(path).value("Series Name");
            !name.isEmpty() && !names.insert(name).second && hasUnappliedEdits()) {
            MessageHandler::displayMessage(translated("The series name entered already exists."), QMessageBox::Warning,
                                           translated("Name Exists"));
            getTabs()->setCurrentIndex(seriesTab);
            series_->selectSeries(path, "Series Name");
            return false;
        }
    const QString line = hasUnappliedEdits() ? series_->findNamesakeLine() : QString();
    if (!line.isEmpty()) {
        MessageHandler::displayMessage(translated("The line name entered already exists."), QMessageBox::Warning,
                                       translated("Name Exists"));
        // The line found is relative to the chart, whereas setSubObjSelected expects a whole path
        // and cuts the front off again.
        setSubObjSelected(getPath() + line);
    }
    return line.isEmpty();
}

// True lets the apply go on. Create and Edit lead the user to the series and return false, so that
// the user applies again when done; Cancel returns false and changes nothing.
bool ChartEditor::areSeriesReady() {
    if (series_->getSeriesPaths().isEmpty()) {
        const int answer = askToMend("There are no data series yet defined.",
                                     "Would you like to create a series now or continue with apply?", "&Create");
        if (answer == mends) {
            getTabs()->setCurrentIndex(seriesTab);
            series_->addSeries();
        }
        return answer == applies;
    }
    for (const QString& path : series_->getSeriesPaths()) {
        const ParamMap values = series_->valuesOf(path);
        const Source source = neededSource(values, isTimeChart().holds(getValues()));
        // Blanks alone count as missing.
        if (!source.problem || !values.value(source.parameter).trimmed().isEmpty())
            continue;
        const int answer =
            askToMend(source.problem, "Would you like to edit the series now or continue with apply?", "&Edit");
        if (answer == mends) {
            getTabs()->setCurrentIndex(seriesTab);
            series_->selectSeries(path, source.parameter);
        }
        // Ends the loop at the first gap, so the answer Apply covers the series after it as well.
        return answer == applies;
    }
    return true;
}

// Compares the list with its sorted copy. "2 [cm], 5 [mm]" raises the question although 2 is below
// 5, because sorting by size gives "5 [mm], 2 [cm]".
bool ChartEditor::areDivisionsReady() {
    ParamWgt* row = getForm().find("Histogram Divisions");
    const QStringList divisions = QStringUtils::qStringToQStringList(row->getValue()),
                      sorted = sortDivisions(divisions);
    // The typed divisions play no part in other charts or beside automatic ones, so their order is
    // not questioned there.
    if (!isHistogram().holds(getValues()) || getValue("Histogram Automatic Divisions") == "Automatic" ||
        divisions == sorted)
        return true;
    if (MessageHandler::ask(translated("Categories Unsorted"),
                            translated("Histogram categories are not sorted. Would\nyou like to sort them now?"),
                            {translated("&Sort"), translated("&Cancel")}) == 0) {
        row->edit(sorted.join(','));
        return true;
    }
    getTabs()->setCurrentIndex(xAxisTab);
    row->setFocus();
    return false;
}

// From now on the report shows the lines that the user has seen here, also of cases that are new.
void ChartEditor::applyState(ParamCollection& state, QStringList& deletedPaths) {
    // Set before the base class receives the state, so that the change goes along with it.
    state[QString()]["Default Case Name"] = "";
    ZAQObjectEditor::applyState(state, deletedPaths);
}

void ChartEditor::updateAction() {
    series_->clearHistory();
    const bool refreshes = isTimeChart().holds(getValues()) && (refreshAll_->isChecked() || refreshThis_->isChecked());
    // With both boxes ticked, "all" wins.
    const QString which = refreshAll_->isChecked() ? "all" : getPath();
    // Set in either case, so that an empty action replaces one from an earlier call.
    setAction(refreshes ? yol::QStringActionBuilder("chart").addParam("refresh", which).getZAQ() : QString());
}
