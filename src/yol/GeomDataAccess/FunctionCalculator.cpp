#include "yol/GeomDataAccess/FunctionCalculator.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/FunctionTotals.h"
#include "yol/GeomDataAccess/GapsInValues.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/SharedVolume.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeomDataAccess/WeightedPoints.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cmath>
#include <set>

namespace yol {

namespace {

constexpr const char* entireCase = "_Entire_Case_";
constexpr int allPhases = 7; // fluids, solids and particles

FunctionCalculator::PlaceComparer comparePlaces = nullptr;
FunctionCalculator::TwinFinder findDomainsInPlace = nullptr;

LocatorFunction::Location kindOf(const Geometry& geometry) {
    using Location = LocatorFunction::Location;
    return geometry.getNumElements() > 0  ? Location::volume
           : geometry.getNumFaces() > 0   ? Location::surface
           : !geometry.getLines().empty() ? Location::line
                                          : Location::point;
}

// Of surfaces and volumes: it has an area too, which for other volumes is that of their hull.
bool isAssembly(const Geometry& geometry) {
    const ZAQObject* region = ObjectDB::instance()->getObjectByPath(geometry.getName());
    return geometry.getNumFaces() > 0 && region && StringUtilities::isInList(region->getValue("Dimensions"), "2");
}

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
        if ((isSurface && kind == Location::line) || ((isSurface || isLine) && kind == Location::point))
            continue;
        const bool fits = function.location == Location::any || kind == function.location ||
                          (function.location == Location::surface && isAssembly(*geometry));
        if (!fits && !geometry->getVertices().empty())
            throw expressions::error(
                UserMsg("Function '%1' cannot be used on location '%2'.").arg(function.name).arg(location));
    }
    if (function.location == Location::point && points > geometries.size())
        throw expressions::error(
            UserMsg("Function '%1' cannot be used on location '%2'.").arg(function.name).arg(location));
}

void checkFluid(const std::string& fluid) {
    DataStorageBase* store = DataStorageBase::instance();
    const std::vector<std::string> known =
        store && !fluid.empty() ? store->getPhases(allPhases, "") : std::vector<std::string>();
    if (!known.empty() && std::find(known.begin(), known.end(), fluid) == known.end())
        throw expressions::error(withNameHint(UserMsg("Fluid '%1' does not exist.").arg(fluid), fluid, known));
}

std::unique_ptr<FunctionCalculator> calculator;

} // namespace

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
FunctionCalculator::~FunctionCalculator() {
    ExpressionEvaluator::setLocatorFunctions(nullptr);
}

void FunctionCalculator::setPlaceComparer(PlaceComparer comparer, TwinFinder finder) {
    comparePlaces = comparer;
    findDomainsInPlace = finder;
}

Quantity FunctionCalculator::evaluate(const std::string& function, const std::string& location,
                                      const std::string& variable, const std::string& axis, const std::string& fluid) {
    LocatorCall call;
    if (!parseLocatorFunction(function, call))
        throw expressions::error(describeUnknownFunction(function));
    call.location = location;
    call.variable = variable;
    if (!StringUtilities::trimmed(axis).empty())
        call.axis = axis;
    if (!fluid.empty() && fluid != "All Fluids") // as the calculator's choice names it
        call.fluid = fluid;
    return evaluate(call);
}

// It stands for its length. That of a difference isn't the difference of both lengths.
static bool isVectorAlone(const std::string& argument, const StandIns& differences) {
    const std::string variable(StringUtilities::trimmed(argument));
    VariableDescription found;
    ExpressionVariablesInterface* const variables = expressions::environment().variables;
    return differences.contains(variable) && variables && variables->getVariable(variable, found) &&
           found.components > 1;
}

// A group may name a boundary that only another case has. Where it also names what this case alone has, that stands in
// its place.
static void warnOfMissingParts(const LocatorCall& call, const GeometricZAQObject& group, const Names& cases) {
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
    std::ranges::set_difference(elsewhere, here, std::inserter(missing, missing.end()));
    std::ranges::set_difference(here, elsewhere, std::inserter(own, own.end()));
    if (caseHere.empty() || missing.empty() || !own.empty() || !WarningsOnce::isNew("parts of " + call.location))
        return;
    warn(UserMsg("'%1' has no '%2', which '%3' names: '%4' leaves it out.")
             .arg(ObjectDB::instance()->getObjectByPath(caseHere)->getName())
             .arg(StringUtilities::vectorToString({missing.begin(), missing.end()}, ", "))
             .arg(group.getName())
             .arg(call.function));
}

Quantity FunctionCalculator::evaluate(const LocatorCall& call) {
    const LocatorFunction* function = findLocatorFunction(call.function);
    const bool ofDifference = function && isDifference(call);
    // What a flow carries depends on the flow, too, which is another one in each case. A difference has one for both.
    if (ofDifference && (function->argument == LocatorFunction::Argument::none ||
                         (call.function.starts_with("massFlow") && !takesDifferences(call.variable))))
        return subtractCases(call);
    LocatorCall inCase = call;
    const std::string caseName = splitCaseLocator(call.location).first;
    if (caseExpressions_ && !caseName.empty())
        if (const std::string own = caseExpressions_->getCaseExpression(call.variable, caseName); !own.empty())
            inCase.variable = own;
    const StandIns differences = ofDifference ? findDifferences(inCase) : StandIns();
    if (ofDifference && differences.empty())
        return subtractCases(call); // such as the speed of a rotor, or how high a wave reaches
    const std::vector<Geometry*> geometries = findGeometries(call);
    for (const GeometricZAQObject* place : findObjects(call))
        if (place->getType() == "SURFACE GROUP" && domainLimiter_)
            warnOfMissingParts(call, *place, domainLimiter_->getCases(call.location));
    if (ofDifference)
        if (const std::optional<Quantity> difference = isVectorAlone(inCase.variable, differences)
                                                           ? compareVectors(inCase, differences, geometries)
                                                           : compareMeans(inCase, differences, geometries))
            return *difference;
    return evaluateOn(geometries, inCase, differences, geometries.empty() && isKnownToBeEmpty(call));
}

bool FunctionCalculator::isDifference(const LocatorCall& call) {
    return domainLimiter_ && domainLimiter_->isDifference(call.location);
}

static std::vector<std::string> getVariablesOf(const std::string& argument) {
    return StringUtilities::trimmed(argument).empty()
               ? std::vector<std::string>()
               : ExpressionEvaluator::compile({argument}, "", WeightDimensions().getNames()).variables();
}

bool FunctionCalculator::takesDifferences(const std::string& argument) const {
    return std::ranges::any_of(getVariablesOf(argument), [this](const std::string& variable) {
        return domainLimiter_->isMadeOfDifferences(variable);
    });
}

Quantity FunctionCalculator::subtractCases(LocatorCall call) {
    const auto evaluateAt = [&](const std::string& location) {
        call.location = location;
        return evaluate(call);
    };
    const auto [inFirst, inSecond] = domainLimiter_->getInComparedCases(call.location);
    const Quantity first = evaluateAt(inFirst), second = evaluateAt(inSecond);
    return subtract(first, second);
}

Quantity FunctionCalculator::subtract(const Quantity& first, const Quantity& second) const {
    if (first.getVal() == UNDEFINED || second.getVal() == UNDEFINED)
        return Quantity(UNDEFINED, first.getUnits());
    const double difference = first.getVal() - second.getVal();
    return Quantity(domainLimiter_->areDifferencesAbsolute() ? std::abs(difference) : difference, first.getUnits())
        .setMayBeTemperatureDifference(true);
}

// Whether a difference takes what elements of the other mesh have.
static bool isLookedUp(const StandIns& differences, Geometry& part, const std::string& variable,
                       FunctionResult result) {
    if (findLocationOfDifferences(differences, part, {variable}, result) == VarLocation::Face)
        return part.getVariable(differences.at(variable), false, VarLocation::Face)->getGlobalType() == VarType::Local;
    return hasValuesOfFacesOrElements(part, findVariableSources({variable})) &&
           chooseLocation(part, {variable}, {variable}, result) == VarLocation::Face;
}

std::vector<Geometry*> FunctionCalculator::findInSecondCase(LocatorCall call) const {
    call.location = domainLimiter_->getInComparedCases(call.location).second;
    return findObjects(call).empty() ? std::vector<Geometry*>() : findGeometries(call);
}

// A place has what its elements have. In another mesh their values are looked up for each face or node, and where a
// field bends that loses a part, which would count as a difference. So it is taken from the means of both cases where
// that can be.
std::optional<Quantity> FunctionCalculator::compareMeans(const LocatorCall& call, const StandIns& differences,
                                                         const std::vector<Geometry*>& geometries) {
    const std::string argument(StringUtilities::trimmed(call.variable));
    const FunctionResult result = findResult(call.function);
    const bool isIntegral = result == FunctionResult::weightedSum;
    const auto difference = differences.find(argument);
    const bool isOfCases = difference != differences.end() && difference->second != argument; // no difference itself
    if (!isOfCases || domainLimiter_->areDifferencesAbsolute() ||
        !(isIntegral || result == FunctionResult::weightedMean))
        return std::nullopt;
    if (isIntegral && std::ranges::any_of(findObjects(call), [](const auto* place) { return isMovedByValues(*place); }))
        return subtractCases(call); // each case has an amount of its own, which may be none
    const std::vector<Geometry*> others = findInSecondCase(call);
    if (findLocatorFunction(call.function)->location == LocatorFunction::Location::volume)
        return compareVolumes(call, argument, geometries, others);
    if (others.empty()) // that has no such boundary
        return std::nullopt;
    const bool isAnyLookedUp = std::ranges::any_of(
        geometries, [&](Geometry* part) { return isLookedUp(differences, *part, argument, result); });
    const auto isOfNodes = [](const Geometry* part) { // as a boundary
        return part->getNumFaces() > 0 && dynamic_cast<const VertexInterpolant*>(part->getInterpolant());
    };
    if (!isAnyLookedUp && !isIntegral && !std::ranges::all_of(geometries, isOfNodes))
        return std::nullopt;
    const Common common = comparePlaces(argument, isIntegral, geometries, others);
    if (common == Common::integrals || (common == Common::reshaped && !isIntegral) ||
        (isAnyLookedUp && (common == Common::whole || common == Common::reshaped)))
        return subtractCases(call);
    return common == Common::part && isAnyLookedUp ? subtractShared(call, geometries, others) : std::nullopt;
}

std::optional<Quantity> FunctionCalculator::compareVolumes(const LocatorCall& call, const std::string& variable,
                                                           const std::vector<Geometry*>& geometries,
                                                           const std::vector<Geometry*>& others) {
    const FunctionResult result = findResult(call.function);
    const auto isAnyInElements = [&](const std::vector<Geometry*>& parts) {
        return std::ranges::any_of(parts, [&](Geometry* part) {
            return chooseLocation(*part, {variable}, {variable}, result) == VarLocation::Element;
        });
    };
    const bool areInElements = isAnyInElements(geometries) || isAnyInElements(others);
    const Common common = comparePlaces(variable, result == FunctionResult::weightedSum, geometries, others);
    if (common == Common::integrals || (common == Common::whole && areInElements))
        return subtractCases(call);
    if (!areInElements)
        return std::nullopt;
    const std::vector<Geometry*> inPlace = findDomainsInPlace(geometries); // whatever they are called
    if (comparePlaces(variable, false, geometries, inPlace) == Common::whole)
        return subtract(evaluateOn(geometries, call), evaluateOn(inPlace, call));
    return common == Common::part ? subtractSharedElements(call, variable, geometries) : std::nullopt;
}

// What of a cut lies in the other case's domains, too, with the values of its own elements.
static std::vector<GeometryAutoPtr> findShared(const std::vector<Geometry*>& parts,
                                               const std::vector<Geometry*>& others) {
    Names domains;
    for (const Geometry* other : others)
        domains.push_back(other->getDomain());
    std::vector<GeometryAutoPtr> shared;
    for (const Geometry* part : parts) {
        const GeometryAutoPtr inOthers = keepInDomains(*part, domains);
        GeometryAutoPtr own = inOthers ? keepInDomains(*inOthers, {part->getDomain()}) : nullptr;
        if (!own)
            continue;
        own->setDomain(part->getDomain());
        addValuesOfElements(*own);
        shared.push_back(std::move(own));
    }
    return shared;
}

std::optional<Quantity> FunctionCalculator::subtractShared(const LocatorCall& call,
                                                           const std::vector<Geometry*>& inFirst,
                                                           const std::vector<Geometry*>& inSecond) {
    const auto isCutThroughFluid = [](const Geometry* part) {
        return !part->getDomain().empty() && !mayBeSolid(part->getDomain()) && !hasValuesOfBoundaryFaces(*part);
    };
    if (!std::ranges::all_of(inFirst, isCutThroughFluid) || !std::ranges::all_of(inSecond, isCutThroughFluid))
        return std::nullopt;
    std::vector<uint64_t> revisions;
    for (const auto* parts : {&inFirst, &inSecond})
        std::ranges::transform(*parts, std::back_inserter(revisions), &Geometry::getRevision);
    if (shared_.revisions != revisions)
        shared_ = {revisions, findShared(inFirst, inSecond), findShared(inSecond, inFirst)};
    const auto& [known, ofFirst, ofSecond] = shared_;
    if (ofFirst.empty() || ofSecond.empty())
        return std::nullopt;
    const auto evaluateAll = [&](const std::vector<GeometryAutoPtr>& parts) {
        std::vector<GeometryAutoPtr> copies; // which take the values of now
        std::vector<Geometry*> all;
        for (const GeometryAutoPtr& part : parts)
            all.push_back(copies.emplace_back(std::make_unique<Geometry>(*part)).get());
        return evaluateOn(all, call);
    };
    const auto addAreas = [](const auto& parts) {
        double area = 0;
        for (const auto& part : parts)
            area += part->getFaceAreas().getSum();
        return area;
    };
    if (const double gap = 1 - addAreas(ofFirst) / addAreas(inFirst); gap > fewAtRim)
        warnOfGaps(call, 100 * gap);
    return subtract(evaluateAll(ofFirst), evaluateAll(ofSecond));
}

static bool isOfShape(const std::string& variable) {
    static const std::set<std::string> ofShape = {"X", "Y", "Z", "Area", "Length", "Volume"};
    return ofShape.contains(variable);
}

// Also a variable of the user's that is made of nothing else, as "sqrt(X^2 + Y^2)".
static bool isMadeOfShape(const std::string& variable) {
    const Names sources = findVariableSources({variable});
    return !sources.empty() && std::ranges::all_of(sources, isOfShape);
}

// The place and the size of things stay as they are: "Pressure * X" is the difference of pressure times X.
StandIns FunctionCalculator::findDifferences(const LocatorCall& call) const {
    StandIns differences;
    for (const std::string& name : getVariablesOf(call.variable)) {
        if (isMadeOfShape(name))
            continue;
        differences[name] = domainLimiter_->getDifferenceOf(name);
        if (differences[name].empty())
            throw expressions::error(
                UserMsg("The variable '%1' has no difference. Subtract its results for the two cases.").arg(name));
    }
    return differences;
}

std::vector<GeometricZAQObject*> FunctionCalculator::findObjects(const LocatorCall& call) const {
    const auto [caseName, inCase] = splitCaseLocator(call.location);
    const std::string kind = getKindOfPlace(findLocatorFunction(call.function));
    std::vector<ZAQObject*> objects;
    if (inCase == entireCase || (inCase.empty() && !caseName.empty()))
        objects = ZAQCoreAPI::instance()->getAllObjectsByType("DOMAIN");
    else if (domainLimiter_)
        objects = domainLimiter_->findLocations(call.location, kind);
    else
        objects = {findNamedObject(call.location, {kind})};
    std::vector<GeometricZAQObject*> found;
    for (ZAQObject* object : objects)
        if (auto* geometric = dynamic_cast<GeometricZAQObject*>(object); geometric && geometric->isA("geometry"))
            found.push_back(geometric);
        else if (object)
            std::ranges::copy(findDomainsOfGroup(object->getPath()), std::back_inserter(found));
    return found;
}

// By the call itself, or by whoever wants its value. "" when any will do.
static std::string getCaseAskedFor(const LocatorCall& call) {
    const std::string written = splitCaseLocator(call.location).first, told = ExpressionCases::getNames();
    return written.empty() && !told.starts_with(ExpressionEvaluator::numberOf) ? told : written;
}

std::vector<Geometry*> FunctionCalculator::findGeometries(const LocatorCall& call) const {
    // First, as a variable that belongs to one of the places may have that built anew.
    if (ExpressionVariablesInterface* variables = expressions::environment().variables)
        for (const std::string& name : ExpressionEvaluator::getVariablesUsed(call.variable, true, ""))
            variables->updateVariable(name);
    const std::vector<GeometricZAQObject*> objects = findObjects(call);
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    if (const std::string caseName = getCaseAskedFor(call);
        domainLimiter_ && !caseName.empty() &&
        std::ranges::none_of(cases, [](const std::string& path) { return ObjectDB::instance()->hasObject(path); }))
        throw expressions::error(
            describeUnknownObject(caseName, "CASE", UserMsg("Case '%1' is not loaded.").arg(caseName)));
    if (objects.empty())
        throw expressions::error(describeUnknownLocation(call.location, getCaseAskedFor(call)));
    std::vector<Geometry*> geometries;
    for (GeometricZAQObject* object : objects)
        for (Geometry* geometry : object->getGeometry()) {
            const std::string domain = PointsOfGeometry::findHomeDomain(*geometry);
            if (liesBesideDomains(*geometry))
                continue;
            if (domain.empty() || !domainLimiter_ || std::ranges::count(cases, getPathOfCase(domain)) > 0)
                geometries.push_back(geometry);
        }
    return geometries;
}

bool FunctionCalculator::isKnownToBeEmpty(const LocatorCall& call) const {
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    return std::ranges::all_of(findObjects(call),
                               [&](GeometricZAQObject* object) { return yol::isKnownToBeEmpty(*object, cases); });
}

UnitDimensions FunctionCalculator::getDimensions(const LocatorCall& call, const UnitDimensions& argument) {
    const std::vector<std::string> cases = domainLimiter_ ? domainLimiter_->getCases(call.location) : Names();
    const std::string inCase = cases.empty() || cases.front().empty() ? "" : cases.front() + "/";
    if (inCase.empty() || ExpressionScope::getDomain().starts_with(inCase))
        return findDimensions(call, argument);
    const ExpressionScope scope(inCase); // where the same variables may have other units
    const bool hasArgument = !StringUtilities::trimmed(call.variable).empty();
    return findDimensions(call, hasArgument ? ExpressionEvaluator::getDimensions(call.variable, "") : argument);
}

VarLocation FunctionCalculator::findPlaceOfValues(Geometry& geometry, const std::string& expression) {
    const ExpressionScope scope(PointsOfGeometry::findHomeDomain(geometry));
    return chooseLocation(geometry, {expression}, ExpressionEvaluator::compile({expression}, "").variables(),
                          FunctionResult::count);
}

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
    if (!std::ranges::all_of(geometries, isTouched))
        std::erase_if(geometries, isTouched);
    return geometries;
}

Quantity FunctionCalculator::evaluateOn(const std::vector<Geometry*>& geometries, const LocatorCall& call,
                                        const StandIns& standIns, bool isKnownToBeEmpty) {
    check(call, geometries);
    FunctionTotals totals(call, standIns);
    for (Geometry* geometry : dependsOnPoints(findResult(call.function)) ? withoutTouched(geometries) : geometries)
        totals.add(*geometry);
    return totals.finish(isKnownToBeEmpty);
}

// 0 where the cases share no point.
static double subtractAtPoints(const LocatorCall& call, const StandIns& differences,
                               const std::vector<Geometry*>& geometries) {
    FunctionTotals totals(call, differences);
    for (Geometry* geometry : geometries)
        totals.add(*geometry);
    const double difference = totals.getResult().getVal();
    return difference == UNDEFINED ? 0 : difference;
}

// The means of both cases tell how far the vectors lie apart on the whole. What the points add to that, each in its own
// direction, is told by the differences there: flows that swirl against each other have the same mean. And vectors lie
// at least as far apart as their lengths.
std::optional<Quantity> FunctionCalculator::compareVectors(const LocatorCall& call, const StandIns& differences,
                                                           const std::vector<Geometry*>& geometries) {
    const std::optional<Quantity> ofLengths = compareMeans(call, differences, geometries);
    if (!ofLengths || ofLengths->getVal() == UNDEFINED)
        return std::nullopt;
    const std::string vector(StringUtilities::trimmed(call.variable));
    const double atPoints = subtractAtPoints(call, differences, geometries);
    double square = atPoints * atPoints;
    for (int i = 0; i < 3; ++i) {
        LocatorCall ofComponent = call;
        ofComponent.variable = VariableDefStoreBase::instance()->getVarComponentName(vector, i);
        const StandIns inComponent = findDifferences(ofComponent);
        const std::optional<Quantity> ofMeans = compareMeans(ofComponent, inComponent, geometries);
        if (!ofMeans || ofMeans->getVal() == UNDEFINED)
            return std::nullopt;
        square += std::pow(ofMeans->getVal(), 2) - std::pow(subtractAtPoints(ofComponent, inComponent, geometries), 2);
    }
    const double length = std::max(std::sqrt(std::max(square, 0.)), std::abs(ofLengths->getVal()));
    return Quantity(atPoints < 0 ? -length : length, ofLengths->getUnits()); // the place may face back along an axis
}

} // namespace yol
