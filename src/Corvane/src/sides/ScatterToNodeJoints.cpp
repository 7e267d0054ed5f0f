/*
 * Gives nodes in which several domains meet one common mean. combine() first takes what lies
 * beyond each hanging node from means that are still untouched, then merges every group of shared
 * nodes and writes the result back to its members, and at last adds the part beyond to the hanging
 * nodes. A mesh number below domains_.size() points into domains_, a higher one into finished_,
 * whose values are read but never changed. Velocities seen from unlike frames are turned to the
 * outer frame, merged there and turned back for each domain.
 */
#include "Corvane/src/sides/ScatterToNodeJoints.h"

#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/Utilities/parallelFor.h"

#include <climits>

namespace yol {

ScatterToNode::Joints::Joints(ScatterToNode& all)
    : all_(all), meshes_(all.getMeshes()), conductivities_(*all.conductivities_), shared_(*conductivities_.getNodes()),
      frames_(meshes_.size()) {
    for (auto& [path, domain] : all.domains_) {
        domains_.push_back(&domain);
        hasValues_.push_back(!domain.variable->getElementSetNames().empty() ||
                             !domain.variable->getFaceSetNames().empty());
    }
    // For anything but such a velocity frames_ keeps its zeros, so no two meshes differ in their
    // frame, and outwards_ and back_ can stay empty because convert() is then never called.
    if (all.velocityAtRest_.empty())
        return;
    frames_ = StationaryFrame::findFrames(meshes_, all.results_);
    for (const DomainGeometry* mesh : meshes_) {
        outwards_.emplace_back(all.results_, mesh->getName(), true);
        back_.emplace_back(all.results_, mesh->getName(), false);
    }
}

void ScatterToNode::Joints::combine() {
    findBeyond(); // before these means change
    parallelFor(shared_.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t group = begin; group < end; ++group)
            combineGroup(shared_[group]);
    });
    // This must follow the groups: combineGroup() overwrites the mean of a node, and a part beyond
    // that was added earlier would also spread to the others of its group.
    for (size_t i = 0; i < beyond_.size(); ++i)
        addBeyond(i);
}

// Beyond a joint there may be other copies of the flow than the one whose means are here.
bool ScatterToNode::Joints::isSameInCopies() const {
    struct Means {
        size_t size() const { return all.size(); }
        bool has(size_t node) const { return node < size() && all[node].weight > 0; }
        const Triplet& operator[](size_t node) const { return all[node].mean; }
        std::span<const WeightedMean> all;
    };
    if (std::ranges::all_of(shared_.getHanging(), [](const HangingNode& node) { return node.moved == 0; }))
        return true;
    const std::shared_ptr<const PeriodicNodes> periodic = all_.findPeriodicNodes();
    std::vector<Means> ofMeshes(meshes_.size());
    for (size_t i = 0; i < domains_.size(); ++i)
        if (periodic->hasSides(i))
            ofMeshes[i].all = {domains_[i]->means.data(), domains_[i]->means.size()};
    return periodic->areSame(*domains_[0]->variable, ofMeshes);
}

void ScatterToNode::Joints::convert(const std::vector<FrameMotion>& motions, const Place& place,
                                    WeightedMean& value) const {
    if (value.weight != 0)
        value.mean = motions[place.mesh].convert(value.mean, meshes_[place.mesh]->getVertices()[place.vertex]);
}

signed char ScatterToNode::Joints::getLevel(const Place& place) const {
    if (place.mesh < domains_.size())
        return domains_[place.mesh]->levels[place.vertex];
    // Given values outrank each boundary level, which is a signed char, too; a node without one
    // ranks with those that no boundary has reached.
    const bool isGiven = all_.finished_[place.mesh - domains_.size()].values.has(place.vertex);
    return isGiven ? SCHAR_MAX : static_cast<signed char>(-1);
}

WeightedMean ScatterToNode::Joints::getMean(const Place& place, bool fromOutside) const {
    WeightedMean mean;
    if (place.mesh < domains_.size())
        mean = domains_[place.mesh]->means[place.vertex];
    else if (const SetValues& values = all_.finished_[place.mesh - domains_.size()].values; values.has(place.vertex))
        mean = WeightedMean(values[place.vertex], 1);
    if (fromOutside)
        convert(outwards_, place, mean);
    return mean;
}

WeightedMean ScatterToNode::Joints::getWholeMean(const Place& place, bool fromOutside, bool areWaysKnown) const {
    const SharedVertices& blocks = shared_.getBlocks();
    const int64_t group = blocks.findGroup(place);
    WeightedMean whole;
    // Only places of the same level are summed up, so that a mean from a boundary isn't mixed with
    // one from elements.
    for (const Place& each : group < 0 ? std::span(&place, 1) : blocks[size_t(group)])
        if (getLevel(each) == getLevel(place)) {
            WeightedMean mean = getMean(each, fromOutside);
            if (areWaysKnown)
                weigh(mean, each);
            whole += mean;
        }
    return whole;
}

double ScatterToNode::Joints::findShare(const Place& place) const {
    // A share of 0 stands for unknown, as on nodes with a value from a boundary: callers test for
    // it before they use shares as weights.
    return all_.jointWays_ && getLevel(place) < 0 ? all_.jointWays_->findShare(place) : 0;
}

// Of all that have the node in common, whose mean each of them has.
double ScatterToNode::Joints::findWholeShare(const Place& place) const {
    const int64_t group = shared_.findGroup(place);
    double whole = 0;
    for (const Place& each : group < 0 ? std::span(&place, 1) : shared_[size_t(group)])
        whole += findShare(each);
    return whole;
}

void ScatterToNode::Joints::weigh(WeightedMean& mean, const Place& place) const {
    // The share replaces the weight from the elements; a mean without weight has no value and must
    // not gain one here.
    if (mean.weight > 0)
        mean.weight = float(findShare(place));
}

// Of this block or of another one that has the node, too.
bool ScatterToNode::Joints::isOnWall(const Place& place) const {
    const auto isOnOwnWall = [&](const Place& each) {
        return each.mesh < domains_.size() && domains_[each.mesh]->isOnWall(each.vertex);
    };
    const int64_t group = shared_.findGroup(place);
    return group < 0 ? isOnOwnWall(place) : std::ranges::any_of(shared_[size_t(group)], isOnOwnWall);
}

// A wall takes what others have there. Within the flow beyond the joint, where a round one may lie, they have none.
void ScatterToNode::Joints::findBeyond() {
    const bool isSame = isSameInCopies();
    for (const HangingNode& node : shared_.getHanging()) {
        const auto& [own, neighbour, corners, weights, moved] = node;
        Beyond& beyond = beyond_.emplace_back();
        // The entry stays without weight but must exist, since addBeyond() finds it by the index
        // of the hanging node.
        if (moved != 0 && !isSame)
            continue;
        // Shares and the weights of elements can't be balanced against each other, so one unknown
        // share makes all corners keep their own weights.
        beyond.areWaysKnown = findShare(own) > 0 && std::ranges::all_of(corners, [&](uint32_t corner) {
                                  return findShare({neighbour, corner}) > 0;
                              });
        const bool isOfWall = neighbour < domains_.size() && domains_[neighbour]->wallCells && isOnWall(own);
        // Each of several blocks beyond the joint has a hanging node of its own unless all are of one material.
        const bool isOneMaterial = all_.jointWays_ && all_.jointWays_->areOneMaterial(own.mesh, neighbour);
        const double whole = beyond.areWaysKnown ? double(weights[0]) + weights[1] + weights[2] : 1;
        double way = 0, part = 0;
        for (size_t i = 0; i < corners.size(); ++i) {
            const Place corner{neighbour, corners[i]};
            if (weights[i] == 0 || (isOfWall && !isOnWall(corner)))
                continue;
            WeightedMean mean;
            if (isOneMaterial || !beyond.areWaysKnown)
                mean = getWholeMean(corner, isBetweenFrames(node), beyond.areWaysKnown);
            else {
                mean = getMean(corner, isBetweenFrames(node));
                weigh(mean, corner);
            }
            if (beyond.areWaysKnown && mean.weight > 0) { // the value lies between them as the way to it does
                part += weights[i] / whole;
                way += weights[i] / whole / double(mean.weight);
                mean.weight = 1;
            }
            beyond.mean += mean * (weights[i] / whole);
        }
        // With corners of weights 0.5 and 0.5 and shares 2 and 4, way is 0.25 + 0.125 = 0.375 and
        // part is 1, which gives 1 / 0.375 = 2.67. If the second one has no value, part is 0.5 and
        // way 0.25: the weight is 1, half the share of the first.
        if (beyond.areWaysKnown)
            beyond.mean.weight = way > 0 ? float(part * part / way) : 0;
        if (moved != 0 && domains_[0]->variable->isVector())
            beyond.mean.mean = shared_.getPassages()->getMove(neighbour, moved).transformDirection(beyond.mean.mean);
    }
}

void ScatterToNode::Joints::combineGroup(std::span<const Place> places) {
    // Levels of -1, 0 and 2 leave the place with 2 alone to give the mean, while the others just
    // receive it.
    signed char best = -1;
    bool areFramesAlike = true;
    for (const Place& place : places) {
        best = std::max(best, getLevel(place));
        areFramesAlike &= frames_[place.mesh] == frames_[places[0].mesh];
    }
    const bool isOfHeat = conductivities_.areKnown(places);
    const bool areKnown = std::ranges::all_of(places, [&](const Place& place) { return findShare(place) > 0; });
    WeightedMean mean;
    for (const Place& place : places)
        if (getLevel(place) == best) {
            WeightedMean own = getMean(place, !areFramesAlike);
            if (areKnown)
                weigh(own, place);
            // The ratio refers to the first place throughout, so that the weights of all places
            // have one scale.
            mean += own * (isOfHeat ? conductivities_.findRatio(places[0], place) : 1);
        }
    for (const Place& place : places)
        if (place.mesh < domains_.size() && hasValues_[place.mesh]) {
            WeightedMean& own = domains_[place.mesh]->means[place.vertex];
            // The weight comes along with the mean, as addBeyond() needs it to balance the part
            // beyond.
            own = mean;
            if (!areFramesAlike)
                convert(back_, place, own);
        }
}

void ScatterToNode::Joints::addBeyond(size_t hanging) {
    const HangingNode& node = shared_.getHanging()[hanging];
    const auto& [domain, vertex] = node.place;
    if (domain >= domains_.size() || !hasValues_[domain] || domains_[domain]->levels[vertex] >= 0)
        return;
    const Beyond& beyond = beyond_[hanging];
    WeightedMean& mean = domains_[domain]->means[vertex];
    if (node.neighbour >= domains_.size() && beyond.mean.weight > 0) // whose values are given
        mean = {};
    if (isBetweenFrames(node))
        convert(outwards_, node.place, mean);
    // The mean is by now that of the whole group, so its weight must be the shares of all its
    // members, not that of this domain alone.
    if (beyond.areWaysKnown && mean.weight > 0)
        mean.weight = float(findWholeShare(node.place));
    // Both summands are seen from outside here, as findBeyond() has taken the corners in the same
    // way; only their sum may be turned back.
    mean += beyond.mean * conductivities_.findRatio(node.place, {node.neighbour, node.nodes[0]});
    if (isBetweenFrames(node))
        convert(back_, node.place, mean);
}

} // namespace yol
