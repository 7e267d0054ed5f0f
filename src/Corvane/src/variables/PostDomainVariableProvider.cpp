/*
 * Keeps a list of generators, shared by the whole program, and asks them for variables that
 * DataStorage knows by name. Generators have to be registered before a variable can be found
 * through them, and the list owns them from then on.
 */
#include "Corvane/src/variables/PostDomainVariableProvider.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/SystemMsg.h"

namespace yol {

std::vector<std::unique_ptr<VariableGenerator>> PostDomainVariableProvider::s_variableGenerators;

void PostDomainVariableProvider::registerVariableGenerator(std::unique_ptr<VariableGenerator> generator) {
    if (!generator)
        throw internal::nullPointer(SystemMsg("Null Pointer for variable generator"));
    // A second generator of the same category is refused and leaves the list unchanged.
    for (const auto& known : s_variableGenerators)
        if (known->getCategory() == generator->getCategory())
            throw internal::badParam(
                SystemMsg("Variable Generator for '%1' already exists.").arg(generator->getCategory()));
    s_variableGenerators.push_back(std::move(generator));
}

Variable* PostDomainVariableProvider::getVariable(const std::string& name, const std::string& domain) {
    if (!DataStorage::instance()->hasVariableObject(name))
        return nullptr;
    // The first one registered that can serve the domain wins.
    for (const auto& generator : s_variableGenerators)
        if (generator->canGenerateVariableInDomain(name, domain))
            return generator->getVariable(name, domain);
    return nullptr;
}

} // namespace yol
