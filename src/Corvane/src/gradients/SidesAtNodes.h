#pragma once

#include "Corvane/src/gradients/TemperatureAtNodes.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/SharedNodes.h"

namespace yol {

// The outer faces of solids that have their temperatures at the nodes, and the sides that these make up around each
// node. Faces through which nothing flows are kept apart.
class SidesAtNodes {
  public:
    struct Face {
        uint32_t solid, number; // among the outer faces
        uint32_t firstCorner;
        int faceSet;
        int touched; // another solid that takes part; -1 for none
        Triplet area, middle;
        bool isJoint() const { return touched >= 0; }
    };
    struct Corner { // of a face
        uint32_t node, face;
        uint32_t side = 0;
    };
    struct Side { // around a node: the faces of one boundary that look nearly the same way
        uint32_t firstFace;
        double area = 0;       // the node's part of them
        Triplet outwards = {}; // as long as that, where they are flat
        bool isThin = false;   // a single element leads to the opposite side
        bool isCoat = false;   // and that lies on another solid
    };
    struct Node {
        SharedNodes::Place place, meeting; // the latter: of the first of all nodes that lie there
        uint32_t firstSide, lastSide;
        bool isAtEdge = false; // around which heat flows unevenly
    };

    SidesAtNodes(const std::vector<TemperatureAtNodes>& solids, const SharedNodes& shared, const JointFaces& contacts);

    bool hasAny() const { // that the slopes at the nodes don't tell
        const auto isMarked = [](char solid) { return solid != 0; };
        return std::ranges::any_of(haveEdges, isMarked) || std::ranges::any_of(areTwoThick, isMarked) ||
               std::ranges::any_of(solids, [](const TemperatureAtNodes& solid) { return !solid.stored.heats.empty(); });
    }
    std::span<const Corner> cornersOf(const Face& face) const {
        const size_t next = size_t(&face - faces.data()) + 1;
        return {corners.data() + face.firstCorner,
                corners.data() + (next < faces.size() ? faces[next].firstCorner : corners.size())};
    }
    const Face& firstFaceOf(uint32_t side) const { return faces[sides[side].firstFace]; }
    bool isJoint(uint32_t side) const { return firstFaceOf(side).isJoint(); }
    // Whether the solid has another block of its material there.
    bool goesOnBeyond(uint32_t side, const Node& node) const { return isJoint(side) && isJoined(node); }
    // Of the solid, with all blocks of its material. `meeting`: the nodes there.
    bool isInInnerEdge(const Node& node, std::span<const Node> meeting) const;
    // Calls visit(nodes) for those that lie in one place.
    void forMeetings(auto visit) const {
        for (size_t first = 0, last = 0; first < nodes.size(); first = last) {
            while (last < nodes.size() && nodes[last].meeting == nodes[first].meeting)
                ++last;
            visit(std::span(nodes).subspan(first, last - first));
        }
    }

    const std::vector<TemperatureAtNodes>& solids;
    std::vector<Face> faces;     // by solid
    std::vector<Corner> corners; // by face
    std::vector<Side> sides;     // by node
    std::vector<Node> nodes;     // by meeting
    std::vector<char> haveEdges; // the solids: heat flows unevenly there, or they are a single element thick somewhere
    std::vector<char> areTwoThick; // those of tetrahedra: a single layer of nodes lies between two sides somewhere
    // Where nothing flows: areas at the nodes of each solid, outwards, and outer faces. None where all is open.
    std::vector<std::vector<Triplet>> closed;
    std::vector<std::vector<uint32_t>> closedFaces;

  private:
    bool isJoined(const Node& node) const {
        return std::ranges::binary_search(solids[node.place.mesh].joined, int(node.place.vertex));
    }
    void addSolid(uint32_t solid, const SharedNodes& shared, const JointFaces& contacts);
    void addFaces(uint32_t solid, const JointFaces& contacts);
    void addToSide(Corner& corner, Node& node);
    void markEdges();
    bool isTwoTetrahedraThick(std::span<const Face> ofSolid, const std::vector<const Node*>& onSides) const;
    void markSingleLayers(std::span<const Face> ofSolid, std::span<const Node> nodesOfSolid);
};

} // namespace yol
