/*
 * Answers the questions of the base class TROVDIImp about one results case, mostly by handing them
 * to an OpenCase and to readers and writers built on it. The constructor opens the case and runs
 * describeMesh, which has to run again when the current mesh changes, because regions_ and parts_
 * belong to one mesh. Work that must succeed runs in withFailures and throws DIFailure; optional
 * results go through guardOptional, which warns and carries on without them. Passed to OpenCase,
 * the timestep -1 means the current one, whereas setCurrentTimestep and openTimestep take it as
 * the final state. TROV5Module recognises files and creates the object.
 */
#include "yol/DataInterfaceTROV/TROVDIImp5.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataHandling/SetNames.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/warnOfStandIn.h"
#include "yol/DataInterfaceTROV/FieldReader.h"
#include "yol/DataInterfaceTROV/FlowReader.h"
#include "yol/DataInterfaceTROV/MeshReader.h"
#include "yol/DataInterfaceTROV/MotionReader.h"
#include "yol/DataInterfaceTROV/OpenCase.h"
#include "yol/DataInterfaceTROV/ParticleReader.h"
#include "yol/DataInterfaceTROV/PhysicsListing.h"
#include "yol/DataInterfaceTROV/RegionRecords.h"
#include "yol/DataInterfaceTROV/SurfaceReader.h"
#include "yol/DataInterfaceTROV/TurboReader.h"
#include "yol/DataInterfaceTROV/VariableWriter.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <fstream>
#include <new>
#include <utility>

namespace yol {

namespace {

using trovdi::DIFailure;
using trovdi::errorCode::notFound;
// Used for a file::error and for a list of hybrid values that has the wrong length.
constexpr int writeFailed = 11;

// Runs the work and gives every failure the one type that callers of this library know.
template <class F>
auto withFailures(F work) {
    try {
        // Returning the call also works when the work gives nothing, so one template serves
        // readers and writers alike. Exceptions of types not caught below pass through unchanged.
        return work();
    } catch (const trovfile::Error& error) {
        throw DIFailure(error.code, error.what());
    } catch (const file::error& error) {
        throw DIFailure(writeFailed, error.getMessage(), error.getPlace());
    } catch (const std::bad_alloc&) {
        // Shares its code with the file library's own report of a lack of memory, so that callers
        // need to know just one.
        throw DIFailure(trovfile::Error::outOfMemory, "Not enough memory.");
    }
}

} // namespace

// The preferences are read once, here; a later change of them has no effect on a case that is
// already open.
TROVDIImp5::TROVDIImp5(DIOpenOptions options)
    : caseName_(options.caseName), withMeshRegions_(!Preferences::instance()->getBoolValue("Disable Region Load")),
      splitsDomains_(!Preferences::instance()->getBoolValue("Disable Autosplit Multicomponent Domains")),
      withTracks_(!(options.disabled & trovdi::DIDisableLoadFlags::particleTracks)) {
    withFailures([&] {
        open_ = std::make_unique<OpenCase>(options.file, options.lastConfigurationOnly, std::move(options.generator));
        // A caller that wants just the catalogue may open a file without a mesh.
        if (open_->currentMesh().topology.zones.empty() && !options.onlyCatalogue)
            throw DIFailure(trovdi::errorCode::noMesh, "The file contains no mesh.");
        open_->setTakeFromNearestFullStep(options.takeVariablesFromNearestFullTimestep);
        // Needs open_ with its current mesh, so it comes last.
        describeMesh();
    });
}

TROVDIImp5::~TROVDIImp5() = default;

// What a case holds beside its mesh and fields. Each part is read at its first use; one that is damaged counts as
// missing, so that the rest of the results can be used, and the user is told.
struct TROVDIImp5::Parts {
    template <class T>
    struct Part {
        // Stays null when the reading failed; the methods that use a part have to provide for
        // that.
        std::unique_ptr<T> value;
        bool wasRead = false;

        template <class Make>
        const T* get(const TROVDIImp5& imp, Make make) {
            // The mark is set before the work starts. A part whose reading throws is therefore not
            // tried again at each call, and get goes on returning null until describeMesh makes
            // new Parts.
            if (!std::exchange(wasRead, true))
                imp.guardOptional([&] { value = std::make_unique<T>(make()); });
            return value.get();
        }
    };

    explicit Parts(const TROVDIImp5& imp) : imp(imp) {}

    const ExpressionList* expressions() {
        return expressions_.get(imp, [&] { return ExpressionList(*imp.open_); });
    }
    const std::map<std::string, trovdi::DITurboComponentInfo>* turboComponents() {
        return turboComponents_.get(imp, [&] {
            // Turbo components are read with the help of the expressions, which this call loads if
            // need be. Without them the result is an empty map, not null, so callers see a file
            // that has no components.
            const ExpressionList* list = expressions();
            std::map<std::string, trovdi::DITurboComponentInfo> components;
            if (list)
                components = readTurboComponents(*imp.open_, *list);
            if (!imp.splitsDomains_)
                joinSplitDomains(components);
            return components;
        });
    }
    const std::map<std::string, trovdi::DITBRInfo>* bladeRows() {
        return bladeRows_.get(imp, [&] { return readBladeRows(*imp.open_); });
    }
    const BladeRowTimes* bladeRowTimes() {
        return bladeRowTimes_.get(imp, [&] { return BladeRowTimes(*imp.open_); });
    }
    const SurfaceReader* surfaces() {
        return surfaces_.get(imp, [&] { return SurfaceReader(*imp.open_); });
    }
    const ParticleReader* particles() {
        return particles_.get(imp, [&] { return ParticleReader(*imp.open_, imp.withTracks_); });
    }

  private:
    // The owner, which replaces its Parts in describeMesh. Pointers handed out by the methods
    // above end there too, so fetch them anew for each use and don't store them.
    const TROVDIImp5& imp;
    Part<ExpressionList> expressions_;
    Part<std::map<std::string, trovdi::DITurboComponentInfo>> turboComponents_;
    Part<std::map<std::string, trovdi::DITBRInfo>> bladeRows_;
    Part<BladeRowTimes> bladeRowTimes_;
    Part<SurfaceReader> surfaces_;
    Part<ParticleReader> particles_;
};

// Rebuilds what depends on the current mesh. New Parts drop what was read for the old mesh and
// give a part that failed another chance. References that callers hold to the region maps or to
// optional parts are no longer valid afterwards.
void TROVDIImp5::describeMesh() {
    regions_ = std::make_unique<RegionRecords>(*open_, withMeshRegions_);
    parts_ = std::make_unique<Parts>(*this);
    // Remembers which mesh the regions belong to; setCurrentTimestep compares with it to decide
    // whether they must be rebuilt.
    regionsMesh_ = open_->meshOf(-1);
    forgetEdges();
}

void TROVDIImp5::guardOptional(const std::function<void()>& work) const {
    try {
        // The translation to DIFailure lets one handler cover file, writing and memory errors.
        // When the work fails, variables that it would have assigned keep their earlier values, so
        // callers set a sensible default beforehand.
        withFailures(work);
    } catch (const DIFailure& failure) {
        // The set keeps the messages already shown. The same failure met again, perhaps at every
        // timestep of an animation, is swallowed silently.
        if (warnings_.insert(failure.getMessage()).second)
            ErrorReporter::instance().reportError(
                {UserMsg("Some of the results in '%1' can't be read and are left out:\n%2")
                     .arg(getFileName())
                     .arg(failure.getText()),
                 errorType::warning, failure.getPlace()});
    }
}

// --- The case and its timesteps

std::string TROVDIImp5::getFileName() const {
    return open_->path();
}
int TROVDIImp5::getFileVersion() const {
    return open_->run().version;
}
std::string TROVDIImp5::getReleaseText() const {
    return open_->run().releaseText;
}

bool TROVDIImp5::isFileTurbo() const {
    return open_->run().settings.flag("Turbo");
}
bool TROVDIImp5::hasMultiConfigurations() const {
    return open_->hasConfigurations();
}
std::string TROVDIImp5::getSetting(const std::string& name) const {
    return open_->run().settings.text(name);
}

trovdi::DIInterfaceType TROVDIImp5::getInterfaceType() const {
    // The setting is compared as text, so a file without it counts as trov5. The answer drelin
    // also turns on variableScatteringNeeded and the boundary priorities.
    return getSetting("Results Kind") == "5" ? trovdi::DIInterfaceType::drelin : trovdi::DIInterfaceType::trov5;
}

const std::map<int, trovdi::DITransientInfo>& TROVDIImp5::getTransientInfoMap() const {
    return open_->timesteps();
}
int TROVDIImp5::getCurrentTimestep() const {
    return open_->currentTimestep();
}
int TROVDIImp5::getTimestepOfFinalState() const {
    return open_->finalTimestep();
}

bool TROVDIImp5::isTransientCase() const {
    // A single timestep isn't transient whatever the run type says, unless the case is monitored.
    // Several timesteps are transient also when the file doesn't tell its run type, since the text
    // is then empty.
    return isMonitored_ || (open_->timesteps().size() > 1 && getSetting("Run Type") != "Steady State");
}

bool TROVDIImp5::setCurrentTimestep(int timestep) {
    // From here on -1 can only mean that there is no final timestep either; the next test lets it
    // pass, as it does noTimestep.
    if (timestep == -1)
        timestep = open_->finalTimestep();
    // An unknown timestep is refused before anything has changed, so the current one stays in
    // force.
    if (timestep != noTimestep && timestep != -1 && !open_->step(timestep))
        return false;
    open_->setCurrentTimestep(timestep);
    // Compared after the switch, because -1 now refers to the new timestep. With the same mesh the
    // regions and the parts read so far stay, and just the regions' timesteps are renewed; another
    // mesh means building everything again.
    if (open_->meshOf(-1) != regionsMesh_)
        describeMesh();
    else
        regions_->updateOwnTimesteps(*open_);
    return true;
}

void TROVDIImp5::openTimestep(int timestep) {
    // Asks for the file of the timestep and drops the answer; the point is that a file which can't
    // be opened fails here, as a DIFailure. An unknown timestep does nothing.
    if (const OpenCase::Step* step = open_->step(timestep == -1 ? open_->finalTimestep() : timestep))
        withFailures([&] { open_->file(step->file); });
}

std::string TROVDIImp5::getCurrentMeshFile() const {
    return open_->currentMesh().path;
}

bool TROVDIImp5::hasFileChanged() const {
    return open_->hasFileChanged();
}

bool TROVDIImp5::configurationChangedSince(int timestep) const {
    // With nothing to compare, the careful answer is that it has changed.
    if (!open_->step(timestep))
        return true;
    const OpenCase::Mesh &before = *open_->meshes()[open_->meshOf(timestep)], &now = open_->currentMesh();
    // Timesteps that share a mesh need no look into the files. Two different meshes still count as
    // the same configuration if their elements agree.
    bool isSame = &before == &now;
    // If the comparison fails, isSame stays false: the user is warned and the configuration counts
    // as changed.
    if (!isSame)
        guardOptional(
            [&] { isSame = haveSameElements(open_->file(before.path).file(), open_->file(now.path).file()); });
    return !isSame;
}

void TROVDIImp5::endDataStep() {
    open_->closeIdleFiles();
}

void TROVDIImp5::addTimestep(const trovdi::DITransientInfo& info) {
    withFailures([&] { open_->addTimestep(info.fileName, info.timestep); });
}

void TROVDIImp5::removeTimestep(int timestep) {
    const auto known = open_->timesteps().find(timestep);
    // Timesteps that came with the case can't be removed, just those marked as added. Both an
    // unknown and an original one end in the same failure.
    if (known == open_->timesteps().end() || !known->second.isAdded)
        throw DIFailure(notFound, "Timestep " + std::to_string(timestep) + " has not been added.");
    open_->removeTimestep(timestep);
}

void TROVDIImp5::setLoadVarsFromNearestFullTimestep(bool take) {
    open_->setTakeFromNearestFullStep(take);
}

// --- Units

void TROVDIImp5::setBaseUnitNames(const std::vector<std::string>& tenNames) {
    // The new units must be in place before the catalogue and the interfaces are brought up to
    // date with them.
    open_->units().set(tenNames);
    systemBaseUnitsChanged();
}

std::map<int, std::string> TROVDIImp5::getFileUnits() const {
    std::map<int, std::string> units;
    for (const std::string& name : open_->units().names())
        units.emplace(int(units.size()), name);
    return units;
}

void TROVDIImp5::systemBaseUnitsChanged() {
    // Also to be called when units change by another way than setBaseUnitNames: the catalogue and
    // the interfaces would otherwise go on with the earlier ones.
    open_->variables().updateUnits(open_->units());
    regions_->readInterfaces(*open_);
}

// --- Domains and regions

const std::map<std::string, trovdi::DIDomainInfo>& TROVDIImp5::getDomainInfoMap() const {
    return regions_->domains;
}

std::vector<std::string> TROVDIImp5::getDomainNames() const {
    // Follows the order of the zones in the mesh, whereas getDomainInfoMap is sorted by name.
    std::vector<std::string> names;
    for (const Topology::Zone& zone : open_->currentMesh().topology.zones)
        names.push_back(open_->names().path(zone.name, domainName));
    return names;
}

const std::map<std::string, trovdi::DISubDomainInfo>& TROVDIImp5::getSubDomainInfoMap() const {
    return regions_->subdomains;
}
const std::map<std::string, trovdi::DISubDomainGeometryInfo>& TROVDIImp5::getSubDomainGeometryInfoMap() const {
    return regions_->subdomainGeometries;
}
const std::map<std::string, trovdi::DIBoundaryInfo>& TROVDIImp5::getBoundaryInfoMap() const {
    return regions_->boundaries;
}
// The argument has no effect here; the geometries are those that describeMesh has prepared.
const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& TROVDIImp5::getBoundaryGeometryInfoMap(bool) {
    return regions_->boundaryGeometries;
}
const std::map<std::string, trovdi::DIPrimitiveInfo>& TROVDIImp5::getPrimitiveInfoMap() const {
    return regions_->primitives;
}
const std::map<std::string, trovdi::DICompositeInfo>& TROVDIImp5::getCompositeInfoMap() const {
    return regions_->composites;
}

std::vector<trovdi::DIDomainInterfaceInfo> TROVDIImp5::getPeriodicInfo() const {
    return regions_->interfaces;
}

trovdi::DIDomainGeometry TROVDIImp5::getDomainGeometry(const std::string& domain, int timestep) {
    return withFailures([&] {
        // The place is looked up for the given timestep, since a domain may have another zone
        // number, or none, in another mesh. Zones count from 1, so the number 0 means that the
        // domain isn't there.
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        if (!place.number)
            throw DIFailure(notFound, "There is no domain " + domain + " at this timestep.");
        trovdi::DIDomainGeometry mesh = readMesh(*open_, place, timestep);
        mesh.name = domain;
        return mesh;
    });
}

trovdi::DIMeshSize TROVDIImp5::getDomainMeshInfo(const std::string& domain) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    if (!place.number)
        throw DIFailure(notFound, "There is no domain " + domain + ".");
    trovdi::DIMeshSize size{place.zone().vertices, place.zone().elements, {}};
    // Element sets are numbered from 1: three sizes give the set {1, 2, 3}.
    for (size_t set = 1; set <= place.zone().elementSetSizes.size(); ++set)
        size.elementSets.insert(int(set));
    return size;
}

bool TROVDIImp5::hasMovingVertices(const std::string& domain) {
    return withFailures([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        const auto row = getTBRInfoMap().find(domain);
        // A blade row may tell of a displacement although the mesh itself stands still; its
        // vertices count as moving all the same.
        const bool isVibrating =
            row != getTBRInfoMap().end() && row->second.variables.contains("Total Mesh Displacement");
        // Three reasons, any of which is enough: a displacement of the blade row, more than one
        // mesh in the case, or vertices that OpenCase finds moving in this domain. An unknown
        // domain gives false without a look at them.
        return place.number && (isVibrating || open_->meshes().size() > 1 || open_->hasMovingVertices(place));
    });
}

std::optional<std::vector<float>> TROVDIImp5::readVertexCoordinates(const std::string& domain) {
    // No value means that there are no new coordinates to take, either because the vertices stand
    // still or because the domain is unknown.
    if (!hasMovingVertices(domain))
        return std::nullopt;
    return withFailures([&] { return readVertices(*open_, open_->domain(domain, -1), -1); });
}

// --- Variables

const std::map<std::string, trovdi::DIVariableInfo>& TROVDIImp5::getVariableInfoMap() const {
    return open_->variables().infos();
}

int TROVDIImp5::getVariableLocationFlags(const std::string& name) const {
    const VariableCatalogue::Entry* variable = open_->variable(name);
    return variable ? variable->locations : 0;
}

bool TROVDIImp5::hasVariable(const std::string& name, const std::string& domain) const {
    const VariableCatalogue::Entry* variable = open_->variable(name);
    // An empty domain asks whether the variable exists at all.
    if (!variable || domain.empty())
        return variable;
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    if (!place.number)
        return false;
    // Where the catalogue lists the zones of a variable, that list decides and the data sets
    // aren't searched.
    if (variable->zones)
        return variable->zones->count(place.number) > 0;
    if (variable->isRebuilt)
        return true;
    // Otherwise one data set of the variable anywhere in the zone is enough: on the zone itself or
    // on a part of it, such as "ZN2/VX". The slash in the comparison matters, as "ZN2" would else
    // also match "ZN21/VX".
    const std::string zone = zoneTag(place.number);
    const ResultsFile& file = open_->file(place.mesh->path);
    for (const trovfile::DataSet& field : file.file().sets(variable->field()))
        if (const std::string& where = file.file().name(field.where); where == zone || where.starts_with(zone + "/"))
            return true;
    return false;
}

// How far the vertices have moved is seen from the mesh, so another timestep tells what this one leaves out.
static bool isToldByMesh(const std::string& name, const OpenCase& open, const OpenCase::DomainPlace& place) {
    return name == "Total Mesh Displacement" && open.hasMovingVertices(place);
}

static void addWay(FieldValues& displacement, const OpenCase& open, const OpenCase::DomainPlace& place, int from,
                   int to) {
    // Corrects a displacement taken from timestep `from` by the way the vertices went until `to`.
    // If it was 0.5 there and a coordinate has gone from 1.0 to 1.25 since, the result is 0.75.
    // Displacement and coordinates must have the same layout, three numbers for each vertex, and
    // both timesteps the same vertices.
    const std::vector<float> before = readVertices(open, place, from), after = readVertices(open, place, to);
    for (size_t i = 0; i < displacement.size() && i < after.size(); ++i)
        displacement[i] += after[i] - before[i];
}

// Once for each variable: an animation shows many such timesteps.
void TROVDIImp5::tellOfStandIn(const std::string& name, const std::string& where, int timestep) const {
    // The variable must exist, as it is used without a test; the callers have checked that before.
    const std::optional<int> other = open_->findStandIn(open_->variable(name)->field(), where, timestep);
    // The prefix keeps these entries apart from the failure messages that guardOptional puts into
    // the same set.
    if (other && warnings_.insert("stand-in for " + name).second)
        warnOfStandIn(*this, name, timestep, *other);
}

trovdi::DIFieldData TROVDIImp5::readVertexVariable(const std::string& name, const std::string& domain, int timestep) {
    return withFailures([&] {
        const VariableCatalogue::Entry* variable = open_->variable(name);
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        // Variables made of Fourier coefficients are left to the engine's generators.
        if (!variable || !place.number || variable->isRebuilt)
            throw DIFailure(notFound, "There are no values of " + name + " in the file.");
        trovdi::DIFieldData read;
        read.components = variable->components;
        // May hold the values of another timestep if this one lacks them; the lines below find
        // that out and deal with it.
        read.values =
            readField(*open_, *variable, zoneTag(place.number, "VX"), size_t(place.zone().vertices), timestep);
        // For most variables the user is told about the other timestep. A displacement that the
        // mesh can make up for is corrected instead, so it needs no warning.
        if (!isToldByMesh(name, *open_, place))
            tellOfStandIn(name, zoneTag(place.number, "VX"), timestep);
        else if (const auto other = open_->findStandIn(variable->field(), zoneTag(place.number, "VX"), timestep))
            addWay(read.values, *open_, place, *other, timestep);
        read.undefined = read.values.empty();
        // Callers get one undefined value in place of an empty list, and the flag to tell the two
        // cases apart.
        if (read.undefined)
            read.values = {trovdi::undefined};
        return read;
    });
}

std::vector<std::string> TROVDIImp5::getPhases(int kind, const std::string& domain) const {
    return open_->phaseNames(kind, open_->domain(domain, -1));
}

// A file need not name the material of a solid.
bool TROVDIImp5::isSolid(const std::string& domain) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    // The mesh's own mark is enough; where it isn't set, or the domain is unknown, the base class
    // decides.
    return (place.number && place.zone().isSolid()) || TROVDIImp::isSolid(domain);
}

// --- Element and face values

namespace {

// Bits of an entry's `locations`, the number that getVariableLocationFlags hands out. A variable
// may have both.
constexpr int faceBit = 4, elementBit = 8;

// As the file has it on boundary faces. What stands for a whole face has units with an area.
VariableCatalogue::Entry asOnFaces(VariableCatalogue::Entry variable) {
    constexpr int length = UnitDimensions::LENGTH;
    // Works on a copy, so the catalogue keeps its units. A length exponent of -1, as for a stress,
    // becomes 1, as for a force.
    if (variable.isFaceTotal)
        variable.dimensions.setValue(length, variable.dimensions.getValue(length) + 2);
    return variable;
}

// Of a face set that the file may have no values for.
struct ValuedFaces {
    std::vector<size_t> sizes; // vertices of each face
    FieldValues values;
};

// A boundary may consist of several face sets, and each of them of triangles and quadrilaterals.
void addFaces(const std::string& boundary, const std::vector<ValuedFaces>& parts, trovdi::DISetValues& read) {
    // If no face set of the boundary has values, it gets no entry at all, rather than one full of
    // undefined values.
    if (std::ranges::all_of(parts, [](const ValuedFaces& part) { return part.values.empty(); }))
        return;
    const auto components = size_t(read.components);
    for (const auto& [sizes, values] : parts) {
        FieldValues* ofType = nullptr;
        for (size_t i = 0; i < sizes.size(); ++i) {
            // The set is looked up again just where the number of vertices changes. Sizes 3, 3, 4
            // put two faces into the set of triangles and the third into that of quadrilaterals.
            // Later face sets append to the same two sets.
            if (i == 0 || sizes[i] != sizes[i - 1])
                ofType = &read.sets[faceSetName(boundary, faceTypeName(sizes[i]))];
            // A face set without values still takes its room, so that the values stay in step with
            // the faces of the boundary. With two triangles that have values and three from a set
            // without, the list for one component is two numbers and three undefined ones.
            for (size_t c = 0; c < components; ++c)
                ofType->push_back(values.empty() ? trovdi::undefined : values[i * components + c]);
        }
    }
}

} // namespace

trovdi::DISetValues TROVDIImp5::readFaceVariable(const std::string& name, const std::string& domain, int timestep) {
    return withFailures([&] {
        const VariableCatalogue::Entry* variable = open_->variable(name);
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        if (!variable || !place.number || !(variable->locations & faceBit))
            throw DIFailure(notFound, "There are no face values of " + name + " in the file.");
        // Converted once here, as it is the same for all face sets that follow.
        const VariableCatalogue::Entry onFaces = asOnFaces(*variable);
        trovdi::DISetValues read{{}, variable->components};
        // The first face set stands for all when looking for a timestep used instead; asking for
        // each would bring nothing new, since the warning appears once for each variable.
        tellOfStandIn(name, zoneTag(place.number, "FS1"), timestep);
        for (const auto& [boundary, geometry] : regions_->boundaryGeometries)
            for (const auto& [boundaryDomain, faceSets] : geometry.faceSets) {
                // A boundary may lie in several domains; the face sets of the others have nothing
                // to do with this call.
                if (boundaryDomain != domain)
                    continue;
                std::vector<ValuedFaces> parts;
                // Face sets count from 1, their sizes are stored from 0: "FS3" finds its size at
                // index 2. The sizes of the faces and the values come in the same order, which
                // addFaces relies on.
                for (const int faceSet : faceSets)
                    parts.push_back({readFaceSizes(*open_, place, faceSet),
                                     readField(*open_, onFaces, zoneTag(place.number, "FS" + std::to_string(faceSet)),
                                               size_t(place.zone().faceSetSizes.at(size_t(faceSet) - 1)), timestep)});
                addFaces(boundary, parts, read);
            }
        return read;
    });
}

trovdi::DISetValues TROVDIImp5::readElementVariable(const std::string& name, const std::string& domain, int timestep) {
    return withFailures([&] {
        const VariableCatalogue::Entry* variable = open_->variable(name);
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        if (!variable || !place.number || !(variable->locations & elementBit))
            throw DIFailure(notFound, "There are no element values of " + name + " in the file.");
        trovdi::DISetValues read{{}, variable->components};
        // As for faces, the first set stands for the others.
        tellOfStandIn(name, zoneTag(place.number, "ES1"), timestep);
        for (size_t set = 1; set <= place.zone().elementSetSizes.size(); ++set) {
            FieldValues elements = readField(*open_, *variable, zoneTag(place.number, "ES" + std::to_string(set)),
                                             size_t(place.zone().elementSetSizes[set - 1]), timestep);
            // Unlike a face set of a boundary, an element set without values is left out: it has
            // an entry of its own, so nothing can get out of step.
            if (!elements.empty())
                read.sets[trovdi::getDIElementSetName(int(set))] = std::move(elements);
        }
        return read;
    });
}

bool TROVDIImp5::needsValuesPerUnitArea(const std::string& name) const {
    const VariableCatalogue::Entry* variable = open_->variable(name);
    // The same mark makes readFaceVariable return values in units of a whole face; such a value
    // must still be divided by the face's area.
    return variable && variable->isFaceTotal;
}

bool TROVDIImp5::variableScatteringNeeded(const std::string&) const {
    return getInterfaceType() == trovdi::DIInterfaceType::drelin;
}

std::map<std::string, int> TROVDIImp5::getBoundaryTypePriorities() const {
    // The answer doesn't depend on the variable, so an empty name will do. Without scattering no
    // boundary has to take precedence, hence the empty map.
    if (!variableScatteringNeeded(""))
        return {};
    return {{"SYMMETRY", 0}, {"INTERFACE", 0}, {"PERIODIC", 0}, {"OUTLET", 1}, {"OPEN", 1}, {"INLET", 2}, {"WALL", 3}};
}

std::vector<int> TROVDIImp5::getSharedVertexTable() {
    std::vector<int> table;
    // A damaged table gives a warning and an empty result instead of stopping the caller.
    guardOptional([&] { table = readSharedVertices(*open_); });
    return table;
}

// Not all interfaces list the vertices that they share, also where the meshes match. Beside a solid they need not match
// to tell what heat passes, and the wall of one is no place where a flow goes on.
trovdi::DIJoints TROVDIImp5::getJoints() const {
    // Kinds of interface that get special treatment below; any other kind is simply joined.
    enum Kind { fluidBesideSolid = 3, porousBesideSolid = 5, solids = 6 };
    using FaceSets = std::vector<std::pair<std::string, int>>; // with their domains
    // Turns boundary names into pairs of domain and face set. A name without geometry is skipped,
    // so a side may turn out empty.
    const auto listFaceSets = [&](const std::vector<std::string>& boundaries) {
        FaceSets listed;
        for (const std::string& boundary : boundaries)
            if (const auto found = regions_->boundaryGeometries.find(boundary);
                found != regions_->boundaryGeometries.end())
                for (const auto& [domain, faceSets] : found->second.faceSets)
                    for (const int faceSet : faceSets)
                        listed.emplace_back(domain, faceSet);
        return listed;
    };
    trovdi::DIJoints joints;
    const auto addBesideSolid = [&](const FaceSets& side, const FaceSets& beyond) {
        // A set, because several face sets beyond may lie in one domain. Two face sets on this
        // side and three beyond, in two domains, give 2 * 2 = 4 entries and not 6.
        std::set<std::string> others;
        for (const auto& [domain, faceSet] : beyond)
            others.insert(domain);
        for (const auto& [domain, faceSet] : side)
            for (const std::string& other : others)
                joints.sides.push_back({domain, faceSet, other});
    };
    for (const trovdi::DIDomainInterfaceInfo& interface : regions_->interfaces) {
        if (interface.isPeriodic)
            continue;
        const FaceSets side1 = listFaceSets(interface.side1), side2 = listFaceSets(interface.side2);
        const int kind = interface.interfaceKind;
        // Fluid or porous beside a solid is kept out of the plain list, since no flow goes on
        // there. Two solids fall under this test and the next one, so they appear in both lists.
        if (kind != fluidBesideSolid && kind != porousBesideSolid)
            for (const FaceSets* side : {&side1, &side2})
                joints.faceSets.insert(joints.faceSets.end(), side->begin(), side->end());
        if (kind == fluidBesideSolid || kind == porousBesideSolid || kind == solids) {
            // Entered from both sides, as each has to know the domain across.
            addBesideSolid(side1, side2);
            addBesideSolid(side2, side1);
        }
    }
    // These are all boundaries of type WALL, whether or not they belong to an interface.
    for (const auto& [boundary, info] : getBoundaryInfoMap())
        if (info.type == "WALL")
            std::ranges::copy(listFaceSets({boundary}), std::back_inserter(joints.walls));
    for (const auto& [domain, info] : getDomainInfoMap())
        if (isSolid(domain))
            joints.solids[domain]; // one name may stand for several materials
    return joints;
}

std::vector<std::pair<std::string, std::string>> TROVDIImp5::getConformalInterfacePairs() const {
    std::vector<std::pair<std::string, std::string>> pairs;
    const Topology& topology = open_->currentMesh().topology;
    for (const Topology::Interface& interface : topology.interfaces) {
        // Pairs are given just for interfaces with one boundary on each side, each made of one
        // surface. With more of them a match of two surfaces wouldn't say that the whole
        // boundaries match.
        if (interface.side1.size() != 1 || interface.side2.size() != 1)
            continue;
        const Topology::Boundary &a = topology.boundaries[size_t(interface.side1[0])],
                                 &b = topology.boundaries[size_t(interface.side2[0])];
        if (a.surfaces.size() != 1 || b.surfaces.size() != 1)
            continue;
        // The file may list the two surfaces in either order, so both are compared.
        const std::pair pair(a.surfaces[0], b.surfaces[0]), turned(b.surfaces[0], a.surfaces[0]);
        if (std::any_of(interface.surfacePairs.begin(), interface.surfacePairs.end(),
                        [&](const auto& match) { return match == pair || match == turned; }))
            pairs.emplace_back(open_->names().path(a.name, boundaryName), open_->names().path(b.name, boundaryName));
    }
    return pairs;
}

// --- Hybrid values

std::vector<int> TROVDIImp5::getHybridVertexIndices(const std::string& domain) const {
    return withFailures([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        if (!place.number)
            throw DIFailure(notFound, "There is no domain " + domain + ".");
        return readHybridVertices(*open_, place);
    });
}

trovdi::DIHybridData TROVDIImp5::readHybridVariable(const std::string& name, const std::string& domain, int timestep) {
    return withFailures([&] {
        const VariableCatalogue::Entry* variable = open_->variable(name);
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        trovdi::DIHybridData read;
        // An unknown variable or domain isn't an error here, unlike in readVertexVariable; the
        // result just says that there is nothing.
        if (variable && place.number) {
            read.components = variable->components;
            read.vertices = readHybridVertices(*open_, place);
        }
        // Vertices are read only if the variable was found, so a list that isn't empty also means
        // that the pointer may be used.
        if (!read.vertices.empty())
            read.values = readField(*open_, *variable, zoneTag(place.number, "HX"), read.vertices.size(), timestep);
        read.nothing = read.values.empty();
        return read;
    });
}

// --- Flows

std::vector<std::string> TROVDIImp5::getFlowVariableNames(trovdi::DIFlowType type, const std::string& baseName) const {
    std::vector<std::string> names;
    // Names that can't be read leave the list empty after a warning, so a menu built from them
    // still works.
    guardOptional([&] { names = FlowReader(*open_).names(type, baseName); });
    return names;
}

FieldValues TROVDIImp5::readEdgeFlow(trovdi::DIFlowType type, const std::string& domain, const std::string& phase,
                                     const std::vector<float>& volumeFraction) {
    return withFailures([&] {
        // A null pointer stands for an unknown domain. The edges are passed on because the flow is
        // to be given for each of them.
        const trovdi::EdgeMap* edges = getEdgeMap(domain);
        if (!edges)
            throw DIFailure(notFound, "There is no domain " + domain + ".");
        return FlowReader(*open_).edgeFlow(type, open_->domain(domain, -1), phase, *edges, volumeFraction);
    });
}

std::optional<trovdi::DIFlowData> TROVDIImp5::readBoundaryFlow(trovdi::DIFlowType type, const std::string& phase,
                                                               const std::string& domain,
                                                               const trovdi::DIFaceSet& faces, int coefficient) {
    // The return type must be written out: the two return statements have different types, and the
    // compiler couldn't settle on one.
    return withFailures([&]() -> std::optional<trovdi::DIFlowData> {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        trovdi::DIFlowData data;
        // Fills `data` and tells whether there was a flow; after false its content is dropped and
        // the caller gets no value.
        if (!place.number || !FlowReader(*open_).boundaryFlow(type, place, phase, faces, coefficient, data))
            return std::nullopt;
        return data;
    });
}

// --- Motion

trovdi::DIFrameMotion TROVDIImp5::getFrameMotion(const std::string& domain) const {
    return withFailures([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        const ExpressionList* expressions = parts_->expressions();
        // An unknown domain or unreadable expressions give a motion with default values, without
        // an exception. The expressions are needed because a motion may be defined through them.
        return place.number && expressions ? frameMotion(*open_, place, *expressions) : trovdi::DIFrameMotion();
    });
}

trovdi::DITransformInfo TROVDIImp5::getDomainTransformInfo(const std::string& domain) {
    return withFailures([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        if (!place.number)
            return trovdi::DITransformInfo();
        trovdi::DITransformInfo info = readTransform(*open_, zoneTag(place.number), -1);
        // An angle stored for the state of the domain replaces the one that came with the
        // transform, which stays where there is none.
        if (hasAngles(*open_, place))
            info.angle = angleAt(*open_, place, -1);
        return info;
    });
}

bool TROVDIImp5::hasStateRotationAngle(const std::string& domain) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    return place.number && hasAngles(*open_, place);
}

float TROVDIImp5::getStateRotationAngle(const std::string& domain) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    float angle = 0;
    // The angle stays 0 when the domain is unknown or the reading fails. The latter also gives a
    // warning, whereas getDomainTransformInfo throws in that case.
    guardOptional([&] { angle = place.number ? angleAt(*open_, place, -1) : 0; });
    return angle;
}

// --- Turbomachinery and blade rows

const std::map<std::string, trovdi::DITurboComponentInfo>& TROVDIImp5::getTurboComponentInfoMap() const {
    // Null means that the part couldn't be read. As a reference has to be returned, the base class
    // supplies the map then; the getters for blade rows, surfaces, particles and expressions do
    // the same.
    const auto* components = parts_->turboComponents();
    return components ? *components : TROVDIImp::getTurboComponentInfoMap();
}

std::vector<std::string> TROVDIImp5::getTurboRegionDefinition(const std::string& domain, const std::string& component,
                                                              const std::vector<std::string>& candidates) {
    return withFailures([&] {
        std::vector<std::string> regions;
        // Both calls give the same map, since the part is read once and kept; otherwise the
        // comparison with end() below wouldn't be valid.
        const auto found = getTurboComponentInfoMap().find(component);
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        if (found == getTurboComponentInfoMap().end() || !place.number)
            throw DIFailure(notFound, "There is no component " + component + " in " + domain + ".");
        // A candidate may be a boundary or a primitive region of dimension 2 in this domain. A
        // name that is both is taken as a boundary, and one that is neither ends up without face
        // sets and is dropped.
        for (const std::string& candidate : candidates) {
            std::vector<int> faceSets;
            if (const auto boundary = regions_->boundaryGeometries.find(candidate);
                boundary != regions_->boundaryGeometries.end()) {
                for (const auto& [boundaryDomain, sets] : boundary->second.faceSets)
                    if (boundaryDomain == domain)
                        faceSets.insert(faceSets.end(), sets.begin(), sets.end());
            } else if (const auto primitive = regions_->primitives.find(candidate);
                       primitive != regions_->primitives.end() && primitive->second.domain == domain &&
                       primitive->second.dimension == 2) {
                faceSets.assign(primitive->second.setNumbers.begin(), primitive->second.setNumbers.end());
            }
            // One face set next to the component's elements is enough. This picks out the part of,
            // say, a hub that belongs to this component when a domain holds several.
            if (std::any_of(faceSets.begin(), faceSets.end(), [&](int faceSet) {
                    return touchesElementSets(*open_, place, faceSet, found->second.elementSets);
                }))
                regions.push_back(candidate);
        }
        return regions;
    });
}

const std::map<std::string, trovdi::DITBRInfo>& TROVDIImp5::getTBRInfoMap() const {
    const auto* rows = parts_->bladeRows();
    return rows ? *rows : TROVDIImp::getTBRInfoMap();
}

trovdi::DITBRTimeInfo TROVDIImp5::getTBRTimeInfo() const {
    const BladeRowTimes* times = parts_->bladeRowTimes();
    return times ? times->info : trovdi::DITBRTimeInfo();
}

void TROVDIImp5::setTBRTimesteps(const std::vector<float>& phases) {
    // Without readable times the timesteps stay as they are, with no failure for the caller.
    if (const BladeRowTimes* times = parts_->bladeRowTimes())
        open_->replaceTimesteps(times->timesteps(phases));
}

float TROVDIImp5::getCurrentPhase() const {
    const BladeRowTimes* times = parts_->bladeRowTimes();
    const auto now = open_->timesteps().find(open_->currentTimestep());
    // 0 stands for no phase, also when the current timestep isn't in the list, as may happen with
    // noTimestep.
    return times && now != open_->timesteps().end() ? times->phaseOf(now->second) : 0;
}

float TROVDIImp5::getMeshPhase() const {
    const BladeRowTimes* times = parts_->bladeRowTimes();
    return times ? times->meshPhase : 0;
}

// --- Surfaces

const std::map<std::string, trovdi::DIResultsSurfaceInfo>& TROVDIImp5::getSurfaceInfoMap() const {
    const SurfaceReader* surfaces = parts_->surfaces();
    return surfaces ? surfaces->infos() : TROVDIImp::getSurfaceInfoMap();
}

trovdi::DISurfaceGeometry TROVDIImp5::getSurfaceGeometry(const std::string& surface, int timestep) {
    return withFailures([&] {
        const SurfaceReader* surfaces = parts_->surfaces();
        // Asking for faces where the surfaces can't be read is a failure, while the transform
        // below falls back to its default.
        if (!surfaces)
            throw DIFailure(notFound, "There are no surfaces in the file.");
        return surfaces->geometry(surface, timestep);
    });
}

trovdi::DITransformInfo TROVDIImp5::getSurfaceTransformation(const std::string& surface) {
    return withFailures([&] {
        const SurfaceReader* surfaces = parts_->surfaces();
        return surfaces ? readTransform(*open_, surfaces->tag(surface), -1) : trovdi::DITransformInfo();
    });
}

trovdi::DIFieldData TROVDIImp5::getSurfaceVariable(const std::string& variable, const std::string& surface,
                                                   int timestep) {
    return withFailures([&] {
        const SurfaceReader* surfaces = parts_->surfaces();
        trovdi::DIFieldData read;
        // An unknown variable gives an undefined result, but an unknown surface throws, because
        // the reader must find its tag first.
        if (const VariableCatalogue::Entry* entry = open_->variable(variable); surfaces && entry) {
            read.values = surfaces->values(*entry, surface, timestep);
            read.components = entry->components;
        }
        read.undefined = read.values.empty();
        return read;
    });
}

// --- Particles

const std::map<std::string, trovdi::DIParticleTrackInfo>& TROVDIImp5::getParticleTrackInfoMap() const {
    const ParticleReader* particles = parts_->particles();
    return particles ? particles->tracks() : TROVDIImp::getParticleTrackInfoMap();
}

std::vector<float> TROVDIImp5::readParticleTrackVariable(const std::string& domain, const std::string& solverName,
                                                         int components) {
    return withFailures([&] {
        // Tracks may have been switched off when the case was opened; the reader was told so and
        // exists nevertheless.
        const ParticleReader* particles = parts_->particles();
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        if (!particles || !place.number)
            throw DIFailure(notFound, "There are no particle tracks in " + domain + ".");
        return particles->trackValues(place, solverName, components);
    });
}

const std::map<std::string, trovdi::DIParticleSetInfo>& TROVDIImp5::getParticleSetInfoMap() const {
    const ParticleReader* particles = parts_->particles();
    return particles ? particles->clouds() : TROVDIImp::getParticleSetInfoMap();
}

std::vector<float> TROVDIImp5::getParticleSetCoordinates(const std::string& set) {
    return withFailures([&] {
        const ParticleReader* particles = parts_->particles();
        if (!particles)
            throw DIFailure(notFound, "There is no particle cloud " + set + ".");
        return particles->cloudPositions(set);
    });
}

trovdi::DIFieldData TROVDIImp5::getParticleSetVariable(const std::string& set, const std::string& variable) {
    return withFailures([&] {
        const ParticleReader* particles = parts_->particles();
        if (!particles)
            throw DIFailure(notFound, "There is no particle cloud " + set + ".");
        return particles->cloudValues(set, variable);
    });
}

// --- Texts

const std::vector<std::string>& TROVDIImp5::getExpressions() const {
    const ExpressionList* expressions = parts_->expressions();
    return expressions ? expressions->lines() : TROVDIImp::getExpressions();
}

const std::set<std::string>& TROVDIImp5::getExpressionNames() const {
    const ExpressionList* expressions = parts_->expressions();
    return expressions ? expressions->names() : TROVDIImp::getExpressionNames();
}

std::string TROVDIImp5::getExpressionDefinition(const std::string& name) const {
    const ExpressionList* expressions = parts_->expressions();
    return expressions ? expressions->definition(name) : "";
}

std::string TROVDIImp5::getSurfaceGroupsZAQ() const {
    return withFailures([&] {
        std::string text;
        // Lines split with a continuation mark are joined first, so each one written here is
        // complete. Without the data set the text is empty.
        for (const std::string& line :
             StringUtilities::removeContinuation(open_->mainFile().strings("POST/SURFACE_GROUPS")))
            text += line + "\n";
        return text;
    });
}

std::vector<std::pair<std::string, std::string>> TROVDIImp5::getDomainPhysics() const {
    return withFailures([&] { return listDomainPhysics(*open_); });
}

std::vector<std::pair<std::string, std::string>> TROVDIImp5::getBoundaryPhysics() const {
    return withFailures([&] { return listBoundaryPhysics(*open_); });
}

// --- Writing variables back

bool TROVDIImp5::canWriteFile(const std::string& path) const {
    return VariableWriter::canWrite(path);
}

bool TROVDIImp5::hasBackup(const std::string& prefix, const std::string& variable, const std::string& domain) const {
    return withFailures([&] { return VariableWriter(*open_).hasBackup(prefix, variable, domain); });
}

void TROVDIImp5::restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain) {
    withFailures([&] { VariableWriter(*open_).restoreBackup(prefix, variable, domain); });
}

void TROVDIImp5::createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                              const std::vector<std::string>& expressions) {
    withFailures([&] { VariableWriter(*open_).createBackup(prefix, variable, domain, expressions); });
}

std::vector<std::string> TROVDIImp5::getBackupExpressions(const std::string& prefix, const std::string& variable,
                                                          const std::string& domain) const {
    // Settles the case without a backup first, so that it gives an empty list.
    if (!hasBackup(prefix, variable, domain))
        return {};
    return withFailures([&] { return VariableWriter(*open_).backupExpressions(prefix, variable, domain); });
}

void TROVDIImp5::writeVariableData(const std::string& variable, const std::string& domain,
                                   const std::vector<float>& values, int components) {
    // Values for the vertices, written to the current timestep.
    withFailures([&] { VariableWriter(*open_).write(variable, domain, "VX", values, components, -1); });
}

void TROVDIImp5::writeHybridVariableData(const std::string& variable, const std::string& domain,
                                         const std::vector<float>& values, int components) {
    // One number for each component of each vertex: 10 hybrid vertices and 3 components take 30
    // values. Checked before the writer is made, so a list of the wrong length leaves the file
    // untouched.
    if (values.size() != getHybridVertexIndices(domain).size() * size_t(components))
        throw DIFailure(writeFailed, "There must be one value for each hybrid vertex.");
    withFailures([&] { VariableWriter(*open_).write(variable, domain, "HX", values, components, -1); });
}

void TROVDIImp5::writeTextList(const std::string& path, const std::vector<std::string>& lines) {
    withFailures([&] { VariableWriter(*open_).writeTexts(path, lines); });
}

// --- A running solver

bool TROVDIImp5::updateFromResultsFile(const std::string& path) {
    try {
        withFailures([&] {
            // New results may bring another mesh, so the regions and parts are built again right
            // after, without a comparison as in setCurrentTimestep.
            open_->takeResults(path);
            describeMesh();
        });
        return true;
    } catch (const DIFailure&) { // the solver hasn't finished it
        return false;
    }
}

// --- The module

std::string TROV5Module::recognise(const std::string& file) const {
    char start[5] = {};
    // A file shorter than this leaves zeros at the end, so the comparison fails without a separate
    // test of the length.
    openInput(file).read(start, sizeof start);
    if (std::string_view(start, sizeof start) != "*INFO")
        return "";
    try {
        const ResultsFile results(file);
        // One of three data sets is enough; the last is looked for in the first zone. A file that
        // starts correctly but has none of them isn't claimed.
        return results.has("R/FORMAT") || results.has("G/NZN") || results.has("G/NVX", "ZN1") ? "TROV5" : "";
    } catch (const trovfile::Error& error) {
        // The start of a locked file has matched, so it is claimed although its content can't be
        // seen now. Any other failure of the file library marks it as bad.
        return error.code == trovfile::Error::locked ? "TROV5" : "Bad";
    }
}

std::unique_ptr<TROVDIImp> TROV5Module::open(DIOpenOptions options) const {
    return std::make_unique<TROVDIImp5>(std::move(options));
}

std::vector<std::string> TROV5Module::configurationFiles(const std::string& file) const {
    // Reads the run's description and no mesh; the file is closed again at the end of the
    // statement.
    std::vector<std::string> files = withFailures([&] { return RunInfo(ResultsFile(file)).configurationFiles; });
    // A run without configurations consists of the given file, so the list is never empty.
    return files.empty() ? std::vector{file} : files;
}

} // namespace yol
