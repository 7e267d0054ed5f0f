#pragma once

#include "Corvane/src/sides/ScatterToNode.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/FrameMotion.h"

namespace yol {

// The nodes that domains have in common where they touch. Values that are given at nodes decide, then the highest
// boundary level. What each domain sees from its own frame is the same there as seen from outside.
class ScatterToNode::Joints {
  public:
    explicit Joints(ScatterToNode& all);
    void combine();

  private:
    using Place = SharedNodes::Place;

    bool isSameInCopies() const;
    bool isBetweenFrames(const HangingNode& node) const { return frames_[node.place.mesh] != frames_[node.neighbour]; }
    void convert(const std::vector<FrameMotion>& motions, const Place& place, WeightedMean& value) const;
    signed char getLevel(const Place& place) const;
    WeightedMean getMean(const Place& place, bool fromOutside) const;
    // With what other blocks on that side of a joint have there.
    WeightedMean getWholeMean(const Place& place, bool fromOutside, bool areWaysKnown) const;
    double findShare(const Place& place) const; // 0 where the ways don't tell it
    double findWholeShare(const Place& place) const;
    void weigh(WeightedMean& mean, const Place& place) const;

    bool isOnWall(const Place& place) const;
    void findBeyond();
    void combineGroup(std::span<const Place> places);
    void addBeyond(size_t hanging);

    const ScatterToNode& all_;
    std::vector<Domain*> domains_;
    std::vector<char> hasValues_; // others have none at their rims either
    const std::vector<const DomainGeometry*> meshes_;
    const Conductivities& conductivities_;
    const SharedNodes& shared_;
    std::vector<size_t> frames_;
    std::vector<FrameMotion> outwards_, back_;

    struct Beyond { // a hanging node
        WeightedMean mean;
        bool areWaysKnown = false;
    };
    std::vector<Beyond> beyond_;
};

} // namespace yol
