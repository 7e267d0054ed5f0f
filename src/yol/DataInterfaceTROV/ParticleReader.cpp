/*
 * Reads particle tracks and clouds from the results file of the current mesh and hands out their
 * values on request. The constructor builds the descriptive records, with readMaterial for each
 * track material and readCloud for each cloud, and keeps a catalogue of variables beside each
 * record. Later calls look up that catalogue, fetch the field through open_ and convert its units,
 * so the case must outlive the reader. Track values are asked for by the solver name that
 * readMaterial composes, cloud values by cloud path and variable name.
 */
#include "yol/DataInterfaceTROV/ParticleReader.h"

#include "io/PointerLists.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceTROV/FieldReader.h"

#include <algorithm>

namespace yol {

namespace {

[[noreturn]] void damaged(const std::string& what, const std::string& where) {
    throw trovdi::DIFailure(trovdi::errorCode::corrupt,
                            "The particle data are damaged (" + what + " at " + where + ").");
}

// The node numbers of each track; [0] unused.
std::vector<std::vector<int>> trackLists(const ResultsFile& file, const char* pointersName, const char* valuesName,
                                         const std::string& where, size_t tracks) {
    const std::vector<int> pointers = file.integers(pointersName, where), values = file.integers(valuesName, where);
    // Without pointers no track has nodes here, but the result still has tracks + 1 lists, so that
    // callers can index it by track number.
    if (pointers.empty())
        return std::vector<std::vector<int>>(tracks + 1);
    auto lists = solverfile::splitAtPointers(values, pointers);
    // With another number of lists than tracks, nodes would be assigned to the wrong tracks.
    if (!lists || lists->size() != tracks)
        damaged(pointersName, where);
    // An empty list in front puts track t at [t]: {a, b} becomes {{}, a, b}.
    lists->emplace(lists->begin());
    return std::move(*lists);
}

constexpr const char* positions = "R/PT/CRD";

} // namespace

ParticleReader::ParticleReader(OpenCase& open, bool withTracks) : open_(open) {
    const ResultsFile& file = open.file(open.currentMesh().path);
    const std::vector<std::string> materials = withTracks ? file.strings("R/PT/NAME") : std::vector<std::string>();
    // The position in the name list gives the tag: the first material gets number 1 and reads the
    // sets of "PT1".
    for (size_t i = 0; i < materials.size(); ++i)
        readMaterial(open, int(i + 1), materials[i]);
    const std::vector<std::string> cloudNames = file.strings("R/PC/NAME");
    for (size_t i = 0; i < cloudNames.size(); ++i)
        readCloud(open, int(i + 1), cloudNames[i]);
}

void ParticleReader::readMaterial(OpenCase& open, int number, const std::string& name) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    const ResultsFile& file = open.file(mesh.path);
    const std::string tag = "PT" + std::to_string(number);
    const std::string& path = open.names().path("Res PT for " + name, TROVDIImp::particleTrackName);

    trovdi::DIParticleTrackInfo& info = tracks_[path];
    info.material = name;
    info.source = path;
    for (const std::string& boundary : file.strings("R/PT/START", tag))
        info.startBoundaries.push_back(open.names().regionPath(boundary));
    for (const std::string& boundary : file.strings("R/PT/END", tag))
        info.endBoundaries.push_back(open.names().regionPath(boundary));
    // The start boundaries determine the number of tracks; diameters, offsets and node lists are
    // sized or checked against it.
    const size_t tracks = info.startBoundaries.size();
    info.trackCount = unsigned(tracks);
    for (size_t t = 1; t <= tracks; ++t)
        info.trackNumbers.insert(int(t));
    info.diameters = file.floats("R/PT/DIAM", tag);
    // Slot 0 is a filler as in the node lists. With 2 tracks, {5, 7} becomes {undefined, 5, 7};
    // the resize then pads a short list with undefined and cuts a long one.
    info.diameters.insert(info.diameters.begin(), trovdi::undefined);
    info.diameters.resize(tracks + 1, trovdi::undefined);
    info.diameterUnits = file.text("R/PT/UNITS", tag);
    info.travelTimeOffsets.resize(tracks + 1, 0);
    // Positions under zone 0 mean that one node numbering serves all zones; trackValues makes the
    // same distinction.
    info.singleNumbering = file.has(positions, tag + "/" + zoneTag(0));

    Source& source = trackSources_[tag];
    source.tag = tag;
    source.variables.add(file, tag);
    source.variables.updateUnits(open.units());
    // With numbering by zone, place 0 is kept as well, so that the index in the lists below equals
    // the zone number.
    const size_t places = info.singleNumbering ? 1 : mesh.topology.zones.size() + 1;
    for (size_t zone = 0; zone < places; ++zone) {
        const std::string where = tag + "/" + zoneTag(int(zone));
        const bool hasData = file.has(positions, where);
        // Every place adds an entry to coordinateNames, nodes, crossings and variables, even
        // without positions; otherwise the indices of later zones would shift.
        info.coordinateNames.push_back(hasData ? tag + "/" + positions : "");
        info.nodes.push_back(trackLists(file, "R/PT/IPNODE", "R/PT/KNODE", where, tracks));
        info.crossings.emplace_back();
        for (std::vector<int>& nodes : trackLists(file, "R/PT/IPCROSS", "R/PT/KCROSS", where, tracks))
            info.crossings.back().push_back({std::move(nodes)});
        info.variables.emplace_back();
        if (!hasData)
            continue;
        // Three coordinates make a node, so 30 floats are 10 nodes: node numbers 1 to 10 pass the
        // check below, 0 and 11 are reported as damage.
        const size_t nodeCount = file.file().header(*file.file().latest(positions, where)).size() / 3;
        for (const std::vector<int>& track : info.nodes.back())
            for (const int node : track)
                if (node < 1 || size_t(node) > nodeCount)
                    damaged("R/PT/KNODE", where);
        for (const auto& [userName, record] : source.variables.infos()) {
            info.variables.back().push_back(record);
            // The full name is what trackValues takes apart again: "PT1/V/X" leads to the tag
            // "PT1" and the data set "V/X".
            info.variables.back().back().solverName = tag + "/V/" + record.solverName;
        }
    }
}

std::vector<float> ParticleReader::trackValues(const OpenCase::DomainPlace& place, const std::string& name,
                                               int components) const {
    // The part before the first slash is the tag. A name without a slash is refused just like an
    // unknown tag.
    const size_t slash = name.find('/');
    const auto source = trackSources_.find(name.substr(0, slash));
    if (source == trackSources_.end() || slash == std::string::npos)
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There are no particle data " + name + ".");
    const std::string what = name.substr(slash + 1), tag = source->second.tag;
    // Zone 0 is tried first, since a common numbering holds the nodes of all domains; only without
    // positions there is the zone of the given domain used.
    std::string where = tag + "/" + zoneTag(0);
    if (!open_.latest(positions, where, -1).set)
        where = tag + "/" + zoneTag(place.number);
    const OpenCase::Field field = open_.latest(what, where, -1), nodes = open_.latest(positions, where, -1);
    if (!field.set || !nodes.set)
        throw trovdi::DIFailure(trovdi::errorCode::notFound,
                                "There are no particle data " + name + " at " + where + ".");

    // Positions are lengths. For a variable, the conversion is replaced by the one for the
    // dimensions in its catalogue entry.
    FileUnits::Conversion conversion = open_.units().lengths();
    if (what != positions)
        for (const auto& [userName, info] : source->second.variables.infos())
            if ("V/" + info.solverName == what)
                conversion = open_.units().toBase(UnitDimensions(info.dimensions));
    // The number of nodes comes from the header of the positions, so that the values are read for
    // the same nodes that the track lists refer to.
    const FieldValues read =
        readValues(field, nodes.file->file().header(*nodes.set).size() / 3, components, conversion);
    std::vector<float> values = {0}; // nodes count from 1
    values.insert(values.end(), read.begin(), read.end());
    return values;
}

void ParticleReader::readCloud(OpenCase& open, int number, const std::string& name) {
    const OpenCase::Mesh& mesh = open.currentMesh();
    const ResultsFile& file = open.file(mesh.path);
    const std::string& path = open.names().path(name, TROVDIImp::particleCloudName);
    Source& source = cloudSources_[path];
    source.tag = "PC" + std::to_string(number);
    source.variables.add(file, source.tag);
    source.variables.updateUnits(open.units());
    trovdi::DIParticleSetInfo& info = clouds_[path];
    info.name = path;
    const std::vector<int> zones = file.integers("R/PC/ZONES", source.tag);
    // An empty zone list means that the cloud belongs to every domain of the mesh.
    for (const auto& [domain, zone] : mesh.domains)
        if (zones.empty() || std::find(zones.begin(), zones.end(), zone) != zones.end())
            info.domains.push_back(domain);
    for (const auto& [variableName, variable] : source.variables.infos())
        info.variables.push_back(variable);
}

// Shared lookup of the cloud methods: an unknown path throws notFound, so callers get a valid
// reference.
const ParticleReader::Source& ParticleReader::cloudSource(const std::string& cloud) const {
    const auto source = cloudSources_.find(cloud);
    if (source == cloudSources_.end())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There is no particle cloud " + cloud + ".");
    return source->second;
}

std::vector<float> ParticleReader::cloudPositions(const std::string& cloud) const {
    const OpenCase::Field field = open_.field("R/PC/CRD", cloudSource(cloud).tag, -1);
    if (!field.set)
        return {}; // no particles at this timestep
    std::vector<float> xyz = field.file->file().floats(*field.set);
    open_.units().lengths().apply(xyz);
    return xyz;
}

// An unknown cloud or variable throws, while a variable without values at this time gives a result
// marked undefined.
trovdi::DIFieldData ParticleReader::cloudValues(const std::string& cloud, const std::string& variable) const {
    const Source& source = cloudSource(cloud);
    const VariableCatalogue::Entry* entry = source.variables.find(variable);
    if (!entry)
        throw trovdi::DIFailure(trovdi::errorCode::notFound, cloud + " has no variable " + variable + ".");
    trovdi::DIFieldData read;
    read.components = entry->components;
    // The particle count is derived from the positions, which are read in full for it: 12 floats
    // make 4 particles.
    read.values = readField(open_, *entry, source.tag, cloudPositions(cloud).size() / 3, -1);
    read.undefined = read.values.empty();
    return read;
}

} // namespace yol
