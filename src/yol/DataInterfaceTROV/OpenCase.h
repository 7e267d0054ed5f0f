#pragma once

#include "yol/DataInterfaceBase/DITransientInfo.h"
#include "yol/DataInterfaceBase/FileUnits.h"
#include "yol/DataInterfaceBase/NameMap.h"
#include "yol/DataInterfaceTROV/CommandText.h"
#include "yol/DataInterfaceTROV/ResultsFile.h"
#include "yol/DataInterfaceTROV/RunInfo.h"
#include "yol/DataInterfaceTROV/Topology.h"
#include "yol/DataInterfaceTROV/VariableCatalogue.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

namespace yol {

// The files of a case and where each piece of it lies: its meshes, timesteps, domains and fields. All readers of this
// library work on it. Throws trovfile::Error and trovdi::DIFailure.
class OpenCase {
  public:
    // A file with a topology of its own: the results file, each configuration, a timestep after remeshing.
    struct Mesh {
        std::string path;
        Topology topology;
        CommandObject commandText;
        std::string configuration;
        std::set<int> timesteps;            // that stand on this mesh
        std::map<std::string, int> domains; // path and zone, from 1
    };
    struct Step {
        std::string file;
        int when = 0; // the time level of its data sets there
        size_t mesh = 0;
        std::string addedFrom = {}; // the further file that has told of it; empty for those of the run
        int addedAs = 0;            // its number, unless steps of the run that come later take it
    };
    struct Phase {
        std::string name;
        int kind = 1; // 1 fluid, 2 solid, 4 particles
    };
    // A domain as it is at some timestep.
    struct DomainPlace {
        const Mesh* mesh = nullptr;
        int number = 0; // of the zone, from 1

        const Topology::Zone& zone() const { return mesh->topology.zones[size_t(number) - 1]; }
    };
    struct Field {
        const ResultsFile* file = nullptr;
        const trovfile::DataSet* set = nullptr; // null: there is none
    };

    OpenCase(const std::string& path, bool lastConfigurationOnly, std::unique_ptr<UserNameGeneratorIF>);

    // --- Files

    const std::string& path() const { return path_; }
    const ResultsFile& mainFile() const { return file(path_); }
    const ResultsFile& file(const std::string& path) const; // opened at its first use
    bool hasFileChanged() const;                            // one of those that were opened, since then
    void closeIdleFiles();
    void forgetFile(const std::string& path); // it has changed

    // --- The run

    const RunInfo& run() const { return *run_; }
    bool hasConfigurations() const { return hasConfigurations_; }
    FileUnits& units() { return units_; }
    const FileUnits& units() const { return units_; }
    NameMap& names() { return names_; }
    const NameMap& names() const { return names_; }
    const std::vector<Phase>& phases() const { return phases_; }
    // Of these kinds (bits) in a domain, or in all for a place without one.
    std::vector<std::string> phaseNames(int kinds, const DomainPlace&) const;

    // --- Timesteps

    const std::map<int, trovdi::DITransientInfo>& timesteps() const { return timesteps_; }
    int finalTimestep() const; // -1 without results
    int currentTimestep() const { return currentTimestep_; }
    void setCurrentTimestep(int timestep) { currentTimestep_ = timestep; }
    // -1 is the current one; null for an unknown one.
    const Step* step(int timestep) const;
    // The final state of a further file, behind the others where this number is taken. A file that was added before is
    // taken anew.
    void addTimestep(const std::string& path, int number);
    // All steps of a results file that a running solver has written for this mesh; known ones are taken anew.
    void takeResults(const std::string& path);
    const ResultsFile& surfacesFile() const; // that lists the surfaces; a running solver may add some
    void removeTimestep(int timestep);
    // Replaces the run's own, for steps that are computed from one stored state. Added ones stay, behind the others
    // where their numbers are taken.
    void replaceTimesteps(std::map<int, trovdi::DITransientInfo>);

    // --- Meshes and domains

    const std::vector<std::unique_ptr<Mesh>>& meshes() const { return meshes_; }
    size_t meshOf(int timestep) const;
    const Mesh& currentMesh() const { return *meshes_[meshOf(currentTimestep_)]; }
    DomainPlace domain(const std::string& path, int timestep) const; // number 0 when there is none
    bool hasMovingVertices(const DomainPlace&) const;

    // --- Variables

    VariableCatalogue& variables() { return variables_; }
    const VariableCatalogue::Entry* variable(const std::string& userName) const; // also with a phase's name in front
    void setTakeFromNearestFullStep(bool take) { takeFromNearestFullStep_ = take; }
    // A data set of a step, or of the full step nearest in time where this step lacks it.
    Field field(const std::string& what, const std::string& where, int timestep) const;
    // That full step; none while the step has its own, or nothing may stand in for it.
    std::optional<int> findStandIn(const std::string& what, const std::string& where, int timestep) const;
    // What was stored last up to a timestep, for data that change now and then.
    Field latest(const std::string& what, const std::string& where, int timestep) const;

  private:
    void addMesh(const std::string& path, const std::string& configuration);
    void takeSteps(const std::string& path);
    // `mesh` is that of steps without a mesh of their own.
    void takeStep(const std::string& path, const RunInfo&, const RunInfo::Step&, size_t mesh, trovdi::DITransientInfo);
    void markFinalState();
    bool isInUse(const std::string& path) const; // by a timestep
    bool isInStepFiles(const Mesh&, const std::string& what) const;
    Field ownField(const std::string& what, const std::string& where, int timestep) const;

    std::string path_;
    std::string surfacesPath_; // empty: the file of the mesh
    mutable std::map<std::string, std::unique_ptr<ResultsFile>> files_;
    std::unique_ptr<RunInfo> run_;
    FileUnits units_;
    NameMap names_;
    std::vector<Phase> phases_;
    bool hasConfigurations_ = false;

    std::map<int, trovdi::DITransientInfo> timesteps_;
    std::map<int, Step> steps_;
    std::optional<Step> storedStep_; // behind all replaced timesteps
    int currentTimestep_ = -1;
    std::vector<std::unique_ptr<Mesh>> meshes_;

    VariableCatalogue variables_;
    bool takeFromNearestFullStep_ = false;
};

} // namespace yol
