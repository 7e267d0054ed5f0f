/*
 * Verifies that the objects of a model are consistent, and fails at the first that does not fit.
 * The walk goes from the model through its topology, mesh and visuals, and collects owned objects,
 * known regions, bounding regions and blob uses on the way. The order matters: the topology comes
 * first because later checks look regions up in what it has collected, and element meshes come
 * before the face meshes that refer to them. The model itself is only read.
 */
#include "gtm_common/model/Model.h"
#include "gtm_common/support/Errors.h"

#include <unordered_set>

namespace gtm {

namespace {

// The message names the object by its uuid and the data set by the key. fail must not return,
// since callers go on to use what has just been tested.
void require(bool condition, const Object& object, const char* key) {
    if (!condition)
        fail(GTM_U_INVALID_DATA, "Model_check",
             "The data set [\"%s\", \"%s\"] does not fit to the rest of the database.\n", key, object.uuid());
}

bool areBelow(std::span<const int> numbers, int limit) {
    return std::ranges::all_of(numbers, [=](int number) { return number >= 0 && number < limit; });
}

// Walks down from the model: each object must have one owner, and point back to it.
class ModelChecker {
  public:
    explicit ModelChecker(const Model& model) : model_(model) {}

    void run() {
        own(model_.topology, model_, "topology");
        own(model_.mesh, model_, "mesh");
        own(model_.representation, model_, "representation");
        checkTopology(*model_.topology);
        checkMesh(*model_.mesh);
        for (const Region* const region : model_.representation->visuals.keys()) {
            require(regions_.contains(region), *model_.representation, "regions");
            const Visual& visual = own(model_.representation->visuals.find(region), *model_.representation, "visuals");
            checkVertices(own(visual.vertices, visual, "vertices"));
            use(visual.faceVertices, visual, "faceVertices");
        }
    }

  private:
    // Hands the object on after entering it as owned. A null pointer fails, and so does an object
    // that was reached before, as it would have two owners.
    template <class T>
    const T& own(const T* object, const Object& owner, const char* key) {
        require(object && owned_.insert(object).second, owner, key);
        return *object;
    }

    // Blobs may be shared, so they are counted instead of owned. With a useCount of 1 the second
    // use found fails; a useCount higher than the uses found passes.
    const Value& use(const Blob* blob, const Object& owner, const char* key) {
        require(blob, owner, key);
        require(++uses_[blob] <= blob->useCount, *blob, "useCount");
        return blob->data;
    }

    void checkTopology(const Topology& topology) {
        const NameManager& names = own(topology.nameManager, topology, "nameManager");
        own(names.atlas, names, "atlas");
        const auto checkNamed = [&](const Named* object) {
            require(own(object, topology, "regions").topology == &topology, *object, "topology");
            require(!object->name.empty() && names.findName(object->name) == object, names, "objects");
        };
        for (int dimensionality = 0; dimensionality < 4; ++dimensionality)
            for (const Region* const region : topology.regions[dimensionality]) {
                checkNamed(region);
                require(region->dimensionality == dimensionality, *region, "dimensionality");
                regions_.insert(region);
            }
        std::unordered_set<const Region*> members;
        for (const Assembly* const assembly : topology.assemblies) {
            checkNamed(assembly);
            for (const Region* const region : assembly->regions)
                require(regions_.contains(region) && region->assembly == assembly && members.insert(region).second,
                        *assembly, "regions");
        }
        // Members are known regions without repeats, so equal counts mean that each region is in
        // exactly one assembly.
        require(members.size() == regions_.size(), topology, "assemblies");
        // A name may stand without an object, but an object behind a name must have been met above
        // and bear that very name.
        for (const auto& [name, object] : names.names())
            require(!object || (owned_.contains(object) && object->name == name), names, "objects");

        // This is a second pass, as boundaries and connections may refer to regions that come
        // later in the lists.
        for (const Region* const region : topology.getRegions()) {
            checkBoundary(*region);
            checkConnections(*region);
        }
        // By now bounding_ holds the members of all shells met. A region outside them must not
        // claim a shell, and a surface must not be outside at all: checkFaceMesh needs its
        // boundedRegion.
        for (const Region* const region : regions_)
            require(bounding_.contains(region) || (!region->shell && region->dimensionality != 2), *region, "shell");
    }

    void checkBoundary(const Region& region) {
        if (!region.boundary)
            return;
        require(own(region.boundary, region, "boundary").boundedRegion == &region, region, "boundary");
        for (const Shell* const shell : region.boundary->shells) {
            require(own(shell, *region.boundary, "shells").boundary == region.boundary, *shell, "boundary");
            // A volume (3) is bounded by surfaces (2), and so on down. No region can be in two
            // shells, or twice in one.
            for (const Region* const member : shell->regions)
                require(regions_.contains(member) && member->shell == shell && bounding_.insert(member).second &&
                            member->dimensionality == region.dimensionality - 1,
                        *shell, "regions");
        }
    }

    void checkConnections(const Region& region) {
        const auto otherSide = [&](const Connection& link) -> const Region& {
            const Region* const other = link.neighbourOf(region);
            // A count of 1 rules out both a link that lacks this region and one that joins it to
            // itself.
            require(std::ranges::count(link.sides, &region) == 1 && regions_.contains(other), link, "sides");
            return *other;
        };
        // A region is either connected to one neighbour or glued to others, not both.
        if (region.connection) {
            const Region& other = otherSide(*region.connection);
            require(other.connection == region.connection && other.dimensionality == region.dimensionality &&
                        region.gluings.empty(),
                    region, "connection");
        }
        for (const Connection* const gluing : region.gluings)
            require(std::ranges::count(otherSide(*gluing).gluings, gluing) == 1, region, "gluings");
    }

    void checkMesh(const Mesh& mesh) {
        const auto& regions = model_.topology->regions;
        // Equal counts, together with a mesh found for each region below, leave no mesh over that
        // belongs to an unknown region.
        require(mesh.elementMeshes.keys().size() == regions[3].size(), mesh, "elementMeshes");
        require(mesh.faceMeshes.keys().size() == regions[2].size(), mesh, "faceMeshes");
        for (const Region* const volume : regions[3])
            checkElementMesh(own(mesh.elementMeshes.find(volume), mesh, "elementMeshes"), *volume);
        for (const Region* const surface : regions[2])
            checkFaceMesh(own(mesh.faceMeshes.find(surface), mesh, "faceMeshes"), *surface);
        // Interface maps are optional: a connection without one passes, so the walk starts from
        // the maps there are.
        for (const Connection* const connection : mesh.interfaceMaps.keys())
            checkInterfaceMap(own(mesh.interfaceMaps.find(connection), mesh, "interfaceMaps"), *connection);
    }

    void checkVertices(const Vertices& vertices) {
        const Value& xyz = use(vertices.xyz, vertices, "xyz");
        // The array of the type that is not held is empty, so the sum is the length of the other:
        // 4 vertices need 12 numbers. int64_t keeps the product from overflowing.
        require(std::ssize(xyz.array<float>()) + std::ssize(xyz.array<double>()) == 3 * int64_t{vertices.storedCount},
                vertices, "noOfVertices");
        require(std::ranges::all_of(xyz.array<float>(), isSoundCoordinate) &&
                    std::ranges::all_of(xyz.array<double>(), isSoundCoordinate),
                *vertices.xyz, "data");
        // A copy must refer to a stored vertex and not to another copy, as unsplit looks up only
        // once.
        require(areBelow(vertices.splitVertices, vertices.storedCount), vertices, "splitVertices");
    }

    void checkElementMesh(const ElementMesh& mesh, const Region& volume) {
        require(mesh.region == &volume, mesh, "region");
        checkVertices(own(mesh.vertices, mesh, "vertices"));
        for (const ElementSet* const set : mesh.elementSets) {
            require(own(set, mesh, "elementSets").elementMesh == &mesh, *set, "elementMesh");
            // The type has to be in range before topology() is used.
            require(set->type >= 0 && set->type < ElementTopology::typeCount, *set, "type");
            const std::span<const int> vertices = use(set->kvxel, *set, "kvxel").array<int>();
            require(std::ssize(vertices) == int64_t{set->size} * set->topology().vertexCount(), *set, "nel");
            // The limit includes split vertices, which elements may refer to like stored ones.
            require(areBelow(vertices, mesh.vertices->size()), *set->kvxel, "data");
        }
    }

    void checkFaceMesh(const FaceMesh& mesh, const Region& surface) {
        require(mesh.region == &surface, mesh, "region");
        require(mesh.elementMesh == model_.mesh->elementMeshes.find(surface.boundedRegion()), mesh, "elementMesh");
        for (const FaceSet* const set : mesh.faceSets) {
            require(own(set, mesh, "faceSets").faceMesh == &mesh, *set, "faceMesh");
            // Only a set of the same volume will do. It has been checked with its element mesh, so
            // its size and type can be relied on below.
            require(std::ranges::count(mesh.elementMesh->elementSets, set->elementSet), *set, "elementSet");
            // The arrays may be longer than the set, but not shorter.
            require(set->size >= 0 && set->size <= std::ssize(use(set->kelfc, *set, "kelfc").array<int>()) &&
                        set->size <= std::ssize(use(set->krffc, *set, "krffc").array<int>()),
                    *set, "nfc");
            require(areBelow(set->elements(), set->elementSet->size), *set->kelfc, "data");
            require(areBelow(set->localFaces(), set->elementSet->topology().faceCount()), *set->krffc, "data");
        }
    }

    void checkInterfaceMap(const InterfaceMap& map, const Connection& connection) {
        const auto& sides = connection.sides;
        // Testing one side is enough, because checkConnections has shown that the neighbour of a
        // connected region shares its link.
        require(map.connection == &connection && regions_.contains(sides[0]) && sides[0]->connection == &connection,
                map, "connection");
        const std::vector meshes = {model_.mesh->faceMeshes.find(sides[0]), model_.mesh->faceMeshes.find(sides[1])};
        // The map may list the two sides in either order.
        require(std::ranges::is_permutation(map.faceMeshes, meshes), map, "faceMeshes");
        for (const FaceMesh* const mesh : meshes)
            require(std::ssize(mesh->layout().vertices) == map.matchedVertices, map, "noOfMatchedVertices");
    }

    const Model& model_;
    std::unordered_set<const Object*> owned_;
    std::unordered_set<const Region*> regions_;
    // Those met as members of a shell.
    std::unordered_set<const Region*> bounding_;
    std::unordered_map<const Blob*, int> uses_;
};

} // namespace

void Model::check() const {
    ModelChecker(*this).run();
}

} // namespace gtm
