#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceBase/DIParticleInfo.h"
#include "yol/DataInterfaceBase/DIRegionInfo.h"
#include "yol/DataInterfaceBase/DITransientInfo.h"
#include "yol/DataInterfaceBase/DITurboInfo.h"
#include "yol/DataInterfaceBase/DITypes.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/DataInterfaceBase/EdgeMap.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

namespace yol {

// One open case: what its results files hold. TROVDI owns it and keeps its address until the case is unloaded.
//
//     TROVDIImp* case = TROVDI::instance()->getImp("", "duct");
//     case->setCurrentTimestep(-1);                     // the final state
//     trovdi::DIDomainGeometry mesh = case->getDomainGeometry(domain);
//     trovdi::DIFieldData pressure = case->readVertexVariable("Pressure", domain);
//
// Domains, boundaries and other regions are named by the keys of the maps (object paths); variables by the names that
// users see. A timestep of -1 means the current one. Maps stay valid until the case is unloaded, its timestep changes,
// or a timestep is added or removed.
//
// What reads or writes the file returns what it has read, and throws trovdi::DIFailure with a message for the user when
// that is impossible. Every operation has an answer here (nothing, or such a failure): a file format overrides what its
// files hold.
// Used from one thread at a time.
class TROVDIImp {
  public:
    // Kinds of names that go through the user-name generator.
    enum STR_IDX {
        domainName = 0,
        subdomainName = 1,
        boundaryName = 2,
        regionName = 3,
        variableName = 4,
        particleTrackName = 5,
        compositeName = 6,
        primitive2DName = 7,
        primitive3DName = 8,
        compositeInterBlockName = 9,
        compositePeriodicName = 10,
        particleCloudName = 11,
        resultsSurfaceName = 12
    };
    // What is put behind a name that a region of another kind has already taken: " Domain", " Boundary" …
    static std::string getNameSuffixTag(int kind);

    virtual ~TROVDIImp() = default;

    // --- The case and its timesteps

    virtual std::string getCaseName() const { return {}; }
    virtual std::string getFileName() const { return {}; }
    virtual bool hasFileChanged() const { return false; }     // since it was opened: what is known of it is of no use
    virtual int getFileVersion() const { return 0; }          // major * 10000 + minor * 100 + point
    virtual std::string getReleaseText() const { return {}; } // of the program that wrote the file
    virtual trovdi::DIInterfaceType getInterfaceType() const { return trovdi::DIInterfaceType::unknown; }

    // Ascending; empty for a file without results, one entry for a steady run.
    virtual const std::map<int, trovdi::DITransientInfo>& getTransientInfoMap() const;
    // False, and nothing changes, for an unknown timestep. -1 is the final state, -999 shows no timestep.
    virtual bool setCurrentTimestep(int timestep);
    virtual void openTimestep(int /*timestep*/) {} // throws DIFailure when its file is too damaged for any value
    virtual int getCurrentTimestep() const { return -1; }
    virtual bool isCurrentTimestepValid() const { return getCurrentTimestep() != noTimestep; }
    virtual int getTimestepOfFinalState() const { return -1; } // -1 for a file without results
    static constexpr int noTimestep = -999;

    virtual bool isTransientCase() const { return false; } // more than one instant of a time-accurate run
    virtual bool isFileTurbo() const { return false; }
    virtual bool hasMultiConfigurations() const { return false; }
    virtual std::vector<std::string> getConfigurationNames() const { return {}; } // of several within one file

    // Two timesteps share a mesh exactly when this text is equal.
    virtual std::string getCurrentMeshFile() const { return getFileName(); }
    // Domains or regions are others than at that timestep, or made of other elements. Vertices may have moved without
    // it.
    virtual bool configurationChangedSince(int /*timestep*/) const { return false; }
    void notifyMeshChanged(const std::set<std::string>& domains); // forget cached topology
    virtual void notifyDataLoaded() {}                            // release transient buffers
    virtual void endDataStep() {}                                 // close idle files

    // A text setting of the run, empty when absent.
    virtual std::string getSetting(const std::string& /*name*/) const { return {}; }
    virtual bool isResObject(const std::string& path) const; // a region, surface, track, cloud or domain of this case

    // --- Domains and regions

    virtual const std::map<std::string, trovdi::DIDomainInfo>& getDomainInfoMap() const;
    virtual std::vector<std::string> getDomainNames() const;                  // the map's keys in the file's order
    virtual std::string getDomainSolverName(const std::string& domain) const; // "ZN1"; empty when unknown
    virtual const std::map<std::string, trovdi::DISubDomainInfo>& getSubDomainInfoMap() const;
    virtual const std::map<std::string, trovdi::DISubDomainGeometryInfo>& getSubDomainGeometryInfoMap() const;
    // These two hold the same keys.
    virtual const std::map<std::string, trovdi::DIBoundaryInfo>& getBoundaryInfoMap() const;
    virtual const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& getBoundaryGeometryInfoMap(bool refresh);
    // Empty with the preference "Disable Region Load".
    virtual const std::map<std::string, trovdi::DIPrimitiveInfo>& getPrimitiveInfoMap() const;
    virtual const std::map<std::string, trovdi::DICompositeInfo>& getCompositeInfoMap() const;
    virtual std::vector<trovdi::DIDomainInterfaceInfo> getPeriodicInfo() const { return {}; }

    // The whole mesh, in the solver's node and face order, every number in it checked.
    virtual trovdi::DIDomainGeometry getDomainGeometry(const std::string& domain, int timestep = -1);
    virtual bool canReadDomainsAtOnce() const { return false; } // getDomainGeometry, from several threads
    virtual trovdi::DIMeshSize getDomainMeshInfo(const std::string& domain) const;
    // Whether the vertices of a domain may lie elsewhere at another timestep, which takes no look at them.
    virtual bool hasMovingVertices(const std::string& /*domain*/) { return false; }
    // x y z of each vertex at the current timestep; none for a domain whose vertices can't have moved.
    virtual std::optional<std::vector<float>> readVertexCoordinates(const std::string& domain);
    // Made of the domain's mesh, and kept until that changes; null for an unknown domain.
    const trovdi::EdgeMap* getEdgeMap(const std::string& domain);
    virtual bool isTwoDimensional() const { return false; } // the vertices hold two copies of the plane
    virtual bool isSecondForceComponentZero(const std::string& /*domain*/) const { return false; }

    // --- Variables

    virtual const std::map<std::string, trovdi::DIVariableInfo>& getVariableInfoMap() const;
    virtual bool hasVariable(const std::string& name, const std::string& domain) const;
    // Bits: 1 vertex, 4 face, 8 element; 0 unknown.
    virtual int getVariableLocationFlags(const std::string& name) const;

    virtual trovdi::DIFieldData readVertexVariable(const std::string& name, const std::string& domain,
                                                   int timestep = -1);
    // By full face-set names (faceSetName(boundary, "TRI")): the faces of one type, through all face sets that the
    // boundary has in the domain.
    virtual trovdi::DISetValues readFaceVariable(const std::string& name, const std::string& domain, int timestep = -1);
    // By trovdi::getDIElementSetName.
    virtual trovdi::DISetValues readElementVariable(const std::string& name, const std::string& domain,
                                                    int timestep = -1);
    virtual trovdi::DIHybridData readHybridVariable(const std::string& name, const std::string& domain,
                                                    int timestep = -1);

    // "X", "Y", "Z", "Length", "Area" …: names that the engine fills itself; positions are fixed.
    static const std::vector<std::string>& getSystemVarNameList();
    // Names made of `baseName` for the flows that the file holds; empty when it has none of this type.
    virtual std::vector<std::string> getFlowVariableNames(trovdi::DIFlowType, const std::string& baseName) const;
    // True when a value on a boundary face stands for the whole face.
    virtual bool needsValuesPerUnitArea(const std::string& /*variable*/) const { return false; }

    // For element- and face-based results, whose values the engine scatters to vertices.
    virtual bool variableScatteringNeeded(const std::string& /*domain*/) const { return false; }
    // Of the boundaries that meet at a vertex the one with the highest number decides. Empty: its elements do.
    virtual std::map<std::string, int> getBoundaryTypePriorities() const { return {}; }
    // Rows of one vertex (from 1, or 0) per domain, columns in byte order of the domains' solver names.
    virtual std::vector<int> getSharedVertexTable() { return {}; }
    // The same where domains are too many for such a table.
    virtual trovdi::DIJoints getJoints() const { return {}; }
    virtual bool needsWallNormalRemoval(const std::string& /*domain*/) const { return false; }
    virtual std::vector<std::pair<std::string, std::string>> getConformalInterfacePairs() const { return {}; }

    // --- Phases, flows, frames of reference

    // Kinds as a bit set: 1 fluids (together the mixture), 2 solids, 4 particles. No domain: all, each name once.
    virtual std::vector<std::string> getPhases(int kind, const std::string& domain) const;
    virtual bool hasPhase(const std::string& domain, const std::string& phase) const;
    virtual bool isMultiphase(const std::string& domain) const;
    virtual bool isSolid(const std::string& domain) const; // nothing flows there
    virtual bool mayBeSolid(const std::string& domain) const { return isSolid(domain); }
    virtual std::string getPhaseType(const std::string& phase) const; // "FLUID", "SOLID", "PARTICLE"

    // One value per entry of the edge map, positive from the lower- to the higher-numbered vertex. With volume
    // fractions (one a vertex) it is the phase's share, taken at the upwind vertex.
    virtual FieldValues readEdgeFlow(trovdi::DIFlowType, const std::string& domain, const std::string& phase,
                                     const std::vector<float>& volumeFraction);
    // None when the file has no data for this face set. No phase: the mixture. coefficient: -1 ordinary data,
    // 1 … 2N+2 Fourier parts.
    virtual std::optional<trovdi::DIFlowData> readBoundaryFlow(trovdi::DIFlowType, const std::string& phase,
                                                               const std::string& domain, const trovdi::DIFaceSet&,
                                                               int coefficient);

    virtual trovdi::DIFrameMotion getFrameMotion(const std::string& /*domain*/) const { return {}; }

    virtual trovdi::DITransformInfo getDomainTransformInfo(const std::string& /*domain*/) { return {}; }
    // The domain's angle follows from the current time: a new timestep needs no read.
    virtual bool hasStateRotationAngle(const std::string& /*domain*/) const { return false; }
    virtual float getStateRotationAngle(const std::string& /*domain*/) const { return 0; } // radians

    // --- Turbomachinery and blade rows

    virtual const std::map<std::string, trovdi::DITurboComponentInfo>& getTurboComponentInfoMap() const;
    // Those candidates that touch the component's element sets.
    virtual std::vector<std::string> getTurboRegionDefinition(const std::string& domain, const std::string& component,
                                                              const std::vector<std::string>& candidates);
    virtual const std::map<std::string, trovdi::DITBRInfo>& getTBRInfoMap() const;
    virtual bool isTBRCase() const { return !getTBRInfoMap().empty(); }
    virtual bool isTBRDomain(const std::string& domain) const { return getTBRInfoMap().count(domain) > 0; }
    virtual trovdi::DITBRTimeInfo getTBRTimeInfo() const { return {}; }
    // Replaces the transient map by steps at these phases of the period.
    virtual void setTBRTimesteps(const std::vector<float>& /*phases*/) {}
    virtual bool hasPhaseValue() const { return false; }
    virtual float getCurrentPhase() const { return 0; }
    virtual float getMeshPhase() const { return 0; } // the phase at which the stored vertices stand

    // --- Results surfaces

    virtual const std::map<std::string, trovdi::DIResultsSurfaceInfo>& getSurfaceInfoMap() const;
    virtual trovdi::DISurfaceGeometry getSurfaceGeometry(const std::string& surface, int timestep = -1);
    virtual trovdi::DITransformInfo getSurfaceTransformation(const std::string& /*surface*/) { return {}; }
    virtual trovdi::DIFieldData getSurfaceVariable(const std::string& variable, const std::string& surface,
                                                   int timestep = -1);

    // --- Particle tracks and clouds

    virtual const std::map<std::string, trovdi::DIParticleTrackInfo>& getParticleTrackInfoMap() const;
    // Reads by the solver name of a track variable, or a record's coordinate name with 3 components. Nodes count from
    // 1: the scalar of node k stands at [k], its vector at [3k-2 … 3k]; entry 0 is unused.
    virtual std::vector<float> readParticleTrackVariable(const std::string& domain, const std::string& solverName,
                                                         int components);

    virtual const std::map<std::string, trovdi::DIParticleSetInfo>& getParticleSetInfoMap() const;
    // Both at the current timestep.
    virtual std::vector<float> getParticleSetCoordinates(const std::string& set); // x y z
    virtual trovdi::DIFieldData getParticleSetVariable(const std::string& set, const std::string& variable);

    // --- Texts of the run

    virtual const std::vector<std::string>& getExpressions() const; // lines; "name = value" defines an expression
    virtual const std::set<std::string>& getExpressionNames() const;
    virtual std::string getExpressionDefinition(const std::string& /*name*/) const { return {}; }
    virtual std::string getSurfaceGroupsZAQ() const { return {}; } // in the command language
    // Keyword and value pairs: CONFIGURATION, DOMAIN, BOUNDARY …, FLUIDS, SETTINGS, each closed by END.
    virtual std::vector<std::pair<std::string, std::string>> getDomainPhysics() const { return {}; }
    virtual std::vector<std::pair<std::string, std::string>> getBoundaryPhysics() const { return {}; }

    // --- Writing variables back. Values are in base units. A failed write leaves the old data.

    virtual bool canWriteFile(const std::string& /*path*/) const { return false; }
    virtual bool hasBackup(const std::string& prefix, const std::string& variable, const std::string& domain) const;
    // Puts the solver's data back and removes the backup.
    virtual void restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain);
    virtual void createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                              const std::vector<std::string>& expressions);
    // None without a backup.
    virtual std::vector<std::string> getBackupExpressions(const std::string& prefix, const std::string& variable,
                                                          const std::string& domain) const;
    virtual std::vector<int> getHybridVertexIndices(const std::string& /*domain*/) const { return {}; } // from 0
    virtual void writeVariableData(const std::string& variable, const std::string& domain,
                                   const std::vector<float>& values, int components);
    // One record for each of the file's own hybrid vertices.
    virtual void writeHybridVariableData(const std::string& variable, const std::string& domain,
                                         const std::vector<float>& values, int components);
    virtual void writeTextList(const std::string& path, const std::vector<std::string>& lines);

    // --- A running solver

    virtual void startSolutionMonitoring() {}
    virtual void stopSolutionMonitoring() {}
    // Takes one more results file of the run into the case; true only when it was complete and readable.
    virtual bool updateFromResultsFile(const std::string& /*path*/) { return false; }

    // --- For TROVDI, which owns the case

    virtual void addTimestep(const trovdi::DITransientInfo&);
    virtual void removeTimestep(int timestep);
    // The units in which the file is written, by quantity number; empty texts leave the file's own.
    virtual void setBaseUnitNames(const std::vector<std::string>& /*tenNames*/) {}
    virtual std::map<int, std::string> getFileUnits() const { return {}; }
    virtual bool hasLengthUnits() const { return true; } // false where the file calls its coordinates dimensionless
    virtual void systemBaseUnitsChanged() {}
    virtual void setLoadVarsFromNearestFullTimestep(bool) {}

  protected:
    void forgetEdges() { edgeMaps_.clear(); }

  private:
    std::map<std::string, std::unique_ptr<trovdi::EdgeMap>> edgeMaps_;
};

} // namespace yol
