#pragma once

#include "yol/Geometry/GeometryInterfaces.h"

namespace yol {

// Tells the geometry library what only the engine knows: the variables of domains, and what a variable's name stands
// for. With it a cut through a domain shows the domain's values.
class GeometryInfo : public GeometryInfoInterface {
  public:
    // Adds a variable to a part of meshes in another way than from the values of whole domains; false when it can't.
    using LocalVariableMaker = bool (*)(const std::string& name, Geometry& geometry, VarLocation location);
    static void addLocalVariableMaker(LocalVariableMaker maker);

    std::vector<const GeomTransformer*> followMasters(const std::string& variable,
                                                      std::vector<std::string>& domains) const override;
    void getDomainVariables(const std::string& name, std::vector<std::string> domains,
                            std::vector<Variable*>& variables) const override;
    bool calculateVariableOnGeometry(const std::string& name, Geometry* geometry, VarLocation location) const override;
    std::vector<std::string> getFluids(const std::string& domain) override;
    std::vector<std::string> getVariableExpressions(const std::string& name, const std::string& domain) const override;
    void valuesRead(const std::string& variable) const override;
    std::unique_ptr<Making> beginMaking(const std::string& variable) const override;
    std::optional<std::pair<float, float>> getGlobalRange(const std::string& variable, bool isHybrid,
                                                          const std::string& cases) const override;
    NamesOfDomains getNamesOfDomains(const std::vector<std::string>& domains) const override;
    bool variableExists(const std::string& name, const std::string& domain) const override;
    bool isExpression(const std::string& name) const override;
    std::string getVariableBaseUnits(const std::string& name) const override;
    Geometry* getDomainGeometry(const std::string& domain) const override;
    bool isGeometryWallBoundary(Geometry* geometry) override;
    std::shared_ptr<const WaysInElements> findWays(const std::string& domain, const std::vector<int>& elements,
                                                   const std::vector<Triplet>& ways) const override;
    std::vector<char> findPassedSides(const std::string& domain, const std::vector<ElementFace>& sides) const override;
    static bool isPlaneOfSymmetry(Geometry& geometry); // also of several such boundaries
    Variable* getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) override;
};

} // namespace yol
