#pragma once

#include "yol/Geometry/GeometryTypes.h"

#include <string>

namespace yol {

class ZAQObject;

// From the engine's base units to those of a file.
struct ExportConversion {
    std::string units; // empty for plain numbers
    double scale = 1, offset = 0;

    static ExportConversion between(const std::string& from, const std::string& to);
    double operator()(double value) const { return value * scale + offset; }
};

// The units that the object EXPORT asks for.
class ExportUnits {
  public:
    explicit ExportUnits(const ZAQObject& settings); // throws data::invalid for an unknown system

    const std::string& getSystem() const { return system_; } // never "Current"
    ExportConversion ofQuantity(const std::string& quantityType) const;
    ExportConversion ofCoordinates() const; // none where the results call them dimensionless
    ExportConversion ofVariable(const ZAQObject& variable) const;

  private:
    std::string system_;
};

VarType getExportVariableType(const ZAQObject& settings);
// A load is that of the wall itself, unless the user asks for other values: those that are shown may be the means of
// the half cells beside it.
VarType getTypeOfLoads(const ZAQObject& settings);

} // namespace yol
