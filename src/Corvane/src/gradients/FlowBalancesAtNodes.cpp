/*
 * Corrects the slopes of a carried value at the nodes on walls, so that what spreads through the
 * wall closes the balance of the elements' parts around each node. JoinedFlowsAtNodes makes one
 * FlowAtNodes for each mesh that takes part and leads them all through the same steps. First come
 * marks of the nodes near walls, then balances of these nodes, then sums over the nodes beside
 * each wall node. After each step, values at nodes shared by meshes or repeated by periodicity are
 * added up, since the next step reads whole sums. Last, each group of joined meshes gets one fit
 * of its sources, from which the wall slopes and the heat guessed on outer faces follow.
 */
#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/FlowSources.h"
#include "Corvane/src/gradients/FrictionInCells.h"
#include "Corvane/src/gradients/GradientsInCopies.h"
#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/joinMeshesOfFlows.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/ValuesOverTime.h"
#include "Corvane/src/gradients/WallRims.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/JointFaces.h"
#include "yol/Geometry/ElementSlopes.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/VertexSums.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <map>

namespace yol {

namespace {

// NaN survives every addition, so one element or mesh that tells nothing marks the whole sum of a
// node. isInside and the check for finite values in correctNode then leave that node out. Compiler
// options that assume there is no NaN would break this.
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

// What a node inside a flow tells of it, or several together.
struct Inside {
    double gain = 0, carried = 0, volume = 0, content = 0; // the last: the volume times the value
    // Both ways to find the rate are kept side by side, since findTold chooses between them only
    // once all nodes are gathered.
    ValuesOverTime::Rate takenUp{};                        // as it changes

    void operator+=(const Inside& o) {
        gain += o.gain;
        carried += o.carried;
        volume += o.volume;
        content += o.content;
        takenUp.now += o.takenUp.now;
        takenUp.byNearest += o.takenUp.byNearest;
    }
    // What flows takes it along, and what stays takes it up as it changes.
    double findCarried(RateInFlow rate) const { return carried + (rate ? takenUp.*rate : 0); }
};

// What all nodes inside a flow tell together.
struct FlowTold {
    FlowSources sources;
    RateInFlow rate; // at which its values change
};

// Fits one set of sources to the balances of all inside nodes given. Where values change in time,
// the fit is tried with the rates in turn, and chooseRate decides by what each leaves over.
FlowTold findTold(const std::vector<Inside>& inside, bool isChanging, bool isTemperature) {
    const auto findSources = [&](RateInFlow rate) {
        return FlowSources::find([&](auto visit) {
            for (const Inside& node : inside)
                visit(node.gain, node.findCarried(rate), node.volume);
        });
    };
    // Without change the rate stays a null member pointer, for which findCarried adds nothing.
    const RateInFlow rate =
        isChanging ? chooseRate([&](RateInFlow one) { return findSources(one).left; }) : RateInFlow();
    const FlowSources sources = findSources(rate);
    const auto forContents = [&](auto visit) {
        for (const Inside& node : inside)
            visit(node.gain, node.findCarried(rate), node.content);
    };
    // The second fit weighs each node by volume times value instead of volume alone, for sources
    // that grow with the value itself, as of a species being used up. It replaces the first only
    // if findUsedUp returns one, and isn't tried for a temperature.
    const auto used = isTemperature ? std::nullopt : FlowSources::findUsedUp(forContents, sources.left);
    return {used.value_or(sources), rate};
}

// The balances of one mesh. It keeps references to the mesh, its values and the slopes it
// corrects, so these must outlive it and stay in place. The public arrays are open so that
// JoinedFlowsAtNodes can add them up across meshes between the steps.
class FlowAtNodes {
  public:
    // `contacts`: faces through which the flow goes on in other meshes, where nodes are shared. `isPeriodic`: whether
    // it goes on in a copy of itself, by the nodes of a face.
    FlowAtNodes(const GradientSource& source, const GradientTask& task, const SidesOfFlow& sides,
                const std::vector<int>& shared, std::span<const JointFaces::Contact> contacts,
                const std::function<bool(const std::vector<int>&)>& isPeriodic, TripletYOLVector& slopes)
        : areOnSides(source.mesh->getVertices().size()), areNear(areOnSides.size()), mesh_(*source.mesh),
          values_(source.getAtVertices()),
          velocities_(dynamic_cast<const VectorVariable&>(*source.velocity).getTripletValues({VarType::Hybrid})),
          densities_(readScalar(source.density)), slopes_(slopes) {
        // For anything but a temperature the conductivities stay null. Then all spreads with a
        // factor of 1, and as the viscosities are read only along with conductivities, no heat of
        // friction is added.
        if (SharedNodes::isTemperature(task.variable, task.results))
            conductivities_ = ConductivityOfDomain::findAtNodes(mesh_.getName())[0]; // the same in all directions
        if (conductivities_)
            viscosities_ = readScalar(source.viscosity);
        if (haveRatesInFlow(mesh_, task.results))
            rates_ = readRatesAtNodes(task.variable, mesh_, task.results);
        // Has to come after the conductivities are read: it sums up what passes the sides, which
        // would otherwise be taken with a factor of 1.
        findWalls(sides, shared, contacts, isPeriodic);
    }

    // Where meshes touch, each needs what the others know of a node before it takes the next step.
    std::vector<char> areOnSides, areNear; // the nodes: the latter by rows from the walls on
    SharedArray<NodeBalance> balances;     // of those near walls
    std::vector<Inside> besideWalls;       // the nodes around those on walls

    void addRow() {
        const ScratchList<char> more = addNeighbours(mesh_, areNear);
        areNear.assign(more.begin(), more.end());
    }
    void addElements() {
        // An element with a single near node is added for all its nodes. So near nodes get all
        // their elements, while the nodes at the far end get only some of theirs; isInside
        // therefore asks for areNear as well.
        balances =
            sumAtVertices<NodeBalance>(mesh_, [&](const Shape& element, size_t, size_t, VertexSums<NodeBalance>& sum) {
                if (std::ranges::any_of(nodesOf(element), [&](int node) { return areNear[size_t(node)] != 0; }))
                    addElement(element, sum);
            });
        // The elements know nothing of the outer faces, so this part is put in afterwards, but
        // still before the sums across meshes, which then include the sides of each mesh at a
        // shared node.
        for (size_t i = 0; i < balances.size(); ++i)
            balances[i].out = outs_[i];
        // Absolute amounts, so that two walls meeting in an edge can't cancel: 3 through one and
        // -3 through the other give 6, and each gets half of the correction.
        for (const Corner& corner : walls_)
            balances[size_t(corner.node)].walls += std::abs(findThrough(corner.node, corner.area));
    }
    // Needs balances that are already added up across meshes. A node counts once for each wall
    // face at the corner whose element holds it: over a flat wall of hexahedra, the node right
    // above is in all four elements and counts four times, one diagonally across only once. So the
    // nearest weigh most.
    void lookBesideWalls() {
        besideWalls.resize(balances.size());
        for (const Corner& corner : walls_)
            for (const int node : nodesOf(corner.behind))
                if (isInside(size_t(node)))
                    besideWalls[size_t(corner.node)] += findInside(size_t(node));
    }

    // Whether it tells what the flow takes along.
    bool isInside(size_t node) const { return areNear[node] && !areOnSides[node] && !std::isnan(balances[node].gain); }
    Inside findInside(size_t node) const {
        const NodeBalance& balance = balances[node];
        // Density times volume, to match the carried amount, whose flow also includes the density.
        // Without densities both use 1.
        const double capacity = double(findDensity(node) * balance.volume);
        return {double(balance.gain), double(balance.carried), double(balance.volume),
                double(balance.volume * values_[node]),
                rates_.empty() ? ValuesOverTime::Rate()
                               : ValuesOverTime::Rate{rates_[node].now * capacity, rates_[node].byNearest * capacity}};
    }
    bool isChanging() const { return !rates_.empty(); }

    // What flows through the outer faces, and depends on.
    std::vector<GuessedHeat> correctSlopes(const FlowTold& told) {
        std::vector<GuessedHeat> guessed(OuterFaces::of(mesh_).size());
        // Walks through runs of corners with the same node, which works only because findWalls has
        // sorted them by node. Each face collects the heat of its corners from several such runs.
        for (auto first = walls_.begin(), last = first; first != walls_.end(); first = last) {
            last = std::find_if(first, walls_.end(), [&](const Corner& corner) { return corner.node != first->node; });
            correctNode({first, last}, told, guessed);
        }
        return guessed;
    }
    // Once they are corrected. None where those at the nodes tell them.
    TripletYOLVector findSlopesOnFaces() const {
        std::vector<uint32_t> faces;
        for (const Corner& corner : walls_)
            faces.push_back(corner.face);
        // A face is listed once for each of its corners on a wall, so a quadrilateral may appear
        // four times.
        std::ranges::sort(faces);
        faces.erase(std::ranges::unique(faces).begin(), faces.end());
        return divideAtRims(mesh_, faces, slopes_);
    }

  private:
    struct Corner { // of a face on a wall
        int node;
        uint32_t face;
        Triplet area; // the node's part, outwards
        Shape behind;
    };

    static const FloatYOLVector* readScalar(const Variable* variable) {
        return variable ? &dynamic_cast<const ScalarVariable&>(*variable).getFloatValues() : nullptr;
    }

    // Sorts the outer faces by what they mean for a balance. Closed and periodic ones are skipped,
    // so their nodes may still count as inside. All others mark their nodes as on a side and add
    // to what passes out. Only those with a face set that the flow doesn't pass are walls, from
    // which the near rows start.
    void findWalls(const SidesOfFlow& sides, const std::vector<int>& shared,
                   std::span<const JointFaces::Contact> contacts,
                   const std::function<bool(const std::vector<int>&)>& isPeriodic) {
        const OuterFaces& outer = OuterFaces::of(mesh_);
        const std::vector<int> faceSets = outer.findFaceSets(mesh_);
        const NumberedElements elements(mesh_);
        std::vector<char> areJoints(outer.size());
        // A contact may name a side that isn't among the outer faces; find then returns the size,
        // and it is passed over.
        for (const JointFaces::Contact& contact : contacts)
            if (const size_t number = outer.find({contact.element, contact.side}); number < outer.size())
                areJoints[number] = 1;
        outs_.resize(areOnSides.size());
        std::vector<int> nodes;
        for (size_t i = 0; i < outer.size(); ++i) {
            if (std::ranges::count(sides.closed, faceSets[i]) > 0)
                continue;
            const Shape element = elements[outer[i].element];
            const std::span<const LocalNode> face = element.getFace(outer[i].side);
            nodes.clear();
            for (const LocalNode corner : face)
                nodes.push_back(element.getVertex(corner));
            if (isPeriodic(nodes))
                continue;
            // Each corner gets an equal share of the face, a quarter for a quadrilateral, whatever
            // its shape.
            const Triplet area = OuterFaces::findArea(mesh_, element, outer[i].side) / float(face.size());
            for (const int node : nodes) {
                // The search relies on the shared nodes being sorted. A node of a joint face that
                // isn't shared has no partner to complete its balance, so it still counts as on a
                // side, though not as on a wall.
                if (areJoints[i] && std::ranges::binary_search(shared, node))
                    continue; // the flow goes on there
                areOnSides[size_t(node)] = 1;
                // Taken with the slopes as they are before any correction; correctNode measures
                // how far off the balance is against this sum.
                outs_[size_t(node)] += findThrough(node, area);
                if (!areJoints[i] && faceSets[i] > 0 && !sides.passed.contains(faceSets[i])) {
                    walls_.push_back({node, uint32_t(i), area, element});
                    areNear[size_t(node)] = 1;
                }
            }
        }
        // correctSlopes needs the corners of a node next to each other.
        std::ranges::stable_sort(walls_, {}, &Corner::node);
    }

    // Each node has the part of the element that lies next to it. Where one tells nothing, neither do those balances.
    void addElement(const Shape& element, VertexSums<NodeBalance>& sums) const {
        const std::span<const int> nodes = nodesOf(element);
        constexpr size_t fields = 4; // the value, and the speeds along the axes
        // Kept per thread, so that elements can be added in parallel without sharing these lists
        // or allocating them anew for each element.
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
            // Places are taken relative to the first node, in double precision, as areas and
            // volumes of small elements far from the origin would otherwise drown in rounding.
            corners.push_back({TripletD(vertices[size_t(node)]) - TripletD(vertices[size_t(nodes[0])]),
                               {double(values_[size_t(node)]), velocity[0], velocity[1], velocity[2]}});
            flow += findFlow(node) * part;
            conductivity += findConductivity(node) * part;
            viscosity += viscosities_ ? (*viscosities_)[size_t(node)] * part : 0;
        }
        const ElementSlopes<fields> faces = sumFaces<fields>(element, corners);
        TripletD slopes[fields];
        // One undefined value or slopes that can't be solved make the element useless for all its
        // nodes. Only the gain is set to unknown, which is enough to rule them out.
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
        // With a negative volume the faces are numbered the other way round and their areas point
        // inwards, so the sign turns.
        const double inwards = faces.volume() < 0 ? 1 : -1;
        const float volume = float(std::abs(faces.volume())) * part;
        const float friction =
            viscosities_ ? viscosity * float(findSquareOfShear({slopes[1], slopes[2], slopes[3]})) * volume : 0;
        for (size_t i = 0; i < nodes.size(); ++i) { // the flow there is between that of the node and of all of them
            // The surface of a node's part closes: the cuts inside the element have the opposite
            // area of its share of the outer faces. So the slope over that share, with its sign
            // turned, gives what spreads in through the cuts. With a slope of 3, a conductivity of
            // 2 and an outward share of 0.5 along it, the gain is -3.
            const float gain = float(inwards * areas[i].dot(slopes[0])) * conductivity;
            // At a wall where the fluid stands still and the mean flow of the element is 4, this
            // counts 2, so the part next to the wall still has something carried through it.
            sums[nodes[i]] += {gain + friction, (findFlow(nodes[i]) + flow).dot(Triplet(slopes[0])) * 0.5f * volume,
                               volume, std::abs(gain)};
        }
    }
    // A field that the file doesn't have counts as known, since a default stands in for it.
    bool isKnown(size_t node) const {
        const auto has = [node](const FloatYOLVector* values) { return !values || isDefined((*values)[node]); };
        return isDefined(values_[node]) && !velocities_[node].isUndefined() &&
               !mesh_.getVertices()[node].isUndefined() && has(densities_) && has(conductivities_) && has(viscosities_);
    }
    float findDensity(size_t node) const { return densities_ ? (*densities_)[node] : 1; }
    Triplet findFlow(int node) const { return velocities_[size_t(node)] * findDensity(size_t(node)); }
    // Everything spreads alike unless the file tells it.
    float findConductivity(int node) const { return conductivities_ ? (*conductivities_)[size_t(node)] : 1; }
    // Positive where the value rises outwards, thus where it spreads in through the side.
    float findThrough(int node, const Triplet& area) const {
        return slopes_[size_t(node)].dot(area) * findConductivity(node);
    }

    // In an edge each wall has its part of what they are off by.
    void correctNode(std::span<const Corner> corners, const FlowTold& told, std::vector<GuessedHeat>& guessed) {
        constexpr double much = 0.3; // left over: then the slopes may be as right as the balance
        const auto& [sources, rate] = told;
        // Grows with what the fit leaves over: 0.15 gives 0.5, and from 0.3 on it is 1.
        const double open = std::min(sources.left / much, 1.);
        const int node = corners.front().node;
        const NodeBalance& balance = balances[size_t(node)];
        const Inside own = findInside(size_t(node)), &beside = besideWalls[size_t(node)];
        // What is made beside the wall is judged from the nodes next to it and applied to the
        // node's own amount. Their gain, carried and amount contain the same repeats from
        // lookBesideWalls.
        const auto findMade = [&](RateInFlow by) {
            const double amount = sources.findAmount(beside.volume, beside.content);
            return sources.findAmount(own.volume, own.content) *
                   sources.findMadeBeside([&](auto visit) { visit(beside.gain, beside.findCarried(by), amount); });
        };
        // What is carried off has to come from neighbours, sources or the walls. With 5 carried, 2
        // gained and 1 made, 2 must enter through the sides.
        const auto findOut = [&](RateInFlow by) {
            return sources.carried * own.findCarried(by) - own.gain - findMade(by);
        };
        const double wanted = findOut(rate), off = wanted - double(balance.out);
        // Leaves the slope alone if the balance is unknown, or if nothing passes the walls yet, as
        // there would be no shares to divide by.
        if (!std::isfinite(off) || !(balance.walls > 0))
            return;
        SlopesAcrossSides across;
        for (const Corner& corner : corners) {
            const auto plain = double(findThrough(node, corner.area));
            // The parts add up to 1 over all wall corners of the node, also those in other meshes.
            // If walls pass 3 and 1 and the balance is off by 2, the parts are 0.75 and 0.25, and
            // they become 4.5 and 1.5.
            const double part = std::abs(plain) / double(balance.walls), balanced = plain + part * off;
            // Dividing by conductivity and area turns the amount back into a slope along the
            // outward normal: 3 through an area of 0.5 at a conductivity of 2 gives 3.
            across.add(corner.area, float(balanced / double(findConductivity(node) * corner.area.length())));
            GuessedHeat heat{.heat = float(sources.areTold() ? balanced : plain)};
            // A balance that leaves hardly anything for the wall is right: it is insulated.
            const double most = std::abs(balanced), more = std::clamp(plain - double(heat.heat), -most, most);
            heat.others = {float(open * (balanced - double(heat.heat))), float(open * more)};
            heat.stored = float(part * sources.unsureMade * findMade(rate));
            // How much the result would move had the other rate been chosen.
            heat.byNearest = rate ? float(part * (findOut(findOther(rate)) - wanted)) : 0;
            heat.warming = rate ? float(part * sources.carried * own.takenUp.*rate) : 0;
            heat.passing = float(part) * balance.passing;
            guessed[corner.face] += heat;
        }
        // Without told sources the slope stays as it was, and only the guessed heat shows what the
        // balance would say.
        if (sources.areTold())
            across.writeTo(slopes_[size_t(node)]);
    }

    const DomainGeometry& mesh_;
    const FloatYOLVector& values_;
    const TripletYOLVector& velocities_;
    const FloatYOLVector* densities_; // null where the file has none, as the next ones
    const FloatYOLVector *conductivities_ = nullptr, *viscosities_ = nullptr;
    std::vector<ValuesOverTime::Rate> rates_; // how fast the values change; none where nothing tells it
    TripletYOLVector& slopes_;
    std::vector<float> outs_;
    std::vector<Corner> walls_; // by node
};

// The flows of all meshes; null for those that take no part.
class JoinedFlowsAtNodes {
  public:
    JoinedFlowsAtNodes(const GradientTask& task, Gradients& gradients)
        : task_(task), periodic_(findPeriodicNodes(task)), flows_(task.meshes.size()) {
        const auto& shared = task.joints.getNodes();
        const auto contacts =
            shared ? JointFaces::find({task.meshes.begin(), task.meshes.end()}, shared, task.results) : nullptr;
        // The function for periodic faces refers to the loop's own index, so FlowAtNodes may call
        // it only while it is being constructed.
        for (size_t i = 0; i < flows_.size(); ++i)
            if (takesPart(task.sources[i]))
                flows_[i] = std::make_unique<FlowAtNodes>(
                    *task.sources[i], task, findSidesOfFlow(task, i), task.joints.ofMeshes[i].nodes,
                    contacts ? contacts->getContacts(i) : std::span<const JointFaces::Contact>(),
                    [&](const std::vector<int>& face) { return periodic_->hasSides(i) && periodic_->isSide(i, face); },
                    gradients.atVertices[i]);
    }

    static bool takesPart(const std::unique_ptr<GradientSource>& source) {
        return source && source->velocity && !source->inElements;
    }

    // The marks are added up before each row, so that a row goes on beyond a joint or a periodic
    // side, and once more after the last, so that all meshes agree on which shared nodes are near.
    // With two rows, the elements around the second are still added in full.
    void balance() {
        constexpr int rows = 2; // from the walls inwards
        addUpAround<Mark>(&FlowAtNodes::areOnSides);
        for (int row = 0; row < rows; ++row) {
            addUpAround<Mark>(&FlowAtNodes::areNear);
            forAll(&FlowAtNodes::addRow);
        }
        addUpAround<Mark>(&FlowAtNodes::areNear);
        forAll(&FlowAtNodes::addElements);
        // A mesh that takes no part makes the balances at its joints unknown, as its share of the
        // elements there is missing. The marks and the sums beside walls just gain nothing from
        // it.
        addUpAround<NodeBalance>(&FlowAtNodes::balances, {unknown});
        forAll(&FlowAtNodes::lookBesideWalls);
        addUpAround<Inside>(&FlowAtNodes::besideWalls);
    }

    void correctSlopes(Gradients& gradients) {
        gradients.corrected.resize(flows_.size());
        gradients.inCells.resize(flows_.size());
        const std::vector<uint32_t> numbers = joinMeshesOfFlows(task_.joints.getNodes().get(), flows_.size());
        std::map<uint32_t, FlowTold> told;
        for (size_t i = 0; i < flows_.size(); ++i) {
            if (!flows_[i])
                continue;
            // Meshes joined into one flow share a fit, made when the first of them comes up. It
            // reads only the balances, which correcting slopes doesn't change, so the order of
            // meshes doesn't matter.
            if (!told.contains(numbers[i]))
                told.emplace(numbers[i], findToldBy(numbers, numbers[i]));
            task_.meshes[i]->getKept<GuessedHeatByVariable>()[task_.variable] =
                flows_[i]->correctSlopes(told.at(numbers[i]));
            gradients.corrected[i].onFaces = flows_[i]->findSlopesOnFaces();
        }
    }

  private:
    struct Mark {
        char is = 0;
        void operator+=(Mark other) { is |= other.is; }
        operator char() const { return is; }
    };

    void forAll(void (FlowAtNodes::*step)()) {
        for (const auto& flow : flows_)
            if (flow)
                (*flow.*step)();
    }
    // At nodes that lie in one place, also once they are turned. `untold`: in a mesh that takes no part.
    template <class Sum, class Values>
    void addUpAround(Values FlowAtNodes::*values, const Sum& untold = {}) {
        addUpCopies(values, untold);
        addUpAtJoints(values, untold);
    }
    template <class Sum, class Values>
    void addUpCopies(Values FlowAtNodes::*values, const Sum& untold) {
        const auto read = [&](const SharedNodes::Place& node) {
            return flows_[node.mesh] ? Sum{(*flows_[node.mesh].*values)[node.vertex]} : untold;
        };
        // All sums are read before any is written. With copies holding 1 and 2, both must get 3;
        // written at once, the second would read the new 3 and end at 5.
        std::vector<Sum> sums;
        for (size_t i = 0; i < periodic_->size(); ++i) {
            sums.push_back(read((*periodic_)[i]));
            for (const PeriodicNodes::Copy& copy : periodic_->getCopies(i))
                sums.back() += read(copy.node);
        }
        for (size_t i = 0; i < sums.size(); ++i)
            if (const auto& [mesh, vertex] = (*periodic_)[i]; flows_[mesh])
                (*flows_[mesh].*values)[vertex] = sums[i];
    }
    template <class Sum, class Values>
    void addUpAtJoints(Values FlowAtNodes::*values, const Sum& untold) {
        if (!task_.joints.getNodes())
            return;
        // Sized at the start, so the pointers gathered in `all` stay valid. Entries follow the
        // order of the mesh's joint nodes, by which the sums are written back.
        std::vector<std::vector<Sum>> atJoints(flows_.size());
        std::vector<std::vector<Sum>*> all;
        for (size_t i = 0; i < flows_.size(); ++i) {
            for (const int node : task_.joints.ofMeshes[i].nodes)
                atJoints[i].push_back(flows_[i] ? Sum{(*flows_[i].*values)[size_t(node)]} : untold);
            all.push_back(&atJoints[i]);
        }
        task_.joints.getNodes()->addUp(all);
        for (size_t i = 0; i < flows_.size(); ++i)
            for (size_t k = 0; flows_[i] && k < atJoints[i].size(); ++k)
                (*flows_[i].*values)[size_t(task_.joints.ofMeshes[i].nodes[k])] = atJoints[i][k];
    }

    FlowTold findToldBy(const std::vector<uint32_t>& numbers, uint32_t number) const {
        std::vector<Inside> inside;
        bool isChanging = false;
        for (uint32_t i = 0; i < flows_.size(); ++i) {
            if (!flows_[i] || numbers[i] != number)
                continue;
            isChanging |= flows_[i]->isChanging();
            // Nodes in one place hold the same summed balance by now, so only the first counts;
            // otherwise joints would weigh more in the fit than the rest of the flow.
            for (uint32_t node = 0; node < flows_[i]->balances.size(); ++node)
                if (flows_[i]->isInside(node) && isFirst({i, node}))
                    inside.push_back(flows_[i]->findInside(node));
        }
        return findTold(inside, isChanging, SharedNodes::isTemperature(task_.variable, task_.results));
    }
    // Of all that lie there.
    bool isFirst(const SharedNodes::Place& node) const {
        if (std::ranges::any_of(periodic_->findCopies(node), [&](const auto& copy) { return copy.node < node; }))
            return false;
        const SharedNodes* const shared = task_.joints.getNodes().get();
        const int64_t group = shared ? shared->findGroup(node) : -1;
        // If that first node lies in a mesh that takes no part, nothing is lost: the balance there
        // is unknown, and isInside has already refused it.
        return group < 0 || (*shared)[size_t(group)].front() == node;
    }

    const GradientTask& task_;
    const std::shared_ptr<const PeriodicNodes> periodic_;
    std::vector<std::unique_ptr<FlowAtNodes>> flows_;
};

} // namespace

void balanceFlowsAtNodes(const GradientTask& task, Gradients& gradients) {
    // Without a velocity at the nodes in any mesh there is nothing to balance, and the gradients
    // stay untouched.
    if (std::ranges::none_of(task.sources, JoinedFlowsAtNodes::takesPart))
        return;
    JoinedFlowsAtNodes flows(task, gradients);
    flows.balance();
    flows.correctSlopes(gradients);
}

} // namespace yol
