/*
 * Holds regions by dimensionality and groups them into assemblies, with names and ids from the
 * name manager. Assemblies follow the links between regions: one is started for a region without
 * any and then closed over all that it reaches. Combining moves regions and assemblies first and
 * composites last, because composites refer to the others by name.
 */
#include "gtm_common/topology/Topology.h"

#include <unordered_set>

namespace gtm {

Topology& Topology::create(StateManager& manager) {
    Topology& topology = manager.create<Topology>();
    topology.nameManager = &NameManager::create(manager);
    return topology;
}

void Topology::addRegion(Region& region, const std::string& wantedName) {
    // A wanted name that is in use is replaced by one deduced from the region.
    nameManager->nameRegion(region, wantedName);
    region.topology = this;
    regions[region.dimensionality].push_back(&region);
}

void Topology::removeRegion(Region& region) {
    nameManager->removeName(region.name);
    region.topology = nullptr;
    std::erase(regions[region.dimensionality], &region);
}

Regions Topology::getRegions() const {
    Regions all;
    for (const Regions& some : regions)
        all.insert(all.end(), some.begin(), some.end());
    return all;
}

void Topology::addAssembly(Assembly& assembly, const std::string& wantedName) {
    nameManager->nameAssembly(assembly, wantedName);
    assembly.topology = this;
    assemblies.push_back(&assembly);
}

void Topology::buildAssemblies(const Regions& members) {
    for (Region* const region : members) {
        if (region->assembly)
            continue;
        Assembly& assembly = manager().create<Assembly>();
        // Must come before the region joins, which may need the assembly's topology. Closing then
        // covers the linked members, so the loop skips them.
        addAssembly(assembly);
        region->addToAssembly(assembly);
        assembly.close();
    }
}

void Topology::splitAssembly(Region& region) {
    Assembly& assembly = *region.assembly;
    const Regions members = std::exchange(assembly.regions, {});
    // All must be free first, since closing takes in only regions without an assembly. If A-B-C is
    // cut between B and C and B is passed, A and B keep the old assembly with its name, and C gets
    // a new one.
    for (Region* const member : members)
        member->assembly = nullptr;
    region.addToAssembly(assembly);
    assembly.close();
    buildAssemblies(members);
}

Regions Topology::resolveLocation(const std::string& location, UnknownNames unknown) const {
    Regions found;
    std::unordered_set<const Region*> seen;
    for (const std::string& name : parseLocation(location))
        for (Region* const region : nameManager->resolveName(name, unknown))
            if (seen.insert(region).second)
                found.push_back(region);
    return found;
}

void Topology::combine(Topology& source, const std::vector<Assembly*>& keepingNames) {
    // What is free here is set aside first, so that no made-up name takes it from its bearer.
    std::set<std::string> reserved;
    for (const auto& [name, object] : source.nameManager->names())
        if (nameManager->reserveName(name))
            reserved.insert(name);
    std::map<std::string, std::string> renamed;
    const auto move = [&](Named& object, const auto& add) {
        const std::string old = object.name;
        // Frees the name just before its bearer asks for it. If "A" is in use here and the source
        // has "A" and "A 2", a region "A" with that base name becomes "A 3" by default, and "A 2"
        // keeps its name.
        if (reserved.erase(old))
            nameManager->removeName(old);
        add(old);
        renamed[old] = object.name;
    };
    for (Region* const region : sortedByName(source.getRegions()))
        move(*region, [&](const std::string& old) { addRegion(*region, old); });
    for (Assembly* const assembly : sortedByName(source.assemblies))
        move(*assembly, [&](const std::string& old) {
            addAssembly(*assembly, std::ranges::count(keepingNames, assembly) ? old : "");
        });
    // Names that no region or assembly bore, such as those of composites, must be free again, or
    // addComposites would number them.
    for (const std::string& name : reserved)
        nameManager->removeName(name);

    std::vector<Composite> composites;
    // Definitions and wanted names must have the same order, as addComposites pairs them by index.
    const Names compositeNames = source.nameManager->getCompositeNames();
    for (const std::string& name : compositeNames)
        composites.push_back(source.nameManager->atlas->getDefinition(name));
    nameManager->addComposites(std::move(composites), compositeNames, std::move(renamed));

    // The regions and assemblies live on here; only their former holders go, the atlas first
    // because it is reached through the others.
    source.nameManager->atlas->destroy();
    source.nameManager->destroy();
    source.destroy();
}

void Topology::exchange(Attributes& attributes) {
    attributes("assemblies", assemblies);
    for (size_t dimensionality = 0; dimensionality < regions.size(); ++dimensionality)
        attributes(format("%dD regions", dimensionality), regions[dimensionality]);
    attributes("nameManager", nameManager);
}

} // namespace gtm
