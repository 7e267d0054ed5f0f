#pragma once

#include <string>

namespace trovdi {

// A case (TROVDIImp) whose file may describe its gases is one of these too.
class DIGasSource {
  public:
    virtual ~DIGasSource() = default;
    // The heat capacity at constant pressure as a multiple of that at constant volume; 0 where the file doesn't tell.
    // The gas constant is that of the flow, or 0 for an unknown one: some files tell a single heat capacity.
    virtual double getHeatCapacityRatio(const std::string& domain, double gasConstant) const = 0;
};

} // namespace trovdi
