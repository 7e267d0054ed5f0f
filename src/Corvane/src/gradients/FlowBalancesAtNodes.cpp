#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/FlowSources.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "yol/Geometry/ElementSlopes.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

constexpr float unknown = std::numeric_limits<float>::quiet_NaN();

// What the parts of the elements around a node add up to.
struct NodeBalance {
    float gain = 0;    // what spreads into them from the others
    float carried = 0; // the speed times the slope, by volume
    float volume = 0;
    float out = 0;   // what spreads through all sides by the slopes at the node
    float walls = 0; // the part of walls in it, whatever its direction

    void operator+=(const NodeBalance& o) {
        gain += o.gain;
        carried += o.carried;
        volume += o.volume;
        out += o.out;
        walls += o.walls;
    }
};

class FlowAtNodes {
  public:
    // `joints`: nodes where the mesh goes on in another.
    FlowAtNodes(const GradientSource& source, const SidesOfFlow& sides, const std::vector<int>& joints,
                TripletYOLVector& slopes)
        : mesh_(*source.mesh), values_(source.scalar->getFloatValues()),
          velocities_(dynamic_cast<const VectorVariable&>(*source.velocity).getTripletValues()),
          densities_(source.density ? &dynamic_cast<const ScalarVariable&>(*source.density).getFloatValues() : nullptr),
          slopes_(slopes), joints_(joints), places_(mesh_.getVertices().size()) {
        findWalls(sides);
        addElements();
    }

    std::vector<NodeBalance> getAtJoints() const {
        std::vector<NodeBalance> found;
        for (const int node : joints_)
            found.push_back(balances_[size_t(node)]);
        return found;
    }
    void setAtJoints(const std::vector<NodeBalance>& balances) {
        for (size_t i = 0; i < joints_.size(); ++i)
            balances_[size_t(joints_[i])] = balances[i];
    }

    void correctSlopes() {
        const FlowSources sources = FlowSources::find([&](auto visit) {
            for (size_t i = 0; i < places_.size(); ++i)
                if (const NodeBalance& balance = balances_[i]; places_[i] == inside && !std::isnan(balance.gain))
                    visit(double(balance.gain), double(balance.carried), double(balance.volume));
        });
        for (auto first = walls_.begin(), last = first; sources.areTold() && first != walls_.end(); first = last) {
            last = std::find_if(first, walls_.end(), [&](const Corner& corner) { return corner.node != first->node; });
            correctNode({first, last}, sources);
        }
    }

  private:
    enum Place : char { elsewhere, inside, onSide }; // inside: near a wall
    struct Corner {                                  // of a face on a wall
        int node;
        Triplet area; // the node's part, outwards
        Shape behind;
    };

    void findWalls(const SidesOfFlow& sides) {
        const OuterFaces& outer = OuterFaces::of(mesh_);
        const std::vector<int> faceSets = outer.findFaceSets(mesh_);
        const NumberedElements elements(mesh_);
        outs_.resize(places_.size());
        for (size_t i = 0; i < outer.size(); ++i) {
            if (std::ranges::count(sides.closed, faceSets[i]) > 0)
                continue;
            const Shape element = elements[outer[i].element];
            const std::span<const LocalNode> face = element.getFace(outer[i].side);
            const Triplet area = OuterFaces::findArea(mesh_, element, outer[i].side) / float(face.size());
            for (const LocalNode corner : face) {
                const int node = element.getVertex(corner);
                places_[size_t(node)] = onSide;
                outs_[size_t(node)] += slopes_[size_t(node)].dot(area);
                if (faceSets[i] > 0 && !sides.passed.contains(faceSets[i]))
                    walls_.push_back({node, area, element});
            }
        }
        std::ranges::stable_sort(walls_, {}, &Corner::node);
    }

    // By the nodes of those near walls.
    void addElements() {
        ScratchList<char> near = makeScratchList<char>(places_.size(), 0);
        for (const Corner& corner : walls_)
            near[size_t(corner.node)] = 1;
        for (const int joint : joints_)
            near[size_t(joint)] = 1;
        near = addNeighbours(mesh_, near, 2);
        balances_ =
            sumAtVertices<NodeBalance>(mesh_, [&](const Shape& element, size_t, size_t, VertexSums<NodeBalance>& sums) {
                if (std::ranges::any_of(nodesOf(element), [&](int node) { return near[size_t(node)] != 0; }))
                    addElement(element, sums);
            });
        for (size_t i = 0; i < places_.size(); ++i) {
            if (places_[i] == elsewhere && near[i])
                places_[i] = inside;
            balances_[i].out = outs_[i];
        }
        for (const Corner& corner : walls_)
            balances_[size_t(corner.node)].walls += std::abs(findOut(corner));
        for (const int joint : joints_) // half of what is around them isn't here
            places_[size_t(joint)] = onSide;
    }

    // Each node has the part of the element that lies next to it. Where one tells nothing, neither do those balances.
    void addElement(const Shape& element, VertexSums<NodeBalance>& sums) const {
        const std::span<const int> nodes = nodesOf(element);
        thread_local std::vector<ValuedCorner<1>> corners;
        thread_local std::vector<TripletD> areas; // the parts of the faces
        corners.clear();
        areas.assign(nodes.size(), {});
        const TripletYOLVector& vertices = mesh_.getVertices();
        const float part = 1 / float(nodes.size());
        Triplet speed;
        for (const int node : nodes) {
            corners.push_back({TripletD(vertices[size_t(node)]) - TripletD(vertices[size_t(nodes[0])]),
                               {double(values_[size_t(node)])}});
            speed += findSpeed(node) * part;
        }
        const ElementSlopes<1> faces = sumFaces<1>(element, corners);
        TripletD slope[1];
        if (!std::ranges::all_of(nodes, [&](int node) { return isKnown(size_t(node)); }) || !faces.solve(slope)) {
            for (const int node : nodes)
                sums[node] += {unknown};
            return;
        }
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const std::span<const LocalNode> face = element.getFace(side);
            const FacePolygon polygon(face.size(), [&](size_t i) { return Triplet(corners[face[i]].place); });
            for (size_t i = 0; i < face.size(); ++i)
                areas[face[i]] += polygon.sector(i);
        }
        const double inwards = faces.volume() < 0 ? 1 : -1;
        const float volume = float(std::abs(faces.volume())) * part;
        for (size_t i = 0; i < nodes.size(); ++i) // whose speed is between that of the node and of the whole element
            sums[nodes[i]] += {float(inwards * areas[i].dot(slope[0])),
                               (findSpeed(nodes[i]) + speed).dot(Triplet(slope[0])) * 0.5f * volume, volume};
    }
    bool isKnown(size_t node) const {
        return isDefined(values_[node]) && !velocities_[node].isUndefined() && !mesh_.getVertices()[node].isUndefined();
    }
    Triplet findSpeed(int node) const { // or how much flows
        const auto i = size_t(node);
        return velocities_[i] * (densities_ ? (*densities_)[i] : 1.f);
    }

    float findOut(const Corner& corner) const { return slopes_[size_t(corner.node)].dot(corner.area); }

    double findMade(std::span<const Corner> corners, const FlowSources& sources) const {
        return sources.findMadeBeside([&](auto visit) {
            for (const Corner& corner : corners)
                for (const int node : nodesOf(corner.behind))
                    if (const NodeBalance& balance = balances_[size_t(node)]; places_[size_t(node)] == inside)
                        visit(double(balance.gain), double(balance.carried), double(balance.volume));
        });
    }

    // In an edge each wall has its part of what they are off by.
    void correctNode(std::span<const Corner> corners, const FlowSources& sources) {
        const auto node = size_t(corners.front().node);
        const NodeBalance& balance = balances_[node];
        const double off = sources.carried * double(balance.carried) - double(balance.gain) -
                           findMade(corners, sources) * double(balance.volume) - double(balance.out);
        if (!std::isfinite(off) || !(balance.walls > 0))
            return;
        SlopesAcrossSides across;
        for (const Corner& corner : corners) {
            const auto own = double(findOut(corner));
            across.add(corner.area,
                       float((own + off * std::abs(own) / double(balance.walls)) / double(corner.area.length())));
        }
        across.writeTo(slopes_[node]);
    }

    const DomainGeometry& mesh_;
    const FloatYOLVector& values_;
    const TripletYOLVector& velocities_;
    const FloatYOLVector* densities_; // null where the file has none
    TripletYOLVector& slopes_;
    const std::vector<int>& joints_;
    std::vector<Place> places_; // of the nodes
    std::vector<float> outs_;
    std::vector<Corner> walls_; // by node
    SharedArray<NodeBalance> balances_;
};

} // namespace

void balanceFlowsAtNodes(const GradientTask& task, Gradients& gradients) {
    std::vector<std::unique_ptr<FlowAtNodes>> flows(task.meshes.size());
    std::vector<std::vector<NodeBalance>> atJoints(task.meshes.size());
    std::vector<std::vector<NodeBalance>*> all;
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        atJoints[i].assign(task.joints.ofMeshes[i].nodes.size(), {unknown}); // of a mesh that takes no part
        if (const auto& source = task.sources[i]; source && source->velocity && !source->inElements) {
            flows[i] = std::make_unique<FlowAtNodes>(*source, findSidesOfFlow(*task.meshes[i], task.results),
                                                     task.joints.ofMeshes[i].nodes, gradients.atVertices[i]);
            atJoints[i] = flows[i]->getAtJoints();
        }
        all.push_back(&atJoints[i]);
    }
    if (task.joints.getNodes())
        task.joints.getNodes()->addUp(all);
    for (size_t i = 0; i < flows.size(); ++i)
        if (flows[i]) {
            flows[i]->setAtJoints(atJoints[i]);
            flows[i]->correctSlopes();
        }
}

} // namespace yol
