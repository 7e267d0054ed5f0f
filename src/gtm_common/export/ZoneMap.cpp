/*
 * Builds and checks the lists of domains, subdomains, boundaries and interfaces that belong to a
 * definition file. They come either from the commands of the physics, whose location names are
 * then resolved into regions, or from the topology alone. Both ways sort and number the objects,
 * and other code uses these numbers to find zones. Patches and interfaces point at objects in the
 * lists, which therefore have to keep their addresses. The consistency check is a separate step
 * that needs the resolved regions.
 */
#include "gtm_common/export/ZoneMap.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"

namespace gtm {

namespace {

using Owners = std::unordered_map<const Region*, const Domain*>;

// Sorting a std::list relinks its nodes without moving the items, so the pointers from patches to
// domains and from interfaces to boundaries stay valid. A vector would break them. Items with
// equal keys keep their order, and the numbers run from 1.
template <class Item, class Key>
void sortAndNumber(std::list<Item>& items, Key key) {
    items.sort([&](const Item& a, const Item& b) { return key(a) < key(b); });
    int number = 0;
    for (Item& item : items)
        item.number = ++number;
}

// Gives an empty text when each name can be resolved, so callers can simply join the results and
// test the sum. A name that is in use but leads to unknown primitives is told apart from one that
// isn't known at all.
std::string locationProblems(const NameManager& names, const char* kind, const std::string& object,
                             const std::string& location) {
    std::string lines;
    for (const std::string& name : parseLocation(location))
        if (!names.isNameResolvable(name))
            lines += format("  Region \"%s\" %s.\n", name,
                            names.isNameInUse(name) ? "resolves into unknown primitives" : "is not recognised");
    return lines.empty() ? "" : format("\nThe location of %s \"%s\" is invalid:\n%s", kind, object, lines);
}

// Those of one dimensionality count. Names that give none are most likely mistaken.
Regions resolveLocation(const Topology& topology, const char* kind, const std::string& object,
                        const std::string& location, int dimensionality) {
    const auto resolve = [&](const std::string& names) {
        return selectRegions(topology.resolveLocation(names, UnknownNames::refuse), dimensionality);
    };
    Regions regions = resolve(location);
    std::string unused;
    // Each name is resolved again by itself to find those that add nothing. If a location gives
    // two volumes through one name and a second name holds only surfaces, the volumes are returned
    // and the warning lists the second name. When the whole location gives nothing there is no
    // warning, as checkConsistency fails on empty locations.
    for (const std::string& name : parseLocation(location))
        if (!regions.empty() && resolve(name).empty())
            unused += format("  \"%s\"\n", name);
    if (!unused.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "Location_check",
                "The location of %s \"%s\" has names that do not contain\nany %dD regions:\n\n%s", kind, object,
                dimensionality, unused);
    return regions;
}

// The text is formatted first and passed on as an argument, so a percent sign in a region's name
// isn't read as a format.
template <class... Args>
[[noreturn]] void failAsInconsistent(const char* text, const Args&... arguments) {
    fail(GTM_U_INVALID_ZAQ, "DefWriter_writeData", "There is an inconsistency in the problem definition. %s",
         format(text, arguments...));
}

void print(const ZoneMap& map, const Routine& routine) {
    // Spares the loops below, which go through all patches once per domain, when nobody reads the
    // trace.
    if (!routine.isTracing())
        return;
    const std::string rule(46, '=');
    routine.trace("\n%s\ngtmZoneMap\n%s\n\nSolution units    = [%s]\n\n", rule, rule,
                  map.solutionUnits.empty() ? "UNKNOWN" : map.solutionUnits);
    routine.trace("No. of domains    = %d\nNo. of subdomains = %d\nNo. of boundaries = %d\nNo. of interface  = %d\n\n",
                  map.domains.size(), map.subdomains.size(), map.boundaries.size(), map.interfaces.size());
    for (const Domain& domain : map.domains) {
        routine.trace("\nDOMAIN: \"%s\"\n", domain.name);
        for (const auto& [type, patches] :
             {std::pair("SUBDOMAIN", &map.subdomains), std::pair("BOUNDARY", &map.boundaries)})
            for (const Patch& patch : *patches)
                if (patch.domain == &domain)
                    routine.trace("  %s: \"%s\"\n", type, patch.name);
    }
    for (const DomainInterface& interface : map.interfaces) {
        routine.trace("\nINTERFACE: \"%s\"\n", interface.name);
        for (int side = 0; side < 2; ++side) {
            routine.trace("  Side %d:\n", side);
            for (const Patch* const boundary : interface.boundaries[side])
                routine.trace("    BOUNDARY: \"%s\"\n", boundary->name);
        }
    }
    routine.trace("\n%s\n", rule);
}

} // namespace

// Collected anew on each call. The order by name decides the numbers of a zone's face sets, so it
// must not depend on the order of the volumes.
Regions Domain::surfaces() const {
    Regions all;
    for (const Region* const volume : volumes)
        std::ranges::copy(volume->boundingRegions(), std::back_inserter(all));
    return sortedByName(std::move(all));
}

ZoneMap ZoneMap::fromPhysics(const Names& commands, const std::string& fileName, const Topology& topology) {
    const Routine routine("gtmZoneMap_newFromDefFile",
                          "Create a new zone map based on ZAQ in a definition or results file.");
    ZoneMap map = readPhysics(commands, fileName);
    // Numbering comes before everything else, so that the trace and the messages of the checks
    // follow the standard order.
    map.order();
    print(map, routine);
    // Has to precede the resolving, which refuses unknown names: this way one message lists the
    // bad names of all objects.
    map.checkLocations(*topology.nameManager);
    for (Domain& domain : map.domains)
        domain.volumes = resolveLocation(topology, "domain", domain.name, domain.location, 3);
    for (Patch& subdomain : map.subdomains)
        subdomain.regions = resolveLocation(topology, "subdomain", subdomain.name, subdomain.location, 3);
    for (Patch& boundary : map.boundaries)
        boundary.regions = resolveLocation(topology, "boundary", boundary.name, boundary.location, 2);
    return map;
}

ZoneMap ZoneMap::fromTopology(const Topology& topology, const std::string& units) {
    const Routine routine("gtmZoneMap_newFromTopology", "Create a new pseudo zone map based on the problem topology.");
    ZoneMap map;
    map.solutionUnits = units;
    for (const Assembly* const assembly : topology.assemblies) {
        // Each assembly becomes a domain, each of its volumes a subdomain and each bounding
        // surface a boundary, with the region's name serving as location too. The regions are
        // filled in directly, so nothing has to be resolved. The reference stays valid while the
        // list grows, and the patches keep its address.
        Domain& domain = map.domains.emplace_back(Domain{assembly->name, assembly->name});
        domain.volumes = selectRegions(assembly->regions, 3);
        for (Region* const volume : domain.volumes)
            map.subdomains.push_back({volume->name, volume->name, &domain, {volume}});
        for (Region* const surface : domain.surfaces())
            map.boundaries.push_back({surface->name, surface->name, &domain, {surface}});
    }
    map.order();
    print(map, routine);
    return map;
}

void ZoneMap::order() {
    const Routine routine("gtmZoneMap_order", "Impose a standard ordering on the objects in a zone zone map.");
    // Domains go first because the key of the subdomains uses their numbers. False sorts before
    // true, so fluid and porous domains lead: a solid A and a fluid B get the numbers 2 and 1.
    sortAndNumber(domains, [](const Domain& domain) { return std::pair(!domain.isFluidOrPorous, domain.name); });
    sortAndNumber(subdomains, [](const Patch& patch) { return std::pair(patch.domain->number, patch.name); });
    // Boundaries go by the name of their domain and not by its number. With the solid A and the
    // fluid B above, the boundaries of A still come before those of B.
    sortAndNumber(boundaries, [](const Patch& patch) { return patch.domain->name + ":" + patch.name; });
    sortAndNumber(interfaces, [](const DomainInterface& interface) { return interface.name; });
    for (const Domain& domain : domains)
        routine.trace("  DOMAIN %s [ZN]: %6d  %s\n", domain.isFluidOrPorous ? "(fluid)" : "       ", domain.number,
                      domain.name);
    for (const Patch& subdomain : subdomains)
        routine.trace("  SUBDOMAIN      [VP]: %6d  %s\n", subdomain.number, subdomain.name);
    for (const Patch& boundary : boundaries)
        routine.trace("  BOUNDARY      [BCP]: %6d  %s\n", boundary.number, boundary.name);
    for (const DomainInterface& interface : interfaces)
        routine.trace("  INTERFACE     [ZIF]: %6d  %s\n", interface.number, interface.name);
}

// Gathers the problems of all objects before failing, so that they can be mended in one go.
void ZoneMap::checkLocations(const NameManager& names) const {
    std::string problems;
    for (const Domain& domain : domains)
        problems += locationProblems(names, "domain", domain.name, domain.location);
    for (const Patch& subdomain : subdomains)
        problems += locationProblems(names, "subdomain", subdomain.name, subdomain.location);
    for (const Patch& boundary : boundaries)
        problems += locationProblems(names, "boundary", boundary.name, boundary.location);
    for (const DomainInterface& interface : interfaces)
        for (int side = 0; side < 2; ++side) {
            // The locations of all boundaries on one side are checked as one, so a bad name in a
            // boundary shows up again under its interface.
            Names locations;
            for (const Patch* const boundary : interface.boundaries[side])
                locations.push_back(boundary->location);
            problems += locationProblems(names, side == 0 ? "interface - side 1" : "interface - side 2", interface.name,
                                         buildLocation(locations));
        }
    // The text holds names from the input, so it goes through a plain format instead of being one.
    if (!problems.empty())
        fail(GTM_U_INVALID_ZAQ, "Location_check", "%s", problems);
}

// The order matters. The coverage check makes sure that the regions of all patches belong to some
// domain, and checkOwners, which comes last, looks them up on that condition. Coverage is skipped
// when the topology has no volumes or no surfaces; the loop over the dimensionalities then reports
// what is lacking.
void ZoneMap::checkConsistency(const Topology& topology) const {
    if (!topology.regions[3].empty() && !topology.regions[2].empty())
        checkCoverage(topology);
    if (domains.empty() || boundaries.empty())
        fail(GTM_U_INVALID_ZAQ, "DefWriter_checkZAQ", "The ZAQ does not define any %s.\n",
             domains.empty() ? "domains" : "boundaries");
    for (const int dimensionality : {3, 2})
        if (topology.regions[dimensionality].empty())
            fail(GTM_U_INVALID_TOPOLOGY, "DefWriter_checkTopology",
                 "The current model does not contain any %dD regions.\n", dimensionality);
    for (const Domain& domain : domains)
        if (domain.volumes.empty())
            fail(GTM_U_INVALID_ZAQ, "Zone_new", "The location of domain \"%s\" does not contain any 3D regions.\n",
                 domain.name);
    for (const auto& [kind, dimensionality, patches] :
         {std::tuple("subdomain", 3, &subdomains), std::tuple("boundary", 2, &boundaries)})
        for (const Patch& patch : *patches)
            if (patch.regions.empty())
                fail(GTM_U_INVALID_ZAQ, "DefWriter_checkZAQ",
                     "The location of %s \"%s\" does not contain any %dD regions.\n", kind, patch.name, dimensionality);
    checkOwners();
}

// Compares the patches with the regions of the domains and reports four kinds of fault together:
// patches outside the domains, which count as two kinds, bounding surfaces without a boundary, and
// surfaces in more than one boundary. A region of two domains is entered here under the later one,
// and checkOwners deals with that case.
void ZoneMap::checkCoverage(const Topology& topology) const {
    Owners owners;
    for (const Domain& domain : domains)
        for (const Regions& regions : {domain.volumes, domain.surfaces()})
            for (const Region* const region : regions)
                owners[region] = &domain;

    std::string outsideDomains, outsideSurfaces, uncovered, coveredTwice;
    for (const Patch& subdomain : subdomains)
        for (const Region* const volume : subdomain.regions)
            if (!owners.contains(volume))
                outsideDomains += format("Subdomain \"%s\" contains region \"%s\".\n", subdomain.name, volume->name);
    // The names of the boundaries that contain each surface: none, one, or several when it is used
    // twice.
    std::unordered_map<const Region*, Names> holders;
    for (const Patch& boundary : boundaries)
        for (const Region* const surface : boundary.regions) {
            holders[surface].push_back(boundary.name);
            if (!owners.contains(surface))
                outsideSurfaces += format("Boundary \"%s\" contains region \"%s\".\n", boundary.name, surface->name);
        }
    for (const Region* const surface : topology.regions[2]) {
        // Surfaces that bound no domain need no boundary condition.
        if (!owners.contains(surface))
            continue;
        const Region* const other = surface->connectedNeighbour();
        // A surface may go without a boundary if its neighbour belongs to the same domain and has
        // none either. If two volumes of a domain touch and only one of the touching surfaces is
        // in a boundary, the other is reported. A neighbour in another domain doesn't help, so
        // both need boundaries there.
        const bool isInside = owners.contains(other) && owners[other] == owners[surface] && holders[other].empty();
        if (holders[surface].empty() && !isInside)
            uncovered += format("Region \"%s\" which bounds domain \"%s\".\n", surface->name, owners[surface]->name);
        if (holders[surface].size() < 2)
            continue;
        coveredTwice += format("\nRegion \"%s\" appears in boundaries:\n", surface->name);
        for (const std::string& boundary : holders[surface])
            coveredTwice += format("\"%s\".\n", boundary);
    }

    std::string faults;
    // Sections without lines leave out their heading, and a blank line parts those that remain.
    const auto addSection = [&](const char* heading, const std::string& lines) {
        if (!lines.empty())
            faults += (faults.empty() ? "" : "\n") + (heading + lines);
    };
    addSection("Subdomains contain regions that do not appear in any domain.\n\n", outsideDomains);
    addSection("Boundaries contain regions that do not appear in any domain boundary.\n\n", outsideSurfaces);
    addSection("There are 2D regions that bound domains and have no boundary\nconditions set on them. There are no "
               "boundary conditions on:\n\n",
               uncovered);
    addSection("There are 2D regions that are used in more than one boundary condition.\n", coveredTwice);
    if (!faults.empty())
        fail(GTM_U_INVALID_ZAQ, "DefWriter_new", "%s", faults);
}

// Makes sure that each region belongs to one domain and that patches stay within their own domain.
// A second entry of a region fails even when it comes from the same domain, so a domain must list
// each region once.
void ZoneMap::checkOwners() const {
    Owners owners;
    for (const Domain& domain : domains)
        for (const Regions& regions : {domain.surfaces(), domain.volumes})
            for (const Region* const region : regions)
                if (const auto [owner, isFirst] = owners.emplace(region, &domain); !isFirst)
                    failAsInconsistent("The region \"%s\"\nappears in domain \"%s\" and in domain \"%s\".\n",
                                       region->name, owner->second->name, domain.name);
    // The lookup throws for a region that no domain has, so checkCoverage must have passed before.
    for (const auto& [kind, patches] : {std::pair("subdomain", &subdomains), std::pair("boundary", &boundaries)})
        for (const Patch& patch : *patches)
            for (const Region* const region : patch.regions)
                if (const Domain* const owner = owners.at(region); owner != patch.domain)
                    failAsInconsistent("The %s \"%s\"\ncontains a region \"%s\" that is part of domain \"%s\" rather "
                                       "than\nthe %s's parent domain \"%s\".\n",
                                       kind, patch.name, region->name, owner->name, kind, patch.domain->name);
}

} // namespace gtm
