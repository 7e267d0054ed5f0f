#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"

#include <tuple>

namespace yol {

class TROVDIImp;

// The timesteps that the user has seen of each case. Where a file doesn't tell the ranges of its variables, they go
// over these: in whatever order they were seen, and whether the variable was shown then or not.
class SeenTimesteps {
  public:
    using Timesteps = std::map<std::string, std::set<int>>; // by case
    static SeenTimesteps& instance();

    void begin(const std::string& caseName); // with other results: none yet
    void add(const std::string& caseName, const std::set<int>& timesteps);
    const Timesteps& get() const { return timesteps_; }
    void set(const Timesteps& timesteps);

    // Reads what nobody has asked for before. Not valid when the variable has no values.
    trovdi::DIVarRanges findRanges(const std::string& variable, TROVDIImp& results);

  private:
    Timesteps timesteps_;
    using Place = std::tuple<std::string, std::string, int>; // case, variable, timestep
    std::map<Place, trovdi::DIVarRanges> known_;
};

} // namespace yol
