#pragma once

#include "yol/Units/UnitSystemHandler.h"

namespace yol {

// The user's choice of units as the engine knows it: the object UNIT SYSTEM, and the units of variable objects.
class EngineUnitSystemHandler : public UnitSystemHandler {
  public:
    static EngineUnitSystemHandler* instance();

    std::string getCurrentSystem() const override; // "SI" while nothing is chosen
    std::string getCustomSetting() const override;

    // Empty for plain numbers and unknown variables.
    std::string getBaseUnitsForVariable(const std::string& variable) const;
    std::string getPreferredUnitsForVariable(const std::string& variable) const;
    // Its values are never told in C or F, nor converted like those of a thermometer.
    bool isTemperatureDifference(const std::string& variable) const;
    // Empty units count as the variable's base units.
    void convertToPreferredUnits(const std::string& variable, float& value, std::string& units) const;
    // Of values that a file gives in these units. Returns those that they then have.
    std::string convertToBase(const std::string& variable, const std::string& units, std::vector<float>& values) const;
};

} // namespace yol
