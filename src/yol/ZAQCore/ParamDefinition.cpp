/*
 * Turns a parameter's value text into numbers, flags and lists. The numeric getters all go through
 * evaluate, which reads a literal or runs an expression, checks dimensions and range, and converts
 * to the asked units. Nothing is cached: the text is evaluated anew at each call, so a bad one is
 * reported when it is read, not when setText stores it.
 */
#include "yol/ZAQCore/ParamDefinition.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQAPI/ParameterValues.h"

namespace yol {

namespace {

// A number without units counts in the parameter's own units when it has any ("[degree]"), else in base units.
std::string unitsOfPlainNumber(const ParameterFacets& facets) {
    // "[degree]" gives "degree". Anything else is taken for the name of a quantity, whose base
    // units apply.
    if (facets.quantity.starts_with('['))
        return facets.quantity.substr(1, facets.quantity.size() - 2);
    return UnitsConverter::instance().getBaseUnitsFromQuant(facets.quantity);
}

// The value must be in base units already, as evaluate has it. The message shows the text as
// written, since the converted number may look strange to the user.
void checkRange(const ParameterFacets& facets, double value, const std::string& text) {
    if (!isInRange(facets, value))
        throw data::invalid(UserMsg("'%1' must be from %2 to %3, not %4.")
                                .arg(facets.name)
                                .arg(facets.range->min)
                                .arg(facets.range->max)
                                .arg(text));
}

// The number that a text stands for, converted to the units; without any to base units.
Quantity evaluate(const ParameterFacets& facets, const std::string& text, const std::string& units) {
    double value = 0;
    std::string writtenUnits;
    Quantity quantity;
    if (Quantity::parse(text, value, writtenUnits)) {
        // Written units win over the parameter's own: for a parameter in [cm], "5" means 5 cm,
        // while "5 [m]" stays 5 m.
        quantity = Quantity(value, writtenUnits.empty() ? unitsOfPlainNumber(facets) : writtenUnits);
    } else if (text.empty()) {
        throw data::invalid(UserMsg("Parameter '%1' has no value.").arg(facets.name));
    } else {
        // Only what is neither a literal nor empty gets here. The expression brings its own units,
        // so unitsOfPlainNumber isn't applied to it.
        quantity = ExpressionEvaluator::evalSingleValue(text, facets.name);
    }
    if (!quantity.isValid())
        throw data::invalid(UserMsg("Parameter '%1': '%2' has no value.").arg(facets.name).arg(text));
    const std::string expected = unitsOfPlainNumber(facets);
    const UnitsConverter& converter = UnitsConverter::instance();
    // Dimensions are compared, not units, so "90 [degree]" passes where radians are expected.
    // Where either side has no units there is nothing to compare, and the number is taken as it
    // is.
    if (!quantity.getUnits().empty() && !expected.empty() &&
        converter.dimsStringFromUnits(quantity.getUnits()) != converter.dimsStringFromUnits(expected))
        throw data::invalid(
            UserMsg("Parameter '%1': '%2' should be in units like [%3].").arg(facets.name).arg(text).arg(expected));
    if (!quantity.getUnits().empty())
        quantity.convertToBase();
    // Must follow convertToBase and precede the conversion to the asked units: otherwise the same
    // text could pass or fail depending on the units a caller asks for.
    checkRange(facets, quantity.getVal(), text);
    return units.empty() ? quantity : quantity.convertTo(units);
}

std::shared_ptr<const ParameterFacets> makeFacets(const std::string& name, const std::string& type,
                                                  const std::string& defaultValue, const std::string& units,
                                                  const std::string& allowedValues, const std::string& kind) {
    auto facets = std::make_shared<ParameterFacets>();
    facets->name = name;
    facets->type = type.empty() ? "String" : type;
    facets->defaultValue = defaultValue;
    // The brackets mark these as units for unitsOfPlainNumber; without them "cm" would be looked
    // up as the name of a quantity.
    facets->quantity = units.empty() ? "" : "[" + units + "]";
    facets->allowedValues = StringUtilities::splitValue(allowedValues);
    facets->category = kind;
    return facets;
}

} // namespace

ParamDefinition::ParamDefinition(std::shared_ptr<const ParameterFacets> facets)
    : facets_(std::move(facets)), value_(facets_->defaultValue) {}

ParamDefinition::ParamDefinition(const std::string& name, const std::string& type, const std::string& defaultValue,
                                 const std::string& units, const std::string& allowedValues, const std::string& kind)
    : ParamDefinition(makeFacets(name, type, defaultValue, units, allowedValues, kind)) {}

std::string ParamDefinition::getValue(bool evaluated, const std::string& units, bool withUnits) const {
    // The stored text goes out unchanged, and units and withUnits have no effect on it.
    if (!evaluated)
        return value_;
    const Quantity quantity = evaluate(*facets_, value_, units);
    return withUnits ? quantity.getValUnitsString() : Quantity::valueToString(quantity.getVal());
}

bool ParamDefinition::getBoolValue() const {
    return StringUtilities::isTrue(value_);
}

int ParamDefinition::getIntValue() const {
    const double value = evaluate(*facets_, value_, "").getVal();
    // Checked before rounding, as a larger number doesn't fit the cast. The test is symmetric, so
    // -2147483648 is refused although an int could hold it. Otherwise the nearest whole number
    // counts, halves away from zero: "2.5" gives 3.
    if (std::abs(value) > std::numeric_limits<int>::max())
        throw data::invalid(UserMsg("Parameter '%1': '%2' is too large.").arg(facets_->name).arg(value_));
    return static_cast<int>(std::lround(value));
}

float ParamDefinition::getFloatValue(const std::string& units) const {
    return static_cast<float>(evaluate(*facets_, value_, units).getVal());
}

std::vector<float> ParamDefinition::getFloatArray(const std::string& units) const {
    std::vector<float> values;
    // Each entry is evaluated and range-checked by itself, so units may differ within a list, and
    // one bad entry throws for the whole. An empty text gives an empty list here, where
    // getFloatValue throws.
    for (const std::string& item : splitValue(value_))
        values.push_back(static_cast<float>(evaluate(*facets_, item, units).getVal()));
    return values;
}

std::vector<int> ParamDefinition::getIntArray() const {
    std::vector<int> values;
    for (const float value : getFloatArray())
        values.push_back(static_cast<int>(std::lround(value)));
    return values;
}

Names ParamDefinition::splitValue(const std::string& value) {
    return splitListValue(value);
}

} // namespace yol
