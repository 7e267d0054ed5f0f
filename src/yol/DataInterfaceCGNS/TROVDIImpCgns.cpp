#include "yol/DataInterfaceCGNS/TROVDIImpCgns.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceCGNS/CgnsModule.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <fstream>
#include <new>

namespace yol {

using trovdi::DIFailure;
using trovdi::errorCode::notFound;

namespace {

constexpr int vertexBit = 1, elementBit = 8;

FileUnits unitsOf(const CgnsBase& base) {
    FileUnits units;
    units.set(base.units);
    return units;
}

} // namespace

TROVDIImpCgns::TROVDIImpCgns(DIOpenOptions options)
    : caseName_(options.caseName), file_(options.file), base_(file_), names_(std::move(options.generator)),
      units_(unitsOf(base_)),
      variables_(file_, base_, options.translateNames, Preferences::instance()->getBoolValue("Define CGNS Vectors")) {
    for (const CgnsBase::Step& step : base_.steps) {
        trovdi::DITransientInfo& info = timesteps_[step.number];
        info.timestep = step.number;
        info.time = float(step.time);
        info.isFull = true;
        info.isFinalState = step.number == base_.steps.back().number;
        info.fileName = file_.path();
    }
    currentTimestep_ = getTimestepOfFinalState();
    for (size_t zone = 1; zone <= base_.zones.size(); ++zone)
        elementSets_.push_back(findElementSets(file_, base_, int(zone)));
    describeRegions(!Preferences::instance()->getBoolValue("Disable Region Load"));
    describeInterfaces();
    if (options.precalculateRanges)
        calculateRanges();
}

int TROVDIImpCgns::guard(const std::function<void()>& work) const {
    try {
        work();
        return 0;
    } catch (const DIFailure& failure) {
        lastFailure_ = {failure.code, failure.what()};
    } catch (const std::bad_alloc&) {
        lastFailure_ = {trovdi::errorCode::outOfMemory, "Not enough memory."};
    }
    return lastFailure_.code;
}

trovdi::DIError TROVDIImpCgns::getErrorMessage(int code) const {
    return code == lastFailure_.code ? lastFailure_ : TROVDIImp::getErrorMessage(code);
}

void TROVDIImpCgns::describeRegions(bool withMeshRegions) {
    for (size_t z = 0; z < base_.zones.size(); ++z) {
        const CgnsBase::Zone& zone = base_.zones[z];
        const std::string& domain = names_.path(zone.name, domainName);
        domainPaths_.push_back(domain);
        domains_[domain].path = domain;
        domains_[domain].solverName = "ZN" + std::to_string(z + 1);
        domains_[domain].resultsFile = file_.path();

        patchPaths_.emplace_back();
        for (size_t p = 0; p < zone.patches.size(); ++p) {
            const CgnsBase::Patch& patch = zone.patches[p];
            // A condition may go on through several zones; a connectivity is one side of two.
            const std::string name = patch.donorZone.empty() ? patch.name : zone.name + " " + patch.name;
            const std::string& path = names_.path(name, boundaryName);
            patchPaths_.back().push_back(path);
            trovdi::DIBoundaryInfo& boundary = boundaries_[path];
            boundary.path = path;
            boundary.solverName = patch.name;
            if (boundary.type.empty())
                boundary.type = patch.type;
            trovdi::DIBoundaryGeometryInfo& geometry = boundaryGeometries_[path];
            geometry.name = path;
            geometry.domains.insert(domain);
            if (geometry.faceSets.empty() || geometry.faceSets.back().first != domain)
                geometry.faceSets.emplace_back(domain, std::vector<int>());
            geometry.faceSets.back().second.push_back(int(p + 1));
        }
        for (size_t set = 0; set < elementSets_[z].size() && withMeshRegions; ++set) {
            const int section = elementSets_[z][set].section;
            if (section < 0)
                continue;
            const std::string name = zone.sections[size_t(section)].name;
            const std::string& path =
                names_.path(base_.zones.size() > 1 ? zone.name + " " + name : name, primitive3DName);
            trovdi::DIPrimitiveInfo& primitive = primitives_[path];
            primitive.path = path;
            primitive.internalName = name;
            primitive.domain = domain;
            primitive.domains = {domain};
            primitive.dimension = 3;
            primitive.setNumbers.insert(int(set + 1));
        }
    }
}

// Both sides of a connectivity name each other's zones.
void TROVDIImpCgns::describeInterfaces() {
    std::set<std::pair<size_t, size_t>> paired;
    for (size_t z = 0; z < base_.zones.size(); ++z)
        for (size_t p = 0; p < base_.zones[z].patches.size(); ++p) {
            const CgnsBase::Patch& patch = base_.zones[z].patches[p];
            if (patch.donorZone.empty() || !paired.emplace(z, p).second)
                continue;
            trovdi::DIDomainInterfaceInfo interface;
            interface.side1 = {patchPaths_[z][p]};
            interface.isPeriodic = patch.periodicKind > 0;
            interface.periodicKind = patch.periodicKind;
            const FileUnits::Conversion lengths = units_.lengths();
            for (int c = 0; c < 3; ++c) {
                interface.axisFrom[c] = lengths(patch.centre[c]);
                interface.axisTo[c] = interface.axisFrom[c] + patch.rotation[c];
            }
            for (size_t other = 0; other < base_.zones.size() && interface.side2.empty(); ++other)
                for (size_t q = 0; q < base_.zones[other].patches.size() && interface.side2.empty(); ++q)
                    if (base_.zones[other].name == patch.donorZone &&
                        base_.zones[other].patches[q].donorZone == base_.zones[z].name && !paired.count({other, q})) {
                        paired.emplace(other, q);
                        interface.side2 = {patchPaths_[other][q]};
                    }
            if (!interface.side2.empty())
                interfaces_.push_back(std::move(interface));
        }
}

void TROVDIImpCgns::calculateRanges() {
    for (const auto& [name, entry] : variables_.entries()) {
        trovdi::DIVarRanges all;
        all.isValid = false;
        for (const auto& [step, info] : timesteps_)
            for (size_t zone = 1; zone <= base_.zones.size(); ++zone)
                for (const bool atCells : {false, true})
                    all.merge(
                        trovdi::DIVarRanges::of(readValues(entry, atCells, int(zone), step), int(entry.fields.size())));
        variables_.setRanges(name, all);
    }
}

// --- Timesteps and units

bool TROVDIImpCgns::setCurrentTimestep(int timestep) {
    if (timestep == -1)
        timestep = getTimestepOfFinalState();
    if (timestep != noTimestep && timestep != -1 && !timesteps_.count(timestep))
        return false;
    currentTimestep_ = timestep;
    return true;
}

size_t TROVDIImpCgns::stepIndex(int timestep) const {
    const int number = timestep == -1 ? currentTimestep_ : timestep;
    const auto step = std::find_if(base_.steps.begin(), base_.steps.end(),
                                   [&](const CgnsBase::Step& s) { return s.number == number; });
    return step == base_.steps.end() ? 0 : size_t(step - base_.steps.begin());
}

void TROVDIImpCgns::setBaseUnitNames(const std::vector<std::string>& tenNames) {
    units_.set(tenNames);
    units_.set(base_.units);
    systemBaseUnitsChanged();
}

std::map<int, std::string> TROVDIImpCgns::getFileUnits() const {
    std::map<int, std::string> units;
    for (size_t q = 0; q < base_.units.size(); ++q)
        if (!base_.units[q].empty())
            units[int(q)] = base_.units[q];
    return units;
}

void TROVDIImpCgns::systemBaseUnitsChanged() {
    variables_.updateUnits();
}

// --- Mesh

int TROVDIImpCgns::zoneOf(const std::string& domain) const {
    const auto path = std::find(domainPaths_.begin(), domainPaths_.end(), domain);
    return path == domainPaths_.end() ? 0 : int(path - domainPaths_.begin()) + 1;
}

std::vector<float> TROVDIImpCgns::readVertices(int zoneNumber, int timestep) const {
    const CgnsBase::Zone& zone = base_.zones[size_t(zoneNumber) - 1];
    int grid = 1;
    if (!zone.gridOfStep.empty()) {
        const auto named = std::find(zone.grids.begin(), zone.grids.end(), zone.gridOfStep[stepIndex(timestep)]);
        if (named != zone.grids.end())
            grid = int(named - zone.grids.begin()) + 1;
    }
    if (zone.grids.empty())
        throw DIFailure(trovdi::errorCode::noMesh, "Zone " + zone.name + " has no vertices.");
    const int64_t count = zone.vertices();
    file_.checkSize(count * 3);
    std::vector<float> xyz(size_t(count) * 3);
    const char* names[] = {"CoordinateX", "CoordinateY", "CoordinateZ"};
    for (size_t c = 0; c < 3; ++c) {
        std::vector<float> values;
        if (grid == 1) { // this call leaves out vertices beyond the zone
            const cgsize_t first[3] = {1, 1, 1};
            values.resize(size_t(count));
            file_.check(cg_coord_read(file_.handle(), base_.number, zoneNumber, names[c], CGNS_ENUMV(RealSingle), first,
                                      zone.vertexSize.data(), values.data()));
        } else {
            values = file_.floats(base_.number, {{"Zone_t", zoneNumber}, {"GridCoordinates_t", grid}}, names[c], count);
        }
        for (size_t v = 0; v < size_t(count); ++v)
            xyz[v * 3 + c] = values[v];
    }
    units_.lengths().apply(xyz);
    return xyz;
}

int TROVDIImpCgns::getDomainGeometry(const std::string& domain, trovdi::DIDomainGeometry& mesh, int timestep) {
    return guard([&] {
        const int zone = zoneOf(domain);
        if (!zone)
            throw DIFailure(notFound, "There is no domain " + domain + ".");
        mesh = readCgnsMesh(file_, base_, zone, elementSets_[size_t(zone) - 1], readVertices(zone, timestep));
        mesh.name = domain;
    });
}

int TROVDIImpCgns::getDomainMeshInfo(const std::string& domain, int& vertices, int& elements,
                                     std::set<int>& elementSets) const {
    const int zone = zoneOf(domain);
    if (!zone)
        return notFound;
    vertices = int(base_.zones[size_t(zone) - 1].vertices());
    elements = 0;
    elementSets.clear();
    for (const CgnsElementSet& set : elementSets_[size_t(zone) - 1]) {
        elements += set.count;
        elementSets.insert(int(elementSets.size() + 1));
    }
    return 0;
}

int TROVDIImpCgns::readVertexCoordinates(const std::string& domain, std::vector<float>& xyz, bool& hasData) {
    return guard([&] {
        const int zone = zoneOf(domain);
        hasData = zone && !base_.zones[size_t(zone) - 1].gridOfStep.empty();
        if (hasData)
            xyz = readVertices(zone, -1);
    });
}

// --- Variables

const std::map<std::string, trovdi::DIVariableInfo>& TROVDIImpCgns::getVariableInfoMap() const {
    return variables_.infos();
}

bool TROVDIImpCgns::hasVariable(const std::string& name, const std::string& domain) const {
    const CgnsVariables::Entry* entry = variables_.find(name);
    const int zone = zoneOf(domain);
    if (!entry || domain.empty())
        return entry;
    if (!zone)
        return false;
    const std::vector<CgnsBase::Solution>& solutions = base_.zones[size_t(zone) - 1].solutions;
    return std::any_of(solutions.begin(), solutions.end(), [&](const CgnsBase::Solution& solution) {
        return std::find(solution.fields.begin(), solution.fields.end(), entry->fields[0]) != solution.fields.end();
    });
}

int TROVDIImpCgns::getVariableLocationFlags(const std::string& name) const {
    const CgnsVariables::Entry* entry = variables_.find(name);
    return !entry ? 0 : (entry->isAtVertices ? vertexBit : 0) | (entry->isAtCells ? elementBit : 0);
}

FieldValues TROVDIImpCgns::readValues(const CgnsVariables::Entry& entry, bool atCells, int zoneNumber,
                                      int timestep) const {
    const CgnsBase::Zone& zone = base_.zones[size_t(zoneNumber) - 1];
    // The solution of the timestep; values that don't change may stand in one that belongs to no timestep.
    const auto belongs = [&](const CgnsBase::Solution& solution) {
        const std::vector<std::string>& ofSteps = zone.solutionOfStep;
        return ofSteps.empty() || ofSteps[stepIndex(timestep)] == solution.name ||
               std::find(ofSteps.begin(), ofSteps.end(), solution.name) == ofSteps.end();
    };
    const int64_t count = atCells ? zone.cells() : zone.vertices();
    const size_t components = entry.fields.size();
    for (size_t s = 0; s < zone.solutions.size(); ++s) {
        const CgnsBase::Solution& solution = zone.solutions[s];
        if (!belongs(solution) || solution.isAtCells != atCells ||
            std::find(solution.fields.begin(), solution.fields.end(), entry.fields[0]) == solution.fields.end())
            continue;
        file_.checkSize(count * int64_t(components));
        FieldValues values(size_t(count) * components), component(components > 1 ? size_t(count) : 0);
        for (size_t c = 0; c < components; ++c) {
            const cgsize_t first[3] = {1, 1, 1};
            float* to = components > 1 ? component.data() : values.data();
            file_.check(cg_field_read(file_.handle(), base_.number, zoneNumber, int(s + 1), entry.fields[c].c_str(),
                                      CGNS_ENUMV(RealSingle), first, (atCells ? zone.cellSize : zone.vertexSize).data(),
                                      to));
            for (size_t i = 0; i < component.size(); ++i)
                values[i * components + c] = component[i];
        }
        units_.toBase(entry.dimensions).apply(values);
        return values;
    }
    return {};
}

int TROVDIImpCgns::readVertexVariable(const std::string& name, const std::string& domain, trovdi::DIFieldData& data,
                                      int timestep, trovdi::DIVarRanges* ranges) {
    return guard([&] {
        const CgnsVariables::Entry* entry = variables_.find(name);
        const int zone = zoneOf(domain);
        if (!entry || !zone || !entry->isAtVertices)
            throw DIFailure(notFound, "There are no vertex values of " + name + " in the file.");
        trovdi::DIFieldData read;
        read.components = int(entry->fields.size());
        read.values = readValues(*entry, false, zone, timestep);
        read.undefined = read.values.empty();
        if (read.undefined)
            read.values = {trovdi::undefined};
        else if (ranges)
            *ranges = trovdi::DIVarRanges::of(read.values, read.components);
        data = std::move(read);
    });
}

int TROVDIImpCgns::readElementVariable(const std::string& name, const std::string& domain,
                                       std::map<std::string, FieldValues>& values, int& components, int timestep) {
    return guard([&] {
        const CgnsVariables::Entry* entry = variables_.find(name);
        const int zone = zoneOf(domain);
        if (!entry || !zone || !entry->isAtCells)
            throw DIFailure(notFound, "There are no element values of " + name + " in the file.");
        const FieldValues cells = readValues(*entry, true, zone, timestep);
        const size_t size = entry->fields.size();
        std::map<std::string, FieldValues> read;
        int number = 0;
        for (const CgnsElementSet& set : elementSets_[size_t(zone) - 1]) {
            ++number;
            if (cells.empty())
                continue;
            const size_t end =
                set.cells.empty() ? size_t(set.firstCell + set.count) : size_t(set.cells.back()) + 1; // they ascend
            if (end * size > cells.size())
                throw DIFailure(trovdi::errorCode::corrupt, "There are fewer values of " + name + " than cells.");
            FieldValues elements(size_t(set.count) * size);
            parallelFor(size_t(set.count), 1 << 16, [&](size_t from, size_t to) {
                for (size_t e = from; e < to; ++e) {
                    const size_t cell = set.cells.empty() ? size_t(set.firstCell) + e : size_t(set.cells[e]);
                    std::copy_n(&cells[cell * size], size, &elements[e * size]);
                }
            });
            read[trovdi::getDIElementSetName(number)] = std::move(elements);
        }
        values = std::move(read);
        components = int(size);
    });
}

bool TROVDIImpCgns::variableScatteringNeeded(const std::string& domain) const {
    const int zone = zoneOf(domain);
    return zone && std::ranges::any_of(base_.zones[size_t(zone) - 1].solutions, [](const auto& solution) {
               return solution.isAtCells && !solution.fields.empty();
           });
}

std::vector<std::string> TROVDIImpCgns::getPhases(int kind, const std::string&) const {
    return kind & 1 ? std::vector<std::string>{"Fluid"} : std::vector<std::string>();
}

// --- The module

// Without the library, which loses track of a file that is open while it is asked about it.
std::string CgnsModule::recognise(const std::string& file) const {
    std::string start(1 << 16, '\0');
    std::ifstream stream(file, std::ios::binary);
    stream.read(start.data(), std::streamsize(start.size()));
    start.resize(size_t(stream.gcount()));
    const bool isDatabase =
        start.starts_with("\x89HDF\r\n") || start.substr(0, 32).find("ADF Data") != std::string::npos;
    const bool isNamedSo = file.ends_with(".cgns") || file.ends_with(".cgs");
    if (isDatabase)
        return isNamedSo || start.find("CGNSLibraryVersion") != std::string::npos ? "CGNS" : "";
    return isNamedSo && !start.empty() ? "Bad" : "";
}

std::unique_ptr<TROVDIImp> CgnsModule::open(DIOpenOptions options) const {
    try {
        return std::make_unique<TROVDIImpCgns>(std::move(options));
    } catch (const std::bad_alloc&) {
        throw DIFailure(trovdi::errorCode::outOfMemory, "Not enough memory.");
    }
}

} // namespace yol
