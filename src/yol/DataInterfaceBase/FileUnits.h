#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Units/UnitDimensions.h"

#include <array>
#include <span>
#include <string>
#include <vector>

namespace yol {

// The units in which a file is written, and the way from there to the engine's base units and back.
class FileUnits {
  public:
    static constexpr const char* standard[UnitDimensions::count] = {"kg",  "m",  "s", "K",         "radian",
                                                                    "mol", "cd", "A", "steradian", "GBP"};
    FileUnits();
    // By quantity; empty names leave what is there.
    void set(const std::vector<std::string>& names);
    const std::array<std::string, UnitDimensions::count>& names() const { return names_; }

    struct Conversion {
        double scale = 1, offset = 0;

        bool isNeeded() const { return scale != 1 || offset != 0; }
        float operator()(float value) const;
        void apply(std::span<float> values) const;
        Conversion inverse() const { return {1 / scale, -offset / scale}; }
        Conversion then(const Conversion& next) const {
            return {scale * next.scale, offset * next.scale + next.offset};
        }
    };
    // Of values with these dimensions.
    Conversion toBase(const UnitDimensions&) const;
    Conversion toStandard(const UnitDimensions&) const; // the same whatever the engine's base units are
    Conversion lengths() const;

  private:
    std::array<std::string, UnitDimensions::count> names_;
};

} // namespace yol
