#pragma once

#include "Corvane/src/variables/SideCells.h"

namespace yol {

// What lies in the joints of solids, such as a coat, and lets less heat pass than the temperatures on both sides tell.
// Gives the part that passes by open face; 0 where only the balances of the cells tell what flows: as much needn't
// leave one solid as enters the other.
class JointCoats {
  public:
    explicit JointCoats(const SideCells& sides) : sides_(sides) {}

    std::vector<float> assumeNone() const;
    // By the flows outwards: `direct`, as the temperatures tell them, and `balanced`, as the balances do.
    // `conductivities`: of the cells, across these faces.
    std::vector<float> judge(const std::vector<float>& direct, const std::vector<float>& balanced,
                             const std::vector<float>& conductivities) const;

  private:
    struct Joint {                                 // what its faces tell together
        size_t fewest = SIZE_MAX;                  // open ones of a cell: the balances of such cells tell most
        double direct = 0, both = 0, balanced = 0; // squares and products of their flows
        float part = 0;                            // of the direct flow, that passes; 0 when nothing tells it
    };
    std::vector<Joint> findJoints(const std::vector<float>& direct, const std::vector<float>& balanced) const;
    // By joint, whether not as much heat leaves one solid as enters the other.
    std::vector<char> findUneven(const std::vector<float>& direct, const std::vector<float>& balanced,
                                 const std::vector<float>& conductivities) const;

    const SideCells& sides_;
};

} // namespace yol
