/*
 * Builds the map from timestep numbers to files, time levels and meshes, and finds data sets
 * through it. The constructor takes the meshes and steps of the run; later calls add, remove or
 * replace steps. The two maps of timesteps, one for callers and one for locating data, have the
 * same keys and must change together. Steps refer to meshes by index, which holds because meshes
 * are only appended. A lookup goes from the timestep to its step, then to the step's file and, for
 * some data, on to the file of the mesh or to another step.
 */
#include "yol/DataInterfaceTROV/OpenCase.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/NameParseUtilities.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// A phase without a stored kind counts as fluid, and a file that names no phases gets a single
// fluid one, so the list is never empty.
std::vector<OpenCase::Phase> readPhases(const ResultsFile& file) {
    const std::vector<std::string> names = file.strings("R/PHASE/NAME");
    const std::vector<int> kinds = file.integers("R/PHASE/KIND");
    std::vector<OpenCase::Phase> phases;
    for (size_t i = 0; i < names.size(); ++i)
        phases.push_back({NameParseUtilities::makeLegalName(names[i]), i < kinds.size() ? kinds[i] : 1});
    if (phases.empty())
        phases.push_back({"Fluid", 1});
    return phases;
}

} // namespace

// If only the last configuration is wanted, its file takes the place of the given path and the
// case then looks like a plain run. Otherwise each configuration file contributes a mesh and its
// steps, in the order listed.
OpenCase::OpenCase(const std::string& path, bool lastConfigurationOnly, std::unique_ptr<UserNameGeneratorIF> generator)
    : path_(path), names_(std::move(generator)) {
    const RunInfo first(file(path));
    if (!first.configurationFiles.empty() && lastConfigurationOnly)
        path_ = first.configurationFiles.back();
    hasConfigurations_ = !first.configurationFiles.empty() && !lastConfigurationOnly;

    std::vector<std::string> files = {path_};
    if (hasConfigurations_)
        files = first.configurationFiles;
    // Run data, units and phases come from the last file. The units have to be set before any step
    // is taken, as takeStep converts crank angles with them.
    run_ = std::make_unique<RunInfo>(file(files.back()));
    units_.set(run_->units);
    phases_ = readPhases(file(files.back()));
    for (size_t i = 0; i < files.size(); ++i) {
        addMesh(files[i], hasConfigurations_ && i < first.configurationNames.size() ? first.configurationNames[i] : "");
        variables_.add(file(files[i]));
        takeSteps(files[i]);
    }
    variables_.updateUnits(units_);
    currentTimestep_ = finalTimestep();
}

// The entry is made before the file is opened. If opening throws, a null entry stays behind: the
// next call tries again, and loops over the files must test for null. Returned references hold
// until forgetFile drops the file.
const ResultsFile& OpenCase::file(const std::string& path) const {
    std::unique_ptr<ResultsFile>& file = files_[path];
    if (!file)
        file = std::make_unique<ResultsFile>(path);
    return *file;
}

bool OpenCase::hasFileChanged() const {
    return std::ranges::any_of(files_,
                               [](const auto& entry) { return entry.second && entry.second->file().hasChanged(); });
}

void OpenCase::closeIdleFiles() {
    for (const auto& [path, file] : files_)
        if (file)
            file->closeWhileIdle();
}

// Destroys the opened file, so references to it and Fields that point into it must not be used
// afterwards. The next call of file() opens it anew.
void OpenCase::forgetFile(const std::string& path) {
    files_.erase(path);
}

void OpenCase::addMesh(const std::string& path, const std::string& configuration) {
    auto mesh = std::make_unique<Mesh>();
    mesh->path = path;
    mesh->configuration = configuration;
    mesh->commandText = parseCommandText(file(path).strings("G/COMMANDS"));
    mesh->topology = Topology(file(path), mesh->commandText);
    for (const Topology::Zone& zone : mesh->topology.zones)
        names_.keep(zone.name);
    for (const Topology::Boundary& boundary : mesh->topology.boundaries)
        names_.keep(boundary.name);
    // Numbers start at 1 because 0 tells domain() that there is no such zone.
    for (size_t i = 0; i < mesh->topology.zones.size(); ++i)
        mesh->domains[names_.path(mesh->topology.zones[i].name, TROVDIImp::domainName)] = int(i + 1);
    meshes_.push_back(std::move(mesh));
}

// The steps of the file whose mesh was taken last. Configurations follow each other: steps that would not lie behind
// those of the configuration before are counted on from there.
void OpenCase::takeSteps(const std::string& path) {
    const RunInfo run(file(path));
    // If the steps so far end at 100 and this file starts at 1, the shift is 100 + 1 - 1 = 100 and
    // its steps become 101, 102 and so on. If it starts at 101 or later, its numbers stay.
    int shift = 0;
    if (!timesteps_.empty() && !run.steps.empty() && run.steps[0].number <= timesteps_.rbegin()->first)
        shift = timesteps_.rbegin()->first + 1 - run.steps[0].number;
    // Remembered before the loop, since takeStep may append meshes and the last one would then be
    // another.
    const size_t mesh = meshes_.size() - 1;
    for (const RunInfo::Step& step : run.steps) {
        trovdi::DITransientInfo info;
        info.timestep = step.number + shift;
        info.configurationName = step.configuration.empty() ? meshes_[mesh]->configuration : step.configuration;
        takeStep(path, run, step, mesh, info);
    }
    markFinalState();
}

void OpenCase::addTimestep(const std::string& path, int number) {
    // A file that was added before keeps its present number, whatever number is asked for. For a
    // new file, number 50 in a run of 1 to 50 becomes 51, while a free 70 stays 70.
    const auto before = std::ranges::find_if(steps_, [&](const auto& step) { return step.second.addedFrom == path; });
    if (before != steps_.end())
        number = before->first;
    else if (timesteps_.contains(number))
        number = timesteps_.rbegin()->first + 1;
    // Also drops the opened file and its variables if no other step uses them, so that what
    // follows reads the file afresh.
    removeTimestep(number);
    const RunInfo run(file(path));
    if (run.steps.empty())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, path + " holds no results.");
    trovdi::DITransientInfo info;
    info.isAdded = true;
    info.timestep = number;
    variables_.add(file(path));
    variables_.updateUnits(units_);
    takeStep(path, run, run.steps.back(), 0, info);
    // Must come after takeStep, which puts a fresh Step in this place and would wipe both values.
    steps_[number].addedFrom = path;
    steps_[number].addedAs = number;
    markFinalState();
}

void OpenCase::takeResults(const std::string& path) {
    // The file may have grown since it was opened, so the old view of it goes first.
    forgetFile(path);
    if (file(path).file().isRecovered())
        throw trovdi::DIFailure(trovdi::errorCode::notClosed, path + " is still being written.");
    const RunInfo run(file(path));
    if (run.steps.empty())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, path + " holds no results.");
    variables_.add(file(path));
    variables_.updateUnits(units_);
    // Numbers are taken without a shift, so a step that is already known is overwritten in place.
    // Steps without a mesh of their own stand on the first mesh.
    for (const RunInfo::Step& step : run.steps) {
        trovdi::DITransientInfo info;
        info.timestep = step.number;
        info.configurationName = step.configuration;
        takeStep(path, run, step, 0, info);
    }
    markFinalState();
    // Otherwise the file that listed the surfaces so far stays in charge.
    if (file(path).has("R/SURF/NAME"))
        surfacesPath_ = path;
}

const ResultsFile& OpenCase::surfacesFile() const {
    return file(surfacesPath_.empty() ? currentMesh().path : surfacesPath_);
}

void OpenCase::takeStep(const std::string& path, const RunInfo& run, const RunInfo::Step& source, size_t mesh,
                        trovdi::DITransientInfo info) {
    UnitDimensions angle;
    angle.setValue(UnitDimensions::ANGLE, 1);
    info.accumulatedTimestep = source.accumulated;
    info.time = source.time;
    info.isFull = source.isFull;
    if (run.hasCrankAngles)
        info.crankAngle = units_.toBase(angle)(source.crankAngle);
    info.fileName = source.file.empty() ? path : source.file;
    info.hasMeshChange = source.hasOwnMesh;

    // Keeps the number the step has in its own file. It differs from the timestep where steps were
    // shifted or added: with a shift of 100, timestep 101 is still looked up at level 1.
    Step step{info.fileName, source.number, mesh};
    if (source.hasOwnMesh) {
        const auto known =
            std::find_if(meshes_.begin(), meshes_.end(), [&](const auto& mesh) { return mesh->path == info.fileName; });
        // For an unknown file this is the index one past the end, which is just where addMesh then
        // puts the new mesh. Several steps on one remeshed file share its mesh.
        step.mesh = size_t(known - meshes_.begin());
        if (known == meshes_.end())
            addMesh(info.fileName, info.configurationName);
    }
    meshes_[step.mesh]->timesteps.insert(info.timestep);
    steps_[info.timestep] = step;
    timesteps_[info.timestep] = info;
}

// Prefers the marked step, so an added one with a higher number does not count as the end of the
// run.
int OpenCase::finalTimestep() const {
    for (const auto& [number, info] : timesteps_)
        if (info.isFinalState)
            return number;
    return timesteps_.empty() ? -1 : timesteps_.rbegin()->first;
}

// The last state of the run itself, whatever was added.
void OpenCase::markFinalState() {
    if (storedStep_) // the steps that took its place say it themselves
        return;
    trovdi::DITransientInfo* last = nullptr;
    for (auto& [number, info] : timesteps_) {
        info.isFinalState = false;
        // With run steps 1 to 3 and an added step 4, the mark goes to 3. If all steps are added,
        // the first of them keeps it.
        if (!last || !info.isAdded)
            last = &info;
    }
    if (last)
        last->isFinalState = true;
}

void OpenCase::removeTimestep(int timestep) {
    timesteps_.erase(timestep);
    // Taken out but kept, as its origin is needed below, while isInUse must see only the steps
    // that remain.
    const auto removed = steps_.extract(timestep);
    for (const auto& mesh : meshes_)
        mesh->timesteps.erase(timestep);
    markFinalState();
    // Only files of added steps are let go; steps of the run have an empty origin. A file still
    // serving another step stays open with its variables.
    if (const std::string path = removed ? removed.mapped().addedFrom : ""; !path.empty() && !isInUse(path)) {
        variables_.remove(path);
        variables_.updateUnits(units_);
        forgetFile(path);
    }
}

// A step can depend on a file in three ways: it was added from it, has its data there, or stands
// on its mesh.
bool OpenCase::isInUse(const std::string& path) const {
    return std::ranges::any_of(steps_, [&](const auto& entry) {
        const Step& step = entry.second;
        return step.addedFrom == path || step.file == path || meshes_[step.mesh]->path == path;
    });
}

void OpenCase::replaceTimesteps(std::map<int, trovdi::DITransientInfo> timesteps) {
    if (steps_.empty() || timesteps.empty())
        return;
    // Set at the first replacement only. Later on the steps are themselves copies of this state,
    // and markFinalState no longer chooses one.
    if (!storedStep_)
        storedStep_ = steps_.at(finalTimestep());
    // Set aside with their infos before both maps are emptied.
    std::vector<std::pair<Step, trovdi::DITransientInfo>> added;
    for (const auto& [number, step] : steps_)
        if (!step.addedFrom.empty())
            added.emplace_back(step, timesteps_.at(number));
    steps_.clear();
    for (const auto& mesh : meshes_)
        mesh->timesteps.clear();
    // Each new timestep leads to the same file, time level and mesh; they differ only in the info
    // that the caller gave.
    for (auto& [number, info] : timesteps) {
        info.fileName = storedStep_->file;
        steps_[number] = *storedStep_;
        meshes_[storedStep_->mesh]->timesteps.insert(number);
    }
    timesteps_ = std::move(timesteps);
    for (auto& [step, info] : added) {
        // Starts from the number first given, not the present one. A step added as 5 moves to 10
        // when the new steps are 0 to 9, and returns to 5 when a later replacement has only 0 to
        // 3.
        info.timestep = timesteps_.contains(step.addedAs) ? timesteps_.rbegin()->first + 1 : step.addedAs;
        meshes_[step.mesh]->timesteps.insert(info.timestep);
        steps_[info.timestep] = step;
        timesteps_[info.timestep] = info;
    }
    // The current timestep may have vanished with the old ones.
    if (!step(-1))
        currentTimestep_ = finalTimestep();
}

const OpenCase::Step* OpenCase::step(int timestep) const {
    const auto found = steps_.find(timestep == -1 ? currentTimestep_ : timestep);
    return found == steps_.end() ? nullptr : &found->second;
}

size_t OpenCase::meshOf(int timestep) const {
    const Step* found = step(timestep);
    // An unknown timestep, or a case without results, falls back to the mesh appended last, so
    // there is still a topology to show.
    return found ? found->mesh : meshes_.size() - 1;
}

std::vector<std::string> OpenCase::phaseNames(int kinds, const DomainPlace& place) const {
    const std::vector<int> everyPhase;
    const std::vector<int>& numbers = place.number ? place.zone().phases : everyPhase;
    std::vector<std::string> names;
    // Kinds are bits: 3 asks for fluids and solids, so a particle phase of kind 4 gives 4 & 3 = 0
    // and is left out. The zone lists its phases from 1, and an empty list lets all of them
    // through.
    for (size_t i = 0; i < phases_.size(); ++i)
        if ((phases_[i].kind & kinds) &&
            (numbers.empty() || std::find(numbers.begin(), numbers.end(), int(i + 1)) != numbers.end()))
            names.push_back(phases_[i].name);
    return names;
}

OpenCase::DomainPlace OpenCase::domain(const std::string& path, int timestep) const {
    const Mesh& mesh = *meshes_[meshOf(timestep)];
    const auto found = mesh.domains.find(path);
    // The mesh is set even when the domain is unknown. Check the number before calling zone(),
    // which subtracts 1 from it and would index far out of range for 0.
    return {&mesh, found == mesh.domains.end() ? 0 : found->second};
}

// Looks into the last timestep alone: a run has thousands of step files.
bool OpenCase::isInStepFiles(const Mesh& mesh, const std::string& what) const {
    if (mesh.timesteps.empty())
        return false;
    const Step& last = steps_.at(*mesh.timesteps.rbegin());
    // Steps stored in the mesh's own file don't count, as the fallback in latest() searches that
    // file anyway.
    return last.file != mesh.path && !file(last.file).file().sets(what).empty();
}

bool OpenCase::hasMovingVertices(const DomainPlace& place) const {
    // A single set of coordinates in the mesh file is just the mesh at rest; a second one means
    // that it moves.
    return isInStepFiles(*place.mesh, "G/CRDVX") ||
           file(place.mesh->path).file().sets("G/CRDVX", zoneTag(place.number, "VX")).size() > 1;
}

OpenCase::Field OpenCase::latest(const std::string& what, const std::string& where, int timestep) const {
    const Mesh& mesh = *meshes_[meshOf(timestep)];
    const Step* now = step(timestep);
    if (now && isInStepFiles(mesh, what))
        for (auto at = steps_.upper_bound(timestep == -1 ? currentTimestep_ : timestep); at != steps_.begin();) {
            const Step& earlier = (--at)->second;
            const ResultsFile& source = file(earlier.file);
            const trovfile::DataSet* set = source.file().latest(what, where, earlier.when);
            // Coming from a step on another mesh, the data would not fit this one's numbering, so
            // the search goes on.
            if (set && meshes_[earlier.mesh].get() == &mesh)
                return {&source, set};
        }
    const ResultsFile& source = file(mesh.path);
    // Without a step there is no upper limit, and the last set stored in the file of the mesh will
    // do.
    const trovfile::DataSet* set = source.file().latest(what, where, now ? now->when : INT_MAX);
    return {&source, set};
}

const VariableCatalogue::Entry* OpenCase::variable(const std::string& userName) const {
    // The full name goes first, so a variable whose own name has a dot is found as it stands.
    if (const VariableCatalogue::Entry* entry = variables_.find(userName))
        return entry;
    const size_t dot = userName.find('.');
    const bool hasPhase = std::any_of(phases_.begin(), phases_.end(),
                                      [&](const Phase& phase) { return phase.name == userName.substr(0, dot); });
    // "Water.Pressure" is looked up as "Pressure" if there is a phase Water. Without a dot the
    // comparison above used the whole name, so the dot has to be tested as well.
    return dot != std::string::npos && hasPhase ? variables_.find(userName.substr(dot + 1)) : nullptr;
}

// In the file of the step, or with the mesh; further files that the user added have nothing there.
OpenCase::Field OpenCase::ownField(const std::string& what, const std::string& where, int timestep) const {
    const Step* own = step(timestep);
    if (!own)
        return {};
    const std::string& meshFile = meshes_[own->mesh]->path;
    const ResultsFile& source = file(own->file);
    const trovfile::DataSet* set = source.file().find(what, where, own->when);
    // Returns the step's file even with a null set where there is no other place to look.
    if (set || own->file == meshFile || timesteps_.at(timestep == -1 ? currentTimestep_ : timestep).isAdded)
        return {&source, set};
    return {&file(meshFile), file(meshFile).file().find(what, where, own->when)};
}

std::optional<int> OpenCase::findStandIn(const std::string& what, const std::string& where, int timestep) const {
    const Step* wanted = step(timestep);
    if (!wanted || !takeFromNearestFullStep_ || ownField(what, where, timestep).set)
        return std::nullopt;
    const double time = timesteps_.at(timestep == -1 ? currentTimestep_ : timestep).time;
    const trovdi::DITransientInfo* nearest = nullptr;
    // Steps on other meshes are passed over, as their values belong to other vertices and
    // elements. For time 0.2, a full step at 0.1 wins over one at 0.4; at equal distance the lower
    // number wins.
    for (const auto& [other, info] : timesteps_)
        if (info.isFull && steps_.at(other).mesh == wanted->mesh &&
            (!nearest || std::abs(info.time - time) < std::abs(nearest->time - time)))
            nearest = &info;
    return nearest && ownField(what, where, nearest->timestep).set ? std::optional(nearest->timestep) : std::nullopt;
}

OpenCase::Field OpenCase::field(const std::string& what, const std::string& where, int timestep) const {
    return ownField(what, where, findStandIn(what, where, timestep).value_or(timestep));
}

} // namespace yol
