#include "Corvane/src/reports/CellData.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/views/TextQueryEvaluator.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsUtilities.h"
#include "yol/Utilities/HtmlFilter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/DataConversionInfo.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <charconv>

namespace yol {

namespace {

constexpr size_t none = std::string_view::npos;
const std::string textMark = "\n"; // in front of a text that would else be a number

// Where the members stand behind the text.
enum Item {
    boldItem,
    italicItem,
    underlineItem,
    alignmentItem,
    wrapItem,
    sizeItem,
    fontItem,
    spanItem,
    formatItem,
    unitsItem,
    backgroundItem,
    colourItem,
    valueItem,
    numItems
};

struct StoredCell {
    std::string_view text;
    std::array<std::string_view, numItems> items{};
    size_t count = 0; // of the items that are given
    bool isQuoted = false;

    explicit StoredCell(std::string_view value) {
        const size_t first = value.find('"'), last = value.rfind('"');
        isQuoted = first != last;
        text = value.substr(first == none ? 0 : first + 1, isQuoted ? last - first - 1 : none);
        for (size_t comma = isQuoted ? value.find(',', last) : none; comma != none && count < numItems;) {
            const size_t begin = comma + 1;
            comma = value.find(',', begin);
            items[count++] = StringUtilities::trimmed(value.substr(begin, comma - begin));
        }
    }
};

// 0 without one; the largest int for one beyond it.
int leadingInteger(std::string_view text) {
    int number = 0;
    const auto error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
    return error == std::errc::result_out_of_range ? std::numeric_limits<int>::max() : number;
}

std::pair<int, int> parseSpan(std::string_view item) {
    return {std::max(leadingInteger(item), 1), std::max(leadingInteger(item.substr(item.find('|') + 1)), 1)};
}

bool consistsOf(std::string_view text, std::string_view characters) {
    return text.find_first_not_of(characters) == none;
}

bool isNumberFormat(std::string_view item) {
    return item.size() >= 2 && item.size() < 10 && item.front() == '%' &&
           consistsOf(item.substr(item.size() - 1), "eEfF") &&
           consistsOf(item.substr(1, item.size() - 2), "0123456789.");
}

[[noreturn]] void refuse(const UserMsg& message, const CodePlace& place = CodePlace::current()) {
    throw data::error(message, place);
}

// ---- What a cell shows

std::string writeNumber(const CellData& cell, const Quantity& quantity) {
    const bool isDefined = quantity.isValid() && quantity.getVal() != std::numeric_limits<float>::max();
    std::string result;
    if (cell.showValue)
        result =
            isDefined
                ? StringUtilities::removeWhitespace(StringUtilities::toString(quantity.getVal(), cell.numberFormat))
                : "Undefined";
    if (isDefined && cell.showUnits && !quantity.getUnits().empty() && quantity.getUnits() != "kg kg^-1")
        result += " [" + quantity.getUnits() + "]";
    return result;
}

std::string evaluateExpression(const CellData& cell, const std::string& expression) {
    Quantity quantity = ExpressionEvaluator::evalSingleValue(expression, "");
    const EngineUnitSystemHandler& units = *EngineUnitSystemHandler::instance();
    if (quantity.isValid() && UnitsUtilities::requiresAbsoluteTemperatureConversion(units, quantity))
        quantity = UnitsUtilities::convertToAbsoluteTemperatureUserUnits(units, quantity);
    else if (quantity.isValid())
        quantity.convertTo(units.getPreferredUnitsFromUnits(quantity.getUnits()));
    return writeNumber(cell, quantity);
}

struct FileInfoQuery {
    std::string query, argument, locations;
};

FileInfoQuery parseFileInfoQuery(std::string_view expression) {
    const std::string_view inner = expression.substr(expression.find('(') + 1);
    Names parts = StringUtilities::stringToVectorQuoted(inner.substr(0, inner.rfind(')')), ',');
    const size_t given = parts.size();
    parts.resize(3);
    if (parts[0] != "filename" && parts[0] != "filepath")
        return {parts[0], parts[1], parts[given >= 3 ? 2 : 1]};
    const Names cases = OpenCases::getCurrentCaseList();
    return {"filename", parts[0] == "filename" ? "name" : "path",
            given >= 2 || cases.empty() ? parts[1] : cases.back()};
}

std::string evaluateQuery(const CellData& cell, const std::string& expression, bool forceASCII) {
    const auto [query, argument, locations] = parseFileInfoQuery(expression);
    const std::string answer = TextQueryEvaluator().evaluate(query, argument, locations, forceASCII);
    double time = 0;
    std::string units; // the user's already
    if (StringUtilities::toLowerCase(query) == "timevalue" && StringUtilities::valueAsFloat(answer, time, units))
        return writeNumber(cell, {time, StringUtilities::removeWhitespace(units)});
    return StringUtilities::removeWhitespace(answer);
}

} // namespace

CellAddress parseCellAddress(std::string_view name) {
    const size_t digits = std::min(name.find_first_of("0123456789"), name.size());
    const std::string letters = StringUtilities::toUpperCase(name.substr(0, digits));
    const int row = leadingInteger(name.substr(digits));
    if (letters.empty() || !consistsOf(letters, "ABCDEFGHIJKLMNOPQRSTUVWXYZ") || row < 1 || row > CellAddress::mostRows)
        refuse(UserMsg("'%1' is no cell of a table. Cells are named A1 to Z%2.")
                   .arg(std::string(name))
                   .arg(CellAddress::mostRows));
    return {row - 1, letters.size() == 1 ? letters[0] - 'A' : 0};
}

std::string cellAddress(int row, int column) {
    return static_cast<char>('A' + column) + std::to_string(row + 1);
}

std::string validateTableCellValue(const std::string& name, const std::string& value) {
    const CellAddress address = parseCellAddress(name);
    const std::string stored = StringUtilities::removeWhitespace(value);
    const StoredCell cell(stored);
    if (!cell.isQuoted)
        return stored;
    static const std::string usualFormat = CellData().write().substr(2); // behind the quotes
    if (stored.back() == '"')
        return stored + usualFormat;
    if (cell.count <= formatItem)
        refuse(UserMsg("The Table Cell value for '%1' does not have the correct format.").arg(name));
    const std::string_view span = cell.items[spanItem];
    const auto [rows, columns] = parseSpan(span);
    if (std::ranges::count(span, '|') != 1 || rows > CellAddress::mostRows - address.row ||
        columns > CellAddress::mostColumns)
        refuse(UserMsg("The Table Cell value for '%1' does not have the correct format. "
                       "The span information '%2' is incorrect.")
                   .arg(name)
                   .arg(std::string(span)));
    return stored;
}

CellData CellData::read(std::string_view value) {
    const StoredCell stored(value);
    const auto& items = stored.items;
    CellData cell{std::string(stored.text)};
    for (const auto& [item, flag] : {std::pair{boldItem, &cell.bold},
                                     {italicItem, &cell.italic},
                                     {underlineItem, &cell.underline},
                                     {unitsItem, &cell.showUnits},
                                     {valueItem, &cell.showValue}})
        if (StringUtilities::isBoolean(items[item]))
            *flag = StringUtilities::isTrue(items[item]);
    if (items[alignmentItem] == "Center" || items[alignmentItem] == "Right")
        cell.alignment = items[alignmentItem];
    if (const int size = leadingInteger(items[sizeItem]); size >= -3 && size <= 3)
        cell.fontSize = size;
    if (consistsOf(items[spanItem], "0123456789|"))
        std::tie(cell.rowSpan, cell.columnSpan) = parseSpan(items[spanItem]);
    if (isNumberFormat(items[formatItem]))
        cell.numberFormat = items[formatItem];
    for (const auto& [item, colour] :
         {std::pair{backgroundItem, &cell.backgroundColour}, {colourItem, &cell.textColour}})
        if (!items[item].empty() && consistsOf(items[item], "0123456789ABCDEFabcdef"))
            *colour = items[item];
    return cell;
}

std::string CellData::write() const {
    const auto word = StringUtilities::boolToString;
    return StringUtilities::vectorToString(
        Names{'"' + text + '"', word(bold), word(italic), word(underline), alignment, "False", std::to_string(fontSize),
              "Font Name", std::to_string(rowSpan) + "|" + std::to_string(columnSpan), numberFormat, word(showUnits),
              backgroundColour, textColour, showValue ? "true" : "false"},
        ", ");
}

std::string CellData::formattedValue(bool forHTML, bool forceASCII, std::string* problem) const {
    const std::string plain = StringUtilities::getStringFromSafeZAQ(text);
    const std::string_view content = StringUtilities::trimmed(plain);
    std::string shown, units;
    if (content.starts_with('=')) {
        const std::string expression = StringUtilities::removeWhitespace(content.substr(1));
        const bool isQuery = expression.starts_with("fileInfo");
        try {
            shown = isQuery ? evaluateQuery(*this, expression, forceASCII) : evaluateExpression(*this, expression);
        } catch (const Error& error) {
            shown = isQuery ? "ERROR in cell evaluation!" : "ERROR in cell expression!";
            if (problem)
                *problem = error.getMessage();
        }
    } else if (double number = 0; StringUtilities::valueAsFloat(content, number, units)) {
        shown = plain.starts_with(textMark) ? std::string(content) : writeNumber(*this, {number, units});
    } else {
        return forHTML ? harmlessHtml(plain) : StringUtilities::replaceSubstring(plain, "&nbsp;", " ");
    }
    return forHTML ? escapedHtml(shown) : shown;
}

std::string CellData::makeText(const std::string& text) {
    double number = 0;
    std::string units;
    return StringUtilities::valueAsFloat(text, number, units) ? textMark + text : text;
}

std::string CellData::registerStyle(DataConversionInfo& info) const {
    static const std::array<std::string, 7> sizes{"0.55", "0.7", "0.85", "1.0", "1.15", "1.3", "1.45"};
    std::string look = "  font-size: " + sizes[static_cast<size_t>(fontSize + 3)] + "em;\n";
    look += bold ? "  font-weight: bold;\n" : "  font-weight: normal;\n";
    look += italic ? "  font-style: italic;\n" : "  font-style: normal;\n";
    look += underline ? "  text-decoration: underline;\n" : "  text-decoration: none;\n";
    look += "  text-align: " + StringUtilities::toLowerCase(alignment) + ";\n";
    look += "  color: #" + textColour + ";\n  background-color: #" + backgroundColour + "\n";
    std::string styleClass = info.getStyleClass(look);
    if (styleClass.empty()) {
        styleClass = "TDStyle" + std::to_string(info.incrementItemCounter(DataConversionInfo::tableStyle));
        info.addStyle(look, styleClass, "TD." + styleClass + " {\n" + look + "}\n");
    }
    return styleClass;
}

} // namespace yol
