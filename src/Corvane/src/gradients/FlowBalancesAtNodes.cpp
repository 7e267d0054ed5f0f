#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/FlowSources.h"
#include "Corvane/src/gradients/FrictionInCells.h"
#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ValuesOverTime.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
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
    float gain = 0;    // what spreads into them from the others, and what friction makes there
    float carried = 0; // the speed times the slope, by volume
    float volume = 0;
    float passing = 0; // what spreads from one to the other, whatever its direction
    float out = 0;     // what spreads through all sides by the slopes at the node
    float walls = 0;   // the part of walls in it, whatever its direction

    void operator+=(const NodeBalance& o) {
        gain += o.gain;
        carried += o.carried;
        volume += o.volume;
        passing += o.passing;
        out += o.out;
        walls += o.walls;
    }
};

class FlowAtNodes {
  public:
    // `joints`: nodes where the mesh goes on in another.
    FlowAtNodes(const GradientSource& source, const GradientTask& task, const std::vector<int>& joints,
                TripletYOLVector& slopes)
        : mesh_(*source.mesh), values_(source.getAtVertices()),
          velocities_(dynamic_cast<const VectorVariable&>(*source.velocity).getTripletValues()),
          densities_(readScalar(source.density)), slopes_(slopes), joints_(joints),
          places_(mesh_.getVertices().size()) {
        if (SharedNodes::isTemperature(task.variable, task.results))
            conductivities_ = ConductivityOfDomain::findAtNodes(mesh_.getName())[0]; // the same in all directions
        if (conductivities_)
            viscosities_ = readScalar(source.viscosity);
        if (haveRatesInFlow(mesh_, task.results))
            rates_ = readRatesAtNodes(task.variable, mesh_, task.results);
        findWalls(findSidesOfFlow(mesh_, task.results));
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

    // What flows through the outer faces, and depends on.
    std::vector<GuessedHeat> correctSlopes() {
        if (!rates_.empty())
            rate_ = chooseRate([&](RateInFlow rate) { return findSources(rate).left; });
        const FlowSources sources = findSources(rate_);
        std::vector<GuessedHeat> guessed(OuterFaces::of(mesh_).size());
        for (auto first = walls_.begin(), last = first; first != walls_.end(); first = last) {
            last = std::find_if(first, walls_.end(), [&](const Corner& corner) { return corner.node != first->node; });
            correctNode({first, last}, sources, guessed);
        }
        return guessed;
    }

  private:
    enum Place : char { elsewhere, inside, onSide }; // inside: near a wall
    struct Corner {                                  // of a face on a wall
        int node;
        uint32_t face;
        Triplet area; // the node's part, outwards
        Shape behind;
    };

    static const FloatYOLVector* readScalar(const Variable* variable) {
        return variable ? &dynamic_cast<const ScalarVariable&>(*variable).getFloatValues() : nullptr;
    }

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
                outs_[size_t(node)] += findThrough(node, area);
                if (faceSets[i] > 0 && !sides.passed.contains(faceSets[i]))
                    walls_.push_back({node, uint32_t(i), area, element});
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
            balances_[size_t(corner.node)].walls += std::abs(findThrough(corner.node, corner.area));
        for (const int joint : joints_) // half of what is around them isn't here
            places_[size_t(joint)] = onSide;
    }

    // Each node has the part of the element that lies next to it. Where one tells nothing, neither do those balances.
    void addElement(const Shape& element, VertexSums<NodeBalance>& sums) const {
        const std::span<const int> nodes = nodesOf(element);
        constexpr size_t fields = 4; // the value, and the speeds along the axes
        thread_local std::vector<ValuedCorner<fields>> corners;
        thread_local std::vector<TripletD> areas; // the parts of the faces
        corners.clear();
        areas.assign(nodes.size(), {});
        const TripletYOLVector& vertices = mesh_.getVertices();
        const float part = 1 / float(nodes.size());
        Triplet flow;
        float conductivity = 0, viscosity = 0;
        for (const int node : nodes) {
            const TripletD velocity(velocities_[size_t(node)]);
            corners.push_back({TripletD(vertices[size_t(node)]) - TripletD(vertices[size_t(nodes[0])]),
                               {double(values_[size_t(node)]), velocity[0], velocity[1], velocity[2]}});
            flow += findFlow(node) * part;
            conductivity += findConductivity(node) * part;
            viscosity += viscosities_ ? (*viscosities_)[size_t(node)] * part : 0;
        }
        const ElementSlopes<fields> faces = sumFaces<fields>(element, corners);
        TripletD slopes[fields];
        if (!std::ranges::all_of(nodes, [&](int node) { return isKnown(size_t(node)); }) || !faces.solve(slopes)) {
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
        const float friction =
            viscosities_ ? viscosity * float(findSquareOfShear({slopes[1], slopes[2], slopes[3]})) * volume : 0;
        for (size_t i = 0; i < nodes.size(); ++i) { // the flow there is between that of the node and of all of them
            const float gain = float(inwards * areas[i].dot(slopes[0])) * conductivity;
            sums[nodes[i]] += {gain + friction, (findFlow(nodes[i]) + flow).dot(Triplet(slopes[0])) * 0.5f * volume,
                               volume, std::abs(gain)};
        }
    }
    bool isKnown(size_t node) const {
        const auto has = [node](const FloatYOLVector* values) { return !values || isDefined((*values)[node]); };
        return isDefined(values_[node]) && !velocities_[node].isUndefined() &&
               !mesh_.getVertices()[node].isUndefined() && has(densities_) && has(conductivities_) && has(viscosities_);
    }
    float findDensity(size_t node) const { return densities_ ? (*densities_)[node] : 1; }
    Triplet findFlow(int node) const { return velocities_[size_t(node)] * findDensity(size_t(node)); }
    // Everything spreads alike unless the file tells it.
    float findConductivity(int node) const { return conductivities_ ? (*conductivities_)[size_t(node)] : 1; }
    float findThrough(int node, const Triplet& area) const {
        return slopes_[size_t(node)].dot(area) * findConductivity(node);
    }

    // What flows takes it along, and what stays takes it up as it changes.
    double findCarried(size_t node, RateInFlow rate) const {
        return double(balances_[node].carried) + findTakenUp(node, rate);
    }
    double findTakenUp(size_t node, RateInFlow rate) const {
        return rate ? rates_[node].*rate * double(findDensity(node) * balances_[node].volume) : 0;
    }
    void visitInside(size_t node, RateInFlow rate, auto visit) const {
        if (const NodeBalance& balance = balances_[node]; places_[node] == inside && !std::isnan(balance.gain))
            visit(double(balance.gain), findCarried(node, rate), double(balance.volume));
    }
    FlowSources findSources(RateInFlow rate) const {
        return FlowSources::find([&](auto visit) {
            for (size_t i = 0; i < places_.size(); ++i)
                visitInside(i, rate, visit);
        });
    }
    // By the node of these corners.
    double findMade(std::span<const Corner> corners, const FlowSources& sources, RateInFlow rate) const {
        return double(balances_[size_t(corners.front().node)].volume) * sources.findMadeBeside([&](auto visit) {
            for (const Corner& corner : corners)
                for (const int node : nodesOf(corner.behind))
                    visitInside(size_t(node), rate, visit);
        });
    }

    // In an edge each wall has its part of what they are off by.
    void correctNode(std::span<const Corner> corners, const FlowSources& sources, std::vector<GuessedHeat>& guessed) {
        constexpr double much = 0.3; // left over: then the slopes may be as right as the balance
        const double open = std::min(sources.left / much, 1.);
        const int node = corners.front().node;
        const NodeBalance& balance = balances_[size_t(node)];
        const auto findOut = [&](RateInFlow rate) {
            return sources.carried * findCarried(size_t(node), rate) - double(balance.gain) -
                   findMade(corners, sources, rate);
        };
        const double wanted = findOut(rate_), off = wanted - double(balance.out);
        if (!std::isfinite(off) || !(balance.walls > 0))
            return;
        SlopesAcrossSides across;
        for (const Corner& corner : corners) {
            const auto plain = double(findThrough(node, corner.area));
            const double part = std::abs(plain) / double(balance.walls), balanced = plain + part * off;
            across.add(corner.area, float(balanced / double(findConductivity(node) * corner.area.length())));
            GuessedHeat heat{.heat = float(sources.areTold() ? balanced : plain)};
            // A balance that leaves hardly anything for the wall is right: it is insulated.
            const double most = std::abs(balanced), more = std::clamp(plain - double(heat.heat), -most, most);
            heat.others = {float(open * (balanced - double(heat.heat))), float(open * more)};
            heat.stored = float(part * sources.unsureMade * findMade(corners, sources, rate_));
            heat.byNearest = rate_ ? float(part * (findOut(findOther(rate_)) - wanted)) : 0;
            heat.warming = float(part * sources.carried * findTakenUp(size_t(node), rate_));
            heat.passing = float(part) * balance.passing;
            guessed[corner.face] += heat;
        }
        if (sources.areTold())
            across.writeTo(slopes_[size_t(node)]);
    }

    const DomainGeometry& mesh_;
    const FloatYOLVector& values_;
    const TripletYOLVector& velocities_;
    const FloatYOLVector* densities_; // null where the file has none, as the next ones
    const FloatYOLVector *conductivities_ = nullptr, *viscosities_ = nullptr;
    std::vector<ValuesOverTime::Rate> rates_; // how fast the values change; none where nothing tells it
    RateInFlow rate_ = nullptr;               // of these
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
            flows[i] =
                std::make_unique<FlowAtNodes>(*source, task, task.joints.ofMeshes[i].nodes, gradients.atVertices[i]);
            atJoints[i] = flows[i]->getAtJoints();
        }
        all.push_back(&atJoints[i]);
    }
    if (task.joints.getNodes())
        task.joints.getNodes()->addUp(all);
    for (size_t i = 0; i < flows.size(); ++i)
        if (flows[i]) {
            flows[i]->setAtJoints(atJoints[i]);
            task.meshes[i]->getKept<GuessedHeatByVariable>()[task.variable] = flows[i]->correctSlopes();
        }
}

} // namespace yol
