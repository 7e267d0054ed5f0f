#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// The definitions that results have brought into the library of expressions. A user may put one of his own in the place
// of such a definition: it then holds for all cases.
//
// Definitions of the user that results have replaced wait in "Replaced Expressions" of the DATA READER, so that they
// are saved and taken back with it.
class ResultsExpressions {
  public:
    static ResultsExpressions& instance();

    // Returns the other definition of an expression of the user that this replaces. An empty one takes away what
    // results have defined, and gives that back.
    std::string define(const std::string& name, const std::string& definition);
    static void forgetReplaced();
    // Adds what "Replaced Expressions" says in a state. Those that no results define now hold again.
    void takeReplaced(const std::string& ofState) const;
    bool isDefined(const std::string& name) const { return told_.contains(name); }
    std::string getTold(const std::string& name) const;   // "" for what no results define
    std::string getEdited(const std::string& name) const; // the user's definition; "" while that of the results holds
    ParamMap getEdited() const;
    void edit(const ParamMap& definitions) const; // of those that results define

  private:
    ParamMap told_; // as the library has them
};

} // namespace yol
