// What the tool bar does to the selected cells.

#include "Orvo/src/reports/FreeFormatTable.h"
#include "Orvo/src/reports/TextTools.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "yol/GuiApplication/ColourChooser.h"
#include "yol/GuiApplication/DialogWindow.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/FormBuilder.h"

#include <QClipboard>

namespace {

using Cells = FreeFormatTable::Cells;

// In these ranges x is the column and y the row, so the column goes first, against the order in
// CellPosition.
bool contains(const QRect& range, CellPosition position) {
    return range.contains(position.column, position.row);
}

// Rows end with a line break, and tabs stand between their cells.
std::pair<Cells, QSize> textToRegion(QString text) {
    Cells cells;
    QSize size(0, 0);
    if (text.endsWith('\n'))
        text.chop(1);
    // size.height() doubles as the number of the current row. Blank texts get no entry but count
    // in the size, so that a paste empties the cells they fall on: "a\t\nb" has two cells and a
    // size of 2 by 2.
    for (const QString& line : text.split('\n')) {
        const QStringList values = line.split('\t');
        for (int column = 0; column < values.size(); ++column)
            if (const QString value = values[column].trimmed(); !value.isEmpty())
                cells[{size.height(), column}] = {.input = value, .numberFormat = TableCellData::formatFor(value)};
        size = {std::max(size.width(), static_cast<int>(values.size())), size.height() + 1};
    }
    return {cells, size};
}

// False when the user cancels. Of value and units, one is always shown.
bool runNumberFormatDialog(QWidget* parent, TableCellData& cell) {
    static constexpr int mostDigits = 30;
    DialogWindow dialog(parent, QUserMsg("Cell Formatting"));
    Form form;
    auto* panel = new ParamPanel;
    dialog.setWidget(panel);
    form.addPanel(panel);
    const Rows rows(form, *panel, {});
    rows.add<FloatFormatParamWgt>("Cell Format", "Precision", mostDigits)->setValue(cell.numberFormat);
    const Rows shown = rows.sideBySide();
    const auto addSwitch = [&shown](const QString& name, bool isOn, const QString& other) {
        shown.add<SimpleLogicalParamWgt>(name, name)
            .onEdit([name, other](const Values& values) {
                if (!values.isOn(name))
                    values.set(other, "On");
            })
            ->setValue(QStringUtils::stringFromBool(isOn));
    };
    addSwitch("Show Value", cell.showValue, "Show Units");
    addSwitch("Show Units", cell.showUnits, "Show Value");
    if (yol::gui::runModal(dialog) != QDialog::Accepted)
        return false;
    cell.numberFormat = rows.values()["Cell Format"];
    cell.showValue = rows.values().isOn("Show Value");
    cell.showUnits = rows.values().isOn("Show Units");
    return true;
}

} // namespace

// ---- The selection

QRect FreeFormatTable::selectionRange() const {
    // The bounding box of the selected parts: with A1 and C3 selected it runs from A1 to C3, and
    // the seven cells between count as selected too. Without a selection it stays empty.
    QRect range;
    for (const QTableWidgetSelectionRange& part : selectedRanges())
        range |= QRect(part.leftColumn(), part.topRow(), part.columnCount(), part.rowCount());
    return range;
}

Cells FreeFormatTable::selectedCells() const {
    Cells cells = cells_;
    std::erase_if(cells, [range = selectionRange()](const auto& entry) { return !contains(range, entry.first); });
    return cells;
}

// The changes that empty a range. A merged block that reaches into it from outside falls apart.
Cells FreeFormatTable::clearing(const QRect& range) const {
    Cells changes;
    // Only cells that exist need a change. With a 2 by 2 block at A1 and the range B2 to C3, A1
    // lies outside, so it keeps its contents and just its span goes back to 1 by 1.
    for (const auto& [position, cell] : cells_)
        if (contains(range, position))
            changes[position] = {};
        else if (range.intersects({QPoint(position.column, position.row), cell.span}))
            (changes[position] = cell).span = {1, 1};
    return changes;
}

// The edits work on copies, which then go through change together. Positions without a cell are
// left out, so no edit creates one.
void FreeFormatTable::changeSelected(const std::function<void(TableCellData&)>& edit) {
    Cells cells = selectedCells();
    for (auto& [position, cell] : cells)
        edit(cell);
    change(cells);
}

// The one from which switches and dialogs take their present value.
std::optional<TableCellData> FreeFormatTable::referenceCell() const {
    const Cells cells = selectedCells();
    return cells.empty() ? std::nullopt : std::optional(cells.begin()->second);
}

// ---- The clipboard

void FreeFormatTable::copySelection() {
    const QRect range = selectionRange();
    // The region keeps the size of the whole selection, while filled ends at the last cell that
    // exists. With A1 to C3 selected and only B2 in use, the text has two rows of two, but a paste
    // here clears 3 by 3.
    CellRegion region{{}, range.size(), {}};
    QSize filled(0, 0);
    for (const auto& [position, cell] : selectedCells()) {
        const CellPosition within{position.row - range.top(), position.column - range.left()};
        region.cells[within] = cell;
        filled = filled.expandedTo({within.column + 1, within.row + 1});
    }
    if (region.cells.empty())
        return;
    for (int row = 0; row < filled.height(); ++row) {
        QStringList texts;
        for (int column = 0; column < filled.width(); ++column) {
            // Other programs get the shown results, not the expressions. simplified turns breaks
            // and tabs inside a text into blanks, as they would otherwise read as new rows and
            // columns.
            const QTableWidgetItem* shown = item(range.top() + row, range.left() + column);
            texts << (shown ? shown->text().simplified() : QString());
        }
        region.text += texts.join('\t') + '\n';
    }
    copied_ = region;
    QApplication::clipboard()->setText(region.text);
}

void FreeFormatTable::cutSelection() {
    // The copy must come first, as the deletion removes the cells that it reads. In a generated
    // table only the copy happens.
    copySelection();
    deleteSelection();
}

void FreeFormatTable::deleteSelection() {
    if (!isGenerated())
        changeSelected([](TableCellData& cell) { cell = {}; });
}

// What was copied here keeps its expressions and formats.
void FreeFormatTable::pasteSelection() {
    const QRect selected = selectionRange();
    const QString text = QApplication::clipboard()->text();
    if (selected.isEmpty() || text.isEmpty() || isGenerated())
        return;
    // Owning the clipboard is not enough, since a copy made elsewhere in the program owns it too.
    // The text must match as well before copied_ may stand in for it.
    const bool isOwn = QApplication::clipboard()->ownsClipboard() && text == copied_.text;
    const auto [cells, size] = isOwn ? std::pair(copied_.cells, copied_.size) : textToRegion(text);
    // The whole target area is emptied first, then the pasted cells overwrite their entries. Only
    // the top left corner of the selection counts, not its size.
    Cells changes = clearing({selected.topLeft(), size});
    int lost = 0;
    for (auto [within, cell] : cells) {
        const CellPosition target{selected.top() + within.row, selected.left() + within.column};
        // The width is cut at the last column: a block three wide pasted at Y keeps two. The loop
        // has its own copy of each cell, so copied_ keeps the full width for the next paste.
        cell.span.setWidth(std::min(cell.span.width(), CellPosition::columns - target.column));
        if (target.isInTable())
            changes[target] = cell;
        else
            ++lost;
    }
    change(changes, true);
    if (lost > 0)
        MessageHandler::displayMessage(
            QUserMsg("The table ends at column Z. Cells that did not fit and were not pasted: %1").arg(lost),
            QMessageBox::Warning);
}

// ---- The look

void FreeFormatTable::toggle(bool TableCellData::*style) {
    // All cells get the opposite of the reference cell, not of their own state, so that a mixed
    // selection becomes uniform.
    if (const auto reference = referenceCell())
        changeSelected([style, isOn = !(*reference.*style)](TableCellData& cell) { cell.*style = isOn; });
}

void FreeFormatTable::justify(Qt::AlignmentFlag alignment) {
    changeSelected([alignment](TableCellData& cell) { cell.alignment = alignment; });
}

void FreeFormatTable::toggleTextWrapping() {
    if (!referenceCell())
        return;
    // Wrapping belongs to the whole grid, so all cells go through change again, not just the
    // selected ones.
    setWordWrap(!wordWrap());
    change(Cells(cells_));
}

void FreeFormatTable::numberFormatting() {
    if (auto format = referenceCell(); format && runNumberFormatDialog(this, *format))
        changeSelected([&format](TableCellData& cell) {
            cell.numberFormat = format->numberFormat;
            cell.showValue = format->showValue;
            cell.showUnits = format->showUnits;
        });
}

void FreeFormatTable::changeFontSize(int steps) {
    changeSelected([steps](TableCellData& cell) {
        cell.fontStep = std::clamp(cell.fontStep + steps, -cell.largestFontStep, cell.largestFontStep);
    });
}

// Empty cells get it too, but for those that a merged block covers.
void FreeFormatTable::setBackgroundColour() {
    const QRect range = selectionRange();
    if (range.isEmpty())
        return;
    const auto colour = chooseColour(this, cellAt({range.top(), range.left()}).background);
    if (!colour)
        return;
    Cells changes;
    // Qt gives the block's span for each position under it: one inside a 2 by 2 block yields 4 and
    // is skipped, while the anchor gets in because it is in cells_.
    for (int row = range.top(); row <= range.bottom(); ++row)
        for (int column = range.left(); column <= range.right(); ++column)
            if (cells_.contains({row, column}) || rowSpan(row, column) * columnSpan(row, column) == 1)
                (changes[{row, column}] = cellAt({row, column})).background = *colour;
    change(changes);
}

void FreeFormatTable::setTextColour() {
    const auto reference = referenceCell();
    if (const auto colour = reference ? chooseColour(this, reference->textColour) : std::nullopt)
        changeSelected([&colour](TableCellData& cell) { cell.textColour = *colour; });
}

// The block shows the first text that it finds, so that a heading typed into the middle stays.
void FreeFormatTable::mergeCells() {
    const QRect range = selectionRange();
    const CellPosition anchor{range.top(), range.left()};
    if (range.width() * range.height() < 2 || isGenerated())
        return;
    const Cells cells = selectedCells();
    const auto first = std::ranges::find_if(cells, [](const auto& entry) { return !entry.second.input.isEmpty(); });
    // clearing blanks the anchor too, so the anchor is written afterwards. If only B1 of A1 to B2
    // has a text, its cell moves to A1, format included, with a 2 by 2 span, and B1 is removed.
    // Further texts in the range are dropped.
    Cells changes = clearing(range);
    (changes[anchor] = first == cells.end() ? cellAt(anchor) : first->second).span = range.size();
    change(changes);
    makeCurrent(anchor);
}

void FreeFormatTable::unmergeCells() {
    // The span sits on the anchor, so resetting it there frees the covered positions. They come
    // back empty, as merging has removed their cells.
    changeSelected([](TableCellData& cell) { cell.span = {1, 1}; });
}
