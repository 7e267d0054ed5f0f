/*
 * Turns a model into the data sets that describe its mesh, regions and physics. writeDefinition
 * first numbers all volumes and surfaces through the whole model, and the helpers then translate
 * names into these numbers. Relations of one to many go out as two arrays, the values of all
 * owners in a row and where each owner starts. Zones, sets and faces count from 1 in the file, so
 * indices from 0 are raised by one on the way.
 */
#include "io/samples/MeshWriter.h"

#include "io/samples/FieldAttributes.h"
#include "io/samples/MatchedSurfaces.h"
#include "io/samples/PhysicsText.h"

#include <algorithm>
#include <map>
#include <numeric>

namespace resultswriter {

using solverfile::DataSetWriter;

namespace {

// The place of lists that belong to the whole model; writeList uses it unless it's given a zone.
const std::string everywhere = "EVERY";

// countFrom(41, 3) gives 41, 42, 43; a count of 0 gives an empty list.
std::vector<int32_t> countFrom(int32_t first, size_t count) {
    std::vector<int32_t> numbers(count);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

template <class Items>
std::vector<std::string> namesOf(const Items& items) {
    std::vector<std::string> names;
    for (const auto& item : items)
        names.push_back(item.name);
    return names;
}

// Both arrays must come from the same list, as the starts make sense only with its values.
void writeList(DataSetWriter& file, const std::string& values, const std::string& starts, const PointerList& list,
               const std::string& where = everywhere) {
    file.write({values, where}, list.values);
    file.write({starts, where}, list.starts);
}

// Four texts for each object, such as "Channel", "ZN1", "DOMAIN", "ZN". Numbers start again at 1
// for each kind and follow the order in the model, so the tags agree with zoneTag and with the
// places used for interfaces.
std::vector<std::string> objectTable(const Model& model) {
    std::vector<std::string> table;
    const auto add = [&](const auto& items, const char* kind, const std::string& tag) {
        for (size_t i = 0; i < items.size(); ++i)
            for (const std::string& text : {items[i].name, tag + std::to_string(i + 1), std::string(kind), tag})
                table.push_back(text);
    };
    add(model.zones, "DOMAIN", "ZN");
    add(model.boundaries, "BOUNDARY", "BCP");
    add(model.subdomains, "SUBDOMAIN", "VP");
    add(model.interfaces, "DOMAIN INTERFACE", "ZIF");
    return table;
}

void writeRegions(DataSetWriter& file, const Model& model, const Topology& topology) {
    const auto volumes = static_cast<int32_t>(topology.volumes.size());
    const auto surfaces = static_cast<int32_t>(topology.surfaces.size());
    std::string release = "19.0.0 (build date) [GTM]";
    // Pads the text with null characters to a fixed length of 100.
    release.resize(100);
    file.writeCharacters({"G/CRELNO"}, release);
    file.write({"G/NVL"}, volumes);
    file.write({"G/NSF"}, surfaces);

    std::vector<int32_t> volumeOfSurface;
    std::vector<int32_t> neighbours;
    for (const Topology::Region& surface : topology.surfaces) {
        volumeOfSurface.push_back(surface.volume);
        neighbours.push_back(surface.partner);
    }
    // The reverse of volumeOfSurface. Each volume ends its entry even if it has no surface;
    // otherwise the entries of later volumes would move to the wrong owner.
    PointerList surfacesOfVolume;
    for (int32_t volume = 1; volume <= volumes; ++volume) {
        for (int32_t surface = 1; surface <= surfaces; ++surface)
            if (volumeOfSurface[surface - 1] == volume)
                surfacesOfVolume.add(surface);
        surfacesOfVolume.endOwner();
    }
    file.write({"G/KVLSF"}, volumeOfSurface);
    writeList(file, "G/KSFVL", "G/IPSFVL", surfacesOfVolume);
    file.write({"G/KIDSF"}, countFrom(1, surfaces));
    // One zero for each region: the argument is the length of the vector, not a value in it.
    file.write({"G/KPRSF"}, std::vector<int32_t>(surfaces));
    file.write({"G/KPRVL"}, std::vector<int32_t>(volumes));
    file.write({"G/NFS"}, surfaces);
    file.write({"G/KSFSF"}, neighbours);
    file.write({"G/NZN"}, static_cast<int32_t>(model.zones.size()));
    file.write({"G/NZIF"}, static_cast<int32_t>(model.interfaces.size()));
    file.write({"G/NBCP"}, static_cast<int32_t>(model.boundaries.size()));
    file.write({"G/NVP"}, static_cast<int32_t>(model.subdomains.size()));
    const std::vector<std::string> table = objectTable(model);
    file.writeSlots({"G/NAMEMAP"}, table);
    file.writeSlots({"G/TOPCAT"}, table);
}

void writeZoneRegions(DataSetWriter& file, const Model& model, const Topology& topology, size_t zoneIndex) {
    const Zone& zone = model.zones[zoneIndex];
    const std::string where = zoneTag(zoneIndex);
    const std::vector<std::string> volumes = namesOf(zone.volumes);
    file.write({"G/NDIMS", where}, 3);
    file.write({"G/NVL", where}, static_cast<int32_t>(zone.volumes.size()));
    file.write({"G/NSF", where}, static_cast<int32_t>(zone.surfaces.size()));
    file.writeSlots({"G/CLBVL", where}, volumes);
    file.writeSlots({"G/CLBSF", where}, namesOf(zone.surfaces));

    // Each surface has exactly one face set, so every entry holds one number. It counts through
    // the whole model, unlike the position of the surface in its zone, and is found by name alone,
    // so surface names mustn't repeat in other zones.
    PointerList surfaceOfFaceSet;
    for (const Surface& surface : zone.surfaces) {
        surfaceOfFaceSet.add(topology.surfaceNumber(surface.name));
        surfaceOfFaceSet.endOwner();
    }
    writeList(file, "G/KSFFS", "G/IPSFFS", surfaceOfFaceSet, where);

    PointerList volumesOfSubdomain;
    for (const Subdomain& subdomain : model.subdomains) {
        if (subdomain.zone != zone.name)
            continue;
        for (const std::string& name : subdomain.volumes)
            volumesOfSubdomain.add(
                static_cast<int32_t>(std::find(volumes.begin(), volumes.end(), name) - volumes.begin()) + 1);
        volumesOfSubdomain.endOwner();
    }
    // A zone without subdomains still gets the count 0 if another zone has some. There is one more
    // start than owners, hence the - 1.
    if (!model.subdomains.empty())
        file.write({"G/NVP", where}, static_cast<int32_t>(volumesOfSubdomain.starts.size()) - 1);
    if (!volumesOfSubdomain.values.empty())
        writeList(file, "G/KVLVP", "G/IPVLVP", volumesOfSubdomain, where);
}

void writeRegionOwners(DataSetWriter& file, const Model& model, const Topology& topology) {
    std::vector<int32_t> zoneOfVolume;
    for (const Topology::Region& volume : topology.volumes)
        zoneOfVolume.push_back(volume.zone);
    file.write({"G/KZNVL"}, zoneOfVolume);

    PointerList volumesOfZone;
    for (const Zone& zone : model.zones) {
        for (const Volume& volume : zone.volumes)
            volumesOfZone.add(topology.volumeNumber(volume.name));
        volumesOfZone.endOwner();
    }
    writeList(file, "G/KVLZN", "G/IPVLZN", volumesOfZone);

    PointerList volumesOfSubdomain;
    for (const Subdomain& subdomain : model.subdomains) {
        for (const std::string& name : subdomain.volumes)
            volumesOfSubdomain.add(topology.volumeNumber(name));
        volumesOfSubdomain.endOwner();
    }
    if (!model.subdomains.empty())
        writeList(file, "G/KVLVP", "G/IPVLVP", volumesOfSubdomain);

    PointerList surfacesOfBoundary;
    for (const Boundary& boundary : model.boundaries) {
        for (const std::string& name : boundary.surfaces)
            surfacesOfBoundary.add(topology.surfaceNumber(name));
        surfacesOfBoundary.endOwner();
    }
    writeList(file, "G/KSFBCP", "G/IPSFBCP", surfacesOfBoundary);
    file.writeSlots({"G/CGUNIT"}, {model.lengthUnits});
    file.write({"G/GEOSCL"}, std::vector<float>{1.0f});

    // Only data about interfaces may follow this return; anything else would be lacking in models
    // without them.
    if (model.interfaces.empty())
        return;
    PointerList zonesOfInterface;
    for (const Interface& interface : model.interfaces) {
        // A boundary is looked up by the name of the side, and its zone by the name the boundary
        // holds.
        const int32_t zone1 = zoneNumber(model, model.boundaries[boundaryNumber(model, interface.side1) - 1].zone);
        const int32_t zone2 = zoneNumber(model, model.boundaries[boundaryNumber(model, interface.side2) - 1].zone);
        // The lower zone comes first, and a zone appears once if both sides lie in it: sides in
        // zones 2 and 1 give 1, 2, and two sides in zone 1 give just 1.
        zonesOfInterface.add(std::min(zone1, zone2));
        if (zone1 != zone2)
            zonesOfInterface.add(std::max(zone1, zone2));
        zonesOfInterface.endOwner();
    }
    writeList(file, "G/KZNZIF", "G/IPZNZIF", zonesOfInterface);
}

void writeMesh(DataSetWriter& file, const Zone& zone, const std::string& where) {
    // Views the vertices as one run of numbers, three for each, without copying. An empty zone has
    // no first vertex to point to, so it gets a null pointer with length 0.
    const std::span<const double> coordinates(zone.vertices.empty() ? nullptr : zone.vertices[0].data(),
                                              zone.vertices.size() * 3);
    FieldDescription description{"Mesh Coordinates", 3, "Length", {0, 1}};
    // The attributes describe the coordinates, range included, and are set right before that data
    // set is written.
    file.setAttributes(fieldAttributes(description, rangeOf(coordinates, 3)));
    file.write({"G/CRDVX", where + "/VX"}, coordinates, 3);
    file.write({"G/NVX", where}, static_cast<int32_t>(zone.vertices.size()));

    std::vector<int32_t> setSizes;
    std::vector<int32_t> setShapes;
    int32_t elements = 0;
    for (size_t i = 0; i < zone.elementSets.size(); ++i) {
        const ElementSet& set = zone.elementSets[i];
        const std::string place = where + "/ES" + std::to_string(i + 1);
        file.write({"G/KVXPE", place}, set.vertices, vertexCount(set.shape));
        // Elements count on through the sets: after a set of 40, the next one starts at 41. Faces
        // refer to elements by this number, so the order of the sets matters.
        file.write({"G/KELPE", place}, countFrom(elements + 1, set.size()));
        elements += set.size();
        setSizes.push_back(set.size());
        // The enumerator's value itself goes into the file, so the values of the shapes are part
        // of the format.
        setShapes.push_back(static_cast<int32_t>(set.shape));
    }
    file.write({"G/NES", where}, static_cast<int32_t>(zone.elementSets.size()));
    file.write({"G/NEL", where}, elements);
    file.write({"G/NELES", where}, setSizes);
    file.write({"G/ILTPES", where}, setShapes);
    PointerList setsOfVolume;
    for (const Volume& volume : zone.volumes) {
        // These numbers already count from 1 and are passed on as they are.
        for (const int32_t set : volume.elementSets)
            setsOfVolume.add(set);
        setsOfVolume.endOwner();
    }
    writeList(file, "G/KESVL", "G/IPESVL", setsOfVolume, where);

    std::vector<int32_t> faceCounts;
    int32_t faces = 0;
    for (size_t i = 0; i < zone.surfaces.size(); ++i) {
        const std::vector<Surface::Face>& set = zone.surfaces[i].faces;
        const std::string place = where + "/FS" + std::to_string(i + 1);
        // Reads the faces as a plain run of numbers, two for each, so a face must consist of just
        // two int32_t with the element first. As the address of the first face is taken, a surface
        // needs at least one.
        file.write({"G/KELPF", place}, std::span(&set[0].element, set.size() * 2), 2);
        // Faces also count on through the zone in the order of its surfaces. matchSurfaces
        // computes its face numbers by the same rule, so the two must change together.
        file.write({"G/KFCPF", place}, countFrom(faces + 1, set.size()));
        faces += static_cast<int32_t>(set.size());
        faceCounts.push_back(static_cast<int32_t>(set.size()));
    }
    file.write({"G/NFS", where}, static_cast<int32_t>(zone.surfaces.size()));
    file.write({"G/NFC", where}, faces);
    file.write({"G/NFCFS", where}, faceCounts);
}

void writeInterfaces(DataSetWriter& file, const Model& model, const Topology& topology) {
    for (size_t i = 0; i < model.interfaces.size(); ++i) {
        const Interface& interface = model.interfaces[i];
        const std::string where = "ZIF" + std::to_string(i + 1);
        file.write({"G/KBCPZIF", where},
                   std::vector{boundaryNumber(model, interface.side1), boundaryNumber(model, interface.side2)});
        // Each of the two sides owns one boundary: the sides start at 1 and 2, and 3 marks the
        // end.
        file.write({"G/IPBCPZIF", where}, std::vector<int32_t>{1, 2, 3});
        // Without matching meshes an interface is described by its two boundaries alone.
        if (!interface.isMatched)
            continue;
        const MatchedSurfaces match = matchSurfaces(model, topology, interface);
        file.write({"G/NSFZIF", where}, 1);
        file.write({"G/KZSFZSF", where}, match.surfaces, 2);
        file.write({"G/KZFCZFC", where}, match.faces, MatchedSurfaces::faceRecord);
        // Each pair takes 12 numbers, so 240 numbers stand for 20 pairs.
        file.write({"G/NFCZIF", where}, static_cast<int32_t>(match.faces.size() / MatchedSurfaces::faceRecord));
    }
}

// Assemblies by name, and as lists of their regions' numbers.
void writeAssemblies(DataSetWriter& file, const Model& model, const Topology& topology) {
    if (model.assemblies.empty())
        return;
    std::vector<int32_t> regions;
    for (const Assembly& assembly : model.assemblies) {
        std::vector<int32_t> volumes;
        std::vector<int32_t> surfaces;
        for (const std::string& name : assembly.volumes)
            volumes.push_back(topology.volumeNumber(name));
        for (const std::string& name : assembly.surfaces)
            surfaces.push_back(topology.surfaceNumber(name));
        // Within an assembly, volumes and surfaces are listed by rising number, whatever order the
        // model names them in.
        std::sort(volumes.begin(), volumes.end());
        std::sort(surfaces.begin(), surfaces.end());
        // The four counts come first, so that a reader knows where the next assembly begins.
        // Volume 2 with surfaces 5 and 3 becomes 1 2 0 0 2 3 5.
        for (const size_t count : {volumes.size(), surfaces.size(), size_t{0}, size_t{0}}) // no lines, no points
            regions.push_back(static_cast<int32_t>(count));
        regions.insert(regions.end(), volumes.begin(), volumes.end());
        regions.insert(regions.end(), surfaces.begin(), surfaces.end());
    }
    file.writeStrings({"G/ATLAS/PRIMARY"}, regionMapText(model));
    // The names are in the same order as the records in regions, which carry no name themselves.
    file.writeStrings({"G/ATLAS/CLBAS"}, namesOf(model.assemblies));
    file.write({"G/ATLAS/KRGAS"}, regions);
}

} // namespace

// Takes an index from 0: zone 0 is "ZN1".
std::string zoneTag(size_t zoneIndex) {
    return "ZN" + std::to_string(zoneIndex + 1);
}

void writeDefinition(DataSetWriter& file, const Model& model) {
    // One numbering serves all the helpers below, so that volumes, surfaces and interfaces refer
    // to each other by the same numbers.
    const Topology topology = numberRegions(model);
    writeRegions(file, model, topology);
    for (size_t zone = 0; zone < model.zones.size(); ++zone)
        writeZoneRegions(file, model, topology, zone);
    writeRegionOwners(file, model, topology);
    for (size_t zone = 0; zone < model.zones.size(); ++zone)
        writeMesh(file, model.zones[zone], zoneTag(zone));
    writeInterfaces(file, model, topology);
    writeAssemblies(file, model, topology);
    file.writeSlots({"G/COMMANDS"}, physicsText(model));
}

// A short form of the definition: how many zones there are, what the objects are called and how
// many vertices each zone has, but no coordinates, elements or regions. The names and counts are
// built as in writeDefinition, so both agree for the same model.
void writeDomainList(DataSetWriter& file, const Model& model) {
    file.write({"G/NZN"}, static_cast<int32_t>(model.zones.size()));
    file.writeSlots({"G/TOPCAT"}, objectTable(model));
    for (size_t zone = 0; zone < model.zones.size(); ++zone)
        file.write({"G/NVX", zoneTag(zone)}, static_cast<int32_t>(model.zones[zone].vertices.size()));
}

} // namespace resultswriter
