#pragma once

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Utilities/ScratchList.h"

#include <span>
#include <vector>

namespace yol {

class TROVDIImp;

// The walls of a flow may have values of their own beside those that are shown (ValuesOfWalls.h). A gradient follows
// from what is shown, but at the nodes on walls from their own: off them, the leap between the two is no slope of the
// flow, as the solver may only model the thin layer in which it happens.
class SlopesOnWalls {
  public:
    static std::shared_ptr<const SlopesOnWalls> find(const DomainGeometry& mesh, TROVDIImp& results);
    SlopesOnWalls(const DomainGeometry& mesh, const std::vector<int>& walls);

    struct AtNode {
        int node;
        Triplet slope;
    };
    using Slopes = std::vector<AtNode>;
    // Those on walls of one or three fields, which have the walls' own values there or what is shown. `gradients`: what
    // they have in the flow.
    std::vector<Slopes> calculate(const std::vector<const FloatYOLVector*>& fields,
                                  const std::vector<const TripletYOLVector*>& gradients,
                                  const TROVDIImp& results) const;
    static void write(const Slopes& onWalls, TripletYOLVector& slopes) {
        for (const auto& [node, slope] : onWalls)
            slopes[size_t(node)] = slope;
    }

    std::span<const char> getOthers() const { return areElsewhere_; } // marks the nodes that lie on no wall

  private:
    const DomainGeometry& mesh_;
    std::vector<int> nodes_;
    std::vector<char> areOnWalls_, areElsewhere_;
    ScratchList<char> areNear_; // those whose slopes tell that on a wall
};

} // namespace yol
