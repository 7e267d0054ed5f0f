#include "Corvane/src/loading/CountedRows.h"

#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/store/ResultsExpressions.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQParseUtilities/TableCell.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

using expressions::Symbol;
using expressions::Token;

namespace {

// Of an expression, a variable, or the cell of a table.
struct Formula {
    std::string owner; // its name, or that of the table
    bool isCell = false;
    std::set<int> factors;       // whole ones
    std::set<int> multiples;     // those of "6 * abs(Torque)", as macros count passages
    std::set<float> speeds;      // radian s^-1
    std::set<std::string> names; // of what it refers to
    bool hasTorque = false;
};

// Whichever way it turns; 0 for all else.
float speedOf(const Token& word) {
    float speed = 0;
    const bool isSpeed =
        word.kind == Token::number && !word.text.empty() &&
        UnitsConverter::instance().convertUnits(std::string(word.text), "radian s^-1", float(word.value), speed);
    return isSpeed ? std::abs(speed) : 0;
}

// But for those in formulas of circles: "2 * pi" counts no blades.
bool isFactor(const std::vector<Token>& words, size_t i) {
    const auto isTimes = [&](size_t at) { return at < words.size() && words[at].is(Symbol::multiply); };
    const auto isPi = [&](size_t at) { return at < words.size() && words[at].text == "pi"; };
    const bool isBefore = isTimes(i + 1), isBehind = isTimes(i - 1);
    return (isBefore || isBehind) && !(isBefore && isPi(i + 2)) && !(isBehind && isPi(i - 2));
}

Formula readFormula(const std::string& owner, const std::string& text, bool isCell = false) {
    Formula formula;
    formula.owner = owner;
    formula.isCell = isCell;
    const std::vector<Token> words = expressions::scan(text);
    const auto is = [&](size_t i, Symbol symbol) { return i < words.size() && words[i].is(symbol); };
    for (size_t i = 0; i < words.size(); ++i) {
        const Token& word = words[i];
        if (word.kind == Token::name) {
            formula.names.emplace(word.text);
            formula.hasTorque |= word.text.starts_with("torque") && is(i + 1, Symbol::open);
        }
        // Others are compared with one that divides.
        if (const float speed = speedOf(word); speed > 0 && !is(i - 1, Symbol::divide))
            formula.speeds.insert(speed);
        if (word.kind != Token::number || !word.text.empty() || word.value < 1 || word.value > 10000 ||
            word.value != std::round(word.value) || !isFactor(words, i))
            continue;
        const int factor = static_cast<int>(word.value);
        formula.factors.insert(factor);
        if (is(i + 1, Symbol::multiply) && i + 2 < words.size() && words[i + 2].text == "abs")
            formula.multiples.insert(factor);
    }
    return formula;
}

void addCells(const ZAQObject& table, std::vector<Formula>& formulas) {
    for (const ZAQObject* cells : table.getChildObjectsByType("TABLE CELLS"))
        for (const auto& [address, value] : cells->getParams())
            if (const std::string text = TableCell::read(value).text; text.starts_with('='))
                formulas.push_back(readFormula(table.getName(), text.substr(1), true));
}

// The user's expressions, variables and tables.
std::vector<Formula> readFormulas() {
    std::vector<Formula> formulas;
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        for (const auto& [name, definition] : library->getParams())
            if (ResultsExpressions::instance().getTold(name) != definition) // the next results bring their own
                formulas.push_back(readFormula(name, definition));
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByType("USER SCALAR VARIABLE"))
        formulas.push_back(readFormula(variable->getName(), variable->getValue("Expression")));
    for (const ZAQObject* table : ObjectDB::instance()->getAllObjectsByType("TABLE"))
        addCells(*table, formulas);
    return formulas;
}

// The rows of machines. Other domains have no passages, and there may be thousands of them.
std::vector<const ZAQObject*> listRows() {
    std::vector<const ZAQObject*> rows;
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        if (Periods::wantsAxis(*domain))
            rows.push_back(domain);
    return rows;
}

bool isRepeated(const ZAQObject* row) {
    return row->getIntValue("Number of Data Instances") > 1;
}

// The names of those that have such a number.
template <class Number>
using Owners = std::map<Number, std::set<std::string>>;

Owners<int> findFactors(const std::vector<Formula>& formulas) {
    Owners<int> found;
    for (const Formula& formula : formulas)
        for (const int factor : formula.factors)
            found[factor].insert(formula.owner);
    return found;
}

std::string listNames(const std::set<std::string>& names) {
    return StringUtilities::vectorToString(Names(names.begin(), names.end()), "', '");
}

void warnOfPassages(const ZAQObject& domain, int before, int now, const std::set<std::string>& names) {
    const bool wasWhole = before == 1;
    warn(UserMsg(wasWhole ? "'%1' is one of %2 equal parts round its axis now, but these still count it as the whole: "
                            "'%3'. Run their macros again, or write the new number."
                          : "'%1' no longer has %2 passages round its axis, but these still count as many: '%3'. Run "
                            "their macros again, or write the new number.")
             .arg(domain.getName())
             .arg(wasWhole ? now : before)
             .arg(listNames(names)));
}

// --- What the results tell

// What formulas count together with a torque is the speed of a rotor, or its passages. Other speeds may be anything.
struct CountedWithTorque {
    Owners<float> speeds;
    Owners<int> passages;
};

CountedWithTorque findCountedWithTorque(const std::vector<Formula>& formulas, const std::string& table) {
    std::map<std::string_view, const Formula*> definitions;
    for (const Formula& formula : formulas)
        if (!formula.isCell)
            definitions[formula.owner] = &formula;
    CountedWithTorque counted;
    for (const Formula& formula : formulas) {
        if (!table.empty() && !(formula.isCell && formula.owner == table))
            continue;
        std::vector<const Formula*> parts = {&formula};
        std::set<const Formula*> seen = {&formula};
        for (size_t i = 0; i < parts.size(); ++i)
            for (const std::string& name : parts[i]->names)
                if (const auto part = definitions.find(name);
                    part != definitions.end() && seen.insert(part->second).second)
                    parts.push_back(part->second);
        if (std::ranges::none_of(parts, &Formula::hasTorque))
            continue;
        for (const Formula* part : parts) {
            for (const float speed : part->speeds)
                counted.speeds[speed].insert(part->owner);
            for (const int passages : part->multiples)
                counted.passages[passages].insert(part->owner);
        }
    }
    return counted;
}

float getSpeed(const ZAQObject& domain) {
    const std::string text = domain.getValue("Angular Velocity"); // the words point into it
    float speed = 0;
    for (const Token& word : expressions::scan(text))
        speed = std::max(speed, speedOf(word));
    return speed;
}

// Any rotor may be meant, of any case.
void warnOfSpeeds(const Owners<float>& counted) {
    std::set<float> told;
    if (!counted.empty())
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
            if (const float speed = getSpeed(*domain); speed > 0)
                told.insert(speed);
    constexpr float rounded = 0.005f; // to three digits, as a user may write it
    for (const auto& [speed, names] : counted)
        if (!told.empty() &&
            std::ranges::none_of(told, [&](float other) { return std::abs(speed - other) <= rounded * other; }))
            warn(UserMsg(
                     "Nothing turns at %1 rpm in these results, but these count with it: '%2'. Run their macros with "
                     "'Angular Velocity' as the speed, or write that in the place of the number.")
                     .arg(StringUtilities::toString(speed * 30 / std::numbers::pi, "%.5g"))
                     .arg(listNames(names)));
}

// Silent where a row may be a whole wheel, or has data instances, which count by themselves.
void warnOfMultiples(const Owners<int>& counted, const std::set<int>& known) {
    if (counted.empty())
        return;
    const std::vector<const ZAQObject*> rows = listRows();
    const std::vector<int> counts = Periods::countPassages(rows);
    const std::set<int> told(counts.begin(), counts.end());
    if (told.empty() || told.contains(1) || std::ranges::any_of(rows, isRepeated))
        return;
    for (const auto& [passages, names] : counted)
        if (passages > 1 && !told.contains(passages) && !known.contains(passages))
            warn(UserMsg("No row of these results has %1 passages round its axis, but these count as many: '%2'. Run "
                         "their macros with the right number, or write that.")
                     .arg(passages)
                     .arg(listNames(names)));
}

} // namespace

CountedRows findCountedRows() {
    CountedRows counted;
    const Owners<int> factors = findFactors(readFormulas());
    if (factors.empty())
        return counted;
    const std::vector<const ZAQObject*> rows = listRows();
    const std::vector<int> counts = Periods::countPassages(rows);
    for (size_t i = 0; i < rows.size(); ++i)
        if (factors.contains(counts[i]))
            counted[rows[i]->getPath()] = counts[i];
    return counted;
}

void warnOfCountedRows(const CountedRows& before) {
    const std::vector<Formula> formulas = readFormulas();
    const Owners<int> factors = findFactors(formulas);
    std::set<int> told; // once for all rows with as many passages
    for (const auto& [path, passages] : before)
        if (const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path); domain && factors.contains(passages))
            if (const int now = Periods::countPassages({domain}).front();
                now != passages && told.insert(passages).second)
                warnOfPassages(*domain, passages, now, factors.at(passages));
    const CountedWithTorque counted = findCountedWithTorque(formulas, "");
    warnOfSpeeds(counted.speeds);
    warnOfMultiples(counted.passages, told);
}

void warnOfRowsInTable(const ZAQObject& table) {
    const CountedWithTorque counted = findCountedWithTorque(readFormulas(), table.getName());
    warnOfSpeeds(counted.speeds);
    warnOfMultiples(counted.passages, {});
}

void warnOfRowsCountedTwice(const ZAQObject& table) {
    std::vector<const ZAQObject*> repeated = listRows();
    std::erase_if(repeated, std::not_fn(isRepeated));
    std::vector<Formula> formulas;
    if (!repeated.empty())
        addCells(table, formulas);
    const Owners<int> factors = findFactors(formulas);
    const std::vector<int> counts = Periods::countPassages(repeated);
    for (size_t i = 0; i < repeated.size(); ++i)
        if (counts[i] > 1 && factors.contains(counts[i]))
            return warn(UserMsg("'%1' multiplies by %2, as many passages as the row of '%3' has. But '%3' has data "
                                "instances, which count by themselves: %4 passages are there already.")
                            .arg(table.getName())
                            .arg(counts[i])
                            .arg(repeated[i]->getName())
                            .arg(repeated[i]->getIntValue("Number of Data Instances")));
}

} // namespace yol
