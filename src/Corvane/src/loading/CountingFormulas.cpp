/*
 * Sorts the numbers in formulas by what they are used for: speeds, references, divisors or whole
 * factors. readCountingFormulas() gathers the formulas of expressions, user variables and table
 * cells into one list, and the constructor of each entry scans its text and does the sorting.
 * FormulaParts then follows the names from one formula to others by pointers into that list. The
 * functions at the end evaluate a formula against the open results, write a value as text and
 * compare numbers.
 */
#include "Corvane/src/loading/CountingFormulas.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQParseUtilities/TableCell.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace yol {

using expressions::Symbol;
using expressions::Token;

namespace {

// Whether the units convert to radian s^-1 decides what is a speed. The magnitude is given, so
// "1450 [rev min^-1]" yields about 151.8, and 0 stands for all that is no speed.
float speedOf(const Token& word) {
    float speed = 0;
    const bool isSpeed =
        word.kind == Token::number && !word.text.empty() &&
        UnitsConverter::instance().convertUnits(std::string(word.text), "radian s^-1", float(word.value), speed);
    return isSpeed ? std::abs(speed) : 0;
}

// The turns in "2 * pi * 24 [Hz]", which have no angle.
bool isFrequency(const Token& word) {
    const UnitsConverter& units = UnitsConverter::instance();
    return units.dimsFromUnits(std::string(word.text)) == units.dimsFromUnits("Hz");
}

// "maxVal(abs(1450 [rev min^-1]))@Blades", but not "maxVal(Pressure / 1500 [Pa])@Blades".
bool isAtPlace(const std::vector<Token>& words, size_t i) {
    // A minus sign before the number belongs to it, so the parenthesis is looked for one word
    // further left. In "maxVal(abs(1450 [rev min^-1]))@Blades" the loop then passes both closing
    // ones and stops at the locator.
    const size_t begin = i > 0 && words[i - 1].is(Symbol::subtract) ? i - 1 : i;
    size_t behind = i + 1;
    while (words[behind].is(Symbol::close)) // the last word is an end
        ++behind;
    return begin > 0 && words[begin - 1].is(Symbol::open) && behind > i + 1 && words[behind].kind == Token::locator;
}

// "/ 1500 [Pa]", or a whole expression to which others refer. One of something only takes the units away.
bool isReference(const std::vector<Token>& words, size_t i) {
    if (words[i].text.empty() || words[i].value == 0 || std::abs(words[i].value) == 1)
        return false;
    if (i == 0 && words.size() == 2) // the last word is an end
        return true;
    // Parentheses round the number alone are peeled off in pairs: in "Pressure / (1500 [Pa])"
    // begin and end move outwards by one, and the division is found before them.
    size_t begin = i, end = i + 1;
    for (; begin > 0 && words[begin - 1].is(Symbol::open) && words[end].is(Symbol::close); --begin)
        ++end;
    const auto isProduct = [](const Token& word) { return word.is(Symbol::multiply) || word.is(Symbol::divide); };
    return (begin > 0 && isProduct(words[begin - 1])) || isProduct(words[end]) || words[end].is(Symbol::power);
}

} // namespace

CountingFormula::CountingFormula(const std::string& ownerName, const std::string& formula, const ZAQObject* ofTable)
    : owner(ownerName), text(formula), table(ofTable) {
    const std::vector<Token> words = expressions::scan(text);
    // For i = 0, i - 1 wraps round to the largest size_t, which the comparison with the size turns
    // into false. So the first word can be asked for its predecessor.
    const auto is = [&](size_t i, Symbol symbol) { return i < words.size() && words[i].is(symbol); };
    // One "pi" anywhere is enough: each frequency of this formula is then multiplied by 2 pi, so
    // that a speed of 24 is kept as about 150.8.
    const bool countsTurns =
        std::ranges::any_of(words, [](const Token& word) { return word.kind == Token::name && word.text == "pi"; });
    for (size_t i = 0; i < words.size(); ++i) {
        const Token& word = words[i];
        const bool isOfPlace = word.kind == Token::number && isAtPlace(words, i);
        asksPlaces |= isOfPlace || word.text == "if" || word.text == "Angular Velocity";
        if (word.kind == Token::name) {
            names.emplace(word.text);
            // The parenthesis tells a call from an expression or variable whose name merely begins
            // like that.
            hasTorque |= word.text.starts_with("torque") && is(i + 1, Symbol::open);
        }
        // Others are compared with one that divides.
        if (const float speed = speedOf(word); speed > 0 && !is(i - 1, Symbol::divide))
            (isOfPlace ? speedsOfPlaces : speeds)
                .insert(countsTurns && isFrequency(word) ? speed * 2 * std::numbers::pi_v<float> : speed);
        // Cut from the text with its units and spaces, so the same quantity in two spellings makes
        // two entries.
        if (word.kind == Token::number && !isOfPlace && isReference(words, i))
            references.insert(text.substr(word.position, word.length));
        if (word.kind == Token::number && word.text.empty() && word.value != 0 &&
            (is(i - 1, Symbol::divide) || words.size() == 2)) // the last word is an end
            divisors.insert(std::abs(word.value));
        // "24 * massFlow()@Inlet" gives 24, while 2.5 or a number with units gives nothing. The
        // upper bound also keeps the cast within the range of int.
        if (word.kind == Token::number && word.text.empty() && word.value >= 1 && word.value <= 10000 &&
            word.value == std::round(word.value) && (is(i + 1, Symbol::multiply) || is(i - 1, Symbol::multiply)))
            factors.insert(static_cast<int>(word.value));
    }
}

// Only cells that begin with "=" are formulas, and the sign is cut off before the scan. Each entry
// points to the table, which must live as long as the entry is used for that.
void addCells(const ZAQObject& table, CountingFormulas& formulas) {
    for (const ZAQObject* cells : table.getChildObjectsByType("TABLE CELLS"))
        for (const auto& [address, value] : cells->getParams())
            if (const std::string text = TableCell::read(value).text; text.starts_with('='))
                formulas.emplace_back(table.getName(), text.substr(1), &table);
}

CountingFormulas readCountingFormulas() {
    CountingFormulas formulas;
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        for (const auto& [name, definition] : library->getParams())
            if (ResultsExpressions::instance().getTold(name) != definition) // the next results bring their own
                formulas.emplace_back(name, definition);
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByType("USER SCALAR VARIABLE"))
        formulas.emplace_back(variable->getName(), variable->getValue("Expression"));
    for (const ZAQObject* table : ObjectDB::instance()->getAllObjectsByType("TABLE"))
        addCells(*table, formulas);
    return formulas;
}

// Keys and values point into the list, so it must not grow or be moved either while this lives.
// Cells are left out, since their owner is the table and not a name to refer to. Of two
// definitions with one name the later stays.
FormulaParts::FormulaParts(const CountingFormulas& formulas) {
    for (const CountingFormula& formula : formulas)
        if (!formula.table)
            definitions_[formula.owner] = &formula;
}

// The list grows while it is walked, hence the index in place of an iterator. The set ends
// circles: if A names B and B names A, the result is A and B. It compares pointers, so a copy of a
// listed formula could turn up a second time.
std::vector<const CountingFormula*> FormulaParts::find(const CountingFormula& formula) const {
    std::vector<const CountingFormula*> parts = {&formula};
    std::set<const CountingFormula*> seen = {&formula};
    for (size_t i = 0; i < parts.size(); ++i)
        for (const std::string& name : parts[i]->names)
            if (const auto part = definitions_.find(name);
                part != definitions_.end() && seen.insert(part->second).second)
                parts.push_back(part->second);
    return parts;
}

bool canBeRead() {
    return std::ranges::none_of(OpenCases::getCurrentCaseList(), [](const std::string& name) {
        const TROVDIImp* const results = OpenCases::getDI("", name);
        return results && results->hasFileChanged();
    });
}

// A changed file, an invalid value and an evaluation that throws an Error all give the same empty
// result.
std::optional<Quantity> findValue(const std::string& formula) {
    if (!canBeRead())
        return std::nullopt;
    try {
        const Quantity value = ExpressionEvaluator::evalSingleValue(formula, "").convertToBase();
        return value.isValid() ? std::optional(value) : std::nullopt;
    } catch (const Error&) { // they lack a variable or the place
        return std::nullopt;
    }
}

std::string showValue(Quantity value, const std::string& units) {
    if (!units.empty())
        value.convertTo(units);
    return StringUtilities::toString(value.getVal(), "%.5g") + (units.empty() ? "" : " [" + units + "]");
}

// The two numbers can't be swapped, as the tolerance is a part of the exact one: 1450 is near 1485
// with a part of 0.03, because 35 is less than 44.55. An exact 0 is matched by 0 alone.
bool isNear(double number, double exact, double part) {
    return std::abs(number - exact) <= part * std::abs(exact);
}

// Where the text has several speeds the largest one counts.
float readSpeed(const ZAQObject& domain) {
    const std::string text = domain.getValue("Angular Velocity"); // the words point into it
    float speed = 0;
    for (const Token& word : expressions::scan(text))
        speed = std::max(speed, speedOf(word));
    return speed;
}

} // namespace yol
