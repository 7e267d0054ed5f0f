/*
 * Reads a mesh directly from a definition or results file into an imported mesh. The topology
 * comes first; then each zone gives its element meshes and the faces of its surfaces, which are
 * gathered over the zones before they become face meshes. Last, the two sides of each direct
 * connection are matched, for which the face meshes must exist. Files that this reader does not
 * handle, such as those of too old a release or with empty face sets, end in NeedsImportFilter,
 * while contradictory data is refused.
 */
#include "gtm_common/import/DefSurfaces.h"
#include "gtm_common/import/DefTopology.h"
#include "gtm_common/mesh/PrintOut.h"
#include "gtm_common/model/Projection.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/units/Units.h"

#include <tbb/parallel_sort.h>

namespace gtm {

namespace {

// A coordinate of the file times the factor is a length in these units.
struct Scale {
    std::string units;
    double factor = 1;
};

// The file's units count only together with its scale. If either is missing or the units are not
// recognised, the coordinates are taken as they are, in the default units.
Scale readScale(const DefFile& file, const std::string& defaultUnits) {
    if (!file.has({"G/CGUNIT"}))
        return {defaultUnits};
    const std::string units = file.findString({"G/CGUNIT"});
    if (!Units::isValidUnit(units)) {
        publish(
            GTM_W_INVALID_INPUT_IGNORED, "ImportedMesh_loadMeshFromDef",
            "The coordinates in the definition file are stored in an unrecognised\nset of units, \"%s\". These have "
            "been ignored and the default units,\n\"%s\", have been used instead.\n",
            units, defaultUnits);
        return {defaultUnits};
    }
    if (!file.has({"G/GEOSCL"}))
        return {defaultUnits};
    const double scale = file.readDoubles({"G/GEOSCL"}, 1)[0];
    // Written as a negation so that a NaN, for which both comparisons are false, is refused too.
    // The limits also keep the reciprocal finite.
    if (!(scale > 1e-30 && scale < 1e30))
        file.refuse({"G/GEOSCL"}, "The scale is not a positive number.");
    // With the units "mm" and a scale of 0.001 the factor is 1000, so a stored 0.25 becomes 250
    // mm.
    return {units, 1 / scale};
}

// Makes the element meshes of one zone, and reads the faces of its surfaces.
class ZoneReader {
  public:
    ZoneReader(ImportedMesh& imported, const DefFile& file, const DefTopology& topology, const DefTopology::Zone& zone,
               const Routine& routine)
        : imported_(imported), file_(file), topology_(topology), zone_(zone), routine_(routine) {}

    // The steps build on each other: the element meshes fill sets_, the element numbers need the
    // sizes of those sets to fill places_, and the faces are looked up through both. Joints come
    // last because they leave out faces that already have a surface.
    void read(const Scale& scale, DefSurfaces& surfaces) {
        checkFaceCounts();
        std::vector<double> coordinates = ImportedMesh::readCoordinates(file_, {"G/CRDVX", zone_.where + "/VX"});
        if (scale.factor != 1)
            for (double& value : coordinates)
                value *= scale.factor;
        readElementMeshes(coordinates, scale.units);
        // Done once per file, with the scaled coordinates of the first zone. The test compares
        // addresses, so the zone passed in must be the element of the topology's own list and not
        // a copy.
        if (&zone_ == &topology_.zones.front())
            Projection::readFromDef(imported_.model.manager(), file_, coordinates, scale.units);
        readElementNumbers();
        // The index counts the zone's face sets, which name the data sets; zone_.surfaces turns it
        // into the file-wide index of the surface.
        for (size_t faceSet = 0; faceSet < zone_.surfaces.size(); ++faceSet)
            surfaces.setFaces(*topology_.surfaces[zone_.surfaces[faceSet]], readSurface(faceSet));
        Regions volumes;
        for (const int volume : zone_.volumes)
            volumes.push_back(topology_.volumes[volume]);
        surfaces.addJoints(volumes);
    }

  private:
    // Where an element of the zone is found: the index of its set in sets_ and its position within
    // that set.
    struct Place {
        int set;
        int element;
    };

    // Indices count from 0 but the file's names from 1, so index 0 of kind "ES" in zone "ZN1"
    // gives "ZN1/ES1".
    DataSetName inSet(const char* what, const char* kind, size_t index) const {
        return {what, format("%s/%s%d", zone_.where, kind, index + 1)};
    }

    // Runs before the zone's coordinates are read. The counts are only checked here; the faces
    // themselves come from readFaces.
    void checkFaceCounts() const {
        const std::vector<int> counts = file_.readNumbers({"G/NFCFS", zone_.where}, 0, INT_MAX, zone_.surfaces.size());
        if (std::ranges::count(counts, 0) == 0)
            return;
        routine_.trace("One or more of the face sets was empty:\n\n      FS      NFC\n");
        for (size_t i = 0; i < counts.size(); ++i)
            routine_.trace("%8d %8d\n", i + 1, counts[i]);
        throw NeedsImportFilter("one or more of its face sets is empty");
    }

    void readElementMeshes(std::span<const double> coordinates, const std::string& units) {
        const DataSetName codesName{"G/ILTPES", zone_.where}, setsName{"G/KESVL", zone_.where};
        const std::vector<int> codes =
            file_.readInts(codesName, file_.readCount(topology_.inZone("G/NES", zone_.where)));
        const Lists setsOfVolumes =
            file_.readLists(setsName, {"G/IPESVL", zone_.where}, zone_.volumes.size(), 1, std::ssize(codes));
        // A set that no volume claims would leave a null in sets_, and one claimed twice would be
        // read into two meshes with only the later one kept. Requiring exactly one use rules out
        // both.
        std::vector<int> uses(codes.size());
        for (const std::vector<int>& numbers : setsOfVolumes)
            for (const int number : numbers)
                ++uses[number];
        if (std::ranges::count(uses, 1) != std::ssize(uses))
            file_.refuse(setsName, "Each element set must belong to one volume.");

        sets_.resize(codes.size());
        for (size_t volume = 0; volume < zone_.volumes.size(); ++volume) {
            const std::vector<int>& numbers = setsOfVolumes[volume];
            std::vector<ImportedMesh::Elements> elements;
            for (const int number : numbers)
                elements.push_back(ImportedMesh::readElements(
                    file_, inSet("G/KVXPE", "ES", number), ImportedMesh::elementType(file_, codesName, codes[number]),
                    1, coordinates.size() / 3));
            Region& region = *topology_.volumes[zone_.volumes[volume]];
            const ElementMesh& mesh = imported_.addElementMesh(region, std::move(elements), coordinates, units);
            // A volume's sets were handed over in the order of its numbers, and the mesh's sets
            // are taken back in the same order, so that sets_ follows the file's numbering of the
            // sets.
            for (size_t i = 0; i < numbers.size(); ++i)
                sets_[numbers[i]] = mesh.elementSets[i];
        }
    }

    // Builds the way from an element number of the zone to its set. If set 0 has the elements 3
    // and 1 and set 1 has the element 2, places_ becomes {0, 1}, {1, 0}, {0, 0}.
    void readElementNumbers() {
        int count = 0;
        for (const ElementSet* const set : sets_)
            count += set->size;
        // The result is not needed: with the same number as lower and upper limit, this checks
        // that the file's element count equals the sum of the set sizes.
        file_.readNumbers({"G/NEL", zone_.where}, count, count, 1);
        places_.assign(count, Place{-1, 0});
        for (int set = 0; set < std::ssize(sets_); ++set) {
            const DataSetName name = inSet("G/KELPE", "ES", set);
            int element = 0;
            // The sets have as many elements together as there are numbers, so refusing repeats
            // also means that no place keeps its -1.
            for (const int number : file_.readNumbers(name, 1, count, sets_[set]->size))
                if (std::exchange(places_[number - 1], {set, element++}).set != -1)
                    file_.refuse(name, format("The number %d is used twice.", number));
        }
    }

    // Some writers store the faces of a surface with the surface on its other side.
    Array<ElementFace> readSurface(size_t faceSet) const {
        const Region& surface = *topology_.surfaces[zone_.surfaces[faceSet]];
        const auto isOnItsVolume = [&](const ElementFace& face) {
            return face.set->elementMesh->region == surface.boundedRegion();
        };
        Array<ElementFace> faces = readFaces(faceSet);
        // One face on the surface's own volume is enough here. Faces on other volumes of the zone
        // are kept, and DefSurfaces cuts the surface there later.
        if (std::ranges::any_of(faces, isOnItsVolume))
            return faces;
        // The neighbour is looked for among the face sets of this zone only, because the element
        // numbers in the records are those of the zone. Its faces are accepted only if they all
        // lie on the volume of this surface.
        for (size_t other = 0; other < zone_.surfaces.size(); ++other) {
            if (topology_.surfaces[zone_.surfaces[other]] != surface.connectedNeighbour())
                continue;
            routine_.trace("Face set flip: %d -> %d\n", faceSet + 1, other + 1);
            if (faces = readFaces(other); std::ranges::all_of(faces, isOnItsVolume))
                return faces;
        }
        throw NeedsImportFilter(
            format("the faces of \"%s\" do not lie on the volume that it bounds", surface.displayName()));
    }

    // Each face is stored as the element's number in the zone and a face number in the file's
    // convention. The first goes through places_, the second through localFace, which needs the
    // set of the element.
    Array<ElementFace> readFaces(size_t faceSet) const {
        const DataSetName name = inSet("G/KELPF", "FS", faceSet);
        const std::vector<int> records = file_.readInts(name);
        if (records.size() % 2 != 0)
            file_.refuse(name, "The data set does not hold two numbers for each face.");
        Array<ElementFace> faces;
        for (size_t i = 0; i < records.size(); i += 2) {
            if (records[i] < 1 || records[i] > std::ssize(places_))
                file_.refuse(name, format("The zone has no element %d.", records[i]));
            const auto [set, element] = places_[records[i] - 1];
            faces.push_back({sets_[set], element, ImportedMesh::localFace(file_, name, *sets_[set], records[i + 1])});
        }
        return faces;
    }

    ImportedMesh& imported_;
    const DefFile& file_;
    const DefTopology& topology_;
    const DefTopology::Zone& zone_;
    const Routine& routine_;
    // Filled by readElementMeshes, indexed by the file's set number less 1.
    std::vector<ElementSet*> sets_;
    Array<Place> places_; // of the zone's elements
};

// Finds out how the two sides of each direct connection fit together.
class SideMatcher {
  public:
    // Notes the zone, number and interface of each surface. It must run after the surfaces have
    // been cut, so that their pieces are found among the bounding regions.
    SideMatcher(ImportedMesh& imported, const DefFile& file, const DefTopology& topology, const Routine& routine)
        : imported_(imported), file_(file), routine_(routine) {
        // Goes through the volumes' bounding regions and not the zone's list of surfaces, because
        // joints and cut pieces are missing from that list. They get a zone this way but keep the
        // number 0.
        for (int zone = 0; zone < std::ssize(topology.zones); ++zone)
            for (const int volume : topology.zones[zone].volumes)
                for (const Region* const surface : topology.volumes[volume]->boundingRegions())
                    sides_[surface].zone = zone + 1;
        for (int surface = 0; surface < std::ssize(topology.surfaces); ++surface)
            sides_[topology.surfaces[surface]].number = surface + 1;
        // A surface that no such list names keeps the default interface.
        for (const DataSetName& name : file.names())
            if (name.what == "G/KZSFZSF" && name.when == 0 && file.has({"G/KZFCZFC", name.where}))
                for (const int surface : file.readNumbers(name, 1, std::ssize(topology.surfaces)))
                    sides_[topology.surfaces[surface - 1]].interface = name.where;
    }

    // Tries the ways in turn and stops at the first that succeeds: shared vertices, the file's
    // records, then geometry. If none does, the import goes on with a warning and adds no map for
    // this connection.
    void match(const Region& own, const Region& other) {
        Mesh& mesh = *imported_.model.mesh;
        const FaceMeshPair sides = {mesh.faceMeshes.find(&own), mesh.faceMeshes.find(&other)};
        // Both references hold even if the second lookup adds an entry, since an unordered_map
        // does not move its elements.
        const Side &a = sides_[&own], &b = sides_[&other];
        const auto accept = [&](std::optional<Match> found, const char* how) {
            if (found) {
                routine_.trace("%8d <--> %8d: %s.\n", a.number, b.number, how);
                mesh.addInterfaceMap(std::move(*found));
            }
            return found.has_value();
        };
        // Vertex numbers are counted per zone, so equal numbers mean the same vertex only when
        // both sides lie in one zone.
        if ((a.zone == b.zone && accept(imported_.matchSharedVertices(sides), "Shared mesh")) ||
            (a.interface == b.interface && accept(matchByRecords(sides, a, b), "Matched mesh ZIF")) ||
            accept(matchFaceMeshes(sides, {}, imported_.model.relativeTolerance), "Geometrically matched mesh"))
            return;
        publish(GTM_W_INVALID_DATA_IGNORED, "ImportedMesh_loadMeshFromDef",
                "Unable to connect regions %s and %s.\nThe definition file does not contain consistent mesh matching "
                "data.\n",
                own.displayName(), other.displayName());
    }

  private:
    struct Side {
        int number = 0; // these two from 1
        int zone = 0;
        std::string interface = "ZIF1";
    };
    // Zone and vertex of one side, zone and vertex of the other.
    using VertexPair = std::array<int, 4>;

    // The records have the two zones, the two faces, and four vertices of each.
    const Array<VertexPair>& pairsOf(const std::string& interface) {
        // The pairs of an interface are read and sorted once and then kept for its other
        // connections. Without records the list stays empty, and no vertex finds a partner.
        const auto [entry, isNew] = pairs_.try_emplace(interface);
        Array<VertexPair>& pairs = entry->second;
        if (!isNew || !file_.has({"G/KZFCZFC", interface}))
            return pairs;
        const std::vector<int> records = file_.readInts({"G/KZFCZFC", interface});
        // A record with the zones 1 2 and the vertices 5 6 7 0 and 9 8 7 0 gives the pairs {1, 4,
        // 2, 8}, {1, 5, 2, 7} and {1, 6, 2, 6}. Positions without a vertex on both sides are left
        // out, as is an incomplete record at the end.
        for (size_t i = 0; i + 12 <= records.size(); i += 12)
            for (size_t k = 0; k < 4; ++k)
                if (records[i + 4 + k] > 0 && records[i + 8 + k] > 0)
                    pairs.push_back({records[i], records[i + 4 + k] - 1, records[i + 1], records[i + 8 + k] - 1});
        // The search in matchByRecords needs sorted pairs. Repeats are common, because
        // neighbouring faces share vertices and each face lists them again.
        tbb::parallel_sort(pairs);
        pairs.erase(std::unique(pairs.begin(), pairs.end()), pairs.end());
        return pairs;
    }

    // Renumbers the vertices of one side with those of their partners on the other. If the two
    // lists then hold the same numbers, the permutation between them is the vertex map of the
    // match.
    std::optional<Match> matchByRecords(const FaceMeshPair& sides, const Side& a, const Side& b) {
        const Array<VertexPair>& pairs = pairsOf(a.interface);
        for (const int first : {0, 1}) { // the records may have either side first
            // Made afresh for each attempt, since the loop below overwrites one of the lists.
            std::array vertices = {imported_.fileVerticesOf(*sides[0]), imported_.fileVerticesOf(*sides[1])};
            const int from = (first == 0 ? a : b).zone, to = (first == 0 ? b : a).zone;
            for (int& vertex : vertices[first]) {
                // No partner is numbered below 0, so this finds the first pair with these three
                // numbers, or a later pair if there is none; the comparison tells the two apart. A
                // vertex without a partner becomes -1, which is no vertex of the file.
                const auto pair = std::ranges::lower_bound(pairs, VertexPair{from, vertex, to, 0});
                vertex = pair != pairs.end() && *pair == VertexPair{from, vertex, to, (*pair)[3]} ? (*pair)[3] : -1;
            }
            if (std::optional<Array<int>> map = findArrayPermutation(vertices[0], vertices[1]))
                return calculateFaceMap(sides, std::move(*map));
        }
        return {};
    }

    ImportedMesh& imported_;
    const DefFile& file_;
    const Routine& routine_;
    std::unordered_map<const Region*, Side> sides_;
    std::map<std::string, Array<VertexPair>> pairs_;
};

// Releases such as 5.3.2 are too old, while 5.5.0 and 6.0.0 are not. For 5.4.0 the content
// decides: it is too old only if a surface is connected to another one. An entry of 0 or of the
// surface itself does not count as a connection.
bool isTooOld(const DefFile& file, const std::array<int, 3>& version) {
    if (version != std::array{5, 4, 0})
        return version[0] < 6 && version[1] < 4;
    const std::vector<int> neighbours = file.has({"G/KSFSF"}) ? file.readInts({"G/KSFSF"}) : std::vector<int>();
    for (int surface = 1; surface <= std::ssize(neighbours); ++surface)
        if (neighbours[surface - 1] != 0 && neighbours[surface - 1] != surface)
            return true;
    return false;
}

DefTopology loadTopology(ImportedMesh& imported, const DefFile& file, bool hasOldNames) {
    // The failure is caught only to add a message that names the file, and then passed on
    // unchanged.
    try {
        return {imported, file, hasOldNames};
    } catch (const Failure&) {
        publish(GTM_I_INTERNAL_ERROR, "ImportedMesh_importFromDef",
                "The definition/results file\n\n%s\n\ndoes not contain a valid problem topology. Are you sure\nthat it "
                "contains a mesh?\n",
                file.path());
        throw;
    }
}

void loadMesh(ImportedMesh& imported, const DefFile& file, const DefTopology& topology) {
    const Routine routine("ImportedMesh_loadMeshFromDef", "Load a mesh from a definition file.");
    const Scale scale = readScale(file, imported.defaultUnits);
    DefSurfaces surfaces(imported);
    for (const DefTopology::Zone& zone : topology.zones)
        ZoneReader(imported, file, topology, zone, routine).read(scale, surfaces);
    // Waits for all zones, because a surface may be connected to one in another zone, and cutting
    // it needs the faces of both.
    surfaces.makeFaceMeshes();

    routine.trace(
        "Surface sides identified through interface maps:\n------------------------------------------------\n");
    SideMatcher matcher(imported, file, topology, routine);
    // Each connection is matched once, from its first side. Volumes and unconnected surfaces are
    // passed over.
    for (const Region* const surface : imported.regions)
        if (surface->connection && surface->connection->sides[0] == surface)
            matcher.match(*surface, *surface->connectedNeighbour());
    printMeshes(*imported.model.mesh, routine);
}

} // namespace

void importFromDef(ImportedMesh& mesh, const DefFile& file) {
    const Routine routine("ImportedMesh_importFromDef", "Import a mesh from a Trov definition/results file directly.");
    if (!file.has({"G/NVX", "ZN1"}))
        fail(GTM_U_INVALID_INPUT, "ImportedMesh_importFromDef",
             "The definition/results file\n\n%s\n\ndoes not contain a valid mesh.\n", file.path());
    const std::optional<std::array<int, 3>> version = file.getVersion();
    routine.trace("Definition file version = %s\n",
                  version ? format("%d.%d.%d", (*version)[0], (*version)[1], (*version)[2]) : "unknown");
    // Decided before the topology is loaded, so that no regions have been made in the model when
    // this is thrown.
    if (version && isTooOld(file, *version))
        throw NeedsImportFilter("it is of too old a release");
    // Arrays compare from the first number on, so 5.5.9 still has the old order of names and 5.6.0
    // does not. A file of unknown version is treated as old.
    loadMesh(mesh, file, loadTopology(mesh, file, !version || *version < std::array{5, 6, 0}));
}

} // namespace gtm
