/*
 * Reads the mesh of a solver definition file into a SourceMesh. Stored stands for one data set: it
 * looks it up and checks the range of its integers before DefFilter uses them as indexes. The
 * reading starts with the global counts, which size the lists of volumes and surfaces and so set
 * the bounds for later numbers. Then come the zones in order, with their vertices, element sets
 * and faces, and last the scale, links, priorities and names, which need the finished lists. A
 * number out of range ends the reading with an exception that names the data set.
 */
#include "io/reader/File.h"
#include "meshimport/Filters.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <numeric>
#include <stdexcept>

namespace meshimport {

namespace {

using Numbers = std::vector<int>;
constexpr size_t anyCount = SIZE_MAX;

// A data set of the file, which may be missing. Whatever is wrong with it is told with its name.
class Stored {
  public:
    Stored(const trovfile::File& file, const std::string& what, const std::string& where, int latestTime = 0)
        : file_(file), set_(file.latest(what, where, latestTime)), name_("The data set [" + what + ", " + where + "]") {
    }

    // A missing data set is no error until something is read from it, so optional ones are tested
    // with this first.
    explicit operator bool() const { return set_ != nullptr; }
    const std::string& name() const { return name_; }
    [[noreturn]] void refuse(const std::string& problem) const { throw std::runtime_error(name_ + " " + problem); }

    std::vector<double> reals() const {
        return read([&] { return file_.doubles(*set_); });
    }
    Names textsIfAny() const {
        return set_ ? read([&] { return file_.strings(*set_); }) : Names();
    }
    // Both bounds belong to the range. Callers use the values as indexes and sizes, mostly without
    // a second check, so the bounds passed here must fit the list they go into.
    Numbers numbers(int low, int high, size_t count = anyCount) const {
        Numbers values = read([&] { return file_.integers(*set_); });
        if (count != anyCount && values.size() != count)
            refuse("holds " + std::to_string(values.size()) + " values where " + std::to_string(count) +
                   " are expected.");
        for (const int value : values)
            if (value < low || value > high)
                refuse("holds the number " + std::to_string(value) + ", which is not in the range [" +
                       std::to_string(low) + ", " + std::to_string(high) + "].");
        return values;
    }
    // Of things that have a data set each, so that there can't be more than those.
    int count() const { return numbers(0, int(file_.sets().size()), 1)[0]; }

    // The lists that `offsets` cut these numbers into; they count from 1 in the file, from 0 in the result.
    std::vector<Numbers> lists(const Stored& offsets, int high) const {
        // With n + 1 offsets there are n lists. The numbers 4 2 5 1 and the offsets 1 3 5 give {3,
        // 1} and {4, 0}; two equal offsets give an empty list and fewer than two offsets none. An
        // offset may be one past the last number, hence the size + 1.
        Numbers all = numbers(1, high);
        for (int& number : all)
            --number;
        const Numbers starts = offsets.numbers(1, int(all.size()) + 1);
        if (!std::ranges::is_sorted(starts))
            offsets.refuse("is not in ascending order.");
        std::vector<Numbers> result;
        for (size_t i = 1; i < starts.size(); ++i)
            result.emplace_back(all.begin() + starts[i - 1] - 1, all.begin() + starts[i] - 1);
        return result;
    }

  private:
    template <class Read>
    std::invoke_result_t<Read> read(Read values) const {
        // The functions passed in dereference set_, so this comes first.
        if (!set_)
            refuse("is missing.");
        try {
            return values();
        } catch (const trovfile::Error& error) {
            refuse(std::string("can't be read:\n") + error.what());
        }
    }

    const trovfile::File& file_;
    const trovfile::DataSet* set_;
    std::string name_;
};

// Volumes and surfaces keep the numbers that the file gives them, less one.
class DefFilter {
  public:
    explicit DefFilter(const std::string& path) : file_(path), zones_(global("G/NZN") ? global("G/NZN").count() : 1) {}

    SourceMesh read(const std::string& assemblyName) && {
        mesh_.volumes.resize(global("G/NVL").count());
        // Not read with count(), which allows no more than there are data sets. The fixed limit
        // still keeps a damaged count from asking for huge memory.
        mesh_.namedFaces.resize(global("G/NSF").numbers(0, mostSurfaces, 1)[0]);
        volumeNumbers_.resize(mesh_.volumes.size());
        // Without G/KVLZN the volumes are numbered in the order of the zones. With it, 2 1 3 sends
        // the first volume read to place 2.
        std::iota(volumeNumbers_.begin(), volumeNumbers_.end(), 1);
        if (const Stored stored = global("G/KVLZN"))
            volumeNumbers_ = stored.numbers(1, volumeCount(), mesh_.volumes.size());
        for (int zone = 1; zone <= zones_; ++zone)
            readZone("ZN" + std::to_string(zone));
        // Too many volumes are caught in nextVolume(), too few here, so past this line the zones
        // and the global count agree.
        if (volumesRead_ < mesh_.volumes.size() || volumesRead_ == 0)
            global("G/NVL").refuse("does not tell how many volumes the zones have.");
        readScale();
        readLinks();
        readPriorities("G/KPRVL", mesh_.volumes);
        readPriorities("G/KPRSF", mesh_.namedFaces);
        mesh_.regionMap = global("G/ATLAS/PRIMARY").textsIfAny();
        if (global("G/ATLAS/PRIMARY"))
            readAssemblyNames(assemblyName);
        else
            readPhysicsNames();
        mesh_.projectionFile = file_.path();
        return std::move(mesh_);
    }

  private:
    static constexpr int mostSurfaces = 1'000'000;

    int volumeCount() const { return int(mesh_.volumes.size()); }
    int surfaceCount() const { return int(mesh_.namedFaces.size()); }
    Stored global(const std::string& what) const { return {file_, what, "EVERY"}; }
    // A file with one zone may have the zone's data sets at "EVERY".
    Stored inZone(const std::string& what, const std::string& zone) const {
        // Without a replacement the zone's own comes back, even if missing, so that the error
        // names it.
        const Stored own(file_, what, zone);
        return !own && zones_ == 1 && global(what) ? global(what) : own;
    }
    Stored inSet(const std::string& what, const std::string& zoneAndKind, size_t index) const {
        return {file_, what, zoneAndKind + std::to_string(index + 1)};
    }

    void readZone(const std::string& zone) {
        const Stored xyz(file_, "G/CRDVX", zone + "/VX", INT_MAX);
        const int first = mesh_.addVertices(xyz.reals(), xyz.name());
        const int vertices = int(mesh_.coordinates.size() / 3) - first;
        const Numbers shapes = inZone("G/ILTPES", zone).numbers(4, 7, inZone("G/NES", zone).count());
        const Stored owners = inZone("G/KESVL", zone);
        const std::vector<Numbers> setsOfVolumes = owners.lists(inZone("G/IPESVL", zone), int(shapes.size()));
        const Names names = inZone("G/CLBVL", zone).textsIfAny();

        // For each element set its volume and its index there; -1 marks a set that no volume has
        // claimed yet.
        std::vector<Face> firstOfSet(shapes.size(), Face{-1, 0, 0, 0});
        for (size_t i = 0; i < setsOfVolumes.size(); ++i) {
            const int number = nextVolume();
            SourceMesh::Volume& volume = mesh_.volumes[number];
            // Filled before the sets are added, because addElements checks their vertices against
            // vertexCount, and nextVolume takes a count above 0 as the mark of a used place.
            volume = {i < names.size() ? names[i] : zone + ".VL" + std::to_string(i + 1), first, vertices};
            for (const int set : setsOfVolumes[i]) {
                // volume.sets.size() is read before addElements appends the set, so it is the
                // index the set will get. An old volume of 0 or more means that the set was
                // claimed before.
                if (std::exchange(firstOfSet[set], {number, int(volume.sets.size()), 0, 0}).volume >= 0)
                    owners.refuse("gives an element set to two volumes.");
                addElements(volume, inSet("G/KVXPE", zone + "/ES", set), shapes[set]);
            }
        }
        if (std::ranges::count(firstOfSet, -1, &Face::volume) > 0)
            owners.refuse("gives an element set to no volume.");
        readSurfaces(zone, readElementNumbers(zone, firstOfSet));
    }

    int nextVolume() {
        if (volumesRead_ == volumeNumbers_.size())
            global("G/NVL").refuse("tells of fewer volumes than the zones have.");
        const int number = volumeNumbers_[volumesRead_++] - 1;
        if (mesh_.volumes[number].vertexCount > 0)
            global("G/KVLZN").refuse("has a number twice.");
        return number;
    }

    static void addElements(SourceMesh::Volume& volume, const Stored& vertices, int shape) {
        trovdi::DIElementSet& set = volume.sets.emplace_back();
        set.number = int(volume.sets.size());
        set.shapeType = shape;
        set.stride = trovdi::nodeCount(shape);
        set.connectivity = vertices.numbers(1, volume.vertexCount);
        // With 4 vertices per element 12 numbers make 3 elements, and 13 are refused.
        set.count = int(set.connectivity.size() / set.stride);
        if (set.connectivity.size() % set.stride != 0)
            vertices.refuse("does not hold whole elements.");
    }

    const trovdi::DIElementSet& setOf(const Face& face) const { return mesh_.volumes[face.volume].sets[face.set]; }

    // Where each element of a zone is, by its number.
    std::vector<Face> readElementNumbers(const std::string& zone, const std::vector<Face>& firstOfSet) const {
        // The sets hold count elements together, and each brings a number from 1 to count that no
        // other has. So at the end no place is left at -1, and readSurfaces can pass them to
        // setOf().
        size_t count = 0;
        for (const Face& first : firstOfSet)
            count += setOf(first).count;
        std::vector<Face> places(count, Face{-1, 0, 0, 0});
        for (size_t set = 0; set < firstOfSet.size(); ++set) {
            const Stored numbers = inSet("G/KELPE", zone + "/ES", set);
            Face place = firstOfSet[set];
            for (const int number : numbers.numbers(1, int(count), setOf(place).count)) {
                if (std::exchange(places[number - 1], place).volume >= 0)
                    numbers.refuse("has a number that another element has too.");
                ++place.element;
            }
        }
        return places;
    }

    // Up to release 5.5 a file of one zone lists its names by surface, not by face set.
    bool listsNamesBySurface() const {
        // Compares the parts as numbers: 5.5 is old, 5.6 and 5.10 aren't. Without a release text
        // the version stays 0.0 and counts as old too. %9d stops at nine digits, which fit an int.
        const Names release = global("G/CRELNO").textsIfAny();
        std::array<int, 2> version{};
        if (!release.empty())
            std::sscanf(release[0].c_str(), "%9d.%9d", &version[0], &version[1]);
        return zones_ == 1 && version < std::array{5, 6};
    }

    void readSurfaces(const std::string& zone, const std::vector<Face>& elements) {
        const Numbers surfaces = inZone("G/KSFFS", zone).numbers(1, surfaceCount());
        const Numbers counts = inZone("G/NFCFS", zone).numbers(0, INT_MAX / 2, surfaces.size());
        const Names names = inZone("G/CLBSF", zone).textsIfAny();
        const bool isOld = listsNamesBySurface();
        for (size_t set = 0; set < surfaces.size(); ++set) {
            // Several face sets can lead to one surface: their faces add up, and the last name
            // stays.
            SourceMesh::NamedFaces& surface = mesh_.namedFaces[surfaces[set] - 1];
            // Old files are looked up by surface number, the others by the position of the face
            // set. If the number of names doesn't match, a name such as ZN1.FS3 is made up.
            const size_t place = isOld ? surfaces[set] - 1 : set;
            const bool hasName = names.size() == surfaces.size() && place < names.size();
            surface.name = hasName ? names[place] : zone + ".FS" + std::to_string(set + 1);
            if (counts[set] == 0)
                continue;
            const Stored faces = inSet("G/KELPF", zone + "/FS", set);
            const Numbers pairs = faces.numbers(1, INT_MAX, 2 * size_t(counts[set]));
            for (size_t i = 0; i < pairs.size(); i += 2) {
                // The element number must be checked first, as the second test uses it as an
                // index.
                if (size_t(pairs[i]) > elements.size() ||
                    pairs[i + 1] > trovdi::faceCount(setOf(elements[pairs[i] - 1]).shapeType))
                    faces.refuse("names a face that the zone doesn't have.");
                surface.faces.emplace_back(elements[pairs[i] - 1]).local = pairs[i + 1];
            }
        }
    }

    void readScale() {
        const Names units = global("G/CGUNIT").textsIfAny();
        const Stored stored = global("G/GEOSCL");
        if (units.empty() || !stored)
            return;
        const std::vector<double> scale = stored.reals();
        // Written as a negation so that a NaN, which fails both comparisons, is refused too.
        if (scale.size() != 1 || !(scale[0] > 1e-30 && scale[0] < 1e30))
            stored.refuse("is not a positive number.");
        mesh_.units = yol::StringUtilities::removeWhitespace(units[0]);
        // The scale divides: 2500 at a scale of 1000 becomes 2.5.
        for (double& value : mesh_.coordinates)
            value *= 1 / scale[0];
    }

    void readLinks() {
        const size_t count = mesh_.namedFaces.size();
        if (const Stored stored = global("G/KVLSF"))
            for (int surface = 0; const int volume : stored.numbers(0, volumeCount(), count))
                mesh_.namedFaces[surface++].volume = volume - 1;
        if (const Stored stored = global("G/KSFSF"))
            for (int surface = 0; const int neighbour : stored.numbers(0, surfaceCount(), count)) {
                // Acts only on the lower of two surfaces and gives both its index. If surfaces 3
                // and 7 name each other, index 2 finds 6 > 2 and sets joint 2 for both, while
                // index 6 does nothing. A neighbour of 0 gives -1 and is passed over too.
                if (neighbour - 1 > surface)
                    mesh_.namedFaces[surface].joint = mesh_.namedFaces[neighbour - 1].joint = surface;
                ++surface;
            }
        if (!global("G/IPGSFSF"))
            return;
        const std::vector<Numbers> glued = global("G/KGSFSF").lists(global("G/IPGSFSF"), surfaceCount());
        // A pair that both sides list is entered once, from its lower surface.
        for (int surface = 0; surface < std::ssize(glued); ++surface)
            for (const int other : glued[surface])
                if (other > surface)
                    mesh_.contacts.push_back({surface, other});
    }

    void readPriorities(const char* what, auto& regions) const {
        const Numbers priorities = global(what) ? global(what).numbers(INT_MIN, INT_MAX) : Numbers();
        // Priorities count only if there is one for each region; otherwise the regions keep what
        // they have.
        for (size_t i = 0; i < regions.size() && priorities.size() == regions.size(); ++i)
            regions[i].priority = priorities[i];
    }

    // For each name four counts, of volumes, surfaces, lines and points, and then their numbers.
    void readAssemblyNames(const std::string& defaultName) {
        const Names names = global("G/ATLAS/CLBAS").textsIfAny();
        if (names.empty() || names == Names{defaultName})
            return;
        const Stored stored = global("G/ATLAS/KRGAS");
        const Numbers records = stored.numbers(0, INT_MAX);
        size_t next = 0;
        // Takes the next numbers off the records and subtracts low, so that regions counted from 1
        // come out from 0 while counts, with a low of 0, stay. The records 2 1 0 0 4 5 7 give
        // volumes {3, 4} and surface {6}.
        const auto take = [&](size_t count, int low, int high) {
            Numbers numbers;
            for (; count > 0; --count, ++next) {
                if (next == records.size() || records[next] < low || records[next] > high)
                    stored.refuse("does not describe the assemblies.");
                numbers.push_back(records[next] - low);
            }
            return numbers;
        };
        for (const std::string& name : names) {
            const Numbers counts = take(4, 0, INT_MAX);
            // Braces evaluate from left to right, which keeps the volumes ahead of the surfaces;
            // arguments of a function call would have no fixed order.
            mesh_.groups.push_back({name, take(counts[0], 1, volumeCount()), take(counts[1], 1, surfaceCount())});
            // The numbers of lines and points are passed over to reach the next name. size_t keeps
            // the sum of two large counts from overflowing.
            take(size_t(counts[2]) + size_t(counts[3]), 0, INT_MAX);
        }
    }

    // Each row of the catalogue is a name, its tag ("BCP3"), a text of no concern here and its category.
    void readPhysicsNames() {
        const Stored catalogue = global("G/TOPCAT");
        const Names rows = catalogue.textsIfAny();
        for (const std::string category : {"ZN", "VP", "BCP"}) {
            const bool isBoundary = category == "BCP";
            const std::string owners = (isBoundary ? "SF" : "VL") + category;
            std::vector<Numbers> members;
            for (size_t row = 0; row + 4 <= rows.size(); row += 4) {
                if (!rows[row + 3].starts_with(category))
                    continue;
                // Read at the first row that needs them, so a file without such rows may lack the
                // data sets.
                if (members.empty())
                    members = global("G/K" + owners)
                                  .lists(global("G/IP" + owners), isBoundary ? surfaceCount() : volumeCount());
                const std::string& tag = rows[row + 1];
                // BCP3 gives 3 and so members[2]. A tag shorter than its category is read from its
                // end, gives 0 and is refused.
                const size_t number = std::strtoul(tag.c_str() + std::min(tag.size(), category.size()), nullptr, 10);
                if (number < 1 || number > members.size())
                    catalogue.refuse("names \"" + tag + "\", which the file doesn't have.");
                SourceMesh::Group& group = mesh_.groups.emplace_back(SourceMesh::Group{rows[row]});
                (isBoundary ? group.namedFaces : group.volumes) = members[number - 1];
            }
        }
    }

    // Must stay ahead of zones_, whose initialiser already reads from file_; members are
    // initialised in the order of their declaration.
    const trovfile::File file_;
    const int zones_;
    SourceMesh mesh_;
    Numbers volumeNumbers_; // zone after zone
    size_t volumesRead_ = 0;
};

} // namespace

SourceMesh readDef(const std::string& path, const std::string& assemblyName) {
    return DefFilter(path).read(assemblyName);
}

} // namespace meshimport
