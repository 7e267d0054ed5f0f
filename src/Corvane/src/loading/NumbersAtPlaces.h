#pragma once

#include <compare>
#include <set>
#include <string>

namespace yol {

struct CountingFormula;

// Macros ask for a speed, a density or an axis at the place where it counts, so that their tables go on with other
// results: "areaAve(Density)@Inlet". Who types a number in its place gets "areaAve(998 [kg m^-3])@Inlet", and it stays
// when another liquid flows there. The results tell whether it is theirs.
class NumbersAtPlaces {
  public:
    // In what macros write, the number before "abs" counts passages.
    void add(const CountingFormula& formula, bool isOfMacro);
    // What the results tell otherwise, for messages. Nothing where they don't tell it. Values are those of the case
    // that is meant (ExpressionScope.h).
    std::set<std::string> findOthers() const;
    // "6 * abs(massFlow()@Inlet)" is the flow of a machine as long as the mesh has one of six equal parts of it there.
    // Whoever multiplies by one of the given numbers means passages, too.
    std::set<std::string> findOtherPassages(const std::set<int>& known) const;

  private:
    struct Number { // in "before" + number + "behind"
        std::string before, number, behind, place;
        auto operator<=>(const Number&) const = default;
    };
    struct Axis { // "if(isMeant, ..., torque_x()@place)"
        std::string isMeant, letter, place;
        auto operator<=>(const Axis&) const = default;
    };
    struct Multiple { // "count * what"
        int count;
        std::string what;
        bool isMeant; // to count passages
        auto operator<=>(const Multiple&) const = default;
    };
    std::set<Multiple> multiples_;
    std::set<Number> numbers_;
    std::set<Axis> axes_;
    std::set<std::string> rotors_; // places that are taken to have one speed
};

} // namespace yol
