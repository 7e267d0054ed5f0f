#pragma once

#include <map>
#include <set>
#include <string>

namespace yol {

// Which velocity variable each case has, as variable objects keep it in "Velocity Names Case Map": solvers spell it
// differently.
class VelocityNameResolver {
  public:
    explicit VelocityNameResolver(const std::string& caseMap = ""); // "velocity:Case a,Case b;Velocity:Case c"
    void addVariable(const std::string& velocity,
                     const std::string& caseName); // left out when there is no such variable
    std::string getCaseMap() const;
    std::string getVelocityNames() const; // with commas between them; "Velocity" when none is known
    std::string getVelocityName(const std::string& caseName) const; // "Velocity" for an unknown case

  private:
    std::map<std::string, std::set<std::string>> cases_; // by velocity
};

} // namespace yol
