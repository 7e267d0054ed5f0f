/*
 * Puts a model into the order of the file and works out the numbers by which the file's records
 * refer to each other. A number is a position in a sorted list, counted from 1, so sortForFile has
 * to run before numberRegions, zoneNumber or boundaryNumber, and the model must keep its order
 * afterwards. numberRegions then lists the regions of all zones by name and links surfaces to
 * their volumes and partners.
 */
#include "io/samples/Topology.h"

#include "yol/Exception/Exceptions.h"

#include <algorithm>
#include <tuple>

namespace resultswriter {

namespace {

// Items with equal keys end up in no particular order, so keys should be unique.
template <class Items, class Key>
void sortBy(Items& items, Key key) {
    std::sort(items.begin(), items.end(), [&](const auto& a, const auto& b) { return key(a) < key(b); });
}

// The number of the item with this name, from 1.
template <class Items>
int32_t numberOf(const Items& items, const std::string& name, const char* kind) {
    const auto found = std::find_if(items.begin(), items.end(), [&](const auto& item) { return item.name == name; });
    if (found == items.end())
        throw yol::data::notFound(std::string("There is no ") + kind + " \"" + name + "\".");
    return static_cast<int32_t>(found - items.begin()) + 1;
}

// The volume whose element sets hold the element, counted within the zone.
int32_t volumeOfElement(const Zone& zone, int32_t element) {
    int32_t set = 0;
    // Takes off whole sets until the element falls within one. With sets of 10 and 5, element 12
    // becomes element 2 of the second set. The element must be one of the zone's.
    while (element > zone.elementSets[set].size())
        element -= zone.elementSets[set++].size();
    // Volumes list their sets from 1, while set counts from 0 here.
    for (size_t v = 0; v < zone.volumes.size(); ++v)
        if (std::count(zone.volumes[v].elementSets.begin(), zone.volumes[v].elementSets.end(), set + 1))
            return static_cast<int32_t>(v) + 1;
    return 0;
}

} // namespace

int32_t Topology::volumeNumber(const std::string& name) const {
    return numberOf(volumes, name, "volume");
}
int32_t Topology::surfaceNumber(const std::string& name) const {
    return numberOf(surfaces, name, "surface");
}

int32_t zoneNumber(const Model& model, const std::string& name) {
    return numberOf(model.zones, name, "domain");
}
int32_t boundaryNumber(const Model& model, const std::string& name) {
    return numberOf(model.boundaries, name, "boundary");
}

void sortForFile(Model& model) {
    for (Zone& zone : model.zones) {
        sortBy(zone.volumes, [](const Volume& volume) { return volume.name; });
        sortBy(zone.surfaces, [](const Surface& surface) { return surface.name; });
    }
    sortBy(model.zones, [](const Zone& zone) {
        const bool isFlow = zone.type == "Fluid" || zone.type == "Porous";
        // False sorts before true, so flow zones come first and the others follow, each group by
        // name.
        return std::pair(!isFlow, zone.name);
    });
    // The joined text is compared, colon included, which differs from comparing zone and name in
    // turn: "A 1:x" comes before "A:x", because a space sorts before a colon. Subdomains below do
    // it the other way.
    sortBy(model.boundaries, [](const Boundary& boundary) { return boundary.zone + ":" + boundary.name; });
    sortBy(model.subdomains, [](const Subdomain& subdomain) { return std::pair(subdomain.zone, subdomain.name); });
    sortBy(model.interfaces, [](const Interface& interface) { return interface.name; });
}

Topology numberRegions(const Model& model) {
    Topology topology;
    for (size_t z = 0; z < model.zones.size(); ++z) {
        const Zone& zone = model.zones[z];
        const auto zoneNumber = static_cast<int32_t>(z) + 1;
        for (size_t i = 0; i < zone.volumes.size(); ++i)
            topology.volumes.push_back({zone.volumes[i].name, zoneNumber, static_cast<int32_t>(i) + 1});
        for (size_t i = 0; i < zone.surfaces.size(); ++i)
            topology.surfaces.push_back({zone.surfaces[i].name, zoneNumber, static_cast<int32_t>(i) + 1});
    }
    // Both lists must be sorted before the loops below, which look up numbers in them and store
    // the results.
    sortBy(topology.volumes, [](const Topology::Region& region) { return region.name; });
    sortBy(topology.surfaces, [](const Topology::Region& region) { return region.name; });

    for (Topology::Region& surface : topology.surfaces) {
        const Zone& zone = model.zones[surface.zone - 1];
        // The element behind the first face decides for the whole surface. A surface without faces
        // throws, and so does an element in no volume, as its 0 turns into an index out of range.
        const int32_t volume = volumeOfElement(zone, zone.surfaces[surface.indexInZone - 1].faces.at(0).element);
        surface.volume = topology.volumeNumber(zone.volumes.at(volume - 1).name);
    }
    for (const Interface& interface : model.interfaces) {
        // Surfaces of interfaces that aren't matched keep partner 0.
        if (!interface.isMatched)
            continue;
        const Boundary& side1 = model.boundaries[boundaryNumber(model, interface.side1) - 1];
        const Boundary& side2 = model.boundaries[boundaryNumber(model, interface.side2) - 1];
        // Only the first surface of each side is paired, and each of the two gets the other's
        // number.
        const int32_t first = topology.surfaceNumber(side1.surfaces.at(0));
        const int32_t second = topology.surfaceNumber(side2.surfaces.at(0));
        topology.surfaces[first - 1].partner = second;
        topology.surfaces[second - 1].partner = first;
    }
    return topology;
}

} // namespace resultswriter
