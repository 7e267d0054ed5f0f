/*
 * Turns the mesh of one domain into the numbered data sets of a zone in a definition file. The
 * constructor settles the numbers: vertices are numbered through all volumes and merged across
 * inner surfaces, while elements and faces are counted from 1 through the zone. Writing then only
 * reads these tables, visiting meshes and sets in the order in which the constructor counted them.
 * The order of the faces may still change between the two steps, which is how a ZoneInterface
 * lines up partner faces, so interfaces have to be built before the zones are written.
 */
#include "gtm_common/export/Zone.h"

#include "gtm_common/support/Program.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <numeric>

namespace gtm {

namespace {

// Keeps the order of the regions, on which the numbering of sets and faces rests. The meshes are
// used later without a null test, so each region needs one in the links.
template <class Linked>
std::vector<Linked*> meshesOf(const LinkMap<Region, Linked>& links, const Regions& regions) {
    std::vector<Linked*> meshes;
    for (const Region* const region : regions)
        meshes.push_back(links.find(region));
    return meshes;
}

// Two connected surfaces of the domain that are in no boundary are glued, so their vertices share
// numbers. A surface outside the boundaries must have a connection, since it is followed without a
// test; ZoneMap::checkCoverage refuses a bounding surface that has neither a boundary nor a
// neighbour in its own domain.
Numbering numberVertices(const Mesh& mesh, const Domain& domain, const std::set<const Region*>& inBoundaries,
                         NodeOrdering ordering) {
    const Routine routine("Zone_new", "Create a new zone.");
    std::vector<const Match*> gluings;
    for (const Region* const surface : domain.surfaces()) {
        // Both surfaces of a connection turn up in this loop. Taking only its first side glues the
        // pair once.
        if (inBoundaries.contains(surface) || surface->connection->sides[0] != surface)
            continue;
        const Match* const match = gluings.emplace_back(mesh.findMatch(*surface));
        if (!match)
            fail(GTM_U_INVALID_TOPOLOGY, "Zone_new",
                 "The regions \"%s\" and \"%s\" lie inside domain \"%s\",\nbut their meshes do not match. They need "
                 "boundary conditions.\n",
                 surface->name, surface->connectedNeighbour()->name, domain.name);
    }
    Numbering numbering(meshesOf(mesh.elementMeshes, domain.volumes), gluings, ordering);
    routine.trace(
        "Number of vertices before removing duplicates = %d\nNumber of vertices after removing duplicates = %d\n",
        numbering.sizeWithDuplicates(), numbering.size());
    return numbering;
}

// Consecutive numbers: first 5 and count 3 give 5, 6, 7.
Array<int> countFrom(int first, size_t count) {
    Array<int> numbers(count);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

// Views the points as a flat list of x, y, z without copying. This needs a Point to be exactly
// three doubles, and the array must outlive the span.
std::span<const double> coordinatesOf(const Array<Point>& points) {
    return {reinterpret_cast<const double*>(points.data()), 3 * points.size()};
}

// The box around the points and their smallest and largest distance from the origin. Points (3, 4,
// 0) and (0, 0, 2) give COMPMIN 0 0 0, COMPMAX 3 4 2, MIN 2 and MAX 5. Squared distances are
// compared, so the root is taken just twice, at the end.
Names describeCoordinates(const Array<Point>& points) {
    // Starting from the extremes lets the first point replace both corners.
    Point low{DBL_MAX, DBL_MAX, DBL_MAX}, high = low * -1;
    double nearest = DBL_MAX, farthest = 0;
    for (const Point& point : points) {
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
        nearest = std::min(nearest, dot(point, point));
        farthest = std::max(farthest, dot(point, point));
    }
    return {format("COMPMIN=%le %le %le", low[0], low[1], low[2]),
            format("COMPMAX=%le %le %le", high[0], high[1], high[2]),
            "DIMENSIONS=0.0 1.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0 0.0",
            format("MIN=%le", std::sqrt(nearest)),
            format("MAX=%le", std::sqrt(farthest)),
            "HOW=ARRAY",
            "QUANTITY=Length",
            "USERLEVEL=1",
            "WHATALIAS=Mesh Coordinates"};
}

std::string listOf(const std::vector<int>& numbers) {
    std::string text;
    for (const int number : numbers)
        text += format(" %d", number);
    return text;
}

// The surface by itself, for programs that don't read the elements.
void writeFaceMesh(NewDefFile& file, const std::string& where, const FaceMesh& mesh, const std::string& units) {
    const FaceMesh::Layout layout(mesh.faces());
    // The faces are written as a table of fixed width, so one quadrilateral makes it four wide for
    // all. A triangle then repeats its last corner: corners 7, 8, 9 become 8, 9, 10, 10 after the
    // shift to counting from 1.
    const int slots =
        std::ranges::any_of(layout.faces, [](const Face& face) { return cornerCount(face) == 4; }) ? 4 : 3;
    Array<int> corners, vertices;
    for (const Face& face : layout.faces)
        for (int k = 0; k < slots; ++k)
            corners.push_back(face[std::min(k, cornerCount(face) - 1)] + 1);
    // These are the element mesh's own vertices counted from 1, not the merged numbers of the
    // zone.
    for (const int vertex : layout.vertices)
        vertices.push_back(vertex + 1);
    file.write({"G/NVX", where}, static_cast<int>(vertices.size()));
    // The span points into a temporary array, which lives until the end of this statement. Don't
    // keep the span in a variable here.
    file.write({"G/CRDVX", where}, coordinatesOf(positionsOf(*mesh.elementMesh, layout.vertices, units)), 3);
    file.write({"G/NFC", where}, mesh.size());
    file.write({"G/KVXFC", where}, corners, slots);
    file.write({"G/KVXVX", where}, vertices, 1);
}

} // namespace

Zone::Zone(const Mesh& mesh, const Domain& domain, const std::set<const Region*>& inBoundaries, NodeOrdering ordering)
    : number_(domain.number), where_(format("ZN%d", number_)),
      elementMeshes_(meshesOf(mesh.elementMeshes, domain.volumes)),
      faceMeshes_(meshesOf(mesh.faceMeshes, domain.surfaces())),
      numbering_(numberVertices(mesh, domain, inBoundaries, ordering)) {
    // Each set gets the running number and moves it on by its size: sets of 10 and 4 elements
    // start at 1 and 11.
    int element = 1, face = 1;
    for (const ElementMesh* const volume : elementMeshes_)
        for (const ElementSet* const set : volume->orderedElementSets())
            firstElements_[set] = std::exchange(element, element + set->size);
    for (const FaceMesh* const surface : faceMeshes_) {
        // The second side of a match lists its faces by the face map, so that its k-th face is the
        // partner of the k-th face on the first side. Other surfaces keep an empty order, which
        // faceOrder reads as their own.
        const Match* const match = mesh.findMatch(*surface->region);
        faceSets_[surface] = {std::exchange(face, face + surface->size()),
                              match && match->sides[1] == surface ? match->faceMap : Array<int>()};
    }
}

Array<int> Zone::faceOrder(const FaceMesh& mesh) const {
    const Array<int>& order = faceSets_.at(&mesh).order;
    return order.empty() ? countFrom(0, mesh.size()) : order;
}

void Zone::write(NewDefFile& file, const std::string& units) const {
    const Routine routine("Zone_write", "Write out a zone to a definition file.");
    routine.trace("Zone %d:\n", number_);
    writeCoordinates(file, units);
    writeElementSets(file, routine);
    writeFaceSets(file, units, routine);
}

void Zone::writeCoordinates(NewDefFile& file, const std::string& units) const {
    const Array<Point> points = numbering_.positions(units);
    const std::span<const double> coordinates = coordinatesOf(points);
    file.setAttributes(describeCoordinates(points));
    // The attributes above come from the double values even when the coordinates are stored as
    // floats.
    if (Program::isSet("GTM_SINGLE_PRECISION_COORDINATES"))
        file.write({"G/CRDVX", where_ + "/VX"}, Array<float>(coordinates.begin(), coordinates.end()), 3);
    else
        file.write({"G/CRDVX", where_ + "/VX"}, coordinates, 3);
    file.write({"G/NVX", where_}, numbering_.size());
}

// The sets are numbered from 1 through all volumes. The starts have one entry more than there are
// volumes, so volume v has the sets from starts[v] up to the one before starts[v + 1]: volumes
// with 2 sets and 1 set give 1, 3, 4.
void Zone::writeElementSets(NewDefFile& file, const Routine& routine) const {
    std::vector<int> sizes, types, starts{1};
    for (const ElementMesh* const mesh : elementMeshes_) {
        for (const ElementSet* const set : mesh->orderedElementSets()) {
            sizes.push_back(set->size);
            types.push_back(set->topology().solverCode);
            writeElementSet(file, format("%s/ES%d", where_, sizes.size()), *set);
        }
        starts.push_back(static_cast<int>(sizes.size()) + 1);
    }
    const int elements = std::reduce(sizes.begin(), sizes.end());
    file.write({"G/NES", where_}, static_cast<int>(sizes.size()));
    file.write({"G/NEL", where_}, elements);
    file.write({"G/NELES", where_}, sizes);
    file.write({"G/ILTPES", where_}, types);
    file.write({"G/KESVL", where_}, countFrom(1, sizes.size()));
    file.write({"G/IPESVL", where_}, starts);
    routine.trace("  NEL   = %d\n  NES   = %d\n  NELES =%s\n", elements, sizes.size(), listOf(sizes));
}

void Zone::writeElementSet(NewDefFile& file, const std::string& where, const ElementSet& set) const {
    const ElementTopology& type = set.topology();
    // Vertex k of an element goes to place places[k] in the file. In a reflected mesh it goes
    // where its mirror image would: solverVertex 0 1 3 2 with mirroredVertex 0 2 1 3 gives places
    // 0 3 1 2. The places must be a permutation, or entries would stay unset.
    std::vector<int> places = type.solverVertex;
    if (set.elementMesh->vertices->areReflected())
        std::ranges::transform(type.mirroredVertex, places.begin(), [&](int k) { return type.solverVertex[k]; });
    const std::span<const int> own = set.vertices(), numbers = numbering_.numbersOf(*set.elementMesh);
    Array<int> vertices(own.size());
    // A chunk has to begin at the first vertex of an element, hence a grain that is a multiple of
    // the vertex count. Each element writes only to its own block, so the threads need no lock.
    yol::parallelFor(own.size(), grain * places.size(), [&](size_t begin, size_t end) {
        for (size_t first = begin; first < end; first += places.size())
            for (size_t k = 0; k < places.size(); ++k)
                vertices[first + places[k]] = numbers[own[first + k]];
    });
    file.write({"G/KVXPE", where}, vertices, type.vertexCount());
    file.write({"G/KELPE", where}, countFrom(firstElements_.at(&set), set.size));
}

void Zone::writeFaceSets(NewDefFile& file, const std::string& units, const Routine& routine) const {
    std::vector<int> sizes;
    for (const FaceMesh* const mesh : faceMeshes_) {
        sizes.push_back(mesh->size());
        const std::string where = format("%s/FS%d", where_, sizes.size());
        writeFaceSet(file, where, *mesh);
        if (Program::isSet("GTM_WRITE_FACE_MESH"))
            writeFaceMesh(file, where, *mesh, units);
    }
    const int faces = std::reduce(sizes.begin(), sizes.end());
    file.write({"G/NFS", where_}, static_cast<int>(sizes.size()));
    file.write({"G/NFC", where_}, faces);
    file.write({"G/NFCFS", where_}, sizes);
    routine.trace("  NFC   = %d\n  NFS   = %d\n  NFCFS =%s\n", faces, sizes.size(), listOf(sizes));
}

// Gathers the element and solver face of each face in the mesh's own order, then writes them in
// the order of the file. A face's number depends on its own index and not on its position: with
// first face 5 and order 2, 0, 1 the numbers are 7, 5, 6.
void Zone::writeFaceSet(NewDefFile& file, const std::string& where, const FaceMesh& mesh) const {
    const bool isReflected = mesh.elementMesh->vertices->areReflected();
    Array<std::array<int, 2>> own;
    for (const FaceSet* const set : mesh.faceSets) {
        const ElementTopology& type = set->elementSet->topology();
        const int first = firstElements_.at(set->elementSet);
        const std::span<const int> elements = set->elements(), faces = set->localFaces();
        for (size_t i = 0; i < faces.size(); ++i)
            own.push_back({first + elements[i], type.solverFace[isReflected ? type.mirroredFace[faces[i]] : faces[i]]});
    }
    const int firstFace = firstFaceOf(mesh);
    Array<int> records, numbers = faceOrder(mesh);
    for (int& face : numbers) {
        // The record must be fetched before the index is turned into a face number.
        records.insert(records.end(), own[face].begin(), own[face].end());
        face += firstFace;
    }
    file.write({"G/KELPF", where}, records, 2);
    file.write({"G/KFCPF", where}, numbers);
}

} // namespace gtm
