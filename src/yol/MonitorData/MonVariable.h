#pragma once

#include <string>
#include <vector>

namespace yol {

class MonDatabase;

// A quantity that the solver monitors while it runs. Its name tells all about it, in fields with commas between:
// category, subcategory, equation, location, fluid, particle, group, variable. Empty ones at the end are left out:
// "FLOW,BOUNDARY,P-Mass,Inlet,Water", "USER POINT,,,Point 1,,,,Pressure", "TIME".
class MonVariable {
  public:
    enum Tag {
        group = 1,
        category = 2,
        subcategory = 3,
        equation = 4,
        variable = 5,
        location = 10,
        fluid = 13,
        particle = 14
    };

    explicit MonVariable(const std::string& name) : MonVariable(name, nullptr) {}
    MonVariable(const std::string& name, const MonDatabase*); // the database knows the label

    const std::string& getName() const { return name_; }
    std::string getPreferredLabel() const; // the label, else one made of the fields
    std::string get(int tag) const;        // a field; empty for an unknown tag

    // Where the variable stands in a tree of categories, and its name there. User points stand below their variable
    // (byVariable), or below their point.
    std::vector<std::string> getTreePath(bool byVariable) const;
    std::string getTreeName(bool byVariable) const;

  private:
    std::string name_, label_;
    std::vector<std::string> fields_;
};

// Chooses variables by their fields: "CATEGORY = FORCE ; EQN_TYPE = list:X-DIR/Y-DIR/Z-DIR". All clauses must hold.
class MonVariableRule {
  public:
    explicit MonVariableRule(const std::string& text);
    bool match(const MonVariable&) const;

  private:
    struct Clause {
        int tag;
        std::vector<std::string> values; // one of these
    };
    std::vector<Clause> clauses_;
};

} // namespace yol
