#pragma once

#include <array>
#include <string>

namespace yol {

// The physical dimensions of a value: one exponent for each of ten base quantities.
class UnitDimensions {
  public:
    enum QUANTITY {
        MASS,
        LENGTH,
        TIME,
        TEMPERATURE,
        ANGLE,
        AMOUNT,
        LUMINOUS_INTENSITY,
        CURRENT,
        SOLID_ANGLE,
        CURRENCY
    };
    static constexpr int count = 10;

    UnitDimensions() = default; // dimensionless
    explicit UnitDimensions(const float exponents[count]);

    float getValue(int quantity) const { return exponents_[quantity]; }
    void setValue(int quantity, float exponent) { exponents_[quantity] = exponent; }
    bool isDimensionless() const { return *this == UnitDimensions(); }

    // Exponents closer than a thousandth count as equal.
    bool operator==(const UnitDimensions& other) const;

    std::string commaString() const; // "0,1,-1,0,0,0,0,0,0,0"
    std::string toString() const;    // "[0 1 -1 0 0 0 0 0 0 0]"

    // The unit made of these base units, one for each quantity: "kg m^-1 s^-2".
    std::string composeUnits(const std::array<std::string, count>& baseUnits) const;

    // "Mass", "Length", "Time", "Temperature", "Angle", "Amount", ...
    static std::string getQuantityFor(int quantity);

  private:
    std::array<float, count> exponents_{};
};

} // namespace yol
