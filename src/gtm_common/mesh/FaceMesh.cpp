/*
 * Keeps the mesh of a surface as sets of element numbers and local face numbers, and derives the
 * rest from them on demand. faces() looks up the corners in the element mesh, layout() renumbers
 * them compactly, and points() and extent() build on that layout. The layout and the extent are
 * kept once computed, so code that changes the face sets has to drop both, as addFaceSet() and a
 * restoring exchange() do.
 */
#include "gtm_common/mesh/FaceMesh.h"

#include <bit>

namespace gtm {

void FaceSet::exchange(Attributes& attributes) {
    attributes("faceMesh", faceMesh);
    attributes("elementSet", elementSet);
    attributes("nfc", size);
    attributes("kelfc", kelfc);
    attributes("krffc", krffc);
}

FaceMesh::Layout::Layout(Array<Face> facesInElementMesh) : faces(std::move(facesInElementMesh)) {
    // A hash table of positions in the vertex list: its size follows the surface, not the volume behind it.
    // Neighbouring numbers stay neighbours in it.
    constexpr int empty = -1;
    // A face brings at most four new vertices, so with five slots for each there is always an
    // empty one, and the search below ends. Three faces get 16 slots for at most 12 vertices; no
    // faces get one slot.
    Array<int> table(std::bit_ceil(5 * faces.size() + 1), empty);
    const size_t mask = table.size() - 1;
    for (Face& face : faces)
        for (int& vertex : std::span(face).first(cornerCount(face))) {
            // The upper bits pick a group of eight slots and the lower three the slot in it, so
            // vertices 16 to 23 lie side by side.
            size_t slot = (((vertex >> 3) * 0x9E37'79B9'7F4A'7C15u >> 32) * 8 + (vertex & 7)) & mask;
            while (table[slot] != empty && vertices[table[slot]] != vertex)
                slot = (slot + 1) & mask;
            if (table[slot] == empty) {
                // The slot holds the position and not the vertex number, which is why the search
                // compares through the vertex list.
                table[slot] = static_cast<int>(vertices.size());
                vertices.push_back(vertex);
            }
            // Overwrites the corner in place; the fourth place of a triangle is outside the span
            // and stays noVertex.
            vertex = table[slot];
        }
}

// Entry i of both arrays describes one face, so they must be equally long; the size is taken from
// the elements alone. Without elements no set is made.
void FaceMesh::addFaceSet(ElementSet& set, Array<int> elements, Array<int> localFaces) {
    if (elements.empty())
        return;
    FaceSet& faces = *faceSets.emplace_back(&manager().create<FaceSet>());
    faces.faceMesh = this;
    faces.elementSet = &set;
    faces.size = static_cast<int>(elements.size());
    faces.kelfc = Blob::create(manager(), std::move(elements));
    faces.krffc = Blob::create(manager(), std::move(localFaces));
    // Both were derived from the face sets as they were before this one.
    layout_.reset();
    extent_.reset();
}

// Needs elementMesh to be set, and goes by its element sets, so the new sets come in that order
// whatever the order of the sources. Faces of an element set that isn't in this element mesh are
// left out, and a face that two sources share is taken twice.
void FaceMesh::addFacesOf(const std::vector<FaceMesh*>& sources) {
    for (ElementSet* const set : elementMesh->elementSets) {
        Array<int> elements, localFaces;
        for (const FaceMesh* const source : sources)
            for (const FaceSet* const faces : source->faceSets) {
                if (faces->elementSet != set)
                    continue;
                elements.insert(elements.end(), faces->elements().begin(), faces->elements().end());
                localFaces.insert(localFaces.end(), faces->localFaces().begin(), faces->localFaces().end());
            }
        addFaceSet(*set, std::move(elements), std::move(localFaces));
    }
}

void FaceMesh::remove() {
    for (FaceSet* const faces : faceSets) {
        // The blobs are reached through the face set, so they are released before it goes.
        faces->kelfc->release();
        faces->krffc->release();
        faces->destroy();
    }
    destroy();
}

int FaceMesh::size() const {
    int count = 0;
    for (const FaceSet* const faces : faceSets)
        count += faces->size;
    return count;
}

Array<Face> FaceMesh::faces() const {
    Array<Face> all;
    all.reserve(size());
    for (const FaceSet* const set : faceSets) {
        const std::span<const int> elements = set->elements(), localFaces = set->localFaces();
        for (size_t i = 0; i < elements.size(); ++i)
            all.push_back(set->elementSet->face(elements[i], localFaces[i]));
    }
    return all;
}

// The loop runs over all four places, so unsplit() also gets the noVertex of a triangle; it has to
// come back as it was, because the Layout constructor counts corners by it.
const FaceMesh::Layout& FaceMesh::layout() const {
    if (!layout_) {
        Array<Face> unsplit = faces();
        for (Face& face : unsplit)
            for (int& vertex : face)
                vertex = elementMesh->vertices->unsplit(vertex);
        layout_.emplace(std::move(unsplit));
    }
    return *layout_;
}

Array<Point> FaceMesh::points() const {
    return positionsOf(*elementMesh, layout().vertices, "m");
}

// The diagonal is that of the box along the axes around the points. A mesh without faces gives a
// centroid at zero and a diagonal of 0.
const FaceMesh::Extent& FaceMesh::extent() const {
    if (extent_)
        return *extent_;
    const Array<Point> all = points();
    Point sum{}, low = all.empty() ? sum : all[0], high = low;
    for (const Point& point : all) {
        sum = sum + point;
        for (int axis = 0; axis < 3; ++axis) {
            low[axis] = std::min(low[axis], point[axis]);
            high[axis] = std::max(high[axis], point[axis]);
        }
    }
    // At least 1, so that no points don't lead to a division by zero.
    return extent_.emplace(Extent{sum * (1.0 / std::max<size_t>(all.size(), 1)), length(high - low)});
}

void FaceMesh::exchange(Attributes& attributes) {
    attributes("region", region);
    attributes("elementMesh", elementMesh);
    attributes("faceSets", faceSets);
    // The face sets have just been replaced, so what was computed from the old ones no longer
    // holds.
    if (attributes.isRestoring()) {
        layout_.reset();
        extent_.reset();
    }
}

// Point i of the result belongs to vertices[i], and a vertex that is listed twice gets two points.
Array<Point> positionsOf(const ElementMesh& mesh, std::span<const int> vertices, const std::string& units) {
    const Vertices::Positions positions(*mesh.vertices, units);
    Array<Point> points(vertices.size());
    for (size_t i = 0; i < vertices.size(); ++i)
        points[i] = positions[vertices[i]];
    return points;
}

} // namespace gtm
