#pragma once

#include "yol/Units/Quantity.h"

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace yol {

class ZAQObject;

// Of an expression, a variable, or the cell of a table: what it counts with.
struct CountingFormula {
    CountingFormula(const std::string& owner, const std::string& text, const ZAQObject* table = nullptr);

    std::string owner; // its name, or that of the table
    std::string text;
    const ZAQObject* table;           // whose cell it is
    std::set<int> factors;            // whole ones: passages may be among them
    std::set<float> speeds;           // radian s^-1, but for these:
    std::set<float> speedsOfPlaces;   // "maxVal(1450 [rev min^-1])@Blades"
    std::set<double> divisors;        // plain ones: the ratio of a gear may be among them
    std::set<std::string> references; // "1500 [Pa]" of "Pressure / 1500 [Pa]", not at places either
    std::set<std::string> names;      // of what it refers to
    bool hasTorque = false;
    bool asksPlaces = false; // for what somebody may have typed: see NumbersAtPlaces
};

// The user's expressions, variables and tables.
using CountingFormulas = std::vector<CountingFormula>;
CountingFormulas readCountingFormulas();
void addCells(const ZAQObject& table, CountingFormulas& formulas);

// A formula and those that it is made of.
class FormulaParts {
  public:
    explicit FormulaParts(const CountingFormulas& formulas); // which must outlive it
    std::vector<const CountingFormula*> find(const CountingFormula& formula) const;

  private:
    std::map<std::string_view, const CountingFormula*> definitions_;
};

// False when a solver has written a file of theirs again.
bool canBeRead();
// What the results tell, in base units; nothing where they don't.
std::optional<Quantity> findValue(const std::string& formula);
std::string showValue(Quantity value, const std::string& units);
// Whether a number differs from another one by no more than this part of the latter, as when somebody has rounded it.
bool isNear(double number, double exact, double part);

// Whichever way it turns, in radian s^-1; 0 for all else.
float readSpeed(const ZAQObject& domain);

} // namespace yol
