/*
 * Works out which values a boundary's own nodes should have, from the values on its faces and
 * those of the mesh at the same nodes. The constructor lists the corners of the faces, gathers
 * them into ascending nodes, and asks OpeningsBeyond which of these the mesh's value describes
 * only in part. findValues then goes over the same corners several times, carrying sums from nodes
 * to faces and back. Both results and arguments are in the order of the nodes.
 */
#include "Corvane/src/sides/OpeningNodes.h"

#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "yol/DataHandling/WeightedSum.h"

#include <cfloat>
#include <unordered_map>
#include <unordered_set>

namespace yol {

namespace {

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
    // About 45 degrees: faces that bend away from the opening by more are not taken for its
    // continuation.
    constexpr double alike = 0.7; // the cosine between both: the walls of a duct lead away
    const auto findArea = [&](const DomainGeometry::ElementFace& face) {
        return TripletD(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
    };
    const std::vector<bool> areOnOpenings = markNodes(mesh, openings);
    // Area vectors add up to a mean direction in which large faces count more.
    std::unordered_map<int, TripletD> outwards;
    forFaces(mesh, openings, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        for (const int node : nodes)
            outwards[node] += findArea(face);
    });
    std::unordered_set<int> ends;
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
    // own_ becomes the number of meshes when this mesh is not among them, which tellsOfOthers
    // checks before it asks for a group. The faces beyond are marked by mesh and node, so that the
    // places of a group can be looked up directly.
    OpeningsBeyond(const DomainGeometry& mesh, const std::set<int>& openings, const std::string& variable,
                   TROVDIImp& results)
        : meshes_(SharedNodes::findMeshes(results)),
          shared_(SharedNodes::find(meshes_, results, variable, SharedNodes::Common::slopes)),
          own_(uint32_t(std::ranges::find(meshes_, &mesh) - meshes_.begin())), onOpenings_(meshes_.size()) {
        for (const auto& [domain, faceSets] : findOtherFaceSets(mesh.getName(), openings, results)) {
            std::vector<int> numbers;
            for (const auto& [other, own] : faceSets)
                numbers.push_back(other);
            if (const auto other = std::ranges::find(meshes_, domain, &DomainGeometry::getName); other != meshes_.end())
                onOpenings_[size_t(other - meshes_.begin())] = markNodes(**other, numbers);
        }
        // Joints must not count as walls beside the opening, because the flow goes on there. What
        // remains is neither joint nor opening.
        const std::set<int> joints = findPassedFaceSets(mesh, findJoints(mesh, results), results);
        std::vector<int> others;
        for (int faceSet = 1; faceSet <= int(mesh.getDIFaceSetVec().size()); ++faceSet)
            if (!joints.contains(faceSet) && !openings.contains(faceSet))
                others.push_back(faceSet);
        ends_ = findEndsInWalls(mesh, {openings.begin(), openings.end()}, others);
    }
    // Whether the mesh's value at a node also tells of what isn't an opening.
    bool tellsOfOthers(int node) const {
        const int64_t group = own_ < meshes_.size() ? shared_->findGroup({own_, uint32_t(node)}) : -1;
        // A place in this mesh passes here, since its own walls are covered by ends_. A place in
        // another mesh passes only if it lies on one of the matching openings there.
        const auto isOpening = [&](const SharedNodes::Place& place) {
            return place.mesh == own_ || (!onOpenings_[place.mesh].empty() && onOpenings_[place.mesh][place.vertex]);
        };
        return ends_.contains(node) || (group >= 0 && !std::ranges::all_of((*shared_)[size_t(group)], isOpening));
    }

  private:
    std::vector<const DomainGeometry*> meshes_;
    std::shared_ptr<const SharedNodes> shared_;
    uint32_t own_;                              // among the meshes
    std::vector<std::vector<bool>> onOpenings_; // nodes of the others; empty for none
    std::unordered_set<int> ends_;
};

} // namespace

// Corners are first collected as vertex numbers, because positions in nodes_ are known only after
// sorting and removing duplicates. They are then replaced by positions, and each is sure to be
// found, as nodes_ was made from the same list.
OpeningNodes::OpeningNodes(const DomainGeometry& mesh, const OpeningFaces& faces, const std::set<int>& faceSets,
                           const std::string& variable, TROVDIImp& results) {
    const NumberedElements elements(mesh);
    std::vector<int> ofCorners;
    for (size_t i = 0; i < faces.places.size(); ++i) {
        const auto [number, side] = faces.places[i];
        const Shape element = elements[number];
        for (const LocalNode node : element.getFace(side))
            ofCorners.push_back(element.getVertex(node));
        // The end is the number of corners so far: faces with 4 and 3 nodes get 4 and 7, and the
        // second one has corners 4 to 6.
        faces_.push_back({faces.numbers[i], float(faces.areas[i].length()), ofCorners.size()});
    }
    nodes_ = ofCorners;
    std::ranges::sort(nodes_);
    nodes_.erase(std::ranges::unique(nodes_).begin(), nodes_.end());
    for (const int node : ofCorners)
        corners_.push_back(uint32_t(*find(node)));
    const OpeningsBeyond beyond(mesh, faceSets, variable, results);
    for (const int node : nodes_)
        tellOfOthers_.push_back(beyond.tellsOfOthers(node));
}

std::optional<size_t> OpeningNodes::find(int node) const {
    const auto found = std::ranges::lower_bound(nodes_, node);
    return found == nodes_.end() || *found != node ? std::nullopt : std::optional(size_t(found - nodes_.begin()));
}

namespace {

// Starts with its bounds the wrong way round, so that the first value sets both. It must be
// widened before limit(), as clamp needs the lower bound not to exceed the upper one.
struct Range {
    Triplet least = Triplet(FLT_MAX), most = Triplet(-FLT_MAX);

    void widen(const Triplet& value) {
        for (size_t c = 0; c < 3; ++c) {
            least[c] = std::min(least[c], value[c]);
            most[c] = std::max(most[c], value[c]);
        }
    }
    Triplet limit(const Triplet& value) const {
        Triplet limited;
        for (size_t c = 0; c < 3; ++c)
            limited[c] = std::clamp(value[c], least[c], most[c]);
        return limited;
    }
};

} // namespace

// Adds to each node the area-weighted mean of what its faces have more than the mesh. For one face
// with the value 15 and nodes at 10 and 14, the mean in the mesh is 12 and the change 3, which
// gives 13 and 17: the difference between the nodes stays, and their mean becomes that of the
// face.
std::vector<Triplet> OpeningNodes::findValues(std::vector<Triplet> inMesh,
                                              const std::function<Triplet(size_t)>& getOnFace) const {
    // The corner index runs on from face to face and is not reset, as the corners of all faces lie
    // in one list.
    const auto forCorners = [&](auto take) {
        for (size_t f = 0, i = 0; f < faces_.size(); ++f)
            for (; i < faces_[f].endOfCorners; ++i)
                take(f, corners_[i]);
    };
    std::vector<Triplet> onFaces;
    for (const Face& face : faces_)
        onFaces.push_back(getOnFace(face.number));
    std::vector<char> areKnown(size(), true);
    std::vector<WeightedMean> aroundNodes(size()), inMeshOfFaces(faces_.size()), missing(size());
    forCorners([&](size_t face, uint32_t node) {
        // One face without a value is enough to leave the node undefined at the end.
        areKnown[node] &= !onFaces[face].hasInvalidComponent();
        aroundNodes[node] += {onFaces[face], faces_[face].area};
    });
    // Here the mesh's value is mixed with that of a wall or the like, so the mean of the faces
    // replaces it. This has to come before the means and ranges of the faces are formed from
    // inMesh.
    for (size_t i = 0; i < size(); ++i)
        if (tellOfOthers_[i])
            inMesh[i] = aroundNodes[i].mean;
    std::vector<Range> ofFaces(faces_.size()), inMeshAround(size()), onFacesAround(size()), changes(size());
    forCorners([&](size_t face, uint32_t node) {
        inMeshOfFaces[face] += {inMesh[node], 1};
        ofFaces[face].widen(inMesh[node]);
    });
    // Needs the finished means and ranges of the faces, and therefore a pass of its own.
    forCorners([&](size_t face, uint32_t node) {
        const Triplet change = onFaces[face] - inMeshOfFaces[face].mean;
        missing[node] += {change, faces_[face].area};
        changes[node].widen(change);
        onFacesAround[node].widen(onFaces[face]);
        inMeshAround[node].widen(ofFaces[face].least);
        inMeshAround[node].widen(ofFaces[face].most);
    });
    for (size_t i = 0; i < size(); ++i) {
        // Beside a front the faces differ in what is missing, which would lead beyond what is there.
        const Triplet common = changes[i].limit(Triplet());
        Range around = onFacesAround[i];
        around.widen(inMeshAround[i].least + common);
        around.widen(inMeshAround[i].most + common);
        inMesh[i] = areKnown[i] ? around.limit(inMesh[i] + missing[i].mean) : Triplet::undefined();
    }
    return inMesh;
}

} // namespace yol
