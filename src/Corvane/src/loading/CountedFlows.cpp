#include "Corvane/src/loading/CountedFlows.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

struct Measured {
    const char *name, *units;
    std::string formula;
};
const Measured measured[] = {{"speed", "m s^-1", "Velocity"},
                             {"density", "kg m^-3", "Density"},
                             {"dynamic pressure", "Pa", "0.5 * Density * Velocity^2"}};

bool hasValues(const ZAQObject& boundary, const std::string& variable) {
    const std::vector<Geometry*> parts = GeometricZAQObject::find(boundary.getPath())->getGeometry();
    return !parts.empty() && std::ranges::all_of(parts, [&](Geometry* part) {
        const Variable* const values = part->getVariable(variable);
        return values && isDefined(values->getMin());
    });
}

std::optional<Quantity> measure(const std::string& formula, const ZAQObject& boundary) {
    if (!canBeRead())
        return std::nullopt;
    for (const std::string variable : {"Density", "Velocity"})
        if (formula.find(variable) != std::string::npos && !hasValues(boundary, variable))
            return std::nullopt;
    return findValue("areaAve(" + formula + ")@" + boundary.getPath());
}

// A file that a solver has written again can't tell any more what was in it. By boundary and formula.
std::map<std::pair<std::string, std::string>, Quantity> lastMeasured;

std::optional<Quantity> remember(const std::string& formula, const ZAQObject& boundary) {
    const std::pair place(boundary.getPath(), formula);
    if (const auto now = measure(formula, boundary))
        lastMeasured.insert_or_assign(place, *now);
    const auto known = lastMeasured.find(place);
    return known == lastMeasured.end() ? std::nullopt : std::optional(known->second);
}

bool isAlike(const std::string& written, const Quantity& own) {
    constexpr double rounded = 0.02;
    const Quantity number(written);
    float value = 0;
    return UnitsConverter::instance().convertUnits(number.getUnits(), own.getUnits(), float(number.getVal()), value) &&
           std::abs(value - own.getVal()) <= rounded * std::abs(own.getVal());
}

CountedFlows ofLastResults; // before the last load

using References = std::map<std::string, std::set<std::string>>; // numbers with the names of those that have them

References findReferences(const CountingFormulas& formulas) {
    References found;
    for (const CountingFormula& formula : formulas)
        for (const std::string& number : formula.references)
            found[number].insert(formula.owner);
    return found;
}

struct Change {
    const ZAQObject* boundary;
    std::string formula;
    Quantity now;
};

void warnOfChange(const Change& change, const std::string& number, const std::set<std::string>& owners) {
    warn(UserMsg("The flow at '%1' has a %2 of %3 now, but these still count with %4: '%5'. Run their macros with the "
                 "new number, or write that in its place.")
             .arg(change.boundary->getName())
             .arg(UserMsg(std::ranges::find(measured, change.formula, &Measured::formula)->name))
             .arg(showValue(change.now, Quantity(number).getUnits()))
             .arg(number)
             .arg(StringUtilities::vectorToString(Names(owners.begin(), owners.end()), "', '")));
}

} // namespace

CountedFlows findCountedFlows(const CountingFormulas& formulas) {
    CountedFlows counted;
    const References references = findReferences(formulas);
    for (const auto& [name, units, formula] : measured) {
        std::vector<std::string> numbers; // that may be such
        for (const auto& [number, owners] : references)
            if (UnitsConverter::instance().canConvert(Quantity(number).getUnits(), units))
                numbers.push_back(number);
        if (numbers.empty())
            continue;
        for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
            if (const std::string type = boundary->getValue("Boundary Type"); type == "INLET" || type == "OPEN")
                if (const auto own = remember(formula, *boundary))
                    for (const std::string& number : numbers)
                        if (isAlike(number, *own))
                            counted[boundary->getPath()][formula] = number;
    }
    return counted;
}

void warnOfCountedFlows(const CountedFlows& before, const CountingFormulas& formulas) {
    ofLastResults = before;
    const References references = findReferences(formulas);
    std::map<std::string, Change> changes; // by number
    std::set<std::string> kept;            // elsewhere the flow still has it
    for (const auto& [path, numbers] : before) {
        const ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(path);
        for (const auto& [formula, number] : numbers) {
            const auto now = boundary && references.contains(number) ? measure(formula, *boundary) : std::nullopt;
            if (now && isAlike(number, *now))
                kept.insert(number);
            else if (now)
                changes.emplace(number, Change{boundary, formula, *now});
        }
    }
    for (const auto& [number, change] : changes)
        if (!kept.contains(number))
            warnOfChange(change, number, references.at(number));
}

void warnOfFlowsInTable(const ZAQObject& table) {
    CountingFormulas cells;
    addCells(table, cells);
    warnOfCountedFlows(CountedFlows(ofLastResults), cells);
}

} // namespace yol
