/*
 * Converts between the stored text of a table cell and its members, and between cell names and
 * positions. StoredCell cuts a value into the quoted text and the items behind it; read takes the
 * members from those items, and write puts them out in the same order. validateTableCellValue
 * decides what is stored: a value without a pair of quotes passes, a quoted text alone is
 * completed, and a longer value is checked and kept as it stands.
 */
#include "yol/ZAQParseUtilities/TableCell.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <limits>
#include <tuple>

namespace yol {

namespace {

constexpr size_t none = std::string_view::npos;

// Where the members stand behind the text.
enum Item {
    // The order is that of write(), so both have to change together; numItems stays last because
    // it gives the array size.
    boldItem,
    italicItem,
    underlineItem,
    alignmentItem,
    wrapItem,
    sizeItem,
    // Only holds the place: read() ignores it and write() puts a fixed text there.
    fontItem,
    spanItem,
    formatItem,
    unitsItem,
    backgroundItem,
    colourItem,
    valueItem,
    numItems
};

// Holds views into the value, which must outlive it.
struct StoredCell {
    std::string_view text;
    std::array<std::string_view, numItems> items{};
    size_t count = 0; // of the items that are given
    bool isQuoted = false;

    explicit StoredCell(std::string_view value) {
        // Takes the first quote and the last, so quotes and commas inside the text do not split
        // it: "a, b", True gives the text a, b and one item. With no quote or a single one both
        // positions are equal, and the value counts as unquoted.
        const size_t first = value.find('"'), last = value.rfind('"');
        isQuoted = first != last;
        text = value.substr(first == none ? 0 : first + 1, isQuoted ? last - first - 1 : none);
        // An empty item between two commas counts too; what follows the last known item is
        // dropped.
        for (size_t comma = isQuoted ? value.find(',', last) : none; comma != none && count < numItems;) {
            const size_t begin = comma + 1;
            comma = value.find(',', begin);
            items[count++] = StringUtilities::trimmed(value.substr(begin, comma - begin));
        }
    }
};

// 0 without one; the largest int for one beyond it.
int leadingInteger(std::string_view text) {
    // from_chars leaves the 0 alone when no number stands at the front, and stops behind one:
    // "12|3" gives 12.
    int number = 0;
    const auto error = std::from_chars(text.data(), text.data() + text.size(), number).ec;
    return error == std::errc::result_out_of_range ? std::numeric_limits<int>::max() : number;
}

std::pair<int, int> parseSpan(std::string_view item) {
    // "2|3" gives 2 and 3. Without a bar npos + 1 is 0, so both read the same number, and "2"
    // gives 2 and 2. Missing, zero and negative numbers become 1.
    return {std::max(leadingInteger(item), 1), std::max(leadingInteger(item.substr(item.find('|') + 1)), 1)};
}

bool consistsOf(std::string_view text, std::string_view characters) {
    return text.find_first_not_of(characters) == none;
}

// "%", digits, a point and digits, and the letter.
bool isNumberFormat(std::string_view item) {
    constexpr size_t most = 10;
    // "%10.3e" passes; "%s", "%*f" and "%5.1.2f" do not, so an accepted format takes exactly one
    // floating-point number.
    return item.size() >= 2 && item.size() < most && item.front() == '%' &&
           consistsOf(item.substr(item.size() - 1), "eEfF") &&
           consistsOf(item.substr(1, item.size() - 2), "0123456789.") && item.find('.') == item.rfind('.');
}

} // namespace

std::optional<CellAddress> CellAddress::find(std::string_view name) {
    const size_t digits = std::min(name.find_first_of("0123456789"), name.size());
    const std::string letters = StringUtilities::toUpperCase(name.substr(0, digits));
    const int row = leadingInteger(name.substr(digits));
    // A name without digits has row 0 and fails here, as does a row too big for an int. "c12"
    // gives row 11 and column 2.
    if (letters.empty() || !consistsOf(letters, "ABCDEFGHIJKLMNOPQRSTUVWXYZ") || row < 1 || row > mostRows)
        return std::nullopt;
    return CellAddress{row - 1, letters.size() == 1 ? letters[0] - 'A' : 0};
}

CellAddress parseCellAddress(std::string_view name) {
    const std::optional<CellAddress> address = CellAddress::find(name);
    if (!address)
        throw data::error(UserMsg("'%1' is no cell of a table. Cells are named A1 to Z%2.")
                              .arg(std::string(name))
                              .arg(CellAddress::mostRows));
    return *address;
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
    // Nothing stands behind the text yet, so the other members are filled in, with a number format
    // that suits the text.
    if (stored.back() == '"')
        return TableCell{.text = std::string(cell.text), .numberFormat = chooseNumberFormat(std::string(cell.text))}
            .write();
    // At least nine items must be there, up to the number format; units, colours and the last flag
    // may be missing.
    if (cell.count <= formatItem)
        throw data::error(UserMsg("The Table Cell value for '%1' does not have the correct format.").arg(name));
    const std::string_view span = cell.items[spanItem];
    const auto [rows, columns] = parseSpan(span);
    // address.row counts from 0, so a cell in row 1000000 may span one row only.
    if (std::ranges::count(span, '|') != 1 || rows > CellAddress::mostRows - address.row ||
        columns > CellAddress::mostColumns)
        throw data::error(UserMsg("The Table Cell value for '%1' does not have the correct format. "
                                  "The span information '%2' is incorrect.")
                              .arg(name)
                              .arg(std::string(span)));
    return stored;
}

TableCell TableCell::read(std::string_view value) {
    const StoredCell stored(value);
    const auto& items = stored.items;
    TableCell cell{std::string(stored.text)};
    for (const auto& [item, flag] : {std::pair{boldItem, &cell.bold},
                                     {italicItem, &cell.italic},
                                     {underlineItem, &cell.underline},
                                     {wrapItem, &cell.wraps},
                                     {unitsItem, &cell.showUnits},
                                     {valueItem, &cell.showValue}})
        if (StringUtilities::isBoolean(items[item]))
            *flag = StringUtilities::isTrue(items[item]);
    if (items[alignmentItem] == "Center" || items[alignmentItem] == "Right")
        cell.alignment = items[alignmentItem];
    // A missing size reads as 0, which is the default anyway.
    if (const int size = leadingInteger(items[sizeItem]); size >= -3 && size <= 3)
        cell.fontSize = size;
    if (consistsOf(items[spanItem], "0123456789|"))
        std::tie(cell.rowSpan, cell.columnSpan) = parseSpan(items[spanItem]);
    if (isNumberFormat(items[formatItem]))
        cell.numberFormat = items[formatItem];
    // The test for an empty item is needed, as consistsOf is true for an empty text.
    for (const auto& [item, colour] :
         {std::pair{backgroundItem, &cell.backgroundColour}, {colourItem, &cell.textColour}})
        if (!items[item].empty() && consistsOf(items[item], "0123456789ABCDEFabcdef"))
            *colour = items[item];
    return cell;
}

std::string TableCell::write() const {
    const auto word = StringUtilities::boolToString;
    return StringUtilities::vectorToString(
        Names{'"' + text + '"', word(bold), word(italic), word(underline), alignment, word(wraps),
              std::to_string(fontSize), "Font Name", std::to_string(rowSpan) + "|" + std::to_string(columnSpan),
              numberFormat, word(showUnits), backgroundColour, textColour, showValue ? "true" : "false"},
        ", ");
}

std::string numberFormatOf(std::string_view number) {
    const size_t exponent = std::min(number.find_first_of("eE"), number.size());
    const size_t point = std::min(number.find('.'), exponent);
    const size_t decimals = exponent - std::min(point + 1, exponent);
    // A leading zero counts as padding when more than one character stands before the point:
    // "007.5" gives "%05.1f", but "0.5" gives "%.1f". The width includes the point.
    const bool isPadded = number.starts_with('0') && point > 1;
    return "%" + (isPadded ? "0" + std::to_string(exponent) : "") + "." + std::to_string(decimals) +
           (exponent < number.size() ? "e" : "f");
}

std::string chooseNumberFormat(const std::string& text) {
    const std::string usual = TableCell().numberFormat;
    std::string number, units;
    double value = 0, shown = 0;
    if (!StringUtilities::valueAsFloat(text, number, units) || !StringUtilities::toNumber(number, value))
        return usual;
    const std::string exact = numberFormatOf(number);
    const bool isPadded = exact.starts_with("%0");
    const std::string rounded(StringUtilities::trimmed(StringUtilities::toString(value, usual)));
    // "1.25" survives the usual format as 1.250e+00 and gets it; "1.23456" would be shown as
    // 1.235e+00, so it gets "%.5f". Zeros in front do not change the value, so isPadded has to be
    // tested by itself.
    return !isPadded && StringUtilities::toNumber(rounded, shown) && shown == value ? usual : exact;
}

} // namespace yol
