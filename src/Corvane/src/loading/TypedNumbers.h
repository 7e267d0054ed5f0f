#pragma once

#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQAPI/TypeDefinitions.h"

#include <functional>

namespace yol {

class ZAQObject;

// Numbers without units count in those of the engine, which follow the results. These were the engine's when some were
// written.
class UnitsThen {
  public:
    explicit UnitsThen(const std::map<int, std::string>& told = {}); // by quantity; the others are those of now

    // The value of a parameter, with units where the engine takes others now. `units`: any of its kind.
    std::string explain(const std::string& value, const std::string& units) const;

    // Of which kind a parameter is, told by units; empty for plain numbers. getValue: of the same object.
    static std::string findUnits(const TypeDefinition& type, const ParameterFacets& parameter,
                                 const std::function<std::string(const std::string&)>& getValue);
    static std::string findUnits(const ZAQObject& object, const ParameterFacets& parameter);

  private:
    UnitsConverter converter_;
};

// What the user has typed means the same when results in other units take the place of those that were loaded.
class TypedNumbers {
  public:
    TypedNumbers(); // as long as the results are there, whose variables tell what a number is
    void keepMeaning() const;

  private:
    struct Number {
        std::string path, parameter, explained, units;
    };
    std::vector<Number> numbers_;
};

} // namespace yol
