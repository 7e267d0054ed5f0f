/*
 * Gives one common interface to a case stored in the solver's own files: mesh, variables,
 * transient states, turbomachine data, tracks, expressions and backups. TROV5Module stands in
 * front: it recognises a file and hands out a TROVDIImp, through whose virtual methods callers
 * then work. That object keeps the open case, the mesh records derived from it and the parts read
 * on demand, so its methods share state that changes with the timestep. Methods that may move that
 * state on or write to the files are mostly non-const, while plain questions about the case are
 * const.
 */
#pragma once

#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <functional>
#include <memory>
#include <set>

namespace yol {

// Forward declarations are enough here because the class holds both only through unique_ptr. Code
// that creates, resets or destroys those pointers needs the full definitions.
class OpenCase;
struct RegionRecords;

// The solver's own files: definition, results, transient, backup and multi-configuration files.
class TROVDIImp5 : public TROVDIImp {
  public:
    // If this throws, the destructor does not run, but members already built are still destroyed.
    // Anything acquired during opening therefore has to belong to a member and not wait for the
    // destructor to release it.
    explicit TROVDIImp5(DIOpenOptions); // throws trovdi::DIFailure
    // Must be defined where OpenCase, RegionRecords and Parts are complete. A destructor generated
    // in this header would have to delete incomplete types and would not compile for its users.
    ~TROVDIImp5() override;

    std::string getCaseName() const override { return caseName_; }
    std::string getFileName() const override;
    int getFileVersion() const override;
    std::string getReleaseText() const override;
    trovdi::DIInterfaceType getInterfaceType() const override;
    // The map comes back by reference, as do the other info maps, so a caller who needs entries
    // beyond the life of this object has to copy them.
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const override;
    // Reports its outcome through the bool, whereas openTimestep returns nothing, so the result
    // here should not be dropped.
    bool setCurrentTimestep(int timestep) override;
    void openTimestep(int timestep) override;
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

    const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const override;
    std::vector<std::string> getDomainNames() const override;
    const std::map<std::string, trovdi::DISubDomainInfo>& getSubDomainInfoMap() const override;
    const std::map<std::string, trovdi::DISubDomainGeometryInfo>& getSubDomainGeometryInfoMap() const override;
    const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const override;
    // Not const, unlike the info maps around it, because a call with refresh may have to renew
    // what the object holds.
    const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool refresh) override;
    const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const override;
    const std::map<std::string, trovdi::DICompositeInfo>& getCompositeInfoMap() const override;
    std::vector<trovdi::DIDomainInterfaceInfo> getPeriodicInfo() const override;
    trovdi::DIDomainGeometry getDomainGeometry(const std::string& domain, int timestep) override;
    trovdi::DIMeshSize getDomainMeshInfo(const std::string& domain) const override;
    bool hasMovingVertices(const std::string& domain) override;
    // Takes no timestep, unlike getDomainGeometry. An empty optional is a different answer from an
    // empty vector, so callers must test the optional before using the coordinates.
    std::optional<std::vector<float>> readVertexCoordinates(const std::string& domain) override;
    // The comparison is exact: only the text "true" gives true. "True", "1" or an empty setting
    // all make the case count as three-dimensional.
    bool isTwoDimensional() const override { return getSetting("Two Dimensional") == "true"; }

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override;
    bool hasVariable(const std::string& name, const std::string& domain) const override;
    int getVariableLocationFlags(const std::string& name) const override;
    // The readers of values take the timestep as an argument and are not const, so a caller cannot
    // assume that the object is unchanged after a read.
    trovdi::DIFieldData readVertexVariable(const std::string& name, const std::string& domain, int timestep) override;
    trovdi::DISetValues readFaceVariable(const std::string& name, const std::string& domain, int timestep) override;
    trovdi::DISetValues readElementVariable(const std::string& name, const std::string& domain, int timestep) override;
    trovdi::DIHybridData readHybridVariable(const std::string& name, const std::string& domain, int timestep) override;
    std::vector<std::string> getFlowVariableNames(trovdi::DIFlowType, const std::string& baseName) const override;
    bool needsValuesPerUnitArea(const std::string& variable) const override;
    bool variableScatteringNeeded(const std::string& domain) const override;
    std::map<std::string, int> getBoundaryTypePriorities() const override;
    std::vector<int> getSharedVertexTable() override;
    trovdi::DIJoints getJoints() const override;
    std::vector<std::pair<std::string, std::string>> getConformalInterfacePairs() const override;

    std::vector<std::string> getPhases(int kind, const std::string& domain) const override;
    bool isSolid(const std::string& domain) const override;

    FieldValues readEdgeFlow(trovdi::DIFlowType, const std::string& domain, const std::string& phase,
                             const std::vector<float>& volumeFraction) override;
    std::optional<trovdi::DIFlowData> readBoundaryFlow(trovdi::DIFlowType, const std::string& phase,
                                                       const std::string& domain, const trovdi::DIFaceSet&,
                                                       int coefficient) override;
    trovdi::DIFrameMotion getFrameMotion(const std::string& domain) const override;
    trovdi::DITransformInfo getDomainTransformInfo(const std::string& domain) override;
    bool hasStateRotationAngle(const std::string& domain) const override;
    float getStateRotationAngle(const std::string& domain) const override;

    const std::map<std::string, trovdi::DITurboComponentInfo>& getTurboComponentInfoMap() const override;
    std::vector<std::string> getTurboRegionDefinition(const std::string& domain, const std::string& component,
                                                      const std::vector<std::string>& candidates) override;
    const std::map<std::string, trovdi::DITBRInfo>& getTBRInfoMap() const override;
    trovdi::DITBRTimeInfo getTBRTimeInfo() const override;
    void setTBRTimesteps(const std::vector<float>& phases) override;
    // Keeps no flag of its own, so the answer cannot drift from that of isTBRCase().
    bool hasPhaseValue() const override { return isTBRCase(); }
    float getCurrentPhase() const override;
    float getMeshPhase() const override;

    const std::map<std::string, trovdi::DIResultsSurfaceInfo>& getSurfaceInfoMap() const override;
    trovdi::DISurfaceGeometry getSurfaceGeometry(const std::string& surface, int timestep) override;
    trovdi::DITransformInfo getSurfaceTransformation(const std::string& surface) override;
    trovdi::DIFieldData getSurfaceVariable(const std::string& variable, const std::string& surface,
                                           int timestep) override;
    const std::map<std::string, trovdi::DIParticleTrackInfo>& getParticleTrackInfoMap() const override;
    std::vector<float> readParticleTrackVariable(const std::string& domain, const std::string& solverName,
                                                 int components) override;
    const std::map<std::string, trovdi::DIParticleSetInfo>& getParticleSetInfoMap() const override;
    std::vector<float> getParticleSetCoordinates(const std::string& set) override;
    trovdi::DIFieldData getParticleSetVariable(const std::string& set, const std::string& variable) override;

    const std::vector<std::string>& getExpressions() const override;
    const std::set<std::string>& getExpressionNames() const override;
    std::string getExpressionDefinition(const std::string& name) const override;
    std::string getSurfaceGroupsZAQ() const override;
    std::vector<std::pair<std::string, std::string>> getDomainPhysics() const override;
    std::vector<std::pair<std::string, std::string>> getBoundaryPhysics() const override;

    bool canWriteFile(const std::string& path) const override;
    // Prefix, variable and domain together identify a backup. The four backup methods take them in
    // the same order, and as all three are plain strings, the compiler will not notice a swap.
    bool hasBackup(const std::string& prefix, const std::string& variable, const std::string& domain) const override;
    void restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain) override;
    void createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                      const std::vector<std::string>& expressions) override;
    std::vector<std::string> getBackupExpressions(const std::string& prefix, const std::string& variable,
                                                  const std::string& domain) const override;
    std::vector<int> getHybridVertexIndices(const std::string& domain) const override;
    // The values are one flat list, and components tells how many belong together: 300 floats with
    // 3 components describe 100 entries.
    void writeVariableData(const std::string& variable, const std::string& domain, const std::vector<float>& values,
                           int components) override;
    void writeHybridVariableData(const std::string& variable, const std::string& domain,
                                 const std::vector<float>& values, int components) override;
    void writeTextList(const std::string& path, const std::vector<std::string>& lines) override;
    // Only sets a flag: no thread, timer or file access starts here, and a second call changes
    // nothing.
    void startSolutionMonitoring() override { isMonitored_ = true; }
    void stopSolutionMonitoring() override { isMonitored_ = false; }
    bool updateFromResultsFile(const std::string& path) override;

    void addTimestep(const trovdi::DITransientInfo&) override;
    void removeTimestep(int timestep) override;
    // The vector type does not fix a length, so the ten entries that the parameter's name
    // announces are for the caller to supply.
    void setBaseUnitNames(const std::vector<std::string>& tenNames) override;
    std::map<int, std::string> getFileUnits() const override;
    void systemBaseUnitsChanged() override;
    void setLoadVarsFromNearestFullTimestep(bool) override;

  private:
    // Defined outside this header, so its contents can change without altering the size of the
    // class or the code that merely uses it.
    struct Parts;

    // For what results can do without: what is damaged counts as missing, and the user is warned once.
    void guardOptional(const std::function<void()>& work) const;
    void tellOfStandIn(const std::string& variable, const std::string& where, int timestep) const;
    void describeMesh(); // after the mesh that the case shows has changed

    std::string caseName_;
    // Members are destroyed in reverse order of declaration, so regions_ and parts_ go while the
    // open case still exists. Keep this order if either comes to refer to it.
    std::unique_ptr<OpenCase> open_;
    bool withMeshRegions_ = true;
    bool splitsDomains_ = true; // into the components of a turbomachine
    bool withTracks_ = true;
    bool isMonitored_ = false; // more timesteps will come
    std::unique_ptr<RegionRecords> regions_;
    // Null until then, so test it before use. It is not mutable: a const method can change the
    // object it points to but cannot put one there.
    std::unique_ptr<Parts> parts_;           // read when someone asks for them
    // Kept beside regions_ so that outdated records can be told by comparing two numbers instead
    // of two meshes.
    size_t regionsMesh_ = 0;                 // the mesh that these describe
    // Mutable so that const methods can note what the user has been told. The set lives with this
    // object, so opening the case again starts with no warnings given.
    mutable std::set<std::string> warnings_; // given
};

// Recognises and opens the files above.
class TROV5Module : public DIModule {
  public:
    std::string recognise(const std::string& file) const override;
    // The module has no fields, so one instance can open many files. The state of each case lives
    // in the returned object, which the caller owns.
    std::unique_ptr<TROVDIImp> open(DIOpenOptions) const override;
    std::vector<std::string> configurationFiles(const std::string& file) const override;
};

} // namespace yol
