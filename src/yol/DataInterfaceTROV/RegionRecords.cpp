/*
 * Builds the records of domains, boundaries, subdomains, mesh regions and interfaces from the
 * topologies of all meshes in a case. The constructor adds the current mesh first and then the
 * others; since newRecord never hands out an existing record, the first mesh to name a region
 * describes it. Within a mesh the domains come first, because the other steps turn zone numbers
 * into domain paths with their result. Interfaces and the timesteps of the records follow once all
 * meshes are in. After that, updateOwnTimesteps and readInterfaces can be called again to refresh
 * their part.
 */
#include "yol/DataInterfaceTROV/RegionRecords.h"

#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>

namespace yol {

namespace {

// Element sets or face sets of one domain, in a list that keeps the domains in order of appearance.
std::vector<int>& listOf(trovdi::DIDomainLists& lists, const std::string& domain) {
    for (auto& [name, numbers] : lists)
        if (name == domain)
            return numbers;
    return lists.emplace_back(domain, std::vector<int>()).second;
}

// The record of a key; null when a mesh that counts more has described it already.
template <class Info>
Info* newRecord(std::map<std::string, Info>& records, const std::string& key) {
    const auto [record, isNew] = records.try_emplace(key);
    return isNew ? &record->second : nullptr;
}

// 1 fluid-fluid, 2 fluid-porous, 3 fluid-solid, 4 porous-porous, 5 solid-porous, 6 solid-solid
int interfaceKind(const Topology::Zone& a, const Topology::Zone& b) {
    // Only the counts matter, so the order of the sides does not. Solid with porous gives solids 1
    // and porous 1, hence 5; porous with a zone that is neither gives 0 and 1, hence 2.
    const int solids = a.isSolid() + b.isSolid();
    const int porous = (a.type == "Porous") + (b.type == "Porous");
    if (solids == 2)
        return 6;
    if (solids == 1)
        return porous == 1 ? 5 : 3;
    return porous == 2 ? 4 : porous == 1 ? 2 : 1;
}

} // namespace

RegionRecords::RegionRecords(OpenCase& open, bool withMeshRegions) {
    const OpenCase::Mesh& current = open.currentMesh();
    // The current mesh has to go first, or another mesh with the same region names would supply
    // the records.
    addMesh(open, current, withMeshRegions);
    for (const auto& mesh : open.meshes())
        if (mesh.get() != &current)
            addMesh(open, *mesh, withMeshRegions);
    // Needs the boundary geometries of addMesh, from which it takes the domains beyond each
    // interface.
    readInterfaces(open);

    // When each domain exists; regions exist with their domains.
    std::map<std::string, std::set<int>> timesteps;
    for (const auto& mesh : open.meshes())
        for (const auto& [path, number] : mesh->domains) {
            // Domain numbers count from 1, zones from 0. A zone without "Steps" exists at all
            // timesteps of its mesh, otherwise only at those it lists.
            const std::vector<float> own = mesh->topology.zones[size_t(number) - 1].settings.numbers("Steps");
            // A domain that occurs in several meshes collects the timesteps of all of them.
            std::set<int>& all = timesteps[path];
            for (const int step : mesh->timesteps)
                if (own.empty() || std::find(own.begin(), own.end(), float(step)) != own.end())
                    all.insert(step);
        }
    // A region exists whenever one of its domains does. The set is stored only if it is smaller
    // than that of the case: with 10 timesteps, a region present at 4 gets those 4, while one
    // present at all 10 keeps its record unchanged.
    const auto limit = [&](auto& record, const auto& domainNames) {
        std::set<int> exists;
        for (const std::string& domain : domainNames)
            exists.insert(timesteps[domain].begin(), timesteps[domain].end());
        if (exists.size() < open.timesteps().size())
            record.timesteps = std::move(exists);
    };
    for (auto& [path, record] : domains)
        limit(record, std::vector{path});
    for (auto& [path, record] : subdomains)
        limit(record, record.domains);
    for (auto& [path, record] : boundaries)
        limit(record, boundaryGeometries[path].domains);
    for (auto& [path, record] : primitives)
        limit(record, record.domains);
    for (auto& [path, record] : composites)
        limit(record, record.domains);
    // Reads the timesteps that were just limited, so it has to come after the loops above.
    updateOwnTimesteps(open);
}

// A domain that does not exist at the current timestep gets its last one: with {10, 20} and
// current timestep 30, that is 20. Domains without a limited set are left alone.
void RegionRecords::updateOwnTimesteps(const OpenCase& open) {
    for (auto& [path, domain] : domains)
        if (open.hasConfigurations() && !domain.timesteps.empty())
            domain.ownTimestep =
                domain.timesteps.count(open.currentTimestep()) ? open.currentTimestep() : *domain.timesteps.rbegin();
}

void RegionRecords::addMesh(OpenCase& open, const OpenCase::Mesh& mesh, bool withMeshRegions) {
    const Paths domainPaths = addDomains(open, mesh);
    addBoundaries(open, mesh.topology, domainPaths);
    addSubdomains(open, mesh.topology, domainPaths);
    if (withMeshRegions)
        addMeshRegions(open, mesh.topology, domainPaths);
}

RegionRecords::Paths RegionRecords::addDomains(OpenCase& open, const OpenCase::Mesh& mesh) {
    const Topology& topology = mesh.topology;
    Paths domainPaths;
    for (size_t z = 0; z < topology.zones.size(); ++z) {
        const Topology::Zone& zone = topology.zones[z];
        // The path is added even if the domain has a record already, because the other steps index
        // this list by zone.
        domainPaths.push_back(open.names().path(zone.name, TROVDIImp::domainName));
        if (trovdi::DIDomainInfo* domain = newRecord(domains, domainPaths.back())) {
            domain->path = domainPaths.back();
            domain->solverName = zoneTag(int(z + 1));
            domain->isImmersed = zone.type == "Immersed Solid";
            domain->isPorous = zone.type == "Porous";
            domain->resultsFile = mesh.path;
            for (const Topology::Volume& volume : zone.volumes)
                domain->regions.push_back(volume.label);
        }
    }
    return domainPaths;
}

void RegionRecords::addBoundaries(OpenCase& open, const Topology& topology, const Paths& domainPaths) {
    for (size_t b = 0; b < topology.boundaries.size(); ++b) {
        const Topology::Boundary& source = topology.boundaries[b];
        const std::string& path = open.names().path(source.name, TROVDIImp::boundaryName);
        trovdi::DIBoundaryInfo* boundary = newRecord(boundaries, path);
        if (!boundary)
            continue;
        boundary->path = path;
        // The number is the position in the list of this mesh, counted from 1, so the first
        // boundary is "BCP1".
        boundary->solverName = "BCP" + std::to_string(b + 1);
        boundary->type = source.type;
        boundary->isPermeable = source.isPermeable;
        trovdi::DIBoundaryGeometryInfo& geometry = boundaryGeometries[path];
        geometry.name = path;
        for (const int surface : source.surfaces) {
            const Topology::Part part = topology.surfaces[surface];
            // A negative zone marks a surface that belongs to no zone, so there is no face set to
            // look up.
            if (part.zone < 0)
                continue;
            boundary->regions.push_back(topology.zones[part.zone].faceSets[part.index].label);
            geometry.domains.insert(domainPaths[part.zone]);
            // Links both ways: the geometry names its domains, and each domain names the boundary.
            domains[domainPaths[part.zone]].boundaries.insert(path);
            // Face sets are numbered from 1 in the records, so index 0 is stored as 1.
            listOf(geometry.faceSets, domainPaths[part.zone]).push_back(part.index + 1);
        }
    }
}

void RegionRecords::addSubdomains(OpenCase& open, const Topology& topology, const Paths& domainPaths) {
    for (const Topology::Subdomain& source : topology.subdomains) {
        const std::string& path = open.names().path(source.name, TROVDIImp::subdomainName);
        trovdi::DISubDomainInfo* subdomain = newRecord(subdomains, path);
        if (!subdomain)
            continue;
        subdomain->path = path;
        trovdi::DISubDomainGeometryInfo& geometry = subdomainGeometries[path];
        geometry.name = path;
        for (const int number : source.volumes) {
            const Topology::Part part = topology.volumes[number];
            if (part.zone < 0)
                continue;
            const Topology::Volume& volume = topology.zones[part.zone].volumes[part.index];
            // The first volume that lies in a zone decides the main domain of the subdomain and
            // its geometry.
            if (subdomain->domain.empty())
                subdomain->domain = geometry.domain = domainPaths[part.zone];
            subdomain->domains.insert(domainPaths[part.zone]);
            subdomain->regions.push_back(volume.label);
            // The geometry holds the element sets of one domain only. A subdomain in A and B, with
            // A first, names both in domains but keeps just the sets of A here.
            if (geometry.domain == domainPaths[part.zone])
                geometry.elementSets.insert(geometry.elementSets.end(), volume.elementSets.begin(),
                                            volume.elementSets.end());
        }
    }
}

void RegionRecords::addMeshRegions(OpenCase& open, const Topology& topology, const Paths& domainPaths) {
    // Labels that several regions share get numbers.
    std::map<std::string, int> uses;
    const auto addPrimitive = [&](std::string label, int kind,
                                  int zone) -> std::pair<std::string, trovdi::DIPrimitiveInfo*> {
        // The count covers surfaces and volumes together, in order of appearance: a label used
        // three times gives "Wall", "Wall 2" and "Wall 3". It starts anew for each mesh and also
        // counts regions recorded earlier, so the numbers do not depend on which records are new.
        if (const int use = ++uses[label]; use > 1)
            label += " " + std::to_string(use);
        const std::string& path = open.names().path(label, kind);
        trovdi::DIPrimitiveInfo* primitive = newRecord(primitives, path);
        if (primitive) {
            primitive->path = path;
            primitive->internalName = label;
            primitive->domain = domainPaths[zone];
            primitive->domains = {domainPaths[zone]};
            primitive->dimension = kind == TROVDIImp::primitive2DName ? 2 : 3;
        }
        // The path is returned even when the record is not new, since assemblies refer to their
        // members by path.
        return {path, primitive};
    };

    // Indexed by surface and volume number, which count from 1 here. Entries without a zone keep
    // an empty path.
    Paths surfacePaths(topology.surfaces.size()), volumePaths(topology.volumes.size());
    for (size_t s = 1; s < topology.surfaces.size(); ++s) {
        const Topology::Part part = topology.surfaces[s];
        if (part.zone < 0)
            continue;
        const auto [path, primitive] =
            addPrimitive(topology.zones[part.zone].faceSets[part.index].label, TROVDIImp::primitive2DName, part.zone);
        surfacePaths[s] = path;
        if (!primitive)
            continue;
        primitive->setNumbers = {part.index + 1};
        const int neighbour = topology.neighbours[s];
        // A surface is on the domain's boundary if it has no neighbour (0) or if the neighbour
        // lies in another zone; a surface between two regions of the same zone is not.
        if (neighbour == 0 || topology.surfaces[neighbour].zone != part.zone)
            primitive->type = trovdi::DIRegionType::domainBoundary;
    }
    for (size_t v = 1; v < topology.volumes.size(); ++v) {
        const Topology::Part part = topology.volumes[v];
        if (part.zone < 0)
            continue;
        const Topology::Volume& volume = topology.zones[part.zone].volumes[part.index];
        const auto [path, primitive] = addPrimitive(volume.label, TROVDIImp::primitive3DName, part.zone);
        volumePaths[v] = path;
        if (primitive)
            primitive->setNumbers.insert(volume.elementSets.begin(), volume.elementSets.end());
    }
    addAssemblies(open, topology, surfacePaths, volumePaths);
}

void RegionRecords::addAssemblies(OpenCase& open, const Topology& topology, const Paths& surfacePaths,
                                  const Paths& volumePaths) {
    for (const Topology::Assembly& source : topology.assemblies) {
        const std::string& path = open.names().path(source.name, TROVDIImp::compositeName);
        trovdi::DICompositeInfo* composite = newRecord(composites, path);
        if (!composite)
            continue;
        composite->path = path;
        composite->internalName = source.name;
        composite->hasPrimitives = true;
        const auto addMember = [&](const std::string& member, int dimension) {
            // Members without a primitive, such as surfaces outside every zone, are passed over,
            // and the composite keeps the rest.
            const auto primitive = primitives.find(member);
            if (primitive == primitives.end())
                return;
            composite->primitives.push_back(member);
            composite->dimensions.insert(dimension);
            composite->domains.insert(primitive->second.domain);
            // Combines the type flags, so the composite carries those of all its members.
            composite->type |= primitive->second.type;
        };
        for (const int volume : source.volumes)
            addMember(volumePaths[volume], 3);
        for (const int surface : source.surfaces)
            addMember(surfacePaths[surface], 2);
        composite->allDomains = composite->domains;
    }
}

void RegionRecords::readInterfaces(OpenCase& open) {
    // Starts from an empty list, so that a repeated call replaces the interfaces instead of
    // doubling them.
    interfaces.clear();
    const Topology& topology = open.currentMesh().topology;
    for (const Topology::Interface& source : topology.interfaces) {
        trovdi::DIDomainInterfaceInfo record;
        const Topology::Zone* zones[2] = {};
        const auto takeSide = [&](const std::vector<int>& side, std::vector<std::string>& names, int sideIndex) {
            for (const int boundary : side) {
                names.push_back(open.names().path(topology.boundaries[boundary].name, TROVDIImp::boundaryName));
                // The first surface that lies in a zone stands for the whole side when the kind is
                // chosen.
                for (const int surface : topology.boundaries[boundary].surfaces)
                    if (!zones[sideIndex] && topology.surfaces[surface].zone >= 0)
                        zones[sideIndex] = &topology.zones[topology.surfaces[surface].zone];
            }
        };
        takeSide(source.side1, record.side1, 0);
        takeSide(source.side2, record.side2, 1);
        // If either side has no surface in a zone, the record keeps its default kind.
        if (zones[0] && zones[1])
            record.interfaceKind = interfaceKind(*zones[0], *zones[1]);
        record.periodicKind = source.periodicKind;
        record.isPeriodic = source.periodicKind > 0;
        const FileUnits::Conversion lengths = open.units().lengths();
        for (int i = 0; i < 3; ++i) {
            // The axis holds six numbers, the start point in 0 to 2 and the end point in 3 to 5.
            // They depend on the length unit, hence the new call when units change.
            record.axisFrom[i] = lengths(float(source.axis[i]));
            record.axisTo[i] = lengths(float(source.axis[i + 3]));
        }
        // Runs once in each direction, so that each side's boundaries learn the domains of the
        // other side.
        for (const auto& [side, other] : {std::pair(&record.side1, &record.side2), {&record.side2, &record.side1}})
            for (const std::string& boundary : *side)
                for (const std::string& beyond : *other)
                    boundaries[boundary].domainsBeyond.merge(std::set(boundaryGeometries[beyond].domains));
        // The merge above works on a copy because it moves elements out of its source, which would
        // empty the domains of the geometry.
        interfaces.push_back(std::move(record));
    }
}

} // namespace yol
