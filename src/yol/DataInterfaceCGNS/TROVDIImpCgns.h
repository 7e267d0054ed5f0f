#pragma once

#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/NameMap.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/CgnsBase.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include <functional>

namespace yol {

// A CGNS file as a case: its zones are domains; boundary conditions, connectivities or surface elements are boundaries,
// or else all outer faces of a zone together; sections of volume elements are regions.
class TROVDIImpCgns : public TROVDIImp {
  public:
    explicit TROVDIImpCgns(DIOpenOptions); // throws trovdi::DIFailure

    std::string getCaseName() const override { return caseName_; }
    std::string getFileName() const override { return file_.path(); }
    trovdi::DIInterfaceType getInterfaceType() const override { return trovdi::DIInterfaceType::cgns; }
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const override { return timesteps_; }
    bool setCurrentTimestep(int timestep) override;
    int getCurrentTimestep() const override { return currentTimestep_; }
    int getTimestepOfFinalState() const override { return timesteps_.empty() ? -1 : timesteps_.rbegin()->first; }
    bool isTransientCase() const override { return timesteps_.size() > 1; }
    trovdi::DIError getErrorMessage(int code) const override;

    const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const override { return domains_; }
    std::vector<std::string> getDomainNames() const override { return domainPaths_; }
    const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const override { return boundaries_; }
    const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool) override {
        return boundaryGeometries_;
    }
    const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const override { return primitives_; }
    void getPeriodicInfo(std::vector<trovdi::DIDomainInterfaceInfo>& interfaces) override { interfaces = interfaces_; }
    int getDomainGeometry(const std::string& domain, trovdi::DIDomainGeometry&, int timestep) override;
    int getDomainMeshInfo(const std::string& domain, int& vertices, int& elements,
                          std::set<int>& elementSets) const override;
    int readVertexCoordinates(const std::string& domain, std::vector<float>& xyz, bool& hasData) override;

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override;
    bool hasVariable(const std::string& name, const std::string& domain) const override;
    int getVariableLocationFlags(const std::string& name) const override;
    int readVertexVariable(const std::string& name, const std::string& domain, trovdi::DIFieldData&, int timestep,
                           trovdi::DIVarRanges*) override;
    int readElementVariable(const std::string& name, const std::string& domain,
                            std::map<std::string, FieldValues>& values, int& components, int timestep) override;
    bool variableScatteringNeeded(const std::string& domain) const override;
    std::vector<std::string> getPhases(int kind, const std::string& domain) const override;

    void setBaseUnitNames(const std::vector<std::string>& tenNames) override;
    std::map<int, std::string> getFileUnits() const override;
    void systemBaseUnitsChanged() override;

  private:
    int guard(const std::function<void()>& work) const;
    void describeRegions(bool withMeshRegions);
    void describeInterfaces();
    void calculateRanges();
    int zoneOf(const std::string& domain) const; // from 1; 0 for an unknown one
    size_t stepIndex(int timestep) const;        // position among the file's steps
    std::vector<float> readVertices(int zone, int timestep) const;
    // The values of a variable at the vertices or in the cells of a zone, vectors interleaved; none when it has none
    // there.
    FieldValues readValues(const CgnsVariables::Entry&, bool atCells, int zone, int timestep) const;

    std::string caseName_;
    CgnsFile file_;
    CgnsBase base_;
    NameMap names_;
    FileUnits units_;
    CgnsVariables variables_;
    std::map<int, trovdi::DITransientInfo> timesteps_;
    int currentTimestep_ = -1;
    std::vector<std::vector<CgnsElementSet>> elementSets_; // by zone

    std::vector<std::string> domainPaths_;
    std::map<std::string, trovdi::DIDomainInfo> domains_;
    std::map<std::string, trovdi::DIBoundaryInfo> boundaries_;
    std::map<std::string, trovdi::DIBoundaryGeometryInfo> boundaryGeometries_;
    std::map<std::string, trovdi::DIPrimitiveInfo> primitives_;
    std::vector<trovdi::DIDomainInterfaceInfo> interfaces_;
    std::vector<std::vector<std::string>> patchPaths_; // by zone and patch
    mutable trovdi::DIError lastFailure_;
};

} // namespace yol
