/*
 * Checks that a long HTML table, which becomes several tables in the document, still reads as one.
 * It has 400 numbered rows, a tall cell at the top and a long text far down, so that a cut cell, a
 * lost row or uneven columns would show.
 */
#include "Orvo/journey/User.h"
#include "yol/GuiApplication/HtmlDocument.h"

#include <QTextTable>

namespace {

// To the reader it stays one table: in order, with the same columns, and no cell is cut.
TEST(LongTable, BecomesSeveralThatLookLikeOne) {
    const User user; // brings the fonts
    // The tall cell reaches over rows 1 to 70, which therefore have to stay together in the first
    // part.
    QString html = "<p>before</p><table border=1><tr><td rowspan=70>tall</td><td>row 1</td></tr>";
    for (int row = 2; row <= 70; ++row)
        html += QString("<tr><td>row %1</td></tr>").arg(row);
    // The long text stands in row 300 alone, so the first parts get the right widths only if later
    // rows count for them too.
    for (int row = 71; row <= 400; ++row)
        html += QString("<tr><td>%1</td><td>row %2</td></tr>").arg(row == 300 ? "a long text" : "short").arg(row);
    html += "</table><table><tr><td>other</td></tr></table><script>no()</script><p>after</p>";

    const auto page = yol::makeHtmlDocument(html, {QApplication::font(), 800, 1});
    QList<QTextTable*> tables;
    for (QTextFrame* frame : page->rootFrame()->childFrames())
        tables << qobject_cast<QTextTable*>(frame);
    ASSERT_GT(tables.size(), 5);
    EXPECT_EQ(tables[0]->cellAt(69, 0).rowSpan(), 70);
    EXPECT_EQ(tables[0]->rows(), 70);
    QList<QTextLength> columns;
    int row = 0;
    // The last table is "other" and is left out. The number runs on through the parts, so a lost,
    // doubled or misplaced row shows at once.
    for (QTextTable* table : tables.first(tables.size() - 1)) {
        if (columns.isEmpty())
            columns = table->format().columnWidthConstraints();
        EXPECT_EQ(table->format().columnWidthConstraints(), columns);
        for (int i = 0; i < table->rows(); ++i)
            EXPECT_EQ(table->cellAt(i, 1).firstCursorPosition().block().text(), QString("row %1").arg(++row));
    }
    EXPECT_EQ(row, 400);
    EXPECT_EQ(columns.size(), 2);
    EXPECT_GT(columns[0].rawValue(), columns[1].rawValue());
    EXPECT_TRUE(page->toPlainText().endsWith("after"));
}

} // namespace
