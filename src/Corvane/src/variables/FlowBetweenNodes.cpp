/*
 * Finds what the mean of density times volume fraction times velocity has more than the product of
 * their separate means, to be added to that product. For the points of a cut, getFlowBetweenNodes
 * compares the nodes that a point is mixed from and, where the density is steep, adds what the
 * means at those nodes hide of the elements around them. For faces, getFlowThroughFaces picks a
 * way by the kind of interpolant and calls itself where faces are made of others. Both look up the
 * variables as Sources first. An empty result means nothing to add, or that it can't be told.
 */
#include "Corvane/src/variables/FlowBetweenNodes.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/ElementsBesideJoint.h"
#include "Corvane/src/sides/MeetingShapes.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Geometry/PartsOfFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol {

namespace {

// What a node or an element adds to a point.
struct Part {
    // With its default weight of 0 a part counts for nothing, which is how getPart returns an
    // element without values. A volume fraction of 1 serves flows that have none.
    double weight = 0, density = 0, volumeFraction = 1;
    TripletD velocity;
    bool hasVelocity = true; // false: the point sees another one there
};

// What the mean flow of the parts has more than the product of their means. getPart(i) is asked for all of them twice.
template <class GetPart>
TripletD compareWithProduct(size_t count, GetPart getPart) {
    double weights = 0, withVelocity = 0, density = 0, volumeFraction = 0;
    for (size_t i = 0; i < count; ++i) {
        const Part part = getPart(i);
        weights += part.weight;
        // A part without a velocity still counts in the mean density and volume fraction; the
        // velocities are averaged over the weights of the others.
        withVelocity += part.hasVelocity ? part.weight : 0;
        density += part.weight * part.density;
        volumeFraction += part.weight * part.volumeFraction;
    }
    // This holds for no parts at all, too, and for unknown ones alone. Without it the sum below
    // would divide by 0.
    if (withVelocity == 0)
        return {};
    // As the point has them, so that nothing comes from rounding where they are constant.
    const double atPoint = double(float(density / weights)) * float(volumeFraction / weights);
    // Two parts of weight 0.5 with densities 1 and 3 and velocities 1 and 2 have a mean flow of
    // 3.5, but 2 * 1.5 = 3 as the product of their means. The loop gets the 0.5 between them as 1
    // * 0.5 * (1 - 2) + 2 * 0.5 * (3 - 2).
    TripletD more;
    for (size_t i = 0; i < count; ++i) {
        if (const Part part = getPart(i); part.hasVelocity)
            more += part.velocity * (part.weight / withVelocity * (part.density * part.volumeFraction - atPoint));
    }
    return more;
}

class NodesOfPoints {
  public:
    // If neither cast succeeds, as with a null interpolant, areKnown() is false. Then find()
    // mustn't be called, since it would go on to use mixtures_.
    explicit NodesOfPoints(const Interpolant* way)
        : edges_(dynamic_cast<const EdgeInterpolant*>(way)), mixtures_(dynamic_cast<const HybridInterpolant*>(way)) {}

    bool areKnown() const { return edges_ || mixtures_; }
    // Returns the position of their domain; negative: they have none.
    int find(size_t point, HybridInterpolantData& data) const {
        if (edges_) {
            const auto& [first, second, share] = edges_->getInternalData(point);
            data.nodes.assign({first, second});
            // `share` is that of the second node: 0.25 gives the weights 0.75 and 0.25. Points on
            // edges count for the domain at position 0.
            data.weights.assign({1 - share, share});
            return 0;
        }
        mixtures_->getInternalData(point, data);
        // The qualified name calls HybridInterpolant's own function, even if a derived class
        // overrides it.
        return mixtures_->HybridInterpolant::getDomainNumber(point);
    }

  private:
    const EdgeInterpolant* edges_;
    const HybridInterpolant* mixtures_;
};

// The variables of a flow in one domain.
struct Sources {
    const Variable *density = nullptr, *velocity = nullptr, *volumeFraction = nullptr; // the last may be missing

    Sources() = default;
    Sources(const FlowVariables& names, const std::string& domain) {
        // Gives null for an empty name or if nothing is found in the domain, and the first one if
        // there are several.
        const auto find = [&](const std::string& name) -> const Variable* {
            std::vector<Variable*> found;
            if (!name.empty())
                Geometry::getGeometryInfo()->getDomainVariables(name, {domain}, found);
            return found.empty() ? nullptr : found[0];
        };
        for (const std::string& name : {names.density, names.velocity, names.volumeFraction})
            find(name); // making one may replace another
        density = find(names.density);
        velocity = find(names.velocity);
        volumeFraction = find(names.volumeFraction);
    }

    bool areInElements() const {
        const auto isInElements = [](const Variable* values) {
            return values && !values->getElementSetNames().empty();
        };
        return isInElements(density) && isInElements(velocity) && (!volumeFraction || isInElements(volumeFraction));
    }
    // Then both flows are the same everywhere.
    bool areConstant() const {
        // The velocity isn't asked: a constant density can be taken out of the mean, however the
        // velocity changes. A missing variable counts as constant.
        const auto isConstant = [](const Variable* values) { return !values || values->getMin() == values->getMax(); };
        return isConstant(density) && isConstant(volumeFraction);
    }
};

// Nodes whose values are means of the elements around them have the same difference there already.
class FlowAroundNodes {
  public:
    // `nodes`: those that are asked for, in each of the domains.
    FlowAroundNodes(const std::vector<std::string>& domains, std::vector<std::vector<int>> nodes,
                    const FlowVariables& names)
        : nodes_(std::move(nodes)) {
        TROVDIImp& results = *OpenCases::getDI(domains.front(), "");
        const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
        const auto shared = SharedNodes::find(meshes, results, names.density, SharedNodes::Common::values);
        // If findFrames isn't asked, each mesh gets frame 0. The comparison of frames below then
        // holds for each pair, and velocities stay as they are.
        const std::vector<size_t> frames = StationaryFrame::isSeenFromDomain(names.velocity, domains.front())
                                               ? StationaryFrame::findFrames(meshes, results)
                                               : std::vector<size_t>(meshes.size());
        // Either empty or one for each mesh, in the same order. Empty tells the loop below that a
        // velocity can't be brought from one frame into another.
        std::vector<FrameMotion> motions; // of velocities that go on between frames
        if (!StationaryFrame::findVelocityAtRest(names.velocity).empty())
            for (const DomainGeometry* mesh : meshes)
                motions.emplace_back(results, mesh->getName(), true);
        std::vector<SharedNodes::Place> points;
        for (size_t domain = 0; domain < domains.size(); ++domain) {
            // at() searches this list by halves, so it has to be ascending and without repeats: 7,
            // 3, 7 becomes 3, 7. If firsts_ is 10 for this domain, the difference at node 7 is
            // then more_[11].
            std::ranges::sort(nodes_[domain]);
            nodes_[domain].erase(std::ranges::unique(nodes_[domain]).begin(), nodes_[domain].end());
            firsts_.push_back(points.size());
            // A domain without a mesh of its name gets meshes.size(), which getPlaces has to catch
            // before it serves as an index.
            const auto mesh = std::ranges::find(meshes, domains[domain], &DomainGeometry::getName) - meshes.begin();
            for (const int node : nodes_[domain])
                points.push_back({uint32_t(mesh), uint32_t(node)});
        }
        const HangingNodes hanging(shared->getHanging());
        const auto periodic = PeriodicNodes::find(meshes, results, shared);
        const auto getPlaces = [&](const SharedNodes::Place& own) -> std::span<const SharedNodes::Place> {
            if (own.mesh == meshes.size())
                return {};
            const int64_t group = shared->findGroup(own);
            // A node in no group stands for itself. The span then points to `own`, so that has to
            // outlive it; here it lies in `points`, which stays as it is from now on.
            return group < 0 ? std::span(&own, 1) : (*shared)[size_t(group)];
        };
        std::vector<std::vector<char>> isAsked(meshes.size());
        // Takes the same parameters as the other visitor but just marks the node. A mesh's list
        // gets its size with the first node asked there, so an empty one tells below that the mesh
        // needs no values.
        const auto ask = [&](size_t mesh, size_t vertex, double, uint32_t, float) {
            isAsked[mesh].resize(meshes[mesh]->getVertices().size());
            isAsked[mesh][vertex] = true;
        };
        // Goes through what meets at a point: the nodes of its group, their periodic copies, and
        // the corners beyond a joint whose faces don't match. It runs once to mark nodes and once
        // to collect their elements. Both rounds have to go the same way, or the second would ask
        // for elements around nodes that weren't marked.
        const auto visit = [&](const SharedNodes::Place& point, auto visitor) {
            for (const SharedNodes::Place& place : getPlaces(point)) {
                visitor(place.mesh, place.vertex, 1, Turns::none, 0);
                for (const auto& [node, turn] : periodic->findCopies(place))
                    visitor(node.mesh, node.vertex, 1, turn, 0);
            }
            hanging.visitBeyond(point, visitor);
        };
        for (const SharedNodes::Place& point : points)
            visit(point, ask);
        std::vector<std::optional<ValuesInElements>> values(meshes.size());
        for (size_t mesh = 0; mesh < meshes.size(); ++mesh) {
            const Sources sources = isAsked[mesh].empty() ? Sources() : Sources(names, meshes[mesh]->getName());
            if (sources.areInElements())
                values[mesh].emplace(*meshes[mesh], sources, isAsked[mesh]);
        }
        const bool hasAny = std::ranges::any_of(values, [](const auto& ofMesh) { return ofMesh.has_value(); });
        const auto shapes = hasAny ? MeetingShapes::find(meshes, shared, periodic) : nullptr;
        // Laid out like `points`. An index is written by the one chunk that it falls into, so the
        // loop needs no lock.
        more_ = TripletYOLVector(points.size());
        parallelFor(points.size(), 1 << 10, [&](size_t begin, size_t end) {
            std::vector<Neighbour> around;
            std::vector<Part> parts;
            for (size_t i = begin; i < end; ++i) {
                around.clear();
                visit(points[i], [&](uint32_t mesh, uint32_t vertex, double share, uint32_t turn, float moved) {
                    if (values[mesh])
                        for (const uint32_t element : values[mesh]->getAround(int(vertex)))
                            around.push_back({mesh, element, int(vertex), share, turn, moved});
                });
                std::ranges::sort(around); // a mesh may touch itself: its elements are added up in their order
                parts.clear();
                for (const auto& [mesh, element, vertex, share, turn, moved] : around) {
                    Part& part = parts.emplace_back(values[mesh]->getPart(element, vertex, mesh, shapes.get()));
                    // The share is 1 except for corners beyond a joint, where the weights of the
                    // corners split what they add.
                    part.weight *= share;
                    // An element comes with a turn or with a move, not both: visit() gives
                    // periodic copies no move, and visitBeyond() gives its corners no turn. Either
                    // has to come before the change of frame, which adds a velocity in the
                    // directions of the point.
                    if (turn != Turns::none)
                        part.velocity = periodic->getTurns()[turn].direction(part.velocity);
                    if (moved != 0)
                        part.velocity = TripletD(
                            shared->getPassages()->getMove(mesh, moved).transformDirection(Triplet(part.velocity)));
                    const auto& [own, node] = points[i];
                    if (frames[mesh] == frames[own])
                        continue;
                    // Without motions an element in another frame counts for the density alone.
                    // Otherwise the motion of its frame is added and that of the point's own frame
                    // taken off, both at the node: a velocity of 5 in a frame that moves by 10
                    // becomes 15 for a mesh at rest.
                    part.hasVelocity = !motions.empty();
                    const Triplet place = meshes[own]->getVertices()[node];
                    if (part.hasVelocity)
                        part.velocity += TripletD(motions[mesh].at(place) - motions[own].at(place));
                }
                more_[i] = Triplet(compareWithProduct(parts.size(), [&](size_t k) { return parts[k]; }));
            }
        });
    }

    Triplet at(size_t domain, int node) const {
        const std::vector<int>& nodes = nodes_[domain];
        // A node that wasn't asked for isn't found and so has no difference; callers needn't check
        // this before.
        const auto found = std::ranges::lower_bound(nodes, node);
        return found != nodes.end() && *found == node ? more_[firsts_[domain] + size_t(found - nodes.begin())]
                                                      : Triplet();
    }

  private:
    class ValuesInElements {
      public:
        // Keeps references to the mesh and its arrays, so it mustn't outlive them. It dereferences
        // density and velocity without a check, which is why areInElements() is asked first.
        ValuesInElements(const DomainGeometry& mesh, const Sources& sources, const std::vector<char>& isAsked)
            : mesh_(mesh), around_(mesh, isAsked), volumes_(mesh.getElementVolumes()),
              centres_(mesh.getElementCenters()), density_(*sources.density, mesh), velocity_(*sources.velocity, mesh),
              volumeFraction_(sources.volumeFraction ? std::optional<ElementValues>({*sources.volumeFraction, mesh})
                                                     : std::nullopt) {}

        std::span<const uint32_t> getAround(int vertex) const { return around_.at(vertex); }
        Part getPart(uint32_t number, int vertex, size_t mesh, const MeetingShapes* shapes) const {
            const Shape element = around_[number];
            // Without the check of the volume, the division below could give an endless weight.
            // Such an element, like one that lacks a value, returns a part of weight 0.
            const bool isKnown = volumes_[number] > 0 && density_.has(element) && velocity_.has(element) &&
                                 (!volumeFraction_ || volumeFraction_->has(element));
            if (!isKnown)
                return {};
            const double factor =
                shapes ? shapes->getFactor(mesh, vertex, centres_[number] - mesh_.getVertices()[size_t(vertex)]) : 1;
            // Small elements count for more: volumes of 2 and 4 give 0.5 and 0.25, or 2/3 and 1/3
            // of the mean. With shapes, `factor` changes this by where the centre lies from the
            // node; without them it is 1.
            return {1 / double(volumes_[number]) * factor, density_[element][0],
                    volumeFraction_ ? (*volumeFraction_)[element][0] : 1, TripletD(velocity_[element])};
        }

      private:
        const DomainGeometry& mesh_;
        ElementsAround around_;
        const FloatYOLVector& volumes_;
        const TripletYOLVector& centres_;
        ElementValues density_, velocity_;
        std::optional<ElementValues> volumeFraction_;
    };

    struct Neighbour {
        uint32_t mesh, element;
        int vertex;   // that it touches
        double share; // of what it adds there
        uint32_t turn;
        float moved; // to the copy beyond a joint
        // Compares members in the order of their declaration, so mesh and element come first.
        // Moving them would change the order in which parts are added up.
        auto operator<=>(const Neighbour&) const = default;
    };

    // Those on joints whose faces don't match, by their places.
    class HangingNodes {
      public:
        explicit HangingNodes(const std::vector<HangingNode>& all) {
            // Pointers, not copies, so the list has to live as long as this object. The sorting
            // below is what equal_range needs; several entries at one place are visited one after
            // another.
            for (const HangingNode& node : all)
                nodes_.push_back(&node);
            std::ranges::sort(nodes_, {}, &HangingNode::place);
        }

        // Calls visitor(mesh, vertex, share, turn, moved) for what others have at that point.
        template <class F>
        void visitBeyond(const SharedNodes::Place& point, F visitor) const {
            for (const HangingNode* node : std::ranges::equal_range(nodes_, point, {}, &HangingNode::place))
                for (size_t corner = 0; corner < node->nodes.size(); ++corner)
                    visitor(node->neighbour, node->nodes[corner], double(node->weights[corner]), Turns::none,
                            node->moved);
        }

      private:
        std::vector<const HangingNode*> nodes_;
    };

    std::vector<std::vector<int>> nodes_; // in each domain, ascending
    std::vector<size_t> firsts_;          // of these in more_
    TripletYOLVector more_;
};

// The flow at the nodes of one domain.
class FlowAtNodes {
  public:
    FlowAtNodes() = default;
    FlowAtNodes(const Sources& sources, const GeomTransformer* turn) : turn_(turn) {
        density_ = GeomVariableUtils::getScalars(sources.density, VarType::Current);
        velocity_ = GeomVariableUtils::getVectors(sources.velocity, VarType::Current);
        volumeFraction_ = GeomVariableUtils::getScalars(sources.volumeFraction, VarType::Current);
        // Constant sources count as unknown, too, since they have nothing to add. So compare() and
        // findSteepNodes() pass over such a domain without looking at its nodes.
        isKnown_ = density_ && velocity_ && density_->size() == velocity_->size() &&
                   (!volumeFraction_ || volumeFraction_->size() == density_->size()) && !sources.areConstant();
    }
    bool isKnown() const { return isKnown_; }
    void setAround(const FlowAroundNodes& around, size_t domain) {
        around_ = &around;
        domain_ = domain;
    }

    bool hasValues(size_t node) const {
        // A negative node turns into a huge size_t and fails the first check. The pointers
        // themselves aren't checked, so isKnown() has to be asked before.
        return node < density_->size() && isDefined((*density_)[node]) && !(*velocity_)[node].isUndefined() &&
               (!volumeFraction_ || isDefined((*volumeFraction_)[node]));
    }
    double getDensity(int node) const {
        return (*density_)[size_t(node)] * (volumeFraction_ ? double((*volumeFraction_)[size_t(node)]) : 1);
    }

    Triplet compare(const std::vector<int>& nodes, const std::vector<float>& weights) const {
        // One node without values is enough to leave the point without a difference, since the
        // weights of the others wouldn't make up the whole.
        if (!isKnown_ || !std::ranges::all_of(nodes, [&](int node) { return hasValues(static_cast<size_t>(node)); }))
            return {};
        // This is the difference among the nodes. The loop after it adds the weighted mean of what
        // the nodes lack themselves: two nodes of weight 0.5 that lack 2 and 4 add 3. The sum is
        // turned once at the end, as both have the directions of the values at the nodes.
        TripletD more = compareWithProduct(nodes.size(), [&](size_t i) {
            const auto node = static_cast<size_t>(nodes[i]);
            return Part{weights[i], (*density_)[node], volumeFraction_ ? (*volumeFraction_)[node] : 1,
                        TripletD((*velocity_)[node])};
        });
        for (size_t i = 0; around_ && i < nodes.size(); ++i)
            more += TripletD(around_->at(domain_, nodes[i])) * weights[i];
        return turn_ ? turn_->transformDirection(Triplet(more)) : Triplet(more);
    }

  private:
    const FloatYOLVector* density_ = nullptr;
    const TripletYOLVector* velocity_ = nullptr;
    const FloatYOLVector* volumeFraction_ = nullptr; // null: 1
    const GeomTransformer* turn_ = nullptr;          // of a moved copy
    bool isKnown_ = false;
    const FlowAroundNodes* around_ = nullptr; // where values come from elements
    size_t domain_ = 0;
};

class Flows {
  public:
    Flows(const Geometry& cut, const NodesOfPoints& points, const FlowVariables& names) : points_(points) {
        std::vector<std::string> domains = cut.getInterpolant()->getDomains();
        const std::vector<const GeomTransformer*> turns =
            Geometry::getGeometryInfo()->followMasters(names.velocity, domains);
        for (const std::string& domain : domains)
            Sources(names, domain); // making the values of one may replace those of another
        bool areInElements = false;
        for (size_t i = 0; i < domains.size(); ++i) {
            // Looked up again after the round above, since pointers from that round may have been
            // replaced while the other domains were made.
            const Sources sources(names, domains[i]);
            atNodes_.emplace_back(sources, turns.empty() ? nullptr : turns[i]);
            areInElements |= atNodes_.back().isKnown() && sources.areInElements();
        }
        std::vector<std::vector<int>> steep = areInElements ? findSteepNodes(cut) : std::vector<std::vector<int>>();
        // all_of is true for an empty list, so this returns as well where no domain has its values
        // in elements. FlowAroundNodes dereferences what getDI returns, so null has to end here. A
        // steep node needs a domain, so front() is reached with one at hand.
        if (std::ranges::all_of(steep, &std::vector<int>::empty) || !OpenCases::getDI(domains.front(), ""))
            return;
        // The entries of atNodes_ keep the address of what is made here, so a copied or moved
        // Flows would still look into the old one. The lists of nodes must keep the order of the
        // domains, as setAround passes on their position.
        around_.emplace(domains, std::move(steep), names);
        for (size_t i = 0; i < domains.size(); ++i)
            atNodes_[i].setAround(*around_, i);
    }

    Triplet compare(size_t point, HybridInterpolantData& scratch) const {
        // Fills `scratch` with the nodes and weights that compare() reads next, so it has to come
        // first, and threads mustn't share one scratch.
        const int domain = points_.find(point, scratch);
        return domain < 0 ? Triplet() : atNodes_[size_t(domain)].compare(scratch.nodes, scratch.weights);
    }

  private:
    // Elsewhere there is no need to look into the elements: the difference grows with the square of such a change.
    static constexpr double steep = 0.01;

    // Compares the nodes of a face's points together, even if they come from several domains. So a
    // change between two points counts as well as one between the nodes of a single point.
    std::vector<std::vector<int>> findSteepNodes(const Geometry& cut) const {
        std::vector<std::vector<int>> found(atNodes_.size());
        HybridInterpolantData data;
        std::vector<std::pair<size_t, int>> nodes;
        for (const ShapeSet* set : cut.getFaceSets())
            for (size_t face = 0; face < set->size(); ++face) {
                nodes.clear();
                double low = DBL_MAX, high = 0;
                for (const int point : set->getVertices(face)) {
                    const int domain = points_.find(size_t(point), data);
                    if (domain < 0 || !atNodes_[size_t(domain)].isKnown())
                        continue;
                    for (const int node : data.nodes) {
                        if (!atNodes_[size_t(domain)].hasValues(size_t(node)))
                            continue;
                        nodes.emplace_back(domain, node);
                        const double density = atNodes_[size_t(domain)].getDensity(node);
                        low = std::min(low, density);
                        high = std::max(high, density);
                    }
                }
                // From 1 to 1.02 the change of 0.02 is above 0.01 * 1.02, so the nodes are taken;
                // from 1 to 1.005 they aren't. A face without known nodes still has low at DBL_MAX
                // and fails. Neighbouring faces may add a node again; FlowAroundNodes drops the
                // repeats.
                if (high - low > steep * high)
                    for (const auto& [domain, node] : nodes)
                        found[domain].push_back(node);
            }
        return found;
    }

    const NodesOfPoints& points_;
    std::vector<FlowAtNodes> atNodes_; // of each domain
    std::optional<FlowAroundNodes> around_;
};

} // namespace

TripletYOLVector getFlowBetweenNodes(const Geometry& cut, const FlowVariables& names) {
    const NodesOfPoints points(cut.getInterpolant());
    // A null interpolant fails both casts, so areKnown() ends the check before size() is called on
    // it. The sizes have to agree since one number serves as point of the interpolant and as
    // vertex of the result.
    if (!points.areKnown() || cut.getInterpolant()->size() != cut.getVertices().size())
        return {};
    const Flows flows(cut, points, names);
    TripletYOLVector more(cut.getVertices().size());
    parallelFor(more.size(), 1 << 12, [&](size_t begin, size_t end) {
        // One for each chunk, as compare() writes to it, while `flows` is shared by the threads
        // and const.
        HybridInterpolantData scratch;
        for (size_t i = begin; i < end; ++i)
            more[i] = flows.compare(i, scratch);
    });
    return more;
}

namespace {

// What a flow is made of, in the elements of a domain or on faces. Empty where it isn't known.
struct FlowValues {
    FlowValues() = default;
    // Density and velocity must not be null here, and their types are taken for granted by the
    // casts. Pointers to the arrays are kept, not copies, so the variables have to stay.
    FlowValues(const Sources& sources, VarLocation location) {
        const Variable::Description which{VarType::Current, location};
        density = &static_cast<const ScalarVariable*>(sources.density)->getFloatValues(which);
        velocity = &static_cast<const VectorVariable*>(sources.velocity)->getTripletValues(which);
        if (sources.volumeFraction)
            volumeFraction = &static_cast<const ScalarVariable*>(sources.volumeFraction)->getFloatValues(which);
    }

    const FloatYOLVector *density = nullptr, *volumeFraction = nullptr; // the latter may be missing: 1
    const TripletYOLVector* velocity = nullptr;

    // Not a number where it isn't known.
    double getDensity(size_t i) const {
        const double share = volumeFraction ? double((*volumeFraction)[i]) : 1;
        return density && i < density->size() && isDefined((*density)[i]) ? share * (*density)[i] : unknown;
    }
    TripletD getVelocity(size_t i) const {
        const bool isKnown = velocity && i < velocity->size() && !(*velocity)[i].isUndefined();
        // One component that isn't a number is enough: it makes the length NaN as well, and that
        // is what the callers test.
        return isKnown ? TripletD((*velocity)[i]) : TripletD(unknown, 0, 0);
    }
    TripletD at(size_t i) const { return getVelocity(i) * getDensity(i); }

  private:
    static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();
};

// The same on the faces of a surface, from the variables of its domains.
class FlowOnFaces {
  public:
    // Brings each factor to the faces by itself, so that at() gives the product of the means, from
    // which the mean flow is told apart. The lists follow the order of the domains and may hold
    // nulls.
    FlowOnFaces(const Interpolant& toFaces, const std::vector<Sources>& ofDomains) {
        std::vector<const Variable*> densities, velocities, volumeFractions;
        for (const Sources& sources : ofDomains) {
            densities.push_back(sources.density);
            velocities.push_back(sources.velocity);
            volumeFractions.push_back(sources.volumeFraction);
        }
        toFaces.interpolate(densities, VarType::Current, density_);
        toFaces.interpolate(velocities, VarType::Current, velocity_);
        product_.density = &density_;
        product_.velocity = &velocity_;
        // If no domain has a volume fraction, the pointer stays null and getDensity takes 1.
        if (std::ranges::any_of(volumeFractions, [](const Variable* one) { return one != nullptr; })) {
            toFaces.interpolate(volumeFractions, VarType::Current, volumeFraction_);
            product_.volumeFraction = &volumeFraction_;
        }
    }
    // product_ points to the members beside it, so a copy would go on reading the arrays of the
    // first object.
    FlowOnFaces(const FlowOnFaces&) = delete;
    FlowOnFaces& operator=(const FlowOnFaces&) = delete;
    TripletD at(size_t face) const { return product_.at(face); }

  private:
    FloatYOLVectorConcrete density_, volumeFraction_;
    TripletYOLVector velocity_;
    FlowValues product_;
};

// As followMasters tells. Null: it sees them as they are.
Triplet turn(const TripletD& flow, const std::vector<const GeomTransformer*>& turns, int domain) {
    // `turns` may be empty or hold null for a domain. A negative domain would be a wrong index, so
    // callers sort it out before.
    const bool hasTurned = !turns.empty() && turns[size_t(domain)];
    return hasTurned ? turns[size_t(domain)]->transformDirection(Triplet(flow)) : Triplet(flow);
}

std::vector<Sources> findSources(const FlowVariables& names, const std::vector<std::string>& domains) {
    for (const std::string& domain : domains)
        Sources(names, domain); // making the values of one may replace those of another
    // The pointers are taken in a second round, when nothing is left to be made. Each domain gets
    // an entry at its own position, even if its variables are missing, as callers use the domain's
    // number as the index.
    std::vector<Sources> found;
    for (const std::string& domain : domains)
        found.emplace_back(names, domain);
    return found;
}

} // namespace

// The flow in each element changes up to the cut as one quantity, not as its factors do.
static TripletYOLVector getFlowInElements(const ElementsInCut& cut, const FlowVariables& names) {
    std::vector<std::string> domains = cut.getDomains();
    const std::vector<const GeomTransformer*> turns =
        Geometry::getGeometryInfo()->followMasters(names.velocity, domains);
    const std::vector<Sources> ofDomains = findSources(names, domains);
    std::vector<FlowValues> inElements, atNodes;
    const bool areAnyOnWalls = cut.areAnyOnWalls();
    const FlowThroughSides* const throughSides = cut.findFlowThroughSides();
    // A constant density makes both flows equal, but not where faces lie on walls or something
    // flows through sides. Either is reason enough to go on.
    bool isAnyChange = areAnyOnWalls || throughSides;
    for (const Sources& sources : ofDomains) {
        // Added before the check, so that positions keep matching the domains. An entry left empty
        // gives NaN, and this reaches the test at the end of the loop over the faces.
        inElements.emplace_back();
        atNodes.emplace_back();
        if (!sources.density || !sources.velocity || !sources.areInElements())
            continue;
        inElements.back() = FlowValues(sources, VarLocation::Element);
        atNodes.back() = FlowValues(sources, VarLocation::Vertex);
        isAnyChange |= !sources.areConstant();
    }
    if (!isAnyChange)
        return {};
    const FlowOnFaces onFaces(cut, ofDomains);
    const auto* const joint = dynamic_cast<const ElementsBesideJoint*>(cut.getOuter());
    const Sources& first = ofDomains[0];
    // Compared with the variables of the first domain. It stays empty without a joint, or if
    // density or velocity is missing there; faces are then compared one by one below.
    const TripletYOLVector ofJoint = joint && first.density && first.velocity
                                         ? joint->compareFlow(*first.density, *first.velocity, first.volumeFraction)
                                         : TripletYOLVector();
    std::vector<const Variable*> velocities;
    std::ranges::transform(ofDomains, std::back_inserter(velocities), &Sources::velocity);
    const std::vector<float> sharesBeyond = cut.findSharesBeyond(velocities);
    TripletYOLVector more(cut.size());
    parallelFor(more.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t face = begin; face < end; ++face) {
            const int domain = cut.getDomainNumber(face);
            if (domain < 0)
                continue;
            const auto densityIn = [&](size_t d, int element) { return inElements[d].getDensity(size_t(element)); };
            const std::optional<TripletD> flow = cut.findMeanFlow(
                face, sharesBeyond, throughSides,
                [&](size_t d, int element) { return inElements[d].at(size_t(element)); },
                [&](size_t d, int node) { return atNodes[d].at(size_t(node)); }, densityIn);
            // Without a mean flow there is something left to do just where the cut has faces on
            // walls. There compare() cancels the product of the face: 5 gets a change of -5, and
            // the sum is 0.
            if (!flow && !areAnyOnWalls)
                continue;
            const int inJoint = ofJoint.empty() ? -1 : cut.findInOuter(face);
            const auto compare = [&] {
                if (!flow)
                    return -onFaces.at(face); // none through a wall
                return (*flow - onFaces.at(face)) * cut.findShareOfFlow(face, densityIn, [&](size_t d, int element) {
                    return inElements[d].getVelocity(size_t(element));
                });
            };
            // A defined value from the joint goes first, and compare() isn't called then.
            // Otherwise the mean flow less the face's product counts, multiplied by what
            // findShareOfFlow returns.
            const TripletD change = inJoint >= 0 && !ofJoint[size_t(inJoint)].isUndefined()
                                        ? TripletD(ofJoint[size_t(inJoint)])
                                        : compare();
            // NaN comes from values that aren't known. Such a face is left as it was made, so that
            // one gap doesn't spread into the sum of a whole surface.
            if (!std::isnan(change.length()))
                more[face] = turn(change, turns, domain);
        }
    });
    return more;
}

// Declared ahead, as this function and getFlowThroughParts call each other: parts need the
// difference on their whole faces first.
static TripletYOLVector getFlowThroughFaces(const Interpolant& toFaces, const FlowVariables& names);

// On a face that was cut, the flow changes as one quantity, too: so its parts have all of it.
static TripletYOLVector getFlowThroughParts(const PartsOfFaces& parts, const FlowVariables& names) {
    const Interpolant& toWholes = *parts.getParts().front();
    // The flow on the whole faces is made complete first, as product plus difference, and brought
    // to the parts; then the product that a part has itself is taken off. With 10 + 2 on a whole,
    // brought as 12 to a part whose own product is 11, the part gets 1.
    const TripletYOLVector moreOfWholes = getFlowThroughFaces(toWholes, names);
    std::vector<std::string> domains = parts.getDomains();
    const std::vector<const GeomTransformer*> turns =
        Geometry::getGeometryInfo()->followMasters(names.velocity, domains);
    const std::vector<Sources> ofDomains = findSources(names, domains);
    // If values vary, there is work to do even when the wholes have nothing to add: the product on
    // a part may differ from what its whole brings.
    if (moreOfWholes.empty() && std::ranges::all_of(ofDomains, &Sources::areConstant))
        return {};
    const auto getProducts = [&](const Interpolant& toFaces) {
        const FlowOnFaces flow(toFaces, ofDomains);
        TripletYOLVector products(toFaces.size());
        for (size_t face = 0; face < products.size(); ++face) {
            const int domain = toFaces.getDomainNumber(face);
            const TripletD product = domain < 0 ? TripletD() : flow.at(face);
            // Undefined marks a face without a domain or without values, so that it can be told
            // from a flow of 0.
            products[face] =
                domain < 0 || std::isnan(product.length()) ? Triplet::undefined() : turn(product, turns, domain);
        }
        return products;
    };
    const TripletYOLVector ofWholes = getProducts(toWholes), ofParts = getProducts(parts);
    std::vector<float> flow;
    for (size_t face = 0; face < ofWholes.size(); ++face)
        for (size_t c = 0; c < 3; ++c)
            flow.push_back(ofWholes[face].isUndefined() || moreOfWholes.empty()
                               ? ofWholes[face][c]
                               : ofWholes[face][c] + moreOfWholes[face][c]);
    const std::vector<float> brought = parts.bringToParts(flow, 3, {.isFlow = true});
    TripletYOLVector more(parts.size());
    // If the flow brought or the part's own product is undefined, the part keeps the value it was
    // made with.
    for (size_t i = 0; i < more.size(); ++i)
        if (const Triplet all(brought[3 * i], brought[3 * i + 1], brought[3 * i + 2]);
            !all.isUndefined() && !ofParts[i].isUndefined())
            more[i] = all - ofParts[i];
    return more;
}

static TripletYOLVector getFlowThroughFaces(const Interpolant& toFaces, const FlowVariables& names) {
    // Parts and joined faces are told apart first, as they call back here for the interpolants
    // they are made of; cuts and boundaries are worked out directly. Another kind gives an empty
    // result.
    if (const auto* parts = dynamic_cast<const PartsOfFaces*>(&toFaces))
        return getFlowThroughParts(*parts, names);
    if (const auto* whole = dynamic_cast<const FacesOfParts*>(&toFaces)) {
        std::vector<Triplet> ofParts;
        bool isAny = false;
        for (const auto& part : whole->getParts()) {
            const TripletYOLVector more = getFlowThroughFaces(*part, names);
            isAny |= !more.empty();
            ofParts.insert(ofParts.end(), more.begin(), more.end());
            // Fills up a part that returned nothing, so that the numbers of the next ones still
            // fit. If parts of 4 and 3 faces follow each other and the first is empty, face 5 is
            // still face 1 of the second.
            ofParts.resize(ofParts.size() + part->size() - more.size());
        }
        // Stays empty if no part had a result, so that the caller can tell this from differences
        // of 0. A face with a negative number belongs to no part and is passed over.
        TripletYOLVector more(isAny ? whole->size() : 0);
        for (size_t i = 0; i < more.size(); ++i)
            if (const int face = whole->getFaces()[i]; face >= 0)
                more[i] = ofParts[size_t(face)];
        return more;
    }
    if (const auto* cut = dynamic_cast<const ElementsInCut*>(&toFaces))
        return getFlowInElements(*cut, names);
    const auto* boundary = dynamic_cast<const ElementsBesideBoundary*>(&toFaces);
    if (!boundary)
        return {};
    std::vector<std::string> domains = boundary->getDomains();
    const std::vector<const GeomTransformer*> turns =
        Geometry::getGeometryInfo()->followMasters(names.velocity, domains);
    const Sources sources(names, domains.front());
    // The velocity may have been found as something other than a vector, so its kind is checked
    // before it is compared.
    if (!sources.density || !sources.velocity || !sources.velocity->isVector())
        return {};
    const auto* joint = dynamic_cast<const ElementsBesideJoint*>(boundary);
    // Just the first domain was looked up, so constant values there end the work at a boundary but
    // not at a joint, which is compared all the same.
    if (!joint && sources.areConstant())
        return {};
    TripletYOLVector more = joint ? joint->compareFlow(*sources.density, *sources.velocity, sources.volumeFraction)
                                  : boundary->compareFlow(*sources.density, *sources.velocity, sources.volumeFraction);
    // The comparison used the values as the domain has them, so the result is turned afterwards,
    // in place and for the whole list.
    if (!turns.empty() && turns.front())
        turns.front()->transformDirections(more);
    return more;
}

TripletYOLVector getFlowThroughFaces(const Geometry& surface, const FlowVariables& names) {
    // The first interpolant serves for the surface. Without one the result is empty, just as where
    // there is nothing to add.
    const std::vector<Interpolant*> toFaces = surface.getFaceInterpolants();
    return toFaces.empty() ? TripletYOLVector() : getFlowThroughFaces(*toFaces.front(), names);
}

} // namespace yol
