#pragma once

#include "Corvane/src/loading/TypedNumbers.h"
#include "yol/ZAQCore/ObjectBlock.h"

namespace yol {

struct StateText;

// In which units the numbers of a state count that have none: those of the engine that has written it.
class StateUnits {
  public:
    explicit StateUnits(const StateText& state);
    void addTo(std::vector<ObjectBlock>& objects) const; // where this engine would take others

  private:
    UnitsThen units_;
};

} // namespace yol
