#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace unitcore {

// A table lists at most this many base units.
constexpr int maximumBaseUnits = 16;
struct Prefix {
    std::string name;
    std::string symbol;
    double factor;
};

// Value in base units = factor * value + offset.
struct Unit {
    std::string name;
    std::string symbol; // empty for none
    double factor = 1;
    double offset = 0;
    std::array<std::int8_t, maximumBaseUnits> exponents{};
    bool isBase = false;
    enum class Prefixes { all, large, none } prefixes = Prefixes::all; // that it is counted with
};

// Prefixes, base units and derived units, and the search for them by name or symbol. It never changes once built.
class UnitTable {
  public:
    // The table of the engine and the GUI.
    static const UnitTable& exact();
    // The same, with Fahrenheit and rankine to nine digits and all prefixes for all units, as the converter's files
    // have always been written.
    static const UnitTable& rounded();

    // The base units come first in `units`.
    UnitTable(std::vector<Prefix> prefixes, std::vector<Unit> units);
    UnitTable(const UnitTable&) = delete;
    UnitTable& operator=(const UnitTable&) = delete;

    const std::vector<Prefix>& prefixes() const { return prefixes_; }
    const Unit& unit(int index) const { return units_[index]; }
    int size() const { return static_cast<int>(units_.size()); }
    int baseUnitCount() const { return baseUnitCount_; }

    // Indexes of the units meant by a text, in table order: the one that alone bears the name, else the one that alone
    // bears the symbol, else all with that name or symbol.
    std::vector<int> find(std::string_view text) const;
    // Feet and gallons are counted in thousands and millions. With a smaller prefix they mean something else: "nmile"
    // is a nautical mile, "mton" a metric one, "md" a permeability.
    bool takesPrefix(int unit, double factor) const;

  private:
    std::vector<Prefix> prefixes_;
    std::vector<Unit> units_;
    int baseUnitCount_ = 0;
    std::vector<std::pair<std::string_view, int>> byName_;
    std::vector<std::pair<std::string_view, int>> bySymbol_;
};

// The ten physical dimensions in the order in which programs and files exchange them: mass, length, time, temperature,
// angle, amount of substance, luminous intensity, electric current, solid angle, currency.
constexpr int dimensionCount = 10;
// Position in the built-in table of the base unit of each dimension.
constexpr std::array<int, dimensionCount> baseUnitOfDimension = {1, 4, 7, 8, 5, 0, 2, 3, 6, 9};

} // namespace unitcore
