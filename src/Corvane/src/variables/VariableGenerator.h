#pragma once

#include <memory>
#include <string>
#include <utility>

namespace yol {

class Variable;

// Makes one family of variables that no results file holds: gradients, measures of the mesh, vortex cores.
class VariableGenerator {
  public:
    explicit VariableGenerator(std::string category) : category_(std::move(category)) {}
    virtual ~VariableGenerator() = default;

    const std::string& getCategory() const { return category_; } // its name among the generators
    virtual bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const = 0;
    // Computes it into the data store; null when it can't.
    virtual Variable* getVariable(const std::string& name, const std::string& domain) const = 0;
    // Its values in the elements and on boundary faces, for one that the data store has at the vertices alone though
    // it is made of values there; null for all others.
    virtual std::unique_ptr<Variable> makeInElements(const std::string& name, const std::string& domain) const;

  private:
    std::string category_;
};

} // namespace yol
