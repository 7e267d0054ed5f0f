/*
 * Makes the regions of a definition or results file in the model, zone by zone, and then their
 * connections, glued links, shells, priorities and group names. The constructor does it all, in an
 * order that matters: the names of assemblies or physics objects and the labels of the zones are
 * gathered first, so that addRegion can give each region a name that clashes with none of them.
 * Links need the finished regions, and groups are resolved last, from the names that the regions
 * really got. Numbers in the file count from 1 and are lowered by 1 for the lists here;
 * contradictions in the data end in a refusal of the file.
 */
#include "gtm_common/import/DefTopology.h"

#include "gtm_common/support/Debug.h"

namespace gtm {

DefTopology::DefTopology(ImportedMesh& imported, const DefFile& file, bool hasOldNames)
    : imported_(imported), file_(file), zoneCount_(file.readCountOfParts({"G/NZN"})) {
    const Routine routine("ImportedMesh_loadTopologyFromDef",
                          "Load the topology directly from a definition/results file.");
    // Counts are believed when a list is as long.
    const int volumeCount = std::ssize(file.readInts({"G/KVLZN"}, file.readCount({"G/NVL"})));
    const int surfaceCount = std::ssize(file.readInts({"G/KSFSF"}, file.readCount({"G/NSF"})));
    // The entries start as null, which marks a number that no zone has claimed yet; addRegion
    // relies on this to find repeats.
    volumes.resize(volumeCount);
    surfaces.resize(surfaceCount);

    imported.readRegionMap(file, {"G/ATLAS/PRIMARY"});
    if (imported.hasRegionMap)
        readAssemblyNames(volumeCount, surfaceCount);
    else
        readPhysicsNames(volumeCount, surfaceCount);
    // The map points into givenNames_, so that list must not grow from here on. If a name is given
    // twice, the first one stays.
    for (const GivenName& given : givenNames_)
        reserved_.emplace(given.name, &given);
    readLabels();

    readVolumes(volumeCount);
    readSurfaces(hasOldNames);
    readLinks();
    ImportedMesh::readShells(file, "G/", 1, volumes, surfaces);
    ImportedMesh::readPriorities(file, {"G/KPRSF"}, surfaces);
    ImportedMesh::readPriorities(file, {"G/KPRVL"}, volumes);
    resolveNames();
}

// The result is a name even when the file has the data set at neither place, so callers test it
// with has() where the set is optional.
DataSetName DefTopology::inZone(const std::string& what, const std::string& where) const {
    return zoneCount_ == 1 && !file_.has({what, where}) ? DataSetName{what} : DataSetName{what, where};
}

// For each name four counts, of volumes, surfaces, lines and points, and then their numbers.
void DefTopology::readAssemblyNames(int volumeCount, int surfaceCount) {
    if (!file_.has({"G/ATLAS/CLBAS"}))
        return;
    const DataSetName recordsName{"G/ATLAS/KRGAS"};
    const std::vector<int> records = file_.readNumbers(recordsName, 0, INT_MAX);
    std::span<const int> rest = records;
    // Cuts the next numbers off the front of what is left. The counts were read with a lower limit
    // of 0, so they do not turn into huge sizes here.
    const auto take = [&](size_t count) {
        if (count > rest.size())
            file_.refuse(recordsName, "The data set ends within an assembly.");
        return std::exchange(rest, rest.subspan(count)).first(count);
    };
    const auto takeRegions = [&](size_t count, int limit) {
        std::vector<int> numbers;
        for (const int number : take(count)) {
            if (number < 1 || number > limit)
                file_.refuse(recordsName, format("The number %d is not in the range [1, %d].", number, limit));
            numbers.push_back(number - 1);
        }
        return numbers;
    };
    for (const std::string& name : file_.readStrings({"G/ATLAS/CLBAS"})) {
        const std::span<const int> counts = take(4);
        // Braces evaluate their items from left to right, so the volumes are taken before the
        // surfaces, as the records have them. With the counts 2 1 0 3, two volumes and one surface
        // are kept and three points skipped.
        GivenName given{name, takeRegions(counts[0], volumeCount), takeRegions(counts[1], surfaceCount)};
        // Added as size_t, since the sum of two counts can exceed an int.
        take(size_t(counts[2]) + size_t(counts[3]));
        // A name that cannot be reserved is dropped only after its numbers are taken, so that the
        // next name starts at its own counts.
        if (imported_.model.topology->nameManager->reserveName(name))
            givenNames_.push_back(std::move(given));
    }
}

void DefTopology::readPhysicsNames(int volumeCount, int surfaceCount) {
    const DataSetName catalogue{"G/TOPCAT"};
    const Names rows = file_.has(catalogue) ? file_.readStrings(catalogue) : Names();
    for (const std::string category : {"ZN", "VP", "BCP"}) {
        const bool isBoundary = category == "BCP";
        const std::string lists = (isBoundary ? "SF" : "VL") + category;
        std::optional<Lists> members;
        // Each object has four strings; the name is the first, the tag the second and the category
        // the fourth. An incomplete group at the end is ignored.
        for (size_t row = 0; row + 4 <= rows.size(); row += 4) {
            if (!rows[row + 3].starts_with(category))
                continue;
            // Read when the first object of the category turns up, so a file without one need not
            // have these lists.
            if (!members)
                members = file_.readLists({"G/K" + lists}, {"G/IP" + lists}, DefFile::anyCount, 1,
                                          isBoundary ? surfaceCount : volumeCount);
            const std::string& tag = rows[row + 1];
            // The tag "BCP12" gives 12. The minimum keeps the pointer inside a tag shorter than
            // its category, which then reads as 0 and is refused below.
            const size_t number = std::strtoul(tag.c_str() + std::min(tag.size(), category.size()), nullptr, 10);
            if (number < 1 || number > members->size())
                file_.refuse(catalogue, format("The file has no \"%s\".", tag));
            GivenName& given = givenNames_.emplace_back(GivenName{rows[row], {}, {}});
            (isBoundary ? given.surfaces : given.volumes) = (*members)[number - 1];
        }
    }
}

// Collects the labels of all zones before a region is made, so that a suffix added in one zone
// does not take a label that a later zone needs.
void DefTopology::readLabels() {
    for (int number = 1; number <= zoneCount_; ++number)
        for (const char* const what : {"G/CLBVL", "G/CLBSF"})
            if (const DataSetName labels = inZone(what, format("ZN%d", number)); file_.has(labels))
                for (const std::string& label : file_.readStrings(labels))
                    labels_.insert(label);
}

void DefTopology::readVolumes(int count) {
    const DataSetName numbersName{"G/KVLZN"};
    // One list runs through all zones. With 2 and 1 volumes and the numbers 3 1 2, the first zone
    // gets the indices 2 and 0 and the second gets 1. The length of this list gave the number of
    // volumes, so once repeats are refused no entry of volumes stays null.
    const std::vector<int> numbers = file_.readNumbers(numbersName, 1, count);
    size_t next = 0;
    for (int number = 1; number <= zoneCount_; ++number) {
        Zone& zone = zones.emplace_back(Zone{format("ZN%d", number), {}, {}});
        const DataSetName labels = inZone("G/CLBVL", zone.where);
        const Names names = file_.has(labels) ? file_.readStrings(labels) : Names();
        const size_t inThisZone = names.empty() ? file_.readCount(inZone("G/NVL", zone.where)) : names.size();
        // The position never passes the end of the list, so this difference cannot wrap around.
        if (inThisZone > numbers.size() - next)
            file_.refuse(numbersName, "The zones have more volumes than the file.");
        for (size_t i = 0; i < inThisZone; ++i) {
            zone.volumes.push_back(numbers[next++] - 1);
            addRegion(volumes, zone.volumes.back(), names.empty() ? format("ZN%d.VL%d", number, i + 1) : names[i],
                      numbersName);
        }
    }
    if (next != numbers.size())
        file_.refuse(numbersName, "The file has more volumes than its zones.");
}

void DefTopology::readSurfaces(bool hasOldNames) {
    for (Zone& zone : zones) {
        const DataSetName numbersName = inZone("G/KSFFS", zone.where), labels = inZone("G/CLBSF", zone.where);
        const std::vector<int> numbers =
            file_.readNumbers(numbersName, 1, std::ssize(surfaces), file_.readCount(inZone("G/NFS", zone.where)));
        const Names names = file_.has(labels) ? file_.readStrings(labels) : Names();
        for (size_t i = 0; i < numbers.size(); ++i) {
            const int surface = zone.surfaces.emplace_back(numbers[i] - 1);
            // For the numbers 3 1 2 and the names A B C, surface 3 is called A, but C in an old
            // file.
            const size_t place = hasOldNames && zoneCount_ == 1 ? surface : i; // old files list names by surface
            const bool hasName = names.size() == numbers.size() && place < names.size();
            addRegion(surfaces, surface, hasName ? names[place] : format("%s.FS%d", zone.where, i + 1), numbersName);
        }
    }
    // The number of surfaces comes from another list than the zones' face sets, so a surface
    // without a zone has to be looked for here.
    if (std::ranges::count(surfaces, nullptr) > 0)
        file_.refuse({"G/NSF"}, "The file has more surfaces than its zones.");
}

// A region may have a name of the physics that stands for nothing else.
void DefTopology::addRegion(Regions& regions, int number, const std::string& name, const DataSetName& source) {
    if (regions[number])
        file_.refuse(source, format("The number %d is used twice.", number + 1));
    const bool isVolume = &regions == &volumes;
    // If "Wall" is a boundary of just this surface, the surface may take the name. If the boundary
    // has a second surface, the name stays reserved and the region becomes "Wall 2".
    if (const auto found = reserved_.find(name);
        found != reserved_.end() && found->second && !imported_.hasRegionMap &&
        (isVolume ? found->second->volumes : found->second->surfaces) == std::vector{number})
        reserved_.erase(found);
    std::string unique = name;
    // The file's own label is tried first and is not checked against the labels; made-up names
    // are. If "Wall" is taken and "Wall 2" is the label of another region, the result is "Wall 3".
    // The successful emplace also reserves the name.
    for (int suffix = 2; (unique != name && labels_.contains(unique)) || !reserved_.emplace(unique, nullptr).second;)
        unique = format("%s %d", name, suffix++);
    regions[number] =
        imported_.regions.emplace_back(&Region::create(imported_.model.manager(), unique, isVolume ? 3 : 2));
}

void DefTopology::readLinks() {
    const int count = std::ssize(surfaces);
    const auto check = [&](const Connection* made, const char* verb, int own, int other) {
        if (!made)
            fail(GTM_I_INTERNAL_ERROR, "ImportedMesh_loadTopologyFromDef", "Unable to %s regions %s and %s.\n", verb,
                 surfaces[own]->displayName(), surfaces[other]->displayName());
    };
    // The entry is the number of the neighbour, or 0 for none. A pair is made from the entry of
    // its lower surface, so that it is not connected twice when both sides list it; a surface that
    // names itself is passed over.
    const std::vector<int> neighbours = file_.readNumbers({"G/KSFSF"}, 0, count);
    for (int own = 0; own < count; ++own)
        if (const int other = neighbours[own] - 1; other > own)
            check(surfaces[own]->connectNeighbour(*surfaces[other]), "connect", own, other);
    if (!file_.has({"G/IPGSFSF"}))
        return;
    const Lists glued = file_.readLists({"G/KGSFSF"}, {"G/IPGSFSF"}, count, 1, count);
    for (int own = 0; own < count; ++own)
        for (const int other : glued[own])
            if (other > own)
                check(surfaces[own]->glueNeighbour(*surfaces[other]), "glue", own, other);
}

// Assemblies keep the regions themselves, while physics objects become composites of region names.
// Those names may have got a suffix in addRegion, so this must come after the regions are made.
void DefTopology::resolveNames() {
    for (const GivenName& given : givenNames_) {
        Regions members;
        for (const int surface : given.surfaces)
            members.push_back(surfaces[surface]);
        for (const int volume : given.volumes)
            members.push_back(volumes[volume]);
        if (imported_.hasRegionMap)
            imported_.assemblyNames.push_back({given.name, members});
        else
            imported_.composites.push_back(Composite::unionOf(given.name, namesOf(members)));
    }
}

} // namespace gtm
