#include "yol/DataInterfaceTROV/TROVDIImp5.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceTROV/FieldReader.h"
#include "yol/DataInterfaceTROV/MeshReader.h"
#include "yol/DataInterfaceTROV/OpenCase.h"
#include "yol/DataInterfaceTROV/RegionRecords.h"

#include <algorithm>
#include <fstream>
#include <new>

namespace yol {

namespace {

using trovdi::DIFailure;
using trovdi::errorCode::notFound;

// Runs the work and gives every failure the one type that callers of this library know.
template <class F>
auto withFailures(F work) {
    try {
        return work();
    } catch (const trovfile::Error& error) {
        throw DIFailure(error.code, error.what());
    } catch (const std::bad_alloc&) {
        throw DIFailure(trovfile::Error::outOfMemory, "Not enough memory.");
    }
}

} // namespace

TROVDIImp5::TROVDIImp5(DIOpenOptions options)
    : caseName_(options.caseName), withMeshRegions_(!Preferences::instance()->getBoolValue("Disable Region Load")) {
    withFailures([&] {
        open_ = std::make_unique<OpenCase>(options.file, options.lastConfigurationOnly, std::move(options.generator));
        if (open_->currentMesh().topology.zones.empty() && !options.onlyCatalogue)
            throw DIFailure(trovdi::errorCode::noMesh, "The file contains no mesh.");
        open_->setTakeFromNearestFullStep(options.takeVariablesFromNearestFullTimestep);
        regions_ = std::make_unique<RegionRecords>(*open_, withMeshRegions_);
        regionsMesh_ = open_->meshOf(-1);
    });
}

TROVDIImp5::~TROVDIImp5() = default;

int TROVDIImp5::guard(const std::function<void()>& work) const {
    try {
        withFailures(work);
        return 0;
    } catch (const DIFailure& failure) {
        lastFailure_ = {failure.code, failure.what()};
        return failure.code;
    }
}

trovdi::DIError TROVDIImp5::getErrorMessage(int code) const {
    // The interface's own failures name what was wrong; those of the file library have general texts.
    return code >= trovdi::errorCode::unsupportedType && code == lastFailure_.code ? lastFailure_
                                                                                   : TROVDIImp::getErrorMessage(code);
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
    return open_->timesteps().size() > 1 && getSetting("Run Type") != "Steady State";
}

bool TROVDIImp5::setCurrentTimestep(int timestep) {
    if (timestep == -1)
        timestep = open_->finalTimestep();
    if (timestep != noTimestep && timestep != -1 && !open_->step(timestep))
        return false;
    open_->setCurrentTimestep(timestep);
    if (open_->meshOf(-1) != regionsMesh_) {
        regions_ = std::make_unique<RegionRecords>(*open_, withMeshRegions_);
        regionsMesh_ = open_->meshOf(-1);
        edgeMaps_.clear();
    }
    return true;
}

std::string TROVDIImp5::getCurrentMeshFile() const {
    return open_->currentMesh().path;
}

bool TROVDIImp5::mustRereadMesh() const {
    return open_->meshes().size() > 1;
}

bool TROVDIImp5::configurationChangedSince(int timestep) const {
    return open_->step(timestep) && open_->meshOf(timestep) != open_->meshOf(-1);
}

void TROVDIImp5::notifyMeshChanged(const std::set<std::string>& domains) {
    for (const std::string& domain : domains)
        edgeMaps_.erase(domain);
}

void TROVDIImp5::endDataStep() {
    open_->closeIdleFiles();
}

int TROVDIImp5::addTimestep(const trovdi::DITransientInfo& info) {
    return guard([&] { open_->addTimestep(info.fileName); });
}

int TROVDIImp5::removeTimestep(int timestep) {
    const auto known = open_->timesteps().find(timestep);
    if (known == open_->timesteps().end() || !known->second.isAdded)
        return notFound;
    open_->removeTimestep(timestep);
    return 0;
}

void TROVDIImp5::setLoadVarsFromNearestFullTimestep(bool take) {
    open_->setTakeFromNearestFullStep(take);
}

// --- Units

void TROVDIImp5::setBaseUnitNames(const std::vector<std::string>& tenNames) {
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
    open_->variables().updateUnits(open_->units());
}

// --- Domains and regions

const std::map<std::string, trovdi::DIDomainInfo>& TROVDIImp5::getDomainInfoMap() const {
    return regions().domains;
}

std::vector<std::string> TROVDIImp5::getDomainNames() const {
    std::vector<std::string> names;
    for (const Topology::Zone& zone : open_->currentMesh().topology.zones)
        names.push_back(open_->names().path(zone.name, domainName));
    return names;
}

const std::map<std::string, trovdi::DISubDomainInfo>& TROVDIImp5::getSubDomainInfoMap() const {
    return regions().subdomains;
}
const std::map<std::string, trovdi::DISubDomainGeometryInfo>& TROVDIImp5::getSubDomainGeometryInfoMap() const {
    return regions().subdomainGeometries;
}
const std::map<std::string, trovdi::DIBoundaryInfo>& TROVDIImp5::getBoundaryInfoMap() const {
    return regions().boundaries;
}
const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& TROVDIImp5::getBoundaryGeometryInfoMap(bool) {
    return regions().boundaryGeometries;
}
const std::map<std::string, trovdi::DIPrimitiveInfo>& TROVDIImp5::getPrimitiveInfoMap() const {
    return regions().primitives;
}
const std::map<std::string, trovdi::DICompositeInfo>& TROVDIImp5::getCompositeInfoMap() const {
    return regions().composites;
}

void TROVDIImp5::getPeriodicInfo(std::vector<trovdi::DIDomainInterfaceInfo>& interfaces) {
    interfaces = regions().interfaces;
}

int TROVDIImp5::getDomainGeometry(const std::string& domain, trovdi::DIDomainGeometry& mesh, int timestep) {
    return guard([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        if (!place.number)
            throw DIFailure(notFound, "There is no domain " + domain + " at this timestep.");
        mesh = readMesh(*open_, place, timestep);
        mesh.name = domain;
    });
}

int TROVDIImp5::getDomainMeshInfo(const std::string& domain, int& vertices, int& elements,
                                  std::set<int>& elementSets) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    if (!place.number)
        return notFound;
    vertices = place.zone().vertices;
    elements = place.zone().elements;
    elementSets.clear();
    for (size_t set = 1; set <= place.zone().elementSetSizes.size(); ++set)
        elementSets.insert(int(set));
    return 0;
}

int TROVDIImp5::readVertexCoordinates(const std::string& domain, std::vector<float>& xyz, bool& hasData) {
    return guard([&] {
        const OpenCase::DomainPlace place = open_->domain(domain, -1);
        hasData = place.number && open_->hasMovingVertices(place);
        if (hasData)
            xyz = readVertices(*open_, place, -1);
    });
}

const trovdi::EdgeMap* TROVDIImp5::getEdgeMap(const std::string& domain) {
    std::unique_ptr<trovdi::EdgeMap>& edges = edgeMaps_[domain];
    if (!edges) {
        trovdi::DIDomainGeometry mesh;
        if (getDomainGeometry(domain, mesh, -1) != 0) {
            edgeMaps_.erase(domain);
            return nullptr;
        }
        edges = std::make_unique<trovdi::EdgeMap>(mesh);
    }
    return edges.get();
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
    if (!variable || domain.empty())
        return variable;
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    if (!place.number)
        return false;
    if (variable->zones)
        return variable->zones->count(place.number) > 0;
    if (variable->isRebuilt)
        return true;
    const std::string zone = zoneTag(place.number);
    const ResultsFile& file = open_->file(place.mesh->path);
    for (const trovfile::DataSet& field : file.file().sets(variable->field()))
        if (const std::string& where = file.file().name(field.where); where == zone || where.starts_with(zone + "/"))
            return true;
    return false;
}

int TROVDIImp5::readVertexVariable(const std::string& name, const std::string& domain, trovdi::DIFieldData& data,
                                   int timestep, trovdi::DIVarRanges* ranges) {
    return guard([&] {
        const VariableCatalogue::Entry* variable = open_->variable(name);
        const OpenCase::DomainPlace place = open_->domain(domain, timestep);
        // Variables made of Fourier coefficients are left to the engine's generators.
        if (!variable || !place.number || variable->isRebuilt)
            throw DIFailure(notFound, "There are no values of " + name + " in the file.");
        trovdi::DIFieldData read;
        read.components = variable->components;
        read.values =
            readField(*open_, *variable, zoneTag(place.number, "VX"), size_t(place.zone().vertices), timestep, ranges);
        read.undefined = read.values.empty();
        if (read.undefined)
            read.values = {trovdi::undefined};
        data = std::move(read);
    });
}

std::vector<std::string> TROVDIImp5::getPhases(int kind, const std::string& domain) const {
    const OpenCase::DomainPlace place = open_->domain(domain, -1);
    const std::vector<int> everyPhase;
    const std::vector<int>& numbers = place.number ? place.zone().phases : everyPhase;
    std::vector<std::string> names;
    for (size_t i = 0; i < open_->phases().size(); ++i)
        if ((open_->phases()[i].kind & kind) &&
            (numbers.empty() || std::find(numbers.begin(), numbers.end(), int(i + 1)) != numbers.end()))
            names.push_back(open_->phases()[i].name);
    return names;
}

// --- The module

std::string TROV5Module::recognise(const std::string& file) const {
    char start[5] = {};
    std::ifstream(file, std::ios::binary).read(start, sizeof start);
    if (std::string_view(start, sizeof start) != "*INFO")
        return "";
    try {
        const ResultsFile results(file);
        return results.has("R/FORMAT") || results.has("G/NZN") || results.has("G/NVX", "ZN1") ? "TROV5" : "";
    } catch (const trovfile::Error& error) {
        return error.code == trovfile::Error::locked ? "TROV5" : "Bad";
    }
}

std::unique_ptr<TROVDIImp> TROV5Module::open(DIOpenOptions options) const {
    return std::make_unique<TROVDIImp5>(std::move(options));
}

std::vector<std::string> TROV5Module::configurationFiles(const std::string& file) const {
    std::vector<std::string> files = withFailures([&] { return RunInfo(ResultsFile(file)).configurationFiles; });
    return files.empty() ? std::vector{file} : files;
}

int TROVDIImp5::getMultiConfigurationFileList(const std::string& path, std::vector<std::string>& files, bool) {
    try {
        files = TROV5Module().configurationFiles(path);
        return 0;
    } catch (const DIFailure& failure) {
        return failure.code;
    }
}

} // namespace yol
