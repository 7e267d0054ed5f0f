/*
 * Makes, follows and undoes the links between regions, and stores them. A volume leads through its
 * boundary and shells to its surfaces, and a surface leads back through its shell; connections and
 * gluings join surfaces sideways. The linking methods write both ends, which the walks rely on. An
 * assembly grows along all these links until it finds no more regions that are free.
 */
#include "gtm_common/topology/Region.h"

#include "gtm_common/topology/Topology.h"

namespace gtm {

namespace {

// The caller must enter the result in both regions. The order of the sides doesn't matter:
// neighbourOf picks index 1 for the first side and 0 for the other.
Connection* createConnection(Region& a, Region& b, Connection::Type type) {
    Connection& connection = a.manager().create<Connection>();
    connection.sides = {&a, &b};
    connection.type = type;
    return &connection;
}

} // namespace

Region& Region::create(StateManager& manager, const std::string& originalName, int dimensionality) {
    Region& region = manager.create<Region>();
    region.originalName = region.baseName = originalName;
    region.dimensionality = dimensionality;
    return region;
}

Connection* Region::connectNeighbour(Region& other) {
    if (&other == this || dimensionality != other.dimensionality || connection || other.connection ||
        !gluings.empty() || !other.gluings.empty())
        return nullptr;
    return connection = other.connection = createConnection(*this, other, Connection::direct);
}

Connection* Region::glueNeighbour(Region& other) {
    if (&other == this || connection || other.connection)
        return nullptr;
    // One list is enough to search, as a gluing is entered at both ends.
    for (Connection* const gluing : gluings)
        if (gluing->neighbourOf(*this) == &other)
            return gluing;
    gluings.push_back(createConnection(*this, other, Connection::gluing));
    return other.gluings.emplace_back(gluings.back());
}

void Region::unconnectNeighbour() {
    if (!connection)
        return;
    connection->destroy();
    connectedNeighbour()->connection = nullptr;
    connection = nullptr;
}

Region* Region::connectedNeighbour() const {
    return connection ? connection->neighbourOf(*this) : nullptr;
}

Regions Region::gluedNeighbours() const {
    Regions neighbours;
    for (const Connection* const gluing : gluings)
        neighbours.push_back(gluing->neighbourOf(*this));
    return neighbours;
}

void Region::setBoundingRegions(const Regions& regions) {
    Shell& around = manager().create<Shell>();
    // The shell needs its boundary, because boundedRegion goes from surface to shell to boundary
    // to volume and tests only the shell for null.
    around.boundary = boundary = &manager().create<Boundary>();
    boundary->boundedRegion = this;
    boundary->shells = {&around};
    for (Region* const region : regions)
        region->addToShell(around);
}

Regions Region::boundingRegions() const {
    Regions regions;
    if (boundary)
        for (const Shell* const around : boundary->shells)
            regions.insert(regions.end(), around->regions.begin(), around->regions.end());
    return regions;
}

Region* Region::boundedRegion() const {
    return shell ? shell->boundary->boundedRegion : nullptr;
}

// A surface has a single shell, so it bounds one volume at most; an interface between two volumes
// takes two connected surfaces.
void Region::addToShell(Shell& owner) {
    shell = &owner;
    owner.regions.push_back(this);
}

void Region::addToAssembly(Assembly& owner) {
    assembly = &owner;
    owner.regions.push_back(this);
    // A region that is new to the topology gets its name and id here, so the assembly must have
    // its topology by then.
    if (!topology)
        owner.topology->addRegion(*this);
}

// For surfaces only, since a boundary of its own isn't undone. The assembly stays whole even if
// this surface held it together; splitting is up to the caller.
void Region::remove() {
    if (assembly)
        std::erase(assembly->regions, this);
    if (topology)
        topology->removeRegion(*this);
    if (shell)
        std::erase(shell->regions, this);
    unconnectNeighbour();
    for (Connection* const gluing : std::exchange(gluings, {})) {
        std::erase(gluing->neighbourOf(*this)->gluings, gluing);
        gluing->destroy();
    }
    destroy();
}

void Region::exchange(Attributes& attributes) {
    enum Naming : int { noBaseName, fromOriginalName, fromBaseName };
    // The base name is stored only if it is neither empty nor the original name. When storing, the
    // assignment below changes nothing; when restoring, it rebuilds the base name from the
    // original name read before. The enumerators' values go into the database.
    int naming = baseName.empty() ? noBaseName : baseName == originalName ? fromOriginalName : fromBaseName;
    attributes.optional("originalName", originalName);
    attributes("namingStrategy", naming);
    if (naming == fromBaseName)
        attributes("baseName", baseName);
    else
        baseName = naming == fromOriginalName ? originalName : "";
    attributes("dimensionality", dimensionality);
    attributes("id", id);
    attributes.optional("priority", priority);
    attributes("topology", topology);
    attributes("assembly", assembly);
    attributes.optional("shell", shell);
    attributes.optional("boundary", boundary);
    attributes.optional("connection", connection);
    attributes.optional("gluings", gluings);
}

void Shell::exchange(Attributes& attributes) {
    attributes("boundary", boundary);
    attributes("regions", regions);
}

void Boundary::exchange(Attributes& attributes) {
    attributes("boundedRegion", boundedRegion);
    attributes("shells", shells);
}

void Connection::exchange(Attributes& attributes) {
    attributes("sides", sides);
    attributes("type", type);
    // neighbourOf indexes both sides without a test.
    if (sides.size() != 2)
        attributes.refuse("sides");
}

void Assembly::close() {
    // The list grows during the loop, so it is walked by index. With volume V bounded by S, and S
    // connected to T of volume W, it goes from V to S, T and W. Setting the assembly on joining
    // keeps a region from being added twice, so the loop ends.
    for (size_t next = 0; next < regions.size(); ++next) {
        const Region& member = *regions[next];
        for (const Regions& linked : {Regions{member.connectedNeighbour()}, member.gluedNeighbours(),
                                      Regions{member.boundedRegion()}, member.boundingRegions()})
            for (Region* const region : linked)
                if (region && !region->assembly)
                    region->addToAssembly(*this);
    }
}

void Assembly::exchange(Attributes& attributes) {
    attributes("topology", topology);
    attributes("regions", regions);
    attributes("id", id);
}

Regions selectRegions(const Regions& regions, int dimensionality) {
    Regions selected;
    for (Region* const region : regions)
        if (region->dimensionality == dimensionality)
            selected.push_back(region);
    // Sorts by the given name, so regions that have none yet come first, in their former order.
    return sortedByName(std::move(selected));
}

Names namesOf(const Regions& regions) {
    Names names;
    for (const Region* const region : regions)
        names.push_back(region->displayName());
    return names;
}

} // namespace gtm
