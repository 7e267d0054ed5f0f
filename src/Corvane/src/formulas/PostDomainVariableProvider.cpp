/*
 * Keeps the registered generators and passes each question about a variable to one that can answer
 * it. Questions about values in a domain go through findGenerator, which takes the first generator
 * that accepts the name there. Dimensions are asked of each generator in turn until one answers.
 * Having no answer is normal and comes back as null or an empty optional, while a wrong
 * registration throws.
 */
#include "Corvane/src/formulas/PostDomainVariableProvider.h"

#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/SystemMsg.h"

namespace yol {

// What a generator answers unless it has its own way to make values in elements. Callers treat
// null as having none.
std::unique_ptr<Variable> VariableGenerator::makeInElements(const std::string&, const std::string&) const {
    return nullptr;
}

std::optional<OfVelocity> VariableGenerator::findOfVelocity(const std::string&, const std::string&) const {
    return {};
}

std::optional<UnitDimensions> VariableGenerator::findDimensions(const std::string&, const UnitDimensions&,
                                                                const UnitDimensions&) const {
    return {};
}

// Owns the generators. Their order is that of registration, and it decides which one is asked
// first.
std::vector<std::unique_ptr<VariableGenerator>> PostDomainVariableProvider::s_variableGenerators;

void PostDomainVariableProvider::registerVariableGenerator(std::unique_ptr<VariableGenerator> generator) {
    if (!generator)
        throw internal::nullPointer(SystemMsg("Null Pointer for variable generator"));
    // One generator for each category: a second one is refused with an exception and the first
    // stays in place.
    for (const auto& known : s_variableGenerators)
        if (known->getCategory() == generator->getCategory())
            throw internal::badParam(
                SystemMsg("Variable Generator for '%1' already exists.").arg(generator->getCategory()));
    s_variableGenerators.push_back(std::move(generator));
}

const VariableGenerator* PostDomainVariableProvider::findGenerator(const std::string& name, const std::string& domain) {
    // A name without an object in the data store has no generator, whatever the generators would
    // accept. The pointer returned is still owned by the list.
    if (DataStorage::instance()->hasVariableObject(name))
        for (const auto& generator : s_variableGenerators)
            if (generator->canGenerateVariableInDomain(name, domain))
                return generator.get();
    return nullptr;
}

Variable* PostDomainVariableProvider::getVariable(const std::string& name, const std::string& domain) {
    const VariableGenerator* const generator = findGenerator(name, domain);
    return generator ? generator->getVariable(name, domain) : nullptr;
}

std::unique_ptr<Variable> PostDomainVariableProvider::makeInElements(const std::string& name,
                                                                     const std::string& domain) {
    const VariableGenerator* const generator = findGenerator(name, domain);
    // Null has two meanings here: no generator takes the name, or the one that does makes nothing
    // in elements.
    return generator ? generator->makeInElements(name, domain) : nullptr;
}

std::optional<OfVelocity> PostDomainVariableProvider::findOfVelocity(const std::string& name,
                                                                     const std::string& domain) {
    const VariableGenerator* const generator = findGenerator(name, domain);
    return generator ? generator->findOfVelocity(name, domain) : std::nullopt;
}

std::optional<UnitDimensions> PostDomainVariableProvider::findDimensions(const std::string& name,
                                                                         const UnitDimensions& source,
                                                                         const UnitDimensions& length) {
    // Neither a domain nor an object of the variable is needed, so this also works where only the
    // case is known. A generator has to return nothing for names that are not its own, or it hides
    // those after it.
    for (const auto& generator : s_variableGenerators)
        if (const auto dimensions = generator->findDimensions(name, source, length))
            return dimensions;
    return {};
}

} // namespace yol
