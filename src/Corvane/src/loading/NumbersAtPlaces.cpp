/*
 * Finds numbers typed into formulas that disagree with what the results tell at the same place.
 * add() only parses and collects pieces of formulas as text; nothing is evaluated there.
 * findOthers() and findOtherPassages() evaluate them later against the open results and return
 * messages, in sets so that the same finding is told once. What can't be evaluated gives no
 * message.
 */
#include "Corvane/src/loading/NumbersAtPlaces.h"

#include "Corvane/src/loading/CountingFormulas.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/FlowingGas.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/Parser.h"
#include "yol/GeomDataAccess/FunctionCalculator.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <algorithm>
#include <optional>

namespace yol {

using expressions::Node;
using expressions::Operation;

namespace {

constexpr std::string_view speedName = "Angular Velocity";

// What results may tell of a typed number with such units, and how near it comes to that when it is merely rounded.
struct Told {
    std::string_view name;
    double rounded;
    // If the results give just this value, it is taken as not told and the typed number isn't
    // questioned: 1.4 for the ratio, 0 for the others.
    double guess = 0; // stands for what isn't told, too
};
constexpr Told toldNames[] = {
    {speedName, 0.005}, {"Density", 0.02}, {"Radius", 0.02}, {FlowingGas::ownRatioName, 0.005, 1.4}};

std::optional<UnitDimensions> findDimensions(const std::string& formula) {
    try {
        return ExpressionEvaluator::getDimensions(formula, "");
    } catch (const Error&) {
        // No dimensions instead of an error, so that callers can pass over what doesn't evaluate.
        return std::nullopt;
    }
}

// Asking for a speed where none is told would bring a message.
bool isSpeedTold() {
    // The slash at the end keeps a case from matching another whose name merely begins with its
    // own, such as "Case duct" and "Case duct 2".
    const std::string own = OwnCases::getFirst(),
                      path = OpenCases::getCasePath(own.empty() ? CaseObjects::getReader().getValue("Active Case Name")
                                                                : own) +
                             "/";
    return std::ranges::any_of(ObjectDB::instance()->getAllObjectsByType("DOMAIN"), [&](const ZAQObject* domain) {
        return domain->getPath().starts_with(path) && readSpeed(*domain) > 0;
    });
}

// Among results without units, a plain number may be any of them.
const Told* findTold(const std::string& number, bool hasSpeed) {
    const auto dimensions = findDimensions(number);
    const Told* found = nullptr;
    // A speed is left out unless one is told. The test of dimensions is needed because two empty
    // optionals would compare as equal.
    for (const Told& told : toldNames)
        if ((hasSpeed || told.name != speedName) && dimensions &&
            findDimensions(std::string(told.name)) == dimensions) {
            // A second match makes the number ambiguous, so it stands for neither.
            if (found)
                return nullptr;
            found = &told;
        }
    return found;
}

// The largest of several speeds, or torques about a line between several axes, make no power.
bool hasSeveralRotors(const std::string& place) {
    const auto find = [&](const char* function, const std::string& formula) {
        const auto value = findValue(function + ("(" + formula + ")@") + place);
        // A value that can't be found counts as 0. Both ends of a spread are then 0, and as
        // spreadsBy() asks for more than the limit, missing data never looks like several rotors.
        return value ? value->getVal() : 0;
    };
    const auto spreadsBy = [&](const std::string& formula, double least) {
        return find("maxVal", formula) - find("minVal", formula) > least;
    };
    const auto along = [](char letter, const std::string& formula) {
        return StringUtilities::replaceSubstring(formula, "{0}", std::string(1, letter));
    };
    // onAxis is the point of the axis beside a position: the position less its radius along the
    // radial direction. For an axis along Z through X = 2, the position (2, 1, 5) has radius 1 and
    // direction (0, 1, 0), which gives (2, 0, 5).
    const std::string speed = "abs(Angular Velocity)", direction = "Axial Direction {0}",
                      onAxis = "({0} - Radius * Radial Direction {0})";
    // Taking this distance off along the axis leaves the axis point nearest the origin, the same
    // wherever one stands: (2, 0, 5) less 5 along Z is (2, 0, 0), and so is (2, 0, 9) less 9.
    // Parallel axes differ in it. The sum starts with a length so that its units agree.
    std::string distance = "0 [m]"; // from the origin, along the axis
    for (const char letter : {'X', 'Y', 'Z'})
        distance += " + " + along(letter, onAxis + " * " + direction);
    const double radius = find("maxVal", "Radius");
    // Small spreads pass as rounding. With a largest speed of 100, a smallest of 99.6 is still one
    // rotor and 99 is not. Directions are compared absolutely, as parts of a unit vector, and axis
    // positions relative to the radius.
    return spreadsBy(speed, 0.005 * find("maxVal", speed)) ||
           std::ranges::any_of(std::string_view("XYZ"), [&](char letter) {
               return spreadsBy(along(letter, direction), 0.01) ||
                      spreadsBy(along(letter, onAxis + " - (" + distance + ") * " + direction), 0.01 * radius);
           });
}

// The average of a number is that number; "areaInt(1)@Inlet" is an area.
bool givesNumbersBack(const std::string& function) {
    // Covers names such as areaAve, maxVal and minVal, whose result for a constant is the
    // constant.
    return function == "ave" || function.ends_with("Ave") || function.ends_with("Val");
}

// How many of what lies at the place make up its machine; 0 where the results don't tell it, as for one blade of a
// whole wheel. A pipe beside a row takes the passages of that, unless it needs sides of its own.
int countParts(const std::string& place, bool needsSides) {
    std::vector<const ZAQObject*> rows;
    try {
        if (canBeRead())
            rows = Periods::findRows(FunctionCalculator::instance()->findGeometries({"area", "", place, "", ""}));
    } catch (const Error&) { // there is no such place
    }
    if (rows.empty())
        return 0;
    const ZAQObject& row = *rows.front();
    // At least 1, because it divides below.
    const int copies = std::max(row.getIntValue("Number of Data Instances"), 1);
    // Around a full ring the radial directions cancel out and the sum is near 0. For half a ring
    // the mean is 2/pi, about 0.64, well above the limit.
    const auto goesAllRound = findValue(StringUtilities::replaceSubstring(
        "abs(areaAve(Radial Direction X)@{0}) + abs(areaAve(Radial Direction Y)@{0}) + "
        "abs(areaAve(Radial Direction Z)@{0}) < 0.1",
        "{0}", place));
    if (copies == 1 && goesAllRound && goesAllRound->getVal() != 0)
        return 1;
    // A row without an angle of its own has no sides; where they are needed it counts as 1 and so
    // gives 0, for not told. Otherwise 60 passages shown by 2 copies make 30 parts.
    const int passages = needsSides && Periods::findOwnAngle(row) == 0 ? 1 : Periods::countPassages({&row}).front();
    return passages > 1 ? passages / copies : 0;
}

} // namespace

void NumbersAtPlaces::add(const CountingFormula& formula, bool isOfMacro) {
    if (!formula.asksPlaces && formula.factors.empty())
        return;
    std::vector<Node> nodes;
    try {
        nodes = expressions::parse(formula.text);
    } catch (const expressions::error&) { // its object tells
        return;
    }
    for (const Node& node : nodes) {
        // The factor may stand on either side of the product. Only numbers among the formula's
        // factors count, and the other side is kept as text to find its places later.
        for (const int side : {0, 1})
            if (node.operation == Operation::multiply)
                if (const Node& count = nodes[node.operands[side]], &what = nodes[node.operands[1 - side]];
                    count.kind == Node::number && count.word.empty() &&
                    std::ranges::count(formula.factors, count.value) > 0)
                    multiples_.insert({int(count.value), std::string(what.source),
                                       isOfMacro && what.operation == Operation::absolute});
        // A choice whose last branch is a torque: its condition is stored and decides in
        // findOthers() whether that torque is the one in use.
        if (node.operation == Operation::select)
            if (const Node& other = nodes[node.operands[2]]; other.call.function == "torque")
                axes_.insert({std::string(nodes[node.operands[0]].source), other.call.axis, other.call.location});
        if (node.kind != Node::locatorCall || !givesNumbersBack(node.call.function))
            continue;
        const Node* argument = &nodes[node.operands[0]];
        // Signs and absolute values are stripped, so that a number is found within them too.
        while (argument->operation == Operation::absolute || argument->operation == Operation::negate)
            argument = &nodes[argument->operands[0]];
        if (argument->kind == Node::number) {
            // Both views look into the same text, so their distance is an offset. "areaAve(0.5
            // [m])@Inlet" splits into "areaAve(", "0.5 [m]" and ")@Inlet", and a name can later
            // take the number's place. The pieces are copied, as views would depend on the parsed
            // text.
            const size_t begin = argument->source.data() - node.source.data();
            numbers_.insert({std::string(node.source.substr(0, begin)), std::string(argument->source),
                             std::string(node.source.substr(begin + argument->source.size())), node.call.location});
        } else if (argument->word == speedName && node.call.function == "maxVal") {
            rotors_.insert(node.call.location);
        }
    }
}

std::set<std::string> NumbersAtPlaces::findOthers() const {
    // The search through the domains is made only if something collected could need a speed.
    const bool hasSpeed = (!numbers_.empty() || !axes_.empty() || !rotors_.empty()) && isSpeedTold();
    std::set<std::string> others, rotors = rotors_;
    for (const auto& [before, number, behind, place] : numbers_) {
        const Told* const told = findTold(number, hasSpeed);
        if (!told)
            continue;
        // A typed speed makes its place a rotor to be checked as well, even if the number is
        // right; hence the local copy of rotors_.
        if (told->name == speedName)
            rotors.insert(place);
        // The same formula is evaluated twice, once with the number and once with the name in its
        // place. For a density of 1, a typed 1.01 passes as rounded and 1.2 is reported.
        const auto typed = findValue(before + number + behind),
                   own = findValue(before + std::string(told->name) + behind);
        if (typed && own && !isNear(own->getVal(), told->guess, 1e-5) &&
            !isNear(typed->getVal(), own->getVal(), told->rounded))
            others.insert(UserMsg("%1, but '%2' is %3 at '%4'")
                              .arg(number)
                              .arg(told->name)
                              .arg(showValue(*own, Quantity(number).getUnits()))
                              .arg(place));
    }
    // Torques and rotors can't be judged without a speed.
    if (!hasSpeed)
        return others;
    // A condition of 0 means that the last branch, the torque about the fixed axis, is in use. One
    // that can't be evaluated is passed over.
    for (const auto& [isMeant, letter, place] : axes_)
        if (const auto answer = findValue(isMeant); answer && answer->getVal() == 0)
            others.insert(UserMsg("the torque about the %1 axis, but '%2' turns about another one: choose 'Results'")
                              .arg(letter)
                              .arg(place));
    for (const std::string& place : rotors)
        if (hasSeveralRotors(place))
            others.insert(UserMsg("a single rotor, but '%1' is of several: ask for each by itself").arg(place));
    return others;
}

std::set<std::string> NumbersAtPlaces::findOtherPassages(const std::set<int>& known) const {
    std::set<std::string> others;
    // A product is checked if its factor is known, or if a macro multiplies an absolute value by
    // more than 1. A factor of 36 at a place with 40 parts is reported; 0 parts means that the
    // results don't tell, and nothing is said.
    for (const auto& [count, what, isMeant] : multiples_)
        if ((isMeant && count > 1) || known.contains(count)) // one passage may be meant as such
            for (const std::string& place : ExpressionEvaluator::getLocatorsUsed(what, ""))
                if (const int parts = countParts(place, count == 1); parts > 0 && parts != count)
                    others.insert(
                        UserMsg("%1 times '%2', of which the whole machine has %3").arg(count).arg(place).arg(parts));
    return others;
}

} // namespace yol
