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
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/DerivedDimensions.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/ZAQCore/CaseLocator.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <cfloat>
#include <cmath>
#include <set>

namespace yol {

namespace {

constexpr const char* entireCase = "_Entire_Case_";
constexpr int allPhases = 7; // fluids, solids and particles
constexpr const char* differenceMark = ".Difference";

// What a function makes of the sums over all points.
enum class Result { weightSum, weightedSum, weightedMean, sum, mean, count, countTrue, minimum, maximum };

struct FunctionRule {
    std::string_view name;
    const char* weight; // an expression
    Result result;
    const char* vector = nullptr; // whose part along the axis is a factor of the weight
};

constexpr FunctionRule rules[] = {
    {"area", "Area", Result::weightSum},
    {"areaAve", "Area", Result::weightedMean},
    {"areaInt", "Area", Result::weightedSum},
    {"ave", "1", Result::mean},
    {"count", "1", Result::count},
    {"countTrue", "1", Result::countTrue},
    {"force", "1", Result::weightSum, "Force"},
    {"forceNorm", "Length", Result::weightSum, "Surface Stress"},
    {"length", "Length", Result::weightSum},
    {"lengthAve", "Length", Result::weightedMean},
    {"lengthInt", "Length", Result::weightedSum},
    {"massFlow", "Mass Flow", Result::weightSum},
    {"massFlowAve", "Mass Flow", Result::weightedMean},
    {"massFlowAveAbs", "abs(Mass Flow)", Result::weightedMean},
    {"massFlowInt", "Mass Flow", Result::weightedSum},
    {"maxVal", "1", Result::maximum},
    {"minVal", "1", Result::minimum},
    {"probe", "1", Result::mean},
    {"sum", "1", Result::sum},
    {"volume", "Volume", Result::weightSum},
    {"volumeAve", "Volume", Result::weightedMean},
    {"volumeInt", "Volume", Result::weightedSum},
};

const FunctionRule* findRule(std::string_view function) {
    const auto rule = std::ranges::find(rules, function, &FunctionRule::name);
    return rule == std::end(rules) ? nullptr : rule;
}

// Those that each fluid has of its own.
constexpr const char* fluidQuantities[] = {"Mass Flow",        "Force X",          "Force Y",         "Force Z",
                                           "Surface Stress X", "Surface Stress Y", "Surface Stress Z"};

// Those that geometries have by themselves, whatever variables the case knows.
constexpr const char* weightQuantities[] = {
    "X", "Y", "Z", "Length", "Area", "Volume", "Area Vector X", "Area Vector Y", "Area Vector Z"};

// In which units the case that is being looked at has them.
class WeightDimensions {
  public:
    // Each fluid's own are named "Water.Mass Flow".
    std::map<std::string, UnitDimensions> getNames(const std::vector<std::string>& fluids = {}) {
        std::map<std::string, UnitDimensions> names;
        const auto add = [&](const std::string& name) {
            const auto find = [this](const std::string& variable) { return findVariable(variable); };
            const std::optional<UnitDimensions> derived = deriveDimensions(name, find);
            names[name] = derived ? *derived : findLengthDimensions(find);
        };
        for (const char* quantity : weightQuantities)
            add(quantity);
        for (const char* quantity : fluidQuantities) {
            add(quantity);
            for (const std::string& fluid : fluids)
                add(fluid + "." + quantity);
        }
        return names;
    }

  private:
    std::optional<UnitDimensions> findVariable(const std::string& name) {
        const auto [known, isNew] = known_.try_emplace(name);
        ExpressionVariablesInterface* variables = expressions::environment().variables;
        if (VariableDescription found; isNew && variables && variables->getVariable(name, found))
            known->second = found.dimensions;
        return known->second;
    }

    std::map<std::string, std::optional<UnitDimensions>> known_;
};

// Of nothing it is 0. A mean or an extreme has no value there.
bool isAmount(Result result) {
    return result == Result::count || result == Result::countTrue || result == Result::sum ||
           result == Result::weightSum || result == Result::weightedSum;
}

// On how many there are, not on what part of the location each stands for.
bool dependsOnPoints(Result result) {
    return result == Result::sum || result == Result::mean || result == Result::count || result == Result::countTrue;
}

Result findResult(std::string_view function) {
    const FunctionRule* rule = findRule(function);
    return rule ? rule->result : Result::weightSum; // of a torque
}

// A geometry's points with the components of the area vectors, of which the areas in `Area` are the lengths.
class WeightedPoints : public PointsOfGeometry {
  public:
    WeightedPoints(Geometry& geometry, VarLocation location, const FunctionCalculator::StandIns& standIns)
        : PointsOfGeometry(geometry, location), standIns_(standIns) {}

    bool fetch(const std::string& name) override { return isAreaVector(name) || PointsOfGeometry::fetch(toRead(name)); }
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        if (!isAreaVector(name))
            return PointsOfGeometry::column(toRead(name), component, column);
        const TripletYOLVector& vectors =
            location_ == VarLocation::Face ? geometry_.getFaceAreaVectors() : geometry_.getVertexAreaVectors();
        column = {reinterpret_cast<const float*>(vectors.data()) + (name.back() - 'X'), 3, vectors.size()};
        return column.count == size();
    }

    static bool isAreaVector(const std::string& name) { return name.starts_with("Area Vector "); }

  private:
    const std::string& toRead(const std::string& name) const {
        const auto found = standIns_.find(name);
        return found == standIns_.end() ? name : found->second;
    }

    const FunctionCalculator::StandIns& standIns_;
};

std::vector<FunctionCalculator::PartFinder> partFinders;
FunctionCalculator::PlaceComparer comparePlaces = nullptr;
FunctionCalculator::TwinFinder findDomainsInPlace = nullptr;

bool takesAreas(const std::string& variable) {
    return isShareOfPlace(variable) || PointsOfGeometry::isMadeOf(variable, isShareOfPlace);
}

std::unique_ptr<Geometry> makePartThatCounts(Geometry& geometry, const Names& variables, Result result) {
    const bool isSum = result == Result::weightSum || result == Result::weightedSum || result == Result::weightedMean ||
                       result == Result::sum;
    if (!isSum || geometry.getNumFaces() == 0 || std::ranges::none_of(variables, takesAreas))
        return nullptr;
    for (const FunctionCalculator::PartFinder find : partFinders)
        if (std::unique_ptr<Geometry> part = find(geometry, variables))
            return part;
    return nullptr;
}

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

std::vector<std::string> getFluidsOf(const Geometry& geometry) {
    std::set<std::string> fluids;
    const std::string& own = geometry.getDomain();
    if (GeometryInfoInterface* info = Geometry::getGeometryInfo())
        for (const std::string& domain : own.empty() ? geometry.getParentDomains() : Names{own})
            for (const std::string& fluid : info->getFluids(domain))
                fluids.insert(fluid);
    return {fluids.begin(), fluids.end()};
}

// Flows and forces of one fluid; without one, and where the case has no common flow, of all fluids together.
std::string ofFluids(const std::string& weight, const std::string& quantity, const std::string& fluid,
                     Geometry& geometry) {
    if (weight.find(quantity) == std::string::npos)
        return weight;
    std::vector<std::string> fluids = getFluidsOf(geometry);
    if (fluids.size() == 1 && (fluid.empty() || fluid == fluids.front())) // its flow is the whole flow
        return weight;
    if (!fluid.empty())
        fluids = {fluid};
    else if (fluids.empty() || geometry.getVariable(quantity))
        return weight;
    std::string sum;
    for (const std::string& name : fluids)
        sum += (sum.empty() ? "" : " + ") + name + "." + quantity;
    return StringUtilities::replaceSubstring(weight, quantity, "(" + sum + ")");
}

// An axis of the global coordinates or of a coordinate frame.
struct Axis {
    Triplet origin, direction;

    // "X", "Frame 1_X"
    explicit Axis(const std::string& text) {
        if (text.size() == 1 && text[0] >= 'X' && text[0] <= 'Z')
            direction[static_cast<size_t>(text[0] - 'X')] = 1;
        else if (!CoordinateFrameZAQObject::parseCFString(text, origin, direction))
            throw expressions::error(UserMsg("'%1' is not an axis.").arg(text));
    }

    // These are expressions.
    std::string partOf(const std::string& vector) const {
        return combine([&](size_t i) { return vector + " " + "XYZ"[i]; });
    }
    std::string torque(const std::string& lengthUnits) const {
        const auto lever = [&](size_t i) {
            const std::string coordinate(1, "XYZ"[i]);
            const std::string units = lengthUnits.empty() ? "" : " [" + lengthUnits + "]";
            return origin[i] == 0
                       ? coordinate
                       : "(" + coordinate + (origin[i] < 0 ? " + " : " - ") + toText(std::abs(origin[i])) + units + ")";
        };
        return combine([&](size_t i) {
            const size_t j = (i + 1) % 3, k = (i + 2) % 3;
            return "(" + lever(j) + " * Force " + "XYZ"[k] + " - " + lever(k) + " * Force " + "XYZ"[j] + ")";
        });
    }

  private:
    static std::string toText(float value) { return StringUtilities::toString(value, "%.9g"); }
    template <class F>
    std::string combine(F component) const {
        std::string sum;
        for (size_t i = 0; i < 3; ++i)
            if (direction[i] != 0)
                sum += (sum.empty() ? "" : " + ") +
                       (direction[i] == 1 ? component(i) : "(" + toText(direction[i]) + ") * " + component(i));
        return "(" + sum + ")";
    }
};

// An expression of the names that the case gives to its quantities.
std::string weightText(const LocatorCall& call, const std::map<std::string, UnitDimensions>& names) {
    const std::string axis(StringUtilities::trimmed(call.axis));
    if (call.function == "torque")
        return Axis(axis).torque(UnitsConverter::instance().getBaseUnitName(names.at("X")));
    const FunctionRule* rule = findRule(call.function);
    if (!rule)
        throw expressions::error(UserMsg("Function '%1' cannot be evaluated.").arg(call.function));
    if (rule->vector)
        return std::string(rule->weight) + " * " + Axis(axis).partOf(rule->vector);
    return std::string_view(rule->weight) == "Area" && !axis.empty() ? Axis(axis).partOf("Area Vector") : rule->weight;
}

ExpressionProgram compileFor(const LocatorCall& call, const std::string& value, Geometry& geometry,
                             WeightDimensions& weights) {
    std::map<std::string, UnitDimensions> names =
        weights.getNames(call.fluid.empty() ? getFluidsOf(geometry) : Names{call.fluid});
    names.merge(PointsOfGeometry::findNamesOfDomains(geometry, {value}));
    std::string weight = weightText(call, names);
    for (const char* quantity : fluidQuantities)
        weight = ofFluids(weight, quantity, call.fluid, geometry);
    return ExpressionEvaluator::compile({value, weight}, "", names);
}

bool isInCellsOfDomain(const Geometry& surface) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const std::string domain = PointsOfGeometry::findHomeDomain(surface);
    const Geometry* mesh = info && !domain.empty() ? info->getDomainGeometry(domain) : nullptr;
    return mesh && mesh->getVariableSearchLocation() == VarLocation::Element;
}

// Results that lie on the faces of boundaries, or in the elements behind them, are exact there; what has no values on
// faces is taken at the vertices. A formula has one place, whether it is written out or the name of a variable.
VarLocation chooseLocation(Geometry& geometry, const Names& values, const Names& used, Result result) {
    const VarLocation location = PointsOfGeometry::findLocation(geometry, values);
    const Names variables = FunctionCalculator::findSources(used);
    const VarLocation ofOwn = geometry.getValueOwners() ? VarLocation::Face : VarLocation::Vertex;
    const auto isGivenOnFaces = [&](const std::string& name) { // a surface that has values of its own, or a clip of it
        const Variable* variable =
            WeightedPoints::isAreaVector(name) ? nullptr : geometry.getVariable(name, false, ofOwn);
        return variable && variable->getGlobalType() == VarType::Local && geometry.hasVariable(name, VarLocation::Face);
    };
    const auto isInElements = [&](const std::string& name) {
        return !WeightedPoints::isAreaVector(name) &&
               (!isShareOfPlace(name) || geometry.getVariable(name, false, VarLocation::Element));
    };
    if (location == VarLocation::Element && !std::ranges::all_of(variables, isInElements)) // as areas of an assembly
        return VarLocation::Vertex;
    if (location != VarLocation::Vertex)
        return location;
    const auto isCoordinate = [](const std::string& name) { return name == "X" || name == "Y" || name == "Z"; };
    const auto isOfPlace = [&](const std::string& name) {
        return isCoordinate(name) || isShareOfPlace(name) || WeightedPoints::isAreaVector(name);
    };
    if ((result == Result::minimum || result == Result::maximum) &&
        std::ranges::all_of(variables, isCoordinate)) // it reaches to the outermost vertices
        return location;
    const Names keptAtCorners = findVariablesKeptAtCorners(geometry);
    if (!keptAtCorners.empty() && std::ranges::all_of(variables, isOfPlace)) // its faces cut off what is round
        return location;
    const bool isOverArea =
        result == Result::weightSum || result == Result::weightedSum || result == Result::weightedMean;
    const auto faceCount = static_cast<size_t>(geometry.getNumFaces());
    const auto isOnFaces = [&](const std::string& name) {
        if (WeightedPoints::isAreaVector(name))
            return true;
        if (std::ranges::count(keptAtCorners, name) > 0)
            return false;
        // The difference to a case on another mesh lies at the vertices. Its points are those of the variable itself.
        const std::string own = dependsOnPoints(result) ? name.substr(0, name.find(differenceMark)) : name;
        const Variable* variable = geometry.getVariable(own, false, VarLocation::Face);
        return variable && variable->getSize(VarType::Current, VarLocation::Face) == faceCount &&
               isDefined(variable->getMin(VarType::Current, VarLocation::Face));
    };
    // To a case that has its values in elements: this one needn't.
    const bool isAnyDifferenceOnFaces = isOverArea && std::ranges::any_of(variables, [&](const std::string& name) {
                                            return name.find(differenceMark) != std::string::npos && isOnFaces(name);
                                        });
    if (!(isOverArea ? hasValuesOfFacesOrElements(geometry, variables) : hasValuesOfBoundaryFaces(geometry)) &&
        !isAnyDifferenceOnFaces && (geometry.hasFaceData() || std::ranges::none_of(variables, isGivenOnFaces)))
        return location;
    if (std::ranges::all_of(variables, isOnFaces))
        return VarLocation::Face;
    // Beside values of cells, those at the vertices count by their means.
    const auto isOfCell = [&](const std::string& name) {
        return name.size() > 1 && !isWrittenForFaces(name) && !isShareOfPlace(name) && isOnFaces(name);
    };
    const auto canBeOnFaces = [&](const std::string& name) { return !isShareOfPlace(name) || isOnFaces(name); };
    return (isInCellsOfDomain(geometry) || isAnyDifferenceOnFaces) && std::ranges::any_of(variables, isOfCell) &&
                   std::ranges::all_of(variables, canBeOnFaces)
               ? VarLocation::Face
               : VarLocation::Vertex;
}

// What the user can do something about: where the file has no mass flow, it is worked out from other variables.
UserMsg describeAbsent(const std::string& name, const LocatorCall& call) {
    constexpr std::string_view flow = "Mass Flow";
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    std::vector<std::string> lacking;
    if (const std::string fluid = name.substr(0, name.find(flow)); info && fluid != name)
        for (const char* source : {"Density", "Velocity"})
            if (!info->variableExists(fluid + source, "") && !info->variableExists(source, ""))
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

// What rounding makes of a flow that only passes along the place. `along` is the size of that.
bool isRoundingOfFlow(double through, double along) {
    return std::abs(through) <= 2 * double(FLT_EPSILON) * along;
}

// What passes both ways leaves no more than the rounding of its numbers, and nothing can be divided by that.
bool doWeightsCancel(const ExpressionTotals& totals, double along) {
    constexpr double rounding = 1e-6;
    return std::abs(totals.weightSum) <= rounding * totals.weightSize || isRoundingOfFlow(totals.weightSum, along);
}

double resultOf(Result result, const ExpressionTotals& totals, double along) {
    if (result == Result::count)
        return static_cast<double>(totals.count);
    if (result == Result::countTrue)
        return static_cast<double>(totals.nonZeroCount);
    if (totals.count == 0)
        return UNDEFINED;
    switch (result) {
    case Result::weightSum:
        return totals.weightSum;
    case Result::weightedSum:
        return totals.weightedSum;
    case Result::weightedMean:
        return doWeightsCancel(totals, along) ? UNDEFINED : totals.weightedSum / totals.weightSum + 0.0; // no -0
    case Result::sum:
        return totals.sum;
    case Result::mean:
        return totals.sum / static_cast<double>(totals.count);
    case Result::minimum:
        return totals.minimum;
    default:
        return totals.maximum;
    }
}

UnitDimensions dimensionsOf(Result result, const UnitDimensions& value, const UnitDimensions& weight) {
    switch (result) {
    case Result::count:
    case Result::countTrue:
        return {};
    case Result::weightSum:
        return weight;
    case Result::weightedSum:
        return multiply(value, weight);
    default:
        return value;
    }
}

UnitDimensions findDimensions(const LocatorCall& call, const UnitDimensions& value) {
    std::map<std::string, UnitDimensions> names = WeightDimensions().getNames({call.fluid});
    if (!call.fluid.empty())
        for (const char* quantity : fluidQuantities)
            names[quantity] = names.at(call.fluid + "." + quantity);
    const UnitDimensions weight = ExpressionEvaluator::compile({weightText(call, names)}, "", names).dimensions();
    return dimensionsOf(findResult(call.function), value, weight);
}

// isTorque: the value between the brackets is one.
std::string unitsOf(const LocatorCall& call, const UnitDimensions& dimensions, bool isTorque) {
    return UnitsConverter::instance().getResultUnits(dimensions, isTorque || call.function == "torque");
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

void FunctionCalculator::addPartFinder(PartFinder finder) {
    partFinders.push_back(finder);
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
static bool isVectorAlone(const std::string& argument, const FunctionCalculator::StandIns& differences) {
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

// Differences lie in the elements where both cases have values there, else at the vertices.
static VarLocation findLocationOfDifferences(const FunctionCalculator::StandIns& differences, Geometry& geometry,
                                             Names variables, Result result) {
    Names values;
    for (const auto& [name, difference] : differences) {
        values.push_back(difference);
        std::ranges::replace(variables, name, difference);
    }
    return chooseLocation(geometry, values, variables, result);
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
static bool isLookedUp(const FunctionCalculator::StandIns& differences, Geometry& part, const std::string& variable,
                       Result result) {
    if (findLocationOfDifferences(differences, part, {variable}, result) == VarLocation::Face)
        return part.getVariable(differences.at(variable), false, VarLocation::Face)->getGlobalType() == VarType::Local;
    return hasValuesOfFacesOrElements(part, FunctionCalculator::findSources({variable})) &&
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
    const Result result = findResult(call.function);
    const bool isIntegral = result == Result::weightedSum;
    const auto difference = differences.find(argument);
    const bool isOfCases = difference != differences.end() && difference->second != argument; // no difference itself
    if (!isOfCases || domainLimiter_->areDifferencesAbsolute() || !(isIntegral || result == Result::weightedMean))
        return std::nullopt;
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
    const Result result = findResult(call.function);
    const auto isAnyInElements = [&](const std::vector<Geometry*>& parts) {
        return std::ranges::any_of(parts, [&](Geometry* part) {
            return chooseLocation(*part, {variable}, {variable}, result) == VarLocation::Element;
        });
    };
    const bool areInElements = isAnyInElements(geometries) || isAnyInElements(others);
    const Common common = comparePlaces(variable, result == Result::weightedSum, geometries, others);
    if (common == Common::integrals || (common == Common::whole && areInElements))
        return subtractCases(call);
    if (!areInElements)
        return std::nullopt;
    const std::vector<Geometry*> inPlace = findDomainsInPlace(geometries); // whatever they are called
    return comparePlaces(variable, false, geometries, inPlace) == Common::whole
               ? std::optional(subtract(evaluateOn(geometries, call), evaluateOn(inPlace, call)))
               : std::nullopt;
}

static void warnOfGaps(const LocatorCall& call, double percent) {
    if (WarningsOnce::isNew("gaps of " + call.variable + "@" + call.location))
        warn(UserMsg("'%1' has no value at %2% of the points of '%3': '%4' leaves them out.")
                 .arg(call.variable)
                 .arg(StringUtilities::toString(std::max(percent, 0.1), "%.2g"))
                 .arg(call.location)
                 .arg(call.function));
}

constexpr double fewAtRim = 0.01; // of a place: two meshes of one shape needn't end at the same digits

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
    const Names sources = FunctionCalculator::findSources({variable});
    return !sources.empty() && std::ranges::all_of(sources, isOfShape);
}

// The place and the size of things stay as they are: "Pressure * X" is the difference of pressure times X.
FunctionCalculator::StandIns FunctionCalculator::findDifferences(const LocatorCall& call) const {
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
                          Result::count);
}

static bool takesValue(const LocatorCall& call) {
    return findLocatorFunction(call.function)->argument != LocatorFunction::Argument::none;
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

// `absent`: a variable that no domain has; empty: there was no place to ask for one.
static void warnOfNothing(const LocatorCall& call, const std::string& absent) {
    if (Scheduler::instance().isCalculating() && ObjectDB::instance()->getAllObjectsByType("DOMAIN").empty())
        return; // what is made from results waits for them
    warn(absent.empty() ? UserMsg("'%1' has no result: '%2' is empty here.").arg(call.function).arg(call.location)
                        : describeAbsent(absent, call));
}

static void warnOfCancellation(const LocatorCall& call, bool isAnyFlow) {
    const bool isFlow = call.function.starts_with("massFlow");
    warn((isFlow && !isAnyFlow ? UserMsg("'%1' has no result: next to nothing flows through '%2'.")
          : isFlow
              ? UserMsg("'%1' has no result: as much flows through '%2' one way as the other. 'massFlowAveAbs' counts "
                        "both.")
              : UserMsg("'%1' has no result: '%2' faces one way as much as the other. Without an axis there is one."))
             .arg(call.function)
             .arg(call.location));
}

// Of domains that a location only touches it has no more than points, which are those of other domains.
static std::vector<Geometry*> withoutTouched(std::vector<Geometry*> geometries) {
    const auto isTouched = [](const Geometry* part) { return kindOf(*part) == LocatorFunction::Location::point; };
    if (!std::ranges::all_of(geometries, isTouched))
        std::erase_if(geometries, isTouched);
    return geometries;
}

Names FunctionCalculator::findSources(const Names& variables) {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    Names sources, open = variables;
    std::set<std::string> seen(open.begin(), open.end());
    while (!open.empty()) {
        const std::string variable = std::move(open.back());
        open.pop_back();
        const bool isDifference = variable.find(differenceMark) != std::string::npos;
        const Names texts = info && !isDifference ? info->getVariableExpressions(variable) : Names();
        for (const std::string& source : ExpressionEvaluator::getVariablesUsed(texts, false, variable))
            if (seen.insert(source).second)
                open.push_back(source);
        if (texts.empty())
            sources.push_back(variable);
    }
    return sources;
}

// Such values are all that there is: measured ones, for example.
static bool isGivenBy(const Geometry& place, const std::string& variable) {
    const Variable* const given = place.findVariable(variable);
    return given && given->getGlobalType() == VarType::Local;
}

// A formula may have no value in places, as the logarithm of 0, and so may measured values. Where a variable of the
// results has none the place lies beside the flow, which doesn't count. Those of a difference do: the other case has
// nothing there.
class Gaps {
  public:
    void look(const std::string& value, ExpressionDataIF& points, const Geometry& place) {
        size_t ofVariables = 0;
        for (const std::string& name :
             FunctionCalculator::findSources(ExpressionEvaluator::compile({value}, "").variables()))
            if (!isGivenBy(place, name) && points.fetch(name))
                ofVariables = std::max(ofVariables, countUndefined(name, points));
        gaps_ += std::max(countUndefined(value, points), ofVariables) - ofVariables;
    }
    void lookAtDifferences(const Names& variables, ExpressionDataIF& points, const std::string& domain) {
        size_t most = 0;
        for (const std::string& difference : FunctionCalculator::findSources(variables))
            if (const std::string own = difference.substr(0, difference.find(differenceMark));
                own != difference && points.fetch(own) && points.fetch(difference)) {
                const size_t missing = countUndefined(difference, points), ofOwn = countUndefined(own, points);
                most = std::max(most, std::max(missing, ofOwn) - ofOwn);
            }
        if (most < points.size() || !isSolid(domain)) // the other design may have air in the place of a part
            ofDifferences_ += most;
    }
    void addPoints(size_t count) { points_ += count; }
    void tell(const LocatorCall& call) const {
        const bool isRounding = static_cast<double>(ofDifferences_) <= fewAtRim * static_cast<double>(points_);
        const size_t gaps = std::max(gaps_, isRounding ? 0 : ofDifferences_);
        if (gaps > 0 && gaps < points_)
            warnOfGaps(call, 100. * static_cast<double>(gaps) / static_cast<double>(points_));
    }

  private:
    static size_t countUndefined(const std::string& text, ExpressionDataIF& points) {
        return points.size() - ExpressionEvaluator::total(ExpressionEvaluator::compile({text}, ""), points).count;
    }

    size_t points_ = 0, gaps_ = 0, ofDifferences_ = 0;
};

namespace {

// Adds up a function over the parts of its place.
class Evaluation {
  public:
    Evaluation(const LocatorCall& call, const FunctionCalculator::StandIns& standIns)
        : call_(call), standIns_(standIns), value_(takesValue(call) ? call.variable : "1"),
          result_(findResult(call.function)), mayBeDifference_(!standIns.empty() || result_ == Result::sum) {
        if (const std::string caseName = splitCaseLocator(call.location).first; !standIns.empty() && !caseName.empty())
            ofDifference_.emplace(caseName);
    }

    void add(Geometry& whole) {
        const ExpressionScope scope(standIns_.empty() ? PointsOfGeometry::findHomeDomain(whole) : "");
        const ExpressionProgram program = compile(whole);
        const Names variables = program.variables();
        const auto* const borrower = dynamic_cast<const BorrowerIF*>(&whole);
        if (const std::string alone = borrower ? borrower->findBorrowedAlone(variables) : ""; !alone.empty()) {
            absent_ = alone;
            return;
        }
        Geometry* const part = findPartThatCounts(whole, variables);
        if (!part)
            return;
        const VarLocation location = findLocation(*part, variables);
        const auto points = std::make_shared<WeightedPoints>(*part, location, standIns_);
        // A solid has no velocity: such a domain has no part in the result.
        const auto missing = std::ranges::find_if_not(variables, [&](const auto& name) { return points->fetch(name); });
        if (missing != variables.end()) {
            absent_ = *missing;
            return;
        }
        if (addPoints(program, *points, *part) < points->size())
            lookAtDifferences(*part, location, variables);
        if (location == VarLocation::Vertex)
            parts_.push_back({part, program, points});
    }

    Quantity finish(bool isKnownToBeEmpty) {
        if (dependsOnPoints(result_))
            countJoinedPointsOnce(parts_, value_, totals_);
        const bool isNothing = !isAnywhere_ && absent_.empty() && isKnownToBeEmpty && isAmount(result_);
        const bool isCount = result_ == Result::count || result_ == Result::countTrue;
        if (!isAnywhere_ && !isNothing && !(isCount && absent_.empty()))
            warnOfNothing(call_, absent_);
        if (result_ == Result::weightedMean && totals_.weightSize > 0 && doWeightsCancel(totals_, flowAlong_))
            warnOfCancellation(call_, !isRoundingOfFlow(totals_.weightSize, flowAlong_));
        gaps_.tell(call_);
        return getResult(isNothing);
    }

    // Without a word about what is missing.
    Quantity getResult(bool isNothing = false) const {
        const UnitDimensions dimensions =
            dimensions_ ? *dimensions_ : findDimensions(call_, ExpressionEvaluator::getDimensions(value_, ""));
        return Quantity(isNothing ? 0 : resultOf(result_, totals_, flowAlong_),
                        UnitsConverter::instance().getBaseUnitName(dimensions))
            .convertTo(unitsOf(call_, dimensions, isTorque_))
            .setMayBeTemperatureDifference(mayBeDifference_);
    }

  private:
    // The value and its weight. All cases must have them in the same units.
    ExpressionProgram compile(Geometry& geometry) {
        if (const std::string path = getPathOfCase(PointsOfGeometry::findHomeDomain(geometry));
            path != caseOfWeights_) {
            weights_ = {};
            caseOfWeights_ = path;
        }
        ExpressionProgram program = compileFor(call_, value_, geometry, weights_);
        const UnitDimensions own = dimensionsOf(result_, program.dimensions(0), program.dimensions(1));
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

    // Sums and means over points go over those of the first case, wherever its difference to the other one lies.
    VarLocation findLocation(Geometry& part, const Names& variables) const {
        if (!standIns_.empty() && !dependsOnPoints(result_))
            return findLocationOfDifferences(standIns_, part, variables, result_);
        const ExpressionScope scope(PointsOfGeometry::findHomeDomain(part));
        return chooseLocation(part, {value_}, variables, result_);
    }

    // Null when nothing of it does.
    Geometry* findPartThatCounts(Geometry& whole, Names variables) {
        for (const auto& [name, difference] : standIns_)
            std::ranges::replace(variables, name, difference);
        std::unique_ptr<Geometry> part = makePartThatCounts(whole, variables, result_);
        if (!part)
            return &whole;
        if (part->getVertices().empty()) {
            absent_ = value_;
            return nullptr;
        }
        return ownParts_.emplace_back(std::move(part)).get();
    }

    // Returns how many of them have a value.
    size_t addPoints(const ExpressionProgram& program, WeightedPoints& points, const Geometry& part) {
        const ExpressionTotals ofPart = ExpressionEvaluator::total(program, points);
        const bool isExtreme = result_ == Result::minimum || result_ == Result::maximum;
        if (ofPart.count < points.size() && standIns_.empty() && !isExtreme)
            gaps_.look(value_, points, part);
        gaps_.addPoints(points.size());
        totals_ += ofPart;
        if (call_.function.starts_with("massFlowAve"))
            flowAlong_ += measureFlowAlong(points);
        isAnywhere_ |= points.size() > 0;
        return ofPart.count;
    }

    // As if all of the flow there went through the place. 0 where the results don't tell it.
    double measureFlowAlong(WeightedPoints& points) {
        const std::string fluid = call_.fluid.empty() ? "" : call_.fluid + ".";
        const Names factors = {"Area", fluid + "Density", fluid + "Velocity"};
        const auto isKnown = [&](const std::string& name) { return points.fetch(name); };
        if (!std::ranges::all_of(factors, isKnown))
            return 0;
        const std::string flow = StringUtilities::vectorToString(factors, " * ");
        return ExpressionEvaluator::total(ExpressionEvaluator::compile({flow}, "", weights_.getNames()), points).sum;
    }

    void lookAtDifferences(Geometry& part, VarLocation location, Names variables) {
        for (const auto& [name, difference] : standIns_)
            std::ranges::replace(variables, name, difference);
        PointsOfGeometry points(part, location);
        gaps_.lookAtDifferences(variables, points, PointsOfGeometry::findHomeDomain(part));
    }

    const LocatorCall& call_;
    const FunctionCalculator::StandIns& standIns_;
    const std::string value_;
    const Result result_;
    std::optional<ExpressionCases> ofDifference_; // what stands inside is one too
    WeightDimensions weights_;
    std::string caseOfWeights_;

    ExpressionTotals totals_;
    double flowAlong_ = 0;
    std::vector<std::unique_ptr<Geometry>> ownParts_;
    std::vector<AddedPart> parts_;
    std::optional<UnitDimensions> dimensions_;
    bool isAnywhere_ = false, mayBeDifference_, isTorque_ = false;
    std::string absent_; // a variable that a domain lacks
    Gaps gaps_;
};

} // namespace

Quantity FunctionCalculator::evaluateOn(const std::vector<Geometry*>& geometries, const LocatorCall& call,
                                        const StandIns& standIns, bool isKnownToBeEmpty) {
    check(call, geometries);
    Evaluation evaluation(call, standIns);
    for (Geometry* geometry : dependsOnPoints(findResult(call.function)) ? withoutTouched(geometries) : geometries)
        evaluation.add(*geometry);
    return evaluation.finish(isKnownToBeEmpty);
}

// 0 where the cases share no point.
static double subtractAtPoints(const LocatorCall& call, const FunctionCalculator::StandIns& differences,
                               const std::vector<Geometry*>& geometries) {
    Evaluation evaluation(call, differences);
    for (Geometry* geometry : geometries)
        evaluation.add(*geometry);
    const double difference = evaluation.getResult().getVal();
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
