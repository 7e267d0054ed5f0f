/*
 * Gathers the outer faces of all solids that have a mesh into sides around each node, and marks
 * the solids where heat flows unevenly or where little lies between opposite sides. Everything
 * happens in the constructor: solid by solid it appends faces with their corners, sorts the
 * corners by node to form nodes and their sides, and then looks through the elements for thin
 * places. The tables are shared and refer to each other by index, so each step relies on what
 * earlier ones appended. Nodes are ordered by meeting place only after the last solid.
 */
#include "Corvane/src/gradients/SidesAtNodes.h"

#include "Corvane/src/gradients/SideCells.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"

#include <tbb/parallel_sort.h>

#include <algorithm>
#include <unordered_map>

namespace yol {

namespace {

// A joint and a free face never make one boundary, even within one face set, since `touched` is -1
// for the free one.
bool areOfOneBoundary(const SidesAtNodes::Face& one, const SidesAtNodes::Face& other) {
    return one.faceSet == other.faceSet && one.touched == other.touched;
}

// Of two faces that don't go on in one another.
bool areAroundInnerEdge(const SidesAtNodes::Face& one, const SidesAtNodes::Face& other) {
    // The middle of the other face must lie in front of this one. From a floor looking up to a
    // wall of equal height that rises at its end, the cosine is 0.71; from the top of a cube to
    // one of its flanks it is -0.71, so outer edges don't count.
    constexpr float inwards = 0.1f;
    return SideCells::cosine(one.area, other.area) <= SideCells::sameSide &&
           SideCells::cosine(other.middle - one.middle, one.area) > inwards;
}

// Whether heat flows unevenly through two faces beside each other: around an inner edge, at the end of a heater or of
// what touches the solid.
bool isUneven(const SidesAtNodes::Face& one, const SidesAtNodes::Face& other) {
    // A joint beside a free face differs in `touched`, so such a pair is uneven at any angle. Two
    // joints or two free faces at an angle are left to the test for an inner edge.
    if (SideCells::cosine(one.area, other.area) > SideCells::sameSide || one.isJoint() != other.isJoint())
        return !areOfOneBoundary(one, other);
    return areAroundInnerEdge(one, other);
}

// Whether the element behind an outer face has another one on its opposite side.
bool isOnSingleElement(const Shape& element, const OuterFaces::Face& face, const OuterFaces& outer,
                       const DomainGeometry& mesh) {
    // The face itself is tried as well, but never matches, as it looks the same way as itself.
    const Triplet area = element.getAreaVectorForFace(face.side, mesh.getVertices());
    for (int side = 0; side < element.getNumFaces(); ++side)
        if (outer.find({face.element, side}) < outer.size() &&
            SideCells::cosine(element.getAreaVectorForFace(side, mesh.getVertices()), area) < -SideCells::sameSide)
            return true;
    return false;
}

// The first node that lies in one place with another.
SharedNodes::Place findMeeting(const SharedNodes::Place& node, const SharedNodes& shared,
                               const std::vector<TemperatureAtNodes>& solids) {
    // All nodes of a group get the same place, the first whose solid has a mesh, so sorting by it
    // brings them together.
    const int64_t group = shared.findGroup(node);
    if (group < 0)
        return node;
    return *std::ranges::find_if(shared[size_t(group)],
                                 [&](const SharedNodes::Place& other) { return solids[other.mesh].mesh; });
}

} // namespace

// Keeps a reference to `solids`, which must outlive the object. Solids without a mesh keep their
// empty entries, so that the number of a solid serves as index everywhere.
SidesAtNodes::SidesAtNodes(const std::vector<TemperatureAtNodes>& solids, const SharedNodes& shared,
                           const JointFaces& contacts)
    : solids(solids), haveEdges(solids.size()), areTwoThick(solids.size()), closed(solids.size()),
      closedFaces(solids.size()) {
    for (uint32_t s = 0; s < solids.size(); ++s)
        if (solids[s].mesh)
            addSolid(s, shared, contacts);
    // Has to wait for the last solid, as addSolid needs the nodes of one solid in a row. Nodes
    // refer to their sides by index, so the sides can stay where they are.
    std::ranges::stable_sort(nodes, {}, &Node::meeting);
    markEdges();
}

// `node` has to be an element of `meeting` itself, as it is recognised by its address. Joints
// between joined blocks are skipped, so two blocks that form an L show the inner edge that neither
// has alone.
bool SidesAtNodes::isInInnerEdge(const Node& node, std::span<const Node> meeting) const {
    std::vector<uint32_t> outer;
    for (const Node& other : meeting)
        if (&other == &node || (isJoined(node) && isJoined(other)))
            for (uint32_t side = other.firstSide; side < other.lastSide; ++side)
                if (!goesOnBeyond(side, other))
                    outer.push_back(side);
    return std::ranges::any_of(outer, [&](uint32_t one) {
        return std::ranges::any_of(
            outer, [&](uint32_t other) { return areAroundInnerEdge(firstFaceOf(one), firstFaceOf(other)); });
    });
}

void SidesAtNodes::addSolid(uint32_t solid, const SharedNodes& shared, const JointFaces& contacts) {
    const size_t firstCorner = corners.size(), firstFace = faces.size(), firstNode = nodes.size();
    addFaces(solid, contacts);
    // Pointers to the corners are taken only after addFaces, since a growing vector would leave
    // them dangling.
    std::vector<Corner*> byNode;
    for (size_t i = firstCorner; i < corners.size(); ++i)
        byNode.push_back(&corners[i]);
    // With the faces of a node in rising order, the first face of a side doesn't depend on how the
    // threads share the work.
    tbb::parallel_sort(byNode, [](const Corner* a, const Corner* b) {
        return std::pair(a->node, a->face) < std::pair(b->node, b->face);
    });
    for (size_t i = 0; i < byNode.size(); ++i) {
        const uint32_t node = byNode[i]->node;
        if (i == 0 || byNode[i - 1]->node != node)
            nodes.push_back({{solid, node}, findMeeting({solid, node}, shared, solids), uint32_t(sides.size()), 0});
        addToSide(*byNode[i], nodes.back());
        // Compares each pair of faces at the node once: four faces make six pairs.
        for (size_t k = i; k > 0 && byNode[k - 1]->node == node; --k)
            nodes.back().isAtEdge |= isUneven(faces[byNode[i]->face], faces[byNode[k - 1]->face]);
    }
    markSingleLayers(std::span<const Face>(faces).subspan(firstFace), std::span(nodes).subspan(firstNode));
}

void SidesAtNodes::addFaces(uint32_t solid, const JointFaces& contacts) {
    const DomainGeometry& mesh = *solids[solid].mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const std::vector<int> faceSets = outer.findFaceSets(mesh);
    const NumberedElements elements(mesh);
    // A contact with a solid that has a mesh goes before the solid beyond a wall.
    const auto findTouched = [&](uint32_t i) {
        for (const JointFaces::Contact& contact : contacts.getContacts(solid, outer[i].element, outer[i].side))
            if (solids[contact.otherMesh].mesh)
                return int(contact.otherMesh);
        const auto beyond = solids[solid].beyondWalls.find(i);
        return beyond == solids[solid].beyondWalls.end() ? -1 : int(beyond->second);
    };
    std::vector<Triplet>& areas = closed[solid];
    // The end of a slice is closed only where a single element spans the slice; otherwise its
    // faces are treated like the others.
    const auto isClosed = [&](uint32_t i) {
        const auto isOf = [&](const std::vector<int>& some) {
            return std::ranges::find(some, faceSets[i]) != some.end();
        };
        return isOf(solids[solid].closed) || (isOf(solids[solid].endsOfSlice) &&
                                              isOnSingleElement(elements[outer[i].element], outer[i], outer, mesh));
    };
    for (uint32_t i = 0; i < outer.size(); ++i) {
        const auto& [number, side] = outer[i];
        const Shape element = elements[number];
        if (isClosed(i)) {
            closedFaces[solid].push_back(i);
            // Room is made only when a closed face turns up, so an empty vector tells that the
            // solid has none.
            areas.resize(mesh.getVertices().size());
            for (const LocalNode corner : element.getFace(side))
                areas[size_t(element.getVertex(corner))] += element.getAreaVectorForFace(side, mesh.getVertices());
            continue;
        }
        // The face is appended after its corners, which name it by the size of `faces` until then.
        // As the corners of successive faces lie in a row, cornersOf can take the start of the
        // next face as the end of this one.
        Face face{solid,
                  i,
                  uint32_t(corners.size()),
                  faceSets[i],
                  findTouched(i),
                  element.getAreaVectorForFace(side, mesh.getVertices()),
                  {}};
        const std::span<const LocalNode> ofFace = element.getFace(side);
        for (const LocalNode corner : ofFace) {
            const int node = element.getVertex(corner);
            corners.push_back({uint32_t(node), uint32_t(faces.size())});
            face.middle += mesh.getVertices()[size_t(node)] / float(ofFace.size());
        }
        faces.push_back(face);
    }
}

void SidesAtNodes::addToSide(Corner& corner, Node& node) {
    const Face& face = faces[corner.face];
    const auto isOfSide = [&](const Side& side) {
        const Face& first = faces[side.firstFace];
        return areOfOneBoundary(first, face) && SideCells::cosine(first.area, face.area) > SideCells::sameSide;
    };
    // The node is still the last one, so all sides from `firstSide` to the end are its own.
    // Comparing with the first face of a side, not with the sum, keeps a side from creeping along
    // a curved surface.
    const auto side = std::find_if(sides.begin() + node.firstSide, sides.end(), isOfSide);
    corner.side = uint32_t(side - sides.begin());
    if (side == sides.end())
        sides.push_back({corner.face});
    // A triangle of area 6 gives 2 to each of its nodes. `area` adds lengths and `outwards` adds
    // vectors, so the latter gets shorter where the faces are bent.
    const Triplet part = face.area / float(cornersOf(face).size());
    sides[corner.side].area += double(part.length());
    sides[corner.side].outwards += part;
    node.lastSide = uint32_t(sides.size());
}

// Between two sides there may be a single layer of nodes. Around these the tetrahedra lie unevenly, and the slopes
// there tell too little of how they change from side to side.
bool SidesAtNodes::isTwoTetrahedraThick(std::span<const Face> ofSolid, const std::vector<const Node*>& onSides) const {
    // Needs at least one face. Two opposite faces of area 1 around an inner node add up to
    // nothing, which is below 0.3 * 2 = 0.6; two at right angles make 1.41, so a node behind an
    // ordinary edge doesn't count.
    constexpr float opposite = 0.3f;
    const DomainGeometry& mesh = *solids[ofSolid[0].solid].mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    struct Around {
        Triplet area;
        float size = 0;
    };
    std::unordered_map<int, Around> inside;
    for (const Face& face : ofSolid)
        if (const Shape element = elements[outer[face.number].element]; element.getType() == ShapeType::Tetrahedron)
            for (const int node : nodesOf(element))
                if (!onSides[size_t(node)]) {
                    inside[node].area += face.area;
                    inside[node].size += face.area.length();
                }
    return std::ranges::any_of(
        inside, [](const auto& node) { return node.second.area.length() < opposite * node.second.size; });
}

// Where one element reaches from side to side, the slopes at its nodes tell half of what leaves them. So it is
// where it reaches to a plane of symmetry: that lies within a sheet.
void SidesAtNodes::markSingleLayers(std::span<const Face> ofSolid, std::span<const Node> nodesOfSolid) {
    if (ofSolid.empty())
        return;
    const uint32_t solid = ofSolid[0].solid;
    const DomainGeometry& mesh = *solids[solid].mesh;
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    const std::vector<Triplet>& areas = closed[solid];
    // Points into `nodes`, which must neither grow nor be sorted meanwhile. Null for vertices on
    // no open face, among them those that lie on closed faces alone.
    std::vector<const Node*> onSides(mesh.getVertices().size());
    for (const Node& node : nodesOfSolid)
        onSides[node.place.vertex] = &node;
    areTwoThick[solid] = isTwoTetrahedraThick(ofSolid, onSides);
    for (const Face& face : ofSolid) {
        // The first corner stands for the whole face. Where the material goes on in a joined block
        // the solid doesn't end, so no thickness is measured from there.
        const std::span<const Corner> around = cornersOf(face);
        if (goesOnBeyond(around[0].side, *onSides[around[0].node]))
            continue;
        // A node that has both a joint and a free side opposite counts as touching. A closed plane
        // opposite makes the place thin, but counts neither as joint nor as free.
        bool isThin = false, isAnyJoint = false, isAnyFree = false;
        for (const int vertex : nodesOf(elements[outer[face.number].element])) {
            isThin |= !areas.empty() && SideCells::cosine(areas[size_t(vertex)], face.area) < -SideCells::sameSide;
            bool endsThere = false, touches = false;
            if (const Node* const node = onSides[size_t(vertex)])
                for (uint32_t side = node->firstSide; side < node->lastSide; ++side)
                    if (SideCells::cosine(sides[side].outwards, face.area) < -SideCells::sameSide) {
                        const bool ends = !goesOnBeyond(side, *node);
                        endsThere |= ends;
                        touches |= ends && isJoint(side);
                    }
            isThin |= endsThere;
            isAnyJoint |= touches;
            isAnyFree |= endsThere && !touches;
        }
        // Where a single hexahedron lies on another solid, its four lower nodes all touch that,
        // and it is a coat. One lower node with only a free side opposite is enough to prevent
        // this.
        const bool isCoat = isAnyJoint && !isAnyFree;
        for (const Corner& corner : around) {
            sides[corner.side].isThin |= isThin;
            sides[corner.side].isCoat |= isCoat;
        }
    }
}

// What flows unevenly around the edge of one solid comes out of those that it touches there, or goes into them.
void SidesAtNodes::markEdges() {
    const auto isAtEdge = [&](const Node& node) {
        return node.isAtEdge ||
               std::ranges::any_of(std::span(sides).subspan(node.firstSide, node.lastSide - node.firstSide),
                                   &Side::isThin);
    };
    // Needs the nodes in order of their meetings and `isThin` already set. One marked node marks
    // all solids that meet there, even those that are even by themselves.
    forMeetings([&](std::span<const Node> meeting) {
        if (std::ranges::any_of(meeting, isAtEdge))
            for (const Node& node : meeting)
                haveEdges[node.place.mesh] = 1;
    });
}

} // namespace yol
