#pragma once

#include <array>

namespace yol {

// Whether a gap, grease or the like holds up what spreads through two solids: heat, or a current. Then the more of it
// passes their joint at some place, the further the scalar falls there, and so it does on the last half elements on
// both sides. Elements can't resolve all that it does around corners, beside a third solid, and while the two have
// hardly met, when it changes the faster the nearer it gets to the joint: so they lead to two values without a gap,
// too.
//
// Two kinds of evidence tell these apart, as neither does everywhere. Where the conductivities of two materials are
// known, both sides must conduct the same heat: then one of them may still change much, as a plate does below a small
// chip. Where they aren't, only the pattern is left, and that takes two steady sides and a greater fall. Least is
// enough in parts of one material: to miss a gap there mixes the slopes of both, which costs more than a needless one.
class Resistance {
  public:
    struct Half { // of the way between the middles of two elements
        double fall = 0;
        double bend = 0; // how much of that the slope in the element doesn't tell
        double heat = 0; // by area; 0 where the conductivity is unknown
    };
    // `fall`: in the joint itself.
    void add(double area, double fall, const std::array<Half, 2>& halves);
    bool isClearInOneMaterial() const;
    bool isClearBetweenMaterials() const;

  private:
    struct Side { // products
        double held = 0, bends = 0, straight = 0, heats = 0;
        bool isSteady(double most) const { return bends < most * straight; }
    };
    bool isBeyond(double least) const;
    bool isSameHeat() const;
    bool isOneSteady(double most) const { return sides_[0].isSteady(most) || sides_[1].isSteady(most); }
    bool areBothSteady(double most) const { return sides_[0].isSteady(most) && sides_[1].isSteady(most); }

    std::array<Side, 2> sides_;
    double changes_ = 0, falls_ = 0; // squares
    double onWay_ = 0, held_ = 0;    // of what both halves change by together, and of that with the fall
    double heats_ = 0;               // of both sides
};

} // namespace yol
