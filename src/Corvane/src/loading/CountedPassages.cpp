/*
 * Finds whole numbers by which formulas multiply and that equal the passages of a machine's row,
 * and warns when the row has another count later. findCountedPassages runs before the results
 * change; its map of paths and counts goes to warnOfCountedPassages afterwards. Both read the
 * formulas anew, so one that has been corrected in between is no longer named.
 */
#include "Corvane/src/loading/CountedPassages.h"

#include "Corvane/src/regions/Periods.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ExpressionsZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQParseUtilities/TableCell.h"

#include <cmath>

namespace yol {

using Formulas = std::map<int, std::set<std::string>>; // the names of those that have a factor

static void addFactors(const std::string& formula, const std::string& name, Formulas& found) {
    const std::vector<expressions::Token> words = expressions::scan(formula);
    // For the first word i - 1 wraps round to the largest size_t, which the comparison with the
    // size turns into false.
    const auto isTimes = [&](size_t i) { return i < words.size() && words[i].is(expressions::Symbol::multiply); };
    // In "24 * massFlow()@Inlet" the 24 is found; in "0.5 * 24 * x" 0.5 isn't whole and only 24
    // remains. "x / 24" gives nothing, as no multiplication stands beside it. The upper limit also
    // keeps the cast to int in range.
    for (size_t i = 0; i < words.size(); ++i)
        if (const double number = words[i].value; words[i].kind == expressions::Token::number &&
                                                  words[i].text.empty() && number >= 2 && number <= 10000 &&
                                                  number == std::round(number) && (isTimes(i + 1) || isTimes(i - 1)))
            found[static_cast<int>(number)].insert(name);
}

// Of the user's expressions, variables and tables.
static Formulas findFactors() {
    // A table is entered under its own name and not by cell, so several cells with the same factor
    // name it once.
    Formulas found;
    if (const ZAQObject* library = ExpressionsZAQObject::find())
        for (const auto& [name, definition] : library->getParams())
            addFactors(definition, name, found);
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByType("USER SCALAR VARIABLE"))
        addFactors(variable->getValue("Expression"), variable->getName(), found);
    for (const ZAQObject* table : ObjectDB::instance()->getAllObjectsByType("TABLE"))
        for (const ZAQObject* cells : table->getChildObjectsByType("TABLE CELLS"))
            for (const auto& [address, value] : cells->getParams())
                if (const std::string text = TableCell::read(value).text; text.starts_with('='))
                    addFactors(text.substr(1), table->getName(), found);
    return found;
}

// 1 where the mesh is a whole wheel, or nothing tells more.
static std::vector<int> countPassages(const std::vector<const ZAQObject*>& domains) {
    // Filled with 1 before the try, so that an error in finding the periods still leaves one count
    // for each domain.
    std::vector<int> counts(domains.size(), 1);
    try {
        const std::vector<std::optional<Periods::Period>> periods = Periods::find(domains);
        // Rounded, not cut off: a period of 17.142857 degrees gives about 21, and a float just
        // below that would become 20. The sign of the angle doesn't matter, and an angle of 0 is
        // never divided by.
        for (size_t i = 0; i < periods.size(); ++i)
            if (const float angle = periods[i] ? std::abs(periods[i]->angle) : 0; angle > 0)
                counts[i] = static_cast<int>(std::lround(360 / angle));
    } catch (const Error&) { // of an axis that isn't defined: no reason to lose a state, and told by whoever needs it
    }
    return counts;
}

std::map<std::string, int> findCountedPassages() {
    std::map<std::string, int> passages;
    const Formulas formulas = findFactors();
    std::vector<const ZAQObject*> machine; // others have no passages, and perhaps thousands of domains
    if (!formulas.empty())
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
            if (domain->getValue("Domain Type") == "Turbo Component" ||
                domain->getBoolValue("Do Cylindrical Initialization"))
                machine.push_back(domain);
    // The counts have the order of machine, so one index serves both. A count of 1 never matches,
    // as factors begin at 2.
    const std::vector<int> counts = countPassages(machine);
    for (size_t i = 0; i < machine.size(); ++i)
        if (formulas.contains(counts[i]))
            passages[machine[i]->getPath()] = counts[i];
    return passages;
}

void warnOfCountedPassages(const std::map<std::string, int>& before) {
    const Formulas formulas = before.empty() ? Formulas() : findFactors();
    std::set<int> told; // once for all rows with as many
    for (const auto& [path, count] : before) {
        const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(path);
        // The period is computed last, only for a domain that still exists and whose old count is
        // still in a formula and not yet told.
        if (!domain || !formulas.contains(count) || told.contains(count) || countPassages({domain}).front() == count)
            continue;
        // Entered only with a warning: a row that has kept its 24 passages doesn't silence another
        // that has lost them.
        told.insert(count);
        const std::set<std::string>& names = formulas.at(count);
        warn(UserMsg("'%1' no longer has %2 passages round its axis, but these still count as many: '%3'. Run "
                     "their macros again, or write the new number.")
                 .arg(domain->getName())
                 .arg(count)
                 .arg(StringUtilities::vectorToString(Names(names.begin(), names.end()), "', '")));
    }
}

} // namespace yol
