/*
 * Reads tables from text files, both exports with parts such as [Name] and [Data] and plain tables
 * without them, into sections with columns of numbers. parse passes on each line; parseLine
 * switches the part at a keyword in brackets and else treats the line by the part it is in. In a
 * table, the first row settles separator and titles, the first row of numbers may still correct
 * both, and the rows after that rely on them. The separator, the part and the last section are
 * shared by these steps, so their order matters. A row that doesn't fit throws an error with file
 * and line.
 */
#include "yol/GeomDataAccess/CSVParser.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/Utilities/Utf8.h"

#include <fstream>

namespace yol {

namespace {

constexpr std::string_view blanks = " \t\r\v\f";
constexpr std::string_view histogramMark = "(Histogram Data)";

bool isOneOf(std::string_view characters, char c) {
    return characters.find(c) != std::string_view::npos;
}

// Where no commas part the fields, one may stand before the decimals.
bool readScalar(std::string_view field, char separator, double& value) {
    // In a file with semicolons, "1,5" is read as 1.5. Two commas or more, as in "1,234,567",
    // can't mark decimals and stay as they are.
    const bool hasDecimalComma = separator != ',' && std::ranges::count(field, ',') == 1;
    return readTextValue(hasDecimalComma ? StringUtilities::replaceSubstring(field, ",", ".") : field, value);
}

// "(null, null, null)" has none.
bool readLength(std::string_view components, char separator, double& length) {
    double sum = 0;
    for (const std::string& part : StringUtilities::stringToVector(components, separator)) {
        double component = 0;
        if (part.empty() && separator == ' ') // one of several blanks
            continue;
        if (!readScalar(part, separator, component))
            return false;
        // One undefined component makes the sum infinite, and later ones can't bring it back.
        sum += component == UNDEFINED ? INFINITY : component * component;
    }
    // (3, 4) gives sqrt(9 + 16) = 5. A sum that overflowed ends up undefined like one with an
    // undefined component.
    length = sum < INFINITY ? std::sqrt(sum) : UNDEFINED;
    return true;
}

// A vector in brackets counts by its length. Exports part its components as they part the fields, other programs with
// commas in any file.
bool readNumber(std::string_view field, char separator, double& value) {
    if (field.size() < 3 || !isOneOf("([{<", field.front()))
        return readScalar(field, separator, value);
    if (!isOneOf(")]}>", field.back()))
        return false;
    const std::string_view components = field.substr(1, field.size() - 2);
    // The semicolon comes before the comma, which can then mark decimals: "(1,5; 2)" is 1.5 and 2,
    // with length 2.5. The comma is tried even where there is none, so that "(5)" counts as a
    // vector with one component.
    return std::ranges::any_of(std::string_view(";\t, "), [&](char between) {
        return (isOneOf(components, between) || between == ',') && readLength(components, between, value);
    });
}

// "313.15 [K]", as cells of tables have it. In the units of its column, which it may be the first to tell.
bool readQuantity(std::string_view field, CSVParser::Column& column, double& value) {
    Quantity quantity{std::string(field)};
    if (!quantity.isValid() || quantity.getUnits().empty())
        return false;
    // The first cell with units sets those of a column that has none. If it was in bar, a later
    // "100000 [Pa]" is stored as 1.
    if (column.units.empty())
        column.units = quantity.getUnits();
    // A cell whose units don't fit the column counts as text, not as a number.
    if (!UnitsConverter::instance().canConvert(quantity.getUnits(), column.units))
        return false;
    value = quantity.convertTo(column.units).getVal();
    return true;
}

// Blanks stand in titles, too, which then end at their units: "Node Number X [ m ] Total Pressure [ Pa ]".
std::vector<std::string_view> splitAtUnits(std::string_view header) {
    // This title has no units to end at, so without the exception it would become one with the
    // next: "Node Number X [ m ]".
    constexpr std::string_view withoutUnits = "Node Number ";
    std::vector<std::string_view> titles;
    for (size_t end = 0; !header.empty(); header = StringUtilities::trimmed(header.substr(end))) {
        // Without another ']', the end is the whole rest. It is at least 1, so each round shortens
        // the header and the loop ends.
        end =
            header.starts_with(withoutUnits) ? withoutUnits.size() : std::min(header.find(']'), header.size() - 1) + 1;
        titles.push_back(StringUtilities::trimmed(header.substr(0, end)));
    }
    return titles;
}

std::string_view withoutQuotes(std::string_view field) {
    const bool isQuoted = field.size() > 1 && field.front() == '"' && field.back() == '"';
    return isQuoted ? StringUtilities::trimmed(field.substr(1, field.size() - 2)) : field;
}

std::string_view withoutEnd(std::string_view text, std::string_view characters) {
    // If nothing else is in the text, npos + 1 wraps around to 0 and the result is empty.
    return text.substr(0, text.find_last_not_of(characters) + 1);
}

} // namespace

void CSVParser::parse() {
    // Starts over, so an object can parse again. After an error, the sections read up to then
    // remain.
    sections_.clear();
    nextName_.clear();
    frame_.clear();
    part_ = Part::none;
    lineNumber_ = 0;
    std::ifstream file = openInput(fileName_);
    if (!file)
        throw data::error(UserMsg("Cannot open the file '%1'.").arg(fileName_));
    for (std::string line; std::getline(file, line);) {
        // Counted before the line is parsed, so that messages count from 1.
        ++lineNumber_;
        // The converted text lives no longer than this call, so parseLine has to copy what it
        // keeps. The blanks include the '\r' of Windows line ends.
        parseLine(withoutEnd(toUtf8(std::move(line)), blanks));
    }
    // getline ends the loop at the end of the file and after a failed read alike; bad() tells them
    // apart.
    if (file.bad())
        throw data::error(UserMsg("Cannot read the file '%1'.").arg(fileName_));
}

// Spreadsheets write each row as wide as the widest. Before the first of a table nobody knows with which separators.
std::string_view CSVParser::withoutEmptyEnd(std::string_view line) const {
    constexpr std::string_view emptyText = "\"\"";
    // A comma is also the value before anything was found, so it counts as known only when the
    // table has columns.
    const bool isKnown = separator != ',' || (!sections_.empty() && !sections_.back().columns.empty());
    const std::string separators = isKnown ? std::string(1, separator) : ",;\t";
    while (separator != ' ') {
        // Takes off separators and empty texts in turns: a,b,"",, becomes a,b,"" and then a,b in
        // the next round.
        line = withoutEnd(line, separators + " \t");
        if (!line.ends_with(emptyText))
            break;
        // Two quotes may also end a text, as in "say ""hi""". They are an empty field only if a
        // separator stands before them.
        const std::string_view rest = withoutEnd(line.substr(0, line.size() - emptyText.size()), " ");
        if (rest.empty() || !isOneOf(separators, rest.back()))
            break;
        line = rest;
    }
    return line;
}

void CSVParser::parseLine(const std::string_view wholeLine) {
    // The row keeps its beginning, where a tab can stand for an empty first field; the line
    // doesn't.
    const std::string_view row = withoutEmptyEnd(wholeLine), line = StringUtilities::trimmed(row);
    // Spreadsheets may put quotes around a keyword, so they are taken off. In a name they stay, so
    // that a quoted name in brackets isn't taken for a keyword.
    const std::string_view word = part_ == Part::name ? line : withoutQuotes(line);
    // A quote left inside means several quoted fields, so the row is neither a comment nor a
    // keyword.
    const bool isAlone = !isOneOf(word, '"'); // in its row
    if (word.empty() || line.starts_with("##") || (isAlone && word.starts_with("##")))
        return;
    // A second '[' would make it a row of several bracketed fields.
    if (isAlone && word.starts_with('[') && word.ends_with(']') && word.find('[', 1) == std::string_view::npos)
        return beginPart(word.substr(1, word.size() - 2));
    switch (part_) {
    case Part::name:
        // The name waits for the next [Data]. One line is enough for it; more lines are skipped up
        // to the next keyword.
        nextName_ = withoutQuotes(line);
        part_ = Part::other;
        return;
    case Part::none: // a file without sections
        sections_.emplace_back();
        part_ = Part::data;
        [[fallthrough]];
    case Part::data: {
        // The separator must be found before the first row is split. If it is still a comma, the
        // first row of numbers gets to check it, as long as no row is stored.
        if (sections_.back().columns.empty())
            findSeparator(line);
        else if (separator == ',' && sections_.back().getNumRows() == 0)
            checkSeparator(line);
        if (!sections_.back().columns.empty())
            return readRow(split(isIndented_ ? line : row), line);
        const std::vector<std::string_view> fields = split(line);
        double number = 0;
        // One filled field that is neither a number nor a quantity such as "20 [C]" makes the row
        // a header. Otherwise the titles are left empty, readHeader numbers the columns, and the
        // row itself is read as data below.
        const bool isHeader = std::ranges::any_of(fields, [&](std::string_view field) {
            return !field.empty() && !readNumber(field, separator, number) && !Quantity(std::string(field)).isValid();
        });
        readHeader(isHeader ? fields : std::vector<std::string_view>(fields.size()));
        sections_.back().hasNames = isHeader;
        // Counts the empty fields at the end as well, which were cut off before: "X,Y,," has two
        // titles but room for four columns, and readRow may add the other two.
        mostColumns_ = split(StringUtilities::trimmed(wholeLine)).size() +
                       wholeLine.ends_with(separator); // split leaves out the last
        header_ = line;
        // If the titles begin with a tab, it is taken as indentation in all rows; if not, a tab at
        // the start of a row is an empty field.
        isIndented_ = row.starts_with('\t');
        if (!isHeader)
            readRow(fields, line);
        return;
    }
    case Part::faces:
    case Part::lines:
        return readNodes(split(line), line);
    case Part::frame:
        // Lines without '=' are skipped, and a value may hold further ones.
        if (const size_t equals = line.find('='); equals != line.npos)
            frame_[std::string(StringUtilities::trimmed(line.substr(0, equals)))] =
                StringUtilities::trimmed(line.substr(equals + 1));
        return;
    case Part::other:
        return;
    }
}

// Spreadsheets of countries where decimals follow a comma write semicolons between the fields, and others tabs.
void CSVParser::findSeparator(std::string_view firstLine) {
    // Found in an earlier table already.
    if (separator != ',')
        return;
    // If commas part the line too, another separator needs proof: each field must be a number with
    // it. "1,5;2,5" passes as 1.5 and 2.5, while a row of titles waits for checkSeparator.
    const bool hasCommas = split(firstLine).size() > 1;
    for (const char other : {';', '\t'}) {
        // split reads the member, so each candidate has to be set before it is tried.
        separator = other;
        const std::vector<std::string_view> fields = split(firstLine);
        double number = 0;
        if (fields.size() > 1 && (!hasCommas || std::ranges::all_of(fields, [&](auto field) {
                return readNumber(field, separator, number);
            })))
            return;
    }
    separator = ',';
}

// The comma in "Time;Pressure, absolute" parts no fields: the first numbers tell.
void CSVParser::checkSeparator(std::string_view firstNumbers) {
    // Blanks are tried last, and only if the numbers have no comma.
    const std::string_view others = isOneOf(firstNumbers, ',') ? ";\t" : ";\t ";
    for (const char other : others) {
        separator = other;
        const std::vector<std::string_view> fields = split(firstNumbers),
                                            names = other == ' ' ? splitAtUnits(header_) : split(header_);
        double number = 0;
        // Titles and numbers must agree in count: "Time;Pressure, absolute" over "0;1,5" gives two
        // of each with the semicolon.
        if (fields.size() > 1 && fields.size() == names.size() &&
            std::ranges::all_of(fields, [&](auto field) { return readNumber(field, separator, number); })) {
            // The columns made with the comma are replaced, which is possible because no row has
            // been stored yet.
            sections_.back().columns.clear();
            foundBlanks_ = other == ' ';
            return readHeader(names);
        }
    }
    separator = ',';
}

void CSVParser::beginPart(std::string_view keyword) {
    if (keyword == "Data") {
        // A name is used up by one section, while the frame also holds for the following ones, up
        // to the next [CoordFrame].
        sections_.emplace_back().name = nextName_;
        sections_.back().frame = frame_;
        nextName_.clear();
        if (std::exchange(foundBlanks_, false)) // its titles show only beside its numbers
            separator = ',';
        part_ = Part::data;
    } else if (keyword == "Name")
        part_ = Part::name;
    else if (keyword == "CoordFrame") {
        frame_.clear();
        part_ = Part::frame;
    } else if ((keyword == "Faces" || keyword == "Lines") && !sections_.empty())
        part_ = keyword == "Faces" ? Part::faces : Part::lines;
    else
        part_ = Part::other;
}

void CSVParser::readHeader(const std::vector<std::string_view>& fields) {
    std::vector<Column>& columns = sections_.back().columns;
    for (const std::string_view stored : fields) {
        // Inside a quoted field, a quote is written twice.
        const std::string unquoted = StringUtilities::replaceSubstring(stored, "\"\"", "\"");
        std::string_view field = unquoted;
        // The mark is no part of the title; containsHistogramData asks for the flag later.
        if (field.ends_with(histogramMark)) {
            field.remove_suffix(histogramMark.size());
            sections_.back().hasBins = true;
        }
        const size_t bracket = field.ends_with(')') ? field.npos : field.rfind('['); // an expression has its own units
        Column column;
        column.name = StringUtilities::trimmed(field.substr(0, bracket));
        // If the closing bracket is missing, the units reach to the end of the title.
        if (bracket != std::string_view::npos)
            column.units = StringUtilities::trimmed(field.substr(bracket + 1, field.find(']', bracket) - bracket - 1));
        // Has to see the units as the file writes them, so it comes before they are replaced by
        // the meant ones.
        column.pressureScale = findPressureScale(column.units);
        if (const std::string meant = findMeantUnits(column.units); !meant.empty())
            column.units = meant;
        // Counts from 1: a third column without a title becomes "Column 3".
        if (column.name.empty())
            column.name = "Column " + std::to_string(columns.size() + 1);
        columns.push_back(std::move(column));
    }
}

void CSVParser::readRow(const std::vector<std::string_view>& fields, std::string_view line) {
    std::vector<Column>& columns = sections_.back().columns;
    const size_t rows = columns.front().values.size();
    // The rows before get undefined values in a new column, so that all columns stay equally long.
    while (columns.size() < std::min(fields.size(), mostColumns_)) // those at the end had no name
        columns.push_back(
            {"Column " + std::to_string(columns.size() + 1), "", std::vector<double>(rows, UNDEFINED), ""});
    bool hasNumber = false;
    for (size_t i = 0; i < columns.size(); ++i) {
        double value = UNDEFINED;
        // A row that is too short counts as having empty fields at its end.
        const std::string_view field = i < fields.size() ? fields[i] : "";
        // A plain number comes first; only a cell that isn't one may set the units of the column.
        const bool isRead = readNumber(field, separator, value) || readQuantity(field, columns[i], value);
        hasNumber |= isRead && !field.empty();
        // Text is no error yet, since a column may consist of words. The place of the first one is
        // kept for requireNumbers, which throws when numbers are needed.
        if (!isRead && columns[i].firstWord.empty())
            columns[i].firstWord =
                "'" + fileName_ + "', line " + std::to_string(lineNumber_) + ": '" + std::string(field) + "'";
        columns[i].values.push_back(value);
    }
    // A row needs at least one number and no more fields than the columns, including those just
    // added.
    if (!hasNumber || fields.size() > columns.size())
        refuse(line);
    // Keeps pace with the values: one entry for each stored row.
    sections_.back().lineNumbers.push_back(lineNumber_);
}

void CSVParser::readNodes(const std::vector<std::string_view>& fields, std::string_view line) {
    // beginPart enters [Faces] and [Lines] only after a section was made, so there is a last one.
    Section& section = sections_.back();
    std::vector<int> nodes;
    for (const std::string_view field : fields) {
        int node = 0;
        // Nodes are row numbers of this section, counted from 0: with 4 rows, 3 is the last that
        // is accepted. The data must therefore come before its faces and lines.
        if (!StringUtilities::toNumber(field, node) || node < 0 || static_cast<size_t>(node) >= section.getNumRows())
            refuse(line);
        nodes.push_back(node);
    }
    (part_ == Part::faces ? section.faces : section.lines).push_back(std::move(nodes));
}

std::vector<std::string_view> CSVParser::split(std::string_view line) const {
    std::vector<std::string_view> fields;
    size_t begin = 0;
    int depth = 0;                       // of brackets, which hold vectors and units
    bool isText = false, isOpen = false; // a field in quotes; before the last of them
    const auto isBetween = [&](char c) { return separator == ' ' ? c == ' ' || c == '\t' : c == separator; };
    // The extra round at line.size() ends the last field, which has no separator behind it.
    for (size_t i = 0; i <= line.size(); ++i) {
        if (i < line.size()) {
            // A quote opens a text only as the first character of a field; later in it, as in 5",
            // it is a character like others.
            if (line[i] == '"' && StringUtilities::trimmed(line.substr(begin, i - begin)).empty())
                isText = true;
            // A doubled quote switches twice and so leaves the text open.
            isOpen ^= isText && line[i] == '"';
            if (isOpen)
                continue;
            depth += isOneOf("([{<", line[i]) - isOneOf(")]}>", line[i]);
            // Separators inside brackets don't count, so "(1, 2, 3)" stays one field.
            if (depth > 0 || !isBetween(line[i]))
                continue;
        }
        const std::string_view field = withoutQuotes(StringUtilities::trimmed(line.substr(begin, i - begin)));
        isText = false;
        // Empty fields keep the place of their column, but several blanks in a row are one
        // separator. With blanks, "X [ m ]" comes as two pieces, which are joined into one view
        // from the start of the first to the end of the second; both point into the same line.
        if (separator != ' ')
            fields.push_back(field);
        else if (field.starts_with('[') && !fields.empty()) // units belong to the name before
            fields.back() = std::string_view(fields.back().data(), field.data() + field.size() - fields.back().data());
        else if (!field.empty())
            fields.push_back(field);
        begin = i + 1;
    }
    // Callers that need this last field have to look at the end of the line themselves, as
    // parseLine does for mostColumns_.
    if (fields.size() > 1 && fields.back().empty())
        fields.pop_back(); // a separator at the end of the line
    return fields;
}

// Throws in each case, so callers go on without a return after it. Long lines are cut to their
// first 80 bytes.
void CSVParser::refuse(std::string_view text, const CodePlace& place) const {
    throw data::error(UserMsg("'%1', line %2: '%3' doesn't fit there.")
                          .arg(fileName_)
                          .arg(lineNumber_)
                          .arg(std::string(text.substr(0, 80))),
                      place);
}

// Takes letters as the sign of real units, so "[1]" or "[-]" have none; percent and per mille have
// no letters and are named. The unsigned char is needed because isalpha is undefined for the
// negative values that UTF-8 bytes can have as char.
bool CSVParser::Column::hasUnits() const {
    return units == "%" || units == "‰" ||
           std::ranges::any_of(units, [](unsigned char c) { return std::isalpha(c) != 0; });
}

// A column of nothing but words passes; one that mixes defined numbers with words throws.
void CSVParser::Column::checkNumbers() const {
    if (std::ranges::any_of(values, isDefined))
        requireNumbers();
}

// Stricter than checkNumbers: one word is enough to throw, even if the column has no number.
void CSVParser::Column::requireNumbers() const {
    if (!firstWord.empty())
        throw data::error(UserMsg("%1 is no number.").arg(firstWord));
}

// --- By name

const CSVParser::Section* CSVParser::find(const std::string& name) const {
    // Of several sections with the same name, the first is found. The pointer goes into sections_,
    // so it ends with the next parse.
    const auto found = std::ranges::find(sections_, name, &Section::name);
    return found == sections_.end() ? nullptr : &*found;
}

bool CSVParser::containsHistogramData(const std::string& name) const {
    const Section* section = find(name);
    if (!section || section->columns.size() < 2)
        return false;
    const Column &edges = section->columns[0], &counts = section->columns[1];
    const auto countDefined = [](const Column& column) { return std::ranges::count_if(column.values, isDefined); };
    const bool isNamedSo = section->hasBins || counts.name == "Count" || counts.name == "Percentage";
    // Bins have one edge more than counts, such as 5 edges around 4 bins. The shorter column is
    // filled up with undefined values, so the defined ones are compared.
    return isNamedSo && countDefined(edges) == countDefined(counts) + 1;
}

} // namespace yol
