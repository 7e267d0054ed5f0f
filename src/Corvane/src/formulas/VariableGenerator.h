#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Units/UnitDimensions.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>

namespace yol {

class Variable;

// How a number follows from a velocity and the place alone.
struct OfVelocity {
    std::string velocity; // its name
    std::function<float(const Triplet& place, const Triplet& velocity)> at;
};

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
    // Nothing for a variable that also depends on anything else.
    virtual std::optional<OfVelocity> findOfVelocity(const std::string& name, const std::string& domain) const;
    // By those of what it is made of, which its name begins with, and of a length. Nothing for one that it doesn't
    // make.
    virtual std::optional<UnitDimensions> findDimensions(const std::string& name, const UnitDimensions& source,
                                                         const UnitDimensions& length) const;

  private:
    std::string category_;
};

} // namespace yol
