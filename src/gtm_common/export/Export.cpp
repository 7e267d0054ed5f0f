/*
 * Produces a definition file from a model, with its boundaries simplified on request.
 * writeDefFile() builds and checks the zone map, and write() fills the file through a DefWriter
 * and then adds what is wanted from an auxiliary file. A simplification changes the model itself,
 * so it runs as a transaction of the StateManager, and the model returns to its earlier state once
 * the file is written.
 */
#include "gtm_common/export/Export.h"

#include "gtm_common/export/DefWriter.h"
#include "gtm_common/export/Solution.h"
#include "gtm_common/support/ZaqNames.h"

namespace gtm {

namespace {

// Free surfaces that bound the same volume become one.
void mergeSurfaces(Model& model, Patch& boundary) {
    // Only surfaces without connection or gluings are grouped; the others pass through unchanged.
    // With A and B on one volume, C alone on another and D glued, A and B are merged while C and D
    // stay.
    std::map<std::string, Regions> byVolume;
    Regions result;
    for (Region* const surface : boundary.regions)
        (surface->connection || !surface->gluings.empty() ? result : byVolume[surface->boundedRegion()->name])
            .push_back(surface);
    for (const auto& [volume, surfaces] : byVolume)
        std::ranges::copy(surfaces.size() > 1 ? model.mergeRegions(volume, surfaces) : surfaces,
                          std::back_inserter(result));
    boundary.regions = std::move(result);
}

// Composite names of surfaces go; a boundary that is left with one surface gives it its name.
void simplifyBoundaries(Model& model, ZoneMap& map) {
    NameManager& names = *model.topology->nameManager;
    std::set<const Patch*> ofInterfaces;
    for (const DomainInterface& interface : map.interfaces)
        for (const std::vector<const Patch*>& side : interface.boundaries)
            ofInterfaces.insert(side.begin(), side.end());

    std::map<const Patch*, std::string> newNames;
    std::set<const Patch*> changed;
    // The new names are settled while the composite names still exist, since isCompositeName() is
    // asked here. Boundaries of interfaces are neither merged nor renamed, but their locations are
    // rewritten if they use a composite name. The sets and the map hold addresses of elements of
    // map.boundaries, which therefore must not be resized.
    for (const Patch& boundary : map.boundaries) {
        Names composites = parseLocation(boundary.location);
        std::erase_if(composites, [&](const std::string& name) { return !names.isCompositeName(name); });
        if (!composites.empty())
            changed.insert(&boundary);
        if (!ofInterfaces.contains(&boundary) && (boundary.regions.size() > 1 || !composites.empty()))
            newNames[&boundary] =
                boundary.regions.size() == 1 && composites.size() == 1 ? composites[0] : boundary.name;
    }

    Names obsolete = names.getCompositeNames();
    // A composite name is kept only if it can be resolved and contains no surfaces.
    std::erase_if(obsolete, [&](const std::string& name) {
        return names.isNameResolvable(name) && selectRegions(names.resolveName(name, UnknownNames::ignore), 2).empty();
    });
    for (const std::string& name : obsolete)
        names.destroyCompositeName(name);

    // This follows the removal above because a surface may take over the name of a composite. The
    // location is built last, from the names after merging and renaming.
    for (Patch& boundary : map.boundaries) {
        if (newNames.contains(&boundary)) {
            mergeSurfaces(model, boundary);
            if (boundary.regions.size() == 1)
                names.changeRegionName(*boundary.regions[0], newNames[&boundary]);
            boundary.regions = sortedByName(std::move(boundary.regions));
            changed.insert(&boundary);
        }
        if (changed.contains(&boundary))
            boundary.location = buildLocation(namesOf(boundary.regions));
    }
}

// What a mesh has only sometimes, or several times: that of an earlier mesh must not stay beside the new one.
bool describesMesh(const DataSetName& name) {
    static const std::set<std::string> whats = {"G/KGSFSF",  "G/IPGSFSF",
                                                "G/KVLVP",   "G/IPVLVP",
                                                "G/KZNZIF",  "G/IPZNZIF",
                                                "G/KVXPE",   "G/KELPE",
                                                "G/KELPF",   "G/KFCPF",
                                                "G/KVXFC",   "G/KVXVX",
                                                "G/NVX",     "G/NFC",
                                                "G/CRDVX",   "G/NSFZIF",
                                                "G/KZSFZSF", "G/KZFCZFC",
                                                "G/NFCZIF",  "G/NVXZIF",
                                                "G/KZVXZVX", "POST/SURFACE_GROUPS"};
    return name.when == 0 && (whats.contains(name.what) || name.what.starts_with("M/MESHTOCAD/"));
}

void write(const Model& model, const ZoneMap& map, const ExportRequest& request, bool isSimplified) {
    const FileLock lock(request.fileName);
    NewDefFile file(request.fileName);
    // An unsimplified export with an auxiliary file writes no commands here: isWanted lets those
    // of that file through.
    if (isSimplified)
        file.writeIoStrings({"G/COMMANDS"}, zaqWrapLines(updateLocations(*request.commands, map.boundaries)));
    else if (request.auxiliaryFile.empty())
        file.writeIoStrings({"G/COMMANDS"}, zaqWrapLines(request.commands.value_or(Names{""})));
    if (!request.databaseName.empty())
        file.writeChars({"G/CNAMGTM"}, request.databaseName);
    DefWriter writer(model, map, file);
    writer.writeData(request.ordering, !isSimplified);
    if (!request.commands)
        writer.writeSurfaceGroups();
    // A simplified export has already written its own commands, with the new locations, so the old
    // ones must not be copied over them.
    const auto isWanted = [&](const DataSetName& name) {
        return !describesMesh(name) && !(isSimplified && (name.what == "G/FILEDATA" || name.what == "G/COMMANDS"));
    };
    if (!request.auxiliaryFile.empty())
        copyAuxiliaryData(request.auxiliaryFile, isWanted, file);
    // Comes last, so a failure in any step above leaves the new file uncommitted.
    file.commit();
}

} // namespace

void writeDefFile(Model& model, const ExportRequest& request) {
    ZoneMap map = request.commands ? ZoneMap::fromPhysics(*request.commands, request.fileName, *model.topology)
                                   : ZoneMap::fromTopology(*model.topology, request.units);
    map.checkConsistency(*model.topology);
    if (!request.simplifies)
        return write(model, map, request, false);

    StateManager& manager = model.manager();
    const int before = manager.commit();
    manager.transact([&] {
        simplifyBoundaries(model, map);
        // The commit returns a new number only if the simplification changed something. Otherwise
        // the file is written as an unsimplified one, with its projection and its original
        // commands.
        write(model, map, request, manager.commit() != before);
    });
    // transact() goes back only on failure, so a successful export has to undo the simplification
    // itself.
    manager.changeState(before);
}

} // namespace gtm
