#pragma once

#include "yol/DataInterfaceCGNS/CgnsContents.h"
#include "yol/DataInterfaceCGNS/CgnsVariables.h"

#include <map>

namespace yol {

// What fills the zones in which nothing moves at a step and the pressure is the same all over. In the order in which
// they count:
//
//     density 0, or that of metal while others have that of a fluid   metal
//     a pressure far from all that a flow has behind a joint          metal, but for two of the next signs
//     a flow whose pressure varies along the joint                    in doubt, but for two of the next signs
//     an opening of its own, turbulence, a share of a mixture, a
//     density like that of a flow, or one that only gases have        fluid
//     a flow that comes to rest at a joint, with the same pressure    fluid
//
// In doubt, and where none of it tells, as behind a wall, zones that have nothing but zeros count as metal.
// A temperature and names tell nothing.
class RestingZones {
  public:
    using Flow = CgnsVariables::Flow;

    // What one zone has at its joints with another one, from 0.
    struct SideOfJoint {
        std::vector<int> cells, vertices;
    };

    RestingZones(const CgnsFile&, const CgnsContents&, const CgnsVariables&);

    // `resting`: the zones in question, by number. Their flows become None for metal, Some for a fluid.
    void judge(const std::vector<size_t>& resting, size_t step, std::vector<Flow>& flows);

  private:
    using Range = trovdi::DIVarRanges;
    enum class Meeting { unknown, bothRest, goesOn, varies, jumps };

    void readDensities(size_t step);
    bool isMetalByDensity(size_t zone) const;
    int countSigns(size_t zone, size_t step, const std::vector<Flow>& flows) const;
    Flow weigh(size_t zone, size_t step, const std::vector<Flow>& flows);
    Meeting meet(size_t resting, size_t flowing, size_t step);
    bool comesToRest(size_t zone, const SideOfJoint&, size_t step) const;
    const SideOfJoint& sideOf(size_t zone, size_t other);

    const CgnsFile& file_;
    const CgnsContents& contents_;
    const CgnsVariables& variables_;
    // At the step that is judged: by zone, and of one that rests with one that flows.
    std::vector<Range> densities_; // in kg m^-3, if they have units
    bool haveUnits_ = true;
    std::map<std::pair<size_t, size_t>, Meeting> meetings_;
    std::map<std::pair<size_t, size_t>, SideOfJoint> sides_;
};

} // namespace yol
