/*
 * Fills an empty model from an intermediate mesh file in two passes, regions first and mesh
 * second. The first pass makes volumes and surfaces, links them and collects the composites; the
 * second gives volumes their elements, then surfaces their faces, and finally maps the two sides
 * of connections onto each other. A region's position in volumes_ or surfaces_ is its number in
 * the file, so the lists read later index these directly. elementSets_ carries the file's set
 * numbers from the volumes to the faces, so the faces can't be read first.
 */
#include "gtm_common/import/ImportedMesh.h"
#include "gtm_common/mesh/PrintOut.h"
#include "gtm_common/model/Projection.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/units/Units.h"

namespace gtm {

namespace {

// Reads the file that import programs write: one list of vertices for all volumes, and every number from 0.
class IntermediateReader {
  public:
    IntermediateReader(ImportedMesh& imported, const DefFile& file)
        : imported_(imported), model_(imported.model), file_(file) {}

    // The volumes and surfaces must exist before anything else here, since the connections,
    // contacts and shells refer to them by position. Volumes are read first, so they also come
    // first in imported_.regions.
    void loadTopology() {
        const Routine routine("ImportedMesh_loadTopologyFromGMO", "Read mesh data from Pandrel.exe.");
        volumes_ = readRegions("VL", 3);
        surfaces_ = readRegions("SF", 2);
        readConnections();
        readContacts(routine);
        ImportedMesh::readShells(file_, "GTM/", 0, volumes_, surfaces_);
        imported_.readRegionMap(file_, {"GTM/ATLAS/PRIMARY"});
        readCompositeNames();
    }

    void loadMesh() {
        const Routine routine("ImportedMesh_loadMeshFromGMO", "Load a mesh from Pandrel.exe.");
        const std::vector<double> coordinates = ImportedMesh::readCoordinates(file_, {"GTM/CRDVX"});
        const std::string units = readUnits();
        // Fills elementSets_, where readFaceSet() looks up the set under each group of faces.
        readElementMeshes(coordinates, units);
        readFaceMeshes();
        // Both surfaces of a pair are in this list. Acting just for the one at sides[0] makes one
        // interface map for each pair instead of two.
        for (const Region* const surface : surfaces_)
            if (surface->connection && surface->connection->sides[0] == surface)
                matchSides(*surface, *surface->connectedNeighbour());
        // Splitting adds vertices that have no number of their own in the file, so the sides are
        // matched by the file's numbers before it.
        model_.mesh->splitSharedVertices();
        printMeshes(*model_.mesh, routine);
        Projection::readFromDef(model_.manager(), file_, coordinates, units);
    }

  private:
    // The kind completes the names of the data sets: "VL" reads the count from GTM/NVL, the names
    // from GTM/CLBVL and the priorities from GTM/KPRVL. Each region goes both into the list of its
    // kind and into the common one.
    Regions readRegions(const std::string& kind, int dimensionality) {
        Regions regions;
        for (const std::string& name : file_.readStrings({"GTM/CLB" + kind}, file_.readCount({"GTM/N" + kind})))
            regions.push_back(imported_.regions.emplace_back(&Region::create(model_.manager(), name, dimensionality)));
        ImportedMesh::readPriorities(file_, {"GTM/KPR" + kind}, regions);
        return regions;
    }

    // Signed, so that it gives -1 when there are no surfaces and the loop over them doesn't run.
    int lastSurface() const { return static_cast<int>(surfaces_.size()) - 1; }

    [[noreturn]] static void failToLink(const char* verb, const Region& a, const Region& b) {
        fail(GTM_I_INTERNAL_ERROR, "ImportedMesh_loadTopologyFromGMO",
             "Unable to %s regions %s and %s.\nThe intermediate mesh file must contain inconsistent data.\n", verb,
             a.displayName(), b.displayName());
    }

    // The file gives each surface the number of its neighbour, or -1 for none. A pair is linked
    // from its lower number: with the neighbours 1, 0, -1, surface 0 connects to 1, surface 1
    // skips 0 as already done, and surface 2 stays free.
    void readConnections() {
        const std::vector<int> neighbours = file_.readNumbers({"GTM/KSFSF"}, -1, lastSurface(), surfaces_.size());
        for (int own = 0; own <= lastSurface(); ++own)
            if (const int other = neighbours[own]; other > own && !surfaces_[own]->connectNeighbour(*surfaces_[other]))
                failToLink("connect", *surfaces_[own], *surfaces_[other]);
    }

    // Contacts are optional. They come as one flat list of surface numbers, two for each contact:
    // 4, 7, 2, 5 glues 4 to 7 and 2 to 5.
    void readContacts(const Routine& routine) {
        if (!file_.has({"GTM/CONTACT"}))
            return;
        const std::vector<int> pairs = file_.readNumbers({"GTM/CONTACT"}, 0, lastSurface());
        // Written as i + 1 < size, because size - 1 would wrap round to a huge number for an empty
        // list.
        for (size_t i = 0; i + 1 < pairs.size(); i += 2) {
            Region &a = *surfaces_[pairs[i]], &b = *surfaces_[pairs[i + 1]];
            routine.trace("Contact: %s\n         %s\n", a.displayName(), b.displayName());
            if (!a.glueNeighbour(b))
                failToLink("glue", a, b);
        }
    }

    void readCompositeNames() {
        const int count = file_.has({"GTM/NCN"}) ? file_.readCount({"GTM/NCN"}) : 0;
        if (count == 0)
            return;
        const Names names = file_.readStrings({"GTM/CLBCN"}, count), members = file_.readStrings({"GTM/CNMCN"});
        // Composite i takes the members from starts[i] up to, but not including, starts[i + 1].
        // With the starts 0, 2, 5 the first gets members 0 and 1, the second 2, 3 and 4. The last
        // composite needs an end too, so there is one more start than there are composites.
        const std::vector<int> starts = file_.readOffsets({"GTM/IPNMCN"}, count, 0, members.size());
        for (int i = 0; i < count; ++i)
            imported_.composites.push_back(
                Composite::unionOf(names[i], {members.begin() + starts[i], members.begin() + starts[i + 1]}));
    }

    std::string readUnits() const {
        const std::string units = file_.findString({"GTM/UNITS"});
        if (Units::isValidUnit(units))
            return units;
        // A file that names no units gets the default silently; the warning is for units that are
        // there but can't be used.
        if (file_.has({"GTM/UNITS"}))
            publish(
                GTM_W_INVALID_INPUT_IGNORED, "ImportedMesh_loadMeshFromGMO",
                "The coordinates of the imported mesh are stored in an unrecognised\nset of units, \"%s\". These have "
                "been ignored and the default units,\n\"%s\", have been used instead.\n",
                units, imported_.defaultUnits);
        return imported_.defaultUnits;
    }

    // Makes the element mesh of each volume from the sets listed for it, and remembers every set
    // by its number in the file.
    void readElementMeshes(std::span<const double> coordinates, const std::string& units) {
        const Lists setsOfVolumes =
            file_.readLists({"GTM/KESVL"}, {"GTM/IPESVL"}, volumes_.size(), 0, file_.readCount({"GTM/NES"}));
        for (size_t volume = 0; volume < volumes_.size(); ++volume) {
            const std::vector<int>& numbers = setsOfVolumes[volume];
            std::vector<ImportedMesh::Elements> sets;
            for (const int number : numbers) {
                // Claims the number with a null pointer before the set exists. emplace() fails if
                // the number is already there, so a repeat is refused both within a volume and
                // between two volumes.
                if (!elementSets_.emplace(number, nullptr).second)
                    file_.refuse({"GTM/KESVL"}, format("The element set %d is used twice.", number));
                const DataSetName code{"GTM/TYPE", format("ES%d", number)};
                const int type = ImportedMesh::elementType(file_, code, file_.readInts(code, 1)[0]);
                sets.push_back(
                    ImportedMesh::readElements(file_, {"GTM/KVXPE", code.where}, type, 0, coordinates.size() / 3));
            }
            const ElementMesh& mesh = imported_.addElementMesh(*volumes_[volume], std::move(sets), coordinates, units);
            // Replaces the null pointers. This relies on addElementMesh() keeping the sets in the
            // order given, so that position i means the same set in both lists.
            for (size_t i = 0; i < numbers.size(); ++i)
                elementSets_[numbers[i]] = mesh.elementSets[i];
        }
    }

    void readFaceMeshes() {
        const Lists setsOfSurfaces =
            file_.readLists({"GTM/KFSSF"}, {"GTM/IPFSSF"}, surfaces_.size(), 0, file_.readCount({"GTM/NFS"}));
        for (size_t surface = 0; surface < surfaces_.size(); ++surface) {
            // A surface without face sets still gets a face mesh, an empty one, so that
            // matchSides() finds one for each side.
            FaceMesh& mesh = model_.mesh->addFaceMesh(*surfaces_[surface]);
            for (const int number : setsOfSurfaces[surface])
                readFaceSet(mesh, format("FS%d", number));
        }
    }

    void readFaceSet(FaceMesh& mesh, const std::string& where) {
        const auto found = elementSets_.find(file_.readInts({"GTM/ES", where}, 1)[0]);
        // The set must be known and must belong to the volume under this face mesh. The test for
        // end() comes first because the second one dereferences the iterator.
        if (found == elementSets_.end() || found->second->elementMesh != mesh.elementMesh)
            file_.refuse({"GTM/ES", where}, format("The faces of \"%s\" do not lie on the volume that it bounds.",
                                                   mesh.region->displayName()));
        ElementSet& set = *found->second;
        // Element numbers count within their set, so the upper limit is the size of this set and
        // not of the whole mesh.
        const std::vector<int> elements = file_.readNumbers({"GTM/KPEPF", where}, 0, set.size - 1);
        const DataSetName faces{"GTM/KRFPF", where};
        Array<int> localFaces;
        // There is one face number for each element, in the same order; localFace() turns the
        // solver's number into the one used here.
        for (const int face : file_.readInts(faces, elements.size()))
            localFaces.push_back(ImportedMesh::localFace(file_, faces, set, face));
        mesh.addFaceSet(set, {elements.begin(), elements.end()}, std::move(localFaces));
    }

    // Tries the vertices that both sides share in the file first, and falls back to
    // matchFaceMeshes() with the model's tolerance when they don't share them. If neither gives a
    // match, the import fails with a table of both sides.
    void matchSides(const Region& own, const Region& other) {
        const FaceMeshPair sides = {model_.mesh->faceMeshes.find(&own), model_.mesh->faceMeshes.find(&other)};
        std::optional<Match> match = imported_.matchSharedVertices(sides);
        if (!match)
            match = matchFaceMeshes(sides, {}, model_.relativeTolerance);
        if (match)
            return model_.mesh->addInterfaceMap(std::move(*match));
        std::string table;
        for (int side = 0; side < 2; ++side)
            table += format("  Side %d: %10d %10d %s %s\n", side, sides[side]->layout().vertices.size(),
                            sides[side]->size(), sides[side]->uuid(), sides[side]->region->displayName());
        fail(GTM_I_INTERNAL_ERROR, "InterfaceMap_new",
             "Attempt to create an interface map between non-matching face meshes:\n\n            Vertices      Faces "
             "Face mesh              Region [Base name]\n%s\n",
             table);
    }

    ImportedMesh& imported_;
    Model& model_;
    const DefFile& file_;
    Regions volumes_;
    Regions surfaces_;
    // By the file's set number. An entry is null from the moment its number is claimed until its
    // volume's mesh is made.
    std::map<int, ElementSet*> elementSets_;
};

} // namespace

void importFromGMO(ImportedMesh& mesh, const DefFile& file) {
    IntermediateReader reader(mesh, file);
    try {
        reader.loadTopology();
    } catch (const Failure&) {
        // Replaces whatever went wrong in the topology by one message with the path. loadMesh()
        // stays outside the try block, so its failures reach the caller with their own text.
        fail(GTM_U_INVALID_INPUT, "ImportedMesh_importFromGMO",
             "The intermediate file\n\n%s\n\ndoes not contain a valid problem topology.\n", file.path());
    }
    reader.loadMesh();
}

} // namespace gtm
