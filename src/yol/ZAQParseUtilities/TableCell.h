#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace yol {

// Where a cell lies, both counted from 0. Its name is a letter and the row from 1: "C12".
struct CellAddress {
    static constexpr int mostRows = 1000000, mostColumns = 26;
    int row = 0, column = 0;

    static std::optional<CellAddress> find(std::string_view name); // none when no table has such a cell
};
CellAddress parseCellAddress(std::string_view name); // yol::data::error when no table has such a cell
std::string cellAddress(int row, int column);

// The value that a cell keeps when it is given this one; yol::data::error when its format is damaged.
std::string validateTableCellValue(const std::string& name, const std::string& value);

// One cell of a table, as a parameter of TABLE CELLS holds it: the text in quotes and then the other members, as far as
// they are given.
//
//     B2 = "=area()@Outlet", False, False, False, Left, False, 0, Font Name, 1|1, %10.3e, True, ffffff, 000000, true
struct TableCell {
    std::string text; // as makeStringZAQSafe leaves it
    bool bold = false, italic = false, underline = false;
    std::string alignment = "Left"; // or "Center", "Right"
    bool wraps = false;
    int fontSize = 0; // -3 to 3
    int rowSpan = 1, columnSpan = 1;
    std::string numberFormat = "%10.3e";
    bool showUnits = true;
    std::string backgroundColour = "ffffff", textColour = "000000";
    bool showValue = true;

    // What breaks the rules of its member keeps the default.
    static TableCell read(std::string_view value);
    std::string write() const;
};

// Shows a number with the digits that it is written with: "%.2f" for "1.25", "%04.0f" for "0071".
std::string numberFormatOf(std::string_view number);
// For a text that is typed into a cell: the usual format, unless that would drop digits of a number.
std::string chooseNumberFormat(const std::string& text);

} // namespace yol
