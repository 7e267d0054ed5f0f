/*
 * Prepares what OpeningNodes::find needs to give a boundary its own values at nodes: which opening
 * faces touch each node, with their elements and areas, and whether the opening goes on beyond the
 * mesh there. The constructor collects pairs of node and face, sorts them and packs them into flat
 * arrays. For each node it asks OpeningsBeyond, which looks at shared nodes, joints and adjoining
 * walls. That helper lives just as long as the constructor, and its answers stay in goOn_.
 */
#include "Corvane/src/store/OpeningNodes.h"

#include "Corvane/src/store/findPassedFaceSets.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/SharedNodes.h"

#include <unordered_map>
#include <unordered_set>

namespace yol {

namespace {

// One flag for each vertex of the mesh, so it can be asked by node number. Nodes that several
// faces share are simply marked again.
std::vector<bool> markNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets) {
    std::vector<bool> marks(mesh.getVertices().size());
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            marks[size_t(node)] = true;
    });
    return marks;
}

// An opening may lie in a wall that goes on beside it: the nodes where it ends tell of both.
std::unordered_set<int> findEndsInWalls(const DomainGeometry& mesh, const std::vector<int>& openings,
                                        const std::vector<int>& others) {
    // About 45 degrees. A wall flush with the opening has a cosine of 1 and counts, one at a right
    // angle has 0 and doesn't.
    constexpr double alike = 0.7; // the cosine between both: the walls of a duct lead away
    const auto findArea = [&](const DomainGeometry::ElementFace& face) {
        return TripletD(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
    };
    const std::vector<bool> areOnOpenings = markNodes(mesh, openings);
    // Sums of the area vectors around a node, so large faces weigh more in its direction. They
    // must be complete before the walls are compared with them.
    std::unordered_map<int, TripletD> outwards;
    forFaces(mesh, openings, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        for (const int node : nodes)
            outwards[node] += findArea(face);
    });
    std::unordered_set<int> ends;
    // With an opening of (0, 0, 2), a wall of (0, 0, 3) gives 6 > 4.2 and makes the node an end;
    // (3, 0, 0) gives 0. Multiplying by the lengths avoids a division, and a face without area
    // gives 0 > 0, thus no end.
    forFaces(mesh, others, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        for (const int node : nodes)
            if (areOnOpenings[size_t(node)])
                if (const TripletD own = outwards[node], area = findArea(face);
                    own.dot(area) > alike * own.length() * area.length())
                    ends.insert(node);
    });
    return ends;
}

// Where the openings of a mesh go on in another block or a copy of the flow.
class OpeningsBeyond {
  public:
    // meshes_ is declared first and so is ready when the other members are made from it. If the
    // mesh isn't among them, own_ equals their number, which areAllAround checks before it uses
    // it.
    OpeningsBeyond(const DomainGeometry& mesh, const std::set<int>& openings, const std::string& variable,
                   TROVDIImp& results)
        : meshes_(SharedNodes::findMeshes(results)),
          shared_(SharedNodes::find(meshes_, results, variable, SharedNodes::Common::slopes)),
          own_(uint32_t(std::ranges::find(meshes_, &mesh) - meshes_.begin())), onOpenings_(meshes_.size()) {
        // Meshes that don't turn up here keep an empty list, which means that none of their nodes
        // is on an opening.
        for (const auto& [domain, faceSets] : findOtherFaceSets(mesh.getName(), openings, results)) {
            std::vector<int> numbers;
            for (const auto& [other, own] : faceSets)
                numbers.push_back(other);
            if (const auto other = std::ranges::find(meshes_, domain, &DomainGeometry::getName); other != meshes_.end())
                onOpenings_[size_t(other - meshes_.begin())] = markNodes(**other, numbers);
        }
        const std::set<int> joints = findPassedFaceSets(mesh, findOpenFaceSets(mesh, results).joints, results);
        inJoints_ = markNodes(mesh, {joints.begin(), joints.end()});
        // Without joints and shared nodes areAllAround is false for every node, so the walls
        // needn't be searched.
        if (joints.empty() && shared_->size() == 0)
            return;
        // Face sets are numbered from 1. Joints are left out because the flow passes them, so they
        // are no walls in which an opening could end.
        std::vector<int> others;
        for (int faceSet = 1; faceSet <= int(mesh.getDIFaceSetVec().size()); ++faceSet)
            if (!joints.contains(faceSet) && !openings.contains(faceSet))
                others.push_back(faceSet);
        ends_ = findEndsInWalls(mesh, {openings.begin(), openings.end()}, others);
    }
    // For a shared node each place in its group must be in this mesh or on an opening of its own
    // mesh; one block where it isn't makes this false. A node without a group goes by the joints.
    // An end in a wall rules out both.
    bool areAllAround(int node) const {
        const int64_t group = own_ < meshes_.size() ? shared_->findGroup({own_, uint32_t(node)}) : -1;
        const auto isOpening = [&](const SharedNodes::Place& place) {
            return place.mesh == own_ || (!onOpenings_[place.mesh].empty() && onOpenings_[place.mesh][place.vertex]);
        };
        return !ends_.contains(node) &&
               (group < 0 ? bool(inJoints_[size_t(node)]) : std::ranges::all_of((*shared_)[size_t(group)], isOpening));
    }

  private:
    std::vector<const DomainGeometry*> meshes_;
    std::shared_ptr<const SharedNodes> shared_;
    uint32_t own_;                              // among the meshes
    std::vector<std::vector<bool>> onOpenings_; // nodes of the others; empty for none
    std::vector<bool> inJoints_;                // own ones, also in periodic sides
    std::unordered_set<int> ends_;
};

} // namespace

OpeningNodes::OpeningNodes(const DomainGeometry& mesh, const OpeningFaces& faces, const std::set<int>& faceSets,
                           const std::string& variable, TROVDIImp& results)
    : elements_(mesh) {
    const OpeningsBeyond beyond(mesh, faceSets, variable, results);
    // Sorting brings the faces of a node together and puts the nodes in the ascending order that
    // the binary search in find relies on.
    std::vector<std::pair<int, uint32_t>> corners; // with their faces
    for (uint32_t i = 0; i < faces.places.size(); ++i) {
        const Shape element = elements_[faces.places[i].element];
        for (const LocalNode node : element.getFace(faces.places[i].side))
            corners.emplace_back(element.getVertex(node), i);
    }
    std::ranges::sort(corners);
    // The pairs (4, 0), (7, 0), (7, 1) give the nodes 4 and 7, the firsts 0 and 1, and three
    // entries in faces_.
    for (const auto& [node, face] : corners) {
        if (nodes_.empty() || nodes_.back() != node) {
            nodes_.push_back(node);
            goOn_.push_back(beyond.areAllAround(node));
            firsts_.push_back(faces_.size());
        }
        faces_.push_back({faces.numbers[face], faces.places[face].element, faces.areas[face].length()});
    }
    // Closes the last node, so that find can read firsts_[i + 1] for it: in the example 3, which
    // gives node 7 the entries 1 and 2.
    firsts_.push_back(faces_.size());
}

} // namespace yol
