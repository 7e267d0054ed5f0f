#pragma once

#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <functional>
#include <memory>

namespace yol {

class OpenCase;
struct RegionRecords;

// The solver's own files: definition, results, transient, backup and multi-configuration files.
class TROVDIImp5 : public TROVDIImp {
  public:
    explicit TROVDIImp5(DIOpenOptions); // throws trovdi::DIFailure
    ~TROVDIImp5() override;

    static int getMultiConfigurationFileList(const std::string& path, std::vector<std::string>& files, bool reserved);

    std::string getCaseName() const override { return caseName_; }
    std::string getFileName() const override;
    int getFileVersion() const override;
    std::string getReleaseText() const override;
    trovdi::DIInterfaceType getInterfaceType() const override;
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const override;
    bool setCurrentTimestep(int timestep) override;
    int getCurrentTimestep() const override;
    int getTimestepOfFinalState() const override;
    bool isTransientCase() const override;
    bool isFileTurbo() const override;
    bool hasMultiConfigurations() const override;
    std::string getCurrentMeshFile() const override;
    bool mustRereadMesh() const override;
    bool configurationChangedSince(int timestep) const override;
    bool domainsHaveOwnTimesteps() const override { return hasMultiConfigurations(); }
    void notifyMeshChanged(const std::set<std::string>& domains) override;
    void endDataStep() override;
    std::string getSetting(const std::string& name) const override;
    trovdi::DIError getErrorMessage(int code) const override;

    const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const override;
    std::vector<std::string> getDomainNames() const override;
    const std::map<std::string, trovdi::DISubDomainInfo>& getSubDomainInfoMap() const override;
    const std::map<std::string, trovdi::DISubDomainGeometryInfo>& getSubDomainGeometryInfoMap() const override;
    const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const override;
    const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool refresh) override;
    const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const override;
    const std::map<std::string, trovdi::DICompositeInfo>& getCompositeInfoMap() const override;
    void getPeriodicInfo(std::vector<trovdi::DIDomainInterfaceInfo>&) override;
    int getDomainGeometry(const std::string& domain, trovdi::DIDomainGeometry&, int timestep) override;
    int getDomainMeshInfo(const std::string& domain, int& vertices, int& elements,
                          std::set<int>& elementSets) const override;
    int readVertexCoordinates(const std::string& domain, std::vector<float>& xyz, bool& hasData) override;
    const trovdi::EdgeMap* getEdgeMap(const std::string& domain) override;
    bool isTwoDimensional() const override { return getSetting("Two Dimensional") == "true"; }
    bool isAxisymmetric() const override { return getSetting("Axisymmetric") == "true"; }

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override;
    bool hasVariable(const std::string& name, const std::string& domain) const override;
    int getVariableLocationFlags(const std::string& name) const override;
    int readVertexVariable(const std::string& name, const std::string& domain, trovdi::DIFieldData&, int timestep,
                           trovdi::DIVarRanges*) override;

    std::vector<std::string> getPhases(int kind, const std::string& domain) const override;

    int addTimestep(const trovdi::DITransientInfo&) override;
    int removeTimestep(int timestep) override;
    void setBaseUnitNames(const std::vector<std::string>& tenNames) override;
    std::map<int, std::string> getFileUnits() const override;
    void systemBaseUnitsChanged() override;
    void setLoadVarsFromNearestFullTimestep(bool) override;

  private:
    // Does the work, and gives the code of its failure or 0.
    int guard(const std::function<void()>& work) const;
    const RegionRecords& regions() const { return *regions_; }

    std::string caseName_;
    std::unique_ptr<OpenCase> open_;
    bool withMeshRegions_ = true;
    std::unique_ptr<RegionRecords> regions_;
    size_t regionsMesh_ = 0; // the mesh that the records describe
    std::map<std::string, std::unique_ptr<trovdi::EdgeMap>> edgeMaps_;
    mutable trovdi::DIError lastFailure_; // for getErrorMessage
};

// Recognises and opens the files above.
class TROV5Module : public DIModule {
  public:
    std::string recognise(const std::string& file) const override;
    std::unique_ptr<TROVDIImp> open(DIOpenOptions) const override;
    std::vector<std::string> configurationFiles(const std::string& file) const override;
};

} // namespace yol
