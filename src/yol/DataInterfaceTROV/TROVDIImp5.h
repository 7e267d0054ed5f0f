#pragma once

#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <functional>
#include <memory>
#include <set>

namespace yol {

class OpenCase;
struct RegionRecords;

// The solver's own files: definition, results, transient, backup and multi-configuration files.
class TROVDIImp5 : public TROVDIImp {
  public:
    explicit TROVDIImp5(DIOpenOptions); // throws trovdi::DIFailure
    ~TROVDIImp5() override;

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
    bool hasFileChanged() const override;
    bool configurationChangedSince(int timestep) const override;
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
    void getBoundaryFaceSetTypes(const std::string& boundary, std::vector<std::string>& names) const override;
    bool isTwoDimensional() const override { return getSetting("Two Dimensional") == "true"; }

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override;
    bool hasVariable(const std::string& name, const std::string& domain) const override;
    int getVariableLocationFlags(const std::string& name) const override;
    int readVertexVariable(const std::string& name, const std::string& domain, trovdi::DIFieldData&, int timestep,
                           trovdi::DIVarRanges*) override;
    int readFaceVariable(const std::string& name, const std::string& domain, std::map<std::string, FieldValues>& values,
                         int& components, int timestep) override;
    int readElementVariable(const std::string& name, const std::string& domain,
                            std::map<std::string, FieldValues>& values, int& components, int timestep) override;
    int readHybridVariable(const std::string& name, const std::string& domain, trovdi::DIHybridData&, int timestep,
                           trovdi::DIVarRanges*) override;
    std::vector<std::string> getFlowVariableNames(trovdi::DIFlowType, const std::string& baseName) const override;
    bool needsValuesPerUnitArea(const std::string& variable) const override;
    bool variableScatteringNeeded(const std::string& domain) const override;
    bool getBoundaryTypePriorities(const std::string& variable, std::map<std::string, int>& priorities) const override;
    std::vector<int> getSharedVertexTable() override;
    bool getConformalInterfacePairs(std::vector<std::pair<std::string, std::string>>& pairs) override;

    std::vector<std::string> getPhases(int kind, const std::string& domain) const override;

    int readEdgeFlow(trovdi::DIFlowType, const std::string& domain, const std::string& phase,
                     const std::vector<float>& volumeFraction, FieldValues& perEdge) override;
    int readBoundaryFlow(trovdi::DIFlowType, const std::string& phase, const std::string& domain,
                         const trovdi::DIFaceSet&, int coefficient, trovdi::DIFlowData&) override;
    int getFrameMotion(const std::string& domain, trovdi::DIFrameMotion&) const override;
    int getDomainTransformInfo(const std::string& domain, trovdi::DITransformInfo&) override;
    bool hasStateRotationAngle(const std::string& domain) const override;
    float getStateRotationAngle(const std::string& domain) const override;

    const std::map<std::string, trovdi::DITurboComponentInfo>& getTurboComponentInfoMap() const override;
    int getTurboRegionDefinition(const std::string& domain, const std::string& component,
                                 const std::vector<std::string>& candidates, std::vector<std::string>& regions,
                                 bool wholeRegions, const std::string& level) override;
    const std::map<std::string, trovdi::DITBRInfo>& getTBRInfoMap() const override;
    trovdi::DITBRTimeInfo getTBRTimeInfo() const override;
    void setTBRTimesteps(const std::vector<float>& phases) override;
    bool hasPhaseValue() const override { return isTBRCase(); }
    float getCurrentPhase() const override;
    float getMeshPhase() const override;

    const std::map<std::string, trovdi::DIResultsSurfaceInfo>& getSurfaceInfoMap() const override;
    int getSurfaceGeometry(const std::string& surface, trovdi::DISurfaceGeometry&, int timestep) override;
    int getSurfaceTransformation(const std::string& surface, trovdi::DITransformInfo&) override;
    int getSurfaceVariable(const std::string& variable, const std::string& surface, std::vector<float>& values,
                           int& components, bool& isUndefined, bool& isConstant, int timestep) override;
    const std::map<std::string, trovdi::DIParticleTrackInfo>& getParticleTrackInfoMap() const override;
    int readParticleTrackVariable(const std::string& domain, const std::string& solverName, int components,
                                  std::vector<float>& values) override;
    const std::map<std::string, trovdi::DIParticleSetInfo>& getParticleSetInfoMap() const override;
    int getParticleSetCoordinates(const std::string& set, std::vector<float>& xyz) override;
    int getParticleSetVariable(const std::string& set, const std::string& variable, int& components,
                               std::vector<float>& values) override;

    const std::vector<std::string>& getExpressions() const override;
    const std::set<std::string>& getExpressionNames() const override;
    std::string getExpressionDefinition(const std::string& name) const override;
    int getSurfaceGroupsZAQ(std::string& commandText) override;
    int getDomainPhysics(std::vector<std::pair<std::string, std::string>>&) override;
    int getBoundaryPhysics(std::vector<std::pair<std::string, std::string>>&) override;

    bool canWriteFile(const std::string& path) const override;
    bool hasBackup(const std::string& prefix, const std::string& variable, const std::string& domain) const override;
    bool restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain) override;
    int createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                     const std::vector<std::string>& expressions) override;
    bool getBackupExpressions(const std::string& prefix, const std::string& variable, const std::string& domain,
                              std::vector<std::string>& expressions) const override;
    int getHybridVertexIndices(const std::string& domain, std::vector<int>& vertices) override;
    int writeVariableData(const std::string& variable, const std::string& domain, const std::vector<float>& values,
                          bool isConstant, int components, int timestep, const std::string& expression) override;
    int writeHybridVariableData(const std::string& variable, const std::string& domain,
                                const std::vector<float>& values, const std::vector<int>& vertices, bool isConstant,
                                int components, int timestep, bool updateRanges,
                                const std::string& expression) override;
    int writeTextList(const std::string& path, const std::vector<std::string>& lines) override;
    void startSolutionMonitoring() override { isMonitored_ = true; }
    void stopSolutionMonitoring() override { isMonitored_ = false; }
    bool updateFromResultsFile(const std::string& path) override;

    int addTimestep(const trovdi::DITransientInfo&) override;
    int removeTimestep(int timestep) override;
    void setBaseUnitNames(const std::vector<std::string>& tenNames) override;
    std::map<int, std::string> getFileUnits() const override;
    void systemBaseUnitsChanged() override;
    void setLoadVarsFromNearestFullTimestep(bool) override;

  private:
    struct Parts;

    // Does the work, and gives the code of its failure or 0.
    int guard(const std::function<void()>& work) const;
    // For operations that give no code: what is damaged counts as missing, and the user is warned once.
    void guardOptional(const std::function<void()>& work) const;
    void describeMesh(); // after the mesh that the case shows has changed

    std::string caseName_;
    std::unique_ptr<OpenCase> open_;
    bool withMeshRegions_ = true;
    bool splitsDomains_ = true; // into the components of a turbomachine
    bool withTracks_ = true;
    bool isMonitored_ = false; // more timesteps will come
    std::unique_ptr<RegionRecords> regions_;
    std::unique_ptr<Parts> parts_;           // read when someone asks for them
    size_t regionsMesh_ = 0;                 // the mesh that these describe
    mutable trovdi::DIError lastFailure_;    // for getErrorMessage
    mutable std::set<std::string> warnings_; // given
};

// Recognises and opens the files above.
class TROV5Module : public DIModule {
  public:
    std::string recognise(const std::string& file) const override;
    std::unique_ptr<TROVDIImp> open(DIOpenOptions) const override;
    std::vector<std::string> configurationFiles(const std::string& file) const override;
};

} // namespace yol
