/*
 * Turns tables into HTML, text or XML, and CSV lines into the ZAQ text that makes a table. An
 * export reads the cells into a Grid, which lays them out from the upper left corner in use; the
 * exporters then walk its places, and a value is computed only when its cell is shown. So the
 * CasesOfTable object in convert has to outlive the whole export. A cell that can't be computed
 * still yields its text and is reported on the side: for a report as a doubt that checkCell can
 * test again, otherwise as a message. answerTableValues computes cells without a Grid.
 */
#include "Corvane/src/reports/TableConverter.h"

#include "Corvane/src/loading/CountedRows.h"
#include "Corvane/src/reports/CellData.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

#include <bit>
#include <deque>

namespace yol {

namespace {

ErrorMsg describeFault(const std::string& table, const std::string& cell, const std::string& problem) {
    return {UserMsg("%1: the cell %2 can't be computed. %3").arg(table).arg(cell).arg(problem), errorType::warning};
}

// The cells of a table by row and column, from its upper left corner.
class Grid {
  public:
    // With spans, a cell covers the places that it reaches over, unless a later cell takes them. A report is made even
    // with cells that can't be computed, and a batch run fails at its end; a table of its own then lacks what it is
    // for.
    Grid(const ZAQObject& table, bool withSpans, bool forReport) : table_(table.getPath()), forReport_(forReport) {
        // Starts at the upper limits, so that the minimum over the cells below yields the smallest
        // row and column in use. Cells in rows 3 to 5 and columns 2 to 4 then fill the places 0 to
        // 2 in each direction.
        CellAddress anchor{CellAddress::mostRows, CellAddress::mostColumns};
        for (const ZAQObject* child : table.getChildObjectsByType("TABLE CELLS"))
            child->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
                if (value.empty()) // a cell that was removed
                    return;
                const CellAddress address = addresses_.emplace_back(parseCellAddress(facets.name));
                anchor = {std::min(anchor.row, address.row), std::min(anchor.column, address.column)};
                cells_.push_back(CellData::read(value));
            });
        for (size_t i = 0; i < cells_.size(); ++i) {
            const auto row = static_cast<size_t>(addresses_[i].row - anchor.row);
            const auto column = static_cast<size_t>(addresses_[i].column - anchor.column);
            // A cell first marks its whole reach as covered and then takes its corner back. One at
            // row 0, column 0 with a columnSpan of 3 leaves places 1 and 2 covered. This needs the
            // final anchor, hence a second pass.
            for (int down = 0; withSpans && down < cells_[i].rowSpan; ++down)
                for (int across = 0; across < cells_[i].columnSpan; ++across)
                    place(row + static_cast<size_t>(down), column + static_cast<size_t>(across), &covered_);
            // Without spans, a cell with no text takes no place, so a row ends with its last text.
            // The text export relies on this when it writes no trailing separators.
            if (withSpans || !cells_[i].text.empty())
                place(row, column, &cells_[i]);
        }
    }

    size_t rows() const { return places_.size(); }
    size_t columns() const { return columns_; }
    size_t columnsOf(size_t row) const { return places_[row].size(); }
    // Covered places and empty ones both give a null pointer in at; isCovered tells them apart,
    // which HTML needs to leave out the covered ones.
    bool isCovered(size_t row, size_t column) const { return find(row, column) == &covered_; }
    const CellData* at(size_t row, size_t column) const { return isCovered(row, column) ? nullptr : find(row, column); }
    std::string textAt(size_t row, size_t column, bool forceASCII) const {
        return at(row, column) ? show(*at(row, column), false, forceASCII) : "";
    }
    // The cell must be one of this grid, not a copy, since its address is found by comparing
    // pointers. A problem doesn't stop the output: the text is returned in either case.
    std::string show(const CellData& cell, bool forHTML, bool forceASCII) const {
        std::string problem;
        std::string text = cell.formattedValue(forHTML, forceASCII, &problem);
        if (problem.empty())
            return text;
        const auto number = static_cast<size_t>(std::ranges::find(cells_, &cell, [](const CellData& c) { return &c; }) -
                                                cells_.begin());
        const std::string address = cellAddress(addresses_[number].row, addresses_[number].column);
        // The check holds copies of the path and the address and looks the cell up anew, so it can
        // run without this grid.
        if (forReport_)
            Shortfalls::doubt("in report: " + table_ + '/' + address,
                              [table = table_, address] { return checkCell(table, address); });
        else
            Shortfalls::reportUnlessShown(describeFault(StringUtilities::pathBaseName(table_), address, problem), true);
        return text;
    }

  private:
    const CellData* find(size_t row, size_t column) const {
        return column < columnsOf(row) ? places_[row][column] : nullptr;
    }
    void place(size_t row, size_t column, const CellData* cell) {
        places_.resize(std::max(rows(), row + 1));
        places_[row].resize(std::max(columnsOf(row), column + 1));
        places_[row][column] = cell;
        columns_ = std::max(columns_, column + 1);
    }

    std::string table_;
    bool forReport_;
    std::deque<CellData> cells_;
    std::vector<CellAddress> addresses_; // of the cells
    CellData covered_;
    // Points into cells_ and at covered_, so a copied Grid would go on pointing into the original.
    // Null where no cell was placed.
    std::vector<std::vector<const CellData*>> places_;
    size_t columns_ = 0;
};

std::string labelOf(int number) {
    return UserMsg("Table %1").arg(number);
}

// ---- HTML

std::string htmlCell(const Grid& grid, const CellData* cell, DataConversionInfo& info) {
    if (!cell)
        return "    <TD>&nbsp;</TD>\n";
    std::string text = "    <TD CLASS=" + cell->registerStyle(info);
    if (cell->rowSpan > 1)
        text += " rowspan=\"" + std::to_string(cell->rowSpan) + "\" ";
    if (cell->columnSpan > 1)
        text += " colspan=\"" + std::to_string(cell->columnSpan) + "\" ";
    return text + ">" + grid.show(*cell, true, false) + "</TD>\n";
}

std::string htmlRows(const Grid& grid, DataConversionInfo& info) {
    std::string text;
    for (size_t row = 0; row < grid.rows(); ++row) {
        text += "  <TR>\n";
        // A covered place gets no TD, since the spanning cell already fills it and another would
        // push the rest of the row to the right. An empty place gets a blank one, which keeps the
        // columns aligned.
        for (size_t column = 0; column < grid.columns(); ++column)
            if (!grid.isCovered(row, column))
                text += htmlCell(grid, grid.at(row, column), info);
        text += "  </TR>\n";
    }
    return text;
}

// Browsers guess the encoding of a page that tells none, so letters beyond ASCII are written by their numbers.
std::string inAscii(std::string_view html) {
    std::string text;
    for (size_t i = 0; i < html.size(); ++i) {
        const auto first = static_cast<unsigned char>(html[i]);
        // The letter with the bytes c3 a9 has length 2: c3 masked with 1f gives 3, and 3 shifted
        // by 6 bits with the 29 (hexadecimal) of the next byte gives the number 233. Lengths 0 and
        // 1, an ASCII character or a stray following byte, are copied as they are.
        const int length = std::countl_one(first); // of a letter of several bytes in UTF-8
        if (length < 2) {
            text += html[i];
            continue;
        }
        unsigned number = first & (0x7fu >> length);
        // A sequence that is cut short ends before the first byte that doesn't continue it, and
        // that byte is then read as the start of the next letter.
        for (int left = length - 1; left > 0 && i + 1 < html.size() && (html[i + 1] & 0xc0) == 0x80; --left)
            number = number << 6 | (html[++i] & 0x3f);
        text += "&#" + std::to_string(number) + ";";
    }
    return text;
}

std::string htmlOfItsOwn(const ZAQObject& table, const std::string& anchor, const std::string& rows,
                         const std::string& styles) {
    const auto escaped = [&](const char* parameter) {
        return StringUtilities::getStringFromSafeZAQ(table.getValue(parameter), htmlEscaped);
    };
    const auto number = [&](const char* parameter) { return std::to_string(table.getIntValue(parameter)); };
    const std::string caption = escaped("Table Export HTML Caption"), title = escaped("Table Export HTML Title");
    const std::string captionLine = caption.empty() ? "" : "<DIV CLASS=CAPTION>" + caption + "</DIV>\n";
    const bool isBelow = StringUtilities::toLowerCase(table.getValue("Table Export HTML Caption Position")) == "bottom";
    const bool isPage = !table.getBoolValue("Export Table Only");

    std::string text = "<STYLE>\n" + styles + "\n";
    if (!caption.empty())
        text += "DIV.CAPTION {\n  font-size:medium; \n  font-family: sans-serif;\n  font-weight: bold\n}\n";
    text += "</STYLE>\n";
    if (isPage)
        text += "<html>\n<head>\n" + (title.empty() ? "" : "<title>" + title + "</title>\n") + "</head>\n<body>\n";
    text += anchor + (isBelow ? "" : captionLine);
    text += "<TABLE border=\"" + number("Table Export HTML Border Width") + "\" cellpadding=\"" +
            number("Table Export HTML Cell Padding") + "%\" cellspacing=\"" + number("Table Export HTML Cell Spacing") +
            "\" rules=\"" + StringUtilities::toLowerCase(escaped("Table Export Lines")) + "\">\n";
    text += rows + "</TABLE>\n" + (isBelow ? captionLine : "");
    return text + (isPage ? "</body>\n</html>\n" : "");
}

std::string exportHTML(const ZAQObject& table, DataConversionInfo& info) {
    const Grid grid(table, true, info.forReport());
    if (grid.rows() == 0)
        return "";
    // The rows come before getStyles: each cell registers its style with info while it is written.
    const std::string rows = htmlRows(grid, info);
    const int number = info.incrementItemCounter(DataConversionInfo::table);
    const std::string id = "TABLE" + std::to_string(number), anchor = "<a id=" + id + "></a>";
    // A file of its own carries its styles and is reduced to ASCII here. For a report neither is
    // done at this point; the table gets its number, caption and entry in the contents instead.
    if (!info.forReport())
        return inAscii(htmlOfItsOwn(table, anchor, rows, info.getStyles())) + "&nbsp;<br>\n";
    info.setTOCItem(-1, labelOf(number), id, info.reportCaption());
    return anchor + "<DIV CLASS=CAPTION><b>" + std::string(UserMsg("Table %1.").arg(number)) + "</b>&nbsp;&nbsp;" +
           escapedHtml(info.reportCaption()) + "</DIV>\n<TABLE>\n" + rows + "</TABLE>\n&nbsp;<br>\n";
}

// ---- Text

std::string separatorOf(const ZAQObject& table) {
    static const ParamMap separators{{"Tab", "\t"}, {"Comma", ","}, {"Comma Space", ", "}, {"Space", " "}};
    const auto found = separators.find(table.getValue("Table Export Separator"));
    return found == separators.end() ? "" : found->second;
}

// In a file of its own it must be read back as it is; in a report, it must stay in its line.
std::string textField(std::string value, const std::string& separator, bool forReport) {
    if (forReport)
        std::ranges::replace(value, '\n', ' ');
    // The separators with a comma in them are covered by the comma, and a space counts only where
    // it is the separator: the field a b stays bare between commas but is quoted between spaces.
    const std::string special = forReport ? "," : separator == " " ? ",\"\n\t " : ",\"\n\t";
    return value.find_first_of(special) == std::string::npos ? value : quoteField(value);
}

std::string exportText(const ZAQObject& table, const std::string& separator, DataConversionInfo& info) {
    const int number = info.incrementItemCounter(DataConversionInfo::table);
    const Grid grid(table, false, info.forReport());
    if (grid.rows() == 0)
        return "";
    std::string text;
    if (info.forReport()) {
        text = labelOf(number) + ".  " + StringUtilities::simplifyWhitespace(info.reportCaption()) + "\n";
        info.setTOCItem(-1, labelOf(number), "", info.reportCaption());
    }
    const bool trailing = table.getBoolValue("Table Export Trailing Separators");
    for (size_t row = 0; row < grid.rows(); ++row) {
        // With trailing separators every row is filled up to the widest. In a table 4 columns
        // wide, a row with only a and b becomes a,b,, with them and a,b without.
        for (size_t column = 0; column < (trailing ? grid.columns() : grid.columnsOf(row)); ++column)
            text +=
                (column > 0 ? separator : "") + textField(grid.textAt(row, column, false), separator, info.forReport());
        text += "\n";
    }
    return text + "\n";
}

// ---- XML

// Rows hang under one another: a bold row heads a group, an italic row a group within the last bold one's.
class RowTree {
  public:
    // The rows must be passed from top to bottom, as a parent comes from the rows before. One bold
    // or italic cell sets the whole row, and bold wins over italic.
    int parentOf(const Grid& grid, size_t row) { // 0: none
        bool bold = false, italic = false;
        for (size_t column = 0; column < grid.columns(); ++column)
            if (const CellData* cell = grid.at(row, column)) {
                bold = bold || cell->bold;
                italic = italic || cell->italic;
            }
        // An id is the row number less one for the heading. Bold in row 2, italic in row 3 and
        // plain in row 4 have the ids 1, 2 and 3 and the parents 0, 1 and 2. A plain row changes
        // neither field, so further plain rows hang under the same group.
        const int id = static_cast<int>(row) - 1, parent = bold ? 0 : italic ? groupHead_ : open_;
        groupHead_ = bold ? id : groupHead_;
        open_ = bold || italic ? id : open_;
        return std::max(parent, 0);
    }

  private:
    int groupHead_ = 0, open_ = 0;
};

std::string exportXML(const ZAQObject& table, DataConversionInfo& info) {
    const Grid grid(table, true, info.forReport());
    if (grid.rows() == 0)
        return "";
    const int number = info.incrementItemCounter(DataConversionInfo::table);
    const std::string anchor = "TABLE" + std::to_string(number) + "_" + info.activeCaseName();
    info.setTOCItem(-1, labelOf(number), anchor, info.reportCaption());
    std::string text = "<table name=\"" + escapedHtml(info.reportCaption()) +
                       "\" showHeaders=\"true\" collapsible=\"true\" anchorId=\"" + escapedHtml(anchor) + "\">\n";
    // The first row of the grid names the columns and is not repeated below, so the row ids start
    // at 0 with the second one.
    for (size_t column = 0; column < grid.columns(); ++column)
        text += "  <column name=\"" + escapedHtml(grid.textAt(0, column, true)) + "\" id=\"col" +
                std::to_string(column + 1) + "\" />\n";
    RowTree tree;
    for (size_t row = 1; row < grid.rows(); ++row) {
        const int parent = tree.parentOf(grid, row);
        text += "  <row id = \"" + std::to_string(row - 1) + "\"" +
                (parent > 0 ? " parentRowId=\"" + std::to_string(parent) + "\"" : "") + ">\n";
        // Covered and missing places give empty values, so that every row has one value per
        // column.
        for (size_t column = 0; column < grid.columns(); ++column)
            text += "    <value>" + escapedHtml(grid.textAt(row, column, true)) + "</value>\n";
        text += "  </row>\n";
    }
    return text + "</table>\n";
}

// ---- CSV

// A field in quotes may go on over lines.
Names joinRecords(const Names& lines) {
    Names records;
    bool inQuotes = false;
    for (const std::string& line : lines) {
        if (inQuotes)
            records.back() += "\n" + line;
        else
            records.push_back(line);
        inQuotes = inQuotes != (std::ranges::count(line, '"') % 2 == 1);
    }
    if (inQuotes) // a quote that stands for itself, as for inches: every line is a record after all
        records = lines;
    // The mark would otherwise stay in front of the first field and could keep a number or an
    // opening quote there from being recognised.
    constexpr std::string_view byteOrderMark = "\xef\xbb\xbf";
    if (!records.empty() && records[0].starts_with(byteOrderMark))
        records[0].erase(0, byteOrderMark.size());
    return records;
}

// More digits than a number holds, or a sign that it would lose, as numbers of telephones and orders have them.
bool isNumberOnlyByLook(std::string_view number) {
    constexpr int held = 15;
    const std::string_view digits = number.substr(0, number.find_first_of("eE"));
    // Leading zeros, the decimal point and the exponent don't count: 0.00012 has 2 digits, while
    // 1234567890123456 has 16 and is kept as text. A number made of zeros alone has none.
    const size_t first = std::min(digits.find_first_of("123456789"), digits.size());
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    return number.starts_with('+') || std::ranges::count_if(digits.substr(first), isDigit) > held;
}

// A number keeps the digits that it has in the file.
std::string cellOf(const std::string& field) {
    TableCell cell{StringUtilities::makeStringZAQSafe(field)};
    std::string number, units;
    if (!StringUtilities::valueAsFloat(field, number, units))
        return '"' + cell.text + '"';
    if (isNumberOnlyByLook(number))
        return '"' + StringUtilities::makeStringZAQSafe(CellData::makeText(field)) + '"';
    cell.numberFormat = numberFormatOf(number);
    return cell.write();
}

// An empty value removes a cell, so the table that had the name leaves nothing behind.
void removeOldCells(const std::string& table, ZAQBuilder& text) {
    if (const ZAQObject* old = ZAQCoreAPI::instance()->getObjectByPath("/TABLE:" + table + "/TABLE CELLS"))
        old->visitParameters([&](const ParameterFacets& facets, const std::string& value) {
            if (!value.empty())
                text.addParam(facets.name, "");
        });
}

std::string importCSV(const DataConversionInfo& info) {
    ZAQBuilder text;
    text.pushObject("TABLE", info.objectName());
    text.addParam("Table Exists", "True");
    text.pushObject("TABLE CELLS");
    // The removals are written before the new cells, so an address that is in both ends with its
    // new value.
    removeOldCells(info.objectName(), text);
    int row = 0, leftOut = 0;
    for (const std::string& record : joinRecords(info.sourceDataVec())) {
        int column = 0;
        for (const std::string& field : StringUtilities::stringToVectorQuoted(record, ',')) {
            // An empty field makes no cell but still counts as a column, so the ones after it keep
            // their place. Both kinds of skipped fields reach the else branch; only a filled one,
            // beyond the last column, raises leftOut.
            if (!field.empty() && column < CellAddress::mostColumns)
                text.addParam(cellAddress(row, column), cellOf(field));
            else
                leftOut += !field.empty();
            ++column;
        }
        ++row;
    }
    if (leftOut > 0) {
        const UserMsg message = UserMsg("A table has %1 columns: %2 fields beyond them were left out of '%3'.")
                                    .arg(CellAddress::mostColumns)
                                    .arg(leftOut)
                                    .arg(info.objectName());
        warn(message);
    }
    return text.getZAQ();
}

} // namespace

// The argument is a path and, after commas, the cells that are wanted; with none named, all are
// answered. Each line of the answer holds name, value and problem with tabs between them, sorted
// by name.
std::string answerTableValues(const std::string& pathAndCells) {
    const Names arguments = StringUtilities::stringToVector(pathAndCells, ',');
    const ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const ZAQObject* cells = arguments.empty() ? nullptr : core.getObjectByPath(arguments[0] + "/TABLE CELLS");
    if (!cells)
        return "";
    const CasesOfTable ofTable(*core.getObjectByPath(arguments[0]));
    const std::set<std::string> wanted(arguments.begin() + 1, arguments.end());
    ParamMap stored;
    cells->visitParameters([&](const ParameterFacets& facets, const std::string& text) {
        if (wanted.empty() || wanted.contains(facets.name))
            stored[facets.name] = text;
    });
    std::string answer;
    for (const auto& [name, text] : stored) {
        std::string problem;
        const std::string value = CellData::read(text).formattedValue(false, false, &problem);
        if (value == undefinedText) // says it itself
            problem.clear();
        answer += name + '\t' + StringUtilities::makeStringZAQSafe(value) + '\t' +
                  StringUtilities::makeStringZAQSafe(problem) + '\n';
    }
    return answer;
}

// Computes the cell afresh from what is loaded now. Nothing is returned when the cell has no
// problem, and also when its table is not there.
std::optional<ErrorMsg> checkCell(const std::string& tablePath, const std::string& cell) {
    const ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    const ZAQObject *table = core.getObjectByPath(tablePath), *cells = core.getObjectByPath(tablePath + "/TABLE CELLS");
    if (!table || !cells)
        return std::nullopt;
    const CasesOfTable ofTable(*table);
    std::string problem;
    CellData::read(cells->getValue(cell)).formattedValue(false, false, &problem);
    return problem.empty() ? std::nullopt : std::optional(describeFault(table->getName(), cell, problem));
}

// An import works from the source lines alone, so it returns before referenceObject is
// dereferenced. Exports only warn of a missing case or of rows counted twice and then go on; a
// format other than text and XML becomes HTML.
void TableConverter::convert(DataConversionInfo& info) {
    if (info.getFormat() == DataConversionInfo::csvImport)
        return info.setResults(importCSV(info));
    const ZAQObject& table = *info.referenceObject();
    if (const std::string missing = findMissingOwnCase(table); !missing.empty())
        warn(UserMsg("'%1' was made for '%2', which is not loaded. Its numbers are those of '%3'.")
                 .arg(table.getName())
                 .arg(missing)
                 .arg(ZAQPath(getActiveCasePath()).getLastName()));
    warnOfRowsCountedTwice(table);
    const CasesOfTable ofTable(table);
    if (info.getFormat() == DataConversionInfo::text)
        info.setResults(exportText(table, separator_.value_or(separatorOf(table)), info));
    else if (info.getFormat() == DataConversionInfo::xml)
        info.setResults(exportXML(table, info));
    else
        info.setResults(exportHTML(table, info));
}

} // namespace yol
