#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"
#include "yol/GeomDataAccess/DataStorageBase.h"

namespace yol {

// Gives the data store the variables that it doesn't hold: the first generator that knows the name makes it.
class PostDomainVariableProvider : public DomainVariableProviderIF {
  public:
    static void registerVariableGenerator(std::unique_ptr<VariableGenerator> generator); // refuses a second of a kind

    Variable* getVariable(const std::string& name, const std::string& domain) override;
    // See VariableGenerator.
    static std::unique_ptr<Variable> makeInElements(const std::string& name, const std::string& domain);
    static std::optional<OfVelocity> findOfVelocity(const std::string& name, const std::string& domain);
    static std::optional<UnitDimensions> findDimensions(const std::string& name, const UnitDimensions& source,
                                                        const UnitDimensions& length);

  private:
    static const VariableGenerator* findGenerator(const std::string& name, const std::string& domain); // may be null

    static std::vector<std::unique_ptr<VariableGenerator>> s_variableGenerators; // in the order in which they are asked
};

} // namespace yol
