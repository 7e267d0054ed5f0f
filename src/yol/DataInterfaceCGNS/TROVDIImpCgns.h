#pragma once

#include "yol/DataInterfaceBase/DIGas.h"
#include "yol/DataInterfaceBase/DIModule.h"
#include "yol/DataInterfaceBase/DIRind.h"
#include "yol/DataInterfaceBase/DIUntoldBoundaries.h"
#include "yol/DataInterfaceBase/NameMap.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceCGNS/CgnsFlows.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsSource.h"
#include "yol/DataInterfaceCGNS/CgnsVariables.h"
#include "yol/DataInterfaceCGNS/SheetVertices.h"

#include <mutex>
#include <optional>

namespace yol {

// A CGNS file as a case: its zones are domains; boundary conditions, connectivities or surface elements are boundaries,
// or else all outer faces of a zone together; sections of volume elements and families are regions; zones of faces are
// surfaces. A file of surfaces alone gets one domain without elements, which holds their vertices.
class TROVDIImpCgns : public TROVDIImp,
                      public trovdi::DIRindSource,
                      public trovdi::DIGasSource,
                      public trovdi::DIUntoldBoundaries {
  public:
    explicit TROVDIImpCgns(DIOpenOptions); // throws trovdi::DIFailure

    std::string getCaseName() const override { return caseName_; }
    std::string getFileName() const override { return file_.path(); }
    bool hasFileChanged() const override { return file_.hasChanged(); }
    trovdi::DIInterfaceType getInterfaceType() const override { return trovdi::DIInterfaceType::cgns; }
    const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const override { return timesteps_; }
    bool setCurrentTimestep(int timestep) override;
    int getCurrentTimestep() const override { return currentTimestep_; }
    int getTimestepOfFinalState() const override { return timesteps_.empty() ? -1 : timesteps_.rbegin()->first; }
    bool configurationChangedSince(int timestep) const override;
    bool isTransientCase() const override { return timesteps_.size() > 1 && contents_.isTimeAccurate.value_or(true); }
    bool hasMultiConfigurations() const override { return contents_.cases.size() > 1; }
    std::vector<std::string> getConfigurationNames() const override;
    // "Omissions": lines that name what the file holds and the case can't show. "Layer Thickness": of a two-dimensional
    // case, with units. "Speeds in Doubt": zones that turn by degrees or radians, for all that the file tells.
    // "May Overlap " and a domain: "true" if it is meant to, as overset grids are.
    std::string getSetting(const std::string& name) const override;

    const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const override { return domains_; }
    std::vector<std::string> getDomainNames() const override { return domainPaths_; }
    const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const override { return boundaries_; }
    const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool) override {
        return boundaryGeometries_;
    }
    const std::set<std::string>& getUntoldBoundaries() const override { return untold_; }
    bool areAllCalledWalls() const override { return areAllCalledWalls_; }
    std::set<std::string>& getShutBoundaries() override { return shut_; }
    std::set<int>& getTimestepsLookedAt() override { return lookedAt_; }
    std::set<std::string>& getPassedBoundaries() override { return passedBoundaries_; }
    void tellBoundaryType(const std::string& boundary, const std::string& type) override {
        boundaries_.at(boundary).type = type;
        untold_.erase(boundary);
    }
    const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const override { return primitives_; }
    const std::map<std::string, trovdi::DICompositeInfo>& getCompositeInfoMap() const override { return composites_; }
    std::vector<trovdi::DIDomainInterfaceInfo> getPeriodicInfo() const override;
    trovdi::DIDomainGeometry getDomainGeometry(const std::string& domain, int timestep) override;
    bool canReadDomainsAtOnce() const override { return true; }
    trovdi::DIMeshSize getDomainMeshInfo(const std::string& domain) const override;
    bool hasMovingVertices(const std::string& domain) override;
    std::optional<std::vector<float>> readVertexCoordinates(const std::string& domain) override;
    trovdi::DIFrameMotion getFrameMotion(const std::string& domain) const override;
    double getHeatCapacityRatio(const std::string& domain, double gasConstant) const override;
    // Which zones turn, when some do.
    const std::map<std::string, trovdi::DITurboComponentInfo>& getTurboComponentInfoMap() const override {
        return rotations_;
    }
    bool isTwoDimensional() const override { return contents_.isTwoDimensional(); }

    const std::map<std::string, trovdi::DIResultsSurfaceInfo>& getSurfaceInfoMap() const override { return surfaces_; }
    trovdi::DISurfaceGeometry getSurfaceGeometry(const std::string& surface, int timestep) override;
    trovdi::DIFieldData getSurfaceVariable(const std::string& variable, const std::string& surface,
                                           int timestep) override;

    const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const override;
    bool hasVariable(const std::string& name, const std::string& domain) const override;
    int getVariableLocationFlags(const std::string& name) const override;
    trovdi::DIFieldData readVertexVariable(const std::string& name, const std::string& domain, int timestep) override;
    // Also for a surface: the values on its faces, as one set.
    trovdi::DISetValues readElementVariable(const std::string& name, const std::string& domain, int timestep) override;
    bool variableScatteringNeeded(const std::string& domain) const override;
    trovdi::DIJoints getJoints() const override;
    trovdi::DIRindValues readRind(const std::string& variable, const std::string& domain,
                                  const std::set<std::string>& neighbours) const override;
    std::vector<std::string> getPhases(int kind, const std::string& domain) const override;
    bool isSolid(const std::string& domain) const override; // may read the file
    bool mayBeSolid(const std::string& domain) const override;

    void setLoadVarsFromNearestFullTimestep(bool take) override { takesFromNearestFullStep_ = take; }
    void setBaseUnitNames(const std::vector<std::string>& tenNames) override;
    std::map<int, std::string> getFileUnits() const override;
    bool hasLengthUnits() const override { return contents_.hasLengthUnits; }
    void systemBaseUnitsChanged() override;

  private:
    using Zones = std::vector<const CgnsZone*>;
    using Flow = CgnsVariables::Flow;

    void describeDomains();
    void describeFamilies();
    void describeBoundaries();
    void describeSections();
    void describeSurfaces();
    void describeInterfaces();
    void describeRotations();
    void describeAxesAtRest();
    std::string addPrimitive(size_t zone, const std::string& name);
    void calculateRanges();
    const CgnsZone* zoneOf(const std::string& path) const; // of a domain; null for an unknown one
    // The domain on the other side of a joint, by its number; none when it isn't in the case.
    std::optional<size_t> donorOf(const CgnsZone&, const CgnsZone::Patch&) const;
    std::set<int> timestepsOf(const CgnsZone&) const; // empty: all
    // A temperature or a velocity that the solver held a wall at, the temperature of what came in by an inlet, or the
    // pressure at an outlet, by its name in the file and in base units; none where it was left to find it.
    std::optional<float> readGiven(const std::string& quantity, const std::string& boundary) const;
    const std::vector<CgnsElementSet>& elementSetsOf(const CgnsZone&) const; // with the cells in holes
    using ElementSets = std::shared_ptr<const std::vector<CgnsElementSet>>;
    // Without them, as the mesh has them at the timestep that is shown.
    ElementSets elementSetsInMesh(const CgnsZone&, int timestep) const;
    bool isDomainOfSurfaces(const std::string& domain) const;
    size_t stepIndex(int timestep) const; // position among the file's steps
    std::vector<float> readVertices(const CgnsZone&, int timestep) const;
    float findLayerThickness() const; // of a two-dimensional case, in base units
    // Conditions between cells of which the file doesn't tell the type, and no flow goes through: walls without
    // thickness. By patch.
    std::vector<size_t> findSheets(const CgnsZone&, const trovdi::DIDomainGeometry&) const;
    // By patch. The mesh gets both sides of those walls.
    std::vector<char> findWalls(const std::string& domain, const CgnsZone&, trovdi::DIDomainGeometry&);
    void partSheets(const std::string& domain, const std::vector<char>& areWalls, trovdi::DIDomainGeometry&);
    std::shared_ptr<const SheetVertices> sheetVerticesOf(const std::string& domain) const;
    FileUnits::Conversion lengths() const;
    bool isLoneInstant() const; // of a run that has a file for each of its times
    // At the vertices, wherever the file has them; none when it has none.
    FieldValues readSurfaceValues(const CgnsVariables::Entry&, const CgnsZone&, int timestep) const;
    // Of one surface after the other, undefined on those without any; none when none has some.
    FieldValues joinValues(const CgnsVariables::Entry&, bool onFaces, const Zones&, int timestep) const;
    // Where a zone lacks a variable at a partial timestep: the full one nearest in time, if that has it.
    std::optional<int> findStandIn(const CgnsVariables::Entry&, const CgnsZone&, int timestep) const;
    void tellOfStandIn(const std::string& variable, const CgnsZone&, int timestep) const;
    // The values of a variable at the vertices or in the cells of a zone, vectors interleaved; none when it has none
    // there.
    FieldValues readValues(const CgnsVariables::Entry&, bool atCells, const CgnsZone&, int timestep) const;
    FieldValues readQuotient(const CgnsVariables::Entry&, bool atCells, const CgnsZone&, int timestep) const;

    std::string caseName_;
    const std::shared_ptr<const CgnsSource> source_;
    const CgnsFile& file_;
    const CgnsContents& contents_;
    NameMap names_;
    FileUnits units_;
    CgnsVariables variables_;
    std::optional<CgnsFlows> flows_; // always there
    std::map<int, trovdi::DITransientInfo> timesteps_;
    int currentTimestep_ = -1;
    bool takesFromNearestFullStep_;
    std::vector<std::vector<CgnsElementSet>> elementSets_; // by zone

    std::vector<std::string> domainPaths_;
    std::map<std::string, trovdi::DIDomainInfo> domains_;
    std::map<std::string, trovdi::DIBoundaryInfo> boundaries_;
    std::map<std::string, trovdi::DIBoundaryGeometryInfo> boundaryGeometries_;
    std::set<std::string> untold_, shut_; // boundaries of whose type nobody knows, or not for all times
    std::set<std::string> passedBoundaries_;
    std::set<int> lookedAt_; // timesteps, for what flows through those
    bool areAllCalledWalls_ = false;
    std::map<std::string, trovdi::DIPrimitiveInfo> primitives_;
    std::map<std::string, trovdi::DICompositeInfo> composites_;
    std::map<std::string, trovdi::DIResultsSurfaceInfo> surfaces_;
    std::map<std::string, const CgnsZone*> zones_;                          // by the paths of domains
    std::map<std::pair<const CgnsNode*, std::string>, size_t> zoneNumbers_; // by base and name in the file
    std::map<std::string, Zones> zonesOfSurfaces_;                          // several make up a family
    std::vector<trovdi::DIDomainInterfaceInfo> interfaces_; // with each axis as a point in the case's units and a way
    std::vector<std::vector<std::string>> patchPaths_;      // by zone and patch
    std::map<std::string, trovdi::DITurboComponentInfo> rotations_;
    mutable std::mutex mutex_;                  // domains are read side by side
    mutable std::set<std::string> withStandIn_; // variables of which the user has been told
    // Of the meshes read so far: by domain and patch, and by domain.
    std::set<std::pair<std::string, size_t>> sheets_;
    std::map<std::string, std::shared_ptr<const SheetVertices>> sheetVertices_;
    mutable std::map<const CgnsZone*, std::pair<const CgnsZone::Solution*, ElementSets>> aroundHoles_; // that are shown
};

} // namespace yol
