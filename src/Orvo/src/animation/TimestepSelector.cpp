/*
 * Shows the timesteps of a case in a tree view and turns what the user does with them into action
 * strings for the engine. setCase reads a TimestepTable, showRows puts it into the model, and the
 * selection is read back from the model when something is loaded or removed. Two tables are kept:
 * table_ has what the engine reported, while the model may have a preview of edited blade-row
 * options. Rows of the view therefore index the model's table, and the loaded step is looked up in
 * table_. Blade-row options and actions exist only in the full style.
 */
#include "Orvo/src/animation/TimestepSelector.h"

#include "Orvo/src/animation/BladeRowOptions.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QTreeView>

namespace column {
// The order is that of the columns and of the titles in headerData. The last entry gives
// columnCount, so a new column goes before it and needs a title at the same place.
enum { configuration, number, step, solverStep, time, type, phase, crankAngle, count };
}

class TimestepModel : public QAbstractTableModel {
  public:
    using QAbstractTableModel::QAbstractTableModel;

    const TimestepTable& table() const { return table_; }
    // The reset drops the view's selection and current row, so showRows selects a timestep again
    // afterwards.
    void setTable(const TimestepTable& table) {
        beginResetModel();
        table_ = table;
        endResetModel();
    }

    // A tree view also asks for the children of a row; 0 for a valid parent keeps the list flat.
    int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : int(table_.rows.size()); }
    int columnCount(const QModelIndex&) const override { return column::count; }

    QVariant headerData(int section, Qt::Orientation, int role) const override {
        static const char* const titles[] = {"Configuration", "#",    "Step",  "Solver Step",
                                             "Time [ %1 ]",   "Type", "Phase", "Crank Angle [ %1 ]"};
        if (role != Qt::DisplayRole)
            return {};
        QUserMsg title(titles[section]);
        if (section == column::time || section == column::crankAngle)
            title.arg(section == column::time ? table_.timeUnits : table_.angleUnits);
        return title.str();
    }

    QVariant data(const QModelIndex& index, int role) const override {
        if (role != Qt::DisplayRole)
            return {};
        const Timestep& row = table_.rows[index.row()];
        switch (index.column()) {
        case column::configuration:
            return row.configuration;
        case column::number:
            return QString::number(index.row() + 1);
        case column::step:
            return QString::number(row.step);
        case column::solverStep:
            return QString::number(row.solverStep);
        case column::time:
            return table_.write(&Timestep::time, index.row());
        case column::type:
            return describeType(row);
        case column::phase:
            return row.phase ? QString::number(*row.phase) : QString();
        default:
            return table_.write(&Timestep::crankAngle, index.row());
        }
    }

  private:
    static QString describeType(const Timestep& row) {
        // Indexed by Timestep::Type, so the order has to follow its values: 0 shows as Partial, 1
        // as Full.
        static const char* const types[] = {"Partial", "Full", "Steady-State"};
        // An added row shows its own type, such as Full (Added); the final one shows Full - Final
        // whatever its type is.
        if (row.isAdded)
            return QUserMsg("%1 (%2)").arg(translated(types[row.type])).arg(translated("Added"));
        return translated(row.isFinal ? "Full - Final" : types[row.type]);
    }

    TimestepTable table_;
};

TimestepSelector::TimestepSelector(QWidget* parent, Style style)
    : ZAQObjectWidget(parent), style_(style), model_(new TimestepModel(this)), list_(new QTreeView(this)),
      currentStep_(new QLabel(this)) {
    setHelpId("Timestep Selector");
    list_->setModel(model_);
    list_->setRootIsDecorated(false);
    list_->setUniformRowHeights(true);
    list_->setAllColumnsShowFocus(true);
    list_->setSelectionMode(style == full ? QAbstractItemView::ExtendedSelection : QAbstractItemView::SingleSelection);
    list_->header()->setResizeContentsPrecision(0); // the rows in sight
    list_->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    setFocusProxy(list_);
    connect(list_, &QTreeView::doubleClicked, this, &TimestepSelector::timestepChosen);

    auto* row = new QHBoxLayout;
    row->setSpacing(3);
    row->addWidget(list_, 1);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(currentStep_);
    layout->addLayout(row, 1);
    if (style == compact) {
        layout->setContentsMargins({});
    } else {
        row->addLayout(createActions());
        bladeRows_ = new BladeRowOptions(this);
        layout->addWidget(bladeRows_);
        // Each preview starts from the engine's table_, not from the rows on display, so
        // successive edits do not pile up.
        connect(bladeRows_, &BladeRowOptions::edited, this, [this] { showRows(bladeRows_->preview(table_)); });
        // setModel gives the view a new selection model, so this connection has to come after it.
        connect(list_->selectionModel(), &QItemSelectionModel::selectionChanged, this,
                &TimestepSelector::selectionChange);
    }
    // Comes last, since in the full style showRows uses bladeRows_ and the actions.
    showRows(table_);
}

QBoxLayout* TimestepSelector::createActions() {
    auto* buttons = new QVBoxLayout;
    // Puts an action into the list's context menu, in the order of the calls. Only one with an
    // icon also gets a button, so "Switch to" and the separators are in the menu alone.
    const auto add = [&](const char* text, const char* icon, const char* toolTip, auto run) {
        auto* action = new QAction(yol::getIcon(icon), translated(text), this);
        // The shortcut works only while the list has the focus, so Return and Delete keep their
        // meaning in other widgets, and selectors in several tabs do not compete for them.
        action->setShortcutContext(Qt::WidgetShortcut);
        connect(action, &QAction::triggered, this, run);
        list_->addAction(action);
        if (*icon) {
            action->setToolTip(translated(toolTip));
            auto* button = new QToolButton(this);
            button->setDefaultAction(action);
            button->setAutoRaise(true);
            buttons->addWidget(button);
        }
        return action;
    };
    const auto addSeparator = [&] { add("", "", "", [] {})->setSeparator(true); };
    switch_ = add("Switch to", "", "", [this] { Q_EMIT timestepChosen(); });
    switch_->setShortcuts({Qt::Key_Return, Qt::Key_Enter});
    addSeparator();
    add("Add timesteps...", "document-open", "Add timesteps", [this] { executeTimestepAddition(); });
    remove_ = add("Delete", "trash", "Delete selected timesteps", [this] { removeSelected(); });
    remove_->setShortcut(Qt::Key_Delete);
    addSeparator();
    animate_ =
        add("Animate...", "animation", "Animate timesteps", [] { mainWindow().run("showAnimation", "Timesteps"); });
    list_->setContextMenuPolicy(Qt::ActionsContextMenu);
    buttons->addStretch(1);
    return buttons;
}

// ---- From the engine

void TimestepSelector::setCase(const QString& caseName) {
    if (caseName != table_.caseName)
        table_ = TimestepTable::read({});
    const TimestepTable table = TimestepTable::read(caseName);
    // Edits of the user outlast an update: while there are any, the options are not read again and
    // a new table is shown as their preview.
    const bool isEdited = bladeRows_ && bladeRows_->isEdited();
    if (bladeRows_ && table.hasBladeRows && !isEdited)
        bladeRows_->read(caseName);
    // The exchange runs first, so table_ is up to date before showRows reads it. The second test
    // catches a preview that is still in the model when there are no edits any more, although the
    // engine's table is the same as before.
    if (std::exchange(table_, table) != table || (!isEdited && model_->table() != table))
        showRows(isEdited ? bladeRows_->preview(table) : table);
}

void TimestepSelector::doUpdateZAQ() {
    // A copy, since setCase overwrites table_ while its argument is still in scope.
    setCase(QString(table_.caseName));
}

void TimestepSelector::resetSelection() {
    if (bladeRows_ && table_.hasBladeRows)
        bladeRows_->read(getCase());
    // table_ still has the engine's rows, so a preview is undone without reading the table again.
    showRows(table_);
}

void TimestepSelector::showRows(const TimestepTable& table) {
    if (model_->table().rows != table.rows || model_->table().timeUnits != table.timeUnits)
        model_->setTable(table);
    else { // the list stays where the user has scrolled it to
        const int position = list_->verticalScrollBar()->value();
        model_->setTable(table);
        // The layout is made at once so that the scroll bar has its range again; a position beyond
        // the range would be cut.
        list_->doItemsLayout();
        list_->verticalScrollBar()->setValue(position);
    }
    const bool isFull = style_ == full;
    // A solver step below 0 counts as none; one row with 0 or more is enough to show the column.
    const bool hasSolverSteps =
        std::ranges::any_of(table.rows, [](const Timestep& row) { return row.solverStep >= 0; });
    list_->setColumnHidden(column::configuration, !isFull || !table.hasConfigurations);
    list_->setColumnHidden(column::number, !isFull);
    list_->setColumnHidden(column::solverStep, !isFull || !hasSolverSteps);
    list_->setColumnHidden(column::type, !isFull || table.hasBladeRows);
    list_->setColumnHidden(column::phase, !table.hasBladeRows);
    list_->setColumnHidden(column::crankAngle, !table.hasCrankAngles);
    list_->setHeaderHidden(table.caseName.isEmpty());
    selectTimestep(table.current);
    showCurrentStep();
    if (isFull) {
        bladeRows_->setVisible(table.hasBladeRows);
        animate_->setEnabled(table.rows.size() > 1);
        // A model reset clears the selection without a signal, and none follows if no row is
        // selected afterwards, so the actions are brought up to date here.
        selectionChange();
    }
}

void TimestepSelector::showCurrentStep() {
    QString step = translated(style_ == full ? "Not Available" : "N/A");
    // Taken from table_, so a preview in the list does not change which step is reported as
    // loaded.
    if (const int index = table_.currentIndex(); index >= 0) {
        const Timestep& row = table_.rows[index];
        step = QString::number(row.step) + (row.isFinal && style_ == full ? translated(" - Final") : QString());
    }
    currentStep_->setText(translated(style_ == full ? "Loaded Timestep: " : "Current Step: ") + step);
}

// ---- The selection

std::vector<Timestep> TimestepSelector::selectedRows() const {
    // The selection may consist of several ranges in no particular order. The set sorts the rows
    // and keeps each once: ranges 5 to 6 and 2 to 2 give 2, 5, 6.
    std::set<int> selected;
    for (const QItemSelectionRange& range : list_->selectionModel()->selection())
        for (int row = range.top(); row <= range.bottom(); ++row)
            selected.insert(row);
    std::vector<Timestep> rows;
    for (const int row : selected)
        rows.push_back(model_->table().rows[row]);
    return rows;
}

std::optional<int> TimestepSelector::selectedTimestep() const {
    const std::vector<Timestep> rows = selectedRows();
    // Of several selected rows the topmost counts.
    return rows.empty() ? std::nullopt : std::optional(rows.front().step);
}

void TimestepSelector::selectTimestep(int step) {
    // Looked up in the model's table, as a preview may have other rows than table_. A step that is
    // not there gives row -1 and so an invalid index, which leaves nothing selected.
    const QModelIndex index = model_->index(model_->table().indexOf(step), column::step);
    list_->selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    // The current index is read when the timer fires, so after several calls in a row the last
    // choice is scrolled to. With this as context, nothing runs once the selector is destroyed.
    QTimer::singleShot(0, this, [this] { list_->scrollTo(list_->currentIndex()); }); // when it has its size
}

void TimestepSelector::selectionChange() {
    const std::vector<Timestep> rows = selectedRows();
    // Switching needs exactly one row, while a single added row among the selected ones is enough
    // for deletion.
    switch_->setEnabled(rows.size() == 1);
    remove_->setEnabled(std::ranges::any_of(rows, &Timestep::isAdded));
}

// ---- To the engine

bool TimestepSelector::isReadyToApply() {
    // Options that the user has not changed are not checked, so they cannot block loading.
    const QString problem = bladeRows_ && bladeRows_->isEdited() ? bladeRows_->describeProblem() : QString();
    if (!problem.isEmpty())
        MessageHandler::displayMessage(problem, QMessageBox::Critical, QUserMsg("Error"));
    return problem.isEmpty();
}

bool TimestepSelector::hasOtherSelection() const {
    const std::optional<int> step = selectedTimestep();
    // Edited options count as a change of their own, even when no row is selected or the loaded
    // one still is.
    return (bladeRows_ && bladeRows_->isEdited()) || (step && table_.indexOf(*step) != table_.currentIndex());
}

QString TimestepSelector::takeOptionsZAQ() {
    return bladeRows_ && bladeRows_->isEdited() ? bladeRows_->takeZAQ() : QString();
}

void TimestepSelector::loadSelectedTimestep() {
    if (!hasOtherSelection())
        return;
    // With edited options but no selected row, the final state is loaded. The options go in front
    // of the load in the same string.
    const QString load = makeTimestepZAQ(getCase(), selectedTimestep().value_or(TimestepTable::finalState));
    sendZAQ(takeOptionsZAQ() + load);
}

void TimestepSelector::executeTimestepAddition() {
    FileSelectionDialog dialog(this);
    QString actions;
    // One action for each file, all sent together. The range of the loop is evaluated first, so
    // the dialog has been answered when its setting for duplicates is read.
    for (const QString& file : dialog.getMultiFileNames("Load Timesteps"))
        actions += yol::QStringActionBuilder("addtimestep")
                       .addParam("filename", file)
                       .addParam("case", getCase())
                       .addParam("ignoreduplicates", dialog.isIgnoreDuplicates() ? "true" : "false")
                       .getZAQ();
    sendZAQ(actions);
}

void TimestepSelector::removeSelected() {
    QString actions;
    // Rows that are not added are passed over, so a mixed selection loses just its added ones.
    for (const Timestep& row : selectedRows())
        if (row.isAdded)
            actions += yol::QStringActionBuilder("removetimestep")
                           .addParam("timestep", QString::number(row.step))
                           .addParam("case", getCase())
                           .getZAQ();
    sendZAQ(actions);
}

std::optional<int> chooseTimestep(QWidget* parent, const QString& caseName, int step) {
    DialogWindow dialog(parent, QUserMsg("Case Timestep Selector"));
    auto* selector = new TimestepSelector(&dialog, TimestepSelector::compact);
    dialog.setWidget(selector);
    dialog.setCharHeight(30);
    selector->setCase(caseName);
    // Has to follow setCase, which selects the loaded step itself and would override this choice.
    selector->selectTimestep(step);
    QObject::connect(selector, &TimestepSelector::timestepChosen, &dialog, &DialogWindow::accept);
    // Accepting with no row selected gives nothing, too.
    return yol::gui::runModal(dialog) == QDialog::Accepted ? selector->selectedTimestep() : std::nullopt;
}
