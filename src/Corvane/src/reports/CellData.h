#pragma once

#include "yol/ZAQParseUtilities/TableCell.h"

namespace yol {

class DataConversionInfo;

inline const std::string undefinedText = "Undefined"; // the value of an expression that has none

// A cell as the engine shows it. Its text may be a number with units, "=" and an expression, or a question for the
// TextQueryEvaluator such as =fileInfo("filedate", "DD MMMM YYYY", "pump").
struct CellData : TableCell {
    static CellData read(std::string_view value) { return {TableCell::read(value)}; }
    static std::string makeText(const std::string& text); // one that is shown as it is, also "007"

    // What the cell shows now: markup or plain text. An expression that fails or has no value shows a
    // text that says so; the reason goes to `problem`.
    std::string formattedValue(bool forHTML, bool forceASCII, std::string* problem = nullptr) const;
    // Gives the document a style for the cell's look, unless it has one, and returns its class.
    std::string registerStyle(DataConversionInfo& info) const;
};

} // namespace yol
