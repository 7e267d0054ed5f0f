#include "Corvane/src/variables/FlowBetweenNodes.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <mutex>

namespace yol {

namespace {

// What a node or an element adds to a point.
struct Part {
    double weight = 0, density = 0, volumeFraction = 1;
    TripletD velocity;
};

// What the mean flow of the parts has more than the product of their means. getPart(i) is asked for all of them twice.
template <class GetPart>
TripletD compareWithProduct(size_t count, GetPart getPart) {
    double weights = 0, density = 0, volumeFraction = 0;
    for (size_t i = 0; i < count; ++i) {
        const Part part = getPart(i);
        weights += part.weight;
        density += part.weight * part.density;
        volumeFraction += part.weight * part.volumeFraction;
    }
    if (weights == 0)
        return {};
    // As the point has them, so that nothing comes from rounding where they are constant.
    const double atPoint = double(float(density / weights)) * float(volumeFraction / weights);
    TripletD more;
    for (size_t i = 0; i < count; ++i) {
        const Part part = getPart(i);
        more += part.velocity * (part.weight / weights * (part.density * part.volumeFraction - atPoint));
    }
    return more;
}

struct Sources {
    const Variable *density = nullptr, *velocity = nullptr, *volumeFraction = nullptr; // the last may be missing

    bool areInElements() const {
        return !density->getElementSetNames().empty() && !velocity->getElementSetNames().empty() &&
               (!volumeFraction || !volumeFraction->getElementSetNames().empty());
    }
    bool isEven() const { // there is nothing to look for
        const auto isConstant = [](const Variable* values) { return !values || values->getMin() == values->getMax(); };
        return isConstant(density) && isConstant(volumeFraction);
    }
};

// Nodes whose values are means of the elements around them have the same difference there already.
class FlowAroundNodes {
  public:
    FlowAroundNodes(const DomainGeometry& mesh, const Sources& sources, std::vector<int> nodes)
        : nodes_(std::move(nodes)), more_(nodes_.size()) {
        const ElementValues density(*sources.density, mesh), velocity(*sources.velocity, mesh),
            volumeFraction(sources.volumeFraction ? *sources.volumeFraction : *sources.density, mesh);
        const std::vector<Neighbour> neighbours = findNeighbours(mesh);
        const FloatYOLVector& volumes = mesh.getElementVolumes();
        const auto getPart = [&](const Neighbour& neighbour) {
            const Shape& element = neighbour.element;
            const float volume = volumes[neighbour.number];
            if (!(volume > 0) || !density.has(element) || !velocity.has(element) || !volumeFraction.has(element))
                return Part();
            return Part{1 / double(volume), density[element][0],
                        sources.volumeFraction ? double(volumeFraction[element][0]) : 1, TripletD(velocity[element])};
        };
        for (size_t begin = 0, end = 0; begin < neighbours.size(); begin = end) {
            while (end < neighbours.size() && neighbours[end].node == neighbours[begin].node)
                ++end;
            more_[neighbours[begin].node] =
                Triplet(compareWithProduct(end - begin, [&](size_t i) { return getPart(neighbours[begin + i]); }));
        }
    }

    const Triplet& at(int node) const {
        return more_[static_cast<size_t>(std::ranges::lower_bound(nodes_, node) - nodes_.begin())];
    }

  private:
    struct Neighbour {
        size_t node;   // its position in nodes_
        size_t number; // of the element, among all
        Shape element;
    };

    std::vector<Neighbour> findNeighbours(const DomainGeometry& mesh) const {
        std::vector<char> isAsked(mesh.getVertices().size());
        for (const int node : nodes_)
            isAsked[static_cast<size_t>(node)] = true;
        std::vector<Neighbour> neighbours;
        std::mutex mutex;
        size_t first = 0;
        for (const ShapeSet* set : mesh.getElementSets()) {
            parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
                std::vector<Neighbour> found;
                for (size_t i = begin; i < end; ++i)
                    for (const int node : set->getVertices(i))
                        if (isAsked[static_cast<size_t>(node)])
                            found.push_back(
                                {static_cast<size_t>(std::ranges::lower_bound(nodes_, node) - nodes_.begin()),
                                 first + i, (*set)[i]});
                const std::lock_guard lock(mutex);
                neighbours.insert(neighbours.end(), found.begin(), found.end());
            });
            first += set->size();
        }
        std::ranges::sort(neighbours, {}, [](const Neighbour& n) { return std::pair(n.node, n.number); });
        return neighbours;
    }

    std::vector<int> nodes_; // ascending
    TripletYOLVector more_;
};

// The flow at the nodes of one domain.
class FlowAtNodes {
  public:
    FlowAtNodes() = default;
    FlowAtNodes(const Sources& sources, const Interpolant& way, int domain, const std::string& path,
                const GeomTransformer* turn)
        : turn_(turn) {
        if (!sources.density || !sources.velocity || sources.isEven())
            return;
        density_ = GeomVariableUtils::getScalars(sources.density, VarType::Current);
        velocity_ = GeomVariableUtils::getVectors(sources.velocity, VarType::Current);
        volumeFraction_ = GeomVariableUtils::getScalars(sources.volumeFraction, VarType::Current);
        isKnown_ = density_ && velocity_ && density_->size() == velocity_->size() &&
                   (!volumeFraction_ || volumeFraction_->size() == density_->size());
        const auto* mesh = dynamic_cast<const DomainGeometry*>(Geometry::getGeometryInfo()->getDomainGeometry(path));
        if (isKnown_ && mesh && sources.areInElements())
            around_.emplace(*mesh, sources, way.getNodesOf(domain));
    }

    template <class Nodes, class Weights>
    Triplet compare(const Nodes& nodes, const Weights& weights) const {
        if (!isKnown_ || !std::ranges::all_of(nodes, [&](int node) { return hasValues(static_cast<size_t>(node)); }))
            return {};
        TripletD more = compareWithProduct(nodes.size(), [&](size_t i) {
            const auto node = static_cast<size_t>(nodes[i]);
            return Part{weights[i], (*density_)[node], volumeFraction_ ? (*volumeFraction_)[node] : 1,
                        TripletD((*velocity_)[node])};
        });
        for (size_t i = 0; around_ && i < nodes.size(); ++i)
            more += TripletD(around_->at(nodes[i])) * weights[i];
        return turn_ ? turn_->transformDirection(Triplet(more)) : Triplet(more);
    }

  private:
    bool hasValues(size_t node) const {
        return node < density_->size() && isDefined((*density_)[node]) && !(*velocity_)[node].isUndefined() &&
               (!volumeFraction_ || isDefined((*volumeFraction_)[node]));
    }

    const FloatYOLVector* density_ = nullptr;
    const TripletYOLVector* velocity_ = nullptr;
    const FloatYOLVector* volumeFraction_ = nullptr; // null: 1
    const GeomTransformer* turn_ = nullptr;          // of a moved copy
    bool isKnown_ = false;
    std::optional<FlowAroundNodes> around_;
};

std::vector<FlowAtNodes> findFlows(const Interpolant& way, const std::string& density, const std::string& velocity,
                                   const std::string& volumeFraction) {
    const GeometryInfoInterface& info = *Geometry::getGeometryInfo();
    std::vector<std::string> domains = way.getDomains();
    const std::vector<const GeomTransformer*> turns = info.followMasters(velocity, domains);
    std::vector<FlowAtNodes> flows(domains.size());
    for (size_t i = 0; i < domains.size(); ++i) {
        const auto find = [&](const std::string& name) -> const Variable* {
            std::vector<Variable*> found;
            if (!name.empty())
                info.getDomainVariables(name, {domains[i]}, found);
            return found.empty() ? nullptr : found[0];
        };
        for (const std::string& name : {density, velocity, volumeFraction})
            find(name); // making one may replace another
        flows[i] = FlowAtNodes({find(density), find(velocity), find(volumeFraction)}, way, static_cast<int>(i),
                               domains[i], turns.empty() ? nullptr : turns[i]);
    }
    return flows;
}

} // namespace

TripletYOLVector getFlowBetweenNodes(const Geometry& geometry, const std::string& density, const std::string& velocity,
                                     const std::string& volumeFraction) {
    const Interpolant* way = geometry.getInterpolant();
    const auto* edges = dynamic_cast<const EdgeInterpolant*>(way);
    const auto* mixtures = dynamic_cast<const HybridInterpolant*>(way);
    if ((!edges && !mixtures) || way->size() != geometry.getVertices().size())
        return {};
    const std::vector<FlowAtNodes> flows = findFlows(*way, density, velocity, volumeFraction);
    TripletYOLVector more(way->size());
    parallelFor(more.size(), 1 << 12, [&](size_t begin, size_t end) {
        HybridInterpolantData data;
        for (size_t i = begin; i < end; ++i)
            if (edges) {
                const auto& [first, second, share] = edges->getInternalData(i);
                more[i] = flows[0].compare(std::array{first, second}, std::array{1 - share, share});
            } else if (const int domain = mixtures->HybridInterpolant::getDomainNumber(i); domain >= 0) {
                mixtures->getInternalData(i, data);
                more[i] = flows[static_cast<size_t>(domain)].compare(data.nodes, data.weights);
            }
    });
    return more;
}

} // namespace yol
