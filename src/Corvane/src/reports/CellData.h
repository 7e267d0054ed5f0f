#pragma once

#include <string>
#include <string_view>

namespace yol {

class DataConversionInfo;

// Where a cell lies, both counted from 0. Its name is a letter and the row from 1: "C12".
struct CellAddress {
    static constexpr int mostRows = 1000000, mostColumns = 26;
    int row = 0, column = 0;
};
CellAddress parseCellAddress(std::string_view name); // yol::data::error when no table has such a cell
std::string cellAddress(int row, int column);

// The value that a cell keeps when it is given this one; yol::data::error when its format is damaged.
std::string validateTableCellValue(const std::string& name, const std::string& value);

// One cell of a table. Its parameter holds the text in quotes and then these members, as far as they are given:
//
//     B2 = "=area()@Outlet", False, False, False, Left, False, 0, Font Name, 1|1, %10.3e, True, ffffff, 000000, true
//
// The text may be a number with units, "=" and an expression, or a question for the TextQueryEvaluator such as
// =fileInfo("filedate", "DD MMMM YYYY", "pump").
struct CellData {
    std::string text; // as makeStringZAQSafe leaves it
    bool bold = false, italic = false, underline = false;
    std::string alignment = "Left"; // or "Center", "Right"
    int fontSize = 0;               // -3 to 3
    int rowSpan = 1, columnSpan = 1;
    std::string numberFormat = "%10.3e";
    bool showUnits = true;
    std::string backgroundColour = "ffffff", textColour = "000000";
    bool showValue = true;

    // What breaks the rules of its member keeps the default.
    static CellData read(std::string_view value);
    std::string write() const;
    static std::string makeText(const std::string& text); // one that is shown as it is, also "007"

    // What the cell shows now: markup or plain text. An expression that fails shows a text that says so;
    // the reason goes to `problem`.
    std::string formattedValue(bool forHTML, bool forceASCII, std::string* problem = nullptr) const;
    // Gives the document a style for the cell's look, unless it has one, and returns its class.
    std::string registerStyle(DataConversionInfo& info) const;
};

} // namespace yol
