#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>
#include <array>

namespace yol {

using trovdi::errorCode::notFound;

namespace {

// What a format without such data answers.
template <class T>
const T& nothing() {
    static const T empty;
    return empty;
}

} // namespace

std::string TROVDIImp::getNameSuffixTag(int kind) {
    switch (kind) {
    case domainName:
        return " Domain";
    case subdomainName:
        return " Subdomain";
    case boundaryName:
        return " Boundary";
    case regionName:
        return " Region";
    case particleTrackName:
        return " Track";
    case particleCloudName:
        return " Cloud";
    case resultsSurfaceName:
        return " Surface";
    default:
        return "";
    }
}

const std::vector<std::string>& TROVDIImp::getSystemVarNameList() {
    static const std::vector<std::string> names = {"X",
                                                   "Y",
                                                   "Z",
                                                   "Length",
                                                   "Area",
                                                   "Volume",
                                                   "Normal",
                                                   "Force",
                                                   "Mass Flow",
                                                   "Heat Flux",
                                                   "Maximum Face Angle",
                                                   "Minimum Face Angle",
                                                   "Connectivity Number",
                                                   "Edge Length Ratio",
                                                   "Element Volume Ratio",
                                                   "Maximum Edge Length",
                                                   "Element Volume Inverse"};
    return names;
}

trovdi::DIError TROVDIImp::generalErrorMessage(int code) {
    static const std::map<int, std::string> texts = {
        {trovdi::errorCode::unsupportedType, "The file type is not supported."},
        {trovdi::errorCode::noMesh, "The file contains no mesh."},
        {trovdi::errorCode::inconsistentMesh, "The mesh data are inconsistent."},
        {trovdi::errorCode::newerRelease, "The file was written by a newer release."},
        {trovdi::errorCode::notClosed, "The file was not closed correctly and could not be recovered."},
        {trovdi::errorCode::fileChanged, "The file changed while it was read."},
    };
    const auto text = texts.find(code);
    return {code, text == texts.end() ? "" : text->second};
}

// --- The case

const std::map<int, trovdi::DITransientInfo>& TROVDIImp::getTransientInfoMap() const {
    return nothing<std::map<int, trovdi::DITransientInfo>>();
}

bool TROVDIImp::setCurrentTimestep(int) {
    return false;
}

bool TROVDIImp::isResObject(const std::string& path) const {
    return getDomainInfoMap().count(path) || getBoundaryInfoMap().count(path) || getSubDomainInfoMap().count(path) ||
           getPrimitiveInfoMap().count(path) || getCompositeInfoMap().count(path) || getSurfaceInfoMap().count(path) ||
           getParticleTrackInfoMap().count(path) || getParticleSetInfoMap().count(path);
}

// --- Domains and regions

const std::map<std::string, trovdi::DIDomainInfo>& TROVDIImp::getDomainInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIDomainInfo>>();
}

std::vector<std::string> TROVDIImp::getDomainNames() const {
    std::vector<std::string> names;
    for (const auto& [path, info] : getDomainInfoMap())
        names.push_back(path);
    return names;
}

std::string TROVDIImp::getDomainSolverName(const std::string& domain) const {
    const auto info = getDomainInfoMap().find(domain);
    return info == getDomainInfoMap().end() ? "" : info->second.solverName;
}

const std::map<std::string, trovdi::DISubDomainInfo>& TROVDIImp::getSubDomainInfoMap() const {
    return nothing<std::map<std::string, trovdi::DISubDomainInfo>>();
}

const std::map<std::string, trovdi::DISubDomainGeometryInfo>& TROVDIImp::getSubDomainGeometryInfoMap() const {
    return nothing<std::map<std::string, trovdi::DISubDomainGeometryInfo>>();
}

const std::map<std::string, trovdi::DIBoundaryInfo>& TROVDIImp::getBoundaryInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIBoundaryInfo>>();
}

const std::map<std::string, trovdi::DIBoundaryGeometryInfo>& TROVDIImp::getBoundaryGeometryInfoMap(bool) {
    return nothing<std::map<std::string, trovdi::DIBoundaryGeometryInfo>>();
}

const std::map<std::string, trovdi::DIPrimitiveInfo>& TROVDIImp::getPrimitiveInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIPrimitiveInfo>>();
}

const std::map<std::string, trovdi::DICompositeInfo>& TROVDIImp::getCompositeInfoMap() const {
    return nothing<std::map<std::string, trovdi::DICompositeInfo>>();
}

int TROVDIImp::getDomainGeometry(const std::string&, trovdi::DIDomainGeometry&, int) {
    return notFound;
}

int TROVDIImp::getDomainMeshInfo(const std::string&, int&, int&, std::set<int>&) const {
    return notFound;
}

int TROVDIImp::readVertexCoordinates(const std::string&, std::vector<float>&, bool& hasData) {
    hasData = false;
    return 0;
}

const trovdi::EdgeMap* TROVDIImp::getEdgeMap(const std::string& domain) {
    const auto known = edgeMaps_.find(domain);
    if (known != edgeMaps_.end())
        return known->second.get();
    trovdi::DIDomainGeometry mesh;
    if (getDomainGeometry(domain, mesh, -1) != 0)
        return nullptr;
    return (edgeMaps_[domain] = std::make_unique<trovdi::EdgeMap>(mesh)).get();
}

void TROVDIImp::notifyMeshChanged(const std::set<std::string>& domains) {
    for (const std::string& domain : domains)
        edgeMaps_.erase(domain);
}

// --- Variables

const std::map<std::string, trovdi::DIVariableInfo>& TROVDIImp::getVariableInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIVariableInfo>>();
}

bool TROVDIImp::hasVariable(const std::string& name, const std::string&) const {
    return getVariableInfoMap().count(name) > 0;
}

int TROVDIImp::getVariableLocationFlags(const std::string& name) const {
    return getVariableInfoMap().count(name) > 0 ? 1 : 0;
}

int TROVDIImp::readVertexVariable(const std::string&, const std::string&, trovdi::DIFieldData&, int,
                                  trovdi::DIVarRanges*) {
    return notFound;
}

int TROVDIImp::readFaceVariable(const std::string&, const std::string&, std::map<std::string, FieldValues>&, int&,
                                int) {
    return notFound;
}

int TROVDIImp::readElementVariable(const std::string&, const std::string&, std::map<std::string, FieldValues>&, int&,
                                   int) {
    return notFound;
}

int TROVDIImp::readHybridVariable(const std::string&, const std::string&, trovdi::DIHybridData& data, int,
                                  trovdi::DIVarRanges*) {
    data = {};
    data.nothing = true;
    return 0;
}

std::vector<std::string> TROVDIImp::getFlowVariableNames(trovdi::DIFlowType, const std::string&) const {
    return {};
}

bool TROVDIImp::getBoundaryTypePriorities(const std::string&, std::map<std::string, int>&) const {
    return false;
}

bool TROVDIImp::getConformalInterfacePairs(std::vector<std::pair<std::string, std::string>>&) {
    return false;
}

// --- Phases, flows, frames of reference

std::vector<std::string> TROVDIImp::getPhases(int, const std::string&) const {
    return {};
}

bool TROVDIImp::hasPhase(const std::string& domain, const std::string& phase) const {
    const std::vector<std::string> phases = getPhases(7, domain);
    return std::find(phases.begin(), phases.end(), phase) != phases.end();
}

bool TROVDIImp::isMultiphase(const std::string& domain) const {
    return getPhases(1, domain).size() > 1;
}

std::string TROVDIImp::getPhaseType(const std::string& phase) const {
    static constexpr std::array<std::pair<int, const char*>, 2> kinds = {{{4, "PARTICLE"}, {2, "SOLID"}}};
    for (const auto& [kind, type] : kinds) {
        const std::vector<std::string> phases = getPhases(kind, "");
        if (std::find(phases.begin(), phases.end(), phase) != phases.end())
            return type;
    }
    return "FLUID";
}

int TROVDIImp::readEdgeFlow(trovdi::DIFlowType, const std::string&, const std::string&, const std::vector<float>&,
                            FieldValues&) {
    return notFound;
}

int TROVDIImp::readBoundaryFlow(trovdi::DIFlowType, const std::string&, const std::string&, const trovdi::DIFaceSet&,
                                int, trovdi::DIFlowData&) {
    return trovdi::errorCode::noFlowData;
}

int TROVDIImp::getFrameMotion(const std::string&, trovdi::DIFrameMotion&) const {
    return notFound;
}

int TROVDIImp::getDomainTransformInfo(const std::string&, trovdi::DITransformInfo& info) {
    info = {};
    return 0;
}

// --- Turbomachinery and blade rows

const std::map<std::string, trovdi::DITurboComponentInfo>& TROVDIImp::getTurboComponentInfoMap() const {
    return nothing<std::map<std::string, trovdi::DITurboComponentInfo>>();
}

int TROVDIImp::getTurboRegionDefinition(const std::string&, const std::string&, const std::vector<std::string>&,
                                        std::vector<std::string>& regions, bool, const std::string&) {
    regions.clear();
    return 0;
}

const std::map<std::string, trovdi::DITBRInfo>& TROVDIImp::getTBRInfoMap() const {
    return nothing<std::map<std::string, trovdi::DITBRInfo>>();
}

// --- Surfaces, tracks, clouds

const std::map<std::string, trovdi::DIResultsSurfaceInfo>& TROVDIImp::getSurfaceInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIResultsSurfaceInfo>>();
}

int TROVDIImp::getSurfaceGeometry(const std::string&, trovdi::DISurfaceGeometry&, int) {
    return notFound;
}

int TROVDIImp::getSurfaceTransformation(const std::string&, trovdi::DITransformInfo& info) {
    info = {};
    return 0;
}

int TROVDIImp::getSurfaceVariable(const std::string&, const std::string&, std::vector<float>&, int&, bool&, bool&,
                                  int) {
    return notFound;
}

const std::map<std::string, trovdi::DIParticleTrackInfo>& TROVDIImp::getParticleTrackInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIParticleTrackInfo>>();
}

int TROVDIImp::readParticleTrackVariable(const std::string&, const std::string&, int, std::vector<float>&) {
    return notFound;
}

const std::map<std::string, trovdi::DIParticleSetInfo>& TROVDIImp::getParticleSetInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIParticleSetInfo>>();
}

int TROVDIImp::getParticleSetCoordinates(const std::string&, std::vector<float>&) {
    return notFound;
}

int TROVDIImp::getParticleSetVariable(const std::string&, const std::string&, int&, std::vector<float>&) {
    return notFound;
}

// --- Texts

const std::vector<std::string>& TROVDIImp::getExpressions() const {
    return nothing<std::vector<std::string>>();
}

const std::set<std::string>& TROVDIImp::getExpressionNames() const {
    return nothing<std::set<std::string>>();
}

int TROVDIImp::getSurfaceGroupsZAQ(std::string& commandText) {
    commandText.clear();
    return 0;
}

int TROVDIImp::getDomainPhysics(std::vector<std::pair<std::string, std::string>>&) {
    return notFound;
}

int TROVDIImp::getBoundaryPhysics(std::vector<std::pair<std::string, std::string>>&) {
    return notFound;
}

// --- Writing back

bool TROVDIImp::hasBackup(const std::string&, const std::string&, const std::string&) const {
    return false;
}

bool TROVDIImp::restoreBackup(const std::string&, const std::string&, const std::string&) {
    return false;
}

int TROVDIImp::createBackup(const std::string&, const std::string&, const std::string&,
                            const std::vector<std::string>&) {
    return trovdi::errorCode::unsupportedType;
}

bool TROVDIImp::getBackupExpressions(const std::string&, const std::string&, const std::string&,
                                     std::vector<std::string>&) const {
    return false;
}

int TROVDIImp::getHybridVertexIndices(const std::string&, std::vector<int>& vertices) {
    vertices.clear();
    return 0;
}

int TROVDIImp::writeVariableData(const std::string&, const std::string&, const std::vector<float>&, bool, int, int,
                                 const std::string&) {
    return trovdi::errorCode::unsupportedType;
}

int TROVDIImp::writeHybridVariableData(const std::string&, const std::string&, const std::vector<float>&,
                                       const std::vector<int>&, bool, int, int, bool, const std::string&) {
    return trovdi::errorCode::unsupportedType;
}

int TROVDIImp::writeTextList(const std::string&, const std::vector<std::string>&) {
    return trovdi::errorCode::unsupportedType;
}

// --- For TROVDI

int TROVDIImp::addTimestep(const trovdi::DITransientInfo&) {
    return trovdi::errorCode::unsupportedType;
}

int TROVDIImp::removeTimestep(int) {
    return trovdi::errorCode::unsupportedType;
}

} // namespace yol
