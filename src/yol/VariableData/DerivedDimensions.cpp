/*
 * Derives the dimensions of quantities such as areas, flows and forces as products of a length and
 * other variables. deriveDimensions looks the quantity up in a table, without its fluid and
 * component, and multiplies the factors listed there. Their dimensions come from the caller's find
 * function or, failing that, from the usual units.
 */
#include "yol/VariableData/DerivedDimensions.h"

#include "yol/Units/UnitsConverter.h"
#include "yol/VariableData/VariableDefStoreBase.h"

#include <algorithm>
#include <array>

namespace yol {

namespace {

struct Product {
    std::string_view quantity;
    // Places without a factor are null.
    std::array<const char*, 2> factors;
    int lengths; // the exponent of the length among the factors
};

// For example, a mass flow is density times velocity times length squared.
constexpr Product products[] = {
    {"Length", {}, 1},
    {"Maximum Edge Length", {}, 1},
    {"Area", {}, 2},
    {"Area Vector", {}, 2},
    {"Volume", {}, 3},
    {"Element Volume Inverse", {}, -3},
    {"Mass Flow", {"Density", "Velocity"}, 2},
    {"Interpolated Mass Flow", {"Density", "Velocity"}, 2},
    {"Approximated Mass Flow", {"Density", "Velocity"}, 2},
    {"Force", {"Pressure"}, 2},
    {"Surface Stress", {"Pressure"}, 0},
};

// "Area Vector Z" becomes "Area Vector".
std::string_view withoutComponent(std::string_view name) {
    const bool isComponent =
        name.size() > 2 && name[name.size() - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z';
    return isComponent ? name.substr(0, name.size() - 2) : name;
}

// Results with flows or forces of their own may lack what those are made of: then the usual units count.
UnitDimensions findFactor(const std::string& fluid, const std::string& variable, const FindDimensions& find) {
    // The fluid's own variable goes first: "Water.Density", then "Density".
    for (const std::string& name : {fluid + variable, variable})
        if (const auto dimensions = find(name))
            return *dimensions;
    return UnitsConverter::instance().dimsFromUnits(VariableDefStoreBase::instance()->getBaseUnits(variable, false));
}

} // namespace

// Dimensions are exponents, so a product adds them; a negative exponent divides.
UnitDimensions multiply(UnitDimensions a, const UnitDimensions& b, float exponent) {
    for (int i = 0; i < UnitDimensions::count; ++i)
        a.setValue(i, a.getValue(i) + exponent * b.getValue(i));
    return a;
}

UnitDimensions findLengthDimensions(const FindDimensions& find) {
    return findFactor("", "X", find);
}

std::optional<UnitDimensions> deriveDimensions(const std::string& quantity, const FindDimensions& find) {
    // npos + 1 wraps around to 0. "Water.Force" gives 6, so the fluid keeps its point and can be
    // put before a factor.
    const size_t base = quantity.rfind('.') + 1; // 0 without a fluid
    const auto product =
        std::ranges::find(products, withoutComponent(std::string_view(quantity).substr(base)), &Product::quantity);
    // No value means that the quantity isn't in the table, which differs from having no
    // dimensions.
    if (product == std::end(products))
        return {};
    UnitDimensions dimensions = multiply({}, findLengthDimensions(find), static_cast<float>(product->lengths));
    for (const char* factor : product->factors)
        if (factor)
            dimensions = multiply(dimensions, findFactor(quantity.substr(0, base), factor, find));
    return dimensions;
}

} // namespace yol
