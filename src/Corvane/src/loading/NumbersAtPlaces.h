#pragma once

#include <compare>
#include <set>
#include <string>

namespace yol {

// Macros ask for a speed, a density or an axis at the place where it counts, so that their tables go on with other
// results: "areaAve(Density)@Inlet". Who types a number in its place gets "areaAve(998 [kg m^-3])@Inlet", and it stays
// when another liquid flows there. The results tell whether it is theirs.
class NumbersAtPlaces {
  public:
    void add(const std::string& formula);
    // What the results tell otherwise, for messages. Nothing where they don't tell it. Values are those of the case
    // that is meant (ExpressionScope.h).
    std::set<std::string> findOthers() const;

  private:
    struct Number { // in "before" + number + "behind"
        std::string before, number, behind, place;
        auto operator<=>(const Number&) const = default;
    };
    struct Axis { // "if(isMeant, ..., torque_x()@place)"
        std::string isMeant, letter, place;
        auto operator<=>(const Axis&) const = default;
    };

    std::set<Number> numbers_;
    std::set<Axis> axes_;
    std::set<std::string> rotors_; // places that are taken to have one speed
};

} // namespace yol
