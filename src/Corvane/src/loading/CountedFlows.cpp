/*
 * Finds numbers in formulas that stand for the dynamic pressure of the flow, and warns when the
 * flow no longer has it. findCountedFlows matches them with the inlets while the old results are
 * there; its answer goes to warnOfCountedFlows, which measures the same boundaries again after the
 * change. warnOfOtherFlows needs no such answer and checks the numbers of one macro against all
 * openings. What was measured last at an inlet is kept between calls in lastMeasured.
 */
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

namespace yol {

namespace {

// With a density of 1.2 kg/m^3 and a velocity of 50 m/s this is 0.5 * 1.2 * 2500 = 1500 Pa.
const std::string dynamicPressure = "0.5 * Density * Velocity^2";
// As a part of the value: 1480 [Pa] still stands for a flow with 1500 Pa, 1400 [Pa] doesn't.
constexpr double rounded = 0.02;

bool hasValues(const ZAQObject& boundary, const std::string& variable) {
    const std::vector<Geometry*> parts = GeometricZAQObject::find(boundary.getPath())->getGeometry();
    // all_of is true for an empty list, so a boundary without geometry has to be excluded first.
    // One part without a defined minimum is enough to say no.
    return !parts.empty() && std::ranges::all_of(parts, [&](Geometry* part) {
        const Variable* const values = part->getVariable(variable);
        return values && isDefined(values->getMin());
    });
}

std::optional<Quantity> measure(const ZAQObject& boundary, const std::string& function = "areaAve") {
    // Asked before the expression is evaluated, so that a boundary without these values gives
    // nothing instead of an evaluation that can't succeed.
    if (!canBeRead() || !hasValues(boundary, "Density") || !hasValues(boundary, "Velocity"))
        return std::nullopt;
    return findValue(function + "(" + dynamicPressure + ")@" + boundary.getPath());
}

// A file that a solver has written again can't tell any more what was in it. By boundary.
std::map<std::string, Quantity> lastMeasured;

std::optional<Quantity> remember(const ZAQObject& boundary) {
    // A failed measurement leaves the older value in place, and that is returned. Nothing comes
    // back only for a boundary that has never been measured.
    if (const auto now = measure(boundary))
        lastMeasured.insert_or_assign(boundary.getPath(), *now);
    const auto known = lastMeasured.find(boundary.getPath());
    return known == lastMeasured.end() ? std::nullopt : std::optional(known->second);
}

bool standsFor(const std::string& written, const Quantity& own, double part = rounded) {
    const Quantity number(written);
    float value = 0;
    // The number is converted to the units of the flow first: "1.5 [kPa]" becomes 1500 beside 1500
    // Pa. If the units don't convert, value is never compared.
    return UnitsConverter::instance().convertUnits(number.getUnits(), own.getUnits(), float(number.getVal()), value) &&
           isNear(value, own.getVal(), part);
}

using References = std::map<std::string, std::set<std::string>>; // numbers with the names of those that have them

References findReferences(const CountingFormulas& formulas) {
    References found;
    for (const CountingFormula& formula : formulas)
        for (const std::string& number : formula.references)
            if (UnitsConverter::instance().canConvert(Quantity(number).getUnits(), "Pa"))
                found[number].insert(formula.owner);
    return found;
}

struct Change {
    const ZAQObject* boundary;
    Quantity now;
};

void warnOfChange(const Change& change, const std::string& number, const std::set<std::string>& owners) {
    warn(UserMsg("The flow at '%1' has a dynamic pressure of %2 now, but these still count with %3: '%4'. Run their "
                 "macros with the new number, or write that in its place.")
             .arg(change.boundary->getName())
             .arg(showValue(change.now, Quantity(number).getUnits()))
             .arg(number)
             .arg(StringUtilities::vectorToString(Names(owners.begin(), owners.end()), "', '")));
}

// Of an inlet; none where the number stands for what passes some opening, or the results don't tell it.
std::optional<Change> findOtherFlow(const std::string& number) {
    std::optional<Change> other;
    for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY")) {
        const std::string type = boundary->getValue("Boundary Type");
        const bool isInlet = type == "INLET" || type == "OPEN";
        const auto mean = isInlet || type == "OUTLET" ? measure(*boundary) : std::nullopt;
        // Written with a negation so that an undefined mean, which compares false with everything,
        // is skipped too.
        if (!mean || !(mean->getVal() > 0))
            continue;
        // Of wind that grows with its height, the one at a roof may be meant.
        const auto most = measure(*boundary, "maxVal");
        // With a mean of 1000 Pa and a maximum of 1500 Pa the tolerance is 0.02 + 0.5. One opening
        // that fits settles the number, even if an inlet was noted before, so the loop must see
        // all of them.
        if (standsFor(number, *mean, rounded + (most ? most->getVal() / mean->getVal() - 1 : 0)))
            return std::nullopt;
        // An outlet can only clear a number; the warning names the first inlet.
        if (isInlet && !other)
            other = Change{boundary, *mean};
    }
    return other;
}

} // namespace

CountedFlows findCountedFlows(const CountingFormulas& formulas) {
    CountedFlows counted;
    const References references = findReferences(formulas);
    if (references.empty())
        return counted;
    for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
        if (const std::string type = boundary->getValue("Boundary Type"); type == "INLET" || type == "OPEN")
            if (const auto own = remember(*boundary))
                for (const auto& [number, owners] : references)
                    if (standsFor(number, *own))
                        counted[boundary->getPath()].insert(number);
    return counted;
}

void warnOfCountedFlows(const CountedFlows& before, const CountingFormulas& formulas) {
    const References references = findReferences(formulas);
    std::map<std::string, Change> changes; // by number
    std::set<std::string> kept;            // elsewhere the flow still has it
    for (const auto& [path, numbers] : before) {
        const ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(path);
        const bool isCounted =
            std::ranges::any_of(numbers, [&](const std::string& number) { return references.contains(number); });
        // Measured afresh and not through remember, which would answer with the old value and hide
        // the change.
        const auto now = boundary && isCounted ? measure(*boundary) : std::nullopt;
        for (const std::string& number : numbers)
            if (now && standsFor(number, *now))
                kept.insert(number);
            else if (now && now->getVal() > 0 && references.contains(number))
                changes.emplace(number, Change{boundary, *now});
    }
    // Only after all boundaries are seen: with two inlets at 1500 Pa of which one now has 2000,
    // the other keeps the number and nothing is told.
    for (const auto& [number, change] : changes)
        if (!kept.contains(number))
            warnOfChange(change, number, references.at(number));
}

void warnOfOtherFlows(const CountingFormulas& formulas, const ZAQObject* table) {
    const auto ofMacro = std::ranges::find(formulas, "Cp Definition", &CountingFormula::owner);
    if (ofMacro == formulas.end())
        return;
    const References references = findReferences(formulas);
    for (const auto& [number, owner] : findReferences({*ofMacro})) {
        // A table counts with the macro by naming it, or by having the same number itself.
        const auto isCounted = [&](const CountingFormula& formula) {
            return formula.table == table &&
                   (formula.names.contains(ofMacro->owner) || formula.references.contains(number));
        };
        if (table && std::ranges::none_of(formulas, isCounted))
            continue;
        // The number comes from one of the given formulas, so references has it too, with all its
        // owners and not just the macro.
        if (const auto other = findOtherFlow(number))
            warnOfChange(*other, number, references.at(number));
    }
}

} // namespace yol
