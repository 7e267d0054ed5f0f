#pragma once

#include "Corvane/src/formulas/VariableGenerator.h"

namespace yol {

// Makes the variables that tell how good a mesh is: angles of faces, ratios of edges and volumes, elements at a vertex.
class MeshVariableGenerator : public VariableGenerator {
  public:
    MeshVariableGenerator() : VariableGenerator("Mesh Variable") {}
    bool canGenerateVariableInDomain(const std::string& name, const std::string& domain) const override;
    Variable* getVariable(const std::string& name, const std::string& domain) const override;
};

} // namespace yol
