/*
 * Translates a model and its zone map into the numbered arrays of a definition file. The
 * constructor gives each volume and surface of the domains an id, and the write methods refer to
 * regions by these ids through idOf() and idsOf(). Lists of varying length go through
 * writeLists(). writeData() runs the parts one after the other, with the meshes and interfaces
 * built and matched in writeMeshes(); writeSurfaceGroups() is a separate step for the caller.
 */
#include "gtm_common/export/DefWriter.h"

#include "gtm_common/model/Projection.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/ZaqNames.h"
#include "gtm_common/units/Units.h"

namespace gtm {

namespace {

template <class Items>
int countOf(const Items& items) {
    return static_cast<int>(items.size());
}

template <class Property>
std::vector<int> listOf(const Regions& regions, Property property) {
    std::vector<int> values;
    for (const Region* const region : regions)
        values.push_back(std::invoke(property, region));
    return values;
}

} // namespace

DefWriter::DefWriter(const Model& model, const ZoneMap& map, NewDefFile& file) : model_(model), map_(map), file_(file) {
    for (const Domain& domain : map.domains) {
        std::ranges::copy(domain.volumes, std::back_inserter(volumes_));
        std::ranges::copy(domain.surfaces(), std::back_inserter(surfaces_));
    }
    // Volumes and surfaces are numbered separately, each from 1 in order of name. A region's id
    // less 1 is thus its index in volumes_ or surfaces_, which writeZoneRegions() relies on.
    for (Regions* const regions : {&volumes_, &surfaces_}) {
        *regions = sortedByName(std::move(*regions));
        for (int i = 0; i < countOf(*regions); ++i)
            ids_[(*regions)[i]] = i + 1;
    }
}

int DefWriter::idOf(const Region* region) const {
    const auto found = ids_.find(region);
    return found == ids_.end() ? 0 : found->second;
}

// Regions that aren't written are left out, so the result can be shorter than the input. Where a
// list needs one entry per region, use listOf() with idOf(), which keeps the 0.
std::vector<int> DefWriter::idsOf(const Regions& regions) const {
    std::vector<int> ids = listOf(regions, [&](const Region* region) { return idOf(region); });
    std::erase(ids, 0);
    return ids;
}

// Gives one more start than there are lists, so that each list ends just before the next start.
// Lists {5, 7}, {} and {9} become the values 5, 7, 9 and the starts 1, 3, 3, 4.
void DefWriter::writeLists(const std::string& name, const Lists& lists, const std::string& where) {
    std::vector<int> values, starts{1};
    for (const std::vector<int>& list : lists) {
        values.insert(values.end(), list.begin(), list.end());
        starts.push_back(countOf(values) + 1);
    }
    file_.write({"G/K" + name, where}, values);
    file_.write({"G/IP" + name, where}, starts);
}

void DefWriter::writeData(NodeOrdering ordering, bool keepsProjection) {
    std::string release = Program::versionString() + " [GTM]";
    // Brings the text to exactly 100 characters, cut or filled up with null characters.
    release.resize(100);
    file_.writeChars({"G/CRELNO"}, release);
    writeRegions();
    writeGluings();
    writeNameMap();
    writeZoneRegions();
    writeSubdomains();
    writeBoundaries();
    writeMeshes(ordering, keepsProjection);
    writeInterfaceZones();
    saveRegionAtlas();
}

void DefWriter::writeRegions() {
    file_.write({"G/NVL"}, countOf(volumes_));
    file_.write({"G/NSF"}, countOf(surfaces_));
    // One entry per surface, in the order of their ids; a 0 keeps the place of a surface whose
    // volume isn't written.
    file_.write({"G/KVLSF"}, listOf(surfaces_, [&](const Region* surface) { return idOf(surface->boundedRegion()); }));
    Lists around;
    for (const Region* const volume : volumes_)
        around.push_back(idsOf(sortedByName(volume->boundingRegions())));
    writeLists("SFVL", around);
    file_.write({"G/KIDSF"}, idsOf(surfaces_));
    file_.write({"G/KPRSF"}, listOf(surfaces_, &Region::priority));
    file_.write({"G/KPRVL"}, listOf(volumes_, &Region::priority));
    file_.write({"G/NFS"}, countOf(surfaces_));
    file_.write({"G/KSFSF"},
                listOf(surfaces_, [&](const Region* surface) { return idOf(surface->connectedNeighbour()); }));
}

void DefWriter::writeGluings() {
    Lists glued;
    for (const Region* const surface : surfaces_)
        glued.push_back(idsOf(surface->gluedNeighbours()));
    // With no surface glued, both data sets are absent from the file rather than empty.
    if (!std::ranges::all_of(glued, &std::vector<int>::empty))
        writeLists("GSFSF", glued);
}

void DefWriter::writeNameMap() {
    Names rows;
    // Each object adds four strings to the rows: its name, its tag with its number, its type and
    // the tag. Boundary number 3 gets "BCP3" as the second.
    const auto add = [&](const auto& objects, const char* type, const std::string& tag) {
        file_.write({"G/N" + tag}, countOf(objects));
        for (const auto& object : objects)
            rows.insert(rows.end(), {object.name, tag + std::to_string(object.number), type, tag});
    };
    add(map_.domains, "DOMAIN", "ZN");
    add(map_.boundaries, "BOUNDARY", "BCP");
    add(map_.subdomains, "SUBDOMAIN", "VP");
    add(map_.interfaces, "DOMAIN INTERFACE", "ZIF");
    file_.writeIoStrings({"G/NAMEMAP"}, rows);
    file_.writeIoStrings({"G/TOPCAT"}, rows);
}

void DefWriter::writeZoneRegions() {
    std::vector<int> zoneOfVolume(volumes_.size());
    Lists volumesOfZone;
    for (const Domain& domain : map_.domains) {
        const std::string where = format("ZN%d", domain.number);
        const Regions surfaces = domain.surfaces();
        file_.write({"G/NDIMS", where}, 3);
        file_.write({"G/NVL", where}, countOf(domain.volumes));
        file_.write({"G/NSF", where}, countOf(surfaces));
        file_.writeIoStrings({"G/CLBVL", where}, namesOf(domain.volumes));
        file_.writeIoStrings({"G/CLBSF", where}, namesOf(surfaces));
        // Each face set holds exactly one surface. Surfaces 4, 6 and 9 give the values 4, 6, 9 and
        // the starts 1, 2, 3, 4.
        Lists surfaceOfFaceSet;
        for (const int id : idsOf(surfaces))
            surfaceOfFaceSet.push_back({id});
        writeLists("SFFS", surfaceOfFaceSet, where);
        // The zone's list is added and walked in one go. idsOf() has removed any 0, so id - 1 is a
        // valid index.
        for (const int id : volumesOfZone.emplace_back(idsOf(domain.volumes)))
            zoneOfVolume[id - 1] = domain.number;
    }
    file_.write({"G/KZNVL"}, zoneOfVolume);
    writeLists("VLZN", volumesOfZone);
}

void DefWriter::writeSubdomains() {
    if (map_.subdomains.empty())
        return;
    // Volumes are listed twice: by their ids in the file, and by their position within their own
    // zone, counted from 1. In a domain of volumes A, C and D, a subdomain of C and D is listed as
    // 2 and 3. Domain numbers must run from 1 without gaps, as they index inZones.
    Lists inFile;
    std::vector<Lists> inZones(map_.domains.size());
    for (const Patch& subdomain : map_.subdomains) {
        const Regions& all = subdomain.domain->volumes;
        inFile.push_back(idsOf(subdomain.regions));
        inZones[subdomain.domain->number - 1].push_back(listOf(subdomain.regions, [&](const Region* volume) {
            return static_cast<int>(std::ranges::find(all, volume) - all.begin()) + 1;
        }));
    }
    writeLists("VLVP", inFile);
    for (size_t zone = 0; zone < inZones.size(); ++zone) {
        const std::string where = format("ZN%d", zone + 1);
        // The count is written for each zone, even when it is 0; the lists only where there are
        // some.
        file_.write({"G/NVP", where}, countOf(inZones[zone]));
        if (!inZones[zone].empty())
            writeLists("VLVP", inZones[zone], where);
    }
}

void DefWriter::writeBoundaries() {
    Lists surfaces;
    for (const Patch& boundary : map_.boundaries)
        surfaces.push_back(idsOf(boundary.regions));
    writeLists("SFBCP", surfaces);
}

void DefWriter::writeMeshes(NodeOrdering ordering, bool keepsProjection) {
    const std::string& units = map_.solutionUnits;
    if (units.empty())
        fail(GTM_U_INVALID_ZAQ, "DefWriter_writeData",
             "Unable to read the \"Length Units\" from the \"SOLVER UNITS\" object.\n");
    // The projection counts only for a single domain, and only if the model has exactly one. If
    // its units can't be converted to the solution units either, the file states the solution
    // units and a scale of 1.
    const Projection* const projection =
        map_.domains.size() == 1 ? model_.manager().getSingleton<Projection>() : nullptr;
    const std::optional<double> scale =
        projection ? Units::findConversionFactor(projection->units(), units) : std::nullopt;
    file_.writeIoStrings({"G/CGUNIT"}, {scale ? projection->units() : units});
    file_.write({"G/GEOSCL"}, std::vector{static_cast<float>(scale.value_or(1))});

    std::set<const Region*> inBoundaries;
    for (const Patch& boundary : map_.boundaries)
        inBoundaries.insert(boundary.regions.begin(), boundary.regions.end());
    std::deque<Zone> zones;
    for (const Domain& domain : map_.domains)
        zones.emplace_back(*model_.mesh, domain, inBoundaries, ordering);

    const double tolerance = model_.matchingTolerance();
    Names unmatched;
    for (const DomainInterface& interface : map_.interfaces) {
        const ZoneInterface matched(*model_.mesh, interface, tolerance, ids_, zones);
        matched.write(file_);
        // Only interfaces that are meant to match one to one are held to it. Their names are
        // collected first, so that a single message reports them all.
        if (interface.isDirect && !matched.isComplete())
            unmatched.push_back(interface.name);
    }
    if (!unmatched.empty())
        fail(GTM_U_INVALID_ZAQ, "DefWriter_writeData",
             "A one-to-one mesh matching could not be identified on one or more domain interface that was specified as "
             "having one. The problem interfaces are:\n\n%s",
             joinLines(unmatched));

    for (const Zone& zone : zones)
        zone.write(file_, units);
    // A scale exists only with a projection and a single domain, so both the pointer and zones[0]
    // are there.
    if (scale && keepsProjection)
        projection->write(file_, zones[0].numbering().positions(projection->units()));
}

void DefWriter::writeInterfaceZones() {
    Lists zones;
    for (const DomainInterface& interface : map_.interfaces) {
        // The set sorts the zone numbers and drops repeats: an interface between zones 3 and 1
        // gives 1, 3, and one within zone 2 gives just 2.
        std::set<int> numbers;
        for (const std::vector<const Patch*>& side : interface.boundaries)
            for (const Patch* const boundary : side)
                numbers.insert(boundary->domain->number);
        zones.emplace_back(numbers.begin(), numbers.end());
    }
    if (!zones.empty())
        writeLists("ZNZIF", zones);
}

void DefWriter::saveRegionAtlas() {
    const Topology& topology = *model_.topology;
    file_.writeStrings({"G/ATLAS/PRIMARY"}, topology.nameManager->getActiveZAQ(
                                                [&](const Region& region) { return ids_.contains(&region); }));
    Names names;
    std::vector<int> records;
    for (const Assembly* const assembly : sortedByName(topology.assemblies)) {
        // An assembly's record is four counts followed by the ids, so a reader finds the next
        // record by adding up the counts. Volume 2 with surfaces 5 and 6 gives 1, 2, 0, 0, 2, 5,
        // 6. An assembly with nothing written is skipped in both names and records, which keeps
        // them in step.
        const std::vector<int> volumes = idsOf(selectRegions(assembly->regions, 3));
        const std::vector<int> surfaces = idsOf(selectRegions(assembly->regions, 2));
        if (volumes.empty() && surfaces.empty())
            continue;
        names.push_back(assembly->name);
        records.insert(records.end(), {countOf(volumes), countOf(surfaces), 0, 0}); // no lines, no points
        records.insert(records.end(), volumes.begin(), volumes.end());
        records.insert(records.end(), surfaces.begin(), surfaces.end());
    }
    file_.writeStrings({"G/ATLAS/CLBAS"}, names);
    file_.write({"G/ATLAS/KRGAS"}, records);
}

void DefWriter::writeSurfaceGroups() {
    const Routine routine("DefWriter_writeSurfaceGroups", "Add a surface group data set to a definition file.");
    Names lines;
    for (const std::string& name : model_.topology->nameManager->getCompositeNames()) {
        // A volume stands for its bounding surfaces. The set removes the repeats that arise when
        // volumes share a surface or the name also lists it directly.
        std::set<std::string> surfaces;
        for (Region* const region : model_.topology->resolveLocation(name, UnknownNames::ignore))
            for (const Region* const surface :
                 region->dimensionality == 3 ? region->boundingRegions() : Regions{region})
                surfaces.insert(surface->name);
        if (!surfaces.empty())
            lines.insert(lines.end(), {"SURFACE GROUP: " + name,
                                       "  Location List = " + buildLocation({surfaces.begin(), surfaces.end()}),
                                       "  Visibility = Off", "END"});
    }
    lines = zaqWrapLines(lines);
    routine.trace("%s", joinLines(lines));
    if (!lines.empty())
        file_.writeIoStrings({"POST/SURFACE_GROUPS"}, lines);
}

} // namespace gtm
