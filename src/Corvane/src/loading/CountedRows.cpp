#include "Corvane/src/loading/CountedRows.h"

#include "Corvane/src/loading/CountedFlows.h"
#include "Corvane/src/loading/NumbersAtPlaces.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/store/OwnCases.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace yol {

namespace {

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

Owners<int> findFactors(const CountingFormulas& formulas) {
    Owners<int> found;
    for (const CountingFormula& formula : formulas)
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

CountedWithTorque findCountedWithTorque(const CountingFormulas& formulas, const ZAQObject* table) {
    const FormulaParts allParts(formulas);
    CountedWithTorque counted;
    std::set<float> compared; // at their places
    for (const CountingFormula& formula : formulas) {
        if (table && formula.table != table)
            continue;
        const std::vector<const CountingFormula*> parts = allParts.find(formula);
        if (std::ranges::none_of(parts, &CountingFormula::hasTorque))
            continue;
        for (const CountingFormula* part : parts) {
            for (const float speed : part->speeds)
                counted.speeds[speed].insert(part->owner);
            for (const float speed : part->speedsOfPlaces)
                if (formula.table)
                    compared.insert(speed);
                else
                    counted.speeds[speed].insert(part->owner);
            for (const int passages : part->multiples)
                counted.passages[passages].insert(part->owner);
        }
    }
    for (const float speed : compared)
        counted.speeds.erase(speed);
    return counted;
}

// Of all tables, or one.
void warnOfOthersAtPlaces(const CountingFormulas& formulas, const ZAQObject* table) {
    const FormulaParts allParts(formulas);
    std::map<const ZAQObject*, NumbersAtPlaces> numbers;
    for (const CountingFormula& formula : formulas)
        if (formula.table && (!table || formula.table == table))
            for (const CountingFormula* part : allParts.find(formula))
                if (part->asksPlaces)
                    numbers[formula.table].add(part->text);
    std::map<std::set<std::string>, std::set<std::string>> tables; // by what they don't agree on
    for (const auto& [each, atPlaces] : numbers) {
        const CasesOfTable ofTable(*each);
        tables[atPlaces.findOthers()].insert(each->getName());
    }
    for (const auto& [others, names] : tables)
        if (!others.empty())
            warn(UserMsg("These tables count with what the results don't have: '%1'. Run their macros with what they "
                         "have:\n\n  %2")
                     .arg(listNames(names))
                     .arg(StringUtilities::vectorToString(Names(others.begin(), others.end()), "\n  ")));
}

// Any rotor may be meant, of any case.
void warnOfSpeeds(const Owners<float>& counted) {
    std::set<float> told;
    if (!counted.empty())
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
            if (const float speed = readSpeed(*domain); speed > 0)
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

CountedRows findCountedRows(const CountingFormulas& formulas) {
    CountedRows counted;
    const Owners<int> factors = findFactors(formulas);
    if (factors.empty())
        return counted;
    const std::vector<const ZAQObject*> rows = listRows();
    const std::vector<int> counts = Periods::countPassages(rows);
    for (size_t i = 0; i < rows.size(); ++i)
        if (factors.contains(counts[i]))
            counted[rows[i]->getPath()] = counts[i];
    return counted;
}

void warnOfCountedRows(const CountedRows& before, const CountingFormulas& formulas) {
    const Owners<int> factors = findFactors(formulas);
    std::set<int> told; // once for all rows with as many passages
    for (const auto& [path, passages] : before)
        if (const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path); domain && factors.contains(passages))
            if (const int now = Periods::countPassages({domain}).front();
                now != passages && told.insert(passages).second)
                warnOfPassages(*domain, passages, now, factors.at(passages));
    const CountedWithTorque counted = findCountedWithTorque(formulas, nullptr);
    warnOfOthersAtPlaces(formulas, nullptr);
    warnOfSpeeds(counted.speeds);
    warnOfMultiples(counted.passages, told);
}

void warnOfRowsInTable(const ZAQObject& table) {
    const CountingFormulas formulas = readCountingFormulas();
    const CountedWithTorque counted = findCountedWithTorque(formulas, &table);
    warnOfOthersAtPlaces(formulas, &table);
    warnOfSpeeds(counted.speeds);
    warnOfMultiples(counted.passages, {});
    warnOfFlowsInTable(table);
    findCountedFlows(formulas); // to be remembered
}

void warnOfRowsCountedTwice(const ZAQObject& table) {
    std::vector<const ZAQObject*> repeated = listRows();
    std::erase_if(repeated, std::not_fn(isRepeated));
    CountingFormulas formulas;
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
