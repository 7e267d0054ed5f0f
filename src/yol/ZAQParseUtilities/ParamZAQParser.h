#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// Finds one parameter in every object of a type.
class ParamZAQParser {
  public:
    explicit ParamZAQParser(const Names& lines) : lines_(lines) {}

    // Adds to the results: object name (the type word for a singleton) -> value. Parameters of children don't count.
    void parseForParam(const std::string& objectType, const std::string& parameter);
    const ParamMap& getResults() const { return results_; }
    void resetResults() { results_.clear(); }

  private:
    Names lines_;
    ParamMap results_;
};

} // namespace yol
