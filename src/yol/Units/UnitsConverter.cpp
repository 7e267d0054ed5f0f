/*
 * Converts values between units and tells the dimensions and base units of a unit text.
 * Conversions go through getConversionFactors, which strips both texts, looks for known factors
 * and otherwise has findFactors ask the unit table; apply then works on the single values. Texts
 * that cannot be read end in refuseUnits, which throws data::invalid with the best hint it finds.
 * The names of base units depend on the state that setBaseUnitFor changes, so it should be called
 * before values are brought to base units.
 */
#include "yol/Units/UnitsConverter.h"

#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/core/UnitText.h"
#include "yol/Units/UnitSpellings.h"
#include "yol/Units/UnitSystemTypes.h"
#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <cfloat>
#include <cmath>
#include <unordered_map>

namespace yol {

namespace {

// In the order of QUANTITY, as these are matched by position with exponents and with the base
// units in State.
constexpr std::array<const char*, UnitDimensions::count> siBaseUnits = {"kg",  "m",  "s", "K",         "radian",
                                                                        "mol", "cd", "A", "steradian", "GBP"};

// Sound levels; a plain number that converts to nothing else.
constexpr std::string_view decibel = "dB";

// A converted value is value * scale + offset, so the offset is in the destination's units: from F
// to C they are 5/9 and -17.78.
struct Factors {
    double scale;
    double offset;
};

// Without blanks and square brackets around it.
std::string_view strip(std::string_view text) {
    // Blanks go first so that the brackets are the outermost characters, then the blanks inside
    // them: " [ m ] " gives "m". One pair of brackets is taken off.
    text = StringUtilities::trimmed(text);
    if (text.size() >= 2 && text.front() == '[' && text.back() == ']')
        text = StringUtilities::trimmed(text.substr(1, text.size() - 2));
    return text;
}

// The first word of a text that is no unit.
std::string findUnknownWord(std::string_view units) {
    constexpr size_t mostWords = 20;
    std::vector<unitcore::Term> terms;
    // The status is not needed, since a term without candidates is a word that the table lacks.
    // When there is none the result is empty, and refuseUnits leaves out the hint.
    unitcore::parse(unitcore::UnitTable::exact(), units, mostWords, terms);
    const auto unknown = std::ranges::find_if(terms, [](const auto& term) { return term.candidates.empty(); });
    return unknown == terms.end() ? "" : unknown->name;
}

UserMsg withUnitHint(const UserMsg& text, const std::string& word) {
    const unitcore::UnitTable& table = unitcore::UnitTable::exact();
    std::vector<std::string> known, symbols;
    for (int i = 0; i < table.size(); ++i) {
        const unitcore::Unit& unit = table.unit(i);
        known.push_back(unit.name);
        if (unit.symbol.empty())
            continue;
        known.push_back(unit.symbol);
        symbols.push_back(unit.symbol);
        // A prefixed symbol joins the known names only if it is the word but for upper and lower
        // case: "KPA" brings in "kPa".
        for (const unitcore::Prefix& prefix : table.prefixes()) // with a slip besides, anything would be near
            if (StringUtilities::toLowerCase(prefix.symbol + unit.symbol) == StringUtilities::toLowerCase(word))
                known.push_back(prefix.symbol + unit.symbol);
    }
    return withNameHint(text, word, known, symbols);
}

[[noreturn]] void refuseUnits(std::string_view units, const CodePlace& place = CodePlace::current()) {
    const UserMsg text = UserMsg("'%1' is not a unit.").arg(units);
    // Asked first because findMeantUnits returns nothing for such gas, and the user would get a
    // hint on spelling instead of the reason.
    if (countNormalGas(units))
        throw data::invalid(UserMsg("%1 It counts gas by its volume in the cold: take the mass, as in kg/h.").arg(text),
                            place);
    if (const std::string meant = findMeantUnits(units); !meant.empty())
        throw data::invalid(UserMsg("%1 Did you mean '%2'?").arg(text).arg(meant), place);
    const std::string word = findUnknownWord(units);
    throw data::invalid(word.empty() ? text : withUnitHint(text, word), place);
}

// The texts come stripped.
Factors findFactors(std::string_view from, std::string_view to) {
    // The table could read these without complaint but with another meaning, so they are refused
    // before it is asked.
    for (const std::string_view units : {from, to})
        if (passForOthers(units))
            refuseUnits(units);
    const unitcore::UnitTable& table = unitcore::UnitTable::exact();
    unitcore::ConversionRules rules;
    rules.acceptEqualReadings = true;
    unitcore::Conversion conversion = unitcore::convert(table, from, to, rules);
    // Angles are ignored only in a second try, after the strict one has failed. "radian s^-1" and
    // "s^-1" differ by the angle alone and get their factor here.
    if (conversion.status == unitcore::status::dimensionsDiffer) {
        rules.ignoreAngles = true;
        conversion = unitcore::convert(table, from, to, rules);
    }
    switch (conversion.status) {
    case unitcore::status::converted:
        return {conversion.factor, conversion.offset};
    case unitcore::status::dimensionsDiffer:
        throw data::invalid(UserMsg("Units [%1] cannot be converted to [%2].").arg(from).arg(to));
    case unitcore::status::ambiguous:
        throw data::invalid(UserMsg("Units [%1] can be converted to [%2] in more than one way.").arg(from).arg(to));
    default:
        // The status tells which of the two texts could not be read, so that the message names
        // that one. refuseUnits does not return, hence no value is needed behind the switch.
        const bool isDestination = conversion.status == unitcore::status::unknownDestinationUnit ||
                                   conversion.status < unitcore::status::badDestinationCharacter;
        refuseUnits(isDestination ? to : from);
    }
}

bool isUndefined(float value) {
    // The comparison is negated so that NaN, for which it is false, counts as undefined along with
    // the infinities and FLT_MAX itself.
    return !(std::abs(value) < FLT_MAX);
}

float apply(float value, double scale, double offset) {
    if (isUndefined(value))
        return value;
    // Near the zero of another scale little is left but the rounding: 0 C would be -6.1e-06 C.
    const double result = (offset == 0 ? value : FloatFormatUtilities::toDecimal(value)) * scale + offset;
    // A result outside the range of float, on either side, becomes FLT_MAX. isUndefined recognizes
    // that, so later conversions leave it alone.
    return std::abs(result) < FLT_MAX ? static_cast<float>(result) : FLT_MAX;
}

} // namespace

// The two maps are filled by const methods and hold only what succeeded. Their entries depend on
// the unit texts and not on the base units, so setBaseUnitFor need not clear them.
struct UnitsConverter::State {
    std::array<std::string, UnitDimensions::count> baseUnits;
    // Names such as "Pa" stand only for the SI units from which they are made.
    bool isSI = true;
    std::unordered_map<std::string, Factors> factors; // by "from\nto"
    // By the text as it was given, before stripping, so "m" and "[m]" have an entry each.
    std::unordered_map<std::string, UnitDimensions> dimensions;
};

// The same object for all callers, so a base unit set on it holds for all of them.
UnitsConverter& UnitsConverter::instance() {
    static UnitsConverter converter;
    return converter;
}

UnitsConverter::UnitsConverter() : state_(std::make_unique<State>()) {
    std::copy(siBaseUnits.begin(), siBaseUnits.end(), state_->baseUnits.begin());
}

// Defined here because unique_ptr needs the complete State to delete it.
UnitsConverter::~UnitsConverter() = default;

UnitDimensions UnitsConverter::dimsFromUnits(const std::string& units) const {
    if (const auto known = state_->dimensions.find(units); known != state_->dimensions.end())
        return known->second;
    const std::string_view text = strip(units);
    std::array<float, unitcore::dimensionCount> exponents{};
    // "dB" skips the table and keeps the zero exponents, so it counts as dimensionless.
    if (text != decibel &&
        (passForOthers(text) || unitcore::dimensions(unitcore::UnitTable::exact(), text, exponents) != 0))
        refuseUnits(text);
    // The constructor reads UnitDimensions::count floats, so unitcore::dimensionCount must not be
    // smaller.
    return state_->dimensions[units] = UnitDimensions(exponents.data());
}

std::string UnitsConverter::dimsStringFromUnits(const std::string& units) const {
    return dimsFromUnits(units).toString();
}

void UnitsConverter::getConversionFactors(const std::string& from, const std::string& to, double& scale,
                                          double& offset) const {
    const std::string_view source = strip(from), destination = strip(to);
    // Equal texts are answered without the table. This lets "dB" go to "dB", and a text is not
    // checked for being a unit here.
    if (source == destination) {
        scale = 1;
        offset = 0;
        return;
    }
    std::string key(source);
    key.append("\n").append(destination);
    auto known = state_->factors.find(key);
    if (known == state_->factors.end()) {
        if (source == decibel || destination == decibel)
            throw data::invalid(UserMsg("Units [%1] cannot be converted to [%2].").arg(source).arg(destination));
        // If findFactors throws, nothing is stored and the next call tries again.
        known = state_->factors.emplace(std::move(key), findFactors(source, destination)).first;
    }
    scale = known->second.scale;
    offset = known->second.offset;
}

// The 1 is just a trial value and its result is dropped. Unknown units give false, as differing
// dimensions do.
bool UnitsConverter::canConvert(const std::string& from, const std::string& to) const {
    float result = 0;
    return convertUnits(from, to, 1, result);
}

float UnitsConverter::convertUnits(const std::string& from, const std::string& to, float value) const {
    double scale = 1, offset = 0;
    getConversionFactors(from, to, scale, offset);
    return apply(value, scale, offset);
}

// Leaves out the offset: a difference of 18 F is 10 K, while a temperature of 18 F is 265.37 K.
float UnitsConverter::convertDifferenceUnits(const std::string& from, const std::string& to, float value) const {
    double scale = 1, offset = 0;
    getConversionFactors(from, to, scale, offset);
    return apply(value, scale, 0);
}

bool UnitsConverter::convertUnits(const std::string& from, const std::string& to, float value, float& result,
                                  bool difference) const {
    try {
        // With three arguments these calls reach the overloads that throw, not this one again.
        result = difference ? convertDifferenceUnits(from, to, value) : convertUnits(from, to, value);
        return true;
    } catch (const data::invalid&) {
        // The value passes through unconverted, so result is set in either case.
        result = value;
        return false;
    }
}

void UnitsConverter::convertUnits(const std::string& from, const std::string& to, std::vector<float>& values,
                                  bool difference) const {
    double scale = 1, offset = 0;
    // Throws before the first value is touched, so a failure leaves the whole vector as it was.
    getConversionFactors(from, to, scale, offset);
    convertArray(values.data(), values.size(), scale, difference ? 0 : offset);
}

// Returns the unit that the values are in afterwards: with SI base units 2 bar become 200000 and
// the result is "Pa".
std::string UnitsConverter::convertToBase(const std::string& from, std::vector<float>& values) const {
    std::string base = getBaseUnitsFromUnits(from);
    if (!from.empty() && from != base)
        convertUnits(from, base, values);
    return base;
}

std::string UnitsConverter::getBaseUnitsFromUnits(const std::string& units) const {
    return getBaseUnitName(dimsFromUnits(units));
}

// Mass 1, length -1 and time -2 give "Pa" with SI base units, but "kg cm^-1 s^-2" once lengths are
// held in cm. Dimensions that belong to no type are composed in SI as well.
std::string UnitsConverter::getBaseUnitName(const UnitDimensions& dimensions) const {
    if (dimensions.isDimensionless())
        return "";
    if (state_->isSI)
        if (const int type = UnitSystemTypes::quantityIndex(dimensions); type >= 0)
            return UnitSystemTypes::siUnits(type);
    return dimensions.composeUnits(state_->baseUnits);
}

std::string UnitsConverter::getBaseUnitsFromQuant(const std::string& quantityType) const {
    const int type = UnitSystemTypes::quantityIndex(quantityType);
    if (type < 0)
        return "";
    // By dimensions alone a torque would be in J and a frequency in s^-1, so types with a unit of
    // their own are answered before these are looked at.
    if (state_->isSI && UnitSystemTypes::all()[type].reading == UnitSystemTypes::Reading::ownUnits)
        return UnitSystemTypes::siUnits(type);
    return getBaseUnitName(UnitSystemTypes::dimensions(type));
}

// Dimensions cannot tell a torque from an energy, so the caller has to. For other dimensions the
// flag has no effect.
std::string UnitsConverter::getResultUnits(const UnitDimensions& dimensions, bool isTorque) const {
    static const int torque = UnitSystemTypes::quantityIndex("Torque");
    return isTorque && dimensions == UnitSystemTypes::dimensions(torque) ? UnitSystemTypes::siUnits(torque)
                                                                         : getBaseUnitName(dimensions);
}

void UnitsConverter::setBaseUnitFor(int quantity, const std::string& unit) {
    if (quantity < 0 || quantity >= UnitDimensions::count)
        throw internal::badParam(SystemMsg("There is no base quantity %1.").arg(quantity));
    // Angles stay in radian: the request is ignored, not refused.
    if (quantity == UnitDimensions::ANGLE)
        return;
    const std::string name(strip(unit));
    double scale = 1, offset = 0;
    // This also checks that the unit fits the quantity: "s" for the length throws here, before any
    // state has changed.
    getConversionFactors(name, siBaseUnits[quantity], scale, offset);
    // Refuses C, for example, which is 273.15 away from K; a product of units has no place for an
    // offset.
    if (offset != 0)
        throw data::invalid(UserMsg("Values cannot be held in units with an offset [%1].").arg(name));
    if (name == state_->baseUnits[quantity])
        return;
    // A unit of the same size as the SI one is kept under the SI name, because isSI compares
    // names. Values already held in the former base unit are not converted.
    state_->baseUnits[quantity] = scale == 1 ? siBaseUnits[quantity] : name;
    state_->isSI = std::equal(siBaseUnits.begin(), siBaseUnits.end(), state_->baseUnits.begin());
}

void convertArray(float* values, size_t count, double scale, double offset) {
    if (scale == 1 && offset == 0)
        return;
    // Each value is converted independently of the others, so the ranges may run in any order.
    parallelFor(count, 1 << 18, [=](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            values[i] = apply(values[i], scale, offset);
    });
}

} // namespace yol
