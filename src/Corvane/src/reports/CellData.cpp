/*
 * Turns the text of a table cell into what is shown. A text that starts with "=" is evaluated, as
 * a query about files or as an expression; a number is written with the format and units of the
 * cell; other text is shown as it is. Numbers from all these ways meet in writeNumber(), so they
 * look alike. Failures become a short text in the cell, with the reason handed to the caller on
 * request. The look of the cell is registered apart from this, as a style shared by cells that
 * look the same.
 */
#include "Corvane/src/reports/CellData.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/views/TextQueryEvaluator.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsUtilities.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <algorithm>
#include <cctype>

namespace yol {

namespace {

const std::string textMark = "\n"; // in front of a text that would else be a number

// ---- What a cell shows

std::string writeNumber(const CellData& cell, const Quantity& quantity) {
    // The largest float stands for "no value", also in a quantity that counts as valid.
    const bool isDefined = quantity.isValid() && quantity.getVal() != std::numeric_limits<float>::max();
    std::string result;
    if (cell.showValue)
        result =
            isDefined
                ? StringUtilities::removeWhitespace(StringUtilities::toString(quantity.getVal(), cell.numberFormat))
                : undefinedText;
    // Units are shown even when the value is hidden, but not beside an undefined value, and a mass
    // fraction counts as having none.
    if (isDefined && cell.showUnits && !quantity.getUnits().empty() && quantity.getUnits() != "kg kg^-1")
        result += " [" + quantity.getUnits() + "]";
    return result;
}

std::string evaluateExpression(const CellData& cell, const std::string& expression) {
    Quantity quantity = ExpressionEvaluator::evalSingleValue(expression, "");
    const EngineUnitSystemHandler& units = *EngineUnitSystemHandler::instance();
    // Asked first, as scales of absolute temperature differ by an offset as well as by a factor: 0
    // C is 273.15 K.
    if (quantity.isValid() && UnitsUtilities::requiresAbsoluteTemperatureConversion(units, quantity))
        quantity = UnitsUtilities::convertToAbsoluteTemperatureUserUnits(units, quantity);
    else if (quantity.isValid())
        quantity.convertTo(units.getPreferredUnitsFromUnits(quantity.getUnits()));
    return writeNumber(cell, quantity);
}

struct FileInfoQuery {
    std::string query, argument, locations;
};

// That the user has chosen for the table, or that it was made with; "": all.
std::string getCasesOfTable() {
    // The choice for the table counts only while it is among the open cases; otherwise the table
    // falls back to the cases it was made with.
    const Names cases = OpenCases::getCurrentCaseList();
    return std::ranges::count(cases, ExpressionCases::getNames()) > 0 ? ExpressionCases::getNames()
                                                                      : OwnCases::getNames();
}

FileInfoQuery parseFileInfoQuery(std::string_view expression) {
    const std::string_view inner = expression.substr(expression.find('(') + 1);
    // Cuts at the last bracket, so brackets inside an argument stay in it.
    Names parts = StringUtilities::stringToVectorQuoted(inner.substr(0, inner.rfind(')')), ',');
    const size_t given = parts.size();
    // From here on all three parts exist, empty where nothing was written; `given` remembers how
    // many there were.
    parts.resize(3);
    const std::string own = getCasesOfTable();
    if (parts[0] != "filename" && parts[0] != "filepath") {
        // With two parts the second serves as argument and as location, since which of them it
        // means depends on the query: "fileInfo(a, b)" gives a, b, b.
        const std::string& locations = parts[given >= 3 ? 2 : 1];
        return {parts[0], parts[1], locations.empty() ? own : locations};
    }
    // A file name belongs to one case, so the first of the table's cases is taken, or the last
    // open one. With the cases A and B open and none chosen, "fileInfo(filename)" becomes
    // filename, name, B.
    if (const Names cases = OpenCases::getCurrentCaseList(); given < 2 && !cases.empty())
        parts[1] = own.empty() ? cases.back() : own.substr(0, own.find(','));
    return {"filename", parts[0] == "filename" ? "name" : "path", parts[1]};
}

std::string evaluateQuery(const CellData& cell, const std::string& expression, bool forceASCII) {
    const auto [query, argument, locations] = parseFileInfoQuery(expression);
    const std::string answer = TextQueryEvaluator().evaluate(query, argument, locations, forceASCII);
    double time = 0;
    std::string units; // the user's already
    // Only a time is written with the number format of the cell; other answers stay text even if
    // they look like numbers.
    if (StringUtilities::toLowerCase(query) == "timevalue" && StringUtilities::valueAsFloat(answer, time, units))
        return writeNumber(cell, {time, StringUtilities::removeWhitespace(units)});
    return StringUtilities::removeWhitespace(answer);
}

// "B12"
bool isCellName(std::string_view name) {
    // One or two letters, then one to four digits: "AB1234" fits, "ABC1" and "B12345" don't.
    // Without any digit `letters` is the whole length and the name is refused.
    const size_t letters = std::min(name.find_first_of("0123456789"), name.size());
    return letters >= 1 && letters <= 2 && letters < name.size() && name.size() <= letters + 4 &&
           std::ranges::all_of(name.substr(0, letters), [](unsigned char c) { return std::isalpha(c) != 0; }) &&
           name.find_first_not_of("0123456789", letters) == std::string_view::npos;
}

// Those who know spreadsheets try it.
std::string explainFailure(const std::string& expression, const Error& error) {
    // A variable may be called like a cell, so only names that are unknown get this explanation.
    for (const ExpressionEvaluator::Reference& name : ExpressionEvaluator::getReferences(expression).names)
        if (isCellName(name.text) && isUnknownVariable(name.text))
            return UserMsg("'%1' is not a variable, an expression or a constant. The values of other cells can't be "
                           "used in an expression.")
                .arg(name.text);
    return error.getMessage();
}

} // namespace

// `problem` may be null, and it is written only when something went wrong, so the caller has to
// clear it before.
std::string CellData::formattedValue(bool forHTML, bool forceASCII, std::string* problem) const {
    const std::string plain = StringUtilities::getStringFromSafeZAQ(text);
    const std::string_view content = StringUtilities::trimmed(plain);
    std::string shown, units;
    if (content.starts_with('=')) {
        const std::string expression = StringUtilities::removeWhitespace(content.substr(1));
        // Tested after blanks are removed, so "= fileInfo(...)" is a query, too.
        const bool isQuery = expression.starts_with("fileInfo");
        try {
            shown = isQuery ? evaluateQuery(*this, expression, forceASCII) : evaluateExpression(*this, expression);
            // An expression can succeed without giving a value; the cell then shows the text for
            // undefined, and only this message tells why.
            if (problem && !isQuery && shown == undefinedText)
                *problem = UserMsg("'%1' has no value.").arg(expression);
        } catch (const Error& error) {
            shown = isQuery ? "ERROR in cell evaluation!" : "ERROR in cell expression!";
            if (problem)
                *problem = explainFailure(expression, error);
        }
    } else if (double number = 0; StringUtilities::valueAsFloat(content, number, units)) {
        // The mark is looked for in the untrimmed text, because trimming takes it away. A marked
        // "007" is shown as typed, without format or units.
        shown = plain.starts_with(textMark) ? std::string(content) : writeNumber(*this, {number, units});
    } else {
        // Text of the user may hold markup, so it doesn't go through the escaping that results get
        // below.
        return forHTML ? harmlessHtml(plain) : StringUtilities::replaceSubstring(plain, "&nbsp;", " ");
    }
    return forHTML ? escapedHtml(shown) : shown;
}

// "12" becomes "\n12" and is then shown as text, while "Pump" needs no mark and stays as it is.
std::string CellData::makeText(const std::string& text) {
    double number = 0;
    std::string units;
    return StringUtilities::valueAsFloat(text, number, units) ? textMark + text : text;
}

std::string CellData::registerStyle(DataConversionInfo& info) const {
    static const std::array<std::string, 7> sizes{"0.55", "0.7", "0.85", "1.0", "1.15", "1.3", "1.45"};
    // fontSize runs from -3 to 3, which gives the indices 0 to 6; 0 is the normal size, "1.0".
    std::string look = "  font-size: " + sizes[static_cast<size_t>(fontSize + 3)] + "em;\n";
    look += bold ? "  font-weight: bold;\n" : "  font-weight: normal;\n";
    look += italic ? "  font-style: italic;\n" : "  font-style: normal;\n";
    look += underline ? "  text-decoration: underline;\n" : "  text-decoration: none;\n";
    look += "  text-align: " + StringUtilities::toLowerCase(alignment) + ";\n";
    look += "  color: #" + textColour + ";\n  background-color: #" + backgroundColour + "\n";
    // The look itself is the key: cells with the same look get the class made for the first of
    // them. An empty answer means that there is none yet, and the counter then gives the new class
    // a name of its own.
    std::string styleClass = info.getStyleClass(look);
    if (styleClass.empty()) {
        styleClass = "TDStyle" + std::to_string(info.incrementItemCounter(DataConversionInfo::tableStyle));
        info.addStyle(look, styleClass, "TD." + styleClass + " {\n" + look + "}\n");
    }
    return styleClass;
}

} // namespace yol
