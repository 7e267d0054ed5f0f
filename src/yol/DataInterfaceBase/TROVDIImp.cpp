/*
 * Supplies the answers of a results format that lacks some kind of data. Questions about what
 * exists get empty maps, lists or false, while reading absent data or writing throws a DIFailure.
 * A few methods work out their answer from others: isResObject from the info maps, the phase tests
 * from getPhases, and getEdgeMap from the domain's geometry. The only state used here is
 * edgeMaps_, filled on demand and cleared by notifyMeshChanged.
 */
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include "yol/DataInterfaceBase/DIFailure.h"

#include <algorithm>
#include <array>

namespace yol {

namespace {

// What a format without such data answers.
template <class T>
const T& nothing() {
    // One object per type that lives until the program ends, so the reference stays valid and two
    // calls give the same map. Lookups here compare an iterator of one call with the end of
    // another and need that.
    static const T empty;
    return empty;
}

// Never returning is part of the declaration, so that methods with a result can end in this call
// without a return statement.
[[noreturn]] void failWithout(const char* what) {
    throw trovdi::DIFailure(trovdi::errorCode::notFound, std::string("Files of this format hold no ") + what + ".");
}

[[noreturn]] void failToWrite() {
    throw trovdi::DIFailure(trovdi::errorCode::unsupportedType, "Files of this format can't be changed.");
}

} // namespace

// Each tag begins with a blank, as NameMap puts it straight after the name: "Inlet" becomes "Inlet
// Boundary". Kinds without a tag give an empty string, and NameMap then tells equal names apart by
// number alone.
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

// The list is built at the first call and then shared, so the reference may be kept.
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

// --- The case

const std::map<int, trovdi::DITransientInfo>& TROVDIImp::getTransientInfoMap() const {
    return nothing<std::map<int, trovdi::DITransientInfo>>();
}

// There are no steps to change to, and false says so without an exception.
bool TROVDIImp::setCurrentTimestep(int) {
    return false;
}

// Looks for the path as a key in eight maps. Variables, turbo components and blade rows are not
// among them, so their names don't count as objects here.
bool TROVDIImp::isResObject(const std::string& path) const {
    return getDomainInfoMap().count(path) || getBoundaryInfoMap().count(path) || getSubDomainInfoMap().count(path) ||
           getPrimitiveInfoMap().count(path) || getCompositeInfoMap().count(path) || getSurfaceInfoMap().count(path) ||
           getParticleTrackInfoMap().count(path) || getParticleSetInfoMap().count(path);
}

// --- Domains and regions

const std::map<std::string, trovdi::DIDomainInfo>& TROVDIImp::getDomainInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIDomainInfo>>();
}

// The names are the keys of the map, so they come sorted and without repeats.
std::vector<std::string> TROVDIImp::getDomainNames() const {
    std::vector<std::string> names;
    for (const auto& [path, info] : getDomainInfoMap())
        names.push_back(path);
    return names;
}

// An unknown domain gives an empty name, not an exception.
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

// An empty mesh could be taken for a real one, so the lack of one is an exception here and in
// getDomainMeshInfo.
trovdi::DIDomainGeometry TROVDIImp::getDomainGeometry(const std::string&, int) {
    failWithout("mesh");
}

trovdi::DIMeshSize TROVDIImp::getDomainMeshInfo(const std::string&) const {
    failWithout("mesh");
}

// Unlike getDomainGeometry this does not throw: an empty optional tells the caller that
// coordinates can't be had on their own.
std::optional<std::vector<float>> TROVDIImp::readVertexCoordinates(const std::string&) {
    return std::nullopt;
}

// Builds the map at the first request for a domain and keeps it, as that takes a pass over the
// whole mesh. The map stays owned by edgeMaps_; the pointer holds until notifyMeshChanged names
// the domain. Null means an unknown domain, which is not remembered, so a later call looks again.
const trovdi::EdgeMap* TROVDIImp::getEdgeMap(const std::string& domain) {
    const auto known = edgeMaps_.find(domain);
    if (known != edgeMaps_.end())
        return known->second.get();
    if (!getDomainInfoMap().contains(domain))
        return nullptr;
    // The right side of an assignment is evaluated first. If reading the geometry throws, no entry
    // has been made yet; an empty one would be returned as null by the next call.
    return (edgeMaps_[domain] = std::make_unique<trovdi::EdgeMap>(getDomainGeometry(domain))).get();
}

// Destroys the maps of these domains, so pointers from getEdgeMap must be dropped before and
// fetched anew. Domains without a map are passed over.
void TROVDIImp::notifyMeshChanged(const std::set<std::string>& domains) {
    for (const std::string& domain : domains)
        edgeMaps_.erase(domain);
}

// --- Variables

const std::map<std::string, trovdi::DIVariableInfo>& TROVDIImp::getVariableInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIVariableInfo>>();
}

// The domain is ignored: a variable that is known at all counts as present in each.
bool TROVDIImp::hasVariable(const std::string& name, const std::string&) const {
    return getVariableInfoMap().count(name) > 0;
}

// Goes by the name alone: 1 for a known variable, whatever its locationKind, and 0 for an unknown
// one.
int TROVDIImp::getVariableLocationFlags(const std::string& name) const {
    return getVariableInfoMap().count(name) > 0 ? 1 : 0;
}

trovdi::DIFieldData TROVDIImp::readVertexVariable(const std::string&, const std::string&, int) {
    failWithout("values at vertices");
}

trovdi::DISetValues TROVDIImp::readFaceVariable(const std::string&, const std::string&, int) {
    failWithout("values on faces");
}

trovdi::DISetValues TROVDIImp::readElementVariable(const std::string&, const std::string&, int) {
    failWithout("values in elements");
}

// Having no hybrid values is an ordinary case, so it is reported by a flag where the other reads
// of variables throw. `values` and `vertices` stay empty; callers have to look at `nothing` first.
trovdi::DIHybridData TROVDIImp::readHybridVariable(const std::string&, const std::string&, int) {
    trovdi::DIHybridData data;
    data.nothing = true;
    return data;
}

std::vector<std::string> TROVDIImp::getFlowVariableNames(trovdi::DIFlowType, const std::string&) const {
    return {};
}

// --- Phases, flows, frames of reference

std::vector<std::string> TROVDIImp::getPhases(int, const std::string&) const {
    return {};
}

bool TROVDIImp::hasPhase(const std::string& domain, const std::string& phase) const {
    // 7 is 1 + 2 + 4, the kinds that the methods below ask for one at a time.
    const std::vector<std::string> phases = getPhases(7, domain);
    return std::find(phases.begin(), phases.end(), phase) != phases.end();
}

// Counts phases of kind 1 only: one of these beside one of kind 2 is not multiphase.
bool TROVDIImp::isMultiphase(const std::string& domain) const {
    return getPhases(1, domain).size() > 1;
}

// The second test matters for a domain without phases of either kind, which is not solid. With the
// empty list of getPhases above, the answer is false.
bool TROVDIImp::isSolid(const std::string& domain) const {
    return getPhases(1, domain).empty() && !getPhases(2, domain).empty();
}

std::string TROVDIImp::getPhaseType(const std::string& phase) const {
    // The order decides: a phase listed under both kinds is a "PARTICLE".
    static constexpr std::array<std::pair<int, const char*>, 2> kinds = {{{4, "PARTICLE"}, {2, "SOLID"}}};
    for (const auto& [kind, type] : kinds) {
        const std::vector<std::string> phases = getPhases(kind, "");
        if (std::find(phases.begin(), phases.end(), phase) != phases.end())
            return type;
    }
    // Also the answer for a phase that no list holds, so this can't serve to test whether a phase
    // exists; hasPhase does that.
    return "FLUID";
}

FieldValues TROVDIImp::readEdgeFlow(trovdi::DIFlowType, const std::string&, const std::string&,
                                    const std::vector<float>&) {
    failWithout("flows through edges");
}

// An empty optional leaves the caller free to get the flow in another way, while readEdgeFlow
// throws.
std::optional<trovdi::DIFlowData> TROVDIImp::readBoundaryFlow(trovdi::DIFlowType, const std::string&,
                                                              const std::string&, const trovdi::DIFaceSet&, int) {
    return std::nullopt;
}

// --- Turbomachinery and blade rows

const std::map<std::string, trovdi::DITurboComponentInfo>& TROVDIImp::getTurboComponentInfoMap() const {
    return nothing<std::map<std::string, trovdi::DITurboComponentInfo>>();
}

std::vector<std::string> TROVDIImp::getTurboRegionDefinition(const std::string&, const std::string&,
                                                             const std::vector<std::string>&) {
    return {};
}

const std::map<std::string, trovdi::DITBRInfo>& TROVDIImp::getTBRInfoMap() const {
    return nothing<std::map<std::string, trovdi::DITBRInfo>>();
}

// --- Surfaces, tracks, clouds

const std::map<std::string, trovdi::DIResultsSurfaceInfo>& TROVDIImp::getSurfaceInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIResultsSurfaceInfo>>();
}

// getSurfaceInfoMap lists no surfaces, so a caller that goes by that map does not get here. The
// same holds for the tracks and clouds below.
trovdi::DISurfaceGeometry TROVDIImp::getSurfaceGeometry(const std::string&, int) {
    failWithout("surfaces");
}

trovdi::DIFieldData TROVDIImp::getSurfaceVariable(const std::string&, const std::string&, int) {
    failWithout("surfaces");
}

const std::map<std::string, trovdi::DIParticleTrackInfo>& TROVDIImp::getParticleTrackInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIParticleTrackInfo>>();
}

std::vector<float> TROVDIImp::readParticleTrackVariable(const std::string&, const std::string&, int) {
    failWithout("particle tracks");
}

const std::map<std::string, trovdi::DIParticleSetInfo>& TROVDIImp::getParticleSetInfoMap() const {
    return nothing<std::map<std::string, trovdi::DIParticleSetInfo>>();
}

std::vector<float> TROVDIImp::getParticleSetCoordinates(const std::string&) {
    failWithout("particle clouds");
}

trovdi::DIFieldData TROVDIImp::getParticleSetVariable(const std::string&, const std::string&) {
    failWithout("particle clouds");
}

// --- Texts

const std::vector<std::string>& TROVDIImp::getExpressions() const {
    return nothing<std::vector<std::string>>();
}

const std::set<std::string>& TROVDIImp::getExpressionNames() const {
    return nothing<std::set<std::string>>();
}

// --- Writing back

bool TROVDIImp::hasBackup(const std::string&, const std::string&, const std::string&) const {
    return false;
}

void TROVDIImp::restoreBackup(const std::string&, const std::string&, const std::string&) {
    failToWrite();
}

void TROVDIImp::createBackup(const std::string&, const std::string&, const std::string&,
                             const std::vector<std::string>&) {
    failToWrite();
}

std::vector<std::string> TROVDIImp::getBackupExpressions(const std::string&, const std::string&,
                                                         const std::string&) const {
    return {};
}

// Fails before looking at any argument, so even an empty list of values is refused.
void TROVDIImp::writeVariableData(const std::string&, const std::string&, const std::vector<float>&, int) {
    failToWrite();
}

void TROVDIImp::writeHybridVariableData(const std::string&, const std::string&, const std::vector<float>&, int) {
    failToWrite();
}

void TROVDIImp::writeTextList(const std::string&, const std::vector<std::string>&) {
    failToWrite();
}

// --- For TROVDI

void TROVDIImp::addTimestep(const trovdi::DITransientInfo&) {
    failToWrite();
}

void TROVDIImp::removeTimestep(int) {
    failToWrite();
}

} // namespace yol
