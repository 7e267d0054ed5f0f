/*
 * Parses texts such as "2.5 [m]" into numbers, converts them between units, formats them again,
 * and builds slider ranges and offers of units on top of that. A variable's range begins as two
 * texts from the engine, which NumberText takes apart and fromTexts brings into one unit;
 * Range::in then moves both ends to another. What cannot be parsed or converted comes back as
 * nothing or as an empty range, so callers test the result.
 */
#include "yol/GuiWidgets/Ranges.h"

#include "yol/Exception/Exceptions.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/Units/Quantity.h"
#include "yol/Units/UnitsConverter.h"

namespace {

std::optional<double> convert(double value, const QString& from, const QString& to) {
    // A side without units gives nothing to convert to or from, so the number passes unchanged.
    if (from == to || from.isEmpty() || to.isEmpty())
        return value;
    try {
        double scale = 1, offset = 0;
        yol::UnitsConverter::instance().getConversionFactors(from.toStdString(), to.toStdString(), scale, offset);
        // Scale comes before offset: with 1 and 273.15, a value of 20 becomes 293.15.
        return value * scale + offset;
    } catch (const yol::data::invalid&) {
        return std::nullopt;
    }
}

constexpr const char* differenceUnits = "K,R"; // of temperatures, whose own scales may begin elsewhere

} // namespace

std::optional<NumberText> NumberText::parse(const QString& text) {
    double value = 0;
    std::string units;
    if (!yol::Quantity::parse(text.toStdString(), value, units))
        return std::nullopt;
    return NumberText{value, text.section('[', 0, 0).trimmed(), QString::fromStdString(units).trimmed()};
}

std::optional<double> NumberText::in(const QString& otherUnits) const {
    return convert(value, units, otherUnits);
}

QString digitsOf(double value) {
    return QString::number(value, 'g', 7);
}

QString withUnits(const QString& digits, const QString& units) {
    return units.isEmpty() ? digits : digits + " [" + units + "]";
}

QString withUnits(double value, const QString& units) {
    return withUnits(digitsOf(value), units);
}

QString roundedTo(double value, double step) {
    // The power of ten at or below the step, which must be positive: 0.25 gives 0.1, so 3.14159
    // becomes 3.1.
    const double unit = std::pow(10.0, std::floor(std::log10(step)));
    // Adding 0.0 turns a negative zero into a plain one, or -0.04 with a step of 0.25 would read
    // "-0".
    return QString::number(std::round(value / unit) * unit + 0.0, 'g', 10);
}

Range Range::fromTexts(const QString& min, const QString& max) {
    const auto low = NumberText::parse(min), high = NumberText::parse(max);
    if (!low || !high)
        return {};
    // The upper end decides the units: "50 [cm]" and "2 [m]" give 0.5 to 2 in metres.
    return {low->in(high->units).value_or(high->value), high->value, high->units};
}

Range Range::ofVariable(const QString& variable, const QString& boundaryValues) {
    if (variable.isEmpty())
        return {};
    const auto [min, max] = engine().getVariableRange(variable, boundaryValues);
    return fromTexts(min, max);
}

Range Range::ofCoordinate(int axis) {
    // The axis must be 0, 1 or 2, as it picks a letter of "XYZ".
    return ofVariable(QString("/SCALAR VARIABLE:") + "XYZ"[axis]);
}

Range Range::in(const QString& otherUnits) const {
    const auto low = convert(min, units, otherUnits), high = convert(max, units, otherUnits);
    return low && high ? Range{*low, *high, otherUnits} : Range{};
}

UnitsOffer UnitsOffer::forQuantity(const QString& quantityType) {
    if (quantityType.isEmpty())
        return {};
    if (quantityType.startsWith('[')) {
        // "[kg]" becomes "kg", which is then the preferred unit, the base and the whole list.
        const QString units = quantityType.mid(1).chopped(1);
        return {units, units, units};
    }
    const auto& handler = *yol::GuiUnitSystemHandler::instance();
    return {handler.getPreferredUnitFor(quantityType), handler.getBaseUnitsFromQuantity(quantityType),
            handler.getMasterUnitsFor(quantityType)};
}

UnitsOffer UnitsOffer::forVariable(const QString& variable) {
    if (variable.isEmpty())
        return {};
    const auto& handler = *yol::GuiUnitSystemHandler::instance();
    UnitsOffer offer = forQuantity(handler.getQuantityTypeForVariable(variable));
    // The user's own units replace only the preferred ones; base and list stay those of the
    // quantity.
    if (const QString own = handler.getUserUnitsForVariable(variable); !own.isEmpty())
        offer.preferred = own;
    if (handler.isTemperatureDifference(variable))
        offer.all = differenceUnits;
    if (offer.all.isEmpty())
        offer.all = offer.base = offer.preferred;
    return offer;
}
