/*
 * Keeps a topology's element meshes, face meshes and interface maps, linked by region or
 * connection, and saves and restores them. An interface map stores just the vertex pairing of two
 * face meshes; the face pairing is worked out from it on request and kept until the vertex map is
 * set anew or restored. A face mesh looks up the element mesh of its volume when it is added, so
 * that one has to be there first.
 */
#include "gtm_common/mesh/Mesh.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/topology/Topology.h"

#include <numeric>

namespace gtm {

namespace {

Array<int> identity(size_t count) {
    Array<int> numbers(count);
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

// The places of a face mesh's vertices in its layout, by ascending number.
Array<int> ascendingOrder(const FaceMesh& mesh) {
    // For vertices {7, 3, 5} the places come out as {1, 2, 0}: 3 is the lowest and stands at place
    // 1.
    Array<int> places = identity(mesh.layout().vertices.size());
    std::ranges::sort(places, {}, [&](int place) { return mesh.layout().vertices[place]; });
    return places;
}

// As one list: each linked object, then its key.
template <class Key, class Linked>
void exchangeLinks(Attributes& attributes, const std::string& name, LinkMap<Key, Linked>& links) {
    std::vector<Object*> pairs;
    for (Key* const key : links.keys())
        pairs.insert(pairs.end(), {links.find(key), key});
    attributes(name, pairs);
    if (!attributes.isRestoring())
        return;
    // Links are added in the order of the list, so that keys() has the same order as when it was
    // saved.
    links = {};
    for (size_t i = 0; i + 1 < pairs.size(); i += 2)
        links.add(&attributes.as<Key>(name, pairs[i + 1]), &attributes.as<Linked>(name, pairs[i]));
}

} // namespace

Array<int> InterfaceMap::vertexMap() const {
    // One entry stands for the identity, however many vertices there are; a side with a single
    // vertex can have no other map.
    const std::span<const int> stored = vertexPermutation_.array<int>();
    const size_t count = faceMeshes[0]->layout().vertices.size();
    if (stored.size() == 1)
        return identity(count);
    // The comparison is unsigned, so a negative place turns into a huge one and is refused as
    // well.
    if (stored.size() != count || std::ranges::any_of(stored, [&](size_t place) { return place >= count; }))
        fail(GTM_U_INVALID_DATA, "InterfaceMap_restore",
             "The data set [\"vertexPermutation\", \"%s\"] of the database is damaged.\n", uuid());
    return {stored.begin(), stored.end()};
}

void InterfaceMap::setVertexMap(Array<int> map) {
    // An empty map equals the identity of length 0 and is stored as a single 0 too.
    vertexPermutation_ = map == identity(map.size()) ? Value(0) : Value(std::move(map));
    match_.reset();
}

const Match* InterfaceMap::match() const {
    // A failure isn't remembered: without a match the next call calculates again. The pointer
    // returned holds until match_ is reset.
    if (!match_)
        match_ = calculateFaceMap({faceMeshes[0], faceMeshes[1]}, vertexMap());
    return match_ ? &*match_ : nullptr;
}

void InterfaceMap::upgrade() {
    const Routine routine("InterfaceMap_upgrade",
                          "Upgrade an interface map from 5.6 pre-release to 5.6 release format.");
    // The old map leads from rank to rank, the new one from place to place. With side 0 {7, 3, 5},
    // side 1 {4, 9, 6} and old {0, 2, 1}, from is {1, 2, 0}, to is {0, 2, 1} and the new map {2,
    // 0, 1}: vertex 7 has rank 2, goes to rank 1, which is vertex 6 at place 2. Nothing records
    // which way a map counts, so a second call would translate it again.
    const Array<int> old = vertexMap(), from = ascendingOrder(*faceMeshes[0]), to = ascendingOrder(*faceMeshes[1]);
    Array<int> map(old.size());
    for (size_t rank = 0; rank < old.size(); ++rank)
        map[from[rank]] = to[old[rank]];
    routine.trace("\nInterfaceMap: %s\n\n       i      old      new\n", uuid());
    for (size_t i = 0; i < map.size(); ++i)
        routine.trace("%8d %8d %8d\n", i, old[i], map[i]);
    setVertexMap(std::move(map));
}

void InterfaceMap::exchange(Attributes& attributes) {
    attributes("connection", connection);
    attributes("faceMeshes", faceMeshes);
    attributes("noOfMatchedVertices", matchedVertices);
    attributes("noOfMatchedFaces", matchedFaces);
    attributes("vertexPermutation", vertexPermutation_);
    if (attributes.isRestoring())
        match_.reset();
}

ElementMesh& Mesh::addElementMesh(Region& volume, Vertices* vertices) {
    ElementMesh& mesh = manager().create<ElementMesh>();
    mesh.region = &volume;
    mesh.vertices = vertices;
    // The volume must not have a mesh yet, since LinkMap::add() keeps the first link of a key.
    elementMeshes.add(&volume, &mesh);
    return mesh;
}

FaceMesh& Mesh::addFaceMesh(Region& surface) {
    FaceMesh& mesh = manager().create<FaceMesh>();
    mesh.region = &surface;
    mesh.elementMesh = elementMeshes.find(surface.boundedRegion());
    faceMeshes.add(&surface, &mesh);
    return mesh;
}

void Mesh::addInterfaceMap(Match match) {
    InterfaceMap& map = manager().create<InterfaceMap>();
    map.connection = match.sides[0]->region->connection;
    map.faceMeshes = {match.sides[0], match.sides[1]};
    map.matchedVertices = static_cast<int>(match.vertexMap.size());
    map.matchedFaces = static_cast<int>(match.faceMap.size());
    // Has to come before match_ is set, because it resets it. The vertex map is copied here, as
    // the match itself is moved afterwards.
    map.setVertexMap(match.vertexMap);
    map.match_ = std::move(match);
    interfaceMaps.add(map.connection, &map);
}

void Mesh::removeSurface(const Region& surface) {
    // The map goes first, as it points to the face mesh. From then on findMatch() gives null for
    // the opposite surface too.
    if (InterfaceMap* const map = interfaceMaps.take(surface.connection))
        map->destroy();
    // The surface must have a face mesh; the interface map may be missing.
    faceMeshes.take(&surface)->remove();
}

const Match* Mesh::findMatch(const Region& surface) const {
    const InterfaceMap* const map = interfaceMaps.find(surface.connection);
    return map ? map->match() : nullptr;
}

void Mesh::splitSharedVertices() {
    const Routine routine("ElementMesh_splitSharedVertices", "Split any shared vertices in an element mesh.");
    const bool splitsAll = Program::isSet("GTM_BETA_SPLIT_ALL_VERTICES");
    routine.trace("\nOption: Eliminate shared vertices on %s faces.\n", splitsAll ? "all" : "shared");
    for (const Region* const volume : elementMeshes.keys()) {
        std::vector<FaceMesh*> cuts;
        for (const Region* const surface : volume->boundingRegions()) {
            const Region* const other = surface->connectedNeighbour();
            // Both sides of a thin wall bound the same volume, so this loop meets the two of them
            // and cuts along both. The message is left to side 0, to appear once per wall.
            const bool isThinWall = other && other->boundedRegion() == volume;
            if (isThinWall && surface->connection->sides[0] == surface)
                routine.trace("***** INTERNAL THIN SURFACE *****\nSide 1: %s\nSide 2: %s\nVolume: %s\n",
                              surface->displayName(), other->displayName(), volume->displayName());
            if (isThinWall || splitsAll)
                cuts.push_back(faceMeshes.find(surface));
        }
        elementMeshes.find(volume)->splitSharedVertices(cuts);
    }
}

void Mesh::combine(Mesh& other) {
    // Where both meshes have the same key, the link of this one stays.
    faceMeshes.addAll(other.faceMeshes);
    elementMeshes.addAll(other.elementMeshes);
    interfaceMaps.addAll(other.interfaceMaps);
    other.destroy();
}

void Mesh::exchange(Attributes& attributes) {
    attributes("topology", topology);
    exchangeLinks(attributes, "elementMeshes", elementMeshes);
    exchangeLinks(attributes, "faceMeshes", faceMeshes);
    exchangeLinks(attributes, "interfaceMaps", interfaceMaps);
}

} // namespace gtm
