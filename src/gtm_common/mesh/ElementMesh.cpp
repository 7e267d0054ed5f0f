/*
 * Manages the element sets of a volume and separates its elements along cut faces that run through
 * it. For each vertex on a cut, the elements around it are grouped by the uncut faces they share
 * there; one group keeps the vertex and each other group gets a copy, appended to the mesh's
 * vertices. Element sets whose corners change get a new blob at the very end, so the grouping
 * works on the old numbers throughout.
 */
#include "gtm_common/mesh/ElementMesh.h"

#include "gtm_common/mesh/FaceMesh.h"
#include "gtm_common/support/Debug.h"

#include <numeric>

namespace gtm {

namespace {

// An element at one of the vertices that may be split.
struct Parent {
    int vertex;
    int set;
    int element;
};

// The constructor collects the elements around the vertices on the cuts, and split() does the
// work. It is for one use, as split() moves its results out.
class VertexSplitter {
  public:
    VertexSplitter(ElementMesh& mesh, const std::vector<FaceMesh*>& cuts)
        : mesh_(mesh), sets_(mesh.elementSets), cutFaces_(sets_.size()), changed_(sets_.size()) {
        Array<char> isCandidate(mesh.vertices->size(), false);
        for (const FaceMesh* const cut : cuts) {
            for (const int vertex : cut->layout().vertices)
                isCandidate[vertex] = true;
            for (const FaceSet* const faces : cut->faceSets)
                markCut(*faces);
        }
        for (int set = 0; set < std::ssize(sets_); ++set) {
            const std::span<const int> vertices = sets_[set]->vertices();
            const int perElement = sets_[set]->topology().vertexCount();
            // The vertices of a set are stored element by element: with 4 to an element, position
            // 9 belongs to element 2.
            for (size_t i = 0; i < vertices.size(); ++i)
                if (isCandidate[vertices[i]])
                    parents_.push_back({vertices[i], set, static_cast<int>(i / perElement)});
        }
        std::ranges::reverse(parents_); // the last element keeps the vertex
        // Brings the parents of each vertex together. The sort must be stable to keep the reversed
        // order within a vertex, so that its last element comes first and lands in group 0.
        std::ranges::stable_sort(parents_, {}, &Parent::vertex);
    }

    void split() {
        for (auto first = parents_.begin(); first != parents_.end();) {
            const auto end =
                std::find_if(first, parents_.end(), [&](const Parent& p) { return p.vertex != first->vertex; });
            splitVertex({first, end});
            first = end;
        }
        for (size_t set = 0; set < sets_.size(); ++set) {
            if (changed_[set].empty())
                continue;
            // Must wait until all vertices are done, because face() and vertices() read the old
            // blob until then.
            sets_[set]->kvxel->release();
            sets_[set]->kvxel = Blob::create(mesh_.manager(), std::move(changed_[set]));
        }
    }

  private:
    // Sets bit f of an element's byte for its local face f, so cut faces 0 and 2 give 5. The face
    // set must lie on an element set of this mesh. resize() keeps the bits that an earlier cut has
    // set; a set without cuts keeps an empty array.
    void markCut(const FaceSet& faces) {
        Array<uint8_t>& bits = cutFaces_[std::ranges::find(sets_, faces.elementSet) - sets_.begin()];
        bits.resize(faces.elementSet->size, 0);
        for (int face = 0; face < faces.size; ++face)
            bits[faces.elements()[face]] |= 1 << faces.localFaces()[face];
    }

    size_t firstCorner(const Parent& parent) const {
        // Widened before multiplying, as the product could overflow an int in a large mesh.
        return static_cast<size_t>(parent.element) * sets_[parent.set]->topology().vertexCount();
    }

    // For each parent the first one with which it hangs together through faces at the vertex that aren't cut.
    std::vector<size_t> groupElements(std::span<const Parent> parents) const {
        std::vector<size_t> groups(parents.size());
        std::iota(groups.begin(), groups.end(), 0);
        // Follows the links to the root of a group and shortens the path on the way.
        const auto root = [&](size_t i) {
            while (groups[i] != i)
                i = groups[i] = groups[groups[i]];
            return i;
        };
        std::map<Face, size_t> owners;
        for (size_t i = 0; i < parents.size(); ++i) {
            const Parent& parent = parents[i];
            const ElementTopology& type = sets_[parent.set]->topology();
            const int cut = cutFaces_[parent.set].empty() ? 0 : cutFaces_[parent.set][parent.element];
            for (int face = 0; face < type.faceCount(); ++face) {
                Face key = sets_[parent.set]->face(parent.element, face);
                // Elements that touch just in an edge or a point at the vertex aren't joined by
                // that, nor are those on either side of a cut face.
                if ((cut >> face & 1) || !std::ranges::count(key, parent.vertex))
                    continue;
                // Two neighbours list the corners of their common face in different orders;
                // sorted, they give the same key.
                std::ranges::sort(key);
                // The first parent with a face becomes its owner, and a second one is joined to
                // it. A new face returns i itself, which changes nothing.
                const size_t other = root(owners.emplace(key, i).first->second), own = root(i);
                // The lower number becomes the root, so a group is named by its first parent. If
                // parent 2 shares a face with 1 and then one with 0, the links go from 2 to 1 and
                // from 1 to 0, and all three end in group 0.
                groups[std::max(own, other)] = std::min(own, other);
            }
        }
        for (size_t i = 0; i < parents.size(); ++i)
            groups[i] = root(i);
        return groups;
    }

    // Group 0 keeps the vertex. With groups 0, 1, 0, 1 and 100 vertices in the mesh, parent 1
    // creates vertex 100, and parents 1 and 3 use it instead.
    void splitVertex(std::span<const Parent> parents) {
        const std::vector<size_t> groups = groupElements(parents);
        const int vertex = parents[0].vertex;
        std::vector<int> copies(parents.size());
        for (size_t i = 0; i < parents.size(); ++i) {
            if (groups[i] == 0)
                continue;
            // The first parent of a group comes before its others, so the copy exists by the time
            // they look it up.
            if (groups[i] == i) {
                copies[i] = mesh_.vertices->size();
                mesh_.vertices->splitVertices.push_back(vertex);
            }
            const ElementSet& set = *sets_[parents[i].set];
            Array<int>& vertices = changed_[parents[i].set];
            // Copied on the first change to the set; later vertices add their changes to the same
            // copy.
            if (vertices.empty())
                vertices.assign(set.vertices().begin(), set.vertices().end());
            int* const corners = &vertices[firstCorner(parents[i])];
            // Confined to the corners of this element, since its neighbours may belong to another
            // group.
            std::replace(corners, corners + set.topology().vertexCount(), vertex, copies[groups[i]]);
        }
    }

    ElementMesh& mesh_;
    const std::vector<ElementSet*>& sets_;
    std::vector<Array<uint8_t>> cutFaces_; // by set and element: a bit for each face
    std::vector<Array<int>> changed_;      // by set: its new vertices, if any differ
    Array<Parent> parents_;
};

} // namespace

Face ElementSet::face(int element, int localFace) const {
    const ElementTopology& shape = topology();
    const int* const corners = &vertices()[static_cast<size_t>(element) * shape.vertexCount()];
    Face face = shape.faces[localFace];
    // Turns the corner numbers within the element into vertices of the mesh. Entries beyond the
    // corner count stay as they are in the table of shapes.
    for (int& corner : std::span(face).first(cornerCount(face)))
        corner = corners[corner];
    return face;
}

void ElementSet::exchange(Attributes& attributes) {
    attributes("elementMesh", elementMesh);
    attributes("type", type);
    attributes("nel", size);
    attributes("kvxel", kvxel);
}

ElementSet& ElementMesh::addElementSet(int type, Array<int> elementVertices) {
    ElementSet& set = *elementSets.emplace_back(&manager().create<ElementSet>());
    set.elementMesh = this;
    set.type = type;
    // Needs the type, which decides the topology, and must come before the vertices are moved into
    // the blob.
    set.size = static_cast<int>(elementVertices.size() / set.topology().vertexCount());
    set.kvxel = Blob::create(manager(), std::move(elementVertices));
    return set;
}

// Sorts a copy by type, then by size. The order of elementSets itself stays, since other code
// finds sets by their position in it.
std::vector<ElementSet*> ElementMesh::orderedElementSets() const {
    std::vector<ElementSet*> sets = elementSets;
    std::ranges::stable_sort(sets, {}, [](const ElementSet* set) { return std::pair(set->type, set->size); });
    return sets;
}

void ElementMesh::splitSharedVertices(const std::vector<FaceMesh*>& cuts) {
    const Routine routine("ElementMesh_splitSharedVerticesOnFaces",
                          "Split any any shared vertices on a collection of face meshes.");
    if (!cuts.empty())
        VertexSplitter(*this, cuts).split();
    routine.trace("No. of split vertices = %d\n", vertices->splitVertices.size());
}

void ElementMesh::exchange(Attributes& attributes) {
    attributes("elementSets", elementSets);
    attributes("vertices", vertices);
    attributes("region", region);
}

} // namespace gtm
