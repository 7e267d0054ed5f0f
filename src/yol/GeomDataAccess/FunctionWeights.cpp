/*
 * Turns a call such as areaAve or force into the text of a weight, compiles it together with the
 * value and works out the dimensions and units of the result. A table gives most functions their
 * weight; a torque is written from an axis instead. For a geometry, the names and their dimensions
 * are gathered first, then the weight is written, and last its flows and forces are replaced by
 * those of the fluids. Where only units are asked for, the same text is compiled from the names
 * alone. Dimensions once looked up are kept in WeightDimensions.
 */
#include "yol/GeomDataAccess/FunctionWeights.h"

#include "yol/Error/UserMsg.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/LocatorFunctions.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/DerivedDimensions.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cmath>
#include <set>

namespace yol {

namespace {

// With a vector, the weight is multiplied by a sum of its components: forceNorm along X weighs
// "Length * (Surface Stress X)".
struct FunctionRule {
    std::string_view name;
    const char* weight; // an expression
    FunctionResult result;
    const char* vector = nullptr; // whose part along the axis is a factor of the weight
};

// A torque has no row, since its weight depends on the origin of the axis too. weightText deals
// with it before it looks here.
constexpr FunctionRule rules[] = {
    {"area", "Area", FunctionResult::weightSum},
    {"areaAve", "Area", FunctionResult::weightedMean},
    {"areaInt", "Area", FunctionResult::weightedSum},
    {"ave", "1", FunctionResult::mean},
    {"count", "1", FunctionResult::count},
    {"countTrue", "1", FunctionResult::countTrue},
    {"force", "1", FunctionResult::weightSum, "Force"},
    {"forceNorm", "Length", FunctionResult::weightSum, "Surface Stress"},
    {"length", "Length", FunctionResult::weightSum},
    {"lengthAve", "Length", FunctionResult::weightedMean},
    {"lengthInt", "Length", FunctionResult::weightedSum},
    {"massFlow", "Mass Flow", FunctionResult::weightSum},
    {"massFlowAve", "Mass Flow", FunctionResult::weightedMean},
    {"massFlowAveAbs", "abs(Mass Flow)", FunctionResult::weightedMean},
    {"massFlowInt", "Mass Flow", FunctionResult::weightedSum},
    {"maxVal", "1", FunctionResult::maximum},
    {"minVal", "1", FunctionResult::minimum},
    {"probe", "1", FunctionResult::mean},
    {"sum", "1", FunctionResult::sum},
    {"volume", "Volume", FunctionResult::weightSum},
    {"volumeAve", "Volume", FunctionResult::weightedMean},
    {"volumeInt", "Volume", FunctionResult::weightedSum},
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

} // namespace

bool isAmount(FunctionResult result) {
    return result == FunctionResult::count || result == FunctionResult::countTrue || result == FunctionResult::sum ||
           result == FunctionResult::weightSum || result == FunctionResult::weightedSum;
}

// The rows of these have the weight 1, so a point that two parts share would count twice. A
// repeated value doesn't change a minimum or maximum.
bool dependsOnPoints(FunctionResult result) {
    return result == FunctionResult::sum || result == FunctionResult::mean || result == FunctionResult::count ||
           result == FunctionResult::countTrue;
}

// A name without a row gives weightSum as well, known or not; it is weightText that throws for one
// that isn't a torque.
FunctionResult findResult(std::string_view function) {
    const FunctionRule* rule = findRule(function);
    return rule ? rule->result : FunctionResult::weightSum; // of a torque
}

bool takesValue(const LocatorCall& call) {
    return findLocatorFunction(call.function)->argument != LocatorFunction::Argument::none;
}

std::map<std::string, UnitDimensions> WeightDimensions::getNames(const std::vector<std::string>& fluids) {
    std::map<std::string, UnitDimensions> names;
    const auto add = [&](const std::string& name) {
        const auto find = [this](const std::string& variable) { return findVariable(variable); };
        // Each name gets an entry: one whose dimensions can't be derived takes what
        // findLengthDimensions gives.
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

// Asks for each name once. One that isn't found is kept as an empty optional and isn't asked for
// again, so an object that outlives a change of case goes on giving the earlier answers.
std::optional<UnitDimensions> WeightDimensions::findVariable(const std::string& name) {
    const auto [known, isNew] = known_.try_emplace(name);
    ExpressionVariablesInterface* variables = expressions::environment().variables;
    if (VariableDescription found; isNew && variables && variables->getVariable(name, found))
        known->second = found.dimensions;
    return known->second;
}

namespace {

// A geometry without a domain of its own takes the fluids of all its parent domains. The set drops
// repeated ones and sorts them, so the sum written from them has a fixed order.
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
    // Looks for the quantity anywhere in the text, so that it is also found within "abs(Mass
    // Flow)".
    if (weight.find(quantity) == std::string::npos)
        return weight;
    std::vector<std::string> fluids = getFluidsOf(geometry);
    if (fluids.size() == 1 && (fluid.empty() || fluid == fluids.front())) // its flow is the whole flow
        return weight;
    if (!fluid.empty())
        fluids = {fluid};
    else if (fluids.empty() || geometry.getVariable(quantity))
        return weight;
    // The brackets keep a factor before the quantity valid for all fluids: with Air and Water, "1
    // * (Force X)" becomes "1 * ((Air.Force X + Water.Force X))".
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
        // "Y" gives index 1 and thus the direction (0, 1, 0). Other texts, lower case letters
        // among them, must be axes of a coordinate frame.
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
        // The distance from the origin along one coordinate. The sign is written apart from the
        // number: with metres, an origin of 2 gives "(Y - 2 [m])" and one of -2 gives "(Y + 2
        // [m])".
        const auto lever = [&](size_t i) {
            const std::string coordinate(1, "XYZ"[i]);
            const std::string units = lengthUnits.empty() ? "" : " [" + lengthUnits + "]";
            return origin[i] == 0
                       ? coordinate
                       : "(" + coordinate + (origin[i] < 0 ? " + " : " - ") + toText(std::abs(origin[i])) + units + ")";
        };
        // The cross product of lever and force, whose indices wrap around: for i = 2, j is 0 and k
        // is 1, which gives "(X * Force Y - Y * Force X)" about the global origin.
        return combine([&](size_t i) {
            const size_t j = (i + 1) % 3, k = (i + 2) % 3;
            return "(" + lever(j) + " * Force " + "XYZ"[k] + " - " + lever(k) + " * Force " + "XYZ"[j] + ")";
        });
    }

  private:
    // Nine significant digits are enough to get the same float back when the text is read.
    static std::string toText(float value) { return StringUtilities::toString(value, "%.9g"); }
    // Adds up the components times their share of the direction and leaves out those with a share
    // of 0. For (0, 0.5, 1), partOf("Force") gives "((0.5) * Force Y + Force Z)".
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
    // The origin of a frame is a bare number, so it needs the base unit of length. "X" must be
    // among the names, as it is in those from getNames.
    if (call.function == "torque")
        return Axis(axis).torque(UnitsConverter::instance().getBaseUnitName(names.at("X")));
    const FunctionRule* rule = findRule(call.function);
    if (!rule)
        throw expressions::error(UserMsg("Function '%1' cannot be evaluated.").arg(call.function));
    if (rule->vector)
        return std::string(rule->weight) + " * " + Axis(axis).partOf(rule->vector);
    // With an axis, an area becomes its projection: areaAve along X weighs "(Area Vector X)",
    // which is negative where the surface faces the other way. Other weights without a vector
    // ignore the axis. The string_view makes this compare characters, not pointers.
    return std::string_view(rule->weight) == "Area" && !axis.empty() ? Axis(axis).partOf("Area Vector") : rule->weight;
}

} // namespace

ExpressionProgram compileFor(const LocatorCall& call, const std::string& value, Geometry& geometry,
                             WeightDimensions& weights) {
    // These have to include the fluids that ofFluids may write into the weight, hence the same
    // getFluidsOf here.
    std::map<std::string, UnitDimensions> names =
        weights.getNames(call.fluid.empty() ? getFluidsOf(geometry) : Names{call.fluid});
    // merge keeps entries that are already there, so a name from the domains can't replace a
    // quantity that the weight uses.
    names.merge(PointsOfGeometry::findNamesOfDomains(geometry, {value}));
    std::string weight = weightText(call, names);
    // None of these quantities is part of another's name, so they can be replaced one after the
    // other.
    for (const char* quantity : fluidQuantities)
        weight = ofFluids(weight, quantity, call.fluid, geometry);
    return ExpressionEvaluator::compile({value, weight}, "", names);
}

// For a pressure in Pa and an area in m^2, areaInt gives N, areaAve gives Pa, and area gives m^2
// whatever the value is.
UnitDimensions dimensionsOf(FunctionResult result, const UnitDimensions& value, const UnitDimensions& weight) {
    switch (result) {
    case FunctionResult::count:
    case FunctionResult::countTrue:
        return {};
    case FunctionResult::weightSum:
        return weight;
    case FunctionResult::weightedSum:
        return multiply(value, weight);
    default:
        return value;
    }
}

// There is no geometry here to tell the fluids, so the plain names take over the dimensions of the
// chosen fluid's own. Without a fluid, getNames adds names such as ".Mass Flow", which no weight
// mentions.
UnitDimensions findDimensions(const LocatorCall& call, const UnitDimensions& value) {
    std::map<std::string, UnitDimensions> names = WeightDimensions().getNames({call.fluid});
    if (!call.fluid.empty())
        for (const char* quantity : fluidQuantities)
            names[quantity] = names.at(call.fluid + "." + quantity);
    const UnitDimensions weight = ExpressionEvaluator::compile({weightText(call, names)}, "", names).dimensions();
    return dimensionsOf(findResult(call.function), value, weight);
}

// A torque has the same dimensions as an energy, so they alone can't tell N m from J.
std::string unitsOf(const LocatorCall& call, const UnitDimensions& dimensions, bool isTorque) {
    return UnitsConverter::instance().getResultUnits(dimensions, isTorque || call.function == "torque");
}

} // namespace yol
