#pragma once

#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/Observer.h"
#include "yol/ZAQCore/ObjectBlock.h"

namespace yol {

struct ParameterFacets;
struct StateText;
struct TypeDefinition;

// In which units the numbers of a state count that have none: those of the engine that has written it.
class StateUnits {
  public:
    explicit StateUnits(const StateText& state);
    void addTo(std::vector<ObjectBlock>& objects,
               const std::string& parent = ""); // where this engine would take others

    // Whether an expression has units of its own shows when all that it names is there. The text of the objects runs
    // while one lives.
    class OfExpressions : public Observer {
      public:
        explicit OfExpressions(const StateUnits& units);
        ~OfExpressions() override;
        void update(NotifyType type) override;

      private:
        const StateUnits& units_;
    };

  private:
    struct Expression {
        std::string object, parameter, units;
    };
    std::string find(const ObjectBlock& object, const TypeDefinition& type, const ParameterFacets& parameter) const;

    UnitsConverter converter_;
    std::vector<Expression> expressions_;
};

} // namespace yol
