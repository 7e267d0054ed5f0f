#pragma once

#include "yol/Units/UnitDimensions.h"

#include <memory>
#include <string>
#include <vector>

namespace yol {

// Converts values between units written as texts ("kg m^-3", "W/m^2/K", "[kPa]"), and knows the units in which this
// process holds its numbers. Texts that are no units, or units that do not convert, throw data::invalid.
// For one thread, the command thread or the GUI's.
//
//     UnitsConverter::instance().convertUnits("bar", "kPa", 1.5f);   // 150
//
// Undefined values (FLT_MAX) stay undefined. "C" and "F" alone are temperatures with their offset; inside a product
// ("W m^-2 C^-1"), and wherever a difference is asked for, they are degrees of difference.
class UnitsConverter {
  public:
    static UnitsConverter& instance();
    UnitsConverter();
    ~UnitsConverter();

    UnitDimensions dimsFromUnits(const std::string& units) const;
    std::string dimsStringFromUnits(const std::string& units) const; // the text of UnitDimensions::toString

    bool canConvert(const std::string& from, const std::string& to) const;
    // value * scale + offset
    void getConversionFactors(const std::string& from, const std::string& to, double& scale, double& offset) const;
    float convertUnits(const std::string& from, const std::string& to, float value) const;
    float convertDifferenceUnits(const std::string& from, const std::string& to, float value) const;
    // False, and result = value, when the units do not convert.
    bool convertUnits(const std::string& from, const std::string& to, float value, float& result,
                      bool difference = false) const;
    void convertUnits(const std::string& from, const std::string& to, std::vector<float>& values,
                      bool difference = false) const;
    // Returns the units that the values then have. Values without units stay as they are.
    std::string convertToBase(const std::string& from, std::vector<float>& values) const;

    // The text of the unit in which this process holds values of these dimensions: "Pa", "m s^-1", "kg mm^-1 s^-2";
    // empty for plain numbers.
    std::string getBaseUnitName(const UnitDimensions& dimensions) const;
    std::string getBaseUnitsFromUnits(const std::string& units) const; // "Pa" for "bar"
    // The same for a quantity type ("Length", "Pressure", "Torque"); empty for an unknown one.
    std::string getBaseUnitsFromQuant(const std::string& quantityType) const;
    // The units in which a computed value is given to those who show it: base units, but "N m" for a torque, which
    // would else read as an energy. With other dimensions than those, `isTorque` changes nothing.
    std::string getResultUnits(const UnitDimensions& dimensions, bool isTorque) const;

    // Values of this base quantity (UnitDimensions::QUANTITY) are from now on held in this unit. Angles always stay in
    // radian. Throws for a unit of other dimensions, or with an offset.
    void setBaseUnitFor(int quantity, const std::string& unit);

  private:
    struct State;
    std::unique_ptr<State> state_;
};

// values[i] * scale + offset in place, in parallel; undefined values stay undefined.
void convertArray(float* values, size_t count, double scale, double offset);

} // namespace yol
