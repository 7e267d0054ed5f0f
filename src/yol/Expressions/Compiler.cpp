/*
 * Turns the texts of expressions into the steps of one ExpressionProgram::Code. compile() gives
 * each text to the same Compiler, whose compileText() parses it and visits the nodes, operands
 * first: units are checked, limits are rounded and numbered values are added. Equal values are
 * shared between the texts and the named expressions in them, which compileName() compiles
 * recursively. finish() has to come last: it drops the values that no result needs and sorts the
 * rest into uniform steps and steps for blocks of points, whose registers are reused.
 */
#include "yol/Expressions/Compiler.h"

#include "yol/Error/UserMsg.h"
#include "yol/Expressions/Code.h"
#include "yol/Expressions/Environment.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/Kernels.h"
#include "yol/Expressions/Parser.h"
#include "yol/Expressions/Temperatures.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Units/UnitSpellings.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>

namespace yol::expressions {

namespace {

// Named expressions that use each other in a longer chain than this are refused.
constexpr size_t maximumChain = 200;

// A value of the computation; its operands are earlier values. Equal ones exist once.
struct Value {
    Operation operation = Operation::constant;
    // -1 marks an operand that isn't used. The others are positions in values_, smaller than the
    // value's own.
    std::array<int, 3> operands = {-1, -1, -1};
    // A position in columns_ or calls_. finish() replaces it by the position in the Code, where
    // unneeded ones are left out.
    int index = 0; // of a column or locator call
    double constant = 0;
    bool isUniform = true;
    bool isSingle = false; // made of values that are held in single precision
};

// What a part of an expression stands for.
struct Meant {
    // Position in values_. Units and marks stand here and not in Value, because "0" and "0 [m]"
    // share one constant but mean different things.
    int value = 0;
    UnitDimensions dimensions;
    bool isPlainZero = false; // "0" fits all units
    bool isTorque = false;    // or a power of one
    // How many temperatures it adds up: 1 for a temperature, 0 for the difference of two, 1 for the mean of two. NaN
    // for "10 [K]", which may be either.
    double temperatures = 0;
};

// "0.0.9"
bool isMistypedNumber(std::string_view name) {
    return (name.front() == '.' || (name.front() >= '0' && name.front() <= '9')) &&
           name.find_first_not_of("0123456789.eE") == std::string_view::npos;
}

// "500 mm" -> "500 [mm]", "2 m2" -> "2 [m^2]"; empty for all else.
std::string bracketUnits(const std::string& name) {
    const size_t begin = name.find_first_not_of("0123456789. ");
    // The name has to begin with a digit and go on with something else: "mm" and "500" end here.
    // The cast is needed because std::isdigit is undefined for negative characters.
    if (begin == 0 || begin == std::string::npos || !std::isdigit(static_cast<unsigned char>(name.front())))
        return "";
    const std::string written = name.substr(begin), meant = findMeantUnits(written);
    const std::string& units = meant.empty() ? written : meant;
    try {
        // Called for its exception alone: text that isn't a unit must not be offered as one.
        UnitsConverter::instance().dimsFromUnits(units);
    } catch (const data::invalid&) { // "3D Thing"
        return "";
    }
    return std::string(StringUtilities::trimmed(name.substr(0, begin))) + " [" + units + "]";
}

std::string unitsOf(const UnitDimensions& dimensions) {
    return UnitsConverter::instance().getBaseUnitName(dimensions);
}

UnitDimensions withoutAngles(UnitDimensions dimensions) {
    dimensions.setValue(UnitDimensions::ANGLE, 0);
    dimensions.setValue(UnitDimensions::SOLID_ANGLE, 0);
    return dimensions;
}

UnitDimensions only(int quantity, float exponent = 1) {
    UnitDimensions dimensions;
    dimensions.setValue(quantity, exponent);
    return dimensions;
}

// Torque and energy have the same dimensions, so a torque in written units is told by this index
// and not by its dimensions.
int torqueQuantity() {
    static const int index = UnitSystemTypes::quantityIndex("Torque");
    return index;
}

// Angles are held in radian and drop out of products, which makes "omega * Radius" a velocity; an angle and an angle
// per time remain.
UnitDimensions settleAngles(const UnitDimensions& dimensions) {
    const UnitDimensions rest = withoutAngles(dimensions);
    const float angle = dimensions.getValue(UnitDimensions::ANGLE);
    const float solidAngle = dimensions.getValue(UnitDimensions::SOLID_ANGLE);
    // An angle stays only with exponent 1, alone or per time. "omega * Radius" has angle 1, time
    // -1 and length 1, so the angle is dropped; the square of an angle becomes a plain number.
    const bool isAngle =
        angle == 1 && solidAngle == 0 && (rest.isDimensionless() || rest == only(UnitDimensions::TIME, -1));
    const bool isSolidAngle = angle == 0 && solidAngle == 1 && rest.isDimensionless();
    return isAngle || isSolidAngle ? dimensions : rest;
}

// Adds exponents: factor 1 multiplies and -1 divides. With an empty a, the factor is the power to
// which b is raised: the square root of an area gives 0 + 0.5 * 2 = 1, a length.
UnitDimensions combine(const UnitDimensions& a, const UnitDimensions& b, float factor) {
    UnitDimensions result;
    for (int i = 0; i < UnitDimensions::count; ++i)
        result.setValue(i, a.getValue(i) + factor * b.getValue(i));
    return settleAngles(result);
}

class Compiler {
  public:
    Compiler(const std::string& name, const std::string& text, const std::map<std::string, UnitDimensions>& boundNames)
        : boundNames_(boundNames) {
        // The text may be the definition of an expression that has this name.
        const Environment& engine = environment();
        // With its own name at the start of the chain, an expression that uses itself is refused
        // at the first mention and not one round later.
        if (engine.store && !name.empty())
            if (const auto definition = engine.store->getExpression(name); definition && definition->definition == text)
                chain_.push_back(name);
    }

    // For each node the locator call in whose argument it stands: the place, not whoever asks, tells the case of its
    // names, when it is evaluated there.
    static std::vector<const Node*> findPlaces(const std::vector<Node>& nodes) {
        std::vector<const Node*> places(nodes.size());
        // Goes from the root down, as operands stand before the nodes that use them. A node passes
        // its own place on to its operands, a locator call passes on itself, so in nested calls
        // the innermost one counts.
        for (size_t i = nodes.size(); i-- > 0;)
            for (const int operand : nodes[i].operands)
                if (operand >= 0)
                    places[static_cast<size_t>(operand)] = nodes[i].kind == Node::locatorCall ? &nodes[i] : places[i];
        return places;
    }

    // Returns what the root means, which is the last node. Runs again inside itself for the
    // definition of a named expression: nodes and meant belong to one run, while values_, names_
    // and chain_ are shared.
    Meant compileText(std::string_view text) {
        const std::vector<Node> nodes = parse(text);
        const std::vector<const Node*> places = findPlaces(nodes);
        std::vector<Meant> meant;
        meant.reserve(nodes.size());
        for (size_t i = 0; i < nodes.size(); ++i) {
            // Made anew for each node, so that what it sets for the names in one place ends before
            // the next node. compileName() reads it through getNames().
            std::optional<ExpressionCases> ofAnyCase;
            if (places[i] && (places[i]->call.location.starts_with("CASE:") ||
                              ExpressionCases::getNames().starts_with(ExpressionEvaluator::numberOf)))
                ofAnyCase.emplace("");
            meant.push_back(compileNode(nodes[i], meant));
        }
        return meant.back();
    }

    // Appends to the one code_ that it returns, so it can run once, after the last compileText().
    std::shared_ptr<const ExpressionProgram::Code> finish(const std::vector<Meant>& results) {
        const std::vector<int> lastUse = findLastUses(results);
        std::vector<int> operandOf(values_.size());
        std::vector<int> freeRegisters;
        for (int i = 0; i < static_cast<int>(values_.size()); ++i) {
            // Not needed by any result: the argument of a locator call, for instance, or a sum
            // that moveConstants() took apart.
            if (lastUse[i] < 0)
                continue;
            const Value& value = values_[i];
            ExpressionProgram::Code::Step step{value.operation, {}, 0, value.index, value.constant};
            if (value.operation == Operation::column)
                step.index = keepColumn(value.index);
            if (value.operation == Operation::locatorCall)
                step.index = keepCall(value.index);
            for (int k = 0; k < 3; ++k)
                if (value.operands[k] >= 0)
                    step.operands[k] = operandOf[value.operands[k]];
            if (value.isUniform) {
                code_->uniformSteps.push_back(step);
                operandOf[i] = -static_cast<int>(code_->uniformSteps.size());
                continue;
            }
            for (int k = 0; k < 3; ++k) {
                const int operand = value.operands[k];
                // In "X * X" both operands are one register. Freed twice, it would later be given
                // to two values at once.
                const bool isRepeated = std::find(value.operands.begin(), value.operands.begin() + k, operand) !=
                                        value.operands.begin() + k;
                // Operands that end here free their registers before the target is chosen, so a
                // step may write over its own operand. With X in register 0 and Y in 1, both last
                // used by "X * Y", the product goes to 1 and 0 stays free.
                if (operand >= 0 && !isRepeated && lastUse[operand] == i && !values_[operand].isUniform)
                    freeRegisters.push_back(operandOf[operand]);
            }
            if (freeRegisters.empty())
                freeRegisters.push_back(code_->registerCount++);
            step.target = operandOf[i] = freeRegisters.back();
            freeRegisters.pop_back();
            code_->steps.push_back(step);
        }
        // Products and powers keep the torque mark while they are compiled, and here the units
        // decide. The square of a torque carries the mark but isn't a torque; the root of that
        // square is one again.
        for (const Meant& result : results)
            code_->results.push_back(
                {operandOf[result.value], result.dimensions,
                 result.isTorque && result.dimensions == UnitSystemTypes::dimensions(torqueQuantity()),
                 result.temperatures});
        return code_;
    }

  private:
    // Number of the last value that needs each one; those of results count as needed by a later one, -1 is never.
    std::vector<int> findLastUses(const std::vector<Meant>& results) const {
        std::vector<int> lastUse(values_.size(), -1);
        for (const Meant& result : results)
            lastUse[result.value] = static_cast<int>(values_.size());
        // From the last value down: the users of a value have higher numbers, so its own entry is
        // final when its turn comes. Operands of unneeded values stay at -1 unless another value
        // needs them.
        for (int i = static_cast<int>(values_.size()) - 1; i >= 0; --i)
            if (lastUse[i] >= 0)
                for (int operand : values_[i].operands)
                    if (operand >= 0)
                        lastUse[operand] = std::max(lastUse[operand], i);
        return lastUse;
    }

    int keepColumn(int index) {
        code_->columns.push_back(columns_[index]);
        return static_cast<int>(code_->columns.size()) - 1;
    }

    int keepCall(int index) {
        code_->calls.push_back(calls_[index]);
        return static_cast<int>(code_->calls.size()) - 1;
    }

    // Returns the number of an equal earlier value or of a new one. The constant is compared by
    // its bits, which keeps 0 and -0 apart and lets a NaN match its like. isUniform and isSingle
    // are not in the key because they follow from the rest.
    int addValue(const Value& value) {
        const auto key = std::make_tuple(value.operation, value.operands, value.index,
                                         std::bit_cast<unsigned long long>(value.constant));
        const auto [found, isNew] = valueNumbers_.emplace(key, static_cast<int>(values_.size()));
        if (isNew)
            values_.push_back(value);
        return found->second;
    }

    int addConstant(double constant) {
        Value value;
        value.constant = constant;
        return addValue(value);
    }

    int addColumn(const std::string& variable, int component) {
        const auto isSame = [&](const auto& c) { return c.variable == variable && c.component == component; };
        const auto found = std::find_if(columns_.begin(), columns_.end(), isSame);
        Value value;
        value.operation = Operation::column;
        // For a new column this is the size of the list, the position it gets below.
        value.index = static_cast<int>(found - columns_.begin());
        value.isUniform = false;
        value.isSingle = true;
        if (found == columns_.end())
            columns_.push_back({variable, component});
        return addValue(value);
    }

    bool isConstant(int value) const { return values_[value].operation == Operation::constant; }
    double constantOf(int value) const { return values_[value].constant; }

    // Computes at once what has only constants, so "2 * 3" becomes the constant 6 and no step.
    // Otherwise one operand that varies makes the result vary, and one in single precision marks
    // it as single.
    int addOperation(Operation operation, std::array<int, 3> operands) {
        if (operation == Operation::power && isConstant(operands[1]))
            if (const int simpler = simplifyPower(operands[0], constantOf(operands[1])); simpler >= 0)
                return simpler;
        Value value;
        value.operation = operation;
        value.operands = operands;
        std::array<double, 3> constants{};
        bool allConstant = true;
        for (int k = 0; k < 3; ++k) {
            if (operands[k] < 0)
                continue;
            value.isUniform = value.isUniform && values_[operands[k]].isUniform;
            value.isSingle = value.isSingle || values_[operands[k]].isSingle;
            allConstant = allConstant && isConstant(operands[k]);
            constants[k] = constantOf(operands[k]);
        }
        return allConstant ? addConstant(computeSingle(operation, constants[0], constants[1], constants[2]))
                           : addValue(value);
    }

    int addOperation(Operation operation, int a, int b = -1) { return addOperation(operation, {a, b, -1}); }

    // Columns are single already, and a rounded value isn't rounded again. addOperation() computes
    // a constant at once, so 0.3 becomes the constant 0.300000012.
    int toSingle(int value) {
        const Operation operation = values_[value].operation;
        return operation == Operation::column || operation == Operation::toSingle
                   ? value
                   : addOperation(Operation::toSingle, value);
    }

    // Unlike toSingle(), it keeps the exact constant, for moveConstants(): a sum of rounded ones has other digits.
    int toRoundedConstant(int constant) {
        // Goes past addOperation(), which would compute the rounding and lose the exact constant
        // in operands[0], where findExact() looks for it.
        Value value;
        value.operation = Operation::toSingle;
        value.operands[0] = constant;
        return addValue(value);
    }
    int findExact(int value) const {
        const Value& rounded = values_[value];
        return rounded.operation == Operation::toSingle && isConstant(rounded.operands[0]) ? rounded.operands[0]
                                                                                           : value;
    }

    // Variables hold 0.3 as 0.300000012. A limit beside one is rounded likewise, or it would lie above or below it.
    void roundAlike(const Node& node, std::array<int, 3>& operands) {
        const Value& first = values_[operands[0]];
        // In single precision 0.7 is 0.699999988; divided by 0.1 it gives 6.99999988, which
        // rounding down would make 6. A plain column is left alone, as nothing was computed from
        // it.
        if ((node.operation == Operation::roundDown || node.operation == Operation::roundUp) && first.isSingle &&
            first.operation != Operation::column) // "floor(X / 0.1 [m])" is 7 at 0.7 m
            operands[0] = addOperation(Operation::toNearWhole, operands[0]);
        if (node.operation == Operation::subtract) // "Pressure - 2338.8 [Pa]" is 0 where the pressure is that
            for (int k = 0; k < 2; ++k)
                if (isConstant(operands[k]) && values_[operands[1 - k]].operation == Operation::column)
                    operands[k] = toRoundedConstant(operands[k]);
        const bool isComparison = node.operation >= Operation::less && node.operation <= Operation::notEqual,
                   isSign = node.operation == Operation::sign || node.operation == Operation::step;
        if (!isComparison && !isSign)
            return;
        const bool isSingle = values_[operands[0]].isSingle || (isComparison && values_[operands[1]].isSingle);
        if (!isSingle)
            return;
        // The constant limit may stand on either side. Moving comes before the rounding below
        // because it needs exact constants: "X - 0.3 [m] >= 0" becomes X against 0 + 0.3, and that
        // is then rounded to 0.300000012, as X holds it.
        if (isComparison) {
            moveConstants(operands[0], operands[1]);
            moveConstants(operands[1], operands[0]);
        }
        // A missing operand counts as zero: sign and step have no second one and compare with 0.
        const auto isZero = [this](int value) { return value < 0 || (isConstant(value) && constantOf(value) == 0); };
        for (int k = 0; k < 2 && operands[k] >= 0; ++k) {
            // A copy, because addOperation() may add to values_ and move its elements.
            const Value value = values_[operands[k]];
            // Rounding the difference itself wouldn't help: sides that differ only in their last
            // digits leave a small rest that isn't 0. So each side is rounded first and then
            // subtracted.
            if (value.operation == Operation::subtract && isZero(operands[1 - k])) // "X - 0.3 [m] >= 0"
                operands[k] =
                    addOperation(Operation::subtract, toSingle(value.operands[0]), toSingle(value.operands[1]));
            else
                operands[k] = toSingle(operands[k]);
        }
    }

    // "Pressure + 101325 [Pa] <= 3169.7 [Pa]" compares the pressure itself: the sum has other digits than the limit.
    void moveConstants(int& side, int& limit) {
        // Each round takes one constant off the side, and the limit stays a constant because
        // addOperation() computes it at once. In the example above it becomes 3169.7 - 101325 =
        // -98155.3.
        while (isConstant(limit)) {
            const Value sum = values_[side];
            const bool isSum = sum.operation == Operation::add;
            if (!isSum && sum.operation != Operation::subtract)
                return;
            const int first = findExact(sum.operands[0]), second = findExact(sum.operands[1]);
            if (!isConstant(first) && !isConstant(second))
                return;
            if (isConstant(second)) {
                limit = addOperation(isSum ? Operation::subtract : Operation::add, limit, second);
                side = first;
            } else {
                // The constant comes first here. "5 - X < 2" becomes "-X < -3": X is negated and
                // the sides aren't swapped, so the comparison keeps its direction.
                limit = addOperation(Operation::subtract, limit, first);
                side = isSum ? second : addOperation(Operation::negate, second);
            }
        }
    }

    // Products and roots are much faster than powers; -1 when there is none.
    int simplifyPower(int base, double exponent) {
        // X^-2 becomes 1 / (X * X). Where the positive exponent has no simpler form, neither has
        // this one.
        if (exponent < 0) {
            const int positive = simplifyPower(base, -exponent);
            return positive < 0 ? -1 : addOperation(Operation::divide, addConstant(1), positive);
        }
        if (exponent == 0.5)
            return addOperation(Operation::squareRoot, base);
        if (exponent == 1)
            return base;
        // Zero, NaN and others such as 2.5 remain powers.
        if (exponent != 2 && exponent != 3 && exponent != 4)
            return -1;
        const int square = addOperation(Operation::multiply, base, base);
        if (exponent == 2)
            return square;
        return addOperation(Operation::multiply, square, exponent == 3 ? base : square);
    }

    // Calculations go on below the switch. Their units are checked before their value is added,
    // and from the operands' Meant, since roundAlike() may replace the values by rounded or moved
    // ones.
    Meant compileNode(const Node& node, const std::vector<Meant>& meant) {
        switch (node.kind) {
        case Node::number:
            return compileNumber(node.value, std::string(node.word));
        case Node::name:
            return compileName(std::string(node.word));
        case Node::locatorCall:
            return compileLocatorCall(node, meant);
        case Node::calculation:
            break;
        }
        const auto operand = [&](int k) -> const Meant& { return meant[node.operands[k]]; };
        std::array<int, 3> values = {-1, -1, -1};
        for (int k = 0; k < 3; ++k)
            if (node.operands[k] >= 0)
                values[k] = operand(k).value;
        const UnitDimensions dimensions = node.function ? checkFunction(node, operand) : checkOperator(node, operand);
        roundAlike(node, values);
        // What is computed is no plain zero: "1 - 1" doesn't fit all units as "0" does.
        return {addOperation(node.operation, values), dimensions, false, staysTorque(node, operand, dimensions),
                addUpTemperatures(node, operand)};
    }

    // Follows the count through the operation. For two temperatures, "(T1 + T2) / 2" gives (1 + 1)
    // * 0.5 = 1, a temperature again, and "T1 - T2" gives 0. NaN means that it can't be told.
    template <class Operands>
    double addUpTemperatures(const Node& node, const Operands& operand) const {
        const double a = operand(0).temperatures, b = node.operands[1] < 0 ? a : operand(1).temperatures;
        const auto multiply = [](double temperatures, double factor) { // a difference remains one
            return temperatures == 0 ? 0 : temperatures * factor;
        };
        // Equal counts stay. A plain zero beside a different count makes the result unknown;
        // otherwise an unknown count gives way to the known one, here 1. Two different known
        // counts have nothing in common.
        const auto findCommon = [](const Meant& one, const Meant& other) { // "max(Temperature, 250 [K])"
            const double first = one.temperatures, second = other.temperatures;
            const bool hasZero = one.isPlainZero || other.isPlainZero;
            return first == second      ? first
                   : hasZero            ? NAN
                   : std::isnan(second) ? first
                   : std::isnan(first)  ? second
                                        : NAN;
        };
        switch (node.operation) {
        case Operation::add: // what is added to a temperature is a difference
            // For "Temperature + 10 [K]" the sum 1 + NaN would be NaN, so the count of the
            // temperature is kept instead.
            return std::isnan(a) && isTemperature(b) ? b : std::isnan(b) && isTemperature(a) ? a : a + b;
        case Operation::subtract:
            return a - b;
        case Operation::negate:
            return -a;
        case Operation::absolute:
            return a;
        case Operation::multiply:
            return operand(1).dimensions.isDimensionless()   ? multiply(a, factorOf(operand(1)))
                   : operand(0).dimensions.isDimensionless() ? multiply(b, factorOf(operand(0)))
                                                             : NAN;
        case Operation::divide:
            return operand(1).dimensions.isDimensionless() ? multiply(a, 1 / factorOf(operand(1))) : NAN;
        case Operation::minimum:
        case Operation::maximum:
            return findCommon(operand(0), operand(1));
        case Operation::select:
            return findCommon(operand(1), operand(2));
        default:
            return NAN;
        }
    }

    // NaN for one that isn't known before the values are.
    double factorOf(const Meant& number) const { return isConstant(number.value) ? constantOf(number.value) : NAN; }

    // Sums with a torque, and its products with plain numbers. Its product with an angle or a time is none.
    template <class Operands>
    static bool staysTorque(const Node& node, const Operands& operand, const UnitDimensions& result) {
        // An operand with units other than those of the result, such as an angle or a time in a
        // product, ends the torque. So does a result without units, as from a comparison or the
        // ratio of two torques.
        bool hasTorque = false, hasOther = false;
        for (int k = 0; k < 3 && node.operands[k] >= 0; ++k) {
            const Meant& part = operand(k);
            hasTorque |= part.isTorque;
            hasOther |= !part.isTorque && !part.dimensions.isDimensionless() && part.dimensions != result;
        }
        return hasTorque && !hasOther && !withoutAngles(result).isDimensionless();
    }

    Meant compileNumber(double value, const std::string& units) {
        // Only a zero written without units is a plain one; "0 [m]" doesn't fit other units.
        if (units.empty())
            return {addConstant(value), {}, value == 0};
        const UnitsConverter& converter = UnitsConverter::instance();
        try {
            const UnitDimensions dimensions = converter.dimsFromUnits(units);
            double scale = 1, offset = 0;
            converter.getConversionFactors(units, converter.getBaseUnitName(dimensions), scale, offset);
            const bool isTorque = UnitSystemTypes::quantityIndexFromUnits(units) == torqueQuantity();
            // Units with an offset have a zero point of their own, such as degrees Celsius, and
            // are taken for a temperature: 20 * 1 + 273.15 = 293.15, with a count of 1. Without an
            // offset the count stays open.
            return {addConstant(value * scale + offset), dimensions, false, isTorque, offset != 0 ? 1 : NAN};
        } catch (const data::invalid& problem) {
            // Passed on as an error of expressions, because a handler for that kind doesn't catch
            // data::invalid.
            throw error(problem.getText());
        }
    }

    Meant compileName(const std::string& name) {
        // Bound names come first and so hide variables, expressions and constants of the same
        // name. They are read as scalars, with the units that the caller gave.
        if (const auto bound = boundNames_.find(name); bound != boundNames_.end())
            return mean(addColumn(name, -1), bound->second, describe(name));
        const std::pair<std::string, std::string> inCase(name, ExpressionCases::getNames());
        if (const auto known = names_.find(inCase); known != names_.end())
            return known->second;
        // Looked at after names_: a name that has been compiled to its end may be used again and
        // is no loop.
        if (std::find(chain_.begin(), chain_.end(), name) != chain_.end())
            throw error(UserMsg("Expression '%1' depends on itself.").arg(name));
        // The right side of an assignment is evaluated first, so the name gets its entry only
        // after findName() has succeeded.
        return names_[inCase] = findName(name);
    }

    static VariableDescription describe(const std::string& variable) {
        VariableDescription found;
        if (environment().variables)
            environment().variables->getVariable(variable, found);
        return found;
    }

    static Meant mean(int value, const UnitDimensions& dimensions, const VariableDescription& variable) {
        return {value, dimensions, false, variable.isTorque,
                expressions::countTemperatures(variable.name, variable.isTemperatureDifference)};
    }

    // Constants are tried for names that are neither a variable nor an expression. The checks
    // after them only choose a more helpful message, since whatever gets that far ends in an
    // error.
    Meant findName(const std::string& name) {
        const Meaning meaning = findMeaning(name);
        if (meaning.kind == Meaning::variable)
            return mean(compileVariable(meaning.description), meaning.description.dimensions, meaning.description);
        if (meaning.kind == Meaning::expression) {
            if (chain_.size() == maximumChain)
                throw error(UserMsg("Expression '%1' depends on too many others.").arg(chain_.front()));
            // The name stays on the chain while its definition is compiled. An error skips the
            // pop, but then compile() gives up the whole Compiler.
            chain_.push_back(name);
            const Meant result = compileText(meaning.definition->definition);
            chain_.pop_back();
            return result;
        }
        if (const Constant* constant = findConstant(name)) {
            const Quantity quantity{std::string(constant->value)};
            return compileNumber(quantity.getVal(), quantity.getUnits());
        }
        if (isMistypedNumber(name))
            throw error(UserMsg("'%1' is not a number.").arg(excerpt(name)));
        if (const std::string meant = bracketUnits(std::string(name)); !meant.empty())
            throw error(UserMsg("'%1' is not a number. Units stand in brackets: '%2'.").arg(name).arg(meant));
        throw error(describeUnknownVariable(
            name, UserMsg("'%1' is not a variable, an expression or a constant.").arg(excerpt(name))));
    }

    // A vector stands for its length: components 3, 4 and 0 give the square root of 9 + 16 + 0,
    // which is 5. Other variables are read as one scalar.
    int compileVariable(const VariableDescription& variable) {
        if (variable.components != 3)
            return addColumn(variable.name, -1);
        std::array<int, 3> squares;
        for (int component = 0; component < 3; ++component) {
            const int value = addColumn(variable.name, component);
            squares[component] = addOperation(Operation::multiply, value, value);
        }
        const int sum = addOperation(Operation::add, squares[0], squares[1]);
        return addOperation(Operation::squareRoot, addOperation(Operation::add, sum, squares[2]));
    }

    Meant compileLocatorCall(const Node& node, const std::vector<Meant>& meant) {
        const LocatorCall& call = node.call;
        const Environment& engine = environment();
        // A part of the environment may be absent, and then its names aren't checked here.
        if (engine.locators && !engine.locators->isLocator(call.location))
            throw error(describeUnknownLocation(call.location));
        if (engine.fluids && !call.fluid.empty() && !engine.fluids->isFluid(call.fluid))
            throw error(UserMsg("Fluid '%1' does not exist.").arg(call.fluid));

        Value value;
        value.operation = Operation::locatorCall;
        // Counts aren't marked as single, so roundAlike() doesn't round a limit for their sake.
        value.isSingle = call.function != "count" && call.function != "countTrue";
        value.index = static_cast<int>(std::find(calls_.begin(), calls_.end(), call) - calls_.begin());
        if (value.index == static_cast<int>(calls_.size()))
            calls_.push_back(call);
        // The argument serves for its units and marks and isn't made an operand of the value.
        // finish() therefore drops its steps unless something else needs them, but errors in it
        // are still found.
        const Meant argument = node.operands[0] < 0 ? Meant() : meant[node.operands[0]];
        const UnitDimensions dimensions = engine.locatorFunctions
                                              ? engine.locatorFunctions->getDimensions(call, argument.dimensions)
                                              : argument.dimensions;
        const bool isDifference = engine.locatorFunctions && engine.locatorFunctions->isDifference(call);
        const bool isTorque =
            call.function == "torque" || (argument.isTorque && dimensions == argument.dimensions); // such as its mean
        // A sum adds up one temperature for each point, and their number isn't known here. A mean
        // keeps the count of its argument.
        return {addValue(value), settleAngles(dimensions), false, isTorque,
                isDifference             ? 0
                : call.function == "sum" ? NAN
                                         : argument.temperatures};
    }

    // An unknown count is NaN and fails the test, so "10 [K]" alone isn't taken for a temperature.
    static bool meansTemperature(const Meant& meant) {
        return meant.dimensions == only(UnitDimensions::TEMPERATURE) && expressions::isTemperature(meant.temperatures);
    }

    [[noreturn]] static void refuse(const Node& node, const Meant& a, const Meant& b) {
        throw error(UserMsg("Units do not match in '%1': [%2] and [%3].")
                        .arg(excerpt(node.source))
                        .arg(unitsOf(a.dimensions))
                        .arg(unitsOf(b.dimensions)));
    }

    // The common units of two operands. Angles and plain numbers mix.
    static UnitDimensions match(const Node& node, const Meant& a, const Meant& b) {
        if (a.isPlainZero)
            return b.dimensions;
        if (b.isPlainZero)
            return a.dimensions;
        if (withoutAngles(a.dimensions) != withoutAngles(b.dimensions))
            refuse(node, a, b);
        // The side with an angle gives the units: "2 + 1 [rad]" is an angle, in either order.
        return a.dimensions == withoutAngles(a.dimensions) ? b.dimensions : a.dimensions;
    }

    // The same for a value and its limit. Zero is one in all units but those of temperatures: whoever writes
    // "Temperature < 0" doesn't mean 0 K.
    static UnitDimensions matchLimit(const Node& node, const Meant& a, const Meant& b) {
        // A difference passes: "T1 - T2 > 0" has the count 0.
        if ((a.isPlainZero && meansTemperature(b)) || (b.isPlainZero && meansTemperature(a)))
            refuse(node, a, b);
        return match(node, a, b);
    }

    static void requireNumber(std::string_view word, const Meant& operand) {
        if (!withoutAngles(operand.dimensions).isDimensionless())
            throw error(UserMsg("'%1' cannot be applied to a value with units [%2].")
                            .arg(word)
                            .arg(unitsOf(operand.dimensions)));
    }

    template <class Operands>
    UnitDimensions checkOperator(const Node& node, const Operands& operand) const {
        switch (node.operation) {
        case Operation::add:
        case Operation::subtract:
            return match(node, operand(0), operand(1));
        case Operation::multiply:
            return combine(operand(0).dimensions, operand(1).dimensions, 1);
        case Operation::divide:
            return combine(operand(0).dimensions, operand(1).dimensions, -1);
        case Operation::power:
            return raise(operand(0), operand(1));
        case Operation::negate:
            return operand(0).dimensions;
        case Operation::logicalNot:
            requireNumber("!", operand(0));
            return {};
        case Operation::logicalAnd:
        case Operation::logicalOr:
            for (int k = 0; k < 2; ++k)
                requireNumber(node.operation == Operation::logicalAnd ? "&&" : "||", operand(k));
            return {};
        default: // comparisons
            matchLimit(node, operand(0), operand(1));
            return {};
        }
    }

    UnitDimensions raise(const Meant& base, const Meant& exponent) const {
        requireNumber("^", exponent);
        if (withoutAngles(base.dimensions).isDimensionless())
            return {};
        // The units of the result must be known before anything is computed.
        const double value = isConstant(exponent.value) ? constantOf(exponent.value) : NAN;
        // Written as a negated test to catch NaN too, which stands for an exponent that isn't
        // constant. The base has units at this point, so requireNumber() is sure to throw.
        if (!(std::abs(value) <= 100))
            requireNumber("^", base);
        return combine({}, base.dimensions, static_cast<float>(value));
    }

    template <class Operands>
    UnitDimensions checkFunction(const Node& node, const Operands& operand) const {
        const char* name = node.function->name;
        switch (node.function->rule) {
        case UnitRule::plainNumbers:
        case UnitRule::fromAngle:
            requireNumber(name, operand(0));
            return {};
        case UnitRule::toAngle:
            requireNumber(name, operand(0));
            return only(UnitDimensions::ANGLE);
        case UnitRule::ratioToAngle:
            // Called for the check alone, since the units of the two sides cancel out in their
            // ratio.
            match(node, operand(0), operand(1));
            return only(UnitDimensions::ANGLE);
        case UnitRule::anyToNumber: { // compares with 0
            // This zero stands in for the limit. It fits all units, so matchLimit() refuses
            // nothing but a temperature.
            Meant zero;
            zero.isPlainZero = true;
            matchLimit(node, operand(0), zero);
            return {};
        }
        case UnitRule::halfExponents:
            return combine({}, operand(0).dimensions, 0.5f);
        case UnitRule::choice:
            // Operands 1 and 2 are the values to choose from; the units of operand 0 aren't
            // checked.
            return match(node, operand(1), operand(2));
        case UnitRule::sameUnits:
            break;
        }
        if (node.operands[1] < 0)
            return operand(0).dimensions;
        // The second operand of modulo is a divisor and no limit, so the stricter rule for zero
        // and temperatures doesn't apply.
        return node.operation == Operation::modulo ? match(node, operand(0), operand(1))
                                                   : matchLimit(node, operand(0), operand(1));
    }

    const std::map<std::string, UnitDimensions>& boundNames_;
    std::vector<std::string> chain_;                             // the named expressions that led here
    std::map<std::pair<std::string, std::string>, Meant> names_; // with the cases that were meant
    std::vector<Value> values_;
    std::map<std::tuple<Operation, std::array<int, 3>, int, unsigned long long>, int> valueNumbers_;
    // Columns and calls met so far, needed or not; finish() copies the needed ones to code_.
    std::vector<ExpressionProgram::Code::Column> columns_;
    std::vector<LocatorCall> calls_;
    std::shared_ptr<ExpressionProgram::Code> code_ = std::make_shared<ExpressionProgram::Code>();
};

} // namespace

// All texts go through one Compiler, so what they have in common is computed once. The results
// keep the order of the texts, and an error in one of them ends the whole. The text is handed to
// the constructor only when it is the only one, as it may then be the definition of name.
std::shared_ptr<const ExpressionProgram::Code> compile(const std::vector<std::string>& texts, const std::string& name,
                                                       const std::map<std::string, UnitDimensions>& boundNames) {
    Compiler compiler(name, texts.size() == 1 ? texts.front() : "", boundNames);
    std::vector<Meant> results;
    for (const std::string& text : texts)
        results.push_back(compiler.compileText(text));
    return compiler.finish(results);
}

} // namespace yol::expressions
