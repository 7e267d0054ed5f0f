#pragma once

#include "yol/Units/Quantity.h"

#include <string>
#include <vector>

namespace yol {

// Tells in which units a user wants to read quantities. The engine and the GUI each derive one that knows where the
// user's choice is kept. Unknown units are never an error here: they come back unchanged.
class UnitSystemHandler {
  public:
    virtual ~UnitSystemHandler() = default;

    virtual std::string getCurrentSystem() const = 0; // one of getUnitSystemNames
    // The user's own system: "quantity type,unit,quantity type,unit,..."; quantities not named there are in SI units.
    virtual std::string getCustomSetting() const = 0;
    // The quantity types of such a text with their units; none for one that stands there without.
    static std::vector<std::pair<std::string, std::string>> readSetting(const std::string& text);

    // "SI", "CGS", "US Customary", "English Engineering", "British Technical", "Custom"
    std::vector<std::string> getUnitSystemNames() const;
    // The unit of a quantity type in a system; empty for an unknown type.
    std::string getUnitsFor(const std::string& system, const std::string& type) const;
    std::string getPreferredUnitFor(const std::string& type) const;
    // The choices offered for a quantity type, joined by ",".
    std::string getMasterUnitsFor(const std::string& type) const;

    // The quantity type that has these units' dimensions; empty for none.
    std::string getQuantityTypeFromUnits(const std::string& units) const;
    // The preferred unit for values in these units; the dimensions decide when the type is empty.
    std::string getPreferredUnitsFromUnits(const std::string& units, const std::string& type = "") const;
    // Units in which a difference of temperatures can be told: K for C, R for F, all others as they are.
    static std::string getDifferenceUnits(const std::string& units);
    Quantity inPreferredUnits(Quantity value) const;
    std::string getUnitsFromSystemAndUnits(const std::string& system, const std::string& units) const;
    // Converts a value and names its new units.
    void convertToUserUnits(double& value, std::string& units, const std::string& type = "") const;
};

} // namespace yol
