#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"

namespace yol {

class TROVDIImp;

// The variables that every case has besides those of its results file, because the engine computes them: coordinates,
// measures of the mesh, flows through boundaries and forces on them.
class ComputedVariables {
  public:
    ComputedVariables(const TROVDIImp& results, bool append) : results_(results), append_(append) {}

    void createObjects() const;

  private:
    void createCoordinates() const;
    void createMeshVariables() const;
    void createMassFlows() const;
    void createHeatFluxes() const;
    void createForces() const;
    void create(const trovdi::DIVariableInfo& info) const;
    void createDerived(trovdi::DIVariableInfo info) const;
    void createFlow(trovdi::DIVariableInfo info) const;
    void followSources(const std::string& flow) const;
    void createStatistics(const trovdi::DIVariableInfo& info) const; // "Pressure.Trnavg" and its kin
    bool hasVariables(const std::string& phase, const std::vector<std::string>& names) const;
    bool hasVolumeFraction(const std::string& phase) const;
    bool hasOwnFlow(const std::string& phase) const;
    std::vector<std::string> findPhasesInNames() const;

    const TROVDIImp& results_;
    bool append_;
};

} // namespace yol
