#pragma once

#include <string>

namespace yol {

// A value with its units: what a user writes as "2.5 [m]".
class Quantity {
  public:
    Quantity() = default; // 0 without units
    // Reads "2.5 [m]", "2.5[m]" or "2.5". A text that is no number gives an undefined value.
    explicit Quantity(const std::string& text);
    Quantity(double value, std::string units);

    double getVal() const { return value_; }
    const std::string& getUnits() const { return units_; }
    bool isValid() const; // false for an undefined value

    // A value without units takes the units and keeps its number. Both throw data::invalid when the units do not
    // convert.
    Quantity& convertTo(const std::string& units);
    Quantity& convertToBase();

    std::string getValUnitsString() const; // "101.325 [kPa]", "0.5"

    // A computed temperature may be the difference of two. UnitSystemHandler::inPreferredUnits shows it in K or R,
    // since the offset of C and F would falsify it.
    bool mayBeTemperatureDifference() const { return mayBeDifference_; }
    Quantity& setMayBeTemperatureDifference(bool mayBe) {
        mayBeDifference_ = mayBe;
        return *this;
    }

    // True for a number, optionally followed by units in brackets, and nothing else.
    static bool parse(const std::string& text, double& value, std::string& units);
    // The shortest text that reads back to the same float when the value is one, else ten digits.
    static std::string valueToString(double value);

  private:
    double value_ = 0;
    std::string units_;
    bool mayBeDifference_ = false;
};

} // namespace yol
