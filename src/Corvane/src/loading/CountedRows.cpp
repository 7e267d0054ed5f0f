/*
 * Compares numbers in formulas with what the results have: passages of rows, speeds of rotors and
 * values at places. findCountedRows notes before a change which rows a formula counts, and
 * warnOfCountedRows takes that map afterwards to tell which counts are gone. Two other entries
 * look at one table alone. The warnings come from two helpers, one for numbers at places and
 * passages, one for speeds; they read all formulas even for a single table, since its cells may
 * count with others.
 */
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

// The names of those that have such a number.
template <class Number>
using Owners = std::map<Number, std::set<std::string>>;

std::string listNames(const std::set<std::string>& names) {
    // Only the quotes between the names are made here; the callers add the outer ones.
    return StringUtilities::vectorToString(Names(names.begin(), names.end()), "', '");
}

// Of all cases: any rotor may be meant.
std::set<float> listSpeedsOfRotors() {
    // Domains at rest are left out, and rotors with the same speed count once.
    std::set<float> speeds;
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        if (const float speed = readSpeed(*domain); speed > 0)
            speeds.insert(speed);
    return speeds;
}

// Also behind a gear, as in "torque_x()@Blades / 87 * 1500 [rpm]".
bool isOfRotor(float speed, const std::vector<const CountingFormula*>& parts, const std::set<float>& rotors) {
    // Speeds are in radians per second. 1500 rpm is 157.08; divided by 87 that is 1.806, which
    // fits a rotor with 1.8 within 2 percent. The speed itself must fit within 0.5 percent.
    constexpr double rounded = 0.005, nominal = 0.02; // to three digits, as a user may write it; that of a generator
    const auto isNearOne = [&](double own, double part) {
        return std::ranges::any_of(rotors, [&](float rotor) { return isNear(own, double(rotor), part); });
    };
    return isNearOne(double(speed), rounded) || std::ranges::any_of(parts, [&](const CountingFormula* part) {
               return std::ranges::any_of(part->divisors,
                                          [&](double ratio) { return isNearOne(double(speed) / ratio, nominal); });
           });
}

// What formulas count together with a torque is the speed of a rotor. Other speeds may be anything. Gives those that no
// rotor has.
Owners<float> findOtherSpeeds(const CountingFormulas& formulas, const ZAQObject* table) {
    Owners<float> speeds;
    if (std::ranges::none_of(formulas, &CountingFormula::hasTorque))
        return speeds;
    const std::set<float> rotors = listSpeedsOfRotors();
    // With no rotor in the results every speed would be a wrong one, so nothing is told.
    if (rotors.empty())
        return speeds;
    const FormulaParts allParts(formulas);
    Owners<float> compared; // at their places
    for (const CountingFormula& formula : formulas) {
        if (table && formula.table != table)
            continue;
        // The torque may be in another part than the speed, so the parts are asked together and
        // not the formula alone.
        const std::vector<const CountingFormula*> parts = allParts.find(formula);
        if (std::ranges::none_of(parts, &CountingFormula::hasTorque))
            continue;
        const auto add = [&](float speed, const std::string& owner) {
            if (!isOfRotor(speed, parts, rotors))
                speeds[speed].insert(owner);
        };
        for (const CountingFormula* part : parts) {
            for (const float speed : part->speeds)
                add(speed, part->owner);
            // Outside tables such a speed is treated like any other. In a table it is only noted,
            // with the owners of all parts of that formula.
            for (const float speed : part->speedsOfPlaces)
                if (!formula.table)
                    add(speed, part->owner);
                else
                    for (const CountingFormula* each : parts)
                        compared[speed].insert(each->owner);
        }
    }
    // After the loop, because a later formula may still add names. Whoever has the speed at a
    // place in a table is not told of it here.
    for (const auto& [speed, names] : compared)
        std::erase_if(speeds[speed], [&](const std::string& name) { return names.contains(name); });
    // The step before can leave a speed without owners, or make such an entry through the index
    // operator; it would become a warning that names nobody.
    std::erase_if(speeds, [](const auto& each) { return each.second.empty(); });
    return speeds;
}

// Of all formulas, or those of a table.
void warnOfOthersAtPlaces(const CountingFormulas& formulas, const ZAQObject* table, const std::set<int>& passages) {
    const FormulaParts allParts(formulas);
    // What the parts of a formula contain is gathered under the formula's table and owner, not
    // under the part's, so numbers that only make sense together are looked at together.
    std::map<std::pair<const ZAQObject*, std::string>, NumbersAtPlaces> numbers; // by table and name
    for (const CountingFormula& formula : formulas)
        if (!table || formula.table == table) {
            const auto parts = formula.table ? allParts.find(formula) : std::vector{&formula};
            // "2 * abs(torque_x()@Blades)" may belong to a coefficient. Only macros turn torques to the machine's axis.
            const bool isOfMacro =
                std::ranges::any_of(parts, [](auto* part) { return part->names.contains("Axial Direction X"); });
            for (const CountingFormula* part : parts)
                numbers[{formula.table, formula.owner}].add(*part, isOfMacro);
        }
    Owners<std::string> owners; // of what the results tell otherwise
    for (const auto& [owner, atPlaces] : numbers) {
        // Made only for an entry of a table, and declared outside the if so that it lives through
        // both searches below.
        std::optional<CasesOfTable> ofTable;
        if (owner.first)
            ofTable.emplace(*owner.first);
        std::set<std::string> others = atPlaces.findOtherPassages(passages);
        if (owner.first)
            others.merge(atPlaces.findOthers());
        // Turned round from owner to finding: what several owners share becomes one line with all
        // their names, and all lines go into a single warning.
        for (const std::string& other : others)
            owners[other].insert(owner.second);
    }
    std::string others;
    for (const auto& [other, names] : owners)
        others += "\n  '" + listNames(names) + "': " + other;
    if (!others.empty())
        warn(UserMsg("These count with what the results don't have. Run their macros with what they have, or write "
                     "that:\n%1")
                 .arg(others));
}

void warnOfOtherSpeeds(const CountingFormulas& formulas, const ZAQObject* table) {
    for (const auto& [speed, names] : findOtherSpeeds(formulas, table))
        warn(UserMsg("Nothing turns at %1 rpm in these results, but these count with it: '%2'. Run their macros with "
                     "'Angular Velocity' as the speed, or write that in the place of the number.")
                 .arg(StringUtilities::toString(speed * 30 / std::numbers::pi, "%.5g"))
                 .arg(listNames(names)));
}

} // namespace

CountedRows findCountedRows(const CountingFormulas& formulas) {
    CountedRows counted;
    std::set<int> factors;
    for (const CountingFormula& formula : formulas)
        factors.insert(formula.factors.begin(), formula.factors.end());
    // Without factors no row can match, which spares the search for periods.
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
    // A row that went from 24 to 21 passages puts 24 here. Rows that are gone are passed over, as
    // nothing can be said of them.
    std::set<int> gone;
    for (const auto& [path, passages] : before)
        if (const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path);
            domain && Periods::countPassages({domain}).front() != passages)
            gone.insert(passages);
    // Both run even if before is empty: places and speeds are compared with the present results
    // and need nothing from the earlier ones.
    warnOfOthersAtPlaces(formulas, nullptr, gone);
    warnOfOtherSpeeds(formulas, nullptr);
}

void warnOfRowsInTable(const ZAQObject& table) {
    const CountingFormulas formulas = readCountingFormulas();
    // No row has changed here, so no passages are given as gone.
    warnOfOthersAtPlaces(formulas, &table, {});
    warnOfOtherSpeeds(formulas, &table);
    warnOfOtherFlows(formulas, &table);
    findCountedFlows(formulas); // to be remembered
}

void warnOfRowsCountedTwice(const ZAQObject& table) {
    std::vector<const ZAQObject*> repeated = listRows();
    // Rows shown with one instance drop out; only where there are more can a factor for the
    // passages count them a second time.
    std::erase_if(repeated, [](const ZAQObject* row) { return row->getIntValue("Number of Data Instances") <= 1; });
    if (repeated.empty())
        return;
    const std::vector<int> passages = Periods::countPassages(repeated);
    // The passages are handed on as a set, so rows with equal counts are looked for once.
    warnOfOthersAtPlaces(readCountingFormulas(), &table, {passages.begin(), passages.end()});
}

} // namespace yol
