#pragma once

#include "Corvane/src/gradients/HeatsAtNodes.h"
#include "Corvane/src/gradients/SidesAtNodes.h"

#include <map>

namespace yol {

// What flows through the sides of solids at their nodes. What the elements around a node take from it has come through
// the sides on which it lies.
class FlowsAtNodes {
  public:
    explicit FlowsAtNodes(const SidesAtNodes& sides);

    // For solids of which no file tells how they conduct beside each other; until then, all do alike. False when heat
    // doesn't tell it.
    bool findConductivities();
    void find();

    // False for those of which nothing tells how much heat they make.
    bool isHeatTold(size_t solid) const { return isHeatTold_[solid]; }
    // Whether it warms up or cools down, and the balances tell how much heat that takes.
    bool isStoredKnown(size_t solid) const { return isStoredKnown_[solid]; }
    double operator[](uint32_t side) const { return flows_[side]; } // what comes in, by area
    // What that depends on, by area.
    const GuessedHeat& getGuessed(uint32_t side) const { return guessed_[side]; }
    TripletD getConductivity(const SharedNodes::Place& node) const {
        return sides_.solids[node.mesh].getConductivity(int(node.vertex)) * relative_[node.mesh];
    }

  private:
    using Face = SidesAtNodes::Face;
    using Corner = SidesAtNodes::Corner;
    using Side = SidesAtNodes::Side;
    using Node = SidesAtNodes::Node;
    struct Mean { // by area, of what is told beside a side
        double sum = 0, weight = 0;
        bool isRough = false;
        double get() const { return sum / weight; } // unknown without any
    };
    struct HeatOfJoint {
        double made = 0, passing = 0, area = 0;
        bool isOfLayer = false; // a single element leads to its other side
        // By area. Little beside what passes is left out: solvers that balance volumes around the nodes seem to make
        // some.
        double getMade() const {
            constexpr double little = 0.1;
            return std::abs(made) < little * passing ? 0 : made / area;
        }
    };

    struct FreeSides {                               // at a node
        double known = 0, areaOfKnown = 0, area = 0; // the heat that comes in through some; the last: of all others
        bool isAny() const { return areaOfKnown + area > 0; }
        double mean() const { return areaOfKnown > 0 ? known / areaOfKnown : 0; }
    };

    std::vector<double> findFlowsWithinSides();
    FreeSides findFreeSides(const Node& node, const std::vector<Mean>& beside) const;
    void shareGuessed(const std::vector<HeatsAtNodes>& heats);
    void takeMadeInBlocks(const std::vector<HeatsAtNodes>& heats);
    void findMadeInJoints();
    void findMadeBetween(std::span<const Node> meeting);
    void findMadeInLayers();
    std::vector<Mean> findBeside(const std::vector<double>& values) const;
    void takeSlopesAtCoats(std::vector<Mean>& beside) const;
    void findFlowsAt(std::span<const Node> meeting, const std::vector<Mean>& beside, size_t mostUntold);
    void closeSides(double heat);
    void findFlowsBetween(std::span<const Node> meeting, const std::vector<Mean>& beside, size_t mostUntold);
    void takeRest(double heat, const Node& node);
    void forBeyond(uint32_t side, std::span<const Node> meeting, auto visit) const;
    void tellBeyond(uint32_t side, std::span<const Node> meeting);
    bool divide(double heat, std::span<const uint32_t> sides, const std::vector<Mean>& beside, size_t mostUntold);

    double& heatOf(const Node& node) { return heats_[size_t(&node - sides_.nodes.data())]; }
    bool isKnown(uint32_t side) const { return !std::isnan(flows_[side]); }
    double areaOf(uint32_t side) const { return sides_.sides[side].area; }
    using Joint = std::array<int, 3>; // a solid, its face set there, and what it touches
    static Joint jointOf(const Face& face) { return {int(face.solid), face.faceSet, face.touched}; }
    HeatOfJoint& jointOf(uint32_t side) { return joints_[jointOf(sides_.firstFaceOf(side))]; }

    const SidesAtNodes& sides_;
    std::vector<double> heats_;        // that come in at each node
    std::vector<double> flows_;        // by side
    std::vector<GuessedHeat> guessed_; // by side
    std::vector<double> made_;         // by side in a joint, by area: friction or a current heats both solids
    std::vector<bool> isHeatTold_, isStoredKnown_; // by solid
    bool areMadeEvenly_ = true;                    // the heats, within each solid
    std::vector<double> relative_;                 // conductivities of the solids, where the file has none
    std::map<Joint, HeatOfJoint> joints_;
    std::vector<uint32_t> chosen_;
    std::vector<const Node*> left_;
};

} // namespace yol
