/*
 * Finds which faces lie upon each other where meshes touch, and answers questions about them.
 * JointFaces::find first pairs faces whose corners share the same points, then searches the
 * neighbour's surface for the joint faces still without a partner, and keeps the result for the
 * next caller. The second step reads the half-made object of the first, so their order is fixed.
 * All later lookups are binary searches, so the contacts of each mesh have to stay sorted by
 * element and side.
 */
#include "Corvane/src/sides/JointFaces.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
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

// `beyond` points into the face lists of other meshes, or of the same one, so these lists must not
// grow, shrink or be sorted again once `pair` has run.
struct Face {
    uint32_t mesh, element;
    int side;
    uint32_t node;
    float way;
    Triplet middle;
    bool isWall;
    uint64_t key;                 // of the points that its corners share
    const Face* beyond = nullptr; // the only other one with these points
    auto place() const { return std::pair(element, side); }
};

// From a face to the middle of the element behind it.
float findWay(const DomainGeometry& mesh, const ElementFace& face, const FacePolygon& polygon) {
    // Only the part along the normal counts: a centre 3 along it and 4 sideways gives 3. A face
    // without a normal gives 0.
    const TripletD way = wayToCentre(face.element, mesh.getVertices(), polygon.centreOfArea());
    return float(std::abs(way.dot(polygon.normal().value_or(TripletD()))));
}
float findWay(const DomainGeometry& mesh, const ElementFace& face) {
    return findWay(mesh, face, {face.element, face.side, mesh.getVertices()});
}

bool contains(const FaceSets& sets, const std::string& domain, int set) {
    const auto own = sets.find(domain);
    return own != sets.end() && own->second.contains(set);
}

// Those that the results list, among them all at which a mesh ends, in the order of their elements and sides.
std::vector<Face> findFaces(const DomainGeometry& mesh, uint32_t number, const SharedNodes& shared,
                            const FaceSets& walls) {
    std::vector<Face> faces;
    // A mesh that shares no vertices can't have equal faces, so it needn't be walked through.
    if (shared.getVertices(number).empty())
        return faces;
    const NumberedElements elements(mesh);
    std::vector<int64_t> points;
    for (int set = 1; set <= int(mesh.getDIFaceSetVec().size()); ++set) {
        const bool isWall = contains(walls, mesh.getName(), set);
        forFaces(mesh, {set}, [&](const ElementFace& face, const std::vector<int>& nodes) {
            points.clear();
            // One corner that no other vertex shares is enough to drop the face. The `return`
            // leaves only this callback, and the next face follows.
            for (const int node : nodes)
                if (points.push_back(shared.findGroup({number, uint32_t(node)})); points.back() < 0)
                    return;
            const FacePolygon polygon(face.element, face.side, mesh.getVertices());
            if (!polygon.hasArea())
                return;
            faces.push_back({number, elements.numberOf(face.element), face.side, uint32_t(nodes[0]),
                             findWay(mesh, face, polygon), Triplet(polygon.centreOfArea()), isWall,
                             makeFaceKey(points)});
        });
    }
    // Sorting puts repeated listings side by side, to be merged into one that is a wall if any of
    // them was. Left in, the copies would have the same key, and `pair` would match a face with
    // itself or see too many faces on one key.
    std::ranges::sort(faces, {}, &Face::place);
    size_t count = 0; // several parts of a boundary may list a face
    for (const Face& face : faces)
        if (count > 0 && faces[count - 1].place() == face.place())
            faces[count - 1].isWall |= face.isWall;
        else
            faces[count++] = face;
    faces.erase(faces.begin() + ptrdiff_t(count), faces.end());
    return faces;
}

// Finds for each face the one that lies upon it, if they are of this kind.
void pair(std::vector<std::vector<Face>>& ofMeshes, JointFaces::Kind kind) {
    // Where each mesh begins in the common list: sizes 3, 0 and 2 give 0, 3, 3 and 5, the last
    // being the total. Thus each mesh fills a range of its own, without locks.
    std::vector<size_t> firsts{0};
    for (const std::vector<Face>& faces : ofMeshes)
        firsts.push_back(firsts.back() + faces.size());
    std::vector<std::pair<uint64_t, Face*>> all(firsts.back()); // by their keys
    parallelFor(ofMeshes.size(), 1, [&](size_t mesh, size_t) {
        std::ranges::transform(ofMeshes[mesh], all.begin() + ptrdiff_t(firsts[mesh]),
                               [](Face& face) { return std::pair(face.key, &face); });
    });
    tbb::parallel_sort(all, [](const auto& a, const auto& b) { return a.first < b.first; });
    // Beyond the end of the list nothing is equal, so callers may look ahead without checks of
    // their own.
    const auto areEqual = [&](size_t i, size_t next) { return next < all.size() && all[i].first == all[next].first; };
    parallelFor(all.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // Goes on only at the first of exactly two equal keys. With 5, 7, 7, 9, 9, 9 that is
            // just the first 7: the 5 is alone and the 9 occurs three times. As only the first of
            // a run writes, two threads never touch the same pair, even where their ranges meet.
            if ((i > 0 && areEqual(i - 1, i)) || !areEqual(i, i + 1) || areEqual(i, i + 2))
                continue;
            Face &face = *all[i].second, &other = *all[i + 1].second;
            // One wall among the two makes the whole pair a wall.
            if ((face.isWall || other.isWall) != (kind == JointFaces::Kind::wall))
                continue;
            face.beyond = &other;
            other.beyond = &face;
        }
    });
}

// In the order of their elements and sides.
std::vector<std::vector<Contact>> findEqualFaces(const std::vector<const DomainGeometry*>& meshes,
                                                 const SharedNodes& shared, const FaceSets& walls,
                                                 JointFaces::Kind kind) {
    std::vector<std::vector<Face>> ofMeshes(meshes.size());
    parallelFor(meshes.size(), 1,
                [&](size_t m, size_t) { ofMeshes[m] = findFaces(*meshes[m], uint32_t(m), shared, walls); });
    // Needs the faces of all meshes, so it can't be part of the loop before it.
    pair(ofMeshes, kind);
    std::vector<std::vector<Contact>> contacts(meshes.size());
    parallelFor(meshes.size(), 1, [&](size_t m, size_t) {
        contacts[m].reserve(size_t(std::ranges::count_if(ofMeshes[m], &Face::beyond)));
        // The faces are sorted already, and each gives one contact at most, so the contacts come
        // out in order, too.
        for (const Face& face : ofMeshes[m])
            if (const Face* const other = face.beyond)
                contacts[m].push_back({face.element, face.side, other->mesh, other->element, other->side, face.way,
                                       other->way, face.node, other->node, 1, 0, face.middle});
    });
    return contacts;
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
    std::ranges::sort(faces);
    return faces;
}

// What lies beyond a part of a face.
struct Beyond {
    ElementFace face;
    double moved; // see Contact
    Triplet place;
    // For a time this is the area of an overlap, as `findOverlaps` leaves it; `measure` then turns
    // it into a share of the face.
    double part;
    double covered = part; // without the gaps that round joints have
};

// Where the faces of both sides don't match.
class FacesBeyond {
  public:
    FacesBeyond(const JointPassages& passages, uint32_t own, uint32_t other, const JointSurface& surface)
        : passages_(passages), own_(own), other_(other), surface_(surface) {}

    // Looks halfway between the middle and each corner, so a face with four corners has four
    // samples of 0.25 each; those that meet nothing are left out. In a stretched joint the shift
    // depends on the point, so no single move fits the whole face, and the samples themselves are
    // the answer.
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
        // Samples that meet the same copy have the same move. Each move is measured once, or its
        // overlaps would be counted again for every such sample.
        std::set<double> moves;
        for (const Beyond& sample : samples)
            if (moves.insert(sample.moved).second)
                for (const Beyond& part : findOverlaps(face, outwards, sample.moved)) {
                    parts.push_back(part);
                    whole += part.part;
                }
        // `covered` has to be set first, while `part` is still an area. For a face of area 4 where
        // all samples hit, overlaps of 1 and 2 get 0.25 and 0.5 as `covered`, but 1/3 and 2/3 as
        // `part`: the parts add up to the share of samples that hit, whatever gaps there are.
        for (Beyond& part : parts) {
            part.covered = part.part / face.areaVector().length();
            part.part *= double(samples.size()) / double(face.size()) / whole;
        }
        return parts;
    }

    std::vector<Beyond> findOverlaps(const FacePolygon& face, const Triplet& outwards, double moved) const {
        // The neighbour stays where it is: the face is moved back to it instead, and the middles
        // of the overlaps are then moved forth again to where the face really lies.
        const GeomTransformer move = moved == 0 ? GeomTransformer() : passages_.getMove(other_, float(moved));
        const FacePolygon there(face.size(), [&](size_t i) { return move.reverseVertex(Triplet(face[i])); });
        std::vector<Beyond> parts;
        for (const JointSurface::Overlap& overlap : surface_.findOverlaps(there, outwards))
            parts.push_back({overlap.face, moved, move.transformVertex(Triplet(overlap.middle)), overlap.area});
        return parts;
    }

    // Only references are held, so the passages and the surface must outlive this object.
    const JointPassages& passages_;
    const uint32_t own_, other_;
    const JointSurface& surface_;
};

// `place` must be given where this mesh itself lies, not where a copy of it does. The result is a
// node of the mesh, not a number within the element.
uint32_t findNearestCorner(const ElementFace& face, const TripletYOLVector& vertices, const Triplet& place) {
    const auto distance = [&](LocalNode corner) {
        return (vertices[size_t(face.element.getVertex(corner))] - place).length();
    };
    return uint32_t(face.element.getVertex(*std::ranges::min_element(face.element.getFace(face.side), {}, distance)));
}

// What a side of a joint has without an equal face on the other one.
struct OpenSide {
    uint32_t own, other;
    std::vector<int> faceSets, otherFaceSets;
    std::vector<ElementFace> faces;
};

std::vector<OpenSide> findOpenSides(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                                    const FaceSets& walls, const JointFaces& equalOnes, JointFaces::Kind kind) {
    std::map<std::pair<std::string, std::string>, std::vector<int>> setsBetween;
    // For open joints the sets that are walls drop out here. For walls all sets stay, and
    // `findOtherFaces` sorts out their faces one by one.
    for (const trovdi::DIJoints::Side& side : equalOnes.getPassages().getSides())
        if (kind == JointFaces::Kind::wall || !contains(walls, side.domain, side.faceSet))
            setsBetween[{side.domain, side.otherDomain}].push_back(side.faceSet);
    std::vector<OpenSide> sides;
    for (const auto& [own, other] : shared.getJoined()) { // copies may touch where these don't
        const std::string &name = meshes[own]->getName(), &otherName = meshes[other]->getName();
        const auto here = setsBetween.find({name, otherName}), there = setsBetween.find({otherName, name});
        if (here != setsBetween.end() && there != setsBetween.end())
            sides.push_back({own, other, here->second, there->second, {}});
    }
    // Each call fills the list of one side only, and `equalOnes` is just read. Faces without an
    // area are left out, as nothing can lie upon a part of them.
    parallelFor(sides.size(), 1, [&](size_t i, size_t) {
        OpenSide& side = sides[i];
        const NumberedElements elements(*meshes[side.own]);
        forFaces(*meshes[side.own], side.faceSets, [&](const ElementFace& face, const auto&) {
            if (equalOnes.getContacts(side.own, elements.numberOf(face.element), face.side).empty() &&
                FacePolygon(face.element, face.side, meshes[side.own]->getVertices()).hasArea())
                side.faces.push_back(face);
        });
    });
    std::erase_if(sides, [](const OpenSide& side) { return side.faces.empty(); }); // as in most joints
    return sides;
}

std::vector<std::vector<Contact>> findOtherFaces(const std::vector<const DomainGeometry*>& meshes,
                                                 const SharedNodes& shared, const FaceSets& walls,
                                                 const JointFaces& equalOnes, JointFaces::Kind kind) {
    const bool areWallsWanted = kind == JointFaces::Kind::wall;
    // Filled for a mesh when it is first asked for; one without walls keeps an empty list. The map
    // changes during the lookup, so `isWall` must not be called from the parallel loop below.
    std::map<uint32_t, std::vector<std::pair<uint32_t, int>>> wallFaces; // which a joint may list too
    const auto isWall = [&](uint32_t mesh, uint32_t element, int side) {
        const auto [faces, isNew] = wallFaces.try_emplace(mesh);
        if (const auto sets = walls.find(meshes[mesh]->getName()); isNew && sets != walls.end())
            faces->second = listFaces(*meshes[mesh], {sets->second.begin(), sets->second.end()});
        return std::ranges::binary_search(faces->second, std::pair(element, side));
    };
    const JointPassages& passages = equalOnes.getPassages();
    std::vector<std::vector<Contact>> found(meshes.size());
    for (auto& [own, other, faceSets, otherFaceSets, faces] : findOpenSides(meshes, shared, walls, equalOnes, kind)) {
        const DomainGeometry &mesh = *meshes[own], &neighbour = *meshes[other];
        const NumberedElements elements(mesh), others(neighbour);
        std::erase_if(faces, [&](const ElementFace& face) {
            return isWall(own, elements.numberOf(face.element), face.side) != areWallsWanted;
        });
        if (faces.empty())
            continue;
        const JointSurface surface(neighbour, otherFaceSets);
        const FacesBeyond facesBeyond(passages, own, other, surface);
        std::vector<std::vector<Beyond>> parts(faces.size());
        parallelFor(faces.size(), 1 << 8, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                // In a joint of a mesh with itself both lists of face sets are the same, so the
                // surface contains this very face as well. That's why its direction is passed on
                // there; between different meshes it is zero.
                parts[i] = facesBeyond.find({faces[i].element, faces[i].side, mesh.getVertices()},
                                            own == other ? JointSurface::getArea(mesh, faces[i]) : Triplet());
            }
        });
        for (size_t i = 0; i < faces.size(); ++i) {
            const float way = findWay(mesh, faces[i]);
            for (const Beyond& beyond : parts[i]) {
                const uint32_t otherElement = others.numberOf(beyond.face.element);
                // Here both faces have to be of the wanted kind, while in `pair` one wall decides
                // for both.
                if (isWall(other, otherElement, beyond.face.side) != areWallsWanted)
                    continue;
                const float moved = float(beyond.moved);
                // The place lies on the copy. It is moved back to the neighbour itself, whose
                // corners it is compared with below.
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
    // Expects the contacts of a face next to each other. Two that cover 0.25 and 0.5 both get
    // 0.75, so that any one of them tells about the whole face.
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
                                                   const TROVDIImp& results, Kind kind) {
    struct Known {
        std::weak_ptr<const SharedNodes> shared; // others, once a mesh is another
        Kind kind;
        std::shared_ptr<const JointFaces> faces;
    };
    // The weak pointers let the nodes go once nobody else uses them; the results that belonged to
    // them are then dropped at the next call.
    auto& known = getKept<std::vector<Known>>(meshes); // for several kinds of variables
    std::erase_if(known, [](const Known& each) { return each.shared.expired(); });
    for (const Known& each : known)
        if (each.shared.lock() == shared && each.kind == kind)
            return each.faces;

    FaceSets walls;
    for (const auto& [domain, faceSet] : results.getJoints().walls)
        walls[domain].insert(faceSet);
    auto made = std::make_shared<JointFaces>();
    // Passages and equal faces must be in place before `findOtherFaces` runs, which asks this
    // object for both.
    made->passages_ = shared->getPassages();
    made->ofMeshes_ = findEqualFaces(meshes, *shared, walls, kind);
    const std::vector<std::vector<Contact>> others = findOtherFaces(meshes, *shared, walls, *made, kind);
    for (size_t m = 0; m < meshes.size(); ++m)
        if (std::vector<Contact>& contacts = made->ofMeshes_[m]; !others[m].empty()) {
            contacts.insert(contacts.end(), others[m].begin(), others[m].end());
            // The added contacts come joint by joint, not in the order of the elements, which
            // `getContacts` and `addUpCovered` rely on.
            std::ranges::sort(contacts, {}, faceOf);
            addUpCovered(contacts);
        }
    known.push_back({shared, kind, made});
    return made;
}

// Gives one entry for each vertex, 1 at the corners of these faces and 0 elsewhere. The contacts
// must be those of this very mesh, as their element numbers count through it.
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

std::span<const Contact> JointFaces::getContacts(size_t mesh, uint32_t element, int side) const {
    const auto found = std::ranges::equal_range(ofMeshes_[mesh], std::pair(element, side), {}, faceOf);
    return {found.begin(), found.end()};
}

bool JointFaces::areCutAlongCells(std::span<const std::pair<uint32_t, uint32_t>> pairs) const {
    constexpr double many = 0.15;
    size_t elements = 0, further = 0; // faces of the same elements
    const auto count = [&](uint32_t one, uint32_t other) {
        std::vector<std::pair<uint32_t, int>> faces;    // element and side
        for (const Contact& contact : getContacts(one)) // in the order of the elements
            if (contact.otherMesh == other)
                faces.emplace_back(contact.element, contact.side);
        // A face has a contact for each part, but must count once. The elements 4, 4 and 7 then
        // give one repeated face and two elements.
        faces.erase(std::ranges::unique(faces).begin(), faces.end());
        const size_t repeated = std::ranges::unique(faces, {}, &std::pair<uint32_t, int>::first).size();
        return std::pair(faces.size() - repeated, repeated);
    };
    for (const auto& [a, b] : pairs) { // a block in a pocket has corners, too, but not what lies around it
        const auto [own, ownFurther] = count(a, b);
        const auto [others, othersFurther] = count(b, a);
        // Takes the larger number of elements but the smaller number of further faces, so corners
        // on one side alone don't count. Sides with 100 and 80 elements and 20 and 30 further
        // faces give 20 of 100, which is above the limit.
        elements += std::max(own, others);
        further += std::min(ownFurther, othersFurther);
    }
    // Written as a product, so that without any contacts it is false rather than a division by
    // zero.
    return double(further) > many * double(elements);
}

std::optional<float> JointFaces::findPartBesideWall(const Contact& contact) const {
    constexpr float whole = 0.95f; // round faces with other corners have gaps
    const std::span<const Contact> beyond = getContacts(contact.otherMesh, contact.otherElement, contact.otherSide);
    // The first contact is enough, as all of a face have the same sum. A face beyond that has no
    // contacts itself is taken as whole.
    const bool isWhole = contact.covered >= whole, isWholeBeyond = beyond.empty() || beyond.front().covered >= whole;
    if (isWhole && isWholeBeyond)
        return std::nullopt;
    // With 0.6 covered here and a whole face beyond, the result is 0.6. If the one beyond isn't
    // whole, it is 1, even if this one isn't either.
    return isWholeBeyond ? contact.covered : 1;
}

} // namespace yol
