/*
 * Answers the calls that expressions make to functions of a place, such as "maxVal" or "force". A
 * location becomes objects, these become geometries, and once function, axis, expression, fluid
 * and kind of place have been checked, FunctionTotals makes one number of them. Where a location
 * means the difference of two cases, the call is either split into one call for each case, whose
 * results are subtracted, or it runs once with differences written into its expression. The domain
 * limiter resolves locations, tells their cases and supplies these differences; without it, there
 * are only named objects and no comparison.
 */
#include "yol/GeomDataAccess/FunctionCalculator.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ComparedValues.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeomDataAccess/WeightedPoints.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ThinnedOut.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cmath>
#include <ranges>
#include <set>
#include <tuple>

namespace yol {

namespace {

// Stands for all domains, as an empty name after a case does. findObjects() tests for it before it
// looks for named objects.
constexpr const char* entireCase = "_Entire_Case_";
constexpr int allPhases = 7; // fluids, solids and particles

// The highest dimension decides: a volume may have faces as well, so elements are asked for first.
// A geometry with nothing in it ends up as a point, so whoever judges by the kind must look at the
// vertices too.
LocatorFunction::Location kindOf(const Geometry& geometry) {
    using Location = LocatorFunction::Location;
    return geometry.getNumElements() > 0  ? Location::volume
           : geometry.getNumFaces() > 0   ? Location::surface
           : !geometry.getLines().empty() ? Location::line
                                          : Location::point;
}

// Of surfaces and volumes: it has an area too, which for other volumes is that of their hull.
bool isAssembly(const Geometry& geometry) {
    // The name of a geometry serves as the path of its region. Where no object has that path, it
    // is no assembly.
    const ZAQObject* region = ObjectDB::instance()->getObjectByPath(geometry.getName());
    return geometry.getNumFaces() > 0 && region && StringUtilities::isInList(region->getValue("Dimensions"), "2");
}

// Throws unless each geometry that has vertices suits the function. Empty ones pass, as their kind
// says nothing: a function on an empty place shall get as far as its result.
void checkLocation(const std::vector<Geometry*>& geometries, const LocatorFunction& function,
                   const std::string& location) {
    using Location = LocatorFunction::Location;
    size_t points = 0;
    const auto has = [&](Location kind) {
        return std::ranges::any_of(geometries, [=](const Geometry* geometry) { return kindOf(*geometry) == kind; });
    };
    // A domain that it only touches has no more than an edge or a point of it.
    const bool isSurface = function.location == Location::surface && has(Location::surface),
               isLine = function.location == Location::line && has(Location::line);
    for (const Geometry* geometry : geometries) {
        points += geometry->getVertices().size();
        const Location kind = kindOf(*geometry);
        // Edges and points are forgiven only beside a part of the right kind. A location that has
        // nothing but edges fails the test below when a surface is needed.
        if ((isSurface && kind == Location::line) || ((isSurface || isLine) && kind == Location::point))
            continue;
        const bool fits = function.location == Location::any || kind == function.location ||
                          (function.location == Location::surface && isAssembly(*geometry));
        if (!fits && !geometry->getVertices().empty())
            throw expressions::error(
                UserMsg("Function '%1' cannot be used on location '%2'.").arg(function.name).arg(location));
    }
    // A point may be found once in each of several domains, so the limit is the number of
    // geometries: 2 points in 2 of them pass, 5 points in 2 don't.
    if (function.location == Location::point && points > geometries.size())
        throw expressions::error(
            UserMsg("Function '%1' cannot be used on location '%2'.").arg(function.name).arg(location));
}

// An empty name passes, and so does every name while no phases are known, since there is nothing
// to compare it with.
void checkFluid(const std::string& fluid) {
    DataStorageBase* store = DataStorageBase::instance();
    const std::vector<std::string> known =
        store && !fluid.empty() ? store->getPhases(allPhases, "") : std::vector<std::string>();
    // These may know a fluid that the list of phases lacks, so they are asked before the name is
    // refused.
    auto* fluids = expressions::environment().fluids;
    if (!known.empty() && std::find(known.begin(), known.end(), fluid) == known.end() &&
        !(fluids && fluids->isFluid(fluid)))
        throw expressions::error(withNameHint(UserMsg("Fluid '%1' does not exist.").arg(fluid), fluid, known));
}

std::unique_ptr<FunctionCalculator> calculator;

} // namespace

// Makes the object on first use. With `destroy` it deletes it and returns null, so a pointer from
// an earlier call must not be kept beyond that; the next plain call makes a new one.
FunctionCalculator* FunctionCalculator::instance(bool destroy) {
    if (destroy)
        calculator.reset();
    else if (!calculator)
        calculator.reset(new FunctionCalculator);
    return calculator.get();
}

FunctionCalculator::FunctionCalculator() {
    ExpressionEvaluator::setLocatorFunctions(this);
}
// Takes back what the constructor has registered, or the evaluator would keep a pointer to a
// deleted object.
FunctionCalculator::~FunctionCalculator() {
    ExpressionEvaluator::setLocatorFunctions(nullptr);
}

Quantity FunctionCalculator::evaluate(const std::string& function, const std::string& location,
                                      const std::string& variable, const std::string& axis, const std::string& fluid) {
    LocatorCall call;
    if (!parseLocatorFunction(function, call))
        throw expressions::error(describeUnknownFunction(function));
    // Location and variable replace whatever parsing has put there, even if they are empty. Axis
    // and fluid do so only where they are given, so that those from the text of the function stay.
    call.location = location;
    call.variable = variable;
    if (!StringUtilities::trimmed(axis).empty())
        call.axis = axis;
    if (!fluid.empty() && fluid != "All Fluids") // as the calculator's choice names it
        call.fluid = fluid;
    return evaluate(call);
}

// A group may name a boundary that only another case has. Where it also names what this case alone has, that stands in
// its place.
static void warnOfMissingParts(const LocatorCall& call, const GeometricZAQObject& group, const Names& cases) {
    // Parts are compared by name, since the path of the same boundary differs from case to case.
    std::set<std::string> here, elsewhere, missing, own;
    std::string caseHere;
    Names unusable;
    for (const GeometricZAQObject* part : findLocations(group, "Location List", unusable)) {
        const std::string path = getPathOfCase(part->getPath());
        const bool isHere = std::ranges::count(cases, path) > 0;
        if (isHere)
            caseHere = path;
        if (!path.empty()) // what the user has made is in each
            (isHere ? here : elsewhere).insert(part->getName());
    }
    // If this case has "wall" and another has "wall" and "vane", "vane" is missing and nothing is
    // its own: that calls for a warning. If this case has "hub" besides, that may replace "vane",
    // and the warning is left out.
    std::ranges::set_difference(elsewhere, here, std::inserter(missing, missing.end()));
    std::ranges::set_difference(here, elsewhere, std::inserter(own, own.end()));
    // Without any part in the cases asked for, there is no case that the warning could name.
    // isNew() comes last, so that it is asked only when there is something to tell.
    if (caseHere.empty() || missing.empty() || !own.empty() || !WarningsOnce::isNew("parts of " + call.location))
        return;
    warn(UserMsg("'%1' has no '%2', which '%3' names: '%4' leaves it out.")
             .arg(ObjectDB::instance()->getObjectByPath(caseHere)->getName())
             .arg(StringUtilities::vectorToString({missing.begin(), missing.end()}, ", "))
             .arg(group.getName())
             .arg(call.function));
}

// Who gets a number of a place should know what it leaves out, or adds up wrongly.
static void warnOfPlace(const GeometricZAQObject& place, const LocatorCall& call,
                        const std::vector<Geometry*>& geometries, CalcDomainLimiterIF* limiter) {
    const bool isGroup = place.getType() == "SURFACE GROUP", isOfWalls = isGroup || place.getType() == "BOUNDARY";
    if (isGroup && limiter)
        warnOfMissingParts(call, place, limiter->getCases(call.location));
    if (isOfWalls && limiter && (call.function == "force" || call.function == "torque"))
        limiter->checkShares(call.location, geometries);
    if (const auto* thinned = dynamic_cast<const ThinnedOut*>(&place))
        if (const std::optional<UserMsg> leftOut = thinned->describeLeftOut();
            leftOut && WarningsOnce::isNew("what is left out of " + place.getPath()))
            warn(*leftOut);
}

// Without a limiter nothing is a difference. takesDifferences(), subtractCases(), hasPlace() and
// subtract() rely on this: they use the limiter unchecked and may run only after this was true.
bool FunctionCalculator::isDifference(const LocatorCall& call) {
    return domainLimiter_ && domainLimiter_->isDifference(call.location);
}

static std::vector<std::string> getVariablesOf(const std::string& argument) {
    // Functions without an expression have a blank one, which has no variables and must not reach
    // the compiler.
    return StringUtilities::trimmed(argument).empty()
               ? std::vector<std::string>()
               : ExpressionEvaluator::compile({argument}, "", WeightDimensions().getNames()).variables();
}

// The others tell of a whole place, of which each case has its own, as it has of the hottest point and of one that goes
// along with its time.
bool FunctionCalculator::asksForPoints(const LocatorCall& call) const {
    // For these, the difference belongs at each point. With 3 and 9 in one case and 1 and 8 in the
    // other, the points differ by 2 and 1, so the greatest difference is 2, while the two maxima
    // differ by 9 - 8 = 1.
    static const std::set<std::string> ofPoints = {"countTrue", "maxVal", "minVal"};
    const auto isGiven = [](GeometricZAQObject* place) {
        if (place->getValue("Option") != "XYZ")
            return false;
        Extents all;
        for (const Geometry* part : place->getGeometry())
            all.add(part->getExtents());
        // All parts together must lie in one spot, as several domains may each have the point. The
        // negation also lets a diagonal pass that is not a number, for which every comparison is
        // false.
        return !(all.diagonal() > 0);
    };
    return ofPoints.contains(call.function) ||
           (call.function == "probe" && std::ranges::all_of(findObjects(call), isGiven));
}

bool FunctionCalculator::takesDifferences(const std::string& argument) const {
    return std::ranges::any_of(getVariablesOf(argument), [this](const std::string& variable) {
        return domainLimiter_->isMadeOfDifferences(variable);
    });
}

Quantity FunctionCalculator::evaluate(const LocatorCall& call) {
    // What is made for them stays as long as a function further out may need it again.
    const std::shared_ptr<DifferencesIF> differences = domainLimiter_ ? domainLimiter_->getDifferences() : nullptr;
    // Only this copy gets the expression that a case has of its own. subtractCases() takes the
    // call as it was written, because each of its two evaluations looks up the expression of its
    // own case.
    LocatorCall inCase = call;
    const std::string caseName = splitCaseLocator(call.location).first;
    if (caseExpressions_ && !caseName.empty())
        if (const std::string own = caseExpressions_->getCaseExpression(call.variable, caseName); !own.empty())
            inCase.variable = own;
    // An unknown function is not taken apart into cases. It goes the common way, where check()
    // reports it.
    const bool ofDifference = findLocatorFunction(call.function) && isDifference(call);
    if (ofDifference && takesDifferences(inCase.variable)) { // nothing is left to subtract
        // The variables give the difference by themselves, so the call needs a single place, which
        // the first case supplies.
        inCase.location = domainLimiter_->getInComparedCases(call.location).first;
        return evaluate(inCase);
    }
    const std::string taken = ofDifference && asksForPoints(call) ? takeDifferences(inCase.variable, *differences) : "";
    if (ofDifference && taken.empty()) // also of coordinates, such as how high a wave reaches
        return subtractCases(call);
    const std::vector<Geometry*> geometries = findGeometries(call);
    // Comes after findGeometries(), which throws for an unknown location: no warning goes out for
    // a call that fails there.
    for (const GeometricZAQObject* place : findObjects(call))
        warnOfPlace(*place, call, geometries, domainLimiter_);
    // Only a place without geometries raises the question whether it is known to be empty. The
    // answer goes on to FunctionTotals::finish(), which has nothing else to judge by then.
    return evaluateOn(geometries, inCase, taken, geometries.empty() && isKnownToBeEmpty(call));
}

// By the call itself, or by whoever wants its value. "" when any will do.
static std::string getCaseAskedFor(const LocatorCall& call) {
    // A case written in the location wins over the one told from outside. A told name that begins
    // with `numberOf` counts as none: then `written` is returned, which is empty here.
    const std::string written = splitCaseLocator(call.location).first, told = ExpressionCases::getNames();
    return written.empty() && !told.starts_with(ExpressionEvaluator::numberOf) ? told : written;
}

static void warnOfMissingPlace(const LocatorCall& call, const std::string& casePath) {
    const std::string name = splitCaseLocator(call.location).second;
    // The key has the location with its case, so a place that is missing in two cases is reported
    // for each, but once only.
    if (WarningsOnce::isNew("missing " + call.location))
        warn(UserMsg("'%1' has no '%2': '%3' counts as 0 there.")
                 .arg(ZAQPath(casePath).getLastName())
                 .arg(name)
                 .arg(call.function));
}

// An object of the cases asked for is enough, even if it turns out to be empty. If all belong to
// other cases, their geometry decides, as it may still reach into these. Without objects the
// answer is no, and findGeometries() isn't called, which would throw.
bool FunctionCalculator::hasPlace(const LocatorCall& call) const {
    const std::vector<GeometricZAQObject*> objects = findObjects(call);
    const std::vector<std::string> cases = domainLimiter_->getCases(call.location);
    const auto isElsewhere = [&](const GeometricZAQObject* object) { return isOfOtherCases(*object, cases); };
    return !std::ranges::all_of(objects, isElsewhere) || (!objects.empty() && !findGeometries(call).empty());
}

Quantity FunctionCalculator::subtractCases(const LocatorCall& call) {
    LocatorCall first = call, second = call;
    std::tie(first.location, second.location) = domainLimiter_->getInComparedCases(call.location);
    const bool isInFirst = hasPlace(first), isInSecond = hasPlace(second);
    if (isInFirst && isInSecond) {
        const Quantity one = evaluate(first), other = evaluate(second);
        const auto getDimensionsOf = [](const Quantity& value) {
            return UnitsConverter::instance().dimsFromUnits(value.getUnits());
        };
        // subtract() keeps the units of the first value alone, so values of different dimensions
        // must not get that far.
        if (!(getDimensionsOf(one) == getDimensionsOf(other)))
            throw expressions::error(UserMsg("'%1' has other units in another case: [%2] and [%3].")
                                         .arg(call.function)
                                         .arg(one.getUnits())
                                         .arg(other.getUnits()));
        // Such amounts change their sign with the faces. If 5 kg/s pass in both cases but the
        // faces are turned in the second, the values are 5 and -5, and their difference is 10
        // instead of 0. The result stays as it is; the user is only told.
        const bool dependsOnNormals = !call.axis.empty() || call.function.starts_with("massFlow");
        if (dependsOnNormals && isAmount(findResult(call.function)) &&
            domainLimiter_->isTurned(findGeometries(first), findGeometries(second)))
            warn(
                UserMsg("The faces of '%1' look the other way in the second case, so '%2' has the opposite sign there. "
                        "Add both instead of subtracting them.")
                    .arg(splitCaseLocator(call.location).second)
                    .arg(call.function));
        return subtract(one, other);
    }
    // An amount over nothing is 0, so a place may be missing in one of the cases. Other results
    // have no value without a place, and if it is in neither case, there is nothing to subtract.
    if (!(isInFirst || isInSecond) || !isAmount(findResult(call.function)))
        throw expressions::error(describeUnknownLocation(call.location, getCaseAskedFor(call)));
    const LocatorCall& missing = isInFirst ? second : first;
    warnOfMissingPlace(missing, domainLimiter_->getCases(missing.location).front());
    const Quantity there = evaluate(isInFirst ? first : second), nothing(0, there.getUnits());
    // It stays first minus second, whichever is missing: 3 N in the second case alone give 0 - 3 =
    // -3 N, or 3 N where differences are absolute.
    return isInFirst ? subtract(there, nothing) : subtract(nothing, there);
}

Quantity FunctionCalculator::subtract(const Quantity& first, const Quantity& second) const {
    // UNDEFINED is a mark and not a value: subtracting it would give a number that looks valid.
    if (first.getVal() == UNDEFINED || second.getVal() == UNDEFINED)
        return Quantity(UNDEFINED, first.getUnits());
    const double difference = first.getVal() - second.getVal();
    // A difference of temperatures converts without an offset: 300 K - 290 K = 10 K are 10 °C and
    // not -263.15 °C. The mark keeps this known along with the number.
    return Quantity(domainLimiter_->areDifferencesAbsolute() ? std::abs(difference) : difference, first.getUnits())
        .setMayBeTemperatureDifference(true);
}

// These belong to the mesh and not to the flow, so takeDifferences() keeps them as they are.
static bool isOfShape(const std::string& variable) {
    static const std::set<std::string> ofShape = {"X", "Y", "Z", "Area", "Length", "Volume"};
    return ofShape.contains(variable);
}

// Also a variable of the user's that is made of nothing else, as "sqrt(X^2 + Y^2)".
static bool isMadeOfShape(const std::string& variable) {
    const Names sources = findVariableSources({variable}, "");
    // A variable without known sources must not count as shape, which std::ranges::all_of alone
    // would say of an empty list.
    return !sources.empty() && std::ranges::all_of(sources, isOfShape);
}

// That a named expression stands for; "" for all else.
static std::string findCondition(const std::string& value) {
    const std::vector<std::string> used = ExpressionEvaluator::getExpressionsUsed(value);
    // The value must be the name of an expression and nothing more. In a longer text such as a
    // sum, the name is just one of its parts.
    if (used.empty() || used.front() != value)
        return "";
    const std::string text = expressions::findMeaning(value).definition->definition;
    // More than one value means that the definition compares something. With a single one it is an
    // ordinary quantity, whose difference can be taken as a whole.
    return expressions::findComparedValues(text).size() > 1 ? text : "";
}

// The text with a difference in the place of each value that it gives or compares: "Pressure > 5 [Pa]" asks where the
// pressure has risen by more than that. Places stay as they are. "" when there is nothing else.
std::string FunctionCalculator::takeDifferences(const std::string& argument, DifferencesIF& differences) {
    std::string taken = argument;
    bool isAny = false;
    // From back to front, so that replacing a part doesn't shift those still to come. The parts
    // point into `argument`, which stays unchanged, and their offsets hold for the untouched front
    // of `taken`.
    for (const std::string_view part : expressions::findComparedValues(argument) | std::views::reverse) {
        const std::string value(part), condition = findCondition(value);
        // A limit such as "5 [Pa]" has no variables, so this holds for it as well and it stays
        // what it is.
        if (std::ranges::all_of(getVariablesOf(value), isMadeOfShape))
            continue;
        // A condition is no number that could be subtracted: the differences go into what it
        // compares. The brackets keep its comparison apart from the text around it.
        const std::string difference =
            condition.empty() ? differences.getOf(value) : '(' + takeDifferences(condition, differences) + ')';
        taken.replace(size_t(part.data() - argument.data()), part.size(), difference);
        isAny = true;
    }
    // The empty text sends evaluate() on to subtractCases().
    return isAny ? taken : "";
}

std::vector<GeometricZAQObject*> FunctionCalculator::findObjects(const LocatorCall& call) const {
    const auto [caseName, inCase] = splitCaseLocator(call.location);
    const std::string kind = getKindOfPlace(findLocatorFunction(call.function));
    std::vector<ZAQObject*> objects;
    // These are the domains of all cases that are loaded. With a limiter, findGeometries() drops
    // those of cases that aren't asked for.
    if (inCase == entireCase || (inCase.empty() && !caseName.empty()))
        objects = ZAQCoreAPI::instance()->getAllObjectsByType("DOMAIN");
    else if (domainLimiter_)
        objects = domainLimiter_->findLocations(call.location, kind);
    else
        objects = {findNamedObject(call.location, {kind})};
    std::vector<GeometricZAQObject*> found;
    // What isn't geometry itself is replaced by the domains of its group. Null is skipped, so a
    // name that stands for nothing leads to an empty list, which findGeometries() reports.
    for (ZAQObject* object : objects)
        if (auto* geometric = dynamic_cast<GeometricZAQObject*>(object); geometric && geometric->isA("geometry"))
            found.push_back(geometric);
        else if (object)
            std::ranges::copy(findDomainsOfGroup(object->getPath()), std::back_inserter(found));
    return found;
}

std::vector<Geometry*> FunctionCalculator::findGeometries(const LocatorCall& call) const {
    // First, as a variable that belongs to one of the places may have that built anew.
    if (ExpressionVariablesInterface* variables = expressions::environment().variables)
        for (const std::string& name : ExpressionEvaluator::getVariablesUsed(call.variable, true, ""))
            variables->updateVariable(name);
    const std::vector<GeometricZAQObject*> objects = findObjects(call);
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    const std::string caseName = getCaseAskedFor(call);
    const auto isLoaded = [](const std::string& path) { return ObjectDB::instance()->hasObject(path); };
    // A case that was asked for but isn't loaded is an error too. Otherwise its geometries would
    // merely be filtered out below, and the place would look empty.
    if (objects.empty() || (domainLimiter_ && !caseName.empty() && std::ranges::none_of(cases, isLoaded)))
        throw expressions::error(describeUnknownLocation(call.location, caseName));
    std::vector<Geometry*> geometries;
    for (GeometricZAQObject* object : objects)
        for (Geometry* geometry : object->getGeometry()) {
            const std::string domain = PointsOfGeometry::findHomeDomain(*geometry);
            if (liesBesideDomains(*geometry))
                continue;
            // A geometry without a home domain belongs to no case in particular and counts in
            // each. Others count only if the case of their domain is asked for, as one object may
            // have geometry in several.
            if (domain.empty() || !domainLimiter_ || std::ranges::count(cases, getPathOfCase(domain)) > 0)
                geometries.push_back(geometry);
        }
    return geometries;
}

bool FunctionCalculator::isKnownToBeEmpty(const LocatorCall& call) const {
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    // Also true without any objects, but evaluate() asks only after findGeometries(), which throws
    // in that case. The qualified name is needed to reach the free function, which this member
    // hides.
    return std::ranges::all_of(findObjects(call),
                               [&](GeometricZAQObject* object) { return yol::isKnownToBeEmpty(*object, cases); });
}

// Tells the units without evaluating anything. The first case decides where the location has
// several.
UnitDimensions FunctionCalculator::getDimensions(const LocatorCall& call, const UnitDimensions& argument) {
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    // The slash keeps names apart that begin alike: "Case 1" must not match a domain of "Case 10".
    const std::string inCase = cases.empty() || cases.front().empty() ? "" : cases.front() + "/";
    if (inCase.empty() || ExpressionScope::getDomain().starts_with(inCase))
        return findDimensions(call, argument);
    const ExpressionScope scope(inCase); // where the same variables may have other units
    const bool hasArgument = !StringUtilities::trimmed(call.variable).empty();
    // The given dimensions were found in another scope, so they are found anew in this one. A
    // blank expression has none to find, and what was given goes on.
    return findDimensions(call, hasArgument ? ExpressionEvaluator::getDimensions(call.variable, "") : argument);
}

VarLocation FunctionCalculator::findPlaceOfValues(Geometry& geometry, const std::string& expression) {
    // Must stand before the expression is compiled, as its variables are looked up in the domain
    // of the geometry. It ends with this function.
    const ExpressionScope scope(PointsOfGeometry::findHomeDomain(geometry));
    return chooseLocation(geometry, {expression}, ExpressionEvaluator::compile({expression}, "").variables(),
                          FunctionResult::count);
}

// Finds what is wrong with a call before anything is added up. The function comes first, since the
// tests of its axis and of the location use what it points to.
static void check(const LocatorCall& call, const std::vector<Geometry*>& geometries) {
    const LocatorFunction* function = findLocatorFunction(call.function);
    if (!function)
        throw expressions::error(describeUnknownFunction(call.function));
    if (function->axis == LocatorFunction::Axis::required && StringUtilities::trimmed(call.axis).empty())
        throw expressions::error(UserMsg("Function '%1' needs an axis.").arg(call.function));
    if (takesValue(call) && StringUtilities::trimmed(call.variable).empty())
        throw expressions::error(UserMsg("Function '%1' needs an expression.").arg(call.function));
    checkFluid(call.fluid);
    checkLocation(geometries, *function, call.location);
}

// Of domains that a location only touches it has no more than points, which are those of other domains.
static std::vector<Geometry*> withoutTouched(std::vector<Geometry*> geometries) {
    const auto isTouched = [](const Geometry* part) { return kindOf(*part) == LocatorFunction::Location::point; };
    // If there are only points, the location itself is made of them, and removing them would leave
    // nothing.
    if (!std::ranges::all_of(geometries, isTouched))
        std::erase_if(geometries, isTouched);
    return geometries;
}

// `differences` is the expression that takeDifferences() has made, or empty where the one in the
// call counts. The list may be empty: then nothing is added, and finish() decides with the last
// argument.
Quantity FunctionCalculator::evaluateOn(const std::vector<Geometry*>& geometries, const LocatorCall& call,
                                        const std::string& differences, bool isKnownToBeEmpty) {
    check(call, geometries);
    FunctionTotals totals(call, differences);
    // Results that depend on the points would count those on a touched domain a second time; for
    // others the list stays whole. Either way the loop runs over a temporary list, which lives
    // until it ends.
    for (Geometry* geometry : dependsOnPoints(findResult(call.function)) ? withoutTouched(geometries) : geometries)
        totals.add(*geometry);
    return totals.finish(isKnownToBeEmpty);
}

} // namespace yol
