#pragma once

#include <array>
#include <cmath>
#include <limits>

namespace yol {

// Whether a gap, grease or the like holds up what spreads through two solids: heat, or a current. Then the more of it
// passes their joint at some place, the further the scalar falls there, as it does on the last half elements on both
// sides. Without a gap these lead to two values as well where they can't resolve how the scalar changes: beside a third
// solid, where both conduct other heat, and while the two have hardly met, when it changes the faster the nearer it
// gets to the joint.
class Resistance {
  public:
    struct Half { // of the way between the middles of two elements
        double fall = 0;
        double bend = 0; // how much of that the slope in the element doesn't tell
        double heat = std::numeric_limits<double>::quiet_NaN(); // by area, where it is known
    };
    // `fall`: in the joint itself.
    void add(double area, double fall, const std::array<Half, 2>& halves);
    // Whether the scalar falls in the joint by this share of what it does on both halves, or by more.
    bool isClear(double least) const;

  private:
    struct Side { // products
        double held = 0, bends = 0, straight = 0, heats = 0;
        bool isSettled() const;
    };
    bool isSameHeat() const;

    std::array<Side, 2> sides_;
    double changes_ = 0, heats_ = 0; // the latter: of both sides
};

} // namespace yol
