#pragma once

#include <string>
#include <vector>

namespace yol {

// Numbers without units count in those of the engine, which follow the results. What the user has typed means the same
// when results in other units take the place of those that were loaded.
class TypedNumbers {
  public:
    TypedNumbers(); // as long as the results are there, whose variables tell what a number is
    void keepMeaning() const;

    static std::string addUnitsToNumbers(const std::string& value, const std::string& units);
    // To those that give a number without any.
    static std::string addUnitsToExpressions(const std::string& value, const std::string& units);

  private:
    struct Number {
        std::string path, parameter, explained, units;
    };
    std::vector<Number> numbers_;
};

} // namespace yol
