#include "Corvane/src/gradients/FlowsAtNodes.h"

#include "Corvane/src/gradients/HeatOfLayers.h"
#include "Corvane/src/gradients/SideCells.h"
#include "Corvane/src/sides/LinearFit.h"
#include "Corvane/src/sides/RelativeConductivities.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <utility>

namespace yol {

static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// Calls visit(other, way) for the corners of a face beside one of them, with the way there.
static void forBeside(const SidesAtNodes& sides, const SidesAtNodes::Face& face, const SidesAtNodes::Corner& own,
                      auto visit) {
    const TripletYOLVector& vertices = sides.solids[face.solid].mesh->getVertices();
    for (const SidesAtNodes::Corner& other : sides.cornersOf(face))
        if (&other != &own)
            visit(other, TripletD(vertices[other.node]) - TripletD(vertices[own.node]));
}

// Solvers differ in how they balance these; all others they balance in one way.
static bool mayHaveHexahedra(const std::vector<TemperatureAtNodes>& solids) {
    return std::ranges::any_of(solids, [](const TemperatureAtNodes& solid) {
        return solid.mesh && std::ranges::any_of(solid.mesh->getElementSets(), [](const ShapeSet* set) {
                   return set->getType() == ShapeType::Hexahedron || set->getType() == ShapeType::Polyhedron;
               });
    });
}

// Nodes inside tell what the solver has balanced: by that, they make about as much as those beside them.
static std::vector<HeatsAtNodes> findHeatsAsBalanced(const std::vector<TemperatureAtNodes>& solids,
                                                     const std::vector<std::vector<char>>& areOnSides) {
    constexpr double clear = 0.95, small = 0.003; // beside the unevenness of others, and what passes
    std::vector<HeatsAtNodes> best;
    double least = 0;
    for (const Balancing balancing : {Balancing::elements, Balancing::volumes, Balancing::alongEdges}) {
        std::vector<HeatsAtNodes> heats(solids.size());
        double uneven = 0, passing = 0;
        for (size_t s = 0; s < solids.size(); ++s)
            if (!areOnSides[s].empty()) {
                heats[s] = findHeats(solids[s], areOnSides[s], balancing);
                uneven += heats[s].uneven;
                passing += heats[s].passing;
            }
        if (best.empty() || uneven < clear * least) {
            best = std::move(heats);
            least = uneven;
        }
        if (least <= small * passing || !mayHaveHexahedra(solids))
            break;
    }
    return best;
}

FlowsAtNodes::FlowsAtNodes(const SidesAtNodes& sides)
    : sides_(sides), flows_(sides.sides.size(), unknown), made_(sides.sides.size(), unknown),
      isHeatTold_(sides.solids.size(), true), relative_(sides.solids.size(), 1) {
    std::vector<std::vector<char>> areOnSides(sides.solids.size());
    for (const Node& node : sides.nodes) {
        std::vector<char>& ofSolid = areOnSides[node.place.mesh];
        ofSolid.resize(sides.solids[node.place.mesh].mesh->getVertices().size());
        ofSolid[node.place.vertex] = 1;
    }
    const std::vector<HeatsAtNodes> heats = findHeatsAsBalanced(sides.solids, areOnSides);
    for (const Node& node : sides.nodes)
        heats_.push_back(heats[node.place.mesh].atNodes[node.place.vertex]);
    for (const HeatsAtNodes& ofSolid : heats)
        isStoredKnown_.push_back(ofSolid.isStoredKnown);
    shareGuessed(heats);
    takeMadeInBlocks(heats);
    areMadeEvenly_ = std::ranges::all_of(heats, &HeatsAtNodes::areMadeEvenly);
}

void FlowsAtNodes::shareGuessed(const std::vector<HeatsAtNodes>& heats) {
    guessed_.resize(flows_.size());
    for (const Node& node : sides_.nodes) {
        const std::vector<GuessedHeat>& guessed = heats[node.place.mesh].guessed;
        double area = 0;
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            area += areaOf(side);
        for (uint32_t side = node.firstSide; side < node.lastSide && !guessed.empty(); ++side)
            guessed_[side] = guessed[node.place.vertex] * float(1 / area);
    }
}

// In those that are a single element thick; of others the nodes inside tell it.
void FlowsAtNodes::takeMadeInBlocks(const std::vector<HeatsAtNodes>& heats) {
    HeatOfLayers layers(heats.size());
    const auto untoldAt = [&](const Node& node) { return heats[node.place.mesh].untold[node.place.vertex]; };
    const auto isWithinMaterial = [&](const Node& node) {
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            if (!sides_.goesOnBeyond(side, node))
                return false;
        return true;
    };
    std::vector<HeatOfLayers::Part> parts;
    sides_.forMeetings([&](std::span<const Node> meeting) {
        double heat = 0, passing = 0;
        parts.clear();
        for (const Node& node : meeting) {
            heat += heatOf(node);
            passing += std::abs(heatOf(node));
            if (untoldAt(node) > 0)
                parts.push_back({node.place.mesh, untoldAt(node)});
        }
        if (!parts.empty() && std::isfinite(heat) && std::ranges::all_of(meeting, isWithinMaterial))
            layers.add(heat, passing, parts);
    });
    const std::vector<double> made = layers.find();
    for (const Node& node : sides_.nodes)
        heatOf(node) -= made[node.place.mesh] * untoldAt(node);
    for (uint32_t solid = 0; solid < heats.size(); ++solid)
        isHeatTold_[solid] = heats[solid].isHeatTold && layers.isTold(solid);
}

// Of nodes that lie on no other side, and aren't in a joint.
std::vector<double> FlowsAtNodes::findFlowsWithinSides() {
    std::vector<double> flows(flows_.size(), unknown);
    for (const Node& node : sides_.nodes)
        if (node.lastSide == node.firstSide + 1 && !sides_.isJoint(node.firstSide))
            flows[node.firstSide] = heatOf(node) / areaOf(node.firstSide);
    return flows;
}

// At a node on a joint. `beside`: what flows through them next to it.
FlowsAtNodes::FreeSides FlowsAtNodes::findFreeSides(const Node& node, const std::vector<Mean>& beside) const {
    FreeSides free;
    for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
        if (sides_.isJoint(side))
            continue;
        else if (beside[side].weight > 0) {
            free.known += beside[side].get() * areaOf(side);
            free.areaOfKnown += areaOf(side);
        } else
            free.area += areaOf(side);
    return free;
}

// By these heats, which are as if all conducted alike. False when they don't tell it.
bool FlowsAtNodes::findConductivities() {
    constexpr double small = 0.01;
    if (!areMadeEvenly_)
        return false;
    RelativeConductivities relative(sides_.solids.size());
    const std::vector<Mean> besideFree = findBeside(findFlowsWithinSides());
    sides_.forMeetings([&](std::span<const Node> meeting) {
        const Node &one = meeting.front(), &other = meeting.back();
        if (meeting.size() == 2 && one.place.mesh != other.place.mesh) {
            const FreeSides ofOne = findFreeSides(one, besideFree), ofOther = findFreeSides(other, besideFree);
            // Where it isn't known what flows through the free sides of one solid, as between fins, it's as much there
            // as beside the joint on the other: they are as warm there.
            const double throughOne = ofOther.mean() * ofOne.area, throughOther = ofOne.mean() * ofOther.area;
            // What seems to come in may be made in the solid.
            const bool isCooled =
                throughOne <= small * std::abs(heatOf(other)) && throughOther <= small * std::abs(heatOf(one));
            if (isCooled)
                relative.compare(one.place.mesh, other.place.mesh, heatOf(one) - ofOne.known - throughOther,
                                 heatOf(other) - ofOther.known - throughOne, ofOne.isAny() || ofOther.isAny());
            else
                relative.compare(one.place.mesh, other.place.mesh);
        } else
            for (const Node& node : meeting)
                if (node.place.mesh != one.place.mesh)
                    relative.compare(one.place.mesh, node.place.mesh);
    });
    relative_ = relative.find();
    for (const Node& node : sides_.nodes)
        if (!relative_.empty())
            heatOf(node) *= relative_[node.place.mesh];
    return !relative_.empty();
}

// Nodes within a side tell what flows there, those beside them how it goes on to edges, and these to corners. No
// node lies within the rim of a sheet: what the faces leave over flows there, at the corners last. Bars have two
// such sides beside each other.
void FlowsAtNodes::find() {
    findMadeInJoints();
    for (const size_t mostUntold : {0, 0, 0, 1, 1, 2, 1, 1, 9}) {
        if (std::ranges::none_of(flows_, [](double flow) { return std::isnan(flow); }))
            break;
        std::vector<Mean> beside = findBeside(flows_);
        if (mostUntold > 0)
            takeSlopesAtCoats(beside);
        sides_.forMeetings([&](std::span<const Node> meeting) { findFlowsAt(meeting, beside, mostUntold); });
    }
}

// At its ends a joint makes as much as at the next nodes.
void FlowsAtNodes::findMadeInJoints() {
    constexpr int steps = 2; // to corners
    sides_.forMeetings([&](std::span<const Node> meeting) { findMadeBetween(meeting); });
    for (int step = 0; step < steps; ++step) {
        const std::vector<Mean> beside = findBeside(made_);
        for (size_t i = 0; i < made_.size(); ++i)
            if (std::isnan(made_[i]) && sides_.isJoint(uint32_t(i)))
                made_[i] = beside[i].get();
    }
    for (size_t i = 0; i < made_.size(); ++i)
        if (std::isnan(made_[i]) || jointOf(uint32_t(i)).getMade() == 0)
            made_[i] = 0;
    findMadeInLayers();
}

// All nodes of a single layer lie on its sides. Where as much seems to be made in the joints on both of them, or in one
// and to come in through the free side, the layer makes it, as a chip or a heater does.
void FlowsAtNodes::findMadeInLayers() {
    constexpr double alike = 0.5;
    struct Layer {
        std::vector<double> inJoints{}; // that seem to make heat, by area
        double free = 0, freeArea = 0;  // what seems to come in
        double made = 0;                // on each side, by area
        void findMade() {
            if (inJoints.size() == 1 && freeArea > 0)
                inJoints.push_back(free / freeArea);
            if (inJoints.size() < 2)
                return;
            const auto [least, most] = std::ranges::minmax(inJoints);
            if (least > alike * most || most < alike * least)
                made = inJoints[0];
        }
    };
    std::vector<Layer> layers(sides_.solids.size());
    for (const auto& [joint, heat] : joints_)
        if (heat.isOfLayer)
            layers[size_t(joint[0])].inJoints.push_back(heat.getMade());
    const auto isFree = [&](uint32_t side) { return sides_.sides[side].isCoat && !sides_.isJoint(side); };
    for (const Node& node : sides_.nodes)
        if (node.lastSide == node.firstSide + 1 && isFree(node.firstSide)) {
            layers[node.place.mesh].free += heatOf(node);
            layers[node.place.mesh].freeArea += areaOf(node.firstSide);
        }
    std::ranges::for_each(layers, &Layer::findMade);
    for (const Node& node : sides_.nodes)
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            if (isFree(side))
                heatOf(node) -= layers[node.place.mesh].made * areaOf(side);
    sides_.forMeetings([&](std::span<const Node> meeting) {
        const auto isInLayer = [&](const Node& node) { return layers[node.place.mesh].made != 0; };
        const auto count = std::ranges::count_if(meeting, isInLayer);
        if (count == 0)
            return;
        double heat = 0;
        for (const Node& node : meeting)
            for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
                heat += std::exchange(made_[side], 0) * areaOf(side) / 2;
        for (const Node& node : meeting)
            if (isInLayer(node))
                heatOf(node) -= heat / double(count);
    });
}

// What solids take in where they have no outer sides is made between them.
void FlowsAtNodes::findMadeBetween(std::span<const Node> meeting) {
    double heat = 0, area = 0;
    for (const Node& node : meeting) {
        heat += heatOf(node);
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            area += sides_.isJoint(side) ? areaOf(side) / 2 : unknown;
    }
    if (meeting.size() == 1 || std::isnan(heat / area))
        return;
    for (const Node& node : meeting)
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side) {
            made_[side] = heat / area;
            HeatOfJoint& joint = jointOf(side);
            joint.made += heat;
            joint.passing += std::abs(heatOf(node));
            joint.area += area;
            joint.isOfLayer |= sides_.sides[side].isThin;
        }
}

// On sides of which it isn't known, as it goes on from the other corners of their faces: it changes as it does
// there, but doesn't turn round.
std::vector<FlowsAtNodes::Mean> FlowsAtNodes::findBeside(const std::vector<double>& values) const {
    constexpr double faint = 1e-3;
    const auto isTold = [&](const Corner& corner) { return !std::isnan(values[corner.side]); };
    std::vector<uint32_t> numbers(values.size()); // of the fits, from 1
    std::vector<LinearFit> fits;
    std::vector<const Face*> ends; // of what is told
    for (const Face& face : sides_.faces) {
        const auto told = std::ranges::count_if(sides_.cornersOf(face), isTold);
        if (told == 0 || told == std::ssize(sides_.cornersOf(face)))
            continue;
        ends.push_back(&face);
        for (const Corner& corner : sides_.cornersOf(face))
            if (isTold(corner) && numbers[corner.side] == 0) {
                fits.emplace_back();
                numbers[corner.side] = uint32_t(fits.size());
            }
    }
    for (const Face& face : sides_.faces)
        for (const Corner& own : sides_.cornersOf(face))
            if (const uint32_t number = numbers[own.side]; number > 0)
                forBeside(sides_, face, own, [&](const Corner& other, const TripletD& way) {
                    if (isTold(other))
                        fits[number - 1].add(way, values[other.side] - values[own.side]);
                });
    std::vector<TripletD> changes(fits.size());
    for (size_t i = 0; i < fits.size(); ++i) {
        fits[i].hold(faint);
        fits[i].solve(changes[i], 0);
    }
    std::vector<Mean> beside(values.size());
    for (const Face* const face : ends)
        for (const Corner& own : sides_.cornersOf(*face))
            if (const double told = values[own.side]; !std::isnan(told))
                forBeside(sides_, *face, own, [&](const Corner& other, const TripletD& way) {
                    if (isTold(other))
                        return;
                    const double weight = 1 / way.dot(way), change = changes[numbers[own.side] - 1].dot(way);
                    beside[other.side].sum += (told + std::clamp(change, -std::abs(told), std::abs(told))) * weight;
                    beside[other.side].weight += weight;
                });
    return beside;
}

// So much passes a thin layer on another solid that what it leaves over is no measure for its rim: the slopes along
// the layer are. Ribs a single element wide are no layers, and no nodes lie within their joints.
void FlowsAtNodes::takeSlopesAtCoats(std::vector<Mean>& beside) const {
    constexpr double tall = 2; // rims, beside the layer
    std::vector<char> haveWideJoints(sides_.solids.size());
    for (const auto& [joint, heat] : joints_)
        haveWideJoints[size_t(joint[0])] |= heat.area > 0;
    const auto isAtJoint = [&](const Side& side) {
        const Face& face = sides_.faces[side.firstFace];
        if (!face.isJoint())
            return side.isCoat && haveWideJoints[face.solid];
        const auto joint = joints_.find(jointOf(face));
        return joint != joints_.end() && joint->second.area > 0;
    };
    for (const Node& node : sides_.nodes) {
        const std::span<const Side> sides =
            std::span(sides_.sides).subspan(node.firstSide, node.lastSide - node.firstSide);
        const Triplet& slope = (*sides_.solids[node.place.mesh].slopes)[node.place.vertex];
        double atJoint = 0; // the largest area
        for (const Side& side : sides)
            atJoint = std::max(atJoint, isAtJoint(side) ? side.area : 0);
        if (slope.isUndefined())
            continue;
        for (size_t i = 0; i < sides.size(); ++i)
            if (Mean& flow = beside[node.firstSide + i]; flow.weight == 0 && !sides[i].isThin && !sides[i].isCoat &&
                                                         !sides_.isJoint(node.firstSide + uint32_t(i)) &&
                                                         sides[i].area > 0 && sides[i].area < tall * atJoint)
                flow = {findFlow(TripletD(slope), getConductivity(node.place))
                            .dot(TripletD(sides[i].outwards / sides[i].outwards.length())),
                        1, true};
    }
}

// All heat stays between the solids: nothing flows through the outer sides, rather than as much into one as out of
// another.
void FlowsAtNodes::closeSides(double heat) {
    double area = 0;
    for (const uint32_t side : chosen_)
        area += areaOf(side);
    for (const uint32_t side : chosen_)
        if (!isKnown(side))
            flows_[side] = heat / area;
}

// What several solids take in where they meet comes through their outer sides, and each has the rest from the
// others.
void FlowsAtNodes::findFlowsAt(std::span<const Node> meeting, const std::vector<Mean>& beside, size_t mostUntold) {
    constexpr double nothing = 1e-3;
    const bool isAnyBeyond = meeting.size() > 1;
    double heat = 0, passing = 0;
    std::vector<uint32_t>& sides = chosen_;
    sides.clear();
    for (const Node& node : meeting) {
        heat += heatOf(node);
        passing += std::abs(heatOf(node));
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            if (!isAnyBeyond || !sides_.isJoint(side))
                sides.push_back(side);
            else
                heat -= made_[side] * areaOf(side) / 2; // the other solid has this side, too
    }
    if (isAnyBeyond && std::abs(heat) <= nothing * passing)
        closeSides(heat);
    if (!divide(heat, sides, beside, mostUntold) || !isAnyBeyond)
        return;
    findFlowsBetween(meeting, beside, mostUntold);
}

// What comes in through a joint leaves the solid beyond. First come solids with a single side of which it isn't
// known, as they have nothing to share out, then the best conductors: beside the edges of thin layers poor ones
// have far too large elements.
void FlowsAtNodes::findFlowsBetween(std::span<const Node> meeting, const std::vector<Mean>& beside, size_t mostUntold) {
    std::vector<uint32_t>& sides = chosen_;
    const auto findUnknown = [&](const Node& node) {
        sides.clear();
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            if (!isKnown(side))
                sides.push_back(side);
    };
    const auto orderOf = [&](const Node* node) {
        findUnknown(*node);
        return std::pair(sides.size() > 1, -std::fmax(getConductivity(node->place).dot({1, 1, 1}), 0.));
    };
    left_.clear();
    for (const Node& node : meeting)
        left_.push_back(&node);
    while (!left_.empty()) {
        const auto next = std::ranges::min_element(left_, {}, orderOf);
        const Node& node = **next;
        left_.erase(next);
        double heat = heatOf(node);
        for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
            heat -= isKnown(side) ? flows_[side] * areaOf(side) : 0;
        findUnknown(node);
        if (sides.empty())
            takeRest(heat, node);
        else if (!divide(heat, sides, beside, mostUntold))
            return;
        for (const uint32_t side : sides)
            tellBeyond(side, meeting);
    }
}

// Other solids have told what flows on each side. The joint may make heat, too, as by friction.
void FlowsAtNodes::takeRest(double heat, const Node& node) {
    std::optional<uint32_t> largest;
    const auto sizeOf = [&](uint32_t side) { return std::abs(flows_[side]) * areaOf(side); };
    for (uint32_t side = node.firstSide; side < node.lastSide; ++side)
        if (sides_.isJoint(side) && (!largest || sizeOf(side) > sizeOf(*largest)))
            largest = side;
    if (largest)
        flows_[*largest] += heat / areaOf(*largest);
}

// Calls visit(other) for the same side as the solid beyond a joint has it.
void FlowsAtNodes::forBeyond(uint32_t side, std::span<const Node> meeting, auto visit) const {
    const Face& face = sides_.firstFaceOf(side);
    for (const Node& node : meeting)
        for (uint32_t other = node.firstSide; other < node.lastSide; ++other)
            if (const Face& beyond = sides_.firstFaceOf(other);
                beyond.solid == uint32_t(face.touched) && beyond.touched == int(face.solid) &&
                SideCells::cosine(beyond.area, face.area) < -SideCells::sameSide)
                visit(other);
}

void FlowsAtNodes::tellBeyond(uint32_t side, std::span<const Node> meeting) {
    forBeyond(side, meeting, [&](uint32_t other) {
        if (!isKnown(other))
            flows_[other] = (made_[side] - flows_[side]) * areaOf(side) / areaOf(other);
    });
}

// Shares out what comes in through some sides. On each it is as beside the node, and what that is off by belongs
// most to those through which most comes. False when that must wait for others.
bool FlowsAtNodes::divide(double heat, std::span<const uint32_t> sides, const std::vector<Mean>& beside,
                          size_t mostUntold) {
    constexpr double least = 0.01; // that a side may be off by, beside what all are
    constexpr double rough = 3;    // as much more are slopes at a node off than what goes on from others
    if (std::ranges::all_of(sides, [&](uint32_t side) { return isKnown(side); }))
        return true;
    double left = heat, area = 0, areaOfOthers = 0; // of which nothing is known beside the node
    size_t untold = 0;
    for (const uint32_t side : sides) {
        const bool isTold = beside[side].weight > 0;
        (isTold ? area : areaOfOthers) += areaOf(side);
        left -= isTold ? beside[side].get() * areaOf(side) : 0;
        untold += !isTold || beside[side].isRough; // others may still tell more
    }
    if (sides.size() > 1 && untold > mostUntold)
        return false;
    const auto findWeight = [&](uint32_t side) {
        if (areaOfOthers > 0)
            return beside[side].weight > 0 ? 0 : areaOf(side);
        const double flow =
            (beside[side].isRough ? rough : 1) * std::abs(beside[side].get()) + least * std::abs(left) / area;
        return std::pow(flow * areaOf(side), 2);
    };
    double weight = 0;
    for (const uint32_t side : sides)
        weight += findWeight(side);
    for (const uint32_t side : sides)
        flows_[side] = (beside[side].weight > 0 ? beside[side].get() : 0) +
                       (weight > 0 ? left * findWeight(side) / weight / areaOf(side) : 0);
    return true;
}

} // namespace yol
