#pragma once

#include "Corvane/src/gradients/CellFlows.h"

#include <set>

namespace yol {

// What lies in the joints of solids, such as a coat, and lets less heat pass than the temperatures on both sides tell.
// Gives the part that passes by open face; 0 where only the balances of the cells tell what flows: as much needn't
// leave one solid as enters the other.
class JointCoats {
  public:
    // What the balances of the cells tell.
    struct Balances {
        std::vector<float> flows{}; // outwards, by area and open face
        std::vector<float> made{};  // by volume and cell; unknown in thin solids, which are taken to make none
    };
    // In place of a part: the solid beyond tells what flows, and as much leaves this one.
    static constexpr float passedOn = -1;
    // The same where the joint makes heat, and is as warm as the solid beyond tells. `resistances`: of that one's cell
    // to the own one's.
    static float findPartOfHeated(float resistances) { return passedOn - 1 - resistances; }
    // What flows out by such a part below 0. `beyond`: out of that solid.
    static float findFlow(float direct, float beyond, float part) {
        return part == passedOn ? -beyond : direct + (direct + beyond) * (passedOn - 1 - part);
    }

    explicit JointCoats(const CellFlows& inside) : inside_(inside), sides_(inside.sides) {}

    std::vector<float> assumeNone() const;
    struct Judgement {
        std::vector<float> parts;
        std::set<uint32_t> doubtful{}; // the meshes of thin solids whose temperatures other flows explain as well
        bool isAnyHeated = false;      // whether the parts would be others if no joint made heat
    };
    // `direct`: the flows outwards as the temperatures tell them. `mayMakeHeat`: whether the balances may tell that a
    // joint makes heat.
    Judgement judge(const std::vector<float>& direct, const Balances& balances, bool mayMakeHeat = true) const;

  private:
    struct Joint {                                 // what its faces tell together
        size_t fewest = SIZE_MAX;                  // open ones of a cell: the balances of such cells tell most
        double direct = 0, both = 0, balanced = 0; // squares and products of their flows
        double unsure = 0;                         // squares of what other timesteps get wrong in the balances
        float part = 0;                            // of the direct flow, that passes; 0 when nothing tells it
        double doubtful = 0;                       // the part of it that may pass or not

        void findPart(bool isMatched); // whether its faces meet one to one
    };
    std::vector<Joint> findJoints(const std::vector<float>& direct, const std::vector<float>& balanced) const;
    std::set<uint32_t> findDoubtful(const std::vector<Joint>& joints, const std::vector<float>& direct,
                                    const std::vector<float>& balanced) const;
    // By joint, whether not as much heat leaves one solid as enters the other.
    std::vector<char> findUneven(const std::vector<float>& direct, const std::vector<float>& balanced,
                                 const std::vector<float>& made) const;

    const CellFlows& inside_;
    const SideCells& sides_;
};

} // namespace yol
