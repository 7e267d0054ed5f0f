/*
 * Makes a QTextDocument from HTML by changing the text first and the finished document afterwards.
 * Scripts and line heights are removed, sizes in em become points, and long tables are cut into
 * pieces. Pictures are scaled and added before the text is set. Last, the tables in the document
 * are matched with the counts from withShortTables(), so that the pieces of one table get the same
 * columns; for this both must be in the order of the page.
 */
#include "yol/GuiApplication/HtmlDocument.h"

#include <numeric>
#include <QFontMetricsF>
#include <QImage>
#include <QRegularExpression>
#include <QTextCursor>
#include <QTextTable>

namespace yol {

namespace {

constexpr auto anyCase = QRegularExpression::CaseInsensitiveOption;

// Qt knows no font sizes in "em".
QString withSizesInPoints(const QString& html, double basePoints) {
    // With 10 points as the base, 1.5em becomes 15pt. The text between the matches is copied as it
    // is.
    static const QRegularExpression size(R"(font-size:\s*([0-9.]+)em)");
    QString text;
    qsizetype end = 0;
    for (auto sizes = size.globalMatch(html); sizes.hasNext();) {
        const QRegularExpressionMatch found = sizes.next();
        text += QStringView(html).mid(end, found.capturedStart() - end);
        text += QString("font-size: %1pt").arg(found.captured(1).toDouble() * basePoints);
        end = found.capturedEnd();
    }
    return text += QStringView(html).mid(end);
}

// The pieces of each table, in the order of the page: so many tables there are one after the other where one was.
using Pieces = std::vector<int>;

// A table of 120 plain rows is cut before rows 50 and 100, counted from 0, and makes 3 pieces.
std::pair<QString, Pieces> withShortTables(const QString& html) {
    constexpr int mostRows = 50;
    static const QRegularExpression tag(R"(<(table|/table|tr)\b[^>]*>)", anyCase), span(R"(rowspan="?(\d+))", anyCase);
    QString text;
    Pieces pieces;
    struct Table {
        QString tag;
        std::size_t number = 0;
        int row = 0, begin = 0; // of this piece
        int end = 0;            // of the rows over which cells reach
    };
    std::vector<Table> open;
    qsizetype copied = 0;
    for (auto tags = tag.globalMatch(html); tags.hasNext();) {
        const QRegularExpressionMatch found = tags.next();
        const QString kind = found.captured(1).toLower();
        if (kind == "table") {
            // Nested tables get a number and a count too, though only outermost ones are cut: the
            // numbering must fit the tables that findTables() collects.
            open.push_back({found.captured(), pieces.size()});
            pieces.push_back(1);
        } else if (kind == "/table" && !open.empty()) {
            open.pop_back();
        } else if (kind == "tr" && open.size() == 1) {
            Table& table = open.back();
            // No cut goes through a cell: if row 48 has one with a rowspan of 4, end is 52 and the
            // cut waits for row 52.
            if (table.row - table.begin >= mostRows && table.row >= table.end) {
                text += QStringView(html).mid(copied, found.capturedStart() - copied);
                text += "</table>" + table.tag;
                copied = found.capturedStart();
                table.begin = table.row;
                ++pieces[table.number];
            }
            const qsizetype rowEnd = html.indexOf("</tr", found.capturedEnd(), Qt::CaseInsensitive);
            const QString row = html.mid(found.capturedEnd(), rowEnd - found.capturedEnd());
            for (auto spans = span.globalMatch(row); spans.hasNext();)
                table.end = std::max(table.end, table.row + spans.next().captured(1).toInt());
            ++table.row;
        }
    }
    return {text += QStringView(html).mid(copied), pieces};
}

void findTables(const QTextFrame* frame, std::vector<QTextTable*>& tables) {
    for (QTextFrame* child : frame->childFrames()) {
        if (auto* table = qobject_cast<QTextTable*>(child))
            tables.push_back(table);
        findTables(child, tables);
    }
}

// As wide as its longest text, while there is room for all.
void giveSameColumns(std::span<QTextTable* const> pieces, double room) {
    std::vector<double> widths;
    for (const QTextTable* piece : pieces) {
        widths.resize(std::max<std::size_t>(widths.size(), piece->columns()));
        for (int row = 0; row < piece->rows(); ++row)
            for (int column = 0; column < piece->columns(); ++column) {
                const QTextTableCell cell = piece->cellAt(row, column);
                // A cell over several columns doesn't tell how wide each has to be.
                if (cell.columnSpan() > 1)
                    continue;
                for (auto block = cell.begin(); !block.atEnd(); ++block)
                    for (auto part = block.currentBlock().begin(); !part.atEnd(); ++part) {
                        const QTextFragment text = part.fragment();
                        widths[column] =
                            std::max(widths[column],
                                     QFontMetricsF(text.charFormat().font()).horizontalAdvance(text.text() + " "));
                    }
            }
    }
    // Widths of 300 and 500 in a room of 400 shrink to 150 and 250.
    const double total = std::accumulate(widths.begin(), widths.end(), 0.0);
    QList<QTextLength> lengths;
    for (const double width : widths)
        lengths << QTextLength(QTextLength::FixedLength, total > room ? width * room / total : width);
    for (QTextTable* piece : pieces) {
        QTextTableFormat format = piece->format();
        // A piece may have fewer columns than the widest one, and takes only the first widths.
        format.setColumnWidthConstraints(lengths.first(piece->columns()));
        piece->setFormat(format);
    }
}

} // namespace

std::unique_ptr<QTextDocument> makeHtmlDocument(const QString& html, const HtmlLook& look) {
    static const QRegularExpression script("<script.*?</script>",
                                           anyCase | QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression lineHeight("line-height:[^;}]*;?"); // Qt would stretch the lines of pictures too
    static const QRegularExpression picture(R"(<img\b[^>]*\bsrc=(["'])(.*?)\1)", anyCase);
    auto document = std::make_unique<QTextDocument>();
    QFont zoomed;
    zoomed.fromString(look.font.toString()); // a copy would share its glyphs with the window's thread
    zoomed.setPointSizeF(look.font.pointSizeF() * look.zoom);
    document->setUndoRedoEnabled(false);
    document->setDefaultFont(zoomed);
    // The zoomed size is the base, so sizes in em grow with the zoom. Scripts go first, lest a tag
    // inside one be taken for a table.
    const auto [text, pieces] =
        withShortTables(withSizesInPoints(QString(html).remove(script).remove(lineHeight), zoomed.pointSizeF()));
    // Added before the text is set, so the document finds them by name in their final size. One of
    // 1000 pixels with a width of 800 and a zoom of 1.5 is scaled to 1200; a file that can't be
    // read as an image is passed over.
    for (auto pictures = picture.globalMatch(text); pictures.hasNext();) {
        const QUrl name(pictures.next().captured(2));
        if (const QImage image(name.path()); !image.isNull())
            document->addResource(
                QTextDocument::ImageResource, name,
                image.scaledToWidth(qRound(std::min(image.width(), look.width) * look.zoom), Qt::SmoothTransformation));
    }
    document->setHtml(text);

    std::vector<QTextTable*> tables;
    findTables(document->rootFrame(), tables);
    // By start, an outer table comes before those within it, as its tag did in the text.
    std::ranges::sort(tables, {}, &QTextTable::firstPosition);
    std::size_t first = 0;
    for (const int count : pieces) {
        const auto last = first + static_cast<std::size_t>(count);
        // Tables that weren't cut are skipped but still move first on; the second condition keeps
        // the span within the tables that Qt has made.
        if (count > 1 && last <= tables.size())
            giveSameColumns(std::span(tables).subspan(first, last - first), look.width);
        first = last;
    }
    return document;
}

} // namespace yol
