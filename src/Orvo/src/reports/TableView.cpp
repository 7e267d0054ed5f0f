/*
 * Shows one table for editing and keeps what is on screen in step with the engine. The path of the
 * open table decides what is shown: editTable sets it, and the title, the default case, the cells
 * and the insert menus follow from it. The tools act on the cell widget, after text that is still
 * being typed has been committed. Updates from the engine arrive through updatePanels, which works
 * while the page is visible and otherwise leaves a mark that showEvent picks up.
 */
#include "Orvo/src/reports/TableView.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/files/FileSelectionDialog.h"
#include "Orvo/src/reports/FreeFormatLineEdit.h"
#include "Orvo/src/reports/FreeFormatTable.h"
#include "Orvo/src/reports/TextTools.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include <QToolBar>

namespace {
// The parameter of a table that keeps the case chosen on this page. An empty value means that the
// user has chosen none, see findCaseOfTable.
const QString defaultCase = "Table Default Case Name";
}

// The table takes the line edit and the cell label by reference, so both have to be declared, and
// with that initialised, before it.
TableView::TableView()
    : ObjectWorkspace(nullptr, "Table View"), title_(new QLabel), cellName_(new QLabel("A1")),
      topLine_(new FreeFormatLineEdit),
      case_(
          new CaseParamWgt(nullptr, defaultCase, {.followComparison = true, .difference = true, .keepsMissing = true})),
      table_(new FreeFormatTable(*topLine_, *cellName_)), editor_(new QWidget), insertMenus_(createInsertMenus()) {
    title_->setTextFormat(Qt::RichText);
    title_->setMargin(5);
    cellName_->setAlignment(Qt::AlignCenter);
    cellName_->setMinimumWidth(8 * fontMetrics().averageCharWidth());
    case_->setLabel(QUserMsg("Default Case"));
    // The path is read when the signal comes and not when it is connected, so the choice goes to
    // the table that is open by then.
    connect(case_, &ParamWgt::stateChanged, this, [this](const QString& name) {
        engine().setParameters({{path_, {{defaultCase, name}}}});
    });

    auto* line = new QHBoxLayout;
    line->addWidget(cellName_);
    // The cell name keeps its own width; the line and the case list share the rest three to two.
    line->addWidget(topLine_, 3);
    line->addWidget(case_, 2);
    auto* column = new QVBoxLayout(editor_);
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(line);
    column->addWidget(table_);
    for (QWidget* part : std::initializer_list<QWidget*>{createTools(), insertMenus_, title_, editor_})
        addToLayout(part);
    // Starts closed: without a path the editor and the insert menus are disabled, and the title
    // asks for a table.
    editTable({});
}

QToolBar* TableView::createTools() {
    using Table = FreeFormatTable;
    // Makes a function without parameters out of a member function of the table and its fixed
    // arguments. The typing is committed first, so that a tool such as Cut finds the new content
    // in the cell. The arguments are captured by value, because the tools run long after this
    // function has returned.
    const auto onCells = [this](auto operation, auto... arguments) {
        return [=, this] {
            table_->commitTyping();
            std::invoke(operation, table_, arguments...);
        };
    };
    return makeToolBar(this, "Table Viewer Tools",
                       {{"New Table", "new", [this] { askForNewItem(this, QUserMsg("New Table"), "Table"); }},
                        {"Open Table", "document-open", [this] { loadTable(); }},
                        {"Save Table", "document-save", [this] { saveTable(); }},
                        {},
                        {"Cut", "edit-cut", onCells(&Table::cutSelection), QKeySequence::Cut},
                        {"Copy", "edit-copy", onCells(&Table::copySelection), QKeySequence::Copy},
                        {"Paste", "edit-paste", onCells(&Table::pasteSelection), QKeySequence::Paste},
                        {},
                        {"Bold Text", "format-text-bold", onCells(&Table::toggle, &TableCellData::bold)},
                        {"Italics Text", "format-text-italic", onCells(&Table::toggle, &TableCellData::italic)},
                        {"Underline Text", "format-text-underline", onCells(&Table::toggle, &TableCellData::underline)},
                        {},
                        {"Left Justify", "format-justify-left", onCells(&Table::justify, Qt::AlignLeft)},
                        {"Center", "format-justify-center", onCells(&Table::justify, Qt::AlignHCenter)},
                        {"Right Justify", "format-justify-right", onCells(&Table::justify, Qt::AlignRight)},
                        {},
                        {"Wrap Text", "text-wrap", onCells(&Table::toggleTextWrapping)},
                        {"Number Formatting", "format-precision-more", onCells(&Table::numberFormatting)},
                        {},
                        {"Enlarge Font Size", "format-font-size-more", onCells(&Table::changeFontSize, 1)},
                        {"Shrink Font Size", "format-font-size-less", onCells(&Table::changeFontSize, -1)},
                        {},
                        {"Set Background Color", "format-fill-color", onCells(&Table::setBackgroundColour)},
                        {"Set Text Color", "format-text-color", onCells(&Table::setTextColour)},
                        {},
                        {"Merge Cells", "edit-table-cell-merge", onCells(&Table::mergeCells)},
                        {"Unmerge Cells", "edit-table-cell-split", onCells(&Table::unmergeCells)}});
}

// Gives an entry of cellMenus a flat button with a popup menu. The page registers itself as the
// editor when such a menu is about to show, so that the chosen text comes to insertText.
QToolBar* TableView::createInsertMenus() {
    auto* bar = new QToolBar(QUserMsg("Shortcut Menus"));
    auto* label = new QLabel(QUserMsg("Insert").str() + ":");
    label->setMargin(3);
    bar->addWidget(label);
    for (const CellMenu& entry : cellMenus) {
        auto* button = new QPushButton(yol::getIcon(entry.icon), QUserMsg(entry.text));
        button->setFlat(true);
        button->setFocusPolicy(Qt::NoFocus); // the typing goes on
        bar->addWidget(button);
        // Has to come before the connections below, which need the menu that the button gets here.
        expressionPopups().assocPopupToButton(entry.type, button);
        connect(button->menu(), &QMenu::aboutToShow, this, [this] { expressionPopups().registerEditor(this); });
        // The queued call lets the choice arrive while this page is still registered;
        // unregistering at once would leave it without a receiver.
        connect( // a menu hides before it tells what was chosen
            button->menu(), &QMenu::aboutToHide, this, [] { expressionPopups().unregisterLastEditor(); },
            Qt::QueuedConnection);
    }
    return bar;
}

// The table names its active editor at the time of the call, so nothing has to be remembered
// between opening a menu and choosing from it.
void TableView::insertText(const QString& text, int cursorOffset) {
    table_->activeEditor().insertText(text, cursorOffset);
}

void TableView::takeFocus() {
    table_->activeEditor().takeFocus();
}

void TableView::startTyping() {
    table_->setFocus();
}

void TableView::commitTyping() {
    table_->commitTyping();
}

void TableView::editTable(const QString& path) {
    // The typing belongs to the table that is still loaded, so it is committed before another
    // takes its place. An empty path closes the page, as when updatePanels finds the last table
    // gone, and then nothing is written.
    if (!path.isEmpty())
        commitTyping();
    path_ = path;
    // The steps below load everything afresh, which makes up for an update missed while the page
    // was hidden.
    isStale_ = false;
    // The label shows rich text, so a name such as "a<b" has to be escaped or part of it would be
    // read as a tag.
    title_->setText(path.isEmpty() ? QUserMsg("Create a new table, or select an existing table to edit.").str()
                                   : "<b>" + QStringUtils::getNameFromPath(path).toHtmlEscaped() + "</b>");
    editor_->setEnabled(!path.isEmpty());
    followDefaultCase();
    table_->loadTableObject(path);
    // Asked after loading, because the answer has to be about the new table. A generated one gets
    // no insert menus.
    insertMenus_->setEnabled(!path.isEmpty() && !table_->isGenerated());
}

// That which the user has chosen here, or that the table was made with, or the active one.
static QString findCaseOfTable(const QString& path) {
    if (const QString chosen = engine().getObjectParamValueByPath(path, defaultCase); !chosen.isEmpty())
        return chosen;
    // Takes what stands before the first comma: "Case a, Case b" gives "Case a".
    const QString own = engine().getObjectParamValueByPath(path, "Default Case Name").section(',', 0, 0).trimmed();
    // The case that the table was made with may have been unloaded since; then the active one
    // stands in for it.
    return std::ranges::count(loadedCaseNames(), own) > 0
               ? own
               : engine().getObjectParamValueByPath(paths::dataReader, "Active Case Name");
}

// Among several cases expressions mean one. Whoever only looks changes nothing.
void TableView::followDefaultCase() {
    // An empty path ends here too, so a closed page shows no case list.
    if (!path_.startsWith("/TABLE:"))
        return case_->setShown(false);
    case_->setValue(findCaseOfTable(path_));
    case_->updateListFromZAQ();
    case_->setShown(case_->hasSeveralCases());
}

void TableView::updatePanels() {
    // While the page is hidden the update is just noted, which spares the evaluation of cells that
    // nobody sees.
    isStale_ = !isVisible();
    if (isStale_)
        return;
    if (path_.isEmpty() || !engine().doesObjectExist(path_)) {
        // The open table has been deleted, or none was open yet. The last one in the engine's list
        // is opened instead, or the page is closed if none is left. With no table open and none to
        // open, nothing is done.
        const QStringVector others = engine().getObjectPathsByType("TABLE");
        if (!path_.isEmpty() || !others.empty())
            editTable(others.empty() ? QString() : others.back());
        return;
    }
    // A table that still exists is loaded again in place. Unlike editTable this commits no typing
    // and leaves the title alone.
    followDefaultCase();
    table_->loadTableObject(path_);
}

void TableView::showEvent(QShowEvent* event) {
    ObjectWorkspace::showEvent(event);
    // Waits until the show event has been dealt with. Should the page be hidden again by then,
    // updatePanels notes the update once more.
    if (isStale_)
        QTimer::singleShot(0, this, &TableView::updatePanels);
}

// Cancelling gives an empty file name and loads nothing. The table name is asked for together with
// the file, but loadItem does not send it for a state file.
void TableView::loadTable() {
    FileSelectionDialog dialog(this);
    dialog.proposeUniqueTableName();
    if (const QString file = dialog.getFileName("Load Table"); !file.isEmpty())
        loadItem("TABLE", file, dialog.getTableName());
}

void TableView::saveTable() {
    if (path_.isEmpty())
        return;
    // The engine writes the file from what it holds itself, so the typing has to reach it first.
    commitTyping();
    FileSelectionDialog dialog(this);
    dialog.setTableExportSettings(path_);
    // Asks until the format suits the table or the user cancels. For a generated table "x.cst"
    // brings the message and then the dialog again, while "x.csv" is sent and ends the loop.
    for (QString file; !(file = dialog.getFileName("Save Table")).isEmpty();) {
        const QString format = itemFileFormat(file, dialog.selectedNameFilter());
        if (format != "STATE" || !table_->isGenerated()) {
            yol::QStringActionBuilder action("table");
            action.addParam("save", file).addParam("name", path_).addParam("format", format);
            // The export settings stand before the action in the text, so that they are in force
            // when it saves.
            return engine().sendZAQ(dialog.getTableExportSettingsZAQ(path_) + action.getZAQ());
        }
        MessageHandler::displayMessage(QUserMsg("The ZAQ State of automatically generated tables cannot be saved to "
                                                "files.\nChoose an alternate file type to save for this table."),
                                       QMessageBox::Critical, QUserMsg("Error"));
    }
}
