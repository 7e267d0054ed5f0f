#pragma once

#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/ObjectBlock.h"

namespace yol {

struct ParameterFacets;
struct StateText;
struct TypeDefinition;

// In which units the numbers of a state count that have none: those of the engine that has written it.
class StateUnits {
  public:
    explicit StateUnits(const StateText& state);
    void addTo(std::vector<ObjectBlock>& objects) const; // where this engine would take others

  private:
    std::string find(const ObjectBlock& object, const TypeDefinition& type, const ParameterFacets& parameter) const;

    UnitsConverter converter_;
};

} // namespace yol
