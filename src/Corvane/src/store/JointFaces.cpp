/*
 * Finds which element faces touch across the joints between meshes, and how much of each face
 * does. Faces on the same shared points are matched first, by sorting their keys; the rest are
 * compared by geometry, through samples and overlaps on a JointSurface of the neighbour. Both
 * kinds end up as contacts in one list per mesh, sorted by element and side, which getContacts
 * searches by bisection. Walls are left out in both steps. The second step asks the results of the
 * first, so these have to be complete and sorted before it starts.
 */
#include "Corvane/src/store/JointFaces.h"

#include "Corvane/src/store/ElementsAround.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

#include <numeric>

namespace yol {

namespace {

using Contact = JointFaces::Contact;
using ElementFace = DomainGeometry::ElementFace;
using FaceSets = std::map<std::string, std::set<int>>; // by domain

// Sorting by place() brings faces with the same key together, and within these the repeated
// entries of one face. `isWall` isn't part of the place, because such entries may differ in it.
struct Face {
    uint64_t key; // of the points that its corners share
    uint32_t mesh, element;
    int side;
    uint32_t node;
    float way;
    Triplet middle;
    bool isWall;
    auto place() const { return std::tuple(key, mesh, element, side); }
};

// From a face to the middle of the element behind it.
float findWay(const DomainGeometry& mesh, const ElementFace& face, const FacePolygon& polygon) {
    // Projected on the normal, so an oblique element counts with the height of its middle above
    // the face, not with the longer slanted way. A face that has no normal gives 0.
    const TripletD way = wayToCentre(face.element, mesh.getVertices(), polygon.centreOfArea());
    return float(std::abs(way.dot(polygon.normal().value_or(TripletD()))));
}
float findWay(const DomainGeometry& mesh, const ElementFace& face) {
    return findWay(mesh, face,
                   FacePolygon(face.element.getFace(face.side), face.element.getVertices(), mesh.getVertices().data()));
}

bool contains(const FaceSets& sets, const std::string& domain, int set) {
    const auto own = sets.find(domain);
    return own != sets.end() && own->second.contains(set);
}

// Those that the results list, among them all at which a mesh ends.
std::vector<Face> findFaces(const DomainGeometry& mesh, uint32_t number, const SharedNodes& shared,
                            const FaceSets& walls) {
    std::vector<Face> faces;
    // Without shared vertices no face here can get a key, so numbering the elements would be
    // wasted.
    if (shared.getVertices(number).empty())
        return faces;
    const NumberedElements elements(mesh);
    std::vector<int64_t> points;
    // Face sets are numbered from 1, so the last one is equal to their count.
    for (int set = 1; set <= int(mesh.getDIFaceSetVec().size()); ++set) {
        const bool isWall = contains(walls, mesh.getName(), set);
        forFaces(mesh, {set}, [&](const ElementFace& face, const std::vector<int>& nodes) {
            // One node without a group is enough to rule a face out, as its key has to cover all
            // corners. The return leaves this face alone, and forFaces goes on with the next.
            points.clear();
            for (const int node : nodes)
                if (points.push_back(shared.findGroup({number, uint32_t(node)})); points.back() < 0)
                    return;
            const uint32_t element = elements.numberOf(face.element);
            const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(),
                                      mesh.getVertices().data());
            faces.push_back({makeFaceKey(points), number, element, face.side, uint32_t(nodes[0]),
                             findWay(mesh, face, polygon), Triplet(polygon.centreOfArea()), isWall});
        });
    }
    return faces;
}

void addEqualFaces(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared, const FaceSets& walls,
                   std::vector<std::vector<Contact>>& contacts) {
    std::vector<std::vector<Face>> ofMeshes(meshes.size());
    // The grain has to stay 1: the lambda takes the start of its range as the mesh and ignores the
    // end, so longer ranges would leave meshes out. Each call writes to its own entry of
    // `ofMeshes`, which needs no lock.
    parallelFor(meshes.size(), 1,
                [&](size_t m, size_t) { ofMeshes[m] = findFaces(*meshes[m], uint32_t(m), shared, walls); });
    std::vector<Face> all;
    for (const std::vector<Face>& faces : ofMeshes)
        all.insert(all.end(), faces.begin(), faces.end());
    tbb::parallel_sort(all, [](const Face& a, const Face& b) { return a.place() < b.place(); });
    // The contact is stored with the mesh of `face` and covers it as one whole part that isn't
    // moved. The opposite direction needs a second call with the faces swapped.
    const auto add = [&](const Face& face, const Face& other) {
        contacts[face.mesh].push_back({face.element, face.side, other.mesh, other.element, other.side, face.way,
                                       other.way, face.node, other.node, 1, 0, face.middle});
    };
    std::vector<Face> here;
    for (size_t i = 0; i < all.size();) {
        here.clear(); // several parts of a boundary may list a face
        bool isWall = false;
        const uint64_t key = all[i].key;
        for (; i < all.size() && all[i].key == key; ++i) {
            // One entry that names the face a wall is enough, even if others for the same face
            // don't. So this is gathered before repeats are dropped.
            isWall |= all[i].isWall;
            if (here.empty() || here.back().place() != all[i].place())
                here.push_back(all[i]);
        }
        // A single face has no equal partner, and among three or more it is open which two belong
        // together. Neither gives contacts here; such faces go on to findOtherFaces, which
        // compares geometry.
        if (here.size() == 2 && !isWall) {
            add(here[0], here[1]);
            add(here[1], here[0]);
        }
    }
}

std::pair<uint32_t, int> faceOf(const Contact& contact) {
    return {contact.element, contact.side};
}

// Elements and sides, ascending.
std::vector<std::pair<uint32_t, int>> listFaces(const DomainGeometry& mesh, const std::vector<int>& faceSets) {
    std::vector<std::pair<uint32_t, int>> faces;
    const NumberedElements elements(mesh);
    forFaces(mesh, faceSets, [&](const ElementFace& face, const auto&) {
        faces.emplace_back(elements.numberOf(face.element), face.side);
    });
    // Callers look faces up by bisection, which needs this order.
    std::ranges::sort(faces);
    return faces;
}

// What lies beyond a part of a face.
struct Beyond {
    ElementFace face;
    double moved; // see Contact
    Triplet place;
    double part;
    double covered = part; // without the gaps that round joints have
};

// Where the faces of both sides don't match.
class FacesBeyond {
  public:
    FacesBeyond(const JointPassages& passages, uint32_t own, uint32_t other, const JointSurface& surface)
        : passages_(passages), own_(own), other_(other), surface_(surface) {}

    // Takes one sample halfway between the middle of the face and each corner, so a triangle has
    // three that stand for a third each. Samples with nothing beyond them are left out, which
    // keeps the sum of the parts below 1 where a face sticks out of the joint. Between stretched
    // sides the samples are the result themselves; otherwise they tell how far to move the
    // neighbour, and measure() replaces them by real overlaps.
    std::vector<Beyond> find(const FacePolygon& face, const Triplet& outwards) const {
        std::vector<Beyond> samples;
        for (size_t i = 0; i < face.size(); ++i) {
            const Triplet place((face.mean() + face[i]) * 0.5);
            if (const auto beyond = passages_.findBeyond(place, outwards, own_, other_, surface_))
                samples.push_back({beyond->place.face, beyond->moved, place, 1 / double(face.size())});
        }
        return passages_.areStretched(own_, other_) ? samples : measure(face, outwards, samples);
    }

  private:
    // As much of the face as the samples tell, in the parts that lie upon each face beyond it.
    std::vector<Beyond> measure(const FacePolygon& face, const Triplet& outwards,
                                const std::vector<Beyond>& samples) const {
        std::vector<Beyond> parts;
        double whole = 0;
        // Several samples often hit the same copy of the neighbour. Its overlaps are taken once
        // per distance, else their areas would count repeatedly.
        std::set<double> moves;
        for (const Beyond& sample : samples)
            if (moves.insert(sample.moved).second)
                for (const Beyond& part : findOverlaps(face, outwards, sample.moved)) {
                    parts.push_back(part);
                    whole += part.part;
                }
        // The parts are scaled to add up to the share of samples that hit, while `covered` keeps
        // the measured area as a part of the face. With four hits out of four on a face of area 4
        // and overlaps of 1 and 2, the parts become 1/3 and 2/3, but `covered` 0.25 and 0.5. Up to
        // here `part` is an area, so `covered` has to be set before it is overwritten.
        for (Beyond& part : parts) {
            part.covered = part.part / face.areaVector().length();
            part.part *= double(samples.size()) / double(face.size()) / whole;
        }
        return parts;
    }

    std::vector<Beyond> findOverlaps(const FacePolygon& face, const Triplet& outwards, double moved) const {
        // The surface holds the neighbour where its mesh lies, so the face is moved back to it
        // instead of the surface to the face. The middle of an overlap then takes the opposite
        // way, and is returned where the own face lies.
        const GeomTransformer move = moved == 0 ? GeomTransformer() : passages_.getMove(other_, float(moved));
        const FacePolygon there(face.size(), [&](size_t i) { return move.reverseVertex(Triplet(face[i])); });
        std::vector<Beyond> parts;
        for (const JointSurface::Overlap& overlap : surface_.findOverlaps(there, outwards))
            parts.push_back({overlap.face, moved, move.transformVertex(Triplet(overlap.middle)), overlap.area});
        return parts;
    }

    const JointPassages& passages_;
    const uint32_t own_, other_;
    const JointSurface& surface_;
};

// Returns the number of the vertex in its mesh, not that of the corner within the element.
uint32_t findNearestCorner(const ElementFace& face, const TripletYOLVector& vertices, const Triplet& place) {
    const auto distance = [&](LocalNode corner) {
        return (vertices[size_t(face.element.getVertex(corner))] - place).length();
    };
    return uint32_t(face.element.getVertex(*std::ranges::min_element(face.element.getFace(face.side), {}, distance)));
}

std::vector<std::vector<Contact>> findOtherFaces(const std::vector<const DomainGeometry*>& meshes,
                                                 const SharedNodes& shared, const FaceSets& walls,
                                                 const trovdi::DIJoints& joints, const JointFaces& equalOnes) {
    std::map<std::pair<std::string, std::string>, std::vector<int>> setsBetween; // without walls
    for (const trovdi::DIJoints::Side& side : joints.sides)
        if (!contains(walls, side.domain, side.faceSet))
            setsBetween[{side.domain, side.otherDomain}].push_back(side.faceSet);
    // Filled at the first question about a mesh, without a lock: isWall may be called from the
    // plain loops below, but not from within parallelFor. A mesh without walls keeps an empty
    // list, so it isn't looked up again.
    std::map<uint32_t, std::vector<std::pair<uint32_t, int>>> wallFaces; // which a joint may list too
    const auto isWall = [&](uint32_t mesh, uint32_t element, int side) {
        const auto [faces, isNew] = wallFaces.try_emplace(mesh);
        if (const auto sets = walls.find(meshes[mesh]->getName()); isNew && sets != walls.end())
            faces->second = listFaces(*meshes[mesh], {sets->second.begin(), sets->second.end()});
        return std::ranges::binary_search(faces->second, std::pair(element, side));
    };
    const JointPassages& passages = equalOnes.getPassages();
    std::vector<std::vector<Contact>> found(meshes.size());
    // Contacts are added for `own` alone, so those of the opposite direction come from a pair of
    // their own in getJoined().
    for (const auto& [own, other] : shared.getJoined()) { // copies may touch where these don't
        const DomainGeometry &mesh = *meshes[own], &neighbour = *meshes[other];
        const auto here = setsBetween.find({mesh.getName(), neighbour.getName()}),
                   there = setsBetween.find({neighbour.getName(), mesh.getName()});
        if (here == setsBetween.end() || there == setsBetween.end())
            continue;
        const NumberedElements elements(mesh), others(neighbour);
        std::vector<ElementFace> faces; // most joints match, and leave none
        forFaces(mesh, here->second, [&](const ElementFace& face, const auto&) {
            const uint32_t element = elements.numberOf(face.element);
            // Faces with an equal partner are done. The wall test is still needed, since `here`
            // leaves out the sets that are walls, while a face of another set may also be listed
            // in one of them.
            if (equalOnes.getContacts(own, element, face.side).empty() && !isWall(own, element, face.side))
                faces.push_back(face);
        });
        if (faces.empty())
            continue;
        // Building the surface is put off until some face needs it, and it is then shared by all
        // threads, which read it through a const reference.
        const JointSurface surface(neighbour, there->second);
        const FacesBeyond facesBeyond(passages, own, other, surface);
        std::vector<std::vector<Beyond>> parts(faces.size());
        parallelFor(faces.size(), 1 << 8, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                // Within one mesh the surface contains the very faces that are compared. Their
                // direction lets JointSurface::find pass over those that look the same way, first
                // of all the face itself. Between two meshes the zero vector switches this off, as
                // its product with any area is 0.
                const auto& [element, side] = faces[i];
                parts[i] = facesBeyond.find(
                    FacePolygon(element.getFace(side), element.getVertices(), mesh.getVertices().data()),
                    own == other ? JointSurface::getArea(mesh, faces[i]) : Triplet());
            }
        });
        for (size_t i = 0; i < faces.size(); ++i) {
            const float way = findWay(mesh, faces[i]);
            for (const Beyond& beyond : parts[i]) {
                const uint32_t otherElement = others.numberOf(beyond.face.element);
                // The samples can meet a wall of the neighbour if its face is listed in another
                // set of the joint too. That part is dropped, and with it what it would have
                // covered.
                if (isWall(other, otherElement, beyond.face.side))
                    continue;
                const float moved = float(beyond.moved);
                // The place is where the own face lies, but the corners of the neighbour are
                // compared where its mesh has them, so the move is undone first.
                const Triplet otherPlace =
                    moved == 0 ? beyond.place : passages.getMove(other, moved).reverseVertex(beyond.place);
                found[own].push_back({elements.numberOf(faces[i].element), faces[i].side, other, otherElement,
                                      beyond.face.side, way, findWay(neighbour, beyond.face),
                                      findNearestCorner(faces[i], mesh.getVertices(), beyond.place),
                                      findNearestCorner(beyond.face, neighbour.getVertices(), otherPlace),
                                      float(beyond.part), moved, beyond.place, float(beyond.covered)});
            }
        }
    }
    return found;
}

// Of each face, from what its contacts cover.
void addUpCovered(std::vector<Contact>& contacts) {
    // Works on runs of contacts with the same face, so they have to be sorted by faceOf.
    // Afterwards all contacts of a face hold the same sum: parts of 0.25 and 0.5 both become 0.75.
    // Calling it twice would add up the sums.
    for (auto first = contacts.begin(); first != contacts.end();) {
        const auto end =
            std::find_if(first, contacts.end(), [&](const Contact& other) { return faceOf(other) != faceOf(*first); });
        const float covered =
            std::accumulate(first, end, 0.f, [](float sum, const Contact& contact) { return sum + contact.covered; });
        for (; first != end; ++first)
            first->covered = covered;
    }
}

} // namespace

std::shared_ptr<const JointFaces> JointFaces::find(const std::vector<const DomainGeometry*>& meshes,
                                                   const std::shared_ptr<const SharedNodes>& shared,
                                                   const TROVDIImp& results) {
    struct Known {
        // A weak pointer, so that this list doesn't keep the shared nodes alive. Once they are
        // gone the entry expires and is erased at the next call, and a new object at the same
        // address can't be taken for the old one.
        std::weak_ptr<const SharedNodes> shared; // others, once a mesh is another
        std::shared_ptr<const JointFaces> faces;
    };
    auto& known = getKept<std::vector<Known>>(meshes); // for several kinds of variables
    std::erase_if(known, [](const Known& each) { return each.shared.expired(); });
    for (const Known& each : known)
        if (each.shared.lock() == shared)
            return each.faces;

    // The joints are read from the results when no entry fits; a known one is returned by its
    // shared nodes alone.
    const trovdi::DIJoints joints = results.getJoints();
    FaceSets walls;
    for (const auto& [domain, faceSet] : joints.walls)
        walls[domain].insert(faceSet);
    auto made = std::make_shared<JointFaces>();
    made->ofMeshes_.resize(meshes.size());
    // findOtherFaces gets the half-finished object and reads its passages, so they are set before
    // that call.
    made->passages_ = shared->getPassages();
    addEqualFaces(meshes, *shared, walls, made->ofMeshes_);
    // getContacts bisects these lists, and findOtherFaces calls it to skip the faces that are
    // already matched.
    for (std::vector<Contact>& contacts : made->ofMeshes_)
        std::ranges::sort(contacts, {}, faceOf);
    const std::vector<std::vector<Contact>> others = findOtherFaces(meshes, *shared, walls, joints, *made);
    for (size_t m = 0; m < meshes.size(); ++m) {
        std::vector<Contact>& contacts = made->ofMeshes_[m];
        contacts.insert(contacts.end(), others[m].begin(), others[m].end());
        // Appending has broken the order. It has to be restored for addUpCovered, which expects
        // the contacts of a face side by side, and for later calls of getContacts.
        std::ranges::sort(contacts, {}, faceOf);
        addUpCovered(contacts);
    }
    known.push_back({shared, made});
    return made;
}

// The result has one entry per vertex of the mesh, 1 at the corners of the faces on its own side
// of the contacts and 0 elsewhere. The contacts have to be those of this very mesh, as their
// element numbers are looked up in it.
std::vector<char> JointFaces::markNodes(const DomainGeometry& mesh, std::span<const Contact> contacts) {
    std::vector<char> nodes(mesh.getVertices().size());
    const NumberedElements elements(mesh);
    for (const Contact& contact : contacts) {
        const Shape element = elements[contact.element];
        for (const LocalNode node : element.getFace(contact.side))
            nodes[size_t(element.getVertex(node))] = 1;
    }
    return nodes;
}

// Gives an empty span for a face without contacts. The span points into this object's own list, so
// it mustn't outlive the object.
std::span<const Contact> JointFaces::getContacts(size_t mesh, uint32_t element, int side) const {
    const auto found = std::ranges::equal_range(ofMeshes_[mesh], std::pair(element, side), {}, faceOf);
    return {found.begin(), found.end()};
}

// Tells whether the face or the one beyond it sticks out of the joint. A small face may be covered
// completely by a large one that is itself covered by half: the first test passes it, the second
// finds the edge. `covered` is the same in all contacts of a face, so the first one beyond is
// enough.
bool JointFaces::isAtEdge(const Contact& contact) const {
    constexpr float whole = 0.95f; // round faces with other corners have gaps
    if (contact.covered < whole)
        return true;
    const std::span<const Contact> beyond = getContacts(contact.otherMesh, contact.otherElement, contact.otherSide);
    return !beyond.empty() && beyond.front().covered < whole;
}

} // namespace yol
