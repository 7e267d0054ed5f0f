/*
 * Mirrors one table object of the engine in a grid: cells_ holds the input and look of the cells,
 * the grid items show their values. Loading and changing take the same path: place() puts the
 * input into the grid, mergeBlocks() renews the spans and showValues() asks the engine for the
 * results. Typing comes from the top line, noted in typedFor_, or from cellEditor_, and both end
 * in setInput() and change(). A merged block is addressed by its anchor, the top left cell. Errors
 * gather in untold_ until a timer finds the user and the engine at rest.
 */
#include "Orvo/src/reports/FreeFormatTable.h"

#include "Orvo/src/reports/FreeFormatLineEdit.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QStyledItemDelegate>

namespace {

constexpr int rowsAtFirst = 200, charactersInAColumn = 18;
// Counted in turns, as what is typed while the window is busy comes after it: that time is one turn.
constexpr int turnsOfPause = 10, turnMilliseconds = 50;

CellPosition positionOf(const QModelIndex& index) {
    return {index.row(), index.column()};
}

// Black on white is the look of paper; on the screen it stands for the colours of the theme.
void setColours(QTableWidgetItem& item, const QColor& background, const QColor& text) {
    // Both colours must match: for red on white the two are set explicitly, so the text keeps its
    // white background in a dark theme too.
    const bool isPlain = background == Qt::white && text == Qt::black;
    item.setData(Qt::BackgroundRole, isPlain ? QVariant() : QBrush(background));
    item.setData(Qt::ForegroundRole, isPlain ? QVariant() : QBrush(text));
}

// Of several each has a line, and the rest in the tool tip of its cell.
void tellErrors(const std::map<CellPosition, QString>& errors) {
    constexpr int lineLength = 76;
    QStringList lines;
    for (const auto& [position, problem] : errors) {
        lines << position.name() + ":  " + problem;
        // A single error is shown at full length. Of several, a line of 90 characters becomes its
        // first 76 and " ...".
        if (errors.size() > 1 && lines.back().size() > lineLength)
            lines.back() = lines.back().first(lineLength) + " ...";
    }
    MessageHandler::displayMessage(
        QUserMsg("The following errors occurred during evaluation of the table:\n%1").arg(lines.join('\n')),
        QMessageBox::Critical, QUserMsg("Warning"));
}

} // namespace

// Edits the input of a cell, not what it shows.
class FreeFormatTable::Delegate : public QStyledItemDelegate {
  public:
    explicit Delegate(FreeFormatTable& table) : QStyledItemDelegate(&table), table_(table) {}

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem&, const QModelIndex& index) const override {
        auto* editor = new FreeFormatLineEdit(parent);
        editor->setFrame(false);
        editor->setText(table_.cellAt(table_.anchorOf(positionOf(index))).input);
        // Keeps the top line in step with the typing in the cell. setText() does not emit
        // textEdited, so typedFor_ stays unset and the top line does not commit the same text a
        // second time.
        connect(editor, &QLineEdit::textChanged, &table_.topLine_, &QLineEdit::setText);
        return table_.cellEditor_ = editor;
    }
    void setEditorData(QWidget*, const QModelIndex&) const override {} // a new value must not replace the typing
    void setModelData(QWidget* editor, QAbstractItemModel*, const QModelIndex& index) const override {
        table_.setInput(table_.anchorOf(positionOf(index)), static_cast<QLineEdit*>(editor)->text());
    }

  private:
    bool eventFilter(QObject* editor, QEvent* event) override {
        // The base class would commit and close the editor on this loss of focus, just as its
        // context menu opens. Returning false still lets the editor itself have the event.
        const bool isForMenu =
            event->type() == QEvent::FocusOut && static_cast<QFocusEvent*>(event)->reason() == Qt::PopupFocusReason;
        return !isForMenu && QStyledItemDelegate::eventFilter(editor, event);
    }

    FreeFormatTable& table_;
};

FreeFormatTable::FreeFormatTable(FreeFormatLineEdit& topLine, QLabel& cellName)
    : QTableWidget(rowsAtFirst, CellPosition::columns), topLine_(topLine), cellName_(cellName) {
    QStringList letters;
    for (char letter = 'A'; letter <= 'Z'; ++letter)
        letters << QChar(letter);
    setHorizontalHeaderLabels(letters);
    fitSectionsToFont();
    setSelectionMode(ContiguousSelection);
    setWordWrap(false);
    setItemDelegate(new Delegate(*this));
    pause_.setInterval(turnMilliseconds);
    // Errors are told after ten calm turns of 50 ms in a row, half a second. An open cell editor,
    // uncommitted typing in the top line or an unsettled engine sets the count back to 0, as do a
    // key press, a new current cell and new values.
    pause_.callOnTimeout([this] {
        if (cellEditor_ || typedFor_ || !engine().isSettled())
            calmTurns_ = 0;
        else if (++calmTurns_ == turnsOfPause) {
            // The timer is stopped and untold_ emptied before the message opens, so the same
            // errors are not told again while it is up.
            pause_.stop();
            if (!untold_.empty())
                tellErrors(std::exchange(untold_, {}));
        }
    });
    connect(this, &QTableWidget::currentCellChanged, this, [this] { calmTurns_ = 0; });

    // textEdited comes from the user's typing, not from setText(). The cell is noted now, because
    // the current cell may be another one by the time the text is committed.
    connect(&topLine, &QLineEdit::textEdited, this, [this] {
        if (currentIndex().isValid())
            typedFor_ = anchorOf(positionOf(currentIndex()));
    });
    connect(&topLine, &FreeFormatLineEdit::left, this, &FreeFormatTable::commitTopLine);
    connect(&topLine, &QLineEdit::returnPressed, this, [this] {
        commitTopLine();
        moveDown();
    });
}

// ---- The engine's table

void FreeFormatTable::loadTableObject(const QString& path) {
    const bool isOther = path != path_;
    if (isOther) {
        reset(); // closes the editor in the cell
        // Must precede the changes of the current cell below: currentChanged() commits what
        // typedFor_ points to, which would happen in the middle of the switch.
        typedFor_.reset();
        cells_.clear();
        setRowCount(0);
        setRowCount(rowsAtFirst);
        for (int column = 0; column < columnCount(); ++column)
            setColumnWidth(column, horizontalHeader()->defaultSectionSize());
        path_ = path;
        setEditTriggers(isGenerated() ? NoEditTriggers : DoubleClicked | EditKeyPressed | AnyKeyPressed);
        topLine_.setReadOnly(isGenerated());
        setCurrentCell(0, 0);
    }
    Cells stored;
    if (!path.isEmpty())
        for (const auto& [name, text] : engine().getObjectParamsByPath(path + "/TABLE CELLS", engine().storedUnits))
            if (const auto position = CellPosition::fromName(name); position && !text.isEmpty())
                stored[*position] = TableCellData::fromStateText(text);
    // A cell that is in the grid but no longer in the engine gets an empty entry, which lets
    // place() take it out. Entries already read are left as they are.
    for (const auto& [position, cell] : cells_)
        stored.try_emplace(position);
    // Wrapping applies to the whole grid: one wrapped cell turns it on, and change() writes the
    // grid's setting into the cells it sends.
    setWordWrap(std::ranges::any_of(stored, [](const auto& entry) { return entry.second.wraps; }));
    for (const auto& [position, cell] : stored)
        place(position, cell);
    mergeBlocks();
    if (!cells_.empty())
        showValues({}, isOther);
    // Done after the values are in, as they decide the width. A refresh of the same table skips
    // this and leaves the widths alone.
    if (isOther)
        for (int column = 0; column < columnCount(); ++column)
            widenColumn(column);
    showCurrentInput();
}

TableCellData FreeFormatTable::cellAt(CellPosition position) const {
    const auto found = cells_.find(position);
    return found == cells_.end() ? TableCellData() : found->second;
}

void FreeFormatTable::change(const Cells& changes, bool tellsErrors) {
    if (path_.isEmpty() || changes.empty())
        return;
    ParamMap texts;
    QStringList names;
    for (auto [position, cell] : changes) {
        cell.wraps = wordWrap();
        place(position, cell);
        texts[position.name()] = cell.stateText();
        names << position.name();
    }
    mergeBlocks();
    showCurrentInput();
    // The new inputs must reach the engine before showValues() asks for the values of these same
    // cells.
    engine().sendZAQWithoutUpdate(EngineInterface::makeZAQ({{path_ + "/TABLE CELLS", texts}}));
    showValues(names, tellsErrors);
    std::set<int> columns;
    for (const auto& [position, cell] : changes)
        columns.insert(position.column);
    for (const int column : columns)
        widenColumn(column);
}

// So that values show their units; a long text must not push all else out of sight.
void FreeFormatTable::widenColumn(int column) {
    // A column grows but does not shrink. With a default of 100, a text that needs 350 widens it
    // to 200, or to 350 in a generated table; a column already at 300 stays there.
    const int widest = isGenerated() ? INT_MAX : 2 * horizontalHeader()->defaultSectionSize();
    setColumnWidth(column, std::max(columnWidth(column), std::min(sizeHintForColumn(column), widest)));
}

QFont FreeFormatTable::fontOf(const TableCellData& cell) const {
    QFont look = font();
    look.setBold(cell.bold);
    look.setItalic(cell.italic);
    look.setUnderline(cell.underline);
    // A step is two points: from a base of 10, step 2 gives 14, and step -5 would give 0 and is
    // raised to 1.
    look.setPointSize(std::max(look.pointSize() + 2 * cell.fontStep, 1));
    return look;
}

// Columns that the user or their contents have widened keep their proportion.
void FreeFormatTable::fitSectionsToFont() {
    const int before = horizontalHeader()->defaultSectionSize();
    const int now = charactersInAColumn * fontMetrics().averageCharWidth();
    // The widths are read first, as setDefaultSectionSize() resizes the columns. If the default
    // goes from 100 to 120, a column widened to 150 gets 150 * 120 / 100 = 180.
    std::vector<int> widths;
    for (int column = 0; column < columnCount(); ++column)
        widths.push_back(columnWidth(column) * now / before);
    horizontalHeader()->setDefaultSectionSize(now);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 6);
    for (int column = 0; column < columnCount(); ++column)
        setColumnWidth(column, widths[column]);
}

void FreeFormatTable::changeEvent(QEvent* event) {
    QTableWidget::changeEvent(event);
    if (event->type() != QEvent::FontChange)
        return;
    fitSectionsToFont();
    // The items carry fonts of their own, derived from the table's, so they do not follow it by
    // themselves. Rows with wrapped or enlarged text need their height again, since
    // fitSectionsToFont() has set rows for a single line.
    for (const auto& [position, cell] : cells_) {
        item(position.row, position.column)->setFont(fontOf(cell));
        if (wordWrap() || cell.fontStep > 0)
            setRowHeight(position.row, std::max(rowHeight(position.row), sizeHintForRow(position.row)));
    }
    for (int column = 0; column < columnCount(); ++column)
        widenColumn(column);
}

// The cell shows its input until its value is known.
void FreeFormatTable::place(CellPosition position, const TableCellData& cell) {
    // Keeps cells_ and the grid in step: a cell in cells_ has an item, which showValues() and
    // changeEvent() use without a test for null. takeItem() gives up ownership, hence the delete.
    if (cell.isBlank()) {
        cells_.erase(position);
        delete takeItem(position.row, position.column);
        return;
    }
    cells_[position] = cell;
    // Leaves a free row below the cell or block: row 199 with a height of 1 needs 201 rows. At
    // mostRows the growth ends.
    const int rowsNeeded = std::min(position.row + cell.span.height() + 1, CellPosition::mostRows);
    setRowCount(std::max(rowCount(), rowsNeeded));
    // A fresh item drops the tool tip and colours of an earlier error; showValues() does not clear
    // the tool tip when a value is good again.
    auto* shown = new QTableWidgetItem(cell.input);
    shown->setFont(fontOf(cell));
    shown->setTextAlignment(cell.alignment | Qt::AlignVCenter);
    setItem(position.row, position.column, shown);
}

void FreeFormatTable::mergeBlocks() {
    // Rebuilt from nothing, as a change may have moved or dissolved a block. A cell whose span is
    // no longer 1 lies in a block set earlier in the loop and is skipped, since spans must not
    // overlap. The width is cut at the edge: with 26 columns, a block 5 wide from column 24 gets
    // 2.
    clearSpans();
    for (const auto& [position, cell] : cells_)
        if (const auto [row, column] = position; cell.isMerged() && rowSpan(row, column) * columnSpan(row, column) == 1)
            setSpan(row, column, cell.span.height(), std::min(cell.span.width(), columnCount() - column));
}

void FreeFormatTable::showValues(const QStringList& names, bool tellsErrors) {
    std::set<int> tallRows;
    const QString answer = engine().sendQuery("table values, " + (QStringList{path_} + names).join(','));
    for (const QString& line : answer.split('\n', Qt::SkipEmptyParts)) {
        // A line holds the cell's name, its value and its problem. fields.value() gives an empty
        // text for a field that is absent, so a line without a third field counts as free of
        // errors.
        const QStringList fields = line.split('\t');
        const auto position = CellPosition::fromName(fields[0]);
        if (!position || !cells_.contains(*position))
            continue;
        const TableCellData& cell = cells_[*position];
        QTableWidgetItem& shown = *item(position->row, position->column);
        const QString problem = QStringUtils::getStringFromSafeZAQ(fields.value(2));
        // The new answer replaces an error not yet told, so one corrected in the meantime is not
        // reported.
        untold_.erase(*position);
        if (problem.isEmpty()) {
            shown.setText(QStringUtils::getStringFromSafeZAQ(fields.value(1)));
            setColours(shown, cell.background, cell.textColour);
        } else {
            shown.setToolTip("<p>" + problem.toHtmlEscaped());
            setColours(shown, QColor(Qt::red).lighter(150), Qt::white);
            if (tellsErrors)
                untold_[*position] = problem;
        }
        if (wordWrap() || cell.fontStep > 0)
            tallRows.insert(position->row);
    }
    for (const int row : tallRows)
        setRowHeight(row, std::max(rowHeight(row), sizeHintForRow(row)));
    calmTurns_ = 0;
    if (!untold_.empty())
        pause_.start();
}

// ---- Typing

FreeFormatLineEdit& FreeFormatTable::activeEditor() const {
    return cellEditor_ ? *cellEditor_ : topLine_;
}

void FreeFormatTable::setInput(CellPosition position, const QString& input) {
    TableCellData cell = cellAt(position);
    if (cell.input == input.trimmed())
        return;
    // A format equal to the one the old input calls for counts as automatic and follows the new
    // input; this must be tested before the input is replaced.
    if (cell.numberFormat == TableCellData::formatFor(cell.input)) // else the user has chosen it
        cell.numberFormat = TableCellData::formatFor(input.trimmed());
    cell.input = input.trimmed();
    change({{position, cell}}, true);
}

void FreeFormatTable::commitTopLine() {
    // typedFor_ is cleared before setInput(): showCurrentInput(), called from change(), returns
    // while it is set, and a nested commit must find nothing left to do.
    if (const auto position = std::exchange(typedFor_, {}))
        setInput(*position, topLine_.text());
}

void FreeFormatTable::commitTyping() {
    commitTopLine();
    if (cellEditor_)
        commitData(cellEditor_);
    if (cellEditor_)
        closeEditor(cellEditor_, QAbstractItemDelegate::NoHint);
}

void FreeFormatTable::showCurrentInput() {
    if (!currentIndex().isValid() || typedFor_ || cellEditor_)
        return;
    const CellPosition current = anchorOf(positionOf(currentIndex()));
    cellName_.setText(current.name());
    topLine_.setText(cellAt(current).input);
}

// Gives a cell outside a merged block back unchanged. QRect takes the column as x and the row as
// y: a block at row 1, column 1, 2 wide and 3 high, covers rows 1 to 3 and columns 1 to 2, so row
// 3, column 2 leads to row 1, column 1.
CellPosition FreeFormatTable::anchorOf(CellPosition position) const {
    const auto covers = [position](const auto& entry) {
        const auto& [anchor, cell] = entry;
        return cell.isMerged() &&
               QRect(QPoint(anchor.column, anchor.row), cell.span).contains(position.column, position.row);
    };
    const auto block = std::ranges::find_if(cells_, covers);
    return block == cells_.end() ? position : block->first;
}

void FreeFormatTable::makeCurrent(CellPosition position) {
    const auto [row, column] = anchorOf(position);
    setCurrentCell(row, column, QItemSelectionModel::ClearAndSelect);
}

void FreeFormatTable::moveDown() {
    const CellPosition current = anchorOf(positionOf(currentIndex()));
    // From a block at row 4 with a height of 3 this is row 7, the first one below it.
    const int below = current.row + cellAt(current).span.height();
    if (below >= CellPosition::mostRows)
        return;
    setRowCount(std::max(rowCount(), below + 1));
    makeCurrent({below, currentColumn()});
}

QModelIndex FreeFormatTable::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    const QModelIndex next = QTableWidget::moveCursor(action, modifiers);
    if (!next.isValid())
        return next;
    const auto [row, column] = anchorOf(positionOf(next));
    return model()->index(row, column);
}

void FreeFormatTable::currentChanged(const QModelIndex& current, const QModelIndex& previous) {
    // Comes before showCurrentInput(), which would otherwise leave the old typing in the top line.
    commitTopLine();
    QTableWidget::currentChanged(current, previous);
    showCurrentInput();
}

void FreeFormatTable::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    // SubmitModelCache is the hint the delegate gives for Return; a loss of focus gives another.
    // It must be evaluated before the base class removes the editor, and counts only while the
    // edited cell is still current, so that a click elsewhere is not followed by a move down.
    const bool wasReturn = hint == QAbstractItemDelegate::SubmitModelCache && editor == cellEditor_ &&
                           indexWidget(currentIndex()) == editor;
    // Cleared before moveDown() and showCurrentInput(), as the top line is not refreshed while a
    // cell editor is noted.
    if (editor == cellEditor_)
        cellEditor_ = nullptr;
    QTableWidget::closeEditor(editor, hint);
    if (wasReturn)
        moveDown();
    showCurrentInput();
}

void FreeFormatTable::keyPressEvent(QKeyEvent* event) {
    const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    calmTurns_ = 0;
    if (!cellEditor_ && event->key() == Qt::Key_Delete)
        deleteSelection();
    else if (!cellEditor_ && isReturn)
        moveDown();
    else
        QTableWidget::keyPressEvent(event);
}
