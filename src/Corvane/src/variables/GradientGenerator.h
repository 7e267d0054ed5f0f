#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"
#include "Corvane/src/gradients/SlopesOnWalls.h"

#include <map>

namespace yol {

// Makes "Pressure.Gradient", its components "Pressure.Gradient X" …, and user variables whose recipe is a gradient.
class GradientGenerator : public VariableGenerator {
  public:
    GradientGenerator() : VariableGenerator("Gradient Variable") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
    std::optional<UnitDimensions> findDimensions(const std::string& name, const UnitDimensions& source,
                                                 const UnitDimensions& length) const override;

    // The gradient of a variable at the vertices of a domain and of all that touch it, by their paths. Nobody keeps it.
    using Slopes = std::map<std::string, std::unique_ptr<Variable>>;
    static Slopes makeSlopes(const std::string& variable, const std::string& domain);
    // Makes the gradients of a vector's three components in one go, where none is there yet and the method allows it.
    static void prepareComponents(const std::string& vector, const std::string& domain);
    // The slopes of a vector's components at the nodes on walls, as they follow from what is shown; none where the
    // gradients have the same. These follow from the walls' own values there, and a steep slope that is a little off
    // would look like a vortex.
    static const std::vector<SlopesOnWalls::Slopes>&
    findShownOnWalls(const std::string& vector, const DomainGeometry& mesh,
                     const std::vector<const TripletYOLVector*>& gradients);
    // The objects of the gradients of a vector's three components. keepsSettings: see VariableUtilities::Options.
    static void createVelocityGradientVariables(const std::string& vector, bool keepsSettings);
};

} // namespace yol
