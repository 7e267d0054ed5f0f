/*
 * Writes a mesh to the debug log as text: the element meshes, then the face meshes, then the
 * connections between surfaces. printMeshes() walks through the link maps in their order and hands
 * its routine down to the print() functions, so that everything lands in one log. How much detail
 * appears is decided by separate routines that are asked whether they are traced.
 */
#include "gtm_common/mesh/PrintOut.h"

#include "gtm_common/mesh/Mesh.h"
#include "gtm_common/support/Debug.h"

namespace gtm {

namespace {

const std::string rule(46, '=');

void printHeading(const Routine& log, const char* type, const Object& object) {
    log.trace("\n%s\n%s: %s\n%s\n\n", rule, type, object.uuid(), rule);
}

void print(const ElementSet& set, const Routine& log) {
    printHeading(log, "ElementSet", set);
    log.trace("ElementMesh        = %s\nType of element    = %s\nNumber of elements = %d\n", set.elementMesh->uuid(),
              set.topology().name, set.size);
    const size_t count = set.topology().vertexCount();
    // The vertices of a set lie element after element: with 4 corners, element 2 has the entries 8
    // to 11.
    for (int element = 0; element < set.size; ++element) {
        std::string line = format("%10d: ", element);
        for (const int vertex : set.vertices().subspan(element * count, count))
            line += format("%10d", vertex);
        log.trace("%s\n", line);
    }
    log.trace("%s\n\n", rule);
}

void print(const FaceSet& set, const Routine& log) {
    printHeading(log, "FaceSet", set);
    log.trace("FaceMesh               = %s\nElementSet             = %s\nNumber of faces        = %d\n"
              "\n               Element  Face\n",
              set.faceMesh->uuid(), set.elementSet->uuid(), set.size);
    // The two lists run in parallel: a face is given by an element of the element set and the
    // number of the side of that element.
    for (int face = 0; face < set.size; ++face)
        log.trace("%10d: %10d %2d\n", face, set.elements()[face], set.localFaces()[face]);
    log.trace("%s\n\n", rule);
}

void print(const ElementMesh& mesh, const Routine& log) {
    // Serves just to ask whether details are wanted; the output goes to the log that was passed
    // in.
    const Routine details("ElementMesh_print", "Print out the current state of an element mesh.");
    int elements = 0;
    for (const ElementSet* const set : mesh.elementSets)
        elements += set->size;
    printHeading(log, "ElementMesh", mesh);
    log.trace("Number of elements     = %d\nNumber of vertices     = %d\nRegion                 = \"%s\"\n"
              "Number of element sets = %d\n\nElement set              Type of element           No. of elements\n",
              elements, mesh.vertices->size(), mesh.region->displayName(), mesh.elementSets.size());
    for (const ElementSet* const set : mesh.elementSets)
        log.trace("%s   %-25s %15d\n", set->uuid(), set->topology().name, set->size);
    log.trace("\nVertices: %s\n", mesh.vertices->uuid());
    // The test stands in the loop condition, so without a trace of the details no set is printed,
    // while the table above still lists them.
    for (size_t i = 0; i < mesh.elementSets.size() && details.isTracing(); ++i)
        print(*mesh.elementSets[i], log);
    log.trace("%s\n\n", rule);
}

void print(const FaceMesh& mesh, const Routine& log) {
    const Routine details("FaceMesh_print", "Print out the current state of a face mesh.");
    printHeading(log, "FaceMesh", mesh);
    // The vertices are counted twice: in the mesh's own layout and, in brackets, in one made
    // afresh from its faces, so that the log shows whether the two differ.
    log.trace("ElementMesh            = %s\nNumber of faces        = %d\nNumber of vertices     = %d (%d)\n"
              "Region                 = \"%s\"\nNumber of face sets    = %d\n"
              "\nFace set                 Element set               No. of faces\n",
              mesh.elementMesh->uuid(), mesh.size(), mesh.layout().vertices.size(),
              FaceMesh::Layout(mesh.faces()).vertices.size(), mesh.region->displayName(), mesh.faceSets.size());
    for (const FaceSet* const set : mesh.faceSets)
        log.trace("%s   %-25s %12d\n", set->uuid(), set->elementSet->uuid(), set->size);
    for (size_t i = 0; i < mesh.faceSets.size() && details.isTracing(); ++i)
        print(*mesh.faceSets[i], log);
    log.trace("%s\n\n", rule);
}

} // namespace

void printMeshes(const Mesh& mesh, const Routine& routine) {
    // Returning here also spares the work of building lines and layouts, which would be done
    // before trace() is even called.
    if (!routine.isTracing())
        return;
    for (const Region* const volume : mesh.elementMeshes.keys())
        print(*mesh.elementMeshes.find(volume), routine);
    // Gathered during the loop and written after it, since the count comes before the names.
    Names links;
    for (const Region* const surface : mesh.faceMeshes.keys()) {
        print(*mesh.faceMeshes.find(surface), routine);
        // A direct connection goes before gluings, which are looked at if there is none. Both
        // cases yield a vector of their own that lives as long as the loop. A connection is listed
        // from its side 0 alone, so that it doesn't appear a second time from the other side.
        for (const Connection* const link : surface->connection ? std::vector{surface->connection} : surface->gluings)
            if (link->sides[0] == surface)
                links.push_back(format("\"%s\" <===> \"%s\"", surface->displayName(), link->sides[1]->displayName()));
    }
    routine.trace("\nNo. of connections = %d\n%s", links.size(), joinLines(links));
}

} // namespace gtm
