/*
 * Gathers the value of a quantitative function over one geometry after another and turns the
 * totals into a single quantity. The constructor chooses the formula to read, add compiles it for
 * a geometry and sums its weighted points, and finish corrects the totals, warns and attaches
 * units. Geometries that lack a variable leave the totals alone but are remembered, so that finish
 * can tell an incomplete result from an absent one. The calls to add come first and finish last,
 * because finish changes the totals. A geometry given to add has to live until then, as its points
 * are kept for that correction.
 */
#include "yol/GeomDataAccess/FunctionTotals.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeomDataAccess/WeightedPoints.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cfloat>
#include <cmath>

namespace yol {

namespace {

// Shared by all totals. They are asked in the order in which they were added, and the first that
// makes a part wins.
std::vector<FunctionTotals::PartFinder> partFinders;
// Unlike the part finders, these are all asked, and each name that comes back is noted.
std::vector<FunctionTotals::LackFinder> lackFinders;

bool takesAreas(const std::string& variable, const std::string& domain) {
    return isShareOfPlace(variable) || isMadeOf(variable, domain, isShareOfPlace);
}

// Null means that the whole geometry counts. Plain means, extremes and counts come out here with
// null, as do geometries without faces and formulas that don't depend on shares of the place.
std::unique_ptr<Geometry> makePartThatCounts(Geometry& geometry, const Names& variables, FunctionResult result) {
    const bool isSum = result == FunctionResult::weightSum || result == FunctionResult::weightedSum ||
                       result == FunctionResult::weightedMean || result == FunctionResult::sum;
    const auto takesAreasThere = [domain = PointsOfGeometry::findHomeDomain(geometry)](const std::string& variable) {
        return takesAreas(variable, domain);
    };
    if (!isSum || geometry.getNumFaces() == 0 || std::ranges::none_of(variables, takesAreasThere))
        return nullptr;
    for (const FunctionTotals::PartFinder find : partFinders)
        if (std::unique_ptr<Geometry> part = find(geometry, variables))
            return part;
    return nullptr;
}

// What the user can do something about: where the file has no mass flow, it is worked out from other variables.
UserMsg describeAbsent(const std::string& name, const std::string& domain, const LocatorCall& call) {
    constexpr std::string_view flow = "Mass Flow";
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    std::vector<std::string> lacking;
    // Without "Mass Flow" in the name, find gives npos, so the prefix is the whole name and the
    // check is skipped. "Water.Mass Flow" leaves "Water.", and then "Water.Density" is looked for
    // before plain "Density"; a source is lacking when neither exists.
    if (const std::string fluid = name.substr(0, name.find(flow)); info && fluid != name)
        for (const char* source : {"Density", "Velocity"})
            if (!info->variableExists(fluid + source, domain) && !info->variableExists(source, domain))
                lacking.emplace_back(source);
    if (!lacking.empty())
        return UserMsg("'%1' needs variables that the results don't have: %2.")
            .arg(call.function)
            .arg(StringUtilities::vectorToString(lacking, ", "));
    const std::string actions = VariableNameUtils::getActionsFor(name);
    const UserMsg absent =
        UserMsg("'%1' has no values on '%2', which '%3' needs.").arg(name).arg(call.location).arg(call.function);
    return actions.empty() ? absent : UserMsg("%1 It is made by %2.").arg(absent).arg(actions);
}

// `absent`: a variable that no domain has, such as this one; empty: there was no place to ask for one.
void warnOfNothing(const LocatorCall& call, const std::string& absent, const std::string& domain) {
    if (Scheduler::instance().isCalculating() && ObjectDB::instance()->getAllObjectsByType("DOMAIN").empty())
        return; // what is made from results waits for them
    warn(absent.empty() ? UserMsg("'%1' has no result: '%2' is empty here.").arg(call.function).arg(call.location)
                        : describeAbsent(absent, domain, call));
}

void warnOfParts(const LocatorCall& call, const std::string& variable, const std::set<std::string>& domains) {
    // The key has the variable and the location but not the function, so a second function on the
    // same place stays quiet about the same gap.
    if (WarningsOnce::isNew(variable + " in parts of " + call.location))
        warn(UserMsg("'%1' has no values in '%2': '%3' leaves that out of '%4'.")
                 .arg(variable)
                 .arg(StringUtilities::vectorToString({domains.begin(), domains.end()}, ", "))
                 .arg(call.function)
                 .arg(call.location));
}

// Solids have no flow, and domains beside a machine none of its coordinates. Some variables live on walls alone.
bool isLackedByResults(const std::string& variable, const std::string& domain) {
    return !domain.empty() && !isSolid(domain) && !VariableNameUtils::isPlace(variable) &&
           !TROVDI::instance()->hasVariable(variable, domain);
}

// The first that has no value at any of the points. Where each of them has some, the formula has none.
std::string findUndefined(const Names& variables, ExpressionDataIF& points, const std::string& formula) {
    // Each name is compiled as a formula of its own and totalled over the same points, which costs
    // a pass per variable. It runs where the formula gave no value at all.
    for (const std::string& name : variables)
        if (ExpressionEvaluator::total(ExpressionEvaluator::compile({name}, ""), points).count == 0)
            return name;
    return formula;
}

// `isAny`: flow or size, that passes or faces both ways.
void warnOfCancellation(const LocatorCall& call, bool isAny) {
    const bool isFlow = call.function.starts_with("massFlow");
    warn((isFlow && !isAny ? UserMsg("'%1' has no result: next to nothing flows through '%2'.")
          : !isAny         ? UserMsg("'%1' has no result: '%2' has no extent.") // as the axis of a pipe
          : isFlow
              ? UserMsg("'%1' has no result: as much flows through '%2' one way as the other. 'massFlowAveAbs' counts "
                        "both.")
              : UserMsg("'%1' has no result: '%2' faces one way as much as the other. Without an axis there is one."))
             .arg(call.function)
             .arg(call.location));
}

// What rounding makes of a flow that only passes along the place. `along` is the size of that.
bool isRoundingOfFlow(double through, double along) {
    // The limit is about 2.4e-7 of `along`: with 1000 along the place, up to 0.00024 through it is
    // rounding. The comparison includes equality, so that 0 through and 0 along count as nothing
    // too.
    return std::abs(through) <= 2 * double(FLT_EPSILON) * along;
}

double resultOf(FunctionResult result, const ExpressionTotals& totals) {
    // Counts are answered before the test for emptiness: 0 points is a proper count, while the
    // other results are undefined without points.
    if (result == FunctionResult::count)
        return static_cast<double>(totals.count);
    if (result == FunctionResult::countTrue)
        return static_cast<double>(totals.nonZeroCount);
    if (totals.count == 0)
        return UNDEFINED;
    switch (result) {
    case FunctionResult::weightSum:
        return totals.weightSum;
    case FunctionResult::weightedSum:
        return totals.weightedSum;
    case FunctionResult::weightedMean:
        // The divisor isn't tested here. getResult asks doWeightsCancel first, which catches a
        // weight sum of 0.
        return totals.weightedSum / totals.weightSum + 0.0; // no -0
    case FunctionResult::sum:
        return totals.sum;
    case FunctionResult::mean:
        return totals.sum / static_cast<double>(totals.count);
    case FunctionResult::minimum:
        return totals.minimum;
    default:
        return totals.maximum;
    }
}

} // namespace

// What passes both ways leaves no more than the rounding of its numbers, or what the cells can't tell of a flow, and
// nothing can be divided by that.
bool FunctionTotals::doWeightsCancel() const {
    // `rounding` applies to weights of every kind, `untold` to flows alone, and there the mean
    // must also be implausible.
    constexpr double rounding = 1e-6, untold = 0.01;
    if (result_ != FunctionResult::weightedMean || totals_.count == 0)
        return false;
    const double rest = std::abs(totals_.weightSum);
    // Has to come before the mean is worked out below, since it keeps a weight sum of 0 from being
    // the divisor.
    if (rest <= rounding * totals_.weightSize || isRoundingOfFlow(totals_.weightSum, flowAlong_))
        return true;
    const auto [least, most] = std::pair(totals_.minimum, totals_.maximum);
    // `beyond` is how far the mean lies outside the range of values, and negative inside it. With
    // weights 50.25 at value 12 and -49.75 at value 10, the rest is 0.5 of 100 and the mean 105.5
    // / 0.5 = 211. That is 199 beyond, more than the spread of 2 and 1% of 12, so there is no
    // result. A constant value has its mean at that value and keeps it.
    const double mean = totals_.weightedSum / totals_.weightSum, beyond = std::max(least - mean, mean - most);
    return isOfFlow() && rest < untold * totals_.weightSize && beyond > most - least &&
           beyond > untold * std::max(std::abs(least), std::abs(most));
}

// Such a mean lies far beside all values where they differ, and depends on each per cent of the flow.
void FunctionTotals::warnOfSmallRest() const {
    constexpr double small = 0.05;
    // The result is still given here. A constant value needs no warning, as its mean doesn't
    // depend on the rest. isNew stands last so that the location is marked as told when the
    // warning really goes out.
    if (result_ == FunctionResult::weightedMean && isOfFlow() && totals_.maximum > totals_.minimum &&
        std::abs(totals_.weightSum) < small * totals_.weightSize && WarningsOnce::isNew("rest at " + call_.location))
        warn(UserMsg("'%1' may be far off: nearly as much flows through '%2' one way as the other. 'massFlowAveAbs' "
                     "counts both.")
                 .arg(call_.function)
                 .arg(call_.location));
}

void FunctionTotals::addPartFinder(PartFinder finder) {
    partFinders.push_back(finder);
}

void FunctionTotals::addLackFinder(LackFinder finder) {
    lackFinders.push_back(finder);
}

// Differences take precedence over the variable of the call. A function that takes no value reads
// the constant "1", so there is a formula to compile in every case.
FunctionTotals::FunctionTotals(const LocatorCall& call, const std::string& differences)
    : call_(call), value_(!differences.empty() ? differences
                          : takesValue(call)   ? call.variable
                                               : "1"),
      result_(findResult(call.function)), mayBeDifference_(result_ == FunctionResult::sum) {
    const std::string caseName = splitCaseLocator(call.location).first;
    // Set for differences alone, and the other methods test it to know that they work on one. The
    // case named by the location goes in, or the current names when it has none.
    if (!differences.empty())
        ofDifference_.emplace(caseName.empty() ? ExpressionCases::getNames() : caseName);
}

void FunctionTotals::add(Geometry& whole) {
    // Lives until add returns, so that compiling and reading the points both happen within the
    // home domain. A difference is read without one.
    const ExpressionScope scope(ofDifference_ ? "" : PointsOfGeometry::findHomeDomain(whole));
    // Compiling comes before the early returns below, so the units are known and checked even for
    // a geometry that adds nothing.
    const ExpressionProgram program = compile(whole);
    const Names variables = program.variables();
    const auto* const borrower = dynamic_cast<const BorrowerIF*>(&whole);
    // When the borrower names such a variable, the geometry is left out with that name noted, and
    // none of its points are added.
    if (const std::string alone = borrower ? borrower->findBorrowedAlone(variables) : ""; !alone.empty()) {
        absent_ = alone;
        return;
    }
    Geometry* const part = findPartThatCounts(whole, variables);
    if (!part)
        return;
    // Chosen for the part and not for the whole, as the points are taken from the part.
    const VarLocation location = chooseLocation(*part, {value_}, variables, result_);
    const auto points = std::make_shared<WeightedPoints>(*part, location);
    // A solid has no velocity: such a domain has no part in the result.
    const auto missing = std::ranges::find_if_not(variables, [&](const auto& name) { return points->fetch(name); });
    // Leaves before anything is added, so totals from other geometries stand and finish can name
    // what was left out.
    if (missing != variables.end())
        return noteAbsent(*missing, *part);
    const size_t known = addPoints(program, *points, *part);
    if (known == 0 && points->size() > 0 && call_.function != "probe") // who asks at a point sees that nothing is there
        noteAbsent(findUndefined(variables, *points, value_), *part);
    for (const LackFinder find : lackFinders)
        if (const std::string lacking = find(*part, variables); !lacking.empty())
            noteLeftOut(lacking, *part);
    if (known < points->size())
        gaps_.lookAtDifferences(variables, *points, PointsOfGeometry::findHomeDomain(*part));
    // Points at vertices can be shared by neighbouring parts, so they are kept for finish to count
    // once. Points in faces or elements are not kept.
    if (location == VarLocation::Vertex)
        parts_.push_back({part, program, points});
}

void FunctionTotals::noteAbsent(const std::string& variable, const Geometry& part) {
    // For a difference, the user is told of the variable in the call, not of the one read in its
    // place. A later geometry overwrites the name, so the last one is reported.
    absent_ = ofDifference_ ? call_.variable : variable;
    const std::string domain = absentIn_ = PointsOfGeometry::findHomeDomain(part);
    // A part of bare points merely touches the domain, so a variable lacking there is not listed
    // as left out of the result.
    const bool isOnlyTouched = part.getNumFaces() == 0 && part.getNumElements() == 0 && part.getLines().empty();
    if (!ofDifference_ && !isOnlyTouched && isLackedByResults(variable, domain))
        noteLeftOut(variable, part);
}

void FunctionTotals::noteLeftOut(const std::string& variable, const Geometry& part) {
    leftOut_[variable].insert(ZAQPath(PointsOfGeometry::findHomeDomain(part)).getLastName());
}

// With some points counted, the domains left out are told. With none, silence is kept for a known
// 0, for a count of 0 and for points without a value, as with "probe", unless a variable was noted
// as absent.
void FunctionTotals::tellWhatIsMissing(bool isNothing) const {
    const bool isCount = result_ == FunctionResult::count || result_ == FunctionResult::countTrue;
    if (totals_.count > 0)
        for (const auto& [variable, domains] : leftOut_)
            warnOfParts(call_, variable, domains);
    else if (!isNothing && !((isCount || isAnywhere_) && absent_.empty()))
        warnOfNothing(call_, absent_, absentIn_);
}

Quantity FunctionTotals::finish(bool isKnownToBeEmpty) {
    // Has to come first, since the warnings and the result below read the corrected totals.
    if (dependsOnPoints(result_))
        countJoinedPointsOnce(parts_, value_, totals_);
    // 0 is given only for an amount on a place known to be empty, where no points were met and no
    // variable was lacking. Otherwise no points means undefined.
    const bool isNothing = !isAnywhere_ && absent_.empty() && isKnownToBeEmpty && isAmount(result_);
    tellWhatIsMissing(isNothing);
    // The flag tells two kinds of nothing apart: weights whose size is itself rounding, as with 0
    // size and 0 along, mean no flow or extent; larger ones mean that both directions cancel.
    if (doWeightsCancel())
        warnOfCancellation(call_, !isRoundingOfFlow(totals_.weightSize, flowAlong_));
    else
        warnOfSmallRest();
    gaps_.tell(call_);
    return getResult(isNothing);
}

Quantity FunctionTotals::getResult(bool isNothing) const {
    // Without a call to add, no program has set the units, so they are derived from the formula
    // outside of any domain.
    const UnitDimensions dimensions =
        dimensions_ ? *dimensions_ : findDimensions(call_, ExpressionEvaluator::getDimensions(value_, ""));
    // The order matters: a known 0 goes first, and cancelling weights are caught before resultOf
    // divides by their sum. The number is in base units and is converted afterwards.
    return Quantity(isNothing           ? 0
                    : doWeightsCancel() ? UNDEFINED
                                        : resultOf(result_, totals_),
                    UnitsConverter::instance().getBaseUnitName(dimensions))
        .convertTo(unitsOf(call_, dimensions, isTorque_))
        .setMayBeTemperatureDifference(mayBeDifference_);
}

ExpressionProgram FunctionTotals::compile(Geometry& geometry) {
    // Weights are reused between geometries of one case. The formula for the flow along the place
    // is compiled with their names, so both have to be dropped together when the case changes.
    if (const std::string path = getPathOfCase(PointsOfGeometry::findHomeDomain(geometry)); path != caseOfWeights_) {
        weights_ = {};
        alongPlace_.reset();
        caseOfWeights_ = path;
    }
    ExpressionProgram program = compileFor(call_, value_, geometry, weights_);
    const UnitDimensions own = dimensionsOf(result_, program.dimensions(0), program.dimensions(1));
    // The first geometry compares its units with themselves and passes. Later ones must agree,
    // because the totals are added as bare numbers.
    if (dimensions_.value_or(own) != own)
        throw expressions::error(UserMsg("'%1' has other units in another case: [%2] and [%3].")
                                     .arg(call_.function)
                                     .arg(unitsOf(call_, *dimensions_, isTorque_))
                                     .arg(unitsOf(call_, own, program.isTorque())));
    dimensions_ = own;
    isTorque_ = program.isTorque();
    mayBeDifference_ |= program.mayBeTemperatureDifference();
    return program;
}

Geometry* FunctionTotals::findPartThatCounts(Geometry& whole, const Names& variables) {
    std::unique_ptr<Geometry> part = makePartThatCounts(whole, variables, result_);
    if (!part)
        return &whole;
    // Noting the value as absent makes the result undefined with a warning, where an empty place
    // could otherwise give 0.
    if (part->getVertices().empty()) {
        absent_ = value_;
        return nullptr;
    }
    // The part is owned here until the totals are gone, because the points kept for finish refer
    // to it. Growing the container moves the owning pointers, not the geometries.
    return ownParts_.emplace_back(std::move(part)).get();
}

size_t FunctionTotals::addPoints(const ExpressionProgram& program, WeightedPoints& points, const Geometry& part) {
    const ExpressionTotals ofPart = ExpressionEvaluator::total(program, points);
    const bool isExtreme = result_ == FunctionResult::minimum || result_ == FunctionResult::maximum;
    // Undefined points are not looked into for a minimum or maximum, though their number still
    // goes into the gaps below.
    if (ofPart.count < points.size() && !isExtreme)
        gaps_.look(value_, points, part);
    gaps_.addPoints(points.size());
    totals_ += ofPart;
    if (isOfFlow())
        flowAlong_ += measureFlowAlong(points);
    // Points without a value count here too, so a place that has them is not taken for empty.
    isAnywhere_ |= points.size() > 0;
    return ofPart.count;
}

double FunctionTotals::measureFlowAlong(WeightedPoints& points) {
    const std::string fluid = call_.fluid.empty() ? "" : call_.fluid + ".";
    const Names factors = {"Area", fluid + "Density", fluid + "Velocity"};
    const auto isKnown = [&](const std::string& name) { return points.fetch(name); };
    // A missing factor gives 0, and then only a flow of exactly 0 is taken for rounding. With the
    // fluid "Water" the formula is "Area * Water.Density * Water.Velocity", without falling back
    // on the plain names.
    if (!std::ranges::all_of(factors, isKnown))
        return 0;
    if (!alongPlace_)
        alongPlace_ =
            ExpressionEvaluator::compile({StringUtilities::vectorToString(factors, " * ")}, "", weights_.getNames());
    return ExpressionEvaluator::total(*alongPlace_, points).sum;
}

} // namespace yol
