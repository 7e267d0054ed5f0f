/*
 * Reads a solver file's data sets into the tables of a DefinitionFile. DataSets turns each data
 * set into an ordinary array and throws when a read fails; Builder::build then fills catalogue,
 * regions, assemblies, primary map and physics. The order matters: a slot is an index into the
 * regions, volumes first and surfaces behind them, so both must be in place before assemblies and
 * physics look up slots. The level starts as complete and drops when the file offers less, and
 * later steps check it to decide what they read.
 */
#include "bastel/perlAPI/DefinitionFile.h"

#include "bastel/AtlasReader.h"
#include "bastel/AtlasStatus.h"
#include "io/LocatedRead.h"
#include "io/PointerLists.h"

#include <charconv>
#include <cstdio>
#include <cstdlib>

namespace bastel {

namespace {

using Lists = std::vector<std::vector<int>>;
using Names = std::vector<std::string>;

// The location of data sets that belong to the whole file and not to one zone or interface.
const std::string everywhere = "EVERY";

// Zones count from 1, so the data sets of the second zone stand at "ZN2".
std::string zoneTag(std::size_t zone) {
    return "ZN" + std::to_string(zone);
}

// The file's data sets as ordinary arrays. Reading what isn't there fails.
class DataSets {
  public:
    explicit DataSets(solverfile::IifHandle& file) : file_(file) {}

    // Any code other than IO_OK counts as absent, so a search that fails for another reason also
    // gives false.
    bool has(const std::string& what, const std::string& where = everywhere) const {
        solverfile::IiLocation location;
        return solverfile::ii_locate_single_dataset(file_, location, what, where, 0) == solverfile::IO_OK;
    }

    std::vector<int> integers(const std::string& what, const std::string& where = everywhere) const {
        int32_t* values = nullptr;
        int32_t count = 0;
        check(solverfile::ii_read_single_intr(file_, what, where, 0, &values, count), what, where);
        // The values are copied into the returned vector before the owner frees the buffer.
        const std::unique_ptr<int32_t, decltype(&std::free)> owner(values, std::free);
        return {values, values + count};
    }

    int integer(const std::string& what, const std::string& where = everywhere) const {
        // Exactly one value that isn't negative is accepted: {5} gives 5, while {}, {1, 2} and
        // {-1} throw. Callers can therefore use the result as a count without testing its sign.
        const std::vector<int> values = integers(what, where);
        if (values.size() != 1 || values.front() < 0)
            throw yol::file::error(what + " at " + where + " is no number.");
        return values.front();
    }

    Names texts(const std::string& what, const std::string& where = everywhere) const {
        Names texts;
        check(solverfile::ii_read_single_strarray(file_, what, where, 0, texts), what, where);
        return texts;
    }

    // Names that end with zeros.
    Names characters(const std::string& what) const {
        char* values = nullptr;
        int32_t count = 0;
        check(solverfile::ii_read_single_char(file_, what, everywhere, 0, &values, count), what, everywhere);
        const std::unique_ptr<char, decltype(&std::free)> owner(values, std::free);
        Names names;
        // The search for a zero stops at count, so a last name without one ends with the data.
        // With "hot", zero, "ends", zero the names start at 0 and 4, and the next start, 9, equals
        // count and ends the loop.
        for (const char* next = values; next < values + count; next += names.back().size() + 1)
            names.emplace_back(next, std::find(next, static_cast<const char*>(values + count), '\0'));
        return names;
    }

    // The numbers of each owner: those of owner i stand from pointers[i] to before pointers[i + 1], counted from 1.
    Lists lists(const std::string& pointersName, const std::string& valuesName,
                const std::string& where = everywhere) const {
        // For example, pointers {1, 3, 4} and values {3, 1, 2} give the lists {3, 1} and {2}.
        // There is one pointer more than there are owners, as the last one marks the end.
        const std::vector<int> pointers = integers(pointersName, where);
        std::optional<Lists> lists = solverfile::splitAtPointers(integers(valuesName, where), pointers);
        if (!lists)
            throw yol::file::error(pointersName + " and " + valuesName + " at " + where + " don't fit together.");
        // Returning *lists alone would copy all lists, because the local variable is the optional
        // and not what it holds.
        return std::move(*lists);
    }

  private:
    solverfile::IifHandle& file_;

    static void check(int code, const std::string& what, const std::string& where) {
        if (code)
            throw yol::file::error(what + " at " + where + " can't be read: " + solverfile::ioCodeText(code));
    }
};

// Links a category's word in the catalogue to its type, and tells where the number starts in its
// tag: "BCP1" has three letters, so the number is read from the fourth character.
struct Category {
    const char* word;
    PhysicsObject::Type type;
    std::size_t tagLength; // letters before the number
};
// Words are compared as a whole, so "DOMAIN" doesn't match "DOMAIN INTERFACE" and the order of the
// entries doesn't matter.
constexpr Category categories[] = {
    {"BOUNDARY", PhysicsObject::Type::boundary, 3},
    {"SUBDOMAIN", PhysicsObject::Type::subDomain, 2},
    {"DOMAIN", PhysicsObject::Type::domain, 2},
    {"DOMAIN INTERFACE", PhysicsObject::Type::domainInterface, 3},
};

// Turns complete rows of the catalogue into objects that have no regions yet; findRegionsOfPhysics
// adds those later. Rows with an unknown category or without a number in the tag are left out
// without an error.
std::vector<PhysicsObject> readCatalogue(const DataSets& data) {
    constexpr std::size_t rowLength = 4; // name, tag, category and a text without use
    const Names texts = data.texts("G/TOPCAT");
    std::vector<PhysicsObject> objects;
    // The condition asks for a whole row, so left-over texts at the end are ignored and texts[row
    // + 2] always exists.
    for (std::size_t row = 0; row + rowLength <= texts.size(); row += rowLength) {
        const std::string& tag = texts[row + 1];
        const auto* const category = std::find_if(std::begin(categories), std::end(categories),
                                                  [&](const Category& c) { return c.word == texts[row + 2]; });
        int index = 0;
        // Only the length of the tag's letters counts here, not which letters they are. The size
        // test comes first, so that the number's start lies within the tag.
        if (category != std::end(categories) && tag.size() > category->tagLength &&
            std::from_chars(tag.data() + category->tagLength, tag.data() + tag.size(), index).ec == std::errc())
            objects.push_back({texts[row], category->type, index});
    }
    // QueryContext::findPhysics searches by halves and depends on this order. Objects of the same
    // name stay in the order of the file, so the first of them is the one found.
    std::stable_sort(objects.begin(), objects.end(),
                     [](const PhysicsObject& a, const PhysicsObject& b) { return a.name < b.name; });
    return objects;
}

// A number that files hold as a whole or for each zone.
std::int64_t totalOf(const DataSets& data, const std::string& what, int zones) {
    // A value for the whole file wins over those of the zones. Without it, 4 in zone 1 and 2 in
    // zone 2 give 6; the sum has 64 bits, so that adding the zones' int values doesn't overflow.
    if (data.has(what))
        return data.integer(what);
    std::int64_t total = 0;
    for (int zone = 1; zone <= zones; ++zone)
        total += data.integer(what, zoneTag(zone));
    return total;
}

// Fills the tables of a DefinitionFile, in the order of the operations.
class Builder {
  public:
    // The atlas owns the mesh map and the builder keeps a reference, through which volumes,
    // surfaces and assemblies are entered while the tables grow.
    Builder(DefinitionFile& result, solverfile::IifHandle& file)
        : result_(result), file_(file), data_(file),
          meshMap_(result.atlas.addMap(std::make_unique<RegionMap>("GTM MAP"), MapType::gtm)) {}

    // Each step uses what earlier ones left behind, so they can't be swapped freely. Any failure
    // leaves as an exception.
    void build() {
        if (data_.has("G/TOPCAT"))
            result_.physics = readCatalogue(data_);
        else
            result_.level = DefinitionFile::onlyRegions;
        zones_ = data_.integer("G/NZN");
        const std::int64_t surfaces = totalOf(data_, "G/NSF", zones_);
        const std::int64_t faceSets = totalOf(data_, "G/NFS", zones_);
        const std::int64_t volumes = totalOf(data_, "G/NVL", zones_);
        trace("Total Number of Zones " + std::to_string(zones_) + "\nTotal Number of Surfaces " +
              std::to_string(surfaces) + "\nTotal Number of Face sets " + std::to_string(faceSets) +
              "\nTotal Number of Volumes " + std::to_string(volumes) + "\n");
        // Names and numbers of surfaces can only be used when each surface has one face set of its
        // own. Different totals rule that out, so the surfaces are then named by zone and
        // position.
        if (surfaces != faceSets)
            result_.level = DefinitionFile::onlyRegions;

        // At the lowest level only the volumes of zone 1 are read, in the order of the file and
        // without their numbers. The check of the total below then compares the file's count with
        // that zone alone.
        if (hasOnlyRegions())
            addVolumesOfFirstZone();
        else
            addVolumes();
        // Must be taken between volumes and surfaces: slotOfSurface adds this count to get past
        // the volumes.
        volumes_ = result_.regions.size();
        if (static_cast<std::int64_t>(volumes_) != volumes)
            throw yol::file::error("The file has " + std::to_string(volumes) + " volumes, but describes " +
                                   std::to_string(volumes_) + ".");
        addSurfaces();
        numberPrimitives();
        // This may lower the level to withoutAssemblies, so it has to run before addPrimaryMap,
        // which reads the file's map only at the complete level. The physics are still found at
        // the middle level.
        if (!hasOnlyRegions())
            addAssemblies();
        addPrimaryMap();
        if (!hasOnlyRegions())
            findRegionsOfPhysics();
        // The test is repeated here because the text of the whole atlas would otherwise be built
        // even when nothing is printed.
        if (isTracing())
            trace("Full Atlas\n" + std::string(80, '*') + "\n" + result_.atlas.getZAQ() + std::string(80, '*') + "\n");
    }

  private:
    DefinitionFile& result_;
    solverfile::IifHandle& file_;
    DataSets data_;
    RegionMap& meshMap_;
    int zones_ = 0;
    std::size_t volumes_ = 0;

    bool hasOnlyRegions() const { return result_.level == DefinitionFile::onlyRegions; }

    // Puts regions, each with its number from 1, behind those that are there.
    void addRegions(std::vector<std::pair<int, PrimitiveRegion>> regions) {
        // After sorting, the region at position i must have number i + 1, which finds gaps and
        // duplicates alike: {1, 1, 2} fails at the second entry. Position and number then match,
        // and this is what lets the slotOf methods work by plain arithmetic.
        std::sort(regions.begin(), regions.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
        for (std::size_t i = 0; i < regions.size(); ++i) {
            if (regions[i].first != static_cast<int>(i) + 1)
                throw yol::file::error("The regions of the mesh aren't numbered from 1 without gaps (" +
                                       regions[i].second.name + ").");
            trace("Adding " + std::to_string(result_.regions.size() + 1) + " " + regions[i].second.name + "\n");
            result_.regions.push_back(std::move(regions[i].second));
        }
    }

    void declareVolume(const std::string& name) {
        // Volumes are entered before the surfaces, so a clash here is between two volumes and is
        // refused. A surface whose name is taken gets another name instead.
        if (meshMap_.hasName(name))
            throw yol::file::error("Two volumes of the mesh are called " + name + ".");
        meshMap_.addExplicitPrimitive(name);
    }

    // Label i belongs to element set list i, hence the check that both have the same length. The
    // regions come in the file's order within the zone; addVolumes brings them into the order of
    // their numbers.
    std::vector<PrimitiveRegion> volumesOfZone(int zone) {
        const Names labels = data_.texts("G/CLBVL", zoneTag(zone));
        const Lists elementSets = data_.lists("G/IPESVL", "G/KESVL", zoneTag(zone));
        if (labels.size() != elementSets.size())
            throw yol::file::error("The volumes of zone " + std::to_string(zone) + " don't have one name each.");
        std::vector<PrimitiveRegion> volumes;
        for (std::size_t i = 0; i < labels.size(); ++i) {
            declareVolume(labels[i]);
            volumes.push_back({labels[i], PrimitiveRegion::volume, zone, elementSets[i]});
        }
        return volumes;
    }

    void addVolumesOfFirstZone() { result_.regions = volumesOfZone(1); }

    void addVolumes() {
        // List i holds the numbers, counted through the whole file, of the volumes in zone i + 1.
        // With {3, 1} and {2}, the volumes of zone 1 become numbers 3 and 1, and that of zone 2
        // goes between them.
        const Lists numbers = data_.lists("G/IPVLZN", "G/KVLZN");
        std::vector<std::pair<int, PrimitiveRegion>> volumes;
        for (std::size_t zone = 0; zone < numbers.size(); ++zone) {
            std::vector<PrimitiveRegion> regions = volumesOfZone(static_cast<int>(zone) + 1);
            if (regions.size() != numbers[zone].size())
                throw yol::file::error("The volumes of zone " + std::to_string(zone + 1) +
                                       " don't have one number each.");
            for (std::size_t i = 0; i < regions.size(); ++i)
                volumes.emplace_back(numbers[zone][i], std::move(regions[i]));
        }
        addRegions(std::move(volumes));
    }

    // The surfaces' labels through all zones; equal ones get the endings ".1", ".2" and so on.
    Names surfaceLabels() const {
        Names labels;
        for (int zone = 1; zone <= zones_; ++zone)
            for (std::string& label : data_.texts("G/CLBSF", zoneTag(zone)))
                labels.push_back(std::move(label));
        // Counting comes before numbering, because the first of several equal labels needs an
        // ending too while a single one stays as it is: inlet, inlet, core, inlet become inlet.1,
        // inlet.2, core, inlet.3.
        std::map<std::string, int> counts;
        for (const std::string& label : labels)
            ++counts[label];
        std::map<std::string, int> numbers;
        for (std::string& label : labels)
            if (counts[label] > 1) {
                // The number is fetched before the label changes, since the unchanged label is the
                // key of both maps.
                const int number = ++numbers[label];
                label += "." + std::to_string(number);
            }
        return labels;
    }

    // Tries the label itself, then the label with " 1", " 2" and so on, until the mesh map doesn't
    // know the name. A surface "core" beside a volume "core" becomes "core 1".
    std::string declareSurface(const std::string& label) {
        std::string name = label;
        for (int i = 1; meshMap_.hasName(name); ++i)
            name = label + " " + std::to_string(i);
        meshMap_.addExplicitPrimitive(name);
        return name;
    }

    // Collects the surfaces of all zones and has addRegions put them behind the volumes. At the
    // lowest level names and numbers come from the position, otherwise from the labels and face
    // sets.
    void addSurfaces() {
        const Names labels = surfaceLabels();
        std::vector<std::pair<int, PrimitiveRegion>> surfaces;
        for (int zone = 1; zone <= zones_; ++zone) {
            const Lists faceSets = data_.lists("G/IPSFFS", "G/KSFFS", zoneTag(zone));
            for (std::size_t i = 0; i < faceSets.size(); ++i) {
                // The list grows by one for each surface, so its size is also the running index
                // through all zones that selects the label below.
                const auto numberInAll = static_cast<int>(surfaces.size()) + 1;
                const int numberInZone = static_cast<int>(i) + 1;
                std::string label = zoneTag(zone) + "/FS" + std::to_string(numberInZone);
                int number = numberInAll;
                if (!hasOnlyRegions()) {
                    // The number of the only face set serves as the surface's number, so none or
                    // several would leave it undefined. The second test keeps the index within the
                    // labels.
                    if (faceSets[i].size() != 1 || surfaces.size() >= labels.size())
                        throw yol::file::error("Surface " + std::to_string(numberInAll) +
                                               " has no face set or no name of its own.");
                    label = labels[surfaces.size()];
                    number = faceSets[i].front();
                }
                // A surface has exactly one source and therefore counts as one primitive.
                surfaces.push_back({number, {declareSurface(label), PrimitiveRegion::surface, zone, {numberInZone}}});
            }
        }
        addRegions(std::move(surfaces));
    }

    // Each region starts where the one before ends. With 1, 1 and 3 sources the first numbers are
    // 0, 1 and 2, and the next region starts at 5. The order of the regions must be final by now.
    void numberPrimitives() {
        int first = 0;
        for (PrimitiveRegion& region : result_.regions) {
            region.first = first;
            first += static_cast<int>(region.sources.size());
        }
    }

    // Volumes fill the front of the regions, so volume 1 has slot 0. Numbers from the file are
    // checked here before they serve as an index.
    int slotOfVolume(int number) const {
        if (number < 1 || static_cast<std::size_t>(number) > volumes_)
            throw yol::file::error("There is no volume " + std::to_string(number) + ".");
        return number - 1;
    }

    // With 3 volumes and 6 surfaces, surface 6 gets slot 3 + 6 - 1 = 8 and surface 7 throws. The
    // limit comes from the size of the regions, so all surfaces must have been added.
    int slotOfSurface(int number) const {
        if (number < 1 || static_cast<std::size_t>(number) > result_.regions.size() - volumes_)
            throw yol::file::error("There is no surface " + std::to_string(number) + ".");
        return static_cast<int>(volumes_) + number - 1;
    }

    const std::string& nameOf(int slot) const { return result_.regions[static_cast<std::size_t>(slot)].name; }

    // For each assembly the numbers of its volumes, surfaces, lines and points, and then these.
    void addAssemblies() {
        // Missing names aren't an error; they only lower the level, and locations can't be
        // resolved then.
        if (!data_.has("G/ATLAS/CLBAS")) {
            result_.level = DefinitionFile::withoutAssemblies;
            return;
        }
        trace("Found assembly names\n");
        // One flat array serves all assemblies. In {1, 1, 0, 0, 3, 6, ...} the first one has one
        // volume, one surface and no lines or points, and consists of volume 3 and surface 6; the
        // next one's counts follow directly.
        const std::vector<int> numbers = data_.integers("G/ATLAS/KRGAS");
        // The span only refers to the numbers, so the vector must stay alive in a variable of its
        // own during the loop.
        std::span<const int> rest = numbers;
        for (const std::string& name : data_.characters("G/ATLAS/CLBAS")) {
            // Cuts the next count numbers off the front of the rest. Negative counts and counts
            // beyond the rest throw, so the file can't lead the reading past the array.
            const auto take = [&](int count) {
                if (count < 0 || static_cast<std::size_t>(count) > rest.size())
                    throw yol::file::error("The regions of assembly " + name + " are incomplete.");
                const std::span<const int> taken = rest.first(static_cast<std::size_t>(count));
                rest = rest.subspan(taken.size());
                return taken;
            };
            const std::span<const int> counts = take(4);
            Names regions;
            for (const int number : take(counts[0]))
                regions.push_back(nameOf(slotOfVolume(number)));
            for (const int number : take(counts[1]))
                regions.push_back(nameOf(slotOfSurface(number)));
            trace("Assembly \"" + name + "\" is made up of " + std::to_string(counts[0]) + " volumes\nand " +
                  std::to_string(counts[1]) + " surfaces\n");
            // Lines and points aren't used, but their numbers must be passed over so that the next
            // assembly starts at its counts.
            take(counts[2]);
            take(counts[3]);
            meshMap_.addRegionDefinition({name, Combination::unite, regions});
        }
    }

    void addPrimaryMap() {
        // The map is added at each level and stays empty below the complete one. At the complete
        // level the file has to contain it, else reading fails.
        auto map = std::make_unique<RegionMap>("Primary Map");
        if (result_.level == DefinitionFile::complete) {
            trace("Loading Primary Map\n");
            RegionMap_readZAQ(*map, *AtlasRead_fromDataset("Region Map", file_, "G/ATLAS/PRIMARY", everywhere, 0));
        }
        result_.atlas.addMap(std::move(map), MapType::primary);
    }

    // Searches from front to back, as the objects are sorted by name and not by number. The result
    // points into the vector, so no objects may be added while it is in use; nullptr means no
    // entry.
    PhysicsObject* findPhysics(PhysicsObject::Type type, std::size_t index) {
        const auto found =
            std::find_if(result_.physics.begin(), result_.physics.end(), [&](const PhysicsObject& object) {
                return object.type == type && static_cast<std::size_t>(object.index) == index;
            });
        return found == result_.physics.end() ? nullptr : &*found;
    }

    // Objects without an entry in the catalogue are passed over.
    void setRegions(PhysicsObject::Type type, const char* kind, const Lists& numbers,
                    int (Builder::*slotOf)(int) const) {
        // List i belongs to the object with number i + 1. The method passed as slotOf decides
        // whether its numbers mean volumes or surfaces, and slots keep the order of the file.
        trace("Reading " + std::to_string(numbers.size()) + " " + kind + "\n");
        for (std::size_t i = 0; i < numbers.size(); ++i)
            if (PhysicsObject* object = findPhysics(type, i + 1))
                for (const int number : numbers[i])
                    object->slots.push_back((this->*slotOf)(number));
    }

    void findRegionsOfPhysics() {
        using enum PhysicsObject::Type;
        // Boundaries come first, because findSides copies their slots for the interfaces.
        setRegions(boundary, "boundary condition patches", data_.lists("G/IPSFBCP", "G/KSFBCP"),
                   &Builder::slotOfSurface);
        // These are the lists that gave the volumes their numbers in addVolumes, so each domain
        // gets the volumes of its own zone.
        setRegions(domain, "Domains", data_.lists("G/IPVLZN", "G/KVLZN"), &Builder::slotOfVolume);
        if (data_.has("G/NVP") && data_.integer("G/NVP") > 0)
            setRegions(subDomain, "Sub-Domains", data_.lists("G/IPVLVP", "G/KVLVP"), &Builder::slotOfVolume);
        // A file without this count has no interfaces to read. Catalogue entries with a higher
        // number than the count keep empty slots.
        const int interfaces = data_.has("G/NZIF") ? data_.integer("G/NZIF") : 0;
        trace("Reading " + std::to_string(interfaces) + " Domain Interfaces\n");
        for (PhysicsObject& object : result_.physics)
            if (object.type == domainInterface && object.index <= interfaces)
                findSides(object, "ZIF" + std::to_string(object.index));
    }

    // The sides are made of boundaries, or in files without these of pairs of surfaces.
    void findSides(PhysicsObject& interface, const std::string& where) {
        std::vector<int> sides[2];
        if (data_.has("G/IPBCPZIF", where) && data_.has("G/KBCPZIF", where)) {
            const Lists boundaries = data_.lists("G/IPBCPZIF", "G/KBCPZIF", where);
            // Lists beyond the second are ignored, and a missing one leaves its side empty.
            // Boundaries that the catalogue lacks add nothing.
            for (std::size_t side = 0; side < std::min(boundaries.size(), std::size(sides)); ++side)
                for (const int number : boundaries[side])
                    if (const PhysicsObject* boundary =
                            findPhysics(PhysicsObject::Type::boundary, static_cast<std::size_t>(number)))
                        sides[side].insert(sides[side].end(), boundary->slots.begin(), boundary->slots.end());
        } else if (data_.has("G/KZSFZSF", where)) {
            const std::vector<int> surfaces = data_.integers("G/KZSFZSF", where);
            // Surfaces alternate between the sides: {5, 9, 6, 10} puts 5 and 6 on side one, 9 and
            // 10 on side two.
            for (std::size_t i = 0; i < surfaces.size(); ++i)
                sides[i % 2].push_back(slotOfSurface(surfaces[i]));
        }
        // Both sides share one list, side one in front, and this length is the only mark of where
        // side two begins.
        interface.sideOneLength = sides[0].size();
        interface.slots = sides[0];
        interface.slots.insert(interface.slots.end(), sides[1].begin(), sides[1].end());
    }
};

} // namespace

// The members already have their initial values when the builder starts to fill them. The builder
// ends with this line, while the mesh map it refers to lives on in the atlas.
DefinitionFile::DefinitionFile(solverfile::IifHandle& file) {
    Builder(*this, file).build();
}

bool isTracing() {
    // Only the presence of the variable counts, so an empty value switches tracing on as well.
    return std::getenv("TROV5_BASTEL_DEBUG") != nullptr;
}

// Adds no line end, so callers put it into the text.
void trace(const std::string& text) {
    if (isTracing())
        std::fputs(text.c_str(), stdout);
}

} // namespace bastel
