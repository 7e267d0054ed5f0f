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

#include <cmath>

namespace yol {

using expressions::Token;

namespace {

// The names of those that have such a number.
struct Formulas {
    std::map<int, std::set<std::string>> byFactor;  // a whole one
    std::map<float, std::set<std::string>> bySpeed; // radian s^-1
};

float speedOf(const Token& word) {
    float speed = 0;
    const bool isSpeed =
        word.kind == Token::number && !word.text.empty() &&
        UnitsConverter::instance().convertUnits(std::string(word.text), "radian s^-1", float(word.value), speed);
    return isSpeed ? std::abs(speed) : 0;
}

// But for those in formulas of circles: "2 * pi" counts no blades.
bool isFactor(const std::vector<Token>& words, size_t i) {
    const auto isTimes = [&](size_t at) { return at < words.size() && words[at].is(expressions::Symbol::multiply); };
    const auto isPi = [&](size_t at) { return at < words.size() && words[at].text == "pi"; };
    const bool isBefore = isTimes(i + 1), isBehind = isTimes(i - 1);
    return (isBefore || isBehind) && !(isBefore && isPi(i + 2)) && !(isBehind && isPi(i - 2));
}

void addNumbers(const std::string& formula, const std::string& name, Formulas& found) {
    const std::vector<Token> words = expressions::scan(formula);
    for (size_t i = 0; i < words.size(); ++i) {
        if (const float speed = speedOf(words[i]); speed > 0)
            found.bySpeed[speed].insert(name);
        if (const double number = words[i].value; words[i].kind == Token::number && words[i].text.empty() &&
                                                  number >= 1 && number <= 10000 && number == std::round(number) &&
                                                  isFactor(words, i))
            found.byFactor[static_cast<int>(number)].insert(name);
    }
}

void addCells(const ZAQObject& table, Formulas& found) {
    for (const ZAQObject* cells : table.getChildObjectsByType("TABLE CELLS"))
        for (const auto& [address, value] : cells->getParams())
            if (const std::string text = TableCell::read(value).text; text.starts_with('='))
                addNumbers(text.substr(1), table.getName(), found);
}

// The user's expressions, variables and tables.
Formulas findFormulas() {
    Formulas found;
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        for (const auto& [name, definition] : library->getParams())
            if (ResultsExpressions::instance().getTold(name) != definition) // the next results bring their own
                addNumbers(definition, name, found);
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByType("USER SCALAR VARIABLE"))
        addNumbers(variable->getValue("Expression"), variable->getName(), found);
    for (const ZAQObject* table : ObjectDB::instance()->getAllObjectsByType("TABLE"))
        addCells(*table, found);
    return found;
}

float getSpeed(const ZAQObject& domain) {
    return readSpeed(domain.getValue("Angular Velocity"));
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

} // namespace

float readSpeed(const std::string& text) {
    float speed = 0;
    for (const Token& word : expressions::scan(text))
        speed = std::max(speed, speedOf(word));
    return speed;
}

CountedRows findCountedRows() {
    CountedRows rows;
    const Formulas formulas = findFormulas();
    std::vector<const ZAQObject*> machine; // others have no passages, and perhaps thousands of domains
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN")) {
        if (const float speed = formulas.bySpeed.empty() ? 0 : getSpeed(*domain); speed > 0)
            rows[domain->getPath()].speed = speed;
        if (!formulas.byFactor.empty() && Periods::wantsAxis(*domain))
            machine.push_back(domain);
    }
    const std::vector<int> counts = Periods::countPassages(machine);
    for (size_t i = 0; i < machine.size(); ++i)
        if (formulas.byFactor.contains(counts[i]))
            rows[machine[i]->getPath()].passages = counts[i];
    return rows;
}

void warnOfCountedRows(const CountedRows& before) {
    const Formulas formulas = before.empty() ? Formulas() : findFormulas();
    std::set<float> told; // once for all rows with as many passages, or as fast
    for (const auto& [path, row] : before) {
        const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path);
        if (!domain)
            continue;
        if (const auto counting = formulas.byFactor.find(row.passages); counting != formulas.byFactor.end())
            if (const int now = Periods::countPassages({domain}).front();
                now != row.passages && told.insert(float(row.passages)).second)
                warnOfPassages(*domain, row.passages, now, counting->second);
        for (const auto& [speed, names] : formulas.bySpeed) {
            const float missBefore = std::abs(speed - row.speed), missNow = std::abs(speed - getSpeed(*domain));
            constexpr float rounded = 0.01f, same = 0.001f; // as a user writes it, and as a file does
            if (missBefore < rounded * row.speed && missNow > missBefore + same * row.speed &&
                told.insert(-speed).second)
                warn(UserMsg("'%1' turns at another speed now, but these still count with %2 rpm: '%3'. Run their "
                             "macros again, or write 'Angular Velocity' in the place of the number.")
                         .arg(domain->getName())
                         .arg(StringUtilities::toString(speed * 30 / std::numbers::pi, "%.5g"))
                         .arg(listNames(names)));
        }
    }
}

void warnOfRowsCountedTwice(const ZAQObject& table) {
    std::vector<const ZAQObject*> repeated;
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        if (domain->getIntValue("Number of Data Instances") > 1 && Periods::wantsAxis(*domain))
            repeated.push_back(domain);
    Formulas formulas;
    if (!repeated.empty())
        addCells(table, formulas);
    const std::vector<int> counts = Periods::countPassages(repeated);
    for (size_t i = 0; i < repeated.size(); ++i)
        if (counts[i] > 1 && formulas.byFactor.contains(counts[i]))
            return warn(UserMsg("'%1' multiplies by %2, as many passages as the row of '%3' has. But '%3' has data "
                                "instances, which count by themselves: %4 passages are there already.")
                            .arg(table.getName())
                            .arg(counts[i])
                            .arg(repeated[i]->getName())
                            .arg(repeated[i]->getIntValue("Number of Data Instances")));
}

} // namespace yol
