/*
 * Turns the mesh data sets of a results file into linked tables of zones, boundaries, subdomains,
 * assemblies and interfaces. The constructor reads zones first, because they fill surfaces and
 * volumes, which map a file-wide number to a zone and a place within it. Boundaries, subdomains
 * and assemblies are then checked against those two tables, and interfaces against the boundaries.
 * File numbers count from 1, so slot 0 of the tables indexed by them stands for nothing.
 * Contradictory lists go to failInconsistentMesh, which the code relies on not to return.
 */
#include "yol/DataInterfaceTROV/Topology.h"

#include "io/PointerLists.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceTROV/CommandText.h"

#include <algorithm>
#include <map>
#include <set>

namespace yol {

namespace {

// The values of each owner: those of owner i stand from pointers[i] to before pointers[i + 1], counted from 1.
std::vector<std::vector<int>> listsOf(const std::vector<int>& values, const std::vector<int>& pointers,
                                      const std::string& what, const std::string& where) {
    // No pointers means no owners, whatever the values hold; optional data thus ends as an empty
    // result and not as a failure.
    if (pointers.empty())
        return {};
    // There is one pointer more than there are owners: values {5, 6, 7} with pointers {1, 3, 4}
    // give {5, 6} and {7}.
    auto lists = solverfile::splitAtPointers(values, pointers);
    if (!lists)
        trovdi::failInconsistentMesh(what, where);
    return std::move(*lists);
}

// Both limits are inclusive and an empty list passes. The upper limit is compared as an int, so it
// must fit one; INT_MAX leaves only the lower limit in force.
void checkRange(const std::vector<int>& values, int from, size_t to, const std::string& what,
                const std::string& where) {
    for (const int value : values)
        if (value < from || value > int(to))
            trovdi::failInconsistentMesh(what, where);
}

// The names of the file's objects by their tags ("ZN1", "BCP12").
std::map<std::string, std::string> objectNames(const ResultsFile& file) {
    std::vector<std::string> catalogue = file.strings("G/TOPCAT");
    if (catalogue.empty())
        catalogue = file.strings("G/NAMEMAP");
    std::map<std::string, std::string> names;
    // Records have four strings, of which the first is the name and the second the tag. The
    // condition drops an incomplete record at the end: of 10 strings, those at 0 and 4 start
    // records and the last two are ignored. A repeated tag keeps its last name.
    for (size_t i = 0; i + 3 < catalogue.size(); i += 4)
        names[catalogue[i + 1]] = catalogue[i];
    return names;
}

// An entry with an empty name counts as no entry, so objects do not end up nameless while the
// fallback has text.
std::string nameOr(const std::map<std::string, std::string>& names, const std::string& tag, const std::string& other) {
    const auto name = names.find(tag);
    return name == names.end() || name->second.empty() ? other : name->second;
}

const std::string everywhere = ResultsFile::everywhere;

} // namespace

Topology::Topology(const ResultsFile& file, const CommandObject& commandText) {
    // Stands in for a missing FLOW object, so that the readers can search it without testing for
    // null.
    static const CommandObject noFlow;
    const CommandObject* flow = commandText.child("FLOW");
    readZones(file, flow ? *flow : noFlow);
    readBoundaries(file, flow ? *flow : noFlow);
    readSubdomains(file);
    readAssemblies(file);
    readInterfaces(file);
}

// The data sets of one zone; those of the only one may stand for the whole file.
struct Topology::ZoneData {
    // Decided for each data set separately. In a file with one zone, the vertices may come from
    // "ZN1" and the element count from the whole file; with two zones or more, the zone's own tag
    // is used without fallback.
    std::string where(const char* what) const { return isOnly && !file.has(what, tag) ? everywhere : tag; }
    std::vector<int> integers(const char* what) const { return file.integers(what, where(what)); }
    int integer(const char* what) const { return file.integer(what, where(what), 0); }
    std::vector<std::string> strings(const char* what) const { return file.strings(what, where(what)); }

    const ResultsFile& file;
    std::string tag;
    bool isOnly;
};

void Topology::readZones(const ResultsFile& file, const CommandObject& flow) {
    // Without a stored count, a file whose "ZN1" has vertices is taken to have one zone, and
    // otherwise none.
    const int count = file.integer("G/NZN", everywhere, file.has("G/NVX", "ZN1") ? 1 : 0);
    const std::map<std::string, std::string> names = objectNames(file);
    const std::vector<int> allVolumes = file.integers("G/KVLZN");
    const std::vector<std::vector<int>> zoneVolumes =
        listsOf(allVolumes, file.integers("G/IPVLZN"), "G/IPVLZN", everywhere);
    neighbours = file.integers("G/KSFSF");
    // Shifts the list so that a surface's number is its index: {2, 1} becomes {0, 2, 1}, and
    // surface 1 has neighbour 2. It must precede the loop, since readFaceSets subtracts 1 from the
    // size.
    neighbours.insert(neighbours.begin(), 0);
    for (int number = 1; number <= count; ++number) {
        const ZoneData data{file, zoneTag(number), count == 1};
        Zone zone = readZone(data, nameOr(names, data.tag, "Domain " + std::to_string(number)), flow);
        readFaceSets(data, zone);
        const bool isListed = size_t(number) <= zoneVolumes.size();
        readVolumes(data, isListed ? zoneVolumes[number - 1] : std::vector<int>(), allVolumes.size(), zone);
        // Added only after its sets are read: readFaceSets and readVolumes record zones.size() as
        // the index of the zone in progress, which would be one too high if it were already in the
        // list.
        zones.push_back(std::move(zone));
    }
    neighbours.resize(surfaces.size(), 0);
    // A neighbour that is negative, the surface itself or beyond the table becomes 0, meaning
    // none, and does not fail the mesh. With surfaces 1 to 4, a neighbour 5 is dropped.
    for (size_t s = 1; s < neighbours.size(); ++s)
        if (neighbours[s] < 0 || neighbours[s] == int(s) || size_t(neighbours[s]) >= surfaces.size())
            neighbours[s] = 0;
}

Topology::Zone Topology::readZone(const ZoneData& data, const std::string& name, const CommandObject& flow) {
    // The vertex count is the one number a zone cannot do without; other missing counts are read
    // as 0.
    if (!data.file.has("G/NVX", data.where("G/NVX")))
        trovdi::failInconsistentMesh("G/NVX", data.tag);
    Zone zone;
    zone.name = name;
    zone.settings = data.file.settings("R/ZONE", data.tag);
    zone.phases = data.file.integers("R/PHASE/ZONE", data.tag);
    zone.type = zone.settings.text("Type");
    if (const CommandObject* domain = flow.child("DOMAIN", zone.name); domain && zone.type.empty())
        zone.type = domain->parameter("Domain Type");
    // Last resort, after the zone's settings and the command text. It is a separate test because
    // the domain may be found there without a type.
    if (zone.type.empty())
        zone.type = "Fluid";
    zone.vertices = data.integer("G/NVX");
    zone.elements = data.integer("G/NEL");
    zone.faces = data.integer("G/NFC");
    zone.elementSetSizes = data.integers("G/NELES");
    zone.elementSetShapes = data.integers("G/ILTPES");
    zone.faceSetSizes = data.integers("G/NFCFS");
    checkRange(zone.elementSetSizes, 0, INT_MAX, "G/NELES", data.tag);
    checkRange(zone.elementSetShapes, 1, 7, "G/ILTPES", data.tag);
    checkRange(zone.faceSetSizes, 0, INT_MAX, "G/NFCFS", data.tag);
    // Sizes and shapes are parallel lists, one entry for each element set, so differing lengths
    // leave sets without a shape or shapes without a set.
    if (zone.vertices < 0 || zone.elementSetShapes.size() != zone.elementSetSizes.size())
        trovdi::failInconsistentMesh("G/NELES", data.tag);
    return zone;
}

void Topology::readFaceSets(const ZoneData& data, Zone& zone) {
    const std::vector<int> numbers = data.integers("G/KSFFS");
    const std::vector<std::string> labels = data.strings("G/CLBSF");
    // The limit is the number of surfaces with a neighbour entry or, if larger, of face sets in
    // this zone. With no neighbours and two sets it is max(0, 2) = 2. It also bounds the resize
    // below.
    checkRange(numbers, 1, std::max(neighbours.size() - 1, numbers.size()), "G/KSFFS", data.tag);
    if (numbers.size() != zone.faceSetSizes.size())
        trovdi::failInconsistentMesh("G/KSFFS", data.tag);
    for (size_t i = 0; i < numbers.size(); ++i) {
        zone.faceSets.push_back({i < labels.size() ? labels[i] : "", numbers[i]});
        if (surfaces.size() <= size_t(numbers[i]))
            surfaces.resize(size_t(numbers[i]) + 1);
        // Taken after the resize, which may move the elements and would leave an earlier reference
        // dangling.
        Part& part = surfaces[numbers[i]];
        // A surface belongs to one face set only; a zone already entered here means that its
        // number has been used before.
        if (part.zone >= 0)
            trovdi::failInconsistentMesh("G/KSFFS", data.tag);
        part = {int(zones.size()), int(i)};
    }
}

// `numbers`: those of its volumes in the file, as far as that tells them.
void Topology::readVolumes(const ZoneData& data, const std::vector<int>& numbers, size_t countOfAll, Zone& zone) {
    const std::vector<std::vector<int>> sets =
        listsOf(data.integers("G/KESVL"), data.integers("G/IPESVL"), "G/IPESVL", data.tag);
    const std::vector<std::string> labels = data.strings("G/CLBVL");
    for (size_t i = 0; i < sets.size(); ++i) {
        checkRange(sets[i], 1, zone.elementSetSizes.size(), "G/KESVL", data.tag);
        zone.volumes.push_back({i < labels.size() ? labels[i] : "", sets[i]});
        // Unlisted volumes of an only zone are numbered 1, 2, 3 in order. With several zones that
        // would be ambiguous, so the number becomes 0 and the next check refuses it.
        const int number = i < numbers.size() ? numbers[i] : data.isOnly ? int(i) + 1 : 0;
        if (number < 1 || size_t(number) > std::max(countOfAll, sets.size()))
            trovdi::failInconsistentMesh("G/KVLZN", everywhere);
        if (volumes.size() <= size_t(number))
            volumes.resize(size_t(number) + 1);
        volumes[number] = {int(zones.size()), int(i)};
    }
}

void Topology::readBoundaries(const ResultsFile& file, const CommandObject& flow) {
    const std::map<std::string, std::string> names = objectNames(file);
    const std::vector<std::vector<int>> surfaceLists =
        listsOf(file.integers("G/KSFBCP"), file.integers("G/IPSFBCP"), "G/IPSFBCP", everywhere);
    const std::vector<std::string> types = file.strings("R/BCP/TYPE");
    const std::vector<int> permeable = file.integers("R/BCP/PERMEABLE");
    std::map<std::string, std::string> typesInText;
    for (const CommandObject& domain : flow.children)
        for (const CommandObject& boundary : domain.children)
            if (boundary.type == "BOUNDARY")
                typesInText[boundary.name] = boundary.parameter("Boundary Type");

    std::set<std::string> taken;
    for (size_t i = 0; i < surfaceLists.size(); ++i) {
        // With an empty table, size() - 1 would wrap round to a huge number; a limit of 0 instead
        // makes any surface number fail.
        checkRange(surfaceLists[i], 1, surfaces.empty() ? 0 : surfaces.size() - 1, "G/KSFBCP", everywhere);
        const std::string number = std::to_string(i + 1);
        Boundary boundary;
        boundary.name = nameOr(names, "BCP" + number, "Boundary " + number);
        // The text serves only where the file's list is too short, and an unknown name gives an
        // empty type. The lookup has to come before the renaming below, as the text knows the
        // boundary by its original name.
        boundary.type = i < types.size() ? types[i] : typesInText[boundary.name];
        boundary.isPermeable = i < permeable.size() && permeable[i] != 0;
        boundary.surfaces = surfaceLists[i];
        // Each of two domains may have a "Wall".
        const int zone = boundary.surfaces.empty() ? -1 : surfaces[size_t(boundary.surfaces[0])].zone;
        // The first "Wall" keeps its name; a second in zone "Rotor" becomes "Rotor Wall", and a
        // third there "Rotor Rotor Wall". Each round lengthens the name, so the loop ends. A
        // boundary without a zone gets its number as prefix.
        while (!taken.insert(boundary.name).second)
            boundary.name = (zone < 0 ? "Boundary " + number : zones[size_t(zone)].name) + " " + boundary.name;
        boundaries.push_back(std::move(boundary));
    }
}

void Topology::readSubdomains(const ResultsFile& file) {
    const std::map<std::string, std::string> names = objectNames(file);
    const std::vector<std::vector<int>> volumeLists =
        listsOf(file.integers("G/KVLVP"), file.integers("G/IPVLVP"), "G/IPVLVP", everywhere);
    for (size_t i = 0; i < volumeLists.size(); ++i) {
        checkRange(volumeLists[i], 1, volumes.empty() ? 0 : volumes.size() - 1, "G/KVLVP", everywhere);
        const std::string number = std::to_string(i + 1);
        subdomains.push_back({nameOr(names, "VP" + number, "Subdomain " + number), volumeLists[i]});
    }
}

void Topology::readAssemblies(const ResultsFile& file) {
    const std::vector<std::string> names = file.strings("G/ATLAS/CLBAS");
    const std::vector<int> numbers = file.integers("G/ATLAS/KRGAS");
    size_t at = 0;
    for (const std::string& name : names) {
        // Counts of volumes, surfaces, lines and points, then their numbers.
        if (at + 4 > numbers.size())
            trovdi::failInconsistentMesh("G/ATLAS/KRGAS", everywhere);
        const std::vector<int> counts(numbers.begin() + at, numbers.begin() + at + 4);
        at += 4;
        const auto take = [&](int count) {
            // Compares with what is left instead of adding to the position, so a huge count cannot
            // overflow. The position never passes the end, which keeps the subtraction valid.
            if (count < 0 || size_t(count) > numbers.size() - at)
                trovdi::failInconsistentMesh("G/ATLAS/KRGAS", everywhere);
            at += size_t(count);
            return std::vector<int>(numbers.begin() + at - count, numbers.begin() + at);
        };
        // Braces guarantee evaluation from left to right, so volumes are taken before surfaces;
        // function arguments in parentheses would not. From {1, 2, 0, 0, 5, 7, 8} come volumes {5}
        // and surfaces {7, 8}.
        Assembly assembly{name, take(counts[0]), take(counts[1])};
        // Lines and points are not kept, but the position must move past them to reach the next
        // assembly's counts.
        take(counts[2]);
        take(counts[3]);
        checkRange(assembly.volumes, 1, volumes.empty() ? 0 : volumes.size() - 1, "G/ATLAS/KRGAS", everywhere);
        checkRange(assembly.surfaces, 1, surfaces.empty() ? 0 : surfaces.size() - 1, "G/ATLAS/KRGAS", everywhere);
        assemblies.push_back(std::move(assembly));
    }
}

void Topology::readInterfaces(const ResultsFile& file) {
    const int count = file.integer("G/NZIF", everywhere, 0);
    const std::vector<int> kinds = file.integers("R/ZIF/KIND");
    const std::vector<double> axes = file.doubles("R/ZIF/AXIS");
    for (int i = 0; i < count; ++i) {
        const std::string tag = "ZIF" + std::to_string(i + 1);
        std::vector<std::vector<int>> sides =
            listsOf(file.integers("G/KBCPZIF", tag), file.integers("G/IPBCPZIF", tag), "G/IPBCPZIF", tag);
        // Missing pointers give no sides and so fail here too.
        if (sides.size() != 2)
            trovdi::failInconsistentMesh("G/IPBCPZIF", tag);
        Interface interface;
        for (std::vector<int>& side : sides) {
            checkRange(side, 1, boundaries.size(), "G/KBCPZIF", tag);
            // Turns file numbers into indices of boundaries, which starts at 0. The range check
            // comes first because it expects numbers from 1.
            for (int& boundary : side)
                --boundary;
        }
        interface.side1 = sides[0];
        interface.side2 = sides[1];
        if (size_t(i) < kinds.size())
            interface.periodicKind = kinds[i];
        // Six numbers for each interface: the second needs at least 12 and takes those at 6 to 11.
        // A shorter list leaves the default axis.
        if (axes.size() >= size_t(i + 1) * 6)
            std::copy_n(axes.begin() + i * 6, 6, interface.axis);
        const std::vector<int> pairs = file.integers("G/KZSFZSF", tag);
        // Two consecutive numbers form a pair, and an odd one at the end is ignored. They stay as
        // the file counts them, unlike the boundary indices above.
        for (size_t p = 0; p + 1 < pairs.size(); p += 2)
            interface.surfacePairs.emplace_back(pairs[p], pairs[p + 1]);
        interfaces.push_back(std::move(interface));
    }
}

} // namespace yol
