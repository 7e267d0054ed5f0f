/*
 * Turns the record of a domain read from a results file into a mesh and answers questions about it
 * that take a search. make() takes over the record's lists, builds polyhedra face by face and has
 * the other shapes adopt their connectivity. The outer sides, the numbering and the loose vertices
 * are worked out when first asked for and kept; the first two are tied to the mesh's revision.
 * Numbers in the record count from 1 and those of the mesh from 0, so the change is made wherever
 * one becomes the other.
 */
#include "Corvane/src/store/DomainGeometry.h"

#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/ElementLists.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <tbb/parallel_sort.h>

#include <atomic>

namespace yol {

namespace {

// The local number of each node of an element, in the order in which its faces first name it.
class LocalNodes {
  public:
    // The position is taken before a new vertex is appended, so that it is right in both cases:
    // vertices 7, 3, 7, 9 give 0, 1, 0, 2. The search is linear, which suits the few nodes of one
    // element.
    int number(int vertex) {
        const auto position = std::find(vertices.begin(), vertices.end(), vertex) - vertices.begin();
        if (position == static_cast<long>(vertices.size()))
            vertices.push_back(vertex);
        return static_cast<int>(position);
    }
    std::vector<int> vertices;
};

// Looks up an index that comes from the file. Negative ones are tested before the cast, which
// would turn them into huge numbers.
template <class T>
const T& entry(const std::vector<T>& list, int index, const std::string& domain) {
    if (index < 0 || static_cast<size_t>(index) >= list.size())
        throw data::error(SystemMsg("Corrupt polyhedra in the mesh of domain '%1'.").arg(domain));
    return list[static_cast<size_t>(index)];
}

// Follows the record's chain of lists: an element names a run of face slots, a slot names a face
// record, and that names a run of vertex slots. Neighbouring elements can thus share a face
// record, each with its own flag for the direction.
std::unique_ptr<ShapeSet> makePolyhedra(const trovdi::DIElementSet& set, const std::string& domain) {
    auto shapes = std::make_unique<ShapeSet>(ShapeType::Polyhedron, static_cast<size_t>(set.count));
    LocalNodes nodes;
    std::vector<int> face;
    for (int i = 0; i < set.count; ++i) {
        const auto [faceCount, firstSlot] = entry(set.elementFaces, i, domain);
        WritableShape element = (*shapes)[static_cast<size_t>(i)];
        nodes.vertices.clear();
        element.setNumFaces(faceCount);
        for (int f = 0; f < faceCount; ++f) {
            const auto [count, firstVertex] =
                entry(set.faceRecords, entry(set.faceSlots, firstSlot + f, domain), domain);
            face.clear();
            for (int v = 0; v < count; ++v)
                face.push_back(nodes.number(entry(set.vertexSlots, firstVertex + v, domain) - 1));
            // Nodes 0 1 2 3 become 0 3 2 1. The local numbers are given before this, so they
            // follow the order in the file. An empty face has no first node to step past, hence
            // the test of count.
            if (entry(set.reversed, firstSlot + f, domain) && count > 1) // turned round its first node
                std::reverse(face.begin() + 1, face.end());
            element.setFace(f, face);
        }
        // The number of vertices is known only after the last face has been gone through.
        element.setNumVertices(static_cast<int>(nodes.vertices.size()));
        for (size_t v = 0; v < nodes.vertices.size(); ++v)
            element.setVertex(static_cast<int>(v), nodes.vertices[v]);
    }
    return shapes;
}

} // namespace

void DomainGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("DomainGeometry", std::make_unique<DomainGeometry>());
}

std::unique_ptr<Geometry> DomainGeometry::newGeometry() const {
    return std::make_unique<DomainGeometry>();
}

std::unique_ptr<DomainGeometry> DomainGeometry::make(trovdi::DIDomainGeometry&& record) {
    if (record.vertexDimension != 3 || record.coordinates.size() % 3 != 0)
        throw data::error(
            SystemMsg("Invalid vertex dimensionality in file (%1 instead of %2).").arg(record.vertexDimension).arg(3));

    auto mesh = std::make_unique<DomainGeometry>();
    mesh->setName(record.name);
    mesh->setDomain(record.name);
    mesh->getVertices().redefine(std::move(record.coordinates));
    const size_t vertexCount = mesh->getVertices().size();
    for (trovdi::DIElementSet& set : record.elementSets) {
        const auto type = static_cast<ShapeType>(set.shapeType);
        std::unique_ptr<ShapeSet> shapes;
        if (type == ShapeType::Polyhedron) {
            shapes = makePolyhedra(set, record.name);
            shapes->setSetNumber(set.number - 1);
            shapes->check(vertexCount, record.name);
        } else {
            shapes = std::make_unique<ShapeSet>(type, 0);
            shapes->setSetNumber(set.number - 1);
            shapes->adopt(std::move(set.connectivity), set.stride, 1, vertexCount, record.name);
        }
        // The name is made from the number counted from 0, the same that the shapes were given.
        mesh->insertElementSet(getElementSetName(set.number - 1), std::move(shapes));
    }
    mesh->setDIFaceSetVec(std::move(record.faceSets));
    mesh->initialiseBoundaryFlags();
    mesh->clearCache();
    return mesh;
}

// A master of another type makes the cast throw std::bad_cast.
const DomainGeometry& DomainGeometry::getOriginal() const {
    return getMasterGeom() ? dynamic_cast<const DomainGeometry&>(*getMasterGeom()) : *this;
}

// Each face takes three entries: number 2 reads data[6] to data[8], and the triple 1, 5, 3 means
// side 2 of element 4 in set 0.
DomainGeometry::ElementFace DomainGeometry::getFace(const trovdi::DIFaceSet& faces, size_t number) const {
    const int* const face = &faces.data[3 * number]; // element set, element and side, from 1
    const Shape element = getElement(face[0] - 1, face[1] - 1);
    const int side = face[2] - 1;
    return element && side >= 0 && side < element.getNumFaces() ? ElementFace{element, side} : ElementFace{};
}

// The optional tells a search that found nothing from one not yet made. The reference holds until
// the mesh's revision changes and getKept() drops the list.
const std::vector<DomainGeometry::ElementFace>& DomainGeometry::getOuterSides() const {
    auto& known = getKept<std::optional<std::vector<ElementFace>>>();
    return known ? *known : known.emplace(findOuterSides());
}

// Those that the results name, when these enclose the mesh: to find them takes longer.
std::vector<DomainGeometry::ElementFace> DomainGeometry::findOuterSides() const {
    // The area vectors of a closed surface add up to zero. What remains is compared with the sum
    // of the areas: at a total of 6 it must stay below 0.0006.
    constexpr double closed = 1e-4;
    constexpr size_t grain = 1 << 12;
    std::vector<ElementFace> faces;
    std::vector<WeightedSumD> areas; // of blocks of faces
    bool isComplete = true;
    for (const trovdi::DIFaceSet& set : getDIFaceSetVec()) {
        // One set of another kind rules the short way out, and the sets after it are then counted
        // as empty.
        isComplete &= set.kind == 0;
        const size_t first = faces.size(), firstBlock = areas.size(), count = isComplete ? size_t(set.count) : 0;
        faces.resize(first + count);
        // Rounded up: 10000 faces need three blocks of 4096.
        areas.resize(firstBlock + (count + grain - 1) / grain);
        parallelFor(count, grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const auto [element, side] = getFace(set, i);
                    element && FacePolygon(element, side, getVertices()).hasArea()) {
                    faces[first + i] = {element, side};
                    WeightedSumD own;
                    own.sum = TripletD(element.getAreaVectorForFace(side, getVertices()));
                    own.weight = own.sum.length();
                    // Each block has a sum of its own, so threads need no lock. This relies on a
                    // range not reaching beyond its block.
                    areas[firstBlock + begin / grain] += own;
                }
        });
    }
    // Faces that don't exist or have no area left their slots empty, since each slot's place was
    // fixed before the parallel loop.
    std::erase_if(faces, [](const ElementFace& face) { return !face.element; });
    WeightedSumD all;
    for (const WeightedSumD& area : areas)
        all += area;
    // Sorting by set, element and side brings the sides of an element together, as getOuterSides()
    // promises.
    const auto placeOf = [](const ElementFace& face) {
        return std::tuple(face.element.getSet()->getSetNumber(), face.element.getIndex(), face.side);
    };
    if (isComplete && !faces.empty() && all.sum.length() < closed * all.weight) {
        tbb::parallel_sort(faces, [&](const ElementFace& a, const ElementFace& b) { return placeOf(a) < placeOf(b); });
        return faces;
    }
    faces.clear();
    const std::vector<const ShapeSet*> sets = getElementSets();
    for (const auto& [set, element, side] : yol::findOuterFaces(listElements(sets), getVertices().size()))
        if (const Shape own = (*sets[set])[element]; FacePolygon(own, side, getVertices()).hasArea())
            faces.push_back({own, side});
    return faces;
}

// Built anew only when the revision has moved on since the last time.
const MeshNumbering& DomainGeometry::getNumbering() const {
    if (numbered_ != getRevision()) {
        numbering_ = MeshNumbering(*this);
        numbered_ = getRevision();
    }
    return numbering_;
}

const std::vector<size_t>& DomainGeometry::getLooseVertices() const {
    if (looseVertices_)
        return *looseVertices_;
    // Set before the search, so that a domain without elements also counts as done.
    std::vector<size_t>& loose = looseVertices_.emplace();
    if (getNumElements() == 0)
        return loose;
    std::vector<char> isUsed(getVertices().size());
    for (const ShapeSet* set : getElementSets())
        parallelFor(set->getNumVertexEntries(), 1 << 16, [&, nodes = set->vertices()](size_t begin, size_t end) {
            // Elements share vertices, so threads may mark the same one at once. Relaxed order is
            // enough, as they only write 1 and the flags are read after the loop. The flags are
            // char because those of a vector<bool> share bytes and can't be referred to one by
            // one.
            for (size_t i = begin; i < end; ++i)
                std::atomic_ref(isUsed[static_cast<size_t>(nodes[i])]).store(1, std::memory_order_relaxed);
        });
    for (size_t i = 0; i < isUsed.size(); ++i)
        if (!isUsed[i])
            loose.push_back(i);
    return loose;
}

// An unknown path gives a null object, which the cast passes on as null.
Geometry* DomainGeometry::getBoundaryGeometry(const std::string& boundary) const {
    auto* object = dynamic_cast<ResGeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(boundary));
    return object && object->getType() == "BOUNDARY" ? object->getGeometry(getName()) : nullptr;
}

} // namespace yol
