/*
 * Plays whole sessions with tables: typing, merging, copying, undoing and saving, then comparing
 * what the grid shows with what the engine stores. The tests on Tables each start a user of their
 * own, and where they read the path in cells they have named their table T. The grid counts rows
 * and columns from 0, so C3 is its row 2 and column 2.
 */
#include "Orvo/src/reports/tests/ReportsUser.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QClipboard>
#include <QColorDialog>
#include <thread>

namespace {

const QString cells = "/TABLE:T/TABLE CELLS";

// The tool opens a modal dialog, and the colour is set on whichever modal widget is active then,
// so this works just for tools that open a QColorDialog.
void pickColour(User& user, const char* tool, const QColor& colour) {
    user.press(tool).perform(
        [colour] { qobject_cast<QColorDialog*>(QApplication::activeModalWidget())->setCurrentColor(colour); });
    user.press("OK");
}

TEST(TableCell, KeepsAnyInputAndMendsDamagedFields) {
    TableCellData cell;
    cell.input = "a \"b\", #1 \\  &zlf; größer";
    EXPECT_EQ(TableCellData::fromStateText(cell.stateText()).input, cell.input);
    // Up, 9, 0|x, %s%n and red are not acceptable in their places and give way to Left, 0, 1|1,
    // %10.3e and ffffff. The two fields missing at the end are filled with 000000 and true, while
    // the sound ones stay.
    cell = TableCellData::fromStateText("\"2\", True, False, False, Up, False, 9, Font Name, 0|x, %s%n, False, red");
    EXPECT_EQ(cell.stateText().toStdString(),
              "\"2\", True, False, False, Left, False, 0, Font Name, 1|1, %10.3e, False, ffffff, 000000, true");
}

TEST(Tables, ShowLiveValuesAndTellOfWrongOnesOnce) {
    ReportsUser user("duct");
    user.menu("Insert", "Table").name("T");
    user.enter("A1", "=areaAve(Pressure)@Outlet");
    EXPECT_EQ(user.shown("A1"), "1.200e+02 [Pa]");
    // Return has moved on from A1 to A2, which is row 1 of the grid.
    EXPECT_EQ(user.grid().currentRow(), 1);
    user.selectCells("A1").press("Number Formatting").type("Precision", "1").choose("Precision", "Fixed");
    user.check("Show Units", false).press("OK");
    EXPECT_EQ(user.shown("A1"), "120.0");

    // No box takes these keys, also where the window is busy between them.
    const auto isBusy = [] { std::this_thread::sleep_for(std::chrono::milliseconds(700)); };
    // Factor does not exist yet, so A2 and A3 are wrong. The pause gives a message the chance to
    // come up too early and swallow the keys meant for A3 and A4.
    user.enter("A2", "=2*Factor").perform(isBusy);
    user.enter("A3", "=3*Factor").enter("A4", "typed");
    user.waitUntil([&] { return !user.box().isEmpty(); });
    EXPECT_TRUE(user.box().contains("A2:  ") && user.box().contains("A3:  ")) << user.box().toStdString();
    // The session text changes something the table does not use; the checks after it see that A2
    // still shows its input and its red ground.
    user.press("OK").send("PLANE: Other\nEND\n"); // no second box
    EXPECT_EQ(user.shown("A4"), "typed");
    EXPECT_EQ(user.shown("A2"), "=2*Factor");
    EXPECT_EQ(user.item("A2")->background().color(), QColor(Qt::red).lighter(150));

    // Text in the top line outlasts an update, and a click elsewhere enters it.
    user.selectCells("B1").type("B1", "2.5 [m]");
    // Factor now exists, so A2 becomes 2*3 = 6, while B1 is still being typed in the top line.
    user.send("LIBRARY:\nWYL:\nEXPRESSIONS:\nFactor = 3\nEND\nEND\nEND\n");
    EXPECT_EQ(user.shown("A2"), "6.000e+00");
    EXPECT_EQ(user.selectCells("C1").shown("B1"), "2.500e+00 [m]");

    const auto buttons = user.visible<QPushButton>();
    QPushButton* expressions = *std::ranges::find(buttons, "Expression", &QPushButton::text);
    // C1 is still the current cell from the click above, so the expression picked from the menu
    // lands there and shows 3.
    user.perform([expressions] { expressions->showMenu(); }).menu("Factor").key(Qt::Key_Return);
    EXPECT_EQ(user.shown("C1"), "3.000e+00");
}

TEST(Tables, ThePageShowsTheNewestTable) {
    ReportsUser user("duct");
    user.send("TABLE: T 1\nTABLE CELLS:\nA1 = \"first\"\nEND\nEND\n").tab("Table Viewer");
    EXPECT_EQ(user.shown("A1"), "first");
}

TEST(Tables, ColumnsGrowWithTheFont) {
    ReportsUser user("duct");
    user.menu("Insert", "Table").name("T");
    user.enter("A1", "=areaAve(Pressure)@Outlet");
    user.menu("Edit", "Options").select("Appearance").type("Font Size", "14").press("OK");
    const QFontMetrics letters(user.item("A1")->font());
    EXPECT_EQ(user.item("A1")->font().pointSize(), 14);
    // The metrics come from the item's font after the change, so the text is measured at 14
    // points.
    EXPECT_GT(user.grid().columnWidth(0), letters.horizontalAdvance(user.item("A1")->text()));
}

TEST(Tables, DeletingOneInTheOutlineKeepsWhatIsBeingTypedForUndo) {
    ReportsUser user("duct");
    user.menu("Insert", "Table").name("T");
    user.selectCells("B2").key(Qt::Key_F2);
    // No Return follows: the editor is still open when the table is deleted, and Undo has to bring
    // back the unfinished text too.
    user.perform([] { QTest::keyClicks(QApplication::focusWidget(), "xyz"); });
    user.select("T").press("Delete").menu("Edit", "Undo");
    EXPECT_TRUE(user.value(cells, "B2").contains("xyz"));
}

TEST(Tables, WhatIsTypedIntoAMergedBlockBelongsToIt) {
    ReportsUser user("duct");
    user.menu("Insert", "Table").name("T");
    user.enter("A2", "Block").enter("C1", "above");
    const auto type = [&user](const QString& text) {
        for (const QChar letter : text) // the first one opens the editor
            user.perform([letter] { QTest::keyClicks(QApplication::focusWidget(), letter); });
        user.key(Qt::Key_Return);
    };
    // The block is A2 to C3, but the current cell is not its top left one. What is typed next must
    // still go to A2, the cell that stands for the block.
    user.selectCells("C3", "A2").press("Merge Cells"); // begun at its end
    type("after merging");
    EXPECT_EQ(user.shown("A2"), "after merging");
    // The block ends in row 2 of the grid, so Return goes to row 3, past the whole block and not
    // into its second row.
    EXPECT_EQ(user.grid().currentRow(), 3);
    // Return leads from C1 down to C2, which the block covers, so the text must end up in A2.
    user.selectCells("C1").key(Qt::Key_Return);
    type("after Return");
    // Coming from the right, the cursor enters the block at the covered C3; this must not disturb
    // the text.
    user.selectCells("D3").key(Qt::Key_Left);
    EXPECT_EQ(user.shown("A2"), "after Return");
    user.type("A2", "in the line\n").press("Save Table").chooseFile("t.csv");
    EXPECT_EQ(user.contents("t.csv").count("the line"), 1);
    // A2 and C1 are the two cells stored; those covered by the block leave no entries.
    EXPECT_EQ(engine().getObjectParamsByPath(cells).size(), 2u);

    // The only text of the range stands in F1 and has to move to E1, where the block begins.
    user.enter("F1", "Heading").selectCells("E1", "G1").press("Merge Cells"); // begun at an empty cell
    EXPECT_EQ(user.shown("E1"), "Heading");
    user.selectCells("E3", "F4").press("Merge Cells");
    EXPECT_EQ(user.grid().rowSpan(2, 4), 2);
}

TEST(Tables, KeepTheirFormatsInFilesAndShareTheClipboard) {
    ReportsUser user("duct");
    user.menu("Insert", "Table").name("T");
    QApplication::clipboard()->setText("Title #1\tlost\r\n1\t=1+1\r\n");
    user.selectCells("A1").key(QKeySequence::Paste);
    user.selectCells("A1", "B1").press("Merge Cells");
    for (const char* tool : {"Bold Text", "Italics Text", "Underline Text", "Center", "Enlarge Font Size", "Wrap Text"})
        user.press(tool);
    pickColour(user, "Set Background Color", Qt::yellow);
    pickColour(user, "Set Text Color", Qt::blue);
    // The # is stored in a coded form, 1|2 is a block of one row and two columns, and the colours
    // are yellow and blue in hexadecimal.
    const QString title =
        "\"Title &zhash;1\", True, True, True, Center, True, 1, Font Name, 1|2, %10.3e, True, ffff00, "
        "0000ff, true";
    EXPECT_EQ(user.value(cells, "A1").toStdString(), title.toStdString());

    user.selectCells("A1", "B2").press("Cut");
    // Other programs get the shown values, so =1+1 arrives as 2.000e+00. The covered half of the
    // title is an empty field.
    EXPECT_EQ(QApplication::clipboard()->text().toStdString(), "Title #1\t\n1.000e+00\t2.000e+00\n");
    user.selectCells("Z1").press("Paste");
    EXPECT_TRUE(user.box().endsWith("not pasted: 1")) << user.box().toStdString();
    user.press("OK");
    // Leftovers in column Z would widen the exported range, and the last line of the CSV file is
    // expected to hold two values and no empty fields.
    user.selectCells("Z1", "Z2").key(Qt::Key_Delete);
    user.selectCells("C3").press("Paste");

    user.press("Save Table").chooseFile("t.htm").press("Save Table").chooseFile("t.csv");
    EXPECT_TRUE(user.contents("t.htm").contains("2.000e+00"));
    EXPECT_EQ(user.contents("t.csv").trimmed().split('\n').last().toStdString(), "1.000e+00,2.000e+00");
    // T is still there, so the opened table gets the name T 1.
    user.press("Save Table").chooseFile("t.cst").press("Open Table").chooseFile("t.cst");
    EXPECT_TRUE(user.sees("<b>T 1</b>"));
    EXPECT_EQ(user.value("/TABLE:T 1/TABLE CELLS", "C3"), title);
    EXPECT_EQ(user.grid().columnSpan(2, 2), 2);
    EXPECT_TRUE(user.item("C3")->font().bold() && user.grid().wordWrap());
    user.selectCells("C3").press("Unmerge Cells");
    EXPECT_EQ(user.grid().columnSpan(2, 2), 1);
}

} // namespace
