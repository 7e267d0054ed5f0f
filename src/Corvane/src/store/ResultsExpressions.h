#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// The definitions that results have brought into the library of expressions. A user may put one of his own in the place
// of such a definition: it then holds for all cases.
class ResultsExpressions {
  public:
    static ResultsExpressions& instance();

    void define(const std::string& name, const std::string& definition); // an empty one removes it
    std::string getEdited(const std::string& name) const; // the user's definition; "" while that of the results holds
    Names listEdited() const;

  private:
    ParamMap told_; // as the library has them
};

} // namespace yol
